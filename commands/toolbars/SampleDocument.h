// A hidden document of a few paragraphs, which shows in a small rectangle how a style or a list will look.
#pragma once

#include "formats/Document.h"

class TSampleDocument {
 public:
  explicit TSampleDocument(const TStyleList& styles, int zoom = 100);

  // What the formats leave unset is as usual.
  void AddParagraph(std::u16string_view text, const TCharFormat& charFormat, const TParFormat& parFormat);

  // Pixels that the text takes when no line is longer than maxWidth.
  SIZE Measure(int maxWidth);
  // Paints a page as wide as rect; what is higher is cut off.
  void Paint(HDC dc, const RECT& rect);

 private:
  void LayOut(int width);
  TDoc doc_;
};
