// Every run listens on a socket of its own in the user's runtime folder, which nobody else can enter. The sender writes
// a letter for what it wants, then the paths, each with a zero behind it, and closes its side; the answer is one byte.
#include "platform/Instances.h"

#include <sys/socket.h>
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

namespace {

constexpr int TimeoutSeconds = 2;
constexpr size_t MaxBytes = 1 << 20;
constexpr char Open = 'o', Print = 'p', Accepted = '1';
constexpr std::string_view Prefix = "veltrano.";  // then the process, "@" and the screen

struct TSocket {
  int Handle = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  TSocket() = default;
  explicit TSocket(int handle) : Handle(handle) {}
  ~TSocket() {
    if (Handle >= 0) close(Handle);
  }
  TSocket(const TSocket&) = delete;
  TSocket& operator=(const TSocket&) = delete;
  void LimitWaiting() {
    const timeval limit{TimeoutSeconds, 0};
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

std::string GetOwnName() { return std::string(Prefix) + std::to_string(getpid()) + GetScreenSuffix(); }

// False when the user has no runtime folder, or its name is too long for a socket.
bool GetAddress(const std::string& name, sockaddr_un& address) {
  const std::u16string folder = GetUserFolder(TUserFolder::Runtime);
  const std::string path = NativePath(folder) + "/" + name;
  address = {};
  address.sun_family = AF_UNIX;
  if (folder.empty() || path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return true;
}

std::vector<std::string> ListOtherSockets() {
  std::vector<std::string> names;
  const std::u16string folder = GetUserFolder(TUserFolder::Runtime);
  if (folder.empty()) return names;
  for (const TFolderEntry& entry : ListFolder(folder)) {
    const std::string name = NativePath(entry.Name);
    if (name.starts_with(Prefix) && name.find('@') != std::string::npos && name != GetOwnName()) names.push_back(name);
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

  ~TListener() { unlink(Path.c_str()); }

  void Answer() {
    TSocket other(accept4(Socket.Handle, nullptr, nullptr, SOCK_CLOEXEC));
    if (other.Handle < 0) return;
    other.LimitWaiting();
    const std::string bytes = ReadAll(other);
    if (bytes.empty() || !Accepts()) return;
    auto request = std::make_unique<THandedFiles>();
    request->Print = bytes[0] == Print;
    for (size_t start = 1, end; (end = bytes.find('\0', start)) != std::string::npos; start = end + 1) {
      request->Files.push_back(PathFromNative(bytes.substr(start, end - start)));
    }
    // The answer fails when the sender has stopped waiting, and opens the files itself.
    if (request->Files.empty() || send(other.Handle, &Accepted, 1, MSG_NOSIGNAL) != 1) return;
    PostMessage(Window, Message, reinterpret_cast<WPARAM>(request.release()), 0);
  }
};

std::unique_ptr<TListener> listener;

}  // namespace

bool HandOverFiles(const THandedFiles& request) {
  std::string bytes(1, request.Print ? Print : Open);
  for (const std::u16string& file : request.Files) bytes += NativePath(file) + '\0';
  for (const std::string& name : ListOtherSockets()) {
    TSocket socket;
    if (!name.ends_with(GetScreenSuffix()) || !Connect(socket, name)) continue;
    if (send(socket.Handle, bytes.data(), bytes.size(), MSG_NOSIGNAL) != std::ssize(bytes)) continue;
    shutdown(socket.Handle, SHUT_WR);
    if (ReadAll(socket) == std::string(1, Accepted)) return true;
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

void TakeFilesOfOthers(HWND window, UINT message, std::function<bool()> accepts) {
  sockaddr_un address;
  if (listener || !GetAddress(GetOwnName(), address)) return;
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
