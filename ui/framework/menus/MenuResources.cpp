#include "ui/framework/menus/MenuResources.h"

#include "foundation/core/Errors.h"
#include "platform/Resources.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/forms/Forms.h"

namespace {

std::unique_ptr<TPopupMenu> commandPopup;

}  // namespace

std::map<std::string, std::unique_ptr<TPopupMenu>> KeptMenus;

void FreeKeptMenus() {
  commandPopup.reset();
  KeptMenus.clear();
}

void LoadMenuResource(TMenu& menu, std::string_view name) {
  const std::string_view text = FindResource("menus", name);
  if (!text.data()) throw Exception("Le menu \"" + std::string(name) + "\" manque dans le programme.");
  BuildMenu(*menu.GetItems(), text);
}

void BuildMenu(TMenuItem& holder, std::string_view text) {
  // The items that lines of growing depth belong to.
  std::vector<std::pair<size_t, TMenuItem*>> levels{{0, &holder}};
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    const size_t indent = line.find_first_not_of(' ');
    if (indent == std::string_view::npos || line[indent] == '#') continue;
    line.remove_prefix(indent);

    while (levels.size() > 1 && indent < levels.back().first) levels.pop_back();
    if (indent > levels.back().first) {
      TMenuItem* parent = levels.back().second;
      if (!parent->GetCount()) throw Exception("Un menu du programme commence par un sous-menu.");
      levels.push_back({indent, parent->GetItem(parent->GetCount() - 1)});
    }
    TMenuItem& parent = *levels.back().second;
    if (line[0] == '@') {
      BuildMenu(parent, FindResource("menus", line.substr(1)));
      continue;
    }
    auto* item = new TMenuItem(App->MainForm);
    parent.Add(item);
    const size_t digits = line.find_first_not_of("0123456789");
    if (digits && digits != std::string_view::npos && line[digits] == ' ') {
      item->Tag = std::stoi(std::string(line.substr(0, digits)));
      line.remove_prefix(line.find_first_not_of(' ', digits));
    }
    item->SetCaption(line);
  }
}

static TMenuItem* FindCommandBelow(TMenuItem& holder, intptr_t command) {
  for (int i = holder.GetCount() - 1; i >= 0; --i) {
    TMenuItem* item = holder.GetItem(i);
    if (TMenuItem* found = FindCommandBelow(*item, command)) return found;
    if (item->Tag == command) return item;
  }
  return nullptr;
}

TMenuItem* FindMenuItemByCommand(TMenu& menu, intptr_t command) { return FindCommandBelow(*menu.GetItems(), command); }

void CopyMenuItemInto(TMenuItem& dest, const TMenuItem& source) {
  auto* item = new TMenuItem(App->MainForm);
  dest.Add(item);
  item->SetCaption(source.GetCaption());
  item->SetChecked(source.GetChecked());
  item->SetEnabled(source.GetEnabled());
  item->SetDefault(source.GetDefault());
  item->SetVisible(source.GetVisible());
  item->OnClick = source.OnClick;
  item->OnMeasureItem = source.OnMeasureItem;
  item->OnDrawItem = source.OnDrawItem;
  item->ImageIndex = source.ImageIndex;
  item->GlyphIndex = source.GlyphIndex;
  item->Tag = source.Tag;
  for (const TMenuItem* child : source.GetItems()) CopyMenuItemInto(*item, *child);
}

void ShowCommandPopup(int x, int y, const std::vector<TPopupMenu*>& menus, const RECT* keepFree) {
  commandPopup = std::make_unique<TPopupMenu>();
  size_t count = menus.size();
  while (count && !menus[count - 1]) --count;
  for (size_t i = 0; i < count; ++i) {
    if (!menus[i]) {
      commandPopup->AddSeparator();
      continue;
    }
    menus[i]->DoPopup();
    for (const TMenuItem* item : menus[i]->GetItems()->GetItems()) CopyMenuItemInto(*commandPopup->GetItems(), *item);
  }
  InterfaceHost().PrepareCommandMenu(*commandPopup);
  TPMPARAMS params;
  if (keepFree) params.rcExclude = *keepFree;
  TrackPopupMenuEx(commandPopup->GetHandle(), TPM_RIGHTBUTTON | TPM_VERTICAL, x, y, PopupList->GetWindow(),
                   keepFree ? &params : nullptr);
}
