// The long words that the user has typed are offered again when he begins one of them.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "document/model/Positions.h"

class TDocEditing;
class TDocModel;
class TDocView;
class TSettingsStorage;

constexpr size_t LongestCompletion = 63;

// The words and phrases of one language, each with the number of times it was used.
//
// What was typed into a document is kept apart until that is closed: it may yet be saved with a password, and then none
// of its words reaches the file.
class TTypedWords {
 public:
  explicit TTypedWords(int32_t language) : language_(language) {}

  bool Collects = true;

  void Add(std::u16string_view text, int uses, int32_t doc = 0);  // doc: its serial number; 0 for the user's own wish
  std::vector<std::u16string> List();
  void Assign(const std::vector<std::u16string>& texts);  // those that stay keep their counts
  std::vector<std::u16string> Complete(std::u16string_view prefix, size_t shortest);  // the most used first

  void DocumentClosed(int32_t doc, bool keep);
  void Save();  // when something has changed

 private:
  struct TEntry {
    std::u16string Text;
    std::map<int32_t, int> Uses;  // by document
  };
  std::map<std::u16string, TEntry>& Entries();  // by their small letters; read when first needed
  std::u16string Path() const;

  const int32_t language_;
  std::map<std::u16string, TEntry> entries_;
  bool loaded_ = false, changed_ = false;
};

class TCompletionManager {
 public:
  TTypedWords& GetWords(int32_t language);
  void DocumentClosed(const TDocModel& doc);
  void SaveWords();
  void LoadSettings(TSettingsStorage& storage);
  void SaveSettings(TSettingsStorage& file) const;

 private:
  std::map<int, TTypedWords> languages_;
};
TCompletionManager& GetCompletionManager();

struct TCompletions {
  TDocSpan Prefix;
  std::u16string Typed;                    // what stands there
  std::vector<std::u16string> Candidates;  // as they would be written, the best first
};

void CollectTypedWord(TDocModel& doc, TDocPos end);  // the one that ends there, if it is long and right
TCompletions GetCompletions(TDocView& doc);          // of what is typed before the caret
bool AcceptCompletion(TDocEditing& doc, const TCompletions& offer, size_t index);  // false when the text has changed

// The text is kept as the checker would write it. False for one that is too long.
bool AddToWordCompletion(int32_t language, std::u16string text);
