// Makes and frees the managers that the whole program shares: fonts, colours, styles, tabs. StartGraphics runs first.
#pragma once

void InitGuiManagers();
void DoneGuiManagers();
