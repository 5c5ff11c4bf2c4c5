// Every shape is written as a picture: one in the text as a block of the data stream, a floating one as an anchor, a
// shape of the drawing group, and its bytes in the main stream.
#pragma once

#include <string>
#include <vector>

#include "formats/interchange/doc/Escher.h"
#include "formats/interchange/doc/Structures.h"

namespace worddoc {

bool CanWriteShape(TShape& shape);  // it has a picture
std::string WriteInlinePicture(TShape& shape);

class TDrawingWriter {
 public:
  // All anchors of the main text come before those of the headers. The CP counts from the start of the story.
  void AddAnchor(TShape& shape, size_t cp, bool inHeader);
  bool IsEmpty() const { return main_.Shapes.empty() && headers_.Shapes.empty(); }
  std::string WriteAnchors(bool ofHeaders, size_t end) const {
    return (ofHeaders ? headers_ : main_).Anchors.Finish(end);
  }
  std::string WriteDrawingGroup(TByteWriter& mainStream) const;  // to which it adds the pictures

 private:
  static constexpr size_t NumbersPerCluster = 1024;  // a drawing numbers its shapes within clusters of its own
  struct TDrawing {
    size_t First;  // the number of the group of all its shapes
    size_t Next;
    std::vector<std::pair<size_t, TShape*>> Shapes;
    TPlcWriter Anchors;
  };
  static TEscherRecord WriteDrawing(const TDrawing& drawing, size_t id, size_t& pictures, TEscherRecord& store,
                                    TByteWriter& mainStream);

  TDrawing main_{NumbersPerCluster, NumbersPerCluster + 2};  // one number is the background's
  TDrawing headers_{};
};

}  // namespace worddoc
