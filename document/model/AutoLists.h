// Definitions of bulleted and numbered lists. A paragraph names its definition by handle (ppList) and its level
// (ppListLevel); the numbers themselves are made by TDocModel::RenumberLists.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/containers/Handles.h"
#include "foundation/managers/FormatTables.h"
#include "foundation/managers/Formats.h"

class TDocModel;
class TShape;

enum TListNumberStyle : int32_t {
  nsArabic = 0,
  nsUpperRoman = 1,
  nsLowerRoman = 2,
  nsUpperLetters = 3,
  nsLowerLetters = 4,
  nsOrdinal = 5,
  nsCardinalText = 6,
  nsOrdinalText = 7,
  nsSymbols = 9,  // of notes
  nsLeadingZero = 22,
  nsBullet = 23,  // and above
  nsNone = 255,
};
constexpr bool IsBulletStyle(int32_t style) { return style >= nsBullet && style != nsNone; }
constexpr bool IsNumberStyle(int32_t style) { return !IsBulletStyle(style); }

enum TListFollow : uint8_t { followTab, followBlank, followNothing };  // what stands behind the number

struct TListLevel {
  int32_t Start = 1;
  int32_t NumberStyle = nsArabic;
  std::shared_ptr<TShape> PictureBullet;  // copies of a level show the same picture
  TCharFormat CharFormat;                 // of the number; what is unset comes from the paragraph mark
  TParFormat ParFormat;                   // imposed on the paragraphs
  uint8_t Alignment = 0;                  // of the number at its place: 0 left, 1 centre, 2 right
  TListFollow Follow = followTab;
  bool NoRestart = false;     // counts on after a paragraph of a higher level,
  uint8_t RestartAfter = 0;   // but not after one of the first levels, this many
  bool Legal = false;         // shows the numbers of the other levels in arabic digits
  std::u16string NumberText;  // the units 0 to 8 stand for the numbers of the levels 1 to 9

  // Kept for the readers, writers and dialogs; never compared.
  std::string TextBefore, TextAfter;
  int32_t PictureIndex = 0;
  uint8_t PictureFlags = 0;
  bool ShowsLevelAbove = false;  // of old numbering
  bool IsSet = false;
};

class TAutoList : public THandled<TAutoList> {
 public:
  static constexpr int LevelCount = 9;

  bool SingleLevel = false;  // every question is answered by level 0
  std::array<TListLevel, LevelCount> Levels;

  // For the reader or writer that is running.
  std::string Name;
  int32_t Id = 0, FileNumber = 0;
  std::vector<int32_t> Aliases;
  TAutoList* MergedInto = nullptr;
  bool OldNumbering = false;  // made for one numbered paragraph
  bool Used = false;

  void AssignLevels(const TAutoList& other);                        // and SingleLevel
  void AssignWithPictures(const TAutoList& other, TDocModel& doc);  // the copy has its own pictures
  void CompleteLevels(int described);                               // of a file that describes only those it uses

  enum TCompare : uint8_t { SameStart, AnyStart };
  bool Equals(const TAutoList& other, TCompare compare = SameStart) const;

  const TListLevel& Level(int level) const;  // level 0 of a single-level list; out of range: the nearest
  TListKind GetListKind() const;
  bool IsBulletLevel(int level) const { return IsBulletStyle(Level(level).NumberStyle); }
  bool IsNumberedLevel(int level) const { return !IsBulletLevel(level); }
  bool IsAllBullets() const;

 private:
  int CountedLevels() const { return SingleLevel ? 1 : LevelCount; }
};

// For each level that a number text shows, in order, the place (from 1) of its number: the form in which files
// describe it.
std::string LevelNumbersFromText(std::u16string_view numberText);

// What a typed "1.", "(iv)" or "C)" may begin.
struct TTypedListNumber {
  struct TProposal {
    int32_t Style, Start;
    bool operator==(const TProposal&) const = default;
  };
  std::vector<TProposal> Proposals;  // the likeliest first; none: the text is no list number
  std::u16string NumberText;         // the text round its number, which a level code stands for
};
TTypedListNumber ParseTypedListNumber(std::u16string_view text);
