// Every command, wherever the user may be when he gives it.
#include <algorithm>
#include <set>

#include "document/layout/Box.h"
#include "foundation/core/StartStop.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/commands/CommandWindow.h"
#include "tests/helpers/Fixtures.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/WindowCommandIds.h"

namespace {

// What the user has in front of him.
struct TSituation {
  // Goes into the trace of each failure, together with the number of the command.
  const char* Name;
  // Runs again before each command, after the selection and the selected shapes were cleared; it
  // may rely on what Write put into the document, and on nothing that an earlier command left.
  std::function<void(TDoc&)> Prepare;
};

// Indexes of paragraphs, which follow from the order in which Write adds them: 0 and 1 are text,
// the points are 2 to 4, and the first cell is 5. A paragraph that is put in before the table
// moves these numbers.
constexpr int ListPar = 2, TablePar = 5;  // three points; then two rows of three cells

// The two paragraphs become separate fragments instead of one range that runs from the first to
// the second.
void SelectCells(TDoc& doc, int first, int second) {
  doc.Selection = TCompoundFragment(MakeParFragment(first, 0, doc.GetParLength(first)));
  doc.Selection.Add(MakeParFragment(second, 0, doc.GetParLength(second)));
  // Selection was written directly, so the document has to be told.
  doc.SelectionChanged();
}

// Sorted from the bottom to the top, so front() is the picture that lies lowest and back() the one
// above the others, whatever their order in Shapes.
std::vector<TShape*> FloatingPictures(TDoc& doc) {
  std::vector<TShape*> shapes;
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    if (!doc.Shapes[i]->IsInline()) shapes.push_back(doc.Shapes[i]);
  }
  std::sort(shapes.begin(), shapes.end(), [](auto* a, auto* b) { return a->Props.ZOrder < b->Props.ZOrder; });
  return shapes;
}

const std::vector<TSituation>& Situations() {
  // Built once and shared by all groups; this works because each function is handed its document
  // and captures nothing.
  static const std::vector<TSituation> situations = {
      {"a caret in a word", [](TDoc& doc) { doc.SetCaretAt(0, 8); }},
      {"a caret in the second paragraph", [](TDoc& doc) { doc.SetCaretAt(1, 0); }},
      {"mixed formats selected", [](TDoc& doc) { doc.Select(0, 3, 1, 6); }},
      {"a caret in a list", [](TDoc& doc) { doc.SetCaretAt(ListPar + 1, 2); }},
      {"a later point", [](TDoc& doc) { doc.SetCaretAt(ListPar + 2, 2); }},
      {"a list", [](TDoc& doc) { doc.Select(ListPar, 0, ListPar + 2, 5); }},
      {"a cell", [](TDoc& doc) { doc.SetCaretAt(TablePar, 1); }},
      {"a cell of the last row", [](TDoc& doc) { doc.SetCaretAt(TablePar + 4, 1); }},
      {"a row", [](TDoc& doc) { doc.Select(doc.GetRowRange(TablePar)); }},
      {"two cells", [](TDoc& doc) { SelectCells(doc, TablePar, TablePar + 1); }},
      {"a picture and a rule",
       [](TDoc& doc) {
         // Write creates the inline picture before the other shapes. The range starts at its
         // anchor and is two characters long, to take in the rule that is written after it.
         const TShape& shape = *doc.Shapes[0];
         doc.Select(MakeParFragment(shape.AnchorPar->GetIndex(), shape.AnchorChar, shape.AnchorChar + 2));
       }},
      {"the lower picture on the page", [](TDoc& doc) { doc.SelectedShapes = {FloatingPictures(doc).front()}; }},
      {"the upper one", [](TDoc& doc) { doc.SelectedShapes = {FloatingPictures(doc).back()}; }},
      {"a header", [](TDoc& doc) { doc.ToggleHeaderFooterEditing(); }},
      {"a header of the second page",
       [](TDoc& doc) {
         // Pages[1], the second page, exists only once the pages have been made; the command
         // before may have changed the layout.
         doc.PaginateAll();
         doc.EnterHeaderFooterEditing(doc.Pages[1]->HeaderField, 1);
       }},
      {"a footnote", [](TDoc& doc) { doc.SetCaretAt(doc.GetStoryStart(stFootnotes), 3); }},
      {"an endnote", [](TDoc& doc) { doc.SetCaretAt(doc.GetStoryStart(stEndnotes), 3); }},
      {"everything",
       [](TDoc& doc) {
         // Another situation may have left the caret in a note; from here it is the main text that
         // gets selected.
         doc.SetCaretAt(0, 0);
         doc.SelectStory();
       }},
      {"a selection out of sight",
       [](TDoc& doc) {
         // The scrolling comes after the selection, so that the five characters at the top of the
         // text end up out of view.
         doc.Select(0, 0, 0, 5);
         doc.ScrollToY(3000);
       }},
      {"a draft and a tool",
       [](TDoc& doc) {
         // This situation has to stay the last one: when a command is disabled, the loop goes on
         // without putting back the view mode, the zoom, the tool and SpotMode, and a situation
         // after this one would start with them.
         doc.SetViewMode(vmDraftPartial);
         doc.SetZoom(150);
         SetMouseTool(mtHand);
         doc.SpotMode = true;
       }},
  };
  return situations;
}

// Gives each situation its place: mixed formats, both kinds of notes, a list, a table, an inline
// picture, two floating ones and a rule. Situations find these by paragraph number and by the
// order of the shapes, so additions belong at the end.
void Write(TDoc& doc) {
  TStyle& quotation = *doc.Styles.NewStyle();
  // The test passes this name to cmSetStyle; the two must agree.
  quotation.StoredName = quotation.DisplayName = u"Citation";
  quotation.CharFormat = {{cpSize, 32}};

  TDocBuilder builder(doc);
  const TParFormat around{{ppLeftIndent, 720}, {ppSpaceBefore, 120}, {ppSpaceAfter, 120}, {ppLineSpacing, 360}};
  // Only "se lève", characters 8 to 14, is bold. The selection from 3 in this paragraph to 6 in
  // the next therefore holds plain and bold text, and a caret at 8 stands just where the format
  // changes.
  builder.Text(u"Le vent ").Format({{cpBold, 1}}).Text(u"se lève").Format({{cpBold, 0}});
  builder.Par(u" ce soir. Demain, non.", around);
  builder.Text(u"Une deuxième phrase").Note(u"Une note.").Text(u", puis").Note(u"À la fin.", true);
  const TField* bookmark = builder.Begin(fkBookmark, 0, u"ici");
  builder.Text(u" la suite").End(bookmark).Par(u".", {{ppAlignment, paCenter}});
  int32_t lists[2];  // that look alike
  for (int32_t& handle : lists) {
    TAutoList* list = doc.NewAutoList();
    // The braces make a string of two characters, one with the code 0 and a point; it is not an
    // empty string that ends at the zero.
    list->Levels[0].NumberText = list->Levels[1].NumberText = std::u16string{0, u'.'};
    handle = static_cast<int32_t>(list->Handle());
  }
  // The points are neither in alphabetical order nor of one list: the first belongs to lists[0],
  // the others to lists[1], and the middle one lies a level deeper. Selecting all three thus
  // crosses two lists and two levels.
  builder.Par(u"Banane", {{ppList, lists[0]}, {ppListLevel, 0}});
  builder.Par(u"Abricot", {{ppList, lists[1]}, {ppListLevel, 1}});
  builder.Par(u"Cerise", {{ppList, lists[1]}, {ppListLevel, 0}});
  TRowFormat row;
  // The edges are positions, not widths: from 1000 to 5000 the middle cell is 4000 wide, the last
  // one only 1000. Columns of unequal width leave something to even out.
  for (const int32_t edge : {1000, 5000, 6000}) row.Cells.push_back({.RightEdge = edge, .VertAlign = 1});
  builder.Row({u"un", u"deux", u"trois"}, row);
  // The second row has the same edges but another VertAlign, so the table is not uniform.
  for (TTableCell& cell : row.Cells) cell.VertAlign = 0;
  builder.Row({u"quatre", u"cinq", u"six"}, row);
  builder.Par(u"Après le tableau.");
  for (const TWrapKind wrap : {wkInline, wkTight, wkTight}) {
    TShape* picture = doc.CreatePictureShape(Fixture("pictures/bmp24.bmp"));
    if (wrap == wkInline) {
      // The inline picture stands in the text as a character of its own and needs no anchor field.
      builder.Tag(tkShape, picture->Handle());
      continue;
    }
    // Counts on through all calls in one run of the program. The first document gets the ZOrder 0
    // and 1, the next one 2 and 3; within each the second picture lies above the first.
    static int32_t order = 0;
    picture->Props.WrapKind = wrap;
    picture->Props.ZOrder = order++;
    // The counter has already moved on: the first picture sees 1 and gets 1, the second sees 2 and
    // gets 2. Each document takes two numbers, so this stays the same in later calls.
    picture->Props.SetProp(spPosRelV, order % 2 ? 1 : 2);
    picture->Props.WrapPolygon = {{0, 0}, {9000, 0}, {0, 9000}};
    picture->Props.RelRect = {1000, 1000, 2000, 2000};
    TField* anchor = builder.Begin(fkShapeAnchor);
    // Field and picture point at each other, and both ends are set before the field is closed.
    anchor->Shape = picture;
    picture->AnchorField = anchor;
    builder.End(anchor);
  }
  TShape* rule = builder.Shape(1000, 100);
  rule->Props.SetProp(spHorizRule, 1);
  rule->MakeFillPicture();
  builder.Par(u" une image.");
  // 500 times 15 characters, 7500 in one paragraph, push the text on to the second page, whose
  // header one of the situations edits.
  for (int i = 0; i < 500; i++) builder.Text(u"Encore un peu, ");
  builder.Par(u"jusqu'à la deuxième page.");
}

// The commands are tried in groups, which can run side by side. A group reaches to the start of the next.
constexpr int GroupStarts[] = {0, 1000, 3020, 3300, 3700, 4200, 6000, 8000, 9200, 9300, 12000, 12200, 15000, 90000};

// The parameter is the first number of a group, taken from GroupStarts.
class CommandGroupTest : public CommandTest, public testing::WithParamInterface<int> {
 protected:
  std::vector<int> ListGroup() const {
    std::vector<int> ids = ListCommands();
    // upper_bound finds the first start above the id, and the entry before it is the group: for
    // 3100 that is 3300, hence group 3020. Ids from 90000 on belong to the last group. An id below
    // 0 would have no entry before it.
    std::erase_if(ids, [](int id) { return std::ranges::upper_bound(GroupStarts, id)[-1] != GetParam(); });
    return ids;
  }
};
INSTANTIATE_TEST_SUITE_P(From, CommandGroupTest, testing::ValuesIn(GroupStarts));

}  // namespace

// In every situation a command does its work or is disabled for a reason; what it changed can be undone.
TEST_P(CommandGroupTest, EveryCommandDoesSomethingOrSaysWhyNot) {
  Write(Doc);
  Open();
  AnswerDialogs();
  InitSettings();  // where the history of languages comes from
  while (Docs.Count() < 9) Docs.Add(&Doc);
  Type(u"x");  // something to undo
  Doc.Sections[0]->PageSetup.TitlePage = 1;
  // PageSetup was changed directly, so the old layout is thrown away and the pages are made anew.
  Doc.ResetLayout();
  Doc.PaginateAll();
  // In and out again: whatever a first visit to the header leaves in the document is then part of
  // the description below, and is not taken for the change of a command.
  Doc.ToggleHeaderFooterEditing();
  Doc.ToggleHeaderFooterEditing();
  const std::string text = TDescriber(Doc).Describe();
  // Together with the description this is the state to which the document must return after each
  // command.
  const int steps = Doc.UndoIndex;
  const TViewOptions viewOptions = ViewOptions;
  // The commands that have not been seen to change anything yet. It starts with all of them, those
  // that cannot work here are taken out with their reasons, and the loop removes each one at its
  // first effect. One situation in which it does something is enough.
  std::set<int> idle;
  for (const int id : ListCommands()) idle.insert(id);
  for (const int id : {cmCascade, cmTileHorizontally, cmTileVertically, cmRestoreAll})
    idle.erase(id);  // arrange what lies in the main window
  for (const int id : {cmChooseWindow, cmFirstWindowState, cmSideBySide, cmScrollTogether, cmOneAboveTheOther,
                       cmOneBesideTheOther, cmResetSideBySide, cmSwapSideBySide, cmCloseSideBySide})
    idle.erase(id);  // the same
  for (const int id : Numbers(cmLastColorCount - 2, cmLastColorCount))
    idle.erase(id);  // the picture has few colours, and its file would grow

  idle.erase(cmHorizontalScrollBar);  // needs a page that is wider than the window: ViewCommandsTest.cpp
  idle.erase(cmCenterView);           // the same
  for (const int id : Numbers(cmSplitHorizontally, cmSwitchPane)) idle.erase(id);  // need a split window
  for (const int id : {cmClearHistory, cmPasteRows, cmPasteColumns, cmPasteCells, cmPasteCellContent})
    idle.erase(id);  // need more on the clipboard: ClipboardTest.cpp

  for (const int id : {cmBulletSymbol, cmBulletPicture, cmCopyBulletPicture})
    idle.erase(id);                                                          // need bullets: ListCommandsTest.cpp
  for (const int id : Numbers(cmNewBookmark, cmDeleteLink)) idle.erase(id);  // LinkCommandsTest.cpp
  for (const int id : Numbers(cmAddProtected, cmSelectProtected))
    idle.erase(id);  // need protected ranges: TextCommandsTest.cpp
  for (const int id : Numbers(cmHighlightOccurrences, cmExpandAll)) idle.erase(id);  // LikenessTest.cpp
  for (const int id : Numbers(cmInsertToc, cmUpdateFields)) idle.erase(id);          // tests/shell/ReferencesTest.cpp
  for (const int id : Numbers(cmUpdateIndex, cmDeleteIndex)) idle.erase(id);         // the same
  idle.erase(cmCalculate);                                                           // the same
  idle.erase(cmClearLanguages);                                                      // no language was used
  // These need a section break or a drop cap: SectionCommandsTest.cpp.
  for (const int id : {cmSameAsPrevious, cmDropCapFormat, cmSelectDropCap, cmDeleteDropCap, cmSectionBreakKind,
                       cmRemoveBreakKeepPrevious, cmRemoveBreakKeepNext, cmBreakContinuous, cmBreakNextPage,
                       cmBreakEvenPage, cmBreakOddPage})
    idle.erase(id);

  for (const TSituation& situation : Situations()) {
    for (const int id : ListGroup()) {
      SCOPED_TRACE("command " + std::to_string(id) + " with " + situation.Name);
      // A situation sets either the selection or the shapes and leaves the other as it is, so both
      // are emptied first.
      Doc.ClearSelection();
      Doc.SelectedShapes.Clear();
      situation.Prepare(Doc);
      // Undoing brings none of this back, so what an earlier command used up or replaced is filled
      // in again each time.
      TypingTool.Format = {{cpItalic, 1}};
      ParFormatClipboard = {.Valid = true, .Format = {{ppAlignment, paRight}}};
      for (TFileList* list : {&RecentDocsList, &InsertDocsList, &InsertPicsList, &DocPathsList}) {
        list->AddToTop(u"/gone.rtf");
      }
      if (!IsCommandEnabled(id)) {
        // The question takes no command: it is about the one that was checked last, and so must
        // follow IsCommandEnabled directly.
        EXPECT_FALSE(GetDisabledReasonText().empty());
        EXPECT_FALSE(ExecuteCommand(id));
        // Situations enter the header by toggling. If it stayed open, the next one would leave it
        // instead.
        if (Doc.EditedField) Doc.ToggleHeaderFooterEditing();
        continue;
      }
      // Describing everything is needed only until the command has had an effect; after that the
      // empty string is not compared.
      const std::string before = idle.contains(id) ? Snapshot() : "";
      // Each value differs from what is there, as 150 does from a zoom of 100; otherwise the
      // command would seem to do nothing.
      const TVarCommand_Param param = id == cmSetZoom    ? TVarCommand_Param{.Value = 150}
                                      : id == cmSetFont  ? TVarCommand_Param{.Text = u"Arial"}
                                      : id == cmSetStyle ? TVarCommand_Param{.Text = u"Citation"}
                                                         : TVarCommand_Param{.Value = 3};
      ASSERT_NO_THROW(ExecuteParamCommand(id, param));
      // The answer does not matter, only that the state can be asked for after the command.
      GetCheckState(id);
      Run();
      if (idle.contains(id) && Snapshot() != before) idle.erase(id);

      // Back to where it was.
      if (Doc.EditedField) Doc.ToggleHeaderFooterEditing();
      // View, tool and window are put back by hand; the undo steps below are for the text.
      Doc.SpotMode = false;
      Doc.SetPrintPreview(false);
      Doc.SetViewMode(vmPageLayout);
      Doc.ZoomMode = zmPercent;
      if (Doc.Zoom != 100) Doc.SetZoom(100);
      ViewOptions = viewOptions;
      SetMouseTool(mtNone);
      Form->SetWindowState(wsNormal);
      while (Doc.UndoIndex > steps) Doc.Undo();
      while (Doc.UndoIndex < steps) Doc.Redo();
      // A command that added steps was taken back with Undo, one that went back itself was
      // followed by Redo. If the text differs now, the group ends here, because all later
      // comparisons would fail too.
      ASSERT_EQ(TDescriber(Doc).Describe(), text);
    }
  }
  // Collects all idle commands of the group, so that one failure names them together with their
  // hints.
  std::string never;
  for (const int id : ListGroup()) {
    if (idle.contains(id)) never += std::to_string(id) + " " + GetCommandHint(id) + "\n";
  }
  EXPECT_EQ(never, "");
}

// Open is not called, so ActiveDocument gives nullptr.
TEST_F(CommandTest, WithoutADocumentOrItsRoomNothingRuns) {
  for (const int id : {cmBold, cmCopy, cmAlignLeft, cmSetZoom}) {
    EXPECT_FALSE(IsCommandEnabled(id)) << id;
    EXPECT_EQ(GetDisabledReasonText(), "il n'y a pas de document actif");
  }
  // AnswerDialogs was not called either. That the program lacks the function is told before the
  // lack of a document, even for cmSave, which would need both.
  for (const int id : {cmOpen, cmSave, cmOptions}) {
    EXPECT_FALSE(ExecuteCommand(id)) << id;
    EXPECT_EQ(GetDisabledReasonText(), "cette fonction n'est pas disponible");
  }
  // Every command of the categories has a name, for hints and for the choice of toolbar buttons.
  for (int category = 0; category < CategoryCount; category++) {
    for (const int id : GetCategoryCommands(category)) EXPECT_NE(GetCommandHint(id), "Commande inconnue") << id;
  }
}
