// The text of a line: letters with their effects, tabs, note marks, the numbers beside it.
#include <algorithm>

#include "document/layout/LineFormatter.h"
#include "document/layout/LineItems.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "document/view/PagePainter.h"
#include "document/view/SelectionQueries.h"
#include "foundation/managers/Measures.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "platform/Accents.h"
#include "platform/Nls.h"

namespace {

constexpr COLORREF DimmedText = 0xC0C0C0, ShadowColor = 0xC0C0C0, ReliefColor = 0x808080;
constexpr int32_t LineNumberStyle = 40;  // its id

// Properties hold numbers and may be Unset, so anything but 1 counts as off.
bool IsSet(const TCharFormat& format, TCharProp prop) { return format[prop] == 1; }

}  // namespace

// Settles once for a line what its painting needs: box, baseline, dimming and the ground that text
// colours are chosen against. The paragraph's own shading wins over the cell's, except in a drop
// cap's line.
TPagePainter::TPlace TPagePainter::PlaceLine(TLine& line, int x, int top, TDocColor cellShading) const {
  const TPar& par = *line.Par;
  const TDocColor shading = par.Format[ppShading];
  const bool shaded = shading != AutoColor && shading != Unset && !line.Has(lfDropCapLine);
  // Without blur and with a dim level of 0, lines outside SpotRange are greyed instead.
  const bool greySpot =
      doc_.IsSpotMode() && !(ViewOptions.Spotlight & soBlur) && SpotDimLevel(ViewOptions.Spotlight) == 0;
  const bool dimmed = OnScreen() && (IsParDimmed(doc_, par.GetIndex()) ||
                                     (greySpot && !IntersectFragments(line.GetFragment(), doc_.SpotRange)));
  return {line, x, top, line.GetPixelHeight(), top + doc_.GetBaseline(line), dimmed, shaded ? shading : cellShading};
}

// --- Fonts and colours

void TPagePainter::UseFormat(const TPlace& place) {
  // Works on a copy: a symbol's font must not get into format_, which goes on to the characters
  // behind it.
  TCharFormat format = format_;
  if (symbolFont_) format[cpFont] = static_cast<int32_t>(symbolFont_->Handle());
  const bool smallCaps = IsSet(format, cpSmallCaps) && !IsSymbolFormat(format);
  // Symbol formats keep their codes, since another case would pick another sign.
  capitals_ = smallCaps || (IsSet(format, cpAllCaps) && !IsSymbolFormat(format));
  font_ = GetFormatFont(format, false);
  // Without small capitals both fonts are the same, so PaintCapitals can serve plain capitals too.
  smallFont_ = smallCaps ? GetFormatFont(format, true) : font_;
  color_ = GetTextColor(place);
  formatStale_ = false;
}

COLORREF TPagePainter::GetTextColor(const TPlace& place) const {
  if (place.Dimmed) return ColorManager->AdaptColor(DimmedText);
  const TDocColor highlight = format_[cpHighlight];
  // A highlight lies over the shading, so it is the ground that counts.
  const TDocColor ground = highlight != AutoColor && highlight != Unset ? highlight : place.Ground;
  const TDocColor color = format_[cpColor];
  if (color != AutoColor && color != Unset) {
    // A chosen colour is adapted on the automatic ground alone; on a coloured one it is used
    // unchanged.
    return ground == AutoColor ? ColorManager->AdaptColor(color) : static_cast<COLORREF>(color);
  }
  return ground == AutoColor ? PaletteColor(crText)
                             : PickReadableTextColor(PaletteColor(crText), static_cast<COLORREF>(ground));
}

// Superscripts hang from the top of the full-sized letters, subscripts stand on their lowest point.
int TPagePainter::RunBaseline(const TPlace& place, const TFormatFont& font) const {
  int y = place.Baseline;
  // font.Ascent belongs to the full size, font.Font->Ascent to the font in use: with 12 and 8
  // pixels a superscript rises by 4.
  if (format_[cpVertPos] == vpSuperscript) y -= Pixels(font.Ascent - font.Font->Ascent);
  if (format_[cpVertPos] == vpSubscript) y += Pixels(font.Descent - font.Font->Descent);
  // Twenty twips make a point; a positive offset raises the text, as y grows downwards.
  if (format_[cpOffset] != Unset) y -= doc_.TwipsToPixelsY(20 * format_[cpOffset]);
  return y;
}

// --- Letters

// The context counts in measuring units for the length of the call.
void TPagePainter::DrawGlyphs(const TSharedFont& font, COLORREF color, int x, int32_t offset, int baseline,
                              std::u16string_view text, const int* advances) {
  SelectObject(dc_, font.Handle);
  SetTextColor(dc_, color);
  // The mode comes before the extents, which MM_TEXT would ignore. One pixel is then 16 *
  // MeasuringDpi / DpiX units, so 16 where both resolutions are equal, and advances keep fractions
  // of a pixel whose rounding would otherwise add up along the line.
  SetMapMode(dc_, MM_ANISOTROPIC);
  SetWindowExtEx(dc_, 16 * MeasuringDpi, 16 * MeasuringDpi, nullptr);
  SetViewportExtEx(dc_, doc_.DpiX, doc_.DpiY, nullptr);
  SetViewportOrgEx(dc_, origin_.x + x, origin_.y + baseline, nullptr);
  ExtTextOutW(dc_, offset, 0, 0, nullptr, text.data(), static_cast<UINT>(text.size()), advances);
  // MM_TEXT brings back the scale but not the origin, so that has to be set again.
  SetMapMode(dc_, MM_TEXT);
  SetViewportOrgEx(dc_, origin_.x, origin_.y, nullptr);
}

int TPagePainter::DrawLabel(const TCharFormat& format, COLORREF color, int x, int baseline, std::u16string_view text,
                            bool rightAligned) {
  TSharedFont& font = *GetFormatFont(format, false).Font;
  std::vector<int> advances;
  int32_t width = 0;
  for (const char16_t code : text) width += advances.emplace_back(font.GetCharWidth(code));
  // With rightAligned, x is the right edge: the text starts its own width to the left.
  DrawGlyphs(font, color, x, rightAligned ? -width : 0, baseline, text, advances.data());
  return Pixels(width);
}

// Some characters of the line, beginning with number `at`, with the effects of their format.
void TPagePainter::PaintGlyphs(const TPlace& place, int at, std::u16string_view text, const TFormatFont& font) {
  const TLinePositions& positions = place.Line.Positions;
  advances_.resize(text.size());
  bool blanks = false;
  for (size_t i = 0; i < text.size(); i++) {
    // The advances come from the line's positions, not from the font, so that glyphs land where
    // the layout put them.
    advances_[i] = positions.WidthAt(at + static_cast<int>(i));
    blanks |= text[i] >= 0x1680 && BlankChars.Contains(text[i]);
  }
  if (blanks) {  // many fonts lack them
    // The view doesn't own its characters, so blanks are replaced in a copy. From here text points
    // to scratch_, which must stay as it is until the last draw.
    scratch_ = text;
    for (char16_t& code : scratch_) {
      if (code >= 0x1680 && BlankChars.Contains(code)) code = u' ';
    }
    text = scratch_;
  }
  const int y = RunBaseline(place, font);
  const auto draw = [&](int dx, int dy, COLORREF color) {
    DrawGlyphs(*font.Font, color, place.X + dx, positions[at], y + dy, text, advances_.data());
  };

  const int height = Pixels(font.Font->Height);
  const bool outline = IsSet(format_, cpOutline);
  if (IsSet(format_, cpShadow)) {
    // A height of 50 pixels gives 2, and 3 with an outline, whose rim takes up room itself.
    const int distance = std::max(1, height * 4 / 100) + (outline ? 1 : 0);
    draw(distance, distance, ColorManager->AdaptColor(ShadowColor));
  }
  if (outline) {
    const int width = std::max(1, height * 2 / 100);
    // Eight copies around the place make the rim; the ninth, in the colour of the ground, hollows
    // it out.
    for (int dy = -width; dy <= width; dy += width) {
      for (int dx = -width; dx <= width; dx += width) {
        if (dx != 0 || dy != 0) draw(dx, dy, color_);
      }
    }
    draw(0, 0, place.Ground == AutoColor ? PaletteColor(crPaper) : static_cast<COLORREF>(place.Ground));
  } else if (IsSet(format_, cpEmboss) || IsSet(format_, cpEngrave)) {
    // Embossed letters stand up and to the left of their grey relief, engraved ones down and to
    // the right; with both set, embossing wins.
    const int distance = std::max(1, height * 2 / 100) * (IsSet(format_, cpEmboss) ? -1 : 1);
    draw(0, 0, ColorManager->AdaptColor(ReliefColor));
    draw(distance, distance, color_);
  } else {
    draw(0, 0, color_);
  }
}

void TPagePainter::PaintRun(const TPlace& place, int at, std::u16string_view text) {
  if (formatStale_) UseFormat(place);
  if (capitals_) {
    PaintCapitals(place, at, text);
  } else {
    PaintGlyphs(place, at, text, font_);
  }
  const int to = at + static_cast<int>(text.size());
  AddStrokes(place, at, to);
  if (!showMarks_) return;
  const bool blanks = GeneralOptions.FlagsDOn & goMarkBlanks;
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] == u'\u00A0' || (blanks && text[i] == u' ')) PaintMark(place, at + static_cast<int>(i), text[i]);
  }
}

// The lines through and under some characters.
void TPagePainter::AddStrokes(const TPlace& place, int from, int to) {
  const int baseline = RunBaseline(place, font_), ascent = Pixels(font_.Font->Ascent);
  if (IsSet(format_, cpStrikeout) || IsSet(format_, cpDoubleStrikeout)) PaintStrike(place, from, to, baseline, ascent);
  if (format_[cpUnderline] > ulNone) AddUnderline(place, from, to, baseline, ascent);
}

// In small capitals, what was a small letter is drawn with the smaller font, and so are its accents.
void TPagePainter::PaintCapitals(const TPlace& place, int at, std::u16string_view text) {
  std::u16string upper(text);
  // One code at a time, so upper keeps the length of text and its indices still fit the line's
  // positions.
  for (char16_t& code : upper) code = LCMapCharW(static_cast<LCID>(format_[cpLanguage]), LCMAP_UPPERCASE, code);
  for (size_t from = 0, to; from < text.size(); from = to) {
    // Neighbours of one size are drawn together: in "Ab1c", A and 1 take the full font, B and C
    // the small one, as a digit has no other case. An accent stays with the letter before it.
    const bool small = upper[from] != text[from];
    to = from + 1;
    while (to < text.size() && (IsAccent(text[to]) || (upper[to] != text[to]) == small)) to++;
    PaintGlyphs(place, at + static_cast<int>(from), std::u16string_view(upper).substr(from, to - from),
                small ? smallFont_ : font_);
  }
}

// --- A line

void TPagePainter::PaintText(const TPlace& place) {
  const TLine& line = place.Line;
  if (!line.Par->Has(pfGenerated)) {
    if (line.ShowsListNumber()) PaintListNumber(place);
    if (line.LineNumber > 0) PaintLineNumber(place);
  }
  // The state of the run is set after the list number, as PaintListNumber calls this method for
  // the number's own line and leaves that line's format behind.
  format_ = doc_.GetLineFormat(line.StartFormat);
  formatStale_ = true;
  symbolFont_ = nullptr;
  underlines_.clear();
  int at = 0;
  // unit counts through what is stored, at through the line's characters: a change of format moves
  // unit alone.
  for (int32_t unit = line.FirstUnit; unit < line.EndUnit();) {
    const TContentItem item = LineItemAt(line, unit);
    unit = item.EndUnit();
    if (item.IsText()) {
      std::u16string_view text = item.Text;
      if (symbolFont_) {  // it serves one character
        PaintRun(place, at++, text.substr(0, 1));
        text.remove_prefix(1);
        symbolFont_ = nullptr;
        formatStale_ = true;
      }
      if (!text.empty()) PaintRun(place, at, text);
      at += static_cast<int>(text.size());
    } else if (item.IsProp()) {
      // Fonts are looked up at the next run, so several changes in a row cost one UseFormat.
      format_[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      formatStale_ = true;
    } else {
      PaintCode(place, at, item);
      at += item.Length();
    }
  }
  // The hyphen ends at the line's last position and has the format in force there.
  if (line.Has(lfHyphenEnd) || line.LastCode == scOptionalHyphen) {
    if (formatStale_) UseFormat(place);
    const int width = font_.Font->GetCharWidth(u'-');
    DrawGlyphs(*font_.Font, color_, place.X, line.Positions[line.CharCount] - width, RunBaseline(place, font_), u"-",
               &width);
  }
  PaintUnderlines(place);
}

void TPagePainter::PaintCode(const TPlace& place, int at, const TContentItem& item) {
  if (item.IsField()) {
    const TField* field = TField::FromHandle(item.Value);
    // A symbol field lends its font to the character that follows, which PaintText then takes
    // alone. A field that names no font changes nothing.
    if (field && item.Kind == tkFieldBegin && field->IsField(ftSymbol)) {
      if (const TSymbolField symbol = ParseSymbolField(field->Code); !symbol.Font.empty()) {
        symbolFont_ = FontManager->GetRegFont(symbol.Font);
        formatStale_ = true;
      }
    }
    if (OnScreen()) PaintFieldMark(place, at, item);
    return;
  }
  if (formatStale_) UseFormat(place);
  switch (const char16_t code = item.PlainText()) {
    case scTab:
      PaintTab(place, at);
      break;
    case scNoBreakHyphen:
      PaintGlyphs(place, at, u"-", font_);
      break;
    case scNoteMark:
      PaintNoteMark(place, at, item.Unit);
      break;
    case scShape:  // drawn with the background
      break;
    case scSectionBreak:
    case scColumnBreak:
    case scPageBreak:
      if (showMarks_) PaintBreakMark(place, at, item);
      break;
    case scLineBreak:
      if (showMarks_) PaintLineBreakMark(place, at);
      break;
    default:
      if (showMarks_) PaintMark(place, at, code);
  }
  const char16_t code = item.PlainText();
  // These stand for visible text and take strikes and underlines. A tab isn't among them, as
  // PaintTab sees to its own underline.
  if (code == scNoBreakSpace || code == scNoBreakHyphen || code == scNoteMark) AddStrokes(place, at, at + 1);
}

void TPagePainter::PaintNoteMark(const TPlace& place, int at, int32_t unit) {
  const std::u16string text = GetNoteMarkText(*place.Line.Par, unit);
  std::vector<int> advances;
  // A mark such as 12 is one character of the line but two glyphs, so the advances come from the
  // font rather than from Positions.
  for (const char16_t code : text) advances.push_back(font_.Font->GetCharWidth(code));
  DrawGlyphs(*font_.Font, color_, place.X, place.Line.Positions[at], RunBaseline(place, font_), text, advances.data());
  if (showMarks_) {
    const int left = place.X + Pixels(place.Line.Positions[at]), right = place.X + Pixels(place.Line.Positions[at + 1]);
    const int y = RunBaseline(place, font_);
    const RECT box{left, y - Pixels(font_.Font->Ascent), std::max(left + 3, right), y + Pixels(font_.Font->Descent)};
    DrawFocusRect(dc_, &box);
  }
}

// A leader's characters stand in columns, so that those of neighbouring lines lie one below the other.
void TPagePainter::PaintTab(const TPlace& place, int at) {
  const TLine& line = place.Line;
  const int32_t from = line.Positions[at], to = line.Positions[at + 1];
  const int y = RunBaseline(place, font_), ascent = Pixels(font_.Font->Ascent);
  const int leader = line.GetTabStop(at).Leader;
  // Leaders 3 and 4 are drawn as rules, so their places in the table stay empty.
  static constexpr char16_t Characters[] = {0, u'.', u'-', 0, 0, u'·', u'.'};
  if (leader == 3 || leader == 4) {
    const int thickness = leader == 4 ? std::max(2, ascent * 11 / 100) : std::max(1, ascent * 5 / 100);
    const int top = y + ascent * 7 / 100;
    Fill({place.X + Pixels(from), top, place.X + Pixels(to), top + thickness}, color_);
  } else if (leader > 0 && leader < 7) {
    // At least 1, as the next two lines divide by it.
    const int32_t step = std::max(1, font_.Font->GetCharWidth(Characters[leader]));
    // Rounded up to a multiple of the step: from 130 to 420 with a step of 50, the characters
    // begin at 150 and five fit, up to 400. A tab too short for one gives an empty text.
    const int32_t start = (from + step - 1) / step * step;
    const std::u16string text(static_cast<size_t>(std::max(0, (to - start) / step)), Characters[leader]);
    advances_.assign(text.size(), step);
    DrawGlyphs(*font_.Font, color_, place.X, start, y, text, advances_.data());
  }
  if (format_[cpUnderline] > ulNone) AddUnderline(place, at, at + 1, y, ascent);
  if (showMarks_) PaintTabMark(place, at);
}

// --- Numbers

// The number stands as high as the line, and before its text.
void TPagePainter::PaintListNumber(const TPlace& place) {
  TLine& number = *place.Line.Par->NumberPar->Lines[0];
  // The number has a line of its own, but takes height, baseline, dimming and ground from the
  // text's line, so that both stand level.
  TPlace beside{number, place.X, place.Top, place.Height, place.Baseline, place.Dimmed, place.Ground};
  PaintInlineShapes(beside);  // a picture bullet
  PaintText(beside);
  const TDocPos start{place.Line.Par->GetIndex(), 0};
  // The number has no position in the text, so it counts as selected together with the paragraph's
  // start.
  if (!doc_.StateFlags[sfListNumberSelection] || !highlights_[hlSelection] || !doc_.Selection.ContainsPos(start))
    return;
  AddHighlight(hlSelection, {place.X + number.GetPixelX(0), place.Top, place.X + number.GetPixelX(number.CharCount),
                             place.Top + place.Height});
}

void TPagePainter::PaintLineNumber(const TPlace& place) {
  const TSection& section = *doc_.GetSection(place.Line.Par->GetIndex());
  const TPageSetup& setup = section.PageSetup;
  // An interval of 5 shows 5, 10, 15; one of 0 shows none.
  if (setup.LineNumberInterval <= 0 || place.Line.LineNumber % setup.LineNumberInterval != 0) return;
  // In twips: an eighth of an inch beside several columns, else a quarter.
  const int32_t usual = section.Format.ColumnCount > 1 ? 180 : 360;
  const int32_t distance = setup.LineNumberDistance > 0 ? setup.LineNumberDistance : usual;
  TCharFormat format = DefaultCharFormat();
  // Without the line number style the standard one serves; without either, the default format
  // stays.
  const int own = doc_.Styles.IndexOfId(LineNumberStyle), style = own >= 0 ? own : doc_.Styles.IndexOfId(siNormal);
  if (style >= 0) doc_.Styles[style]->ResolveFormat(&format, nullptr);
  const std::u16string text = Utf8ToWide(std::to_string(place.Line.LineNumber));
  const bool automatic = place.Dimmed || format[cpColor] == AutoColor || format[cpColor] == Unset;
  const COLORREF color = automatic ? AutoTextColor(place.Dimmed) : ColorManager->AdaptColor(format[cpColor]);
  // This is where the number ends, so numbers of different lengths line up on the right.
  const int right = place.X - doc_.TwipsToPixelsX(distance);
  const int width = DrawLabel(format, color, right, place.Baseline, text, true);
  if (format[cpUnderline] <= ulNone) return;
  const int ascent = Pixels(GetFormatFont(format, false).Font->Ascent);
  PaintUnderline({0, 0, place.Baseline, ascent, format}, right - width, right, place.Baseline, color);
}
