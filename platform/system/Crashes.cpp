#include "platform/Crashes.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

namespace {

constexpr int FatalSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr size_t StackSize = size_t{8} << 20;  // as much as the main thread has; what isn't used costs nothing
constexpr unsigned Patience = 10;              // seconds
constexpr int MostCalls = 100, NothingLeft = 1;

bool (*rescueOne)(int index) = nullptr;

// False when there is nothing left to do, or no way to do it.
bool RescueInCopy(int index) {
  alarm(Patience + 1);  // when the heap itself is damaged, even the copying may hang
  const pid_t copy = fork();
  if (copy == 0) {
    alarm(Patience);
    _exit(rescueOne(index) ? 0 : NothingLeft);
  }
  int status = 0;
  pid_t ended;
  do {
    ended = waitpid(copy, &status, 0);
  } while (ended < 0 && errno == EINTR);
  return copy > 0 && ended == copy && !(WIFEXITED(status) && WEXITSTATUS(status) == NothingLeft);
}

void HandleCrash(int signal) {
  for (const int fatal : FatalSignals) std::signal(fatal, SIG_DFL);
  for (int index = 0; index < MostCalls && RescueInCopy(index); index++) {
  }
  raise(signal);  // for whoever started us, and for the debugger
}

}  // namespace

void RescueBeforeCrash(bool (*rescue)(int index)) {
  rescueOne = rescue;
  struct sigaction action {};
  sigaction(SIGSEGV, nullptr, &action);
  if (action.sa_handler != SIG_DFL) return;  // a tool that looks for errors has its own
  // A full stack has no room for the handler.
  void* stack = mmap(nullptr, StackSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (stack == MAP_FAILED) return;
  const stack_t other{.ss_sp = stack, .ss_flags = 0, .ss_size = StackSize};
  sigaltstack(&other, nullptr);
  action.sa_handler = HandleCrash;
  action.sa_flags = SA_ONSTACK;
  for (const int fatal : FatalSignals) sigaction(fatal, &action, nullptr);
}
