/*
 * Reads a page into a tree in one pass. TTokenizer shortens rest_ from the front, and open_ is the
 * element that takes what is read next: a start tag goes below it, while end tags and ImpliedEnds
 * move it back up. The nodes lie in a deque, which moves none of them as it grows at its end, so
 * the pointers between them stay valid. An svg element becomes an img that holds its source when
 * its end tag comes. The page's text has to live until Run is done, as rest_ and drawings_ point
 * into it.
 */
#include "formats/interchange/html/Tree.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "formats/interchange/html/Markup.h"
#include "formats/interchange/html/Names.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace html {
namespace {

constexpr std::string_view EmptyElements = "area base br col embed hr img input link meta param source track wbr";

// An element that is open ends where one of the others begins.
constexpr std::pair<std::string_view, std::string_view> ImpliedEnds[] = {
    {"p",
     "address article aside blockquote details div dl fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 h7 h8 "
     "h9 header hr main nav ol p pre section table ul"},
    {"dd dt", "dd dt"},
    {"li", "li"},
    {"tr", "tr tbody tfoot thead"},
    {"td th", "td th tr tbody tfoot thead"},
    {"tbody tfoot thead", "tbody tfoot thead"},
    {"option", "option optgroup"},
};

constexpr int MaxDepth = 200;  // what lies deeper belongs to the element at this depth

// Without the cast, bytes of UTF-8 letters would be negative where char is signed, and count as
// blanks.
bool IsBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }
// The bit 0x20 turns a capital into its small letter: 0x41 becomes 0x61.
bool IsLetter(char c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }
bool IsLetterOrDigit(char c) { return IsLetter(c) || (c >= '0' && c <= '9'); }

// Gives 0 for what is no character: unknown names, surrogates, codes beyond Unicode, and controls
// other than tab and line ends.
char32_t ReferencedCharacter(std::string_view name) {
  if (!name.starts_with('#')) return CharacterNamed(name).value_or(0);
  const bool hex = name.starts_with("#x") || name.starts_with("#X");
  uint32_t code = 0;
  const char* end = name.data() + name.size();
  // The number has to fill the whole name, so "#12a" fails. One that overflows is read to its end
  // but leaves code at 0, which is refused below.
  if (std::from_chars(name.data() + 1 + hex, end, code, hex ? 16 : 10).ptr != end) return 0;
  const bool blank = code == 9 || code == 10 || code == 13;
  return (code < 32 && !blank) || code > 0x10FFFF || (code >= 0xD800 && code <= 0xDFFF) ? 0 : code;
}

// A file of its own has to say what goes without saying in a page.
std::string DrawingFile(std::string_view element) {
  constexpr std::string_view Start = "<svg";
  // XML doesn't know the name nbsp, only the number. Of the file, only the start tag is searched
  // for the namespaces.
  std::string file = ReplaceTextA(element, "&nbsp;", "&#160;"), stated = file.substr(0, file.find('>'));
  for (const auto& [name, space] : {std::pair{" xmlns=\"", "http://www.w3.org/2000/svg\""},
                                    std::pair{" xmlns:xlink=\"", "http://www.w3.org/1999/xlink\""}}) {
    if (stated.find(name) == stated.npos) file.insert(Start.size(), std::string(name) + space);
  }
  return file;
}

bool HoldsId(const TNode& node, std::string_view id) {
  return node.Attribute("id") == id ||
         std::ranges::any_of(node.Children, [&](const TNode* child) { return HoldsId(*child, id); });
}

// Icons are often drawn elsewhere in the page, which wasn't copied.
bool DrawsSomething(const TNode& drawing, const TNode& part) {
  if (part.Is("circle ellipse foreignobject image img line path polygon polyline rect text")) return true;
  if (part.Is("use")) {
    // A use element counts only if what it refers to lies in this same drawing.
    const std::string_view own = part.Attribute("href"), address = own.empty() ? part.Attribute("xlink:href") : own;
    return address.starts_with('#') && HoldsId(drawing, address.substr(1));
  }
  return std::ranges::any_of(part.Children, [&](const TNode* child) { return DrawsSomething(drawing, *child); });
}

class TTokenizer {
 public:
  TTokenizer(std::string_view page, std::deque<TNode>& nodes) : rest_(page), nodes_(nodes), open_(&nodes.front()) {}

  void Run() {
    while (!rest_.empty()) {
      AddText(Take(rest_.find('<')));
      if (rest_.empty()) break;
      const char next = rest_.size() > 1 ? rest_[1] : ' ';
      if (IsLetter(next)) {
        ReadStartTag();
      } else if (next == '/' && rest_.size() > 2 && IsLetter(rest_[2])) {
        ReadEndTag();
      } else if (next == '!' || next == '?') {
        SkipPast(rest_.starts_with("<!--") ? "-->" : ">");
      } else {
        AddText(Take(1));
      }
    }
  }

 private:
  // substr cuts the count, so a search that finds nothing takes the rest of the page. That ends an
  // unclosed comment, tag or quote.
  std::string_view Take(size_t count) {
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(taken.size());
    return taken;
  }
  template <class TTest>
  std::string_view TakeUntil(TTest test) {
    return Take(static_cast<size_t>(std::ranges::find_if(rest_, test) - rest_.begin()));
  }
  void SkipPast(std::string_view end) {
    Take(rest_.find(end));
    Take(end.size());
  }
  void SkipBlanks() {
    TakeUntil([](char c) { return !IsBlank(c); });
  }
  std::string TakeName() {
    return LowerCaseAsciiA(TakeUntil([](char c) { return IsBlank(c) || c == '>' || c == '/' || c == '='; }));
  }

  TNode& Adopt(TNode&& node) {
    node.Parent = open_;
    open_->Children.push_back(&nodes_.emplace_back(std::move(node)));
    return nodes_.back();
  }
  void Close() {
    open_ = open_->Parent;
    depth_--;
  }

  void AddText(std::string_view text) {
    if (text.empty()) return;
    // Text goes on in the last child if that is a text too, so a lone "<" doesn't split it in two.
    if (open_->Children.empty() || !open_->Children.back()->Name.empty()) Adopt({});
    std::string& into = open_->Children.back()->Text;
    char before = 0;
    for (const char c : DecodeHtmlEntities(text)) {
      // A pair of "\r\n" gives one "\r", and so does either alone. Tabs stay, and other control
      // characters become blanks.
      if (c != '\n' || before != '\r') into += c == '\n' || c == '\r' ? '\r' : IsBlank(c) && c != '\t' ? ' ' : c;
      before = c;
    }
  }

  std::string_view TakeValue() {
    SkipBlanks();
    if (!rest_.starts_with('"') && !rest_.starts_with('\'')) {
      const std::string_view value = TakeUntil([](char c) { return IsBlank(c) || c == '>'; });
      // An unquoted value that ends in a slash right before the end of the tag loses the slash; a
      // value that is only a slash keeps it.
      return value.substr(0, value.size() - (value.ends_with('/') && rest_.starts_with('>') && value.size() > 1));
    }
    const std::string_view quote = Take(1), value = Take(rest_.find(quote));
    Take(1);
    return value;
  }

  // True for a tag that ends with "/>".
  bool ReadAttributes(TNode& element) {
    for (;;) {
      SkipBlanks();
      if (rest_.empty() || rest_.starts_with('>') || rest_.starts_with("/>")) break;
      std::string name = TakeName(), value;
      SkipBlanks();
      if (rest_.starts_with('=')) {
        Take(1);
        value = DecodeHtmlEntities(TakeValue());
        std::ranges::replace_if(value, IsBlank, ' ');
      } else if (name.empty()) {
        // Only a stray slash gets here. Unless it were taken, the loop would stay at this place
        // for ever.
        Take(1);
      }
      if (!name.empty()) element.Attributes.emplace_back(std::move(name), std::move(value));
    }
    const bool empty = rest_.starts_with('/');
    SkipPast(">");
    return empty;
  }

  void ReadStartTag() {
    const char* const start = rest_.data();
    Take(1);
    TNode read{.Name = TakeName()};
    const bool empty = ReadAttributes(read) || read.Is(EmptyElements);
    // Asked again after each Close: a new tr first ends the open td, then the tr round it, and
    // stops at the tbody.
    const auto ends = [&](const auto& rule) { return open_->Is(rule.first) && read.Is(rule.second); };
    while (tooDeep_ == 0 && std::ranges::any_of(ImpliedEnds, ends)) Close();
    TNode& element = Adopt(std::move(read));
    if (empty) return;
    if (element.Is("script style")) return ReadRawText(element);
    // The element is adopted but not opened, so what follows becomes its sibling. tooDeep_ makes
    // sure that its end tag closes nothing else.
    if (depth_ == MaxDepth) {
      tooDeep_++;
      return;
    }
    // MakePicture copies the source from here.
    if (element.Is("svg")) drawings_[&element] = start;
    open_ = &element;
    depth_++;
  }

  void ReadRawText(TNode& element) {
    size_t end = rest_.find("</");
    // Other end tags belong to the text. Without the right one, the text takes the rest of the
    // page.
    while (end != rest_.npos && !SameTextAscii(rest_.substr(end + 2, element.Name.size()), element.Name)) {
      end = rest_.find("</", end + 2);
    }
    element.Text = Take(end);
    SkipPast(">");
  }

  void ReadEndTag() {
    Take(2);
    const std::string name = TakeName();
    SkipPast(">");
    if (tooDeep_ > 0) {
      tooDeep_--;
      return;
    }
    // The nearest open element of this name closes with all that is open in it. Run has seen a
    // letter, so the name isn't empty and can't match the root.
    TNode* element = open_;
    while (element && element->Name != name) element = element->Parent;
    while (element && open_ != element->Parent) Close();
    if (element && element->Is("svg")) MakePicture(*element);
  }

  // A drawing that stands in the page is a picture like one in a file, unless it says that it only decorates.
  void MakePicture(TNode& drawing) {
    if (drawing.Attribute("aria-hidden") == "true") return;
    if (DrawsSomething(drawing, drawing)) {
      // rest_ has just passed the end tag, so the source ends there.
      const std::string file = DrawingFile({drawings_[&drawing], rest_.data()});
      drawing.Attributes.emplace_back("src", DataAddress(file, "image/svg+xml"));
    }
    drawing.Attributes.emplace_back("alt", drawing.Attribute("aria-label"));
    drawing.Name = "img";
    drawing.Children.clear();
  }

  std::string_view rest_;
  std::deque<TNode>& nodes_;
  TNode* open_;
  int depth_ = 0, tooDeep_ = 0;
  std::map<const TNode*, const char*> drawings_;  // where they begin
};

}  // namespace

bool TNode::Is(std::string_view names) const {
  // Only whole words count: "col" is not found in "colgroup", as a letter follows it. The search
  // then goes on behind that place.
  for (size_t at = 0; !Name.empty() && (at = names.find(Name, at)) != names.npos; at++) {
    const size_t end = at + Name.size();
    if ((at == 0 || names[at - 1] == ' ') && (end == names.size() || names[end] == ' ')) return true;
  }
  return false;
}

std::string_view TNode::Attribute(std::string_view name) const {
  for (const auto& [key, value] : Attributes) {
    if (key == name) return value;
  }
  return {};
}

bool TNode::HasAttribute(std::string_view name) const {
  return std::ranges::any_of(Attributes, [&](const auto& attribute) { return attribute.first == name; });
}

const TNode* TNode::Child(std::string_view names) const {
  const auto found = std::ranges::find_if(Children, [&](const TNode* child) { return child->Is(names); });
  return found == Children.end() ? nullptr : *found;
}

// Without a null character find gives npos, and the whole page is read.
TTree::TTree(std::string_view page) : nodes_(1) { TTokenizer(page.substr(0, page.find('\0')), nodes_).Run(); }

TNode& TTree::Add(TNode& parent, TNode&& node) {
  node.Parent = &parent;
  parent.Children.push_back(&nodes_.emplace_back(std::move(node)));
  return nodes_.back();
}

std::string DecodeHtmlEntities(std::string_view text) {
  std::string decoded;
  for (size_t at; (at = text.find('&')) != text.npos;) {
    size_t end = at + 1;
    while (end < text.size() && (IsLetterOrDigit(text[end]) || text[end] == '#')) end++;
    const bool closed = end < text.size() && text[end] == ';';
    // Only a closed, known reference is replaced; otherwise code is 0 and the text up to end is
    // copied as it stands, as in "a&b".
    const char32_t code = closed ? ReferencedCharacter(text.substr(at + 1, end - at - 1)) : 0;
    decoded += text.substr(0, code ? at : end);
    if (code) AppendUtf8(decoded, code);
    text.remove_prefix(code ? end + 1 : end);
  }
  return decoded += text;
}

}  // namespace html
