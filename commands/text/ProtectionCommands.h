// Protected ranges: a selection that is kept, and stays with its text.
#pragma once

#include <functional>

#include "foundation/containers/List.h"

class TDoc;
class TField;

// Those of the document's ProtectedMarks that are chosen on the control board, which sets this.
extern std::function<TList<TField*>(TDoc& doc)> ChosenProtectedMarks;
