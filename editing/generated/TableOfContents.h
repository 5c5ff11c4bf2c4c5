// A table of contents: a paragraph for each heading, which shows its page and is a link to a bookmark on it. Each
// function that changes the document is one step to undo.
#pragma once

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"

class TDocEditing;
class TField;

// The table comes in the place of the old one, or without one in front of the caret's paragraph. The styles of a
// template, when one is given, replace the document's own.
void InsertTableOfContents(TDocEditing& doc, const TTOC_Options& options, TField* old = nullptr,
                           const TStyleList* templateStyles = nullptr);

// Anew from the headings. It keeps its code, and the look that the user gave its paragraphs.
void RebuildTableOfContents(TDocEditing& doc, TField& table);

// Whether headings have come, gone or changed since it was written, or another program typed pages that are wrong now.
// Once all headings are gone, only the user's request takes the entries away too.
bool IsTableOfContentsStale(TDocEditing& doc, const TField& table, TFieldUpdate update);

// What its code says; of the page numbers, what its text shows.
TTOC_Options AnalyseTableOfContents(TDocEditing& doc, const TField& table);

// Deletes a table with its links and page references; its text may stay. Offers to delete the bookmarks that it used.
void DeleteTableOfContents(TDocEditing& doc, TField& table, bool withText);
