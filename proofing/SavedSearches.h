// Searches that the user keeps under a name, and batches of replacements. Both live in the options, sorted by name.
#pragma once

#include <string>
#include <vector>

#include "proofing/Search.h"

struct TSavedSearch {
  std::u16string Name;
  TSearchCriteria Find, Replace;
  int Flags = 0;  // TFindFlag
};
std::vector<TSavedSearch> GetSavedSearches();
void SetSavedSearches(std::vector<TSavedSearch> searches);

struct TBatchStep {
  std::u16string Find, Replace;
  int Flags = 0;
};
struct TBatch {
  std::u16string Name;
  std::vector<TBatchStep> Steps;
};
std::vector<TBatch> GetBatches();
void SetBatches(const std::vector<TBatch>& batches);

void CheckStep(const TBatchStep& step);  // raises a TPatternError when it makes no sense
struct TBatchResult {
  int Found = 0, Replaced = 0;
};
// One replacement after the other, as one step of the history. A TPatternError comes before any of them.
TBatchResult RunBatch(TDocFiles& doc, const TBatch& batch, const std::optional<TPasteData>& clipboard = {});
