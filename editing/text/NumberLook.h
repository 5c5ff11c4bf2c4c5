#pragma once

#include "editing/DocEditing.h"

// How the numbers look among which that of an item stands: as the one before, or as its style says.
TCharFormat UsualLook(TDocEditing& doc, int item);

// The mark of an item is the look of its number. An item that is parted gives that to both; one that was begun in bold,
// or in larger letters, has such a number only until it goes on without.
class TNumberLook {
 public:
  explicit TNumberLook(TDocEditing& doc);
  void TextIsTyped(std::u16string_view text);

 private:
  TDocEditing& doc_;
  const int par_;
  std::optional<TCharFormat> mark_, before_;
};
