/*
 * Passes what windows and the framework ask for on to the command system, so that the layers below
 * need not know it. Most answers go straight to a free function or to the hot key manager. Context
 * menus take more work: ShowContextMenu makes the form's document the target, LoadContextMenus
 * turns resource names into menus, and the popup shows them as one. The menus are loaded once and
 * stay in KeptMenus, so the pointers handed out don't own them.
 */
#include "commands/InterfaceHosts.h"

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/clipboard/Drops.h"
#include "commands/formatting/FormatPalette.h"
#include "commands/formatting/ListCommands.h"
#include "commands/keys/HotKeys.h"
#include "commands/menus/CommandMenus.h"
#include "platform/Resources.h"
#include "ui/FileCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/menus/MenuResources.h"

// --- The framework

bool TCommandInterfaceHost::HandleHotKey(TWinControl& control, TWndMessage& message) {
  // The control plays no part; the manager judges by the message alone.
  return GetHotKeyManager().HandleMessage(message);
}

bool TCommandInterfaceHost::IsChordPrefix(uint32_t keyWord) { return GetHotKeyManager().IsChordPrefix(keyWord); }

bool TCommandInterfaceHost::DrawCommandImage(TCanvas& canvas, const RECT& box, int imageIndex, bool enabled) {
  // The leading :: reaches the free function. Without it the name would find this member again,
  // which would call itself without end.
  return ::DrawCommandImage(canvas, box, imageIndex, enabled);
}

void TCommandInterfaceHost::PrepareCommandMenu(TPopupMenu& menu) { UpdateMenu(menu); }

// --- Document windows

bool TCommandDocFormHost::RunCommand(int command) { return ExecuteCommand(command); }
bool TCommandDocFormHost::IsCommandEnabled(int command) { return ::IsCommandEnabled(command); }
// Asks for the key but not the category, and without hfMayBeEmpty, so an unknown command still
// gets a text.
std::string TCommandDocFormHost::GetCommandHint(int command) { return ::GetCommandHint(command, hfHotKey); }
bool TCommandDocFormHost::CheckOwnList(TDoc& doc) { return CheckStyleControlledList(doc); }

bool TCommandDocFormHost::RunParamCommand(int command, int value) {
  return ExecuteParamCommand(command, {.Value = value});
}
bool TCommandDocFormHost::IsCustomizing() { return CustomizingToolbars; }

std::unique_ptr<DataObject> TCommandDocFormHost::OfferSelection(TDoc& doc) { return ::OfferSelection(doc); }
TDropKind TCommandDocFormHost::InspectDrop(DataObject& data) { return ::InspectDrop(data); }
void TCommandDocFormHost::InsertDropped(TDoc& doc, DataObject& data, bool asLinks) {
  ::InsertDropped(doc, data, asLinks);
}

void TCommandDocFormHost::PickFormat(const TCharFormat& format) {
  // The format is stored first; only then does cmNoTool run.
  GetFormatPalette().AddTemplate(format);
  ExecuteCommand(cmNoTool);
}

std::vector<TPopupMenu*> TCommandDocFormHost::LoadContextMenus(const std::vector<std::string_view>& names) {
  std::vector<TPopupMenu*> menus;
  bool afterFields = false;
  for (const std::string_view name : names) {
    // Names without a resource are passed over before any line is added, so they leave no stray
    // separator.
    if (!FindResource("menus", name).data()) continue;
    std::unique_ptr<TPopupMenu>& menu = KeptMenus[std::string(name)];
    // Loading and preparing happen only the first time a name is asked for.
    if (!menu) {
      menu = std::make_unique<TPopupMenu>();
      LoadMenuResource(*menu, name);
      PrepareMenu(*menu);
    }
    const bool aboutFields = name == "FIELD" || name == "HLINK" || name == "TOC";  // they make one group
    // A null goes between two groups, never before the first menu. FIELD and TOC in a row give no
    // line between them, but a menu of another name after TOC gets one.
    if (!menus.empty() && !(aboutFields && afterFields)) menus.push_back(nullptr);
    afterFields = aboutFields;
    menus.push_back(menu.get());
  }
  return menus;
}

void TCommandDocFormHost::ShowContextMenu(TDocForm& form, const std::vector<std::string_view>& names, POINT screen,
                                          const RECT* avoid) {
  // Must stay in scope until the popup returns, so that the document is the target while the menu
  // is up.
  const TCommandTarget target(&form.Doc);
  ShowCommandPopup(screen.x, screen.y, LoadContextMenus(names), avoid);
}
