/*
 * Decides whether and where the document bar shows, and paints it. Refresh copies the state of the
 * open documents into buttons_, then docks the bar at an edge or fits it among the toolbars.
 * Arrange turns that copy and the bar's size into layout_, which painting and the mouse code read,
 * so a change to either has to be followed by Arrange. The main bar and its extra bar point at
 * each other through partner_, and the extra one continues where the main one ends.
 */
#include "shell/docbar/DocBar.h"

#include <algorithm>

#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/ToolbarManager.h"
#include "document/model/StateFlags.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/DragDrop.h"
#include "platform/FileIcons.h"
#include "platform/Look.h"
#include "platform/Nls.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/statusbar/StatusBar.h"
#include "shell/window/MainForm.h"
#include "ui/EditCommandIds.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int IconSize = 16, CloseSize = 14, MostExtraRows = 15;
constexpr TAlign Aligns[] = {alNone, alTop, alBottom, alLeft, alRight};  // by TDocBarPlace

// Reorders the dispatcher's own list, so the order of documents changes everywhere that list is
// used. The stable sort keeps files of equal name in their former order, and a result below
// CSTR_EQUAL means that the first name sorts before the second.
void SortDocuments() {
  TList<TDoc*>& docs = DocDispatcher().Docs;
  std::stable_sort(docs.begin(), docs.end(), [](const TDoc* a, const TDoc* b) {
    return CompareStringW(UserLocale, NORM_IGNORECASE, ExtractFileName(a->FileName), ExtractFileName(b->FileName)) <
           CSTR_EQUAL;
  });
}

}  // namespace

// A given mainBar makes this the extra bar, with that bar as its partner. A main bar starts
// without a partner and gets one in PlaceAmongToolbars. Both stay hidden until they are placed.
TDocBar::TDocBar(TWinControl* form, TDocBar* mainBar) : TCustomControl(form), isExtra_(mainBar), partner_(mainBar) {
  StyleFlags = csOpaque | csCaptureMouse | csDoubleClicks;
  NoEraseBackground = true;
  SetVisible(false);
  SetParent(form);
}

TDocBar::~TDocBar() {
  // Overrides of this class no longer run from a base destructor, so the registration is undone
  // here, while dropTarget_ still exists.
  if (ExistingHandle()) RevokeDragDrop(ExistingHandle());
}

// --- Where it lies

bool TDocBar::IsWanted() {
  // A single document hides the bar if the option says so, except while toolbars are being
  // customized.
  const bool alone = ViewOptions.Flags & voHideDocBarForOne && DocDispatcher().Docs.Count() < 2 && !CustomizingToolbars;
  // Among the toolbars the bar gives way to customizing; at an edge it is full screen that can
  // hide it.
  const bool room = ViewOptions.DocBarPlace == dpToolbars ? !CustomizingToolbars : !HiddenByFullScreen(feDocBar);
  return ViewOptions.DocBarShown && ActiveDocument() && !alone && room;
}

bool TDocBar::IsAmongToolbars() { return IsWanted() && ViewOptions.DocBarPlace == dpToolbars; }
// Relies on dpLeft and dpRight being the last values of TDocBarPlace.
bool TDocBar::RunsDown() const { return ViewOptions.DocBarPlace >= dpLeft; }
bool TDocBar::HasTurnedButtons() const { return RunsDown() && !(ViewOptions.Flags & voLevelDocButtons); }

// The order matters: sorting comes before TakeDocuments because buttons take their order from the
// list, and placing comes last because PlaceAmongToolbars compares buttons_ with layout_.
void TDocBar::Refresh() {
  if (!IsAmongToolbars() && partner_) partner_->Hide();
  if (!IsWanted()) return Hide();
  if (ViewOptions.Flags & voSortDocBar) SortDocuments();
  TakeDocuments();
  if (IsAmongToolbars())
    PlaceAmongToolbars();
  else
    Dock();
}

// The bar stands on the inner side of the toolbars and the status bar.
void TDocBar::Dock() {
  TMainForm& form = MainForm();
  const TAlign align = Aligns[ViewOptions.DocBarPlace];
  const bool last =
      !RunsDown() && !(ViewOptions.Flags & voWideDocBar);  // it leaves the corners to what is at the sides
  // Level buttons at a side have a width of their own in DocBarWidth. Otherwise the thickness
  // follows from the number of rows, also for turned buttons, whose rows stand upright.
  const int thickness = RunsDown() && !HasTurnedButtons() ? LookPixels(ViewOptions.DocBarWidth)
                                                          : GetDocBarThickness(ViewOptions.DocBarRows);
  RECT room = form.GetClientRect();
  // Only a visible neighbour at the same edge pushes the bar inwards. With toolbars at the top
  // that end at 60 and a thickness of 30, the bar gets top 60 and bottom 90.
  for (TControl* outer : std::initializer_list<TControl*>{form.CommandBars, form.StatusBar}) {
    if (!outer->GetVisible() || outer->GetAlign() != align) continue;
    const RECT bounds = outer->GetBoundsRect();
    if (align == alTop) room.top = bounds.bottom;
    if (align == alBottom) room.bottom = bounds.top;
    if (align == alLeft) room.left = bounds.right;
    if (align == alRight) room.right = bounds.left;
  }
  if (align == alTop) room.bottom = room.top + thickness;
  if (align == alBottom) room.top = room.bottom - thickness;
  if (align == alLeft) room.right = room.left + thickness;
  if (align == alRight) room.left = room.right - thickness;
  // Only the two edges across the bar are compared, as its length is left to the alignment.
  // Refresh comes often, and returning here spares the form a new alignment each time.
  const RECT now = GetBoundsRect();
  const bool placed =
      RunsDown() ? now.left == room.left && now.right == room.right : now.top == room.top && now.bottom == room.bottom;
  if (placed && GetVisible() && GetAlign() == align && bool(StateFlags & stAlignLast) == last) return;
  // Parent, flag, alignment and bounds change one after the other; the form is kept from aligning
  // its controls in between.
  form.DisableAlign();
  SetParent(&form);
  StateFlags = static_cast<uint16_t>(last ? StateFlags | stAlignLast : StateFlags & ~stAlignLast);
  SetAlign(align);
  SetBoundsRect(room);
  Show();
  form.Realign();
  form.EnableAlign();
  // SetBounds arranges only when the size changes, so this covers a new place of equal size. It
  // also brings the active document into view.
  Arrange(true);
}

void TDocBar::PlaceAmongToolbars() {
  TMainForm& form = MainForm();
  // An empty rectangle means that the toolbars have no room for the bar. It is then hidden, and
  // the extra bar takes all documents.
  const RECT place = form.CommandBars->GetDocumentsRect();
  SetAlign(alNone);
  if (GetParent() != form.CommandBars) SetParent(form.CommandBars);
  if (!IsRectEmpty(&place)) SetBoundsRect(place);
  SetVisible(!IsRectEmpty(&place));
  BringToFront();

  // Documents are left over if this bar is hidden or its layout ends before the last one. With 10
  // documents and End() at 6, the extra bar starts with document 6.
  const bool more = form.CommandBars->GetVisible() && (!GetVisible() || layout_.End() < std::ssize(buttons_));
  if (!more) {
    if (partner_) partner_->Hide();
    return;
  }
  // The extra bar is made when first needed and from then on only shown and hidden.
  if (!partner_) partner_ = new TDocBar(&form, this);
  TDocBar& extra = *partner_;
  // Toolbars at the top take up their height first, so the extra bar is put below them.
  const int top = form.CommandBars->GetAlign() == alTop ? form.CommandBars->GetHeight() : 0;
  form.DisableAlign();
  extra.StateFlags |= stAlignLast;
  extra.SetAlign(alTop);
  extra.TakeDocuments();
  extra.SetTop(top);
  extra.Show();
  form.EnableAlign();
  // Where this bar ends can change while the extra bar's own copy of the documents does not, and
  // then its TakeDocuments returns early. So it is arranged here in any case, before its height is
  // read from the result.
  extra.Arrange(false);
  // Some document is left over at this point and the grid has at least one row and column, so
  // there is a last button to measure.
  const RECT& lowest = IsRectEmpty(&extra.layout_.More) ? extra.layout_.Buttons.back() : extra.layout_.More;
  extra.SetHeight(lowest.bottom + LookPixels(2) + Look().Line);
}

void TDocBar::TakeDocuments() {
  std::vector<TButtonState> now;
  for (TDoc* doc : DocDispatcher().Docs) {
    now.push_back({doc->FileName, doc == ActiveDocument(), doc->Modified, DocDispatcher().Selected.Contains(doc),
                   doc->StateFlags[sfClipNotesDoc]});
  }
  // Rows take the low four bits, the place the next four and the flags the rest: place 2 with 3
  // rows gives 0x23 in the low byte. DocBarWidth is not included, since a new width reaches
  // Arrange through Dock.
  const uint32_t options = ViewOptions.Flags << 8 | uint32_t{ViewOptions.DocBarPlace} << 4 | ViewOptions.DocBarRows;
  // The exchange stands first so that options_ is renewed even when the documents differ too.
  if (std::exchange(options_, options) == options && now == buttons_) return;
  // pressed_ holds an index, which could mean another document once the number of documents has
  // changed.
  if (now.size() != buttons_.size()) EndPress();
  const auto active = [](const auto& buttons) {
    return std::ranges::find(buttons, true, &TButtonState::Active) - buttons.begin();
  };
  // The active document is scrolled into view only if its position or the number of documents
  // changed. A mere change of the modified mark leaves the bar where the user scrolled it.
  const bool other = active(now) != active(buttons_) || now.size() != buttons_.size();
  buttons_ = std::move(now);
  Arrange(other);
}

// Moving the bar needs no new layout, because the rectangles are relative to the bar itself.
void TDocBar::SetBounds(int left, int top, int width, int height) {
  const bool sized = width != GetWidth() || height != GetHeight();
  TCustomControl::SetBounds(left, top, width, height);
  if (sized && !IsDestroying()) Arrange(true);
}

void TDocBar::Arrange(bool showActive) {
  const auto active = std::ranges::find(buttons_, true, &TButtonState::Active);
  // Starts from the present scroll position; the functions for rows and columns bring it into
  // range.
  TDocBarContent content{static_cast<int>(buttons_.size()), layout_.First};
  if (showActive && active != buttons_.end()) content.Kept = static_cast<int>(active - buttons_.begin());
  if (ViewOptions.DocBarPlace == dpToolbars) {
    const TBarMetrics metrics = GetToolbarManager().CurrentSettings().GetMetrics();
    const int row = metrics.Button + metrics.Gap;
    // The extra bar may fill half the window: 900 pixels with rows of 26 would give 17, which is
    // cut to 15. The main bar can get 0 rows and then shows no button.
    const int rows =
        isExtra_ ? std::clamp(MainForm().GetClientHeight() / 2 / row, 1, MostExtraRows) : GetHeight() / row;
    // The main bar begins with the first document and the extra bar with the first one that the
    // main bar leaves out. So the main bar has to be arranged first.
    content.First = isExtra_ && partner_->GetVisible() ? partner_->layout_.End() : 0;
    layout_ = ArrangeDocGrid(GetWidth(), rows, metrics.Button, metrics.Gap, isExtra_, content);
  } else if (RunsDown() && !HasTurnedButtons()) {
    layout_ = ArrangeDocColumn({GetWidth(), GetHeight()}, content);
  } else {
    const bool centred = ViewOptions.Flags & voCenterDocButtons;
    // Turned buttons are computed as level rows along the height, then x and y are swapped.
    layout_ = ArrangeDocRows(RunsDown() ? GetHeight() : GetWidth(), ViewOptions.DocBarRows, centred, content);
    if (RunsDown()) layout_.Transpose();
  }
  // Another part may now lie under the pointer. The next mouse move finds it.
  hot_ = {};
  Invalidate();
}

// The inset comes from the shorter side, so the same sum fits level and turned buttons. At 96
// pixels per inch a button of 120 by 26 has an inset of 6, and its square spans 100 to 114 and 6
// to 20.
RECT TDocBar::GetCloseRect(int index) const {
  const RECT button = GetButtonRect(index);
  const int size = LookPixels(CloseSize);
  const int inset = (std::min(button.right - button.left, button.bottom - button.top) - size) / 2;
  return {button.right - inset - size, button.bottom - inset - size, button.right - inset, button.bottom - inset};
}

// --- How it looks

void TDocBar::Paint() {
  Canvas.FillRectWithColor(Look().Window, GetClientRect());
  PaintEdges();
  for (int index = layout_.First; index < layout_.End(); index++) PaintButton(index);

  const HDC dc = Canvas.GetHandle();
  // Returns the colour for the sign and, on the way, paints the face of a hot or pressed part. As
  // an argument it is evaluated before the drawing call, so the sign ends up on top of the face.
  const auto face = [&](const RECT& rect, TPart part, bool enabled) {
    if (enabled && hot_ == part) DrawFlatFace(dc, rect, pressed_ == part ? lsPressed : lsHot);
    return enabled ? Look().Text : Look().GrayText;
  };
  if (!IsRectEmpty(&layout_.Back)) {
    DrawArrow(dc, layout_.Back, RunsDown() ? arUp : arLeft, face(layout_.Back, {TPart::Back}, layout_.First > 0));
    DrawArrow(dc, layout_.Forward, RunsDown() ? arDown : arRight,
              face(layout_.Forward, {TPart::Forward}, layout_.End() < std::ssize(buttons_)));
  }
  if (RECT rect = layout_.More; !IsRectEmpty(&rect)) {
    const std::u16string caption = u"Plus...";
    const COLORREF color = face(rect, {TPart::More}, true);
    Canvas.Font = Font;
    // PaintCaption starts at the left edge, so that edge is moved to centre the text. The font has
    // to be set before measuring.
    rect.left = (rect.left + rect.right - Canvas.TextWidthW(caption)) / 2;
    PaintCaption(rect, caption, color);
  }
  // Painted last, so that the buttons do not cover it.
  if (!IsRectEmpty(&mark_)) Canvas.FillRectWithColor(Look().Accent, mark_);
}

// A line towards the documents.
void TDocBar::PaintEdges() {
  RECT line = GetClientRect();
  const TAlign align = GetAlign();
  if (align == alNone) return;
  if (align == alTop) line.top = line.bottom - Look().Line;
  if (align == alBottom) line.bottom = Look().Line;
  if (align == alLeft) line.left = line.right - Look().Line;
  if (align == alRight) line.right = Look().Line;
  Canvas.FillRectWithColor(Look().Divider, line);
}

// The picture is turned like the caption below it, which reads downwards.
static TPicture32 TurnedRight(const TPicture32& picture) {
  TPicture32 turned{picture.Height, picture.Width};
  for (int y = 0; y < turned.Height; y++) {
    for (int x = 0; x < turned.Width; x++) {
      // A quarter turn clockwise: column x of the result is row Height - 1 - x of the source, so
      // the lower left pixel comes to the upper left. Pixels are appended row by row, which the
      // loop order must keep.
      turned.Pixels.push_back(picture.Pixels[static_cast<size_t>((picture.Height - 1 - x) * picture.Width + y)]);
    }
  }
  return turned;
}

void TDocBar::PaintButton(int index) {
  const TLook& look = Look();
  const TButtonState& button = buttons_[static_cast<size_t>(index)];
  // While a button is dragged none is shown as hot, so no close box appears either.
  const bool turned = HasTurnedButtons(), hot = hot_.Index == index && !dragging_;
  const HDC dc = Canvas.GetHandle();
  RECT rect = GetButtonRect(index), face = rect;
  InflateRect(&face, -look.Line, -look.Line);
  if (button.Active) FillRoundRect(dc, face, look.Radius, look.Field, look.Border);
  if (!button.Active && hot) DrawFlatFace(dc, face, pressed_ == TPart{TPart::Button, index} ? lsPressed : lsHot);
  // Painted over the active face, whose colour is mixed in so that an active button still differs
  // from the others.
  if (button.Selected)
    FillRoundRect(dc, face, look.Radius, MixColors(button.Active ? look.Field : look.Window, look.Accent, 40),
                  look.Accent);

  const int size = LookPixels(IconSize),
            inset = ((turned ? rect.right - rect.left : rect.bottom - rect.top) - size) / 2;
  const RECT icon{rect.left + inset, rect.top + inset, rect.left + inset + size, rect.top + inset + size};
  // The clip notes picture is used on level buttons only. If it cannot be drawn, the icon of the
  // file type takes its place.
  if (turned || !button.ClipNotes || !DrawCommandImage(Canvas, icon, cmCopyToClipNotes, true)) {
    const TPicture32& picture = LoadFileTypeIcon(button.FileName, size);
    DrawPicture(Canvas.GetHandle(), icon.left, icon.top, turned ? TurnedRight(picture) : picture);
  }
  const RECT close = GetCloseRect(index);
  // From here on rect is the room for the caption: from behind the icon to the end, or to the
  // close box while the button is hot.
  if (turned) rect = {rect.left, icon.bottom + inset, rect.right, hot ? close.top : rect.bottom - inset};
  if (!turned) rect = {icon.right + inset, rect.top, hot ? close.left : rect.right - inset, rect.bottom};
  const std::u16string name(ExtractFileName(button.FileName));
  const COLORREF red = look.Dark ? RGB(255, 128, 128) : RGB(255, 0, 0);
  PaintCaption(rect, ViewOptions.Flags & voFileExtensions ? name : WithoutDocumentEnding(name),
               button.Modified ? red : look.Text);
  if (!hot) return;
  if (hot_.Kind == TPart::Close) FillRoundRect(Canvas.GetHandle(), close, look.Radius, look.Pressed, look.Pressed);
  DrawCross(Canvas.GetHandle(), close, look.Text);
}

void TDocBar::PaintCaption(const RECT& rect, const std::u16string& text, COLORREF color) {
  const bool turned = HasTurnedButtons();
  Canvas.Font = Font;
  // The room for a turned caption is the height of its rectangle, because the text runs downwards.
  const std::u16string shown = Canvas.EllipsizeTextW(text, turned ? rect.bottom - rect.top : rect.right - rect.left);
  const int height = Canvas.TextHeight();
  const HDC dc = Canvas.GetHandle();
  // Restoring the saved state takes the new font out of the device context, which has to happen
  // before the font is deleted.
  const int saved = SaveDC(dc);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, color);
  LOGFONTW look;
  GetObjectW(GetCurrentObject(dc, OBJ_FONT), sizeof look, &look);
  // Angles are in tenths of a degree, counter-clockwise, so 2700 makes the text read downwards.
  look.lfEscapement = look.lfOrientation = turned ? 2700 : 0;
  const HFONT font = CreateFontIndirectW(&look);
  SelectObject(dc, font);
  // The upper side of turned text faces right, so it starts at the right of its strip. For a strip
  // from 0 to 26 and a text height of 16, x is 21 and the text reaches back to 5.
  const POINT at = turned ? POINT{(rect.left + rect.right + height) / 2, rect.top}
                          : POINT{rect.left, (rect.top + rect.bottom - height) / 2};
  TextOutW(dc, at.x, at.y, shown.data(), static_cast<int>(shown.size()));
  RestoreDC(dc, saved);
  DeleteObject(font);
}
