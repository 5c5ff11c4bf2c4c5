// Fields that are one word, entries of the index, and the boxes and lists of forms.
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

void TRtfReader::ControlWord(TRtfWord word) {
  if (word == rw_fftype) control_.Kind = number_;
  if (word == rw_ffres) control_.Chosen = number_;
  if (word == rw_ffdefres) control_.Default = number_;
}

// A box or a list has no result in the file: its data say what it shows, which becomes text in the place of the field.
void TRtfReader::EndControl() {
  const int32_t chosen = control_.Chosen == TControl::AsByDefault ? control_.Default : control_.Chosen;
  std::u16string shown;
  if (control_.Kind == TControl::BoxKind) shown = chosen != 0 ? u"☒" : u"☐";
  if (control_.Kind == TControl::ListKind && chosen >= 0 && chosen < std::ssize(control_.Entries))
    shown = control_.Entries[static_cast<size_t>(chosen)];
  if (shown.empty()) return;
  builder_.KeepOnlyResult();
  builder_.EndInstruction();
  if (!state_.Deleted) Build().Text(shown);
  TFrame &field = frames_.end()[-2], &instruction = Top();
  instruction.Text.clear();
  instruction.Mode = field.Mode = tmIgnore;
  field.InBody = false;
}
