/*
 * Splits packed lists of formatting codes into TSprms and writes such lists. Nothing separates the
 * entries, so the size of each operand must be known to find the next code, even when the code
 * itself is dropped. For two-byte codes the size follows from the code; for the one-byte codes of
 * Word 6 it comes from OldSprms, which also translates them, so that callers deal with one set of
 * codes. CountedSize handles operands that bring their own length, and TSprmWriter produces
 * two-byte codes only.
 */
#include "formats/interchange/doc/Sprms.h"

#include <array>

namespace worddoc {
namespace {

// A marker and not a size: it must be replaced through CountedSize before it is added to a
// position.
constexpr uint8_t Counted = 0xFF;  // the size of an operand that has its length in front

// The top three bits of a code select the size: 0xC615 >> 13 is 6, which means a length in front.
uint8_t OperandSize(unsigned code) {
  constexpr uint8_t sizes[] = {1, 1, 2, 4, 2, 2, Counted, 3};
  return sizes[code >> 13 & 7];
}

// The codes of Word 6 are one byte, and say nothing of their operands.
struct TOldSprm {
  // These defaults stand for an unknown code, which is passed over as a single byte without an
  // operand.
  uint8_t Size = 0;
  uint16_t Code = sprmNone;
};
// Built at compile time and indexed by the old code. `sizes` covers more codes than `codes` does:
// 4, for example, has a size but no translation, so it can be stepped over correctly though it
// yields nothing.
constexpr auto OldSprms = [] {
  // clang-format off
  constexpr struct { uint8_t First, Last, Size; } sizes[] = {
      {2, 2, 2}, {3, 3, Counted}, {4, 11, 1}, {12, 12, Counted}, {13, 14, 1}, {15, 15, Counted}, {16, 19, 2},
      {20, 20, 4}, {21, 22, 2}, {23, 23, Counted}, {24, 25, 1}, {26, 28, 2}, {29, 29, 1}, {30, 36, 2}, {37, 37, 1},
      {38, 43, 2}, {44, 44, 1}, {45, 49, 2}, {50, 51, 1}, {65, 67, 1}, {68, 68, Counted}, {69, 69, 2}, {70, 70, 4},
      {71, 71, 1}, {72, 72, 2}, {73, 73, 3}, {74, 74, Counted}, {75, 75, 1}, {80, 80, 2}, {81, 82, Counted},
      {85, 92, 1}, {93, 93, 2}, {94, 94, 1}, {95, 95, 3}, {96, 97, 2}, {98, 98, 1}, {99, 99, 2}, {100, 102, 1},
      {103, 103, Counted}, {104, 104, 1}, {105, 106, Counted}, {107, 107, 2}, {108, 108, Counted}, {109, 110, 2},
      {117, 119, 1}, {120, 120, Counted}, {121, 124, 2}, {131, 132, 2}, {133, 133, Counted}, {136, 137, 3},
      {138, 139, 1}, {140, 141, 2}, {142, 143, 1}, {144, 145, 2}, {146, 147, 1}, {148, 149, 2}, {150, 153, 1},
      {154, 157, 2}, {158, 159, 1}, {160, 161, 2}, {162, 162, 1}, {164, 171, 2}, {182, 184, 2}, {185, 186, 1},
      {187, 187, 12}, {188, 188, Counted}, {189, 189, 2}, {190, 191, Counted}, {192, 192, 4}, {193, 193, 5},
      {194, 194, 4}, {195, 195, 2}, {196, 196, 4}, {197, 198, 2}, {199, 199, 5}, {200, 200, 4}};
  constexpr struct { uint8_t Old; uint16_t Code; } codes[] = {
      {2, sprmPIstd}, {5, sprmPJc80}, {7, sprmPFKeep}, {8, sprmPFKeepFollow}, {9, sprmPFPageBreakBefore},
      {12, sprmPAnld}, {13, sprmPNLvlAnm}, {14, sprmPFNoLineNumb}, {15, sprmPChgTabsPapx}, {16, sprmPDxaRight80},
      {17, sprmPDxaLeft80}, {19, sprmPDxaFirst80}, {20, sprmPDyaLine}, {21, sprmPDyaBefore}, {22, sprmPDyaAfter},
      {23, sprmPChgTabs}, {24, sprmPFInTable}, {25, sprmPFTtp}, {26, sprmPDxaAbs}, {27, sprmPDyaAbs},
      {28, sprmPDxaWidth}, {38, sprmPBrc80}, {39, sprmPBrc80 + 1}, {40, sprmPBrc80 + 2}, {41, sprmPBrc80 + 3},
      {42, sprmPBrc80 + 4}, {44, sprmPFNoAutoHyph}, {46, sprmPDcs}, {47, sprmPShd80}, {49, sprmPDxaFromText},
      {51, sprmPFWidowControl},
      {65, sprmCFRMarkDel}, {66, sprmCFRMarkIns}, {68, sprmCPicLocation}, {71, sprmCFData}, {74, sprmCSymbol},
      {75, sprmCFOle2}, {80, sprmCIstd}, {85, sprmCFBold}, {86, sprmCFItalic}, {87, sprmCFStrike},
      {88, sprmCFOutline}, {89, sprmCFShadow}, {90, sprmCFSmallCaps}, {91, sprmCFCaps}, {92, sprmCFVanish},
      {93, sprmCFtcAscii}, {94, sprmCKul}, {96, sprmCDxaSpace}, {97, sprmCLid80}, {98, sprmCIco}, {99, sprmCHps},
      {101, sprmCHpsPos}, {104, sprmCIss}, {107, sprmCHpsKern}, {117, sprmCFSpec}, {120, sprmPicScale},
      {132, sprmSIHeadingPgn}, {136, sprmSDxaColWidth}, {137, sprmSDxaColSpacing}, {138, sprmSFEvenlySpaced}, {142, sprmSBkc},
      {143, sprmSFTitlePage}, {144, sprmSCcolumns}, {145, sprmSDxaColumns}, {147, sprmSNfcPgn},
      {150, sprmSFPgnRestart}, {151, sprmSFEndnote}, {152, sprmSLnc}, {153, sprmSGprfIhdt}, {154, sprmSNLnnMod},
      {155, sprmSDxaLnn}, {156, sprmSDyaHdrTop}, {157, sprmSDyaHdrBottom}, {158, sprmSLBetween}, {160, sprmSLnnMin},
      {161, sprmSPgnStart}, {162, sprmSBOrientation}, {164, sprmSXaPage}, {165, sprmSYaPage}, {166, sprmSDxaLeft},
      {167, sprmSDxaRight}, {168, sprmSDyaTop}, {169, sprmSDyaBottom}, {170, sprmSDzaGutter},
      {182, sprmTJc80}, {183, sprmTDxaLeft}, {184, sprmTDxaGapHalf}, {185, sprmTFCantSplit80}, {186, sprmTTableHeader},
      {187, sprmTTableBorders80}, {188, sprmTDefTable10}, {189, sprmTDyaRowHeight}, {190, sprmTDefTable},
      {191, sprmTDefTableShd80}, {194, sprmTInsert}, {195, sprmTDelete}, {196, sprmTDxaCol}, {197, sprmTMerge},
      {198, sprmTSplit}};
  // clang-format on
  std::array<TOldSprm, 256> table{};
  for (const auto& range : sizes) {
    for (size_t old = range.First; old <= range.Last; old++) table[old].Size = range.Size;
  }
  for (const auto& each : codes) table[each.Old].Code = each.Code;
  return table;
}();

// The size of an operand with its length at `at`, which is moved behind that.
size_t CountedSize(unsigned code, TBytes list, size_t& at) {
  // Table definitions have a two-byte length that is one more than the bytes behind it: 10 means
  // that 9 follow. Raising 0 to 1 first keeps the subtraction from wrapping around to a huge size.
  if (code == sprmTDefTable || code == sprmTDefTable10) {
    at += 2;
    return std::max<size_t>(list.Word(at - 2), 1) - 1;
  }
  const size_t size = list.Byte(at++);
  // For this code 255 is no length but a sign that the size must be worked out from the two counts
  // inside. With 60 deleted and 10 added tabs it is 1 + 4 * 60 + 1 + 3 * 10 = 272. `at` stays on
  // the first count, which belongs to the operand.
  if (code != sprmPChgTabs || size != 255) return size;
  const size_t deleted = 1 + 4 * size_t{list.Byte(at)};
  return deleted + 1 + 3 * size_t{list.Byte(at + deleted)};
}

}  // namespace

// Appends to `sprms` without clearing it, so several lists can be gathered in one.
void ParseSprms(std::string_view list, bool old, TSprms& sprms) {
  const TBytes bytes{list};
  for (size_t at = 0; at < list.size();) {
    const uint16_t code = old ? OldSprms[bytes.Byte(at)].Code : bytes.Word(at);
    size_t size = old ? OldSprms[bytes.Byte(at)].Size : OperandSize(code);
    at += old ? 1 : 2;
    if (size == Counted) size = CountedSize(code, bytes, at);
    // An operand that runs past the end stops the parsing; the sprms before it are kept.
    if (at + size > list.size()) return;
    if (code != sprmNone) sprms.push_back({code, {list.substr(at, size)}});
    at += size;
  }
}

TSprms ParseSprms(std::string_view list, bool old) {
  TSprms sprms;
  ParseSprms(list, old, sprms);
  return sprms;
}

// Translates a one-byte number that has a one-byte operand; others give sprmNone. Thus 12 is
// sprmPIlvl in newer files but nothing in old ones, where its operand is counted. `number` indexes
// OldSprms and must be below 256.
uint16_t ShortSprmCode(unsigned number, bool old) {
  // Word 97 kept the numbers of Word 6, and filled their gaps.
  constexpr std::pair<unsigned, TSprmCode> newer[] = {{12, sprmPIlvl},    {13, sprmNone},       {77, sprmCHighlight},
                                                      {78, sprmCFEmboss}, {115, sprmCFDStrike}, {116, sprmCFImprint},
                                                      {120, sprmPOutLvl}};
  for (const auto& [each, code] : newer) {
    if (!old && each == number) return code;
  }
  return OldSprms[number].Size == 1 ? OldSprms[number].Code : uint16_t{sprmNone};
}

// For codes of fixed size only, since a counted one would make the marker 255 the width. The cast
// keeps the low bytes of negative values: -720 ends in 0xFD30.
void TSprmWriter::Put(unsigned code, int64_t value) {
  Word(code).Number(static_cast<uint64_t>(value), OperandSize(code));
}
// Puts a one-byte length in front, so the operand may have 255 bytes at most. It doesn't suit the
// table definitions, whose length CountedSize reads from two bytes.
void TSprmWriter::Put(unsigned code, std::string_view operand) { Word(code).Byte(operand.size()).Add(operand); }

}  // namespace worddoc
