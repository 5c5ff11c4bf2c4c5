#include "formats/paste/FilePages.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <span>

#include "document/model/PageMeasures.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/PartedPars.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Adoption.h"

namespace {

// A file with one kind of pages is text for any paper and margins, as long as it lies the same way.
bool Differ(const TPageSetup& a, const TPageSetup& b, bool onlyTurned) {
  return onlyTurned ? (a.Width > a.Height) != (b.Width > b.Height) : HaveOtherMeasures(a, b);
}

constexpr THeaderSlot HeadersAndFooters[][3] = {{hsHeader, hsEvenHeader, hsFirstHeader},
                                                {hsFooter, hsEvenFooter, hsFirstFooter}};

bool HasAny(const TDocEditing::THeaderFooters& headers, std::span<const THeaderSlot> slots) {
  return std::ranges::any_of(slots, [&](THeaderSlot slot) { return headers[slot]; });
}

// Whether they are others than those shown. Where there are none, those of the document's own pages take their place.
bool BringsHeaders(TDocFiles& content, const TDocEditing::THeaderFooters& headers, TDocFiles& doc,
                   const TDocEditing::THeaderFooters& shown, const TDocEditing::THeaderFooters& shownByOwn) {
  return std::ranges::any_of(HeadersAndFooters, [&](const auto& slots) {
    const bool hasAny = HasAny(headers, slots);
    return std::ranges::any_of(slots, [&](THeaderSlot slot) {
      const THeaderLook look = GetHeaderLook(doc, shown[slot]);
      if (!hasAny) return GetHeaderLook(doc, shownByOwn[slot]) != look;
      return headers[slot] && GetHeaderLook(content, headers[slot]) != look;
    });
  });
}

bool HasHeaders(TDocFiles& doc, bool footers) {
  return std::ranges::any_of(doc.Sections, [&](const auto& section) {
    for (int slot = 0; slot < HeaderSlotCount; slot++) {
      const TField* header = section->HeaderFooters[static_cast<size_t>(slot)];
      if (IsFooterSlot(slot) == footers && !GetHeaderLook(doc, header).IsEmpty()) return true;
    }
    return false;
  });
}

bool HasMissingHeaders(TDocFiles& content, TDocFiles& doc) {
  return std::ranges::any_of(std::array{false, true},
                             [&](bool footers) { return HasHeaders(content, footers) && !HasHeaders(doc, footers); });
}

void ForgetHeaders(TDoc& content, bool footers) {
  for (const auto& section : content.Sections) {
    for (int slot = 0; slot < HeaderSlotCount; slot++) {
      if (IsFooterSlot(slot) == footers) section->HeaderFooters[static_cast<size_t>(slot)] = nullptr;
    }
  }
}

bool LookAlike(TDocFiles& doc, const TDocEditing::THeaderFooters& a, const TDocEditing::THeaderFooters& b) {
  const auto look = [&](const TField* header) { return GetHeaderLook(doc, header); };
  return std::ranges::equal(a, b, {}, look, look);
}

// Files come one behind the other, perhaps with a new line between them. None is a part of the one before: they stand
// on the pages in front of the first.
const TSection& FindOwnPages(TDocFiles& doc, int par, bool behindOther) {
  const TOperation *last = nullptr, *firstFile = nullptr;
  for (int i = doc.UndoIndex; i >= 0; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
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
  return *pagesOf(start.Par - (start.Offset == 0));
}

// Pages that bring no headers show those of others; footers likewise.
void FillUp(TDocEditing::THeaderFooters& headers, const TDocEditing::THeaderFooters& others) {
  for (const auto& slots : HeadersAndFooters) {
    if (HasAny(headers, slots)) continue;
    for (const THeaderSlot slot : slots) headers[slot] = others[slot];
  }
}

// The text ends with a break, and nothing behind it.
void EndWithBreak(TDoc& content, TBreakKind kind) {
  if (const int end = content.GetStoryEnd(stMainText); content.IsRowEnd(end)) InsertEmptyPar(content, end + 1);
  const int last = content.GetStoryEnd(stMainText);
  content.InsertSectionBreak(kind, {last, content.GetParLength(last) - 1});
  content.SetParContent(last + 1, {});
}

void DeleteSelection(TDocFiles& doc) {
  if (!doc.HasSelection()) return;
  doc.ReplaceText(doc.Selection[0], u"");
  doc.Selection.Reset();
}

bool HasOneKindOfPages(TDoc& content) {
  return content.GetPageSetupSection(*content.Sections.back()) == content.Sections.front().get();
}

// The text that comes in first goes on with what stands before it, and takes along what goes on behind it.
void TakePages(TDoc& content, const TSection& here, const TPageSetup& pages, bool hasTextBefore) {
  TSection& first = *content.Sections.front();
  std::vector<TSection*> following;
  for (const auto& section : content.Sections) {
    if (section.get() != &first && content.GetPageSetupSection(*section) == &first) following.push_back(section.get());
  }
  for (TSection* section : following) section->PageSetup = WithLineNumbersOf(*section, pages);
  const TSectionFormat columns = first.Format;
  const TPageSetup own = WithLineNumbersOf(hasTextBefore ? here : first, pages);
  first.AssignFormat(here);
  first.Format = columns;
  first.PageSetup = own;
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
  if (!endsLine && pos.Offset == 0) doc.Pars[pos.Par]->Flags |= pfAddedForOthers;
  if (!endsLine) return {pos.Par + 1, 0};
  doc.DeleteText(MakeFragment(pos.Par, 0, pos.Par + 1, 0));
  return pos;
}

// The place begins a section behind a continuous break. Columns are level only before such a break: it stays.
TDocPos TurnPage(TDocFiles& doc, const TDocPos& pos) {
  if (doc.GetSection(pos.Par - 1)->Format.ColumnCount == 1) {
    doc.SetSectionBreakType(pos.Par - 1, sbNextPage);
    return pos;
  }
  InsertEmptyPar(doc, pos.Par);
  return BeginSection(doc, sbNextPage, {pos.Par + 1, 0});
}

// Whether nothing but empty lines stand between the place and the end of its section, and text before it.
bool EndsSection(TDocFiles& doc, const TDocPos& pos) {
  const TSection& section = *doc.GetSection(pos.Par);
  if (&section == doc.Sections.back().get() || pos.Par == section.FirstPar) return false;
  for (int par = pos.Par; par <= section.LastPar; par++) {
    if (doc.GetParLength(par) > 1 || doc.IsInTable(par)) return false;
  }
  return true;
}

// Whether the place is the only paragraph of pages that were begun for what comes in.
bool StandsOnNewPages(TDocFiles& doc) {
  const TSection& section = *doc.GetSection(doc.GetSelStartPos().Par);
  return &section == doc.Sections.back().get() && section.Index > 0 && section.FirstPar == section.LastPar &&
         doc.GetParLength(section.FirstPar) == 1 && doc.GetPageSetupSection(section) == &section;
}

// Behind pages that lie the other way, a file for the document's own ones goes on with these, as mere text does.
bool GoesBackToOwnPages(TDoc& content, const TSection& shownPages, const TSection& ownPages) {
  const TPageSetup& pages = content.Sections.front()->PageSetup;
  return HasOneKindOfPages(content) && Differ(pages, shownPages.PageSetup, true) &&
         !Differ(pages, ownPages.PageSetup, true);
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

// How the pages that come in go with those here.
struct TComparison {
  bool IsText;      // they bring no pages of their own
  bool FitsAsItIs;  // nor does any section need to change
  bool LosesHeaders;
  bool WithEnd;     // the last section comes too, not only a piece of text
  bool FirstApart;  // the first pages can't go on with what stands before them
  bool LastApart;   // what stands behind the place can't go on with the last ones
};

TComparison Compare(TDocFiles& doc, TDoc& content, const TSection& shownPages, const TSection& ownPages, bool isFile,
                    bool behindOther) {
  const TSection& first = *content.Sections.front();
  const TSection& last = *content.GetPageSetupSection(*content.Sections.back());
  const TPageSetup& pages = shownPages.PageSetup;
  const bool single = HasOneKindOfPages(content);
  TShownHeaders shown = GetShownHeaders(doc);
  const bool behindHeaders = isFile && !LookAlike(doc, shown[&shownPages], shown[&ownPages]);
  const auto brings = [&](const TDocEditing::THeaderFooters& headers) {
    return BringsHeaders(content, headers, doc, shown[&shownPages], shown[&ownPages]);
  };
  const auto bringsOthers = [&] { return brings(first.HeaderFooters); };
  const bool keepsHeaders = !single || behindHeaders || (isFile && StandsOnNewPages(doc));

  TComparison result{.WithEnd = isFile || content.HoldsLastSection};
  result.IsText = single && !(isFile && Differ(first.PageSetup, pages, true)) && !(keepsHeaders && bringsOthers());
  if (result.IsText) {
    const int32_t columns = doc.GetSection(doc.GetSelStartPos().Par)->Format.ColumnCount;
    const bool bringsColumns = isFile && first.Format.ColumnCount > 1 && columns == 1;
    result.FitsAsItIs = content.Sections.size() == 1 && !bringsColumns;
    result.LosesHeaders = isFile && (HasMissingHeaders(content, doc) || (behindOther && bringsOthers()));
  } else {
    result.FirstApart = Differ(first.PageSetup, pages, single) || (keepsHeaders && bringsOthers());
    const bool endsWithOthers = isFile && keepsHeaders && brings(GetShownHeaders(content)[&last]);
    result.LastApart = result.WithEnd && (endsWithOthers || Differ(last.PageSetup, pages, single));
  }
  return result;
}

// Where the content comes in, and what becomes of the sections there.
struct TPlan {
  TDocPos Place;
  TSection* Here;  // it will stand behind the content
  std::optional<TBreakKind> BreakBefore, BreakBehind;
  bool TurnsPage;        // at the break that stands before the place
  bool EndsAsContent;    // see TPagesAround
  bool FirstTakesPages;  // the first section of the content those here
  bool HereLosesBeginning;
};

TPlan MakePlan(TDocFiles& doc, TDoc& content, const TComparison& compared, const TPageSetup& pages, int32_t columns) {
  const int32_t firstColumns = content.Sections.front()->Format.ColumnCount;
  const int32_t lastColumns = content.Sections.back()->Format.ColumnCount;
  const bool firstApart = compared.FirstApart;

  // The place begins a section where the pages don't fit.
  TDocPos pos = doc.GetSelStartPos();
  const int32_t mark = doc.GetParLength(pos.Par) - 1;
  const bool atEnd = pos.Offset == mark && pos.Par == doc.GetStoryEnd(stMainText);
  const bool endsInBreak =
      firstApart && pos.Offset == mark - 1 && doc.Pars[pos.Par]->GetChar(pos.Offset) == scPageBreak;
  const bool hasTextBehind =
      (pos.Offset == mark || endsInBreak) && pos.Par < doc.GetStoryEnd(stMainText) && !doc.IsInTable(pos.Par + 1);
  const bool columnsApart = firstColumns != columns && !doc.Pars[pos.Par]->GetSectionBreak();
  if (firstApart && EndsSection(doc, pos))
    pos = {doc.GetSection(pos.Par)->LastPar + 1, 0};
  else if ((firstApart || compared.LastApart || columnsApart) && pos.Offset > 0 && hasTextBehind)
    pos = {pos.Par + 1, 0};
  TSection& here = *doc.GetSection(pos.Par);
  const bool hasTextBefore = pos.Offset > 0 || pos.Par > here.FirstPar;
  const bool beginsPage = !hasTextBefore && doc.GetPageSetupSection(here) == &here;

  TPlan plan{.Place = pos, .Here = &here};
  const bool hasLevelColumns =
      here.Format.ColumnCount > 1 && here.Format.BreakKind == sbContinuous && &here != doc.Sections.back().get();
  if (hasTextBefore && firstApart) plan.BreakBefore = hasLevelColumns ? sbContinuous : sbNextPage;
  if (hasTextBefore && !firstApart && firstColumns != here.Format.ColumnCount) plan.BreakBefore = sbContinuous;
  plan.TurnsPage = firstApart && (hasTextBefore ? hasLevelColumns : !beginsPage);

  plan.EndsAsContent = atEnd && compared.WithEnd && !compared.IsText &&
                       (compared.LastApart || HasHeaders(content, false) || HasHeaders(content, true));
  const bool beforeTitle = firstApart && beginsPage && pages.TitlePage;
  const bool endsApart = compared.LastApart || lastColumns != here.Format.ColumnCount || beforeTitle;
  if (compared.WithEnd && !plan.EndsAsContent && endsApart) {
    plan.BreakBehind = compared.IsText ? sbContinuous : sbNextPage;
  }
  const bool joins = compared.IsText || !(firstApart || plan.BreakBehind);  // with all that stands behind the place
  plan.FirstTakesPages = joins || (!beginsPage && !firstApart);
  plan.HereLosesBeginning = joins || !beginsPage;
  return plan;
}

// What belongs to the whole document, the content takes from it.
void TakeDocumentSettings(TDoc& content, const TDocFiles& doc, const TPageSetup& pages) {
  for (const auto& section : content.Sections) {
    section->PageSetup.MirrorMargins = pages.MirrorMargins;
    section->PageSetup.EvenOddHeaders = pages.EvenOddHeaders;
    section->EndnoteOptions.Position = doc.Sections[0]->EndnoteOptions.Position;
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

// The document's own text gives way as a whole.
TPagesAround TakePlaceOfAll(TDocFiles& doc, TDoc& content, bool isFile) {
  const bool hasOneKind = HasOneKindOfPages(content), hasChosen = HasChosenPages(doc);
  const TSection &here = *doc.Sections.front(), &first = *content.Sections.front();
  if (!isFile && hasOneKind && hasChosen) content.HoldsLastSection = false;
  // Of a selected text, this section is the one that stays.
  if (!isFile && !content.HoldsLastSection && hasOneKind) TakePages(content, here, here.PageSetup, false);
  const bool fits = hasChosen || (first.Format.ColumnCount == 1 && !Differ(first.PageSetup, here.PageSetup, true));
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

TPagesAround KeepPagesApart(TDocFiles& doc, TDoc& content, bool isFile, bool behindOther) {
  const int place = doc.GetSelStartPos().Par;
  if (doc.GetStory(place) != stMainText || doc.IsInTable(place)) return {};
  content.UpdateSectionRanges();
  doc.UpdateSectionRanges();
  const bool isLetterhead = IsLetterhead(doc);
  if (ReplacesAll(doc) && !isLetterhead) return TakePlaceOfAll(doc, content, isFile);
  if (isLetterhead) GoOnLetterhead(doc, content);
  const TSection& shownPages = *doc.GetPageSetupSection(*doc.GetSection(place));
  const TSection& ownPages = isFile ? FindOwnPages(doc, place, behindOther) : shownPages;
  TPageSetup pages = shownPages.PageSetup;
  if (isFile) ForgetEmptyHeaders(content, pages);
  const int32_t columns = doc.GetSection(place)->Format.ColumnCount;
  const bool goesBack = isFile && GoesBackToOwnPages(content, shownPages, ownPages);
  const bool losesHeaders = goesBack && HasMissingHeaders(content, doc);
  if (goesBack) TakeOwnPages(content, ownPages);
  const TComparison compared = Compare(doc, content, shownPages, ownPages, isFile, behindOther);
  if (compared.FitsAsItIs) return {.LosesHeaders = compared.LosesHeaders};

  DeleteSelection(doc);
  if (!compared.IsText) FaceAlike(doc, content);
  pages.EvenOddHeaders = doc.Sections[0]->PageSetup.EvenOddHeaders;
  TSection& first = *content.Sections.front();
  TakeDocumentSettings(content, doc, pages);
  const TPlan plan = MakePlan(doc, content, compared, pages, columns);
  TSection& here = *plan.Here;

  TDocPos pos = plan.Place;
  if (plan.BreakBehind == sbNextPage) DeletePageBreak(doc, pos);
  const bool partsText = plan.BreakBefore == sbNextPage && !doc.Pars[pos.Par - (pos.Offset == 0)]->HoldsBreak(false);
  if (plan.BreakBefore == sbNextPage) pos = DeletePageBreakBefore(doc, pos);
  if (plan.BreakBefore) pos = BeginSection(doc, *plan.BreakBefore, pos);
  if (partsText) doc.Pars[pos.Par - 1]->Flags |= pfEndsForOthers;
  if (plan.TurnsPage) pos = TurnPage(doc, pos);
  doc.Caret = pos;

  // Either side takes what the other had at this place.
  TPagesAround around = {.Headers = GetShownHeaders(doc),
                         .EndsAsContent = plan.EndsAsContent,
                         .LosesHeaders = compared.LosesHeaders || losesHeaders};
  if (compared.IsText) ForgetHeaders(content, false), ForgetHeaders(content, true);
  const bool hasTextBefore = pos.Offset > 0 || pos.Par > doc.GetSection(pos.Par)->FirstPar;
  if (plan.FirstTakesPages) TakePages(content, here, pages, hasTextBefore);
  if (plan.HereLosesBeginning) LoseBeginning(doc, here, pages);
  if (plan.BreakBehind) EndWithBreak(content, *plan.BreakBehind);

  // Pages of its own keep their headers.
  const auto shownHere = around.Headers[doc.GetPageSetupSection(here)];
  const auto shownByOwn = around.Headers[&ownPages];
  content.UpdateSectionRanges();
  for (auto& [section, headers] : GetShownHeaders(content)) {
    const bool goesOn = compared.IsText || (section == &first && !compared.FirstApart);
    const bool isEnd = plan.EndsAsContent && section == content.Sections.back().get();
    FillUp(headers, shownByOwn);
    around.Headers[isEnd ? &here : section] = goesOn ? shownHere : headers;
  }
  return around;
}

bool BringsSectionEndBack(TDocFiles& doc, TDoc& content) {
  const TDocPos place = doc.GetSelStartPos();
  if (content.Sections.size() == 1 || doc.GetStory(place.Par) != stMainText || doc.IsInTable(place.Par)) return false;
  content.UpdateSectionRanges();
  if (doc.HasSelection()) {
    const TSection &section = *doc.GetSection(place.Par), &first = *content.Sections.front();
    return doc.HasSingleSelection() && doc.Selection[0].End >= doc.GetParEndPos(section.LastPar) &&
           doc.Pars[section.LastPar]->GetSectionBreak() && static_cast<const TSectionSettings&>(first) == section;
  }
  if (!doc.CanUndo()) return false;
  const TCompoundFragment& cut = doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->SelectionBefore;
  if (cut.Count() != 1 || cut.IsCaretOnly() || cut[0].Start.Par != place.Par) return false;
  if (std::abs(cut[0].Start.Offset - place.Offset) > 1) return false;  // a space may have come or gone there
  const int last = content.GetStoryEnd(stMainText), pars = cut[0].End.Par - place.Par;
  return last == pars || last + 1 == pars;
}

TPagesAround TakeSectionEndBack(TDocFiles& doc, TDoc& content) {
  const int place = doc.GetSelStartPos().Par;
  std::optional<TSectionBeginning> beginning = FindBeginningOfJoinedSection(doc);
  if (doc.HasSelection()) {
    const TDocPos& end = doc.Selection[0].End;
    beginning.emplace(*doc.GetSection(std::min(end.Par + (end.Offset > 0), doc.GetStoryEnd(stMainText))));
  }
  DeleteSelection(doc);
  TPagesAround around{.Headers = GetShownHeaders(doc)};
  // Headers of theirs had gone to the next section, which had none.
  const auto before = GetShownHeaders(content)[content.Sections.end()[-2].get()];
  TSection& next = *doc.GetSection(place);
  if (beginning) beginning->GiveTo(doc, next);
  const auto own = next.HeaderFooters;
  auto kept = own;
  for (size_t slot = 0; slot < own.size(); slot++) {
    if (!own[slot] || !before[slot] || GetHeaderLook(doc, own[slot]) != GetHeaderLook(content, before[slot])) continue;
    std::erase_if(around.Headers, [&](const auto& section) { return section.second[slot] == own[slot]; });
    kept[slot] = nullptr;
  }
  doc.SetSectHeaders(next, kept);
  for (size_t slot = 0; slot < own.size(); slot++) {
    if (own[slot] != kept[slot]) doc.DeleteHeaderFooter(*own[slot]);
  }
  return around;
}
