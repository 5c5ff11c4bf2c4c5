// Paragraphs as wholes: joined, split at their lines, sorted, moved.
#include <algorithm>
#include <set>

#include "document/layout/Line.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/Refusals.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/tables/GoingRows.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/core/Progress.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Texts.h"
#include "platform/Nls.h"

void PartEndMark(TDocEditing& doc, int par, int32_t before) {
  const TDocPos mark{par, doc.GetParLength(par) - 1 - before};
  doc.UpdateInsertFormat(mark);
  doc.InsertText(u"\r", mark);
  if (const TStyle* style = doc.Pars[par + 1]->GetStyle(); style && style->IsHeading())
    doc.ApplyStyle(doc.GetParRange(par + 1), doc.Styles.IndexOfId(siNormal));
  TParFormat format = doc.Pars[par + 1]->Format;
  MakeBreakAlone(format);
  doc.SetParFormat(par + 1, format);
}

bool IsPageBreak(const TPar& par) {
  return par.HoldsBreak(false) && par.EndsWithMark(scParEnd) && par.OnlyBreaksBefore(par.Length() - 1);
}

namespace {

std::u16string TextOf(const TPar& par) {
  std::u16string text = par.GetText();
  text.pop_back();  // its mark
  return text;
}

bool IsBlankPar(const TPar& par) {
  const std::u16string text = TextOf(par);
  return std::all_of(text.begin(), text.end(), [](char16_t c) { return BlankChars.Contains(c); });
}

// The blanks in front of its text.
int32_t IndentLength(const TPar& par) {
  const std::u16string text = TextOf(par);
  const auto start = std::ranges::find_if_not(text, [](char16_t c) { return BlankOrTabChars.Contains(c); });
  return start == text.end() ? 0 : static_cast<int32_t>(start - text.begin());
}

bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }

// "1 250,50", written so that texts with numbers in them compare by their values: by sign, length, digits, decimals.
std::u16string ReadNumber(std::u16string_view text, size_t& at, bool negative) {
  constexpr size_t Longest = 99, Decimals = 12;
  const auto take = [&](size_t from) {
    const auto digits = text.substr(std::min(from, text.size()));
    return digits.substr(0, static_cast<size_t>(std::ranges::find_if_not(digits, IsDigit) - digits.begin()));
  };
  std::u16string whole(take(at));
  at += whole.size();
  const bool grouped = whole.size() <= 3;
  while (grouped && at < text.size() && BlankChars.Contains(text[at]) && take(at + 1).size() == 3) {
    whole += take(at + 1);
    at += 4;
  }
  const std::u16string_view decimals = at < text.size() && text[at] == u',' ? take(at + 1) : u"";
  if (!decimals.empty()) at += 1 + decimals.size();
  whole.erase(0, whole.find_first_not_of(u'0'));
  const size_t length = std::min(whole.size(), Longest);
  std::u16string key = {u'5', char16_t(u'0' + length / 10), char16_t(u'0' + length % 10)};
  key += whole;
  key += decimals.substr(0, Decimals);
  key.resize(3 + whole.size() + Decimals, u'0');
  for (char16_t& digit : key) digit = negative ? char16_t(u'0' + u'9' - digit) : digit;
  return key;
}

std::u16string MakeSortKey(std::u16string_view text) {
  std::u16string key;
  const bool negative = text.size() > 1 && (text[0] == u'-' || text[0] == u'−') && IsDigit(text[1]);
  for (size_t at = negative; at < text.size();) {
    if (IsDigit(text[at]))
      key += ReadNumber(text, at, negative && at == 1);
    else
      key += text[at++];
  }
  return key;
}

// Each paragraph with the deeper items of its list, which go along. Those in front, whose item isn't there, stay.
std::vector<std::pair<int, int>> GroupItems(const TDocEditing& doc, int from, int to) {
  const auto level = [&](int par) { return doc.Pars[par]->GetList() ? doc.Pars[par]->Format[ppListLevel] : Unset; };
  int32_t top = TAutoList::LevelCount;
  for (int par = from; par <= to; par++) {
    if (level(par) != Unset) top = std::min(top, level(par));
  }
  std::vector<std::pair<int, int>> groups;
  for (int par = from; par <= to; par++) {
    if (level(par) <= top)
      groups.emplace_back(par, par);
    else if (!groups.empty())
      groups.back().second = par;
  }
  return groups;
}

// The tag that ends a paragraph.
TContentItem EndMarkOf(const TPar& par) { return par.Content.ItemAt(par.CharToUnit(par.Length() - 1)); }

// Only a plain mark stands between it and the next one.
bool RunsOn(TDocEditing& doc, int par) {
  return par < doc.GetAreaEnd(par) && doc.Pars[par]->EndsWithMark(scParEnd) &&
         doc.IsInTable(par) == doc.IsInTable(par + 1);
}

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
void LeaveBreaks(TDocEditing& doc, std::vector<std::pair<int, int>>& blocks, int& target) {
  const auto isAlone = [&](int par) { return doc.GetParLength(par) == 1; };
  for (size_t i = blocks.size(); i-- > 0;) {
    size_t from = i;
    while (from > 0 && blocks[from - 1].second + 1 == blocks[from].first) from--;
    const int before = blocks[from].first - 1;
    int& last = blocks[i].second;
    if (target == last + 1 || before < 0) continue;
    const auto partMark = [&] {
      PartEndMark(doc, last);
      target += target > last;
      for (size_t next = i + 1; next < blocks.size(); next++)
        blocks[next] = {blocks[next].first + 1, blocks[next].second + 1};
    };
    const bool beginsPage = IsPageBreak(*doc.Pars[before]);
    if (last > blocks[i].first && IsPageBreak(*doc.Pars[last])) {
      last -=
          !beginsPage && !doc.Pars[before]->HoldsBreak(true) && doc.Pars[before + 1]->Format[ppPageBreakBefore] != 1;
    } else if (!EndSectionOfOthers(doc, before + 1, last)) {
      continue;
    } else if (beginsPage) {  // the break in front of them goes along
      if (!isAlone(last)) {
        partMark();
        last++;
      }
      ExchangeBreaks(doc, last, before);
    } else if (last > blocks[i].first && isAlone(last)) {
      last--;
    } else if (!doc.IsInTable(before)) {
      GiveBreak(doc, last, before);
    } else {
      partMark();
    }
  }

  const int last = blocks.back().second;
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
  ReplaceEndMark(doc, end, tkSectionBreak, doc.NewSectionBefore(end, kind)->Handle());
}

bool EndsBehindColumns(const TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  const TSection* before = end > 0 ? doc.Pars[end - 1]->GetSectionBreak() : nullptr;
  return before && SharesTextEvenly(*before) && doc.GetParLength(end) == 1;
}

void ReopenLastSection(TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  if (doc.GetParLength(end) > 1 || !doc.Pars[end - 1]->GetSectionBreak() || EndsBehindColumns(doc)) return;
  doc.JoinSections(*doc.GetSection(end), *doc.GetSection(end - 1));
  const TParFormat format = doc.Pars[end - 1]->Format;  // an empty heading would look like what comes up to it
  doc.DeleteText(MakeFragment(end - 1, doc.GetParLength(end - 1) - 1, end, 0));
  doc.SetParFormat(end - 1, format);
}

// How the blocks follow each other at their new place. No page break ends the text: where they come from there, the one
// in front of them goes along and comes behind them; where they go there, theirs comes in front.
std::vector<std::pair<int, int>> OrderWithPageBreak(TDocEditing& doc, std::vector<std::pair<int, int>>& blocks,
                                                    int target) {
  const int end = doc.GetStoryEnd(stMainText);
  auto& [first, last] = blocks.back();
  if (last == end && blocks.size() == 1 && first > 0 && IsPageBreak(*doc.Pars[first - 1])) {
    first--;
    return {{first + 1, last}, {first, first}};
  }
  std::vector<std::pair<int, int>> order = blocks;
  if (target > end && last > first && IsPageBreak(*doc.Pars[last]) && !IsPageBreak(*doc.Pars[end])) {
    order.back().second--;
    order.insert(order.end() - 1, {last, last});
  }
  return order;
}

// The first and the last paragraph that hold something selected, or the caret's.
std::pair<int, int> GetSelectedPars(const TDocEditing& doc) {
  const auto [start, end] = NewSelectionFragment(doc).GetBounds();
  return {start.Par, end.Offset == 0 && end.Par > start.Par ? end.Par - 1 : end.Par};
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

}  // namespace

// Blank paragraphs separate groups, and stay.
void TDocEditing::JoinParagraphs(int first, int last) {
  std::vector<TFragment> marks;
  for (int par = first; par < last; par++) {
    if (!RunsOn(*this, par) || IsBlankPar(*Pars[par]) || IsBlankPar(*Pars[par + 1])) continue;
    const std::u16string text = TextOf(*Pars[par]);
    size_t end = text.size();  // of several blanks there, nobody has seen more than one
    while (end > 1 && BlankChars.Contains(text[end - 1]) && BlankChars.Contains(text[end - 2])) end--;
    marks.push_back(MakeFragment(par, static_cast<int32_t>(end), par + 1, IndentLength(*Pars[par + 1])));
  }
  const auto join = [&](size_t, const TFragment& mark) { DeleteText(mark, dfAdjustSpaces); };
  EditPlaces(*this, ukJoinParagraphs, marks, join, nullptr, plFirst, esLetters);
  last -= static_cast<int>(marks.size());
  GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, GetParEndPos(last)});
}

void TDocEditing::SplitParagraphs(int first, int last) {
  LocateParEnd(last);
  std::vector<TFragment> starts;
  for (int par = first; par <= last; par++) {
    for (int line = Pars[par]->Has(pfDropCap) ? 2 : 1; line < Pars[par]->GetLineCount(); line++) {
      const int32_t offset = Pars[par]->Lines[line]->FirstChar;
      const bool broken = offset > 0 && Pars[par]->GetChar(offset - 1) == scLineBreak;  // whose place the mark takes
      if (offset > 0 && offset < GetParLength(par) - 1) starts.push_back(MakeParFragment(par, offset - broken, offset));
    }
  }
  if (starts.empty()) return;
  EditPlaces(*this, ukSplitParagraphs, starts, [&](size_t, const TFragment& start) {
    if (!IsFragmentEmpty(start)) DeleteText(start);
    UpdateInsertFormat(start.Start, true);
    InsertText(u"\r", start.Start, EditOptions.Flags & eoSmartSpacing ? ifAdjustSpaces : ifNone);
  });
  last += static_cast<int>(starts.size());
  SetPosBeforeParMark(GetPostActions().Caret, last);
  GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, GetParEndPos(last)});
}

// Blocks of paragraphs (first, last) that adjoin take a new order. What brackets more than one block stays round them.
void TDocEditing::Rearrange(const std::vector<std::pair<int, int>>& blocks) {
  const int from = std::min_element(blocks.begin(), blocks.end())->first;
  const int to = std::max_element(blocks.begin(), blocks.end())->second;
  // The ends of a bookmark that reaches further go with their paragraphs: they come back with them.
  const auto goesAlong = [&](const TField& field) {
    return StateFlags[sfMovingParagraphs] && field.Kind == fkBookmark &&
           (field.Start < TDocPos{from, 0} || field.End > GetParEndPos(to));
  };
  const bool sameColumns = GetSection(from) == GetSection(to);
  const TPictureColumns pictures = sameColumns ? TPictureColumns() : GetPictureColumns(*this, from, to);
  TParList pars;
  TContent opening, closing;
  UpdateFieldIndex();
  std::vector<int> shown;  // what shows now, by its new place
  for (const auto& [first, last] : blocks) {
    ReportProgress(from + pars.Count());
    for (int par = first; par <= last && !GetCollapsedRanges().empty(); par++) {
      if (GetVisibleParBefore(par) == par) shown.push_back(from + pars.Count() + par - first);
    }
    TParList copies = CopyPars(first, last);
    for (const int par : std::set{first, last}) {
      if (par != from && par != to) continue;
      TContent& kept = copies[par - first]->Content;
      kept.Clear();
      for (const TContentItem& item : Pars[par]->Content) {
        const TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
        const bool begins = field && item.Kind == tkFieldBegin, ends = field && !begins;
        const bool stays = field && !goesAlong(*field);
        const bool opens = stays && begins && field->Start == TDocPos{from, 0} && field->End.Par > last;
        const bool closes =
            stays && ends && field->End >= TDocPos{to, GetParLength(to) - 1} && field->Start.Par < first;
        (opens ? opening : closes ? closing : kept).Add(Pars[par]->Content, item.Unit, item.EndUnit() - item.Unit);
      }
    }
    pars.InsertList(pars.Count(), std::move(copies));
  }
  pars[0]->Content.Insert(0, opening);
  pars.Last()->Content.Add(closing);
  // Sorted paragraphs leave the end of their cell or section where it is.
  const bool sorting = !StateFlags[sfMovingParagraphs];
  if (const TContentItem mark = EndMarkOf(*Pars[to]); sorting && !Pars[to]->EndsWithMark(scParEnd)) {
    for (int i = 0; i < pars.Count(); i++) SetEndMark(*pars[i], tkChar, scParEnd);
    SetEndMark(*pars.Last(), mark.Kind, mark.Value);
  }
  ReplaceWithCopies(from, to, std::move(pars));
  FitPictures(*this, pictures);
  for (const int par : shown) {
    if (GetVisibleParBefore(par) != par) ExpandCollapsed(GetParRange(par));  // a collapsed heading has come before it
  }
}

// Column by column, and line by line: "cale" comes before "calé", whatever stands behind the tab.
static int CompareColumns(LCID locale, std::u16string_view a, std::u16string_view b) {
  constexpr char16_t Ends[] = {scTab, scLineBreak, 0};
  for (;;) {
    const size_t endA = std::min(a.find_first_of(Ends), a.size()), endB = std::min(b.find_first_of(Ends), b.size());
    const int order = CompareStringW(locale, 0, a.substr(0, endA), b.substr(0, endB)) - CSTR_EQUAL;
    if (order != 0 || endA == a.size() || endB == b.size())
      return order != 0 ? order : static_cast<int>(endA < a.size()) - static_cast<int>(endB < b.size());
    a.remove_prefix(endA + 1);
    b.remove_prefix(endB + 1);
  }
}

// Lists in one language have its order, others the user's.
static LCID FindLocaleToSortBy(TDocEditing& doc, int first, int last) {
  const int32_t language = doc.Pars[first]->GetPlainFormat(1)[cpLanguage];
  for (int par = first; par <= last; par++) {
    if (doc.Pars[par]->GetPlainFormat(1)[cpLanguage] != language) return UserLocale;
  }
  return language == Unset || language == NoProofing ? UserLocale : static_cast<LCID>(language);
}

bool TDocEditing::SortParagraphs(int first, int last, bool descending) {
  bool sorted = false;
  for (int from = first, to; from <= last; from = to + 1) {
    for (to = from; to < last && RunsOn(*this, to);) to++;
    if (IsNotePar(from) && Pars[from]->HasNoteMark()) from++;  // a note begins with its number
    if (to <= from) continue;
    sorted = true;
    struct TLine {
      std::u16string Key, Text;
      std::pair<int, int> Pars;
    };
    std::vector<TLine> lines;
    for (const auto& pars : GroupItems(*this, from, to)) {
      const std::u16string text = TextOf(*Pars[pars.first]);
      lines.push_back({MakeSortKey(text), text, pars});
    }
    const LCID locale = FindLocaleToSortBy(*this, from, to);
    std::stable_sort(lines.begin(), lines.end(), [&](const TLine& a, const TLine& b) {
      ReportProgress(from);
      int order = CompareColumns(locale, a.Key, b.Key);
      if (order == 0) order = CompareColumns(locale, a.Text, b.Text);
      return descending ? order > 0 : order < 0;
    });
    std::vector<std::pair<int, int>> blocks;
    for (const TLine& line : lines) blocks.push_back(line.Pars);
    if (!std::is_sorted(blocks.begin(), blocks.end())) Rearrange(blocks);
  }
  GetPostActions().Caret = {Caret.Par, 0};
  GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, GetParEndPos(last)});
  return sorted;
}

void TDocActions::JoinParagraphs() {
  const std::pair<int, int> pars = GetSelectedPars(doc_);
  Run(daJoinParagraphs, [&] { doc_.JoinParagraphs(pars.first, pars.second); });
}

void TDocActions::SplitParagraphs() {
  const std::pair<int, int> pars = GetSelectedPars(doc_);
  Run(daSplitParagraphs, [&] { doc_.SplitParagraphs(pars.first, pars.second); });
}

void TDocActions::SortParagraphs(bool descending) {
  const std::pair<int, int> pars = GetSelectedPars(doc_);
  bool sorted = false;
  Run(daSortParagraphs, [&] { sorted = doc_.SortParagraphs(pars.first, pars.second, descending); });
  if (!sorted) return;
  TCompoundFragment duplicates;
  for (int par = pars.first; par < pars.second; par++) {
    if (RunsOn(doc_, par) && TextOf(*doc_.Pars[par]) == TextOf(*doc_.Pars[par + 1])) {
      duplicates.Gather(doc_.GetParRange(par + 1));
    }
  }
  if (duplicates.IsCaretOnly()) return;
  const int answer = Host().ShowOptionalMessageBox(
      omDuplicateParagraphs,
      "La sélection actuelle contient plusieurs paragraphes au contenu identique. Voulez-vous que Veltrano sélectionne "
      "les éléments en double ?",
      bkConfirmation, bbYes | bbNo);
  if (answer != mrYes) return;
  doc_.SelectRanges(duplicates);
}

TCompoundFragment TDocEditing::GetMoveRange() {
  TCompoundFragment ranges = NewSelectionFragment(*this);
  for (TFragment& range : ranges) {
    if (range.End.Offset == 0 && range.End.Par > range.Start.Par) range.End.Par--;
    range = {GetRowRange(range.Start.Par).Start, GetRowRange(range.End.Par).End};
  }
  NormalizeSelection(ranges);
  ExtendOverFollowingCollapsed(ranges);
  return ranges;
}

// What whole sections change places with: a paragraph, a table, or a heading with its hidden text, and the break
// between.
static std::pair<int, int> FindPassedBySections(TDocEditing& doc, int first, int last, bool up) {
  const bool breakAlone = up && first > 1 && doc.GetParLength(first - 1) == 1 && !doc.IsInTable(first - 1) &&
                          doc.GetSection(first - 1)->FirstPar < first - 1;
  const int beside = up ? doc.GetVisibleParBefore(first - 1 - breakAlone) : last + 1;
  if (doc.IsInTable(beside))
    return up ? std::pair(doc.GetTable(beside).First, first - 1) : std::pair(beside, doc.GetTable(beside).Last);
  TCompoundFragment other(doc.GetParRange(beside));
  doc.ExtendOverFollowingCollapsed(other);
  return {other[0].Start.Par, up ? first - 1 : other[0].End.Par};
}

// Where the sections in front and behind look alike, what is passed goes from one to the other. For that the break in
// front goes along, or to the text that will end the section there.
static bool BreakGoesAlong(TDocEditing& doc, std::pair<int, int>& moved, std::pair<int, int>& passed, bool up) {
  if (moved.first == 0 || moved.second == doc.GetStoryEnd(stMainText)) return false;
  const int mark = moved.first - 1, newEnd = up ? passed.first - 1 : passed.second;
  const TSection &before = *doc.GetSection(mark), &behind = *doc.GetSection(moved.second + 1);
  const bool partly = up ? passed.first > before.FirstPar : passed.second < behind.LastPar;
  if (!partly || doc.IsInTable(newEnd) || doc.IsInTable(up ? passed.first : moved.second + 1)) return false;
  if (!LookAlike(doc, before, behind)) return false;
  if (doc.GetParLength(mark) > 1) {
    GiveBreak(doc, mark, newEnd);
  } else {
    moved.first--;
    passed.second -= up;
  }
  return true;
}

void TDocEditing::MoveParagraphs(bool up) {
  const TCompoundFragment ranges = GetMoveRange();
  if (const char* obstacle = FindObstacleToMoving(*this, ranges)) {
    Host().ShowMessageBox(obstacle, bkInformation, bbOk);
    return;
  }
  const int first = ranges[0].Start.Par, end = GetStoryEnd(stMainText);
  int last = ranges[0].End.Par;
  if (up ? first == 0 : last == end) return;
  if (EndSectionOfOthers(*this, first, last) && last > first && GetParLength(last) == 1) last--;  // a break alone stays
  const bool whole = GetSection(first)->FirstPar == first && GetSection(last)->LastPar == last;
  if (whole && !up && last == end - 1 && EndsBehindColumns(*this)) return;
  const bool partly = !whole && GetSection(first) != GetSection(last);
  if (whole || partly || (EndSectionOfOthers(*this, first, last) && IsInTable(first - 1))) {
    std::pair moved(first, last), passed = FindPassedBySections(*this, first, last, up);
    int place = up ? passed.first : passed.second + 1 - (last - first + 1);
    if (whole && BreakGoesAlong(*this, moved, passed, up)) {
      const TFlagScope moving(*this, {sfMovingParagraphs});
      Rearrange({up ? moved : passed, up ? passed : moved});
      place += up ? first - moved.first : 0;
    } else {
      MoveKeepingPages(*this, moved, up ? passed.first : passed.second + 1);
      place = GetPostActions().Caret.Par;
    }
    GetPostActions().Caret = {Caret.Par - first + place, Caret.Offset};
    if (HasSelection()) {
      GetPostActions().Selection = TFragment{{place, 0}, GetParEndPos(place + last - first)};
      GetPostActions().Caret = up ? TDocPos{place, 0} : GetParEndPos(place + last - first);
      StateFlags.set(sfKeepSelectionCaret);
    }
    StateFlags.set(sfScrollWithContext);
    return;
  }

  // What they change places with: a paragraph, a row, or a heading with the text hidden under it.
  const int beside = up ? GetVisibleParBefore(first - 1) : last + 1;
  TCompoundFragment other(GetRowRange(beside));
  ExtendOverFollowingCollapsed(other);
  const bool leavesBreak = EndSectionOfOthers(*this, first, last) && GetParLength(last) > 1 && !IsInTable(first - 1);
  const std::pair moved(first, last), passed(other[0].Start.Par, up ? first - 1 : other[0].End.Par);
  const auto [upper, lower] = up ? std::pair(passed, moved) : std::pair(moved, passed);
  const bool upperEndsSection = !Pars[upper.second]->EndsWithMark(scParEnd) && !(leavesBreak && !up);
  if (lower.second == end && upperEndsSection) return;  // the text ends with a paragraph
  if (leavesBreak) GiveBreak(*this, last, first - 1);
  const int shift = up ? upper.first - first : lower.second - last;
  TFragment place;
  const std::pair all = up ? std::pair(beside, moved.second) : std::pair(moved.first, beside);
  if (IsInTable(all.first) && GetTable(all.first).Last >= all.second) {
    place = MoveRows(*this, moved, up);
  } else {
    {
      const TFlagScope moving(*this, {sfMovingParagraphs});
      Rearrange({lower, upper});
    }
    const int seam = upper.first + lower.second - lower.first;
    for (const int par : {lower.second + 1, lower.second, seam + 1, seam, upper.first, upper.first - 1}) {
      if (par >= 0) NormalizeTable(par);
    }
    place = {{first + shift, 0}, GetParEndPos(std::min(last + shift, GetStoryEnd(stMainText)))};
  }

  TPostActions& after = GetPostActions();
  after.Caret = {Caret.Par + shift, Caret.Offset};
  if (HasSelection() || (place.Start.Par < Pars.Count() && IsInTable(place.Start.Par))) {
    after.Selection = place;
    after.Caret = up ? place.Start : place.End;
    StateFlags.set(sfKeepSelectionCaret);
  }
  StateFlags.set(sfScrollWithContext);
}

void GiveBreak(TDocEditing& doc, int from, int to) {
  const TContentItem mark = EndMarkOf(*doc.Pars[from]);
  ReplaceEndMark(doc, from, tkChar, scParEnd);  // first: a section has one break
  ReplaceEndMark(doc, to, mark.Kind, mark.Value);
}

bool SharesTextEvenly(const TSection& section) {
  return section.Format.ColumnCount > 1 && section.Format.BreakKind == sbContinuous;
}

void InsertEmptyPar(TDocEditing& doc, int par) {
  TParList pars;
  pars.Add(std::make_unique<TPar>(doc))->Content.AddTag(tkChar, scParEnd);
  doc.ReplacePars(par, 0, std::move(pars), stMainText);
}

// Where two tables come to touch that would then be one, in front of these paragraphs of the new order.
static std::vector<int> FindTouchingTables(TDocEditing& doc, const std::vector<std::pair<int, int>>& order, int start) {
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

void TDocEditing::MoveParBlocks(const std::vector<std::pair<int, int>>& chosen, int before) {
  const auto isGap = [](const auto& a, const auto& b) { return a.second + 1 < b.first; };
  const bool together = std::ranges::adjacent_find(chosen, isGap) == chosen.end();
  if (together && before >= chosen[0].first && before <= chosen.back().second + 1) return;  // they are there already
  const bool beginsSection = GetSection(chosen[0].first)->FirstPar == chosen[0].first;
  // The empty paragraph behind columns stays at the end.
  const bool closed = EndsBehindColumns(*this) && chosen.back().first < GetStoryEnd(stMainText);
  const int textEnd = GetStoryEnd(stMainText) - closed, chosenEnd = chosen.back().second;
  const bool exchangesLast =
      together && beginsSection && (chosenEnd >= textEnd || (before > textEnd && Pars[chosenEnd]->GetSectionBreak()));
  std::vector<std::pair<int, int>> blocks = chosen, order, behind;
  int target = before;
  if (exchangesLast && closed) {
    blocks.back().second = std::min(chosenEnd, textEnd);
    target = std::min(before, textEnd + 1);
  } else if (exchangesLast) {
    CloseLastSection(*this, chosen[0].first == 0 ? BreakKindOfFirst(*this, chosenEnd, textEnd)
                                                 : BreakKindBefore(*this, *GetSection(textEnd)));
  }
  TShownHeaders headers = GetShownHeaders(*this);
  if (exchangesLast) headers.erase(Sections.back().get());
  const bool wholeSection = beginsSection && Pars[blocks.back().second]->GetSectionBreak();
  LeaveBreaks(*this, blocks, target);
  const auto liesOutside = [&] { return target <= blocks[0].first || target > blocks.back().second + 1; };
  if (wholeSection && liesOutside() && target > 0 && IsInTable(target - 1)) {  // no table ends a section
    InsertEmptyPar(*this, target);
    for (auto& [first, last] : blocks) {
      first += first >= target;
      last += last >= target;
    }
    target++;
  }

  const std::vector<std::pair<int, int>> moved = OrderWithPageBreak(*this, blocks, target);

  const int end = GetStoryEnd(stMainText), to = std::max(blocks.back().second, target - 1);
  const int start = std::min(blocks[0].first, target);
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
  if (moved[0].first != blocks[0].first && IsPageBreak(*Pars[moved[0].first])) place++;  // which comes in front of them
  order.insert(order.end(), moved.begin(), moved.end());
  order.insert(order.end(), behind.begin(), behind.end());

  // The text ends with a paragraph.
  if (to == end && !Pars[order.back().second]->EndsWithMark(scParEnd)) PartEndMark(*this, end);
  // What is a section of its own stays one, and the text in front of its new place doesn't join it.
  const int passed = target - 1;
  if (wholeSection && liesOutside() && passed >= 0 && Pars[passed]->EndsWithMark(scParEnd)) {
    TBreakKind kind = blocks[0].first == 0 ? BreakKindOfFirst(*this, blocks.back().second, passed)
                                           : BreakKindBefore(*this, *GetSection(blocks[0].first));
    if (IsPageBreak(*Pars[passed])) {  // that of the section takes its place
      DeleteText(MakeParFragment(passed, 0, GetParLength(passed) - 1));
      kind = std::max(kind, sbNextPage);
    }
    ReplaceEndMark(*this, passed, tkSectionBreak, NewSectionBefore(passed, kind)->Handle());
  }
  std::vector<int> seams = FindTouchingTables(*this, order, start);
  {
    const TFlagScope moving(*this, {sfMovingParagraphs});
    Rearrange(order);
  }
  for (; !seams.empty(); seams.pop_back()) {
    InsertEmptyPar(*this, seams.back());
    place += seams.back() <= place;
  }
  KeepShownHeaders(*this, headers);
  if (exchangesLast) ReopenLastSection(*this);
  GetPostActions().Selection.Reset();
  GetPostActions().Caret = {place, 0};
}

void TDocEditing::SortNoteStories() {
  if (!pendingMarks_.empty()) return;
  struct TBody {
    TDocPos Reference;
    int First, Last;
  };
  for (const TStory story : {stFootnotes, stEndnotes}) {
    if (StoryCounts[story] < 2) continue;
    std::vector<TBody> bodies;
    for (const TField* note : CollectFields(GetStoryRange(story), fkNote)) {
      const TDocPos before = bodies.empty() ? TDocPos() : bodies.back().Reference;
      if (!bodies.empty()) bodies.back().Last = note->Start.Par - 1;
      bodies.push_back({note->Related ? note->Related->Start : before, note->Start.Par, GetStoryEnd(story)});
    }
    std::vector<TBody> sorted = bodies;
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const TBody& a, const TBody& b) { return a.Reference < b.Reference; });
    // Only those between the first and the last one that are out of place.
    const auto same = [](const TBody& a, const TBody& b) { return a.First == b.First; };
    const auto [from, sortedFrom] = std::mismatch(bodies.begin(), bodies.end(), sorted.begin(), same);
    if (from == bodies.end()) continue;
    const auto [to, sortedTo] = std::mismatch(bodies.rbegin(), bodies.rend(), sorted.rbegin(), same);
    TParList pars;
    for (auto body = sortedFrom; body != sortedTo.base(); ++body) {
      pars.InsertList(pars.Count(), CopyPars(body->First, body->Last));
    }
    ReplaceWithCopies(from->First, to->Last, std::move(pars));
  }
  noteOrderStale_ = false;
}
