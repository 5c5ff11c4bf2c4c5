/*
 * Checks command line switches, stored paths, temporary files, folder trees and the change of the
 * user folder on the real file system. The fixture gives each test a private home, points the data
 * folder into it and acts as the host that answers questions. Much of the state behind these
 * functions is global, so the fixture sets it before a test and clears it afterwards.
 */
#include "foundation/files/Environment.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <thread>

#include "foundation/core/Host.h"
#include "foundation/core/System.h"
#include "foundation/files/Files.h"
#include "foundation/settings/SystemData.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "platform/Files.h"

namespace {

// A home of its own for each test, and a host that answers as told.
class Environment : public testing::Test, protected THost {
 protected:
  Environment() : home_(CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), u"VelTest") + u"/") {
    // The data home must be redirected before a test asks for the user folder, or the test would
    // work in the real one of whoever runs it.
    setenv("XDG_DATA_HOME", NativePath(home_ + u"data").c_str(), 1);
    SetHost(this);
    SysData.Clear();
    SysData.Path = home_ + u"vlt.dat";
  }
  ~Environment() override {
    // The host is unregistered first, because the global pointer would otherwise outlive this
    // object. The home goes last, when the settings no longer refer to it.
    SetHost(nullptr);
    CmdArgs.clear();
    UserDataFolder.clear();
    SysData.Clear();
    unsetenv("XDG_DATA_HOME");
    DeleteFolderTree(home_);
  }
  int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
    ++questions_;
    return answer_;
  }
  bool AskUserFolderChange(TFolderChange& mode, bool& overwrite) override {
    // A negative mode_ means that the user declines; the mode is still assigned, but the result
    // tells the caller to ignore it.
    mode = TFolderChange(mode_);
    return mode_ >= 0;
  }
  void Write(const std::u16string& path, std::string_view bytes) {
    CreateFolderPath(ExtractFilePath(path));
    SaveFileBytes(path, bytes);
  }
  const std::u16string home_;
  int questions_ = 0, answer_ = 2, mode_ = 2;
};

TEST_F(Environment, Switches) {
  // Both "-" and "/" introduce a switch, and case does not matter. An absolute path such as /tmp
  // begins like a switch too, so an unknown word must give swNone.
  const std::pair<std::u16string_view, TCmdSwitch> cases[] = {{u"-p", swPrint},
                                                              {u"-PRINTTO", swPrintTo},
                                                              {u"/dls", swDontLoadSettings},
                                                              {u"/tmp", swNone},
                                                              {u"-x", swNone},
                                                              {u"p", swNone},
                                                              {u"-", swNone},
                                                              {u"", swNone}};
  for (const auto& [word, index] : cases) EXPECT_EQ(GetCmdSwitchIndex(word), index);
  // The value is the argument after the switch. An absolute one is tidied, /etc/./x.ini to
  // /etc/x.ini, while a bare name stays as typed. Once it is popped, the switch stands last and
  // the default is returned.
  CmdArgs = {u"/home/a.rtf", u"-sfn", u"/etc/./x.ini"};
  EXPECT_TRUE(HasCmdSwitch(swSettingsFileName));
  EXPECT_FALSE(HasCmdSwitch(swPrint));
  EXPECT_EQ(GetCmdSwitchValue(swSettingsFileName, u"y"), u"/etc/x.ini");
  CmdArgs.back() = u"x.ini";
  EXPECT_EQ(GetCmdSwitchValue(swSettingsFileName, u"y"), u"x.ini");
  CmdArgs.pop_back();
  EXPECT_EQ(GetCmdSwitchValue(swSettingsFileName, u"y"), u"y");
}

TEST_F(Environment, StoredPaths) {
  const std::u16string folder = GetAppFolder(UserFolder);
  EXPECT_TRUE(FolderExists(folder));
  for (const std::u16string& path : {folder + u"Favoris/é.rtf", std::u16string(u"/etc/passwd"), std::u16string()}) {
    EXPECT_EQ(DecodeStoredPath(EncodeStoredPath(path)), path);
  }
  // The % replaces the whole user folder including its final slash, hence "%x" and not "%/x".
  EXPECT_EQ(EncodeStoredPath(folder + u"x"), u"%x");

  PortableMode = true;
  // ProgramDrive has no slash at its end, so the slash stays in the stored form after %%.
  ProgramDrive = home_ + u"stick";
  Write(ProgramDrive + u"/docs/a.rtf", "x");
  EXPECT_EQ(EncodeStoredPath(ProgramDrive + u"/docs/a.rtf"), u"%%/docs/a.rtf");
  EXPECT_EQ(DecodeStoredPath(u"%%/docs/a.rtf"), ProgramDrive + u"/docs/a.rtf");
  EXPECT_EQ(DecodeStoredPath(u"~/Documents/a.rtf"), u"");  // of the host
  std::u16string elsewhere = u"/media/zoe/stick/docs/a.rtf";
  // The drive is now mounted elsewhere: the part up to "stick" is exchanged for the present
  // ProgramDrive and /docs/a.rtf is kept.
  FixPortableDrive(elsewhere);
  EXPECT_EQ(elsewhere, ProgramDrive + u"/docs/a.rtf");
  // The mode is global and the destructor does not reset it.
  PortableMode = false;
}

TEST_F(Environment, TemporaryFilesArePrivateAndGoAtTheEnd) {
  const std::u16string first = MakeTempFileName(".tmp"), second = MakeTempFileNameOfKind(0),
                       folder = CreateTempFolder();
  EXPECT_NE(first, second);
  // A temporary file already exists when its name is returned, which keeps the name from being
  // given out twice.
  EXPECT_TRUE(first.ends_with(u".tmp") && GetFileInfo(first).Exists && FolderIsEmpty(folder));
  const std::u16string recovery = MakeTempFileNameOfKind(1);
  Write(home_ + u"kept/file", "x");
  // The link in the temporary folder leads outside. Deleting must remove the link itself and leave
  // what it points to.
  ASSERT_EQ(symlink(NativePath(home_ + u"kept").c_str(), NativePath(folder + u"link").c_str()), 0);
  DeleteTempFiles();
  EXPECT_FALSE(GetFileInfo(first).Exists || FolderExists(folder));
  EXPECT_TRUE(GetFileInfo(home_ + u"kept/file").Exists);
  // Files of kind 1 are meant to outlast the run, so the clean-up passes them over.
  EXPECT_TRUE(GetFileInfo(recovery).Exists);
}

TEST_F(Environment, WhatAKilledRunLeftBehindIsRemoved) {
  // With TMPDIR set to the home, the search for leftovers meets just the folders laid out here.
  setenv("TMPDIR", NativePath(home_).c_str(), 1);
  const std::u16string old = home_ + u"veltrano-run-abandoned", running = home_ + u"veltrano-run-busy";
  Write(old + u"/file", "x");
  Write(running + u"/file", "x");
  Write(home_ + u"veltrano-notes/file", "x");
  // The lock is what tells a running program's folder from an abandoned one; both names begin
  // alike.
  const HFILE lock = LockFolder(running);
  EXPECT_TRUE(GetTempFolder().starts_with(home_));
  EXPECT_FALSE(FolderExists(old));
  EXPECT_TRUE(FolderExists(running) && FolderExists(home_ + u"veltrano-notes"));
  CloseFile(lock);
  // The temporary folder of this run lies under TMPDIR, so it is deleted before the variable is
  // unset.
  DeleteTempFiles();
  unsetenv("TMPDIR");
}

// Another user of the machine lays a folder in the way, and exchanges another one with a link while it is deleted.
TEST_F(Environment, CleaningUpTouchesNothingOfOthersAndNothingOutside) {
  setenv("TMPDIR", NativePath(home_).c_str(), 1);
  const std::u16string kept = home_ + u"documents/", foreign = home_ + u"veltrano-run-foreign",
                       old = home_ + u"veltrano-run-old/", link = home_ + u"link";
  const auto native = [](std::u16string_view path) { return NativePath(path); };
  Write(foreign + u"/file", "x");
  // Only root can give a folder away. For other users the flag is false and the check on the
  // foreign folder below passes without testing anything.
  const bool root = geteuid() == 0 && chown(native(foreign).c_str(), 65534, 65534) == 0;
  for (int i = 0; i < 100; i++) Write(kept + Utf8ToWide(std::to_string(i)), "x");
  std::atomic<bool> done = false;
  // RENAME_EXCHANGE swaps the link and the real folder in one step, so the deletion can find
  // either under the same name at any moment. Swaps fail while one of the two is missing, which
  // does no harm.
  std::thread other([&] {
    while (!done) renameat2(AT_FDCWD, native(link).c_str(), AT_FDCWD, native(old + u"sub").c_str(), RENAME_EXCHANGE);
  });
  for (int round = 0; round < 200; round++) {
    // After a swap the name "link" may belong to an empty folder, which rmdir removes, or to
    // nothing. In both cases the link is laid anew; if it is still a link, rmdir fails and it
    // stays.
    if (rmdir(native(link).c_str()) == 0 || errno == ENOENT) symlink(native(kept).c_str(), native(link).c_str());
    for (const std::u16string& folder : {old, old + u"sub"}) mkdir(native(folder).c_str(), 0700);
    DeleteFolderTree(old);
  }
  // Asking for the temporary folder starts the search for leftovers, which meets the foreign
  // folder.
  GetTempFolder();
  done = true;
  // The thread uses local variables by reference and must have ended before they go.
  other.join();
  EXPECT_EQ(ListFolder(kept).size(), 100u);
  EXPECT_TRUE(!root || GetFileInfo(foreign + u"/file").Exists);
  DeleteTempFiles();
  unsetenv("TMPDIR");
}

TEST_F(Environment, CopyingAndMovingTrees) {
  const std::u16string from = home_ + u"from/", to = home_ + u"to/";
  Write(from + u"a", "new a");
  Write(from + u"sub/b", "b");
  Write(to + u"a", "old a");
  EXPECT_FALSE(CopyFolderTree(from, from + u"sub/deeper", true, true));
  EXPECT_FALSE(CopyFolderTree(from, from, true, true));
  // The alias leads back into the source by another name, so comparing the paths as texts would
  // not notice the circle.
  symlink(NativePath(from).c_str(), NativePath(home_ + u"alias").c_str());
  EXPECT_FALSE(CopyFolderTree(from, home_ + u"alias/x", true, true));
  EXPECT_EQ(ListFiles(from).size(), 2u);

  // What was not copied is not deleted either.
  EXPECT_TRUE(CopyFolderTree(from, to, false, true));
  EXPECT_EQ(LoadFileBytes(to + u"a"), "old a");
  EXPECT_EQ(LoadFileBytes(to + u"sub/b"), "b");
  EXPECT_EQ(ListFiles(from), std::vector{from + u"a"});

  // A copy that fails asks; giving up leaves the source as it was.
  CreateFolderPath(to + u"c");
  // A folder named c already stands in the target, so the file c cannot be written there and the
  // copy fails.
  Write(from + u"c", "c");
  EXPECT_FALSE(CopyFolderTree(from, to, true, true));
  EXPECT_EQ(questions_, 1);
  // Both a, left over from the copy before, and c are still in the source.
  EXPECT_EQ(ListFiles(from).size(), 2u);
}

TEST_F(Environment, ChangingTheUserFolder) {
  const std::u16string old = GetAppFolder(UserFolder), wanted = home_ + u"new";
  Write(old + u"Normal.rtf", "x");
  // A request is a record in the system data; CheckUserFolderChange then reads it and asks the
  // host.
  const auto request = [&](std::string_view folder) {
    SysData.WriteRecord(sdRequestedUserFolder, folder);
    CheckUserFolderChange();
  };
  mode_ = -1;
  request(NativePath(wanted));
  EXPECT_EQ(GetAppFolder(UserFolder), old);
  // The record is cleared even after a refusal, so the question does not come back.
  EXPECT_EQ(SysData.ReadRecord(sdRequestedUserFolder), "");
  mode_ = 2;
  request(NativePath(wanted));
  EXPECT_EQ(GetAppFolder(UserFolder), wanted + u"/");
  EXPECT_EQ(LoadFileBytes(wanted + u"/Normal.rtf"), "x");
  EXPECT_FALSE(GetFileInfo(old + u"Normal.rtf").Exists);
}

}  // namespace
