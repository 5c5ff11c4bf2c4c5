// The last five places where the user worked, in all documents.
#pragma once

#include "document/model/Positions.h"

class TDocEditing;

void RecordEditPlace(TDocEditing& doc, const TDocPos& pos);
void ForgetEditPlaces(const TDocEditing& doc, const TDocPos& pos);
void ForgetAllEditPlaces(const TDocEditing& doc);
void MoveEditPlaces(const TDocEditing& doc, const TFragment& deleted, const TDocPos& insertedEnd);  // with their text
void GoToRecentPlace(TDocEditing& doc);  // the next one behind the caret, or in the next document; then from the first
