// What the mouse does on the document bar: it activates, selects, closes and reorders documents, and sizes the bar.
#include <algorithm>

#include "commands/Commands.h"
#include "commands/clipboard/ClipboardManager.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/text/Encoding.h"
#include "platform/DragDrop.h"
#include "platform/Look.h"
#include "shell/docbar/DocBar.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/FileCommandIds.h"
#include "ui/WindowCommandIds.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/Hints.h"

namespace {

constexpr int EdgeReach = 3, NarrowestSideBar = 60;  // pixels
constexpr int DragActivateDelay = 1000;              // milliseconds

constexpr const char* DropNotice =
    "Désolé, mais vous ne pouvez pas déposer d'objets sur un onglet de la barre des documents.\r\r"
    "Cependant, si vous amenez un objet au-dessus d'un onglet de la barre des documents et que vous l'y maintenez sans "
    "relâcher la pression sur le bouton de la souris pendant environ une seconde, la fenêtre de document "
    "correspondante s'affichera automatiquement. Vous pourrez alors glisser, puis déposer votre objet à l'intérieur de "
    "la fenêtre de document.";

// The document is made active first, and target has to live until the command has run.
void CloseDocument(TDoc& doc) {
  DocDispatcher().Activate(doc);
  const TCommandTarget target(&doc);
  ExecuteCommand(cmClose);
}

// A range adds everything between the active and the clicked document, in either direction, to
// what is already selected. Otherwise the clicked one is switched on or off.
void SelectDocuments(TDoc& clicked, bool range) {
  TDocDispatcher& documents = DocDispatcher();
  TList<TDoc*> selected = documents.Selected;
  const int active = documents.Docs.IndexOf(documents.Active), index = documents.Docs.IndexOf(&clicked);
  if (active < 0) return;
  if (range) {
    for (int i = std::min(active, index); i <= std::max(active, index); i++) selected.Add(documents.Docs[i]);
  } else {
    // With nothing selected the active document counts as selected, so a first Ctrl click on
    // another one gives two. On the active document itself it leaves none.
    if (selected.IsEmpty()) selected.Add(documents.Active);
    if (selected.Contains(&clicked))
      selected.Remove(&clicked);
    else
      selected.Add(&clicked);
  }
  documents.Select(selected);
}

}  // namespace

// The bar takes nothing, so it never lets a source think that its data were moved.
class TDocBar::TDragWatcher : public DropTarget {
 public:
  explicit TDragWatcher(TDocBar& bar) : bar_(bar) {}

  void DragEnter(DataObject&, DWORD keys, POINT point, DWORD& effect) override { DragOver(keys, point, effect); }
  void DragOver(DWORD, POINT point, DWORD& effect) override {
    // On entry effect holds what the source permits; on return it tells the source what would
    // happen here.
    const bool welcome = EditOptions.Flags & eoDragDrop && effect & (DROPEFFECT_COPY | DROPEFFECT_MOVE);
    const TDoc* doc = welcome ? bar_.DocOf(bar_.PartAt(bar_.ScreenToClient(point))) : nullptr;
    effect = doc ? DROPEFFECT_COPY : DROPEFFECT_NONE;
    // Within the same button the timer goes on running, otherwise each small movement would start
    // the delay anew.
    if (doc && doc->Serial == bar_.dragOverDoc_) return;
    DragLeave();
    // The serial number is kept rather than the pointer, since the document may be closed before
    // the timer fires.
    if (doc) bar_.dragOverDoc_ = doc->Serial;
    if (doc && doc != ActiveDocument()) SetTimer(bar_.GetHandle(), DragActivateTimer, DragActivateDelay, nullptr);
  }
  void DragLeave() override {
    KillTimer(bar_.GetHandle(), DragActivateTimer);
    bar_.dragOverDoc_ = -1;
  }
  void Drop(DataObject& data, DWORD, POINT, DWORD& effect) override {
    // Stops the timer, or the document would still come to the front after the drop.
    DragLeave();
    effect = DROPEFFECT_NONE;
    // The source is still waiting for this call to return, so the notice is left for later.
    // Dropped files get none.
    if (EditOptions.Flags & eoDragDrop && !HasFormat(data, CF_HDROP)) MainForm().TellLater({DropNotice, bkInformation});
  }

 private:
  TDocBar& bar_;
};

void TDocBar::CreateWnd() {
  TCustomControl::CreateWnd();
  // The watcher outlives the window and is made once, but each new window handle has to be
  // registered again.
  if (!dropTarget_) dropTarget_ = std::make_unique<TDragWatcher>(*this);
  RegisterDragDrop(ExistingHandle(), dropTarget_.get());
}

void TDocBar::DestroyWindowHandle() {
  // Must come before the base call, while the handle is still valid.
  RevokeDragDrop(ExistingHandle());
  TCustomControl::DestroyWindowHandle();
}

TPopupMenu* TDocBar::GetPopupMenu() { return &MainForm().EnsurePopupMenu("DOCBAR"); }

void TDocBar::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_CANCELMODE:
      EndPress();
      break;
    case WM_RBUTTONDOWN:
      // The right button breaks off a press or drag of the left one.
      EndPress();
      // The menu is about the document that it opens on.
      if (TDoc* doc = CustomizingToolbars ? nullptr : DocOf(PartAt(message.Point()))) DocDispatcher().Activate(*doc);
      break;
    case CM_MOUSE_LEAVE:
      SetHot({});
      break;
    case WM_TIMER:
      // Windows timers repeat, and this one is to act once.
      KillTimer(GetHandle(), DragActivateTimer);
      // Goes through a copy of the list, because activating a document may change the original. If
      // the document has been closed meanwhile, no serial number matches and nothing is activated.
      for (TDoc* doc : TList<TDoc*>(DocDispatcher().Docs)) {
        const TMuteScope mute;
        if (doc->Serial == dragOverDoc_) DocDispatcher().Activate(*doc);
      }
      return MainForm().UpdateUI();
    case CM_HINT_SHOW: {
      THintInfo& info = *message.Object<THintInfo>();
      const TPart part = PartAt(info.MouseAt);
      const TDoc* doc = DocOf(part);
      info.HintText = part.Kind == TPart::Close ? "Fermer" : doc ? WideToUtf8(doc->FileName) : "";
      // Gives the button and the close box of each document their own number, so that the hint
      // changes between them: document 3 has 7 and 8. Parts without a document give -1.
      info.Identity = 1 + 2 * part.Index + (part.Kind == TPart::Close);
      info.AskAgainAfter = 200;
      // A result other than zero keeps the hint from showing.
      message.Result = info.HintText.empty();
      return;
    }
  }
  TCustomControl::Dispatch(message);
}

// --- What lies where

TDocBar::TPart TDocBar::PartAt(POINT point) const {
  // The edge towards the documents is the one that can be dragged, and fromEdge is the distance
  // from it. The extra bar and a bar among the toolbars have no such edge and get -1.
  const TAlign align = isExtra_ ? alNone : GetAlign();
  const int fromEdge = align == alTop      ? GetHeight() - 1 - point.y
                       : align == alBottom ? point.y
                       : align == alLeft   ? GetWidth() - 1 - point.x
                       : align == alRight  ? point.x
                                           : -1;
  // Tested before the buttons, so the edge wins where they touch. Negative values also occur when
  // the mouse is captured and has left the bar.
  if (fromEdge >= 0 && fromEdge < LookPixels(EdgeReach)) return {TPart::Edge};
  for (int index = layout_.First; index < layout_.End(); index++) {
    const RECT button = GetButtonRect(index), close = GetCloseRect(index);
    if (PtInRect(&button, point)) return {PtInRect(&close, point) ? TPart::Close : TPart::Button, index};
  }
  return {PtInRect(&layout_.Back, point)      ? TPart::Back
          : PtInRect(&layout_.Forward, point) ? TPart::Forward
          : PtInRect(&layout_.More, point)    ? TPart::More
                                              : TPart::None};
}

// Documents may have come or gone since the bar was drawn.
TDoc* TDocBar::DocOf(const TPart& part) const {
  const TList<TDoc*>& docs = DocDispatcher().Docs;
  // An index is used only while the list is as long as buttons_; otherwise the result is null,
  // which callers have to expect.
  return part.Index >= 0 && docs.Count() == std::ssize(buttons_) ? docs[part.Index] : nullptr;
}

void TDocBar::SetHot(const TPart& part) {
  if (std::exchange(hot_, part) != part) Invalidate();
}

// --- Clicks

void TDocBar::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button != mbLeft || CustomizingToolbars) return;
  // Kept so that MouseMove can tell a drag from a click with a slightly unsteady hand.
  pressPoint_ = {x, y};
  hot_ = pressed_ = PartAt(pressPoint_);
  Invalidate();
  TDoc* doc = pressed_.Kind == TPart::Button ? DocOf(pressed_) : nullptr;
  if (!doc || (shift & (ssDouble | ssShift | ssCtrl)) != ssDouble || !(ViewOptions.Flags & voDoubleClickSaves)) return;
  // Ends the press before saving, so the release that follows finds nothing pressed and does not
  // count as a click.
  EndPress();
  const TCommandTarget target(doc);
  ExecuteCommand(cmSave);
}

void TDocBar::MouseMove(TShiftState, int x, int y) {
  if (CustomizingToolbars) return;
  if (pressed_.Kind == TPart::Edge) return SizeTo({x, y});
  // Once the pointer has passed the system's drag distance, dragging_ stays on even if it comes
  // back. Only a document's button can be dragged, not its close box.
  dragging_ |= pressed_.Kind == TPart::Button && (std::abs(x - pressPoint_.x) >= GetSystemMetrics(SM_CXDRAG) ||
                                                  std::abs(y - pressPoint_.y) >= GetSystemMetrics(SM_CYDRAG));
  if (dragging_) return DragButton({x, y});
  SetHot(PartAt({x, y}));
  const int pointer = hot_.Kind != TPart::Edge ? crArrow : RunsDown() ? crSizeWE : crSizeNS;
  if (pointer != GetCursor()) SetControlCursor(*this, pointer);
}

void TDocBar::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  if (button != mbLeft) return;
  if (dragging_) return DropButton({x, y});
  // Copied because EndPress clears pressed_. The click counts only if the button is released over
  // the part where it was pressed.
  const TPart part = pressed_;
  EndPress();
  if (PartAt({x, y}) == part) ClickOn(part, shift);
}

// Every press ends here, whether by click, drop, cancel or a change in the number of documents. It
// may be called with nothing pressed, and it clears the mark on both bars.
void TDocBar::EndPress() {
  if (std::exchange(dragging_, false)) SetControlCursor(*this, crArrow);
  pressed_ = {};
  ShowMark(std::nullopt);
  Invalidate();
}

void TDocBar::ClickOn(const TPart& part, TShiftState shift) {
  if (part.Kind == TPart::Back || part.Kind == TPart::Forward) return Scroll(part.Kind == TPart::Back ? -1 : 1);
  if (part.Kind == TPart::More) {
    ExecuteCommand(cmChooseWindow);
    return;
  }
  TDoc* doc = DocOf(part);
  if (!doc) return;
  if (part.Kind == TPart::Close) return CloseDocument(*doc);
  // Selecting has to come before activating, as a range starts from the document that is active
  // until then.
  if (shift & (ssShift | ssCtrl)) SelectDocuments(*doc, shift & ssShift);
  DocDispatcher().Activate(*doc);
  DocDispatcher().FormOf(*doc).SetFocus();
}

// The bar scrolls by all buttons that show but one.
void TDocBar::Scroll(int direction) {
  // Arrange clears hot_, but the pointer still rests on the arrow, so it is put back afterwards.
  const TPart hot = hot_;
  // With 9 buttons showing it moves by 8. The result may lie outside the list; Arrange brings it
  // into range.
  layout_.First += direction * std::max(1, static_cast<int>(layout_.Buttons.size()) - 1);
  Arrange(false);
  hot_ = hot;
}

void TDocBar::SizeTo(POINT point) {
  const TAlign align = GetAlign();
  // Measured from the outer edge of the bar, which stays in place, to the pointer.
  const int thickness = align == alTop      ? point.y
                        : align == alBottom ? GetHeight() - point.y
                        : align == alLeft   ? point.x
                                            : GetWidth() - point.x;
  const TViewOptions before = ViewOptions;
  if (RunsDown() && !HasTurnedButtons()) {
    const RECT screen = GetScreenRect();
    // Limited to a third of the screen, then stored for 96 pixels per inch: 300 pixels at 144
    // become 200. The lower limit is applied to the stored value.
    const int width = MulDiv(std::min<int>(thickness, (screen.right - screen.left) / 3), 96, Look().PixelsPerInch);
    ViewOptions.DocBarWidth = std::max(NarrowestSideBar, width);
  } else {
    ViewOptions.DocBarRows = static_cast<uint8_t>(GetDocBarRows(thickness));
  }
  // Most movements change neither value, above all when sizing goes by whole rows, and then the
  // interface is left alone.
  if (ViewOptions.DocBarRows != before.DocBarRows || ViewOptions.DocBarWidth != before.DocBarWidth)
    MainForm().UpdateUI();
}

// --- A button is dragged: along the bar it moves, far off it closes its document

// The place is in the nearest row: before the first button whose middle lies beyond the point, else behind the last.
std::optional<TDocBar::TInsertPoint> TDocBar::FindInsertPoint(POINT point) {
  const RECT client = GetClientRect();
  if (!GetVisible() || !PtInRect(&client, point) || layout_.Buttons.empty()) return std::nullopt;
  TDocBarLayout rows = layout_;
  // A bar that runs down is treated as one that runs across, by swapping x and y in a copy of the
  // layout and in the point.
  if (RunsDown()) rows.Transpose(), std::swap(point.x, point.y);
  // Twice the distance from the middle of the button, which avoids halves.
  const auto distance = [&](const RECT& rect) { return std::abs(rect.top + rect.bottom - 2 * point.y); };
  const RECT row = std::ranges::min(rows.Buttons, {}, distance);
  int index = 0, x = 0;
  for (int i = rows.First; i < rows.End(); i++) {
    const RECT& rect = rows.Buttons[static_cast<size_t>(i - rows.First)];
    if (rect.top != row.top) continue;
    // With buttons from 0 to 100 and 100 to 200, x = 120 is past the first middle and before the
    // second. That gives index 1 and a mark at 100.
    const bool before = 2 * point.x < rect.left + rect.right;
    index = before ? i : i + 1;
    x = before ? rect.left : rect.right;
    if (before) break;
  }
  const int line = Look().Line;
  return TInsertPoint{
      this, index,
      RunsDown() ? RECT{row.top, x - line, row.bottom, x + line} : RECT{x - line, row.top, x + line, row.bottom}};
}

// A margin of twice the drag distance lies around the bar, so that slipping off it slightly does
// not close the document. A hidden bar counts as far away.
bool TDocBar::IsFarOutside(POINT point) {
  RECT near = GetClientRect();
  InflateRect(&near, 2 * GetSystemMetrics(SM_CXDRAG), 2 * GetSystemMetrics(SM_CYDRAG));
  return !GetVisible() || !PtInRect(&near, point);
}

// Before itself and behind itself are the same place: for button 2 these are 2 and 3. In a sorted
// bar nothing can be moved by hand.
bool TDocBar::WouldMove(const TInsertPoint& place) const {
  return !(ViewOptions.Flags & voSortDocBar) && place.Index != pressed_.Index && place.Index != pressed_.Index + 1;
}

// The point is in pixels of this bar, where the press began, and is converted for the partner. A
// place on either bar rules out closing, even if the button would not move there. To close, the
// point must be far from both.
TDocBar::TDragResult TDocBar::TrackButton(POINT point) {
  const POINT other = partner_ ? partner_->ScreenToClient(ClientToScreen(point)) : point;
  std::optional<TInsertPoint> place = FindInsertPoint(point);
  if (!place && partner_) place = partner_->FindInsertPoint(other);
  if (place) return {.Move = WouldMove(*place) ? place : std::nullopt};
  return {.Closes = IsFarOutside(point) && (!partner_ || partner_->IsFarOutside(other))};
}

void TDocBar::ShowMark(const std::optional<TInsertPoint>& place) {
  for (TDocBar* bar : {this, partner_}) {
    const RECT mark = place && place->Bar == bar ? place->Mark : RECT{};
    // partner_ may be null, so the pointer is tested first. Each bar repaints only if its own mark
    // changed.
    if (bar && std::exchange(bar->mark_, mark) != mark) bar->Invalidate();
  }
}

void TDocBar::DragButton(POINT point) {
  const TDragResult result = TrackButton(point);
  ShowMark(result.Move);
  SetHot({});
  SetControlCursor(*this, result.Move ? crDragText : result.Closes ? crDragRmv : crNo);
}

void TDocBar::DropButton(POINT point) {
  // Both the result and the index depend on pressed_, so they have to be read before EndPress
  // clears it.
  const TDragResult result = TrackButton(point);
  const int from = pressed_.Index;
  TDoc* doc = DocOf(pressed_);
  EndPress();
  if (doc && result.Closes) return CloseDocument(*doc);
  if (!doc || !result.Move) return;
  TDocDispatcher& documents = DocDispatcher();
  documents.Docs.Remove(doc);
  // Removing the document moves those behind it forward by one. From 1 to place 4 it is therefore
  // inserted at 3, while from 4 to place 1 it goes in at 1.
  documents.Docs.Insert(result.Move->Index - (from < result.Move->Index), doc);
  documents.Select(documents.Selected);
  MainForm().UpdateUI();
}
