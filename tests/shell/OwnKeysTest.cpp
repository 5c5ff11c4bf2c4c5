// The dialogs of the keys, and the palette of colours, as a user goes through them.
#include "commands/Commands.h"
#include "commands/formatting/FormatPalette.h"
#include "commands/keys/KeyOwners.h"
#include "commands/menus/CommandMenus.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/GeneralOptions.h"
#include "tests/shell/desktop/Controls.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/keys/HotKeyDialogs.h"
#include "ui/framework/controls/HotKeyField.h"
#include "ui/framework/controls/ListBox.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// The function keys have consecutive codes, so VK_F1 + 8 is F9 and VK_F1 + 7, used further down,
// is F8.
constexpr TKeyWord CtrlG = MakeKeyWord(ssCtrl, 'G'), CtrlAltF9 = MakeKeyWord(ssCtrl | ssAlt, VK_F1 + 8);
constexpr KeyModifiers Ctrl = KeyModifiers::Ctrl, CtrlAlt = KeyModifiers::Ctrl | KeyModifiers::Alt;

// The dialogs are modal, so a test first queues its steps with the Then helpers and opens the
// dialog last. The steps run one after the other while it is open. Questions are answered by
// TAnswers, in the order of its list.
class OwnKeysTest : public ShellTest {
 protected:
  void TearDown() override {
    // Keys refers to the global manager, so this assignment gives the whole program its original
    // keys back.
    Keys = THotKeyManager();
    GetFormatPalette().RestoreDefaults();
    ColorPalette = PaletteBefore;
    ShellTest::TearDown();
  }

  void Then(int key, KeyModifiers modifiers = KeyModifiers::None) {
    User.Later([=, this] { User.Key(key, modifiers); });
  }
  void ThenClick(const char* caption) {
    // Only the pointer is kept until the step runs, so the caption must live that long, as a
    // literal does.
    User.Later([=, this] { ClickOn(User, caption); });
  }
  void ThenSelect(const char* category, const char* command) {
    User.Later([=] {
      // The category comes first, because clicking it decides which commands the second list
      // offers. OnClick is called by hand after the index is set.
      for (const auto& [index, text] : {std::pair(0u, category), std::pair(1u, command)}) {
        TListBox& list = *ShownControls<TListBox>().at(index);
        list.SetItemIndex(list.Items.IndexOfW(Utf8ToWide(text)));
        ASSERT_GE(list.GetItemIndex(), 0) << text;
        list.OnClick(&list);
      }
    });
  }
  void ThenPress(int key, KeyModifiers modifiers) {
    // Clicking the field is a step of its own, so that it has the focus when the key arrives.
    User.Later([this] { User.Click(ShownControls<THotKey>().at(0)->GetHandle()); });
    Then(key, modifiers);
  }
  void ThenAssign(int key, KeyModifiers modifiers) {
    ThenPress(key, modifiers);
    ThenClick("&Attribuer");
  }
  void RunDialog(const char* lastButton) {
    ThenClick(lastButton);
    EXPECT_TRUE(ExecuteCommand(cmHotKeys));
    // If steps were left over, the dialog closed too early and part of the test never ran.
    EXPECT_FALSE(User.StepsLeft());
  }

  THotKeyManager& Keys = GetHotKeyManager();
  const std::vector<TDocColor> PaletteBefore = ColorPalette;
};

TEST_F(OwnKeysTest, AKeyGoesToAnotherCommandAndComesBack) {
  TAnswers answers({mrNo, mrYes});
  ThenSelect("Police", "Italique");
  ThenAssign('G', Ctrl);
  // The first question was answered with No, so the key still belongs to Bold. The second press
  // asks again and gets Yes.
  User.Later([this] { EXPECT_EQ(Keys.FindCommand(CtrlG), cmBold); });
  ThenClick("&Attribuer");
  ThenClick("&Supprimer");  // the first of the two
  RunDialog("OK");
  ASSERT_EQ(answers.Asked.size(), 2u);
  EXPECT_NE(answers.Asked[0].find("déjà attribué à la commande \"Gras\""), std::string::npos);

  // A fresh manager that loads the saved changes stands for the next start of the program.
  THotKeyManager restarted;
  restarted.LoadOverrides(Keys.SaveOverrides());
  EXPECT_EQ(restarted.FindCommand(CtrlG), cmItalic);
  EXPECT_EQ(GetCommandHint(cmItalic, hfHotKey), "Italique (Ctrl+G)");
  AddCommandKey(cmStatistics, CtrlAltF9);
  UpdateMenu(*Form.GetMenu(), mpMenuBar);
  EXPECT_TRUE(FindMenuItemByCommand(*Form.GetMenu(), cmStatistics)->GetCaption().ends_with("...\tCtrl+Alt+F9"));
  // Exactly one entry, marked as changed. Once the originals are back, the key is listed for Bold
  // without that mark.
  EXPECT_EQ(std::ranges::count(GetAssignedHotKeys(), TAssignedKey{"Ctrl+G", "Italique", true}), 1);

  ThenSelect("Toutes les commandes", "Gras");
  ThenClick("Rétablir les &originaux");
  RunDialog("OK");
  EXPECT_EQ(Keys.FindCommand(CtrlG), cmBold);
  EXPECT_EQ(std::ranges::count(GetAssignedHotKeys(), TAssignedKey{"Ctrl+G", "Gras", false}), 1);
}

TEST_F(OwnKeysTest, KeysAreGivenWithoutTheMouse) {
  TAnswers answers({});
  Then('M', KeyModifiers::Alt);  // "Commandes"
  Then(VK_TAB);
  // The first command gets this key; Down goes on to the second, which gets Shift+Tab. An empty
  // field takes that as a key, while plain Tab goes on to the next control.
  Then(VK_F1 + 8, CtrlAlt);
  Then(VK_RETURN);
  Then(VK_DOWN);
  Then(VK_TAB);
  Then(VK_TAB, KeyModifiers::Shift);  // a key like another for the empty field
  Then(VK_RETURN);
  for (int i = 0; i < 3; i++) Then(VK_TAB);  // into the field and through it
  User.Later([] {
    // The three tabs must have passed through the field and left neither the focus nor a key in
    // it.
    EXPECT_FALSE(ShownControls<THotKey>().at(0)->Focused());
    EXPECT_EQ(ShownControls<THotKey>().at(0)->GetHotKey(), 0u);
  });
  Then('N', KeyModifiers::Alt);
  Then(VK_RETURN);
  EXPECT_TRUE(ExecuteCommand(cmHotKeys));
  EXPECT_FALSE(User.StepsLeft());
  EXPECT_EQ(Keys.FindCommand(CtrlAltF9), cmNew);
  EXPECT_EQ(Keys.FindCommand(MakeKeyWord(ssShift, VK_TAB)), cmNewFromTemplate);
}

TEST_F(OwnKeysTest, TheKeyOfAMenuIsOnlyTakenAfterAQuestion) {
  TAnswers answers({mrNo, mrYes});
  ThenSelect("Police", "Italique");
  ThenPress('A', KeyModifiers::Alt);
  Then(VK_RETURN);
  // After No the key has no command, which FindCommand reports as a negative number. The next
  // Return asks again and gets Yes.
  User.Later([this] { EXPECT_LT(Keys.FindCommand(MakeKeyWord(ssAlt, 'A')), 0); });
  Then(VK_RETURN);
  ThenPress(VK_F1 + 8, CtrlAlt);
  Then('A', KeyModifiers::Alt);  // "Attribuer", as the field holds a key
  RunDialog("OK");
  ASSERT_EQ(answers.Asked.size(), 2u);
  EXPECT_NE(answers.Asked[0].find("ouvre le menu \"Affichage\""), std::string::npos);
  EXPECT_EQ(Keys.FindCommand(MakeKeyWord(ssAlt, 'A')), cmItalic);
  EXPECT_EQ(Keys.FindCommand(CtrlAltF9), cmItalic);
}

TEST_F(OwnKeysTest, CancelGivesEveryOwnerItsKeyBack) {
  const TValueHotKey symbol{TValueHotKey::Symbol, u"Arial", 169, CtrlAltF9};
  const TKeyWord ofTemplate = MakeKeyWord(ssCtrl | ssAlt, VK_F1 + 7);
  Keys.SetValueKey(symbol);
  GetFormatPalette().Templates.at(0).Key = ofTemplate;
  // Keys held by a symbol or by a template are taken, so neither may be offered as free.
  EXPECT_FALSE(std::ranges::count(GetFreeHotKeys(true), CtrlAltF9) +
               std::ranges::count(GetFreeHotKeys(true), ofTemplate));
  // One question for each key that has an owner: Ctrl+G of Bold, that of the template, and that of
  // the symbol.
  TAnswers answers({mrYes, mrYes, mrYes});
  ThenSelect("Police", "Italique");
  ThenAssign('G', Ctrl);
  ThenAssign(VK_F1 + 7, CtrlAlt);
  ThenSelect("Tailles de police", "12 pt");
  ThenAssign(VK_F1 + 8, CtrlAlt);
  // Checks that the keys really change hands while the dialog is open; otherwise Cancel would have
  // nothing to give back.
  User.Later([&] {
    EXPECT_EQ(GetKeyOwnerName(CtrlAltF9), "Taille de police (12 pt)");
    EXPECT_EQ(GetFormatPalette().FindKey(ofTemplate), nullptr);
  });
  RunDialog("Annuler");
  EXPECT_NE(answers.Asked.at(2).find("'Arial' symbole #169"), std::string::npos);
  EXPECT_EQ(Keys.FindCommand(CtrlG), cmBold);
  EXPECT_EQ(Keys.FindValueKey(symbol), CtrlAltF9);
  EXPECT_EQ(GetFormatPalette().Templates[0].Key, ofTemplate);
}

TEST_F(OwnKeysTest, SomeKeysAreRefusedAndAFreeOneIsOffered) {
  TAnswers answers({mrOk, mrOk, mrNo});
  // Read before the dialog opens, as it is the key that Return should pick from the list of free
  // ones.
  const TKeyWord firstFree = GetFreeHotKeys(true).at(0);
  ThenSelect("Outils", "Faute d'orthographe suivante");
  ThenAssign(VK_F4, KeyModifiers::Alt);
  // A key in two strokes, Ctrl+K and then Y. It is refused with the second message, after Alt+F4
  // got the first.
  ThenPress('K', Ctrl);
  Then('Y');
  ThenClick("&Attribuer");
  ThenClick("...");
  Then(VK_RETURN);
  // The key is in the field but not assigned yet, so OK asks. The answer No keeps the dialog open
  // for the steps that follow.
  ThenClick("OK");  // too early
  ThenClick("&Attribuer");
  ThenClick("&Voir tous les raccourcis...");
  User.Later([&] {
    const std::u16string line = Utf8ToWide(HotKeyToText(firstFree)) + u"\tFaute d'orthographe suivante";
    EXPECT_GE(ShownControls<TListBox>().at(0)->Items.IndexOfW(line), 0);
  });
  Then(VK_ESCAPE);
  RunDialog("OK");
  ASSERT_EQ(answers.Asked.size(), 3u);
  EXPECT_NE(answers.Asked[0].find("\"Alt+F4\" est réservé"), std::string::npos);
  EXPECT_NE(answers.Asked[1].find("ne peut pas être associée"), std::string::npos);
  EXPECT_NE(answers.Asked[2].find("sans attribuer"), std::string::npos);
  EXPECT_EQ(Keys.GetCommandKeys(cmNextMisspelling), std::vector{firstFree});
}

TEST_F(OwnKeysTest, TheKeyOfTheNextMistakeWorksInTheSpellingMenu) {
  AddCommandKey(cmNextMisspelling, MakeKeyWord(ssCtrl | ssShift, VK_F1 + 8));
  ASSERT_TRUE(Documents.OpenFile(WriteFile("fautes.rtf", "{\\rtf1\\lang1036 Une fotte et une ereur ici.\\par}")));
  GeneralOptions.SCFlags |= scCheckWhileTyping;
  // Queued first, because the menu that opens at the first mistake keeps control until it is
  // closed. The key then goes on to the next mistake, and Escape closes the menu there.
  Then(VK_F1 + 8, Ctrl | KeyModifiers::Shift);
  Then(VK_ESCAPE);
  ExecuteCommand(cmNextMisspelling);
  GeneralOptions.SCFlags &= ~scCheckWhileTyping;
  EXPECT_FALSE(User.StepsLeft());
  // The second mistake, "ereur", covers 17 to 21, so the caret stands right behind it.
  EXPECT_EQ(Documents.Active->Caret.Offset, 22);
}

TEST_F(OwnKeysTest, AFieldDropsThePaletteWhichCanGrowAndBeEmptied) {
  constexpr TDocColor Own = 0x123456;
  TQuestionForm form("");
  auto* box = new TColorBox(&form, Own, "Automatique");
  int changes = 0;
  box->OnChange = [&](TComponent*) { changes++; };
  form.Arrange(InColumn({box}));
  const auto keys = [this](std::initializer_list<int> pressed) {
    for (const int key : pressed) Then(key);
  };
  keys({VK_F4, VK_RIGHT, VK_RETURN});  // "+"; the colour then begins the tenth row
  keys({VK_UP, VK_RETURN});
  keys({VK_F4, VK_RETURN});  // the same again
  User.Later([&] {
    EXPECT_EQ(ColorPalette.size(), 74u);
    EXPECT_EQ(ColorPalette.back(), Own);
    // The added colour is number 73, and one row up is eight less: 65.
    EXPECT_EQ(box->GetProperty(), ColorPalette[65]);
  });
  keys({VK_HOME, VK_F4, VK_DOWN, VK_RETURN});
  User.Later([&] { EXPECT_EQ(box->GetProperty(), ColorPalette[1]); });
  for (const char* button : {"Annuler", "OK"}) {
    Then(VK_F4);
    // Ten steps down lead past the ten rows of colours to the buttons below them.
    for (int i = 0; i < 10; i++) Then(VK_DOWN);
    keys({VK_RIGHT, VK_RETURN});  // "Modifier..."
    // In the second round this shows that "Annuler" has brought back all the colours removed in
    // the first.
    User.Later([] { EXPECT_EQ(ColorPalette.size(), 74u); });
    // Each press removes one colour, so 73 of them take the palette from 74 to one, the automatic
    // colour.
    for (int i = 0; i < 73; i++) Then('S', KeyModifiers::Alt);
    ThenClick(button);
  }
  Then(VK_ESCAPE);
  form.ShowModal();
  EXPECT_FALSE(User.StepsLeft());
  EXPECT_EQ(ColorPalette, std::vector{AutoColor});
  EXPECT_EQ(changes, 4);
}

}  // namespace
