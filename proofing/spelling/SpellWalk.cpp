/*
 * Leads through the mistakes of a document, from a starting place to the end and then from the
 * beginning up to that place. Each call of Next returns one mistake and remembers where to go on
 * in the start of the current range. Replacements must go through Replace, which shifts the ranges
 * along with the text. What was given to ReplaceAlways is replaced by Next itself, without
 * returning it.
 */
#include "proofing/spelling/SpellWalk.h"

#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "foundation/core/Progress.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Text.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/LangOptions.h"

TSpellWalk::TSpellWalk(TDocEditing& doc, TDocPos start) : doc_(doc) {
  const TFragment all = GetTextAndNotesRange(doc);
  // Moved to the beginning of its word, so that the border between the two ranges does not cut it.
  start.Offset = FindWordAround(doc.Pars[start.Par]->GetText(), start.Offset).From;
  ranges_ = TFragment{start, all.End};
  ranges_.Add({all.Start, start});
}

// A mistake belongs to the range in which it begins.
std::optional<TMisspelling> TSpellWalk::Next() {
  const TProgressScope progress(doc_.Pars.Count(), u"Vérification orthographique ...");
  while (range_ < ranges_.Count()) {
    ReportProgress(ranges_[range_].Start.Par);
    // A reference: moving it is what saves the progress, and Replace shifts it as well.
    TDocPos& at = ranges_[range_].Start;
    const TDocPos end = ranges_[range_].End;
    if (at >= end || at.Par >= doc_.Pars.Count()) {
      range_++;
      continue;
    }
    constexpr int32_t StepLength = 2000;  // a long paragraph is not read to its end for each mistake
    const int32_t length = doc_.GetParLength(at.Par), to = std::min(at.Offset + StepLength, length);
    std::optional<TMisspelling> next;
    for (TMisspelling& mistake : ScanSpelling(doc_, at.Par, at.Offset, to).Found) {
      // The scan also returns words that only touch the stretch. Those behind the first mistake
      // are found again by a later scan.
      if (next || mistake.Span.Pos < at || mistake.Span.Pos >= end) continue;
      if (mistake.Kind == TMisspelling::NoChecker)
        UncheckedLanguages.insert(mistake.Language);
      else
        next = std::move(mistake);
    }
    // The scan includes a word that begins at its end, so after 0 to 2000 the next begins at 2001.
    // This must be set before Replace below, which moves it behind the new text.
    at = next ? MakeFragmentFromSpan(next->Span).End : to < length ? TDocPos{at.Par, to + 1} : TDocPos{at.Par + 1, 0};
    if (!next) continue;
    const auto known = always_.find(next->Entry());
    if (known == always_.end()) return next;
    Replace(*next, known->second);
  }
  return {};
}

void TSpellWalk::Replace(const TMisspelling& mistake, std::u16string_view text) {
  const TDocPos end = MakeFragmentFromSpan(mistake.Span).End;
  const int32_t before = doc_.GetParLength(end.Par);
  if (!ReplaceMisspelling(doc_, mistake, text)) return;
  for (TFragment& range : ranges_) {
    for (TDocPos* pos : {&range.Start, &range.End}) {
      // If a word of five letters that ends at 20 gets seven, every border from 20 on in that
      // paragraph moves by 2.
      if (pos->Par == end.Par && *pos >= end) pos->Offset += doc_.GetParLength(end.Par) - before;
    }
  }
}

void TSpellWalk::ReplaceAlways(const TMisspelling& mistake, std::u16string_view text) {
  // By entry, so "le le" does not touch a single "le". An empty text deletes later occurrences
  // too.
  always_[mistake.Entry()] = text;
  if (AutocorrectOptions.Flags & acLearnFromChecker && mistake.Kind == TMisspelling::Unknown && !text.empty()) {
    GetAutocorrectManager().GetLangOptions(mistake.Language).LearnReplacement(mistake.Entry(), text);
  }
  Replace(mistake, text);
}

void TSpellWalk::End() {
  // Carries out the remaining standing replacements; other mistakes are dropped.
  while (!always_.empty() && Next()) {
  }
}
