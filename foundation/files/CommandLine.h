// The documents named on the command line, and what is to be done with them.
#pragma once

#include <string>
#include <vector>

enum TLaunchMode { lmNoFiles, lmOpenFiles, lmPrintFiles };

struct TCommandLine {
  std::vector<std::u16string> Files;  // absolute paths
  TLaunchMode Mode = lmNoFiles;
  bool PrintTo = false;  // the one file, on this printer
  std::u16string Printer;
};
TCommandLine ParseCommandLine();
