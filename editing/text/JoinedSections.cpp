/*
 * Decides what becomes of sections when text that holds section breaks is copied or deleted, and
 * which sections are really one text that foreign pages have parted. The range functions trim or
 * widen a range so that a break goes along with a whole section and otherwise stays.
 * TJoinedSections works in two steps: its constructor reads sections and text while the range is
 * still there, and Join later writes the collected settings, headers and page beginnings to the
 * section that remains. Inside it, TTextAroundOthers likewise notes which neighbours already look
 * alike, so that its own Join merges just those that have come to do so. Much of this reads
 * FirstPar and LastPar, so UpdateSectionRanges has to run after paragraphs or sections have
 * changed.
 */
#include "editing/text/JoinedSections.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <string>

#include "document/model/PageMeasures.h"
#include "document/model/StateFlags.h"
#include "editing/DocEditing.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/Guests.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/text/PartedPars.h"
#include "editing/undo/Memory.h"
#include "editing/undo/ValueStep.h"

namespace {

// Whether nothing but paragraph marks is left of the section behind this position. Lengths count
// the mark: in a paragraph of length 4 the position must be at offset 3, and the paragraphs after
// it may have a length of 1 at most.
bool LeavesNothing(const TDocEditing& doc, const TSection& section, const TDocPos& from) {
  if (from.Offset != doc.GetParLength(from.Par) - 1) return false;
  for (int par = from.Par + 1; par <= section.LastPar; par++) {
    if (doc.GetParLength(par) > 1) return false;
  }
  return true;
}

// The flag sits on the paragraph that ends the section, so LastPar must be up to date.
bool EndsForOthers(const TDocEditing& doc, const TSection& section) {
  return doc.Pars[section.LastPar]->Has(pfEndsForOthers);
}

// A chapter runs on behind a sheet: the section in which it stood before that. Null: none does.
const TSection* FindChapterBeforeSheet(TDocEditing& doc, const TSection& section) {
  const TSection* text = FindTextBeforeSheet(doc, section);
  if (!text) return nullptr;  // also where the text ends with a break, and no paragraph follows
  // A smaller number is a higher level, and body text lies below all headings. If the text has a
  // heading of level 1 and this section begins with body text, the chapter runs on; if the section
  // begins with level 1 too, 1 < 1 fails and it is a chapter of its own.
  const int32_t level = doc.Pars[section.FirstPar]->Format[ppOutlineLevel];
  return GetHighestLevel(doc, *text) < level ? text : nullptr;
}

// Chapters go, and only their sheets part the text in front of them from that behind.
bool GoWithTheirSheets(TDocEditing& doc, const TDocPos& start, int last) {
  // Reads the paragraph behind the last one, so the caller must have checked that last is not the
  // end of the main text.
  const TSection &text = *doc.GetSection(start.Par), &next = *doc.GetSection(last + 1);
  const bool isChapter = start.Offset == 0 && doc.Pars[start.Par]->Format[ppOutlineLevel] < BodyText;
  return isChapter && next.PageNumberStart < 0 && AreOneText(doc, text, next);
}

// The nearest section like this one, whose text others have parted from its own. Null: nobody has, or who has come
// looks like it, too.
const TSection* FindOtherPart(TDocEditing& doc, const TSection& section) {
  if (const TSection* before = FindChapterBeforeSheet(doc, section)) return before;
  // Two further on, because one sheet lies between this section and the part behind it.
  const size_t next = static_cast<size_t>(section.Index) + 2;
  if (next < doc.Sections.size() && FindChapterBeforeSheet(doc, *doc.Sections[next]) == &section)
    return doc.Sections[next].get();
  const auto endsForOthers = [&](const auto& each) { return EndsForOthers(doc, *each); };
  if (doc.StateFlags[sfClipNotesDoc] || std::ranges::none_of(doc.Sections, endsForOthers)) return nullptr;
  const auto isOther = [&](const auto& each) { return !LookAlike(doc, *each, section); };
  const auto here = doc.Sections.begin() + section.Index, end = doc.Sections.end();
  // Searches backwards for the nearest section that looks like this one. If base() is still here,
  // that is the direct neighbour, and nothing parts the two. With sections A, X, A and this one at
  // index 2, the search stops at 0 and base() is 1, so there is something between.
  const auto before = std::find_if_not(std::make_reverse_iterator(here), doc.Sections.rend(), isOther);
  if (before != doc.Sections.rend() && before.base() != here && endsForOthers(*before)) return before->get();
  // The same forwards, but here it is this section's own end that must have been made for others.
  const auto behind = std::find_if_not(here + 1, end, isOther);
  return behind != end && behind != here + 1 && endsForOthers(*here) ? behind->get() : nullptr;
}

}  // namespace

// True for the first and last of A, B, A, but not for A, A: two alike neighbours anywhere between
// them mean that a break divides the text itself. A section is one text with itself, as long as it
// looks like itself to LookAlike.
bool AreOneText(TDocEditing& doc, const TSection& section, const TSection& other) {
  if (!LookAlike(doc, section, other)) return false;
  const auto [first, last] = std::minmax(section.Index, other.Index);
  const auto begin = doc.Sections.begin() + first, end = doc.Sections.begin() + last + 1;
  const auto lookAlike = [&](const auto& one, const auto& next) { return LookAlike(doc, *one, *next); };
  return std::adjacent_find(begin, end, lookAlike) == end;
}

// On an odd page, say, which somebody wanted.
static bool BeginsOnSide(const TDocEditing& doc, const TSection& section) {
  // A break's kind is stored with the section it ends, so how this one begins is found in the
  // section in front. The comparison relies on the order of the enum, with the kinds that choose a
  // side above sbNextPage.
  return section.Index > 0 && doc.Sections[static_cast<size_t>(section.Index) - 1]->Format.BreakKind > sbNextPage;
}

// Looks for the section that this one continues when foreign pages lie between. The search stops
// at the nearest earlier section that has the same pages, and gives up if that one has other
// headers; it does not look further back.
const TSection* FindTextBeforeSheet(TDocEditing& doc, const TSection& section) {
  if (section.FirstPar > section.LastPar || BeginsOnSide(doc, section)) return nullptr;
  const auto here = std::make_reverse_iterator(doc.Sections.begin() + section.Index);
  const auto hasItsPages = [&](const auto& each) { return DifferOnlyInHeaders(*each, section); };
  const auto found = std::find_if(here, doc.Sections.rend(), hasItsPages);
  // Found at once means the direct neighbour, with no sheet between the two.
  if (found == here || found == doc.Sections.rend() || !LookAlike(doc, **found, section)) return nullptr;
  const TSection& text = **found;
  const auto isSheet = [&](const auto& each) {  // and no columns on the same pages
    return HaveOtherMeasures(GetPagesOf(doc, *each), GetPagesOf(doc, section));
  };
  if (std::none_of(here, found, isSheet)) return nullptr;
  const auto follows = [&](const auto& each, const auto& next) { return LookAlike(doc, *each, *next); };
  if (std::ranges::adjacent_find(doc.Sections, follows) != doc.Sections.end()) return nullptr;  // each chapter is one
  const int32_t level = std::min(GetHighestLevel(doc, text), GetHighestLevel(doc, section));
  // The text around must hold a higher heading than what lies between. With level 1 in the text
  // and level 2 on the sheet, 1 < 2 holds and the sheet belongs to the chapter; with level 1 on
  // both, the sheet is a chapter of its own and parts nothing.
  return level < GetHighestLevel(doc, text.LastPar + 1, section.FirstPar - 1) ? &text : nullptr;
}

// No header says whose text it is, and sheets part it from text that stays.
static bool GoesOnWithoutHeaders(TDocEditing& doc, const TSection& section, const TFragment& range) {
  const TSection* text = FindTextBeforeSheet(doc, section);
  const auto goesOn = [&](const auto& each) {
    return range.End < TDocPos{each->LastPar, 0} && FindTextBeforeSheet(doc, *each) == &section;
  };
  // If there is text in front of the sheet, the range must begin behind that text's first
  // position, so that some of it stays. Only the first section looks the other way, for a
  // continuation whose last paragraph the range does not reach.
  const bool leavesText = text                 ? range.Start > TDocPos{text->FirstPar, 0}
                          : section.Index == 0 ? std::ranges::any_of(doc.Sections, goesOn)
                                               : false;
  return leavesText && ShowsNone(doc, section, false) && ShowsNone(doc, section, true);
}

// Whether the range takes only a piece of a text that stretches over several sections.
// WithoutSectionEnd then does not count a copy as a whole section, and the break is left out.
bool IsPartOfText(TDocEditing& doc, const TSection& section, const TFragment& range) {
  const bool isAlone = range.Start.Par >= section.FirstPar && range.End <= TDocPos{section.LastPar + 1, 0};
  if (isAlone && &GetHome(doc, section) != &section) return true;
  if (GoesOnWithoutHeaders(doc, section, range)) return true;
  const TSection* other = FindOtherPart(doc, section);
  if (!other) return false;
  const TDocPos start =
      FindChapterBeforeSheet(doc, *other) ? TDocPos{other->FirstPar, 0} : GetStartOfWhole(doc, *other);
  // Something of the other part stays outside the range. If that part has paragraphs 10 to 14, a
  // range from 12 on begins too late and one that ends in 13 stops too early, while one from the
  // start of 10 to the start of 14 takes it whole.
  return range.Start > start || range.End < TDocPos{other->LastPar, 0};
}

// Where a range may begin at the latest and still count as the whole section. This is the first
// paragraph, unless the lines above the first heading are a title that does not belong to that
// chapter: then it is the heading.
TDocPos GetStartOfWhole(TDocEditing& doc, const TSection& section) {
  const TDocPos start{section.FirstPar, 0};
  const auto levelOf = [&](int par) { return doc.Pars[par]->Format[ppOutlineLevel]; };
  int chapter = section.FirstPar;
  while (chapter <= section.LastPar && levelOf(chapter) == BodyText) chapter++;
  if (chapter > section.LastPar || chapter == section.FirstPar) return start;
  const bool goesOn =
      section.Index > 0 && doc.Sections[static_cast<size_t>(section.Index) - 1]->Format.BreakKind == sbContinuous;
  if (goesOn) return start;  // the lines above are text of the chapter in front, whose title may stand above columns
  const int end = doc.GetStoryEnd(stMainText);
  // Looks for the next heading of the same or a higher level on the same paper; deeper headings
  // and sheets that lie otherwise are passed over.
  int next = chapter + 1;
  while (next <= end && (levelOf(next) > levelOf(chapter) || !SharePaper(doc, chapter, next))) next++;
  // If the next chapter is in the same text, the lines above are the title of both, and the whole
  // begins with them. With no next chapter that holds for the first section only.
  const bool isTitleOfText = next <= end ? AreOneText(doc, section, *doc.GetSection(next)) : section.Index == 0;
  // Where some section holds several chapters of this level, sections do not stand for chapters,
  // and the title stays part of the whole. Otherwise, with a title in paragraphs 0 and 1 and the
  // heading in 2, the result is the start of paragraph 2.
  const auto holdsSeveral = [&](const auto& one) { return CountChapters(doc, *one, levelOf(chapter)) > 1; };
  return isTitleOfText || std::ranges::any_of(doc.Sections, holdsSeveral) ? start : TDocPos{chapter, 0};
}

// The only chapter of a section goes, and the title above it comes to stand above the next one.
static bool LeavesTitleToNext(TDocEditing& doc, const TDocPos& start, int last) {
  // The test against the end of the main text comes before the reads of last + 1, which need that
  // paragraph to exist.
  return start.Offset == 0 && last < doc.GetStoryEnd(stMainText) && StandsBelowTitle(doc, start.Par) &&
         doc.Pars[last + 1]->Format[ppOutlineLevel] == doc.Pars[start.Par]->Format[ppOutlineLevel] &&
         DifferOnlyInHeaders(*doc.GetSection(start.Par), *doc.GetSection(last + 1));
}

// Takes the break at the end out of a range that does not cover a whole section, so that the text
// in front of it keeps its pages and headers. Ranges that do not reach over the end of a paragraph
// with a break come back unchanged.
TFragment WithoutSectionEnd(TDocEditing& doc, TFragment range, TRangeUse use) {
  const bool deletes = use == TRangeUse::Deleted;
  const auto& [start, end] = range;
  // An end at offset 0 takes nothing of its paragraph: a range up to the start of paragraph 8 ends
  // with paragraph 7.
  const int last = end.Offset == 0 ? end.Par - 1 : end.Par;
  if (last < start.Par || end < doc.GetParEndPos(last) || !doc.Pars[last]->GetSectionBreak()) return range;
  // A deletion is measured by the section it begins in, as the front of that one may stay; other
  // uses are measured by the section whose break is at the end.
  const TSection& first = *doc.GetSection(deletes ? start.Par : last);
  const bool beginsWithBreak = start.Par == first.LastPar && doc.GetParLength(start.Par) == 1;
  const bool isWhole = use == TRangeUse::Copied
                           ? start <= GetStartOfWhole(doc, first) && !IsPartOfText(doc, first, range)
                           : start <= TDocPos{first.FirstPar, 0} || (deletes && LeavesTitleToNext(doc, start, last));
  if (isWhole || beginsWithBreak) return range;
  // What others had parted is one section again when they go.
  const bool goOn = deletes && first.LastPar < last && last < doc.GetStoryEnd(stMainText) &&
                    ((EndsForOthers(doc, first) && LookAlike(doc, first, *doc.GetSection(last + 1))) ||
                     GoWithTheirSheets(doc, start, last));
  if (goOn) return range;
  // The break is the last character of its paragraph, at offset 4 where the length is 5.
  const TDocPos mark{last, doc.GetParLength(last) - 1};
  // The range holds just a line end and the break alone in the next line. Without its break it
  // would be a bare line end, so it is left as it is.
  const bool withLineEnd =
      mark.Offset == 0 && start.Offset > 0 && start == TDocPos{last - 1, doc.GetParLength(last - 1) - 1};
  // A range that begins at the break consists of the break itself. Trimming would empty it, so it
  // stays.
  if (start != mark && !withLineEnd) range.End = mark;
  return range;
}

// The counterpart of WithoutSectionEnd: a range that stops right in front of a break takes it in
// if it covers the section from its first paragraph. For paragraphs 3 to 8, with length 6 in the
// last, a range from the start of 3 to offset 5 in 8 grows. A range within one paragraph does not.
TFragment WithEndOfWholeSection(TDocEditing& doc, TFragment range) {
  auto& [start, end] = range;
  const TSection* ended = start.Par < end.Par ? doc.Pars[end.Par]->GetSectionBreak() : nullptr;
  if (!ended || end.Offset != doc.GetParLength(end.Par) - 1) return range;
  doc.UpdateSectionRanges();
  if (start <= TDocPos{ended->FirstPar, 0}) end = doc.GetParEndPos(end.Par);
  return range;
}

// Notes the pairs that look alike before anything changes. Their break was there already, so Join
// must leave it. The pointers serve only as keys to compare.
TTextAroundOthers::TTextAroundOthers(TDocEditing& doc) : doc_(doc) {
  doc.UpdateSectionRanges();
  for (size_t i = 0; i + 1 < doc.Sections.size(); i++) {
    const TSection &section = *doc.Sections[i], &next = *doc.Sections[i + 1];
    if (EndsForOthers(doc, section) && LookAlike(doc, section, next)) alike_.emplace(&section, &next);
  }
}

void TTextAroundOthers::Join() const {
  TDocPos caret = doc_.GetPostActions().Caret;
  // Goes from the back, so that joining a pair does not shift the indexes still to come. With four
  // sections the first pair is 2 and 3; with one section there is no turn.
  for (size_t i = doc_.Sections.size() - 1; i-- > 0;) {
    doc_.UpdateSectionRanges();
    TSection &section = *doc_.Sections[i], &next = *doc_.Sections[i + 1];
    const int par = section.LastPar;
    if (!EndsForOthers(doc_, section) || alike_.contains({&section, &next})) continue;
    // A section that starts its own page numbers stays apart, since joining would lose that start.
    if (next.PageNumberStart >= 0 || !LookAlike(doc_, section, next)) continue;
    doc_.JoinSections(next, section);
    // The line that carried the break goes only if it was added for others, holds no text and has
    // no table behind it.
    if (!doc_.Pars[par]->Has(pfAddedForOthers) || doc_.GetParLength(par) > 1 || doc_.IsInTable(par + 1)) continue;
    doc_.DeleteText(MakeFragment(par, 0, par + 1, 0));
    caret.Par -= caret.Par > par;
  }
  doc_.GetPostActions().Caret = caret;
}

// How the section begins. The first one has no break in front of it, so it borrows the beginning
// of a section like it.
TBreakKind FindSectionBeginning(const TDocModel& doc, const TSection& section) {
  if (section.Index > 0) return TBreakKind(doc.Sections[static_cast<size_t>(section.Index) - 1]->Format.BreakKind);
  const auto levelOf = [&](const TSection& one) { return GetHighestLevel(doc, one); };
  const TSection* like = nullptr;
  for (size_t i = 1; i < doc.Sections.size(); i++) {
    const TSection& other = *doc.Sections[i];
    if (doc.Sections[i - 1]->Format.BreakKind == sbContinuous) continue;
    const bool isEmptyEnd = &other == doc.Sections.back().get() && other.FirstPar == doc.GetStoryEnd(stMainText) &&
                            doc.GetParLength(other.FirstPar) == 1;  // for whatever comes next: so end the clip notes
    const bool isLike =
        !LieOtherwise(section.PageSetup, other.PageSetup) && (isEmptyEnd || levelOf(other) == levelOf(section));
    // The first candidate is kept in case none is like this section; the first one that is
    // replaces it and ends the search.
    if (!like || isLike) like = &other;
    if (isLike) break;
  }
  // The section found has an index above 0, so this call goes one level deep and returns at the
  // first line.
  return like ? FindSectionBeginning(doc, *like) : sbContinuous;
}

// Whether this is the only section that starts page numbers in its format. A negative start means
// that it counts on; 0 is a start like others.
bool BeginsNumbersAlone(const TDocModel& doc, const TSection& section) {
  return section.PageNumberStart >= 0 && std::ranges::none_of(doc.Sections, [&](const auto& other) {
           return other.get() != &section && other->PageNumberStart >= 0 &&
                  other->PageNumberFormat == section.PageNumberFormat;
         });
}

// Joins the last sections with those before them as long as they begin at par or behind it. The
// limit of at least 1 keeps the first section, which begins at 0, and ends the loop before a
// section in front of it would be read.
void LeaveLastSections(TDocEditing& doc, int par) {
  doc.UpdateSectionRanges();
  const auto staysLevel = [&](const TSection& before) { return before.FirstPar < par && SharesTextEvenly(before); };
  while (doc.Sections.back()->FirstPar >= std::max(1, par) && !staysLevel(*doc.Sections.end()[-2])) {
    doc.JoinSections(*doc.Sections.back(), *doc.Sections.end()[-2]);
    doc.UpdateSectionRanges();
  }
}

// A text of a single empty paragraph does not count: the last paragraph must have something before
// it.
bool EndsWithEmptySection(TDocEditing& doc) {
  doc.UpdateSectionRanges();
  const int last = doc.GetStoryEnd(stMainText);
  return last > 0 && doc.Sections.back()->FirstPar == last && doc.GetParLength(last) == 1;
}

// Meant for a text of which EndsWithEmptySection is true, as the last paragraph is deleted here
// without a look at what it holds. The sections are joined first, so that none begins with the
// paragraph that goes.
void DeleteEmptyLastSection(TDocEditing& doc) {
  const TCaretScope stays(doc);
  const int last = doc.GetStoryEnd(stMainText);
  LeaveLastSections(doc, last);
  doc.DeleteText(doc.GetParRange(last), dfTrailingPars);
}

// Whether deleting the range takes the last paragraphs of a section while some in front stay, so
// that its break would be left alone in an empty line.
bool EmptiesSectionEnd(TDocEditing& doc, const TFragment& range) {
  const auto& [start, end] = range;
  const int last = end.Par - (end.Offset == 0);
  const bool wholePars = start.Offset == 0 && (start.Par < end.Par || end.Offset == doc.GetParLength(last));
  if (!wholePars || end > doc.GetMainTextRange().End || IsBreakAlone(*doc.Pars[last])) return false;
  const TSection &first = *doc.GetSection(start.Par), &section = *doc.GetSection(last);  // with sheets between them
  return doc.Pars[last]->GetSectionBreak() && first.FirstPar < start.Par &&
         (&first == &section || LookAlike(doc, first, section));
}

std::vector<const TSection*> FindEmptiedSections(TDocEditing& doc, const TCompoundFragment& ranges) {
  std::vector<const TSection*> sections;
  for (const TFragment& range : ranges) {
    // Empty ranges are sorted out first: at the very start of the text, EmptiesSectionEnd would
    // otherwise look for the paragraph in front of the first.
    if (!IsFragmentEmpty(range) && EmptiesSectionEnd(doc, range))
      sections.push_back(doc.GetSection(range.End.Par - (range.End.Offset == 0)));
  }
  return sections;
}

// Moves a break that was left alone to the end of the line above and removes its line, so that the
// section ends with its remaining text. The line above must end with a plain paragraph mark, which
// the break can replace.
void DeleteEmptiedSectionEnd(TDocEditing& doc, int par) {
  if (par == 0 || par > doc.GetStoryEnd(stMainText) || !IsSectionBreakAlone(*doc.Pars[par])) return;
  if (!doc.Pars[par - 1]->EndsWithMark(scParEnd)) return;
  TDocPos caret = doc.Caret;
  // The break moves before the line is deleted; the other way round, the section's end would go
  // with the line.
  GiveBreak(doc, par, par - 1);
  doc.DeleteText(MakeFragment(par, 0, par + 1, 0));
  caret.Par -= caret.Par > par;
  LeaveCaretAt(doc, caret);
}

// A value by which the same text can be known again, with the headers and footers it stood under.
// Spaces and control characters do not count, so "a b" and "ab" give the same; section breaks do.
// Such a hash is good for comparing within one run of the program, not for storing.
size_t HashLetters(TDocEditing& doc, const TFragment& range) {
  const TSection& first = *doc.GetSection(range.Start.Par);
  std::u16string letters = GetHeaderLook(doc, first.GetShownHeader(hsHeader)).Text + u'|' +
                           GetHeaderLook(doc, first.GetShownHeader(hsFooter)).Text + u'|';
  // The end may be the start of a paragraph behind the last one, which does not exist.
  const int last = std::min(range.End.Par, doc.Pars.Count() - 1);
  for (int par = range.Start.Par; par <= last; par++) {
    const std::u16string text = doc.Pars[par]->GetText();
    const auto from = static_cast<size_t>(par == range.Start.Par ? range.Start.Offset : 0);
    const auto to = par == range.End.Par ? static_cast<size_t>(range.End.Offset) : text.size();
    std::ranges::copy_if(text.substr(from, to - from), std::back_inserter(letters),
                         [](char16_t c) { return c > u' ' || c == scSectionBreak; });
  }
  return std::hash<std::u16string>()(letters);
}

// Whether the text behind takes the pages in front of it. That is so where the two lie otherwise; but a sheet between
// others takes theirs, and an empty line those behind it.
static bool TurnsBehind(TDocEditing& doc, const TSection& front, const TSection& behind) {
  if (SharePaper(doc, front.FirstPar, behind.FirstPar)) return false;
  // For tall text, a wide sheet and tall text again, the paragraph before the sheet shares its
  // paper with the text behind, so the sheet does not pass on its pages.
  const bool isSheet = front.FirstPar > 0 && SharePaper(doc, front.FirstPar - 1, behind.FirstPar);
  const bool isEmpty = doc.GetParLength(front.FirstPar) == 1 && LeavesNothing(doc, front, {front.FirstPar, 0});
  return !isSheet && !isEmpty;
}

// Must run before the range is deleted, since it reads the text and the sections in it. If the
// range crosses no section break, going_ stays empty and Join does nothing.
TJoinedSections::TJoinedSections(TDocEditing& doc, const TFragment& range, TDeleteFlags flags) : doc_(doc) {
  const auto& [start, end] = range;
  const int last = doc.GetStoryEnd(stMainText);
  if (start.Par > last) return;
  remaining_ = doc.GetSection(std::min(end.Par, last));
  // The sections whose breaks go: for a range from section 2 into section 4 these are 2 and 3, and
  // 4 remains.
  for (int i = doc.GetSection(start.Par)->Index; i < remaining_->Index; i++)
    going_.push_back(doc.Sections[static_cast<size_t>(i)].get());
  if (going_.empty()) return;

  // Built ahead of the deletion, to know which neighbours were alike before it.
  around_.emplace(doc);
  annex_.emplace(doc, *remaining_, !std::ranges::all_of(going_, &TSection::IsAnnex));
  const TSection& first = *going_[0];
  pictures_ = GetPictureColumns(doc, first.FirstPar, remaining_->LastPar);
  settings_ = *remaining_;
  settings_.PageSetup = GetPagesOf(doc, *remaining_);
  const bool leavesText = start > TDocPos{first.FirstPar, 0};
  const bool isBreak = !(flags & dfEmptied) && first.LastPar == first.FirstPar && doc.GetParLength(first.FirstPar) == 1;
  // It keeps its pages when others go on on them, and when only what stands in front of it goes.
  const bool holdsOthers =
      remaining_->Format.BreakKind == sbContinuous && doc.GetPageSetupSection(*remaining_) == remaining_;
  const bool losesText = end > TDocPos{remaining_->FirstPar, 0} && !holdsOthers;
  // An empty one at the end of the text stays when whole sections in front of it go.
  const bool staysEmpty = start.Par > 0 && !leavesText && end == TDocPos{remaining_->FirstPar, 0};
  // The remaining section takes over everything from the first one in three cases: the range
  // reaches the end of the text, nothing is left of the remaining section, or the text in front is
  // kept and its pages win over those behind.
  becomesFirst_ = (end >= TDocPos{last, doc.GetParLength(last) - 1} && !staysEmpty) ||
                  ((leavesText || losesText) && LeavesNothing(doc, *remaining_, end)) ||
                  (leavesText && TurnsBehind(doc, first, *remaining_));
  Remember(doc, TTextAcrossSections{HashLetters(doc, range), becomesFirst_});
  if (becomesFirst_) {
    // Sections further back may show headers that they take from the remaining one. What they show
    // is noted now, so that GiveHeaders can keep it after the change.
    behind_ = GetShownHeaders(doc);
    std::erase_if(behind_, [&](const auto& shown) { return shown.first->Index <= remaining_->Index; });
  }
  if (isBreak || leavesText)
    BeginLikeFirst();
  else
    BeginBehind(start.Par - 1);
}

// A page that begins with a number of its own, or as a title page, still does: the first one of the text that is left,
// or behind a break.
void TJoinedSections::BeginLikeFirst() {
  RememberBeginning(doc_, *remaining_);
  // A start of its own goes before that of the first section; the title page is only ever added.
  if (settings_.PageNumberStart < 0) settings_.PageNumberStart = going_[0]->PageNumberStart;
  settings_.PageSetup.TitlePage |= GetPagesOf(doc_, *going_[0]).TitlePage;
}

// Where whole sections go, what counted on behind them begins with their number. Not with a 0, which a cover has so
// that the text begins with 1. What began a page still does.
void TJoinedSections::BeginBehind(int par) {
  // Searches from the back, as the nearest start in front is the one that the remaining pages
  // counted from. With starts of 5 and then -1 in the sections that go, the remaining one begins
  // with 5.
  const auto numbered =
      std::find_if(going_.rbegin(), going_.rend(), [](auto* one) { return one->PageNumberStart >= 0; });
  if (numbered != going_.rend() && (*numbered)->PageNumberStart > 0 && remaining_->PageNumberStart < 0 &&
      (*numbered)->PageNumberFormat == remaining_->PageNumberFormat) {
    RememberBeginning(doc_, *remaining_);
    settings_.PageNumberStart = (*numbered)->PageNumberStart;
  }
  // Whatever the text begins with is its title, when no other section has one.
  const auto hasTitle = [](const auto& section) { return section->PageSetup.TitlePage == 1; };
  // A negative par means that nothing stays in front, so the remaining section becomes the
  // beginning of the text.
  if (par < 0 && hasTitle(doc_.Sections[0]) && std::ranges::count_if(doc_.Sections, hasTitle) == 1) {
    RememberBeginning(doc_, *remaining_);
    settings_.PageSetup.TitlePage = 1;
  }
  // The break that began the remaining section goes with the range. If the section now in front
  // ends with another kind, the old one is noted for Join, with the paragraph before the range,
  // whose number the deletion does not change.
  const auto kind = TBreakKind(going_.back()->Format.BreakKind);
  if (par >= 0 && kind != sbContinuous && !becomesFirst_ && doc_.GetSection(par)->Format.BreakKind != kind)
    beginsPage_ = {par, kind};
}

// The section keeps its pages, with the headers and footers that it showed, be they those of an earlier one.
int TJoinedSections::Join() {
  // Returns by how much the number of the last main text paragraph changes through the steps after
  // the headers, so that a caller can correct positions; it is negative where lines went.
  if (going_.empty()) return 0;
  // Captures the document and the section themselves and not this object, so the function does not
  // depend on how long TJoinedSections lives.
  const auto repaginate = [&doc = doc_, &section = *remaining_] {
    doc.UpdateSectionRanges();
    doc.StateFlags.set(sfSectionGeometryStale);
    doc.InvalidateFromPar(doc.GetPageSetupSection(section)->FirstPar);
  };
  // Replaces all that the constructor gathered in settings_, including page numbers and title
  // page.
  if (becomesFirst_) settings_ = *going_[0];
  settings_.Format.BreakKind = remaining_->Format.BreakKind;  // what follows begins as before
  CommitValue<TSectionSettings>(doc_, *remaining_, settings_, repaginate);
  if (becomesFirst_) CommitValue(doc_, remaining_->IsAnnex, going_[0]->IsAnnex, repaginate);
  GiveHeaders();
  const int end = doc_.GetStoryEnd(stMainText);
  if (beginsPage_) BeginPageBehind(doc_, beginsPage_->first, beginsPage_->second);
  FitPictures(doc_, pictures_);
  // Comes last, because it compares neighbours, which must have their final settings and headers
  // by then.
  around_->Join();
  return doc_.GetStoryEnd(stMainText) - end;
}

// The objects in going_ are read here, so they must still exist when Join runs.
void TJoinedSections::GiveHeaders() {
  const auto own = remaining_->HeaderFooters;
  auto slots = becomesFirst_ ? going_[0]->HeaderFooters : own;
  // Fills the empty slots from the nearest section forwards, and a filled one is not replaced, so
  // the remaining section now owns what it showed before. What an annex had is not passed on to
  // text that is none.
  for (size_t i = going_.size(); i-- > 0 && !becomesFirst_;) {
    if (going_[i]->IsAnnex && !remaining_->IsAnnex) continue;
    for (size_t slot = 0; slot < slots.size(); slot++) {
      if (!slots[slot]) slots[slot] = going_[i]->HeaderFooters[slot];
    }
  }
  doc_.SetSectHeaders(*remaining_, slots);
  becomesFirst_ ? KeepShownHeaders(doc_, behind_) : annex_->KeepHeaders();
  // Deletes the headers that found no place. Comparing slot by slot is enough, as they keep their
  // slot when they are taken over. It runs after SetSectHeaders, when the remaining section no
  // longer refers to them.
  const auto deleteUnused = [&](const TDocEditing::THeaderFooters& headers) {
    for (size_t slot = 0; slot < slots.size(); slot++) {
      if (headers[slot] && headers[slot] != slots[slot]) doc_.DeleteHeaderFooter(*headers[slot]);
    }
  };
  deleteUnused(own);
  for (size_t i = going_.size(); i-- > 0;) deleteUnused(going_[i]->HeaderFooters);
}
