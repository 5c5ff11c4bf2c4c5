// Pictures of any kind: what they have in common, and the holder that finds the right kind for a file.
#pragma once

#include "foundation/graphics/Canvas.h"
#include "foundation/streams/Streams.h"

class TGraphic : public TPersistent {
 public:
  std::function<void()> OnChange;

  virtual std::unique_ptr<TGraphic> NewInstance() const = 0;  // an empty picture of the same class
  virtual void Draw(TCanvas& canvas, const RECT& rect) = 0;
  virtual bool IsEmpty() const = 0;
  virtual int GetWidth() const = 0;  // pixels
  virtual int GetHeight() const = 0;
  bool GetTransparent() const { return transparent_; }
  void SetTransparent(bool value);

  // What cannot be read raises EAbort and leaves the picture as it was.
  virtual void LoadFromStream(TStream& stream) = 0;
  virtual void SaveToStream(TStream& stream) = 0;
  void LoadFromFile(std::u16string_view name);
  void SaveToFile(std::u16string_view name);

 protected:
  virtual void Changed() {
    if (OnChange) OnChange();
  }
  bool transparent_ = false;
};

// Reads a picture file of any known kind; the content decides, not the extension. EAbort when it is none of them.
std::unique_ptr<TGraphic> LoadPicture(TStream& stream);

class TPicture : public TPersistent {
 public:
  std::function<void()> OnChange;

  TGraphic* GetGraphic() const { return graphic_.get(); }  // null when empty
  void SetGraphic(const TGraphic* graphic);                // takes a copy
  void SetGraphic(std::unique_ptr<TGraphic> graphic);
  TBitmap& GetBitmap();  // anything but a bitmap gives way to an empty one
  int GetWidth() const { return graphic_ ? graphic_->GetWidth() : 0; }
  int GetHeight() const { return graphic_ ? graphic_->GetHeight() : 0; }
  void LoadFromFile(std::u16string_view name);  // the old picture stays when this raises

  void Assign(const TPersistent* source) override;
  void AssignTo(TPersistent& destination) const override;

 private:
  void Changed() {
    if (OnChange) OnChange();
  }
  std::unique_ptr<TGraphic> graphic_;
};
