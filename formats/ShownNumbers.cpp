/*
 * Carries the visible numbers of lists from a text to a copy of a part of it. They travel as one
 * string, a line for each numbered paragraph, and are matched with the paragraphs of the copy by
 * their order alone.
 */
#include "formats/ShownNumbers.h"

#include <algorithm>
#include <vector>

#include "formats/DocFiles.h"
#include "formats/paste/Copy.h"

namespace {

std::vector<TPar*> FindNumberedPars(TDocFiles& doc, const TCompoundFragment& ranges) {
  std::vector<TPar*> numbered;
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      // A range that ends at the start of a paragraph doesn't hold it, unless the range is empty.
      if (par == range.End.Par && range.End.Offset == 0 && par > range.Start.Par) break;
      if (doc.Pars[par]->HasVisibleListNumber()) numbered.push_back(doc.Pars[par]);
    }
  }
  return numbered;
}

}  // namespace

std::u16string GetShownNumbers(TDocFiles& doc) {
  std::u16string numbers;
  for (TPar* par : FindNumberedPars(doc, GetCopiedRanges(doc))) {
    std::u16string text = par->GetListNumberText();
    // The last character is what separates the number from the text.
    if (par->GetList()->Level(par->Format[ppListLevel]).Follow != followNothing && !text.empty()) text.pop_back();
    numbers += text + u'\r';
  }
  return numbers;
}

void ShowNumbers(TDocFiles& copy, std::u16string_view numbers) {
  const std::vector<TPar*> pars = FindNumberedPars(copy, TCompoundFragment(copy.GetMainTextRange()));
  // With another count, numbers would land on the wrong paragraphs, so none are set.
  if (std::ranges::count(numbers, u'\r') != std::ssize(pars)) return;
  for (TPar* par : pars) {
    TAutoList& list = *copy.NewAutoList();
    list.AssignLevels(*par->GetList());
    const size_t end = numbers.find(u'\r');
    // A list with a single level has its text at 0, whatever level the paragraph names.
    list.Levels[list.SingleLevel ? 0 : static_cast<size_t>(par->Format[ppListLevel])].NumberText =
        numbers.substr(0, end);
    numbers.remove_prefix(end + 1);
    par->Format.Set(ppList, static_cast<int32_t>(list.Handle()));
  }
  copy.RenumberLists();
}
