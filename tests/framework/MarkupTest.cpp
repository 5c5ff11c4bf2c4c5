// The controls that show marked-up text, and the tree that is built on one of them.
#include "tests/framework/Program.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/TreeView.h"
#include "ui/framework/viewers/Markup.h"
#include "ui/framework/viewers/RichViewer.h"

namespace {

using TLines = std::vector<std::u16string>;
using TLog = std::vector<std::string>;

// The handlers that a test sets append to log, and the whole log is compared at the end, so an
// extra event fails a test just as a missing one does.
class MarkupTest : public FrameworkTest {
 protected:
  // The size is set before the form is shown, and waiting messages are handled before the control
  // is returned, so tests can compute points from a finished layout.
  template <typename T>
  T& Shown(int width, int height) {
    T* control = CreateControl<T>(&form);
    control->SetSize(width, height);
    form.Show();
    Run();
    return *control;
  }
  // Measured in the font of the form, so the expected breaks don't depend on fixed pixel widths.
  int WidthOf(std::u16string_view text) { return MeasureCaption(form.Font, text).cx; }
  // Counts lines from the start of the text, so the lines scrolled away above are subtracted. The
  // 4 pixels bring the point down from the upper edge into the line.
  static POINT InLine(THyperBox& box, int line, int x) {
    return {box.TextMargin + x, box.TopMargin + (line - box.GetTopLine()) * box.GetLineHeight() + 4};
  }

  TForm form;
  TLog log;
};

TEST_F(MarkupTest, TheViewerBreaksLinesBetweenWords) {
  // A blank at a break stays on the line before it, even past the width, and so does the colon
  // with its blanks. A word wider than the viewer, like "interminable", is not cut.
  const struct {
    std::u16string Text, Fits;
    TLines Lines;
  } cases[] = {
      {u"un^pdeux^p^ptrois", u"un deux trois", {u"un", u"deux", u"", u"trois"}},
      {u"un deux trois", u"un deux", {u"un deux ", u"trois"}},
      {u"un de^Rux^A", u"un de", {u"un ", u"deux"}},
      {u"un deux : trois", u"un deux", {u"un deux : ", u"trois"}},
      {u"interminable mot", u"mot", {u"interminable ", u"mot"}},
      {u"x^zy 2^", u"xy 2^ et plus", {u"xy 2^"}},
      {WithoutMarkup(u"2^p\x01\tfin"), u"2^p fin et plus", {u"2\u02C6p fin"}},
  };
  TRichViewer viewer;
  for (const auto& test : cases) {
    viewer.SetText(test.Text);
    // Leaves both margins and one spare pixel around Fits: with "un deux" as the measure, "trois"
    // has to go to the next line.
    viewer.SetWidth(WidthOf(test.Fits) + 2 * viewer.Margin + 1);
    TLines lines;
    for (int i = 0; i < viewer.GetLineCount(); ++i) lines.push_back(viewer.GetLineText(i));
    EXPECT_EQ(lines, test.Lines);
  }
}

TEST_F(MarkupTest, HyperTextIsBrokenAtBlanksThenAnywhere) {
  // Some literals are split because a hexadecimal escape takes all the hexadecimal digits after
  // it: "\x0E12" would be a single character. The width of -5 shows that a line takes at least one
  // character, and that a surrogate pair is not torn apart.
  const struct {
    std::u16string Text;
    int Width;
    TLines Lines;
  } cases[] = {
      {u"un deux trois", WidthOf(u"un deux t"), {u"un deux", u"trois"}},
      {u"un de\x0Fux", WidthOf(u"un deu"), {u"un", u"deux"}},
      {u"un deux\u00A0trois", WidthOf(u"un deux tr"), {u"un", u"deux\u00A0trois"}},
      {u"mmmmm", WidthOf(u"mm") + 1, {u"mm", u"mm", u"m"}},
      {u"a\U0001F600b", -5, {u"a", u"\U0001F600", u"b"}},
      {u"un\x11\x11"
       "deux\r\rtrois",
       500,
       {u"un", u"", u"", u"deux", u"", u"trois"}},
      {u"un\x0E"
       "12",
       500,
       {u"un"}},
      {u"un\x01\x02"
       "99999999999999999999:\x03\x04",
       500,
       {u"un"}},
  };
  for (const auto& test : cases) {
    TLines lines;
    for (const THyperBoxLine& line : BreakHyperText(test.Text, form.Font, test.Width).Lines)
      lines.push_back(line.GetText());
    EXPECT_EQ(lines, test.Lines);
  }
}

TEST_F(MarkupTest, LinksAreClickedDraggedAndGiveHints) {
  auto& box = Shown<THyperBox>(300, 200);
  box.SetCaption(MakeLinkText2(-7, 3, "lien") +
                 "\r\x05\x02"
                 "8\x03inerte\x05\r\x15\x01\x02"
                 "9\x03\x04"
                 "aide\x04retrait\x01");
  box.OnLinkClick = [&](THyperBoxHLink link, POINT, bool twice) {
    log.push_back(std::to_string(link.Id) + ":" + std::to_string(link.Id2) + (twice ? " twice" : ""));
  };
  // The first press already counts as a click, so a double click is logged twice, the second time
  // with "twice".
  User.DoubleClick(box.GetHandle(), InLine(box, 0, 3));
  // Just the last of these clicks counts: link 8 is inert, and 3 pixels into the third line is
  // still the indent before link 9.
  for (const POINT point : {InLine(box, 1, 3), InLine(box, 2, 3), InLine(box, 2, 30)})
    User.Click(box.GetHandle(), point);
  User.Drag(box.GetHandle(), InLine(box, 0, 3), InLine(box, 2, 30));
  Run();
  EXPECT_EQ(log, (TLog{"-7:3", "-7:3 twice", "9:0"}));

  THintInfo hint;
  // Over link 9 the answer is zero and the text is filled in; over the inert link it is nonzero,
  // and there is no hint.
  hint.MouseAt = InLine(box, 2, 30);
  EXPECT_FALSE(box.Perform(CM_HINT_SHOW, 0, &hint));
  EXPECT_EQ(hint.HintText, "aide");
  hint.MouseAt = InLine(box, 1, 3);
  EXPECT_TRUE(box.Perform(CM_HINT_SHOW, 0, &hint));

  log.clear();
  // Without OnLinkDrag this same drag gave no click; with it, the link where it began is reported,
  // and then its end.
  box.OnLinkDrag = [](int&) {};
  box.OnDragEnd = [&](TComponent*) { log.push_back("end"); };
  User.Drag(box.GetHandle(), InLine(box, 0, 3), InLine(box, 2, 30));
  Run();
  EXPECT_EQ(log, (TLog{"-7:3", "end"}));
}

TEST_F(MarkupTest, TheWheelReachesExactlyTheLastPage) {
  auto& box = Shown<THyperBox>(200, 100);
  EXPECT_FALSE(box.ScrollBar->GetVisible());
  box.SetCaption(std::string(20, '\r'));
  EXPECT_TRUE(box.ScrollBar->GetVisible());
  User.MoveTo(box.GetHandle(), {20, 20});
  // Twenty returns make twenty lines. If 5 were visible, the top line would have to stop at 15,
  // however far the wheel turns.
  User.Wheel(-30);
  Run();
  EXPECT_EQ(box.GetTopLine(), 20 - box.GetVisibleLines());
  // A shorter text has to bring the top line back, or the box would stay scrolled past its end.
  box.SetCaption("court");
  EXPECT_EQ(box.GetTopLine(), 0);
}

TEST_F(MarkupTest, ATreeByMouseAndKeys) {
  auto& tree = Shown<TTreeViewEx>(200, 200);
  tree.Root.Add("a\r\x01", 0).Add("a1", 1).Add("a11", 2);
  tree.Root.Add("b", 3);
  tree.Rebuild();
  // The points below count one line for each node, so the return in the caption of "a" must not
  // add a fifth.
  ASSERT_EQ(tree.Box->GetLines().size(), 4u);
  tree.OnChange = [&](TComponent*) { log.push_back("select " + std::to_string(tree.SelectedKey)); };
  tree.OnExpand = [&](TComponent*) { log.push_back("toggle"); };
  tree.OnActivate = [&](TComponent*) { log.push_back("activate"); };
  User.DoubleClick(tree.Box->GetHandle(), InLine(*tree.Box, 2, 150));
  // Closing "a" hides the selected a11. The selection moves up to "a" without a call of OnChange,
  // and "b" becomes row 1.
  User.Click(tree.Box->GetHandle(), InLine(*tree.Box, 0, 5));
  Run();
  EXPECT_EQ(log, (TLog{"select 2", "activate", "toggle"}));
  EXPECT_EQ(tree.SelectedKey, 0);
  EXPECT_EQ(tree.RowOf(2), -1);
  EXPECT_EQ(tree.RowOf(3), 1);

  log.clear();
  // Right opens "a", then goes to a1; Left closes a1, then goes back to "a". End reaches "b",
  // where Down has nowhere to go and logs nothing.
  for (const int key : {VK_RIGHT, VK_RIGHT, VK_LEFT, VK_LEFT, VK_END, VK_DOWN, VK_RETURN}) User.Key(key);
  Run();
  EXPECT_EQ(log, (TLog{"toggle", "select 1", "toggle", "select 0", "select 3", "activate"}));
}

TEST_F(MarkupTest, ATreeHasWholeRowsAndScrollsToANode) {
  auto& tree = Shown<TTreeViewEx>(120, 200);
  for (int key = 0; key < 30; ++key) tree.Root.Add(std::string(key == 29 ? 60 : 1, 'm'), key);
  tree.MaxHeight = 133;
  tree.Rebuild();
  EXPECT_TRUE(tree.HorzBar->GetVisible() && tree.VertBar->GetVisible());
  EXPECT_EQ(tree.Box->GetHeight() % tree.Box->GetLineHeight(), 0);
  EXPECT_LE(tree.GetHeight(), 133);
  // One more row would pass MaxHeight, so the tree is as high as whole rows allow.
  EXPECT_GT(tree.GetHeight() + tree.Box->GetLineHeight(), 133);
  tree.ScrollIntoView(29);
  EXPECT_EQ(tree.GetTopRow(), 30 - tree.Box->GetVisibleLines());
  EXPECT_EQ(tree.GetTopRow(), tree.VertBar->GetLastPosition());
  // Coming from below, node 4 is scrolled just far enough to be the top row.
  tree.ScrollIntoView(4);
  EXPECT_EQ(tree.GetTopRow(), 4);
}

}  // namespace
