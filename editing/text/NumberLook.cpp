/*
 * Lets the number of a list item follow the text typed at its end. The constructor notes the
 * formats before the typing and TextIsTyped compares them with those after it, so the object must
 * exist before the text goes in.
 */
#include "editing/text/NumberLook.h"

TCharFormat UsualLook(TDocEditing& doc, int item) {
  const TPar& par = *doc.Pars[item];
  // The nearest item in front with the same list and level decides, by the format of its end mark.
  for (int before = item; before-- > 0;) {
    const TPar& other = *doc.Pars[before];
    if (other.GetList() == par.GetList() && other.Format[ppListLevel] == par.Format[ppListLevel])
      return doc.Pars[before]->GetPlainFormat(other.Length());
  }
  TCharFormat look = DefaultCharFormat();
  if (const TStyle* style = par.GetStyle()) style->ResolveFormat(&look, nullptr);
  return look;
}

TNumberLook::TNumberLook(TDocEditing& doc) : doc_(doc), par_(doc.Caret.Par) {
  TPar& par = *doc.Pars[par_];
  if (!par.GetList()) return;
  mark_ = par.GetPlainFormat(par.Length());
  // Only with the caret right behind the item's last character: in "abc", of length 4, at offset
  // 3.
  if (doc.Caret.Offset > 0 && doc.Caret.Offset == par.Length() - 1) before_ = par.GetPlainFormat(doc.Caret.Offset);
}

void TNumberLook::TextIsTyped(std::u16string_view text) {
  if (!mark_) return;
  TPar& par = *doc_.Pars[par_];
  const int32_t mark = par.Length() - 1;
  // The item was parted: its front half, still at par_, gets the old look of the mark back.
  if (text == u"\r") return doc_.FormatParText(par_, mark, mark + 1, *mark_);
  if (!before_ || doc_.Caret != TDocPos{par_, mark}) return;
  const TCharFormat typed = par.GetPlainFormat(mark);
  if (typed == *mark_) return;
  const TCharFormat usual = UsualLook(doc_, par_);
  TCharFormat request;
  for (int i = 0; i < CharPropCount; i++) {
    const TCharProp prop = TCharProp(i);
    // A bold mark behind bold text loses its bold when plain text is typed and the usual look is
    // plain too. If the usual look is bold, it stays.
    const bool leaves = (*before_)[prop] == (*mark_)[prop] && typed[prop] != (*mark_)[prop];
    if (leaves && typed[prop] == usual[prop]) request[prop] = typed[prop];
  }
  if (!request.IsClear()) doc_.FormatParText(par_, mark, mark + 1, request);
}
