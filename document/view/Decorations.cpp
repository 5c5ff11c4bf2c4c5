// What lies under, over and round the text of a line: shading, highlights, the selection, pictures in the text,
// underlines, borders, spelling marks.
#include <algorithm>
#include <array>
#include <numeric>

#include "document/layout/LineItems.h"
#include "document/model/BorderThickness.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/BorderLines.h"
#include "document/view/PagePainter.h"
#include "document/view/SelectionQueries.h"
#include "document/view/ShapeDrawing.h"
#include "document/view/SpellWatcher.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Tables.h"
#include "platform/Look.h"

namespace {

// Cuts off the fraction: 12 percent of 15 is 1. Callers that need a visible line set a minimum
// themselves.
int Percent(int length, double percent) { return static_cast<int>(length * percent / 100); }

// What is as wide as the paragraph is drawn once for each row. A section break alone stands in the row of other text.
bool StartsRow(const TLine& line) {
  // Of the lines beside a shape, only the one that starts the row counts; otherwise shading and
  // borders would be drawn twice at the same height. A drop cap's line leaves this to the line
  // next to it.
  return line.FirstCode != scSectionBreak && !line.Has(lfDropCapLine) &&
         (line.Has(lfRowStart) || !line.Has(lfBesideShape));
}

// Measures of an underline: percentages of the font's ascent, with the least number of pixels.
struct TStroke {
  int MinTop;
  double Top;  // below the baseline
  int MinThickness;
  double Thickness, BoldThickness;
};
// With an ascent of 20, a single line lies 2 pixels below the baseline and is 1 thick, or 2 in
// bold.
constexpr TStroke SingleStroke{1, 12, 1, 7, 11}, DoubleStroke{1, 6.8, 1, 3.3, 5.3}, ThickStroke{1, 7, 2, 12, 12},
    PatternStroke{1, 12, 1, 7, 9}, HeavyPatternStroke{1, 8, 2, 11, 13}, WaveStroke{0, 12, 1, 3, 4},
    HeavyWaveStroke{0, 12, 2, 5, 6}, DoubleWaveStroke{0, 10, 1, 3, 4};

const TStroke& GetStroke(int32_t kind) {
  switch (kind) {
    case ulDouble:
      return DoubleStroke;
    case ulThick:
      return ThickStroke;
    case ulDotted:
    case ulDash:
    case ulDotDash:
    case ulDotDotDash:
    case ulLongDash:
      return PatternStroke;
    case ulDottedHeavy:
    case ulDashHeavy:
    case ulDotDashHeavy:
    case ulDotDotDashHeavy:
    case ulLongDashHeavy:
      return HeavyPatternStroke;
    case ulWave:
      return WaveStroke;
    case ulWaveHeavy:
      return HeavyWaveStroke;
    case ulDoubleWave:
      return DoubleWaveStroke;
    default:
      return SingleStroke;
  }
}

// Lengths of strokes and gaps in turn; empty for a solid line.
std::vector<int> GetDashes(int32_t kind, int ascent, int thickness) {
  // With an ascent of 20 a dash is 12 long and a dot 2. The minimums keep the pattern recognizable
  // in small type.
  const int dash = std::max(7, Percent(ascent, 60)), dot = std::max(2, Percent(ascent, 12));
  switch (kind) {
    case ulDotted:
    case ulDottedHeavy:
      return {std::max(2, thickness), std::max(2, thickness)};  // narrower ones run together on paper
    case ulDash:
    case ulDashHeavy:
      return {dash, std::max(2, Percent(ascent, 15))};
    case ulLongDash:
    case ulLongDashHeavy:
      return {std::max(18, Percent(ascent, 130)), std::max(5, Percent(ascent, 35))};
    case ulDotDash:
    case ulDotDashHeavy:
      return {dash, dot, dot, dot};
    case ulDotDotDash:
    case ulDotDotDashHeavy:
      return {dash, dot, dot, dot, dot, dot};
    default:
      return {};
  }
}

// The format of a character of the line. The paragraph isn't searched from its beginning.
TCharFormat FormatAt(const TDocLayout& doc, const TLine& line, int at) {
  TCharFormat format = doc.GetLineFormat(line.StartFormat);
  // Goes on until the character at this index has been passed, so tags directly before it still
  // count. For index 3, a text of 3 leaves 0, a following tag of length 0 is applied, and the next
  // text ends the loop.
  for (int32_t unit = line.FirstUnit; unit < line.EndUnit() && at >= 0;) {
    const TContentItem item = LineItemAt(line, unit);
    unit = item.EndUnit();
    at -= item.Length();
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
  }
  return format;
}

}  // namespace

// A page or column break before the paragraph's text, which has its ground and its frame where it stands.
static bool IsBreakInFront(const TLine& line) {
  return line.IsBreakOnly() && !line.IsLastOfPar() && line.Par->OnlyBreaksBefore(line.FirstChar);
}

// Collects the rectangle in fills and doesn't paint it. The frame comes from GetParFrame, as for
// borders, so that both cover the same area.
void TPagePainter::AddParShading(const TPlace& place, TFills& fills) const {
  const TDocColor shading = place.Line.Par->Format[ppShading];
  if (shading == AutoColor || shading == Unset || !StartsRow(place.Line) || IsBreakInFront(place.Line)) return;
  bool first, last;
  const auto color = static_cast<TColor>(shading);
  fills.push_back({GetParFrame(place, first, last), place.Dimmed ? LightenColor(color) : color});
}

// What is painted later lies over what came before: highlights, then field shading, and the
// pictures in the text at the end. The flags of line and paragraph spare a walk through the
// content where there is nothing to find. Shading of fields and the selection belong to the screen
// and are left out on paper.
void TPagePainter::PaintBackground(const TPlace& place) {
  const TLine& line = place.Line;
  if (line.Has(lfHighlight)) PaintHighlights(place);
  if (OnScreen() && !doc_.PrintPreview && GlobalOptions.View.FldShading != fsNever && line.Has(lfFieldShading))
    PaintFieldShading(place);
  if (OnScreen()) {
    AddSelectedText(place);
    PaintParMarks(place);
  }
  if (line.Par->Has(pfInlineShapes | pfHorizontalRule)) PaintInlineShapes(place);
}

void TPagePainter::AddParLines(const TPlace& place, TFills& fills) const {
  const TParFormat& format = place.Line.Par->Format;
  if (!StartsRow(place.Line) || IsBreakInFront(place.Line)) return;
  if (format[ppTabs] > 0) {
    for (const TTabStop& stop : TabManager->GetTable(format[ppTabs])) {
      if (stop.Kind != tkBar) continue;
      const int x = place.X + doc_.TwipsToPixelsX(stop.Position);
      // A bar tab is a vertical line of 20 twips, which is one point, but at least a pixel wide.
      // It takes the full height of the line, so that the pieces of successive lines join.
      fills.push_back({{x, place.Top, x + std::max(1, doc_.TwipsToPixelsX(20)), place.Top + place.Height},
                       AutoTextColor(place.Dimmed)});
    }
  }
  if (format[ppBorders] > 0) AddParBorders(place, fills);
}

void TPagePainter::PaintDecorations(const TPlace& place) {
  if (OnScreen() && !doc_.PrintPreview && !place.Dimmed) PaintSpellMarks(place);
}

// --- Paragraphs that share borders or shading stand in one frame

RECT TPagePainter::GetParFrame(const TPlace& place, bool& first, bool& last) const {
  const TLine& line = place.Line;
  const TPar& par = *line.Par;
  const TParFormat& format = par.Format;
  const TBorderSet& borders = GetBorderSet(format[ppBorders]);
  // How far a border stands outside the text, in twips: its thickness and its distance. An
  // invisible one takes no room.
  const auto reach = [&](TBorderSide side) {
    return borders[side].IsVisible() ? BorderThickness(borders[side]) + borders[side].Space : 0;
  };
  const int index = par.GetIndex();
  int firstPar, lastPar;
  // Neighbouring paragraphs of a group share one frame. With borders the border group decides,
  // otherwise the shading group; the frame's top and bottom are then trimmed just at the first and
  // last paragraph of the group.
  if (format[ppBorders] > 0) {
    doc_.GetBorderGroupRange(index, firstPar, lastPar);
  } else {
    doc_.GetShadingGroupRange(index, firstPar, lastPar);
  }

  const TBox& box = *line.Box;
  // A hanging first line widens the frame, an indented one doesn't narrow it: with a left indent
  // of 720, a first indent of -360 gives 360, and one of 360 leaves 720.
  const int32_t left = format[ppLeftIndent] + std::min(0, format[ppFirstIndent]) - reach(sideLeft);
  const int32_t right = box.Width() - box.Margins.left - box.Margins.right - format[ppRightIndent] + reach(sideRight);
  RECT frame{place.X + doc_.TwipsToPixelsX(left), place.Top, place.X + doc_.TwipsToPixelsX(right),
             place.Top + place.Height};
  // In draft view the frame is kept within the box, whatever the indents and borders ask for.
  if (doc_.IsDraft()) {
    const int boxLeft = place.X - box.PixelMargins.left;
    frame.left = std::max<int>(frame.left, boxLeft);
    frame.right = std::min<int>(frame.right, boxLeft + box.PixelRect.right - box.PixelRect.left);
  }
  const int32_t above = line.GetSpaceAbove();
  // The drop cap's own line gets no frame, so the line beside it takes the part of the first one.
  const bool dropCapFirst = line.Index == 1 && par.Lines[0]->Has(lfDropCapLine);
  const bool firstLine = par.OnlyBreaksBefore(line.FirstChar) || dropCapFirst || line.Has(lfFirstRow);
  const bool lastLine = line.IsLastOfPar() || line.Has(lfLastRow);
  first = firstLine && index == firstPar;
  last = lastLine && index == lastPar;
  if (first) {
    const TBorder& top = borders[sideTop];
    const int border = top.IsVisible() ? doc_.TwipsToPixelsY(top.Space) + MeasureBorder(doc_, top).Thickness() : 0;
    // The space above the paragraph stays outside the frame, except for what the top border needs.
    // With 12 pixels above and a border of 5 the frame starts 7 lower; with 3 above it starts at
    // the top of the line, never higher.
    frame.top = std::max<int>(frame.top, frame.top + doc_.TwipsToPixelsY(above) - border);
  }
  // The space after the paragraph stays outside too. Lines that aren't last keep their full
  // height, so the frame has no gaps between them.
  if (last) frame.bottom = place.Top + doc_.TwipsToPixelsY(line.Height - par.SpaceAfter);
  return frame;
}

void TPagePainter::AddParBorders(const TPlace& place, TFills& fills) const {
  bool first, last;
  const RECT frame = GetParFrame(place, first, last);
  const TLine& line = place.Line;
  const TBorderSet& borders = GetBorderSet(line.Par->Format[ppBorders]);
  // A side that isn't shown here gets an empty set of lines, so the loops below need no further
  // conditions.
  const auto sideOf = [&](TBorderSide side, bool shown = true) {
    return shown ? MeasureBorder(doc_, borders[side]) : TBorderLines();
  };
  // The line between paragraphs belongs above the first text line of each paragraph of the group
  // but the first, which has the top border instead.
  const bool startsPar =
      line.Par->OnlyBreaksBefore(line.FirstChar) || (line.Index == 1 && line.Par->Lines[0]->Has(lfDropCapLine));
  const TBorderLines left = sideOf(sideLeft), right = sideOf(sideRight), top = sideOf(sideTop, first),
                     bottom = sideOf(sideBottom, last), between = sideOf(sideBetween, !first && startsPar);

  const auto add = [&](TBorderSide side, const RECT& rect) {
    const TBorder& border = borders[side];
    const bool automatic = place.Dimmed || border.Color == AutoColor, down = side == sideLeft || side == sideRight;
    // Patterned styles keep their pattern, the others are filled as plain lines. The last value is
    // where the pattern starts: for vertical lines at the top of the paragraph and not of this
    // text line, so that dashes run on from one line to the next.
    fills.push_back({rect, automatic ? AutoTextColor(place.Dimmed) : ColorManager->AdaptColor(border.Color),
                     HasPattern(border.Style) ? border.Style : int32_t{bsSingle}, down,
                     down ? place.Top - doc_.TwipsToPixelsY(line.Top) : static_cast<int>(frame.left)});
  };
  // In a corner, the lines of two sides meet when both have as many.
  const auto across = [&](const TBorderLines& own, TBorderSide side, int i, int y1, int y2) {
    // With equal numbers of lines, line i reaches out to line i of the neighbouring side, which
    // gives nested rectangles. Otherwise it runs to the edge of the frame.
    const int from = left.Count == own.Count ? left.Outer(i) : 0, to = right.Count == own.Count ? right.Outer(i) : 0;
    add(side, {frame.left + from, y1, frame.right - to, y2});
  };
  const auto down = [&](const TBorderLines& own, TBorderSide side, int i, int x1, int x2) {
    // Vertical lines start below the horizontal line they meet, so the corner isn't filled twice.
    // If the numbers differ, they start below the whole top border and end above the whole bottom
    // one.
    const int from = top.Count == own.Count ? top.Inner(i) : top.Thickness();
    const int to = bottom.Count == own.Count ? bottom.Inner(i) : bottom.Thickness();
    add(side, {x1, frame.top + from, x2, frame.bottom - to});
  };
  for (int i = 0; i < top.Count; i++) across(top, sideTop, i, frame.top + top.Outer(i), frame.top + top.Inner(i));
  for (int i = 0; i < bottom.Count; i++)
    across(bottom, sideBottom, i, frame.bottom - bottom.Inner(i), frame.bottom - bottom.Outer(i));
  for (int i = 0; i < left.Count; i++) down(left, sideLeft, i, frame.left + left.Outer(i), frame.left + left.Inner(i));
  for (int i = 0; i < right.Count; i++)
    down(right, sideRight, i, frame.right - right.Inner(i), frame.right - right.Outer(i));
  // These lines stand between the left and right borders and don't cross them.
  for (int i = 0; i < between.Count; i++) {
    add(sideBetween, {frame.left + left.Thickness(), frame.top + between.Outer(i), frame.right - right.Thickness(),
                      frame.top + between.Inner(i)});
  }
}

// --- Under some characters

int TPagePainter::GetInkEnd(const TLine& line) const {
  // Looks backwards from the end of the line for the first character that shows. Blanks where the
  // line wraps and codes from scParEnd to scPageBreak are passed over; if nothing else is there,
  // the result is 0. Highlights, strikes and underlines are cut off here, so they don't run out
  // into the margin.
  int end = line.CharCount;
  for (int32_t unit = line.EndUnit(); end > 0 && unit > line.FirstUnit;) {
    const TContentItem item = line.Par->Content.ItemBefore(unit);
    unit = item.Unit;
    if (item.Length() == 0) continue;
    const char16_t code = item.IsText() ? item.Text.back() : item.PlainText();
    // Blanks at the end of a paragraph were typed on purpose.
    const bool blank = code == u' ' && !line.IsLastOfPar();
    if (!blank && (code < scParEnd || code > scPageBreak)) break;
    end--;
  }
  return end;
}

RECT TPagePainter::GetHighlightRect(const TPlace& place, int from, int to) const {
  const TLine& line = place.Line;
  const TPar& par = *line.Par;
  const TParFormat& format = par.Format;
  const int above = doc_.TwipsToPixelsY(line.GetSpaceAbove());
  int top = place.Top, height = place.Height;
  // An exact line height is stored as a negative spacing with multiple 0.
  const bool exact = format[ppLineSpacingMultiple] == 0 && format[ppLineSpacing] < 0;
  if (exact) {
    // The surplus of an exact height lies above the text. If the height comes to 32 pixels and the
    // text needs 20, the colour starts 12 lower; if the text needs more than there is, nothing is
    // shifted.
    top += std::max(0, doc_.TwipsToPixelsY(-format[ppLineSpacing]) - Pixels(line.TextAscent + line.Descent));
  }
  const bool single = format[ppLineSpacingMultiple] == 1 && format[ppLineSpacing] == 240;
  // Wider spacing and space after the paragraph are left uncoloured below the text. Single spacing
  // without extra space keeps the full height, so that the colour of neighbouring lines joins.
  if (!single || above > 0 || (line.IsLastOfPar() && line.Par->SpaceAfter > 0)) {
    height = std::min(height, Pixels(line.Ascent + line.Descent) + above);
  }
  // Beside a picture the colour is as high as the text.
  const int bottom = top + height;
  top += above + (exact ? 0 : Pixels(line.Ascent - line.TextAscent));
  return {place.X + Pixels(line.Positions[from]), top, place.X + Pixels(line.Positions[to]), bottom};
}

void TPagePainter::PaintHighlights(const TPlace& place) {
  const TLine& line = place.Line;
  const int end = GetInkEnd(line);
  TDocColor color = doc_.GetLineFormat(line.StartFormat)[cpHighlight];
  int from = 0, at = 0;
  // Paints the stretch from the last change of colour up to the present character, as far as there
  // is ink. An empty stretch, as between two tags in a row, is skipped.
  const auto paint = [&] {
    const int to = std::min(at, end);
    if (color == AutoColor || color == Unset || from >= to) return;
    const auto shown = static_cast<TColor>(color);
    Fill(GetHighlightRect(place, from, to), place.Dimmed ? LightenColor(shown) : shown);
  };
  for (int32_t unit = line.FirstUnit; unit < line.EndUnit();) {
    const TContentItem item = LineItemAt(line, unit);
    unit = item.EndUnit();
    if (item.IsTag(cpHighlight)) {
      // The stretch so far is painted before the new colour is taken over. The last one has no tag
      // behind it and is painted after the loop.
      paint();
      from = at;
      color = static_cast<TDocColor>(item.Value);
    }
    at += item.Length();
  }
  paint();
}

bool IsFieldSelected(TDocView& doc, const TField& field) {
  const TFragment range = doc.GetFieldRange(field);
  // Without a selection the caret decides, and standing at either edge of the field counts as
  // inside.
  if (!doc.HasSelection()) return PosInFragmentClosed(doc.Caret, range);
  return std::any_of(doc.Selection.begin(), doc.Selection.end(),
                     [&](const TFragment& part) { return IntersectFragments(part, range).has_value(); });
}

void TPagePainter::PaintFieldShading(const TPlace& place) {
  TLine& line = place.Line;
  bool shaded = false;
  if (line.Par->Has(pfFields) || !doc_.Fields.IsEmpty()) {
    TFragment own = line.GetFragment();
    if (line.Par->GetChar(own.End.Offset - 1) == scSectionBreak) own.End.Offset--;  // it may reach beyond the page
    for (TField* field : doc_.CollectFields(own, fkField)) {
      if (field->Type == ftSymbol || field->Type == ftHyperlink) continue;
      const std::optional<TFragment> part = IntersectFragments(doc_.GetFieldRange(*field), own);
      if (!part) continue;
      // Set before asking whether the field is selected: the line does have a field to shade, even
      // if not at the moment.
      shaded = true;
      if (GlobalOptions.View.FldShading == fsSelected && !IsFieldSelected(doc_, *field)) continue;
      constexpr TColor Grey = 0xC0C0C0;
      Fill(GetHighlightRect(place, part->Start.Offset - line.FirstChar, part->End.Offset - line.FirstChar),
           ColorManager->AdaptColorOver(place.Dimmed ? LightenColor(Grey) : Grey, place.Ground));
    }
  }
  // No field to shade touches this line, so the flag is taken away and PaintBackground doesn't
  // come here for it next time.
  if (!shaded) line.Flags &= ~uint32_t{lfFieldShading};
}

void TPagePainter::AddSelectedText(const TPlace& place) {
  const TLine& line = place.Line;
  // Text of headers and footers is passed over unless highlightsText_ is set.
  if (!highlightsText_ && doc_.GetStory(line.Par->GetIndex()) == stHeadersFooters) return;
  const TCellBox* cell = line.Box->GetCellBox();
  for (int layer = 0; layer < HighlightCount; layer++) {
    const TCompoundFragment* ranges = highlights_[static_cast<size_t>(layer)];
    // A cell that is selected as a whole isn't marked again piece by piece through its text.
    if (!ranges || (cell && IsCellSelected(*cell, layer))) continue;
    // When list numbers are selected, the selection stands for them and the text isn't marked.
    if (layer == hlSelection && doc_.StateFlags[sfListNumberSelection]) continue;
    int first, last;
    if (!line.FindSelectedFragments(*ranges, first, last)) continue;
    if (layer == hlSelection && IsSingleObjectSelected(doc_)) continue;  // it has a frame of its own
    for (int i = first; i <= last; i++) {
      const std::optional<TFragment> part = IntersectFragments((*ranges)[i], line.GetFragment());
      if (!part) continue;
      const int left = place.X + line.GetPixelX(part->Start.Offset - line.FirstChar);
      const int right = place.X + line.GetPixelX(part->End.Offset - line.FirstChar);
      // At least 2 pixels wide, so that a part without width can still be seen.
      AddHighlight(layer, {left, place.Top, std::max(left + 2, right), place.Top + place.Height});
    }
  }
}

void TPagePainter::PaintInlineShapes(const TPlace& place) {
  const TLine& line = place.Line;
  const TPar& par = *line.Par;
  // The raised position of the text applies to pictures as well. It starts with the format of the
  // line and follows the tags, so a picture uses the last value before it.
  int32_t raised = doc_.GetLineFormat(line.StartFormat)[cpOffset];
  int at = 0;
  for (int32_t unit = line.FirstUnit; unit < line.EndUnit();) {
    const TContentItem item = LineItemAt(line, unit);
    unit = item.EndUnit();
    if (item.IsTag(cpOffset)) raised = static_cast<int32_t>(item.Value);
    TShape* shape = item.IsTag(tkShape) ? TShape::FromHandle(item.Value) : nullptr;
    if (shape) {
      SIZE size = shape->GetSize();
      if (par.Has(pfGenerated)) {
        // In a generated paragraph the picture's own size doesn't count but its natural size times
        // the scale in percent: 200 at a scale of 50 becomes 100.
        size = {MulDiv(shape->Props.NaturalWidth, par.PictureScale, 100),
                MulDiv(shape->Props.NaturalHeight, par.PictureScale, 100)};
      }
      const int left = place.X + Pixels(line.Positions[at]);
      // The picture stands on the baseline, moved up by the offset in points, 20 twips each. An
      // unset offset counts as none.
      const int bottom = place.Baseline - (raised == Unset ? 0 : doc_.TwipsToPixelsY(20 * raised));
      const RECT rect{left, bottom - doc_.TwipsToPixelsY(size.cy), left + doc_.TwipsToPixelsX(size.cx), bottom};
      DrawShape(*shape, dc_, rect, OnScreen(), place.Dimmed, place.Ground);
      // DrawShape worked on the same device context, so it is set up again before more is drawn.
      PrepareContext();
      // A generated paragraph gets the index -1, so its pictures aren't taken for the selected
      // object of the document.
      const TFragment own = MakeCharFragment(par.Has(pfGenerated) ? -1 : par.GetIndex(), line.FirstChar + at);
      if (highlights_[hlSelection] && IsSingleObjectSelected(doc_) && doc_.Selection[0].Start == own.Start) {
        for (const RECT& bar : GetSelectionFrame(*shape, rect)) {
          Fill(bar, PaletteColor(crPaper));  // a tint alone would be lost on a photograph
          Frame(bar, 1, Look().Accent);
          AddHighlight(hlSelection, bar);
        }
      }
    }
    at += item.Length();
  }
}

// --- Over and under the letters

void TPagePainter::PaintStrike(const TPlace& place, int from, int to, int baseline, int ascent) {
  to = std::min(to, GetInkEnd(place.Line));
  if (from >= to) return;
  const bool twice = format_[cpDoubleStrikeout] == 1;
  const int thickness = std::max(1, Percent(ascent, 7));
  // With an ascent of 20 a single strike starts 6 above the baseline. A double one starts 8 above
  // it, and the second stroke follows two thicknesses lower, which leaves a gap as wide as a
  // stroke.
  int top = baseline - ascent + Percent(ascent, twice ? 60 : 70);
  const int left = place.X + Pixels(place.Line.Positions[from]), right = place.X + Pixels(place.Line.Positions[to]);
  const bool relief = format_[cpEmboss] == 1 || format_[cpEngrave] == 1;  // white letters show by their shadow only
  const COLORREF color = relief && format_[cpColor] == White ? AutoTextColor(place.Dimmed) : color_;
  for (int stroke = 0; stroke < (twice ? 2 : 1); stroke++, top += 2 * thickness) {
    Fill({left, top, right, top + thickness}, color);
  }
}

// Neighbouring runs that look alike get one line, at the place and as thick as the largest letters want it; it is bold
// only where all letters are.
void TPagePainter::AddUnderline(const TPlace& place, int from, int to, int baseline, int ascent) {
  if (!underlines_.empty()) {
    TUnderlineRun& last = underlines_.back();
    const auto same = [&](TCharProp prop) { return last.Format[prop] == format_[prop]; };
    const bool subscript = format_[cpVertPos] == vpSubscript, lastSubscript = last.Format[cpVertPos] == vpSubscript;
    // Runs are joined only if they touch and agree in everything listed here; size and boldness
    // may differ. A subscript isn't joined to other text, as its line lies elsewhere.
    const bool together = last.To == from && same(cpUnderline) && same(cpUnderlineColor) && same(cpColor) &&
                          same(cpHighlight) && same(cpOffset) && subscript == lastSubscript;
    if (together) {
      last.To = to;
      // Worked out before the format may be replaced by that of larger letters, and written back
      // after it. Bold text of ascent 20 followed by plain text of 30 gives a line for 30 that
      // isn't bold.
      const bool bold = last.Format[cpBold] == 1 && format_[cpBold] == 1;
      if (ascent > last.Ascent) {
        last.Baseline = baseline;
        last.Ascent = ascent;
        last.Format = format_;
      }
      last.Format[cpBold] = bold ? 1 : 0;
      return;
    }
  }
  underlines_.push_back({from, to, baseline, ascent, format_});
}

void TPagePainter::PaintUnderlines(const TPlace& place) {
  if (underlines_.empty()) return;
  const TLine& line = place.Line;
  const int end = GetInkEnd(line);
  for (TUnderlineRun& run : underlines_) {
    // GetTextColor isn't given a format, so the format of the run has to be in place before it is
    // called.
    format_ = run.Format;
    const TDocColor own = run.Format[cpUnderlineColor];
    const COLORREF color =
        own == AutoColor || own == Unset || place.Dimmed ? GetTextColor(place) : ColorManager->AdaptColor(own);
    run.To = std::min(run.To, end);
    // Works from back to front: the shadow, then the grey edge of raised or sunken letters, then
    // the line itself. It is shifted by the same amount as the relief, up and left for embossed
    // text, down and right for engraved.
    const auto paint = [&](int from, int to) {
      if (from >= to) return;
      const int x1 = place.X + Pixels(line.Positions[from]), x2 = place.X + Pixels(line.Positions[to]);
      const int effect = std::max(1, Percent(run.Ascent, 4));
      if (run.Format[cpShadow] == 1) {
        PaintUnderline(run, x1 + effect, x2 + effect, run.Baseline + effect, ColorManager->AdaptColor(0xC0C0C0));
      }
      const int side = run.Format[cpEmboss] == 1 ? -1 : run.Format[cpEngrave] == 1 ? 1 : 0;
      const int relief = side * std::max(1, Percent(run.Ascent, 2.5));
      if (relief != 0) PaintUnderline(run, x1, x2, run.Baseline, ColorManager->AdaptColor(0x808080));
      PaintUnderline(run, x1 + relief, x2 + relief, run.Baseline + relief, color);
    };
    if (run.Format[cpUnderline] != ulWords) {
      paint(run.From, run.To);
      continue;
    }
    const std::u16string text = line.Par->GetText();
    // Blanks and codes below 12 interrupt the line when only words are underlined.
    const auto isWord = [&](int at) {
      const char16_t code = text[static_cast<size_t>(line.FirstChar + at)];
      return code >= 12 && !BlankChars.Contains(code);
    };
    // Each round takes one word and skips the character that ended it. In "to be" the lines go
    // from 0 to 2 and from 3 to 5; a second blank in a row gives an empty stretch, which paint
    // ignores.
    for (int from = run.From, to; from < run.To; from = to + 1) {
      for (to = from; to < run.To && isWord(to); to++) continue;
      paint(from, to);
    }
  }
}

void TPagePainter::PaintUnderline(const TUnderlineRun& run, int x1, int x2, int y, COLORREF color) {
  const int32_t kind = run.Format[cpUnderline];
  const int ascent = run.Ascent;
  const TStroke& stroke = GetStroke(kind);
  // Positions and thickness grow with the ascent and have a minimum in pixels, so that the line
  // doesn't vanish or touch the baseline in small type.
  const int top = y + std::max(stroke.MinTop, Percent(ascent, stroke.Top));
  const double share = run.Format[cpBold] == 1 ? stroke.BoldThickness : stroke.Thickness;
  const int thickness = std::max(stroke.MinThickness, Percent(ascent, share));
  const bool doubleWave = kind == ulDoubleWave;
  if (kind == ulWave || kind == ulWaveHeavy || doubleWave) {
    // Rounded up to an even number, so that both halves of a wave are equally long: an ascent of
    // 30 gives 5, which becomes 6.
    const int period = (std::max(4, Percent(ascent, doubleWave ? 20 : 18)) + 1) / 2 * 2;
    const TWave wave{thickness, std::max(1, Percent(ascent, doubleWave ? 4 : 6)), period, 0};
    DrawWaveLine(dc_, x1, x2, top, color, wave);
    if (doubleWave) DrawWaveLine(dc_, x1, x2, top + std::max(2, Percent(ascent, 10)), color, wave);
    return;
  }
  const std::vector<int> dashes = GetDashes(kind, ascent, thickness);
  if (dashes.empty()) {
    Fill({x1, top, x2, top + thickness}, color);
    if (kind == ulDouble) {
      // Measured from the top of the first stroke. With an ascent of 40 in plain text, the strokes
      // are 1 thick and the second starts 6 lower.
      const int second = top + std::max(2, Percent(ascent, run.Format[cpBold] == 1 ? 16.3 : 15.5));
      Fill({x1, second, x2, second + thickness}, color);
    }
    return;
  }
  // The pattern begins at the same place for all runs, so that it goes on from one to the next.
  FillDashed({x1, top, x2, top + thickness}, false, 0, dashes, color);
}

void TPagePainter::PaintSpellMarks(const TPlace& place) {
  const TLine& line = place.Line;
  TPar& par = *line.Par;
  constexpr uint16_t Shown = scCheckWhileTyping | scUnderlineErrors;
  // Both options have to be on, hence the comparison with the whole mask. Generated paragraphs get
  // no marks.
  if ((GeneralOptions.SCFlags & Shown) != Shown || par.Has(pfGenerated)) return;
  // Text that hasn't been checked yet is handed to the watcher when it is about to be seen. Marks
  // may still be absent after that or come from an earlier generation, and then none are drawn.
  if (SpellWatcher && !par.IsSpellChecked(line.FirstChar, line.EndChar())) {
    SpellWatcher->CheckSpellingToPaint(doc_, line.GetFragment());
  }
  if (!par.Spelling || par.Spelling->Generation != SpellGeneration) return;
  for (const TSpellMark& mark : par.Spelling->Marks) {
    // Turns the mark's place in the paragraph into one in the line and cuts it there. In a line of
    // 40 characters that begins at 50, a mark from 45 to 55 covers 0 to 5; a mark on another line
    // gives an empty range.
    const int from = std::max(0, mark.From - line.FirstChar), to = std::min(mark.To - line.FirstChar, line.CharCount);
    if (from >= to || mark.Color == NoProofingMark) continue;
    if (SpellWatcher && SpellWatcher->IsPending(doc_, par.GetIndex(), mark)) continue;
    // The baseline depends on the font and position of the marked text, so its format is set up
    // before RunBaseline is asked.
    format_ = FormatAt(doc_, line, from);
    UseFormat(place);
    const int unit = std::max(1, ScaleFrom96Dpi(1));
    DrawWaveLine(dc_, place.X + line.GetPixelX(from), place.X + line.GetPixelX(to),
                 RunBaseline(place, font_) + std::max(2 * unit, Pixels(line.Descent) / 2),
                 ColorManager->AdaptColorOver(mark.Color, place.Ground), {unit, unit, 4 * unit, 0});
  }
}
