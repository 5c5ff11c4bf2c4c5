// Fields that are one word, and entries of the index.
#include "document/model/FieldCodes.h"
#include "formats/native/rtf/RtfReader.h"
#include "foundation/text/Text.h"

void TRtfReader::InsertField(std::u16string_view code, std::u16string_view result) {
  if (Top().Mode != tmBody || state_.Deleted) return;
  builder_.BeginField(code);
  AddText(result);
  builder_.EndField();
}

void TRtfReader::EndIndexEntry(const std::u16string& text) {
  std::u16string entry = indexOther_ ? indexText_ : text, other = indexOther_ ? text : std::u16string();
  for (std::u16string* part : {&entry, &other, &indexRange_, &indexSee_}) TrimSpacesW(*part);
  if (entry.empty()) return;
  std::u16string code = u"XE \"" + EscapeFieldArg(entry) + u"\"";
  const auto add = [&](std::u16string_view name, const std::u16string& value) {
    if (!value.empty()) code += u" " + std::u16string(name) + u" \"" + EscapeFieldArg(value) + u"\"";
  };
  add(u"\\r", indexRange_);
  add(u"\\t", indexSee_);
  add(u"\\y", other);
  if (indexBold_) code += u" \\b";
  if (indexItalic_) code += u" \\i";
  builder_.AddField(code, {});
}
