// The walk over paragraphs, fields, notes (Walk.cpp), lines with right tabs (WalkLines.cpp) and tables (WalkTables.cpp)
// that web pages and the chapters of books share. They differ in how they say a format, and in where they keep pictures
// and find anchors.
#pragma once

#include <functional>
#include <map>
#include <span>

#include "document/model/FieldCodes.h"
#include "formats/Writing.h"
#include "formats/interchange/html/Export.h"
#include "formats/interchange/html/Floats.h"
#include "formats/interchange/html/RightTabs.h"

namespace html {

class TWalk {
 public:
  virtual ~TWalk() = default;

 protected:
  struct TTags {
    std::string Open, Close;
  };
  // paper: the colour behind the text, or Unset.
  TWalk(TDoc& doc, TDocColor paper);

  void WritePars(int first, int last);  // whole tables, if any
  // Automatic colours have become readable ones on their background, and are unset where there is none. Labels, and
  // what holds no word, have the language of their paragraph.
  std::vector<TFormatRun> RunsOf(int par, bool label = false);
  void WriteRuns(int par, bool withLabel);                       // floating pictures and the label first
  void Put(const TCharFormat& format, std::string_view markup);  // within the tags of that format
  void Write(std::string_view markup);                           // outside of them
  void WriteAnchor(std::string_view id);
  static int32_t LanguageOf(const std::vector<TFormatRun>& runs);  // of most of their words; Unset without any
  // An attribute, for text in another language than what is around it.
  std::string SayLanguage(int32_t language, std::string_view around) const;
  static std::string TagOfLanguage(int32_t language);  // empty for none that could be named
  static bool IsAnchor(const TField& field);
  // Beside a picture, lines begin at that, and would stand on it where they hang out. Comes before the paragraph's
  // element, and answers further declarations for it.
  std::string KeepClearOfFloats(int par, TParFormat& format);
  std::string RuleCss(const TShape& rule);
  std::string BordersToCss(std::span<const TBorder> borders);  // by TBorderSide
  static const char* BorderStyleName(int32_t style);
  std::string ContinuousNumber(const TField& reference);

  virtual void WritePar(int par) = 0;
  virtual void PassOver(int par) {}  // one that is not shown
  virtual void EndLists() {}         // something follows that can't stand between their items
  virtual TTags TagsOf(const TCharFormat& format) = 0;
  virtual void WriteText(const TCharFormat& format, std::u16string_view text);
  virtual std::string SpecialText(int par, int32_t offset, const TFormatRun& run) = 0;  // in a label, offset is -1
  virtual std::string ShapeElement(int par, TShape& shape, SIZE pixels, const std::string& css) = 0;
  virtual std::string SymbolElement(std::string png) = 0;

  virtual std::string IdOf(const TField& anchor) = 0;
  virtual std::string AddressOf(const TField& anchor) = 0;
  virtual std::string AddressOf(const THyperlink& link) = 0;  // empty: it is no link here
  virtual std::string LinkStyle(TCharFormat format) { return {}; }
  virtual std::string NoteNumber(const TField& reference) = 0;

  virtual std::string Length(int32_t twips) = 0;
  virtual std::string LengthInText(int32_t twips) { return Length(twips); }  // within a paragraph
  virtual std::string BorderToCss(std::string_view name, const TBorder& border) = 0;
  virtual std::string TableCss(const TRowFormat& first, int32_t left, int32_t width) { return {}; }
  virtual std::string CellWidthToCss(int32_t width) { return {}; }
  virtual std::string CellLook(std::string css) = 0;  // an attribute

  TDoc& doc_;
  const TFloats floats_;
  std::string out_;
  const char *lineBreak_ = "<br>", *noBreakSpace_ = "&nbsp;", *languageName_ = "lang";
  std::string pageLanguage_, parLanguage_;
  bool keepsRight_ = true;  // what right tabs have put there
  bool lineStart_ = true;   // nothing but blanks stands before this place of the line
  int32_t origin_ = 0;      // of a table's cells: where it begins on paper, unless it has that place here too
  int32_t outdent_ = 0;     // how far something stands out at the left: browsers cut it off, and can't scroll there
  const TField *link_ = nullptr, *toc_ = nullptr, *symbol_ = nullptr, *dropCap_ = nullptr;  // those that are open

 private:
  void WriteBoxed(int first, int last);
  void WriteItems(int par, const std::vector<TFormatRun>& runs, bool label);
  void WriteSymbols(const TFormatRun& run);
  void BeginLine();
  bool EndLine();  // true when it was a box of its own
  bool WriteRightTab(int par, int32_t offset, const TCharFormat& format);
  std::string LineBox(int par, const TRightTab& tab);
  void WriteLeader(const TRightTab& tab, const TCharFormat& format);
  const TField* NeedlessNumberBehind(const TFormatRun* tab, const TFormatRun* end) const;
  void BeginField(const TField& field, const TCharFormat& format);
  void EndField(const TField& field);
  void BeginLink(const TField& field, const std::string& address, const std::string& attributes = {});
  void BeginHyperlink(const TField& field, const std::string& attributes = {});
  bool EndsBelowDropCap(int par) const;
  bool HangsBesideFloats(int par) const;
  void WriteFloating(int par, bool underText);
  std::string FloatCss(const TShape& shape);
  std::string PictureElement(int par, TShape& picture, SIZE pixels);  // with those that lie on it
  void EndLink();
  std::string DropCapCss(const TField& field, const TCharFormat& letters);
  std::string PaddingToCss(std::array<int32_t, 4> sides);
  std::string FrameIndentsToCss(const TParFormat& format);
  std::string FrameSpacesToCss(int first, int last);

  void WriteTable(const TTable& table);
  void WriteCell(const TTable& table, size_t index, const TRowFormat& row, int columns, bool withWidth);

  const TDocColor paper_;
  TFittedRows rows_;
  int32_t left_ = 0;  // where the text of the cell begins, or that of the page
  TTags run_;         // those that are open
  std::optional<TCharFormat> runFormat_;
  std::vector<TRightTab> rightTabs_;                       // of the paragraph
  size_t lineAt_ = 0;                                      // where the line begins in out_
  bool boxed_ = false;                                     // the line holds one of them
  const TField* suppressed_ = nullptr;                     // its result is not written
  const TField* hyperlink_ = nullptr;                      // the one round this place of the text
  std::map<int, const TField*> hyperlinks_;                // those that go on in a paragraph, by its index
  const TField* reference_ = nullptr;                      // whose number a note's mark shows here
  std::map<std::array<int32_t, 6>, std::string> symbols_;  // their elements, by code and look
};

}  // namespace html
