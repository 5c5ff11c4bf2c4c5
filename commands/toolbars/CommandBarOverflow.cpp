/*
 * Builds and shows the panel that takes over the commands for which the band has no room. The
 * panel holds a second TCommandBar, linked to the one in the band through OwnerBar, and lies in
 * the window that contains the band. Opening refreshes the content first, then places and shows
 * the panel; a later refresh places it again if the name has changed. The name is kept between
 * these steps, because placing measures it and painting draws it.
 */
#include "commands/toolbars/CommandBarOverflow.h"

#include <algorithm>

#include "commands/inserting/PictureCommands.h"
#include "commands/toolbars/ToolbarManager.h"
#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "foundation/core/Published.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/framework/Screen.h"

namespace {

constexpr UINT NameFormat = DT_CENTER | DT_NOPREFIX;
constexpr int SideLeft = 1;

const TToolbarSettings& Settings() { return GetToolbarManager().CurrentSettings(); }

std::string Counted(const char* name, int count) { return name + (" (" + std::to_string(count) + ")"); }

}  // namespace

int GetBarMargin() { return LookPixels(4); }

std::string GetCategoryHint(int toolbar) {
  const std::string name = CommandCategories[toolbar];
  TDoc* doc = GetCommandTargetDoc();
  // The plain name serves without a document, for toolbars that don't depend on the selection, and
  // while customising, when counts would mean nothing.
  if (!doc || toolbar < tbFirstContext || CustomizingToolbars) return name;
  // A count appears from two on: one picture leaves the category's own name, three give "Images
  // (3)".
  const auto several = [&](const char* plural, int count) { return count > 1 ? Counted(plural, count) : name; };
  const TFieldContext& context = doc->GetSelectionContext();
  switch (toolbar) {
    case tbHyperlink:
      return several("Hyperliens", context.Hyperlinks.Count());
    case tbBullets:
    case tbNumbering: {
      // The first selected paragraph decides, whatever lists the others belong to.
      const TAutoList* list = doc->Pars[GetFirstSelectedPar(*doc)]->GetList();
      if (!list || list->SingleLevel) return name;
      return toolbar == tbBullets ? "Liste hiérarchisée\rà puces" : "Liste hiérarchisée\rnumérotée";
    }
    case tbPicture:
      return several("Images", GetSelectedPictures(*doc).Count());
    case tbRule:
      return several("Lignes\rhorizontales", GetSelectedRules(*doc).Count());
    case tbFootnote:
      return several("Notes de bas de page", context.Footnotes.Count());
    case tbEndnote:
      return several("Notes de fin", context.Endnotes.Count());
    case tbBothNotes:
      // Both counts are shown even when they are 1, unlike in the other cases.
      return Counted("Notes de bas de page", context.Footnotes.Count()) +
             Counted(" &\rNotes de fin", context.Endnotes.Count());
    case tbDropCap:
      return several("Lettrines", context.DropCaps.Count());
  }
  return name;
}

const TClassInfo& TExtCommandBarForm::Published() {
  static const TClassInfo info = Describe<This>("TExtCommandBarForm", TCustomControl::Published(), {});
  return info;
}

TExtCommandBarForm::TExtCommandBarForm(TCommandBar& owner, std::span<const int> commands)
    : TCustomControl(&owner), Bar(new TCommandBar(this, owner.GetIndex())) {
  StyleFlags = csAcceptsControls | csOpaque;
  NoEraseBackground = true;
  SetVisible(false);
  // The parent is that of the band, not the band itself, so the panel can reach beyond the band.
  // Place relies on this: band and panel share one coordinate system.
  SetParent(owner.GetParent()->GetParent());
  Bar->OwnerBar = &owner;
  // The commands are the tail of the toolbar's list. With 12 entries, 5 of them here, the first
  // has index 7.
  Bar->FirstListIndex = static_cast<int>(Settings().GetCommandList(owner.GetIndex()).size() - commands.size());
  const bool atSide = ViewOptions.ToolbarSide();
  Bar->Populate(commands, TCommandBar::AnyRows,
                atSide ? Settings().DefaultBarWidth(owner.GetIndex()) : owner.GetWidth());
  // At the side the default width was only a limit for arranging the buttons; the bar then shrinks
  // to what they use.
  if (atSide) Bar->SetWidth(Bar->GetUsedWidth());
  Bar->Show();
}

void TExtCommandBarForm::Open() {
  // This must come first, since it sets the name that the next line tests and Place measures.
  UpdateContent();
  if (name_.empty() && !Bar->GetControlCount()) return;
  Place();
  Show();
  BringToFront();
}

void TExtCommandBarForm::UpdateContent() {
  Bar->UpdateButtonStates();
  const bool named = Settings().ShowBarNames && !(ViewOptions.ClassicToolbars && Bar->GetIndex() == tbClassic);
  const std::u16string name = named ? Utf8ToWide(ReplaceCharA(GetCategoryHint(Bar->GetIndex()), '\r', '\n')) : u"";
  // The new name is stored even while the panel is hidden; Open places it then.
  if (name != std::exchange(name_, name) && GetVisible()) Place();
}

// It covers the edge of the band, so that bar and overflow are one surface.
void TExtCommandBarForm::Place() {
  const int line = Look().Line, margin = GetBarMargin(), frame = margin + line;
  RECT text{};
  if (!name_.empty()) {
    // The same font as in Paint, or the measured text wouldn't fit the drawn one.
    Canvas.Font.SetData(GetInterfaceFont());
    DrawTextW(Canvas.GetHandle(), name_.data(), static_cast<int>(name_.size()), &text, NameFormat | DT_CALCRECT);
    text.bottom += margin;
  }
  const int side = ViewOptions.ToolbarSide();
  // Below a band on top the panel has no upper frame, so its bar begins at 0.
  const int top = side ? frame : 0;
  const int width = std::max<int>(Bar->GetWidth(), text.right + 2 * margin) + 2 * frame;
  const int height = top + Bar->GetHeight() + text.bottom + frame;
  Bar->MoveTo(frame, top);

  const RECT band = Bar->OwnerBar->GetParent()->GetBoundsRect();
  // The inner bar stands one frame inside the panel; taking the frame off here lines it up with
  // its owner. One of the two coordinates is then replaced, depending on the side.
  POINT corner{band.left + Bar->OwnerBar->GetLeft() - frame, band.top + Bar->OwnerBar->GetTop() - frame};
  if (side) {
    // An overlap of one line: with band.right at 90 and a line of 1 the panel begins at 89.
    corner.x = side == SideLeft ? band.right - line : band.left + line - width;
  } else {
    corner.y = band.bottom - line;
  }
  RECT bounds{corner.x, corner.y, corner.x + width, corner.y + height};
  MoveInto(bounds, GetParent()->GetClientRect());
  SetBoundsRect(bounds);
  Invalidate();
}

void TExtCommandBarForm::Paint() {
  const TLook& look = Look();
  RECT client = GetClientRect();
  Canvas.FillRectWithColor(look.Border, client);
  InflateRect(&client, -look.Line, -look.Line);
  // The window colour runs up to the top edge and leaves no border line between band and panel.
  if (!ViewOptions.ToolbarSide()) client.top = 0;
  Canvas.FillRectWithColor(look.Window, client);
  client.top = Bar->GetBoundsRect().bottom + GetBarMargin() / 2;
  Canvas.Font.SetData(GetInterfaceFont());
  Canvas.Font.SetColor(MixColors(look.Window, look.Text, 168));
  Canvas.Brush.SetStyle(bsClear);
  DrawTextW(Canvas.GetHandle(), name_.data(), static_cast<int>(name_.size()), &client, NameFormat);
}

void TExtCommandBarForm::Dispatch(TWndMessage& message) {
  // Entering and leaving are both reported to the bar in the band, which decides whether the panel
  // stays open; the base class doesn't see them.
  if (message.Msg == CM_MOUSE_ENTER || message.Msg == CM_MOUSE_LEAVE) return Bar->OwnerBar->BeginHover();
  TCustomControl::Dispatch(message);
}
