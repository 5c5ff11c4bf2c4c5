/*
 * Turns RTF control words into numbers and back, and pairs some of them with values of properties.
 * The table of names and TRtfWord are made from the same two lists, so a word's number is also its
 * place in the table. A search by name goes through an index worked out at compile time, which
 * leaves just the words with the same first two letters to compare. A search by value runs through
 * a short span of pairs.
 */
#include "formats/native/rtf/RtfWords.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::string_view Words[] = {
#define X(word) #word,
    RTF_WORDS(X) RTF_FOREIGN_WORDS(X)
#undef X
};

// Words by their first two letters (a word of one letter has 'a' - 1 as its second).
struct TIndex {
  std::array<int16_t, RtfWordCount> Order{};
  // One entry more than there are slots, so that First[slot + 1] is the end of the last slot too.
  std::array<int16_t, 26 * 27 + 1> First{};

  // Needs a word that isn't empty and starts with letters from a to z. "b" gives 1 * 27 + 0 = 27,
  // and "par" gives 15 * 27 + 1 = 406.
  static constexpr size_t Slot(std::string_view word) {
    const auto letter = [](char c) { return static_cast<size_t>(c - 'a'); };
    return letter(word[0]) * 27 + (word.size() > 1 ? letter(word[1]) + 1 : 0);
  }
  constexpr TIndex() {
    // A counting sort: how many words there are for each slot, where each slot begins, and the words.
    for (const std::string_view word : Words) First[Slot(word) + 1]++;
    // The counts stand one place further on, so their running sum at a slot is the number of words
    // in the slots before it.
    for (size_t slot = 1; slot < First.size(); slot++)
      First[slot] = static_cast<int16_t>(First[slot] + First[slot - 1]);
    // A copy, because filling moves these places on while First has to keep where the slots begin.
    auto next = First;
    for (int16_t i = 0; i < RtfWordCount; i++) Order[static_cast<size_t>(next[Slot(Words[i])]++)] = i;
  }
};
constexpr TIndex Index;

constexpr TRtfValue Underlines[] = {
    {rw_ulnone, 0},   {rw_ul, 1},          {rw_ulw, 2},        {rw_uldb, 3},        {rw_uld, 4},
    {rw_ulth, 6},     {rw_uldash, 7},      {rw_uldashd, 9},    {rw_uldashdd, 10},   {rw_ulwave, 11},
    {rw_ulthd, 20},   {rw_ulthdash, 23},   {rw_ulthdashd, 25}, {rw_ulthdashdd, 26}, {rw_ulhwave, 27},
    {rw_ulldash, 39}, {rw_ululdbwave, 43}, {rw_ulthldash, 55},
};

constexpr TRtfValue BorderStyles[] = {
    {rw_brdrs, 1},       {rw_brdrth, 2},          {rw_brdrdb, 3},        {rw_brdrhair, 5},     {rw_brdrdot, 6},
    {rw_brdrdash, 7},    {rw_brdrdashd, 8},       {rw_brdrdashdd, 9},    {rw_brdrtriple, 10},  {rw_brdrtnthsg, 11},
    {rw_brdrthtnsg, 12}, {rw_brdrtnthtnsg, 13},   {rw_brdrtnthmg, 14},   {rw_brdrthtnmg, 15},  {rw_brdrtnthtnmg, 16},
    {rw_brdrtnthlg, 17}, {rw_brdrthtnlg, 18},     {rw_brdrtnthtnlg, 19}, {rw_brdrwavy, 20},    {rw_brdrwavydb, 21},
    {rw_brdrdashsm, 22}, {rw_brdrdashdotstr, 23}, {rw_brdremboss, 24},   {rw_brdrengrave, 25}, {rw_brdroutset, 26},
    {rw_brdrinset, 27},  {rw_brdrnone, 255},
};

constexpr TRtfValue Symbols[] = {
    {rw_bullet, 0x2022},  {rw_emdash, 0x2014},    {rw_endash, 0x2013},    {rw_lquote, 0x2018},
    {rw_rquote, 0x2019},  {rw_ldblquote, 0x201C}, {rw_rdblquote, 0x201D}, {rw_emspace, 0x2003},
    {rw_enspace, 0x2002}, {rw_qmspace, 0x2005},   {rw_zwj, 0x200D},       {rw_zwnj, 0x200C},
    {rw_ltrmark, 0x200E}, {rw_rtlmark, 0x200F},   {rw_zwbo, 0x200B},      {rw_zwnbo, 0x2060},
};

constexpr TRtfValue ShapeBasesAcross[] = {{rw_shpbxmargin, 0}, {rw_shpbxpage, 1}, {rw_shpbxcolumn, 2}};
constexpr TRtfValue ShapeBasesDown[] = {{rw_shpbymargin, 0}, {rw_shpbypage, 1}, {rw_shpbypara, 2}};

}  // namespace

const std::span<const TRtfValue> RtfUnderlines = Underlines;
const std::span<const TRtfValue> RtfBorderStyles = BorderStyles;
const std::span<const TRtfValue> RtfSymbols = Symbols;
const std::span<const TRtfValue> RtfShapeBases[] = {ShapeBasesAcross, ShapeBasesDown};

// Not for rwUnknown, whose -1 is no place in the table.
std::string_view RtfWordText(TRtfWord word) { return Words[word]; }

TRtfWord FindRtfWord(std::string_view letters) {
  if (letters.empty()) return rwUnknown;
  const size_t slot = TIndex::Slot(letters);
  for (int16_t i = Index.First[slot]; i < Index.First[slot + 1]; i++) {
    const int16_t word = Index.Order[static_cast<size_t>(i)];
    if (Words[word] == letters) return TRtfWord(word);
  }
  return rwUnknown;
}

// The first pair with the value wins. Underline 5, for one, has no pair, so the caller gets its
// fallback.
TRtfWord RtfWordFor(std::span<const TRtfValue> values, int32_t value, TRtfWord fallback) {
  const auto found = std::find_if(values.begin(), values.end(), [&](const TRtfValue& v) { return v.Value == value; });
  return found == values.end() ? fallback : found->Word;
}
