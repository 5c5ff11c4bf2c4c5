// Something to paste, and how. Whoever has it (the clipboard, a drag, a command) fills this in; Paste (paste/Copy.h)
// does the rest, and knows nothing of where it came from.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "formats/CopiedCells.h"

// Each has the number of its command.
enum TPasteMode : int {
  pmPaste = 3360,  // as suits the content and the place
  pmCurrentFormat = 3380,
  pmNewRows,
  pmNewColumns,
  pmCells,
  pmCellContent,
};

// Something made beforehand, as a clip or a rule, blends in with the text round it.
enum TPreparedItem : uint8_t { piNone, piBlend, piKeepFont, piKeepFormat };

struct TPasteData {
  enum TSource : uint8_t { Rtf, Html, PlainText, Picture, File, Link };
  TSource Source = Rtf;
  std::string Data;      // RTF, "HTML Format", or the bytes of a picture file
  std::u16string Text;   // plain text, the name of the file, or the address that becomes a hyperlink
  std::u16string Items;  // plain text without the numbers and bullets of its lists, for a place in a list
  int32_t Language = 0;  // of plain text; 0: that of the place

  TPasteMode Mode = pmPaste;
  TCopiedCells Cells = ccNone;
  TPreparedItem Prepared = piNone;
  bool ColumnBlock = false;                      // each paragraph goes into a line of its own, one below the other
  bool FirstIsPart = false, LastIsPart = false;  // of several paragraphs: the rest of it stayed where it was
  bool BeginsChapter = false;                    // with an empty line above its title
  bool IsTextFile = false;                       // a whole one, which is plain text
  bool PartialWords = false;                     // the spaces round it are left alone
  bool Select = false;                           // it is selected afterwards
  bool BehindOther = false;    // one more of several files, which may have another header than the first
  bool OwnPages = false;       // page setup and headers come too, for the section that it is pasted into
  bool OneOfSeveral = false;   // documents that become one: styles that it is the first to use look as in it
  bool IsCut = false;          // from a document: what finds no place here is lost
  bool IsMoved = false;        // cut from this document, where it stands nowhere now
  uint32_t Section = 0;        // and the handle of the section where it stood
  bool IsCollected = false;    // in the clip notes, perhaps from this document
  std::vector<int32_t> CutBy;  // the steps that took it from there: see editing/text/LeftLine.h
  bool LeavesLine = false;     // whole paragraphs end with their own mark, and the empty line there stays below them
  bool AtCaret = false;        // what is selected stays in the text: for a drop
  bool Own = false;            // written by this program a moment ago: what its text asks was answered before

  static TPasteData FromRtf(std::string rtf) { return {.Data = std::move(rtf), .Own = true}; }
  static TPasteData FromText(std::u16string text) { return {.Source = PlainText, .Text = std::move(text)}; }
};
