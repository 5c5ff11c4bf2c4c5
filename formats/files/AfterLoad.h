// What every document goes through when it has been read, whatever its format: names become valid and unique, styles
// keep only what they set themselves, old numbering becomes lists, tables are whole. What readers may leave undone, and
// what not:
//
// - a border of a row or cell with style 0 was not given: the cell takes the row's, the row has none;
// - a table may lack the end of its last row;
// - TStyle::BasedOn and ppStyle are indices; styles hold all that they amount to, unless StylesHoldOwnSettings;
// - fields round the marks of notes must be there: fkNoteRef and fkNote, related, and fkNoteMark (but for DOC);
// - lists made of old numbered paragraphs, one each: those marked OldNumbering, and all when ListsRead is not set.
#pragma once

#include <map>

#include "formats/LoadContext.h"

void PartEndlessPars(TLoadContext& context);  // before the stories are taken over
void BringInOrder(TLoadContext& context);

// One pass each.
void ReadPictureBullets(TDocFiles& doc);
void ReadOwnBookmarks(TLoadContext& context);
// Also apart from those of the document into which a copy comes (see CopiedBookmarks.h).
void FixBookmarkNames(TDocFiles& doc, TDocModel* target = nullptr, const std::vector<int32_t>& copied = {});
void NormalizeLoadedStyles(TLoadContext& context);
void JoinListInstances(TLoadContext& context);  // ListsAfterLoad.cpp
void MergeOldStyleLists(TLoadContext& context);
void NumberHeadingStyles(TDocFiles& doc);        // whose headings all are
void LoadLinkedPictures(TLoadContext& context);  // those that the text only names (LinkedPictures.cpp)
void FixNoteMarks(TLoadContext& context);    // how references look, by CharStyles; fkNoteMark in the notes that lack it
void FixNoteReferences(TDocFiles& doc);      // LibreOffice names the number of a note like any text
void KeepVariables(TLoadContext& context);   // in the fields that show them
void FixContinuousSections(TDocFiles& doc);  // those that begin a page anyway, or need another paper
void GiveIndexesTheirBreaks(TDocFiles& doc);  // those of their own columns, which files have outside
void GiveTablesTheirTitles(TDocFiles& doc);   // those of contents, likewise
void FixLoadedShapes(TDocFiles& doc);
void FixLoadedTables(TDocFiles& doc);
void CountNumberFields(TLoadContext& context);  // NumberFields.cpp

// What a pattern of dots or lines looks like from afar: `share` hundredths of a percent are drawn, in black unless it
// says a colour. The background alone when there is no pattern.
TDocColor MixShading(TDocColor pattern, TDocColor background, int32_t share);

// For readers whose styles can say "the opposite of my base" of a property that is on or off. Also makes their names
// unique, and cuts their circles.
constexpr int32_t InvertedChar = 129, InvertedPar = 127;
void ResolveStyleToggles(TStyleList& styles);

// The bytes of the pictures that can be had, by the names given. The user is asked first, once for all.
std::map<std::u16string, std::string> FetchLinkedPictures(const TLoadContext& context,
                                                          const std::vector<std::u16string>& targets);

void RemoveMarks(TDocFiles& doc, const std::vector<TField*>& fields);  // the fields go, their text stays
