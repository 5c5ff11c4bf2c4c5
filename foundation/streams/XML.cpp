// The tree of elements, and how it is written. Reading is in XMLParser.cpp.
#include "foundation/streams/XML.h"

#include <cstring>
#include <vector>

#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"

// constinit has the node ready before any start-up code runs, so a tree built that early can point
// to it. Its public fields are open to everyone: a Key set here would show up in every failed
// search.
static constinit TXML nullNode;
TXML* const XMLNullNode = &nullNode;

namespace {

// The copy has no closing zero, so the length of the view is its only end. An empty text takes no
// memory.
template <typename C>
std::basic_string_view<C> CopyInto(std::pmr::memory_resource* memory, std::basic_string_view<C> text) {
  if (text.empty()) return {};
  void* copy = memory->allocate(text.size() * sizeof(C), alignof(C));
  std::memcpy(copy, text.data(), text.size() * sizeof(C));
  return {static_cast<const C*>(copy), text.size()};
}

}  // namespace

// Callers may pass temporaries, as AddWChild does with its joined name, so a node has to hold
// views of its own copy.
std::string_view TXML::Keep(std::string_view text) { return CopyInto(memory_, text); }
std::u16string_view TXML::Keep(std::u16string_view text) { return CopyInto(memory_, text); }

int TXML::Count() const {
  int count = 0;
  for (const TXML* child = firstChild_; child != nullptr; child = child->next_) ++count;
  return count;
}

TXML* TXML::FindChild(std::string_view name) const {
  for (TXML* child : *this) {
    if (child->Name == name) return child;
  }
  return XMLNullNode;
}

TXML* TXML::FindChild2(std::string_view name1, std::string_view name2) const {
  TXML* child = FindChild(name1);
  return child != XMLNullNode ? child : FindChild(name2);
}

// A child without the attribute never matches, even when value is empty.
TXML* TXML::FindChildWithAttr(std::string_view name, std::string_view attr, std::u16string_view value) const {
  for (TXML* child : *this) {
    if (child->Name != name) continue;
    const TXMLAttr* found = child->FindAttr(attr);
    if (found != nullptr && found->Value == value) return child;
  }
  return XMLNullNode;
}

// Key starts as 0, so asking for 0 finds the first child whose key was not set.
TXML* TXML::FindChildByKey(int key) const {
  for (TXML* child : *this) {
    if (child->Key == key) return child;
  }
  return XMLNullNode;
}

const TXMLAttr* TXML::FindAttr(std::string_view name) const {
  for (const TXMLAttr* attr = firstAttr_; attr != nullptr; attr = attr->Next) {
    if (attr->Name == name) return attr;
  }
  return nullptr;
}

std::u16string_view TXML::Attr(std::string_view name) const {
  const TXMLAttr* attr = FindAttr(name);
  return attr != nullptr ? attr->Value : std::u16string_view();
}

int TXML::GetTextInt(int fallback) const { return StrToIntDefW(Text, fallback); }

// Builds the node in the tree's memory, where its destructor is never run: TXML must not gain
// members that own something, such as a std::string. lastChild_ makes appending equally quick
// however long the list is.
TXML* TXML::AddChild(std::string_view name) {
  if (memory_ == nullptr) return this;  // the null node stays empty
  TXML* child = new (memory_->allocate(sizeof(TXML), alignof(TXML))) TXML;
  child->memory_ = memory_;
  child->Name = Keep(name);
  (firstChild_ != nullptr ? lastChild_->next_ : firstChild_) = child;
  return lastChild_ = child;
}

TXML* TXML::AddWChild(std::string_view name) { return AddChild("w:" + std::string(name)); }

// Does not look for an attribute of the same name: a second one is stored and written too, while
// FindAttr finds the first.
void TXML::AddAttrW(std::string_view name, std::u16string_view value) {
  if (memory_ == nullptr) return;
  TXMLAttr* attr = new (memory_->allocate(sizeof(TXMLAttr), alignof(TXMLAttr))) TXMLAttr{Keep(name), Keep(value)};
  (firstAttr_ != nullptr ? lastAttr_->Next : firstAttr_) = attr;
  lastAttr_ = attr;
}

void TXML::AddAttr(std::string_view name, std::string_view value) { AddAttrW(name, Utf8ToWide(value)); }
void TXML::AddAttrInt(std::string_view name, int64_t value) { AddAttr(name, std::to_string(value)); }
void TXML::AddWAttr(std::string_view name, std::string_view value) { AddAttr("w:" + std::string(name), value); }
void TXML::AddWAttrW(std::string_view name, std::u16string_view value) { AddAttrW("w:" + std::string(name), value); }
void TXML::AddWAttrInt(std::string_view name, int64_t value) { AddWAttr(name, std::to_string(value)); }
void TXML::AddSchemaAttr(std::string_view name, std::string_view value) {
  // Both results are strings that live until AddAttr returns, and by then the value has been
  // copied.
  AddAttr(name, value.starts_with('/') ? OoxmlSchemaUrl(value) : std::string(value));
}

void TXML::SetText(std::u16string_view text) {
  // The replaced text stays in the tree's memory until the tree goes, so changing a text often
  // makes the tree grow.
  if (memory_ != nullptr) Text = Keep(text);
}
void TXML::SetTextInt(int64_t value) { SetText(Utf8ToWide(std::to_string(value))); }

// --- Writing

namespace {

void AppendEscaped(std::string& output, std::u16string_view text, bool attribute) {
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    if (c == '&') {
      output += "&amp;";
    } else if (c == '<') {
      output += "&lt;";
    } else if (c == '>') {
      output += "&gt;";
    } else if (c == '"' && attribute) {
      output += "&quot;";
    } else if (c == '\'' && attribute) {
      output += "&apos;";
    } else if (c < 0x20) {
      // A reader would take these for blanks where they stand in an attribute. The others have no place in XML.
      if (c == '\t' || c == '\n' || c == '\r') {
        output += attribute ? c == '\t' ? "&#9;" : c == '\n' ? "&#10;" : "&#13;" : std::string(1, static_cast<char>(c));
      }
    } else if (c < 0x80) {
      output += static_cast<char>(c);
    } else if ((c & 0xFC00) == 0xD800 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00) {
      // High halves run from D800 to DBFF and low halves from DC00 to DFFF: D83D DE00 goes out as
      // one character, and i++ steps over its second half.
      output += WideToUtf8(text.substr(i++, 2));
    } else if (c < 0xFFFE && (c & 0xF800) != 0xD800) {  // half a pair would make the file unreadable for others
      output += WideToUtf8(text.substr(i, 1));
    }
  }
}

void AppendComment(std::string& output, const TXML& node) {
  std::string text = WideToUtf8(node.Text);
  text = ReplaceTextA(text, "--", "-&#45;");  // two hyphens would end the comment
  output.append("<!-- ").append(node.Name).append("=").append(text).append(" -->");
}

}  // namespace

std::string TXMLTree::ToText(std::string_view prolog, bool lineBreaks) const {
  std::string output(prolog);
  // Taken from the root alone; the same flag on an inner element changes nothing here.
  const bool preserve = root_->PreserveSpace;
  // The open elements, each with its next child: as deep as the tree may be, the stack of calls stays flat.
  struct TOpen {
    const TXML* Node;
    TXML::TIterator Next;
  };
  std::vector<TOpen> open;
  const auto begin = [&](const TXML& node) {
    if (lineBreaks) output += "\r\n";
    if (node.IsComment) return AppendComment(output, node);
    output.append("<").append(node.Name);
    for (const TXMLAttr* attr = node.FirstAttr(); attr != nullptr; attr = attr->Next) {
      output.append(" ").append(attr->Name).append("=\"");
      AppendEscaped(output, attr->Value, true);
      output += '"';
    }
    if (preserve && !node.Text.empty() && (node.Text.front() == ' ' || node.Text.back() == ' ')) {
      output += " xml:space=\"preserve\"";
    }
    // Such an element is closed at once and never pushed, so it gets no end tag below.
    if (node.Text.empty() && !node.HasChildren()) {
      output += "/>";
      return;
    }
    output += '>';
    // Text is a single string, so all of it goes before the first child.
    AppendEscaped(output, node.Text, false);
    open.push_back({&node, node.begin()});
  };
  if (root_ != XMLNullNode) begin(*root_);
  while (!open.empty()) {
    TOpen& current = open.back();
    if (current.Next != current.Node->end()) {
      const TXML* child = *current.Next;
      // Must move on before begin is called: begin may push to open, which can move its elements
      // and leave current dangling. For the same reason nothing uses current afterwards.
      ++current.Next;
      begin(*child);
      continue;
    }
    // Only after children: an element with text alone keeps its end tag on the same line, since a
    // break would add to the text.
    if (lineBreaks && current.Node->HasChildren()) output += "\r\n";
    output.append("</").append(current.Node->Name).append(">");
    open.pop_back();
  }
  return output;
}

void TXMLTree::SaveToFile(std::u16string_view path, std::string_view prolog) const {
  if (const size_t slash = path.rfind('/'); slash != std::u16string_view::npos) CreateDirectoryW(path.substr(0, slash));
  // The whole text is built before a file is touched, and an existing one is replaced only once
  // everything is written.
  SaveFileBytes(path, ToText(prolog));
}

TXMLTree::TXMLTree(std::string_view rootName) : memory_(std::make_unique<TMemoryOfTree>()) {
  TXML parent;
  parent.memory_ = &memory_->Nodes;
  // The parent on the stack only lends its memory_ to AddChild; the root holds no link back, so
  // the parent may go. Nodes keep a plain pointer to the tree's memory, which stays valid when the
  // tree is moved because that memory lives behind a unique_ptr.
  root_ = parent.AddChild(rootName);
}

std::string OoxmlSchemaUrl(std::string_view path) { return "http://schemas.openxmlformats.org" + std::string(path); }
std::string OoxmlRelNamespace(std::string_view suffix) {
  // A suffix such as "/image" has to bring its own slash, as nothing is put between the parts.
  return OoxmlSchemaUrl("/officeDocument/2006/relationships") + std::string(suffix);
}
std::string OoxmlContentType(std::string_view kind) {
  return "application/vnd.openxmlformats-officedocument.wordprocessingml." + std::string(kind) + "+xml";
}
