/*
 * Builds the rows of buttons and boxes from the lines of "Toolbars", fits them into the width of
 * the band and paints them. Each item carries its command in Tag: a click on a button runs it,
 * while the arrows and the button at the end of a row open a menu that the band keeps. What finds
 * no room is hidden, and hidden buttons turn up in the menu at the end of their row. A refresh
 * goes from the band to its items, which ask the command table whether they are enabled and what
 * they should show. Loading must come before sizing, since the height depends on the number of
 * rows.
 */
#include "commands/CommandBars.h"

#include <algorithm>
#include <sstream>

#include "commands/CommandBoxes.h"
#include "commands/CommandMenus.h"
#include "commands/CommandTables.h"
#include "commands/ToolbarMenus.h"
#include "foundation/core/Published.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/framework/Hints.h"

namespace {

constexpr int Undo = 3840, Redo = 3860, Highlight = 704, FontColor = 705;

// At 96 pixels per inch.
constexpr int ButtonSize = 30, ImageSize = 22, ArrowWidth = 13, Margin = 4;
constexpr int ItemGap = 1, BoxGap = 4, GroupGap = 11;  // a line stands in the last one

// Commands without a colour give 0 each time, so the comparison in UpdateState sees no change for
// them.
TDocColor GetToolColor(int command) {
  return command == Highlight ? GeneralOptions.HiliteCol : command == FontColor ? GeneralOptions.FontCol : 0;
}

// "Gras (Ctrl+G)"; undo and redo say what, and a command that can't be used says why.
std::string GetButtonHint(int command) {
  std::string hint = GetCommandHint(command, hfHotKey);
  if (!IsCommandEnabled(command)) {
    // The reason is asked for without naming a command, so this must directly follow the check of
    // the command it is meant for.
    const std::string reason = GetDisabledReasonText();
    return reason.empty() ? hint : hint + "\nIndisponible car " + reason;
  }
  if (command == Undo || command == Redo) hint += "\n" + GetUndoName(GetCommandTargetDoc(), command == Redo);
  return hint;
}

}  // namespace

// --- Buttons

const TClassInfo& TCommandBarButton::Published() {
  static const TClassInfo info = Describe<This>("TCommandBarButton", TGraphicControl::Published(), {});
  return info;
}

// The same command can have a picture button and an arrow, both with its number in Tag. The button
// at the end of a row belongs to no command and gets 0. Only the picture face runs the command;
// the band sets OnClick for the other two.
TCommandBarButton::TCommandBarButton(TWinControl* bar, int command, TFace face) : TGraphicControl(bar), Face(face) {
  Tag = command;
  StyleFlags = csCaptureMouse | csClickEvents;
  SetSize(LookPixels(face == bfMenuArrow ? ArrowWidth
                     : face == bfMore    ? ArrowWidth + 3
                                         : ButtonSize),
          LookPixels(ButtonSize));
  if (face == bfCommand) OnClick = [](TComponent* sender) { ExecuteCommand(static_cast<int>(sender->Tag)); };
  Hint = face == bfMore ? "Autres commandes" : " ";
  // The text is made when the hint is about to appear, because the reason for being disabled and
  // the name of the operation to undo change all the time.
  OnHintRequest = [this](THintInfo& info, LRESULT&) {
    if (Face != bfMore) info.HintText = GetButtonHint(static_cast<int>(Tag));
    info.ShowAt = ClientToScreen({0, GetHeight() + LookPixels(6)});
  };
  SetParent(bar);
}

// Called at each refresh, so it repaints only when the check mark or the colour differs from what
// was last painted. A change of the enabled state is painted through CM_ENABLED_CHANGED in
// Dispatch.
void TCommandBarButton::UpdateState() {
  const int command = static_cast<int>(Tag);
  SetEnabled(IsCommandEnabled(command));
  if (Face != bfCommand) return;
  const TCheckState check = GetCheckState(command);
  const TDocColor color = GetToolColor(command);
  if (check == check_ && color == toolColor_) return;
  check_ = check;
  toolColor_ = color;
  Invalidate();
}

void TCommandBarButton::Paint() {
  const RECT client = GetClientRect();
  const HDC dc = Canvas.GetHandle();
  const bool hot = hot_ && GetEnabled();
  // Pressed needs both the captured mouse and the pointer over the button: dragging out while the
  // button is held shows it as normal again.
  const UINT state = hot ? IsMouseCapture() ? lsPressed : lsHot : lsNormal;
  if (check_ == csOn) {
    const COLORREF fill = MixColors(Look().Window, Look().Accent, hot ? 72 : 48);
    FillRoundRect(dc, client, Look().Radius, fill, MixColors(fill, Look().Accent, 96));
  } else if (check_ == csMixed && !hot) {
    // A mixed state, where the command holds for part of the selection, gets an outline without a
    // fill. Under the mouse it looks like any other hot button.
    FillRoundRect(dc, client, Look().Radius, CLR_NONE, MixColors(Look().Window, Look().Accent, 96));
  } else {
    DrawFlatFace(dc, client, state);
  }
  if (Face != bfCommand) return DrawArrow(dc, client, arDown, GetEnabled() ? Look().Text : Look().GrayText);
  // Centred: at 96 pixels per inch (30 - 22) / 2 leaves 4 pixels on each side.
  const int size = LookPixels(ImageSize), left = (client.right - size) / 2, top = (client.bottom - size) / 2;
  const RECT image{left, top, left + size, top + size};
  DrawCommandImage(Canvas, image, static_cast<int>(Tag), GetEnabled());
  if (Tag == Highlight || Tag == FontColor) PaintColor(image);
}

void TCommandBarButton::PaintColor(const RECT& image) {
  // Covers the lowest 4 pixels of the picture and stays 2 away from its sides, so 18 of 22 pixels
  // in width.
  const RECT line{image.left + LookPixels(2), image.bottom - LookPixels(4), image.right - LookPixels(2), image.bottom};
  // The automatic font colour has no value of its own to show and is drawn as colour 0; an
  // automatic highlight is passed on as it is.
  COLORREF color = ColorManager->AdaptColor(toolColor_ == AutoColor && Tag == FontColor ? TDocColor{0} : toolColor_);
  if (!GetEnabled()) color = MixColors(Look().Window, color, 96);
  FillRoundRect(Canvas.GetHandle(), line, LookPixels(1), color, MixColors(color, Look().Text, 48));
}

void TCommandBarButton::Dispatch(TWndMessage& message) {
  // The inherited handling can run the click, and with it a command that destroys this button.
  // After that no member may be touched.
  TControlWatch watch(this);
  TGraphicControl::Dispatch(message);
  if (watch.Gone()) return;
  switch (message.Msg) {
    case CM_MOUSE_ENTER:
    case CM_MOUSE_LEAVE:
      hot_ = message.Msg == CM_MOUSE_ENTER;
      Invalidate();
      break;
    case CM_ENABLED_CHANGED:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
      Invalidate();
      break;
  }
}

// --- What stands where

const TClassInfo& TCommandBarBand::Published() {
  static const TClassInfo info = Describe<This>("TCommandBarBand", TCustomControl::Published(), {});
  return info;
}

TCommandBarBand::TCommandBarBand(TWinControl* form) : TCustomControl(form) {
  StyleFlags = csAcceptsControls | csOpaque;
  NoEraseBackground = true;
  Load();
  const int rows = static_cast<int>(rows_.size());
  // The last row has no gap below it, so one is taken off: two rows at 96 pixels per inch need 2 *
  // 31 + 7 = 69 pixels and the dividing line.
  SetSize(form->GetWidth(), rows * LookPixels(ButtonSize + ItemGap) + LookPixels(2 * Margin - ItemGap) + Look().Line);
  SetParent(form);
  SetAlign(alTop);
}

// A line that doesn't begin with a space gives the row, counted from 1, and the category, and
// opens a group; an indented line goes on with both. "1 2 3340 - 3420 > 3500" puts 3340 and 3420
// into the first row as two groups of category 2, and 3500 only into its menu. The first line must
// not be indented, since row 0 would index in front of rows_.
void TCommandBarBand::Load() {
  size_t row = 0;
  int category = 0;
  bool inMenu = false;
  ForEachLine("Toolbars", [&](const std::string& line) {
    std::istringstream words(line);
    int gap = ItemGap;
    if (line[0] != ' ') {
      words >> row >> category;
      rows_.resize(std::max(rows_.size(), row));
      inMenu = false;
      gap = GroupGap;
    }
    for (std::string word; words >> word;) {
      if (word == "-") {
        gap = GroupGap;
      } else if (word == ">") {
        inMenu = true;
      } else if (inMenu) {
        rows_[row - 1].InMenu.emplace_back(category, std::stoi(word));
      } else {
        // A wide gap counts for one item; the exchange sets the normal one for those that follow.
        AddItem(rows_[row - 1], category, std::stoi(word), std::exchange(gap, ItemGap));
      }
    }
  });
  // Only after all lines are read: the handlers keep references to the rows, and a later resize of
  // rows_ would leave them dangling.
  for (TRow& each : rows_) {
    each.More = new TCommandBarButton(this, 0, TCommandBarButton::bfMore);
    each.More->OnClick = [this, &each](TComponent*) { OpenMenu(*each.More, MakeMoreMenu(each)); };
  }
}

void TCommandBarBand::AddItem(TRow& row, int category, int command, int gap) {
  if (TCommandBox::IsBox(command)) {
    // A box needs more room than a button: a gap of 1 becomes 4, while a group gap of 11 stays.
    row.Items.push_back({new TCommandBox(this, command), category, std::max(gap, BoxGap)});
    return;
  }
  row.Items.push_back({new TCommandBarButton(this, command), category, gap});
  if (!HasButtonMenu(command)) return;
  // Shares the Tag of its button and follows it without a gap, so the two look like one.
  auto* arrow = new TCommandBarButton(this, command, TCommandBarButton::bfMenuArrow);
  arrow->OnClick = [this, arrow, command](TComponent*) { OpenMenu(*arrow, MakeButtonMenu(command)); };
  row.Items.push_back({arrow, category, 0});
}

void TCommandBarBand::SetBounds(int left, int top, int width, int height) {
  // The placing depends on the width alone, so moving the band or changing its height doesn't
  // repeat it.
  const bool resized = width != GetWidth();
  TCustomControl::SetBounds(left, top, width, height);
  if (resized) PlaceItems();
}

// Fills each row from the left until an item would pass the end. From there on all are hidden,
// even a narrower one that would still fit, so the order on the screen stays that of the list.
void TCommandBarBand::PlaceItems() {
  const int start = LookPixels(Margin + 2), size = LookPixels(ButtonSize);
  int top = LookPixels(Margin);
  for (const TRow& row : rows_) {
    if (!row.More) return;  // still loading
    // Room for the button at the end is kept even if it turns out not to be needed. At 96 pixels
    // per inch a width of 800 gives 800 - 6 - 16 - 11 = 767.
    const int end = GetWidth() - start - row.More->GetWidth() - LookPixels(GroupGap);
    int x = start;
    bool full = false;
    for (const TItem& item : row.Items) {
      // The first item of a row stands at the margin, whatever its gap.
      const int left = x == start ? x : x + LookPixels(item.Gap);
      full = full || left + item.Control->GetWidth() > end;
      item.Control->SetVisible(!full);
      if (full) continue;
      item.Control->MoveTo(left, top + (size - item.Control->GetHeight()) / 2);
      x = left + item.Control->GetWidth();
    }
    row.More->SetVisible(full || !row.InMenu.empty());
    row.More->MoveTo(x + LookPixels(ItemGap), top);
    top += size + LookPixels(ItemGap);
  }
  Invalidate();
}

void TCommandBarBand::Paint() {
  const RECT client = GetClientRect();
  Canvas.FillRectWithColor(Look().Window, client);
  Canvas.FillRectWithColor(Look().Divider, {0, client.bottom - Look().Line, client.right, client.bottom});
  for (const TRow& row : rows_) {
    for (const TItem& item : row.Items) {
      // A line stands only in front of a group, not before the first item of the row nor before a
      // hidden one, whose position is out of date.
      if (item.Gap != GroupGap || &item == &row.Items[0] || !item.Control->GetVisible()) continue;
      const int x = item.Control->GetLeft() - LookPixels(GroupGap) / 2 - Look().Line;
      const int middle = item.Control->GetTop() + item.Control->GetHeight() / 2, half = LookPixels(9);
      Canvas.FillRectWithColor(Look().Divider, {x, middle - half, x + Look().Line, middle + half});
    }
  }
}

// --- State, lists and menus

void TCommandBarBand::UpdateStates() {
  if (!GetVisible()) return;
  for (const TRow& row : rows_) {
    for (const TItem& item : row.Items) {
      if (auto* button = dynamic_cast<TCommandBarButton*>(item.Control)) button->UpdateState();
      if (auto* box = dynamic_cast<TCommandBox*>(item.Control)) box->UpdateState();
    }
  }
}

// A button is added before its arrow and both have the same Tag, so the search ends at the button.
TControl* TCommandBarBand::FindItem(int command) const {
  for (const TRow& row : rows_) {
    for (const TItem& item : row.Items) {
      if (item.Control->Tag == command) return item.Control;
    }
  }
  return nullptr;
}

void TCommandBarBand::DropDown(int command) {
  TControl* item = FindItem(command);
  // A hidden item has no valid place on the screen for a list or menu to open under.
  if (!item || !item->GetVisible()) return;
  if (auto* box = dynamic_cast<TCommandBox*>(item)) return box->Open();
  if (HasButtonMenu(command)) OpenMenu(*item, MakeButtonMenu(command));
}

void TCommandBarBand::OpenMenu(TControl& below, std::unique_ptr<TPopupMenu> menu) {
  // The previous menu is destroyed here, when the next one opens, and not when it closes.
  menu_ = std::move(menu);
  const POINT corner = below.ClientToScreen({0, below.GetHeight() + LookPixels(2)});
  menu_->Popup(corner.x, corner.y);
}

// One sub-menu for each category, unless there is only one.
std::unique_ptr<TPopupMenu> TCommandBarBand::MakeMoreMenu(const TRow& row) {
  std::vector<std::pair<int, int>> commands;
  for (const TItem& item : row.Items) {
    const auto* button = dynamic_cast<const TCommandBarButton*>(item.Control);
    // Arrows are left out because their command is already there through the button, and boxes
    // because they are not buttons.
    if (button && button->Face == TCommandBarButton::bfCommand && !button->GetVisible())
      commands.emplace_back(item.Category, static_cast<int>(button->Tag));
  }
  commands.insert(commands.end(), row.InMenu.begin(), row.InMenu.end());

  auto menu = std::make_unique<TPopupMenu>();
  std::vector<std::pair<int, TMenuItem*>> holders;
  for (const auto& [category, command] : commands) {
    auto holder =
        std::find_if(holders.begin(), holders.end(), [&](const auto& each) { return each.first == category; });
    // Categories appear in the order in which their first command comes, hidden buttons before the
    // entries that are in the menu anyway.
    if (holder == holders.end()) {
      auto* item = new TMenuItem(menu.get());
      item->SetCaption(EscapeCaption(ReplaceCharA(CommandCategories[category], '\r', ' ')));
      menu->GetItems()->Add(item);
      holder = holders.insert(holder, {category, item});
    }
    AddCommandItem(*holder->second, command);
  }
  PrepareMenu(*menu);
  UpdateMenu(*menu);
  return menu;
}
