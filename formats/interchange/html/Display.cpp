/*
 * Decides for the elements of a page whether they show anything, whether they begin a line and
 * what blank or tab parts them from their neighbours, and changes the tree where the page looks
 * different from its source. The walk goes from the root down: what an element usually is gives
 * way to its declarations, then to the least its parent asks for, and then its children follow.
 * Neighbours are joined on the way back up, since that depends on the finished flags of the
 * children. OpenLoneParagraph works on these flags afterwards and turns the wrapping of a pasted
 * piece back into text of the line.
 */
#include "formats/interchange/html/Display.h"

#include <algorithm>

#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace html {
namespace {

// Each keeps its text farther from what is beside it than the one before.
enum TDisplay : uint8_t { Unseen, Inline, Word, Cell, Block };

// Elements that aren't listed are inline.
constexpr std::pair<std::string_view, TDisplay> Elements[] = {
    {"script style title template datalist annotation annotation-xml", Unseen},
    {"address article aside blockquote body canvas caption center dd details dialog dir div dl dt fieldset figcaption "
     "figure footer form h1 h2 h3 h4 h5 h6 h7 h8 h9 header hgroup hr legend li main menu nav noscript ol optgroup "
     "option p pre search section summary table td tfoot th thead tr ul video",
     Block},
};

// What a stated "display" makes of the element and of its children. Those of a flex box become
// blocks, while those of an inline one stay in the line with blanks between them.
constexpr struct TValue {
  std::string_view Name;
  TDisplay Own;
  TDisplay Children = Inline;  // what they are at least
} Values[] = {
    {"none", Unseen},       {"inline", Inline},       {"inline-block", Inline},      {"inline-table", Inline},
    {"contents", Inline},   {"block", Block},         {"flow-root", Block},          {"list-item", Block},
    {"flex", Block, Block}, {"grid", Block, Block},   {"inline-flex", Inline, Word}, {"inline-grid", Inline, Word},
    {"table", Block},       {"table-caption", Block}, {"table-row", Block},          {"table-cell", Cell},
    {"-webkit-box", Block},
};

// Whether the margins to the left and to the right are as wide as a blank.
std::pair<bool, bool> HasGaps(const TDeclarations& declarations) {
  // 60 twips are 4 pixels, or a quarter of the 12 points that "em" is taken to be here.
  const auto isGap = [](std::string_view margin) { return ParseCssLength(margin, 24, 24).Twips >= 60; };
  std::pair<bool, bool> gaps;
  for (const auto& [name, value] : declarations) {
    // This also drops gaps that were found in earlier declarations.
    if (name == "float" && value == "left") return {};  // the first letter of a word may
    const std::vector<std::string_view> parts = SplitCssValue(value);
    if (!name.starts_with("margin") || parts.empty()) continue;
    // One value holds for all sides. With two or more, the second is the right margin, and the
    // left one has a value of its own, the fourth, only if there are four: "0 4px" gives 4 pixels
    // on both sides.
    const size_t right = std::min<size_t>(parts.size() - 1, 1);
    if (name == "margin" || name == "margin-left") gaps.first = isGap(parts[parts.size() == 4 ? 3 : right]);
    if (name == "margin" || name == "margin-right") gaps.second = isGap(parts[right]);
  }
  return gaps;
}

// Wherever they are written, the first head stands on top, and the first foot at the bottom.
void OrderRows(std::vector<TNode*>& groups) {
  const auto first = [&](std::string_view names) {
    return std::ranges::find_if(groups, [&](const TNode* child) { return child->Is(names); });
  };
  // The foot goes first, since moving it shifts the groups behind it; the places of the head and
  // the first body are looked up afterwards. Caption, body, foot, head becomes caption, body,
  // head, foot and then caption, head, body, foot.
  if (const auto foot = first("tfoot"); foot != groups.end()) std::rotate(foot, foot + 1, groups.end());
  const auto head = first("thead"), body = first("tbody tfoot tr");
  if (head != groups.end() && body < head) std::rotate(body, head, head + 1);
}

// The control of a form has no text, though it shows some.
std::string ShownByControl(const TNode& input) {
  const std::string type = LowerCaseAsciiA(input.Attribute("type"));
  const bool checked = input.HasAttribute("checked");
  if (type == "checkbox") return checked ? "☒" : "☐";
  if (type == "radio") return checked ? "◉" : "○";
  constexpr std::string_view withoutText[] = {"button",   "color", "file",  "hidden", "image",
                                              "password", "range", "reset", "submit"};
  // Types that are missing or not listed show their value, as a text box does.
  return std::ranges::count(withoutText, type) > 0 ? "" : std::string(input.Attribute("value"));
}

// Of a list that is closed the page shows one entry, in the line.
void CloseList(TNode& select) {
  // With either of these the list stands open and keeps all its entries.
  if (select.HasAttribute("multiple") || select.HasAttribute("size")) return;
  std::vector<TNode*> options;
  for (TNode* child : select.Children) {
    if (child->Is("option")) options.push_back(child);
    if (child->Is("optgroup")) std::ranges::copy(child->Children, std::back_inserter(options));
  }
  // Groups may hold other nodes than entries, such as the blanks between them.
  std::erase_if(options, [](const TNode* child) { return !child->Is("option"); });
  if (options.empty()) return;
  const auto chosen = std::ranges::find_if(options, [](const TNode* each) { return each->HasAttribute("selected"); });
  // Without a chosen entry the first one is shown, as browsers do.
  select.Children = {chosen == options.end() ? options[0] : *chosen};
  // Under its old name the entry would count as a block and begin a line. This works because the
  // list is closed before its children are resolved.
  select.Children[0]->Name = "span";
}

// For screen readers alone: a box of a pixel, which shows nothing of what it holds.
bool IsTooSmallToSee(const TDeclarations& declarations) {
  int small = 0;
  bool clips = false;
  for (const auto& [name, value] : declarations) {
    small += (name == "width" || name == "height") && (value == "1px" || value == "0px" || value == "0");
    clips |= name.starts_with("overflow") && value.starts_with("hidden");
  }
  // Both sides have to be small, and the overflow hidden, or the text would still show outside of
  // the box.
  return small > 1 && clips;
}

bool HoldsTable(const TNode& node) {
  return std::ranges::any_of(node.Children,
                             [](const TNode* child) { return child->Is("table") || HoldsTable(*child); });
}

// More than one cell in the same row makes columns. The search goes through groups and rows but
// not into cells, so the columns of a nested table don't count for the outer one.
bool HasColumns(const TNode& part) {
  const auto isCell = [](const TNode* child) { return child->Is("td th"); };
  return std::ranges::count_if(part.Children, isCell) > 1 || std::ranges::any_of(part.Children, [](const TNode* child) {
           return child->Is("thead tbody tfoot tr") && HasColumns(*child);
         });
}

// Mails are often built so.
bool PlacesTables(const TNode& node) {
  // A part asks its parent's flag, so the flags have to be set from the table downwards. In a
  // table of one column that holds another table, a row without a table inside is still an
  // ordinary row.
  const bool isPart = node.Is("thead tbody tfoot tr td th") && node.Parent->PlacesTables;
  return (isPart || (node.Is("table") && !HasColumns(node))) && HoldsTable(node);
}

// Chats, mails and blogs show these characters as pictures.
bool IsEmoji(std::string_view alternative) {
  constexpr char16_t FirstSymbol = 0x2190, ColorfulForm = 0xFE0F;
  std::u16string text = Utf8ToWide(alternative);
  // This mark asks for the coloured form of the character before it. It lies above FirstSymbol and
  // would make any sign pass as an emoji.
  std::erase(text, ColorfulForm);
  // Characters beyond 0xFFFF come as surrogates, which lie above FirstSymbol too. One letter or
  // digit is enough to keep the picture.
  return std::ranges::none_of(text, IsCharAlphaNumericW) &&
         std::ranges::any_of(text, [](char16_t c) { return c >= FirstSymbol; });
}

// More than pictures and signs.
bool ShowsWords(const TNode& node) {
  if (node.Unseen) return false;
  return std::ranges::any_of(Utf8ToWide(node.Text), IsCharAlphaNumericW) ||
         std::ranges::any_of(node.Children, [](const TNode* child) { return ShowsWords(*child); });
}

// A picture or a sign stands in the line of the only text beside it.
void JoinSignsInRow(TNode& row) {
  // Looks inside the children and not at themselves, since the children of a flex box are blocks
  // anyway.
  const auto holdsParagraphs = [](const TNode* child) {
    return std::ranges::any_of(child->Children, [](const TNode* inner) { return HoldsParagraphs(*inner); });
  };
  const auto texts = std::ranges::count_if(row.Children, [](const TNode* child) { return ShowsWords(*child); });
  // With two texts the row is more likely a set of columns, which stay apart.
  if (texts != 1 || row.Children.size() < 2 || std::ranges::any_of(row.Children, holdsParagraphs)) return;
  for (TNode* child : row.Children) {
    // A picture in one box and "Inbox" in the next would stand on two lines; now they share one
    // with a blank between them.
    child->Block = false;
    child->GapBefore = ' ';
  }
}

// Holds nothing but a reference to the rules, which have to outlive it. What the walk hands down
// goes through the arguments of Resolve.
class TDisplayResolver {
 public:
  explicit TDisplayResolver(const TCssRules& rules) : rules_(rules) {}

  // "least" is what the parent asks of its children, "hidden" the visibility they inherit. The
  // latter is kept apart from Unseen because a child can state "visible" and show again inside a
  // hidden parent.
  void Resolve(TNode& node, TDisplay least = Inline, bool hidden = false) const {
    if (node.Is("img") && IsEmoji(node.Attribute("alt"))) {
      node.Text = node.Attribute("alt");
      // Without a name it is a text from here on, so the next test handles it, also when it is
      // hidden.
      node.Name.clear();
    }
    // The root may have no name either; having no parent tells it from a text.
    if (node.Name.empty() && node.Parent) {
      if (hidden) node.Text.clear();
      return;
    }
    // Has to be set before the children are resolved, as they read it from their parent.
    node.PlacesTables = PlacesTables(node);
    if (node.Is("table")) OrderRows(node.Children);
    if (node.Is("select")) CloseList(node);
    const auto row = std::ranges::find_if(Elements, [&](const auto& element) { return node.Is(element.first); });
    const TDisplay usual = row == std::end(Elements) ? Inline : row->second;
    TDisplay own = usual, children = Inline;
    bool unseen = node.HasAttribute("hidden"), beside = false, isRow = false, isColumn = false;
    const TDeclarations declarations = rules_.StatedDeclarations(node);
    for (const auto& [name, value] : declarations) {
      // The first word decides, so "column wrap" and "hidden !important" are understood as well.
      const std::string_view word = std::string_view(value).substr(0, value.find(' '));
      isColumn |= (name == "flex-direction" || name == "flex-flow") && word.starts_with("column");
      if (name == "visibility") hidden = word == "hidden" || word == "collapse";
      beside |= (name == "float" && word == "right") || (name == "position" && (word == "absolute" || word == "fixed"));
      const auto stated = std::ranges::find(Values, word, &TValue::Name);
      if (name != "display" || stated == std::end(Values)) continue;
      own = stated->Own;
      isRow = word == "flex";
      // Assigned and not added: a later "display: block" shows again what an earlier "none" or the
      // "hidden" attribute took away.
      unseen = own == Unseen;
      // An element with "contents" has no box of its own, so its children have to meet what was
      // asked of it.
      children = word == "contents" ? least : stated->Children;
    }
    unseen |= IsTooSmallToSee(declarations);
    if (beside && usual == Inline && own != Unseen) own = Word;  // a sign beside a heading is none itself
    if (beside) least = std::max(least, Word);
    // Tables stay tables, and blocks that were put into a line still stand apart there.
    if (node.Is("table caption thead tbody tfoot tr td th")) own = usual;
    if (usual == Block) own = std::max(own, Word);
    const bool isText = !node.Is("br img");
    // The parent can raise the display but not lower it: a "span" in a flex box becomes a block,
    // and a block in a line stays one.
    if (isText) own = std::max(own, least);
    // Hidden texts are emptied one by one, which leaves room for visible ones among them. A
    // picture has no text to empty, so it is marked itself.
    node.Unseen = unseen || usual == Unseen || (hidden && node.Is("img"));
    node.Block = own == Block;
    const auto [before, after] = HasGaps(declarations);
    const auto gap = [&](bool wide) {
      // Cells are parted by a tab and words by a blank; inline elements get a blank only for a
      // wide margin. Blocks need none, as they begin a line.
      return !isText ? '\0' : own == Cell ? '\t' : own == Word || (own == Inline && wide) ? ' ' : '\0';
    };
    node.GapBefore = gap(before);
    node.GapAfter = gap(after);
    // The control becomes a text after the walk has passed the place where hidden texts are
    // emptied, so its visibility is applied here.
    if (node.Is("input")) {
      node.Unseen |= hidden;
      node.Name.clear();
      node.Text = ShownByControl(node);
      node.GapBefore = node.GapAfter = ' ';
    }
    for (TNode* child : node.Children) Resolve(*child, children, hidden);
    // Comes after the children, whose Unseen and Block it reads, and before JoinInitial, which
    // stops at blocks that this may clear.
    if (isRow && !isColumn) JoinSignsInRow(node);
    for (size_t i = 1; i < node.Children.size(); i++) JoinInitial(*node.Children[i - 1], *node.Children[i]);
  }

 private:
  bool FloatsLeft(const TNode& node) const {
    const TDeclarations declarations = rules_.StatedDeclarations(node);
    return std::ranges::any_of(declarations, [](const TDeclaration& declaration) {
      return declaration.Name == "float" && declaration.Value.starts_with("left");
    });
  }

  // A letter that floats in front of its word, as large as some lines, is written with the word.
  void JoinInitial(TNode& floating, TNode& behind) const {
    const TNode* letter = &floating;
    while (letter->Children.size() == 1) letter = letter->Children[0];
    // Follows the first children down to a text but stops at a block, which would begin a line and
    // so can't continue the letter.
    TNode* word = &behind;
    while (!word->Block && !word->Children.empty()) word = word->Children[0];
    // The letter has to be a text inside of an element, since only an element can float, and the
    // way behind it has to end at a text too.
    if (&floating == letter || !letter->Name.empty() || !word->Name.empty()) return;
    constexpr size_t mostBytes = 8;  // with a quotation mark or an apostrophe
    const std::string_view text = Trimmed(letter->Text);
    if (text.empty() || text.size() > mostBytes || word->Text.empty()) return;
    const std::u16string letters = Utf8ToWide(text);
    // Exactly one letter and no digit, with any signs around it, so a floating "1" stays apart.
    const bool alone =
        std::ranges::count_if(letters, IsCharAlphaNumericW) == 1 && std::ranges::count_if(letters, IsCharAlphaW) == 1;
    // The text behind has to go on with a letter at once, without a blank. The declarations are
    // collected last, as that takes the most work.
    if (!alone || !IsCharAlphaW(Utf8ToWide(word->Text)[0]) || !FloatsLeft(floating) || FloatsLeft(behind)) return;
    word->Text.insert(0, text);
    // "O" in front of "nce" has become "Once", so the floating element must not show its letter a
    // second time.
    floating.Unseen = true;
  }

  const TCssRules& rules_;
};

}  // namespace

void ResolveDisplay(TNode& root, const TCssRules& rules) { TDisplayResolver(rules).Resolve(root); }

// Looks at the node and at everything below it. In preformatted text a "\r" ends a line, which
// then counts as a paragraph though there is no block.
bool HoldsParagraphs(const TNode& node, bool preformatted) {
  return node.Block || (preformatted && node.Text.find('\r') != std::string::npos) ||
         std::ranges::any_of(node.Children, [&](const TNode* child) { return HoldsParagraphs(*child, preformatted); });
}

bool IsEndOfCopy(const TNode& node) { return node.Is("br") && node.Attribute("class") == "Apple-interchange-newline"; }

bool IsCopiedLook(const TNode& node) { return node.Attribute("style").find("-webkit-") != std::string_view::npos; }

void OpenLoneParagraph(TNode& root, bool joinsText) {
  const auto isText = [](const TNode* node) { return node->Is("html body div p"); };
  const auto isEnd = [](const TNode* node) { return IsEndOfCopy(*node); };
  std::vector<TNode*> around;
  const std::vector<TNode*>* inner = &root.Children;
  // Goes down as long as a level shows a single node that may be opened. For a list with one
  // entry, "around" ends up with the "ul" and its "li", and "inner" with what the entry holds.
  while (true) {
    const auto isSeen = [](const TNode* child) {
      // Blanks between the tags, the head and the mark of the end don't count as content.
      return !child->Unseen && !IsEndOfCopy(*child) && !child->Is("meta head") &&
             !(child->Name.empty() && Trimmed(child->Text).empty());
    };
    const auto first = std::ranges::find_if(*inner, isSeen);
    if (std::ranges::count_if(*inner, isSeen) != 1) break;
    // The mark of the end beside a heading or list says that the paragraph was copied whole, so it
    // stays one.
    const bool isPart = (*first)->Is("h1 h2 h3 h4 h5 h6 ol ul li pre") && std::ranges::none_of(*inner, isEnd);
    if (!isPart && !(joinsText && isText(*first))) break;
    around.push_back(*first);
    inner = &around.back()->Children;
  }
  // Other programs say nothing of the end, and mean a whole paragraph.
  if (around.empty()) return;
  const bool isPiece = IsCopiedLook(*around[0]);
  if (!isPiece && !std::ranges::all_of(around, isText)) return;
  const bool preformatted = around.back()->Is("pre");
  // Several paragraphs inside can't join a line. Up to here nothing has been changed, so each
  // return leaves the tree as it was.
  if (std::ranges::any_of(*inner, [&](const TNode* child) { return HoldsParagraphs(*child, preformatted); })) return;
  for (TNode* node : around) {
    node->Block = false;
    // Lists and preformatted text keep their names and merely stop being blocks.
    if (node->Is("ol ul li pre") || isText(node)) continue;
    node->Name = "span";  // its size and weight are those of a heading
    node->Attributes.clear();
  }
}

}  // namespace html
