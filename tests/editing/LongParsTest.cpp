// Typing in a long paragraph wraps only some of its lines again.
#include <gtest/gtest.h>

#include <random>

#include "document/layout/DocLayout.h"
#include "tests/editing/TestDoc.h"

namespace {

struct TPairs : THyphenator {  // "ab-cd-ef"
  TPairs() { Hyphenator = this; }
  ~TPairs() override { Hyphenator = nullptr; }
  std::vector<int> GetBreakPositions(int32_t language, std::u16string_view word) override {
    std::vector<int> positions;
    for (int i = 2; i + 2 <= std::ssize(word); i += 2) positions.push_back(i);
    return positions;
  }
};

}  // namespace

TEST(LongPars, LinesAreThoseOfAFreshLayoutAfterAnyEdit) {
  const TPairs hyphenator;
  for (unsigned seed = 0; seed < 40; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto number = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); };
    const auto word = [&] {
      std::u16string text;
      for (int i = number(12) == 0 ? number(300) : number(9); i >= 0; i--) text += u"aeimrst/"[number(7)];
      return text + (number(40) == 0 ? u'\t' : u' ');
    };
    TTestDoc doc;
    doc.Hyphenation.Automatic = seed % 2 == 0;
    doc.Hyphenation.ConsecutiveLimit = seed % 3;
    doc.Sections[0]->PageSetup.Width = doc.Sections[0]->PageSetup.Left + doc.Sections[0]->PageSetup.Right + 2400;
    TDocBuilder builder(doc);
    builder.Par(u"Avant");
    for (int i = 0; i < 300; i++) builder.Text(word());
    builder.Par({}, {{ppAlignment, static_cast<int32_t>(seed % 4)}}).Par(u"Après");
    doc.PaginateAll();
    for (int edit = 0; edit < 12; edit++) {
      const int at = number(doc.GetParLength(1) - 2), end = std::min(at + number(20), doc.GetParLength(1) - 1);
      const TFragment range = MakeParFragment(1, at, end);
      doc.SetCaretAt(1, at);
      if (const int kind = number(4); kind == 0) {
        doc.Do.DeleteText(range);
      } else if (kind == 1) {
        doc.Do.FormatFont(TCompoundFragment(range), {{cpSize, 8 + number(9)}});
      } else if (kind == 2) {
        doc.Undo();
      } else {
        doc.Do.TypeText(number(2) == 0 ? word() : u"i");
      }
      doc.AfterEdit();
      doc.PaginateAll();
      const std::string changed = doc.DumpPages();
      doc.FreePages();
      doc.RewrapAll();
      doc.PaginateAll();
      const std::string fresh = doc.DumpPages();
      const auto differ = std::mismatch(changed.begin(), changed.end(), fresh.begin(), fresh.end()).first;
      const size_t line = changed.rfind('\n', static_cast<size_t>(differ - changed.begin())) + 1;
      ASSERT_EQ(changed.substr(line, 200), fresh.substr(std::min(line, fresh.size()), 200)) << "edit " << edit;
    }
  }
}
