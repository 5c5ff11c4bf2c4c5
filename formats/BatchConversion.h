// Converts many files into one format, without showing them. No source is ever changed.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/core/MessageKinds.h"

class TDoc;

struct TBatchFormat {
  std::string Id;  // in the settings
  std::string Name;
  std::u16string Extension;
  std::function<void(TDoc& doc, const std::u16string& file)> Write;  // raises an exception when it fails
};
std::vector<TBatchFormat> GetBatchFormats();  // all that documents can be saved in, then web pages and e-books
