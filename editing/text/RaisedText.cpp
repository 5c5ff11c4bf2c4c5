#include "editing/text/RaisedText.h"

#include "document/view/CaretFormat.h"
#include "foundation/text/Tables.h"

namespace {

bool IsFigure(char16_t c) { return (c >= u'0' && c <= u'9') || c == u'+' || c == u'-' || c == u'\u2212'; }

// "10²" with another digit, "2e" with an "r".
bool GoesOn(char16_t before, char16_t next) {
  if (IsFigure(before) || IsFigure(next)) return IsFigure(before) && IsFigure(next);
  return !IsWordSeparator(before) && !IsWordSeparator(next);
}

}  // namespace

void LeaveRaisedWord(TDocEditing& doc, std::u16string_view text) {
  if (text.empty() || HasNextFormat(doc) || TypingTool.Kind != ttNone) return;
  TPar& par = *doc.Pars[doc.Caret.Par];
  const int32_t offset = doc.Caret.Offset, mark = par.Length() - 1;
  const auto formatOf = [&](int32_t at) { return par.GetPlainFormat(at + 1); };
  const int32_t level = formatOf(std::max(0, offset - 1))[cpVertPos];
  if (level == vpBaseline) {
    // Of a fraction that lost its lower figure, only the slash is slanted.
    if (offset > 1 && par.GetChar(offset - 1) == u'/' && formatOf(offset - 2)[cpVertPos] == vpSuperscript)
      doc.InsertFormat[cpItalic] = formatOf(offset - 2)[cpItalic];
    return;
  }
  if (doc.GetCommonCharFormat(MakeParFragment(doc.Caret.Par, 0, mark))[cpVertPos] != Unset) return;  // all is raised
  if (offset > 0) {
    const bool inside = offset < mark && formatOf(offset)[cpVertPos] == level;
    if (inside || GoesOn(par.GetChar(offset - 1), text[0])) return;
    int32_t blank = offset - 1;
    while (blank >= 0 && !BlankOrTabChars.Contains(par.GetChar(blank))) blank--;
    if (blank >= 0 && formatOf(blank)[cpVertPos] == level) return;  // several words are raised
  }
  doc.InsertFormat[cpVertPos] = vpBaseline;
}
