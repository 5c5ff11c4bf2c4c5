// Text and files that are dragged from one window to another.
#include "commands/Commands.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/DragDrop.h"
#include "shell/docbar/DocBar.h"
#include "tests/shell/ShellTest.h"

namespace {

// Simulated mouse input drags a word between two document windows, or a set of files into one of
// them, and the tests then compare texts, undo steps and drop effects. SetUp lays the two
// documents side by side, and OnScreen turns a text offset into a point that the mouse can go to.
// DragWord and DropFiles give the whole gesture in advance, so the drag loop finds the moves and
// the release waiting when it runs. Nothing can be checked before Wait or DoDragDrop has returned.
class DropsTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    Source = Documents.NewDocument();
    Source->Do.TypeText(u"un deux trois");
    Target = Documents.NewDocument();
    Target->Do.TypeText(u"cible");
    Wait();
    // std::exchange hands out 0 for Target and then 360 for Source, so the windows, 350 wide,
    // don't overlap and each point belongs to one of them. Source comes last and is therefore the
    // active document when a test begins.
    for (int left = 0; TDoc * doc : {Target, Source}) {
      Documents.Activate(*doc);
      Documents.FormOf(*doc).SetWindowState(wsNormal);
      Documents.FormOf(*doc).SetBounds(std::exchange(left, 360), 0, 350, 300);
    }
    Wait();
  }
  void TearDown() override {
    // The options are global and one test clears this flag, so it is set again here, even after a
    // failed check.
    EditOptions.Flags |= eoDragDrop;
    ShellTest::TearDown();
  }
  POINT OnScreen(TDoc& doc, int32_t offset) {
    TDocPos pos{0, offset};
    doc.LocatePos(pos);
    const TLine& line = *doc.Pars[0]->Lines[0];
    // Only the first line of the first paragraph is looked at, so the offset must lie on it. The 6
    // pixels added below keep the point off the line's upper edge.
    const POINT origin = doc.GetLineOrigin(line);
    TDocForm& form = Documents.FormOf(doc);
    return form.ClientToScreen(form.DocToViewPixels({origin.x + line.GetPixelX(offset), origin.y + 6}));
  }
  void DragWord(std::vector<POINT> way) {
    // Offsets 3 to 8 of "un deux trois" are "deux " with its space. The press at offset 5 falls
    // inside this selection, so it starts a drag and not a new selection.
    Source->Select(MakeParFragment(0, 3, 8));
    User.MoveTo(OnScreen(*Source, 5));
    User.Press();
    for (const POINT point : way) User.MoveTo(point);
    // The last point is visited a second time before the release. The way must hold at least one
    // point, since back() has no meaning on an empty vector.
    User.MoveTo(way.back());
    User.Release();
    Wait();
  }
  // The length counts the paragraph's end mark, which the 1 takes off, so the expected strings
  // need none.
  static std::u16string Line(TDoc& doc) { return doc.GetSpanText({{0, 0}, doc.GetParLength(0) - 1}); }

  // Files that are dragged out of a file manager.
  struct TFiles : DataObject, DropSource {
    // The paths in UTF-8, each ended by a zero byte, as DropFiles joins them.
    std::string Paths;
    std::vector<UINT> GetFormats() override { return {CF_UNICODETEXT, CF_HDROP}; }
    // Text is offered before the files, so a target that took the first format would insert "p"
    // and fail the tests. The length is given because the string would otherwise end before its
    // zero byte.
    std::string GetData(UINT format) override { return format == CF_HDROP ? Paths : std::string("p\0", 2); }
    // The drop comes as soon as the left button is up; the first argument plays no part.
    DragAction QueryContinueDrag(bool, DWORD keys) override {
      return keys & MK_LBUTTON ? DragAction::Continue : DragAction::Drop;
    }
  };
  DWORD DropFiles(const std::vector<std::u16string>& paths, bool ctrl = false) {
    TFiles files;
    for (const std::u16string& path : paths) files.Paths += WideToUtf8(path) + '\0';
    User.MoveTo(Form.GetHandle(), {300, Form.GetClientHeight() - 100});
    User.Press();
    if (ctrl) User.KeyDown(VK_CONTROL);
    // The press, and Ctrl if wanted, must be handled before the drag begins. The move and the
    // release that follow stay queued for the loop in DoDragDrop, and Ctrl comes up only after the
    // release, so it still counts at the drop.
    App->ProcessMessages();
    User.MoveTo(OnScreen(*Target, 5));
    User.Release();
    if (ctrl) User.KeyUp(VK_CONTROL);
    SetCapture(Form.GetHandle());
    const DWORD effect = DoDragDrop(files, files, DROPEFFECT_COPY | DROPEFFECT_MOVE);
    Wait();
    return effect;
  }

  TDoc *Source, *Target;
};

TEST_F(DropsTest, TextMovedToAnotherDocumentComesBackInBothWithOneUndo) {
  DragWord({OnScreen(*Target, 0)});
  EXPECT_EQ(Line(*Source), u"un trois");
  EXPECT_EQ(Line(*Target), u"deux cible");
  EXPECT_EQ(Documents.Active, Target);
  // The move is one step shared by both documents: undone from Target and redone from Source, it
  // changes both each time. Once Target is closed, Source must still be able to undo its own half.
  Target->Undo();
  EXPECT_EQ(Line(*Source), u"un deux trois");
  EXPECT_EQ(Line(*Target), u"cible");
  Source->Redo();
  EXPECT_EQ(Line(*Target), u"deux cible");
  Documents.Unregister(*Target);
  Wait();
  Source->Undo();
  EXPECT_EQ(Line(*Source), u"un deux trois");
}

TEST_F(DropsTest, TextGoesToTheWindowThatLiesAboveItsOwn) {
  struct TField : DropTarget {
    bool Took = false;
    void DragEnter(DataObject&, DWORD, POINT, DWORD&) override {}
    void DragOver(DWORD, POINT, DWORD&) override {}
    void DragLeave() override {}
    void Drop(DataObject& data, DWORD, POINT, DWORD& effect) override {
      Took = !data.GetData(CF_UNICODETEXT).empty();
      // The target reports a copy, so the source must keep its word, which the last check relies
      // on.
      effect = DROPEFFECT_COPY;
    }
  } field;
  TForm above;
  const POINT place = OnScreen(*Source, 0);
  above.SetBounds(place.x, place.y + 80, 200, 100);
  above.Show();
  RegisterDragDrop(above.GetHandle(), &field);
  // The point lies 70 pixels below the top of the upper window, and Source's window lies beneath
  // it.
  DragWord({{place.x + 100, place.y + 150}});
  // The registration holds a pointer to a local object, so it has to end before the test returns.
  RevokeDragDrop(above.GetHandle());
  EXPECT_TRUE(field.Took);
  EXPECT_EQ(Line(*Source), u"un deux trois");
}

TEST_F(DropsTest, TextThatComesBackIsMovedOnce) {
  DragWord({OnScreen(*Target, 0), OnScreen(*Target, 2), OnScreen(*Source, 0)});
  EXPECT_EQ(Line(*Source), u"deux un trois");
  EXPECT_EQ(Line(*Target), u"cible");
}

TEST_F(DropsTest, TheDraggedTextIsDeletedWhateverIsSelectedByThen) {
  Source->Select(MakeParFragment(0, 3, 8));
  User.MoveTo(OnScreen(*Source, 5));
  User.Press();
  User.MoveTo(OnScreen(*Target, 0));
  // This runs after the move to Target and before the release, while the drag is under way. The
  // five characters of "Zéro " push the word from 3 to 8, and then everything is selected:
  // deleting by the old offsets or by the selection would give another text.
  User.Later([&] {
    Source->SetCaretAt(0, 0, 0, cfClearSelection);
    Source->Do.TypeText(u"Zéro ");
    Source->SelectStory();
    User.Release();
  });
  Wait();
  EXPECT_EQ(Line(*Source), u"Zéro un trois");
}

TEST_F(DropsTest, ADragThatRestsOnAButtonBringsItsDocument) {
  const RECT button = Form.DocBar->GetLayout().Buttons[1];
  Source->Select(MakeParFragment(0, 3, 8));
  User.MoveTo(OnScreen(*Source, 5));
  User.Press();
  User.MoveTo(Form.DocBar->GetHandle(), {button.left + 30, button.top + 12});
  User.Later([&] {
    // The timer's message is sent directly, so the test needn't wait for the time that the mouse
    // must rest.
    Form.DocBar->Perform(WM_TIMER, TDocBar::DragActivateTimer);
    User.Release();
  });
  // It must exist before Wait, because the queued release, and with it the one question, is
  // handled in there.
  const TAnswers answers({});
  Wait();
  EXPECT_EQ(Documents.Active, Target);
  EXPECT_EQ(Line(*Source), u"un deux trois");
  EXPECT_EQ(answers.Asked.size(), 1u);
}

TEST_F(DropsTest, FilesAreCopiedInOneStep) {
  const std::vector<std::u16string> files{WriteFile("a.txt", "A"), WriteFile("b.txt", "B")};
  EXPECT_EQ(DropFiles(files), DROPEFFECT_COPY);
  // The drop is at offset 5, the end of "cible", so "A" follows it directly and "B" starts the
  // next paragraph. A single undo removes both files.
  EXPECT_EQ(Line(*Target), u"cibleA");
  EXPECT_EQ(Target->Pars[1]->GetChar(0), u'B');
  EXPECT_EQ(Target->UndoSteps.back()->Kind, ukInsertFile);
  Target->Undo();
  EXPECT_EQ(Line(*Target), u"cible");
  DropFiles(files, true);
  // With Ctrl the files aren't read in: their paths appear, parted by a space, as the results of
  // two fields.
  EXPECT_EQ(Line(*Target), u"cible" + files[0] + u" " + files[1]);
  EXPECT_EQ(Target->CollectFields(Target->GetMainTextRange(), fkField).Count(), 2);
  Target->Undo();
  EXPECT_EQ(DropFiles({WriteFile("vide.txt", "")}), DROPEFFECT_NONE);
  EditOptions.Flags &= ~eoDragDrop;
  EXPECT_EQ(DropFiles(files), DROPEFFECT_NONE);
  EXPECT_EQ(Line(*Target), u"cible");
}

}  // namespace
