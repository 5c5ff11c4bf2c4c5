// The files of a page's pictures, numbered from 1. Those of the page that it replaces may be written over, and nothing
// else; unless the new page is kept, all files are again as they were.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace html {

class TPictureFolder {
 public:
  // "Rapport_fichiers/", or beside the page. background: a picture that the user chose, wherever it lies.
  static TPictureFolder ForPage(const std::u16string& pageFile, bool separate, const std::u16string& background);
  static TPictureFolder Embedded();  // without files: the page holds its pictures
  ~TPictureFolder();
  TPictureFolder(const TPictureFolder&) = delete;

  // They answer the address by which the page names it. EAbort when the user gave up after a failure.
  std::string AddPicture(std::string_view bytes, std::u16string_view extension);
  std::string AddSymbol(std::string_view png);

  void Keep();  // in a folder of the page's own, the old page's pictures that aren't needed any more go

 private:
  TPictureFolder(std::u16string base, std::u16string prefix, std::u16string background, std::string oldPage);
  std::string Add(std::string_view bytes, const std::string& start, size_t digits, std::u16string_view extension,
                  int& counter);
  bool IsOfOldPage(const std::u16string& name) const;

  const std::u16string base_, prefix_, background_;  // the first is empty when there are no files
  const std::string oldPage_;
  int pictures_ = 0, symbols_ = 0;
  std::vector<std::u16string> used_;
  std::map<std::u16string, std::string> before_;  // what the files that were written held; nothing for new ones
};

}  // namespace html
