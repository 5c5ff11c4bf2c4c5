// What the mouse does on the status bar (StatusBar.h).
#include "commands/Commands.h"
#include "commands/toolbars/ToolbarMenus.h"
#include "editing/fields/Bookmarks.h"
#include "foundation/files/Files.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/statusbar/StatusBar.h"
#include "shell/statusbar/StatusTexts.h"
#include "shell/window/MainForm.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/finding/GoToForm.h"
#include "ui/dialogs/windows/WindowDialogs.h"
#include "ui/framework/App.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

constexpr int FirstRepeat = 350, NextRepeat = 50;  // milliseconds

void SetZoom(int zoom) {
  const TDoc* doc = ActiveDocument();
  // The same number under another zoom mode still runs the command. Otherwise nothing happens,
  // which spares a drag from repeating the command at every mouse move.
  if (!doc || (doc->Zoom == zoom && doc->ZoomMode == zmPercent)) return;
  ExecuteParamCommand(cmSetZoom, {.Value = zoom});
  MainForm().UpdateUI();
}

std::unique_ptr<TPopupMenu> MakeBookmarkMenu(const TDoc& doc) {
  auto menu = std::make_unique<TPopupMenu>();
  for (const TField* bookmark : doc.Bookmarks) {
    // The entry holds the bookmark's code and not the field, and looks up the document when it is
    // clicked, because the menu outlives this call and the document may have changed by then.
    AddMenuEntry(*menu->GetItems(), EscapeCaption(WideToUtf8(bookmark->Code)), [name = bookmark->Code] {
      if (TDoc* active = ActiveDocument()) GoToBookmark(*active, name, false);
    });
  }
  return menu;
}

}  // namespace

void TStatusBar::StepZoom() {
  constexpr int step = TZoomSlider::Step;
  const int zoom = GetSlider().Zoom;
  // Goes to the next multiple of the step, not by a full step. If the step were 10, 104 would go
  // to 110 or 100, and 100 to 110 or 90; the 1 taken off keeps an exact multiple from staying
  // where it is.
  const int next = sliderPressed_ == TZoomSlider::In ? (zoom / step + 1) * step : (zoom - 1) / step * step;
  SetZoom(std::clamp(next, TZoomSlider::Least, TZoomSlider::Most));
}

void TStatusBar::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  TCustomControl::MouseDown(button, shift, x, y);
  if (button != mbLeft) return;
  // While a message shows, this is pnNone, so the first click only removes the message and presses
  // no panel.
  pressed_ = PanelAt({x, y});
  if (pressed_ == pnNone) SetMessage({});  // it has been read
  Invalidate();
  if (pressed_ != pnZoomSlider) return;
  sliderPressed_ = GetSlider().PartAt(x);
  if (sliderPressed_ == TZoomSlider::Track) {
    // A press on the track brings the thumb there and counts as holding it, so MouseMove goes on
    // with the drag.
    sliderPressed_ = TZoomSlider::Thumb;
    SetZoom(GetSlider().ZoomAt(x));
  } else if (sliderPressed_ != TZoomSlider::Thumb) {
    ::SetTimer(ExistingHandle(), tmRepeat, FirstRepeat, nullptr);
    // The first step comes at once. The timer adds the next after FirstRepeat, and Dispatch then
    // goes over to the shorter NextRepeat.
    StepZoom();
  } else if (shift & ssDouble) {
    // The press must be over before the command runs, or the thumb would still count as held and
    // follow the mouse.
    EndPress();
    ReleaseCapture();
    ExecuteCommand(cmZoomOptions);
  }
}

void TStatusBar::MouseMove(TShiftState shift, int x, int y) {
  TCustomControl::MouseMove(shift, x, y);
  // Asked before PanelAt, so a drag goes on when the pointer leaves the slider's panel.
  if (sliderPressed_ == TZoomSlider::Thumb) return SetZoom(GetSlider().ZoomAt(x));
  const TStatusPanel panel = PanelAt({x, y});
  const TZoomSlider::TPart part = panel == pnZoomSlider ? GetSlider().PartAt(x) : TZoomSlider::None;
  // Moves within the same panel and slider part change nothing that is painted, and leave the hint
  // alone.
  if (panel == hot_ && part == sliderHot_) return;
  App->CancelHint();
  hot_ = panel;
  sliderHot_ = part;
  Invalidate();
}

// The one way out of a press, for a release, a cancelled mode and a double click on the thumb; it
// also stops the repeated steps.
void TStatusBar::EndPress() {
  pressed_ = pnNone;
  sliderPressed_ = TZoomSlider::None;
  ::KillTimer(ExistingHandle(), tmRepeat);
  Invalidate();
}

void TStatusBar::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  TCustomControl::MouseUp(button, shift, x, y);
  // Kept here because EndPress clears pressed_.
  const TStatusPanel pressed = pressed_, panel = PanelAt({x, y});
  EndPress();
  if (button == mbRight) return OpenContextMenu(panel, ClientToScreen({x, y}));
  // A click counts only when it is pressed and released on the same panel, so one can still drag
  // away from it. Past this line panel is not pnNone, and so there is an active document.
  if (button != mbLeft || pressed == pnNone || pressed != panel) return;
  const RECT rect = GetPanelRect(panel);
  ClickPanel(*ActiveDocument(), panel, shift, x < (rect.left + rect.right) / 2);
}

void TStatusBar::ClickPanel(TDoc& doc, TStatusPanel panel, TShiftState shift, bool leftHalf) {
  switch (panel) {
    case pnPage: {
      // The left half leads to pages and the right half to sections. A document with one section
      // offers pages on both halves, and a draft offers sections on both.
      const bool page = !doc.IsDraft() && (leftHalf || doc.Sections.size() == 1);
      ExecuteParamCommand(cmGoToKind, {.Value = page ? gkPage : gkSection});
      return;
    }
    case pnLine:
      ExecuteParamCommand(cmGoToKind, {.Value = gkLine});
      return;
    case pnModified:
      ExecuteCommand(cmSave);
      return;
    case pnTyping:
      ExecuteCommand(cmOvertype);
      return;
    case pnLanguage:
      ExecuteCommand(cmLanguage);
      return;
    case pnSpelling: {
      const RECT rect = GetPanelRect(panel);
      if (GeneralOptions.SCFlags & scCheckWhileTyping) {
        ExecuteCommand(cmNextMisspelling);
        return;
      }
      return OpenContextMenu(panel, ClientToScreen({rect.left, rect.top}));
    }
    case pnChars:
    case pnCharsWithSpaces:
    case pnWords:
    case pnFileSize:
      if ((panel == pnFileSize || !doc.HasSelection()) && ExecuteCommand(cmSelectedStatistics)) return;
      ExecuteCommand(cmStatistics);
      return;
    case pnWritingTarget:
      // A click on a reached target first removes it and brings the bar up to date, before the
      // dialog asks for a new one.
      if (counter_.HasReachedTarget(doc)) doc.WritingTarget = {};
      UpdatePanels();
      return EditWritingTarget(doc);
    case pnDraftPartial:
    case pnDraft:
    case pnPages:
      for (TDoc* each : DocDispatcher().Docs) {
        const TCommandTarget target(each);
        // With Shift the view changes in all open documents, otherwise only in the clicked one.
        if (each == &doc || shift & ssShift) ExecuteCommand(GetViewCommand(panel));
      }
      return;
    case pnZoom:
      ExecuteCommand(cmZoomOptions);
      return;
    case pnColorMode: {
      const RECT rect = GetPanelRect(panel);
      const POINT corner = ClientToScreen({rect.left, rect.top});
      RECT free = rect;
      // Moves the rectangle from client to screen coordinates: with the panel at 900, 2 and its
      // corner on the screen at 1000, 702, the shift is 100, 700.
      OffsetRect(&free, corner.x - rect.left, corner.y - rect.top);
      return ShowCommandPopup(corner.x, corner.y, {&MainForm().EnsurePopupMenu("COLORMODE")}, &free);
    }
    default:
      return;
  }
}

void TStatusBar::OpenContextMenu(TStatusPanel panel, POINT screen) {
  // May be null after a right click on an empty bar. The panel is then pnNone, and the branches
  // that read the document are not entered.
  TDoc* doc = ActiveDocument();
  const bool writing = panel == pnWritingTime || panel == pnWritingSpeed;
  if ((panel == pnPage || panel == pnLine) && OffersBookmarks(*doc)) {
    madeMenu_ = MakeBookmarkMenu(*doc);
  } else if (panel == pnLanguage) {
    madeMenu_ = BuildDropDown(cmLanguage, {});
  } else if (panel == pnSpelling && !doc->PrintPreview) {
    return MainForm().EnsurePopupMenu("STATBAR_SPLCHCK").Popup(screen.x, screen.y);
  } else {
    return MainForm().EnsurePopupMenu(writing ? "STATBAR_WRITINGDATA" : "STATBAR").Popup(screen.x, screen.y);
  }
  madeMenu_->Popup(screen.x, screen.y);
}

std::string TStatusBar::GetPanelHint(TStatusPanel panel) const {
  TDoc* doc = ActiveDocument();
  // An empty hint makes OnHintRequest refuse, so nothing pops up.
  if (!doc || panel == pnNone) return {};
  if (panel != pnZoomSlider) return GetStatusHint(*doc, panel, counter_);
  return sliderHot_ == TZoomSlider::Out     ? "Zoom arrière"
         : sliderHot_ == TZoomSlider::In    ? "Zoom avant"
         : sliderHot_ == TZoomSlider::Thumb ? "Zoom " + std::to_string(doc->Zoom) + "%"
                                            : "Zoom";
}

void TStatusBar::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_SIZE:
      TCustomControl::Dispatch(message);
      // Only the places depend on the bar's size; texts and widths stay and need no measuring.
      PlacePanels();
      return Invalidate();
    case WM_MOUSEMOVE:
      // Goes first, because it leads to MouseMove, which must have set hot_ before a hint is asked
      // for.
      TCustomControl::Dispatch(message);
      return App->HintMouseMessage(this, message);  // on another panel the wait for a hint begins anew
    case WM_TIMER:
      // Any timer but tmBlink is taken for the repeating slider button.
      if (message.WParam == tmBlink) {
        blinkLit_ = !blinkLit_;
        return Invalidate();
      }
      ::SetTimer(ExistingHandle(), tmRepeat, NextRepeat, nullptr);
      // Setting a timer again under the same number replaces its interval, so from the second step
      // on the pace is NextRepeat.
      return StepZoom();
    case WM_CANCELMODE:
      // A cancelled mode brings no release of the button, so the press ends here; then the hover
      // state goes as when the mouse leaves.
      EndPress();
      [[fallthrough]];
    case CM_MOUSE_LEAVE:
      hot_ = pnNone;
      sliderHot_ = TZoomSlider::None;
      Invalidate();
      break;
  }
  TCustomControl::Dispatch(message);
}
