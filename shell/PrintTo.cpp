#include "shell/PrintTo.h"

#include "document/printing/PrintJob.h"
#include "formats/Document.h"
#include "foundation/core/System.h"
#include "foundation/settings/Files.h"

int PrintTo(const std::vector<std::u16string>& files) {
  constexpr int PrinterWord = 3;  // -pt FILE PRINTER
  const std::u16string printer = GetCmdArg(PrinterWord);
  if (files.empty() || printer.empty()) return 2;
  TDoc doc;
  doc.StateFlags.set(sfQuietLoad);
  if (!doc.LoadFile(files[0])) return 1;
  return PrintDocument(doc, {.Printer = printer, .Title = ExtractFileName(files[0])}) ? 0 : 1;
}
