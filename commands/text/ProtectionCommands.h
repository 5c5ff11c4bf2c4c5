// What the commands for protected ranges ask of the control board.
#pragma once

#include <functional>

#include "foundation/containers/List.h"

class TDoc;
class TField;

// The control board sets this. It gives those of the document's ProtectedMarks that are chosen there.
extern std::function<TList<TField*>(TDoc& doc)> ChosenProtectedMarks;
