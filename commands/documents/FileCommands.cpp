// Documents and their files: new, close, save, print; the page setup; the lists of recent files.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/keys/HotKeys.h"
#include "document/view/SelectedSections.h"
#include "editing/Actions.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/places/FollowedSelection.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/RecentFiles.h"
#include "platform/Keys.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

// The format is counted from cmNewRtf, so that command passes 0; -1 stands for no particular
// format, as for a plain new document or one from a template.
void New(int format, std::u16string_view templateName = {}) {
  if (CommandHost.NewDocument(format, templateName)) PlayEventSound(esNew);
}

void NewFromTemplate() {
  const std::vector<std::u16string> files = CommandHost.AskFiles(fqTemplate);
  // An empty list means that no template was chosen, and then nothing is made; of several names
  // only the first counts.
  if (!files.empty()) New(-1, files[0]);
}

// All or none: the first refusal keeps every document open.
// With Ctrl on the menu's entry the active document stays.
void CloseAll(const TCommandCall& call) {
  // A shortcut may contain Ctrl itself, so the key counts only when the command wasn't started
  // from the keyboard.
  const bool keepActive = IsKeyDown(VK_CONTROL) && !GetHotKeyManager().IsRunningKey();
  std::vector<TDoc*> docs;
  for (TDoc* doc : CommandHost.Documents()) {
    if (!keepActive || doc != call.Target) docs.push_back(doc);
  }
  CloseDocuments(docs);
}

void Save(TDoc& doc, TSaveKind kind) {
  if (CommandHost.Save(doc, kind)) PlayEventSound(esSaved);
}

TDisabledReason NeedsSaving(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().NeedsSave() ? Enabled : drNotModified;
}

// The clip notes count, also while they don't show.
TList<TDoc*> ListUnsaved() {
  TList<TDoc*> docs = CommandHost.Documents(), unsaved;
  // The notes may be among the open documents already; the test keeps them from being listed, and
  // so saved, twice.
  if (TDoc* notes = CommandHost.ClipNotes ? CommandHost.ClipNotes() : nullptr; notes && !docs.Contains(notes))
    docs.Add(notes);
  for (TDoc* doc : docs) {
    if (doc->NeedsSave()) unsaved.Add(doc);
  }
  return unsaved;
}

TDisabledReason SomeNeedSaving(const TCommandCall& call) {
  // Documents has to be tested first, because ListUnsaved calls it without asking.
  return !CommandHost.Documents    ? drNotAvailable
         : ListUnsaved().IsEmpty() ? "aucun des documents ouverts n'a besoin d'être enregistré"
                                   : Enabled;
}

void SaveAll(const TCommandCall& call) {
  for (TDoc* doc : ListUnsaved()) {
    // The first save that fails or is given up ends the command: the project isn't saved and no
    // sound is heard, but the documents saved before it stay saved.
    if (!CommandHost.Save(*doc, skSave)) return;
  }
  // Saving may have brought another document to the front, so the one the command was called for
  // is activated again.
  if (call.Target && call.Target != CommandHost.ActiveDocument()) CommandHost.Activate(*call.Target);
  if (CommandHost.SaveProject) CommandHost.SaveProject();
  PlayEventSound(esSaved);
}

// Each comparison takes the ids below the next list's prune command. The ids therefore have to be
// grouped by list, with cmClearRecentDocs lying before cmPruneRecentInserts, and so on for the
// others.
TFileList& RecentListOf(const TCommandCall& call) {
  return call.Id < cmPruneRecentInserts    ? RecentDocsList
         : call.Id < cmPruneRecentPictures ? InsertDocsList
         : call.Id < cmPruneRecentFolders  ? InsertPicsList
                                           : DocPathsList;
}

// --- Pages

void EditPageSetup(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TPageSetup setup = GetCommonPageSetup(doc);
  TApplyScope scope = apWholeDocument;
  // The dialog works on these local values, so the document stays as it is when it is given up.
  if (CommandHost.EditPageSetup(doc, setup, scope)) doc.Do.ApplySectionFormat(scope, setup);
}

void ToggleOrientation(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TPageSetup request;
  ClearPageSetup(request);
  // The caret's section decides for all: if it is upright, every section in the scope becomes
  // landscape, also those that were so before. Nothing else is set in the cleared request, so that
  // margins and the like aren't asked to change.
  request.Landscape = !GetCaretPageSetup(doc).Landscape;
  TApplyScope scope;
  GetApplyScopes(doc, 1u << apWholeDocument | 1u << apThisSection | 1u << apSelectedSections, scope);
  doc.Do.ApplySectionFormat(scope, request);
}

// Leafing through the preview takes the caret along; the user goes on writing where he was.
struct TPlaceBeforePreview {
  explicit TPlaceBeforePreview(TDoc& doc)
      : Selection(doc), CaretSeen(doc.IsCaretVisible()), Zoom(doc.Zoom), Origin{doc.ScrollX, doc.ScrollY} {}
  TFollowedSelection Selection;
  bool CaretSeen;
  int Zoom;
  POINT Origin;
};

void SetPreview(TDoc& doc, bool on) {
  // Lives on between calls, with at most one place for each document in preview.
  static std::vector<std::unique_ptr<TPlaceBeforePreview>> places;
  std::unique_ptr<TPlaceBeforePreview> before;
  for (auto& place : places) {
    if (place->Selection.GetDoc() == &doc) before = std::move(place);
  }
  // The entry moved out above is now null and has to be tested before it is asked for its
  // document; entries whose document is gone are dropped along with it.
  std::erase_if(places, [](const auto& place) { return !place || !place->Selection.GetDoc(); });
  // Made before the preview is switched on, so that it records the caret, zoom and scrolling of
  // the ordinary view.
  if (on) places.push_back(std::make_unique<TPlaceBeforePreview>(doc));
  if (!on && before) before->Selection.Restore();
  doc.SetPrintPreview(on);
  if (!on && before) {
    Fire(CommandHost.UpdateUINow);  // what stands round the text comes back, and with it a zoom that fits its window
    // The old scroll position means the same spot only at the old zoom; at another one the view
    // stays where the restored selection left it.
    if (doc.Zoom == before->Zoom) doc.ScrollTo(before->Origin.x, before->Origin.y);
  }
  if (!on && before && before->CaretSeen && !doc.IsCaretVisible()) doc.ScrollCaretIntoView();  // the text has grown
}

// Serves both cmPrintPreview and cmClosePreview, so the direction comes from the state of the
// document and not from the command.
void TogglePreview(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!doc.PrintPreview && doc.EditedField) ExecuteCommand(cmHeaderFooter);
  if (!doc.PrintPreview) UpdateFieldsForPrinting(doc);
  // Has to come before SetPreview: ToggleSplit, which this command runs, leaves a preview that is
  // on, and would undo the one just opened.
  if (doc.Window && doc.Window->IsSplit()) ExecuteCommand(cmRemoveSplit);
  SetPreview(doc, !doc.PrintPreview);
  ApplyDocViewControls(&doc);
  PlayEventSound(esPreview);
}

TCheckState IsPreview(const TCommandCall& call) { return call.Target && call.Doc().PrintPreview ? csOn : csOff; }

}  // namespace

void CloseDocuments(const std::vector<TDoc*>& docs) {
  // The question is put once for the whole list, before the first document closes; the sound and
  // AfterClose also come once, however many there are.
  if (!CommandHost.MayClose(docs)) return;
  for (auto doc = docs.rbegin(); doc != docs.rend(); ++doc) CommandHost.Close(**doc);
  PlayEventSound(esClosed);
  if (CommandHost.AfterClose) CommandHost.AfterClose();
}

void AddFileCommands() {
  using Host = TCommandHost;
  // Each row holds the ids, the test that enables them, what they run and, for some, the check
  // mark. With<> names the host functions that a row can't do without, so its handler calls them
  // untested. Those that it can do without, such as SaveProject in SaveAll, are tested where they
  // are called.
  static const TCommand commands[] = {
      {{cmNew},
       With<&Host::NewDocument, Always>,
       [](const TCommandCall&) {
         // The row asks only for NewDocument, so AskFiles is tested here; without it a plain
         // document is made even if the option is set.
         const bool asks = GeneralOptions.Flags & gfAskForTemplate && CommandHost.AskFiles;
         if (asks)
           NewFromTemplate();
         else
           New(-1);
       }},
      {{cmNewFromTemplate},
       With<&Host::AskFiles, With<&Host::NewDocument, Always>>,
       [](const TCommandCall&) { NewFromTemplate(); }},
      {{cmNewRtf, cmNewDoc, cmNewDocx, cmNewEncrypted, cmNewText},
       With<&Host::NewDocument, Always>,
       [](const TCommandCall& call) { New(call.Id - cmNewRtf); }},
      {{cmClose},
       With<&Host::Close, With<&Host::MayClose>>,
       [](const TCommandCall& call) { CloseDocuments({call.Target}); }},
      {{cmCloseAll}, With<&Host::Close, With<&Host::MayClose, With<&Host::Documents>>>, CloseAll},
      {{cmSave}, With<&Host::Save, NeedsSaving>, [](const TCommandCall& call) { Save(call.Doc(), skSave); }},
      {{cmSaveAs}, With<&Host::Save>, [](const TCommandCall& call) { Save(call.Doc(), skSaveAs); }},
      {{cmSaveCopy}, With<&Host::Save>, [](const TCommandCall& call) { Save(call.Doc(), skSaveCopy); }},
      {{cmSaveAsTemplate}, With<&Host::Save>, [](const TCommandCall& call) { Save(call.Doc(), skTemplate); }},
      {{cmSaveAll}, With<&Host::Save, SomeNeedSaving>, SaveAll},
      {{cmPageSetup}, With<&Host::EditPageSetup>, EditPageSetup},
      {{cmOrientation}, NeedsDocument, ToggleOrientation},
      {{cmPrint},
       With<&Host::Print>,
       [](const TCommandCall& call) {
         // Comes before the printing, unlike the sound of a save, and so doesn't tell whether
         // anything was printed.
         PlayEventSound(esPrint);
         CommandHost.Print(call.Doc());
       }},
      {{cmPrintPreview}, NeedsDocument, TogglePreview, IsPreview},
      {{cmClosePreview}, NeedsDocument, TogglePreview},
      {{cmPruneRecentDocs, cmPruneRecentInserts, cmPruneRecentPictures, cmPruneRecentFolders},
       Always,
       [](const TCommandCall& call) { RecentListOf(call).DropMissing(); }},
      {{cmClearRecentDocs, cmClearRecentInserts, cmClearRecentPictures, cmClearRecentFolders},
       Always,
       [](const TCommandCall& call) { RecentListOf(call).Trim(0); }},
      {{cmQuit}, With<&Host::Quit, Always>, [](const TCommandCall&) { CommandHost.Quit(); }},
  };
  AddCommands(commands);
}
