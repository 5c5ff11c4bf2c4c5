// A hidden document for the tests of actions, which proves that they are undone and redone exactly.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "document/model/StateFlags.h"
#include "editing/DocEditing.h"
#include "tests/helpers/DocBuilder.h"

struct TUndoneDoc : TDocEditing {
  TUndoneDoc() { StateFlags.set(sfOffscreen); }

  void Mark(const TFragment& range) {
    Selection = IsFragmentEmpty(range) ? TCompoundFragment() : TCompoundFragment(range);
    Caret = range.Start;
    SelectionChanged();
  }
  void MarkPars(int first, int last) { Mark({{first, 0}, GetParEndPos(last)}); }
  void PutCaret(int par, int32_t offset) { Mark(MakeCaretFragment(par, offset)); }

  // The text of all stories: "|" ends a paragraph, "§" a section, "¤" a cell or row.
  std::string Text() {
    std::u16string text;
    for (int par = 0; par < Pars.Count(); par++) text += Pars[par]->GetText();
    for (char16_t& c : text) {
      if (c == scParEnd) c = u'|';
      if (c == scSectionBreak) c = u'§';
      if (c == scCellEnd || c == scRowEnd) c = u'¤';
      if (c == scTab) c = u'\t';
    }
    return WideToUtf8(text);
  }

  // Runs one action, undoes it and redoes it.
  void Act(const std::function<void()>& action) {
    const TState before = State();
    action();
    ASSERT_TRUE(StateFlags[sfActionChanged]);
    const TState after = State();
    Undo();
    EXPECT_EQ(State().Text, before.Text);
    EXPECT_TRUE(State() == before);
    Redo();
    EXPECT_EQ(State().Text, after.Text);
    EXPECT_TRUE(State() == after);
  }

 private:
  struct TState {
    std::string Text;
    int Fields;
    std::vector<std::pair<TSectionSettings, THeaderFooters>> Sections = {};
    bool operator==(const TState&) const = default;
  };
  TState State() {
    for (int par = 0; par < Pars.Count(); par++) Pars[par]->Normalize();
    UpdateSectionRanges();
    TState state{DumpDocument(*this), FieldObjects.Count()};
    for (const auto& section : Sections) state.Sections.emplace_back(*section, section->HeaderFooters);
    return state;
  }
};
