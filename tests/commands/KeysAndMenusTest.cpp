#include <set>

#include "foundation/settings/Settings.h"
#include "tests/commands/CommandWindow.h"

namespace {

constexpr KeyModifiers Shift = KeyModifiers::Shift, Ctrl = KeyModifiers::Ctrl;

}  // namespace

TEST_F(CommandTest, KeysWriteALetter) {
  Open();
  Key('G', Ctrl);
  Type(u"Objet");
  Key('G', Ctrl);
  Type(u" : vacances");
  Key(VK_RETURN);
  Key('E', Ctrl);
  Type(u"Bonjourx");
  Key(VK_BACK);
  Key(VK_RETURN, Shift);
  Type(u"!");
  EXPECT_EQ(DumpDocument(Doc).substr(0, DumpDocument(Doc).find('\n')), "{Size 20}{Bold 1}Objet{Bold 0} : vacances¶");
  EXPECT_EQ(Text(1), u"Bonjour\r\n!");
  EXPECT_EQ(Doc.Pars[1]->Format[ppAlignment], paCenter);

  Key('A', Ctrl);
  Key('X', Ctrl);
  EXPECT_EQ(Text(0), u"");
  Key('V', Ctrl);
  EXPECT_EQ(Text(0), u"Objet : vacances");
  EXPECT_EQ(Doc.Pars[1]->Format[ppAlignment], paCenter);
  while (Doc.CanUndo()) Key('Z', Ctrl);
  EXPECT_EQ(Text(0), u"");
}

// Releasing Alt opens the menu bar only when nothing else was pressed meanwhile.
TEST_F(CommandTest, KeysWithAltLeaveTheMenuBarAlone) {
  Open();
  TMainMenu menu(nullptr);
  LoadMenuResource(menu, "MAIN");
  Form->SetMenu(&menu);
  Run();
  User.KeyDown(VK_MENU);
  User.KeyDown(VK_SHIFT);
  User.Key('D');
  User.KeyUp(VK_SHIFT);
  User.KeyUp(VK_MENU);
  User.Type(u"!");
  User.Key(VK_ESCAPE);
  User.Key(VK_ESCAPE);
  Run();
  EXPECT_GT(Text().size(), 8u);  // the date
  EXPECT_EQ(Text().back(), u'!');
  Form->SetMenu(nullptr);
}

TEST_F(CommandTest, ChordsTakeTwoKeys) {
  Open();
  Type(u"Un deux trois");
  Key('K', Ctrl);
  Key('T');  // the current word, and no letter
  EXPECT_EQ(Selected(), u"trois");
  Key('K', Ctrl);
  Key('T', Ctrl);
  EXPECT_EQ(Selected(), u"trois");
  Key('K', Ctrl);
  Key('W');  // means nothing, and is not typed
  Key(VK_END);
  Type(u".");
  EXPECT_EQ(Text(), u"Un deux trois.");
}

TEST_F(CommandTest, KeysCanBeChanged) {
  THotKeyManager keys;
  const TKeyWord bold = keys.GetCommandKeys(12120).at(0);
  EXPECT_EQ(HotKeyToText(bold), "Ctrl+G");
  EXPECT_EQ(HotKeyToText(keys.GetCommandKeys(3280).at(0)), "Ctrl+K, Y");
  keys.SetCommandKeys(12120, {});
  EXPECT_EQ(keys.FindCommand(bold), -1);
  keys.SetCommandKeys(12140, {bold});
  EXPECT_EQ(keys.FindCommand(bold), 12140);

  const std::string stored = keys.SaveOverrides();
  THotKeyManager loaded;
  loaded.LoadOverrides(stored);
  EXPECT_EQ(loaded.FindCommand(bold), 12140);
  EXPECT_TRUE(loaded.GetCommandKeys(12120).empty());
  EXPECT_EQ(loaded.SaveOverrides(), stored);
  for (size_t cut = 0; cut < stored.size(); cut++) loaded.LoadOverrides(stored.substr(0, cut));  // damaged settings
  loaded.LoadOverrides(std::string("\1\0\0\0\xFF\xFF\xFF\xFF\0\0\0\0", 12));
  EXPECT_EQ(loaded.FindCommand(bold), 12120);
  loaded.LoadOverrides(stored);
  loaded.RemoveOverride(12140);
  loaded.RemoveOverride(12120);
  EXPECT_EQ(loaded.FindCommand(bold), 12120);
}

TEST_F(CommandTest, KeysOfTheSettingsGiveSizesAndSymbols) {
  Open();
  const std::string size = "40\t" + std::to_string(MakeKeyWord(ssCtrl, '3'));
  const std::string symbol = "Arial\t937\t" + std::to_string(MakeKeyWord(ssCtrl, '4'));
  TSettingsStorage settings;
  settings.Parse("[General]\nComplexCmdHotKeys1=grand\t1||" + size + "\nSymbolHotKeys=Arial\t7\t13316||" + symbol +
                 "||x\n");
  settings.OpenSection("General");
  THotKeyManager keys;
  keys.Load(settings);
  ASSERT_TRUE(keys.KeyDown(ssCtrl, '4'));
  EXPECT_EQ(Doc.Pars[0]->GetChar(0), u'Ω');
  Doc.Select(0, 0, 0, 1);
  ASSERT_TRUE(keys.KeyDown(ssCtrl, '3'));
  EXPECT_EQ(Doc.Pars[0]->GetPlainFormat(1)[cpSize], 40);

  TSettingsStorage saved;
  saved.OpenSection("General");
  keys.Save(saved);
  EXPECT_EQ(saved.ReadString("ComplexCmdHotKeys1"), size);
  EXPECT_EQ(saved.ReadString("SymbolHotKeys"), symbol);
}

TEST_F(CommandTest, TheMenuBarTellsTheState) {
  Open();
  AnswerDialogs();
  TMainMenu menu(nullptr);
  LoadMenuResource(menu, "MAIN");
  PrepareMenu(menu);
  const auto item = [&](int id) -> TMenuItem& { return *FindMenuItemByCommand(menu, id); };

  UpdateMenu(menu, mpMenuBar);
  EXPECT_EQ(item(3840).GetCaption(), "&Annuler\tCtrl+Z");
  EXPECT_FALSE(item(3840).GetEnabled());
  EXPECT_FALSE(item(640).GetEnabled());  // not built
  EXPECT_EQ(item(180).GetCaption(), "Enre&gistrer\tCtrl+S");
  EXPECT_TRUE(item(8101).GetChecked());

  Type(u"Texte");
  Doc.SelectStory();
  ExecuteCommand(12120);
  UpdateMenu(menu, mpMenuBar);
  EXPECT_EQ(item(3840).GetCaption(), "&Annuler la mise en forme de la police\tCtrl+Z");
  EXPECT_TRUE(item(3340).GetEnabled());
  item(3840).Click();
  EXPECT_EQ(GetCheckState(12120), csOff);
  UpdateMenu(menu, mpMenuBar);
  EXPECT_EQ(item(3860).GetCaption(), "&Rétablir la mise en forme de la police\tCtrl+Y");

  // The list of windows, and no line that separates nothing from nothing.
  Doc.FileName = u"/home/moi/R&D.rtf";
  TMenuItem& view = *item(90300).GetParent();
  view.Click();
  EXPECT_EQ(item(90105).GetCaption(), "&1 R&&D.rtf");
  EXPECT_TRUE(item(90105).GetChecked());
  Docs.Clear();
  view.Click();
  EXPECT_EQ(FindMenuItemByCommand(menu, 90105), nullptr);
  EXPECT_FALSE(view.GetItem(view.GetCount() - 2)->IsSeparator());

  // Alt and a letter opens one menu only.
  std::set<char> letters;
  for (const TMenuItem* top : menu.GetItems()->GetItems()) {
    const std::string& caption = top->GetCaption();
    letters.insert(static_cast<char>(toupper(caption[caption.find('&') + 1])));
  }
  EXPECT_EQ(static_cast<int>(letters.size()), menu.GetItems()->GetCount());
}

TEST_F(CommandTest, HintsTellKeysReasonsAndMixtures) {
  EXPECT_EQ(GetCommandHint(12120, hfHotKey | hfCategory), "Gras (Ctrl+G) (Catégorie : Police)");
  EXPECT_EQ(GetCommandHint(812), "Commande inconnue");
  EXPECT_EQ(GetCommandHint(812, hfMayBeEmpty | hfHotKey), "");
  EXPECT_EQ(GetHotKeyText(212200), GetHotKeyText(12080));
  EXPECT_NE(GetCommandExtHint(12120).find("car il n'y a pas de document actif."), std::string::npos);
  TDocBuilder(Doc).Text(u"a").Format({{cpBold, 1}}).Par(u"b");
  Open();
  Doc.SelectStory();
  EXPECT_EQ(GetCheckState(12120), csMixed);
  EXPECT_NE(GetCommandExtHint(12120).find("gras et non gras"), std::string::npos);
}
