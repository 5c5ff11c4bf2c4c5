#include "foundation/core/DocFormats.h"

#include <algorithm>

#include "foundation/files/Files.h"
#include "foundation/text/Text.h"

bool HasDocumentExtension(std::u16string_view fileName) {
  const std::u16string extension = ExtractFileExt(fileName);
  return std::ranges::any_of(DocFormats,
                             [&](const auto& format) { return CompareTextW(format.Extension, extension) == 0; });
}

bool IsGarbled(TDocFormat read, std::u16string_view fileName) {
  return IsPlainText(read) && HasDocumentExtension(fileName) &&
         CompareTextW(ExtractFileExt(fileName), DocFormats[read].Extension) != 0;
}
