#include "foundation/settings/ProgramVersion.h"

#include "foundation/settings/Settings.h"

std::string GetVersionText() {
  return std::to_string(CurrentVersion / 10000000) + "." + std::to_string(CurrentVersion / 100000 % 100) + "." +
         std::to_string(CurrentVersion / 1000 % 100) + "." + std::to_string(CurrentVersion % 1000);
}

std::string GetProgramAndVersion() { return "Veltrano Word Processor " + GetVersionText(); }
