// Character and paragraph formats: two records of numbered 32-bit properties, any of which may be unset.
// Styles, tags in the text, requests to change a selection and what the dialogs show are all made of them.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <utility>

// A property without a value: inherited in a style, "no change" in a request, mixed over a selection.
constexpr int32_t Unset = INT32_MIN;

// 0x00BBGGRR. AutoColor stands for "automatic" in text, underlines and borders, for "none" in highlight and shading.
using TDocColor = int32_t;
constexpr TDocColor AutoColor = static_cast<int32_t>(0xFF000000);

// The numbers are also the kinds of the tags that switch a property inside a paragraph.
enum TCharProp : uint8_t {
  cpFont,  // handle of a registered face, 0 for none
  cpSize,  // half-points
  cpBold,
  cpItalic,
  cpStrikeout,
  cpDoubleStrikeout,
  cpUnderline,  // TUnderline
  cpUnderlineColor,
  cpCharStyle,  // number of its name (managers/CharStyles.h), -1 for none
  cpSmallCaps,
  cpAllCaps,
  cpShadow,
  cpOutline,
  cpEmboss,
  cpEngrave,
  cpColor,
  cpHighlight,
  cpVertPos,   // TVertPos
  cpScale,     // percent
  cpSpacing,   // twips, negative condenses
  cpOffset,    // points above the baseline
  cpKerning,   // size in half-points from which pairs are kerned, 0 never
  cpLanguage,  // LCID; NoProofing
  CharPropCount
};

enum TUnderline : int32_t {
  ulNone = 0,
  ulSingle = 1,
  ulWords = 2,
  ulDouble = 3,
  ulDotted = 4,
  ulThick = 6,
  ulDash = 7,
  ulDotDash = 9,
  ulDotDotDash = 10,
  ulWave = 11,
  ulDottedHeavy = 20,
  ulDashHeavy = 23,
  ulDotDashHeavy = 25,
  ulDotDotDashHeavy = 26,
  ulWaveHeavy = 27,
  ulLongDash = 39,
  ulDoubleWave = 43,
  ulLongDashHeavy = 55,
};

enum TVertPos : int32_t { vpBaseline, vpSuperscript, vpSubscript };

constexpr int32_t NoProofing = 0x400;

enum TParProp : uint8_t {
  ppFirstIndent,          // twips from the left indent, negative hangs
  ppLeftIndent,           // twips
  ppLineSpacing,          // a multiple in 240ths, or twips: positive at least, negative exactly
  ppLineSpacingMultiple,  // 1 when ppLineSpacing is a multiple
  ppRightIndent,          // twips
  ppAlignment,            // TParAlignment
  ppKeepWithNext,
  ppKeepTogether,
  ppPageBreakBefore,
  ppWidowControl,
  ppNoHyphenation,
  ppSpaceBefore,        // twips, AutoSpace
  ppSpaceAfter,         // twips, AutoSpace
  ppContextualSpacing,  // no space between paragraphs of the same style
  ppSuppressLineNumbers,
  ppStyle,         // index in the document's style list
  ppOutlineLevel,  // 0 to 8, BodyText
  ppTabs,          // index of a shared table of tab stops, 0 for none
  ppList,          // handle of a TAutoList, 0 for none
  ppListLevel,     // 0 to 8
  ppInTable,
  ppCollapsed,  // above 0: what stands under this heading is hidden
  ppBorders,    // index of a shared border set, 0 for none
  ppShading,
  ParPropCount
};

enum TParAlignment : int32_t { paLeft, paCenter, paRight, paJustify };

constexpr int32_t AutoSpace = -20;  // laid out as 280 twips
constexpr int32_t BodyText = 9;

// One record of properties; made empty (all unset) or from a list: TCharFormat request{{cpBold, 1}, {cpSize, 24}};
template <class Prop, size_t N>
class TFormatRecord {
 public:
  constexpr TFormatRecord() { values_.fill(Unset); }
  constexpr int32_t operator[](Prop prop) const { return values_[prop]; }
  bool operator==(const TFormatRecord&) const = default;
  bool IsClear() const { return *this == TFormatRecord(); }
  bool HasUnset() const { return std::find(values_.begin(), values_.end(), Unset) != values_.end(); }
  size_t Hash() const {
    uint64_t hash = 14695981039346656037u;
    for (int32_t value : values_) hash = (hash ^ static_cast<uint32_t>(value)) * 1099511628211u;
    return hash ^ hash >> 32;
  }

 protected:
  std::array<int32_t, N> values_;
};

class TCharFormat : public TFormatRecord<TCharProp, CharPropCount> {
 public:
  constexpr TCharFormat() = default;
  constexpr TCharFormat(std::initializer_list<std::pair<TCharProp, int32_t>> props) {
    for (auto [prop, value] : props) values_[prop] = value;
  }
  using TFormatRecord::operator[];
  constexpr int32_t& operator[](TCharProp prop) { return values_[prop]; }
};

// Is read like a TCharFormat, but written through Set, which keeps measures within 16 bits and small values within 8.
class TParFormat : public TFormatRecord<TParProp, ParPropCount> {
 public:
  constexpr TParFormat() = default;
  constexpr TParFormat(std::initializer_list<std::pair<TParProp, int32_t>> props) {
    for (auto [prop, value] : props) Set(prop, value);
  }
  constexpr void Set(TParProp prop, int32_t value) {
    const int32_t limit = Limit(prop);
    values_[prop] = value == Unset ? Unset : value > limit ? limit : value < -limit ? -limit : value;
  }

 private:
  static constexpr int32_t Limit(TParProp prop) {
    switch (prop) {
      case ppStyle:
      case ppTabs:
      case ppList:
      case ppBorders:
      case ppShading:
        return INT32_MAX;
      case ppFirstIndent:
      case ppLeftIndent:
      case ppLineSpacing:
      case ppLineSpacingMultiple:
      case ppRightIndent:
      case ppSpaceBefore:
      case ppSpaceAfter:
        return INT16_MAX;
      default:
        return INT8_MAX;
    }
  }
};

static_assert(sizeof(TCharFormat) == 4 * CharPropCount && sizeof(TParFormat) == 4 * ParPropCount);

// The formats that everything starts from. The font manager gives the two faces, the start-up the user's language.
const TCharFormat& DefaultCharFormat();
const TParFormat& DefaultParFormat();
const TParFormat& CellParFormat();               // the default inside a table
TCharFormat LabelCharFormat(bool bold = false);  // for texts that the program itself writes into a document's view
void SetDefaultFonts(uint32_t textFace, uint32_t labelFace);
void SetDefaultLanguage(int32_t language);

// What a style without a base is compared with when a style sheet is written.
TCharFormat StyleBaseCharFormat();

// Take from source what dest lacks.
void FillUnsetCharProps(TCharFormat& dest, const TCharFormat& source);
void FillUnsetParProps(TParFormat& dest, const TParFormat& source);

// Take all that source sets.
void OverrideCharProps(TCharFormat& dest, const TCharFormat& source);
void OverrideParProps(TParFormat& dest, const TParFormat& source);

// Leave set only what both share: the common format of a selection.
void UnsetDifferingCharProps(TCharFormat& dest, const TCharFormat& other);
void UnsetDifferingParProps(TParFormat& dest, const TParFormat& other);

// Leave set only what differs from the base: what a style or a tag has to say. A left indent that differs keeps its
// first-line indent beside it, and a line spacing its mode.
void UnsetEqualCharProps(TCharFormat& dest, const TCharFormat& base);
void UnsetEqualParProps(TParFormat& dest, const TParFormat& base);
