// What the commands for the windows of documents ask of the dialogs.
#pragma once

#include <string_view>

class TDoc;

// Given by the dialogs. Null when the user gave up.
extern TDoc* (*ChooseOpenDocument)(std::string_view title, const TDoc* leftOut);
