#include "formats/paste/FilePages.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "formats/paste/Adoption.h"

namespace {

// A file with one kind of pages is text for any paper and margins, as long as it lies the same way.
bool Differ(const TPageSetup& a, const TPageSetup& b, bool onlyTurned) {
  if (onlyTurned) return (a.Width > a.Height) != (b.Width > b.Height);
  constexpr int32_t Rounding = 20;
  const auto differs = [&](int32_t TPageSetup::*measure) { return std::abs(a.*measure - b.*measure) > Rounding; };
  return std::ranges::any_of(
      std::initializer_list<int32_t TPageSetup::*>{&TPageSetup::Width, &TPageSetup::Height, &TPageSetup::Left,
                                                   &TPageSetup::Right, &TPageSetup::Top, &TPageSetup::Bottom},
      differs);
}

bool BringsHeaders(TDocFiles& content, const TSection& section, TDocFiles& doc,
                   const TDocEditing::THeaderFooters& shown) {
  for (size_t slot = 0; slot < shown.size(); slot++) {
    const TField* own = section.HeaderFooters[slot];
    if (own && GetHeaderLook(content, own) != GetHeaderLook(doc, shown[slot])) return true;
  }
  return false;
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

void ForgetHeaders(TDoc& content, bool footers) {
  for (const auto& section : content.Sections) {
    for (int slot = 0; slot < HeaderSlotCount; slot++) {
      if (IsFooterSlot(slot) == footers) section->HeaderFooters[static_cast<size_t>(slot)] = nullptr;
    }
  }
}

// Pages that lie like the first ones are the document's own. Others are annexes, whose headers end with them.
const TSection& FindOwnPages(TDocFiles& doc, int par) {
  const TSection& start = *doc.Sections.front();
  const TSection* section = doc.GetPageSetupSection(par);
  while (section != &start && Differ(section->PageSetup, start.PageSetup, true)) {
    section = doc.GetPageSetupSection(section->FirstPar - 1);
  }
  return *section;
}

// Pages that bring no headers show those of others; footers likewise.
void FillUp(TDocEditing::THeaderFooters& headers, const TDocEditing::THeaderFooters& others) {
  for (const auto& slots :
       {std::array{hsHeader, hsEvenHeader, hsFirstHeader}, {hsFooter, hsEvenFooter, hsFirstFooter}}) {
    if (std::ranges::any_of(slots, [&](THeaderSlot slot) { return headers[slot]; })) continue;
    for (const THeaderSlot slot : slots) headers[slot] = others[slot];
  }
}

// The text ends with a break, and nothing behind it.
void EndWithBreak(TDoc& content, TBreakKind kind) {
  const int last = content.GetStoryEnd(stMainText);
  content.InsertSectionBreak(kind, {last, content.GetParLength(last) - 1});
  content.SetParContent(last + 1, {});
}

void DeleteSelection(TDocFiles& doc) {
  if (!doc.HasSelection()) return;
  doc.ReplaceText(doc.Selection[0], u"");
  doc.Selection.Reset();
}

// The text that comes in first goes on with what stands before it.
void TakePages(TSection& first, const TSection& here, const TPageSetup& pages) {
  const TSectionFormat columns = first.Format;
  first.AssignFormat(here);
  first.Format = columns;
  first.PageSetup = pages;
}

// The section now stands behind what came in: neither a title page nor a first number begins there any more.
void LoseBeginning(TDocFiles& doc, TSection& section, const TPageSetup& pages) {
  TSectionSettings settings = section;
  settings.PageSetup = pages;
  settings.PageSetup.TitlePage = 0;
  settings.PageNumberStart = -1;
  doc.SetSectionSettings(section, settings);
}

}  // namespace

int FilesWithoutHeaders = 0;

TPagesAround KeepPagesApart(TDocFiles& doc, TDoc& content, bool isFile, bool behindOther) {
  const TDocPos place = doc.GetSelStartPos();
  if (doc.GetStory(place.Par) != stMainText || doc.IsInTable(place.Par)) return {};
  content.UpdateSectionRanges();
  doc.UpdateSectionRanges();
  const bool single = std::all_of(content.Sections.begin(), content.Sections.end() - 1,
                                  [](const auto& section) { return section->Format.BreakKind == sbContinuous; });
  if (ReplacesAll(doc)) return {.EndsAsContent = isFile && content.Sections.size() > 1};
  // Many files have empty headers, which look like none.
  for (const bool footers : {false, true}) {
    if (isFile && !HasHeaders(content, footers)) ForgetHeaders(content, footers);
  }

  // Do the pages that come in fit those here?
  TSection& first = *content.Sections.front();
  const TPageSetup& lastPages = content.GetPageSetupSection(*content.Sections.back())->PageSetup;
  const TSection& shownPages = *doc.GetPageSetupSection(*doc.GetSection(place.Par));
  const TPageSetup pages = shownPages.PageSetup;
  const bool isText = single && !(isFile && Differ(first.PageSetup, pages, true));
  const int32_t columns = doc.GetSection(place.Par)->Format.ColumnCount;
  const bool bringsColumns = isFile && first.Format.ColumnCount > 1 && columns == 1;
  const auto losesHeaders = [&](bool footers) { return HasHeaders(content, footers) && !HasHeaders(doc, footers); };
  const bool losesOther = behindOther && BringsHeaders(content, first, doc, GetShownHeaders(doc)[&shownPages]);
  if (isFile && isText && (losesHeaders(false) || losesHeaders(true) || losesOther)) FilesWithoutHeaders++;
  if (isText && content.Sections.size() == 1 && !bringsColumns) return {};
  const bool firstApart =
      !isText && (Differ(first.PageSetup, pages, single) ||
                  (!single && BringsHeaders(content, first, doc, GetShownHeaders(doc)[&shownPages])));
  const bool whole = isFile || content.HoldsLastSection;
  const bool lastApart = whole && !isText && Differ(lastPages, pages, single);

  // The place begins a section where they don't.
  DeleteSelection(doc);
  TDocPos pos = doc.GetSelStartPos();
  const bool atParEnd = pos.Offset == doc.GetParLength(pos.Par) - 1;
  const bool atEnd = atParEnd && pos.Par == doc.GetStoryEnd(stMainText);
  const bool hasTextBehind = atParEnd && !atEnd && !doc.IsInTable(pos.Par + 1);
  const bool columnsApart = first.Format.ColumnCount != columns && !doc.Pars[pos.Par]->GetSectionBreak();
  if ((firstApart || lastApart || columnsApart) && pos.Offset > 0 && hasTextBehind) pos = {pos.Par + 1, 0};
  TSection& here = *doc.GetSection(pos.Par);
  const bool hasTextBefore = pos.Offset > 0 || pos.Par > here.FirstPar;
  const bool otherColumns = !firstApart && first.Format.ColumnCount != here.Format.ColumnCount;
  const bool beginsPage = !hasTextBefore && doc.GetPageSetupSection(here) == &here;
  if (hasTextBefore && (firstApart || otherColumns)) {
    doc.InsertSectionBreak(firstApart ? sbNextPage : sbContinuous, pos);
    pos = {pos.Par + 1, 0};
  } else if (firstApart && !beginsPage) {
    doc.SetSectionBreakType(pos.Par - 1, sbNextPage);
  }
  doc.Caret = pos;

  // Either side takes what the other had at this place.
  TPagesAround around = {.Headers = GetShownHeaders(doc)};
  const bool newlyFacing = pages.EvenOddHeaders && !first.PageSetup.EvenOddHeaders;
  for (const auto& section : content.Sections) {
    if (isText) section->HeaderFooters = {};
    if (newlyFacing) section->HeaderFooters[hsEvenHeader] = section->HeaderFooters[hsEvenFooter] = nullptr;
    // These belong to the whole document.
    section->PageSetup.MirrorMargins = pages.MirrorMargins;
    section->PageSetup.EvenOddHeaders = pages.EvenOddHeaders;
    section->EndnoteOptions.Position = doc.Sections[0]->EndnoteOptions.Position;
  }

  // The end of what comes in, likewise.
  around.EndsAsContent =
      atEnd && whole && !isText && (lastApart || HasHeaders(content, false) || HasHeaders(content, true));
  const bool endsInOtherColumns = whole && content.Sections.back()->Format.ColumnCount != here.Format.ColumnCount;
  const bool beforeTitle = whole && firstApart && beginsPage && pages.TitlePage;
  const bool endsWithBreak = !around.EndsAsContent && (lastApart || endsInOtherColumns || beforeTitle);
  const bool joins = isText || !(firstApart || endsWithBreak);  // with all that stands behind the place
  if (joins || (!beginsPage && !firstApart)) TakePages(first, here, pages);
  if (joins || !beginsPage) LoseBeginning(doc, here, pages);
  if (endsWithBreak) EndWithBreak(content, isText ? sbContinuous : sbNextPage);

  // Pages of its own keep their headers, on even pages too.
  const auto shownHere = around.Headers[doc.GetPageSetupSection(here)];
  const auto shownByOwn = around.Headers[&FindOwnPages(doc, std::max(0, pos.Par - 1))];
  content.UpdateSectionRanges();
  for (auto& [section, headers] : GetShownHeaders(content)) {
    const bool goesOn = isText || (section == content.Sections.front().get() && !firstApart);
    const bool isEnd = around.EndsAsContent && section == content.Sections.back().get();
    if (newlyFacing) {
      headers[hsEvenHeader] = headers[hsHeader];
      headers[hsEvenFooter] = headers[hsFooter];
    }
    FillUp(headers, shownByOwn);
    around.Headers[isEnd ? &here : section] = goesOn ? shownHere : headers;
  }
  return around;
}
