// Some tests draw their cases, other ones with each seed. A usual run has a few fixed seeds; SEEDS=from-to in the
// environment asks for others, and tests/NewStories.sh for some that nobody has tried. When one ends the program, the
// last line says which.
#pragma once

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>

#include <unistd.h>

inline std::string RunningSeed;  // and whatever else helps to find what ended the program

inline void NameSeedInCrashes() {
  static struct sigaction before[NSIG];
  struct sigaction action {};
  action.sa_handler = [](int signal) {
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, RunningSeed.data(), RunningSeed.size());
    sigaction(signal, &before[signal], nullptr);  // what went wrong happens again, and ends the program
  };
  for (const int fatal : {SIGABRT, SIGSEGV, SIGFPE, SIGILL, SIGBUS}) sigaction(fatal, &action, &before[fatal]);
}

inline void ForEachSeed(unsigned from, unsigned to, const std::function<void(unsigned seed)>& run) {
  static const bool named = (NameSeedInCrashes(), true);
  (void)named;
  if (const char* wished = std::getenv("SEEDS")) std::sscanf(wished, "%u-%u", &from, &to);
  for (unsigned seed = from; seed <= to; seed++) {
    RunningSeed = "\nended in seed " + std::to_string(seed) + "\n";
    run(seed);
  }
}
