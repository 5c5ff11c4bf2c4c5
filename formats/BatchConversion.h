// Converts many files into one format, without showing them. No source is ever changed.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "foundation/core/MessageKinds.h"

class TDoc;

struct TBatchFormat {
  std::string Id;  // in the settings
  std::string Name;
  std::u16string Extension;
  std::function<void(TDoc& doc, const std::u16string& file)> Write;  // raises an exception when it fails
  bool PlainText = false;
};
std::vector<TBatchFormat> GetBatchFormats();  // all that documents can be saved in, then the exports

// All below a folder, and the files there that aren't known as such. What has no ending, as files of the old Macintosh,
// is one by its content.
std::vector<std::u16string> FindDocuments(std::u16string_view folder, std::vector<std::u16string>& others);

class TBatchConversion {
 public:
  std::vector<std::u16string> Sources;
  TBatchFormat Format;
  std::u16string Folder;                      // empty: each goes beside its source
  std::vector<std::u16string> SourceFolders;  // what comes from below one keeps its subfolders in Folder
  std::string Password;                       // of encrypted targets, enciphered

  // The open document of a source that has unsaved changes, else null: it is converted as the user sees it.
  std::function<TDoc*(const std::u16string& source)> FindChanged;
  // mrYes, mrNo, mrYesToAll, mrNoToAll, or mrCancel to stop.
  std::function<TModalResult(const std::u16string& target)> AskReplace;
  std::function<bool(size_t index)> GoesOn;  // before each source

  void Run();
  std::u16string NameOf(const std::u16string& source) const;  // with those subfolders

  struct TFailure {
    std::u16string Source;
    std::string Reason;
  };
  std::vector<std::u16string> Converted;  // the sources
  std::vector<std::u16string>
      Unchanged;  // those that had the format already, and would only have got a copy beside them
  std::vector<TFailure> Failures;
  // What opening and saving a source alone would have said, and what it would have asked: the encodings of texts.
  struct TRemark {
    std::string Text;
    std::vector<std::u16string> Sources;  // of which it is true
  };
  std::vector<TRemark> Losses, Guesses;

 private:
  std::u16string NameTarget(const std::u16string& source) const;
  bool HasTargetFormat(const std::u16string& source) const;
  void Convert(const std::u16string& source, const std::u16string& target);

  std::set<std::pair<uint64_t, uint64_t>> sourceFiles_;  // devices and nodes: no target may be one
  std::set<std::u16string> taken_;                       // the targets so far, in lower case
};
