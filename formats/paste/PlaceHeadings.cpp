/*
 * Sorts the heading styles of a document by whether their headings have numbers, and keeps a
 * format of each list that gives them. FindNumbersOfHeadings goes through the main text once, then
 * AddNextLevels derives formats for deeper styles, and a last pass judges the styles without a
 * numbered heading. That pass leaves out what is in Numbered, so the derived formats have to be
 * there before it.
 */
#include "formats/paste/PlaceHeadings.h"

#include <algorithm>

#include "editing/formatting/ListItems.h"

const TAutoList& ListOf(const TParFormat& format) {
  return *TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]));
}

int LevelOf(const TParFormat& item) {
  return ListOf(item).SingleLevel ? 0 : std::clamp(item[ppListLevel], 0, TAutoList::LevelCount - 1);
}

// The text of a number holds a level as the character with that code: char16_t(0) for the
// outermost one.
bool ShowsLevel(const TListLevel& numbers, int level) {
  return numbers.NumberText.find(static_cast<char16_t>(level)) != std::u16string::npos;
}

namespace {

int32_t ListNumber(const TParFormat& format) { return format[ppList]; }

// Where chapters are numbered by hand and have no sections yet, their list may have the numbers for these: "1.1".
void AddNextLevels(const TDocFiles& doc, TNumbersOfHeadings& found) {
  auto& numbered = found.Numbered;
  // From the top down, as a style foreseen in one round can be the one above in the next.
  for (int id = siHeading1 + 1; id <= siHeading9; id++) {
    const int style = doc.Styles.IndexOfId(id);
    const auto above = numbered.find(doc.Styles.IndexOfId(id - 1));
    if (style < 0 || above == numbered.end() || numbered.contains(style) || found.Plain.contains(style) ||
        doc.Styles[style]->HasList() || doc.Styles[above->first]->HasList())
      continue;
    const TAutoList& list = ListOf(above->second.front());
    const int outer = LevelOf(above->second.front()), level = outer + 1;
    // The level has to exist before its text is looked at. Below a chapter of level 0, level 1
    // counts only if its text also shows level 0.
    if (list.SingleLevel || level == TAutoList::LevelCount || !ShowsLevel(list.Level(level), outer)) continue;
    TParFormat next = above->second.front();
    next.Set(ppListLevel, level);
    for (const TParProp prop : {ppFirstIndent, ppLeftIndent}) next.Set(prop, list.Level(level).ParFormat[prop]);
    numbered[style] = {next};
    found.Foreseen.insert(style);
  }
}

}  // namespace

TNumbersOfHeadings FindNumbersOfHeadings(const TDocFiles& doc, int place) {
  TNumbersOfHeadings found;
  for (int index = 0; index <= doc.GetStoryEnd(stMainText); index++) {
    const TPar& par = *doc.Pars[index];
    const TStyle* style = par.GetStyle();
    if (!style || !style->IsHeading() || par.Length() < 2 || doc.Selection.ContainsPos({index, 0})) continue;
    const int key = par.Format[ppStyle];
    if (!par.GetList() || !ShowsNumbers(par.Format)) {
      found.Plain.insert(key);
      continue;
    }
    std::vector<TParFormat>& numbered = found.Numbered[key];
    const auto known = std::ranges::find(numbered, par.Format[ppList], ListNumber);
    // With lists A and B above the place and C below, the order is B, A, C. Another heading of A
    // above the place makes it A, B, C.
    if (known == numbered.end())
      numbered.insert(index < place ? numbered.begin() : numbered.end(), par.Format);
    else if (index < place)
      std::rotate(numbered.begin(), known, known + 1);
  }
  AddNextLevels(doc, found);
  for (int index = 0; index < doc.Styles.Count(); index++) {
    const TStyle& style = *doc.Styles[index];
    if (!style.IsHeading() || found.Numbered.contains(index) || (style.HasList() && ShowsNumbers(style.ParFormat)))
      continue;
    if (found.Plain.contains(index))
      found.AllPlain.insert(index);
    else if (found.Numbered.empty() ? !found.Plain.empty() : style.HasList())
      found.Unused.insert(index);
  }
  return found;
}
