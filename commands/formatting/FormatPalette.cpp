/*
 * Holds a list of named character and paragraph formats, and carries it between memory, the
 * settings and the document. GetFormatPalette reads it on first use from the bytes that
 * StoredPalette fetches, and the writer that KeepFormatPalette registers puts it back. A template
 * reaches the text through Use, which either formats the selection as one action or loads the
 * format painter. KeepFormatPalette has to run first, because until then the stored bytes are left
 * alone and nothing is registered to write them.
 */
#include "commands/formatting/FormatPalette.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/toolbars/SampleDocument.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatPainter.h"
#include "formats/native/rtf/FormatSheet.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

constexpr const char* SettingName = "FormatPalette_Fr";

std::optional<TFormatPalette> loaded;
bool kept = false;

std::string StoredPalette() {
  if (!kept) return {};
  TSettingsStorage& settings = GetOptionsHolder().GetStorage();
  settings.OpenSection("General");
  return settings.ReadBinary(SettingName);
}

// Sizes are in half points, so 40 means 20 points. What a template doesn't list stays unset and
// leaves the text as it is. The list is built anew on each call, and IsDefault compares against
// such a fresh one.
std::vector<TFormatTemplate> DefaultTemplates() {
  const auto font = [](std::u16string_view name) {
    return static_cast<int32_t>(FontManager->GetRegFont(name)->Handle());
  };
  constexpr TDocColor navy = RGB(31, 56, 100), gray = RGB(89, 89, 89);
  return {
      {u"Grand titre",
       {{cpFont, font(u"Arial")}, {cpSize, 40}, {cpBold, 1}, {cpColor, navy}},
       {{ppAlignment, paCenter}, {ppSpaceAfter, 240}, {ppKeepWithNext, 1}}},
      {u"Intertitre",
       {{cpFont, font(u"Arial")}, {cpSize, 26}, {cpBold, 1}, {cpColor, navy}},
       {{ppSpaceBefore, 240}, {ppSpaceAfter, 120}, {ppKeepWithNext, 1}}},
      {u"Citation",
       {{cpItalic, 1}, {cpColor, gray}},
       {{ppFirstIndent, 0}, {ppLeftIndent, 850}, {ppRightIndent, 850}, {ppAlignment, paJustify}}},
      {u"Légende", {{cpSize, 18}, {cpItalic, 1}}, {{ppAlignment, paCenter}}},
      {u"Important", {{cpBold, 1}, {cpColor, RGB(192, 0, 0)}}, {}},
      {u"À vérifier", {{cpHighlight, RGB(255, 255, 0)}}, {}},
      {u"Nom d'auteur", {{cpSmallCaps, 1}}, {}},
      {u"Code", {{cpFont, font(u"Courier New")}, {cpSize, 20}}, {}},
  };
}

}  // namespace

// --- One template

void TFormatTemplate::Apply(TDoc& doc) const {
  doc.Do.Run(daFormatPainter, [&] {
    const TCompoundFragment selection = doc.Selection;
    doc.FormatFont(selection, CharFormat);
    if (!ParFormat.IsClear()) doc.FormatParagraphs(selection, ParFormat);
    // Formatting works on the copy taken above, and the same copy is handed on as the selection to
    // have afterwards.
    doc.GetPostActions().Selection = selection;
  });
  PlayEventSound(esPainted);
}

void TFormatTemplate::LoadPainter() const {
  // The painter has to be in hand before its contents are set. If the command fails, they stay as
  // they were; if it succeeds, this template overwrites them.
  if (GetMouseTool() != mtFormatPainter && !ExecuteCommand(cmFormatPainter)) return;
  TypingTool.Format = CharFormat;
  ParFormatClipboard = {.Valid = !ParFormat.IsClear(), .Format = ParFormat};
  DropPainterCells();
  Host().RequestUIUpdate();
}

void TFormatTemplate::Use(TDoc& doc) const {
  doc.CancelPreview();
  if (!doc.HasSelection() || GetMouseTool() == mtFormatPainter) return LoadPainter();
  if (IsCommandEnabled(cmApplyPainter)) Apply(doc);
}

bool TFormatTemplate::IsInPainter() const {
  // A clipboard that isn't valid counts as an empty paragraph format, so it matches a template
  // that has character properties alone.
  return GetMouseTool() == mtFormatPainter && TypingTool.Format == CharFormat &&
         (ParFormatClipboard.Valid ? ParFormatClipboard.Format : TParFormat()) == ParFormat;
}

std::string TFormatTemplate::Describe() const {
  TCharFormat chars = CharFormat;
  TParFormat par = ParFormat;
  UnsetEqualCharProps(chars, DefaultCharFormat());
  UnsetEqualParProps(par, DefaultParFormat());
  // Font and size are put back even where they equal the defaults, so that they aren't lost from
  // the description.
  for (const TCharProp always : {cpFont, cpSize}) chars[always] = CharFormat[always];
  return DescribeFormat(&chars, &par, ", ", 0);
}

void TFormatTemplate::Draw(TCanvas& canvas, const RECT& rect) const {
  canvas.FillRectWithColor(ColorManager->ActivePalette()[crPaper], rect);
  RECT place = rect;
  InflateRect(&place, -LookPixels(8), 0);
  TCharFormat chars = CharFormat;
  FillUnsetCharProps(chars, DefaultCharFormat());
  const int height = rect.bottom - rect.top, width = place.right - place.left;
  // At 96 pixels per inch a height of 30 allows 30 * 288 / 288 = 30 half points. That is 15 points
  // or 20 pixels, two thirds of the height.
  chars[cpSize] = std::min(chars[cpSize], MulDiv(height, 2 * 72 * 2, 3 * ScreenPixelsPerInch));  // two thirds of it
  TSampleDocument sample{TStyleList()};
  sample.AddParagraph(Name, chars, {{ppAlignment, ParFormat[ppAlignment]}, {ppShading, ParFormat[ppShading]}});
  const SIZE line = sample.Measure(8 * width);
  place.top += std::max<int>(0, height - line.cy) / 2;
  place.bottom = std::min(place.bottom, place.top + line.cy);
  sample.Paint(canvas.GetHandle(), place);
}

// --- All of them

void TFormatPalette::AddTemplate(TCharFormat charFormat, const TParFormat& parFormat) {
  charFormat[cpLanguage] = charFormat[cpCharStyle] = Unset;
  TParFormatClipboard portable;
  portable.Copy(parFormat, {});
  std::u16string name = charFormat[cpFont] == Unset ? u"Modèle" : FontManager->FontOf(charFormat)->Name;
  if (charFormat[cpSize] != Unset) name += u" " + Utf8ToWide(DecimalText(charFormat[cpSize] / 2.0));
  Templates.push_back({std::move(name), charFormat, portable.Format});
}

void TFormatPalette::RestoreDefaults() { Templates = DefaultTemplates(); }
bool TFormatPalette::IsDefault() const { return Templates == DefaultTemplates(); }

const TFormatTemplate* TFormatPalette::FindKey(TKeyWord key) const {
  const auto found = std::ranges::find(Templates, key, &TFormatTemplate::Key);
  // Templates without a key hold 0, so a search for 0 would find the first of them. The pointer
  // goes into Templates and dies when that changes.
  return key && found != Templates.end() ? &*found : nullptr;
}

std::string TFormatPalette::Write() const {
  std::vector<TFormatLine> lines;
  for (const TFormatTemplate& each : Templates) {
    lines.push_back({{each.Name, Utf8ToWide(std::to_string(each.Key))}, each.CharFormat, each.ParFormat});
  }
  return WriteFormatSheet(lines);
}

void TFormatPalette::Read(std::string_view rtf) {
  const std::optional<std::vector<TFormatLine>> lines = ReadFormatSheet(rtf, 2);
  if (!lines) return RestoreDefaults();
  Templates.clear();
  for (const TFormatLine& line : *lines) {
    const auto key = static_cast<TKeyWord>(StrToIntDefW(line.Texts[1], 0));
    // A key that isn't a usable number becomes 0; the template itself is kept.
    Templates.push_back({line.Texts[0], line.CharFormat, line.ParFormat, IsUsableHotKey(key) ? key : 0});
  }
}

TFormatPalette& GetFormatPalette() {
  if (!loaded) loaded.emplace().Read(StoredPalette());
  return *loaded;
}

void KeepFormatPalette() {
  kept = true;
  // A palette that was loaded before this is dropped, and references to it die with it.
  loaded.reset();
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) {
    // A palette that nobody asked for is passed on as its stored bytes, without being parsed. One
    // that equals the defaults leaves no entry.
    const std::string rtf = !loaded ? StoredPalette() : loaded->IsDefault() ? "" : loaded->Write();
    file.OpenSection("General");
    if (!rtf.empty()) file.WriteBinary(SettingName, rtf);
  });
}
