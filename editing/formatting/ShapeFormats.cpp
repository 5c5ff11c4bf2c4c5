// Pictures and other shapes: their properties, their place on the page, and the way from the text to the page and back.
#include "editing/formatting/ShapeFormats.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/layout/ShapeFlow.h"
#include "document/model/FieldTypes.h"
#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/text/CarriedPictures.h"

namespace {

class TFormatShapeOperation : public TSubOperation {
 public:
  TFormatShapeOperation(TDocEditing& doc, TShape& shape, const TShapeProps& props, const RECT& place = {})
      : TSubOperation(doc), shape_(shape), props_(props), place_(place) {}

  void Undo() override {
    std::swap(shape_.Props, props_);
    // The layout turns the place into properties, which the next exchange takes along.
    shape_.StoredRect = std::exchange(place_, {});
    shape_.ForgetWrapRects();
    if (shape_.IsHorizontalRule()) shape_.MakeFillPicture();
    Doc.StateFlags.reset(sfFloatingShapesCached);
    if (!shape_.AnchorPar) return;
    TPar& par = *shape_.AnchorPar;
    par.Flags &= ~uint32_t{pfNormalized};
    par.Normalize();
    Doc.ParChanged(par);
    Doc.InvalidateFromPar(par.GetIndex());
  }

 private:
  TShape& shape_;
  TShapeProps props_;
  RECT place_;
};

// Exchanges the places of shapes in the order in which they cover each other.
class TChangeShapeZOrderOperation : public TSubOperation {
 public:
  using TSubOperation::TSubOperation;
  std::vector<std::pair<TShape*, int32_t>> Orders;

  void Undo() override {
    for (auto& [shape, order] : Orders) {
      std::swap(shape->Props.ZOrder, order);
      Doc.InvalidateFromPar(shape->AnchorPar->GetIndex());
    }
  }
};

enum TAlign : int32_t { alAbsolute, alLeft, alCentre, alRight };

// Those that hold nothing but the anchor of a shape, and so name the shape.
std::vector<TField*> BookmarksOf(const TShape& shape) {
  const TContent& content = shape.AnchorPar->Content;
  int32_t before = 0, behind = 0;
  for (const TContentItem& item : content) {
    if (!item.IsField() || item.Value != static_cast<uint32_t>(shape.AnchorField->Handle())) continue;
    (item.Kind == tkFieldBegin ? before : behind) = item.Kind == tkFieldBegin ? item.Unit : item.EndUnit();
  }
  std::vector<TField*> bookmarks;
  while (before > 0 && behind < content.UnitCount()) {
    const TContentItem begin = content.ItemBefore(before), end = content.ItemAt(behind);
    if (!begin.IsTag(tkFieldBegin) || !end.IsTag(tkFieldEnd) || begin.Value != end.Value) break;
    TField* field = TField::FromHandle(begin.Value);
    if (field->Kind == fkBookmark) bookmarks.push_back(field);
    before = begin.Unit;
    behind = end.EndUnit();
  }
  return bookmarks;
}

bool Hugs(int32_t wrapKind) { return wrapKind == wkTight || wrapKind == wkThrough; }

// Whether a shape floats in the headers and footers, or in all the other text.
bool FloatsIn(const TDocModel& doc, const TShape& shape, bool headers) {
  const int par = shape.Deleted || shape.IsInline() || !shape.AnchorPar ? -1 : shape.AnchorPar->GetIndex();
  return par >= 0 && (doc.GetStory(par) == stHeadersFooters) == headers;
}

// The shapes that float there, from the lowest.
std::vector<TShape*> GetStack(TDocModel& doc, bool headers) {
  std::vector<TShape*> stack;
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    if (FloatsIn(doc, *doc.Shapes[i], headers)) stack.push_back(doc.Shapes[i]);
  }
  std::stable_sort(stack.begin(), stack.end(), [](TShape* a, TShape* b) { return a->Props.ZOrder < b->Props.ZOrder; });
  return stack;
}

// Each chosen shape passes the next one that it can be seen to pass: that on the same side of the text.
void StepUp(std::vector<TShape*>& stack, const TList<TShape*>& chosen) {
  for (auto shape = stack.end(); shape != stack.begin();) {
    if (!chosen.Contains(*--shape)) continue;
    const bool behind = (*shape)->IsBehindText();
    const auto next =
        std::find_if(shape + 1, stack.end(), [&](TShape* other) { return other->IsBehindText() == behind; });
    if (next != stack.end() && !chosen.Contains(*next)) std::rotate(shape, shape + 1, next + 1);
  }
}

// In the draft views a shape has no place of its own: it stands at the left or right of its paragraph, or in the
// middle. One that is only sized keeps its place on the page.
void PlaceInDraft(const TShape& shape, const RECT& rect, bool moved, TShapeProps& props) {
  if (RECT& kept = props.RelRect; !moved && kept.left != Unset) {
    const int32_t growth = rect.right - rect.left - (kept.right - kept.left);
    const int32_t toLeft = shape.DraftAlign == alRight ? growth : shape.DraftAlign == alCentre ? growth / 2 : 0;
    kept = {kept.left - toLeft, kept.top, kept.right + growth - toLeft, kept.top + rect.bottom - rect.top};
    return;
  }
  int32_t align = props.GetProp(spPosH);
  if (moved && shape.PlacedPage) {
    const int32_t third = (rect.left + rect.right) / 2 * 3 / std::max(1, shape.PlacedPage->Width());
    align = third <= 0 ? alLeft : third >= 2 ? alRight : alCentre;
  }
  props.SetProp(spPosH, align == alCentre || align == alRight ? align : alLeft);
  props.RelRect = {0, 0, rect.right - rect.left, rect.bottom - rect.top};
}

// From the page as it is shown to what the layout counts from: the whole page, or the box of a cell's lines.
RECT ToLayoutPlace(TDocEditing& doc, RECT rect, TDocPos anchor) {
  anchor.Line = INT32_MAX;
  doc.LocatePos(anchor);
  const TBox* box = doc.Pars[anchor.Par]->Lines[anchor.Line]->Box;
  if (!box) return rect;
  const POINT origin = doc.IsInTable(anchor.Par) ? box->GetTwipsOrigin({0, 0}, box->Page) : POINT{0, 0};
  OffsetRect(&rect, -origin.x, box->Page->TopCut - origin.y);
  return rect;
}

// The paragraph that begins nearest to a height on a page, but for those that were tried.
std::optional<TDocPos> FindAnchorOnPage(TDocEditing& doc, int page, int32_t top, const std::set<int>& tried) {
  if (page >= doc.PageCount()) return std::nullopt;
  TPage& on = *doc.Pages[static_cast<size_t>(page)];
  TList<TLine*> lines;
  on.CollectLines(StorySet(stMainText), lines);
  std::optional<TDocPos> nearest;
  int32_t least = INT32_MAX;
  for (const TLine* line : lines) {
    const int par = line->Par->GetIndex();
    const int32_t distance = std::abs(line->Box->GetTwipsOrigin({0, line->Top}, &on).y - top);
    if (line->Index > 0 || distance >= least || tried.contains(par) || doc.IsInTable(par)) continue;
    least = distance;
    nearest = TDocPos{par, 0};
  }
  return nearest;
}

// Where the line of text ends in which the top of a shape lies; the top itself outside of lines.
int32_t GetLineEndBelow(TDocEditing& doc, int page, const RECT& shape) {
  TPage& on = *doc.Pages[static_cast<size_t>(page)];
  TList<TLine*> lines;
  on.CollectLines(StorySet(stMainText), lines);
  for (const TLine* line : lines) {
    const POINT start = line->Box->GetTwipsOrigin({0, line->Top}, &on);
    const bool isBeside = start.x >= shape.right || start.x + line->Box->Width() <= shape.left;
    if (!isBeside && start.y < shape.top && start.y + line->Height > shape.top) return start.y + line->Height;
  }
  return shape.top;
}

// Nothing stands in front of a drop cap. -1 without one.
int32_t FindUnitBehindDropCap(TPar& par, const TContent& content) {
  const TField* dropCap = par.GetDropCap();
  bool ended = false;
  for (const TContentItem& item : content) {
    if (ended && item.Length() > 0) return item.Unit;
    ended |= dropCap && item.IsTag(tkFieldEnd) && item.Value == dropCap->Handle();
  }
  return -1;
}

}  // namespace

void SetWrapKind(TShape& shape, TShapeProps& props, TWrapKind kind, bool behind) {
  if ((kind == wkInline) != (props.WrapKind == wkInline)) {
    const int32_t shown = shape.GetSize().cy;  // it may get another size at the same time: its top stays
    std::swap(shape.Props, props);
    shape.ConvertPlacement(kind != wkInline);
    if (RECT& place = shape.Props.RelRect; place.top != Unset) OffsetRect(&place, 0, shape.GetSize().cy - shown);
    std::swap(shape.Props, props);
  }
  if (Hugs(kind) && !Hugs(props.WrapKind) && props.WrapPolygon.empty())
    props.WrapPolygon = shape.Graphic->ComputeWrapPolygon();
  props.WrapKind = kind;
  props.SetProp(spBehindDocument, Hugs(kind) || (kind == wkNone && behind) ? 1 : Unset);
}

void SetPlacedBy(TShape& shape, TShapeProps& props, TShapeProp origin, int32_t value) {
  const TLine* line = shape.GetAnchorLine();
  if (!line || value == props.GetProp(origin)) return;
  const int32_t top = GetTopBeforeShapes(*line);
  std::swap(shape.Props, props);
  const RECT place = shape.PlaceFromRelative(shape.Props.RelRect, *line->Box, top);
  shape.Props.SetProp(origin, value);
  shape.Props.SetProp(origin == spPosRelH ? spPosH : spPosV, alAbsolute);
  shape.Props.RelRect = shape.RelativeFromRect(place, *line->Box, top);
  std::swap(shape.Props, props);
}

void InitHorizRuleProps(TShapeProps& props) {
  constexpr int32_t Rectangle = 1, UsualHeight = 30;
  props.SetProp(spShapeType, Rectangle);
  if (props.GetProp(spRuleHeight) <= 0) props.SetProp(spRuleHeight, UsualHeight);
  props.SetProp(spLine, 0);
  for (const int32_t on : {spFilled, spStandardRule, spNoShadeRule, spHorizRule}) props.SetProp(on, 1);
}

void TDocEditing::FormatShape(TShape& shape, const TShapeProps& wanted) {
  TShapeProps props = wanted;
  if (!Hugs(props.WrapKind)) props.WrapPolygon.clear();
  const bool floats = props.WrapKind != wkInline, floated = !shape.IsInline();
  TPar* anchor = shape.AnchorPar;
  if (floats && !floated && (!anchor || IsNotePar(anchor->GetIndex()))) return;  // shapes in notes stay in the text
  if (props == shape.Props) return;
  if (floats && !floated) props.ZOrder = GetNextZOrder(GetStory(anchor->GetIndex()));
  Commit(std::make_unique<TFormatShapeOperation>(*this, shape, props));
  if (floats == floated || !anchor) return;

  TContent content;
  if (floats) {
    const TDocPos place{anchor->GetIndex(), shape.AnchorChar};
    const TField* link = FindFieldOfType(place, ftHyperlink);
    TField* field = NewField(fkShapeAnchor);
    field->Shape = &shape;
    if (link) field->Code = link->Code;
    const bool alone = link && GetFieldRange(*link) == MakeParFragment(place.Par, place.Offset, place.Offset + 1);
    for (const TContentItem& item : anchor->Content) {
      if (alone && item.IsField() && item.Value == static_cast<uint32_t>(link->Handle())) continue;
      if (item.IsTag(tkShape) && item.Value == static_cast<uint32_t>(shape.Handle())) {
        for (const TTagKind tag : {tkFieldBegin, tkFieldEnd}) content.AddTag(tag, field->Handle());
      } else {
        content.Add(anchor->Content, item.Unit, item.EndUnit() - item.Unit);
      }
    }
  } else if (shape.AnchorField) {
    const uint32_t field = shape.AnchorField->Handle();
    const std::u16string& code = shape.AnchorField->Code;
    int32_t unit = -1, openLinks = 0;
    for (const TContentItem& item : anchor->Content) {
      const bool tag = item.IsField() && item.Value == field;
      if (tag && unit < 0) unit = content.UnitCount();
      if (unit < 0 && item.IsField() && TField::FromHandle(item.Value)->IsField(ftHyperlink))
        openLinks += item.Kind == tkFieldBegin ? 1 : -1;
      if (tag) continue;
      content.Add(anchor->Content, item.Unit, item.EndUnit() - item.Unit);
    }
    if (unit >= 0) {
      const auto endsAnchor = [&](const TContentItem& item) {  // of another picture, round this one's
        return item.IsTag(tkFieldEnd) && TField::FromHandle(item.Value)->Kind == fkShapeAnchor;
      };
      while (unit < content.UnitCount() && endsAnchor(content.ItemAt(unit))) unit += TContent::TagUnits;
      const int32_t behind = FindUnitBehindDropCap(*anchor, content);
      TContent picture;  // before the first character, the look of the text is not said yet
      if (shape.AnchorChar == 0 && behind < 0) picture.AddFirstFormat(anchor->GetPlainFormat(1));
      const TField* link = code.empty() || openLinks > 0 ? nullptr : NewField(fkField, ftHyperlink, code);
      if (link) picture.AddTag(tkFieldBegin, link->Handle());
      picture.AddTag(tkShape, shape.Handle());
      if (link) picture.AddTag(tkFieldEnd, link->Handle());
      content.Insert(std::max(unit, behind), picture);
    }
  }
  if (!content.IsEmpty()) SetParContent(anchor->GetIndex(), std::move(content));
}

void TDocEditing::PlaceShape(TShape& shape, const RECT& rect, const TDocPos* anchor) {
  TShapeProps props = shape.Props;
  RECT place = rect;
  if (!IsDraft() && shape.AnchorPar) {
    place = ToLayoutPlace(*this, rect, anchor ? *anchor : TDocPos{shape.AnchorPar->GetIndex(), shape.AnchorChar});
  }
  if (IsDraft()) {
    PlaceInDraft(shape, std::exchange(place, {}), anchor != nullptr, props);
  } else if (anchor) {  // moved: it keeps to its place from now on
    props.SetProp(spPosH, 0);
    props.SetProp(spPosV, 0);
  } else {  // sized: one that is aligned stays so
    const auto sizeOnly = [](int32_t align, LONG& from, LONG& to, LONG& keptFrom, LONG& keptTo) {
      if (align == 0 || keptFrom == Unset) return;
      keptTo = keptFrom + to - from;
      from = to = 0;
    };
    sizeOnly(props.GetProp(spPosH), place.left, place.right, props.RelRect.left, props.RelRect.right);
    sizeOnly(props.GetProp(spPosV), place.top, place.bottom, props.RelRect.top, props.RelRect.bottom);
  }
  Commit(std::make_unique<TFormatShapeOperation>(*this, shape, props, place));
}

void MoveShapeAnchors(TDocEditing& doc, const TList<TShape*>& shapes, const TDocPos& anchor) {
  if (doc.IsNotePar(anchor.Par) || doc.IsRowEnd(anchor.Par)) return;
  std::vector<TField*> moved;
  for (const TShape* shape : shapes) {
    if (!shape->AnchorField || !shape->AnchorPar || anchor == TDocPos{shape->AnchorPar->GetIndex(), shape->AnchorChar})
      continue;
    doc.InvalidateFromPar(std::min(anchor.Par, shape->AnchorPar->GetIndex()));
    moved.push_back(shape->AnchorField);
    for (TField* bookmark : BookmarksOf(*shape)) moved.push_back(bookmark);
  }
  if (moved.empty()) return;
  const TList<TShape*> selected = doc.SelectedShapes;
  doc.MoveFieldMarks(moved, anchor);
  doc.SelectedShapes = selected;  // they had left the text for a moment
}

int32_t TDocEditing::GetNextZOrder(TStory story) {
  int32_t next = 0;
  for (int i = Shapes.Count(); i-- > 0;) {  // the last one mostly lies highest
    const int32_t order = Shapes[i]->Props.ZOrder;
    if (order >= next && FloatsIn(*this, *Shapes[i], story == stHeadersFooters)) next = order + 1;
  }
  return next;
}

namespace {

void RestackShapes(TDocEditing& doc, const TList<TShape*>& shapes, TRestack how) {
  auto step = std::make_unique<TChangeShapeZOrderOperation>(doc);
  for (const bool headers : {true, false}) {
    const std::vector<TShape*> before = GetStack(doc, headers);
    std::vector<TShape*> stack = before;
    const bool down = how == rsBackward || how == rsToBack;
    if (down) std::reverse(stack.begin(), stack.end());
    if (how == rsForward || how == rsBackward) {
      StepUp(stack, shapes);
    } else {
      std::stable_partition(stack.begin(), stack.end(), [&](TShape* shape) { return !shapes.Contains(shape); });
    }
    if (down) std::reverse(stack.begin(), stack.end());
    if (stack == before) continue;
    for (size_t i = 0; i < stack.size(); i++) {
      if (stack[i]->Props.ZOrder != static_cast<int32_t>(i))
        step->Orders.emplace_back(stack[i], static_cast<int32_t>(i));
    }
  }
  if (!step->Orders.empty()) doc.Commit(std::move(step));
}

}  // namespace

// --- As steps of the history, after which the shapes are still selected

void TDocActions::RunOnShapes(const std::function<void()>& work) {
  Run(daFormatShape, [&] {
    doc_.StateFlags.set(sfKeepShapeSelection);
    work();
  });
  doc_.StateFlags.reset(sfKeepShapeSelection);
}

// Where a picture that stands in the text would float now, if the pages from that one on have changed.
static RECT FindPlaceOutOfText(TDocEditing& doc, TShape& shape, int changedPage) {
  doc.Paginate(changedPage, 0);
  const TShapeProps props = shape.Props;
  shape.ConvertPlacement(true);
  const RECT place = shape.Props.RelRect;
  shape.Props = props;
  return place;
}

void TDocActions::FormatShapes(const std::vector<TShapeChange>& changes) {
  const bool flows = std::ranges::all_of(changes, [](const TShapeChange& change) {
    return change.Shape->IsInline() || change.Props.WrapKind != change.Shape->Props.WrapKind;
  });
  RunOnShapes([&] {
    std::optional<TCarriedPictures> carried;
    if (flows) carried.emplace(doc_);
    bool switched = false;
    constexpr int32_t noPage = INT32_MAX;
    int32_t changedPage = doc_.PostActions.FirstPage == TPostActions::None ? noPage : doc_.PostActions.FirstPage;
    std::map<TShape*, RECT> leaving;
    for (const TShapeChange& change : changes) {
      if (changes.size() > 1 && change.Shape->IsInline() && change.Shape->AnchorPar &&
          change.Props.WrapKind != wkInline)
        leaving[change.Shape] = FindPlaceOutOfText(doc_, *change.Shape, std::exchange(changedPage, noPage));
    }
    for (const TShapeChange& change : changes) {
      const bool wasInline = change.Shape->IsInline();
      TShapeProps props = change.Props;
      // Those that have left the text before it have moved its line.
      const auto old = leaving.find(change.Shape);
      if (switched && old != leaving.end() && props.RelRect == old->second)
        props.RelRect = FindPlaceOutOfText(doc_, *change.Shape, std::exchange(changedPage, noPage));
      const TPar* anchor = change.Shape->AnchorPar;
      if (anchor && anchor->IsPlaced())  // which may go back to the page before
        changedPage = std::min(changedPage, std::max(0, doc_.GetPageOfLine(*anchor->Lines[0])->PageIndex - 1));
      doc_.FormatShape(*change.Shape, props);
      if (wasInline == change.Shape->IsInline()) continue;
      switched = true;
      if (wasInline && carried && carried->HasAnyOn(*change.Shape)) ::RestackShapes(doc_, {change.Shape}, rsToBack);
    }
    if (carried) carried->GoAlong();
    if (!switched) return;
    // A shape in the text is selected as a character, the others as objects.
    TPostActions& after = doc_.GetPostActions();
    after.Selection.Reset();
    for (const TShapeChange& change : changes) {
      TShape* shape = change.Shape;
      doc_.SelectedShapes.Remove(shape);
      if (!shape->AnchorPar) continue;
      after.Caret = {shape->AnchorPar->GetIndex(), shape->AnchorChar};
      if (shape->IsInline()) {
        after.Selection.Gather(MakeCharFragment(after.Caret.Par, after.Caret.Offset));
      } else {
        doc_.SelectedShapes.Add(shape);
      }
    }
    after.Selection.Normalize();
  });
}

void TDocActions::PlaceShapes(std::vector<TShapePlace> places, const TDocPos* anchor) {
  const auto place = [&](const TDocPos* at) {
    RunOnShapes([&] {
      TList<TShape*> shapes;
      for (const TShapePlace& place : places) {
        doc_.PlaceShape(*place.Shape, place.Rect, at);
        shapes.Add(place.Shape);
      }
      if (at) ::MoveShapeAnchors(doc_, shapes, *at);
    });
  };
  if (!anchor || doc_.IsDraft() || doc_.GetStory(anchor->Par) != stMainText || doc_.IsInTable(anchor->Par))
    return place(anchor);

  // The place itself counts for one layout. Those to come, also of the saved file, go by the anchor, which the text may
  // have taken to another page: then another paragraph of this page holds the shapes.
  constexpr size_t MostTries = 4;
  constexpr int32_t Near = 20;  // twips
  TShape& held = *places[0].Shape;
  TDocPos at = *anchor;
  doc_.LocatePos(at);
  const int page = at.Page;
  const int32_t below = GetLineEndBelow(doc_, page, ToLayoutPlace(doc_, places[0].Rect, at));
  const POINT view{doc_.ScrollX, doc_.ScrollY};
  const TFlagScope unpainted(doc_, {sfNoRefreshPaint});
  place(anchor);
  const int32_t left = held.Rect.left;
  int32_t top = held.Rect.top;
  bool settled = true;
  const TFlagScope still(doc_, {sfNoCaretScroll});
  for (std::set<int> tried{at.Par};; tried.insert(at.Par)) {
    RunOnShapes([&] { doc_.InvalidateFromPar(held.AnchorPar->GetIndex()); });
    const bool keepsHeight = held.GetAnchorLine() && held.PlacedPage && held.PlacedPage->PageIndex == page &&
                             std::abs(held.Rect.top - top) <= Near;
    const bool stays = keepsHeight && std::abs(held.Rect.left - left) <= Near;  // else its anchor is in another column
    auto other = stays || tried.size() > MostTries ? std::nullopt : FindAnchorOnPage(doc_, page, top, tried);
    if (!other && !keepsHeight && top < below) {  // the line that it lies on has no room on the page below it
      for (TShapePlace& each : places) OffsetRect(&each.Rect, 0, below - top);
      top = below;
      tried.clear();
      other = FindAnchorOnPage(doc_, page, top, tried);
    }
    if (!other) break;
    settled = false;
    at = *other;
    RunChained(std::nullopt, [&] { place(&at); });
  }
  if (!settled) doc_.ScrollTo(view.x, view.y);  // it may have gone along to the other page
  doc_.InvalidateSpot();
  doc_.Repaint();
  doc_.StateFlags.set(sfActionChanged);
}

void TDocActions::MoveShapeAnchors(const TList<TShape*>& shapes, const TDocPos& anchor) {
  std::map<TShape*, RECT> places;
  for (TShape* shape : shapes) places[shape] = ToLayoutPlace(doc_, shape->Rect, anchor);
  RunOnShapes([&] {
    for (TShape* shape : shapes) {
      if (!doc_.IsDraft())
        doc_.Commit(std::make_unique<TFormatShapeOperation>(doc_, *shape, shape->Props, places[shape]));
    }
    ::MoveShapeAnchors(doc_, shapes, anchor);
  });
}

void TDocActions::RestackShapes(const TList<TShape*>& shapes, TRestack how) {
  RunOnShapes([&] { ::RestackShapes(doc_, shapes, how); });
}
