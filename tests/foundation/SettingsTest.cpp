/*
 * Exercises how settings travel between global option objects, a storage of sections and keys, and
 * a file in the home folder. Each fixture test gets a fresh home, and Restart imitates a new
 * program start before values are loaded again from the file. Child processes made with fork stand
 * in for failing saves and for a second running instance. Further tests cover recent lists,
 * languages, window placement, command line words and the tagged records of system data.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/StartStop.h"
#include "foundation/core/System.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/BoardPanes.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/OverusedWords.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/SystemData.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"
#include "platform/Nls.h"
#include "platform/System.h"

namespace {

// A home of its own for each test.
class Settings : public testing::Test {
 protected:
  // The XDG variables would take precedence over HOME and could lead to the real user's folders,
  // so they are removed before the settings start.
  Settings() {
    char name[] = "/tmp/veltrano-test-XXXXXX";
    home_ = mkdtemp(name);
    setenv("HOME", home_.c_str(), 1);
    for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_DOCUMENTS_DIR"}) unsetenv(variable);
    Restart();
  }
  ~Settings() override {
    DoneSettings();
    std::filesystem::remove_all(home_);
  }
  static void Restart() {
    DoneSettings();
    GlobalOptions = {};
    EnvelopeOptions = {};
    RecentDocsList.Clear();
    InitSettings();
  }
  // Cuts from RunCount= up to the carriage return and leaves the rest byte for byte, so that two
  // saved files can be compared.
  static std::string WithoutRunCount(std::string text) {
    const size_t begin = text.find("RunCount="), end = text.find('\r', begin);
    EXPECT_NE(begin, text.npos);
    return text.erase(begin, end - begin);
  }
  std::u16string File(std::string_view name) { return Utf8ToWide(home_ + "/") + Utf8ToWide(name); }

  std::string home_;
};

TEST_F(Settings, FileIsReadAsItStands) {
  TSettingsStorage storage;
  // The input mixes \n, \r\n and a lone \r, and opens [A] twice: More is found because both parts
  // count as one section.
  storage.Parse("lost=1\r\n[A]\nKey=Value=1\n x = y \nb=\nbb=\nNumber=-5\nWord=abc\n[B]\r\n[A]\rMore=2");
  storage.OpenSection("A");
  EXPECT_EQ("Value=1", storage.ReadString("Key"));
  EXPECT_EQ(" y ", storage.ReadString(" x "));
  // The empty b= is not kept, while bb= yields its empty value rather than the default.
  EXPECT_FALSE(storage.Has("b"));
  EXPECT_EQ("", storage.ReadString("bb", "default"));
  EXPECT_EQ("default", storage.ReadString("key", "default")) << "case counts";
  // The last three arguments are the minimum, the default and the maximum: -5 is raised to 0 here,
  // and a word that is no number gives the default 3 below.
  EXPECT_EQ(0, storage.ReadIntRange("Number", 0, 3, 9));
  EXPECT_EQ(-5, storage.ReadIntRange("Number", 0, -5, 9)) << "a stored default is good";
  EXPECT_EQ(3, storage.ReadIntRange("Word", 0, 3, 9));
  EXPECT_EQ(2, storage.ReadInt("More"));
  EXPECT_FALSE(storage.SectionExists("B"));
}

TEST_F(Settings, TextsOfAnyKindSurvive) {
  // These hold what the format itself uses or could strip: line breaks, bars, brackets, equals
  // signs, outer spaces, a byte order mark, and a character outside the basic plane.
  const std::u16string texts[] = {u"😀 été", u"deux\r\nlignes", u"\r\n", u"a||b",      u"a|\r\n|b",
                                  u"|||",   u"[x]\r\n",        u" = ",  u"\uFEFFbom", u"fin |\r\n\r\n"};
  TSettingsStorage file;
  file.OpenSection("Texts");
  for (size_t i = 0; i < std::size(texts); ++i) file.WriteText("Text" + std::to_string(i), texts[i]);
  file.SaveToFile(File("a.ini"));
  TSettingsStorage read(File("a.ini"));
  read.OpenSection("Texts");
  for (size_t i = 0; i < std::size(texts); ++i) EXPECT_EQ(texts[i], read.ReadText("Text" + std::to_string(i))) << i;
}

// Everything changed, written, read by a new start, written again.
TEST_F(Settings, WrittenAgainTheyDifferInTheRunCountOnly) {
  std::ofstream(home_ + "/lettre \U0001F600.rtf") << "x";
  const std::u16string document = File("lettre 😀.rtf");
  GetOptionsHolder().Load({1920, 1080});
  GeneralOptions.Histories = 7;
  LastChoices.FileDlgWidth = 50;
  LastChoices.SaveSelAsFmt = dfDOCX;
  GeneralOptions.FontSizes = {20, 24};
  LastChoices.OptMsgAnswers[3] = 6;
  GeneralOptions.UsrName = u"Zoé 😀";
  LastChoices.DropCapProps = {2, 4, 1};
  ViewOptions.BoardMode = 2;
  ViewOptions.CurrentPanes[0] = 9;
  ViewOptions.CurrentPanes[1] = 2;
  ViewOptions.SecondBoardPanes = 1 << 2 | 1 << 5;
  EditOptions.HLinkFormat[cpColor] = 0x123456;
  EnvelopeOptions.RetAddr = u"Zoé Petit\r\n3, rue des Lilas\r\n75000 Paris";
  FindReplaceOptions.Find = {u"a||b", u"\r\n"};
  RecentDocsList.AddToTop(document);
  ColorModes().Modes[1].InterfaceColor = 0x302010;
  ColorPalette = {AutoColor};
  CustomColors[2] = 0xFF;
  DateTimeFormats.GetLangInfo(1033).Overrides[4] = u"yyyy";
  OverusedWords.GetLangData(12).CustomForms.SetText(u"faire,fais\r\ndire,dit");
  // The length is given because the leading zero byte would otherwise end the text at once.
  EbookMetaList[document] = std::string("\0meta", 5);
  WritingDataList[document] = {60, 200, DateToDayNumber(GetLocalTime())};
  ReadableCopyList[document] = document;
  RefusedLanguageList[document] = 1033;
  GetOptionsHolder().Save();
  const std::string first = LoadFileBytes(GetSettingsFilePath());

  Restart();
  GetOptionsHolder().Load({1920, 1080});
  EXPECT_EQ(1, GeneralOptions.RunCount);
  EXPECT_EQ(7, GeneralOptions.Histories);
  EXPECT_EQ(u"Zoé 😀", GeneralOptions.UsrName);
  EXPECT_EQ(9, ViewOptions.CurrentPanes[0]);
  EXPECT_EQ(1 << 2 | 1 << 5, ViewOptions.SecondBoardPanes);
  EXPECT_EQ(u"Zoé Petit\r\n3, rue des Lilas\r\n75000 Paris", EnvelopeOptions.RetAddr);
  EXPECT_EQ((std::vector<std::u16string>{u"a||b", u"\r\n"}), FindReplaceOptions.Find);
  ASSERT_EQ(1, RecentDocsList.Count());
  EXPECT_EQ(document, RecentDocsList[0]);
  EXPECT_EQ(1u, ColorPalette.size());
  EXPECT_EQ(std::string("\0meta", 5), EbookMetaList[document]);
  EXPECT_EQ(200, WritingDataList[document].Characters);
  EXPECT_EQ(document, ReadableCopyList[document]);
  EXPECT_EQ(1033, RefusedLanguageList[document]);
  EXPECT_EQ(2u, OverusedWords.GetLangData(12).CustomForms.Lines.size());
  GetOptionsHolder().Save();
  // Comparing whole files also covers values without an expectation of their own above, such as
  // DropCapProps or HLinkFormat.
  EXPECT_EQ(WithoutRunCount(first), WithoutRunCount(LoadFileBytes(GetSettingsFilePath())));
}

TEST_F(Settings, DatesAreWrittenAsUsualInTheirLanguage) {
  const SYSTEMTIME day = {.wYear = 2026, .wMonth = 12, .wDayOfWeek = 2, .wDay = 29};
  for (const auto& [language, expected] : {std::pair(1031, "29. Dezember 2026 29 Dez. 26"),
                                           {3082, "29 de diciembre de 2026 29 dic. 26"},
                                           {1040, "29 dicembre 2026 29 dic. 26"},
                                           {1038, "2026. december 29. 29 dec. 26"}}) {
    const TLangDateTimeFormatInfo formats(language);
    std::u16string text;
    for (const int index : {formats.DefDateFmt, 7})
      text += GetDateTimeFormatW(static_cast<LCID>(language), day, formats.GetFormat(index)) + u" ";
    EXPECT_EQ(WideToUtf8(text), std::string(expected) + " ");
  }
}

TEST_F(Settings, NonsenseBecomesSense) {
  std::filesystem::create_directories(home_ + "/.config/veltrano");
  std::ofstream(home_ + "/.config/veltrano/Veltrano.ini")
      << "[General]\nLastRunVer=40309004\nFontSizes=000000000800000008000000\nOptMsg=03063c01\nSaveSelAsFmt=ODT\n"
         "InsSymbol_Char=10\n[Print]\nBookletSize=30\n[View]\nDefZoom=5\nSpotlightH=10\nDisCBTabs="
      << AllPanes << "\n";
  GetOptionsHolder().Load({1024, 768});
  // The list holds the numbers 0, 8 and 8, lowest byte first; the zero and the repetition are
  // dropped.
  EXPECT_EQ(std::vector<int32_t>{8}, GeneralOptions.FontSizes);
  EXPECT_EQ(6, LastChoices.OptMsgAnswers[3]);
  EXPECT_EQ(dfRTF, LastChoices.SaveSelAsFmt);
  // Unusable numbers are replaced: a control character by a space, a booklet size of 30 by 28, a
  // multiple of four, and too small a zoom or spotlight height by 0.
  EXPECT_EQ(32, LastChoices.InsSymbol_Char);
  EXPECT_EQ(28, PrintOptions.BookletSize);
  EXPECT_EQ(0, ViewOptions.DefZoom);
  EXPECT_EQ(0, ViewOptions.SpotlightH);
  EXPECT_EQ(AllPanes & ~1, ViewOptions.DisabledPanes) << "one pane is always there";
}

TEST_F(Settings, OldLayoutIsRead) {
  TSettingsStorage storage;
  storage.Parse(
      "[Internal]\nLastRunVer=40200003\nRunCount=12\n[Long]\nCount=2\n0=ab\n1=cd\n[Recent]\nCount=2\nA=/x\nB=/y");
  storage.OpenSection("Internal");
  EXPECT_TRUE(storage.HasOldLayout());
  // The numbered pieces ab and cd are joined into one string.
  EXPECT_EQ("abcd", storage.ReadLongString("Long"));
  EXPECT_EQ(12, storage.ReadInt("RunCount")) << "the section stays open";
  RecentDocsList.Load("Recent", storage);
  EXPECT_EQ("/x\r\n/y", RecentDocsList.GetText());
}

// A disk that is full after a few bytes, and a process killed in the middle of a save.
TEST_F(Settings, AFailedSaveLeavesTheOldFileWhole) {
  GetOptionsHolder().Load({1024, 768});
  GetOptionsHolder().Save();
  const std::string before = LoadFileBytes(GetSettingsFilePath());
  ASSERT_FALSE(before.empty());
  GeneralOptions.UsrName.assign(100000, u'x');

  // A child takes the limit, since an ordinary process cannot raise a lowered hard limit again.
  const pid_t full = fork();
  if (full == 0) {
    // With SIGXFSZ ignored, a write past the limit fails with an error, as on a full disk, instead
    // of ending the process.
    signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{5000, 5000};
    setrlimit(RLIMIT_FSIZE, &limit);
    try {
      GetOptionsHolder().Save();
    } catch (const EAbort&) {
      // _exit leaves without running the fixture's destructor, which would remove the home the
      // parent still needs.
      _exit(7);
    }
    _exit(0);
  }
  int status = 0;
  waitpid(full, &status, 0);
  EXPECT_EQ(7, WEXITSTATUS(status)) << "the failure is reported";
  EXPECT_EQ(before, LoadFileBytes(GetSettingsFilePath()));

  // Here the signal keeps its default action, so the child dies while saving and cannot clean up;
  // the settings file must be whole even then.
  const pid_t killed = fork();
  if (killed == 0) {
    const rlimit limit{5000, 5000};
    setrlimit(RLIMIT_FSIZE, &limit);  // the signal ends the process at that byte
    GetOptionsHolder().Save();
    _exit(0);
  }
  waitpid(killed, &status, 0);
  EXPECT_TRUE(WIFSIGNALED(status));
  EXPECT_EQ(before, LoadFileBytes(GetSettingsFilePath()));
}

// Two windows were open, and one is closed after the other.
TEST_F(Settings, EachRunWritesWhatItHasChanged) {
  // The child inherits the loaded options and the starting state set by begin, changes its own
  // copy and saves to the shared file. The parent's memory keeps the older values, as another open
  // window would. Waiting for the child makes the order certain: it saves first.
  const auto change = [&](void (*changes)()) {  // in a run of its own
    const pid_t run = fork();
    if (run == 0) {
      changes();
      GetOptionsHolder().Save();
      _exit(0);
    }
    waitpid(run, nullptr, 0);
  };
  // Begin comes after Load, so that the values just read are what later changes are measured
  // against.
  const auto begin = [&] {
    Restart();
    GetOptionsHolder().Load({1920, 1080});
    GetOptionsHolder().Begin();
  };
  begin();
  RecentDocsList.AddToTop(u"/vieux");
  FindReplaceOptions.Find = {u"vieux"};
  GetOptionsHolder().Save();

  begin();
  change([] {
    GeneralOptions.Histories = 7;
    GeneralOptions.UsrName = u"Zoé";
    // Each run sets a different bit of the same field, to show that flags are merged bit by bit.
    GeneralOptions.FlagsDOff |= goCalculatorReplaces;
    EditOptions.Flags &= ~uint32_t{eoDragDrop};
    RecentDocsList.AddToTop(u"/autre");
    FindReplaceOptions.Find = {u"autre", u"vieux"};
    WritingDataList[u"Pique-notes"] = {60, 200, DateToDayNumber(GetLocalTime())};
  });
  GeneralOptions.UsrName = u"Ève";
  GeneralOptions.FlagsDOff |= goOnePageColumn;
  EditOptions.Flags |= eoExactOccurrences;
  RecentDocsList.AddToTop(u"/ici");
  // The second save must neither undo what the first merged nor add entries twice.
  for (int i = 0; i < 2; i++) GetOptionsHolder().Save();  // as at the end of a session

  begin();
  EXPECT_EQ(GeneralOptions.Histories, 7);
  EXPECT_EQ(GeneralOptions.UsrName, u"Ève") << "both changed it, this one later";
  EXPECT_EQ(GeneralOptions.FlagsDOff, goCalculatorReplaces | goOnePageColumn);
  EXPECT_EQ(EditOptions.Flags, (TEditOptions().Flags | eoExactOccurrences) & ~uint32_t{eoDragDrop});
  // The new entries of both runs stand above the common one, with that of the later save on top.
  EXPECT_EQ(RecentDocsList.GetText(), "/ici\r\n/autre\r\n/vieux");
  // The parent left Find alone, so the child's list is taken whole.
  EXPECT_EQ(FindReplaceOptions.Find, (std::vector<std::u16string>{u"autre", u"vieux"}));
  EXPECT_EQ(WritingDataList[u"Pique-notes"].Characters, 200);
  // A return to the default and an emptied list are changes too; the parent's save must not bring
  // the old values back.
  change([] {
    GeneralOptions.Histories = TGeneralOptions().Histories;
    RecentDocsList.Clear();
  });
  GetOptionsHolder().Save();
  begin();
  EXPECT_EQ(GeneralOptions.Histories, TGeneralOptions().Histories);
  EXPECT_EQ(RecentDocsList.Count(), 0);
  EXPECT_EQ(std::filesystem::status(home_ + "/.config/veltrano/Veltrano.ini").permissions(),
            std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
}

TEST_F(Settings, RecentListsKeepTheirOrder) {
  TFileList files(TFileList::Files);
  for (const char* path : {"/a", "/b", "/c", "/a"}) files.AddToTop(Utf8ToWide(path));
  EXPECT_EQ("/a\r\n/c\r\n/b", files.GetText());
  files.AddToTop(u"/A");
  EXPECT_EQ(4, files.Count()) << "names that differ in case are two files";
  TFileList folders(TFileList::Folders);
  folders.Locked = true;
  folders.AddToTop(u"/x");
  EXPECT_EQ(0, folders.Count());
}

TEST_F(Settings, LanguagesLastUsedComeFirst) {
  // The history has to be in storage before the manager is constructed, which reads it.
  GetOptionsHolder().GetStorage().Parse("[LangHistory]\nCount=2\nA=1036\nB=1033\n");
  TLangManager manager;
  EXPECT_EQ((std::vector<int32_t>{1036, 1033}), manager.History);
  // Ten new languages join the two old ones; the list keeps eight, with 1049 first, and NoProofing
  // is not taken in.
  for (int32_t id = 1040; id < 1050; ++id) manager.AddToHistory(id);
  manager.AddToHistory(NoProofing);
  EXPECT_EQ(8u, manager.History.size());
  EXPECT_EQ(1049, manager.History[0]);
  TStringList list;
  manager.FillLanguageList(list, true, 9999);
  // Entries 0 to 7 are the history, so NoProofing follows at 8; the unknown 9999 gets a made-up
  // name at the end.
  EXPECT_EQ(NoProofing, list.GetObject(8));
  EXPECT_EQ("<Autre langue (ID: 9999)>", list.Get(list.Count() - 1));
  const TStringList& all = manager.GetLanguages();
  for (const std::string name : {"Russe (Russie)", "Portugais (Portugal)", "Anglais (États-Unis)"}) {
    // The entry before must begin with another language name, which makes each of these the first
    // of its language. Position 0 would leave nothing to compare.
    const int at = all.IndexOf(name);
    ASSERT_GT(at, 0);
    EXPECT_NE(name.substr(0, name.find(' ')), all.Get(at - 1).substr(0, name.find(' ')));
  }
}

TEST_F(Settings, MainWindowComesBackOnScreen) {
  GetOptionsHolder().GetStorage().Parse(
      "[MainWnd]\nState=1\nx_1200x900=5000\ny_1200x900=0\ncx_1200x900=800\ncy_1200x900=600\n");
  // The keys carry the screen size, 1200x900. The stored span from 5000 to 5800 lies within the
  // second monitor, so the position is kept.
  const auto there = ReadMainWindowPlacement({1200, 900}, {{0, 0, 1200, 900}, {4800, 0, 6000, 900}});
  EXPECT_EQ((RECT{5000, 0, 5800, 600}), there.Bounds);
  EXPECT_EQ(0, there.State) << "never minimized";
  // Without that monitor the window keeps its 800 by 600 and is centred: (1200 - 800) / 2 = 200
  // and (900 - 600) / 2 = 150.
  const auto gone = ReadMainWindowPlacement({1200, 900}, {{0, 0, 1200, 900}});
  EXPECT_EQ((RECT{200, 150, 1000, 750}), gone.Bounds);
}

TEST(CommandLine, FilesAndSwitchesAreToldApart) {
  // The word after -sfn is not a document, the last word after -pt is the printer, and a path with
  // .. is resolved.
  const struct {
    std::vector<std::u16string> Words, Files;
    TLaunchMode Mode;
  } cases[] = {{{u"-sfn", u"/a.ini", u"/b.rtf"}, {u"/b.rtf"}, lmOpenFiles},
               {{u"-Print", u"/b.rtf", u"/tmp/../c.rtf"}, {u"/b.rtf", u"/c.rtf"}, lmPrintFiles},
               {{u"-pt", u"/b.rtf", u"Imprimante"}, {u"/b.rtf"}, lmPrintFiles},
               {{u"-dss", u"-pt", u"/b.rtf", u"Imprimante"}, {u"/b.rtf"}, lmPrintFiles},
               {{u"-unknown"}, {}, lmNoFiles}};
  for (const auto& [words, files, mode] : cases) {
    CmdArgs = words;
    const TCommandLine line = ParseCommandLine();
    EXPECT_EQ(files, line.Files);
    EXPECT_EQ(mode, line.Mode);
    EXPECT_EQ(line.PrintTo ? u"Imprimante" : u"", line.Printer);
  }
  CmdArgs.clear();
}

TEST(SystemData, RecordsSurviveStrayBytesAndChanges) {
  // A record is a tag, a length and that many bytes, here 4 + 4 + 4 = 12. The eight bytes behind
  // it form no valid record, and Validate cuts them off.
  TSysData data;
  data.AppendDWord(0x106);
  data.AppendDWord(4);
  data.AppendString("abcd");
  data.AppendString("12345678");
  data.Validate();
  EXPECT_EQ(12, data.Length());
  EXPECT_EQ("abcd", data.ReadRecord(sdUserFolder)) << "only the low byte of a tag counts";
  data.WriteRecord(sdInterfaceScale, "175");
  EXPECT_EQ(100, data.GetInterfaceScale());
  data.WriteRecord(sdInterfaceScale, "125");
  data.WriteRecord(sdUserFolder, "longer");
  EXPECT_EQ(125, data.GetInterfaceScale());
  EXPECT_EQ("longer", data.ReadRecord(sdUserFolder));
  // Losing one byte damages the last record, the user folder; Validate drops it and keeps the
  // scale before it.
  data.SetLength(data.Length() - 1);
  data.Validate();
  EXPECT_EQ("", data.ReadRecord(sdUserFolder));
  EXPECT_EQ(125, data.GetInterfaceScale());
}

}  // namespace
