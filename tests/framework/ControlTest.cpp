/*
 * Drives the controls of a form with simulated input and checks focus, mouse, dragging, alignment
 * and scrolling. Handlers and TProbe controls write what happens into a shared log, and the tests
 * compare it with the expected order. Input is queued by User and handled in Run, so a result may
 * be read only after Run. Several tests delete or refocus controls inside their own events, which
 * the framework must survive.
 */
#include "foundation/core/Errors.h"
#include "tests/framework/Program.h"
#include "ui/framework/controls/EdgeSizer.h"

using Log = std::vector<std::string>;

class ControlTest : public FrameworkTest {
 protected:
  ControlTest() {
    form = new TForm;
    form->SetClientSize(400, 300);
  }
  // The form goes in the destructor's body, before the members, so its controls can still write to
  // log while they are being destroyed.
  ~ControlTest() override { delete form; }
  TForm* form;
  Log log;
};

TEST_F(ControlTest, FocusTellsWhatIsLeftAndEntered) {
  auto* panel = CreateControl<TCustomControl>(form);
  panel->StyleFlags |= csAcceptsControls;
  panel->SetBounds(0, 0, 200, 100);
  panel->OnEnter = [&](TComponent*) { log.push_back("enter panel"); };
  panel->OnExit = [&](TComponent*) { log.push_back("exit panel"); };
  auto* inner = new TProbe(panel, "inner", log);
  auto* outer = new TProbe(form, "outer", log);
  outer->MoveTo(0, 120);
  form->Show();
  Run();
  inner->SetFocus();
  EXPECT_TRUE(inner->Focused());
  // Going in, the container is told before the control inside it; going out, the inner control
  // comes first.
  EXPECT_EQ(log, (Log{"enter panel", "enter inner"}));
  log.clear();
  outer->SetFocus();
  EXPECT_EQ(log, (Log{"exit inner", "exit panel", "enter outer"}));
  EXPECT_EQ(form->GetActiveControl(), outer);

  // Tab goes round; what is disabled, hidden or no tab stop is passed over.
  log.clear();
  auto* disabled = new TProbe(form, "disabled", log);
  disabled->SetEnabled(false);
  auto* noStop = new TProbe(form, "no stop", log);
  noStop->SetTabStop(false);
  User.Key(VK_TAB);
  Run();
  // Tab starts at outer, passes over the two new controls and wraps round to inner in the panel.
  // Shift+Tab goes the same way back.
  EXPECT_TRUE(inner->Focused());
  User.Key(VK_TAB, KeyModifiers::Shift);
  Run();
  EXPECT_TRUE(outer->Focused());

  // The control with the focus goes away: nothing of it is left behind.
  delete outer;
  // A pointer kept here would dangle. Without an active control Tab must still find a place to go.
  EXPECT_EQ(form->GetActiveControl(), nullptr);
  User.Key(VK_TAB);
  Run();
  EXPECT_TRUE(inner->Focused());
}

TEST_F(ControlTest, WhatComesUnderAMouseAtRestIsEnteredWhenTheMouseMoves) {
  struct THovered : TProbe {
    using TProbe::TProbe;
    void Dispatch(TWndMessage& message) override {
      // The messages are counted and then passed on, so the probe behaves as usual.
      Entered += message.Msg == CM_MOUSE_ENTER;
      Left += message.Msg == CM_MOUSE_LEAVE;
      TProbe::Dispatch(message);
    }
    int Entered = 0, Left = 0;
  };
  auto* probe = new THovered(form, "probe", log);
  probe->MoveTo(300, 200);
  form->Show();
  const auto rest = [] {
    // HandleMessage may wait when the queue is empty; the posted message wakes it, so that twenty
    // rounds of idle work come to an end.
    App->OnIdle = [] { PostMessage(App->Handle, WM_NULL, 0, 0); };  // there is nothing to wait for
    for (int i = 0; i < 20; i++) App->HandleMessage();
    App->OnIdle = nullptr;
  };
  User.MoveTo(form->GetHandle(), {10, 10});
  rest();
  probe->MoveTo(0, 0);
  rest();
  // The probe now lies under the mouse, but the mouse itself has not moved.
  EXPECT_EQ(probe->Entered, 0);
  User.MoveTo(form->GetHandle(), {11, 10});
  rest();
  EXPECT_EQ(probe->Entered, 1);

  User.MoveTo(form->GetHandle(), {200, 200});
  rest();
  User.Click(form->GetHandle(), {10, 10});  // a tap, gone before the program rests
  Run();
  User.MoveTo(form->GetHandle(), {200, 200});
  rest();
  // One entry came from the move by a pixel and one from the tap. The tap must count although the
  // program had no idle time between entering and leaving, and each entry needs its own leave.
  EXPECT_EQ(probe->Entered, 2);
  EXPECT_EQ(probe->Left, 2);
}

TEST_F(ControlTest, ArrowsStayInTheirGroup) {
  auto* group = CreateControl<TCustomControl>(form);
  group->StyleFlags |= csAcceptsControls;
  group->SetBounds(0, 0, 200, 100);
  auto* first = new TProbe(group, "1", log);
  auto* second = new TProbe(group, "2", log);
  // Arrow keys reach a control that Tab would pass over.
  second->SetTabStop(false);
  auto* other = new TProbe(form, "other", log);
  (void)other;
  form->Show();
  first->SetFocus();
  User.Key(VK_DOWN);
  Run();
  EXPECT_TRUE(second->Focused());
  User.Key(VK_RIGHT);
  Run();
  // From the last control the arrow wraps to the first of the group instead of going on to
  // "other", which belongs to the form.
  EXPECT_TRUE(first->Focused());
}

TEST_F(ControlTest, AFocusHandlerMayMoveTheFocusOn) {
  auto* a = new TProbe(form, "a", log);
  auto* b = new TProbe(form, "b", log);
  auto* c = new TProbe(form, "c", log);
  form->Show();
  a->SetFocus();
  // Runs in the middle of b's SetFocus. The inner call wins, and b must not be told of a focus
  // that it never got.
  a->OnExit = [&](TComponent*) { c->SetFocus(); };
  log.clear();
  b->SetFocus();
  Run();
  EXPECT_TRUE(c->Focused());
  EXPECT_EQ(log, (Log{"enter c"}));
}

TEST_F(ControlTest, ClicksNeedPressAndReleaseInside) {
  auto* button = new TProbe(form, "button", log);
  button->MoveTo(10, 10);
  auto* plain = CreateControl<TGraphicControl>(form);
  plain->SetBounds(100, 10, 50, 20);
  plain->OnClick = [&](TComponent*) { log.push_back("click plain"); };
  form->Show();
  Run();
  User.Click(button->GetHandle());
  // The graphic control has no window of its own, so the click goes to the form, at a point inside
  // its bounds from (100, 10) to (150, 30).
  User.Click(form->GetHandle(), {110, 15});
  User.MoveTo(button->GetHandle(), {5, 5});
  User.Press();
  User.MoveTo(form->GetHandle(), {300, 200});
  User.Release();
  Run();
  EXPECT_EQ(log, (Log{"click button", "click plain"}));
  // The press had captured the mouse; releasing it outside must give it back although no click
  // follows.
  EXPECT_EQ(GetCapture(), nullptr);

  // A double click is two clicks for a control that does not know double clicks.
  log.clear();
  button->StyleFlags &= ~csDoubleClicks;
  User.DoubleClick(button->GetHandle(), {5, 5});
  Run();
  EXPECT_EQ(log, (Log{"click button", "click button"}));
}

TEST_F(ControlTest, AControlMayFreeItselfInItsOwnEvents) {
  auto* button = new TProbe(form, "button", log);
  form->Show();
  Run();
  std::string kept = "still here";
  // kept is captured by value and so lives in the handler itself. Reading it after the delete
  // works only if the caller holds the handler apart from the button while it runs.
  button->OnClick = [&, button, kept](TComponent*) {
    delete button;
    log.push_back(kept);
  };
  button->OnMouseUp = [&](TControl*, TMouseButton, TShiftState, int, int) { log.push_back("mouse up"); };
  User.Click(button->GetHandle());
  Run();
  // The click comes before the mouse-up event, and the latter must not be sent to a button that is
  // gone.
  EXPECT_EQ(log, (Log{"still here"}));
  EXPECT_EQ(form->GetControlCount(), 0);
}

TEST_F(ControlTest, AnExceptionIsReportedOnceAndTheLoopGoesOn) {
  auto* button = new TProbe(form, "button", log);
  form->Show();
  Run();
  App->OnException = [&](TComponent*, const std::exception& error) { log.push_back(error.what()); };
  button->OnClick = [](TComponent*) { throw Exception("Disque plein"); };
  User.Click(button->GetHandle());
  // EAbort ends the action silently, so it leaves nothing in the log. The steps are queued one by
  // one because the handler must be changed after the first click has been handled.
  User.Later([&] { button->OnClick = [](TComponent*) { throw EAbort(); }; });
  User.Later([&] { User.Click(button->GetHandle()); });
  User.Later([&] { log.push_back("goes on"); });
  Run();
  // App outlives this test, and the handler refers to its log.
  App->OnException = nullptr;
  EXPECT_EQ(log, (Log{"Disque plein", "goes on"}));
}

TEST_F(ControlTest, AWindowMadeAgainKeepsTextPlaceAndFocus) {
  auto* probe = new TProbe(form, "probe", log);
  probe->SetCaption("Été");
  probe->SetBounds(20, 30, 70, 25);
  form->Show();
  probe->SetFocus();
  const HWND before = probe->GetHandle();
  probe->RecreateWnd();
  EXPECT_NE(probe->ExistingHandle(), nullptr);
  EXPECT_TRUE(probe->ExistingHandle() != before || !IsWindow(before));
  EXPECT_EQ(probe->GetCaption(), "Été");
  // Left 20 plus width 70 gives 90, and top 30 plus height 25 gives 55.
  EXPECT_EQ(probe->GetBoundsRect(), (RECT{20, 30, 90, 55}));
  EXPECT_TRUE(probe->Focused());
  // A change to the form's window must likewise leave the child with its caption and visible.
  form->SetBorderStyle(bsSizeable);
  EXPECT_EQ(probe->GetCaption(), "Été");
  EXPECT_TRUE(IsWindowVisible(probe->GetHandle()));
}

TEST_F(ControlTest, Alignment) {
  const auto add = [&](TAlign align, int width, int height) {
    auto* control = CreateControl<TGraphicControl>(form);
    control->SetSize(width, height);
    control->SetAlign(align);
    return control;
  };
  form->GetHandle();
  // The controls are added in mixed order on purpose. Top and bottom take the full width first,
  // left and right share the height between them, and the client gets what remains, from 50 to 340
  // and from 20 to 270.
  auto* left = add(alLeft, 50, 10);
  auto* top = add(alTop, 10, 20);
  auto* client = add(alClient, 10, 10);
  auto* right = add(alRight, 60, 10);
  auto* bottom = add(alBottom, 10, 30);
  EXPECT_EQ(top->GetBoundsRect(), (RECT{0, 0, 400, 20}));
  EXPECT_EQ(bottom->GetBoundsRect(), (RECT{0, 270, 400, 300}));
  EXPECT_EQ(left->GetBoundsRect(), (RECT{0, 20, 50, 270}));
  EXPECT_EQ(right->GetBoundsRect(), (RECT{340, 20, 400, 270}));
  EXPECT_EQ(client->GetBoundsRect(), (RECT{50, 20, 340, 270}));

  // Hidden controls leave their room; while alignment is locked nothing moves.
  form->DisableAlign();
  left->Hide();
  right->Hide();
  // Still the old place: the hidden controls give up their room when alignment is enabled again.
  EXPECT_EQ(client->GetLeft(), 50);
  form->EnableAlign();
  EXPECT_EQ(client->GetBoundsRect(), (RECT{0, 20, 400, 270}));

  // When two are at the same edge, the one that was just moved there comes first.
  auto* second = add(alTop, 10, 40);
  EXPECT_EQ(second->GetTop(), 0);
  EXPECT_EQ(top->GetTop(), 40);
}

TEST_F(ControlTest, EdgeSizerKeepsItsLimits) {
  auto* panel = CreateControl<TCustomControl>(form);
  panel->SetSize(100, 10);
  panel->SetAlign(alLeft);
  TEdgeSizer& sizer = panel->GetEdgeSizer();
  sizer.Enabled = true;
  sizer.MinWidth = 60;
  sizer.MaxWidth = 180;
  form->Show();
  Run();
  const auto drag = [&](int by) {
    // The grip is the last column inside the panel, so it is worked out anew after each change of
    // width.
    const int edge = panel->GetWidth() - 1;
    User.Drag(panel->GetHandle(), {edge, 50}, {edge + by, 50});
    Run();
    return panel->GetWidth();
  };
  EXPECT_EQ(drag(30), 130);
  // 130 + 300 would be 430 and is held at 180; below, 180 - 175 would be 5 and is held at 60.
  EXPECT_EQ(drag(300), 180);
  EXPECT_EQ(drag(-175), 60);
  // Escape and the right button give up.
  User.MoveTo(panel->GetHandle(), {59, 50});
  User.Press();
  User.MoveTo(panel->GetHandle(), {100, 50});
  // In the middle of the drag, with the mouse 41 pixels further right. The old width must come
  // back, and the release that follows must not apply the new one.
  User.Click(panel->GetHandle(), {100, 50}, MouseButton::Right);
  User.Release();
  Run();
  EXPECT_EQ(panel->GetWidth(), 60);
}

TEST_F(ControlTest, DraggingOntoAnotherControl) {
  auto* source = new TProbe(form, "source", log);
  auto* target = new TProbe(form, "target", log);
  target->SetBounds(200, 100, 80, 40);
  // With false the drag waits for a movement; a mere click ends it without a target, as tested
  // below.
  source->OnMouseDown = [&](TControl* sender, TMouseButton, TShiftState, int, int) { sender->BeginDrag(false); };
  source->OnClick = nullptr;
  source->OnEndDrag = [&](TControl*, TControl* to, int, int) { log.push_back(to ? "dropped" : "given up"); };
  target->OnDragOver = [&](TControl*, TPersistent* what, int x, int, TDragState state, bool& accept) {
    // Accepted just in the left 60 pixels of the target. The drop arrives at form x 230, which is
    // 30 inside a control that starts at 200.
    accept = what == source && x < 60;
    if (state != dsMove) log.push_back(state == dsEnter ? "over" : "out");
  };
  target->OnDragDrop = [&](TControl*, TPersistent*, int x, int) { log.push_back("drop at " + std::to_string(x)); };
  form->Show();
  Run();
  log.clear();
  const POINT end{230, 110};
  User.Drag(form->GetHandle(), {5, 5}, end);
  Run();
  // The target is told that the drag has left it before it gets the drop, and the source hears of
  // the end last.
  EXPECT_EQ(log, (Log{"over", "out", "drop at 30", "dropped"}));
  log.clear();
  User.Click(source->GetHandle());  // no drag without a move
  Run();
  EXPECT_EQ(log, (Log{"given up"}));
  EXPECT_FALSE(source->Dragging());

  // Either of the two may go while the other is being dragged.
  target->OnDragOver = [&](TControl*, TPersistent*, int, int, TDragState, bool&) {
    // The event may come more than once; source is nulled before the delete, so a second call
    // deletes a null pointer, which does nothing.
    delete std::exchange(source, nullptr);
  };
  User.Drag(form->GetHandle(), {5, 5}, end);
  Run();
  EXPECT_EQ(source, nullptr);
  // The capture must be freed although the control that began the drag no longer exists.
  EXPECT_EQ(GetCapture(), nullptr);
}

TEST_F(ControlTest, ScrollingFollowsTheChildren) {
  auto* box = CreateControl<TScrollBox>(form);
  box->SetBounds(0, 0, 200, 100);
  auto* far = new TProbe(box, "far", log);
  far->SetBounds(10, 300, 50, 20);
  form->Show();
  Run();
  // The lowest child ends at 300 + 20 = 320. Sideways it ends at 60, well within the width of 200,
  // so there is nothing to scroll.
  EXPECT_EQ(box->VertScrollBar.GetRange(), 320);
  EXPECT_EQ(box->HorzScrollBar.GetMaxPosition(), 0);
  box->VertScrollBar.SetPosition(5000);
  EXPECT_EQ(box->VertScrollBar.GetPosition(), 320 - box->GetClientHeight());
  // Scrolling moves the children themselves: at the end position the last child touches the lower
  // edge.
  EXPECT_EQ(far->GetTop() + far->GetHeight(), box->GetClientHeight());
  // The rectangle is measured from the start of the content and not of the visible part, so this
  // scrolls back to 0 and the child returns to 300.
  box->ScrollInView({0, 0, 10, 10});
  EXPECT_EQ(far->GetTop(), 300);
  User.MoveTo(box->GetHandle(), {20, 20});
  // A negative turn scrolls down, away from the 0 reached above.
  User.Wheel(-1);
  Run();
  EXPECT_GT(box->VertScrollBar.GetPosition(), 0);
}
