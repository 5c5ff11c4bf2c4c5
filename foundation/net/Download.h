// Fetches a file from the web. A transfer that broke off goes on where it ended, when the user wants to try again.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

struct TDownload {
  std::u16string Address, FileName;
  bool Secure = false;  // see platform/Http.h
  bool Silent = false;  // a failure just fails, without a question
  int64_t MaxBytes = 64 << 20;
  int MaxSeconds = 0;
  // Many times a second, and free to run the message loop; length is -1 while it isn't known. False gives up.
  std::function<bool(int64_t received, int64_t length)> Progress;
};

bool HttpDownloadFile(const TDownload& download);  // true when the file is whole; else there is none
