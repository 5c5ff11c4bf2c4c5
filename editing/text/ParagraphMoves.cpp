#include "editing/text/ParagraphMoves.h"

#include <algorithm>
#include <set>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/Refusals.h"
#include "editing/formatting/Lists.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/tables/GoingRows.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/NewParagraphs.h"
#include "editing/text/PictureRoom.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"

void Rearrange(TDocEditing& doc, const std::vector<TParBlock>& blocks) {
  const int from = std::min_element(blocks.begin(), blocks.end())->First;
  const int to = std::max_element(blocks.begin(), blocks.end())->Last;
  // The ends of a bookmark that reaches further go with their paragraphs: they come back with them.
  const auto goesAlong = [&](const TField& field) {
    return doc.StateFlags[sfMovingParagraphs] && field.Kind == fkBookmark &&
           (field.Start < TDocPos{from, 0} || field.End > doc.GetParEndPos(to));
  };
  const bool sameColumns = doc.GetSection(from) == doc.GetSection(to);
  const TPictureColumns pictures = sameColumns ? TPictureColumns() : GetPictureColumns(doc, from, to);
  TParList pars;
  TContent opening, closing;
  doc.UpdateFieldIndex();
  std::vector<int> shown;  // what shows now, by its new place
  for (const auto& [first, last] : blocks) {
    ReportProgress(from + pars.Count());
    for (int par = first; par <= last && !doc.GetCollapsedRanges().empty(); par++) {
      if (doc.GetVisibleParBefore(par) == par) shown.push_back(from + pars.Count() + par - first);
    }
    TParList copies = CopyPars(doc, first, last);
    for (const int par : std::set{first, last}) {
      if (par != from && par != to) continue;
      TContent& kept = copies[par - first]->Content;
      kept.Clear();
      for (const TContentItem& item : doc.Pars[par]->Content) {
        const TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
        const bool begins = field && item.Kind == tkFieldBegin, ends = field && !begins;
        const bool stays = field && !goesAlong(*field);
        const bool opens = stays && begins && field->Start == TDocPos{from, 0} && field->End.Par > last;
        const bool closes =
            stays && ends && field->End >= TDocPos{to, doc.GetParLength(to) - 1} && field->Start.Par < first;
        (opens ? opening : closes ? closing : kept).Add(doc.Pars[par]->Content, item.Unit, item.EndUnit() - item.Unit);
      }
    }
    pars.InsertList(pars.Count(), std::move(copies));
  }
  pars[0]->Content.Insert(0, opening);
  pars.Last()->Content.Add(closing);
  // Sorted paragraphs leave the end of their cell or section where it is.
  const bool sorting = !doc.StateFlags[sfMovingParagraphs];
  if (const TContentItem mark = EndMarkOf(*doc.Pars[to]); sorting && !doc.Pars[to]->EndsWithMark(scParEnd)) {
    for (int i = 0; i < pars.Count(); i++) SetEndMark(*pars[i], tkChar, scParEnd);
    SetEndMark(*pars.Last(), mark.Kind, mark.Value);
  }
  doc.ReplaceWithCopies(from, to, std::move(pars));
  FitPictures(doc, pictures);
  for (const int par : shown) {
    // A collapsed heading has come before it.
    if (doc.GetVisibleParBefore(par) != par) doc.ExpandCollapsed(doc.GetParRange(par));
  }
}

namespace {

// These paragraphs end a section that others begin.
bool EndSectionOfOthers(TDocEditing& doc, int first, int last) {
  return doc.Pars[last]->GetSectionBreak() && doc.GetSection(last)->FirstPar < first;
}

void ExchangeBreaks(TDocEditing& doc, int sectionBreak, int pageBreak) {
  TContent section = doc.Pars[sectionBreak]->Content, page = doc.Pars[pageBreak]->Content;
  doc.SetParContent(sectionBreak, std::move(page));  // first: a section has one break
  doc.SetParContent(pageBreak, std::move(section));
}

// Blocks of paragraphs that go in front of another one (target) leave the break behind them where it is, unless they
// have the section or the page for themselves.
void LeaveBreaks(TDocEditing& doc, std::vector<TParBlock>& blocks, int& target) {
  const auto isAlone = [&](int par) { return doc.GetParLength(par) == 1; };
  for (size_t i = blocks.size(); i-- > 0;) {
    size_t from = i;
    while (from > 0 && blocks[from - 1].Last + 1 == blocks[from].First) from--;
    const int before = blocks[from].First - 1;
    int& last = blocks[i].Last;
    if (target == last + 1 || before < 0) continue;
    const auto partMark = [&] {
      PartEndMark(doc, last);
      target += target > last;
      for (size_t next = i + 1; next < blocks.size(); next++)
        blocks[next] = {blocks[next].First + 1, blocks[next].Last + 1};
    };
    const bool beginsPage = IsPageBreak(*doc.Pars[before]);
    if (last > blocks[i].First && IsPageBreak(*doc.Pars[last])) {
      last -= !beginsPage && !doc.Pars[before]->HoldsBreak(true);
    } else if (!EndSectionOfOthers(doc, before + 1, last)) {
      continue;
    } else if (beginsPage) {  // the break in front of them goes along
      if (!isAlone(last)) {
        partMark();
        last++;
      }
      ExchangeBreaks(doc, last, before);
    } else if (last > blocks[i].First && isAlone(last)) {
      last--;
    } else if (!doc.IsInTable(before)) {
      GiveBreak(doc, last, before);
    } else {
      partMark();
    }
  }

  const int last = blocks.back().Last;
  int passed = target - 1;
  if (passed <= last) return;
  const bool hasPage = IsPageBreak(*doc.Pars[last]);
  if (IsPageBreak(*doc.Pars[passed])) {
    int par = last;
    while (par < passed && !doc.Pars[par]->HoldsBreak(true)) par++;
    target -= par == passed;
  } else if (!doc.Pars[passed]->GetSectionBreak() || doc.GetSection(passed) != doc.GetSection(last)) {
    return;
  } else if (hasPage) {
    if (!isAlone(passed)) {
      PartEndMark(doc, passed++);
      target++;
    }
    ExchangeBreaks(doc, passed, last);
  } else if (isAlone(passed)) {
    target--;
  } else if (!doc.IsInTable(last)) {
    GiveBreak(doc, passed, last);
  } else {
    PartEndMark(doc, passed);
  }
}

// That of the break in front of the section, so that it begins as before.
TBreakKind BreakKindBefore(const TDocEditing& doc, const TSection& section) {
  return TBreakKind(section.Index > 0 ? doc.Sections[static_cast<size_t>(section.Index) - 1]->Format.BreakKind
                                      : int32_t{sbNextPage});
}

// Nothing ends in front of the text's first sections. Behind another paragraph they begin as the text behind them did,
// unless they need their own paper.
TBreakKind BreakKindOfFirst(TDocEditing& doc, int last, int passed) {
  return SharePaper(doc, 0, passed) ? TBreakKind(doc.GetSection(last)->Format.BreakKind) : sbNextPage;
}

// The text's last section has no break. To change places with others it gets one, with an empty paragraph behind it.
void CloseLastSection(TDocEditing& doc, TBreakKind kind) {
  const int end = doc.GetStoryEnd(stMainText);
  PartEndMark(doc, end);
  ReplaceEndMark(doc, end, tkSectionBreak, NewSectionBefore(doc, end, kind)->Handle());
}

bool EndsBehindColumns(const TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  const TSection* before = end > 0 ? doc.Pars[end - 1]->GetSectionBreak() : nullptr;
  return before && SharesTextEvenly(*before) && doc.GetParLength(end) == 1;
}

void ReopenLastSection(TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  if (doc.GetParLength(end) > 1 || !doc.Pars[end - 1]->GetSectionBreak()) return;
  if (EndsBehindColumns(doc)) {  // on their page, of which it may not want another size
    TSection& last = *doc.GetSection(end);
    TSectionSettings settings = last;
    settings.PageSetup = GetPagesOf(doc, last);
    return doc.SetSectionSettings(last, settings);
  }
  doc.JoinSections(*doc.GetSection(end), *doc.GetSection(end - 1));
  const TParFormat format = doc.Pars[end - 1]->Format;  // an empty heading would look like what comes up to it
  doc.DeleteText(MakeFragment(end - 1, doc.GetParLength(end - 1) - 1, end, 0));
  doc.SetParFormat(end - 1, format);
}

// How the blocks follow each other at their new place. No page break ends the text: where they come from there, the one
// in front of them goes along and comes behind them; where they go there, theirs comes in front.
std::vector<TParBlock> OrderWithPageBreak(TDocEditing& doc, std::vector<TParBlock>& blocks, int target) {
  const int end = doc.GetStoryEnd(stMainText);
  auto& [first, last] = blocks.back();
  if (last == end && blocks.size() == 1 && first > 0 && IsPageBreak(*doc.Pars[first - 1])) {
    first--;
    return {{first + 1, last}, {first, first}};
  }
  std::vector<TParBlock> order = blocks;
  if (target > end && last > first && IsPageBreak(*doc.Pars[last]) && !IsPageBreak(*doc.Pars[end])) {
    order.back().Last--;
    order.insert(order.begin(), {last, last});
  }
  return order;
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

// Where two tables come to touch that would then be one, in front of these paragraphs of the new order.
std::vector<int> FindTouchingTables(TDocEditing& doc, const std::vector<TParBlock>& order, int start) {
  std::vector<int> seams;
  int before = start - 1, place = start;
  const auto look = [&](int first) {
    if (before >= 0 && first <= doc.GetStoryEnd(stMainText) && doc.IsInTable(before) && doc.IsInTable(first) &&
        doc.GetTable(before).First != doc.GetTable(first).First)
      seams.push_back(place);
  };
  for (const auto& [first, last] : order) {
    look(first);
    before = last;
    place += last - first + 1;
  }
  look(place);
  return seams;
}

bool IsOneTable(TDocEditing& doc, const TParBlock& pars) {
  return doc.IsInTable(pars.First) && doc.GetTable(pars.First).Last >= pars.Last;
}

// What other paragraphs change places with: a paragraph, a row, or a heading with the text hidden under it.
TParBlock FindPassed(TDocEditing& doc, int first, int last, bool up) {
  TCompoundFragment other(doc.GetRowRange(up ? doc.GetVisibleParBefore(first - 1) : last + 1));
  doc.ExtendOverFollowingCollapsed(other);
  const TParBlock passed = WithMergedRows(doc, {other[0].Start.Par, up ? first - 1 : other[0].End.Par});
  return WithGeneratedText(doc, passed, {first, last});
}

// Sections that end among some paragraphs can change places with others, which adapt to the one that they come into.
bool MovesAsText(TDocEditing& doc, const TParBlock& moved, const TParBlock& passed) {
  for (int par = passed.First; par <= passed.Last; par++) {
    if (doc.Pars[par]->GetSectionBreak()) return false;
  }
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
  FitPictures(doc, pictures);
  return true;
}

int32_t CountBreaksBeforeText(const TPar& par) {
  if (par.OnlyBreaksBefore(par.Length() - 1)) return 0;
  int32_t count = 0;
  while (par.OnlyBreaksBefore(count + 1)) count++;
  return count;
}

// Columns and pages begin where they did: their breaks don't go along with the text behind them. But a chapter goes on
// beginning its page when mere text passes its heading.
void ExchangeBreaksBeforeText(TDocEditing& doc, int upper, int lower) {
  if (doc.IsInTable(upper) || doc.IsInTable(lower)) return;
  if (IsBreakAlone(*doc.Pars[upper]) || IsBreakAlone(*doc.Pars[lower])) return;
  const int32_t rank = doc.Pars[upper]->Format[ppOutlineLevel] - doc.Pars[lower]->Format[ppOutlineLevel];
  if (rank != 0 && CountBreaksBeforeText(*doc.Pars[rank < 0 ? upper : lower]) > 0) return;
  const auto take = [&](int par) {
    const int32_t count = CountBreaksBeforeText(*doc.Pars[par]);
    TContent breaks;
    if (count == 0) return breaks;
    const TCharFormat look = doc.Pars[par]->GetPlainFormat(1);
    breaks.AddFormat(look, DefaultCharFormat());
    for (int32_t at = 0; at < count; at++) breaks.AddTag(tkChar, doc.Pars[par]->GetChar(at));
    breaks.AddFormat(DefaultCharFormat(), look);
    doc.DeleteText(MakeParFragment(par, 0, count));
    return breaks;
  };
  const auto give = [&](int par, const TContent& breaks) {
    if (breaks.IsEmpty()) return;
    TContent content = doc.Pars[par]->Content;
    content.Insert(0, breaks);
    doc.SetParContent(par, std::move(content));
  };
  const TContent first = take(upper), second = take(lower);
  give(lower, first);
  give(upper, second);
}

// A break that came in front of a drop cap gets a paragraph of its own.
void PartBreakFromDropCap(TDocEditing& doc, int par, TFragment& moved) {
  const int32_t breaks = CountBreaksBeforeText(*doc.Pars[par]);
  if (breaks == 0 || !doc.FindFieldAt({par, breaks}, fkDropCap)) return;
  const int added = PartBreaksBefore(doc, par);
  if (par <= moved.Start.Par) moved.Start.Par += added;
  if (par <= moved.End.Par) moved.End.Par += added;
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

// Says where the moved ones, which are one of the two, are then.
TFragment Exchange(TDocEditing& doc, const TParBlock& upper, const TParBlock& lower, bool up) {
  const TParBlock& moved = up ? lower : upper;
  if (IsOneTable(doc, {upper.First, lower.Last})) return MoveRows(doc, moved, up);
  const int seam = upper.First + lower.Last - lower.First;
  const bool leavesBreak = doc.GetSection(upper.First) == doc.GetSection(lower.Last) &&
                           doc.Pars[lower.Last]->GetSectionBreak() && doc.GetParLength(lower.Last) > 1 &&
                           !doc.IsInTable(upper.Last);
  const THeadingBelow heading(doc, upper, lower, up);
  {
    const TFlagScope moving(doc, {sfMovingParagraphs});
    Rearrange(doc, {lower, upper});
  }
  if (leavesBreak) GiveBreak(doc, seam, lower.Last);
  for (const int par : {lower.Last + 1, lower.Last, seam + 1, seam, upper.First, upper.First - 1}) {
    if (par >= 0) doc.NormalizeTable(par);
  }
  heading.Keep();
  const int first = up ? upper.First : seam + 1;
  const int last = std::min(first + moved.Last - moved.First, doc.GetStoryEnd(stMainText));
  return {{first, 0}, doc.GetParEndPos(last)};
}

// Text that moves between the items of lists parts them elsewhere: those that it passes belong to the other list then.
void CountPassedItems(TDocEditing& doc, const TFragment& moved, const TParBlock& passed) {
  bool parts = false;
  for (int par = moved.Start.Par; par <= moved.End.Par; par++) parts |= !doc.Pars[par]->GetList();
  const bool isItem = doc.Pars[passed.First]->Format[ppOutlineLevel] == BodyText && !doc.IsInTable(passed.First);
  if (parts && isItem) CountAmongNeighbours(doc, passed.First, passed.Last);
}

// Paragraphs that went together stay selected, for the next key. A collapsed heading may have had to show its text.
void FollowMoved(TDocEditing& doc, const TDocPos& caret, const TFragment& place, bool up) {
  const bool together = place.End.Par > place.Start.Par && !doc.IsParHidden(place.End.Par);
  TPostActions& after = doc.GetPostActions();
  after.Caret = caret;
  if (doc.HasSelection() || together) {
    after.Selection = place;
    after.Caret = up ? place.Start : place.End;
    doc.StateFlags.set(sfKeepSelectionCaret);
  }
  doc.StateFlags.set(sfScrollWithContext);
}

void MoveParagraphs(TDocEditing& doc, bool up) {
  const TCompoundFragment ranges = GetMoveRange(doc);
  if (const char* obstacle = FindObstacleToMoving(doc, ranges)) {
    Host().ShowMessageBox(obstacle, bkInformation, bbOk);
    return;
  }
  const int end = doc.GetStoryEnd(stMainText);
  auto [first, last] = TParBlock{ranges[0].Start.Par, ranges[0].End.Par};
  if (up ? first == 0 : last == end) return;
  if (!IsOneTable(doc, up ? TParBlock{first - 1, last} : TParBlock{first, last + 1})) {
    const TParBlock rows = WithMergedRows(doc, {first, last});
    first = rows.First;
    last = rows.Last;
  }
  if (EndSectionOfOthers(doc, first, last) && last > first && doc.GetParLength(last) == 1)
    last--;                                                                 // a break alone stays
  if (up && last == end && last > first && EndsBehindColumns(doc)) last--;  // likewise what stands behind columns
  const bool breakAlone = first == last && doc.GetParLength(last) == 1 && doc.Pars[last]->GetSectionBreak();
  const bool whole = !breakAlone && doc.GetSection(first)->FirstPar == first && doc.GetSection(last)->LastPar == last;
  if (whole && !up && last == end - 1 && EndsBehindColumns(doc)) return;
  const bool inOne = doc.GetSection(first) == doc.GetSection(last);
  const TParBlock moved{first, last}, beside = FindPassed(doc, first, last, up);
  const auto [upper, lower] = up ? std::pair(beside, moved) : std::pair(moved, beside);
  const bool endsText = lower.Last == end && !doc.Pars[upper.Last]->EndsWithMark(scParEnd);
  const bool partly = !whole && !inOne && (endsText || !MovesAsText(doc, moved, beside));
  const bool behindTable = !breakAlone && EndSectionOfOthers(doc, first, last) && doc.IsInTable(first - 1);
  if (whole || partly || behindTable) {
    TParBlock sections = moved, passed = FindPassedBySections(doc, first, last, up);
    int place = up ? passed.First : passed.Last + 1 - (last - first + 1);
    if (whole && BreakGoesAlong(doc, sections, passed, up)) {
      const TFlagScope moving(doc, {sfMovingParagraphs});
      Rearrange(doc, {up ? sections : passed, up ? passed : sections});
      place += up ? first - sections.First : 0;
    } else {
      MoveKeepingPages(doc, sections, up ? passed.First : passed.Last + 1);
      place = doc.GetPostActions().Caret.Par;
    }
    CountAmongNeighbours(doc, place, place + last - first);
    return FollowMoved(doc, {doc.Caret.Par - first + place, doc.Caret.Offset},
                       {{place, 0}, doc.GetParEndPos(place + last - first)}, up);
  }

  TFragment place{{first, 0}, doc.GetParEndPos(last)};
  TDocPos caret = doc.Caret;
  const bool passesSections = doc.GetSection(beside.First) != doc.GetSection(beside.Last);
  if (!inOne || passesSections || !PassBreak(doc, first, last, up)) {
    if (endsText) return;
    const int32_t length = doc.GetParLength(first);
    const bool areRows = IsOneTable(doc, {upper.First, lower.Last});
    ExchangeBreaksBeforeText(doc, upper.First, lower.First);
    if (caret.Par == first) caret.Offset = std::max(0, caret.Offset + doc.GetParLength(first) - length);
    place = Exchange(doc, upper, lower, up);
    for (const int par : {upper.First + lower.Last - lower.First + 1, upper.First})
      PartBreakFromDropCap(doc, par, place);
    if (place.End.Par < doc.Pars.Count()) {
      const int from = up ? place.End.Par + 1 : place.Start.Par - (beside.Last - beside.First + 1);
      if (!areRows) CountPassedItems(doc, place, {from, from + beside.Last - beside.First});
      CountAmongNeighbours(doc, place.Start.Par, place.End.Par);
    }
  }
  FollowMoved(doc, {caret.Par + place.Start.Par - first, caret.Offset}, place, up);
}

}  // namespace

void MoveParBlocks(TDocEditing& doc, const std::vector<TParBlock>& chosen, int before) {
  const auto isGap = [](const auto& a, const auto& b) { return a.Last + 1 < b.First; };
  const bool together = std::ranges::adjacent_find(chosen, isGap) == chosen.end();
  if (together && before >= chosen[0].First && before <= chosen.back().Last + 1) return;  // they are there already
  const bool beginsSection = doc.GetSection(chosen[0].First)->FirstPar == chosen[0].First;
  // The empty paragraph behind columns stays at the end.
  const bool closed = EndsBehindColumns(doc) && chosen.back().First < doc.GetStoryEnd(stMainText);
  const int textEnd = doc.GetStoryEnd(stMainText) - closed, chosenEnd = chosen.back().Last;
  const bool exchangesLast = together && beginsSection &&
                             (chosenEnd >= textEnd || (before > textEnd && doc.Pars[chosenEnd]->GetSectionBreak()));
  std::vector<TParBlock> blocks = chosen, order, behind;
  int target = before;
  if (exchangesLast && closed) {
    blocks.back().Last = std::min(chosenEnd, textEnd);
    target = std::min(before, textEnd + 1);
  } else if (exchangesLast) {
    const int first = chosen[0].First, next = chosenEnd >= textEnd ? before : first;  // behind the text's end
    const TBreakKind kind =
        first == 0 ? BreakKindOfFirst(doc, chosenEnd, textEnd) : BreakKindBefore(doc, *doc.GetSection(first));
    CloseLastSection(doc, SharePaper(doc, textEnd, next) ? kind : std::max(kind, sbNextPage));
  }
  TShownHeaders headers = GetShownHeaders(doc);
  if (exchangesLast) headers.erase(doc.Sections.back().get());
  const bool wholeSection = beginsSection && doc.Pars[blocks.back().Last]->GetSectionBreak();
  LeaveBreaks(doc, blocks, target);
  const auto liesOutside = [&] { return target <= blocks[0].First || target > blocks.back().Last + 1; };
  if (wholeSection && liesOutside() && target > 0 && doc.IsInTable(target - 1)) {  // no table ends a section
    InsertEmptyPar(doc, target);
    for (auto& [first, last] : blocks) {
      first += first >= target;
      last += last >= target;
    }
    target++;
  }

  const std::vector<TParBlock> moved = OrderWithPageBreak(doc, blocks, target);

  const int end = doc.GetStoryEnd(stMainText), to = std::max(blocks.back().Last, target - 1);
  const int start = std::min(blocks[0].First, target);
  int next = start, place = next;
  const auto passOver = [&](int stop) {
    const int middle = std::clamp(target, next, stop);
    if (next < middle) order.emplace_back(next, middle - 1);
    if (middle < stop) behind.emplace_back(middle, stop - 1);
    place += middle - next;
  };
  for (const auto& [first, last] : blocks) {
    passOver(first);
    next = last + 1;
  }
  passOver(to + 1);
  if (moved[0].First != blocks[0].First && IsPageBreak(*doc.Pars[moved[0].First]))
    place++;  // which comes in front of them
  order.insert(order.end(), moved.begin(), moved.end());
  order.insert(order.end(), behind.begin(), behind.end());

  // The text ends with a paragraph.
  if (to == end && !doc.Pars[order.back().Last]->EndsWithMark(scParEnd)) PartEndMark(doc, end);
  // What is a section of its own stays one, and the text in front of its new place doesn't join it.
  const int passed = target - 1;
  if (wholeSection && liesOutside() && passed >= 0 && doc.Pars[passed]->EndsWithMark(scParEnd)) {
    TBreakKind kind = blocks[0].First == 0 ? BreakKindOfFirst(doc, blocks.back().Last, passed)
                                           : BreakKindBefore(doc, *doc.GetSection(blocks[0].First));
    if (IsPageBreak(*doc.Pars[passed])) {  // that of the section takes its place
      doc.DeleteText(MakeParFragment(passed, 0, doc.GetParLength(passed) - 1));
      kind = std::max(kind, sbNextPage);
    }
    TSection& later = *doc.GetSection(passed);
    const TSection* front = NewSectionBefore(doc, passed, kind);
    ReplaceEndMark(doc, passed, tkSectionBreak, front->Handle());
    if (const auto shown = headers.find(&later); shown != headers.end()) headers[front] = shown->second;
    SetTitlePage(doc, later, false);  // the title stays in front
  }
  std::vector<int> seams = FindTouchingTables(doc, order, start);
  {
    const TFlagScope moving(doc, {sfMovingParagraphs});
    Rearrange(doc, order);
  }
  for (; !seams.empty(); seams.pop_back()) {
    InsertEmptyPar(doc, seams.back());
    place += seams.back() <= place;
  }
  KeepShownHeaders(doc, headers);
  if (exchangesLast) ReopenLastSection(doc);
  doc.GetPostActions().Selection.Reset();
  doc.GetPostActions().Caret = {place, 0};
}

void TDocActions::MoveParagraphs(bool up) {
  Run(daMoveParagraphs, [&] {
    const TCarriedPictures carried(doc_);  // arrows may belong to the paragraph beside their screenshot
    ::MoveParagraphs(doc_, up);
    carried.GoAlong();
  });
}
