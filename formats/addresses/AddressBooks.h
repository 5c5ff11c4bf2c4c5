// Address books: text files in the user's folder "Carnets d'adresses", with an empty line between two addresses. They
// can be filled from the CSV files of other programs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

using TAddresses = std::vector<std::u16string>;  // each of lines with CR LF between them, none of them empty

std::vector<std::u16string> ListAddressBooks();  // their files, sorted by name
std::u16string AddressBookFile(std::u16string_view name);
std::u16string AddressBookName(std::u16string_view file);

// These raise an exception when the file can't be read or written.
TAddresses LoadAddressBook(std::u16string_view file);
void SaveAddressBook(std::u16string_view file, const TAddresses& addresses);

std::vector<std::u16string> SplitLines(std::u16string_view text);
std::u16string CleanAddress(std::u16string_view text);      // without empty lines, and blanks at the ends of the others
std::u16string JoinAddresses(const TAddresses& addresses);  // as in a book; the last one ends its line too

// --- CSV

using TCsvRecord = std::vector<std::u16string>;
// Commas, semicolons or tabs between the fields, whichever the first record has most of.
std::vector<TCsvRecord> ParseCsv(std::string_view bytes);

// In the pattern "<Ville>" stands for the field of the column of that name.
std::u16string FillAddressPattern(std::u16string_view pattern, const TCsvRecord& names, const TCsvRecord& record);
