// The commands for the windows of documents inside the main window.
#pragma once

#include <string_view>

class TDoc;

// Given by the dialogs. Null when the user gave up.
extern TDoc* (*ChooseOpenDocument)(std::string_view title, const TDoc* leftOut);
