#include "editing/text/InsertCharacter.h"

#include "document/model/FieldCodes.h"
#include "editing/DocEditing.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"

void InsertCharacter(TDocEditing& doc, char32_t code, std::u16string_view fontName) {
  const TRegFont* face = fontName.empty() ? nullptr : FontManager->GetRegFont(fontName);
  if (face && face->Symbol && code > 0xF000 && code < 0xF100) code -= 0xF000;
  std::u16string text;
  AppendUtf16(text, code);
  doc.UpdateInsertFormat(doc.GetSelStartPos());
  const int32_t textFont = doc.InsertFormat[cpFont];
  doc.Do.Run(daInsertCharacter, [&] {
    const TFlagScope inserting(doc, {sfInsertingCharacter, sfNoOvertype});
    doc.TypeText(text);
    const TDocPos end = doc.Caret;
    if (!face || end.Offset < static_cast<int32_t>(text.size())) return;
    const TFragment range = MakeParFragment(end.Par, end.Offset - static_cast<int32_t>(text.size()), end.Offset);
    doc.FormatFont(range, {{cpFont, face->Handle()}});
    // Other programs find the character of a symbol font by its field.
    if (face->Symbol) {
      doc.InsertFieldMarks(*doc.NewField(fkField, ftSymbol, BuildSymbolField(static_cast<int>(code), face->Name)),
                           range);
    }
    doc.GetPostActions().Caret = doc.Caret = end;
    doc.GetPostActions().Selection.Reset();
  });
  if (face && !face->Symbol) {
    doc.InsertFormat[cpFont] = doc.CaretCharFormat[cpFont] = textFont;
    doc.StateFlags.set(sfKeepInsertFormat);
  }
}
