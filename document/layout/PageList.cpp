// Makes pages one after the other, as far as somebody asks, and finds the page of a position. After a change only what
// the change can have moved is laid out again.
#include "document/layout/EditedHeader.h"
#include "document/layout/PageBuilder.h"
#include "document/layout/RangeLayout.h"
#include "document/layout/Statistics.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Folds.h"
#include "document/model/StateFlags.h"
#include "document/model/StyledTexts.h"
#include "foundation/core/Progress.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/graphics/ScreenMeasures.h"

namespace {

constexpr int32_t MaxDraftWidth = 126720;

// Each floating shape starts its page again: where there are some, the pages of a draft are short.
int32_t GetDraftHeight(TDocLayout& doc) { return doc.HasFloatingShapes() ? 31680 : 126720; }

// The first of those shapes has come or the last one gone, perhaps in a header, which a draft doesn't show.
bool HasOtherDraftHeight(TDocLayout& doc) {
  return doc.IsDraft() && !doc.Pages.empty() && doc.Pages[0]->Height() != GetDraftHeight(doc);
}

// Headers and footers that show text of a style may grow with what is written there. Their tags are read, as the index
// of fields must not be asked in the middle of a change.
bool IsInHeaderStyle(TDocLayout& doc, TPar& par) {
  if (doc.StoryCounts[stHeadersFooters] == 0) return false;
  for (int i = doc.GetStoryStart(stHeadersFooters); i <= doc.GetStoryEnd(stHeadersFooters); i++) {
    for (const auto& [kind, handle] : doc.Pars[i]->Content.FieldTags()) {
      const TField* field = TField::FromHandle(handle);
      if (!field || !field->IsField(ftStyleRef)) continue;
      const TStyleRefField shown = ParseStyleRefField(doc.Styles, field->Code);
      if (shown.StyleIndex == par.Format[ppStyle] || !FindWordsWithCharStyle(par, shown.CharStyle).IsEmpty())
        return true;
    }
  }
  return false;
}

}  // namespace

TDocLayout::TDocLayout() {
  FieldWords = FieldChars = -1;  // not counted yet
  DpiX = DpiY = ScreenPixelsPerInch;
}

TDocLayout::~TDocLayout() { FreePages(); }

// --- Making pages

void TDocLayout::Paginate(int from, int last) {
  TDocModel* const unsafeBefore = UnsafeDoc;
  BeginUnsafeChange();
  if (StateFlags[sfListsStale]) {  // longer numbers may change earlier pages too
    RenumberLists();
    if (PostActions.FirstPage != TPostActions::None) from = std::min(from, PostActions.FirstPage);
  }
  std::optional<TEditedHeaderLayout> edited;
  if (EditedField) edited.emplace(*this);
  TField* const editedField = std::exchange(EditedField, edited ? nullptr : EditedField);

  StateFlags[sfPaginationCapped] = StateFlags[sfFloatingShapesCached] = false;
  if (HasOtherDraftHeight(*this)) from = 0;
  from = std::clamp(from, 0, PageCount());
  while (PageCount() > from) Pages.pop_back();
  StateFlags[sfPaginated] = IsLayoutComplete();
  int emptyPages = 0;
  while (!StateFlags[sfPaginated] && last >= PageCount()) {
    MakePage();
    // A page may stay empty so that a section begins on an odd or even one. More than that is a text that cannot be
    // placed.
    emptyPages = IsBlank(*Pages.back()) ? emptyPages + 1 : 0;
    StateFlags[sfPaginated] = IsLayoutComplete() || emptyPages > 2;
  }
  if (StateFlags[sfPaginated]) {
    if (!IsDraft()) ScreenPageCount = PageCount();
    if (FieldPageCount <= 0) UpdateSectionPages();  // later on, UpdatePageFields does it
    FieldPageCount = CountTextPages(*this);
    if (from < PageCount()) StateFlags.set(sfPageFieldsStale);
  }

  EditedField = editedField;
  edited.reset();
  EndUnsafeChange();
  UnsafeDoc = unsafeBefore;  // a hidden document may be laid out in the middle of another one's change
  ArrangePages();
}

void TDocLayout::MakePage() {
  const auto make = [this](THeaderResults results) {
    Pages.push_back(std::make_unique<TPage>(this));
    TPage& page = *Pages.back();
    page.PageIndex = PageCount() - 1;
    if (page.PageIndex > 0) {  // notes that found no room before
      const TPage& before = *Pages[static_cast<size_t>(page.PageIndex) - 1];
      if (before.Footnotes) page.Footnotes = std::make_unique<TCompoundFragment>(*before.Footnotes);
      if (before.Endnotes) page.Endnotes = std::make_unique<TCompoundFragment>(*before.Endnotes);
    }
    const TLastMainLine last = FindLastMainLine(*this);
    const bool next = last.Ended && !page.Footnotes && !page.Endnotes;
    page.HeaderSection = GetSection(std::min(next ? last.Par + 1 : last.Par, GetStoryEnd(stMainText)));
    page.Section = GetPageSetupSection(*page.HeaderSection);

    TPageBuilder builder(page);
    if (IsDraft()) {
      const TDraftMetrics& draft = GetDraftMetrics();
      page.Bounds = {0, 0, 2 * draft.Margin + draft.Width, GetDraftHeight(*this)};
    } else {
      const TPageSetup& setup = page.Section->PageSetup;
      page.Bounds = {0, 0, setup.Width, setup.Height};
      page.Margins.top = setup.Top;
      page.Margins.bottom = setup.Bottom;
      if (!StateFlags[sfNoHeadersFooters]) builder.LayoutHeadersAndFooters(results);
    }
    builder.LayoutBody();
  };

  make(hrNew);
  // A header may show text of its own page, which begins where the header ends. Where a lower one lets in text that
  // makes it higher again, it stays high.
  for (int i = 0; i < 2; i++) {
    const int32_t growth = TPageBuilder(*Pages.back()).RefreshHeadersAndFooters();
    if (growth == 0 || (i > 0 && growth < 0)) break;
    Pages.pop_back();
    make(hrKept);
  }

  TPage& page = *Pages.back();
  if (!IsDraft()) {  // while its boxes are at hand
    page.UpdatePixelRects();
    page.ArrangedDpi = DpiY;
  }
  if (!IsBlank(page)) return;
  page.DropHeaderAndFooter();  // a page without a body stays blank
  page.HeaderField = page.FooterField = nullptr;
}

bool TDocLayout::IsParPlacedToEnd(int par) const {
  const TPar& text = *Pars[par];
  if (text.Length() == 0) return !Pages.empty();
  return !text.Lines.IsEmpty() && text.Lines.Last()->Box && text.Lines.Last()->EndChar() >= text.Length();
}

bool TDocLayout::IsMainTextPlaced() { return IsParPlacedToEnd(GetVisibleParBefore(GetStoryEnd(stMainText))); }

bool TDocLayout::IsLayoutComplete() {
  return !Pages.empty() && !Pages.back()->Footnotes && !Pages.back()->Endnotes && IsMainTextPlaced();
}

// Works in pieces, between which it can be stopped. Each of them arranges all pages on the surface.
void TDocLayout::PaginateAll() {
  constexpr int FewPages = 20;
  while (!StateFlags[sfPaginated]) {
    ReportProgress(Pages.empty() ? 0 : FindLastMainLine(*this).Par);
    Paginate(PageCount(), PageCount() + std::max(FewPages, PageCount() / 10));
  }
}

void TDocLayout::FreePages() {
  while (!Pages.empty()) Pages.pop_back();
  StateFlags[sfPaginated] = false;
}

void TDocLayout::RewrapAll() {
  for (int i = 0; i < Pars.Count(); i++) Pars[i]->Relayout(false);
}

void TDocLayout::FreeLayout() {
  FreePages();
  RewrapAll();
}

void TDocLayout::ResetLayout() { FreePages(); }

TSection* TDocLayout::GetPageSection(int page) {
  if (Pages.empty()) return Sections[0].get();
  return Pages[static_cast<size_t>(std::clamp(page, 0, PageCount() - 1))]->Section;
}

TSection* TDocLayout::GetSectionOfHeaders(int page) {
  if (Pages.empty()) return Sections[0].get();
  return Pages[static_cast<size_t>(std::clamp(page, 0, PageCount() - 1))]->HeaderSection;
}

TSection* TDocLayout::GetHeaderSection(int par) {
  const bool edited = EditedField && PosInFragmentClosed({par, 0}, GetEditedFieldRange());
  return edited ? GetPageSection(EditedPage) : TDocModel::GetHeaderSection(par);
}

bool TDocLayout::HasFloatingShapes() {
  if (!StateFlags[sfFloatingShapesCached]) {
    bool floating = false;
    for (int i = 0; i < Shapes.Count() && !floating; i++) floating = !Shapes[i]->Deleted && !Shapes[i]->IsInline();
    StateFlags[sfFloatingShapes] = floating;
    StateFlags[sfFloatingShapesCached] = true;
  }
  return StateFlags[sfFloatingShapes];
}

void TDocLayout::UpdateSectionPages(TSection* section) {
  UpdateSectionRanges();
  for (const auto& each : Sections) {
    if (section && each.get() != section) continue;
    each->FirstPage = INT_MAX;
    each->LastPage = Unset;
    for (int par = each->FirstPar; par <= each->LastPar; par++) {
      for (const TLine* line : Pars[par]->Lines) {
        if (!line->Box) continue;
        each->FirstPage = std::min(each->FirstPage, line->Box->Page->PageIndex);
        each->LastPage = std::max(each->LastPage, line->Box->Page->PageIndex);
      }
    }
    if (each->LastPage >= 0) each->PageCount = each->LastPage - each->FirstPage + 1;
  }
}

// --- Measures that all pages share

TPageExtent TDocLayout::GetMaxPageExtent() {
  UpdateSectionRanges();
  TPageExtent extent;
  for (const auto& section : Sections) {
    const TPageSetup& setup = GetPageSetupSection(*section)->PageSetup;
    extent.Width = std::max(extent.Width, setup.Width);
    extent.Height = std::max(extent.Height, setup.Height);
    extent.TextWidth = std::max(extent.TextWidth, setup.TextWidth());
  }
  extent.PixelWidth = TwipsToPixelsX(extent.Width);
  extent.PixelHeight = TwipsToPixelsY(extent.Height);
  return extent;
}

const TDraftMetrics& TDocLayout::GetDraftMetrics() {
  if (StateFlags[sfDraftMetricsValid]) return draftMetrics_;
  constexpr int MarkerWidth = 9;  // of the rulers
  TDraftMetrics metrics;
  metrics.Margin = PixelsToTwips(ScaleDialogUnit(MarkerWidth / 2 + 24));
  const int32_t window = GetWindowSize().cx;
  metrics.Width = ViewMode == vmDraftNoLayout && window > 0 ? std::max(PixelsToTwips(window) - 2 * metrics.Margin, 1440)
                                                            : GetMaxPageExtent().TextWidth;
  metrics.WrapWidth = metrics.Width;
  // Tables reach from their leftmost to their rightmost edge.
  for (int i = 0; i < Pars.Count(); i++) {
    if (!IsInTable(i)) continue;
    int32_t left = 0, right = 0;
    for (const TTableRow* row : GetTableRows(i)) {
      left = std::min(left, row->LeftEdge);
      if (row->CellCount() > 0) right = std::max(right, row->CellRight(row->CellCount() - 1));
    }
    metrics.Width = std::max(metrics.Width, right - left);
    i = GetTableRange(i).End.Par;
  }
  for (int i = 0; i < Shapes.Count(); i++) {
    const TShape& shape = *Shapes[i];
    if (shape.Deleted || shape.IsHorizontalRule()) continue;
    if (!shape.IsInline()) {
      const RECT& place = shape.Props.RelRect;
      metrics.Width = std::max(metrics.Width, place.left == Unset ? shape.GetSize().cx : place.right - place.left);
    } else if (!shape.Props.UniformScale) {
      metrics.Width = std::max(metrics.Width, MulDiv(shape.Props.NaturalWidth, shape.Props.ScaleX, 100));
    }
  }
  metrics.Width = std::min(metrics.Width, MaxDraftWidth);
  if (!(metrics == draftMetrics_)) {
    draftMetrics_ = metrics;
    StateFlags[sfDraftWidthChanged] = true;
  }
  StateFlags[sfDraftMetricsValid] = true;
  return draftMetrics_;
}

// --- Positions

void TDocLayout::LocatePos(TDocPos& pos, bool afterBreak) {
  if (StateFlags[sfCaretUnplaced]) {
    pos.Line = pos.Page = 0;
    return;
  }
  const TFlagScope quiet(*this, {}, {sfCaretActive});
  TPar& par = *Pars[pos.Par];
  ExpandHeadingsAbove(pos.Par);
  for (int pages = 1; !IsPlaced(*this, pos) && !StateFlags[sfPaginated]; pages *= 2) {
    Paginate(PageCount(), PageCount() + 2 * pages);
  }
  if (par.Lines.IsEmpty()) {  // no page shows it: it is wrapped alone
    par.BuildLines(0, GetPageSetupSection(pos.Par)->PageSetup.TextWidth());
    if (par.Has(pfDropCap)) par.BuildLines(1, GetPageSetupSection(pos.Par)->PageSetup.TextWidth());
    par.Flags |= pfLaidOut;
  }
  pos.Line = par.LineAtOffset(pos.Offset, pos.Line, afterBreak);
  const TPage* page = GetPageOfLine(*par.Lines[pos.Line]);
  pos.Page = page ? page->PageIndex : std::max(0, PageCount() - 1);
}

void TDocLayout::LocateParEnd(int par) {
  TDocPos pos = GetParEndPos(par);
  LocatePos(pos);
}

// A place under a collapsed heading can't be shown without opening it.
void TDocLayout::ExpandHeadingsAbove(int par) {
  int first, last;
  int hidden = par;
  if (IsHiddenNotePar(par)) {
    const TField* note = FindMarkOfKind({par, 0}, fkNote);
    if (note && note->Related) hidden = GetFieldRange(*note->Related).Start.Par;
  }
  int firstPage = PageCount();
  while (FindCollapsedRange(hidden, first, last)) {
    TPar& heading = *Pars[first - 1];
    SetCollapsed(heading, false);
    LevelsChanged(first - 1, 1, 1);
    if (!heading.IsPlaced()) continue;
    firstPage = std::min(firstPage, GetPageOfLine(*heading.Lines[0])->PageIndex);
    StateFlags.set(sfRepaintScheduled).set(sfInactivePaneStale);
  }
  if (firstPage < PageCount()) Paginate(firstPage, firstPage);
}

// --- Changes

// The first page that a change in a paragraph may alter, -1 when it has none yet.
int TDocLayout::FirstPageToRebuild(int par) {
  if (PostActions.FirstPage == 0 || HasOtherDraftHeight(*this)) return 0;
  if (GetStory(par) == stHeadersFooters) {
    const TField* field = FindMarkOfKind({par, 0}, fkHeaderFooter);
    for (const auto& page : Pages) {
      if (field && (page->HeaderField == field || page->FooterField == field)) return page->PageIndex;
    }
    return field ? -1 : 0;  // it may have lost its beginning just now
  }
  // What keeps with the paragraph may move with it.
  const int start = GetStoryStart(GetStory(par));
  int first = par, last;
  if (FindCollapsedRange(par, first, last)) first--;
  if (IsInTable(first)) first = GetRowRange(first).Start.Par;
  while (first > start && par - first < LongestChain) {
    const int before = IsInTable(first - 1) ? GetRowRange(first - 1).Start.Par : first - 1;
    if (Pars[before]->Format[ppKeepWithNext] != 1 && KeepsWith(*this, before) != first) break;
    first = before;
  }
  if (IsInTable(first) && first > start && IsInTable(first - 1)) first = GetRowRange(first - 1).Start.Par;
  while (first < par && !Pars[first]->IsPlaced()) first++;
  if (!Pars[first]->IsPlaced()) return -1;
  int page = std::max(0, GetPageOfLine(*Pars[first]->Lines[0])->PageIndex - 1);
  const auto beganBefore = [&] {  // shapes alone, or a section's side, may have taken the page
    const TPage& before = *Pages[static_cast<size_t>(page) - 1];
    return before.Footnotes || before.Endnotes || !Pages[static_cast<size_t>(page)]->FirstLine(StorySet(stMainText));
  };
  while (page > 0 && beganBefore()) page--;
  return page;
}

void TDocLayout::InvalidateFromPar(int par) {
  if (!StateFlags[sfNoInvalidate]) InvalidateFromPage(FirstPageToRebuild(par), par);
}

void TDocLayout::InvalidateFromPage(int page, int par) {
  if (StateFlags[sfNoInvalidate] || page < 0) return;
  if (PostActions.FirstPage == TPostActions::None || page < PostActions.FirstPage) PostActions.FirstPage = page;
  PostActions.RepaintRange = {};
  StateFlags[sfPageFieldsStale] = true;
  if (GetStory(par) == stHeadersFooters) StateFlags[sfHeaderFooterChanged] = true;
}

void TDocLayout::ParChanged(TPar& par) {
  par.Flags &= ~uint32_t{pfNormalized};
  const int index = par.GetIndex();
  if (index >= 0 && LayOutInPlace(par)) return;
  if (index >= 0) InvalidateFromPage(FirstPageToRebuild(index), index);
  par.Relayout(false);
}

// Mostly only the inside of lines changes: when every line keeps its height, the paragraph stays where it is. With many
// paragraphs that pays in tables, whose pages take much longer to make than their lines; others wait until somebody
// wants to see them.
bool TDocLayout::LayOutInPlace(TPar& par) {
  const int index = par.GetIndex();
  const TFragment& done = PostActions.RepaintRange;
  const bool again = done.Start.Par == index && done.End.Par == index;
  const bool pays = IsFragmentEmpty(done) || again || IsInTable(index) || IsInTable(done.Start.Par);
  if (!pays || PostActions.FirstPage != TPostActions::None || !par.IsPlaced() || IsInHeaderStyle(*this, par))
    return false;
  // A header that is written in for the first time may need room, and so may the end of the text.
  const bool wasEmpty = par.Lines.Last()->EndChar() <= 1, isEmpty = par.Length() <= 1;
  if (wasEmpty != isEmpty && (GetStory(index) == stHeadersFooters || EndsColumns(par))) return false;
  if (!PatchLines(par)) return false;
  RepaintPar(index);
  return true;
}

void TDocLayout::RepaintPar(int par) {
  TFragment& range = PostActions.RepaintRange;
  const bool first = IsFragmentEmpty(range);
  range = {{first ? par : std::min(par, range.Start.Par), 0}, GetParEndPos(first ? par : std::max(par, range.End.Par))};
}

// A centred or right-aligned number stands left of its place; the tab behind it still leads to the same stop.
void TDocLayout::NumberParChanged(TPar& par) {
  if (TPar* number = par.NumberPar.get()) {
    number->NumberShift = 0;
    number->BuildLines(0, NoWidthLimit);
    const TLine& line = *number->Lines[0];
    const bool tab = number->EndsWithMark(scTab);
    const int32_t width = line.Positions[line.CharCount - (tab ? 1 : 0)] - line.Positions[0];
    if (number->NumberAlignment != 0 && width > 0) {
      number->NumberShift = number->NumberAlignment == 1 ? width / 2 : width;
      number->BuildLines(0, NoWidthLimit);
    }
  }
  ParChanged(par);
}

bool TDocLayout::PatchLines(TPar& par) {
  constexpr uint32_t Special = lfSectionBreak | lfJoinedNext | lfJoinedPrevious | lfDropCapLine | lfBesideShape |
                               lfRelativePicture | lfBreakBeforeMark | lfCutShort;
  const int32_t width = par.Lines[0]->Width;
  for (const TLine* line : par.Lines) {
    if (!line->Box || line->Width != width || line->Has(Special)) return false;
  }
  const auto plain = [&] { return !par.Has(pfWrapsShapes) && !par.HoldsBreak(false) && !par.HasNoteMark(); };
  if (!plain()) return false;
  TOwningList<TLine> old = std::move(par.Lines);
  par.BuildLines(0, width);
  bool same = par.Lines.Count() == old.Count() && plain();
  for (int i = 0; i < old.Count() && same; i++)
    same = par.Lines[i]->Height == old[i]->Height && par.Lines[i]->Ascent == old[i]->Ascent &&
           par.Lines[i]->Descent == old[i]->Descent && !par.Lines[i]->Has(Special);
  if (!same) {
    par.Lines = std::move(old);  // they still tell on which page it stands
    return false;
  }
  for (int i = 0; i < old.Count(); i++) par.Lines[i]->TakePlaceOf(*old[i]);
  par.Flags |= pfLaidOut;
  for (const TLine* line : par.Lines) {  // the cell that ends with it now ends elsewhere
    TCellBox* cell = line->Box->GetCellBox();
    if (cell && cell->CellRange.End.Par == par.GetIndex()) cell->CellRange.End.Offset = par.Length();
  }
  return true;
}
