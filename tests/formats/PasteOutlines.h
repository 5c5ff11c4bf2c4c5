// What the tests of pasting share: texts and tables as outlines, and that each paste is one step.
#pragma once

#include <gtest/gtest.h>

#include "editing/Actions.h"
#include "formats/Document.h"
#include "formats/paste/Copy.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/DocBuilder.h"

// "a|b|/c|d|/end¶": cells end with a bar, rows with a stroke.
inline std::string Outline(TDoc& doc) {
  std::u16string text;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    for (const char16_t c : doc.Pars[par]->GetText()) {
      text += c == scCellEnd        ? u'|'
              : c == scRowEnd       ? u'/'
              : c == scParEnd       ? u'¶'
              : c == scSectionBreak ? u'§'
              : c < 32              ? u'*'
                                    : c;
    }
    const TTableRow* row = doc.IsRowEnd(par) ? doc.GetTableRow(par) : nullptr;
    if (row && row->CellCount() != doc.GetCellIndex(par)) text += u"(wrong count)";
  }
  return WideToUtf8(text);
}

// The other way round, for texts and tables.
inline void Build(TDoc& doc, std::string_view outline) {
  std::string rtf = "{\\rtf1\\ansi ";
  for (size_t from = 0; from < outline.size();) {
    const size_t end = std::min(outline.find('/', from), outline.find("¶", from));
    const std::string_view part = outline.substr(from, end - from);
    const bool row = outline[end] == '/';
    if (row) rtf += "\\trowd";
    for (int cell = 1; cell <= std::count(part.begin(), part.end(), '|'); cell++)
      rtf += "\\cellx" + std::to_string(140 * cell);
    rtf += row ? "\\pard\\intbl " : "\\pard ";
    for (const char c : part) {
      if (c == '|')
        rtf += "\\cell ";
      else
        rtf += c;
    }
    rtf += row ? "\\row " : "\\par ";
    from = end + (row ? 1 : 2);
  }
  doc.StateFlags.set(sfEndWithParMark);
  ASSERT_TRUE(doc.LoadBytes(rtf + "}"));
}

inline void SelectPars(TDoc& doc, const std::vector<int>& pars) {
  doc.Selection.Reset();
  for (const int par : pars) doc.Selection.Gather(doc.GetParRange(par));
  doc.NormalizeSelection(doc.Selection);
  doc.Caret = doc.Selection[0].Start;
}

// Runs an action, undoes and redoes it.
inline std::string Outcome(TDoc& doc, const std::function<void()>& action) {
  const std::string before = DumpDocument(doc);
  action();
  const std::string after = DumpDocument(doc), outline = Outline(doc);
  if (after == before) return outline;
  EXPECT_EQ(doc.UndoSteps.size(), 1u);
  doc.Undo();
  EXPECT_EQ(DumpDocument(doc), before);
  doc.Redo();
  EXPECT_EQ(DumpDocument(doc), after);
  return outline;
}

constexpr const char* Letters = "a|b|c|/d|e|f|/g|h|i|/end¶";  // paragraphs 0 to 3, 4 to 7, 8 to 11, 12
constexpr const char* Digits = "1|2|/3|4|/end¶";              // 0 to 2, 3 to 5, 6

// The numbers of all items, one behind the other.
inline std::string NumbersOf(TDoc& doc) {
  doc.RenumberLists();
  std::u16string shown;
  for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
  std::erase_if(shown, [](char16_t c) { return c <= u' '; });
  return WideToUtf8(shown);
}
