// The list formats that the user chooses from: bullets, numbers and outlines, each kind with one that its toolbar
// button begins. The user's changes are kept with the settings.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "document/model/AutoLists.h"
#include "platform/Types.h"

class TCanvas;

class TListGallery {
 public:
  static constexpr int KindCount = 3;  // TListKind
  static constexpr int Capacity = 13;  // of each kind

  int Count(TListKind kind) const { return static_cast<int>(shelves_[kind].size()); }
  const TAutoList& Get(TListKind kind, int index) const { return *shelves_[kind][static_cast<size_t>(index)]; }
  int DefaultIndex(TListKind kind) const;    // -1 when the kind has no lists
  int IndexOf(const TAutoList& list) const;  // within its kind; -1 for none

  void Add(const TAutoList& list);  // nothing when its kind is full
  void Replace(int index, const TAutoList& list);
  void Delete(TListKind kind, int index);
  void Exchange(TListKind kind, int a, int b);
  void SetDefault(TListKind kind, int index);
  void Restore();  // the one that the program came with

  // The gallery as an RTF document: a paragraph for each list. What can't be read gives the original gallery.
  std::string Write() const;
  void Read(const std::string& rtf);

 private:
  void AddOriginals();
  using TShelf = std::vector<std::unique_ptr<TAutoList>>;
  std::array<TShelf, KindCount> shelves_;
};

TListGallery& LoadListGallery();
void KeepListGallery();  // at the start: from now on it is read from the settings and written with them

// Some items of a list on a piece of paper; null says "Aucune". Of a list of several levels, as many as there is room
// for, with one of them marked (-1: none).
void DrawListPreview(TCanvas& canvas, const RECT& rect, const TAutoList* list, int markedLevel = -1);
