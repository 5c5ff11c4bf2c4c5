// Every run listens on a socket of its own in the user's runtime folder, which nobody else can enter. The sender writes
// a letter for what it wants, then the desktop's word that lets a window come to the front, and the paths, each with a
// zero behind it, and closes its side; the answer is one byte, and the other side closes when it is done with the
// files.
#include "platform/Instances.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <QSocketNotifier>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/Files.h"
#include "platform/User.h"
#include "platform/user/Activation.h"

namespace {

constexpr int TimeoutSeconds = 2;
constexpr size_t MaxBytes = 1 << 20;
constexpr char Open = 'o', Print = 'p', Accepted = '1';
constexpr std::string_view SettingsFreeMark = ".free";

// Of the names of all sockets that concern us; the process follows, perhaps the mark, "@" and the screen.
std::string prefix = "veltrano.";

struct TSocket {
  int Handle = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  TSocket() = default;
  explicit TSocket(int handle) : Handle(handle) {}
  ~TSocket() {
    if (Handle >= 0) close(Handle);
  }
  TSocket(const TSocket&) = delete;
  TSocket& operator=(const TSocket&) = delete;
  void LimitWaiting(int seconds = TimeoutSeconds) {  // 0: no limit
    const timeval limit{seconds, 0};
    setsockopt(Handle, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    setsockopt(Handle, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
  }
};

std::string GetScreenSuffix() {
  std::string screen = "@";
  for (const char* name : {"WAYLAND_DISPLAY", "DISPLAY"}) {
    if (const char* value = std::getenv(name)) screen += value;
  }
  std::replace(screen.begin(), screen.end(), '/', '_');
  return screen;
}

std::string GetOwnPrefix() { return prefix + std::to_string(getpid()); }

std::string GetSpareFolder() {
  return NativePath(GetUserFolder(TUserFolder::Temporary)) + "/veltrano-" + std::to_string(geteuid());
}

// For a session without a runtime folder, one among the temporary files. Anybody could have made that: empty unless it
// is this user's alone.
std::string GetSocketFolder() {
  if (const std::u16string folder = GetUserFolder(TUserFolder::Runtime); !folder.empty()) return NativePath(folder);
  const std::string folder = GetSpareFolder();
  struct stat status;
  const bool own = lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid();
  return own && !(status.st_mode & 077) ? folder : "";
}

// False when there is no folder for sockets, or its name is too long for one.
bool GetAddress(const std::string& name, sockaddr_un& address) {
  const std::string folder = GetSocketFolder(), path = folder + "/" + name;
  address = {};
  address.sun_family = AF_UNIX;
  if (folder.empty() || path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return true;
}

std::vector<std::string> ListOtherSockets() {
  std::vector<std::string> names;
  const std::string folder = GetSocketFolder();
  if (folder.empty()) return names;
  for (const TFolderEntry& entry : ListFolder(PathFromNative(folder))) {
    const std::string name = NativePath(entry.Name);
    const bool own = name.substr(0, name.find_first_of(".@", prefix.size())) == GetOwnPrefix();
    if (name.starts_with(prefix) && name.find('@') != std::string::npos && !own) names.push_back(name);
  }
  return names;
}

// A socket on which nobody listens was left by a run that was killed, and goes.
bool Connect(TSocket& socket, const std::string& name) {
  sockaddr_un address;
  if (!GetAddress(name, address)) return false;
  socket.LimitWaiting();
  if (connect(socket.Handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return true;
  if (errno == ECONNREFUSED) unlink(address.sun_path);
  return false;
}

std::string ReadAll(const TSocket& socket) {
  std::string bytes;
  char buffer[4096];
  for (ssize_t count; bytes.size() < MaxBytes && (count = read(socket.Handle, buffer, sizeof buffer)) > 0;) {
    bytes.append(buffer, static_cast<size_t>(count));
  }
  return bytes;
}

struct TListener {
  HWND Window;
  UINT Message;
  std::function<bool()> Accepts;
  TSocket Socket;
  std::string Path;
  std::unique_ptr<QSocketNotifier> Notifier;

  ~TListener() {
    unlink(Path.c_str());
    if (Path.starts_with(GetSpareFolder() + "/")) rmdir(GetSpareFolder().c_str());  // after the last run
  }

  void Answer() {
    const auto sender = std::make_shared<TSocket>(accept4(Socket.Handle, nullptr, nullptr, SOCK_CLOEXEC));
    TSocket& other = *sender;
    if (other.Handle < 0) return;
    other.LimitWaiting();
    const std::string bytes = ReadAll(other);
    if (bytes.empty() || !Accepts()) return;
    auto request = std::make_unique<THandedFiles>();
    request->Sender = sender;
    request->Print = bytes[0] == Print;
    std::vector<std::string> texts;
    for (size_t start = 1, end; (end = bytes.find('\0', start)) != std::string::npos; start = end + 1) {
      texts.push_back(bytes.substr(start, end - start));
    }
    for (size_t i = 1; i < texts.size(); ++i) request->Files.push_back(PathFromNative(texts[i]));
    // The answer fails when the sender has stopped waiting, and opens the files itself.
    if (request->Files.empty() || send(other.Handle, &Accepted, 1, MSG_NOSIGNAL) != 1) return;
    NoteActivationWord(std::move(texts[0]));
    PostMessage(Window, Message, reinterpret_cast<WPARAM>(request.release()), 0);
  }
};

std::unique_ptr<TListener> listener;

}  // namespace

void KeepToOwnInstances(std::u16string_view folder) {
  // The whole path could be too long for the name of a socket.
  prefix = folder.empty() ? "veltrano." : "veltrano-" + std::to_string(std::hash<std::u16string_view>()(folder)) + ".";
}

bool HandOverFiles(const THandedFiles& request) {
  std::string bytes = (request.Print ? Print : Open) + GetActivationWord() + '\0';
  for (const std::u16string& file : request.Files) bytes += NativePath(file) + '\0';
  for (const std::string& name : ListOtherSockets()) {
    TSocket socket;
    if (!name.ends_with(GetScreenSuffix()) || !Connect(socket, name)) continue;
    if (send(socket.Handle, bytes.data(), bytes.size(), MSG_NOSIGNAL) != std::ssize(bytes)) continue;
    shutdown(socket.Handle, SHUT_WR);
    if (char answer; read(socket.Handle, &answer, 1) != 1 || answer != Accepted) continue;
    socket.LimitWaiting(0);  // the user may be asked something
    ReadAll(socket);
    return true;
  }
  return false;
}

int CountOtherInstances() {
  int count = 0;
  for (const std::string& name : ListOtherSockets()) {
    TSocket socket;
    count += Connect(socket, name);
  }
  return count;
}

bool IsSettingsFreeInstanceRunning() {
  return std::ranges::any_of(ListOtherSockets(), [](const std::string& name) {
    TSocket socket;
    return name.substr(0, name.find('@')).ends_with(SettingsFreeMark) && Connect(socket, name);
  });
}

void TakeFilesOfOthers(HWND window, UINT message, bool settingsFree, std::function<bool()> accepts) {
  if (GetSocketFolder().empty()) mkdir(GetSpareFolder().c_str(), 0700);
  const std::string name = GetOwnPrefix().append(settingsFree ? SettingsFreeMark : "") + GetScreenSuffix();
  sockaddr_un address;
  if (listener || !GetAddress(name, address)) return;
  unlink(address.sun_path);  // of an earlier process with our number
  auto made = std::make_unique<TListener>();
  made->Window = window;
  made->Message = message;
  made->Accepts = std::move(accepts);
  if (bind(made->Socket.Handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      listen(made->Socket.Handle, SOMAXCONN) != 0) {
    return;
  }
  made->Path = address.sun_path;
  made->Notifier = std::make_unique<QSocketNotifier>(made->Socket.Handle, QSocketNotifier::Read);
  TListener* target = made.get();
  QObject::connect(made->Notifier.get(), &QSocketNotifier::activated, [target] { target->Answer(); });
  listener = std::move(made);
}

void StopTakingFiles() { listener.reset(); }
