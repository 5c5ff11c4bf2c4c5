// Time, chance, the running program and the ones that it starts.
#include <fcntl.h>
#include <malloc.h>
#include <pwd.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/random.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <iterator>
#include <thread>

#include "platform/Files.h"
#include "platform/Nls.h"
#include "platform/System.h"
#include "platform/system/Internal.h"

uint64_t GetTickCount64() {
  timespec time;
  // Some milliseconds late, but work that asks all the time takes no longer.
  clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
  return static_cast<uint64_t>(time.tv_sec) * 1000 + static_cast<uint64_t>(time.tv_nsec) / 1'000'000;
}

void Sleep(DWORD milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

SYSTEMTIME LocalTimeFromNanoseconds(int64_t sinceEpoch) {
  time_t seconds = sinceEpoch / 1'000'000'000;
  int64_t rest = sinceEpoch % 1'000'000'000;
  if (rest < 0) {
    rest += 1'000'000'000;
    --seconds;
  }
  tm time{};
  localtime_r(&seconds, &time);
  const auto word = [](int64_t value) { return static_cast<WORD>(value); };
  return {word(time.tm_year + 1900), word(time.tm_mon + 1), word(time.tm_wday), word(time.tm_mday),
          word(time.tm_hour),        word(time.tm_min),     word(time.tm_sec),  word(rest / 1'000'000)};
}

int64_t NanosecondsFromLocalTime(const SYSTEMTIME& time) {
  tm parts{};
  parts.tm_year = time.wYear - 1900;
  parts.tm_mon = time.wMonth - 1;
  parts.tm_mday = time.wDay;
  parts.tm_hour = time.wHour;
  parts.tm_min = time.wMinute;
  parts.tm_sec = time.wSecond;
  parts.tm_isdst = -1;
  return mktime(&parts) * int64_t{1'000'000'000} + time.wMilliseconds * int64_t{1'000'000};
}

SYSTEMTIME GetLocalTime() {
  timespec time;
  clock_gettime(CLOCK_REALTIME, &time);
  return LocalTimeFromNanoseconds(time.tv_sec * int64_t{1'000'000'000} + time.tv_nsec);
}

void GetRandomBytes(void* buffer, size_t count) {
  auto* bytes = static_cast<char*>(buffer);
  while (count > 0) {
    const ssize_t done = getrandom(bytes, count, 0);
    if (done < 0 && errno == EINTR) continue;
    if (done < 0) abort();  // no chance, no keys: nothing may go on as if there were
    bytes += done;
    count -= static_cast<size_t>(done);
  }
}

std::u16string RandomName() {
  uint8_t bytes[8];
  GetRandomBytes(bytes, sizeof bytes);
  std::u16string name;
  for (const uint8_t byte : bytes) name += u"abcdefghijklmnopqrstuvwxyz234567"[byte & 31];
  return name;
}

std::string CreateGuid() {
  uint8_t b[16];
  GetRandomBytes(b, sizeof b);
  b[6] = (b[6] & 0x0F) | 0x40;  // the marks of a random one
  b[8] = (b[8] & 0x3F) | 0x80;
  char text[37];
  std::snprintf(text, sizeof text, "%02X%02X%02X%02X-%02X%02X-%02X%02X-%02X%02X-%02X%02X%02X%02X%02X%02X", b[0], b[1],
                b[2], b[3], b[4], b[5], b[6], b[7], b[8], b[9], b[10], b[11], b[12], b[13], b[14], b[15]);
  return text;
}

std::u16string GetModuleFileNameW() {
  char name[4096];
  const ssize_t length = readlink("/proc/self/exe", name, sizeof name);
  return length > 0 ? PathFromNative({name, static_cast<size_t>(length)}) : std::u16string();
}

std::vector<std::u16string> GetCommandLineWords() {
  std::ifstream file("/proc/self/cmdline", std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(file), {}};
  std::vector<std::u16string> words;
  for (size_t start = 0; start < bytes.size();) {
    const size_t end = std::min(bytes.find('\0', start), bytes.size());
    words.push_back(PathFromNative(std::string_view(bytes).substr(start, end - start)));
    start = end + 1;
  }
  return words;
}

std::u16string GetUserNameW() {
  const passwd* user = getpwuid(geteuid());
  return user != nullptr ? PathFromNative(user->pw_name) : std::u16string();
}

// Measured, as processor time: a table of 5,000 rows prints in half of it, and a letter, or opening a long report and
// typing, takes a tenth less; for 2 MB of memory more. The two limits alone gain little: it is the large pages.
void KeepFreedMemory() {
  constexpr int Kept = 128 << 20, LargePage = 2 << 20;
  mallopt(M_TRIM_THRESHOLD, Kept);
  mallopt(M_MMAP_THRESHOLD, 32 << 20);
  // From here on the heap consists of large pages: to get one costs less than to get ten small ones. It grows at once
  // by addresses for most documents; memory is only taken where it is written to. That must not happen before the
  // system knows what is wanted, so the heap's own notes come to lie in front of the first large page and behind the
  // last one.
  constexpr uintptr_t Page = 4096;
  const auto end = reinterpret_cast<uintptr_t>(sbrk(0)) + Page;
  sbrk(static_cast<intptr_t>(LargePage - end % LargePage));
  mallopt(M_MMAP_MAX, 0);
  void* volatile room = std::malloc(Kept - 2 * LargePage);  // the compiler would leave out what it can see to be idle
  const uintptr_t first = reinterpret_cast<uintptr_t>(room) / LargePage * LargePage + LargePage;
  madvise(reinterpret_cast<void*>(first), Kept - 3 * LargePage, MADV_HUGEPAGE);
  std::free(room);
  mallopt(M_MMAP_MAX, 1 << 16);
}

void ReturnFreedMemory() { malloc_trim(0); }

uint64_t GetAvailableMemory() {
  std::ifstream file("/proc/meminfo");
  uint64_t kilobytes = 0;
  for (std::string name; file >> name;) {
    uint64_t value = 0;
    if (name == "MemAvailable:" || name == "SwapFree:") file >> value;
    kilobytes += value;
  }
  return kilobytes > 0 ? kilobytes << 10 : UINT64_MAX;
}

DWORD GetCurrentProcessId() { return static_cast<DWORD>(getpid()); }

namespace {

pid_t Spawn(const std::vector<std::u16string>& command, std::u16string_view folder) {
  std::vector<std::string> words;
  for (const std::u16string& word : command) words.push_back(NativePath(word));
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, 0, "/dev/null", O_RDONLY, 0);
  if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, NativePath(folder).c_str());
  pid_t process = -1;
  const int error =
      words.empty() ? ENOENT : posix_spawnp(&process, arguments[0], &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  errno = error;
  return Check(error == 0) ? process : -1;
}

int WaitForEnd(pid_t process) {
  int status = 0;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// Nobody waits for it any more; the thread only keeps it from staying behind as a zombie.
void LeaveAlone(pid_t process) { std::thread(WaitForEnd, process).detach(); }

}  // namespace

bool StartProgram(const std::vector<std::u16string>& command, std::u16string_view folder) {
  const pid_t process = Spawn(command, folder);
  if (process > 0) LeaveAlone(process);
  return process > 0;
}

int RunProgram(const std::vector<std::u16string>& command, std::u16string_view folder) {
  const pid_t process = Spawn(command, folder);
  return process > 0 ? WaitForEnd(process) : -1;
}

bool ShellOpen(std::u16string_view target) {
  if (target.starts_with(u'/') && !GetFileInfo(target).Exists) {
    SetLastError(ERROR_FILE_NOT_FOUND);
    return false;
  }
  // A name that begins with "-" would be taken for an option.
  const std::u16string word = target.starts_with(u'-') ? u"./" + std::u16string(target) : std::u16string(target);
  const pid_t process = Spawn({u"xdg-open", word}, {});
  if (process <= 0) return false;
  // It ends at once with an error when nothing can open the target; a program that it has started may live on in it.
  for (int i = 0; i < 100; ++i) {
    int status = 0;
    if (waitpid(process, &status, WNOHANG) == process) {
      if (WIFEXITED(status) && WEXITSTATUS(status) == 0) return true;
      SetLastError(WIFEXITED(status) && WEXITSTATUS(status) == 2 ? ERROR_FILE_NOT_FOUND : ERROR_GEN_FAILURE);
      return false;
    }
    Sleep(10);
  }
  LeaveAlone(process);
  return true;
}
