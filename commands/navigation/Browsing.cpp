/*
 * Moves the caret from one object of a kind to the next or the previous, and to a page, section or
 * line by its number. BrowseObject passes searches on to BrowseSearch, takes sections and pages by
 * number, and for the other kinds collects the objects anew at each call, finds where the caret
 * stands among them and shows the neighbour. The GoTo functions count from zero, bring a number
 * that is out of range to the nearest one that exists, and return what they reached. FirstLineOf
 * has pages laid out as they are needed.
 */
#include "commands/navigation/Browsing.h"

#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/layout/PageLines.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "foundation/core/Host.h"
#include "platform/Look.h"

// Set from outside. While it is empty, browsing by search does nothing.
std::function<void(bool forward)> BrowseSearch;

namespace {

const TStorySet MainText = StorySet(stMainText);

// A range to select, or a place for the caret.
struct TObject {
  // When Start and End are equal, it is a place for the caret; otherwise it gets selected.
  TFragment Range;
  TShape* Floating = nullptr;
};

bool IsOfKind(const TField& field, TBrowseKind kind, bool amongNotes) {
  switch (kind) {
    case brField:
      return field.Kind == fkField && field.Type != ftXE && field.Type != ftSymbol && field.Type != ftHyperlink;
    case brHyperlink:
      return field.IsField(ftHyperlink);
    case brBookmark:
      return field.Kind == fkBookmark && !(field.Flags & ffHidden);
    default:
      // In the text the field is the reference, and the note it leads to tells whether it is an
      // endnote. Among the notes the field is the note itself.
      const TField* note = amongNotes ? &field : field.Related;
      return field.Kind == (amongNotes ? fkNote : fkNoteRef) && note && note->Endnote == (kind == brEndnote);
  }
}

// Among the notes, one goes from note to note; in the text from reference to reference.
void AddFields(TDoc& doc, TBrowseKind kind, std::vector<TObject>& objects) {
  // The caret must be in the notes of the very kind asked for. Browsing endnotes from inside a
  // footnote therefore goes by the references.
  const bool amongNotes = (kind == brFootnote || kind == brEndnote) &&
                          doc.GetStory(doc.Caret.Par) == (kind == brEndnote ? stEndnotes : stFootnotes);
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    if (!IsOfKind(*field, kind, amongNotes)) continue;
    if (amongNotes || kind == brBookmark) {
      // Just a place for the caret, since selecting from start to end would take the whole text of
      // the note or bookmark.
      objects.push_back({{field->Start, field->Start}});
    } else if (field->Start < field->End) {
      objects.push_back({{field->Start, field->End}});
    }
  }
}

void AddPictures(TDoc& doc, int index, std::vector<TObject>& objects) {
  TPar& par = *doc.Pars[index];
  par.Normalize();
  if (!par.Has(pfInlineShapes | pfAnchoredShapes)) return;
  int32_t offset = 0;
  for (const TContentItem& item : par.Content) {
    const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    const TShape* shape = item.IsTag(tkShape) ? TShape::FromHandle(item.Value) : nullptr;
    // A floating shape hangs on the beginning of a field. It takes up no range that could be
    // selected, so the caret goes to its anchor and Show selects the shape.
    if (field && field->Shape) objects.push_back({MakeCaretFragment(index, offset), field->Shape});
    if (shape && !shape->IsHorizontalRule()) objects.push_back({MakeCharFragment(index, offset)});
    // Counted for each item, picture or not, because the offsets of later pictures include what
    // stands before them.
    offset += item.Length();
  }
}

bool BeginsObject(TDoc& doc, TBrowseKind kind, int par) {
  if (kind == brTable) return doc.IsInTable(par) && doc.GetTable(par).First == par;
  const TStyle* style = doc.Pars[par]->GetStyle();
  // A paragraph counts as a heading by its style or by its own outline level, so one without a
  // heading style is found too.
  return (style && style->IsHeading()) || doc.Pars[par]->Format[ppOutlineLevel] < BodyText;
}

// The objects that show in the text and the notes, in their order.
std::vector<TObject> FindObjects(TDoc& doc, TBrowseKind kind) {
  std::vector<TObject> objects;
  const int last = GetTextAndNotesRange(doc).End.Par;
  if (kind == brPicture || kind == brHeading || kind == brTable) {
    for (int par = 0; par <= last; par++) {
      if (kind == brPicture) {
        AddPictures(doc, par, objects);
      } else if (BeginsObject(doc, kind, par)) {
        objects.push_back({MakeCaretFragment(par, 0)});
      }
    }
  } else {
    AddFields(doc, kind, objects);
  }
  // Fields come from the whole document, so those behind the notes are dropped here, as is what
  // stands in hidden paragraphs.
  std::erase_if(objects, [&](const TObject& each) {
    return each.Range.Start.Par > last || doc.IsParHidden(each.Range.Start.Par);
  });
  return objects;
}

// The one that is selected, or that the caret stands in.
bool IsCurrent(TDoc& doc, TBrowseKind kind, const TObject& object) {
  const TDocPos& start = object.Range.Start;
  // Asked first, because the range of a floating shape is empty and the tests for caret places
  // below would take it for one of theirs.
  if (object.Floating) return doc.SelectedShapes.Contains(object.Floating);
  // The selection must match exactly. A caret that merely stands inside a field doesn't make it
  // the current one.
  if (start < object.Range.End) return doc.HasSelection() && doc.Selection.GetBounds() == object.Range;
  if (kind == brBookmark) return start == doc.Caret;
  if (kind == brHeading) return start.Par == doc.Caret.Par;
  if (kind == brTable) return doc.IsInTable(doc.Caret.Par) && doc.GetTable(doc.Caret.Par).First == start.Par;
  const TField* note = doc.FindMarkOfKind(doc.Caret, fkNote);
  return note && note->Start == start;
}

void ShowRect(TDoc& doc, const RECT& rect) {
  const POINT origin = doc.GetScrollPosForRect(rect, spMinimal);
  doc.ScrollTo(origin.x, origin.y);
}

void Show(TDoc& doc, const TObject& object, TScrollPlacement placement) {
  {
    // Holds back window updates until the caret, the selection and the scrolling are done. The
    // block ends before the repaint, which the flags would otherwise still cover.
    const TFlagScope later(doc, {sfDeferWindowUpdate, sfNoSelectionRepaint});
    const TDocPos& start = object.Range.Start;
    {
      // Setting the caret and selecting would each scroll in their own way. With that switched
      // off, the one scroll below follows the placement asked for.
      const TFlagScope still(doc, {sfNoCaretScroll});
      doc.SetCaretAt(start.Par, start.Offset, INT32_MAX, cfClearSelection);
      if (start < object.Range.End) doc.Select(object.Range);
    }
    doc.ScrollCaretIntoView(placement);
    if (TShape* shape = object.Floating; shape && shape->GetAnchorLine() && shape->PlacedPage) {
      doc.SelectedShapes.Add(shape);
      RECT rect = shape->GetPixelRect();
      // The shape's rectangle is relative to its page: one at 200 on a page that begins at 1000
      // has to be scrolled to at 1200.
      OffsetRect(&rect, shape->PlacedPage->PixelRect.left, shape->PlacedPage->PixelRect.top);
      ShowRect(doc, rect);
    }
  }
  if (doc.Window) doc.Window->UpdateCaretVisibility();
  doc.Repaint();
  Host().RequestUIUpdate();
}

void ShowPlace(TDoc& doc, int par, int32_t offset) { Show(doc, {MakeCaretFragment(par, offset)}, spPageDown); }

const TLine* FirstLineOf(TDoc& doc, int page) {
  // Pages are laid out on demand, so one behind the present count may still come into being. Null
  // afterwards means that there is no such page, or that it has no line of text or notes.
  if (page >= doc.PageCount() && !doc.IsLayoutComplete()) doc.Paginate(doc.PageCount(), page);
  if (page < 0 || page >= doc.PageCount()) return nullptr;
  const TPage& box = *doc.Pages[static_cast<size_t>(page)];
  const TLine* line = box.FirstLine(MainText);
  return line ? line : box.FirstLine(StorySet(stFootnotes) | StorySet(stEndnotes));
}

}  // namespace

void BrowseObject(TDoc& doc, TBrowseKind kind, bool forward, bool extend) {
  if (kind == brSearch) {
    if (BrowseSearch) BrowseSearch(forward);
    return;
  }
  doc.LeaveHeaderFooter();
  const int step = forward ? 1 : -1;
  if (kind == brSection) {
    // Past the first or last section, the caret goes to the start of its own paragraph instead.
    const int section = GetCaretSection(doc) + step;
    const bool exists = section >= 0 && section < std::ssize(doc.Sections);
    if (exists)
      GoToSection(doc, section);
    else
      ShowPlace(doc, doc.Caret.Par, 0);
    return;
  }
  if (kind == brPage) {  // a page that is left blank is passed over
    // Brings Caret.Page up to date before it is used.
    doc.LocatePos(doc.Caret);
    const int page = doc.Caret.Page + step;
    // A second step isn't checked: at either end of the document both pages are missing, and
    // GoToPage brings the number back into range.
    GoToPage(doc, FirstLineOf(doc, page) ? page : page + step, extend);
    return;
  }

  const std::vector<TObject> objects = FindObjects(doc, kind);
  const auto current = std::ranges::find_if(objects, [&](const TObject& each) { return IsCurrent(doc, kind, each); });
  const auto behind = std::ranges::find_if(objects, [&](const TObject& each) { return doc.Caret <= each.Range.Start; });
  // With objects in paragraphs 2, 5 and 9 and the caret in 6, none is current and behind has index
  // 2. Forward takes that one, in 9; backward takes index 1, in 5. This needs the objects in the
  // order of the document.
  const ptrdiff_t next =
      current != objects.end() ? current - objects.begin() + step : behind - objects.begin() - !forward;
  if (next >= 0 && next < std::ssize(objects)) {
    Show(doc, objects[static_cast<size_t>(next)], forward ? spPageDown : spPageUp);
  } else if (current != objects.end()) {
    // At the end of the row the current object is brought back into view. For a floating shape the
    // caret isn't enough, as the shape may lie far from its anchor.
    if (current->Floating)
      Show(doc, *current, spMinimal);
    else
      doc.ScrollCaretIntoView(spPageUp);
  }
}

int GoToPage(TDoc& doc, int page, bool extend) {
  // Called for its layout alone: PageCount is reliable for this page only afterwards, and the next
  // line needs it.
  FirstLineOf(doc, page = std::max(0, page));
  page = std::min(page, doc.PageCount() - 1);
  const TLine* line = FirstLineOf(doc, page);
  // A blank page has no place for the caret, which then goes to the page behind it, while the view
  // still scrolls to the page asked for.
  if (!line) line = FirstLineOf(doc, page + 1);
  {
    const TFlagScope later(doc, {sfDeferWindowUpdate, sfNoCaretScroll});
    if (line) {
      const TDocPos start{line->Par->GetIndex(), line->FirstChar, page, INT32_MAX};
      // A selection can't run from one story into another, so there the caret just moves.
      const bool extends = extend && doc.GetStory(start.Par) == doc.GetStory(doc.Caret.Par);
      doc.MoveCaret(start, extends ? TDoc::mmExtend : TDoc::mmMove);
    }
    doc.ScrollToY(doc.Pages[static_cast<size_t>(page)]->PixelRect.top - LookPixels(10));
  }
  doc.Repaint();
  return page;
}

int GoToSection(TDoc& doc, int section) {
  doc.UpdateSectionRanges();
  // Needs at least one section, as std::clamp is undefined when the upper bound lies below the
  // lower.
  section = std::clamp(section, 0, static_cast<int>(doc.Sections.size()) - 1);
  ShowPlace(doc, doc.Sections[static_cast<size_t>(section)]->FirstPar, 0);
  return section;
}

int GetCaretSection(TDoc& doc) {
  doc.UpdateSectionRanges();
  const TSection* section = doc.GetSection(doc.Caret.Par);
  // Compares the bare pointers. A section that isn't in the list would give the number of
  // sections.
  return static_cast<int>(std::ranges::find(doc.Sections, section, &std::unique_ptr<TSection>::get) -
                          doc.Sections.begin());
}

int GoToLine(TDoc& doc, int line) {
  int reached = -1;
  TDocPos start;
  for (int page = 0; reached < std::max(line, 0) && (FirstLineOf(doc, page) || page < doc.PageCount()); page++) {
    const TPageLines lines(*doc.Pages[static_cast<size_t>(page)], MainText);
    // Without a line to count, the clamp below would have an upper bound of 0 under its lower
    // bound of 1.
    if (lines.Count() == 0) continue;
    const int number = std::clamp(std::max(line, 0) - reached, 1, lines.Count());
    const TLine& found = *lines.Find(number);
    start = {found.Par->GetIndex(), found.FirstChar};
    reached += number;
  }
  ShowPlace(doc, start.Par, start.Offset);
  return reached;
}

int GetCaretLine(TDoc& doc) {
  doc.LocatePos(doc.Caret);
  const auto lines = [&](int page) { return TPageLines(*doc.Pages[static_cast<size_t>(page)], MainText); };
  // NumberOf counts from one, the result from zero. The third line of page 1, behind a page of 40
  // lines, gives 2 + 40 = 42, and GoToLine(42) leads back to it.
  int line = std::max(0, lines(doc.Caret.Page).NumberOf(doc.Pars[doc.Caret.Par]->Lines[doc.Caret.Line]) - 1);
  for (int page = 0; page < doc.Caret.Page; page++) line += lines(page).Count();
  return line;
}
