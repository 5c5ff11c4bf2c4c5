#include "formats/paste/FilePages.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <span>
#include <utility>

#include "document/model/PageMeasures.h"
#include "document/model/StateFlags.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/Guests.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/MoveKeepingPages.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/ParMarks.h"
#include "editing/undo/UndoKinds.h"
#include "editing/undo/ValueStep.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/ChapterPlace.h"
#include "formats/paste/ComingHeaders.h"
#include "formats/paste/ComingNotes.h"
#include "formats/paste/CopiedSections.h"
#include "formats/paste/PagesInFront.h"
#include "formats/paste/SectionEnds.h"

namespace {

// Files come one behind the other, perhaps with a new line between them. None is a part of the one before: they stand
// on the pages in front of the first. But mere lines stay with the text that follows, as those before them did.
const TSection& FindOwnPages(TDocFiles& doc, int par, bool behindOther, bool areLines) {
  const TOperation *last = nullptr, *firstFile = nullptr;
  int next = doc.GetSelStartPos().Par;  // where the step behind began
  for (int i = doc.UndoIndex; i >= 0; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    if (std::abs(step.CaretAfter.Par - next) > 1) break;
    next = step.CaretBefore.Par;
    if (!last) last = &step;
    if (step.Kind == ukInsertFile)
      firstFile = &step;
    else if (step.Kind != ukTyping && step.Kind != ukInsertCharacter && step.Kind != ukSectionBreak)
      break;
  }
  const auto pagesOf = [&](int place) {
    return doc.GetPageSetupSection(std::clamp(place, 0, doc.GetStoryEnd(stMainText)));
  };
  const TSection* here = pagesOf(par);
  if (!firstFile) return behindOther ? *doc.Sections.front() : *here;
  if (pagesOf(last->CaretAfter.Par) != here) return *here;  // the user has gone elsewhere
  const TDocPos& start = firstFile->CaretBefore;
  if (start == TDocPos{0, 0}) return *pagesOf(par + 1);  // the document itself stands behind them
  const int end = doc.GetSection(par)->LastPar;
  const bool isAmongText = pagesOf(start.Par) == here && doc.Caret < TDocPos{end, doc.GetParLength(end) - 1};
  if (areLines && isAmongText) return *here;  // so are the files before it
  return *pagesOf(start.Par - (start.Offset == 0));
}

bool HasOneKindOfPages(TDoc& content) {
  return content.GetPageSetupSection(*content.Sections.back()) == content.Sections.front().get();
}

// The section now stands behind what came in: neither a title page nor a first number begins there any more.
void LoseBeginning(TDocFiles& doc, TSection& section, const TPageSetup& pages) {
  TSectionSettings settings = section;
  settings.PageSetup = WithLineNumbersOf(section, pages);
  settings.PageSetup.TitlePage = 0;
  settings.PageNumberStart = -1;
  doc.SetSectionSettings(section, settings);
}

// Answers where the place is then. The break stands behind the text before it, and not on an empty line.
TDocPos BeginSection(TDocFiles& doc, TBreakKind kind, const TDocPos& pos) {
  const int before = pos.Par - 1;
  const bool endsLine =
      pos.Offset == 0 && before >= 0 && doc.Pars[before]->EndsWithMark(scParEnd) && !doc.IsInTable(before);
  doc.InsertSectionBreak(kind, endsLine ? TDocPos{before, doc.GetParLength(before) - 1} : pos);
  if (!endsLine && pos.Offset == 0) MarkPar(doc, pos.Par, pfAddedForOthers);
  if (!endsLine) return {pos.Par + 1, 0};
  doc.DeleteText(MakeFragment(pos.Par, 0, pos.Par + 1, 0));
  return pos;
}

// Behind pages that lie the other way, a file for the document's own ones goes on with these, as mere text does, unless
// its headers would be lost there. Of several files each keeps its own.
bool GoesBackToOwnPages(TDocFiles& doc, TDoc& content, const TSection& shownPages, const TSection& ownPages,
                        bool behindOther) {
  const TPageSetup& pages = content.Sections.front()->PageSetup;
  return HasOneKindOfPages(content) && LieOtherwise(pages, shownPages.PageSetup) &&
         !LieOtherwise(pages, ownPages.PageSetup) &&
         !(behindOther ? BringsHeaders(content, doc, ownPages, ownPages)
                       : BringsMissingHeaders(content, doc, ownPages));
}

void TakeOwnPages(TDoc& content, const TSection& ownPages) {
  ForgetHeaders(content, false);
  ForgetHeaders(content, true);
  for (const auto& section : content.Sections) {
    section->PageSetup = WithLineNumbersOf(*section, ownPages.PageSetup);
    section->PageSetup.TitlePage = 0;
    section->PageNumberStart = -1;
  }
}

// Whole sections bring their pages, with what goes on on them. Other text has those of the place.
struct TComing {
  std::map<const TSection*, int32_t> Whole;           // by section, a TCopiedSection
  bool BeginsWithText = false, EndsWithText = false;  // in front of them, or behind
  bool KeepsColumns = false;                          // those of the text were made for a part of it
  bool IsNextChapter = false;                         // behind one that ends with columns of its own
  bool ForNotes = false;                              // the clip notes hand on the pages of the text as well
  TBreakKind Replaced = sbContinuous;                 // how the chapter began whose place it takes
  const TSection* Model = nullptr;                    // like which the text becomes a section
  bool KeepsHeaders = false;                          // a chapter of its own among others that each have theirs
  bool HasTitle = false;                              // with a title page, as chapters have there
  bool FillsSection = false;                          // an empty one
  bool LeavesNothing = false;                         // of that, behind pages of its own
  bool Brings(const TSection& section) const { return Whole.contains(&section); }
  bool HasPages() const { return !Whole.empty(); }
  TBreakKind GetBeginning(const TSection& section) const { return TBreakKind(Whole.at(&section) & csBreakKind); }
};

// What all text has belongs to its pages; what only a part of it has was made for that.
bool HasOnly(const TDoc& content, const TComing& coming, const auto& valueOf) {
  std::set<int32_t> values;
  const TSection* emptyEnd = EndsWithBreak(content) ? content.Sections.back().get() : nullptr;
  for (const auto& section : content.Sections) {
    if (!coming.Brings(*section) && section.get() != emptyEnd) values.insert(valueOf(*section));
  }
  return values.size() < 2;
}

// Text has the pages of the place where these look like its own.
std::map<const TSection*, int32_t> WithoutTextOf(TDocFiles& doc, const TSection& here, TDoc& content,
                                                 std::map<const TSection*, int32_t> whole) {
  const auto shown = GetShownHeaders(doc)[&here];
  TShownHeaders brought = GetShownHeaders(content);
  const auto showSame = [&](const TField* own, const TField* other) {
    return GetHeaderLook(content, own) == GetHeaderLook(doc, other);
  };
  std::erase_if(whole, [&](const auto& one) {
    const auto& [section, kind] = one;
    return (kind & csIsText) && !HaveOtherMeasures(section->PageSetup, here.PageSetup) &&
           std::ranges::equal(brought[section], shown, showSame);
  });
  return whole;
}

// all: the sections of a file are whole.
TComing Judge(TDoc& content, std::map<const TSection*, int32_t> whole, bool all) {
  TComing coming{.Whole = std::move(whole)};
  bool brings = false;
  for (const auto& section : content.Sections) {
    const bool goesOn = content.GetPageSetupSection(*section) != section.get();
    if (all)
      coming.Whole[section.get()] =
          goesOn ? sbContinuous : std::max(FindSectionBeginning(content, *section), sbNextPage);
    brings = coming.Brings(*section) && (brings || coming.GetBeginning(*section) != sbContinuous);
    if (!brings && coming.Whole.erase(section.get()) > 0) coming.KeepsColumns = true;
  }
  // What goes on on a page with text that is no whole section is text, too.
  for (size_t i = content.Sections.size() - 1; i-- > 0;) {
    const TSection &section = *content.Sections[i], &next = *content.Sections[i + 1];
    if (section.Format.BreakKind == sbContinuous && !coming.Brings(next) && coming.Whole.erase(&section) > 0)
      coming.KeepsColumns = true;
  }
  coming.BeginsWithText = !coming.Brings(*content.Sections.front());
  coming.EndsWithText = !coming.Brings(*content.Sections.back()) && !EndsWithBreak(content);
  coming.KeepsColumns |= !HasOnly(content, coming, [](const TSection& one) { return one.Format.ColumnCount; });
  return coming;
}

// The last section, which ends with the text, gets a break for the text behind it, or gives it up where none will
// follow.
void CloseEnd(TDoc& content, TComing& coming, TBreakKind kind) {
  const TSection* last = content.Sections.back().get();
  EndWithBreak(content, kind);
  if (auto whole = coming.Whole.extract(last)) {
    whole.key() = content.Sections.end()[-2].get();
    coming.Whole.insert(std::move(whole));
  }
}

void OpenEnd(TDoc& content, TComing& coming) {
  if (!EndsWithBreak(content)) return;
  TSection &last = *content.Sections.back(), &whole = *content.Sections.end()[-2];
  coming.Whole[&last] = coming.Whole[&whole];
  content.JoinSections(last, whole);
  if (HasEmptyEnd(content)) content.ReplacePars(content.GetStoryEnd(stMainText), 1, {}, stMainText);
  const int end = content.GetStoryEnd(stMainText);
  if (end == 0 || content.GetParLength(end) > 1) return;
  InsertEmptyPar(content, end + 1);  // the break stood alone: its line ends the text, and is none in front of others
  content.SetParContent(end + 1, {});
}

// Text doesn't end the pages of others.
void EndAsText(TDoc& content, const TSection& here) {
  if (!EndsWithBreak(content)) return;
  TSectionFormat& last = content.Sections.end()[-2]->Format;
  if (last.BreakKind == sbContinuous) return;
  last.BreakKind = sbContinuous;
  TComing text;
  if (last.ColumnCount == here.Format.ColumnCount) OpenEnd(content, text);
}

// What comes in, and where to. `Here` will stand behind it.
struct TPlace {
  TDocPos Pos;
  TSection* Here;
  bool HasTextBefore;  // in its section
  bool EndsText;       // nothing stands behind
  bool IsBelowTitle = false;
};

// At the end of a paragraph it is told by what stands behind that: in front of a section nothing is parted.
TPlace FindPlace(TDocFiles& doc, bool parts) {
  TDocPos pos = doc.GetSelStartPos();
  const int end = doc.GetStoryEnd(stMainText);
  const int32_t mark = doc.GetParLength(pos.Par) - 1;
  const bool beforeBreak = pos.Offset == mark - 1 && doc.Pars[pos.Par]->GetChar(pos.Offset) == scPageBreak;
  const bool endsText = pos == TDocPos{end, mark};
  if (parts && pos.Offset > 0 && (pos.Offset == mark || beforeBreak) && pos.Par < end && !doc.IsInTable(pos.Par + 1))
    pos = {pos.Par + 1, 0};
  TSection& here = *doc.GetSection(pos.Par);
  return {pos, &here, pos.Offset > 0 || pos.Par > here.FirstPar, endsText};
}

// A chapter with pages like those there comes in front of the first one: it stands below its title, as that did.
bool ComesBelowTitle(TDocFiles& doc, const TPlace& place, const TDoc& content) {
  const int par = place.Pos.Par;
  const TSection &here = *place.Here, &first = *content.Sections.front();
  return place.Pos.Offset == 0 && doc.GetParLength(par) > 1 && StandsBelowTitle(doc, par) &&
         content.Pars[0]->Format[ppOutlineLevel] == doc.Pars[par]->Format[ppOutlineLevel] &&
         first.Format.ColumnCount == here.Format.ColumnCount &&
         !HaveOtherMeasures(first.PageSetup, doc.GetPageSetupSection(here)->PageSetup);
}

// What stands in front of the place ends its pages there.
TDocPos PartPages(TDocFiles& doc, const TPlace& place, TBreakKind kind) {
  TDocPos pos = place.Pos;
  if (place.HasTextBefore) {
    const bool goesOn = !place.EndsText || doc.StateFlags[sfClipNotesDoc];  // where more text of it may come
    const bool partsText = goesOn && !doc.Pars[pos.Par - (pos.Offset == 0)]->HoldsBreak(false);
    pos = DeletePageBreakBefore(doc, pos);
    pos = BeginSection(doc, SharesTextEvenly(*place.Here) ? sbContinuous : kind, pos);
    if (partsText) MarkPar(doc, pos.Par - 1, pfEndsForOthers);
  }
  doc.Caret = pos;
  if (pos.Par > 0 && !place.IsBelowTitle) BeginPageBehind(doc, pos.Par - 1, kind);
  return doc.Caret;
}

void TakeColumnsOf(TSection& section, const TSection& other) {
  const int32_t kind = section.Format.BreakKind;
  section.Format = other.Format;
  section.Format.BreakKind = kind;
}

// Text takes the columns of the place, unless they were made for a part of it.
void TakeColumns(TDoc& content, const TComing& coming, const TSection& here) {
  if (coming.KeepsColumns || coming.ForNotes) return;
  for (const auto& section : content.Sections) {
    if (!coming.Brings(*section)) TakeColumnsOf(*section, here);
  }
}

// Chapters have their titles above columns here, perhaps with other lines: so has each one that comes.
void RaiseTitles(TDocFiles& doc, TDoc& content, const TSection& model) {
  const int32_t level = content.Pars[0]->Format[ppOutlineLevel];
  const TSection &chapter = FindChapterBeginning(doc, model.FirstPar, level), &main = FindMainPart(doc, chapter);
  if (main.FirstPar != chapter.LastPar + 1 || main.Format.ColumnCount == chapter.Format.ColumnCount) return;
  const int last = content.GetStoryEnd(stMainText);
  if (content.Sections.size() != size_t{1} + EndsWithBreak(content) || GetHighestLevel(content, 0, last) < level ||
      doc.Pars[chapter.FirstPar]->Format[ppOutlineLevel] != level)
    return;
  const auto styleOf = [](const TDocModel& text, int par) {
    const TStyle* style = text.Pars[par]->GetStyle();
    return style ? style->StoredName : std::u16string();
  };
  const auto isAbove = [&](int title, int par) {
    const int like = chapter.FirstPar + par - title;
    return like <= chapter.LastPar && styleOf(content, par) == styleOf(doc, like) &&
           styleOf(doc, like) != styleOf(doc, main.FirstPar);
  };
  const TBreakKind beginning = std::max(FindSectionBeginning(doc, chapter), sbNextPage);
  for (int title = last, end = last; title >= 0; title--) {
    if (content.Pars[title]->Format[ppOutlineLevel] != level) continue;
    int text = title + 1;
    while (text < end && isAbove(title, text)) text++;
    const bool hasText = text <= end;
    if (hasText) BeginSection(content, sbContinuous, {text, 0});
    if (title > 0) title = BeginSection(content, beginning, DeletePageBreakBefore(content, {title, 0})).Par;
    end = title - 1;
    content.UpdateSectionRanges();
    if (hasText || title > 0) TakeColumnsOf(*content.GetSection(title), chapter);
  }
}

// Text takes the pages of the place; in front, also how they begin there.
void TakePages(TDoc& content, const TComing& coming, const TSection& here, const TPageSetup& pages) {
  const bool keepsLineNumbers =
      !HasOnly(content, coming, [](const TSection& one) { return one.PageSetup.LineNumberInterval; });
  for (const auto& section : content.Sections) {
    if (coming.Brings(*section)) continue;
    const TSectionSettings own = *section;
    section->AssignFormat(here);
    section->Format = own.Format;
    if (section == content.Sections.front()) {
      section->PageSetup = WithLineNumbersOf(here, pages);
      continue;
    }
    if (keepsLineNumbers) section->PageSetup = own.PageSetup;
    section->PageSetup = WithLineNumbersOf(*section, pages);
    section->PageSetup.TitlePage = 0;
    section->PageNumberStart = -1;
  }
}

// A first number, or a title page, that only one section has belongs to the place, whatever begins there.
void ShareBeginning(TDocFiles& doc, TDoc& content, const TComing& coming, TSection& here, bool comesBefore,
                    TPagesAround& around) {
  TSection& first = *content.Sections.front();
  TSectionSettings settings = here, none;
  const auto share = [&](const auto& valueOf, int32_t only, bool isOnlyHere) {
    const auto has = [&](TSectionSettings& section) { return valueOf(section) != valueOf(none); };
    for (const auto& section : content.Sections) {
      if (coming.Brings(*section) && coming.Whole.at(section.get()) & only) valueOf(*section) = valueOf(none);
    }
    if (!comesBefore || !isOnlyHere || (coming.Brings(first) && has(first))) return;
    valueOf(first) = std::exchange(valueOf(settings), valueOf(none));
  };
  const auto hasTitle = [](const auto& section) { return section->PageSetup.TitlePage == 1; };
  share([](TSectionSettings& section) -> int32_t& { return section.PageSetup.TitlePage; }, csOnlyTitle,
        here.PageSetup.TitlePage == 1 && !coming.HasTitle && std::ranges::count_if(doc.Sections, hasTitle) == 1);
  share([](TSectionSettings& section) -> int32_t& { return section.PageNumberStart; }, csOnlyNumber,
        BeginsNumbersAlone(doc, here));
  if (settings.PageSetup.TitlePage != here.PageSetup.TitlePage) {
    TDocEditing::THeaderFooters &shown = around.Headers[&first], &shownHere = around.Headers[&here];
    for (const auto& [usual, even, title] : HeadersAndFooters) {
      shown[title] = HasAny(shownHere, std::array{usual, even, title}) ? shownHere[title] : shown[usual];
      first.HeaderFooters[title] = nullptr;
    }
  }
  if (settings != here) doc.SetSectionSettings(here, settings);
}

// Headers that look like common ones of the document are these, and go on changing together.
void ForgetSameHeaders(TDocFiles& doc, TDoc& content, const TShownHeaders& here, TShownHeaders& brought) {
  for (const auto& section : content.Sections) {
    for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
      TField* own = section->HeaderFooters[slot];
      if (!own) continue;
      const THeaderLook look = GetHeaderLook(content, own);
      const auto same =
          std::ranges::find_if(here, [&](const auto& shown) { return GetHeaderLook(doc, shown.second[slot]) == look; });
      if (same == here.end() || !IsCommonHeader(doc, same->second[slot], slot, here)) continue;
      for (auto& shown : brought) {
        if (shown.second[slot] == own) shown.second[slot] = same->second[slot];
      }
      section->HeaderFooters[slot] = nullptr;
    }
  }
}

// What pages show that come without headers. Where sections have different ones, those of the section behind stay its
// own, and the new pages go on with what stands in front.
TDocEditing::THeaderFooters FindHeadersToShow(TDocFiles& doc, const TSection& own, const TSection& here,
                                              TShownHeaders& shown) {
  TDocEditing::THeaderFooters headers = shown[&own];
  const auto place = std::ranges::find(doc.Sections, &here, &std::unique_ptr<TSection>::get);
  if (&own != &here || place == doc.Sections.begin()) return headers;
  const bool isLast = place + 1 == doc.Sections.end();
  const auto isSheet = [&](const auto& each) {
    return LieOtherwise(doc.GetPageSetupSection(*each)->PageSetup, here.PageSetup);
  };
  const auto front = std::find_if_not(std::make_reverse_iterator(place), doc.Sections.rend(), isSheet);
  if (front == doc.Sections.rend()) return headers;
  const auto before = shown[front->get()];
  const auto behind = isLast ? TDocEditing::THeaderFooters{} : shown[(place + 1)->get()];
  for (const auto& slots : HeadersAndFooters) {
    const auto areOthers = [&](const TDocEditing::THeaderFooters& neighbours) {
      return std::ranges::any_of(slots, [&](THeaderSlot slot) {
        return neighbours[slot] != headers[slot] && !GetHeaderLook(doc, neighbours[slot]).IsEmpty();
      });
    };
    if (!HasAny(here.HeaderFooters, slots) || (!areOthers(before) && !areOthers(behind))) continue;
    for (const THeaderSlot slot : slots) headers[slot] = before[slot];
  }
  return headers;
}

// A sheet belongs to its chapter. When only a part of the text comes in front of it, whose header it shows, both show
// that of the place.
std::set<const TSection*> ListSheetsOfText(TDoc& content, const TComing& coming) {
  const auto levelOf = [&](const TSection& one) { return GetHighestLevel(content, one); };
  std::set<const TSection*> sheets;
  const TSection* text = content.Sections.front().get();
  for (const auto& section : content.Sections) {
    if (section->FirstPar > section->LastPar) continue;
    if (SharePaper(content, text->FirstPar, section->FirstPar)) {
      text = section.get();
    } else if (!coming.Brings(*text) && levelOf(*text) < levelOf(*section) &&
               ShowSameHeaders(content, *text, *section)) {
      sheets.insert(section.get());
    }
  }
  return sheets;
}

// Pages that come keep their headers, or show those of the document's own pages where nobody has written any. Text
// shows those of the place.
void GiveLooks(TDocFiles& doc, TDoc& content, const TComing& coming, const TSection& here, const TPageSetup& pages,
               const TSection& ownPages, TPagesAround& around) {
  const TSection& model = coming.Model ? *coming.Model : here;
  content.UpdateSectionRanges();
  const std::set<const TSection*> sheets = ListSheetsOfText(content, coming);
  if (!coming.ForNotes) TakePages(content, coming, model, pages);
  const TDocEditing::THeaderFooters shownHere = around.Headers[doc.GetPageSetupSection(model)];
  const TDocEditing::THeaderFooters shownByOwn =
      coming.FillsSection
          ? shownHere
          : FindHeadersToShow(doc, *doc.GetPageSetupSection(ownPages), *doc.GetPageSetupSection(model), around.Headers);
  content.UpdateSectionRanges();
  TShownHeaders brought = GetShownHeaders(content);
  // But the cover of a text with headers goes on with those in front, and there may be none.
  const bool beginsText = BeginsText(doc, doc.Caret.Par);
  for (const auto& slots : HeadersAndFooters) {
    if (beginsText && HasHeaders(content, IsFooterSlot(slots[0]))) continue;
    for (auto& shown : brought) FillUp(shown.second, slots, coming.KeepsHeaders ? shownHere : shownByOwn);
  }
  ForgetSameHeaders(doc, content, around.Headers, brought);
  for (const auto& section : content.Sections) {
    const bool isEnd = around.EndsAsContent && section == content.Sections.back();
    const bool isWhole = coming.Brings(*section) && !sheets.contains(section.get());
    const bool brings = coming.ForNotes || isWhole || coming.KeepsHeaders;
    TDocEditing::THeaderFooters& shown = around.Headers[isEnd ? &here : section.get()];
    shown = brings ? brought[section.get()] : shownHere;
    if (!brings) section->HeaderFooters = {};
  }
}

// What belongs to the whole document, the content takes from it.
void TakeDocumentSettings(TDoc& content, const TDocFiles& doc, const TPageSetup& pages) {
  for (const auto& section : content.Sections) {
    section->PageSetup.MirrorMargins = pages.MirrorMargins;
    section->PageSetup.EvenOddHeaders = pages.EvenOddHeaders;
  }
}

// Whoever sets up the pages of an empty document wants them for what he pastes there.
bool HasChosenPages(const TDocFiles& doc) {
  const std::span steps(doc.UndoSteps.data(), static_cast<size_t>(doc.UndoIndex + 1));
  return doc.GetMainTextRange().End <= TDocPos{0, 1} && std::ranges::any_of(steps, [](const auto& step) {
           return step->Kind == ukPageSetup || step->Kind == ukSectionFormat;
         });
}

// An empty document with a letterhead: that stays on the pages of what comes in.
bool IsLetterhead(TDocFiles& doc) {
  return doc.GetMainTextRange().End <= TDocPos{0, 1} && (HasHeaders(doc, false) || HasHeaders(doc, true));
}

// Many files have empty headers, which look like none. Those of the place will stand as far from the edge as there.
void ForgetEmptyHeaders(TDoc& content, const TPageSetup& pages) {
  for (const bool footers : {false, true}) {
    if (HasHeaders(content, footers)) continue;
    ForgetHeaders(content, footers);
    const auto distance = footers ? &TPageSetup::FooterDistance : &TPageSetup::HeaderDistance;
    for (const auto& section : content.Sections) section->PageSetup.*distance = pages.*distance;
  }
}

// Text that stood on the pages of one author comes with whole sections of another, whose pages look otherwise: nobody
// knows whose it is, so it shows no headers. A sheet may have a header of its own.
void HideHeadersOfOthers(TDoc& content, const TComing& coming) {
  TShownHeaders shown = GetShownHeaders(content);
  bool hides = false;
  for (const auto& part : content.Sections) {
    const auto isOther = [&](const auto& each) {
      const bool isSheet = LieOtherwise(each->PageSetup, part->PageSetup);
      return coming.Brings(*each) &&
             (isSheet ? !ShareName(content, *each, *part) : !ShowSameHeaders(content, *each, *part));
    };
    if (coming.Brings(*part) || std::ranges::none_of(content.Sections, isOther)) continue;
    part->HeaderFooters = shown[part.get()] = {};
    hides = true;
  }
  if (hides) KeepShownHeaders(content, shown);
}

// The document's own text gives way as a whole.
TPagesAround TakePlaceOfAll(TDocFiles& doc, TDoc& content, TComing coming, bool isFile) {
  if (!isFile && EndsWithBreak(content) &&  // which would leave an empty page
      (coming.HasPages() || content.Sections.end()[-2]->Format.BreakKind != sbContinuous)) {
    OpenEnd(content, coming);
    content.HoldsLastSection = true;
  }
  if (!isFile) HideHeadersOfOthers(content, coming);
  const bool hasOneKind = HasOneKindOfPages(content), hasChosen = HasChosenPages(doc);
  const TSection &here = *doc.Sections.front(), &first = *content.Sections.front();
  if (!isFile && !hasOneKind) content.HoldsLastSection = true;  // also a part of it stands on its own pages
  if (!isFile && hasOneKind && hasChosen) content.HoldsLastSection = false;
  // Of a selected text, this section is the one that stays.
  if (!isFile && !content.HoldsLastSection && hasOneKind) TakePages(content, {}, here, here.PageSetup);
  const bool fits = hasChosen || (first.Format.ColumnCount == 1 && !LieOtherwise(first.PageSetup, here.PageSetup));
  const bool isText = isFile && content.Sections.size() == 1 && fits;
  return {.EndsAsContent = isFile && !isText, .LosesHeaders = isText && HasMissingHeaders(content, doc)};
}

}  // namespace

void FaceAlike(TDocFiles& doc, TDoc& content) {
  const bool faces = doc.Sections[0]->PageSetup.EvenOddHeaders, facing = content.Sections[0]->PageSetup.EvenOddHeaders;
  if (faces && !facing) FaceHeaders(content);
  if (!faces && HasFacingHeaders(content)) FaceHeaders(doc);
}

// What comes onto it shows its headers, not others.
static void GoOnLetterhead(TDocFiles& doc, TDoc& content) {
  for (const bool footers : {false, true}) {
    if (HasHeaders(doc, footers)) ForgetHeaders(content, footers);
  }
  if (HasOneKindOfPages(content)) content.HoldsLastSection = false;
}

static bool IsOnEmptyLine(const TDocFiles& doc) {
  return doc.GetParLength(doc.Caret.Par) == 1 && !doc.IsInTable(doc.Caret.Par);
}

// Text comes in, perhaps with columns or breaks within its pages.
static TPagesAround BringText(TDocFiles& doc, TDoc& content, const TComing& coming, const TPageSetup& pages,
                              bool withEnd) {
  const TDocPos caret = doc.GetSelStartPos();
  TakeColumns(content, coming, *doc.GetSection(caret.Par));
  const int32_t first = content.Sections.front()->Format.ColumnCount;
  const int32_t last = content.Sections.back()->Format.ColumnCount;
  const bool columnsApart =
      first != doc.GetSection(caret.Par)->Format.ColumnCount && !doc.Pars[caret.Par]->GetSectionBreak();
  const TPlace place = FindPlace(doc, columnsApart);
  TSection& here = *place.Here;
  doc.Caret = place.Pos;
  if (place.HasTextBefore && first != here.Format.ColumnCount) doc.Caret = BeginSection(doc, sbContinuous, place.Pos);
  const bool endsAsContent = coming.IsNextChapter || (coming.ForNotes && content.Sections.size() > 1);
  TPagesAround around{.Headers = GetShownHeaders(doc), .EndsAsContent = place.EndsText && endsAsContent};
  if (content.Sections.size() > 1 && IsSectionBreakAlone(*doc.Pars[doc.Caret.Par])) {  // which ends what comes
    TSectionFormat format = here.Format;
    format.ColumnCount = last;
    CommitValue(doc, here.Format, format, [&doc] { doc.InvalidateFromPar(0); });
  }
  if (withEnd && last != here.Format.ColumnCount && !around.EndsAsContent) {
    EndWithBreak(content, sbContinuous);
    around.EndsForPlace = IsOnEmptyLine(doc);
  }
  GiveLooks(doc, content, coming, here, pages, here, around);
  LoseBeginning(doc, here, pages);
  return around;
}

// The text that ends because whole sections follow it.
static const TSection* FindTextInFront(const TDoc& content, const TComing& coming) {
  const auto brings = [&](const auto& section) { return coming.Brings(*section); };
  return std::prev(std::ranges::find_if(content.Sections, brings))->get();
}

// Sections come in, with other text in front or behind, or text that becomes one like its model. It begins as the one
// in front of which it stands.
static TPagesAround BringSections(TDocFiles& doc, TDoc& content, TComing coming, const TPageSetup& pages,
                                  const TSection& ownPages, bool replacesEnd, bool isFile) {
  TPlace place = FindPlace(doc, true);
  place.IsBelowTitle = place.HasTextBefore && ComesBelowTitle(doc, place, content);
  place.HasTextBefore &= !place.IsBelowTitle;
  TSection &here = *place.Here, &first = *content.Sections.front();
  TakeColumns(content, coming, coming.Model ? FindMainPart(doc, *coming.Model) : here);
  if (coming.Model) RaiseTitles(doc, content, *coming.Model);
  const bool inNotes = doc.StateFlags[sfClipNotesDoc];
  TBreakKind beginning = FindSectionBeginning(doc, here);
  if (beginning == sbContinuous) beginning = sbNextPage;
  if (inNotes && coming.Brings(first)) beginning = coming.GetBeginning(first);  // which is all that will tell of it
  const bool partsChapter = place.HasTextBefore && !StandsBelowTitle(doc, place.Pos.Par);
  const TBreakKind next = partsChapter && !inNotes ? sbNextPage : beginning;
  const bool beginsPages = !place.HasTextBefore && doc.GetPageSetupSection(here) == &here;
  const bool goesOn = coming.HasPages() && coming.BeginsWithText;
  doc.Caret = place.Pos;
  const bool isOnEmptyLine = IsOnEmptyLine(doc);
  if (!goesOn) {
    const bool isKnown = coming.HasPages() && !isFile;
    const TBreakKind own = isKnown ? coming.GetBeginning(first) : beginning;
    doc.Caret = PartPages(doc, place, std::max(own, coming.Replaced));
  }

  TPagesAround around{.Headers = GetShownHeaders(doc)};
  around.GoesOn = goesOn && place.HasTextBefore;
  if (around.GoesOn) around.Parts.insert(FindTextInFront(content, coming));
  around.EndsAsContent =
      coming.HasPages() ? (place.EndsText || replacesEnd) && coming.EndsWithText == inNotes : place.EndsText;
  around.EndsForPlace = isOnEmptyLine && (place.HasTextBefore || coming.LeavesNothing) && coming.HasPages() &&
                        !coming.EndsWithText && !around.EndsAsContent;
  if (around.EndsAsContent) {
    OpenEnd(content, coming);
    content.Sections.back()->Format.BreakKind = here.Format.BreakKind;
  } else {
    DeletePageBreak(doc, doc.Caret);
    const bool endsWithText = coming.HasPages() && coming.EndsWithText;
    // A chapter behind them doesn't run into the section in front of which it comes.
    const bool runsOn =
        endsWithText && (place.HasTextBefore || coming.ForNotes ||
                         content.Pars[content.Sections.back()->FirstPar]->Format[ppOutlineLevel] == BodyText);
    if (!EndsWithBreak(content) && !runsOn) CloseEnd(content, coming, next);
    content.Sections.end()[-2]->Format.BreakKind = next;
  }
  GiveLooks(doc, content, coming, here, pages, ownPages, around);
  if (around.EndsAsContent && place.HasTextBefore && !inNotes && !coming.Model) {  // see FindPagesInFront
    for (const auto& section : content.Sections) section->IsAnnex = coming.Brings(*section);
    CommitValue(doc, here.IsAnnex, true, [&doc] { doc.InvalidateFromPar(0); });
  }
  for (const auto& section : content.Sections) {  // mere lines share the headers of the text beside them
    const bool isChapter = coming.Brings(*section) || GetHighestLevel(content, *section) < BodyText;
    if (isChapter && !around.Parts.contains(section.get())) around.Newcomers.insert(section.get());
  }
  if (coming.Model && coming.Model != &here && !coming.HasPages())
    content.Sections.front()->PageNumberStart = here.PageNumberStart;
  ShareBeginning(doc, content, coming, here, !place.HasTextBefore, around);
  if (!beginsPages) LoseBeginning(doc, here, pages);
  return around;
}

// The text begins a section like this one at its end, to go on there.
static void GoOnLike(TDocFiles& doc, const TSection& front) {
  TSection& last = *doc.Sections.back();
  const TPageSetup pages = doc.GetPageSetupSection(front)->PageSetup;
  if (!HaveOtherMeasures(pages, doc.GetPageSetupSection(last)->PageSetup) && ShowSameHeaders(doc, front, last)) return;
  TShownHeaders shown = GetShownHeaders(doc);
  doc.Caret = BeginSection(doc, sbNextPage, TDocPos(doc.Caret));
  shown[doc.Sections.end()[-2].get()] = std::exchange(shown[&last], shown[&front]);
  TSectionSettings settings = front;
  settings.Format.BreakKind = last.Format.BreakKind;
  doc.SetSectionSettings(last, settings);
  LoseBeginning(doc, last, pages);
  CommitValue(doc, last.IsAnnex, false, [&doc] { doc.InvalidateFromPar(0); });
  KeepShownHeaders(doc, std::move(shown));
  doc.UpdateSectionRanges();
}

TPagesAround KeepPagesApart(TDocFiles& doc, TDoc& content, const TPagesOrigin& origin) {
  const int start = doc.GetSelStartPos().Par;
  if (doc.GetStory(start) != stMainText || doc.IsInTable(start)) return {};
  content.UpdateSectionRanges();
  doc.UpdateSectionRanges();
  const bool isFile = origin.IsFile, isLetterhead = IsLetterhead(doc);
  const bool intoNotes =  // whose own pages are nobody's
      doc.StateFlags[sfClipNotesDoc] && (!origin.Whole.empty() || content.Sections.size() > 1);
  if (ReplacesAll(doc) && !isLetterhead && !intoNotes)
    return TakePlaceOfAll(doc, content, Judge(content, origin.Whole, false), isFile);
  if (isLetterhead) GoOnLetterhead(doc, content);
  const auto first = origin.Whole.find(content.Sections.front().get());
  const bool isText = first == origin.Whole.end() || (first->second & csBreakKind) == sbContinuous;
  const bool beginsWithText = !isFile && isText && (HasOneKindOfPages(content) || !origin.IsForeign);
  const bool fillsSection = IsInEmptySection(doc), leavesNothing = fillsSection && LeaveOneLine(doc);
  const TSection* front = beginsWithText && !fillsSection ? FindPagesInFront(doc, content) : nullptr;
  if (front) GoOnLike(doc, *front);
  for (const auto& section : content.Sections) section->IsAnnex = false;  // it has said where the text was
  const std::optional<TBreakKind> replaced = RemoveReplacedChapter(doc, content);
  const bool isBetween = !fillsSection && LeaveSectionBefore(doc, content);
  int place = doc.GetSelStartPos().Par;
  TModel model = front || fillsSection ? TModel() : FindModel(doc, content, origin);
  if (isBetween && !model.GoesOn) PreferPagesInFront(doc, content, place, model);
  const TSection& here = *doc.GetPageSetupSection(*doc.GetSection(place));
  const bool isLikeBefore = isFile && HasOneKindOfPages(content) && model.Section && model.Section->LastPar < place;
  const TSection& shownPages = isLikeBefore ? *doc.GetPageSetupSection(*model.Section) : here;
  const bool areLines = GetHighestLevel(content, 0, content.GetStoryEnd(stMainText)) == BodyText &&
                        !HasHeaders(content, false) && !HasHeaders(content, true);
  const int pagesAt = isLikeBefore ? model.Section->LastPar : place;
  const TSection& ownPages =
      isFile && !isBetween && !fillsSection ? FindOwnPages(doc, pagesAt, origin.BehindOther, areLines) : shownPages;
  if (isFile) ForgetEmptyHeaders(content, shownPages.PageSetup);
  if (isFile && GoesBackToOwnPages(doc, content, shownPages, ownPages, origin.BehindOther))
    TakeOwnPages(content, ownPages);
  const bool bringsOthers = isFile && BringsHeaders(content, doc, shownPages, ownPages);
  const bool isPrepared = fillsSection && IsPrepared(doc, here);
  for (const bool footers : {false, true}) {
    if (isFile && isPrepared && !ShowsNone(doc, here, footers)) ForgetHeaders(content, footers);
  }
  const bool isTurned =
      isFile && !isPrepared && LieOtherwise(content.Sections.front()->PageSetup, shownPages.PageSetup);
  const bool leavesOthers = !model.Section && bringsOthers && !ShowSameHeaders(doc, shownPages, ownPages);
  if (leavesOthers && !isTurned && content.Sections.size() == 1) {  // of its own, it only keeps the headers
    TSection& section = *content.Sections.front();
    TakeColumnsOf(section, ownPages);
    const int32_t titlePage = section.PageSetup.TitlePage;
    section.PageSetup = WithLineNumbersOf(section, ownPages.PageSetup);
    section.PageSetup.TitlePage = titlePage;
  }
  const auto whole = WithoutTextOf(doc, here, content, origin.Whole);
  TComing coming = Judge(content, whole, HasOneKindOfPages(content) ? isTurned || leavesOthers : origin.IsForeign);
  coming.ForNotes = doc.StateFlags[sfClipNotesDoc];
  coming.FillsSection = fillsSection;
  coming.LeavesNothing = leavesNothing;
  coming.Replaced = replaced.value_or(sbContinuous);
  if (!coming.HasPages() && !coming.ForNotes && !isFile) EndAsText(content, *doc.GetSection(place));

  if (coming.HasPages() && !coming.BeginsWithText) {
    model = {};
    LeaveLineAtEnd(doc);
    place = doc.GetSelStartPos().Par;
  }
  if (coming.HasPages() && coming.BeginsWithText && !model.Section && FindNextSection(doc)) GoOnAtEnd(doc);
  if (!model.GoesOn) coming.Model = model.Section;
  const bool becomesSection = coming.Model && !coming.HasPages();
  coming.KeepsHeaders = becomesSection && HasHeadersOfItsOwn(doc, *model.Section);
  coming.HasTitle = coming.KeepsHeaders && content.Sections.front()->PageSetup.TitlePage == 1;
  const bool losesHeaders = (!coming.HasPages() || isPrepared) && !coming.KeepsHeaders && isFile &&
                            (HasMissingHeaders(content, doc) || bringsOthers);
  // A file has none: it is at home where it comes.
  const TSection* home = becomesSection && !isFile ? &FindHome(doc, content, *model.Section) : nullptr;
  TPageSetup pages = model.Section ? doc.GetPageSetupSection(*model.Section)->PageSetup : here.PageSetup;
  if (becomesSection) pages.TitlePage = here.PageSetup.TitlePage;  // it begins as the section behind it
  if (model.GoesOn) PlaceCaretAtEnd(doc, *model.Section);
  // Onto an empty sheet a file comes with its columns.
  const auto countColumns = [](const TDocFiles& text) { return text.Sections.front()->Format.ColumnCount; };
  coming.KeepsColumns |= isFile && isLetterhead && countColumns(content) > countColumns(doc);
  const TSection& chapter = FindChapterBeginning(doc, place, content.Pars[0]->Format[ppOutlineLevel]);
  const int32_t columns = doc.GetSection(place)->Format.ColumnCount;
  coming.IsNextChapter =
      !coming.HasPages() && !model.Section && chapter.Format.ColumnCount != columns && countColumns(content) != columns;
  if (coming.IsNextChapter && !coming.KeepsColumns) {
    for (const auto& section : content.Sections) TakeColumnsOf(*section, chapter);
    coming.KeepsColumns = true;
  }
  if (!coming.HasPages() && !becomesSection && content.Sections.size() == 1 && !coming.KeepsColumns)
    return {.LosesHeaders = losesHeaders};

  // In front of a section's end, the line that is left empty ends what comes, unless the text behind goes on on these
  // pages. Elsewhere none is left.
  const TSection* ended = FindEndThatStays(doc);
  const bool beginsPar = doc.HasSelection() && doc.Selection[0].Start.Offset == 0;
  const bool replacesEnd = beginsPar && ended && ended->Format.BreakKind != sbContinuous;
  if (beginsPar && !replacesEnd && coming.HasPages() && !coming.EndsWithText) {
    TDocPos& end = doc.Selection[0].End;
    if (end.Offset == doc.GetParLength(end.Par) - 1) end.Offset++;
  }
  if (replacesEnd) doc.Selection[0].End = {ended->LastPar, doc.GetParLength(ended->LastPar) - 1};
  DeleteSelection(doc);
  if (coming.HasPages() || coming.KeepsHeaders) FaceAlike(doc, content);
  pages.EvenOddHeaders = doc.Sections[0]->PageSetup.EvenOddHeaders;
  TakeDocumentSettings(content, doc, pages);
  if (origin.Section == 0) NumberNotesAlike(doc, content);  // a moved section keeps its own
  std::set<const TSection*> parts;
  for (const auto& section : content.Sections) {
    const bool isPart = section != content.Sections.back() && !whole.contains(section.get());
    if (coming.ForNotes && isPart) parts.insert(section.get());
  }
  const TPictureColumns pictures = GetPictureColumns(content, 0, content.GetStoryEnd(stMainText));
  const TCarriedPictures onPictures(content);
  TPagesAround around = coming.HasPages() || becomesSection
                            ? BringSections(doc, content, coming, pages, ownPages, replacesEnd, isFile)
                            : BringText(doc, content, coming, pages, isFile || content.HoldsLastSection);
  if (home) {
    for (const auto& section : content.Sections) BecomeGuest(doc, *section, *home);
  }
  FitPictures(content, pictures);
  onPictures.GoAlong();
  around.LosesHeaders = losesHeaders;
  around.Parts.merge(parts);
  return around;
}

void JoinPagesInFront(TDocFiles& doc, int par) {
  if (par == 0 || !doc.Pars[par]->Has(pfCameWithOthers)) return;
  doc.UpdateSectionRanges();
  TSection& section = *doc.GetSection(par);
  const int last = section.LastPar;
  if (section.FirstPar != par || !doc.Pars[last]->Has(pfEndsForOthers) || !SharePaper(doc, par - 1, par)) return;
  TSection& front = *doc.GetSection(par - 1);
  if (!ShowSameHeaders(doc, front, *doc.GetSection(last + 1))) return;
  doc.JoinSections(section, front);
  if (doc.GetParLength(par - 1) == 1 && !doc.IsInTable(par)) doc.DeleteText(doc.GetParRange(par - 1));
}
