// From the print dialog to the jobs that a real print server gets.
#include "document/model/StateFlags.h"
#include "document/printing/PrintJob.h"
#include "editing/pages/Envelopes.h"
#include "formats/Document.h"
#include "formats/addresses/EnvelopeStyles.h"
#include "foundation/settings/ToolOptions.h"
#include "tests/framework/Program.h"
#include "tests/helpers/PrintServer.h"
#include "ui/dialogs/Dialogs.h"

namespace {

using TTexts = std::vector<std::string>;
// Sizes in twips, 1440 to the inch: 11905 is 210 mm, so the height of A5 is the width of A4.
constexpr const char *A4 = R"(\pgwsxn11905\pghsxn16838)", *A5 = R"(\pgwsxn8391\pghsxn11905)";

// The printing library keeps its first server, so each process has one.
class PrintersTest : public FrameworkTest {
 protected:
  static void SetUpTestSuite() { Server = std::make_unique<TPrintServer>(); }
  static void TearDownTestSuite() { Server.reset(); }
  // Options and server outlive a single test. Taking the jobs and dropping them keeps what an
  // earlier test printed out of the next comparison.
  void SetUp() override {
    PrintOptions = {};
    Server->TakeJobs();
  }
  // A step that is still waiting belongs to a window that never opened, so each expected dialog is
  // also a check.
  void TearDown() override { EXPECT_FALSE(User.StepsLeft()); }

  // Writes each page's number as its text, so the text of a job tells which pages it holds and in
  // what order. Three pages become "1\page 2\page 3"; the blank before the 1 ends the last control
  // word of the setup.
  static std::unique_ptr<TDoc> Pages(int count, const std::string& setup = A4) {
    std::string rtf = R"({\rtf1)" + setup + " 1";
    for (int page = 2; page <= count; page++) rtf += R"(\page )" + std::to_string(page);
    auto doc = std::make_unique<TDoc>();
    EXPECT_TRUE(doc->LoadBytes(rtf + R"(\par})"));
    return doc;
  }
  // Makes one text per job, the pages and then the values of the options asked for, as in "5 3 1,
  // one-sided". The jobs are taken from the server, so a second call sees just those that came
  // since.
  static TTexts Jobs(const std::vector<std::string>& options = {}) {
    TTexts jobs;
    for (const auto& job : Server->TakeJobs()) {
      jobs.push_back(job.Pages);
      for (const std::string& option : options) jobs.back() += ", " + job.Option(option);
    }
    return jobs;
  }

  // The next window shows this text, and gets these keys. A letter is pressed with Alt.
  void In(const std::string& text, const std::vector<int>& keys) {
    // The step runs after this method has returned, when a window is open, so the text and the
    // keys are captured by copy.
    User.Later([=, this] {
      std::string shown = App->ActiveForm->GetCaption();
      for (TComponent* part : App->ActiveForm->GetOwned()) {
        if (auto* control = dynamic_cast<TControl*>(part)) shown += "\n" + control->GetCaption();
      }
      EXPECT_NE(shown.find(text), std::string::npos) << text << " in " << shown;
      for (const int key : keys) User.Key(key, key >= 'A' && key <= 'Z' ? KeyModifiers::Alt : KeyModifiers::None);
    });
  }
  // In the list "duplex" comes first, then "PDF", then the printer that writes a file.
  void InPrintDialog(int printer, std::vector<int> keys) {
    // Both insertions are at the front, so the later one is pressed first. For printer 1 the keys
    // are Alt+N, Home, Down, and then those of the caller.
    keys.insert(keys.begin(), static_cast<size_t>(printer), VK_DOWN);
    keys.insert(keys.begin(), {'N', VK_HOME});
    In("Imprimer", keys);
  }

  static inline std::unique_ptr<TPrintServer> Server;
};

TEST_F(PrintersTest, TheFirstJobByHandAsksAboutThePrinter) {
  const auto doc = Pages(5);
  InPrintDialog(1, {'O', VK_RETURN});
  In("pour l'imprimante \"PDF\"", {VK_RETURN});
  In("Ceci n'est pas une imprimante duplex", {VK_ESCAPE});
  In("Imprimer", {VK_ESCAPE});
  PrintWithDialog(*doc);
  EXPECT_EQ(PrintOptions.DuplexInfo, "");

  // The Escape above led back to the print dialog and left no answers, so the questions start
  // again here. Five pages need three sheets, hence the 3 that the guide tells the user to put
  // back.
  InPrintDialog(1, {'O', VK_RETURN});
  In("dépendent de l'imprimante", {VK_RETURN});
  In("Ceci n'est pas", {VK_RETURN});
  In("sur le recto des feuilles provenant", {VK_UP, VK_RETURN});
  In("face imprimée vers le HAUT", {VK_UP, VK_RETURN});
  In("placer 3 feuille(s)", {VK_RETURN});
  In("dirigé vers le HAUT", {VK_RETURN});
  PrintWithDialog(*doc);
  EXPECT_EQ(PrintOptions.DuplexInfo, "PDF||003");
  // The "-" is the empty back of the third sheet. It keeps both jobs in step: 5 has nothing behind
  // it, 3 has 4 and 1 has 2. Both are sent as one-sided in normal order, since the order is
  // already in the pages. The list is complete, so the cancelled attempt sent nothing.
  EXPECT_EQ(Jobs({"sides", "outputorder", "print-scaling"}),
            (TTexts{"- 4 2, one-sided, normal, none", "5 3 1, one-sided, normal, none"}));

  // With the answers stored for this printer the questions are skipped. Escape at the second
  // message comes after the fronts were sent, so that one job remains and the backs are not
  // printed.
  PrintOptions.DuplexInfo = "PDF||000";
  InPrintDialog(1, {VK_RETURN});
  In("placer 3 feuille(s)", {VK_RETURN});
  In("dirigé vers le BAS", {VK_ESCAPE});
  PrintWithDialog(*doc);
  EXPECT_EQ(Jobs(), TTexts{"5 3 1"});

  PrintOptions.DuplexInfo = "PDF||100";
  InPrintDialog(1, {VK_RETURN});
  In("ne propose pas l'impression automatique", {VK_RETURN});
  In("Imprimer", {VK_ESCAPE});
  PrintWithDialog(*doc);
  EXPECT_EQ(Jobs(), TTexts{});
}

TEST_F(PrintersTest, TheEdgeFollowsBindingAndOrientation) {
  const std::string landscape = R"(\pgwsxn16838\pghsxn11905\lndscpsxn)";
  // The first tuple is spelled out because the type of the list is deduced from it. Turning the
  // paper and changing the binding each swap the edge, so doing both gives the long edge again.
  for (const auto& [setup, binding, sides] : {std::tuple(std::string(A4), bnBook, "long"),
                                              {A4, bnTablet, "short"},
                                              {landscape, bnBook, "short"},
                                              {landscape, bnTablet, "long"}}) {
    PrintDocument(*Pages(2, setup), {.Printer = u"duplex", .TwoSided = true, .Duplex = {true, binding}});
    EXPECT_EQ(Jobs({"sides"}), TTexts{"1 2, two-sided-" + std::string(sides) + "-edge"});
  }
  PrintDocument(*Pages(1), {.Printer = u"duplex", .PagesPerSide = 2, .Duplex = {true, bnTablet}, .Booklet = true});
  PrintDocument(*Pages(1), {.Printer = u"duplex", .Duplex = {true}});
  PrintDocument(*Pages(1), {.Printer = u"duplex", .QueueChoosesSides = true});
  // Duplex settings without TwoSided give one-sided. QueueChoosesSides sends no "sides" at all,
  // which shows as nothing behind the comma.
  EXPECT_EQ(Jobs({"sides"}), (TTexts{"1, two-sided-short-edge", "1, one-sided", "1, "}));
}

TEST_F(PrintersTest, UnusualPaperIsAskedAboutAndEachPaperIsAJob) {
  PrintOptions.DuplexInfo = "duplex||100";
  InPrintDialog(0, {'O', VK_RETURN});
  In("taille exacte des feuilles", {'N'});
  In("Imprimer", {VK_ESCAPE});  // the list of papers is open
  In("Imprimer", {VK_ESCAPE});
  PrintWithDialog(*Pages(2, A5));

  // The setup holds two whole sections, and the 1 from Pages lands in the third. The two A4
  // sections are not joined across the A5 one, which would change the order of the pages.
  PrintDocument(*Pages(1, A4 + std::string(R"( a\sect\sectd)") + A5 + R"( b\sect\sectd)" + A4), {.Printer = u"duplex"});
  EXPECT_EQ(Jobs({"media"}), (TTexts{"a, A4", "b, A5", "1, A4"}));
}

TEST_F(PrintersTest, MarginsInTheBorderShrinkTheSheet) {
  const auto doc = Pages(2, A4 + std::string(R"(\marglsxn283)"));
  const auto firstWordAt = [] {  // millimetres from the left
    // The boxes are in points, 72 to the inch. The 6 skips xMin=" itself, and stod stops at the
    // closing quote: 28.35 points are 10 mm.
    const std::string boxes = TPrintServer::Run("pdftotext -bbox " + Server->TakeJobs().at(0).File + " -");
    return std::stod(boxes.substr(boxes.find("xMin=\"") + 6)) * 25.4 / 72;
  };
  // The left margin of 283 twips is 5 mm. Answering N leaves the word there, while O moves it to
  // about 10 mm.
  for (const auto& [answer, place] : {std::pair('O', 10.1), {'N', 5}}) {
    InPrintDialog(1, {VK_RETURN});
    In("Les marges de la section 1", {answer});
    PrintWithDialog(*doc);
    EXPECT_NEAR(firstWordAt(), place, 0.2);
  }
  InPrintDialog(1, {'F', VK_DOWN, VK_RETURN});
  In("Une ou plusieurs marges", {'O'});
  PrintWithDialog(*doc);
  EXPECT_NEAR(firstWordAt(), 10.15, 0.25);
  InPrintDialog(1, {VK_RETURN});
  In("Les marges", {VK_ESCAPE});
  PrintWithDialog(*doc);
  EXPECT_EQ(Jobs(), TTexts{});
}

TEST_F(PrintersTest, AnEnvelopeIsPrintedAsItIs) {
  const TStyleList sheet = LoadEnvelopeStyles();
  TDoc envelope;
  MakeLoneEnvelope(envelope, {u"Marie Durand"}, sheet);
  InPrintDialog(1, {VK_RETURN});  // and nothing is asked about its margins of 0
  PrintWithDialog(envelope);
  EXPECT_EQ(Jobs(), TTexts{"Marie Durand"});
}

TEST_F(PrintersTest, AJobThatIsNotTakenIsAnError) {
  const auto doc = Pages(1);
  TPrintServer::Run("cupsreject duplex");
  EXPECT_ANY_THROW(PrintDocument(*doc, {.Printer = u"duplex"}));
  // The server is shared by the whole suite, so the queue must accept jobs again before the next
  // step.
  TPrintServer::Run("cupsaccept duplex");
  EXPECT_ANY_THROW(PrintDocument(*doc, {.Printer = u"partie"}));
  // A stopped process keeps its connections but answers nothing, so the wait has to end by
  // SpoolerPatience. The server must be continued afterwards, or whatever uses it next would hang.
  kill(Server->Process, SIGSTOP);
  SpoolerPatience = std::chrono::milliseconds(500);
  EXPECT_ANY_THROW(PrintDocument(*doc, {.Printer = u"duplex"}));
  kill(Server->Process, SIGCONT);
  // Printing changes the resolution and the state of the document for a while. Both must be back
  // after the three failures, although each left by an exception.
  EXPECT_EQ(doc->DpiX, 96);
  EXPECT_FALSE(doc->StateFlags[sfPrinting]);
}

}  // namespace
