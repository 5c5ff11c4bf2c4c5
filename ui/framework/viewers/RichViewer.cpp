/*
 * Turns marked-up text into wrapped lines of styled runs, then paints them. BreakLines reads the
 * text, collects one word at a time and hands it to AddWord, which measures it and puts it on the
 * last line or a new one. Paint and the getters only read lines_ and lineHeight_, so they show the
 * state of the last BreakLines. A new text, font or width starts it; assigning Margin doesn't, so
 * set Margin before these.
 */
#include "ui/framework/viewers/RichViewer.h"

#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Tables.h"
#include "platform/Look.h"
#include "ui/framework/viewers/Markup.h"

const TClassInfo& TRichViewer::Published() {
  static const TClassInfo info = Describe<This>("TRichViewer", TCustomControl::Published(), {});
  return info;
}

void TRichViewer::TStyle::Apply(char16_t code) {
  constexpr std::pair<char16_t, TFontStyles> fonts[] = {{u'b', fsBold}, {u'i', fsItalic}, {u'u', fsUnderline}};
  constexpr std::pair<char16_t, TColor> colors[] = {{u'A', DefaultColor},       {u'R', RGB(255, 0, 0)},
                                                    {u'B', RGB(0, 0, 255)},     {u'G', RGB(0, 128, 0)},
                                                    {u'C', RGB(100, 149, 237)}, {u'D', RGB(220, 20, 60)}};
  // Case matters: "d" clears font and colour together, while "D" below only sets a colour.
  if (code == u'd') *this = {};
  for (const auto& [letter, font] : fonts) {
    if (code == letter) Font ^= font;
  }
  for (const auto& [letter, color] : colors) {
    if (code == letter) Color = color;
  }
}

TRichViewer::TRichViewer(TComponent* owner) : TCustomControl(owner), Margin(ScaleDialogUnit(7)) {
  StyleFlags |= csSkipTab;
  NoEraseBackground = true;
}

int TRichViewer::GetTextHeight() const { return GetLineCount() * lineHeight_ + 2 * Margin; }

std::u16string TRichViewer::GetLineText(int index) const {
  std::u16string text;
  for (const TRun& run : lines_[static_cast<size_t>(index)]) text += run.Text;
  return text;
}

void TRichViewer::SetBounds(int left, int top, int width, int height) {
  // Compared before the inherited call, which changes the width. A new height alone leaves the
  // line breaks as they are.
  const bool rewrap = width != GetWidth();
  TCustomControl::SetBounds(left, top, width, height);
  if (rewrap) BreakLines();
}

// A word ends behind its blank, whatever styles it has. It goes to the next line when it is too wide for this one,
// unless the line is empty or the word is a lone sign, which belongs to the word before it.
void TRichViewer::AddWord(TRuns& word, TCanvas& canvas) {
  if (word.empty()) return;
  std::u16string letters;
  int right = 0;
  for (TRun& run : word) {
    canvas.Font.SetStyle(run.Style.Font);
    run.Width = canvas.TextWidthW(run.Text);
    right += run.Width;
    letters += run.Text;
  }
  // The blank at the end doesn't count for the fit, though it stays in the run. With 180 pixels of
  // room and 150 taken, a word of 35 with a blank of 5 still fits.
  if (letters.back() == u' ') {
    letters.pop_back();
    right -= canvas.TextWidthW(u" ");
  }
  for (const TRun& run : lines_.back()) right += run.Width;
  const bool stays = letters.empty() || (letters.size() == 1 && IsWordSeparator(letters[0])) || lines_.back().empty();
  if (!stays && right > GetWidth() - 2 * Margin) lines_.emplace_back();
  std::ranges::move(word, std::back_inserter(lines_.back()));
  word.clear();
}

void TRichViewer::BreakLines() {
  TCanvas canvas(ScreenDC);
  canvas.Font = Font;
  lineHeight_ = canvas.TextHeight() + LookPixels(1);
  // AddWord uses lines_.back(), so there must be a line from the start.
  lines_.assign(1, {});
  const std::u16string text = GetTextW();
  TStyle style;
  TRuns word;
  bool newRun = true;
  for (size_t i = 0; i < text.size(); ++i) {
    // A "^" that ends the text has no code and is shown as a letter.
    if (text[i] == u'^' && i + 1 < text.size()) {
      style.Apply(text[++i]);
      newRun = true;
      if (text[i] != u'p') continue;
      AddWord(word, canvas);
      lines_.emplace_back();
    } else if (text[i] >= u' ') {
      // A style change within a word starts a new run, not a new word. Control characters never
      // get here, so a line feed neither breaks nor separates.
      if (std::exchange(newRun, false) || word.empty()) word.push_back({style});
      word.back().Text += text[i];
      if (text[i] == u' ') AddWord(word, canvas);
    }
  }
  AddWord(word, canvas);
  // A closing ^p adds no blank line, and an empty text has no lines at all.
  if (lines_.back().empty()) lines_.pop_back();
  Invalidate();
}

void TRichViewer::Paint() {
  Canvas.FillRectWithColor(BackColor, GetClientRect());
  Canvas.Brush.SetStyle(bsClear);
  Canvas.Font = Font;
  int y = Margin;
  for (const TRuns& line : lines_) {
    int x = Margin;
    for (const TRun& run : line) {
      Canvas.Font.SetStyle(run.Style.Font);
      Canvas.Font.SetColor(run.Style.Color == DefaultColor ? TextColor
                                                           : ReadableOn(ColorToRGB(BackColor), run.Style.Color));
      Canvas.TextOutW(x, y, run.Text);
      x += run.Width;
    }
    y += lineHeight_;
  }
}

void TRichViewer::Dispatch(TWndMessage& message) {
  TCustomControl::Dispatch(message);
  if (message.Msg == CM_TEXT_CHANGED || message.Msg == CM_FONT_CHANGED) BreakLines();
}
