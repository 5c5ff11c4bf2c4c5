// The bar below the documents: where the caret is, what the document is like, the view and its zoom. Whoever works for
// a while shows a text or a progress bar there instead (SetMessage, BeginProgress).
//
// StatusBar.cpp places and paints the panels, StatusClicks.cpp answers the mouse, ZoomSlider.h is the slider's shape,
// StatusTexts.h what the panels say.
#pragma once

#include <array>
#include <string>

#include "foundation/settings/ViewOptions.h"
#include "shell/statusbar/ZoomSlider.h"
#include "ui/framework/core/CustomControl.h"
#include "ui/framework/menus/Menus.h"

class TContextPanel;
class TDoc;
class TTextCounter;

constexpr bool IsViewPanel(int panel) { return panel >= pnDraftPartial && panel <= pnPages; }
int GetViewCommand(int panel);

class TStatusBar : public TCustomControl {
  PUBLISHED(TStatusBar)

 public:
  TStatusBar(TComponent* owner, const TTextCounter& counter);

  void UpdatePanels();  // after anything that they show has changed
  bool ShowsCounts() const;
  void SetMessage(std::string_view text);  // empty: the panels again

  // One piece of work may begin inside another; when it ends, the outer one shows again.
  void BeginProgress(int64_t maximum, std::string_view text);
  void SetProgress(int64_t position);  // paints at once, but only what can be seen
  void EndProgress(bool showFull);
  void DropProgress();  // of work that failed without saying so

  TStatusPanel PanelAt(POINT point) const;
  RECT GetPanelRect(TStatusPanel panel) const { return panels_[panel].Rect; }  // empty when it is not shown
  const std::string& GetPanelText(TStatusPanel panel) const { return panels_[panel].Text; }

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  enum TTimer { tmRepeat = 1, tmBlink };
  struct TPanel {
    std::string Text;
    int Width = 0;
    RECT Rect{};
  };
  struct TProgress {
    std::string Text;
    int64_t Maximum;
    HCURSOR CursorBefore;
    int LitBlocks = 0;
  };

  bool IsShown(int panel) const;
  int MeasurePanel(const TDoc& doc, int panel, const std::string& text);
  void PlacePanels();
  void UpdateBlinking();
  void PaintPanel(TDoc& doc, TStatusPanel panel);
  void PaintTarget(const TDoc& doc, const RECT& rect);
  void PaintText(const RECT& rect, std::string_view text, COLORREF color);
  void PaintProgress();

  TZoomSlider GetSlider() const;
  std::string GetPanelHint(TStatusPanel panel) const;
  void ClickPanel(TDoc& doc, TStatusPanel panel, TShiftState shift, bool leftHalf);
  void OpenContextMenu(TStatusPanel panel, POINT screen);
  void StepZoom();
  void EndPress();

  void PlaceContextPanel();

  const TTextCounter& counter_;
  TContextPanel* context_ = nullptr;  // made when it is first needed
  std::array<TPanel, StatusPanelCount> panels_;
  std::array<int, 3> measuredFor_{};  // document, view mode and pixels per inch for which the panels have grown
  std::string message_;
  std::vector<TProgress> progress_;
  TStatusPanel hot_ = pnNone, pressed_ = pnNone;
  TZoomSlider::TPart sliderHot_ = TZoomSlider::None, sliderPressed_ = TZoomSlider::None;
  std::unique_ptr<TPopupMenu> madeMenu_;  // the last one: the click on an entry arrives after it has closed
  bool blinks_ = false, blinkLit_ = false;
};
