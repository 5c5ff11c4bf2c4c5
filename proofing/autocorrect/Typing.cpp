// The corrections that follow a typed separator.
#include <utility>

#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/text/CaretScope.h"
#include "editing/text/SpaceAtGap.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/Rules.h"

namespace {

bool IsBreak(char16_t typed) {
  return typed == u'\r' || typed == u'\v' || typed == u'\f' || typed == 0x0F || typed == scCellEnd;
}

// There quotes, dashes and figures are code.
bool IsSourceOfPage(const TDocModel& doc) {
  const std::u16string extension = LowerCaseW(ExtractFileExt(doc.FileName));
  return IsPlainText(doc.Format) && (extension == u".htm" || extension == u".html" || extension == u".xhtml");
}

// The capital comes last: another rule may have replaced the word.
std::vector<TRule> RulesAfter(char16_t typed) {
  std::vector<TRule> rules{arTurnedQuote, arReplace, arTwoCapitals, arCapsLock, arQuotes, arOrdinal, arFraction};
  if (typed < u' ' || BlankChars.Contains(typed) || (DashChars.Contains(typed) && typed != u'-'))
    rules.push_back(arAddress);
  rules.insert(rules.end(), {arLanguage1, arLanguage2, arSentenceCapital});
  if (typed == u'\r') rules.insert(rules.end(), {arList, arTable, arRule});
  if (typed == u' ' || typed == u'\t') rules.push_back(arRepeatedLabel);
  return rules;
}

// The paragraph that was begun last with a word or sign and a blank.
struct TBegunPar {
  int Doc = 0, Par = -1;
  bool operator==(const TBegunPar&) const = default;
} begunPar, labelledPar;  // and the one whose number was typed again: "2. a) Calculer" keeps both

// A sign with its blank that was taken for the item's bullet, until it proves to belong to a value: "> 5 mg", "- 3 kg".
struct TTakenSign {
  TBegunPar Place;
  std::u16string Text;
} takenSign;

std::u16string FindSignOfValue(const TRuleSite& site) {
  const TPar& par = *site.Doc.Pars[site.Par];
  const std::u16string& bullet = par.GetList()->Level(std::max(0, par.Format[ppListLevel])).NumberText;
  const bool dash = DashChars.Contains(site.At(0)), dashed = bullet.size() == 1 && DashChars.Contains(bullet[0]);
  return (dash && !dashed) || (site.At(0) == u'>' && bullet != u"Ø") ? site.Text.substr(0, 2) : u"";
}

bool BringSignBack(TDocEditing& doc, const TDocPos& pos) {
  const TTakenSign sign = std::exchange(takenSign, {});
  if (sign.Text.empty() || sign.Place != TBegunPar{doc.Serial, pos.Par}) return false;
  const char16_t first = doc.Pars[pos.Par]->GetChar(0);
  if (first < u'0' || first > u'9') return false;
  TDocPos caret = doc.Caret;
  if (caret.Par == pos.Par) caret.Offset += static_cast<int32_t>(sign.Text.size());
  doc.Do.Run(daAutoCorrectTyped, [&] {
    const TFlagScope plain(doc, {sfKeepLanguage});
    doc.ReplaceText(MakeParFragment(pos.Par, 0, 0), sign.Text);
    LeaveCaretAt(doc, caret);
  });
  return true;
}

bool IsFirstBlank(const TRuleSite& site, char16_t typed, int32_t offset) {
  const char16_t blanks[] = {scTab, u' ', 0};
  return (typed == u' ' || typed == u'\t') && site.Text.find_first_of(blanks) == static_cast<size_t>(offset - 1);
}

// Where the text begins that has been typed since the caret came there: as far back as each step of the history began
// where the one before had left the caret. Deleting a letter counts as typing the one before, but not deleting what
// stands behind the caret, or the end of a paragraph.
int32_t FindTypedStart(const TDocEditing& doc, const TDocPos& pos, bool withPasted) {
  constexpr TUndoKind typing[] = {ukTyping, ukInsertCharacter, ukDelete, ukAutocorrect};
  int32_t start = pos.Offset;
  TDocPos caret = doc.Caret;
  for (int i = doc.UndoIndex; i >= 0 && start > 0; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    if (!step.PlacesAfter.empty()) return 0;  // typed at several places, of which the caret shows one
    const bool types = std::ranges::count(typing, step.Kind) > 0 || (withPasted && step.Kind == ukPaste);
    if (step.CaretAfter != caret || (!types && step.CaretBefore != caret)) break;
    const bool overSelection = !step.SelectionBefore.IsCaretOnly();
    caret = overSelection ? step.SelectionBefore[0].Start : step.CaretBefore;
    const bool letterWent = step.Kind == ukDelete && !overSelection && step.CaretBefore.Par == pos.Par &&
                            step.CaretBefore.Offset > step.CaretAfter.Offset;
    if (step.CaretAfter.Par == pos.Par) start = std::min(start, step.CaretAfter.Offset - letterWent);
    if (caret.Par == pos.Par) start = std::min(start, caret.Offset);
    if (overSelection || caret.Par != pos.Par) break;
  }
  return start;
}

// What a key has just parted was one word until now, and not only since something was deleted there.
bool EndsHalfWord(const TRuleSite& site) {
  const TDocEditing& doc = site.Doc;
  if (site.WordEnd == 0 || !IsWordLetter(doc.Pars[doc.Caret.Par]->GetChar(doc.Caret.Offset))) return false;
  if (doc.UndoIndex < 1) return true;
  const TOperation &typing = *doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)],
                   &before = *doc.UndoSteps[static_cast<size_t>(doc.UndoIndex) - 1];
  return before.Kind != ukDelete || before.CaretAfter != typing.CaretBefore;
}

// The first word behind a label, or of several that came for a shorter one, had looked like no beginning.
void CapitalizeFirstWord(TRuleSite site, int32_t from) {
  const auto word = std::find_if(site.Text.begin() + from, site.Text.end(), IsWordLetter);
  const auto end = std::find_if_not(word, site.Text.end(), IsWordLetter);
  if (word - site.Text.begin() >= site.Offset) return;
  site.MoveTo(static_cast<int32_t>(end - site.Text.begin()), false);
  if (const TFinding correction = site.Find(arSentenceCapital)) site.Apply(*correction);
}

}  // namespace

bool AutoCorrectTyped(TDocEditing& doc, char16_t typed, TDocPos pos) {
  if (!(AutocorrectOptions.Flags & acWhileTyping) || !(IsWordSeparator(typed) || typed == u'\'' || IsBreak(typed))) {
    return false;
  }
  if (IsSourceOfPage(doc) || pos.Par >= doc.Pars.Count() || pos.Offset >= doc.GetParLength(pos.Par) ||
      doc.HasSelection()) {
    return false;
  }
  if (BringSignBack(doc, pos)) {
    constexpr int32_t WithBlank = 2;
    AutoCorrectTyped(doc, typed, {pos.Par, pos.Offset + WithBlank});
    return true;
  }
  TRuleSite site(doc, pos, true);
  site.MoveTo(pos.Offset, !IsBreak(typed));
  const TBegunPar here{doc.Serial, pos.Par};
  if (IsFirstBlank(site, typed, pos.Offset)) begunPar = here;
  std::vector<TRule> rules = RulesAfter(typed);
  if (typed == u'\r' && std::exchange(labelledPar, {}) == here) std::erase(rules, arList);
  if (IsBreak(typed)) std::erase(rules, arQuotes);  // what stands before was seen when it was typed
  if (typed == u'\r' && doc.Caret != TDocPos{pos.Par + 1, 0})
    std::erase_if(rules, [](TRule rule) { return rule == arList || rule >= arTable; });

  // Mostly there is nothing to do, and no action is begun.
  if (std::ranges::none_of(rules, [&](TRule tried) { return site.Find(tried).has_value(); })) return false;

  // What stood there before the caret came stays as it is; but an address may have been pasted, and the label of a list
  // typed some time before its Enter. The new text is measured from its beginning to the paragraph's end, as
  // corrections change what is before it.
  const int32_t half = EndsHalfWord(site) ? site.WordEnd - 1 : pos.Offset;
  const int32_t typedPart = site.Mark() - std::min(half, FindTypedStart(doc, pos, false));
  const int32_t pastedPart = site.Mark() - std::min(half, FindTypedStart(doc, pos, true));
  const auto findNew = [&](TRule tried) {
    const TFinding found = site.Find(tried);
    const int32_t start = site.Mark() - (tried == arAddress ? pastedPart : typedPart);
    return found && (found->To > start || (tried == arList && begunPar == here)) ? found : TFinding();
  };
  auto rule = std::ranges::find_if(rules, [&](TRule tried) { return findNew(tried).has_value(); });
  if (rule == rules.end()) return false;
  const TDocPos caret = doc.Caret;
  const int32_t fromEnd = doc.GetParLength(caret.Par) - caret.Offset;
  const TCharFormat format = doc.GetCaretCharFormat();
  const int32_t length = site.Mark();
  const char16_t owedSpace = GetOwedSpace(doc);
  doc.Do.Run(daAutoCorrectTyped, [&] {
    const bool wasInTable = doc.IsInTable(pos.Par);
    for (; rule != rules.end(); ++rule) {
      const TFinding correction = findNew(*rule);
      if (!correction) continue;
      if (*rule == arRepeatedLabel) {
        labelledPar = here;
        takenSign = {here, doc.Pars[pos.Par]->GetList() ? FindSignOfValue(site) : u""};
      }
      site.Apply(*correction);
      if (*rule != arList && *rule != arReplace) continue;
      const bool goesOn = *rule == arList && site.At(site.Mark() - 1) == u';';  // the next items begin like this one
      if (!goesOn) CapitalizeFirstWord(site, *rule == arList ? 0 : correction->From);
      site.Reread();
    }
    doc.Caret = doc.IsInTable(pos.Par) != wasInTable ? TDocPos{pos.Par, 0}
                : caret.Par == pos.Par               ? TDocPos{caret.Par, doc.GetParLength(caret.Par) - fromEnd}
                                                     : caret;
    LeaveCaretAt(doc, doc.Caret);
    ChooseNextFormat(doc, format);  // neither raised nor a link
    OweSpace(doc, owedSpace);
  });
  doc.TypedChars = std::max(0, doc.TypedChars + site.Mark() - length);
  return doc.StateFlags[sfActionChanged];
}
