// Documents and their files: new, open, close, save, print; the page setup; the lists of recent files.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/HotKeys.h"
#include "foundation/settings/RecentFiles.h"
#include "platform/Keys.h"

namespace {

// Supplies the commands that create, open, close, save and print documents, set up their pages and
// tidy the list of recent files. Each entry's test checks that CommandHost has the functions
// needed and that there is a suitable document; the actions then call them mostly without looking
// again, so a new action must name in its test what it uses. Files are chosen through AskFiles,
// where an empty answer means that nothing happens. The sounds for new, opened and saved documents
// wait until the host reports success.
void New(int format, std::u16string_view templateName = {}) {
  if (CommandHost.NewDocument(format, templateName)) PlayEventSound(esNew);
}

void NewFromTemplate() {
  const std::vector<std::u16string> files = CommandHost.AskFiles(fqTemplate);
  // Passes -1 as the format, as command 100 does without a template; the name makes the
  // difference. Only the first file chosen counts.
  if (!files.empty()) New(-1, files[0]);
}

void OpenDocuments(const TCommandCall& call) {
  for (const std::u16string& file : CommandHost.AskFiles(fqOpenDocuments)) {
    // Each file stands alone: if the second of three can't be opened, the third is still tried and
    // two sounds are played.
    if (CommandHost.OpenFile(file)) PlayEventSound(esOpened);
  }
}

// All or none: the first refusal keeps every document open.
void Close(const std::vector<TDoc*>& docs) {
  if (!CommandHost.MayClose(docs)) return;
  // Goes from the last to the first through a list that belongs to the caller, so the host may
  // drop closed documents from its own list meanwhile.
  for (auto doc = docs.rbegin(); doc != docs.rend(); ++doc) CommandHost.Close(**doc);
  PlayEventSound(esClosed);
}

// With Ctrl on the menu's entry the active document stays.
void CloseAll(const TCommandCall& call) {
  // A key combination may itself contain Ctrl, which is then down without meaning "keep this one",
  // so Ctrl doesn't count while a key runs the command.
  const bool keepActive = IsKeyDown(VK_CONTROL) && !GetHotKeyManager().IsRunningKey();
  std::vector<TDoc*> docs;
  for (TDoc* doc : CommandHost.Documents()) {
    if (!keepActive || doc != call.Target) docs.push_back(doc);
  }
  Close(docs);
}

void Save(TDoc& doc, TSaveKind kind) {
  if (CommandHost.Save(doc, kind)) PlayEventSound(esSaved);
}

// Takes the place of NeedsDocument inside With, so it must deal with a null target itself before
// it calls Doc().
TDisabledReason NeedsSaving(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().NeedsSave() ? Enabled : drNotModified;
}

TDisabledReason SomeNeedSaving(const TCommandCall& call) {
  // With has only checked Save at this point, and calling an empty Documents would fail.
  if (!CommandHost.Documents) return drNotAvailable;
  const TList<TDoc*>& docs = CommandHost.Documents();
  return std::any_of(docs.begin(), docs.end(), [](const TDoc* doc) { return doc->NeedsSave(); }) ? Enabled
                                                                                                 : drNoneModified;
}

void SaveAll(const TCommandCall& call) {
  // Held by value, unlike in SomeNeedSaving, so the loop doesn't hang on the host's list while
  // Save runs.
  const TList<TDoc*> docs = CommandHost.Documents();
  for (TDoc* doc : docs) {
    // The first save that fails ends the command without a sound. Documents saved before it stay
    // saved, and the later ones aren't tried.
    if (doc->NeedsSave() && !CommandHost.Save(*doc, skSave)) return;
  }
  PlayEventSound(esSaved);
}

// --- Pages

void EditPageSetup(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The dialog starts from the setup common to the document and from the whole document as scope;
  // nothing is applied when it answers false.
  TPageSetup setup = doc.GetCommonPageSetup();
  TApplyScope scope = apWholeDocument;
  if (CommandHost.EditPageSetup(doc, setup, scope)) doc.Do.ApplySectionFormat(scope, setup);
}

void ToggleOrientation(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TPageSetup request;
  ClearPageSetup(request);
  // The page at the caret decides for the whole scope: if it is upright, all the sections
  // concerned become landscape, even those that were so already.
  request.Landscape = !doc.GetCaretPageSetup().Landscape;
  TApplyScope scope;
  // The mask has one bit for each scope allowed here, and the call fills in scope, which has no
  // value before.
  doc.GetApplyScopes(1u << apWholeDocument | 1u << apThisSection | 1u << apSelectedSections, scope);
  doc.Do.ApplySectionFormat(scope, request);
}

void TogglePreview(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  doc.SetPrintPreview(!doc.PrintPreview);
  PlayEventSound(esPreview);
}

// Tests the target itself, because a check state can be asked for when no document is open.
TCheckState IsPreview(const TCommandCall& call) { return call.Target && call.Doc().PrintPreview ? csOn : csOff; }

}  // namespace

void AddFileCommands() {
  using Host = TCommandHost;
  // TCommand holds plain function pointers, so the lambdas can't capture and get all they need
  // from the call. Nested With tests are checked from the outside in, and NeedsDocument ends the
  // chain unless another test is named. Commands 1000, 1004 and 1006 share an action that
  // subtracts 1000, giving formats 0, 4 and 6.
  static const TCommand commands[] = {
      {{100},
       With<&Host::NewDocument, Always>,
       [](const TCommandCall&) {
         // AskFiles is looked at here and not in the test, so without it the command stays enabled
         // and makes a plain new document.
         GeneralOptions.Flags& gfAskForTemplate&& CommandHost.AskFiles ? NewFromTemplate() : New(-1);
       }},
      {{105}, With<&Host::AskFiles, With<&Host::NewDocument, Always>>, [](const TCommandCall&) { NewFromTemplate(); }},
      {{1000, 1004, 1006}, With<&Host::NewDocument, Always>, [](const TCommandCall& call) { New(call.Id - 1000); }},
      {{120}, With<&Host::AskFiles, With<&Host::OpenFile, Always>>, OpenDocuments},
      {{125},
       With<&Host::AskFiles, With<&Host::OpenFile, Always>>,
       [](const TCommandCall&) {
         const std::vector<std::u16string> files = CommandHost.AskFiles(fqTemplate);
         // Opens the template itself for editing, where command 105 makes a new document from it.
         if (!files.empty() && CommandHost.OpenFile(files[0])) PlayEventSound(esOpened);
       }},
      {{140}, With<&Host::Close, With<&Host::MayClose>>, [](const TCommandCall& call) { Close({call.Target}); }},
      {{160}, With<&Host::Close, With<&Host::MayClose, With<&Host::Documents>>>, CloseAll},
      {{180}, With<&Host::Save, NeedsSaving>, [](const TCommandCall& call) { Save(call.Doc(), skSave); }},
      {{200}, With<&Host::Save>, [](const TCommandCall& call) { Save(call.Doc(), skSaveAs); }},
      {{203}, With<&Host::Save>, [](const TCommandCall& call) { Save(call.Doc(), skSaveCopy); }},
      {{205}, With<&Host::Save>, [](const TCommandCall& call) { Save(call.Doc(), skTemplate); }},
      {{220}, With<&Host::Save, SomeNeedSaving>, SaveAll},
      {{260}, With<&Host::EditPageSetup>, EditPageSetup},
      {{265}, NeedsDocument, ToggleOrientation},
      {{280},
       With<&Host::Print>,
       [](const TCommandCall& call) {
         // Played before printing starts, since no result of Print is waited for.
         PlayEventSound(esPrint);
         CommandHost.Print(call.Doc());
       }},
      {{290, 291}, NeedsDocument, TogglePreview, IsPreview},
      {{340}, Always, [](const TCommandCall&) { RecentDocsList.DropMissing(); }},
      {{343}, Always, [](const TCommandCall&) { RecentDocsList.Trim(0); }},
      {{360}, With<&Host::Quit, Always>, [](const TCommandCall&) { CommandHost.Quit(); }},
  };
  AddCommands(commands);
}
