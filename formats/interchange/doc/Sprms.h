// Formats are stored as lists of sprms: a code, and an operand whose size the code tells. The letter behind "sprm" says
// what it formats: characters, a paragraph, a table's row, a section. Where two say the same, the one that ends in 80
// is the older form.
#pragma once

#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/managers/Formats.h"
#include "foundation/streams/ByteWriter.h"
#include "foundation/streams/Bytes.h"

namespace worddoc {

// clang-format off
enum TSprmCode : uint16_t {
  sprmNone = 0,

  sprmCFRMarkDel = 0x0800, sprmCFRMarkIns = 0x0801, sprmCFFldVanish = 0x0802, sprmCFData = 0x0806, sprmCFOle2 = 0x080A,
  sprmCFSpecVanish = 0x0818,
  sprmCFBold = 0x0835, sprmCFItalic, sprmCFStrike, sprmCFOutline, sprmCFShadow, sprmCFSmallCaps, sprmCFCaps,
  sprmCFVanish, sprmCFImprint = 0x0854, sprmCFSpec = 0x0855, sprmCFEmboss = 0x0858, sprmCFDStrike = 0x2A53,
  sprmCIdctHint = 0x286F, sprmCHighlight = 0x2A0C, sprmCKul = 0x2A3E, sprmCIco = 0x2A42, sprmCIss = 0x2A48,
  sprmCHpsPos = 0x4845, sprmCHpsKern = 0x484B, sprmCCharScale = 0x4852, sprmCShd80 = 0x4866, sprmCShd = 0xCA71,
  sprmCBrc80 = 0x6865, sprmCBrc = 0xCA72,
  sprmCLid80 = 0x486D, sprmCLid = 0x4873, sprmCIstd = 0x4A30, sprmCHps = 0x4A43, sprmCFtcAscii = 0x4A4F,
  sprmCFtcFarEast = 0x4A50, sprmCFtcOther = 0x4A51, sprmCCv = 0x6870, sprmCCvUl = 0x6877, sprmCPbiIBullet = 0x6887,
  sprmCPbiGrf = 0x4888, sprmCPicLocation = 0x6A03, sprmCSymbol = 0x6A09, sprmCDxaSpace = 0x8840, sprmPicScale = 0xCE01,

  sprmPIstd = 0x4600, sprmPJc80 = 0x2403, sprmPJc = 0x2461, sprmPFKeep = 0x2405, sprmPFKeepFollow = 0x2406,
  sprmPFPageBreakBefore = 0x2407, sprmPFNoLineNumb = 0x240C, sprmPFNoAutoHyph = 0x242A, sprmPFWidowControl = 0x2431,
  sprmPFContextualSpacing = 0x246D, sprmPFBiDi = 0x2441, sprmPFInTable = 0x2416, sprmPFTtp = 0x2417,
  sprmPFInnerTtp = 0x244C, sprmPFBeforeAuto = 0x245B, sprmPFAfterAuto = 0x245C, sprmPIlvl = 0x260A,
  sprmPIlfo = 0x460B, sprmPNLvlAnm = 0x25FF, sprmPAnld = 0xC63E, sprmPOutLvl = 0x2640, sprmPPc = 0x261B,
  sprmPDxaAbs = 0x8418, sprmPDyaAbs = 0x8419, sprmPDxaWidth = 0x841A, sprmPDcs = 0x442C, sprmPDxaFromText = 0x842F,
  sprmPDxaRight80 = 0x840E, sprmPDxaLeft80 = 0x840F, sprmPDxaFirst80 = 0x8411, sprmPDxaRight = 0x845D,
  sprmPDxaLeft = 0x845E, sprmPDxaFirst = 0x8460, sprmPDyaLine = 0x6412, sprmPDyaBefore = 0xA413,
  sprmPDyaAfter = 0xA414, sprmPChgTabsPapx = 0xC60D, sprmPChgTabs = 0xC615, sprmPShd80 = 0x442D, sprmPShd = 0xC64D,
  sprmPBrc80 = 0x6424, sprmPBrc = 0xC64E,  // five of each, by FileSides
  sprmPHugePapx80 = 0x6645, sprmPHugePapx = 0x6646,

  sprmTJc80 = 0x5400, sprmTJc = 0x548A, sprmTDxaLeft = 0x9601, sprmTDxaGapHalf = 0x9602, sprmTFCantSplit80 = 0x3403, sprmTFCantSplit = 0x3466,
  sprmTTableHeader = 0x3404, sprmTTableBorders80 = 0xD605, sprmTTableBorders = 0xD613, sprmTDyaRowHeight = 0x9407,
  sprmTDefTable10 = 0xD606, sprmTDefTable = 0xD608, sprmTDefTableShd80 = 0xD609, sprmTDefTableShd = 0xD612,
  sprmTDefTableShd2nd = 0xD616, sprmTDefTableShd3rd = 0xD60C, sprmTDefTableShdRaw = 0xD670,  // three of the last
  sprmTBrcCv = 0xD61A,  // four, by FileSides
  sprmTSetBrc = 0xD62F,
  sprmTVertMerge = 0xD62B, sprmTVertAlign = 0xD62C, sprmTCellPadding = 0xD632, sprmTCellPaddingDefault = 0xD634,
  sprmTSetShdTable = 0xD660, sprmTCellBrcType = 0xD662, sprmTTableWidth = 0xF614, sprmTWidthIndent = 0xF661,
  sprmTInsert = 0x7621, sprmTDelete = 0x5622, sprmTDxaCol = 0x7623, sprmTMerge = 0x5624, sprmTSplit = 0x5625,
  sprmTTextFlow = 0x7629, sprmTPc = 0x360D, sprmTDxaAbs = 0x940E, sprmTDyaAbs = 0x940F,

  sprmSBOrientation = 0x301D, sprmSXaPage = 0xB01F, sprmSYaPage, sprmSDxaLeft, sprmSDxaRight, sprmSDyaTop = 0x9023,
  sprmSDyaBottom, sprmSDzaGutter = 0xB025, sprmSDyaHdrTop = 0xB017, sprmSDyaHdrBottom, sprmSFTitlePage = 0x300A, sprmSGprfIhdt = 0x3014,
  sprmSCcolumns = 0x500B, sprmSBkc = 0x3009, sprmSFEvenlySpaced = 0x3005, sprmSDxaColumns = 0x900C,
  sprmSLBetween = 0x3019, sprmSDxaColWidth = 0xF203, sprmSDxaColSpacing, sprmSNfcPgn = 0x300E, sprmSPgnStart = 0x501C,
  sprmSFPgnRestart = 0x3011, sprmSFpc = 0x303B, sprmSRncFtn, sprmSRncEdn = 0x303E, sprmSNFtn = 0x503F, sprmSNfcFtnRef,
  sprmSNEdn, sprmSNfcEdnRef, sprmSFEndnote = 0x3012, sprmSLnc = 0x3013, sprmSNLnnMod = 0x5015, sprmSDxaLnn = 0x9016,
  sprmSLnnMin = 0x501B, sprmSVjc = 0x301A, sprmSIHeadingPgn = 0x3001, sprmSBrc80 = 0x702B, sprmSBrc = 0xD234,  // four of each
};
// clang-format on

// What sprmPDxaAbs and sprmTDxaAbs say in the place of a distance.
enum TSidePlace : int32_t { AtCentre = -4, AtRight = -8, AtInside = -12, AtOutside = -16 };

// Properties that are on or off, with their sprms.
constexpr std::pair<TCharProp, TSprmCode> CharToggles[] = {
    {cpBold, sprmCFBold},           {cpItalic, sprmCFItalic},
    {cpStrikeout, sprmCFStrike},    {cpDoubleStrikeout, sprmCFDStrike},
    {cpSmallCaps, sprmCFSmallCaps}, {cpAllCaps, sprmCFCaps},
    {cpShadow, sprmCFShadow},       {cpOutline, sprmCFOutline},
    {cpEmboss, sprmCFEmboss},       {cpEngrave, sprmCFImprint}};
constexpr std::pair<TParProp, TSprmCode> ParFlags[] = {
    {ppKeepWithNext, sprmPFKeepFollow},         {ppKeepTogether, sprmPFKeep},
    {ppPageBreakBefore, sprmPFPageBreakBefore}, {ppWidowControl, sprmPFWidowControl},
    {ppNoHyphenation, sprmPFNoAutoHyph},        {ppContextualSpacing, sprmPFContextualSpacing},
    {ppSuppressLineNumbers, sprmPFNoLineNumb}};

// A length byte can't count the shadings of more than 22 cells: each of these sprms has as many.
constexpr size_t CellsPerShadingSprm = 22;
constexpr TSprmCode CellShadingSprms[] = {sprmTDefTableShd, sprmTDefTableShd2nd, sprmTDefTableShd3rd};

struct TSprm {
  uint16_t Code;   // that of Word 97, also in older files
  TBytes Operand;  // without its length

  uint32_t Value() const { return Operand.Long(0); }
  int32_t Int() const { return static_cast<int32_t>(Value()); }
  int32_t Signed() const { return Operand.Data.size() == 1 ? static_cast<int8_t>(Value()) : Operand.Short(0); }
  // Which of several sprms with consecutive codes it is; -1 for none of them.
  int IndexIn(TSprmCode first, int count) const { return Code >= first && Code < first + count ? Code - first : -1; }
};
using TSprms = std::vector<TSprm>;

// Adds the sprms of a list, up to one that reaches beyond it.
void ParseSprms(std::string_view list, bool old, TSprms& sprms);
TSprms ParseSprms(std::string_view list, bool old);
// The sprm that a piece of text names in seven bits; its operand is one byte.
uint16_t ShortSprmCode(unsigned number, bool old);

class TSprmWriter : public TByteWriter {
 public:
  void Put(unsigned code, int64_t value);             // an operand of fixed size
  void Put(unsigned code, std::string_view operand);  // one of at most 255 bytes, with its length
};

}  // namespace worddoc
