// An opened Word file: its streams, its text put together from the pieces in which it is stored, and the sprms that
// apply at each place. Whatever the file says of positions and sizes, what is handed out lies within its streams.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "formats/interchange/doc/Sprms.h"
#include "formats/interchange/doc/Structures.h"
#include "foundation/streams/CompoundFile.h"

namespace worddoc {

bool IsMainStream(TBytes bytes);  // by its start
// The main stream, or its start. It is found in a file that has lost its directory, too.
std::string ReadMainStream(const TCompoundFile& container, size_t limit = SIZE_MAX);

struct TCpRange {
  uint32_t From = 0, To = 0;
  uint32_t Length() const { return To - From; }
};

class TWordFile {
 public:
  explicit TWordFile(const TCompoundFile& container);
  TWordFile(const TWordFile&) = delete;

  TBytes Main, Table, Data;  // in Word 6 all three are the same
  bool Old;                  // of Word 6 or 95
  bool Asian = false;        // and of its versions for East Asia
  unsigned CodePage;         // of texts in 8 bits, unless their font names another

  bool HasFlag(TFibFlag flag) const { return Main.Word(fibFlags) & flag; }
  TBytes Block(TFibPlace place) const;
  TPlc Plc(TFibPlace place, size_t itemSize) const;  // empty when it is cut off: its length says where its items are
  TBytes TableFrom(TFibPlace place) const;           // for a block that is longer than it says

  // --- After ReadText
  void ReadText();
  std::u16string Text;  // by CP; of an old file, but for an Asian one, its bytes: their font says in which code page
  std::array<TCpRange, WordStoryCount> Stories;
  bool Damaged = false;  // some of the text, or of its formats, is missing

  // The texts of a story's notes, headers or boxes: in order, and none overlaps another.
  std::vector<TCpRange> Parts(TWordStory story, const TPlc& starts) const;

  uint32_t CharSprms(uint32_t cp, TSprms& sprms) const;  // the answer is the CP where others begin
  TSprms ParSprms(uint32_t markCp) const;                // its style is the first one
  void AddModifier(uint32_t cp, TSprms& sprms) const;    // what a quick save has changed in the piece; in both of those

 private:
  struct TPiece {
    uint32_t Cp, End;
    size_t Fc, Width;  // of a character, in bytes
    TSprm Short;       // its modifier: one sprm, or a list
    std::string_view List;
  };
  struct TRun {
    size_t Fc, End;
    std::string_view Sprms;
  };
  void FindTable(std::string_view remains);
  TPlc ReadPieceTable(std::vector<std::string_view>& modifiers) const;
  void ReadPieces(uint32_t length);
  void AddPiece(TPiece piece);
  std::vector<TRun> ReadRuns(TFibPlace pages, bool ofPars);
  bool ReadPage(size_t number, bool ofPars, std::vector<TRun>& runs) const;
  const TPiece& PieceAt(uint32_t cp) const;
  static TRun RunAt(const std::vector<TRun>& runs, size_t fc);

  std::string main_, table_, data_;
  std::vector<TPiece> pieces_;
  std::vector<TRun> charRuns_, parRuns_;
};

}  // namespace worddoc
