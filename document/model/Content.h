// What a paragraph holds: text and tags in one sequence of UTF-16 units. A tag takes five of them: 0, its kind, its
// value in two halves, 1. So a run of text is an ordinary string, and the sequence can be read from either end, because
// text never holds a unit below 32: it comes in only through AddText, which sees to that.
//
// An index in this sequence is called a unit. It is not a character position: a tag that shows as something (a tab, a
// picture, the paragraph mark) counts one position, a tag that formats or brackets counts none.
#pragma once

#include <cstdint>
#include <forward_list>
#include <iterator>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/managers/Formats.h"

// Tags 0 to 22 switch the character property of that number, from there to the end of the paragraph.
enum TTagKind : uint8_t {
  tkChar = CharPropCount,  // a TSpecialChar
  tkSectionBreak,          // the TSection that ends here
  tkCellEnd,
  tkRowEnd,      // the row's TTableRow
  tkShape,       // an inline TShape
  tkFieldBegin,  // a TField; counts no position
  tkFieldEnd,    // the same
};

// The plain text of a paragraph has one unit for each position; for what is not text, these.
enum TSpecialChar : char16_t {
  scParEnd = 2,
  scSectionBreak,  // this, the two ends and a shape have tags of their own, the others are values of tkChar
  scCellEnd,
  scRowEnd,
  scColumnBreak,
  scLineBreak,
  scPageBreak,
  scTab,
  scShape,
  scNoBreakSpace,
  scNoBreakHyphen,
  scOptionalHyphen = 15,
  scNoteMark,  // the number of a footnote or endnote
};

// A stretch of text, or one tag.
struct TContentItem {
  static constexpr int32_t TagUnits = 5;

  int32_t Unit = 0;          // where it begins
  std::u16string_view Text;  // empty for a tag
  uint8_t Kind = 0;          // of a tag: TCharProp or TTagKind
  uint32_t Value = 0;

  bool IsText() const { return !Text.empty(); }
  bool IsTag(int kind) const { return Text.empty() && Kind == kind; }
  bool IsProp() const { return Text.empty() && Kind < CharPropCount; }
  bool IsField() const { return Text.empty() && (Kind == tkFieldBegin || Kind == tkFieldEnd); }
  int32_t Length() const {  // in positions
    return IsText() ? static_cast<int32_t>(Text.size()) : int32_t{Kind >= tkChar && Kind <= tkShape};
  }
  int32_t EndUnit() const { return Unit + (IsText() ? static_cast<int32_t>(Text.size()) : TagUnits); }
  char16_t PlainText() const;  // of a tag that counts a position
};

// Where a character or tag begins, and what a reader who starts there must know.
struct TContentPlace {
  int32_t Unit = 0, Offset = 0;
  int32_t TextEnd = 0;                               // the unit where the text ends that stands there
  const TCharFormat* Format = &DefaultCharFormat();  // in force there, until the content changes
};

using TFieldTags = std::vector<std::pair<int, uint32_t>>;  // kind and handle

class TContent {
 public:
  static constexpr int32_t TagUnits = TContentItem::TagUnits;

  const std::u16string& Units() const { return units_; }
  int32_t UnitCount() const { return static_cast<int32_t>(units_.size()); }
  int32_t Length() const { return length_; }                                                        // in positions
  char16_t LastChar() const { return last_.Char != 0 ? last_.Char : last_.Char = FindLastChar(); }  // 0 when empty
  bool IsEmpty() const { return units_.empty(); }
  bool IsText(int32_t from, int32_t to) const {  // without a tag
    return std::u16string_view(units_).substr(static_cast<size_t>(from), static_cast<size_t>(to - from)).find(u'\0') ==
           std::u16string_view::npos;
  }
  bool operator==(const TContent&) const = default;

  void Reserve(int32_t units);  // room for as many in all, and some more behind them

  // A tab in the text becomes a tab, a line or page feed a blank; other control characters are left out.
  void AddText(std::u16string_view text);
  void AddTag(int kind, uint32_t value = 0);
  void Add(const TContent& other);
  void Add(const TContent& other, int32_t unit, int32_t count);  // a part of another one
  // Tags for every property in which a format differs from the one in force.
  void AddFormat(const TCharFormat& format, const TCharFormat& current);
  void AddFirstFormat(const TCharFormat& format);  // at the beginning of a paragraph, where the default is in force
  void AddWholeFormat(const TCharFormat& format);  // all that it says, as nobody knows what will be in force there

  // Units are those of the beginning of a character or tag, or the end.
  void Insert(int32_t unit, const TContent& other);
  void InsertTag(int32_t unit, int kind, uint32_t value = 0);
  void Delete(int32_t unit, int32_t count);
  TContent Copy(int32_t unit, int32_t count) const;
  void SetValue(int32_t unit, uint32_t value);  // of the tag there
  void Clear() { *this = {}; }

  TContentItem ItemAt(int32_t unit) const {  // text reaches to the next tag
    TContentItem item;
    ReadItem(unit, item);
    return item;
  }
  TContentItem ItemBefore(int32_t unit) const;  // a tag, or one unit of text

  // A long content knows some places in itself, so that nobody need read it from the beginning. These are the last
  // one before a position, with all that counts none there behind it, and the last one up to a unit.
  TContentPlace PlaceBefore(int32_t offset) const;
  TContentPlace PlaceAtUnit(int32_t unit) const;

  TFieldTags FieldTags() const;

  // for (const TContentItem& item : content)
  class TIterator {
   public:
    using iterator_category = std::input_iterator_tag;
    using value_type = TContentItem;
    using difference_type = int32_t;
    using pointer = const TContentItem*;
    using reference = const TContentItem&;

    TIterator(const TContent& content, int32_t unit) : content_(&content), unit_(unit) { Read(); }
    reference operator*() const { return item_; }
    pointer operator->() const { return &item_; }
    TIterator& operator++() {
      unit_ = item_.EndUnit();
      Read();
      return *this;
    }
    bool operator==(const TIterator& other) const { return unit_ == other.unit_; }

   private:
    void Read() {
      if (unit_ < content_->UnitCount()) content_->ReadItem(unit_, item_);
    }
    const TContent* content_;
    int32_t unit_;
    TContentItem item_;
  };
  TIterator begin() const { return {*this, 0}; }
  TIterator end() const { return {*this, UnitCount()}; }

  // for (const TContentItem& item : content.From(place)): the first one may be the rest of a text
  struct TRest {
    TIterator First, Last;
    const TIterator& begin() const { return First; }
    const TIterator& end() const { return Last; }
  };
  TRest From(const TContentPlace& place) const { return {{*this, place.Unit}, end()}; }

 private:
  static constexpr int32_t PlaceDistance = 4096;  // in units
  struct TPlaces {
    std::vector<TContentPlace> Places;  // the first ones from each multiple of the distance on
    std::forward_list<TCharFormat> Formats;
  };
  // Found when somebody asks. A copy begins without, and comparing looks past them.
  struct TKnownPlaces : std::unique_ptr<TPlaces> {
    TKnownPlaces() = default;
    TKnownPlaces(const TKnownPlaces&) noexcept : TKnownPlaces() {}
    TKnownPlaces& operator=(const TKnownPlaces&) noexcept {
      reset();
      return *this;
    }
    bool operator==(const TKnownPlaces&) const { return true; }
  };
  const std::vector<TContentPlace>& FindPlaces() const;
  // Part by part: of an item copied as a whole the processor would have to wait for each of them.
  void ReadItem(int32_t unit, TContentItem& item) const {
    const char16_t* at = units_.data() + unit;
    const bool isTag = *at == 0;
    item.Unit = unit;
    item.Text = isTag ? std::u16string_view() : TextAt(unit);
    item.Kind = isTag ? static_cast<uint8_t>(at[1]) : uint8_t{0};
    item.Value = isTag ? at[2] | uint32_t{at[3]} << 16 : 0;
  }
  std::u16string_view TextAt(int32_t unit) const;
  char16_t FindLastChar() const;
  void Changed();

  std::u16string units_;
  int32_t length_ = 0;
  struct TKnownChar {
    char16_t Char = 0;  // 0 when nobody has looked for it
    bool operator==(const TKnownChar&) const { return true; }
  };
  mutable TKnownChar last_;
  mutable TKnownPlaces places_;
};
