// Whether the program that owns the clipboard answers. Qt waits up to five seconds for each question to it, and the
// window stands still meanwhile; so it is asked here first, without waiting. Only X11 has such programs.
#pragma once

#include <functional>

// Calls answered when the owner has said what it offers: at once where nobody needs to be asked, never when it hangs.
void AskClipboardOwner(std::function<void()> answered);

// Whether it has answered, or does so within this time, and offers something. A silent owner is waited for a second in
// all.
bool ClipboardOwnerAnswers(int milliseconds);
