// Bookmarks, hyperlinks, and the history of the links that were followed.
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/fields/Bookmarks.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/fields/LinkHistory.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/generated/Index.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/EditOptions.h"
#include "platform/Files.h"
#include "tests/editing/TestDoc.h"
#include "tests/editing/UndoneDoc.h"

using TNames = std::vector<std::u16string>;

TEST(Bookmarks, NamesAreProposedFromTheText) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"12 « vrais » mots. Suite").Par();
  // A name may not begin with a digit, hence the first "_". The blank, the « and the next blank
  // give three more, and what follows vrais is dropped.
  EXPECT_EQ(MakeBookmarkName(doc, MakeParFragment(0, 0, 12)), u"_12___vrais");
  doc.Do.FormatDropCaps({}, {dpDropped, 2, 0, {}});
  // The selection now begins behind the dropped 1, yet the name must still hold 12.
  EXPECT_EQ(MakeBookmarkName(doc, MakeParFragment(0, 1, 12)), u"_12___vrais");
  doc.PutCaret(0, 13);
  // With nothing selected, the word at the caret gives the name. MOTS then counts as the same name
  // in spite of its capitals, so a number is added, and an empty paragraph yields Signet_1.
  EXPECT_EQ(MakeBookmarkName(doc, {}), u"mots");
  doc.Do.InsertBookmark(u"MOTS");
  EXPECT_EQ(MakeBookmarkName(doc, {}), u"mots_1");
  doc.PutCaret(1, 0);
  EXPECT_EQ(MakeBookmarkName(doc, MakeCaretFragment(1, 0)), u"Signet_1");
}

TEST(Bookmarks, NoNameIsLongerThanOtherProgramsRead) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"30 novembre 1959 – Augustin à Maître Vasseur, notaire");
  // The same text is proposed twelve times, so the number that tells the names apart grows to two
  // digits. It has to take the place of letters, not lengthen the name.
  for (int i = 0; i < 12; i++) {
    const std::u16string name = MakeBookmarkName(doc, doc.GetParRange(0));
    EXPECT_EQ(name.size(), MaxBookmarkNameLength);
    EXPECT_FALSE(doc.FindBookmark(name));
    doc.Do.InsertBookmark(name);
  }
  doc.Mark(MakeParFragment(0, 0, 2));
  // A second range makes InsertBookmark find a further name by itself, and that one must keep the
  // limit too.
  doc.Selection.Add(MakeParFragment(0, 3, 11));
  doc.Do.InsertBookmark(MakeBookmarkName(doc, doc.GetParRange(0)));
  for (const std::u16string& name : GetBookmarkNames(doc)) EXPECT_EQ(name.size(), MaxBookmarkNameLength);
}

TEST(Bookmarks, EachRangeGetsOneAndTheWayThroughThemWraps) {
  TUndoneDoc doc;
  TDocBuilder(doc)
      .Field(fkBookmark, 0, u"A", u"ancien")
      .Field(fkBookmark, 0, u"a_2", u"x")
      .Par()
      .Par(u" un deux trois ");
  doc.Mark(MakeParFragment(1, 1, 3));
  doc.Selection.Add(MakeParFragment(1, 4, 8));
  // a takes the name from A, which goes. The second range would be a_2, but that is in use, so it
  // becomes a_3.
  doc.Act([&] { doc.Do.InsertBookmark(u"a"); });
  EXPECT_EQ(GetBookmarkNames(doc), (TNames{u"a_2", u"a", u"a_3"}));
  doc.PutCaret(1, 10);
  // Behind the last bookmark the way leads on to the first, a_2, at offset 6 behind ancien.
  // Backwards from there it leads to the last, a_3.
  GoToNextBookmark(doc, true);
  EXPECT_EQ(doc.Caret, (TDocPos{0, 6}));
  GoToNextBookmark(doc, false);
  EXPECT_EQ(doc.Caret, (TDocPos{1, 4}));
}

TEST(Hyperlinks, AreMadeRewrittenAndUnmade) {
  // The look of links is an option shared by the whole program, so the test sets its own rather
  // than rely on what it finds.
  const TValueScope look(EditOptions.HLinkFormat, TCharFormat{{cpUnderline, ulSingle}, {cpColor, 0xFF0000}});
  TUndoneDoc doc;
  TDocBuilder(doc).Format({{cpColor, 255}}).Par(u"un deux trois").Par(u"seul");
  doc.Mark(MakeParFragment(0, 3, 7));
  doc.Selection.Add(MakeParFragment(1, 0, 4));
  // The given text replaces both selected ranges, and each becomes a link of its own.
  doc.Act([&] { doc.Do.InsertHyperlink(BuildHyperlinkField({u"f.rtf", u"ici", u""}), u"L"); });
  EXPECT_EQ(doc.Text(), "un L trois|L|");
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpUnderline], ulSingle);
  doc.MarkPars(0, 1);
  doc.Act([&] { doc.Do.RefreshHyperlinkTexts(); });
  EXPECT_EQ(doc.Text(), "un f.rtf#ici trois|f.rtf#ici|");
  ASSERT_TRUE(doc.FindFieldOfType({0, 3}, ftHyperlink));
  // f.rtf#ici has nine characters, so the link that began at 3 must now end at 12.
  EXPECT_EQ(doc.GetFieldRange(*doc.FindFieldOfType({0, 3}, ftHyperlink)), MakeParFragment(0, 3, 12));
  doc.MarkPars(0, 1);
  doc.Act([&] { doc.Do.RemoveHyperlinks(); });
  // The words stay, but the underline and the colour of the link are gone: one format, the colour
  // of the text, covers the document.
  EXPECT_EQ(DumpDocument(doc), "{Color 255}un f.rtf#ici trois¶\nf.rtf#ici¶\n");
}

// Files know no fields that overlap.
TEST(Hyperlinks, ArePartedWhereAnotherFieldBeginsOrEnds) {
  // The title field covers d and e, offsets 3 to 5. A link from 1 to 4 would cross its beginning
  // and is parted there, one from 4 to 7 at its end. From 1 to 7 it holds the whole field, and
  // from 3 to 4 it lies inside, so both stay in one piece.
  for (const auto& [from, to, parted] :
       {std::tuple(1, 4, u"bc|d|"), {4, 7, u"e|fg|"}, {1, 7, u"bcdefg|"}, {3, 4, u"d|"}}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Text(u"abc").Field(fkField, ftTitle, u"TITLE", u"de").Par(u"fgh");
    doc.Mark(MakeParFragment(0, from, to));
    doc.Act([&] { doc.Do.InsertHyperlink(u"HYPERLINK \"a.fr\"", u""); });
    std::u16string links;
    for (const TField* link : doc.CollectFields(doc.GetMainTextRange(), fkField, ftHyperlink))
      links += doc.GetText(doc.GetFieldRange(*link), stPlain) + u"|";
    EXPECT_EQ(links, parted);
  }
}

TEST(Bookmarks, StayOneWhereSomethingIsPastedOverThemAndTypedBehind) {
  TTestDoc doc;
  TDocBuilder(doc).Field(fkBookmark, 0, u"a", u"cd").Par().Par(u"z");
  // The selection is exactly the text of the bookmark, so the paste replaces what stands between
  // its two marks.
  doc.Select(MakeParFragment(0, 0, 2));
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1 un\par\par})")));
  doc.Do.TypeText(u"x");
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Hyperlinks, EndInFrontOfTheMarkOfTheirLastParagraph) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"un").Par(u"deux").Par();
  doc.Mark({{0, 0}, {2, 0}});
  doc.Act([&] { doc.Do.InsertHyperlink(u"HYPERLINK \"a.fr\"", u""); });
  // The selection runs to {2, 0} and so includes the mark behind deux. The link stops in front of
  // it, at {1, 4}.
  EXPECT_EQ(doc.GetFieldRange(*doc.FindFieldOfType({0, 0}, ftHyperlink)), (TFragment{{0, 0}, {1, 4}}));
}

TEST(Hyperlinks, OverSeveralParagraphsStayWithEachThatMoves) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Par(u"un").Par(u"deux").Par(u"trois").Par(u"quatre");
  // One link covers un and deux, the other trois and quat.
  for (const int par : {0, 2}) {
    doc.Select({{par, 0}, {par + 1, 4}});
    doc.Do.InsertHyperlink(u"HYPERLINK \"a.fr\"", u"");
  }
  doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
  // deux moves down between trois and quatre, into the range of the other link. Both links are
  // torn apart, and each piece must go on as a link, so that the four paragraphs still begin with
  // one.
  doc.Do.MoveParagraphs(false);
  for (int par = 0; par < 4; par++) EXPECT_TRUE(doc.FindFieldOfType({par, 0}, ftHyperlink)) << par;
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Hyperlinks, BesideAnIndexAreSaved) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un").Par().Par(u"deux");
  doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
  InsertIndex(doc, u"INDEX \\c 2", nullptr);
  const std::string bytes = doc.WriteBytes(dfRTF);
  const int32_t mark = doc.GetParLength(2) - 1;
  // The first selection runs from the text into the index, the second from the index into the text
  // behind it, and the third holds nothing but the mark that closes paragraph 2. Each starts from
  // the saved bytes, as the link changes the document.
  for (const TFragment& selected : {TFragment{{0, 0}, {2, 5}}, {{2, 3}, {4, 2}}, {{2, mark}, {3, 0}}}) {
    TTestDoc linked;
    ASSERT_TRUE(linked.LoadBytes(bytes));
    linked.Select(selected);
    linked.Do.InsertHyperlink(u"HYPERLINK \"a.fr\"", u"");
    EXPECT_EQ(FindLoss(linked), "") << selected.Start.Par;
  }
}

TEST(Hyperlinks, LeaveTheEndOfASectionOut) {
  TTestDoc doc;
  TDocBuilder(doc).Text(u"texte").SectionBreak().Par(u"suite");
  // The selection takes in the section break at offset 5, but the link has to end in front of it.
  doc.Select({{0, 1}, {1, 0}});
  doc.Do.InsertHyperlink(u"HYPERLINK \"lien\"", u"");
  doc.UpdateFieldIndex();
  EXPECT_EQ(doc.GetFieldRange(*doc.Fields[0]), MakeParFragment(0, 1, 5));
}

TEST(Fields, ThatEndOrStandBehindCopiedRowsLeaveNoMarkAlone) {
  // The first field begins in the last cells and ends behind the row; the bookmark stands wholly
  // behind it. If the rows go into the table and the rest is dropped, one mark of a pair could
  // stay without the other.
  const char* const endings[] = {
      R"({\field{\*\fldinst HYPERLINK "x"}{\fldrslt d\cell e\cell\row\pard\par}}})",
      R"(d\cell e\cell\row\pard{\*\bkmkstart x}{\*\bkmkend x}\par})",
  };
  for (const std::string rows : endings) {
    for (const int cells : {0, 1, 2}) {  // that are selected
      TTestDoc doc;
      TDocBuilder(doc).Row({u"a", u"b"}).Par(u"c");
      doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
      // With 0 the caret just stands in the first cell, 1 selects that cell, and 2 selects both.
      if (cells > 0) doc.Select({{0, 0}, {cells - 1, 2}});
      Paste(doc, TPasteData::FromRtf(R"({\rtf1\trowd\cellx1000\cellx2000\pard\intbl )" + rows));
      EXPECT_EQ(FindFault(doc), "") << rows << cells;
    }
  }
}

TEST(Hyperlinks, EndInFrontOfTheMarkWithWhichANoteBegins) {
  TTestDoc doc;
  for (const int id : {siNormal, siEndnoteText}) doc.EnsureBuiltinStyle(id);
  TDocBuilder(doc).Par(u"a");
  doc.Do.InsertNote(true, u"*", u"");
  // Offset 0 lies in front of the mark of the note, so the link typed there must not take that
  // mark in.
  doc.SetCaretAt(doc.GetStoryStart(stEndnotes), 0, INT32_MAX, cfClearSelection);
  doc.Do.InsertHyperlink(u"HYPERLINK \"lien\"", u"lien");
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Hyperlinks, StayApartWhenOneOfTwoStandsInAnotherField) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Par(u"z");
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  const std::string link = R"({\field{\*\fldinst HYPERLINK "x"}{\fldrslt b}})";
  // The two links have the same address and touch, but the first lies inside the AUTHOR field.
  // Joined, they would cross the end of that field.
  Paste(doc, TPasteData::FromRtf(R"({\rtf1{\field{\*\fldinst AUTHOR}{\fldrslt a)" + link + "}}" + link + "\\par}"));
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Hyperlinks, AnAddressThatGrowsLeavesTheLinkBesideIt) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Field(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"", u"a.fr").Par().Par();
  // From 1 to 5 are ".fr" and the paragraph mark, without the a. The part pasted in front of the
  // link thus carries its address but not its full text.
  doc.Select(MakeParFragment(0, 1, 5));
  TPasteData part = CopySelection(doc);
  part.Mode = pmCellContent;
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  Paste(doc, part);
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Hyperlinks, AnAddressThatBeginsInAnotherFieldIsNotAllOfOne) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Field(fkField, ftAuthor, u"AUTHOR", u"par d").Par();
  // The caret stands at the end of the field. The pasted .fr follows its d, so the two read as one
  // address although it begins inside AUTHOR.
  doc.SetCaretAt(0, 5, INT32_MAX, cfClearSelection);
  Paste(doc, TPasteData::FromRtf(R"({\rtf1{\field{\*\fldinst HYPERLINK ".fr"}{\fldrslt .fr}}})"));
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Hyperlinks, EndBehindTheirBeginningWhereATableOfContentsEndsInFrontOfNewText) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Par();
  // The table of contents ends at {4, 2} and the link just before it, at {4, 1}. The paste
  // replaces the link's whole text up to the end of both, and the link must still end behind its
  // own beginning.
  doc.InsertFieldMarks(*doc.NewField(fkField, ftToc, u"TOC"), {{0, 0}, {4, 2}});
  doc.InsertFieldMarks(*doc.NewField(fkField, ftHyperlink, u"HYPERLINK \"a.fr\""), {{3, 0}, {4, 1}});
  doc.Select({{3, 0}, {4, 2}});
  Paste(doc, TPasteData::FromRtf(R"({\rtf1 z})"));
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Hyperlinks, HoldTheMarkBehindATableOfContentsAlsoInFrontOfASection) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Par(u"T").SectionBreak(sbNextPage).Par(u"suite");
  // T is one letter, so the ranges from 0 to 2 include the mark of its paragraph. Both fields end
  // right in front of the paragraph with the section break.
  doc.InsertFieldMarks(*doc.NewField(fkField, ftToc, u"TOC"), {{0, 0}, {0, 2}});
  doc.InsertFieldMarks(*doc.NewField(fkField, ftHyperlink, u"HYPERLINK \"a.fr\""), {{0, 0}, {0, 2}}, doc.LastMark, 0);
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Hyperlinks, EndInFrontOfAnIndexThatComesIntoThemAndGoOnBehindIt) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Field(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"", u"a.fr").Par();
  doc.SetCaretAt(0, 3, INT32_MAX, cfClearSelection);
  InsertIndex(doc, u"INDEX \\c 2");
  const TFragment whole{{0, 0}, doc.GetParEndPos(doc.GetStoryEnd(stMainText))};
  // The caret was inside the address, behind "a.f". The index brings breaks of its own, so one
  // link remains in front of it and one behind.
  EXPECT_EQ(doc.CollectFields(whole, fkField, ftHyperlink).Count(), 2);
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Hyperlinks, TextThatIsNoLinkAnyMoreDoesNotLookLikeTheOneBesideIt) {
  for (const int32_t removed : {0, 2}) {
    // With an empty rest, the paragraph mark alone has the plain colour. When the first link is
    // removed, the text next to it is the other link, whose colour must not be taken.
    for (const char16_t* rest : {u"", u" suite"}) {
      TUndoneDoc doc;
      TDocBuilder builder(doc);
      builder.Format({{cpColor, 0xFF0000}});
      for (const char16_t* text : {u"un", u"deux"}) builder.Field(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"", text);
      builder.Format({{cpColor, AutoColor}}).Par(rest);
      doc.Act([&] {
        doc.Do.Run(daRemoveHyperlink, [&] { RemoveHyperlink(doc, *doc.FindFieldOfType({0, removed}, ftHyperlink)); });
      });
      EXPECT_EQ(doc.Pars[0]->GetPlainFormat(removed + 1)[cpColor], AutoColor) << removed;
      // 3 - removed lies in the other link: 3 in deux when un is freed, 1 in un when deux is.
      EXPECT_EQ(doc.Pars[0]->GetPlainFormat(3 - removed)[cpColor], 0xFF0000) << removed;
    }
  }
}

TEST(Hyperlinks, TheHistoryLeadsBackAndForth) {
  TUndoneDoc doc;
  TDocBuilder build(doc);
  for (const char16_t* anchor : {u"but", u"but", u"but", u"perdu"}) {
    build.Field(fkField, ftHyperlink, BuildHyperlinkField({u"", anchor, u""}), u"lien").Par();
  }
  build.Field(fkBookmark, 0, u"but", u"ici").Par();
  const auto link = [&](int par) -> TField& { return *doc.FindFieldOfType({par, 0}, ftHyperlink); };
  // There is no bookmark perdu. A link that leads nowhere must not enter the history either.
  EXPECT_FALSE(doc.Links.Follow(link(3)));
  EXPECT_FALSE(doc.Links.CanGoBack());
  doc.Links.Follow(link(0));
  doc.Links.Follow(link(1));
  doc.Links.GoBack();
  EXPECT_EQ(doc.Caret.Par, 1);
  doc.Links.GoForward();
  EXPECT_EQ(doc.Caret.Par, 4);
  doc.Links.GoBack();
  // After going back from the second link, following the third replaces it in the history, which
  // then holds the first and the third, with nothing ahead.
  doc.Links.Follow(link(2));
  EXPECT_FALSE(doc.Links.CanGoForward());
  // The link to go back to is gone, so the way leads on to the one before it, in paragraph 0.
  doc.Do.DeleteFields({&link(2)});
  doc.Links.GoBack();
  EXPECT_EQ(doc.Caret.Par, 0);

  // This host answers 6 to any message box, so the check runs without a user. It is expected to
  // stop at the broken link and select it.
  struct : THost {
    int ShowOptionalMessageBox(TOptionalMessage, std::string_view, TMessageKind, TMessageButtons) override { return 6; }
  } agreeing;
  SetHost(&agreeing);
  CheckBrokenHyperlinks(doc);
  // The host is a local object, so it has to be taken back before the test ends.
  SetHost(nullptr);
  EXPECT_TRUE(doc.Selection == MakeParFragment(3, 0, 4));
}

TEST(Hyperlinks, AFileIsFoundWhereTheDocumentHasGoneWithIt) {
  namespace fs = std::filesystem;
  const fs::path folder = fs::temp_directory_path() / ("VelLinks" + std::to_string(getpid()));
  fs::create_directories(folder / "stick/2026");
  // The files need a name and a place, not a real content, since the host below does not read
  // them.
  for (const char* name : {"stick/a.cod", "stick/2026/b.rtf", "here.rtf"}) std::ofstream(folder / name) << "x";
  const std::u16string place = PathFromNative(folder.native());
  struct : THost {
    // Keeps the name that was asked for and reports success; the comma makes the assignment come
    // first.
    bool ActivateDocument(std::u16string_view fileName) override { return Opened = fileName, true; }
    std::u16string Opened;
  } host;
  SetHost(&host);
  // A file that is gone from its old place is looked for by the end of its path, starting from the
  // folder of the document: /gone/stick/a.cod is found as stick/a.cod. One that still exists is
  // taken as it is, and one that is found nowhere, such as c.rtf, keeps the name in the link.
  const std::pair<std::u16string, std::u16string> cases[] = {
      {u"/gone/stick/a.cod", place + u"/stick/a.cod"},
      {u"file:///gone/stick/2026/b.rtf", place + u"/stick/2026/b.rtf"},
      {place + u"/here.rtf", place + u"/here.rtf"},
      {u"2026\\b.rtf", place + u"/stick/2026/b.rtf"},  // as Windows writes it
      {u"file:///C:\\Users\\Marie\\stick\\a.cod", place + u"/stick/a.cod"},
      {u"/gone/c.rtf", u"/gone/c.rtf"}};
  for (const auto& [target, file] : cases) {
    TUndoneDoc doc;
    // Just the name counts here, as it gives the folder to start from; journal.cod itself is not
    // created.
    doc.FileName = place + u"/stick/journal.cod";
    TDocBuilder(doc).Field(fkField, ftHyperlink, BuildHyperlinkField({target, u"", u""}), u"lien").Par();
    doc.Links.Follow(*doc.FindFieldOfType({0, 0}, ftHyperlink));
    EXPECT_EQ(host.Opened, file);
  }
  SetHost(nullptr);
  fs::remove_all(folder);
}
