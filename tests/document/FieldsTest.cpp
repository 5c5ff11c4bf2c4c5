/*
 * Checks the two sides of fields: the code, a text that is split, parsed and built again, and the
 * index, which tells where fields begin and end in the paragraphs. The code tests need no
 * document. The index tests build one with TDocBuilder, ask for the fields at a place, then change
 * paragraphs and ask again. Offsets count characters and not the tags of fields. Whoever swaps
 * tags out of a paragraph announces it with FieldTagsWillChange first and reports ContentChanged
 * afterwards.
 */
#include <gtest/gtest.h>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/DocView.h"
#include "tests/helpers/DocBuilder.h"

TEST(FieldCodes, ArgumentsAndEscapes) {
  using TArgs = std::vector<std::u16string>;
  // The leading type word is no argument. Outside quotes a backslash begins a switch and is kept.
  EXPECT_EQ(SplitFieldCode(u"HYPERLINK \"mon doc.rtf\" \\l \"là bas\""), (TArgs{u"mon doc.rtf", u"\\l", u"là bas"}));
  // A curly closing quote ends what a straight one opened.
  EXPECT_EQ(SplitFieldCode(u"REF \"a\u201D b"), (TArgs{u"a", u"b"}));
  // An empty pair of quotes is still an argument, so those behind it keep their places. Inside
  // quotes a doubled backslash becomes one, and \" is a quote that doesn't end the argument.
  EXPECT_EQ(SplitFieldCode(u"X \"\" \"C:\\\\dir\\\\\" \"un \\\"mot\\\"\""), (TArgs{u"", u"C:\\dir\\", u"un \"mot\""}));
  EXPECT_EQ(SplitFieldCode(u"PAGE"), TArgs{});
}

TEST(FieldCodes, Hyperlinks) {
  // Building and parsing must be inverse even with quotes in the tooltip. A bare mail address
  // gains "mailto:" on the way.
  const THyperlink link = ParseHyperlinkField(BuildHyperlinkField({u"jean@exemple.fr", u"", u"Écrire \"vite\""}));
  EXPECT_EQ(link.Target, u"mailto:jean@exemple.fr");
  EXPECT_EQ(link.Tooltip, u"Écrire \"vite\"");
  EXPECT_EQ(ParseHyperlinkField(u"HYPERLINK \\h \"#ici\"").Anchor, u"ici");
  EXPECT_EQ(ParseHyperlinkField(u"HYPERLINK \"Bail.rtf#ici\"").Target, u"Bail.rtf");
  EXPECT_EQ(ParseHyperlinkField(u"HYPERLINK \"Bail.rtf#ici\"").Anchor, u"ici");
  // An @ alone doesn't make a mail address: these are files and must come back unchanged.
  for (const char16_t* file : {u"/home/a@b/c.rtf", u"file:///home/a@b/c.rtf", u"./a@b.rtf"}) {
    EXPECT_EQ(ParseHyperlinkField(BuildHyperlinkField({file})).Target, file);
  }
  EXPECT_EQ(BuildHyperlinkField({u"www.exemple.fr"}), u"HYPERLINK \"http://www.exemple.fr\"");
}

TEST(FieldCodes, TablesOfContentsAndSymbols) {
  EXPECT_EQ(BuildTocField({}), u"TOC \\h \\o \"1-3\" \\u \\p \" \"");
  const TTOC_Options toc = ParseTocField(u"TOC \\o \"1-5\" \\n \\r3 \\b \"Plan\"");
  EXPECT_EQ(toc.Levels, 5);
  EXPECT_FALSE(toc.PageNumbers);
  // The 3 is glued to its switch, and the leader that is read from it is one less.
  EXPECT_EQ(toc.Leader, 2);
  EXPECT_EQ(toc.Bookmark, u"Plan");
  // Headings and other styles together are all styles.
  EXPECT_EQ(ParseTocField(u"TOC \\o \"1-1\" \\t \"Annexe;1\"").Styles, u"Annexe,1,Heading 1,1");
  // Levels that don't begin at 1 can't be told by a single highest level, so they become a list of
  // styles with their levels.
  EXPECT_EQ(ParseTocField(u"TOC \\o \"2-3\"").Styles, u"Heading 2,2,Heading 3,3");
  // Without a range all nine levels are meant, and the \h that follows is not taken for one.
  EXPECT_EQ(ParseTocField(u"TOC \\o \\h").Levels, 9);
  EXPECT_EQ(ParseSymbolField(u"SYMBOL 252 \\f Wingdings \\s 12").Font, u"Wingdings");
  const TSymbolField symbol = ParseSymbolField(BuildSymbolField(183, u"Symboles"));
  EXPECT_EQ(symbol.Code, 183);
  EXPECT_EQ(symbol.Font, u"Symboles");
}

TEST(FieldCodes, AnEntryEndsWithItsLastLevel) {
  // A colon separates levels, and the blank behind the last one is an empty level that is dropped.
  // In the next case the colon is escaped, so it is text and stays, together with its backslash.
  EXPECT_EQ(ParseXEField(u"XE \"Chats: noirs: \"").Text, u"Chats: noirs");
  EXPECT_EQ(ParseXEField(u"XE \"Note\\\\:\"").Text, u"Note\\:");
}

TEST(FieldCodes, NumbersAndCase) {
  struct {
    int number, style;
    const char16_t* text;
  } cases[] = {{4, 2, u"iv"}, {28, 3, u"BB"},       {6, 9, u"\u2020\u2020"}, {1, 9, u"*"},
               {0, 4, u"0"},  {40000, 4, u"40000"}, {-5, 9, u"-5"},          {40000, 1, u"40000"}};
  for (const auto& c : cases) EXPECT_EQ(NumberToTextByStyle(c.number, c.style), c.text);
  EXPECT_EQ(ApplyFieldCase(u"le beau MONDE", fcCaps), u"Le Beau Monde");
  EXPECT_EQ(ApplyFieldCase(u"le beau MONDE", fcFirstCap), u"Le beau monde");
}

TEST(FieldIndex, FindsTheInnermostFieldAndWhatItStandsIn) {
  TDocView doc;
  TDocBuilder b(doc);
  TField* outer = b.Begin(fkField, ftToc);
  // The second paragraph reads "abcd7ef". The link covers 2 to 5 and the page number 4 to 5, so
  // both end at the same offset. The outer field goes on to the start of the third paragraph.
  b.Par(u"0123");
  TField* link = b.Text(u"ab").Begin(fkField, ftHyperlink);
  b.Text(u"cd");
  TField* page = b.Begin(fkField, ftPage);
  b.Text(u"7").End(page).End(link).Text(u"ef").Par();
  b.End(outer).Par(u"fin");

  EXPECT_EQ(doc.GetFieldRange(*outer), MakeFragment(0, 0, 2, 0));
  EXPECT_EQ(doc.GetFieldRange(*page), MakeParFragment(1, 4, 5));
  // A field holds its first offset but not its end. At 5 both inner fields are over and the outer
  // one is found, and at the start of the third paragraph there is none.
  EXPECT_EQ(doc.FindFieldAt({1, 4}), page);
  EXPECT_EQ(doc.FindFieldAt({1, 3}), link);
  EXPECT_EQ(doc.FindFieldAt({1, 5}), outer);
  EXPECT_EQ(doc.FindFieldAt({2, 0}), nullptr);
  EXPECT_EQ(doc.FindFieldOfType({1, 4}, ftHyperlink), link);
  EXPECT_EQ(doc.CollectFields(MakeParFragment(1, 3, 5)), (TList<TField*>{outer, link, page}));
  doc.Caret = {1, 5};  // right behind the link: a command still finds it
  EXPECT_EQ(doc.GetSelectionContext().Hyperlinks, TList<TField*>{link});

  // Text typed in front only moves the fields of its paragraph.
  TContent typed;
  typed.AddText(u"xyz");
  doc.Pars[1]->Content.Insert(0, typed);
  doc.Pars[1]->ContentChanged();
  // Three characters in front move the page number from 4 to 7. The paragraph inserted afterwards
  // shifts its paragraph index as well, without a call for that here.
  doc.FieldsMoved(1, 1);
  EXPECT_EQ(doc.GetFieldRange(*page), MakeParFragment(1, 7, 8));
  doc.InsertPar(0, stMainText)->Content.AddTag(tkChar, scParEnd);
  EXPECT_EQ(doc.GetFieldRange(*page), MakeParFragment(2, 7, 8));
}

TEST(FieldIndex, FieldsThatCrossEachOther) {
  TDocModel doc;
  TDocBuilder b(doc);
  // The first bookmark covers 0 to 4 and the hidden one 2 to 6, so neither lies inside the other.
  // Both are found by place, but the hidden one is not found by its name.
  TField* a = b.Begin(fkBookmark, 0, u"Été");
  b.Text(u"01");
  TField* hidden = b.Begin(fkBookmark, 0, u"caché");
  hidden->Flags = ffHidden;
  b.Text(u"23").End(a).Text(u"45").End(hidden).Par(u"67");
  EXPECT_EQ(doc.FindMarkOfKind({0, 1}, fkBookmark), a);
  EXPECT_EQ(doc.FindMarkOfKind({0, 5}, fkBookmark), hidden);
  EXPECT_EQ(doc.CollectFieldsInRange(MakeCaretFragment(0, 5)), TList<TField*>{hidden});
  EXPECT_EQ(doc.FindBookmark(u"éTÉ"), a);
  EXPECT_EQ(doc.FindBookmark(u"caché"), nullptr);
}

TEST(FieldIndex, AnEndThatComesBackEnclosesWhatCameMeanwhile) {
  TDocModel doc;
  TDocBuilder b(doc);
  TField* around = b.Begin(fkBookmark, 0, u"autour");
  b.Par(u"a");
  TField* inner = b.Begin(fkBookmark, 0, u"dedans");
  b.Text(u"b").End(inner).Par().Text(u"c").End(around).Par();
  doc.UpdateFieldIndex();
  // Puts other content into a paragraph and returns what was there, so a second call with the
  // result undoes the first. The index must hear of it before the tags leave.
  const auto exchange = [&](int par, TContent content) {
    doc.FieldTagsWillChange(par);
    std::swap(doc.Pars[par]->Content, content);
    doc.Pars[par]->ContentChanged();
    doc.UpdateFieldIndex();
    return content;
  };
  TContent plain;
  plain.AddTag(tkChar, scParEnd);
  // The end of "autour" goes first and comes back last. Meanwhile the inner bookmark is removed
  // and put back while the outer one is open, and must still be listed inside it.
  const TContent end = exchange(2, plain), middle = exchange(1, plain);
  exchange(1, middle);
  exchange(2, end);
  EXPECT_EQ(doc.CollectFieldsInRange(MakeCaretFragment(1, 1)), (TList<TField*>{around, inner}));
}

TEST(FieldIndex, ABeginningThatComesBackEnclosesAllThatFollows) {
  TDocModel doc;
  TDocBuilder b(doc);
  TField* around = b.Begin(fkBookmark, 0, u"autour");
  b.Par(u"a");
  const TField* link = b.Begin(fkField, ftHyperlink);
  b.Field(fkField, ftPage, {}, u"7").End(link).Par();
  TField* last = b.Begin(fkBookmark, 0, u"dernier");
  b.Text(u"b").End(last).Par().End(around).Par();
  std::array<TContent, 2> marks;
  const auto exchange = [&] {
    // Paragraph 3 holds the end of "autour" and paragraph 0 its beginning. Calling this twice
    // restores both, with the end back before the beginning it belongs to.
    for (const int par : {3, 0}) {
      doc.FieldTagsWillChange(par);
      std::swap(doc.Pars[par]->Content, marks[par == 0]);
      doc.Pars[par]->ContentChanged();
      doc.UpdateFieldIndex();
    }
  };
  for (TContent& content : marks) content.AddTag(tkChar, scParEnd);
  exchange();
  // Forces the index to be built anew while both marks are out, so it knows nothing of "autour"
  // when they return.
  doc.StateFlags.set(sfFieldIndexStale);
  doc.UpdateFieldIndex();
  exchange();
  EXPECT_EQ(doc.CollectFieldsInRange(MakeCaretFragment(2, 1)), (TList<TField*>{around, last}));
}

TEST(Fields, ANoteReferenceIsFoundThroughItsBookmark) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Text(u"mot");
  TField* bookmark = b.Begin(fkBookmark, 0, u"appel");
  b.Text(u"s");
  b.Note(u"une note").End(bookmark).Text(u" ");
  const TField* reference = b.Begin(fkField, ftNoteRef, u"NOTEREF appel \\h");
  b.Text(u"1").End(reference).Par();
  // The code names a bookmark, and the note is looked for inside it. The "s" in front of the note
  // shows that it needn't stand at the beginning.
  TField* note = reference->GetReferencedNote(doc);
  ASSERT_NE(note, nullptr);
  EXPECT_EQ(note->Kind, fkNoteRef);
  EXPECT_TRUE(reference->HasHyperlinkSwitch());
  EXPECT_EQ(doc.GetStory(note->Related->Start.Par), stFootnotes);
  // What is released is no longer named by anybody.
  doc.FieldObjects.Release(note->Related);
  EXPECT_EQ(note->Related, nullptr);
}
