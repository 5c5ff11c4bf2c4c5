// The proofing tools in the program as it runs, used through its keys, menus and dialogs.
#include <random>

#include "commands/CommandTable.h"
#include "commands/toolbars/ToolbarMenus.h"
#include "editing/Actions.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/PrimaryLanguages.h"
#include "foundation/text/Text.h"
#include "proofing/Completion.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/SpellOptions.h"
#include "proofing/spelling/Spellchecker.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/proofing/CompletionList.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/ProofingHost.h"
#include "ui/dialogs/proofing/WordListEditor.h"
#include "ui/framework/Screen.h"

namespace {

// Types into documents of the running program and checks spelling marks, corrections, lists made
// while typing, word completion and the language that text gets. Open makes the document, and Type
// sends the keys one by one. A menu or modal dialog keeps control until it closes, so its keys are
// queued with Then or User.Later before the call that opens it. TAnswers holds the answers for
// message boxes and collects their texts. Results are read back as a short string from Text or as
// red pixels in a screenshot.
constexpr int32_t French = 1036;
constexpr KeyModifiers Alt = KeyModifiers::Alt;

// The two private members hold the correcting and checking flags for as long as the fixture lives,
// so a test that changes options works on top of known ones.
class ProofingTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    GetSpellcheckManager().GetChecker(French);
  }

  // The static count gives each file a name of its own, so several documents can be open in one
  // test. The language is set at the head and holds until the text sets another. The \par is added
  // here, so even an empty text has its paragraph.
  TDoc& Open(const std::string& text, int32_t language = French) {
    static int count = 0;
    const std::string head = "{\\rtf1\\lang" + std::to_string(language) + " ";
    EXPECT_TRUE(Documents.OpenFile(WriteFile("proofing" + std::to_string(count++) + ".rtf", head + text + "\\par}")));
    Form.UserActive();
    Wait(100);
    return *Documents.Active;
  }

  // Enter and Tab go as keys, the rest as characters. Messages are handled after each one, so that
  // a correction or a list is made before the next character comes, as with someone typing.
  void Type(std::u16string_view text) {
    for (const char16_t c : text) {
      if (c == u'\r')
        User.Key(VK_RETURN);
      else if (c == u'\t')
        User.Key(VK_TAB);
      else
        User.Type({&c, 1});
      App->ProcessMessages();
    }
  }

  // Keys for the menu or the dialog that comes next.
  void Then(int key, KeyModifiers modifiers = KeyModifiers::None) {
    User.Later([=, this] { User.Key(key, modifiers); });
  }
  void OpenMenu() {
    User.Key(VK_APPS);
    App->ProcessMessages();
  }

  // Writes a document in short: a list number stands in angle brackets without its spaces, a
  // bullet leaves them empty, a paragraph ends with a bar, tabs vanish and a nonbreaking space
  // becomes a tilde. A first item numbered 1. with the text A gives <1.>A|.
  static std::string Text(TDoc& doc) {
    std::u16string text;
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      text += doc.Pars[par]->GetList() ? u"<" + RemoveCharW(doc.Pars[par]->GetListNumberText(), u' ') + u">" : u"";
      text += ReplaceCharW(doc.Pars[par]->GetText(), scParEnd, u'|');
    }
    return WideToUtf8(ReplaceCharW(RemoveCharW(text, scTab), scNoBreakSpace, u'~'));
  }

  bool ShowsRedLine(TDoc& doc) {
    Wait();
    const Screenshot shot = TakeScreenshot(Documents.FormOf(doc).GetHandle());
    // Red must be above green by more than 150. Pure red passes, 255 against 0, while black, white
    // and grey have both equal and fail.
    return std::ranges::any_of(shot.Pixels, [](DWORD pixel) { return (pixel >> 16 & 255) > (pixel >> 8 & 255) + 150; });
  }

 private:
  // Taken from option objects built on the spot, so these are the default flags, whatever the
  // settings say.
  const TValueScope<uint16_t> correcting_{AutocorrectOptions.Flags, TAutocorrectGeneralOptions().Flags};
  const TValueScope<uint16_t> checking_{GeneralOptions.SCFlags, TGeneralOptions().SCFlags};
};

TEST_F(ProofingTest, AWordIsMarkedWhenItEndsOrAfterAPause) {
  TDoc& doc = Open("");
  Type(u"Une orthografe");
  EXPECT_FALSE(ShowsRedLine(doc));
  Type(u" ");
  EXPECT_TRUE(ShowsRedLine(doc));
  // The space is gone and the caret touches the word again, so it counts as unfinished and its
  // mark is hidden.
  User.Key(VK_BACK);
  EXPECT_FALSE(ShowsRedLine(doc));
  // The pause that ends a word is about five seconds: after 4900 ms there is no mark yet, 200 ms
  // later there is.
  Wait(4900);
  EXPECT_FALSE(ShowsRedLine(doc));
  Wait(200);
  EXPECT_TRUE(ShowsRedLine(doc));
  EXPECT_EQ(BackgroundSpelling().GetState(doc), spsErrors);

  Then(VK_RETURN);  // the first suggestion is chosen already
  OpenMenu();
  EXPECT_EQ(Text(doc), "Une orthographe|");
  Wait(100);
  EXPECT_EQ(BackgroundSpelling().GetState(doc), spsNoErrors);
  // These commands need an error at the caret, and after the correction there is none.
  for (const int command :
       {cmIgnoreWord, cmClearIgnoredWords, cmEditDictionary, cmAutocorrectWord, cmSpellWord, cmDeleteDoubledWord}) {
    EXPECT_FALSE(IsCommandEnabled(command)) << command;
  }
}

TEST_F(ProofingTest, WordsTypedAtSeveralPlacesAreMarkedWhenTheyEnd) {
  TDoc& doc = Open("un x et x");
  // The two letters x are at 3 and 8. Both are selected, so what is typed replaces them at once
  // and leaves a caret behind each word.
  doc.Selection = MakeCharFragment(0, 3);
  doc.Selection.Add(MakeCharFragment(0, 8));
  doc.SelectionChanged();
  // Counts the marks that exist but aren't shown, because their word is still being written. A
  // paragraph that has no spelling state gives -1, so a check that hasn't run can't pass for 0.
  const auto countHidden = [&] {
    Wait(100);
    const TSpellState* state = doc.Pars[0]->Spelling.get();
    return state
               ? std::ranges::count_if(
                     state->Marks, [&](const TSpellMark& mark) { return BackgroundSpelling().IsPending(doc, 0, mark); })
               : -1;
  };
  Type(u"orthografe");
  EXPECT_EQ(countHidden(), 2);
  Type(u" ");
  EXPECT_EQ(countHidden(), 0);
}

TEST_F(ProofingTest, TheMenuDeletesADoubleAndAddsToTheDictionary) {
  TDoc& other = Open("Zorglub");
  TDoc& doc = Open("Zorglub et le le chat");
  // Offset 15 is inside the second le, which takes up 14 and 15, so the menu offers to delete the
  // double.
  doc.SetCaretAt(0, 15);
  Then('S');
  OpenMenu();
  EXPECT_EQ(Text(doc), "Zorglub et le chat|");
  doc.SetCaretAt(0, 2);
  TAnswers answers({mrYes});
  Then('A');
  OpenMenu();
  EXPECT_FALSE(ShowsRedLine(doc));
  // The word is known at once in a document that was open before, too. In the file it is written
  // in lower case.
  Documents.Activate(other);
  EXPECT_FALSE(ShowsRedLine(other));
  EXPECT_EQ(LoadFileBytes(GetAppFolder(SpellingFolder) + u"Dictionnaire personnel (fr).tlx"), "zorglub\n");
}

TEST_F(ProofingTest, TheDialogGoesRoundAndSaysSo) {
  TDoc& doc = Open("Une orthografe. Deux motz, trois motz et blurp.");
  // Offset 17 is inside Deux, behind the first error, so the pass has to go round. It meets motz
  // first, where mots and Alt+U replace both; Alt+G passes over blurp; and Enter takes the
  // suggestion for orthografe, back at the start.
  doc.SetCaretAt(0, 17);
  TAnswers answers({});
  User.Later([&] { User.Type(u"mots"); });
  Then('U', Alt);
  Then('G', Alt);
  Then(VK_RETURN);
  ExecuteCommand(cmSpelling);
  EXPECT_EQ(Text(doc), "Une orthographe. Deux mots, trois mots et blurp.|");
  EXPECT_EQ(answers.Asked, std::vector<std::string>{"La vérification orthographique est terminée."});
}

TEST_F(ProofingTest, TheDialogKeepsTheWordAndItsOwnTitleInSight) {
  constexpr int lines = 40;
  std::string text;
  // One error to a line makes the word move down the window, so the dialog can't stay where it was
  // and still leave the word free.
  for (int i = 0; i < lines; i++) text += "Un motz.\\par ";
  TDoc& doc = Open(text);
  doc.SetCaretAt(0, 0);
  TAnswers answers({});
  for (int i = 0; i < lines; i++) {
    User.Later([&, i] {
      RECT dialog;
      GetWindowRect(GetActiveWindow(), &dialog);
      const RECT caret = GetCaretBand(doc);
      // The top may not come nearer to the edge of the work area than the height of a caption.
      EXPECT_GE(dialog.top, GetWorkArea().top + GetSystemMetrics(SM_CYCAPTION)) << i;
      // The point tested is halfway down the caret's left edge, in the line of the word in
      // question. Alt+G then goes on to the next error, so forty queued steps serve forty errors.
      EXPECT_FALSE(PtInRect(&dialog, {caret.left, (caret.top + caret.bottom) / 2})) << i;
      User.Key('G', Alt);
    });
  }
  ExecuteCommand(cmSpelling);
}

TEST_F(ProofingTest, TheDialogChecksHeadersToo) {
  // The main text has no error, so the dialog must come up for the header. Meanwhile the header is
  // being edited, and afterwards the document has to be back in its main text.
  TDoc& doc = Open("Bon.");
  doc.ToggleHeaderFooterEditing();
  doc.Do.TypeText(u"Un motz");
  doc.LeaveHeaderFooter();
  TAnswers answers({});
  User.Later([&] {
    EXPECT_TRUE(doc.EditedField);
    User.Type(u"mot");
  });
  Then(VK_RETURN);
  ExecuteCommand(cmSpelling);
  EXPECT_FALSE(doc.EditedField);
  EXPECT_NE(doc.GetRangeText(doc.GetStoryRange(stHeadersFooters)).find(u"Un mot\r"), std::u16string::npos);
  EXPECT_EQ(answers.Asked, std::vector<std::string>{"La vérification orthographique est terminée."});
}

// Types into a new document for each row and compares it through Text. For 1. a, Enter, Enter, 2.
// b, Enter, the label becomes a number and the letter a capital; the second Enter turns the empty
// item into a plain paragraph; 2. takes the list up again; and the last Enter leaves an empty item
// 3.
TEST_F(ProofingTest, EnterMakesListsRulesAndTables) {
  // A label that doesn't fit what came before stays text, as 3. does after a list that stopped at
  // 1. Capital letters and Roman numbers wait for the next one: A. Martin alone is a name, while
  // A. un point followed by B. deux gives two items, the first one made afterwards. Three hyphens
  // alone on a line become a rule, which Text shows as a line feed.
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"- un\rdeux\r\r", "<>Un|<>Deux|||"},
      {u"1. a\r\r2. b\r", "<1.>A||<2.>B|<3.>|"},
      {u"1. a\r\r3. b\r", "<1.>A||3. B||"},
      {u"1. a\r\r1. b\r", "<1.>A||<1.>B|<2.>|"},
      {u"(i) a\r", "<(i)>A|<(ii)>|"},
      {u"---\rx", "\n|x|"},
      {u"--- Bonjour\r", "--- Bonjour||"},
      {u"A. un point\rB. deux\r", "<A.>Un point|<B.>Deux|<C.>|"},
      {u"A. Martin\r", "A. Martin||"},
      {u"A. Petit, Le Lac, 2e éd.\rJ. Verne\r", "A. Petit, Le Lac, 2e éd.|J. Verne||"},
      {u"a) un b) deux\r", "a) un b) deux||"},
      {u"* * *\r", "* * *||"},
      {u"> 60 ans\r", "> 60 ans||"},
      {u"1. a\r\tb\r\r\r\r2. c\r", "<1.>A|<1.1.>B||||<2.>C|<3.>|"},
      {u"1. a\r2. b\r5. c\r", "<1.>A|<2.>B|5. C||"},  // what the item has already goes
      {u"I. Les faits\rII. La suite\r", "<I.>Les faits|<II.>La suite|<III.>|"},
      {u"(a) a\rb\r(c) c\r", "<(a)>A|<(b)>B|<(c)>C|<(d)>|"},
      {u"1. a\r\t1.1 b\r1.2. c\r3 d\r", "<1.>A|<1.1.>B|<1.2.>C|<1.3.>3 d|<1.4.>|"},
      {u"* a\r* b\r- c\r> d\r", "<>A|<>B|<>C|<>D|<>|"},
      {u"* a\r- 3 kg\r> 5\r- 2,5\r", "<>A|<>- 3 kg|<>> 5|<>- 2,5|<>|"},  // signs of values
      {u"- A. Dupont\rI. Martin, interne\r", "<>A. Dupont|<>I. Martin, interne|<>|"},
      {u"1. a\rA. b\rB. c\r2. d\r", "<1.>A|<A.>B|<B.>C|<2.>D|<3.>|"},
      {u"- a\r- 3 œufs\r", "<>A|<>3 œufs|<>|"},
      {u"- Bonjour.\r— Bonsoir.\r", "<>Bonjour.|<>— Bonsoir.|<>|"},
      {u"- a\r* fin *\r", "<>A|<>* Fin *|<>|"},
      {u"1. a\ra) b\rb) c\r2. d\r", "<1.>A|<a)>B|<b)>C|<2.>D|<3.>|"},
      {u"(a) a\r(i) b\r(ii) c\r(b) d\r", "<(a)>A|<(i)>B|<(ii)>C|<(b)>D|<(c)>|"},
      {u"1. a\r\ta) b\r\ti) c\rb) d\r2. e\r\ta) f\r", "<1.>A|<a)>B|<i)>C|<b)>D|<2.>E|<a)>F|<b)>|"},
      {u"1. a\r\ta) b\r2. c\r\td\r", "<1.>A|<a)>B|<2.>C|<a)>D|<b)>|"},  // Tab gives what the items before have
      {u"1. a\r\t- b\r12. c\r2. d\r", "<1.>A|<>B|<>12. C|<2.>D|<3.>|"},
      {u"1. a\r2. a) b\r", "<1.>A|<2.>a) b|<3.>|"},
      {u"I. Les faits\r- un\rdeux\rII. La suite\r", "I. Les faits|<>Un|<>Deux|II. La suite||"},
      // Labels that the text goes on with itself
      {u"Art. 1 a\ra) b\rArt. 2 c\rd\r", "Art. 1 a|<a)>B|Art. 2 c|D||"},
      {u"Le 12 mai, visite\r- a\rLe 13 mai\r", "Le 12 mai, visite|<>A|<>Le 13 mai|<>|"},
      {u"Partie A\r1. a\rPartie B\r1. b\r", "Partie A|<1.>A|Partie B|<1.>B|<2.>|"},
      {u"I. Introduction\rA. un\rB. deux\rII. Conclusion\r", "I. Introduction|<A.>Un|<B.>Deux|II. Conclusion||"},
      {u"Lot 1 a\r1. Lot 1 b\r2. Lot 2 c\r", "Lot 1 a|<1.>Lot 1 b|<2.>Lot 2 c|<3.>|"},
      {u"1. a\r1.1 b\r1.2 c\r2. d\r3 e\r", "<1.>A|1.1 b|1.2 c|<2.>D|<3.>3 e|<4.>|"},
  };
  for (const auto& [typed, result] : cases) {
    TDoc& doc = Open("");
    Type(typed);
    EXPECT_EQ(Text(doc), result) << WideToUtf8(typed);
  }
  TDoc& english = Open("");
  english.Do.SetDefaultLanguage(1033);
  Type(u"Bring:\r- IDs\r2 cups\ra lunch.\rTea\rwater\r\r\rDo:\r- Wait\rgo\r");
  EXPECT_EQ(Text(english), "Bring:|<>IDs|<>2 cups|<>a lunch.|<>Tea|<>water|||Do:|<>Wait|<>Go|<>|");
  // Only the words are looked for here: they must survive, whatever becomes of the label.
  for (const char16_t* label : {u"1.", u"I.", u"a)"}) {
    TDoc& steps = Open("");
    Type(u"Il faut :\r" + std::u16string(label) + u" ouvrir la porte ;\rsortir.\r");
    EXPECT_NE(Text(steps).find("ouvrir la porte"), std::string::npos);
  }

  TDoc& scenes = Open("");
  Type(u"* * *\r");
  // The new item is typed in front of the line of stars, which must not be drawn into the list by
  // it.
  scenes.SetCaretAt(0, 0);
  Type(u"- a\r");
  EXPECT_EQ(Text(scenes), "<>A|* * *||");

  TDoc& list = Open("");
  Type(u"* un\r");
  EXPECT_TRUE(list.Pars[1]->GetList() && list.Pars[1]->GetList()->IsBulletLevel(0));
  // One undo takes back the list alone: the star and the space are there again as typed, and the
  // text stays.
  list.Undo();
  EXPECT_EQ(Text(list), "* un||");

  TDoc& heading = Open("");
  TStyle& style = *heading.Styles.NewStyle();
  // After Enter the paragraph goes over to the first style, and the heading's number must not go
  // along.
  style.NextStyle = 0;
  heading.Do.ApplyStyle(style.ParFormat[ppStyle]);
  Type(u"1. Titre\rTexte\r");
  EXPECT_EQ(Text(heading), "<1.>Titre|Texte||");

  TDoc& cells = Open("");
  // The row of plus signs makes a table with two cells, and Tab then goes to the next cell. It
  // ends a word as a space does, so coeur is corrected before the cell is left. A cell's first
  // letter stays small here, but sel after the full stop gets its capital.
  Type(u"+\t+\t+\rboeuf haché. sel\tcoeur\t");
  EXPECT_EQ(cells.Pars[0]->GetText() + cells.Pars[1]->GetText(), u"bœuf haché. Sel\4cœur\4");

  TDoc& table = Open("");
  // The plus signs mark the edges of the columns. The two tabs between the first two make a column
  // of two tab intervals, so the right edges are at 2 and 3, and x lands in the first cell.
  Type(u"+\t\t+\t+\rx");
  const TTableRow* row = table.GetTableRow(0);
  ASSERT_TRUE(row && row->CellCount() == 2);
  EXPECT_EQ(row->CellRight(0), 2 * table.DefaultTabInterval);
  EXPECT_EQ(row->CellRight(1), 3 * table.DefaultTabInterval);
  EXPECT_EQ(table.Pars[0]->GetChar(0), u'x');
}

TEST_F(ProofingTest, TypingOverSeveralRangesIsCorrectedInEach) {
  std::string longText;
  for (int i = 0; i < 700; i++) longText += "mot ";
  for (const std::string& between : {std::string("et "), longText}) {
    TDoc& doc = Open("Un x " + between + "x.");
    doc.Selection = MakeCharFragment(0, 3);
    // The second x comes after the five characters of the beginning and the text between, which is
    // 3 or 2800 characters long.
    doc.Selection.Add(MakeCharFragment(0, 5 + static_cast<int32_t>(between.size())));
    doc.SelectionChanged();
    Type(u"coeur ");
    // Undo and redo have to bring back both places, since pur is typed right after them and must
    // land in each.
    ExecuteCommand(cmUndo);
    ExecuteCommand(cmRedo);
    Type(u"pur");
    EXPECT_EQ(Text(doc), "Un cœur pur " + between + "cœur pur.|");
  }
}

TEST_F(ProofingTest, ATextOf64CharactersIsNoCompletion) {
  TDoc& doc = Open(std::string(64, 'z'));
  TAnswers answers({});
  for (const int32_t length : {63, 64}) {
    doc.Select(0, 0, 0, length);
    ExecuteCommand(cmAddToWordCompletion);
    // 63 characters are taken without a word, 63 - 63 = 0 boxes, and 64 bring one.
    EXPECT_EQ(std::ssize(answers.Asked), length - 63);
  }
}

TEST_F(ProofingTest, OkTakesWhatWasTypedLastInAList) {
  Open("texte");
  // Presses OK straight after the typing, without the button that adds to the list. With an empty
  // text, OK is all that is pressed.
  const auto typeAndPressOk = [this](std::u16string text) {
    User.Later([this, text] { User.Type(text); });
    User.Later([this] {
      auto* dialog = dynamic_cast<TStdDlgForm*>(FindControl(GetActiveWindow()));
      User.Click(dialog->DlgButtons->Row[dbOk]->GetHandle());
    });
  };
  std::vector<std::u16string> words{u"a"};
  typeAndPressOk(u"b");
  ASSERT_TRUE(ExecuteStringListEditor("Exceptions", "&Mots :", htHyphenation, words));
  EXPECT_EQ(words, (std::vector<std::u16string>{u"a", u"b"}));
  typeAndPressOk(u"");
  ASSERT_TRUE(ExecuteStringListEditor("Dictionnaire", "&Mots :", htSpelling, words, u"offert"));
  EXPECT_EQ(words.size(), 2u) << "what only was offered isn't added";

  Then('M', Alt);
  typeAndPressOk(u"perlimpinpin");
  ExecuteCommand(cmWordCompletion);
  EXPECT_TRUE(std::ranges::count(GetCompletionManager().GetWords(French).List(), u"perlimpinpin"));

  // The dialog opens with cad7 as the abbreviation, so what is typed becomes its replacement.
  typeAndPressOk(u"c'est-à-dire");
  ExecuteAutocorrectOptionsDialog(French, u"cad7");
  TAutocorrectLangOptions& options = GetAutocorrectManager().GetLangOptions(French);
  EXPECT_TRUE(options.Replacements().contains(u"cad7"));
  // This abbreviation exists already. Typing it over cad7 and pressing OK must leave it with its
  // own replacement.
  options.SetReplacement({u"abr7", u"abréviation"});
  Then('R', Alt);
  typeAndPressOk(u"abr7");
  ExecuteAutocorrectOptionsDialog(French, u"cad7");
  EXPECT_EQ(options.Replacements().at(u"abr7").To, u"abréviation") << "it was only looked up";
}

TEST_F(ProofingTest, ASmallPictureBecomesABullet) {
  TDoc& doc = Open("");
  ExecuteParamCommand(cmInsertPicture, {Fixture("pictures/bmp24.bmp")});
  doc.SetCaretAt(0, 1, 0, cfClearSelection);
  Type(u" Un\r");
  ASSERT_TRUE(doc.Pars[1]->GetList());
  EXPECT_TRUE(doc.Pars[1]->GetList()->Levels[0].PictureBullet);
  // The two letters and the paragraph end make 3, so the picture and the space behind it have left
  // the text for the list's bullet.
  EXPECT_EQ(doc.Pars[0]->Length(), 3);
}

// Whatever is typed and corrected wherever, all of it can be undone.
TEST_F(ProofingTest, RandomTypingAndAPassAreUndone) {
  constexpr const char16_t* pieces[] = {u" ",     u"\r",      u"\t",       u"\"",  u"'",  u"dasn",     u"coeur",
                                        u"1er",   u"1/2",     u"(c)",      u"...", u" !", u"www.a.fr", u"\r* ",
                                        u"\r1. ", u"\r---\r", u"\r+\t+\r", u"ABc", u".",  u","};
  struct TRandomAnswers : TPassQuestions {
    // Starts from the fixed default seed, so each run types the same and a failure can be
    // repeated. Places, pieces and answers are drawn from this one sequence.
    std::minstd_rand Random;
    TPassAnswer Ask(const std::string&, const std::u16string&) override { return Random() % 2 ? paAccept : paReject; }
  } user;
  for (int round = 0; round < 4; round++) {
    // The text has a field, footnotes, a table, formatting inside a word and a second section, so
    // the random pieces land in places where a correction is harder to undo.
    TDoc& doc =
        Open(R"(un {\field{\*\fldinst HYPERLINK "x"}{\fldrslt dasn}}{\super\chftn}{\footnote\chftn  avce.} {\b c}oeur )"
             R"(\par\trowd\cellx2000\cellx5000\pard\intbl a ,b\cell\cell\row\pard fin\sect suite)");
    const std::string before = Text(doc);
    for (int i = 0; i < 40; i++) {
      // Any paragraph up to the end of the endnotes can come up, so notes and cells are typed into
      // as well as the main text.
      const auto par = static_cast<int>(user.Random() % static_cast<unsigned>(doc.GetStoryEnd(stEndnotes) + 1));
      // The caret jumps at every fourth piece, ten times in 40. The others follow where the last
      // one ended, so that pieces can build on each other.
      if (i % 4 == 0)
        doc.SetCaretAt(par, static_cast<int32_t>(user.Random() % static_cast<unsigned>(doc.GetParLength(par))), 0,
                       cfClearSelection);
      Type(pieces[user.Random() % std::size(pieces)]);
    }
    doc.ClearSelection();
    // The pass goes on the undo list behind the typing, with about half of its changes refused.
    // Undoing it all must give the text from before the typing, and redoing it all the text from
    // after the pass.
    AutoCorrectDocument(doc, user);
    const std::string after = Text(doc);
    doc.UndoAll();
    ASSERT_EQ(Text(doc), before) << round;
    doc.RedoAll();
    ASSERT_EQ(Text(doc), after) << round;
    Documents.CloseAll();
  }
}

// An em dash with a nonbreaking space is speech, and so is a line with a hyphen that was in the
// file already. A hyphen typed at the start of a line still makes a bullet. The last item, deux,
// keeps its small letter because no Enter has ended it.
TEST_F(ProofingTest, DialogueStaysDialogue) {
  struct TCase {
    const char* Before;
    const char16_t* Typed;
    const char* After;
  };
  for (const TCase& c : {TCase{"", u"\u2014\u00A0Bonjour.\rx", "\u2014~Bonjour.|x|"},
                         TCase{"- Bonjour.", u"\rx", "- Bonjour.|x|"}, TCase{"", u"- un\r- deux", "<>Un|<>deux|"}}) {
    TDoc& doc = Open(c.Before);
    // One before the length is just in front of the paragraph end, where the Enter is to go.
    doc.SetCaretAt(0, doc.GetParLength(0) - 1);
    Type(c.Typed);
    EXPECT_EQ(Text(doc), c.After);
  }
}

// The long word is learned as it is typed and then offered for antic. Enter without a choice only
// starts a paragraph; after Down it takes the word. The Left key closes the list and moves the
// caret before the c, so the last Enter splits antic into anti and c.
TEST_F(ProofingTest, EnterAcceptsACompletionOnlyOnceItIsChosen) {
  TDoc& doc = Open("");
  Type(u"Anticonstitutionnellement antic");
  EXPECT_TRUE(IsWordCompletionShown());
  Type(u"\rX antic");
  User.Key(VK_DOWN);
  Type(u"\r antic");
  User.Key(VK_LEFT);
  App->ProcessMessages();
  EXPECT_FALSE(IsWordCompletionShown());
  Type(u"\r");
  EXPECT_EQ(Text(doc), "Anticonstitutionnellement antic|X anticonstitutionnellement anti|c|");

  // A word typed in a document of this format must not reach the file of typed words, though the
  // earlier one does. It is looked for without its first letter, so that it is found with a
  // capital or without.
  Open("").Format = dfCOD;
  Type(u"Confidentiellement ");
  Documents.CloseAll();
  GetCompletionManager().SaveWords();
  const std::string kept = LoadFileBytes(GetAppFolder(SpellingFolder) + u"Mots dactylographiés (fr).txt");
  EXPECT_NE(kept.find("anticonstitutionnellement"), std::string::npos);
  EXPECT_EQ(kept.find("onfidentiellement"), std::string::npos);
}

TEST_F(ProofingTest, ThePassAsksInItsWindow) {
  TDoc& doc = Open("dasn un  avce");
  TAnswers answers({});
  // Alt+P leaves dasn uncorrected, Enter takes the next change and Alt+U the rest. The capital D,
  // one space in place of two, and avec are the 3 changes in the message.
  Then('P', Alt);
  Then(VK_RETURN);
  Then('U', Alt);
  ExecuteCommand(cmAutocorrect);
  EXPECT_EQ(Text(doc), "Dasn un avec|");
  EXPECT_EQ(answers.Asked, std::vector<std::string>{"Correction automatique terminée.\r3 changement(s) effectué(s)."});
  EXPECT_EQ(GetCheckState(cmFormattingMarks), csOff);
  // Left with Escape, the pass changes nothing, and the main window must take input again.
  Then(VK_ESCAPE);
  ExecuteCommand(cmAutocorrect);
  EXPECT_EQ(Text(doc), "Dasn un avec|");
  EXPECT_TRUE(IsWindowEnabled(Form.GetHandle()));
}

TEST_F(ProofingTest, AMissingCheckerIsToldOnceAndAWrongLanguageAsked) {
  constexpr int32_t Icelandic = 1039, Swahili = 1089;
  TAnswers answers({mrOk, mrYes});
  Open("habari gani", Swahili);
  Documents.CloseAll();
  Open("Un mot");
  for (int i = 0; i < 2; i++) Wait(5000);
  EXPECT_TRUE(answers.Asked.empty());  // it has to do with a document that is gone

  Open("habari gani", Swahili);
  for (int i = 0; i < 2; i++) Wait(5000);
  ASSERT_EQ(answers.Asked.size(), 1u);
  EXPECT_NE(answers.Asked[0].find("hunspell-sw"), std::string::npos);

  // A dictionary of a single word makes Icelandic a language that can be checked, and the French
  // sentence consists of errors in it. That is what brings the question, and the prepared Yes
  // turns the text into French.
  SaveFileBytes(GetAppFolder(SpellingFolder) + u"is.aff", "SET UTF-8\n");
  SaveFileBytes(GetAppFolder(SpellingFolder) + u"is.dic", "1\nhestur\n");
  ReloadCheckers();
  for (const int32_t language : GetCheckedLanguages()) GetSpellcheckManager().GetChecker(language);
  TDoc& doc =
      Open("Le vent souffle sur la colline et personne ne sort de la maison ce soir. {\\lang1024 xyz}", Icelandic);
  for (int i = 0; i < 2; i++) Wait(5000);
  EXPECT_EQ(answers.Asked.size(), 2u);
  EXPECT_EQ(doc.GetLanguageAt(0, 3), French);
  // Two before the length is the last letter, z. It was marked as not to be checked, and the
  // change of language must pass it by.
  EXPECT_EQ(doc.GetLanguageAt(0, doc.GetParLength(0) - 2), NoProofing);
}

TEST_F(ProofingTest, TextWithoutACheckerIsAskedAboutToo) {
  constexpr int32_t Swahili = 1089;
  // Swahili counts as reported already, so no box about its missing checker comes and a box that
  // does come is the question about the language.
  GetSpellcheckManager().ToldMissing.insert(PrimaryLanguageOf(Swahili));
  TAnswers answers({mrYes});
  // Two foreign words in a French sentence are no reason to ask; they just leave the document
  // partly checked.
  TDoc& mixed = Open("Il dit {\\lang1089 habari gani} et sort.");
  for (int i = 0; i < 2; i++) Wait(5000);
  EXPECT_EQ(BackgroundSpelling().GetState(mixed), spsPartlyChecked);
  EXPECT_FALSE(ShowsRedLine(mixed));
  EXPECT_TRUE(answers.Asked.empty());

  TDoc& french = Open("Le vent souffle sur la colline et personne ne sort de la maison ce soir.", Swahili);
  // A typed space makes the document one that is being written. Ten seconds later there must still
  // be no question, and two minutes more of quiet must bring exactly one.
  french.Do.TypeText(u" ");
  for (int i = 0; i < 2; i++) Wait(5000);
  EXPECT_TRUE(answers.Asked.empty()) << "in the middle of writing";
  for (int i = 0; i < 2; i++) Wait(60000);
  EXPECT_EQ(answers.Asked.size(), 1u);
  EXPECT_EQ(french.GetLanguageAt(0, 3), French);
}

TEST_F(ProofingTest, WhoRefusesALanguageForAFileIsNotAskedAgain) {
  constexpr int32_t Swahili = 1089;
  GetSpellcheckManager().ToldMissing.insert(PrimaryLanguageOf(Swahili));
  // One No is expected to be used. The second is there so that an unwanted box would be answered
  // and counted.
  TAnswers answers({mrNo, mrNo});
  // The name is copied, because CloseAll below takes the document away. The refusal has to be
  // remembered for the file, as it is opened again as a new document.
  const std::u16string file =
      Open("Le vent souffle sur la colline et personne ne sort de la maison ce soir.", Swahili).FileName;
  for (int i = 0; i < 2; i++) Wait(5000);
  EXPECT_EQ(answers.Asked.size(), 1u);
  Documents.CloseAll();
  ASSERT_TRUE(Documents.OpenFile(file));
  Form.UserActive();
  for (int i = 0; i < 3; i++) Wait(5000);
  EXPECT_EQ(answers.Asked.size(), 1u);
}

TEST_F(ProofingTest, ALanguageOfTheToolbarGoesToTheCaretsWord) {
  constexpr int LanguageButton = 12440, Dutch = 1043;
  TDoc& doc = Open("un woord");
  // Nothing is selected, so the language goes to the word around the caret. The word woord takes
  // up 3 to 7: offset 4 becomes Dutch and offset 0 stays French.
  doc.SetCaretAt(0, 5);
  GetLangManager().AddToHistory(Dutch);
  BuildDropDown(LanguageButton, {})->GetItems()->GetItems()[0]->Click();
  EXPECT_EQ(doc.GetLanguageAt(0, 4), Dutch);
  EXPECT_EQ(doc.GetLanguageAt(0, 0), French);
}

TEST_F(ProofingTest, CorrectionsCountAsTypedCharacters) {
  TDoc& doc = Open("");
  Type(u"Un coeur ");
  // Nine keys were pressed, but coeur became cœur, one character shorter, so 8 are counted.
  EXPECT_EQ(doc.TypedChars, 8);
}

TEST_F(ProofingTest, ConvertsBetweenKeyboardLayouts) {
  TDoc& doc = Open("qwerty", 1033);
  TAnswers answers({});
  ExecuteCommand(cmConvertToNextLayout);
  EXPECT_NE(answers.Asked.at(0).find("au moins deux configurations clavier"), std::string::npos);
  // With a second layout there is something to convert to. The same keys that give qwerty on the
  // first give azerty on the second, and the text takes the language of its new layout.
  setenv("XKB_DEFAULT_LAYOUT", "us,fr", 1);
  Then(VK_RETURN);
  ExecuteCommand(cmConvertLayout);
  unsetenv("XKB_DEFAULT_LAYOUT");
  GetKeyboardLayoutList();
  EXPECT_EQ(Text(doc), "azerty|");
  EXPECT_EQ(doc.GetLanguageAt(0, 3), French);
}

TEST_F(ProofingTest, TypedTextKeepsTheLanguageOfItsPlaceUnlessTheKeyboardHasOtherLetters) {
  constexpr int32_t Polish = 1045, Vietnamese = 1066, Greek = 1032, Russian = 1049, German = 1031;
  // The place is the language of the text around, and 0 means that no other was chosen. The French
  // layout leaves Polish text Polish, but in Greek text Latin letters become French while Greek
  // ones stay Greek. A quotation mark alone has no letters to tell by and stays Russian. A chosen
  // language wins over layout and place.
  const struct {
    const char* keyboard;
    int32_t place, chosen;
    std::u16string_view typed;
    int32_t expected;
  } cases[] = {
      {"fr", French, Polish, u"wody mineralnej", Polish},
      {"fr", Vietnamese, 0, u" xin", Vietnamese},
      {"fr", Polish, 0, u"xin", Polish},
      {"fr", NoProofing, 0, u" xin", NoProofing},
      {"gr", French, 0, u" \u03BD\u03B5\u03C1\u03CC", Greek},
      {"fr", Greek, 0, u" eau", French},
      {"fr", Greek, 0, u" \u03BD\u03B5\u03C1\u03CC", Greek},  // by an input method
      {"fr", Russian, 0, u"\"", Russian},
      {"ru", French, 0, u" \u0432\u043E\u0434\u0430", Russian},
      {"pl", German, 0, u" wody", Polish},
      {"pl", German, French, u" eau claire", French},
  };
  for (const auto& c : cases) {
    setenv("XKB_DEFAULT_LAYOUT", c.keyboard, 1);
    // The result isn't used; the call is there so that the layout just set is taken up before the
    // typing.
    GetKeyboardLayoutList();
    TDoc& doc = Open("un  ", c.place);
    // Between the two spaces, so the typed text touches neither the word before nor the paragraph
    // end.
    doc.SetCaretAt(0, 3);
    if (c.chosen != 0) doc.Do.FormatFont({{cpLanguage, c.chosen}});
    Type(c.typed);
    EXPECT_EQ(doc.GetLanguageAt(0, doc.Caret.Offset), c.expected) << c.keyboard << " " << c.place;
  }
  // The environment belongs to the whole process, so it is put back for the tests that follow.
  unsetenv("XKB_DEFAULT_LAYOUT");
  GetKeyboardLayoutList();
}

TEST_F(ProofingTest, ALanguageThatIsChosenHoldsAgainstTheDocumentsDefault) {
  constexpr int32_t German = 1031;
  TDoc& doc = Open("Un ");
  // The new default comes after the text, and Wort typed at the end takes it. French chosen at the
  // caret then has to hold for the words that follow, though the default is still German.
  doc.Do.SetDefaultLanguage(German);
  User.Key(VK_END);
  Type(u"Wort");
  EXPECT_EQ(doc.GetLanguageAt(0, doc.Caret.Offset), German);
  doc.Do.FormatFont({{cpLanguage, French}});
  Type(u" ou deux");
  EXPECT_EQ(doc.GetLanguageAt(0, doc.Caret.Offset), French);
}

TEST_F(ProofingTest, AnOpeningQuoteIsInTheLanguageOfTheKeyboardAndAClosingOneInThatOfItsText) {
  TDoc& doc = Open("En polonais");
  setenv("XKB_DEFAULT_LAYOUT", "pl", 1);
  GetKeyboardLayoutList();
  User.Key(VK_END);
  // The opening quote takes its Polish form, low on the line, from the layout. The layout is gone
  // before the closing quote is typed, so that one has to take its form from the language of tak.
  Type(u", \"tak");
  unsetenv("XKB_DEFAULT_LAYOUT");
  GetKeyboardLayoutList();
  Type(u"\" ");
  EXPECT_EQ(Text(doc), "En polonais, „tak” |");
  // Offset 12 is the space behind the comma. It was typed on the Polish layout as well, but before
  // the quote, and stays French.
  EXPECT_EQ(doc.GetLanguageAt(0, 12), French);
}

}  // namespace
