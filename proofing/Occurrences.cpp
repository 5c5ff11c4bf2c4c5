#include "proofing/Occurrences.h"

#include "document/model/SymbolText.h"
#include "document/view/DocView.h"
#include "document/view/SelectionQueries.h"
#include "foundation/settings/EditOptions.h"
#include "proofing/Search.h"

namespace {

constexpr int CharsAtOnce = 8192;

// False at the end of the text.
bool CountSome(TDocView& doc, TOccurrenceCount& count) {
  const TPattern pattern(count.Text, ffWholeWord | (EditOptions.Flags & eoExactOccurrences ? ffExactMatch : 0));
  const int last = GetTextAndNotesRange(doc).End.Par;
  TSearchedText searched;
  searched.ObjectEnd = [&](char code, size_t at) {
    const TDocPos pos{count.NextPar, static_cast<int32_t>(at)}, end = FindObjectEnd(doc, code, pos);
    return pos < end && end.Par == pos.Par ? static_cast<size_t>(end.Offset) : 0;
  };
  for (int chars = 0; count.NextPar <= last && chars < CharsAtOnce; count.NextPar++) {
    const int par = count.NextPar;
    chars += doc.GetParLength(par);
    if (doc.IsParHidden(par)) continue;
    searched.Text = doc.Pars[par]->GetText();
    searched.Signs.clear();
    for (const auto& [place, sign] : GetSigns(*doc.Pars[par])) searched.Signs[static_cast<size_t>(place)] = sign;
    for (std::optional<TMatch> match = pattern.Find(searched, 0); match; match = pattern.Find(searched, match->To)) {
      count.Found.Gather(MakeParFragment(par, static_cast<int32_t>(match->From), static_cast<int32_t>(match->To)));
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
    doc.ClearOccurrences();
  }
  return false;
}
