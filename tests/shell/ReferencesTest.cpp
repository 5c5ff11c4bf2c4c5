// The commands of notes, fields, contents, index, addresses and envelopes, with their dialogs.
#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/pages/Envelopes.h"
#include "formats/addresses/AddressBooks.h"
#include "formats/addresses/EnvelopeStyles.h"
#include "formats/paste/Copy.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Printing.h"
#include "tests/helpers/PrintServer.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/addresses/AddressDialogs.h"

namespace {

constexpr KeyModifiers Alt = KeyModifiers::Alt;

// Every test opens a small RTF text, puts the caret or selection somewhere, runs a command through
// the command table and then looks at the document. Dialogs are worked by keys queued before the
// command starts, while TAnswers supplies the replies to message boxes and keeps their texts in
// Asked. LastChoices and EnvelopeOptions outlive a document, so the tests that change them put
// them back.
class ReferencesTest : public ShellTest {
 protected:
  // The text is RTF set inside a group that already defines Normal as s0 and heading 1 as s1. A
  // backslash of a field code must therefore be doubled, even in a raw string. The file name is
  // the same on each call.
  TDoc& Open(const std::string& text) {
    EXPECT_TRUE(Documents.OpenFile(
        WriteFile("these.rtf", R"({\rtf1\ansi{\stylesheet{\s0 Normal;}{\s1 heading 1;}})" + text + "}")));
    return *ActiveDocument();
  }
  using TStep = std::function<void()>;
  // The steps are handed over before the dialog exists, as a modal dialog keeps the caller waiting
  // until it is closed. The last step has to close it.
  void Expect(std::vector<TStep> steps) {
    for (TStep& step : steps) User.Later(std::move(step));
  }
  void Run(int command, std::vector<TStep> steps = {}) {
    Expect(std::move(steps));
    EXPECT_TRUE(ExecuteCommand(command)) << command;
  }
  // Only builds the step; the key is pressed when User comes to it.
  TStep Key(int key, KeyModifiers modifiers = KeyModifiers::None) {
    return [this, key, modifiers] { User.Key(key, modifiers); };
  }
  TStep Type(std::u16string text) {
    return [this, text] { User.Type(text); };
  }
  static TList<TField*> All(TDoc& doc, TFieldType type) {
    // Looks in the main text alone, so fields in headers or notes are not counted.
    return doc.CollectFields(doc.GetMainTextRange(), fkField, type);
  }
  // The length of a paragraph includes its mark, which is left off here: "Un" has length 3 and
  // gives the range 0 to 2.
  static std::u16string ParText(TDoc& doc, int par) {
    return doc.GetText(MakeParFragment(par, 0, doc.GetParLength(par) - 1));
  }
};

TEST_F(ReferencesTest, CommandsActOnTheTableAtTheCaret) {
  TDoc& doc = Open(R"(\s1 Un\par\pard Texte\par)");
  Run(cmInsertToc, {Key(VK_RETURN)});
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  {
    // No keeps the first table and adds another. The block ends these answers before the next ones
    // are set up.
    const TAnswers second({mrNo});
    Run(cmInsertToc, {Key('T', Alt), Key(VK_RETURN)});
  }
  LastChoices.TocField = TLastChoices().TocField;
  const TField* first = All(doc, ftToc)[0];
  // Looked up afresh each time, since rebuilding or editing a table may replace its paragraphs.
  const auto toSecond = [&] { doc.SetCaretAt(doc.GetFieldRange(*All(doc, ftToc)[1]).Start.Par, 0); };
  toSecond();
  EXPECT_EQ(ParText(doc, doc.Caret.Par), u"Un\t1");
  Run(cmRebuildToc);
  toSecond();
  // Alt+P takes the page numbers away: the entry goes from "Un", tab, "1" to "Un" alone. With no
  // numbers left in the table at the caret, updating its pages is disabled.
  Run(cmEditToc, {Key('P', Alt), Key(VK_RETURN)});
  toSecond();
  EXPECT_EQ(ParText(doc, doc.Caret.Par), u"Un");
  EXPECT_FALSE(IsCommandEnabled(cmUpdateTocPages));
  ASSERT_EQ(All(doc, ftToc).Count(), 2);

  const TAnswers yes({mrYes});
  Run(cmDeleteToc);
  ASSERT_EQ(All(doc, ftToc).Count(), 1);
  // Compares the pointer, to prove that the table at the caret went and not merely one of the two.
  EXPECT_EQ(All(doc, ftToc)[0], first);
  EXPECT_NE(doc.FindBookmark(u"Un"), nullptr) << "the first table leads there";
  doc.Undo();
  EXPECT_EQ(All(doc, ftToc).Count(), 2);
}

TEST_F(ReferencesTest, ATableOfFiguresStandsBehindTheContents) {
  TDoc& doc = Open(R"(\par\s1 Un\par\pard Texte\par)");
  // The dialog starts from this code, so the first table lists Normal paragraphs and does not
  // count as the contents. The next insertion therefore adds a table without asking, and only the
  // third finds contents to replace.
  LastChoices.TocField = "TOC \\h \\t \"Normal,1\"";
  Run(cmInsertToc, {Key(VK_RETURN)});
  LastChoices.TocField = TLastChoices().TocField;
  Run(cmInsertToc, {Key(VK_RETURN)});  // from the line behind the first one, where the caret was left
  EXPECT_EQ(All(doc, ftToc).Count(), 2);
  const TAnswers replace({mrYes});
  Run(cmInsertToc, {Key(VK_RETURN)});
  EXPECT_EQ(All(doc, ftToc).Count(), 2);
  LastChoices.TocField = TLastChoices().TocField;
}

TEST_F(ReferencesTest, TheContentsAreReplacedWithTheirOwnSettings) {
  TDoc& doc = Open(R"(Table des mati\'e8res\par{\field{\*\fldinst TOC \\o "1-2"}{\fldrslt Un\tab 1\par}}\pard )"
                   R"({\field{\*\fldinst TOC \\c "Figure"}{\fldrslt Figure 1\tab 1\par}}\pard\s1 Un\par)");
  // Paragraph 0 is the title, 1 the contents and 2 the table of figures, so the caret stands in
  // the table that must not be taken for the contents.
  doc.SetCaretAt(2, 0);
  const TAnswers replace({mrYes});
  Run(cmInsertToc, {Key(VK_RETURN)});
  EXPECT_EQ(ParText(doc, 1), u"Un\t1");  // the title stands in front of it
  // The settings of the replaced table, levels 1 to 2, must not become the choice for the next new
  // one.
  EXPECT_EQ(LastChoices.TocField, TLastChoices().TocField);
}

TEST_F(ReferencesTest, WordsAreMarkedAndIndexed) {
  TDoc& doc = Open(R"(Le chat dort.\par Un chat\par Fin\par)");
  // Used in this order: Ok for the number of entries added, Cancel for the first question about
  // replacing the index, Yes for the second.
  TAnswers answers({mrOk, mrCancel, mrYes});
  doc.SetCaretAt(0, 4);
  // The caret is inside "chat" with nothing selected, so the word around it is taken. Alt+T marks
  // it wherever it occurs, here in paragraphs 0 and 1, hence the 2 in the message.
  Run(cmNewIndexEntry, {Key('S', Alt), Type(u"noir"), Key('T', Alt)});
  EXPECT_EQ(answers.Asked.at(0), "Nouvelles entrées ajoutées : 2");
  doc.SetCaretAt(2, 0);
  Run(cmInsertIndex, {Key('L', Alt), Key('D', Alt), Key(VK_RETURN)});
  LastChoices.INDEX_Instr = TLastChoices().INDEX_Instr;
  EXPECT_EQ(ParText(doc, 4), u"noir\t1");
  doc.SetCaretAt(0, 0);
  // No keys are queued, because Cancel must end the command before its dialog opens. The caret
  // stays at the start of the text.
  Run(cmInsertIndex);  // given up
  EXPECT_EQ(doc.Caret, TDocPos());
  // The index is replaced, not doubled, and the same Alt+D now turns the tab before the page
  // number into a comma.
  Run(cmInsertIndex, {Key('D', Alt), Key(VK_RETURN)});
  EXPECT_EQ(All(doc, ftIndex).Count(), 1);
  EXPECT_EQ(ParText(doc, 4), u"noir, 1");
}

TEST_F(ReferencesTest, EachSelectedWordHasAnEntryOfItsOwn) {
  TDoc& doc = Open(R"(phare:\tab feu\par quai\par  \par rame et quai\par)");
  const TAnswers answers({mrOk});
  // The colon of the text is escaped because a bare one divides an entry from its subentry, and
  // the tab becomes a space. The selected blank gives no entry of its own, but typed text goes to
  // all four ranges. With Alt+T the "quai" at the end of the last paragraph is marked too, which
  // adds a fourth entry.
  const std::pair<std::vector<TStep>, std::u16string> cases[] = {
      {{Key(VK_RETURN)}, u"phare\\: feu|quai|rame|"},
      {{Key('S', Alt), Type(u"mer"), Key('G', Alt), Key(VK_RETURN)}, u"phare\\: feu:mer+|quai:mer+|rame:mer+|"},
      {{Type(u"port"), Key(VK_RETURN)}, u"port|port|port|port|"},
      {{Key('T', Alt)}, u"phare\\: feu|quai|rame|quai|"},
  };
  for (const auto& [steps, entries] : cases) {
    doc.Select(0, 0, 0, 10);
    for (const TFragment& range : {MakeParFragment(1, 0, 4), MakeParFragment(2, 0, 1), MakeParFragment(3, 0, 4)})
      doc.Selection.Add(range);
    Run(cmNewIndexEntry, steps);
    // The loop below walks doc.Fields directly and expects the entries in the order of the text,
    // so the index is brought up to date first.
    doc.UpdateFieldIndex();
    std::u16string found;
    for (const TField* field : doc.Fields) {
      const TXEOptions entry = ParseXEField(field->Code);
      found += entry.Text + (entry.Bold ? u"+|" : u"|");
    }
    EXPECT_EQ(found, entries);
    // One undo has to take back all entries of the case, or the next one would find them in its
    // text.
    doc.Undo();
  }
}

TEST_F(ReferencesTest, EachSelectedCellHasAnEntryOfItsOwn) {
  TDoc& doc =
      Open(R"(\trowd\cellx900\cellx1800\cellx2700\intbl Jean Moulin\cell\cell Lyon\par Nice\cell\row\pard Fin\par)");
  // Column 5 takes in the cell mark behind "Nice". The empty second cell gives no entry, and the
  // two paragraphs of the third give one each.
  doc.Select(0, 0, 3, 5);
  Run(cmNewIndexEntry, {Key(VK_RETURN)});
  std::u16string found;
  for (const TField* field : All(doc, ftXE)) found += ParseXEField(field->Code).Text + u"|";
  EXPECT_EQ(found, u"Jean Moulin|Lyon|Nice|");
  doc.Selection.Reset();
  // Paragraph 4 ends the table row, so "Fin" is paragraph 5. Without a selection the entry field
  // goes exactly where the caret is, even inside the word.
  doc.SetCaretAt(5, 1);
  Run(cmNewIndexEntry, {Key(VK_RETURN)});
  EXPECT_EQ(doc.GetFieldRange(*All(doc, ftXE).Last()).Start, (TDocPos{5, 1}));
}

TEST_F(ReferencesTest, AnEntryBeginsWithTheDropCapOfItsLineAndHasNoCommaAtItsEnd) {
  TDoc& doc = Open(R"(Quand l'aube,\par)");
  doc.Do.FormatDropCaps({}, {dpDropped, 2, 0, {}});
  // The selection begins behind the drop cap, at "uand l'aube,". The entry must still get its Q
  // and lose the comma.
  doc.Select(0, 1, 0, 13);
  Run(cmNewIndexEntry, {Key(VK_RETURN)});
  doc.UpdateFieldIndex();
  const auto entry = std::ranges::find_if(doc.Fields, [](const TField* field) { return field->IsField(ftXE); });
  ASSERT_NE(entry, doc.Fields.end());
  EXPECT_EQ(ParseXEField((*entry)->Code).Text, u"Quand l'aube");
}

TEST_F(ReferencesTest, NotesAreInsertedVisitedAndReferredTo) {
  TDoc& doc = Open(R"(Un deux trois\par)");
  doc.SetCaretAt(0, 7);
  Run(cmInsertFootnote);
  // The first call leaves the caret in the new note, and the second returns to the text. The mark
  // takes column 7, so the caret ends behind it at 8.
  Run(cmInsertFootnote);  // back
  EXPECT_EQ(doc.Caret, (TDocPos{0, 8}));
  doc.SetCaretAt(0, 2);
  // This note gets the mark "*" while numbering is set to start at 5, so the note already behind
  // "deux" becomes number 5. Both changes are one undo step.
  Run(cmNotesDialog, {Key('C', Alt), Type(u"5"), Key('R', Alt), Type(u"*"), Key(VK_RETURN)});
  EXPECT_EQ(ParText(doc, 1), u"* ");
  EXPECT_EQ(doc.Sections[0]->FootnoteOptions.StartAt, 5);
  doc.Undo();
  EXPECT_EQ(doc.Sections[0]->FootnoteOptions.StartAt, 1);
  doc.Redo();

  doc.SetCaretAt(0, 0);
  // Paragraphs 1 and 2 are the notes. Going back from a note puts the caret in front of its mark:
  // the second mark moved from column 7 to 8 when the first note went in at 2. Before the first
  // note there is none, so the second step stays where it is.
  const std::pair<int, TDocPos> way[] = {{cmGoToFootnote, {1, 2}},  // behind the number
                                         {cmPreviousFootnote, {1, 2}},
                                         {cmNextFootnote, {2, 2}},
                                         {cmGoToFootnote, {0, 8}},
                                         {cmPreviousFootnote, {0, 2}}};
  for (const auto& [command, place] : way) {
    Run(command);
    EXPECT_EQ(doc.Caret, place) << command;
  }

  doc.SetCaretAt(0, 0);
  // The keys lead to the second note, and its number 5 appears in front of "Un".
  std::vector<TStep> steps(5, Key(VK_DOWN));
  steps.insert(steps.end(), {Key(VK_TAB), Key(VK_DOWN), Key(VK_RETURN)});
  Run(cmInsertField, steps);
  EXPECT_TRUE(ParText(doc, 0).starts_with(u"5Un"));
  Run(cmEditField, {Key('H', Alt), Key(VK_RETURN)});
  ASSERT_EQ(doc.Bookmarks.Count(), 1);
  // Copied, because the name is still needed after the undo has removed the bookmark.
  const std::u16string name = doc.Bookmarks[0]->Code;
  EXPECT_EQ(All(doc, ftNoteRef)[0]->Code, u"NOTEREF " + name + u" \\h");
  doc.Undo();
  doc.Undo();
  EXPECT_EQ(doc.FindBookmark(name), nullptr);
}

TEST_F(ReferencesTest, FieldsAreUpdatedSelectedAndRemoved) {
  TDoc& doc = Open(R"({\field{\*\fldinst PAGE}{\fldrslt 77}} et {\field{\*\fldinst NUMPAGES}{\fldrslt 88}}\par)");
  // Only the field at the caret is updated: 77 becomes 1 and 88 stays.
  Run(cmUpdateField);
  EXPECT_EQ(ParText(doc, 0), u"1 et 88");
  // A selection without fields counts as none, so the whole text is updated.
  doc.Select(MakeParFragment(0, 2, 4));  // no field
  Run(cmUpdateFields);
  EXPECT_EQ(ParText(doc, 0), u"1 et 1");
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  Run(cmCopyField);
  EXPECT_FALSE(doc.HasSelection());
  Run(cmSelectField);
  EXPECT_EQ(doc.Selection[0], MakeCharFragment(0, 0));
  Run(cmFieldToText);
  EXPECT_TRUE(All(doc, ftPage).IsEmpty());
  doc.SelectStory();
  // The former page field is plain text by now and survives. The space in front of the deleted
  // field goes with it.
  Run(cmDeleteField);
  EXPECT_EQ(ParText(doc, 0), u"1 et");
}

TEST_F(ReferencesTest, WithAllSelectedTheContentsAreUpdatedToo) {
  TDoc& doc = Open(R"({\field{\*\fldinst TOC \\o "1-1"}{\fldrslt vide\par}}\pard\s1\outlinelevel0 Titre\par)");
  Run(cmSelectAll);
  Run(cmUpdateFields);
  EXPECT_EQ(ParText(doc, 0).substr(0, 5), u"Titre");
}

TEST_F(ReferencesTest, PagesCountWithWhatACollapsedHeadingHides) {
  TDoc& doc = Open(R"({\field{\*\fldinst PAGEREF Deux}{\fldrslt 9}}\par\pard\outlinelevel0 Un\par\pard texte\page\par)"
                   R"(\pard\outlinelevel0{\*\bkmkstart Deux}Deux{\*\bkmkend Deux}\par)");
  // Hides the paragraph holding the page break. The reference must still say 2, and the heading
  // must be collapsed again after the update.
  doc.ToggleCollapse(1);
  doc.SetCaretAt(0, 0);
  Run(cmUpdateFields);
  EXPECT_EQ(ParText(doc, 0), u"2");
  EXPECT_TRUE(doc.IsParHidden(2));
  EXPECT_EQ(doc.Caret.Par, 0);
}

TEST_F(ReferencesTest, TheLineAtTheCaretStaysWhereItIsWhileTheContentsAboveItGrow) {
  std::string lines;
  for (int i = 0; i < 90; i++) lines += "texte\\par ";
  TDoc& doc = Open(lines + R"(\s1 Un\par\pard )" + lines);
  Run(cmInsertToc, {Key(VK_RETURN)});
  // The entry in the contents reads "Un", tab and a number, so comparing with "Un" alone finds the
  // heading itself.
  int heading = 0;
  while (ParText(doc, heading) != u"Un") heading++;
  doc.SetCaretAt(heading, 2);
  doc.Do.TypeText(std::u16string(150, u'n'));  // its entry takes more lines
  // Puts the caret 200 below the top of the view. The growing contents push CaretY down, and
  // ScrollY has to follow by the same amount.
  doc.ScrollToY(doc.CaretY - 200);
  Run(cmUpdateFields);
  EXPECT_EQ(ParText(doc, doc.Caret.Par).size(), 152u);
  EXPECT_EQ(doc.CaretY - doc.ScrollY, 200);
}

TEST_F(ReferencesTest, FromAFooterTheWholeDocumentIsUpdated) {
  TDoc& doc = Open(R"({\footer Page {\field{\*\fldinst PAGE}{\fldrslt 1}}\par})"
                   R"({\field{\*\fldinst TOC \\o "1-1"}{\fldrslt vide\par}}\pard\s1\outlinelevel0 Titre\par)");
  TField* const footer = doc.Pages[0]->FooterField;
  doc.ToggleHeaderFooterEditing(footer);
  doc.SetCaretAt(doc.Caret.Par, 3);
  Run(cmUpdateFields);
  EXPECT_EQ(ParText(doc, 0).substr(0, 5), u"Titre");
  EXPECT_EQ(doc.EditedField, footer);
  // The paragraph is looked up again, since the update may renumber it, while the column must stay
  // 3.
  EXPECT_EQ(doc.Caret, (TDocPos{doc.GetFieldRange(*footer).Start.Par, 3}));
  doc.Undo();
  EXPECT_EQ(ParText(doc, 0), u"vide");
}

TEST_F(ReferencesTest, FieldsThatNoUpdateHelpsAreToldAndOneThatLeadsNowhereIsSelected) {
  TDoc& doc =
      Open(R"(a {\field{\*\fldinst =SUM(ABOVE)}{\fldrslt 12}} {\field{\*\fldinst PAGEREF nulle}{\fldrslt 9}}\par)"
           R"({\field{\*\fldinst TOC \\f x}{\fldrslt entr\'e9e\par}}\pard\par)");
  const TAnswers answers({mrOk});
  ASSERT_TRUE(ExecuteCommand(cmUpdateFields));
  // The sum keeps its old result, and the reference to a missing bookmark becomes "?". That one is
  // told by itself; the sum and the TOC with \f are the 2 fields that cannot be calculated.
  EXPECT_EQ(ParText(doc, 0), u"a 12 ?");
  ASSERT_EQ(answers.Asked.size(), 1u);
  EXPECT_NE(answers.Asked[0].find("n'existe plus"), std::string::npos);
  EXPECT_NE(answers.Asked[0].find("2 champs que Veltrano ne sait pas calculer"), std::string::npos);
  EXPECT_EQ(doc.Selection[0], MakeParFragment(0, 5, 6));
  // The first update left the "?" selected. Repeating the command must give the same message, not
  // one about that field alone.
  const TAnswers again({mrOk});
  ASSERT_TRUE(ExecuteCommand(cmUpdateFields));
  EXPECT_EQ(again.Asked, answers.Asked) << "the whole text is meant as before, not the field that was selected";
}

TEST_F(ReferencesTest, AFieldThatIsOnlyLookedAtStaysAsItIs) {
  const struct {
    int Command;
    const char* Code;
  } cases[] = {{cmEditField, R"(DATE \\@ "yyyy")"},
               {cmEditLink, R"(HYPERLINK "http://a.fr" \\t "_blank")"},
               {cmInsertLink, R"(HYPERLINK "http://a.fr" \\t "_blank")"}};
  for (const auto& [command, code] : cases) {
    TDoc& doc = Open(R"({\field{\*\fldinst )" + std::string(code) + R"(}{\fldrslt 1999}}\par)");
    if (command == cmInsertLink) doc.Select(0, 0, 0, 4);
    Run(command, {Key(VK_RETURN)});
    EXPECT_EQ(ParText(doc, 0), u"1999");
    // Confirming a dialog without a change must leave nothing to undo, so switches such as \@ and
    // \t have to come through it untouched.
    EXPECT_FALSE(doc.CanUndo()) << code;
    Documents.CloseAll();
  }
}

TEST_F(ReferencesTest, TheCalculatorCopiesOrShowsWhatIsWrong) {
  TDoc& doc = Open(R"(2 + 3\par 100 / (5 - 5)\par)");
  TAnswers answers({mrYes});
  Run(cmCalculate);
  Run(cmCalculate);
  // Marked as part of a word, the result is pasted without a space added: "5" before "2 + 3" gives
  // "52 + 3".
  EXPECT_TRUE(GetClipboardManager().Read(clText).value().PartialWords);
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  Paste(doc, GetClipboardManager().Read(clText).value());
  EXPECT_EQ(ParText(doc, 0), u"52 + 3");
  doc.SelectStory();
  Run(cmCalculate);
  EXPECT_EQ(answers.Asked.back(), "Erreur lors du calcul : division par zéro.");
  // The part at fault is selected: "(5 - 5)" covers columns 6 to 13 of the second line.
  EXPECT_EQ(doc.Selection[0], MakeParFragment(1, 6, 13));
}

TEST_F(ReferencesTest, AddressesComeFromACsvFileIntoALetterAndOntoItsEnvelope) {
  TAddresses addresses;
  // This dialog is called directly and not through a command, so its key is queued by hand.
  Expect({Key('I', Alt)});
  ASSERT_TRUE(ExecuteCsvImportDialog(ParseCsv("Nom,Rue\nZoé,\"3, rue des Lilas\"\nÉric,1 quai Bas\n"), addresses));
  SaveAddressBook(AddressBookFile(u"Amis"), addresses);
  Run(cmAddressBooks, {Key(VK_ESCAPE)});

  TDoc& doc = Open(R"(Fin\par)");
  // Shift+Down takes both addresses. They come out with Éric first, although Zoé leads in the CSV
  // file, and with an empty line between them.
  Run(cmInsertAddresses, {Key(VK_DOWN, KeyModifiers::Shift), Key(VK_RETURN)});
  EXPECT_EQ(doc.GetRangeText(doc.GetMainTextRange()), u"Éric\r\n1 quai Bas\r\n\r\nZoé\r\n3, rue des Lilas\r\nFin\r\n");

  // The selected first address is replaced by the same one, so the text must stay equal whichever
  // end is used. Column 10 is the end of "1 quai Bas", 11 lies behind its mark, and {2, 0} is the
  // start of the next line.
  for (const TDocPos end : {TDocPos{1, 10}, {1, 11}, {2, 0}}) {  // without its last mark, and with it
    doc.Select({{0, 0}, end});
    Run(cmInsertAddresses, {Key(VK_RETURN)});
    EXPECT_EQ(doc.GetRangeText(doc.GetMainTextRange()),
              u"Éric\r\n1 quai Bas\r\n\r\nZoé\r\n3, rue des Lilas\r\nFin\r\n");
  }

  // Zoé's two lines are selected and become the address of the envelope.
  doc.Select(3, 0, 4, 16);
  const TStep nextPage = Key(VK_TAB, KeyModifiers::Ctrl);
  Run(cmEnvelopes, {Key('X', Alt), Type(u"Jo"), nextPage, nextPage, Key('J', Alt)});
  // The command leaves the caret in the new envelope, so it can be read from there.
  const TEnvelope envelope = ReadEnvelope(doc, doc.Caret.Par).value();
  EXPECT_EQ(envelope.Address, u"Zoé\r\n3, rue des Lilas");
  EXPECT_EQ(envelope.ReturnAddress, u"Jo");
  EnvelopeOptions = {};
}

TEST_F(ReferencesTest, TheEnvelopeIsOfferedAfterTheLetter) {
  TDoc& doc = Open(R"(Lettre\par)");
  MakeEnvelope(doc, {u"Zoé", u""}, LoadEnvelopeStyles(), false);
  // Static, so that the function below can count without capturing anything. Each job gets a file
  // of its own, 1.pdf and 2.pdf.
  static int jobs;
  const TValueScope<decltype(ChoosePdfFile)> files(
      ChoosePdfFile, [](std::u16string_view) { return (Folder / (std::to_string(++jobs) + ".pdf")).u16string(); });
  // Escape prints nothing and offers no envelope, so the count of 2 below comes from the second
  // call alone.
  Run(cmPrint, {Key(VK_ESCAPE)});
  doc.SetCaretAt(0, 3, INT32_MAX, cfClearSelection);
  Run(cmPrint, {Key(VK_RETURN), Key('O', Alt), Key(VK_RETURN)});
  EXPECT_EQ(doc.Caret, TDocPos(0, 3));
  EXPECT_FALSE(doc.HasSelection());
  ASSERT_EQ(jobs, 2);
  const auto printed = [](int job) {
    const std::string file = Folder / (std::to_string(job) + ".pdf");
    // Reduces a job to one line: its text, then "A4" if the page has that size. The letter gives
    // "Lettre A4"; the envelope, on another size, gives only its address.
    return TPrintServer::Run("(pdftotext " + file + " -; pdfinfo " + file + " | grep -o A4) | tr -d '\\f' | xargs");
  };
  EXPECT_EQ(printed(1), "Lettre A4\n");
  EXPECT_EQ(printed(2), "Zoé\n");
}

TEST_F(ReferencesTest, AHeaderIsPrintedWhileTheCaretIsInIt) {
  TDoc& doc = Open(R"(Lettre\par)");
  ASSERT_TRUE(ExecuteCommand(cmHeaderFooter));
  doc.Do.TypeText(u"SARL");
  // Lets pending messages be handled before printing, while the caret is still in the header.
  App->ProcessMessages();
  static const std::string file = Folder / "en-tete.pdf";
  const TValueScope<decltype(ChoosePdfFile)> files(ChoosePdfFile, [](std::u16string_view) { return Utf8ToWide(file); });
  Run(cmPrint, {Key(VK_RETURN)});
  EXPECT_EQ(TPrintServer::Run("pdftotext " + file + " - | tr -d '\\f' | xargs"), "SARL Lettre\n");
}

}  // namespace
