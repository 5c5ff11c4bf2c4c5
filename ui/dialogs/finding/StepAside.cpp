/*
 * Keeps a floating dialog from covering the caret. StepAside proposes heights for the dialog, and
 * for each one ScrollClearOf tries to bring the caret into the free part of the view, scrolling
 * back if it fails. All comparisons are made in screen coordinates, so the caret's place is
 * measured again after each scroll.
 */
#include "ui/dialogs/finding/StepAside.h"

#include "foundation/graphics/ScreenMeasures.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/Screen.h"

namespace {

// The caret's place on the screen, with about a word on either side, and a line above and below.
RECT GetPlaceOfCaret(const TDocEditing& doc, TDocForm& window) {
  const RECT caret = doc.GetCaretRect();
  const int height = caret.bottom - caret.top;
  const POINT corner = window.ClientToScreen(window.DocToViewPixels({caret.left, caret.top}));
  const int word = ScaleDialogUnit(100);
  return {corner.x - word, corner.y - height, corner.x + word, corner.y + 2 * height};
}

// Scrolls the caret out from under a window. False when it can show neither beside that, nor below or above it.
bool ScrollClearOf(const RECT& cover, TDocEditing& doc, TDocForm& window) {
  const RECT place = GetPlaceOfCaret(doc, window);
  const int32_t before = doc.ScrollY, line = (place.bottom - place.top) / 3;
  const int32_t top = window.ClientToScreen({0, window.ViewRect.top}).y;
  const int32_t bottom = window.ClientToScreen({0, window.ViewRect.bottom}).y;
  RECT common;
  const bool inView = place.top + line >= top && place.bottom - line <= bottom;
  if (inView && !IntersectRect(&common, &place, &cover)) return true;
  const std::pair<int32_t, int32_t> below{std::max(cover.bottom, top), bottom}, above{top, std::min(cover.top, bottom)};
  for (const auto& [from, to] : {below, above}) {
    // Offsets count from the original scroll position. With free space from 600 to 1000, a place
    // at 480 to 540 gives -120 and one ending at 1030 gives +30; one that fits gives 0.
    doc.ScrollToY(before + (place.bottom > to ? place.bottom - to : std::min(0, place.top - from)));
    const RECT now = GetPlaceOfCaret(doc, window);
    // The margins may be cut off here; the caret's own line has to fit.
    if (now.top + line >= from && now.bottom - line <= to) return true;
  }
  doc.ScrollToY(before);
  return false;
}

}  // namespace

int GetHeightBelowText(const TDocEditing& doc) {
  auto* window = dynamic_cast<TDocForm*>(doc.Window);
  if (!window) return 0;
  RECT outermost;
  GetWindowRect(GetAncestor(window->GetHandle(), GA_ROOT), &outermost);
  return outermost.bottom - window->ClientToScreen({0, window->ViewRect.bottom}).y;
}

void StepAside(TForm& dialog, TDocEditing& doc) {
  auto* window = dynamic_cast<TDocForm*>(doc.Window);
  if (!window) return;
  const RECT area = GetDialogArea(), now = dialog.GetBoundsRect();
  const int32_t title = GetSystemMetrics(SM_CYCAPTION), height = now.bottom - now.top;
  // The present height is tried first, then the top and the bottom of the area. If none works,
  // dialog and text stay where they were.
  for (const int32_t top : {now.top, area.top, area.bottom - height}) {
    if (!ScrollClearOf({now.left, top - title, now.right, top + height}, doc, *window)) continue;
    if (top != now.top) dialog.MoveTo(now.left, top);
    return;
  }
}
