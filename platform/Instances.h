// Other runs of the program by the same user on the same screen: files are handed over to the one that runs already.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/Types.h"

// True when a running instance has taken the files; it opens them.
bool HandOverFiles(const std::vector<std::u16string>& files);

// From now on this run takes files of later ones. accepts is asked each time; files taken arrive as `message`, whose
// wParam points to a std::vector<std::u16string> that the receiver deletes. Nothing happens when another run listens.
void TakeFilesOfOthers(HWND window, UINT message, std::function<bool()> accepts);
void StopTakingFiles();
