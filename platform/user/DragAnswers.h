// Answers the X11 programs that ask for dragged data. Qt gives out the data, but not the list of their types; and some
// desktops that pass a drag on to Wayland programs want that first.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QMimeData>
#include <QPointer>

class DragAnswers : public QAbstractNativeEventFilter {
 public:
  explicit DragAnswers(const QMimeData* data);

 private:
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

  QPointer<const QMimeData> data_;
};
