// The wizard, and its offer at the first run.
#include "commands/toolbars/ToolbarManager.h"
#include "editing/Actions.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/Options.h"
#include "platform/Look.h"
#include "shell/documents/Templates.h"
#include "shell/personalize/Personalize.h"
#include "shell/personalize/PersonalizeForm.h"
#include "tests/shell/desktop/Controls.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"

namespace {

// Runs the personalizing wizard with its real buttons and lists and checks what it leaves in
// documents, settings and template. Click, Next, Choose, LetItType and ExpectDocuments don't act
// at once: they queue steps that run while the wizard is open. A test therefore queues its steps,
// in order, before the call that opens the wizard, and compares the state before and after. SetUp
// makes the templates anew, so that a change made by one test doesn't reach the next.
class PersonalizeTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    std::filesystem::remove_all(WideToUtf8(GetTemplatesFolder()));
    EnsureTemplateFiles();
  }
  // Typing leaves a document modified and with one undo step, and ExpectUntouched relies on both.
  void OpenDocuments(int count) {
    while (count--) Documents.NewDocument()->Do.TypeText(u"Le mien");
  }

  // Steps for the wizard that is about to run.
  void Click(const char* caption, int times = 1) {
    while (times--) User.Later([=, this] { ClickOn(User, caption); });
  }
  void Next(int pages) { Click("&Suite >", pages); }
  // The list is counted from 0 among the combo boxes shown when the step runs. OnChange is called
  // by hand, so that the form reacts as to a user's choice.
  void Choose(size_t list, int index) {
    User.Later([=] {
      TComboBox& box = *ShownControls<TComboBox>().at(list);
      box.SetItemIndex(index);
      box.OnChange(&box);
    });
  }
  void LetItType(int characters, std::u16string_view expected) {
    User.Later([=] {
      // Sends the form its timer message once per character, so the demonstration types without
      // waiting for the clock: five messages give Lorem.
      for (int i = 0; i < characters; i++) App->Forms[0]->Perform(WM_TIMER, TPersonalizeForm::DemonstrationTimer);
      EXPECT_TRUE(TextOf(*ActiveDocument()).starts_with(expected));
    });
  }
  void ExpectDocuments(int count) {
    User.Later([=, this] { EXPECT_EQ(count, Documents.Docs.Count()); });
  }

  void ExpectUntouched(int count) {
    ASSERT_EQ(count, Documents.Docs.Count());
    for (TDoc* doc : Documents.Docs) {
      EXPECT_TRUE(TextOf(*doc).starts_with(u"Le mien"));
      // 22 half points are 11 points, the size before the wizard ran.
      EXPECT_EQ(22, doc->GetCharFormatAtOffset(0, 1)[cpSize]);
      EXPECT_EQ(1u, doc->UndoSteps.size());
      EXPECT_TRUE(doc->CanUndo() && doc->Modified);
    }
  }
  static std::u16string Template() { return GetTemplatesFolder() + u"Normal.rtf"; }
  // Writes the options as they are in memory to a file of its own and returns the bytes, so that
  // two states can be compared whole.
  static std::string Settings() {
    const std::u16string file = WriteFile("reglages.ini", "");
    GetOptionsHolder().WriteTo(GlobalOptions, file);
    return LoadFileBytes(file);
  }
};

}  // namespace

TEST_F(PersonalizeTest, CancelledItLeavesEverythingAsItWas) {
  OpenDocuments(3);
  TDoc* active = Documents.Docs[1];
  // The middle document is made active and put in draft view, so that coming back to another
  // document or view would be noticed.
  Documents.Activate(*active);
  ExecuteCommand(cmDraftView);
  Wait();
  const std::string settings = Settings(), model = LoadFileBytes(Template());
  // There are two tries to leave: the Cancel button is answered No and the wizard stays, then
  // closing its window is answered Yes.
  TAnswers answers({mrNo, mrYes});
  Click("Cl&assique");
  Next(1);
  Click("&Grands");
  Next(1);
  // The wizard adds seven samples to the three documents here, to make ten. Where ten are open
  // already, it adds none on this page.
  ExpectDocuments(10);
  Click("&Haut");
  Next(3);
  Choose(0, 1);
  Next(1);
  Click("&Afficher les règles");
  Next(1);
  Choose(0, 1);
  Choose(1, 8);
  LetItType(5, u"Lorem");
  // Looked at while the wizard is still open: the choices work at once, so cancelling really has
  // something to take back.
  User.Later([&] {
    EXPECT_EQ(32, ActiveDocument()->GetCharFormatAtOffset(0, 3)[cpSize]);
    EXPECT_TRUE(ViewOptions.ClassicToolbars && Look().Dark && NormalControls.VerticalRuler);
    EXPECT_EQ(2, GetToolbarManager().ClassicLayout.ButtonSize);
  });
  Click("Annuler");
  User.Later([] { App->Forms[0]->Perform(WM_CLOSE); });
  ExecuteCommand(cmPersonalize);
  Wait();

  EXPECT_EQ(2u, answers.Asked.size());
  EXPECT_EQ(settings, Settings());
  EXPECT_FALSE(Look().Dark);
  EXPECT_EQ(model, LoadFileBytes(Template()));
  ExpectUntouched(3);
  EXPECT_EQ(active, ActiveDocument());
  EXPECT_EQ(vmDraftPartial, active->ViewMode);
}

TEST_F(PersonalizeTest, FinishedItGivesNewDocumentsTheFont) {
  OpenDocuments(9);
  TDoc& empty = *Documents.NewDocument();
  TAnswers answers({});
  Next(2);
  ExpectDocuments(10);
  Next(5);
  ExpectDocuments(11);
  Choose(1, 6);
  LetItType(3, u"Lor");
  Next(1);
  Click("&Terminer");
  ExecuteCommand(cmPersonalize);
  EXPECT_TRUE(answers.Asked.empty());
  // An empty document that was open takes the new 14 points too, without counting as changed. It
  // is then closed, which leaves the nine with text for ExpectUntouched.
  EXPECT_EQ(28, empty.GetCharFormatAtOffset(0, 0)[cpSize]);
  EXPECT_FALSE(empty.Modified || empty.CanUndo());
  ExecuteCommand(cmClose);
  ExpectUntouched(9);
  EXPECT_EQ(28, Documents.NewDocument()->GetCharFormatAtOffset(0, 0)[cpSize]);
}

TEST_F(PersonalizeTest, ATemplateThatCannotBeSavedIsReported) {
  std::filesystem::remove_all(WideToUtf8(GetTemplatesFolder()));
  // The last character, the separator, is cut off and a plain file gets the folder's name, so the
  // folder can't be made.
  SaveFileBytes(GetTemplatesFolder().substr(0, GetTemplatesFolder().size() - 1), "in the folder's way");
  TAnswers answers({});
  Next(7);
  Choose(1, 0);
  Next(1);
  Click("&Terminer");
  ExecuteCommand(cmPersonalize);
  // Removed before the first ASSERT, since one that fails returns at once and would leave the file
  // in the way of later tests.
  std::filesystem::remove(WideToUtf8(GetTemplatesFolder().substr(0, GetTemplatesFolder().size() - 1)));
  ASSERT_EQ(1u, answers.Asked.size());
  EXPECT_TRUE(answers.Asked[0].starts_with("Impossible de créer"));
}

TEST_F(PersonalizeTest, TheFirstRunOffersIt) {
  const std::string model = LoadFileBytes(Template());
  // The first offer is refused and followed by a box to confirm. The second is accepted, and
  // finishing the wizard brings the fourth box. The wizard's steps are queued between the two
  // offers, as the first doesn't open it.
  TAnswers answers({mrNo, mrOk, mrYes});
  OfferPersonalizing();
  Next(8);
  Click("&Terminer");
  OfferPersonalizing();
  NextBox = {};
  ASSERT_EQ(4u, answers.Asked.size());
  EXPECT_TRUE(answers.Asked[1].starts_with("Vous pourrez toujours"));
  EXPECT_TRUE(answers.Asked[3].starts_with("Le traitement de texte Veltrano est prêt"));
  EXPECT_EQ(model, LoadFileBytes(Template()));
  EXPECT_TRUE(Documents.Docs.IsEmpty());
}
