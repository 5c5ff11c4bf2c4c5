// What the program remembers of document files: e-book data of exported documents, how long was written on each,
// which are readable copies of encrypted ones, and in which language they are not.
#pragma once

#include <cstdint>
#include <map>
#include <string>

class TSettingsStorage;

struct TWritingData {
  int32_t Seconds = 0, Characters = 0, LastDay = 0;  // DateToDayNumber
  bool operator==(const TWritingData&) const = default;
};

// The keys are the paths of documents.
extern std::map<std::u16string, std::string> EbookMetaList;
extern std::map<std::u16string, TWritingData> WritingDataList;
extern std::map<std::u16string, std::u16string> ReadableCopyList;  // where the encrypted document is
extern std::map<std::u16string, int32_t> RefusedLanguageList;      // the one that was proposed for the text

void RenameDocInfo(const std::u16string& path, const std::u16string& newPath);

void LoadDocInfo(TSettingsStorage& storage);
// See TSettingsStorage::TakeFromOthers.
void TakeDocInfoFromOthers(TSettingsStorage& before, TSettingsStorage& now);
// Leaves out files that are gone, and writing data of half a year ago.
void SaveDocInfo(TSettingsStorage& file);
