#include "editing/text/NumberLook.h"

TNumberLook::TNumberLook(TDocEditing& doc) : doc_(doc), par_(doc.Caret.Par) {
  TPar& par = *doc.Pars[par_];
  if (!par.GetList()) return;
  mark_ = par.GetPlainFormat(par.Length());
  if (doc.Caret.Offset > 0 && doc.Caret.Offset == par.Length() - 1) before_ = par.GetPlainFormat(doc.Caret.Offset);
}

void TNumberLook::TextIsTyped(std::u16string_view text) {
  if (!mark_) return;
  TPar& par = *doc_.Pars[par_];
  const int32_t mark = par.Length() - 1;
  if (text == u"\r") return doc_.FormatParText(par_, mark, mark + 1, *mark_);
  if (!before_ || doc_.Caret != TDocPos{par_, mark}) return;
  const TCharFormat typed = par.GetPlainFormat(mark);
  TCharFormat styled = DefaultCharFormat(), request;
  if (const TStyle* style = par.GetStyle()) style->ResolveFormat(&styled, nullptr);
  for (const TCharProp prop : {cpBold, cpItalic, cpUnderline, cpColor}) {
    const bool leaves = (*before_)[prop] == (*mark_)[prop] && typed[prop] != (*mark_)[prop];
    if (leaves && typed[prop] == styled[prop]) request[prop] = typed[prop];
  }
  if (!request.IsClear()) doc_.FormatParText(par_, mark, mark + 1, request);
}
