/*
 * Hangs a handler on a control that decides, each time a hint is asked for, whether it gets the
 * short name, the long explanation or nothing. Command, bar and style are read anew at that
 * moment, so a changed layout needs no new handler. The style that begins with the name asks to be
 * called again and gives the explanation on the later call. The explanation has its own window,
 * which measures the text and finds its place from the hint's target; the topic query looks at
 * that same window and target.
 */
#include "commands/toolbars/CommandBarHints.h"

#include "commands/menus/CommandMenus.h"
#include "commands/toolbars/CommandBarOverflow.h"
#include "commands/toolbars/ToolbarManager.h"
#include "formats/Document.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "ui/EditCommandIds.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/viewers/RichViewer.h"

namespace {

constexpr int SideLeft = 1;
// The first two are compared with the bar's hover time, not with the time since the last hint:
// after 2000 of it, the explanation that follows a name is 1000 away.
constexpr int DetailedDelay = 500, DetailedAfterConciseDelay = 3000, DetailedDuration = 60'000;  // milliseconds
constexpr int StartWidth = 340, MinWidth = 100, WidthStep = 8, Distance = 4;  // at 96 pixels per inch

const TToolbarSettings& Settings() { return GetToolbarManager().CurrentSettings(); }

// The bar in the band, also for a control of its overflow.
TCommandBar& GetBarOf(TControl& control) {
  // The cast is unchecked, so a control given to this function must have a TCommandBar as its
  // parent.
  auto& bar = static_cast<TCommandBar&>(*control.GetParent());
  return bar.OwnerBar ? *bar.OwnerBar : bar;
}

// Where an explanation covers neither the bar nor its overflow, which may be about to open.
POINT PlaceBeside(TCommandBar& bar, SIZE size) {
  const RECT band = GetBoundsOnScreen(*bar.GetParent()), area = GetWorkArea();
  const int distance = LookPixels(Distance), side = ViewOptions.ToolbarSide();
  POINT mouse;
  GetCursorPos(&mouse);
  // Here the lower edges of explanation and band are level, and the left side serves when the
  // right has no room.
  if (bar.GetIndex() == tbBoard) {
    const bool fits = band.right + distance + size.cx <= area.right;
    return {fits ? band.right + distance : band.left - distance - size.cx, band.bottom - size.cy};
  }
  TExtCommandBarForm* overflow = bar.GetOpenOverflow();
  const RECT panel = overflow ? GetBoundsOnScreen(*overflow) : RECT{};
  if (side) {
    // Away from the screen edge where the band lies. An open overflow takes that room, so the
    // explanation goes below the panel, or above it when its bottom would leave the work area.
    const int x = side == SideLeft ? band.right + distance : band.left - distance - size.cx;
    if (!overflow) return {x, mouse.y};
    return {
        x, panel.bottom + distance + size.cy <= area.bottom ? panel.bottom + distance : panel.top - distance - size.cy};
  }
  if (!overflow) return {mouse.x, band.bottom + distance};
  // The right of the panel comes first, then the left. With panel.right 900, distance 4 and a
  // width of 340, the hint would end at 1244; in a work area that ends at 1200 it goes left. If
  // that fails too, it goes below the panel.
  const int right = panel.right + distance, left = panel.left - distance - size.cx;
  const bool fits = right + size.cx <= area.right, classic = ViewOptions.ClassicToolbars && bar.GetIndex() == tbClassic;
  if (classic || (!fits && left < area.left)) return {mouse.x, panel.bottom + distance};
  return {fits ? right : left, band.bottom + distance};
}

class TCommandBarExtHintWindow : public THintWindow {
 public:
  explicit TCommandBarExtHintWindow(TComponent* owner) : THintWindow(owner), viewer_(CreateControl<TRichViewer>(this)) {
    StyleFlags |= csAcceptsControls;
  }

  // The hint is as narrow as it gets without another line.
  RECT CalcHintRect(int, const std::string& text) override {
    const int line = Look().Line, step = LookPixels(WidthStep);
    int width = LookPixels(StartWidth);
    viewer_->SetBounds(line, line, width, 0);
    viewer_->SetText(Utf8ToWide(text));
    // The line count is taken once, at the full width, and each narrower try is compared with it.
    // At 96 pixels per inch the width can go from 340 in 30 steps of 8 down to exactly 100.
    for (const int lines = viewer_->GetLineCount(); width - step >= LookPixels(MinWidth); width -= step) {
      viewer_->SetWidth(width - step);
      if (viewer_->GetLineCount() != lines) break;
    }
    // The try that broke the loop left the viewer one step too narrow; the height must be measured
    // at the last width that held.
    viewer_->SetWidth(width);
    viewer_->SetHeight(viewer_->GetTextHeight());
    const SIZE size{width + 2 * line, viewer_->GetHeight() + 2 * line};
    const POINT corner = PlaceBeside(GetBarOf(*App->HintTarget), size);
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
  }

  void ActivateHint(RECT rect, const std::string&) override {
    // The base class gets no text because the viewer already holds it, set when the rectangle was
    // calculated.
    THintWindow::ActivateHint(rect, {});
    ShowWindow(viewer_->GetHandle(), SW_SHOWNA);
  }

 private:
  TRichViewer* viewer_;
};

// "Annuler la saisie (Ctrl+Z)"
std::string GetConciseHint(int command, bool withKey) {
  std::string hint = GetCommandHint(command);
  if ((command == cmUndo || command == cmRedo) && IsCommandEnabled(command))
    hint += " " + GetUndoName(GetCommandTargetDoc(), command == cmRedo);
  // The caller wants the key only in the purely concise style; a name that precedes an explanation
  // comes without it.
  const std::string key = withKey ? GetHotKeyText(command) : "";
  return key.empty() ? hint : hint + " (" + key + ")";
}

}  // namespace

void GiveCommandHint(TControl& control, bool conciseOnly) {
  // A placeholder; the handler puts the real text into info.
  control.Hint = " ";
  control.OnHintRequest = [&control, conciseOnly](THintInfo& info, LRESULT& refused) {
    const int command = static_cast<int>(control.Tag);
    TCommandBar& bar = GetBarOf(control);
    const THintStyle style = bar.GetIndex() == tbHelp ? hsConcise : Settings().HintStyle;
    // conciseOnly gives way entirely where the layout wants nothing but explanations.
    refused = bar.HasOpenMenu() || (conciseOnly && style == hsDetailed);
    if (refused) return;
    if (style != hsConcise && !conciseOnly) {
      // With a hover time of 200 the detailed style waits 300 more and shows nothing until then.
      // At 800 the other style shows the name now and asks again after 2200.
      const int wait = (style == hsDetailed ? DetailedDelay : DetailedAfterConciseDelay) - bar.GetHoverTime();
      if (wait <= 0) {
        info.HintText = GetCommandExtHint(command);
        info.HintClass = NewHintWindow<TCommandBarExtHintWindow>;
        info.KeepRect = true;
        info.HideAfter = DetailedDuration;
        return;
      }
      info.AskAgainAfter = wait;
      refused = style == hsDetailed;
    }
    info.HintText = GetConciseHint(command, style == hsConcise);
    info.PlaceBeside = true;
  };
}

int GetShownHintTopic() {
  // A concise hint has a window of another class, so the cast gives null and the topic is 0.
  auto* window = dynamic_cast<TCommandBarExtHintWindow*>(App->HintWindow.get());
  const bool shown = window && App->HintTarget && window->HandleAllocated() && IsWindowVisible(window->GetHandle());
  return shown ? GetCommandHelpTopic(static_cast<int>(App->HintTarget->Tag)) : 0;
}
