/*
 * Checks the fields of a dialog before it closes, lays out its contents above a row of buttons,
 * and puts them in a scrolling box when the screen is too small. A click in the row runs the field
 * check, then DlgButtonClick; validated_ carries the result to the close query, so that the user
 * isn't asked twice. Arrange measures the layout, sizes the window and lets FitScreen shrink it;
 * PlaceAll then sets the positions, and does so again on WM_SIZE. The title and the set of buttons
 * have to be there before Arrange, since both count in the width.
 */
#include "ui/framework/forms/DialogForms.h"

#include <bit>
#include <climits>

#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "platform/Look.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/ListBox.h"
#include "ui/framework/controls/Tabs.h"

const TClassInfo& TFormEx::Published() {
  static const TClassInfo info = Describe<This>("TFormEx", TForm::Published(), {});
  return info;
}
const TClassInfo& TDlgButtons::Published() {
  static const TClassInfo info = Describe<This>("TDlgButtons", TComponent::Published(), {});
  return info;
}
const TClassInfo& TStdDlgForm::Published() {
  static const TClassInfo info = Describe<This>("TStdDlgForm", TFormEx::Published(), {});
  return info;
}

TFormEx::TFormEx(TComponent* owner) : TForm(owner) {
  SetVisible(false);
  SetColor(SystemColor(COLOR_BTNFACE));
  // Closing by Escape or the title bar is a click on "Annuler": the dialog's own handling runs, and may refuse.
  OnCloseQuery = [this](TComponent*, bool& canClose) {
    // The mark is taken and cleared in one step, so it serves a single attempt to close. An mrOk
    // that didn't come through the row's click handler finds it unset and has the fields checked
    // here.
    if (!std::exchange(validated_, false) && ModalResult == mrOk) canClose = ValidateFields();
    if (ModalResult != mrCancel) return;
    for (TComponent* component : GetOwned()) {
      auto* row = dynamic_cast<TDlgButtons*>(component);
      // LastClicked tells that the button itself began this cancel; clicking it again from here
      // would run its handler a second time.
      if (!row || !row->Row[dbCancel] || row->LastClicked == dbCancel) continue;
      row->Row[dbCancel]->Click();
      canClose = ModalResult != mrNone;
      return;
    }
  };
}

bool TFormEx::ValidateFields() {
  for (TComponent* component : GetOwned()) {
    auto* field = dynamic_cast<TValEdit*>(component);
    // The first wrong field ends the check, so the user hears of one at a time. Disabled fields
    // can't be corrected and are passed over.
    if (field && field->GetEnabled() && !field->ValidateOrUndefined()) return false;
  }
  return true;
}

void TFormEx::Dispatch(TWndMessage& message) {
  if (message.Msg != WM_HELP) return TForm::Dispatch(message);
  if (HelpContext) InterfaceHost().ShowHelpTopic(HelpContext);
  // Also without a topic the message counts as handled; the default procedure would pass it on to
  // the parent or owner.
  message.Result = 1;
}

// ---- The row of buttons

TDlgButtons::TDlgButtons(TForm* form)
    : TComponent(form),
      ButtonWidth(ScaleDialogUnit(80)),
      ButtonHeight(ScaleDialogUnit(25)),
      RightMargin(LookPixels(14)),
      BottomMargin(LookPixels(14)),
      Gap(ScaleDialogUnit(6)),
      form_(*form) {}

int TDlgButtons::GetRowWidth() const {
  // n buttons have n - 1 gaps, hence the one taken off. "Retour" isn't in the set of bits and is
  // counted apart.
  int width = (std::popcount(Buttons) + (Back != nullptr)) * (ButtonWidth + Gap) - Gap;
  for (TButton* button : AtLeft) {
    button->FitCaption();
    width += button->GetWidth() + Gap;
  }
  // Each left button has brought one gap; two more keep the groups at least three gaps apart.
  return AtLeft.empty() ? width : width + 2 * Gap;
}

void TDlgButtons::CreateButtons() {
  constexpr std::array<const char*, DlgButtonCount> captions{"OK", "Appliquer", "Annuler"};
  int left = RightMargin;
  const auto place = [&](TButton* button, int width) {
    button->SetBounds(left, form_.GetClientHeight() - BottomMargin - ButtonHeight, width, ButtonHeight);
    button->SetParent(&form_);
    // Asks for the end of the tab order, so buttons placed one after another follow the fields in
    // the order in which they stand.
    button->SetTabOrder(INT_MAX);
    left += width + Gap;
  };
  for (TButton* button : AtLeft) {
    button->FitCaption();
    place(button, button->GetWidth());
  }
  // The last button is to end at the right margin. With a client width of 400, a margin of 14 and
  // two buttons of 80 with a gap of 6, this gives 400 - 14 - 172 + 6 = 220: the buttons cover 220
  // to 300 and 306 to 386.
  left =
      form_.GetClientWidth() - RightMargin - (std::popcount(Buttons) + (Back != nullptr)) * (ButtonWidth + Gap) + Gap;
  if (Back) place(Back, ButtonWidth);
  for (int i = 0; i < DlgButtonCount; ++i) {
    const auto kind = static_cast<TDlgButtonKind>(i);
    TDlgButton*& button = Row[kind];
    if (!(Buttons >> i & 1)) {
      // A button whose bit was taken out since the last call goes away; its slot is empty before
      // the deletion starts. The buttons that stay are only moved.
      delete std::exchange(button, nullptr);
      continue;
    }
    if (!button) {
      button = new TDlgButton(&form_, kind);
      button->SetCaption(kind == dbOk ? OkCaption : captions[kind]);
      // "Appliquer" gives mrOk too. A dialog that is to stay open after it has to set ModalResult
      // back in DlgButtonClick.
      button->ModalResult = kind == dbCancel ? mrCancel : mrOk;
      button->SetDefault(kind == dbOk);
      button->Cancel = kind == dbCancel;
      button->OnClick = [this, kind](TComponent* sender) {
        LastClicked = kind;
        // The handler may destroy the form and this row with it, so no member may be touched
        // afterwards until the watch has been asked.
        TControlWatch watch(&form_);
        Fire(OnClick, sender, int{kind});
        if (!watch.Gone() && kind == dbCancel && !form_.ModalResult) LastClicked = -1;  // refused: ask again next time
      };
    }
    place(button, ButtonWidth);
  }
}

// ---- Dialogs

TStdDlgForm::TStdDlgForm(TComponent* owner) : TFormEx(owner), DlgButtons(new TDlgButtons(this)) {
  DlgButtons->OnClick = [this](TComponent* sender, int button) {
    // What the dialog does on "OK" and "Appliquer" it does with fields that are right.
    const bool valid = button == dbCancel || ValidateFields();
    if (valid) {
      DlgButtonClick(sender, button);
    } else {
      ModalResult = mrNone;
    }
    // Read only now, because DlgButtonClick may have changed the result. If the form stays open,
    // the next close has to check again.
    validated_ = ModalResult == mrOk;
  };
}

void TStdDlgForm::DlgButtonClick(TComponent* sender, int button) {
  // A button of the row brings its own ModalResult; another sender has none, so it is set for it.
  if (!dynamic_cast<TDlgButton*>(sender)) ModalResult = mrOk;
}

TLabel* TStdDlgForm::Label(std::string_view text) {
  auto* label = new TLabel(this);
  label->SetCaption(text);
  return label;
}

TLayout TStdDlgForm::InGroup(std::string_view title, TLayout inside) {
  auto* group = new TGroupBox(this);
  group->SetCaption(title);
  return TLayout(group, std::move(inside));
}

static int GetRoomBelow(const TDlgButtons& row) {
  return row.BottomMargin + (row.Buttons ? LookPixels(16) + row.ButtonHeight : 0);
}

// The desktop draws the title between an icon and its buttons, mostly in bold letters.
static int GetTitleWidth(TForm& form) {
  TFont font = form.Font;
  font.SetStyle(fsBold);
  return MeasureCaption(font, form.GetTextW(), DT_NOPREFIX).cx + LookPixels(120);
}

void TStdDlgForm::Arrange(TLayout layout) {
  // Dispatch hands this out as the minimum size; an old value would keep the window from becoming
  // smaller below.
  smallest_ = {};  // of an earlier arrangement
  layout.SetParent(this);
  const SIZE size = layout.Measure();
  const int margin = DlgButtons->RightMargin;
  SetClientSize(std::max(std::max<int>(size.cx, DlgButtons->GetRowWidth()) + 2 * margin, GetTitleWidth(*this)),
                margin + size.cy + GetRoomBelow(*DlgButtons));
  // Taken before FitScreen, which may shrink the window; smallest_ is taken after it, so that the
  // minimum never exceeds what the screen allowed.
  fullSize_ = {GetWidth(), GetHeight()};
  layout_ = std::make_unique<TLayout>(std::move(layout));
  FitScreen(size);
  smallest_ = {GetWidth(), GetHeight()};
  // Asked before PlaceAll, which creates the row: afterwards its buttons would be found as well.
  const bool onlyButtons = !NextInTabOrder(nullptr, true, true, false, false);
  PlaceAll();
  if (onlyButtons && !DlgButtons->AtLeft.empty()) SetActiveControl(DlgButtons->Row[dbOk]);  // where Enter is expected
}

void TStdDlgForm::FitScreen(SIZE contents) {
  const RECT screen = GetWorkArea();
  MINMAXINFO limits{};
  limits.ptMaxTrackSize = {screen.right - screen.left, screen.bottom - screen.top - GetSystemMetrics(SM_CYCAPTION)};
  Perform(WM_GETMINMAXINFO, 0, &limits);  // a dialog may want to be smaller
  const POINT room = limits.ptMaxTrackSize;
  // Once there is a scroller it stays, so a later Arrange passes through here even when everything
  // would fit.
  if (!scroller_ && fullSize_.cx <= room.x && fullSize_.cy <= room.y) return;
  if (!scroller_) scroller_ = new TScrollBox(this);
  scroller_->SetBorder(false);
  scroller_->SetParent(this);
  scroller_->HorzScrollBar.SetRange(contents.cx);
  scroller_->VertScrollBar.SetRange(contents.cy);
  scroller_->HorzScrollBar.Increment = scroller_->VertScrollBar.Increment = LookPixels(16);
  // The controls change their parent below, which may cost the form its active control; it is
  // remembered and set again.
  TWinControl* const active = GetActiveControl();
  layout_->SetParent(scroller_);
  SetActiveControl(active);
  const int bar = GetSystemMetrics(SM_CXVSCROLL);
  // Room for a bar is added both ways, so that a bar needed for the height takes no width from the
  // contents. With a full size of 500 by 900, room for 1000 by 700 and a bar of 17, the window
  // becomes 517 by 700.
  SetSize(std::min<int>(fullSize_.cx + bar, room.x), std::min<int>(fullSize_.cy + bar, room.y));
  PlaceAll();
  for (TWinControl* child : scroller_->WindowChildren) {  // its tabs may take more than one row now
    if (auto* pages = dynamic_cast<TPageControl*>(child))
      scroller_->VertScrollBar.SetRange(contents.cy + pages->GetDisplayRect().top - pages->MeasureTabs().cy);
  }
}

void TStdDlgForm::PlaceAll() {
  if (!layout_) return;
  const int margin = DlgButtons->RightMargin;
  RECT rect{margin, margin, GetClientWidth() - margin, GetClientHeight() - GetRoomBelow(*DlgButtons)};
  if (scroller_) {
    scroller_->SetBoundsRect(rect);
    const TControlScrollBar &across = scroller_->HorzScrollBar, &down = scroller_->VertScrollBar;
    // The contents never get less than their measured range, and fill the box where it is larger.
    rect = {0, 0, std::max(across.GetRange(), scroller_->GetClientWidth()),
            std::max(down.GetRange(), scroller_->GetClientHeight())};
    // Children are placed relative to the visible corner: scrolled down by 40, the contents begin
    // at -40.
    OffsetRect(&rect, -across.GetPosition(), -down.GetPosition());
  }
  layout_->Place(rect);
  DlgButtons->CreateButtons();
}

static void ScrollToPart(TScrollBox& scroller, TControl& control, RECT part) {
  // The corner is where the control appears now; adding the scroll position gives its place in the
  // contents. Shown at 30 with the box scrolled by 100, it stands at 130.
  const POINT corner = scroller.ScreenToClient(control.GetClientOrigin());
  InflateRect(&part, LookPixels(16), LookPixels(4));
  OffsetRect(&part, corner.x + scroller.HorzScrollBar.GetPosition(), corner.y + scroller.VertScrollBar.GetPosition());
  scroller.ScrollInView(part);
}

static void ScrollToChosen(TScrollBox& scroller, TControl& control) {
  if (auto* chooser = dynamic_cast<TPartChooser*>(&control)) ScrollToPart(scroller, control, chooser->GetChosenPart());
  auto* list = dynamic_cast<TListBox*>(&control);
  if (list && list->GetItemIndex() >= 0) ScrollToPart(scroller, control, list->GetItemRect(list->GetItemIndex()));
}

// The label in front of a field. One behind the field before leads there too, but comes earlier.
static TLabel* FindCaption(const TControl& field) {
  TLabel* caption = nullptr;
  if (dynamic_cast<const TButtonControl*>(&field)) return caption;  // it has its own
  for (TWinControl* sibling : field.GetParent()->WindowChildren) {
    auto* label = dynamic_cast<TLabel*>(sibling);
    if (label && label->GetFocusControl() == &field && label->GetVisible()) caption = label;
  }
  return caption;
}

void TStdDlgForm::ScrollTo(TControl& control) {
  if (!scroller_ || !scroller_->ContainsControl(&control)) return;
  // The beginning of a long field is enough, but not of a box or button with its caption in it. Where a field and its
  // caption don't both fit, the field counts.
  const int needed = dynamic_cast<TButtonControl*>(&control) ? control.GetWidth() : LookPixels(120);
  const RECT start{0, 0, std::min(control.GetWidth(), needed), control.GetHeight()};
  if (const TLabel* caption = FindCaption(control)) {
    RECT both = caption->GetBoundsRect();
    OffsetRect(&both, -control.GetLeft(), -control.GetTop());
    UnionRect(&both, &both, &start);
    ScrollToPart(*scroller_, control, both);
  }
  ScrollToPart(*scroller_, control, start);
  // Each call may undo the one before where not all fits, so the most important comes last: here
  // the chosen part or list item.
  ScrollToChosen(*scroller_, control);
}

void TStdDlgForm::Dispatch(TWndMessage& message) {
  // While the left button is down the focus comes from a click, and scrolling would pull the
  // control away from under the pointer.
  if (message.Msg == CM_FOCUS_CHANGED && message.LParam && !IsKeyDown(VK_LBUTTON))
    ScrollTo(*message.Object<TControl>());
  if (message.Msg == CM_CHANGED && scroller_ && !IsKeyDown(VK_LBUTTON)) {
    auto* control = message.Object<TWinControl>();
    // A change in a control without the focus, made by the program for instance, doesn't scroll
    // the dialog.
    if (control->ContainsControl(GetActiveControl())) ScrollToChosen(*scroller_, *control);
  }
  TFormEx::Dispatch(message);
  // After the base class, so that PlaceAll works with the new client size.
  if (message.Msg == WM_SIZE && !IsDestroying()) PlaceAll();
  // While FitScreen asks for the limits, smallest_ is still zero and holds nothing back.
  if (message.Msg == WM_GETMINMAXINFO && layout_) message.Object<MINMAXINFO>()->ptMinTrackSize = smallest_;
}
