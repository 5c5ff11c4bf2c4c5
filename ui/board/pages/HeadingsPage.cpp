/*
 * Shows the headings of a document as an outline that can be folded, previewed, selected, and
 * dragged to another place or level. Refresh reads the headings again when they are stale or the
 * document is another one, brings the selection in line with the caret, and has ShowRows turn the
 * outline into rows_. The mouse and key handlers in TRows call back into the page, while the
 * commands reach it through Map() and GetOutline. A row number counts what is listed; a row's
 * Index counts in headings_, which also holds headings folded away, so the two mustn't be mixed.
 */
#include "ui/board/pages/HeadingsPage.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "document/model/StateFlags.h"
#include "editing/places/ChapterPages.h"
#include "foundation/core/Host.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/ViewCommandIds.h"
#include "ui/board/InstallBoard.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/Hints.h"

namespace {

constexpr int LevelIndent = 22, FoldWidth = 18;  // pixels
// The timer's identifier and its interval in milliseconds: a drag held outside the list scrolls
// five rows a second.
constexpr int ScrollTimer = 7, ScrollDelay = 200;
constexpr const char* NoHeadings = "<Aucun titre dans ce document>";

TDoc* ActiveDoc() { return CommandHost.ActiveDocument(); }

}  // namespace

// ---- The rows, under mouse and keys

class THeadingsPage::TRows : public TBoardList {
 public:
  // A press passes through MouseDown, which notes the row, MouseMove, which may turn it into a
  // drag, and MouseUp, which carries out the click or the drag. EndDrag clears all of that state
  // and can be called at any time, also when nothing is dragged.
  explicit TRows(THeadingsPage& map) : TBoardList(&map), map_(map) {}

  int LevelShift = 0;  // of the selected rows, while they are dragged sideways
  void EndDrag() {
    KillTimer(GetHandle(), ScrollTimer);
    if (std::exchange(drag_, None) != None) SetControlCursor(*this, crDefault);
    pressedRow_ = dropRow_ = -1;
    LevelShift = 0;
    hint_.reset();
    Invalidate();
  }

 protected:
  void Paint() override {
    TBoardList::Paint();
    if (dropRow_ < 0) return;
    // The line lies on the upper edge of the row to drop before: with row 5, top row 2 and rows of
    // 20 pixels, at 60. At the top of the list it is pushed down, so that its full thickness can
    // be seen.
    const int y = std::max(Look().Line, (dropRow_ - GetTopRow()) * RowHeight);
    Canvas.FillRectWithColor(Look().Accent, {0, y - Look().Line, GetItemRect(0).right, y + Look().Line});
  }

  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override {
    EndDrag();
    TDoc* doc = ActiveDoc();
    if (button != mbLeft || !doc) return;
    doc->CancelPreview();
    // Brings the rows up to date before the point is looked up in them, or the press could hit a
    // heading that has moved.
    map_.Refresh(*doc);
    const int row = ItemAtPos({x, y});
    if (row < 0) return;
    const int text = map_.GetTextLeft(map_.HeadingOf(row).Level);
    // The arrow's field is the strip just left of the text, the same one DrawRow draws it in.
    const bool onFold =
        x < text && x >= text - LookPixels(FoldWidth) && map_.rows_[static_cast<size_t>(row)].HasChildren;
    if (onFold || (shift & ssDouble && !(shift & (ssCtrl | ssShift)))) return map_.ToggleFold(*doc, row);
    // The choice waits for the button to be released; made now, it would undo a selection of
    // several rows that is about to be dragged.
    pressedRow_ = row;
    pressPoint_ = {x, y};
  }

  void MouseMove(TShiftState shift, int x, int y) override {
    TDoc* doc = ActiveDoc();
    if (pressedRow_ < 0 || !doc) {
      const int row = ItemAtPos({x, y});
      const int pointer = row >= 0 && x >= map_.GetTextLeft(map_.HeadingOf(row).Level) ? crLink : crDefault;
      if (pointer != GetCursor()) SetControlCursor(*this, pointer);
      return TBoardList::MouseMove(shift, x, y);
    }
    if (drag_ == None) BeginDrag(*doc, x - pressPoint_.x, y - pressPoint_.y);
    // MulDiv rounds to the nearest level: at 22 pixels each, 10 pixels give 0, 12 give 1 and 34
    // give 2.
    if (drag_ == Level) DragLevel(MulDiv(x - pressPoint_.x, 1, LookPixels(LevelIndent)));
    if (drag_ == Move) DragRows(y);
  }

  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override {
    // Copied first, since EndDrag resets them.
    const int pressed = pressedRow_, drop = dropRow_, levels = LevelShift;
    const auto drag = drag_;
    EndDrag();
    TDoc* doc = ActiveDoc();
    if (button != mbLeft || pressed < 0 || !doc) return;
    const std::vector<TRow> rows = map_.rows_;
    TOutline outline = map_.GetOutline(*doc);
    // GetOutline may have refreshed the page. If the rows are no longer those the user pressed and
    // dropped on, their numbers mean nothing and the action is dropped.
    if (rows != map_.rows_) return;
    if (drag == None) return map_.Choose(*doc, pressed, shift);
    doc->LeaveHeaderFooter();
    if (drag == Level) outline.Shift(levels, true);
    // A drop behind the last row has the number GetCount(), for which -1 is passed. After a change
    // of level drop is still -1, so nothing moves.
    if (drop >= 0) outline.MoveBefore(drop < GetCount() ? rows[static_cast<size_t>(drop)].Index : -1);
    // Comes between the edit and Refresh, which would otherwise take the caret's new place as a
    // reason to select only one heading.
    map_.KeepChosen(*doc);
    map_.Refresh(*doc);
  }

  void KeyDown(WORD& key, TShiftState shift) override {
    TDoc* doc = ActiveDoc();
    const int row = GetItemIndex();
    // Right opens a folded row and Left folds an open one; in other cases the keys do what they do
    // in any list.
    if (doc && row >= 0 && map_.rows_[static_cast<size_t>(row)].HasChildren &&
        key == (map_.rows_[static_cast<size_t>(row)].Folded ? VK_RIGHT : VK_LEFT))
      return map_.ToggleFold(*doc, row);
    TBoardList::KeyDown(key, shift);
  }

  void Dispatch(TWndMessage& message) override {
    // Windows sends this when something such as a dialog interrupts the mouse, and then no release
    // need follow.
    if (message.Msg == WM_CANCELMODE) EndDrag();
    if (TDoc* doc = message.Msg == CN_KEYDOWN ? ActiveDoc() : nullptr) {
      doc->CancelPreview();
      map_.Refresh(*doc);
    }
    if (message.Msg != WM_TIMER || message.WParam != ScrollTimer) return TBoardList::Dispatch(message);
    const int y = GetMousePosInControl(*this).y;
    // The timer runs only while the pointer is above or below the list, so whatever isn't above
    // scrolls down. DragRows then finds the new place, although the mouse hasn't moved.
    SetTopRow(GetTopRow() + (y < 0 ? -1 : 1));
    DragRows(y);
  }

 private:
  void BeginDrag(TDoc& doc, int x, int y) {
    const bool down = std::abs(y) >= GetSystemMetrics(SM_CYDRAG) && GetCount() > 1;
    // With only one level on show there is nowhere to shift a heading to.
    const bool sideways = std::abs(x) >= GetSystemMetrics(SM_CXDRAG) && ViewOptions.DocMapLvls > 0;
    if (!down && !sideways) return;
    // A drag from a row outside the selection first selects that row as a click would; from
    // inside, the whole selection goes along.
    if (!IsSelected(pressedRow_)) map_.Choose(doc, pressedRow_, 0);
    // If both distances are long enough, the longer decides, and a tie moves the rows.
    drag_ = down && (!sideways || std::abs(y) >= std::abs(x)) ? Move : Level;
    // Asked for only now, as the limits depend on what the line above has selected.
    limits_ = map_.GetOutline(doc).GetShiftLimits();
    scrolls_ = false;
    SetControlCursor(*this, drag_ == Move ? crDragText : crShiftHor);
  }

  void DragRows(int y) {
    const bool outside = y < 0 || y >= GetHeight();
    // The timer is set or stopped only when the pointer crosses the edge; setting it at each move
    // would start its interval over.
    if (std::exchange(scrolls_, outside) != outside) {
      if (outside)
        SetTimer(GetHandle(), ScrollTimer, ScrollDelay, nullptr);
      else
        KillTimer(GetHandle(), ScrollTimer);
    }
    // Rounds to the nearest edge between rows: with rows of 20 pixels and top row 3, a y of 9
    // drops before row 3 and 11 before row 4. The highest result, GetCount(), is behind the last
    // row.
    const int row = std::min(GetTopRow() + MulDiv(std::clamp(y, 0, GetHeight()), 1, RowHeight), GetCount());
    if (std::exchange(dropRow_, row) != row) Invalidate();
  }

  void DragLevel(int levels) {
    LevelShift = std::clamp(levels, limits_.first, limits_.second);
    Invalidate();
    const int level = map_.HeadingOf(pressedRow_).Level;
    // One number can't describe headings of different levels, so these are shifted without a hint.
    if (std::ranges::any_of(GetSelection(), [&](int row) { return map_.HeadingOf(row).Level != level; })) return;
    if (!hint_) {
      hint_ = std::make_unique<THintWindow>();
      hint_->SetColor(SystemColor(COLOR_INFOBK));
    }
    // Levels count from 0 but are shown from 1: level 1 shifted by 1 reads "Niveau 3".
    const std::string text = "Niveau " + std::to_string(level + LevelShift + 1);
    RECT rect = hint_->CalcHintRect(GetScreenRect().right, text);
    const POINT corner =
        ClientToScreen({map_.GetTextLeft(level + LevelShift), GetItemRect(pressedRow_).bottom + RowHeight / 2});
    OffsetRect(&rect, corner.x, corner.y);
    hint_->ActivateHint(rect, text);
  }

  THeadingsPage& map_;
  enum { None, Move, Level } drag_ = None;
  int pressedRow_ = -1, dropRow_ = -1;
  POINT pressPoint_;
  // The furthest shifts up and down that the selection allows, fixed when the drag begins.
  std::pair<int, int> limits_;
  bool scrolls_ = false;
  std::unique_ptr<THintWindow> hint_;
};

// ---- The page

THeadingsPage::THeadingsPage(TComponent* owner)
    : TBoardPage(owner), list_(new TRows(*this)), bar_(new TScrollBarEx(this, false)) {
  list_->SetParent(this);
  list_->MultiSelect = true;
  SetPopupMenu(NewCommandMenu(this, "DOCMAP"));
  list_->EmptyText = NoHeadings;
  list_->OnDrawItem = [this](int row, const RECT& rect) { DrawRow(row, rect); };
  list_->OnChange = [this](TDoc& doc) { TakeSelection(doc); };
  list_->OnActivate = [this](TDoc& doc) { Choose(doc, list_->GetItemIndex(), 0); };
  list_->OnHover = [this](TDoc& doc, int row) { Hover(doc, row); };
  list_->ItemHint = [this](int row) {
    const THeading& heading = HeadingOf(row);
    const int left = GetTextLeft(heading.Level), right = left + list_->Canvas.TextWidthW(heading.Text);
    // Only a heading cut off at the left or right gets a hint.
    return left < 0 || right > list_->GetItemRect(row).right ? WideToUtf8(heading.Text) : std::string();
  };
  bar_->Hide();
  bar_->SetParent(this);
  bar_->TrackColor = DefaultColor;
  bar_->SmallChange = LookPixels(LevelIndent);
  // Repainting is enough, since GetTextLeft takes the bar's position into account.
  bar_->OnScroll = [this](TComponent*) { list_->Invalidate(); };
}

TBoardList& THeadingsPage::GetList() const { return *list_; }

void THeadingsPage::LayoutControls(int width, int height) {
  const int thickness = GetSystemMetrics(SM_CYHSCROLL);
  // Leaves space for the vertical scroll bar if the rows wouldn't fit above a horizontal one.
  const int room =
      width - (list_->GetCount() * list_->RowHeight > height - thickness ? GetSystemMetrics(SM_CXVSCROLL) : 0);
  const bool wide = contentWidth_ > room;
  list_->SetBounds(0, 0, width, height - (wide ? thickness : 0));
  bar_->SetBounds(0, height - thickness, room, thickness);
  // The range ends at the last pixel, 299 for a width of 300. When everything fits, the position
  // goes back to 0, or the text would stay shifted with no bar to bring it back.
  bar_->SetScroll(0, std::max(0, contentWidth_ - 1), room, wide ? bar_->GetPosition() : 0);
  bar_->SetVisible(wide);
}

void THeadingsPage::Leave() {
  list_->EndDrag();
  // Makes the next Refresh treat any document as another one: it reads the headings anew and
  // restores the scroll position.
  shownDoc_ = -1;
}

TOutline THeadingsPage::GetOutline(TDoc& doc) {
  // During a preview in the document already shown, the rows are left as they are.
  if (!doc.IsPreviewShown() || doc.Serial != shownDoc_) Refresh(doc);
  return {doc, headings_, ViewOptions.DocMapLvls};
}

void THeadingsPage::Refresh(TDoc& doc) {
  const bool other = std::exchange(shownDoc_, doc.Serial) != doc.Serial;
  const size_t countBefore = headings_.size();
  TMemory& memory = memories_[doc];
  const POINT scrolled = other ? memory.Scrolled : POINT{bar_->GetPosition(), list_->GetTopRow()};
  if (other || doc.StateFlags[sfDocMapStale]) {
    doc.StateFlags.reset(sfDocMapStale);
    std::vector<THeading> now = ListHeadings(doc);
    const auto looksSame = [](const THeading& a, const THeading& b) { return a.Level == b.Level && a.Text == b.Text; };
    if (now != headings_) list_->EndDrag();
    // ShowRows compares indices and flags, not texts. Clearing the rows makes it notice a heading
    // that was only reworded, and measure the width again.
    if (!std::ranges::equal(now, headings_, looksSame)) rows_.clear();
    headings_ = std::move(now);
  }
  // What is selected goes with the caret; several headings stay so until it moves.
  TOutline outline(doc, headings_, ViewOptions.DocMapLvls);
  outline.UnfoldEmpty();
  const int current = outline.FindCurrent();
  // The number of headings counts too: after one is added or removed, the same index may mean
  // another heading.
  const bool moved = std::exchange(current_, current) != current || other || headings_.size() != countBefore;
  const auto selected = std::ranges::count_if(outline.GetRows(), [&](int index) { return outline.IsSelected(index); });
  const bool caretMoved = std::exchange(memory.Caret, doc.Caret) != doc.Caret;
  const bool returned = headings_.size() > countBefore;  // perhaps selected, as when they left
  // A selection of several outlasts a refresh as long as the caret stays put; a single one also
  // follows a change of the current heading.
  if (selected == 0 || caretMoved || returned || (selected == 1 && moved)) outline.SelectOnly(current);
  ShowRows(doc);
  if (other) {
    // Has to wait for ShowRows, which sets the row count and the bar's range that these positions
    // belong to.
    bar_->SetPosition(scrolled.x);
    list_->SetTopRow(scrolled.y);
  }
  if (moved && current >= 0)
    list_->ScrollIntoView(static_cast<int>(std::ranges::find(rows_, current, &TRow::Index) - rows_.begin()));
  memory.Scrolled = {bar_->GetPosition(), list_->GetTopRow()};
}

// Notes the caret as already seen. Call it after a step that moves the caret but should keep
// several headings selected; the next Refresh would otherwise select just the current one.
void THeadingsPage::KeepChosen(TDoc& doc) { memories_[doc].Caret = doc.Caret; }

void THeadingsPage::ShowRows(TDoc& doc) {
  const TOutline outline(doc, headings_, ViewOptions.DocMapLvls);
  std::vector<TRow> now;
  for (const int index : outline.GetRows()) {
    now.push_back({index, outline.HasChildren(index), outline.IsFolded(index), outline.IsSelected(index)});
  }
  if (now == rows_ && list_->GetCount() == std::ssize(now)) return;
  // Only other headings can change the width; folding marks and selection can't, so the measuring
  // is skipped for them.
  const bool others = !std::ranges::equal(now, rows_, {}, &TRow::Index, &TRow::Index);
  rows_ = std::move(now);
  list_->SetCount(static_cast<int>(rows_.size()));
  std::vector<int> selected;
  for (int row = 0; row < list_->GetCount(); row++) {
    if (rows_[static_cast<size_t>(row)].Selected) selected.push_back(row);
  }
  // The list is touched only if it differs, as after a change that didn't come from the list
  // itself.
  if (selected != list_->GetSelection()) {
    list_->SetItemIndex(selected.empty() ? -1 : selected[0]);
    for (const int row : selected) list_->SetSelected(row, true);
  }
  if (others || rows_.empty()) {
    list_->Canvas.Font = list_->Font;
    contentWidth_ = 0;
    for (int row = 0; row < list_->GetCount(); row++) {
      // Adds the bar's position back, because GetTextLeft has subtracted it and the width mustn't
      // depend on scrolling.
      const int right =
          GetTextLeft(HeadingOf(row).Level) + bar_->GetPosition() + list_->Canvas.TextWidthW(HeadingOf(row).Text);
      contentWidth_ = std::max(contentWidth_, right + LookPixels(4));
    }
  }
  LayoutControls(GetWidth(), GetHeight());
}

int THeadingsPage::GetTextLeft(int level) const {
  // At 22 pixels a level and 18 for the arrow, level 2 starts at 62; scrolled by 30, at 32. The
  // result can be negative.
  return level * LookPixels(LevelIndent) + LookPixels(FoldWidth) - bar_->GetPosition();
}

void THeadingsPage::DrawRow(int row, RECT rect) {
  const TRow& shown = rows_[static_cast<size_t>(row)];
  // Selected rows are drawn at the level they would get if dropped now; outside a drag LevelShift
  // is 0.
  rect.left = GetTextLeft(HeadingOf(row).Level + (shown.Selected ? list_->LevelShift : 0));
  if (shown.HasChildren) {
    const RECT fold{rect.left - LookPixels(FoldWidth), rect.top, rect.left, rect.bottom};
    DrawArrow(list_->Canvas.GetHandle(), fold, shown.Folded ? arRight : arDown, Look().GrayText);
  }
  rect.right = list_->GetItemRect(row).right;
  list_->DrawLabel(rect, HeadingOf(row).Text);
}

void THeadingsPage::Hover(TDoc& doc, int row) {
  // The row may be used only if the rows belong to this document and its headings aren't stale;
  // otherwise it could point at the wrong paragraph.
  const bool valid = row >= 0 && doc.Serial == shownDoc_ && !doc.StateFlags[sfDocMapStale] && WantsHoverPreviews();
  const int caret = doc.IsPreviewShown() ? doc.Preview.Caret.Par : doc.Caret.Par;
  if (valid && HeadingOf(row).Par != caret)
    doc.StartPreview(doc.GetParRange(HeadingOf(row).Par));
  else
    doc.CancelPreview();
}

void THeadingsPage::ToggleFold(TDoc& doc, int row) {
  const TRow& shown = rows_[static_cast<size_t>(row)];
  TOutline outline(doc, headings_, ViewOptions.DocMapLvls);
  outline.SetFolded(shown.Index, !shown.Folded);
  current_ = outline.FindCurrent();  // the caret hasn't moved, and what is selected stays so
  Refresh(doc);
}

// By key, and without moving the caret: Enter does that.
void THeadingsPage::TakeSelection(TDoc& doc) {
  TOutline outline(doc, headings_, ViewOptions.DocMapLvls);
  // Clears the headings that have no row as well, so that none stays selected unseen.
  outline.SelectOnly(-1);
  for (const int row : list_->GetSelection()) outline.SetSelected(rows_[static_cast<size_t>(row)].Index, true);
  ShowRows(doc);
  Host().RequestUIUpdate();
}

void THeadingsPage::FoldAll(TDoc& doc, bool folded) {
  TOutline outline = GetOutline(doc);
  for (int index = 0; index < std::ssize(headings_); index++) outline.SetFolded(index, folded);
  // With nothing selected, Refresh selects the current heading, so no selection stays behind in a
  // folded part.
  if (folded) outline.SelectOnly(-1);
  Refresh(doc);
}

void THeadingsPage::Choose(TDoc& doc, int row, TShiftState shift) {
  TOutline outline(doc, headings_, ViewOptions.DocMapLvls);
  const TRow chosen = rows_[static_cast<size_t>(row)];
  const int par = HeadingOf(row).Par;
  if (shift & ssCtrl) {
    outline.SetSelected(chosen.Index, !chosen.Selected);
  } else if (shift & ssShift) {
    // Shift adds the stretch between the current heading and this one to what is selected: with 1
    // selected, 3 current and 7 clicked, the rows of 1 and 3 to 7 are. Without a current heading,
    // the stretch is the clicked one alone.
    const auto [from, to] = std::minmax({chosen.Index, current_ >= 0 ? current_ : chosen.Index});
    for (const TRow& each : rows_)
      outline.SetSelected(each.Index, each.Selected || (each.Index >= from && each.Index <= to));
  } else {
    outline.SelectOnly(chosen.Index);
  }
  // The next click with Shift extends from here.
  current_ = chosen.Index;
  doc.LeaveHeaderFooter();
  // The heading may itself lie in a collapsed part, where the caret couldn't be seen.
  doc.ExpandCollapsed(doc.GetParRange(par));
  int32_t offset = 0;  // behind the breaks in front of it, which stand on the page before
  while (offset + 1 < doc.GetParLength(par) && doc.Pars[par]->OnlyBreaksBefore(offset + 1)) offset++;
  doc.SetCaretAt(par, offset, INT32_MAX, cfClearSelection);
  doc.ScrollCaretIntoView(spMiddle);
  // Has to follow SetCaretAt, as it records the caret's new place.
  KeepChosen(doc);
  ShowRows(doc);
  FocusDocument();
}

// Writes one line for each listed row, with a tab per level, so what is folded away is left out.
// Line breaks stand only between the rows.
std::u16string THeadingsPage::GetAsText() const {
  std::u16string text;
  for (int row = 0; row < std::ssize(rows_); row++) {
    text +=
        (row ? u"\r\n" : u"") + std::u16string(static_cast<size_t>(HeadingOf(row).Level), u'\t') + HeadingOf(row).Text;
  }
  return rows_.empty() ? Utf8ToWide(NoHeadings) : text;
}

// ---- Commands

namespace {

// Null while the page isn't shown. OutlineOf and the actions below use it unchecked, so their
// tests must go through NeedsMap.
THeadingsPage* Map() { return ShownPage<THeadingsPage>(pnHeadings); }
TOutline OutlineOf(const TCommandCall& call) { return Map()->GetOutline(call.Doc()); }

TDisabledReason NeedsMap(const TCommandCall& call) { return !call.Target ? drNoDocument : Map() ? Enabled : drNoBoard; }

TDisabledReason NeedsHeadings(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsMap(call); reason != Enabled) return reason;
  if (!OutlineOf(call).GetChosen().empty()) return Enabled;
  return ViewOptions.DocMapLvls == 0 ? drNoHeading1
         : ViewOptions.DocMapLvls == 1
             ? "ce document ne contient aucun paragraphe associé au style \"Titre 1\" ou \"Titre 2\""
             : "ce document ne contient aucun paragraphe associé aux styles \"Titre 1\" à \"Titre %d\"";
}

TDisabledReason CanFold(const TCommandCall& call) {
  // The level setting counts from 0, so at 0 there is a single level and nothing to fold.
  return ViewOptions.DocMapLvls == 0 ? drNoHeading1 : NeedsHeadings(call);
}

TDisabledReason CanShift(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsHeadings(call); reason != Enabled) return reason;
  // The first is negative if the selection can go up, the second positive if it can go down: (0,
  // 2) allows demoting only.
  const auto [up, down] = OutlineOf(call).GetShiftLimits();
  if (call.Id == cmPromoteHeadings)
    return up < 0 ? Enabled
                  : "certains des titres sélectionnés sont de niveau 1 et ne peuvent pas être promus à un niveau plus "
                    "élevé";
  if (down > 0) return Enabled;
  return WithDetail("certains des titres sélectionnés sont de niveau %d%s",
                    ViewOptions.DocMapLvls < BodyText - 1
                        ? ", le plus bas que le pupitre de commande affiche actuellement"
                        : " et ne peuvent pas être rétrogradés à un niveau inférieur");
}

TOutline OutlineToEdit(const TCommandCall& call) {
  // The header is left first, since OutlineOf may refresh the page, which goes by the caret.
  call.Doc().LeaveHeaderFooter();
  return OutlineOf(call);
}

void SelectHeadings(const TCommandCall& call) {
  TCompoundFragment ranges = OutlineToEdit(call).GetRanges(call.Id == cmSelectHeadingsWithBody);
  for (TFragment& range : ranges) range = WithoutBreakBehind(call.Doc(), range);
  call.Doc().SelectRanges(ranges);
  // Selecting the ranges moves the caret, yet the headings chosen on the page should stay so.
  Map()->KeepChosen(call.Doc());
  FocusDocument();
}

void CopyOutline(const TCommandCall& call) {
  // Called for its refresh alone: GetAsText reads the rows as they stand.
  OutlineOf(call);
  GetClipboardManager().SetUnicodeText(call.Doc(), Map()->GetAsText());
  PlayEventSound(esCopied);
}

}  // namespace

void InstallHeadingsPage() {
  RegisterPage(pnHeadings, NewPage<THeadingsPage>,
               {cmPromoteHeadings, cmDemoteHeadings, cmDeleteHeadings, cmDeleteHeadingsWithBody, cmHeadingsToBody,
                cmSelectHeadings, cmSelectHeadingsWithBody});
  using Call = const TCommandCall&;
  static const TCommand commands[] = {
      {{cmUnfoldMap, cmFoldMap}, CanFold, [](Call call) { Map()->FoldAll(call.Doc(), call.Id == cmFoldMap); }},
      {{cmDeleteHeadings, cmDeleteHeadingsWithBody},
       NeedsHeadings,
       [](Call call) { OutlineToEdit(call).Delete(call.Id == cmDeleteHeadingsWithBody); }},
      {{cmHeadingsToBody}, NeedsHeadings, [](Call call) { OutlineToEdit(call).ConvertToBody(); }},
      {{cmSelectHeadings, cmSelectHeadingsWithBody}, NeedsHeadings, SelectHeadings},
      {{cmPromoteHeadings, cmDemoteHeadings},
       CanShift,
       [](Call call) { OutlineToEdit(call).Shift(call.Id == cmPromoteHeadings ? -1 : 1); }},
      {{cmCopyOutline}, NeedsMap, CopyOutline},
  };
  AddCommands(commands);
}
