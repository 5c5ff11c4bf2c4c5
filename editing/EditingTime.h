// How long the user has worked on a document: its EditingTime and TypedChars.
#pragma once

#include <cstdint>

class TDocEditing;

void TickEditingTime(TDocEditing& doc);  // at each key and command
void TickEditingTime(TDocEditing& doc, int64_t now);
void StoreEditingTime(const TDocEditing& doc);  // under the name of its file
void RecallEditingTime(TDocEditing& doc);
