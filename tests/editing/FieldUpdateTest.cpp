/*
 * Loads small RTF documents with outdated field results, updates them, and compares the paragraph
 * text or the field ranges with literal expectations. Two entry points are played against each
 * other: UpdateFieldsForPrinting, which stays quiet about what it can't compute, and
 * UpdateFieldsOnRequest, which writes the error message into the text. A second group of tests
 * edits a result by hand first and checks whether the next update respects that, and whether
 * undoing brings the field back. Expected strings are French because the documents are, and in
 * them a bar stands for the paragraph mark.
 */
#include "editing/fields/FieldUpdate.h"

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/generated/StaleTables.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/GeneralOptions.h"
#include "tests/editing/Thesis.h"

namespace {

// The bookmark stands behind the page break, so PAGEREF has to become 2 and PAGE, in capital roman
// numerals, II. The bookmark's name contains the words roman and Upper, which must not be taken
// for format switches: its page is expected as 2, not II.
constexpr const char* Stale =
    R"({\field{\*\fldinst DATE \\@ "yyyy"}{\fldrslt 1999}} {\field{\*\fldinst PAGEREF Le_roman_Upper}{\fldrslt 77}} )"
    R"({\field{\*\fldinst SEQ figure}{\fldrslt 4}}\page{\*\bkmkstart Le_roman_Upper}{\*\bkmkend Le_roman_Upper})"
    R"({\field{\*\fldinst PAGE \\* roman \\* Upper}{\fldrslt 1}}\par)";

TEST(FieldUpdate, ComesBeforePrintingUnlessSwitchedOff) {
  TThesis doc(Stale);
  {
    // The flag is off for this block alone. The update that follows the block relies on having it
    // back.
    const TValueScope off(GeneralOptions.Flags, GeneralOptions.Flags & ~uint32_t{gfUpdateFieldsAtPrinting});
    UpdateFieldsForPrinting(doc);
    EXPECT_FALSE(doc.CanUndo());
  }
  doc.Act([&] { UpdateFieldsForPrinting(doc); });
  // The first four characters are the year of the day on which the test runs, so they are skipped
  // here and only compared with the old 1999 below. The 4 of the sequence stays as it was.
  EXPECT_EQ(Text(doc).substr(4), u" 2 4\x08II|");
  EXPECT_FALSE(Text(doc).starts_with(u"1999"));
  // Everything is up to date by now, so a second update must not add an undo step to the one made
  // above.
  UpdateFieldsForPrinting(doc);
  EXPECT_EQ(doc.UndoSteps.size(), 1u);
}

// The third argument lands directly behind \field, where words such as \fldlock belong. Formatting
// of the result has to be put into the result argument instead.
std::string Field(const std::string& code, const std::string& result, const std::string& words = "") {
  return "{\\field" + words + "{\\*\\fldinst " + code + "}{\\fldrslt " + result + "}}";
}

TEST(FieldUpdate, ReplacesOnlyWhatItUnderstands) {
  // Each case runs through both kinds of update, so New is what stands there after the second. A
  // picture with letters that aren't understood, such as TT.MM.JJJJ, leaves the old result alone.
  // A CREATEDATE without a picture keeps its time of day if the day is right already, and is
  // otherwise written as a date only.
  const struct {
    const char *Code, *Old, *New;
  } cases[] = {
      {R"(CREATEDATE \\@ "jj/MM/aaaa")", "x", "01/03/2022"},
      {R"(CREATEDATE \\@ "jjjj j MMMM aaaa")", "x", "mardi 1er mars 2022"},
      {R"(CREATEDATE \\@ "D.M.YY 'o''clock' \\h h:mm AM/PM")", "x", "1.3.22 o'clock h 3:05 PM"},
      {R"(CREATEDATE \\@ "h am/pm")", "x", "3 pm"},
      {R"(CREATEDATE \\@ "TT.MM.JJJJ")", "2. M\\'e4rz", "2. März"},
      {"CREATEDATE", "01/03/2022 15:05:00", "01/03/2022 15:05:00"},
      {"CREATEDATE", "28/02/2022 15:05:00", "01/03/2022"},
      {R"(STYLEREF 1 \\s)", "4", "4"},
      {"STYLEREF 1", "x", "Chapitre"},
      {"STYLEREF absent", "x", "x"},
      {R"(PAGE \\* Ordinal)", "2nd", "2nd"},
      {R"(PAGE \\* ARABIC \\* MERGEFORMAT)", "7", "1"},
      {R"(NUMPAGES \\# "000")", "007", "007"},
      {"PAGEREF absent", "12", "?"},
      {"NOTEREF absent", "3", "Impossible de trouver l'appel de note correspondant !"},
      {R"(REF absent \\r)", "3.1", "?"},
      {"TITLE", "Mon titre", "Mon titre"},
      {R"(PAGEREF ici \\h)", "Chapitre\\tab 9", "Chapitre 1"},  // the whole line of a table of contents
  };
  for (const auto& [code, old, expected] : cases) {
    TThesis doc(R"(\s1{\*\bkmkstart ici}Chapitre{\*\bkmkend ici}\par\pard\plain )" + Field(code, old) + "\\par");
    // Day 44621 is 1 March 2022. The fractions add 15 hours and 5 minutes, which the cases expect
    // as 3:05 PM.
    doc.Props.Auto.Created = 44621 + 15.0 / 24 + 5.0 / 1440;
    UpdateFieldsForPrinting(doc);
    // Messages such as the one for NOTEREF absent come only from this call, which is why printing
    // alone would not do for the table.
    UpdateFieldsOnRequest(doc, doc.GetMainTextRange());
    EXPECT_EQ(WideToUtf8(doc.GetParTextWithLabel(1)), expected) << code;
  }
}

TEST(FieldUpdate, AReferenceToANoteKeepsItsLook) {
  const std::string note =
      R"(\fs40{\*\bkmkstart n}{\super\chftn{\footnote{\super\chftn} Note.}}{\*\bkmkend n}\par\pard\plain\fs18 )";
  // The note's mark is 20 points high and raised, the text round the reference 9 points. The new
  // number must keep the 9 points (18 half-points) in each case, and be raised only if the code
  // has \f or the old result was raised already.
  for (const auto& [code, words, raised] :
       {std::tuple("NOTEREF n \\\\f", "", true), std::tuple("NOTEREF n", "\\super ", true),
        std::tuple("NOTEREF n", "", false)}) {
    TThesis doc(note + Field(code, std::string(words) + "7") + "\\par");
    UpdateFieldsOnRequest(doc, doc.GetMainTextRange());
    EXPECT_EQ(WideToUtf8(doc.GetParTextWithLabel(1)), "1") << code;
    const TCharFormat format = doc.GetCharFormatAt({1, 1});
    EXPECT_EQ(format[cpSize], 18) << code;
    EXPECT_EQ(format[cpVertPos] == vpSuperscript, raised) << code << words;
  }
}

TEST(FieldUpdate, AReferenceToAClauseThatLostItsNumberLeadsNowhere) {
  TThesis doc(R"({\*\bkmkstart c}Clause{\*\bkmkend c}\par )" + Field(R"(REF c \\r)", "1.1") + "\\par");
  // The flaw is found from the clause's present state, without any update: the old result 1.1
  // looks fine, but the paragraph has no number.
  EXPECT_EQ(FindFieldFlaw(doc, *doc.Find(ftRef)), flLeadsNowhere);
  TAutoList list;
  list.Levels[0].NumberText = {0, u'.'};
  doc.SetCaretAt(0, 0);
  // Numbering the clause is enough to cure the reference, though its field hasn't been touched.
  doc.Do.ApplyAutoList(list);
  EXPECT_EQ(FindFieldFlaw(doc, *doc.Find(ftRef)), flNone);
}

// I, 1 and 2 below it, II. Text stands below the clause above it; a note, where its mark does.
TEST(FieldUpdate, ARelativeReferenceLeavesOutTheClausesThatItStandsIn) {
  // The same field is used in all six places, so a difference between the results can only come
  // from where each stands.
  const std::string see = Field(R"(REF c \\r)", "?");
  TThesis doc(R"({\rtf1\ansi{\*\listtable{\list{\listlevel\levelnfc1{\leveltext\'02\'00-;}{\levelnumbers\'01;}})"
              R"({\listlevel\levelnfc0{\leveltext\'01\'01;}{\levelnumbers\'01;}}\listid1}})"
              R"({\*\listoverridetable{\listoverride\listid1\ls1}})" +
              see + R"(\par\ls1\ilvl0 \par\pard )" + see + R"(\par\ls1\ilvl1 \par\pard )" + see +
              R"({\chftn{\footnote\pard{\chftn} )" + see + R"(}}\par\ls1\ilvl1{\*\bkmkstart c}x{\*\bkmkend c}\par)" +
              R"(\ilvl0 \par\pard )" + see + R"(\par{\header )" + see + "\\par}}");
  UpdateFieldsForPrinting(doc);
  std::u16string results;
  // The fields of the main text come first, then the one in the note, then the one in the header.
  // The expected string depends on this order.
  for (const TField* field : doc.CollectFieldsInRange(doc.GetDocumentRange())) {
    if (field->IsField(ftRef)) results += doc.GetText(doc.GetFieldRange(*field), stPlain) + u"|";
  }
  EXPECT_EQ(WideToUtf8(results), "I-2|2|2|I-2|2|I-2|");
}

TEST(FieldUpdate, ACaptionTakesTheNumberOfItsChapterWithoutTheWord) {
  for (const auto& [letter, expected] :
       {std::pair("s", "1"), std::pair("n \\\\t", "1"), std::pair("n", "Chapitre 1")}) {
    // The heading's label is "Chapitre 1." in full. The switch s, or n together with t, leaves the
    // bare 1; n alone keeps the word but drops the full stop.
    TThesis doc(
        R"({\rtf1\ansi{\stylesheet{Normal;}{\s1\ls1 heading 1;}}{\*\listtable{\list{\listlevel\levelnfc0)"
        R"({\leveltext\'0bChapitre \'00.;}{\levelnumbers\'0a;}}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
        R"(\pard\s1\ls1 Un\par\pard )" +
        Field(R"(STYLEREF 1 \\)" + std::string(letter), "x") + "\\par}");
    UpdateFieldsForPrinting(doc);
    EXPECT_EQ(WideToUtf8(doc.GetParTextWithLabel(1)), expected);
  }
  // The heading has text but no number here. The stored 8 in front of the caption's own number
  // must stay and not turn into the heading's text, Un.
  TThesis doc(R"(\s1 Un\par\pard )" + Field("STYLEREF 1", "8") + "-" + Field("SEQ Figure", "1") + "\\par");
  UpdateFieldsForPrinting(doc);
  EXPECT_EQ(WideToUtf8(doc.GetParTextWithLabel(1)), "8-1") << "what refers to it says so too";
}

TEST(FieldUpdate, OnlyTheUserIsToldWhatIsWrong) {
  // There is no heading for STYLEREF to find. The locked date behind it keeps 1999 through both
  // updates.
  TThesis doc(Field("STYLEREF 1", "?") + Field("DATE", "1999", "\\fldlock") + "\\par");
  UpdateFieldsForPrinting(doc);
  EXPECT_EQ(Text(doc), u"?1999|");
  UpdateFieldsOnRequest(doc, doc.GetMainTextRange());
  EXPECT_EQ(Text(doc), u"Aucun paragraphe de style \"Titre 1\" n'a pu être trouvé !1999|");
}

TEST(FieldUpdate, PrintingKeepsWhatTheUserHasCorrected) {
  // Offsets count within the result "3 mars 2025", so 7 to 11 is the year and 0 to 11 the whole.
  // An empty Field means that the correction has turned the field into plain text: this happens to
  // dates, while SEQ, REF and FILLIN live on with the new words. Only what continues the result
  // stays inside: of "4 au soir" typed over a SEQ, the field holds 4 and the rest follows it.
  const struct {
    const char *Code, *Text;
    int32_t From, To;  // what is replaced, from the start of the result
    bool ByDeleting;
    const char *Corrected, *Field;  // what the line says, and what of it the field still holds
  } cases[] = {
      {R"(DATE \\@ "d MMMM yyyy")", "2024", 7, 11, false, "le 3 mars 2024.", ""},
      {R"(CREATEDATE \\@ "d MMMM yyyy")", "2024", 7, 11, true, "le 3 mars 2024.", ""},
      {R"(CREATEDATE \\@ "d MMMM yyyy")", "4", 0, 1, false, "le 4 mars 2025.", ""},
      {R"(FILLIN "Quand ?")", "mai 24", 2, 11, true, "le 3 mai 24.", "3 mai 24"},
      {R"(CREATEDATE \\@ "d MMMM yyyy")", "4", 0, 1, true, "le 4 mars 2025.", ""},
      {"SEQ Figure", "41", 0, 11, false, "le 41.", "41"},
      {"SEQ Figure", "41", 0, 11, true, "le 41.", "41"},
      {"REF ici", "41", 0, 11, false, "le 41.", "41"},
      {"REF ici", "4 au soir", 10, 11, true, "le 3 mars 2024 au soir.", "3 mars 2024"},
      {"SEQ Figure", "4 au soir", 0, 11, false, "le 4 au soir.", "4"},
  };
  // A lock must make no difference to what a correction does.
  for (const char* lock : {"", "\\fldlock"}) {
    for (const auto& [code, text, from, to, byDeleting, corrected, held] : cases) {
      TThesis doc("le " + Field(code, "3 mars 2025", lock) +
                  ".\\par {\\*\\bkmkstart ici}3 mars 2025{\\*\\bkmkend ici}\\par");
      const TFragment all = doc.GetMainTextRange();
      // An update that ignored the correction would write 1 March 2022 for CREATEDATE, and 3 March
      // 2025, the text of the bookmark, for REF. Either would show up in the comparison.
      doc.Props.Auto.Created = 44621;
      // The 3 added to both offsets is the length of "le " before the field.
      doc.Select(MakeParFragment(0, 3 + from, 3 + to));
      // Deleting first leaves a moment in which the result is shorter or even empty, and what is
      // typed next must still find its field. Otherwise the first letter typed replaces the
      // selection.
      if (byDeleting) doc.Do.DeleteText(doc.Selection);
      // Letters are typed singly, as from a keyboard, so each one has to be judged as inside or
      // outside the field.
      for (const char c : std::string_view(text)) doc.Do.TypeText(std::u16string(1, static_cast<char16_t>(c)));
      UpdateFieldsForPrinting(doc);
      EXPECT_EQ(WideToUtf8(doc.GetParTextWithLabel(0)), corrected) << code;
      const TList<TField*> fields = doc.CollectFields(all, fkField);
      EXPECT_EQ(fields.IsEmpty() ? "" : WideToUtf8(doc.GetText(doc.GetFieldRange(*fields[0]))), held) << code;
      doc.UndoAll();
      ASSERT_EQ(doc.CollectFields(all, fkField).Count(), 1);
      // The flags are compared as a whole, so undoing may leave no trace of the correction in
      // them.
      EXPECT_EQ(doc.CollectFields(all, fkField)[0]->Flags, *lock ? ffLocked : 0);
    }
  }
}

TEST(FieldUpdate, AnEquationThatIsCorrectedBecomesText) {
  TThesis doc("le " + Field(R"(EQ \\f(1;2))", "1/2") + ".\\par");
  const TFragment all = doc.GetMainTextRange();
  ASSERT_EQ(doc.CollectFields(all, fkField).Count(), 1);
  // Offsets 5 to 6 are the denominator: three characters for "le " and two for "1/".
  doc.Select(MakeParFragment(0, 5, 6));
  doc.Do.TypeText(u"4");
  EXPECT_EQ(Text(doc), u"le 1/4.|");
  // The field is gone as soon as the letter is typed; no update is needed for it.
  EXPECT_EQ(doc.CollectFields(all, fkField).Count(), 0);
  doc.UndoAll();
  EXPECT_EQ(doc.CollectFields(all, fkField).Count(), 1);
}

TEST(FieldUpdate, WhatTheProgramCorrectsStopsNoDate) {
  TThesis doc(Field("DATE \\\\@ yyyy", "an 1999") + "\\par");
  // An automatic correction and a soft hyphen change the result too, but neither is the user's
  // doing, so the date must still be renewed.
  doc.Do.ReplaceText(MakeCharFragment(0, 0), u"A", ifCorrects);
  doc.Do.Run(daHyphenation, [&] { doc.InsertText(u"\u00AD", {0, 1}); });
  UpdateFieldsForPrinting(doc);
  // Four digits and the paragraph mark make 5. With the date left as it was, "An 1999" and the
  // soft hyphen would make 9.
  EXPECT_EQ(doc.GetParLength(0), 5);
}

TEST(FieldUpdate, ADateIsInTheLanguageOfTheTextRoundIt) {
  for (const char* apart : {"", "\\par"}) {  // then in that of the document
    // The field's own text is marked 1024, which names no particular language, so it can't decide.
    // In the first round the English "On" stands in the same paragraph, in the second it stands in
    // another one.
    TThesis doc("\\lang1033 On" + std::string(apart) + "{\\lang1024 " + Field(R"(CREATEDATE \\@ "MMMM d")", "x") +
                "\\par}");
    doc.Props.Auto.Created = 44621;
    UpdateFieldsForPrinting(doc);
    EXPECT_TRUE(Text(doc).ends_with(u"March 1|")) << apart;
  }
}

TEST(FieldUpdate, WritesTheResultsOfAParagraphTogether) {
  TThesis doc(
      R"(a{\b{\field{\*\fldinst PAGE}{\fldrslt 1234}}} b {\field{\*\fldinst TITLE}{\fldrslt x}} {\i{\field{\*\fldinst )"
      R"(PAGE}{\fldrslt 99}}} fin\par)");
  doc.Props.Title = u"Essai";
  const std::u16string before = Text(doc);
  // The caret stands behind three results that change their length. It must move along with "fin",
  // whose first letter is at 13 in the new text.
  doc.SetCaretAt(0, static_cast<int32_t>(before.find(u"fin")));
  doc.Act([&] { doc.Do.UpdateFields(doc.GetMainTextRange()); });
  EXPECT_EQ(Text(doc), u"a1 b Essai 1 fin|");
  EXPECT_EQ(doc.Caret, (TDocPos{0, 13}));
  // A position gives the format of the character before it: 2 is the first page number, 6 the
  // first letter of Essai, 12 the second page number. Each result keeps the format of the one that
  // it replaces.
  EXPECT_EQ(doc.GetCharFormatAt({0, 2})[cpBold], 1);
  EXPECT_EQ(doc.GetCharFormatAt({0, 6})[cpBold], 0);
  EXPECT_EQ(doc.GetCharFormatAt({0, 12})[cpItalic], 1);
}

TEST(FieldUpdate, PagesAndWordsAreThoseOfTheNewResults) {
  TThesis doc(R"({\field{\*\fldinst PAGEREF fin}{\fldrslt 1}}\par {\field{\*\fldinst COMMENTS}{\fldrslt bref}}\par )"
              R"({\*\bkmkstart fin}Fin{\*\bkmkend fin} {\field{\*\fldinst NUMWORDS}{\fldrslt 1}}\par)");
  // Nine thousand characters in the second paragraph push the bookmark from the first page to the
  // third, so a page number worked out before this text is in place would be wrong.
  for (int i = 0; i < 1000; i++) doc.Props.Comments += u"remarque ";
  doc.Act([&] { UpdateTablesAndFields(doc); });
  EXPECT_EQ(doc.TextOf(ftPageRef), "3|");
  // The 1000 words of the comments, the page number, Fin and the word count itself make 1003.
  EXPECT_EQ(doc.TextOf(ftNumWords), "Fin 1003|");
}

TEST(FieldUpdate, AFooterShowsThePagesOfTheSectionThatHasIt) {
  // The footer belongs to the second section, whose text fills three pages; the page of the first
  // section must not be counted.
  TThesis doc(
      R"(un\sect\sectd{\footer{\field{\*\fldinst SECTIONPAGES}{\fldrslt 8}}\par}deux\page trois\page quatre\par)");
  EXPECT_NE(doc.Saved().find("fldrslt 8"), std::string::npos) << "nobody has counted yet";
  doc.Do.UpdateFields(doc.GetStoryRange(stHeadersFooters));
  EXPECT_EQ(doc.GetParTextWithLabel(doc.GetStoryStart(stHeadersFooters)), u"3");
  EXPECT_NE(doc.Saved().find("fldrslt 3"), std::string::npos);
}

TEST(FieldUpdate, FollowsANewPageNumbering) {
  TThesis doc(Stale);
  // Starting at 5 makes the second page 6, or VI. The date keeps its 1999, since a new page
  // numbering concerns only the fields that show pages.
  doc.Act([&] { doc.Do.SetPageNumbering({pnArabic, 5}); });
  EXPECT_EQ(Text(doc), u"1999 6 4\x08VI|");
}

TEST(FieldUpdate, AnInsertedFieldThatCannotBeComputedSaysSo) {
  TThesis doc("\\par");
  // A field type whose result can't be worked out must leave something visible in the text, or the
  // user would see nothing happen.
  doc.Do.InsertField(ftListNum);
  EXPECT_EQ(Text(doc), u"Aucun(e)|");
}

}  // namespace
