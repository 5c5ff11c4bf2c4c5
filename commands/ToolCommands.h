// For commands that select: the tool in hand is used on what they selected.
#pragma once

class TDoc;

void ApplyToolToSelection(TDoc& doc);
