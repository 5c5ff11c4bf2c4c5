// Going to a page, a line or a bookmark, and from one object to the next.
#include "commands/Commands.h"
#include "commands/navigation/Browsing.h"
#include "formats/paste/Copy.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "shell/statusbar/StatusBar.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/finding/GoToForm.h"

TEST_F(ShellTest, TheDialogGoesToThePlaceOrTheNearestEnd) {
  std::string rtf = "{\\rtf1 ";
  for (int page = 1; page < 10; page++) rtf += page == 5 ? "un\\par deux\\sect " : "un\\par deux\\page ";
  ASSERT_TRUE(Documents.OpenFile(WriteFile("dix.rtf", rtf + R"(un\par {\*\bkmkstart fin}deux{\*\bkmkend fin}\par})")));
  TDoc& doc = *ActiveDocument();
  const struct {
    TGoToKind Kind;
    const char16_t* Target;
    int Line;  // where the caret is then, from 0; two a page
    bool Told = false;
  } cases[] = {
      {gkPage, u"7", 12},         {gkPage, u"-2", 8},      {gkPage, u"sept", 8, true},
      {gkPage, u"99", 18, true},  {gkPage, u"0", 0, true}, {gkPage, u"99999999999999", 18, true},
      {gkSection, u"2", 10},      {gkLine, u"4", 3},       {gkLine, u"", 4},
      {gkLine, u"500", 19, true}, {gkSection, u"1", 0},    {gkBookmark, u"nulle_part", 0, true},
      {gkBookmark, u"fin", 19},
  };
  for (const auto& item : cases) {
    SCOPED_TRACE(&item - cases);
    ExecuteParamCommand(cmGoToKind, {.Value = item.Kind});
    EXPECT_EQ(TGoToForm::Get().GetKind(), item.Kind);
    // GoTo returns a message, empty if the target was found as asked. A number out of range gives
    // a message and still moves the caret to the nearest end.
    EXPECT_EQ(!TGoToForm::Get().GoTo(doc, item.Target).empty(), item.Told);
    EXPECT_EQ(GetCaretLine(doc), item.Line);
    EXPECT_TRUE(doc.IsCaretVisible());
  }
  ExecuteCommand(cmHeaderFooter);
  Wait();
  EXPECT_FALSE(TGoToForm::Get().GetVisible());
}

TEST_F(ShellTest, TheCellsOfARowShareTheirLines) {
  // Leaves only the line panel's bit set for the length of this test, as the text of that panel is
  // read below.
  const TValueScope shown(ViewOptions.SBarPanels3, 1u << pnLine);
  ASSERT_TRUE(Documents.OpenFile(WriteFile(
      "tableau.rtf",
      R"({\rtf1 a\par\trowd\cellx3000\cellx6000\intbl b\cell c\par d\cell\row\intbl e\cell f\cell\row\pard g\par})")));
  TDoc& doc = *ActiveDocument();
  for (const auto& [letter, line] :
       {std::pair(u'a', 1), {u'b', 2}, {u'c', 2}, {u'd', 3}, {u'e', 4}, {u'f', 4}, {u'g', 5}}) {
    int par = 0;
    while (doc.Pars[par]->GetChar(0) != letter) par++;
    doc.SetCaretAt(par, 0);
    Wait();
    const std::string text = Form.StatusBar->GetPanelText(pnLine);
    EXPECT_NE(text.find("Li. " + std::to_string(line) + " "), std::string::npos) << text;
    // The status bar counts from 1, GetCaretLine and GoToLine from 0.
    EXPECT_EQ(GetCaretLine(doc), line - 1);
  }
  GoToLine(doc, 4);
  EXPECT_EQ(doc.Pars[doc.Caret.Par]->GetChar(0), u'g');
}

TEST_F(ShellTest, BrowsingSelectsTheObjectsOfOneKind) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile(
      "objets.rtf",
      R"({\rtf1 aa{\field{\*\fldinst HYPERLINK "http://a.fr"}{\fldrslt lien}}bb{\field{\*\fldinst PAGE}{\fldrslt 1}}\par)"
      R"(\outlinelevel0 Titre{\chftn}{\footnote\pard\chftn  Note {\field{\*\fldinst NUMPAGES}{\fldrslt 1}}}\par\pard\par\par})")));
  TDoc& doc = *ActiveDocument();
  doc.SetCaretAt(3, 0);
  ExecuteParamCommand(cmInsertPicture, {Fixture("pictures/bmp24.bmp")});
  const TFragment picture = MakeCharFragment(3, 0);
  doc.SetCaretAt(2, 0);
  // A copy of the picture goes into paragraph 2 and is then marked as a horizontal rule. Browsing
  // for pictures must pass over it and stop at the real one in paragraph 3.
  Paste(doc, TPasteData::FromRtf(doc.WriteRanges(picture)));
  doc.GetShapeAt({2, 0})->Props.SetProp(spHorizRule, 1);
  const auto browse = [&](TBrowseKind kind, int command = cmNextObject) {
    // The commands that choose a kind are numbered in the order of TBrowseKind, so the kind is
    // simply added to the first.
    ExecuteCommand(int{cmFirstBrowseKind} + kind);
    ExecuteCommand(command);
    // Where browsing only moves the caret, as with headings, an empty fragment at the caret stands
    // for the result.
    return doc.HasSelection() ? doc.Selection[0] : TFragment{doc.Caret, doc.Caret};
  };
  doc.SetCaretAt(0, 0);
  // The link at 2 to 6 is a field too, but browsing by fields passes over it and stops at the page
  // number, at 8 to 9. The next field is the one in the footnote, so browsing goes on into other
  // stories.
  EXPECT_EQ(browse(brField), MakeParFragment(0, 8, 9));
  EXPECT_EQ(browse(brField).Start.Par, doc.GetStoryStart(stFootnotes));
  EXPECT_EQ(browse(brHyperlink, cmPreviousObject), MakeParFragment(0, 2, 6));
  EXPECT_EQ(browse(brPicture), picture);
  EXPECT_EQ(browse(brFootnote, cmPreviousObject), MakeCharFragment(1, 5));
  doc.SetCaretAt(0, 0, 0, cfClearSelection);
  EXPECT_EQ(browse(brHeading), MakeCaretFragment(1, 0));
  // There is no second heading, so the caret stays where it is.
  EXPECT_EQ(browse(brHeading), MakeCaretFragment(1, 0));
  doc.SetViewMode(vmDraftNoLayout);
  // Without a layout there are no pages to go to, so the command for the next object is disabled.
  ExecuteCommand(int{cmFirstBrowseKind} + brPage);
  EXPECT_FALSE(IsCommandEnabled(cmNextObject));
  doc.SetViewMode(vmPageLayout);
}
