// How an element looks: as the one round it, with what its own declarations change.
#pragma once

#include <algorithm>
#include <array>
#include <string>

#include "document/model/Tables.h"
#include "formats/interchange/html/Css.h"

namespace html {

// The declarations that the element gets by its name, by the page's rules and by its attributes.
TDeclarations DeclarationsOf(const TNode& element, const TCssRules& rules, bool isLink);

class TElementLook {
 public:
  // That of the page. textWidth: what percentages are of, twips.
  TElementLook(const TCharFormat& base, int32_t textWidth);
  void ApplyCssDeclarations(const TNode& element, const TDeclarations& declarations);
  void TakeStyle(const TCharFormat& style);  // all but the size and the language

  TCharFormat CharFormat(TDocColor cellShading) const;
  TParFormat ParFormat() const;
  TTableCell TakeCell(const TDeclarations& declarations);  // the padding is the cell's, not that of its paragraphs
  TCssLength Length(std::string_view value) const { return ParseCssLength(value, Size(), baseSize_); }
  int32_t Margin(TBorderSide side) const { return std::max(0, margin_[side]); }  // of the nearest block
  bool HasNoPadding(TBorderSide side) const { return padding_[side] == 0; }      // by its own word
  bool CentresBlocks() const { return centresBlocks_; }                          // the tables in it, too
  const std::u16string& SymbolFont() const { return symbolFont_; }  // whose letters are signs; mostly empty
  char16_t Quote(size_t index) const { return index < quotes_.size() ? quotes_[index] : u'"'; }

 private:
  int32_t Size() const;
  void Apply(const TDeclaration& declaration, bool block);
  void ApplyFont(std::string_view name, std::string_view value);
  bool ApplySize(std::string_view value);
  void ApplyLineHeight(std::string_view value);
  void ApplyDecoration(std::string_view value, bool lines);
  void ApplySpaces(std::array<int32_t, 4>& sides, std::string_view side, std::string_view value) const;

  int32_t baseFont_, baseColor_, baseSize_, textWidth_;
  TCharFormat chars_;
  double size_, outerSize_;  // half-points; not rounded on the way down. That of the element round it
  TDocColor background_ = AutoColor;
  TDocColor readable_ = AutoColor;  // on paper, in the place of a colour that can't be read there
  TParFormat par_ = DefaultParFormat();
  bool centresBlocks_ = false;
  std::array<int32_t, 4> margin_, padding_;  // of the nearest block, by TBorderSide
  int32_t quoteLeft_ = 0, quoteRight_ = 0;   // how far the quotations around indent all blocks in them
  uint8_t cellAlignment_ = 0;                // of the cells in a table, row or cell
  std::u16string quotes_, symbolFont_;
};

}  // namespace html
