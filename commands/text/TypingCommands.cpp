// What keys do to the text: breaks and characters that no key types, and everything that deletes.
#include <algorithm>
#include <iterator>
#include <optional>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/text/TypingCommands.h"
#include "document/layout/Line.h"
#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "document/view/FoldedSelection.h"
#include "document/view/SelectionQueries.h"
#include "document/view/WordSteps.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/fields/TypingInFields.h"
#include "editing/fields/WaitingReferences.h"
#include "editing/formatting/DropCaps.h"
#include "editing/pages/Notes.h"
#include "editing/places/MovedChapters.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/Deletion.h"
#include "editing/text/InsertCharacter.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/LeftLine.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/MultipleTyping.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"
#include "platform/Accents.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

// --- Breaks and characters

// What the commands from cmInsertParagraph on insert. The four breaks are typed; the others are inserted as they are.
constexpr char16_t Characters[] = {u'\r',  u'\v',  u'\f',  u'\t',  0x00A9, 0x00AE, 0x2122, 0x00A0, 0x2011, 0x00AD,
                                   0x2026, 0x2014, 0x2013, 0x0027, 0x2018, 0x2019, 0x201C, 0x201D, 0x00AB, 0x00BB,
                                   0x201E, 0x201C, 0x000F, 0x00A7, 0x00B6, 0x2003, 0x2002, 0x2005};
constexpr char16_t PageBreak = u'\f', ColumnBreak = 0x000F;

// A selection that ends with the mark of a paragraph in front of a table leaves that mark alone: else the table would
// lose the paragraph before it.
void TrimSelectionBeforeTable(TDoc& doc) {
  if (!doc.HasSelection()) return;
  TFragment& last = doc.Selection.Last();
  const TDocPos end = last.End;
  const int before = end.Offset == 0 ? end.Par - 1 : end.Par;
  const bool behindMark = end.Offset == 0 || end.Offset == doc.GetParLength(end.Par);
  if (!behindMark || before < last.Start.Par || before + 1 >= doc.Pars.Count()) return;
  if (doc.IsInTable(before) || !doc.IsInTable(before + 1)) return;
  last.End = {before, doc.GetParLength(before) - 1};
  doc.SelectionChanged();
}

void InsertBreak(TDoc& doc, char16_t character) {
  const bool inTable = IsSelectionInOneTable(doc);
  if (character == u'\r' && inTable && !doc.HasSelection() && doc.Caret == doc.GetTableRange(doc.Caret.Par).Start) {
    ExecuteCommand(cmSplitTable);
    return;
  }
  TrimSelectionBeforeTable(doc);
  if ((character == u'\r' || character == u'\v') && IsCellBlockSelection(doc, doc.Selection) &&
      TypeAtAllPlaces(doc, {&character, 1}))
    return PlayEventSound(esBreak);
  if (const TDocPos end = GetSelectionAcrossHeadings(doc, 0).End; end != doc.Selection.Last().End) {
    while (doc.Selection.Last().Start >= end) doc.Selection.Delete(doc.Selection.Count() - 1);
    doc.SelectionChanged();
  }
  LeaveFoldedText(doc, doc.Selection);
  const TDocPos start = BeforeDropCap(doc, doc.Caret);
  if (character != u'\v' && !doc.HasSelection() && start != doc.Caret) doc.SetCaretAt(start.Par, start.Offset);
  const bool pageOrColumn = character == PageBreak || character == ColumnBreak;
  const int32_t before = doc.GetLastOperationId();
  if (pageOrColumn && inTable) ExecuteCommand(cmSplitTable);
  const bool split = doc.GetLastOperationId() != before;

  // A page or column break stands in a paragraph of its own. The table goes on at the top of the page.
  std::u16string text;
  const TDocPos place = doc.HasSelection() ? doc.Selection[0].Start : doc.Caret;
  if (pageOrColumn && place.Offset > 0) text += u'\r';
  text += character;
  if (character == PageBreak && !split) text += u'\r';
  // In front of the text behind one, the first mark is that of the break.
  const TPar& par = *doc.Pars[place.Par];
  const bool behindBreak = place.Offset > 0 && place.Offset < par.Length() - 1 && par.OnlyBreaksBefore(place.Offset);
  if (character == u'\r' && behindBreak && par.GetChar(place.Offset - 1) == scPageBreak) text += u'\r';
  const auto type = [&] {
    const TFlagScope language(doc, {sfKeepLanguage});
    doc.Do.Run(daTypeText, [&] {
      doc.TypeText(text);
      // In front of the heading behind a folded one it would be hidden, and begin no page.
      if (pageOrColumn) doc.ExpandCollapsed(doc.GetParRange(place.Par));
    });
  };
  if (split) {
    doc.Do.RunChained(ukTableFormat, type);
    doc.SetCaretAt(doc.Caret.Par + 1, 0);
  } else {
    type();
  }
  PlayEventSound(esBreak);
  DocFormHost().CharacterInserted(doc, character, place);
}

void InsertCharacterCommand(const TCommandCall& call) {
  const char16_t character = Characters[call.Id - cmInsertParagraph];
  if (character == u'\r' || character == u'\v' || character == PageBreak || character == ColumnBreak)
    return InsertBreak(call.Doc(), character);
  InsertCharacter(call.Doc(), character);
  if (character != u'\'')
    DocFormHost().CharacterInserted(call.Doc(), character, call.Doc().Caret);  // it is meant straight
}

// --- Deleting

TDeleteFlag SpacingFlag() { return EditOptions.Flags & eoSmartSpacing ? dfAdjustSpaces : dfNone; }

bool HoldsNoteEnd(TDoc& doc, const TFragment& range) {
  if (!RangeHasNoteEndMark(doc, range)) return false;
  Host().ShowMessageBox(
      "Désolé, mais il n'est pas possible de supprimer la dernière marque de paragraphe d'une note de bas de page ou "
      "de fin.\rPour retirer une note de bas de page ou de fin complètement, il vous faut supprimer l'appel de note "
      "correspondant dans le corps du texte principal. La note sera alors automatiquement supprimée.",
      bkInformation, bbOk);
  return true;
}

// The paragraphs round a section break stay two without it, as they do without a page break.
bool DeleteBreakBetweenTexts(TDoc& doc, const TFragment& range) {
  const TDocPos start = range.Start;
  if (doc.Pars[start.Par]->GetChar(start.Offset) != scSectionBreak) return false;
  if (start.Offset == 0 || doc.GetParLength(start.Par + 1) == 1) return false;
  const bool forward = doc.Caret == start;
  doc.Do.Run(daDeleteText, [&] {
    doc.InsertText(u"\r", start);
    doc.DeleteText(MakeFragment(start.Par + 1, 0, start.Par + 2, 0));
    doc.Caret = doc.GetPostActions().Caret = forward ? start : TDocPos{start.Par + 1, 0};
  });
  return true;
}

// One character, by a key, or one at each place of typing: such steps are undone word by word.
void DeleteCharacter(TDoc& doc, const TFragment& range, TDeleteFlags flags) {
  if (HoldsNoteEnd(doc, range)) return;
  const char16_t character = doc.Pars[range.Start.Par]->GetChar(range.Start.Offset);
  const TFlagScope inWord(doc, {sfInWord});
  if (!DeleteAtAllPlaces(doc, range.Start >= doc.Caret) && !DeleteBreakBetweenTexts(doc, range)) {
    doc.Do.Run(daDeleteText, [&] {
      const TTargetsOfPar targets(doc, range.Start.Par);
      doc.Do.DeleteText(range, flags);
      if (character == scParEnd) targets.TakeIn();
    });
  }
  if (!doc.StateFlags[sfActionChanged] || doc.UndoSteps.empty()) return;
  TOperation& step = *doc.UndoSteps.back();
  step.Flags |= character == u' ' || character == scLineBreak ? ofWordBreak : character > u' ' ? ofWordChar : 0;
  step.KeyboardDeletion = true;
  PlayEventSound(esDeleted);
}

// The break beside the caret goes, and the texts round it stay two paragraphs. Nobody sees in which of them it stands,
// or that it has one of its own.
std::optional<TFragment> FindBreakBeside(TDoc& doc, bool forward) {
  const TFragment story = GetCaretStoryRange(doc);
  TDocPos pos = doc.Caret;
  if (forward && pos.Offset > 0 && doc.Pars[pos.Par]->GetChar(pos.Offset) == scParEnd) {
    if (pos.Par == story.End.Par) return {};
    pos = {pos.Par + 1, 0};
    if (doc.Pars[pos.Par]->GetChar(0) == scSectionBreak) return MakeFragment(pos.Par, 0, pos.Par + 1, 0);
  } else if (!forward && pos.Offset > 0) {
    pos.Offset--;
  } else if (!forward) {
    if (pos.Par == story.Start.Par || !doc.Pars[pos.Par - 1]->EndsWithMark(scParEnd)) return {};
    pos = {pos.Par - 1, doc.GetParLength(pos.Par - 1) - 2};
  }
  const TPar& par = *doc.Pars[pos.Par];
  const char16_t code = pos.Offset < 0 ? char16_t{} : par.GetChar(pos.Offset);
  if (code != scPageBreak && code != scColumnBreak) return {};
  const bool writesBehind =
      !forward && pos.Par == doc.Caret.Par && code == scColumnBreak;  // on the column's first line
  const bool alone = par.Length() == 2 && par.EndsWithMark(scParEnd) && pos.Par < story.End.Par && !writesBehind;
  return alone && !doc.IsInTable(pos.Par + 1) ? MakeFragment(pos.Par, 0, pos.Par + 1, 0)
                                              : MakeCharFragment(pos.Par, pos.Offset);
}

bool DeleteBreakBeside(TDoc& doc, bool forward) {
  const std::optional<TFragment> range = FindBreakBeside(doc, forward);
  if (!range) return false;
  TCompoundFragment caret(TFragment{doc.Caret, doc.Caret});
  caret.AdjustForReplace(*range, {range->Start, range->Start});
  DeleteCharacter(doc, *range, dfNone);
  doc.SetCaretAt(caret[0].Start.Par, caret[0].Start.Offset);
  return true;
}

void DeleteForGood(TDoc& doc, TDeleteFlags how) {
  const int32_t before = doc.GetLastOperationId();
  DeleteSelection(doc, how);
  if (doc.GetLastOperationId() != before) LeadToSuccessorsOfDeleted(doc);
}

void DeleteForward(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (doc.HasSelection() || !doc.SelectedShapes.IsEmpty()) return DeleteForGood(doc, dfShapes);
  const TDocPos from = doc.Caret, end = GetCaretStoryRange(doc).End;
  TDocPos to{from.Par, from.Offset + 1};
  const char16_t character = doc.Pars[from.Par]->GetChar(from.Offset);
  if (character >= 0xD800 && character < 0xDC00) to.Offset++;
  // Some texts hold accents apart from their letters.
  while (IsAccent(doc.Pars[from.Par]->GetChar(to.Offset))) to.Offset++;
  if (to.Par == end.Par && to.Offset >= doc.GetParLength(end.Par)) {  // the last mark stays
    HoldsNoteEnd(doc, {from, to});
    return;
  }
  if (!DeleteBreakBeside(doc, true)) DeleteCharacter(doc, {from, to}, dfTrailingPars | dfFirstOfEmpty);
}

void DeleteBackward(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (doc.HasSelection()) {
    if (!IsCellBlockSelection(doc, doc.Selection) || !ExecuteCommand(cmDeleteCells)) DeleteForGood(doc, dfNone);
    return;
  }
  if (!doc.SelectedShapes.IsEmpty()) return DeleteSelection(doc, dfShapes);
  if (doc.Caret <= GetCaretStoryRange(doc).Start) return;
  if (DeleteBreakBeside(doc, false)) return;
  TDocPos from = doc.Caret;
  if (!doc.PrevPos(from)) return;
  const auto isHalf = [&](int32_t offset, char16_t which) {
    return (doc.Pars[from.Par]->GetChar(offset) & 0xFC00) == which;
  };
  if (from.Offset > 0 && isHalf(from.Offset, 0xDC00) && isHalf(from.Offset - 1, 0xD800)) from.Offset--;
  DeleteCharacter(doc, {from, doc.Caret}, dfListFormat | dfFirstOfEmpty);
}

// Deletes from the caret, or the start of the selection, to the start of the word or the next one.
void DeleteWord(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const bool forward = call.Id == cmDeleteNextWord;
  const TDocPos from = doc.GetSelStartPos();
  TDocPos to = forward ? GetNextWordStart(doc, from) : GetPrevWordStart(doc, from);
  if (from == to) return;
  // Behind a word, the space alone would come back at once: the next word goes with it.
  if (forward && SpacingFlag() && from.Par == to.Par && to.Offset < doc.GetParLength(to.Par) - 1 &&
      std::ranges::all_of(doc.GetText({from, to}), [](char16_t c) { return BlankChars.Contains(c); })) {
    to = GetNextWordStart(doc, to);
  }
  const TFragment range{std::min(from, to), std::max(from, to)};
  if (HoldsNoteEnd(doc, range)) return;
  if (doc.HasSelection()) doc.SetCaretAt(from.Par, from.Offset, INT32_MAX, cfClearSelection);
  // What a collapsed heading hides between the two words stays, and comes to light. A break between them is what goes.
  const int before = range.End.Par - 1;
  if (FindBreakBeside(doc, forward) ||
      (range.Start.Par <= before && (doc.IsParHidden(before) || doc.Pars[before]->GetSectionBreak())))
    return forward ? DeleteForward(call) : DeleteBackward(call);
  // At the end of a paragraph another word will be typed, and the space before it is there already.
  const bool atEnd = !forward && range.End.Offset == doc.GetParLength(range.End.Par) - 1;
  doc.Do.DeleteText(range, (atEnd ? dfNone : SpacingFlag()) | (forward ? dfTrailingPars : dfNone));
  PlayEventSound(esDeleted);
}

void DeleteInLine(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TDocPos pos = doc.GetSelStartPos();
  doc.LocatePos(pos);
  const TPar& par = *doc.Pars[pos.Par];
  const TLine& line = *par.Lines[pos.Line];
  int32_t from = line.FirstChar, to = line.EndChar();
  if (call.Id == cmDeleteToLineStart) to = pos.Offset;
  if (call.Id == cmDeleteToLineEnd) {
    from = pos.Offset;
    to = line.FirstChar + line.CharIndexAtX(INT32_MAX);
  }
  const TFragment range = WithoutCellOrSectionEnd(doc, MakeParFragment(pos.Par, from, to));
  if (from >= to || HoldsNoteEnd(doc, range)) return;
  if (doc.HasSelection()) doc.SetCaretAt(pos.Par, pos.Offset, INT32_MAX, cfClearSelection);
  doc.Do.DeleteText(range, SpacingFlag() | dfTrailingPars);
  PlayEventSound(esDeleted);
}

}  // namespace

void DeleteSelection(TDoc& doc, TDeleteFlags how) {
  if (doc.StateFlags[sfListNumberSelection]) {
    if (!ExecuteCommand(cmRemoveNumbers)) doc.Do.RemoveListFormat();
    return;
  }
  for (const TFragment& range : doc.Selection) {
    if (doc.HasSelection() && HoldsNoteEnd(doc, range)) return;
  }
  if (doc.HasSingleSelection()) {
    const TFragment range = doc.Selection[0];
    const auto& [start, end] = range;
    const bool isOne = end == TDocPos{start.Par, start.Offset + 1} || end == TDocPos{start.Par + 1, 0};
    if (isOne && DeleteBreakBetweenTexts(doc, range)) return;
  }
  const bool allNotes = doc.StateFlags[sfClipNotesDoc] && doc.Selection == doc.GetMainTextRange();
  if (allNotes && ExecuteCommand(cmClearClipNotes)) return;  // their styles and pages go too
  const TDeleteFlag spaces = EditOptions.Flags & eoSmartSpacing ? dfSpacesByWord : dfNone;
  TCompoundFragment ranges = GetOwnCellsOfColumns(doc, bool(how & dfMoved));
  AddMarkOfLines(doc, ranges);
  doc.ExtendOverFollowingCollapsed(ranges);
  ranges[0] = LeaveNoteMark(doc, ranges[0]);
  doc.Do.Run(daDeleteText, [&] {
    std::optional<TLeavingChapters> chapters;
    std::optional<TLeftLine> line;
    if (how & dfMoved) {
      chapters.emplace(doc, ranges);
      line.emplace(doc, ranges);
    }
    doc.Do.DeleteText(ranges, how | dfTrailingPars | spaces);
    if (chapters) chapters->Remember();
    if (line) line->Remember();
  });
  PlayEventSound(esDeleted);
}

void AddTypingCommands() {
  std::vector<int> characters =
      Numbers(cmInsertParagraph, cmInsertParagraph + static_cast<int>(std::size(Characters)) - 1);
  std::erase_if(characters, [](int id) { return id == cmInsertPageBreak || id == cmInsertColumnBreak; });
  const TCommand commands[] = {
      {characters, NeedsText, InsertCharacterCommand},
      {{cmInsertPageBreak, cmInsertColumnBreak}, CanInsertBreak, InsertCharacterCommand},
      {{cmDelete}, NeedsDocument, DeleteForward},
      {{cmDeleteBackward}, NeedsDocument, DeleteBackward},
      {{cmDeletePreviousWord, cmDeleteNextWord}, NeedsText, DeleteWord},
      {{cmDeleteLine, cmDeleteToLineStart, cmDeleteToLineEnd}, NeedsText, DeleteInLine},
  };
  AddCommands(commands);
}
