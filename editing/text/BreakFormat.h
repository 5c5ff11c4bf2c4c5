#pragma once

#include "document/model/Sections.h"
#include "foundation/managers/Formats.h"

class TDocEditing;
class TPar;
class TSection;
enum TBreakKind : int32_t;
enum TStory : uint8_t;
struct TContentItem;

// A paragraph that holds nothing but a section or page break is no item and no heading, and needs neither a page of its
// own nor a frame. The indents of an item go with its number: text that leaves the list takes them from here.
inline void MakeBreakAlone(TParFormat& format) {
  if (format[ppList] > 0) {
    for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) format.Set(indent, 0);
  }
  for (const TParProp prop : {ppList, ppPageBreakBefore, ppCollapsed, ppBorders}) format.Set(prop, 0);
  format.Set(ppShading, AutoColor);
  format.Set(ppOutlineLevel, BodyText);
}

// Gives that paragraph such a format, and no heading's style: other programs would list it in a table of contents.
void FormatBreakAlone(TDocEditing& doc, int par);
// What has a heading's style is one, unless it is a break alone: so files say it. To be called at the end of an edit:
// chapters that move are known by the number of their heading.
void SetLevelBesideBreak(TDocEditing& doc, int par);

// "Page break before", which belongs to the paragraph's format.
bool BeginsPageByFormat(const TDocEditing& doc, int par);
void BeginPageByFormat(TDocEditing& doc, int par, bool value);

// Gives a new paragraph behind another one the style that follows theirs.
void TakeNextStyle(TDocEditing& doc, int par);

// What ends a paragraph: a tag of its content.
TContentItem EndMarkOf(const TPar& par);
void ReplaceEndMark(TDocEditing& doc, int par, int kind, uint32_t value);
void GiveBreak(TDocEditing& doc, int from, int to);  // the section then ends with another paragraph

// The pages on which a section stands, with the line numbers of its own text.
TPageSetup WithLineNumbersOf(const TSection& section, TPageSetup pages);
// The same; they are title pages where it begins itself, not where it goes on below another one.
TPageSetup GetPagesOf(TDocEditing& doc, const TSection& section);

// For a break that is about to be inserted in that paragraph: the section that will end with it.
TSection* NewSectionBefore(TDocEditing& doc, int par, TBreakKind kind);
// Whether the first page has headers of its own, or none.
void SetTitlePage(TDocEditing& doc, TSection& section, bool value);

// Only columns that end with a break share their text evenly. At the end of the document that needs an empty paragraph
// behind them.
bool SharesTextEvenly(const TSection& section);
bool EndsBehindColumns(const TDocEditing& doc);
// What stands behind the section that ends with this paragraph begins a page from now on. Where that would leave
// columns uneven, it is a further break that follows them.
void BeginPageBehind(TDocEditing& doc, int par, TBreakKind kind);

bool IsPageBreak(const TPar& par);   // a page or column break alone
bool IsBreakAlone(const TPar& par);  // likewise, or that of a section
bool IsSectionBreakAlone(const TPar& par);
TDocPos GetTextStart(const TDocEditing& doc, int par);  // behind the page and column breaks in front
int32_t GetTextEnd(const TPar& par);                    // before those at its end
// Like the text in front, or usual text behind a heading or a table. In the main text, when no story is given.
void InsertEmptyPar(TDocEditing& doc, int par, TStory story = {});
void BeginWithPageBreak(TDocEditing& doc, int par);  // which looks like its text
// The mark of a paragraph gets one of its own, behind it, with as many characters from in front of it.
void PartEndMark(TDocEditing& doc, int par, int32_t before = 0);

// Beside the break of a section that begins a page, one more would leave an empty page.
void DeletePageBreak(TDocEditing& doc, const TDocPos& pos);
TDocPos DeletePageBreakBefore(TDocEditing& doc, const TDocPos& pos);  // answers where the place is then
