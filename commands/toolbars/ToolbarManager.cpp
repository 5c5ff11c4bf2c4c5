/*
 * Keeps two toolbar layouts, banded and classic, and opens the menu or palette below a toolbar
 * button. CurrentSettings chooses between the layouts at each call by ViewOptions.ClassicToolbars,
 * so a reference from it must not be kept across a change of that option. LoadToolbarSettings
 * reads both and registers the writer that saves both. After a change, ApplyToolbarLayout raises
 * Revision and has the windows lay themselves out again.
 */
#include "commands/toolbars/ToolbarManager.h"

#include "commands/CommandTable.h"
#include "commands/toolbars/ToolbarMenus.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"

namespace {

constexpr const char *BandedKey = "Toolbars", *ClassicKey = "ToolbarsClassic";
// Up to this version the colour of the interface was kept with the toolbars. It belongs to the user's own colour mode.
constexpr int LastWithBarColour = 40306999, OwnColorMode = 2;

}  // namespace

TToolbarManager::TToolbarManager() = default;
TToolbarManager::~TToolbarManager() = default;

TToolbarSettings& TToolbarManager::CurrentSettings() {
  return ViewOptions.ClassicToolbars ? ClassicLayout : BandedLayout;
}

void TToolbarManager::Load(TSettingsStorage& storage) {
  storage.OpenSection(storage.HasOldLayout() ? "Internal" : "General");
  // Resetting first keeps values of an earlier load from surviving where the storage has none.
  BandedLayout.Reset();
  BandedLayout.LoadFrom(storage, BandedKey);
  ClassicLayout.Reset();
  ClassicLayout.LoadFrom(storage, ClassicKey);
  // This must come after both layouts are loaded, as the colour is taken from the current one.
  if (storage.Version() <= LastWithBarColour)
    ColorModes().Modes[OwnColorMode].InterfaceColor = CurrentSettings().LegacyColour;
}

void TToolbarManager::Save(TSettingsStorage& file) const {
  BandedLayout.SaveTo(file, BandedKey);
  ClassicLayout.SaveTo(file, ClassicKey);
}

void TToolbarManager::DropDown(TControl& button) {
  // A second call while a menu is open does nothing.
  if (OpenMenuButton) return;
  PlayEventSound(esBarMenu);
  const int command = static_cast<int>(button.Tag);
  // The destructor clears OpenMenuButton on every way out, including the early return for palettes
  // and an exception; otherwise the check above would refuse all later menus.
  struct TOpenScope {
    ~TOpenScope() { GetToolbarManager().OpenMenuButton = nullptr; }
  } scope;
  OpenMenuButton = &button;
  const POINT corner = button.GetClientOrigin();
  const RECT place{corner.x, corner.y, corner.x + button.GetWidth(), corner.y + button.GetHeight()};
  if (HasColorPalette(command)) return DropDownColors(command, place);
  // The menu is a member, so it lives on after this function returns, until FreeMenu or the next
  // menu replaces it.
  menu_ = BuildDropDown(command, place);
  menu_->PopupComponent = &button;
  menu_->Popup(place.left, place.bottom + LookPixels(2));
}

void TToolbarManager::FreeMenu() { menu_.reset(); }

TToolbarManager& GetToolbarManager() {
  static TToolbarManager manager;
  return manager;
}

void LoadToolbarSettings() {
  GetToolbarManager().Load(GetOptionsHolder().GetStorage());
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) { GetToolbarManager().Save(file); });
}

void ApplyToolbarLayout() {
  // Revision goes up before the windows are told, so they can already see the new number while
  // laying out.
  GetToolbarManager().Revision++;
  App->CancelHint();
  Fire(CommandHost.RelayoutWindows);
  // The main form may not exist yet or may have no window handle, and then there is nothing to
  // redraw.
  if (App->MainForm && App->MainForm->HandleAllocated())
    RedrawWindow(App->MainForm->ExistingHandle(), nullptr, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
}
