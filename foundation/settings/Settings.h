// The store of the user's configuration: named values in named sections. It is read from the settings file at any time,
// and written out as a new file, section after section, when the configuration is saved.
//
// The file is text in UTF-8: "[Section]" and "Name=Value" lines, nothing trimmed, names compared exactly. A value equal
// to its default is not written, so that a missing name always means the default.
#pragma once

#include <cstdint>
#include <limits>
#include <map>
#include <string>
#include <string_view>
#include <vector>

constexpr int CurrentVersion = 40309004;  // 4.3.9.4

// What becomes of a value that this run of the program has changed, and another run too: it is this run's, or both
// changes are made.
enum TSharing : uint8_t {
  shBits,         // each is an option
  shLines,        // separated by "||"
  shBinaryLines,  // the same in binary values, where line feeds separate them
};

class TSettingsStorage {
 public:
  TSettingsStorage() = default;                             // empty: reading gives the defaults
  explicit TSettingsStorage(std::u16string_view fileName);  // empty when the file cannot be read
  void Parse(std::string_view text);
  std::string GetText() const;  // without the sections that hold nothing
  // The old file stays whole until the new one is; EAbort when it cannot be written.
  void SaveToFile(std::u16string_view fileName) const;

  // The version that wrote the settings: 0 when none is stored. Old versions kept things elsewhere or in other forms.
  int LastRunVersion() const { return lastRunVersion_; }
  int Version() const { return lastRunVersion_ ? lastRunVersion_ : CurrentVersion; }
  bool HasOldLayout() const { return Version() <= 40200003; }

  // Makes a section current: all reading and writing is done there.
  void OpenSection(std::string_view name);
  bool SectionExists(std::string_view name) const;
  // Puts a path in front of the names of sections until the matching PopPath: "Sounds\".
  void PushPath(std::string_view subPath);
  void PopPath();

  bool Has(std::string_view name) const;
  bool ReadBool(std::string_view name, bool defaultValue) const;
  int ReadInt(std::string_view name, int defaultValue = 0) const;
  // Kept within the limits; a stored default is good even outside.
  int ReadIntRange(std::string_view name, int min, int defaultValue, int max) const;
  std::string ReadString(std::string_view name, std::string_view defaultValue = {}) const;  // as it is stored
  // A text of the user: line breaks, stored as "||", are there again (CR LF).
  std::u16string ReadText(std::string_view name, std::u16string_view defaultValue = {}) const;
  std::u16string ReadPath(std::string_view name) const;
  std::string ReadBinary(std::string_view name);  // empty when missing
  std::string ReadLongString(std::string_view name, std::string_view defaultValue = {});

  // All write always; whoever knows the default leaves the value out (SettingsTable.h does).
  void WriteBool(std::string_view name, bool value) { WriteInt(name, value); }
  void WriteInt(std::string_view name, int64_t value);
  void WriteString(std::string_view name, std::string_view value);  // line breaks become "||"
  void WriteText(std::string_view name, std::u16string_view value);
  void WritePath(std::string_view name, std::u16string_view path);  // nothing for an empty one
  void WriteBinary(std::string_view name, std::string_view bytes);
  void Remove(std::string_view name);

  // --- Several runs of the program write the same file (SharedSettings.cpp)

  void Share(std::string_view name, TSharing sharing, std::string_view defaultValue = {});
  // The values are numbered from `first` on, behind the prefix; a value named `count` says how many there are.
  void ShareList(std::string_view prefix, int first, std::string_view count = {});
  void KeepTogether();  // the section's values say something only together
  // What this run would have written at its start is `before`, and `now` is what the file holds. What hasn't changed
  // since becomes as it is there.
  void TakeFromOthers(const TSettingsStorage& before, const TSettingsStorage& now);

 private:
  struct TShared {
    TSharing How;
    std::string Default;
  };
  struct TList {
    std::string Prefix, Count;
    int First;
  };
  struct TSection {
    std::vector<std::string> Names;  // in the order of writing
    std::map<std::string, std::string, std::less<>> Values;
    std::map<std::string, TShared, std::less<>> Shared;
    std::vector<TList> Lists;
    bool Whole = false;

    const std::string* Find(std::string_view name) const;
    void Set(std::string_view name, std::string_view value);
    void Remove(std::string_view name);
    std::vector<std::string> Read(const TList& list) const;
    void TakeFromOthers(const TSection& before, const TSection& now);
  };
  const std::string* Find(std::string_view name) const;

  std::vector<std::string> order_;
  std::map<std::string, TSection, std::less<>> sections_;
  std::string prefix_, current_;
  std::vector<size_t> prefixLengths_;
  int lastRunVersion_ = 0;
};
