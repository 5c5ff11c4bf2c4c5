// Word binary files (.doc). Those of Word 6 and 95 are read, those of Word 97 to 2003 read and written.
//
// Such a file is a compound file. Its main stream holds the text of all stories, one behind the other, and pages that
// say which property lists (Sprms.h) apply to which stretch of it; a second stream holds the tables that the text
// refers to, a third one the pictures. Structures.h has what reading and writing share, WordFile.h opens a file, and
// Reader.cpp and Writer.cpp are where the two directions begin.
#pragma once

#include <string>
#include <string_view>

#include "formats/LoadContext.h"

namespace worddoc {

bool Recognises(std::string_view bytes);
bool Read(TLoadContext& context);
std::string Write(TDocFiles& doc, const TDocSavingOptions& options);

}  // namespace worddoc
