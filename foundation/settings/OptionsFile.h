// How each option record stands in the settings file: its section, and the names, limits and order of its values.
#pragma once

#include "foundation/settings/Options.h"

class TSettingsStorage;

// All records but those with files of their own (colours, dates, overused words, documents). The screen's size in
// pixels at 96 to the inch decides some defaults.
void ReadOptions(TSettingsStorage& storage, TGlobalDynamicOptions& options, SIZE screen);
TReloadOptions ReadSession(TSettingsStorage& storage);
void WriteSession(TSettingsStorage& file, TReloadOptions session);
void ReadFavoriteFonts(TSettingsStorage& storage);  // into the font manager, which is made after the options are read
void WriteOptions(TSettingsStorage& file, const TGlobalDynamicOptions& options, SIZE screen);
