// Many commands after each other, wherever the caret happens to be: nothing breaks, and all of it can be undone and
// redone.
#include <algorithm>
#include <random>

#include "document/layout/FieldResults.h"
#include "document/view/SelectionQueries.h"
#include "tests/commands/CommandWindow.h"
#include "tests/commands/HiddenText.h"
#include "tests/helpers/Seeds.h"
#include "ui/EditCommandIds.h"

namespace {

// Each step draws from its own seed, so that it stays the same when others are left out.
using TSteps = std::vector<uint32_t>;

class TCommandStory : public TFreshWindow {
 public:
  TCommandStory() {
    TDocBuilder builder(Doc);
    builder.Par(u"Le vent se lève ce soir.");
    builder.Par(u"Une deuxième phrase, puis une autre.");
    const TParFormat chapter{{ppOutlineLevel, 0}}, part{{ppOutlineLevel, 1}};
    builder.Par(u"Un zq1", chapter).Par(u"texte zq2").Par(u"Partie zq3", part).Par(u"texte zq4");
    builder.Par(u"Deux zq5", chapter).Par(u"texte zq6").Par(u"Trois zq7", chapter).Par(u"texte zq8");
    Open(500, 350);  // painting takes most of the time
    Doc.ClearUndo();
  }

  // What went wrong; empty when all is well.
  std::string Tell(const TSteps& steps) {
    const std::string before = Describe();
    for (const uint32_t step : steps) {
      random_.seed(step);
      const THiddenText hidden(Doc);
      collapses_ = repeats_ = false;
      try {
        DoStep();
      } catch (const std::exception& error) {
        return error.what();
      }
      for (int par = 0; par < Doc.Pars.Count(); par++) {
        if (Doc.IsInTable(par) && !Doc.GetTableRow(par)) return "an unfinished row at " + std::to_string(par);
      }
      if (repeats_) continue;
      if (std::string fault = THiddenText(Doc).FindFault(hidden, collapses_); !fault.empty()) return fault;
    }
    if (Doc.EditedField) Doc.ToggleHeaderFooterEditing();
    const std::string after = Describe();
    const int last = Doc.UndoIndex;
    Doc.UndoAll();
    if (const std::string now = Describe(); now != before)
      return "undone, it differs:\n" + FirstDifference(now, before);
    while (Doc.UndoIndex < last) Doc.Redo();
    if (const std::string now = Describe(); now != after)
      return "done again, it differs:\n" + FirstDifference(now, after);
    return {};
  }

  std::string Told;  // the steps until then

 private:
  int Below(int limit) { return limit > 0 ? static_cast<int>(random_() % static_cast<uint32_t>(limit)) : 0; }

  void DoStep() {
    const int what = Below(10);
    if (what < 3) return Go(what == 0);
    if (what < 5) {
      Note("types");
      return Type(u"mot ");
    }
    constexpr int moving[] = {cmDelete,    cmDeleteBackward,   cmDeleteNextWord,     cmDeletePreviousWord,
                              cmDuplicate, cmMoveParagraphsUp, cmMoveParagraphsDown, cmPaste};
    std::vector<int> commands = ListCommands();  // those that change text or its look, and those that select
    std::erase_if(commands, [](int id) { return id < 3000 || id >= 20000 || (id >= 6000 && id < 7000); });
    const int any = commands[static_cast<size_t>(Below(static_cast<int>(commands.size())))];
    const int id = what < 8 ? any : what == 8 ? moving[Below(std::size(moving))] : Below(2) ? cmCollapseAll : any;
    collapses_ = id == cmCollapse || id == cmCollapseAll;
    repeats_ = id >= cmUndo && id <= cmRedoAll;  // also what was done before its text was hidden
    Note(std::to_string(id));
    ExecuteCommand(id);
    Run();
  }

  void Go(bool selects) {
    const TFragment reach = Doc.EditedField ? GetCaretStoryRange(Doc) : GetTextAndNotesRange(Doc);
    const int lastPar = std::min(reach.End.Par, Doc.Pars.Count() - 1);
    const int par = Doc.GetVisibleParBefore(reach.Start.Par + Below(lastPar - reach.Start.Par + 1));
    // Ends of paragraphs are where things go wrong.
    const int32_t length = Doc.GetParLength(par), places[] = {0, length - 1, Below(length)};
    Doc.SetCaretAt(par, places[Below(3)], INT32_MAX, Below(2) ? cfClearSelection : 0);
    Note("caret " + std::to_string(Doc.Caret.Par) + ":" + std::to_string(Doc.Caret.Offset));
    if (!selects) return;
    const int storyEnd = Doc.EditedField ? lastPar : Doc.GetStoryEnd(Doc.GetStory(par));
    const int to = std::min(storyEnd, Doc.Caret.Par + Below(4));
    const int32_t end = Below(Doc.GetParLength(to));
    Note("selects to " + std::to_string(to) + ":" + std::to_string(end));
    Doc.Select(Doc.Caret.Par, Doc.Caret.Offset, to, end);
  }

  void Note(const std::string& what) {
    Told += " " + what;
    RunningSeed += " " + what;
  }

  std::string Describe() {
    for (int par = 0; par < Doc.Pars.Count(); par++)  // collapsing is no step of the history
      Doc.Pars[par]->Format.Set(ppCollapsed, 0);
    Doc.StateFlags.set(sfCollapsedRangesStale);
    // Widths of tables and page numbers in headers are as the last layout left them.
    const TTemporaryViewMode pages(Doc, vmPageLayout);
    Doc.RewrapAll();
    Doc.FreePages();
    Doc.PaginateAll();
    UpdatePageFields(Doc);  // how many pages there are now
    return TDescriber(Doc).Describe();
  }

  std::mt19937 random_;
  bool collapses_ = false, repeats_ = false;
};

// The fault, and the steps that it takes.
std::string Explain(TSteps steps) {
  for (size_t i = steps.size(); i-- > 0;) {
    TSteps shorter = steps;
    shorter.erase(shorter.begin() + static_cast<ptrdiff_t>(i));
    if (!TCommandStory().Tell(shorter).empty()) steps = std::move(shorter);
  }
  TCommandStory story;
  const std::string fault = story.Tell(steps);
  return fault + "\nafter" + story.Told;
}

}  // namespace

TEST_F(CommandTest, AnySequenceCanBeUndoneAndRedone) {
  ForEachSeed(1, 6, [](unsigned seed) {
    std::mt19937 random(seed);
    TSteps steps(60);
    std::ranges::generate(steps, random);
    if (!TCommandStory().Tell(steps).empty()) ADD_FAILURE() << "seed " << seed << ": " << Explain(steps);
  });
}
