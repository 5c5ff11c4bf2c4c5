/*
 * Draws a strip of panels about the active document and turns clicks on them into commands, view
 * changes and zoom steps. UpdatePanels fetches the texts and settles the widths, PlacePanels turns
 * the widths into rects_, and both painting and hit testing read rects_, so a panel with an empty
 * rectangle is neither seen nor clicked. A message or a running progress takes the place of the
 * panels in Paint and in PanelAt alike. The mouse handlers keep the hot and pressed panel, with a
 * second pair for the parts of the zoom slider. Two timers share the window: one repeats zoom
 * steps, the other delays counting.
 */
#include "shell/StatusBar.h"

#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "shell/DocDispatcher.h"
#include "shell/StatusTexts.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int Blocks = 20;  // of the progress bar
constexpr int MinZoom = 10, MaxZoom = 500, ZoomStep = 10;
constexpr int RepeatTimer = 1, CountTimer = 2;
constexpr int CountDelay = 300;
constexpr int FirstRepeat = 350, NextRepeat = 50;  // milliseconds
constexpr int FirstRightPanel = pnDraftPartial;    // from there on panels stand at the right end

enum TCommand : int { cmSave = 180, cmStatistics = 600, cmZoomOptions = 6200, cmLanguage = 12440, cmGoTo = 203600 };

// The panels that need the text counted. CountLater does nothing while none of these bits is set
// in the settings.
constexpr uint32_t Counts = 1u << pnChars | 1u << pnCharsWithSpaces | 1u << pnWords;
// IsShown masks these out, so a setting that has their bits still shows no such panel.
constexpr uint32_t NotBuilt = 1u << pnSpelling | 1u << pnWritingTime | 1u << pnWritingSpeed | 1u << pnWritingTarget;
// Relies on the three view panels standing next to each other in TStatusPanel; PaintPanel also
// indexes its icon names by that order.
constexpr bool IsViewPanel(int panel) { return panel >= pnDraftPartial && panel <= pnPages; }
// Whatever is not one of the two named panels gives vmDraftPartial, so ask IsViewPanel first.
constexpr TViewMode ViewModeOf(int panel) {
  return panel == pnPages ? vmPageLayout : panel == pnDraft ? vmDraftNoLayout : vmDraftPartial;
}

UINT FaceState(bool hot, bool pressed) { return pressed ? lsPressed : hot ? lsHot : lsNormal; }

// Of panels that show no text, in dialog units.
int GetFixedWidth(int panel) { return ScaleDialogUnit(panel == pnZoomSlider ? 130 : panel == pnZoom ? 36 : 24); }

}  // namespace

const TClassInfo& TStatusBar::Published() {
  static const TClassInfo info = Describe<This>("TStatusBar", TCustomControl::Published(), {});
  return info;
}

TStatusBar::TStatusBar(TComponent* owner) : TCustomControl(owner) {
  StyleFlags = csCaptureMouse | csOpaque;
  NoEraseBackground = true;
  SetSize(0, GetInterfaceFontUnit() + LookPixels(12));
  // Asked when a hint is due: the text depends on the panel under the mouse at that moment, and an
  // empty text refuses the hint.
  OnHintRequest = [this](THintInfo& info, LRESULT& refused) {
    info.HintText = GetPanelHint(hot_);
    info.Identity = hot_ + 1;
    info.PlaceAbove = true;
    refused = info.HintText.empty();
  };
  Hint = " ";  // there is one for each panel
}

// --- What stands where

bool TStatusBar::IsShown(int panel) const { return ViewOptions.SBarPanels3 & ~NotBuilt & 1u << panel; }

// Must run after a change of document, zoom or settings, as the rectangles follow from the widths
// found here. Counting comes before the loop because the texts are made from counts_.
void TStatusBar::UpdatePanels() {
  SetVisible(NormalControls.StatusBar && !HiddenByFullScreen(feStatusBar));
  if (!GetVisible()) return;
  TDoc* doc = ActiveDocument();
  const auto before = panels_;
  CountLater(doc);
  const int margin = 2 * LookPixels(8);
  // TextWidth measures with the canvas font, so it has to be the one that Paint uses.
  Canvas.Font.SetData(GetInterfaceFont());
  for (int i = 0; i < StatusPanelCount; i++) {
    TPanel& panel = panels_[static_cast<size_t>(i)];
    const bool wasEmpty = panel.Text.empty();
    std::string text = doc && IsShown(i) ? GetStatusText(*doc, i, counts_) : "";
    // Panels without text, such as the slider, have to get past this test each time, or they would
    // never receive their fixed width. A hidden left panel gets an empty text here and so the
    // width 0.
    if (text == panel.Text && panel.Width && !wasEmpty) continue;
    panel.Text = std::move(text);
    const int width = panel.Text.empty() ? 0 : Canvas.TextWidth(panel.Text) + margin;
    // A panel that has grown stays, so that the others do not jump while one types.
    panel.Width = i >= FirstRightPanel ? GetFixedWidth(i) : panel.Text.empty() ? 0 : std::max(panel.Width, width);
  }
  Canvas.DropContext();
  PlacePanels();
  // With a document the bar is repainted even if no text changed: the slider, the chosen view and
  // the colour mode are read while painting and leave no trace in panels_. The comparison matters
  // when there is no document.
  if (panels_ != before || doc) Invalidate();
}

// A document that was not the last one counted is counted at once. For the same one the timer is
// started again at each call, so keys that come every 100 ms keep putting the count off until 300
// ms pass without one. WM_TIMER then clears countedDoc_, which makes the next call count.
void TStatusBar::CountLater(TDoc* doc) {
  if (!doc || !(ViewOptions.SBarPanels3 & Counts)) return;
  if (countedDoc_ == doc) return void(::SetTimer(GetHandle(), CountTimer, CountDelay, nullptr));
  countedDoc_ = doc;
  counts_ = ComputeStatistics(*doc, sdQuick);
}

// When the bar is too narrow, panels go from the last left one on.
void TStatusBar::PlacePanels() {
  // Panels skipped below keep this empty rectangle.
  rects_.fill({});
  if (!ActiveDocument()) return;
  // The margins of both ends; the row itself starts at half of this.
  int total = LookPixels(8);
  for (int i = 0; i < StatusPanelCount; i++) total += IsShown(i) ? panels_[static_cast<size_t>(i)].Width : 0;
  uint32_t hidden = 0;
  // Only left panels give way. In a bar 400 wide with a total of 430, dropping a file size panel
  // of 80 leaves 350 and ends the loop; the remaining 50 become the gap before the right panels.
  for (int i = FirstRightPanel - 1; i >= 0 && total > GetWidth(); i--) {
    if (!IsShown(i)) continue;
    hidden |= 1u << i;
    total -= panels_[static_cast<size_t>(i)].Width;
  }
  int x = LookPixels(4);
  for (int i = 0; i < StatusPanelCount; i++) {
    // Comes before the test for hidden panels, so that the gap is made even when the first right
    // panel is switched off.
    if (i == FirstRightPanel) x += std::max(0, GetWidth() - total);
    const int width = panels_[static_cast<size_t>(i)].Width;
    if (!IsShown(i) || hidden & 1u << i || width == 0) continue;
    rects_[static_cast<size_t>(i)] = {x, LookPixels(2), x + width, GetHeight() - LookPixels(1)};
    x += width;
  }
}

// The panel must be a real one: pnNone is 255 and lies outside the array.
RECT TStatusBar::GetPanelRect(TStatusPanel panel) const { return rects_[static_cast<size_t>(panel)]; }

// Gives pnNone during a message or progress, which also stops hints and clicks. PtInRect leaves
// out the right and bottom edges, so a pixel between neighbours belongs to one of them.
TStatusPanel TStatusBar::PanelAt(POINT point) const {
  if (maximum_ || !message_.empty()) return pnNone;
  for (int i = 0; i < StatusPanelCount; i++) {
    if (PtInRect(&rects_[static_cast<size_t>(i)], point)) return TStatusPanel(i);
  }
  return pnNone;
}

// --- Messages and progress

void TStatusBar::SetMessage(std::string_view text) {
  // A running progress goes on; just the text beside its blocks changes.
  if (message_ == text) return;
  message_ = text;
  Invalidate();
}

void TStatusBar::BeginProgress(int64_t maximum, std::string_view text) {
  message_ = text;
  // At least 1, because 0 means that no progress runs and SetProgress divides by this.
  maximum_ = std::max<int64_t>(maximum, 1);
  litBlocks_ = 0;
  Repaint();
}

void TStatusBar::SetProgress(int64_t position) {
  if (!maximum_) return;
  // Position 50 of 200 lights 50 * 20 / 200 = 5 blocks. As long as that number stays the same
  // nothing is painted, so a caller may report very small steps.
  const int lit = static_cast<int>(std::clamp<int64_t>(position, 0, maximum_) * Blocks / maximum_);
  if (lit == litBlocks_) return;
  litBlocks_ = lit;
  Repaint();
}

void TStatusBar::EndProgress(bool showFull) {
  // Has to come before maximum_ is cleared, since SetProgress ignores calls without a running
  // progress.
  if (showFull) SetProgress(maximum_);
  maximum_ = 0;
  message_.clear();
  Invalidate();
}

// --- Painting

void TStatusBar::PaintText(const RECT& rect, std::string_view text, COLORREF color) {
  Canvas.Font.SetColor(color);
  Canvas.Brush.SetStyle(bsClear);
  Canvas.TextOut(rect.left, Canvas.TextTopInRect(rect), text);
}

// Serves plain messages too: without a maximum there are no blocks and the text starts at the left
// margin.
void TStatusBar::PaintProgress() {
  const int size = GetHeight() * 3 / 10, gap = std::max(1, LookPixels(2));
  RECT text = GetClientRect();
  text.left = LookPixels(12);
  if (maximum_) {
    int x = LookPixels(12);
    const int top = (GetHeight() - size) / 2;
    for (int i = 0; i < Blocks; i++, x += size + gap) {
      const COLORREF color = i < litBlocks_ ? Look().Accent : Look().Divider;
      FillRoundRect(Canvas.GetHandle(), {x, top, x + size, top + size}, LookPixels(2), color, color);
    }
    text.left = x + LookPixels(8);
  }
  PaintText(text, message_, Look().Text);
}

void TStatusBar::Paint() {
  const RECT client = GetClientRect();
  Canvas.Font.SetData(GetInterfaceFont());
  // The whole area is filled first, since the erasing of the background is switched off in the
  // constructor.
  Canvas.FillRectWithColor(Look().Window, client);
  Canvas.FillRectWithColor(Look().Divider, {0, 0, client.right, Look().Line});
  if (maximum_ || !message_.empty()) return PaintProgress();
  const TDoc* doc = ActiveDocument();
  if (!doc) return;
  for (int i = 0; i < StatusPanelCount; i++) {
    if (!IsRectEmpty(&rects_[static_cast<size_t>(i)])) PaintPanel(*doc, TStatusPanel(i));
  }
}

void TStatusBar::PaintPanel(const TDoc& doc, TStatusPanel panel) {
  const RECT rect = GetPanelRect(panel);
  const HDC dc = Canvas.GetHandle();
  if (panel == pnZoomSlider) return PaintSlider(doc, rect);
  const bool chosen = IsViewPanel(panel) && doc.ViewMode == ViewModeOf(panel);
  const bool hot = hot_ == panel;
  const int inset = LookPixels(1);
  RECT face{rect.left + inset, rect.top + inset, rect.right - inset, rect.bottom - inset};
  if (chosen) FillRoundRect(dc, face, Look().Radius, Look().Pressed, Look().Pressed);
  // A pressed panel looks pressed only while the mouse is over it, which matches MouseUp: letting
  // go elsewhere does nothing.
  DrawFlatFace(dc, face, FaceState(hot, hot && pressed_ == panel));

  const int size = LookPixels(16);
  const POINT middle{(rect.left + rect.right - size) / 2, (rect.top + rect.bottom - size) / 2};
  if (IsViewPanel(panel)) {
    const char* names[] = {"8100", "8102", "8101"};
    const TPicture32& icon = LoadIconPicture(names[panel - pnDraftPartial], size, Look().Text);
    return DrawPicture(dc, middle.x, middle.y, icon);
  }
  if (panel == pnColorMode) {
    const int glyph = ColorModes().FollowSystem ? glColorModeAuto : glColorModeLight + ColorModes().Current;
    return DrawGlyph(Canvas, rect, glyph);
  }
  if (panel == pnIcons) {
    // Each icon present takes a box 16 wide and moves the next by 18; absent ones leave no hole.
    // The spaces that GetStatusText returns for this panel make it wide enough.
    RECT box{rect.left + LookPixels(4), rect.top, rect.left + LookPixels(20), rect.bottom};
    for (int i = 0; i < 3; i++) {
      if (!HasStateIcon(doc, i)) continue;
      DrawGlyph(Canvas, box, glRecoveryCopy + i);
      OffsetRect(&box, LookPixels(18), 0);
    }
    return;
  }
  // The modified panel has a text, and thus a place, only while the document is modified, so it
  // can be lit without a test.
  const bool lit = panel == pnModified || (panel == pnTyping && TDocForm::Overtyping);
  const std::string& text = panels_[static_cast<size_t>(panel)].Text;
  RECT place = rect;
  // The zoom has a fixed width and is centred; other texts start after half of the margin that
  // UpdatePanels added.
  place.left += panel == pnZoom ? (rect.right - rect.left - Canvas.TextWidth(text)) / 2 : LookPixels(8);
  PaintText(place, text, lit ? Look().Accent : Look().Text);
}

// --- The zoom slider: a button at each end, 100 % in the middle

RECT TStatusBar::GetTrack(const RECT& slider) const {
  // The thumb's radius is taken off as well, so that at either end it touches the button without
  // covering it. A slider 200 wide has its track from 25 to 175.
  const int button = LookPixels(20), thumb = LookPixels(5);
  return {slider.left + button + thumb, slider.top, slider.right - button - thumb, slider.bottom};
}

// Two straight scales meet at 100 %: the left half spans 90 percent points, the right half 400. On
// a track from 0 to 120, 55 % lies at 45 * 60 / 90 = 30 and 200 % at 60 + 100 * 60 / 400 = 75.
int TStatusBar::ZoomToX(int zoom, const RECT& slider) const {
  const RECT track = GetTrack(slider);
  const int half = (track.right - track.left) / 2, middle = track.left + half;
  zoom = std::clamp(zoom, MinZoom, MaxZoom);
  return zoom < 100 ? track.left + (zoom - MinZoom) * half / (100 - MinZoom)
                    : middle + (zoom - 100) * half / (MaxZoom - 100);
}

int TStatusBar::XToZoom(int x, const RECT& slider) const {
  const RECT track = GetTrack(slider);
  // At least 1, as it is a divisor and the slider's rectangle may be empty.
  const int half = std::max(1, static_cast<int>(track.right - track.left) / 2), middle = track.left + half;
  // A few pixels around the middle snap to 100 %, which would otherwise be hard to hit.
  if (std::abs(x - middle) <= LookPixels(3)) return 100;
  // Steps of 5 below 100. Left of the track the result may turn negative, hence the lower limit.
  if (x < middle) return std::max(MinZoom, (MinZoom + (100 - MinZoom) * (x - track.left) / half) / 5 * 5);
  // The added pixel makes up for the rounding down in ZoomToX. On a track from 0 to 120, 210 % is
  // drawn at 76; from there 100 + 400 * 17 / 60 = 213 goes back to 210, while without it 206 would
  // become 200.
  return std::min(MaxZoom, (100 + (MaxZoom - 100) * (x - middle + 1) / half) / ZoomStep * ZoomStep);
}

// Looks at x alone, so the caller must know already that the point is in the slider. The thumb is
// tested before the track that it lies on.
TStatusBar::TSliderPart TStatusBar::SliderPartAt(int x) const {
  const RECT slider = GetPanelRect(pnZoomSlider);
  const int button = LookPixels(20);
  if (x < slider.left + button) return slOut;
  if (x >= slider.right - button) return slIn;
  const TDoc* doc = ActiveDocument();
  return doc && std::abs(x - ZoomToX(doc->Zoom, slider)) <= LookPixels(5) ? slThumb : slTrack;
}

void TStatusBar::PaintSlider(const TDoc& doc, const RECT& rect) {
  const HDC dc = Canvas.GetHandle();
  const int button = LookPixels(20), middle = (rect.top + rect.bottom) / 2;
  const RECT out{rect.left, rect.top, rect.left + button, rect.bottom};
  const RECT in{rect.right - button, rect.top, rect.right, rect.bottom};
  for (const auto& [box, part] : {std::pair(out, slOut), std::pair(in, slIn)}) {
    DrawFlatFace(dc, box, FaceState(sliderHot_ == part, sliderPressed_ == part));
    const int half = LookPixels(7);
    const RECT sign{(box.left + box.right) / 2 - half, middle - half, (box.left + box.right) / 2 + half, middle + half};
    DrawSign(dc, sign, {{4, 8}, {12, 8}}, 1.5f, Look().Text);
    if (part == slIn) DrawSign(dc, sign, {{8, 4}, {8, 12}}, 1.5f, Look().Text);
  }
  const RECT track = GetTrack(rect);
  const int centre = (track.left + track.right) / 2, line = std::max(1, LookPixels(2));
  Canvas.FillRectWithColor(Look().Border, {track.left, middle - line / 2, track.right, middle - line / 2 + line});
  Canvas.FillRectWithColor(Look().Border, {centre, middle - LookPixels(4), centre + 1, middle + LookPixels(4)});
  const int x = ZoomToX(doc.Zoom, rect), radius = LookPixels(5);
  // Stays lit while dragged, even when the mouse has left it.
  const bool hot = sliderHot_ == slThumb || sliderPressed_ == slThumb;
  FillCircle(dc, {x - radius, middle - radius, x + radius, middle + radius}, hot ? Look().AccentHot : Look().Accent,
             Look().Window);
}

void TStatusBar::SetZoom(int zoom) {
  TDoc* doc = ActiveDocument();
  // A drag gives the same zoom for many positions, and these end here. The same percentage still
  // counts as a change if the zoom followed another mode until now.
  if (!doc || (doc->Zoom == zoom && doc->ZoomMode == zmPercent)) return;
  doc->ZoomMode = zmPercent;
  doc->SetZoom(zoom);
  UpdatePanels();
}

void TStatusBar::StepZoom() {
  const TDoc* doc = ActiveDocument();
  if (!doc) return;
  // Goes to the next multiple of ten, not ten further: from 105 the steps lead to 110 or 100, from
  // 100 to 110 or 90. sliderPressed_ gives the direction, so it must be set before the call.
  const int next = sliderPressed_ == slIn ? (doc->Zoom / ZoomStep + 1) * ZoomStep
                                          : (doc->Zoom + ZoomStep - 1) / ZoomStep * ZoomStep - ZoomStep;
  SetZoom(std::clamp(next, MinZoom, MaxZoom));
}

// --- The mouse

void TStatusBar::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  TCustomControl::MouseDown(button, shift, x, y);
  if (button != mbLeft) return;
  pressed_ = PanelAt({x, y});
  if (pressed_ == pnZoomSlider) {
    sliderPressed_ = SliderPartAt(x);
    // A click on the track moves the thumb there and then holds it, so that the same press can go
    // on as a drag.
    if (sliderPressed_ == slTrack) {
      SetZoom(XToZoom(x, GetPanelRect(pnZoomSlider)));
      sliderPressed_ = slThumb;
    } else if (sliderPressed_ != slThumb) {
      // One step at once; the timer adds more after a longer first pause, until the button is
      // released or the mode cancelled.
      StepZoom();
      ::SetTimer(ExistingHandle(), RepeatTimer, FirstRepeat, nullptr);
    }
  }
  Invalidate();
}

void TStatusBar::MouseMove(TShiftState shift, int x, int y) {
  TCustomControl::MouseMove(shift, x, y);
  // While the thumb is held, x counts even outside the bar, and the hot panel stays as it was.
  if (sliderPressed_ == slThumb) return SetZoom(XToZoom(x, GetPanelRect(pnZoomSlider)));
  const TStatusPanel panel = PanelAt({x, y});
  const TSliderPart part = panel == pnZoomSlider ? SliderPartAt(x) : slNone;
  if (panel == hot_ && part == sliderHot_) return;
  // A hint on show belongs to the panel just left.
  if (panel != hot_) App->CancelHint();
  hot_ = panel;
  sliderHot_ = part;
  Invalidate();
}

void TStatusBar::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  TCustomControl::MouseUp(button, shift, x, y);
  if (button != mbLeft) return;
  // The pressed state is cleared before ClickPanel, so that a command finds the bar at rest.
  const TStatusPanel pressed = std::exchange(pressed_, pnNone);
  sliderPressed_ = slNone;
  ::KillTimer(ExistingHandle(), RepeatTimer);
  Invalidate();
  // A click counts only if it ends on the panel where it began.
  if (pressed == pnNone || pressed != PanelAt({x, y})) return;
  const RECT rect = GetPanelRect(pressed);
  ClickPanel(pressed, shift, x < (rect.left + rect.right) / 2);
}

void TStatusBar::ClickPanel(TStatusPanel panel, TShiftState shift, bool leftHalf) {
  TDocFormHost& host = DocFormHost();
  if (IsViewPanel(panel)) {
    // With Shift the view is changed for all open documents, else for the active one.
    for (TDoc* doc : DocDispatcher().Docs) {
      if (doc == ActiveDocument() || shift & ssShift) doc->SetViewMode(ViewModeOf(panel));
    }
    return UpdatePanels();
  }
  switch (panel) {
    case pnPage:
    case pnLine:
      host.RunCommand(cmGoTo);
      break;
    case pnModified:
      host.RunCommand(cmSave);
      break;
    case pnTyping:
      // One switch for all document windows; the caret is made anew to go with it.
      TDocForm::Overtyping = !TDocForm::Overtyping;
      if (TDocForm* form = ActiveDocForm()) form->RecreateCaret();
      UpdatePanels();
      break;
    case pnLanguage:
      host.RunCommand(cmLanguage);
      break;
    case pnChars:
    case pnCharsWithSpaces:
    case pnWords:
    case pnFileSize:
      host.RunCommand(cmStatistics);
      break;
    case pnZoom:
      host.RunCommand(cmZoomOptions);
      break;
    default:
      break;
  }
}

std::string TStatusBar::GetPanelHint(TStatusPanel panel) const {
  const TDoc* doc = ActiveDocument();
  if (!doc || panel == pnNone) return {};
  // The slider's hint depends on the part under the mouse; away from the buttons it tells the
  // current zoom.
  if (panel == pnZoomSlider) {
    return sliderHot_ == slOut  ? "Zoom arrière"
           : sliderHot_ == slIn ? "Zoom avant"
                                : "Zoom " + std::to_string(doc->Zoom) + "%";
  }
  return GetStatusHint(*doc, panel);
}

void TStatusBar::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_SIZE:
      TCustomControl::Dispatch(message);
      // A new size changes no text or width, so placing the panels again is enough.
      PlacePanels();
      return Invalidate();
    case WM_TIMER:
      if (message.WParam == CountTimer) {
        ::KillTimer(ExistingHandle(), CountTimer);
        // Forgetting the document makes CountLater count now instead of starting the timer once
        // more.
        countedDoc_ = nullptr;
        return UpdatePanels();
      }
      ::SetTimer(ExistingHandle(), RepeatTimer, NextRepeat, nullptr);
      return StepZoom();
    case CM_MOUSE_LEAVE:
    case WM_CANCELMODE:
      TCustomControl::Dispatch(message);
      hot_ = pnNone;
      sliderHot_ = slNone;
      // Leaving the bar drops only the hot state, so a press survives if the mouse comes back. A
      // cancelled mode gives up the press too, and a later release then runs nothing.
      if (message.Msg == WM_CANCELMODE) {
        pressed_ = pnNone;
        sliderPressed_ = slNone;
        ::KillTimer(ExistingHandle(), RepeatTimer);
      }
      return Invalidate();
  }
  TCustomControl::Dispatch(message);
}
