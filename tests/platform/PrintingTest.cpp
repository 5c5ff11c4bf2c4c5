// Pages as PDF files, and what is known of printers. The files are looked at with another program's tools.
#include "platform/Printing.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "tests/platform/Sheet.h"

namespace fs = std::filesystem;

namespace {

// Runs a shell command and gathers what it prints. The result is empty if the pipe can't be
// opened, and the exit status is not passed on.
std::string Output(const std::string& command) {
  std::string text;
  FILE* pipe = popen(command.c_str(), "r");
  // The character is kept as an int until it is compared, so that a byte of 0xFF is not taken for
  // the end.
  for (int c; pipe && (c = fgetc(pipe)) != EOF;) text += static_cast<char>(c);
  if (pipe) pclose(pipe);
  return text;
}

// The folder's name is set before the constructor's body creates it. It holds the process number,
// which keeps runs side by side apart, and it is removed after each test, so the next one starts
// empty.
class Printing : public testing::Test {
 protected:
  Printing() { fs::create_directories(folder); }
  ~Printing() override { fs::remove_all(folder); }

  // Opens a job that writes to the given file but starts no page. The caller goes on with
  // StartPage and EndPage, then ends or aborts the job and deletes the context.
  HDC Start(const fs::path& file) {
    HDC dc = CreateDCW(nullptr, file.u16string().c_str(), nullptr, nullptr);
    DOCINFOW info;
    info.lpszDocName = u"Lettre d'été";
    EXPECT_GT(StartDocW(dc, &info), 0);
    return dc;
  }

  fs::path folder = fs::temp_directory_path() / ("printing-test-" + std::to_string(getpid()));
};

// A page in tenths of a millimetre, whatever the device.
void DrawPage(HDC dc) {
  // The mode comes first, since most other modes ignore extents. 254 units, 25.4 mm, are then one
  // inch of the device's pixels: at 96 to the inch, 200 units come to about 76 pixels.
  SetMapMode(dc, MM_ANISOTROPIC);
  SetWindowExtEx(dc, 254, 254, nullptr);
  SetViewportExtEx(dc, GetDeviceCaps(dc, LOGPIXELSX), GetDeviceCaps(dc, LOGPIXELSY), nullptr);
  SetBkMode(dc, TRANSPARENT);
  int y = 200;
  for (const char16_t* face : {u"Times New Roman", u"Arial", u"Courier New"}) {
    LOGFONTW font;
    font.lfHeight = -60;
    // The second face, Arial, is the bold one.
    font.lfWeight = y == 300 ? FW_BOLD : FW_NORMAL;
    std::u16string_view name = face;
    std::copy(name.begin(), name.end(), font.lfFaceName);
    UseFont(dc, font);
    std::u16string text = u"Le cœur déçu mais l'âme plutôt naïve";
    TextOutW(dc, 200, y, text.data(), static_cast<int>(text.size()));
    y += 100;
  }
  HBRUSH blue = CreateSolidBrush(RGB(0, 0, 255));
  SelectObject(dc, blue);
  RECT rect{200, 600, 500, 700};
  FillRect(dc, &rect, blue);
  Ellipse(dc, 600, 600, 900, 800);
  // Back to pixels, so that callers can go on drawing in the device's own units.
  SetMapMode(dc, MM_TEXT);
  DeleteObject(blue);
}

}  // namespace

TEST_F(Printing, PagesHoldTextAndLookLikeTheScreen) {
  fs::path file = folder / "Été.pdf";
  HDC dc = Start(file);
  StartPage(dc);
  DrawPage(dc);
  EndPage(dc);
  DEVMODEW mode;
  // dmFields says which members count; the others are not looked at.
  mode.dmFields = DM_ORIENTATION | DM_PAPERSIZE;
  mode.dmOrientation = DMORIENT_LANDSCAPE;
  mode.dmPaperSize = DMPAPER_A5;
  // The paper is changed between two pages, so the first stays A4 upright and the second becomes
  // A5 on its side, 210 mm wide.
  ASSERT_TRUE(ResetDCW(dc, &mode));
  EXPECT_NEAR(GetDeviceCaps(dc, PHYSICALWIDTH), 210 / 25.4 * GetDeviceCaps(dc, LOGPIXELSX), 1);
  StartPage(dc);
  SetMapMode(dc, MM_TEXT);
  TextOutW(dc, 500, 500, u"Page 2", 6);
  EndPage(dc);
  EXPECT_FALSE(fs::exists(file)) << "it appears when it is complete";
  EXPECT_GT(EndDoc(dc), 0);
  DeleteDC(dc);

  std::string quoted = "'" + file.string() + "'", line = "Le cœur déçu mais l'âme plutôt naïve\n";
  std::string text = Output("pdftotext " + quoted + " -");
  // pdftotext ends each page with a form feed.
  std::erase(text, '\f');
  std::string wanted = line + line + line + "Page 2\n";
  // Searching from the start after each removal shrinks a run of newlines of any length to one.
  for (size_t at; (at = text.find("\n\n")) != text.npos;) text.erase(at, 1);
  EXPECT_EQ(text, wanted);
  std::string info = Output("pdfinfo -l 2 " + quoted);
  EXPECT_NE(info.find("Lettre d'été"), info.npos);
  // Sizes are in points: 210 / 25.4 * 72 = 595.28, 297 mm gives 841.89 and 148 mm gives 419.53.
  EXPECT_NE(info.find("1 size:  595.28 x 841.89"), info.npos) << info;
  EXPECT_NE(info.find("2 size:  595.28 x 419.53"), info.npos) << info;

  // The same drawing on a bitmap, against the page as another program shows it.
  int width = 794, height = 1123;
  Sheet drawn(width, height);
  DrawPage(drawn.DC);
  Output("pdftoppm -r 96 -l 1 -singlefile " + quoted + " '" + (folder / "page").string() + "'");
  std::ifstream picture(folder / "page.ppm", std::ios::binary);
  std::string kind;
  int pageWidth = 0, pageHeight = 0, most = 0;
  picture >> kind >> pageWidth >> pageHeight >> most;
  // A single whitespace character separates the header from the pixels. Skipping more could eat
  // pixel data.
  picture.get();
  ASSERT_NEAR(pageWidth, width, 1);
  // Letters may stand half a pixel away: what counts is the ink in blocks of 8 by 8.
  std::map<std::pair<int, int>, int> blocks;
  std::vector<char> row(static_cast<size_t>(pageWidth) * 3);
  // Rows are read in order, three bytes a pixel. Differences keep their sign, so a letter that has
  // moved within its block cancels out. Red alone is enough, because black and blue both have none
  // of it.
  for (int y = 0; y < height && picture.read(row.data(), static_cast<std::streamsize>(row.size())); ++y)
    for (int x = 0; x < std::min(width, pageWidth); ++x)
      blocks[{x / 8, y / 8}] +=
          GetRValue(GetPixel(drawn.DC, x, y)) - static_cast<BYTE>(row[static_cast<size_t>(x) * 3]);
  // A block fails when its 64 pixels are off by more than 60 levels on average, 3840 in sum.
  EXPECT_EQ(std::count_if(blocks.begin(), blocks.end(), [](auto& block) { return std::abs(block.second) > 64 * 60; }),
            0);
  RECT ink = drawn.Ink();
  // Two blank pages would agree as well, so the drawing must have ink: it spans about 600 tenths
  // of a millimetre, some 227 pixels.
  EXPECT_GT(ink.bottom - ink.top, 200);
}

// A grey photograph is as small as its file was; a drawing keeps each of its pixels.
TEST_F(Printing, OnlyPhotographsArePackedWithALoss) {
  Sheet photo(200, 200), drawing(200, 200);
  DrawPage(drawing.DC);
  // The blue shapes start around pixel 227, below this sheet, so one blue pixel makes sure that
  // the picture has colour.
  SetPixel(drawing.DC, 5, 5, RGB(0, 0, 255));
  std::mt19937 grain(1);
  for (int i = 0; i < 200 * 200; ++i) {
    // The shade rises by one every two rows, from 0 to 99, and the grain adds up to 7. Equal
    // channels make it grey, although the sheet holds colours.
    const int shade = i / 400 + static_cast<int>(grain() % 8);
    SetPixel(photo.DC, i % 200, i / 200, RGB(shade, shade, shade));
  }
  const fs::path file = folder / "pictures.pdf";
  const HDC dc = Start(file);
  StartPage(dc);
  StretchBlt(dc, 0, 0, 900, 900, photo.DC, 0, 0, 200, 200, SRCCOPY);
  StretchBlt(dc, 0, 1000, 900, 900, drawing.DC, 0, 0, 200, 200, SRCCOPY);
  EndPage(dc);
  EXPECT_GT(EndDoc(dc), 0);
  DeleteDC(dc);
  // awk skips two heading lines and prints the colour and encoding columns, in the order in which
  // the pictures were drawn.
  const std::string pictures = Output("pdfimages -list '" + file.string() + "' | awk 'NR > 2 {print $6, $9}'");
  EXPECT_EQ(pictures, "gray jpeg\nrgb image\n");
}

TEST_F(Printing, WhatIsReadFromAPageIsWhatItSays) {
  // Each line gives the characters sent and the text that has to come out of the file. For symbol
  // fonts the two differ: m in Symbol is read as μ.
  struct {
    const char16_t* face;
    int weight;
    std::u16string text;
    const char* read;
  } const lines[] = {
      {u"Symbol", FW_NORMAL, u"m\xF0AE", "μ→"},
      {u"Wingdings", FW_BOLD, u"\xF0D8", "➢"},
      {u"Arial", FW_NORMAL, u"\uE900\uE901 ici", "\xEE\xA4\x80\xEE\xA4\x81 ici"},  // no font has these
      {u"Bookman Old Style", FW_BOLD, u"Gras", "Gras"},
      {u"Century Gothic", FW_BOLD, u"Gras", "Gras"},
      {u"Arial", FW_NORMAL, u"avant\u00A0que tout", "avant que tout"},
      {u"Arial", FW_NORMAL, u"*EFy*", "*EFy*"},  // numbered in the font as PDF strings escape them
  };
  fs::path file = folder / "text.pdf";
  HDC dc = Start(file);
  StartPage(dc);
  int y = 0;
  std::string wanted;
  for (const auto& line : lines) {
    LOGFONTW font;
    font.lfHeight = -100;
    font.lfWeight = line.weight;
    std::copy_n(line.face, std::u16string_view(line.face).size(), font.lfFaceName);
    UseFont(dc, font);
    // y moves before each line is drawn, so the first stands at 400, and the gap of 400 against a
    // height of 100 keeps them separate for pdftotext.
    TextOutW(dc, 500, y += 400, line.text.data(), static_cast<int>(line.text.size()));
    wanted += line.read + std::string("\n");
  }
  EndPage(dc);
  EndDoc(dc);
  DeleteDC(dc);
  std::string text = Output("pdftotext -layout '" + file.string() + "' - | sed 's/^ *//;/^$/d'");
  std::erase(text, '\f');
  EXPECT_EQ(text, wanted);
  // The column that says "embedded" is counted from the end, because font types may contain spaces
  // and shift the columns after them.
  EXPECT_EQ(Output("pdffonts '" + file.string() + "' | awk 'NR > 2 && $(NF - 4) != \"yes\"'"), "");  // all are embedded
}

TEST_F(Printing, AnAbortedJobLeavesTheOldFile) {
  fs::path file = folder / "keep.pdf";
  std::ofstream(file) << "old";
  HDC dc = Start(file);
  StartPage(dc);
  TextOutW(dc, 100, 100, u"new", 3);
  AbortDoc(dc);
  // Once aborted, the job can't be ended any more.
  EXPECT_LT(EndDoc(dc), 0);
  DeleteDC(dc);
  EXPECT_EQ(fs::file_size(file), 3u);
  // Counting the folder's entries also finds any temporary file left behind.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1) << "nothing else is left";

  // A path into a missing folder still gives a context and fails when the job starts. A name that
  // is neither a known printer nor a path gives none at all.
  dc = CreateDCW(nullptr, (folder / "no such folder" / "a.pdf").u16string().c_str(), nullptr, nullptr);
  DOCINFOW info;
  EXPECT_EQ(StartDocW(dc, &info), SP_ERROR);
  DeleteDC(dc);
  EXPECT_FALSE(CreateDCW(nullptr, u"no such printer", nullptr, nullptr));
}

TEST_F(Printing, PrintersPapersAndForms) {
  DWORD needed = 0, count = 0;
  // Without a buffer the call fails but reports the bytes needed. The records point to strings
  // within that same buffer, so it has to outlive them.
  EXPECT_FALSE(EnumPrintersW(PRINTER_ENUM_LOCAL, nullptr, 2, nullptr, 0, &needed, &count));
  std::vector<BYTE> buffer(needed);
  ASSERT_TRUE(EnumPrintersW(PRINTER_ENUM_LOCAL, nullptr, 2, buffer.data(), needed, &needed, &count));
  auto infos = reinterpret_cast<PRINTER_INFO_2W*>(buffer.data());
  EXPECT_TRUE(std::any_of(infos, infos + count,
                          [](auto& info) { return info.pPrinterName == std::u16string(PdfFilePrinter); }));

  HPRINTER printer;
  ASSERT_TRUE(OpenPrinterW(PdfFilePrinter, &printer, nullptr));
  // A size of its own reaches the page, by a form's name as well as by its measures.
  FORM_INFO_1W form;
  form.pName = u"mine";
  // Forms are measured in thousandths of a millimetre, DEVMODE in tenths: 123400 becomes 1234.
  form.Size = {123400, 234500};
  EXPECT_TRUE(AddFormW(printer, 1, reinterpret_cast<BYTE*>(&form)));
  // A name can be added once; the second try is refused.
  EXPECT_FALSE(AddFormW(printer, 1, reinterpret_cast<BYTE*>(&form)));
  DEVMODEW wanted, merged;
  wanted.dmFields = DM_FORMNAME;
  std::copy_n(u"mine", 4, wanted.dmFormName);
  // The wanted mode names nothing but the form, and merging has to fill in its width and length.
  EXPECT_EQ(DocumentPropertiesW(nullptr, printer, nullptr, &merged, &wanted, DM_IN_BUFFER | DM_OUT_BUFFER), 1);
  EXPECT_EQ(merged.dmPaperWidth, 1234);
  EXPECT_EQ(merged.dmPaperLength, 2345);
  EXPECT_TRUE(DeleteFormW(printer, u"mine"));
  EXPECT_FALSE(DeleteFormW(printer, u"mine"));

  // Without a buffer the number of papers is returned. The second call writes that many POINTs,
  // though the parameter is typed as characters.
  int papers = DeviceCapabilitiesW(PdfFilePrinter, nullptr, DC_PAPERSIZE, nullptr, nullptr);
  std::vector<POINT> sizes(static_cast<size_t>(papers));
  DeviceCapabilitiesW(PdfFilePrinter, nullptr, DC_PAPERSIZE, reinterpret_cast<WCHAR*>(sizes.data()), nullptr);
  // A4 in tenths of a millimetre.
  EXPECT_NE(std::find(sizes.begin(), sizes.end(), POINT{2100, 2970}), sizes.end());
  ClosePrinter(printer);
}
