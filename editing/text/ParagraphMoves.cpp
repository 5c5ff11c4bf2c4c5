#include "editing/text/ParagraphMoves.h"

#include <algorithm>
#include <set>

#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/fields/NamesInFields.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/NewParagraphs.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/ParMarks.h"
#include "foundation/core/Progress.h"

bool EndSectionOfOthers(TDocEditing& doc, int first, int last) {
  return doc.Pars[last]->GetSectionBreak() && doc.GetSection(last)->FirstPar < first;
}

// A bookmark that would end before it begins keeps the part that begins it.
static void ShortenBookmark(TDocEditing& doc, TField& bookmark, const std::vector<TParBlock>& order) {
  const TFragment range = doc.GetFieldRange(bookmark);
  const auto find = [&](int par) {
    return std::ranges::find_if(order, [&](const TParBlock& pars) { return pars.First <= par && par <= pars.Last; });
  };
  const auto first = find(range.Start.Par), last = find(range.End.Par);
  if (first == order.end() || last >= first) return;
  doc.DeleteField(bookmark);
  doc.InsertFieldMarks(bookmark, {range.Start, {first->Last, doc.GetParLength(first->Last) - 1}});
}

static void PartLinks(TDocEditing& doc, const std::vector<TParBlock>& blocks, int from, int to) {
  std::set<int> heads{to + 1};
  for (const TParBlock& pars : blocks) heads.insert(pars.First);
  const TFragment all{{from, 0}, {to, doc.GetParLength(to) - 1}};
  for (TField* link : doc.CollectFields(TFragment{{from, 0}, doc.GetParEndPos(to)}, fkField, ftHyperlink)) {
    const TFragment range = doc.GetFieldRange(*link);
    if (range.Start > all.Start || range.End < all.End) PartLink(doc, *link, heads);
  }
}

void Rearrange(TDocEditing& doc, const std::vector<TParBlock>& blocks, bool sorting) {
  const int from = std::min_element(blocks.begin(), blocks.end())->First;
  const int to = std::max_element(blocks.begin(), blocks.end())->Last;
  PartLinks(doc, blocks, from, to);
  // The ends of a bookmark go with their paragraphs: references lead to its beginning.
  const auto goesAlong = [&](const TField& field) {
    const bool holdsAll = field.Start <= TDocPos{from, 0} && field.End >= TDocPos{to, doc.GetParLength(to) - 1};
    return field.Kind == fkBookmark && !(holdsAll && (sorting || IsRangeOfField(doc, field.Code)));
  };
  doc.UpdateFieldIndex();
  for (TField* bookmark : TList<TField*>(doc.Bookmarks)) {
    if (goesAlong(*bookmark)) ShortenBookmark(doc, *bookmark, blocks);
  }
  const bool sameColumns = doc.GetSection(from) == doc.GetSection(to);
  const TPictureColumns pictures = sameColumns ? TPictureColumns() : GetPictureColumns(doc, from, to);
  TParList pars;
  TContent opening, closing;
  doc.UpdateFieldIndex();
  for (const auto& [first, last] : blocks) {
    ReportProgress(from + pars.Count());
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
  if (const TContentItem mark = EndMarkOf(*doc.Pars[to]); sorting && !doc.Pars[to]->EndsWithMark(scParEnd)) {
    for (int i = 0; i < pars.Count(); i++) SetEndMark(*pars[i], tkChar, scParEnd);
    SetEndMark(*pars.Last(), mark.Kind, mark.Value);
  }
  doc.ReplaceWithCopies(from, to, std::move(pars));
  for (int par = from; sorting && par <= to; par++) SetLevelBesideBreak(doc, par);
  FitPictures(doc, pictures);
}

namespace {

void ExchangeBreaks(TDocEditing& doc, int sectionBreak, int pageBreak) {
  TContent section = doc.Pars[sectionBreak]->Content, page = doc.Pars[pageBreak]->Content;
  doc.SetParContent(sectionBreak, std::move(page));  // first: a section has one break
  doc.SetParContent(pageBreak, std::move(section));
}

bool IsEmptyPar(const TDocEditing& doc, int par) { return doc.GetParLength(par) == 1; }

// Blocks of paragraphs that go in front of another one (target) leave the break behind them where it is, unless they
// have the section or the page for themselves.
void GoWithoutBreaks(TDocEditing& doc, std::vector<TParBlock>& blocks, int& target) {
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
      if (!IsEmptyPar(doc, last)) {
        partMark();
        last++;
      }
      ExchangeBreaks(doc, last, before);
    } else if (last > blocks[i].First && IsEmptyPar(doc, last)) {
      if (doc.IsInTable(before)) MarkPar(doc, last, pfAddedForOthers);
      last--;
    } else if (!doc.IsInTable(before)) {
      GiveBreak(doc, last, before);
    } else {
      partMark();
      MarkPar(doc, last + 1, pfAddedForOthers);
    }
  }
}

// The same for what they pass on their way down, in the section in which they were.
void PassWithoutBreak(TDocEditing& doc, const TSection& section, int last, int& target) {
  int passed = target - 1;
  if (passed <= last) return;
  const bool hasPage = IsPageBreak(*doc.Pars[last]);
  if (IsPageBreak(*doc.Pars[passed])) {
    int par = last;
    while (par < passed && !doc.Pars[par]->HoldsBreak(true)) par++;
    target -= par == passed;
  } else if (doc.Pars[passed]->GetSectionBreak() != &section) {
    return;
  } else if (hasPage) {
    if (!IsEmptyPar(doc, passed)) {
      PartEndMark(doc, passed++);
      target++;
    }
    ExchangeBreaks(doc, passed, last);
  } else if (IsEmptyPar(doc, passed)) {
    target--;
  } else if (!doc.IsInTable(last)) {
    GiveBreak(doc, passed, last);
  } else {
    PartEndMark(doc, passed);
    MarkPar(doc, passed + 1, pfAddedForOthers);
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
  const auto kind = TBreakKind(doc.GetSection(last)->Format.BreakKind);
  return SharePaper(doc, 0, passed) ? kind : std::max(kind, sbNextPage);
}

// Whoever goes on behind the text, a link to its end doesn't.
void EndLinksBeforeLastMark(TDocEditing& doc) {
  const TFragment last = doc.GetParRange(doc.GetStoryEnd(stMainText));
  const TDocPos mark{last.Start.Par, doc.GetParLength(last.Start.Par) - 1};
  for (TField* link : doc.CollectFields(last, fkField, ftHyperlink)) {
    const TFragment range = doc.GetFieldRange(*link);
    if (range.End <= mark || range.Start >= mark) continue;
    doc.DeleteField(*link);
    doc.InsertFieldMarks(*link, {range.Start, mark});
  }
}

// The text's last section has no break. To change places with others it gets one, with an empty paragraph behind it.
void CloseLastSection(TDocEditing& doc, TBreakKind kind) {
  const int end = doc.GetStoryEnd(stMainText);
  EndLinksBeforeLastMark(doc);
  PartEndMark(doc, end);
  ReplaceEndMark(doc, end, tkSectionBreak, NewSectionBefore(doc, end, kind)->Handle());
}

// A section that has come behind columns with other pages begins one there. Says where it is then.
int BeginPageBehindOthers(TDocEditing& doc, int par) {
  const TSection *front = par > 0 ? doc.GetSection(par - 1) : nullptr, &section = *doc.GetSection(par);
  if (!front || section.FirstPar != par || !SharesTextEvenly(*front) || LookAlike(doc, *front, section) ||
      LookAlike(doc, *doc.GetPageSetupSection(*front), section))
    return par;
  BeginPageBehind(doc, par - 1, sbNextPage);
  return par + 1;
}

void ReopenLastSection(TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  const bool isAdded = doc.GetParLength(end) == 1 && doc.Pars[end]->Format[ppOutlineLevel] == BodyText;
  if (!isAdded || !doc.Pars[end - 1]->GetSectionBreak()) return;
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
  const TStyle* style = doc.Pars[end - 1]->GetStyle();
  const bool wasBreak = style && style->IsHeading() && format[ppOutlineLevel] == BodyText;
  if (wasBreak && doc.GetParLength(end - 1) == 1) FormatBreakAlone(doc, end - 1);  // it becomes no heading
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

// A move in three steps, in this order.
class TBlockMove {
 public:
  TBlockMove(TDocEditing& doc, const std::vector<TParBlock>& chosen, int before)
      : doc_(doc),
        blocks_(chosen),
        target_(before),
        beginsSection_(doc.GetSection(chosen[0].First)->FirstPar == chosen[0].First) {}
  void TakeBreaksOff(bool together);
  void Order();
  void Close();

 private:
  bool LiesOutside() const { return target_ <= blocks_[0].First || target_ > blocks_.back().Last + 1; }
  void MakeRoomBehindTable();
  void EndSectionInFront();

  TDocEditing& doc_;
  std::vector<TParBlock> blocks_, order_;
  int target_, place_ = 0;  // in front of which paragraph they come; where they are then
  const bool beginsSection_;
  bool exchangesLast_ = false;  // the text's last section is among those that change places
  bool wholeSection_ = false;
  TShownHeaders headers_;
};

void TBlockMove::TakeBreaksOff(bool together) {
  const int first = blocks_[0].First, last = blocks_.back().Last;
  // The empty paragraph behind columns stays at the end.
  const bool closed = EndsBehindColumns(doc_) && blocks_.back().First < doc_.GetStoryEnd(stMainText);
  const int textEnd = doc_.GetStoryEnd(stMainText) - closed;
  exchangesLast_ =
      together && beginsSection_ && (last >= textEnd || (target_ > textEnd && doc_.Pars[last]->GetSectionBreak()));
  if (exchangesLast_ && closed) {
    blocks_.back().Last = std::min(last, textEnd);
    target_ = std::min(target_, textEnd + 1);
  } else if (exchangesLast_) {
    const int next = last >= textEnd ? target_ : first;  // behind the text's end
    const TBreakKind kind =
        first == 0 ? BreakKindOfFirst(doc_, last, textEnd) : BreakKindBefore(doc_, *doc_.GetSection(first));
    CloseLastSection(doc_, SharePaper(doc_, textEnd, next) ? kind : std::max(kind, sbNextPage));
  }
  headers_ = GetShownHeaders(doc_);
  if (exchangesLast_) headers_.erase(doc_.Sections.back().get());
  wholeSection_ = beginsSection_ && doc_.Pars[blocks_.back().Last]->GetSectionBreak();
  const TSection& section = *doc_.GetSection(blocks_.back().Last);
  GoWithoutBreaks(doc_, blocks_, target_);
  PassWithoutBreak(doc_, section, blocks_.back().Last, target_);
  if (wholeSection_ && LiesOutside() && target_ > 0 && doc_.IsInTable(target_ - 1)) MakeRoomBehindTable();
}

void TBlockMove::MakeRoomBehindTable() {  // no table ends a section
  InsertEmptyPar(doc_, target_);
  MarkPar(doc_, target_, pfAddedForOthers);
  for (auto& [first, last] : blocks_) {
    first += first >= target_;
    last += last >= target_;
  }
  target_++;
}

void TBlockMove::Order() {
  const std::vector<TParBlock> moved = OrderWithPageBreak(doc_, blocks_, target_);
  std::vector<TParBlock> behind;
  int next = place_ = std::min(blocks_[0].First, target_);
  const auto passOver = [&](int stop) {
    const int middle = std::clamp(target_, next, stop);
    if (next < middle) order_.emplace_back(next, middle - 1);
    if (middle < stop) behind.emplace_back(middle, stop - 1);
    place_ += middle - next;
  };
  for (const auto& [first, last] : blocks_) {
    passOver(first);
    next = last + 1;
  }
  passOver(std::max(next, target_));
  if (moved[0].First != blocks_[0].First && IsPageBreak(*doc_.Pars[moved[0].First]))
    place_++;  // which comes in front of them
  order_.insert(order_.end(), moved.begin(), moved.end());
  order_.insert(order_.end(), behind.begin(), behind.end());
}

// What is a section of its own stays one, and the text in front of its new place doesn't join it.
void TBlockMove::EndSectionInFront() {
  const int passed = target_ - 1;
  if (!wholeSection_ || !LiesOutside() || passed < 0 || !doc_.Pars[passed]->EndsWithMark(scParEnd)) return;
  TBreakKind kind = blocks_[0].First == 0 ? BreakKindOfFirst(doc_, blocks_.back().Last, passed)
                                          : BreakKindBefore(doc_, *doc_.GetSection(blocks_[0].First));
  const bool beginsPage = IsPageBreak(*doc_.Pars[passed]);
  if (beginsPage) {  // that of the section takes its place
    doc_.DeleteText(MakeParFragment(passed, 0, doc_.GetParLength(passed) - 1));
    MarkPar(doc_, passed, pfAddedForOthers);
    kind = std::max(kind, sbNextPage);
  }
  TSection& later = *doc_.GetSection(passed);
  const bool partsText = !beginsPage && !LookAlike(doc_, later, *doc_.GetSection(blocks_[0].First));
  const TSection* front = NewSectionBefore(doc_, passed, kind);
  ReplaceEndMark(doc_, passed, tkSectionBreak, front->Handle());
  if (partsText) MarkPar(doc_, passed, pfEndsForOthers);
  if (const auto shown = headers_.find(&later); shown != headers_.end()) headers_[front] = shown->second;
  SetTitlePage(doc_, later, false);  // the title stays in front
}

void TBlockMove::Close() {
  const int end = doc_.GetStoryEnd(stMainText), start = std::ranges::min(order_).First;
  // The text ends with a paragraph.
  if (std::ranges::max(order_).Last == end && !doc_.Pars[order_.back().Last]->EndsWithMark(scParEnd)) {
    PartEndMark(doc_, end);
    MarkPar(doc_, end + 1, pfAddedForOthers);
  }
  EndSectionInFront();
  std::vector<int> seams = FindTouchingTables(doc_, order_, start);
  Rearrange(doc_, order_);
  for (; !seams.empty(); seams.pop_back()) {
    InsertEmptyPar(doc_, seams.back());
    place_ += seams.back() <= place_;
  }
  KeepShownHeaders(doc_, headers_);
  if (exchangesLast_ && !EndsBehindColumns(doc_)) place_ = BeginPageBehindOthers(doc_, place_);
  if (exchangesLast_) ReopenLastSection(doc_);
  doc_.GetPostActions().Selection.Reset();
  doc_.GetPostActions().Caret = {place_, 0};
}

}  // namespace

void MoveParBlocks(TDocEditing& doc, const std::vector<TParBlock>& blocks, int before) {
  const auto isGap = [](const auto& a, const auto& b) { return a.Last + 1 < b.First; };
  const bool together = std::ranges::adjacent_find(blocks, isGap) == blocks.end();
  if (together && before >= blocks[0].First && before <= blocks.back().Last + 1) return;  // they are there already
  TBlockMove move(doc, blocks, before);
  move.TakeBreaksOff(together);
  move.Order();
  move.Close();
}
