// Ordered lists of strings, each with an optional object: TStrings is what every such list can do (the controls derive
// theirs from it), TStringList is the plain one.
// Strings are held as UTF-16. Each operation has two forms: the plain one takes and gives UTF-8, the one with a W
// UTF-16. Indices are 0-based, and the caller keeps them in range. Objects are not owned.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/core/Classes.h"

class TStream;

class TStrings : public TPersistent {
 public:
  bool CaseSensitive = false;  // searches tell é from É
  bool Ordinal = false;        // sorting and sorted searches compare code units instead of following a language
  int Locale = 0;  // the language that sorts, and the code page of files without a byte-order mark; 0 = none

  // What a concrete list provides.
  virtual int GetCount() const = 0;
  virtual std::u16string GetW(int index) const = 0;
  virtual void InsertW(int index, std::u16string_view text) = 0;
  virtual void Delete(int index) = 0;
  virtual void Clear() = 0;
  virtual intptr_t GetObject(int index) const { return 0; }
  virtual void PutObject(int index, intptr_t object) = 0;
  // Begins and ends a run of changes: controls stop repainting.
  virtual void SetUpdating(bool updating) {}

  // What lists may do better.
  virtual int AddW(std::u16string_view text);  // returns the index
  virtual void PutW(int index, std::u16string_view text);
  virtual void Exchange(int i, int j);
  virtual int IndexOfW(std::u16string_view text) const;  // -1 when absent, as for all searches
  virtual int IndexOfObject(intptr_t object) const;
  void Assign(const TPersistent* source) override;  // strings and objects; sorting and language stay
  bool ReadExtraProperty(std::string_view name, const TFormValue& value) override;

  std::string Get(int index) const;
  void Put(int index, std::string_view text);
  int Add(std::string_view text);
  int AddObject(std::string_view text, intptr_t object);
  int AddObjectW(std::u16string_view text, intptr_t object);
  void Insert(int index, std::string_view text);
  void InsertObject(int index, std::string_view text, intptr_t object);
  void InsertObjectW(int index, std::u16string_view text, intptr_t object);
  int IndexOf(std::string_view text) const;
  int IndexOfPrefixW(std::u16string_view beginning) const;  // the first string that begins so
  void Move(int from, int to);
  void AddStrings(const TStrings& source);
  void AssignIfChanged(const TStrings& source);

  void BeginUpdate() {
    if (updateCount_++ == 0) SetUpdating(true);
  }
  void EndUpdate() {
    if (--updateCount_ == 0) SetUpdating(false);
  }

  // All strings as one text, separated by CR LF. Setting a text takes a line at each CR, LF, CR LF or LF CR; a break at
  // the very end begins no further line.
  std::string GetText() const;
  std::u16string GetTextW() const;
  void SetText(std::string_view text);
  void SetTextW(std::u16string_view text);
  // With "||" for each break, for values that have one line.
  std::string GetSingleLineText() const;
  std::u16string GetSingleLineTextW() const;

  // A text without a byte-order mark is in the list's code page. Written is always UTF-8, with a mark when it has other
  // characters than ASCII. A missing file reads as an empty list; a file that cannot be written raises EAbort and
  // leaves the old one whole.
  void LoadFromFile(std::u16string_view fileName);
  void LoadFromStream(TStream& stream);
  void LoadFromBytes(std::string_view bytes);
  void LoadFromResource(std::string_view name);  // of type "TXT", always UTF-8
  void SaveToFile(std::u16string_view fileName) const;
  void SaveToStream(TStream& stream) const;

 private:
  int updateCount_ = 0;
};

class TStringList : public TStrings {
 public:
  TStringList() = default;
  explicit TStringList(std::string_view text) { SetText(text); }
  explicit TStringList(std::u16string_view text) { SetTextW(text); }
  TStringList(const TStringList& other) : TStrings() { *this = other; }
  TStringList& operator=(const TStringList& other);

  int Count() const { return static_cast<int>(items_.size()); }
  const std::u16string& operator[](int index) const { return items_[static_cast<size_t>(index)].Text; }

  // A sorted list stays in order: Add inserts before equal strings, searches are binary.
  bool IsSorted() const { return sorted_; }
  void SetSorted(bool sorted);
  // Sorts once, telling upper from lower case, whatever CaseSensitive says. Equal strings keep their order.
  void Sort();
  // In a sorted list: the first equal string, or where text would be inserted.
  bool Find(std::string_view text, int& index) const;
  bool FindW(std::u16string_view text, int& index) const;
  void SetCount(int count);
  void Remove(std::string_view text);
  void RemoveW(std::u16string_view text);

  // Word lists are stored with what a line shares with the line before left out: a first character of code 13 + n means
  // the first n (1 to 18) characters of the previous one. Lines have one or two parts, separated by a TAB.
  void ExpandFrontCoding();
  // The same for the entries of lines that are lists separated by commas; the entry before counts across lines.
  void ExpandFrontCodingInCommaLists();
  // In a list of paths: the indices of all whose file name occurs more than once, by name.
  TList<int> FindDuplicateFileNames() const;

  int GetCount() const override { return Count(); }
  std::u16string GetW(int index) const override { return (*this)[index]; }
  void InsertW(int index, std::u16string_view text) override;
  void Delete(int index) override;
  void Clear() override { items_.clear(); }
  intptr_t GetObject(int index) const override { return items_[static_cast<size_t>(index)].Object; }
  void PutObject(int index, intptr_t object) override { items_[static_cast<size_t>(index)].Object = object; }
  int AddW(std::u16string_view text) override;
  void PutW(int index, std::u16string_view text) override;
  void Exchange(int i, int j) override;
  int IndexOfW(std::u16string_view text) const override;
  int IndexOfObject(intptr_t object) const override;

 private:
  struct TItem {
    std::u16string Text;
    intptr_t Object = 0;
  };
  std::vector<TItem> items_;
  bool sorted_ = false;
};
