// Many files into one format.
#include "formats/BatchConversion.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "formats/Document.h"
#include "foundation/files/Encryption.h"
#include "foundation/text/Encoding.h"

namespace {

class BatchConversion : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(folder_);
    Work.AskReplace = [this](const std::u16string&) { return Asked++, Answer; };
  }
  void TearDown() override { std::filesystem::remove_all(folder_); }

  std::u16string Path(const std::string& name) { return Utf8ToWide(folder_ + name); }
  void AddSource(const std::string& name, std::string_view bytes) {
    SaveFileBytes(Work.Sources.emplace_back(Path(name)), bytes);
  }
  void Convert(std::string_view format) {
    for (const TBatchFormat& each : GetBatchFormats()) {
      if (each.Id == format) Work.Format = each;
    }
    Work.Converted.clear();
    Work.Run();
  }

  TBatchConversion Work;
  int Asked = 0;
  TModalResult Answer = mrNo;

 private:
  const std::string folder_ = testing::TempDir() + "batch-" + std::to_string(getpid()) + "/";
};

TEST_F(BatchConversion, NamesItsFailuresAndAsksBeforeItReplaces) {
  AddSource("a.rtf", "{\\rtf1 un}");
  AddSource("abîmé.rtf", "\x01\x02\x03 rien");
  AddSource("a.doc", "{\\rtf1 deux}");
  AddSource("b.rtf", "{\\rtf1 trois}");
  Convert("TXT");
  EXPECT_EQ(LoadFileBytes(Path("a.txt")) + LoadFileBytes(Path("a (2).txt")) + LoadFileBytes(Path("b.txt")),
            "undeuxtrois");
  ASSERT_EQ(Work.Failures.size(), 1u);
  EXPECT_EQ(Work.Failures[0].Source, Path("abîmé.rtf"));
  EXPECT_EQ(Asked, 0);

  SaveFileBytes(Path("a.txt"), "mien");
  Convert("TXT");
  EXPECT_EQ(Asked, 3);
  EXPECT_EQ(LoadFileBytes(Path("a.txt")), "mien");
  Answer = mrYesToAll;
  Work.GoesOn = [](size_t index) { return index < 3; };
  Convert("TXT");
  EXPECT_EQ(Asked, 4);
  EXPECT_EQ(Work.Converted.size(), 2u);
  EXPECT_EQ(LoadFileBytes(Path("a.txt")), "un");
}

TEST_F(BatchConversion, WritesEveryFormatThatItOffers) {
  AddSource("a.rtf", "{\\rtf1 un}");
  Work.Password = EncryptString("secret");
  for (const TBatchFormat& format : GetBatchFormats()) {
    Convert(format.Id);
    EXPECT_EQ(Work.Converted.size(), 1u) << format.Id;
    EXPECT_TRUE(GetFileInfo(Path("a") + format.Extension).Size > 0) << format.Id;
  }
  EXPECT_NE(LoadFileBytes(Path("a.htm")).find(">un<"), std::string::npos);
}

TEST_F(BatchConversion, NeverWritesOverASource) {
  AddSource("a.txt", "texte");
  AddSource("a.rtf", "{\\rtf1 un}");
  Answer = mrYes;
  Convert("RTF");
  EXPECT_EQ(Work.Converted.size(), 2u);
  EXPECT_EQ(LoadFileBytes(Path("a.rtf")), "{\\rtf1 un}");
}

}  // namespace
