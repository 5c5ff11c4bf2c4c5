// In documents of every kind, and in every view, a click puts the caret into the line that is drawn under it.
#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/view/SelectionQueries.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/docwindow/Window.h"
#include "tests/helpers/RandomDoc.h"

namespace {

struct TDrawnLine {
  int Par, Line;
  POINT Inside;  // its text, nearer to the beginning; on the surface
};

// Finds the lines of a page, each with a point where nothing else is drawn.
void CollectDrawnLines(TDoc& doc, const TPage& page, std::vector<TDrawnLine>& found) {
  // A line less than five pixels high is too thin to be aimed at.
  constexpr int Thin = 5, CellEdge = 6;  // pixels; the edges of a cell select and drag
  std::vector<RECT> drawn;
  TList<TLine*> lines;
  page.CollectLines(0, lines);
  // A paragraph's drop cap may be missing from the collected lines, so it is added when its second
  // line is there. Going backwards keeps the additions out of this loop.
  for (int i = lines.Count() - 1; i >= 0; i--) {
    TLine* first = lines[i]->Par->Lines[0];
    if (lines[i]->Index == 1 && first->Has(lfDropCapLine)) lines.Add(first);
  }
  // One rectangle per line, in the same order: the loop below finds a line's rectangle by its
  // index, so shapes may only be added behind them.
  for (const TLine* line : lines) {
    const POINT corner = doc.GetLineOrigin(*line);
    drawn.push_back({corner.x + line->GetPixelX(0), corner.y, corner.x + line->GetPixelX(line->CharCount),
                     corner.y + line->GetPixelHeight()});
  }
  for (const TShape* shape : page.Shapes) {
    drawn.push_back(shape->GetPixelRect());
    // The rectangle of a shape is relative to its page and has to be moved to the surface like
    // those of the lines.
    OffsetRect(&drawn.back(), page.PixelRect.left, page.PixelRect.top);
  }
  for (int i = 0; i < lines.Count(); i++) {
    const TLine& line = *lines[i];
    const int par = line.Par->GetIndex();
    // Skipped lines are still in drawn, so they can rule out a point that they cover.
    if (doc.GetStory(par) == stHeadersFooters || doc.IsRowEnd(par)) continue;
    if (line.Has(lfJoinedPrevious) && !(ViewOptions.Flags & voFormattingMarks)) continue;
    const RECT& text = drawn[static_cast<size_t>(i)];
    // A third of the way along: a text from 30 to 90 is clicked at 50.
    const POINT inside{(2 * text.left + text.right) / 3, (text.top + text.bottom) / 2};
    bool visible = text.bottom - text.top >= Thin;
    // Each box around the line may cut it off, so the point has to lie in all of them.
    for (TBox* box = line.Box; box; box = box->Parent) {
      RECT place = GetBoxRect(*box);
      if (box->Kind == bkCell) InflateRect(&place, -CellEdge, -CellEdge);
      visible &= PtInRect(&place, inside);
    }
    const auto holdsPoint = [&](const RECT& rect) { return PtInRect(&rect, inside); };
    // The count includes the line's own rectangle; two would mean that something else is drawn
    // there as well.
    if (visible && std::ranges::count_if(drawn, holdsPoint) == 1) found.push_back({par, line.Index, inside});
  }
}

}  // namespace

TEST_F(DocFormTest, AClickGoesToTheLineThatIsDrawnThere) {
  for (unsigned seed = 0; seed < 16; seed++) {
    TRandomDoc<TDoc> random(seed);
    TDoc& doc = random.doc;
    TDocForm form(nullptr, doc);
    form.SetBounds(0, 0, 1000, 700);
    form.Show();
    User.Activate(form.GetHandle());
    for (const TViewMode view : {vmPageLayout, vmDraftPartial, vmDraftNoLayout}) {
      // Three views turn the marks over three times, so the next document starts the other way
      // round and each view is tried with and without them.
      ViewOptions.Flags ^= voFormattingMarks;
      doc.SetViewMode(view);
      doc.PaginateAll();
      std::vector<TDrawnLine> lines;
      for (const auto& page : doc.Pages) CollectDrawnLines(doc, *page, lines);
      for (const TDrawnLine& line : lines) {
        // Scrolling comes before the conversion to window pixels, which depends on it.
        doc.ScrollTo(line.Inside.x - 400, line.Inside.y - 300);
        User.Click(form.GetHandle(), form.DocToViewPixels(line.Inside));
        Run();
        EXPECT_TRUE(doc.Caret.Par == line.Par && doc.Caret.Line == line.Line)
            << "document " << seed << ", view " << int{view} << ": line " << line.Line << " of paragraph " << line.Par
            << ", not line " << doc.Caret.Line << " of " << doc.Caret.Par;
        // A click may select an object such as a picture, but it must not leave a range of text
        // selected.
        EXPECT_TRUE(!doc.HasSelection() || IsSingleObjectSelected(doc));
      }
    }
  }
  ViewOptions.Flags &= ~uint32_t{voFormattingMarks};
}
