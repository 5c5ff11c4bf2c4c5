/*
 * Keeps the character format chosen for what is typed next, and brings the format at the caret up
 * to date. There is one such choice for all documents, and it holds only while its document has no
 * selection and the caret stands where it was made. UpdateCaretCharFormat applies it or, once it
 * no longer holds, drops it.
 */
#include "document/model/CaretFormat.h"

namespace {

struct TNextFormat {
  int32_t Doc;  // its serial number
  TDocPos Place;
  TCharFormat Format;
};
std::optional<TNextFormat> nextFormat;

}  // namespace

void ChooseNextFormat(TDocModel& doc, const TCharFormat& format) {
  nextFormat = {doc.Serial, doc.Caret, format};
  doc.CaretCharFormat = format;
}

bool HasNextFormat(const TDocModel& doc) {
  return nextFormat && nextFormat->Doc == doc.Serial && !doc.HasSelection() && nextFormat->Place == doc.Caret;
}

void DropNextFormat() { nextFormat.reset(); }

void UpdateCaretCharFormat(TDocModel& doc) {
  if (HasNextFormat(doc)) {
    doc.CaretCharFormat = nextFormat->Format;
    return;
  }
  // A choice made in another document stays, as only its own document can tell whether it still
  // holds.
  if (nextFormat && nextFormat->Doc == doc.Serial) DropNextFormat();
  doc.CaretCharFormat =
      doc.HasSelection() ? doc.GetCommonCharFormat(GetSelectionToFormat(doc)) : doc.GetCharFormatAt(doc.Caret);
}

void SelectListNumbers(TDocModel& doc) {
  doc.StateFlags.set(sfListNumberSelection);
  UpdateCaretCharFormat(doc);
}

TCompoundFragment GetSelectionToFormat(TDocModel& doc) {
  if (!doc.StateFlags[sfListNumberSelection]) return doc.Selection;
  TCompoundFragment marks;
  for (const TFragment& range : doc.Selection) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      // A list number takes what its level leaves unset from the paragraph mark, so the last
      // character stands for it. Paragraphs without a list add nothing, and the result may be
      // empty.
      if (doc.Pars[par]->GetList()) marks.Gather(MakeCharFragment(par, doc.GetParLength(par) - 1));
    }
  }
  return marks;
}
