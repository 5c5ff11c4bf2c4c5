// Many files into one format.
#include "formats/BatchConversion.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "editing/Actions.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// Runs batch conversions over small files and compares the files, failures and remarks they leave.
// A test fills a folder with AddSource, which also lists each file in Work.Sources, then calls
// Convert, and reads the results back through Path or Remarks. Work, Asked and Answer last for the
// whole test, so a second Convert meets the files of the first and goes on counting questions. The
// folder is made before each test and removed after it.
class BatchConversion : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(folder_);
    // The comma counts the question, then returns Answer as it is at that moment, so a test may
    // change it between runs.
    Work.AskReplace = [this](const std::u16string&) { return Asked++, Answer; };
  }
  void TearDown() override { std::filesystem::remove_all(folder_); }

  std::u16string Path(const std::string& name) { return Utf8ToWide(folder_ + name); }
  void AddSource(const std::string& name, std::string_view bytes) {
    const std::u16string& path = Work.Sources.emplace_back(Path(name));
    // Names such as "1993/rapport.txt" need their subfolder before the file can be saved.
    CreateDirectoryW(ExtractFilePath(path));
    SaveFileBytes(path, bytes);
  }
  void Convert(std::string_view format) {
    for (const TBatchFormat& each : GetBatchFormats()) {
      // The id must be one that GetBatchFormats gives, or Work.Format stays as it was.
      if (each.Id == format) Work.Format = each;
    }
    // Tests count Converted after a later run, so results of an earlier one must not remain in it.
    Work.Converted.clear();
    Work.Run();
  }

  // A line for each, with the files that it is about.
  std::string Remarks() const {
    std::string remarks;
    // Losses come before guesses, which is why the code page stands last in the expected remarks.
    for (const auto& list : {Work.Losses, Work.Guesses}) {
      for (const auto& [text, sources] : list) {
        remarks += text + ":";
        // The folder differs from process to process, so expected texts can hold just the file
        // name.
        for (const std::u16string& source : sources) remarks += " " + WideToUtf8(ExtractFileName(source));
        remarks += "\n";
      }
    }
    return remarks;
  }

  TBatchConversion Work;
  int Asked = 0;
  TModalResult Answer = mrNo;

 private:
  // The process id keeps test programs that run at the same time apart. Path merely appends a
  // name, so the slash at the end is needed.
  const std::string folder_ = testing::TempDir() + "batch-" + std::to_string(getpid()) + "/";
};

TEST_F(BatchConversion, NamesItsFailuresAndAsksBeforeItReplaces) {
  AddSource("a.rtf", "{\\rtf1 un}");
  AddSource("abîmé.rtf", "\x01\x02\x03 rien");
  AddSource("a.doc", "{\\rtf1 deux}");
  AddSource("b.rtf", "{\\rtf1 trois}");
  Convert("TXT");
  // a.rtf and a.doc both want a.txt, and the later one gets "a (2).txt".
  EXPECT_EQ(LoadFileBytes(Path("a.txt")) + LoadFileBytes(Path("a (2).txt")) + LoadFileBytes(Path("b.txt")),
            "undeuxtrois");
  ASSERT_EQ(Work.Failures.size(), 1u);
  EXPECT_EQ(Work.Failures[0].Source, Path("abîmé.rtf"));
  // Two sources of one run that want the same name are told apart by a number, without a question.
  EXPECT_EQ(Asked, 0);

  SaveFileBytes(Path("a.txt"), "mien");
  Convert("TXT");
  // All three results of the first run are there already, and each is asked about and refused.
  EXPECT_EQ(Asked, 3);
  EXPECT_EQ(LoadFileBytes(Path("a.txt")), "mien");
  Answer = mrYesToAll;
  // Indexes 0 to 2 go on and b.rtf, the fourth source, is not reached. One of the three is broken,
  // which leaves two converted.
  Work.GoesOn = [](size_t index) { return index < 3; };
  Convert("TXT");
  // One question more than the three before, as the first "yes to all" also covers "a (2).txt".
  EXPECT_EQ(Asked, 4);
  EXPECT_EQ(Work.Converted.size(), 2u);
  EXPECT_EQ(LoadFileBytes(Path("a.txt")), "un");
}

TEST_F(BatchConversion, SaysWhatOpeningAFileAloneWouldSay) {
  AddSource("masqué.rtf", "{\\rtf1 a{\\v b}\\par}");
  // Hidden text and an annotation together put this file under two remarks.
  AddSource("annoté.rtf", "{\\rtf1 a{\\v b}{\\*\\annotation c}\\par}");
  AddSource("coupé.rtf", "{\\rtf1 {\\b a");
  AddSource("mac.rtf", "{\\rtf1 a{\\pict\\macpict 0021}\\par}");
  AddSource("cadre.rtf", "{\\rtf1 a{\\shp{\\*\\shpinst{\\sp{\\sn shapeType}{\\sv 202}}{\\shptxt b\\par}}}\\par}");
  AddSource("trait.rtf", "{\\rtf1 a{\\*\\do\\dpline\\dpptx0\\dppty0\\dpptx3000\\dppty0}\\par}");
  AddSource("lié.rtf", "{\\rtf1 {\\field{\\*\\fldinst INCLUDEPICTURE \"mac.rtf\"}{\\fldrslt x}}\\par}");
  AddSource("objet.rtf", "{\\rtf1 a{\\object{\\result b}}\\par}");
  AddSource("bip.txt", "a\x07");
  AddSource("dos.txt", WideToCodePage(u"Déjà reçu.", 850));
  AddSource("utf.txt", "Déjà reçu.");
  TDoc secret;
  // The document and the known passwords share one password, so that the file can be opened
  // without asking.
  secret.Password = KnownPasswords.ForAll = EncryptString("clé");
  AddSource("journal.cod", secret.WriteBytes(dfCOD));
  {
    const TValueScope<uint8_t> known(LoadSaveOptions.ReuseEncPass, 1);
    Convert("DOCX");
  }
  // These passwords outlive the test and would otherwise be known to the next ones.
  KnownPasswords.ForAll.clear();
  // utf.txt is missing here because UTF-8 text is read without a guess worth a remark.
  EXPECT_EQ(Remarks(),
            "texte masqué devenu visible: masqué.rtf annoté.rtf\n"
            "commentaires ou modifications suivies absents: annoté.rtf\n"
            "fin du fichier manquante: coupé.rtf\n"
            "images dans un format inconnu absentes: mac.rtf\n"
            "zones de texte, traits ou dessins absents, sauf leur texte: cadre.rtf trait.rtf\n"
            "images liées non chargées: lié.rtf\n"
            "dessins, objets ou autres éléments absents ou devenus du texte: objet.rtf\n"
            "caractères qui ne sont pas du texte absents: bip.txt\n"
            "cryptage absent: journal.cod\n"
            "DOS 850 (Europe de l'Ouest): dos.txt\n");
}

TEST_F(BatchConversion, SaysWhatPlainTextLoses) {
  AddSource("simple.rtf", "{\\rtf1 a\\par}");
  AddSource("noté.rtf", "{\\rtf1 a{\\footnote b}\\par}");
  AddSource("gras.rtf", "{\\rtf1 a{\\b b}\\par}");
  Convert("TXT");
  // simple.rtf has nothing that plain text would lose, so it gets no remark.
  EXPECT_EQ(Remarks(), "les notes: noté.rtf\nla mise en forme: gras.rtf\n");
}

TEST_F(BatchConversion, TextsBecomeAllAlike) {
  AddSource("dos.txt", WideToCodePage(u"Déjà\r\nreçu", 850));
  AddSource("mac.txt", WideToCodePage(u"Déjà\rreçu", 10000));
  AddSource("a.rtf", "{\\rtf1 D\\'e9j\\'e0\\par re\\'e7u}");
  Convert("TXT");
  // The first two are sources with the extension .txt themselves, so their results take a number,
  // while a.txt is free.
  for (const char* name : {"dos (2).txt", "mac (2).txt", "a.txt"}) {
    EXPECT_EQ(LoadFileBytes(Path(name)), "Déjà\r\nreçu") << name;
  }
}

TEST_F(BatchConversion, SaysWhyAFileIsNoDocument) {
  struct TPasswords : TFileQuestions {
    // Registers itself for as long as it lives; the destructor takes the pointer back before it
    // would dangle.
    TPasswords() { SetFileQuestions(this); }
    ~TPasswords() override { SetFileQuestions(nullptr); }
    bool AskPassword(std::u16string_view, std::string& password) override { return password = "faux", true; }
  } questions;
  TDoc secret;
  secret.Password = EncryptString("clé");
  AddSource("journal.cod", secret.WriteBytes(dfCOD));
  AddSource("page.doc", "<!DOCTYPE html><p>a</p>");
  AddSource("vieux.doc", "\x1D}\1 Cher\xE5 ami");
  AddSource("perdu.doc", "");
  Convert("RTF");
  std::string reasons;
  // Keeps what follows the last quotation mark, which drops the path. Without one, rfind gives
  // npos, and adding 1 wraps to 0, so the whole reason stays.
  for (const auto& [source, reason] : Work.Failures) reasons += reason.substr(reason.rfind('"') + 1) + "\n";
  EXPECT_EQ(reasons,
            "Mot de passe incorrect.\n"
            " est une page Web : Veltrano ne sait pas l'ouvrir.\n"
            " est endommagé, ou vient d'un autre programme : Veltrano ne sait pas l'ouvrir.\n"
            " est vide.\n");
}

TEST_F(BatchConversion, OpenDocumentsAreConvertedWithTheirUnsavedChanges) {
  AddSource("a.rtf", "{\\rtf1 un}");
  AddSource("b.rtf", "{\\rtf1 deux}");
  TDoc changed;
  ASSERT_TRUE(changed.LoadFile(Path("a.rtf")));
  changed.Do.TypeText(u"vingt et ");
  // b.rtf gets nullptr and is therefore read from disk.
  Work.FindChanged = [&](const std::u16string& source) { return source == changed.FileName ? &changed : nullptr; };
  Convert("TXT");
  EXPECT_EQ(LoadFileBytes(Path("a.txt")) + LoadFileBytes(Path("b.txt")), "vingt et undeux");
  // Converting is not saving: the open document must still count as changed.
  EXPECT_TRUE(changed.Modified);
}

// As on paper. Documents that are open stay as they are.
TEST_F(BatchConversion, TablesOfContentsSuitTheTextOfPagesAndBooks) {
  AddSource("a.rtf", "{\\rtf1{\\field{\\*\\fldinst TOC \\\\u}{\\fldrslt Vieux\\par}}\\pard\\outlinelevel0 Neuf\\par}");
  TDoc open;
  ASSERT_TRUE(open.LoadFile(Path("a.rtf")));
  const TPictureWindow window(open, 200, 150);
  // The first round reads the file, the second takes the open document. The cast gives both list
  // elements one type.
  for (TDoc* changed : {static_cast<TDoc*>(nullptr), &open}) {
    // The second round finds a.htm from the first and has to replace it.
    Answer = mrYesToAll;
    Work.FindChanged = [&](const std::u16string&) { return changed; };
    Convert("HTML");
    const std::string page = LoadFileBytes(Path("a.htm")), text = page.substr(page.find("<body"));
    EXPECT_EQ(text.find("Vieux"), text.npos);
    // First and last place differ only if the heading stands there twice, in the contents and in
    // the text. If it were absent, both would be npos and the check would fail.
    EXPECT_LT(text.find(">Neuf<"), text.rfind(">Neuf<")) << text;
  }
  EXPECT_TRUE(open.Pars[0]->GetText().starts_with(u"Vieux"));
}

TEST_F(BatchConversion, WhatHasTheFormatGetsNoCopyBesideIt) {
  AddSource("a.rtf", "{\\rtf1 un}");
  AddSource("b.doc", "{\\rtf1 deux}");
  // This file does not exist, so despite its extension it counts as a failure and not as
  // unchanged.
  Work.Sources.push_back(Path("absent.rtf"));
  Convert("RTF");
  EXPECT_EQ(Work.Unchanged, std::vector{Path("a.rtf")});
  EXPECT_EQ(Work.Failures.size(), 1u);
  Convert("DOC");
  EXPECT_EQ(Work.Converted.size(), 2u);  // of the second one only the name says so
  // With a folder of its own for the results, even a file that has the format already is written
  // there.
  Work.Folder = Path("sortie");
  Convert("RTF");
  EXPECT_TRUE(GetFileInfo(Path("sortie/a.rtf")).Exists);
}

TEST_F(BatchConversion, KeepsSubfoldersAndTakesNoNameForNothing) {
  // Paths below this folder are repeated in the target, so the two rapport.txt need no numbers.
  Work.SourceFolders = {Path("")};
  Work.Folder = Path("sortie");
  AddSource("1993/rapport.txt", "un");
  AddSource("1994/rapport.txt", "deux");
  // This one fails and must not use up the name note.rtf, which note.doc then gets.
  AddSource("1994/note.rtf", "{\\rt");
  AddSource("1994/note.doc", "un texte de DOS\x1A");
  Convert("RTF");
  EXPECT_EQ(Work.Failures.size(), 1u);
  for (const char* name : {"sortie/1993/rapport.rtf", "sortie/1994/rapport.rtf", "sortie/1994/note.rtf"}) {
    EXPECT_TRUE(GetFileInfo(Path(name)).Exists) << name;
  }
}

TEST_F(BatchConversion, TakesOldNamesAsTheyAre) {
  AddSource("Lettre à M. Dupré", "Monsieur,\r");
  AddSource("Lettre à M.Durand", "{\\rtf1 un}");
  TDoc minutes;
  ASSERT_TRUE(minutes.LoadBytes("{\\rtf1 deux\\par}"));
  AddSource("PV 12.4.95", minutes.WriteBytes(dfDOCX));
  SaveFileBytes(Path("image"), "\x89PNG\r\n");
  // The length is given because the text holds a zero byte, at which it would otherwise end.
  SaveFileBytes(Path("données"), std::string("a\0\1\2", 4));
  SaveFileBytes(Path("page.css"), "p {}");
  std::vector<std::u16string> others, found = FindDocuments(Path(""), others);
  // The comparison below needs one order, so the sources above are added in ascending order of
  // their names.
  std::ranges::sort(found);
  EXPECT_EQ(found, Work.Sources);
  EXPECT_EQ(others.size(), 3u);
  Convert("DOCX");
  // What follows the last dot of these names is no extension, so .docx is added and nothing cut
  // off.
  for (const char* name : {"Lettre à M. Dupré.docx", "Lettre à M.Durand.docx", "PV 12.4.95.docx"}) {
    EXPECT_TRUE(GetFileInfo(Path(name)).Exists) << name;
  }
}

TEST_F(BatchConversion, WritesEveryFormatThatItOffers) {
  AddSource("a.txt", "un");
  Work.Password = EncryptString("secret");
  for (const TBatchFormat& format : GetBatchFormats()) {
    Convert(format.Id);
    EXPECT_EQ(Work.Converted.size(), 1u) << format.Id;
    EXPECT_TRUE(GetFileInfo(Path("a") + format.Extension).Size > 0) << format.Id;
  }
  // The password set above does not keep the text of the page from being readable.
  EXPECT_NE(LoadFileBytes(Path("a.htm")).find(">un<"), std::string::npos);
}

TEST_F(BatchConversion, NeverWritesOverASource) {
  AddSource("a.txt", "texte");
  AddSource("a.rtf", "{\\rtf1 un}");
  AddSource("b.txt", "texte");
  AddSource("b.RTF", "{\\rtf1 deux}");  // the same as b.rtf on some disks
  // Even a yes to replacing must not cost a source its contents.
  Answer = mrYes;
  Convert("RTF");
  EXPECT_EQ(Work.Converted.size(), 2u);
  EXPECT_EQ(LoadFileBytes(Path("a.rtf")), "{\\rtf1 un}");
  // b.RTF is a source, so its name is taken in any case of letters, and the result of b.txt goes
  // elsewhere.
  EXPECT_FALSE(GetFileInfo(Path("b.rtf")).Exists);
}

}  // namespace
