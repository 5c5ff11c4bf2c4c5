// Formats that are made from what each paragraph has: for selections whose paragraphs differ in it.
#pragma once

#include <functional>

#include "editing/DocEditing.h"

class TTabTable;

// Within an action. Each run of selected paragraphs that are equal in the property gets what is made from its value.
void FormatParRuns(TDocEditing& doc, TParProp prop, const std::function<TParFormat(int32_t value)>& make);

// Adds stops to those that each of the selected paragraphs has. An Unset interval of the default stops stays.
void AddTabStops(TDocEditing& doc, const TTabTable& stops, int32_t interval);
