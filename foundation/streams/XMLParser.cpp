// Reads XML in one pass. It takes what it can: an element that is never closed ends with the text, a reference that it
// does not know vanishes, an end tag closes whatever is open.
#include <algorithm>
#include <array>
#include <vector>

#include "foundation/streams/Streams.h"
#include "foundation/streams/XML.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace {

constexpr size_t MaxDepth = 1000;  // what lies deeper is left out: whoever walks the tree by calls must survive
// Caps the searches that are made for each name. A declaration beyond this number isn't recorded,
// and the names under it are renamed as if it weren't there.
constexpr size_t MaxRenamed = 64;
constexpr size_t LongText = 1 << 16;  // isn't copied
constexpr size_t npos = std::string_view::npos;

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
// The cast turns bytes from 0x80 on into large numbers, so that a single comparison passes them
// and nearly all letters by.
bool EndsName(char c) { return static_cast<uint8_t>(c) <= '>' && (IsBlank(c) || c == '/' || c == '>' || c == '='); }

// The character that a reference (the text between "&" and ";") stands for; 0 when there is none.
char32_t DecodeReference(std::string_view name) {
  if (name == "lt") return '<';
  if (name == "gt") return '>';
  if (name == "amp") return '&';
  if (name == "apos") return '\'';
  if (name == "quot") return '"';
  if (!name.starts_with('#')) return 0;
  const bool hex = name.starts_with("#x") || name.starts_with("#X");
  char32_t code = 0;
  for (const char c : name.substr(hex ? 2 : 1)) {
    const int digit = c >= '0' && c <= '9'                            ? c - '0'
                      : hex && (c | 0x20) >= 'a' && (c | 0x20) <= 'f' ? (c | 0x20) - 'a' + 10
                                                                      : -1;
    // The size is tested before the multiplication, so code stays below 2^25 and can't wrap,
    // however many digits follow. "#x41" gives 4, then 4 * 16 + 1 = 65, "A".
    if (digit < 0 || code > 0x10FFFF) return 0;
    code = code * (hex ? 16 : 10) + static_cast<char32_t>(digit);
  }
  // Refuses control characters other than tab and line breaks. "&#;" has no digits, leaves code at
  // 0 and so counts as no reference.
  return code <= 0x10FFFF && (code >= 0x20 || code == '\t' || code == '\n' || code == '\r') ? code : 0;
}

bool IsPlain(char c) { return c >= 0x20 && c != '&'; }  // what is no ASCII is below 0

// Appends the characters of a text. A line break, with the blanks around it, is one blank: it separates words.
void AppendDecoded(std::u16string& output, std::string_view text) {
  output.reserve(output.size() + text.size());
  for (size_t i = 0; i < text.size();) {
    const char c = text[i];
    if (c == '&') {
      // The mark must come within 16 characters, counted from the "&"; otherwise a lone "&" would
      // swallow text up to some distant semicolon. For "&amp;" end is 4, the name has the 3
      // characters between, and i moves on by 5.
      const size_t end = text.substr(i, 16).find(';');
      if (end == npos) {
        output += u'&';
        ++i;
      } else if (const char32_t code = DecodeReference(text.substr(i + 1, end - 1))) {
        AppendUtf16(output, code);
        i += end + 1;
      } else {
        i += end + 1;
      }
    } else if (c == '\n' || c == '\r') {
      while (!output.empty() && (output.back() == ' ' || output.back() == '\t')) output.pop_back();
      while (i < text.size() && IsBlank(text[i])) ++i;
      // "one", a line break, four blanks and "two" give "one two". The loops above took the blanks
      // on both sides, those before the break out of output again.
      output += u' ';
    } else if (static_cast<uint8_t>(c) >= 0x80) {
      // The whole run is converted at once, since a cut within it could split a character of
      // several bytes.
      size_t end = i + 1;
      while (end < text.size() && static_cast<uint8_t>(text[end]) >= 0x80) ++end;
      output += Utf8ToWide(text.substr(i, end - i));
      i = end;
    } else if (c < 0x20) {
      if (c == '\t') output += u'\t';
      ++i;
    } else {
      // ASCII has the same values in UTF-16, so such a run is only widened, in blocks of up to
      // 1024, without a conversion.
      size_t end = i + 1;
      while (end < text.size() && IsPlain(text[end])) ++end;
      std::array<char16_t, 1024> wide;
      while (i < end) {
        const size_t count = std::min(wide.size(), end - i);
        std::copy_n(text.data() + i, count, wide.data());
        output.append(wide.data(), count);
        i += count;
      }
    }
  }
}

// ODF's elements below which blanks count.
bool HoldsOdfText(std::string_view name) {
  return name == "text:p" || name == "text:h" || name == "text:span" || name == "number:text";
}

}  // namespace

// Serves for one text, since Parse moves the tree out. open_ is the path from the root to the
// current element. Text gathers in its last item and reaches the node when CloseElement takes the
// item off.
class TXMLParser {
 public:
  TXMLParser(std::string text, const TXMLReading& reading) : reading_(reading) {
    tree_.memory_ = std::make_unique<TXMLTree::TMemoryOfTree>();
    // The tree owns the text, because names of elements and attributes are views into it. It has
    // to be in its final place before text_ is set.
    tree_.memory_->Source = std::move(text);
    text_ = tree_.memory_->Source;
  }

  TXMLTree Parse() {
    // CloseElement sets finished_ when the root ends, so what follows the root isn't read.
    while (position_ < text_.size() && !finished_) {
      const size_t tag = std::min(text_.find('<', position_), text_.size());
      if (tag > position_) AddText(text_.substr(position_, tag - position_), true);
      position_ = tag + 1;
      // Without a further "<", tag is the size and position_ lies one behind the end, where substr
      // would throw.
      if (tag >= text_.size()) break;
      if (text_.substr(position_).starts_with("!--")) {
        ReadComment();
      } else if (text_.substr(position_).starts_with("![CDATA[")) {
        AddText(TakeUntil(8, "]]>"), false);
      } else if (position_ < text_.size() && text_[position_] == '/') {
        // The name in the end tag is passed over without a comparison.
        TakeUntil(1, ">");
        CloseElement();
      } else if (position_ < text_.size() && (text_[position_] == '!' || text_[position_] == '?')) {
        SkipDeclaration();
      } else {
        ReadElement();
      }
    }
    // The text ended within an element. Closing what is open still gives the nodes the text
    // gathered so far.
    if (!open_.empty()) tree_.cutShort_ = true;
    while (!open_.empty()) CloseElement();
    return std::move(tree_);
  }

 private:
  struct TOpen {
    TXML* Node;
    std::u16string Text;
  };
  // A namespace declaration in force. Inner ones stand behind outer ones, so a search from the
  // back finds the one that counts.
  struct TRenamed {
    std::string_view Theirs, Ours;
    size_t Depth;  // of the element that declared it
  };

  // The text from skip characters further on up to the end mark, which is passed as well.
  std::string_view TakeUntil(size_t skip, std::string_view end) {
    const size_t start = std::min(position_ + skip, text_.size());
    const size_t found = std::min(text_.find(end, start), text_.size());
    // When the end mark is missing, all the rest is taken and position_ stops at the end.
    position_ = std::min(found + end.size(), text_.size());
    return text_.substr(start, found - start);
  }

  std::string_view TakeName() {
    const size_t start = position_;
    while (position_ < text_.size() && !EndsName(text_[position_])) ++position_;
    return text_.substr(start, position_ - start);
  }

  // A document type may hold declarations of its own.
  void SkipDeclaration() {
    // Starts at 1 for the "<" already passed. With "<!DOCTYPE a [<!ENTITY b 'c'>]>" depth goes 1,
    // 2, 1, 0, and the loop's last step passes the closing ">".
    for (int depth = 1; depth > 0 && position_ < text_.size(); ++position_) {
      if (text_[position_] == '<') ++depth;
      if (text_[position_] == '>') --depth;
    }
  }

  // The node lies in the tree's memory and belongs to no parent until Append. Its name is a view:
  // it must point into the source, to a literal or to what Keep returned.
  TXML* NewNode(std::string_view name) {
    void* memory = tree_.memory_->Nodes.allocate(sizeof(TXML), alignof(TXML));
    TXML* node = new (memory) TXML;
    node->memory_ = &tree_.memory_->Nodes;
    node->Name = name;
    return node;
  }

  // Links the node behind the last child, without a walk through the list, so children keep the
  // order of the text. lastChild_ is read only when there is a first child.
  void Append(TXML* parent, TXML* node) {
    (parent->firstChild_ != nullptr ? parent->lastChild_->next_ : parent->firstChild_) = node;
    parent->lastChild_ = node;
  }

  // The program's own comments, "<!-- vlt:name=text -->", become nodes.
  void ReadComment() {
    std::string text(TakeUntil(3, "-->"));
    // Skips one character, the blank after "<!--", before it looks for the mark. min keeps an
    // empty comment from making substr throw.
    if (open_.empty() || !std::string_view(text).substr(std::min<size_t>(text.size(), 1)).starts_with("vlt:")) return;
    TrimSpacesA(text);
    const size_t equals = text.find('=');
    if (equals == npos) return;
    TXML* node = NewNode({});
    // The name keeps its "vlt:". It goes through Keep because text ends with this method.
    node->Name = node->Keep(std::string_view(text).substr(0, equals));
    node->IsComment = true;
    // Old files have the user's code page.
    const std::string value = ReplaceTextA(std::string_view(text).substr(equals + 1), "-&#45;", "--");
    std::u16string wide = Utf8ToWide(value);
    // Bytes that aren't valid UTF-8 don't survive the way to UTF-16 and back. A difference
    // therefore tells that the value is in the code page.
    if (WideToUtf8(wide) != value) wide = CodePageToWide(value, UserAnsiCodePage);
    node->SetText(wide);
    Append(open_.back().Node, node);
  }

  void ReadElement() {
    const std::string_view name = TakeName();
    TXML* node = NewNode(name);
    // Inherited before the attributes are read, so that an xml:space of the element itself can
    // override it.
    if (!open_.empty()) node->PreserveSpace = open_.back().Node->PreserveSpace;
    const bool empty = ReadAttributes(node);
    // Tested only after the attributes, so that a tag without a name, such as "<>", is passed to
    // its end. Its node stays unattached.
    if (name.empty()) return;
    // Needs the attributes, since an element's own declarations already apply to its own name. The
    // ODF test below then sees the name with our prefix.
    if (!reading_.Prefixes.empty()) UseOurPrefixes(*node);
    if (reading_.OdfText && HoldsOdfText(node->Name)) node->PreserveSpace = true;
    if (open_.size() >= MaxDepth) tree_.cutShort_ = true;
    if (tree_.root_ == XMLNullNode) tree_.root_ = node;
    // An element that lies too deep isn't attached but still goes onto open_, so that its end tag
    // closes it and not one of its ancestors.
    if (!open_.empty() && open_.size() < MaxDepth) Append(open_.back().Node, node);
    open_.push_back({node, {}});
    if (empty) CloseElement();
  }

  // Collects the element's declarations first and renames afterwards, because a prefix may be used
  // in an attribute that stands before its declaration.
  void UseOurPrefixes(TXML& node) {
    for (const TXMLAttr* attr = node.firstAttr_; attr != nullptr; attr = attr->Next) {
      if (attr->Name != "xmlns" && !attr->Name.starts_with("xmlns:")) continue;
      // "xmlns:" has 6 characters: "xmlns:w" gives "w". Plain "xmlns" has 5 and gives the empty
      // prefix, that of the default namespace.
      const std::string_view theirs = attr->Name.substr(std::min<size_t>(6, attr->Name.size()));
      const auto known = std::ranges::find(reading_.Prefixes, attr->Value, &TXMLPrefix::Namespace);
      const std::string_view ours = known != reading_.Prefixes.end() ? known->Prefix : theirs;
      // A declaration that renames nothing must still be recorded when an outer one renames the
      // same prefix; otherwise the outer one would go on applying here.
      const bool hides = std::ranges::count(renamed_, theirs, &TRenamed::Theirs) > 0;
      if ((ours != theirs || hides) && renamed_.size() < MaxRenamed) renamed_.push_back({theirs, ours, open_.size()});
    }
    if (renamed_.empty()) return;
    const auto rename = [&](std::string_view& name) {
      const size_t colon = name.find(':');
      // A name without a colon has the empty prefix and so follows the default namespace. Below,
      // npos + 1 is 0, which takes the whole name: with "" renamed to "x", "p" becomes "x:p".
      const std::string_view prefix = name.substr(0, colon == npos ? 0 : colon);
      const auto found = std::ranges::find(renamed_.rbegin(), renamed_.rend(), prefix, &TRenamed::Theirs);
      if (found == renamed_.rend() || found->Ours == prefix) return;
      name =
          node.Keep(std::string(found->Ours) + (found->Ours.empty() ? "" : ":") + std::string(name.substr(colon + 1)));
    };
    rename(node.Name);
    for (TXMLAttr* attr = node.firstAttr_; attr != nullptr; attr = attr->Next) {
      // The default namespace doesn't apply to attributes, so those without a prefix keep their
      // names.
      if (attr->Name.find(':') != npos) rename(attr->Name);
    }
  }

  // Reads up to the end of the tag; true when it ends with "/>".
  bool ReadAttributes(TXML* node) {
    while (position_ < text_.size()) {
      const char c = text_[position_];
      if (IsBlank(c)) {
        ++position_;
      } else if (c == '>') {
        ++position_;
        return false;
      } else if (c == '/') {
        ++position_;
        if (position_ < text_.size() && text_[position_] == '>') {
          ++position_;
          return true;
        }
      } else {
        // Moves on in any case: either the name has a character, or c is "=" and is skipped there.
        ReadAttribute(node);
      }
    }
    return false;
  }

  void ReadAttribute(TXML* node) {
    const std::string_view name = TakeName();
    while (position_ < text_.size() && (IsBlank(text_[position_]) || text_[position_] == '=')) ++position_;
    // An attribute without a quoted value is dropped. In <a b c="1"> the reading goes on at c.
    if (position_ == text_.size() || (text_[position_] != '"' && text_[position_] != '\'')) return;
    const std::string_view quote = text_.substr(position_, 1);
    buffer_.clear();
    // Takes everything up to the same kind of quote, so a ">" or "/" in the value doesn't end the
    // tag.
    AppendDecoded(buffer_, TakeUntil(1, quote));
    if (name.empty()) return;
    if (name == "xml:space" && !reading_.OdfText) node->PreserveSpace = buffer_ != u"default";
    void* memory = tree_.memory_->Nodes.allocate(sizeof(TXMLAttr), alignof(TXMLAttr));
    // The name can stay a view of the source, but buffer_ is used again for the next value, hence
    // Keep.
    TXMLAttr* attr = new (memory) TXMLAttr{name, node->Keep(buffer_)};
    (node->firstAttr_ != nullptr ? node->lastAttr_->Next : node->firstAttr_) = attr;
    node->lastAttr_ = attr;
  }

  // markup is false for CDATA, whose references stay as they are and whose blanks are neither
  // merged nor trimmed.
  void AddText(std::string_view run, bool markup) {
    if (open_.empty()) return;
    TXML* node = open_.back().Node;
    const bool keepBlanks = node->PreserveSpace;
    if (markup && !keepBlanks && std::all_of(run.begin(), run.end(), IsBlank) && run.find_first_of("\r\n") != npos) {
      return;  // only there to make the file readable
    }
    buffer_.clear();
    if (markup) {
      AppendDecoded(buffer_, run);
      if (!keepBlanks && (reading_.OdfText || reading_.TrimText)) TrimSpacesW(buffer_);
    } else {
      buffer_ = Utf8ToWide(run);
    }
    if (buffer_.empty()) return;
    // Each run becomes a child of its own, which keeps its place among the elements. Otherwise the
    // runs between the children are joined into one text.
    if (reading_.TextNodes) {
      TXML* child = NewNode("content:vlt");
      child->SetText(buffer_);
      if (open_.size() < MaxDepth) Append(node, child);
    } else if (open_.back().Text.empty()) {
      open_.back().Text.swap(buffer_);
    } else {
      open_.back().Text += buffer_;
    }
  }

  void CloseElement() {
    if (open_.empty()) return;
    TOpen& element = open_.back();
    // A long text is moved into the tree's memory and the node refers to it there; a shorter one
    // goes through SetText.
    if (element.Text.size() > LongText) {
      element.Node->Text = tree_.memory_->LongTexts.emplace_back(std::move(element.Text));
    } else if (!element.Text.empty()) {
      element.Node->SetText(element.Text);
    }
    // From here on element is gone. open_.size() is now the depth of the closed element, so the
    // loop below drops the declarations it made.
    open_.pop_back();
    while (!renamed_.empty() && renamed_.back().Depth >= open_.size()) renamed_.pop_back();
    finished_ = open_.empty();
  }

  TXMLReading reading_;
  TXMLTree tree_;
  std::string_view text_;
  size_t position_ = 0;
  std::vector<TOpen> open_;
  std::vector<TRenamed> renamed_;
  // Shared by ReadAttribute and AddText, which clear it first, so that its memory is used again.
  std::u16string buffer_;
  bool finished_ = false;  // the first element is the root, and the last
};

TXMLTree ParseXML(std::string text, const TXMLReading& reading) { return TXMLParser(std::move(text), reading).Parse(); }

// Counts without parsing: a node for each "<" that begins no end tag, one for each text before a
// "<", an attribute for each "=". <a b="c">d</a> gives 2 nodes, 1 attribute and 28 bytes for its
// 14 characters.
size_t EstimateXMLTreeSize(std::string_view text) {
  size_t nodes = 0;
  for (size_t i = text.find('<'); i != npos && i + 1 < text.size(); i = text.find('<', i + 1)) {
    nodes += (text[i + 1] != '/') + (i > 0 && text[i - 1] != '>');
  }
  return nodes * sizeof(TXML) + static_cast<size_t>(std::ranges::count(text, '=')) * sizeof(TXMLAttr) + 2 * text.size();
}

TXMLTree LoadXMLFile(std::u16string_view path, const TXMLReading& reading) {
  return ParseXML(LoadFileBytes(path), reading);
}
