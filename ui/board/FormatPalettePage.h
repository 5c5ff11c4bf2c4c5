// The page of the format palette: its templates as they look, to be applied, added, changed and put in order.
#pragma once

void InstallFormatPalettePage();
