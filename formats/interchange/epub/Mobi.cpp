/*
 * Tries converters in turn until one starts: kindlegen in three folders, with arguments cut from
 * the user's option, then ebook-convert. Only when none starts does a message tell the user what
 * to install. The book's path is made full first, so that it doesn't depend on the current folder.
 */
#include "formats/interchange/epub/Ebook.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/System.h"

namespace {

// The option is cut into words before the book's name goes into them: no name can become two.
std::vector<std::u16string> KindlegenCommand(const std::u16string& program, const std::u16string& book) {
  std::vector<std::u16string> command = {program};
  std::u16string word;
  bool quoted = false;
  // The added space ends the last word. Quotes are dropped but protect the spaces between them: -a
  // "b c" %1 gives -a, then b c, then the book's path.
  for (const char16_t c : Utf8ToWide(LoadSaveOptions.kindlegen_cmdline + " ")) {
    quoted ^= c == u'"';
    if (c != u'"' && (c != u' ' || quoted)) word += c;
    if (c == u' ' && !quoted && !word.empty()) command.push_back(ReplaceTextW(std::exchange(word, {}), u"%1", book));
  }
  return command;
}

}  // namespace

void ConvertEpubToMobi(const std::u16string& fileName) {
  const std::u16string book = FullPath(fileName);
  for (const std::u16string& folder : {ProgramFolder, GetAppFolder(AppDataFolder), GetAppFolder(UserFolder)}) {
    const std::u16string program = folder + u"kindlegen";
    if (GetFileInfo(program).Exists && StartProgram(KindlegenCommand(program, book))) return;
  }
  if (StartProgram({u"ebook-convert", book, ChangeFileExt(book, u".mobi")})) return;
  Host().ShowOptionalMessageBox(
      omMobiConverter,
      "Par défaut, Veltrano crée les eBooks dans le seul format EPUB. Pour enregistrer vos documents source dans les "
      "formats EPUB et aussi MOBI, installez le paquet « calibre ».",
      bkInformation, bbOk);
}
