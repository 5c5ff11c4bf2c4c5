// Text of a form that only holds the place of an answer, as "Choisir une date." does.
#pragma once

#include "document/model/Par.h"

// The character style of placeholders, the only one that texts keep.
constexpr int32_t PlaceholderStyle = 1;
inline constexpr std::u16string_view PlaceholderStyleName = u"placeholder text";  // in files, in lower case

// What is typed there looks like its paragraph: grey is the placeholder alone.
inline void LeavePlaceholder(TCharFormat& format, TPar& par) {
  if (format[cpCharStyle] != PlaceholderStyle) return;
  format[cpCharStyle] = -1;
  format[cpColor] = par.GetPlainFormat(par.Length())[cpColor];
}
