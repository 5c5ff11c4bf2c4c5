// Other runs of the program by the same user: files are handed over to one that runs already on the same screen.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/Types.h"

struct THandedFiles {
  std::vector<std::u16string> Files;
  bool Print = false;  // and close again
};

// True when a running instance has taken the files.
bool HandOverFiles(const THandedFiles& request);
int CountOtherInstances();  // on any screen

// From now on this run counts, and takes files of later ones. accepts is asked each time; files taken arrive as
// `message`, whose wParam points to a THandedFiles that the receiver deletes.
void TakeFilesOfOthers(HWND window, UINT message, std::function<bool()> accepts);
void StopTakingFiles();
