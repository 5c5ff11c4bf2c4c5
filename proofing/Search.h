// Finding and replacing in a document: in its text and notes, or in the header or footer that is being edited; if
// wanted, in all headers and footers too.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "document/layout/ResultPlaces.h"
#include "document/model/Positions.h"
#include "formats/PasteData.h"
#include "foundation/managers/Formats.h"
#include "proofing/Pattern.h"

class TDocFiles;
class TPar;

// One side of a search: what is looked for, or what takes its place. What is unset in the formats doesn't count.
struct TSearchCriteria {
  std::u16string Text;
  TCharFormat CharFormat;  // with the language
  TParFormat ParFormat;
  std::u16string Style;  // its name as it is shown

  bool HasFormat() const { return !CharFormat.IsClear() || !ParFormat.IsClear() || !Style.empty(); }
  bool operator==(const TSearchCriteria&) const = default;
};

// Where the object that a code of patterns stands for ("^f", "^e", "^d") ends; the place itself when none begins there.
TDocPos FindObjectEnd(TDocModel& doc, char code, const TDocPos& pos);

// Looks through the document as it is now; after a change of it, make a new one.
class TSearch {
 public:
  enum TPace { AtOnce, InSteps };
  enum TReach { TextAndNotes, WithHeaders, Everywhere };  // the last one also while a header is being edited
  // flags: TFindFlag. May raise a TPatternError.
  TSearch(TDocFiles& doc, const TSearchCriteria& criteria, int flags, TPace pace = AtOnce, TReach reach = TextAndNotes);
  TSearch(const TSearch&) = delete;

  bool Step();  // a few pages further; true while there is more to do
  bool IsFinished() const { return nextPar_ > lastPar_ && searched_ >= text_.Text.size(); }

  int Count() const { return static_cast<int>(matches_.size()); }
  TFragment GetRange(int index) const;
  int IndexOfSelection() const;  // -1 when the selection is no match
  // The match behind the selection, or before it; past the end the search goes on at the other one. -1 when none.
  int IndexOfNext(bool forward) const;

  std::optional<TPasteData> Clipboard;         // what "^c" stands for in a replacement
  void Keep(const std::vector<int>& indexes);  // ascending; the other matches no longer count

  // Each is one step of the history. Without a text, a replacement that has a format only gives that. They answer how
  // many they have replaced: the mark at the end of a note, or of a header, stays. Where many paragraphs get a format,
  // matches that only quote others keep theirs, and no longer count when nothing else is replaced.
  int Replace(int index, const TSearchCriteria& replacement) { return Replace(index, index + 1, replacement); }
  int ReplaceAll(const TSearchCriteria& replacement) { return Replace(0, Count(), replacement); }

 private:
  void ReadParagraph(TPar& par);
  size_t ObjectEnd(char code, size_t at);
  TDocPos ToPos(size_t at) const;
  size_t ToOffset(const TDocPos& pos) const;
  bool MovesObjects(const TMatch& match, std::u16string_view replacement) const;
  void ReplaceText(const TMatch& match, const TFragment& range, std::u16string_view replacement);
  void TypeWithClipboard(std::u16string_view text);  // which begins with a ClipboardPlace
  bool IsQuote(int index);
  bool HoldsItsPlace(const TFragment& range);
  bool GoesWithItsMark(const TFragment& range);
  int Replace(int first, int end, const TSearchCriteria& replacement);

  TDocFiles& doc_;
  const TSearchCriteria criteria_;
  const TPattern pattern_;
  int flags_;
  bool keepsCase_;  // the replacement takes the capitals of what it replaces
  int firstPar_, lastPar_;
  int nextPar_;  // the text is read first, then searched
  size_t searched_ = 0;
  std::vector<size_t> parStarts_;  // in the text, from firstPar_ on
  std::vector<size_t> areaEnds_;   // of the text, each note, header and footer: a match stays in one of them
  TSearchedText text_;
  std::vector<TMatch> matches_;
  TResultPlaces headers_;  // as they were read
};
