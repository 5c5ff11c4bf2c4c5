// The text of a document for readers who don't have its symbol fonts.
#pragma once

#include "document/model/DocModel.h"

// As TDocModel::GetText, with the signs that the letters of symbol fonts show.
std::u16string GetTextWithSigns(TDocModel& doc, const TFragment& fragment, TSpanTextFlags flags);
