// The properties of paragraphs and runs, as they stand in the text, in styles and in the levels of lists.
#include "formats/FontSizes.h"
#include "formats/interchange/docx/Sheets.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"

namespace docx {

namespace {

// Hanging is a negative first-line indent: w:hanging="360" gives -360. The rows are applied in
// order, so where two set the same property the later one wins: w:left over w:start, w:hanging
// over w:firstLine.
void ReadIndents(TParFormat& format, const TXML* indents) {
  static constexpr std::tuple<std::string_view, TParProp, int> attrs[] = {
      {"w:start", ppLeftIndent, 1},  {"w:left", ppLeftIndent, 1},       {"w:end", ppRightIndent, 1},
      {"w:right", ppRightIndent, 1}, {"w:firstLine", ppFirstIndent, 1}, {"w:hanging", ppFirstIndent, -1}};
  for (const auto& [name, prop, sign] : attrs) {
    if (indents->HasAttr(name)) format.Set(prop, sign * Number(indents, name, 0));
  }
}

int32_t ReadTabs(const TXML* tabs) {
  TTabTable table;
  for (const TXML* tab : *tabs) {
    const int32_t kind = CodeOf(TabKinds, Val(tab), Unset), position = Number(tab, "w:pos", 0);
    // A stop of an unknown kind, or one at 0 or left of it, is dropped. If none is left the result
    // is Unset, so the tabs of the style are still inherited.
    if (kind == Unset || position <= 0) continue;
    const auto leader = static_cast<uint8_t>(CodeOf(TabLeaders, tab->Attr("w:leader"), 0));
    table.AddStop(std::min(position, LongestLength), TTabKind(kind), leader);
  }
  table.SortStops();
  return table.Count() > 0 ? TabManager->AddTable(table) : Unset;
}

int32_t ReadParBorders(const TXML* borders) {
  TBorderSet set;
  for (const TSide& side : Sides) ReadBorder(FindSide(borders, side), set.Borders[side.Index]);
  ReadBorder(borders->FindChild("w:between"), set[sideBetween]);
  const bool any = std::ranges::any_of(set.Borders, &TBorder::IsVisible);
  // 0 and not Unset: a paragraph that says it has no lines must not get those of its style.
  return any ? InternBorderSet(set) : 0;
}

}  // namespace

// What the format has of its own wins, and the source fills the gaps. Tabs are joined stop by
// stop: with a clearing stop of its own at 720, and stops at 720 and 1440 in the source, the
// result has the clearing one at 720 and the source's at 1440.
void MergeParFormat(TParFormat& format, const TParFormat& source) {
  if (format[ppTabs] != Unset && source[ppTabs] > 0 && source[ppTabs] != format[ppTabs]) {
    TTabTable tabs = TabManager->GetTable(format[ppTabs]);
    for (const TTabStop& stop : TabManager->GetTable(source[ppTabs])) {
      if (!tabs.HasStopAt(stop.Position)) tabs.AddStop(stop);
    }
    tabs.SortStops();
    format.Set(ppTabs, TabManager->AddTable(tabs));
  }
  FillUnsetParProps(format, source);
}

// A clearing stop has to stay until the last merge, for it keeps an inherited stop away from its
// place. Dropped earlier, it would let the next merge bring that stop back.
void DropClearTabs(TParFormat& format) {
  if (format[ppTabs] <= 0) return;
  TTabTable kept;
  for (const TTabStop& stop : TabManager->GetTable(format[ppTabs])) {
    if (stop.Kind != tkClear) kept.AddStop(stop);
  }
  format.Set(ppTabs, TabManager->AddTable(kept));
}

// --- Paragraphs

void TSheets::ReadSpacing(TParFormat& format, const TXML* spacing) {
  // The automatic flag wins over a number, and a negative number becomes 0. Where neither is given
  // the property is left as it was.
  const auto space = [&](TParProp prop, std::string_view attr, std::string_view automatic) {
    if (IsTrue(spacing->Attr(automatic))) {
      format.Set(prop, AutoSpace);
    } else if (spacing->HasAttr(attr)) {
      format.Set(prop, std::max(0, Number(spacing, attr, 0)));
    }
  };
  space(ppSpaceBefore, "w:before", "w:beforeAutospacing");
  space(ppSpaceAfter, "w:after", "w:afterAutospacing");
  if (!spacing->HasAttr("w:line")) return;
  const int32_t line = Number(spacing, "w:line", 0);
  const std::u16string_view rule = spacing->Attr("w:lineRule");
  const int32_t height = line == 0 ? 240 : std::abs(line);
  const bool exact = rule == u"exact" || line < 0;
  // The sign tells the kind: negative is exact, positive is a least height or a multiple in 240ths
  // of a line. So 360 without a rule is one and a half lines, 360 with "atLeast" is 360 twips or
  // more, and 300 with "exact" is stored as -300.
  format.Set(ppLineSpacing, exact ? -height : height);
  format.Set(ppLineSpacingMultiple, !exact && (rule.empty() || rule == u"auto"));
}

// Without a list it only names the level of the one that is inherited. Body text stands among the levels, but has no
// number.
void TSheets::ReadListOf(TParFormat& format, const TXML* numbering) {
  constexpr int bodyText = TAutoList::LevelCount;
  const int32_t level = NumberVal(numbering->FindChild("w:ilvl"), 0);
  if (level == bodyText) return format.Set(ppList, 0);
  format.Set(ppListLevel, std::clamp(level, 0, TAutoList::LevelCount - 1));
  const TXML* id = numbering->FindChild("w:numId");
  if (!Exists(id)) return;
  const int32_t number = NumberVal(id, 0);
  const auto list = number == 0 ? lists_.end() : lists_.find(number);
  // A number of 0 and one that no list has both set 0, which takes the paragraph out of its
  // style's list. Left unset, the property would be inherited.
  format.Set(ppList, list == lists_.end() ? 0 : static_cast<int32_t>(list->second->Handle()));
}

// Sets just what the elements name and leaves the rest alone, so it can be called several times on
// one format, with later properties laid over earlier ones. An unknown alignment keeps the value
// that stood before.
void TSheets::ReadParProps(TParFormat& format, const TXML* props) {
  for (const TXML* prop : *props) {
    const std::string_view name = prop->Name;
    if (name == "w:pStyle") {
      const auto style = parStyleIndexes_.find(Val(prop));
      if (style != parStyleIndexes_.end()) format.Set(ppStyle, style->second);
    } else if (name == "w:ind") {
      ReadIndents(format, prop);
    } else if (name == "w:jc") {
      format.Set(ppAlignment, CodeOf(Alignments, Val(prop), format[ppAlignment]));
    } else if (name == "w:spacing") {
      ReadSpacing(format, prop);
    } else if (name == "w:numPr") {
      ReadListOf(format, prop);
    } else if (name == "w:outlineLvl") {
      format.Set(ppOutlineLevel, std::clamp(NumberVal(prop, 0), 0, BodyText));
    } else if (name == "w:tabs") {
      format.Set(ppTabs, ReadTabs(prop));
    } else if (name == "w:pBdr") {
      format.Set(ppBorders, ReadParBorders(prop));
    } else if (name == "w:shd") {
      format.Set(ppShading, ReadShading(prop, format[ppShading]));
    } else {
      for (const auto& [flag, id] : ParFlags) {
        if (name == flag) format.Set(id, IsOn(prop));
      }
    }
  }
}

// --- Runs

void TSheets::ReadFontTable() {
  // Has to run before the first call of Font, which keeps its answer for each face and wouldn't
  // see a family that is read later.
  for (const TXML* font : *parts_.ByKind("fontTable").Root) {
    fontTable_[font->Attr("w:name")] = font;
    for (const TXML* detail : *font) {
      if (detail->Name.starts_with("w:embed")) context_.Lose(lkFonts);
    }
  }
}

int32_t TSheets::Font(std::u16string_view face) {
  const auto [place, fresh] = fonts_.try_emplace(face);
  if (!fresh) return place->second;
  const auto entry = fontTable_.find(face);
  const TXML* font = entry != fontTable_.end() ? entry->second : XMLNullNode;
  // Family and pitch share one number in separate bits, as Windows describes fonts.
  const int32_t family = CodeOf(FontFamilies, Val(font->FindChild("w:family")), 0) |
                         CodeOf(FontPitches, Val(font->FindChild("w:pitch")), 0);
  const bool symbols = Val(font->FindChild("w:charset")) == u"02";
  const TRegFont* known = FontManager->GetRegFont(face.substr(0, 255), symbols ? SYMBOL_CHARSET : 0, family);
  return place->second = static_cast<int32_t>(known->Handle());
}

int32_t TSheets::Language(std::u16string_view tag) {
  const auto [place, fresh] = languages_.try_emplace(tag);
  if (!fresh) return place->second;
  std::string name = WideToUtf8(tag);
  std::ranges::replace(name, '_', '-');  // some programs write "en_GB"
  // Of the LCID the low 16 bits are kept, which hold the language without the sort order.
  return place->second = name == NoLanguage ? NoProofing : static_cast<int32_t>(LangTagToLcid(name) & 0xFFFF);
}

void TSheets::ReadFonts(TCharFormat& format, const TXML* fonts) {
  // The first East Asian font met that isn't a symbol font is kept for the whole document;
  // AsianFont uses it later.
  if (const std::u16string_view asian = fonts->Attr("w:eastAsia"); eastAsianFont_.empty() && !asian.empty()) {
    if (!FontManager->FontOf({{cpFont, Font(asian)}})->Symbol) eastAsianFont_ = asian;
  }
  const std::u16string_view theme = fonts->Attr("w:asciiTheme"), none;
  const std::u16string_view themed = theme.starts_with(u"minor")   ? minorFont_
                                     : theme.starts_with(u"major") ? majorFont_
                                                                   : none;
  // The theme's font goes before the one that is named outright. Where neither has a name, the
  // format keeps what it had.
  for (const std::u16string_view face : {themed, fonts->Attr("w:ascii")}) {
    if (face.empty()) continue;
    format[cpFont] = Font(face);
    return;
  }
}

int32_t TSheets::AsianFont(const TXML* props) {
  const bool hinted = props->FindChild("w:rFonts")->Attr("w:hint") == u"eastAsia";
  // Depends on ReadFonts having met an East Asian font by now, so a run's properties are to be
  // read before this is asked.
  return hinted && !eastAsianFont_.empty() ? Font(eastAsianFont_) : Unset;
}

void TSheets::ReadRunProps(TCharFormat& format, const TXML* props) {
  // With these the order of the elements doesn't matter: a highlight beats shading, and w:noProof
  // beats w:lang, whichever comes first.
  bool highlighted = false, unproofed = false;
  for (const TXML* prop : *props) {
    const std::string_view name = prop->Name;
    const auto take = [&](TCharProp id, int32_t value, int32_t least, int32_t most) {
      // A value out of range is dropped, not clamped, and the format keeps what it had.
      if (value >= least && value <= most) format[id] = value;
    };
    if (name == "w:rFonts") {
      ReadFonts(format, prop);
    } else if (name == "w:sz") {
      take(cpSize, HalfPointsVal(prop, Unset), 2, LargestFontSize);
    } else if (name == "w:lang") {
      const int32_t language = Language(Val(prop));
      if (language >= NoProofing && !unproofed) format[cpLanguage] = language;
    } else if (name == "w:noProof") {
      unproofed = IsOn(prop);
      if (unproofed) format[cpLanguage] = NoProofing;
    } else if (name == "w:color") {
      format[cpColor] = ToColor(Val(prop));
    } else if (name == "w:highlight") {
      format[cpHighlight] = CodeOf(Highlights, Val(prop), AutoColor);
      highlighted = format[cpHighlight] != AutoColor;
    } else if (name == "w:shd") {
      if (!highlighted) format[cpHighlight] = ReadShading(prop, format[cpHighlight]);
    } else if (name == "vlt:hilite") {
      format[cpHighlight] = prop->GetTextInt(AutoColor);
    } else if (name == "w:u") {
      format[cpUnderline] = CodeOf(Underlines, Val(prop), format[cpUnderline]);
      if (prop->HasAttr("w:color")) format[cpUnderlineColor] = ToColor(prop->Attr("w:color"));
    } else if (name == "w:vertAlign") {
      format[cpVertPos] = CodeOf(VerticalPositions, Val(prop), vpBaseline);
    } else if (name == "w:w") {
      take(cpScale, NumberVal(prop, Unset), 1, 600);
    } else if (name == "w:spacing") {
      take(cpSpacing, NumberVal(prop, Unset), -LongestLength, LongestLength);
    } else if (name == "w:position") {
      // Clamped in half-points, then halved to points: 6 gives 3, and the most is 1584.
      format[cpOffset] = std::clamp(HalfPointsVal(prop, 0), -3168, 3168) / 2;
    } else if (name == "w:kern" || name == "w:kerning") {
      if (HalfPointsVal(prop, 0) != 1) take(cpKerning, HalfPointsVal(prop, Unset), 0, 2000);
    } else {
      for (const auto& [flag, id] : CharFlags) {
        if (name == flag) format[id] = IsOn(prop);
      }
    }
  }
}

}  // namespace docx
