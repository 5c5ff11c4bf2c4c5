#include "document/model/UpdatableFields.h"

#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Fields.h"
#include "document/model/InnerFields.h"
#include "foundation/text/Text.h"

namespace {

// What may stand in the code of a type. All may have formats and the picture of a date.
struct TKnownCode {
  TFieldType Type;
  int Arguments;
  std::u16string_view Switches;
};
constexpr TKnownCode KnownCodes[] = {{ftStyleRef, 1, u"lnrst"},
                                     {ftPageRef, 1, u"hp"},
                                     {ftNoteRef, 1, u"hf"},
                                     {ftFileName, 0, u"p"},
                                     {ftFileSize, 0, u"km"}};

bool IsKnownFormat(const std::u16string& word) {
  const std::u16string code = u"? \\* " + word;
  return GetFieldNumberFormat(code, -1) >= 0 || GetFieldCase(code) != fcNone ||
         CompareTextW(word, u"MERGEFORMAT") == 0 || CompareTextW(word, u"CHARFORMAT") == 0;
}

}  // namespace

bool UnderstandsFieldCode(int type, std::u16string_view code) {
  if (HoldsFields(code)) return false;
  const auto* known = std::ranges::find(KnownCodes, type, &TKnownCode::Type);
  int arguments = known == std::end(KnownCodes) ? 0 : known->Arguments;
  const std::u16string_view switches = known == std::end(KnownCodes) ? u"" : known->Switches;
  const std::vector<std::u16string> words = SplitFieldCode(code);
  for (size_t i = 0; i < words.size(); i++) {
    const std::u16string& word = words[i];
    if (word == u"\\@") {
      i++;
    } else if (word == u"\\*") {
      if (++i == words.size() || !IsKnownFormat(words[i])) return false;
    } else if (word.starts_with(u"\\*")) {
      if (!IsKnownFormat(word.substr(2))) return false;
    } else if (word.starts_with(u'\\')) {
      if (word.size() != 2 || switches.find(word[1]) == switches.npos) return false;
    } else if (--arguments < 0) {
      return false;
    }
  }
  return true;
}

bool IsTocOfHeadings(std::u16string_view code) { return CanRebuildToc(code) && !HasFieldSwitch(code, u'c'); }

bool CanRebuildToc(std::u16string_view code) { return !HasFieldSwitch(code, u'a') && !HasFieldSwitch(code, u'f'); }
