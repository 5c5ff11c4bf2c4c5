/*
 * Loads one document, brings it up to date and prints it; whatever has to be said goes to stderr.
 * PrintTo takes the steps in a fixed order: load, report what the load lost, update, report lost
 * fields, print. Fail ends the run with a message and the exit status: 2 for a call without file
 * or printer, 1 for a failed load or print.
 */
#include "shell/PrintTo.h"

#include <algorithm>
#include <cstdio>

#include "commands/inserting/FieldCommands.h"
#include "document/model/StateFlags.h"
#include "document/printing/PrintJob.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/generated/StaleTables.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Errors.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"
#include "platform/Printing.h"

namespace {

int Fail(int status, const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  return status;
}

}  // namespace

int PrintTo(const std::vector<std::u16string>& files, const std::u16string& printer) {
  if (files.empty() || printer.empty()) return Fail(2, PrintToUsage);
  const TValueScope<decltype(ChoosePdfFile)> namedByDocument(ChoosePdfFile, nullptr);
  static TDoc& doc = *new TDoc;  // never freed: the program ends behind it
  doc.StateFlags.set(sfQuietLoad);
  doc.StateFlags.set(sfEndWithParMark);  // else shapes anchored in an empty last paragraph would be lost
  TDocOpeningOptions options{.FileName = files[0]};
  if (!doc.Load(options)) {
    // A refusal that the loader words itself takes the place of the general message.
    if (!options.Refusal.empty()) return Fail(1, options.Refusal);
    const char* reason = options.Format == dfCOD ? " : il est protégé par un mot de passe." : ".";
    return Fail(1, "Impossible d'ouvrir le fichier " + Quoted(files[0]) + reason);
  }
  // Losses and lost fields are warnings: they are told under the name of the file and the printing
  // goes on, so the status can still be 0.
  const auto tell = [name = WideToUtf8(ExtractFileName(files[0]))](const std::string& flaw) {
    std::fprintf(stderr, "%s : %s\n", name.c_str(), flaw.c_str());
  };
  std::ranges::for_each(options.Losses, tell);
  try {
    UpdateAllForPrinting(doc);
    if (const int lost = CountLostFields(doc)) tell(DescribeLostFields(lost));
    const std::u16string title = WithoutDocumentEnding(ExtractFileName(files[0]));
    const TPrintSetup setup{.Printer = printer, .Title = title, .QueueChoosesSides = true};
    if (PrintWithDate(doc, [&] { return PrintDocument(doc, setup); })) return 0;
    return Fail(1, "L'impression a été abandonnée.");
  } catch (const std::exception& error) {
    const std::string text = ErrorText(error);
    return Fail(1, text.empty() ? "L'impression a échoué." : text);
  }
}
