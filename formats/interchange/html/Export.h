// What pages and books are made from: a hidden copy of the document, which their writers may change as they like.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "formats/Document.h"

namespace html {

// The fields of the copy are numbered (FileNumber). An exception when it can't be made.
std::unique_ptr<TDoc> MakeExportCopy(TDocFiles& doc);
std::unique_ptr<TDoc> LoadExportCopy(std::string_view rtf, int format);  // dfCOD leaves no traces on the disk

// The format with the spaces above and below that the paragraph has on a page.
TParFormat ResolvedParFormat(TDocModel& doc, int par);

struct TPictureData {
  std::string Bytes;
  std::u16string_view Extension;  // ".png" or ".jpg"
};
TPictureData WebPictureOf(TShape& shape);                          // no bytes when it can't be read
SIZE ShownPixels(const TShape& shape);                             // at 96 to the inch
std::string DrawSymbol(const TCharFormat& format, char16_t code);  // a PNG

}  // namespace html
