// A document on its way to be a book: a copy in which page breaks, rules and full-page pictures stand alone
// (Book.cpp), and its division into files (Chapters.cpp).
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "formats/interchange/html/Export.h"

namespace epub {

class TBook {
 public:
  explicit TBook(TDocFiles& source);

  const std::unique_ptr<TDoc> Doc;
  const TShape* Cover = nullptr;
  const TField *Contents = nullptr, *Start = nullptr;  // bookmarks
  int32_t Language = 0;                                // the primary one
  std::string LanguageCode() const;

  int HeadingLevel(int par) const;  // 0 for the highest that it has; BodyText
  bool IsSilent(int par) const;     // nothing of it is shown
  bool IsFullPagePicture(int par) const;
  bool ForcesChapter(int par) const;

 private:
  void SeparatePars();
  void SplitPar(int par, int32_t offset);
  void FindContents();
  int topLevel_ = BodyText;
};

struct TChapter {
  int First = 0, Last = 0;   // paragraphs
  int64_t Size = 0;          // positions
  std::u16string Title;      // that of its heading; the navigation names no others
  std::u16string PageTitle;  // of its file: never empty
  bool Picture = false;      // nothing but one of a full page
  bool Merged = false;       // it goes on in the file of the one before
  std::string File;
  std::string Anchor() const { return "ncx" + std::to_string(First); }
};

// No file gets more positions than the limit, unless a table or a paragraph has.
std::vector<TChapter> DivideIntoChapters(const TBook& book, int64_t limit, const std::u16string& bookTitle);

}  // namespace epub
