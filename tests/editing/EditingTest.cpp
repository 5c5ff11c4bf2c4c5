// Text typed, deleted and formatted, and all of it undone to the last tag.
#include <gtest/gtest.h>

#include "foundation/settings/Options.h"
#include "tests/editing/TestDoc.h"

TEST(Typing, WordsAreUndoneWhole) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  Type(doc, u"ab cd ");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"ab |");
  doc.Redo();
  doc.Undo();
  Type(doc, u"cd");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"ab|");
  doc.UndoAll();
  EXPECT_EQ(Text(doc), u"|");
  doc.RedoAll();
  EXPECT_EQ(Text(doc), u"ab cd|");
}

TEST(Typing, EnterSplitsAndControlCodesStayOut) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  doc.Do.TypeText(u"a\r\nb\r\rc\x0001\x001E");
  EXPECT_EQ(Text(doc), u"a|b||c|");
}

TEST(Typing, EnterTakesTheNextStyleAndEndsAList) {
  TTestDoc doc;
  const int plain = doc.Styles.Count();
  doc.Styles.NewStyle()->StoredName = u"Plain";
  TStyle& title = *doc.Styles.NewStyle();
  title.StoredName = u"Title";
  title.NextStyle = plain;
  TAutoList* list = doc.NewAutoList();
  TDocBuilder builder(doc);
  builder.Par(u"Titre", {{ppStyle, plain + 1}});
  builder.Par(u"point", {{ppStyle, plain}, {ppList, static_cast<int32_t>(list->Handle())}});
  doc.SetCaretAt(1, 5);
  Type(doc, u"\r");
  EXPECT_TRUE(doc.Pars[2]->GetList());
  Type(doc, u"\r");
  EXPECT_FALSE(doc.Pars[2]->GetList());
  EXPECT_FALSE(doc.Pars[3]->GetList());
  doc.SetCaretAt(0, 5);
  Type(doc, u"\r");
  EXPECT_EQ(doc.Pars[0]->Format[ppStyle], plain + 1);
  EXPECT_EQ(doc.Pars[1]->Format[ppStyle], plain);
  doc.UndoAll();
  EXPECT_EQ(Text(doc), u"Titre|point|");
}

TEST(Deleting, JoinsParagraphsInTheFormatOfTheFirst) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"abc", {{ppAlignment, 1}}).Par(u"def");
  const std::string before = DumpDocument(doc);
  doc.Do.DeleteText(MakeFragment(0, 1, 1, 2));
  EXPECT_EQ(Text(doc).substr(0, 3), u"af|");
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], 1);
  doc.Undo();
  EXPECT_EQ(DumpDocument(doc), before);
}

TEST(Formatting, IndentsKeepTheLeftmostEdge) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"abc", {{ppLeftIndent, 720}});
  doc.Caret = {0, 0};
  doc.Do.FormatParagraphs(TParFormat{{ppFirstIndent, -360}});
  EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], 1080);
  EXPECT_EQ(doc.Pars[0]->Format[ppFirstIndent], -360);
  doc.Do.FormatParagraphs(TParFormat{{ppLeftIndent, 0}});
  EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], 360);
}

TEST(Formatting, TwoWordsOfOneParagraphAreUndoneAsOne) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un deux trois");
  TCompoundFragment words(MakeParFragment(0, 0, 2));
  words.Add(MakeParFragment(0, 8, 13));
  doc.Do.FormatParagraphs(words, TParFormat{{ppAlignment, paCenter}});
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  doc.Undo();
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
}

TEST(Deleting, TheLastParagraphGoesWhole) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"un");
  const TField* bookmark = builder.Begin(fkBookmark, 0, u"ici");
  builder.Text(u"deux").End(bookmark).Par(u"");
  doc.Do.DeleteText(doc.GetParRange(1), dfTrailingPars);
  EXPECT_EQ(Text(doc), u"un|");
  EXPECT_EQ(FindFault(doc), "");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"un|deux|");
}
