// The text of a document for readers who don't have its symbol fonts.
#pragma once

#include "document/model/DocModel.h"

// The letters of symbol fonts in a paragraph: where they stand, and the characters that they show; 0 for what is none.
std::vector<std::pair<int32_t, char32_t>> GetSigns(TPar& par);

// As TDocModel::GetText, with the signs that the letters of symbol fonts show.
std::u16string GetTextWithSigns(TDocModel& doc, const TFragment& fragment, TSpanTextFlags flags);
