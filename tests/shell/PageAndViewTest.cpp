// What the real window shows and finds of a document, and what dialogs remember.
#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "formats/pictures/PictureExport.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "shell/documents/Templates.h"
#include "tests/helpers/PictureWindow.h"
#include "tests/shell/desktop/Controls.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

// Opens real documents in the shell and checks what is painted, what is scrolled into view and
// what dialogs and settings remember. Open puts a document into Documents, and a test then
// measures it in the painted first page, through Runs, or in a screenshot of its window. Runs
// boils a page down to one number per row of pixels, so lines, digits and bullets can be found
// without a picture to compare with. Commands run as in the program; steps for a modal dialog are
// queued before the command that opens it.
class PageAndViewTest : public ShellTest {
 protected:
  // A name that ends in rtf gets the body wrapped in an RTF group; under another name the body is
  // written byte for byte. A failed opening is recorded but doesn't stop the test, and the
  // reference is then to whatever document is last in the list.
  TDoc& Open(const std::string& body, const std::string& name = "vue.rtf") {
    EXPECT_TRUE(Documents.OpenFile(WriteFile(name, name.ends_with("rtf") ? "{\\rtf1 " + body + "}" : body)));
    Wait();
    return *Documents.Docs.Last();
  }
  // The picture is a square of 225 twips, which is 15 pixels at 96 dpi. The fill colour 0xFF is
  // red because red is the low byte there, while a pixel of a painted page has red on top,
  // 0xFF0000.
  static std::string RedPicture() {
    TDoc doc;
    TShape shape(doc);
    shape.Props.SetProp(spFillColor, 0xFF);
    shape.MakeFillPicture();
    std::string rtf = "{\\pict\\pngblip\\picwgoal225\\pichgoal225 ";
    // A byte becomes two digits, the high half first: 0x89, with which a PNG file begins, gives
    // 89.
    for (const uint8_t byte : PictureFileBytes(shape, pfPng))
      rtf += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return rtf + "}";
  }
  // For each row of pixels of the first page: how many in a row, at most, pass the test.
  static std::vector<int> Runs(TDoc& doc, int from, int to, bool (*test)(uint32_t rgb)) {
    const auto page = PaintedPage(doc, 0);
    std::vector<uint32_t> row(static_cast<size_t>(page->GetWidth()));
    std::vector<int> runs;
    for (int y = 0; y < page->GetHeight(); y++) {
      page->GetRow(y, row.data());
      runs.push_back(0);
      // The columns go from the first bound up to, not including, the second, which may lie far
      // past the page, as INT32_MAX does, since it is cut to the page's width.
      for (int x = from, run = 0; x < std::min(to, page->GetWidth()); x++) {
        // The run grows by one on a pixel that passes and falls to 0 on one that doesn't, while
        // the maximum stays: pass, pass, fail, pass counts 1, 2, 0, 1 and leaves 2. The mask drops
        // the top byte, so that the test sees colour alone.
        runs.back() = std::max(runs.back(), run = test(row[static_cast<size_t>(x)] & 0xFFFFFF) ? run + 1 : 0);
      }
    }
    return runs;
  }
  // Looks at the low byte alone, which is blue here: black gives 0 and counts, white gives 0xFF
  // and doesn't. Pure red has no blue and would count as ink too.
  static bool IsInk(uint32_t rgb) { return (rgb & 0xFF) < 0xC0; }
};

// The \pard takes the page break off Quatre, so it shares page 3 with Trois. Turning it gives it a
// section and a page of its own, which makes four pages, and the view has to follow the caret
// there and back.
TEST_F(PageAndViewTest, ThePartThatIsTurnedStaysInView) {
  TDoc& doc = Open(R"(Un\par\pagebb Deux\par\pagebb Trois\par\pard Quatre\par)");
  doc.SetCaretAt(3, 0);
  doc.Select(doc.GetParRange(3));
  TPageSetup request;
  ClearPageSetup(request);
  request.Landscape = true;
  doc.Do.ApplySectionFormat(apSelection, request);
  EXPECT_EQ(doc.PageCount(), 4);
  EXPECT_TRUE(doc.IsCaretVisible());
  doc.Undo();
  EXPECT_TRUE(doc.IsCaretVisible());
}

// The nonbreaking space and the nonbreaking hyphen are the places where the line could break off.
// Some row of pixels must have unbroken ink about as long as the way to the line's last character,
// less one pixel.
TEST_F(PageAndViewTest, StrikeThroughHasNoGaps) {
  TDoc& doc = Open(R"({\strike Bonjour\~! porte\_clefs}\par)");
  const TLine& line = *doc.Pars[0]->Lines[0];
  EXPECT_GE(std::ranges::max(Runs(doc, 0, INT32_MAX, IsInk)), line.GetPixelX(line.CharCount - 1) - 1);
}

TEST_F(PageAndViewTest, AContinuousSectionShowsItsLineNumbers) {
  TDoc& doc = Open(R"(\sectd un\par deux\sect\sectd\sbknone\linemod1 trois\par quatre\par)");
  // Measures just the strip left of the text, ending 5 pixels before the margin, so that letters
  // don't count as numbers.
  const std::vector<int> runs = Runs(doc, 0, doc.TwipsToPixelsX(doc.Sections[0]->PageSetup.Left) - 5, IsInk);
  int numbers = 0;
  // A row with ink under a row without it starts a number, however many rows high that is: 0 3 4 0
  // 2 gives 2. Only the second section has \linemod1, so its two paragraphs make the two numbers.
  for (size_t y = 1; y < runs.size(); y++) numbers += runs[y] > 0 && runs[y - 1] == 0;
  EXPECT_EQ(numbers, 2);
}

// The bullet is reached through a chain: \ls1 names the override, that names list 1, and the
// list's level names picture 0. Saving has to keep the whole chain, so the document read back is
// painted as well. Eight red pixels in a row are enough, about half of the picture's own 15.
TEST_F(PageAndViewTest, APictureBulletShowsAlsoAfterSaving) {
  TDoc& doc = Open(R"({\*\listtable{\*\listpicture{\*\shppict)" + RedPicture() +
                   R"(}}{\list{\listlevel\levelnfc23\levelpicture0{\leveltext\'01x;}\fi-360\li720}\listid1}})"
                   R"({\*\listoverridetable{\listoverride\listid1\ls1}}\pard\ls1\fi-360\li720 a\par)");
  TDoc again;
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfRTF)));
  for (TDoc* shown : {&doc, &again}) {
    EXPECT_GE(std::ranges::max(Runs(*shown, 0, INT32_MAX, [](uint32_t rgb) { return rgb == 0xFF0000; })), 8);
  }
}

TEST_F(PageAndViewTest, OutsideAPlainSpotTheTextIsGrey) {
  TDoc& doc = Open(R"(\b\fs60 IIII\par IIII\par IIII\par)");
  const auto black = [&] {
    Wait();
    const Screenshot shot = TakeScreenshot(Documents.FormOf(doc).GetHandle());
    // Counts opaque pure black only, so grey text and the softened edges of letters drop out.
    return std::ranges::count(shot.Pixels, 0xFF000000);
  };
  const auto all = black();
  const auto printed = Runs(doc, 0, INT32_MAX, IsInk);
  const TValueScope plain(ViewOptions.Spotlight, uint16_t{soNeverAsked});
  doc.SpotMode = true;
  doc.Repaint();
  // One line of three equal ones stays black. With 900 black pixels before, between 210 and 390
  // may be left.
  EXPECT_NEAR(static_cast<double>(black()), static_cast<double>(all) / 3, static_cast<double>(all) / 10);
  // The spotlight belongs to the window: the painted page must have the same rows as before it was
  // switched on.
  EXPECT_EQ(Runs(doc, 0, INT32_MAX, IsInk), printed);
}

TEST_F(PageAndViewTest, TheSpotLightsTheWholeRowOfSelectedCells) {
  TDoc& doc = Open(R"(\trowd\cellx2000\cellx4000\cellx6000\intbl a\cell b\cell c\cell\row\pard d\par)");
  doc.SpotMode = true;
  // The selection starts in cell b, paragraph 1, and ends in d, paragraph 4. The spot has to reach
  // back to paragraph 0, because a is in the same row as b.
  doc.Select(TFragment{{1, 0}, {4, 1}});
  doc.Repaint();
  Wait();
  TakeScreenshot(Documents.FormOf(doc).GetHandle());
  EXPECT_EQ(doc.SpotRange.Start.Par, 0);
  EXPECT_EQ(doc.SpotRange.End.Par, 4);
}

TEST_F(PageAndViewTest, TheViewFindsWhatIsSelected) {
  TDoc& doc = Open(R"(a\page b\page c{\shp{\*\shpinst\shpleft0\shptop0\shpright900\shpbottom900\shpwr2)"
                   R"({\sp{\sn shapeType}{\sv 75}}{\sp{\sn pib}{\sv )" +
                   RedPicture() + R"(}}}}\page d\par)");
  doc.PaginateAll();
  doc.SelectedShapes.Add(doc.Shapes[0]);
  ASSERT_TRUE(IsCommandEnabled(cmShowOtherSelection));
  ExecuteCommand(cmShowOtherSelection);
  // The picture is on the third page, so the view must have gone past the top of the second,
  // Pages[1]. With one shape selected and in view there is nowhere else to go, and the command
  // goes off.
  EXPECT_GT(doc.ScrollY, doc.Pages[1]->PixelRect.top);
  EXPECT_FALSE(IsCommandEnabled(cmShowOtherSelection));

  doc.SelectedShapes.Clear();
  doc.ScrollToY(0);
  doc.Selection = doc.GetMainTextRange();
  doc.ScrollSelectionIntoView();
  const RECT view = doc.Window->GetTextViewRect();
  // The whole text doesn't fit in the view, so from the top it moves on by nine tenths of the
  // view's height: 540 pixels for a view of 600.
  EXPECT_EQ(doc.ScrollY, (view.bottom - view.top) * 9 / 10);
}

TEST_F(PageAndViewTest, StatisticsNameTheEncoding) {
  constexpr int Statistics = 600;
  // The first three bytes are the UTF-8 byte order mark, and the rest is the word été with its
  // accented letters in two bytes each.
  Open("\xEF\xBB\xBF\xC3\xA9t\xC3\xA9", "texte.txt");
  TAnswers user({mrOk});
  ExecuteCommand(Statistics);
  EXPECT_NE(user.Asked.at(0).find("Format du fichier : Texte pur / UTF-8 (avec BOM)"), std::string::npos);
}

TEST_F(PageAndViewTest, ThePageNumberDialogStartsFromTheSettings) {
  Documents.NewDocument();
  // Takes the dialog's place: it checks what the dialog would start from, then answers with the
  // header, left, first page included. Returning true stands for OK, and the answer is remembered
  // as 0, 0, 1.
  const TValueScope<std::function<bool(TPageNumberPlace&)>> dialog(CommandHost.AskPageNumberPlace, [](auto& place) {
    EXPECT_TRUE(place.InFooter && place.Alignment == pgRight && place.OnFirstPage);
    place = {false, pgLeft, true};
    return true;
  });
  ExecuteCommand(cmInsertPageNumbers);
  EXPECT_TRUE(std::ranges::equal(LastChoices.InsPgNum, std::array{0, 0, 1}));
}

TEST_F(PageAndViewTest, ATemplateFromTheFolderGivesItsStylesAndPaperButNoTitlePage) {
  EnsureTemplateFiles();
  const std::u16string file = GetTemplatesFolder() + u"Lettre.rtf";
  SaveFileBytes(file, "{\\rtf1\\paperw8000\\paperh12000\\titlepg{\\stylesheet{\\fs40 Normal;}}\\fs40 a\\par}");
  const TValueScope last(LastChoices.DocTemplate, std::u16string(u"Lettre.rtf"));
  TDoc& doc = Open("b\\par");
  // Queued before the command, because ExecuteCommand doesn't come back until the dialog is
  // closed: browse, open the file, then OK.
  for (const char* button : {"P&arcourir...", "&Ouvrir", "OK"}) User.Later([=, this] { ClickOn(User, button); });
  ExecuteCommand(cmApplyTemplate);
  Wait();
  EXPECT_EQ(doc.Sections[0]->PageSetup.Width, 8000);
  EXPECT_EQ(doc.Sections[0]->PageSetup.TitlePage, 0);
  TCharFormat normal;
  doc.Styles[0]->ResolveFormat(&normal, nullptr);
  // Sizes are in half points, as in \fs40, so this is 20 points.
  EXPECT_EQ(normal[cpSize], 40);
  DeleteFileW(file);
}

// Two tools are remembered apart, one for editing and one for the preview. The hand chosen in the
// preview must not replace the highlighter in a new document, and must be there again in the next
// preview.
TEST_F(PageAndViewTest, ThePreviewHasAToolOfItsOwn) {
  Open("mot");
  SetMouseTool(mtHighlighter);
  ExecuteCommand(cmPrintPreview);
  EXPECT_EQ(GetMouseTool(), mtMagnifier);
  SetMouseTool(mtHand);
  Documents.NewDocument();
  Wait();
  EXPECT_EQ(GetMouseTool(), mtHighlighter);
  ExecuteCommand(cmPrintPreview);
  EXPECT_EQ(GetMouseTool(), mtHand);
  ASSERT_TRUE(SaveSettings());
  EXPECT_NE(LoadFileBytes(GetSettingsFilePath()).find("MouseMode=1"), std::string::npos);
}

TEST_F(PageAndViewTest, AnErrorWhileAPageIsMadeLeavesACopyOfTheText) {
  struct : THyphenator {
    std::vector<int> GetBreakPositions(int32_t, std::u16string_view) override { throw std::runtime_error("panne"); }
  } broken;
  std::string words;
  // Some 500 characters can't fit on one line, so the lines have to be broken and the hyphenator
  // gets its chance to fail.
  for (int i = 0; i < 20; i++) words += "anticonstitutionnellement ";
  TDoc& doc = Open(words + "\\par");
  doc.Do.TypeText(u"inédit ");
  doc.Hyphenation.Automatic = true;
  // Put in place after the text is opened and typed, so that the error arises in the layout calls
  // below.
  const TValueScope<THyphenator*> hyphenator(Hyphenator, &broken);
  const TAnswers answers({mrOk});
  try {
    doc.RewrapAll();
    doc.Paginate(0, 0);
  } catch (const std::exception& error) {
    // The test calls the layout itself, so it has to hand the error to the program's handler,
    // which then saves the copy and shows its one box.
    App->OnException(nullptr, error);
  }
  ASSERT_EQ(answers.Asked.size(), 1u);
  EXPECT_NE(answers.Asked[0].find("copie de secours"), std::string::npos);
  const std::vector<std::u16string> copies = ListFiles(GetAppFolder(RecoveryFolder), u"*.vad");
  ASSERT_EQ(copies.size(), 1u);
  TDoc copy;
  ASSERT_TRUE(copy.LoadBytes(LoadFileBytes(copies[0])));
  // The first word was typed and never saved to the file, so finding it shows that the copy was
  // made from the document in memory.
  EXPECT_TRUE(TextOf(copy).starts_with(u"inédit anti"));
  DeleteFileW(copies[0]);
}

}  // namespace
