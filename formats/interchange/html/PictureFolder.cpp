/*
 * Stores the pictures of a page, either as numbered files or as data addresses in the page itself.
 * Add looks for a number whose file it may use, and before_ remembers what a written file held.
 * Keep has to be called once the page is complete: it empties before_, while a folder destroyed
 * without it puts the former contents back.
 */
#include "formats/interchange/html/PictureFolder.h"

#include <algorithm>

#include "formats/Writing.h"
#include "formats/interchange/html/Markup.h"
#include "foundation/files/Files.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "platform/Files.h"

namespace html {

TPictureFolder::TPictureFolder(std::u16string base, std::u16string prefix, std::u16string background,
                               std::string oldPage)
    : base_(std::move(base)),
      prefix_(std::move(prefix)),
      background_(std::move(background)),
      oldPage_(std::move(oldPage)) {}

TPictureFolder TPictureFolder::ForPage(const std::u16string& pageFile, bool separate,
                                       const std::u16string& background) {
  return {ExtractFilePath(FullPath(pageFile)),
          separate ? ChangeFileExt(ExtractFileName(pageFile), u"") + u"_fichiers/" : u"",
          background.empty() ? u"" : RealPath(background), LoadFileBytes(pageFile)};
}

TPictureFolder TPictureFolder::Embedded() { return {u"", u"", u"", ""}; }

TPictureFolder::~TPictureFolder() {
  for (const auto& [file, bytes] : before_) {
    try {
      if (bytes.empty())
        DeleteFileW(file);
      else
        SaveFileBytes(file, bytes);
    } catch (const std::exception&) {
      // the user has been told that the export failed
    }
  }
  // Takes away only an empty folder, so one that holds other files stays.
  if (!before_.empty() && !prefix_.empty()) RemoveDirectoryW(base_ + prefix_);
}

std::string TPictureFolder::AddPicture(std::string_view bytes, std::u16string_view extension) {
  return Add(bytes, "Image", 6, extension, pictures_);
}

std::string TPictureFolder::AddSymbol(std::string_view png) { return Add(png, "symbol", 1, u".png", symbols_); }

// Three things must agree: the name has the form that Add gives, the old page names it in an
// attribute, and it isn't the background that the user chose.
bool TPictureFolder::IsOfOldPage(const std::u16string& name) const {
  const std::u16string file = ExtractFileName(name);
  return (MatchesMask(file, u"Image??????.*") || MatchesMask(file, u"symbol*.png")) &&
         oldPage_.find("=\"" + HtmlUrlPath(name) + "\"") != oldPage_.npos && RealPath(base_ + name) != background_;
}

std::string TPictureFolder::Add(std::string_view bytes, const std::string& start, size_t digits,
                                std::u16string_view extension, int& counter) {
  if (base_.empty()) return DataAddress(bytes, extension == u".png" ? "image/png" : "image/jpeg");
  for (;;) {
    std::string number = std::to_string(++counter);
    // 12 becomes 000012. The inner min keeps the unsigned difference from wrapping when a number
    // has more digits than asked for.
    number.insert(0, digits - std::min(digits, number.size()), '0');
    const std::u16string name = prefix_ + Utf8ToWide(start + number) + std::u16string(extension), file = base_ + name;
    const TFileInfo there = GetFileInfo(file);
    const std::string before = there.Exists ? LoadFileBytes(file) : "";
    const bool same = there.Exists && before == bytes && !prefix_.empty();
    // A link is passed over unless it already leads to the same bytes, since writing would change
    // a file elsewhere.
    if ((there.Exists || there.Link) && !same && (there.Link || !IsOfOldPage(name))) continue;
    if (!same) {
      CreateDirectoryW(base_ + prefix_);
      SaveExportedFile(file, bytes);
      before_[file] = before;
    }
    // Files found with the same bytes count as used too, or Keep would delete them as leftovers.
    used_.push_back(file);
    return HtmlUrlPath(name);
  }
}

void TPictureFolder::Keep() {
  // From here on the destructor has nothing to restore.
  before_.clear();
  if (prefix_.empty()) return;
  for (const TFolderEntry& entry : ListFolder(base_ + prefix_)) {
    const std::u16string name = prefix_ + entry.Name;
    if (IsOfOldPage(name) && std::ranges::count(used_, base_ + name) == 0) DeleteFileW(base_ + name);
  }
  RemoveDirectoryW(base_ + prefix_);  // if nothing is left
}

}  // namespace html
