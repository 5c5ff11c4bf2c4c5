// Other runs of the program by the same user: files are handed over to one that runs already on the same screen.
// Copies of the program that keep to themselves neither see nor count the runs of others.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Types.h"

struct THandedFiles {
  std::vector<std::u16string> Files;
  bool Print = false;            // and close again
  std::shared_ptr<void> Sender;  // of files that were taken: it waits as long as this lives
};

// Before all others, for a copy that keeps its settings and traces in a folder of its own; empty: the installed
// program.
void KeepToOwnInstances(std::u16string_view folder);

// True when a running instance has taken the files, and is done with them.
bool HandOverFiles(const THandedFiles& request);
int CountOtherInstances();             // on any screen
bool IsSettingsFreeInstanceRunning();  // another one, that neither loads nor saves settings

// From now on this run counts, and takes files of later ones. accepts is asked each time; files taken arrive as
// `message`, whose wParam points to a THandedFiles that the receiver deletes.
void TakeFilesOfOthers(HWND window, UINT message, bool settingsFree, std::function<bool()> accepts);
void StopTakingFiles();
