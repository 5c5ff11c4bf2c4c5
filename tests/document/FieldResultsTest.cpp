/*
 * Builds small documents, lays them out and compares what is computed from the layout: the text of
 * fields, the counts of the statistics and the places of shapes. TDocBuilder writes paragraphs,
 * fields, notes and shapes in order, and the tests keep pointers to those they ask about later.
 * Page numbers, references and shape places depend on pagination, so PaginateAll comes before them
 * and again after a change that moves text. ComputeFieldResult returns a text without storing it,
 * while UpdatePageFields and UpdateHeaderFields write into the header itself.
 */
#include "document/layout/FieldResults.h"

#include <gtest/gtest.h>

#include "document/layout/DocLayout.h"
#include "document/layout/Statistics.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "tests/helpers/DocBuilder.h"

TEST(FieldResults, EachPageHasItsOwnHeader) {
  TDocLayout doc;
  TDocBuilder b(doc);
  // Sixty paragraphs fill two pages and the second section takes a third, so the header is needed
  // with plain numbers as well as with the roman ones that start at 7.
  b.Pars(60, u"texte").SectionBreak().Pars(10, u"suite");
  doc.Sections[1]->PageNumberStart = 7;
  doc.Sections[1]->PageNumberFormat = pnLowerRoman;
  TDocBuilder header(doc, stHeadersFooters);
  TField* area = header.Begin(fkHeaderFooter);
  header.Text(u"Page ").Field(fkField, ftPage, u"PAGE", u"?").Text(u" sur ").Format({{cpBold, 1}});
  header.Field(fkField, ftNumPages, u"NUMPAGES", u"??").Special(scParEnd).End(area).Close({});
  // Both sections point to the same header field. There is one text for all pages, which has to be
  // rewritten for each page before it is shown.
  for (const auto& section : doc.Sections) section->HeaderFooters[hsHeader] = area;
  doc.PaginateAll();
  ASSERT_EQ(doc.PageCount(), 3);
  doc.Paginate(doc.PageCount(), doc.PageCount());  // there is nothing left to do, which changes nothing
  EXPECT_TRUE(NeedPageFieldUpdate(doc));
  UpdatePageFields(doc);
  EXPECT_FALSE(NeedPageFieldUpdate(doc));
  const auto text = [&] { return doc.GetParTextWithLabel(area->Start.Par); };
  EXPECT_EQ(text(), u"Page vii sur 3");  // the page laid out last
  const auto show = [&](int page) {
    UpdateHeaderFields(doc, *area, page);
    return text();
  };
  // Pages count from 0 and are asked for out of order, so each call must replace what the one
  // before it wrote.
  EXPECT_EQ(show(0), u"Page 1 sur 3");
  EXPECT_EQ(show(2), u"Page vii sur 3");
  EXPECT_EQ(show(1), u"Page 2 sur 3");
  // The character before a place gives its format. In "Page 2 sur 3" offset 12 is behind the final
  // 3, the result that must still be bold.
  EXPECT_EQ(doc.GetCharFormatAt({area->Start.Par, 12})[cpBold], 1);
}

TEST(FieldResults, AHeaderNamesWhatItsPageShows) {
  struct : TDocLayout {
    bool HasWindow() const override { return true; }
  } doc;
  doc.Styles.NewStyle();
  // The entries need a style other than 0, because the end of the test gives style 0 to all
  // paragraphs to take the entries away.
  const int entry = doc.Styles.NewStyle()->ParFormat[ppStyle];
  doc.Styles[entry]->StoredName = u"Vedette";
  TDocBuilder b(doc);
  // Each round adds three paragraphs: a heading, an entry and plain text, so the headings are 0, 3
  // and 6. The line break, note and blank around the word must not appear in the header.
  for (const auto& [letter, word] : {std::pair(u"A", u"abaque"), std::pair(u"B", u"bac"), std::pair(u"C", u"cale")}) {
    b.Par(letter, {{ppOutlineLevel, 0}});
    b.Special(scLineBreak).Text(word).Note(u"").Par(u" ", {{ppStyle, entry}}).Par(u"texte");
  }
  b.Special(scLineBreak).Par(u" ", {{ppStyle, entry}});  // names nothing
  TDocBuilder header(doc, stHeadersFooters);
  TField* area = doc.Sections[0]->HeaderFooters[hsHeader] = header.Begin(fkHeaderFooter);
  header.Field(fkField, ftStyleRef, u"STYLEREF Vedette", u"?").Text(u"-");
  header.Field(fkField, ftStyleRef, u"STYLEREF Vedette \\l", u"?").Special(scParEnd).End(area).Close({});
  // The collapsed headings add up. Hiding A leaves bac to cale, and hiding C as well leaves bac
  // alone. With B hidden too no entry is visible, and the hidden ones count again, from abaque to
  // cale.
  for (const auto& [heading, expected] :
       {std::pair(0, u"bac-cale"), std::pair(6, u"bac-bac"), std::pair(3, u"abaque-cale")}) {
    doc.ToggleCollapse(heading);
    doc.PaginateAll();
    UpdateHeaderFields(doc, *area, 0);
    EXPECT_EQ(doc.GetParTextWithLabel(area->Start.Par), expected);
  }
  // Without a paragraph in the style each field gives a blank, so the header reads " - " and
  // neither old name stays.
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) doc.Pars[par]->Format.Set(ppStyle, 0);
  UpdateHeaderFields(doc, *area, 0);
  EXPECT_TRUE(doc.Pars[area->Start.Par]->GetText().starts_with(u" - ")) << "no heading is left";
}

TEST(FieldResults, TheTypesThatAreUpdatedAreThoseThatHaveOne) {
  TDocLayout doc;
  // Every property gets a value, so that "Aucun(e)" can't come from a title or date that merely
  // happens to be empty.
  TDocProps& props = doc.Props;
  props.Title = props.Subject = props.Author = props.Keywords = props.Comments = props.Auto.LastAuthor = u"x";
  props.Auto.Created = props.Auto.LastSaved = props.Auto.LastPrinted = 1;
  doc.FileName = u"x.rtf";
  std::vector<TField*> fields;
  TDocBuilder b(doc);
  for (int type = 0; type < 96; type++) {
    fields.push_back(b.Begin(fkField, type));
    b.Text(u"?").End(fields.back());
  }
  b.Par();
  doc.PaginateAll();
  for (TField* field : fields) {
    const std::optional<TFieldResult> result = ComputeFieldResult(doc, *field, {}, fuNewCode);
    // CanUpdateField and ComputeFieldResult must agree for each type number from 0 to 95. A type
    // added to just one of them fails here, and the message gives its number.
    EXPECT_EQ(CanUpdateField(*field), result && result->Text != u"Aucun(e)")
        << "field type " << int{field->Type} << ": see Updatable in document/layout/FieldResults.cpp";
  }
}

TEST(FieldResults, References) {
  TDocLayout doc;
  TDocBuilder b(doc);
  TField* place = b.Begin(fkBookmark, 0, u"ici");
  // The seventy paragraphs push the references off the first page. With \p they then name the page
  // instead of saying above or below.
  b.Text(u"mot").End(place).Par().Pars(70, u"texte");
  const auto add = [&](int type, std::u16string_view code) {
    TField* field = b.Begin(fkField, type, code);
    b.Text(u"?").End(field).Par();
    return field;
  };
  TField* page = add(ftPageRef, u"PAGEREF ici");
  TField* relative = add(ftPageRef, u"PAGEREF ici \\p");
  // The old result decides the language of the new one: "above" leads to "on page 1", while the
  // "?" of the others leads to the French "en page 1".
  TField* english = b.Begin(fkField, ftPageRef, u"PAGEREF ici \\p");
  b.Text(u"above").End(english).Par();
  TField* missing = add(ftPageRef, u"PAGEREF absent");
  TField* size = add(ftFileSize, u"FILESIZE \\k");
  TField* title = add(ftTitle, u"TITLE \\* Upper");
  doc.Props.Auto.FileSize = 1500;
  const std::u16string rest(300, u'X');
  doc.Props.Title = u"un titre " + rest + u"\rdeuxième ligne";
  doc.PaginateAll();
  EXPECT_EQ(ComputeFieldResult(doc, *page)->Text, u"1");
  EXPECT_EQ(ComputeFieldResult(doc, *relative)->Text, u"en page 1");
  EXPECT_EQ(ComputeFieldResult(doc, *english)->Text, u"on page 1");
  // A bookmark that doesn't exist gives no result at all, so that the caller can leave the old
  // text alone. With fuNewCode there must be some text, and it is "?".
  EXPECT_EQ(ComputeFieldResult(doc, *missing), std::nullopt);
  EXPECT_EQ(ComputeFieldResult(doc, *missing, {}, fuNewCode)->Text, u"?");
  EXPECT_EQ(ComputeFieldResult(doc, *size)->Text, u"1");
  // The title ends at its first \r, so the second line is dropped. The 300 letters behind "un
  // titre " show that its length is not cut.
  EXPECT_EQ(ComputeFieldResult(doc, *title)->Text, u"UN TITRE " + rest);
}

// 1. 2. a) i) b) 3.1
TEST(FieldResults, AReferenceToAClauseSaysAsMuchOfItsNumberAsIsNeeded) {
  TDocLayout doc;
  TDocBuilder b(doc);
  TAutoList* list = doc.NewAutoList();
  // A value from 0 to 3 in a number text stands for the number of that level, and other characters
  // are literal. The last level repeats level 0 itself: "§ 3.1." is built from "§ ", 3, ".", 1 and
  // ".".
  const std::u16string numbers[] = {{0, u'.'}, {1, u')'}, {2, u')'}, {u'§', u' ', 0, u'.', 3, u'.'}};
  const TListNumberStyle styles[] = {nsArabic, nsLowerLetters, nsLowerRoman, nsArabic};
  for (size_t i = 0; i < 4; i++) list->Levels[i].NumberText = numbers[i], list->Levels[i].NumberStyle = styles[i];
  std::vector<TField*> fields;
  // Each clause holds a bookmark with its own name and a reference to some clause. The reference
  // is worked out from where it stands, so the same target can give different texts.
  const auto clause = [&](std::u16string_view name, int level, std::u16string_view code) {
    TField* place = b.Begin(fkBookmark, 0, name);
    b.Text(name).End(place);
    fields.push_back(b.Begin(fkField, ftRef, code));
    b.Text(u"?").End(fields.back());
    b.Par(u"", {{ppList, static_cast<int32_t>(list->Handle())}, {ppListLevel, level}});
  };
  clause(u"un", 0, u"REF point \\r \\h");
  clause(u"deux", 0, u"REF un \\r");
  clause(u"lettre", 1, u"REF point \\w");
  clause(u"point", 2, u"REF seconde \\r");
  clause(u"seconde", 1, u"REF point \\n");
  clause(u"trois", 0, u"REF paragraphe \\w");
  clause(u"paragraphe", 3, u"REF paragraphe \\t \\r");
  // The lambda captures the variable by reference, so the clauses that follow belong to this
  // second list.
  list = doc.NewAutoList();
  list->Levels[0].NumberText = {u'§', u' ', 0, u' ', u'–', u' '};
  list->Levels[1].NumberText = {1, u')'};
  clause(u"titre", 0, u"REF article \\w");
  clause(u"article", 1, u"REF titre \\t \\n");
  fields.push_back(b.Begin(fkField, ftRef, u"REF un \\p \\r"));
  b.Text(u"9 below").End(fields.back()).Par();
  doc.PaginateAll();
  std::u16string found;
  for (TField* field : fields) found += ComputeFieldResult(doc, *field)->Text + u"|";
  // From clause 1, \r gives all of "2.a)i)", but from inside 2.a) clause b) needs no more than
  // "b)". \w gives the full number and \n the last level alone. "§ 3.1" gets no second 3 in front,
  // since its own text names the upper level. \t drops the text around the figures, and a final
  // full stop goes too. "9 below" makes the last one English.
  EXPECT_EQ(WideToUtf8(found), "2.a)i)|1|2.a)i)|b)|i)|§ 3.1|3.1|§ 1 – 1)|1|1 above|");
}

TEST(Statistics, AreWhatAPersonCounts) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Par(u"Il est là. Elle écrit à jean@exemple.fr !")
      .Row({u"un", u"deux mots"})
      .Text(u"Fin")
      .Note(u"une note")
      .Special(scTab);
  b.Shape(1000, 1000);
  b.Par();
  const TDocStats stats = ComputeStatistics(doc, doc.GetDocumentRange());
  EXPECT_EQ(stats.Pages, 1);
  // The parts are the first paragraph, the row, "Fin" and the note. The address is one word and
  // the lone exclamation mark none, which makes 7 in the first paragraph.
  EXPECT_EQ(stats.Words, 7 + 3 + 1 + 2);
  EXPECT_EQ(stats.Paragraphs, 5);
  EXPECT_EQ(stats.Lines, 5);
  EXPECT_EQ(stats.Footnotes, 1);
  EXPECT_EQ(stats.Tables, 1);
  EXPECT_EQ(stats.Pictures, 1);
  // The full stop inside the address ends no sentence, so the first paragraph has two. The cells,
  // "Fin" and the note have one each without any punctuation.
  EXPECT_EQ(stats.Sentences, 2 + 2 + 1 + 1);
  // The last 9 are the 8 characters of "une note" and the tab. The tab counts as a space, so it is
  // missing from the 7 below. Picture and note mark add nothing.
  EXPECT_EQ(stats.CharsWithSpaces, 41 + 2 + 9 + 3 + 9);
  EXPECT_EQ(stats.CharsNoSpaces, 34 + 2 + 8 + 3 + 7);
  EXPECT_EQ(ComputeStatistics(doc, doc.GetDocumentRange(), sdQuick).Words, stats.Words);
}

TEST(Statistics, CountAParagraphOnceHoweverManyPlacesOfItAreSelected) {
  TDocLayout doc;
  TDocBuilder(doc).Par(u"Il est là. Elle écrit encore.").Par(u"Fin");
  TCompoundFragment places(MakeParFragment(0, 0, 2));
  // With the first two characters these select "Il", "est", "Elle" and "encore": four places in
  // two sentences of one paragraph. Together with "Fin" that makes 5 words but 3 sentences and 2
  // paragraphs.
  for (const TFragment& place : {MakeParFragment(0, 3, 6), MakeParFragment(0, 11, 15), MakeParFragment(0, 22, 28)})
    places.Add(place);
  places.Add(MakeParFragment(1, 0, 3));
  const TDocStats stats = ComputeStatistics(doc, places);
  EXPECT_EQ(stats.Words, 5);
  EXPECT_EQ(stats.Paragraphs, 2);
  EXPECT_EQ(stats.Lines, 2);
  EXPECT_EQ(stats.Sentences, 3);
}

TEST(ShapePlacement, ByMarginsPageAndText) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Par(u"avant");
  TShape* shape = b.FloatingShape(1000, 500, wkNone, {100, 50, 1100, 550});
  b.Par(u"ancre", {{ppLeftIndent, 200}});
  // A position of 0 uses the stored offset, and the others align the shape. From the margin the
  // offset gives 1417 + 100 = 1517. On the anchor's line the top is 1417 + 276 + 50 = 1743, below
  // one line of text. The indent of 200 counts when the shape is aligned there, giving 1617, but
  // not with the offset.
  struct {
    int posH, relH, posV, relV;
    POINT place;
  } cases[] = {
      {0, 0, 0, 1, {1517, 50}},
      {2, 1, 3, 1, {(11905 - 1000) / 2, 16838 - 500}},
      {3, 0, 1, 1, {11905 - 1417 - 1000, 0}},
      {0, 2, 0, 2, {1517, 1417 + 276 + 50}},
      {1, 2, 0, 2, {1617, 1417 + 276 + 50}},
      {0, byInside, 0, 1, {100, 50}},
      {0, byOutside, 0, 1, {11905 - 1417 + 100, 50}},
  };
  for (const auto& c : cases) {
    shape->Props.SetProp(spPosH, c.posH);
    shape->Props.SetProp(spPosRelH, c.relH);
    shape->Props.SetProp(spPosV, c.posV);
    shape->Props.SetProp(spPosRelV, c.relV);
    // The properties are set directly, so the old pages and line breaks have to be dropped before
    // the shape is placed anew.
    doc.FreePages();
    doc.RewrapAll();
    doc.PaginateAll();
    ASSERT_TRUE(shape->IsPlaced());
    EXPECT_EQ((POINT{shape->Rect.left, shape->Rect.top}), c.place) << c.posH << c.relH << c.posV << c.relV;
    // The way back from a place to an offset is checked where both directions use offsets. It must
    // return the rectangle that the shape was built with, whatever the offset was measured from.
    if (c.posH != 0 || c.posV != 0) continue;
    TBox& box = *shape->GetAnchorLine()->Box;
    EXPECT_EQ(shape->RelativeFromRect(shape->Rect, box, Unset), (RECT{100, 50, 1100, 550}));
  }
}

TEST(ShapePlacement, BehindAColumnBreakByTheNextColumn) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Pars(5, u"avant").Special(scColumnBreak);
  TShape* shape = b.FloatingShape(1000, 500, wkNone, {100, 50, 1100, 550});
  TShape* inText = b.Text(u"ancre").Shape(500, 500);
  b.Par();
  doc.Sections[0]->Format.ColumnCount = 2;
  doc.PaginateAll();
  // The anchor's paragraph begins with the break, so its text stands at the top of the second
  // column. The offset of 50 counts from there and not from the line of the break under the five
  // paragraphs.
  EXPECT_EQ(shape->Rect.top, 1417 + 50);
  EXPECT_EQ(shape->RelativeFromRect(shape->Rect, *shape->GetAnchorLine()->Box, Unset).top, 50);
  inText->ConvertPlacement(true);
  EXPECT_EQ(inText->Props.RelRect.top, 0);
}

TEST(ShapePlacement, TightTextStaysOutOfTheGaps) {
  TDocLayout doc;
  TShape shape(doc);
  shape.Rect = {0, 0, 21600, 21600};
  // An H: two posts and a beam.
  shape.Props.WrapPolygon = {{0, 0},         {7200, 0},      {7200, 7200},   {14400, 7200}, {14400, 0},    {21600, 0},
                             {21600, 21600}, {14400, 21600}, {14400, 14400}, {7200, 14400}, {7200, 21600}, {0, 21600}};
  // Returns the covered area in ninths of the square, as the polygon is a grid of three by three.
  // The rectangles are 2700 units to a side. wkThrough covers two posts of 3 and a beam of 1, and
  // wkTight fills the two gaps as well.
  const auto covered = [&](TWrapKind kind) {
    shape.Props.WrapKind = kind;
    // The rectangles are kept once computed, so those of the former kind must be forgotten.
    shape.ForgetWrapRects();
    int64_t area = 0;
    for (const RECT& r : shape.GetWrapRects()) area += int64_t{r.right - r.left} * (r.bottom - r.top);
    return area * 9 / (2700 * 2700);
  };
  EXPECT_EQ(covered(wkThrough), 7);
  EXPECT_EQ(covered(wkTight), 9);
}
