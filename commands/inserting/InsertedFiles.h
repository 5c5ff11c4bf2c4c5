// A file comes into the text at the caret, however it was named: by a dialog, a drop or the clipboard. It joins the
// recent ones; what can't be read is told by its name.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "formats/Document.h"

bool InsertPictureFile(TDoc& doc, const std::u16string& fileName);
void InsertPictureFiles(TDoc& doc, const std::vector<std::u16string>& fileNames);  // in one step
// Of several files each selected cell gets one; those that are left follow in the last cell. False: no cells are
// selected, or it is one file.
bool InsertIntoCells(TDoc& doc, size_t files, const std::function<void(size_t file)>& insert);
// Of several files that are inserted at once each begins a paragraph. Those that make up a new document keep their
// pages.
enum TFilePlace : uint8_t { fpAtCaret, fpBehindOther, fpInNewDocument };
std::vector<TFilePlace> PlacesOfFiles(TDoc& doc, size_t count);
// Answers whether it came in without its headers and footers, since the document has others.
bool InsertDocumentFile(TDoc& doc, const std::u16string& fileName, TFilePlace place = fpAtCaret);
// Behind the last file of a command: those that came in so, if any.
void TellLostHeaders(const std::vector<std::u16string>& files, size_t inserted);
