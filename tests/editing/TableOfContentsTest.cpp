/*
 * Checks how tables of contents, and indexes where they behave alike, are made, found out of date,
 * rebuilt and removed. Most tests load a small RTF document, insert a table or read one from the
 * RTF, change the text around it, and compare the table's lines, with "|" for the end of a line. A
 * table is a field whose entries link to bookmarks at the headings, so a rebuild has to keep
 * title, look, tab stops and bookmarks in step. Since a rebuild may replace the field, the tests
 * look it up again instead of keeping a pointer.
 */
#include "editing/fields/LinkHistory.h"
#include "editing/generated/TableOfContents.h"

#include <filesystem>
#include <set>

#include "document/model/FieldTypes.h"
#include "document/model/ParKinds.h"
#include "editing/ActionKinds.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/generated/Index.h"
#include "editing/generated/StaleTables.h"
#include "editing/text/ParagraphMoves.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "tests/editing/Thesis.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/Fixtures.h"

namespace {

// Takes the field code from newly made choices and not from those in use, so that the tests start
// from the same options whatever was chosen before.
TTOC_Options Usual() { return ParseTocField(Utf8ToWide(TLastChoices().TocField)); }

// Six paragraphs: "Préface" on page 1, "Le roman" on page 2, then "Suite", "Fin.", "Annexe" and
// "." on page 3. "Suite" carries a footnote, an index entry and the number "1."; "Annexe" is a
// heading by its outline level alone. The caret ends at the start, which is where a table goes
// unless a test moves it.
struct TNovel : TThesis {
  TNovel()
      : TThesis(
            R"(\pard Pr\'e9face\par\pard\s1\pagebb{\b\fs32 Le {\i roman}}\par\pard\s1\pagebb{\b\fs32 Suite})"
            R"({\super\chftn}{\footnote\chftn  Une note.}{\xe{entr\'e9e}}\par\pard Fin.\par\pard\outlinelevel0 Annexe\par\pard .\par)") {
    TAutoList list;
    list.Levels[0].NumberText = {0, u'.'};
    SetCaretAt(2, 0);
    Do.ApplyAutoList(list);
    SetCaretAt(0, 0);
  }
};

TEST(TableOfContents, ListsHeadingsWithTheirPages) {
  TNovel doc;
  doc.Act([&] { InsertTableOfContents(doc, Usual()); });
  EXPECT_EQ(doc.TextOf(ftToc), "Table des matières|Le roman\t2|1. Suite\t3|Annexe\t3|");
  EXPECT_EQ(doc.MakeTitleFromText(u"", true), u"Préface");
  // The heading "Suite" is copied into the table without its footnote and index entry; otherwise
  // both would now be counted twice.
  EXPECT_EQ(doc.StoryCounts[stFootnotes], 1);
  EXPECT_EQ(doc.GetIndexEntries().Count(), 1);
  EXPECT_EQ(doc.Pars[1]->GetStyle()->Id, siToc1);
  const TTabTable& tabs = TabManager->GetTable(doc.Pars[1]->Format[ppTabs]);
  ASSERT_EQ(tabs.Count(), 1);
  EXPECT_EQ(tabs[0], (TTabStop{9071, tkRight, 1}));

  // The word that stood out does so still; the heading's own look stays behind.
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(5)[cpItalic], 1);
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(5)[cpBold], 0);
  EXPECT_NE(doc.FindBookmark(u"_Table_des_matières"), nullptr);
  ASSERT_TRUE(doc.Links.Follow(*doc.FindFieldOfType({1, 0}, ftHyperlink)));
  EXPECT_EQ(doc.GetText(doc.GetParRange(doc.Caret.Par), stPlain), u"Le roman ");
}

TEST(TableOfContents, HasOneEmptyLineBehindIt) {
  // Once the heading follows directly, once an empty line is there already. Both must end with a
  // single empty line: a paragraph of length 1, which is just its mark, and then the "U" of the
  // heading.
  for (const char* line : {"", "\\par"}) {
    TThesis doc(std::string(line) + R"(\pard\s1 Un\par)");
    InsertTableOfContents(doc, Usual());
    const int behind = doc.GetFieldRange(*doc.Find(ftToc)).End.Par + 1;
    EXPECT_EQ(doc.GetParLength(behind), 1);
    EXPECT_EQ(doc.Pars[behind + 1]->GetChar(0), u'U');
  }
}

TEST(TableOfContents, AndIndexesStandBehindTheLineAtWhoseEndTheyAreInserted) {
  // In the expected text "*" stands for what was inserted. A table gets an empty line behind it in
  // each case; an index inserted at the start of "a" gets none.
  const std::tuple<TFieldType, TDocPos, const char16_t*> cases[] = {
      {ftToc, {0, 2}, u"Un|*||a|b|"},   {ftToc, {1, 0}, u"Un|*||a|b|"},   {ftToc, {1, 1}, u"Un|a|*||b|"},
      {ftToc, {2, 1}, u"Un|a|b|*||"},   {ftIndex, {0, 2}, u"Un|*||a|b|"}, {ftIndex, {1, 0}, u"Un|*|a|b|"},
      {ftIndex, {1, 1}, u"Un|a|*||b|"}, {ftIndex, {2, 1}, u"Un|a|b|*||"},
  };
  for (const auto& [type, place, text] : cases) {
    TThesis doc(R"(\s1 Un\par\pard a\par b\par)");
    doc.SetCaretAt(place.Par, place.Offset);
    doc.Act([&] { type == ftToc ? InsertTableOfContents(doc, Usual()) : InsertIndex(doc, u"INDEX"); });
    const TFragment made = doc.GetFieldRange(*doc.Find(type));
    // Spares the last paragraph mark of the field, so that the lines around it can still be told
    // apart in the comparison.
    doc.Do.ReplaceText({made.Start, {made.End.Par, doc.GetParLength(made.End.Par) - 1}}, u"*");
    EXPECT_EQ(Text(doc), text);
    // Inserted at the end of the heading "Un", the following line must not take over the heading
    // style, or the next rebuild would list it.
    EXPECT_FALSE(IsHeading(*doc.Pars[made.Start.Par + 1]));
  }
}

TEST(TableOfContents, AndIndexesLeaveTheTextOnceThatSharesTheirFirstOrLastLine) {
  const auto type = [](TThesis& doc, int) { doc.SetCaretAt(1, 0), doc.Do.TypeText(u"Mon "); };
  const auto joinBefore = [](TThesis& doc, int) { doc.Do.DeleteText({{0, 6}, {1, 0}}); };
  const auto joinBehind = [](TThesis& doc, int last) {
    doc.Do.DeleteText({{last, doc.GetParLength(last) - 1}, {last + 1, 0}});
  };
  // Text comes to share a line with the table in three ways: typed before its first line, or
  // joined to it by deleting the paragraph mark in front or behind. The rebuild has to part them
  // again. Words typed into the title stay there, while "Mon " before an index gets a line of its
  // own.
  const std::tuple<TFieldType, std::function<void(TThesis&, int)>, const char*> cases[] = {
      {ftToc, type, "Carnet|Mon Table des matières|Un\t1|Fin|Un|"},
      {ftToc, joinBefore, "Carnet|Table des matières|Un\t1|Fin|Un|"},
      {ftToc, joinBehind, "Carnet|Table des matières|Un\t1|Fin|Un|"},
      {ftIndex, type, "Carnet|Mon |un, 1|Fin|Un|"},
      {ftIndex, joinBefore, "Carnet|un, 1|Fin|Un|"},
      {ftIndex, joinBehind, "Carnet|un, 1|Fin|Un|"},
  };
  for (const auto& [kind, write, text] : cases) {
    TThesis doc(R"(Carnet\par Fin\par\s1 Un{\xe un}\par)");
    const auto make = [&](TField* old) {
      // A table that exists is rebuilt with the options read from it, a new one with the usual
      // ones.
      kind == ftToc ? InsertTableOfContents(doc, old ? AnalyseTableOfContents(doc, *old) : Usual(), old)
                    : InsertIndex(doc, u"INDEX", old);
    };
    doc.SetCaretAt(1, 0);
    make(nullptr);
    // Counts back from the last paragraph, "Un", over "Fin" to the last line of the index; a table
    // has its empty line in between as well. With the table, "Un" is paragraph 5, so its last line
    // is 5 - 2 - 1 = 2.
    const int last = doc.GetStoryEnd(stMainText) - 2 - (kind == ftToc);
    if (kind == ftToc) doc.Do.DeleteText({{last + 1, 0}, {last + 2, 0}});  // the empty line
    write(doc, last);
    // The second round shows that a rebuilt table is stable and does not shed or gather another
    // line.
    for (int i = 0; i < 2; i++) doc.Act([&] { make(doc.Find(kind)); });
    std::u16string left = Text(doc);
    std::ranges::replace(left, char16_t{scTab}, u'\t');
    EXPECT_EQ(WideToUtf8(left), text);
  }
}

TEST(TableOfContents, HasOneBlankBehindANumberThatEndsWithOne) {
  TNovel doc;
  TAutoList list;
  // The number text brings its own blank, and the blank that parts number and heading must not be
  // added to it: "1. Suite" has one.
  list.Levels[0].NumberText = {0, u'.', u' '};
  doc.SetCaretAt(2, 0);
  doc.Do.ApplyAutoList(list);
  doc.SetCaretAt(0, 0);
  InsertTableOfContents(doc, Usual());
  EXPECT_NE(doc.TextOf(ftToc).find("|1. Suite"), std::string::npos) << doc.TextOf(ftToc);
}

TEST(TableOfContents, FollowsItsOptions) {
  // \o takes heading styles by level, \t takes named styles with a level for each, and \n leaves
  // out page numbers, for the given levels if there are any. In the fourth case only level 2,
  // "Normal", has none, so "Le roman" and "Suite" keep theirs. A missing bookmark or a lack of
  // headings gives a sentence in place of entries.
  const std::pair<const char16_t*, std::string> cases[] = {
      {u"TOC \\o \"1-3\" \\p \" \"", "Le roman 2|1. Suite 3|"},  // without \u
      {u"TOC \\t \"Titre 1,2\" \\n", "Le roman|1. Suite|"},
      {u"TOC \\o \"1-1\" \\t \"Normal\" \\n", "Préface|Le roman|1. Suite|Fin.|Annexe|.|"},
      {u"TOC \\t \"Titre 1,1,Normal,2\" \\n 2-2 \\r2", "Préface|Le roman\t2|1. Suite\t3|Fin.|Annexe|.|"},
      {u"TOC \\b \"absent\"", "Le signet \"absent\" n'existe pas.|"},
      {u"TOC \\t \"Titre 2,1\"",
       "Aucun paragraphe de titre ne se trouve dans ce document. Veuillez créer des titres en appliquant des styles de "
       "niveau hiérarchique (Titre 2).|"},
  };
  for (const auto& [code, text] : cases) {
    TNovel doc;
    doc.Act([&] { InsertTableOfContents(doc, ParseTocField(code)); });
    EXPECT_EQ(doc.TextOf(ftToc), text);
    // A rebuild reads the options back from the field, so it must arrive at the same text as the
    // insertion did.
    RebuildTableOfContents(doc, *doc.Find(ftToc));
    EXPECT_EQ(doc.TextOf(ftToc), text);
  }
}

TEST(TableOfContents, KeepsItsPageNumbersAtTheMarginBesideANarrowerOne) {
  TThesis doc(R"(\par\s1 Un\par\pard\s0\sect\sectd\sbknone\cols2 Deux\par)");
  for (const bool atEnd : {false, true}) {
    doc.SetCaretAt(atEnd ? doc.GetStoryEnd(stMainText) : 0, 0);
    doc.Act([&] { InsertTableOfContents(doc, Usual()); });
  }
  // The first round checks the tables as inserted, the second after the first table was rebuilt.
  // Both use the same entry styles, yet each stop must keep to the width of its own column, here
  // one column against two.
  for (int i = 0; i < 2; i++) {
    const TList<TField*> tables = doc.CollectFields(doc.GetMainTextRange(), fkField, ftToc);
    ASSERT_EQ(tables.Count(), 2);
    for (const TField* table : tables) {
      const int entry = doc.GetFieldRange(*table).Start.Par + 1;
      EXPECT_EQ(TabManager->GetTable(doc.Pars[entry]->Format[ppTabs])[0].Position,
                doc.GetSection(entry)->GetColumnExtent(0).Width);
    }
    RebuildTableOfContents(doc, *tables[0]);
  }
}

TEST(TableOfContents, GetsItsEntriesOnceThereAreHeadings) {
  TThesis doc("Un\\par Deux\\par");
  InsertTableOfContents(doc, Usual());
  // Without headings the field holds only a sentence in a colour of its own, with neither title
  // nor empty line; "Un" is therefore paragraph 1 below.
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpColor], 0xC0);
  doc.SetCaretAt(1, 0);
  doc.Do.ApplyStyle(doc.Styles.IndexOfId(siHeading1));
  doc.Act([&] { RebuildTableOfContents(doc, *doc.Find(ftToc)); });
  EXPECT_EQ(doc.TextOf(ftToc), "Table des matières|Un\t1|");
}

TEST(TableOfContents, AnEmptyHeadingIsListedOnlyForAWordInItsNumber) {
  for (const std::u16string before : {u"", u"Chapitre "}) {
    TThesis doc(R"(\s1 Un\par x\par  \par)");
    TAutoList list;
    // The zero character stands for the number of the level. It is added as a single character
    // because a plain literal would end there when turned into a string.
    list.Levels[0].NumberText = before + u'\0';
    doc.Select({{0, 0}, doc.GetParEndPos(1)});
    doc.Do.ApplyAutoList(list);
    // Empties the second heading but leaves its number 2. The third paragraph is a heading too, as
    // \s1 lasts until the next \pard, but it has only a blank and no number and is listed in
    // neither case.
    doc.Do.DeleteText(MakeParFragment(1, 0, 1));
    doc.SetCaretAt(0, 0);
    InsertTableOfContents(doc, Usual());
    EXPECT_EQ(doc.TextOf(ftToc),
              before.empty() ? "Table des matières|1 Un\t1|" : "Table des matières|Chapitre 1 Un\t1|Chapitre 2 \t1|");
  }
}

TEST(TableOfContents, IsUpdatedInPlaceAlsoAfterSaving) {
  TNovel first;
  InsertTableOfContents(first, Usual());
  first.Do.FormatFont(first.GetParRange(1), {{cpColor, 0xFF00}});
  TThesis doc(first.Saved());
  const int heading = doc.GetFieldRange(*doc.FindBookmark(u"Le_roman")).Start.Par;
  doc.Do.ReplaceText(MakeParFragment(heading, 1, 2), u"E");
  doc.SetCaretAt(heading - 1, 1);
  doc.Do.TypeText(u"\f");
  // Only the page references are updated here. The page break typed before the heading moves the
  // pages from 2 and 3 to 3 and 4, while the changed letter in "LE" has to wait for the rebuild.
  doc.Do.UpdateFields(doc.GetFieldRange(*doc.Find(ftToc)), ftPageRef);
  EXPECT_EQ(doc.TextOf(ftToc), "Table des matières|Le roman\t3|1. Suite\t4|Annexe\t4|");

  const auto counts = doc.Counts();
  for (int i = 0; i < 3; i++) doc.Act([&] { RebuildTableOfContents(doc, *doc.Find(ftToc)); });
  EXPECT_EQ(doc.TextOf(ftToc), "Table des matières|LE roman\t3|1. Suite\t4|Annexe\t4|");
  // Three rebuilds must not pile up anything, such as further bookmarks or links.
  EXPECT_EQ(doc.Counts(), counts);
  // The colour was given to the first entry alone. A rebuild gives the entries of a level one
  // look, so the second has it now, even after saving and loading.
  EXPECT_EQ(doc.Pars[2]->GetPlainFormat(1)[cpColor], 0xFF00);
}

TEST(TableOfContents, KeepsTheHangingIndentOfItsStyles) {
  constexpr int32_t Hanging = 1500;
  TThesis doc(R"(\pard\s1 Or\par\pard\s1 Un titre assez long\par\pard .\par)");
  InsertTableOfContents(doc, Usual());
  // The new indents are set in change.Styles, Changed names the style concerned, and ModifyStyles
  // brings them into the document.
  TStyleChange change(doc.Styles);
  const int style = change.Styles.IndexOfId(siToc1);
  OverrideParProps(change.Styles[style]->ParFormat, {{ppLeftIndent, Hanging}, {ppFirstIndent, -Hanging}});
  change.Changed(style);
  doc.Do.ModifyStyles(change);
  for (int i = 0; i < 2; i++) doc.Act([&] { RebuildTableOfContents(doc, *doc.Find(ftToc)); });
  EXPECT_EQ(doc.Styles[style]->ParFormat[ppFirstIndent], -Hanging);
  doc.PaginateAll();
  const int first = doc.GetFieldRange(*doc.Find(ftToc)).Start.Par + 1;
  // "Or" ends well before the left indent of 1500, where a tab in a hanging paragraph could stop.
  // Its page must still be found at the right margin, beyond 8000.
  EXPECT_GT(doc.Pars[first]->Lines[0]->GetTwipsX(3), 8000);  // the page of "Or"
  EXPECT_EQ(doc.Pars[first + 1]->Format[ppFirstIndent], -Hanging);
}

TEST(TableOfContents, ShowsADropCapAsALetterLikeOthers) {
  TThesis doc(R"(\pard\s1\b\fs32 Titre\par\pard .\par)");
  doc.SetCaretAt(0, 0);
  doc.Do.FormatDropCaps({}, {dpDropped, 3, 0, u"Courier New"});
  doc.SetCaretAt(1, 0);
  InsertTableOfContents(doc, Usual());
  TPar& entry = *doc.Pars[doc.GetFieldRange(*doc.Find(ftToc)).Start.Par + 1];
  // The first letter of the entry comes from the cap, three lines high and in Courier New. It must
  // look just like the letter after it.
  EXPECT_EQ(entry.GetPlainFormat(1), entry.GetPlainFormat(2));
}

TEST(TableOfContents, IsUpdatedWithTheFieldsOnceItIsOlderThanItsText) {
  TNovel doc;
  InsertTableOfContents(doc, Usual());
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  InsertIndex(doc, u"INDEX");
  EXPECT_TRUE(FindStaleTables(doc).empty());
  const int32_t before = doc.GetLastOperationId();
  UpdateTablesAndFields(doc);
  // With nothing out of date the update must not even leave an operation behind, which Undo would
  // otherwise offer.
  EXPECT_EQ(doc.GetLastOperationId(), before);

  const TDocPos heading = doc.GetFieldRange(*doc.FindBookmark(u"Suite")).Start;
  doc.SetCaretAt(heading.Par, 0);
  // Splits the heading in two. Each half keeps the page break before it, so "La fin" is on page 3
  // and "La Suite" on page 4, and the new index entry makes the index out of date as well.
  Type(doc, u"La fin\rLa ");
  InsertIndexEntry(doc, u"XE fin");
  EXPECT_EQ(FindStaleTables(doc).size(), 2u);
  const std::u16string here = doc.Pars[doc.Caret.Par]->GetText();
  doc.Act([&] {
    UpdateTablesAndFields(doc);
    // The table grows by a line above the caret, so the paragraph's number changes; the caret has
    // to follow its text.
    EXPECT_EQ(doc.Pars[doc.Caret.Par]->GetText(), here);
  });
  EXPECT_EQ(doc.TextOf(ftToc), "Table des matières|Le roman\t2|1. La fin\t3|2. La Suite\t4|Annexe\t4|");
  EXPECT_EQ(doc.TextOf(ftIndex), "entrée, 4|fin, 4|");
  EXPECT_TRUE(FindStaleTables(doc).empty());

  const std::string table = doc.TextOf(ftToc);
  for (const bool typed : {true, false}) {
    const TDocPos end{1, doc.GetParLength(1) - 1};
    doc.SetCaretAt(end.Par, end.Offset);
    // Damages the page number of the first entry, by a letter too many and then by a figure too
    // few. The headings are unchanged, so the table's own text has to be compared to notice it.
    typed ? Type(doc, u"x") : doc.Do.DeleteText({{end.Par, end.Offset - 1}, end});  // the page
    UpdateTablesAndFields(doc);
    EXPECT_EQ(doc.TextOf(ftToc), table);
  }
}

TEST(TableOfContents, IsMadeAnewForAHeadingThatWasReplacedByOneOfTheSameText) {
  for (const bool pageNumbers : {true, false}) {
    TNovel doc;
    TTOC_Options options = Usual();
    options.PageNumbers = pageNumbers;
    InsertTableOfContents(doc, options);
    const std::string text = doc.TextOf(ftToc);
    const TFragment heading = doc.GetFieldRange(*doc.FindBookmark(u"Le_roman"));
    // Deleting the heading takes its bookmark along. The typed one reads the same, so comparing
    // texts shows nothing; the entry's link, which no longer has a target, must make the table
    // count as old. Without page numbers there is no page reference to give it away either.
    doc.Do.DeleteText(heading);
    doc.Do.ReplaceText({heading.Start, heading.Start}, u"Le roman");
    EXPECT_EQ(FindStaleTables(doc).size(), 1u);
    UpdateTablesAndFields(doc);
    EXPECT_EQ(doc.TextOf(ftToc), text);
    EXPECT_TRUE(FindStaleTables(doc).empty());
  }
}

TEST(TableOfContents, AndIndexesLeaveTheTextThatIsWrittenBehindThem) {
  const std::function<void(TThesis&, TField*)> kinds[] = {
      [](TThesis& doc, TField* old) { InsertTableOfContents(doc, Usual(), old); },
      [](TThesis& doc, TField* old) { InsertIndex(doc, u"INDEX", old); },
      [](TThesis& doc, TField* old) { InsertIndex(doc, u"INDEX \\c 2", old); },
  };
  for (const auto& make : kinds) {
    // make refers to an element of the array, so its address tells which kind it is; only the
    // first makes a table of contents.
    const TFieldType type = &make == kinds ? ftToc : ftIndex;
    for (const bool atEnd : {false, true}) {  // of its last line; else where the caret was left
      for (const char16_t* typed : {u"\rImportant", u"Important"}) {
        SCOPED_TRACE(testing::Message() << &make - kinds << atEnd << WideToUtf8(typed));
        TNovel doc;
        doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
        make(doc, nullptr);
        const std::string text = doc.TextOf(type);
        const int last = doc.GetFieldRange(*doc.Find(type)).End.Par;
        if (atEnd) doc.SetCaretAt(last, doc.GetParLength(last) - 1);
        doc.Act([&] { doc.Do.TypeText(typed); });
        // Text typed at the end becomes part of the last line or adds a line to the field. The
        // rebuilds must restore the table's own lines and still keep "Important" in the document.
        for (int i = 0; i < 2; i++) doc.Act([&] { make(doc, doc.Find(type)); });
        EXPECT_EQ(doc.TextOf(type), text);
        EXPECT_NE(Text(doc).find(u"Important"), std::u16string::npos);
      }
    }
  }
}

TEST(TableOfContents, AndIndexesKeepNoFigureOfAPageNumberThatWasCorrected) {
  for (const TFieldType type : {ftToc, ftIndex}) {
    for (const bool selected : {true, false}) {
      TNovel doc;
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      const auto make = [&] {
        type == ftToc ? InsertTableOfContents(doc, Usual(), doc.Find(type))
                      : InsertIndex(doc, u"INDEX", doc.Find(type));
      };
      make();
      const std::u16string text = Text(doc);
      const int last = doc.GetFieldRange(*doc.Find(type)).End.Par;
      // The one figure before the paragraph mark, which is the whole page number. It is typed over
      // or deleted first, and in neither case may a figure of the typed "12" remain beside the new
      // number.
      const TFragment page = MakeParFragment(last, doc.GetParLength(last) - 2, doc.GetParLength(last) - 1);
      selected ? doc.Select(page) : doc.Do.DeleteText(page);
      Type(doc, u"12");
      make();
      EXPECT_EQ(Text(doc), text) << selected;
    }
  }
}

TEST(TableOfContents, AndIndexesArePassedAsAWholeByWhatMoves) {
  for (const TFieldType type : {ftToc, ftIndex}) {
    TThesis doc(R"(\s1 A{\xe a}\par\s1 B{\xe b}\par\pard x\par y\par z\par)");
    doc.SetCaretAt(3, 0);
    type == ftToc ? InsertTableOfContents(doc, Usual()) : InsertIndex(doc, u"INDEX \\c 2");
    const std::string text = doc.TextOf(type);
    doc.SetCaretAt(2, 0);
    // "x" stands right above the table or index and has to pass all of its lines in one step, not
    // end up among them. The move back must bring the caret to {2, 0} again.
    doc.Do.MoveParagraphs(false);
    EXPECT_EQ(doc.TextOf(type), text);
    EXPECT_GT(doc.Caret, doc.GetFieldRange(*doc.Find(type)).Start);
    doc.Do.MoveParagraphs(true);
    EXPECT_EQ(doc.TextOf(type), text);
    EXPECT_EQ(doc.Caret, (TDocPos{2, 0}));
  }
}

TEST(TableOfContents, OfAnotherProgramKeepsItsTitle) {
  TThesis doc(
      R"({\field{\*\fldinst TOC \\h \\o "1-3"}{\fldrslt Sommaire\par Un\tab 1\par }}\pard\par\s1 Un\par\s1 Deux\par)");
  EXPECT_EQ(FindStaleTables(doc).size(), 1u);
  {
    // The flag is off only inside these braces, where printing has to leave the table alone
    // although "Deux" is missing. The scope restores the flags before the second call.
    const TValueScope off(GeneralOptions.Flags, GeneralOptions.Flags & ~uint32_t{gfUpdateFieldsAtPrinting});
    UpdateAllForPrinting(doc);
    EXPECT_EQ(doc.TextOf(ftToc), "Sommaire|Un\t1|");
  }
  UpdateAllForPrinting(doc);
  EXPECT_EQ(doc.TextOf(ftToc), "Sommaire|Un\t1|Deux\t1|");
}

TEST(TableOfContents, KeepsTheTitleThatTheUserHasTypedOrNone) {
  TNovel doc;
  doc.Act([&] { InsertTableOfContents(doc, Usual()); });
  // Replaces the title's text but not its paragraph mark. The next rebuild recognises the line as
  // the title and keeps it; once the whole line is deleted, no title may come back.
  doc.Do.Run(daDeleteText, [&] { doc.ReplaceText(MakeParFragment(0, 0, doc.GetParLength(0) - 1), u"Sommaire"); });
  RebuildTableOfContents(doc, *doc.Find(ftToc));
  EXPECT_EQ(doc.TextOf(ftToc), "Sommaire|Le roman\t2|1. Suite\t3|Annexe\t3|");
  doc.Do.Run(daDeleteText, [&] { doc.DeleteText(doc.GetParRange(0)); });
  RebuildTableOfContents(doc, *doc.Find(ftToc));
  EXPECT_EQ(doc.TextOf(ftToc), "Le roman\t2|1. Suite\t3|Annexe\t3|");
}

TEST(TableOfContents, OfFiguresListsTheirCaptions) {
  TThesis doc(
      R"({\rtf1\ansi{\stylesheet{Normal;}{\s1 heading 1;}{\s5 table of figures;}}{\field{\*\fldinst TOC \\h \\z \\c "Figure"})"
      R"({\fldrslt\s5\tqr\tldot\tx9000 Figure Veau-1 : une vache\tab 1\par Figure Veau-2 : un veau\tab 1\par}}\pard)"
      R"(\s1 Buf\par\s0 Figure {\field{\*\fldinst STYLEREF 1}{\fldrslt Veau}}-{\field{\*\fldinst SEQ figure}{\fldrslt 1}} : une )"
      R"({\i vache}\par Tableau {\field{\*\fldinst SEQ Tableau}{\fldrslt 1}}\par)"
      R"({\field{\*\fldinst SEQ Figure \\c}{\fldrslt 1}} dort\par})");
  EXPECT_EQ(FindStaleTables(doc).size(), 1u);
  doc.Act([&] { UpdateTablesAndFields(doc); });
  // One line remains of two. The third paragraph counts "Tableau", and the last only repeats a
  // number through \c, so neither is a caption of "Figure"; "SEQ figure" matches despite its small
  // letter. "Veau" is the result stored in the STYLEREF field, though the heading reads "Buf".
  EXPECT_EQ(doc.TextOf(ftToc), "Figure Veau-1 : une vache\t1|");
  EXPECT_EQ(doc.Pars[0]->GetStyle()->StoredName, u"Table of Figures");
  EXPECT_TRUE(FindStaleTables(doc).empty());

  doc.Do.DeleteText(doc.GetParRange(2));
  EXPECT_TRUE(FindStaleTables(doc).empty());  // printing leaves the last that is known of them
  doc.Act([&] { UpdateTablesAndFields(doc); });
  EXPECT_EQ(doc.TextOf(ftToc), "Aucune légende \"Figure\" ne se trouve dans ce document.|");
}

TEST(TableOfContents, OfAnotherProgramKeepsTheTabsBehindItsNumbers) {
  TThesis doc(
      R"({\rtf1\ansi{\stylesheet{Normal;}{\s1\ls1 heading 1;}{\s3 toc 1;}{\s4\outlinelevel0 Annexe;}}{\*\listtable{\list{\listlevel\levelnfc0)"
      R"({\leveltext\'01\'00;}}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
      R"({\field{\*\fldinst TOC \\o "1-3"}{\fldrslt\s3\tx440\tqr\tldot\tx9000 1\tab Un\tab 1\par}}\pard)"
      R"(\pard\s1\ls1 Un\par Deux\par\pard\s4 I\par})");
  doc.Act([&] { UpdateTablesAndFields(doc); });
  // The old entry has a tab behind its number, so the new ones get one too. "I" has no number and
  // therefore needs only the stop for its page.
  EXPECT_EQ(doc.TextOf(ftToc), "1\tUn\t1|2\tDeux\t1|I\t1|");
  TField* table = doc.CollectFields(doc.GetDocumentRange(), fkField, ftToc)[0];
  InsertTableOfContents(doc, AnalyseTableOfContents(doc, *table), table);
  EXPECT_EQ(doc.TextOf(ftToc), "1\tUn\t1|2\tDeux\t1|I\t1|") << "with other options, too";
  const TTabTable& tabs = TabManager->GetTable(doc.Pars[1]->Format[ppTabs]);
  ASSERT_EQ(tabs.Count(), 2);
  EXPECT_EQ(tabs[0].Position, 440);
  EXPECT_EQ(TabManager->GetTable(doc.Pars[2]->Format[ppTabs]).Count(), 1) << "else its page would stand there";

  TThesis chapters(  // their numbers stand in front of a space
      R"({\rtf1\ansi{\stylesheet{Normal;}{\s1\ls1 heading 1;}{\s2\ls1\ilvl1 heading 2;}{\s3\tx440 toc 1;}{\s4\tx440 toc 2;}})"
      R"({\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'01\'00;}}{\listlevel\levelnfc0{\leveltext\'01\'01;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\field{\*\fldinst TOC \\o "1-3"}{\fldrslt)"
      R"(\s3\tx440\tqr\tldot\tx9000 1 Un\tab 1\par\s4 1\tab Deux\tab 1\par}}\pard)"
      R"(\pard\s1\ls1 Un\par\s2\ls1\ilvl1 Deux\par Trois\par})");
  chapters.Act([&] { UpdateTablesAndFields(chapters); });
  // Each level keeps its own way: level 1 has a blank behind the number, level 2 a tab. The first
  // entry must lose the stop at 440, or its only tab would put the page there.
  EXPECT_EQ(chapters.TextOf(ftToc), "1 Un\t1|1\tDeux\t1|2\tTrois\t1|");
  EXPECT_EQ(TabManager->GetTable(chapters.Pars[0]->Format[ppTabs]).Count(), 1);
}

TEST(TableOfContents, OfAnotherProgramHasItsPagesAlsoWhereASentenceHeldItsPlace) {
  // A table that holds just a sentence, or an empty line and a sentence, tells nothing about its
  // form and gets page numbers. "1. Un" is a real entry without a page, so the new entries have
  // none either.
  for (const auto& [entry, text] : {std::pair(R"(Cliquez ici pour la mettre \'e0 jour.)", "Un\t1|Deux\t1|"),
                                    {R"(\par Aucune entr\'e9e.)", "Un\t1|Deux\t1|"},
                                    {"1. Un", "Un|Deux|"}}) {
    TThesis doc(std::string(R"({\rtf1\ansi{\stylesheet{Normal;}{\s1 heading 1;}{\s3 toc 1;}})"
                            R"({\field{\*\fldinst TOC \\o "1-3"}{\fldrslt\s3\b )") +
                entry + R"(\par}}\pard\plain\s1 Un\par Deux\par})");
    doc.Act([&] { UpdateTablesAndFields(doc); });
    EXPECT_EQ(doc.TextOf(ftToc), text) << entry;
  }
}

TEST(TableOfContents, OfAnotherProgramKeepsItsTypedPagesBehindABlank) {
  TThesis doc(
      R"({\rtf1\ansi{\stylesheet{Normal;}{\s1 heading 1;}{\s3 toc 1;}}{\field{\*\fldinst TOC \\o "1-3" \\p " "}{\fldrslt)"
      R"(\s3 Un 1\par}}\pard\plain\s1 Un\par Deux\par})");
  UpdateTablesAndFields(doc);
  EXPECT_EQ(doc.TextOf(ftToc), "Un 1|Deux 1|");
}

TEST(TableOfContents, OfAnotherProgramHasItsTypedPagesCorrected) {
  // Pages are numbered in small Roman figures, and "Deux" is on page iii: "9" is wrong and "iii"
  // right, with or without tab stops. With \f the table would also list marked entries, so it is
  // left alone where a mark counts for it, even with a wrong page. Where the mark is an index
  // entry or of another kind, the page is put right.
  struct {
    std::string Code, Style, Page, Mark;
    bool Stale;
  } const cases[] = {
      {R"(\\o "1-3")", R"(\s3\tqr\tx9000)", "9", R"({\tc Deux})", true},
      {R"(\\o "1-3")", R"(\s3\tqr\tx9000)", "iii", R"({\tc Deux})", false},
      {R"(\\o "1-3")", R"(\s3\tx9000)", "9", R"({\tc Deux})", true},
      {R"(\\o "1-3")", "", "9", R"({\tc Deux})", true},
      {R"(\\o "1-3")", "", "iii", R"({\tc Deux})", false},
      // Entries that are marked one by one
      {R"(\\f \\o "1-3")", "", "9", R"({\xe Deux})", true},
      {R"(\\f \\o "1-3")", "", "9", R"({\tc Deux\tcf84\tcl2})", false},
      {R"(\\f c \\o "1-3")", "", "9", R"({\field{\*\fldinst TC Deux}})", false},
      {R"(\\f c \\o "1-3")", "", "9", R"({\tc Deux\tcf84\tcl2})", true},
      {R"(\\f)", "", "9", "", false},
  };
  for (const auto& [code, style, page, mark, stale] : cases) {
    SCOPED_TRACE(code + style + page + mark);
    TThesis doc(R"({\rtf1\ansi{\stylesheet{Normal;}{\s1 heading 1;}{\s3 toc 1;}}\pgnlcrm)" + style +
                R"({\field{\*\fldinst TOC )" + code + R"(}{\fldrslt Un\tab ii\par Deux\tab )" + page +
                R"(\par}}\pard\plain\page\par\s1 Un\par\page Deux\par\pard\plain )" + mark + R"(\par})");
    EXPECT_EQ(FindStaleTables(doc).size(), stale);
    UpdateTablesAndFields(doc);
    // A table that does not count as old must keep its page as typed, "9" included.
    EXPECT_EQ(doc.TextOf(ftToc), "Un\tii|Deux\t" + (stale ? "iii" : page) + "|");
  }
}

TEST(TableOfContents, StaysAtTheMarginOfAnotherPage) {
  // The stop follows the text width: 8391 - 2000 = 6391 on the first paper and 11906 - 2000 = 9906
  // on the second. A stop that the user has set at 4000 stays there.
  constexpr int32_t A5 = 8391, A4 = 11906, Margins = 2000, Own = 4000;
  for (const bool own : {false, true}) {
    TNovel doc;
    doc.Do.ApplySectionFormat(apWholeDocument, TPageSetup{.Width = A5, .Height = A4, .Left = 1000, .Right = 1000});
    InsertTableOfContents(doc, Usual());
    const auto stop = [&] { return TabManager->GetTable(doc.Pars[1]->Format[ppTabs])[0].Position; };
    EXPECT_EQ(stop(), A5 - Margins);
    TTabTable tabs;
    tabs.AddStop(Own, tkRight, 1);
    if (own) doc.Do.FormatParagraphs(doc.GetFieldRange(*doc.Find(ftToc)), {{ppTabs, TabManager->AddTable(tabs)}});
    doc.Act([&] {
      doc.Do.ApplySectionFormat(apWholeDocument, TPageSetup{.Width = A4, .Height = 16838, .Left = 1000, .Right = 1000});
    });
    EXPECT_EQ(stop(), own ? Own : A4 - Margins);
    RebuildTableOfContents(doc, *doc.Find(ftToc));
    EXPECT_EQ(stop(), own ? Own : A4 - Margins);
    InsertTableOfContents(doc, Usual(), doc.Find(ftToc));
    EXPECT_EQ(stop(), own ? Own : A4 - Margins);
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, TPageSetup{.Left = 3000, .Right = 3000}); });
    EXPECT_EQ(stop(), own ? Own : doc.Sections[0]->GetColumnExtent(0).Width);
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, TSectionFormat{.ColumnCount = 2}); });
    // With margins of 3000 on paper 11906 wide, 5906 is left, and a column gets less than half of
    // that, 2953. The user's stop at 4000 no longer fits, so it gives way to the column's edge as
    // well.
    EXPECT_EQ(stop(), doc.Sections[0]->GetColumnExtent(0).Width);
  }
}

TEST(TableOfContents, InAFrameFollowsItOnOtherPaper) {
  TNovel doc;
  doc.SetCaretAt(0, 0);
  doc.Do.InsertTable(1, 1);
  InsertTableOfContents(doc, Usual());
  const auto stop = [&] { return TabManager->GetTable(doc.Pars[1]->Format[ppTabs])[0].Position; };
  // In the cell the stop lies a little inside the column. That distance, not the stop itself, has
  // to be the same after the margins change.
  const int32_t room = doc.GetSection(0)->GetColumnExtent(0).Width - stop();
  doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, TPageSetup{.Left = 567, .Right = 567}); });
  EXPECT_EQ(doc.GetSection(0)->GetColumnExtent(0).Width - stop(), room);
}

TEST(TableOfContents, OnATurnedPageLeavesTheOthersTheirMargin) {
  TNovel doc;
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  InsertTableOfContents(doc, Usual());
  doc.SetCaretAt(0, 0);
  InsertTableOfContents(doc, Usual());
  doc.Select(doc.GetFieldRange(*doc.Find(ftToc)));
  // Find gives the table at the start, so only its page is turned. Both tables use the same entry
  // styles, and the stop of the turned one must not reach the other.
  doc.Act([&] { doc.Do.ApplySectionFormat(apSelection, TPageSetup{.Width = 16838, .Height = 11906, .Landscape = 1}); });
  std::set<int32_t> widths;
  for (const TField* table : doc.CollectFields(doc.GetMainTextRange(), fkField, ftToc)) {
    const int entry = doc.GetFieldRange(*table).Start.Par + 1;
    const int32_t width = doc.GetSection(entry)->GetColumnExtent(0).Width;
    EXPECT_EQ(TabManager->GetTable(doc.Pars[entry]->Format[ppTabs])[0].Position, width);
    widths.insert(width);
  }
  // Two different widths prove that the page was really turned for one table only; otherwise the
  // loop above would show little.
  EXPECT_EQ(widths.size(), 2u);
}

TEST(TableOfContents, KeepsItsLookToItself) {
  TNovel doc;
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  InsertTableOfContents(doc, Usual());
  doc.SetCaretAt(0, 0);
  InsertTableOfContents(doc, Usual());
  const auto table = [&](int index) { return doc.CollectFields(doc.GetMainTextRange(), fkField, ftToc)[index]; };
  const auto entry = [&](int index) { return doc.GetFieldRange(*table(index)).Start.Par + 1; };
  doc.Do.FormatFont(doc.GetParRange(entry(1)), {{cpColor, 0xFF00}, {cpSize, 50}});
  doc.Do.FormatParagraphs(doc.GetParRange(entry(1)), {{ppLeftIndent, 300}});
  // Rebuilding in the order 1, 0, 1 shows that neither table hands its look to the other through
  // their common styles. The check below reads the second entry, which gets its colour and indent
  // from the first.
  for (const int index : {1, 0, 1}) doc.Act([&] { RebuildTableOfContents(doc, *table(index)); });
  for (const int index : {0, 1}) {
    EXPECT_EQ(doc.Pars[entry(index) + 1]->GetPlainFormat(1)[cpColor] == 0xFF00, index == 1);
    EXPECT_EQ(doc.Pars[entry(index) + 1]->Format[ppLeftIndent], index == 1 ? 300 : 0);
  }

  const int last = doc.GetStoryEnd(stMainText);
  // Adds a heading of a level that neither table has listed. Its entry is the last line of each;
  // it takes the style of level 2, and in the formatted table also the size 50 of the entries
  // already there.
  doc.ApplyStyle(doc.GetParRange(last), doc.Styles.IndexOfId(siHeading1 + 1));
  doc.Do.ReplaceText({{last, 0}, {last, 0}}, u"Plus bas");
  for (const int index : {1, 0}) {
    doc.Act([&] { RebuildTableOfContents(doc, *table(index)); });
    TPar& newLevel = *doc.Pars[doc.GetFieldRange(*table(index)).End.Par];
    EXPECT_EQ(newLevel.GetStyle()->Id, siToc1 + 1);
    EXPECT_EQ(newLevel.GetPlainFormat(1)[cpSize] == 50, index == 1);
  }
}

// As other programs leave it after a change of the margins.
TEST(TableOfContents, ReturnsToTheMarginWithTheFields) {
  const auto update = {UpdateTablesAndFields, UpdateFieldsForPrinting};
  for (const auto& bringUpToDate : update) {
    TNovel first;
    InsertTableOfContents(first, Usual());
    std::string rtf = first.Saved();
    const size_t margin = rtf.find("\\margl1417");
    ASSERT_NE(margin, rtf.npos);
    // Widens the left margin by 2000 in the saved text, without touching the stops: they are still
    // at 9071 and have to come back to 7071, in the entry as well as in its style.
    TThesis doc(rtf.replace(margin, 10, "\\margl3417"));
    doc.Act([&] { bringUpToDate(doc); });
    EXPECT_EQ(TabManager->GetTable(doc.Pars[1]->Format[ppTabs])[0].Position, 7071);
    EXPECT_EQ(TabManager->GetTable(doc.Pars[1]->GetStyle()->ParFormat[ppTabs])[0].Position, 7071);
  }
}

// Some programs write its lines in the style of the text.
TEST(TableOfContents, InOtherStylesFollowsHeadingsThatMoveOrGo) {
  for (const bool moves : {false, true}) {
    TNovel doc;
    InsertTableOfContents(doc, Usual());
    const TFragment lines = doc.GetFieldRange(*doc.Find(ftToc));
    // Without the entry styles, the lines can only be recognised by what they hold. The heading
    // then moves to the end of the text or is deleted, and its line must follow or vanish.
    doc.ApplyStyle(TFragment{{1, 0}, lines.End}, doc.Styles.IndexOfId(siNormal));
    const int novel = doc.GetFieldRange(*doc.FindBookmark(u"Le_roman")).Start.Par;
    if (moves)
      MoveParBlocks(doc, {{novel, novel}}, doc.GetStoryEnd(stMainText));
    else
      doc.Do.DeleteText(MakeFragment(novel, 0, novel + 1, 0));
    UpdateTablesAndFields(doc);
    EXPECT_EQ(doc.TextOf(ftToc).find("Le roman") != std::string::npos, moves);
    if (!moves) continue;
    EXPECT_GT(doc.TextOf(ftToc).find("Le roman"), doc.TextOf(ftToc).find("Annexe"));
  }
}

TEST(TableOfContents, OfPlainLinesLosesTheCaptionsThatAreGone) {
  TThesis doc(R"({\field{\*\fldinst TOC \\c "Figure"}{\fldrslt Figure 1. Plan\tab 1\par Figure 2. Courbe\tab 1}}\par )"
              R"(Figure {\field{\*\fldinst SEQ Figure}{\fldrslt 1}}. Plan\par )"
              R"(Figure {\field{\*\fldinst SEQ Figure}{\fldrslt 2}}. Courbe\par fin\par)");
  UpdateAllForPrinting(doc);
  EXPECT_EQ(doc.TextOf(ftToc), "Figure 1. Plan\t1|Figure 2. Courbe\t1|");
  EXPECT_EQ(doc.Find(ftHyperlink), nullptr) << "what is right stays as it is";
  // Paragraphs 0 and 1 are the table's lines, so 3 is the second caption. Its line must go
  // although nothing in the table links to it.
  doc.Do.DeleteText(MakeFragment(3, 0, 4, 0));
  UpdateAllForPrinting(doc);
  EXPECT_EQ(doc.TextOf(ftToc), "Figure 1. Plan\t1|");
}

TEST(TableOfContents, GoesWithOrWithoutItsText) {
  for (const bool withText : {false, true}) {
    TNovel doc;
    InsertTableOfContents(doc, Usual());
    doc.Act([&] { DeleteTableOfContents(doc, *doc.Find(ftToc), withText); });
    // The links and page references inside the entries must go with the table, even where its text
    // stays as plain lines.
    for (const TFieldType type : {ftToc, ftHyperlink, ftPageRef}) EXPECT_EQ(doc.Find(type), nullptr);
    EXPECT_EQ(Text(doc).starts_with(u"Table des"), !withText);
  }
}

TEST(TableOfContents, LeavesBookmarksThatReferencesNeed) {
  TNovel doc;
  InsertTableOfContents(doc, Usual());
  const std::u16string needed = doc.Bookmarks[1]->Code, other = doc.Bookmarks[2]->Code;
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  // One of the table's bookmarks is now used by a page reference outside the table. It has to
  // survive the deletion, or that reference would lose its target; the other has no such use and
  // goes.
  doc.Do.InsertField(ftPageRef, needed);
  const TAnswers yes({mrYes});
  DeleteTableOfContents(doc, *doc.Find(ftToc), true);
  EXPECT_NE(doc.FindBookmark(needed), nullptr);
  EXPECT_EQ(doc.FindBookmark(other), nullptr);
}

TEST(TableOfContents, GoesWithAllOfItsTextThoughItsLastMarkStays) {
  for (const bool typedOver : {false, true}) {
    TNovel doc;
    InsertTableOfContents(doc, Usual());
    const TDocPos start = doc.GetFieldRange(*doc.Find(ftToc)).Start;
    int last = start.Par;
    while (doc.GetFieldRange(*doc.Find(ftToc)).End > TDocPos{last + 1, 0}) last++;
    // Ends just before the last paragraph mark, so the field is never covered completely. With its
    // text gone, it must still not remain as an empty table, whether the text was deleted or typed
    // over.
    const TFragment text{start, {last, doc.GetParLength(last) - 1}};
    doc.Act([&] {
      doc.Select(text);
      typedOver ? doc.Do.TypeText(u"x") : doc.Do.DeleteText(text);
    });
    EXPECT_EQ(doc.Find(ftToc), nullptr);
  }
}

TEST(TableOfContents, OfOtherProgramsIsUpdated) {
  const std::filesystem::path folder = Fixture("../../../shared/corpus/rtf");
  if (!std::filesystem::exists(folder)) GTEST_SKIP();
  int tables = 0;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    const std::string bytes = LoadFileBytes(entry.path().u16string());
    TTestDoc doc;
    if (bytes.find("TOC ") == bytes.npos || !doc.LoadBytes(bytes)) continue;
    // Taken before the rebuild because a file may have a fault from the start. Only a fault that
    // appears or disappears counts against the rebuild.
    const std::string fault = FindFault(doc), before = DumpState(doc);
    for (TField* table : doc.CollectFields(doc.GetMainTextRange(), fkField, ftToc)) {
      // The list was gathered beforehand, and rebuilding one table may remove another that stood
      // within it. The pointer is used only while the document still has the field.
      if (doc.FieldObjects.Contains(table)) RebuildTableOfContents(doc, *table);
      tables++;
    }
    EXPECT_EQ(FindFault(doc).empty(), fault.empty()) << entry.path();
    doc.UndoAll();
    EXPECT_EQ(DumpState(doc), before) << entry.path();
  }
  // Keeps the test from passing when the folder has no table to rebuild.
  EXPECT_GT(tables, 0);
}

}  // namespace
