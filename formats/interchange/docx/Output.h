// A package that is being written: its parts, with the content types and relationships that tie them together.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <unordered_map>

#include "foundation/streams/XML.h"

class TShape;

namespace docx {

struct TOutputPart {
  std::string Name;  // below "word/", or else with its folder
  TXMLTree Tree, Relationships;
  std::map<std::string, std::string> Ids;  // of its relationships, by target
};

class TOutput {
 public:
  explicit TOutput(std::u16string_view fileName);  // whose ending says what kind of package it is

  TOutputPart& Main() { return parts_.front(); }
  // "word/NAME.xml", related from the main part; the kind ("header") gives its content type.
  TOutputPart& AddPart(std::string_view kind, std::string_view root, std::string_view name = {});
  TXML* AddCoreProperties();
  TXML* AddExtendedProperties();
  TXML* AddCustomProperties();
  // The id under which a part knows the picture; equal pictures are stored once. Empty when it has no bytes.
  std::string AddPicture(TOutputPart& from, TShape& shape);
  std::string AddLink(TOutputPart& from, const std::string& address);

  std::string Pack();

 private:
  TOutputPart& NewPart(std::string name, std::string_view contentType, std::string_view root);
  std::string Relate(TOutputPart& from, std::string_view type, const std::string& target, bool external = false);
  void AddDefaultType(std::string_view extension, std::string_view contentType);

  TXMLTree types_, relationships_;
  std::deque<TOutputPart> parts_;
  std::deque<std::pair<std::string, std::string>> media_;         // names and bytes
  std::unordered_map<std::string_view, std::string> mediaNames_;  // by their bytes
  int relationshipCount_ = 0;
};

// <name w:val="value"/>
TXML* AddVal(TXML* parent, std::string_view name, std::u16string_view value);
TXML* AddVal(TXML* parent, std::string_view name, int64_t value);
void AddFlag(TXML* parent, std::string_view name, bool on = true);
void AddOwnItem(TXML* parent, std::string_view name, std::string_view value);  // a comment (see Vocabulary.h)

}  // namespace docx
