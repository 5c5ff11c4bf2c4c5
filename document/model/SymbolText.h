// Text in symbol fonts is pictures, whatever letters the document holds; and what it is for readers without such fonts.
#pragma once

#include "document/model/DocModel.h"

struct TRegFont;

bool IsSymbolFont(const TRegFont& font);
bool IsSymbolFormat(const TCharFormat& format);

// The letters of symbol fonts in a paragraph: where they stand, and the characters that they show; 0 for what is none.
std::vector<std::pair<int32_t, char32_t>> GetSigns(TPar& par);

// As TDocModel::GetText, with the signs that the letters of symbol fonts show.
std::u16string GetTextWithSigns(TDocModel& doc, const TFragment& fragment, TSpanTextFlags flags);
