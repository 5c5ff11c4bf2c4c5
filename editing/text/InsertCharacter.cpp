/*
 * Types a character through TypeText and only then lays the named font on it. InsertCharacter
 * collects the places and runs TypeCharacter on each inside one action. The format for further
 * typing is read before the font is applied, so it is still that of the text.
 */
#include "editing/text/InsertCharacter.h"

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/Refusals.h"
#include "editing/text/CaretScope.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/MultipleTyping.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"

namespace {

// there: what stands at the place. The answer is the format of what will be typed behind.
TCharFormat TypeCharacter(TDocEditing& doc, char32_t code, const TRegFont* face, const TCharFormat& there) {
  std::u16string text;
  AppendUtf16(text, code);
  doc.TypeText(text);
  doc.Selection.Reset();
  const TDocPos end = doc.Caret;
  const TCharFormat next = GetTypedFormat(doc);
  // Also leaves where the caret's paragraph has too few units in front of it to hold the text: the
  // range would begin below zero.
  if (!face || end.Offset < std::ssize(text)) return next;
  // Counted in UTF-16 units: U+1F600 takes two, so with the caret at 5 the range is 3 to 5.
  const TFragment range = MakeParFragment(end.Par, end.Offset - static_cast<int32_t>(text.size()), end.Offset);
  TCharFormat own{{cpFont, face->Handle()}};
  if (face->Symbol && there[cpFont] == own[cpFont]) own[cpSize] = there[cpSize];  // a ticked box for an empty one
  doc.FormatFont(range, own);
  // Other programs find the character of a symbol font by its field.
  if (face->Symbol) {
    TField* symbol = doc.NewField(fkField, ftSymbol, BuildSymbolField(static_cast<int>(code), face->Name));
    doc.InsertFieldMarks(*symbol, range, TDocEditing::LastMark, TDocEditing::FirstMark);
  }
  LeaveCaretAt(doc, end);
  return next;
}

}  // namespace

void InsertCharacter(TDocEditing& doc, char32_t code, std::u16string_view fontName) {
  if (SelectionHasNoteEndMark(doc)) {
    Host().ShowMessageBox(NoteEndSelected, bkInformation, bbOk);
    return;
  }
  const TRegFont* face = fontName.empty() ? nullptr : FontManager->GetRegFont(fontName);
  // 0xF0FC becomes 0xFC, for the text as well as the field; 0xF000 itself stays.
  if (face && face->Symbol && code > 0xF000 && code < 0xF100) code -= 0xF000;
  // Read before typing replaces the selection: TypeCharacter needs the old font and size.
  const TCharFormat there = doc.GetCaretCharFormat();
  TCharFormat next;
  const std::vector<TFragment> places = CollectTypingPlaces(doc);
  doc.Do.Run(daInsertCharacter, [&] {
    if (places.size() < 2) {
      next = TypeCharacter(doc, code, face, there);
      return;
    }
    EditPlaces(doc, ukInsertCharacter, places, [&](size_t, const TFragment& place) {
      // TypeText works on caret and selection, so each place becomes these first; an empty one is
      // a caret alone.
      doc.Caret = place.Start;
      doc.Selection = IsFragmentEmpty(place) ? TCompoundFragment() : TCompoundFragment(place);
      next = TypeCharacter(doc, code, face, there);
    });
  });
  if (face && !face->Symbol && !doc.HasSelection()) ChooseNextFormat(doc, next);
}
