// The markup of THyperBox, and the lines that a marked-up text is broken into. Control characters are the marks:
//
//   01 02 id[:id2] 03 [04 hint 04] text 01   a link; with 05 in place of 01, one that the mouse can't use
//   06, 07      the sign of an open, a closed branch      0B       a gap as wide as these
//   08, 09      a check box, empty or ticked              0C       bold on or off
//   0D          ends the line                             11       a rule, on a line of its own
//   0E n 0E     the text's colour (none: the usual one)   0F       grey on or off
//   10 n 10     the background; of the whole line when it stands at its beginning
//   12 n 12     a glyph (Glyphs.h)                        13 n 13  a patch of colour
//   14, 15      a small, a large indent on or off         16       centring on or off
//
// What comes from a document goes through WithoutMarkup (Markup.h) first.
#pragma once

#include "foundation/graphics/Canvas.h"

// clang-format off
enum THyperMark : char16_t {
  hmLink = 0x01, hmId, hmIdEnd, hmHint, hmInertLink, hmExpanded, hmCollapsed, hmUnchecked, hmChecked,
  hmGap = 0x0B, hmBold, hmLineEnd, hmColor, hmGray, hmBackground, hmRule, hmGlyph, hmSwatch, hmIndent1, hmIndent2, hmCenter
};
// clang-format on

// All UTF-8.
std::string MakeLinkText(int id, std::string_view text);
std::string MakeLinkText2(int id, int id2, std::string_view text);
std::string MakeNumberMark(THyperMark mark, uint32_t number);  // colours and glyphs

struct THyperBoxHLink {
  bool Inert = false;
  int Id = 0, Id2 = 0;
  std::string Hint;
};

// A word or a part of one, a blank, or a sign.
struct THyperPiece {
  char16_t Mark = 0;  // of a sign
  uint32_t Number = 0;
  std::u16string Text;
  int Width = 0;
  int Link = -1;
  bool Bold = false, Gray = false;
  TColor Color = DefaultColor, BackColor = DefaultColor;
};

struct THyperBoxLine {
  std::vector<THyperPiece> Pieces;
  int Left = 0;  // by indents and centring
  int Width = 0;
  TColor BackColor = DefaultColor;
  std::u16string GetText() const;
};

struct THyperText {
  std::vector<THyperBoxLine> Lines;
  std::vector<THyperBoxHLink> Links;
  int MaxLineWidth = 0;
};

// A line takes at least one character, however small the width.
THyperText BreakHyperText(std::u16string_view text, const TFont& font, int width);
