/*
 * Decides which toolbars are wanted, places them along a horizontal or vertical strip, and scrolls
 * them when they don't all fit. UpdateBars turns the view options, the settings and the context
 * bits into a mask, fills wanted_ in index order through GetBar, and calls Layout, which moves and
 * shows the bars. A change of mode, side, scale, customising or layout revision deletes all bars
 * first. Positions are computed along and across the band, and InBand turns them into rectangles.
 * The band also hooks the application's messages for its lifetime, to close overflows when the
 * user types elsewhere.
 */
#include "commands/toolbars/CommandBarBand.h"

#include <algorithm>

#include "commands/menus/CommandMenus.h"
#include "commands/toolbars/CommandBarButton.h"
#include "commands/toolbars/CommandBarOverflow.h"
#include "commands/toolbars/CommandBoxes.h"
#include "commands/toolbars/ToolbarEditing.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/core/Host.h"
#include "foundation/core/Published.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// Sets the bits from the first to the last context toolbar, both included. With 2 and 4 it would
// be 32 - 4 = 28, which is bits 2, 3 and 4.
constexpr uint32_t ContextBars = (2u << tbLastContext) - (1u << tbFirstContext);
// All toolbars below the first context bar, and the help bar, whose index needn't lie among them.
constexpr uint32_t BandedBars = ((1u << tbFirstContext) - 1) | 1u << tbHelp;
constexpr int SideRight = 2;
constexpr int ScrollButtonSize = 20;  // at 96 pixels per inch

const TToolbarSettings& Settings() { return GetToolbarManager().CurrentSettings(); }
bool IsVertical() { return ViewOptions.ToolbarSide() != 0; }
bool IsContextBar(const TCommandBar& bar) { return ContextBars >> bar.GetIndex() & 1; }

// Along the band: the bar, its margins, and the line behind it.
int BarLength(const TCommandBar* bar) {
  return (IsVertical() ? bar->GetHeight() : bar->GetWidth()) + 2 * GetBarMargin() + Look().Line;
}

int TotalLength(std::span<TCommandBar* const> bars) {
  int length = 0;
  for (const TCommandBar* bar : bars) length += BarLength(bar);
  return length;
}

// A rectangle given along and across the band.
RECT InBand(int start, int end, int near, int far) {
  // InBand(10, 50, 2, 30) gives left 10, top 2, right 50, bottom 30 in a horizontal band, and left
  // 2, top 10, right 30, bottom 50 in a vertical one.
  return IsVertical() ? RECT{near, start, far, end} : RECT{start, near, end, far};
}

int GetInset() { return LookPixels(2); }  // across the band, on both sides of the bars

}  // namespace

const TClassInfo& TCommandBarBand::Published() {
  static const TClassInfo info = Describe<This>("TCommandBarBand", TCustomControl::Published(), {});
  return info;
}

TCommandBarBand::TCommandBarBand(TWinControl* form) : TCustomControl(form), outerFilter_(App->OnMessage) {
  StyleFlags = csAcceptsControls | csOpaque;
  NoEraseBackground = true;
  // Both buttons are made before the size is set, because a change of bounds runs Layout, which
  // uses them. Their command is 0; a click runs OnClick instead.
  for (const int step : {-1, 1}) {
    auto* button = new TCommandBarButton(this, 0, TCommandBarButton::bfScrollLeft);
    button->OnClick = [this, step](TComponent*) { Scroll(step); };
    button->Hide();
    scrollButtons_[step > 0] = button;
  }
  SetSize(form->GetWidth(), GetThickness());
  SetParent(form);
  SetAlign(alTop);
  // Who leaves the mouse on a bar and goes on writing wants to see the text.
  App->OnMessage = [this](MSG& message, bool& handled) {
    // Typing in a box of a bar or its overflow must not close that overflow, hence the test for
    // focus. The earlier filter gets the message in either case.
    const bool types = message.message == WM_CHAR && !IsMenuActive() && !CustomizingToolbars;
    if (types && std::ranges::none_of(wanted_, &TCommandBar::HasFocusInside)) CloseAllOverflows();
    if (outerFilter_) outerFilter_(message, handled);
  };
}

TCommandBarBand::~TCommandBarBand() {
  // The installed handler holds a pointer to this band, so the earlier one is put back before the
  // band goes.
  App->OnMessage = outerFilter_;
  GetToolbarManager().FreeMenu();
}

// --- Which bars, and where

int TCommandBarBand::GetThickness() const {
  const int bars = IsVertical() ? Settings().GetSideWidth() : Settings().GetMetrics().HeightOfRows(Settings().Rows);
  return bars + 2 * GetInset() + Look().Line;
}

int TCommandBarBand::GetMinSideWidth() const {
  int width = 0;
  for (const TCommandBar* bar : wanted_) width = std::max(width, Settings().GetMinBarWidth(bar->GetIndex()));
  return width;
}

void TCommandBarBand::UpdateBars(uint32_t contextBars) {
  // While customising, the settings can ask for all context bars, whatever is selected in the
  // document.
  if (CustomizingToolbars && Settings().ShowContextBars) contextBars |= ContextBars;
  const uint32_t mainBars = ViewOptions.ClassicToolbars ? 1u << tbClassic : BandedBars;
  // The bit of the document bar is added after the hidden bars are taken out, so the user's choice
  // of hidden bars doesn't affect it. Other bits of contextBars that aren't context bars are
  // dropped.
  const uint32_t mask =
      ((mainBars | (contextBars & ContextBars)) & ~Settings().HiddenBars) | (contextBars & 1u << tbDocuments);
  const std::array<int, 4> state{ViewOptions.ClassicToolbars, ViewOptions.ToolbarSide(), Look().PixelsPerInch,
                                 CustomizingToolbars};
  const bool moved = state != std::exchange(builtFor_, state);
  const int revision = GetToolbarManager().Revision;
  // The exchange stands on the left of the || so that the new revision is stored even when moved
  // is already true; the other way round, the next call would build the bars a second time.
  if (revision != std::exchange(builtRevision_, revision) || moved) {
    // The pointers in wanted_ go before the bars that they point to. With visibleMask_ at zero,
    // every wanted context bar then counts as a newcomer.
    wanted_.clear();
    for (TCommandBar*& bar : bars_) delete std::exchange(bar, nullptr);
    visibleMask_ = 0;
    if (moved) firstShown_ = 0;
  } else if (mask == visibleMask_) {
    return;
  }

  const TCommandBar* newcomer = nullptr;
  wanted_.clear();
  for (int i = 0; i < CategoryCount; i++) {
    if (mask >> i & 1) wanted_.push_back(&GetBar(i));
    // Only context bars that weren't in the last mask count, and the last of them wins. Layout
    // scrolls to it, so that a bar that came with the selection can be seen.
    if ((mask & ~visibleMask_ & ContextBars) >> i & 1) newcomer = bars_[i];
  }
  visibleMask_ = mask;
  const int chosen = ToolbarEditing.Toolbar;
  // While customising, the toolbar chosen in the editor is kept in view instead, if it is among
  // the wanted ones.
  Layout(!CustomizingToolbars ? newcomer : chosen >= 0 && mask >> chosen & 1 ? bars_[chosen] : nullptr);
}

// Makes a bar on first use and fills it for the current side and settings. Later calls return the
// same bar, so a change of these needs the rebuilding in UpdateBars.
TCommandBar& TCommandBarBand::GetBar(int index) {
  TCommandBar*& bar = bars_[index];
  if (bar) return *bar;
  bar = new TCommandBar(this, index);
  bar->HasOverflow = index != tbHelp;
  bar->Populate(Settings().GetCommandList(index), IsVertical() ? Settings().GetSideRowCount(index) : Settings().Rows,
                IsVertical() ? Settings().GetSideWidth() : Settings().GetBarWidth(index));
  return *bar;
}

void TCommandBarBand::SetBounds(int left, int top, int width, int height) {
  const RECT before = GetBoundsRect();
  TCustomControl::SetBounds(left, top, width, height);
  // Layout runs only if the bounds really changed, and not during destruction, when the bars may
  // be gone already.
  if (GetBoundsRect() != before && !IsDestroying()) Layout();
}

// The place among the wanted bars of the first that shows: keepInView is among those that fit, and no room is wasted.
size_t TCommandBarBand::FindFirstShown(int room, const TCommandBar* keepInView) const {
  const std::span bars(wanted_);
  // Starts from the bar shown first until now, goes forward until keepInView fits, then back while
  // the bars up to the last one still fit. With five bars of 100, room for 250 and the fourth to
  // be kept, first goes from 0 to 2, as bars 2 and 3 take 200. Without keepInView, a start at 4
  // goes back to 3, since three bars would take 300.
  size_t first = 0;
  while (first + 1 < bars.size() && bars[first + 1]->GetIndex() <= firstShown_) first++;
  if (keepInView) {
    const auto kept = static_cast<size_t>(std::ranges::find(bars, keepInView) - bars.begin());
    first = std::min(first, kept);
    while (first < kept && TotalLength(bars.subspan(first, kept + 1 - first)) > room) first++;
  }
  while (first > 0 && TotalLength(bars.subspan(first - 1)) <= room) first--;
  return first;
}

void TCommandBarBand::Layout(const TCommandBar* keepInView) {
  const int length = IsVertical() ? GetHeight() : GetWidth();
  const bool scrolling = wanted_.size() > 1 && TotalLength(wanted_) > length;
  // Room for an arrow is taken at both ends: with a length of 500 and arrows of 20, the bars lie
  // between 20 and 480, and 460 is left for them.
  const int arrow = scrolling ? LookPixels(ScrollButtonSize) : 0, end = length - arrow;
  const size_t first = scrolling ? FindFirstShown(end - arrow, keepInView) : 0;
  // What is remembered is the index of a toolbar, not a place in wanted_, so it keeps its meaning
  // when other bars come or go.
  firstShown_ = scrolling ? wanted_[first]->GetIndex() : 0;

  const int across = GetInset() + (ViewOptions.ToolbarSide() == SideRight ? Look().Line : 0);
  uint32_t shown = 0;
  int start = arrow;
  size_t next = first;
  // The first bar is shown even if it is longer than the band; otherwise a narrow window would
  // show none.
  for (; next < wanted_.size() && (next == first || start + BarLength(wanted_[next]) <= end); next++) {
    TCommandBar* bar = wanted_[next];
    // In a horizontal band without scrolling, the help bar and all after it move to the far end.
    // The space left over lies before the help bar.
    if (bar->GetIndex() == tbHelp && !scrolling && !IsVertical())
      start = end - TotalLength(std::span(wanted_).subspan(next));
    bar->RightSide = IsVertical() ? ViewOptions.ToolbarSide() == SideRight
                                  : bar->GetIndex() > tbHelp && !scrolling && shown >> tbHelp & 1;
    const RECT place = InBand(start + GetBarMargin(), 0, across, 0);
    // The overflow of a bar that changes its place is closed rather than left open at the old one.
    if (place.left != bar->GetLeft() || place.top != bar->GetTop()) bar->CloseOverflow();
    bar->MoveTo(place.left, place.top);
    start += BarLength(bar);
    shown |= 1u << bar->GetIndex();
  }
  for (TCommandBar* bar : bars_) {
    if (!bar) continue;
    const bool visible = shown >> bar->GetIndex() & 1;
    if (!visible) bar->CloseOverflow();
    // UpdateAllBarStates skips hidden bars, so the buttons of a bar that comes back are brought up
    // to date before it shows.
    if (visible && !bar->GetVisible()) bar->UpdateButtonStates();
    bar->SetVisible(visible);
    if (visible && CustomizingToolbars) PrepareForEditing(*bar);
  }

  const auto& [back, forward] = scrollButtons_;
  const int far = GetThickness() - GetInset() - Look().Line;
  back->Face = IsVertical() ? TCommandBarButton::bfScrollUp : TCommandBarButton::bfScrollLeft;
  back->SetBoundsRect(InBand(GetInset(), arrow, across, far));
  back->SetEnabled(first > 0);
  forward->Face = IsVertical() ? TCommandBarButton::bfScrollDown : TCommandBarButton::bfScrollRight;
  forward->SetBoundsRect(InBand(end, length - GetInset(), across, far));
  // next is the first bar that found no room, so there is something to scroll to as long as it
  // isn't past the end.
  forward->SetEnabled(next < wanted_.size());
  for (TCommandBarButton* button : scrollButtons_) button->SetVisible(scrolling);
  Invalidate();
}

void TCommandBarBand::Scroll(int bars) {
  const auto first = std::ranges::find(wanted_, firstShown_, &TCommandBar::GetIndex) - wanted_.begin();
  // Clamped to the wanted bars, so a step beyond either end stays at the end. Layout may move the
  // start back again if room would be left over.
  firstShown_ = wanted_[std::clamp<ptrdiff_t>(first + bars, 0, std::ssize(wanted_) - 1)]->GetIndex();
  Layout();
  Host().RequestUIUpdate();
}

RECT TCommandBarBand::GetDocumentsRect() const {
  const TCommandBar* bar = bars_[tbDocuments];
  return bar && bar->GetVisible() ? bar->GetBoundsRect() : RECT{};
}

// A line towards the documents, short ones between the bars, and a mark on those that came with the selection.
void TCommandBarBand::Paint() {
  const TLook& look = Look();
  const int side = ViewOptions.ToolbarSide(), margin = GetBarMargin();
  const int length = IsVertical() ? GetHeight() : GetWidth(), thickness = IsVertical() ? GetWidth() : GetHeight();
  Canvas.FillRectWithColor(look.Window, GetClientRect());
  const int edge = side == SideRight ? 0 : thickness - look.Line;
  Canvas.FillRectWithColor(look.Divider, InBand(0, length, edge, edge + look.Line));
  for (const TCommandBar* bar : wanted_) {
    if (!bar->GetVisible()) continue;
    const RECT bounds = bar->GetBoundsRect();
    const int start = side ? bounds.top : bounds.left, end = side ? bounds.bottom : bounds.right;
    if (bar != wanted_.back())
      Canvas.FillRectWithColor(look.Divider,
                               InBand(end + margin, end + margin + look.Line, 2 * margin, thickness - 2 * margin));
    // The mark lies on the side away from the documents, in the strip that GetInset keeps free
    // beside the bars.
    const int outer = side == SideRight ? thickness - GetInset() : 0;
    if (IsContextBar(*bar) && !CustomizingToolbars)
      Canvas.FillRectWithColor(look.Accent, InBand(start, end, outer, outer + GetInset()));
  }
}

TPopupMenu* TCommandBarBand::GetPopupMenu() {
  if (CustomizingToolbars) return nullptr;
  // The menu is made and loaded once, then brought up to date each time it is asked for.
  if (!GetContextMenu()) {
    SetPopupMenu(new TPopupMenu(this));
    LoadMenuResource(*GetContextMenu(), "TBAR");
    PrepareMenu(*GetContextMenu());
  }
  CloseAllOverflows();
  UpdateMenu(*GetContextMenu());
  return GetContextMenu();
}

void TCommandBarBand::Dispatch(TWndMessage& message) {
  if (message.Msg == CM_VISIBLE_CHANGED && !GetVisible()) CloseAllOverflows();
  TCustomControl::Dispatch(message);
}

// --- State, lists and menus

void TCommandBarBand::UpdateAllBarStates() {
  for (TCommandBar* bar : wanted_) {
    if (bar->GetVisible()) bar->UpdateButtonStates();
    if (bar->IsOverflowOpen()) bar->TrackOverflow();  // a dialog or another program may have come in front
  }
}

void TCommandBarBand::CloseAllOverflows() {
  for (TCommandBar* bar : wanted_) bar->CloseOverflow();
}

bool TCommandBarBand::IsMenuActive() const {
  return PopupList->InMenuLoop || std::ranges::any_of(wanted_, &TCommandBar::HasOpenMenu);
}

bool TCommandBarBand::IsBandIdle() const {
  const auto inUse = [](const TCommandBar* bar) { return bar->IsOverflowOpen() || bar->HasFocusInside(); };
  return !IsMenuActive() && std::ranges::none_of(wanted_, inUse);
}

// Searches all wanted bars, including those scrolled out of sight and the hidden commands of each.
TCommandBar* TCommandBarBand::FindBar(int command) const {
  const auto bar = std::ranges::find_if(wanted_, [&](const TCommandBar* each) { return each->HasItem(command); });
  return bar == wanted_.end() ? nullptr : *bar;
}

TControl* TCommandBarBand::FindItem(int command) {
  TCommandBar* bar = FindBar(command);
  return bar ? bar->FindItem(command) : nullptr;
}

bool TCommandBarBand::OpenBarItem(int command) {
  TCommandBar* bar = FindBar(command);
  if (!bar || !GetVisible() || !IsCommandEnabled(command)) return false;
  // The order matters: the bar is scrolled into view, then its overflow opened if the item lies
  // there, then the states are updated, and only then is the item opened or clicked. FindItem
  // alone shows nothing.
  if (!bar->GetVisible()) Layout(bar);
  TControl* item = bar->FindItem(command);
  if (item->GetParent() != bar) bar->OpenOverflow();
  bar->UpdateButtonStates();
  if (auto* box = dynamic_cast<TCommandBarComboBox*>(item)) {
    box->Open();
  } else {
    item->Click();
  }
  return true;
}
