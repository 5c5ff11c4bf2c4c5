// A web server on 127.0.0.1 that answers each request with what a function makes of it.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <thread>

#include "foundation/text/Encoding.h"

// Listens on a loopback port that the system picks, and serves one connection at a time on its own
// thread: it reads the request's head, passes the path and range start to the function, sends the
// returned text as it is and closes the connection. Address is ready when the constructor returns.
// The function runs on that thread, so whatever it shares with the test needs guarding.
class TWebServer {
 public:
  // from: the first byte of the range asked for, else 0.
  explicit TWebServer(std::function<std::string(const std::string& path, size_t from)> answer) {
    // No port is given, so it is 0 and the system chooses a free one; getsockname finds out which.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    if (bind(socket_, reinterpret_cast<sockaddr*>(&address), size) != 0 || listen(socket_, 8) != 0) std::abort();
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    Address = Utf8ToWide("http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)));
    thread_ = std::thread([this, answer] {
      // The loop ends when accept4 fails, as it does once the destructor has shut the socket down.
      // A continue still closes the client.
      for (int client; (client = accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0; close(client)) {
        std::string request;
        for (char c; !request.ends_with("\r\n\r\n") && read(client, &c, 1) == 1;) request += c;
        if (request.empty()) continue;
        const size_t range = request.find("Range: bytes=");
        // The path starts after four characters, so the method has to be GET. "Range: bytes=100-"
        // gives 100, since stoul stops at the dash.
        const std::string reply = answer(request.substr(4, request.find(' ', 4) - 4),
                                         range == request.npos ? 0 : std::stoul(request.substr(range + 13)));
        // Without MSG_NOSIGNAL a client that has already hung up would end the program with
        // SIGPIPE.
        send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
      }
    });
  }
  ~TWebServer() {
    // Shutting down wakes the thread from accept4; the socket is closed only after the thread is
    // done with its number.
    shutdown(socket_, SHUT_RDWR);
    thread_.join();
    close(socket_);
  }

  // Makes a whole answer, or a partial one when from isn't 0: with 10 bytes and from = 4 it says
  // "bytes 4-9/10" and a length of 6. from must not be beyond the end of the file.
  static std::string Reply(const std::string& file, size_t from = 0) {
    const std::string range = "206 \r\nContent-Range: bytes " + std::to_string(from) + "-" +
                              std::to_string(file.size() - 1) + "/" + std::to_string(file.size());
    return "HTTP/1.1 " + (from ? range : "200 ") + "\r\nContent-Length: " + std::to_string(file.size() - from) +
           "\r\nConnection: close\r\n\r\n" + file.substr(from);
  }
  static constexpr const char* NotFound = "HTTP/1.1 404 \r\nContent-Length: 4\r\n\r\nRien";

  std::u16string Address;

 private:
  const int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  std::thread thread_;
};
