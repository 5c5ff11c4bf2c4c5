// Scrolling by bars and wheel, and the hint that names page and headings while the thumb is dragged.
#include "document/model/StateFlags.h"
#include "foundation/text/Encoding.h"
#include "ui/EditCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/Screen.h"

namespace {

// Ties the two scroll bars and the mouse wheel to the document's scroll position. CreateScrollBars
// routes each bar's OnScroll to BarScrolled, which moves the document; Wheel and WheelSideways
// don't scroll it themselves but set the position of a bar. While the vertical thumb is held,
// ShowPageHint asks GetPageHintText what lies at the middle of the view and shows that in a window
// that lives until HidePageHint.
constexpr int LineStep = 16;  // of the scroll bars, pixels

// Whatever is neither the first nor the second button counts as the third, so Dispatch checks the
// part before it asks.
int CommandOf(TScrollBarPart button) {
  return button == sbButton1 ? cmPreviousObject : button == sbButton2 ? cmChooseObject : cmNextObject;
}

// Its buttons are commands and have their hints; the right button offers to hide it.
class TDocScrollBar : public TScrollBarEx {
 public:
  TDocScrollBar(TDocForm& form, bool vertical) : TScrollBarEx(&form, vertical), form_(form) {
    SetVisible(false);
    SetParent(&form);
    SmallChange = ScaleFrom96Dpi(LineStep);
    OnButton = [](TScrollBarPart button) { DocFormHost().RunCommand(CommandOf(button)); };
  }

 protected:
  // The right button's release ends here and doesn't reach the base class; other messages except
  // the hint request go on to it.
  void Dispatch(TWndMessage& message) override {
    if (message.Msg == WM_RBUTTONUP) {
      return DocFormHost().ShowContextMenu(form_, {Vertical ? "VSCRLBAR" : "HSCRLBAR"}, ClientToScreen(message.Point()),
                                           nullptr);
    }
    if (message.Msg != CM_HINT_SHOW) return TScrollBarEx::Dispatch(message);
    THintInfo& info = *message.Object<THintInfo>();
    const TScrollBarPart part = PartAt(info.MouseAt);
    const bool button = part >= sbButton1 && part <= sbButton3;
    info.HintText = button ? DocFormHost().GetCommandHint(CommandOf(part)) : std::string();
    info.PlaceBeside = info.BesideAtCursor = true;
    info.Identity = part;
    info.AskAgainAfter = 200;
    // Off the three buttons the text is empty and the result is 1.
    message.Result = !button;
  }

 private:
  TDocForm& form_;
};

}  // namespace

void TDocForm::CreateScrollBars() {
  vertBar_ = new TDocScrollBar(*this, true);
  horzBar_ = new TDocScrollBar(*this, false);
  // The pointer is captured by value, so each handler keeps its own bar after the loop.
  for (TScrollBarEx* bar : {vertBar_, horzBar_}) bar->OnScroll = [this, bar](TComponent*) { BarScrolled(*bar); };
  vertBar_->OnThumb = [this](TComponent*) { ShowPageHint(); };
  vertBar_->OnEndScroll = [this](TComponent*) { HidePageHint(); };
}

// The timer goes in any case, but the pending flag stays set while the form isn't ready or a mouse
// action runs, so a later call can still do it.
void TDocForm::CentreSpot() {
  RemoveTimer(tmSpot);
  spotWaits_ = false;
  if (!IsReady() || !Doc.StateFlags[sfSpotScrollPending] || work_ != mwNone) return;
  Doc.StateFlags.reset(sfSpotScrollPending);
  Doc.InvalidateSpot();
  Doc.Repaint();
}

void TDocForm::BarScrolled(TScrollBarEx& bar) {
  if (!IsReady()) return;
  Doc.StateFlags.reset(sfRevealCaretAtIdle);
  const int position = bar.GetPosition();
  if (!bar.Vertical) {
    Doc.ScrollTo(position, Doc.ScrollY);
  } else {
    // Near the end of what is laid out so far, about a quarter more pages are made: 40 pages go on
    // to 51. The added 1 gives progress below four pages, where the quarter rounds to nothing.
    if (!Doc.StateFlags[sfPaginated] && position > bar.GetMax() / 10 * 9) {
      Doc.Paginate(Doc.PageCount(), Doc.PageCount() * 5 / 4 + 1);
    }
    Doc.ScrollToY(position);
  }
  DocFormHost().HideTypingPopups();
  DocFormHost().UserActive();
}

// ---- The wheel

void TDocForm::Wheel(TShiftState shift, int distance, int lines, int direction) {
  if (!IsReady() || DocFormHost().IsBlocked()) return;
  DocFormHost().UserActive();
  CountCtrlTap(false);
  if (work_ == mwNone && Split.IsInInactivePane(GetMousePosInControl(*this))) Split.SwitchPane(false);
  if (shift == ssCtrl) {
    // Fractions of a notch add up, 40 + 40 + 40 to one zoom step of 120; turning the wheel the
    // other way drops what was left.
    zoomRest_ = (zoomRest_ * direction < 0 ? 0 : zoomRest_) + direction * distance;
    if (std::abs(zoomRest_) < WHEEL_DELTA) return;
    zoomRest_ = 0;
    DocFormHost().RunCommand(direction > 0 ? cmZoomOut : cmZoomIn);
    return;
  }
  if (shift & ~ssShift) return;
  // Touchpads send small fractions of a notch; they add up to the same way.
  const int line = vertBar_->SmallChange, page = vertBar_->GetPageSize() * 9 / 10;
  // Shift, a negative line count (the system's setting for whole pages) or lines that would fill
  // the page scroll by nine tenths of it, so some text stays in sight.
  const int notch = shift & ssShift || lines < 0 || lines * line >= page ? page : lines * line;
  // With 3 lines of 16 pixels a notch is 48: a distance of 30 gives 1440, which is 12 pixels. A
  // distance of 1 gives 48, no pixel yet, and waits in the rest.
  wheelRest_ += direction * distance * notch;
  const int way = wheelRest_ / WHEEL_DELTA;
  wheelRest_ -= way * WHEEL_DELTA;
  Doc.StateFlags.reset(sfSpotScrollPending);
  vertBar_->SetPosition(vertBar_->GetPosition() + way);
  RefreshPointer();  // other text lies under the mouse
}

void TDocForm::WheelSideways(int distance) {
  constexpr int Lines = 3;
  if (IsReady())
    horzBar_->SetPosition(horzBar_->GetPosition() - distance * Lines * horzBar_->SmallChange / WHEEL_DELTA);
}

// ---- The hint beside the thumb

void TDocForm::ShowPageHint() {
  if (!IsReady() || Doc.PageCount() <= 1 || !vertBar_->IsThumbHeld()) return;
  const RECT screen = GetScreenRect();
  const int width = screen.right - screen.left;
  // One window serves a whole drag of the thumb; its width starts at 0 with it.
  if (!pageHint_) {
    pageHint_ = std::make_unique<THintWindow>();
    pageHint_->SetColor(SystemColor(COLOR_INFOBK));
    pageHint_->Canvas.Font.SetStyle(fsBold);
    pageHintWidth_ = 0;
  }
  const std::string text = GetPageHintText(vertBar_->GetPosition() + (ViewRect.bottom - ViewRect.top) / 2);
  if (text.empty()) return HidePageHint();
  // Thumb moves that stay with the same page and headings leave the window alone.
  if (text == pageHint_->Hint) return;
  RECT rect = pageHint_->CalcHintRect(width / 2, text);
  pageHintWidth_ = std::max<int>(pageHintWidth_, rect.right);  // it only grows: else it would flicker
  const POINT corner = ClientToScreen({ViewRect.right, ViewRect.top});
  rect = {corner.x - pageHintWidth_, corner.y, corner.x, corner.y + rect.bottom};
  pageHint_->ActivateHint(rect, text);
}

void TDocForm::HidePageHint() { pageHint_ = nullptr; }

// The page's number, and the headings that lead to what it shows, each below its parent.
std::string TDocForm::GetPageHintText(int32_t middle) {
  int number = 0;
  while (number + 1 < Doc.PageCount() && Doc.GetPageRect(number + 1).top <= middle) number++;
  // Back to the first page of the row: with 3 pages in a row, index 7 becomes 6. Pages without
  // main text are then passed over backwards, down to the first page at most.
  number -= number % Doc.GetPagesPerRow();
  while (number > 0 && !Doc.Pages[static_cast<size_t>(number)]->FirstLine(StorySet(stMainText))) number--;
  TPage& page = *Doc.Pages[static_cast<size_t>(number)];

  constexpr int Levels = 9;
  const auto level = [&](int par) { return static_cast<int>(Doc.Pars[par]->Format[ppOutlineLevel]); };
  const auto isHeading = [&](int par) { return level(par) >= 0 && level(par) < Levels; };
  TList<TLine*> lines;
  page.CollectLines(StorySet(stMainText), lines);
  int heading = -1;
  // In page view the first heading on the page is taken; in draft view the last one that begins at
  // or above the middle.
  for (const TLine* line : lines) {
    const int par = line->Par->GetIndex();
    const bool above = !Doc.IsDraft() || Doc.GetLineOrigin(*line).y <= middle;
    if (!isHeading(par) || !above) continue;
    heading = par;
    if (!Doc.IsDraft()) break;
  }
  // Without such a heading, the nearest one before the page's first line counts; -1 means there is
  // none.
  if (heading < 0 && !lines.IsEmpty()) {
    for (heading = lines[0]->Par->GetIndex(); heading >= 0 && !isHeading(heading);) heading--;
  }

  std::vector<int> shown;
  if (heading >= 0) {
    shown.push_back(heading);
    // Walks back to the parents, each of a smaller level than the one before: from level 2, past
    // another 2, to the nearest 1 and then 0.
    for (int par = heading - 1, below = level(heading); par >= 0 && below > 0; par--) {
      if (!isHeading(par) || level(par) >= below) continue;
      below = level(par);
      shown.insert(shown.begin(), par);
    }
    // Then down again, as long as each next heading on the page is deeper: of levels 1, 2, 2 the
    // second 2 ends it.
    for (const TLine* line : lines) {
      const int par = line->Par->GetIndex();
      if (par <= shown.back() || !isHeading(par)) continue;
      if (level(par) <= level(shown.back())) break;
      shown.push_back(par);
    }
  }

  const RECT screen = GetScreenRect();
  std::string text = Doc.IsDraft() ? std::string() : "Page " + std::to_string(number + 1);
  for (size_t i = 0; i < shown.size(); i++) {
    // An empty line parts the page number from the headings; in draft view there is no number, so
    // the text begins with the first heading.
    if (!text.empty()) text += i == 0 ? "\n\n" : "\n";
    const std::u16string title = Doc.GetParTextWithLabel(shown[i]);
    text += std::string(7 * i, ' ') + WideToUtf8(Canvas.EllipsizeTextW(title, (screen.right - screen.left) * 2 / 5));
  }
  return text;
}
