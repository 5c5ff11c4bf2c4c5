#include "formats/interchange/doc/FormatPages.h"

#include <map>

#include "formats/interchange/doc/Structures.h"

namespace worddoc {

void TFormatPages::AddRun(size_t endCp, std::string sprms) {
  if (joins_ && !runs_.empty() && runs_.back().Sprms == sprms) {
    runs_.back().End = endCp;
  } else {
    runs_.push_back({endCp, std::move(sprms)});
    joins_ = !ofPars_;
  }
}

// The sprms with their length in front: in bytes for characters, in pairs of bytes for paragraphs.
std::string TFormatPages::Stored(const std::string& sprms) const {
  TByteWriter stored;
  if (ofPars_ && sprms.size() % 2 == 0) stored.Byte(0);
  return stored.Byte(ofPars_ ? (sprms.size() + 1) / 2 : sprms.size()).Add(sprms).Align(2).Data;
}

// A page is filled from both ends: with the limits of the runs and where their sprms are, and with those.
std::string TFormatPages::Write(TByteWriter& mainStream, size_t charSize) const {
  constexpr size_t mostRuns = 101;
  const size_t entrySize = ofPars_ ? 13 : 1;
  TPlcWriter table;
  size_t fc = FibSize;
  for (auto run = runs_.begin(); run != runs_.end();) {
    table.Add(fc).Long(mainStream.Align(PageSize).Size() / PageSize);
    TByteWriter limits, entries;
    limits.Long(fc);
    std::string page(PageSize, '\0');
    std::map<std::string_view, size_t> places = {{"", 0}};
    size_t free = PageSize - 2, count = 0;
    for (; run != runs_.end() && count < mostRuns; ++run, count++) {
      const std::string stored = places.contains(run->Sprms) ? "" : Stored(run->Sprms);
      if (limits.Size() + 4 + entries.Size() + entrySize + stored.size() > free) break;
      free -= stored.size();
      page.replace(free, stored.size(), stored);
      limits.Long(fc = FibSize + run->End * charSize);
      entries.Byte(places.emplace(run->Sprms, free).first->second / 2).Zeros(entrySize - 1);
    }
    limits.Add(entries.Data);
    page.replace(0, limits.Size(), limits.Data).back() = static_cast<char>(count);
    mainStream.Add(page);
  }
  return table.Finish(fc);
}

}  // namespace worddoc
