/*
 * Checks writing archives with TZipFile and ZipFolder and reading them with TUnpackedZip. Archives
 * go through a private folder that the fixture creates and deletes, or stay in memory. Besides the
 * round trip, Archive() builds files by hand whose names, sizes and offsets do not fit, and the
 * tests look at what the reader makes of them. Writing goes in the order Open, Add, Finish, and
 * the target file appears with a successful Finish.
 */
#include "foundation/streams/Zip.h"

#include <gtest/gtest.h>

#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "platform/System.h"

namespace {

class Zip : public testing::Test {
 protected:
  Zip() : folder_(CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), u"VelTest") + u"/") {}
  ~Zip() override { DeleteFolderTree(folder_); }
  // The order matters: archive_ is built from folder_, which must be initialized first.
  const std::u16string folder_, archive_ = folder_ + u"a.zip";
};

TEST_F(Zip, OursIsGoodForOthers) {
  const std::u16string source = folder_ + u"source/";
  CreateFolderPath(source + u"images");
  const std::string text(100000, 'x');
  SaveFileBytes(source + u"é 😀.txt", text);
  SaveFileBytes(source + u"images/a.PNG", text);
  SaveFileBytes(source + u"empty", "");
  SaveFileBytes(folder_ + u"other", "other data");
  ASSERT_TRUE(ZipFolder(source, archive_,
                        {.MimeType = "application/epub+zip",
                         .StorePictures = true,
                         .Sources = {{source + u"empty", folder_ + u"other"}}}));
  // After -c the shell takes the next argument as $0, so the path needs no quoting inside the
  // command. An independent unzip tests the data and must list the name as UTF-8.
  const std::u16string listed = u"unzip -t \"$0\" >/dev/null && LC_ALL=C.UTF-8 unzip -Z1 \"$0\" | grep -q 'é 😀'";
  EXPECT_EQ(RunProgram({u"sh", u"-c", listed, archive_}), 0);
  const std::string bytes = LoadFileBytes(archive_);
  // The local header takes 30 bytes, then come the 8 of the name and the 20 of the content.
  // Finding the content right there shows that it is not compressed and that no extra field lies
  // between.
  EXPECT_EQ(bytes.substr(30, 28), "mimetypeapplication/epub+zip");  // first and stored, as EPUB wants it

  TUnpackedZip zip(archive_, folder_ + u"out");
  EXPECT_EQ(zip.Names(), (std::vector<std::u16string>{u"empty", u"images/a.PNG", u"mimetype", u"é 😀.txt"}));
  std::string read;
  // Names are found regardless of case, accented letters included.
  EXPECT_TRUE(zip.Read(u"É 😀.TXT", read));
  EXPECT_EQ(read, text);
  EXPECT_TRUE(zip.Read(u"empty", read));
  // Sources replaces where an entry's content comes from, so the empty file in the folder was not
  // used.
  EXPECT_EQ(read, "other data");
  EXPECT_TRUE(zip.Extract(u"images/a.png"));
  EXPECT_EQ(LoadFileBytes(zip.PathOf(u"images/a.png")), text);
  EXPECT_FALSE(zip.Extract(u"missing"));
}

TEST_F(Zip, SameNamesAndFailures) {
  TZipFile zip;
  ASSERT_TRUE(zip.Open(archive_));
  EXPECT_TRUE(zip.AddBytes("1", u"a/image.png") && zip.AddBytes("2", u"a/image.png"));
  // Nothing may stand under the final name before Finish.
  EXPECT_FALSE(GetFileInfo(archive_).Exists);
  EXPECT_TRUE(zip.Finish());
  EXPECT_TRUE(TUnpackedZip(archive_).Contains(u"a/image (2).png"));
  const std::string good = LoadFileBytes(archive_);
  ASSERT_TRUE(zip.Open(archive_));
  EXPECT_FALSE(zip.AddFile(folder_ + u"missing", u"x"));
  EXPECT_TRUE(zip.AddBytes("1", u"y"));
  // One failed entry spoils the archive even when later ones succeed, and the earlier file stays
  // untouched.
  EXPECT_FALSE(zip.Finish());
  EXPECT_EQ(LoadFileBytes(archive_), good);
  EXPECT_FALSE(zip.Open(folder_ + u"no/such/folder.zip"));
}

// Written as an attacker would: any name, any sizes.
std::string Archive(const std::vector<std::string>& names, uint32_t claimedSize = 1, uint32_t offset = 0) {
  const auto number = [](uint32_t value, int size) {
    std::string bytes;
    // Little endian, as Zip wants it. Beyond four bytes zeros are written, since shifting a 32-bit
    // value by 32 or more is undefined; this makes the longer fields plain filler.
    for (int i = 0; i < size; ++i) bytes += static_cast<char>(i < 4 ? value >> 8 * i : 0);
    return bytes;
  };
  std::string files, directory;
  for (const std::string& name : names) {
    // The fields from the flags to the extra length are the same in the local header and in the
    // directory. Flag 0x0800 says that the name is UTF-8, and the real content is one byte,
    // whatever claimedSize says.
    const std::string common = number(0x0800, 2) + number(0, 2) + number(0, 8) + number(1, 4) + number(claimedSize, 4) +
                               number(static_cast<uint32_t>(name.size()), 2) + number(0, 2);
    // The directory entry must come before the local one is appended, because files.size() is then
    // still the place where that one will start.
    directory += "PK\1\2" + number(20, 4) + common + number(0, 10) +
                 number(static_cast<uint32_t>(files.size()) + offset, 4) + name;
    files += "PK\3\4" + number(20, 2) + common + name + "!";
  }
  const auto count = static_cast<uint32_t>(names.size());
  return files + directory + "PK\5\6" + number(0, 4) + number(count, 2) + number(count, 2) +
         number(static_cast<uint32_t>(directory.size()), 4) + number(static_cast<uint32_t>(files.size()), 4) +
         number(0, 2);
}

TEST_F(Zip, HostileNamesWriteNothingOutside) {
  SaveFileBytes(archive_, Archive({"../evil", "/tmp/evil", "a/../../evil", "..\\evil", "C:\\evil", "a/..", "..",
                                   std::string("b\0/evil", 7), "good/..x/file"}));
  // Two folders deep, so that ../evil would land inside folder_ and show up in the listing below.
  TUnpackedZip zip(archive_, folder_ + u"in/side");
  // "..x" is an ordinary folder name, so parts must be compared whole and not by their first two
  // dots.
  EXPECT_EQ(zip.Names(), std::vector<std::u16string>{u"good/..x/file"});
  for (const std::u16string_view name : {u"../evil", u"good/..x/file", u"/tmp/evil"}) zip.Extract(name);
  EXPECT_EQ(ListFiles(folder_), (std::vector<std::u16string>{folder_ + u"in/side/good/..x/file", archive_}));
}

TEST_F(Zip, SizesAndOffsetsThatLie) {
  // The archive has 32 bytes of local entry, 47 of directory and 22 of end record. An offset of 40
  // therefore points into the directory, and a cut at 60 goes through it.
  for (const std::string& bytes : {Archive({"a"}, 0xFFFFFFFF), Archive({"a"}, 1, 0x7FFFFFF0), Archive({"a"}, 1, 40),
                                   std::string("PK\3\4"), std::string(), Archive({"a"}).substr(0, 60)}) {
    SaveFileBytes(archive_, bytes);
    const TUnpackedZip zip(archive_);
    EXPECT_TRUE(zip.Names().empty() || zip.IsDamaged());
    // A claimed size may not be passed on, or a caller could reserve 4 GB for one byte.
    EXPECT_LE(zip.SizeOf(u"a"), std::ssize(bytes));
  }
  // Something behind the archive: a comment, or a careless mail program.
  SaveFileBytes(archive_, Archive({"a"}) + "tail");
  EXPECT_TRUE(TUnpackedZip(archive_).Contains(u"a"));
}

TEST_F(Zip, InMemoryWithDamage) {
  TMemoryStream memory;
  TZipFile file;
  file.Open(memory);
  file.AddBytes("first entry", u"a");
  // Applies to the entries that follow: the first is compressed, the second lies readable in the
  // bytes, which the searches below rely on.
  file.Stored = true;
  file.AddBytes("second entry", u"b");
  ASSERT_TRUE(file.Finish());
  std::string bytes(memory.Bytes()), content;
  EXPECT_TRUE(TUnpackedZip(bytes).Read(u"b", content));

  // Starting at 50 skips the first entry. The cut falls right behind "second", so the directory is
  // gone and the entries must be found by their local headers.
  const TUnpackedZip cut(std::string_view(bytes).substr(0, bytes.find(" entry", 50)));
  EXPECT_TRUE(cut.IsDamaged());
  EXPECT_TRUE(cut.Read(u"a", content));
  EXPECT_FALSE(cut.Read(u"b", content));
  // The part that could be read is handed over even though Read reports failure.
  EXPECT_EQ(content, "second");

  // The sizes still fit, so only the checksum can show this change.
  bytes[bytes.find("second")] = 'S';
  EXPECT_FALSE(TUnpackedZip(bytes).Read(u"b", content));
}

}  // namespace
