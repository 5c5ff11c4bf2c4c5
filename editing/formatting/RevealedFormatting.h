// What some text is made of: every value of every property with the ranges that have it, its special characters,
// tables, fields and shapes. The inspector of the control board describes it; run over the whole text, it finds what
// looks like the selection.
#pragma once

#include <cstdint>
#include <vector>

#include "document/model/Fragments.h"
#include "foundation/containers/List.h"
#include "foundation/managers/Formats.h"

class TDocEditing;
class TField;
class TShape;

constexpr int HorizontalRuleCode = 1000;  // among the special characters; other inline shapes are scShape

struct TRevealedEntry {
  int Id;                     // a TCharProp, a TParProp; or a TSpecialChar, or a dash or space of its own width
  int32_t Value = 0;          // of a special character: the same as Id
  int32_t SecondKey = Unset;  // the first-line indent of ppLeftIndent, the ppLineSpacingMultiple of ppLineSpacing
  int Style = -1;             // with roDirectOnly: of the paragraphs that hold the ranges
  TCompoundFragment Ranges;

  TCharFormat AsCharFormat() const { return {{TCharProp(Id), Value}}; }
  TParFormat AsParFormat() const;  // with the second key
};

enum TRevealOption : int {
  // Only what differs from the paragraph's style, and apart for each style. Styles and languages are listed all the
  // same.
  roDirectOnly = 1,
  roTypingFormat = 2,  // without a selection, the characters count as having the format of what is typed next
};

class TRevealedFormatting {
 public:
  // In the order in which they first appear. Character styles, lists and collapsed headings are no entries.
  std::vector<TRevealedEntry> Chars, Pars, Specials;
  std::vector<TFragment> Tables;    // whole, as soon as they are touched
  TList<TField*> Fields;            // of every kind
  TList<TField*> BrokenReferences;  // those of them that lead to a bookmark that doesn't exist
  TList<TShape*> Shapes;            // that float, anchored in paragraphs that are wholly covered

  // Options: TRevealOption. False, at once, when neither they nor the ranges nor the document have changed.
  bool Update(TDocEditing& doc, const TCompoundFragment& ranges, int options = 0);

 private:
  struct TSubject {
    int32_t Doc = 0, Edits = 0;
    int Options = 0;
    TCompoundFragment Ranges;
    TCharFormat TypingFormat;
    bool operator==(const TSubject&) const = default;
  } subject_;
};

// Selects all text whose characters, paragraphs or both look like the selection, and says how much that is.
void SelectSameFormatting(TDocEditing& doc, bool withCharacters, bool withParagraphs);
