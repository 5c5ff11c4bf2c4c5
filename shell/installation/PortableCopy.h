// The program copies itself, with its user's files and settings: to a stick, or from there to the machine.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class TInstallLog;

inline constexpr std::u16string_view PortableProgramName = u"vlt.exe";  // only such a name can run from a FAT drive

struct TPlannedCopy {
  std::u16string Source, Target;  // a target that ends with "/" is a folder to make
  bool OfProgram = false;         // else it is the user's, and stays when the program is removed
};
using TCopyPlan = std::vector<TPlannedCopy>;

// A copy goes to the PC in portable mode, else to a stick. The folder ends with "/".
TCopyPlan PlanCopy(const std::u16string& folder);
bool LiesInCopiedFolder(std::u16string_view folder);

// Each file is written beside its target and renamed, and is on the drive when this returns. For any thread.
struct TCopying {
  std::function<bool(int done)> GoOn;
  std::function<int(const std::u16string& target)> AskAfterFailure;  // mrAbort, mrRetry or mrIgnore
  std::vector<std::u16string> Skipped;
  bool Run(const TCopyPlan& plan, TInstallLog* log);  // false when it was given up
};

// After a copy to the PC: the entries in the menu and on the desktop.
void AddShortcuts(const std::u16string& folder, TInstallLog& log);
