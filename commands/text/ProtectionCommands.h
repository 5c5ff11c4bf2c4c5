// What the commands for protected ranges ask of the control board.
#pragma once

#include <functional>

#include "foundation/containers/List.h"

class TDoc;
class TField;

// Those of the document's ProtectedMarks that are chosen on the control board, which sets this.
extern std::function<TList<TField*>(TDoc& doc)> ChosenProtectedMarks;
