// Exchanges single properties of paragraphs.
#pragma once

#include <vector>

#include "editing/undo/Undo.h"
#include "foundation/managers/Formats.h"

class TFormatParsOperation : public TSubOperation {
 public:
  using TSubOperation::TSubOperation;
  void Add(int par, TParProp prop, int32_t value);  // nothing when the paragraph has that value; paragraph by paragraph
  bool IsEmpty() const { return changes_.empty(); }
  void Undo() override;

 private:
  struct TChange {
    int Par;
    TParProp Prop;
    int32_t Value;
  };
  std::vector<TChange> changes_;
};

// TDocEditing::FormatParagraphs without a word on caret and selection, for those that format one range after the other:
// a selection may have thousands.
void FormatEachParagraph(TDocEditing& doc, const TCompoundFragment& ranges, const TParFormat& request);
