// A socket in the user's runtime folder, which nobody else can enter. The sender writes the paths, each with a zero
// behind it, and closes its side; the answer is one byte.
#include "platform/Instances.h"

#include <sys/socket.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <QSocketNotifier>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/Files.h"
#include "platform/User.h"

namespace {

constexpr int TimeoutSeconds = 2;
constexpr size_t MaxBytes = 1 << 20;
constexpr char Accepted = '1';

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

// False when the user has no such folder, or its name is too long for a socket.
bool GetAddress(sockaddr_un& address) {
  const std::u16string folder = GetUserFolder(TUserFolder::Runtime);
  if (folder.empty()) return false;
  std::string screen;
  for (const char* name : {"WAYLAND_DISPLAY", "DISPLAY"}) {
    if (const char* value = std::getenv(name)) screen += std::string("-") + value;
  }
  for (char& c : screen) {
    if (c == '/') c = '_';
  }
  const std::string path = NativePath(folder) + "/veltrano" + screen;
  address = {};
  address.sun_family = AF_UNIX;
  if (path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return true;
}

bool Connect(TSocket& socket, const sockaddr_un& address) {
  return connect(socket.Handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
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
    auto files = std::make_unique<std::vector<std::u16string>>();
    for (size_t start = 0, end; (end = bytes.find('\0', start)) != std::string::npos; start = end + 1) {
      files->push_back(PathFromNative(bytes.substr(start, end - start)));
    }
    if (files->empty() || send(other.Handle, &Accepted, 1, MSG_NOSIGNAL) != 1) return;
    PostMessage(Window, Message, reinterpret_cast<WPARAM>(files.release()), 0);
  }
};

std::unique_ptr<TListener> listener;

}  // namespace

bool HandOverFiles(const std::vector<std::u16string>& files) {
  sockaddr_un address;
  TSocket socket;
  if (!GetAddress(address) || !Connect(socket, address)) return false;
  socket.LimitWaiting();
  std::string bytes;
  for (const std::u16string& file : files) bytes += NativePath(file) + '\0';
  if (send(socket.Handle, bytes.data(), bytes.size(), MSG_NOSIGNAL) != static_cast<ssize_t>(bytes.size())) return false;
  shutdown(socket.Handle, SHUT_WR);
  return ReadAll(socket) == std::string(1, Accepted);
}

void TakeFilesOfOthers(HWND window, UINT message, std::function<bool()> accepts) {
  sockaddr_un address;
  if (listener || !GetAddress(address)) return;
  if (TSocket probe; Connect(probe, address)) return;
  unlink(address.sun_path);  // left by a run that was killed
  auto made = std::make_unique<TListener>();
  made->Window = window;
  made->Message = message;
  made->Accepts = std::move(accepts);
  if (bind(made->Socket.Handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      listen(made->Socket.Handle, 4) != 0) {
    return;
  }
  made->Path = address.sun_path;
  made->Notifier = std::make_unique<QSocketNotifier>(made->Socket.Handle, QSocketNotifier::Read);
  TListener* target = made.get();
  QObject::connect(made->Notifier.get(), &QSocketNotifier::activated, [target] { target->Answer(); });
  listener = std::move(made);
}

void StopTakingFiles() { listener.reset(); }
