// The machine that a test program finds, wherever it runs: an empty home, a French session, an American keyboard,
// neither screen nor printer. SESSION=tr_TR makes it a Turkish session.
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace {

constexpr std::string_view TakenAway[] = {
    "LANG", "LC_", "QT_", "XDG_", "XKB_", "DBUS", "GTK_", "DISPLAY", "WAYLAND_DISPLAY", "DESKTOP_STARTUP_ID"};

class TMachine {
 public:
  TMachine() {
    const char *cache = getenv("XDG_CACHE_HOME"), *user = getenv("HOME");
    const std::string fonts = cache ? cache : std::string(user ? user : "") + "/.cache";  // slow to be made again
    std::vector<std::string> names;
    for (char** entry = environ; *entry; ++entry) {
      const std::string_view text = *entry;
      for (const std::string_view begin : TakenAway)
        if (text.starts_with(begin)) names.emplace_back(text.substr(0, text.find('=')));
    }
    for (const std::string& name : names) unsetenv(name.c_str());

    if (!mkdtemp(home_.data())) abort();
    for (const char* name : {"HOME", "TMPDIR", "TEST_TMPDIR", "XDG_RUNTIME_DIR"}) setenv(name, home_.c_str(), 1);
    setenv("XDG_CACHE_HOME", fonts.c_str(), 1);
    const char* session = getenv("SESSION");
    setenv("LANG", session ? session : "fr_FR.UTF-8", 1);
    setenv("LC_CTYPE", "C.UTF-8", 1);  // which every machine has
    setenv("XKB_DEFAULT_LAYOUT", "us", 1);
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("CUPS_SERVER", (home_ + "/no-printer").c_str(), 1);
  }
  ~TMachine() {
    std::error_code ignored;
    if (getpid() == owner_) std::filesystem::remove_all(home_, ignored);  // a copy of the process may end before it
  }

 private:
  std::string home_ = (std::filesystem::temp_directory_path() / "veltrano-test-XXXXXX").string();
  const pid_t owner_ = getpid();
};

// The program reads its language before main begins: this comes first, and goes last.
[[gnu::init_priority(101)]] const TMachine machine;

}  // namespace
