// The codes of fields: a keyword, arguments in quotes, switches that begin with a backslash. Parsers never fail: what
// they don't find keeps its default.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class TStyleList;

// The arguments behind the keyword, without their quotes.
std::vector<std::u16string> SplitFieldCode(std::u16string_view code);
std::u16string EscapeFieldArg(std::u16string_view text);
std::u16string QuoteIfNeeded(std::u16string_view text);  // as one argument
bool HasFieldSwitch(std::u16string_view code, char16_t letter);

struct THyperlink {
  std::u16string Target, Anchor, Tooltip;
};
// A picture in the text that is a link is the result of such a field. A floating one has the code in its anchor.
THyperlink ParseHyperlinkField(std::u16string_view code);
std::u16string BuildHyperlinkField(const THyperlink& link);

struct TLevelRange {
  int First = 0, Last = 0;  // from 1; 0 for none
  bool Has(int level) const { return First <= level && level <= Last; }
};

struct TTOC_Options {
  std::u16string Captions;  // when set, the table is made of what is numbered by this name: "Figure"
  std::u16string Styles;    // or else, when set, of these styles: "Titre 1,1,Résumé,2"
  int Levels = 3;           // 1 to 9
  bool UseOutlineLevels = true;
  bool PageNumbers = true;
  TLevelRange WithoutPages;  // levels whose entries have no page number though the others do
  bool RightAligned = false;
  int Leader = 0;  // 0 to 3
  bool HasTitle = false;
  std::u16string Title;
  std::u16string Bookmark;

  bool HasPages(int level) const { return PageNumbers && !WithoutPages.Has(level); }
};
TTOC_Options ParseTocField(std::u16string_view code);
std::u16string BuildTocField(const TTOC_Options& options);

struct TXEOptions {
  std::u16string Text, Type, PageRangeBookmark, CrossReference;
  bool Bold = false, Italic = false;
};
TXEOptions ParseXEField(std::u16string_view code);
// Colons part the levels of an entry's text. One that belongs to the text has a backslash before it.
size_t FindLevelEnd(std::u16string_view text);  // or the end
std::u16string WithPlainColons(std::u16string_view text);
std::u16string WithMarkedColons(std::u16string_view text);
std::u16string BuildXEField(const TXEOptions& options);

// Entries have levels, separated by ":"; an entry comes before those under it.
int CompareIndexEntries(std::u16string_view a, std::u16string_view b, uint32_t locale);

struct TIndexOptions {
  int Columns = 0;  // 0 to 4
  bool RunIn = false, TabSeparator = false, Headings = false;
  int Leader = 1;  // 0 to 3
  int Language = 0;
  std::u16string Type, Bookmark;
};
TIndexOptions ParseIndexField(std::u16string_view code);
std::u16string BuildIndexField(const TIndexOptions& options);

struct TSymbolField {
  int Code = '?';
  std::u16string Font;
};
TSymbolField ParseSymbolField(std::u16string_view code);
std::u16string BuildSymbolField(int charCode, std::u16string_view font);

struct TStyleRefField {
  int StyleIndex = -1;     // of paragraphs; -1 when the document has no such style
  int32_t CharStyle = -1;  // of words: their cpCharStyle, whether there are any or not
  std::u16string StyleName;
  bool FromBottom = false;    // the last one of the page
  bool InsertNumber = false;  // the paragraph's number instead of its text
};
TStyleRefField ParseStyleRefField(const TStyleList& styles, std::u16string_view code);

struct TBookmarkRefField {  // PAGEREF, REF and NOTEREF
  std::u16string Bookmark;
  bool Hyperlink = false;
  bool RelativePosition = false;  // "ci-dessus"
  bool NoteMarkFormat = false;    // as the reference looks
};
TBookmarkRefField ParseBookmarkRefField(std::u16string_view code);

enum TPageNumberFormat { pnArabic, pnLowerLetters, pnUpperLetters, pnLowerRoman, pnUpperRoman };
int GetFieldNumberFormat(std::u16string_view code, int defaultFormat);
std::u16string GetFieldDatePicture(std::u16string_view code);  // empty when the code has none

std::u16string NumberToText(int number, int format);        // TPageNumberFormat
std::u16string NumberToTextByStyle(int number, int style);  // TListNumberStyle; any other gives the symbols of notes

enum TFieldCase { fcNone, fcUpper, fcLower, fcFirstCap, fcCaps };
TFieldCase GetFieldCase(std::u16string_view code);
std::u16string ApplyFieldCase(std::u16string_view text, TFieldCase fieldCase);

// What asks for a date's picture, and for a case, in a code.
std::u16string DateSwitch(std::u16string_view picture);
std::u16string CaseSwitch(TFieldCase fieldCase);  // empty for none
