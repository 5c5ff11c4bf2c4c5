// A paragraph: its format, its content, and what the layout and the proofing tools remember about it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "document/model/Content.h"
#include "document/model/Positions.h"
#include "foundation/containers/List.h"
#include "foundation/containers/OwningList.h"
#include "foundation/containers/Pooled.h"
#include "foundation/managers/Formats.h"

class TAutoList;
class TDocModel;
class TField;
class TLine;
class TSection;
class TShape;
class TStyle;

enum TParFlag : uint32_t {
  pfLaidOut = 0x1,      // the lines are built
  pfWrapsShapes = 0x4,  // some line flows round a floating shape
  pfGenerated = 0x8,    // holds a list number, and belongs to no story
  pfFolded = 0x10,      // in the document map
  pfMapSelected = 0x20,

  // Found by Normalize, which sets pfNormalized
  pfNormalized = 0x100,
  pfFields = 0x200,      // holds field tags
  pfSymbolText = 0x400,  // some text is in a symbol font or a SYMBOL field
  pfRaisedText = 0x800,
  pfInlineShapes = 0x1000,  // other than horizontal rules
  pfHorizontalRule = 0x2000,
  pfAnchoredShapes = 0x4000,  // anchors of floating shapes
  pfDropCap = 0x8000,         // begins with one
  pfContentFlags = 0xFF00,
};

struct TSpellMark {
  int32_t From, To;
  TDocColor Color;
};

// What was checked, for one generation of the spell checker's settings and dictionaries.
struct TSpellState {
  int32_t Generation = 0;
  int32_t CheckedFrom = 0, CheckedTo = 0;
  std::vector<TSpellMark> Marks;
};
constexpr TDocColor NoProofingMark = 0x800000;

class TPar : public TPooled {
 public:
  explicit TPar(TDocModel& doc);
  ~TPar();
  TPar(const TPar&) = delete;
  TPar& operator=(const TPar&) = delete;

  TDocModel* Doc;
  uint32_t Flags = 0;
  uint32_t CharStyles = 0;  // of its text, a bit for the rest of each number by 32; found by Normalize
  TParFormat Format;
  TContent Content;

  int32_t Length() const { return Content.Length(); }  // in positions; the mark at the end counts
  bool Has(uint32_t flags) const { return (Flags & flags) != 0; }
  int GetIndex() const;  // in the document; -1 for a paragraph of none

  // --- Content. After a change call ContentChanged; what only looks brings the content in order by itself.
  void ContentChanged() { Flags &= ~uint32_t{pfNormalized | pfLaidOut}; }
  // Puts field tags in front of property tags, drops property tags without effect, and finds the flags above.
  void Normalize();
  int32_t CharToUnit(int32_t offset) const;     // where the character or tag of a position begins; clamped
  int32_t CharEndUnit(int32_t offset) const;    // and just behind it
  TContent GetPiece(int32_t from, int32_t to);  // between two positions: as it looks, with the marks at both ends
  std::u16string GetText() const;               // one unit for each position, see TSpecialChar
  char16_t GetChar(int32_t offset) const;       // 0 past the end
  char16_t GetLastChar() const { return Content.LastChar(); }
  std::string GetAnsiText() const;  // one byte for each position, in the code page of its language
  bool EndsWithMark(char16_t code) const { return GetLastChar() == code; }
  bool OnlyBreaksBefore(int32_t offset) const;
  bool HoldsBreak(bool sections) const;  // a column or page break anywhere, or a section break at the end
  bool HasNoteMark() const;
  TList<int32_t> GetSymbolCharIndexes();
  bool IsWordBreak(char16_t code, int32_t offset);
  // The format of the character before the offset; at 0 that of the first one.
  TCharFormat GetPlainFormat(int32_t offset);

  TStyle* GetStyle() const;
  TSection* GetSectionBreak() const;  // the section that ends with this paragraph, or null
  TField* GetDropCap();
  const TList<TShape*>& AnchoredShapes() const { return anchoredShapes_; }

  // --- List number
  std::unique_ptr<TPar> NumberPar;  // holds the number as text; made by TDocModel::RenumberLists
  TPar* NumberedPar = nullptr;      // of such a paragraph: the one it numbers
  int32_t ListNumber = 0;
  uint8_t CountedLevel = 0;
  uint8_t NumberAlignment = 0;
  int32_t NumberShift = 0;     // how far a centred or right-aligned number moves left, measuring units
  int32_t PictureScale = 100;  // of a picture bullet, percent
  TAutoList* GetList() const;  // null for none
  bool HasVisibleListNumber() const;
  std::u16string GetListNumberText();

  // --- Spell checking
  std::unique_ptr<TSpellState> Spelling;
  void AddCheckedRange(int32_t from, int32_t to);
  void AddSpellMark(int32_t from, int32_t to, TDocColor color);
  bool IsSpellChecked(int32_t from, int32_t to) const;

  // --- Layout (document/layout/ParLines.cpp)
  TOwningList<TLine> Lines;
  int32_t SpaceBefore = 0, SpaceAfter = 0;  // those in force, twips
  struct TWrapState;
  struct TSavedLayout;
  // Forgets the lines; with build, wraps the paragraph for a text width (twips).
  void Relayout(bool build, int32_t width = 0);
  // Wraps it from one line on. A line ends at the offset endLineAt, when that is above 0.
  void BuildLines(int fromLine, int32_t width, TWrapState* wrap = nullptr, int32_t endLineAt = 0);
  void DropLines(int from = 0);
  int GetLineCount() const { return Lines.Count(); }
  // At the start of a line the answer is the end of the line before, when that one doesn't end with a break or
  // afterBreak is set, and the line lies behind minLine.
  int LineAtOffset(int32_t offset, int minLine = 0, bool afterBreak = false) const;
  bool IsPlaced() const { return Has(pfLaidOut) && IsFirstLinePlaced(); }
  int32_t GetIndentPixels(int32_t offset) const;  // of the line that begins there, measuring units
  int32_t GetBorderBelow() const;                 // its width and its space, twips
  // Puts the lines aside, so that the paragraph can be laid out for another purpose meanwhile.
  std::unique_ptr<TSavedLayout> DetachLayout();
  void RestoreLayout(std::unique_ptr<TSavedLayout> saved);
  // Numbers the note references from a line on, and counts on. True when a mark changed.
  bool UpdateNoteMarks(int fromLine, int& footCounter, int& endCounter);
  bool SyncNoteMarks();  // a paragraph of a note takes the mark of its reference

 private:
  friend class TParList;
  TSpellState& CurrentSpelling();
  TLine* AddLine(int32_t width, int32_t row);
  void BuildFlowingLines(class TLineFormatter& formatter, int32_t width, TWrapState& wrap);
  bool BuildRow(TLineFormatter& formatter, int32_t width, TWrapState& wrap, int32_t y);
  bool IsFirstLinePlaced() const;
  TList<TShape*> anchoredShapes_;
  int32_t place_ = 0;          // in the list that holds it; kept by it
  int32_t leadingBreaks_ = 0;  // of pages and columns, before anything else; found by Normalize
};

// The spell checker raises it when what it said before no longer holds.
extern int32_t SpellGeneration;

// The paragraphs of a document, all stories one after the other; owns them. The list is parted where it last changed:
// what comes or goes near by moves no others.
class TParList {
 public:
  ~TParList();
  TParList() = default;
  TParList(TParList&&) = default;
  TParList& operator=(TParList&&) = default;

  int Count() const { return static_cast<int>(head_.size() + tail_.size()); }
  TPar* operator[](int index) const {
    const auto at = static_cast<size_t>(index);
    return at < head_.size() ? head_[at].get() : tail_[head_.size() + tail_.size() - 1 - at].get();
  }
  TPar* Last() const { return (*this)[Count() - 1]; }
  int IndexOf(const TPar* par) const;  // -1 when it is not here

  TPar* Add(std::unique_ptr<TPar> par) { return Insert(Count(), std::move(par)); }
  TPar* Insert(int index, std::unique_ptr<TPar> par);
  void InsertList(int index, TParList&& pars);
  TParList Take(int index, int count);
  void Delete(int index, int count = 1) { Take(index, count); }

 private:
  void PartAt(int index);
  std::vector<std::unique_ptr<TPar>> head_, tail_;  // the tail from its end on
};
