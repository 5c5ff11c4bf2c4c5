/*
 * Sorts the words of the command line into switches, their values and documents, and derives the
 * launch mode from them.
 */
#include "foundation/files/CommandLine.h"

#include "foundation/core/System.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"

namespace {

// File managers and browsers name files by addresses.
std::u16string FileOf(std::u16string_view word) {
  const std::u16string file = UrlToFile(word);
  return NormalizeShellPath(file.empty() ? word : file);
}

}  // namespace

TCommandLine ParseCommandLine() {
  TCommandLine line;
  line.PrintTo = HasCmdSwitch(swPrintTo);
  std::vector<std::u16string> words;
  // Word 0 is the program itself, so the count is also the last index.
  for (int i = 1; i <= CmdArgCount(); ++i) {
    const std::u16string word = GetCmdArg(i);
    const TCmdSwitch index = GetCmdSwitchIndex(word);
    if (index != swNone) {
      if (index >= swSettingsFileName) ++i;  // the next word belongs to the switch
    } else if (!word.starts_with(u'-')) {
      words.push_back(word);
    }
  }
  // In "-pt a.vad Laser" the second word is the printer; words after it are dropped.
  if (line.PrintTo && words.size() > 1) {
    line.Printer = words[1];
    words.resize(1);
  }
  for (const std::u16string& word : words) line.Files.push_back(FileOf(word));
  if (!line.Files.empty()) line.Mode = lmOpenFiles;
  // Comes last so that printing overrides opening, even when no file is named.
  if (line.PrintTo || HasCmdSwitch(swPrint)) line.Mode = lmPrintFiles;
  return line;
}
