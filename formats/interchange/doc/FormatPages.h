// The pages that say which sprms apply to which run of the text: one series for characters, one for paragraphs.
#pragma once

#include <string>
#include <vector>

#include "foundation/streams/ByteWriter.h"

namespace worddoc {

class TFormatPages {
 public:
  explicit TFormatPages(bool ofPars) : ofPars_(ofPars) {}
  static constexpr size_t LongestParSprms = 480;  // that fit on a page

  void AddRun(size_t endCp, std::string sprms);  // it begins where the last one ended; equal ones of characters join
  void EndRun() { joins_ = false; }              // the next one stays apart
  // Adds the pages to the main stream, in which a character has that many bytes. The answer is their table.
  std::string Write(TByteWriter& mainStream, size_t charSize) const;

 private:
  struct TRun {
    size_t End;
    std::string Sprms;
  };
  std::string Stored(const std::string& sprms) const;

  const bool ofPars_;
  bool joins_ = false;
  std::vector<TRun> runs_;
};

}  // namespace worddoc
