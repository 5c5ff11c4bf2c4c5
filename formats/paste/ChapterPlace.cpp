/*
 * Finds out where a coming chapter belongs, and which section lends it pages and headers.
 * FindModel puts its questions in order, from the special cases to the general one, and the first
 * that applies decides; PreferPagesInFront and FindHome may choose another section afterwards.
 * Other functions make the place ready: they remove a replaced chapter or a spare line and set the
 * caret. Titles are compared by outline level, where a smaller number is a higher title and
 * BodyText means none. Deletions shift paragraph numbers, so section ranges are updated behind
 * them and numbers are corrected by the change in count.
 */
#include "formats/paste/ChapterPlace.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <string>

#include "document/model/PageMeasures.h"
#include "document/model/StateFlags.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/JoinedSections.h"
#include "formats/paste/ComingHeaders.h"
#include "formats/paste/FilePages.h"

bool HasHeadersOfItsOwn(TDocFiles& doc, const TSection& chapter) {
  TShownHeaders shown = GetShownHeaders(doc);
  const int32_t level = GetHighestLevel(doc, chapter);
  // Only sections with the same measures and columns and a title at least as high are compared;
  // others neither count nor interrupt a run.
  const auto isAlike = [&](const TSection& other) {
    return !HaveOtherMeasures(other.PageSetup, chapter.PageSetup) &&
           other.Format.ColumnCount == chapter.Format.ColumnCount && GetHighestLevel(doc, other) <= level;
  };
  // Most chapters show a common one, one behind the other. Several may show the same by chance: those of one author.
  const auto isCommon = [&](THeaderSlot slot) {
    const THeaderLook look = GetHeaderLook(doc, shown[&chapter][slot]);
    // With the looks A, A, A, B, C in five chapters, A has a run of three, more than half, and is
    // common; B has a run of one and is not.
    int chapters = 0, run = 0, longest = 0;
    for (const auto& section : doc.Sections) {
      if (!isAlike(*section)) continue;
      chapters++;
      run = GetHeaderLook(doc, shown[section.get()][slot]) == look ? run + 1 : 0;
      longest = std::max(longest, run);
    }
    const auto isOther = [&](const auto& section) {
      return section.get() != &chapter && GetHeaderLook(doc, shown[section.get()][slot]) != look;
    };
    // A lone chapter makes up more than half by itself, so its header is common only when no other
    // section shows another.
    return 2 * longest > chapters && (longest > 1 || std::ranges::none_of(doc.Sections, isOther));
  };
  return std::ranges::any_of(std::array{hsHeader, hsFooter}, [&](THeaderSlot slot) {
    const TField* header = shown[&chapter][slot];
    // A chapter that came without a header goes on with that of another one.
    const auto isNamed = [&](const auto& section) {
      return shown[section.get()][slot] == header && NamesChapter(doc, header, *section);
    };
    return header && (!isCommon(slot) || std::ranges::any_of(doc.Sections, isNamed));
  });
}

namespace {

// Only a whole text does so.
bool BringsHeader(const TDoc& content) {
  return content.Sections.front()->HeaderFooters != TDocEditing::THeaderFooters();
}

// Of a whole text, a line above the title belongs to the chapter.
int32_t GetLevel(const TDoc& content, bool isFile) {
  // Of a part, just the first paragraph tells the level.
  const bool isWhole = isFile || content.HoldsLastSection || BringsHeader(content);
  return GetHighestLevel(content, 0, isWhole ? content.GetStoryEnd(stMainText) : 0);
}

// It comes beside a chapter that also has one.
bool KeepsItsHeader(TDocFiles& doc, TDoc& content, const TSection& chapter) {
  const TSection& own = *content.Sections.front();
  const auto namesIt = [&](THeaderSlot slot) { return NamesChapter(content, own.HeaderFooters[slot], own); };
  const int32_t level = GetHighestLevel(doc, chapter), ownLevel = GetLevel(content, true);
  // Without a title, a header that names the chapter is enough to make it one.
  const bool isChapter = ownLevel < BodyText || std::ranges::any_of(std::array{hsHeader, hsFooter}, namesIt);
  // The chapter here has to be the only one of its level in its section, or have no title at all;
  // otherwise its header would stand for several.
  return BringsHeader(content) && isChapter && ownLevel <= level &&
         (level == BodyText || CountChapters(doc, chapter, level) == 1) && HasHeadersOfItsOwn(doc, chapter);
}

// What comes behind the sheet of a chapter is another one.
bool IsSheetLike(TDocFiles& doc, const TSection& sheet, const TSection& own, int32_t level) {
  // Say, a landscape page in an upright chapter, when what comes is landscape, too. One level
  // higher is asked for, to find the beginning of the chapter that holds the sheet.
  const TPageSetup &pages = doc.GetPageSetupSection(sheet)->PageSetup,
                   &text = FindChapterBeginning(doc, sheet.LastPar, level - 1).PageSetup;
  return level < BodyText && level <= GetHighestLevel(doc, sheet) && LieOtherwise(pages, text) &&
         !LieOtherwise(pages, own.PageSetup);
}

// A part that comes to the end of the chapter in front of a place has the pages with which that begins, unless these
// lie the other way: then those of its last section that lies as the part does. Sheets are no text.
TModel FindTextOfChapter(TDocFiles& doc, int par, const TSection& own, int32_t level) {
  if (GetHighestLevel(doc, 0, par - 1) >= level) return {};  // a cover
  const TSection &before = *doc.GetSection(par - 1), &first = FindChapterBeginning(doc, par - 1, level - 1);
  const auto fits = [&](const TSection& section) {
    return !LieOtherwise(doc.GetPageSetupSection(section)->PageSetup, own.PageSetup);
  };
  const TSection* text = &first;
  // Runs only while nothing fits, from the section in front of the place back to the one behind
  // the first.
  for (int i = before.Index; i > first.Index && !fits(*text); i--) {
    const TSection& section = *doc.Sections[static_cast<size_t>(i)];
    if (fits(section)) text = &section;
  }
  // Has to be asked before the section in front may take the place of the one found.
  const bool isSamePage = doc.GetPageSetupSection(before) == doc.GetPageSetupSection(*text);  // below its title
  if (!fits(*text)) return {};
  if (IsSheetLike(doc, *text, own, level)) return {text, false};
  // Where both look the same, the nearer one is taken. The second value of the answer is true just
  // when the model is the section directly in front.
  if (isSamePage || LookAlike(doc, before, *text)) text = &before;
  return {text, text == &before};
}

// The section with which the last chapter begins, if a chapter of its level comes behind it and all of these begin one.
const TSection* FindChapterAtEnd(TDocFiles& doc, const TDoc& content, bool isFile) {
  const int32_t level = GetLevel(content, isFile);
  const int end = doc.GetStoryEnd(stMainText);
  // The caret has to stand in front of the very last mark, with nothing selected.
  const bool isAtEnd = !doc.HasSelection() && doc.Caret == TDocPos{end, doc.GetParLength(end) - 1};
  if (doc.StateFlags[sfClipNotesDoc] || level == BodyText || !isAtEnd) return nullptr;
  const TSection* last = nullptr;
  int chapters = 0;
  for (int par = 0; par <= end; par++) {
    // Lower titles, body text and empty lines say nothing about chapters.
    if (doc.Pars[par]->Format[ppOutlineLevel] > level || doc.GetParLength(par) == 1) continue;
    last = doc.GetSection(par);
    // A higher title rules the answer out. The first chapter may stand anywhere in its section,
    // below a cover, say; from the second on each has to be the first paragraph of its own. The
    // count goes up within the condition.
    if (doc.Pars[par]->Format[ppOutlineLevel] < level || (chapters++ > 0 && last->FirstPar != par)) return nullptr;
  }
  const bool hasParts = last != doc.Sections.back().get();  // a title above columns
  return chapters > 1 && (hasParts || HasHeadersOfItsOwn(doc, *last)) ? last : nullptr;
}

// Of a paragraph whose mark stayed where it was.
bool IsWords(const TDoc& content) {
  return content.GetStoryEnd(stMainText) == 0 && !content.Pars[0]->EndsWithMark(scParEnd);
}

bool IsEmptyLine(const TDocFiles& doc, int par) { return doc.GetParLength(par) == 1 && !doc.IsInTable(par); }

// The clip notes give pages of their own to a part of a section.
bool HasPagesOf(TDocFiles& doc, const TSection& own) {
  return std::ranges::any_of(doc.Sections, [&](const auto& section) {
    return !HaveOtherMeasures(doc.GetPageSetupSection(*section)->PageSetup, own.PageSetup);
  });
}

// A copy of a chapter of this text, with the pages that this has.
bool StandsHere(TDocFiles& doc, const TDoc& content) {
  const TSection& own = *content.Sections.front();
  // The copy is recognized by the words of its first paragraph, which have to stand here as a
  // title.
  const std::u16string title = content.Pars[0]->GetText();
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.Pars[par]->Format[ppOutlineLevel] == BodyText || doc.Pars[par]->GetText() != title) continue;
    const TSection& section = *doc.GetSection(par);
    if (section.Format.ColumnCount == own.Format.ColumnCount &&
        !HaveOtherMeasures(doc.GetPageSetupSection(section)->PageSetup, own.PageSetup))
      return true;
  }
  return false;
}

// Such as the index behind all letters: it has other columns than these and what comes.
bool IsAnotherKind(TDocFiles& doc, const TSection& index, const TSection& before, const TSection& own, int32_t level) {
  const auto isLetter = [&](const auto& section) {
    return section->Format.ColumnCount == before.Format.ColumnCount && GetHighestLevel(doc, *section) == level;
  };
  // Letters in two columns and an index in three: a letter in two columns that comes between them
  // belongs to the letters, if there are at least two of these and none from the index on.
  return own.Format.ColumnCount == before.Format.ColumnCount && own.Format.ColumnCount != index.Format.ColumnCount &&
         std::ranges::count_if(doc.Sections, isLetter) > 1 &&
         std::none_of(doc.Sections.begin() + index.Index, doc.Sections.end(), isLetter);
}

// Some chapter does so behind another.
bool DoChaptersRunOn(TDocFiles& doc, int32_t level) {
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    // Such a title stands neither at the beginning of the text nor at that of a page.
    if (doc.Pars[par]->Format[ppOutlineLevel] == level && !BeginsText(doc, par) && !BeginsPage(doc, par)) return true;
  }
  return false;
}

}  // namespace

const TSection& FindMainPart(const TDocFiles& doc, const TSection& chapter) {
  const auto length = [](const TSection& section) { return section.LastPar - section.FirstPar; };
  const int32_t level = GetHighestLevel(doc, chapter);
  // A title in one column and its text in several are sections of one chapter, joined by
  // continuous breaks. The longest is the main one.
  const TSection* main = &chapter;
  for (auto i = static_cast<size_t>(chapter.Index); i + 1 < doc.Sections.size(); i++) {
    const TSection& next = *doc.Sections[i + 1];
    if (doc.Sections[i]->Format.BreakKind != sbContinuous || next.FirstPar > next.LastPar) break;
    // An empty last line is left out, so that its format can't pass for the title of a next
    // chapter.
    const int end = next.LastPar - (doc.GetParLength(next.LastPar) == 1);  // where a chapter was replaced
    const int32_t below = GetHighestLevel(doc, next.FirstPar, end);
    if (below < BodyText && below <= level) break;
    // Of two equally long ones the later wins: with a title of one line above columns of one line,
    // the columns are taken.
    if (length(next) >= length(*main)) main = &next;
  }
  return *main;
}

bool IsInEmptySection(TDocFiles& doc) {
  return !doc.HasSelection() && !doc.StateFlags[sfClipNotesDoc] && IsEmptySection(doc, *doc.GetSection(doc.Caret.Par));
}

bool LeaveOneLine(TDocFiles& doc) {
  const TSection& section = *doc.GetSection(doc.Caret.Par);
  const int first = section.FirstPar, last = section.LastPar;
  const auto holdsNothing = [&](int par) { return std::ranges::empty(doc.Pars[par]->Content.FieldTags()); };
  // Only the field tags are looked at here, so the section must be known to hold no text: what
  // stands in front of its last paragraph is deleted.
  if (!std::ranges::all_of(std::views::iota(first, last + 1), holdsNothing)) return false;
  // The last paragraph stays, because its mark carries the end of the section.
  if (first < last) doc.DeleteText({{first, 0}, {last, 0}});
  doc.Caret = {first, 0};
  doc.UpdateSectionRanges();
  return true;
}

std::optional<int> FindNextSection(TDocFiles& doc) {
  const int par = doc.Caret.Par, last = doc.GetSection(par)->LastPar;
  int next = par + 1;
  while (next <= last && IsEmptyLine(doc, next)) next++;
  // The caret has to stand at the end of its paragraph, with nothing but empty lines between it
  // and the end of the section. In the last section there is no answer.
  const bool isBehind = !doc.HasSelection() && doc.Caret.Offset == doc.GetParLength(par) - 1 && next > last;
  return isBehind && next <= doc.GetStoryEnd(stMainText) ? std::optional(next) : std::nullopt;
}

// The caret stands behind the last text of a section, whose end is on one of the lines behind it.
static void DeleteLineAtEnd(TDocFiles& doc, int next) {
  const int par = doc.Caret.Par;
  if (!IsEmptyLine(doc, par)) return;
  // If the section goes on behind the caret's line, that line goes and the end moves up by one.
  // With the caret in 5 and the next section at 8, the end is then in 6, which is next - 2; with
  // the caret in 7 nothing goes here, and the end is in 7 itself.
  if (par < next - 1) doc.DeleteText(doc.GetParRange(par));
  DeleteEmptiedSectionEnd(doc, std::max(par, next - 2));
  doc.UpdateSectionRanges();
}

void LeaveLineAtEnd(TDocFiles& doc) {
  const std::optional<int> next = FindNextSection(doc);
  const int pars = doc.Pars.Count();
  // The first line of a section stays, or the section might lose its only one.
  if (!next || doc.GetSection(doc.Caret.Par)->FirstPar == doc.Caret.Par) return;
  DeleteLineAtEnd(doc, *next);
  if (const int gone = pars - doc.Pars.Count(); gone > 0) {
    // With the next section at 8 and one paragraph gone, that section now begins at 7 and this one
    // ends with 6.
    const int last = *next - gone - 1;
    doc.Caret = {last, doc.GetParLength(last) - 1};
  }
}

bool LeaveSectionBefore(TDocFiles& doc, TDoc& content) {
  const std::optional<int> next = FindNextSection(doc);
  if (!next || IsWords(content)) return false;
  const int level = content.Pars[0]->Format[ppOutlineLevel], pars = doc.Pars.Count();
  // What comes is a chapter here if it begins with a title and the next section begins with one at
  // least as high.
  const bool isChapter = level < BodyText && doc.Pars[*next]->Format[ppOutlineLevel] <= level;
  if (!isChapter && !KeepsItsHeader(doc, content, *doc.GetSection(doc.Caret.Par))) return false;
  DeleteLineAtEnd(doc, *next);
  // The next section has moved up by as many paragraphs as were deleted: from 8 to 7 when there
  // are 19 instead of 20.
  doc.Caret = {*next + doc.Pars.Count() - pars, 0};
  return true;
}

std::optional<TBreakKind> RemoveReplacedChapter(TDocFiles& doc, TDoc& content) {
  if (!doc.HasSingleSelection()) return {};
  const TFragment range = WithEndOfWholeSection(doc, doc.Selection[0]);
  const auto& [start, end] = range;
  const int level = content.Pars[0]->Format[ppOutlineLevel], last = doc.GetStoryEnd(stMainText);
  const TSection& section = *doc.GetSection(start.Par);
  const bool isChapter = level < BodyText && doc.Pars[start.Par]->Format[ppOutlineLevel] == level;
  // The text also counts as replaced to its end when only the last mark isn't selected.
  const bool endsText = end >= TDocPos{last, doc.GetParLength(last) - 1};
  // A selection that ends at the start of a paragraph leaves that one out, so it is itself the
  // next.
  const int next = end.Par + (end.Offset > 0);
  const bool becomesSection =
      KeepsItsHeader(doc, content, section) || FindMainPart(doc, section).FirstPar > section.LastPar;
  if (!isChapter || start != TDocPos{section.FirstPar, 0} || !becomesSection) return {};
  // What is left behind the selection has to begin a section, else only a part of one would go and
  // the rest stay without its beginning.
  if (!endsText && (next > last || doc.GetSection(next)->FirstPar != next)) return {};
  // Read before the deletion, which takes the section away.
  const TBreakKind beginning = FindSectionBeginning(doc, section);
  if (endsText) LeaveLastSections(doc, start.Par);
  doc.ReplaceText(range, u"");
  doc.Selection.Reset();
  doc.UpdateSectionRanges();
  return beginning;
}

// Beside the caret, where a section begins or the text ends.
static const TSection* FindChapterWithHeader(TDocFiles& doc, TDoc& content) {
  const TDocPos place = doc.Caret, end = doc.GetParEndPos(doc.GetStoryEnd(stMainText));
  const TSection& next = *doc.GetSection(place.Par);
  const bool isBetween = place == TDocPos{next.FirstPar, 0}, isAtEnd = place == TDocPos{end.Par, end.Offset - 1};
  if (doc.HasSelection() || doc.StateFlags[sfClipNotesDoc] || (!isBetween && !isAtEnd)) return nullptr;
  // Between two sections the one in front is sought from the paragraph before the caret; at the
  // beginning of the text there is none, so it stays 0.
  const int before = std::max(place.Par - isBetween, 0), level = GetLevel(content, true);
  const auto levelOf = [&](const TSection& section) { return GetHighestLevel(doc, section); };
  // The chapter in front is asked first, the one behind only when that doesn't do.
  for (const TSection* chapter : {&FindChapterBeginning(doc, before, level), &next}) {
    if (levelOf(*chapter) == BodyText && levelOf(next) < BodyText) continue;  // a cover
    const TPageSetup& pages = doc.GetPageSetupSection(*chapter)->PageSetup;
    if (!LieOtherwise(pages, content.Sections.front()->PageSetup) && KeepsItsHeader(doc, content, *chapter))
      return chapter;
  }
  return nullptr;
}

TModel FindModel(TDocFiles& doc, TDoc& content, const TPagesOrigin& origin) {
  const bool isWhole = origin.Whole.empty() && !origin.Section;
  if (const TSection* chapter = isWhole ? FindChapterWithHeader(doc, content) : nullptr) return {chapter};
  // With the one that has left it a moment ago.
  const auto holdsSeveral = [&](const TSection& section, int32_t level) {
    // A section from which one of two chapters was cut holds one now; the origin adds one, so it
    // still counts as holding several.
    return CountChapters(doc, section, level) + (section.Handle() == origin.Section) > 1;
  };
  const bool isFromSeveral = std::ranges::any_of(doc.Sections, [&](const auto& section) {
    return section->Handle() == origin.Section && holdsSeveral(*section, content.Pars[0]->Format[ppOutlineLevel]);
  });
  if (const TSection* last = isFromSeveral ? nullptr : FindChapterAtEnd(doc, content, origin.IsFile)) return {last};
  const TDocPos place = doc.GetSelStartPos();
  const TSection &next = *doc.GetSection(place.Par), &own = *content.Sections.front();
  const TDocPos end{doc.GetStoryEnd(stMainText), doc.GetParLength(doc.GetStoryEnd(stMainText)) - 1};
  // Behind a sheet at the end of the text, what lies the same way goes on with the sheet's
  // section.
  if (!doc.HasSelection() && place == end && !IsWords(content) &&
      IsSheetLike(doc, next, own, content.Pars[0]->Format[ppOutlineLevel]))
    return {&next};
  const int32_t level = doc.Pars[place.Par]->Format[ppOutlineLevel];
  const bool isBetween = place == TDocPos{next.FirstPar, 0} && !doc.HasSelection();
  const int32_t highest = GetHighestLevel(content, 0, content.GetStoryEnd(stMainText));
  // From here on only a place exactly between two sections matters, and only a text with a title
  // that comes with its mark.
  if (!isBetween || highest == BodyText || IsWords(content)) return {};
  if (level == BodyText) {  // a preface, say, in front of the title page
    const auto fits = [&](int par) { return !LieOtherwise(doc.GetPageSetupSection(par)->PageSetup, own.PageSetup); };
    // The section in front is the model only if the one behind lies the other way and the one in
    // front as the text does.
    return {place.Par > 0 && !fits(place.Par) && fits(place.Par - 1) ? doc.GetSection(place.Par - 1) : nullptr};
  }
  if (const TSection* before = place.Par > 0 ? doc.GetSection(place.Par - 1) : nullptr) {
    const TPageSetup& pages = doc.GetPageSetupSection(*before)->PageSetup;
    // Only the format of a title above columns may begin its page.
    const bool beginsPage =
        doc.Pars[place.Par]->Format[ppPageBreakBefore] == 1 && FindMainPart(doc, next).FirstPar > next.LastPar;
    // Both sections share a page here, so the place is within a chapter and no model is needed.
    if (before->Format.BreakKind == sbContinuous && !beginsPage) return {};
    // The place has a higher title than what comes, so that is a part of the chapter in front, not
    // a new one beside it.
    if (highest > level) {
      const bool runsOn =
          !LieOtherwise(next.PageSetup, own.PageSetup) && FindTextBeforeSheet(doc, next) && DoChaptersRunOn(doc, level);
      return runsOn ? TModel() : FindTextOfChapter(doc, place.Par, own, highest);
    }
    // The two neighbours differ, so it matters from which of them the chapter was taken: it goes
    // back to that one.
    if (!LookAlike(doc, *before, next)) {
      if (origin.Section == next.Handle()) return {};
      if (origin.Section == before->Handle()) return {before, true};
    }
    const bool isBehindSeveral = CountChapters(doc, *before, level) > 1,
               isFromHere = origin.Section || (origin.IsCollected && HasPagesOf(doc, own)) || StandsHere(doc, content);
    const auto fits = [&](const TSection& section, const TPageSetup& itsPages) {
      if (!isFromHere) return !LieOtherwise(itsPages, own.PageSetup);
      // A text from here can find its very pages again, so measures and columns have to agree. One
      // from elsewhere may have other sizes, and only has to lie the same way.
      return section.Format.ColumnCount == own.Format.ColumnCount && !HaveOtherMeasures(itsPages, own.PageSetup);
    };
    // The section in front is the model when it alone fits, or when the one behind is of another
    // kind, such as an index.
    if (fits(*before, pages) && (!fits(next, next.PageSetup) || IsAnotherKind(doc, next, *before, own, level)))
      return {before, isBehindSeveral};
    const bool differInHeaders =
        !HaveOtherMeasures(pages, next.PageSetup) && before->Format.ColumnCount == next.Format.ColumnCount;
    // Pages and columns are the same on both sides, but the section in front gathers several
    // chapters while the one behind is made for a single one. The newcomer joins the several.
    if (differInHeaders && isBehindSeveral && CountChapters(doc, next, level) == 1 &&
        BeginsSectionAsChapter(doc, place.Par))
      return {before, true};
  }
  const auto isText = [&](const auto& section) {
    return LookAlike(doc, *section, next) && holdsSeveral(*section, level);
  };
  // The chapter behind serves as the model when it begins its section and no section that looks
  // like it holds several chapters; what comes also must have a title at least as high.
  const bool isChapter = BeginsSectionAsChapter(doc, place.Par) && std::ranges::none_of(doc.Sections, isText);
  return {highest <= level && isChapter ? &next : nullptr};
}

void PreferPagesInFront(TDocFiles& doc, const TDoc& content, int place, TModel& model) {
  if (place == 0) return;
  const auto fits = [&](int par) {
    return !LieOtherwise(doc.GetPageSetupSection(par)->PageSetup, content.Sections.front()->PageSetup);
  };
  const TSection& chapter = FindChapterBeginning(doc, place - 1, content.Pars[0]->Format[ppOutlineLevel]);
  // A model that was found gives way to the beginning of the chapter in front, if the pages there
  // lie the right way.
  if (model.Section && fits(chapter.FirstPar)) model.Section = &chapter;
  // Without a model, the section in front is taken if it fits, and also if neither side does.
  if (!model.Section && (fits(place - 1) || !fits(place))) model = {doc.GetSection(place - 1), true};
}

const TSection& FindHome(TDocFiles& doc, const TDoc& content, const TSection& model) {
  const TSection &own = *content.Sections.front(), *home = nullptr;
  for (const auto& section : doc.Sections) {
    const bool isLikeIt = section->Format.ColumnCount == own.Format.ColumnCount &&
                          !HaveOtherMeasures(doc.GetPageSetupSection(*section)->PageSetup, own.PageSetup);
    if (!isLikeIt || section->FirstPar > section->LastPar) continue;
    // A second section with these pages makes the home ambiguous, so the model stands, as it does
    // when there is none.
    if (home) return model;
    home = section.get();
  }
  return home ? *home : model;
}

void PlaceCaretAtEnd(TDocFiles& doc, const TSection& section) {
  const int end = section.LastPar;
  // The line below a table isn't free even when it is empty, unless it was put there for others.
  const bool isBelowTable = end > 0 && doc.IsInTable(end - 1) && !doc.Pars[end]->Has(pfAddedForOthers);
  const bool isTaken = doc.GetParLength(end) > 1 || isBelowTable;
  if (isTaken) PartEndMark(doc, end);
  // With text in paragraph 7, a new line is parted off and the caret goes to 8; an empty 7 is used
  // as it is.
  doc.Caret = {end + isTaken, 0};
}

void GoOnAtEnd(TDocFiles& doc) {
  const int par = doc.Caret.Par;
  // The section's last line is spared. After the deletion the same number means the line behind,
  // which is still in this section, so it can be used to find it again.
  if (IsEmptyLine(doc, par) && par < doc.GetSection(par)->LastPar) doc.DeleteText(doc.GetParRange(par));
  doc.UpdateSectionRanges();
  PlaceCaretAtEnd(doc, *doc.GetSection(par));
}
