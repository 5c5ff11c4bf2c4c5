#include "editing/formatting/TextsBeside.h"

#include <algorithm>
#include <array>
#include <set>
#include <string>
#include <vector>

#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// Without its number and date.
class TTitles {
 public:
  TTitles() {
    for (DWORD i = 0; i < 12; i++) names_.insert(LowerCaseW(GetLocaleInfoW(UserLocale, LOCALE_SMONTHNAME1 + i)));
    for (DWORD i = 0; i < 7; i++) names_.insert(LowerCaseW(GetLocaleInfoW(UserLocale, LOCALE_SDAYNAME1 + i)));
  }

  std::u16string Of(const TPar& heading) const {
    std::u16string title, word;
    for (const char16_t c : LowerCaseW(heading.GetText())) {
      if (c > u' ' && c != scNoBreakSpace) {
        word += c;
        continue;
      }
      const bool hasDigit = word.find_first_of(u"0123456789") != word.npos;
      if (!word.empty() && !hasDigit && !names_.contains(word)) title += word + u' ';
      word.clear();
    }
    return title;
  }

 private:
  std::set<std::u16string> names_;
};

void NumberTexts(const std::vector<std::pair<int, std::u16string>>& chapters, std::map<int, int>& texts) {
  std::map<std::u16string, int> counts;
  for (const auto& [par, title] : chapters) counts[title]++;
  const auto isRepeated = [&](const auto& chapter) { return counts.at(chapter.second) > 1; };
  std::set<std::u16string> titles;  // of this text that others have, too
  int text = 0;
  auto next = chapters.begin();
  for (auto chapter = chapters.begin(); chapter != chapters.end(); ++chapter) {
    next = std::find_if(std::max(chapter, next), chapters.end(), isRepeated);
    const bool goesOn = next != chapters.end() && !titles.contains(next->second);
    const bool begins = next == chapter ? !goesOn || titles.empty() : !goesOn && !titles.empty();
    if (begins) {
      text++;
      titles.clear();
    }
    if (next == chapter) titles.insert(chapter->second);
    texts[chapter->first] = text;
  }
}

}  // namespace

std::map<int, int> FindTextsBeside(const TDocModel& doc, const std::map<int, int>& headings) {
  const TTitles titles;
  std::array<std::vector<std::pair<int, std::u16string>>, BodyText> chapters;  // of each level, below the same heading
  std::map<int, int> texts;
  const auto close = [&](size_t level) {
    for (; level < chapters.size(); level++) {
      NumberTexts(chapters[level], texts);
      chapters[level].clear();
    }
  };
  for (const auto& [heading, level] : headings) {
    close(static_cast<size_t>(level) + 1);
    chapters[static_cast<size_t>(level)].emplace_back(heading, titles.Of(*doc.Pars[heading]));
  }
  close(0);
  return texts;
}
