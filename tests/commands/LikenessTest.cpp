// Previews, the occurrences of the selected text, and what has the same formatting.
#include "editing/formatting/RevealedFormatting.h"
#include "formats/paste/Copy.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/settings/EditOptions.h"
#include "proofing/Occurrences.h"
#include "tests/commands/CommandWindow.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/Fixtures.h"
#include "ui/EditCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"

namespace {

// The count is made in steps, so the loop calls CountOccurrences until it returns false; a number
// read earlier could be too low. The range stays selected afterwards, which is why a test can send
// Enter or a command right behind a call.
int Count(TDoc& doc, const TFragment& range) {
  doc.Select(range);
  doc.StartOccurrenceCount();
  while (CountOccurrences(doc)) {
  }
  return doc.OccurrenceCount.Count();
}

// The entries come by value, so erasing those with another id leaves the caller's
// TRevealedFormatting as it was, and one update can be asked about several properties.
std::vector<TRevealedEntry> EntriesOf(std::vector<TRevealedEntry> entries, int id) {
  std::erase_if(entries, [&](const TRevealedEntry& entry) { return entry.Id != id; });
  return entries;
}

}  // namespace

TEST_F(CommandTest, OccurrencesAreWholeWordsAndEnterSelectsThem) {
  // Paragraphs 0 and 1 are text, 2 is the cell, 3 the end of its row, and 4 the long run of
  // letters.
  TDocBuilder(Doc).Par(u"chat, chats, chat, Chat").Par(u"l'eau, eau").Row({u"eau"}).Par(std::u16string(1025, u'a'));
  Open();
  // Enter selects occurrences by an option, set here for the length of the test, as the
  // Key(VK_RETURN) below needs it.
  const TValueScope options(EditOptions.Flags, EditOptions.Flags | eoEnterSelectsOccurrences);
  // Four selections that count nothing: ", " has no word in it, "hat" is part of one, the third
  // runs into the next paragraph, and the last is a whole word but 1025 characters long.
  EXPECT_EQ(Count(Doc, MakeParFragment(0, 4, 6)), 0);
  EXPECT_EQ(Count(Doc, MakeParFragment(0, 1, 4)), 0);
  EXPECT_EQ(Count(Doc, MakeFragment(0, 0, 1, 5)), 0);
  EXPECT_EQ(Count(Doc, MakeParFragment(4, 0, 1025)), 0);
  // "eau" is found behind the apostrophe of "l'eau", behind the comma and in the cell, so an
  // apostrophe parts words. Selecting it through the range of the cell gives the same three.
  EXPECT_EQ(Count(Doc, MakeParFragment(1, 2, 5)), 3);
  EXPECT_EQ(Count(Doc, Doc.GetCellRange(2)), 3);
  // "chats" counts itself, hence 1, yet with no second one in the text there are no occurrences to
  // show.
  EXPECT_EQ(Count(Doc, MakeParFragment(0, 6, 11)), 1);
  EXPECT_FALSE(Doc.HasOccurrences());

  // "chat" matches at 0, at 13 and as "Chat", but not inside "chats". The total of 3 includes the
  // selected one, while Doc.Occurrences holds just 2.
  EXPECT_EQ(Count(Doc, MakeParFragment(0, 0, 4)), 3);
  EXPECT_EQ(Doc.Occurrences.Count(), 2);
  // With exact matching "Chat" drops out and 2 remain. Enter then selects both instead of
  // replacing the selection with a new paragraph, so there is nothing to undo.
  ExecuteCommand(cmExactOccurrences);
  EXPECT_EQ(Count(Doc, MakeParFragment(0, 0, 4)), 2);
  Key(VK_RETURN);
  EXPECT_EQ(Doc.Selection.Count(), 2);
  EXPECT_FALSE(Doc.CanUndo());

  // A command that changes the document has to drop the occurrences, since they were found in the
  // text as it was before.
  Count(Doc, MakeParFragment(0, 0, 4));
  ExecuteCommand(cmBold);
  EXPECT_TRUE(Doc.Occurrences.IsCaretOnly());
}

TEST_F(CommandTest, OccurrencesMayHoldNoteMarksPicturesAndBreaks) {
  // Whatever can stand in the middle of a paragraph besides letters. Each entry adds one such
  // thing at the builder's current place, and the loop below puts text on both sides of it.
  const std::function<void(TDocBuilder&)> kinds[] = {
      [](TDocBuilder& b) { b.Note(u"en bas"); },
      [](TDocBuilder& b) { b.Note(u"à la fin", true); },
      [](TDocBuilder& b) { b.Shape(500, 500); },
      [](TDocBuilder& b) { b.Field(fkField, ftPage, u"PAGE", u"1"); },
      [](TDocBuilder& b) { b.Text(u"^"); },
      [](TDocBuilder& b) { b.Special(scColumnBreak); },
      [](TDocBuilder& b) { b.Special(scLineBreak); },
      [](TDocBuilder& b) { b.Special(scPageBreak); },
      [](TDocBuilder& b) { b.Special(scTab); },
      [](TDocBuilder& b) { b.Special(scNoBreakSpace); },
      [](TDocBuilder& b) { b.Special(scNoBreakHyphen); },
      [](TDocBuilder& b) { b.Special(scOptionalHyphen); },
  };
  TDocBuilder builder(Doc);
  for (const auto& add : kinds) {
    // The letter comes from the index of the entry: the first kind gets "aaa", the twelfth "lll".
    // Different words keep one kind from matching another. The subtraction needs add to be a
    // reference into the array; a copy would have an address elsewhere.
    const std::u16string word(3, static_cast<char16_t>(u'a' + (&add - kinds)));
    for (int i = 0; i < 2; i++) {
      builder.Text(word);
      add(builder);
      builder.Par(u"suite");
    }
  }
  Open();
  // Kind k fills paragraphs 2k and 2k + 1, so par / 2 names the kind that failed. The selection
  // leaves out the paragraph mark, which is the last character counted by GetParLength, and must
  // find itself and its twin.
  for (int par = 0; par < 2 * std::ssize(kinds); par++) {
    EXPECT_EQ(Count(Doc, MakeParFragment(par, 0, Doc.GetParLength(par) - 1)), 2) << par / 2;
  }
}

TEST_F(CommandTest, OccurrencesHaveNotesAndPicturesThatSayTheSame) {
  // Paragraphs 0 to 2 hold notes and 3 to 5 pictures. In both groups the first and the third have
  // the same content and the middle one differs.
  TDocBuilder builder(Doc);
  for (const char16_t* note : {u"Avis du 3 mai", u"Voir le plan", u"Avis du 3 mai"}) {
    builder.Text(u"Rester").Note(note);
    builder.Par(u".");
  }
  for (const char* data : {"un", "deux", "un"}) {
    builder.Text(u"Logo");
    TShape* shape = builder.Shape(500, 500);
    shape->Graphic->Kind = pkPng;
    shape->Graphic->StoreData(data);
    builder.Par(u".");
  }
  Open();
  // The pair is the first paragraph of a group and the length of its word: "Rester" has 6 letters,
  // "Logo" has 4.
  for (const auto& [par, word] : {std::pair(0, 6), std::pair(3, 4)}) {
    // Paragraph 0 matches 2, and 3 matches 5, because the note or picture inside has equal
    // content. The middle paragraph finds just itself, although its visible text is the same. The
    // word alone, without the note or picture, is found in all three.
    EXPECT_EQ(Count(Doc, MakeParFragment(par, 0, Doc.GetParLength(par) - 1)), 2) << par;
    EXPECT_EQ(Count(Doc, MakeParFragment(par + 1, 0, Doc.GetParLength(par + 1) - 1)), 1) << par;
    EXPECT_EQ(Count(Doc, MakeParFragment(par, 0, word)), 3) << par;
  }
}

TEST_F(CommandTest, PreviewsLeaveNoTrace) {
  // With 300 paragraphs the previewed ones, 200 and 100, lie far from the user's place in
  // paragraph 1, so that showing them has to move the view.
  TDocBuilder(Doc).Pars(300, u"Un paragraphe parmi d'autres.");
  Open();
  Doc.SetCaretAt(1, 5);
  // Selects "pa" of "paragraphe". The snapshot is taken with this selection, so it must come back
  // as well as the caret.
  Doc.Select(1, 3, 1, 5);
  const std::string before = Snapshot();
  // The first round cancels one preview, of paragraph 200. The second starts another, of paragraph
  // 100, while the first is still open; cancelling must then lead back to the user's own selection
  // and not to paragraph 200.
  for (const int previews : {1, 2}) {
    for (int i = 1; i <= previews; i++) {
      Doc.StartPreview(Doc.GetParRange(300 - 100 * i), true);
      Doc.PreviewStep();
      EXPECT_EQ(Doc.Selection, Doc.GetParRange(300 - 100 * i));
      EXPECT_TRUE(Doc.IsSelectionVisible());
    }
    Doc.CancelPreview();
    EXPECT_EQ(Snapshot(), before);
  }

  Doc.StartPreview(Doc.GetParRange(200));
  Doc.PreviewStep();
  // The "pa" that the user had selected is in force again when the key arrives, so x replaces it
  // and "paragraphe" becomes "xragraphe".
  Type(u"x");  // goes where the user was
  EXPECT_EQ(Text(1), u"Un xragraphe parmi d'autres.");
  Doc.StartPreview(Doc.GetParRange(200));
  Doc.PreviewStep();
  // Accepting does the opposite of cancelling: the caret stays at the start of the previewed
  // paragraph, and the selection that the preview showed is dropped.
  Doc.AcceptPreview(true);
  EXPECT_EQ(Doc.Caret, (TDocPos{200, 0}));
  EXPECT_FALSE(Doc.HasSelection());
}

TEST_F(CommandTest, HeadingsAreCollapsedTogetherAndPreviewsLeaveThemSo) {
  const TParFormat first{{ppOutlineLevel, 0}}, second{{ppOutlineLevel, 1}};
  TDocBuilder(Doc).Par(u"Un", first).Par(u"Un.1", second).Par(u"texte").Par(u"Deux", first).Par(u"texte");
  Open();
  const std::string before = DumpDocument(Doc);
  // The caret stands in text that is about to be hidden, and a caret cannot stay there; after
  // cmCollapseAll it is found at the start of the first heading.
  Doc.SetCaretAt(4, 2);
  EXPECT_FALSE(IsCommandEnabled(cmExpandAll));
  ExecuteCommand(cmCollapseAll);
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 0}));
  // Paragraph 2 is hidden under "Un". The preview does not open the heading but selects the mark
  // at its end, offsets 2 to 3, in place of the hidden text, and both collapsed ranges remain.
  Doc.StartPreview(Doc.GetParRange(2));
  Doc.PreviewStep();
  EXPECT_EQ(Doc.Selection, MakeParFragment(0, 2, 3));
  EXPECT_EQ(Doc.GetCollapsedRanges().size(), 2u);
  // Opening "Un" shows "Un.1", whose own text stays hidden as range 2 to 2, because cmCollapseAll
  // had closed the second level too. "Deux" is not touched and keeps 4 to 4.
  ExecuteCommand(cmExpand);
  EXPECT_EQ(Doc.GetCollapsedRanges(), (std::vector{std::pair(2, 2), std::pair(4, 4)}));
  ExecuteCommand(cmExpandAll);
  EXPECT_EQ(DumpDocument(Doc), before);
}

TEST_F(CommandTest, ChaptersThatWereCollapsedTogetherOpenTogether) {
  const auto heading = [](int level) { return TParFormat{{ppOutlineLevel, level}}; };
  // The row takes two paragraphs, the cell at 2 and the end of the row at 3, so "B" is paragraph 4
  // and its text 5 and 6.
  TDocBuilder(Doc).Par(u"A", heading(0)).Par(u"Aa", heading(1)).Row({u"a"}).Par(u"B", heading(0)).Par(u"b").Par(u"c");
  Open();
  Doc.Select(0, 0, 5, 1);
  const TCompoundFragment selected = Doc.Selection;
  // Both chapters close. The second range goes on to paragraph 6, though the selection ended in 5,
  // because a heading hides the text down to its end.
  ExecuteCommand(cmCollapse);
  EXPECT_EQ(Doc.GetCollapsedRanges(), (std::vector{std::pair(1, 3), std::pair(5, 6)}));
  // The first round opens the two chapters and leaves "Aa" closed over its table; the second opens
  // that as well. Both must find something to do, or the command would return false.
  for (int level = 0; level < 2; level++) ASSERT_TRUE(ExecuteCommand(cmExpand));
  EXPECT_TRUE(Doc.GetCollapsedRanges().empty());
  EXPECT_EQ(Doc.Selection[0].Start, selected[0].Start);
}

TEST_F(CommandTest, ACollapsedHeadingStandsForWhatItHides) {
  // "Un", "Deux" and "Trois" are paragraphs 0, 2 and 4, and the hidden "a", "b" and "c" follow
  // them. The end offset 5 or 6 takes in the mark of a heading; cut runs from behind "U" to behind
  // "De".
  const TFragment all{{0, 0}, {4, 6}}, second{{2, 0}, {2, 5}}, two{{0, 0}, {2, 5}}, cut{{0, 1}, {2, 2}};
  const TFragment behindFirst = MakeCaretFragment(0, 2), beforeSecond = MakeCaretFragment(2, 0);
  const auto type = [&] { Type(u"x"); };
  const auto paste = [&] { Paste(Doc, TPasteData::FromText(u"collé")); };
  const auto pasteLine = [&] { Paste(Doc, TPasteData::FromRtf("{\\rtf1 ligne\\par}")); };
  const auto pastePicture = [&] {
    Paste(Doc, {.Source = TPasteData::Picture, .Data = LoadFileBytes(Fixture("pictures/bmp24.bmp"))});
  };
  const auto command = [](int id) { return [=] { ExecuteCommand(id); }; };
  // After is the main text with "|" for each paragraph mark. Replacing the name of a heading keeps
  // its hidden text, whereas deleting the whole heading takes the text along. A selection that
  // cuts into two headings leaves what is hidden between them, and so does not join them: "Un",
  // "Deux" become "U|a|ux".
  const struct {
    TFragment Selected;
    std::function<void()> Edit;
    const char16_t* After;
  } cases[] = {
      {all, type, u"x|"},
      {all, paste, u"collé|"},
      {all, command(cmDelete), u"|"},
      {second, type, u"Un|a|x|b|Trois|c|"},  // another name
      {second, paste, u"Un|a|collé|b|Trois|c|"},
      {second, command(cmDeleteBackward), u"Un|a|Trois|c|"},
      {second, command(cmDuplicate), u"Un|a|Deux|b|Deux|b|Trois|c|"},
      {second, pasteLine, u"Un|a|ligne|b|Trois|c|"},
      {second, command(cmInsertParagraph), u"Un|a|||b|Trois|c|"},
      {two, type, u"x|b|Trois|c|"},
      {two, command(cmInsertParagraph), u"||b|Trois|c|"},
      {all, command(cmUpperCase), u"UN|A|DEUX|B|TROIS|C|"},
      {cut, command(cmDelete), u"U|a|ux|b|Trois|c|"},
      {cut, type, u"Ux|a|ux|b|Trois|c|"},
      {cut, command(cmInsertParagraph), u"U|a||ux|b|Trois|c|"},
      {cut, paste, u"Ucollé|a|ux|b|Trois|c|"},
      {behindFirst, pastePicture, u"Un\n|a|Deux|b|Trois|c|"},
      {behindFirst, command(cmDelete), u"Una|Deux|b|Trois|c|"},
      {behindFirst, command(cmDeleteNextWord), u"Una|Deux|b|Trois|c|"},
      {beforeSecond, command(cmDeleteBackward), u"Un|aDeux|b|Trois|c|"},
      {beforeSecond, command(cmDeletePreviousWord), u"Un|aDeux|b|Trois|c|"},
  };
  const TParFormat heading{{ppOutlineLevel, 0}};
  TDocBuilder(Doc).Par(u"Un", heading).Par(u"a").Par(u"Deux", heading).Par(u"b").Par(u"Trois", heading).Par(u"c");
  Open();
  for (const auto& item : cases) {
    ExecuteCommand(cmCollapseAll);
    // The caret is set first, without a selection, as the cases with an empty fragment need
    // nothing more; just those with some length are selected.
    Doc.SetCaretAt(item.Selected.Start.Par, item.Selected.Start.Offset, INT32_MAX, cfClearSelection);
    if (!IsFragmentEmpty(item.Selected)) Doc.Select(item.Selected);
    item.Edit();
    std::u16string text;
    // The loop ends with the main text, so that paragraphs of other stories could not get into the
    // comparison.
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) text += Doc.Pars[par]->GetText();
    std::ranges::replace(text, char16_t{scParEnd}, u'|');
    EXPECT_EQ(text, item.After) << &item - cases;
    Doc.UndoAll();
  }
}

TEST_F(CommandTest, FormatsGoToCollapsedTextButMakeItNoHeading) {
  const TParFormat heading{{ppOutlineLevel, 0}};
  TDocBuilder(Doc).Par(u"Un", heading).Par(u"a").Par(u"Deux", heading).Par(u"b");
  Open();
  Doc.ToggleCollapse(0);
  // In the first round heading and hidden text both lack the new formats. In the second the
  // heading has them from the first, and just the hidden paragraph, set back to size 30 and the
  // right, differs; the commands must still do their work.
  for (const char* before : {"all differ", "what shows has it already"}) {
    Doc.Do.FormatFont(TCompoundFragment(Doc.GetParRange(1)), {{cpSize, 30}});
    Doc.Do.FormatParagraphs(TCompoundFragment(Doc.GetParRange(1)), {{ppAlignment, paRight}});
    Doc.SelectStory();
    ExecuteParamCommand(cmSetSize, {.Value = 40});
    ExecuteCommand(cmAlignCenter);
    EXPECT_EQ(Doc.Pars[1]->GetPlainFormat(1)[cpSize], 40) << before;
    EXPECT_EQ(Doc.Pars[1]->Format[ppAlignment], paCenter) << before;
  }
  Doc.Select(Doc.GetParRange(0));  // the line of one heading stands for itself
  ExecuteParamCommand(cmSetSize, {.Value = 50});
  ExecuteCommand(cmAlignRight);
  EXPECT_EQ(Doc.Pars[0]->GetPlainFormat(1)[cpSize], 50);
  EXPECT_EQ(Doc.Pars[1]->GetPlainFormat(1)[cpSize], 40);
  EXPECT_EQ(Doc.Pars[1]->Format[ppAlignment], paCenter);
  Doc.SelectStory();
  // The left indent reaches the hidden paragraph, but the outline level and the page break before
  // it stay with the headings. With level 2 the hidden text would turn into a heading itself.
  Doc.Do.FormatParagraphs({{ppPageBreakBefore, 1}, {ppOutlineLevel, 2}, {ppLeftIndent, 300}});
  EXPECT_EQ(Doc.Pars[0]->Format[ppOutlineLevel], 2);
  EXPECT_EQ(Doc.Pars[1]->Format[ppOutlineLevel], BodyText);
  EXPECT_EQ(Doc.Pars[1]->Format[ppPageBreakBefore], 0);
  EXPECT_EQ(Doc.Pars[1]->Format[ppLeftIndent], 300);
}

TEST_F(CommandTest, NoEditHidesTextUnderACollapsedHeading) {
  const TParFormat heading{{ppOutlineLevel, 0}};
  TDocBuilder(Doc).Par(u"Un", heading).Par(u"a").Par(u"Deux", heading).Par(u"b").Par(u"c");
  Open();
  AnswerDialogs();
  // Each edit would bring visible text under the closed "Un". Making "Deux" body text, for
  // example, puts "Deux", "b" and "c" below it. The heading has to open then, or that text would
  // vanish from the user's sight.
  const std::pair<const char*, std::function<void()>> edits[] = {
      {"move", [&] { ExecuteCommand(cmMoveParagraphsDown); }},
      {"page break", [&] { ExecuteCommand(cmInsertPageBreak); }},
      {"paste", [&] { Paste(Doc, TPasteData::FromRtf("{\\rtf1 colle\\par}")); }},
      {"rule over both headings",
       [&] {
         Doc.Select(0, 0, 2, 5);
         ExecuteCommand(cmInsertRule);
       }},
      {"level",
       [&] {
         Doc.Do.FormatParagraphs(TCompoundFragment(Doc.GetParRange(2)), {{ppOutlineLevel, BodyText}});
       }},
  };
  Doc.ToggleCollapse(0);
  for (const auto& [name, edit] : edits) {
    ASSERT_EQ(Doc.GetCollapsedRanges().size(), 1u);  // undoing has closed it again
    Doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
    edit();
    EXPECT_TRUE(Doc.GetCollapsedRanges().empty()) << name;
    Doc.UndoAll();
  }
}

TEST_F(CommandTest, TextThatACollapsedHeadingHasLostIsNotHiddenWhenItComesBack) {
  TDocBuilder(Doc).Par(u"Un", {{ppOutlineLevel, 0}}).Par(u"a").Par(u"b");
  Open();
  Doc.ToggleCollapse(0);
  // The rounds build on each other without an undo. As a heading of level 0 "a" no longer belongs
  // to "Un"; as body text it belongs there again, but must stay visible.
  for (const int32_t level : {0, int32_t{BodyText}}) {
    Doc.Do.FormatParagraphs(TCompoundFragment(Doc.GetParRange(1)), {{ppOutlineLevel, level}});
    EXPECT_FALSE(Doc.IsParHidden(1)) << level;
  }
}

TEST_F(CommandTest, WhatLooksLikeTheSelectionIsSelected) {
  const TCharFormat bold{{cpBold, 1}}, plain{{cpBold, 0}};
  // Bold are "un" and "deux" in paragraph 0, "trois" in the right-aligned paragraph 1, and
  // "quatre" with the mark of its cell in paragraph 3.
  TDocBuilder text(Doc);
  text.Format(bold).Text(u"un").Format(plain).Text(u" et ").Format(bold).Text(u"deux").Format(plain).Par();
  text.Text(u"et ").Format(bold).Text(u"trois").Format(plain).Par(u".", {{ppAlignment, paRight}});
  text.Row({u"et", u"et quatre"});
  Doc.FormatParText(3, 3, 10, bold);  // with the cell's mark, behind which the row ends
  text.Par();
  Open();
  const TAnswers answers({});
  Doc.Select(0, 0, 0, 2);
  // Same formats include those of the paragraph, so "trois" is left out and 3 remain. Same font
  // looks at the characters alone and finds 4. The last range ends at 9, in front of the cell's
  // mark, though the mark is bold too.
  ExecuteCommand(cmSelectSameFormats);
  EXPECT_EQ(Doc.Selection.Count(), 3);
  ExecuteCommand(cmSelectSameFont);
  EXPECT_EQ(Doc.Selection[2], MakeParFragment(1, 3, 8));
  EXPECT_EQ(Doc.Selection.Last(), MakeParFragment(3, 3, 9));
  EXPECT_EQ(answers.Asked.back(), "Veltrano a trouvé 4 fragment(s) à la mise en forme identique.");
  // Paragraph 1 is the one paragraph aligned to the right, so nothing else is like it and the
  // message says so.
  Doc.SetCaretAt(1, 0, 0, cfClearSelection);
  ExecuteCommand(cmSelectSameParagraphs);
  EXPECT_TRUE(answers.Asked.back().starts_with("Ce document ne contient aucun fragment"));
}

TEST_F(CommandTest, FormattingIsRevealed) {
  TDocBuilder text(Doc);
  text.Par(u"a\tb\t\t—", {{ppLeftIndent, 500}}).Par(u"c", {{ppLeftIndent, 500}, {ppFirstIndent, 100}});
  text.Row({u"d", u"e"}).Row({u"f", u"g"}).Field(fkBookmark, 0, u"ici", u"h");
  // Of the three links the first leads to the bookmark "ici", the second to a bookmark that does
  // not exist, and the third has its anchor in an outside address, which cannot be checked here
  // and is not reported.
  for (const auto code :
       {u"HYPERLINK \\l \"ici\"", u"HYPERLINK \\l \"perdu\"", u"HYPERLINK \"http://a.fr\" \\l \"x\""}) {
    text.Field(fkField, ftHyperlink, code, u"lien");
  }
  text.Par();
  Open();
  TRevealedFormatting revealed;
  EXPECT_TRUE(revealed.Update(Doc, Doc.GetMainTextRange()));
  EXPECT_EQ(EntriesOf(revealed.Pars, ppLeftIndent).size(), 3u);
  // No text is bold, so one entry covers the whole main text. The three tabs are three ranges even
  // where two touch, the specials are tabs and the dash, and the two adjoining rows make one
  // table.
  EXPECT_EQ(EntriesOf(revealed.Chars, cpBold).at(0).Ranges, Doc.GetMainTextRange());  // over the ends of the rows
  EXPECT_EQ(EntriesOf(revealed.Specials, scTab).at(0).Ranges.Count(), 3);
  EXPECT_EQ(revealed.Specials.size(), 2u);
  EXPECT_EQ(revealed.Tables.size(), 1u);
  ASSERT_EQ(revealed.BrokenReferences.Count(), 1);
  EXPECT_EQ(revealed.BrokenReferences[0]->Code, u"HYPERLINK \\l \"perdu\"");

  // Update returns false as long as document and range are the same as last time, which tells the
  // caller that nothing has to be shown anew.
  EXPECT_FALSE(revealed.Update(Doc, Doc.GetMainTextRange()));
  Doc.Do.FormatFont(MakeParFragment(1, 0, 1), {{cpItalic, 1}});
  // Restricted to direct formats, the bold entry goes, since nobody set that property; the italic
  // "c" appears, and of the three indent entries two are left.
  EXPECT_TRUE(revealed.Update(Doc, Doc.GetMainTextRange(), roDirectOnly));
  EXPECT_TRUE(EntriesOf(revealed.Chars, cpBold).empty());
  EXPECT_EQ(EntriesOf(revealed.Chars, cpItalic).at(0).Ranges, MakeParFragment(1, 0, 1));
  EXPECT_EQ(EntriesOf(revealed.Pars, ppLeftIndent).size(), 2u);
}
