/*
 * Keeps one caret at most, in the window shownIn: UpdateFakeCaret compares the wanted window and
 * place with the last ones and asks for repainting only after a change, and PaintFakeCaret then
 * inverts the caret during that painting.
 */
#include "ui/docwindow/FakeCaret.h"

#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"

namespace {

HWND shownIn = nullptr;
RECT shownAt;  // on the document's surface

bool IsWanted(const TDocForm& form) {
  const TDoc& doc = form.Doc;
  const HWND front = GetActiveWindow();
  const bool inDialog = front && App->MainForm && front != App->MainForm->ExistingHandle();
  return App->Active && inDialog && form.IsReady() && !form.HasFocus() && !doc.HasSelection() &&
         doc.SelectedShapes.IsEmpty() && !doc.PrintPreview;
}

}  // namespace

void UpdateFakeCaret(TDocForm* active) {
  const HWND window = active && IsWanted(*active) ? active->ExistingHandle() : nullptr;
  const RECT place = window ? active->Doc.GetCaretRect() : RECT{};
  if (window == shownIn && place == shownAt) return;
  shownAt = place;
  // The window left behind comes first, then the new one. IsWindow sorts out null and a window
  // destroyed meanwhile.
  for (const HWND changed : {std::exchange(shownIn, window), window}) {
    if (IsWindow(changed)) InvalidateRect(changed, nullptr, false);
  }
}

void PaintFakeCaret(const TDocForm& form, HDC dc) {
  if (shownIn && form.ExistingHandle() == shownIn) form.Doc.InvertCaret(dc);
}
