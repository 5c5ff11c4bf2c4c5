// Rearranging the toolbars with the dialog and the mouse.
#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/CommandBarOverflow.h"
#include "commands/toolbars/ToolbarEditing.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/Look.h"
#include "shell/window/CustomizeToolbars.h"
#include "tests/shell/desktop/Controls.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/framework/controls/CheckListBox.h"
#include "ui/framework/core/ScrollingControl.h"

namespace {

// Edits the toolbars as a user does, with mouse drags on the bars of the main window while the
// dialog stays open beside them. SetUp gives bar 0 three known buttons and opens the dialog; the
// tests then drag, and compare the command list, the widths or the rows in the layout with what
// the drag should have made. The layouts belong to the one toolbar manager, so TearDown cancels
// what is still open and resets both.
constexpr int New = 100, Open = 120, Save = 180, Print = 280, Customize = 645;
using TCommands = std::vector<int>;

class CustomizeToolbarsTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    Layout().CommandLists[0] = {New, Open, Save};
    // The document is made now, since no command runs once the dialog is open.
    ExecuteCommand(New);
    ExecuteCommand(Customize);
    Wait();
    Dialog = App->Forms[0];
    Dialog->MoveTo(Dialog->GetLeft(), Form.GetClientOrigin().y + 260);  // clear of the bars on the smallest screen
  }
  void TearDown() override {
    // A test that pressed OK or closed the dialog has nothing left to cancel.
    if (CustomizingToolbars) Press("Annuler");
    GetToolbarManager().BandedLayout.Reset();
    GetToolbarManager().ClassicLayout.Reset();
    ShellTest::TearDown();
  }

  static TToolbarSettings& Layout() { return GetToolbarManager().CurrentSettings(); }
  static const TCommands& Commands() { return Layout().GetCommandList(0); }
  TControl& Item(int command) { return *Form.CommandBars->FindItem(command); }
  TWinControl& Bar() { return *Item(Commands()[0]).GetParent(); }
  // Three pixels in from the left: a drop here puts the dragged button before this one.
  static POINT Near(TControl& item) { return item.ClientToScreen({3, item.GetHeight() / 2}); }
  // The last column of pixels: a drop here puts the button after this one, and on a bar it takes
  // hold of the right edge.
  static POINT Far(TControl& item) { return item.ClientToScreen({item.GetWidth() - 1, item.GetHeight() / 2}); }
  TControl* Available(int command) {
    User.Activate(Dialog->GetHandle());
    Wait();
    // Null when the dialog doesn't offer the command, as for one that the bar already has.
    return static_cast<TCommandBar*>(ShownControls<TScrollBox>()[0]->WindowChildren[0])->FindItem(command);
  }

  // With equal points this is a plain click. Escape comes while the button is still down, so it
  // gives up the drag; the release follows either way, or the button would stay pressed for the
  // next drag.
  void Drag(POINT from, POINT to, bool escape = false) {
    User.MoveTo(from);
    User.Press();
    Wait();
    User.MoveTo(to);
    Wait();
    if (escape) User.Key(VK_ESCAPE);
    Wait();
    User.Release();
    Wait();
  }
  void Press(std::string_view caption) {
    User.Activate(Dialog->GetHandle());
    Wait();
    ClickOn(User, caption);
    Wait();
  }

  TForm* Dialog = nullptr;
};

}  // namespace

TEST_F(CustomizeToolbarsTest, NoCommandRunsAndAClickChoosesTheBar) {
  EXPECT_FALSE(ExecuteCommand(New));
  EXPECT_NE(GetDisabledReasonText(), "");
  Drag(Near(Item(New)), Near(Item(New)));
  // Still the one document from SetUp: the click on New made no second.
  EXPECT_EQ(Documents.Docs.Count(), 1);
  Drag(Near(Item(cmUndo)), Near(Item(cmUndo)));
  EXPECT_EQ(ToolbarEditing.Toolbar, 1);
  EXPECT_FALSE(Layout().Customised);
  Form.Perform(WM_CLOSE);
  EXPECT_FALSE(App->QuitPosted);
  Press("OK");
  EXPECT_TRUE(ExecuteCommand(New));
}

TEST_F(CustomizeToolbarsTest, ButtonsAreDraggedInMovedAndDraggedOff) {
  Drag(Far(Item(New)), Near(Item(New)));
  // Just before Open is where New already was, so the layout doesn't count as customised.
  Drag(Near(Item(New)), Near(Item(Open)));
  EXPECT_FALSE(Layout().Customised);
  Drag(Near(Item(New)), Near(Item(Save)));
  EXPECT_EQ(Commands(), (TCommands{Open, New, Save}));

  EXPECT_FALSE(Available(Save));
  Drag(Near(*Available(Print)), Near(Item(Open)));
  EXPECT_EQ(Commands(), (TCommands{Print, Open, New, Save}));

  const POINT away = Form.ClientToScreen({Form.GetClientWidth() - 20, 200});
  // Escape leaves Open on the bar; the same way without it takes New off.
  Drag(Near(Item(Open)), away, true);
  Drag(Near(Item(New)), away);
  Press("OK");
  EXPECT_EQ(Commands(), (TCommands{Print, Open, Save}));
  EXPECT_FALSE(Form.CommandBars->FindItem(New));
}

TEST_F(CustomizeToolbarsTest, TheOverflowStaysOpenAndIsEditedToo) {
  Layout().CommandLists[0] = {New, cmBarLineBreak, Open, Save, Print};
  // The only row ends at the line break, so Open, Save and Print go to the overflow.
  Layout().Rows = 1;
  ApplyToolbarLayout();
  ASSERT_NE(Item(Print).GetParent(), &Bar());
  Drag(Near(Item(Print)), Near(Item(Save)));
  EXPECT_EQ(Commands(), (TCommands{New, cmBarLineBreak, Open, Print, Save}));
  Drag(Near(Item(cmBarLineBreak)), Far(Item(Save)));
  EXPECT_EQ(Commands(), (TCommands{New, Open, Print, Save, cmBarLineBreak}));
}

TEST_F(CustomizeToolbarsTest, EdgesAreDragged) {
  const auto dragRightEdge = [&](int by) {
    // Taken anew at each call, since the edge has moved with the drag before.
    const POINT edge = Far(Bar());
    Drag(edge, {edge.x + by, edge.y});
  };
  dragRightEdge(40);
  EXPECT_EQ(Layout().BarWidths[0], Layout().DefaultBarWidth(0) + 40);
  dragRightEdge(-40);
  // Zero stands for the default width: dragged back by 40, the bar keeps no width of its own.
  EXPECT_EQ(Layout().BarWidths[0], 0);

  const TValueScope left(ViewOptions.ToolbarsSide, uint8_t{1});
  ApplyToolbarLayout();
  const POINT bottom = Bar().ClientToScreen({20, Bar().GetHeight() - 1});
  // The drag ends 10 pixels above the top of the bar, yet one row remains.
  Drag(bottom, Bar().ClientToScreen({20, -10}));
  EXPECT_EQ(Layout().SideRows[0], 1);
  const int width = Layout().GetSideWidth();
  dragRightEdge(10);
  EXPECT_EQ(Layout().SideWidth, width + 10);
}

TEST_F(CustomizeToolbarsTest, CancelRestoresBothLayoutsTheModeAndTheDocumentBar) {
  TToolbarManager& manager = GetToolbarManager();
  const auto state = [&] {
    return std::tuple(manager.BandedLayout.GetBytes(), manager.ClassicLayout.GetBytes(), ViewOptions.ClassicToolbars,
                      ViewOptions.DocBarPlace);
  };
  const auto before = state();
  TCheckListBox& list = *ShownControls<TCheckListBox>()[0];
  list.ToggleCheck(1);
  EXPECT_FALSE(Form.CommandBars->FindItem(cmUndo));
  Press("Classi&que");
  ASSERT_EQ(list.Items.Count(), 2);
  list.ToggleCheck(0);
  EXPECT_EQ(list.GetState(0), cbGrayed);
  list.ToggleCheck(1);
  EXPECT_TRUE(Form.CommandBars->GetVisibleMask() >> tbDocuments);
  Drag(Near(Item(New)), Near(Item(Save)));
  EXPECT_TRUE(manager.ClassicLayout.Customised);
  {
    // While this lives, the state reads as it was before the dialog; once it is gone, the pending
    // changes are back.
    const TConfirmedToolbars written;  // a session that ends now keeps none of it
    EXPECT_EQ(state(), before);
  }
  EXPECT_NE(state(), before);
  Dialog->Close();
  Wait();
  EXPECT_EQ(state(), before);
  EXPECT_TRUE(Form.CommandBars->FindItem(cmUndo));
}
