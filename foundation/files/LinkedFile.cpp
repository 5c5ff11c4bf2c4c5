/*
 * Finds the file behind a link or a remembered path, trying the name as written before any decoded
 * or relocated form.
 */
#include "foundation/files/LinkedFile.h"

#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "platform/Files.h"

std::u16string FindLinkedFile(std::u16string_view target, std::u16string_view document) {
  const bool beside = !target.starts_with(u'/');
  const std::u16string name(target), folder(document.substr(0, beside ? document.rfind(u'/') + 1 : 0));
  if (name.find_first_of(u"%\\") == name.npos || GetFileInfo(folder + name).Exists) return folder + name;
  // UrlToFile needs an absolute path, so a name beside the document gets a "/" that is taken off
  // again: "a%20b.rtf" becomes "/a b.rtf", then "a b.rtf".
  const std::u16string plain = UrlToFile((beside ? u"file:///" : u"file://") + name);
  return folder + (plain.empty() ? name : plain.substr(beside ? 1 : 0));
}

std::u16string FindMovedFile(const std::u16string& file, std::u16string_view folder, std::u16string_view drive) {
  if (GetFileInfo(file).Exists) return file;
  for (const std::u16string& place : {RemoveTrailingSlash(folder), std::u16string(drive)}) {
    const std::u16string moved = place.empty() ? file : FindOnDrive(file, place);
    if (moved != file) return moved;
  }
  return file;
}
