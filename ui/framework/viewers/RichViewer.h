// Shows a text with a little markup, wrapped to its width: explanations and long hints.
//
//   ^b ^i ^u   bold, italic, underline on or off        ^d   plain again        ^p   ends the paragraph
//   ^A         TextColor                                ^R ^B ^G ^C ^D          red, blue, green, pale blue, crimson
//
// Any other code is left out with its "^". What comes from a document goes through WithoutMarkup (Markup.h) first.
#pragma once

#include "ui/framework/core/CustomControl.h"

class TRichViewer : public TCustomControl {
  PUBLISHED(TRichViewer)

 public:
  explicit TRichViewer(TComponent* owner = nullptr);

  void SetText(std::u16string_view text) { SetTextW(text); }
  int Margin;  // on all four sides
  TColor TextColor = SystemColor(COLOR_INFOTEXT), BackColor = SystemColor(COLOR_INFOBK);
  int GetTextHeight() const;  // with the margins: the height at which all of it shows at the present width
  int GetLineCount() const { return static_cast<int>(lines_.size()); }
  std::u16string GetLineText(int index) const;

  void SetBounds(int left, int top, int width, int height) override;

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  struct TStyle {
    TFontStyles Font = 0;
    TColor Color = DefaultColor;
    void Apply(char16_t code);
  };
  struct TRun {
    TStyle Style;
    std::u16string Text;
    int Width = 0;
  };
  using TRuns = std::vector<TRun>;
  void BreakLines();
  void AddWord(TRuns& word, TCanvas& canvas);

  std::vector<TRuns> lines_;
  int lineHeight_ = 0;
};
