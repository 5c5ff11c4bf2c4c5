// The pages as text, indented like the tree of boxes. Twips; a line shows where its text begins and ends.
//
//   page 0 11905x16838
//     column 0,1417 11905x15421
//       text 1417,0 9071x552
//         0.0 "Un paragraphe." at 0 height 276 x 0-1093
#include "document/layout/DocLayout.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Measures.h"
#include "foundation/text/Encoding.h"

namespace {

// The first match wins, so the order matters: a cell with bfMergedRest is a "hidden cell" only
// because that flag is tested before bkCell.
const char* Name(const TBox& box) {
  if (box.Kind == bkTable) return "table";
  if (box.Has(bfRowEnd)) return "row end";
  if (box.Has(bfMergedRest)) return "hidden cell";
  if (box.Kind == bkCell) return "cell";
  if (box.Has(bfSectionArea)) return "section";
  if (box.Has(bfPageContainer)) return "column";
  if (box.Has(bfDropCap)) return "drop cap";
  if (box.Has(bfLineBox)) return "lines";
  // Indexed by Story, so the names must stand in the order of its values; one from StoryCount up
  // is shown as "box".
  static const char* const stories[] = {"text", "footnotes", "endnotes", "header or footer"};
  return box.Story < StoryCount ? stories[box.Story] : "box";
}

// Left and top, then width and height: edges 1417, 0, 10488, 552 give "1417,0 9071x552".
std::string Rect(const RECT& rect) {
  return std::to_string(rect.left) + "," + std::to_string(rect.top) + " " + std::to_string(rect.right - rect.left) +
         "x" + std::to_string(rect.bottom - rect.top);
}

void DumpLine(const TLine& line, const std::string& indent, std::string& out) {
  std::u16string text =
      line.Par->GetText().substr(static_cast<size_t>(line.FirstChar), static_cast<size_t>(line.CharCount));
  for (char16_t& c : text) {
    // Goes before the next test: 0xB6 is above 32 and stays, so a paragraph's end can be told from
    // the other control characters, which become 0xA4.
    if (c == scParEnd) c = 0xB6;
    if (c < 32) c = 0xA4;
  }
  // 25 + 3 + 12 units make 40 again, so a text of 41 is the first to be cut; one of 100 shows
  // units 0-24 and 88-99.
  if (text.size() > 40) text = text.substr(0, 25) + u"..." + text.substr(text.size() - 12);
  out += indent + std::to_string(line.Par->GetIndex()) + "." + std::to_string(line.Index) + " \"" + WideToUtf8(text) +
         "\" at " + std::to_string(line.Top) + " height " + std::to_string(line.Height) + " x " +
         std::to_string(line.GetTwipsX(0)) + "-" + std::to_string(line.GetTwipsX(line.CharCount));
  if (line.LineNumber > 0) out += " number " + std::to_string(line.LineNumber);
  if (line.Has(lfHyphenEnd)) out += " hyphen";
  if (line.Has(lfJoinedPrevious)) out += " joined";
  if (line.Has(lfBesideShape)) out += " beside shape";
  out += "\n";
}

void DumpBox(const TBox& box, const std::string& indent, std::string& out) {
  out += indent + Name(box) + " " + Rect(box.Bounds) + "\n";
  for (const TLine* line : box.Lines) DumpLine(*line, indent + "  ", out);
  for (const TBox* child : box) DumpBox(*child, indent + "  ", out);
}

}  // namespace

std::string TDocLayout::DumpPages(int from, int last) {
  std::string out;
  // The page last is included, and a last beyond the final page just ends the loop there; from
  // must not be negative, as it indexes Pages unchecked.
  for (int i = from; i <= last && i < PageCount(); i++) {
    const TPage& page = *Pages[static_cast<size_t>(i)];
    out +=
        "page " + std::to_string(i) + " " + std::to_string(page.Width()) + "x" + std::to_string(page.Height()) + "\n";
    for (const TBox* child : page) DumpBox(*child, "  ", out);
    for (const TShape* shape : page.Shapes) {
      out += "  shape " + Rect(shape->Rect) + "\n";
    }
  }
  return out;
}
