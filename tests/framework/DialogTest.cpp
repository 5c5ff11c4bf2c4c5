// The controls of dialogs, driven as a user drives them: keys, letters, clicks.
#include <filesystem>
#include <fstream>

#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/OptionsHolder.h"
#include "tests/framework/Program.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

using DialogTest = FrameworkTest;

// Writes a picture of the box that is open, where the variable says: to be looked at.
void Shoot(const char* name) {
  // With SHOTS unset getenv returns null and no file is written. The window is looked up at the
  // moment of the call, so the calls stand inside Later steps, which run while the box is open.
  if (const char* folder = std::getenv("SHOTS"))
    TakeScreenshot(GetActiveWindow()).Save(std::string(folder) + '/' + name + ".png");
}

// ShowMessageBox returns only once the box is answered, so the steps that answer it have to be
// queued before the call. The table runs through the ways out: Return, Escape, a bare letter, Tab
// to the next button, and WM_CLOSE.
TEST_F(DialogTest, MessageBoxAnswers) {
  const struct {
    TMessageButtons Buttons;
    std::function<void(TestDriver&)> Act;
    // Giving up maps to a button the box has: Escape gives mrCancel where Cancel is offered,
    // WM_CLOSE gives mrNo with just Yes and No, and both give mrOk when Ok stands alone.
    TModalResult Result;
  } cases[] = {
      {bbYes | bbNo | bbCancel, [](TestDriver& user) { user.Key(VK_RETURN); }, mrYes},
      {bbYes | bbNo | bbCancel, [](TestDriver& user) { user.Key(VK_ESCAPE); }, mrCancel},
      {bbYes | bbNo | bbCancel, [](TestDriver& user) { user.Key('N'); }, mrNo},
      {bbYes | bbNo | bbCancel, [](TestDriver& user) { user.Key(VK_TAB), user.Key(VK_RETURN); }, mrNo},
      {bbYes | bbNo, [](TestDriver&) { PostMessage(GetActiveWindow(), WM_CLOSE, 0, 0); }, mrNo},
      {bbOk, [](TestDriver& user) { user.Key(VK_ESCAPE); }, mrOk},
      {bbOk, [](TestDriver&) { PostMessage(GetActiveWindow(), WM_CLOSE, 0, 0); }, mrOk},
  };
  for (const auto& test : cases) {
    User.Later([&] { Shoot("box"); });
    User.Later([&] { test.Act(User); });
    EXPECT_EQ(ShowMessageBox("Voulez-vous enregistrer les modifications de \"Lettre & fils.rtf\" ?", bkConfirmation,
                             test.Buttons),
              test.Result)
        << test.Buttons;
  }
}

// Ticking the box with 'P' stores something only if a real answer follows: Escape leaves the slot
// at 0, No fills it. Slot 3 belongs to omChangedByOther, and 0 in it means that the question is
// still to be asked.
TEST_F(DialogTest, AnswerOfAnOptionalMessageIsRemembered) {
  LastChoices.OptMsgAnswers[3] = 0;
  User.Later([&] { User.Key('P'); });  // "Ne plus poser la question"
  User.Later([&] { Shoot("optional"); });
  User.Later([&] { User.Key(VK_ESCAPE); });
  EXPECT_EQ(ShowOptionalMessage("Continuer ?", bkConfirmation, omChangedByOther), mrCancel);
  EXPECT_EQ(LastChoices.OptMsgAnswers[3], 0) << "giving up is no answer";

  User.Later([&] { User.Key('P'); });
  User.Later([&] { User.Key('N'); });
  EXPECT_EQ(ShowOptionalMessage("Continuer ?", bkConfirmation, omChangedByOther), mrNo);
  // No step is queued before this call: if a box did open, nothing would answer it, so the mrNo
  // has to come from the stored answer.
  EXPECT_EQ(ShowOptionalMessage("Continuer ?", bkConfirmation, omChangedByOther), mrNo) << "without a box";
  LastChoices.OptMsgAnswers[3] = 0;
}

// A dialog with the common controls, already filled. They are created and arranged in the same
// order, and KeysReachEveryControl tabs through them in that order, so moving one shifts the keys
// of the steps after it.
class TSample : public TStdDlgForm {
 public:
  TSample() {
    SetCaption("Exemple");
    Name = new TEdit(this);
    Kind = new TComboBox(this);
    Kind->SetStyle(csDropDownList);
    for (const char* item : {"Lettre", "Facture", "Rapport"}) Kind->Items.Add(item);
    Kind->SetItemIndex(0);
    Editable = new TComboBox(this);
    for (const char* item : {"10", "11", "12"}) Editable->Items.Add(item);
    Size = new TUpDownEdit(this);
    Size->SetTailString(" cm");
    Size->Max = 5000;
    Size->SetValue(1250);
    First = new TRadioButton(this);
    First->SetCaption("&Portrait");
    First->SetChecked(true);
    Second = new TRadioButton(this);
    Second->SetCaption("Pa&ysage");
    Check = new TCheckBox(this);
    Check->SetCaption("&Recto verso");
    List = new TListBox(this);
    for (const char* item : {"Un", "Deux", "Trois"}) List->Items.Add(item);
    Arrange(InColumn({InGrid(2, {Label("&Nom :"), Name, Label("&Genre :"), Kind, Label("C&orps :"), Editable,
                                 Label("&Largeur :"), Size}),
                      InGroup("Orientation", InRow({First, Second})), Check, List}));
  }
  TEdit* Name;
  TComboBox *Kind, *Editable;
  TUpDownEdit* Size;
  TRadioButton *First, *Second;
  TCheckBox* Check;
  TListBox* List;
};

// The first steps each work on the control that has the focus and then press Tab, so one that
// fails to move on makes the later ones type into the wrong control. The values are read after
// ShowModal has returned.
TEST_F(DialogTest, KeysReachEveryControl) {
  TSample form;
  User.Later([&] { Shoot("sample"); });
  User.Later([&] { User.Type(u"Été"), User.Key(VK_TAB); });
  User.Later([&] { User.Key(VK_DOWN), User.Key(VK_TAB); });
  User.Later([&] {
    EXPECT_EQ(form.GetActiveControl(), form.Editable);
    User.Type(u"13");
    User.Key(VK_TAB);
  });
  User.Later([&] { User.Key(VK_UP), User.Key(VK_TAB); });
  User.Later([&] { User.Key(VK_RIGHT), User.Key(VK_TAB); });
  User.Later([&] { User.Key(VK_SPACE), User.Key(VK_TAB); });
  User.Later([&] { User.Key(VK_DOWN), User.Key(VK_DOWN); });
  User.Later([&] { User.Key('L', KeyModifiers::Alt); });
  User.Later([&] {
    EXPECT_EQ(form.GetActiveControl(), form.Size) << "the label's letter leads to its field";
    Shoot("sample2");
    User.Key(VK_RETURN);
  });
  EXPECT_EQ(form.ShowModal(), mrOk);
  EXPECT_EQ(form.Name->GetCaption(), "Été");
  EXPECT_EQ(form.Kind->GetSelectedText(), "Facture");
  EXPECT_EQ(form.Editable->GetCaption(), "13");
  EXPECT_EQ(form.Size->GetValue(), 1260);
  EXPECT_TRUE(form.Second->GetChecked());
  EXPECT_FALSE(form.First->GetChecked());
  EXPECT_TRUE(form.Check->GetChecked());
  EXPECT_EQ(form.List->GetSelectedText(), "Deux");
  // The window goes and comes again.
  form.Kind->RecreateWnd();
  EXPECT_EQ(form.Kind->GetSelectedText(), "Facture");
  EXPECT_EQ(form.Kind->Items.Count(), 3);
}

TEST_F(DialogTest, NumbersAreChecked) {
  TForm form;
  TUpDownEdit field(&form);
  field.SetParent(&form);
  field.Max = 5000;
  field.SetTailString(" cm");
  // Value is in hundredths; comma and point both separate, and the tail may be left out. Digits
  // beyond the second are cut: 12,345 gives 1234. 51 is refused because its 5100 exceeds Max.
  const struct {
    const char* Text;
    int32_t Value;  // -1: refused
  } cases[] = {{"12,5", 1250}, {"12.5 cm", 1250}, {",5", 50}, {"12,345", 1234},   {"7", 700},
               {"51", -1},     {"", -1},          {"1a", -1}, {"99999999999", -1}};
  for (const auto& [text, value] : cases) {
    field.SetCaption(text);
    EXPECT_EQ(field.IsValid(), value >= 0) << text;
    if (value >= 0) {
      EXPECT_EQ(field.GetValue(), value) << text;
    }
  }
  field.SetValue(1250);
  EXPECT_EQ(field.GetCaption(), "12,5 cm");
  field.SetSepDigits(0);
  field.SetValue(17);
  // Stepping lands on multiples of ten, as if 17 were cut to 10 first: 10 - 10 = 0 here and 10 +
  // 10 = 20 below, not 7 and 27.
  field.Step(-10);
  EXPECT_EQ(field.GetValue(), 0);
  field.SetValue(17);
  field.Step(10);
  EXPECT_EQ(field.GetValue(), 20);
  // In this style the letters count from A = 1 to Z = 26 and are then doubled: AA is 27, BB 28, CC
  // 29.
  field.NumberStyle = 3;
  field.SetCaption("CC");
  EXPECT_EQ(field.GetValue(), 29);
}

TEST_F(DialogTest, FilesAreChosenByKeyboard) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "veltrano-dialog-test";
  // A run that stopped at a failed ASSERT does not reach the clean-up at the end, so leftovers are
  // removed first.
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder / "Courrier");
  // The set is chosen for the searches below: a has one ending, d has two, plan has its ending in
  // capitals, and été lies in a subfolder, which must exist before the file is written.
  for (const char* name : {"a.rtf", "b.rtf", "c.txt", "Courrier/été.rtf", "plan.PNG", "d.rtf", "d.txt"})
    std::ofstream(folder / name) << "x";
  const std::u16string path = folder.u16string();

  TOpenDialog open;
  open.Filter = "Documents RTF|*.rtf|Tous les fichiers|*.*";
  open.InitialDir = path;
  open.MultiSelect = true;
  User.Later([&] { Shoot("open"); });
  User.Later([&] { User.Type(u"Courrier"), User.Key(VK_RETURN); });  // into the folder
  User.Later([&] { User.Type(u"été"), User.Key(VK_RETURN); });       // the extension is added
  ASSERT_TRUE(open.Execute());
  EXPECT_EQ(open.FileName, path + u"/Courrier/été.rtf");
  EXPECT_EQ(LastFolders[0], path + u"/Courrier/");

  open.InitialDir = path;
  User.Later([&] { User.Type(u"\"a.rtf\" \"b.rtf\""), User.Key(VK_RETURN); });
  ASSERT_TRUE(open.Execute());
  EXPECT_EQ(open.Files, (std::vector<std::u16string>{path + u"/a.rtf", path + u"/b.rtf"}));

  // A name without its ending is that of a file of the chosen kind, or else of another.
  open.Filter = "Documents RTF|*.rtf|Texte|*.txt|Images|*.bmp;*.png|Tous les fichiers|*.*";
  // The index counts from 1, so 2 is Texte. d is found as d.txt although d.rtf exists; a has no
  // .txt and falls back to a.rtf; plan matches *.png in spite of the capitals.
  open.FilterIndex = 2;
  for (const auto& [typed, found] : {std::pair(u"a", u"/a.rtf"), {u"d", u"/d.txt"}, {u"plan", u"/plan.PNG"}}) {
    open.InitialDir = path;
    User.Later([&] { User.Type(typed), User.Key(VK_RETURN); });
    ASSERT_TRUE(open.Execute());
    EXPECT_EQ(open.FileName, path + found);
  }
  std::string message;
  User.Later([&] { User.Type(u"plans"), User.Key(VK_RETURN); });
  User.Later([&] {
    // The message box is now the active window, on top of the dialog. Its captions are gathered
    // here because it is gone by the time Execute returns; Return closes the box, and Escape in
    // the next step the dialog.
    for (TComponent* part : FindControl(GetActiveWindow())->GetOwned()) {
      if (auto* label = dynamic_cast<TLabel*>(part)) message += label->GetCaption();
    }
    User.Key(VK_RETURN);
  });
  User.Later([&] { User.Key(VK_ESCAPE); });
  EXPECT_FALSE(open.Execute());
  EXPECT_EQ(message, "Le fichier \"plans\" n'existe pas.");

  TSaveDialog save;
  save.Filter = "Documents RTF|*.rtf|Texte|*.txt";
  save.FileName = path + u"/a.rtf";
  User.Later([&] { Shoot("save"); });
  User.Later([&] { User.Key(VK_RETURN); });
  User.Later([&] { Shoot("replace"); });
  // No leads back to the dialog rather than out of it, which is why the next step can type another
  // name.
  User.Later([&] { User.Key('N'); });  // the file that is there stays
  User.Later([&] { User.Type(u"nouveau ?"), User.Key(VK_RETURN); });
  ASSERT_TRUE(save.Execute());
  EXPECT_EQ(save.FileName, path + u"/nouveau ?.rtf");

  User.Later([&] { User.Key(VK_ESCAPE); });
  EXPECT_FALSE(save.Execute());
  std::filesystem::remove_all(folder);
}

}  // namespace
