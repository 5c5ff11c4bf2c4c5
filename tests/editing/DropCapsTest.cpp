// Drop caps: how large they get, and what edits make of them.
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "tests/editing/UndoneDoc.h"

namespace {
TDropCapRequest Lines(int lines) { return {dpDropped, lines, 0, {}}; }
}  // namespace

TEST(DropCaps, AsManyLinesAsAskedStandBesideIt) {
  std::u16string text = u"Hier";
  for (int i = 0; i < 200; i++) text += u" et hier";
  for (const TParFormat& spacing : {TParFormat{}, TParFormat{{ppLineSpacing, 360}, {ppLineSpacingMultiple, 1}},
                                    TParFormat{{ppLineSpacing, -400}, {ppLineSpacingMultiple, 0}}}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(text, spacing);
    for (const int lines : {3, 2, 6}) {
      doc.Act([&] { doc.Do.FormatDropCaps({}, Lines(lines)); });
      doc.PaginateAll();
      const auto& all = doc.Pars[0]->Lines;
      const auto beside = [](const TLine* line) { return line->Has(lfBesideShape) && !line->Has(lfDropCapLine); };
      EXPECT_EQ(std::count_if(all.begin(), all.end(), beside), lines) << spacing[ppLineSpacing];
    }
  }
}

TEST(DropCaps, StandBelowEachOtherInShortParagraphs) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"Hier").Par(u"Demain");
  for (const int par : {0, 1}) {
    doc.PutCaret(par, 0);
    doc.Do.FormatDropCaps({}, Lines(3));
  }
  doc.PaginateAll();
  const RECT &first = doc.Pars[0]->Lines[0]->Box->Bounds, &second = doc.Pars[1]->Lines[0]->Box->Bounds;
  EXPECT_GE(second.top, first.bottom);
  EXPECT_EQ(doc.Pars[1]->Lines[1]->Top, second.top);
}

TEST(DropCaps, KeepsItsLookWhenRebuiltOrTypedOver) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"Hier");
  const auto look = [&] { return doc.Pars[0]->GetPlainFormat(1); };
  doc.Do.FormatDropCaps({}, Lines(3));
  doc.Do.FormatFont(MakeCharFragment(0, 0), {{cpColor, 255}});
  const int32_t size = look()[cpSize];
  doc.Do.FormatDropCaps({}, {Unset, 4, Unset, {}});
  const TCharFormat rebuilt = look();
  EXPECT_GT(rebuilt[cpSize], size);
  EXPECT_EQ(rebuilt[cpColor], 255);

  doc.Mark(MakeCharFragment(0, 0));
  doc.Act([&] { doc.Do.TypeText(u"Qu"); });
  ASSERT_TRUE(doc.Pars[0]->GetDropCap());
  EXPECT_EQ(look(), rebuilt);
  doc.Act([&] { doc.Do.RemoveDropCaps(); });
  EXPECT_EQ(DumpDocument(doc), "Quier¶\n");
}

TEST(DropCaps, WhatIsPutInFrontJoinsItOrStandsAbove) {
  for (const std::string inserted : {"letter", "Enter", "picture"}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"Hier");
    doc.Do.FormatDropCaps({}, Lines(3));
    doc.PutCaret(0, 0);
    const int32_t large = doc.Pars[0]->GetPlainFormat(0)[cpSize];
    doc.Act([&] {
      if (inserted != "picture") return doc.Do.TypeText(inserted == "Enter" ? u"\r" : u"«");
      TTextBlock block;
      block.Tail.AddFormat(doc.CaretCharFormat, TCharFormat());
      block.Tail.AddTag(tkShape, doc.Shapes.Add(std::make_unique<TShape>(doc))->Handle());
      doc.Do.InsertBlock(block);
    });
    EXPECT_EQ(doc.Pars.Count(), inserted == "letter" ? 1 : 2) << inserted;
    EXPECT_TRUE(doc.Pars.Last()->GetDropCap()) << inserted;
    EXPECT_EQ(doc.Pars.Last()->GetPlainFormat(0)[cpSize], large) << inserted;
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpSize], inserted == "letter" ? large : 24) << inserted;
  }
}

TEST(DropCaps, OnlyALetterOfTheMainTextGetsOne) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u" blanc").Par(u"\ttab").Par().Row({u"cellule"}).Text(u" ").Note(u"note").Par();
  for (int par = 0; par < doc.Pars.Count(); par++) {
    doc.PutCaret(par, 0);
    doc.Do.FormatDropCaps({}, Lines(3));
  }
  EXPECT_FALSE(doc.CanUndo());
}
