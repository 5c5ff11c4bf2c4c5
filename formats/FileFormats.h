// What recognises, reads and writes each format of a file: one row a format, in FileFormats.cpp.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class TDocFiles;
enum TDocFormat : uint8_t;
struct TDocSavingOptions;
struct TLoadContext;

using TReader = bool (*)(TLoadContext&);                                // false when nothing could be made of the file
using TWriter = std::string (*)(TDocFiles&, const TDocSavingOptions&);  // changes nothing in the document

bool HasFormat(std::string_view bytes, int format);  // TDocFormat; plain text is anything
int DetectFormat(std::string_view bytes);

// Null where there is none.
TReader ReaderOf(int format);
TWriter WriterOf(int format);

// False for a loaded file whose name promises a document, and which was taken for a text because it is damaged. True
// for plain texts called ".doc", as they often were; but not for the markup of another program.
bool IsReadable(const TDocFiles& doc, std::u16string_view fileName);

// The format for reading a copy of the document, or of a part of it, from RTF: one of an encrypted document keeps its
// pictures in memory, too.
int FormatOfCopy(const TDocFiles& doc);

inline bool IsSavableFormat(TDocFormat format) { return WriterOf(format) != nullptr; }
std::span<const TDocFormat> SavableFormats();  // in the order of the dialogs
