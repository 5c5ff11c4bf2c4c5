// Many commands after each other, wherever the caret happens to be: nothing breaks, and all of it can be undone and
// redone. What collapsed headings hide is lost only together with them, and nothing else becomes hidden.
#include <cstdlib>
#include <map>
#include <random>

#include "document/layout/FieldResults.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/StartStop.h"
#include "foundation/text/Text.h"
#include "tests/commands/CommandWindow.h"
#include "ui/EditCommandIds.h"

namespace {

constexpr char Shown = ' ', Twice = '+';

// The numbers behind "zq" in the text, and which one's heading hides each.
std::map<char, char> FindNumbers(TDoc& doc) {
  std::map<char, char> found;
  const auto numbersIn = [&](int par) {
    std::string numbers;
    const std::u16string text = LowerCaseW(doc.Pars[par]->GetText());
    for (size_t at = text.find(u"zq"); at != text.npos; at = text.find(u"zq", at + 1)) {
      if (const char16_t c = text[at + 2]; c >= u'1' && c <= u'9') numbers += static_cast<char>(c);
    }
    return numbers;
  };
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    int first = 0, last = 0;
    const bool hidden = doc.FindCollapsedRange(par, first, last);
    for (const char number : numbersIn(par)) {
      const std::string heading = hidden ? numbersIn(first - 1) : "";
      const bool isNew = found.emplace(number, !hidden ? Shown : heading.empty() ? '?' : heading[0]).second;
      if (!isNew) found[number] = Twice;
    }
  }
  return found;
}

std::string FindLostText(const std::map<char, char>& before, const std::map<char, char>& now, bool collapses) {
  for (const auto& [number, heading] : before) {
    const auto found = now.find(number);
    if (found == now.end() && now.contains(heading) && before.at(heading) != Twice)
      return std::string("lost: ") + number;
    const bool hidden = found != now.end() && found->second != Shown && found->second != Twice;
    if (hidden && heading == Shown && !collapses) return std::string("hidden: ") + number;
  }
  return {};
}

}  // namespace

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
      const TParFormat chapter{{ppOutlineLevel, 0}}, part{{ppOutlineLevel, 1}};
      builder.Par(u"Un zq1", chapter).Par(u"texte zq2").Par(u"Partie zq3", part).Par(u"texte zq4");
      builder.Par(u"Deux zq5", chapter).Par(u"texte zq6").Par(u"Trois zq7", chapter).Par(u"texte zq8");
      Open();
    }
    Doc.ClearUndo();
    const auto describe = [&] {  // collapsing is no step of the history
      for (int par = 0; par < Doc.Pars.Count(); par++) Doc.Pars[par]->Format.Set(ppCollapsed, 0);
      Doc.StateFlags.set(sfCollapsedRangesStale);
      // Widths of tables and page numbers in headers are as the last layout left them.
      const TTemporaryViewMode pages(Doc, vmPageLayout);
      Doc.RewrapAll();
      Doc.FreePages();
      Doc.PaginateAll();
      UpdatePageFields(Doc);  // how many pages there are now
      return TDescriber(Doc).Describe();
    };
    const std::string before = describe();
    std::string done;
    std::vector<int> commands;  // those that change text or its look, and those that select
    for (const int id : ListCommands()) {
      if (id >= 3000 && id < 20000 && (id < 6000 || id >= 7000)) commands.push_back(id);
    }
    for (int step = 0; step < 60; step++) {
      const int what = below(10);
      const std::map<char, char> numbers = FindNumbers(Doc);
      bool collapses = false;
      if (what < 3) {
        const TFragment reach = Doc.EditedField ? GetCaretStoryRange(Doc) : GetTextAndNotesRange(Doc);
        const int lastPar = std::min(reach.End.Par, Doc.Pars.Count() - 1);
        const int par = Doc.GetVisibleParBefore(reach.Start.Par + below(lastPar - reach.Start.Par + 1));
        // Ends of paragraphs are where things go wrong.
        const int32_t length = Doc.GetParLength(par), places[] = {0, length - 1, below(length)};
        Doc.SetCaretAt(par, places[below(3)], INT32_MAX, below(2) ? cfClearSelection : 0);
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
        constexpr int moving[] = {cmDelete,    cmDeleteBackward,   cmDeleteNextWord,     cmDeletePreviousWord,
                                  cmDuplicate, cmMoveParagraphsUp, cmMoveParagraphsDown, cmPaste};
        const int any = commands[static_cast<size_t>(below(static_cast<int>(commands.size())))];
        const int id = what < 8 ? any : what == 8 ? moving[below(std::size(moving))] : below(2) ? cmCollapseAll : any;
        // Undone and redone paragraphs come back as they were.
        collapses = id == cmCollapse || id == cmCollapseAll || (id >= cmUndo && id <= cmRedoAll);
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
      ASSERT_EQ(FindLostText(numbers, FindNumbers(Doc), collapses), "") << " after" << done;
    }
    if (Doc.EditedField) Doc.ToggleHeaderFooterEditing();
    const std::string after = describe();
    const int steps = Doc.UndoIndex;
    Doc.UndoAll();
    ASSERT_EQ(describe(), before) << done;
    while (Doc.UndoIndex < steps) Doc.Redo();
    ASSERT_EQ(describe(), after) << done;
    Doc.UndoAll();
    Run();
  }
}
