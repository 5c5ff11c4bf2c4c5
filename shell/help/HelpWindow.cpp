/*
 * Shows the help in a window: the contents on the left, the title and text of a page on the right.
 * ShowHelpTopic finds the page for a topic and, when the program has no text for it, turns to the
 * page on the web site instead. Choosing in the contents and clicking a link both end in ShowPage,
 * which brings title, text and contents into step. The window's place is stored in LastChoices as
 * it is moved or sized, and the constructor takes it from there.
 */
#include "shell/help/HelpWindow.h"

#include "commands/CommandTable.h"
#include "commands/keys/HotKeys.h"
#include "foundation/files/Files.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "shell/help/HelpPages.h"
#include "shell/updates/Site.h"
#include "ui/HelpCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/board/ControlBoard.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Sizes at 96 pixels per inch.
constexpr SIZE UsualSize{800, 560}, LeastSize{520, 320};
constexpr int ContentsWidth = 280, Gap = 8, PageMargin = 24, TitleHeight = 62, LongestLine = 720;

void ShowOnline(std::string_view page) {
  constexpr uint64_t pause = 3000;  // a key that is held opens one browser
  static uint64_t next = 0;
  // A browser opened at 10000 ms keeps calls before 13000 from opening another.
  if (Site.Address.empty() || GetTickCount64() < next) return;
  OpenHyperlink(Site.Page(u"aide/" + Utf8ToWide(page) + u".htm"));
  PlayEventSound(esHelp);
  next = GetTickCount64() + pause;
}

// The topic of what has the keys: of a window that stays open beside the text, such as that for finding, or the board.
int GetTopicInUse() {
  const auto* dialog = dynamic_cast<TFormEx*>(App->ActiveForm);
  if (dialog && dialog->HelpContext) return dialog->HelpContext;
  for (TControl* control = App->LastFocusedControl; control; control = control->GetParent()) {
    if (dynamic_cast<TControlBoard*>(control)) return htControlBoard;
  }
  return htContents;
}

void ShowHelp(const TCommandCall&) { ShowHelpTopic(GetHotKeyManager().IsRunningKey() ? GetTopicInUse() : htContents); }

}  // namespace

THelpWindow::THelpWindow() : TForm(App->MainForm) {
  SetVisible(false);
  SetBorderStyle(bsSizeable);
  SetAutoScroll(false);
  SetCaption("Aide de Veltrano");
  SetColor(SystemColor(COLOR_WINDOW));
  const std::vector<THelpPage>& pages = GetHelpPages();
  for (int i = 0; i < std::ssize(pages); i++) {
    // The keys of the nodes are page numbers. A chapter comes before its pages in the list, so its
    // node is already there to be found.
    TTreeNodeEx& parent = pages[i].Parent < 0 ? Contents->Root : *Contents->Root.FindByKey(pages[i].Parent);
    parent.Add(pages[i].Title, i).Collapsed = true;
  }
  Contents->OnChange = [this](TComponent*) { ShowPage(Contents->SelectedKey); };
  Page->OnLinkClick = [this](THyperBoxHLink link, POINT, bool twice) {
    if (!twice) ShowPage(link.Id);
  };
  Page->Framed = title_->Framed = false;
  Page->LineSpacing = LookPixels(5);
  title_->TopMargin = LookPixels(16);
  for (TWinControl* part : std::initializer_list<TWinControl*>{Contents, title_, Page}) part->SetParent(this);
  Page->Font.SetHeight(Font.GetHeight() * 8 / 7);
  title_->Font.SetHeight(Font.GetHeight() * 9 / 5);
  // Comes after the parts and fonts are set, as sizing the window calls PlaceParts, which measures
  // with them.
  RestorePlacement();
  SetActiveControl(Contents);
}

void THelpWindow::ShowPage(int page) {
  title_->SetCaption(GetHelpPages()[page].Title);
  // After the new title, whose number of lines decides where the page begins.
  PlaceParts();
  Page->SetCaption(GetHelpText(page));
  Page->SetTopLine(0);
  Contents->SelectedKey = page;
  // A link may lead into a chapter that is closed in the contents: it is opened first, then the
  // node can be scrolled to.
  Contents->Root.FindByKey(page)->ExpandChain();
  Contents->Rebuild();
  Contents->ScrollIntoView(page);
}

// The arrows go through the contents, the page keys through the page.
bool THelpWindow::PreviewChildKey(TControl*, TWndMessage& message) {
  if (message.Msg != WM_KEYDOWN) return false;
  // One line less than can be seen, so that a line of the old view stays: with 20 visible lines
  // the text moves by 19.
  const int key = message.Key(), lines = Page->GetVisibleLines() - 1;
  if (key == VK_ESCAPE) {
    Close();
  } else if (key == VK_PRIOR || key == VK_NEXT || key == VK_SPACE) {
    Page->SetTopLine(Page->GetTopLine() + (key == VK_PRIOR ? -lines : lines));
    Page->Invalidate();
  } else {
    return false;
  }
  return true;
}

void THelpWindow::PlaceParts() {
  const int gap = LookPixels(Gap), height = GetClientHeight();
  const int left = std::min(LookPixels(ContentsWidth), GetClientWidth() * 2 / 5), width = GetClientWidth() - left;
  // At 96 pixels per inch, lines stay within 720 pixels: a page 1000 wide gets margins of 140, a
  // narrow one the least margin, 24.
  Page->TextMargin = title_->TextMargin = std::max(LookPixels(PageMargin), (width - LookPixels(LongestLine)) / 2);
  Contents->SetBounds(gap, gap, left - gap, height - 2 * gap);
  // The title first gets the full height, so that its lines can be counted at this width; then it
  // is cut to TitleHeight plus a line height for each line after the first.
  title_->SetBounds(left, 0, width, height);
  const int more = static_cast<int>(title_->GetLines().size()) - 1;
  const int top = LookPixels(TitleHeight) + std::max(0, more) * title_->GetLineHeight();
  title_->SetBounds(left, 0, width, top);
  Page->SetBounds(left, top, width, height - top);
}

void THelpWindow::RestorePlacement() {
  const RECT area = GetDialogArea();
  RECT bounds = LastChoices.HelpWindow;
  // Empty bounds fail this test too, and the usual size is taken.
  const bool known = bounds.right - bounds.left >= LeastSize.cx && bounds.bottom - bounds.top >= LeastSize.cy;
  if (!known) {  // to the right, so that a dialog in the middle can still be seen
    const int width = std::min<int>(LookPixels(UsualSize.cx), area.right - area.left);
    const int height = std::min<int>(LookPixels(UsualSize.cy), area.bottom - area.top);
    const int top = (area.top + area.bottom - height) / 2;
    bounds = {area.right - width, top, area.right, top + height};
  }
  MoveInto(bounds, area);
  IntersectRect(&bounds, &bounds, &area);  // the screen may have become smaller
  SetBoundsRect(bounds);
  if (known && LastChoices.HelpWindowMaximized) SetWindowState(wsMaximized);
}

void THelpWindow::SavePlacement() {
  // A hidden or minimized window stores nothing, so the sizing in the constructor doesn't
  // overwrite what was kept.
  if (!GetVisible() || GetWindowState() == wsMinimized) return;
  WINDOWPLACEMENT placement;
  GetWindowPlacement(GetHandle(), &placement);
  LastChoices.HelpWindow = placement.rcNormalPosition;
  LastChoices.HelpWindowMaximized = GetWindowState() == wsMaximized;
}

void THelpWindow::Dispatch(TWndMessage& message) {
  TForm::Dispatch(message);
  if (IsDestroying()) return;
  switch (message.Msg) {
    case WM_ENABLE:  // a modal dialog disables all other windows
      // The window enables itself again, so that the help can be read while the dialog is open.
      if (!message.WParam) EnableWindow(GetHandle(), true);
      return;
    case WM_GETMINMAXINFO:
      message.Object<MINMAXINFO>()->ptMinTrackSize = {LookPixels(LeastSize.cx), LookPixels(LeastSize.cy)};
      return;
    case WM_SIZE:
      PlaceParts();
      [[fallthrough]];
    case WM_MOVE:
      return SavePlacement();
  }
}

void ShowHelpTopic(int topic) {
  const int page = FindHelpPage(topic);
  if (page < 0) return;
  if (GetHelpText(page).empty()) return ShowOnline(GetHelpPages()[page].Name);
  THelpWindow& window = THelpWindow::Get();
  if (window.GetWindowState() == wsMinimized) ShowWindow(window.GetHandle(), SW_RESTORE);
  window.Show();
  window.ShowPage(page);
  PlayEventSound(esHelp);
}

void AddHelpCommands() {
  // The commands cmHelpKeys and cmSupport pass their own id as the topic, so a page must have that
  // id among its topics, or nothing opens.
  static const TCommand commands[] = {
      {{cmHelpContents}, Always, ShowHelp},
      {{cmHelpKeys, cmSupport}, Always, [](const TCommandCall& call) { ShowHelpTopic(call.Id); }},
  };
  AddCommands(commands);
}
