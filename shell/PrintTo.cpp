#include "shell/PrintTo.h"

#include "formats/Document.h"
#include "foundation/core/System.h"
#include "foundation/settings/Files.h"
#include "platform/Printing.h"

namespace {

constexpr int FirstPrinterWord = 3;  // -pt FILE PRINTER

bool PrintPages(TDoc& doc, const std::u16string& printer) {
  const HDC dc = CreateDCW(nullptr, printer.c_str(), nullptr, nullptr);
  if (!dc) return false;
  const std::u16string title = ExtractFileName(doc.FileName);
  const DOCINFOW info{.lpszDocName = title.c_str()};
  bool done = StartDocW(dc, &info) > 0;
  if (done) {
    doc.PaginateAll();
    for (int page = 0; page < doc.PageCount() && done; page++) {
      done = StartPage(dc) > 0;
      if (!done) break;
      doc.PaintPage(page, dc, 0, 0);
      done = EndPage(dc) > 0;
    }
    done = (EndDoc(dc) > 0) && done;
  }
  DeleteDC(dc);
  return done;
}

}  // namespace

int PrintTo(const std::vector<std::u16string>& files) {
  const std::u16string printer = GetCmdArg(FirstPrinterWord);
  if (files.empty() || printer.empty()) return 2;
  TDoc doc;
  doc.StateFlags.set(sfQuietLoad);
  return doc.LoadFile(files[0]) && PrintPages(doc, printer) ? 0 : 1;
}
