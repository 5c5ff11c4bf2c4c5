/*
 * Keeps a place in the window steady across a new layout. One object remembers a line of the main
 * text near the top of the window, the other the height of the caret. Both are built before the
 * layout changes, and Restore is called after it. It looks the position up again, lays out enough
 * pages to scroll that far, and moves the window until the place stands at its old height.
 */
#include "document/view/ReadingPlace.h"

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/model/StateFlags.h"

bool ShowsWholePages(const TDocView& doc) {
  return !doc.IsDraft() && (doc.ZoomMode == zmWholePage || doc.ZoomMode == zmTwoPages);
}

TReadingPlace::TReadingPlace(TDocView& doc) : doc_(doc) {
  if (!doc.Window || doc.PageCount() == 0) return;
  caretSeen_ = doc.IsCaretVisible();
  if (doc.ScrollY == 0) return;
  const int last = std::min(doc.GetLastVisiblePage(), doc.PageCount() - 1);
  for (int page = std::min(doc.GetFirstVisiblePage(), last); page <= last; page++) {
    TList<TLine*> lines;
    doc.Pages[static_cast<size_t>(page)]->CollectLines(StorySet(stMainText), lines);
    for (const TLine* line : lines) {
      line_ = TDocPos{line->Par->GetIndex(), line->FirstChar, 0, INT32_MAX};
      y_ = doc.GetLineOrigin(*line).y - doc.ScrollY;
      // Lines above the window are overwritten by the next one. With ScrollY 1000 and lines at 980
      // and 1004, the second is kept with y_ 4; if none begins lower, the last one stays, with a
      // negative y_.
      if (y_ >= 0) return;
    }
  }
}

void TReadingPlace::Restore() {
  if (!doc_.Window) return;
  const TFlagScope quiet(doc_, {sfDeferWindowUpdate});
  doc_.LocatePos(doc_.Caret);
  int32_t top = 0;
  if (line_) {
    doc_.LocatePos(*line_);
    doc_.Paginate(doc_.PageCount(), line_->Page + 2);  // or there may be no room to scroll so far
    const TLine& line = *doc_.Pars[line_->Par]->Lines[line_->Line];
    // A line without a box has no place on the surface, so the window stays where it is.
    top = line.Box ? doc_.GetLineOrigin(line).y - y_ : doc_.ScrollY;
    if (ShowsWholePages(doc_)) top = doc_.GetPageRect(line_->Page).top - 10;
  }
  doc_.UpdateCaretPixelPos();
  doc_.ScrollToY(top);
  if (caretSeen_) doc_.ScrollCaretIntoView();
}

TCaretHeight::TCaretHeight(TDocView& doc) : doc_(doc) {
  if (doc.Window && doc.IsCaretVisible() && !ShowsWholePages(doc)) y_ = doc.CaretY - doc.ScrollY;
}

void TCaretHeight::Restore() {
  if (!y_) return;
  doc_.LocatePos(doc_.Caret);
  doc_.Paginate(doc_.PageCount(), doc_.Caret.Page + 2);  // or there may be no room to scroll so far
  doc_.UpdateCaretPixelPos();
  // A caret now at 1300 that stood 200 below the top of the window gives 1100.
  doc_.ScrollToY(doc_.CaretY - *y_);
  doc_.ScrollCaretIntoView();
}
