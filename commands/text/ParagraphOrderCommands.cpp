// Paragraphs that are joined, split, sorted and moved, and the case of letters.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/Words.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/text/LetterCase.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "ui/EditCommandIds.h"

namespace {

// The whole paragraphs that one range of the selection touches, or the caret's.
TFragment SelectedPars(TDoc& doc) {
  TFragment range = NewSelectionFragment(doc)[0];
  // A range that ends at offset 0 of a paragraph holds none of its text, so it steps back to the
  // end of the paragraph before: from paragraph 3 to offset 0 of paragraph 6 gives 3 to 5. The
  // second test keeps an empty range at offset 0 in its own paragraph.
  if (range.End.Offset == 0 && range.End.Par > range.Start.Par) range.End = doc.GetParEndPos(range.End.Par - 1);
  return range;
}

TDisabledReason NeedsOneRange(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  // A caret alone will do. Several ranges are refused, as SelectedPars looks at the first one
  // only.
  return call.Doc().HasSelection() && !IsSingleRangeSelection(call.Doc()) ? drMultiSelection : Enabled;
}

// The base for joining and, through CanSort, for sorting: one range of at least two paragraphs,
// either all in one cell or all outside tables.
TDisabledReason HasParagraphs(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  TDoc& doc = call.Doc();
  if (!doc.HasSelection()) return drNoSelection;
  const TDisabledReason reason = NeedsOneRange(call);
  if (reason != Enabled) return reason;
  const TFragment pars = SelectedPars(doc);
  if (pars.Start.Par == pars.End.Par) return "un seul paragraphe est sélectionné";
  // With both ends in one cell the loop is skipped. Otherwise one paragraph in a table is enough
  // to refuse, so a range that runs from plain text into a table fails too.
  const bool oneCell = doc.IsInTable(pars.Start.Par) && doc.InSameCell(pars.Start.Par, pars.End.Par);
  for (int par = pars.Start.Par; par <= pars.End.Par && !oneCell; par++) {
    if (doc.IsInTable(par)) return drTables;
  }
  return SelectionSpansTwoNotes(doc) ? drSeveralNotes : Enabled;
}

TDisabledReason CanSort(const TCommandCall& call) {
  const TDisabledReason reason = HasParagraphs(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  if (SelectionInNotes(doc)) return drInNotes;
  const TFragment pars = SelectedPars(doc);
  // HasParagraphs lets paragraphs within one cell through, for joining; sorting does not take
  // them.
  if (doc.IsInTable(pars.Start.Par) || IsTableLeftBehind(doc)) return drTables;
  for (const auto& [first, last] : doc.GetCollapsedRanges()) {
    // A collapsed range may begin at the first selected paragraph, but not at a later one or right
    // behind the last. With paragraphs 4 to 7 selected, a first of 5 to 8 refuses the sort, while
    // 4 or 9 does not.
    if (first > pars.Start.Par && first <= pars.End.Par + 1) return drCollapsedText;
  }
  if (TouchesMarkRange(doc, MakeFragment(pars.Start.Par, 0, pars.End.Par, doc.GetParLength(pars.End.Par)), false))
    return "la sélection contient des champs et des signets complexes";
  for (int par = pars.Start.Par; par <= pars.End.Par; par++) {
    std::u16string text = doc.Pars[par]->GetText();
    const auto isBreak = [](char16_t c) { return c == scSectionBreak || c == scColumnBreak || c == scPageBreak; };
    // The last paragraph is tested without its closing mark, and without the breaks right before a
    // normal one. "abc", page break, mark passes; a paragraph that is a page break and its mark is
    // refused, because one character is always left to test.
    if (par == pars.End.Par) {  // a break behind them stays there
      const char16_t mark = text.back();
      text.pop_back();
      while (mark == scParEnd && text.size() > 1 && isBreak(text.back())) text.pop_back();
    }
    if (std::any_of(text.begin(), text.end(), isBreak))
      return "la sélection contient des sauts de colonne, de page, ou de section";
  }
  return Enabled;
}

void Sort(const TCommandCall& call) { call.Doc().Do.SortParagraphs(call.Id == cmSortDescending); }

void Join(const TCommandCall& call) { call.Doc().Do.JoinParagraphs(); }

void Split(const TCommandCall& call) { call.Doc().Do.SplitParagraphs(); }

void Move(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TFragment pars = SelectedPars(doc);
  // NeedsText alone enables this command, so complex marks are found only here, and answered with
  // a message. Whole paragraphs are tested, even where the selection covers part of them.
  if (TouchesMarkRange(doc, MakeFragment(pars.Start.Par, 0, pars.End.Par, doc.GetParLength(pars.End.Par)), true)) {
    Host().ShowMessageBox(
        "Cette action ne peut pas s'appliquer à une sélection qui comprend des signets ou des champs de structure "
        "complexe.",
        bkInformation, bbOk);
    return;
  }
  doc.Do.MoveParagraphs(call.Id == cmMoveParagraphsUp);
}

// --- Case: of the selection, or the word at the caret

TLetterCase CaseOf(int id) {
  constexpr std::pair<int, TLetterCase> cases[] = {{cmUpperCase, lcUpper},
                                                   {cmLowerCase, lcLower},
                                                   {cmInvertCase, lcInverted},
                                                   {cmSentenceCase, lcSentences},
                                                   {cmTitleCase, lcWords}};
  for (const auto& [command, letterCase] : cases) {
    if (command == id) return letterCase;
  }
  // For an id that is not in the list; the five that are registered with Change all are.
  return lcUpper;
}

// Change falls back on the text at the caret when nothing is selected, so a word has to stand
// there, even for the case of sentences.
TDisabledReason HasLetters(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled || call.Doc().HasSelection()) return reason;
  return GetWordAt(call.Doc(), call.Doc().Caret).Length ? Enabled : drNoSelection;
}

// Gives each case its own name in the undo list; ukCommand is left for a value outside the five.
TUndoKind UndoKindOf(TLetterCase letterCase) {
  switch (letterCase) {
    case lcUpper:
      return ukUpperCase;
    case lcLower:
      return ukLowerCase;
    case lcInverted:
      return ukInvertCase;
    case lcSentences:
      return ukSentenceCase;
    case lcWords:
      return ukCapitalizeWords;
  }
  return ukCommand;
}

void Change(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TLetterCase letterCase = CaseOf(call.Id);
  TCompoundFragment ranges = GetTextToFormat(doc);
  // Without a selection the ranges from GetTextToFormat are replaced: by the sentence round the
  // caret for the case of sentences, by the word for the others.
  if (!doc.HasSelection()) {
    ranges =
        letterCase == lcSentences ? GetSentenceAt(doc, doc.Caret) : MakeFragmentFromSpan(GetWordAt(doc, doc.Caret));
  }
  doc.Do.Run(
      daChangeCase, [&] { ChangeCase(doc, ranges, letterCase); }, UndoKindOf(letterCase));
}

}  // namespace

// A new case needs its command here, in CaseOf and in UndoKindOf; without the pair in CaseOf it
// would turn letters into capitals.
void AddParagraphOrderCommands() {
  static const TCommand commands[] = {
      {{cmJoinParagraphs}, HasParagraphs, Join},
      {{cmSplitParagraphs}, NeedsOneRange, Split},
      {{cmSortAscending, cmSortDescending}, CanSort, Sort},
      {{cmMoveParagraphsUp, cmMoveParagraphsDown}, NeedsText, Move},
      {{cmUpperCase, cmLowerCase, cmInvertCase, cmSentenceCase, cmTitleCase}, HasLetters, Change},
      {{cmChangeCase},
       With<&TCommandHost::DropDown, HasLetters>,
       [](const TCommandCall& call) { CommandHost.DropDown(call.Id); }},
  };
  AddCommands(commands);
}
