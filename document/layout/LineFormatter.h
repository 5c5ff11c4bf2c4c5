// Breaks a paragraph into lines: measures its characters one after the other, places tabs, objects and breaks, and ends
// a line at the last place where it may end. One formatter serves all lines of a paragraph and remembers where it is.
#pragma once

#include <string>
#include <vector>

#include "document/layout/DocLayout.h"
#include "document/layout/FormatFonts.h"
#include "document/layout/ParLayout.h"
#include "foundation/managers/Tabs.h"

class TLineFormatter {
 public:
  explicit TLineFormatter(TPar& par);

  // It begins at the paragraph's start, or where a line does, or behind one.
  void StartAt(const TLine& line);
  void StartBehind(const TLine& line);
  void Format(TLine& line, TPar::TWrapState* wrap = nullptr);
  bool AtEnd() const { return unit_ >= EndUnit; }
  int32_t Offset() const { return char_; }
  const std::u16string& Text() const { return text_; }

  int32_t EndUnit;          // stops there; the end of the content at first
  bool NeverBreak = false;  // for width
  int32_t EndLineAt = 0;    // a character offset at which a line must end, 0 for none

  // All lines come aligned, except the pieces of a row beside shapes: their width is only known with the whole row.
  void AlignPiece(TLine& line);

 private:
  struct TBreak {  // the last place where the line may end
    int32_t Count = 0, Unit = 0, X = 0;
    int32_t Ascent = 0, TextAscent = 0, Descent = 0;
    bool Hyphen = false;
  };
  struct TPendingTab {  // aligned once the text behind it is known
    TTabKind Kind = tkLeft;
    int32_t Count = 0;  // of characters before it, -1 where the line stands at a stop without a tab
    int32_t X = 0, Distance = 0;
  };
  struct TMetrics {
    int32_t Ascent = 0, TextAscent = 0, Descent = 0;
  };
  enum class TStep { Next, Again, End };  // a line grows, goes back to hyphenate a word, or is complete

  int32_t Count() const { return static_cast<int32_t>(xs_.size()) - 1; }
  int32_t NextChar() const { return line_->FirstChar + Count(); }  // the offset of the one to be added

  void Begin();
  int32_t StartX();
  int32_t NextWordWidth() const;
  TStep AddText();
  bool AddPlainLetters();
  TStep AddTag();
  TStep AddCode(char16_t code);
  TStep AddMark(char16_t code);
  TStep AddBreak(char16_t code);
  TStep AddTab();
  bool HasTextBeside() const;
  void PassIndent(const TTabStop& stop);
  void BeginAtCellStop();
  TStep AddShape(uint32_t handle);
  TStep AddChar(char16_t code, int32_t width, TMetrics metrics, int32_t units);
  void Accept(char16_t code, int32_t width, const TMetrics& metrics, int32_t units, bool hyphenAfter);
  void NoteBreak(bool hyphen);  // the line may end here
  TStep EndBefore();
  TStep EndAtLastBreak();
  void GoBack();
  TStep Finish();
  void AddEndHyphen();
  bool LeadsOnNextLine() const;
  int32_t GetTabShift(int32_t end) const;
  void AlignPendingTab();
  void Align(const TLine& line);

  void SizeRule(TShape& shape) const;
  void FitToText(TShape& shape) const;
  void SetProp(int prop, int32_t value);
  void UseFont();
  int32_t Width(char32_t code) { return font_.Font->GetCharWidth(code); }
  int32_t LetterWidth(TSharedFont& font, char16_t code) const;  // of the next unit, as that code
  int32_t Kerning(char16_t code) const;
  bool FitsBesideShapes(int32_t x, const TMetrics& metrics);

  // Hyphenation.cpp
  bool AutoHyphenate();
  bool StartWord(int32_t offset, int32_t lastBreak);
  int32_t LanguageBefore(int32_t offset) const;
  bool HasHyphenationPoint() const;
  bool LeavesZone() const;
  bool TooManyHyphenatedLines() const;

  TDocLayout& doc_;
  TPar& par_;
  const std::u16string& units_;
  const std::u16string text_;  // one unit for each position

  // Where it is
  int32_t unit_ = 0, char_ = 0;
  TCharFormat format_;

  // The font of the current format; in small capitals that of the lower-case letters, and of the others
  TFormatFont font_, fullFont_;
  bool fontStale_ = true;
  bool capitals_ = false, kerned_ = false;
  int32_t spacing_ = 0, raise_ = 0;
  TRegFont* symbolFont_ = nullptr;  // of a SYMBOL field, for one character

  // The line
  TLine* line_ = nullptr;
  TPar::TWrapState* wrap_ = nullptr;
  std::vector<int32_t> xs_;  // its boundaries
  TMetrics metrics_, endMetrics_;
  int32_t limit_ = 0, limitWidth_ = INT_MIN;  // the last x within the line's width
  TBreak break_;
  TCharFormat breakFormat_;
  bool formatSaved_ = false;
  TPendingTab tab_;
  bool hanging_ = false;         // a blank stands behind the right edge
  bool overflowing_ = false;     // its only character is wider than the line
  bool standsAlone_ = false;     // holds or reached an object that takes a line of its own
  bool noKerning_ = false;       // the word was begun again
  bool stoppedByShape_ = false;  // or by its column's edge, on a row that holds one: the last width test

  // The word being hyphenated
  bool hyphenating_ = false;
  bool queried_ = false;  // somebody asks about this line: TDocLayout::HyphenationQuery
  TDocSpan word_;
  std::vector<int> breaks_;               // numbers of its characters before each break
  std::vector<int32_t> optionalHyphens_;  // offsets of those it holds
};

// These convert between twips and measuring units.
int32_t ToMeasure(int32_t twips);
int32_t ToTwips(int32_t measure);
// The height of a line with these measures, under the paragraph's line spacing and with the space above it. Twips.
int32_t GetRowHeight(const TLine& line, int32_t ascent, int32_t textAscent, int32_t descent);
// The stop to which a tab leads that stands at a position (twips) in a line of the paragraph.
TTabStop FindTabStop(const TPar& par, int lineIndex, int32_t position);
// What the note mark shows that stands at a place of the paragraph's content.
std::u16string GetNoteMarkText(const TPar& par, int32_t unit);
// A page break in front of the paragraph mark, which stays on its line. Not in the draft views.
bool IsBreakBeforeMark(const TPar& par, int32_t offset);

int32_t EndOfNumber(const TLine& number);  // behind its last character that isn't blank
