// Two documents that share the main window half and half, to be compared. They have one zoom and scroll together.
#pragma once

#include <cstdint>

class TDoc;

bool IsSideBySide();
TDoc* GetSideBySideDoc(int side);             // 0 left or above, 1 the other; null while the mode is off
TDoc* GetSideBySidePartner(const TDoc& doc);  // null for a document that is not one of the two

// With two nulls the mode ends, and the windows get back their places and zooms.
void CompareSideBySide(TDoc* first, TDoc* second);
void ArrangeSideBySide();  // the same two again: the room or the direction has changed
void SwapSideBySide();

void TieSideBySideScrolling();  // from now on they keep the distance that they have
// At idle time: when one of the two was scrolled or zoomed, the other follows; both follow the main window's size.
void SyncSideBySide();
