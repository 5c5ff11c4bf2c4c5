/*
 * Judges by the code of a field whether it can be brought up to date. UnderstandsFieldCode goes
 * through the words of the code and gives up at the first it can't place. The questions about
 * tables of contents go by switches, and the fields of the document are searched only where a
 * table asks for marked entries.
 */
#include "document/model/UpdatableFields.h"

#include <algorithm>

#include "document/model/DocModel.h"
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
constexpr TKnownCode KnownCodes[] = {{ftStyleRef, 1, u"lnrst"}, {ftRef, 1, u"hnprtw"}, {ftPageRef, 1, u"hp"},
                                     {ftNoteRef, 1, u"hf"},     {ftFileName, 0, u"p"}, {ftFileSize, 0, u"km"}};

bool IsKnownFormat(const std::u16string& word) {
  // Both functions read a whole field code, so the word is wrapped in one, with a question mark in
  // the place of what comes before the format.
  const std::u16string code = u"? \\* " + word;
  return GetFieldNumberFormat(code, -1) >= 0 || GetFieldCase(code) != fcNone ||
         CompareTextW(word, u"MERGEFORMAT") == 0 || CompareTextW(word, u"CHARFORMAT") == 0;
}

// The kind of an entry that is marked by a field of its own, or of those that a table lists.
std::u16string GetEntryKind(std::u16string_view code) {
  const std::vector<std::u16string> words = SplitFieldCode(code);
  const auto name = std::ranges::find(words, u"\\f");
  // Without the switch the distance is 0, and with nothing behind it 1. A switch that follows
  // directly, as in "\f \h", isn't taken for the kind.
  return words.end() - name > 1 && !name[1].starts_with(u'\\') ? name[1] : std::u16string();
}

// Other programs let a table ask for such entries also where there are none.
bool HasMarkedEntries(TDocModel& doc, std::u16string_view table) {
  const std::u16string listed = GetEntryKind(table);
  doc.UpdateFieldIndex();
  return std::ranges::any_of(doc.Fields, [&](const TField* field) {
    if (field->Kind != fkField || field->GetTypeName() != "TC") return false;
    const std::u16string kind = GetEntryKind(field->Code);
    // A table that names no kind takes any TC field, and a TC field that names none counts as "C".
    return listed.empty() || CompareTextW(kind.empty() ? u"C" : kind, listed) == 0;
  });
}

}  // namespace

bool UnderstandsFieldCode(int type, std::u16string_view code) {
  if (HoldsFields(code)) return false;
  const auto* known = std::ranges::find(KnownCodes, type, &TKnownCode::Type);
  // Counts down with each word that is no switch: ftPageRef allows one, and a second brings it to
  // -1 and is refused. Types not in the table allow none.
  int arguments = known == std::end(KnownCodes) ? 0 : known->Arguments;
  const std::u16string_view switches = known == std::end(KnownCodes) ? u"" : known->Switches;
  const std::vector<std::u16string> words = SplitFieldCode(code);
  for (size_t i = 0; i < words.size(); i++) {
    const std::u16string& word = words[i];
    // These two come before the general switches, whose letters don't include them. The picture
    // behind this one is skipped unread.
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

bool IsTocOfHeadings(TDocModel& doc, std::u16string_view code) {
  return CanRebuildToc(doc, code) && !HasFieldSwitch(code, u'c');
}

bool CanRebuildToc(TDocModel& doc, std::u16string_view code) {
  const auto has = [&](char16_t letter) { return HasFieldSwitch(code, letter); };
  if (has(u'a')) return false;
  // Marked entries can't be rebuilt, but a table that also lists headings passes when the document
  // has no entry of the kind it asks for.
  return !has(u'f') || ((has(u'o') || has(u't') || has(u'u')) && !HasMarkedEntries(doc, code));
}
