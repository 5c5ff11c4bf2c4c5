/*
 * Links fields that belong together and turns the switches in a field's code into the text it
 * shows. Number and date results are formatted first and then pass through ApplyCaseSwitch. Relate
 * keeps the pointers between two fields mutual; SetNoteNumber and GetReferencedNote follow them
 * from one part of a note to the other.
 */
#include "document/model/Fields.h"

#include "document/model/DatePictures.h"
#include "document/model/DocModel.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

// Clears the pointers that the related field and the shape hold to this one, so neither outlives
// it. A shape already anchored by another field keeps that anchor.
TField::~TField() {
  Relate(nullptr);
  if (Shape && Shape->AnchorField == this) Shape->AnchorField = nullptr;
}

// Former partners on both sides are released first, so links stay one to one. With A-B and C-D
// linked, A.Relate(C) leaves B and D with null.
void TField::Relate(TField* other) {
  if (Related) Related->Related = nullptr;
  Related = other;
  if (other) {
    if (other->Related) other->Related->Related = nullptr;
    other->Related = this;
  }
}

std::string TField::GetTypeName() const {
  const std::string_view keyword = FieldKeyword(Type);
  if (keyword != "?") return std::string(keyword);
  return WideToUtf8(std::u16string_view(Code).substr(0, Code.find(u' ')));
}

bool TField::HasHyperlinkSwitch() const {
  return (IsField(ftPageRef) || IsField(ftNoteRef)) && ParseBookmarkRefField(Code).Hyperlink;
}

std::u16string TField::ApplyCaseSwitch(std::u16string_view text) const {
  return ApplyFieldCase(text, GetFieldCase(Code));
}

std::u16string TField::NumberResult(int number, int defaultFormat) const {
  return ApplyCaseSwitch(NumberToText(number, GetFieldNumberFormat(Code, defaultFormat)));
}

std::u16string TField::DateResult(int language, TDateTime date) const {
  if (date == 0) return {};
  if (const std::u16string picture = GetFieldDatePicture(Code); !picture.empty())
    return ApplyCaseSwitch(FormatByPicture(picture, language, date));
  const TLangDateTimeFormatInfo formats(language);
  const std::u16string format = formats.GetFormat(IsField(ftTime) ? formats.DefTimeFmt : 0);
  return ApplyCaseSwitch(FormatDateTimeW(format, static_cast<LCID>(language), date));
}

bool TField::SetNoteNumber(const TSection& section, int number) {
  Counter = number;
  // A reference without a related body is numbered as a footnote.
  const bool endnote = Related && Related->Endnote;
  const TNoteOptions& options = endnote ? section.EndnoteOptions : section.FootnoteOptions;
  const std::u16string mark = NumberToTextByStyle(number, options.NumberStyle);
  if (mark == MarkText) return false;
  MarkText = mark;
  return true;
}

TField* TField::GetReferencedNote(TDocModel& doc) const {
  const TField* bookmark = doc.FindBookmark(ParseBookmarkRefField(Code).Bookmark);
  if (!bookmark) return nullptr;
  const TFragment range = doc.GetFieldRange(*bookmark);
  if (TField* note = doc.FindMarkOfKind(range.Start, fkNoteRef)) return note;
  if (const TField* body = doc.FindMarkOfKind(range.Start, fkNote)) return body->Related;
  // The bookmark may begin before the reference, so the character before its end is tried last; at
  // offset 0 there is none in that paragraph.
  if (IsFragmentEmpty(range) || range.End.Offset == 0) return nullptr;
  return doc.FindMarkOfKind({range.End.Par, range.End.Offset - 1}, fkNoteRef);
}
