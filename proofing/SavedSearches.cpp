/*
 * Translates saved searches and batches between their structures and the texts kept in the
 * options, and runs a batch on a document. A saved search takes two lines of a format sheet,
 * stored as hexadecimal text; a batch takes one line of joined texts. The readers pass over
 * incomplete remains at the end. RunBatch checks each step first, then makes a new TSearch for
 * each one.
 */
#include "proofing/SavedSearches.h"

#include <algorithm>

#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "formats/DocFiles.h"
#include "formats/native/rtf/FormatSheet.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

std::u16string FlagsText(int flags) { return Utf8ToWide(std::to_string(flags)); }
// Text that is no number gives 0, and bits other than these three are dropped.
int FlagsOf(std::u16string_view text) { return StrToIntDefW(text, 0) & (ffWholeWord | ffExactMatch | ffWildcards); }

template <class T>
void SortByName(std::vector<T>& items) {
  // Names that differ only in case count as equal and keep their order.
  std::ranges::stable_sort(items, [](const T& a, const T& b) {
    return CompareStringW(UserLocale, NORM_IGNORECASE, a.Name, b.Name) == CSTR_LESS_THAN;
  });
}

}  // namespace

// Each has two lines, one for each side: its name or its flags, the text, the style.
std::vector<TSavedSearch> GetSavedSearches() {
  // Data that can't be read as a sheet gives an empty list.
  const auto lines = ReadFormatSheet(HexToBytes(LastChoices.SavedSearches), 3).value_or(std::vector<TFormatLine>());
  const auto side = [](const TFormatLine& line) {
    return TSearchCriteria{line.Texts[1], line.CharFormat, line.ParFormat, line.Texts[2]};
  };
  std::vector<TSavedSearch> searches;
  for (size_t i = 0; i + 1 < lines.size(); i += 2) {
    searches.push_back({lines[i].Texts[0], side(lines[i]), side(lines[i + 1]), FlagsOf(lines[i + 1].Texts[0])});
  }
  return searches;
}

void SetSavedSearches(std::vector<TSavedSearch> searches) {
  // GetSavedSearches doesn't sort, so the order is settled here.
  SortByName(searches);
  std::vector<TFormatLine> lines;
  const auto add = [&](const std::u16string& first, const TSearchCriteria& side) {
    lines.push_back({{first, side.Text, side.Style}, side.CharFormat, side.ParFormat});
  };
  for (const TSavedSearch& search : searches) {
    add(search.Name, search.Find);
    add(FlagsText(search.Flags), search.Replace);
  }
  LastChoices.SavedSearches = lines.empty() ? "" : BytesToHex(WriteFormatSheet(lines));
}

// Each is one line: its name, then three texts for each step.
std::vector<TBatch> GetBatches() {
  std::vector<TBatch> batches;
  for (const std::u16string& line : FindReplaceOptions.Batches) {
    const std::vector<std::u16string> texts = SplitTexts(line);
    TBatch& batch = batches.emplace_back(TBatch{texts[0], {}});
    // Of six texts, the first is the name and the next three are a step; the last two make no
    // whole step and are left out.
    for (size_t i = 1; i + 2 < texts.size(); i += 3)
      batch.Steps.push_back({texts[i], texts[i + 1], FlagsOf(texts[i + 2])});
  }
  SortByName(batches);
  return batches;
}

void SetBatches(const std::vector<TBatch>& batches) {
  FindReplaceOptions.Batches.clear();
  for (const TBatch& batch : batches) {
    std::vector<std::u16string> texts{batch.Name};
    for (const TBatchStep& step : batch.Steps)
      texts.insert(texts.end(), {step.Find, step.Replace, FlagsText(step.Flags)});
    FindReplaceOptions.Batches.push_back(JoinTexts(texts));
  }
  std::ranges::sort(FindReplaceOptions.Batches);
}

void CheckStep(const TBatchStep& step) {
  if (step.Find.empty()) throw TPatternError("Le texte à rechercher ne peut pas être vide.");
  // The pattern and the replacement are only read for the errors they raise.
  const TPattern pattern(step.Find, step.Flags);
  ReadReplacement(step.Replace, step.Flags, {});
}

TBatchResult RunBatch(TDocFiles& doc, const TBatch& batch, const std::optional<TPasteData>& clipboard) {
  for (const TBatchStep& step : batch.Steps) CheckStep(step);
  TBatchResult result;
  const auto replaceAll = [&] {
    for (const TBatchStep& step : batch.Steps) {
      // Made anew for each step, because it must read what the steps before have left: "a" to "b",
      // then "b" to "c", turns "a" into "c".
      TSearch search(doc, {.Text = step.Find}, step.Flags, TSearch::AtOnce, TSearch::WithHeaders);
      search.Clipboard = clipboard;
      // Replaced can stay below Found, as Replace leaves some places untouched.
      result.Found += search.Count();
      if (search.Count() > 0) result.Replaced += search.ReplaceAll({.Text = step.Replace});
    }
  };
  doc.Do.Run(daReplaceText, replaceAll, ukReplaceAll);
  return result;
}
