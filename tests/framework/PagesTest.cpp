/*
 * Drives a dialog with three tab pages, and then the color dialog, as a user would. TPagedForm
 * lays out its pages and shows itself, so each test starts with the first page in front; the tests
 * then press keys, hide, show or delete tabs, or enter a wrong number, and check which page is
 * active and where the focus is. Steps that answer a modal window are queued before the call that
 * opens it.
 */
#include "foundation/settings/ColorModes.h"
#include "tests/framework/Program.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/dialogs/ColorDialog.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

class TPagedForm : public TStdDlgForm {
 public:
  // The initializers below have made the controls before this body runs. Nom and Nombre share the
  // letter N, so the form has the same Alt key on two pages.
  TPagedForm() {
    Arrange(InPages(Pages, {{"&Un", InRow({Label("&Nom :"), First})},
                            {"&Deux", InRow({Label("&Nombre :"), Second})},
                            {"&Trois", InColumn({Bar, Label("Une ligne bien plus longue que toutes les autres")})}}));
    Show();
  }
  TPageControl* Pages = new TPageControl(this);
  TEdit* First = new TEdit(this);
  TValEdit* Second = new TValEdit(this);
  TTrackBar* Bar = new TTrackBar(this);
};

using PagesTest = FrameworkTest;

TEST_F(PagesTest, KeysGoThroughThePagesAndTakeTheFocusAlong) {
  TPagedForm form;
  Run();
  EXPECT_TRUE(form.First->Focused());
  const auto press = [&](int key, KeyModifiers modifiers) {
    User.Key(key, modifiers);
    Run();
    return form.Pages->GetActivePageIndex();
  };
  EXPECT_EQ(press(VK_TAB, KeyModifiers::Ctrl), 1);
  EXPECT_TRUE(form.Second->Focused());
  EXPECT_FALSE(IsWindowVisible(form.First->GetHandle()));
  form.DlgButtons->Row[dbOk]->SetFocus();
  press('N', KeyModifiers::Alt);
  EXPECT_TRUE(form.Second->Focused()) << "the same letter on a page behind";
  EXPECT_EQ(press('T', KeyModifiers::Alt), 2);
  // Three is the last page, so going on from it wraps round to the first.
  EXPECT_EQ(press(VK_TAB, KeyModifiers::Ctrl), 0);
  form.Pages->GetPages()[2]->SetTabVisible(false);
  // Going back from the first page would wrap to the third, but its tab is hidden and is passed
  // over.
  EXPECT_EQ(press(VK_TAB, KeyModifiers::Ctrl | KeyModifiers::Shift), 1);
  form.Pages->SetFocus();
  EXPECT_EQ(press(VK_LEFT, KeyModifiers::None), 0);
}

TEST_F(PagesTest, AHiddenTabComesBackInItsPlace) {
  TPagedForm form;
  const TList<TTabSheet*> pages = form.Pages->GetPages();
  pages[0]->SetTabVisible(false);
  EXPECT_EQ(form.Pages->GetActivePage(), pages[1]);
  // A hidden page has no tab index, and the tabs after it move up: the third page goes from 2 to
  // 1.
  EXPECT_EQ(pages[0]->GetTabIndex(), -1);
  EXPECT_EQ(pages[2]->GetTabIndex(), 1);
  pages[0]->SetTabVisible(true);
  // A new window has to get its tabs in the old order, with the second page still active.
  form.Pages->RecreateWnd();
  EXPECT_EQ(form.Pages->Tabs.GetText(), "&Un\r\n&Deux\r\n&Trois");
  EXPECT_EQ(form.Pages->GetTabIndex(), 1);
  delete pages[1];
  EXPECT_EQ(form.Pages->GetActivePage(), pages[2]);
  EXPECT_LE(form.Bar->GetBoundsRect().right, pages[2]->GetWidth());
}

TEST_F(PagesTest, AWrongNumberBringsItsPageToTheFront) {
  TPagedForm form;
  form.Second->SetCaption("x");
  // Closes the warning that the "x" brings up during ValidateFields.
  User.Later([&] { User.Key(VK_RETURN); });
  EXPECT_FALSE(form.ValidateFields());
  EXPECT_EQ(form.Pages->GetActivePageIndex(), 1);
}

TEST_F(PagesTest, TheTrackBarTellsWhatTheUserDoes) {
  TPagedForm form;
  int changes = 0;
  form.Bar->OnChange = [&](TComponent*) { ++changes; };
  // The position 99 is brought down to the upper limit 20, without a call of OnChange. Right then
  // changes nothing, Left gives 19 and Page Up 17, which makes two changes.
  form.Bar->SetParams(99, 5, 20);
  form.Bar->FocusWithPage();
  for (const int key : {VK_RIGHT, VK_LEFT, VK_PRIOR}) User.Key(key);
  Run();
  EXPECT_EQ(form.Bar->GetPosition(), 17);
  EXPECT_EQ(changes, 2);
}

TEST_F(PagesTest, TheColorDialogGivesBackExactlyWhatWasTypedAndKeepsOwnColors) {
  TColorDialog dialog{RGB(1, 2, 3)};
  User.Later([&] { User.Key('C', KeyModifiers::Alt); });
  User.Later([&] { User.Type(u"#7F10C3"); });
  User.Later([&] { User.Key('V', KeyModifiers::Alt); });
  // Replaces only the green part: 0x10 becomes 201, while 0x7F and 0xC3 stay as typed.
  User.Later([&] { User.Type(u"201"); });
  User.Later([&] { User.Key('A', KeyModifiers::Alt); });
  User.Later([&] { User.Key(VK_RETURN); });
  ASSERT_TRUE(dialog.Execute());
  EXPECT_EQ(dialog.Color, RGB(0x7F, 201, 0xC3));
  EXPECT_EQ(static_cast<COLORREF>(CustomColors[0]), dialog.Color);

  // A choice that is given up with Escape must leave Color as it was.
  User.Later([&] { User.Key(VK_DOWN); });
  User.Later([&] { User.Key(VK_ESCAPE); });
  EXPECT_FALSE(dialog.Execute());
  EXPECT_EQ(dialog.Color, RGB(0x7F, 201, 0xC3));
}

}  // namespace
