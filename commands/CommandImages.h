// For the toolbars, which draw the pictures of commands paler or stronger than menus do.
#pragma once

#include "commands/Commands.h"

constexpr int Opaque = 256;
bool DrawCommandImage(TCanvas& canvas, const RECT& box, int id, bool enabled, int opacity);
