// Makes the pictures of a document smaller by reducing their colours, as one action that can be undone.
#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "formats/DocFiles.h"
#include "foundation/core/Progress.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/PNG.h"
#include "foundation/text/Encoding.h"

namespace {

// Gives a shape another picture, and keeps the old one.
class TChangeShapeGraphicOperation : public TSubOperation {
 public:
  TChangeShapeGraphicOperation(TDocEditing& doc, TShape& shape, std::unique_ptr<TDocGraphic> graphic)
      : TSubOperation(doc), shape_(shape), other_(std::move(graphic)) {}

  // The swap is its own inverse: a second call brings back what the first one put away. The
  // graphic that isn't shown needn't stay loaded.
  void Undo() override {
    std::swap(shape_.Graphic, other_);
    other_->Unload();
    Doc.ViewChanged();
  }

 private:
  // The shape isn't owned and has to live as long as the operation.
  TShape& shape_;
  std::unique_ptr<TDocGraphic> other_;
};

std::string ReducedPng(TBitmap& bitmap, const TGraphic* original, int level, const std::function<void(int)>& progress) {
  const std::unique_ptr<TBitmap> reduced = ReduceColors(bitmap, level, progress);
  CompactBitmapColors(*reduced);
  TPNGImage png;
  png.Assign(reduced.get());
  // The reduction deals with colours; transparency is taken over unchanged from the original if
  // that is a PNG. For other kinds, or none, the cast gives null and nothing is set.
  if (auto* own = dynamic_cast<const TPNGImage*>(original)) png.SetAlpha(own->GetAlpha());
  TMemoryStream stream;
  png.SaveToStream(stream);
  return std::string(stream.Bytes());
}

}  // namespace

void TDocFiles::CompressPictures(int level) {
  // The most colours that a level leaves: 2 at level 0, 16 at level 3 and 256 at level 7.
  const int limit = 2 << std::clamp(level, 0, 7);
  TList<TShape*> selected;
  CollectSelectedObjects(*this, &selected, nullptr, okPictures);
  std::vector<TShape*> shapes(selected.begin(), selected.end());
  // Without any selection all pictures are meant. If something else is selected, the list stays
  // empty and nothing is changed.
  if (!HasSelection() && SelectedShapes.IsEmpty()) {
    for (int i = 0; i < Shapes.Count(); i++) shapes.push_back(Shapes[i]);
  }
  // At level 3, a picture of 16 colours or fewer has nothing to lose and is left out before the
  // progress is counted.
  std::erase_if(shapes, [&](TShape* shape) { return shape->Deleted || shape->Graphic->GetColourCount() <= limit; });
  Do.Run(daCompressPictures, [&] {
    for (size_t i = 0; i < shapes.size(); i++) {
      TShape& shape = *shapes[i];
      const std::unique_ptr<TBitmap> bitmap = shape.Graphic->GetBitmap();
      if (bitmap->IsEmpty()) continue;
      std::string text = "Traitement de l'image ...";
      if (shapes.size() > 1) {
        text = "Traitement de l'image " + std::to_string(i + 1) + " de " + std::to_string(shapes.size()) + " ...";
      }
      const TProgressScope progress(bitmap->GetHeight(), Utf8ToWide(text));
      const std::string reduced = ReducedPng(*bitmap, shape.Graphic->Load(), level, ReportProgress);
      // Fewer colours don't have to mean fewer bytes, for instance when a photo was stored as
      // JPEG. The old picture stays unless the new one is smaller.
      if (reduced.size() < shape.Graphic->ReadData().size()) {
        auto graphic = std::make_unique<TDocGraphic>(shape);
        graphic->Kind = pkPng;
        graphic->StoreData(reduced);
        Commit(std::make_unique<TChangeShapeGraphicOperation>(*this, shape, std::move(graphic)));
      }
      if (PicturesMemoryExceeded()) shape.Graphic->Unload();
    }
    StateFlags.set(sfKeepShapeSelection);
  });
}
