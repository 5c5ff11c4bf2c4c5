// What is done with a file is done with what the user sees of it.
#pragma once

#include <string_view>

class TDoc;

// The open document of that file, when it has changes that the file hasn't; else null.
TDoc* FindChangedDocument(std::u16string_view fileName);
