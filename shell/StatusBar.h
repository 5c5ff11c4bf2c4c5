// The bar below the documents: where the caret is, what the document is like, the view and its zoom. Whoever works for
// a while shows a text or a progress bar there instead (SetMessage, BeginProgress).
#pragma once

#include <array>
#include <string>

#include "document/layout/Statistics.h"
#include "ui/framework/CustomControl.h"

class TDoc;

// As in StatusPanelNames; bit n of ViewOptions.SBarPanels3 shows panel n.
enum TStatusPanel : int {
  pnPage,
  pnLine,
  pnModified,
  pnTyping,
  pnIcons,
  pnLanguage,
  pnSpelling,
  pnChars,
  pnCharsWithSpaces,
  pnWords,
  pnFileSize,
  pnWritingTime,
  pnWritingSpeed,
  pnWritingTarget,
  pnDraftPartial,
  pnDraft,
  pnPages,
  pnZoomSlider,
  pnZoom,
  pnColorMode,
  StatusPanelCount,
  pnNone = 255
};

class TStatusBar : public TCustomControl {
  PUBLISHED(TStatusBar)

 public:
  explicit TStatusBar(TComponent* owner);

  void UpdatePanels();                     // after anything that they show has changed
  void SetMessage(std::string_view text);  // empty: the panels again
  void BeginProgress(int64_t maximum, std::string_view text);
  void SetProgress(int64_t position);  // paints at once, but only what can be seen
  void EndProgress(bool showFull);

  TStatusPanel PanelAt(POINT point) const;  // pnNone where nothing can be clicked
  RECT GetPanelRect(TStatusPanel panel) const;

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  enum TSliderPart : uint8_t { slNone, slOut, slTrack, slThumb, slIn };
  struct TPanel {
    std::string Text;
    int Width = 0;
    bool operator==(const TPanel&) const = default;
  };

  bool IsShown(int panel) const;
  void PlacePanels();
  std::string GetPanelText(TDoc& doc, int panel);
  std::string GetPanelHint(TStatusPanel panel) const;
  void ClickPanel(TStatusPanel panel, TShiftState shift, bool leftHalf);
  void PaintPanel(const TDoc& doc, TStatusPanel panel);
  void PaintText(const RECT& rect, std::string_view text, COLORREF color);
  void PaintProgress();

  void PaintSlider(const TDoc& doc, const RECT& rect);
  RECT GetTrack(const RECT& slider) const;
  int ZoomToX(int zoom, const RECT& slider) const;
  int XToZoom(int x, const RECT& slider) const;
  TSliderPart SliderPartAt(int x) const;
  void SetZoom(int zoom);
  void StepZoom();

  std::array<TPanel, StatusPanelCount> panels_;
  std::array<RECT, StatusPanelCount> rects_{};  // empty when not shown
  // Counting a long text takes longer than a key may, so it waits until the typing pauses.
  void CountLater(TDoc* doc);
  const TDoc* countedDoc_ = nullptr;
  TDocStats counts_;
  std::string message_;
  int64_t maximum_ = 0;  // of the progress; 0 when none runs
  int litBlocks_ = 0;
  TStatusPanel hot_ = pnNone, pressed_ = pnNone;
  TSliderPart sliderHot_ = slNone, sliderPressed_ = slNone;
  uint32_t repeatAt_ = 0;  // when a held zoom button steps again
};
