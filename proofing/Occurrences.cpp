/*
 * Searches the document for the selected text in slices, so that the caller can do other things in
 * between. The progress lives in the view's OccurrenceCount: CountSome starts at NextPar, adds to
 * Found and leaves NextPar at the first paragraph not yet read. CountOccurrences is to be called
 * again while it answers true; at the end, or on a pattern error, it closes the count.
 */
#include "proofing/Occurrences.h"

#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/SymbolText.h"
#include "document/model/TextRuns.h"
#include "document/view/DocView.h"
#include "document/view/SelectionQueries.h"
#include "foundation/settings/EditOptions.h"
#include "proofing/Search.h"

namespace {

// Checked between paragraphs, so a long one is still read to its end.
constexpr int CharsAtOnce = 8192;

// The codes of the pattern stand for any note and any picture. Who selects all occurrences means those that say the
// same there, too: what is put in their place takes the notes along, unseen.
struct TNotesAndPictures {
  std::vector<std::u16string> Notes;
  std::vector<TShape*> Pictures;
  bool operator==(const TNotesAndPictures& other) const {
    return Notes == other.Notes && std::ranges::equal(Pictures, other.Pictures, [](TShape* a, TShape* b) {
             return a->Graphic->SameData(*b->Graphic);
           });
  }
};

TNotesAndPictures ReadNotesAndPictures(TDocModel& doc, const TFragment& range) {
  TNotesAndPictures objects;
  TDocPos at = range.Start;
  // The offset moves with each character, so it points at the very mark that is looked up. Both
  // ends must lie in one paragraph.
  for (const char16_t c : ReadText(*doc.Pars[at.Par], at.Offset, range.End.Offset)) {
    const TField* note = c == scNoteMark ? doc.FindMarkOfKind(at, fkNoteRef) : nullptr;
    if (note && note->Related) objects.Notes.push_back(doc.GetRangeText(doc.GetFieldRange(*note->Related), stCodes));
    if (TShape* picture = c == scShape ? doc.GetShapeAt(at) : nullptr) objects.Pictures.push_back(picture);
    at.Offset++;
  }
  return objects;
}

// False at the end of the text.
bool CountSome(TDocView& doc, TOccurrenceCount& count) {
  const TPattern pattern(count.Text, ffWholeWord | (EditOptions.Flags & eoExactOccurrences ? ffExactMatch : 0));
  const TNotesAndPictures objects = ReadNotesAndPictures(doc, count.Counted);
  const int last = GetTextAndNotesRange(doc).End.Par;
  TSearchedText searched;
  searched.ObjectEnd = [&](char code, size_t at) {
    const TDocPos pos{count.NextPar, static_cast<int32_t>(at)}, end = FindObjectEnd(doc, code, pos);
    // Matching is done within one paragraph, so an object that ends in another counts as none.
    return pos < end && end.Par == pos.Par ? static_cast<size_t>(end.Offset) : 0;
  };
  for (int chars = 0; count.NextPar <= last && chars < CharsAtOnce; count.NextPar++) {
    const int par = count.NextPar;
    chars += doc.GetParLength(par);
    if (doc.IsParHidden(par)) continue;
    searched.Text = doc.Pars[par]->GetText();
    // Places count from the start of the paragraph, so those of the previous one must go.
    searched.Signs.clear();
    for (const auto& [place, sign] : GetSigns(*doc.Pars[par])) searched.Signs[static_cast<size_t>(place)] = sign;
    // A match is never empty, so going on from its end moves forward.
    for (std::optional<TMatch> match = pattern.Find(searched, 0); match; match = pattern.Find(searched, match->To)) {
      const TFragment found = MakeParFragment(par, static_cast<int32_t>(match->From), static_cast<int32_t>(match->To));
      if (ReadNotesAndPictures(doc, found) == objects) count.Found.Gather(found);
    }
  }
  return count.NextPar <= last;
}

}  // namespace

bool CountOccurrences(TDocView& doc) {
  if (doc.OccurrenceCount.State != TOccurrenceCount::Counting) return false;
  try {
    if (CountSome(doc, doc.OccurrenceCount)) return true;
    doc.FinishOccurrenceCount();
  } catch (const TPatternError&) {  // a thousand tabs are too long a pattern
    // The pattern is compiled anew in each slice and can raise this there; clearing ends the
    // count.
    doc.ClearOccurrences();
  }
  return false;
}
