// One request to a web server. The library behind it is loaded by the first one.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

struct THttpRequest {
  std::string Address;
  bool Secure = false;  // HTTPS only, also where it is sent on; but for this machine's own 127.0.0.1
  int64_t From = 0;     // the first byte wanted
  int MaxSeconds = 0;   // for all of it; 0: as long as something arrives

  // Each answers false to end the request. Begin tells where the data start (a server may ignore From) and the length
  // of the whole file, -1 when it isn't known. Waiting is called many times a second, and may run the message loop.
  std::function<bool(int64_t start, int64_t length)> Begin;
  std::function<bool(std::string_view data)> Receive;
  std::function<bool()> Waiting;
};

enum class THttpResult { Complete, Failed, RangeRefused };  // an error status, or fewer bytes than announced, fails
THttpResult HttpGet(const THttpRequest& request);
