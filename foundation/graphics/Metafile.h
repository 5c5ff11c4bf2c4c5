// Vector pictures: enhanced metafiles, and the older ones with or without the header that gives their size.
// Sizes are kept in hundredths of a millimetre, 2540 to the inch.
#pragma once

#include "foundation/graphics/Picture.h"

class TMetafile : public TGraphic {
 public:
  TMetafile();
  ~TMetafile() override;
  std::unique_ptr<TGraphic> NewInstance() const override { return std::make_unique<TMetafile>(); }
  void Assign(const TPersistent* source) override;  // shares the picture

  bool Enhanced = true;  // saved as EMF, else as WMF with a header
  void Draw(TCanvas& canvas, const RECT& rect) override;
  bool IsEmpty() const override;
  int GetWidth() const override;
  int GetHeight() const override;
  void SetPixelSize(int width, int height);
  int GetMMWidth() const;
  int GetMMHeight() const;
  void SetMMSize(int width, int height);

  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) override;
  // The size counts for a WMF without a header, when the caller knows it (914400 units to the inch).
  void ReadWMF(TStream& stream, int64_t widthEMU = 0, int64_t heightEMU = 0);

  HENHMETAFILE GetHandle() const;       // stays the metafile's
  void SetHandle(HENHMETAFILE handle);  // takes it over; EAbort when it is unreadable
  HENHMETAFILE ReleaseHandle();         // gives it away

 private:
  struct TMetafileImage;
  void ReadEMF(TStream& stream);
  void WriteWMF(TStream& stream);
  TMetafileImage& UniqueImage();  // no longer shared
  std::shared_ptr<TMetafileImage> image_;
};

// What files of their own, and DOCX, want in front of the records of a WMF.
std::string WithPlaceableHeader(std::string_view wmf, int widthTwips, int heightTwips);

// Records what is drawn on it; the metafile receives the recording when the canvas is destroyed.
class TMetafileCanvas : public TCanvas {
 public:
  explicit TMetafileCanvas(TMetafile& metafile, HDC referenceDC = nullptr);
  ~TMetafileCanvas() override;

 private:
  TMetafile& metafile_;
};
