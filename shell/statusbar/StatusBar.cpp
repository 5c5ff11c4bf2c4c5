/*
 * Measures, places and paints the panels of the status bar, and lets a message or a progress bar
 * take their place. UpdatePanels collects texts and widths, PlacePanels turns the widths into
 * rectangles, and PlaceContextPanel may then empty some of these. Painting and the mouse both go
 * by the rectangles, so a panel with an empty one is neither drawn nor hit. Pieces of work in
 * progress form a stack whose last entry is painted; progress goes before a message, and a message
 * before the panels.
 */
#include "shell/statusbar/StatusBar.h"

#include <bitset>

#include "commands/Commands.h"
#include "foundation/core/Published.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/statusbar/ContextPanel.h"
#include "shell/statusbar/StatusTexts.h"
#include "shell/statusbar/TextCounter.h"
#include "ui/ViewCommandIds.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int Blocks = 20;                       // of the progress bar
constexpr int BlinkTime = 500;                   // milliseconds
constexpr int FirstRightPanel = pnDraftPartial;  // from there on panels stand at the right end
constexpr int TextMargin = 8, IconWidth = 18;

// Sets of panels, one bit for each panel number, laid out like ViewOptions.SBarPanels3 so that the
// two can be combined with &.
constexpr uint32_t Counts = 1u << pnChars | 1u << pnCharsWithSpaces | 1u << pnWords;
constexpr uint32_t NotClickable = 1u << pnIcons | 1u << pnWritingTime | 1u << pnWritingSpeed;

constexpr COLORREF TargetGreen = RGB(0, 176, 64), TargetRed = RGB(216, 48, 48);

int GetBarHeight() { return GetInterfaceFontUnit() + LookPixels(12); }

}  // namespace

int GetViewCommand(int panel) {
  return panel == pnPages ? cmPageView : panel == pnDraft ? cmPlainDraftView : cmDraftView;
}

const TClassInfo& TStatusBar::Published() {
  static const TClassInfo info = Describe<This>("TStatusBar", TCustomControl::Published(), {});
  return info;
}

TStatusBar::TStatusBar(TComponent* owner, const TTextCounter& counter) : TCustomControl(owner), counter_(counter) {
  StyleFlags = csAcceptsControls | csCaptureMouse | csOpaque | csDoubleClicks;
  NoEraseBackground = true;
  SetSize(0, GetBarHeight());
  OnHintRequest = [this](THintInfo& info, LRESULT& refused) {
    info.HintText = GetPanelHint(hot_);
    info.Identity = hot_ + 1;
    info.PlaceAbove = true;
    // A panel without a hint text refuses the request.
    refused = info.HintText.empty();
  };
  Hint = " ";  // there is one for each panel
}

// --- What stands where

bool TStatusBar::IsShown(int panel) const { return ViewOptions.SBarPanels3 & 1u << panel; }
bool TStatusBar::ShowsCounts() const { return GetVisible() && ViewOptions.SBarPanels3 & Counts; }

void TStatusBar::UpdatePanels() {
  // Comes before the test for visibility, so that hiding the bar also stops the blink timer.
  UpdateBlinking();
  if (!GetVisible()) return;
  TDoc* doc = ActiveDocument();
  const std::array<int, 3> shown{doc ? doc->Serial : 0, doc ? doc->ViewMode : 0, Look().PixelsPerInch};
  // Widths only grow as long as document, view mode and resolution stay the same. A change in one
  // of them empties the panels, and they are measured from nothing.
  if (std::exchange(measuredFor_, shown) != shown) panels_ = {};
  SetHeight(GetBarHeight());
  Canvas.Font.SetData(GetInterfaceFont());
  for (int i = 0; i < StatusPanelCount; i++) {
    if (!doc || !IsShown(i)) {
      // Also forgets the width, so that a panel switched on again starts from its current text.
      panels_[i] = {};
      continue;
    }
    std::string text = GetStatusText(*doc, i, counter_);
    // The new text is stored after measuring, because MeasurePanel compares it with the old one
    // still in the panel.
    panels_[i].Width = MeasurePanel(*doc, i, text);
    panels_[i].Text = std::move(text);
  }
  Canvas.DropContext();
  // The order matters: PlaceContextPanel reads the fresh rectangles to find its place and empties
  // those that it covers.
  PlacePanels();
  PlaceContextPanel();
  Invalidate();
}

int TStatusBar::MeasurePanel(const TDoc& doc, int panel, const std::string& text) {
  // Panels at the right end have fixed widths, whatever their text, so the slider does not move
  // when the zoom changes.
  if (panel >= FirstRightPanel) return ScaleDialogUnit(panel == pnZoomSlider ? 130 : panel == pnZoom ? 36 : 24);
  if (panel == pnSpelling) return LookPixels(IconWidth + TextMargin);
  if (panel == pnIcons) {
    const auto icons = static_cast<int>(ListStateIcons(doc).size());
    return icons ? LookPixels(icons * IconWidth + TextMargin) : 0;
  }
  // A panel that has grown stays, so that the others do not jump while one types.
  const int before = std::max(panels_[panel].Width, panel == pnWritingSpeed ? ScaleDialogUnit(50) : 0);
  // An empty or unchanged text needs no measuring. Otherwise the larger width wins: at a scale of
  // one, a panel 80 wide stays so for a text of 60, which needs 76, and grows to 86 for a text of
  // 70.
  if (text.empty() || text == panels_[panel].Text) return before;
  return std::max(before, Canvas.TextWidth(text) + 2 * LookPixels(TextMargin));
}

// The panel stands behind those on the left. Those that it would overlap give way.
void TStatusBar::PlaceContextPanel() {
  const TDoc* doc = ActiveDocument();
  // No panel is made until a count has begun. Once made it is kept, and must be described each
  // time so that it can also disappear.
  if (!context_ && (!doc || doc->OccurrenceCount.State == TOccurrenceCount::Idle)) return;
  if (!context_) context_ = new TContextPanel(this);
  // Without a document Describe answers 0, which hides the panel while a message or progress has
  // the bar.
  const int width = context_->Describe(message_.empty() && progress_.empty() ? doc : nullptr);
  context_->SetVisible(width > 0);
  if (!width) return;
  int left = 0;
  for (int i = 0; i < FirstRightPanel; i++) left = std::max<int>(left, panels_[i].Rect.right);
  // With a bar 600 wide, a panel 200 wide and left panels ending at 450, left becomes 400. A panel
  // from 380 to 450 then overlaps and is emptied below.
  left = std::max(0, std::min(left, GetWidth() - width));
  context_->SetBounds(left, Look().Line, width, GetHeight() - Look().Line);
  for (TPanel& panel : panels_) {
    if (panel.Rect.right > left && panel.Rect.left < left + width) panel.Rect = {};
  }
}

// When the bar is too narrow, panels go from the last left one on. That of the writing target stays: nothing else sets
// or shows it.
void TStatusBar::PlacePanels() {
  // The margins at both ends together; x starts with half of it, and the other half remains behind
  // the last panel.
  int total = LookPixels(8);
  for (const TPanel& panel : panels_) total += panel.Width;
  std::bitset<StatusPanelCount> hidden;
  // Starts at the last left panel and stops as soon as the rest fits. With a bar of 500, a total
  // of 560 and last panels of 40 and 30, both go, as 520 is still too much and 490 is not. Those
  // at the right end are not touched.
  for (int i = FirstRightPanel; i-- > 0 && total > GetWidth();) {
    if (i == pnWritingTarget) continue;
    total -= panels_[i].Width;
    hidden.set(static_cast<size_t>(i));
  }
  int x = LookPixels(4);
  for (int i = 0; i < StatusPanelCount; i++) {
    TPanel& panel = panels_[i];
    panel.Rect = {};
    // The spare room goes between the two groups. It is never negative, so the right group cannot
    // slide over the left one.
    if (i == FirstRightPanel) x += std::max(0, GetWidth() - total);
    // A hidden panel keeps its Width and so comes back by itself when the bar grows.
    if (panel.Width == 0 || hidden[static_cast<size_t>(i)]) continue;
    panel.Rect = {x, LookPixels(2), x + panel.Width, GetHeight() - LookPixels(1)};
    x += panel.Width;
  }
}

TStatusPanel TStatusBar::PanelAt(POINT point) const {
  // Any answer but pnNone therefore guarantees an active document, which MouseUp relies on.
  if (!progress_.empty() || !message_.empty() || !ActiveDocument()) return pnNone;
  for (int i = 0; i < StatusPanelCount; i++) {
    if (PtInRect(&panels_[i].Rect, point)) return TStatusPanel(i);
  }
  return pnNone;
}

// Built anew for each use from the current rectangle and zoom, so no copy can go stale; 100 stands
// in when there is no document.
TZoomSlider TStatusBar::GetSlider() const {
  return {GetPanelRect(pnZoomSlider), ActiveDocument() ? ActiveDocument()->Zoom : 100};
}

void TStatusBar::UpdateBlinking() {
  const TDoc* doc = ActiveDocument();
  const bool blinks = doc && GetVisible() && IsShown(pnWritingTarget) && counter_.HasReachedTarget(*doc);
  // The timer is touched only when the state changes. Setting it again at each update would
  // restart its period, and frequent updates would hold back the blinking.
  if (std::exchange(blinks_, blinks) == blinks) return;
  if (blinks)
    ::SetTimer(GetHandle(), tmBlink, BlinkTime, nullptr);
  else
    ::KillTimer(GetHandle(), tmBlink);
}

// --- Messages and progress

void TStatusBar::SetMessage(std::string_view text) {
  if (message_ == text) return;
  message_ = text;
  // The context panel is a control of its own and does not follow from repainting the bar: it must
  // go when a message comes and may return when it is cleared.
  PlaceContextPanel();
  Invalidate();
}

void TStatusBar::BeginProgress(int64_t maximum, std::string_view text) {
  // SetCursor answers the cursor that it replaces; each level keeps its own for EndProgress.
  progress_.push_back({std::string(text), maximum, ::SetCursor(App->GetCursor(crWait))});
  Repaint();
}

void TStatusBar::SetProgress(int64_t position) {
  // A maximum of zero or less has no scale and would divide by zero below, so such work shows its
  // text with no block lit.
  if (progress_.empty() || progress_.back().Maximum <= 0) return;
  TProgress& progress = progress_.back();
  // Position 37 of 150 lights 37 * 20 / 150 = 4 blocks. Positions beyond the ends are clamped, and
  // a step that lights no further block costs no repaint.
  const int lit = static_cast<int>(std::clamp<int64_t>(position, 0, progress.Maximum) * Blocks / progress.Maximum);
  if (std::exchange(progress.LitBlocks, lit) != lit) Repaint();
}

// Ends the innermost work and does nothing when none is running.
void TStatusBar::EndProgress(bool showFull) {
  if (progress_.empty()) return;
  if (showFull) SetProgress(progress_.back().Maximum);
  // There may have been no cursor at all; then the arrow is set.
  const HCURSOR before = progress_.back().CursorBefore;
  ::SetCursor(before ? before : App->GetCursor(crArrow));
  progress_.pop_back();
  Invalidate();
}

// Unwinds from the innermost work outwards, so the cursor ends as it was before the first
// BeginProgress.
void TStatusBar::DropProgress() {
  while (!progress_.empty()) EndProgress(false);
}

// --- Painting

void TStatusBar::PaintText(const RECT& rect, std::string_view text, COLORREF color) {
  Canvas.Font.SetColor(color);
  Canvas.Brush.SetStyle(bsClear);
  Canvas.TextOut(rect.left, Canvas.TextTopInRect(rect), text);
}

// The name of a file in it gives way, so that its end stays legible.
static std::string FitProgressText(TCanvas& canvas, const std::string& text, int width) {
  // Without a quotation mark, find answers npos and adding 1 wraps to 0, which the next line
  // tests. A single mark or an empty name gives to <= from and leaves the text as it is.
  const size_t from = text.find('"') + 1, to = text.rfind('"');
  if (from == 0 || to <= from || canvas.TextWidth(text) <= width) return text;
  const auto with = [&](std::u16string_view name) { return text.substr(0, from) + WideToUtf8(name) + text.substr(to); };
  // Measures the whole text with the shortened name in it, since the width applies to the line and
  // not to the name alone.
  const auto measure = [&](std::u16string_view name) { return canvas.TextWidth(with(name)); };
  return with(ShortenPath(Utf8ToWide(text.substr(from, to - from)), measure, width));
}

void TStatusBar::PaintProgress() {
  const int size = GetHeight() * 3 / 10, gap = std::max(1, LookPixels(2)), top = (GetHeight() - size) / 2;
  int x = LookPixels(12);
  for (int i = 0; i < Blocks; i++, x += size + gap) {
    const COLORREF color = i < progress_.back().LitBlocks ? Look().Accent : Look().Divider;
    FillRoundRect(Canvas.GetHandle(), {x, top, x + size, top + size}, LookPixels(2), color, color);
  }
  // After the loop x stands behind the last block and its gap.
  const RECT place{x + LookPixels(TextMargin), 0, GetWidth() - LookPixels(TextMargin), GetHeight()};
  PaintText(place, FitProgressText(Canvas, progress_.back().Text, place.right - place.left), Look().Text);
}

void TStatusBar::Paint() {
  const RECT client = GetClientRect();
  Canvas.Font.SetData(GetInterfaceFont());
  Canvas.FillRectWithColor(Look().Window, client);
  Canvas.FillRectWithColor(Look().Divider, {0, 0, client.right, Look().Line});
  if (!progress_.empty()) return PaintProgress();
  if (!message_.empty()) return PaintText({LookPixels(12), 0, client.right, client.bottom}, message_, Look().Text);
  TDoc* doc = ActiveDocument();
  if (!doc) return;
  for (int i = 0; i < StatusPanelCount; i++) {
    if (!IsRectEmpty(&panels_[i].Rect)) PaintPanel(*doc, TStatusPanel(i));
  }
}

void TStatusBar::PaintPanel(TDoc& doc, TStatusPanel panel) {
  const RECT rect = GetPanelRect(panel);
  const HDC dc = Canvas.GetHandle();
  if (panel == pnZoomSlider) return GetSlider().Paint(Canvas, sliderHot_, sliderPressed_);
  RECT face = rect;
  InflateRect(&face, -LookPixels(1), -LookPixels(1));
  if (IsViewPanel(panel) && GetCheckState(GetViewCommand(panel)) == csOn) {
    FillRoundRect(dc, face, Look().Radius, Look().Pressed, Look().Pressed);
  }
  if (hot_ == panel && !(NotClickable & 1u << panel)) DrawFlatFace(dc, face, pressed_ == panel ? lsPressed : lsHot);

  if (IsViewPanel(panel)) {
    const int size = LookPixels(16);
    const TPicture32& icon = LoadIconPicture(std::to_string(GetViewCommand(panel)), size, Look().Text);
    return DrawPicture(dc, (rect.left + rect.right - size) / 2, (rect.top + rect.bottom - size) / 2, icon);
  }
  if (panel == pnSpelling) return DrawGlyph(Canvas, rect, GetSpellingGlyph(doc));
  if (panel == pnColorMode) {
    // The glyphs of the colour modes must follow glColorModeLight in the order of the modes'
    // numbers.
    const int glyph = ColorModes().FollowSystem ? glColorModeAuto : glColorModeLight + ColorModes().Current;
    return DrawGlyph(Canvas, rect, glyph);
  }
  if (panel == pnIcons) {
    // Half the margin on each side, which matches MeasurePanel: two icons take 4 + 36 + 4 = 44 at
    // a scale of one.
    const int left = rect.left + LookPixels(TextMargin / 2);
    RECT box{left, rect.top, left + LookPixels(IconWidth), rect.bottom};
    for (const int icon : ListStateIcons(doc)) {
      DrawGlyph(Canvas, box, glRecoveryCopy + icon);
      OffsetRect(&box, LookPixels(IconWidth), 0);
    }
    return;
  }
  // Painted first, so that the text stands on top of the filling.
  if (panel == pnWritingTarget) PaintTarget(doc, face);
  const std::string& text = panels_[panel].Text;
  const bool lit = panel == pnModified || (panel == pnTyping && TDocForm::Overtyping) ||
                   (Counts & 1u << panel && counter_.OfSelection);
  const bool idle = panel == pnWritingTarget && doc.WritingTarget.Value <= 0;
  const bool centred = panel == pnZoom || panel == pnWritingTarget;
  RECT place = rect;
  place.left += centred ? (rect.right - rect.left - Canvas.TextWidth(text)) / 2 : LookPixels(TextMargin);
  PaintText(place, text, lit ? Look().Accent : idle ? Look().GrayText : Look().Text);
}

void TStatusBar::PaintTarget(const TDoc& doc, const RECT& rect) {
  const int32_t target = doc.WritingTarget.Value;
  // Also keeps zero from becoming the divisor in MulDiv.
  if (target <= 0) return;
  const bool reached = counter_.HasReachedTarget(doc);
  RECT filled = rect;
  if (!reached)
    filled.right = rect.left + MulDiv(rect.right - rect.left, std::clamp(counter_.Written, 0, target), target);
  // A reached target fills the whole panel and alternates between two strengths as Dispatch flips
  // blinkLit_. Before that, 250 of 1000 in a panel 200 wide fills 50; a negative count fills
  // nothing and turns the outline red.
  const COLORREF fill = MixColors(Look().Window, TargetGreen, reached && blinkLit_ ? 150 : 90);
  if (!IsRectEmpty(&filled)) FillRoundRect(Canvas.GetHandle(), filled, Look().Radius, fill, fill);
  FillRoundRect(Canvas.GetHandle(), rect, Look().Radius, CLR_NONE,
                !reached && counter_.Written < 0 ? TargetRed : TargetGreen);
}
