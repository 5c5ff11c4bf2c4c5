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
std::vector<TBatchFormat> GetBatchFormats();  // all that documents can be saved in, then the exports

class TBatchConversion {
 public:
  std::vector<std::u16string> Sources;
  TBatchFormat Format;
  std::u16string Folder;  // empty: each goes beside its source
  std::string Password;   // of encrypted targets, enciphered

  // mrYes, mrNo, mrYesToAll, mrNoToAll, or mrCancel to stop.
  std::function<TModalResult(const std::u16string& target)> AskReplace;
  std::function<bool(size_t index)> GoesOn;  // before each source

  void Run();

  struct TFailure {
    std::u16string Source;
    std::string Reason;
  };
  std::vector<std::u16string> Converted;  // the sources
  std::vector<TFailure> Failures;

 private:
  std::vector<std::u16string> NameTargets() const;
  void Convert(const std::u16string& source, const std::u16string& target) const;
};
