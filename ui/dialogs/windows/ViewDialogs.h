// The dialogs of the view commands; see CommandHost.h for what they take.
#pragma once

#include <cstdint>

class TDoc;

bool AskZoom(TDoc& doc, int& zoomMode, int& percent);
bool EditSpotOptions(uint16_t& flags, int32_t& height);

void AddObjectChooserCommand();
