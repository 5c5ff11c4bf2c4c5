// What the writers of all formats need of a document. Nothing here changes it.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "formats/DocFiles.h"

// Text, an object or a mark of a field, with its format.
struct TFormatRun {
  TContentItem Item;
  TCharFormat Format;
};
// The runs of the positions from..to; they are good until the paragraph changes. withValues: also what fields store for
// others without showing it (SET, ASK), as text inside of them. The mark of a list item is neither raised nor lowered:
// other programs would do the same with the number.
std::vector<TFormatRun> SplitIntoRuns(const TPar& par, int32_t from, int32_t to, bool withValues = false);

// Some programs lose a column or page break that begins a paragraph when a field is next to it: here an optional hyphen
// comes between them, which shows nothing. TLoadBuilder drops it.
void PartBreakFromField(std::vector<TFormatRun>& runs);
void PartPageBreaks(std::vector<TFormatRun>& runs);  // likewise: LibreOffice takes two in a row for one

// The code of a field as files have it: a heading is called by its level, as its name is another one in each language,
// and a button has the text that the user sees, for others show the one in the code.
std::u16string GetWrittenCode(TDocFiles& doc, const TField& field);

// Others leave the result alone. A number or reference that was corrected by hand needs no lock when they would come to
// the same: the next time that something changes, they go on counting.
bool IsLockedForOthers(TDocFiles& doc, const TField& field);

// The name of the character style of references to notes. LibreOffice gives the numbers in the notes the look of the
// usual one, whatever they say: where they are not raised, it is the other name that LibreOffice knows.
std::u16string_view NoteReferenceStyleName(TDocFiles& doc, bool endnotes);

// The document's variables that fields show, by their names.
std::map<std::u16string, std::u16string> GetShownVariables(TDocFiles& doc);

// An index in columns of its own holds the continuous breaks round them. Some programs then lose the page and the
// columns of the text before it: it is written between its breaks, and gets them back when it has been loaded
// (AfterLoad.h). begin: what one paragraph of a text leaves to the next.
void PutIndexBetweenBreaks(TDocModel& doc, std::vector<TFormatRun>& runs, std::optional<TFormatRun>& begin);

// Other programs take away the title of a table of contents when they make its entries anew. So the field begins behind
// it in a file, in the same manner as such an index.
void PutTableBehindTitle(TPar& par, std::vector<TFormatRun>& runs, std::optional<TFormatRun>& begin);

// Some programs fail on an index of one type that asks for headings, or for entries that run on. For such a field: the
// code without these; else nothing.
std::u16string IndexCodeForOthers(const TField& field);

// The lists of the styles and of these paragraphs, in the order of their first use.
std::vector<const TAutoList*> UsedLists(const TDocFiles& doc, int firstPar = 0, int lastPar = INT_MAX);

// The format of a paragraph. What a vertical merge hides is in no list: other programs would count it.
TParFormat GetWrittenParFormat(TDocFiles& doc, int par);
// In a cell only where the whole row does, as in our layout: a mere heading would take its row to the next page in
// other programs.
bool KeepsWithNext(TDocFiles& doc, int par);
// LibreOffice numbers the lines of headers and notes, too, unless they say otherwise.
TParFormat GetParFormatForOthers(TDocFiles& doc, int par);

// Other programs end a list's number at a tab stop, not at the indent: this adds one there.
TParFormat WithListTab(TParFormat format);

// Whole cells of one row with others between them: written, they are one row.
bool ShareRow(TDocFiles& doc, const TFragment& before, const TFragment& behind);

// Whether the file that is being written remembers these.
bool KeepsCaret(const TDocFiles& doc, const TDocSavingOptions& options);
bool KeepsWritingTarget(const TDocFiles& doc, const TDocSavingOptions& options);

// For writers of whole documents only: the ranges or shapes that the options name, as a document of their own.
std::unique_ptr<TDocFiles> ExtractPart(TDocFiles& doc, TDocSavingOptions options);

// Replaces the file in one stroke. After a failure the user may try again; EAbort when he gives up.
void SaveExportedFile(std::u16string_view fileName, std::string_view bytes);

// The headers and footers that a file must give a section, as their texts follow each other: its own, and what it would
// wrongly inherit from an annex otherwise. Null is an empty one. alone: what it inherits isn't in the file.
std::vector<std::pair<THeaderSlot, const TField*>> HeadersToWrite(TDocFiles& doc, const TSection& section,
                                                                  bool alone = false);

// How files say that the section behind this one begins: on a new page where it wants another one than the text before
// it, but for columns in front of it, which only a continuous break keeps equally high.
TBreakKind BreakKindToWrite(TDocFiles& doc, const TSection& ended);
// Text that goes on on the pages of another section names their paper: for its own it would begin a new one.
TPageSetup PageSetupToWrite(TDocFiles& doc, const TSection& section);

// The paragraphs of a note, a header or a footer, with the mark of the last one.
TFragment NoteBodyRange(TDocFiles& doc, const TField& note);

// One of the sixteen colours that other programs know as highlights; all others they take as shading.
bool IsStandardHighlight(TDocColor color);

// Rows as they are on a page of their section, whatever the view has made of them.
class TFittedRows {
 public:
  explicit TFittedRows(TDocFiles& doc) : doc_(doc) {}
  // The row of a paragraph in a table; null when it has no end. Good until another table is asked for.
  const TRowFormat* Get(int par);

 private:
  TDocFiles& doc_;
  int table_ = -1;  // its first paragraph
  bool asTheyAre_ = false;
  std::vector<std::unique_ptr<TTableRow>> rows_;  // copies
};
