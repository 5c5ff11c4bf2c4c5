// Commands that take a value from a box of the toolbars.
#include "commands/toolbars/ToolbarSettings.h"
#include "foundation/core/Host.h"
#include "tests/commands/CommandWindow.h"
#include "tests/helpers/DocBuilder.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ValueCommandIds.h"

namespace {

constexpr int Yes = 6, No = 7;

// The fixture is its own host: SetHost points the program at it, so a command that asks a question
// gets Answer at once instead of opening a box. Answer starts as No, so a test in which the
// question must be agreed to has to set Yes before the command.
class ParamCommandsTest : public CommandTest, THost {
 protected:
  void SetUp() override {
    CommandTest::SetUp();
    SetHost(this);
    // The sheet is assigned before NewStyle is called, because an assignment afterwards would
    // replace the sheet together with the new style.
    Doc.Styles = StyleManager->DefaultSheet;
    TStyle& quotation = *Doc.Styles.NewStyle();
    quotation.StoredName = quotation.DisplayName = u"Citation";
    quotation.CharFormat = {{cpItalic, 1}};
    // Both items hold the handle of the same automatic list, so paragraphs 1 and 2 start out in
    // one list at level 0.
    const TParFormat item{{ppList, static_cast<int32_t>(Doc.NewAutoList()->Handle())}, {ppListLevel, 0}};
    TDocBuilder(Doc).Par(u"Texte").Par(u"Un", item).Par(u"Deux", item);
    Open();
  }
  void TearDown() override {
    // The host is withdrawn while the fixture still exists; otherwise it would go on pointing to a
    // destroyed object.
    SetHost(nullptr);
    CommandTest::TearDown();
  }
  int ShowMessageBox(std::string_view, TMessageKind, TMessageButtons) override { return Answer; }
  std::u16string StyleOf(int par) { return Doc.Styles[Doc.Pars[par]->Format[ppStyle]]->DisplayName; }
  int Answer = No;
};

}  // namespace

TEST_F(ParamCommandsTest, AnUnknownStyleIsMadeOfTheSelectionAndTakesNoListFromOthers) {
  Doc.SetCaretAt(2, 0);
  ExecuteParamCommand(cmSetStyle, {u"Point"});
  // Answered with No, the command leaves neither a style nor a step in the history.
  EXPECT_FALSE(Doc.CanUndo());
  Answer = Yes;
  ExecuteParamCommand(cmSetStyle, {u"Point"});
  EXPECT_EQ(StyleOf(2), u"Point");
  // Both lists must exist first: with one of them null the comparison below would count as two
  // different lists.
  ASSERT_TRUE(Doc.Pars[1]->GetList() && Doc.Pars[2]->GetList());
  EXPECT_NE(Doc.Pars[1]->GetList(), Doc.Pars[2]->GetList());
  Doc.Undo();
  EXPECT_EQ(Doc.Styles.FindStyle(u"Point"), -1);
  EXPECT_EQ(Doc.Pars[1]->GetList(), Doc.Pars[2]->GetList());
}

TEST_F(ParamCommandsTest, AStyleMadeOfAClauseCountsOnWithThoseOfTheOtherStyles) {
  TAutoList* list = Doc.Pars[1]->GetList();
  const int clause = Doc.Styles.IndexOfId(siHeading1);
  // Here the list comes from the style that both paragraphs wear, not from the paragraphs alone as
  // above, and so the new style has to stay in it.
  Doc.Styles[clause]->ParFormat.Set(ppList, static_cast<int32_t>(list->Handle()));
  for (const int par : {1, 2}) Doc.Pars[par]->Format.Set(ppStyle, clause);
  Doc.SetCaretAt(2, 0);
  Answer = Yes;
  ExecuteParamCommand(cmSetStyle, {u"Point"});
  EXPECT_EQ(Doc.Pars[2]->GetList(), list);
}

TEST_F(ParamCommandsTest, ThePainterCarriesAStyleUntilItIsGivenAFormat) {
  ExecuteCommand(cmFormatPainter);
  ExecuteParamCommand(cmSetStyle, {u"citation"});
  // While the painter is active the style goes to the painter, and the text stays as it was. The
  // name is found in spite of its small first letter.
  EXPECT_FALSE(Doc.CanUndo());
  Doc.Select(0, 0, 0, 2);
  ExecuteCommand(cmApplyPainter);
  EXPECT_EQ(StyleOf(0), u"Citation");

  // Bold now goes to the painter and displaces the style it carried, so paragraph 1 becomes bold
  // without becoming a Citation.
  ExecuteCommand(cmBold);
  Doc.Select(1, 0, 1, 2);
  ExecuteCommand(cmApplyPainter);
  EXPECT_NE(StyleOf(1), u"Citation");
  EXPECT_EQ(Doc.GetCharFormatAtOffset(1, 1)[cpBold], 1);
}

TEST_F(ParamCommandsTest, ValuesAreKeptInTheirLimitsAndThoseInForceChangeNothing) {
  // Pairs of the value asked for and the zoom that results: 700 comes down to 500, and 5 goes up
  // to 10.
  for (const auto& [asked, zoom] : {std::pair{700, 500}, {5, 10}}) {
    ExecuteParamCommand(cmSetZoom, {.Value = asked});
    EXPECT_EQ(Doc.Zoom, zoom);
  }
  Doc.Select(0, 0, 0, 3);
  ExecuteParamCommand(cmSetSize, {.Value = Doc.GetCaretCharFormat()[cpSize]});
  ExecuteParamCommand(cmSetFont, {u"Nulle part"});
  ExecuteParamCommand(cmSetOutlineLevel, {.Value = BodyText});
  // One check serves the three commands above: a single step from any of them would make CanUndo
  // true.
  EXPECT_FALSE(Doc.CanUndo());
}
