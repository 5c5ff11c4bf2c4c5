// The program as a guest of the machine: installed, removed, carried on a stick; and its folders moved.
#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectedSections.h"
#include "formats/files/Backups.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/SystemData.h"
#include "platform/System.h"
#include "shell/Startup.h"
#include "shell/documents/Templates.h"
#include "shell/installation/InstallLog.h"
#include "shell/installation/InstallTo.h"
#include "shell/installation/Installation.h"
#include "tests/shell/desktop/Controls.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/framework/controls/CheckListBox.h"
#include "ui/framework/controls/Edits.h"

namespace {

class InstallationTest : public ShellTest {
 protected:
  static std::u16string At(std::string_view name) { return PathFromNative((Folder / name).native()); }
  static void Put(const std::u16string& path, std::string_view bytes) {
    CreateDirectoryW(ExtractFilePath(path));
    SaveFileBytes(path, bytes);
  }
  static std::string Stamp(double time) { return {reinterpret_cast<char*>(&time), sizeof time}; }
  static bool Exists(const std::u16string& path) { return GetFileInfo(path).Exists; }

  // Goes through the dialog that copies the program; the answers are those of its questions.
  std::vector<std::string> CopyProgramTo(const std::u16string& folder, std::vector<int> answers) {
    const TValueScope<decltype(ListInstallDrives)> drives(ListInstallDrives,
                                                          [](bool) { return std::vector{GetDriveInfo(At("")).Root}; });
    TAnswers user(answers);
    std::string shown;
    PressOnUntilDone(
        shown, [] { return ExecuteCommand(cmInstallTo); },
        [&] {
          for (TEdit* field : ShownControls<TEdit>()) field->SetTextW(user.Asked.empty() ? folder : At("autre"));
        });
    return user.Asked;
  }

  const TValueScope<std::u16string> folder_{ProgramFolder, At("programme 100%/")};
  const std::u16string own_ = GetAppFolder(UserFolder);
};

}  // namespace

TEST_F(InstallationTest, AnUpdateBringsItsNewFilesAndRemovingLeavesTheUsers) {
  const std::u16string entry = At("applications/veltrano.desktop"), shared = ProgramFolder + u"Public/";
  PostUpdateStep();
  FinishPostUpdateStep();
  EXPECT_FALSE(Exists(entry)) << "without a stamp";

  TInstallLog log(ProgramFolder);
  ASSERT_TRUE(log.MakeFolder(ProgramFolder + u"Hidden") && log.MakeFolder(shared));
  for (const char16_t* name : {u"old", u"new", u"mine", u"../out"})
    Put(shared + name, "update"), log.AddFile(shared + name);
  Put(ProgramFolder + u"Hidden/install_stamp", Stamp(4));
  log.AddFile(ProgramFolder + u"Hidden/install_stamp");
  log.Save();
  const std::string in = NativePath(shared);
  Put(ProgramFolder + u"Update.log",
      "*0000000000000040\n" + in + "old\n*0000000000001040\r\n" + in + "new\r\n" + in + "mine !\n" + in + "../out\n");
  Put(GetAppFolder(AppDataFolder) + u"install_stamp", Stamp(2));
  Put(own_ + u"mine", "mine");
  PostUpdateStep();
  FinishPostUpdateStep();
  EXPECT_EQ(LoadFileBytes(own_ + u"old") + LoadFileBytes(own_ + u"new") + LoadFileBytes(own_ + u"mine"), "updatemine");
  EXPECT_FALSE(Exists(own_ + u"../out"));
  EXPECT_TRUE(Exists(entry));

  TAnswers answers({mrNo, mrYes, mrOk, mrYes});
  UninstallProgram();
  EXPECT_TRUE(Exists(entry));
  UninstallProgram();
  EXPECT_EQ(ListFiles(ProgramFolder, u"*.*", true), std::vector{ProgramFolder + u"Update.log"}) << "which isn't logged";
  EXPECT_FALSE(Exists(entry));
  EXPECT_TRUE(Exists(own_ + u"mine"));
  UninstallProgram();
  EXPECT_TRUE(answers.Asked.back().ends_with("Impossible de procéder à la désinstallation."));
}

TEST_F(InstallationTest, ToAStickAndBack) {
  Put(ProgramFolder + u"qt.conf", "");  // it carries libraries already: few are to be copied
  Put(ProgramFolder + u"lib/libune.so", "code");
  Put(ProgramFolder + u"veltrano", "program");
  const TValueScope program(ProgramPath, ProgramFolder + u"veltrano");
  const TValueScope<std::u16string> name(GeneralOptions.UsrName, u"Nomade");
  const std::string path = std::getenv("PATH");
  setenv("PATH", "", 1);  // no file manager opens
  DeleteFolderTree(own_);
  Put(own_ + u"Favoris/un", "un");
  Put(own_ + u"deux", "deux");
  const std::u16string stick = At("clé/");
  CreateDirectoryW(stick + u"deux/gêne");

  std::vector<std::string> said = CopyProgramTo(stick, {mrRetry, mrAbort});
  EXPECT_EQ(said,
            std::vector<std::string>(2, "Erreur lors de l'écriture du fichier \"" + NativePath(stick) + "deux\"."));
  said = CopyProgramTo(stick, {mrIgnore});
  EXPECT_TRUE(said.back().ends_with("n'ont pas été copiés :\r\r" + NativePath(stick) + "deux"));
  EXPECT_EQ(LoadFileBytes(stick + u"vlt.exe") + LoadFileBytes(stick + u"lib/libune.so"), "programcode");
  EXPECT_NE(LoadFileBytes(stick + u"Veltrano.ini").find("Nomade"), std::string::npos);
  EXPECT_NE(CopyProgramTo(own_ + u"dedans", {})[0].find("à l'intérieur"), std::string::npos);

  DeleteFolderTree(own_);
  DeleteFileW(GetSettingsFilePath());
  Put(stick + u"Temp/reste", "");
  {
    const TValueScope portable(PortableMode, true);
    const TValueScope from(ProgramFolder, stick);
    EXPECT_NE(CopyProgramTo(At("pc/Veltrano"), {}).back().find("avec succès sur votre PC"), std::string::npos);
  }
  setenv("PATH", path.c_str(), 1);
  EXPECT_EQ(ListFiles(own_), std::vector{own_ + u"Favoris/un"});
  EXPECT_NE(LoadFileBytes(GetSettingsFilePath()).find("Nomade"), std::string::npos);
  TAnswers answers({mrYes});
  const TValueScope installed(ProgramFolder, At("pc/Veltrano/"));
  EXPECT_TRUE(Exists(ProgramFolder + u"lib/libune.so"));
  UninstallProgram();
  EXPECT_FALSE(Exists(At("pc")));
  EXPECT_TRUE(Exists(own_ + u"Favoris/un"));
}

TEST_F(InstallationTest, TheUserFolderMovesWholeOrNotAtAll) {
  const auto request = [&](const std::u16string& folder, std::vector<int> keys) {
    SysData.WriteRecord(sdRequestedUserFolder, NativePath(folder));
    for (const int key : keys) User.Later([this, key] { User.Key(key); });
    CheckUserFolderChange();
    EXPECT_FALSE(User.StepsLeft());
    return GetAppFolder(UserFolder);
  };
  Put(own_ + u"a", "a");
  Put(own_ + u"b", "b");
  CreateDirectoryW(At("gêné/b/gêne"));
  Put(At("là/a"), "ancien");
  EXPECT_EQ(request(At("là"), {VK_ESCAPE}), own_);
  EXPECT_EQ(request(u"/proc/nulle part", {VK_RETURN, VK_ESCAPE}), own_);
  EXPECT_EQ(request(At("gêné"), {VK_RETURN, VK_ESCAPE}), own_);
  EXPECT_FALSE(Exists(At("gêné/a")));
  EXPECT_EQ(request(At("là"), {VK_RETURN}), At("là/"));
  EXPECT_EQ(LoadFileBytes(At("là/a")) + LoadFileBytes(At("là/b")), "ab");
  EXPECT_FALSE(Exists(own_));
  EXPECT_EQ(request(u"", {VK_RETURN}), own_);
}

TEST_F(InstallationTest, DialogsGiveTheirSettingsToNewDocuments) {
  TDoc& first = *Documents.NewDocument();
  TAnswers answers({mrYes, mrYes});
  for (const auto& [command, choice] :
       {std::pair<int, const char*>{cmFontDialog, "&Italique"}, {cmPageSetup, "Pa&ysage"}}) {
    for (const char* button : {choice, "Par défaut..."}) User.Later([this, button] { ClickOn(User, button); });
    ExecuteCommand(command);
  }
  for (TDoc* doc : {&first, Documents.NewDocument()}) {
    EXPECT_EQ(doc->GetCharFormatAt(doc->Caret)[cpItalic], 1);
    EXPECT_GT(GetCaretPageSetup(*doc).Width, GetCaretPageSetup(*doc).Height);
  }
  DeleteFolderTree(GetTemplatesFolder());
}

TEST_F(InstallationTest, OpenedFilesReachTheDesktopsList) {
  const std::string other =
      "<bookmark:application name=\"Autre\" exec=\"x\" modified=\"2020-01-01T00:00:00Z\" count=\"3\"/>";
  const std::u16string list = At("recently-used.xbel"), file = WriteFile("l'été & co.rtf", "{\\rtf1 a}");
  DeleteFileW(list);
  Documents.OpenFile(file);
  std::string text = LoadFileBytes(list);
  EXPECT_NE(text.find("/l&apos;%C3%A9t%C3%A9%20&amp;%20co.rtf\""), text.npos) << text;
  Put(list, text.insert(text.find("</bookmark:applications>"), other));
  Documents.OpenFile(file);
  text = LoadFileBytes(list);
  EXPECT_NE(text.find(other), text.npos);
  EXPECT_EQ(text.find("<bookmark href"), text.rfind("<bookmark href"));
  EXPECT_EQ(text.find("Veltrano\""), text.rfind("Veltrano\""));
}

TEST_F(InstallationTest, TheBackupsOfTickedDocumentsGo) {
  DeleteFolderTree(BackupFolder);
  for (const char16_t* name : {u"a 24-03-05 1407.rtf", u"b 24-03-05 1407.rtf", u"b.rtf"}) Put(BackupFolder + name, "x");
  User.Later([&] { ClickOn(User, "&Supprimer des sauvegardes..."); });
  User.Later([&] { ShownControls<TCheckListBox>().at(0)->ToggleCheck(1), User.Key(VK_RETURN); });
  User.Later([&] { User.Key(VK_ESCAPE); });
  ExecuteCommand(cmBackupOptions);
  EXPECT_EQ(ListFiles(BackupFolder), (std::vector{BackupFolder + u"a 24-03-05 1407.rtf", BackupFolder + u"b.rtf"}));
}

TEST_F(InstallationTest, TheStartShowsTheClipNotesAgainAndCanDoWithoutADocument) {
  const TValueScope options(GlobalOptions, GlobalOptions);
  ExecuteCommand(cmClipNotes);
  RememberSession();
  Documents.CloseAll();
  OpenStartupDocuments({});
  ASSERT_EQ(Documents.Docs.Count(), 2);
  EXPECT_TRUE(ActiveDocument()->StateFlags[sfUntitled]);
  Documents.CloseAll();
  GlobalOptions.NewDocAtStart = GlobalOptions.ClipNotesShown = false;
  OpenStartupDocuments({});
  EXPECT_TRUE(Documents.Docs.IsEmpty());
}
