// The font of new documents is that of the default template. Settings that go to another machine carry it with them.
#pragma once

#include "foundation/managers/Formats.h"

TCharFormat ReadFontOfNewDocuments();  // with its size; empty when there is no template
void SaveFontOfNewDocuments(const TCharFormat& font);

void AddNewDocumentFontToSettings();
void TakeImportedFont();  // at start: from settings that came from elsewhere
