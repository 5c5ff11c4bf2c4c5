// A document as one web page in UTF-8. Its most frequent formats make the page's one rule; all else is said in place.
#pragma once

#include <string>
#include <string_view>

#include "formats/interchange/html/Export.h"
#include "formats/interchange/html/PictureFolder.h"

struct TSaveAsWeb_Info {
  std::u16string Title, Keywords, Author;
};
TSaveAsWeb_Info ProposeWebInfo(TDocFiles& doc);

// Writes a page with its pictures, as SaveAsWebOptions say. Changes nothing in the document. EAbort when the user gave
// up after a failure: a page that was there is then as it was, with its pictures.
void ExportWebPage(TDocFiles& doc, const std::u16string& fileName, const TSaveAsWeb_Info& info);

namespace html {

inline constexpr std::string_view StartFragment = "<!--StartFragment-->", EndFragment = "<!--EndFragment-->";

struct TPageOptions {
  bool ForClipboard = false;
  TSaveAsWeb_Info Info;
  TDocColor BackColor = Unset;
  std::u16string BackPicture;
  std::u16string Folder;   // of the page: links to files are relative to it
  bool WithinPar = false;  // for the clipboard: words of one paragraph, which are to join another
};
std::string WriteHtml(TDoc& copy, TPictureFolder& pictures, const TPageOptions& options);

}  // namespace html
