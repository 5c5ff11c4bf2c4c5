/*
 * Downloads a file over HTTP and can go on after a break. Run calls HttpGet in a loop; its
 * callbacks write the data, keep count in received_ and length_, and leave in obstacle_ the reason
 * why they stopped. That reason decides whether the next attempt starts at once, after a question
 * or not at all.
 */
#include "foundation/net/Download.h"

#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "platform/Files.h"
#include "platform/Http.h"

namespace {

class TAttempts {
 public:
  explicit TAttempts(const TDownload& download) : download_(download) {}
  ~TAttempts() {
    // The file has to be closed first: it is opened without delete sharing, so Windows would
    // refuse to delete it.
    CloseFile(file_);
    if (!complete_) DeleteFileW(download_.FileName);
  }

  bool Run() {
    do {
      obstacle_ = Connection;
      const THttpResult result = HttpGet({.Address = WideToUtf8(download_.Address),
                                          .Secure = download_.Secure,
                                          .From = received_,
                                          .MaxSeconds = download_.MaxSeconds,
                                          .Begin = std::bind_front(&TAttempts::Begin, this),
                                          .Receive = std::bind_front(&TAttempts::Receive, this),
                                          .Waiting = [this] { return Waiting(); }});
      // A known length must also match the bytes written; with -1 the word of HttpGet is enough.
      complete_ = result == THttpResult::Complete && (length_ < 0 || received_ == length_);
      if (result == THttpResult::RangeRefused) obstacle_ = OtherFile;
      // Going on needs a known length to compare with. After 4000 of 10000 bytes the next request
      // starts at 4000; for another file or an unknown length it starts at 0.
      if (obstacle_ == OtherFile || length_ < 0) received_ = 0;
    } while (!complete_ && (obstacle_ == OtherFile || AskRetry()));
    return complete_;
  }

 private:
  enum TObstacle { Connection, Writing, OtherFile, TooLarge, GivenUp };
  bool Stop(TObstacle obstacle) {
    obstacle_ = obstacle;
    return false;
  }

  bool Begin(int64_t start, int64_t length) {
    // A part that doesn't fit what is on disk means the file has changed, and Run starts over
    // without asking. With nothing received yet it counts as a connection failure, which asks
    // first and so can't loop unattended.
    if (start && (start != received_ || length != length_)) return Stop(received_ ? OtherFile : Connection);
    if (length > download_.MaxBytes) return Stop(TooLarge);
    received_ = start;
    length_ = length;
    if (file_ == InvalidFile) file_ = CreateFileW(download_.FileName, GENERIC_WRITE, FILE_SHARE_READ, CREATE_ALWAYS);
    // Cuts the file to the start of the data; if the server sends everything from 0 again, the old
    // bytes go.
    return (SetFileSize(file_, start) && SetFilePointer(file_, start, FILE_BEGIN) == start) || Stop(Writing);
  }

  bool Receive(std::string_view data) {
    // Checked for each block as well, since an unknown length of -1 passes the test in Begin.
    if (received_ + std::ssize(data) > download_.MaxBytes) return Stop(TooLarge);
    if (WriteFile(file_, data.data(), std::ssize(data)) != std::ssize(data)) return Stop(Writing);
    received_ += std::ssize(data);
    return true;
  }

  bool Waiting() { return !download_.Progress || download_.Progress(received_, length_) || Stop(GivenUp); }

  bool AskRetry() const {
    if (download_.Silent || obstacle_ == GivenUp) return false;
    const std::string question =
        obstacle_ == Connection ? "Impossible de se connecter au site " + WideToUtf8(ParseUrl(download_.Address).Host) +
                                      ".\rSi vous n'êtes pas connecté à l'Internet, veuillez vous connecter, puis "
                                      "appuyer sur \"Réessayer\"."
                                : "Erreur lors de l'écriture du fichier \"" + WideToUtf8(download_.FileName) + "\".";
    return Host().ShowMessageBox(question, bkError, bbAbort | bbRetry) == mrRetry;
  }

  const TDownload& download_;
  HFILE file_ = InvalidFile;
  int64_t received_ = 0, length_ = -1;
  TObstacle obstacle_ = Connection;
  bool complete_ = false;
};

}  // namespace

bool HttpDownloadFile(const TDownload& download) { return TAttempts(download).Run(); }
