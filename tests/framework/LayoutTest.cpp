// How dialogs are arranged.
#include "platform/Look.h"
#include "tests/framework/Program.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/ColorPickers.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Opens the layout methods of the dialog form to the tests, which build their dialogs from outside
// the class.
struct TDialog : TStdDlgForm {
  using TStdDlgForm::Arrange;
  using TStdDlgForm::InGroup;
  using TStdDlgForm::Label;
};

// Screen coordinates let controls with different parents be compared, such as a field in a group
// and one outside it.
RECT ScreenRectOf(TWinControl* control) {
  RECT rect;
  GetWindowRect(control->GetHandle(), &rect);
  return rect;
}

using LayoutTest = FrameworkTest;

}  // namespace

TEST_F(LayoutTest, FieldsThatAreNearlyInLineArePutInLine) {
  TDialog form;
  TEdit *framed = new TEdit(&form), *free = new TEdit(&form), *far = new TEdit(&form);
  form.Arrange(
      InColumn({form.InGroup("Cadre", InGrid(2, {form.Label("Largeur :"), framed})), InRow({form.Label("De :"), free}),
                InRow({form.Label("Une longue phrase qui précède son propre champ :"), far})}));
  // The field in the frame and the one below it share a left edge in spite of captions of
  // different length. The long caption puts its field more than 100 pixels further right, too far
  // to be pulled into line.
  EXPECT_EQ(ScreenRectOf(framed).left, ScreenRectOf(free).left);
  EXPECT_LT(ScreenRectOf(free).left, ScreenRectOf(far).left - LookPixels(100));
}

TEST_F(LayoutTest, ALabelIsGreyWithItsField) {
  TDialog form;
  TEdit* field = new TEdit(&form);
  TLabel *name = form.Label("&Nom :"), *remark = form.Label("Une remarque.");
  // Disabled before Arrange and enabled after it: the label has to take over the state it finds
  // and also follow later changes.
  field->SetEnabled(false);
  form.Arrange(InColumn({remark, name, field}));
  EXPECT_FALSE(name->GetEnabled());
  EXPECT_TRUE(remark->GetEnabled());
  field->SetEnabled(true);
  EXPECT_TRUE(name->GetEnabled());
}

TEST_F(LayoutTest, ADialogHigherThanTheScreenKeepsItsButtonsAndScrollsToTheFocus) {
  TDialog form;
  std::vector<TLayout> column;
  TEdit* last = nullptr;
  for (int i = 0; i < 100; i++) column.push_back(last = new TEdit(&form));
  form.Arrange(InColumn(std::move(column)));
  User.Later([&] {
    EXPECT_LE(ScreenRectOf(form.DlgButtons->Row[dbOk]).bottom, GetWorkArea().bottom);
    // Going back from the first field leads round to the buttons; the third step reaches the last
    // field, which then has to be scrolled into the space above the buttons.
    for (int i = 0; i < 3; i++) User.Key(VK_TAB, KeyModifiers::Shift);
  });
  User.Later([&] {
    EXPECT_TRUE(last->Focused());
    EXPECT_LE(ScreenRectOf(last).bottom, ScreenRectOf(form.DlgButtons->Row[dbOk]).top);
    EXPECT_GT(ScreenRectOf(last).top, ScreenRectOf(&form).top);
    User.Key(VK_RETURN);
  });
  EXPECT_EQ(form.ShowModal(), mrOk);
}

TEST_F(LayoutTest, InAScrolledDialogAFieldComesWithItsCaption) {
  TDialog form;
  TEdit *upper = new TEdit(&form), *lower = new TEdit(&form), *beside = new TEdit(&form);
  TLabel *above = form.Label("Au-dessus :"), *before = form.Label("Devant :");
  std::vector<TLayout> column{above, upper};
  for (int i = 0; i < 100; i++) column.push_back(new TButton(&form));
  // The long captions make the row very wide and the hundred buttons make the column very high, so
  // the focus has to bring its control into sight both ways.
  TLabel* wide = form.Label(std::string(120, 'x') + " :");
  auto* ticked = new TCheckBox(&form);
  ticked->SetCaption(std::string(60, 'x'));
  column.push_back(InRow({wide, lower, form.Label("cm"), before, beside, ticked}));
  form.Arrange(InColumn(std::move(column)));
  // Caption and field must both lie within the height of the box; sideways the left edge alone is
  // checked.
  const auto shows = [&](TLabel* caption, TEdit* field) {
    const RECT box = ScreenRectOf(field->GetParent());
    for (TWinControl* control : std::initializer_list<TWinControl*>{caption, field}) {
      const RECT rect = ScreenRectOf(control);
      if (rect.left < box.left || rect.left > box.right || rect.top < box.top || rect.bottom > box.bottom) return false;
    }
    return true;
  };
  User.Later([&] {
    beside->SetFocus();
    EXPECT_TRUE(shows(before, beside));
    ticked->SetFocus();
    EXPECT_LE(ScreenRectOf(ticked).right, ScreenRectOf(ticked->GetParent()).right);
    upper->SetFocus();
    EXPECT_TRUE(shows(above, upper));
    User.Key(VK_ESCAPE);
  });
  form.ShowModal();
}

TEST_F(LayoutTest, WhatIsChosenInALargeControlIsInSight) {
  TDialog form;
  auto* pages = new TPageControl(&form);
  auto* swatches = new TSwatchGrid(&form, std::vector<std::optional<COLORREF>>(400));
  auto* list = new TListBox(&form);
  list->SetSize(200, 3000);
  for (int i = 0; i < 100; i++) list->Items.Add("Ligne");
  std::vector<TLayoutPage> inside{{"Couleurs", swatches}, {"Lignes", list}};
  while (inside.size() < 30) inside.push_back({"Une autre page", InColumn({new TEdit(&form)})});
  form.Arrange(InPages(pages, std::move(inside)));
  const auto isInSight = [&](TWinControl* control, RECT part) {
    // The rectangle is mapped to the screen as two points, its corners. The lower limit is the top
    // of the Ok button, not the edge of the window, so a part hidden behind the buttons does not
    // count as seen.
    MapWindowPoints(control->GetHandle(), nullptr, reinterpret_cast<POINT*>(&part), 2);
    const RECT window = ScreenRectOf(&form);
    return part.left >= window.left && part.left < window.right && part.top >= window.top &&
           part.bottom <= ScreenRectOf(form.DlgButtons->Row[dbOk]).top;
  };
  User.Later([&] {
    for (int i = 0; i < 45; i++) User.Key(VK_DOWN);
  });
  User.Later([&] {
    EXPECT_TRUE(isInSight(swatches, swatches->GetChosenPart())) << swatches->GetIndex();
    User.Key(VK_TAB, KeyModifiers::Ctrl);
    User.Key(VK_END);
  });
  User.Later([&] {
    EXPECT_TRUE(isInSight(list, list->GetItemRect(99)));
    // Of the 30 pages the list is number 1, and 28 more steps lead to 29, the last.
    for (int i = 0; i < 28; i++) User.Key(VK_TAB, KeyModifiers::Ctrl);
  });
  User.Later([&] {
    EXPECT_EQ(pages->GetActivePageIndex(), 29);
    EXPECT_TRUE(isInSight(pages, pages->GetChosenPart()));
    User.Key(VK_ESCAPE);
  });
  form.ShowModal();
}

TEST_F(LayoutTest, AListThatIsDraggedFromSelectsFirstAndKeepsSeveralItems) {
  TDialog form;
  auto* list = new TListBox(&form);
  list->SetMultiSelect(true);
  list->DragStart = true;
  for (const char* item : {"un", "deux", "trois"}) list->Items.Add(item);
  int drops = 0;
  // The empty handler leaves the accept flag as it is handed in; the one drop counted shows that
  // this means yes.
  list->OnDragOver = [](TControl*, TPersistent*, int, int, TDragState, bool&) {};
  list->OnDragDrop = [&](TControl*, TPersistent*, int, int) { drops++; };
  form.Arrange(InColumn({list}));
  form.Show();
  Run();
  const auto at = [&](int index) { return POINT{10, list->GetItemRect(index).top + 3}; };
  User.Click(list->GetHandle(), at(0));
  User.Click(list->GetHandle(), at(1), MouseButton::Left, KeyModifiers::Shift);
  // The press falls on an item that is already chosen. It must not undo the choice of items 0 and
  // 1, so 2 stay chosen while they are dragged.
  User.Drag(list->GetHandle(), at(0), at(2));
  Run();
  EXPECT_EQ(list->GetSelCount(), 2);
  EXPECT_EQ(drops, 1);
}

TEST_F(LayoutTest, AChildThatIsLargerThanItsBoxLeavesTheScrollBarInSight) {
  TDialog form;
  auto* box = new TScrollBox(&form);
  box->SetSize(200, 100);
  form.Arrange(InColumn({box}));
  CreateControl<TWinControl>(box)->SetSize(400, 400);
  form.Show();
  Run();
  const Screenshot shot = TakeScreenshot(box->GetHandle());
  // x is the middle of the vertical bar, just right of the client area. Near the top the pixel
  // falls on the thumb, near the bottom on the track; a child drawn over the bar would give both
  // the same colour.
  const int x = box->GetClientWidth() + GetSystemMetrics(SM_CXVSCROLL) / 2;
  EXPECT_NE(shot.At(x, LookPixels(24)), shot.At(x, box->GetClientHeight() - LookPixels(24))) << "thumb and track";
}
