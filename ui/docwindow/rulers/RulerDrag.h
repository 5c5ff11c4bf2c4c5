// A margin, an indent, a tab stop or a gap between columns, while it is dragged on a ruler. Only the ruler's state
// changes on the way; the document does when the button is released, in one step.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ui/docwindow/rulers/RulerFace.h"

class TRulerDrag {
 public:
  // Null for a zone that can't be dragged. State and marks are those of the ruler.
  static std::unique_ptr<TRulerDrag> Start(const TRulerHit& hit, TRulerState& state, TRulerMarks& marks);
  virtual ~TRulerDrag() = default;

  // place: where the exact line is wanted; onRuler: the mouse has not left it sideways.
  virtual void MoveTo(int place, bool onRuler) = 0;
  virtual void Commit(TDoc& doc) const = 0;  // nothing, when all is as it was

  struct TFeedback {
    std::vector<int> Lines;  // across the text: the main one, then fainter ones. None while a tab stop would go
    std::string Text;
    bool operator==(const TFeedback&) const = default;
  };
  virtual TFeedback GetFeedback() const = 0;
  virtual int GetSound() const = 0;  // at each change
};

void SetTabStops(TDoc& doc, TTabTable stops);  // of the selection, in any order; added where they differ
