// What stands between the user's wish to save and the writing: the file's name and format, and the questions about all
// that could be lost.
#pragma once

#include "commands/CommandHost.h"

// Saves under the document's own name, or one that the user gives. False when he gave up.
bool SaveDocument(TDoc& doc, TSaveKind kind);
bool IsChangedByOther(const TDoc& doc);  // whether another program has written its file meanwhile
// The folder that a file's disk was mounted on may stay without it, or show another one.
bool IsDiskGone(std::u16string_view fileName, uint64_t device);
inline constexpr const char* DiskGoneText = "\r\rSon disque n'est pas là : remettez-le en place avant de réessayer.";
bool SaveSelection(TDoc& doc);  // as a new document
bool SaveAsInsert(TDoc& doc);   // the selection, or the selected picture, into the clip library
