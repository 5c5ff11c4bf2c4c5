/*
 * Checks how forms run: modal runs nested in one another, refusal to close, freeing, keys, hints,
 * document windows, menus and a form read from a text. Each test starts from a main window that is
 * already shown. Modal runs are driven by steps queued with User.Later, which run inside the loop
 * that ShowModal starts and therefore have to be queued before it. Probes placed in the forms
 * write what reaches them into a log, which is cleared before the part that counts and compared
 * afterwards. App is shared by the tests, so what one of them sets there has to be put back.
 */
#include "foundation/core/Errors.h"
#include "foundation/core/Forms.h"
#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "tests/framework/Program.h"

using Log = std::vector<std::string>;

class FormTest : public FrameworkTest {
 protected:
  FormTest() {
    main.SetCaption("Principal");
    main.SetBorderStyle(bsSizeable);
    main.SetClientSize(600, 400);
    main.Show();
    Run();
  }
  ~FormTest() override {
    // A test that closes the main form leaves both flags set, and the next test would start in a
    // program that is ending. MainForm points to a member that is about to be destroyed.
    App->Terminated = App->QuitPosted = false;
    App->MainForm = nullptr;
  }
  // Answers from a message, as a button does.
  static void Answer(TForm& form, TModalResult result) {
    form.ModalResult = result;
    // Setting ModalResult sends nothing; the empty message wakes the modal loop so that it looks
    // at the result.
    PostMessage(form.GetHandle(), WM_NULL, 0, 0);
  }
  TForm main;
  Log log;
};

TEST_F(FormTest, AModalFormOverAModalForm) {
  TForm outer, inner;
  auto* field = new TProbe(&main, "field", log);
  field->SetFocus();
  // What is disabled before a modal run stays so after it.
  TForm disabled;
  disabled.Show();
  disabled.SetEnabled(false);
  Run();
  main.Show();
  field->SetFocus();

  User.Later([&] {
    EXPECT_FALSE(IsWindowEnabled(main.GetHandle()));
    EXPECT_EQ(GetActiveWindow(), outer.GetHandle());
    User.Click(main.GetHandle(), {5, 5});  // reaches nobody
  });
  // This step stays in inner.ShowModal while the next one runs and answers it. The entry is logged
  // only then, with mrYes as 6.
  User.Later([&] { log.push_back("inner " + std::to_string(inner.ShowModal())); });
  User.Later([&] {
    EXPECT_FALSE(IsWindowEnabled(outer.GetHandle()));
    Answer(inner, mrYes);
  });
  User.Later([&] {
    EXPECT_TRUE(IsWindowEnabled(outer.GetHandle()));
    EXPECT_FALSE(IsWindowEnabled(main.GetHandle()));
    EXPECT_EQ(GetActiveWindow(), outer.GetHandle());
    outer.Close();
  });
  log.clear();
  EXPECT_EQ(outer.ShowModal(), mrCancel);
  EXPECT_EQ(log, (Log{"inner 6"}));
  EXPECT_TRUE(IsWindowEnabled(main.GetHandle()));
  EXPECT_FALSE(IsWindowEnabled(disabled.GetHandle()));
  EXPECT_FALSE(IsWindowVisible(outer.GetHandle()));
  Run();
  EXPECT_EQ(GetActiveWindow(), main.GetHandle());
  EXPECT_TRUE(field->Focused());
}

TEST_F(FormTest, AFormMayRefuseToClose) {
  TForm form;
  bool ready = false;
  int asked = 0;
  form.OnCloseQuery = [&](TComponent*, bool& canClose) {
    canClose = ready;
    ++asked;
  };
  User.Later([&] { Answer(form, mrOk); });
  User.Later([&] {
    EXPECT_TRUE(form.GetVisible());
    // A refusal has to clear the result as well, or the form would still count as answered.
    EXPECT_EQ(form.ModalResult, mrNone);
    ready = true;
    Answer(form, mrOk);
  });
  EXPECT_EQ(form.ShowModal(), mrOk);
  EXPECT_EQ(asked, 2);

  // A fault in the question leaves the form open, and is told.
  App->OnException = [&](TComponent*, const std::exception& error) { log.push_back(error.what()); };
  form.OnCloseQuery = [&](TComponent*, bool&) { throw Exception("Pas maintenant"); };
  User.Later([&] { Answer(form, mrOk); });
  User.Later([&] {
    // The query has to go before the second answer, as it would throw again and keep the form
    // open.
    form.OnCloseQuery = nullptr;
    Answer(form, mrRetry);
  });
  EXPECT_EQ(form.ShowModal(), mrRetry);
  App->OnException = nullptr;
  EXPECT_EQ(log, (Log{"Pas maintenant"}));
}

TEST_F(FormTest, AFormFreesItself) {
  auto* form = new TForm;
  TControlWatch watch(form);
  form->OnClose = [](TComponent*, TCloseAction& action) { action = caFree; };
  User.Later([&] { Answer(*form, mrOk); });
  EXPECT_EQ(form->ShowModal(), mrOk);
  // caFree puts the freeing off: the form is still there when ShowModal returns and goes in the
  // next Run. The watch tells this without touching the pointer.
  EXPECT_FALSE(watch.Gone());
  Run();
  EXPECT_TRUE(watch.Gone());

  // Even during its own modal run.
  form = new TForm;
  User.Later([&] { form->Release(); });
  EXPECT_EQ(form->ShowModal(), mrCancel);
  EXPECT_TRUE(IsWindowEnabled(main.GetHandle()));
}

TEST_F(FormTest, ClosingTheMainFormEndsEveryLoop) {
  App->MainForm = &main;
  TForm dialog;
  User.Later([&] { main.Close(); });
  EXPECT_EQ(dialog.ShowModal(), mrCancel);
  EXPECT_TRUE(App->Terminated);
  EXPECT_TRUE(App->QuitPosted);
}

TEST_F(FormTest, KeyPreviewComesFirst) {
  auto* field = new TProbe(&main, "field", log);
  field->OnKeyDown = [&](TControl*, WORD& key, TShiftState shift) {
    log.push_back("field " + std::to_string(key) + (shift & ssCtrl ? " ctrl" : ""));
  };
  main.KeyPreview = true;
  main.OnKeyDown = [&](TControl*, WORD& key, TShiftState) {
    if (key == 'X') key = 0;
  };
  field->SetFocus();
  log.clear();
  User.Key('X');
  User.Key('Y', KeyModifiers::Ctrl);
  Run();
  // The form sets X to 0 before the field sees it, so it is missing here; 17 is the Ctrl key
  // itself, 89 is Y.
  EXPECT_EQ(log, (Log{"field 17 ctrl", "field 89 ctrl"}));
}

TEST_F(FormTest, AHintAppearsAfterAPauseAndGoesWithAClick) {
  auto* field = new TProbe(&main, "field", log);
  field->MoveTo(50, 50);
  field->Hint = "Attention : texte";
  field->OnHintRequest = [&](THintInfo& hint, LRESULT&) { log.push_back(hint.HintText); };
  App->HintDelay = 1;
  log.clear();
  User.MoveTo(field->GetHandle(), {10, 10});
  const auto isShown = [] {
    return App->HintWindow && App->HintWindow->HandleAllocated() && IsWindowVisible(App->HintWindow->ExistingHandle());
  };
  for (int i = 0; i < 1000 && !isShown(); ++i) App->HandleMessage();
  ASSERT_TRUE(isShown());
  EXPECT_EQ(log, (Log{"Attention : texte"}));
  // The text in the window differs from the one requested: the space before the colon has become a
  // no-break space.
  EXPECT_EQ(App->HintWindow->Hint, "Attention\u00A0: texte");
  User.Click(field->GetHandle());
  Run();
  EXPECT_FALSE(isShown());
  App->HintDelay = 500;
}

TEST_F(FormTest, DocumentsInAFrame) {
  App->MainForm = &main;
  main.SetFormStyle(fsMDIForm);
  const auto newDocument = [&](const char* name) {
    auto* form = new TForm(&main);
    form->SetCaption(name);
    form->SetBorderStyle(bsSizeable);
    new TProbe(form, name, log);
    // The style comes last, when the form already has its caption, its border and a probe to take
    // the focus.
    form->SetFormStyle(fsMDIChild);
    return form;
  };
  auto* first = newDocument("Un");
  auto* second = newDocument("Deux");
  Run();
  EXPECT_EQ(main.GetMDIChildCount(), 2);
  EXPECT_EQ(main.GetActiveMDIChild(), second);
  first->SetFocus();
  Run();
  EXPECT_EQ(main.GetActiveMDIChild(), first);
  first->OnCloseQuery = [](TComponent*, bool& canClose) { canClose = false; };
  EXPECT_FALSE(main.CloseQuery());
  delete first;
  Run();
  EXPECT_EQ(main.GetActiveMDIChild(), second);
  EXPECT_TRUE(main.CloseQuery());
}

TEST_F(FormTest, AltAndALetterOpenTheMainMenuFromADialog) {
  App->MainForm = &main;
  auto* menu = new TMainMenu;
  auto* file = new TMenuItem;
  auto* open = new TMenuItem;
  file->SetCaption("&Fichier");
  open->SetCaption("&Ouvrir");
  open->OnClick = [&](TComponent*) { log.push_back("open"); };
  file->Add(open);
  menu->GetItems()->Add(file);
  main.SetMenu(menu);
  TForm tool;
  auto* field = new TProbe(&tool, "field", log);
  tool.Show();
  field->SetFocus();
  log.clear();
  User.Later([&] { User.Key('F', KeyModifiers::Alt); });
  User.Later([&] { User.Key('O'); });
  Run();
  EXPECT_EQ(log, (Log{"open"}));
  EXPECT_TRUE(field->Focused());
}

// A label, as far as a form knows it.
class TSampleLabel : public TGraphicControl {
  PUBLISHED(TSampleLabel)
 public:
  using TGraphicControl::TGraphicControl;
  void SetFollower(TWinControl* next) override { Follower = next; }
  TWinControl* Follower = nullptr;
};
const TClassInfo& TSampleLabel::Published() {
  static const TClassInfo info = Describe<This>("TSampleLabel", TGraphicControl::Published(), {});
  return info;
}

class TSampleForm : public TForm {
  PUBLISHED(TSampleForm)
 public:
  using TForm::TForm;
  // ReadForm fills these from the parts of the same names, which Published lists below. They start
  // as null, so a part that was not connected can be told.
  TCustomControl *Box = nullptr, *Other = nullptr;
  TSampleLabel* Label = nullptr;
  int Clicks = 0;
  void BoxClick(TComponent*) { ++Clicks; }
};
const TClassInfo& TSampleForm::Published() {
  static const TClassInfo info =
      Describe<This>("TSampleForm", TForm::Published(), {FIELD(Box), FIELD(Other), FIELD(Label), HANDLER(BoxClick)});
  return info;
}

TEST_F(FormTest, AFormFromItsDescription) {
  RegisterFormClasses({&TCustomControl::Published(), &TSampleLabel::Published()});
  TSampleForm form;
  ReadForm(form, R"(TSampleForm
  Caption = "Essai"
  ClientWidth = 130
  ClientHeight = 65
  ActiveControl = Other
  Label: TSampleLabel
    Left = 13
  Box: TCustomControl
    Left = 26
    Top = 13
    Width = 39
    Cursor = crHand
    TabOrder = 1
    OnClick = BoxClick
  Other: TCustomControl
    TabOrder = 0
)",
           "test");
  const int unit = GetInterfaceFontUnit();
  EXPECT_EQ(form.GetCaption(), "Essai");
  EXPECT_EQ(form.GetClientRect(), (RECT{0, 0, 10 * unit, 5 * unit}));
  ASSERT_TRUE(form.Box && form.Other && form.Label);
  // 13 in the text is one font unit: left 26 is 2 units, top 13 is 1, width 39 is 3, so the right
  // edge is at 5. Without a Height the bottom equals the top.
  EXPECT_EQ(form.Box->GetBoundsRect(), (RECT{2 * unit, unit, 5 * unit, unit}));
  EXPECT_EQ(form.Box->GetCursor(), crHand);
  // The follower is the next part in the text, Box, although Other comes first in tab order.
  EXPECT_EQ(form.Label->Follower, form.Box);
  EXPECT_EQ(form.Other->GetTabOrder(), 0);
  // ActiveControl names Other before Other is described, so the name has to be resolved once the
  // parts exist.
  EXPECT_EQ(form.GetActiveControl(), form.Other);
  form.Box->Click();
  EXPECT_EQ(form.Clicks, 1);
  EXPECT_EQ(form.Box->GetColor(), form.GetColor());
}
