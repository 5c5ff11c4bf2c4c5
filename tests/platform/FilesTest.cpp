/*
 * Runs the Windows-style file functions against a real Unix file system and compares both their
 * results and the error left in GetLastError. Tests that need files get a fresh folder from the
 * fixture, whose Write and Read helpers go through the same functions that are being tested. POSIX
 * calls such as symlink, chmod and utimensat prepare or inspect states directly. The last tests
 * work without that folder and look at drives and at starting programs.
 */
#include "platform/Files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "platform/System.h"
#include "platform/system/Internal.h"

namespace {

// A folder of its own for each test, removed afterwards.
class Files : public testing::Test {
 protected:
  // The slash at the end lets Path simply append a name.
  Files() : folder_(CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), u"VelTest") + u"/") {}
  ~Files() override { RunProgram({u"rm", u"-rf", folder_}); }

  std::u16string Path(std::u16string_view name) const { return folder_ + std::u16string(name); }
  // Replaces what the file held, and opens it with no sharing. A failed assertion leaves this
  // helper but not the test that called it.
  void Write(std::u16string_view name, std::string_view bytes) const {
    const HFILE file = CreateFileW(Path(name), GENERIC_WRITE, 0, CREATE_ALWAYS);
    ASSERT_EQ(WriteFile(file, bytes.data(), static_cast<int64_t>(bytes.size())), bytes.size());
    CloseFile(file);
  }
  // Returns at most 1000 bytes. Share mode 3 permits other readers and writers, so a file can be
  // looked at while it is open elsewhere. A negative count becomes an empty string instead of a
  // huge size.
  std::string Read(std::u16string_view name) const {
    const HFILE file = CreateFileW(Path(name), GENERIC_READ, 3, OPEN_EXISTING);
    char buffer[1000];
    const int64_t count = ReadFile(file, buffer, sizeof buffer);
    CloseFile(file);
    return {buffer, static_cast<size_t>(std::max<int64_t>(count, 0))};
  }
  const std::u16string folder_;
};

TEST_F(Files, SharingIsKeptAmongOpenFiles) {
  Write(u"a", "x");
  constexpr DWORD R = GENERIC_READ, W = GENERIC_WRITE, ShareR = FILE_SHARE_READ, ShareW = FILE_SHARE_WRITE;
  // Sharing is checked both ways: the first handle must permit the access of the second, and the
  // second must permit what the first already has. In the second case the newcomer just reads, yet
  // it fails because it does not share the writing of the first.
  const struct {
    DWORD FirstAccess, FirstShare, SecondAccess, SecondShare;
    bool Works;
  } cases[] = {
      {R | W, ShareR, R, ShareR | ShareW, true},  // an open document can be read
      {R | W, ShareR, R, ShareR, false},          // but not by one who forbids writing
      {R | W, ShareR, R | W, ShareR, false},      // nor opened a second time for editing
      {R, ShareR, R, ShareR, true},
      {R, ShareR, W, ShareR | ShareW, false},
      {R, 0, R, ShareR | ShareW, false},
      {R | W, ShareR | ShareW, R | W, ShareR | ShareW, true},
  };
  for (const auto& c : cases) {
    const HFILE first = CreateFileW(Path(u"a"), c.FirstAccess, c.FirstShare, OPEN_EXISTING);
    ASSERT_GE(first, 0);
    const HFILE second = CreateFileW(Path(u"a"), c.SecondAccess, c.SecondShare, OPEN_EXISTING);
    EXPECT_EQ(second >= 0, c.Works) << &c - cases;
    EXPECT_TRUE(c.Works || GetLastError() == ERROR_SHARING_VIOLATION);
    CloseFile(second);
    CloseFile(first);
    // With both handles closed, the same request must succeed even where it was refused a moment
    // ago.
    const HFILE again = CreateFileW(Path(u"a"), c.SecondAccess, c.SecondShare, OPEN_EXISTING);
    EXPECT_GE(again, 0) << "the lock outlived the handle";
    CloseFile(again);
  }
}

TEST_F(Files, WhatAnOfficeProgramHasOpenIsHeld) {
  Write(u"a", "x");
  char host[256] = {};
  gethostname(host, sizeof host - 1);
  // Puts an office lock file beside the document, naming the host and dated as given, then tries
  // to open the document for editing. Reading has to work in either case. The error is read after
  // CloseFile, so the result relies on that call leaving it unchanged.
  const auto isHeld = [&](const std::string& by, time_t since) {
    Write(u".~lock.a#", ",moi," + by + ",31.12.2026 10:00,;");
    const timespec times[2] = {{since, 0}, {since, 0}};
    utimensat(AT_FDCWD, NativePath(Path(u".~lock.a#")).c_str(), times, 0);
    EXPECT_EQ(Read(u"a"), "x");
    const HFILE file = CreateFileW(Path(u"a"), GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, OPEN_EXISTING);
    CloseFile(file);
    return file < 0 && GetLastError() == ERROR_SHARING_VIOLATION;
  };
  // The program started is sleep, but its argument zero is the path of an office program, and that
  // is what its command line in /proc shows.
  const char* const command[] = {"/usr/lib/office/soffice.bin", "600", nullptr};
  pid_t office = 0;
  ASSERT_EQ(posix_spawn(&office, "/bin/sleep", nullptr, nullptr, const_cast<char**>(command), environ), 0);
  const std::string name = "/proc/" + std::to_string(office) + "/cmdline";
  while (std::ifstream(name).peek() == EOF) usleep(1000);  // it comes a moment later
  EXPECT_TRUE(isHeld(host, time(nullptr)));
  timespec sinceStart{};
  clock_gettime(CLOCK_BOOTTIME, &sinceStart);
  // Boot time plus one second: on a machine up for 5000 seconds the lock is 4999 seconds old. The
  // office process was started just now, so it cannot have written that lock, which no longer
  // counts.
  EXPECT_FALSE(isHeld(host, time(nullptr) - sinceStart.tv_sec + 1)) << "it was one that has ended";
  // Processes on another host cannot be looked up, so its lock holds even when dated 1970.
  EXPECT_TRUE(isHeld("ailleurs", 0));
  // The process would sleep for ten minutes; waitpid then collects it so that no zombie remains.
  kill(office, SIGKILL);
  waitpid(office, nullptr, 0);
}

TEST_F(Files, SaysWhyItFailed) {
  Write(u"a", "x");
  EXPECT_EQ(CreateFileW(Path(u"b"), GENERIC_READ, 0, OPEN_EXISTING), InvalidFile);
  EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
  EXPECT_EQ(CreateFileW(Path(u"a"), GENERIC_READ, 0, CREATE_NEW), InvalidFile);
  EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);
  EXPECT_EQ(CreateFileW(folder_, GENERIC_READ, 0, OPEN_EXISTING), InvalidFile);
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  // This Linux device can be opened normally but reports a full disk on writing, so the failure
  // appears at WriteFile.
  const HFILE full = CreateFileW(u"/dev/full", GENERIC_WRITE, 3, OPEN_EXISTING);
  EXPECT_EQ(WriteFile(full, "x", 1), 0);
  EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
  CloseFile(full);
  // A plain POSIX open of a pipe for reading blocks until somebody opens the other end, and nobody
  // does here.
  mkfifo(NativePath(Path(u"pipe")).c_str(), 0600);
  EXPECT_EQ(CreateFileW(Path(u"pipe"), GENERIC_READ, 3, OPEN_EXISTING), InvalidFile);  // and does not wait for ever
}

// Saves through a symbolic link. The new bytes go to a temporary file, and the old content stays
// readable until PutInPlace. Afterwards the link must still be a link, its target must keep mode
// 0640, and the folder must hold just those two entries, without the temporary.
TEST_F(Files, ReplacingKeepsTheOldFileUntilTheEnd) {
  Write(u"real", "old");
  chmod(NativePath(Path(u"real")).c_str(), 0640);
  symlink("real", NativePath(Path(u"link")).c_str());
  std::u16string temporary;
  const HFILE file = CreateFileBeside(Path(u"link"), temporary);
  ASSERT_GE(file, 0);
  WriteFile(file, "new", 3);
  EXPECT_EQ(Read(u"real"), "old");
  ASSERT_TRUE(PutInPlace(file, temporary, Path(u"link")));
  CloseFile(file);
  EXPECT_EQ(Read(u"real"), "new");
  EXPECT_TRUE(GetFileInfo(Path(u"link")).Link);
  struct stat status;
  stat(NativePath(Path(u"real")).c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0640u);
  EXPECT_EQ(ListFolder(folder_).size(), 2u);
}

// Closing the first handle imitates a process that died halfway; the second is still open, like a
// save in progress. Creating the next temporary in the same folder must remove the former and
// spare the latter.
TEST_F(Files, WhatAKilledSaveLeftGoesAtTheNextOne) {
  std::u16string killed, running, next;
  const HFILE first = CreateUnfinishedFile(folder_, killed, 0600);
  const HFILE second = CreateUnfinishedFile(folder_, running, 0600);
  WriteFile(first, "half", 4);
  WriteFile(second, "half", 4);
  CloseFile(first);
  CloseFile(CreateFileBeside(Path(u"c"), next));
  EXPECT_FALSE(GetFileInfo(killed).Exists);
  EXPECT_TRUE(GetFileInfo(running).Exists);
  CloseFile(second);
}

TEST_F(Files, NamesThatAreNoText) {
  // The byte E9 followed by a space is not valid UTF-8, and the emoji needs two UTF-16 units. Both
  // must survive the way to a wide name and back, or the listed file could not be opened.
  const std::string odd = NativePath(folder_) + "caf\xE9 😀";
  close(creat(odd.c_str(), 0600));
  const auto entries = ListFolder(folder_);
  ASSERT_EQ(entries.size(), 1u);
  EXPECT_EQ(NativePath(entries[0].Name), "caf\xE9 😀");
  EXPECT_TRUE(GetFileInfo(Path(entries[0].Name)).Exists);
}

TEST_F(Files, CopyMoveAndFolders) {
  Write(u"a", "content");
  Write(u"b", "other");
  // The last argument forbids overwriting, so b must keep its content.
  EXPECT_FALSE(CopyFileW(Path(u"a"), Path(u"b"), true));
  EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);
  EXPECT_EQ(Read(u"b"), "other");
  EXPECT_TRUE(CopyFileW(Path(u"a"), Path(u"b"), false));
  EXPECT_EQ(Read(u"b"), "content");
  EXPECT_EQ(GetFileInfo(Path(u"a")).Modified, GetFileInfo(Path(u"b")).Modified);
  EXPECT_TRUE(CreateDirectoryW(Path(u"x/y/z/")));
  EXPECT_TRUE(MoveFileExW(Path(u"a"), Path(u"x/y/moved")));
  EXPECT_FALSE(GetFileInfo(Path(u"a")).Exists);
  EXPECT_FALSE(RemoveDirectoryW(Path(u"x/y")));
  EXPECT_FALSE(CreateDirectoryW(Path(u"b/c")));
  // The dot and the doubled slash vanish, and z is cancelled by the two dots after it, which
  // leaves x/y/moved.
  EXPECT_EQ(FullPath(folder_ + u"x/./y//z/../moved"), Path(u"x/y/moved"));
}

// A link to another drive stands for a stick that is mounted there.
TEST_F(Files, NoFolderIsMadeWhereADriveWas) {
  // The target is on another file system, /dev/shm, which makes the link look like a mount point.
  // Once a folder has been made there, the path is expected to be known as a drive.
  const std::u16string shared = CreatePrivateFolder(u"/dev/shm", u"VelTest"), stick = Path(u"stick");
  const auto mount = [&] { return symlink(NativePath(shared).c_str(), NativePath(stick).c_str()) == 0; };
  ASSERT_TRUE(mount());
  EXPECT_TRUE(CreateDirectoryW(stick + u"/Program/Backups"));
  EXPECT_EQ(GetDriveInfo(stick + u"/journal.rtf").Root, stick);
  DeleteFileW(stick);
  // With the drive gone, creation must fail both when the path is missing and when an empty folder
  // remains, or backups would land on the wrong disk.
  for (const bool left : {false, true}) {  // the folder that it was mounted on
    if (left) mkdir(NativePath(stick).c_str(), 0700);
    EXPECT_FALSE(CreateDirectoryW(stick + u"/Program/Backups"));
    EXPECT_EQ(ListFolder(stick).size(), 0);
  }
  // A name that merely begins like that of the absent drive must not be refused.
  EXPECT_TRUE(CreateDirectoryW(Path(u"stick 2")));
  // The empty folder has to go first, since symlink fails if the name exists.
  RemoveDirectoryW(stick);
  ASSERT_TRUE(mount());
  EXPECT_TRUE(CreateDirectoryW(stick + u"/Program/Templates"));
  // This folder lies outside folder_, so the fixture does not remove it.
  RunProgram({u"rm", u"-r", shared});
}

TEST_F(Files, WhatIsThrownAwayCanBeFoundAgain) {
  // Moves the trash into the test folder, away from the user's own.
  setenv("XDG_DATA_HOME", NativePath(folder_).c_str(), 1);
  Write(u"a", "precious");
  EXPECT_TRUE(MoveToTrash(Path(u"a")));
  unsetenv("XDG_DATA_HOME");
  EXPECT_FALSE(GetFileInfo(Path(u"a")).Exists);
  EXPECT_EQ(Read(u"Trash/files/a"), "precious");
  EXPECT_FALSE(MoveToTrash(Path(u"missing")));
}

TEST_F(Files, NoticesAChangedFile) {
  Write(u"a", "one");
  const TFileInfo before = GetFileInfo(Path(u"a"));
  EXPECT_TRUE(before.SameAs(GetFileInfo(Path(u"a"))));
  // The content stays the same; a different time is enough.
  SetFileModified(Path(u"a"), before.Modified + 1'000'000);
  EXPECT_FALSE(before.SameAs(GetFileInfo(Path(u"a"))));
}

TEST(Drives, TheRootIsNotRemovable) {
  const TDriveInfo root = GetDriveInfo(u"/usr/bin");
  EXPECT_FALSE(root.Removable);
  EXPECT_GT(root.Total, 0);
  EXPECT_EQ(GetDriveInfo(u"/proc/1").Root, u"/proc");
  // For a path that does not exist, the drive is that of the nearest parent that does.
  EXPECT_EQ(GetDriveInfo(u"/proc/no/such/thing").Root, u"/proc");
}

TEST(Programs, ArgumentsArriveAsTheyAre) {
  // The program test returns 0 if both strings are equal. A shell in between would have split them
  // at the space and the semicolon and replaced $HOME.
  EXPECT_EQ(RunProgram({u"test", u"a b;$HOME\"'*", u"=", u"a b;$HOME\"'*"}), 0);
  // The second parameter is the folder to start in, and the shell itself confirms it.
  EXPECT_EQ(RunProgram({u"sh", u"-c", u"test \"$PWD\" = /usr", u"-"}, u"/usr"), 0);
  EXPECT_EQ(RunProgram({u"no-such-program-here"}), -1);
  EXPECT_FALSE(ShellOpen(u"/no/such/file"));
}

}  // namespace
