#include "formats/paste/FilePages.h"

#include <algorithm>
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

std::u16string TextOf(TDocFiles& doc, const TField* header) {
  const std::u16string text = header ? doc.GetText(doc.GetFieldRange(*header), stCodes) : u"";
  return text == u"^p" ? u"" : text;
}

// Pictures are taken for different ones.
bool BringsHeaders(TDocFiles& content, const TSection& section, TDocFiles& doc,
                   const TDocEditing::THeaderFooters& shown) {
  for (size_t slot = 0; slot < shown.size(); slot++) {
    const std::u16string text = TextOf(content, section.HeaderFooters[slot]);
    if (section.HeaderFooters[slot] && (text != TextOf(doc, shown[slot]) || text.find(u"^g") != text.npos)) return true;
  }
  return false;
}

bool HasHeaders(TDocFiles& doc) {
  return std::ranges::any_of(doc.Sections, [&](const auto& section) {
    return std::ranges::any_of(section->HeaderFooters,
                               [&](const TField* header) { return !TextOf(doc, header).empty(); });
  });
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

TPagesAround KeepPagesApart(TDocFiles& doc, TDoc& content, bool isFile) {
  const TDocPos place = doc.GetSelStartPos();
  if (doc.GetStory(place.Par) != stMainText || doc.IsInTable(place.Par)) return {};
  content.UpdateSectionRanges();
  doc.UpdateSectionRanges();
  const bool single = std::all_of(content.Sections.begin(), content.Sections.end() - 1,
                                  [](const auto& section) { return section->Format.BreakKind == sbContinuous; });
  if (ReplacesAll(doc)) return {.EndsAsContent = isFile && content.Sections.size() > 1};

  // Do the pages that come in fit those here?
  TSection& first = *content.Sections.front();
  const TPageSetup& lastPages = content.GetPageSetupSection(*content.Sections.back())->PageSetup;
  const TSection& shownPages = *doc.GetPageSetupSection(*doc.GetSection(place.Par));
  const TPageSetup pages = shownPages.PageSetup;
  const bool isText = single && !(isFile && Differ(first.PageSetup, pages, true));
  if (isText && content.Sections.size() == 1) return {};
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
  if ((firstApart || lastApart) && pos.Offset > 0 && atParEnd && !atEnd) pos = {pos.Par + 1, 0};
  TSection& here = *doc.GetSection(pos.Par);
  const bool hasTextBefore = pos.Offset > 0 || pos.Par > here.FirstPar;
  const bool otherColumns = !firstApart && first.Format.ColumnCount != here.Format.ColumnCount;
  if (hasTextBefore && (firstApart || otherColumns)) {
    doc.InsertSectionBreak(firstApart ? sbNextPage : sbContinuous, pos);
    pos = {pos.Par + 1, 0};
  }
  doc.Caret = pos;

  // Either side takes what the other had at this place.
  TPagesAround around = {.Headers = GetShownHeaders(doc)};
  for (const auto& section : content.Sections) {
    if (isText) section->HeaderFooters = {};
    section->PageSetup.MirrorMargins = pages.MirrorMargins;  // of the whole document, like the next one
    section->PageSetup.EvenOddHeaders = pages.EvenOddHeaders;
  }
  if (isText || (hasTextBefore && !firstApart)) {
    TakePages(first, here, pages);
    around.Headers[&first] = around.Headers[doc.GetPageSetupSection(here)];
  }
  if (isText || hasTextBefore) LoseBeginning(doc, here, pages);

  // The end of what comes in, likewise.
  around.EndsAsContent = atEnd && whole && !isText && (lastApart || HasHeaders(content));
  const bool endsInOtherColumns = whole && content.Sections.back()->Format.ColumnCount != here.Format.ColumnCount;
  if (!around.EndsAsContent && (lastApart || endsInOtherColumns)) {
    EndWithBreak(content, isText ? sbContinuous : sbNextPage);
  }
  // Elsewhere what comes in goes on with the headers of the pages before.
  if (here.Index == 0 && !hasTextBefore) around.Headers[content.Sections.front().get()] = around.Headers[&here];
  if (around.EndsAsContent) around.Headers.erase(&here);
  return around;
}
