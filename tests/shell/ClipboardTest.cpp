// The clipboard with its history, the clip notes, and the dialogs that stay open beside the text.
#include "commands/Commands.h"
#include "commands/clipboard/ClipboardManager.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectedSections.h"
#include "editing/Actions.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/Languages.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Clipboard.h"
#include "proofing/Thesaurus.h"
#include "shell/documents/ClipNotes.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/finding/FindForm.h"

namespace {

// Runs the clipboard commands, the clip notes, and the find and symbol dialogs against real
// documents in the shell. Contents either come from a command such as cmCut or are laid on the
// clipboard by Offer, with Text and Rtf building the entries. Tests then compare TextOf, which
// shows each paragraph mark as a space, or sections, undo steps and saved files. The clipboard
// manager and the bank of clip notes are shared by all documents, so many tests clear the bank
// before or after use.
class ClipboardTest : public ShellTest {
 protected:
  TDoc& NewText(std::u16string_view text) {
    TDoc& doc = *Documents.NewDocument();
    doc.Do.TypeText(text);
    App->ProcessMessages();
    return doc;
  }
  // Copies as another program would.
  void Offer(const std::vector<std::pair<UINT, std::string>>& offers) {
    OpenClipboard(nullptr);
    EmptyClipboard();
    for (const auto& [format, data] : offers) SetClipboardData(format, data);
    CloseClipboard();
    // Has the manager take in the new contents. The history and the collecting of clip notes
    // depend on this step.
    CaptureClipboard();
  }
  static std::pair<UINT, std::string> Text(std::u16string_view text) {
    // The length is given in bytes, two for each UTF-16 unit, so a zero inside the text doesn't
    // cut it short.
    return {CF_UNICODETEXT, {reinterpret_cast<const char*>(text.data()), 2 * text.size()}};
  }
  static std::pair<UINT, std::string> Rtf(std::string rtf) {
    return {RegisterClipboardFormatW(u"Rich Text Format"), rtf};
  }
};

TEST_F(ClipboardTest, TheBestFormatThatCanBeReadIsPasted) {
  TDoc& doc = NewText(u"");
  Offer({Rtf("{\\rtf1\\b riche}"), Text(u"pur")});
  ExecuteCommand(cmPaste);
  ExecuteCommand(cmPasteInCurrentFormat);
  // This RTF is valid but holds no text, so pasting has to fall back to the plain text beside it.
  Offer({Rtf("{\\rtf1}"), Text(u"secours")});
  ExecuteCommand(cmPaste);
  EXPECT_EQ(TextOf(doc), u"riche pur secours ");
  Offer({{RegisterClipboardFormatW(u"Autre chose"), "rien"}});
  EXPECT_FALSE(IsCommandEnabled(cmPaste));
}

TEST_F(ClipboardTest, PlainTextTakesTheLanguageOfItsPlace) {
  constexpr int32_t Polish = 1045, Greek = 1032;
  for (const auto& [language, text] : {std::pair{Polish, u"wody"}, {Greek, u"\u03BD\u03B5\u03C1\u03CC"}}) {
    TDoc& doc = NewText(u"a b");
    doc.Do.FormatFont(TCompoundFragment(doc.GetMainTextRange()), {{cpLanguage, language}});
    doc.SetCaretAt(0, 2);
    Offer({Text(text)});
    ExecuteCommand(cmPaste);
    // The word goes in at offset 2, between "a " and "b", and offset 4 lies inside its four
    // letters. It must have the language of the text around it.
    EXPECT_EQ(doc.GetLanguageAt(0, 4), language);
  }
}

TEST_F(ClipboardTest, HtmlComesBeforeTextButNotBeforeThePictureThatItOnlyNames) {
  const UINT html = RegisterClipboardFormatW(u"HTML Format");
  // The header line is itself 14 characters long with its line end, so StartHTML:14 points right
  // at the body.
  const auto page = [&](const std::string& body) { return std::pair(html, "StartHTML:14\r\n" + body); };
  TDoc& doc = NewText(u"");
  Offer({page("<b>gras</b>"), Text(u"pur")});
  ExecuteCommand(cmPaste);
  Offer({page("<span></span>"), Text(u"secours")});
  ExecuteCommand(cmPaste);
  EXPECT_EQ(TextOf(doc), u"gras secours ");

  doc.Select(doc.GetMainTextRange());
  ExecuteCommand(cmCopy);
  EXPECT_NE(GetClipboardManager().Read(clHtml)->Data.find("<b>gras"), std::string::npos);

  const std::pair<UINT, std::string> png = {RegisterClipboardFormatW(u"PNG"), "..."};
  // The page holds nothing but a reference to a picture, so the bitmap ranks first. With a table
  // that has text, as below, the order turns round. The PNG bytes needn't be a real picture, since
  // only the ranking is compared.
  Offer({page("<meta charset=utf-8><img src='http://127.0.0.1/a.png'>"), png});
  EXPECT_EQ(GetClipboardManager().GetFormats(), (std::vector{clBitmap, clHtml}));
  Offer({page("<table><tr><td>1</table>"), png});
  EXPECT_EQ(GetClipboardManager().GetFormats(), (std::vector{clHtml, clBitmap}));
}

TEST_F(ClipboardTest, AllOfADocumentGoesWithItsPageIntoANewOne) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("page.rtf", "{\\rtf1\\paperw9000{\\header haut\\par}un\\par deux\\par}")));
  TDoc* original = Documents.Active;
  ExecuteCommand(cmSelectAll);
  ExecuteCommand(cmCopy);
  for (const int command : {cmPaste, cmCombineSelected}) {
    // Pasting needs a fresh document to go into. Combining gets none, as it is to make its own
    // from the selected ones.
    if (command == cmPaste) Documents.NewDocument();
    Documents.Select({original});
    ExecuteCommand(command);
    App->ProcessMessages();
    ASSERT_NE(Documents.Active, original);
    const TSection& section = *Documents.Active->Sections[0];
    // The width is the \paperw9000 of the source, in twips. It must arrive along with the header,
    // not just the text.
    EXPECT_EQ(section.PageSetup.Width, 9000) << command;
    EXPECT_TRUE(section.HeaderFooters[hsHeader]) << command;
  }
}

TEST_F(ClipboardTest, CopiedFilesAreInserted) {
  TDoc& doc = NewText(u"ancien");
  // With the whole story selected, the file's text replaces the old word instead of joining it.
  doc.SelectStory();
  // The file list is made of UTF-8 paths, each ended by a zero.
  Offer({{CF_HDROP, WideToUtf8(WriteFile("copie.txt", "nouveau")) + '\0'}});
  ExecuteCommand(cmPaste);
  EXPECT_EQ(TextOf(doc), u"nouveau ");
  ASSERT_GT(InsertDocsList.Count(), 0);
  EXPECT_TRUE(InsertDocsList[0].ends_with(u"/copie.txt"));
}

TEST_F(ClipboardTest, FilesThatCannotBeInsertedAreNamed) {
  using namespace std::string_literals;
  TDoc& doc = NewText(u"");
  for (const std::string name : {"image.webp", "programme.bin"}) {
    TAnswers answers({});
    // The literal is split because \x7F followed by E would be read as one longer hex number. The
    // s suffix keeps the zero bytes, at which a plain C string would end.
    Offer({{CF_HDROP, WideToUtf8(WriteFile(name,
                                           "\x7F"
                                           "ELF\0\0\1"s)) +
                          '\0'}});
    ExecuteCommand(cmPaste);
    ASSERT_EQ(answers.Asked.size(), 1u) << name;
    EXPECT_NE(answers.Asked[0].find(name), std::string::npos);
    EXPECT_EQ(TextOf(doc), u" ");
  }
}

TEST_F(ClipboardTest, PastedTextIsWhole) {
  TDoc& doc = NewText(u"");
  // The length of 21 is spelled out since the text has a zero after "un": 2 + 1 + 1 + 4 + 1 + 5 +
  // 1 + 6.
  Offer({Text(std::u16string(u"un\0 deux\u2028trois\u2029quatre", 21))});
  ExecuteCommand(cmPaste);
  EXPECT_EQ(doc.Pars.Count(), 2);
  EXPECT_EQ(doc.Pars[1]->GetText().substr(0, 6), u"quatre");
  // That is "un deux" with 7 characters, a line break, "trois" with 5 and the paragraph mark. So
  // the zero is gone, U+2028 stays inside the paragraph, and U+2029 has begun a new one.
  EXPECT_EQ(doc.GetParLength(0), 14);
}

TEST_F(ClipboardTest, ANoteThatWasCutIsNotLostInAnotherOne) {
  TDoc& doc = NewText(u"un");
  doc.Do.InsertNote(false);
  doc.Do.TypeText(u"première");
  // Typing went into the note, so the caret must return to the main text before the sentence goes
  // on.
  doc.SetCaretAt(0, doc.GetParLength(0) - 1);
  doc.Do.TypeText(u" deux");
  doc.Do.InsertNote(false);
  doc.Do.TypeText(u"seconde");
  // Three characters: "un" and the mark of the first note, which takes the note's text along into
  // the cut.
  doc.Select(0, 0, 0, 3);
  ExecuteCommand(cmCut);
  const auto paste = [](TDoc& target, int par) {
    target.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
    const TAnswers user({mrOk, mrOk});
    ExecuteCommand(cmPaste);
    // The number of messages is the result: 1 where the paste is refused, 0 where it goes through.
    return user.Asked.size();
  };
  const std::u16string before = TextOf(doc);
  // The last paragraph belongs to the second note. A note can't hold another one, so each attempt
  // asks once and changes nothing, and the cut text stays available for the paste into the main
  // text further down.
  for (int i = 0; i < 2; i++) EXPECT_EQ(paste(doc, doc.Pars.Count() - 1), 1u);
  EXPECT_EQ(TextOf(doc), before);
  TDoc& other = NewText(u"ailleurs");
  other.Do.InsertNote(false);
  EXPECT_EQ(paste(other, other.Pars.Count() - 1), 1u);
  Documents.Activate(doc);
  EXPECT_EQ(paste(doc, 0), 0u);
  // Notes follow the order of their marks. The restored one stands first again, so it is the last
  // paragraph but one.
  EXPECT_NE(doc.GetText(doc.GetParRange(doc.Pars.Count() - 2)).find(u"première"), std::u16string::npos);
}

TEST_F(ClipboardTest, APictureGoesOutAsOneAndComesBack) {
  TDoc& doc = NewText(u"");
  Paste(doc, {.Source = TPasteData::Picture, .Data = LoadFileBytes(Fixture("pictures/bmp24.bmp"))});
  // A picture takes up one character of its paragraph.
  doc.Select(0, 0, 0, 1);
  ExecuteCommand(cmCut);
  ASSERT_EQ(doc.Shapes.Count(), 0);
  // The RTF copy comes first. The bitmap is read back separately to show that it also holds the
  // picture by itself.
  EXPECT_EQ(GetClipboardManager().GetFormats(), (std::vector{clRtf, clBitmap}));
  EXPECT_TRUE(Paste(doc, *GetClipboardManager().Read(clBitmap)));
  EXPECT_EQ(doc.Shapes.Count(), 1);
}

TEST_F(ClipboardTest, AnInsertedPictureLeavesTheFontAloneAndIsRemembered) {
  TDoc& doc = NewText(u"");
  const TCharFormat before = doc.GetCharFormatAt(doc.Caret);
  const std::u16string file = Fixture("pictures/bmp24.bmp");
  ExecuteParamCommand(cmInsertPicture, {file});
  doc.Do.TypeText(u"a");
  // The picture is at offset 0 and the typed letter at 1, so the place behind both shows how the
  // letter was formatted.
  for (const TCharProp prop : {cpFont, cpSize}) EXPECT_EQ(doc.GetCharFormatAt({0, 2})[prop], before[prop]);
  ASSERT_GT(InsertPicsList.Count(), 0);
  EXPECT_EQ(InsertPicsList[0], file);
  // The list belongs to the settings, not to the document, and would carry the entry into later
  // tests.
  InsertPicsList.Clear();
}

TEST_F(ClipboardTest, CutRowsGoAndOfferTheirWaysBack) {
  TDoc& doc = NewText(u"");
  doc.Do.InsertTable(3, 2);
  doc.Select(doc.GetRowRange(0));
  ExecuteCommand(cmCut);
  ASSERT_EQ(doc.GetTable(0).Rows.size(), 2u);
  // Whole rows were cut, so they can return as rows, as cells or as content, but not as columns.
  // Of the three commands that follow, one adds a row, which makes three again.
  EXPECT_FALSE(IsCommandEnabled(pmNewColumns));
  for (const int command : {pmNewRows, pmCells, pmCellContent}) EXPECT_TRUE(ExecuteCommand(command));
  EXPECT_EQ(doc.GetTable(0).Rows.size(), 3u);
}

TEST_F(ClipboardTest, TheLastRowOrColumnGoesInFrontOfTheOneBefore) {
  for (const int command : {cmSelectRow, cmSelectColumn}) {
    for (const bool clicks : {true, false}) {
      TDoc& doc = NewText(u"");
      Offer({Rtf("{\\rtf1\\trowd\\cellx2000\\cellx4000\\intbl a\\cell b\\cell\\row\\intbl c\\cell d\\cell\\row}")});
      ExecuteCommand(cmPaste);
      // The table reads a b over c d. The end of the first row counts as a paragraph too, so
      // number 4 is d, in the last row and the last column.
      doc.SetCaretAt(4, 0);
      ExecuteCommand(command);
      ExecuteCommand(cmCut);
      // The caret stays where it is, but the move counts as the user's own choice of place.
      if (clicks) doc.MoveCaret(doc.Caret, TDoc::mmMove);
      ExecuteCommand(cmPaste);
      // Without a click, the cut part returns to its old place and a stays first. With one, it
      // goes in front of the part before: the row gives c d over a b, the column b a over d c.
      EXPECT_EQ(TextOf(doc)[0], !clicks ? u'a' : command == cmSelectRow ? u'c' : u'b');
    }
  }
}

// Chapters with a header each. Who has cut the last one may write on there, until it stands elsewhere.
TEST_F(ClipboardTest, ALastChapterThatIsCutAndPastedElsewhereLeavesNoEmptyPage) {
  for (const auto& [writesOn, cuts, pastes] :
       {std::tuple(false, cmCut, cmPaste), {true, cmCut, cmPaste}, {false, cmCutToClipNotes, cmPasteClipNotes}}) {
    TDoc& doc = NewText(u"");
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1\sectd{\header A\par}a\sect\sectd{\header B\par}b\sect\sectd{\header C\par}c\par})"));
    GetClipNotesBank().Clear();
    // The letter c with its paragraph mark, which is all the text of the last chapter.
    doc.Select({{2, 0}, {2, 2}});
    ExecuteCommand(cuts);
    EXPECT_EQ(doc.Sections.size(), 3u);
    if (writesOn) doc.Do.TypeText(u"d");
    doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(pastes);
    std::u16string pages;
    // Brings the first paragraph of each section up to date before the loop relies on it.
    doc.UpdateSectionRanges();
    for (const auto& section : doc.Sections)
      pages += doc.Pars[section->FirstPar]->GetText()[0] + GetHeaderLook(doc, section->GetShownHeader(hsHeader)).Text;
    // Each section gives its first letter and its header, so "aAcCbB" means that c moved between a
    // and b with header C, and its emptied chapter is gone. If d was typed there, that chapter
    // stays as a fourth, "dC".
    EXPECT_EQ(pages, writesOn ? u"aAcCbBdC" : u"aAcCbB");
    doc.Undo();
    // One undo takes back both the pasted text and the removal of the emptied chapter.
    EXPECT_EQ(doc.Sections.size(), 3u);
  }
}

// The line on which the text ended is still there for whoever writes on, and goes when the text comes elsewhere.
TEST_F(ClipboardTest, WhoCutsTextUpToItsLastLetterWritesOnInItsPlace) {
  // End is what closes paragraph c, and First the paragraph where the cut begins. Written is the
  // text after typing x in place of the cut, Moved the text after pasting at the end instead. For
  // First = 1, cutting b and c from A|b|c|D|e gives A|x|D|e or A|D|e|b|c.
  struct TCase {
    const char* End;
    int First;
    std::u16string_view Written, Moved;
  };
  for (const TCase& test : {TCase{R"(\par)", 1, u"A|x|D|e", u"A|D|e|b|c"},
                            {R"(\par)", 0, u"x|D|e", u"D|e|A|b|c"},
                            {R"(\page\par)", 1, u"A|x|D|e", u"A|D|e|b|c"},
                            {R"(\sect)", 1, u"A|x|D|e", u"A|D|e|b|c"},
                            {R"(\sect)", 0, u"x|D|e", u"D|e|A|b|c"}}) {
    TDoc& doc = NewText(u"");
    const auto text = [&] {
      std::u16string all;
      for (int par = 0; par < doc.StoryCounts[stMainText]; par++) {
        all += par > 0 ? u"|" : u"";
        // Drops paragraph marks, breaks and spaces, so that the bars alone separate the
        // paragraphs.
        std::ranges::copy_if(doc.Pars[par]->GetText(), std::back_inserter(all), [](char16_t c) { return c > u' '; });
      }
      return all;
    };
    ASSERT_TRUE(doc.LoadBytes(std::string(R"({\rtf1{\outlinelevel0 A\par}\pard b\par c)") + test.End +
                              R"({\pard\outlinelevel0 D\par}\pard e\par})"));
    // The selection ends behind the letter c and leaves out its mark or break, which is why a line
    // remains to write on.
    doc.Select({{test.First, 0}, {2, 1}});
    ExecuteCommand(cmCut);
    const int line = doc.Caret.Par;
    doc.Do.TypeText(u"x");
    EXPECT_EQ(text(), test.Written);
    // The line takes its level from c, even when the cut began in the heading A. The heading D
    // below must not change.
    EXPECT_EQ(doc.Pars[line]->Format[ppOutlineLevel], BodyText);
    EXPECT_EQ(doc.Pars[line + 1]->Format[ppOutlineLevel], 0);
    doc.Undo();
    const int end = doc.GetStoryEnd(stMainText);
    doc.SetCaretAt(end, doc.GetParLength(end) - 1, INT32_MAX, cfClearSelection);
    // Opens a line of its own at the end, so the text doesn't run into e. This is a separate step,
    // hence the two undos after the paste.
    doc.Do.TypeText(u"\r");
    ExecuteCommand(cmPaste);
    EXPECT_EQ(text(), test.Moved);
    doc.Undo();
    doc.Undo();
    // This time the caret stands at the start of D, just below the line that was left. The text
    // must fall back into that line and not leave it empty above itself.
    doc.SetCaretAt(line + 1, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(cmPaste);
    EXPECT_EQ(text(), u"A|b|c|D|e") << "right behind its line";
  }
}

// In between, only one is left that says whether chapters begin pages. Who changes that is heeded.
TEST_F(ClipboardTest, AChapterThatIsCutAndPastedElsewhereBeginsNoPageThatNobodyWanted) {
  for (const bool changes : {false, true}) {
    TDoc& doc = NewText(u"");
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 t\par\outlinelevel0 A\par B\par\pard\page\par\outlinelevel0 C\par})"));
    // B with its mark, from its start to that of the paragraph with the page break.
    doc.Select({{2, 0}, {3, 0}});
    ExecuteCommand(cmCut);
    // After the cut, the paragraph with the page break has become number 2. Removing it is the
    // change that has to be respected.
    if (changes) doc.Do.DeleteText(doc.GetParRange(2));
    doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(cmPaste);
    // In both cases B arrives in front of A without a page break of its own. The three spaces are
    // the mark of A, the break and the mark behind it.
    EXPECT_EQ(TextOf(doc), changes ? u"t B A C " : u"t B A   C ");
  }
}

TEST_F(ClipboardTest, TheLastEntryOfASectionThatIsCutAndPastedElsewhereLeavesNoEmptyLine) {
  for (const auto& [cuts, pastes] : {std::pair(cmCut, cmPaste), {cmCutToClipNotes, cmPasteClipNotes}}) {
    GetClipNotesBank().Clear();
    TDoc& doc = NewText(u"");
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par b\sect c\par})"));
    // Takes b together with the section break that ends its paragraph.
    doc.Select({{1, 0}, {2, 0}});
    ExecuteCommand(cuts);
    EXPECT_EQ(doc.StoryCounts[stMainText], 3) << "one may write on there";
    doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(pastes);
    EXPECT_EQ(doc.StoryCounts[stMainText], 3);
    // The count is the same before and after because b has moved up and its empty line has gone.
    // The break must not go with that line, so a now ends the section.
    EXPECT_TRUE(doc.Pars[1]->GetSectionBreak() && doc.Pars[1]->GetChar(0) == u'a');
  }
}

TEST_F(ClipboardTest, SeveralPlacesThatAreCutLeaveTheirLinesUntilTheTextComesElsewhere) {
  TDoc& doc = NewText(u"");
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 z\par a\par b\par c\par d\par e\par f\sect g\par})"));
  doc.Select({{0, 0}, {1, 0}});
  // Each of these takes a whole paragraph and the letter of the next, but not that one's mark: b
  // and c, then e and f. With z that makes three places.
  for (const int par : {2, 5}) doc.Selection.Add({{par, 0}, {par + 1, 1}});
  ExecuteCommand(cmCut);
  // What remains is a, the line of c, d, the line of f with its section break, and g.
  EXPECT_EQ(doc.StoryCounts[stMainText], 5);
  doc.SetCaretAt(4, 1, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmPaste);
  EXPECT_EQ(doc.StoryCounts[stMainText], 8);
  // Both emptied lines are gone, the five cut paragraphs follow g, and the break of f has passed
  // to d.
  EXPECT_TRUE(doc.Pars[1]->GetSectionBreak() && doc.Pars[1]->GetChar(0) == u'd');
}

// The caret is left in the first cell. Only who puts it there himself wants the text there.
TEST_F(ClipboardTest, ALineCutAboveATableComesBackAboveItUnlessTheUserGoesIntoTheTable) {
  for (const int command : {cmPaste, cmPasteInCurrentFormat}) {
    for (const bool clicks : {false, true}) {
      TDoc& doc = NewText(u"");
      Offer({Rtf("{\\rtf1 a\\par\\trowd\\cellx2000\\intbl b\\cell\\row}")});
      ExecuteCommand(cmPaste);
      doc.Select(doc.GetParRange(0));
      ExecuteCommand(cmCut);
      if (clicks) doc.MoveCaret(doc.Caret, TDoc::mmMove);
      ExecuteCommand(command);
      EXPECT_EQ(TextOf(doc)[0], u'a');
      // The letter comes first either way, so its place is told by whether it lies in the table.
      EXPECT_EQ(doc.IsInTable(0), clicks);
    }
  }
}

// Pasted where it was cut, with nothing done in between. The history goes on behind it as behind anything else.
TEST_F(ClipboardTest, WhatIsCutAndPastedBackIsAsItWas) {
  TDoc& doc = NewText(u"");
  Offer(
      {Rtf("{\\rtf1\\titlepg{\\header En-t\\'eate}un deux\\par trois\\sect\\sectd\\lndscpsxn\\pgwsxn16838\\pghsxn11906 "
           "large\\sect\\sectd fin\\par\\trowd\\cellx2000\\intbl a\\cell\\row\\trowd\\cellx2000\\intbl b\\cell\\row"
           "\\pard apr\\'e8s\\par}")});
  ExecuteCommand(cmPaste);
  // The paste that built the document must not count as a step, so that the undos below concern
  // just the cuts and pastes.
  doc.ClearUndo();
  const auto state = [&] { return DescribeDocument(doc); };
  const std::string before = state();
  // The last paragraph stands below the table and the end of the last row right before it, so two
  // back is the cell with b.
  const int rows = doc.GetStoryEnd(stMainText) - 2;
  // The ranges grow from one word to text across one section break, then across two, then a table
  // row, and last the whole text. Each crosses something different that a paste has to rebuild
  // exactly.
  for (const TFragment& range : {MakeFragment(0, 3, 0, 7), MakeFragment(0, 3, 2, 2), MakeFragment(1, 0, 2, 6),
                                 doc.GetRowRange(rows), doc.GetMainTextRange()}) {
    doc.Select(range);
    for (const int command : {cmCopy, cmPaste}) ExecuteCommand(command);  // over itself
    EXPECT_EQ(state(), before);
    doc.Select(range);
    ExecuteCommand(cmCut);
    const std::string cut = state();
    ASSERT_NE(cut, before);
    ExecuteCommand(cmPaste);
    EXPECT_EQ(state(), before);
    doc.Undo();
    EXPECT_EQ(state(), cut);
    doc.Do.TypeText(u"x");  // the paste can't be done again, but the cut can still be undone
    // Takes back the x, so the document is again as the cut left it and the paste can restore it
    // fully.
    doc.Undo();
    ExecuteCommand(cmPaste);
    EXPECT_EQ(state(), before);
    // One step back for the paste and one for the cut.
    for (int i = 0; i < 2; i++) doc.Undo();
    EXPECT_EQ(state(), before);
  }
  doc.Redo();
  doc.ClearUndo();  // the paste, which would need the cut, goes with it
  EXPECT_FALSE(doc.CanRedo());
}

// Also when it went to a wrong place first. A copy begins its own chapter.
TEST_F(ClipboardTest, AnItemThatIsCutStaysInItsList) {
  for (const bool cuts : {true, false}) {
    TDoc& doc = NewText(u"");
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid1}})"
                              R"({\*\listoverridetable{\listoverride\listid1\ls1}}\outlinelevel0 A\par)"
                              R"(\pard\ls1 a\par b\par\pard B\par x\par})"));
    doc.Select(doc.GetParRange(2));
    ExecuteCommand(cuts ? cmCut : cmCopy);
    // The first place is the wrong one, in front of A. It is undone before the second paste, in
    // front of x. Both places are worked out after the cut, when the text is already shorter.
    for (const int place : {0, doc.GetStoryEnd(stMainText)}) {
      if (place > 0) doc.Undo();
      doc.SetCaretAt(place, 0, INT32_MAX, cfClearSelection);
      ExecuteCommand(cmPaste);
    }
    doc.RenumberLists();
    TPar& item = *doc.Pars[doc.GetStoryEnd(stMainText) - 1];
    EXPECT_EQ(item.GetText()[0], u'b');
    // The cut item goes on counting behind a and is number 2. The copy starts a list of its own at
    // 1.
    EXPECT_EQ(item.GetListNumberText()[0], cuts ? u'2' : u'1');
  }
}

TEST_F(ClipboardTest, TheHistoryKeepsTheLastContents) {
  TDoc& doc = NewText(u"");
  EditOptions.Flags |= eoClipboardHistory;
  GeneralOptions.Histories = 2;
  // The same text twice makes one entry. Otherwise "trois" would fill both places and push "deux"
  // out.
  for (const char16_t* text : {u"un", u"  deux\r\nsuite", u"trois", u"trois"}) Offer({Text(text)});
  const auto& history = GetClipboardManager().History;
  ASSERT_EQ(history.size(), 2u);
  // The caption is the first line, trimmed and in quotes.
  EXPECT_EQ(history[1].Caption, u"\"deux\"");
  GetClipboardManager().PasteHistoryItem(1);
  EXPECT_EQ(doc.Pars.Count(), 2);
  // Pasting an entry moves it to the front, so it is no longer at the index it was taken from.
  EXPECT_EQ(history[0].Caption, u"\"deux\"");
  ExecuteCommand(cmClearHistory);
  EXPECT_TRUE(history.empty());
}

TEST_F(ClipboardTest, TextOfAnEncryptedDocumentNeedNotStayBehind) {
  TDoc& doc = NewText(u"secret");
  doc.Format = dfCOD;
  ExecuteCommand(cmSelectAll);
  ExecuteCommand(cmCopy);
  {
    // The answer No clears the clipboard, yet closing may go on. The inner block ends the life of
    // these answers before the next set is made.
    const TAnswers no({IDNO});
    EXPECT_TRUE(GetClipboardManager().QueryClose());
    EXPECT_FALSE(GetClipboardManager().HasPastableContent());
  }
  // The clip notes lie on the disk. They ask until they may keep such text.
  TClippyBank& notes = GetClipNotesBank();
  notes.Clear();
  TAnswers answers({IDNO, IDYES});
  ExecuteCommand(cmCutToClipNotes);
  // After the answer No nothing may be lost: the notes stay empty, and the text isn't cut either.
  EXPECT_TRUE(notes.IsEmpty() && doc.GetParLength(0) > 1);
  for (int i = 0; i < 2; i++) ExecuteCommand(cmCopyToClipNotes);
  EXPECT_EQ(TextOf(*notes.Doc), u"secret secret  ");
  // One question for the refused cut and one for the first copy. The second copy no longer asks.
  EXPECT_EQ(answers.Asked.size(), 2);
  notes.Clear();
}

TEST_F(ClipboardTest, ClipNotesCollectPiecesAndLast) {
  TDoc& doc = NewText(u"un deux");
  EXPECT_FALSE(IsCommandEnabled(cmPasteClipNotes));
  doc.Select(0, 0, 0, 2);
  ExecuteCommand(cmCopyToClipNotes);
  doc.Select(0, 3, 0, 7);
  ExecuteCommand(cmCutToClipNotes);
  // Switches collecting on, so the next clipboard contents are added unasked. The same command
  // below switches it off.
  ExecuteCommand(cmClipNotesCollect);
  Offer({Text(u"ailleurs")});
  ExecuteCommand(cmClipNotesCollect);
  EXPECT_EQ(TextOf(*GetClipNotesBank().Doc), u"un deux ailleurs ");
  // Takes back the collected piece and leaves "un deux" for the steps that follow.
  GetClipNotesBank().Doc->Undo();

  for (int shown = 0; shown < 2; shown++) {
    ExecuteCommand(cmClipNotes);
    App->ProcessMessages();
    ASSERT_EQ(ActiveDocument(), GetClipNotesBank().Doc.get());
    Documents.Activate(doc);  // which hides them
    Documents.FormOf(doc).SetWindowState(wsMaximized);
    ExecuteCommand(cmClipNotes);
    EXPECT_EQ(ActiveDocument(), GetClipNotesBank().Doc.get());
    // While the notes are in front, the same command closes them. The second round shows that they
    // open again after that.
    ExecuteCommand(cmClipNotes);
    App->ProcessMessages();
    EXPECT_FALSE(AreClipNotesOpen());
  }
  GetClipNotesBank().Save();
  // With the bank gone from memory, the next command has to read the notes from their file.
  FreeClipNotesBank();
  ASSERT_TRUE(ExecuteCommand(cmPasteClipNotes));
  EXPECT_EQ(TextOf(doc), u"un un deux ");
  ASSERT_TRUE(ExecuteCommand(cmClearClipNotes));
  EXPECT_FALSE(IsCommandEnabled(cmPasteClipNotes));
  GetClipNotesBank().Doc->Undo();
  EXPECT_EQ(TextOf(*GetClipNotesBank().Doc), u"un deux ");
}

TEST_F(ClipboardTest, PiecesOfParagraphsComeBackFromTheClipNotesWithTheirLook) {
  TDoc& doc = NewText(u"un deux\rtrois quatre\r");
  for (const int par : {0, 1}) doc.Pars[par]->Format.Set(ppAlignment, par ? paRight : paJustify);
  GetClipNotesBank().Clear();
  // The first paragraph comes twice, so neighbouring pieces always differ in alignment and a
  // mix-up would show.
  for (const int par : {0, 1, 0}) {
    doc.Select(par, 0, par, 2);
    ExecuteCommand(cmCopyToClipNotes);
  }
  doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmPasteClipNotes);
  EXPECT_EQ(doc.Pars[2]->Format[ppAlignment], paJustify);
  EXPECT_EQ(doc.Pars[3]->Format[ppAlignment], paRight);
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmPasteClipNotes);
  // The 16 characters are three pieces of two letters, each with its paragraph mark, and the seven
  // of "un deux" behind them.
  EXPECT_EQ(TextOf(doc).substr(0, 16), u"un tr un un deux");  // the last piece doesn't run into the text
  GetClipNotesBank().Clear();
}

TEST_F(ClipboardTest, WholeParagraphsFromTheClipNotesStayApart) {
  TDoc& doc = NewText(u"un\rdeux\rtrois");
  GetClipNotesBank().Clear();
  for (const int par : {0, 1}) {
    // Up to the start of the next paragraph, so the mark is copied too.
    doc.Select(par, 0, par + 1, 0);
    ExecuteCommand(cmCopyToClipNotes);
    doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(cmPasteClipNotes);
    EXPECT_EQ(TextOf(doc), par ? u"un deux un deux trois " : u"un deux un trois ");
    doc.Undo();
    GetClipNotesBank().Save();
    // The second paste must match the first although the notes now come from the file, where the
    // ends of pieces could get lost.
    FreeClipNotesBank();
    ASSERT_TRUE(ExecuteCommand(cmPasteClipNotes));
    EXPECT_EQ(TextOf(doc), par ? u"un deux un deux trois " : u"un deux un trois ") << "from the file";
    doc.Undo();
  }
  GetClipNotesBank().Clear();
}

TEST_F(ClipboardTest, TextFromTheClipNotesHasThePagesThatItWouldHaveWhenPasted) {
  // Writes three sections with seven paragraphs: a, b and c upright, d and e on a wide page, f and
  // g upright again. The author's letter is in each header, so it shows from which file a page's
  // header came.
  const auto write = [](const char* name, const std::string& author) {
    const std::string header = R"({\header )" + author + R"(\par})", wide = R"(\sect\sectd\pgwsxn16838\pghsxn11906)";
    return WriteFile(name, R"({\rtf1\margl850\sectd)" + header + R"(a\par b\par c)" + wide + header + R"(d\par e)" +
                               R"(\sect\sectd)" + header + R"(f\par g\par})");
  };
  const std::u16string source = write("source.rtf", "S"), target = write("target.rtf", "T");
  // Gives for each paragraph its text, page width, left margin and header. Two pastes with the
  // same result have put the same text on the same kind of pages.
  const auto listPages = [](TDoc& doc) {
    std::u16string pages;
    TShownHeaders shown = GetShownHeaders(doc);
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      const TSection* section = doc.GetPageSetupSection(par);
      pages += doc.Pars[par]->GetText() + Utf8ToWide(std::to_string(section->PageSetup.Width)) + u"," +
               Utf8ToWide(std::to_string(section->PageSetup.Left)) + GetHeaderLook(doc, shown[section][hsHeader]).Text +
               u" ";
    }
    return WideToUtf8(pages);
  };
  // With a as number 0, the ranges take b to e, b to f, d to f and b to d. They begin or end
  // inside a section or at its edge, on either kind of page.
  for (const TFragment& range : {TFragment{{1, 0}, {5, 0}}, {{1, 0}, {6, 0}}, {{3, 0}, {6, 0}}, {{1, 0}, {4, 0}}}) {
    SCOPED_TRACE(std::to_string(range.Start.Par) + "-" + std::to_string(range.End.Par));
    ASSERT_TRUE(Documents.OpenFile(source));
    GetClipNotesBank().Clear();
    ActiveDocument()->Select(range);
    for (const int copy : {cmCopy, cmCopyToClipNotes}) ASSERT_TRUE(ExecuteCommand(copy));
    for (const bool isNew : {false, true}) {
      isNew ? (void)Documents.NewDocument() : (void)Documents.OpenFile(target);
      TDoc& doc = *ActiveDocument();
      const auto pasteBy = [&](int command) {
        doc.SetCaretAt(isNew ? 0 : 1, 0, INT32_MAX, cfClearSelection);
        EXPECT_TRUE(ExecuteCommand(command));
        std::string pages = listPages(doc);
        // Each way of pasting must start from the same document, or the results couldn't be
        // compared.
        doc.Undo();
        return pages;
      };
      // The ordinary paste sets the measure for the clip notes, first from memory and then from
      // their file.
      const std::string pages = pasteBy(cmPaste);
      EXPECT_EQ(pasteBy(cmPasteClipNotes), pages);
      GetClipNotesBank().Save();
      FreeClipNotesBank();
      EXPECT_EQ(pasteBy(cmPasteClipNotes), pages) << "from the file";
    }
  }
  GetClipNotesBank().Clear();
}

TEST_F(ClipboardTest, TextThatWasCutIsInAFileBeforeItsDocumentIsSaved) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("source.rtf", "{\\rtf1 vers le haut\\par vers le bas\\par}")));
  TDoc& doc = *ActiveDocument();
  const auto saved = [](std::string_view text) {
    return LoadFileBytes(GetClipNotesFilePath()).find(text) != std::string::npos;
  };
  doc.Select(1, 0, 1, 11);
  ExecuteCommand(cmCutToClipNotes);
  // Saving the document would make the cut final on disk, so the notes have to be written with it
  // at once.
  ASSERT_TRUE(ExecuteCommand(cmSave));
  EXPECT_TRUE(saved("vers le bas"));
  doc.Select(0, 0, 0, 12);
  ExecuteCommand(cmCutToClipNotes);
  // With nothing saved, the notes follow by themselves one second after the cut: not yet at 999
  // ms, but at 1000.
  Wait(999);
  EXPECT_FALSE(saved("vers le haut")) << "nobody waits for it";
  Wait(1);
  EXPECT_TRUE(saved("vers le haut"));
}

TEST_F(ClipboardTest, ClipNotesOpenAtTheLastPiece) {
  std::u16string lines;
  for (int i = 0; i < 200; i++) lines += u"ligne\r";
  NewText(lines);
  for (const int id : {cmSelectAll, cmCopyToClipNotes, cmClipNotes}) ASSERT_TRUE(ExecuteCommand(id));
  App->ProcessMessages();
  TDoc& notes = *GetClipNotesBank().Doc;
  ASSERT_EQ(ActiveDocument(), &notes);
  EXPECT_EQ(notes.Caret.Par, notes.GetStoryEnd(stMainText));
  // The 200 lines fill more than two pages, so the view must have scrolled to show the caret at
  // the end.
  EXPECT_GT(notes.Caret.Page, 2);
  EXPECT_GT(notes.ScrollY, 0);
}

TEST_F(ClipboardTest, ClipNotesAreSavedWithAllAndClearedWithTheirText) {
  TDoc& notes = *GetClipNotesBank().Doc;
  notes.Do.TypeText(u"un\rdeux");
  ASSERT_TRUE(ExecuteCommand(cmSaveAll));
  EXPECT_NE(LoadFileBytes(GetClipNotesFilePath()).find("deux"), std::string::npos);
  // The notes counted as unsaved, and nothing else was open to be saved.
  EXPECT_FALSE(IsCommandEnabled(cmSaveAll));

  ExecuteCommand(cmClipNotes);
  App->ProcessMessages();
  // The page is turned first. Deleting all the text must also bring back the upright page, not
  // just empty the notes.
  for (const int id : {cmOrientation, cmSelectAll, cmDelete}) ASSERT_TRUE(ExecuteCommand(id));
  EXPECT_TRUE(GetClipNotesBank().IsEmpty());
  EXPECT_FALSE(GetCaretPageSetup(notes).Landscape);
}

TEST_F(ClipboardTest, CopiedFilesAreCollectedButNothingSecretIs) {
  const std::u16string files[] = {WriteFile("un.txt", "premier"), WriteFile("deux.txt", "second")};
  const std::string list = WideToUtf8(files[0]) + '\0' + WideToUtf8(files[1]) + '\0';
  TClippyBank& notes = GetClipNotesBank();
  notes.Clear();
  ExecuteCommand(cmClipNotesCollect);
  // The text beside the files holds just a path. What gets collected is the content of the two
  // files.
  Offer({{CF_HDROP, list}, Text(u"/un.txt")});
  EXPECT_EQ(TextOf(*notes.Doc), u"premier second ");
  TDoc& doc = NewText(u"secret");
  doc.Format = dfCOD;
  for (const int id : {cmSelectAll, cmCopy}) ExecuteCommand(id);
  // The same step that collected the files a moment ago. Text from a dfCOD document has to be
  // passed over.
  CaptureClipboard();
  EXPECT_EQ(TextOf(*notes.Doc), u"premier second ");
  ExecuteCommand(cmClipNotesCollect);
  doc.Format = dfRTF;
  // Puts the old flags back when the test ends, even if an assertion leaves it early.
  const TValueScope history(EditOptions.Flags, EditOptions.Flags | eoClipboardHistory);
  Offer({{CF_HDROP, list}});
  ASSERT_FALSE(GetClipboardManager().History.empty());
  EXPECT_EQ(WideToUtf8(GetClipboardManager().History[0].Caption), "\"un.txt, deux.txt\"");
  GetClipboardManager().PasteHistoryItem(0);
  EXPECT_TRUE(TextOf(doc).find(u"premier") != std::u16string::npos) << WideToUtf8(TextOf(doc));
}

TEST_F(ClipboardTest, ACollapsedHeadingTakesItsHiddenTextAlong) {
  TDoc& doc = NewText(u"avant\rUn\rsous un\rDeux\rsous deux\rfin");
  for (const int par : {1, 3}) doc.Pars[par]->Format.Set(ppOutlineLevel, 0);
  // From the bottom up, so Deux is collapsed while it is still visible. "fin" has no heading of
  // its own and is hidden with the text under Deux.
  for (const int par : {3, 1}) doc.ToggleCollapse(par);
  Wait();
  const std::u16string before = TextOf(doc);
  ExecuteCommand(cmSelectAll);
  ASSERT_TRUE(ExecuteCommand(cmCut));
  EXPECT_EQ(doc.Pars.Count(), 1);
  ASSERT_TRUE(ExecuteCommand(cmPaste));
  // Compares the beginning alone, since the paste may leave the document's own last paragraph
  // behind it.
  EXPECT_TRUE(TextOf(doc).starts_with(before)) << WideToUtf8(TextOf(doc));
  doc.Undo();
  doc.Undo();
  EXPECT_EQ(TextOf(doc), before);
  // Just the heading Un with its mark. "sous un" is hidden and must follow it to the front, and
  // Deux then comes right after "avant".
  doc.Select(1, 0, 1, doc.GetParLength(1));
  CopySelectionTo(doc, {0, 0}, true);
  EXPECT_TRUE(TextOf(doc).starts_with(u"Un sous un avant Deux")) << WideToUtf8(TextOf(doc));
}

TEST_F(ClipboardTest, ClipNotesOfTwoRunsComeTogether) {
  const auto add = [](TClippyBank& notes, std::u16string_view text) {
    TDoc source;
    source.StateFlags.set(sfEndWithParMark);
    source.InitNewDocument();
    source.Do.TypeText(text);
    source.Select(0, 0, 0, source.GetParLength(0) - 1);
    notes.CopyFragment(source);
  };
  DeleteFileW(GetClipNotesFilePath());
  // The two banks stand for two running programs that share one notes file. Both start before that
  // file exists.
  TClippyBank here, there;
  add(here, u"un");
  add(there, u"deux");
  here.Save();
  there.Save();
  // Saving merges instead of overwriting: "there" keeps its own piece first and takes in the one
  // that "here" has saved.
  EXPECT_EQ(TextOf(*there.Doc), u"deux un ");
  add(here, u"trois");
  here.Save();
  EXPECT_EQ(TextOf(*here.Doc), u"un trois deux ");
  there.Clear();
  there.Save();
  // Clearing removes the pieces that "there" knew, "deux" and "un". It had never seen "trois", so
  // that one survives in the file.
  EXPECT_EQ(TextOf(*TClippyBank().Doc), u"trois ");
  DeleteFileW(GetClipNotesFilePath());
}

TEST_F(ClipboardTest, FindingAndReplacingByKeys) {
  TDoc& doc = NewText(u"le chat, un chat, ce chat");
  doc.SetCaretAt(0, 0);
  User.Key('H', KeyModifiers::Ctrl);
  App->ProcessMessages();
  ASSERT_TRUE(TFindReplaceForm::Find());
  User.Type(u"chat");
  User.Key(VK_TAB);
  User.Type(u"rat");
  User.Key(VK_RETURN);
  App->ProcessMessages();
  ASSERT_EQ(doc.Selection[0], MakeParFragment(0, 3, 7));
  // Replaces the first match and goes on to the second. F3 below then selects the third, which is
  // why the typed x takes the place of the last "chat".
  User.Key('L', KeyModifiers::Alt);
  User.Key(VK_ESCAPE);
  App->ProcessMessages();
  EXPECT_FALSE(TFindReplaceForm::Get().GetVisible());
  User.Key(VK_F1 + 2);
  User.Type(u"x");
  App->ProcessMessages();
  EXPECT_EQ(TextOf(doc), u"le rat, un chat, ce x ");
  EXPECT_EQ(FindReplaceOptions.Find, std::vector<std::u16string>{u"chat"});
  doc.Format = dfCOD;
  TFindReplaceForm::Get().ShowSide(fsFind);
  App->ProcessMessages();
  User.Type(u"secret");
  User.Key(VK_RETURN);
  User.Key(VK_ESCAPE);
  App->ProcessMessages();
  EXPECT_EQ(TFindReplaceForm::Get().Criteria[fsFind].Text, u"secret");
  // The dialog still knows the text, but what is searched in a dfCOD document must stay out of the
  // stored list.
  EXPECT_EQ(FindReplaceOptions.Find, std::vector<std::u16string>{u"chat"});
}

TEST_F(ClipboardTest, ReplacingBeginsWithWhatIsNotKnownYet) {
  TDoc& doc = NewText(u"chat rat");
  TFindReplaceForm& form = TFindReplaceForm::Get();
  struct TCase {
    TFragment Selected;
    std::u16string_view Find, Replace;
  };
  // With nothing selected, the typed x replaces the old search text. With "rat" selected, at 5 to
  // 8, that word becomes the search text and the x goes into the replacement.
  for (const auto& [selected, find, replace] :
       {TCase{MakeParFragment(0, 0, 0), u"x", u""}, {MakeParFragment(0, 5, 8), u"rat", u"x"}}) {
    form.SetText(fsFind, u"chat");
    form.SetText(fsReplace, u"");
    doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
    if (selected.Start != selected.End) doc.Select(selected);
    User.Key('H', KeyModifiers::Ctrl);
    App->ProcessMessages();
    User.Type(u"x");
    App->ProcessMessages();
    EXPECT_EQ(form.GetText(fsFind), find);
    EXPECT_EQ(form.GetText(fsReplace), replace);
    User.Key(VK_ESCAPE);
    App->ProcessMessages();
  }
}

TEST_F(ClipboardTest, TheFindDialogIsReducedAndGrowsBack) {
  NewText(u"chat");
  TFindReplaceForm& form = TFindReplaceForm::Get();
  form.ShowSide(fsFind);
  App->ProcessMessages();
  const int full = form.GetHeight();
  for (const bool reduced : {true, false}) {
    // The same key toggles, so the first round shrinks the dialog and the second restores its full
    // height.
    User.Key('U', KeyModifiers::Alt);
    App->ProcessMessages();
    EXPECT_EQ(FindReplaceOptions.Size, reduced);
    EXPECT_EQ(form.GetHeight() < full, reduced);
  }
  form.Hide();
}

TEST_F(ClipboardTest, TheFindDialogDoesNotHideWhatItFinds) {
  std::u16string text;
  for (int i = 0; i < 90; i++) text += u"Une ligne qui passe sous la boîte de dialogue, et puis un chat.\r";
  TDoc& doc = NewText(text);
  TFindReplaceForm& form = TFindReplaceForm::Get();
  form.ShowSide(fsFind);
  App->ProcessMessages();
  form.SetText(fsFind, u"chat");
  TDocForm& window = *ActiveDocForm();
  for (int i = 0; i < 90; i++) {
    form.RunAction(faFindNext);
    const RECT caret = doc.GetCaretRect(), dialog = form.GetBoundsRect(), view = window.ViewRect;
    // The middle of the caret's height, first in pixels of the window. The dialog's rectangle is
    // in screen coordinates, so the point is converted before the second check.
    const POINT place = window.DocToViewPixels({caret.left, (caret.top + caret.bottom) / 2});
    ASSERT_TRUE(PtInRect(&view, place)) << i;
    ASSERT_FALSE(PtInRect(&dialog, window.ClientToScreen(place))) << i;
  }
  form.Hide();
}

TEST_F(ClipboardTest, ASearchKeepsToSelectedParagraphsUntilTheCaretMoves) {
  TDoc& doc = NewText(u"or\ror a or\ror\ror");
  doc.Select(MakeFragment(1, 0, 2, 2));
  TFindReplaceForm& form = TFindReplaceForm::Get();
  form.ShowSide(fsReplace);
  const auto run = [&](TFindAction action, std::u16string_view text, std::u16string_view replacement = {}) {
    form.SetText(fsFind, text);
    form.SetText(fsReplace, replacement);
    form.RunAction(action);
    return doc.GetSelStartPos();
  };
  // The selection covers paragraphs 1 and 2. After the match at {2, 0} the search returns to {1,
  // 0} and doesn't go on to paragraph 3.
  for (const TDocPos found : {TDocPos{1, 0}, {1, 5}, {2, 0}, {1, 0}}) EXPECT_EQ(run(faFindNext, u"or"), found);
  // "fer" is one letter longer than "or", so the next match has moved from offset 5 to 6.
  EXPECT_EQ(run(faReplaceNext, u"or", u"fer"), (TDocPos{1, 6}));
  run(faReplaceAll, u"or", u"fer");
  run(faReplaceAll, u"fer", u"zinc");  // also those at its edges
  EXPECT_EQ(TextOf(doc), u"or zinc a zinc zinc or ");

  doc.SetCaretAt(0, 1, 0, cfClearSelection);
  run(faReplaceAll, u"or", u"fer");  // nothing is selected
  form.Hide();
  // The caret at {0, 1} is already past the start of the first "or". The next one is in the last
  // paragraph, outside the old selection, and the replacement just before has left it alone.
  EXPECT_EQ(run(faFindNext, u"or"), (TDocPos{3, 0}));
}

TEST_F(ClipboardTest, ReplacingAllThatFollowsLeavesWhatStandsBefore) {
  TDoc& doc = NewText(u"or or\ror or");
  TFindReplaceForm& form = TFindReplaceForm::Get();
  form.ShowSide(fsReplace);
  form.SetText(fsFind, u"or");
  form.SetText(fsReplace, u"fer");
  // The caret stands inside the third "or", so that match no longer counts and only the fourth is
  // replaced.
  doc.SetCaretAt(1, 1, 0, cfClearSelection);
  EXPECT_TRUE(ExecuteCommand(cmReplaceAll));
  EXPECT_EQ(TextOf(doc), u"or or or fer ");
  doc.Select(0, 3, 0, 5);  // a match counts when it is selected
  EXPECT_TRUE(ExecuteCommand(cmReplaceAll));
  EXPECT_EQ(TextOf(doc), u"or fer fer fer ");
  doc.SetCaretAt(0, 3, 0, cfClearSelection);
  EXPECT_TRUE(ExecuteCommand(cmReplaceAll));
  EXPECT_EQ(TextOf(doc), u"or fer fer fer ");
  form.Hide();
}

TEST_F(ClipboardTest, OfSeveralSelectedWordsTheMenuIsAboutTheOneClickedOn) {
  TDoc& doc = NewText(u"grande maison blanche");
  doc.SetCaretAt(0, 10);
  // The caret is put into "maison" just to learn where to click, and is moved away again before
  // the two words are selected.
  const RECT place = doc.GetCaretRect();
  doc.SetCaretAt(0, 0);
  doc.Selection = MakeParFragment(0, 0, 6);
  doc.Selection.Gather(MakeParFragment(0, 7, 13));
  doc.SelectionChanged();
  // The menu holds up the program while it is open, so the key that closes it is queued before the
  // click.
  User.Later([this] { User.Key(VK_ESCAPE); });
  User.Click(ActiveDocForm()->GetHandle(), {place.left, (place.top + place.bottom) / 2}, MouseButton::Right);
  App->ProcessMessages();
  EXPECT_EQ(doc.Selection.Count(), 2);
  EXPECT_EQ(doc.GetSpanText(FindWordToLookUp(doc)), u"maison");
}

TEST_F(ClipboardTest, ASymbolIsInsertedInTheFontInWhichItIsShown) {
  for (const bool moves : {true, false}) {
    ASSERT_TRUE(Documents.OpenFile(WriteFile(
        "cases.rtf", "{\\rtf1{\\fonttbl{\\f0 Arial;}{\\f1\\fcharset2 Wingdings;}}\\f0 abc{\\f1\\fs40 \\'a8}\\par}")));
    TDoc& doc = *ActiveDocument();
    // Selects the symbol, so the dialog opens with its font.
    doc.Select(0, 3, 0, 4);
    ExecuteCommand(cmInsertSymbol);
    if (moves) doc.SetCaretAt(0, 1, 0, cfClearSelection);
    for (const int key : {VK_RETURN, VK_ESCAPE}) User.Key(key);
    App->ProcessMessages();
    doc.UpdateFieldIndex();
    ASSERT_EQ(doc.Fields.Count(), 1);
    EXPECT_NE(doc.Fields[0]->Code.find(u"Wingdings"), std::u16string::npos);
    // The sizes are in half points. Left alone, the new symbol replaces the old one and keeps its
    // \fs40. With the caret moved into "abc", it takes the 24 that RTF assumes when no size is
    // given.
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(doc.Fields[0]->End.Offset)[cpSize], moves ? 24 : 40);
    doc.UndoAll();
  }
}

TEST_F(ClipboardTest, SymbolsAndDatesAreInserted) {
  TDoc& doc = NewText(u"");
  ExecuteCommand(cmInsertSymbol);
  // Two steps to the right reach the pound sign, Enter inserts it, and Escape closes the dialog.
  for (const int key : {VK_RIGHT, VK_RIGHT, VK_RETURN, VK_ESCAPE}) User.Key(key);
  App->ProcessMessages();
  EXPECT_EQ(TextOf(doc), u"£ ");
  DateTimeFormats.GetLangInfo(GetCaretLanguage(doc)).DefDateFmt = 1;  // in words
  ExecuteCommand(cmInsertDate);
  EXPECT_NE(doc.Pars[0]->GetText().find(scNoBreakSpace), std::u16string::npos);
  DateTimeFormats.AutoUpdate = true;
  ExecuteCommand(cmInsertTime);
  doc.UpdateFieldIndex();
  // The date went in as plain text, because updating was switched on only afterwards. So the time
  // is the only field.
  ASSERT_EQ(doc.Fields.Count(), 1);
  EXPECT_TRUE(doc.Fields[0]->Code.starts_with(u"TIME \\@ \""));
}

}  // namespace
