/*
 * Drives commands the way a user does, with keys, chords, menu entries and answers to dialogs, and
 * checks what becomes of the text, the messages, the captions and the hints. Tests that edit call
 * Open first, since until then no document is active; some use that to check the reasons given for
 * disabled commands. Two tests go through the key table and the menu resources themselves, looking
 * for duplicates. Changed key settings are tried on separate THotKeyManager objects, so the global
 * keys remain as they are.
 */
#include <map>
#include <set>

#include "commands/CommandTables.h"
#include "foundation/settings/Settings.h"
#include "platform/Resources.h"
#include "tests/commands/CommandWindow.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/WindowCommandIds.h"

namespace {

constexpr KeyModifiers Shift = KeyModifiers::Shift, Ctrl = KeyModifiers::Ctrl;

}  // namespace

TEST_F(CommandTest, FilesThatAreInsertedTogetherBeginParagraphsOfTheirOwn) {
  Open();
  const std::u16string letter = Utf8ToWide(testing::TempDir() + "letter.rtf");
  SaveStringToFile(letter, "{\\rtf1 Bonjour}");
  // One answer with two files: they are inserted by a single command, and one Ctrl+Z below removes
  // both.
  CommandHost.AskFiles = [&](TFileQuestion) { return std::vector{letter, letter}; };
  ExecuteCommand(cmInsertFile);
  EXPECT_EQ(Text(0), u"Bonjour");
  EXPECT_EQ(Text(1), u"Bonjour");
  Key('Z', Ctrl);
  EXPECT_EQ(Text(0), u"");

  TDoc open;
  ASSERT_TRUE(open.LoadFile(letter));
  Docs.Add(&open);
  // The change is not saved, so the file still holds only "Bonjour". Finding the longer text below
  // shows that a file which is open is taken from its window.
  open.Do.TypeText(u"Cher ami, ");
  ExecuteCommand(cmInsertFile);
  EXPECT_EQ(Text(1), u"Cher ami, Bonjour");  // as it is on the screen
}

TEST_F(CommandTest, FilesAtTheEndOfASectionLeaveNoEmptyLinesThere) {
  TDocBuilder(Doc).SectionBreak(sbNextPage, u"un").Par(u"deux");
  Open();
  const std::u16string letter = Utf8ToWide(testing::TempDir() + "letter.rtf");
  SaveStringToFile(letter, "{\\rtf1 Bonjour\\par}");
  CommandHost.AskFiles = [&](TFileQuestion) { return std::vector{letter, letter}; };
  // The end of "un", the last paragraph of the first section.
  Doc.SetCaretAt(0, 2);
  ExecuteCommand(cmInsertFile);
  EXPECT_EQ(Text(1), u"Bonjour");
  EXPECT_EQ(Text(2), u"Bonjour");
  // Each file ends with a paragraph mark of its own. If one of them left an empty line, "deux"
  // would be pushed on to 4.
  EXPECT_EQ(Text(3), u"deux");
  EXPECT_EQ(Doc.Sections.size(), 2u);
}

// As long as it lives it is the host for message boxes: it keeps their texts and answers each with
// OK. The destructor leaves no host at all rather than the one before, so two of these must not
// overlap.
struct TMessages : THost {
  TMessages() { SetHost(this); }
  ~TMessages() override { SetHost(nullptr); }
  int ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override {
    return Texts.emplace_back(text), mrOk;
  }
  std::vector<std::string> Texts;
};

TEST_F(CommandTest, OneWordForAllFilesThatLeaveTheirHeadersBehind) {
  TDocBuilder(Doc).Par(u"Texte");
  Open();
  const std::u16string minutes = Utf8ToWide(testing::TempDir() + "minutes.rtf");
  // A header and a second section with two columns: things that belong to a section and not to the
  // paragraphs.
  SaveStringToFile(minutes, "{\\rtf1{\\header Mars\\par}a\\sect\\sectd\\sbknone\\cols2 b\\par}");
  CommandHost.AskFiles = [&](TFileQuestion) { return std::vector{minutes, minutes}; };
  TMessages messages;
  ExecuteCommand(cmInsertFile);
  // Two files lost their header, yet the user is told once; and no header has come into the
  // document.
  EXPECT_EQ(messages.Texts.size(), 1u);
  EXPECT_EQ(Doc.StoryCounts[stHeadersFooters], 0);

  const std::u16string letter = Utf8ToWide(testing::TempDir() + "letter.rtf");
  SaveStringToFile(letter, "{\\rtf1 Bonjour}");
  CommandHost.AskFiles = [&](TFileQuestion) { return std::vector{letter, minutes}; };
  ExecuteCommand(cmInsertFile);
  // Only the second file had a header, so only its name may be in the message.
  EXPECT_NE(messages.Texts.back().find("de \"minutes.rtf\" n'ont"), std::string::npos) << messages.Texts.back();
}

TEST_F(CommandTest, KeysWriteALetter) {
  Open();
  // Bold on the French keyboard layout of commands. Without a selection it applies to what is
  // typed next, so the second press ends it after "Objet".
  Key('G', Ctrl);
  Type(u"Objet");
  Key('G', Ctrl);
  Type(u" : vacances");
  Key(VK_RETURN);
  Key('E', Ctrl);
  Type(u"Bonjourx");
  Key(VK_BACK);
  // Breaks the line within the paragraph: the text below is still that of paragraph 1, with a line
  // break in it.
  Key(VK_RETURN, Shift);
  Type(u"!");
  EXPECT_EQ(DumpDocument(Doc).substr(0, DumpDocument(Doc).find('\n')), "{Bold 1}{Size 20}Objet{Bold 0} : vacances¶");
  EXPECT_EQ(Text(1), u"Bonjour\r\n!");
  EXPECT_EQ(Doc.Pars[1]->Format[ppAlignment], paCenter);

  // Cutting everything leaves one empty paragraph; pasting must bring back the alignment as well
  // as the text.
  Key('A', Ctrl);
  Key('X', Ctrl);
  EXPECT_EQ(Text(0), u"");
  Key('V', Ctrl);
  EXPECT_EQ(Text(0), u"Objet : vacances");
  EXPECT_EQ(Doc.Pars[1]->Format[ppAlignment], paCenter);
  while (Doc.CanUndo()) Key('Z', Ctrl);
  EXPECT_EQ(Text(0), u"");
}

TEST_F(CommandTest, AKeyGoesToTheOtherPaneAndBack) {
  TDocBuilder(Doc).Par(u"Texte");
  Open();
  ExecuteCommand(cmSplit);
  Key(VK_END);
  // Each pane keeps its own caret. End has moved one to 5, the other pane is still at 0, and the
  // second press returns to the 5.
  for (const int32_t caret : {0, 5}) {
    Key(VK_F6, Shift);
    EXPECT_EQ(Doc.Caret.Offset, caret);
  }
}

TEST_F(CommandTest, KeysLeafThroughThePreviewAndWriteNothing) {
  TDocBuilder b(Doc);
  TShape* shape = b.FloatingShape(1500, 1500, wkSquare, {4000, 0, 5500, 1500});
  b.Pars(200, u"Le texte");
  Open();
  Doc.Select(1, 0, 1, 3);
  Doc.SetPrintPreview(true);
  Type(u"aé");
  EXPECT_FALSE(Doc.CanUndo());
  for (const int key : {VK_RETURN, VK_BACK, VK_DELETE, VK_TAB}) {
    for (const KeyModifiers modifiers : {KeyModifiers::None, Shift, Ctrl}) Key(key, modifiers);
    EXPECT_FALSE(Doc.CanUndo()) << key;
  }
  // Neither key may change the selection, which is still the three characters chosen above.
  Key(VK_SPACE, Ctrl);
  Key('X', KeyModifiers::Alt);
  EXPECT_EQ(Selected(), u"Le ");

  Doc.SetCaretAt(0, 0, 0, cfClearSelection);
  Doc.SelectedShapes.Add(shape);
  // Outside the preview an arrow key could move the selected shape; here it must not, which the
  // last check of the undo steps shows.
  Key(VK_RIGHT);
  Doc.SelectedShapes.Clear();
  // Space goes forward, with Shift back again; the page of the caret tells where the preview is.
  Key(VK_SPACE);
  Key(VK_SPACE);
  const int32_t there = Doc.Caret.Page;
  EXPECT_GT(there, 0);
  Key(VK_SPACE, Shift);
  EXPECT_LT(Doc.Caret.Page, there);
  EXPECT_FALSE(Doc.HasSelection() || Doc.CanUndo());
}

TEST_F(CommandTest, EachKeyOfTheTableIsOneAndHasOneCommand) {
  std::map<TKeyWord, std::string> seen;
  ForEachLine("HotKeys", [&](const std::string& line) {
    // The key reaches up to the first space; a line without one is parsed as a whole.
    const TKeyWord key = ParseKeyWord(line.substr(0, line.find(' ')));
    EXPECT_TRUE(key) << "resources/commands/HotKeys.txt names no key in: " << line;
    // When the key is already there, emplace leaves the old entry and returns it, so the message
    // can show both lines.
    const auto [other, first] = seen.emplace(key, line);
    EXPECT_TRUE(first) << "resources/commands/HotKeys.txt has a key twice: " << line << "\n" << other->second;
  });
  // Without lines nothing above would be checked; this makes sure that the table was really read.
  EXPECT_GT(seen.size(), 100u);
}

TEST_F(CommandTest, EachAccessKeyOpensOneEntryOfItsMenu) {
  // A std::function, because the check calls itself for submenus and a plain lambda has no name
  // for itself.
  const std::function<void(TMenuItem&, const std::string&)> check = [&](TMenuItem& menu, const std::string& place) {
    // New for each menu: a letter may come again in a submenu, but not twice at the same level.
    std::map<char16_t, std::string> seen;
    for (TMenuItem* item : menu.GetItems()) {
      const std::u16string caption = LowerCaseW(Utf8ToWide(item->GetCaption()));
      const size_t mark = caption.find(u'&');
      // Without a mark, find gives npos, and npos + 1 wraps round to 0, which passes the first
      // test; the second one sorts this case out. A mark at the very end has no letter after it.
      if (mark + 1 < caption.size() && mark != caption.npos) {
        const auto [other, first] = seen.emplace(caption[mark + 1], item->GetCaption());
        EXPECT_TRUE(first) << place << ": \"" << other->second << "\" and \"" << item->GetCaption() << "\"";
      }
      check(*item, place + " > " + item->GetCaption());
    }
  };
  for (const std::string_view name : ListResources("menus")) {
    TPopupMenu menu;
    LoadMenuResource(menu, name);
    check(*menu.GetItems(), "resources/menus/" + std::string(name) + ".menu");
  }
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
  // The sign reaches the text only if the keyboard still belongs to the document; an open menu
  // would take it.
  User.Type(u"!");
  // Should the menu bar have opened after all, these leave it again, so that the test can go on
  // and fail below.
  User.Key(VK_ESCAPE);
  User.Key(VK_ESCAPE);
  Run();
  EXPECT_GT(Text().size(), 8u);  // the date
  EXPECT_EQ(Text().back(), u'!');
  // The menu is a local object and is gone before the window is.
  Form->SetMenu(nullptr);
}

TEST_F(CommandTest, ChordsTakeTwoKeys) {
  Open();
  Type(u"Un deux trois");
  Key('K', Ctrl);
  Key('T');  // the current word, and no letter
  EXPECT_EQ(Selected(), u"trois");
  Key('K', Ctrl);
  // The second key counts the same while Ctrl is still held down.
  Key('T', Ctrl);
  EXPECT_EQ(Selected(), u"trois");
  Key('K', Ctrl);
  Key('W');  // means nothing, and is not typed
  // Drops the selection; otherwise the point would replace "trois".
  Key(VK_END);
  Type(u".");
  EXPECT_EQ(Text(), u"Un deux trois.");
}

TEST_F(CommandTest, KeysCanBeChanged) {
  THotKeyManager keys;
  const TKeyWord bold = keys.GetCommandKeys(cmBold).at(0);
  EXPECT_EQ(HotKeyToText(bold), "Ctrl+G");
  EXPECT_EQ(HotKeyToText(keys.GetCommandKeys(cmDeleteLine).at(0)), "Ctrl+K, Y");
  // An empty list is a setting too: the command then has no key, not even its default one, and
  // this must survive saving and loading.
  keys.SetCommandKeys(cmBold, {});
  EXPECT_EQ(keys.FindCommand(bold), -1);
  keys.SetCommandKeys(cmItalic, {bold});
  EXPECT_EQ(keys.FindCommand(bold), cmItalic);

  const std::string stored = keys.SaveOverrides();
  THotKeyManager loaded;
  loaded.LoadOverrides(stored);
  EXPECT_EQ(loaded.FindCommand(bold), cmItalic);
  EXPECT_TRUE(loaded.GetCommandKeys(cmBold).empty());
  EXPECT_EQ(loaded.SaveOverrides(), stored);
  // Each beginning of the stored text, from none to all but the last byte, has to be taken without
  // an error.
  for (size_t cut = 0; cut < stored.size(); cut++) loaded.LoadOverrides(stored.substr(0, cut));  // damaged settings
  // The length is given because the text contains zero bytes, at the first of which it would
  // otherwise end.
  loaded.LoadOverrides(std::string("\1\0\0\0\xFF\xFF\xFF\xFF\0\0\0\0", 12));
  // After unusable settings the default keys are in force again, not those loaded before.
  EXPECT_EQ(loaded.FindCommand(bold), cmBold);
  loaded.LoadOverrides(stored);
  // Both have to go: one gives the key to italic, the other keeps bold without any.
  loaded.RemoveOverride(cmItalic);
  loaded.RemoveOverride(cmBold);
  EXPECT_EQ(loaded.FindCommand(bold), cmBold);
}

TEST_F(CommandTest, KeysOfTheSettingsGiveSizesAndSymbols) {
  Open();
  // A size is followed by a tab and its key; a symbol by its font, its code and its key. 937 is
  // the code of Ω, which the key must insert.
  const std::string size = "40\t" + std::to_string(MakeKeyWord(ssCtrl, '3'));
  const std::string symbol = "Arial\t937\t" + std::to_string(MakeKeyWord(ssCtrl, '4'));
  TSettingsStorage settings;
  // Entries are separated by two bars. Beside each good one stand others that cannot be used; they
  // are skipped, and the saved text at the end holds only the good ones.
  settings.Parse("[General]\nComplexCmdHotKeys1=grand\t1||" + size + "\nSymbolHotKeys=Arial\t7\t13316||" + symbol +
                 "||x\n");
  settings.OpenSection("General");
  THotKeyManager keys;
  keys.Load(settings);
  ASSERT_TRUE(keys.KeyDown(ssCtrl, '4'));
  EXPECT_EQ(Doc.Pars[0]->GetChar(0), u'Ω');
  Doc.Select(0, 0, 0, 1);
  // The size needs a selection to apply to, here the Ω just inserted.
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
  // Looks the entry up anew each time, since updating may replace entries. It must exist; where
  // one may be missing, FindMenuItemByCommand is called directly.
  const auto item = [&](int id) -> TMenuItem& { return *FindMenuItemByCommand(menu, id); };

  UpdateMenu(menu, mpMenuBar);
  EXPECT_EQ(item(cmUndo).GetCaption(), "&Annuler\tCtrl+Z");
  EXPECT_FALSE(item(cmUndo).GetEnabled());
  EXPECT_FALSE(item(cmOptions).GetEnabled());  // not built
  EXPECT_EQ(item(cmSave).GetCaption(), "Enre&gistrer\tCtrl+S");
  EXPECT_TRUE(item(cmPageView).GetChecked());

  Type(u"Texte");
  Doc.SelectStory();
  ExecuteCommand(cmBold);
  UpdateMenu(menu, mpMenuBar);
  EXPECT_EQ(item(cmUndo).GetCaption(), "&Annuler la mise en forme de la police\tCtrl+Z");
  EXPECT_TRUE(item(cmCopy).GetEnabled());
  // The command runs at once, but the captions change only with the next UpdateMenu.
  item(cmUndo).Click();
  EXPECT_EQ(GetCheckState(cmBold), csOff);
  UpdateMenu(menu, mpMenuBar);
  EXPECT_EQ(item(cmRedo).GetCaption(), "&Rétablir la mise en forme de la police\tCtrl+Y");

  // The list of windows, and no line that separates nothing from nothing.
  Doc.FileName = u"/home/moi/R&D.rtf";
  TMenuItem& view = *item(cmWindowsMark).GetParent();
  view.Click();
  // The first & marks the access key 1. That of the file name is doubled, so that it is shown as a
  // character, and the folder is left out.
  EXPECT_EQ(item(cmFirstWindow).GetCaption(), "&1 R&&D.rtf");
  EXPECT_TRUE(item(cmFirstWindow).GetChecked());
  Docs.Clear();
  view.Click();
  EXPECT_EQ(FindMenuItemByCommand(menu, cmFirstWindow), nullptr);
  // With the windows gone from the list, no separator may remain just before the last entry.
  EXPECT_FALSE(view.GetItem(view.GetCount() - 2)->IsSeparator());

  // Alt and a letter opens one menu only.
  std::set<char> letters;
  for (const TMenuItem* top : menu.GetItems()->GetItems()) {
    const std::string& caption = top->GetCaption();
    // Equal letters fall together in the set, so its size matches the number of menus only if all
    // differ. A caption without a mark counts with its first letter, as npos + 1 is 0.
    letters.insert(static_cast<char>(toupper(caption[caption.find('&') + 1])));
  }
  EXPECT_EQ(static_cast<int>(letters.size()), menu.GetItems()->GetCount());
}

TEST_F(CommandTest, HintsTellKeysReasonsAndMixtures) {
  EXPECT_EQ(GetCommandHint(cmBold, hfHotKey | hfCategory), "Gras (Ctrl+G) (Catégorie : Police)");
  // This command has no name; with hfMayBeEmpty the hint stays empty instead of saying so.
  EXPECT_EQ(GetCommandHint(cmSuggestionsMark), "Commande inconnue");
  EXPECT_EQ(GetCommandHint(cmSuggestionsMark, hfMayBeEmpty | hfHotKey), "");
  // Setting a size has no key of its own and shows the one that opens the list of sizes.
  EXPECT_EQ(GetHotKeyText(cmSetSize), GetHotKeyText(cmOpenSizeList));
  // Must come before Open: the reason is in the hint only while no document is active.
  EXPECT_NE(GetCommandExtHint(cmBold).find("car il n'y a pas de document actif."), std::string::npos);
  TDocBuilder(Doc).Text(u"a").Format({{cpBold, 1}}).Par(u"b");
  Open();
  Doc.SelectStory();
  // "a" is plain and "b" is bold, so the selection is neither one nor the other.
  EXPECT_EQ(GetCheckState(cmBold), csMixed);
  EXPECT_NE(GetCommandExtHint(cmBold).find("gras et non gras"), std::string::npos);
}
