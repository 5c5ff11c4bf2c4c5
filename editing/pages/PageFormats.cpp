// How page setups and the document's default tab stops change.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/DocEditing.h"
#include "editing/generated/GeneratedText.h"
#include "editing/pages/HeaderTabs.h"
#include "editing/tables/TableChanges.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/ValueStep.h"

namespace {

// Exchanges the page setups of some sections.
class TChangePageParamsOperation : public TSubOperation {
 public:
  TChangePageParamsOperation(TDocEditing& doc, TNewSetups setups) : TSubOperation(doc), setups_(std::move(setups)) {}
  void Undo() override {
    // The swap leaves the former setup in the step, so running it once more takes the change back.
    for (auto& [section, setup] : setups_) std::swap(section->PageSetup, setup);
    Doc.StateFlags.set(sfSectionGeometryStale);
    Doc.StateFlags.set(sfSectionRangesStale);
    Doc.ResetLayout();
    Doc.PostActions.FirstPage = 0;
  }

 private:
  TNewSetups setups_;
};

// Along one axis: the size of the page and the margins at its two ends, so that some text fits between them.
void TakeExtent(int32_t& size, int32_t& start, int32_t& end, int32_t newSize, int32_t newStart, int32_t newEnd) {
  // The least room between the two margins when they are set singly. With a size of 1000 and an
  // end of 300, a start of 700 is cut to 520.
  constexpr int32_t Least = 180;
  // Three given values belong together and are taken as they are; clamping them one after another
  // would measure a new margin against an old one.
  if (newSize != Unset && newStart != Unset && newEnd != Unset) {
    size = newSize;
    start = newStart;
    end = newEnd;
    return;
  }
  if (newSize != Unset) size = newSize;
  if (newStart != Unset) start = std::clamp(newStart, 0, std::max(0, size - end - Least));
  // Measured against the start as just set, so the two margins together still leave the room. On a
  // page too small for it the margin becomes 0.
  if (newEnd != Unset) end = std::clamp(newEnd, 0, std::max(0, size - start - Least));
}

TPageSetup GetWanted(TPageSetup setup, const TPageSetup& request) {
  // Another paper alone doesn't turn the page.
  const bool sized = request.Width != Unset && request.Height != Unset;
  // A page of 600 by 800 that is asked for paper of 1000 by 700 stays upright and becomes 700 by
  // 1000. A request that names the orientation is taken as it stands.
  const bool turned =
      sized && request.Landscape == Unset && (request.Width > request.Height) != (setup.Width > setup.Height);
  const int32_t width = turned ? request.Height : request.Width, height = turned ? request.Width : request.Height;
  TakeExtent(setup.Width, setup.Left, setup.Right, width, request.Left, request.Right);
  TakeExtent(setup.Height, setup.Top, setup.Bottom, height, request.Top, request.Bottom);
  if (sized) ClampPageSetup(setup);
  // At most two fifths of the page's height: 400 on a page of 1000.
  if (request.HeaderDistance != Unset) setup.HeaderDistance = std::min(request.HeaderDistance, setup.Height * 2 / 5);
  if (request.FooterDistance != Unset) setup.FooterDistance = std::min(request.FooterDistance, setup.Height * 2 / 5);
  static constexpr int32_t TPageSetup::*plain[] = {&TPageSetup::MirrorMargins,      &TPageSetup::EvenOddHeaders,
                                                   &TPageSetup::TitlePage,          &TPageSetup::NoEndnotes,
                                                   &TPageSetup::LineNumberInterval, &TPageSetup::LineNumberDistance,
                                                   &TPageSetup::LineNumberStart,    &TPageSetup::LineNumberRestart};
  for (const auto member : plain) {
    if (request.*member != Unset) setup.*member = request.*member;
  }
  if (request.Landscape != Unset) {
    setup.Landscape = request.Landscape;
    // The orientation alone swaps the sides, and only if the page doesn't lie that way yet. The
    // margins stay at their sides, so they are clamped to the new size.
    if (!sized && (setup.Landscape ? setup.Height > setup.Width : setup.Width > setup.Height)) {
      std::swap(setup.Width, setup.Height);
      ClampPageSetup(setup);
    }
  }
  return setup;
}

}  // namespace

void TDocEditing::SetPageParams(const TPageSetup& request, const TList<TSection*>& sections) {
  TNewSetups setups;
  for (TSection* section : sections) setups.emplace_back(section, GetWanted(section->PageSetup, request));
  // Two settings belong to the whole document.
  for (const auto& section : Sections) {
    // With no sections given, setups is empty and has no front to take the two settings from.
    if (sections.IsEmpty() || sections.Contains(section.get())) continue;
    TPageSetup setup = section->PageSetup;
    setup.MirrorMargins = setups.front().second.MirrorMargins;
    setup.EvenOddHeaders = setups.front().second.EvenOddHeaders;
    setups.emplace_back(section.get(), setup);
  }
  // Sections that stay as they are drop out, and if none is left, no step is made.
  std::erase_if(setups, [](const auto& change) { return change.first->PageSetup == change.second; });
  if (!setups.empty()) {
    // Measured while the old setups still hold; the text is fitted to it at the very end.
    const TRoomOfText room = GetRoomOfText(*this, tfAll);
    // The loops below read the first and last paragraph of the sections, which may be out of date.
    UpdateSectionRanges();
    for (const auto& [section, setup] : setups)
      LetWideTablesFollow(*this, section->FirstPar, section->LastPar, section->Format, setup);
    std::vector<TPictureColumns> columns;
    for (const auto& [section, setup] : setups) columns.push_back(GetPictureColumns(*this, *section));
    // Headers may also stand on other pages, which stay as they are.
    if (setups.size() == Sections.size() && StoryCounts[stHeadersFooters] > 0) {
      const int first = GetStoryStart(stHeadersFooters), last = GetStoryEnd(stHeadersFooters);
      LetWideTablesFollow(*this, first, last, {}, setups.front().second);
      columns.push_back(GetPictureColumns(*this, first, last));
    }
    const TCarriedPictures carried(*this);
    // Reads the old widths from the sections, so it has to come before the exchange.
    FitHeaderTabs(*this, setups);
    // The setups are moved into the step, so what follows works from the columns, pictures and
    // room collected before.
    Commit(std::make_unique<TChangePageParamsOperation>(*this, std::move(setups)));
    for (const TPictureColumns& pictures : columns) FitPictures(*this, pictures);
    carried.GoAlong();
    FitToRoom(*this, room);
  }
}

void TDocEditing::FormatTabs(const TCompoundFragment& ranges, int32_t interval, int tabTable) {
  if (interval != Unset) {
    // An interval of 0 or less becomes 1. Default stops can matter in any paragraph, so the whole
    // text is wrapped again.
    CommitValue(*this, DefaultTabInterval, std::max(1, interval), [this] {
      InvalidateFromPar(0);
      RewrapAll();
      StateFlags.set(sfListsStale);
    });
  }
  // Independent of the interval: one call can change both, and an unset value leaves its part
  // alone.
  if (tabTable != Unset) {
    TParFormat request;
    request.Set(ppTabs, tabTable);
    FormatParagraphs(ranges, request);
  }
}
