// What stands for characters that can't be seen, while formatting marks are shown.
#include <algorithm>

#include "document/model/FieldTypes.h"
#include "document/view/PagePainter.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

namespace {

TCharFormat BreakLabelFormat() {
  TCharFormat format = LabelCharFormat();
  format[cpSize] = 16;
  return format;
}

std::u16string GetBreakLabel(char16_t code, const TSection* section) {
  if (code == scPageBreak) return u"Saut de page";
  if (code == scColumnBreak) return u"Saut de colonne";
  static constexpr std::u16string_view Kinds[] = {u"Continu", u"Page suivante", u"Page paire", u"Page impaire"};
  // Without a section the label says "Page suivante". The clamp keeps a stray kind inside the
  // table, whose order must follow the constants from sbContinuous to sbOddPage.
  const int kind = section ? std::clamp(section->Format.BreakKind, int32_t{sbContinuous}, int32_t{sbOddPage}) : 1;
  return u"Saut de section (" + std::u16string(Kinds[kind]) + u")";
}

}  // namespace

// Dimming comes first, whatever the ground. The palette's colour is used as it is on the automatic
// ground, and checked for contrast on a shaded one.
COLORREF TPagePainter::MarkColor(const TPlace& place) const {
  if (place.Dimmed) return ColorManager->AdaptColor(0xC0C0C0);
  const COLORREF color = PaletteColor(crFormattingMarks);
  return place.Ground == AutoColor ? color : PickReadableTextColor(color, static_cast<COLORREF>(place.Ground));
}

void TPagePainter::PaintMark(const TPlace& place, int at, char16_t code) {
  const char16_t mark = FormattingMark(code);
  if (mark == 0) return;
  TSharedFont& font = *font_.Font;
  const int width = font.GetCharWidth(mark);
  const int32_t from = place.Line.Positions[at], room = place.Line.Positions[at + 1] - from;
  // Offsets are in measuring units here. Room 100 and width 40 start the mark 30 in; a mark wider
  // than its character gets a negative share and juts out on both sides. font_ belongs to the
  // current run, so UseFormat must have come before.
  DrawGlyphs(font, MarkColor(place), place.X, from + (room - width) / 2, RunBaseline(place, font_), {&mark, 1}, &width);
}

// "------ Saut de page ------": one or two rules, solid or dotted, on both sides of the label.
void TPagePainter::PaintBreakMark(const TPlace& place, int at, const TContentItem& item) {
  const char16_t code = item.PlainText();
  const std::u16string label =
      GetBreakLabel(code, item.Kind == tkSectionBreak ? TSection::FromHandle(item.Value) : nullptr);
  const TCharFormat format = BreakLabelFormat();
  TSharedFont& font = *GetFormatFont(format, false).Font;
  int32_t width = 0;
  for (const char16_t c : label) width += font.GetCharWidth(c);
  const COLORREF color = MarkColor(place);
  const int labelWidth = Pixels(width), from = place.X + Pixels(place.Line.Positions[at]);
  // At least 15 pixels stay on each side of the label, even where the break's own room is
  // narrower. With a label of 80 the room is 110, the left rule runs from 2 to 11 and the right
  // one from 99 to 108.
  const int room = std::max(Pixels(place.Line.Positions[at + 1] - place.Line.Positions[at]), labelWidth + 30);
  const int left = from + (room - labelWidth) / 2, middle = place.Baseline - Pixels(font.Ascent) * 35 / 100;
  DrawLabel(format, color, left, place.Baseline, label);
  const auto rule = [&](int x1, int x2, int y) {
    if (code == scPageBreak) {
      Fill({x1, y, x2, y + 1}, color);
    } else if (x1 < x2) {
      screen_->DrawPatternHLine(x1, x2 - 1, y, TServiceBitmap::Dots, color);
    }
  };
  // A section break gets two rules, one pixel above and one below the middle, as y steps by 2;
  // with a spread of 0 the loop runs once.
  const int spread = code == scSectionBreak ? 1 : 0;
  for (int y = middle - spread; y <= middle + spread; y += 2) {
    rule(from + 2, left - 4, y);
    rule(left + labelWidth + 4, from + room - 2, y);
  }
}

void TPagePainter::PaintLineBreakMark(const TPlace& place, int at) {
  const int u = std::max(1, Pixels(16)), x = place.X + Pixels(place.Line.Positions[at]) + 2 * u;
  const int y = place.Baseline - 3 * u;
  const COLORREF color = MarkColor(place);
  Fill({x + 7 * u, y - 5 * u, x + 8 * u, y + u}, color);
  Fill({x, y, x + 7 * u, y + u}, color);
  // The head of an arrow that points left: behind the shaft's tip, one unit high, come columns of
  // three and five units.
  for (int i = 1; i <= 2; i++) Fill({x + i * u, y - i * u, x + (i + 1) * u, y + (i + 1) * u}, color);
}

void TPagePainter::PaintTabMark(const TPlace& place, int at) {
  const int u = std::max(1, Pixels(16));
  const int from = place.X + Pixels(place.Line.Positions[at]), to = place.X + Pixels(place.Line.Positions[at + 1]);
  // One unit stays free at each side. With u = 1 a tab of 20 pixels gets an arrow of 9, one of 6
  // gets 4, and one of 5 gets none, as the head alone takes three.
  const int length = std::min(9 * u, to - from - 2 * u);
  if (length < 4 * u) return;
  const int x = (from + to - length) / 2, y = RunBaseline(place, font_) - Pixels(font_.Font->Ascent) * 3 / 10;
  const COLORREF color = MarkColor(place);
  Fill({x, y, x + length, y + u}, color);
  for (int i = 1; i <= 2; i++) {
    Fill({x + length - (i + 1) * u, y - i * u, x + length - i * u, y + (i + 1) * u}, color);
  }
}

// Index entries get a small flag, bookmarks a bracket at each end.
void TPagePainter::PaintFieldMark(const TPlace& place, int at, const TContentItem& item) {
  const TField* field = TField::FromHandle(item.Value);
  if (!field) return;
  const bool begins = item.Kind == tkFieldBegin;
  const int u = std::max(1, Pixels(16)), x = place.X + Pixels(place.Line.Positions[at]);
  // The marks are as high as the run's font, so font_ must be up to date before it is read.
  if (formatStale_) UseFormat(place);
  const int top = place.Baseline - Pixels(font_.Ascent), bottom = place.Baseline + Pixels(font_.Descent);
  if (!showMarks_) return;
  const COLORREF color = MarkColor(place);
  if (field->Kind == fkBookmark && !(field->Flags & ffHidden)) {
    // The arms of both brackets point to the marked text: with u = 1 the first has its bar at x -
    // 2 and arms reaching x + 1, the second its bar at x + 1 and arms from x - 1.
    const int bar = begins ? x - 2 * u : x + u;
    Fill({bar, top, bar + u, bottom}, color);
    const int arm = begins ? bar : bar - 2 * u;
    Fill({arm, top, arm + 3 * u, top + u}, color);
    Fill({arm, bottom - u, arm + 3 * u, bottom}, color);
  } else if (begins && field->IsField(ftXE)) {
    Fill({x - u, top, x, bottom}, color);
    // Rows of 3, 2 and 1 units, the widest on top, to the left of the pole.
    for (int i = 0; i < 3; i++) Fill({x - (4 - i) * u, top + i * u, x - u, top + (i + 1) * u}, color);
  }
}

void TPagePainter::PaintParMarks(const TPlace& place) {
  const TLine& line = place.Line;
  const TPar& par = *line.Par;
  if (par.Has(pfGenerated) || doc_.PrintPreview) return;
  const int text = place.X + line.GetPixelX(0);
  const int middle = place.Baseline - Pixels(line.TextAscent) * 3 / 10;
  const TParFormat& format = par.Format;
  // The small square tells of paragraph settings that the text itself doesn't show; the
  // paragraph's first line alone carries it.
  if (showMarks_ && line.Index == 0 && GeneralOptions.FlagsDOn & goMarkPageRules &&
      (format[ppKeepWithNext] == 1 || format[ppKeepTogether] == 1 || format[ppPageBreakBefore] == 1 ||
       format[ppSuppressLineNumbers] == 1)) {
    const int side = std::max(1, doc_.TwipsToPixelsY(60));
    const int left = text - 3 * side, top = middle - side / 2;
    Fill({left, top, left + side, top + side}, MarkColor(place));
  }

  const int index = par.GetIndex();
  const bool collapsed = format[ppCollapsed] > 0;
  // A collapsed heading keeps its button, an open one has it while it is doc_.HotHeading.
  if (!line.HasVisibleContent() || (!collapsed && doc_.HotHeading != &par) || !doc_.CanCollapseHeading(index)) return;
  RECT button = doc_.GetCollapseButton(line);
  const POINT origin = doc_.GetTextViewOrigin();
  OffsetRect(&button, origin.x, origin.y);
  const COLORREF red = ColorManager->AdaptColor(0xFF);
  const int unit = std::max(1, ScaleFrom96Dpi(1)), inset = (button.right - button.left) / 4;
  Fill(button, PaletteColor(crPaper));
  Frame(button, unit, red);
  const int x = (button.left + button.right - unit) / 2, y = (button.top + button.bottom - unit) / 2;
  Fill({button.left + inset, y, button.right - inset, y + unit}, red);
  // The upright bar turns the minus into a plus.
  if (collapsed) Fill({x, button.top + inset, x + unit, button.bottom - inset}, red);
}
