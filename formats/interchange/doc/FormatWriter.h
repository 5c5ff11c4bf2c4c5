// Makes sprms of formats (WriteFormats.cpp), and the tables of the fonts, lists and styles that these name by number
// (WriteSheets.cpp). Sprms say only what differs from what a reader has without them.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "formats/DocFiles.h"
#include "formats/interchange/doc/Sprms.h"

namespace worddoc {

class TFormatWriter {
 public:
  explicit TFormatWriter(TDocFiles& doc);

  enum TReference { NoReference, FootnoteReference, EndnoteReference };
  TSprmWriter CharSprms(const TCharFormat& format, int style, TReference reference);
  TSprmWriter ParSprms(const TParFormat& format) const;  // behind the number of its style
  static TSprmWriter RowSprms(const TRowFormat& row, int32_t tableIndent);
  size_t UseFont(int32_t face);  // its number

  const std::string& StyleSheet() const { return styleSheet_; }
  const std::vector<TShape*>& PictureBullets() const { return pictureBullets_; }
  size_t ListCount() const { return lists_.size(); }
  std::string WriteLists();
  std::string WriteListOverrides() const;
  std::string WriteFontTable() const;  // last of all

 private:
  void PutCharProps(TSprmWriter& sprms, const TCharFormat& format);  // those that are set
  // Puts a paragraph or a style into its list, or takes it out, and makes of `base` what a reader has then.
  void PutList(TSprmWriter& sprms, const TParFormat& format, TParFormat& base) const;
  static void PutParProps(TSprmWriter& sprms, const TParFormat& format, int32_t baseTabs);
  static TSprmWriter LevelSprms(TParFormat format);
  void WriteLevel(TByteWriter& table, const TListLevel& level);
  void MakeStyleSheet();
  void MakeStyle(int index);

  struct TWrittenStyle {
    size_t Number = 0;
    TCharFormat Chars;  // as a reader has them
    TParFormat Par;
    std::string Record;
  };
  const TWrittenStyle& StyleAt(int index) const;

  TDocFiles& doc_;
  const TStyleList& sheet_;
  std::vector<int32_t> fonts_;
  std::unordered_map<int32_t, size_t> fontNumbers_;
  std::vector<const TAutoList*> lists_;
  std::unordered_map<int32_t, size_t> listNumbers_;  // by handle; from 1
  std::vector<TShape*> pictureBullets_;
  std::vector<TWrittenStyle> styles_;
  std::map<int32_t, size_t> charStyles_;  // numbers in the file by cpCharStyle
  std::string styleSheet_;
};

// The numbers of the character styles that every file gets.
enum {
  DefaultFontStyle = 10,
  FootnoteNumberStyle,
  EndnoteNumberStyle,
  FootnoteReferenceStyle,
  EndnoteReferenceStyle,
  FirstFreeStyle
};

}  // namespace worddoc
