// Documents on paper: the order of the sides, the places of pages on sheets, and PDF files read by other programs.
#include <gtest/gtest.h>

#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "document/printing/PrintJob.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// Returns what the command prints. If it cannot be started the text is empty, so the expectations
// that look for something in it fail.
std::string Output(const std::string& command) {
  std::string text;
  FILE* pipe = popen(command.c_str(), "r");
  // fgetc returns an int so that EOF stays apart from a byte of 0xFF.
  for (int c; pipe && (c = fgetc(pipe)) != EOF;) text += static_cast<char>(c);
  if (pipe) pclose(pipe);
  return text;
}

// "1 2 | 3 -": pages from 1, "-" for an empty cell or side; a line for each pass.
std::string Order(const TPrintSetup& setup, int count, int columns = 1) {
  std::string text;
  for (const TPrintPass& pass : PlanPasses(setup, count, columns)) {
    if (!text.empty()) text += "\n";
    for (size_t i = 0; i < pass.Sides.size(); i++) {
      if (i > 0) text += " |";
      if (pass.Sides[i].Cells.empty()) text += " -";
      // Cells count pages from 0; a number from `count` on stands for a place without a page.
      for (const int cell : pass.Sides[i].Cells) text += cell < count ? " " + std::to_string(cell + 1) : " -";
    }
  }
  return text;
}

struct TPdf {
  // The process id keeps test programs that run side by side from writing to the same file.
  std::filesystem::path File =
      std::filesystem::temp_directory_path() / ("document-" + std::to_string(getpid()) + ".pdf");
  // Runs also when an ASSERT leaves the test early; a file that was never written is no error
  // here.
  ~TPdf() { std::filesystem::remove(File); }
  std::string Read(const std::string& tool, const std::string& behind = "") const {
    return Output(tool + " " + File.string() + " " + behind);
  }
};

}  // namespace

TEST(Printing, OrderOfSides) {
  EXPECT_EQ(Order({.Copies = 2}, 3), " 1 | 2 | 3 | 1 | 2 | 3");
  EXPECT_EQ(Order({.Copies = 2, .Collate = false}, 3), " 1 | 1 | 2 | 2 | 3 | 3");
  EXPECT_EQ(Order({.PagesPerSide = 4}, 6), " 1 2 3 4 | 5 6");
  // Two passes by hand for five pages, one string for each feed code. In all four the second pass
  // runs from the last sheet to the first; codes 2 and 3 begin with the even pages. The "-" is the
  // empty back of page 5, which keeps both passes at three sheets.
  const char* byHand[] = {" 5 | 3 | 1\n - | 4 | 2", " 1 | 3 | 5\n - | 4 | 2", " 2 | 4 | -\n 5 | 3 | 1",
                          " - | 4 | 2\n 5 | 3 | 1"};
  for (uint8_t code = 0; code < 4; code++) {
    EXPECT_EQ(Order({.TwoSided = true, .Duplex = {.FeedCode = code}}, 5), byHand[code]);
  }
  EXPECT_EQ(Order({.TwoSided = true, .Duplex = {.FeedCode = 1}}, 4), " 1 | 3\n 4 | 2");
  // Without collating it is the sheet that is repeated, not the side: 1 and 2 come twice before 3
  // with its empty back.
  EXPECT_EQ(Order({.Copies = 2, .Collate = false, .TwoSided = true, .Duplex = {true}}, 3),
            " 1 | 2 | 1 | 2 | 3 | - | 3 | -");
  // A single page needs no back, so there is no second pass.
  EXPECT_EQ(Order({.TwoSided = true}, 1), " 1");
  const TPrintSetup booklet{.PagesPerSide = 4, .TwoSided = true, .Duplex = {true}, .Booklet = true};
  // Neighbouring pages add up to 9, one more than there are pages: 8 and 1, 6 and 3, and on the
  // back 2 and 7, 4 and 5.
  EXPECT_EQ(Order(booklet, 8, 2), " 8 1 6 3 | 2 7 4 5");
}

// The sheets come out in reverse, but what stands together on a sheet stays: 1 and 2 still share a
// side, and 3 keeps the front of its sheet with the empty back printed before it.
TEST(Printing, InReverseOrderPagesStandOnTheirSheetsAsEver) {
  EXPECT_EQ(Order({.Reverse = true}, 3), " 3 | 2 | 1");
  EXPECT_EQ(Order({.Reverse = true, .PagesPerSide = 2}, 3, 2), " 3 | 1 2");
  EXPECT_EQ(Order({.Reverse = true, .TwoSided = true, .Duplex = {true}}, 3), " - | 3 | 2 | 1");
  // TwoSided is not set, yet the booklet gets its backs.
  const TPrintSetup booklet{.Reverse = true, .PagesPerSide = 2, .Duplex = {true}, .Booklet = true};
  EXPECT_EQ(Order(booklet, 8, 2), " 4 5 | 6 3 | 2 7 | 8 1");
}

TEST(Printing, ABookletHoldsEveryPageOnce) {
  for (const auto& [perSide, columns] : {std::pair(2, 2), {4, 2}, {8, 4}, {16, 4}}) {
    for (int count = 2; count <= 140; count++) {
      // Once with a small size that 140 pages exceed many times, and once with the largest int,
      // which must not overflow on the way.
      for (const int size : {8, INT_MAX}) {
        const std::vector<int> cells = BuildBookletCells(count, perSide, columns, size);
        for (int page = 0; page < count; page++)
          ASSERT_EQ(std::ranges::count(cells, page), 1) << perSide << " " << count;
      }
    }
  }
}

TEST(Printing, WhatIsKnownOfPrintersIsKeptInOneLine) {
  // Names and codes take turns. "seule" has no code and counts as unknown; "907" and "1" cannot be
  // read as codes, but their printers are known, with the default values.
  std::string list = "seule||laser||100||cassée||907||courte||1";
  EXPECT_FALSE(FindDuplexInfo(list, u"seule"));
  EXPECT_EQ(FindDuplexInfo(list, u"laser"), TPrinterDuplexInfo{true});
  EXPECT_EQ(FindDuplexInfo(list, u"cassée"), TPrinterDuplexInfo());
  EXPECT_EQ(FindDuplexInfo(list, u"courte"), TPrinterDuplexInfo());
  StoreDuplexInfo(list, u"cassée", {.FeedCode = 3});
  // The new entry goes to the front and replaces the old one of that name. The name without a code
  // is dropped, while "courte" stays with the code it had.
  EXPECT_EQ(list, "cassée||003||laser||100||courte||1");
}

TEST(Printing, PagesAreListedAsReadersCountThem) {
  // Pages are numbered from 0 here, but odd is meant as on paper: 2 and 4 are the third and the
  // fifth page.
  EXPECT_EQ(ListPages({.Pages = {{1, 5}}, .Filter = ppOddPages}, 9), (std::vector<int>{2, 4}));
  // Ranges include both ends and keep their order, and a page asked for twice is listed twice.
  EXPECT_EQ(ListPages({.Pages = {{0, 2}, {1, 1}}}, 9), (std::vector<int>{0, 1, 2, 1}));
  EXPECT_EQ(ListPages({}, 2), (std::vector<int>{0, 1}));
}

TEST(Printing, APdfHoldsTheTextWhereTheScreenShowsIt) {
  TDocView doc;
  TDocBuilder b(doc);
  b.HeaderFooter(hsHeader, u"Titre courant");
  b.Par(u"Premier paragraphe, justifié").Format({{cpBold, 1}}).Par(u"Deuxième en gras");
  b.Pars(60, u"Ligne suivante");
  doc.Props.Title = u"Titre du document";
  const TPdf pdf;
  ASSERT_TRUE(PrintDocument(doc, {.Printer = pdf.File.u16string(), .Title = u"Essai"}));
  EXPECT_NE(pdf.Read("pdfinfo").find("Titre du document"), std::string::npos);
  // The "-" makes pdftotext write to its standard output, where Output can read it.
  const std::string text = pdf.Read("pdftotext -layout", "-");
  EXPECT_LT(text.find("Titre courant"), text.find("Premier paragraphe, justifié"));
  EXPECT_LT(text.find("Premier paragraphe"), text.find("Deuxième en gras"));
  EXPECT_NE(pdf.Read("pdfinfo").find("Pages:           2"), std::string::npos);
  const std::string fonts = pdf.Read("pdffonts");
  EXPECT_NE(fonts.find("+LiberationSerif-Bold"), std::string::npos) << fonts;
  EXPECT_NE(fonts.find("yes yes yes"), std::string::npos) << fonts;  // embedded, a subset, with its characters
  // Whole fonts would take far more room than the subsets of the few letters used.
  EXPECT_LT(std::filesystem::file_size(pdf.File), 30000u);

  // "<word xMin="70.850000" yMin="..." ...>Premier</word>", in points.
  const std::string boxes = pdf.Read("pdftotext -bbox", "-");
  const auto xOf = [&](const std::string& word) {
    // Finds the word and goes back to the last xMin before it, which is its own; 6 is the length
    // of xMin=" with the quote.
    const size_t at = boxes.rfind("xMin=\"", boxes.find(">" + word + "<"));
    return std::atof(boxes.c_str() + at + 6);
  };
  const TLine& line = *doc.Pars[0]->Lines[0];
  EXPECT_NEAR(xOf("Premier"), 1417 / 20.0, 0.2);
  // "justifié" begins at position 20 of the line. Twenty twips are a point, so what the layout
  // says can be compared with the PDF directly.
  EXPECT_NEAR(xOf("justifié"), (1417 + line.GetTwipsX(20)) / 20.0, 0.2);
  // Printing has to give the document back with the resolution of the screen.
  EXPECT_EQ(doc.DpiX, 96);
}

TEST(Printing, APdfHasTheSizeThatWasAskedFor) {
  TDocView doc;
  TDocBuilder(doc).Par(u"Poche");
  doc.Sections[0]->PageSetup = {.Width = 7937, .Height = 12189};  // 14 × 21,5 cm, nearly half a letter
  const TPdf pdf;
  ASSERT_TRUE(PrintDocument(doc, {.Printer = pdf.File.u16string()}));
  // 7937 / 20 = 396.85 and 12189 / 20 = 609.45 points.
  EXPECT_NE(pdf.Read("pdfinfo").find("396.85 x 609.45"), std::string::npos) << pdf.Read("pdfinfo");
}

TEST(Printing, TwoPagesShareALandscapeSheet) {
  TDocView doc;
  TDocBuilder(doc).Pars(80, u"Ligne");
  const TPdf pdf;
  ASSERT_TRUE(PrintDocument(doc, {.Printer = pdf.File.u16string(), .PagesPerSide = 2}));
  const std::string info = pdf.Read("pdfinfo");
  EXPECT_NE(info.find("Pages:           1"), std::string::npos) << info;
  EXPECT_NE(info.find("841.89 x 595.28"), std::string::npos) << info;
}

// Four pages go on an upright sheet, so the landscape one is turned by a quarter. Its two words,
// side by side before, then have the same x and different y.
TEST(Printing, ALandscapePageAmongOthersIsTurnedAndStaysText) {
  TDocView doc;
  TDocBuilder(doc).SectionBreak(sbNextPage, u"Couché debout").Par(u"Droit");
  doc.Sections[0]->PageSetup = {.Width = 16838, .Height = 11906, .Landscape = 1};
  const TPdf pdf;
  ASSERT_TRUE(PrintDocument(doc, {.Printer = pdf.File.u16string(), .PagesPerSide = 4}));
  const std::string boxes = pdf.Read("pdftotext -bbox", "-");
  const auto place = [&](const char* word, const char* side) {
    const size_t at = boxes.rfind(side, boxes.find(">" + std::string(word) + "<"));
    return std::atof(boxes.c_str() + at + 6);
  };
  EXPECT_NEAR(place("Couché", "xMin="), place("debout", "xMin="), 1);
  EXPECT_GT(place("Couché", "yMin="), place("debout", "yMin=") + 10);  // it reads upwards
  // Half the height of the sheet, 842 points.
  EXPECT_LT(place("Couché", "yMin="), 421);                            // in the upper row
}

TEST(Printing, WhatCannotBeWrittenIsAnError) {
  TDocView doc;
  TDocBuilder(doc).Par(u"Texte");
  EXPECT_ANY_THROW(PrintDocument(doc, {.Printer = u"/nirgendwo/lettre.pdf"}));
  // The flag must be taken back also when printing ends with an exception.
  EXPECT_FALSE(doc.StateFlags[sfPrinting]);
}
