/*
 * Reads the headings out of a document and treats them as an outline: what shows, what is chosen,
 * how far a chapter reaches, and how chapters are shifted, deleted and moved. A TOutline works on
 * a given list of headings, while folding and choice are flags on the paragraphs; once paragraphs
 * have come or gone, a new list and a new TOutline are made, which read the flags from there.
 * Where chapters go with their text or change their order, the lines above them are put aside
 * first, TChapterPages sets the breaks afterwards, and the lines come back last. TSight carries
 * over what showed and was chosen.
 */
#include "editing/places/Outline.h"

#include <algorithm>
#include <functional>
#include <map>
#include <numeric>
#include <ranges>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/Refusals.h"
#include "editing/fields/WaitingReferences.h"
#include "editing/formatting/FormerHabits.h"
#include "editing/formatting/PastedLists.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/ChapterPages.h"
#include "editing/places/LinesAboveChapters.h"
#include "editing/places/SectionsAsBreaks.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/Guests.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/text/PartedBreaks.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"

namespace {

void SetFlag(TPar& par, uint32_t flag, bool value) { par.Flags = value ? par.Flags | flag : par.Flags & ~flag; }

// A header stands for its page, a note for its reference.
int GetCaretParInText(TDocEditing& doc) {
  int par = doc.GetCaretInText().Par;
  // In a header or footer, the first line of the body or of the notes on that page stands for the
  // caret. A page beyond the laid-out ones leaves the caret's own paragraph.
  if (doc.EditedField && doc.EditedPage < doc.PageCount()) {
    const TStorySet text = StorySet(stMainText) | StorySet(stFootnotes) | StorySet(stEndnotes);
    if (const TLine* line = doc.Pages[static_cast<size_t>(doc.EditedPage)]->FirstLine(text))
      par = line->Par->GetIndex();
  }
  const TField* note = par < doc.Pars.Count() && doc.IsNotePar(par) ? doc.FindMarkOfKind({par, 0}, fkNote) : nullptr;
  return note && note->Related ? doc.GetFieldRange(*note->Related).Start.Par : par;
}

}  // namespace

// The list ascends by paragraph, and the binary searches over THeading::Par rest on that. It runs
// to the end of the endnotes, so callers that mean chapters have to stop at the end of the main
// text themselves.
std::vector<THeading> ListHeadings(TDocEditing& doc) {
  std::vector<THeading> headings;
  for (int par = 0, last = doc.GetStoryEnd(stEndnotes); par <= last; par++) {
    const int level = doc.Pars[par]->Format[ppOutlineLevel];
    if (level < 0 || level >= BodyText || doc.IsRowEnd(par)) continue;
    const std::u16string text = doc.GetParTextWithLabel(par);
    headings.push_back({par, level, text.empty() ? u"_titre sans texte_" : text});
  }
  return headings;
}

// --- What shows

bool TOutline::IsFolded(int index) const { return doc_.Pars[At(index).Par]->Has(pfFolded); }
bool TOutline::IsSelected(int index) const { return doc_.Pars[At(index).Par]->Has(pfMapSelected); }
void TOutline::SetFolded(int index, bool value) { SetFlag(*doc_.Pars[At(index).Par], pfFolded, value); }
// The flag belongs to the paragraph, not to this object, so another TOutline on the same text sees
// it.
void TOutline::SetSelected(int index, bool value) { SetFlag(*doc_.Pars[At(index).Par], pfMapSelected, value); }

void TOutline::SelectOnly(int index) {
  for (int i = 0; i < Count(); i++) SetSelected(i, i == index);
}

// The index behind the last deeper heading. With levels 0, 1, 2, 1, 0 the branch of 0 ends at 4,
// and that of 1 at 3.
int TOutline::GetBranchEnd(int index) const {
  int end = index + 1;
  while (end < Count() && At(end).Level > At(index).Level) end++;
  return end;
}

void TOutline::UnfoldEmpty() {
  for (int i = 0; i < Count(); i++) {
    if (GetBranchEnd(i) == i + 1) SetFolded(i, false);
  }
}

bool TOutline::HasChildren(int index) const {
  // Headings deeper than deepest_ have no row, so they don't count as children.
  for (int i = index + 1; i < Count() && At(i).Level > At(index).Level; i++) {
    if (At(i).Level <= deepest_) return true;
  }
  return false;
}

std::vector<int> TOutline::GetRows() const {
  std::vector<int> rows;
  // A folded heading is followed at once by what comes after its branch. The indexes ascend, as
  // the binary searches in FindCurrent and TSight need.
  for (int i = 0; i < Count(); i = IsFolded(i) ? GetBranchEnd(i) : i + 1) {
    if (At(i).Level <= deepest_) rows.push_back(i);
  }
  return rows;
}

std::vector<int> TOutline::GetChosen() const {
  std::vector<int> chosen;
  for (const int row : GetRows()) {
    if (!IsSelected(row)) continue;
    // A folded row stands for its whole branch, an unfolded one for itself alone. GetRows leaves
    // out what is folded, so no index comes twice.
    for (int i = row, end = IsFolded(row) ? GetBranchEnd(row) : row + 1; i < end; i++) chosen.push_back(i);
  }
  return chosen;
}

int TOutline::FindCurrent() const {
  const std::vector<int> rows = GetRows();
  if (rows.empty()) return -1;
  const auto behind = std::ranges::upper_bound(rows, GetCaretParInText(doc_), {}, [&](int row) { return At(row).Par; });
  // The last row at or above the caret, or the first row when the caret stands in front of them
  // all.
  return behind == rows.begin() ? *behind : *(behind - 1);
}

int TOutline::GetBodyEnd(int index) const {
  int end = doc_.GetAreaEnd(At(index).Par);
  for (int i = index + 1; i < Count() && At(i).Par <= end; i++) {
    // The next heading with a row ends the body, whatever its level; those deeper than deepest_
    // stay part of it. As end now lies in front of that heading, the loop stops by its own
    // condition.
    if (At(i).Level <= deepest_) end = FindChapterStart(doc_, At(i).Par) - 1;
  }
  const bool isLast = end == doc_.GetStoryEnd(stMainText);
  // A section break inside the body may end it earlier. As par stays below end, there is a
  // paragraph behind each break looked at.
  for (int par = At(index).Par; par < end; par++) {
    if (!doc_.Pars[par]->GetSectionBreak()) continue;
    // An annex with a title of its own belongs to no chapter, nor does a place at the end that waits for another one.
    const TStyle* style = doc_.Pars[par + 1]->GetStyle();
    const TSection& next = *doc_.GetSection(par + 1);
    if (style && style->StoredName == u"Title") return par;
    if (isLast && IsEmptySection(doc_, next) && IsPrepared(doc_, next)) return par;
  }
  return end;
}

int TOutline::GetChaptersEnd() const {
  const int end = doc_.GetStoryEnd(stMainText);
  // Headings in notes are passed over. Without any heading in the main text, its end is the
  // answer.
  for (int i = Count() - 1; i >= 0; i--) {
    if (At(i).Par <= end) return GetBodyEnd(i);
  }
  return end;
}

TCompoundFragment TOutline::GetRanges(bool withBody) const {
  TCompoundFragment ranges;
  for (const int index : GetChosen()) {
    const int par = At(index).Par;
    // With the body, a range begins at the lines above the title. GetBodyEnd stops in front of
    // such lines of the next chapter, so neighbouring ranges don't overlap there.
    ranges.Gather(
        {{withBody ? FindChapterStart(doc_, par) : par, 0}, doc_.GetParEndPos(withBody ? GetBodyEnd(index) : par)});
  }
  doc_.NormalizeSelection(ranges);
  for (TFragment& range : ranges) range = WithoutSectionEnd(doc_, range, TRangeUse::Selected);
  return ranges;
}

// --- Changes

std::pair<int, int> TOutline::GetShiftLimits() const {
  std::pair limits{1 - BodyText, BodyText - 1};
  for (const int index : GetChosen()) {
    const int level = At(index).Level;
    // Each heading narrows both limits: none may rise above level 0, and one that shows may not
    // sink below deepest_. With levels 1 and 2 chosen and deepest_ 3, the result is -1 to 1.
    limits = {std::max(limits.first, -level),
              std::min(limits.second, (level > deepest_ ? BodyText - 1 : deepest_) - level)};
  }
  return limits;
}

// What shows when a change begins still does behind it: else it would vanish under folded headings, and go with them
// unseen. Of a chosen one that is unfolded for this, the branch stays chosen.
struct TOutline::TSight {
  explicit TSight(const TOutline& outline)
      : Rows(outline.GetRows()), Chosen(outline.GetChosen()), Order(outline.Count()) {
    std::iota(Order.begin(), Order.end(), 0);
  }
  // Order holds, for each heading as it will stand, its old index. Callers change it when headings
  // go or move, and Keep reads it to find the former state of a heading.
  std::vector<int> Rows, Chosen, Order;  // the order is that in which the headings will stand

  void Keep(TDocEditing& doc, int deepest) const {
    const std::vector<THeading> now = ListHeadings(doc);
    // With another number of headings, Order can't tell which is which, and the flags are left
    // alone.
    if (now.size() != Order.size()) return;
    TOutline outline(doc, now, deepest);
    const auto holds = [&](const std::vector<int>& old, int index) {
      return std::ranges::binary_search(old, Order[static_cast<size_t>(index)]);
    };
    std::vector<int> above;  // the headings over the next one
    for (int i = 0; i < outline.Count(); i++) {
      while (!above.empty() && outline.At(above.back()).Level >= outline.At(i).Level) above.pop_back();
      if (holds(Rows, i)) {
        for (const int index : above) outline.SetFolded(index, false);
      }
      above.push_back(i);
    }
    // The rows are listed after the unfolding, so that a chosen heading that has just come to
    // light again is found.
    for (const int row : outline.GetRows()) {
      if (holds(Chosen, row)) outline.SetSelected(row, true);
    }
  }
};

void TOutline::Shift(int levels, bool dragged) {
  const TSight sight(*this);
  const TFlagScope still(doc_, {sfNoCaretScroll});
  const auto work = [&] {
    const TCaretScope kept(doc_);
    for (const int index : sight.Chosen) {
      doc_.SetOutlineLevel(At(index).Par, At(index).Par, At(index).Level + levels);
    }
  };
  // No change of level means no step in the history.
  if (levels == 0) return;
  doc_.Do.Run(daFormatParagraphs, work, dragged ? ukMove : ukParagraphFormat);
  sight.Keep(doc_, deepest_);
}

void TOutline::ConvertToBody() {
  TSight sight(*this);
  doc_.Do.Run(daFormatParagraphs, [&] {
    for (const int index : sight.Chosen) doc_.SetOutlineLevel(At(index).Par, At(index).Par, BodyText);
  });
  // The chosen ones are headings no longer. Without this, the sizes in Keep would differ and it
  // would do nothing.
  std::erase_if(sight.Order, [&](int index) { return std::ranges::binary_search(sight.Chosen, index); });
  sight.Keep(doc_, deepest_);
}

// A section goes with the chapter that fills it, and a page likewise. The last one has no break of its own: that in
// front of it goes, unless columns need it.
void TOutline::DeleteChosen(bool withBody, const std::vector<int>& order) const {
  TCompoundFragment ranges = GetRanges(withBody);
  // Must be taken before anything is deleted, as it records the pages of the chapters as they
  // were; Keep applies them at the end.
  const TChapterPages pages(doc_, headings_, GetChaptersEnd() + 1);
  if (const int next = ranges[0].End.Par + 1; ranges[0].Start.Par == 0 && next <= doc_.GetStoryEnd(stMainText)) {
    // The text begins on the first page.
    const int breaks = withBody ? TPartedBreaks(doc_).PartBefore(next) - next : 0;
    // Breaks in front of the chapter that will now open the text become paragraphs of their own
    // and are deleted too. If the first range is 0 to 9 and one break is parted, the chapter's
    // text is at 11, the first range ends with 10, and the later ranges move down by one.
    for (TFragment& range : ranges) {
      range.Start.Par += &range == &ranges[0] ? 0 : breaks;
      range.End.Par += breaks;
    }
    if (breaks > 0) ranges[0].End = doc_.GetParEndPos(next - 1 + breaks);
  }
  TFragment& last = ranges.Last();
  const bool toTheEnd = last.End == doc_.GetMainTextRange().End;
  // The section ranges must be up to date here, since FirstPar and LastPar are read below.
  doc_.UpdateSectionRanges();
  const TSection* before = last.Start.Par > 0 ? doc_.Pars[last.Start.Par - 1]->GetSectionBreak() : nullptr;
  const bool behindColumns = before && SharesTextEvenly(*before);
  if (toTheEnd && behindColumns) PartEndMark(doc_, last.End.Par);  // an empty paragraph stays behind them
  if (toTheEnd) LeaveLastSections(doc_, last.Start.Par);
  if (toTheEnd && withBody && last.Start.Par > 0) {
    last.Start.Par = TPartedBreaks(doc_).PartBefore(last.Start.Par);
    if (IsPageBreak(*doc_.Pars[last.Start.Par - 1])) last.Start.Par--;
    // PartBefore may have added paragraphs in front, so the end is read anew.
    last.End = doc_.GetMainTextRange().End;
  }
  for (TFragment& range : ranges) {  // what stands in front of them in their section ends it now
    const int first = range.Start.Par, end = range.End.Par;
    const TSection& section = *doc_.GetSection(first);
    // A range that opens its section has no text of that section in front to hand the break to,
    // and a table there can't be given one.
    if (section.FirstPar == first || doc_.IsInTable(first - 1)) continue;
    const TSection& next = *doc_.GetSection(std::min(end + 1, doc_.GetStoryEnd(stMainText)));
    const bool partsPages = &next != &section && !LookAlike(doc_, section, next);
    if (!doc_.Pars[end]->GetSectionBreak() && !partsPages) continue;
    // In a section from 20 to 40 of which 30 to 40 go, paragraph 29 gets the break, so that the
    // text from 20 on keeps its page setup. The end of the range is read again, because its last
    // paragraph may have changed.
    GiveBreak(doc_, section.LastPar, first - 1);
    range.End = doc_.GetParEndPos(end);
  }
  doc_.Do.DeleteText(ranges, dfTrailingPars);
  const TDocPos caret = doc_.GetPostActions().Caret;
  // Keep may add or remove paragraphs in front of the caret, so its place is held as a distance
  // from the end of the main text.
  const int behind = doc_.GetStoryEnd(stMainText) - caret.Par;
  pages.Keep(order);
  const int par = doc_.GetStoryEnd(stMainText) - behind;
  doc_.GetPostActions().Caret = caret.Offset > 0 ? TDocPos{par, caret.Offset} : GetTextStart(doc_, par);
}

void TOutline::Delete(bool withBody) {
  const TCompoundFragment ranges = GetRanges(withBody);
  if (ranges.IsCaretOnly()) return;
  TSight sight(*this);
  // Takes out each heading that lies in the ranges, also one without a row that goes as part of a
  // body.
  std::erase_if(sight.Order, [&](int index) {
    return std::ranges::any_of(ranges, [par = At(index).Par](const TFragment& range) {
      return range.Start.Par <= par && par <= range.End.Par;
    });
  });
  const auto work = [&] {
    if (!withBody) return DeleteChosen(false, sight.Order);
    TLinesAboveChapters lines(doc_);
    const std::vector<THeading> headings = ListHeadings(doc_);
    // Taking the lines out has shifted the paragraphs, so the headings are listed again. Their
    // number and order are the same, and sight.Order still fits.
    TOutline(doc_, headings, deepest_).DeleteChosen(true, sight.Order);
    lines.PutBack(sight.Order);
  };
  doc_.Do.Run(daDeleteText, work, ukDelete);
  // Runs once the deletion is complete, after the lines have been put back.
  LeadToSuccessorsOfDeleted(doc_);
  sight.Keep(doc_, deepest_);
}

namespace {

// The page breaks between them and what stands beside them, so that they stay where they are when chapters go. Says
// where the target is then.
int PartBreaks(TPartedBreaks& breaks, std::vector<TParBlock>& blocks, int target) {
  std::map<int, int> places{{target, 0}};  // of these paragraphs, then
  for (const auto& [first, last] : blocks) places[first] = places[last + 1] = 0;
  // The map holds each boundary once, even where one block ends as the next begins, and goes
  // through them in ascending order. So a break parted later can't shift a place that was already
  // found.
  for (auto& [par, place] : places) place = breaks.PartBefore(par);
  for (auto& [first, last] : blocks) {
    last = places[last + 1] - 1;
    first = places[first];
  }
  return places[target];
}

}  // namespace

bool PartsTable(TDocEditing& doc, const TParBlock& pars) {
  const auto isInside = [&](int par) {
    // A boundary at the first paragraph of a table parts nothing. With a table from 10 to 19, a
    // block from 5 to 14 parts it, as 15 is inside; blocks from 5 to 19 or from 10 to 19 don't.
    return par < doc.Pars.Count() && doc.IsInTable(par) && doc.GetTable(par).First != par;
  };
  return isInside(pars.First) || isInside(pars.Last + 1);
}

void TOutline::MoveBefore(int index) {
  const int end = doc_.GetStoryEnd(stMainText), target = index < 0 ? GetChaptersEnd() + 1 : At(index).Par;
  std::vector<TParBlock> blocks;
  for (const int row : GetRows()) {  // a folded chapter goes with its sections as they are
    // The blocks ascend and don't overlap, which IsWithin relies on. For a folded row, the body of
    // the last heading in its branch gives the end.
    if (IsSelected(row)) blocks.push_back({At(row).Par, GetBodyEnd(IsFolded(row) ? GetBranchEnd(row) - 1 : row)});
  }
  if (blocks.empty()) return;
  const char* refusal = nullptr;
  if (blocks.back().Last > end || (index >= 0 && target > end)) {
    refusal = NotInNotes;
  } else if (PartsTable(doc_, {target, end}) ||
             std::ranges::any_of(blocks, [&](const auto& block) { return PartsTable(doc_, block); })) {
    refusal = "Cette opération n'est pas possible dans des tableaux.";
  }
  // The refusal comes before the action begins, so neither the text nor the history has changed.
  if (refusal) {
    Host().ShowMessageBox(refusal, bkInformation, bbOk);
    return;
  }
  TSight sight(*this);
  // MoveChapters says how the headings stand afterwards, and Keep needs just that order.
  const auto work = [&] { sight.Order = MoveChapters(blocks, index); };
  doc_.Do.Run(daMoveParagraphs, work, ukMove);
  sight.Keep(doc_, deepest_);
}

static bool IsWithin(const std::vector<TParBlock>& blocks, int par) {
  // The first block that doesn't end before the paragraph is the one candidate.
  const auto block = std::ranges::lower_bound(blocks, par, {}, &TParBlock::Last);
  return block != blocks.end() && block->First <= par;
}

TOutline::TNewOrder TOutline::FindOrder(const std::vector<TParBlock>& blocks, int index) const {
  std::vector<int> order(headings_.size());
  std::iota(order.begin(), order.end(), 0);
  const int end = GetChaptersEnd();  // headings may stand in notes, too
  const auto place =
      index < 0 ? std::ranges::upper_bound(order, end, {}, [&](int i) { return At(i).Par; }) : order.begin() + index;
  const auto isMoved = [&](int heading) { return IsWithin(blocks, At(heading).Par); };
  // What moves is gathered from both sides of the place, and the rest keeps its order. With five
  // headings, 1 and 3 moving and the place in front of 2, the order becomes 0, 1, 3, 2, 4, and the
  // moved ones stand from 1 up to 3, exclusive.
  const auto moved = std::stable_partition(order.begin(), place, std::not_fn(isMoved));
  const auto behind = std::stable_partition(place, order.end(), isMoved);
  const auto first = moved - order.begin(), next = behind - order.begin();
  return {std::move(order), first, next};
}

std::vector<int> TOutline::MoveChapters(std::vector<TParBlock> blocks, int index) {
  // If the order stays as it is, the lines above the chapters needn't be put aside.
  if (std::ranges::is_sorted(FindOrder(blocks, index).Headings)) return MoveWithoutLines(std::move(blocks), index);
  TLinesAboveChapters lines(doc_);
  for (auto& [first, last] : blocks) {
    first = lines.Find(first);
    last = lines.Find(last + 1) - 1;
  }
  const std::vector<THeading> headings = ListHeadings(doc_);
  const std::vector<int> order = TOutline(doc_, headings, deepest_).MoveWithoutLines(std::move(blocks), index);
  lines.PutBack(order);
  return order;
}

std::vector<int> TOutline::MoveWithoutLines(std::vector<TParBlock> blocks, int index) {
  auto [order, moved, behind] = FindOrder(blocks, index);
  const bool moves = !std::ranges::is_sorted(order);
  // A heading deeper than the one at the place will end the part in front of it, and that takes
  // MoveOneByOne even in a document with one section.
  const bool endsPart = index >= 0 && std::ranges::any_of(headings_, [&](const THeading& heading) {
                          return heading.Level > At(index).Level && IsWithin(blocks, heading.Par);
                        });
  const int end = GetChaptersEnd();
  const int target = index < 0 ? end + 1 : At(index).Par;
  if (moves) RememberHabits(doc_);
  TSectionsAsBreaks sections;
  if (moves && SomeRunOn(doc_, headings_)) sections = ListSectionsAsBreaks(doc_, headings_);
  if (!sections.Headings.empty()) TurnSectionsToBreaks(doc_, headings_);
  // Taken after the sections have become breaks, so that they are counted as well. Below it goes
  // the other way round: first the breaks are set, then they turn into sections again.
  const TChapterPages pages(doc_, headings_, end + 1);
  TPartedBreaks breaks(doc_);
  // This also renumbers blocks, as parted breaks add paragraphs. The headings are listed again
  // after it for the same reason.
  const int before = moves ? PartBreaks(breaks, blocks, target) : target;
  const std::vector<THeading> parted = ListHeadings(doc_);
  if (doc_.Sections.size() > 1 || endsPart)
    TOutline(doc_, parted, deepest_).MoveOneByOne(blocks, before);
  else
    MoveParBlocks(doc_, blocks, before);
  breaks.Join();
  if (moves) {
    pages.Keep(order);
    TurnBreaksToSections(doc_, sections, order);
  }
  const std::vector<THeading> now = ListHeadings(doc_);
  // If a heading was gained or lost, the indexes in order fit no longer, and numbering, caret and
  // levels are left as they are.
  if (now.size() != order.size() || !moves) return order;
  const int first = now[static_cast<size_t>(moved)].Par;
  const auto next = now.begin() + behind;
  const int last = doc_.GetStoryEnd(stMainText);
  // From the first moved heading to the paragraph in front of the next one that stayed, but not
  // beyond the main text.
  CountAmongNeighbours(doc_, first, next == now.end() ? last : std::min(last, next->Par - 1));
  doc_.GetPostActions().Caret = GetTextStart(doc_, first);
  // Backwards, so that erasing an entry leaves the indexes still to come valid. The order must
  // shrink with the headings, or Keep would find different sizes.
  for (size_t i = now.size(); i-- > 0;) {  // an empty one that a section ends with now is a heading no longer
    if (!IsBreakAlone(*doc_.Pars[now[i].Par])) continue;
    SetLevelBesideBreak(doc_, now[i].Par);
    order.erase(order.begin() + static_cast<ptrdiff_t>(i));
  }
  return order;
}

namespace {

// Text comes to the end of pages like its own, and not to the beginning of others: to that of its own section only when
// it begins a page. Between pages with other headers, a chapter becomes a section where others are, but for the end of
// one that holds several.
TMeeting FindMeeting(TDocEditing& doc, const TParBlock& pars, int before, bool behindCover, bool inOneSection) {
  if (before > doc.GetStoryEnd(stMainText)) return TMeeting::Text;
  const TSection &section = GetHome(doc, *doc.GetSection(pars.First)), &next = *doc.GetSection(before);
  // Sections matter just where a section and a page both begin at the place, and where the moved
  // text lies within one section.
  if (next.FirstPar != before || (before > 0 && !BeginsPage(doc, before)) ||
      doc.GetSection(pars.Last) != doc.GetSection(pars.First))
    return TMeeting::Text;
  const bool isAlone = pars.First == pars.Last;
  // A single paragraph of higher rank than the heading at the place is a title for what follows.
  if (isAlone && doc.Pars[pars.First]->Format[ppOutlineLevel] < doc.Pars[before]->Format[ppOutlineLevel])
    return TMeeting::Title;
  const TSection* front = before > 0 ? doc.GetSection(before - 1) : nullptr;
  const bool likeNext = LookAlike(doc, next, section);
  if (front && !behindCover && LookAlike(doc, *front, section)) {
    // Text that didn't begin a page, or that comes from another section, is added to the part in
    // front, which looks like its own.
    const bool runsOn = pars.First > 0 && !BeginsPage(doc, pars.First) && !StandsBelowTitle(doc, pars.First);
    return runsOn || !inOneSection ? TMeeting::EndsPart : TMeeting::Text;
  }
  const bool staysInSection = doc.GetSection(pars.First) == &next;
  const bool beginsOnSide = front && front->Format.BreakKind > sbNextPage;  // on an odd page, say
  // The text can become part of the next section if that looks the same and doesn't begin on a
  // certain side. Where the section in front differs from it in headers alone, this holds just
  // behind a cover.
  const bool joins = likeNext && !beginsOnSide && (!front || behindCover || !DifferOnlyInHeaders(*front, next));
  if (staysInSection || joins || !BeginsSectionAsChapter(doc, before)) return TMeeting::Text;
  const int32_t level = doc.Pars[before]->Format[ppOutlineLevel];
  const bool endsSeveral = front && CountChapters(doc, *front, level) > 1 && CountChapters(doc, next, level) == 1;
  return endsSeveral ? TMeeting::EndsPart : TMeeting::OwnSection;
}

// It ends the part in front, but not the pages of a chapter that only stands beside it there.
bool FindsPagesOfAnother(TDocEditing& doc, int par, int before) {
  if (before == 0 || before > doc.GetStoryEnd(stMainText)) return false;
  const TSection &own = GetHome(doc, *doc.GetSection(par)), &front = *doc.GetSection(before - 1);
  const int level = GetHighestLevel(doc, doc.GetPageSetupSection(front)->FirstPar, front.LastPar);
  // The section in front must hold a heading, and none of higher rank than the moved one. It may
  // differ from the moved chapter's section in headers only, while the section at the place looks
  // like that section.
  return level < BodyText && level >= doc.Pars[par]->Format[ppOutlineLevel] && !FindTextBeforeSheet(doc, front) &&
         DifferOnlyInHeaders(front, own) && !LookAlike(doc, front, own) && LookAlike(doc, *doc.GetSection(before), own);
}

}  // namespace

// So that each section among them stays one. Chapters of one section that stand together go together, also with wide
// pages among them, and those that are in front of the place already stay. Paragraphs come and go meanwhile: the
// headings tell where everything is.
void TOutline::MoveOneByOne(const std::vector<TParBlock>& blocks, int target) {
  // The first heading at or behind the paragraph, or the number of headings when there is none.
  const auto headingAt = [&](int par) {
    return static_cast<int>(std::ranges::lower_bound(headings_, par, {}, &THeading::Par) - headings_.begin());
  };
  std::vector<std::pair<int, int>> units;  // of headings: the first one, and the next behind
  for (const auto& [first, last] : blocks) {
    const TSection* before = first > 0 ? doc_.Pars[first - 1]->GetSectionBreak() : nullptr;
    // A block joins the unit before it when no heading lies between them. A section break between
    // two sections that look alike keeps them apart, or the two would run together as one.
    const bool goesOn = !units.empty() && units.back().second == headingAt(first) &&
                        !(before && LookAlike(doc_, *before, *doc_.GetSection(first)));
    if (!goesOn) units.emplace_back(headingAt(first), 0);
    units.back().second = headingAt(last + 1);
  }
  int behind = headingAt(target);
  for (const auto& [first, next] : units) {
    // A place inside a unit, or at its beginning, is moved behind it. As the units ascend, this
    // also passes one that follows directly.
    if (first <= behind && behind < next) behind = next;
  }
  int place = behind;
  for (size_t i = units.size(); i-- > 0;) {
    // From here, the units that end right in front of the place are found backwards. With units of
    // headings 2 to 3 and 5, and the place in front of 4, place becomes 2: the first unit stays,
    // and 5 is moved in front of 4.
    if (units[i].second == place) place = units[i].first;
  }

  const bool followCover = FollowCover(doc_, headings_);
  std::vector<const TSection*> sections;  // in which they were
  // Taken before the first move. The pointers are compared with each other later, and not
  // followed.
  for (const THeading& heading : headings_) sections.push_back(doc_.GetSection(heading.Par));
  sections.push_back(nullptr);
  // One entry more than there are headings: the last stands for the end of the chapters, so that a
  // unit can be put in front of it like in front of any heading.
  std::vector<int> order(headings_.size() + 1);
  std::iota(order.begin(), order.end(), 0);
  for (const auto& [first, next] : units) {
    if (first >= place && first < behind) continue;
    // Listed anew in each round, since the move before has shifted paragraphs.
    const std::vector<THeading> now = ListHeadings(doc_);
    const auto find = [&](int heading) { return std::ranges::find(order, heading); };
    const TOutline outline(doc_, now, deepest_);
    const auto parOf = [&](auto at) {
      const int end = outline.GetChaptersEnd() + 1;
      // A heading in the notes lies behind the chapters, so its paragraph is limited to their end.
      return *at < Count() ? std::min(end, now[static_cast<size_t>(at - order.begin())].Par) : end;
    };
    // Units from the front go before place, those from behind go before behind. In this way they
    // keep their order around the ones that stay.
    const auto from = find(first), to = from + (next - first), before = find(first < place ? place : behind);
    const int par = parOf(before);
    const auto isDeeper = [&](const THeading& heading) { return heading.Level > At(*before).Level; };
    const bool endsPart = *before < Count() &&
                          std::all_of(headings_.begin() + first, headings_.begin() + next, isDeeper) &&
                          !FindsPagesOfAnother(doc_, parOf(from), par);
    // The body of the last heading in the unit gives its end, read from the text as it is now.
    const int last = outline.GetBodyEnd(static_cast<int>(to - order.begin()) - 1);
    const TParBlock pars{parOf(from), last};
    const bool behindCover = *before == 0 && followCover;
    const auto sectionOf = [&](int heading) { return sections[static_cast<size_t>(heading)]; };
    const bool inOneSection = sectionOf(first) == sectionOf(*before);
    MoveKeepingPages(doc_, pars, par,
                     endsPart ? TMeeting::EndsPart : FindMeeting(doc_, pars, par, behindCover, inOneSection));
    // Order has to follow the text, since the next round looks up its headings in it by their old
    // indexes.
    if (before < from)
      std::rotate(before, from, to);
    else
      std::rotate(from, to, before);
  }
  const std::vector<THeading> now = ListHeadings(doc_);
  // The caret goes to the first heading of the first unit, wherever it stands now. This needs at
  // least one block.
  doc_.GetPostActions().Caret = {now[static_cast<size_t>(std::ranges::find(order, units[0].first) - order.begin())].Par,
                                 0};
}
