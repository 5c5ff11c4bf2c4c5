// Children that keep to an edge of their parent: top and bottom first, left and right between them, the rest for one
// that fills it.
#include "foundation/core/ValueScope.h"
#include "ui/framework/core/WinControl.h"

namespace {

// Whether a comes before b on its edge.
bool Precedes(const TControl* a, const TControl* b, TAlign align) {
  switch (align) {
    case alTop:
      return a->GetTop() < b->GetTop();
    case alBottom:
      return a->GetTop() + a->GetHeight() > b->GetTop() + b->GetHeight();
    case alLeft:
      return a->GetLeft() < b->GetLeft();
    case alRight:
      return a->GetLeft() + a->GetWidth() > b->GetLeft() + b->GetWidth();
    default:
      return false;
  }
}

// Gives the control its strip of rect, and takes the strip away from rect.
void Place(TControl* control, RECT& rect) {
  const TAlign align = control->GetAlign();
  if (align == alClient && IsRectEmpty(&rect)) return;
  int left = rect.left, top = rect.top, width = rect.right - rect.left, height = rect.bottom - rect.top;
  if (width < 0 || align == alLeft || align == alRight) width = control->GetWidth();
  if (height < 0 || align == alTop || align == alBottom) height = control->GetHeight();
  switch (align) {
    case alTop:
      rect.top += height;
      break;
    case alBottom:
      top = rect.bottom -= height;
      break;
    case alLeft:
      rect.left += width;
      break;
    case alRight:
      left = rect.right -= width;
      break;
    default:
      break;
  }
  control->SetBounds(left, top, width, height);
}

}  // namespace

void TWinControl::AlignControls(TControl* moved, RECT& rect) {
  std::vector<TControl*> last;  // placed when all others are
  for (const TAlign align : {alTop, alBottom, alLeft, alRight, alClient}) {
    std::vector<TControl*> pass;
    const auto insert = [&](TControl* control) {
      if (control->GetAlign() != align || !control->GetVisible()) return;
      auto& list = control->StateFlags & stAlignLast ? last : pass;
      list.insert(std::find_if(list.begin(), list.end(), [&](auto* other) { return Precedes(control, other, align); }),
                  control);
    };
    // First the one that has just been moved: it wins against its equals.
    if (moved) insert(moved);
    for (int i = 0; i < GetControlCount(); ++i) {
      if (GetControl(i) != moved) insert(GetControl(i));
    }
    for (TControl* control : pass) Place(control, rect);
  }
  for (TControl* control : last) Place(control, rect);
}

void TWinControl::RealignFor(TControl* moved) {
  if (!handle_ || IsDestroying()) return;
  if (alignLock_) {
    StateFlags |= stAlignRequested;
    return;
  }
  const TValueScope locked(alignLock_, 1);
  RECT rect = GetClientRect();
  AlignControls(moved, rect);
  StateFlags &= static_cast<uint16_t>(~stAlignRequested);
}

void TWinControl::EnableAlign() {
  if (--alignLock_ == 0 && StateFlags & stAlignRequested) Realign();
}
