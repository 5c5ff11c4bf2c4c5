// Every command at every place of tiny documents: with the caret there, and with each range selected, also with the
// last mark. Nothing breaks, and all of it can be undone and done again. These are some hundred thousand cases: a seed
// (tests/helpers/Seeds.h) is one part of them, and SEEDS=0-100 all.
#include "commands/clipboard/ClipboardManager.h"
#include "tests/commands/CommandWindow.h"
#include "tests/commands/HiddenText.h"
#include "tests/editing/TestDoc.h"
#include "tests/helpers/Seeds.h"
#include "ui/EditCommandIds.h"

namespace {

// The step between the cases of one seed: seed 3 takes the cases 3, 104, 205 and so on. The seeds
// 0 to 100 have different remainders, so together they take each case exactly once. As 101 is
// prime, the steps of one seed pass through different commands, unless the number of commands is a
// multiple of it.
constexpr size_t Parts = 101;

struct TTinyDocument {
  const char* Name;
  // The lambdas below become plain function pointers, so they can capture nothing. What a document
  // needs besides its text, such as a list or a picture, comes from doc, since the text refers to
  // it by handle.
  void (*Write)(TDoc& doc, TDocBuilder& text);

  // Without this, a failing test would show the parameter as raw bytes.
  friend void PrintTo(const TTinyDocument& document, std::ostream* out) { *out << document.Name; }
};

// clang-format off
const TTinyDocument Documents[] = {
    {"Text", [](TDoc&, auto& text) { text.Par(u"ab, c").Par(u"d"); }},
    {"Nothing", [](TDoc&, auto& text) { text.Par(); }},
    {"AnEmptyLineBehindText", [](TDoc&, auto& text) { text.Par(u"ab").Par(); }},
    {"ATableAlone", [](TDoc&, auto& text) { text.Row({u"a", u""}).Par(); }},
    {"ATableInText", [](TDoc&, auto& text) { text.Par(u"a").Row({u"b", u"c"}).Par(u"d"); }},
    {"Items", [](TDoc& doc, auto& text) {
       TAutoList* list = doc.NewAutoList();
       // Two characters, a zero and a dot. A literal beginning with a zero character would end
       // there and give an empty string.
       list->Levels[0].NumberText = list->Levels[1].NumberText = std::u16string{0, u'.'};
       const auto handle = static_cast<int32_t>(list->Handle());
       text.Par(u"a", {{ppList, handle}}).Par(u"b", {{ppList, handle}, {ppListLevel, 1}}).Par(u"", {{ppList, handle}}).Par(u"c");
     }},
    {"ASectionBreakAlone", [](TDoc&, auto& text) { text.SectionBreak().Par(); }},
    {"ASectionBreakInText", [](TDoc&, auto& text) { text.Par(u"a").SectionBreak(sbContinuous, u"b").Par(u"c"); }},
    {"Headings", [](TDoc&, auto& text) { text.Par(u"A", {{ppOutlineLevel, 0}}).Par(u"B", {{ppOutlineLevel, 1}}).Par(u"c"); }},
    {"FoldedHeadings", [](TDoc&, auto& text) {
       const TParFormat folded{{ppOutlineLevel, 0}, {ppCollapsed, 1}};
       text.Par(u"zq1").Par(u"zq2", folded).Par(u"zq3").Par(u"zq4", folded).Par(u"zq5");
     }},
    {"FoldedHeadingsBeforeText", [](TDoc&, auto& text) {
       text.Par(u"zq1", {{ppOutlineLevel, 1}, {ppCollapsed, 1}}).Par(u"zq2").Par(u"zq3", {{ppOutlineLevel, 0}}).Par(u"zq4");
     }},
    {"PageBreaks", [](TDoc&, auto& text) { text.Par(u"a").Special(scPageBreak).Par().Par(u"b").Special(scPageBreak).Par(u"c"); }},
    {"Notes", [](TDoc&, auto& text) { text.Text(u"a").Note(u"b").Text(u"c").Note(u"d", true).Par(); }},
    {"AField", [](TDoc&, auto& text) { text.Text(u"a").Field(fkField, ftNumWords, u"NUMWORDS", u"12").Par(u"b"); }},
    {"ALinkToABookmark", [](TDoc&, auto& text) {
       text.Field(fkField, ftHyperlink, u"HYPERLINK \\l \"ici\"", u"ab").Par().Field(fkBookmark, 0, u"ici", u"cd").Par();
     }},
    {"APicture", [](TDoc& doc, auto& text) {
       text.Text(u"a").Tag(tkShape, doc.CreatePictureShape(Fixture("pictures/bmp24.bmp"))->Handle()).Par(u"b");
     }},
};
// clang-format on

std::string Describe(const TFragment& place) {
  const auto pos = [](const TDocPos& p) { return std::to_string(p.Par) + ":" + std::to_string(p.Offset); };
  return pos(place.Start) + " to " + pos(place.End);
}

// Both ends of a place lie in the same story. A paragraph of length 2 has the offsets 0, 1 and 2
// and gives five places: 0-0, 0-1, 0-2, 1-1 and 1-2. The number grows with the square of the
// length, so the documents must stay tiny.
std::vector<TFragment> ListPlaces(TDocModel& doc) {
  std::vector<TFragment> places;
  for (const TStory story : {stMainText, stFootnotes, stEndnotes}) {
    std::vector<TDocPos> all;
    for (int par = doc.GetStoryStart(story); par <= doc.GetStoryEnd(story); par++) {
      for (int32_t offset = 0; offset <= doc.GetParLength(par); offset++) all.push_back({par, offset});
    }
    for (const TDocPos& from : all) {
      // The offset at the full length can end a range but not start one, and no caret is put
      // there.
      if (from.Offset == doc.GetParLength(from.Par)) continue;
      for (const TDocPos& to : all) {
        // A position paired with itself is an empty range, which stands for the caret alone.
        if (to >= from) places.push_back({from, to});
      }
    }
  }
  return places;
}

// One window serves many cases, so each case has to leave the document as it found it: places_ and
// folded_ are worked out once and hold only for the document as first written. After a fault that
// is no longer certain, and the test takes a new window.
class TTinyWindow : public TFreshWindow {
 public:
  explicit TTinyWindow(const TTinyDocument& document) {
    TDocBuilder text(Doc);
    document.Write(Doc, text);
    Open(200, 150);
    for (int par = 0; par < Doc.Pars.Count(); par++) {
      if (Doc.Pars[par]->Format[ppCollapsed] > 0) folded_.push_back(par);
    }
    places_ = ListPlaces(Doc);
    for (const int id : ListCommands()) {  // of text and its look
      if ((id >= 3000 && id < 6000) || (id >= 9000 && id < 20000)) commands_.push_back(id);
    }
  }

  size_t CountCases() const { return places_.size() * commands_.size(); }

  // What went wrong; empty when all is well, and as it was before.
  std::string Try(size_t index) {
    // The remainder picks the command and the quotient the place: with 50 commands, index 123 is
    // command 23 at place 2. CountCases() is the end of the valid indexes.
    const int id = commands_[index % commands_.size()];
    const std::string copied = id >= cmPaste && id <= cmPasteSpecial ? CopyAny(index) : "";
    const TFragment& place = places_[index / commands_.size()];
    Choose(place);
    const std::string name = "command " + std::to_string(id) + " at " + Describe(place) + copied;
    // The case stands in RunningSeed just while its command runs. The line is cut off again by its
    // length, the name and one line break.
    RunningSeed += name + "\n";
    const std::string fault = FindFaultOf(id);
    RunningSeed.resize(RunningSeed.size() - name.size() - 1);
    return fault.empty() ? "" : name + ": " + fault;
  }

 private:
  // From one of the other documents.
  std::string CopyAny(size_t index) {
    // Both choices depend on the index alone, so a case can be repeated exactly. With 16
    // documents, index 35 copies from number 3, ATableAlone; the factor 7 spreads the places
    // differently from the documents.
    const TTinyDocument& document = Documents[index % std::size(Documents)];
    TDoc source;
    TDocBuilder text(source);
    document.Write(source, text);
    const std::vector<TFragment> places = ListPlaces(source);
    const TFragment& place = places[index * 7 % places.size()];
    source.Select(place);
    // An empty range copies nothing, so the clipboard keeps what it held and the name of the case
    // gains no addition.
    if (!source.HasSelection()) return {};
    GetClipboardManager().Copy(source);
    return " with " + Describe(place) + " of " + document.Name + " copied";
  }

  void Choose(const TFragment& place) {
    // This also drops the selection of the previous case, which an empty place would otherwise
    // inherit.
    Doc.SetCaretAt(place.Start.Par, place.Start.Offset, INT32_MAX, cfClearSelection);
    if (!IsFragmentEmpty(place)) Doc.Select(place);
  }

  std::string FindFaultOf(int id) {
    // Taken after the place is chosen and before the command, as the state that undoing must bring
    // back. The way is: run, check, undo, compare, redo, compare, undo. Each early return leaves
    // the document changed.
    const std::string before = DumpState(Doc);
    const THiddenText hidden(Doc);
    try {
      ExecuteCommand(id);
      // Inside the try, so that an exception from here counts against the command too.
      Run();
    } catch (const std::exception& error) {
      return error.what();
    }
    // A command may have opened a header or footer. It is left before the state is checked and
    // dumped.
    if (Doc.EditedField) Doc.ToggleHeaderFooterEditing();
    if (std::string fault = FindFault(Doc); !fault.empty()) return fault;
    // These two commands may hide text, and the comparison of what is hidden is told so.
    const bool collapses = id == cmCollapse || id == cmCollapseAll;
    if (std::string fault = THiddenText(Doc).FindFault(hidden, collapses); !fault.empty()) return fault;
    const std::string after = DumpState(Doc);
    Doc.UndoAll();
    if (const std::string now = DumpState(Doc); now != before)
      return "undone, it differs:\n" + FirstDifference(now, before);
    Doc.RedoAll();
    if (const std::string now = DumpState(Doc); now != after)
      return "done again, it differs:\n" + FirstDifference(now, after);
    // The next case calls UndoAll() as well and expects to arrive at its own start, so no steps
    // may be left over in either direction.
    Doc.UndoAll();
    Doc.ClearRedo();
    Doc.CaretHighlightTime = 0;      // half of the time would go into drawing it
    for (const int par : folded_) {  // which is no step of the history
      if (Doc.Pars[par]->Format[ppCollapsed] == 0) Doc.ToggleCollapse(par);
    }
    return {};
  }

  std::vector<TFragment> places_;
  std::vector<int> commands_, folded_;
};

class TinyDocumentTest : public CommandTest, public testing::WithParamInterface<TTinyDocument> {};
// The names become part of the test names, where the test library takes only letters, digits and
// underscores. That is why they are written without spaces.
INSTANTIATE_TEST_SUITE_P(With, TinyDocumentTest, testing::ValuesIn(Documents),
                         [](const auto& document) { return document.param.Name; });

}  // namespace

TEST_P(TinyDocumentTest, EveryCommandWorksAtEveryPlace) {
  auto window = std::make_unique<TTinyWindow>(GetParam());
  ForEachSeed(0, 0, [&](unsigned seed) {
    for (size_t i = seed % Parts; i < window->CountCases(); i += Parts) {
      const std::string fault = window->Try(i);
      if (fault.empty()) continue;
      ADD_FAILURE() << "seed " << seed << ": " << fault;
      // The old window goes first. With the assignment alone, the new one would be built while the
      // old one still existed.
      window.reset();
      window = std::make_unique<TTinyWindow>(GetParam());
    }
  });
}
