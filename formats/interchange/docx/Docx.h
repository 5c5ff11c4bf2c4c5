// DOCX: Office Open XML word-processing packages (ECMA-376). Reader.h and Writer.h say how they are read and written;
// Vocabulary.h holds the words that both use.
#pragma once

#include "formats/FileFormats.h"

namespace docx {

bool Recognises(std::string_view bytes);
bool Read(TLoadContext& context);
std::string Write(TDocFiles& doc, const TDocSavingOptions& options);

}  // namespace docx
