// What is dropped on a document goes in at its caret.
#pragma once

#include <span>

#include "ui/docwindow/DocFormHost.h"

// A drag of the clip library offers this format; what it means is that library's current clip.
UINT GetClipDragFormat();

TDropKind InspectDrop(DataObject& data);
void InsertDropped(TDoc& doc, DataObject& data, bool asLinks);
// Dropped or pasted ones: what they hold, or a hyperlink to each. One undo takes them all back.
void InsertFiles(TDoc& doc, std::span<const std::u16string> fileNames, bool asLinks);
