// Headers and footers exist once, with the results that their fields have on the page that was painted last. For the
// length of a block they have those of the first page that shows them: as other programs, which don't compute all of
// them, are to find them in a file. Nothing is painted meanwhile.
#pragma once

#include <memory>
#include <vector>

#include "document/layout/DocLayout.h"
#include "document/model/StateFlags.h"

class TFirstPageHeaders {
 public:
  explicit TFirstPageHeaders(TDocLayout& doc);
  ~TFirstPageHeaders();
  TFirstPageHeaders(const TFirstPageHeaders&) = delete;
  TFirstPageHeaders& operator=(const TFirstPageHeaders&) = delete;

 private:
  void Exchange(TField& headerFooter, int page);

  TDocLayout& doc_;
  const TFlagScope still_;
  struct TSaved {
    int Par;
    TContent Content;
    uint32_t Flags;
    std::unique_ptr<TSpellState> Spelling;
  };
  std::vector<TSaved> saved_;
};
