/*
 * Builds menus from indented texts and checks their items, the way keys and clicks move through
 * them, and the native menu behind them. Where a choice matters, Listen makes each command log its
 * number, the steps of the user are queued with User.Later, and the log is compared at the end.
 * The steps are queued before the menu opens, since they have to act while it is open. The last
 * tests need no user: they compare items with their native handle, and shortcuts with their texts.
 */
#include "tests/framework/Program.h"
#include "ui/framework/menus/MenuResources.h"
#include "ui/framework/menus/Shortcuts.h"

using Log = std::vector<std::string>;

class MenuTest : public FrameworkTest {
 protected:
  // Every command says its name.
  void Listen(TMenuItem& holder) {
    // Goes down to the items without children; one that holds a sub-menu gets no handler. Items
    // added afterwards stay silent until this is called again.
    for (TMenuItem* item : holder.GetItems()) {
      if (item->GetCount()) {
        Listen(*item);
      } else {
        item->OnClick = [this, item](TComponent*) { log.push_back(std::to_string(item->Tag)); };
      }
    }
  }
  Log log;
};

TEST_F(MenuTest, MenusFromTexts) {
  TPopupMenu menu;
  // Deeper indentation makes a line a child of the one above it. The number in front is the
  // command, and what follows is the caption, so "20 1ère page" keeps its own digit. Blank lines
  // and the comment make no items, which leaves two at the root, and the line with @ brings in the
  // six entries under 3370.
  BuildMenu(*menu.GetItems(), R"(
# comment
&Fichier
  10 &Ouvrir
  -
  20 1ère page
    3370 Coller
      @PASTEOPTIONS
30 Fin
)");
  const TMenuItem& root = *menu.GetItems();
  ASSERT_EQ(root.GetCount(), 2);
  EXPECT_EQ(root.GetItem(0)->GetCount(), 3);
  EXPECT_TRUE(root.GetItem(0)->GetItem(1)->IsSeparator());
  EXPECT_EQ(root.GetItem(0)->GetItem(2)->GetCaption(), "1ère page");
  EXPECT_EQ(FindMenuItemByCommand(menu, 3370)->GetCount(), 6);
  EXPECT_EQ(FindMenuItemByCommand(menu, 30), root.GetItem(1));
  EXPECT_EQ(FindMenuItemByCommand(menu, 99), nullptr);

  TMainMenu bar;
  LoadMenuResource(bar, "MAIN");
  EXPECT_EQ(bar.GetItems()->GetCount(), 7);
}

TEST_F(MenuTest, TheMenuBarByKeyboard) {
  TForm form;
  form.SetBorderStyle(bsSizeable);
  form.SetClientSize(600, 300);
  auto* menu = new TMainMenu;
  BuildMenu(*menu->GetItems(),
            "&Fichier\n  10 &Ouvrir\n  11 &Fermer\n&Edition\n  20 &Copier\n  Coller\n    30 &Texte\n    31 &Image\n");
  Listen(*menu->GetItems());
  form.SetMenu(menu);
  new TProbe(&form, "field", log);
  form.Show();
  Run();
  // Drops what the probe logged while the form was shown. As it also logs gaining and losing the
  // focus, the exact logs below show that the menu leaves the focus alone.
  log.clear();
  User.Later([&] { User.Key('F', KeyModifiers::Alt); });
  // With the menu open, F means Fermer in it and no longer Fichier in the bar.
  User.Later([&] { User.Key('F'); });
  Run();
  EXPECT_EQ(log, (Log{"11"}));

  log.clear();
  User.Later([&] { User.Key('F', KeyModifiers::Alt); });
  User.Later([&] { User.Key(VK_RIGHT); });  // to Edition
  User.Later([&] { User.Key(VK_DOWN); });   // to Coller
  User.Later([&] { User.Key(VK_RIGHT); });  // its sub-menu
  // The sub-menu opens on Texte, so one step down reaches Image, which is command 31.
  User.Later([&] { User.Key(VK_DOWN); });
  User.Later([&] { User.Key(VK_RETURN); });
  Run();
  EXPECT_EQ(log, (Log{"31"}));
}

TEST_F(MenuTest, APopupMenu) {
  TForm form;
  form.SetClientSize(300, 200);
  TPopupMenu menu;
  BuildMenu(*menu.GetItems(), "10 &Un\n11 &Deux\n12 &Trois\n13 T&out\n14 &Six\n");
  Listen(*menu.GetItems());
  menu.OnPopup = [&](TComponent*) { log.push_back("popup"); };
  // The menu is given to the form and not to the field, so PopupComponent is the form although the
  // field is clicked.
  form.SetPopupMenu(&menu);
  auto* field = new TProbe(&form, "field", log);
  form.Show();
  Run();
  log.clear();
  // The menu of the form opens over its control; a click outside closes it.
  User.Later([&] { User.Click(field->GetHandle(), MouseButton::Right); });
  User.Later([&] {
    EXPECT_TRUE(PopupList->InMenuLoop);
    EXPECT_EQ(menu.PopupComponent, &form);
    User.Click(form.GetHandle(), {290, 190});
  });
  Run();
  EXPECT_FALSE(PopupList->InMenuLoop);
  EXPECT_EQ(menu.PopupComponent, nullptr);
  // The field has logged neither a click nor a loss of focus.
  EXPECT_EQ(log, (Log{"popup"}));

  // The keyboard opens it too.
  field->SetFocus();
  log.clear();
  User.Later([&] { User.Key(VK_APPS); });
  User.Later([&] { User.Key(VK_ESCAPE); });
  User.Later([&] { User.Key(VK_F10, KeyModifiers::Shift); });
  User.Later([&] { User.Key(VK_ESCAPE); });
  Run();
  EXPECT_EQ(log, (Log{"popup", "popup"}));

  // Letters: one match is chosen; what is disabled does not count.
  log.clear();
  menu.GetItems()->GetItem(1)->SetEnabled(false);
  // Deux is disabled, so D does nothing and the menu stays open. T then matches only Trois, as the
  // letter of "T&out" is O, and chooses it at once.
  User.Later([&] { User.Key('D'); });
  User.Later([&] { User.Key('T'); });
  menu.Popup(10, 10);
  Run();
  EXPECT_EQ(log, (Log{"popup", "12"}));
  log.clear();
  // Now command 14 has the letter T as well. With two matches a letter only moves: to Trois, then
  // to Tout, and Return is needed to choose.
  menu.GetItems()->GetItem(4)->SetCaption("&Tout");
  User.Later([&] { User.Key('T'); });
  User.Later([&] { User.Key('T'); });
  User.Later([&] { User.Key(VK_RETURN); });
  menu.Popup(10, 10);
  Run();
  EXPECT_EQ(log, (Log{"popup", "14"}));
}

TEST_F(MenuTest, TheDigitsOfAFrenchKeyboardNeedNoShift) {
  setenv("XKB_DEFAULT_LAYOUT", "fr", 1);
  // Called for its effect after the layout was changed; the list itself isn't used. The same pair
  // of calls puts the us layout back for the tests that follow.
  GetKeyboardLayoutList();
  TForm form;
  form.Show();
  Run();
  TPopupMenu menu;
  BuildMenu(*menu.GetItems(), "10 &Zoom\n11 &1 lettre.rtf\n12 &2 note.rtf\n");
  Listen(*menu.GetItems());
  for (const WORD key : {'1', '2'}) {
    User.Later([&, key] { User.Key(key); });
    // Should the digit choose nothing, Escape still closes the menu, and the test fails on its
    // log.
    User.Later([&] { User.Key(VK_ESCAPE); });
    menu.Popup(10, 10);
    Run();
  }
  setenv("XKB_DEFAULT_LAYOUT", "us", 1);
  GetKeyboardLayoutList();
  EXPECT_EQ(log, (Log{"11", "12"}));
}

TEST_F(MenuTest, ItemsComeAndGo) {
  TPopupMenu menu;
  TMenuItem* root = menu.GetItems();
  // The handle is taken while the menu is empty, so each later change has to reach this same
  // native menu.
  const HMENU handle = root->GetHandle();
  auto* a = new TMenuItem;
  auto* b = new TMenuItem;
  root->Add(a);
  root->Add(b);
  a->SetCaption("A");
  EXPECT_EQ(GetMenuItemCount(handle), 2);
  b->SetVisible(false);
  EXPECT_EQ(GetMenuItemCount(handle), 1);
  auto* below = new TMenuItem;
  a->Add(below);
  EXPECT_NE(GetSubMenu(handle, 0), nullptr);
  delete below;
  EXPECT_EQ(GetSubMenu(handle, 0), nullptr);
  a->SetDefault(true);
  // A menu has one default item, so b takes the mark away from a.
  b->SetDefault(true);
  EXPECT_FALSE(a->GetDefault());
  const int id = a->GetItemID();
  delete a;
  TMenuItem again;
  // The number of a deleted item is given out again. The count below is 0 because b is still there
  // but hidden.
  EXPECT_EQ(again.GetItemID(), id);
  EXPECT_EQ(GetMenuItemCount(handle), 0);
}

TEST_F(MenuTest, ShortcutTexts) {
  // Ctrl comes before Alt and Maj, whatever the order of the flags. A key code above one byte,
  // like 0x100, gives an empty text.
  const struct {
    WORD Key;
    TShiftState Shift;
    const char* Text;
  } cases[] = {{'A', ssShift | ssCtrl, "Ctrl+Maj+A"},
               {VK_F1 + 4, ssShift, "Maj+F5"},
               {VK_NUMPAD0 + 7, 0, "7 (pavé num.)"},
               {VK_MULTIPLY, ssCtrl, "Ctrl+* (pavé num.)"},
               {VK_HOME, ssAlt, "Alt+Début"},
               {VK_RETURN, ssCtrl | ssAlt, "Ctrl+Alt+Entrée"},
               {0x100, ssCtrl, ""}};
  for (const auto& [key, shift, text] : cases) EXPECT_EQ(ShortCutToText(MakeShortCut(key, shift)), text);
}
