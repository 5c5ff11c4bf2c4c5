// Lines with right tabs. What stands behind one is a column at the right; the text before it has the rest of the line,
// in which its leader follows the last word. Old readers of books don't know such lines: there it floats, without a
// leader.
#include <algorithm>

#include "formats/interchange/html/Walk.h"

namespace html {

void TWalk::BeginLine() {
  if (rightTabs_.empty()) return;
  EndLink();  // it goes on within the line's elements
  Write("");
  lineAt_ = out_.size();
}

bool TWalk::EndLine() {
  if (boxed_) Write("</span></span>");
  return std::exchange(boxed_, false);
}

bool TWalk::WriteRightTab(int par, int32_t offset, const TCharFormat& format) {
  const auto tab = std::ranges::find(rightTabs_, offset, &TRightTab::Offset);
  if (tab == rightTabs_.end()) return false;
  EndLink();
  if (tab->First) {
    out_.insert(lineAt_, LineBox(par, *tab));
    boxed_ = true;
    WriteLeader(*tab, format);
  }
  std::string css = "padding-left:.3em;text-indent:0;text-align:right";
  const auto next = tab + 1;
  const bool alone = tab->First && (next == rightTabs_.end() || next->First);
  if (alone) css += ";float:right";  // others would float in front of it
  if (!tab->First) css += ";overflow:hidden;min-width:" + LengthInText(tab->Width);
  Write("</span> <span style=\"" + css + "\">");
  if (!tab->First) WriteLeader(*tab, format);
  return true;
}

std::string TWalk::LineBox(int par, const TRightTab& tab) {
  constexpr char16_t Breaks[] = {scColumnBreak, scLineBreak, scPageBreak, 0};
  const bool firstLine = doc_.Pars[par]->GetText().find_first_of(Breaks) > static_cast<size_t>(tab.Offset);
  const TParFormat& format = doc_.Pars[par]->Format;
  const int32_t indent = format[ppFirstIndent];
  std::string line = "display:block;display:flex;align-items:flex-end;align-items:last baseline";
  std::string text = "flex:1;min-width:25%;overflow:hidden";
  if (tab.Width > 0) line += ";max-width:" + LengthInText(tab.Width);
  if (!firstLine && indent != 0) line += ";text-indent:0";
  // Else what stands out of the line would be cut off.
  if (format[ppLineSpacing] < 0) text += ";margin-block:-.3em;padding-block:.3em";
  if (firstLine && indent < 0)
    text += ";margin-left:" + LengthInText(indent) + ";padding-left:" + LengthInText(-indent);
  return "<span style=\"" + line + "\"><span style=\"" + text + "\">";
}

// It is as long as the column, takes no room in it, and is cut off where that ends. Those who don't know "flex" mustn't
// understand its margin either.
void TWalk::WriteLeader(const TRightTab& tab, const TCharFormat& format) {
  constexpr const char* Lines[] = {"",          "2px dotted", "2px dashed", "1px solid",
                                   "1px solid", "2px dotted", "2px dotted"};
  std::string line = Lines[std::min<size_t>(tab.Leader, std::size(Lines) - 1)];
  if (line.empty() && format[cpUnderline] > ulNone) line = "1px solid";
  if (line.empty()) return;
  const std::string side = tab.First ? "right" : "left";
  Put(format, "<span style=\"display:inline-flex;width:100%;margin-" + side + ":calc(-100%);border-bottom:" + line +
                  "\"></span>");
}

}  // namespace html
