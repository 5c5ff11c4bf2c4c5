// The dialogs of documents: what is left alone comes back unchanged, what the user chooses arrives.
#include "commands/CommandHost.h"
#include "commands/formatting/ListCommands.h"
#include "commands/formatting/ListGallery.h"
#include "commands/tables/TableQuestions.h"
#include "document/layout/FieldResults.h"
#include "document/model/Borders.h"
#include "document/model/FieldCodes.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/tables/TableProps.h"
#include "formats/Document.h"
#include "foundation/core/StartStop.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Units.h"
#include "platform/Printing.h"
#include "tests/framework/Program.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/PictureWindow.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/formatting/ListDialogs.h"
#include "ui/dialogs/formatting/StyleDialogs.h"
#include "ui/dialogs/inserting/BookmarkDialogs.h"
#include "ui/dialogs/objects/ObjectDialogs.h"
#include "ui/dialogs/references/UpdateQuestions.h"

namespace {

// GoogleTest calls SetUp once before the first test and TearDown after the last. Menus are stopped
// before controls, the reverse of the order in which they start.
class TManagers : public testing::Environment {
 public:
  void SetUp() override {
    InitSettings();
    StartGraphics();
    InitGuiManagers();
    StartDocument();
    StartControls();
    StartMenus();
    InstallDialogs();
  }
  void TearDown() override {
    StopMenus();
    StopControls();
  }
};
// Registered while globals are initialised, so before the tests run. GoogleTest takes ownership
// and deletes the object.
const testing::Environment* program = testing::AddGlobalTestEnvironment(new TManagers);

// A dialog call doesn't return until the dialog closes, so a test queues its input first and then
// opens the dialog.
class DialogsTest : public FrameworkTest {
 protected:
  // Two paragraphs on upright A4 paper: 11905 by 16838 twips are 210 by 297 mm.
  DialogsTest() { doc_.LoadBytes("{\\rtf1\\ansi\\paperw11905\\paperh16838 Une lettre.\\par Bien \\'e0 vous.}"); }

  // A dialog that closes sooner than expected leaves steps in the queue, and this makes the test
  // fail.
  void TearDown() override { EXPECT_FALSE(User.StepsLeft()); }

  // Runs the steps while a dialog is open.
  void Steps(std::vector<std::function<void()>> steps) {
    // Steps are queued one by one, so several calls in a row build the same queue as one call with
    // the whole list.
    for (auto& step : steps) User.Later(std::move(step));
  }
  std::function<void()> Key(int key, KeyModifiers modifiers = KeyModifiers::None) {
    return [this, key, modifiers] { User.Key(key, modifiers); };
  }
  std::function<void()> Type(std::u16string text) {
    return [this, text] { User.Type(text); };
  }

  TDoc doc_;
};

constexpr KeyModifiers Alt = KeyModifiers::Alt;

TEST_F(DialogsTest, Font) {
  TCharFormat format = DefaultCharFormat();
  format[cpBold] = Unset;
  format[cpSize] = Unset;
  const TCharFormat before = format;
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(EditCharFormat(doc_, format));
  EXPECT_EQ(format, before) << "what is mixed stays so";

  // The decimal comma is understood: 10,5 points are 21 half-points. Pressing Alt+G twice takes
  // the mixed bold to a definite 0, not back to Unset.
  Steps({Key('T', Alt), Type(u"10,5"), Key('G', Alt), Key('G', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(EditCharFormat(doc_, format));
  EXPECT_EQ(format[cpSize], 21);
  EXPECT_EQ(format[cpBold], 0);
  EXPECT_EQ(format[cpItalic], before[cpItalic]);

  const TCharFormat given = format;
  // Bold is switched before Escape, so an unchanged format proves that a cancelled dialog writes
  // nothing back.
  Steps({Key('G', Alt), Key(VK_ESCAPE)});
  EXPECT_FALSE(EditCharFormat(doc_, format));
  EXPECT_EQ(format, given);
}

TEST_F(DialogsTest, Paragraph) {
  TParFormat format = DefaultParFormat();
  format.Set(ppLeftIndent, 567);
  format.Set(ppSpaceAfter, AutoSpace);
  format.Set(ppKeepTogether, Unset);
  const TParFormat before = format;
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(EditParFormat(doc_, format));
  EXPECT_EQ(format, before);

  // The first Down moves the alignment to centred, the second the line spacing to one and a half:
  // 360 as a multiple, where 240 is a single line.
  Steps({Key(VK_DOWN), Key('I', Alt), Key(VK_DOWN), Key(VK_RETURN)});
  ASSERT_TRUE(EditParFormat(doc_, format));
  EXPECT_EQ(format[ppAlignment], paCenter);
  EXPECT_EQ(format[ppLineSpacing], 360);
  EXPECT_EQ(format[ppLineSpacingMultiple], 1);
}

// With PartialFormat a property may be absent, and clearing its control removes it from the format
// instead of storing a default. Here six properties are taken away until the format equals an
// empty one.
TEST_F(DialogsTest, PartialFormatsCanBeEmptied) {
  TCharFormat font = {{cpFont, DefaultCharFormat()[cpFont]},
                      {cpSize, 28},
                      {cpBold, 1},
                      {cpColor, 0},
                      {cpVertPos, vpSuperscript},
                      {cpScale, 90}};
  Steps({Key(VK_DELETE), Key('T', Alt), Key(VK_DELETE), Key('G', Alt), Key('G', Alt), Key('L', Alt), Key(VK_END),
         Key('N', Alt), Key(VK_END), Key(VK_TAB), Key(VK_DELETE), Key(VK_RETURN)});
  ASSERT_TRUE(EditCharFormat(doc_, font, PartialFormat));
  EXPECT_EQ(font, TCharFormat());

  const TParFormat indented = {{ppLeftIndent, 567}, {ppLineSpacing, 360}, {ppLineSpacingMultiple, 1}};
  TParFormat par = indented;
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(EditParFormat(doc_, par, PartialFormat));
  EXPECT_EQ(par, indented);
  // Choosing the last entry for the line spacing removes ppLineSpacing and ppLineSpacingMultiple
  // together.
  Steps({Key('A', Alt), Key(VK_DELETE), Key('I', Alt), Key(VK_END), Key(VK_RETURN)});
  ASSERT_TRUE(EditParFormat(doc_, par, PartialFormat));
  EXPECT_EQ(par, TParFormat());
}

TEST_F(DialogsTest, Borders) {
  TParFormat format = DefaultParFormat();
  const TParFormat before = format;
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(EditBorders(doc_, format));
  EXPECT_EQ(format, before);
  Steps({Key('B', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(EditBorders(doc_, format));
  EXPECT_TRUE(GetBorderSet(format[ppBorders])[sideBottom].IsVisible());
  EXPECT_FALSE(GetBorderSet(format[ppBorders])[sideTop].IsVisible());

  // Each side gets its own width; another distance is for all, and leaves these as they are.
  Steps({Key('G', Alt), Key('L', Alt), Key(VK_END), Key(VK_TAB), Key('H', Alt), Key('L', Alt), Key(VK_HOME),
         Key(VK_TAB), Key(VK_RETURN)});
  ASSERT_TRUE(EditBorders(doc_, format));
  Steps({Key('T', Alt), Type(u"9"), Key(VK_RETURN)});
  ASSERT_TRUE(EditBorders(doc_, format));
  const TBorderSet& sides = GetBorderSet(format[ppBorders]);
  // The last entry of the width list gave the left side 120, the first gave the top 5. The bottom
  // keeps the 10 it got when it was switched on.
  EXPECT_EQ(sides[sideLeft].Width, 120);
  EXPECT_EQ(sides[sideTop].Width, 5);
  EXPECT_EQ(sides[sideBottom].Width, 10);
  EXPECT_EQ(sides[sideBottom].Space, 180);
  EXPECT_EQ(sides[sideLeft].Space, 180);
}

TEST_F(DialogsTest, ParagraphsWithDifferentBordersKeepWhatIsLeftAlone) {
  TBorderSet top;
  top[sideTop] = {60, bsDouble};
  doc_.Do.FormatParagraphs(doc_.GetParRange(0), {{ppBorders, InternBorderSet(top)}});
  const auto visible = [&](int par, TBorderSide side) {
    return GetBorderSet(doc_.Pars[par]->Format[ppBorders])[side].IsVisible();
  };
  doc_.SelectStory();
  TParFormat format = doc_.GetCommonParFormat(doc_.Selection);
  Steps({Key('B', Alt), Key(VK_RETURN)});
  // The command applies the change to the document itself, so the caller has nothing left to do.
  // Writing back one common format would give both paragraphs the same top line.
  EXPECT_FALSE(CommandHost.EditBorders(doc_, format)) << "it has done it all";
  EXPECT_TRUE(visible(0, sideTop) && visible(0, sideBottom) && visible(1, sideBottom));
  EXPECT_FALSE(visible(1, sideTop));
  // The index counts from 0: the formatting above is action 0, and the dialog's change to both
  // paragraphs is the single action 1.
  EXPECT_EQ(doc_.UndoIndex, 1);
}

TEST_F(DialogsTest, Tabs) {
  int32_t interval = 720;
  int table = Unset;
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(EditTabs(doc_, interval, table));
  EXPECT_EQ(table, Unset);
  EXPECT_EQ(interval, 720);
  Steps({Type(u"5"), Key(VK_RETURN)});
  ASSERT_TRUE(EditTabs(doc_, interval, table));
  ASSERT_EQ(TabManager->GetTable(table).Count(), 1);
  // The typed 5 is in the user's measure unit, and UnitToTwips is given hundredths, hence 500.
  EXPECT_EQ(TabManager->GetTable(table)[0].Position, UnitToTwips(500, GetMeasureUnit()));
  Steps({Key('A', Alt), Key(VK_DOWN), Key(VK_TAB), Key(VK_RETURN)});
  ASSERT_TRUE(EditTabs(doc_, interval, table));
  EXPECT_EQ(TabManager->GetTable(table)[0].Kind, tkCenter);

  doc_.Do.TypeText(u"un\rdeux");
  const auto stops = [&](int par) { return TabManager->GetTable(doc_.Pars[par]->Format[ppTabs]).Count(); };
  // When 7 is typed, the first paragraph has one stop and the second none, so they end with two
  // and one. For the second round the first is set back to one stop, and Alt+T clears both.
  for (const auto& [keys, first, second] : {std::tuple(Type(u"7"), 2, 1), std::tuple(Key('T', Alt), 0, 0)}) {
    doc_.Do.FormatParagraphs(TCompoundFragment(doc_.GetParRange(0)), {{ppTabs, table}});
    doc_.SelectStory();
    Steps({keys, Key(VK_RETURN)});
    int mixed = Unset;
    if (EditTabsOfText(doc_, interval, mixed, Unset)) doc_.Do.FormatTabs(interval, mixed);
    EXPECT_EQ(stops(0), first);
    EXPECT_EQ(stops(1), second);
  }
}

TEST_F(DialogsTest, PageSetup) {
  TPageSetup setup = doc_.Sections[0]->PageSetup;
  setup.Top = 1000;
  const TPageSetup before = setup;
  TApplyScope scope;
  Steps({Key(VK_RETURN)});
  EXPECT_FALSE(EditPageSetup(doc_, setup, scope)) << "nothing was changed";
  EXPECT_EQ(setup, before);

  // Landscape swaps the sides, so the width becomes the former height, and the top margin of 1000
  // becomes the right one.
  Steps({Key('Y', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(EditPageSetup(doc_, setup, scope));
  EXPECT_EQ(setup.Landscape, 1);
  EXPECT_EQ(setup.Width, before.Height);
  EXPECT_EQ(setup.Right, before.Top) << "the margins turn with the paper";
  EXPECT_EQ(setup.TitlePage, Unset) << "other sections keep what wasn't changed";

  setup = before;
  // One margin is changed: the paper size comes back Unset, while the margins come back as a set,
  // the untouched left one included.
  Steps({Key('U', Alt), Type(u"3 cm"), Key(VK_RETURN)});
  ASSERT_TRUE(EditPageSetup(doc_, setup, scope));
  EXPECT_EQ(setup.Width, Unset);
  EXPECT_EQ(setup.Left, before.Left) << "all margins are those that the dialog showed";
}

TEST_F(DialogsTest, Styles) {
  const int count = doc_.Styles.Count();
  Steps({Key('N', Alt), Type(u"Envoi"), Key(VK_RETURN), Key(VK_RETURN)});
  EditStyles(doc_);
  ASSERT_EQ(doc_.Styles.Count(), count + 1);
  EXPECT_GE(doc_.Styles.IndexOfDisplayName(u"Envoi"), 0);
  doc_.Undo();
  EXPECT_EQ(doc_.Styles.Count(), count);

  doc_.Redo();
  // The new style was added at the end, so its index is the former count.
  doc_.Do.ApplyStyle(count);
  Steps({Key('M', Alt)});
  Steps({Type(u"Salut"), Key('L', Alt)});
  Steps({Key(VK_RIGHT), Key(VK_RETURN), Key('N', Alt), Key(VK_RETURN), Key('T', Alt), Key(VK_RETURN)});
  EditStyles(doc_);
  EXPECT_EQ(doc_.Pars[0]->GetStyle()->DisplayName, u"Salut") << "a renamed style keeps its paragraphs";
  ASSERT_TRUE(doc_.Pars[0]->GetList());
  EXPECT_TRUE(doc_.Pars[0]->GetList()->IsAllBullets());
}

TEST_F(DialogsTest, TheIndentsOfAStyleWithAListAreThoseOfItsLevel) {
  TAutoList& list = *doc_.NewAutoList();
  list.Levels[0].ParFormat = {{ppLeftIndent, 720}, {ppFirstIndent, -360}};
  doc_.Styles[0]->ParFormat.Set(ppList, static_cast<int32_t>(list.Handle()));
  Steps({Key('G', Alt), Key('A', Alt), Type(u"2 cm"), Key(VK_RETURN), Key(VK_RETURN)});
  ExecuteStyleDialog(doc_, 0);
  // The typed 2 cm are 1134 twips and tell where the first line starts. As that hangs by 360, the
  // left indent must be 1134 + 360 = 1494.
  EXPECT_EQ(list.Levels[0].ParFormat, (TParFormat{{ppLeftIndent, 1134 + 360}, {ppFirstIndent, -360}}));
  EXPECT_EQ(doc_.Styles[0]->ParFormat[ppLeftIndent], Unset);
}

TEST_F(DialogsTest, TheSampleOfAStyleShowsItsListAsItWillBe) {
  doc_.Styles[0]->ParFormat.Set(ppList, static_cast<int32_t>(doc_.NewAutoList()->Handle()));
  // Replaces the question about the list until the end of the scope. It changes the list and
  // agrees at once, so Alt+L opens no further dialog.
  const TValueScope<decltype(AskStyleList)> asking(
      AskStyleList, [](TDoc&, std::u16string_view, std::unique_ptr<TAutoList>& list, int&) {
        list->Levels[0].NumberText = u"Acte";
        return true;
      });
  std::u16string label;
  Steps({Key('L', Alt),
         [&] {
           // Runs while the style dialog is open: finds the sample among the form's components and
           // lets it write itself into a separate document. Without a sample the label stays empty
           // and the test fails.
           for (TComponent* component : App->Forms[0]->GetOwned()) {
             const auto* sample = dynamic_cast<TDocSample*>(component);
             if (!sample) continue;
             TDoc shown;
             shown.LoadBytes("{\\rtf1 }");
             sample->Write(shown);
             shown.RenumberLists();
             label = shown.Pars[1]->GetListNumberText();
           }
         },
         Key(VK_ESCAPE)});
  ExecuteStyleDialog(doc_, 0);
  EXPECT_EQ(label, u"Acte ");
}

TEST_F(DialogsTest, ASampleShowsItsTextHoweverFarAwayItStands) {
  for (const TParProp prop : {ppSpaceBefore, ppFirstIndent, ppLeftIndent, ppRightIndent}) {
    TFormatSample sample(nullptr);
    // Each distance is tried alone. 7000 twips exceed the page of 6000 by 1500 set below, so taken
    // as given they would push the text out of sight.
    sample.ShowPar({}, {{prop, 7000}});
    TDoc shown;
    shown.LoadBytes("{\\rtf1 }");
    shown.Sections[0]->PageSetup = {.Width = 6000, .Height = 1500, .Left = 150, .Right = 150, .Top = 75, .Bottom = 75};
    sample.Write(shown);
    shown.PaginateAll();
    EXPECT_EQ(FindPageOf(shown, {1, 0}), 0);
    // More than five characters on the first line show that the text isn't squeezed into a narrow
    // column.
    EXPECT_GT(shown.Pars[1]->Lines[0]->CharCount, 5) << prop;
  }
}

TEST_F(DialogsTest, List) {
  const TAutoList& outline = LoadListGallery().Get(lkMultilevel, 0);
  auto list = std::make_unique<TAutoList>();
  list->AssignLevels(outline);
  int level = 1;
  bool whole = true;
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(ExecuteListDialog(doc_, "Liste", list, level, &whole));
  EXPECT_TRUE(list->Equals(outline));

  Steps({Key('E', Alt), Type(u"%1-%2 100%% %3"), Key('C', Alt), Type(u"4"), Key(VK_RETURN)});
  ASSERT_TRUE(ExecuteListDialog(doc_, "Liste", list, level, &whole));
  // %1 and %2 become the characters 0 and 1, the indexes of their levels, and %% becomes one
  // percent sign. %3 stays plain text, since it names a level below the one edited. The length of
  // 11 must be given because the text begins with a null character.
  EXPECT_EQ(list->Levels[1].NumberText, std::u16string(u"\0-\1 100% %3", 11));
  EXPECT_EQ(list->Levels[1].Start, 4);
  EXPECT_EQ(list->Levels[1].ParFormat, outline.Levels[1].ParFormat);

  list = nullptr;
  level = 0;
  Steps({Key(VK_RIGHT), Key('Y', Alt)});
  Steps({Key(VK_RIGHT), Key(VK_RETURN)});
  Steps({Key('E', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(ExecuteListDialog(doc_, "Liste", list, level, nullptr));
  EXPECT_EQ(list->Levels[0].NumberText, u"◦");

  list->AssignLevels(outline);  // as other programs have headings without numbers
  list->Levels[1].NumberStyle = nsNone;
  list->Levels[1].NumberText.clear();
  level = 1;
  Steps({Key('S', Alt), Key(VK_UP), Key(VK_RETURN)});
  ASSERT_TRUE(ExecuteListDialog(doc_, "Liste", list, level, nullptr));
  // The level gets its own index followed by a point. The braces make a string of the two
  // characters 1 and '.', not a single point.
  EXPECT_EQ(list->Levels[1].NumberText, (std::u16string{1, u'.'}));
}

TEST_F(DialogsTest, AStyleStaysOnItsLevelWhileThoseBelowAreChanged) {
  for (const bool links : {false, true}) {
    auto list = std::make_unique<TAutoList>();
    list->AssignLevels(LoadListGallery().Get(lkMultilevel, 0));
    int level = 0;
    // Both rounds move on from level 0 to the next. Return leaves the style on level 0; Alt+O
    // links it to the level shown and closes the dialog as well, so no Return follows.
    Steps({Key('V', Alt), Key(VK_DOWN), links ? Key('O', Alt) : Key(VK_RETURN)});
    ASSERT_TRUE(ExecuteStyleListDialog(doc_, u"Titre 1", list, level));
    EXPECT_EQ(level, links);
  }
}

TEST_F(DialogsTest, BookmarksAndHyperlinks) {
  doc_.Do.InsertBookmark(u"début");
  std::u16string name = u"1er";
  // 1er is not accepted as a name: the first Return brings up a message, the second closes it, and
  // then fin is typed instead.
  Steps({Key(VK_RETURN)});
  Steps({Key(VK_RETURN), Type(u"fin"), Key(VK_RETURN)});
  ASSERT_TRUE(CommandHost.AskBookmarkName(doc_, name));
  EXPECT_EQ(name, u"fin");

  Steps({Key(VK_RETURN)});  // "fin" is none yet
  Steps({Key(VK_RETURN), Key(VK_UP), Key(VK_RETURN)});
  ASSERT_TRUE(ShowBookmarkChooser(doc_, name));
  EXPECT_EQ(name, u"début");

  THyperlink link;
  std::optional<std::u16string> text = u"";
  // The blank in front is dropped from the target, and the empty text is filled with the target.
  Steps({Type(u" exemple.fr"), Key(VK_RETURN)});
  ASSERT_TRUE(CommandHost.EditHyperlink(doc_, "Lien", link, text));
  EXPECT_EQ(link.Target, u"exemple.fr");
  EXPECT_EQ(text, link.Target);
}

TEST_F(DialogsTest, DropCapsAndPageNumbers) {
  TDropCapRequest request{dpDropped, Unset, 0, {}};
  Steps({Key('M', Alt)});
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(ExecuteDropCapDialog(request, u"U"));
  EXPECT_EQ(request.Position, dpInMargin);
  EXPECT_EQ(request.Lines, Unset);

  TPageNumberPlace place;
  Steps({Key('N', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(ExecutePageNumberDialog(place));
  EXPECT_TRUE(place.InFooter && !place.OnFirstPage);

  TPageNumbering numbering;
  Steps({Key('P', Alt), Key(VK_TAB), Type(u"5"), Key(VK_RETURN)});
  ASSERT_TRUE(ExecutePageNumFormatDialog(numbering));
  EXPECT_EQ(numbering.Start, 5);
}

TEST_F(DialogsTest, TableProperties) {
  doc_.Do.InsertTable(3, 3);
  const auto nextPage = Key(VK_TAB, KeyModifiers::Ctrl);
  TTableProps props = GetTableProps(doc_);
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(EditTableProps(props, false));
  // Setting the properties back is part of the check: an untouched dialog must add no action after
  // InsertTable, which has index 0.
  SetTableProps(doc_, props);
  EXPECT_EQ(doc_.UndoIndex, 0) << "what was left alone changes nothing";
  Steps({Key('H', Alt), Key(VK_NEXT, KeyModifiers::Ctrl), Key(VK_PRIOR, KeyModifiers::Ctrl), Key(VK_RETURN)});
  ASSERT_TRUE(EditTableProps(props, false));
  SetTableProps(doc_, props);
  EXPECT_EQ(doc_.UndoIndex, 0) << "keys with Ctrl go through the pages, not through the numbers";

  Steps({nextPage, Key('R', Alt), nextPage, nextPage, Key('I', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(EditTableProps(props, false));
  EXPECT_EQ(props.HeaderRow, 1);
  EXPECT_FALSE(props.TableLook.Lines[blBetweenRows].IsVisible());
  EXPECT_TRUE(props.TableLook.Lines[blBetweenColumns].IsVisible());

  // No page is turned first, so the dialog must open on the page where it was left.
  Steps({Key('I', Alt), Key('L', Alt), Key(VK_END), Key(VK_TAB), Key(VK_RETURN)});  // the line first, then its width
  ASSERT_TRUE(EditTableProps(props, false));
  EXPECT_EQ(props.TableLook.Lines[blBetweenRows].Width, 120);
  EXPECT_LT(props.TableLook.Lines[blBetweenColumns].Width, 120);
}

TEST_F(DialogsTest, PictureFormat) {
  TTextBlock block;
  TShape* shape = doc_.CreatePictureShape(Fixture("pictures/bmp24.bmp"));
  shape->Props.SetProp(spLockAspectRatio, 1);
  block.Tail.AddTag(tkShape, shape->Handle());
  doc_.Do.InsertBlock(block);
  std::vector<TShapeChange> pictures{{shape, shape->Props}};
  Steps({Key(VK_RETURN)});
  ASSERT_TRUE(ExecutePictureFormatDialog(pictures));
  EXPECT_EQ(pictures[0].Props, shape->Props);

  Steps({Key('L', Alt), Key(VK_TAB), Type(u"250"), Key(VK_TAB, KeyModifiers::Ctrl), Key('E', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(ExecutePictureFormatDialog(pictures));
  const TShapeProps& props = pictures[0].Props;
  EXPECT_EQ(props.WrapKind, wkSquare);
  // The 250 percent refer to the natural height, not to the present one.
  EXPECT_EQ(props.RelRect.bottom - props.RelRect.top, MulDiv(props.NaturalHeight, 250, 100));

  // Among the small pages behind the last field: the first, then two to the right and one down.
  Steps({Key(VK_TAB, KeyModifiers::Ctrl), Key('P', Alt), Key(VK_TAB), Key(VK_RIGHT), Key(VK_RIGHT), Key(VK_RIGHT),
         Key(VK_DOWN), Key(VK_RETURN)});
  ASSERT_TRUE(ExecutePictureFormatDialog(pictures));
  EXPECT_EQ(pictures[0].Props.GetProp(spPosH), 3) << "right";
  EXPECT_EQ(pictures[0].Props.GetProp(spPosV), 2) << "centred";
}

TEST_F(DialogsTest, SmallQuestions) {
  TNewTable table{2, 3};
  Steps({Type(u"4"), Key(VK_TAB), Key(VK_UP), Key(VK_RETURN)});
  EXPECT_TRUE(CommandHost.AskNewTable(table));
  EXPECT_EQ(table.Columns, 4);
  EXPECT_EQ(table.Rows, 3);

  table.Converts = true;
  // A comma gives 7 columns and another separator 1, so 7 shows that the dialog counts again for
  // the chosen separator.
  table.CountColumns = [](char16_t separator) { return separator == u',' ? 7 : 1; };
  table.CountRows = [](char16_t, int) { return 2; };
  Steps({Key('V', Alt), Key(VK_RETURN)});
  EXPECT_TRUE(AskNewTable(table));
  EXPECT_EQ(table.Separator, u',');
  EXPECT_EQ(table.Columns, 7);
  // Twelve Tabs move the focus around the dialog; if focus alone could choose a separator, the
  // comma would be lost.
  Steps(std::vector(12, Key(VK_TAB)));
  Steps({Key(VK_RETURN)});
  EXPECT_TRUE(AskNewTable(table));
  EXPECT_EQ(table.Separator, u',') << "the Tab key chooses nothing";

  bool left = true;
  Steps({Key(VK_DOWN), Key(VK_RETURN)});
  EXPECT_TRUE(AskDeleteCells(left));
  EXPECT_FALSE(left);

  int32_t language = 0x40C;
  Steps({Key(VK_RETURN)});
  EXPECT_TRUE(AskLanguage(language));
  EXPECT_EQ(language, 0x40C);
}

TEST_F(DialogsTest, ZoomTakesAKindOrTheNumberTypedLast) {
  int mode = zmPercent, percent = 100;
  Steps({Key('P', Alt), Key(VK_RETURN)});
  ASSERT_TRUE(CommandHost.AskZoom(doc_, mode, percent));
  EXPECT_EQ(mode, zmPageWidth);
  // The mode is still page width here, so typing a number must switch it back to zmPercent as well
  // as set 130.
  Steps({Type(u"130"), Key(VK_RETURN)});
  ASSERT_TRUE(CommandHost.AskZoom(doc_, mode, percent));
  EXPECT_EQ(std::pair(mode, percent), std::pair(int{zmPercent}, 130));
}

TEST_F(DialogsTest, PrintTakesThePagesOrTheSelectionThatWereChosen) {
  // Static, so the lambda below can use it without a capture. The process number keeps test runs
  // side by side apart.
  static const std::string file = testing::TempDir() + "chosen-" + std::to_string(getpid()) + ".pdf";
  // The old function is put back by hand in the last line, so the checks between are EXPECTs,
  // which don't leave the test early.
  const auto ask = std::exchange(ChoosePdfFile, [](std::u16string_view) { return Utf8ToWide(file); });
  TDoc doc;
  doc.LoadBytes("{\\rtf1 un\\par\\page deux\\par\\page trois}");
  doc.Select(MakeParFragment(2, 2, 6));
  // Prints to the file, has pdftotext read it back and returns the words with single spaces
  // between them, so line breaks don't matter.
  const auto print = [&](std::vector<std::function<void()>> steps) {
    steps.insert(steps.begin(), Key(VK_END));  // the last printer writes files
    steps.push_back(Key(VK_RETURN));
    Steps(steps);
    PrintWithDialog(doc);
    std::string words;
    FILE* text = popen(("pdftotext " + file + " - | sed 's/\\f/ | /g'").c_str(), "r");  // "|" ends a page
    for (char word[32]; std::fscanf(text, "%31s", word) == 1;) words += std::string(word) + ' ';
    pclose(text);
    // Removed so that a later call can't read the pages of an earlier one.
    std::remove(file.c_str());
    return words;
  };
  // Pages come in the order typed and may repeat. Commas and semicolons both separate, and one at
  // the end is ignored.
  EXPECT_EQ(print({Key('A', Alt), Type(u"3; 1-2, 2;")}), "trois | un | deux | deux | ");
  EXPECT_EQ(print(std::vector(5, Key(VK_TAB))), "un | deux | trois | ");
  // Paragraph 2 has its page break at 0 and t at 1, so the range from 2 to 6 is "rois".
  EXPECT_EQ(print({Key('S', Alt)}), "rois | ");

  doc.LoadBytes("{\\rtf1\\cols2 un\\column deux\\par}");
  doc.Select(MakeParFragment(0, 1, 6));
  // The column break is at 2, between n and d, so the range from 1 to 6 gives n, the break and
  // deu. It ends no page, hence the single bar.
  EXPECT_EQ(print({Key('S', Alt)}), "n deu | ");

  // Lists and notes keep their numbers.
  const char* numbered = "{\\*\\pn\\pnlvlbody\\pndec{\\pntxta .}}";
  doc.LoadBytes(std::string("{\\rtf1") + numbered +
                "un\\chftn{\\footnote\\pard\\chftn a}\\par deux\\chftn{\\footnote\\pard\\chftn b}\\par}");
  doc.Select(TFragment{{1, 0}, doc.GetParEndPos(1)});
  // The first paragraph isn't printed, yet the list number and the note of the second are still 2.
  EXPECT_EQ(print({Key('S', Alt)}), "2. 2b deux2 | ");
  ChoosePdfFile = ask;
}

TEST_F(DialogsTest, PrintTellsOfTextThatHeadingsHide) {
  TDoc doc;
  doc.LoadBytes("{\\rtf1\\outlinelevel0\\collapsedh un\\par\\pard deux\\par}");
  const TPictureWindow window(doc, 200, 150);
  // N leaves the text hidden, which the ASSERT confirms at the start of the second round; O
  // unfolds the heading. Escape then closes the print dialog.
  for (const int answer : {'N', 'O'}) {
    ASSERT_TRUE(doc.IsParHidden(1));
    doc.Select(doc.GetParRange(0));
    Steps({Key(answer, Alt), Key(VK_ESCAPE)});
    PrintWithDialog(doc);
  }
  EXPECT_FALSE(doc.IsParHidden(1));
  EXPECT_EQ(doc.Selection[0].End, doc.GetParEndPos(1)) << "it was selected with its heading";

  doc.ToggleCollapse(0);
  // Escape at the question gives up printing, so no form is active afterwards. ProcessMessages
  // below runs the steps still waiting when PrintWithDialog returns, or TearDown would find them
  // left.
  Steps({Key(VK_ESCAPE), [] { EXPECT_EQ(App->ActiveForm, nullptr); }, Key(VK_ESCAPE)});
  PrintWithDialog(doc);
  App->ProcessMessages();
}

TEST_F(DialogsTest, TablesOfContentsAreBroughtUpToDateWhenTheUserWantsIt) {
  TDoc doc;
  doc.LoadBytes("{\\rtf1{\\field{\\*\\fldinst TOC \\\\u}{\\fldrslt Vieux\\par}}\\pard\\outlinelevel0 Neuf\\par}");
  const struct {
    int Key;
    bool GoesOn, Old;
  } cases[] = {{VK_ESCAPE, false, true}, {'N', true, true}, {'O', true, false}};
  // The order matters: the table must still be old for the first two answers, so the one that
  // updates it comes last.
  for (const auto& [key, goesOn, old] : cases) {
    Steps({Key(key, key == VK_ESCAPE ? KeyModifiers::None : Alt)});
    EXPECT_EQ(BringUpToDate(doc), goesOn);
    EXPECT_EQ(doc.Pars[0]->GetText().starts_with(u"Vieux"), old);
  }
  EXPECT_TRUE(BringUpToDate(doc));  // nothing is left to ask
}

TEST_F(DialogsTest, PrintRefusesPagesThatAreNotThere) {
  // The document has a single page, so 7 is missing and the whole entry is refused, although page
  // 1 exists.
  Steps({Key('A', Alt), Type(u"1;7"), Key(VK_RETURN)});
  // Return closes the warning; the print dialog is still open behind it and needs the Escape.
  Steps({[] { EXPECT_EQ(App->ActiveForm->GetCaption(), "Avertissement"); }, Key(VK_RETURN), Key(VK_ESCAPE)});
  PrintWithDialog(doc_);
  EXPECT_EQ(doc_.Props.Auto.LastPrinted, 0);

  Steps({Key('M', Alt), Key(VK_END), Key(VK_RETURN)});  // the even ones of a single page
  Steps({[] { EXPECT_EQ(App->ActiveForm->GetCaption(), "Avertissement"); }, Key(VK_RETURN), Key(VK_ESCAPE)});
  PrintWithDialog(doc_);
  EXPECT_EQ(doc_.Props.Auto.LastPrinted, 0);
}

}  // namespace
