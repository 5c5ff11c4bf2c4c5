/*
 * Marks misspelled words in a document's paragraphs without waiting for spellcheckers that aren't
 * loaded yet. Painting checks the text it is about to show, while repeated calls of Step walk
 * through the paragraphs, and both store their marks and checked ranges in the paragraph through
 * MarkRange, so neither repeats the other's work. The pass keeps its place and its counts between
 * steps, and GetState turns them into a state once the pass is done. Edits restart the pass and
 * set the word at the caret as pending; that word is settled when the caret leaves it or the next
 * edit comes.
 */
#include "proofing/spelling/BackgroundSpelling.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/model/TextRuns.h"
#include "document/view/DocView.h"
#include "foundation/settings/GeneralOptions.h"
#include "platform/Nls.h"
#include "proofing/WordForms.h"
#include "proofing/spelling/Misspellings.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

// One for each TMisspelling::TKind. The last one isn't drawn.
constexpr TDocColor MarkColors[] = {RGB(232, 17, 35), RGB(0, 110, 230), NoProofingMark};
constexpr int32_t StepLength = 2000;  // characters: a longer paragraph is checked in pieces
constexpr int ParsInStep = 1024;      // of those that are checked already

// Both ends count, so a mark over 5 to 9 touches a word over 9 to 12, and an empty fragment, which
// is a bare caret position, can touch a mark too.
bool Touches(const TSpellMark& mark, const TFragment& word) {
  return mark.From <= word.End.Offset && word.Start.Offset <= mark.To;
}

}  // namespace

// Returns the checker that the scan still awaits, or null if the range is finished.
TSpellchecker* TBackgroundSpelling::MarkRange(TDocView& doc, int index, int32_t from, int32_t to) {
  const TSpellScan scan = ScanSpelling(doc, index, from, to, {.Waits = false});
  TPar& par = *doc.Pars[index];
  for (const TMisspelling& mistake : scan.Found) {
    const int32_t start = mistake.Span.Pos.Offset;
    if (mistake.Kind == TMisspelling::NoChecker) unchecked_.emplace(doc.Serial, mistake.Language);
    par.AddSpellMark(start, start + mistake.Span.Length, MarkColors[mistake.Kind]);
  }
  // While a checker is awaited the range stays unchecked, so that a later call scans it again.
  if (!scan.Awaited) par.AddCheckedRange(from, to);
  return scan.Awaited;
}

void TBackgroundSpelling::CheckSpellingToPaint(TDocView& doc, const TFragment& range) {
  if (!doc.Window || doc.StateFlags[sfOffscreen] || range.Start.Par < 0) return;
  // A paragraph of up to 2000 characters is checked whole. In one of 5000, painting 4500 to 4600
  // checks 4500 to 5000.
  const int32_t length = doc.GetParLength(range.Start.Par), from = length <= StepLength ? 0 : range.Start.Offset;
  if (MarkRange(doc, range.Start.Par, from, std::min(length, std::max(from + StepLength, range.End.Offset)))) {
    paintedUnchecked_ = true;
  }
}

// --- The pass

bool TBackgroundSpelling::IsPassFor(const TDocView& doc) const {
  return pass_.Doc == doc.Serial && pass_.Generation == SpellGeneration;
}

// Checks at most one piece of one paragraph per call. The paragraph number doesn't advance after a
// piece: the next call finds the same paragraph and either goes on with it or, if it is complete,
// counts its marks. Marks are thus counted once, and only for complete paragraphs. With 5000
// characters, three calls check 0 to 2000, 2000 to 4000 and 4000 to 5000, and a fourth counts.
TBackgroundSpelling::TProgress TBackgroundSpelling::Step(TDocView& doc) {
  if (!IsPassFor(doc)) pass_ = {doc.Serial, SpellGeneration};
  const int count = doc.EditedField ? doc.Pars.Count() : doc.GetStoryStart(stHeadersFooters);
  for (int accepted = 0; pass_.Par < count && accepted < ParsInStep; pass_.Par++, accepted++) {
    TPar& par = *doc.Pars[pass_.Par];
    if (par.Length() <= 1) continue;
    if (par.IsSpellChecked(0, par.Length())) {
      for (const TSpellMark& mark : par.Spelling->Marks)
        (mark.Color == NoProofingMark ? pass_.Unchecked : pass_.Errors)++;
      continue;
    }
    const bool begun = par.IsSpellChecked(0, 1);
    // Painting may have checked a part further down only. That is dropped, as the pass goes on
    // from CheckedTo and needs a range that begins at 0.
    if (!begun) par.Spelling.reset();
    const int32_t from = begun ? par.Spelling->CheckedTo : 0;
    if (TSpellchecker* awaited = MarkRange(doc, pass_.Par, from, std::min(par.Length(), from + StepLength))) {
      awaited->StartLoading();
      return Loading;
    }
    // Painting met text whose checker wasn't ready; now that a piece went through without waiting,
    // listeners are told once.
    if (std::exchange(paintedUnchecked_, false) && GetSpellcheckManager().OnResultsChanged) {
      GetSpellcheckManager().OnResultsChanged();
    }
    return More;
  }
  // The loop also ends after 1024 checked or empty paragraphs, which is not yet the end of the
  // pass.
  pass_.Done = pass_.Par >= count;
  return pass_.Done ? Done : More;
}

// The order decides: errors outweigh a missing checker, and the language at the caret outweighs
// unchecked text elsewhere.
TSpellingState TBackgroundSpelling::GetState(TDocView& doc) const {
  if (!(GeneralOptions.SCFlags & scCheckWhileTyping) || doc.PrintPreview) return spsOff;
  if (!IsPassFor(doc) || !pass_.Done || HasPendingWord(doc)) return spsRunning;
  if (pass_.Errors > 0) return spsErrors;
  const int32_t language = doc.GetCaretCharFormat()[cpLanguage];
  const bool named = language != Unset && language != NoProofing;
  if (named && !GetSpellcheckManager().HasChecker(language)) return spsNoChecker;
  return pass_.Unchecked > 0 ? spsPartlyChecked : spsNoErrors;
}

// Returns 0 if there is nothing to tell. Languages are compared by their primary part, so having
// told about one German variant covers the others.
int32_t TBackgroundSpelling::FindUntoldLanguage(const TDocView& doc) const {
  for (const auto& [serial, language] : unchecked_) {
    if (serial == doc.Serial &&
        !GetSpellcheckManager().ToldMissing.contains(PRIMARYLANGID(static_cast<LCID>(language))))
      return language;
  }
  return 0;
}

// --- The word that is being typed

bool TBackgroundSpelling::HasPendingWord(const TDocView& doc) const { return pending_ && pending_->Doc == doc.Serial; }

bool TBackgroundSpelling::IsPending(const TDocView& doc, int par, const TSpellMark& mark) {
  if (!HasPendingWord(doc)) return false;
  const auto isTypedAt = [&](const TDocPos& place) { return place.Par == par && Touches(mark, {place, place}); };
  return (pending_->Range.Start.Par == par && Touches(mark, pending_->Range)) ||
         std::ranges::any_of(doc.OvertypePlaces, isTypedAt);
}

// Most words are right, and nothing has to be painted for them.
void TBackgroundSpelling::CheckPendingWord(TDocView& doc) {
  if (!HasPendingWord(doc)) return;
  // Cleared before any repaint is scheduled, so that IsPending no longer holds for this word.
  const TFragment word = std::exchange(pending_, {})->Range;
  // The paragraph may have been removed since the word was typed.
  if (word.Start.Par >= doc.Pars.Count()) return;
  if (!doc.OvertypePlaces.empty()) return doc.ScheduleRepaint(0);  // the same word is typed elsewhere
  const TSpellState* state = doc.Pars[word.Start.Par]->Spelling.get();
  if (state && std::ranges::any_of(state->Marks, [&](const TSpellMark& mark) { return Touches(mark, word); })) {
    doc.ScheduleRepaint(0);
  }
}

void TBackgroundSpelling::EditedText(TDocView& doc) {
  if (!doc.Window) return;
  // Checked paragraphs keep their marks, so the new pass merely counts those again.
  if (pass_.Doc == doc.Serial) pass_ = {};
  CheckPendingWord(doc);
  if (OnCaretOrTextChanged && !doc.StateFlags[sfInWord]) OnCaretOrTextChanged();
  if (!doc.StateFlags[sfInWord]) return;
  constexpr int32_t reach = 1000;  // the paragraph may be endless
  const TPar& par = *doc.Pars[doc.Caret.Par];
  const int32_t from = std::max(0, doc.Caret.Offset - reach);
  const std::u16string text = ReadText(par, from, std::min(par.Length(), doc.Caret.Offset + reach));
  // Relative to the text that was read: with the caret at 1500, from is 500 and this is 1000.
  int32_t at = doc.Caret.Offset - from;
  if (at > 0 && IsApostropheChar(text[static_cast<size_t>(at) - 1])) at--;  // the word goes on behind it
  const TWordBounds word = FindWordAround(text, at);
  if (word.IsEmpty()) return;
  // Stretched to the caret, which may stand behind an apostrophe that the word found doesn't
  // include; otherwise CaretMoved would take the caret to have left the word.
  pending_ = {doc.Serial, MakeParFragment(doc.Caret.Par, from + word.From, std::max(from + word.To, doc.Caret.Offset))};
}

void TBackgroundSpelling::CaretMoved(TDocView& doc) {
  if (!doc.Window || doc.StateFlags[sfInRefresh]) return;
  // The closed test keeps the word pending while the caret is at either of its ends.
  if (HasPendingWord(doc) && (doc.HasSelection() || !PosInFragmentClosed(doc.Caret, pending_->Range))) {
    CheckPendingWord(doc);
  }
  if (OnCaretOrTextChanged) OnCaretOrTextChanged();
}
