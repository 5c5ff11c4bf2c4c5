/*
 * Pairs the entries of the RTF's copy label with the sections of the content, by their order
 * alone.
 */
#include "formats/paste/CopiedSections.h"

#include <vector>

#include "formats/DocFiles.h"
#include "formats/native/rtf/CopyLabel.h"

std::map<const TSection*, int32_t> FindWholeSections(const TDocFiles& content, const std::string& rtf) {
  const std::vector<int32_t> said = ReadCopyLabel(rtf).Sections;
  std::map<const TSection*, int32_t> whole;
  // With unequal counts, entries could fall to wrong sections: none is whole then.
  if (said.size() != content.Sections.size()) return whole;
  for (size_t i = 0; i < said.size(); i++) {
    // A csPart (-1) is left out; 0 still counts as whole.
    if (said[i] >= 0) whole.emplace(content.Sections[i].get(), said[i]);
  }
  return whole;
}
