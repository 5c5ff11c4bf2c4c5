#include "formats/interchange/html/Blanks.h"

#include <algorithm>
#include <map>

namespace html {
namespace {

constexpr std::string_view NoBreakSpace = "\u00A0";

enum TBlanks : uint8_t { Reduced, LinesKept, AllKept };
constexpr std::pair<std::string_view, TBlanks> Keywords[] = {
    {"normal", Reduced},       {"nowrap", Reduced},     {"collapse", Reduced},
    {"initial", Reduced},      {"pre-line", LinesKept}, {"preserve-breaks", LinesKept},
    {"pre", AllKept},          {"pre-wrap", AllKept},   {"preserve", AllKept},
    {"break-spaces", AllKept},
};

// What an element hands down to those within it.
struct TScope {
  TBlanks Blanks = Reduced;
  bool InPre = false, Monospace = false;
};

// Runs of blanks become one also across elements; none stays at the start or the end of a line.
class TBlankReducer {
 public:
  explicit TBlankReducer(const TCssRules& rules) : rules_(rules) {}

  void Reduce(TNode& node, const TScope& outer = {}) {
    if (node.Unseen) return;
    const TScope scope = ScopeOf(node, outer);
    const bool betweenCells = node.Name.empty() && node.Parent && node.Parent->Is("table thead tbody tfoot tr");
    const TBlanks blanks = scope.InPre ? AllKept : betweenCells ? Reduced : scope.Blanks;
    if (node.Block || node.Is("br")) EndLine();
    if (node.GapBefore) gap_ = node.GapBefore;
    if (node.Is("img")) lastBlank_ = nullptr, afterBlank_ = false, gap_ = 0;
    if (!node.Text.empty()) {
      const char gap = Trimmed(node.Text).empty() ? '\0' : TakeGap();
      if (!scope.InPre && blanks != Reduced) std::ranges::replace(node.Text, '\r', '\n');
      if (scope.InPre || (blanks == AllKept && scope.Monospace)) ReplaceTabs(node.Text);
      if (blanks == AllKept)
        KeepText(node.Text);
      else
        ReduceText(node.Text);
      if (gap) node.Text.insert(0, 1, gap);
      if (!node.Text.empty()) texts_.push_back(&node);
    }
    for (TNode* child : node.Children) Reduce(*child, scope);
    if (node.GapAfter) gap_ = node.GapAfter;
    if (node.Block || !node.Parent) EndLine();
  }

  // Pages hold a no-break space in cells without text.
  void EmptyCells() {
    std::map<const TNode*, std::vector<TNode*>> cells;
    for (TNode* text : texts_) {
      const TNode* cell = text->Parent;
      while (cell && !cell->Is("td th")) cell = cell->Parent;
      if (cell) cells[cell].push_back(text);
    }
    for (const auto& [cell, texts] : cells) {
      if (texts.size() == 1 && texts[0]->Text == NoBreakSpace) texts[0]->Text.clear();
    }
  }

  // Browsers put a no-break space, in an element of its own, for a space at either end of what was copied.
  void FreeEnds() {
    std::erase_if(texts_, [](const TNode* node) { return node->Text.empty(); });
    if (texts_.empty()) return;
    for (TNode* end : {texts_.front(), texts_.back()}) {
      if (end->Text == NoBreakSpace && end->Parent->Is("span")) end->Text = " ";
    }
  }

 private:
  TScope ScopeOf(const TNode& element, TScope scope) const {
    if (element.Name.empty()) return scope;
    scope.InPre |= element.Is("pre");
    scope.Monospace |= element.Is("code kbd samp tt");
    for (const auto& [name, value] : rules_.StatedDeclarations(element)) {
      if (name == "font" || name == "font-family") scope.Monospace = NamesMonospace(value);
      if (name != "white-space" && name != "white-space-collapse") continue;
      const std::string_view word = std::string_view(value).substr(0, value.find(' '));
      for (const auto& [keyword, blanks] : Keywords) {
        if (keyword == word) scope.Blanks = blanks;
      }
    }
    return scope;
  }

  // What keeps a text from the one before it on the line, in the place of a blank that is there already.
  char TakeGap() {
    const char gap = std::exchange(gap_, '\0');
    if (!gap || (afterBlank_ && !lastBlank_)) return 0;
    if (lastBlank_) lastBlank_->pop_back();
    lastBlank_ = nullptr;
    afterBlank_ = true;
    return gap;
  }

  // Code has a tab stop at every eighth character.
  void ReplaceTabs(std::string& text) {
    constexpr size_t Step = 8;
    std::string result;
    for (const char c : text) {
      const size_t width = c == '\t' ? Step - column_ % Step : (c & 0xC0) != 0x80;
      column_ = c == '\r' || c == '\n' ? 0 : column_ + width;
      result.append(c == '\t' ? width : 1, c == '\t' ? ' ' : c);
    }
    text = std::move(result);
  }

  void KeepText(const std::string& text) {
    lastBlank_ = nullptr;
    afterBlank_ = text.ends_with('\n') || text.ends_with('\r');
  }

  void ReduceText(std::string& text) {
    size_t kept = 0;
    for (const char c : text) {
      if (c == '\n') {  // one that is kept
        if (kept > 0 && text[kept - 1] == ' ') kept--;
        if (kept == 0) EndLine();
        afterBlank_ = true;
        text[kept++] = c;
      } else if (const bool blank = static_cast<unsigned char>(c) <= ' ';
                 !std::exchange(afterBlank_, blank) || !blank) {
        text[kept++] = blank ? ' ' : c;
      }
    }
    text.resize(kept);
    if (kept > 0) lastBlank_ = text.back() == ' ' ? &text : nullptr;
  }

  void EndLine() {
    if (lastBlank_) lastBlank_->pop_back();
    lastBlank_ = nullptr;
    afterBlank_ = true;
    gap_ = 0;
    column_ = 0;
  }

  const TCssRules& rules_;
  std::vector<TNode*> texts_;
  std::string* lastBlank_ = nullptr;  // the text that the line so far ends with, if that is a blank
  bool afterBlank_ = true;
  char gap_ = 0;       // comes before the next text of the line
  size_t column_ = 0;  // of the next character of code
};

}  // namespace

void ReduceBlanks(TNode& root, const TCssRules& rules) {
  TBlankReducer reducer(rules);
  reducer.Reduce(root);
  reducer.EmptyCells();
  reducer.FreeEnds();
}

}  // namespace html
