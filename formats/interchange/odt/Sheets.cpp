/*
 * Turns the style sheets of an OpenDocument text into the program's own paragraph, character, list
 * and date formats. The constructor indexes the named nodes of styles.xml and the content by kind
 * and name, resolves the common paragraph styles from parent to child, and then lays the outline's
 * numbering over the headings. After that, ParStyle, TextStyle and ListStyle answer by name and
 * keep their results by XML node. InHeader decides which set of automatic styles a name is looked
 * up in, so it has to be right before a lookup. A node that isn't found is XMLNullNode, not a null
 * pointer, so lookups can be chained.
 */
#include "formats/interchange/odt/Sheets.h"

#include <functional>

#include "foundation/managers/CharStyles.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/SymbolFonts.h"

namespace odt {

namespace {

// Bounds the list of paragraph styles; nodes beyond it are passed over, and styles that name them
// as parent count as having none.
constexpr size_t MaxParStyles = 4096;
// Ends the walk up the parents of a text style, which would never stop if two styles named each
// other.
constexpr int DeepestParent = 64;

// Needs a format whose left indent is already filled in. With an indent of 720, a stop at 1000
// moves to 1720; with one of -720, a stop at 500 would land at -220 and is dropped.
void ShiftTabsByIndent(TParFormat& format) {
  TTabTable shifted;
  for (const TTabStop& stop : TabManager->GetTable(format[ppTabs])) {
    const int32_t position = stop.Position + format[ppLeftIndent];
    if (position > 0) shifted.AddStop(position, stop.Kind, stop.Leader);
  }
  format.Set(ppTabs, TabManager->AddTable(shifted));
}

// The number's parts as LibreOffice writes them beside the older attributes, which can't leave out a level: "%1%.%3%)".
std::u16string PartsOfNumber(std::u16string_view format, int index, bool numbered) {
  // A level is stored in the text as the character whose code is its index from zero. For index 2,
  // the format "%1%.%3%)" becomes code 0, a full stop, code 2 and a bracket.
  std::u16string text;
  format = format.substr(0, 200);
  for (size_t i = 0; i < format.size(); i++) {
    // Needs a percent sign on both sides of one character; '1' gives level 0. The length is tested
    // first, so a percent sign near the end is kept as plain text.
    const int level = i + 2 < format.size() && format[i] == u'%' && format[i + 2] == u'%' ? format[i + 1] - u'1' : -1;
    if (level < 0 || level >= TAutoList::LevelCount) {
      text += format[i];
      continue;
    }
    // Deeper levels are dropped without a trace, and the level's own number too if it has no
    // number format. The signs between them stay.
    if (level < index || (level == index && numbered)) text += static_cast<char16_t>(level);
    // Together with the loop's own step, this passes all three characters of the placeholder.
    i += 2;
  }
  return text;
}

// Builds the text from prefix, the levels above with a full stop after each, the own number and
// suffix. A level without a number format has no number of its own but keeps the rest.
void ReadNumber(TListLevel& level, const TXML* node, int index) {
  const std::u16string_view letter = node->Attr("style:num-format");
  level.NumberStyle = letter.empty() ? nsNone : ToNumberStyle(letter);
  level.NumberText = node->Attr("style:num-prefix").substr(0, 100);
  // A level can't show more levels than there are down to itself. At index 2 with two display
  // levels, the loop starts at 2 - 2 + 1 = 1 and gives code 1, a full stop and then code 2.
  const int shown = std::clamp(ToNumber(node->Attr("text:display-levels"), 1), 1, index + 1);
  for (int above = index - shown + 1; above < index; above++)
    level.NumberText.append({static_cast<char16_t>(above), u'.'});
  if (!letter.empty()) level.NumberText += static_cast<char16_t>(index);
  level.NumberText += node->Attr("style:num-suffix").substr(0, 100);
  // Each format that is present replaces the whole text built so far, prefix and suffix included.
  // The standard attribute comes last and so wins over the extension.
  for (const char* name : {"loext:num-list-format", "style:num-list-format"}) {
    if (node->HasAttr(name)) level.NumberText = PartsOfNumber(node->Attr(name), index, !letter.empty());
  }
  level.Start = std::max(0, ToNumber(node->Attr("text:start-value"), 1));
}

// True when the indent adds to that of the paragraphs.
// A letter of a symbol font that nobody else has: other programs show a dot instead.
void ReplaceUnknownBullet(TListLevel& level) {
  const char16_t sign = level.NumberText.size() == 1 ? level.NumberText[0] : u'\0';
  // Only a single character from the private range of symbol fonts, with a font set, comes into
  // question; any other text means the same in every font.
  if (sign < 0xF020 || sign > 0xF0FF || level.CharFormat[cpFont] == Unset) return;
  const TRegFont& font = *FontManager->FontOf(level.CharFormat);
  if (font.Available || CharacterOfSymbol(font.Name, sign) != 0) return;
  level.NumberText = u"•";
  // The dot is an ordinary character, so it must not stay tied to the missing symbol font.
  level.CharFormat[cpFont] = Unset;
}

// Needs the level's number text to be set already, as the older mode looks at its last character.
// With label alignment, the margins are complete in themselves, so the answer is false.
bool ReadLevelPosition(TListLevel& level, const TXML* props) {
  if (props->Attr("text:list-level-position-and-space-mode") == u"label-alignment") {
    constexpr TKeyword followers[] = {{u"space", followBlank}, {u"nothing", followNothing}};
    constexpr TKeyword alignments[] = {{u"center", paCenter}, {u"right", paRight}};
    const TXML* label = props->FindChild("style:list-level-label-alignment");
    level.Follow = TListFollow(CodeOf(followers, label->Attr("text:label-followed-by"), followTab));
    level.Alignment = static_cast<uint8_t>(CodeOf(alignments, label->Attr("text:label-alignment"), paLeft));
    // Margins are set only where the file gives them; an unset one leaves the paragraph's indent
    // alone, which a zero would override.
    if (label->HasAttr("fo:margin-left")) level.ParFormat.Set(ppLeftIndent, ToTwips(label->Attr("fo:margin-left")));
    if (label->HasAttr("fo:text-indent")) level.ParFormat.Set(ppFirstIndent, ToTwips(label->Attr("fo:text-indent")));
    return false;
  }
  // The label has a room of its own in front of the text; at its end, it keeps the distance.
  const int32_t width = ToTwips(props->Attr("text:min-label-width"));
  const int32_t distance = ToTwips(props->Attr("text:min-label-distance"));
  const int32_t indent = ToTwips(props->Attr("text:space-before")) + width;
  const bool atEnd = props->Attr("fo:text-align") == u"end";
  // With 360 twips before the label and a width of 360, the text is indented by 720 and the first
  // line hangs by 360. A label aligned at the end hangs only by its distance.
  const int32_t hanging = atEnd ? distance : width;
  if (indent != 0) level.ParFormat.Set(ppLeftIndent, indent);
  if (hanging != 0) level.ParFormat.Set(ppFirstIndent, -hanging);
  if (atEnd && width > 0) level.Alignment = paRight;
  const bool spaced = level.NumberText.empty() || level.NumberText.ends_with(u' ');
  // A tab needs a hanging indent to reach. Without one, a blank keeps label and text apart, unless
  // there is no indent and the label is empty or brings its own blank.
  level.Follow = hanging != 0 ? followTab : indent == 0 && spaced ? followNothing : followBlank;
  return indent != 0;
}

// How everybody shows a list without a style, and one whose style says nothing.
void SetUsualLevels(TAutoList& list, bool numbered) {
  // The first level has its text at 720 and its label at 360, the second at 1080 and 720, and so
  // on.
  constexpr int32_t indent = 720, step = 360;
  for (int i = 0; i < TAutoList::LevelCount; i++) {
    TListLevel& level = list.Levels[static_cast<size_t>(i)];
    level.NumberStyle = numbered ? nsArabic : nsBullet;
    level.NumberText = numbered ? std::u16string{static_cast<char16_t>(i), u'.'} : u"•";
    level.ParFormat.Set(ppLeftIndent, indent + i * step);
    level.ParFormat.Set(ppFirstIndent, -step);
  }
}

// Styles that the best-known program for these files has of its own. Some files name them without defining them.
constexpr std::string_view WellKnownStyles = R"(<office:styles>
<style:style style:name="Heading" style:family="paragraph">
<style:paragraph-properties fo:margin-top="12pt" fo:margin-bottom="6pt" fo:keep-with-next="always"/>
<style:text-properties style:font-name="Liberation Sans" fo:font-size="14pt"/></style:style>
<style:style style:name="Title" style:family="paragraph" style:parent-style-name="Heading">
<style:paragraph-properties fo:text-align="center"/>
<style:text-properties fo:font-size="28pt" fo:font-weight="bold"/></style:style>
<style:style style:name="Subtitle" style:family="paragraph" style:parent-style-name="Heading">
<style:paragraph-properties fo:margin-top="3pt" fo:margin-bottom="6pt" fo:text-align="center"/>
<style:text-properties fo:font-size="18pt"/></style:style>
<style:style style:name="Quotations" style:family="paragraph">
<style:paragraph-properties fo:margin-left="1cm" fo:margin-right="1cm" fo:margin-bottom="14.15pt"/></style:style>
<style:style style:name="Caption" style:family="paragraph">
<style:paragraph-properties fo:margin-top="6pt" fo:margin-bottom="6pt"/>
<style:text-properties fo:font-size="10pt" fo:font-style="italic"/></style:style>
<style:style style:name="Footnote" style:family="paragraph">
<style:paragraph-properties fo:margin-left="17pt" fo:text-indent="-17pt"/>
<style:text-properties fo:font-size="10pt"/></style:style>
<style:style style:name="Emphasis" style:family="text"><style:text-properties fo:font-style="italic"/></style:style>
<style:style style:name="Citation" style:family="text"><style:text-properties fo:font-style="italic"/></style:style>
<style:style style:name="Variable" style:family="text"><style:text-properties fo:font-style="italic"/></style:style>
)";

}  // namespace

// The order matters: the indexes must be full before the known styles are checked against them,
// these must be added before the common styles are read, and the outline changes the styles that
// come out of that.
TSheets::TSheets(TLoadContext& context, office::TPackage& package, const TXML* content, bool tabsFromIndent)
    : context_(context), doc_(context.Doc), package_(package), tabsFromIndent_(tabsFromIndent) {
  const TXML* root = package.ReadXML(u"styles.xml", {.TextNodes = true, .OdfText = true});
  Styles = root->FindChild("office:styles");
  FirstMasterPage = root->FindChild("office:master-styles")->FindChild("style:master-page");
  // A later node replaces an earlier one of the same kind and name, so a font declared in the
  // content wins over that of styles.xml.
  for (const TXML* parent : {root->FindChild("office:styles"), root->FindChild("office:master-styles"),
                             root->FindChild("office:font-face-decls"), content->FindChild("office:font-face-decls")}) {
    AddToIndex(common_, parent);
  }
  // Both parts may use the same automatic name for different styles, so they get separate indexes.
  AddToIndex(automatic_, content->FindChild("office:automatic-styles"));
  AddToIndex(ofHeaders_, root->FindChild("office:automatic-styles"));
  AddWellKnownStyles(content);
  ReadCommonStyles();
  LinkOutline();
  context.ListsRead = context.ParsNameTheirLists = true;
}

// --- Finding

void TSheets::AddToIndex(TIndex& index, const TXML* parent) {
  for (const TXML* node : *parent) {
    const std::u16string_view name = node->Attr("style:name");
    if (name.empty()) continue;
    // Styles are filed under their family, because a paragraph style and a text style may share a
    // name. Other nodes go by their element name, such as "text:list-style".
    index[{node->Name == "style:style" ? std::u16string(node->Attr("style:family")) : Utf8ToWide(node->Name), name}] =
        node;
  }
}

const TXML* TSheets::Find(const TIndex& index, std::u16string_view kind, std::u16string_view name) {
  const auto found = index.find({std::u16string(kind), name});
  return found != index.end() ? found->second : XMLNullNode;
}

const TXML* TSheets::Automatic(std::u16string_view kind, std::u16string_view name) const {
  return Find(InHeader ? ofHeaders_ : automatic_, kind, name);
}
const TXML* TSheets::Common(std::u16string_view kind, std::u16string_view name) const {
  return Find(common_, kind, name);
}
const TXML* TSheets::WellKnown(std::u16string_view family, std::u16string_view name) const {
  const TXML* style = wellKnown_.Root()->FindChildWithAttr("style:style", "style:name", name);
  return style->Attr("style:family") == family ? style : XMLNullNode;
}
// Looks in the automatic styles of styles.xml whatever InHeader says.
const TXML* TSheets::PageLayout(std::u16string_view name) const { return Find(ofHeaders_, u"style:page-layout", name); }

// --- Paragraphs and text

TParStyle TSheets::Inherit(const TXML* node, const TFormats& base) {
  TParStyle style{ReadFormats(node)};
  // Must be asked before the gaps are filled from the base, or an inherited indent would count as
  // the style's own.
  style.OwnLeftIndent = style.Par[ppLeftIndent] != Unset;
  style.MasterPage = node->Attr("style:master-page-name");
  style.PageNumber = PageNumberOf(node->FindChild("style:paragraph-properties"));
  // Hidden text stays hidden in derived styles, while master page and page number hold only for
  // the style that names them.
  style.Hidden |= base.Hidden;
  if (style.Before == brUnsaid) style.Before = base.Before;
  if (style.Behind == brUnsaid) style.Behind = base.Behind;
  // Inherited stops were shifted when the base was resolved; shifting them again would add an
  // indent twice. So this too is asked before the base comes in.
  const bool ownTabs = style.Par[ppTabs] > 0;
  if (node->HasAttr("style:default-outline-level")) {
    style.Par.Set(ppOutlineLevel, ToOutlineLevel(node->Attr("style:default-outline-level")));
  }
  InheritCharFormat(style.Char, base.Char);
  FillUnsetParProps(style.Par, base.Par);
  if (ownTabs && tabsFromIndent_) ShiftTabsByIndent(style.Par);
  return style;
}

// Adds the styles that a paragraph or an automatic style names, with what they are based on. Headings without a style
// have that of their level.
void TSheets::AddWellKnownStyles(const TXML* content) {
  // Font sizes in points for heading levels 1 to 9.
  constexpr int sizes[] = {18, 16, 14, 13, 12, 12, 10, 10, 9};
  std::string styles(WellKnownStyles);
  for (size_t i = 0; i < std::size(sizes); i++) {
    const std::string level = std::to_string(i + 1);
    styles += "<style:style style:name='Heading " + level +
              "' style:family='paragraph' style:parent-style-name='Heading' style:default-outline-level='" + level +
              "'><style:text-properties fo:font-weight='bold' fo:font-size='" + std::to_string(sizes[i]) +
              "pt'/></style:style>";
  }
  wellKnown_ = ParseXML(styles + "</office:styles>", {});
  const std::function<void(std::u16string_view)> add = [&](std::u16string_view name) {
    const TXML* style = WellKnown(u"paragraph", name);
    // A definition in the file goes first, also under the name in which "_20_" stands for a blank:
    // "Heading_20_1" keeps "Heading 1" from being added.
    if (!Exists(style) || Exists(Automatic(u"paragraph", name)) || Exists(Common(u"paragraph", name)) ||
        Exists(Common(u"paragraph", ReplaceTextW(name, u" ", u"_20_")))) {
      return;
    }
    // Entering the style before its parent is looked at makes a second request for the same name
    // end at the test above.
    common_[{u"paragraph", style->Attr("style:name")}] = style;
    missing_.push_back(style);
    add(style->Attr("style:parent-style-name"));
  };
  // Adding changes only the common index, so it doesn't disturb the walk through these two.
  for (const TIndex* index : {&automatic_, &ofHeaders_}) {
    for (const auto& [key, style] : *index) {
      if (key.first == u"paragraph") add(style->Attr("style:parent-style-name"));
    }
  }
  // Paragraphs can lie at any depth, in lists, tables or sections, so the whole body is searched.
  const std::function<void(const TXML*)> search = [&](const TXML* node) {
    for (const TXML* child : *node) {
      if (child->Name == "text:p" || child->Name == "text:h") add(StyleNameOf(child));
      search(child);
    }
  };
  search(content->FindChild("office:body"));
}

void TSheets::ReadCommonStyles() {
  TParFormat plain = DefaultParFormat();
  // Formats without a parent style inherit this number, which is later used as an index into the
  // style list.
  plain.Set(ppStyle, 0);
  defaults_ = Inherit(Styles->FindChildWithAttr("style:default-style", "style:family", u"paragraph"),
                      {DefaultCharFormat(), plain});
  TStyleList& styles = doc_.Styles;
  styles.Clear();
  std::vector<const TXML*> nodes;
  std::unordered_map<std::u16string_view, int> indexes;
  const auto add = [&](const TXML* node) {
    const std::u16string_view name = node->Attr("style:name"), shown = node->Attr("style:display-name");
    // Lets through only the node that the index holds for a paragraph style of this name. That
    // shuts out other families, nameless nodes and the earlier of two duplicates.
    if (node != Common(u"paragraph", name) || nodes.size() == MaxParStyles) return;
    // The place in the style list equals the place in nodes; both grow together, and the loops
    // below rely on it.
    indexes[name] = styles.Count();
    nodes.push_back(node);
    TStyle& style = *styles.NewStyle();
    context_.NameStyle(style, (shown.empty() ? name : shown).substr(0, 255));
    if (name == u"Standard" && !Exists(Common(u"paragraph", u"Normal"))) style.StoredName = u"Normal";
  };
  for (const TXML* node : *Styles) add(node);
  // Style 0 is the fallback for unknown names, so the list must never be empty.
  if (nodes.empty()) {
    nodes.push_back(XMLNullNode);
    styles.NewStyle()->StoredName = u"Normal";
  }
  // These come after the file's own styles, so that the fallback at 0 stays one of the file's if
  // it has any.
  for (const TXML* node : missing_) add(node);
  context_.IdentifyOpenDocumentStyles();
  // Runs once all styles are in the list, as a style may name one that comes later. An unknown
  // parent means none, an unknown next style means the style itself.
  for (int i = 0; i < styles.Count(); i++) {
    const auto named = [&](std::string_view attr, int fallback) {
      const auto style = indexes.find(nodes[static_cast<size_t>(i)]->Attr(attr));
      return style != indexes.end() ? style->second : fallback;
    };
    styles[i]->BasedOn = named("style:parent-style-name", -1);
    styles[i]->NextStyle = named("style:next-style-name", i);
  }
  // Must come before resolving, which climbs from parent to parent and wouldn't end in a circle.
  styles.CutCircles();
  commonStyles_.resize(nodes.size());
  for (int i = 0; i < styles.Count(); i++) ResolveCommonStyle(i, nodes);
  context_.StylesHoldOwnSettings = false;
}

// Resolves the parent first and does each style once. The pointers kept in commonStyles_ lead into
// parStyles_, so that container must not move its elements when it grows.
void TSheets::ResolveCommonStyle(int index, const std::vector<const TXML*>& nodes) {
  if (commonStyles_[static_cast<size_t>(index)]) return;
  TStyle& style = *doc_.Styles[index];
  if (style.BasedOn >= 0) ResolveCommonStyle(style.BasedOn, nodes);
  const TXML* node = nodes[static_cast<size_t>(index)];
  TFormats base = style.BasedOn >= 0 ? *commonStyles_[static_cast<size_t>(style.BasedOn)] : defaults_;
  // A common style based on a heading doesn't become a heading itself; it needs an outline level
  // of its own. Automatic styles do take over that of their parent.
  base.Par.Set(ppOutlineLevel, BodyText);
  TParStyle& resolved = parStyles_[node] = Inherit(node, base);
  resolved.Par.Set(ppStyle, index);
  resolved.ListName = node->Attr("style:list-style-name");
  // A list name that is present but empty takes the style out of the outline; a missing one says
  // nothing.
  resolved.LeavesOutline = node->HasAttr("style:list-style-name") && resolved.ListName.empty();
  commonStyles_[static_cast<size_t>(index)] = &resolved;
  style.CharFormat = resolved.Char;
  style.ParFormat = resolved.Par;
}

const TParStyle& TSheets::ParStyle(std::u16string_view name) {
  const auto common = [&](std::u16string_view id) {
    const auto found = parStyles_.find(Common(u"paragraph", id));
    // When the file defines no paragraph styles, the null node has an entry too. Without this
    // test, every unknown name would match it.
    return found != parStyles_.end() && Exists(found->first) ? &found->second : nullptr;
  };
  if (const TParStyle* style = common(name)) return *style;
  const TXML* node = Automatic(u"paragraph", name);
  if (!Exists(node))
    return *commonStyles_[static_cast<size_t>(std::max(0, name.empty() ? 0 : doc_.Styles.IndexOfName(name)))];
  const auto [place, fresh] = parStyles_.try_emplace(node);
  TParStyle& style = place->second;
  if (fresh) {
    const TParStyle* parent = common(node->Attr("style:parent-style-name"));
    style = Inherit(node, parent ? *parent : defaults_);
    // The style's own list name decides, even an empty one; only without it does the parent's
    // answer count.
    style.LeavesOutline = node->HasAttr("style:list-style-name") ? !IsOutline(node->Attr("style:list-style-name"))
                                                                 : parent && parent->LeavesOutline;
    // LinkOutline puts the outline's indents into the resolved style but not into the document's
    // style. A paragraph that leaves the outline gets the latter back, unless it sets an indent
    // itself: with 720 from the outline and 0 in the style, it returns to 0.
    const TParFormat own = ReadFormats(node).Par, &common = doc_.Styles[style.Par[ppStyle]]->ParFormat;
    for (const TParProp indent : {ppLeftIndent, ppFirstIndent}) {
      if (style.LeavesOutline && own[indent] == Unset) style.Par.Set(indent, common[indent]);
    }
  }
  return style;
}

TFormats TSheets::TextStyle(std::u16string_view name) {
  const TXML *automatic = Automatic(u"text", name), *node = automatic;
  if (!Exists(node)) node = Common(u"text", name);
  if (!Exists(node)) node = WellKnown(u"text", name);
  // An unknown name leads to the null node, whose entry stays without formats.
  const auto [place, fresh] = textStyles_.try_emplace(node);
  TFormats& formats = place->second;
  // Goes from the style up to its ancestors and fills only what is still unset, so the nearest
  // setting wins.
  for (int depth = 0; fresh && Exists(node) && depth < DeepestParent; depth++) {
    const TFormats own = ReadFormats(node);
    InheritCharFormat(formats.Char, own.Char);
    formats.Hidden |= own.Hidden;
    formats.Boxed |= own.Boxed;
    const std::u16string_view shown = node->Attr("style:display-name");
    // Takes the nearest style that isn't automatic: an automatic style based on a common one gets
    // the number of the common one.
    if (node != automatic && formats.Char[cpCharStyle] == Unset)
      formats.Char[cpCharStyle] = GetCharStyleNumber(shown.empty() ? node->Attr("style:name") : shown);
    node = Common(u"text", node->Attr("style:parent-style-name"));
  }
  return formats;
}

// --- Lists

// Our bullets are as high as their font.
void TSheets::ReadPictureBullet(TListLevel& level, const TXML* node) {
  level.PictureBullet = package_.ReadPicture(office::ResolvePath({}, office::Unescaped(node->Attr("xlink:href"))));
  // Without a picture, the level keeps its character format and text.
  if (!level.PictureBullet) return;
  const int32_t said = ToTwips(node->FindChild("style:list-level-properties")->Attr("fo:height"));
  const int32_t height = said > 0 ? said : level.PictureBullet->GetSize().cy;
  // The division rounds up: a height of 240 gives 256 / 17 = 15, stored as 30. The clamp keeps the
  // stored size from 4 to 2000.
  level.CharFormat[cpSize] = 2 * std::clamp((height + 16) / 17, 2, 1000);
  // LinkOutline takes a level with empty text for one that shows nothing, so a character has to
  // stand here.
  level.NumberText = u"\u00B7";
}

void TSheets::ReadLevels(TListStyle& style, const TXML* parent) {
  for (const TXML* node : *parent) {
    // Levels count from 1 in the file and from 0 here. Nodes without a level or with one out of
    // range are left out.
    const int index = ToNumber(node->Attr("text:level"), 1) - 1;
    if (!node->HasAttr("text:level") || index < 0 || index >= TAutoList::LevelCount) continue;
    TListLevel& level = style.List.Levels[static_cast<size_t>(index)];
    TFormats formats = TextStyle(node->Attr("text:style-name"));
    // The colour of a highlighted text style is dropped before the level's own properties are
    // read, so a colour given there still counts.
    if (formats.Char[cpHighlight] != Unset) formats.Char[cpColor] = Unset;
    ReadTextProperties(formats, node->FindChild("style:text-properties"));
    if (formats.Char[cpSize] < 0) formats.Char[cpSize] = Unset;  // it follows the paragraph
    // Must be set before the bullet is read, since the functions for bullets change the font or
    // the size in it.
    level.CharFormat = formats.Char;
    level.NumberStyle = nsBullet;
    if (node->Name == "text:list-level-style-bullet") {
      level.NumberText = node->Attr("text:bullet-char").substr(0, 100);
      ReplaceUnknownBullet(level);
    } else if (node->Name == "text:list-level-style-image") {
      ReadPictureBullet(level, node);
    } else {
      ReadNumber(level, node, index);
    }
    // Comes after the text of the level, which the position depends on.
    const TXML* position = node->FindChild("style:list-level-properties");
    if (Exists(position)) style.AddsIndent[static_cast<size_t>(index)] = ReadLevelPosition(level, position);
  }
}

const TListStyle& TSheets::ListStyle(std::u16string_view name) {
  const TXML* node = XMLNullNode;
  for (const TIndex* index : {InHeader ? &ofHeaders_ : &automatic_, &common_}) {
    for (const std::u16string_view kind : {u"text:list-style", u"text:outline-style"}) {
      // The first match stays: automatic styles go before common ones, and list styles before the
      // outline within each index.
      if (!Exists(node)) node = Find(*index, kind, name);
    }
  }
  // All unknown names share the entry of the null node, which gets the usual bullets. A style that
  // exists but has no levels gets the usual numbers.
  const auto [place, fresh] = listStyles_.try_emplace(node);
  bool says = false;
  for (const TXML* level : *node) says |= level->HasAttr("text:level");
  if (fresh) {
    if (says)
      ReadLevels(place->second, node);
    else
      SetUsualLevels(place->second.List, Exists(node));
  }
  return place->second;
}

bool TSheets::NamesList(int parStyle, const TListStyle& list) {
  const std::u16string_view name = commonStyles_[static_cast<size_t>(parStyle)]->ListName;
  // Comparing addresses is enough, as ListStyle returns the same entry for the same node. An empty
  // name is ruled out first, because it would lead to the entry shared by unknown names.
  return !name.empty() && &ListStyle(name) == &list;
}

// The outline numbers the styles of headings, at the levels where it shows anything.
void TSheets::LinkOutline() {
  TListStyle outline;
  ReadLevels(outline, Styles->FindChild("text:outline-style"));
  const auto shows = [](const TListLevel& level) { return !level.NumberText.empty(); };
  // The document gets a list only if some level has text; an outline without any still passes on
  // its indents below.
  if (std::ranges::any_of(outline.List.Levels, shows)) (Outline = doc_.NewAutoList())->AssignLevels(outline.List);
  // Only common styles have been resolved by now; automatic ones inherit the changes from their
  // parent in ParStyle.
  for (auto& [node, style] : parStyles_) {
    const int32_t index = style.Par[ppOutlineLevel];
    if (index == BodyText || style.LeavesOutline) continue;
    const TListLevel& level = outline.List.Level(index);
    for (const TParProp indent : {ppLeftIndent, ppFirstIndent}) {
      if (level.ParFormat[indent] != Unset) style.Par.Set(indent, level.ParFormat[indent]);
    }
    // Past this line, at least one level has text, so Outline has been created.
    if (!shows(level)) continue;
    // The list goes into both copies, the resolved style and that of the document, unlike the
    // indents above.
    for (TParFormat* format : {&style.Par, &doc_.Styles[style.Par[ppStyle]]->ParFormat}) {
      format->Set(ppList, static_cast<int32_t>(Outline->Handle()));
      format->Set(ppListLevel, index);
    }
  }
}

// --- Dates

std::u16string TSheets::DatePicture(std::u16string_view name) const {
  // An unknown name ends in an empty picture, as the null node has no items.
  const TXML* style = XMLNullNode;
  for (const TIndex* index : {InHeader ? &ofHeaders_ : &automatic_, &common_}) {
    for (const std::u16string_view kind : {u"number:date-style", u"number:time-style"}) {
      if (!Exists(style)) style = Find(*index, kind, name);
    }
  }
  // Has to be known before the first item, because the mark usually follows the hours. Long hours,
  // a colon and long minutes give "HH:mm"; with a blank and the mark behind them, "hh:mm tt".
  const bool twelveHours = Exists(style->FindChild("number:am-pm"));
  std::u16string picture;
  for (const TXML* item : *style) {
    const bool textual = item->Attr("number:textual") == u"true";
    const std::tuple<std::string_view, std::u16string_view, std::u16string_view> forms[] = {
        {"number:day", u"d", u"dd"},
        {"number:day-of-week", u"ddd", u"dddd"},
        {"number:month", textual ? u"MMM" : u"M", textual ? u"MMMM" : u"MM"},
        {"number:year", u"yy", u"yyyy"},
        {"number:hours", twelveHours ? u"h" : u"H", twelveHours ? u"hh" : u"HH"},
        {"number:minutes", u"m", u"mm"},
        {"number:seconds", u"s", u"ss"},
        {"number:am-pm", u"tt", u"tt"}};
    for (const auto& [element, brief, full] : forms) {
      if (item->Name == element) picture += item->Attr("number:style") == u"short" ? brief : full;
    }
    if (item->Name == "number:text") picture += TextOf(item);
  }
  return picture;
}

}  // namespace odt
