/*
 * Turns attribute texts into numbers, colours, shadings and borders in the program's own units.
 * Measures go through office::ParseMeasure and then a factor for their unit; colours go through
 * ToColor, on which ReadShading and ReadBorder rely. A measure that can't be read ends in the
 * caller's fallback, a colour in AutoColor.
 */
#include "formats/interchange/docx/Values.h"

#include "formats/files/AfterLoad.h"
#include "formats/interchange/office/Package.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"

namespace docx {

namespace {

bool HoldsTextOrPicture(const TXML* node) {
  if (IsOneOf(node->Name, {"w:t", "w:instrText", "w:txbxContent", "pic:pic", "v:imagedata"})) return true;
  for (const TXML* child : *node) {
    if (HoldsTextOrPicture(child)) return true;
  }
  return false;
}

}  // namespace

int32_t ToNumber(std::u16string_view text, int32_t fallback) {
  const auto measure = office::ParseMeasure(text);
  if (!measure) return fallback;
  // A bare number or a percentage is taken as it stands, while "1in" becomes 1440 twips.
  const double factor = measure->Unit.empty() || measure->Unit == u"%" ? 1 : office::TwipsPerUnit(measure->Unit);
  return factor == 0 ? fallback : office::Rounded(measure->Number * factor);
}

int32_t HalfPointsVal(const TXML* node, int32_t fallback) {
  const auto measure = office::ParseMeasure(Val(node));
  if (!measure) return fallback;
  // Half a point is 10 twips, so "12pt" gives 240 / 10 = 24.
  const double factor = measure->Unit.empty() ? 1 : office::TwipsPerUnit(measure->Unit) / 10;
  return factor == 0 ? fallback : office::Rounded(measure->Number * factor);
}

TDocColor ToColor(std::u16string_view text) {
  const int32_t rgb = text == u"auto" ? NotHex : HexToInt(WideToUtf8(text));
  return rgb == NotHex ? AutoColor : office::ColorFromRgb(rgb);
}

TDocColor ReadShading(const TXML* shading, TDocColor fallback) {
  const std::u16string_view pattern = Val(shading);
  // "pct37" stands for 37.5 %
  const int32_t percent = pattern.starts_with(u"pct") ? ToNumber(pattern.substr(3), 0) : 0;
  // Names drop the half, which occurs where the remainder by 5 is 2: "pct12" gives 1250, "pct35"
  // gives 3500.
  const int32_t share = percent > 0 ? 100 * percent + (percent % 5 == 2 ? 50 : 0) : CodeOf(ShadingLines, pattern, 0);
  if (share == 0) return shading->HasAttr("w:fill") ? ToColor(shading->Attr("w:fill")) : fallback;
  return MixShading(ToColor(shading->Attr("w:color")), ToColor(shading->Attr("w:fill")), share);
}

void ReadBorder(const TXML* node, TBorder& border) {
  constexpr int32_t widest = 255;
  if (!Exists(node)) return;
  border.Style = CodeOf(BorderStyles, Val(node), border.Style);
  // Eighths of a point become twips: 4 gives 10. The limit of 102 gives exactly 255.
  if (node->HasAttr("w:sz")) border.Width = std::clamp(Number(node, "w:sz", 0), 0, widest * 8 / 20) * 20 / 8;
  if (node->HasAttr("w:color")) border.Color = ToColor(node->Attr("w:color"));
  if (node->HasAttr("w:space")) border.Space = std::clamp(Number(node, "w:space", 0), 0, MaxBorderSpace / 20) * 20;
}

const TXML* ChooseBranch(const TXML* alternatives) {
  const TXML* choice = alternatives->FindChild("mc:Choice");
  const TXML* fallback = alternatives->FindChild("mc:Fallback");
  // A choice without text or picture gives way to a fallback that has children.
  return !fallback->HasChildren() || HoldsTextOrPicture(choice) ? choice : fallback;
}

}  // namespace docx
