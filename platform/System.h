// The machine and the session: time, chance, processes, the desktop's programs, and calls into the main thread.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Types.h"

struct SYSTEMTIME;

uint64_t GetTickCount64();  // milliseconds since some fixed moment; never jumps
void Sleep(DWORD milliseconds);

SYSTEMTIME GetLocalTime();
SYSTEMTIME LocalTimeFromNanoseconds(int64_t sinceEpoch);  // of a file's time
int64_t NanosecondsFromLocalTime(const SYSTEMTIME& time);

void GetRandomBytes(void* buffer, size_t count);  // fit for keys
std::string CreateGuid();                         // "3F2504E0-4F89-41D3-9A0C-0305E82C3301"

std::u16string GetModuleFileNameW();                // the running program
std::vector<std::u16string> GetCommandLineWords();  // as they were given, the program's name first
std::u16string GetUserNameW();
DWORD GetCurrentProcessId();
// What the program frees, it will need again soon: giving it back to the system each time costs more than drawing does.
void KeepFreedMemory();
void ReturnFreedMemory();       // once, in a long pause
uint64_t GetAvailableMemory();  // what all programs together can still take before the system ends one, in bytes

// Starts a program with exactly these arguments: no shell looks at them. An empty folder means the current one.
bool StartProgram(const std::vector<std::u16string>& command, std::u16string_view folder = {});
// The same, and waits for its end. -1 when it could not be started.
int RunProgram(const std::vector<std::u16string>& command, std::u16string_view folder = {});
// Opens a file, folder or address with the desktop's program for it. False when there is none, or no such file.
bool ShellOpen(std::u16string_view target);

bool DesktopIsDark();  // the user has chosen dark colours for all programs

// --- Other threads and the main one

// Runs work on the main thread and returns when it is done; on the main thread itself at once. What work throws is
// dropped there. The message loop serves these calls; so does a main thread that waits below.
void CallMainThread(const std::function<void()>& work);
bool IsMainThread();
// For whoever waits on the main thread: runs what other threads have asked for until done() is true. done is looked at
// again after each call and whenever WakeMainThread is called.
void ServeMainThreadUntil(const std::function<bool()>& done);
void ServeMainThreadCalls();  // for the message loop: runs what waits, at once
void WakeMainThread();
void SetMainThreadWaker(
    std::function<void()> wake);  // the message loop tells how to end its waiting; any thread calls it
