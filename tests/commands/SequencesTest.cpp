// Many commands after each other, wherever the caret happens to be: nothing breaks, and all of it can be undone and
// redone.
#include <cstdlib>
#include <random>

#include "document/view/SelectionQueries.h"
#include "foundation/core/StartStop.h"
#include "tests/commands/CommandWindow.h"

TEST_F(CommandTest, AnySequenceCanBeUndoneAndRedone) {
  const char* wished = std::getenv("SEQUENCES");  // for a long search
  const int first = wished ? std::atoi(wished) : 1, count = wished ? 200 : 6;
  for (int seed = first; seed < first + count; seed++) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(static_cast<uint32_t>(seed));
    const auto below = [&](int limit) {
      return limit > 0 ? static_cast<int>(random() % static_cast<uint32_t>(limit)) : 0;
    };
    AnswerDialogs();
    InitSettings();  // where the history of languages comes from
    if (!Form) {
      TDocBuilder builder(Doc);
      builder.Par(u"Le vent se lève ce soir.");
      builder.Par(u"Une deuxième phrase, puis une autre.");
      Open();
    }
    Doc.ClearUndo();
    const std::string before = TDescriber(Doc).Describe();
    std::string done;
    std::vector<int> commands;  // those that change text or its look, and those that select
    for (const int id : ListCommands()) {
      if (id >= 3000 && id < 20000 && (id < 6000 || id >= 7000)) commands.push_back(id);
    }
    for (int step = 0; step < 60; step++) {
      const int what = below(10);
      if (what < 3) {
        const TFragment reach = Doc.EditedField ? GetCaretStoryRange(Doc) : GetTextAndNotesRange(Doc);
        const int lastPar = std::min(reach.End.Par, Doc.Pars.Count() - 1);
        const int par = reach.Start.Par + below(lastPar - reach.Start.Par + 1);
        Doc.SetCaretAt(par, below(Doc.GetParLength(par)));
        done += " caret " + std::to_string(Doc.Caret.Par) + ":" + std::to_string(Doc.Caret.Offset);
        if (what == 0) {
          const int storyEnd = Doc.EditedField ? lastPar : Doc.GetStoryEnd(Doc.GetStory(par));
          const int to = std::min(storyEnd, Doc.Caret.Par + below(4));
          Doc.Select(Doc.Caret.Par, Doc.Caret.Offset, to, below(Doc.GetParLength(to)));
          done += " selects to " + std::to_string(to);
        }
      } else if (what < 5) {
        Type(u"mot ");
        done += " types";
      } else {
        const int id = commands[static_cast<size_t>(below(static_cast<int>(commands.size())))];
        done += " " + std::to_string(id);
        if (wished) fprintf(stderr, "%s\n", done.c_str()), done.clear();
        try {
          ExecuteCommand(id);
          Run();
        } catch (const std::exception& error) {
          FAIL() << error.what() << " after" << done;
        }
        for (int par = 0; par < Doc.Pars.Count(); par++) {
          ASSERT_TRUE(!Doc.IsInTable(par) || Doc.GetTableRow(par))
              << "an unfinished row at " << par << " after" << done;
        }
      }
    }
    if (Doc.EditedField) Doc.ToggleHeaderFooterEditing();
    const std::string after = TDescriber(Doc).Describe();
    const int steps = Doc.UndoIndex;
    Doc.UndoAll();
    ASSERT_EQ(TDescriber(Doc).Describe(), before) << done;
    while (Doc.UndoIndex < steps) Doc.Redo();
    ASSERT_EQ(TDescriber(Doc).Describe(), after) << done;
    Doc.UndoAll();
    Run();
  }
}
