// The files of a page's pictures. None that is there is ever written over, and unless the page is kept, the new ones go
// again.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace html {

class TPictureFolder {
 public:
  static TPictureFolder ForPage(std::u16string_view pageFile, bool separate);  // "Rapport_fichiers/", or beside it
  static TPictureFolder ForClipboard(std::u16string folder);
  ~TPictureFolder();
  TPictureFolder(const TPictureFolder&) = delete;

  // They answer the address by which the page names it. EAbort when the user gave up after a failure.
  std::string AddPicture(std::string_view bytes, std::u16string_view extension);
  std::string AddSymbol(std::string_view png);

  void Keep() { created_.clear(); }
  // In a folder of the page's own: those that the page before it named, and that are not needed any more.
  void RemoveThoseOf(std::string_view oldPage, std::u16string_view spared) const;

 private:
  TPictureFolder(std::u16string base, std::u16string prefix, bool absolute);
  std::string Add(std::string_view bytes, const std::string& start, size_t digits, std::u16string_view extension,
                  int& counter);

  const std::u16string base_, prefix_;
  const bool absolute_;
  const std::string stamp_;  // tells the pictures of one copy from those of the one before
  int pictures_ = 0, symbols_ = 0;
  std::vector<std::u16string> created_, used_;
};

}  // namespace html
