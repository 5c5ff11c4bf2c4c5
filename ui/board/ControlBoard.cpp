/*
 * Keeps up to two panels beside the documents in step with the view options. UpdateControlBoards
 * hides the surplus ones, creates a board when it is first wanted and calls Refresh, which docks
 * it, lays it out and lets its page follow the document. Layout compares a record of its inputs
 * with the one from its last run and returns early when they agree, so whatever affects the
 * placement has to be in that record. The free functions and ShowPage share the array of boards,
 * since a page that moves to one board must first leave the other.
 */
#include "ui/board/ControlBoard.h"

#include "commands/toolbars/CommandBar.h"
#include "commands/toolbars/ToolbarManager.h"
#include "document/model/StateFlags.h"
#include "foundation/core/Host.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/BarCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/controls/EdgeSizer.h"
#include "ui/framework/controls/ScrollBarEx.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/menus/Menus.h"

namespace {

constexpr int ButtonsPerRow = 7;

// At 96 pixels per inch
constexpr int Margin = 6, HeaderHeight = 30, HeaderButton = 20, TitleHeight = 32, CardRadius = 8, CardPadding = 4;

// UpdateControlBoards fills an entry when that board is first wanted, and the board's destructor
// empties it. A hidden board keeps its entry, so a pointer that isn't null doesn't mean that the
// board is visible.
std::array<TControlBoard*, 2> boards;

TBarMetrics Metrics() { return GetToolbarManager().CurrentSettings().GetMetrics(); }

void DrawDots(HDC dc, const RECT& box) {
  for (const float x : {3.0f, 8.0f, 13.0f}) DrawSign(dc, box, {{x, 8}, {x + 0.1f, 8}}, 2.2f, Look().GrayText);
}

void DrawQuestionMark(HDC dc, const RECT& box) {
  const std::vector<TShapePoint> hook = {{5.4f, 5.4f},  {5.9f, 4.1f},  {7.2f, 3.3f}, {8.8f, 3.3f}, {10.1f, 4.1f},
                                         {10.6f, 5.4f}, {10.1f, 6.7f}, {8.5f, 7.9f}, {8, 8.8f},    {8, 9.8f}};
  DrawSign(dc, box, hook, 1.4f, Look().GrayText);
  DrawSign(dc, box, {{8, 12.5f}, {8, 12.6f}}, 1.8f, Look().GrayText);
}

void DrawClose(HDC dc, const RECT& box) { DrawCross(dc, box, Look().GrayText); }

// Through the panes of both boards, in the order of their tabs.
void GoToNextPane(TPane current, bool back) {
  std::vector<TPane> panes = PanesOfBoard(0);
  std::ranges::copy(PanesOfBoard(1), std::back_inserter(panes));
  const auto place = std::ranges::find(panes, current) - panes.begin(), count = std::ssize(panes);
  // With 5 panes, forward from place 4 gives (4 + 1) % 5 = 0, and back from place 0 gives (0 + 4)
  // % 5 = 4. Adding count - 1 rather than subtracting 1 keeps the dividend from becoming negative.
  const TPane next = panes[static_cast<size_t>((place + (back ? count - 1 : 1)) % count)];
  ShowPaneOnItsBoard(next);
  TBoardPage* page = ShownPage(next);
  // Without a shown page the focus stays where it is. A page in which no control takes the focus
  // gets it itself.
  if (!page) return;
  TWinControl* first = page->NextInTabOrder(nullptr, true, true, false, false);
  (first ? first : page)->SetFocus();
}

// The menu comes with the commands of the first board. Adding the distance between the two ranges
// gives the second board's command at the same place in its range. The upper limit leaves alone
// what has been shifted already, and the recursion reaches the submenus.
void RenumberBoardMenu(TMenuItem& holder) {
  for (TMenuItem* item : holder.GetItems()) {
    if (item->Tag >= cmFirstBoardPane && item->Tag < cmSecondBoardPane)
      item->Tag += cmSecondBoardPane - cmFirstBoardPane;
    RenumberBoardMenu(*item);
  }
}

}  // namespace

// The greater of two needs. At 96 pixels per inch, buttons of 24 with gaps of 2 take 7 * 24 + 8 *
// 2 = 184, so the captions decide with 220; buttons of 32 with gaps of 4 take 256 and decide
// themselves.
int ControlBoardMinWidth() {
  constexpr int ForCaptions = 220;  // the buttons grow more slowly than the font
  return std::max(LookPixels(ForCaptions), ButtonsPerRow * Metrics().Button + (ButtonsPerRow + 1) * Metrics().Gap);
}

// A new board is hidden and has no page: the first Refresh gives it its place and contents. It
// doesn't enter itself in the array of boards; its caller does that.
TControlBoard::TControlBoard(TWinControl* mainForm, int index)
    : TCustomControl(mainForm),
      BoardIndex(index),
      TabBar(new TCommandBar(this, tbBoard)),
      PageCommandBar(new TCommandBar(this, tbBoard)),
      scroller_(new TScrollBarEx(this)) {
  StyleFlags |= csAcceptsControls | csOpaque;
  NoEraseBackground = true;
  HotKeysEnabled = true;
  SetColor(SystemColor(COLOR_BTNFACE));
  SetVisible(false);
  SetParent(mainForm);
  AddHeaderButton("Fermer", DrawClose, [index] { ExecuteCommand(cmCloseFirstBoard + index); });
  AddHeaderButton(GetCommandHint(cmHelpContents), DrawQuestionMark,
                  [] { InterfaceHost().ShowHelpTopic(htControlBoard); });
  AddHeaderButton("Options du pupitre de commande", DrawDots, [this] {
    // When this runs, the last button is the one with the dots itself, and the menu opens at its
    // lower left corner. A button added after it would move the menu there.
    const POINT corner = buttons_.back()->ClientToScreen({0, buttons_.back()->GetHeight()});
    GetPopupMenu()->Popup(corner.x, corner.y);
  });
  scroller_->TrackColor = DefaultColor;
  scroller_->Hide();
  scroller_->SetParent(this);
  // The scroll position is part of the arrangement, so a changed one gets past the comparison in
  // Layout and everything is placed again.
  scroller_->OnScroll = [this](TComponent*) { Layout(); };
  TEdgeSizer& sizer = GetEdgeSizer();
  sizer.Enabled = true;
  // Stores what exceeds the least width, not the width itself, so the choice still fits when
  // buttons or font change size. A width below the least counts as 0. TakePlace adds the two up
  // again at the next update.
  sizer.OnResized = [index](TControl*, int width) {
    ViewOptions.BoardExtraWidths[index] = static_cast<uint16_t>(std::max(0, width - ControlBoardMinWidth()));
    Host().RequestUIUpdate();
  };
}

TControlBoard::~TControlBoard() { boards[static_cast<size_t>(BoardIndex)] = nullptr; }

void TControlBoard::AddHeaderButton(std::string hint, void (*draw)(HDC, const RECT&), std::function<void()> click) {
  auto* button = CreateControl<TSpeedButton>(this);
  button->SetFlat(true);
  button->Hint = std::move(hint);
  button->OnDrawGlyph = [draw](TSpeedButton* sender, const RECT& box) { draw(sender->Canvas.GetHandle(), box); };
  button->OnClick = [click](TComponent*) { click(); };
  buttons_.push_back(button);
}

// Made at the first request and then kept, so the numbers for the second board are shifted once.
TPopupMenu* TControlBoard::GetPopupMenu() {
  if (!GetContextMenu()) {
    SetPopupMenu(NewCommandMenu(this, "CBOARD"));
    if (BoardIndex == 1) RenumberBoardMenu(*GetContextMenu()->GetItems());
  }
  return GetContextMenu();
}

// --- Following the options

void TControlBoard::Refresh(TDoc& doc) {
  // The order matters: Layout needs the width that TakePlace sets, and it is Layout that puts the
  // right page into page_.
  TakePlace();
  Show();
  Layout();
  TabBar->UpdateButtonStates();
  // The page can still be null here, because Layout returns early while the board has no width or
  // height.
  if (page_ && GetHeight() > 0 && !doc.StateFlags[sfPreviewShown]) page_->Refresh(doc);
  PageCommandBar->UpdateButtonStates();
  // Comes after the update of the bar, so that the page sees the new states of the buttons.
  if (page_) page_->FollowButtons();
}

void TControlBoard::Withdraw() {
  // A control that is about to be hidden must not go on receiving the mouse.
  if (ContainsControl(GetCaptureControl())) SetCaptureControl(nullptr);
  HidePage();
  // Forgetting the arrangement makes the next Layout run in full. Otherwise an unchanged one would
  // return early, and the board would come back without its page.
  arranged_ = {};
  Hide();
}

// Next to the documents: whatever else keeps to that side stands further out.
void TControlBoard::TakePlace() {
  const int room = GetParent()->GetClientWidth();
  // A board gets at most half of the window. With room 1000, least width 220 and 400 extra it is
  // 500 wide, not 620; the stored extra stays, so the board widens again with the window.
  const int width = std::min(room / 2, ControlBoardMinWidth() + ViewOptions.BoardExtraWidths[BoardIndex]);
  GetEdgeSizer().ExtraWidth = LookPixels(Margin) - 2;
  GetEdgeSizer().MinWidth = std::min(room / 2, ControlBoardMinWidth());
  GetEdgeSizer().MaxWidth = room / 2;
  const TAlign side = IsBoardOnTheRight(BoardIndex) ? alRight : alLeft;
  int taken = 0;
  // Adds up what is docked further out, to find where the board should already be. With room 1000,
  // 40 taken on the right and a width of 260, that is 1000 - 40 - 260 = 700; if it stands there,
  // nothing needs aligning.
  for (TWinControl* other : GetParent()->WindowChildren) {
    if (other != this && other->GetVisible() && other->GetAlign() == side) taken += other->GetWidth();
  }
  const int left = side == alLeft ? taken : room - taken - width;
  if (GetAlign() == side && GetWidth() == width && GetLeft() == left) return;
  // Holds the alignment back until both side and bounds are set, so that it doesn't run with the
  // new side and the old position.
  GetParent()->DisableAlign();
  SetAlign(side);
  // The left edge given here is no final position but a place in the order: starting from the
  // opposite edge, the board comes innermost on its side when the alignment resumes.
  SetBounds(side == alLeft ? room : -width, GetTop(), width, GetHeight());
  GetParent()->EnableAlign();
}

void TControlBoard::Layout() {
  const TBarMetrics metrics = Metrics();
  const auto pane = TPane(ViewOptions.CurrentPanes[BoardIndex]);
  const TArrangement wanted{PanesOfBoard(BoardIndex),
                            pane,
                            GetWidth(),
                            GetHeight(),
                            metrics.Button,
                            metrics.Gap,
                            EnsurePage(pane, GetParent()).GetLeastHeight(),
                            scroller_->GetPosition(),
                            IsBoardOnTheRight(BoardIndex)};
  // Refresh comes here at each update of the interface, so the usual case has to end quickly. A
  // board without any area is left for later and its arrangement isn't recorded.
  if (wanted == arranged_ || GetWidth() < 1 || GetHeight() < 1) return;
  const TArrangement before = std::exchange(arranged_, wanted);
  // Buttons are made anew only when need be: the one that was clicked may still be at work.
  const bool resized = before.Button != wanted.Button || before.Gap != wanted.Gap;
  if (resized || before.Panes != wanted.Panes) {
    std::vector<int> tabs;
    for (const TPane own : wanted.Panes) tabs.push_back(int{cmPaneTab} + own);
    TabBar->Populate(tabs, 1, 0);
  }
  const std::vector<int>& commands = CommandsOfPage(pane);
  if (resized || before.Current != pane) PageCommandBar->Populate(commands, 1, 0);

  const int margin = LookPixels(Margin), header = LookPixels(HeaderHeight), size = LookPixels(HeaderButton);
  const int barHeight = commands.empty() ? 0 : PageCommandBar->GetHeight();
  // At 96 pixels per inch, a page of 200 and a bar of 24 give 30 + 3 + 36 + 200 + 24 + 6 = 299,
  // and tabs of 24 make it 323. The card then goes from 57 to 293 and the page in it from 89 to
  // 289, which is its 200 again. Whoever changes the card or ShowPage must change this sum too.
  const int rest = header + margin / 2 + LookPixels(TitleHeight + CardPadding) + wanted.LeastPage + barHeight + margin;
  contents_ = GetClientRect();
  int least = rest + LayoutTabs();
  const bool scrolls = least > GetHeight();
  if (scrolls) {
    // The scroll bar takes width from the tabs, which may then need another row, so they are
    // placed a second time and the height is counted anew.
    contents_.right -= scroller_->GetWidth();
    least = rest + LayoutTabs();
  }
  scroller_->SetBounds(contents_.right - margin, margin, scroller_->GetWidth(), GetHeight() - 2 * margin);
  scroller_->SetScroll(0, scrolls ? least - 1 : 0, GetHeight(), scroller_->GetPosition());
  scroller_->SmallChange = LookPixels(TitleHeight);
  scroller_->SetVisible(scrolls);
  // Read back after the range was set, so that the record holds the position in force and not the
  // one from before.
  arranged_.Scrolled = scroller_->GetPosition();
  contents_.top = -arranged_.Scrolled;
  // When there is height to spare, the contents fill the board and the page gets the surplus.
  contents_.bottom = contents_.top + std::max(least, GetHeight());

  int right = contents_.right - margin;
  for (TSpeedButton* button : buttons_)
    button->SetBounds(right -= size, contents_.top + (header - size) / 2 + Look().Line, size, size);
  TabBar->MoveTo(margin, contents_.top + header);
  PageCommandBar->MoveTo(std::max<int>(0, contents_.right - PageCommandBar->GetWidth()) / 2,
                         contents_.bottom - barHeight - margin / 2);
  PageCommandBar->SetVisible(barHeight > 0);
  card_ = {margin, TabBar->GetTop() + TabBar->GetHeight() + margin / 2, contents_.right - margin,
           contents_.bottom - barHeight - margin};
  ShowPage(pane);
  Invalidate();
}

// In as few rows as possible, equally full, each in the middle. Answers their height.
int TControlBoard::LayoutTabs() {
  const TBarMetrics metrics = Metrics();
  const int count = TabBar->GetControlCount(), margin = LookPixels(Margin);
  const int width = contents_.right - 2 * margin;
  const int columns = std::max<int>(1, (contents_.right - metrics.Gap) / (metrics.Button + metrics.Gap));
  // Both divisions round up. For 9 tabs and 7 columns there are (9 + 6) / 7 = 2 rows of at most (9
  // + 1) / 2 = 5, so 5 and 4 instead of 7 and 2. Without tabs both are 1, which keeps the
  // divisions below from dividing by zero.
  const int rows = std::max(1, (count + columns - 1) / columns), perRow = std::max(1, (count + rows - 1) / rows);
  const int pitch = std::min(width / perRow, metrics.Button + margin);
  for (int i = 0; i < count; i++) {
    const int row = i / perRow, inRow = std::min(perRow, count - row * perRow);
    // With a width of 208, buttons of 24 and a pitch of 30, a row of 5 starts at (208 - 120 - 24)
    // / 2 = 32 and a row of 4 at (208 - 90 - 24) / 2 = 47.
    const int left = (width - (inRow - 1) * pitch - metrics.Button) / 2 + i % perRow * pitch;
    TControl& tab = *TabBar->GetControl(i);
    tab.MoveTo(left, metrics.HeightOfRows(row));
    tab.OnHintRequest = nullptr;
    tab.Hint = GetCommandHint(static_cast<int>(tab.Tag));
  }
  TabBar->SetSize(width, metrics.HeightOfRows(rows));
  TabBar->Show();
  return TabBar->GetHeight();
}

// With the line above it, which says what it is for, and as much as possible of what follows.
void TControlBoard::ScrollTo(TControl& control) {
  if (!scroller_->GetVisible() || &control == this || &control == page_) return;
  const int above = LookPixels(TitleHeight), top = ScreenToClient(control.GetClientOrigin()).y;
  // Of a control higher than the board, just the part that fits is asked for; otherwise it would
  // count as out of sight wherever it stood.
  const int bottom = top + std::min(control.GetHeight(), GetHeight() - above);
  // Taking away the top of the contents, which is zero or negative, turns a place on the board
  // into one in the contents. With a top of -100 and a control at 20, the position becomes 20 - 32
  // + 100 = 88, and the control ends up at 32.
  if (top < above || bottom > GetHeight()) scroller_->SetPosition(top - above - contents_.top);
}

TControl::TWheelKind TControlBoard::GetWheelKind() const { return scroller_->GetVisible() ? wkScrolls : wkNone; }

void TControlBoard::ScrollByWheel(int direction, int lines, bool page) {
  scroller_->ScrollByWheel(direction, lines, page);
}

void TControlBoard::ShowPage(TPane pane) {
  TBoardPage& page = EnsurePage(pane, GetParent());
  if (&page != page_) {
    HidePage();
    // Picking a format belongs to the format palette, so the tool is put away when that pane is no
    // longer shown.
    if (GetMouseTool() == mtFormatPick && !ViewOptions.IsPaneShown(pnFormatPalette)) ExecuteCommand(cmNoTool);
    // There is one page for a pane, whichever board shows it. The other board has to let go of it
    // before it gets a new parent, or both would hold it.
    for (TControlBoard* other : boards) {
      if (other && other->page_ == &page) other->HidePage();
    }
    page_ = &page;
    page.SetParent(this);
  }
  page.FollowScale();
  RECT inside = card_;
  InflateRect(&inside, -LookPixels(CardPadding), -LookPixels(CardPadding));
  inside.top = card_.top + LookPixels(TitleHeight);
  inside.bottom = std::max(inside.top, inside.bottom);
  page.SetBoundsRect(inside);
  page.LayoutControls(page.GetWidth(), page.GetHeight());
  page.Show();
}

void TControlBoard::HidePage() {
  if (!page_) return;
  // Done while the page is still visible, so that the keyboard isn't left with a hidden control.
  if (page_->ContainsControl(App->LastFocusedControl)) FocusDocument();
  page_->Hide();
  // The member is null before Leave runs, so whatever that sets off finds a board without a page.
  std::exchange(page_, nullptr)->Leave();
}

// --- Looks

void TControlBoard::Paint() {
  const TLook& look = Look();
  Canvas.FillRectWithColor(look.Window, GetClientRect());
  Canvas.FillRectWithColor(look.Divider, {0, 0, GetWidth(), look.Line});
  // The line stands on the side of the documents: the left edge of a board on the right, the right
  // edge of one on the left.
  const int edge = arranged_.OnTheRight ? 0 : GetWidth() - look.Line;
  Canvas.FillRectWithColor(look.Divider, {edge, 0, edge + look.Line, GetHeight()});
  FillRoundRect(Canvas.GetHandle(), card_, LookPixels(CardRadius), look.Field, look.Divider);

  Canvas.Font = Font;
  Canvas.Font.SetStyle(fsBold);
  Canvas.Brush.SetStyle(bsClear);
  const auto write = [&](const RECT& rect, std::string_view text, COLORREF color) {
    Canvas.Font.SetColor(color);
    Canvas.TextOutW(rect.left, Canvas.TextTopInRect(rect),
                    Canvas.EllipsizeTextW(Utf8ToWide(text), rect.right - rect.left));
  };
  const int indent = LookPixels(CardPadding + 8);
  write({card_.left + indent, card_.top + look.Line, card_.right - indent, card_.top + LookPixels(TitleHeight)},
        GetCommandHint(int{cmPaneTab} + arranged_.Current), look.Text);
  Canvas.Font.SetHeight(Font.GetHeight() * 11 / 12);
  const RECT header{LookPixels(Margin + 4), contents_.top + look.Line, buttons_.back()->GetLeft(),
                    contents_.top + LookPixels(HeaderHeight)};
  const std::string title = GetCommandHint(cmControlBoard);
  write(header, Canvas.TextWidth(title) <= header.right - header.left ? title : "Pupitre", look.GrayText);
}

void TControlBoard::Dispatch(TWndMessage& message) {
  // Taken before the base class sees it, which would treat the key as an ordinary Tab.
  if (message.Msg == CM_CHILD_KEY && message.Key() == VK_TAB && IsKeyDown(VK_CONTROL)) {  // as in dialogs
    message.Result = 1;
    return GoToNextPane(arranged_.Current, IsKeyDown(VK_SHIFT));
  }
  TCustomControl::Dispatch(message);
  if (message.Msg == WM_SIZE && page_) Layout();
  // Not while the left button is down: scrolling then would move the control away from under the
  // pointer in the middle of a click.
  if (message.Msg == CM_FOCUS_CHANGED && message.LParam && !IsKeyDown(VK_LBUTTON))
    ScrollTo(*message.Object<TControl>());
}

// --- Both boards

TControlBoard* GetControlBoard(int index) {
  TControlBoard* board = boards[static_cast<size_t>(index)];
  return board && board->GetVisible() ? board : nullptr;
}

void UpdateControlBoards(TWinControl& mainForm, TDoc* doc) {
  const bool shown = ViewOptions.ControlBoardShown && doc && !doc->PrintPreview && !CustomizingToolbars &&
                     !HiddenByFullScreen(feControlBoard);
  const size_t count = !shown ? 0 : ViewOptions.BoardMode == bmBoth ? 2 : 1;
  // The surplus boards go first, so that their pages are free when a remaining board wants one.
  for (size_t i = count; i < boards.size(); i++) {
    if (boards[i] && boards[i]->GetVisible()) boards[i]->Withdraw();
  }
  for (size_t i = 0; i < count; i++) {
    if (!boards[i]) boards[i] = new TControlBoard(&mainForm, static_cast<int>(i));
    boards[i]->Refresh(*doc);
  }
}

bool BoardPagesWantSteps() {
  return std::ranges::any_of(ViewOptions.CurrentPanes, [](int pane) {
    const TBoardPage* page = ShownPage(TPane(pane));
    return page && page->WantsSteps;
  });
}

bool StepBoardPages(TDoc& doc) {
  for (const int pane : ViewOptions.CurrentPanes) {
    TBoardPage* page = ShownPage(TPane(pane));
    // The wish is cleared before the step, so a page can express it again while it works, and it
    // is renewed when Step says that more is left. The answer below therefore counts both.
    if (page && std::exchange(page->WantsSteps, false) && page->Step(doc)) page->WantsSteps = true;
  }
  return BoardPagesWantSteps();
}
