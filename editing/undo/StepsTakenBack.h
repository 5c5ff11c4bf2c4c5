// What the last steps of the history did, taken back by a step of its own: what was cut comes back as if it had never
// gone, and undoing that takes it out again.
#pragma once

#include <vector>

#include "editing/undo/Undo.h"

class TStepsTakenBack : public TSubOperation {
 public:
  TStepsTakenBack(TDocEditing& doc, int count);
  void Undo() override;
  void Redo() override;

 private:
  std::vector<TOperation*> steps_;  // they stand below this one in the history, and leave it with this one
};
