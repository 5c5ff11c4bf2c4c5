#include "foundation/core/DocumentNames.h"

#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/text/Text.h"

std::u16string DocumentEnding(std::u16string_view path) {
  return IsDocumentExtension(path) ? ExtractFileExt(path) : std::u16string();
}

std::u16string WithoutDocumentEnding(std::u16string_view path) {
  return std::u16string(path.substr(0, path.size() - DocumentEnding(path).size()));
}

std::u16string ChangeDocumentEnding(std::u16string_view path, std::u16string_view ending) {
  // The source of a web page, which was opened as a text, has that of an export already.
  const bool hasIt = CompareTextW(ExtractFileExt(path), ending) == 0;
  return (hasIt ? ChangeFileExt(path, u"") : WithoutDocumentEnding(path)).append(ending);
}
