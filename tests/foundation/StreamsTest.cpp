/*
 * Tests memory, file and compressing streams, then saving that replaces a file. Where data run
 * out, Read returns a short count, whereas ReadBuffer throws. Saves that fail or are killed run in
 * a forked child, so that the parent can afterwards inspect what is left in the folder.
 */
#include "foundation/streams/Streams.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "foundation/core/Errors.h"
#include "platform/Files.h"

namespace {

// Makes the same text for the same length: repeated phrases that compress well, mixed with numbers
// that do so less. The multiplication wraps around in 32 bits, which unsigned arithmetic allows.
std::string Noise(size_t length) {
  std::string text;
  for (uint32_t seed = 1; text.size() < length; seed = seed * 1664525 + 1013904223) {
    text += seed & 0x100 ? "une phrase qui revient " : std::to_string(seed);
  }
  return text.substr(0, length);
}

TEST(Streams, MemoryGrowsAndGapsAreZeros) {
  TMemoryStream stream;
  stream.SetPosition(5);
  EXPECT_EQ(stream.Write("ab", 2), 2);
  EXPECT_EQ(stream.Bytes(), std::string_view("\0\0\0\0\0ab", 7));
  stream.SetPosition(100);
  char byte;
  EXPECT_EQ(stream.Read(&byte, 1), 0);
  EXPECT_THROW(stream.ReadBuffer(&byte, 1), EAbort);
  stream.SetPosition(6);
  TMemoryStream copy;
  // A count of 0 copies the whole stream from its start, although the position is 6; the source is
  // then at its end, so one byte more throws.
  copy.CopyFrom(stream, 0);
  EXPECT_EQ(copy.Bytes(), stream.Bytes());
  EXPECT_THROW(copy.CopyFrom(stream, 1), EAbort);
}

TEST(Streams, MissingFilesReadAsEmpty) {
  // Opening an absent file for reading gives an empty stream, while failing to create one throws.
  TFileStream file(u"/no/such/file", OpenForRead | ShareDenyWrite);
  char byte;
  EXPECT_EQ(file.GetSize(), 0);
  EXPECT_EQ(file.Read(&byte, 1), 0);
  EXPECT_THROW(TFileStream(u"/no/such/file", CreateNewFile), EAbort);
  EXPECT_EQ(LoadFileBytes(u"/no/such/file"), "");
}

TEST(Streams, InflatedIsWhatWasDeflated) {
  for (const size_t length : {0u, 1u, 65536u, 300000u}) {
    const std::string text = Noise(length);
    const auto packed = CompressToMemoryStream(text.data(), static_cast<int64_t>(length));
    EXPECT_EQ(DecompressToMemoryStream(packed->Memory(), packed->Size())->Bytes(), text);
    // A third of the true length is too small for the longer texts, so the result has to outgrow
    // it.
    EXPECT_EQ(DecompressBuf(packed->Bytes(), length / 3), text);
  }
}

TEST(Streams, DamagedCompressedData) {
  const std::string text = Noise(100000);
  const auto packed = CompressToMemoryStream(text.data(), 100000);
  const std::string_view half = packed->Bytes().substr(0, static_cast<size_t>(packed->Size()) / 2);
  // The stream version returns what it could inflate from damaged data, possibly nothing;
  // DecompressBuf throws.
  const auto start = DecompressToMemoryStream(half.data(), static_cast<int64_t>(half.size()));
  EXPECT_GT(start->Size(), 1000);
  EXPECT_TRUE(std::string_view(text).starts_with(start->Bytes()));
  EXPECT_THROW(DecompressBuf(half), Exception);
  std::string wrong(packed->Bytes());
  wrong[0] = 'X';
  EXPECT_EQ(DecompressToMemoryStream(wrong.data(), static_cast<int64_t>(wrong.size()))->Size(), 0);
  EXPECT_THROW(DecompressBuf(wrong), Exception);
  EXPECT_THROW(DecompressBuf(""), Exception);
}

TEST(Streams, InflatingInsideAnotherStream) {
  const std::string text = Noise(200000);
  const auto packed = CompressToMemoryStream(text.data(), 200000);
  TMemoryStream source;
  source.Write("head", 4);
  source.Write(packed->Memory(), packed->Size());
  source.Write("tail", 4);
  source.SetPosition(4);
  TZDecompressionStream inflated(source);
  std::string part(10, 0);
  inflated.ReadBuffer(part.data(), 10);
  source.SetPosition(0);  // somebody else reads in between
  inflated.SetPosition(150000);
  inflated.ReadBuffer(part.data(), 10);
  EXPECT_EQ(part, text.substr(150000, 10));
  inflated.SetPosition(0);  // back to where the compressed data begin, not to the head
  inflated.ReadBuffer(part.data(), 10);
  EXPECT_EQ(part, text.substr(0, 10));
  EXPECT_EQ(inflated.GetSize(), 200000);
  std::string rest(200010, 0);
  // GetSize has left the position at 10, so ten bytes fewer than the whole remain.
  EXPECT_EQ(inflated.Read(rest.data(), 200010), 200000 - 10);  // and stops where they end
  EXPECT_TRUE(inflated.AtEnd());
}

// Feeding 1234 and then 56789 gives the standard CRC-32 check value of 123456789.
TEST(Streams, Crc32) { EXPECT_EQ(UpdateCRC32(UpdateCRC32(0, "1234", 4), "56789", 5), 0xCBF43926u); }

class SavedFile : public testing::Test {
 protected:
  SavedFile()
      : folder_(CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), u"VelTest")), path_(folder_ + u"/a") {
    SaveFileBytes(path_, "old content");
  }
  ~SavedFile() override {
    for (const auto& entry : ListFolder(folder_)) DeleteFileW(folder_ + u"/" + entry.Name);
    RemoveDirectoryW(folder_);
  }
  // Saves in a process of its own, in which something goes wrong.
  template <typename T>
  int SaveApart(T save) {
    // The result is 0 for a finished save, 3 for EAbort, and the negative signal number for a
    // killed child; _exit keeps the child from running the fixture's destructor.
    const pid_t child = fork();
    if (child == 0) {
      try {
        save();
        _exit(0);
      } catch (const EAbort&) {
        _exit(3);
      }
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
  }
  const std::u16string folder_, path_;
};

TEST_F(SavedFile, SurvivesAFullDisk) {
  EXPECT_EQ(SaveApart([&] {
              signal(SIGXFSZ, SIG_IGN);
              const rlimit limit{5000, 5000};
              setrlimit(RLIMIT_FSIZE, &limit);
              SaveFileBytes(path_, Noise(10000));
            }),
            3);
  EXPECT_EQ(LoadFileBytes(path_), "old content");
  // One entry means that the failed save left no partial file beside the old one.
  EXPECT_EQ(ListFolder(folder_).size(), 1u);
}

TEST_F(SavedFile, SurvivesAKilledProgram) {
  // No clean-up can run after SIGKILL, so leftovers are not counted here; a later save just has to
  // work despite them.
  EXPECT_EQ(SaveApart([&] {
              TReplaceFileStream file(path_);
              file.Write("new", 3);
              raise(SIGKILL);
            }),
            -SIGKILL);
  EXPECT_EQ(LoadFileBytes(path_), "old content");
  SaveFileBytes(path_, "new");
  EXPECT_EQ(LoadFileBytes(path_), "new");
}

TEST_F(SavedFile, IsNotTouchedWithoutCommit) {
  { TReplaceFileStream(path_).Write("new", 3); }
  // The stream was destroyed without a commit, so the new bytes are discarded.
  EXPECT_EQ(LoadFileBytes(path_), "old content");
  EXPECT_EQ(ListFolder(folder_).size(), 1u);
}

}  // namespace
