// Clipboard formats and the MIME types under which other programs know them. Only platform/ includes this.
#pragma once

#include <QMimeData>

#include "platform/Clipboard.h"

// Data of the program, offered to others. It asks for them when someone wants them.
class OfferedData : public QMimeData {
 public:
  // The object must live as long as the offer.
  explicit OfferedData(DataObject* data) : data_(data) {}
  explicit OfferedData(std::unique_ptr<DataObject> data) : data_(data.get()), owned_(std::move(data)) {}
  DataObject* Source() const { return data_; }
  void Withdraw() { data_ = nullptr; }  // the program's object goes

  QStringList formats() const override;
  bool hasFormat(const QString& type) const override { return formats().contains(type); }

 protected:
  QVariant retrieveData(const QString& type, QMetaType preferred) const override;

 private:
  DataObject* data_;
  std::unique_ptr<DataObject> owned_;
};

// Data of others (or our own, come back).
class ReceivedData : public DataObject {
 public:
  explicit ReceivedData(const QMimeData* data) : data_(data) {}
  std::vector<UINT> GetFormats() override;
  std::string GetData(UINT format) override;

 private:
  const QMimeData* data_;
};
