/*
 * Replaces letters in place by what their keys give under the other layout, then marks the text
 * with that layout's language and switches to it.
 */
#include "proofing/LayoutConversion.h"

#include "document/model/Words.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/text/LetterCase.h"
#include "foundation/managers/KeyboardLayouts.h"
#include "platform/InputLanguage.h"

void ConvertKeyboardLayout(TDocEditing& doc, HKL from, HKL to) {
  const TCompoundFragment ranges =
      doc.HasSelection() ? doc.Selection : TCompoundFragment(MakeFragmentFromSpan(GetWordAt(doc, doc.Caret)));
  // Without a word at the caret, the layout in use stays too.
  if (ranges.IsCaretOnly()) return;
  const auto convert = [&](int, std::u16string& text, int32_t first, int32_t end) {
    for (auto c = text.begin() + first; c != text.begin() + end; ++c) {
      // Blanks and control characters stay, as does a character without a visible counterpart.
      const char16_t other = *c > u' ' ? GetLayoutManager().CharForLayout(*c, from, to) : *c;
      if (other > u' ') *c = other;
    }
  };
  doc.Do.Run(daChangeCase, [&] {
    ChangeLetters(doc, ranges, convert);
    // The low word of an HKL is its language.
    doc.FormatFont(ranges, {{cpLanguage, static_cast<int32_t>(to & 0xFFFF)}});
  });
  ActivateKeyboardLayout(to);
}
