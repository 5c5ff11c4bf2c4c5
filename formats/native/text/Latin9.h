// ISO-8859-15 is ISO-8859-1 with eight signs replaced: by the euro sign and by letters of French and its neighbours.
// Texts in it are read as Windows-1252, which has the old signs there.
#pragma once

#include <string>

// Puts those letters where no sign can be meant: "c½ur" and "12 ¤" were "cœur" and "12 €", but "2½ tasses" stays.
void RestoreLatin9Letters(std::u16string& text);
