// The chapters of a book as files of XHTML 1.1, with the pictures and the style sheet that they need.
#pragma once

#include <string>
#include <vector>

#include "formats/interchange/epub/Book.h"
#include "formats/interchange/epub/StyleSheet.h"

namespace epub {

struct TFile {
  std::string Name, Bytes;
};

struct TWrittenChapters {
  std::vector<TFile> Pages, Pictures;
  std::string CoverPage;  // its name; empty for none
  TStyleSheet Styles;
};
TWrittenChapters WriteEbookChapters(const TBook& book, const std::vector<TChapter>& chapters);

// "003.html#a12"
std::string AddressInBook(const TBook& book, const std::vector<TChapter>& chapters, const TField& anchor);

}  // namespace epub
