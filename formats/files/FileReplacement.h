// How a file gets other bytes: they are written beside it, and take its place in one stroke.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/core/Errors.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"

// Others may read it, but not change it, for as long as the answer lives. Null when it can't be had.
std::unique_ptr<TFileStream> HoldFile(std::u16string_view fileName);
bool IsFileHeld(std::u16string_view fileName);  // by anybody, also here

// Why writing there has just failed, as a paragraph to follow the message; empty when that has no name.
std::string ReasonOfWriteError(std::u16string_view target);

// The file has come, gone or changed while the user was asked about a failure: who saves begins anew, with his
// questions.
class ETargetChanged : public EAbort {};

// After each failure the user may try again. Quiet, it may run in any thread, and raises EAbort at once.
class TFileReplacement {
 public:
  // agreed: the target as it was when the user let it be replaced; raises ETargetChanged when it is so no more.
  TFileReplacement(std::u16string_view target, bool quiet, std::optional<TFileInfo> agreed = {})
      : target_(target), quiet_(quiet), agreed_(agreed) {}
  ~TFileReplacement();
  TFileReplacement(const TFileReplacement&) = delete;
  TFileReplacement& operator=(const TFileReplacement&) = delete;

  // The answer holds the new file, from before anybody could see it. ownsTarget: we hold the old one.
  std::unique_ptr<TFileStream> Write(std::string_view bytes, bool ownsTarget);

 private:
  void AskRetry(const std::string& failure) const;

  const std::u16string target_;
  const bool quiet_;
  const std::optional<TFileInfo> agreed_;
  std::u16string temporary_;
  HFILE file_ = InvalidFile;
};
