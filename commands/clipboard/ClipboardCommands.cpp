// Copying, cutting and pasting; duplicating the selection; copying the formats of font and paragraph together.
#include <algorithm>
#include <span>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/clipboard/ClipboardCommands.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/clipboard/Drops.h"
#include "commands/formatting/CopiedParFormat.h"
#include "commands/text/TypingCommands.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/text/Deletion.h"
#include "editing/text/LeftLine.h"
#include "editing/undo/Undo.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Copy.h"
#include "formats/paste/SelectedCells.h"
#include "foundation/core/Errors.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/Clipboard.h"
#include "platform/Nls.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// False, after telling the user, when the clipboard has not taken all of it.
bool CopyToClipboard(TDoc& doc, std::u16string_view plainText = {}) {
  try {
    GetClipboardManager().Copy(doc, plainText);
    return true;
  } catch (const std::exception&) {
    ShowError(
        "Erreur lors de la copie dans le Presse-papiers. La cause peut en être une insuffisance de ressources "
        "système.");
    return false;
  }
}

// The steps by which the content of the clipboard left its document, and the one by which it came back.
struct {
  const TDoc* Doc = nullptr;  // perhaps closed by now
  int32_t LastStep = 0;
  int Count = 0;
  DWORD Clipboard = 0;
  int CaretMoves = 0;
  uint32_t Section = 0;  // see TPasteData
  int32_t Return = 0;
} cut;

// Whether the content was cut, from this document or another, and stands nowhere in this one, also when steps were
// undone.
bool IsCutOut(const TDoc& doc) {
  const std::span done(doc.UndoSteps.data(), static_cast<size_t>(doc.UndoIndex + 1));
  const auto isDone = [&](int32_t step) {
    return std::ranges::any_of(done, [&](const auto& operation) { return operation->Id == step; });
  };
  return cut.Count > 0 && cut.Clipboard == GetClipboardSequenceNumber() && (cut.Doc != &doc || isDone(cut.LastStep)) &&
         !isDone(cut.Return);
}

void Cut(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!CopyToClipboard(doc)) return;
  const int before = doc.UndoIndex;
  const uint32_t section = doc.GetSection(GetFirstSelectedPar(doc))->Handle();
  DeleteCopiedSelection(doc);
  cut = {.Doc = &doc,
         .LastStep = doc.GetLastOperationId(),
         .Count = doc.UndoIndex - before,
         .Clipboard = GetClipboardSequenceNumber(),
         .CaretMoves = doc.CaretMoves,
         .Section = section};
  if (!doc.HasSelection()) PlayEventSound(esCut);
}

// What comes back to where it was cut, with nothing done since, is as if it had never gone.
bool PasteCutBack(TDoc& doc) {
  if (!doc.CanUndo() || cut.Count == 0 || cut.Clipboard != GetClipboardSequenceNumber()) return false;
  const TOperation& last = *doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)];
  if (last.Id != cut.LastStep || doc.Caret != last.CaretAfter || doc.Selection != last.SelectionAfter) return false;
  // Who puts the caret into a cell wants it to come there, also where the cut had left it.
  if (doc.IsInTable(doc.Caret.Par) && doc.CaretMoves != cut.CaretMoves) return false;
  doc.Do.TakeStepsBack(cut.Count);
  return true;
}

// --- Pasting

TDisabledReason CanPaste(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (IsRowEndOnlySelection(call.Doc())) return drOnlyRowEnds;
  return GetClipboardManager().HasPastableContent()
             ? Enabled
             : "le Presse-papiers ne contient aucun format de données utilisable";
}

TDisabledReason CanPasteCells(const TCommandCall& call) {
  if (const TDisabledReason reason = CanPaste(call); reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  const TCopiedCells cells = GetClipboardManager().GetCopiedCells();
  if (cells == ccNone) return "le Presse-papiers ne contient pas de cellules de tableau";
  if (doc.HasSelection() || !IsSelectionInOneTable(doc))
    return "le curseur d'insertion n'est pas dans une cellule de tableau, ou du texte est sélectionné";
  return call.Id == pmNewColumns && cells != ccColumns && cells != ccTable
             ? "le Presse-papiers ne contient pas de colonnes entières"
             : Enabled;
}

// The first of the formats that can be read.
void PasteFirstOf(TDoc& doc, TPasteMode mode, const std::vector<TClipFormat>& formats) {
  TClipboardManager& clipboard = GetClipboardManager();
  DocFormHost().ShowStatusText({});
  for (TClipFormat format : formats) {
    if (format == clFiles) {  // where they bring nothing, a picture that comes with them does
      const int32_t before = doc.GetLastOperationId();
      InsertFiles(doc, clipboard.ReadFiles(), false);
      if (doc.GetLastOperationId() != before || std::ranges::find(formats, clBitmap) == formats.end()) return;
      format = clBitmap;
    }
    std::optional<TPasteData> data = clipboard.Read(format);
    if (!data) continue;
    data->Mode = mode;
    data->IsCut = IsCutOut(doc);
    data->IsMoved = data->IsCut && cut.Doc == &doc;
    data->Section = data->IsMoved ? cut.Section : 0;
    if (data->IsMoved) data->CutBy = {cut.LastStep};
    const int32_t before = doc.GetLastOperationId();
    if (PasteInto(doc, *data) == ptNothing) continue;
    if (data->IsMoved && doc.GetLastOperationId() != before) cut.Return = doc.GetLastOperationId();
    return PlayEventSound(esPasted);
  }
}

// What comes over its like leaves all as it is, with the sections that begin or end there.
bool PasteOverItself(TDoc& doc) {
  TClipboardManager& clipboard = GetClipboardManager();
  if (!clipboard.IsOwner() || !doc.HasSingleSelection() || IsCellBlockSelection(doc, doc.Selection)) return false;
  const std::optional<TPasteData> copied = clipboard.Read(clRtf);
  if (!copied || copied->Data != CopySelection(doc).Data) return false;
  const TDocPos end = std::min(doc.Selection[0].End, GetCaretStoryRange(doc).End);
  const bool isBehindMark = end.Offset == doc.GetParLength(end.Par) && end.Par < GetCaretStoryRange(doc).End.Par;
  doc.SetCaretAt(end.Par + isBehindMark, isBehindMark ? 0 : std::min(end.Offset, doc.GetParLength(end.Par) - 1),
                 INT32_MAX, cfClearSelection);
  return true;
}

void Paste(const TCommandCall& call) {
  std::vector<TClipFormat> formats = GetClipboardManager().GetFormats();
  if (call.Id == cmPasteSpecial) {
    TClipFormat format = formats[0];
    if (CommandHost.AskPasteFormat(formats, format)) PasteFirstOf(call.Doc(), pmPaste, {format});
    return;
  }
  if (call.Id == pmPaste && (PasteCutBack(call.Doc()) || PasteOverItself(call.Doc()))) return PlayEventSound(esPasted);
  // Text alone doesn't say where a cell of several paragraphs ends.
  const bool cells = GetClipboardManager().GetCopiedCells() != ccNone && IsSelectionInTables(call.Doc());
  if (call.Id == pmCurrentFormat && !cells)
    std::stable_partition(formats.begin(), formats.end(), [](auto f) { return f == clText; });
  PasteFirstOf(call.Doc(), TPasteMode(call.Id), formats);
}

// --- The selection once more, behind itself

TDisabledReason CanDuplicate(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  if (!doc.HasSelection()) return drNoSelection;
  return SelectionHasNoteEndMark(doc) ? drNoteEnd : IsRowEndOnlySelection(doc) ? drOnlyRowEnds : Enabled;
}

// --- Formats of font and paragraph together

TDisabledReason CanCopyFormats(const TCommandCall& call) {
  return GetMouseTool() == mtFormatPainter ? drFormatPainter : CanFormatText(call);
}

TDisabledReason CanPasteFormats(const TCommandCall& call) {
  if (!ParFormatClipboard.Valid && TypingTool.Format.IsClear())
    return call.Target ? "aucun format de police ou de paragraphe n'a encore été copié" : drNoDocument;
  return CanCopyFormats(call);
}

void CopyFormats(const TCommandCall&) {
  for (const int command : {cmCopyParagraphFormat, cmCopyFont}) ExecuteCommand(command);
}

// Those of text that is in no list take it out of its own.
void PasteFormats(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const int32_t before = doc.GetLastOperationId();
  const TUndoNameScope name(doc, ukPasteFormats);
  if (ParFormatClipboard.Place && !ParFormatClipboard.Place->List) doc.Do.RemoveListFormat();
  const auto paste = [&](int command) {
    if (IsCommandEnabled(command)) doc.Do.RunOrChain(before, ukPasteFormats, [=] { ExecuteCommand(command); });
  };
  paste(cmPasteParagraphFormat);
  doc.Do.RunOrChain(before, ukPasteFormats, [&] { PasteNumberFont(doc); });
  paste(cmPasteFont);
}

}  // namespace

void CopyWithSound(TDoc& doc, std::u16string_view plainText) {
  if (CopyToClipboard(doc, plainText) && !GetClipboardManager().Collecting) PlayEventSound(esCopied);
}

void DeleteCopiedSelection(TDoc& doc) {
  if (GoesWithItsCells(doc)) {
    ExecuteCommand(cmDeleteCells);
    return;
  }
  if (!FindRowsBelowNames(doc).empty()) return doc.Do.Run(daDeleteText, [&] { DeleteMovedSelection(doc); });
  DeleteSelection(doc, dfShapes | dfMoved);
}

void AddClipboardCommands() {
  static const TCommand commands[] = {
      {{cmCopy}, HasCopyableSelection, [](const TCommandCall& call) { CopyWithSound(call.Doc()); }},
      {{cmCut}, HasCopyableSelection, Cut},
      {{pmPaste, pmCurrentFormat}, CanPaste, Paste},
      {{pmNewRows, pmNewColumns, pmCells, pmCellContent}, CanPasteCells, Paste},
      {{cmPasteSpecial}, With<&TCommandHost::AskPasteFormat, CanPaste>, Paste},
      {{cmClearHistory}, NeedsDocument, [](const TCommandCall&) { GetClipboardManager().History.clear(); }},
      {{cmDuplicate}, CanDuplicate, [](const TCommandCall& call) { DuplicateSelection(call.Doc()); }},
      {{cmCopyFormats}, CanCopyFormats, CopyFormats},
      {{cmPasteFormats}, CanPasteFormats, PasteFormats},
  };
  AddCommands(commands);
}
