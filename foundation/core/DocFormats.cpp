#include "foundation/core/DocFormats.h"

#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace {

void AddMasks(std::string& masks, const TDocFormatFacts& format) {
  for (const TFileEnding& ending : format.Endings) {
    masks += (masks.empty() ? "*" : ";*") + WideToUtf8(ending.Extension);
  }
}

}  // namespace

TDocFormat FormatByName(std::u16string_view fileName) {
  const std::u16string extension = ExtractFileExt(fileName);
  for (const TDocFormatFacts& format : DocFormats) {
    for (const TFileEnding& ending : format.Endings) {
      if (CompareTextW(ending.Extension, extension) == 0) return format.Id;
    }
  }
  return DocFormatCount;
}

bool IsGarbled(TDocFormat read, std::u16string_view fileName) {
  const TDocFormat named = FormatByName(fileName);
  return IsPlainText(read) && named != DocFormatCount && named != read;
}

std::string DocumentMasks() {
  std::string masks;
  for (const TDocFormatFacts& format : DocFormats) AddMasks(masks, format);
  return masks;
}

std::string DocumentFilter() {
  return "Tous les types de document|" + DocumentMasks() + "|Tous les fichiers (*.*)|*.*";
}

std::string FilterOf(TDocFormat format) {
  const TDocFormatFacts& facts = DocFormats[format];
  std::string masks;
  AddMasks(masks, facts);
  return std::string(facts.Name) + " (*" + WideToUtf8(facts.Extension()) + ")|" + masks;
}
