#include "foundation/files/LinkedFile.h"

#include "foundation/files/Files.h"
#include "platform/Files.h"

std::u16string FindLinkedFile(std::u16string_view target, std::u16string_view document) {
  const std::u16string folder(document.substr(0, target.starts_with(u'/') ? 0 : document.rfind(u'/') + 1));
  const std::u16string file = folder + std::u16string(target);
  if (target.find(u'%') == target.npos || GetFileInfo(file).Exists) return file;
  const std::u16string plain = UrlToFile(u"file:///" + std::u16string(target));
  return plain.empty() ? file : folder + plain.substr(target.starts_with(u'/') ? 0 : 1);
}
