// A document of several pages for the tests of what is generated from it.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "foundation/core/DocFormats.h"
#include "tests/editing/TestDoc.h"

struct TThesis : TTestDoc {
  // rtf: the text, in which "\s1" is a heading.
  explicit TThesis(const std::string& rtf) {
    const std::string whole = rtf.starts_with("{\\rtf") ? rtf : Header + rtf + "}";
    EXPECT_TRUE(LoadBytes(whole));
  }
  static constexpr const char* Header =
      R"({\rtf1\ansi\deflang1036{\stylesheet{\s0 Normal;}{\s1\sbasedon0\b\fs32 heading 1;}{\s2\sbasedon0\i heading 2;}})"
      R"(\paperw11905\paperh16838\margl1417\margr1417 )";

  TField* Find(TFieldType type) {
    const TList<TField*> fields = CollectFields(GetMainTextRange(), fkField, type);
    return fields.IsEmpty() ? nullptr : fields[0];
  }
  // "|" ends a paragraph, "§" a section.
  std::string TextOf(TFieldType type) {
    const TFragment range = Find(type) ? GetFieldRange(*Find(type)) : TFragment();
    std::u16string text;
    for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) text += Pars[par]->GetText();
    for (char16_t& c : text) c = c == scParEnd ? u'|' : c == scSectionBreak ? u'§' : c == scTab ? u'\t' : c;
    return WideToUtf8(text);
  }
  std::array<int, 3> Counts() {
    UpdateFieldIndex();
    return {Pars.Count(), static_cast<int>(Sections.size()), Bookmarks.Count()};
  }
  // One undo takes all of it back, and one redo brings it again.
  void Act(const std::function<void()>& action) {
    const std::string before = DumpState(*this);
    action();
    EXPECT_EQ(FindFault(*this), "");
    const std::string after = DumpState(*this);
    Undo();
    EXPECT_EQ(DumpState(*this), before);
    Redo();
    EXPECT_EQ(DumpState(*this), after);
  }
  std::string Saved() { return WriteDocument(FileOptions(dfRTF)); }
};
