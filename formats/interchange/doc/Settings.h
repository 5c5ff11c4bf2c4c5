// What a file says of the whole document and of its sections, in both directions.
#pragma once

#include <string>
#include <vector>

#include "formats/DocFiles.h"
#include "formats/interchange/doc/WordFile.h"

namespace worddoc {

// Title, author and the like, and what the DOP holds. Of that, the first section gets what concerns all of them.
void ReadProperties(TDocFiles& doc, const TWordFile& file, const TCompoundFile& container);
std::string WriteDop(TDocFiles& doc);
std::string WriteAssociatedTexts(const TDocProps& props);
std::string WriteSummary(const TDocProps& props);
std::string WriteDocumentSummary(const TDocFiles& doc);

struct TWordSection {
  TSectionSettings Settings;
  int32_t Start = sbNextPage;  // TBreakKind: how it begins
  unsigned HeaderSlots = 0;    // in Word 6: a bit for each that has a text
  // What we don't have.
  bool HasPageBorders = false, AlignsPages = false, NumbersPagesByChapter = false, DashesPages = false;
};
TWordSection ReadSection(const TSprms& sprms, const TSectionSettings& ofDocument);
std::string WriteSection(const TSectionSettings& section, int32_t start);

}  // namespace worddoc
