// The entries of the lists of languages.
#include "foundation/managers/Formats.h"
#include "foundation/managers/Languages.h"
#include "platform/Look.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/ItemControl.h"

void DrawLanguageItem(TItemControl& list, int index, const RECT& rect) {
  TCanvas& canvas = list.Canvas;
  // The column for the glyph is reserved in each entry, so the names line up whether or not a
  // language has a dictionary.
  const RECT mark{rect.left + LookPixels(3), rect.top, rect.left + LookPixels(3 + 16), rect.bottom};
  canvas.FillRect(rect);
  canvas.TextOutW(mark.right + LookPixels(4), canvas.TextTopInRect(rect), list.Items.GetW(index));
  if (GetSpellcheckManager().HasChecker(static_cast<int32_t>(list.Items.GetObject(index))))
    DrawGlyph(canvas, mark, glSpelling);
  // Used as a number: 1 if the list begins with that entry, otherwise 0.
  const int first = list.Items.GetObject(0) == Unset;  // which stands for any language
  // Finds the last recent language. With three in the history this is index 2, or index 3 when the
  // extra entry shifts the list by one.
  if (index + 1 - first == std::ssize(GetLangManager().History)) {
    canvas.FillRectWithColor(Look().Border, {rect.left, rect.bottom - Look().Line, rect.right, rect.bottom});
  }
}

void FillLanguageBox(TComboBox& box, int32_t chosen) {
  box.SetStyle(csOwnerDrawFixed);
  box.OnDrawItem = [](TItemControl* list, int index, RECT rect, UINT state) {
    if (state & ODS_COMBOBOXEDIT) InflateRect(&rect, 0, Look().Line);  // the closed box clips the dividing line away
    DrawLanguageItem(*list, index, rect);
  };
  GetLangManager().FillLanguageList(box.Items, false, chosen);
  // Looks the language up by the entry's object, so the box must have been filled before.
  box.SelectObject(chosen);
}
