// New results for the fields of a text, and the occasions on which they come. An update that changes nothing leaves no
// step to undo.
#pragma once

#include <functional>
#include <vector>

#include "document/layout/FieldResults.h"

class TCompoundFragment;
class TDocEditing;

// To be called within an action that runs.
void UpdateResults(TDocEditing& doc, const std::vector<TField*>& fields, TFieldUpdate update);

bool DependsOnPages(const TField* field);

// When the user asks for it; type: of one type only, also those that kept their results.
void UpdateFieldsOnRequest(TDocEditing& doc, const TCompoundFragment& ranges, int type = -1);

// Runs before a document is printed or shown as it will be, unless the user has switched that off.
void UpdateFieldsForPrinting(TDocEditing& doc);

// The document says when it was printed, also in its fields. What never came to paper leaves the date before: `print`
// answers false then, as this does, or raises an exception.
bool PrintWithDate(TDocEditing& doc, const std::function<bool()>& print);

// For a document that was loaded to be looked at, as a template is: its author is the user.
void UpdatePreviewFields(TDocEditing& doc);
