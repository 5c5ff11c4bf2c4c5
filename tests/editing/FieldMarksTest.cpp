// Which fields, bookmarks and notes outlive an edit, and the actions on fields.
#include <gtest/gtest.h>

#include <functional>
#include <set>
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/text/ParagraphMoves.h"
#include "tests/editing/TestDoc.h"
#include "tests/editing/UndoneDoc.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// "a[bc]d|e": brackets are the marks of one field, "|" ends a paragraph.
TField* Build(TDocModel& doc, TFieldKind kind, std::u16string_view text) {
  // A "]" closes the last field opened, so fields may follow each other but not nest, and a "]"
  // needs a "[" before it. The caller gets the last field, or null if the text has none.
  TDocBuilder builder(doc);
  TField* field = nullptr;
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] == u'[') {
      field = builder.Begin(kind, kind == fkField ? ftStyleRef : 0, u"code");
    } else if (text[i] == u']') {
      builder.End(field);
    } else if (text[i] == u'|') {
      builder.Par();
    } else {
      builder.Text(text.substr(i, 1));
    }
  }
  // Ends the last paragraph, so "a|b" makes two of them, and a "]" at the end of the text stands
  // before the final paragraph end.
  builder.Par();
  return field;
}

// Writes the document in the notation of Build. A "]" does not say which field it ends: nested or
// crossing fields show only as an order of marks.
std::string Shown(TDocModel& doc) {
  std::string text;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (item.IsText()) text += WideToUtf8(item.Text);
      if (item.IsField()) text += item.Kind == tkFieldBegin ? "[" : "]";
      if (item.IsTag(tkChar)) text += "|";
    }
  }
  // Only one "|" goes, the one that Build adds. If a mark stands behind it, as in "[a|b|c|]", it
  // stays.
  return text.substr(0, text.size() - text.ends_with('|'));
}

}  // namespace

TEST(FieldMarks, OutliveEditsByTheRules) {
  // Offsets count the text and not the marks, so 1 in "a[bc]d" is both in front of "[" and behind
  // it, and the kind decides. A field leaves "x" outside; a bookmark takes it in, but not a
  // paragraph end; a protected range takes in even that. Deleting 1 to 3 removes the whole text
  // and the marks with it, while an empty field stays when only the letter beside it goes.
  const struct {
    TFieldKind Kind;
    const char16_t* Before;
    TFragment Range;
    const char16_t* Text;  // in its place; null: it is only deleted
    const char* After;
    // Replacing the whole text of a field removes its marks, "axde"; with ifCorrects the new text
    // goes between them, "a[x]de". A bookmark keeps its marks without the flag.
    TInsertFlags Flags = {};
  } cases[] = {
      {fkField, u"a[bc]d", MakeCaretFragment(0, 1), u"x", "ax[bc]d"},
      {fkField, u"a[bc]d", MakeCaretFragment(0, 3), u"x", "a[bc]xd"},
      {fkField, u"a[]d", MakeCaretFragment(0, 1), u"x", "ax[]d"},
      {fkBookmark, u"a[bc]d", MakeCaretFragment(0, 1), u"x", "a[xbc]d"},
      {fkBookmark, u"a[bc]d", MakeCaretFragment(0, 1), u"\r", "a|[bc]d"},
      {fkBookmark, u"a[]d", MakeCaretFragment(0, 1), u"\r", "a|[]d"},
      {fkProtected, u"a[bc]d", MakeCaretFragment(0, 1), u"\r", "a[|bc]d"},
      {fkField, u"a[bc]de", MakeParFragment(0, 2, 4), nullptr, "a[b]e"},
      {fkField, u"a[bc]de", MakeParFragment(0, 0, 2), nullptr, "[c]de"},
      {fkField, u"a[bc]de", MakeParFragment(0, 1, 2), nullptr, "a[c]de"},
      {fkField, u"a[bc]de", MakeParFragment(0, 1, 3), nullptr, "ade"},
      {fkField, u"a[bc]de", MakeParFragment(0, 1, 4), nullptr, "ae"},
      {fkField, u"a[bc]de", MakeParFragment(0, 0, 4), nullptr, "e"},
      {fkField, u"a[bc]de", MakeParFragment(0, 3, 4), nullptr, "a[bc]e"},
      {fkBookmark, u"a[]bc", MakeParFragment(0, 1, 2), nullptr, "a[]c"},
      {fkField, u"a|[]bc", MakeParFragment(1, 0, 1), nullptr, "a|[]c"},
      {fkBookmark, u"a|[]b|c", MakeParFragment(1, 0, 2), nullptr, "a|c"},
      {fkField, u"[a|b]b|c", MakeParFragment(1, 0, 3), nullptr, "[a|]c"},
      {fkField, u"a[bc]de", MakeParFragment(0, 1, 3), u"x", "axde"},
      {fkField, u"a[bc]de", MakeParFragment(0, 1, 3), u"x", "a[x]de", ifCorrects},
      {fkField, u"a[bc]de", MakeParFragment(0, 2, 3), u"xy", "a[bxy]de"},
      {fkField, u"a[bc]de", MakeParFragment(0, 0, 1), u"x", "x[bc]de"},
      {fkBookmark, u"a[bc]de", MakeParFragment(0, 1, 3), u"x", "a[x]de"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(WideToUtf8(c.Before) + " to " + c.After);
    TTestDoc doc;
    Build(doc, c.Kind, c.Before);
    const std::string before = DumpState(doc);
    if (c.Text)
      doc.Do.ReplaceText(c.Range, c.Text, c.Flags);
    else
      doc.Do.DeleteText(c.Range);
    EXPECT_EQ(Shown(doc), c.After);
    EXPECT_EQ(FindFault(doc), "");
    // One Undo has to be enough, so the marks and the text must change in the same step.
    doc.Undo();
    EXPECT_EQ(DumpState(doc), before);
  }
}

// "<" is Backspace. Each case begins with a selection, or a caret.
TEST(FieldMarks, StayWithTheirTextWhileItIsWritten) {
  // What came before decides on which side of a mark a key lands. At 4 in "a[bcd]e" typing goes
  // behind the "]", but after two Backspaces, which take d and c, it stays inside: "a[bxy]e". From
  // 5, Backspace takes the e and the caret comes to 4 from outside: "a[bcd]xy". A link typed over
  // at the end of its paragraph lets go at the space, "a[b x] y", but holds on if " e" follows it.
  const struct {
    TFieldKind Kind;
    const char16_t* Before;
    TFragment Range;
    const char16_t* Typed;
    const char* After;
    // A prompt is replaced whole by the first letter typed in it. Typing behind it, at 4, leaves
    // it alone, and a paragraph end at 2 only splits its text.
    bool Prompt = false;
  } cases[] = {
      {fkBookmark, u"a[b cd]e", MakeParFragment(0, 3, 5), u"x yz", "a[b x yz]e"},
      {fkBookmark, u"a[bc]", MakeParFragment(0, 1, 3), u"x yz", "a[x yz]"},
      {fkBookmark, u"a[bcd]e", MakeCaretFragment(0, 4), u"<<xy", "a[bxy]e"},
      {fkBookmark, u"a[bcd]e", MakeCaretFragment(0, 4), u"xy", "a[bcd]xye"},
      {fkBookmark, u"a[bcd]e", MakeCaretFragment(0, 5), u"<xy", "a[bcd]xy"},
      {fkField, u"a[b cd] e", MakeParFragment(0, 3, 5), u"x y", "a[b x y] e"},
      {fkField, u"a[b cd]", MakeParFragment(0, 3, 5), u"x y", "a[b x] y"},
      {fkField, u"a[bcd]e", MakeCaretFragment(0, 2), u"<xy", "a[xycd]e"},
      // The space behind them is typed over, too.
      {fkBookmark, u"a[b cd] e", MakeParFragment(0, 3, 6), u"xy z", "a[b xy] ze"},
      {fkBookmark, u"a[bc] d", MakeParFragment(0, 1, 4), u"xy z", "a[xy] zd"},
      {fkBookmark, u"a[bc]d", MakeCaretFragment(0, 3), u"<<xy", "a[xy]d"},
      // A paragraph in front of theirs is written first, and then parted from it.
      {fkBookmark, u"[bc]d", MakeCaretFragment(0, 0), u"xy<z\r", "xz|[bc]d"},
      {fkBookmark, u"[bc]d", MakeCaretFragment(0, 0), u"x\ry\r", "x|y|[bc]d"},
      {fkBookmark, u"a[]b", MakeCaretFragment(0, 1), u"x\r", "ax|[]b"},
      {fkBookmark, u"[bc]d", MakeCaretFragment(0, 1), u"x\r", "[bx|c]d"},
      {fkField, u"a[bcd]e", MakeCaretFragment(0, 2), u"xy", "axye", true},
      {fkField, u"a[bcd]e", MakeParFragment(0, 1, 2), u"xy", "axye", true},
      {fkField, u"a[bcd]e", MakeCaretFragment(0, 4), u"xy", "a[bcd]xye", true},
      {fkField, u"a[bcd]e", MakeCaretFragment(0, 2), u"\r", "a[b|cd]e", true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(WideToUtf8(c.Before) + " to " + c.After);
    TTestDoc doc;
    TField* field = Build(doc, c.Kind, c.Before);
    // Build made an ftStyleRef, but these rows are about links. This and the next line are plain
    // assignments that UndoAll cannot take back, so they come before the state is dumped.
    if (c.Kind == fkField && !c.Prompt) field->Type = ftHyperlink;
    if (c.Prompt) field->Type = 0, field->Code = u"MACROBUTTON NoMacro bcd";
    const std::string before = DumpState(doc);
    doc.SetCaretAt(c.Range.Start.Par, c.Range.Start.Offset);
    if (!IsFragmentEmpty(c.Range)) doc.Select(c.Range);
    for (const char16_t& key : std::u16string_view(c.Typed)) {
      // Takes the character in front of the caret, so no row may have a "<" where the caret is at
      // offset 0.
      if (key == u'<')
        doc.Do.DeleteText(MakeCharFragment(doc.Caret.Par, doc.Caret.Offset - 1));
      else
        Type(doc, {&key, 1});
    }
    EXPECT_EQ(Shown(doc), c.After);
    EXPECT_EQ(FindFault(doc), "");
    doc.UndoAll();
    EXPECT_EQ(DumpState(doc), before);
  }
}

TEST(FieldMarks, HoldWhatIsTypedOverTheirTextCharacterByCharacter) {
  struct TOvertyping : TPictureWindow {
    using TPictureWindow::TPictureWindow;
    bool IsOvertyping() const override { return true; }
  };
  for (const TFieldKind kind : {fkField, fkBookmark}) {
    TTestDoc doc;
    Build(doc, kind, u"a[bc]de");
    const TOvertyping window(doc, 100, 100);
    doc.SetCaretAt(0, 1);
    // x and y take the places of b and c between the marks; z comes to offset 3, behind them, and
    // replaces d. Had "bc" been selected and replaced at once, an fkField would have gone with it.
    for (const std::u16string_view letter : {u"x", u"y", u"z"}) doc.Do.TypeText(letter, ifOvertype);
    EXPECT_EQ(Shown(doc), "a[xy]ze");
    EXPECT_EQ(FindFault(doc), "");
  }
}

TEST(FieldMarks, StayRoundSortedParagraphs) {
  TTestDoc doc;
  Build(doc, fkBookmark, u"[c|b|a]");
  doc.SelectStory();
  // Build put the "]" before the last paragraph end; after sorting the whole story it stands
  // behind that end, and the bookmark holds three whole paragraphs.
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Shown(doc), "[a|b|c|]");
}

// References lead to the words that begin it.
TEST(FieldMarks, ABookmarkKeepsItsBeginningWhereItsParagraphsPart) {
  // Negative steps go up. The inner function copies par and steps because it runs after this call
  // has returned.
  const auto move = [](int par, int steps) {
    return [=](TTestDoc& doc) {
      doc.SetCaretAt(par, 0);
      for (int i = 0; i < std::abs(steps); i++) doc.Do.MoveParagraphs(steps < 0);
    };
  };
  // "before" counts the paragraphs as they stand before the move: 0 is the top, and 5 in a text of
  // five is behind the last. The block {3, 4} includes both its ends.
  const auto moveTo = [](TParBlock pars, int before) {
    return [=](TTestDoc& doc) { doc.Do.Run(daMoveParagraphs, [&] { MoveParBlocks(doc, {pars}, before); }); };
  };
  const auto sort = [](int first, int last) {
    return [=](TTestDoc& doc) {
      doc.Select({{first, 0}, doc.GetParEndPos(last)});
      doc.Do.SortParagraphs(false);
    };
  };
  // The bookmark goes where its first paragraph goes. If b still comes after a, the marks span
  // what lies between, "x|[a|y|b]"; once b stands in front of a, they shrink to "x|b|[a]|y". When
  // "[c|a]|b" is sorted it is c that began it, so c alone keeps the marks.
  const struct {
    const char16_t* Before;
    std::function<void(TTestDoc&)> Change;
    const char* After;
  } cases[] = {
      {u"x|[a|b]|y", move(2, -1), "x|b|[a]|y"},
      {u"x|[a|b]|y", move(2, -2), "b|x|[a]|y"},
      {u"x|[a|b]|y", move(1, 1), "x|b|[a]|y"},
      {u"x|[a|b]|y", move(2, 1), "x|[a|y|b]"},
      {u"x|[a|b|c]|y", moveTo({3, 4}, 0), "c|y|x|[a|b]"},
      {u"x|[a|b|c]|y", moveTo({1, 1}, 5), "x|b|c|y|[a]"},
      {u"d|[c|a]|b", sort(0, 3), "a|b|[c]|d"},
      {u"[c|a]|b", sort(0, 2), "a|b|[c]"},
  };
  for (const auto& [before, change, after] : cases) {
    SCOPED_TRACE(WideToUtf8(before) + " to " + after);
    TTestDoc doc;
    Build(doc, fkBookmark, before);
    const std::string state = DumpState(doc);
    change(doc);
    EXPECT_EQ(Shown(doc), after);
    EXPECT_EQ(FindFault(doc), "");
    doc.UndoAll();
    EXPECT_EQ(DumpState(doc), state);
  }
}

TEST(FieldMarks, ABookmarkWhosePagesTheIndexNamesStaysRoundItsParagraphs) {
  TTestDoc doc;
  Build(doc, fkBookmark, u"[a|b]|y");
  // Build gives its fields the code "code", which is the bookmark's name here, and \r refers to
  // it. Without such an entry, moving b up would leave the marks round a alone. The entry itself
  // shows as "[]".
  doc.InsertFieldMarks(*doc.NewField(fkField, ftXE, u"XE y \\r code"), MakeCaretFragment(2, 0));
  doc.SetCaretAt(1, 0);
  doc.Do.MoveParagraphs(true);
  EXPECT_EQ(Shown(doc), "[b|a|][]y");
}

TEST(FieldMarks, NotesFollowTheirReferences) {
  TTestDoc doc;
  TDocBuilder(doc).Text(u"a").Note(u"un").Note(u"fin", true).Par().Text(u"b").Note(u"deux").Par().Par(u"c");
  doc.Do.MoveParagraphs(false);
  EXPECT_EQ(Text(doc, stFootnotes), u"\x10 deux|\x10 un|");
  // The first paragraph has moved down, so this is "a" with its two references, three characters
  // in all: a footnote and the only endnote go with them.
  doc.Do.DeleteText(MakeFragment(1, 0, 1, 3));
  EXPECT_EQ(Text(doc, stFootnotes), u"\x10 deux|");
  EXPECT_EQ(Text(doc, stEndnotes), u"");
  EXPECT_EQ(FindFault(doc), "");
}

TEST(FieldMarks, ALinkThatShowsItsAddressFollowsItsText) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Field(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"", u"a.fr")
      .Field(fkField, ftHyperlink, u"HYPERLINK \"b.fr\"", u"ici")
      .Par();
  doc.UpdateFieldIndex();
  const TField *address = doc.Fields[0], *named = doc.Fields[1];
  // "ici" does not show the address, so its code must stay. The next edit turns "a.fr" into
  // "a.be#haut", and what follows the "#" goes into the \l switch.
  doc.Do.ReplaceText(MakeParFragment(0, 5, 6), u"x");
  doc.Do.ReplaceText(MakeParFragment(0, 2, 4), u"be#haut");
  EXPECT_EQ(address->Code, u"HYPERLINK \"a.be\" \\l \"haut\"");
  EXPECT_EQ(named->Code, u"HYPERLINK \"b.fr\"");
  doc.Undo();
  EXPECT_EQ(address->Code, u"HYPERLINK \"a.fr\"");
}

TEST(FieldMarks, WhatIsCorrectedInALinkLooksLikeIt) {
  const TCharFormat look{{cpUnderline, ulSingle}, {cpColor, 0xFF0000}};
  for (const auto& [text, code] :
       {std::pair{u"notre aide", u"HYPERLINK \"http://a.fr/\""}, {u"http://a.fr/", u"HYPERLINK \"http://a.fr/\""}}) {
    const int32_t length = static_cast<int32_t>(std::u16string_view(text).size());
    for (const int32_t erased : {0, length - 1, length}) {  // the first letter, the last one, none
      TTestDoc doc;
      TDocBuilder builder(doc);
      builder.Text(u"Voir ");
      const TField* link = builder.Begin(fkField, ftHyperlink, code);
      // The look is reset before " demain", so that any colour found behind the link must have
      // spread from it.
      builder.Format(look).Text(text).End(link).Format(DefaultCharFormat()).Par(u" demain");
      // "Voir " has 5 characters. With erased equal to length, the caret is at the end of the link
      // and nothing is deleted.
      doc.SetCaretAt(0, 5 + erased);
      if (erased < length) doc.Do.DeleteText(MakeParFragment(0, 5 + erased, 6 + erased));
      for (const char16_t* letter : {u"x", u"y"}) doc.Do.TypeText(letter);
      const TFragment range = doc.GetFieldRange(*link);
      const TCharFormat common = doc.GetCommonCharFormat(TCompoundFragment(range));
      EXPECT_EQ(common[cpUnderline], ulSingle) << erased;
      EXPECT_EQ(common[cpColor], 0xFF0000) << erased;
      EXPECT_EQ(doc.Pars[0]->GetPlainFormat(range.End.Offset + 1)[cpColor], DefaultCharFormat()[cpColor]);
    }
  }
}

TEST(Fields, OfEveryTypeThatCanBeInsertedGetAResult) {
  int types = 0;
  for (int type = 0; type < int{TFieldTypes().size()}; type++) {
    TTestDoc doc;
    doc.EnsureBuiltinStyle(siNormal);
    TDocBuilder build(doc);
    // The bookmark has the name of a style, so one argument serves page, note and style
    // references. It holds a note for the note reference to find.
    const TField* target = build.Begin(fkBookmark, 0, u"Normal");
    build.Text(u"un").Note(u"note").End(target).Par().Par();
    doc.SetCaretAt(1, 0);
    const bool refers = type == ftPageRef || type == ftNoteRef || type == ftStyleRef;
    const TField* field = doc.Do.InsertField(type, refers ? u"Normal" : u"");
    // A type that cannot be updated has no result to check; the count makes sure that some types
    // were checked.
    if (!CanUpdateField(*field)) continue;
    types++;
    const std::u16string result = doc.GetText(doc.GetFieldRange(*field));
    EXPECT_TRUE(result != u"?" && result != u"a") << type;
  }
  EXPECT_GT(types, 0);
}

TEST(Fields, ComeWithTheirResultsAndAreBroughtUpToDate) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un  deux");
  doc.SetCaretAt(0, 3);
  TField* field = doc.Do.InsertField(ftNumWords);
  // The field goes between the two spaces and counts as a word itself, so with "un" and "deux"
  // there are 3.
  EXPECT_EQ(Shown(doc), "un [3] deux");
  EXPECT_EQ(doc.Caret, (TDocPos{0, 4}));
  doc.Undo();
  EXPECT_EQ(Shown(doc), "un  deux");
  // The pointer is used again below, so the field must still be the same object after Undo and
  // Redo.
  doc.Redo();

  doc.Props.Title = u"Essai";
  doc.Do.ChangeFieldProps({field}, ftTitle, {u"\\* Upper"});
  EXPECT_EQ(Shown(doc), "un [ESSAI] deux");
  doc.Do.UpdateFields(doc.GetMainTextRange());
  // An update that finds the same result must not count as a change.
  EXPECT_FALSE(doc.StateFlags[sfActionChanged]);
  doc.Do.ReplaceText(MakeCaretFragment(0, 5), u"\t\r", ifCorrects);  // no plain one any more
  doc.Props.Title = u"Neuf";
  // The paragraphs are now "un ES\t" and "SAI deux", and the caret is behind the d. The update
  // makes them one again and keeps the caret behind that letter: "un NEUF d" has 9 characters.
  doc.SetCaretAt(1, 5);
  UpdateFieldsOnRequest(doc, doc.GetMainTextRange(), ftTitle);
  EXPECT_EQ(Shown(doc), "un [NEUF] deux");
  EXPECT_EQ(doc.Caret, (TDocPos{0, 9}));
}

TEST(Fields, FollowABookmarkToItsNewName) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"a");
  doc.Do.InsertBookmark(u"vin");
  std::vector<const TField*> fields;
  // Names match as whole words and whatever their case: "VIN" changes within its quotes, vinaigre
  // stays. In XE the first vin is the text of the entry, and only the one behind \r is a name; in
  // TOC it is the one behind \b.
  const std::pair<TFieldType, const char16_t*> codes[] = {{ftPageRef, u"vin \\h"},
                                                          {ftRef, u"\"VIN\""},
                                                          {ftRef, u"vinaigre"},
                                                          {ftXE, u"vin \\r vin"},
                                                          {ftToc, u"\\o \\b vin"}};
  for (const auto& [type, code] : codes) fields.push_back(doc.Do.InsertField(type, code));
  doc.Do.EditField(*doc.FindBookmark(u"vin"), u"cidre");
  std::u16string now;
  for (const TField* field : fields) now += field->Code + u"|";
  EXPECT_EQ(now, u"PAGEREF cidre \\h|REF \"cidre\"|REF vinaigre|XE vin \\r cidre|TOC \\o \\b cidre|");
}

// Nobody sees it: were it to span both, neither could be moved, and a reference could name the wrong one.
TEST(Fields, TheTargetOfAReferenceStaysWithTheBeginningOfAPartedParagraph) {
  // The text parts behind "Les faits", 9 characters, which leaves " la suite", 9 more. The
  // bookmark whose name begins with "_" ends with the first paragraph, at {0, 9}; the other
  // reaches over both, to {1, 9}.
  for (const auto& [name, end] : {std::pair(u"_Ref1", TDocPos{0, 9}), {u"faits", TDocPos{1, 9}}}) {
    TTestDoc doc;
    TDocBuilder(doc).Field(fkBookmark, 0, name, u"Les faits la suite").Par();
    doc.SetCaretAt(0, 9);
    doc.Do.TypeText(u"\r");
    EXPECT_EQ(doc.GetFieldRange(*doc.FindBookmark(name)), (TFragment{{0, 0}, end})) << WideToUtf8(name);
  }
}

TEST(Fields, ARangeIsProtectedOnceAndABookmarkTakesItsNameFromAnother) {
  TTestDoc doc;
  TDocBuilder(doc).Field(fkBookmark, 0, u"a", u"un").Field(fkBookmark, 0, u"b", u"deux").Par();
  doc.Select(MakeParFragment(0, 1, 3));
  doc.Do.ProtectSelection();
  doc.Do.ProtectSelection();
  doc.Do.EditField(*doc.FindBookmark(u"b"), u"A");
  // "A" and "a" are the same name, so the first bookmark is gone. The two pairs left cross each
  // other: the first "]" ends the protected "nd", the second the bookmark on "deux". Protecting
  // twice added no third pair.
  EXPECT_EQ(Shown(doc), "u[n[d]eux]");
  EXPECT_EQ(doc.FindBookmark(u"b"), nullptr);
  EXPECT_EQ(doc.ProtectedRanges, TCompoundFragment(MakeParFragment(0, 1, 3)));
}

TEST(Fields, AnAmountTypedOverAFormulaTakesItsPlace) {  // but a caption's number stays one
  for (const auto& [code, stays] : {std::pair(u"=SUM(ABOVE)", false), {u"SEQ Figure", true}}) {
    TTestDoc doc;
    TDocBuilder(doc).Field(fkField, 0, code, u"0,00").Par();
    doc.Select(MakeParFragment(0, 0, 4));
    for (const char16_t* letter : {u"2", u"5"}) doc.Do.TypeText(letter);
    EXPECT_EQ(Shown(doc), stays ? "[25]" : "25");
  }
}

// In other programs it would show an error.
TEST(Fields, ACorrectedReferenceWithoutATargetIsText) {
  for (const char16_t* target : {u"a", u"b"}) {
    TTestDoc doc;
    TDocBuilder(doc)
        .Field(fkBookmark, 0, u"a", u"Figure 2")
        .Par()
        .Field(fkField, ftRef, u"REF " + std::u16string(target), u"Figure 1")
        .Par();
    doc.Select(MakeParFragment(1, 0, 8));
    for (const char16_t letter : std::u16string_view(u"Figure 35")) doc.Do.TypeText({&letter, 1});
    // The bookmark's paragraph comes first, so only the ending is compared. A field that had
    // stayed would end in "]" and fail the case of b.
    EXPECT_TRUE(Shown(doc).ends_with(target[0] == u'a' ? "[Figure 35]" : "Figure 35")) << Shown(doc);
  }
}

// Every page writes its own number into the header, without a step in the history.
TEST(Fields, AHeaderIsUndoneWhicheverPageItShows) {
  TTestDoc doc;
  TDocBuilder(doc).Pars(12, u"x", {{ppPageBreakBefore, 1}}).HeaderFooter(hsHeader, u" suite");
  doc.ToggleHeaderFooterEditing();
  doc.Do.InsertField(ftPage);
  doc.SetCaretAt(doc.Caret.Par, 7);
  doc.Do.TypeText(u"!");
  const TField& header = *doc.EditedField;
  doc.ToggleHeaderFooterEditing();
  // The "!" was typed behind "1 suite", at offset 7. The last page then writes "12", which moves
  // it to 8, and Undo has to find it there.
  doc.Paginate(0, 11);
  ASSERT_EQ(doc.GetText(doc.GetFieldRange(header), stPlain), u"12 suite! ");
  doc.Undo();
  // The number is left out, as it depends on the page that wrote the header last.
  EXPECT_TRUE(doc.GetText(doc.GetFieldRange(header), stPlain).ends_with(u" suite "));
  EXPECT_EQ(doc.GetStory(doc.Caret.Par), stMainText);
}

// The header grows and pushes the text down: the page ends with another word, and so does the field before the caret.
TEST(Fields, InAHeaderTheCaretStaysBehindWhatWasTyped) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder text(doc);
  // The lengths run 1, 8, 15, 22, 29, 6 and so on, and repeat only after 30 paragraphs, so a page
  // break that moves by one paragraph finds a word of another length.
  for (size_t i = 0; i < 150; i++) text.Par(std::u16string(1 + i * 7 % 30, u'a'));
  doc.ToggleHeaderFooterEditing();
  const auto end = [&] { return TDocPos{doc.Caret.Par, doc.GetParLength(doc.Caret.Par) - 1}; };
  doc.Do.InsertField(ftPage);
  doc.Do.InsertField(ftStyleRef, u"Normal \\l");
  const TField* last = doc.Do.InsertField(ftStyleRef, u"Normal \\l");
  std::set<size_t> lengths;
  for (const char16_t c : std::u16string_view(u"a\v\v\v\v\v\vb\v\vc")) {
    doc.Do.TypeText({&c, 1});
    ASSERT_TRUE(doc.EditedField);
    ASSERT_EQ(doc.Caret, end());
    lengths.insert(doc.GetText(doc.GetFieldRange(*last)).size());
  }
  // If the last field had kept its length, the checks of the caret would prove little.
  EXPECT_GT(lengths.size(), 3u);
  for (const int page : {1, 2, 0}) {
    doc.EnterHeaderFooterEditing(doc.EditedField, page);
    for (int i = 0; i < 8; i++) {
      if (i < 4)
        doc.Undo();
      else
        doc.Redo();
      ASSERT_EQ(doc.Caret, end());
      // The page field was inserted first and page counts from 0, so the header of page 2 must
      // begin with "3".
      EXPECT_EQ(doc.Pars[doc.Caret.Par]->GetChar(0), u'1' + page);
    }
  }
}

TEST(Fields, ProtectedTextIsStripedOnTheScreen) {
  TTestDoc doc;
  // Only spaces lie between the letters, so a pixel there that is not white belongs to the
  // stripes.
  TDocBuilder(doc).Par(u"a                    b");
  TPictureWindow window(doc, 1000, 700);
  doc.Repaint();
  const auto tinted = [&] {
    // The colour of the selection would be counted, too.
    doc.ClearSelection();
    const POINT line = doc.GetLineOrigin(*doc.Pars[0]->Lines[0]);
    int count = 0;
    // Twelve pixels of one row are looked at, and 4 of them tinted means one in three.
    for (int x = 20; x < 32; x++) count += PixelAt(window.Picture, line.x + x, line.y + 5) != 0xFFFFFF;
    return count;
  };
  doc.Select(MakeParFragment(0, 1, 21));
  doc.Do.ProtectSelection();
  EXPECT_EQ(tinted(), 4);
  doc.Undo();
  EXPECT_EQ(tinted(), 0);
}

// A text that becomes one long paragraph is joined in pieces: each field still holds what it held.
TEST(FieldMarks, JoiningManyParagraphsKeepsTheFields) {
  TUndoneDoc doc;
  TDocBuilder text(doc);
  // A paragraph has 181 characters and twice the digits of its number, which makes over 22,000
  // when they are joined.
  const std::u16string words(90, u'm');
  std::vector<std::pair<const TField*, std::u16string>> fields;
  for (int i = 0; i < 120; i++) {
    const std::u16string number = Utf8ToWide(std::to_string(i));
    text.Field(fkBookmark, 0, u"a" + number, words + number).Text(u" ");
    // This bookmark ends right before the paragraph end, and the next paragraph begins with
    // another, so whatever joins the two must fall between their marks.
    text.Field(fkField, ftPageRef, u"PAGEREF a" + number, number).Field(fkBookmark, 0, u"b" + number, words).Par();
  }
  text.Par(u"Fin");
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) fields.emplace_back(field, doc.GetText(doc.GetFieldRange(*field)));
  doc.MarkPars(0, 119);
  doc.Act([&] { doc.Do.JoinParagraphs(); });
  EXPECT_EQ(doc.StoryCounts[stMainText], 2);
  for (const auto& [field, held] : fields) EXPECT_EQ(doc.GetText(doc.GetFieldRange(*field)), held);
}

TEST(FieldMarks, AnAnswerTakesThePlaceOfTheBlanksInItsField) {
  // Three blanks stand at offsets 1 to 3, so the caret is tried in front of, between and behind
  // them. The "?" is the substitute for readers without Unicode and adds no text.
  for (const std::string blanks : {R"(\u8194 ?\u8194 ?\u8194 ?)", ""}) {
    for (int32_t caret = 1; caret <= 4; caret++) {
      TTestDoc doc;
      ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 :{\*\bkmkstart Nom}{\field{\*\fldinst FORMTEXT}{\fldrslt )" + blanks +
                                R"(}}{\*\bkmkend Nom};\par})"));
      const std::string before = Shown(doc);
      doc.SetCaretAt(0, caret);
      for (const char16_t* text : {u"L", u"u", u" ", u"x"}) doc.Do.TypeText(text);
      // The outer marks are the bookmark, the inner ones the form field. The first letter clears
      // the blanks, and the others, the space included, are added to it.
      EXPECT_EQ(Shown(doc), ":[[Lu x]];") << caret;
      doc.UndoAll();
      EXPECT_EQ(Shown(doc), before);
    }
  }
}
