// Documents as e-books: EPUB 2, and through another program MOBI. The settings are among the user's options.
#pragma once

#include <array>
#include <string>
#include <string_view>

class TDocFiles;

// Empty where nothing is said.
struct TSaveDocAsEbook_Options {
  std::u16string Title, Author, Subject, Description, Publisher, Identifier, Coverage, Rights, Price, Date;
};

enum TEbookFonts : uint8_t { efUnspecified, efSpecified, efEmbedded };  // LoadSaveOptions.EbookFntSave
inline constexpr const char* EbookMarginUnits[] = {"%", "in", "cm", "em", "pt", "px"};

// Changes nothing in the document. A file that was there stays as it is when this raises an exception.
void ExportEbook(TDocFiles& doc, const std::u16string& fileName, const TSaveDocAsEbook_Options& options);

// --- Metadata.cpp
// What the user said at the document's last export, and for all else what its properties say now. key: the name of its
// file.
TSaveDocAsEbook_Options ProposeEbookOptions(TDocFiles& doc, const std::u16string& key, std::u16string_view bookFile);
void RememberEbookOptions(TDocFiles& doc, const std::u16string& key, std::u16string_view bookFile,
                          const TSaveDocAsEbook_Options& options);
bool IsEbookDate(std::u16string_view text);               // "2005", "2005-05", "2005-05-31"
std::u16string AuthorFileAs(std::u16string_view author);  // "La Fontaine, Jean de"

// --- Mobi.cpp
// Starts a converter, which writes the MOBI file beside the book. Where there is none, the user is told how to get one.
void ConvertEpubToMobi(const std::u16string& fileName);
