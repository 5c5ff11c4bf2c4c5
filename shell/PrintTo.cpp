#include "shell/PrintTo.h"

#include <cstdio>

#include "document/printing/PrintJob.h"
#include "formats/Document.h"
#include "foundation/core/Errors.h"
#include "foundation/core/System.h"
#include "foundation/settings/Files.h"

int PrintTo(const std::vector<std::u16string>& files) {
  constexpr int PrinterWord = 3;  // -pt FILE PRINTER
  const std::u16string printer = GetCmdArg(PrinterWord);
  if (files.empty() || printer.empty()) return 2;
  TDoc doc;
  doc.StateFlags.set(sfQuietLoad);
  doc.StateFlags.set(sfEndWithParMark);
  try {  // nobody is there to read a message box
    return doc.LoadFile(files[0]) && PrintDocument(doc, {.Printer = printer, .Title = ExtractFileName(files[0])}) ? 0
                                                                                                                  : 1;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", ErrorText(error).c_str());
    return 1;
  }
}
