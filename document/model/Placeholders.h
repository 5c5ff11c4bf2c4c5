// Text of a form that only holds the place of an answer, as "Choisir une date." does.
#pragma once

#include "document/model/Par.h"
#include "foundation/managers/CharStyles.h"

inline const int32_t PlaceholderStyle = GetCharStyleNumber(u"placeholder text");

// What is typed there looks like its paragraph: grey is the placeholder alone.
inline void LeavePlaceholder(TCharFormat& format, TPar& par) {
  if (format[cpCharStyle] != PlaceholderStyle) return;
  format[cpCharStyle] = -1;
  format[cpColor] = par.GetPlainFormat(par.Length())[cpColor];
}
