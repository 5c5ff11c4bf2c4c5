// Where the dictionaries of the languages lie: in the user's folder "Orthographe", or where Debian's packages put them.
// Their names tell their languages, as in "fr_FR.dic", "hyph_fr.dic" and "th_fr_FR_v2.dat".
#pragma once

#include <cstdint>
#include <string>
#include <vector>

inline std::u16string LanguageFilesFolder = u"/usr/share/";  // the tests have one of their own

enum TLanguageData { ldSpelling, ldHyphenation, ldSynonyms };

// The file of the language's own country, else another one of the language; empty when there is none.
std::u16string FindLanguageFile(TLanguageData kind, int32_t language);
std::vector<int32_t> ListFileLanguages(TLanguageData kind);  // one for each different file; the user's own first
void ForgetLanguageFiles();                                  // the folders are read again when next needed

// Says what is missing, and which package brings it.
std::string DescribeMissingFile(TLanguageData kind, int32_t language);

// --- The user's own lists: UTF-8, a line an entry, in "Orthographe"

std::u16string GetWordListSuffix(int32_t language);  // " (fr)": what their names end with, before the extension
std::vector<std::u16string> ListEntries(std::u16string_view text);  // its lines, but for the empty ones
std::vector<std::u16string> LoadWordList(std::u16string_view path);
// False, after a message, when the file can't be written.
bool SaveWordList(std::u16string_view path, const std::vector<std::u16string>& lines);
