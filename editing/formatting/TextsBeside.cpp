#include "editing/formatting/TextsBeside.h"

#include <algorithm>
#include <array>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// What has the style of titles, or a date, names a text, which numbers and dates tell from others: "Procès-verbal 1",
// "Séance du 8 avril". "Lot 1" and "Lot 2" are chapters of one.
struct TTitle {
  std::u16string Text;
  bool NamesText;
};

class TTitles {
 public:
  TTitles() {
    for (DWORD i = 0; i < 12; i++) names_.insert(LowerCaseW(GetLocaleInfoW(UserLocale, LOCALE_SMONTHNAME1 + i)));
    for (DWORD i = 0; i < 7; i++) names_.insert(LowerCaseW(GetLocaleInfoW(UserLocale, LOCALE_SDAYNAME1 + i)));
  }

  TTitle Of(const TPar& heading) const {
    std::u16string title, common, word;
    bool namesText = heading.Format[ppOutlineLevel] >= BodyText;
    for (const char16_t c : LowerCaseW(heading.GetText())) {
      if (c > u' ' && c != scNoBreakSpace) {
        word += c;
        continue;
      }
      const bool isName = names_.contains(word);
      namesText |= isName || std::ranges::count_if(word, [](char16_t d) { return d >= u'0' && d <= u'9'; }) >= 4;
      if (!isName && word.find_first_of(u"0123456789") == word.npos) common += word + u' ';
      title += word + u' ';
      word.clear();
    }
    return {namesText ? common : title, namesText};
  }

 private:
  std::set<std::u16string> names_;
};

// Chapters below one heading, by the numbers of their titles.
class TSiblings {
 public:
  void Add(int heading, const TTitle& title) {
    headings_.push_back(heading);
    titles_.push_back(numbers_.try_emplace(title.Text, numbers_.size()).first->second);
    if (title.NamesText) ofTexts_.insert(titles_.back());
  }

  void NumberTexts(std::map<int, int>& texts) const {
    std::vector<int> counts(numbers_.size());
    for (const size_t title : titles_) counts[title]++;
    TSplit best{std::vector<int>(titles_.size())};
    for (size_t title = 0; title < counts.size(); title++) {
      TSplit split = counts[title] > 1 ? SplitBefore(title, counts) : TSplit();
      if (split.InAll > best.InAll) best = std::move(split);
    }
    for (size_t i = 0; i < titles_.size(); i++) texts[headings_[i]] = best.Texts[i];
  }

 private:
  struct TSplit {
    std::vector<int> Texts;  // of each chapter
    int InAll = 0;           // chapters whose titles all texts have
  };

  // A text goes on to its last title that comes again elsewhere, but has none twice. A single title makes texts only
  // where it names them and they touch: two offers for "Lot 1" are none.
  TSplit SplitBefore(size_t first, const std::vector<int>& counts) const {
    TSplit split{std::vector<int>(titles_.size())};
    const auto isText = [](int text) { return text > 0; };
    std::vector<int> lastText(counts.size()), hits(counts.size());
    int text = 0;
    size_t end = titles_.size();  // of the text so far; behind all chapters where none is open
    for (size_t i = 0; i < titles_.size(); i++) {
      const size_t title = titles_[i];
      if (title == first) {
        text++;
        end = i;
      }
      if (end > i || counts[title] == 1) continue;
      if (lastText[title] == text) {
        end = titles_.size();
        continue;
      }
      lastText[title] = text;
      hits[title]++;
      while (end <= i) split.Texts[end++] = text;
    }
    const auto common = std::ranges::count(hits, text);
    const auto last = std::find_if(split.Texts.rbegin(), split.Texts.rend(), isText).base();
    const bool touch = std::all_of(std::ranges::find_if(split.Texts, isText), last, isText);
    if (common > 1 || (touch && ofTexts_.contains(first))) split.InAll = text * static_cast<int>(common);
    return split;
  }

  std::map<std::u16string, size_t> numbers_;
  std::set<size_t> ofTexts_;
  std::vector<int> headings_;
  std::vector<size_t> titles_;
};

}  // namespace

std::map<int, int> FindTextsBeside(const TDocModel& doc, const std::map<int, int>& headings) {
  const TTitles titles;
  std::array<TSiblings, BodyText> chapters;  // of each level
  std::map<int, int> texts;
  const auto close = [&](size_t level) {
    for (; level < chapters.size(); level++) std::exchange(chapters[level], {}).NumberTexts(texts);
  };
  for (const auto& [heading, level] : headings) {
    close(static_cast<size_t>(level) + 1);
    chapters[static_cast<size_t>(level)].Add(heading, titles.Of(*doc.Pars[heading]));
  }
  close(0);
  return texts;
}
