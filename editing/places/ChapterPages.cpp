#include "editing/places/ChapterPages.h"

#include <algorithm>
#include <ranges>

#include "editing/DocEditing.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/LinesAboveChapters.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/Guests.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/undo/ParMarks.h"

namespace {

bool IsEmptyLine(const TDocEditing& doc, int par) {  // empty cells are none
  return doc.GetParLength(par) == 1 && doc.Pars[par]->EndsWithMark(scParEnd) && !doc.IsInTable(par);
}

int SkipEmptyLinesAbove(const TDocEditing& doc, int par) {
  while (par > 0 && IsEmptyLine(doc, par - 1)) par--;
  return par;
}

// The breaks between a paragraph and the text in front of it, from behind. More than one leave empty pages.
std::vector<TDocPos> ListBreaksBefore(const TDocEditing& doc, int par) {
  std::vector<TDocPos> breaks;
  for (int32_t at = 0; doc.Pars[par]->OnlyBreaksBefore(at + 1); at++) {
    if (doc.Pars[par]->GetChar(at) == scPageBreak) breaks.push_back({par, at});
  }
  for (int before = par - 1; before >= 0; before--) {
    const TSection* ended = doc.Pars[before]->GetSectionBreak();
    int32_t at = doc.GetParLength(before) - 1;
    if (ended && ended->Format.BreakKind >= sbNextPage) breaks.push_back({before, at});
    while (at > 0 && doc.Pars[before]->GetChar(at - 1) == scPageBreak) breaks.push_back({before, --at});
    if (at > 0 || doc.IsInTable(before)) break;
  }
  return breaks;
}

bool HasBreakInFormat(const TDocEditing& doc, int par) { return BeginsPageByFormat(doc, FindChapterStart(doc, par)); }

// The section that ends in front of a paragraph, with empty lines between.
const TSection* FindSectionInFront(const TDocEditing& doc, int par) {
  const int first = SkipEmptyLinesAbove(doc, par);
  return first > 0 ? doc.Pars[first - 1]->GetSectionBreak() : nullptr;
}

// Somebody gave it one, and the text doesn't only go on behind a section that has such.
bool HasOwnHeader(TDocEditing& doc, const TSection& before, const TSection& section) {
  const bool goesOn = before.Index > 0 && LookAlike(doc, *doc.Sections[static_cast<size_t>(before.Index) - 1], section);
  return DifferOnlyInHeaders(before, section) && !goesOn;
}

// The next chapter of the section, of that level at least, follows on the same page: this one begins a page only
// because the section does, and what ends there is no cover.
bool BeginsPageForOthers(TDocEditing& doc, const TSection& before, int par, int32_t level) {
  if (GetHighestLevel(doc, before) == BodyText) return false;
  const int last = doc.GetSection(par)->LastPar;
  for (int next = par + 1; next <= last; next++) {
    if (doc.Pars[next]->Format[ppOutlineLevel] <= level) return CountBreaksBefore(doc, next) == 0;
  }
  return false;
}

// Behind other pages every chapter begins one: only a move that has brought them there knows what it did before. But
// who gave it a header of its own wanted so.
TBeginning FindBeginning(TDocEditing& doc, int par) {
  const TSection *before = FindSectionInFront(doc, par), *section = doc.GetSection(par);
  const int breaks = CountBreaksBefore(doc, par);
  const bool isOnSide = before && before->Format.BreakKind > sbNextPage;  // on an odd page, say
  const bool isClear = !before || isOnSide || breaks > 1 || HasBreakInFormat(doc, par) || section->PageNumberStart >= 0;
  if (isClear) return {breaks, before != nullptr};
  const TPar& heading = *doc.Pars[par];
  const int32_t level = heading.Format[ppOutlineLevel];
  if (LookAlike(doc, *before, GetHome(doc, *section)))
    return {BeginsPageForOthers(doc, *before, par, level - 1) ? 0 : breaks, true};
  if (heading.Has(pfBeginningKnown)) return {heading.Has(pfBeganPage), heading.Has(pfBeganSection)};
  const bool hasOwnHeader = HasOwnHeader(doc, *before, *section);
  return {hasOwnHeader && BeginsPageForOthers(doc, *before, par, level) ? 0 : breaks, true, hasOwnHeader, true};
}

bool IsTurnedBehindOthers(TDocEditing& doc, int par) {
  const TSection* before = FindSectionInFront(doc, par);
  return before && !SharePaper(doc, before->LastPar, par);
}

// Where it doesn't show. Else the text says it, also when somebody has brought a chapter back by hand.
void RememberBeginning(TDocEditing& doc, int par, const TBeginning& beginning) {
  MarkPar(doc, par, 0, pfBeginning);
  const TBeginning shown = FindBeginning(doc, par);
  if (shown.IsKnown && (shown.Breaks > 0) == (beginning.Breaks > 0) && shown.Section == beginning.Section) return;
  uint32_t flags = pfBeginningKnown;
  if (beginning.Breaks > 0) flags |= pfBeganPage;
  if (beginning.Section) flags |= pfBeganSection;
  MarkPar(doc, par, flags);
}

void SetBreakInFormat(TDocEditing& doc, int par, bool value) {
  BeginPageByFormat(doc, FindChapterStart(doc, par), value);
}

void InsertPageBreak(TDocEditing& doc, int par) {
  const TSection* ended = doc.Pars[par - 1]->GetSectionBreak();
  if (ended && ended->Format.BreakKind == sbContinuous && !SharesTextEvenly(*ended))
    return doc.SetSectionBreakType(par - 1, sbNextPage);
  InsertEmptyPar(doc, par);
  BeginWithPageBreak(doc, par);
}

void SetBreaksBefore(TDocEditing& doc, int par, int wanted) {
  if (doc.IsInTable(par)) return;  // where nothing begins a page
  int missing = wanted - CountBreaksBefore(doc, par);
  for (; missing > 0; missing--) InsertPageBreak(doc, par);
  for (const TDocPos& pos : ListBreaksBefore(doc, par)) {
    if (missing == 0) break;
    if (doc.Pars[pos.Par]->GetChar(pos.Offset) != scPageBreak) continue;
    DeletePageBreak(doc, pos);
    missing++;
  }
}

// Other programs also write the break between two chapters into the format of the heading: all chapters have it then
// but the first one, and those that begin a section.
bool AllBeginPagesByFormat(const TDocEditing& doc, const std::vector<THeading>& headings, size_t except) {
  bool hasSections = false, hasBreaks = false;
  for (size_t i = 0; i < headings.size(); i++) {
    if (i == except || headings[i].Level != headings[except].Level) continue;
    const bool hasBreak = HasBreakInFormat(doc, headings[i].Par);
    if (!hasBreak && !FindSectionInFront(doc, headings[i].Par)) return false;
    (hasBreak ? hasBreaks : hasSections) = true;
  }
  return hasBreaks || !hasSections;
}

// It has come into the text, or is left there, with a chapter that began or ended a section.
void JoinSectionInFront(TDocEditing& doc, int par) {
  const TSection *before = FindSectionInFront(doc, par), *section = doc.GetSection(par);
  if (before && section->PageNumberStart < 0 && LookAlike(doc, *before, *section))
    doc.JoinSections(*doc.GetSection(par), *doc.GetSection(before->LastPar));
}

// The title has the header of whatever chapter comes to stand below it.
void JoinTitleInFront(TDocEditing& doc, int par) {
  const TSection* before = FindSectionInFront(doc, par);
  if (before && DifferOnlyInHeaders(*before, *doc.GetSection(par)))
    doc.JoinSections(*doc.GetSection(before->LastPar), *doc.GetSection(par));
}

// The section in front took the place of a page break when others came behind it.
bool EndsByMove(const TDocEditing& doc, int par) {
  const TSection* before = FindSectionInFront(doc, par);
  return before && doc.Pars[before->LastPar]->Has(pfAddedForOthers);
}

// Says where the paragraph is then.
int RemoveAddedLineInFront(TDocEditing& doc, int par) {
  const int line = par - 1;
  if (!doc.Pars[line]->Has(pfAddedForOthers) || doc.GetParLength(line) > 1 || doc.Pars[line]->GetSectionBreak() ||
      doc.IsInTable(par))
    return par;
  doc.DeleteText(MakeFragment(line, 0, par, 0));
  return line;
}

int CountEmptyLines(const TDocEditing& doc) {  // those below tables part them from other text
  int lines = 0;
  for (int par = 0, end = doc.GetStoryEnd(stMainText); par <= end; par++)
    lines += IsEmptyLine(doc, par) && (par == 0 || !doc.IsInTable(par - 1));
  return lines;
}

// For the chapter that began the text, of which nobody knows: it begins like the one that took its place, but where
// that is of another level or a sheet, no page that others of its own level don't begin.
int FindBreaksBelowTop(TDocEditing& doc, const std::vector<THeading>& now, const std::vector<int>& wanted,
                       size_t place) {
  int breaks = wanted[0];
  const bool isLikeIt = now[0].Level == now[place].Level && SharePaper(doc, now[0].Par, now[place].Par);
  for (size_t i = 1; i < wanted.size() && !isLikeIt; i++) {
    if (i != place && now[i].Level == now[place].Level) breaks = std::min(breaks, wanted[i]);
  }
  return breaks;
}

// What remains of a break in front of the last chapter.
void RemoveEmptyEnd(TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  if (end == 0 || doc.GetParLength(end) > 1 || doc.IsInTable(end - 1) || !doc.Pars[end - 1]->EndsWithMark(scParEnd))
    return;
  const TParFormat format = doc.Pars[end - 1]->Format;
  doc.DeleteText(MakeFragment(end - 1, doc.GetParLength(end - 1) - 1, end, 0));
  doc.SetParFormat(end - 1, format);
}

}  // namespace

int CountBreaksBefore(const TDocEditing& doc, int par) {
  return std::max(static_cast<int>(ListBreaksBefore(doc, par).size()), int{HasBreakInFormat(doc, par)});
}

bool BeginsPage(const TDocEditing& doc, int par) { return CountBreaksBefore(doc, par) > 0; }

bool BeginsText(const TDocEditing& doc, int par) { return SkipEmptyLinesAbove(doc, par) == 0; }

bool StandsBelowTitle(TDocEditing& doc, int par) {
  const int first = doc.GetSection(par)->FirstPar;
  return first < par && doc.Pars[par]->Format[ppOutlineLevel] < BodyText &&
         GetHighestLevel(doc, first, par - 1) == BodyText && !BeginsPage(doc, par);
}

bool FollowCover(TDocEditing& doc, const std::vector<THeading>& headings) {
  if (headings.empty() || BeginsText(doc, headings[0].Par) || FindBeginning(doc, headings[0].Par).Breaks == 0)
    return false;
  return std::any_of(headings.begin() + 1, headings.end(), [&](const THeading& other) {
    return other.Level <= headings[0].Level && other.Par <= doc.GetStoryEnd(stMainText) &&
           FindBeginning(doc, other.Par).Breaks == 0;
  });
}

bool BeginsSectionAsChapter(TDocEditing& doc, int par) {
  const int32_t level = doc.Pars[par]->Format[ppOutlineLevel];
  const auto holdsChapter = [&](int first, int last) {
    for (int at = first; at <= last; at++) {
      if (doc.Pars[at]->Format[ppOutlineLevel] <= level) return true;
    }
    return false;
  };
  if (level == BodyText || FindTextBeforeSheet(doc, *doc.GetSection(par))) return false;
  if (par > 0 && holdsChapter(doc.GetSection(par - 1)->FirstPar, par - 1)) return true;
  const TSection* last = doc.GetSection(par);  // perhaps the title above the columns of a chapter
  const int end = doc.GetStoryEnd(stMainText);
  while (last->LastPar < end && !BeginsPage(doc, last->LastPar + 1))
    last = doc.Sections[static_cast<size_t>(last->Index) + 1].get();
  int next = last->LastPar + 1;
  if (holdsChapter(par + 1, next - 1)) return false;
  if (par > 0) return true;
  if (next <= end && holdsChapter(next, next)) return true;
  while (next <= end && !holdsChapter(next, next)) next++;  // behind its sheets
  if (next > end) return false;
  const bool hasHeader = doc.GetSection(par)->HeaderFooters != TDocEditing::THeaderFooters();
  if (hasHeader && !FindTextBeforeSheet(doc, *doc.GetSection(next))) return true;  // which has another
  const TBeginning beginning = FindBeginning(doc, next);
  return beginning.Section && beginning.IsKnown;
}

int CountChapters(const TDocEditing& doc, const TSection& section, int32_t level) {
  int count = 0;
  for (int par = section.FirstPar; par <= section.LastPar; par++)
    count += doc.Pars[par]->Format[ppOutlineLevel] <= level;
  return count;
}

int GetHighestLevel(const TDocModel& text, int first, int last) {
  int level = BodyText;
  for (int par = first; par <= last; par++) level = std::min(level, text.Pars[par]->Format[ppOutlineLevel]);
  return level;
}

int GetHighestLevel(const TDocModel& text, const TSection& section) {
  return GetHighestLevel(text, section.FirstPar, section.LastPar);
}

bool IsEmptySection(TDocEditing& doc, const TSection& section) {
  const bool isLast = &section == doc.Sections.back().get();
  if (doc.Sections.size() == 1 || doc.GetPageSetupSection(section) != &section) return false;
  if (!isLast && section.Format.BreakKind == sbContinuous) return false;
  const auto pars = std::views::iota(section.FirstPar, section.LastPar + 1);
  return std::ranges::all_of(pars, [&](int par) { return doc.GetParLength(par) == 1 && !doc.IsInTable(par); });
}

bool IsPrepared(TDocEditing& doc, const TSection& section) {
  return section.Index == 0 || !LookAlike(doc, *doc.Sections[static_cast<size_t>(section.Index) - 1], section);
}

const TSection& FindChapterBeginning(TDocModel& doc, int par, int32_t level) {
  int title = level < BodyText ? par : -1;
  while (title >= 0 && doc.Pars[title]->Format[ppOutlineLevel] > level) title--;
  return *doc.GetSection(title >= 0 ? title : par);
}

TFragment WithoutBreakBehind(const TDocEditing& doc, TFragment chapters) {
  const int par = chapters.Start.Par, end = chapters.End.Par;
  if (end >= doc.GetStoryEnd(stMainText) || BeginsText(doc, par) || BeginsPage(doc, par)) return chapters;
  const TSection* ended = doc.Pars[end]->GetSectionBreak();
  if (ended && par <= ended->FirstPar) return chapters;  // a whole section, whose pages come with its end
  for (const TDocPos& pos : ListBreaksBefore(doc, end + 1)) {
    if (pos.Par <= end) chapters.End = pos.Offset > 0 ? pos : doc.GetParEndPos(pos.Par - 1);
  }
  return chapters;
}

TChapterPages::TChapterPages(TDocEditing& doc, const std::vector<THeading>& headings, int behind)
    : doc_(doc), emptyLines_(CountEmptyLines(doc)) {
  if (const int end = doc.GetStoryEnd(stMainText); behind <= end) {
    parsBehind_ = end - behind;
    breaksBehind_ = CountBreaksBefore(doc, behind);
  }
  for (const THeading& heading : headings) {
    if (heading.Par > doc.GetStoryEnd(stMainText)) break;
    if (beginnings_.empty() && BeginsText(doc, heading.Par)) first_ = 0;
    beginnings_.push_back(FindBeginning(doc, heading.Par));
    beginnings_.back().Level = heading.Level;
    beginnings_.back().Began = BeginsPage(doc, heading.Par);
    const TSection& section = *doc.GetSection(heading.Par);
    if (FindSectionInFront(doc, heading.Par) || (&heading == headings.data() && section.Index == 0))
      beginnings_.back().Side = std::max(FindSectionBeginning(doc, section), sbNextPage);
    beginnings_.back().WithParts &= &heading != &headings.back() && (&heading + 1)->Level > heading.Level;
  }
  if (beginnings_.empty()) return;
  const auto hasBreak = [&](const THeading& one) { return HasBreakInFormat(doc, one.Par); };
  const auto followsBreak = [&](const THeading& one) {
    const std::vector<TDocPos> breaks = ListBreaksBefore(doc, one.Par);
    return !breaks.empty() && doc.Pars[breaks[0].Par]->GetChar(breaks[0].Offset) == scPageBreak;
  };
  inFormat_ = std::ranges::any_of(headings, hasBreak) && std::ranges::none_of(headings, followsBreak);
  const bool isTurned = IsTurnedBehindOthers(doc, headings[0].Par);  // what is remembered there is said of the cover
  if (isTurned) {
    beginnings_[0].Breaks = std::max(1, beginnings_[0].Breaks);
    beginnings_[0].IsKnown = false;
  }
  BeginLikeOthers(headings);
  isBelowTitle_ = first_ != 0 && beginnings_[0].Breaks == 0 && doc.GetSection(headings[0].Par)->Index == 0;
  if (isBelowTitle_) first_ = 0;
  // The text's first section is one of its own when its end was wanted, the last one when its beginning was.
  std::vector<bool> wanted;
  for (size_t i = 0; i < beginnings_.size(); i++) {
    if (FindSectionInFront(doc, headings[i].Par)) wanted.push_back(beginnings_[i].Section);
  }
  if (wanted.empty()) wanted.push_back(false);
  if (first_ == 0) beginnings_[0].Section = wanted.front();
  beginnings_.push_back({0, wanted.back()});
  if (FollowCover(doc, headings)) {
    breaksOfCover_ = CountBreaksBefore(doc, headings[0].Par);
    if (!isTurned) beginnings_[0].Breaks = 0;
    first_ = 0;
  }
}

// Those of which nobody knows. The first one, perhaps below the title of the text, doesn't say where others begin a
// page, nor do pages that lie otherwise.
void TChapterPages::BeginLikeOthers(const std::vector<THeading>& headings) {
  for (size_t i = 0; i < beginnings_.size(); i++) {
    if (beginnings_[i].IsKnown) continue;
    for (size_t other = 1; other < beginnings_.size(); other++) {
      const TBeginning& known = beginnings_[other];
      if (headings[other].Level != headings[i].Level || !known.IsKnown) continue;
      beginnings_[i].Section &= known.Section;
      if (SharePaper(doc_, headings[i].Par, headings[other].Par))
        beginnings_[i].Breaks = std::min(beginnings_[i].Breaks, known.Breaks);
    }
  }
}

void TChapterPages::BeginLikeMost(int heading, bool isParted) {
  if (heading >= ssize(beginnings_) - 1) return;
  const bool ranOn = !At(heading).Section && At(heading).IsKnown;
  if (!At(heading).Began && !(isParted && ranOn)) return;
  const auto isOther = [&](const TBeginning& one) { return one.Level == At(heading).Level; };
  int most = 0;  // not counting the first one
  for (const TBeginning& one : beginnings_ | std::views::filter(isOther) | std::views::drop(1))
    most += one.Breaks > 0 ? 1 : -1;
  if (most > 0) At(heading).Breaks = std::max(1, At(heading).Breaks);
}

void TChapterPages::Keep(const std::vector<int>& order, bool withSections) const {
  if (withSections && CountEmptyLines(doc_) > emptyLines_) RemoveEmptyEnd(doc_);
  const int behind = doc_.GetStoryEnd(stMainText) - parsBehind_;
  if (parsBehind_ >= 0 && !BeginsText(doc_, behind)) SetBreaksBefore(doc_, behind, breaksBehind_);
  const std::vector<THeading> now = ListHeadings(doc_);
  if (now.size() != order.size() || now.empty()) return;
  // Where no other chapter begins a section, the one behind a cover is that of all of them: no chapter takes it along.
  const bool hasSections = std::ranges::any_of(beginnings_ | std::views::drop(1), &TBeginning::Section);
  std::vector<int> wanted;
  for (size_t i = 0; i < order.size(); i++) {
    if (order[i] >= ssize(beginnings_) - 1) continue;
    const TBeginning& beginning = beginnings_[static_cast<size_t>(order[i])];
    const bool leavesParts = beginning.WithParts && (i + 1 == now.size() || now[i + 1].Level <= now[i].Level);
    wanted.push_back(leavesParts ? 0 : beginning.Breaks);  // the page goes on beginning with them
    // A title that comes above the parts that begin a section begins it for them.
    const bool getsTitle = i > 0 && order[i - 1] + 1 != order[i] && now[i - 1].Level < now[i].Level;
    if (getsTitle && beginning.Section && wanted.size() > 1)
      wanted.end()[-2] = std::max(wanted.end()[-2], std::exchange(wanted.back(), 0));
  }
  // The one that began the text and the one that now does change parts.
  const auto first = std::ranges::find(order, first_);
  const bool hasNewFirst = first != order.end() && first != order.begin();
  if (hasNewFirst && (isBelowTitle_ || breaksOfCover_ > 0 || BeginsText(doc_, now[0].Par))) {
    const auto place = static_cast<size_t>(first - order.begin());
    int& breaks = wanted[place];
    if (breaks == 0 && HasBreakInFormat(doc_, now[0].Par)) SetBreakInFormat(doc_, now[0].Par, false);
    if (breaks == 0) breaks = FindBreaksBelowTop(doc_, now, wanted, place);
    if (isBelowTitle_ && now[0].Level >= now[place].Level) wanted[0] = 0;
  }
  for (size_t i = 0; i < wanted.size(); i++) {
    if (const auto known = known_.find(order[i]); known != known_.end()) wanted[i] = known->second;
  }
  if (!wanted.empty()) wanted[0] = std::max(wanted[0], breaksOfCover_);
  for (size_t i = wanted.size(); i-- > 0;) {
    int par = now[i].Par;
    if (BeginsText(doc_, par)) {
      if (!withSections) SetBreaksBefore(doc_, par, 0);
      continue;
    }
    const bool beginsSection = beginnings_[static_cast<size_t>(order[i])].Section;
    const size_t next = i == 0 ? 0 : static_cast<size_t>(order[i - 1]) + 1;  // of what stands in front
    // A part that is known to begin no section goes on in that of its chapter, which now ends behind it.
    const bool endsBehind = i > 0 && beginnings_[static_cast<size_t>(order[i])].IsKnown && i + 1 < now.size() &&
                            order[i + 1] == static_cast<int>(next) && now[i].Level > now[i + 1].Level &&
                            FindSectionInFront(doc_, now[i + 1].Par);
    const bool endsSection =
        (beginnings_[next].Section && !endsBehind) || (i == 0 && breaksOfCover_ > 0 && !EndsByMove(doc_, par));
    if (i == 0 && hasNewFirst && isBelowTitle_)
      JoinTitleInFront(doc_, par);
    else if (withSections && !beginsSection && !endsSection)
      JoinSectionInFront(doc_, par);
    if (!withSections && !inFormat_ && FindSectionInFront(doc_, par)) continue;
    par = RemoveAddedLineInFront(doc_, par);
    if (HasBreakInFormat(doc_, par) ? wanted[i] == 0 : inFormat_ && wanted[i] == 1 && !BeginsPage(doc_, par))
      SetBreakInFormat(doc_, par, wanted[i] > 0);
    else
      SetBreaksBefore(doc_, par, wanted[i]);
  }
  if (!withSections) return;
  const std::vector<THeading> after = ListHeadings(doc_);  // each stands behind its new pages
  for (size_t i = 0; i < std::min(wanted.size(), after.size()); i++) {
    if (BeginsText(doc_, after[i].Par)) continue;
    const bool beginsSection = beginnings_[static_cast<size_t>(order[i])].Section;
    const bool tellsOfCover = i == 0 && IsTurnedBehindOthers(doc_, after[i].Par);
    RememberBeginning(doc_, after[i].Par, {tellsOfCover ? breaksOfCover_ : wanted[i], beginsSection && hasSections});
  }
  KeepSides(order);
}

// The break in front of a section stays behind when that goes.
void TChapterPages::KeepSides(const std::vector<int>& order) const {
  const std::vector<THeading> now = ListHeadings(doc_);
  for (size_t i = 0; i < now.size() && now.size() == order.size(); i++) {
    const TSection* before = FindSectionInFront(doc_, now[i].Par);
    if (!before || order[i] >= ssize(beginnings_) - 1 || before->Format.BreakKind == sbContinuous) continue;
    const TBreakKind side = beginnings_[static_cast<size_t>(order[i])].Side;
    if (before->Format.BreakKind != side) doc_.SetSectionBreakType(before->LastPar, side);
  }
}

namespace {

std::vector<THeading> ListChapters(TDocEditing& doc) {
  std::vector<THeading> headings = ListHeadings(doc);
  std::erase_if(headings, [end = doc.GetStoryEnd(stMainText)](const THeading& one) { return one.Par > end; });
  return headings;
}

// No text stands between a place and a paragraph further down, nor the edge of a table.
bool IsFollowedBy(const TDocEditing& doc, TDocPos pos, int par) {
  constexpr char16_t Blank[] = {scParEnd, scSectionBreak, scPageBreak, scColumnBreak, u' ', 0};
  if (doc.IsInTable(pos.Par) || (par <= doc.GetStoryEnd(stMainText) && doc.IsInTable(par))) return false;
  for (; pos.Par < par; pos = {pos.Par + 1, 0}) {
    const std::u16string text = doc.Pars[pos.Par]->GetText();
    if (text.find_first_not_of(Blank, static_cast<size_t>(pos.Offset)) != text.npos) return false;
  }
  return true;
}

}  // namespace

TChapterBehind::TChapterBehind(TDocEditing& doc, const TFragment& going) : doc_(doc) {
  const auto& [start, end] = going;
  const int32_t level = doc.Pars[FindTitle(doc, start.Par)]->Format[ppOutlineLevel];
  if (level == BodyText || start.Offset > 0 || doc.GetStory(start.Par) != stMainText) return;
  const std::vector<THeading> chapters = ListChapters(doc);
  const auto next =
      std::ranges::find_if(chapters, [&](const THeading& one) { return one.Par >= end.Par + (end.Offset > 0); });
  if (next == chapters.end() || next->Level > level || !IsFollowedBy(doc, end, next->Par)) return;
  if (next->Level == level && FindSectionInFront(doc, next->Par)) return;  // perhaps it begins a page only for that
  count_ = static_cast<size_t>(chapters.end() - next);
  least_ = CountBreaksBefore(doc, next->Par);
  most_ = std::max(least_, CountBreaksBefore(doc, start.Par));
}

void TChapterBehind::Begin() const {
  const std::vector<THeading> chapters = ListChapters(doc_);
  if (count_ == 0 || chapters.size() < count_) return;
  const int par = chapters[chapters.size() - count_].Par;
  const bool beginsText = IsFollowedBy(doc_, {0, 0}, par);
  SetBreaksBefore(doc_, par, beginsText ? 0 : std::clamp(CountBreaksBefore(doc_, par), least_, most_));
}

TChaptersAround::TChaptersAround(TDocEditing& doc, const TFragment& place, int level) : doc_(doc), level_(level) {
  const std::vector<THeading> chapters = ListChapters(doc);
  const auto isInFront = [&](const THeading& one) {
    return one.Par < place.Start.Par ||
           (one.Par == place.Start.Par && !doc.Pars[one.Par]->OnlyBreaksBefore(place.Start.Offset));
  };
  const auto isBehind = [&](const THeading& one) {
    return one.Par > place.End.Par ||
           (one.Par == place.End.Par && doc.Pars[one.Par]->OnlyBreaksBefore(place.End.Offset));
  };
  before_ = static_cast<size_t>(std::ranges::count_if(chapters, isInFront));
  behind_ = static_cast<size_t>(std::ranges::count_if(chapters, isBehind));
  const int next = behind_ > 0 ? chapters[chapters.size() - behind_].Par : doc.GetStoryEnd(stMainText) + 1;
  const auto first = std::ranges::find(chapters, level, &THeading::Level);
  if (first == chapters.end()) return;
  const bool isFollowed = IsFollowedBy(doc, place.End, next);
  if (!isFollowed && before_ > 0 && IsFollowedBy(doc, {chapters[before_ - 1].Par + 1, 0}, place.Start.Par)) return;
  partsText_ = !isFollowed || (behind_ > 0 && chapters[chapters.size() - behind_].Level > level);
  std::vector<THeading> others = chapters;
  std::erase_if(others, [&](const THeading& one) { return one.Level != level || one == *first; });
  const auto isBehindSheet = [&](const THeading& one) {
    const TSection& section = *doc.GetSection(one.Par);
    return one.Par == section.FirstPar && FindTextBeforeSheet(doc, section);
  };
  isBelowTitle_ = before_ == 0 && behind_ > 0 && CountBreaksBefore(doc, next) == 0;
  runsOn_ = behind_ > 0 && FindSectionInFront(doc, next) && CountBreaksBefore(doc, next) == 0;
  // Behind a sheet a chapter has to begin a page: one says nothing of the others. Nor does a section with other pages,
  // where some begin none.
  const bool allBegin = !others.empty() && (others.size() > 1 || !isBehindSheet(others[0]));
  int pages = 0, none = 0;
  for (const THeading& one : others) {
    none += !BeginsPage(doc, one.Par);
    pages += BeginsPage(doc, one.Par) && !isBehindSheet(one) && FindBeginning(doc, one.Par).IsKnown;
  }
  beginPages_ = none == 0 ? allBegin : pages > none;
  const bool ranOn = none > 0 && next > first->Par;
  if (behind_ > 0) breaksBehind_ = std::max(ranOn ? 0 : 1, CountBreaksBefore(doc, next));
  inFormat_ = beginPages_ && AllBeginPagesByFormat(doc, chapters, static_cast<size_t>(first - chapters.begin()));
}

void TChaptersAround::BeginPages(bool areFromHere) const {
  if (!beginPages_) return;
  const std::vector<THeading> now = ListChapters(doc_);
  if (now.size() <= before_ + behind_) return;
  // A section says how it begins. But one that ends on its page with what has come doesn't speak for the text behind.
  if (const THeading* next = behind_ > 0 && !partsText_ ? &now[now.size() - behind_] : nullptr;
      next && next->Level <= level_) {
    const TSection* ended = FindSectionInFront(doc_, next->Par);
    if (!ended || (!runsOn_ && ended->Format.BreakKind == sbContinuous)) SetBreaks(next->Par, breaksBehind_);
  }
  for (size_t i = now.size() - behind_; --i > before_ && !areFromHere;) {
    if (now[i].Level == level_ && !FindSectionInFront(doc_, now[i].Par))
      SetBreaks(now[i].Par, std::max(1, CountBreaksBefore(doc_, now[i].Par)));
  }
  const int first = now[before_].Par;
  const TSection* before = FindSectionInFront(doc_, first);  // perhaps its title only came above columns
  if (!before || (partsText_ && before->Format.BreakKind == sbContinuous))
    SetBreaks(first, isBelowTitle_ || BeginsText(doc_, first) ? 0 : std::max(1, CountBreaksBefore(doc_, first)));
}

void TChaptersAround::SetBreaks(int par, int wanted) const {
  if (doc_.IsInTable(par) || CountBreaksBefore(doc_, par) == wanted) return;
  if (inFormat_ && wanted > 0) return SetBreakInFormat(doc_, par, true);
  const int pars = doc_.Pars.Count();
  {
    const TCaretScope stays(doc_);
    SetBreaksBefore(doc_, par, wanted);
  }
  const auto goAlong = [&](TDocPos& pos) {
    if (pos.Par >= par) pos.Par += doc_.Pars.Count() - pars;
    pos.Offset = std::min(pos.Offset, doc_.GetParLength(pos.Par) - 1);
  };
  TPostActions& asked = doc_.GetPostActions();
  goAlong(doc_.Caret);
  goAlong(asked.Caret);
  for (TFragment& range : asked.Selection) goAlong(range.End);  // the breaks belong to what has come
}
