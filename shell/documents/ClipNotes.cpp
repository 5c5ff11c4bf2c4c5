/*
 * Gathers copied, cut and clipboard text in a single RTF document and keeps it in step with its
 * file on disk. The bank is made on first request, which loads the notes or, failing that, a
 * template. What is added goes through Append, so that each addition is one undo step. Saving
 * first merges what another run has written to the file since this one last read or wrote it, then
 * writes the whole and keeps the new bytes for the next comparison. The commands at the end check
 * first whether there are notes, without making a bank where there is neither one nor a file.
 */
#include "shell/documents/ClipNotes.h"
#include "editing/EditingTime.h"
#include "formats/paste/Copy.h"

#include <algorithm>
#include <set>

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardCommands.h"
#include "commands/clipboard/ClipboardManager.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ForeignStyles.h"
#include "editing/undo/Undo.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/files/WritingTurn.h"
#include "foundation/settings/Options.h"
#include "foundation/sounds/SoundManager.h"
#include "platform/SafeFiles.h"
#include "platform/System.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/Templates.h"
#include "shell/window/MainForm.h"
#include "ui/EditCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr char16_t Name[] = u"Pique-notes", TemplateName[] = u"Pique-notes.rtf";

// Null until GetClipNotesBank makes it. FreeClipNotesBank ends it, and references got from
// GetClipNotesBank must not be used after that.
std::unique_ptr<TClippyBank> bank;

std::shared_ptr<TDoc> NewNotes() {
  auto doc = std::make_shared<TDoc>();
  // The quiet flag is set before anything is loaded. LoadNotes takes it off again for the real
  // notes; the two documents that TakeFromOthers compares keep it until they are dropped.
  doc->StateFlags.set(sfEndWithParMark).set(sfClipNotesDoc).set(sfQuietLoad);
  doc->ViewMode = TViewMode(GlobalOptions.ViewMode);
  return doc;
}

std::shared_ptr<TDoc> LoadEmptyNotes() {
  std::shared_ptr<TDoc> doc = NewNotes();
  // A template of that name in the user's templates folder wins; without it the notes look like
  // any new RTF document.
  const bool own = GetFileInfo(GetTemplatesFolder() + TemplateName).Exists;
  LoadTemplate(*doc, own ? TemplateName : GetDefaultTemplateName(dfRTF));
  return doc;
}

std::string ReadNotesFile() {
  // A file that doesn't exist reads like an empty one, so a first run compares equal with itself
  // and finds nothing to merge.
  return GetFileInfo(GetClipNotesFilePath()).Exists ? LoadFileBytes(GetClipNotesFilePath()) : "";
}

// A paragraph or a table.
struct TPiece {
  int First, Last;
  std::u16string Text;
};

std::vector<TPiece> ListPieces(TDoc& doc) {
  std::vector<TPiece> pieces;
  // The step reads the piece that the body has just added, so a table is passed in one go. With a
  // table in paragraphs 1 to 4 of six, the pieces are 0-0, 1-4 and 5-5.
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par = pieces.back().Last + 1) {
    pieces.push_back({par, doc.IsInTable(par) ? doc.GetTableRange(par).End.Par : par, {}});
    // A table's text is that of all its paragraphs joined, so a change in one cell makes it
    // another piece for the comparison.
    for (int i = par; i <= pieces.back().Last; i++) pieces.back().Text += doc.Pars[i]->GetText();
  }
  return pieces;
}

// Equal texts are counted, not merged: two identical notes are two entries. Only the text counts,
// so a piece that was merely formatted anew is still the same one.
std::multiset<std::u16string> TextsOf(TDoc& doc) {
  std::multiset<std::u16string> texts;
  for (TPiece& piece : ListPieces(doc)) texts.insert(std::move(piece.Text));
  return texts;
}

// Notes that can't be read are put aside: the next saving would take their place.
std::shared_ptr<TDoc> LoadNotes() {
  std::shared_ptr<TDoc> doc = NewNotes();
  TDocOpeningOptions options{.FileName = GetClipNotesFilePath(), .Flags = ofReadOnly};
  // Save makes an empty file before it writes the notes. One that was left empty holds nothing
  // worth putting aside, and is treated like none.
  const bool saved = GetFileInfo(options.FileName).Size > 0;
  if (!saved || !doc->Load(options)) {
    if (saved) MoveFileExW(options.FileName, ChangeFileExt(options.FileName, u" (illisible).rtf"));
    // A failed load may have left part of its content behind, so the template goes into a fresh
    // document.
    doc = LoadEmptyNotes();
  }
  // The file was opened read-only just to read it. The notes themselves can be edited and have a
  // name, wherever their content came from.
  doc->StateFlags.reset(sfReadOnly).reset(sfUntitled).reset(sfQuietLoad);
  doc->FileName = Name;
  doc->Format = dfRTF;
  RecallEditingTime(*doc);
  return doc;
}

// The last of several paragraphs would run into that text, and look like it.
bool StandsBeforeText(const TDoc& doc) {
  // Lengths count the paragraph mark. At the start of "abc" the length is 4 and 0 is not 3, so
  // text follows; in an empty paragraph the length is 1 and 0 equals 0, so none does.
  const TFragment place = doc.HasSelection() ? doc.Selection.GetBounds() : TFragment{doc.Caret, doc.Caret};
  return place.Start.Offset == 0 && place.End.Offset != doc.GetParLength(place.End.Par) - 1;
}

// The place before the last paragraph's mark, since the mark counts in the length. For empty notes
// it is {0, 0}.
TDocPos EndOf(const TDoc& doc) {
  const int last = doc.GetStoryEnd(stMainText);
  return {last, doc.GetParLength(last) - 1};
}

}  // namespace

std::u16string GetClipNotesFilePath() { return GetAppFolder(UserFolder) + TemplateName; }

TClippyBank& GetClipNotesBank() { return bank ? *bank : *(bank = std::make_unique<TClippyBank>()); }
TClippyBank* FindClipNotesBank() { return bank.get(); }
void FreeClipNotesBank() { bank.reset(); }
// The bank outlives its window, so its existence alone doesn't show that the notes are open.
bool AreClipNotesOpen() { return bank && DocDispatcher().Docs.Contains(bank->Doc.get()); }

void SaveCutText() {
  // Save clears HoldsOnlyCopy as its last step. When it throws, the flag is still set and the next
  // call tries once more.
  if (!bank || !bank->HoldsOnlyCopy) return;
  const TValueScope quiet(MessagesSuppressed, true);
  try {
    bank->Save();
  } catch (const std::exception&) {
  }
}

// Without a bank there is nothing to save and the program may quit. After a failure only a clear
// Yes lets it go on.
bool SaveClipNotesAtExit() {
  try {
    if (bank) bank->Save();
    return true;
  } catch (const std::exception&) {
    return Host().ShowMessageBox(
               "Le pique-notes n'a pas pu être enregistré.\r\rVoulez-vous quitter Veltrano sans enregistrer les "
               "dernières modifications du pique-notes ?",
               bkWarning, bbYes | bbNo) == mrYes;
  }
}

// Members are initialized in the order of their declaration: the notes are loaded first, and a
// file that couldn't be read has been moved by the time its bytes are asked for.
TClippyBank::TClippyBank() : Doc(LoadNotes()), stored_(ReadNotesFile()) {}

// A length of 1 is the mark alone. Shapes are counted apart, because they may be there without any
// text.
bool TClippyBank::IsEmpty() const {
  return Doc->StoryCounts[stMainText] == 1 && Doc->GetParLength(0) <= 1 && Doc->Shapes.Count() == 0;
}

bool TClippyBank::CanClear() const {
  if (!IsEmpty()) return true;
  // Properties equal to what the first style gives are unset, and what remains is the paragraph's
  // own. The template may leave some of these itself, so the format is also compared with the one
  // that Clear left; otherwise the command would stay enabled right after clearing.
  TParFormat own = Doc->Pars[0]->Format, usual = DefaultParFormat();
  if (Doc->Styles.Count() > 0) Doc->Styles[0]->ResolveFormat(nullptr, &usual, TStyle::ListIndents);
  UnsetEqualParProps(own, usual);
  return !own.IsClear() && Doc->Pars[0]->Format != cleared_;
}

void TClippyBank::Save() {
  if (!Doc->Modified) return;
  CreateDirectoryW(GetAppFolder(UserFolder));
  // It lives until the function returns, so reading what others wrote and writing the merged notes
  // fall into the same turn. Taking it later would let another run write between the two.
  const TWritingTurn turn;
  TakeFromOthers();
  // They hold whatever was copied. The new file gets the permissions of the old one.
  if (!GetFileInfo(GetClipNotesFilePath()).Exists) SaveFileBytes(GetClipNotesFilePath(), "");
  MakePrivate(GetClipNotesFilePath());
  const TFlagScope own(*Doc, {sfSavingClipNotes});
  // The bytes just written become the reference for the next TakeFromOthers; without them this run
  // would take its own file for another's work.
  stored_ = Doc->SaveCopy(GetClipNotesFilePath(), dfRTF);
  Doc->SavedStep = Doc->UndoIndex;
  Doc->SetModified(false);
  StoreEditingTime(*Doc);
  HoldsOnlyCopy = false;
}

// They may have added, changed and removed pieces. What is neither here nor was in the file before is added.
void TClippyBank::TakeFromOthers() {
  const std::string now = ReadNotesFile();
  const std::shared_ptr<TDoc> before = NewNotes(), after = NewNotes();
  if (now == stored_ || !after->LoadBytes(now)) return;
  std::multiset<std::u16string> own = TextsOf(*Doc), old;
  // The file as this run last knew it is the common ancestor. A piece found there but no longer in
  // the notes was removed here, and must not come back.
  if (!stored_.empty() && before->LoadBytes(stored_)) old = TextsOf(*before);
  // Append plays a sound for each piece, which nobody asked for here.
  const TMuteScope mute;
  for (const TPiece& piece : ListPieces(*after)) {
    // Both sets are searched before the test, so that each piece uses up one entry in both. If the
    // file has "milk" twice, these notes once and the old file never, the first is matched and the
    // second is added.
    const bool isOwn = !own.extract(piece.Text).empty(), isOld = !old.extract(piece.Text).empty();
    if (isOwn || isOld || piece.Text.size() < 2) continue;
    const TFragment range{{piece.First, 0},
                          {piece.Last, after->GetParLength(piece.Last) - (piece.First == piece.Last)}};
    Append(EndOf(*Doc), [&] { Paste(*Doc, TPasteData::FromRtf(after->WriteRanges(range))); });
  }
}

// The new paragraph and what goes into it are one step of the history.
void TClippyBank::Append(const TDocPos& place, const std::function<void()>& paste) {
  // The places given to this method are in the main text, so the editing of a header or footer has
  // to end first.
  if (Doc->EditedField) Doc->ToggleHeaderFooterEditing();
  const TFlagScope caret(*Doc, {}, {sfCaretUnplaced});
  Doc->StateFlags.set(sfCaretUnplaced, !Doc->HasWindow());
  Doc->SetCaretAt(place.Par, place.Offset, INT32_MAX, cfClearSelection);
  Doc->Do.Run(daPaste, [&] {
    // An empty last paragraph is used as it is. In the middle of text, as Collect allows, the
    // break splits the paragraph: with the caret after "ab" in "abcd", the paste goes in before
    // "cd".
    if (Doc->Caret.Offset > 0) Doc->Do.TypeText(u"\r");
    paste();
  });
  PlayEventSound(esClipNoteAdded);
}

// Plain text would go on in the look of the piece before it.
void TClippyBank::BeginWithoutLook() {
  // A length above 1 means that the paragraph has text already, as when it was split at the caret;
  // its look is left alone.
  if (EditOptions.Flags & eoClipsTakeFormat || Doc->GetParLength(Doc->Caret.Par) > 1) return;
  Doc->Do.ApplyStyle(0);
  Doc->Do.ResetToStyle(false);
  Doc->Do.Run(daResetToStyle, [&] { Doc->ResetToStyleFormat(Doc->GetParRange(Doc->Caret.Par), true); });
  DropNextFormat();
}

void TClippyBank::CopyFragment(TDoc& source) {
  TPasteData data = CopySelection(source);
  data.ColumnBlock = false;
  data.PartialWords = true;
  data.LeavesLine = true;  // which tells whole paragraphs from words when they are pasted
  // Text without the mark of its paragraph would look like the note before it. It isn't a heading or an item by itself.
  const TDocPos end = source.Selection.GetBounds().End;
  // Read before the paste, and applied after it within the same step. The properties unset in the
  // loop are left as the paste made them.
  TParFormat look = source.Pars[end.Par]->Format;
  for (const TParProp prop : {ppKeepWithNext, ppPageBreakBefore, ppStyle, ppOutlineLevel, ppList, ppListLevel,
                              ppInTable, ppCollapsed, ppBorders, ppShading}) {
    look.Set(prop, Unset);
  }
  // In "Hello world", of length 12 with its mark, a selection that ends at 5 is unmarked. One
  // ending at 12 has the mark, and so has one from an earlier paragraph that ends at offset 0 of
  // the next.
  const bool unmarked = source.HasSelection() && end.Offset > 0 && end.Offset < source.GetParLength(end.Par);
  Append(EndOf(*Doc), [&] {
    if (IsPlainText(source.Format)) BeginWithoutLook();
    Paste(*Doc, std::move(data));
    if (unmarked && Doc->Caret.Offset > 0) Doc->FormatParagraphs(Doc->GetParRange(Doc->Caret.Par), look);
  });
}

void TClippyBank::Collect() {
  TClipboardManager& clipboard = GetClipboardManager();
  // With the flag set the clipboard is read as text. When that yields nothing, or the flag is off,
  // the content last seen is taken.
  std::optional<TPasteData> data = EditOptions.Flags & eoClipsTakeFormat ? clipboard.Read(clText) : std::nullopt;
  if (!data) data = clipboard.GetLastSeen();
  data->ColumnBlock = false;
  data->PartialWords = true;
  TDocPos place = EndOf(*Doc);
  // The question makes sense only if the user can see a caret that stands elsewhere than at the
  // end.
  if (Doc->HasWindow() && !Doc->EditedField && Doc->Caret != place) {
    const TModalResult answer = ShowOptionalMessage(
        "Veltrano se prépare à coller dans le pique-notes des éléments en provenance du Presse-papiers.\r\rAppuyez sur "
        "\"Oui\" si vous voulez que ces éléments soient placés à la suite du contenu actuel du pique-notes de "
        "Veltrano.\r\rAppuyez sur \"Non\" si vous voulez que ces éléments soient insérés dans le pique-notes à la "
        "position qu'y occupe actuellement le curseur d'insertion.",
        bkConfirmation, omWhereInClipNotes);
    if (answer == mrCancel) return;
    if (answer != mrYes) place = Doc->Caret;
  }
  // Worked out before Append changes the document, after which the end would be another place.
  data->LeavesLine = place == EndOf(*Doc);
  Append(place, [&] {
    BeginWithoutLook();
    PasteSeen(*Doc, *data);
  });
}

void TClippyBank::PasteInto(TDoc& target) {
  TFragment all{{0, 0}, EndOf(*Doc)};
  // An empty last paragraph is left out: notes that end at {2, 0} are taken up to the end of
  // paragraph 1. Otherwise the last mark goes along only if there are several paragraphs and text
  // follows in the target. A single paragraph thus flows into the line where it is pasted.
  if (all.End.Offset == 0 && all.End.Par > 0) {
    all.End = Doc->GetParEndPos(all.End.Par - 1);
  } else if (all.End.Par > 0 && StandsBeforeText(target)) {
    all.End = Doc->GetParEndPos(all.End.Par);
  }
  TPasteData data = TPasteData::FromRtf(Doc->WriteRanges(all));
  data.IsCollected = true;
  // The target learns which steps cut the text from its documents.
  data.CutBy = CutBy;
  Paste(target, std::move(data));
}

// They look like their template again.
void TClippyBank::Clear() {
  if (Doc->EditedField) Doc->ToggleHeaderFooterEditing();
  const std::shared_ptr<TDoc> empty = LoadEmptyNotes();
  // The text that those cuts brought here is about to go, so a later paste must not refer to them.
  CutBy.clear();
  Doc->Do.Run(daDeleteText, [&] {
    Doc->Do.DeleteText(Doc->GetMainTextRange());
    TSection& section = *Doc->Sections.back();
    // A copy, because the next line empties the section's own set while the loop still needs its
    // members to delete them.
    const auto headers = section.HeaderFooters;
    Doc->SetSectHeaders(section, {});
    for (TField* header : headers) {
      if (header) Doc->DeleteHeaderFooter(*header);
    }
    Doc->SetSectionSettings(section, *empty->Sections.back());
    const TStyleList styles = WithOwnLists(*Doc, empty->Styles);
    TStyleChange change(styles);
    for (int i = 0; i < styles.Count(); i++) change.Changed(i);
    Doc->ModifyStyles(std::move(change));
    TParFormat format = empty->Pars[0]->Format;
    const TStyle* style = empty->Pars[0]->GetStyle();
    // The list number in the template's paragraph belongs to the template's document. The one of
    // the matching style, already fitted to this document, is used instead, or 0 without a list.
    format.Set(ppList, style && style->HasList() ? styles[format[ppStyle]]->ParFormat[ppList] : 0);
    Doc->SetParFormat(0, format);
    Doc->FormatFont(Doc->GetParRange(0), empty->Pars[0]->GetPlainFormat(0));
    Doc->SetDocProps({.Author = Doc->Props.Author.empty() ? u"" : GeneralOptions.UsrName});
  });
  // Taken from the document after the step has run, so that CanClear compares with what really
  // resulted.
  cleared_ = Doc->Pars[0]->Format;
}

void CaptureClipboard() {
  TClipboardManager& clipboard = GetClipboardManager();
  const bool history = EditOptions.Flags & eoClipboardHistory && GeneralOptions.Histories > 0;
  // CheckChanged comes last and is asked only when the history or the notes want the content.
  if ((!history && !clipboard.Collecting) || !clipboard.CheckChanged()) return;
  if (!clipboard.Collecting) return clipboard.AddToHistory();
  // What is copied inside the notes while collecting would otherwise be added to them again.
  const bool fromNotes = bank && ActiveDocument() == bank->Doc.get() && clipboard.IsOwner();
  if (!fromNotes && !clipboard.HoldsSecret() && IsWindowEnabled(MainForm().GetHandle())) GetClipNotesBank().Collect();
}

// --- Commands

namespace {

TDisabledReason CanAdd(const TCommandCall& call) {
  return call.Target && call.Doc().StateFlags[sfClipNotesDoc] ? drClipNotes : HasCopyableSelection(call);
}

void Add(const TCommandCall& call) {
  TClippyBank& notes = GetClipNotesBank();
  // Asked before anything is copied, so a refusal leaves the notes and the source as they were.
  // Consent given for an encrypted document holds as long as the bank does.
  if (!notes.TakesSecrets && !MayStoreInClear(call.Doc(), GetClipNotesFilePath())) return;
  notes.TakesSecrets |= call.Doc().Format == dfCOD;
  notes.CopyFragment(call.Doc());
  if (call.Id != cmCutToClipNotes) return;
  TDoc& doc = call.Doc();
  {
    const TMuteScope mute;
    // The text is deleted only after it has reached the notes. The mute ends with the block, so
    // the sound for the cut is still heard.
    DeleteCopiedSelection(doc);
  }
  notes.HoldsOnlyCopy = true;
  // Read after the deletion, whose step is then the document's last one.
  notes.CutBy.push_back(doc.GetLastOperationId());
  if (!doc.HasSelection()) PlayEventSound(esClipNoteCut);
}

// Notes of the last run count too, though they are not loaded yet.
bool NotesExist() { return bank || GetFileInfo(GetClipNotesFilePath()).Exists; }

TDisabledReason HasNotes(const TCommandCall&) {
  // NotesExist comes first, so that merely asking makes no bank and loads no template when there
  // have never been notes.
  return NotesExist() && !GetClipNotesBank().IsEmpty() ? Enabled : drNoClipNotes;
}

TDisabledReason CanClearNotes(const TCommandCall&) {
  return NotesExist() && GetClipNotesBank().CanClear() ? Enabled : drNoClipNotes;
}

TDisabledReason CanPasteNotes(const TCommandCall& call) {
  if (call.Target && call.Doc().StateFlags[sfClipNotesDoc]) return drClipNotes;
  const TDisabledReason reason = CanFormatText(call);
  return reason == Enabled ? HasNotes(call) : reason;
}

// Not behind another document that fills the window, nor as an icon.
bool AreInSight() {
  if (!AreClipNotesOpen()) return false;
  const TDoc* active = ActiveDocument();
  const auto stateOf = [](const TDoc& doc) { return DocDispatcher().FormOf(doc).GetWindowState(); };
  return active == bank->Doc.get() ||
         (stateOf(*bank->Doc) != wsMinimized && !(active && stateOf(*active) == wsMaximized));
}

void ToggleWindow(const TCommandCall&) {
  // Notes in sight are closed, notes that are open but hidden are brought to the front, and others
  // get a window. Closing it leaves the document with the bank.
  if (AreInSight()) return DocDispatcher().Unregister(*bank->Doc);
  if (AreClipNotesOpen()) return DocDispatcher().Activate(*bank->Doc);
  const std::shared_ptr<TDoc>& notes = GetClipNotesBank().Doc;
  notes->SetCaretAt(notes->Caret.Par, notes->Caret.Offset);  // it had no place on a page while nobody saw it
  DocDispatcher().Show(notes);
  notes->ScrollCaretIntoView();
}

void ToggleCollecting(const TCommandCall&) {
  TClipboardManager& clipboard = GetClipboardManager();
  clipboard.Collecting = !clipboard.Collecting;
  if (clipboard.Collecting) clipboard.CheckChanged();  // what it holds already was not copied for them
}

}  // namespace

void AddClipNotesCommands() {
  CommandHost.ClipNotes = [] { return bank ? bank->Doc.get() : nullptr; };
  // Clearing and pasting use the bank without a test: their checks answer Enabled only after
  // GetClipNotesBank has made it.
  static const TCommand commands[] = {
      {{cmCopyToClipNotes, cmCutToClipNotes}, CanAdd, Add},
      {{cmClearClipNotes},
       CanClearNotes,
       [](const TCommandCall&) { bank->Clear(), PlayEventSound(esClipNotesCleared); }},
      {{cmPasteClipNotes},
       CanPasteNotes,
       [](const TCommandCall& call) { bank->PasteInto(call.Doc()), PlayEventSound(esClipNotesPasted); }},
      {{cmClipNotesCollect},
       Always,
       ToggleCollecting,
       [](const TCommandCall&) { return GetClipboardManager().Collecting ? csOn : csOff; }},
      {{cmClipNotesPlainText},
       Always,
       [](const TCommandCall&) { EditOptions.Flags ^= eoClipsTakeFormat; },
       [](const TCommandCall&) { return EditOptions.Flags & eoClipsTakeFormat ? csOn : csOff; }},
      {{cmClipNotes}, Always, ToggleWindow, [](const TCommandCall&) { return AreInSight() ? csOn : csOff; }},
  };
  AddCommands(commands);
}
