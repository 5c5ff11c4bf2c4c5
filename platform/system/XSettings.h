// What an X11 desktop tells all programs of its settings, by a window of its own.
#pragma once

#include <functional>
#include <string>

std::string GetXSettingsTheme();  // "Adwaita-dark"; empty when nobody tells
int GetX11PixelsPerInch();        // at the scale of the desktop; 0 when nobody tells
void WatchXSettings(std::function<void()> changed);
