// Character, paragraph and page formats, styles and outline levels.
#include <random>

#include <gtest/gtest.h>

#include "document/layout/PicturesOnOthers.h"
#include "document/model/FieldTypes.h"
#include "document/model/ShapeSize.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/formatting/FormatPainter.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/formatting/ShapeFormats.h"
#include "editing/text/MultipleTyping.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "tests/editing/TestDoc.h"
#include "tests/editing/UndoneDoc.h"

namespace {

// Writes straight into the model, past the undo list. The new style is the last one, so its index
// is the count less one; it stays valid only as long as no style before it is removed.
int AddStyle(TDocModel& doc, std::u16string_view name, const TCharFormat& chars = {}, const TParFormat& pars = {}) {
  TStyle& style = *doc.Styles.NewStyle();
  style.StoredName = name;
  style.CharFormat = chars;
  OverrideParProps(style.ParFormat, pars);
  return doc.Styles.Count() - 1;
}

// The offset names a character, while the paragraph is asked for the position behind it, hence the
// 1 added. In "una", offset 2 is the a.
int32_t At(TDocModel& doc, int par, int32_t offset, TCharProp prop) {
  return doc.Pars[par]->GetPlainFormat(offset + 1)[prop];
}

}  // namespace

TEST(Formatting, WhatIsChosenForTheCaretLastsOverEnter) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un");
  doc.SetCaretAt(0, 2);
  // With nothing selected there is no text to change, so the choice only waits for the next letter
  // and leaves nothing to undo.
  doc.Do.FormatFont(TCharFormat{{cpBold, 1}});
  EXPECT_FALSE(doc.CanUndo());
  // Two Enters leave an empty paragraph between, which the chosen bold has to cross to reach the b
  // in the third one.
  Type(doc, u"a\r\rb");
  EXPECT_EQ(At(doc, 0, 1, cpBold), 0);
  EXPECT_EQ(At(doc, 0, 2, cpBold), 1);
  EXPECT_EQ(At(doc, 2, 0, cpBold), 1);
}

TEST(Formatting, WhatIsTypedOverHighlightedTextIsHighlightedToItsLastLetter) {
  TTestDoc doc;
  TDocBuilder(doc).Text(u"a ").Format({{cpHighlight, 0xFFFF}}).Text(u"b").Format({{cpHighlight, AutoColor}}).Par(u" c");
  // Typing over the highlighted b takes its highlight for all of "un mot", not just for the first
  // letter.
  doc.Select(MakeParFragment(0, 2, 3));
  Type(doc, u"un mot");
  doc.SetCaretAt(0, 0);
  Type(doc, u"à");
  // Position 9 is right behind the t, the last highlighted letter. Text added there would usually
  // look like the letter before it, but highlighting must not spread, so the s stays plain. In the
  // dumps 65535 is the 0xFFFF set above, and -16777216 is AutoColor.
  doc.SetCaretAt(0, 9);
  Type(doc, u"s");
  EXPECT_EQ(DumpPar(*doc.Pars[0]), "àa {Highlight 65535}un mot{Highlight -16777216}s c¶");

  TCompoundFragment words(MakeParFragment(0, 3, 5));  // one of them isn't highlighted
  // In "àa un mots c" the places are un, mot and c. Each must take the highlight, or the lack of
  // it, from the text that it loses, and the second key must go on with that.
  words.Gather(MakeParFragment(0, 6, 9));
  words.Gather(MakeParFragment(0, 11, 12));
  doc.SelectRanges(words);
  for (const std::u16string_view key : {u"X", u"Y"}) ASSERT_TRUE(TypeAtAllPlaces(doc, key));
  EXPECT_EQ(DumpPar(*doc.Pars[0]), "àa {Highlight 65535}XY XY{Highlight -16777216}s XY¶");

  doc.Select(MakeParFragment(0, 3, 5));
  // Z replaces the two letters XY and keeps their highlight.
  Type(doc, u"Z");
  // The caret now stands between highlighted characters, so the choice made by hand must win over
  // both neighbours for what is typed next, without touching them.
  doc.Do.FormatFont({{cpHighlight, AutoColor}});  // ends it
  Type(doc, u"zz");
  EXPECT_EQ(DumpPar(*doc.Pars[0]),
            "àa {Highlight 65535}Z{Highlight -16777216}zz{Highlight 65535} XY{Highlight -16777216}s XY¶");
}

TEST(Formatting, StepsKeepDifferencesAndLimits) {
  TTestDoc doc;
  TDocBuilder(doc)
      .Format({{cpSize, 2}})
      .Text(u"a")
      .Format({{cpSize, 30}, {cpShadow, 1}})
      .Par(u"b", {{ppSpaceBefore, AutoSpace}});
  doc.SelectStory();
  // Each size is stepped by itself: 30 becomes 28, while 2 is at the lower limit and stays. The
  // difference between the letters is thus kept where it can be.
  doc.Do.StepCharProperty(-2, cpSize);
  // Engraving and shadow exclude each other, so the shadow of the b has to go.
  doc.Do.FormatFont(TCharFormat{{cpEngrave, 1}});
  // The automatic space has to be turned into a real amount before it can be stepped; the dump
  // shows 340 for it.
  doc.Do.StepParProperty(0, psMoreBefore);
  EXPECT_EQ(DumpDocument(doc), "{Engrave 1}{Size 2}a{Size 28}b¶  SpaceBefore 340\n");
}

TEST(Formatting, AParagraphTakesOneStepHoweverManyPlacesOfItAreSelected) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un deux trois").Par(u"quatre").Par(u"cinq six");
  for (const TParStep what : {psIndent, psHangingIndent, psMoreAfter}) {
    // The first paragraph is touched by three of the places and the last by two. Stepping once for
    // each place would indent them two or three times as far.
    doc.Selection = TFragment{{0, 0}, {0, 2}};
    doc.Selection.Add({{0, 3}, {0, 7}});
    doc.Selection.Add({{0, 8}, {2, 4}});
    doc.Selection.Add({{2, 5}, {2, 8}});
    doc.Do.StepParProperty(360, what);
    const std::string several = DumpDocument(doc);
    // Both ways must start from the same formats. The second way isn't undone, so the next kind of
    // step builds on its result.
    doc.Undo();
    doc.SelectStory();
    doc.Do.StepParProperty(360, what);
    EXPECT_EQ(several, DumpDocument(doc));
  }
}

TEST(Formatting, ManyPlacesLookAsIfEachWereFormattedAlone) {
  // The seed is fixed, so a failing round comes back in each run. The raw remainder is used
  // because the output of the standard distributions may differ between libraries.
  std::mt19937 random(7);
  const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
  for (int round = 0; round < 200; round++) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    for (int piece = 0; piece < 8; piece++) {
      // Sizes are 20, 24 or 28, so some of the text already has the 24 and the bold that are set
      // later, and pieces may or may not merge with their neighbours.
      builder.Format({{cpSize, 20 + 4 * below(3)}, {cpBold, below(2)}});
      if (below(3) == 0)
        builder.Field(fkBookmark, 0, u"b" + std::u16string(1, static_cast<char16_t>(u'a' + piece)), u"x");
      builder.Text(std::u16string(static_cast<size_t>(1 + below(4)), u'a'));
      if (below(4) == 0) builder.Par();
    }
    builder.Par();
    TCompoundFragment places;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      doc.Pars[par]->Normalize();
      // Each place has one to five characters, cut off at the end of the paragraph. The next
      // starts at least one character after the last one ends, so that places never touch and fuse
      // into one.
      for (int from = below(3), to; from < doc.GetParLength(par); from = to + 1 + below(3)) {
        to = std::min(doc.GetParLength(par), from + 1 + below(5));
        places.Gather(MakeParFragment(par, from, to));
      }
    }
    // Without any place there is only a caret, and formatting would concern what is typed next
    // instead of the text.
    if (places.IsCaretOnly()) continue;
    const bool steps = below(2) == 0;
    const auto format = [&](const TCompoundFragment& ranges) {
      doc.Selection = ranges;
      // A step depends on the size that each letter has, while the other branch sets the same
      // values everywhere. The two kinds of request can go wrong in different ways.
      if (steps)
        doc.Do.StepCharProperty(2, cpSize);
      else
        doc.Do.FormatFont(TCharFormat{{cpBold, 1}, {cpSize, 24}});
    };
    const std::string before = DumpDocument(doc);
    format(places);
    const std::string together = DumpDocument(doc);
    while (doc.CanUndo()) doc.Undo();
    // Guards the comparison: both ways of formatting must start from the same document.
    ASSERT_EQ(DumpDocument(doc), before);
    // Formatting changes no lengths, so the places gathered at first still fit after each pass.
    // The text before is printed on failure, as it can't be read from the code.
    for (const TFragment& place : places) format(place);
    ASSERT_EQ(together, DumpDocument(doc)) << before;
  }
}

TEST(Formatting, ShrinkingSavesAPageOrChangesNothing) {
  TTestDoc doc;
  TDocBuilder(doc).Pars(60, u"ligne");
  // Sixty lines need more than one page at first, so there is a page to save.
  doc.Do.ShrinkOnePage();
  doc.PaginateAll();
  EXPECT_EQ(doc.PageCount(), 1);
  const std::string shrunk = DumpState(doc);
  // A single page can't become fewer. The second call must therefore change nothing and add no
  // undo step either.
  doc.Do.ShrinkOnePage();
  EXPECT_EQ(DumpState(doc), shrunk);
  EXPECT_EQ(doc.UndoSteps.size(), 1u);

  TTestDoc letter;  // whose size doesn't shrink
  TDocBuilder(letter).Par(u"Lettrine").SectionBreak().Par();
  letter.Do.FormatDropCaps({}, {dpDropped, 3, 0, {}});
  const std::string before = DumpState(letter);
  // The attempt can't save a page here, so whatever was tried on the way must be taken back
  // completely, down to the last detail that the state dump shows.
  letter.Do.ShrinkOnePage();
  EXPECT_EQ(DumpState(letter), before);
}

TEST(Formatting, AMarginLeavesRoomForText) {
  TTestDoc doc;
  TDocBuilder(doc).SectionBreak().Par();
  TPageSetup request;
  // Clearing comes first, so that only the two values set below count as requested and the other
  // measures of the section stay.
  ClearPageSetup(request);
  request.Left = 20000;
  request.MirrorMargins = 1;
  // Only the first section is named. Its margin of 20000 would leave no room for text and is cut
  // to 10308. The second section keeps its own 1417 but gets the mirrored margins too, since these
  // hold for the whole document.
  doc.Do.PageSetup(request, {doc.GetSection(0)});
  EXPECT_EQ(doc.GetSection(0)->PageSetup.Left, 10308);
  EXPECT_EQ(doc.GetSection(1)->PageSetup.Left, 1417);
  EXPECT_EQ(doc.GetSection(1)->PageSetup.MirrorMargins, 1);
}

TEST(Styles, KeepWhatWasFormattedByHandAndTheLookOfLinks) {
  TTestDoc doc;
  AddStyle(doc, u"Normal");
  const int large = AddStyle(doc, u"Grand", {{cpSize, 40}, {cpColor, 255}});
  TDocBuilder builder(doc);
  // In the first paragraph only a part is bold, which counts as emphasis and survives a new style.
  // The second is bold throughout, which counts as its general look and gives way.
  builder.Text(u"a").Format({{cpBold, 1}}).Par(u"b").Format({{cpBold, 1}}).Par(u"c");
  const TField* link = builder.Begin(fkField, ftHyperlink);
  // The link begins in the third paragraph and ends in the fourth, so the e is inside it and the f
  // isn't. Only the e may keep colour 7.
  builder.Par(u"d").Format({{cpColor, 7}}).Text(u"e").End(link).Par(u"f");
  doc.SelectStory();
  doc.Do.ApplyStyle(large);
  EXPECT_EQ(At(doc, 0, 1, cpBold), 1);
  EXPECT_EQ(At(doc, 1, 0, cpBold), 0);
  EXPECT_EQ(At(doc, 3, 0, cpColor), 7);
  EXPECT_EQ(At(doc, 3, 1, cpColor), 255);

  // The style changes its colour, and then goes.
  TStyleChange change(doc.Styles);
  change.Styles[large]->CharFormat[cpColor] = 9;
  // The change works on its own set of styles; this names the one that was edited.
  change.Changed(large);
  doc.Do.ModifyStyles(change);
  EXPECT_EQ(At(doc, 3, 0, cpColor), 7);
  EXPECT_EQ(At(doc, 3, 1, cpColor), 9);
  // With the style gone, its size and colour must vanish from the text as well. What is left is
  // the bold b that was formatted by hand.
  change.Styles.DeleteStyle(large);
  doc.Do.ModifyStyles(change);
  EXPECT_EQ(DumpPar(*doc.Pars[0]), "a{Bold 1}b¶");
}

TEST(Styles, LeaveNothingBehindWhereOneWordWasDifferent) {
  TTestDoc doc;
  const int normal = AddStyle(doc, u"Normal"), title = AddStyle(doc, u"Gras", {{cpBold, 1}});
  // The paragraph's style is bold, so for a and c bold is the style's doing, while b differs from
  // it in both properties.
  const TCharFormat bold{{cpBold, 1}, {cpItalic, 0}}, byHand{{cpBold, 0}, {cpItalic, 1}};
  TDocBuilder(doc).Format(bold).Text(u"a").Format(byHand).Text(u"b").Format(bold).Par(u"c", {{ppStyle, title}});
  doc.Do.ApplyStyle(normal);
  // Under the new style nothing is bold, so b no longer differs in that and must carry no leftover
  // of it. Its italics are still a difference and stay.
  EXPECT_EQ(DumpPar(*doc.Pars[0]), "a{Italic 1}b{Italic 0}c¶");
}

TEST(Formats, SymbolsStayWhatTheyAreInTheMiddleOfText) {
  const auto font = [](const char16_t* name) { return static_cast<int32_t>(FontManager->GetRegFont(name)->Handle()); };
  const int32_t symbols = font(u"Wingdings"), arial = font(u"Arial"), courier = font(u"Courier New");
  TTestDoc doc;
  AddStyle(doc, u"Normal", {{cpFont, arial}});
  const int style = AddStyle(doc, u"Code", {{cpFont, courier}});
  // The character is a symbol only in Wingdings; in a text font the same code is the letter þ. So
  // a font set for the whole paragraph has to leave it out.
  TDocBuilder(doc).Format({{cpFont, symbols}}).Text(u"\u00FE").Format({{cpFont, arial}}).Par(u" fait");
  doc.SelectStory();
  doc.Do.FormatFont({{cpFont, courier}});
  EXPECT_EQ(At(doc, 0, 0, cpFont), symbols);
  EXPECT_EQ(At(doc, 0, 2, cpFont), courier);
  // Undone, so that applying a style meets the same mixed text as setting a font did.
  doc.Undo();
  doc.Do.ApplyStyle(style);
  EXPECT_EQ(At(doc, 0, 0, cpFont), symbols);
  EXPECT_EQ(At(doc, 0, 2, cpFont), courier);
  doc.Select(MakeParFragment(0, 0, 1));  // alone, it is meant
  doc.Do.FormatFont({{cpFont, courier}});
  EXPECT_EQ(At(doc, 0, 0, cpFont), courier);
}

TEST(Styles, TakeOverOnlyWhatDiffersAndCopyAListThatOthersUse) {
  TTestDoc doc;
  const int base = AddStyle(doc, u"Normal", {{cpItalic, 1}}), own = AddStyle(doc, u"Point");
  doc.Styles[own]->BasedOn = base;
  const auto list = static_cast<int32_t>(doc.NewAutoList()->Handle());
  TDocBuilder builder(doc);
  // The sample paragraph repeats the italics that its style inherits from Normal, and adds a size,
  // an indent and a list of its own.
  builder.Format({{cpItalic, 1}, {cpSize, 30}}).Par(u"a", {{ppStyle, own}, {ppList, list}, {ppLeftIndent, 900}});
  builder.Par(u"b", {{ppStyle, own}}).Par(u"c", {{ppList, list}});
  doc.SetCaretAt(0, 1);
  doc.Do.UpdateStyle();
  // The inherited italics must not be written into the style, or a later change of Normal would no
  // longer reach it. Only the size is new.
  EXPECT_EQ(doc.Styles[own]->CharFormat, (TCharFormat{{cpSize, 30}}));
  EXPECT_EQ(At(doc, 1, 0, cpSize), 30);
  EXPECT_EQ(doc.Pars[1]->Format[ppLeftIndent], 900);
  // The second paragraph has the style and moves to the style's list. The third merely used the
  // same list, so it must end up in a different one and not be numbered together with them.
  EXPECT_EQ(doc.Pars[1]->GetList(), doc.Pars[0]->GetList());
  EXPECT_NE(doc.Pars[2]->GetList(), doc.Pars[0]->GetList());
}

TEST(Styles, AHeadingCountsWithThoseBeforeItThatWereCountedAnew) {
  TTestDoc doc;
  TAutoList *own = doc.NewAutoList(), *anew = doc.NewAutoList();
  doc.EnsureBuiltinStyle(siHeading1);
  const int heading = doc.Styles.IndexOfId(siHeading1);
  doc.Styles[heading]->ParFormat.Set(ppList, static_cast<int32_t>(own->Handle()));
  anew->AssignLevels(*own);
  // The second list has the same levels as the first but begins at 3, as when a user restarts the
  // numbering of a heading.
  anew->Levels[0].Start = 3;
  TDocBuilder builder(doc);
  // Gives four paragraphs: a heading in the first list, plain text, a heading in the second list,
  // plain text.
  for (const TAutoList* list : {own, anew})
    builder.Par(u"a", {{ppStyle, heading}, {ppList, static_cast<int32_t>(list->Handle())}}).Par(u"b");
  for (const int par : {1, 3}) {
    doc.SetCaretAt(par, 0);
    doc.Do.ApplyStyle(heading);
    // The list named in the style is the first one. Still, the last paragraph must join the
    // second, because the nearest heading before it counts there; otherwise its number would go on
    // from the older headings.
    EXPECT_EQ(doc.Pars[par]->GetList(), par == 1 ? own : anew);
  }
}

TEST(Styles, AnUpdatedStyleLeavesListsAloneAndStillRemovesThem) {
  TTestDoc doc;
  const int normal = AddStyle(doc, u"Normal");
  const auto list = static_cast<int32_t>(doc.NewAutoList()->Handle());
  TDocBuilder builder(doc);
  builder.Format({{cpSize, 30}}).Par(u"a", {{ppStyle, normal}, {ppLeftIndent, 100}});
  builder.Par(u"b", {{ppStyle, normal}, {ppList, list}, {ppFirstIndent, -300}, {ppLeftIndent, 900}});
  // The caret is in the paragraph without a list, so the style is updated from one that has no
  // numbering to offer.
  doc.SetCaretAt(0, 1);
  doc.Do.UpdateStyle();
  EXPECT_EQ(At(doc, 1, 0, cpSize), 30);
  // The item takes the new size but keeps its list and both indents: that the sample has no list
  // is no reason to remove the lists of others.
  EXPECT_TRUE(doc.Pars[1]->GetList());
  EXPECT_EQ(doc.Pars[1]->Format[ppFirstIndent], -300);
  EXPECT_EQ(doc.Pars[1]->Format[ppLeftIndent], 900);

  doc.EnsureBuiltinStyle(siHeading1 + 3);
  // Applying a style by hand is a different matter from updating it. Both Normal and the fourth
  // heading have no list, and choosing either must take the item out of its own.
  for (const int style : {normal, doc.Styles.IndexOfId(siHeading1 + 3)}) {
    doc.SetCaretAt(1, 0);
    doc.Do.ApplyStyle(style);
    EXPECT_FALSE(doc.Pars[1]->GetList());
    // Puts the item back into its list for the second style.
    doc.Undo();
  }
}

TEST(Styles, KeepTheirParagraphsUnderTheNameOfABuiltInOne) {
  for (const char16_t* name : {u"Légende", u"Titre", u"Sous-titre", u"Corps de texte", u"Titre 4"}) {
    TTestDoc doc;
    doc.EnsureBuiltinStyle(siNormal);
    TDocBuilder(doc).Par(u"a").Par(u"b");
    TStyleChange change(doc.Styles);
    change.Styles.NewStyle()->BasedOn = 0;
    // A style made by the user gets the name of a built-in one. Index 1 is right because Normal,
    // created first, is style 0.
    change.Rename(1, name);
    change.Changed(1);
    // Lets the same action apply the renamed style to the caret's paragraph, so renaming and
    // applying are tested together.
    change.ApplyStyle = 1;
    doc.SetCaretAt(0, 0);
    doc.Do.ModifyStyles(change);
    // Only "Titre 4" makes the style a heading; its outline level is 3, as levels count from 0.
    // With the other names the paragraph stays body text.
    EXPECT_EQ(doc.Pars[0]->Format[ppOutlineLevel], doc.Styles[1]->IsHeading() ? 3 : BodyText);
    // Adding one more built-in style afterwards must not leave the paragraph pointing at another
    // style than before.
    doc.EnsureBuiltinStyle(siFootnoteText);
    EXPECT_EQ(doc.Pars[0]->GetStyle()->DisplayName, name);
  }
}

TEST(Styles, AreFollowedToTheirNewNamesByFields) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  doc.Styles.NewStyle()->StoredName = u"Voix";
  TDocBuilder(doc).Par(u"a");
  std::vector<const TField*> fields;
  // The name occurs bare, in quotes and as the beginning of a longer name, Voix2, which is a
  // different style and must be left alone.
  for (const char16_t* code : {u"Voix \\l", u"\"Voix\" \\n", u"Voix2"})
    fields.push_back(doc.Do.InsertField(ftStyleRef, code));
  // Behind \b the same word names a bookmark, so it stays. Only behind \t is it a style, in a list
  // of names and levels.
  fields.push_back(doc.Do.InsertField(ftToc, u"\\b Voix \\t \"Titre 2,1,Voix,2\""));
  TStyleChange change(doc.Styles);
  // The new name has a space and quotes of its own, so each code must put it in quotes and escape
  // those inside, even where the old name stood bare.
  change.Rename(1, u"Rôle \"A\"");
  change.Changed(1);
  doc.Do.ModifyStyles(change);
  std::vector<std::u16string> codes;
  for (const TField* field : fields) codes.push_back(field->Code);
  EXPECT_EQ(codes,
            (std::vector<std::u16string>{u"STYLEREF \"Rôle \\\"A\\\"\" \\l", u"STYLEREF \"Rôle \\\"A\\\"\" \\n",
                                         u"STYLEREF Voix2", u"TOC \\b Voix \\t \"Titre 2,1,Rôle \\\"A\\\",2\""}));
}

TEST(Styles, ChangeNothingThatWasFormattedByHand) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder text(doc);
  // The title is larger than the style and centred throughout. Though it fills its whole
  // paragraph, this must count as done by hand.
  text.Format({{cpSize, 48}}).Par(u"Titre", {{ppAlignment, paCenter}});
  text.Format({{cpSize, 20}}).Text(u"Du ").Format({{cpSize, 20}, {cpBold, 1}}).Par(u"texte");
  const std::string title = DumpPar(*doc.Pars[0]);
  TStyleChange change(doc.Styles);
  change.Styles[0]->CharFormat[cpSize] = 24;
  change.Styles[0]->ParFormat.Set(ppAlignment, paJustify);
  change.Changed(0);
  doc.Do.ModifyStyles(change);
  EXPECT_EQ(DumpPar(*doc.Pars[0]), title);
  // Size 20 counts as the style's own, so it follows to 24, whereas the title keeps 48. The bold
  // word keeps its bold and still takes the new size.
  EXPECT_EQ(At(doc, 1, 0, cpSize), 24);
  EXPECT_EQ(At(doc, 1, 4, cpBold), 1);
  EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paJustify);

  // Taken from the text, it does the same.
  doc.SetCaretAt(1, 0);
  doc.Do.FormatFont(doc.GetParRange(1), {{cpColor, 255}});
  // The style now learns a colour from the second paragraph. The title had none of its own and
  // takes it, but keeps its size and its centring as before.
  doc.Do.UpdateStyle();
  EXPECT_EQ(DumpPar(*doc.Pars[0]).find("Size 24"), std::string::npos);
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(At(doc, 0, 0, cpColor), 255);
}

TEST(Styles, OutlineLevelsComeThroughStylesWhereOneFits) {
  TTestDoc doc;
  for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
  // Two styles of a family whose names end in their number, with the one for the second level left
  // out on purpose.
  const int first = AddStyle(doc, u"Annexe 1", {}, {{ppOutlineLevel, 0}});
  const int third = AddStyle(doc, u"Annexe 3", {}, {{ppOutlineLevel, 2}});
  TDocBuilder builder(doc);
  builder.Par(u"a", {{ppStyle, doc.Styles.IndexOfId(siHeading1)}, {ppOutlineLevel, 0}});
  builder.Par(u"b", {{ppStyle, first}, {ppOutlineLevel, 0}}).Par(u"c");
  doc.SelectStory();
  doc.Do.SetOutlineLevel(2);
  // Outline levels count from 0, so level 2 is the third heading. The second paragraph goes from
  // Annexe 1 to Annexe 3 in the same way, and the third, which has no such family, gets the level
  // as direct formatting.
  EXPECT_EQ(doc.Pars[0]->GetStyle()->Id, siHeading1 + 2);
  EXPECT_EQ(doc.Pars[1]->Format[ppStyle], third);
  EXPECT_EQ(DumpPar(*doc.Pars[2]), "c¶  OutlineLevel 2");
  doc.Do.FormatParagraphs({{ppOutlineLevel, 1}});  // only headings take the level of their style from files
  EXPECT_EQ(doc.Pars[0]->GetStyle()->Id, siHeading1 + 1);
  // Level 1 would need an Annexe 2, which doesn't exist, so the paragraph keeps its style.
  EXPECT_EQ(doc.Pars[1]->Format[ppStyle], third);
  doc.Do.SetOutlineLevel(BodyText);
  // Body text has no heading style, so the heading falls back to Normal.
  EXPECT_EQ(doc.Pars[0]->GetStyle()->Id, siNormal);
  EXPECT_EQ(doc.GetCaretParFormat()[ppOutlineLevel], BodyText);

  doc.EnsureHeaderFooterStyles();
  const TTabTable& tabs = TabManager->GetTable(doc.Styles[doc.Styles.IndexOfId(siFooter)]->ParFormat[ppTabs]);
  // The right tab stands at 9071, and the centred one at half of that, rounded down: 4535.
  EXPECT_EQ(std::vector(tabs.begin(), tabs.end()), (std::vector<TTabStop>{{4535, tkCenter}, {9071, tkRight}}));
}

TEST(Formatting, ThePainterCarriesCellsInTurn) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a", u"b", u"c"}).Row({u"d", u"e", u"f"}).Par(u"g");
  doc.GetTableRow(0)->Cells[0].Shading = 1;
  doc.GetTableRow(0)->Cells[1].Shading = 2;
  const auto paint = [&](const TFragment& range) {
    doc.Select(range);
    doc.Do.Run(daFormatPainter, [&] { ApplyFormatPainter(doc); });
  };
  doc.Select(MakeFragment(0, 0, 1, 2));
  LoadPainterCells(doc);
  // A row of three cells takes four paragraphs, its end included, so the second row begins at 4.
  paint(MakeFragment(4, 0, 6, 2));
  std::vector<TDocColor> shadings;
  for (const TTableCell& cell : doc.GetTableRow(4)->Cells) shadings.push_back(cell.Shading);
  // Two cells were copied and three are painted. The last one copied serves for those that are
  // left over, so the pattern doesn't start again at 1.
  EXPECT_EQ(shadings, (std::vector<TDocColor>{1, 2, 2}));
  doc.ClearSelection();
  LoadPainterCells(doc);
}

TEST(Formatting, WhatIsCopiedIsTheLookOfTheWords) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"ab").Par(u"").Par(u"cd");
  // Ending at offset 2 covers the two letters but not the paragraph mark behind them.
  doc.FormatFont(MakeFragment(0, 0, 0, 2), {{cpBold, 1}});  // the marks stay light
  doc.FormatFont(MakeFragment(2, 0, 2, 2), {{cpBold, 1}});
  doc.Select(MakeFragment(0, 0, 2, 3));
  // The selection also holds three marks that aren't bold, one of them in an empty paragraph. They
  // mustn't spoil the answer, as the words are bold throughout.
  EXPECT_EQ(GetFormatToCopy(doc)[cpBold], 1);
  doc.Select(doc.GetParRange(1));
  // With no words at all, the format of the mark is the only one to be had.
  EXPECT_EQ(GetFormatToCopy(doc)[cpBold], 0);
}

TEST(Formatting, AnArrowGoesAlongWithTheScreenshotBelowIt) {
  TUndoneDoc doc;
  TDocBuilder b(doc);
  // The arrow floats freely and is tied to the paragraph, not to the picture. That they belong
  // together follows only from its lying on the picture.
  TShape& arrow = *b.FloatingShape(500, 500, wkNone, {1000, 800, 1500, 1300});
  TShape& screenshot = *b.Shape(4000, 2000);
  screenshot.MakeFillPicture();
  b.Par();
  const auto distance = [&] {
    // The rectangles come from the layout, so pages must be laid out afresh before they are
    // measured. Only the offset between the two corners counts, not where on the page they are.
    doc.PaginateAll();
    const RECT whole = GetPictureRect(screenshot);
    return std::pair(arrow.Rect.left - whole.left, arrow.Rect.top - whole.top);
  };
  const auto before = distance();
  // Moves the inline picture across the line. An arrow that kept its place relative to the
  // paragraph would be left behind.
  doc.Act([&] { doc.Do.FormatParagraphs(TParFormat{{ppAlignment, paRight}}); });
  EXPECT_EQ(distance(), before);
  doc.Act([&] { doc.Do.FormatParagraphs(TParFormat{{ppAlignment, paLeft}}); });
  doc.Act([&] { doc.Do.StepParProperty(720, psIndent); });
  EXPECT_EQ(distance(), before);
  doc.Act([&] { doc.Do.FormatParagraphs(TParFormat{{ppSpaceBefore, 480}}); });
  EXPECT_EQ(distance(), before);
  TShapeProps props = screenshot.Props;
  // Doubles the picture in both directions, so the arrow's offset from its corner must double too,
  // or it would point at another spot of the screenshot.
  SetShownSize(props, 8000, 4000);
  doc.Act([&] { doc.Do.FormatShapes({{&screenshot, props}}); });
  const auto twice = std::pair(before.first * 2, before.second * 2);
  EXPECT_EQ(distance(), twice);
  for (const TWrapKind kind : {wkSquare, wkTopBottom, wkInline}) {
    props = screenshot.Props;
    // The kind of wrapping changes where the picture is placed and how it is anchored. The arrow
    // must keep its offset through each change, and the floating picture must not come to cover
    // it.
    SetWrapKind(screenshot, props, kind, false);
    doc.Act([&] { doc.Do.FormatShapes({{&screenshot, props}}); });
    EXPECT_EQ(distance(), twice) << kind;
    EXPECT_TRUE(kind == wkInline || screenshot.Props.ZOrder < arrow.Props.ZOrder) << "it is still to be seen";
  }
}

TEST(Formatting, AnArrowThatBelongsToTheCaptionStaysOnTheScreenshotThatMoves) {
  TUndoneDoc doc;
  TDocBuilder b(doc);
  TShape& screenshot = *b.Par(u"a").Shape(4000, 2000);
  screenshot.MakeFillPicture();
  b.Par();
  // The negative top puts the arrow above its own paragraph, on the picture in the one before. It
  // is therefore anchored in a paragraph that doesn't move along.
  TShape& arrow = *b.FloatingShape(500, 500, wkNone, {1000, -800, 1500, -300});
  b.Par(u"Figure").Par(u"b");
  const auto distance = [&] {
    doc.PaginateAll();
    const RECT whole = GetPictureRect(screenshot);
    return std::pair(arrow.Rect.left - whole.left, arrow.Rect.top - whole.top);
  };
  const auto before = distance();
  // The picture goes above "a", back below it, and then below its caption. In the last move it
  // passes the very paragraph that holds the arrow.
  for (const bool up : {true, false, false}) {
    // The index changes with each move, so it is looked up again from the picture.
    doc.SetCaretAt(screenshot.AnchorPar->GetIndex(), 0);
    doc.Act([&] { doc.Do.MoveParagraphs(up); });
    EXPECT_EQ(distance(), before);
  }
}

TEST(Formatting, PicturesStayBetweenTheIndents) {
  TUndoneDoc doc;
  TDocBuilder b(doc);
  const int32_t width = doc.Sections[0]->PageSetup.TextWidth();
  // As wide as the text, so that any indent leaves too little room for it. The other picture fits
  // either way and must keep its width.
  const TShape& screen = *b.Shape(width, 2000);
  const TShape& arrow = *b.Par().Shape(1000, 500);
  b.Par();
  doc.Select(MakeFragment(0, 0, 1, 1));
  doc.Act([&] { doc.Do.StepParProperty(720, psIndent); });
  EXPECT_NEAR(screen.GetSize().cx, width - 720, 20);
  EXPECT_EQ(arrow.GetSize().cx, 1000);
  doc.Act([&] { doc.Do.StepParProperty(-720, psIndent); });
  // Going back must give exactly the first width, not one that has shrunk a little through
  // rounding.
  EXPECT_EQ(screen.GetSize().cx, width);

  TUndoneDoc item;  // that a picture joins
  TDocBuilder text(item);
  const TShape& joined = *text.Par(u"a", {{ppLeftIndent, 720}}).Shape(width, 2000);
  text.Par();
  // Deletes just the mark between the two paragraphs, so the picture moves into the indented one
  // and has to fit there.
  item.Act([&] { item.Do.DeleteText(MakeFragment(0, 1, 1, 0)); });
  EXPECT_NEAR(joined.GetSize().cx, width - 720, 20);
}

TEST(Formatting, AnItemTakesTheIndentsThatItsNewLevelHas) {
  TTestDoc doc;
  TAutoList& list = *doc.NewAutoList();
  list.SingleLevel = false;
  const auto handle = static_cast<int32_t>(list.Handle());
  // The second item stands on level 1 with an indent of 2000, which was set on the paragraph and
  // not in the list.
  TDocBuilder(doc).Par(u"a", {{ppList, handle}}).Par(u"b", {{ppList, handle}, {ppListLevel, 1}, {ppLeftIndent, 2000}});
  doc.Do.StepListLevel(1);
  // The whole format is compared: the moved item must look like its new neighbours, not as the
  // list's own definition would have it.
  EXPECT_EQ(doc.Pars[0]->Format, doc.Pars[1]->Format);
}

// A changed level can also mean a changed list. In "A0 B1 B1 A0", raising the third item to level
// 0 puts it among the items of A, so it becomes A0; lowering the last one puts it next to those of
// B, so it becomes B1. In "A0 A1 B0" it stays with B, as list A has no claim on it.
TEST(Formatting, AnItemJoinsTheListAmongWhoseItemsItComesToStand) {
  const struct {
    std::string Before, After;  // each item by its list and level
    int Par, Delta;
  } cases[] = {
      {"A0 B1 B1 A0", "A0 B1 A0 A0", 2, -1},
      {"A0 B1 B1 A0", "A0 B1 B1 B1", 3, 1},
      {"A0 A1 B0 B0", "A0 A1 B0 B1", 3, 1},
      {"A0 A1 B0", "A0 A1 B1", 2, 1},  // a list of its own below another
      {"A0 -- B1", "A0 -- B0", 2, -1},
      // Chapters, and lists for themselves, say nothing about it.
      {"A0 H1 A0 A0", "A0 H1 A0 A1", 3, 1},
      {"A0 A1 H0 A1", "A0 A1 H0 A0", 3, -1},
      {"H0 A1 H0", "H0 A1 H1", 2, 1},
      {"A0 B0 B1 A0", "A0 B0 B1 A1", 3, 1},
      {"A0 B0 A1", "A0 B0 A0", 2, -1},
  };
  for (const auto& [before, after, par, delta] : cases) {
    TTestDoc doc;
    // The dash stands for a paragraph without a list, for which the list property is 0.
    std::map<char, int32_t> lists = {{'-', 0}};
    for (const char name : {'A', 'B', 'H'}) {
      TAutoList& list = *doc.NewAutoList();
      list.SingleLevel = false;
      lists[name] = static_cast<int32_t>(list.Handle());
    }
    TDocBuilder builder(doc);
    // An item takes three characters: list, level and a space.
    for (size_t at = 0; at < before.size(); at += 3) {
      // For a paragraph without a list the second character is a dash, which lies below the digit
      // 0 and would give -3.
      const int level = std::max(0, before[at + 1] - '0');
      builder.Par(
          u"a",
          {{ppList, lists[before[at]]}, {ppListLevel, level}, {ppOutlineLevel, before[at] == 'H' ? level : BodyText}});
    }
    doc.SetCaretAt(par, 0);
    const TParFormat old = doc.Pars[par]->Format;
    doc.Do.StepListLevel(delta);
    // A step and its opposite must cancel out, list and indents included, even where the first one
    // moved the item into another list. The third step then gives the result that is compared.
    doc.Do.StepListLevel(-delta);
    EXPECT_EQ(doc.Pars[par]->Format, old) << before;
    doc.Do.StepListLevel(delta);
    std::string found;
    for (int each = 0; each <= doc.GetStoryEnd(stMainText); each++) {
      const TParFormat& format = doc.Pars[each]->Format;
      // Looks the list up by its handle to get back its letter, so the result is written in the
      // same notation as the table.
      const auto list = std::ranges::find(lists, format[ppList], [](const auto& entry) { return entry.second; });
      found += (found.empty() ? "" : " ") + std::string{list->first};
      found += format[ppList] > 0 ? static_cast<char>('0' + format[ppListLevel]) : '-';
    }
    EXPECT_EQ(found, after) << before;
  }
}
