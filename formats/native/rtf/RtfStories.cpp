// Notes, headers and footers, and text boxes: text that stands beside the text it is written in.
#include "document/model/FieldTypes.h"
#include "document/model/Placeholders.h"
#include "formats/native/rtf/RtfReader.h"
#include "foundation/text/Text.h"

// The builder has begun it.
void TRtfReader::BeginStory(TRtfWord word) {
  stories_.push_back({std::exchange(row_, {}), std::move(shape_)});
  Push(word, tmBody, true);
  Touch();
  state_.Par.Set(ppInTable, 0);
  state_.DropCap = {};
}

void TRtfReader::EndStory() {
  if (markFollows_) MarkNote(false);
  Build().EndStory(ParFormat());
  charStale_ = true;
  TStoryFrame& ended = stories_.back();
  row_ = ended.OuterRow;
  shape_ = std::move(ended.OuterShape);
  if (ended.Reference && !(ended.Reference->Flags & ffAutoNumber)) openReference_ = ended.Reference;
  stories_.pop_back();
}

// --- Headers and footers

bool TRtfReader::BeginHeaderFooter(TRtfWord word) {
  if (std::exchange(hasHeaderOfHost_, false) || state_.Deleted || !Top().InBody) return false;
  const THeaderSlot slot = word == rw_headerl                        ? hsEvenHeader
                           : word == rw_header || word == rw_headerr ? hsHeader
                           : word == rw_footerl                      ? hsEvenFooter
                           : word == rw_footer || word == rw_footerr ? hsFooter
                           : word == rw_headerf                      ? hsFirstHeader
                                                                     : hsFirstFooter;
  if (!builder_.BeginHeaderFooter(slot)) return false;
  BeginStory(rw_header);
  state_.Par = DefaultParFormat();
  state_.Par.Set(ppWidowControl, widowControl_);
  return true;
}

// --- Notes

bool TRtfReader::IsReferenceStyle(int style) const {
  const auto found = charStyles_.find(style);
  if (found == charStyles_.end()) return false;
  const std::u16string& name = found->second->StoredName;
  return IsNoteReferenceStyle(name, false) || IsNoteReferenceStyle(name, true);
}

int32_t TRtfReader::NameCharStyle(int style) const {
  const auto found = charStyles_.find(style);
  if (found == charStyles_.end()) return -1;
  const int link = found->second->FileNumber2;
  const auto whole = link > 0 ? styles_.find(link) : styles_.end();
  return GetCharStyleNumber((whole != styles_.end() ? doc_.Styles[whole->second] : found->second)->StoredName);
}

bool TRtfReader::BeginNote() {
  if (Top().Mode != tmBody || state_.Deleted || !builder_.AllowsNote()) return false;
  // What stands in front of the note is its reference: the automatic mark, or text in the style of references, or else
  // one character.
  bool automatic = false;
  if (filler_.IsEmpty()) AddSpecial(scNoteMark);
  TContent& content = filler_.Par().Content;
  int32_t start = content.UnitCount();
  while (start > 0) {
    const TContentItem item = content.ItemBefore(start);
    start = item.Unit;
    if (item.Length() == 0) continue;
    if (item.IsTag(tkChar) && item.Value == scNoteMark) automatic = true;
    if (!item.IsText() || !IsReferenceStyle(state_.CharStyle)) break;
    while (start > 0 && content.ItemBefore(start).IsText() && start > referenceFrom_) start--;
    break;
  }
  // A symbol is a field, and belongs to the reference whole.
  for (int32_t at = start; at > 0;) {
    const TContentItem item = content.ItemBefore(at);
    if (item.Length() > 0) break;
    at = item.Unit;
    const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    if (field && field->IsField(ftSymbol)) start = at;
  }
  const TField& reference = builder_.BeginNoteAt(start, automatic);
  BeginStory(rw_footnote);
  stories_.back().Reference = &reference;
  return true;
}

// A note may stand behind the first letter of its reference, and the others follow in the same style.
void TRtfReader::ExtendReference(std::u16string_view text) {
  const TField& reference = *std::exchange(openReference_, nullptr);
  TContent& content = filler_.Par().Content;
  const TContentItem last = content.IsEmpty() ? TContentItem() : content.ItemBefore(content.UnitCount());
  const bool goesOn = IsReferenceStyle(state_.CharStyle) && last.IsTag(tkFieldEnd) && last.Value == reference.Handle();
  if (goesOn) content.Delete(last.Unit, TContent::TagUnits);
  Fill().Text(text);
  if (!goesOn) return;
  filler_.End(reference);
  openReference_ = &reference;
}

// The number of a note stands in a field of its own: the automatic one, or the first text in the style of references.
// Words may have come in front of it.
void TRtfReader::MarkNote(bool isMark) {
  if (std::exchange(markFollows_, false)) {
    Build();
    const int32_t position = std::exchange(filler_.Format[cpVertPos], int32_t{vpSuperscript});
    builder_.AddNoteMark();
    filler_.Format[cpVertPos] = position;
  }
  if (isMark || IsReferenceStyle(state_.CharStyle))
    builder_.BeginNoteMark();
  else
    builder_.EndNoteMark();
}
