// Text typed, deleted and formatted, and all of it undone to the last tag.
#include <gtest/gtest.h>

#include <map>
#include <numeric>
#include <random>

#include "editing/DocEditing.h"
#include "foundation/settings/Options.h"
#include "tests/helpers/DocBuilder.h"

using namespace std::string_literals;

namespace {

struct TTestDoc : TDocEditing {
  TTestDoc() { StateFlags.set(sfOffscreen); }
};

void Type(TDocEditing& doc, std::u16string_view text) {
  for (const char16_t c : text) {
    doc.Do.TypeText({&c, 1});
    if (c >= 32) doc.UndoSteps.back()->Flags |= c == u' ' ? ofWordBreak : ofWordChar;
  }
}

std::u16string Text(TDocModel& doc) {
  std::u16string text;
  for (int par = 0; par < doc.StoryCounts[stMainText]; par++) text += doc.Pars[par]->GetText();
  std::replace(text.begin(), text.end(), char16_t{scParEnd}, u'|');
  return text;
}

// What every edit must leave behind; empty when all is well.
std::string FindFault(TDocModel& doc) {
  int open = 0;
  std::map<uint32_t, int> marks;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    TPar& p = *doc.Pars[par];
    const std::u16string text = p.GetText();
    const auto ends = [](char16_t c) {
      return c == scParEnd || c == scSectionBreak || c == scCellEnd || c == scRowEnd;
    };
    const std::string place = " in paragraph " + std::to_string(par);
    if (text.empty() || !ends(text.back())) return "no mark at the end" + place;
    if (std::any_of(text.begin(), text.end() - 1, ends)) return "a mark inside" + place;
    const bool table = text.back() == scCellEnd || text.back() == scRowEnd;
    if (table && !doc.IsInTable(par)) return "a cell outside of a table" + place;
    const int cells = open;
    if (text.back() == scCellEnd) open++;
    if (text.back() == scRowEnd) open = 0;
    if (!doc.IsInTable(par) && open > 0) return "an unfinished row" + place;
    if (text.back() == scRowEnd) {
      const TTableRow* row = doc.GetTableRow(par);
      if (text.size() > 1) return "text beside the end of a row" + place;
      if (!row || cells != row->CellCount()) return "a row with other cells than it says" + place;
    }
    for (const TContentItem& item : p.Content) {
      if (!item.IsField()) continue;
      if (!TField::FromHandle(item.Value)) return "the mark of no field" + place;
      marks[item.Value] += item.Kind == tkFieldBegin ? 1 : 100;
    }
  }
  for (const auto& [field, count] : marks) {
    if (count != 101) return "a field with one mark";
  }
  for (const auto& [handle, count] : marks) {
    const TField* field = TField::FromHandle(handle);
    const bool part = field->Kind == fkNoteRef || field->Kind == fkNote;
    if (part && (!field->Related || !doc.FieldObjects.Contains(field->Related))) return "a note without its reference";
  }
  if (static_cast<int>(marks.size()) != doc.FieldObjects.Count()) return "a field without marks";
  return {};
}

}  // namespace

TEST(Typing, WordsAreUndoneWhole) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  Type(doc, u"ab cd ");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"ab |");
  doc.Redo();
  doc.Undo();
  Type(doc, u"cd");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"ab|");
  doc.UndoAll();
  EXPECT_EQ(Text(doc), u"|");
  doc.RedoAll();
  EXPECT_EQ(Text(doc), u"ab cd|");
}

TEST(Typing, EnterSplitsAndControlCodesStayOut) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  doc.Do.TypeText(u"a\r\nb\r\rc\x0001\x001E");
  EXPECT_EQ(Text(doc), u"a|b||c|");
}

TEST(Typing, EnterTakesTheNextStyleAndEndsAList) {
  TTestDoc doc;
  const int plain = doc.Styles.Count();
  doc.Styles.NewStyle()->StoredName = u"Plain";
  TStyle& title = *doc.Styles.NewStyle();
  title.StoredName = u"Title";
  title.NextStyle = plain;
  TAutoList* list = doc.NewAutoList();
  TDocBuilder builder(doc);
  builder.Par(u"Titre", {{ppStyle, plain + 1}});
  builder.Par(u"point", {{ppStyle, plain}, {ppList, static_cast<int32_t>(list->Handle())}});
  doc.SetCaretAt(1, 5);
  Type(doc, u"\r");
  EXPECT_TRUE(doc.Pars[2]->GetList());
  Type(doc, u"\r");
  EXPECT_FALSE(doc.Pars[2]->GetList());
  EXPECT_FALSE(doc.Pars[3]->GetList());
  doc.SetCaretAt(0, 5);
  Type(doc, u"\r");
  EXPECT_EQ(doc.Pars[0]->Format[ppStyle], plain + 1);
  EXPECT_EQ(doc.Pars[1]->Format[ppStyle], plain);
  doc.UndoAll();
  EXPECT_EQ(Text(doc), u"Titre|point|");
}

TEST(Deleting, JoinsParagraphsInTheFormatOfTheFirst) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"abc", {{ppAlignment, 1}}).Par(u"def");
  const std::string before = DumpDocument(doc);
  doc.Do.DeleteText(MakeFragment(0, 1, 1, 2));
  EXPECT_EQ(Text(doc).substr(0, 3), u"af|");
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], 1);
  doc.Undo();
  EXPECT_EQ(DumpDocument(doc), before);
}

TEST(Formatting, IndentsKeepTheLeftmostEdge) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"abc", {{ppLeftIndent, 720}});
  doc.Caret = {0, 0};
  doc.Do.FormatParagraphs(TParFormat{{ppFirstIndent, -360}});
  EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], 1080);
  EXPECT_EQ(doc.Pars[0]->Format[ppFirstIndent], -360);
  doc.Do.FormatParagraphs(TParFormat{{ppLeftIndent, 0}});
  EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], 360);
}

// Whatever a user does, undoing all of it gives the first document back, and redoing all of it the last.
TEST(Formatting, TwoWordsOfOneParagraphAreUndoneAsOne) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un deux trois");
  TCompoundFragment words(MakeParFragment(0, 0, 2));
  words.Add(MakeParFragment(0, 8, 13));
  doc.Do.FormatParagraphs(words, TParFormat{{ppAlignment, paCenter}});
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  doc.Undo();
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
}

TEST(Deleting, TheLastParagraphGoesWhole) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"un");
  const TField* bookmark = builder.Begin(fkBookmark, 0, u"ici");
  builder.Text(u"deux").End(bookmark).Par(u"");
  doc.Do.DeleteText(doc.GetParRange(1), dfTrailingPars);
  EXPECT_EQ(Text(doc), u"un|");
  EXPECT_EQ(FindFault(doc), "");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"un|deux|");
}

TEST(History, RandomActionsGoBackAndForth) {
  for (unsigned seed = 0; seed < 1000; seed++) {
    std::mt19937 random(seed);
    const auto below = [&](int limit) {
      return static_cast<int>(random() % static_cast<unsigned>(std::max(1, limit)));
    };
    TTestDoc doc;
    TDocBuilder(doc)
        .Par(u"Titre", {{ppOutlineLevel, 0}})
        .Text(u"Du texte, ")
        .Format({{cpBold, 1}})
        .Text(u"puis du gras")
        .Par()
        .Field(fkBookmark, 0, u"signet", u"dans le signet")
        .Par(u" et après")
        .Row({u"a", u"b", u"c"})
        .Row({u"d", u"e", u"f"})
        .Text(u"Une note")
        .Note(u"Texte de la note")
        .Par(u" suit.")
        .Field(fkField, ftDate, u"DATE", u"26 décembre")
        .Par();
    const std::string first = DumpDocument(doc);
    const auto position = [&] {
      const int par = below(doc.Pars.Count());
      return TDocPos{par, below(doc.GetParLength(par))};
    };
    const auto range = [&] {
      TFragment r{position(), position()};
      if (r.End < r.Start) std::swap(r.Start, r.End);
      if (doc.GetStory(r.Start.Par) != doc.GetStory(r.End.Par)) r.End = r.Start;
      return r;
    };
    for (int step = 0; step < 12; step++) {
      const TFragment r = range();
      doc.Selection.Reset();
      doc.Caret = r.Start;
      const int action = below(27);
      const std::string before = DumpDocument(doc);
      switch (action) {
        case 0:
          doc.Do.TypeText(u"mot ");
          break;
        case 1:
          doc.Do.TypeText(u"\r");
          break;
        case 2:
          doc.Do.DeleteText(r);
          break;
        case 3:
          doc.Do.ReplaceText(r, u"remplacé");
          break;
        case 4:
          doc.Do.FormatFont(r, TCharFormat{{cpItalic, below(2)}, {cpSize, 20 + below(9)}});
          break;
        case 5:
          doc.Do.FormatParagraphs(r, TParFormat{{ppAlignment, below(4)}, {ppSpaceBefore, below(400)}});
          break;
        case 6:
          doc.Select(r);
          doc.Do.ApplyStyle(below(doc.Styles.Count()));
          break;
        case 7: {
          TAutoList list;
          list.SingleLevel = below(2) == 0;
          list.Levels[0].NumberText = u"\0."s;
          doc.Select(r);
          doc.Do.ApplyAutoList(list);
          break;
        }
        case 8:
          doc.Select(r);
          doc.Do.RemoveListFormat();
          break;
        case 9:
          doc.Select(r);
          doc.Do.StepListLevel(1 - 2 * below(2));
          break;
        case 10:
          doc.Do.InsertTable(1 + below(3), 1 + below(4));
          break;
        case 11:
          if (doc.IsInTable(doc.Caret.Par)) doc.Do.InsertRows(below(2) == 0);
          break;
        case 12:
          if (doc.IsInTable(doc.Caret.Par)) doc.Do.InsertColumns(below(2) == 0);
          break;
        case 13:
          doc.Select(r);
          if (doc.IsSelectionInOneTable()) doc.Do.DeleteCells(TDeleteCells(below(4)));
          break;
        case 14:
          if (doc.IsInTable(doc.Caret.Par)) doc.Do.NextCell();
          break;
        case 21:
          doc.Select(r);
          below(2) ? doc.Do.JoinParagraphs() : doc.Do.SplitParagraphs();
          break;
        case 22:
          doc.Select(r);
          doc.Do.SortParagraphs(below(2) == 0);
          break;
        case 23:
          doc.Do.MoveParagraphs(below(2) == 0);
          break;
        case 24:
          doc.Select(r);
          doc.Do.InsertBookmark(doc.MakeBookmarkName(r));
          break;
        case 25:
          doc.Select(r);
          doc.Do.InsertHyperlink(u"HYPERLINK \"x\"", below(2) ? u"lien" : u"");
          doc.Do.RemoveHyperlink();
          break;
        case 26:
          doc.Do.InsertNote(below(2) == 0);
          break;
        case 16:
          doc.Select(r);
          doc.Do.MergeCells();
          break;
        case 17:
          doc.Do.SplitCells(1 + below(3), 1 + below(3));
          break;
        case 18:
          doc.Do.SplitTable();
          break;
        case 19:
          doc.Do.TableToText(below(2) ? u';' : u'\0');
          break;
        case 20:
          doc.Select(r);
          doc.Do.TextToTable(1 + below(3), below(2) ? u' ' : u'\0');
          break;
        case 15:
          if (doc.IsInTable(doc.Caret.Par)) below(2) ? doc.Do.EqualizeColumns() : doc.Do.EqualizeRows();
          break;
      }
      ASSERT_EQ(std::accumulate(doc.StoryCounts.begin(), doc.StoryCounts.end(), 0), doc.Pars.Count()) << seed;
      ASSERT_EQ(FindFault(doc), "") << "seed " << seed << ", action " << action << " on " << r.Start.Par << ","
                                    << r.Start.Offset << " to " << r.End.Par << "," << r.End.Offset << "\n"
                                    << before << "\n"
                                    << DumpDocument(doc);
    }
    const std::string last = DumpDocument(doc);
    doc.UndoAll();
    ASSERT_EQ(DumpDocument(doc), first) << "seed " << seed;
    doc.RedoAll();
    ASSERT_EQ(DumpDocument(doc), last) << "seed " << seed;
  }
}
