// Text comes to another one by many ways. What stands there in the end must not depend on the way.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "document/model/ParKinds.h"
#include "editing/Actions.h"
#include "editing/text/LeftLine.h"
#include "formats/Document.h"
#include "formats/paste/Copy.h"
#include "foundation/text/Encoding.h"

namespace {

constexpr std::string_view Kinds = "TCHI";  // text, centred text, heading, item

std::string MakePar(char kind, const std::string& text) {
  const char* format = kind == 'H'   ? R"(\pard\plain\s1\outlinelevel0\b\fs32 )"
                       : kind == 'I' ? R"(\pard\plain\s0\fs24\ls1\ilvl0\fi-360\li720 )"
                       : kind == 'C' ? R"(\pard\plain\s0\fs24\qc )"
                                     : R"(\pard\plain\s0\fs24 )";
  return format + text + "\\par\n";
}

struct TCase {
  TFragment Copied;
  TDocPos Place;
};

// Paragraphs of all kinds to come to, and behind them one or two of all kinds that come.
std::vector<TCase> BuildMeetings(TDoc& doc, const std::string& behind = "") {
  std::string rtf =
      R"({\rtf1\ansi{\stylesheet{\s0\fs24 Normal;}{\s1\sbasedon0\snext0\outlinelevel0\b\fs32 heading 1;}})"
      R"({\*\listtable{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;})"
      R"(\fi-360\li720}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})";
  int pars = 0;
  const auto add = [&](char kind, const std::string& text) {
    rtf += MakePar(kind, text);
    return pars++;
  };
  std::vector<TDocPos> places;
  add('T', "xx");
  for (const char kind : Kinds) {
    // "pa pb" has five characters: the places are its start, behind "pa" and its end. With the
    // empty paragraph below that makes 13 places.
    const int par = add(kind, "pa pb");
    for (const int32_t offset : {0, 2, 5}) places.push_back({par, offset});
    add('T', "xx");
  }
  places.push_back({add('T', ""), 0});
  add('T', "xx");
  std::vector<TFragment> copied;
  const auto addCopied = [&](int first, int last) {
    for (const int32_t from : {0, 3}) {
      // The end is behind the last mark, in front of it, or behind the first word; offset 3 starts
      // at the second word. The comparison drops ranges that would end before they begin, 3 to 2
      // in one paragraph. So one paragraph gives 5 ranges and two give 6: 116 in all, and 1508
      // cases.
      for (const TDocPos& to : {TDocPos{last + 1, 0}, {last, 5}, {last, 2}}) {
        if (TDocPos{first, from} < to) copied.push_back({{first, from}, to});
      }
    }
  };
  for (const char first : Kinds) {
    // pars is the index that the next add will give, so the range has to be noted before its
    // paragraphs are written.
    addCopied(pars, pars);
    add(first, "ca cb");
    add('T', "zz");
    for (const char second : Kinds) {
      addCopied(pars, pars + 1);
      add(first, "ca cb");
      add(second, "cc cd");
      add('T', "zz");
    }
  }
  EXPECT_TRUE(doc.LoadBytes(rtf + behind + "}"));
  std::vector<TCase> cases;
  for (const TFragment& range : copied) {
    for (const TDocPos& place : places) cases.push_back({range, place});
  }
  return cases;
}

// With the look of each paragraph.
std::vector<std::string> Describe(TDoc& doc, const TFragment& range) {
  std::vector<std::string> pars;
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const int32_t from = par == range.Start.Par ? range.Start.Offset : 0, end = doc.GetParLength(par) - 1;
    const int32_t to = par == range.End.Par ? std::min(range.End.Offset, end) : end;
    // A range that ends at offset 0 takes in the mark before but nothing of this paragraph, so it
    // gets no entry.
    if (par > range.Start.Par && par == range.End.Par && range.End.Offset == 0) break;
    // The kind is the index into the letters. Centred text reads "Tc:pa pb", plain text "T:pa pb".
    const std::string look(1, "THI|"[KindOf(*doc.Pars[par])]);
    pars.push_back(look + (doc.Pars[par]->Format[ppAlignment] == paCenter ? "c:" : ":") +
                   WideToUtf8(doc.GetText(MakeParFragment(par, from, to))));
  }
  return pars;
}

// Leaves the document as it was: the outcome is described first and then every step undone, so one
// TDoc serves all cases. The way finds the copied range selected.
std::vector<std::string> After(TDoc& doc, const TCase& test, const std::function<void()>& way) {
  doc.SetCaretAt(test.Copied.Start.Par, test.Copied.Start.Offset, INT32_MAX, cfClearSelection);
  doc.Select(test.Copied);
  way();
  const std::vector<std::string> pars = Describe(doc, doc.GetMainTextRange());
  while (doc.CanUndo()) doc.Undo();
  return pars;
}

std::string NameOf(TDoc& doc, const TCase& test) {
  return WideToUtf8(doc.GetRangeText(test.Copied)) + "to " + std::to_string(test.Place.Par) + "," +
         std::to_string(test.Place.Offset);
}

TEST(MeetingTexts, AreTheSameWhetherDroppedOrPasted) {
  TDoc doc;
  for (const TCase& test : BuildMeetings(doc)) {
    const auto paste = [&](bool cut) {
      const TPasteData data = CopySelection(doc);
      if (cut) {
        SelectLastMark(doc);
        doc.Do.DeleteText(doc.Selection, dfTrailingPars | dfSpacesByWord);
      }
      // The place is still right after a cut, because all places stand in paragraphs above those
      // that are copied.
      doc.SetCaretAt(test.Place.Par, test.Place.Offset, INT32_MAX, cfClearSelection);
      Paste(doc, data);
    };
    const std::vector<std::string> pasted = After(doc, test, [&] { paste(false); });
    EXPECT_EQ(pasted, After(doc, test, [&] { CopySelectionTo(doc, test.Place, false); })) << NameOf(doc, test);
    EXPECT_EQ(After(doc, test, [&] { paste(true); }), After(doc, test, [&] { CopySelectionTo(doc, test.Place, true); }))
        << NameOf(doc, test);
  }
}

// Above, below, or between the two parts of a sentence. They take the place of an empty line. What is but a part of a
// paragraph joins the words that it meets.
TEST(MeetingTexts, StayAsTheyAreWhenTheyAreParagraphs) {
  TDoc doc;
  const auto textOf = [](const std::string& par) { return par.substr(par.find(':') + 1); };
  for (const TCase& test : BuildMeetings(doc)) {
    const auto& [copied, place] = test;
    // Leaves out what lies in one paragraph, with or without its mark: here only ranges over two
    // paragraphs are tested.
    if (copied.End.Par == copied.Start.Par || (copied.End.Par == copied.Start.Par + 1 && copied.End.Offset == 0))
      continue;
    const TFragment all = doc.GetMainTextRange();
    const int32_t end = doc.GetParLength(place.Par) - 1;
    // What is expected is put together from the text before the paste: the part above the place,
    // what comes, and the part behind. At the end of a paragraph the part behind starts with the
    // next one. In the empty paragraph start and end are the same offset, so it adds nothing to
    // either part and vanishes.
    std::vector<std::string> wanted = Describe(doc, {all.Start, {place.Par, place.Offset}}),
                             come = Describe(doc, copied),
                             behind = Describe(doc, {place.Offset < end ? place : TDocPos{place.Par + 1, 0}, all.End});
    // A range from the middle of a paragraph begins with a mere part, which joins the words in
    // front of the place and takes their look: "T:pa" and "H:cb" become "T:pacb".
    if (copied.Start.Offset > 0 && place.Offset > 0) {
      wanted.back() += textOf(come.front());
      come.erase(come.begin());
    }
    // An end at offset 2 is the one that cuts a paragraph; the others, 5 and 0, complete it. Its
    // "cc" goes in front of the rest: "T: pb" becomes "T:cc pb".
    if (copied.End.Offset == 2 && place.Offset < end) {
      behind.front().insert(behind.front().find(':') + 1, textOf(come.back()));
      come.pop_back();
    }
    wanted.insert(wanted.end(), come.begin(), come.end());
    wanted.insert(wanted.end(), behind.begin(), behind.end());
    std::vector<std::string> pasted = After(doc, test, [&] {
      const TPasteData data = CopySelection(doc);
      doc.SetCaretAt(place.Par, place.Offset, INT32_MAX, cfClearSelection);
      Paste(doc, data);
    });
    for (auto* pars : {&wanted, &pasted}) {
      for (std::string& par : *pars) std::erase(par, ' ');  // one comes between words
    }
    EXPECT_EQ(pasted, wanted) << NameOf(doc, test);
  }
}

TEST(MeetingTexts, StayAsTheyAreBehindAHeadingThatAPageBreakEnds) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\ansi{\stylesheet{\s0\fs24 Normal;}{\s1\sbasedon0\snext0\outlinelevel0\b\fs32 )"
                            R"(heading 1;}})" +
                            MakePar('T', "texte") + MakePar('H', R"(Titre\page)") + MakePar('T', "fin") + "}"));
  const std::vector<std::string> pasted = After(doc, {{{0, 0}, {1, 0}}, {}}, [&] {
    const TPasteData data = CopySelection(doc);
    doc.SetCaretAt(1, 5, INT32_MAX, cfClearSelection);
    Paste(doc, data);
  });
  ASSERT_EQ(pasted.size(), 5u);  // the break stays in one of its own
  EXPECT_EQ(pasted[1], "H:Titre");
  EXPECT_EQ(pasted[2], "T:texte");
}

// Each place is served for itself, from the last to the first.
TEST(MeetingTexts, ComeToSeveralPlacesAlike) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par b c\par d\par x\par y\par z\par})"));
  doc.Select({{3, 0}, {5, 0}});
  const TPasteData data = CopySelection(doc);
  TCompoundFragment places(TFragment{{0, 0}, {0, 1}});
  places.Add({{1, 2}, {1, 3}});
  doc.SelectRanges(places);
  ASSERT_TRUE(Paste(doc, data));
  EXPECT_EQ(Describe(doc, doc.GetMainTextRange()).front(), "T:x");
}

// Over whole paragraphs of all kinds, their text, or a part of it: as over each of them alone.
TEST(MeetingTexts, ComeToSeveralPlacesAsToEach) {
  for (const char* behind : {"", R"(\sect fin\par)"}) {  // the ends of paragraphs go otherwise where sections end
    TDoc doc;
    for (const TCase& test : BuildMeetings(doc, behind)) {
      if (test.Place != TDocPos{1, 0}) continue;  // what comes, once
      // With its mark "pa pb" is six long: the whole paragraph, its text, and the part behind
      // "pa".
      for (const auto& [from, to] : {std::pair(0, 6), {0, 5}, {2, 5}}) {
        for (const bool plain : {false, true}) {
          const auto paste = [&](const std::vector<TCompoundFragment>& selections) {
            const TPasteData data = plain ? TPasteData::FromText(CopySelectionAsText(doc)) : CopySelection(doc);
            for (const TCompoundFragment& selection : selections) {
              doc.SelectRanges(selection);
              Paste(doc, data);
            }
          };
          TCompoundFragment all(MakeParFragment(1, from, to));
          std::vector<TCompoundFragment> each{all};
          for (const int par : {3, 5, 7}) {
            all.Add(MakeParFragment(par, from, to));
            // Inserted in front, so the single places run 7, 5, 3, 1. Pasting from the last to the
            // first keeps the numbers of the paragraphs that are still to come.
            each.insert(each.begin(), TCompoundFragment(MakeParFragment(par, from, to)));
          }
          EXPECT_EQ(After(doc, test, [&] { paste({all}); }), After(doc, test, [&] { paste(each); }))
              << NameOf(doc, test) << " over " << from << " to " << to << (plain ? ", plain" : "") << behind;
        }
      }
    }
  }
}

// As above a single one: once, where two cells of a row are selected. What a cell holds takes the place of both.
TEST(MeetingTexts, RowsComeAboveEachRowOfTheSelectedCells) {
  TDoc doc;
  const std::string row = R"(\trowd\cellx2000\cellx4000\pard\intbl )", table = row + R"(a\cell b\cell\row)";
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1)" + row + R"(x\cell y\cell\row\pard z\par)" + table + table + R"(\pard z\par)" +
                            table + R"(\pard z\par})"));
  // Paragraphs 4 and 5 are both cells of one row, 8 is the second cell of the next row and 11 the
  // first cell of the last table. 6 and 9 are row ends.
  TCompoundFragment cells(MakeParFragment(4, 0, 1));
  for (const int par : {5, 8, 11}) cells.Add(MakeParFragment(par, 0, 1));
  const auto paste = [&](const TFragment& copied, TPasteMode mode) {
    std::string pasted;
    const auto way = [&] {
      TPasteData data = CopySelection(doc);
      data.Mode = mode;
      doc.SelectRanges(cells);
      Paste(doc, data);
    };
    for (const std::string& par : After(doc, {copied, {}}, way)) pasted += par.substr(par.find(':') + 1) + ' ';
    return pasted;
  };
  // A row end has no text and leaves two spaces here. The copied row "x y" comes once above the
  // first "a b" although both its cells are selected.
  EXPECT_EQ(paste({{0, 0}, {3, 0}}, pmPaste), "x y  z x y  a b  x y  a b  z x y  a b  z ");
  for (const TPasteMode mode : {pmPaste, pmCurrentFormat})
    EXPECT_EQ(paste({{0, 0}, {0, 2}}, mode), "x y  z x x  a x  z x b  z ");
}

// The end of a row that is selected with it is none.
TEST(MeetingTexts, ComeToTheOnlyPlaceOfSeveralRanges) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1 a\par\trowd\cellx2000\intbl b\cell\row\trowd\cellx2000\cellx3000\intbl c\cell\cell\row\pard d\sect e\par})"));
  doc.Select({{6, 0}, {7, 1}});
  const TPasteData data = CopySelection(doc);
  // The first range goes from "a" to behind the end of the first row, the second holds just the
  // end of the second row, paragraph 5. Were that a place, the section break behind "d" would come
  // into the table, which the last loop looks for.
  TCompoundFragment places(TFragment{{0, 0}, {2, 1}});
  places.Add({{5, 0}, {5, 1}});
  doc.SelectRanges(places);
  doc.Caret = {5, 0};
  ASSERT_TRUE(Paste(doc, data));
  for (int par = 0; par < doc.Pars.Count(); par++) EXPECT_FALSE(doc.Pars[par]->GetSectionBreak() && doc.IsInTable(par));
}

}  // namespace
