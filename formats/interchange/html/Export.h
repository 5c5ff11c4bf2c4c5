// What pages and books are made from: a hidden copy of the document, which their writers may change as they like.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>

#include "formats/Document.h"

namespace html {

// The fields of the copy are numbered (FileNumber). An exception when it can't be made.
std::unique_ptr<TDoc> MakeExportCopy(TDocFiles& doc);
// dfCOD leaves no traces on the disk. completed: the last paragraph gets a mark if it came without one.
std::unique_ptr<TDoc> LoadExportCopy(std::string_view rtf, int format, bool completed = true);

// Borders and shading are those of a frame, which has the indents of its paragraphs.
inline bool StandsInFrame(const TParFormat& format) { return format[ppBorders] > 0 || format[ppShading] >= 0; }
inline int32_t FrameIndent(const TParFormat& format) {
  return format[ppLeftIndent] + std::min(0, format[ppFirstIndent]);
}

// The format with the spaces above and below that the paragraph has on a page, and its indents within a frame. Its line
// spacing is single, or exact (negative), or else in thousandths of the size of its letters.
TParFormat ResolvedParFormat(TDocModel& doc, int par);
constexpr int32_t WholeSize = 1000;
int32_t SpaceBeside(TDocModel& doc, int par, TParProp side);  // ppSpaceBefore or ppSpaceAfter, without regard to frames

// 1 to 9 for what a table of contents lists, whatever its style is called; 0 for text, and for all notes.
int HeadingLevel(TDocModel& doc, int par);

struct TPictureData {
  std::string Bytes;
  std::u16string_view Extension;  // ".png" or ".jpg"
};
TPictureData WebPictureOf(TShape& shape);                          // no bytes when it can't be read
SIZE ShownPixels(const TShape& shape);                             // at 96 to the inch
std::string DrawSymbol(const TCharFormat& format, char16_t code);  // a PNG

}  // namespace html
