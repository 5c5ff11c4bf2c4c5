/*
 * Turns the tree of an HTML page into paragraphs, lists, tables, links and pictures of a document.
 * Read first prepares styles, rules and tree, then ConvertHtmlElement walks down from the body and
 * writes through builder_. What holds for an element and its content travels down in a TScope that
 * is copied for each element; what depends on the place reached in the text, such as an open line
 * break, pending space or the formats of the current paragraph, is kept in members. Breaks and
 * paragraph ends are held back until something follows that needs them.
 */
#include "formats/interchange/html/Reader.h"

#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/Placeholders.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "editing/formatting/ForeignStyles.h"
#include "formats/interchange/html/Blanks.h"
#include "formats/interchange/html/Display.h"
#include "formats/interchange/html/Formulas.h"
#include "formats/interchange/html/Markup.h"
#include "formats/interchange/html/SplitLists.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/SymbolFonts.h"

namespace html {
namespace {

// CSS names of list styles with what they mean for a level. BeginList picks entries by position,
// so decimal must stay the fourth.
constexpr struct TListStyle {
  std::string_view Name;
  int32_t Style;
  char16_t Bullet = 0;
  std::u16string_view Font = {};
} ListStyles[] = {
    {"disc", nsBullet, 0xB7, u"Symbol"},  // the first three are the bullets of the levels, in turn
    {"circle", nsBullet, 0xB0, u"Symbol"},
    {"square", nsBullet, 0xA7, u"Wingdings"},
    {"decimal", nsArabic},
    {"decimal-leading-zero", nsLeadingZero},
    {"lower-alpha", nsLowerLetters},
    {"lower-latin", nsLowerLetters},
    {"upper-alpha", nsUpperLetters},
    {"upper-latin", nsUpperLetters},
    {"lower-roman", nsLowerRoman},
    {"upper-roman", nsUpperRoman},
    {"none", nsNone},
};

// Upper and lower case are told apart, as a and A differ here.
constexpr std::pair<std::string_view, std::string_view> ListTypes[] = {
    {"1", "decimal"}, {"a", "lower-alpha"}, {"A", "upper-alpha"}, {"i", "lower-roman"}, {"I", "upper-roman"}};

constexpr std::string_view Headings = "h1 h2 h3 h4 h5 h6 h7 h8 h9";

// Lists nested deeper than the document has levels all share the last one.
int LevelIndex(int level) { return std::min(level, TAutoList::LevelCount - 1); }

void SetListStyle(TAutoList& list, int index, const TListStyle& style) {
  TListLevel& level = list.Levels[static_cast<size_t>(index)];
  level.NumberStyle = style.Style;
  // A numbered level gets a character whose code is its index, then a full stop. The braces build
  // the string from its characters, so code 0 of the first level doesn't end it.
  level.NumberText = style.Bullet ? std::u16string{style.Bullet} : std::u16string{static_cast<char16_t>(index), u'.'};
  if (style.Style == nsNone) level.NumberText.clear();
  // Unset removes the symbol font when a level changes from a bullet to a number.
  level.CharFormat[cpFont] = style.Bullet ? static_cast<int32_t>(FontManager->GetRegFont(style.Font)->Handle()) : Unset;
}

// All bullets have the same number style, so their sign must be compared as well.
bool HasListStyle(const TAutoList& list, int index, const TListStyle& style) {
  const TListLevel& level = list.Levels[static_cast<size_t>(index)];
  return level.NumberStyle == style.Style && (!style.Bullet || level.NumberText == std::u16string{style.Bullet});
}

// Null when nothing is said.
const TListStyle* StatedListStyle(const TNode& node, const TDeclarations& declarations) {
  std::string_view name;
  for (const auto& [type, style] : ListTypes) {
    if (node.Is("ol li") && type == node.Attribute("type")) name = style;
  }
  // The type attribute is only the starting point: a later CSS declaration with a known name
  // replaces it. In "square inside" the first word is found and the second passed over.
  const TListStyle* stated = std::ranges::find(ListStyles, name, &TListStyle::Name);
  for (const auto& [property, value] : declarations) {
    if (property != "list-style" && property != "list-style-type") continue;
    for (const std::string_view part : SplitCssValue(value)) {
      const TListStyle* style = std::ranges::find(ListStyles, part, &TListStyle::Name);
      if (style != std::end(ListStyles)) stated = style;
    }
  }
  return stated == std::end(ListStyles) ? nullptr : stated;
}

std::string_view BookmarkOf(const TNode& node) {
  return node.Attribute(node.Is("a") && node.Attribute("id").empty() ? "name" : "id");
}

// As they are in the document, or would be if they were used there. That of the text stands first: it is the usual one.
void ImportHeadingStyles(TStyleList& styles, TDocEditing* target) {
  std::vector<TStyleList> sheets;
  // The order of the sheets is that of preference: the document itself, its template, and the
  // program's own sheet, which is the only one when there is no target.
  if (target) sheets = {WithoutLists(target->Styles), WithoutLists(target->LoadTemplateStyles())};
  sheets.push_back(StyleManager->DefaultSheet);
  for (const bool headings : {false, true}) {
    for (const TStyleList& sheet : sheets) {
      TImportStylesInfo info(sheet);
      for (int i = 0; i < sheet.Count(); i++) {
        if (headings ? sheet[i]->IsHeading() : sheet[i]->Id == siNormal) info.Requested.push_back(i);
      }
      styles.ImportStyles(info);
    }
  }
}

// Headings that a document lacks are kept with what follows, and no larger than those above them. Where the template
// doesn't know them either, they look like these.
void ShapeMissingHeadings(TStyleList& styles, const TStyleList& target) {
  const TStyle* above = nullptr;
  for (int id = siHeading1; id <= siHeading9; id++) {
    // The index isn't checked, so ImportHeadingStyles must have brought all nine headings before.
    TStyle& style = *styles[styles.IndexOfId(id)];
    const bool isMissing = target.IndexOfId(id) < 0, hasLook = !isMissing || !style.CharFormat.IsClear();
    if (isMissing) style.ParFormat.Set(ppKeepWithNext, 1);
    if (isMissing && above) {
      TCharFormat chars, higher;
      TParFormat place;
      // Sizes are compared after resolving, since a style may take its size from the one it is
      // based on. A missing heading of size 32 below one of size 28 is set to 28.
      style.ResolveFormat(&chars, nullptr);
      above->ResolveFormat(&higher, &place);
      if (!hasLook) {
        style.CharFormat = higher;
        for (const TParProp prop : {ppAlignment, ppSpaceBefore, ppSpaceAfter}) style.ParFormat.Set(prop, place[prop]);
      } else if (chars[cpSize] > higher[cpSize]) {
        style.CharFormat[cpSize] = higher[cpSize];
      }
    }
    // A heading that merely copied its look isn't taken as the measure for the next; the last one
    // with a look of its own remains it.
    if (hasLook) above = &style;
  }
}

// Counts at any depth, cells of nested tables included.
size_t CountCells(const TNode& node) {
  size_t count = node.Is("td th");
  for (const TNode* child : node.Children) count += CountCells(*child);
  return count;
}

// What all letters have that new cells will replace. The marks of the old ones count where nothing else stands.
TCharFormat FormatOfReplaced(TDocEditing& doc) {
  if (!doc.HasSelection()) return DefaultCharFormat();
  TCompoundFragment texts;
  for (const auto& [start, end] : doc.Selection) {
    for (int par = start.Par; par <= end.Par; par++) {
      // The mark is the last character of a paragraph: with "hello" the length is 6, the mark
      // stands at 5 and the text is 0 to 5.
      const int32_t mark = doc.GetParLength(par) - 1;
      const int32_t from = par == start.Par ? start.Offset : 0, to = par == end.Par ? std::min(end.Offset, mark) : mark;
      if (from < to) texts.Gather(MakeParFragment(par, from, to));
      if (mark == 0 && !doc.IsRowEnd(par)) texts.Gather(MakeCharFragment(par, 0));
    }
  }
  return texts.IsCaretOnly() ? DefaultCharFormat() : doc.GetCommonCharFormat(texts);
}

bool ComesToHeading(const TDocEditing& target) {
  const TStyle* style = target.Pars[target.GetSelStartPos().Par]->GetStyle();
  return style && style->IsHeading();
}

// What the page says nothing about. Words look like the text that they join; paragraphs bring their own style, and take
// the font and language alone, in a cell the size too. Beside a heading they are text like all other.
TCharFormat BaseFormat(TDocEditing& target, bool words, bool forCell) {
  TCharFormat there = GetFormatForText(target), normal;
  const TCharFormat usual = DefaultCharFormat();
  TCharFormat base = words ? there : usual;
  // A document without a normal style lends its first one instead.
  target.Styles[std::max(0, target.Styles.IndexOfId(siNormal))]->ResolveFormat(&normal, nullptr);
  if (!words && !forCell && ComesToHeading(target)) there[cpFont] = normal[cpFont];
  // A symbol font at the caret isn't passed on, as the words of the page would turn into signs.
  base[cpFont] = FontManager->FontOf(there)->Symbol ? usual[cpFont] : there[cpFont];
  base[cpLanguage] = there[cpLanguage];
  base[cpSize] = words || forCell ? there[cpSize] : normal[cpSize];
  LeavePlaceholder(base, *target.Pars[target.GetSelStartPos().Par]);
  return base;
}

// A paragraph alone is words to those behind which it comes or whose place it takes, and to an empty item.
bool JoinsWords(const TDocEditing& target) {
  const TDocPos place = target.GetSelStartPos();
  if (target.HasSelection()) {
    // The selection has to end before the end of the paragraph in which it starts; one that takes
    // in the whole paragraph gets a paragraph in return.
    return target.HasSingleSelection() && target.Selection[0].End < target.GetParEndPos(place.Par);
  }
  // Length 1 is the mark alone, hence an empty item.
  return place.Offset > 0 || (target.Pars[place.Par]->GetList() && target.GetParLength(place.Par) == 1);
}

// What a browser says of copied words in full holds where they stood. Those that come into a heading look like it.
void LeaveCopiedLook(TNode& node) {
  if (IsCopiedLook(node)) std::erase_if(node.Attributes, [](const auto& each) { return each.first == "style"; });
  for (TNode* child : node.Children) LeaveCopiedLook(*child);
}

// Whether an element says how the whole heading looks: the heading itself, or what holds all of its text.
bool IsWholeHeading(const TNode& node) {
  // Blank text and unseen elements don't count as neighbours. In an h2 that holds only a b
  // element, the climb from b reaches the h2; with more words beside it, two children are seen and
  // the climb stops at b.
  const auto isSeen = [](const TNode* child) {
    return !child->Unseen && !(child->Name.empty() && Trimmed(child->Text).empty());
  };
  const TNode* element = &node;
  while (element->Is("b strong font span") && std::ranges::count_if(element->Parent->Children, isSeen) == 1) {
    element = element->Parent;
  }
  return element->Is(Headings);
}

// The first one is the browser's; what the page says comes behind it.
void ReplaceUsualSize(TDeclarations& declarations, int32_t halfPoints) {
  // Only for headings: a font-size must be among the declarations, as the result of the search is
  // used unchecked. 23 half-points become 11.5pt, 24 become 12pt.
  const auto usual = std::ranges::find(declarations, "font-size", &TDeclaration::Name);
  usual->Value = std::to_string(halfPoints / 2) + (halfPoints % 2 ? ".5pt" : "pt");
}

// Bullets that word processors have written as letters of a symbol font, with blanks that are none of its signs.
std::u16string SignsOf(std::u16string_view text, std::u16string_view font) {
  constexpr char16_t NoBreakSpace = 0xA0;
  std::u16string signs;
  for (const char16_t c : text) signs += c == NoBreakSpace ? std::u16string(1, c) : TextOfSymbols(font, {&c, 1});
  return signs;
}

}  // namespace

TReader::TReader(TLoadContext& context) : context_(context), builder_(context) {}

// The steps build on each other. The style rules are gathered before the passes that take them,
// and pictures and bookmarks before the walk, which needs to know them in advance.
void TReader::Read(TTree tree) {
  // Null when the page is loaded as a document of its own; target_ is then null too, and the
  // page's look counts alone.
  auto* target = dynamic_cast<TDocFiles*>(context_.Options.InsertInto);
  if (target) {
    room_ = target->GetCaretTextAreaSize();
    isOpen_ = FindOpenStyles(*target, false);
  }
  target_ = target;
  const bool forCell = context_.Doc.StateFlags[sfPasteIntoTable];
  ImportHeadingStyles(context_.Doc.Styles, target);
  if (target) ShapeMissingHeadings(context_.Doc.Styles, target->Styles);
  context_.ListsRead = true;

  const TNode* page = tree.Root().Child("html");
  if (const TNode* head = page ? page->Child("head") : nullptr) {
    for (const TNode* child : head->Children) {
      if (child->Is("style")) rules_.ParseCssRules(child->Text);
    }
  }
  JoinSplitLists(tree.Root());
  WriteInLines(tree);
  ResolveDisplay(tree.Root(), rules_);
  OpenLoneParagraph(tree.Root(), forCell || (target && JoinsWords(*target)));
  ReduceBlanks(tree.Root(), rules_);
  const TNode& body = page && page->Child("body") ? *page->Child("body") : tree.Root();
  FetchPictures(body);
  // Collected ahead of the walk, so that a link can lead to a place further down.
  CollectBookmarks(body);
  const bool words = std::ranges::none_of(body.Children, [](const TNode* child) { return HoldsParagraphs(*child); });
  if (target && words && ComesToHeading(*target)) LeaveCopiedLook(tree.Root());
  TCharFormat base = target ? BaseFormat(*target, words, forCell) : DefaultCharFormat();
  if (target && !words && forCell) {  // a value is as bold as its place, and as all that it replaces
    const bool atCaret = !target->HasSelection() && CountCells(body) == 1;
    const TCharFormat there = atCaret ? GetFormatForText(*target) : FormatOfReplaced(*target);
    // Anything but 1 gives 0, so where the replaced text is only partly bold the new values are
    // not.
    for (const TCharProp prop : {cpBold, cpItalic}) base[prop] = there[prop] == 1;
  }
  ConvertHtmlElement(body, {TElementLook(base, room_.cx)});
  // A block that has ended, or a break at the very end, completes the paragraph. Loose words come
  // here with neither, and their paragraph is only closed.
  if ((blockEnded_ && !builder_.Filler.IsEmpty()) || breakOpen_) NewHtmlParagraph();
  if (builder_.Filler.IsOpen()) builder_.ClosePar(par_);
  builder_.Finish();
  NameUnreadablePictures();
}

// Decides what an element becomes at this place. Only a table outside other tables becomes one;
// parts of tables in a wrong place, or within a list, are plain blocks whose text still comes
// through.
TReader::TRole TReader::RoleOf(const TNode& node, const TScope& scope) const {
  if (!node.Block) return Inline;
  if (node.Is("ol ul")) {
    const auto isItem = [](const TNode* child) { return child->Is("li") && child->Block; };
    // A list element without items is no list, but its content is kept.
    return std::ranges::any_of(node.Children, isItem) ? List : PlainBlock;
  }
  if (node.Is("li") && scope.List && node.Parent->Is("ol ul")) return Item;
  if (builder_.HasFlatTables()) return PlainBlock;
  if (node.Is("table") && scope.Tables == 0) return node.PlacesTables ? PlainBlock : Table;
  if (scope.List || scope.Tables != 1) return PlainBlock;
  if (node.Is("tr") && !inRow_ && node.Child("td th")) return Row;
  // As many cells ended as begun means that none is open, so a cell nested in another becomes a
  // plain block.
  const bool betweenCells = inRow_ && std::ssize(rows_.back().Spans) == builder_.CellsEnded();
  return node.Is("td th") && betweenCells && node.Parent->Is("tr") ? Cell : PlainBlock;
}

// Few pages say that the names of the columns are the head of the table.
static bool NamesColumns(const TNode& row) {
  const auto count = [&](std::string_view names) {
    return std::ranges::count_if(row.Children, [&](const TNode* child) { return child->Is(names); });
  };
  // A single th beside nothing else isn't enough, as it may be a title.
  return count("th") > 1 && !row.Child("td");
}

// Handles one node and, by ConvertContent, all below it. outer stays as it was for the siblings;
// changes go into the copy named scope.
void TReader::ConvertHtmlElement(const TNode& node, const TScope& outer) {
  if (node.Unseen) return;
  if (node.Name.empty() && node.Parent) {
    // A blank between pictures that are left out would otherwise begin a paragraph of its own.
    const bool isBetweenPictures = node.Text == " " && builder_.Filler.IsEmpty() && LeavesPictures();
    if (node.Text.empty() || isBetweenPictures) return;
    BreakBefore(node, outer, Inline);
    const std::u16string text = Utf8ToWide(node.Text), &signs = outer.Look.SymbolFont();
    return AppendHtmlText(signs.empty() ? text : SignsOf(text, signs), outer);
  }
  if (IsEndOfCopy(node)) {
    blockEnded_ = true;
    return;
  }
  const TRole role = RoleOf(node, outer);
  // Has to come before any new format is set, because it ends the paragraph above with the formats
  // that par_ still holds.
  const bool lineBroken = BreakBefore(node, outer, role);
  if (role == Table && IsInItemPar(outer)) NewHtmlParagraph();  // it has nothing but its number
  const bool link = node.Is("a") && !outer.InLink && !node.Attribute("href").empty();
  TDeclarations declarations = DeclarationsOf(node, rules_, link);
  for (TDeclaration& declaration : declarations) {  // a rule is filled, not the line on which it stands
    if (node.Is("hr") && declaration.Name.starts_with("background")) declaration.Name = "color";
  }
  if (node.PlacesTables && outer.Tables == 0) {  // the ground of the page, not of the text on it
    std::erase_if(declarations, [](const TDeclaration& each) { return each.Name.starts_with("background"); });
  }
  TScope scope = outer;
  // The digit in the name is the level, so h3 gives 3, which is also the id of its style.
  if (node.Is(Headings)) scope.Heading = node.Name[1] - '0';
  const TStyle* heading = HeadingOfTarget(scope.Heading);
  TCharFormat there;
  if (heading) heading->ResolveFormat(&there, nullptr);
  // Done before the declarations are applied: a size that the page itself names stands behind this
  // one and still wins.
  if (heading && node.Is(Headings)) ReplaceUsualSize(declarations, there[cpSize]);
  scope.Look.ApplyCssDeclarations(node, declarations);
  if (heading && IsWholeHeading(node)) scope.Look.TakeStyle(there);
  // Kept for the paragraph mark. Inline elements leave it alone, so a bold word doesn't change it.
  if (node.Block) scope.Block = scope.Look.CharFormat(scope.CellShading);
  // An outermost table that only places others isn't counted, so that a table within it still
  // finds 0 and can become a real one.
  scope.Tables += node.Is("table") && (!node.PlacesTables || scope.Tables > 0);

  const bool hasSpace = (role == List && !outer.List && outer.Tables == 0) || role == Table;
  // Margins that meet don't add up, the larger one counts: 120 pending and 240 here give 240.
  // BeginParagraph hands the space to a paragraph.
  if (hasSpace) space_ = std::max(space_, scope.Look.Margin(sideTop));

  TNumbering numbering;
  if (role == List) {
    const int start = BeginList(node, declarations, scope);
    // The count lives in this call, and the scopes of the items point to it, so that each item
    // goes on where the last one stopped. It must not be used after the element is done; ended_
    // therefore takes a copy.
    numbering = {scope.List, start, start, node.HasAttribute("reversed") ? -1 : 1};
    scope.Numbering = &numbering;
  }
  if (role == Item) BeginItem(node, declarations, scope);
  if (role == Table) {
    BeginTable(node, scope.Look);
    // Paragraphs in the cells are not items of the list around the table.
    scope.List = nullptr;
    scope.ItemPar = -1;
  }
  // Asked before BeginRow, while rows_ is still empty for the first row. Only that one is tested
  // for column names.
  if (role == Row) BeginRow(node.Parent->Is("thead") || (rows_.empty() && NamesColumns(node)));
  if (role == Cell) BeginCell(node, declarations, scope);
  // A block that only broke a line stays in the paragraph of its item and must not replace that
  // paragraph's formats.
  if ((node.Block && !lineBroken) || builder_.Filler.IsEmpty()) BeginParagraph(scope);
  builder_.Filler.Format = scope.Look.CharFormat(scope.CellShading);
  if (const std::u16string id = Utf8ToWide(BookmarkOf(node)); !id.empty()) {
    // Begun and ended at once: the bookmark marks the place where the element starts, not its
    // content.
    builder_.BeginBookmark(id);
    builder_.EndBookmark(id);
  }

  const auto start = Place();
  ConvertContent(node, declarations, scope);

  // Only for outermost lists; BeginList looks here when a later list starts at a higher number.
  if (role == List && !outer.List) ended_ = numbering;
  // Keeps the caption on the page of its table. The paragraph is still open here, so par_ is its
  // format.
  if (node.Is("caption") && !inRow_) par_.Set(ppKeepWithNext, 1);
  // An item that added nothing still gets a paragraph, or its number would be lost.
  if (role == Item && Place() == start) NewHtmlParagraph();
  if (role == Cell) EndCell();
  if (role == Row) FinishHtmlRow();
  if (role == Table) EndTable(StatedWidth(declarations, scope.Look), StatedAlignment(declarations, outer.Look));
  if (hasSpace) space_ = std::max(space_, scope.Look.Margin(sideBottom));
  // Only noted: the paragraph ends when something follows. The body is left out, so that a page of
  // mere words doesn't end in a paragraph of its own.
  if (node.Block && !node.Is("body")) blockEnded_ = true;
}

// Blocks begin paragraphs, but within an item of a list only lines, unless a heading ends or begins. True for a line.
bool TReader::BreakBefore(const TNode& node, const TScope& scope, TRole role) {
  // The exchange stands first so that the flag is cleared in any case; behind node.Block it would
  // be skipped and survive to the next node.
  const bool between = std::exchange(blockEnded_, false) || node.Block;
  if (between) isNextLine_ = false;
  if (!between || (builder_.Filler.IsEmpty() && !breakOpen_)) return false;
  const bool sameText = scope.Heading == heading_ && !node.Is(Headings);
  const bool line = IsInItemPar(scope) && sameText && role != Table && !node.Is("li ol ul");
  if (!line) return NewHtmlParagraph(), false;
  // A break that was held back is written now. Without one, a line that already ends in a break
  // gets no second.
  if (std::exchange(breakOpen_, false) || builder_.Filler.Par().GetLastChar() != scLineBreak) {
    builder_.Special(scLineBreak);
  }
  return true;
}

void TReader::CollectBookmarks(const TNode& node) {
  if (node.Unseen) return;
  bookmarks_.emplace(BookmarkOf(node));
  for (const TNode* child : node.Children) CollectBookmarks(*child);
}

// Browsers write addresses in full. What a link within the page leads to may have been copied with it.
THyperlink TReader::LinkOf(const TNode& node) const {
  const std::string_view address = Trimmed(node.Attribute("href"));
  const size_t hash = std::min(address.find('#'), address.size());
  // Without a hash sign both positions fall on the end and the anchor is empty. From
  // "a.html#part%201" come the page "a.html" and the anchor "part 1".
  const std::string anchor = PercentDecoded(address.substr(std::min(hash + 1, address.size())));
  std::u16string page = Utf8ToWide(address.substr(0, hash));
  const std::u16string& source = context_.Options.Source;
  const bool ofSite = page.starts_with(u"//") || page.find(u'?') != page.npos;
  // Addresses with a scheme, a host or a query stay encoded, since decoding could change what they
  // mean.
  if (!ofSite && page.find(u':') == page.npos)
    page = Utf8ToWide(PercentDecoded(address.substr(0, hash)));  // a file beside this one
  // A link to the page itself becomes one within the document, but only if its goal came along;
  // otherwise it keeps leading to the page.
  if (!anchor.empty() && page == source.substr(0, source.find(u'#')) && bookmarks_.contains(anchor)) page.clear();
  return {page, Utf8ToWide(anchor), Utf8ToWide(node.Attribute("title"))};
}

bool TReader::LeavesPictures() const {
  return (context_.Options.AskedForPictures || context_.Doc.StateFlags[sfQuietLoad]) && pictures_.empty();
}

// Nobody misses a photo that was refused, but a formula in its sentence.
bool TReader::IsDispensable() {
  if (!LeavesPictures()) return false;
  // A picture behind a blank stands within a sentence and may be a formula, so its alternative
  // text is written. At the start of a paragraph or right behind a word it is dropped.
  return builder_.Filler.IsEmpty() || !builder_.Filler.Par().GetText().ends_with(u' ');
}

// But pictures that the page only names.
static bool HoldsAnything(const TNode& node) {
  return node.Text.find_first_not_of(" \r\n\t") != node.Text.npos || node.Attribute("src").starts_with("data:") ||
         std::ranges::any_of(node.Children, [](const TNode* child) { return HoldsAnything(*child); });
}

void TReader::ConvertContent(const TNode& node, const TDeclarations& declarations, TScope& scope) {
  // Links don't nest, so only the outermost counts. One around nothing but left-out pictures is
  // dropped with them.
  const bool leads = node.Is("a") && !scope.InLink && !(LeavesPictures() && !HoldsAnything(node));
  const THyperlink link = leads ? LinkOf(node) : THyperlink();
  const bool linked = !link.Target.empty() || !link.Anchor.empty();
  // Each depth has a pair of marks: the outer quotation takes 0 and 1, one within it 2 and 3.
  const size_t quote = 2 * scope.Quotes;
  scope.InLink |= linked;
  scope.Quotes += node.Is("q");

  // Written before the field begins, or the line break would become part of the link.
  if (linked) AddOpenBreak();
  if (linked) builder_.BeginField(BuildHyperlinkField(link));
  // Measured behind the start of the field, so that only what the link shows counts as content.
  const auto start = Place();
  const int shapes = context_.Doc.Shapes.Count();
  if (node.Is("q")) AppendHtmlText(std::u16string{scope.Look.Quote(quote)}, scope);
  if (node.Is("br")) BreakLine();
  if (node.Is("hr")) AddRule(node, declarations, scope.Look);
  if (node.Is("img") && !AddPicture(node, declarations, scope.Look) && !IsDispensable()) {  // as browsers do
    AppendHtmlText(ReplaceCharW(Utf8ToWide(node.Attribute("alt")), u'\n', u' '), scope);
  }
  for (const TNode* child : node.Children) ConvertHtmlElement(*child, scope);
  if (node.Is("q")) AppendHtmlText(std::u16string{scope.Look.Quote(quote + 1)}, scope);
  const bool nothing = Place() == start && context_.Doc.Shapes.Count() == shapes;
  // A link that shows nothing gets a blank to stand on. Shapes are counted separately, as a
  // picture may leave the place in the text unchanged.
  if (linked && nothing) AppendHtmlText(u" ", scope);
  if (linked) builder_.EndField();
}

void TReader::AppendHtmlText(std::u16string_view text, const TScope& scope) {
  builder_.Filler.Format = scope.Look.CharFormat(scope.CellShading);
  if (builder_.Filler.IsEmpty()) BeginParagraph(scope);
  // Words have come, so the space due to the list or table before them is settled. BeginParagraph
  // above must see it first.
  space_ = 0;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(u"\r\n"), text.size());
    if (end > 0) AddOpenBreak();
    builder_.Text(text.substr(0, end));
    text.remove_prefix(end);
    if (text.empty()) break;
    // A line feed breaks the line, a carriage return begins a paragraph. Within an item both break
    // the line, as a new paragraph would leave the item.
    if (text[0] == u'\n' || IsInItemPar(scope)) {
      BreakLine();
    } else {  // the lines of preformatted text are paragraphs, with no space between them
      par_.Set(ppSpaceAfter, 0);
      NewHtmlParagraph();
      // Set after NewHtmlParagraph, which clears it, and before BeginParagraph, which reads it to
      // leave out the space above.
      isNextLine_ = true;
      BeginParagraph(scope);
    }
    text.remove_prefix(1);
  }
}

void TReader::BreakLine() {
  // Of two breaks in a row the first is written here and the second waits. One at the end of a
  // paragraph is never written, since the end of the paragraph already ends the line.
  AddOpenBreak();
  breakOpen_ = true;
}

void TReader::AddOpenBreak() {
  if (std::exchange(breakOpen_, false)) builder_.Special(scLineBreak);
}

TPar* TReader::ParAbove() {
  const int above = Place().first - 1;
  return above >= 0 ? builder_.Filler.Story()[above] : nullptr;
}

void TReader::BeginParagraph(const TScope& scope) {
  par_ = scope.Look.ParFormat();
  mark_ = scope.Block;
  heading_ = scope.Heading;
  if (isNextLine_) par_.Set(ppSpaceBefore, 0);
  // The space goes below the paragraph above if that has less: with 120 there and 240 due it is
  // raised to 240, with 300 it stays. Behind a table or an item the new paragraph takes it above
  // itself.
  if (TPar* above = inRow_ ? nullptr : ParAbove(); above && above->Format[ppSpaceAfter] < space_) {
    if (above->Format[ppInTable] || above->Format[ppList] > 0)
      par_.Set(ppSpaceBefore, std::max(par_[ppSpaceBefore], space_));
    else  // an item would take it along when the list is sorted
      above->Format.Set(ppSpaceAfter, space_);
  }
  par_.Set(ppInTable, inRow_);
  if (scope.List) {
    const TParFormat& indents = scope.List->Level(scope.ListLevel).ParFormat;
    par_.Set(ppLeftIndent, indents[ppLeftIndent]);
    // Only the first paragraph of an item bears the number; those that follow are merely indented
    // like it.
    if (IsInItemPar(scope)) {
      par_.Set(ppList, static_cast<int32_t>(scope.List->Handle()));
      par_.Set(ppListLevel, LevelIndex(scope.ListLevel));
      OverrideParProps(par_, indents);
    }
  }
  if (const int style = scope.Heading ? context_.Doc.Styles.IndexOfId(scope.Heading) : -1; style >= 0) {
    par_.Set(ppStyle, style);
    par_.Set(ppOutlineLevel, scope.Heading - 1);
  }
  // Comes after the style is set, which it looks up in par_.
  TakeStyleOfTarget(scope);
  if (scope.Heading) ShapeNewStyle(scope);
}

// Headings look as their styles do in the document, or would if they were used there, but for a size that the page
// names. The first text of a new document brings its own look.
const TStyle* TReader::HeadingOfTarget(int level) const {
  if (!target_ || level == 0) return nullptr;
  const TStyle* style = context_.Doc.Styles[context_.Doc.Styles.IndexOfId(level)];
  while (level > 0 && target_->Styles.IndexOfId(level) < 0) level--;
  // For a heading that the document lacks, the nearest higher one decides: with only 1 and 2
  // there, level 4 asks level 2. If there is none, a style without any character format counts as
  // open.
  const bool isOpen =
      level > 0 ? isOpen_(*target_->Styles[target_->Styles.IndexOfId(level)]) : style->CharFormat.IsClear();
  return isOpen ? nullptr : style;
}

// One that nobody has chosen there looks like the first heading that has it.
void TReader::ShapeNewStyle(const TScope& scope) {
  // The insertion stands last, so a level is marked as shaped only when this heading really shapes
  // it. Later ones with the same level change nothing.
  if (!target_ || HeadingOfTarget(scope.Heading) || !shaped_.insert(scope.Heading).second) return;
  TStyle& style = *context_.Doc.Styles[par_[ppStyle]];
  TCharFormat look = scope.Block;
  // These belong to the words, not to the look of a heading.
  look[cpLanguage] = look[cpCharStyle] = Unset;
  OverrideCharProps(style.CharFormat, look);
  for (const TParProp prop : {ppAlignment, ppLineSpacing, ppLineSpacingMultiple, ppSpaceBefore, ppSpaceAfter}) {
    style.ParFormat.Set(prop, par_[prop]);
  }
}

// What no page says comes from the style that the paragraph will have in the document.
void TReader::TakeStyleOfTarget(const TScope& scope) {
  if (!target_) return;
  const TStyle& style = *context_.Doc.Styles[par_[ppStyle]];
  TParFormat there;
  style.ResolveFormat(nullptr, &there, TStyle::ListIndents);
  for (const TParProp prop : {ppWidowControl, ppKeepWithNext, ppKeepTogether, ppPageBreakBefore, ppNoHyphenation,
                              ppContextualSpacing, ppSuppressLineNumbers}) {
    par_.Set(prop, there[prop]);
  }
  // A style that begins a new page must not do so within a table.
  if (inRow_) par_.Set(ppPageBreakBefore, 0);
  if (HeadingOfTarget(scope.Heading)) {
    for (const TParProp prop : {ppAlignment, ppLineSpacing, ppLineSpacingMultiple, ppSpaceBefore, ppSpaceAfter, ppTabs,
                                ppBorders, ppShading}) {
      par_.Set(prop, there[prop]);
    }
    if (!scope.List) {
      for (const TParProp prop : {ppFirstIndent, ppLeftIndent, ppRightIndent}) par_.Set(prop, there[prop]);
    }
  }
  // A list of the page goes before that of the style. Otherwise a numbered heading style brings
  // its numbering and the indents that belong to it.
  if (scope.List || !style.HasList()) return;
  for (const TParProp prop : {ppList, ppListLevel, ppFirstIndent, ppLeftIndent}) par_.Set(prop, there[prop]);
}

void TReader::TakeMarkFormat() {
  // The mark of an item looks like its block, not like the last words before it.
  if (par_[ppList] > 0) builder_.Filler.Format = mark_;
}

void TReader::NewHtmlParagraph() {
  breakOpen_ = isNextLine_ = false;
  // Saved because TakeMarkFormat may change the format for the mark alone; what follows goes on as
  // before.
  const TCharFormat format = builder_.Filler.Format;
  TakeMarkFormat();
  builder_.EndPar(par_);
  builder_.Filler.Format = format;
  par_ = inRow_ ? CellParFormat() : DefaultParFormat();
}

// Index of the current paragraph and length of its text. With three in the story it is 2 while the
// last is open, and 3 with length 0 once it is closed.
std::pair<int, int32_t> TReader::Place() {
  TParFiller& filler = builder_.Filler;
  return {filler.Story().Count() - filler.IsOpen(), filler.IsOpen() ? filler.Par().Length() : 0};
}

// A list within one of its own kind is a deeper level of that one, unless another there was numbered otherwise. One
// that counts on behind a picture or some text is the same list.
int TReader::BeginList(const TNode& node, const TDeclarations& declarations, TScope& scope) {
  constexpr int32_t FirstIndent = 720, Step = 360;
  constexpr size_t Decimal = 3;
  const bool bullets = node.Is("ul");
  // Bullets change with the level and begin again at the fourth; numbers are decimal at each
  // level.
  const auto usual = [&](int level) { return &ListStyles[bullets ? static_cast<size_t>(level % 3) : Decimal]; };
  const auto items = std::ranges::count_if(node.Children, [](const TNode* child) { return child->Is("li"); });
  // A reversed list of five items starts at 5 and counts down.
  const int first = node.HasAttribute("reversed") ? static_cast<int>(items) : 1;
  const int start = bullets ? 1 : std::clamp(StrToIntDef(node.Attribute("start"), first), 0, 32767);
  const int level = scope.List ? scope.ListLevel + 1 : 0, own = LevelIndex(level);
  const TListStyle* style = StatedListStyle(node, declarations);
  if (!style) style = usual(own);
  // After three items Counted is 4, so an ordered list with start 4 goes on with the same list if
  // its style agrees.
  if (!scope.List && !bullets && start > 1 && ended_.List && ended_.Counted == start &&
      HasListStyle(*ended_.List, own, *style)) {
    TListLevel rest = ended_.List->Levels[0];
    rest.Start = start;
    // The indent of the old list is in use already and can't be widened here. Where the higher
    // numbers don't fit, a new list is made below.
    if (NumbersWidth(node, rest, scope) <= -rest.ParFormat[ppFirstIndent]) {
      scope.List = ended_.List;
      return start;
    }
  }
  const auto fits = [&](const TAutoList& list) {
    return !list.Levels[static_cast<size_t>(own)].IsSet || HasListStyle(list, own, *style);
  };
  if (!scope.List || scope.List->IsBulletLevel(scope.ListLevel) != bullets || start != 1 || !fits(*scope.List)) {
    scope.List = context_.Doc.NewAutoList();
    // All levels get a usual style and indent, 720 and 360 more for each level, so that lists
    // nested in this one can use them unprepared.
    for (int each = 0; each < TAutoList::LevelCount; each++) {
      SetListStyle(*scope.List, each, *usual(each));
      scope.List->Levels[static_cast<size_t>(each)].ParFormat = {{ppLeftIndent, FirstIndent + Step * each},
                                                                 {ppFirstIndent, -Step}};
    }
  }
  scope.ListLevel = level;
  SetListStyle(*scope.List, own, *style);
  TListLevel& stated = scope.List->Levels[static_cast<size_t>(own)];
  stated.Start = start;
  // Marks the level as taken: fits then lets only lists with the same style share it.
  stated.IsSet = true;
  // Such lists are often menus or plain lines, and stand at the margin without room for a number.
  if (level == 0 && style->Style == nsNone && scope.Look.HasNoPadding(sideLeft)) {
    stated.ParFormat = {{ppLeftIndent, 0}, {ppFirstIndent, 0}};
    return start;
  }
  // Numbers of width 500 widen the hanging indent from 360 to 500 and leave the left indent at
  // 720; with 800 both become 800.
  if (const int32_t room = bullets ? 0 : NumbersWidth(node, stated, scope); room > -stated.ParFormat[ppFirstIndent]) {
    stated.ParFormat.Set(ppFirstIndent, -room);
    stated.ParFormat.Set(ppLeftIndent, std::max(room, stated.ParFormat[ppLeftIndent]));
  }
  return start;
}

// Of the widest one, with a blank behind it. All items are taken to look like the first.
int32_t TReader::NumbersWidth(const TNode& list, const TListLevel& level, const TScope& scope) {
  // A scratch paragraph that never enters the text. All numbers go into it as words parted by
  // blanks, and the widest word is the answer; the no-break space keeps the gap behind a number in
  // its word.
  TPar numbers(context_.Doc);
  int next = level.Start;
  for (const TNode* item : list.Children) {
    if (!item->Is("li")) continue;
    if (numbers.Content.IsEmpty()) {
      TElementLook look = scope.Look;
      look.ApplyCssDeclarations(*item, DeclarationsOf(*item, rules_, false));
      numbers.Content.AddFirstFormat(look.CharFormat(scope.CellShading));
    }
    const int number = std::clamp(StrToIntDef(item->Attribute("value"), next), 0, 32767);
    // A stated value moves the count for those behind it, as in BeginItem: start 9 with three
    // plain items measures 9, 10 and 11.
    next = number + (list.HasAttribute("reversed") ? -1 : 1);
    numbers.Content.AddText(context_.Doc.ListNumberText(numbers, number, level.NumberStyle) + u".\u00A0 ");
  }
  return MeasureText(numbers).Word;
}

void TReader::BeginItem(const TNode& node, const TDeclarations& declarations, TScope& scope) {
  TNumbering& numbering = *scope.Numbering;
  const int own = LevelIndex(scope.ListLevel);
  // Taken from the count, as an item before may have replaced the list.
  scope.List = numbering.List;
  // Stays so when the item turns out to have no number.
  scope.ItemPar = -1;
  const auto isDisplay = [](const TDeclaration& declaration) { return declaration.Name == "display"; };
  // Searched from behind because the last declaration wins. An item shown as something else gets
  // no number and doesn't advance the count.
  const auto display = std::ranges::find_if(declarations.rbegin(), declarations.rend(), isDisplay);
  if (display != declarations.rend() && !display->Value.starts_with("list-item")) return;

  const int number = std::clamp(StrToIntDef(node.Attribute("value"), numbering.Next), 0, 32767);
  numbering.Next = number + numbering.Step;
  const TListStyle* style = StatedListStyle(node, declarations);
  const int numberStyle = style ? style->Style : numbering.List->Levels[static_cast<size_t>(own)].NumberStyle;
  if (numberStyle == nsNone) return;
  // If item 2 is followed by one with value 7, Counted is 3, and a copy of the list starting at 7
  // takes over for the items that follow. A reversed list needs such a copy for each numbered item
  // after the first.
  if (number != numbering.Counted && numbering.List->IsNumberedLevel(own)) {  // a list counts upwards only
    scope.List = context_.Doc.NewAutoList();
    scope.List->AssignLevels(*numbering.List);
    scope.List->Levels[static_cast<size_t>(own)].Start = number;
    numbering.List = scope.List;
  }
  // What the list itself would give next, whatever the page says; Next holds what the page
  // expects.
  numbering.Counted = number + 1;
  if (style) SetListStyle(*scope.List, own, *style);
  // Remembers which paragraph bears the number.
  scope.ItemPar = Place().first;
}

}  // namespace html
