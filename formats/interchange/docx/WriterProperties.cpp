// The properties of paragraphs and runs, in the order of the schema.
#include <cstdio>

#include "formats/interchange/docx/Writer.h"
#include "formats/interchange/office/Package.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/CollapsedHeadings.h"
#include "foundation/text/Encoding.h"

namespace docx {

namespace {

// Writes what sets a paragraph or a run apart as w:pPr and w:rPr. OwnParProps compares a paragraph
// with its style and list level and gives the difference together with what is inherited;
// WriteParProps turns the two into elements, with helpers for values that share one. Runs have no
// such step here: WriteRunProps writes what is set in the format it gets, and callers take the
// difference beforehand. Statements stand in the order of the schema, so moving one moves its
// element.
constexpr int32_t AutoSpaceTwips = 280;

void WriteFrame(TXML* props, const TDropCap& cap) {
  const std::u16string_view kind = NameOf(DropCapKinds, cap.Position);
  TXML* frame = props->AddChild("w:framePr");
  frame->AddAttrW("w:dropCap", kind);
  frame->AddAttrInt("w:lines", cap.Lines);
  if (cap.Distance > 0) frame->AddAttrInt("w:hSpace", cap.Distance);
  frame->AddAttr("w:wrap", "auto");
  frame->AddAttr("w:vAnchor", "text");
  frame->AddAttr("w:hAnchor", kind == u"margin" ? "page" : "text");
}

// All sides, so that none is inherited. But where the line between paragraphs is named, though as none, some readers
// give each paragraph a box of its own.
void WriteParBorders(TXML* props, const TBorderSet& set, const TBorderSet& inherited) {
  TXML* borders = props->AddChild("w:pBdr");
  for (const TSide& side : Sides) WriteBorder(borders, side.Name, set.Borders[side.Index], true);
  // A visible line that is inherited must be named even when the paragraph has none, or it would
  // stay.
  if (set[sideBetween].IsVisible() || inherited[sideBetween].IsVisible())
    WriteBorder(borders, "w:between", set[sideBetween], true);
}

void WriteTabs(TXML* props, const TTabTable& own, const TTabTable& inherited) {
  TXML* tabs = nullptr;
  const auto add = [&](const TTabStop& stop) {
    if (!tabs) tabs = props->AddChild("w:tabs");
    TXML* tab = AddVal(tabs, "w:tab", stop.Kind == tkList ? u"num" : NameOf(TabKinds, stop.Kind));
    if (stop.Kind != tkClear) tab->AddAttrW("w:leader", NameOf(TabLeaders, stop.Leader));
    tab->AddAttrInt("w:pos", stop.Position);
  };
  // Inherited stops at 720 and 1440 with own ones at 1440 and 2160 give a clearing stop at 720,
  // nothing for an equal 1440, and a new stop at 2160. One at the same position with another kind
  // or leader is written and takes the inherited one's place.
  for (const TTabStop& stop : inherited) {
    if (!own.HasStopAt(stop.Position)) add({stop.Position, tkClear});
  }
  for (const TTabStop& stop : own) {
    if (std::find(inherited.begin(), inherited.end(), stop) == inherited.end()) add(stop);
  }
}

void WriteSpacing(TXML* props, const TParFormat& format, const TParFormat& inherited) {
  if (format[ppSpaceBefore] == Unset && format[ppSpaceAfter] == Unset && format[ppLineSpacing] == Unset) return;
  TXML* spacing = props->AddChild("w:spacing");
  for (const auto& [prop, name] : {std::pair{ppSpaceBefore, "before"}, {ppSpaceAfter, "after"}}) {
    if (format[prop] == Unset) continue;
    // Automatic space goes out as 280 with the flag 1. A fixed 120 over an inherited automatic one
    // gives 120 with the flag 0, which cancels it.
    spacing->AddWAttrInt(name, format[prop] == AutoSpace ? AutoSpaceTwips : std::max(0, format[prop]));
    // Only where it matters: some readers take the attribute for set, whatever it says.
    const bool automatic = format[prop] == AutoSpace;
    if (automatic || inherited[prop] == AutoSpace) spacing->AddWAttrInt(std::string(name) + "Autospacing", automatic);
  }
  const int32_t line = format[ppLineSpacing];
  if (line == Unset) return;
  // The sign chooses the rule: -240 is exactly 240, while 240 is a multiple or a minimum, as the
  // other property says. Zero becomes 1.
  spacing->AddAttrInt("w:line", std::max(1, std::abs(line)));
  spacing->AddAttr("w:lineRule", line < 0 ? "exact" : format[ppLineSpacingMultiple] != 0 ? "auto" : "atLeast");
}

void WriteIndents(TXML* props, const TParFormat& format) {
  const int32_t left = format[ppLeftIndent], right = format[ppRightIndent], first = format[ppFirstIndent];
  if (left == Unset && right == Unset && first == Unset) return;
  TXML* indents = props->AddChild("w:ind");
  if (left != Unset) indents->AddAttrInt("w:left", left);
  if (right != Unset) indents->AddAttrInt("w:right", right);
  // Of "w:firstLine" 0 LibreOffice takes that the paragraph has none of the list's indents.
  if (first != Unset) indents->AddAttrInt(first <= 0 ? "w:hanging" : "w:firstLine", std::abs(first));
}

}  // namespace

std::string ColorText(TDocColor color) {
  if (color == AutoColor || color == Unset) return "auto";
  char text[8];
  // Masked to six digits, which with the closing zero fit into the eight bytes.
  std::snprintf(text, sizeof(text), "%06x", static_cast<unsigned>(office::ColorFromRgb(color)) & 0xFFFFFF);
  return text;
}

void WriteShading(TXML* parent, TDocColor color) {
  AddVal(parent, "w:shd", u"clear")->AddAttr("w:fill", ColorText(color));
}

void WriteBorder(TXML* parent, std::string_view name, const TBorder& border, bool withSpace) {
  const std::u16string_view none = NameOf(BorderStyles, bsNone), style = NameOf(BorderStyles, border.Style);
  const bool hairline = border.IsVisible() && style == none;  // has no name here
  TXML* node = AddVal(parent, name, hairline ? NameOf(BorderStyles, bsSingle) : style);
  // An invisible border still has its element, with the name for none, so that it can override an
  // inherited one.
  if (!border.IsVisible()) return;
  // From twips to eighths of a point: 10 twips, half a point, give 4. The space below is in whole
  // points and rounded, so 30 twips give 2.
  node->AddAttrInt("w:sz", std::max(0, border.Width) * 8 / 20);
  if (withSpace) node->AddAttrInt("w:space", (std::max(0, border.Space) + 10) / 20);
  node->AddAttr("w:color", ColorText(border.Color));
}

// --- Paragraphs

TWriter::TParProps TWriter::OwnParProps(const TParFormat& format) const {
  const int style = std::clamp(format[ppStyle], 0, doc_.Styles.Count() - 1);
  TParFormat base = styles_[static_cast<size_t>(style)].Par;
  const bool listed = listNumbers_.contains(format[ppList]), styleListed = base[ppList] != 0;
  if (listed) {
    const TParFormat& level =
        TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]))->Level(format[ppListLevel]).ParFormat;
    // Overriding would put the level's table in place of the style's, though both count for the
    // paragraph. So they are merged beforehand, with the level's stop winning at an equal
    // position, and the result is set after it.
    TTabTable tabs = TabManager->GetTable(base[ppTabs]);
    for (const TTabStop& stop : TabManager->GetTable(level[ppTabs])) {
      tabs.DeleteStopAt(stop.Position);
      tabs.AddStop(stop);
    }
    tabs.SortStops();
    OverrideParProps(base, level);
    base.Set(ppTabs, TabManager->AddTable(tabs));
  }
  TParFormat own = format;
  UnsetEqualParProps(own, base);
  // Whether the style or the list has the last word on indents, readers don't agree. Of the right one, where it isn't
  // named beside the left, LibreOffice takes that of the empty paragraph that ended the section before.
  if (listed || styleListed || own[ppFirstIndent] != Unset || own[ppLeftIndent] != Unset) {
    for (const TParProp indent : {ppFirstIndent, ppLeftIndent, ppRightIndent}) own.Set(indent, format[indent]);
  }
  // Height and rule belong together. If the style has 240 as a multiple and the paragraph 240 as a
  // minimum, only the rule differs, and the height must be brought back; if neither differs, the
  // rule goes too.
  if (own[ppLineSpacingMultiple] != Unset) own.Set(ppLineSpacing, format[ppLineSpacing]);
  own.Set(ppLineSpacingMultiple, own[ppLineSpacing] != Unset ? format[ppLineSpacingMultiple] : Unset);
  // A list of 0 is said only where the style has one, to take the paragraph out of it.
  own.Set(ppList, listed ? format[ppList] : styleListed ? 0 : Unset);
  own.Set(ppListLevel, listed ? format[ppListLevel] : Unset);
  own.Set(ppStyle, style > 0 ? style : Unset);
  own.Set(ppInTable, Unset);
  return {own, base};
}

TXML* TWriter::WriteParProps(TXML* parent, const TParProps& props, bool evenEmpty) {
  const TParFormat& format = props.Format;
  // Callers that have more to put inside ask for the element with evenEmpty, as BeginParagraph
  // does.
  if (format.IsClear() && !evenEmpty) return XMLNullNode;
  TXML* node = parent->AddChild("w:pPr");
  const auto has = [&](TParProp prop) { return format[prop] != Unset; };
  // Each property passed here needs a row in ParFlags, since the search is taken to succeed.
  const auto flag = [&](TParProp prop) {
    if (has(prop))
      AddFlag(node, std::ranges::find_if(ParFlags, [&](const auto& row) { return row.second == prop; })->first,
              format[prop]);
  };
  if (has(ppStyle)) AddVal(node, "w:pStyle", styles_[static_cast<size_t>(format[ppStyle])].Id);
  flag(ppKeepWithNext);
  flag(ppKeepTogether);
  flag(ppPageBreakBefore);
  if (props.DropCap) WriteFrame(node, *props.DropCap);
  flag(ppWidowControl);
  if (has(ppList)) {
    TXML* numbering = node->AddChild("w:numPr");
    if (has(ppListLevel)) AddVal(numbering, "w:ilvl", format[ppListLevel]);
    AddVal(numbering, "w:numId", NumberOfList(format[ppList], format[ppListLevel]));
  }
  flag(ppSuppressLineNumbers);
  if (has(ppBorders)) WriteParBorders(node, GetBorderSet(format[ppBorders]), GetBorderSet(props.Inherited[ppBorders]));
  if (has(ppShading)) WriteShading(node, format[ppShading]);
  if (has(ppTabs)) WriteTabs(node, TabManager->GetTable(format[ppTabs]), TabManager->GetTable(props.Inherited[ppTabs]));
  // Said where nothing else was, "not whole" would be a wish for hyphens to LibreOffice.
  if (format[ppNoHyphenation] != 0 || props.Inherited[ppNoHyphenation] == 1) flag(ppNoHyphenation);
  WriteSpacing(node, format, props.Inherited);
  WriteIndents(node, format);
  flag(ppContextualSpacing);
  if (has(ppAlignment)) AddVal(node, "w:jc", NameOf(Alignments, format[ppAlignment]));
  if (has(ppOutlineLevel)) AddVal(node, "w:outlineLvl", format[ppOutlineLevel]);
  if (format[ppCollapsed] > 0 && FilesKeepCollapsedHeadings()) AddFlag(node, "w15:collapsed");
  return node;
}

// --- Runs

void WriteRunProps(TXML* parent, const TCharFormat& given, std::u16string_view style) {
  TCharFormat format = given;
  format[cpCharStyle] = Unset;
  // Values below NoProofing count as unset, so they don't bring forth an element by themselves.
  if (format[cpLanguage] < NoProofing) format[cpLanguage] = Unset;
  if (format.IsClear() && style.empty()) return;
  TXML* node = parent->AddChild("w:rPr");
  const auto has = [&](TCharProp prop) { return format[prop] != Unset; };
  const auto number = [&](TCharProp prop, std::string_view name, int factor = 1) {
    if (has(prop)) AddVal(node, name, int64_t{format[prop]} * factor);
  };
  if (!style.empty()) AddVal(node, "w:rStyle", style);
  if (has(cpFont)) {
    TXML* fonts = node->AddChild("w:rFonts");
    for (const std::string_view script : {"w:ascii", "w:hAnsi", "w:eastAsia"})
      fonts->AddAttrW(script, FontManager->FontOf(format)->Name);
  }
  for (const auto& [name, flag] : CharFlags) {
    if (has(flag)) AddFlag(node, name, format[flag]);
  }
  if (format[cpLanguage] == NoProofing) AddFlag(node, "w:noProof");
  if (has(cpColor)) node->AddChild("w:color")->AddWVal(ColorText(format[cpColor]));
  number(cpSpacing, "w:spacing");
  number(cpScale, "w:w");
  number(cpKerning, "w:kern");
  // The file counts in half points, the format in whole ones: 3 becomes 6. Sizes need no factor.
  number(cpOffset, "w:position", 2);
  number(cpSize, "w:sz");
  number(cpSize, "w:szCs");  // of Hebrew and Arabic letters
  if (has(cpHighlight)) AddVal(node, "w:highlight", NameOf(Highlights, format[cpHighlight]));  // hides any shading
  // Line and colour share w:u, which is why Difference keeps the kind of line wherever a colour is
  // set.
  if (has(cpUnderline) || has(cpUnderlineColor)) {
    TXML* underline = node->AddChild("w:u");
    if (has(cpUnderline)) underline->AddWValW(NameOf(Underlines, format[cpUnderline]));
    if (has(cpUnderlineColor)) underline->AddAttr("w:color", ColorText(format[cpUnderlineColor]));
  }
  // A colour outside the standard ones is written a second time, as shading.
  if (has(cpHighlight) && !IsStandardHighlight(format[cpHighlight])) WriteShading(node, format[cpHighlight]);
  if (has(cpVertPos)) AddVal(node, "w:vertAlign", NameOf(VerticalPositions, format[cpVertPos]));
  // NoProofing passes here too and is written as NoLanguage, beside the flag above.
  if (const int32_t language = format[cpLanguage]; language >= NoProofing)
    node->AddChild("w:lang")->AddWVal(language == NoProofing ? std::string(NoLanguage)
                                                             : LcidToLangTag(static_cast<LCID>(language)));
}

}  // namespace docx
