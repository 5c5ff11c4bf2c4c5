// Escape stops every long command, and the document is as it was before.
#include "commands/Commands.h"
#include "editing/Actions.h"
#include "formats/BatchConversion.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "platform/Keys.h"
#include "platform/System.h"
#include "platform/User.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ParagraphCommandIds.h"

namespace {

constexpr std::string_view Everything =
    "{\\rtf1{\\header en-t\\'eate {\\field{\\*\\fldinst PAGE}{\\fldrslt 1}}\\par}"
    "{\\pard\\outlinelevel0 Un titre\\par}\\pard zoo {\\*\\bkmkstart ici}gras{\\*\\bkmkend ici}"
    "{\\super\\chftn}{\\footnote\\pard{\\super\\chftn} une note}\\par b {\\field{\\*\\fldinst PAGEREF ici}{\\fldrslt "
    "9}}\\par "
    "\\trowd\\cellx2000\\cellx4000\\pard\\intbl deux\\cell trois\\cell\\row"
    "\\trowd\\cellx2000\\cellx4000\\pard\\intbl quatre\\cell cinq\\cell\\row\\pard a\\par\\sect fin\\par}";

// Time stands still until the work has asked for it so often. Then the user has waited long enough, and presses Escape.
int asksUntilEscape = 0;
uint64_t ImpatientClock() {
  static uint64_t time = GetTickCount64();
  if (--asksUntilEscape == 0) {
    time += 1000;
    keybd_event(VK_ESCAPE, 0);
  }
  return time;
}

struct TSeen {
  explicit TSeen(TDoc& doc)
      : Rtf(doc.WriteBytes(dfRTF)),
        Step(doc.UndoIndex),
        Modified(doc.Modified),
        Caret(doc.Caret),
        Selection(doc.Selection) {}
  bool operator==(const TSeen&) const = default;
  std::string Rtf;
  int Step;
  bool Modified;
  TDocPos Caret;
  TCompoundFragment Selection;
};

}  // namespace

TEST_F(ShellTest, ACommandStoppedAnywhereLeavesTheDocumentAsItWas) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("tout.rtf", Everything)));
  TDoc& doc = *ActiveDocument();
  Wait();
  const TValueScope impatient(ProgressClock, ImpatientClock);
  for (const int id : {cmBold, cmJustify, cmBullets, cmUpperCase, cmTitleCase, cmJoinParagraphs, cmSortAscending,
                       cmUpdateFields, cmDeleteNotes, cmDuplicate, cmDelete}) {
    bool done = false;
    for (int asks = 2; !done; asks++) {
      ExecuteCommand(cmSelectAll);
      if (!IsCommandEnabled(id)) doc.Select({{0, 0}, {2, 1}});  // without the table
      doc.SetCaretAt(1, 2);                                     // inside of what is selected
      const TSeen before(doc);
      asksUntilEscape = asks;
      try {
        ASSERT_TRUE(ExecuteCommand(id)) << id;
        done = true;
      } catch (const EStopped&) {
        ASSERT_TRUE(TSeen(doc) == before) << "command " << id << " after " << asks;
      }
      TakeEscapeKey();
    }
    // So is undoing it.
    const TSeen before(doc);
    asksUntilEscape = 0;
    ExecuteCommand(cmUndoAll);
    ExecuteCommand(cmRedoAll);
    ASSERT_EQ(doc.UndoIndex, before.Step);
    for (int asks = 2; doc.CanUndo(); asks++) {
      asksUntilEscape = asks;
      const TSeen now(doc);
      try {
        ExecuteCommand(cmUndoAll);
      } catch (const EStopped&) {
        ASSERT_TRUE(TSeen(doc) == now) << "undoing " << id << " after " << asks;
      }
      TakeEscapeKey();
    }
  }
}

TEST_F(ShellTest, ACommandCanBeStoppedWhileItsPagesAreLaidOut) {
  std::string text = "{\\rtf1 ";
  for (int page = 0; page < 30; page++) text += "une page\\par\\page ";
  ASSERT_TRUE(Documents.OpenFile(WriteFile("pages.rtf", text + "fin}")));
  TDoc& doc = *ActiveDocument();
  doc.PaginateAll();
  const std::string pages = doc.DumpPages();
  doc.SetCaretAt(doc.Pars.Count() - 1, 0);  // so far the pages are needed
  const TValueScope impatient(ProgressClock, ImpatientClock);
  int stopped = 0;
  for (bool done = false; !done;) {
    asksUntilEscape = stopped + 2;
    try {
      doc.Do.FormatFont(MakeCharFragment(0, 0), {{cpSize, 144}});
      done = true;
    } catch (const EStopped&) {
      stopped++;
      doc.PaginateAll();
      ASSERT_EQ(doc.DumpPages(), pages) << stopped;
    }
    TakeEscapeKey();
  }
  EXPECT_GT(stopped, 3);
}

TEST_F(ShellTest, AStoppedCorrectionBringsTheUserBack) {
  struct TRefusals : TPassQuestions {
    TPassAnswer Ask(const std::string&, const std::u16string&) override { return paReject; }
  } user;
  ASSERT_TRUE(Documents.OpenFile(WriteFile("tout.rtf", Everything)));
  TDoc& doc = *ActiveDocument();
  Wait();
  doc.Select({{1, 2}, {2, 1}});
  doc.SetCaretAt(1, 3);
  const TSeen before(doc);
  const TValueScope impatient(ProgressClock, ImpatientClock);
  asksUntilEscape = 3;
  EXPECT_EQ(AutoCorrectDocument(doc, user), -1);
  EXPECT_TRUE(TSeen(doc) == before);
}

TEST_F(ShellTest, AStoppedSavingLeavesTheOldFile) {
  const std::u16string path = WriteFile("ancien.rtf", Everything);
  ASSERT_TRUE(Documents.OpenFile(path));
  TDoc& doc = *ActiveDocument();
  doc.Do.TypeText(u"nouveau");
  const TValueScope impatient(ProgressClock, ImpatientClock);
  asksUntilEscape = 3;
  EXPECT_THROW(doc.SaveFile(path, dfRTF), EStopped);
  EXPECT_EQ(LoadFileBytes(path), Everything);
  EXPECT_TRUE(doc.Modified);
  doc.SaveFile(path, dfRTF);
  EXPECT_NE(LoadFileBytes(path).find("nouveau"), std::string::npos);
}

TEST_F(ShellTest, AStoppedConversionLeavesTheFilesThatFollow) {
  TBatchConversion work;
  for (const char* name : {"a.rtf", "b.rtf", "c.rtf"}) work.Sources.push_back(WriteFile(name, Everything));
  for (const TBatchFormat& format : GetBatchFormats()) {
    if (format.Id == "DOCX") work.Format = format;
  }
  work.GoesOn = [](size_t index) {
    if (index == 1) asksUntilEscape = 2;
    return true;
  };
  const TValueScope impatient(ProgressClock, ImpatientClock);
  const TProgressScope command(1, u"");
  work.Run();
  EXPECT_EQ(work.Converted.size(), 1u);
  EXPECT_TRUE(work.Failures.empty());
  EXPECT_FALSE(GetFileInfo(ChangeFileExt(work.Sources[1], u".docx")).Exists);
}
