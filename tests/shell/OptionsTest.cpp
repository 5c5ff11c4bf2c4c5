// The options dialog, and the settings as a whole.
#include <set>
#include <sstream>

#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "foundation/core/Restart.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsFile.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "tests/shell/ShellTest.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/options/InterfaceColor.h"
#include "ui/dialogs/options/OptionsDialog.h"
#include "ui/dialogs/options/OptionsEditorForm.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// Keeps the order of GetOwned, on which the tests rely when they take the first list or slider.
// Only what the owner itself holds is looked at, and derived classes count as well.
template <typename T>
std::vector<T*> Owned(TComponent& owner) {
  std::vector<T*> found;
  for (TComponent* component : owner.GetOwned())
    if (auto* wanted = dynamic_cast<T*>(component)) found.push_back(wanted);
  return found;
}

// The tests change global options and colours, so this class copies both when it is built and puts
// them back after each test. Its helpers look for controls in whichever dialog is in front at that
// moment.
class OptionsTest : public ShellTest {
 protected:
  void TearDown() override {
    GlobalOptions = before_;
    ColorModes() = colorsBefore_;
    // The restored values must also reach the interface, and do so while the windows of ShellTest
    // are still there.
    ApplyOptionsToUI();
    ShellTest::TearDown();
  }

  // Gives the active dialog, or the main form if there is none, so the result is always a form.
  static TForm& Front() {
    for (TForm* form : App->Forms)
      if (form != App->MainForm && form->GetVisible() && form->GetHandle() == GetActiveWindow()) return *form;
    return *App->MainForm;
  }
  // Compares the whole text, with any & in it. As it returns a reference it cannot report a
  // failure by null, so it throws.
  template <typename T>
  static T& Find(std::string_view text) {
    for (T* control : Owned<T>(Front()))
      if (WideToUtf8(control->GetTextW()) == text) return *control;
    throw std::runtime_error("no control " + std::string(text));
  }
  // Tells the number fields apart by their upper limit. The front form must have one with that
  // limit, since the result of the search is dereferenced.
  static TValEdit& NumberUpTo(int max) {
    const auto fields = Owned<TValEdit>(Front());
    return **std::ranges::find(fields, max, &TValEdit::Max);
  }
  void Press(std::string caption) {
    // The button is looked up when the step runs and not when it is queued, so that a dialog can
    // be given its steps before it opens.
    User.Later([this, caption] { User.Click(Find<TButton>(caption).GetHandle()); });
  }

  // Gives options as the text of a settings file, so that two sets can be compared line by line.
  // The size is fixed, and is the same that ReadOptions gets below.
  static std::string Written(const TGlobalDynamicOptions& options) {
    TSettingsStorage file;
    file.OpenSection("General");
    file.WriteInt("LastRunVer", CurrentVersion);
    WriteOptions(file, options, {1024, 768});
    return file.GetText();
  }
  // The lines that one has and the other lacks, each with its section.
  static std::set<std::string> ChangedLines(const std::string& a, const std::string& b) {
    std::set<std::string> lines;
    for (const std::string* text : {&a, &b}) {
      std::istringstream stream(*text);
      for (std::string line, section; std::getline(stream, line, '\n');) {
        if (line.ends_with('\r')) line.pop_back();
        if (line.starts_with('[')) section = line;
        // A line that is in both texts is put in by the first and erased by the second. A changed
        // value therefore leaves two lines, for example Histories=3 from one text and Histories=4
        // from the other.
        if (line.find('=') != line.npos && !lines.erase(section + line)) lines.insert(section + line);
      }
    }
    return lines;
  }

  // Members are initialised before SetUp runs, so these copies are made before a test can change
  // anything.
  const TGlobalDynamicOptions before_ = GlobalOptions;
  const TColorModes colorsBefore_ = ColorModes();
};

// Gives the control another value, and returns what takes that back; nothing for what is no option.
std::function<void()> Turn(TWinControl* control) {
  if (auto* box = dynamic_cast<TCheckBox*>(control)) {
    box->Toggle();
    return [box] { box->Toggle(); };
  }
  // Asked before TEdit, so that a number field is raised by one and does not get a digit added to
  // its text.
  if (auto* field = dynamic_cast<TValEdit*>(control)) {
    field->SetValue(field->GetValue() + 1);
    return [field] { field->SetValue(field->GetValue() - 1); };
  }
  if (auto* field = dynamic_cast<TEdit*>(control); field && !field->GetReadOnly()) {
    const std::u16string text = field->GetTextW();
    field->SetTextW(text + u"1");
    return [field, text] { field->SetTextW(text); };
  }
  if (auto* box = dynamic_cast<TComboBox*>(control); box && box->GetStyle() == csDropDownList) {
    const int index = box->GetItemIndex();
    // Goes to the next entry and from the last to the first, except that entry 3 goes straight
    // back to 0.
    box->SetItemIndex(index == 3 ? 0 : (index + 1) % box->Items.Count());
    return [box, index] { box->SetItemIndex(index); };
  }
  return {};
}

TEST_F(OptionsTest, EachOptionChangesAValueOfItsOwnWhichSurvivesARestart) {
  GeneralOptions.FlagsDOn &= ~(goLastViewMode | goLastViewModeTXT);
  const std::string start = Written(GlobalOptions);
  TOptionsEditorForm form;
  const auto stored = [&] {
    // Store brings the controls' values into EditedOptions. The correction flags and the scale are
    // kept in the form itself, so they are added as lines of a section of their own, where
    // ChangedLines can see them too.
    form.Store();
    return Written(EditedOptions) + "\n[Other]\nTables=" + std::to_string(form.AutocorrectFlags) +
           "\nScale=" + std::to_string(form.InterfaceScale);
  };
  const std::string untouched = stored();
  // A form that nobody touched must store just what it was given.
  EXPECT_EQ(Written(EditedOptions), start);

  // Holds the changed lines of every control so far. If an insertion fails, an earlier control has
  // made exactly the same change.
  std::set<std::set<std::string>> changes;
  for (TWinControl* control : Owned<TWinControl>(form)) {
    // The page of the colours is left out here; the next test deals with it.
    if (form.Pages->GetPages()[opColors]->ContainsControl(control)) continue;
    const uint16_t tables = form.AutocorrectFlags;
    const auto back = Turn(control);
    if (!back) continue;
    SCOPED_TRACE(WideToUtf8(control->GetTextW()));
    const std::set<std::string> lines = ChangedLines(untouched, stored());
    std::set<std::string> names;
    for (const std::string& line : lines) names.insert(line.substr(0, line.find('=')));
    // The old and the new value give two lines but one name, made of section and key. More names
    // would mean that one control changes several settings.
    EXPECT_EQ(names.size(), 1u) << testing::PrintToString(lines);
    EXPECT_TRUE(changes.insert(lines).second) << "another control does the same";

    const std::string text = Written(EditedOptions);
    TSettingsStorage file;
    file.Parse(text);
    TGlobalDynamicOptions restarted;
    ReadOptions(file, restarted, {1024, 768});
    // Reads the written text into fresh options and writes these again. Lines lost on the way
    // matter only if they belong to the control under test.
    for (const std::string& lost : ChangedLines(text, Written(restarted))) EXPECT_FALSE(lines.contains(lost)) << lost;
    back();
    // Turning the control back does not store anything, so the flags in the form are put back by
    // hand.
    form.AutocorrectFlags = tables;
  }
  // Guards against an empty success, in case Turn no longer recognised most of the controls.
  EXPECT_GT(changes.size(), 80u);
  EXPECT_EQ(Written(GlobalOptions), start);
}

TEST_F(OptionsTest, CancelChangesNothingAndTakesTheColorsBack) {
  const std::string start = Written(GlobalOptions);
  // Queued before the dialog opens and run while it is open. Choosing a scheme shows its colours
  // at once, so Cancel has something to take back.
  User.Later([] {
    for (TWinControl* control : Owned<TWinControl>(Front())) Turn(control);
    TListBox& schemes = *Owned<TListBox>(Front())[0];
    schemes.SetItemIndex(8);
    schemes.OnClick(&schemes);
    EXPECT_EQ(ColorManager->ActivePalette()[crPaper], 0x202020u);
  });
  Press("Annuler");
  EXPECT_FALSE(ExecuteOptionsDialog(opColors));
  EXPECT_EQ(Written(GlobalOptions), start);
  EXPECT_EQ(ColorModes(), colorsBefore_);
  EXPECT_NE(ColorManager->ActivePalette()[crPaper], 0x202020u);
}

TEST_F(OptionsTest, LimitsHoldAndHistoriesShrinkAtOnce) {
  for (const char* name : {"a", "b", "c", "d", "e"}) RecentDocsList.AddToTop(WriteFile(name, "x"));
  Documents.NewDocument();
  for (const int max : {30, 120}) {
    // Each limit is passed by one, as 31 and 121, typed as text. OK must then bring up a message
    // in front of the options, the second OK closes it, and a value of 3 replaces the wrong one.
    User.Later([max] { NumberUpTo(max).SetTextW(Utf8ToWide(std::to_string(max + 1))); });
    Press("OK");
    User.Later([] { EXPECT_FALSE(dynamic_cast<TOptionsEditorForm*>(&Front())) << "no complaint"; });
    Press("OK");
    User.Later([max] { NumberUpTo(max).SetValue(3); });
  }
  // Both fields are now in order, so this OK closes the dialog.
  Press("OK");
  EXPECT_TRUE(ExecuteOptionsDialog(opGeneral));
  // Five files were put on the list, and it must already be down to three.
  EXPECT_EQ(RecentDocsList.Count(), 3);
  EXPECT_EQ(LoadSaveOptions.AutoSave, 3);
}

TEST_F(OptionsTest, AMessageThatWasSwitchedOffIsListedFirstAndComesAgain) {
  LastChoices.OptMsgAnswers[omDeleteInsert] = 0x81;
  // The stored answer is returned without a dialog, so no step is queued for a button here.
  EXPECT_EQ(ShowOptionalMessage("?", bkConfirmation, omDeleteInsert), mrNo);
  Press("&Messages facultatifs...");
  User.Later([] { EXPECT_NE(Owned<TListBox>(Front())[0]->GetSelectedText().find("l'insert"), std::string::npos); });
  // Brings the message back, then closes the list of messages and the options, in this order.
  for (const char* button : {"&Réafficher", "OK", "OK"}) Press(button);
  ASSERT_TRUE(ExecuteOptionsDialog(opGeneral));
  // This time the message does appear, and needs someone to answer it.
  Press("&Oui");
  EXPECT_EQ(ShowOptionalMessage("?", bkConfirmation, omDeleteInsert), mrYes);
}

TEST_F(OptionsTest, ASliderRebuildsTheInterfaceOnceWhenItRests) {
  // The border lies just above a grey of 0x50 in all three parts; one more in a single part is no
  // longer dark.
  EXPECT_TRUE(TGUIColorPal::IsDarkColour(0x505050));
  EXPECT_FALSE(TGUIColorPal::IsDarkColour(0x505051));
  TForm form;
  auto* palette = new TGUIColorPal(&form);
  palette->SetParent(&form);
  int rebuilt = 0;
  palette->OnChange = [&](TComponent*) { rebuilt++; };
  TTrackBar& red = *Owned<TTrackBar>(*palette)[0];
  for (const int position : {-250, -230, -200}) {
    // The slider runs backwards, from negative positions, so -200 stands for a red of 200, which
    // is 0xC8 and makes up the lowest byte of the final colour.
    red.SetPosition(position);
    red.OnChange(&red);
  }
  EXPECT_EQ(rebuilt, 0);
  // The moves only start a wait, and the timer's message ends it. It is sent twice to show that
  // the second one rebuilds nothing.
  for (int i = 0; i < 2; i++) palette->Perform(WM_TIMER, 1);
  EXPECT_EQ(rebuilt, 1);
  EXPECT_EQ(ColorModes().Modes[ColorModes().Current].InterfaceColor, 0xFFFFC8u);
}

TEST_F(OptionsTest, FramesStandInForPicturesButNotInThePreview) {
  ASSERT_TRUE(Documents.OpenFile(
      WriteFile("image.rtf",
                "{\\rtf1{\\pict\\pngblip\\picwgoal1500\\pichgoal1500 89504e470d0a1a0a0000000d49484452000000010000000108"
                "02000000907753de0000000c49444154789c63f8cfc0000003010100c9fe92ef0000000049454e44ae426082}\\par}")));
  const auto showsPicture = [&] {
    ApplyOptionsToUI();
    Wait();
    // The picture is to be 1500 twips wide and high, about 100 pixels at 96 dpi. At full size that
    // is some 10,000 pixels of its colour, so the limit of 1000 leaves ample room.
    return std::ranges::count(TakeScreenshot(Form.GetHandle()).Pixels, 0xFFFF0000) > 1000;
  };
  EXPECT_TRUE(showsPicture());
  GeneralOptions.FlagsDOff |= goPictureFrames;
  EXPECT_FALSE(showsPicture());
  Documents.Active->SetPrintPreview(true);
  EXPECT_TRUE(showsPicture());
}

TEST_F(OptionsTest, FavoriteFontsLeadTheListFromTheStart) {
  const std::vector<TRegFont*> offered = FontManager->GetOfferedFonts();
  ASSERT_GT(offered.size(), 2u);
  EXPECT_EQ(FontManager->Favorites.size(), 4u);
  EXPECT_EQ(offered[0]->Name, u"Arial");
  EXPECT_TRUE(offered[1]->Name == u"Times New Roman" || offered[1]->Name == u"Calibri");
}

TEST_F(OptionsTest, OnlySettingsAreImportedAndOnlyWhenTheProgramEnds) {
  ASSERT_TRUE(SaveSettings());
  const std::string old = LoadFileBytes(GetSettingsFilePath());
  TGlobalDynamicOptions other = GlobalOptions;
  // Makes the exported settings differ from the saved ones. If an import did go through, the
  // comparison with the old bytes would show it.
  other.General.Histories = 7;
  const std::u16string exported = WriteFile("export.ini", "");
  ASSERT_TRUE(ExportSettings(other, exported));
  // An empty file, the start of a picture and a file with the right section but no settings are
  // all turned down with the same message.
  for (const char* bytes : {"", "\x89PNG\r\n\x1A\n", "[General]\nName=x"}) {
    TAnswers answers({mrOk});
    EXPECT_FALSE(ImportSettings(WriteFile("autre.ini", bytes)));
    EXPECT_NE(answers.Asked.at(0).find("ne contient pas"), std::string::npos);
  }
  {
    TAnswers answers({mrOk});
    const std::string whole = LoadFileBytes(exported);
    // Half of a real export is recognised as cut short and gets a message of its own.
    EXPECT_FALSE(ImportSettings(WriteFile("coupé.ini", whole.substr(0, whole.size() / 2))));
    EXPECT_NE(answers.Asked.at(0).find("incomplet"), std::string::npos);
  }
  Documents.NewDocument();
  User.Type(u"mot");
  Wait();
  {
    TAnswers answers({mrOk, mrCancel});  // the restart, but the document is to stay
    EXPECT_FALSE(ImportSettings(exported));
    EXPECT_EQ(answers.Asked.size(), 2u);
  }
  // Giving up at the document's question must leave no trace: neither in the file, nor in the
  // flag, nor as a restart to come.
  EXPECT_EQ(LoadFileBytes(GetSettingsFilePath()), old);
  EXPECT_FALSE(SettingsReplaced);
  EXPECT_TRUE(GetRestartCommand().empty());
}

TEST_F(OptionsTest, ImportedSettingsAskBeforeTheyOpenProgramsOrCopySecrets) {
  TGlobalDynamicOptions other = GlobalOptions;
  for (const int message : {omOpenLinkedFile, omSecretOnClipboard, omMissingFont})
    other.Last.OptMsgAnswers[static_cast<size_t>(message)] = 0x80;
  const std::u16string exported = WriteFile("export.ini", "");
  ASSERT_TRUE(ExportSettings(other, exported));
  const auto answersIn = [](const std::u16string& fileName) {
    TSettingsStorage file(fileName);
    file.OpenSection("General");
    return file.ReadBinary("OptMsg");
  };
  // Two bytes for each message that is switched off, its number and its answer, so three messages
  // make six.
  ASSERT_EQ(answersIn(exported).size(), 6u);
  {
    // A successful import ends the program. Here quitting only sets the flag, so the test can go
    // on and look at the file.
    const TValueScope quit(CommandHost.Quit, {[] { App->QuitPosted = true; }});
    TAnswers answers({mrOk});
    ASSERT_TRUE(ImportSettings(exported));
  }
  // Only the answer about missing fonts is taken over. Those for opening linked files and for
  // secrets on the clipboard are dropped, so both questions will be asked again.
  EXPECT_EQ(answersIn(GetSettingsFilePath()), std::string({omMissingFont, '\x80'}));
  // These are global and would otherwise reach the tests that run later in the same process.
  SettingsReplaced = App->QuitPosted = false;
  CancelRestart();
}

TEST_F(OptionsTest, ExportedFoldersFollowTheUserToAnotherHome) {
  const TValueScope chosen(BackupFolder, Folder.u16string() + u"/mes sauvegardes/");
  const std::u16string exported = WriteFile("export.ini", "");
  ASSERT_TRUE(ExportSettings(GlobalOptions, exported));
  TSettingsStorage file(exported);
  file.OpenSection("LoadSave");
  // The backup folder lies in the home folder of the test. Read under another HOME, the same file
  // must give the folder below the new one.
  setenv("HOME", "/home/autre", 1);
  EXPECT_EQ(file.ReadPath("BackupFolder"), u"/home/autre/mes sauvegardes/");
  setenv("HOME", Folder.c_str(), 1);
}

TEST_F(OptionsTest, FactorySettingsAreGivenUpWithTheQuestionAboutADocument) {
  Documents.NewDocument();
  User.Type(u"mot");
  Wait();
  TAnswers answers({mrCancel});
  Press("&Rétablir et redémarrer");
  ExecuteCommand(cmFactorySettings);
  // Only the question about the document is counted, as the first dialog is answered by the queued
  // button. Cancelling there must also call off the restart.
  EXPECT_EQ(answers.Asked.size(), 1u);
  EXPECT_FALSE(App->QuitPosted);
  EXPECT_TRUE(GetRestartCommand().empty());
}

}  // namespace
