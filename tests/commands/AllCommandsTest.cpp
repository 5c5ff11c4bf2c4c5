// Every command, wherever the user may be when he gives it.
#include <algorithm>
#include <set>

#include "foundation/settings/Options.h"
#include "tests/commands/CommandWindow.h"

namespace {

// What the user has in front of him.
struct TSituation {
  const char* Name;
  std::function<void(TDoc&)> Prepare;
};

constexpr int TablePar = 3;  // the first cell; two rows of three cells

const std::vector<TSituation>& Situations() {
  static const std::vector<TSituation> situations = {
      {"a caret in a word", [](TDoc& doc) { doc.SetCaretAt(0, 8); }},
      {"a caret in the second paragraph", [](TDoc& doc) { doc.SetCaretAt(1, 0); }},
      {"mixed formats selected", [](TDoc& doc) { doc.Select(0, 3, 1, 6); }},
      {"a caret in a list", [](TDoc& doc) { doc.SetCaretAt(2, 2); }},
      {"a cell", [](TDoc& doc) { doc.SetCaretAt(TablePar, 1); }},
      {"a row", [](TDoc& doc) { doc.Select(doc.GetRowRange(TablePar)); }},
      {"two cells",
       [](TDoc& doc) {
         doc.Selection = TCompoundFragment(MakeParFragment(TablePar, 0, doc.GetParLength(TablePar)));
         doc.Selection.Add(MakeParFragment(TablePar + 1, 0, doc.GetParLength(TablePar + 1)));
         doc.SelectionChanged();
       }},
      {"a picture", [](TDoc& doc) { doc.Select(doc.GetStoryEnd(stMainText), 0, doc.GetStoryEnd(stMainText), 1); }},
      {"a note", [](TDoc& doc) { doc.SetCaretAt(doc.GetStoryStart(stFootnotes), 3); }},
      {"everything", [](TDoc& doc) { doc.SelectStory(); }},
  };
  return situations;
}

void Write(TDoc& doc) {
  TDocBuilder builder(doc);
  builder.Text(u"Le vent ").Format({{cpBold, 1}}).Text(u"se lève").Format({{cpBold, 0}}).Par(u" ce soir. Demain, non.");
  builder.Text(u"Une deuxième phrase").Note(u"Une note.").Par(u", puis la suite.", {{ppAlignment, paCenter}});
  TAutoList* list = doc.NewAutoList();
  list->Levels[0].NumberText = std::u16string{0, u'.'};
  builder.Par(u"Un point", {{ppList, static_cast<int32_t>(list->Handle())}, {ppListLevel, 0}});
  builder.Row({u"un", u"deux", u"trois"}).Row({u"quatre", u"cinq", u"six"});
  builder.Par(u"Après le tableau.");
  builder.Shape(1000, 800);
  builder.Par(u" une image.");
}

}  // namespace

// In every situation a command does its work or is disabled for a reason; what it changed can be undone.
TEST_F(CommandTest, EveryCommandDoesSomethingOrSaysWhyNot) {
  Write(Doc);
  Open();
  AnswerDialogs();
  Type(u"x");  // something to undo
  const std::string text = TDescriber(Doc).Describe();
  const int steps = Doc.UndoIndex;
  const uint32_t viewFlags = ViewOptions.Flags;
  std::set<int> idle;
  for (const int id : ListCommands()) idle.insert(id);

  for (const TSituation& situation : Situations()) {
    for (const int id : ListCommands()) {
      SCOPED_TRACE("command " + std::to_string(id) + " with " + situation.Name);
      Doc.ClearSelection();
      Doc.SelectedShapes.Clear();
      situation.Prepare(Doc);
      if (!IsCommandEnabled(id)) {
        EXPECT_FALSE(GetDisabledReasonText().empty());
        EXPECT_FALSE(ExecuteCommand(id));
        continue;
      }
      const std::string before = Snapshot();
      const TVarCommand_Param param = id == 206100   ? TVarCommand_Param{.Value = 150}
                                      : id == 212100 ? TVarCommand_Param{.Text = u"Arial"}
                                      : id == 209050 ? TVarCommand_Param{.Text = u"Titre 2"}
                                                     : TVarCommand_Param{.Value = 3};
      ASSERT_NO_THROW(ExecuteParamCommand(id, param));
      GetCheckState(id);
      Run();
      if (Snapshot() != before) idle.erase(id);

      // Back to where it was.
      Doc.SetPrintPreview(false);
      Doc.SetViewMode(vmPageLayout);
      Doc.ZoomMode = zmPercent;
      Doc.SetZoom(100);
      ViewOptions.Flags = viewFlags;
      SetMouseTool(mtNone);
      while (Doc.UndoIndex > steps) Doc.Undo();
      while (Doc.UndoIndex < steps) Doc.Redo();
      ASSERT_EQ(TDescriber(Doc).Describe(), text);
    }
  }
  std::string never;
  for (const int id : idle) never += std::to_string(id) + " " + GetCommandHint(id) + "\n";
  EXPECT_EQ(never, "");
}

TEST_F(CommandTest, WithoutADocumentOrItsRoomNothingRuns) {
  for (const int id : {12120, 3340, 9080, 206100}) {
    EXPECT_FALSE(IsCommandEnabled(id)) << id;
    EXPECT_EQ(GetDisabledReasonText(), "il n'y a pas de document actif");
  }
  for (const int id : {120, 180, 640, 5300}) {
    EXPECT_FALSE(ExecuteCommand(id)) << id;
    EXPECT_EQ(GetDisabledReasonText(), "cette fonction n'est pas encore disponible");
  }
  // Every command of the categories has a name, for hints and for the choice of toolbar buttons.
  for (int category = 0; category < CategoryCount; category++) {
    for (const int id : GetCategoryCommands(category)) EXPECT_NE(GetCommandHint(id), "Commande inconnue") << id;
  }
}
