// A document window that fills its frame has no title bar; its buttons stand at the end of the frame's menu bar.
#pragma once

#include "platform/user/Window.h"

bool IsActiveDocument(const Window& window);
// Whether one that was minimized was maximized before; documents are so together with the active one.
bool ComesBackMaximized(const Window& window);
int DocumentButtonsWidth(Window& frame);  // 0 while no document fills the frame
void DrawDocumentButtons(Window& frame, HDC dc, int barHeight);
bool PressDocumentButton(Window& frame, QPoint screen);  // false when the point is on none
