// The structures of a Word file that are both read and written. A CP is a position in the text of all stories together,
// an fc one in a stream.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "document/model/Borders.h"
#include "document/model/Sections.h"
#include "foundation/core/System.h"
#include "foundation/streams/ByteWriter.h"
#include "foundation/streams/Bytes.h"

namespace worddoc {

// --- The FIB, at the start of the main stream, says where everything else is.

constexpr size_t FibSize = 1536, PageSize = 512;
constexpr uint16_t Word6Ident = 0xA5DC, Word97Ident = 0xA5EC;
// Word 6 for East Asia has two bytes for each character, in the code page of its country.
struct TAsianIdent {
  uint16_t Ident;
  unsigned CodePage;
};
constexpr TAsianIdent AsianIdents[] = {{0xA697, 932}, {0xA698, 949}, {0xA699, 950}};
enum TFibField {
  fibVersion = 2,
  fibLanguage = 6,
  fibFlags = 0x0A,
  fibCharset = 0x14,
  fibTextStart = 0x18,
  fibTextEnd = 0x1C
};
enum TFibFlag {
  ffTemplate = 1,
  ffComplex = 4,
  ffPictures = 8,
  ffEncrypted = 0x100,
  ffTable1 = 0x200,
  ffExtendedChars = 0x1000
};

// Where the FIB has something: in Word 97, and in Word 6 (0: nowhere).
struct TFibPlace {
  uint16_t Offset, OldOffset;
};
// Blocks of the table stream; their position is followed by their size.
constexpr TFibPlace StyleSheet{0xA2, 0x60}, SectionTable{0xCA, 0x88}, CharPages{0xFA, 0xB8}, ParPages{0x102, 0xC0},
    FontTable{0x112, 0xD0}, BookmarkNames{0x142, 0x100}, BookmarkStarts{0x14A, 0x108}, BookmarkEnds{0x152, 0x110},
    Settings{0x192, 0x150}, AssociatedTexts{0x19A, 0x158}, PieceTable{0x1A2, 0x160}, DrawingGroup{0x22A, 0},
    ListTable{0x2E2, 0}, ListOverrides{0x2EA, 0}, ListCachePages{0x34A, 0}, ListNames{0x372, 0};

// In the order of their texts.
enum TWordStory { wsMain, wsFootnotes, wsHeaders, wsComments, wsEndnotes, wsBoxes, wsHeaderBoxes, WordStoryCount };
struct TStoryPlaces {
  TFibPlace Length, Fields;
  TFibPlace Texts, References;  // of its notes, headers or boxes
  TFibPlace Anchors;            // of its floating shapes
};
constexpr TStoryPlaces StoryPlaces[WordStoryCount] = {
    {.Length{0x4C, 0x34}, .Fields{0x11A, 0xD8}, .Anchors{0x1DA, 0x192}},
    {.Length{0x50, 0x38}, .Fields{0x12A, 0xE8}, .Texts{0xB2, 0x70}, .References{0xAA, 0x68}},
    {.Length{0x54, 0x3C}, .Fields{0x122, 0xE0}, .Texts{0xF2, 0xB0}, .Anchors{0x1E2, 0}},
    {.Length{0x5C, 0x44}},
    {.Length{0x60, 0x48}, .Fields{0x21A, 0x1E2}, .Texts{0x212, 0x1DA}, .References{0x20A, 0x1D2}},
    {.Length{0x64, 0x4C}, .Fields{0x262, 0x22A}, .Texts{0x25A, 0x222}},
    {.Length{0x68, 0x50}, .Fields{0x272, 0x23A}, .Texts{0x26A, 0x232}},
};

// What is not text in the text.
enum TWordChar : char16_t {
  wcPicture = 1,
  wcNoteMark = 2,
  wcCellEnd = 7,  // and a row's
  wcAnchor = 8,
  wcTab = 9,
  wcLineBreak = 11,
  wcPageBreak = 12,  // and a section's end
  wcParEnd = 13,
  wcColumnBreak = 14,
  wcFieldBegin = 19,
  wcFieldSeparator = 20,
  wcFieldEnd = 21,
  wcNoBreakHyphen = 30,
  wcOptionalHyphen = 31,
};
// Of a field's end, in the table of fields.
enum TFieldEndBits : uint8_t { FieldIsLocked = 0x10, FieldIsInner = 0x40, FieldHasResult = 0x80 };
constexpr uint32_t NarrowPiece = 0x40000000;  // a piece of text in 8 bits has this, and twice its position
constexpr char16_t SymbolPage = 0xF000;       // where Unicode has the letters of symbol fonts
constexpr int32_t SymbolCharset = 2;
constexpr int SeparatorCount = 6;  // in front of the headers' texts: three of footnotes, three of endnotes

// --- A PLC: positions in ascending order, and for each stretch between two of them an item.

class TPlc {
 public:
  TPlc(TBytes bytes, size_t itemSize)
      : bytes_(bytes),
        itemSize_(itemSize),
        count_(bytes.Data.size() < 4 ? 0 : (bytes.Data.size() - 4) / (4 + itemSize)) {}

  size_t Count() const { return count_; }
  uint32_t Position(size_t index) const { return bytes_.Long(4 * index); }  // up to Count
  TBytes Item(size_t index) const { return {bytes_.Part(4 * (count_ + 1) + index * itemSize_, itemSize_)}; }
  TBytes ItemAt(uint32_t position) const;  // the one that begins there; empty when none does

 private:
  TBytes bytes_;
  size_t itemSize_, count_;
};

struct TPlcWriter {
  TByteWriter Positions, Items;

  size_t Count() const { return Positions.Size() / 4; }
  TByteWriter& Add(size_t position) {  // the item is written to the answer
    Positions.Long(position);
    return Items;
  }
  std::string Finish(size_t end) const;  // empty without items
};

// --- Tables of strings

std::vector<std::u16string> ReadStrings(TBytes table, bool old, unsigned codePage);
std::string WriteStrings(std::span<const std::u16string> strings);
std::u16string ReadUtf16(std::string_view bytes);
inline std::u16string UpToNul(std::u16string_view text) { return std::u16string(text.substr(0, text.find(u'\0'))); }

// --- Small values

TDateTime DttmToDateTime(uint32_t dttm);
uint32_t DateTimeToDttm(TDateTime date);

int32_t WordNfcToNumberFormat(int32_t nfc);  // TListNumberStyle to TPageNumberFormat
constexpr int32_t NumberInDashes = 57;       // of pages: "- 1 -"
inline int32_t NumberFormatToWordNfc(int32_t format) { return WordNfcToNumberFormat(format); }

// Built-in styles have our ids, but for those of lists, which files count in another order.
constexpr int32_t LastBuiltinStyle = 90, UserStyle = 4094, NoStyle = 4095;
constexpr int32_t siFootnoteReference = 38, siEndnoteReference = 42, siDefaultFont = 65, siHyperlink = 85;
int32_t StyleIdOfSti(int32_t sti);
int32_t StiOfStyleId(int32_t id);

// A paragraph that is put into a list takes the format of its level, and that one's tab stops beside its own.
void ImposeListLevel(TParFormat& format);

TDocColor IndexedColor(unsigned index);
TDocColor FullColor(uint32_t value);

// Each of these has several forms, told apart by their size. Style 0 is a border that is not given.
TBorder ReadBorder(TBytes bytes);  // 2, 4 or 8 bytes
bool DrawsLine(TBytes border);
uint32_t BorderToBrc80(const TBorder& border);
std::string BorderToBrc(const TBorder& border);
struct TShading {
  enum { Clear };
  TDocColor Foreground, Background;
  unsigned Pattern;
  TDocColor Color() const;  // what it looks like
};
TShading ReadShading(TBytes bytes);  // 2 or 10 bytes
std::string WriteShading(TDocColor color);
constexpr TBorderSide FileSides[] = {sideTop, sideLeft, sideBottom, sideRight, sideBetween};  // as files order them

}  // namespace worddoc
