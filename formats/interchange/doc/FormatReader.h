// Makes formats of sprms (ReadFormats.cpp), with the fonts, lists and styles that these name by number
// (ReadSheets.cpp).
#pragma once

#include <map>
#include <vector>

#include "formats/LoadContext.h"
#include "formats/interchange/doc/WordFile.h"

namespace worddoc {

struct TCharProps {
  TCharFormat Format;
  int32_t Charset = 0;
  int32_t FarEastFont = -1;  // by its number
  bool PrefersFarEast = false;
  int32_t AsianFont = Unset;  // which its letters of East Asia have, where it prefers that
  bool Special = false;       // its characters stand for something else
  bool Deleted = false, Inserted = false, Hidden = false;
  bool IsObject = false, IsData = false;  // not a picture: an embedded object, or what belongs to a field
  bool IsNoteReference = false;
  bool Boxed = false, HasUsersStyle = false;
  bool Marked = false;     // by a highlight, which an empty shade doesn't take away
  bool JoinsNext = false;  // of a mark: the next paragraph stands on the same line
  char16_t Symbol = 0;
  uint32_t PictureAt = UINT32_MAX;  // in the data stream
  POINT PictureScale{};             // per mille; 0 for the picture's own
};

struct TParProps {
  TParFormat Format;
  TCharProps Chars;  // of its style
  TDropCap DropCap;
  bool IsRowEnd = false, IsInnerRowEnd = false;  // of a table in a cell
  bool Framed = false, InTableBesideText = false, RightToLeft = false;
  int32_t FrameSide = paLeft, FrameWidth = 0;
};

class TFormatReader {
 public:
  TFormatReader(TLoadContext& context, const TWordFile& file);  // gives the document its lists and styles

  TParProps ParProps(const TSprms& sprms);
  // A text of an old file, whose font says by its charset what its bytes are.
  std::u16string DecodeOldText(std::string_view bytes, int32_t charset) const;
  // Entries of a table of contents don't look like the links that they are.
  TCharProps CharProps(const TParProps& par, const TSprms& sprms, bool inToc) const;

 private:
  // --- ReadFormats.cpp. Sprms change `props`, which may begin unset: then `base` is what it will be added to.
  void ApplyChar(TCharProps& props, const TSprm& sprm) const;
  TCharProps OwnCharProps(const TSprms& sprms) const;
  void SetFont(TCharProps& props, size_t number) const;
  static void ApplyPar(TParProps& props, const TParFormat& base, const TSprm& sprm);
  void ApplyList(TParFormat& format, const TSprms& sprms);
  static void LeaveList(TParFormat& format);
  TAutoList* ReadOldNumbering(TBytes numbering, int kind, const TParFormat& format);

  // --- ReadSheets.cpp
  struct TStyleRecord;
  void ReadFonts();
  void ReadLists();
  size_t ReadLevel(TBytes bytes, TListLevel& level) const;
  void ReadStyles();
  void ReadParStyle(std::vector<TStyleRecord>& records, size_t number);
  void ReadCharStyle(std::vector<TStyleRecord>& records, size_t number);

  struct TFont {
    int32_t Face, Charset;
  };
  struct TCharStyle {
    const TStyle* Style;
    bool Hidden;
    bool Boxed;    // its words
    bool IsUsers;  // has a name and a look of their own
  };
  TLoadContext& context_;
  TDocFiles& doc_;
  const TWordFile& file_;
  TParProps plain_;  // what a style without a base begins with
  std::vector<TFont> fonts_;
  std::vector<TAutoList*> lists_;            // by their numbers, from 1; some are null
  std::map<uint32_t, TParProps> parStyles_;  // all that they amount to, by their numbers
  std::map<uint32_t, TCharStyle> charStyles_;
};

int32_t ReadLanguage(uint32_t number);
// Adds to a format what a style sets; toggles that the style inverts are inverted.
void MergeCharFormat(TCharFormat& format, const TCharFormat& style);

}  // namespace worddoc
