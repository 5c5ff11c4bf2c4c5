/*
 * Works out whether a document's text is marked with the wrong language and offers to change it.
 * Step does one small piece of counting per call: one paragraph with one checker. After the last
 * counted paragraph Conclude weighs the totals and may leave a language in proposal_, which
 * Propose takes out and puts to the user. The count holds for one state of one document and starts
 * anew when either changes. How soon a document is counted again depends on nextAt_, which
 * Conclude raises and IsDue reads.
 */
#include "proofing/spelling/LanguageCheck.h"
#include "editing/text/Languages.h"

#include <algorithm>

#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/LastChoices.h"
#include "platform/Files.h"
#include "proofing/LanguageFiles.h"
#include "proofing/spelling/Misspellings.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

constexpr int FewErrors = 10, MostPars = 32768, CharsPerError = 70;
constexpr int32_t SampleLength = 4000;  // of each paragraph

// All but what is marked as having no language.
void SetLanguageOfText(TDocEditing& doc, int32_t language) {
  // The ranges are gathered first and formatted afterwards, as formatting changes the language
  // tags that this loop reads.
  TCompoundFragment ranges;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    int32_t offset = 0, current = DefaultCharFormat()[cpLanguage];
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (item.IsTag(cpLanguage)) current = static_cast<int32_t>(item.Value);
      // Tags have no length and add no range.
      if (current != NoProofing && item.Length() > 0)
        ranges.Gather(MakeParFragment(par, offset, offset + item.Length()));
      offset += item.Length();
    }
  }
  doc.Do.Run(daSetDefaultLanguage, [&] {
    doc.FormatFont(ranges, {{cpLanguage, language}});
    SetDefaultLanguage(doc, language);
  });
}

int CountDoubts() { return BackgroundSpelling().CountErrors() + BackgroundSpelling().CountUnchecked(); }

// A scan reports only the first word of a language without a checker, while Unchecked counts them
// all. So those reports are left out here: five such words count as five, not six.
int CountErrors(const TSpellScan& scan) {
  const auto isError = [](const TMisspelling& found) { return found.Kind != TMisspelling::NoChecker; };
  return static_cast<int>(std::ranges::count_if(scan.Found, isError)) + scan.Unchecked;
}

}  // namespace

bool TLanguageCheck::IsDue(TDocEditing& doc) const {
  constexpr uint8_t SwitchedOff = 0x80;
  const TBackgroundSpelling& pass = BackgroundSpelling();
  const TSpellingState state = pass.GetState(doc);
  if (state == spsOff || state == spsRunning || doc.EditedField || doc.Pars.Count() >= MostPars) return false;
  const auto next = nextAt_.find(doc.Serial);
  // Ten mistakes or a single unchecked stretch are enough, but a document that was counted before
  // must have reached the doubts set for it in nextAt_.
  return (pass.CountErrors() >= FewErrors || pass.CountUnchecked() > 0) &&
         (next == nextAt_.end() || CountDoubts() >= next->second) &&
         LastChoices.OptMsgAnswers[omWrongLanguage] <= SwitchedOff;
}

TBackgroundSpelling::TProgress TLanguageCheck::Step(TDocEditing& doc) {
  if (count_.Doc != doc.Serial || count_.Operation != doc.GetLastOperationId()) {
    // Also sets the totals, the paragraph and the checker back to their defaults: a count from
    // before an edit cannot be continued.
    count_ = {doc.Serial, doc.GetLastOperationId()};
    for (const int32_t language : ListFileLanguages(ldSpelling)) count_.Errors.push_back({language, 0});
    // The only checker is the one that has found the mistakes.
    if (count_.Errors.size() == 1 && BackgroundSpelling().CountUnchecked() == 0) count_.Errors.clear();
  }
  if (count_.Errors.empty() || count_.Par >= doc.GetStoryStart(stHeadersFooters)) {
    Conclude(doc);
    return TBackgroundSpelling::Done;
  }
  auto& [language, errors] = count_.Errors[count_.Checker];
  TSpellchecker* checker = GetSpellcheckManager().FindChecker(language);
  if (checker && !checker->IsReady()) {
    // Neither the paragraph nor the checker has moved on, so the next call tries the same pair
    // again.
    checker->StartLoading();
    return TBackgroundSpelling::Loading;
  }
  const int32_t length = std::min(doc.GetParLength(count_.Par), SampleLength);
  const bool usable = checker && checker->IsUsable();
  // A checker that cannot be used is charged one error per character, so that its total does not
  // look like a good result.
  const int found = usable ? CountErrors(ScanSpelling(doc, count_.Par, 0, length, {.Checker = checker})) : length;
  errors += found;
  count_.Fewest = std::min(count_.Fewest, found);
  count_.Checker = (count_.Checker + 1) % count_.Errors.size();
  // All checkers have seen this paragraph; now it is scanned in its own languages, for comparison.
  if (count_.Checker == 0) {
    const TSpellScan own = ScanSpelling(doc, count_.Par, 0, length);
    // Text that no checker understands, such as Latin, has its language for a reason.
    const bool foreign = own.Unchecked > 0 && count_.Fewest * 2 > own.Unchecked;
    count_.Fewest = INT_MAX;
    // With 20 unchecked words and 12 errors from the best checker, 24 > 20: the text is foreign to
    // all of them and its 20 words are not held against the present languages. With 5 errors from
    // the best checker they are.
    count_.OwnErrors += CountErrors(own) - (foreign ? own.Unchecked : 0);
    count_.Chars += length;
    count_.Par++;
  }
  return TBackgroundSpelling::More;
}

void TLanguageCheck::Conclude(TDocEditing& doc) {
  const TCount count = std::exchange(count_, {});
  const int own = count.OwnErrors;
  // After 30 doubts the next count waits for 60.
  nextAt_[doc.Serial] = 2 * CountDoubts();
  if (count.Errors.empty()) return;
  const auto [language, errors] = *std::ranges::min_element(count.Errors, {}, &std::pair<int32_t, int>::second);
  // The best checker must win by more than ten errors and by more than a tenth, and must itself
  // find fewer than one error in 70 characters. With 60 errors of its own the text needs a checker
  // with fewer than 50; with 200, one with fewer than 180.
  if (errors >= own - FewErrors || errors * 10 >= own * 9 || int64_t{errors} * CharsPerError >= count.Chars) return;
  // From here on the document is practically never counted again, whatever the user answers.
  nextAt_[doc.Serial] = INT32_MAX;
  const auto refused = RefusedLanguageList.find(doc.FileName);
  if (refused == RefusedLanguageList.end() || refused->second != language) proposal_ = language;
}

void TLanguageCheck::Propose(TDocEditing& doc) {
  // Cleared before the question is shown, so that HasProposal is already false while the box is
  // open.
  const int32_t language = std::exchange(proposal_, 0);
  const std::string question =
      "Ce document contient du texte qui a pu être associé à une langue ou à un dialecte inapproprié. Si c'est le "
      "cas, "
      "la correction automatique, la vérification orthographique, et divers autres modules de Veltrano pourraient bien "
      "ne pas fonctionner correctement dans ce document.\r\rCe document contient-il exclusivement du texte appartenant "
      "à "
      "la langue ou au dialecte suivant :\r\r" +
      GetLanguageName(language);
  if (Host().ShowOptionalMessageBox(omWrongLanguage, question, bkConfirmation, bbYes | bbNo) == mrYes) {
    SetLanguageOfText(doc, language);
  } else if (GetFileInfo(doc.FileName).Exists) {
    // The refusal is kept under the file's name, hence only for a document that has a file. It
    // silences this one language, not others.
    RefusedLanguageList[doc.FileName] = language;
  }
}
