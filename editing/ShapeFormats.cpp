// Pictures and other shapes: their properties, their place on the page, and the way from the text to the page and back.
#include "document/model/Shapes.h"

#include <algorithm>

#include "editing/DocEditing.h"

namespace {

// Changes the properties and place of shapes as steps that can be undone. FormatShape and
// PlaceShape commit a TFormatShapeOperation, which exchanges the shape's properties with its own;
// they then change the text if the anchor has to follow. An inline shape stands in its paragraph
// as a tag, a floating one hangs on a pair of field marks. FormatShapes and PlaceShapes run a
// whole list of such changes inside one action.
class TFormatShapeOperation : public TSubOperation {
 public:
  TFormatShapeOperation(TDocEditing& doc, TShape& shape, const TShapeProps& props, const RECT& place = {})
      : TSubOperation(doc), shape_(shape), props_(props), place_(place) {}

  // The exchange is its own reverse: after each call props_ holds what the shape had before, ready
  // for the next.
  void Undo() override {
    std::swap(shape_.Props, props_);
    // The layout turns the place into properties, which the next exchange takes along.
    shape_.StoredRect = std::exchange(place_, {});
    shape_.ForgetWrapRects();
    Doc.StateFlags.reset(sfFloatingShapesCached);
    // A shape without an anchor paragraph has no text to lay out again.
    if (!shape_.AnchorPar) return;
    TPar& par = *shape_.AnchorPar;
    par.Flags &= ~uint32_t{pfNormalized};
    par.Normalize();
    Doc.ParChanged(par);
    Doc.InvalidateFromPar(par.GetIndex());
  }

 private:
  // Only a reference, so the shape has to outlive the operation.
  TShape& shape_;
  TShapeProps props_;
  RECT place_;
};

}  // namespace

void TDocEditing::FormatShape(TShape& shape, const TShapeProps& wanted) {
  TShapeProps props = wanted;
  // Cleared before the comparison below, so that a leftover outline alone doesn't count as a
  // change.
  if (props.WrapKind != wkTight && props.WrapKind != wkThrough) props.WrapPolygon.clear();
  const bool floats = props.WrapKind != wkInline, floated = !shape.IsInline();
  TPar* anchor = shape.AnchorPar;
  if (floats && !floated && (!anchor || IsNotePar(anchor->GetIndex()))) return;  // shapes in notes stay in the text
  if (props == shape.Props) return;
  Commit(std::make_unique<TFormatShapeOperation>(*this, shape, props));
  if (floats == floated || !anchor) return;

  // Stays empty when the shape's tag or field isn't found; the text is then left as it is.
  TContent content;
  if (floats) {
    TField* field = NewField(fkShapeAnchor);
    field->Shape = &shape;
    for (const TContentItem& item : anchor->Content) {
      if (!item.IsTag(tkShape) || item.Value != static_cast<uint32_t>(shape.Handle())) continue;
      content = anchor->Content;
      content.Delete(item.Unit, TContent::TagUnits);
      // Both marks go in at the same unit, the end first, so that the beginning lands in front of
      // it.
      content.InsertTag(item.Unit, tkFieldEnd, field->Handle());
      content.InsertTag(item.Unit, tkFieldBegin, field->Handle());
      break;
    }
  } else if (shape.AnchorField) {
    const uint32_t field = shape.AnchorField->Handle();
    int32_t place = -1;
    for (const TContentItem& item : anchor->Content) {
      const bool tag = item.IsField() && item.Value == field;
      // The place of the first mark, counted in the new content. Both marks are dropped, and
      // anything between them is kept.
      if (tag && place < 0) place = content.UnitCount();
      if (tag) continue;
      content.Add(anchor->Content.Copy(item.Unit, item.EndUnit() - item.Unit));
    }
    if (place >= 0) content.InsertTag(place, tkShape, shape.Handle());
  }
  if (!content.IsEmpty()) SetParContent(anchor->GetIndex(), std::move(content));
  if (floats) SelectedShapes.Add(&shape);
}

void TDocEditing::PlaceShape(TShape& shape, const RECT& rect, const TDocPos* anchor) {
  TShapeProps props = shape.Props;
  RECT place = rect;
  if (anchor) {  // moved: it keeps to its place from now on
    props.SetProp(spPosH, 0);
    props.SetProp(spPosV, 0);
  } else {  // sized: one that is aligned stays so
    // An aligned shape takes only its new size, and the empty edges leave its position alone. With
    // keptFrom 100 and new edges 500 and 800, keptTo becomes 400.
    const auto sizeOnly = [](int32_t align, LONG& from, LONG& to, LONG& keptFrom, LONG& keptTo) {
      if (align == 0 || keptFrom == Unset) return;
      keptTo = keptFrom + to - from;
      from = to = 0;
    };
    sizeOnly(props.GetProp(spPosH), place.left, place.right, props.RelRect.left, props.RelRect.right);
    sizeOnly(props.GetProp(spPosV), place.top, place.bottom, props.RelRect.top, props.RelRect.bottom);
  }
  Commit(std::make_unique<TFormatShapeOperation>(*this, shape, props, place));
  if (!anchor || !shape.AnchorField || !shape.AnchorPar || anchor->Par == shape.AnchorPar->GetIndex()) return;
  TField& field = *shape.AnchorField;
  // The new anchor is in another paragraph, so taking the marks out of the old one doesn't shift
  // its offset.
  RemoveMark(field, true);
  RemoveMark(field, false);
  InsertFieldMarks(field, {*anchor, *anchor});
}

void TDocActions::FormatShapes(const std::vector<TShapeChange>& changes) {
  Run(daFormatShape, [&] {
    doc_.StateFlags.set(sfKeepShapeSelection);
    for (const TShapeChange& change : changes) doc_.FormatShape(*change.Shape, change.Props);
  });
  // Cleared only behind Run, so that the flag holds for the whole action.
  doc_.StateFlags.reset(sfKeepShapeSelection);
}

void TDocActions::PlaceShapes(const std::vector<TShapePlace>& places, const TDocPos* anchor) {
  Run(daFormatShape, [&] {
    doc_.StateFlags.set(sfKeepShapeSelection);
    const TList<TShape*> selected = doc_.SelectedShapes;
    for (const TShapePlace& place : places) doc_.PlaceShape(*place.Shape, place.Rect, anchor);
    doc_.SelectedShapes = selected;  // an anchor that moved had left the text for a moment
  });
  doc_.StateFlags.reset(sfKeepShapeSelection);
}
