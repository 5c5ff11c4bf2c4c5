#include "editing/text/MoveKeepingPages.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <utility>

#include "document/model/PageMeasures.h"
#include "editing/DocEditing.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/Guests.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/text/PartedBreaks.h"
#include "editing/undo/ParMarks.h"

namespace {

// It begins a section because somebody wanted so, not because its pages differ from those in front.
bool BeginsPart(TDocEditing& doc, int par) {
  if (par == 0 || par > doc.GetStoryEnd(stMainText)) return false;
  const TSection* before = doc.Pars[par - 1]->GetSectionBreak();
  return before && LookAlike(doc, *before, *doc.GetSection(par));
}

// Headings stay, also those without text: who moves several chapters counts them.
bool RemoveEmptyPar(TDocEditing& doc, int par) {
  if (doc.Pars[par]->Format[ppOutlineLevel] < BodyText) return false;
  doc.DeleteText(MakeFragment(par, 0, par + 1, 0));
  return true;
}

// Where text comes to stand behind other text.
struct TSeam {
  const TSection* Ended;  // in front of it
  bool BeginsPart;
  bool Emptied = false;  // the paragraph in front holds nothing else: it was a break, or has come behind a table
  bool WasPageBreak = false;
};

bool IsEmptiedByBreak(TDocEditing& doc, int par) { return doc.IsInTable(par) || IsBreakAlone(*doc.Pars[par]); }

// The section ends with this paragraph, or with an empty one behind a table. Says how many have come.
int EndSection(TDocEditing& doc, int par, TBreakKind kind, TSeam& seam) {
  seam.Emptied = IsEmptiedByBreak(doc, par);
  const int added = doc.IsInTable(par);
  if (added) {
    InsertEmptyPar(doc, ++par);
    MarkPar(doc, par, pfAddedForOthers);
  }
  seam.WasPageBreak = IsPageBreak(*doc.Pars[par]);
  if (seam.WasPageBreak) {
    doc.DeleteText(MakeParFragment(par, 0, doc.GetParLength(par) - 1));
    kind = std::max(kind, sbNextPage);
  }
  TSection* section = NewSectionBefore(doc, par, kind);
  ReplaceEndMark(doc, par, tkSectionBreak, section->Handle());
  seam.Ended = section;
  return added;
}

void PassPageNumber(TDocEditing& doc, TSection& from, TSection& to) {
  if (from.PageNumberStart < 0 || to.PageNumberStart >= 0 || from.PageNumberFormat != to.PageNumberFormat) return;
  TSectionSettings counting = from, first = to;
  first.PageNumberStart = std::exchange(counting.PageNumberStart, -1);
  doc.SetSectionSettings(from, counting);
  doc.SetSectionSettings(to, first);
}

bool ShowSameHeaders(TDocEditing& doc, const TSection& a, const TSection& b) {
  for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
    const TField *one = a.GetShownHeader(slot), *other = b.GetShownHeader(slot);
    if (one != other && GetHeaderLook(doc, one) != GetHeaderLook(doc, other)) return false;
  }
  return true;
}

// Sections that begin a page go on doing so, also behind one that others continued on its page. So do those that have
// come behind pages unlike theirs.
class TPageBeginnings {
 public:
  // begins: paragraphs with which sections begin that go on doing so.
  TPageBeginnings(TDocEditing& doc, const std::vector<int>& begins) : doc_(doc) {
    for (size_t i = 1; i < doc.Sections.size(); i++) before_[doc.Sections[i].get()] = doc.Sections[i - 1].get();
    for (const int par : begins) {
      const TSection* before = par > 0 ? doc.Pars[par - 1]->GetSectionBreak() : nullptr;
      if (before) kinds_[doc.GetSection(par)] = TBreakKind(before->Format.BreakKind);
    }
  }
  // What begins that section is one of its own now.
  void PassOn(const TSection& section, const TSection& front) {
    if (const auto before = before_.extract(&section)) before_[&front] = before.mapped();
    if (const auto kind = kinds_.extract(&section)) kinds_[&front] = kind.mapped();
  }
  void Keep() const {
    for (size_t i = 1; i < doc_.Sections.size(); i++) {
      doc_.UpdateSectionRanges();
      const TSection &before = *doc_.Sections[i - 1], &section = *doc_.Sections[i];
      const bool isEmptyEnd = &section == doc_.Sections.back().get() && EndsBehindColumns(doc_);
      if (before.Format.BreakKind != sbContinuous || isEmptyEnd) continue;
      const auto old = before_.find(&section);
      if (old != before_.end() && old->second == &before) continue;
      const auto kind = kinds_.find(&section);
      if (kind != kinds_.end() && kind->second != sbContinuous) {
        BeginPageBehind(doc_, before.LastPar, kind->second);
      } else if (const TSection& pages = *doc_.GetPageSetupSection(before);
                 HaveOtherMeasures(pages.PageSetup, section.PageSetup) || !ShowSameHeaders(doc_, pages, section)) {
        BeginPageBehind(doc_, before.LastPar, sbNextPage);
      }
    }
  }

 private:
  TDocEditing& doc_;
  std::map<const TSection*, const TSection*> before_;
  std::map<const TSection*, TBreakKind> kinds_;
};

// The pages behind a cover begin with a number of their own, whichever chapter is the first. One that is counted apart
// from what follows keeps its number, and so does one that goes up among pages with other numbers, such as "iv".
void MoveSections(TDocEditing& doc, const TParBlock& pars, int before) {
  TSection& moved = *doc.GetSection(pars.First);
  TSection& place = *doc.GetSection(std::min(before, doc.GetStoryEnd(stMainText)));
  const bool up = before < pars.First, countsOn = !up || place.PageNumberFormat == moved.PageNumberFormat;
  if (countsOn && pars.Last < doc.GetStoryEnd(stMainText)) PassPageNumber(doc, moved, *doc.GetSection(pars.Last + 1));
  if (up && place.FirstPar == before) PassPageNumber(doc, place, moved);
  MoveParBlocks(doc, {pars}, before);
}

// The section only goes on on pages that begin with the chapter of which that paragraph begins a part.
bool GoesOnInChapter(TDocEditing& doc, const TSection& section, int par) {
  const TSection& pages = *doc.GetPageSetupSection(section);
  return &pages != &section && GetHighestLevel(doc, pages.FirstPar, par - 1) < doc.Pars[par]->Format[ppOutlineLevel];
}

// The header or footer of that paragraph's pages belongs to a single chapter, and those of the text have none.
bool FindsHeaderOfAnother(TDocEditing& doc, const TParBlock& pars, int par) {
  const TSection &own = *doc.GetSection(pars.First), &place = *doc.GetSection(par);
  const int32_t level = GetHighestLevel(doc, pars.First, pars.Last);
  if (level == BodyText || &own == &place || own.Format.ColumnCount != place.Format.ColumnCount) return false;
  TShownHeaders shown = GetShownHeaders(doc);
  for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
    const THeaderLook look = GetHeaderLook(doc, shown[&place][slot]);
    if (look.IsEmpty() || !ShowsNone(doc, own, IsFooterSlot(static_cast<int>(slot)))) continue;
    int chapters = 0;
    for (const auto& section : doc.Sections) {
      if (GetHeaderLook(doc, shown[section.get()][slot]) == look) chapters += CountChapters(doc, *section, level);
    }
    if (chapters == 1) return true;
  }
  return false;
}

// The section in whose text chapters come to stand, if it has the same pages but for the headers. Null: none does, or
// they come between sections.
TSection* FindTextAtPlace(TDocEditing& doc, const TParBlock& pars, int before, bool endsPart) {
  const int end = doc.GetStoryEnd(stMainText), par = endsPart && before > 0 ? before - 1 : std::min(before, end);
  const TSection &own = *doc.GetPageSetupSection(pars.First), &here = *doc.GetSection(par);
  const int32_t level = GetHighestLevel(doc, pars.First, pars.Last);
  const bool goesOn = here.FirstPar != before || FindTextBeforeSheet(doc, here) || GoesOnInChapter(doc, here, before);
  if (level == BodyText || (!endsPart && !goesOn)) return nullptr;
  const int first = std::min(here.Index, FindChapterBeginning(doc, par, level - 1).Index);
  for (int i = here.Index; i >= first; i--) {
    TSection& section = *doc.Sections[static_cast<size_t>(i)];
    if (DifferOnlyInHeaders(section, own))
      return FindsHeaderOfAnother(doc, pars, section.FirstPar) ? nullptr : &section;
  }
  return nullptr;
}

// Which of the sections with these paragraphs, counted from the first one, are parts of a text that begins in front of
// them. The sheets between them are none.
std::vector<int> ListPartsOfText(TDocEditing& doc, const TParBlock& pars) {
  std::vector<int> parts;
  const int first = doc.GetSection(pars.First)->Index, last = doc.GetSection(pars.Last)->Index;
  for (int i = first; i <= last; i++) {
    const TSection& section = *doc.Sections[static_cast<size_t>(i)];
    const bool isWhole = section.LastPar <= pars.Last && GetStartOfWhole(doc, section) >= TDocPos{pars.First, 0};
    const TSection* text = section.FirstPar < pars.First && !isWhole ? &section : FindTextBeforeSheet(doc, section);
    if ((text && text->FirstPar < pars.First) || section.LastPar > pars.Last ||
        GoesOnInChapter(doc, section, pars.First))
      parts.push_back(i - first);
  }
  return parts;
}

// They show the headers and footers of that section from now on.
void ShowHeadersOf(TDocEditing& doc, const TSection& model, const std::vector<TSection*>& sections) {
  TShownHeaders shown = GetShownHeaders(doc);
  std::vector<TField*> unused;
  for (TSection* section : sections) {
    std::ranges::copy_if(section->HeaderFooters, std::back_inserter(unused), std::identity());
    doc.SetSectHeaders(*section, {});
    shown[section] = shown[&model];
  }
  KeepShownHeaders(doc, std::move(shown));
  for (TField* header : unused) doc.DeleteHeaderFooter(*header);
}

// What lies in parts of sections becomes sections of its own for the way. Those that look like the text round their new
// place join it. Parts of a text that come into another one show its headers.
void MoveWithSections(TDocEditing& doc, TParBlock pars, int before, TMeeting meeting, TPageBeginnings& beginnings) {
  auto& [first, last] = pars;
  const bool endsPart = meeting == TMeeting::EndsPart;
  const bool goesBetween = meeting == TMeeting::OwnSection && before > 0;  // where that in front may lie as they do
  const TSection* text = FindTextAtPlace(doc, pars, before, endsPart || goesBetween);
  const std::vector<int> parts = text ? ListPartsOfText(doc, pars) : std::vector<int>();
  const int end = doc.GetStoryEnd(stMainText);
  const bool began = BeginsPart(doc, first) || (StandsBelowTitle(doc, first) && BeginsPart(doc, last + 1));
  TSeam front{nullptr, began || goesBetween || (!endsPart && BeginsPart(doc, before)),
              before > 0 && IsEmptiedByBreak(doc, before - 1)};
  const bool partBegins = endsPart && before > 0 && doc.Pars[before - 1]->GetSectionBreak();
  TSeam behind{nullptr, partBegins || BeginsPart(doc, before)};
  TSeam left{nullptr, began || BeginsPart(doc, last + 1)};
  if (first > 0) {
    left.Ended = doc.Pars[first - 1]->GetSectionBreak();
    left.Emptied = IsEmptiedByBreak(doc, first - 1);
  }
  TBreakKind kind = doc.GetSection(first) == doc.GetSection(last) ? sbNextPage : sbContinuous;
  for (int par = first; par < last; par++) {
    const TSection* ended = doc.Pars[par]->GetSectionBreak();
    if (ended && ended->Format.BreakKind != sbContinuous) kind = sbNextPage;
  }
  std::set<const TSection*> known;
  for (const auto& section : doc.Sections) known.insert(section.get());
  if (last < end && !doc.Pars[last]->GetSectionBreak()) {
    const TSection* ended = before > 0 && before <= end ? doc.Pars[before - 1]->GetSectionBreak() : nullptr;
    const auto began = ended ? TBreakKind(ended->Format.BreakKind) : sbContinuous;  // what will follow them
    const int added = EndSection(doc, last, std::max(kind, began), behind);
    before += before > last ? added : 0;
    last += added;
  }
  if (TSection& parted = *doc.GetSection(first); parted.FirstPar < first) {
    const int added = EndSection(doc, first - 1, kind, left);
    beginnings.PassOn(parted, *left.Ended);
    SetTitlePage(doc, parted, false);  // the title stays in front
    before += before >= first ? added : 0;
    first += added;
    last += added;
  }
  std::vector<TSection*> guests;
  for (int i = doc.GetSection(first)->Index; text && i <= doc.GetSection(last)->Index; i++) {
    TSection& sheet = *doc.Sections[static_cast<size_t>(i)];  // with the header of the text in front of it
    if (!SharePaper(doc, first, sheet.FirstPar) && ShowSameHeaders(doc, *doc.GetSection(first), sheet))
      guests.push_back(&sheet);
  }
  for (const int part : parts) {
    TSection& section = *doc.Sections[static_cast<size_t>(doc.GetSection(first)->Index + part)];
    known.erase(&section);
    if (!LookAlike(doc, section, *text)) guests.push_back(&section);
  }
  if (!guests.empty()) ShowHeadersOf(doc, *text, guests);
  MoveSections(doc, pars, before);

  int place = doc.GetPostActions().Caret.Par;
  doc.UpdateSectionRanges();
  for (size_t i = doc.Sections.size() - 1; i-- > 0;) {
    TSection &section = *doc.Sections[i], &next = *doc.Sections[i + 1];
    const int par = section.LastPar;
    const bool inFront = par + 1 == place;
    if (known.contains(&section) && !inFront && &section != left.Ended) continue;
    const TSeam& seam = inFront ? front : &section == left.Ended ? left : behind;
    if (seam.BeginsPart || next.PageNumberStart >= 0 || !LookAlike(doc, section, next)) continue;
    const bool wasPageBreak =
        (&section == left.Ended && left.WasPageBreak) || (&section == behind.Ended && behind.WasPageBreak);
    doc.JoinSections(next, section);
    if (wasPageBreak) {
      BeginWithPageBreak(doc, par);
      continue;
    }
    const bool partsTables = par > 0 && doc.IsInTable(par - 1) && doc.IsInTable(par + 1);
    if (!seam.Emptied || doc.GetParLength(par) > 1 || partsTables) continue;
    if (RemoveEmptyPar(doc, par)) place -= par < place;
  }
  doc.GetPostActions().Caret = {place, 0};
}

// That paragraph stands in columns, which are only for a part of its chapter.
bool FindsColumnsOfAnother(TDocEditing& doc, const TParBlock& pars, int par) {
  const int32_t level = GetHighestLevel(doc, pars.First, pars.Last);
  const int32_t usual = FindChapterBeginning(doc, par, level).Format.ColumnCount;
  return doc.GetSection(par)->Format.ColumnCount != usual && doc.GetSection(pars.First)->Format.ColumnCount == usual;
}

bool FindsOtherPages(TDocEditing& doc, const TParBlock& pars, int before, bool endsPart) {
  const int place = endsPart && before > 0 ? before - 1 : std::min(before, doc.GetStoryEnd(stMainText));
  return !SharePaper(doc, pars.First, place) || FindsHeaderOfAnother(doc, pars, place) ||
         FindsColumnsOfAnother(doc, pars, place);
}

// What has come to the beginning of a section, in front of so many paragraphs, becomes one like it. A first number or a
// title page that no other section has belongs to the place, headers of its own to the section.
void PartFromSection(TDocEditing& doc, TSection& section, int count, TBreakKind kind, const TSection& home) {
  const auto hasTitle = [](const auto& other) { return other->PageSetup.TitlePage == 1; };
  TSectionSettings settings = section;
  if (BeginsNumbersAlone(doc, section)) settings.PageNumberStart = -1;
  if (std::ranges::count_if(doc.Sections, hasTitle) == 1) settings.PageSetup.TitlePage = 0;
  TShownHeaders shown = GetShownHeaders(doc);
  const TDocEditing::THeaderFooters own = section.HeaderFooters;
  TSeam seam{};
  const int last = section.LastPar - count;
  EndSection(doc, last, kind, seam);
  doc.SetSectionSettings(section, settings);
  TSection& newcomer = *doc.GetSection(last);
  doc.SetSectHeaders(newcomer, {});
  doc.SetSectHeaders(section, own);
  shown[&newcomer] = shown[&section];
  KeepShownHeaders(doc, std::move(shown), {&newcomer});
  BecomeGuest(doc, newcomer, home);
}

// A heading comes to stand above the first paragraph of a section, also from the one in front, whose end it passes.
void MoveAsTitle(TDocEditing& doc, int heading, int before) {
  MoveParBlocks(doc, {{heading, heading}}, before);
  int& par = doc.GetPostActions().Caret.Par;
  if (doc.Pars[par]->GetSectionBreak() && !doc.IsInTable(par - 1)) {
    GiveBreak(doc, par, par - 1);
  } else if (par < doc.GetStoryEnd(stMainText) && IsSectionBreakAlone(*doc.Pars[par + 1])) {
    Rearrange(doc, {{par + 1, par + 1}, {par, par}});
    par++;
  }
}

// A part fills a section that only goes on on the pages of its chapter, behind columns, say. It is text of that
// chapter, whose end stays there.
void LeaveEndOfPages(TDocEditing& doc, TParBlock& pars, int& before) {
  const TSection& section = *doc.GetSection(pars.Last);
  const bool fill = section.FirstPar >= pars.First && section.LastPar == pars.Last;
  if (!fill || !GoesOnInChapter(doc, section, pars.First)) return;
  if (!LookAlike(doc, *doc.GetPageSetupSection(section), section)) return;
  if (pars.First < pars.Last && doc.GetParLength(pars.Last) == 1) {
    pars.Last--;
  } else {
    PartEndMark(doc, pars.Last);
    before += before > pars.Last;
  }
}

// Between columns and other text on the same page, text stands with what has as many columns as itself.
TMeeting MeetOnPage(TDocEditing& doc, const TParBlock& pars, int before, TMeeting meeting) {
  const TSection* front = before > 0 ? doc.Pars[before - 1]->GetSectionBreak() : nullptr;
  if (!front || front->Format.BreakKind != sbContinuous || before > doc.GetStoryEnd(stMainText)) return meeting;
  const int32_t columns = doc.GetSection(pars.First)->Format.ColumnCount;
  const bool likeFront = front->Format.ColumnCount == columns;
  if (likeFront == (doc.GetSection(before)->Format.ColumnCount == columns)) return meeting;
  return likeFront ? TMeeting::EndsPart : TMeeting::Text;
}

// A part in columns comes to the end of a chapter's pages: in front of an empty line, which ends them.
bool StandBeforeEndOfPages(TDocEditing& doc, TParBlock& pars, int& before) {
  const TSection& columns = *doc.GetSection(pars.First);
  const TSection* front = before > 0 ? doc.Pars[before - 1]->GetSectionBreak() : nullptr;
  if (!front || front->Format.BreakKind == sbContinuous) return false;
  if (columns.FirstPar < pars.First || !SharesTextEvenly(columns) || !GoesOnInChapter(doc, columns, pars.First))
    return false;
  if (IsSectionBreakAlone(*doc.Pars[before - 1])) {
    before--;
  } else {
    PartEndMark(doc, before - 1);
    if (pars.First >= before) pars = {pars.First + 1, pars.Last + 1};
  }
  return true;
}

// In the place of the empty line there.
void MoveBehindLastColumns(TDocEditing& doc, const TParBlock& pars) {
  MoveParBlocks(doc, {pars}, doc.GetStoryEnd(stMainText));
  const int line = doc.GetStoryEnd(stMainText), last = line - 1;
  if (doc.GetParLength(line) > 1 || doc.IsInTable(last) || !doc.Pars[last]->EndsWithMark(scParEnd)) return;
  const TDocPos caret = doc.GetPostActions().Caret;
  const TParFormat format = doc.Pars[last]->Format;
  doc.DeleteText(MakeFragment(last, doc.GetParLength(last) - 1, line, 0));
  doc.SetParFormat(last, format);
  doc.GetPostActions().Caret = caret;
}

void Move(TDocEditing& doc, TParBlock pars, int before, TMeeting meeting) {
  const TSection& home = GetHome(doc, *doc.GetSection(pars.First));
  LeaveAsText(doc, pars);
  LeaveEndOfPages(doc, pars, before);
  meeting = MeetOnPage(doc, pars, before, meeting);
  if (meeting == TMeeting::EndsPart && StandBeforeEndOfPages(doc, pars, before)) meeting = TMeeting::Text;
  const auto [first, last] = pars;
  const bool endsPart = meeting == TMeeting::EndsPart;
  const TSection &firstSection = *doc.GetSection(first), &lastSection = *doc.GetSection(last);
  const bool fills = firstSection.FirstPar == first && lastSection.LastPar == last;
  const bool runsOn = fills && FindTextAtPlace(doc, pars, before, endsPart) && !ListPartsOfText(doc, pars).empty();
  const bool whole = fills && !runsOn;
  if (meeting == TMeeting::Title && !whole) return MoveAsTitle(doc, first, before);
  // The only chapter of its section has the pages of that, whatever title stands in front of it.
  const bool isOnly = !fills && lastSection.LastPar == last && GetStartOfWhole(doc, firstSection) == TDocPos{first, 0};
  const bool apart =
      !whole && (runsOn || isOnly || &firstSection != &lastSection || FindsOtherPages(doc, pars, before, endsPart));
  if (whole || apart) {
    const int end = doc.GetStoryEnd(stMainText);
    std::vector<int> begins;
    if (last < end && before <= end) begins = {first, last + 1, before};  // else other text becomes the last section
    TPageBeginnings beginnings(doc, begins);
    whole ? MoveSections(doc, pars, before) : MoveWithSections(doc, pars, before, meeting, beginnings);
    return beginnings.Keep();
  }
  if (meeting == TMeeting::OwnSection) {
    TSection& next = *doc.GetSection(before);
    const int count = next.LastPar - before + 1;
    const auto kind = std::max(TBreakKind(doc.GetSection(std::max(0, before - 1))->Format.BreakKind), sbNextPage);
    MoveParBlocks(doc, {pars}, before);
    return PartFromSection(doc, next, count, kind, home);
  }
  if (before > doc.GetStoryEnd(stMainText) && EndsBehindColumns(doc)) return MoveBehindLastColumns(doc, pars);
  if (!endsPart) return MoveParBlocks(doc, {pars}, before);

  const int next = before;
  while (before > 0 && IsBreakAlone(*doc.Pars[before - 1])) before--;
  // The line below a table, on which only a break stood, goes on parting it from what follows. Chapters that end with
  // a table do without one.
  const bool isBelowTable = before > 0 && before < next && doc.IsInTable(before - 1);
  const bool isEnd = before < next && doc.Pars[before]->GetSectionBreak();
  if (isEnd &&
      (doc.GetSection(before)->FirstPar == before || (isBelowTable && doc.Pars[before]->Has(pfAddedForOthers)))) {
    MoveParBlocks(doc, {pars}, before);  // the end of the section goes back to such text as it was left by
    const TDocPos caret = doc.GetPostActions().Caret;
    DeleteEmptiedSectionEnd(doc, caret.Par + pars.Last - pars.First + 1);
    doc.GetPostActions().Caret = caret;
    return;
  }
  if (isBelowTable && !doc.IsInTable(pars.Last) && !doc.Pars[before]->Has(pfPartedBreak)) {
    if (!doc.Pars[before]->GetSectionBreak()) {
      InsertEmptyPar(doc, before);
      if (pars.First >= before) pars = {pars.First + 1, pars.Last + 1};
    }
    before++;
  }
  const TSection* ended = before > 0 ? doc.Pars[before - 1]->GetSectionBreak() : nullptr;
  if (ended) {
    PartEndMark(doc, before - 1);
    if (first >= before) pars = {first + 1, last + 1};
  }
  MoveParBlocks(doc, {pars}, before);
  if (!ended) return;
  doc.UpdateSectionRanges();  // the last paragraph takes the section's break, where it can
  const int mark = ended->LastPar;
  if (doc.GetParLength(mark) > 1 || doc.IsInTable(mark - 1) || !doc.Pars[mark - 1]->EndsWithMark(scParEnd)) return;
  GiveBreak(doc, mark, mark - 1);
  RemoveEmptyPar(doc, mark);
}

}  // namespace

bool SharePaper(TDocEditing& doc, int par, int other) {
  const TPageSetup &a = doc.GetPageSetupSection(par)->PageSetup, &b = doc.GetPageSetupSection(other)->PageSetup;
  return !HaveOtherPaper(a, b) && a.Landscape == b.Landscape;
}

void MoveKeepingPages(TDocEditing& doc, TParBlock pars, int before, TMeeting meeting) {
  if (before >= pars.First && before <= pars.Last + 1) return;
  const auto hasTitle = [](const auto& section) { return section->PageSetup.TitlePage == 1; };
  const bool isOnly = hasTitle(doc.Sections[0]) && std::ranges::count_if(doc.Sections, hasTitle) == 1;
  const bool changesFirst = pars.First == 0 || before == 0;
  const TTextAroundOthers around(doc);
  Move(doc, pars, before, meeting);
  around.Join();
  if (!changesFirst || !isOnly) return;
  // Whatever the text begins with: its first page is the title, or the one without a number.
  doc.UpdateSectionRanges();
  for (const auto& section : doc.Sections) SetTitlePage(doc, *section, section == doc.Sections[0]);
}
