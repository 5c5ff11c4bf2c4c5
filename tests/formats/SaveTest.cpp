// What is saved is there again when it is opened.
#include <gtest/gtest.h>

#include "document/layout/Box.h"
#include "document/model/FieldTypes.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "formats/Document.h"
#include "formats/Writing.h"
#include "formats/files/RecoveryCopies.h"
#include "formats/interchange/html/ClipboardPage.h"
#include "formats/native/rtf/RtfWriter.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Encryption.h"
#include "foundation/settings/FileOptions.h"
#include "platform/Files.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/Packages.h"

namespace {

// Saves the document as RTF, loads the bytes into a fresh document and returns the dump of that
// one, to be compared with another dump. A failed load is recorded as a failure, but the dump is
// returned all the same.
std::string Reopened(TDoc& doc) {
  TDoc again;
  again.StateFlags.set(sfEndWithParMark);
  EXPECT_TRUE(again.LoadBytes(doc.WriteBytes(dfRTF)));
  return DumpDocument(again);
}

}  // namespace

TEST(RtfWriter, AFormatForAFewLettersStandsInAGroup) {
  TDoc doc;
  TDocBuilder(doc).Text(u"a").Format({{cpBold, 1}}).Text(u"b").Format({{cpBold, 0}}).Text(u"c").Par();
  const std::string rtf = doc.WriteBytes(dfRTF);
  EXPECT_TRUE(rtf.starts_with("{\\rtf1\\ansi\\uc0\\deflang")) << rtf.substr(0, 60);
  // The closing brace ends the bold, so "c" follows without a command that switches it off.
  EXPECT_NE(rtf.find("a{\\b b}c\\par"), std::string::npos) << rtf;
}

TEST(Saving, AFieldWithinTheCodeOfAnotherStaysOne) {
  TDoc doc;
  // The IF compares a formula, which itself contains a page field, with a bare bookmark name. The
  // braces around "a" are typed text and must not become a field.
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\field{\*\fldinst { IF }{\field{\*\fldinst { = {\field{\*\fldinst page}{\fldrslt 2}} + 1 }})"
      R"({\fldrslt {3}}}{ = "{\field{\*\fldinst Total}}" "\{ a \}" "b" }}{\fldrslt {b}}}\par})"));
  EXPECT_FALSE(doc.LostContent);
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    const std::string bytes = doc.WriteBytes(format);
    const std::string text = format == dfDOCX ? Unzipped(bytes)["word/document.xml"] : bytes;
    // Braces in front of these names would mean that an inner field was written as typed text
    // instead of as a field.
    for (const char* typed : {"{ PAGE", "{ REF", "{ ="}) EXPECT_EQ(text.find(typed), text.npos) << text;
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(bytes, format));
    EXPECT_EQ(again.GetText(again.GetParRange(0)), u"b\r\n");
    // The outermost field comes first and shows the inner ones in braces. The bare name has become
    // a REF, and the typed braces are still there.
    EXPECT_EQ(WideToUtf8(again.FieldObjects[0]->Code), R"(IF { = { PAGE } + 1 } = "{ REF Total }" "{ a }" "b")");
    EXPECT_FALSE(again.LostContent);
  }
}

TEST(Saving, AnEmptyBookmarkStaysInFrontOfASymbol) {
  TDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder text(doc);
  const TField* symbol = text.Begin(fkField, ftSymbol, u"SYMBOL 167 \\f \"Symbol\"");
  // The bookmark opens and closes inside the field, in front of the sign, so it covers nothing.
  text.End(text.Begin(fkBookmark, 0, u"ici")).Text(u"§").End(symbol).Par();
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    const TField* bookmark = again.FindBookmark(u"ici");
    ASSERT_TRUE(bookmark) << format;
    // Start and end are both 0: the bookmark has neither moved behind the sign nor grown over it.
    EXPECT_EQ(again.GetFieldRange(*bookmark), MakeParFragment(0, 0, 0)) << format;
  }
}

TEST(Saving, FieldsWithoutAResultStayAndShowNothing) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\field{\*\fldinst SET a "b"}}Cher{\field{\*\fldinst IF "M" = "F" "e" ""}{\fldrslt }}{\field{\*\fldinst )"
      R"(MERGEFIELD Nom}{\fldrslt }} ami, l'{\b{\field{\*\fldinst TC "Arbre"}}arbre}{\field{\*\fldinst REF a}})"
      R"({\field{\*\fldinst ASK c "Qui ?"}{\fldrslt{\*\bkmkstart c}M.\~Dupont{\*\bkmkend c}}}\par})"));
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    // Only the text outside the fields and the word beside the TC entry is shown. The answer of
    // ASK is hidden, though it is stored in the file.
    EXPECT_EQ(again.GetText(again.GetParRange(0)), u"Cher ami, l'arbre\r\n");
    EXPECT_EQ(DumpPar(*again.Pars[0]), DumpPar(*doc.Pars[0]));
    // SET, IF, MERGEFIELD, TC, REF and ASK, and the bookmark inside the answer.
    EXPECT_EQ(again.FieldObjects.Count(), 7);
    const std::string rtf = again.WriteBytes(dfRTF);  // what was answered is still there
    EXPECT_NE(rtf.find(R"({\*\bkmkstart c}M.\'a0Dupont{\*\bkmkend c}}})"), rtf.npos) << rtf;
  }
}

TEST(RtfWriter, ADocumentIsTheSameWhenItIsOpenedAgain) {
  TDoc doc;
  TRowFormat row;
  row.Cells.resize(2);
  row.Cells[0].RightEdge = 2000;
  row.Cells[1].RightEdge = 4000;
  row.Cells[1].Shading = 0x00FF00;
  // Puts much into one document that a writer can get wrong: braces and backslashes, which RTF
  // must escape, a character that takes two UTF-16 units, table rows, a note, a bookmark, a link
  // and a second section.
  TDocBuilder(doc)
      .Par(u"Titre {accolades} \\ et \U0001F600 é П", {{ppAlignment, 1}, {ppSpaceAfter, 240}})
      .Text(u"Du ")
      .Format({{cpItalic, 1}, {cpSize, 30}, {cpColor, 0x0000FF}})
      .Text(u"texte")
      .Special(scTab)
      .Special(scLineBreak)
      .Special(scNoBreakSpace)
      .Format({{cpItalic, 0}})
      .Text(u" fin")
      .Par()
      .Row({u"a", u"b"}, row)
      .Par(u"entre", {{ppLeftIndent, 720}, {ppFirstIndent, -360}})
      .Text(u"Note")
      .Note(u"au bas de la page")
      .Par(u" puis la suite")
      .Field(fkBookmark, 0, u"signet", u"marqué")
      .Par(u"", {{ppKeepWithNext, 1}})
      .Field(fkField, ftHyperlink, u"HYPERLINK \"http://exemple.fr\"", u"lien")
      .Par(u" derrière")
      .SectionBreak(sbContinuous, u"section")
      .Par(u"dernier");
  const std::string first = Reopened(doc);
  EXPECT_EQ(first, DumpDocument(doc));
  TDoc again;
  again.LoadBytes(doc.WriteBytes(dfRTF));
  // A second round must change nothing more. If something shifted a little with each save, the
  // first comparison alone could miss it.
  EXPECT_EQ(Reopened(again), first);
}

TEST(Save, WhatIsSaidOfPicturesForTheBlindIsKept) {
  TDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder text(doc);
  // One shape stands in the line and one floats, as the formats may store the two differently.
  for (TShape* shape : {text.Shape(1440, 1440), text.FloatingShape(1440, 1440, wkSquare, {0, 0, 1440, 1440})}) {
    ASSERT_TRUE(SetPicture(*shape, LoadFileBytes(Fixture("pictures/rgb8.png"))));
    shape->Props.Title = u"Écran {1}";
    // Braces, quotes, ampersand, backslash and line breaks each mean something in one of the
    // formats and come back only if they are escaped there.
    shape->Props.Description = u"Une \"cloche\" & C:\\réglages\n\nà droite";
  }
  text.Par(u"Texte");
  const std::pair<int, std::string> files[] = {{dfDOCX, doc.WriteBytes(dfDOCX)},
                                               {dfDOC, doc.WriteBytes(dfDOC)},
                                               {dfRTF, doc.WriteBytes(dfRTF)},
                                               {ClipboardHtml, html::MakeClipboardHtml(doc.WriteBytes(dfRTF))}};
  for (const auto& [format, bytes] : files) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(bytes, format));
    ASSERT_EQ(again.Shapes.Count(), 2) << format;
    for (int i = 0; i < 2; i++) {
      const TShapeProps& props = again.Shapes[i]->Props;
      std::u16string text = doc.Shapes[i]->Props.GetAlternativeText();
      // The page for the clipboard is expected to give line breaks back as spaces, so the expected
      // text is changed in the same way.
      if (format == ClipboardHtml) std::ranges::replace(text, u'\n', u' ');
      EXPECT_EQ(props.GetAlternativeText(), text) << format;
      // Only for DOCX must the title come back as a title; for the others it is enough that the
      // whole alternative text is the same.
      EXPECT_TRUE(format != dfDOCX || props.Title == u"Écran {1}");
    }
    EXPECT_FALSE(again.LostContent) << format;
  }
}

// Items that are cut and pasted find the list that they left by its look.
TEST(Save, AListLooksTheSameInAllFormats) {
  TDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Par(u"un");
  TAutoList& list = *doc.NewAutoList();
  list.SingleLevel = true;
  // The number of level 0 followed by a dot, so the item shows "1.".
  list.Levels[0].NumberText = {0, u'.'};
  list.Levels[0].ParFormat = {{ppFirstIndent, -360}, {ppLeftIndent, 720}};
  // A paragraph refers to its list by the handle, which the property stores as a plain integer.
  doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(list.Handle()));
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    ASSERT_TRUE(again.Pars[0]->GetList()) << format;
    // The list read back is another object in another document, so its look is compared and not
    // its identity.
    EXPECT_TRUE(again.Pars[0]->GetList()->Equals(list)) << format;
  }
}

// Others would count it, and the item behind it would be the third.
TEST(Save, WhatAMergeHidesIsInNoList) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\ls1 Article;}}{\*\listtable{\list\listid1)"
                            R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}{\levelnumbers\'01;}}}})"
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
                            R"(\trowd\clvmgf\cellx2000\cellx4000\pard\intbl\s1\ls1 a\cell b\cell\row)"
                            R"(\trowd\clvmrg\cellx2000\cellx4000\cell c\cell\row\pard d\par})"));
  // The first row ends with the paragraph of its row mark, and the next one is the first cell of
  // the second row, which the merge hides.
  const int hidden = doc.GetRowRange(0).End.Par + 1;
  // The hidden paragraph does have a list here, by way of its style. Without this check the test
  // could pass with nothing to take away.
  ASSERT_TRUE(doc.IsVMergeContinuation(hidden) && doc.Pars[hidden]->GetList());
  for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    EXPECT_FALSE(again.Pars[hidden]->GetList()) << format;
    // "a" is 1 and "b" is 2, so "c" gets 3 only if the hidden cell between them isn't counted.
    EXPECT_EQ(again.Pars[hidden + 1]->ListNumber, 3) << format;
  }
}

TEST(Save, FilesSayHowLongTheTextIsNow) {
  TDoc doc;
  // The numbers in the file are wrong on purpose: none of them may find its way into what is
  // saved.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\info{\nofpages1}{\nofwords900}{\nofchars9}}un\page deux\page trois\par})"));
  for (const int pages : {0, 3}) {  // nobody has counted them yet; all are laid out
    if (pages > 0) doc.PaginateAll();
    for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(doc.WriteDocument(doc.FileOptions(format)), format));
      const TAutoDocProps& props = again.Props.Auto;
      // Three words with 2, 4 and 5 letters make 11 characters; the page breaks don't count. The
      // pages stay 0 until the document has been laid out.
      EXPECT_EQ((std::array{props.Pages, props.Words, props.Chars}), (std::array{pages, 3, 11})) << format;
    }
  }
}

// Other programs don't compute all fields: what they find must belong together.
TEST(Save, AHeaderIsWrittenAsItsFirstPageShowsIt) {
  TDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder text(doc), area(doc, stHeadersFooters);
  // Each word begins a page, so both the style reference and the page number differ from page to
  // page.
  for (const char16_t* word : {u"un", u"deux", u"trois"}) text.Par(word, {{ppPageBreakBefore, 1}});
  TField* header = doc.Sections[0]->HeaderFooters[hsHeader] = area.Begin(fkHeaderFooter);
  area.Field(fkField, ftStyleRef, u"STYLEREF Normal", u"?").Text(u", ").Field(fkField, ftPage, u"PAGE", u"?");
  area.Special(scParEnd).End(header).Close({});
  doc.PaginateAll();
  const auto shown = [](TDocModel& of) {
    return of.GetText(of.GetFieldRange(*of.Sections[0]->HeaderFooters[hsHeader]), stPlain);
  };
  doc.ToggleHeaderFooterEditing();
  // Opens the header on the third page, counted from 0, so that the fields show "trois, 3" at the
  // moment of saving.
  doc.EnterHeaderFooterEditing(doc.EditedField, 2);
  ASSERT_EQ(shown(doc), u"trois, 3 ");
  for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    // A file stores one result for the header, and it must be that of the first page in both
    // fields, not that of the page being edited.
    EXPECT_EQ(shown(again).substr(0, 5), u"un, 1") << format;
  }
  // Saving may not change what the user sees: the header that is open still shows the values of
  // its own page.
  EXPECT_EQ(shown(doc), u"trois, 3 ");
}

TEST(Save, OnlyThePagesOfASectionHaveAFirstOne) {
  TDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  // "b" begins a new page in any case, by its paragraph format. Even so, after a continuous break
  // the section counts as having no first page of its own.
  TDocBuilder(doc).Par(u"a").SectionBreak().Par(u"b", {{ppPageBreakBefore, 1}});
  for (const auto& section : doc.Sections) section->PageSetup.TitlePage = 1;
  for (const bool goesOn : {false, true}) {
    // The break belongs to the section that it ends, so the first section decides how the second
    // one begins.
    doc.Sections[0]->Format.BreakKind = goesOn ? sbContinuous : sbNextPage;
    for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
      EXPECT_EQ(again.Sections[0]->PageSetup.TitlePage, 1);
      // Kept after a break to a new page, dropped after a continuous one. The first section keeps
      // its setting in both cases.
      EXPECT_EQ(again.Sections[1]->PageSetup.TitlePage, !goesOn) << format;
    }
  }
}

TEST(Save, EmptyPagesBeforeAChapterStay) {
  // Three ways to leave an empty page between "a" and "b". The breaks and the \pagebb of "b" may
  // neither merge into fewer pages nor add up to more.
  for (const char* const before : {R"(a\par\page\par\page\par)", R"(a\page\par\page\par)", R"(a\sect\page\par)"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(std::string(R"({\rtf1 )") + before + R"(\pard\pagebb b\par})"));
    for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
      // The pages are counted in the document read back, which must be laid out first.
      again.PaginateAll();
      EXPECT_EQ(again.PageCount(), 3) << before << " " << format;
    }
  }
}

// In other languages it has another name.
TEST(Save, AFieldCallsAHeadingByItsLevel) {
  // Names of headings, English or French, give way to the number of the level, and the switches
  // stay where they were, before or behind it. Another style keeps its name.
  const std::pair<std::u16string, std::u16string> codes[] = {{u"\"Heading 2\" \\n", u"STYLEREF 2 \\n"},
                                                             {u"\\l \"Titre 2\"", u"STYLEREF \\l 2"},
                                                             {u"Normal", u"STYLEREF Normal"}};
  for (const auto& [code, written] : codes) {
    TDoc doc;
    // The cast gives both elements the type int, without which the list would have no common type.
    for (const int id : {int{siNormal}, siHeading1 + 1}) doc.EnsureBuiltinStyle(id);
    TDocBuilder(doc).Field(fkField, ftStyleRef, u"STYLEREF " + code, u"?").Par(u"", {{ppStyle, 1}});
    for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
      ASSERT_EQ(again.FieldObjects.Count(), 1);
      EXPECT_EQ(again.FieldObjects[0]->Code, written) << format;
    }
  }
}

TEST(Save, AnIndexEntryHasNoEmptyLevels) {
  TDoc doc;
  // Levels that are empty fall away together with their colons, and the switch behind the quotes
  // remains. A code without quotes is left as it is.
  for (const auto& [code, written] :
       {std::pair(u"XE \"Chats: noirs: : \" \\b", u"XE \"Chats: noirs\" \\b"), std::pair(u"XE Chats", u"XE Chats")})
    EXPECT_EQ(GetWrittenCode(doc, *doc.NewField(fkField, ftXE, code)), written);
}

TEST(Save, CaptionsNameTheirSequenceWithoutQuotes) {
  TDoc doc;
  // Quotes go only where the name is a single word. "Fig. a" contains a space, and without quotes
  // only its first part would be taken as the name.
  for (const auto& [code, written] : {std::pair(u"SEQ \"Figure\" \\* ARABIC", u"SEQ Figure \\* ARABIC"),
                                      {u"SEQ \"Fig. a\" \\* ARABIC", u"SEQ \"Fig. a\" \\* ARABIC"},
                                      {u"SEQ Figure", u"SEQ Figure"}})
    EXPECT_EQ(GetWrittenCode(doc, *doc.NewField(fkField, 0, code)), written);
}

TEST(Save, ATableOfContentsKnowsHeadingsByTheirLevels) {
  // Headings at their own level move to \o, and neighbouring ones join: 1 and 2 become "1-2". A
  // second heading shown at level 1 can't be said that way, so it stays in \t under its French and
  // English names, each written once even if it was there already. Other styles keep their entry,
  // with quotes in a name still escaped.
  const std::pair<const char16_t*, const char16_t*> codes[] = {
      {u"TOC \\h \\t \"heading 1,1,Annexe,1\" \\r2", u"TOC \\h \\o \"1-1\" \\t \"Annexe,1\" \\r2"},
      {u"TOC \\h \\t \"heading 1,1,heading 2,2\"", u"TOC \\h \\o \"1-2\""},
      {u"TOC \\h \\t \"heading 2,1\"", u"TOC \\h \\t \"Titre 2,1,Heading 2,1,heading 2,1\""},
      {u"TOC \\h \\t \"Titre 2,1,heading 2,1\"", u"TOC \\h \\t \"Titre 2,1,Heading 2,1,heading 2,1\""},
      {u"TOC \\h \\t \"Dit \\\"a\\\",1\" \\r2", u"TOC \\h \\t \"Dit \\\"a\\\",1\" \\r2"}};
  for (const auto& [code, written] : codes) {
    TDoc doc;
    for (const int id : {int{siNormal}, int{siHeading1}, siHeading1 + 1}) doc.EnsureBuiltinStyle(id);
    // These styles must exist in the document beside the headings; the second has quotes in its
    // name to test the escaping.
    for (const std::u16string_view name : {u"Annexe", u"Dit \"a\""}) {
      TStyle& style = *doc.Styles.NewStyle();
      style.StoredName = style.DisplayName = name;
    }
    TField* toc = doc.NewField(fkField, ftToc, code);
    EXPECT_EQ(GetWrittenCode(doc, *toc), written);
  }
}

TEST(Save, OnlyAWholeFileTakesThePlaceOfTheOldOne) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "veltrano-save-test.rtf");
  TDoc doc;
  TDocBuilder(doc).Par(u"un");
  // Typed at the start of the document, which gives "xun" in the file.
  doc.Do.TypeText(u"x");
  doc.SaveFile(name, dfRTF);
  EXPECT_FALSE(doc.Modified);
  EXPECT_EQ(doc.FileName, name);
  doc.Do.TypeText(u"y");
  // The folder doesn't exist, so the save fails. The "y" typed before it stays an unsaved change
  // and never reaches the first file.
  EXPECT_ANY_THROW(doc.SaveFile(u"/nulle/part/x.rtf", dfRTF));
  EXPECT_TRUE(doc.Modified);
  // Lets go of the file before another document opens it.
  doc.File.reset();
  TDoc again;
  ASSERT_TRUE(again.LoadFile(name));
  EXPECT_EQ(again.Pars[0]->GetText().substr(0, 3), u"xun");
  DeleteFileW(name);
}

TEST(Save, AnEncryptedDocumentIsItsRtfAndALittleMore) {
  TDoc doc;
  TDocBuilder(doc).Par(u"secret");
  doc.Password = EncryptString("mot de passe");
  // The exact sum ties the two formats together: it fails as soon as the encrypted form no longer
  // keeps the length of the RTF plus a fixed amount.
  EXPECT_EQ(doc.WriteBytes(dfCOD).size(), doc.WriteBytes(dfRTF).size() + 58);
}

TEST(Save, EncryptedDocumentsOpenAgainAndTheirRecoveryCopiesAreEncryptedToo) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "veltrano-save-test.cod");
  TDoc doc;
  TDocBuilder(doc).Par(u"secret");
  doc.Password = EncryptString("mot de passe");
  doc.SaveFile(name, dfCOD);
  doc.Do.TypeText(u"x");
  doc.StateFlags.set(sfChangedSinceRecovery);
  doc.WriteRecoveryCopy();
  // The recovery copy of an encrypted document may not lay its text open on the disk.
  EXPECT_TRUE(HasEncryptionSignature(LoadFileBytes(doc.RecoveryFileName)));
  // The name of the document can be told from the path of the copy alone, without the password.
  EXPECT_EQ(DocumentOfRecoveryCopy(doc.RecoveryFileName), u"veltrano-save-test.cod");
  doc.DeleteRecoveryCopy();
  doc.File.reset();
  TDoc again;
  // Must be set before loading, since LoadFile needs it to read the file.
  again.Password = doc.Password;
  ASSERT_TRUE(again.LoadFile(name));
  EXPECT_EQ(again.Pars[0]->GetText().substr(0, 6), u"secret");
  DeleteFileW(name);
}

TEST(Save, OfADamagedEncryptedDocumentOpensWhatStandsBeforeTheDamage) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "veltrano-damaged-test.cod");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
  const TShape* photo = doc.CreatePictureShape(Fixture("pictures/colour.jpg"));
  ASSERT_TRUE(photo);
  doc.Pars[0]->Content.InsertTag(0, tkShape, photo->Handle());
  // The paragraph with the picture is number 0, so the paragraph with index i reads "été i", which
  // the check of number 60 below relies on.
  for (int i = 1; i < 100; i++) TDocBuilder(doc).Par(u"été " + Utf8ToWide(std::to_string(i)));
  doc.Password = EncryptString("mot de passe");
  // Holds until the end of the test and then puts the old flags back. Pictures are written as
  // bytes rather than digits, so the reader has to get past raw data before it reaches the text.
  const TValueScope plainBytes(LoadSaveOptions.Flags, LoadSaveOptions.Flags | lfCompactRTF | lfBinaryPictures);
  const std::string whole = doc.WriteDocument(doc.FileOptions(dfCOD));
  // Writes the bytes to the file and loads them with the given password; null means that the
  // document refused to open.
  const auto open = [&](std::string bytes, std::string_view password) {
    SaveFileBytes(name, bytes);
    auto read = std::make_unique<TDoc>();
    read->Password = EncryptString(password);
    return read->LoadFile(name) ? std::move(read) : nullptr;
  };
  std::string changed = whole;
  // Flips a single bit near the end and leaves the length as it was. The other two cases cut off
  // 200 bytes or only the last 3.
  changed[whole.size() - 200] ^= 1;
  for (const std::string& bytes : {changed, whole.substr(0, whole.size() - 200), whole.substr(0, whole.size() - 3)}) {
    const std::unique_ptr<TDoc> read = open(bytes, "mot de passe");
    ASSERT_TRUE(read);
    // What can be read is shown, but the document must know that something is missing.
    EXPECT_TRUE(read->LostContent);
    // Also makes sure that the paragraph read in the next line exists.
    EXPECT_GT(read->Pars.Count(), 60);
    EXPECT_EQ(read->Pars[60]->GetText().substr(0, 6), u"été 60");
    EXPECT_EQ(read->Shapes.Count(), 1);
    // Damage may not be an excuse to let a wrong password through: the file stays closed and gives
    // no garbled text.
    EXPECT_FALSE(open(bytes, "autre"));
  }
  DeleteFileW(name);
}

TEST(Paste, WhatWasCopiedComesBackWithAllThatBelongsToIt) {
  TDoc source, target;
  TDocBuilder(source)
      .Text(u"du ")
      .Format({{cpBold, 1}})
      .Text(u"gras")
      .Note(u"une note")
      .Par()
      .Row({u"a", u"b"})
      .Par(u"fin");
  TDocBuilder(target).Par(u"avant après");
  source.Selection = TCompoundFragment(source.GetMainTextRange());
  // Behind "avant ", which has six characters, so the copy lands in the middle of a paragraph and
  // splits its text.
  target.Caret = {0, 6};
  const std::string before = DumpDocument(target);
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  const std::string text = DumpDocument(target);
  EXPECT_NE(text.find("du {Bold 1}gras{noteref}"), std::string::npos) << text;
  EXPECT_NE(text.find("a{cell}"), std::string::npos) << text;
  EXPECT_NE(text.find("une note"), std::string::npos) << text;
  // A single step takes everything back, the note and the table included, as the equal dumps show.
  target.Undo();
  EXPECT_EQ(DumpDocument(target), before);
}

TEST(Save, TablesThatFollowEachOtherKeepTheirCellMargins) {
  TDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TRowFormat narrow, wide;
  narrow.CellPadding = {108, 0, 108, 0};
  wide.CellPadding = {284, 170, 200, 113};
  // Nothing stands between the two rows, so the margins alone tell them apart. Written once for
  // both, they would give one row the values of the other.
  TDocBuilder(doc).Row({u"a", u"b"}, narrow).Row({u"c", u"d"}, wide).Par();
  for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    const TList<TTableRow*> rows = again.GetTableRows(0);
    ASSERT_EQ(rows.Count(), 2);
    // Looks at the second cell of each row and at all four sides. The wide row has four different
    // values, so sides that were swapped would show.
    for (const TBorderSide side : {sideLeft, sideTop, sideRight, sideBottom}) {
      EXPECT_EQ(rows[0]->CellPaddingAt(1, side), narrow.CellPadding[side]) << format << side;
      EXPECT_EQ(rows[1]->CellPaddingAt(1, side), wide.CellPadding[side]) << format << side;
    }
  }
}

TEST(Save, EmptyHeadersThatNobodyAskedForTakeNoRoom) {
  TDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Par(u"ab");
  TPageSetup& setup = doc.Sections[0]->PageSetup;
  // Both margins are 600, so a height above that means that the header or footer has pushed the
  // text away.
  setup.Top = setup.Bottom = 600;
  // Saves and loads in the given format and returns one character for each slot of the first
  // section, in the order of HeaderFooters: x where something was saved, a dash where not.
  const auto savedHeaders = [&](TDocFormat format) {
    TDoc again;
    EXPECT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    std::string slots;
    for (const TField* header : again.Sections[0]->HeaderFooters) slots += header ? 'x' : '-';
    return slots;
  };
  // Checks the two heights on the first page and then that all three formats save the same slots.
  const auto expect = [&](bool header, bool footer, std::string_view saved) {
    EXPECT_EQ(doc.Pages[0]->GetHeaderHeight() > 600, header);
    EXPECT_EQ(doc.Pages[0]->GetFooterHeight() > 600, footer);
    for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) EXPECT_EQ(savedHeaders(format), saved);
  };
  doc.PaginateAll();
  doc.ToggleHeaderFooterEditing();
  // Opening the header to edit it is not enough: while it is empty it takes no room and is not
  // written.
  expect(false, false, "------");
  doc.Do.TypeText(u"x");
  expect(true, false, "-x----");
  // Undoing the only letter must lead back to the same state as before it, on the page and in the
  // files.
  doc.Undo();
  expect(false, false, "------");
  doc.LeaveHeaderFooter();
  doc.Do.InsertPageNumbers({.InFooter = true});
  doc.LeaveHeaderFooter();
  // The header that was opened earlier is still empty and stays out of the files.
  expect(false, true, "--xx-x");  // numbers stand in all footers
}

TEST(Save, BlankHeadersOfLeftPagesAreSavedOnlyWhereLeftPagesHaveTheirOwn) {
  // The first two headers hold nothing but a border line. Without \facingp the first plays no part
  // and is dropped; with it the same header belongs to the left pages and stays. The third
  // contains text and is kept even without \facingp, so that nothing typed is lost.
  for (const auto& [document, saved] :
       {std::pair(R"({\rtf1{\headerl\pard\brdrb\brdrs\par}a\sect{\header b\par}c\par})", false),
        {R"({\rtf1\facingp{\headerl\pard\brdrb\brdrs\par}a\sect{\header b\par}c\par})", true},
        {R"({\rtf1{\headerl x\par}a\sect{\header b\par}c\par})", true}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(document));
    for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
      EXPECT_EQ(again.Sections[0]->HeaderFooters[hsEvenHeader] != nullptr, saved) << format << document;
      // The ordinary header of the second section must be there in each case, whatever happens to
      // the blank one before it.
      EXPECT_TRUE(again.Sections[1]->HeaderFooters[hsHeader]) << format << document;
    }
  }
}
