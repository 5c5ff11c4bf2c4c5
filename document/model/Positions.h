// Places in a document and ranges of its text. Positions are ordered by paragraph, then offset; the two hints only
// remember where the layout last found the place, and no comparison looks at them.
#pragma once

#include <cstdint>
#include <optional>

struct TDocPos {
  int32_t Par = 0;     // index in the document's list of paragraphs, which holds all stories
  int32_t Offset = 0;  // character positions from the paragraph's start; the paragraph mark counts one
  int32_t Page = 0;    // hint: the page
  int32_t Line = 0;    // hint: the line of the paragraph

  friend constexpr bool operator==(const TDocPos& a, const TDocPos& b) {
    return a.Par == b.Par && a.Offset == b.Offset;
  }
  friend constexpr auto operator<=>(const TDocPos& a, const TDocPos& b) {
    return a.Par != b.Par ? a.Par <=> b.Par : a.Offset <=> b.Offset;
  }
};

// A paragraph, counted from the place where a story begins: a change further on leaves it true. Below 0: backwards from
// there, and a change further up does.
struct TStoryPar {
  int32_t Story = 0;  // TStory, or the number of stories for the end of the document
  int32_t Distance = 0;
};

// -1, 0 or 1.
constexpr int ComparePos(const TDocPos& a, const TDocPos& b) { return a < b ? -1 : a == b ? 0 : 1; }

// From Start up to, not including, End. Start never lies after End. Empty: a caret.
struct TFragment {
  TDocPos Start, End;
  constexpr bool operator==(const TFragment&) const = default;
};

// A run inside one paragraph.
struct TDocSpan {
  TDocPos Pos;
  int32_t Length = 0;
  constexpr bool operator==(const TDocSpan&) const = default;
};

constexpr TFragment MakeFragment(int32_t par1, int32_t offset1, int32_t par2, int32_t offset2) {
  return {{par1, offset1}, {par2, offset2}};
}
constexpr TFragment MakeParFragment(int32_t par, int32_t from, int32_t to) { return {{par, from}, {par, to}}; }
constexpr TFragment MakeCaretFragment(int32_t par, int32_t offset) { return {{par, offset}, {par, offset}}; }
constexpr TFragment MakeCharFragment(int32_t par, int32_t offset) { return {{par, offset}, {par, offset + 1}}; }
constexpr TFragment MakeFragmentFromSpan(const TDocSpan& span) {
  return MakeParFragment(span.Pos.Par, span.Pos.Offset, span.Pos.Offset + span.Length);
}

constexpr bool IsFragmentEmpty(const TFragment& f) { return f.Start == f.End; }
constexpr bool PosInFragment(const TDocPos& pos, const TFragment& f) { return f.Start <= pos && pos < f.End; }
constexpr bool PosInFragmentClosed(const TDocPos& pos, const TFragment& f) { return f.Start <= pos && pos <= f.End; }

// What two ranges share; nothing when they only touch.
std::optional<TFragment> IntersectFragments(const TFragment& a, const TFragment& b);

// What only one of two ranges covers, in 0 to 2 pieces: the part to repaint when a selection moved. A range that is
// empty covers nothing.
int XorFragments(TFragment& first, TFragment& second, const TFragment& a, const TFragment& b);
