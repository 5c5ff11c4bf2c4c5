/*
 * Finds, lists and changes the picture that serves as cover. A bookmark of a fixed name decides,
 * even when it encloses no picture; only without it does FindCover look at the start of the text.
 * ChooseCover and InsertCover both go through ChangeCover, which replaces the bookmark within one
 * action and lets a callback place the new one.
 */
#include "formats/interchange/epub/Cover.h"

#include <algorithm>

#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "formats/interchange/html/Export.h"
#include "foundation/core/Errors.h"

namespace {

constexpr std::u16string_view CoverBookmark = u"_ebook_cover";

// A picture with uniform scale passes at any size, as those from InsertCover do. Others need 200
// pixels both ways, so 640 by 150 is refused.
bool IsCoverCandidate(const TShape* shape) {
  constexpr int Smallest = 200;
  if (!shape || shape->IsHorizontalRule()) return false;
  const SIZE size = html::ShownPixels(*shape);
  return shape->Props.UniformScale || (size.cx >= Smallest && size.cy >= Smallest);
}

TShape* ShapeOf(const TContentItem& item) {
  if (item.IsTag(tkShape)) return TShape::FromHandle(item.Value);
  return item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value)->Shape : nullptr;
}

// Looks only in the paragraph where the bookmark starts. Both marks carry the same handle: the
// first opens the search, the second ends it.
TShape* FirstPictureIn(TDocFiles& doc, const TField& bookmark) {
  TPar& par = *doc.Pars[doc.GetFieldRange(bookmark).Start.Par];
  par.Normalize();
  bool within = false;
  for (const TContentItem& item : par.Content) {
    if (item.IsField() && item.Value == bookmark.Handle()) {
      if (within) break;
      within = true;
    } else if (TShape* shape = within ? ShapeOf(item) : nullptr) {
      return shape;
    }
  }
  return nullptr;
}

// How many marks of fields stand at the place of a floating picture, in front of its anchor.
int MarksBefore(const TShape& picture) {
  int marks = 0;
  for (const TContentItem& item : picture.AnchorPar->Content) {
    if (ShapeOf(item) == &picture) break;
    marks = item.Length() > 0 ? 0 : marks + item.IsField();
  }
  return marks;
}

// mark: sets the bookmark that it is given.
void ChangeCover(TDocFiles& doc, const std::function<void(TField&)>& mark) {
  doc.LeaveHeaderFooter();
  doc.Do.Run(daInsertBookmark, [&] {
    TDocPos caret = doc.Caret;
    TCompoundFragment selection = doc.Selection;
    const int before = doc.Pars.Count();
    if (TField* old = doc.FindBookmark(CoverBookmark)) doc.DeleteField(*old);
    doc.Selection.Reset();
    mark(*doc.NewField(fkBookmark, 0, CoverBookmark));
    // A new paragraph at the front moves all others: a caret in paragraph 4 belongs in 5 after
    // InsertCover, and stays in 4 after ChooseCover.
    const int added = doc.Pars.Count() - before;
    caret.Par += added;
    for (int i = 0; i < selection.Count() && !selection.IsCaretOnly(); i++) {
      selection[i].Start.Par += added;
      selection[i].End.Par += added;
    }
    doc.GetPostActions().Caret = caret;
    doc.GetPostActions().Selection = selection;
  });
}

}  // namespace

bool IsStruckHeading(TDocFiles& doc, int par) {
  TPar& heading = *doc.Pars[par];
  if (html::HeadingLevel(doc, par) == 0) return false;
  // One character stands for the whole heading: the first, or the one behind a page break.
  return heading.GetPlainFormat(heading.GetChar(0) == scPageBreak ? 2 : 1)[cpStrikeout] == 1;
}

TShape* FindCover(TDocFiles& doc) {
  if (const TField* bookmark = doc.FindBookmark(CoverBookmark)) {
    TShape* shape = FirstPictureIn(doc, *bookmark);
    return shape && !shape->IsHorizontalRule() ? shape : nullptr;
  }
  const TDocPos first{IsStruckHeading(doc, 0) ? 1 : 0, 0};
  // Two positions are the picture and the paragraph's end, so a picture with text beside it
  // doesn't count.
  if (first.Par > doc.GetStoryEnd(stMainText) || doc.IsInTable(first.Par) || doc.GetParLength(first.Par) != 2)
    return nullptr;
  doc.Pars[first.Par]->Normalize();
  TShape* shape = doc.GetShapeAt(first);
  return IsCoverCandidate(shape) ? shape : nullptr;
}

std::vector<TShape*> ListAvailableCovers(TDocFiles& doc) {
  constexpr size_t Most = 10;
  std::vector<TShape*> covers;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    doc.Pars[par]->Normalize();
    for (const TContentItem& item : doc.Pars[par]->Content) {
      TShape* shape = ShapeOf(item);
      if (covers.size() < Most && !doc.IsInTable(par) && IsCoverCandidate(shape)) covers.push_back(shape);
    }
  }
  TShape* cover = FindCover(doc);
  // The cover may be missing from the list because it is small, in a table or behind the first
  // ten. With it the list can reach eleven.
  if (cover && std::ranges::count(covers, cover) == 0) covers.push_back(cover);
  return covers;
}

void ChooseCover(TDocFiles& doc, const TShape* picture) {
  ChangeCover(doc, [&](TField& bookmark) {
    // An empty bookmark at the start records that no cover is wanted; without it FindCover would
    // fall back on a large first picture.
    if (!picture) return doc.InsertFieldMarks(bookmark, MakeCaretFragment(0, 0), 0, 1);
    const TDocPos place{picture->AnchorPar->GetIndex(), picture->AnchorChar};
    if (picture->IsInline())
      return doc.InsertFieldMarks(bookmark, MakeParFragment(place.Par, place.Offset, place.Offset + 1));
    // Counted here, once ChangeCover has deleted the old bookmark, whose marks would otherwise be
    // included. With two marks in front, the bookmark begins at 2, the anchor's marks become 3 and
    // 4, and it ends at 5.
    const int order = MarksBefore(*picture);
    doc.InsertFieldMarks(bookmark, {place, place}, order, order + 3);  // with the two of the anchor inside
  });
}

void InsertCover(TDocFiles& doc, const std::u16string& pictureFile) {
  TShape* shape = doc.CreatePictureShape(pictureFile);
  // Thrown before the action starts, so the old cover keeps its bookmark.
  if (!shape) throw EAbort();
  shape->Props.UniformScale = true;
  ChangeCover(doc, [&](TField& bookmark) {
    TParFormat centred = DefaultParFormat();
    centred.Set(ppAlignment, paCenter);
    auto par = std::make_unique<TPar>(doc);
    par->Format = centred;
    par->Content.AddTag(tkShape, shape->Handle());
    par->Content.AddTag(tkChar, scParEnd);
    TParList pars;
    pars.Add(std::move(par));
    doc.ReplacePars(0, 0, std::move(pars), stMainText);
    doc.InsertFieldMarks(bookmark, MakeParFragment(0, 0, 1));
  });
}
