// Several runs of the program may end together with the user's session. One at a time writes what they share, for as
// long as this lives.
#pragma once

#include "platform/Files.h"

class TWritingTurn {
 public:
  TWritingTurn();  // waits for it, but not for ever
  ~TWritingTurn();
  TWritingTurn(const TWritingTurn&) = delete;
  TWritingTurn& operator=(const TWritingTurn&) = delete;

 private:
  HFILE folder_;
};
