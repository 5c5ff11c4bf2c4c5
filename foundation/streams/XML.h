// XML as trees of elements, for the interchange formats. Names keep their prefixes; comments, processing instructions
// and document types are left out on reading; whatever is malformed is read as far as it makes sense.
// A tree owns its nodes and all their texts, and frees them in one go.
#pragma once

#include <cstdint>
#include <memory>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class TXMLTree;

struct TXMLAttr {
  std::string_view Name;
  std::u16string_view Value;
  TXMLAttr* Next = nullptr;
};

// One element. What a search does not find is XMLNullNode, which has no children and no attributes, so that calls can
// be chained.
class TXML {
 public:
  std::string_view Name;       // "w:p"
  std::u16string_view Text;    // all character data of the element itself; changed by SetText
  bool PreserveSpace = false;  // the blanks of Text count (xml:space)
  bool IsComment = false;      // written as "<!-- Name=Text -->"
  int Key = 0;                 // for the caller's use

  // Children in order: for (TXML* child : *node)
  class TIterator {
   public:
    explicit TIterator(TXML* node) : node_(node) {}
    TXML* operator*() const { return node_; }
    TIterator& operator++() {
      node_ = node_->next_;
      return *this;
    }
    bool operator==(const TIterator&) const = default;

   private:
    TXML* node_;
  };
  TIterator begin() const { return TIterator(firstChild_); }
  TIterator end() const { return TIterator(nullptr); }
  int Count() const;
  bool HasChildren() const { return firstChild_ != nullptr; }

  TXML* FindChild(std::string_view name) const;
  TXML* FindChild2(std::string_view name1, std::string_view name2) const;  // any name1 before name2
  TXML* FindChildWithAttr(std::string_view name, std::string_view attr, std::u16string_view value) const;
  TXML* FindChildByKey(int key) const;

  const TXMLAttr* FirstAttr() const { return firstAttr_; }
  int GetTextInt(int fallback) const;
  bool HasAttr(std::string_view name) const { return FindAttr(name) != nullptr; }
  std::u16string_view Attr(std::string_view name) const;  // empty when it is absent

  TXML* AddChild(std::string_view name);
  TXML* AddWChild(std::string_view name);
  void AddAttr(std::string_view name, std::string_view value);
  void AddAttrW(std::string_view name, std::u16string_view value);
  void AddAttrInt(std::string_view name, int64_t value);
  void AddWAttr(std::string_view name, std::string_view value);
  void AddWAttrW(std::string_view name, std::u16string_view value);
  void AddWAttrInt(std::string_view name, int64_t value);
  void AddWVal(std::string_view value) { AddWAttr("val", value); }
  void AddWValW(std::u16string_view value) { AddWAttrW("val", value); }
  void AddSchemaAttr(std::string_view name, std::string_view value);  // "/..." gets the schemas' root in front
  void SetText(std::u16string_view text);
  void SetTextInt(int64_t value);

 private:
  friend class TXMLTree;
  friend class TXMLParser;
  std::string_view Keep(std::string_view text);
  std::u16string_view Keep(std::u16string_view text);
  const TXMLAttr* FindAttr(std::string_view name) const;

  std::pmr::memory_resource* memory_ = nullptr;
  TXML *firstChild_ = nullptr, *lastChild_ = nullptr, *next_ = nullptr;
  TXMLAttr *firstAttr_ = nullptr, *lastAttr_ = nullptr;
};

extern TXML* const XMLNullNode;

struct TXMLPrefix {
  std::u16string_view Namespace;
  std::string_view Prefix;
};

// How a text is read.
struct TXMLReading {
  bool TrimText = false;                 // no blanks at the ends of runs, unless the element preserves them
  bool TextNodes = false;                // runs become children named "content:vlt", in order with the elements
  bool OdfText = false;                  // blanks count everywhere below ODF's paragraphs, and only there
  std::span<const TXMLPrefix> Prefixes;  // names of these namespaces get these, whatever the text calls them
};

class TXMLTree {
 public:
  TXMLTree() = default;
  explicit TXMLTree(std::string_view rootName);  // to build one
  TXMLTree(TXMLTree&&) = default;
  TXMLTree& operator=(TXMLTree&&) = default;

  TXML* Root() const { return root_; }  // XMLNullNode when the text held no element
  TXML* operator->() const { return root_; }
  bool IsCutShort() const { return cutShort_; }  // the text ended within an element, or elements lay too deep

  // UTF-8, the prolog first. Elements whose text begins or ends with a blank get xml:space="preserve" when the root
  // has PreserveSpace set.
  std::string ToText(std::string_view prolog, bool lineBreaks = false) const;
  void SaveToFile(std::u16string_view path, std::string_view prolog) const;  // EAbort on failure; makes the folder

 private:
  friend class TXMLParser;
  struct TMemoryOfTree {
    std::string Source;  // names read from a file point into it
    std::pmr::monotonic_buffer_resource Nodes{4096};
    std::vector<std::u16string> LongTexts;
  };
  std::unique_ptr<TMemoryOfTree> memory_;
  TXML* root_ = XMLNullNode;
  bool cutShort_ = false;
};

TXMLTree ParseXML(std::string text, const TXMLReading& reading = {});
size_t EstimateXMLTreeSize(std::string_view text);  // bytes, before they are spent
TXMLTree LoadXMLFile(std::u16string_view path, const TXMLReading& reading = {});

inline constexpr std::string_view XMLProlog = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\r\n";
std::string OoxmlSchemaUrl(std::string_view path);
std::string OoxmlRelNamespace(std::string_view suffix);
std::string OoxmlContentType(std::string_view kind);
