#include "formats/interchange/html/PictureFolder.h"

#include <algorithm>

#include "formats/Writing.h"
#include "formats/interchange/html/Markup.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"

namespace html {

TPictureFolder::TPictureFolder(std::u16string base, std::u16string prefix, bool absolute)
    : base_(std::move(base)),
      prefix_(std::move(prefix)),
      absolute_(absolute),
      stamp_(absolute ? std::to_string(GetTickCountPositive()) : "") {}

TPictureFolder TPictureFolder::ForPage(std::u16string_view pageFile, bool separate) {
  return {ExtractFilePath(pageFile), separate ? ChangeFileExt(ExtractFileName(pageFile), u"") + u"_fichiers/" : u"",
          false};
}

TPictureFolder TPictureFolder::ForClipboard(std::u16string folder) { return {std::move(folder), u"", true}; }

TPictureFolder::~TPictureFolder() {
  for (const std::u16string& file : created_) DeleteFileW(file);
  if (!created_.empty() && !prefix_.empty()) RemoveDirectoryW(base_ + prefix_);
}

std::string TPictureFolder::AddPicture(std::string_view bytes, std::u16string_view extension) {
  return Add(bytes, "Image" + stamp_, 6, extension, pictures_);
}

std::string TPictureFolder::AddSymbol(std::string_view png) {
  return Add(png, "symbol" + stamp_, 1, u".png", symbols_);
}

// A picture that an earlier export has left in the page's own folder keeps its name.
std::string TPictureFolder::Add(std::string_view bytes, const std::string& start, size_t digits,
                                std::u16string_view extension, int& counter) {
  for (;;) {
    std::string number = std::to_string(++counter);
    number.insert(0, digits - std::min(digits, number.size()), '0');
    const std::u16string name = prefix_ + Utf8ToWide(start + number) + std::u16string(extension), file = base_ + name;
    const TFileInfo there = GetFileInfo(file);
    if (there.Exists || there.Link) {
      if (prefix_.empty() || there.Size != std::ssize(bytes) || LoadFileBytes(file) != bytes) continue;
    } else {
      CreateDirectoryW(base_ + prefix_);
      absolute_ ? SaveFileBytes(file, bytes) : SaveExportedFile(file, bytes);
      created_.push_back(file);
    }
    used_.push_back(file);
    return absolute_ ? FileToUrl(file) : HtmlUrlPath(name);
  }
}

void TPictureFolder::RemoveThoseOf(std::string_view oldPage, std::u16string_view spared) const {
  if (prefix_.empty()) return;
  for (const TFolderEntry& entry : ListFolder(base_ + prefix_)) {
    const std::u16string name = prefix_ + entry.Name, file = base_ + name;
    const bool ours = MatchesMask(entry.Name, u"Image??????.*") || MatchesMask(entry.Name, u"symbol*.png");
    const bool named = ours && oldPage.find("=\"" + HtmlUrlPath(name) + "\"") != oldPage.npos;
    if (named && std::ranges::count(used_, file) == 0 && RealPath(file) != RealPath(spared)) DeleteFileW(file);
  }
  RemoveDirectoryW(base_ + prefix_);  // if nothing is left
}

}  // namespace html
