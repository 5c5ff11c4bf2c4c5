// The styles and lists of a package that is being read, and the properties of paragraphs and runs, which name them.
#pragma once

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "formats/interchange/docx/Parts.h"
#include "formats/interchange/docx/Values.h"

namespace docx {

// What a style amounts to with those that it is based on, without the defaults of the document.
struct TInherited {
  std::u16string_view Id;  // of the file
  TCharFormat Char;
  TParFormat Par;
  bool ListIndents = false;  // its list was named later than any indent
  bool Hidden = false;
  bool Boxed = false;  // its words
};

struct TCharStyle : TInherited {
  bool IsHyperlink = false, IsNoteReference = false;
  bool IsUsers = false;  // has a name and a look of their own
};

class TSheets {
 public:
  TSheets(TLoadContext& context, TParts& parts);  // reads them into the document

  // --- Properties.cpp. What the element doesn't say stays as it is.
  void ReadParProps(TParFormat& format, const TXML* props);
  void ReadRunProps(TCharFormat& format, const TXML* props);
  int32_t AsianFont(const TXML* props);  // which the run's letters of East Asia have; Unset when it doesn't say

  // --- Sheets.cpp
  TCharFormat DefaultChar = DefaultCharFormat();
  TParFormat DefaultPar = DefaultParFormat();
  // Makes the whole format from a paragraph's own properties and those of its table.
  TParFormat CompleteParFormat(TParFormat format, const TParFormat& table) const;
  const TInherited& ParStyle(int index) const { return parStyles_[static_cast<size_t>(index)]; }
  const TCharStyle* FindCharStyle(std::u16string_view id) const;
  const TXML* FindTableStyle(std::u16string_view id) const;
  const TXML* DefaultTableStyle = XMLNullNode;

 private:
  template <class T>
  using TById = std::unordered_map<std::u16string_view, T>;

  void ReadTheme();
  void ReadNumbering();
  void ReadLevel(TAutoList& list, const TXML* node, const TPart& part);
  TListInstance ReadListChanges(TAutoList& list, const TXML* instance, const TPart& part);
  void ReadStyles();
  void ReadParStyles(const std::vector<const TXML*>& nodes);
  void InheritParStyle(int index, std::vector<bool>& done);
  void KeepParStyle(int index);
  void ReadCharStyle(const TXML* node);
  const TXML* FindStyle(std::u16string_view id, std::u16string_view type) const;

  void ReadSpacing(TParFormat& format, const TXML* spacing);
  void ReadListOf(TParFormat& format, const TXML* numbering);
  void ReadFonts(TCharFormat& format, const TXML* fonts);
  void ReadFontTable();
  int32_t Font(std::u16string_view face);
  int32_t Language(std::u16string_view tag);

  TLoadContext& context_;
  TDocFiles& doc_;
  TParts& parts_;
  std::u16string_view minorFont_, majorFont_, eastAsianFont_;
  TById<const TXML*> fontTable_;
  TById<int32_t> fonts_, languages_;
  std::unordered_map<int32_t, TAutoList*> lists_;
  std::map<std::pair<int32_t, std::u16string_view>, int32_t> levelsOfStyles_;  // by the list's handle and the style
  std::unordered_map<int32_t, const TXML*> pictureBullets_;
  TById<const TXML*> styles_;
  TById<int> parStyleIndexes_;
  std::vector<TInherited> parStyles_;
  int defaultStyle_ = 0;
  TById<TCharStyle> charStyles_;
};

// Fills what the format leaves open; tab stops add up.
void MergeParFormat(TParFormat& format, const TParFormat& source);
void DropClearTabs(TParFormat& format);

}  // namespace docx
