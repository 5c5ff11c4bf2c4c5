// The document bar, and the commands for the documents that are selected on it.
#include "foundation/settings/ViewOptions.h"
#include "shell/docbar/DocBar.h"

#include "commands/Commands.h"
#include "editing/Actions.h"
#include "shell/statusbar/StatusBar.h"
#include "tests/shell/ShellTest.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"

namespace {

// Fixture for driving the bar with simulated mouse input. Click and Drag send points relative to
// the bar and then call Wait, so a check after them sees the new layout.
class DocBarTest : public ShellTest {
 protected:
  // The tests write to the global ViewOptions, so the defaults go back in here and the next test
  // doesn't inherit a wide bar or an extra status panel.
  void TearDown() override {
    ViewOptions = {};
    ShellTest::TearDown();
  }
  // Returns a copy of the list, so an index into it still means the same document after tabs are
  // moved or documents closed.
  TList<TDoc*> Make(int count) {
    for (int i = 0; i < count; i++) Documents.NewDocument();
    Wait();
    return Documents.Docs;
  }
  TDocBar& Bar() { return *Form.DocBar; }
  static POINT Middle(const RECT& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }
  // The index counts the buttons in the current layout, which can be fewer than the documents. An
  // index past them throws from at().
  POINT Button(size_t index) { return Middle(Bar().GetLayout().Buttons.at(index)); }
  void Click(POINT point, KeyModifiers modifiers = KeyModifiers::None) {
    User.Click(Bar().GetHandle(), point, MouseButton::Left, modifiers);
    Wait();
  }
  void Drag(POINT from, POINT to) {
    User.Drag(Bar().GetHandle(), from, to);
    Wait();
  }
};

TEST_F(DocBarTest, ButtonsShareTheWidthAndScroll) {
  const auto width = [](const TDocBarLayout& layout) { return layout.Buttons[0].right - layout.Buttons[0].left; };
  EXPECT_EQ(width(ArrangeDocRows(600, 1, false, {6})), 99);
  const TDocBarLayout two = ArrangeDocRows(1200, 2, false, {3});
  EXPECT_EQ(two.Buttons[2].top, two.Buttons[0].top);
  EXPECT_GT(two.Buttons[0].top, 20);

  Form.SetWindowState(wsNormal);
  Form.SetClientWidth(600);
  ViewOptions.Flags |= voWideDocBar;
  Documents.Activate(*Make(12)[0]);
  Wait();
  ASSERT_EQ(Bar().GetWidth(), 600);
  EXPECT_EQ(Bar().GetLayout().Buttons.size(), 6u);
  EXPECT_EQ(width(Bar().GetLayout()), 88);
  // Six of the twelve tabs fit. Forward makes tab 5 the first one, so the last of tabs 0 to 5
  // stays in view instead of being skipped.
  Click(Middle(Bar().GetLayout().Forward));
  EXPECT_EQ(Bar().GetLayout().First, 5);
}

TEST_F(DocBarTest, InEveryPlaceItActivatesAndReorders) {
  Form.SetWindowState(wsNormal);
  Form.SetBounds(0, 0, 2600, 700);
  Make(3);
  for (int place = dpToolbars; place <= dpRight; place++) {
    SCOPED_TRACE(place);
    // The sum relies on the place commands being numbered in the same order as the dp values.
    ASSERT_TRUE(ExecuteCommand(cmDocBarInToolbars + place));
    Wait();
    ASSERT_TRUE(Bar().GetVisible());
    // Taken anew in each round, because the drag of the round before has changed the order.
    const TList<TDoc*> docs = Documents.Docs;
    Click(Button(1));
    EXPECT_EQ(Documents.Active, docs[1]);
    const RECT first = Bar().GetLayout().Buttons[0];
    // The drop point is just inside the upper left corner of the first button, so the dragged
    // document lands before that one and not after it.
    Drag(Button(1), {first.left + 5, first.top + 5});
    EXPECT_EQ(Documents.Docs[0], docs[1]);
    if (place == dpBottom) {
      EXPECT_EQ(Bar().GetBoundsRect().bottom, Form.StatusBar->GetTop());
    }
  }
}

TEST_F(DocBarTest, AMenuOnATabIsAboutItsDocument) {
  TDoc* first = Make(2)[0];
  ASSERT_NE(Documents.Active, first);
  // The Escape has to be queued before the right click, because an open menu holds up the call
  // until something closes it.
  User.Later([&] { User.Key(VK_ESCAPE); });
  User.Click(Bar().GetHandle(), Button(0), MouseButton::Right);
  Wait();
  EXPECT_EQ(Documents.Active, first);
}

TEST_F(DocBarTest, WhatHasNoRoomAmongTheToolbarsGoesBelow) {
  Make(30);
  ExecuteCommand(cmDocBarInToolbars);
  Wait();
  ASSERT_TRUE(Bar().GetExtraBar() && Bar().GetExtraBar()->GetVisible());
  EXPECT_EQ(Bar().GetExtraBar()->GetLayout().End(), 30);
}

TEST_F(DocBarTest, DraggedOffAModifiedDocumentAsks) {
  const TList<TDoc*> docs = Make(3);
  docs[0]->Do.TypeText(u"x");
  const TAnswers answers({mrCancel, mrNo});
  // A point 100 above the bar's upper edge counts as dragged off. Cancel keeps the three tabs, and
  // No in the second drag lets the document go.
  Drag(Button(0), {Button(0).x, -100});
  EXPECT_EQ(Bar().GetLayout().Buttons.size(), 3u);
  Drag(Button(0), {Button(0).x, -100});
  EXPECT_EQ(Bar().GetLayout().Buttons.size(), 2u);
  EXPECT_EQ(answers.Asked.size(), 2u);
}

TEST_F(DocBarTest, SelectedDocumentsAreCombinedCountedAndClosed) {
  ViewOptions.SBarPanels3 |= 1 << pnWords;
  const TList<TDoc*> docs = Make(5);
  for (int i = 0; i < docs.Count(); i++) docs[i]->Do.TypeText(std::u16string(1, char16_t(u'a' + i)));
  Click(Button(1));
  Click(Button(3), KeyModifiers::Shift);
  // Shift has selected 1 to 3, and Ctrl takes 2 out again. That leaves "b" and "d".
  Click(Button(2), KeyModifiers::Ctrl);
  ASSERT_EQ(Documents.Selected.Count(), 2);
  Wait(100);
  EXPECT_EQ(Form.Background.Counter.Counts.Words, 3) << "with the active one";
  ASSERT_TRUE(ExecuteCommand(cmCombineSelected));
  EXPECT_EQ(TextOf(*Documents.Active).substr(0, 3), u"b d");
  // The letter and its paragraph mark make 2, so "b" and "d" are separate paragraphs and the space
  // in the text above is a mark.
  EXPECT_EQ(Documents.Active->GetParLength(0), 2);

  const TAnswers answers({mrNo, mrNo});
  ASSERT_TRUE(ExecuteCommand(cmCloseSelected));
  // Five documents and the combined one make six, less the two closed ones.
  EXPECT_EQ(Documents.Docs.Count(), 4);
  EXPECT_FALSE(IsCommandEnabled(cmDeselectDocuments));
  Documents.Select({docs[0], docs[2]});
  // Of two selected documents one is left, and a single one doesn't stay behind as a selection.
  Documents.Unregister(*docs[0]);
  EXPECT_TRUE(Documents.Selected.IsEmpty());
}

TEST_F(DocBarTest, CombinedDocumentsKeepTheirPagesAndDates) {
  int number = 0;
  for (const char* text : {"{\\stylesheet{\\s1 header;}}\\paperw9000{\\header\\s1 haut\\par}un", "\\paperw9000 deux",
                           "{\\info{\\creatim\\yr1998\\mo5\\dy1}}\\paperw15000 trois\\sect {\\field{\\*\\fldinst "
                           "CREATEDATE \\\\@ yyyy}{\\fldrslt 1998}}"}) {
    const std::string name = "partie" + std::to_string(++number) + ".rtf";
    ASSERT_TRUE(Documents.OpenFile(WriteFile(name, std::string("{\\rtf1") + text + "\\par}")));
  }
  Documents.Select(Documents.Docs);
  ASSERT_TRUE(ExecuteCommand(cmCombineSelected));
  TDoc& whole = *Documents.Active;
  EXPECT_EQ(TextOf(whole), u"un deux trois 1998 ");
  std::vector<int32_t> widths;
  std::u16string headers;
  for (int par = 0; par < 4; par++) {
    widths.push_back(whole.GetPageSetupSection(par)->PageSetup.Width);
    const TField* header = whole.GetSection(par)->HeaderFooters[hsHeader];
    headers += header ? whole.GetText(whole.GetFieldRange(*header), stCodes) : u"-";
  }
  EXPECT_EQ(widths, (std::vector{9000, 9000, 15000, 15000}));
  // The second file has no header, so its section gets an empty one. Without it "haut" would run
  // on from the section before. The last section has none of its own, hence the dash.
  EXPECT_EQ(headers, u"haut^p^p^p-");
  const TField& second = *whole.GetSection(1)->HeaderFooters[hsHeader];
  const TStyle* style = whole.Pars[whole.GetFieldRange(second).Start.Par]->GetStyle();
  EXPECT_TRUE(style && style->Id == siHeader);
}

TEST_F(DocBarTest, CombinedDocumentsKeepTheirLogos) {
  for (const char* logo : {"89", "90"}) {
    const std::string text = "{\\rtf1{\\header{\\pict\\pngblip " + std::string(logo) + "}\\par}a\\par}";
    ASSERT_TRUE(Documents.OpenFile(WriteFile("logo" + std::string(logo) + ".rtf", text)));
  }
  Documents.Select(Documents.Docs);
  ASSERT_TRUE(ExecuteCommand(cmCombineSelected));
  // The files differ in nothing but the picture data in their headers, and that has to be enough
  // to keep two sections.
  EXPECT_EQ(Documents.Active->Sections.size(), 2u);
}

}  // namespace
