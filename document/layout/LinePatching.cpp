#include "document/layout/LinePatching.h"

#include <algorithm>

#include "document/layout/DocLayout.h"
#include "document/layout/LineFormatter.h"
#include "document/model/StateFlags.h"
#include "document/model/TextRuns.h"

namespace {

constexpr int ManyLines = 50;          // fewer are wrapped in no time
constexpr int32_t LongWord = 1 << 12;  // in units; no address is longer, and nothing asks how an endless word goes on

// These lines have to do with others, or with the page.
constexpr uint32_t Entangled = lfSectionBreak | lfJoinedNext | lfJoinedPrevious | lfDropCapLine | lfBesideShape |
                               lfRelativePicture | lfBreakBeforeMark | lfCutShort;

bool BeginsPageAnyway(const TLine& line) {
  return line.Index > 0 ? line.Par->Lines[line.Index - 1]->EndsWithPageBreak() : line.Par->GetIndex() == 0;
}

// Whether a line can stand where the old one did, and leaves all others where they are.
bool Replaces(const TLine& line, const TLine& old) {
  if (line.Height != old.Height || line.Has(Entangled | lfNoteRefs) || old.Has(Entangled | lfNoteRefs)) return false;
  if (line.EndsWithPageBreak() != old.EndsWithPageBreak()) return false;
  return line.IsBreakOnly() == old.IsBreakOnly() || BeginsPageAnyway(line);  // a mere break stays on a full page
}

// Whether a word ends there in any case.
bool HoldsBlank(const TPar& par, int32_t from, int32_t to) {
  const std::u16string_view units = std::u16string_view(par.Content.Units()).substr(0, static_cast<size_t>(to));
  for (auto unit = static_cast<size_t>(from); unit < units.size();) {
    if (units[unit] == 0) {
      const TContentItem tag = par.Content.ItemAt(static_cast<int32_t>(unit));
      if (tag.IsTag(tkChar) && (tag.Value == scPageBreak || tag.Value == scColumnBreak || tag.Value == scLineBreak))
        return true;
      unit += TContent::TagUnits;
      continue;
    }
    const std::u16string_view text = units.substr(unit, TextRunLength(units.substr(unit)));
    if (text.find(u' ') != text.npos) return true;
    unit += text.size();
  }
  return false;
}

// The first line that may change. What ends a line is the word behind it, with all that is joined to it, such as the
// rest of an address: so it's the last one that holds a blank in front of the edit.
int FirstToWrap(const TPar& par, int32_t unit) {
  const auto next = std::upper_bound(par.Lines.begin(), par.Lines.end(), unit,
                                     [](int32_t at, const TLine* line) { return at < line->FirstUnit; });
  int index = std::max(0, static_cast<int>(next - par.Lines.begin()) - 1);
  const auto isJoined = [&](const TLine& line) {
    return unit - line.FirstUnit < LongWord && !HoldsBlank(par, line.FirstUnit, std::min(unit, line.EndUnit()));
  };
  while (index > 0 && isJoined(*par.Lines[index])) index--;
  return index;
}

// Wraps the paragraph from one line on until the lines are the old ones again.
class TPatch {
 public:
  TPatch(TDocLayout& doc, TPar& par, const TContentEdit& edit) : doc_(doc), par_(par), edit_(edit) {}

  // The lines before the first that was wrapped again.
  int Kept() const { return kept_; }

  // False when other lines, or the page, may have to move.
  bool Run() {
    const int from = kept_ = FirstToWrap(par_, edit_.Unit);
    const int32_t width = par_.Lines[from]->Width;
    old_.TakeOver(par_.Lines, from);
    TLineFormatter formatter(par_);
    if (from > 0) formatter.StartAt(*old_[0]);
    onlyBreaks_ = par_.OnlyBreaksBefore(old_[0]->FirstChar);
    bool met = false;
    while (!formatter.AtEnd() && !met) {
      TLine* line = par_.Lines.Add(std::make_unique<TLine>(&par_));
      line->Index = par_.GetLineCount() - 1;
      line->Row = line->Index > 0 ? par_.Lines[line->Index - 1]->Row + 1 : 0;
      line->Width = width;
      formatter.Format(*line);
      for (; gone_ < old_.Count() && IsGone(*old_[gone_], *line); gone_++)
        onlyBreaks_ = onlyBreaks_ && old_[gone_]->IsBreakOnly();
      met = gone_ < old_.Count() && IsSame(*old_[gone_], *line);
    }
    if (met) par_.Lines.Truncate(par_.GetLineCount() - 1);
    const int to = par_.GetLineCount();
    if (met) par_.Lines.TakeOver(old_, gone_);
    for (int i = to; i < par_.GetLineCount(); i++) MoveAlong(*par_.Lines[i], i);
    for (int i = from; i < to; i++) par_.Lines[i]->SetHeight();

    bool same = to - from == old_.Count();
    for (int i = from; i < to && same; i++) {
      const TLine &line = *par_.Lines[i], &old = *old_[i - from];
      same = old.Box && Replaces(line, old);
    }
    for (int i = from; i < to && i - from < old_.Count() && (same || i == 0); i++)
      par_.Lines[i]->TakePlaceOf(*old_[i - from]);
    return same;
  }

 private:
  int32_t UnitShift() const { return edit_.NewUnits - edit_.OldUnits; }

  bool IsGone(const TLine& old, const TLine& line) const {
    return old.FirstUnit < edit_.Unit + edit_.OldUnits || old.FirstUnit + UnitShift() < line.FirstUnit;
  }

  // From its beginning on nothing has changed, nor has any word that ends there.
  bool IsSame(const TLine& old, const TLine& line) {
    const bool hyphens =
        doc_.Hyphenation.ConsecutiveLimit > 0 && line.Index > 0 &&
        (par_.Lines[line.Index - 1]->Has(lfHyphenEnd) || gone_ == 0 || old_[gone_ - 1]->Has(lfHyphenEnd));
    // The first text behind breaks has the paragraph's first indent, and the space above it.
    const bool indents = par_.Format[ppFirstIndent] != 0;
    const bool begins = line.Index == 1 || (indents && onlyBreaks_ != par_.OnlyBreaksBefore(line.FirstChar));
    return old.FirstUnit + UnitShift() == line.FirstUnit && old.StartFormat == line.StartFormat && !hyphens &&
           !begins && WordEndsBefore(line.FirstUnit);
  }

  // Asked for one line after the other, each looks at what the others haven't seen.
  bool WordEndsBefore(int32_t unit) {
    blankSeen_ = blankSeen_ || unit - begin_ >= LongWord || HoldsBlank(par_, seen_, unit);
    seen_ = std::max(seen_, unit);
    return blankSeen_;
  }

  void MoveAlong(TLine& line, int index) const {
    line.Row += index - line.Index;
    line.Index = index;
    line.FirstUnit += UnitShift();
    line.FirstChar += edit_.NewLength - edit_.OldLength;
  }

  TDocLayout& doc_;
  TPar& par_;
  const TContentEdit& edit_;
  int kept_ = 0;
  const int32_t begin_ = edit_.Unit + edit_.NewUnits;
  int32_t seen_ = begin_;
  bool blankSeen_ = false;
  bool onlyBreaks_ = false;  // stood before the first old line that may stay
  TOwningList<TLine> old_;   // in the end, those that were wrapped again
  int gone_ = 0;             // the first of them
};

// The pages before the last line that was kept have nothing to do with what stands behind it, but for the one right
// before: it may have had to leave room for notes, or give a line away.
void InvalidateBehind(TDocLayout& doc, const TPar& par, int kept) {
  const int index = par.GetIndex();
  const TBox* box = kept > 0 ? par.Lines[kept - 1]->Box : nullptr;
  if (!box || doc.StateFlags[sfNoInvalidate] || doc.GetStory(index) != stMainText || doc.IsInTable(index) ||
      par.Format[ppKeepTogether] == 1)
    return doc.InvalidateFromPar(index);
  int page = std::max(0, box->Page->PageIndex - 1);
  const auto hasNotesLeft = [&](const TPage& before) { return before.Footnotes || before.Endnotes; };
  while (page > 0 && hasNotesLeft(*doc.Pages[static_cast<size_t>(page) - 1])) page--;
  int32_t& first = doc.PostActions.FirstPage;
  first = first == TPostActions::None ? page : std::min(first, page);
  doc.PostActions.RepaintRange = {};
  doc.StateFlags.set(sfPageFieldsStale);
}

bool HasUsualLines(const TPar& par, int32_t width) {
  return std::ranges::all_of(par.Lines, [&](const TLine* line) {
    return line->Width == width && !line->Has(Entangled & ~uint32_t{lfBreakBeforeMark});
  });
}

}  // namespace

bool PatchLongPar(TDocLayout& doc, TPar& par, const TContentEdit& edit) {
  const int index = par.GetIndex();
  if (par.GetLineCount() < ManyLines || index < 0 || !par.IsPlaced() || par.NumberPar ||
      par.Has(pfWrapsShapes | pfAnchoredShapes | pfDropCap) || doc.GetStory(index) == stHeadersFooters) {
    return false;
  }
  if (!HasUsualLines(par, par.Lines[0]->Width)) return false;

  TPatch patch(doc, par, edit);
  if (!patch.Run() || doc.PostActions.FirstPage != TPostActions::None) {
    InvalidateBehind(doc, par, patch.Kept());
    return true;
  }
  if (doc.IsInTable(index)) {
    for (const TLine* line : par.Lines) {  // the cell that ends with it now ends elsewhere
      TCellBox* cell = line->Box ? line->Box->GetCellBox() : nullptr;
      if (cell && cell->CellRange.End.Par == index) cell->CellRange.End.Offset = par.Length();
    }
  }
  doc.RepaintPar(index);
  return true;
}

// --- Splitting and joining

namespace {

// Its lines don't depend on where the paragraph begins, nor on its neighbours.
bool StandsAlone(const TPar& par) {
  constexpr uint32_t Special =
      pfFields | pfInlineShapes | pfHorizontalRule | pfAnchoredShapes | pfDropCap | pfWrapsShapes;
  if (!par.EndsWithMark(scParEnd) || par.NumberPar || par.Has(Special)) return false;
  const TParFormat& format = par.Format;
  for (const TParProp prop : {ppFirstIndent, ppList, ppInTable, ppCollapsed, ppKeepTogether, ppKeepWithNext,
                              ppPageBreakBefore, ppContextualSpacing}) {
    if (format[prop] != 0) return false;
  }
  return format[ppBorders] <= 0 && format[ppSpaceBefore] != AutoSpace && format[ppSpaceAfter] != AutoSpace &&
         format[ppOutlineLevel] >= BodyText;
}

// Its lines, from one on, go behind those of another paragraph, as if its content had stood behind so much.
void MoveLines(TPar& from, int first, TPar& to, int32_t units = 0, int32_t length = 0) {
  const int had = to.GetLineCount();
  to.Lines.TakeOver(from.Lines, first);
  for (int i = had; i < to.GetLineCount(); i++) {
    TLine& line = *to.Lines[i];
    line.Par = &to;
    line.Row += i - line.Index;
    line.Index = i;
    line.FirstUnit += units;
    line.FirstChar += length;
  }
  to.SpaceBefore = from.SpaceBefore;
  to.SpaceAfter = from.SpaceAfter;
}

}  // namespace

bool PrepareHandover(TDocLayout& doc, int first, int count, const TParList& coming, const TSharedText& shared) {
  const TPar &head = *doc.Pars[first], &tail = *doc.Pars[first + count - 1];
  if (std::max(head.GetLineCount(), tail.GetLineCount()) < ManyLines) return false;
  if (doc.GetStory(first) != stMainText || doc.StateFlags[sfNoInvalidate]) return false;
  const auto fits = [&](const TPar& par) { return StandsAlone(par) && par.Format == head.Format; };
  for (int i = 0; i < count; i++) {
    const TPar& par = *doc.Pars[first + i];
    if (!fits(par) || !par.IsPlaced() || !HasUsualLines(par, head.Lines[0]->Width)) return false;
  }
  for (int i = 0; i < coming.Count(); i++) {
    if (!fits(*coming[i])) return false;
  }
  InvalidateBehind(doc, head, FirstToWrap(head, shared.Start));
  return true;
}

void HandOverLines(TDocLayout& doc, const TParList& gone, int first, int count, const TSharedText& shared) {
  TPar &head = *gone[0], &tail = *gone.Last(), &newHead = *doc.Pars[first], &newTail = *doc.Pars[first + count - 1];
  const auto patch = [&](TPar& par, const TContentEdit& edit) {
    if (par.Lines.IsEmpty()) return;
    TPatch(doc, par, edit).Run();
    par.Flags |= pfLaidOut;
  };
  const auto edit = [](int32_t unit, int32_t end, int32_t oldUnits, int32_t oldLength, const TPar& par) {
    return TContentEdit{unit, oldUnits - unit - end, par.Content.UnitCount() - unit - end, oldLength, par.Length()};
  };
  const int32_t headUnits = head.Content.UnitCount(), tailUnits = tail.Content.UnitCount();
  if (&newHead == &newTail) {
    MoveLines(head, 0, newHead);
    const int begins = std::min(2, tail.GetLineCount());  // these have the space above a paragraph
    MoveLines(tail, begins, newHead, headUnits, head.Length());
    patch(newHead, edit(shared.Start, shared.End, headUnits + tailUnits, head.Length() + tail.Length(), newHead));
    return;
  }
  const auto behind = std::partition_point(tail.Lines.begin(), tail.Lines.end(),
                                           [&](const TLine* line) { return line->FirstUnit < tailUnits - shared.End; });
  MoveLines(tail, static_cast<int>(behind - tail.Lines.begin()), newTail);
  MoveLines(head, 0, newHead);
  patch(newHead, edit(shared.Start, 0, headUnits, head.Length(), newHead));
  patch(newTail, edit(0, shared.End, tailUnits, tail.Length(), newTail));
}
