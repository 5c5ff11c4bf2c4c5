// Tables of contents and indexes that no longer say what the text does.
#pragma once

#include <vector>

class TDocEditing;
class TField;

std::vector<TField*> FindStaleTables(TDocEditing& doc);

// All of them, and then all fields: one step to undo. The caret stays with its text.
void UpdateTablesAndFields(TDocEditing& doc);

// Runs before a document is printed or exported where nobody can be asked, unless the user has switched updates at
// printing off.
void UpdateAllForPrinting(TDocEditing& doc);
