// The automatic correction of a text that is there already. Each change is made first, so that the user sees it, and
// undone if he refuses it.
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "document/view/UserPlace.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "foundation/core/Progress.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/Rules.h"

namespace {

// Two rounds over each paragraph: the words, then what stands between them.
constexpr TRule WordRound[] = {arReplace,  arTwoCapitals, arCapsLock,  arSentenceCapital, arOrdinal,
                               arFraction, arAddress,     arLanguage1, arLanguage2};
// At each place the rules run in this order, each on the text that the one before has left: a
// quote is turned first and may bring a space of its own, then the rules for spaces judge the
// result.
constexpr TRule SignRound[] = {arQuotes, arExtraSpaces, arMissingSpace, arNoBreakSpace, arList, arRule};

// Both ends belong to the run. Last = First - 1 makes it empty, and it then adds nothing to the
// count.
struct TParRun {
  int First, Last;
};

std::vector<TParRun> ListParagraphs(TDocEditing& doc) {
  if (!doc.HasSelection()) {
    const TFragment all = GetTextAndNotesRange(doc);
    // The pass begins with the caret's paragraph, goes on to the end and then takes what lies
    // before. With the caret in paragraph 0, the second run is {0, -1} and stays empty.
    return {{doc.Caret.Par, all.End.Par}, {all.Start.Par, doc.Caret.Par - 1}};
  }
  TCompoundFragment ranges = doc.Selection;
  doc.ExtendOverCollapsedRanges(ranges);
  std::vector<TParRun> runs;
  for (const TFragment& range : ranges) {
    // A selection from paragraph 3 to offset 0 of paragraph 5 holds nothing of 5, so the run ends
    // with 4.
    const int last = range.End.Offset == 0 && range.End.Par > range.Start.Par ? range.End.Par - 1 : range.End.Par;
    // Two ranges in one paragraph must not have it corrected twice: behind {2, 4}, a range inside
    // paragraph 4 becomes the empty run {5, 4}.
    runs.push_back({runs.empty() ? range.Start.Par : std::max(range.Start.Par, runs.back().Last + 1), last});
  }
  return runs;
}

class TPass {
 public:
  TPass(TDocEditing& doc, TPassQuestions& user) : doc_(doc), user_(user) {}

  int Changes = 0;

  // False when the user has cancelled.
  bool AutoCorrectParagraph(int par) {
    if (doc_.GetParLength(par) <= 1) return true;
    TRuleSite site(doc_, {par, 0}, false);
    const bool wasItem = doc_.Pars[par]->GetList() != nullptr;
    if (!Round(site, WordRound) || !Round(site, SignRound)) return false;
    const bool isNewItem = !wasItem && doc_.Pars[par]->GetList();  // begins behind what was typed as its number
    return !isNewItem || Round(site, WordRound);
  }

  // What the user has accepted one by one stays.
  void TakeBackUnasked() {
    if (firstUnasked_ < 0) return;
    // Each change but the first is chained to the one before, so that one Undo takes back the
    // whole row. Cutting the chain at the first unasked step makes this Undo end there.
    doc_.UndoSteps[static_cast<size_t>(firstUnasked_)]->Flags &= static_cast<uint8_t>(~ofChained);
    doc_.Undo();
    doc_.ClearRedo();
  }

 private:
  // Inside a word no rule has anything to say.
  bool Round(TRuleSite& site, std::span<const TRule> rules) {
    // The round is told by its first rule, so WordRound has to begin with arReplace.
    const bool words = rules[0] == arReplace;
    // Applying a correction moves site.Offset with its text, so the next place is counted from
    // there and not from the old offset.
    for (int32_t offset = 0; offset <= site.Mark(); offset = site.Offset + 1) {
      site.Offset = offset;
      const bool afterSign = !IsWordLetter(site.At(offset - 1));
      // FindExtraSpaces starts its run of blanks at the place itself, so the round of signs also
      // stops between a word and the blank behind it.
      const bool beforeBlank = !words && CodeOrBlankChars.Contains(site.At(offset));
      if (!afterSign && !beforeBlank && offset < site.Mark()) continue;
      // "l'ami" is judged once, at its end: the place between the apostrophe and the "a" is passed
      // over.
      if (words && IsApostropheChar(site.At(offset - 1)) && IsWordLetter(site.At(offset))) continue;
      site.MoveTo(offset, afterSign);
      for (const TRule rule : rules) {
        const TFinding correction = site.Find(rule);
        if (correction && !Propose(site, rule, *correction)) return false;
      }
    }
    return true;
  }

  bool Propose(TRuleSite& site, TRule rule, const TCorrection& correction) {
    const std::pair key(rule, correction.Entry);  // replacements are decided one by one
    const auto decided = decisions_.find(key);
    // What was refused for good isn't even tried, so nothing flickers up and no step has to be
    // undone.
    if (decided != decisions_.end() && !decided->second) return true;
    const bool asks = decided == decisions_.end() && !automatic_;
    // Copied before the change, because Apply rereads site.Text.
    const std::u16string before(TWordBounds{correction.From, correction.To}.In(site.Text));
    const int32_t offset = site.Offset, wordEnd = site.WordEnd;
    // A correction that changed nothing is neither asked about nor counted.
    if (!Apply(site, correction, asks)) return true;

    const TPassAnswer answer =
        !asks
            ? paAccept
            : user_.Ask(correction.Question.empty() ? GetAutoCorrectRuleText(rule, site) : correction.Question, before);
    if (answer == paAcceptAlways || answer == paRejectAlways) decisions_[key] = answer == paAcceptAlways;
    automatic_ |= answer == paAutomatic;
    // Relies on the order of TPassAnswer: answers up to paAutomatic keep the change, those behind
    // it undo it.
    if (answer <= paAutomatic) {
      if (Changes++ > 0) doc_.UndoSteps.back()->Flags |= ofChained;
      if (!asks && firstUnasked_ < 0) firstUnasked_ = doc_.UndoIndex;
      return true;
    }
    doc_.Undo();
    doc_.ClearRedo();
    // The site still holds the refused text. Reread comes first, as it also drops the remembered
    // word; then the offsets that Apply had moved are put back.
    site.Reread();
    site.Offset = offset;
    site.WordEnd = wordEnd;
    return answer != paCancel;
  }

  bool Apply(TRuleSite& site, const TCorrection& correction, bool shown) {
    const TFlagScope unseen(doc_, {sfNoCaretScroll, sfNoRefreshPaint});
    doc_.StateFlags.set(sfNoCaretScroll, !shown).set(sfNoRefreshPaint, !shown);
    if (shown) doc_.Select(MakeParFragment(site.Par, correction.From, correction.To));  // an undo selects it again
    doc_.Do.Run(daApplyAutoCorrectRule, [&] {
      const TDocPos caret = doc_.Caret;
      // The text behind the correction keeps its length, so the new end is counted from the
      // paragraph's mark: with Mark 20 and To 8, the distance is 12; when Mark has become 22, the
      // changed text ends at 10.
      const int32_t behind = site.Mark() - correction.To;
      doc_.Selection.Reset();
      site.Apply(correction);
      const TFragment changed = MakeParFragment(site.Par, correction.From, site.Mark() - behind);
      doc_.GetPostActions().Caret = shown ? changed.End : caret;  // pages are laid out as far as the caret
      doc_.GetPostActions().Selection =
          shown && !IsFragmentEmpty(changed) ? TCompoundFragment(changed) : TCompoundFragment();
    });
    if (shown) doc_.ScrollCaretIntoView(spMiddle);
    return doc_.StateFlags[sfActionChanged];
  }

  TDocEditing& doc_;
  TPassQuestions& user_;
  std::map<std::pair<TRule, std::u16string>, bool> decisions_;  // for the rest of the pass
  // Set by paAutomatic: nothing is asked from then on, but decisions_ still holds back what was
  // refused for good.
  bool automatic_ = false;
  int firstUnasked_ = -1;  // the step
};

}  // namespace

// Returns the number of changes, or -1 when the pass was cancelled or stopped. Cancelling keeps
// the changes accepted so far, while EStopped also undoes from the first unasked one on.
int AutoCorrectDocument(TDocEditing& doc, TPassQuestions& user) {
  const std::vector<TParRun> runs = ListParagraphs(doc);
  int64_t count = 0, done = 0;
  for (const TParRun& run : runs) count += run.Last - run.First + 1;
  const TUserPlace place(doc);
  const int step = doc.UndoIndex;
  doc.SetCaretAt(runs[0].First, 0, INT32_MAX, cfClearSelection);
  TPass pass(doc, user);
  bool cancelled = false, stopped = false;
  {
    const TFlagScope busy(doc, {sfFieldUpdateBlocked, sfSaving});
    const TProgressScope progress(count, u"Veuillez patienter pendant la correction automatique ...");
    try {
      for (const TParRun& run : runs) {
        for (int par = run.First; par <= run.Last && !cancelled; par++) {
          cancelled = !pass.AutoCorrectParagraph(par) || user.IsCancelled();
          ReportProgress(++done);
        }
      }
    } catch (const EStopped&) {
      pass.TakeBackUnasked();
      cancelled = stopped = true;
    }
  }
  doc.SetCaretAt(doc.Caret.Par, doc.Caret.Offset, INT32_MAX, cfClearSelection);
  // UndoIndex at its old value means that nothing is left of the pass; only then does a stop bring
  // the user back to his place.
  if (stopped && doc.UndoIndex == step) place.GoBack(doc);
  doc.Repaint();
  return cancelled ? -1 : pass.Changes;
}
