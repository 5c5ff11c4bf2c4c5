// The names of documents. Many have dots and no ending: "Lettre à M. Dupré", "PV 12.4.95". Only what the files of a
// format end in counts as one.
#pragma once

#include <string>
#include <string_view>

std::u16string DocumentEnding(std::u16string_view path);  // ".rtf"; empty when it has none
std::u16string WithoutDocumentEnding(std::u16string_view path);
std::u16string ChangeDocumentEnding(std::u16string_view path, std::u16string_view ending);
