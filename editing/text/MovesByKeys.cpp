// Paragraphs go up and down by keys, a step at a time.
#include <algorithm>
#include <climits>
#include <optional>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/Refusals.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/CollapsedText.h"
#include "editing/places/LinesAboveChapters.h"
#include "editing/places/Outline.h"
#include "editing/tables/GoingRows.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/MovedItems.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/text/PartedBreaks.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/Memory.h"
#include "foundation/core/Host.h"

namespace {

bool IsOneTable(TDocEditing& doc, const TParBlock& pars) {
  return doc.IsInTable(pars.First) && doc.GetTable(pars.First).Last >= pars.Last;
}

// Why the paragraphs can't be moved; null when they can.
const char* FindObstacleToMoving(TDocEditing& doc, const TCompoundFragment& ranges) {
  const int par = ranges.Last().End.Par;
  if (doc.IsNotePar(par)) return NotInNotes;
  if (doc.GetStory(par) == stHeadersFooters)
    return "Cette opération n'est pas possible dans les en-têtes ou pieds de page.";
  if (ranges.Count() == 1) return nullptr;
  if (IsSelectionInOneTable(doc)) return "Cette opération n'est pas possible dans des tableaux.";
  return "Un certain nombre de fragments non contigus sont actuellement sélectionnés dans ce document. La commande "
         "utilisée ne peut pas s'appliquer à une sélection multiple.\r\rVeuillez sélectionner un fragment unique et "
         "recommencer.";
}

TCompoundFragment GetMoveRange(TDocEditing& doc) {
  TCompoundFragment ranges = NewSelectionFragment(doc);
  for (TFragment& range : ranges) {
    if (range.End.Offset == 0 && range.End.Par > range.Start.Par) range.End.Par--;
    range = {doc.GetRowRange(range.Start.Par).Start, doc.GetRowRange(range.End.Par).End};
  }
  doc.NormalizeSelection(ranges);
  doc.ExtendOverFollowingCollapsed(ranges);
  return ranges;
}

// A table of contents or an index is passed as a whole: the next update would throw away what came into it.
TParBlock WithGeneratedText(TDocEditing& doc, TParBlock passed, const TParBlock& moved) {
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    if (!field->IsField(ftToc) && !field->IsField(ftIndex)) continue;
    const int first = field->Start.Par, last = field->End.Par;
    if (first > passed.Last || last < passed.First || (first <= moved.Last && last >= moved.First)) continue;
    passed = {std::min(first, passed.First), std::max(last, passed.Last)};
  }
  return passed;
}

// What whole sections change places with: a paragraph, a table, or a heading with its hidden text, and the break
// between.
TParBlock FindPassedBySections(TDocEditing& doc, int first, int last, bool up) {
  const bool breakAlone = up && first > 1 && doc.GetParLength(first - 1) == 1 && !doc.IsInTable(first - 1) &&
                          doc.GetSection(first - 1)->FirstPar < first - 1;
  const int beside = up ? doc.GetVisibleParBefore(first - 1 - breakAlone) : last + 1;
  TParBlock passed{beside, beside};
  if (doc.IsInTable(beside)) {
    passed = {doc.GetTable(beside).First, doc.GetTable(beside).Last};
  } else {
    TCompoundFragment other(doc.GetParRange(beside));
    doc.ExtendOverFollowingCollapsed(other);
    passed = {other[0].Start.Par, other[0].End.Par};
  }
  passed = WithGeneratedText(doc, passed, {first, last});
  if (up) return {passed.First, first - 1};
  // The only text of a section takes its break along, or the empty paragraph that ends the document.
  const TSection& section = *doc.GetSection(beside);
  const bool fillsSection =
      section.FirstPar == beside && section.LastPar == passed.Last + 1 && doc.GetParLength(section.LastPar) == 1;
  return {passed.First, passed.Last + fillsSection};
}

// Where the sections in front and behind look alike, what is passed goes from one to the other. For that the break in
// front goes along, or to the text that will end the section there.
bool BreakGoesAlong(TDocEditing& doc, TParBlock& moved, TParBlock& passed, bool up) {
  if (moved.First == 0 || moved.Last == doc.GetStoryEnd(stMainText)) return false;
  const int mark = moved.First - 1, newEnd = up ? passed.First - 1 : passed.Last;
  const TSection &before = *doc.GetSection(mark), &behind = *doc.GetSection(moved.Last + 1);
  const bool partly = up ? passed.First > before.FirstPar : passed.Last < behind.LastPar;
  if (!partly || doc.IsInTable(newEnd) || doc.IsInTable(up ? passed.First : moved.Last + 1)) return false;
  if (!LookAlike(doc, before, behind)) return false;
  if (doc.GetParLength(mark) > 1) {
    GiveBreak(doc, mark, newEnd);
  } else {
    moved.First--;
    passed.Last -= up;
  }
  return true;
}

// What other paragraphs change places with: a paragraph, a row, or a heading with the text hidden under it.
TParBlock FindPassed(TDocEditing& doc, int first, int last, bool up) {
  TCompoundFragment other(doc.GetRowRange(up ? doc.GetVisibleParBefore(first - 1) : last + 1));
  doc.ExtendOverFollowingCollapsed(other);
  const TParBlock passed = WithMergedRows(doc, {other[0].Start.Par, up ? first - 1 : other[0].End.Par});
  return WithGeneratedText(doc, passed, {first, last});
}

bool HoldsSectionBreak(const TDocEditing& doc, const TParBlock& pars) {
  for (int par = pars.First; par <= pars.Last; par++) {
    if (doc.Pars[par]->GetSectionBreak()) return true;
  }
  return false;
}

// Sections that end among some paragraphs can change places with others, which adapt to the one that they come into.
bool MovesAsText(TDocEditing& doc, const TParBlock& moved, const TParBlock& passed) {
  if (HoldsSectionBreak(doc, passed)) return false;
  const int from = std::min(moved.First, passed.First), to = std::max(moved.Last, passed.Last);
  for (int par = from; par <= to; par++) {
    if (doc.Pars[par]->GetSectionBreak() && !SharePaper(doc, par, par + 1)) return false;
  }
  return true;
}

// The last paragraphs of a section go to the beginning of the next one, or back: only the break changes its place.
bool PassBreak(TDocEditing& doc, int first, int last, bool up) {
  const int from = up ? first - 1 : last, to = up ? last : first - 1;
  const bool ends = up ? doc.Pars[from]->GetSectionBreak() != nullptr : EndSectionOfOthers(doc, first, last);
  if (!ends || doc.GetParLength(from) == 1 || doc.IsInTable(to)) return false;
  const TPictureColumns pictures = GetPictureColumns(doc, first, last);
  GiveBreak(doc, from, to);
  SetLevelBesideBreak(doc, to);
  FitPictures(doc, pictures);
  return true;
}

// Rows that move to the top of another table, or leave it there, take no part in its heading: as many of its first rows
// are repeated as before.
class THeadingBelow {
 public:
  THeadingBelow(TDocEditing& doc, const TParBlock& upper, const TParBlock& lower, bool up)
      : doc_(doc), leavers_(up ? upper.First : -1), below_(lower.Last + 1) {
    const bool meets =
        up ? doc.IsInTable(lower.First) && IsOneTable(doc, {lower.First, below_}) : doc.IsInTable(upper.First);
    if (!meets) return;
    count_ = CountHeaderRows(doc, below_);
    countAbove_ = CountHeaderRows(doc, upper.First - 1);
  }
  void Keep() const {
    if (count_ == 0) return;
    SetHeaderRows(doc_, below_, count_);
    if (leavers_ >= 0) SetHeaderRows(doc_, leavers_, countAbove_);
  }

 private:
  TDocEditing& doc_;
  int leavers_, below_, count_ = 0, countAbove_ = 0;
};

// Two neighbours that change places, and the page break between them when it stays there.
struct TNeighbours {
  TParBlock Upper, Lower;
  std::optional<TParBlock> Between;
};

int SkipBreaksAbove(const TDocEditing& doc, int par) {
  while (par > 0 && IsPageBreak(*doc.Pars[par - 1])) par--;
  return par;
}

int SkipBreaksBelow(const TDocEditing& doc, int par) {
  while (par < doc.GetStoryEnd(stMainText) && IsPageBreak(*doc.Pars[par + 1])) par++;
  return par;
}

// Text passes a page break like a paragraph. But a chapter goes on beginning its page when text passes its heading, and
// leaves it to one of its level that takes its place.
TNeighbours FindNeighbours(TDocEditing& doc, const TParBlock& moved, bool up) {
  const int above = SkipBreaksAbove(doc, moved.First), below = SkipBreaksBelow(doc, moved.Last);
  const TParBlock breaks = up ? TParBlock{above, moved.First - 1} : TParBlock{moved.Last + 1, below};
  const bool hasBreak = breaks.First <= breaks.Last;
  const TNeighbours onlyBreak = up ? TNeighbours{{moved.First - 1, moved.First - 1}, moved, {}}
                                   : TNeighbours{moved, {moved.Last + 1, moved.Last + 1}, {}};
  if (up ? above == 0 : below == doc.GetStoryEnd(stMainText)) return onlyBreak;
  TParBlock passed = up ? FindPassed(doc, above, moved.Last, up) : FindPassed(doc, moved.First, below, up);
  while (passed.Last > passed.First && IsPageBreak(*doc.Pars[passed.Last])) passed.Last--;
  TParBlock upper = up ? passed : moved, lower = up ? moved : passed;
  const auto level = [&](int par) { return doc.IsInTable(par) ? BodyText : doc.Pars[par]->Format[ppOutlineLevel]; };
  const int32_t upperLevel = level(upper.First), lowerLevel = level(lower.First);
  if (lowerLevel < upperLevel) {
    lower.First = SkipBreaksAbove(doc, lower.First);
  } else if (hasBreak) {
    if (lowerLevel > upperLevel || lowerLevel == BodyText) return onlyBreak;
    return {upper, lower, breaks};
  } else if (upperLevel < lowerLevel) {
    upper.First = SkipBreaksAbove(doc, upper.First);
  }
  return {upper, lower, {}};
}

// Tables at these places have lost rows, or met others.
void MendTables(TDocEditing& doc, std::initializer_list<int> pars) {
  for (const int par : pars) doc.NormalizeTable(par);
}

// Says where the moved ones, which are one of the two, are then.
TFragment Exchange(TDocEditing& doc, const TNeighbours& pars, const TParBlock& moved, bool up) {
  const auto& [upper, lower, between] = pars;
  if (IsOneTable(doc, {upper.First, lower.Last})) return MoveRows(doc, moved, up);
  const int seam = upper.First + lower.Last - lower.First;  // the last of the lower ones, then
  const bool leavesBreak = doc.GetSection(upper.First) == doc.GetSection(lower.Last) &&
                           doc.Pars[lower.Last]->GetSectionBreak() && doc.GetParLength(lower.Last) > 1 &&
                           !doc.IsInTable(upper.Last);
  const THeadingBelow heading(doc, upper, lower, up);
  std::vector<TParBlock> order{lower, upper};
  if (between) order.insert(order.begin() + 1, *between);
  Rearrange(doc, order);
  if (leavesBreak) {
    GiveBreak(doc, seam, lower.Last);
    for (const int par : {seam, lower.Last}) SetLevelBesideBreak(doc, par);
  }
  MendTables(doc, {lower.Last + 1, lower.Last, seam + 1, seam, upper.First, upper.First - 1});
  heading.Keep();
  const int last = std::min(up ? seam : lower.Last, doc.GetStoryEnd(stMainText));
  return {{last - (moved.Last - moved.First), 0}, doc.GetParEndPos(last)};
}

bool FillsSections(TDocEditing& doc, const TParBlock& pars) {
  return doc.GetSection(pars.First)->FirstPar == pars.First && doc.GetSection(pars.Last)->LastPar == pars.Last;
}

bool IsSectionBreakAlone(TDocEditing& doc, const TParBlock& pars) {
  return pars.First == pars.Last && IsSectionBreakAlone(*doc.Pars[pars.Last]);
}

// The text's last paragraph would be one that ends a section.
bool LeavesBreakAtEnd(TDocEditing& doc, const TNeighbours& pars) {
  return pars.Lower.Last == doc.GetStoryEnd(stMainText) && !doc.Pars[pars.Upper.Last]->EndsWithMark(scParEnd);
}

// Sections that are moved whole keep their pages, and so does text that can't adapt to others. A break alone passes
// text like a paragraph, but another break as a section.
bool KeepsPages(TDocEditing& doc, const TParBlock& moved, const TNeighbours& pars, bool up) {
  const auto [first, last] = moved;
  const TParBlock& passed = up ? pars.Upper : pars.Lower;
  if (FillsSections(doc, moved) || (EndSectionOfOthers(doc, first, last) && doc.IsInTable(first - 1)))
    return !IsSectionBreakAlone(doc, moved) || HoldsSectionBreak(doc, passed);
  return doc.GetSection(first) != doc.GetSection(last) &&
         (LeavesBreakAtEnd(doc, pars) || !MovesAsText(doc, moved, passed));
}

// Each of the following says where the moved ones are then.
TFragment MoveWithPages(TDocEditing& doc, const TParBlock& moved, bool up) {
  const int count = moved.Last - moved.First;
  TParBlock sections = moved, passed = FindPassedBySections(doc, moved.First, moved.Last, up);
  int place = up ? passed.First : passed.Last - count;
  if (FillsSections(doc, moved) && BreakGoesAlong(doc, sections, passed, up)) {
    Rearrange(doc, {up ? sections : passed, up ? passed : sections});
    place += up ? moved.First - sections.First : 0;
  } else {
    MoveKeepingPages(doc, sections, up ? passed.First : passed.Last + 1);
    place = doc.GetPostActions().Caret.Par;
  }
  const int end = std::max(moved.Last, passed.Last);
  const int first = std::max(0, std::min(moved.First, passed.First) - 1);
  MendTables(doc, {end + 1, end, place + count + 1, place + count, place, place - 1, first});
  const int last = doc.GetStoryEnd(stMainText);
  // An empty heading may have got a break, or lost one.
  for (int par = first; par <= std::min(last, end + 1); par++) SetLevelBesideBreak(doc, par);
  return {{place, 0}, doc.GetParEndPos(place + count)};
}

TFragment MoveAsText(TDocEditing& doc, const TParBlock& moved, const TNeighbours& pars, bool up) {
  const auto [first, last] = moved;
  const TParBlock& passed = up ? pars.Upper : pars.Lower;
  const auto isInOneSection = [&](const TParBlock& p) { return doc.GetSection(p.First) == doc.GetSection(p.Last); };
  const bool passesBreak = isInOneSection(moved) && isInOneSection(passed) && PassBreak(doc, first, last, up);
  if (passesBreak || LeavesBreakAtEnd(doc, pars)) return {{first, 0}, doc.GetParEndPos(last)};
  return Exchange(doc, pars, moved, up);
}

// What the user sees as one: rows that share cells, and no break at the end, which stays where it is. So does what
// stands behind columns.
TParBlock FindMoved(TDocEditing& doc, const TFragment& range, bool up) {
  TParBlock moved{range.Start.Par, range.End.Par};
  if (!IsOneTable(doc, {std::max(0, moved.First - up), moved.Last + !up})) moved = WithMergedRows(doc, moved);
  auto& [first, last] = moved;
  const auto stays = [&] {
    return IsPageBreak(*doc.Pars[last]) || (EndSectionOfOthers(doc, first, last) && doc.GetParLength(last) == 1) ||
           (up && last == doc.GetStoryEnd(stMainText) && EndsBehindColumns(doc));
  };
  while (last > first && stays()) last--;
  return moved;
}

// The page breaks beside them, and beside what they will pass. Those in whole sections go with them.
void PartBreaks(TDocEditing& doc, TPartedBreaks& breaks, TParBlock& moved, bool up) {
  if (FillsSections(doc, moved)) return;
  const int above = SkipBreaksAbove(doc, moved.First), below = SkipBreaksBelow(doc, moved.Last);
  int behind = below + 1;
  if (!up && below < doc.GetStoryEnd(stMainText)) behind = FindPassed(doc, moved.First, below, up).Last + 1;
  if (up && above > 0) breaks.PartBefore(FindPassed(doc, above, moved.Last, up).First);
  const int first = breaks.PartBefore(moved.First), next = breaks.PartBefore(moved.Last + 1);
  if (!up) breaks.PartBefore(behind);
  moved = {first, next - 1};
  while (moved.Last > first && IsPageBreak(*doc.Pars[moved.Last])) moved.Last--;
}

// Paragraphs that went together stay selected, for the next key. A collapsed heading may have had to show its text.
void KeepSelected(TDocEditing& doc, const TFragment& place, const TDocPos& caret, bool selected, bool up) {
  TPostActions& after = doc.GetPostActions();
  after.Caret = {caret.Par + place.Start.Par, caret.Offset};
  if (selected || (place.End.Par > place.Start.Par && !doc.IsParHidden(place.End.Par))) {
    after.Selection = place;
    after.Caret = up ? place.Start : place.End;
    doc.StateFlags.set(sfKeepSelectionCaret);
  }
  doc.StateFlags.set(sfScrollWithContext);
}

// Whole chapters, which begin with the highest of their headings, or the empty line above it on its page.
bool AreChapters(const TDocEditing& doc, const std::vector<THeading>& headings, const TParBlock& pars, int end) {
  const auto first = std::ranges::lower_bound(headings, pars.First, {}, &THeading::Par);
  const auto next = std::ranges::upper_bound(headings, pars.Last, {}, &THeading::Par);
  const bool endsThere = pars.Last == end || (next != headings.end() && next->Par == FindTitle(doc, pars.Last + 1));
  return endsThere && first != next && first->Par == FindTitle(doc, pars.First) &&
         std::all_of(first, next, [&](const THeading& heading) { return heading.Level >= first->Level; });
}

// The chapter in front of others, or behind them, with all that stands under its heading.
TParBlock FindChapterBeside(const std::vector<THeading>& headings, const TParBlock& pars, int end, bool up) {
  const auto at = [&](int par) { return std::ranges::lower_bound(headings, par, {}, &THeading::Par); };
  const auto first = at(pars.First), behind = at(pars.Last + 1);
  const auto isAsHigh = [&](const THeading& heading) { return heading.Level <= first->Level; };
  if (up) {
    const auto before = std::find_if(std::reverse_iterator(first), headings.rend(), isAsHigh);
    return {before == headings.rend() ? pars.First - 1 : before->Par, pars.First - 1};
  }
  const auto next = behind == headings.end() ? behind : std::find_if(behind + 1, headings.end(), isAsHigh);
  return {pars.Last + 1, next == headings.end() ? end : std::min(end, next->Par - 1)};
}

// Collapsed chapters, and those that are sections, pass each other as on the map.
bool PassChapter(TDocEditing& doc, const TParBlock& moved, bool up) {
  const int end = doc.GetStoryEnd(stMainText);
  if (moved.First == moved.Last || (up ? moved.First == 0 : moved.Last == end)) return false;
  const std::vector<THeading> headings = ListHeadings(doc);
  TCompoundFragment other(doc.GetParRange(up ? doc.GetVisibleParBefore(moved.First - 1) : moved.Last + 1));
  doc.ExtendOverFollowingCollapsed(other);
  TParBlock passed{other[0].Start.Par, other[0].End.Par};
  if (FillsSections(doc, moved) && AreChapters(doc, headings, moved, end))
    passed = FindChapterBeside(headings, moved, end, up);
  const auto indexOf = [&](int par) {
    return static_cast<int>(std::ranges::lower_bound(headings, par, {}, &THeading::Par) - headings.begin());
  };
  const auto level = [&](int par) { return doc.Pars[FindTitle(doc, par)]->Format[ppOutlineLevel]; };
  if (passed.First == passed.Last || level(passed.First) != level(moved.First) ||
      !AreChapters(doc, headings, moved, end) || !AreChapters(doc, headings, passed, end) || PartsTable(doc, moved) ||
      PartsTable(doc, passed))
    return false;
  const int before = up ? passed.First : passed.Last + 1;
  const int heading = indexOf(moved.First), behind = indexOf(moved.Last + 1);
  TDocPos caret{doc.Caret.Par - moved.First, doc.Caret.Offset};
  const int32_t textStart = GetTextStart(doc, moved.First).Offset;
  const int linesAbove = FindTitle(doc, moved.First) - moved.First;
  const bool selected = doc.HasSelection();
  const std::vector<int> order =
      TOutline(doc, headings, BodyText - 1).MoveChapters({moved}, before > end ? -1 : indexOf(before));

  const std::vector<THeading> now = ListHeadings(doc);
  const int first = doc.GetPostActions().Caret.Par - linesAbove;
  if (caret.Par == 0) caret.Offset = std::max(0, caret.Offset - textStart + doc.GetPostActions().Caret.Offset);
  const auto count = std::ranges::count_if(order, [&](int each) { return heading <= each && each < behind; });
  const auto next = std::ranges::lower_bound(now, first, {}, &THeading::Par) + count;
  const int last =
      std::min(doc.GetStoryEnd(stMainText), next == now.end() ? INT_MAX : FindChapterStart(doc, next->Par) - 1);
  KeepSelected(doc, {{first, 0}, doc.GetParEndPos(last)}, caret, selected, up);
  return true;
}

void MoveParagraphs(TDocEditing& doc, bool up) {
  const TCompoundFragment ranges = GetMoveRange(doc);
  if (const char* obstacle = FindObstacleToMoving(doc, ranges)) {
    Host().ShowMessageBox(obstacle, bkInformation, bbOk);
    return;
  }
  const int end = doc.GetStoryEnd(stMainText);
  if (PassChapter(doc, {ranges[0].Start.Par, ranges[0].End.Par}, up)) return;
  TParBlock moved = FindMoved(doc, ranges[0], up);
  const int32_t textStart = GetTextStart(doc, moved.First).Offset;
  // Above the text there may be a page break to pass, but not for whole sections, with which it goes.
  const bool isOnTop = moved.First == 0 && (textStart == 0 || IsBreakAlone(*doc.Pars[0]) || FillsSections(doc, moved));
  if (up ? isOnTop : ranges[0].End.Par == end) return;
  if (!up && moved.Last == end - 1 && FillsSections(doc, moved) && EndsBehindColumns(doc)) return;

  const bool selected = doc.HasSelection();
  TDocPos caret{doc.Caret.Par - moved.First, doc.Caret.Offset};
  const TFirstLists lists = Recall<TFirstLists>(doc).value_or(TFirstLists());
  TPartedBreaks breaks(doc);
  PartBreaks(doc, breaks, moved, up);
  if (caret.Par == 0) caret.Offset = std::max(0, caret.Offset - textStart + GetTextStart(doc, moved.First).Offset);
  const TNeighbours pars = FindNeighbours(doc, moved, up);
  const TFragment place =
      KeepsPages(doc, moved, pars, up) ? MoveWithPages(doc, moved, up) : MoveAsText(doc, moved, pars, up);
  const auto& [from, to] = place;
  CountMovedItems(doc, {from.Par, to.Par},
                  up ? TParBlock{to.Par + 1, moved.Last} : TParBlock{moved.First, from.Par - 1}, lists);

  ShowWhatCame(doc);
  KeepSelected(doc, place, caret, selected, up);
  breaks.Join();
}

}  // namespace

void TDocActions::MoveParagraphs(bool up) {
  Run(daMoveParagraphs, [&] {
    const TCarriedPictures carried(doc_);  // arrows may belong to the paragraph beside their screenshot
    ::MoveParagraphs(doc_, up);
    carried.GoAlong();
  });
}
