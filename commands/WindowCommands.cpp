// The windows of documents inside the main window.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "ui/docwindow/DocForm.h"

namespace {

constexpr int FirstActivate = 90105;

// What "Tout réduire" made small, and how it was.
std::vector<std::pair<const TDoc*, TWindowState>> minimized;

// Null if the document has no window or one of another kind, so callers that have not filtered
// their documents must test the result.
TDocForm* FormOf(const TDoc& doc) { return dynamic_cast<TDocForm*>(doc.Window); }

std::vector<std::pair<const TDoc*, TDocForm*>> OpenForms() {
  std::vector<std::pair<const TDoc*, TDocForm*>> forms;
  if (!CommandHost.Documents) return forms;
  for (const TDoc* doc : CommandHost.Documents()) {
    if (TDocForm* form = FormOf(*doc)) forms.emplace_back(doc, form);
  }
  return forms;
}

void Arrange(const TCommandCall& call) {
  const TDocForm* form = FormOf(call.Doc());
  // The handle is needed to find the parent, which is the window that arranges its children, so
  // nothing is done before the form has one.
  if (!form || !form->HandleAllocated()) return;
  const HWND client = GetParent(form->ExistingHandle());
  if (call.Id == 90000) {
    SendMessage(client, WM_MDICASCADE, 0, 0);
  } else {
    SendMessage(client, WM_MDITILE, call.Id == 90020 ? MDITILE_HORIZONTAL : MDITILE_VERTICAL, 0);
  }
}

TDisabledReason CanMinimize(const TCommandCall& call) {
  for (const auto& [doc, form] : OpenForms()) {
    if (form->GetWindowState() != wsMinimized) return Enabled;
  }
  return drNoWindowToMinimize;
}

void MinimizeAll(const TCommandCall& call) {
  // The old list is dropped, and windows that are already small stay out of the new one, so
  // RestoreAll will leave them small.
  minimized.clear();
  for (const auto& [doc, form] : OpenForms()) {
    if (form->GetWindowState() != wsMinimized) minimized.emplace_back(doc, form->GetWindowState());
  }
  // A second pass, so that all states are recorded before the first window changes; minimizing one
  // can affect the state of its neighbours.
  for (const auto& [doc, state] : minimized) FormOf(*doc)->SetWindowState(wsMinimized);
}

// Also tidies the list: entries of documents that are no longer open are removed by comparing
// pointers, without following them. RestoreAll does follow them, so this check has to run before
// it.
TDisabledReason CanRestore(const TCommandCall& call) {
  const auto forms = OpenForms();
  std::erase_if(minimized, [&](const auto& entry) {
    return std::none_of(forms.begin(), forms.end(), [&](const auto& open) { return open.first == entry.first; });
  });
  return minimized.empty() ? drNoWindowToRestore : Enabled;
}

void RestoreAll(const TCommandCall& call) {
  // The exchange empties the list before the first window changes, so a restore happens once for
  // each MinimizeAll.
  for (const auto& [doc, state] : std::exchange(minimized, {})) FormOf(*doc)->SetWindowState(state);
}

TDisabledReason HasNumber(const TCommandCall& call) {
  // Number 90105 stands for document 0, so with three documents 90107 is the last one enabled.
  return call.Id - FirstActivate < CommandHost.Documents().Count() ? Enabled : drNoSuchDocument;
}

}  // namespace

void AddWindowCommands() {
  using Host = TCommandHost;
  static const TCommand commands[] = {
      {{90000, 90020, 90040}, NeedsDocument, Arrange},
      {{90060}, With<&Host::Documents, CanMinimize>, MinimizeAll},
      {{90080}, With<&Host::Documents, CanRestore>, RestoreAll},
      {Numbers(FirstActivate, FirstActivate + 8), With<&Host::Activate, With<&Host::Documents, HasNumber>>,
       [](const TCommandCall& call) { CommandHost.Activate(*CommandHost.Documents()[call.Id - FirstActivate]); },
       [](const TCommandCall& call) {
         const TList<TDoc*>& docs = CommandHost.Documents();
         const int index = call.Id - FirstActivate;
         return index < docs.Count() && docs[index] == call.Target ? csOn : csOff;
       }},
  };
  AddCommands(commands);
}
