/*
 * Tests what happens to footnotes and endnotes as they are put in, edited, converted, saved and
 * undone. A document is mostly made from a short piece of RTF. AddNote puts a note behind the
 * first letter of a paragraph and writes that letter into it, so the text of a note tells where it
 * belongs. The outcome is read from the text of the note stories and from the references that
 * Marks lists after a full pagination. In the text of a story \x10 stands for a numbered mark and
 * | for the end of a paragraph.
 */
#include "document/model/FieldTypes.h"
#include "formats/paste/Copy.h"
#include "foundation/managers/Fonts.h"
#include "tests/editing/Thesis.h"

namespace {

// What the references show, in the order of the text.
std::u16string Marks(TThesis& doc) {
  doc.PaginateAll();
  std::u16string marks;
  for (const TField* field : doc.CollectFields(doc.GetMainTextRange(), fkNoteRef)) {
    // A mark of its own is plain text in the range of the reference, whereas a numbered one has
    // its number in MarkText.
    marks += (field->Flags & ffAutoNumber ? field->MarkText : doc.GetText(doc.GetFieldRange(*field))) + u" ";
  }
  return marks;
}

void AddNote(TThesis& doc, int par, bool endnote, std::u16string_view mark = {}, std::u16string_view font = {}) {
  doc.SetCaretAt(par, 1);
  doc.Act([&] { doc.Do.InsertNote(endnote, mark, font); });
  // InsertNote leaves the caret in the new note, so the letter goes there and not into paragraph
  // par.
  doc.Do.TypeText(doc.GetText(MakeCharFragment(par, 0)));
}

TEST(Notes, MarksOfTheirOwnTakeNoNumberAndAreSaved) {
  TThesis first("a\\par b\\par c\\par d\\par");
  // The notes are made out of order: the one at "d" comes first, yet has to be 2 once "a" has its
  // own. The two marks in between are passed over in counting.
  AddNote(first, 3, false);
  AddNote(first, 1, false, u"**");
  AddNote(first, 2, false, u"a", u"Symbol");
  AddNote(first, 0, false);
  TThesis saved(first.Saved());
  for (TThesis* doc : {&first, &saved}) {
    EXPECT_EQ(Marks(*doc), u"1 ** a 2 ");
    EXPECT_EQ(Text(*doc, stFootnotes), u"\x10 a|** b|a c|\x10 d|");
    const int note = doc->GetStoryStart(stFootnotes) + 2;
    doc->Act([&] { doc->Do.ConvertNotes({doc->FindMarkOfKind({note, 1}, fkNote)}); });
    const int converted = doc->GetStoryStart(stEndnotes);
    EXPECT_EQ(doc->CollectFields(doc->GetDocumentRange(), fkField, ftSymbol).Count(), 2);
    // Offset 1 stands behind the mark and 3 behind the typed "c": the font of the mark must not
    // spread to the text.
    EXPECT_EQ(FontManager->FontOf(doc->Pars[converted]->GetPlainFormat(1))->Name, u"Symbol");
    EXPECT_NE(FontManager->FontOf(doc->Pars[converted]->GetPlainFormat(3))->Name, u"Symbol");
  }
}

TEST(Notes, TheFirstOneShowsAlsoWithAMarkOfItsOwn) {
  TThesis doc("\\sl-900 a\\par b\\par");  // the line keeps its height
  doc.PaginateAll();
  doc.Do.InsertNote(false, u"*");
  // Nothing paginates after the insertion, so the note must have its place as soon as InsertNote
  // returns.
  EXPECT_TRUE(doc.Pars[doc.Caret.Par]->IsPlaced());
}

TEST(Notes, KeepTheirNumberBehindANewParagraph) {
  TThesis doc("a\\par b\\par");
  AddNote(doc, 1, false);
  // Offset 0 is in front of the mark, so Enter pushes the mark down into the second paragraph of
  // the note.
  doc.SetCaretAt(doc.GetStoryStart(stFootnotes), 0);
  doc.Do.TypeText(u"\r");
  AddNote(doc, 0, false);
  doc.PaginateAll();
  const TList<TField*> marks = doc.CollectFields(doc.GetStoryRange(stFootnotes), fkNoteMark);
  ASSERT_EQ(marks.Count(), 2);
  EXPECT_EQ(marks[0]->MarkText + marks[1]->MarkText, u"12");
}

TEST(Notes, KeepTheirNumberWhenTheirTextIsWrittenAnew) {
  TThesis doc("a\\par");
  AddNote(doc, 0, false);
  const int note = doc.GetStoryStart(stFootnotes);
  doc.Select(note, 0, note, doc.GetParLength(note) - 1);
  doc.Do.TypeText(u"b");
  EXPECT_EQ(Text(doc, stFootnotes), u"\x10 b|");
  doc.Do.DeleteText(MakeParFragment(note, 2, 3), dfAdjustSpaces);
  EXPECT_EQ(Text(doc, stFootnotes), u"\x10 |");
}

TEST(Notes, AreWrittenInTheLanguageOfTheTextAroundThem) {
  const int32_t french = 1036, english = 1033;
  TThesis doc("Le prestre escrit : {\\lang1142 obiit}\\par{\\lang1033 Dear Sir, {\\lang1036 merci}}\\par");
  for (const auto& [par, language] : {std::pair(0, french), {1, english}}) {
    // The caret stands right behind the word in the other language, yet the note has to take the
    // language of the text around that word.
    doc.SetCaretAt(par, doc.GetParLength(par) - 1);
    doc.Act([&] { doc.Do.InsertNote(par == 1); });
    EXPECT_EQ(doc.GetLanguageAt(doc.Caret.Par, doc.Caret.Offset), language);
  }
}

TEST(Notes, BeginLikeThoseAroundThem) {
  for (const std::string sign : {"", "."}) {
    const std::string note = "{\\footnote\\pard\\plain\\li340\\fi-340\\fs18\\chftn" + sign + "\\tab b}";
    const std::string centred = "{\\footnote\\pard\\plain\\qc\\fs18{\\super\\chftn} b}";
    TThesis doc("a" + note + "\\par a" + note + "\\par a" + centred + "\\par a\\par");
    const std::u16string begin = u"\x10" + Utf8ToWide(sign) + u"\t";
    AddNote(doc, 3, false);
    // The new note stands behind the centred one, yet takes its beginning, paragraph format, size
    // and unraised mark from the two indented ones before that. This is why last - 2 is compared
    // below and not last - 1.
    EXPECT_EQ(Text(doc, stFootnotes), begin + u"b|" + begin + u"b|\x10 b|" + begin + u"a|");
    const int last = doc.GetStoryEnd(stFootnotes);
    EXPECT_EQ(doc.Pars[last]->Format, doc.Pars[last - 2]->Format);
    for (const int offset : {1, 3}) EXPECT_EQ(doc.Pars[last]->GetPlainFormat(offset)[cpSize], 18);
    EXPECT_EQ(doc.Pars[last]->GetPlainFormat(1)[cpVertPos], vpBaseline);
    doc.Select(last, 0, last, doc.GetParLength(last) - 1);
    doc.Do.TypeText(u"c");
    EXPECT_TRUE(Text(doc, stFootnotes).ends_with(u"|" + begin + u"c|"));
    doc.Act([&] { doc.Do.ConvertNotes({doc.FindMarkOfKind({last, 1}, fkNote)}); });
    EXPECT_EQ(Text(doc, stEndnotes), begin + u"c|");
    // The only endnote stands behind the three footnotes that remain, so last is still its
    // paragraph.
    EXPECT_EQ(doc.Pars[last]->Format[ppFirstIndent], -340);
  }
}

TEST(Notes, BehindOneThatIsATableAreText) {
  TThesis doc("a{\\footnote\\chftn  b}\\par c\\par");
  doc.SetCaretAt(doc.GetStoryStart(stFootnotes), 0);
  doc.Do.TextToTable(1, u' ');
  ASSERT_TRUE(doc.IsInTable(doc.GetStoryStart(stFootnotes)));
  doc.SetCaretAt(1, 1, INT32_MAX, cfClearSelection);
  doc.Do.InsertNote(false);
  EXPECT_FALSE(doc.IsInTable(doc.GetStoryEnd(stFootnotes)));
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Notes, TakeThePlaceOfTheSelection) {
  TThesis doc("un deux\\par");
  doc.Select(0, 2, 0, 7);
  doc.Act([&] { doc.Do.InsertNote(false); });
  EXPECT_EQ(Text(doc), u"un\x10|");
}

TEST(Notes, KeepTheirMarksRaisedWhenTheTextIsReset) {
  TThesis doc("un deux\\par");
  AddNote(doc, 0, false);
  doc.Select(doc.GetParRange(0));
  doc.Do.ResetToStyle(true);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[cpVertPos], vpSuperscript);
  doc.Select(0, 1, 0, 2);
  doc.Do.ResetToStyle(true);  // when nothing else is meant
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[cpVertPos], vpBaseline);
}

TEST(Notes, ChangeTheirKind) {
  TThesis doc("a\\par b\\par c\\par d\\par");
  for (int par = 0; par < 4; par++) AddNote(doc, par, par % 2 == 0);
  EXPECT_EQ(Marks(doc), u"i 1 ii 2 ");
  // This is the note of "b". As an endnote it has to slot in between those of "a" and "c", and the
  // footnote of "d" falls from 2 to 1.
  TField* note = doc.FindMarkOfKind({doc.GetStoryStart(stFootnotes), 1}, fkNote);
  doc.Act([&] { doc.Do.ConvertNotes({note}); });
  EXPECT_EQ(Text(doc, stEndnotes), u"\x10 a|\x10 b|\x10 c|");
  EXPECT_EQ(doc.Pars[doc.Caret.Par]->GetStyle()->Id, siEndnoteText);
  EXPECT_EQ(Marks(doc), u"i ii iii 1 ");
  doc.Undo();
  EXPECT_EQ(Marks(doc), u"i 1 ii 2 ");
}

TEST(Notes, WhollyInItalicsStaySoAsTheOtherKind) {
  TThesis doc("a\\par");
  AddNote(doc, 0, false);
  const int note = doc.GetStoryStart(stFootnotes);
  doc.FormatFont(TFragment{{note, 1}, doc.GetParEndPos(note)}, {{cpItalic, 1}});
  doc.FormatParagraphs(doc.GetParRange(note), TParFormat{{ppAlignment, paCenter}});
  // The note goes to the other kind and back. As it is the only one, its paragraph keeps the same
  // index in both stories.
  for (const bool endnote : {true, false}) {
    doc.Act([&] { doc.Do.ConvertNotes({doc.FindMarkOfKind({note, 1}, fkNote)}); });
    EXPECT_EQ(doc.Pars[note]->GetStyle()->Id, endnote ? siEndnoteText : siFootnoteText);
    EXPECT_EQ(doc.Pars[note]->GetPlainFormat(2)[cpItalic], 1);
    EXPECT_EQ(doc.Pars[note]->Format[ppAlignment], paCenter);
  }
}

}  // namespace

TEST(Notes, ComeBackWithAPictureOrALinkNextToTheMark) {
  for (const bool linked : {false, true}) {
    TTestDoc doc;
    doc.EnsureBuiltinStyle(siNormal);
    TDocBuilder(doc).Text(u"a").Format({{cpItalic, 1}}).Note(u"Note").Par();
    const int note = doc.GetStoryStart(stFootnotes);
    if (linked) {
      // Just the mark stays in italics, so the link that follows covers text of two looks.
      doc.FormatFont(TFragment{{note, 1}, doc.GetParEndPos(note)}, {{cpItalic, 0}});
      doc.Select({{note, 0}, doc.GetParEndPos(note)});
      doc.Do.InsertHyperlink(u"HYPERLINK \"lien\"", {});
    } else {
      TShape* shape = TDocBuilder(doc).Shape(900, 900);
      shape->MakeFillPicture();
      // The picture is the first character of the last paragraph of the main text; it is copied to
      // offset 1 of the note, right behind the mark.
      doc.Select({{doc.GetStoryEnd(stMainText), 0}, {doc.GetStoryEnd(stMainText), 1}});
      CopySelectionTo(doc, {doc.GetStoryStart(stFootnotes), 1}, true);
    }
    EXPECT_EQ(FindFault(doc), "");
    EXPECT_EQ(FindLoss(doc), "") << linked;
  }
}
