// The selected pictures: their format and colours, how text runs round them, where they stand on the page, in which
// order they cover each other; copying and deleting them.
#include "commands/inserting/PictureCommands.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/formatting/ShapeFormats.h"
#include "foundation/core/Host.h"
#include "foundation/settings/GeneralOptions.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"

namespace {

// Formats, places, stacks, copies and deletes the selected pictures. An inline picture is selected
// as a character in doc.Selection, a floating one through doc.SelectedShapes; SetSelectedShapes
// fills both, and SelectShapes also sees to the caret and the view. Changes of format are made on
// copies of the properties, which go to FormatShapes together, so the pictures keep their old
// values until then. The check marks put one question to each selected picture and join the
// answers. The commands count on the tests in the table, above all for there being a picture at
// all.
TList<TShape*> CollectSelected(TDoc& doc, TObjectKind kind) {
  TList<TShape*> shapes;
  CollectSelectedObjects(doc, &shapes, nullptr, kind);
  return shapes;
}

void SetSelectedShapes(TDoc& doc, const TList<TShape*>& shapes) {
  doc.Selection.Reset();
  doc.SelectedShapes.Clear();
  for (TShape* shape : shapes) {
    // An inline picture without an anchor paragraph can't be expressed as a range and is left out.
    if (!shape->IsInline()) {
      doc.SelectedShapes.Add(shape);
    } else if (shape->AnchorPar) {
      doc.Selection.Gather(MakeCharFragment(shape->AnchorPar->GetIndex(), shape->AnchorChar));
    }
  }
  // Only after all ranges are gathered, since the shapes may come in any order.
  doc.Selection.Normalize();
  // Raised before SelectionChanged, so that the floating pictures just entered stay selected.
  const TFlagScope keep(doc, {sfKeepShapeSelection});
  doc.SelectionChanged();
}

// Enabled when one of the selected pictures passes a test.
TDisabledReason NeedsSome(const TCommandCall& call, const std::function<bool(TShape*)>& test,
                          TDisabledReason otherwise) {
  const TDisabledReason reason = NeedsPictures(call);
  if (reason != Enabled) return reason;
  const TList<TShape*> shapes = GetSelectedPictures(call.Doc());
  // One picture that passes is enough, so the command itself must cope with others that wouldn't.
  return std::any_of(shapes.begin(), shapes.end(), test) ? Enabled : otherwise;
}

TDisabledReason NeedsFloating(const TCommandCall& call) {
  return NeedsSome(
      call, [](TShape* shape) { return !shape->IsInline(); }, drInlinePicture);
}

std::vector<TShapeChange> CopyProps(TDoc& doc) {
  std::vector<TShapeChange> changes;
  for (TShape* shape : GetSelectedPictures(doc)) changes.push_back({shape, shape->Props});
  return changes;
}

// Gives the selected pictures new properties, in one step.
void Change(TDoc& doc, const std::function<void(TShape&, TShapeProps&)>& change) {
  std::vector<TShapeChange> changes = CopyProps(doc);
  // The function gets the picture as it still is and the copy to be changed. It decides by the
  // first and writes only to the second.
  for (TShapeChange& picture : changes) change(*picture.Shape, picture.Props);
  doc.Do.FormatShapes(changes);
}

void Format(const TCommandCall& call) {
  std::vector<TShapeChange> changes = CopyProps(call.Doc());
  // The dialog works on the copies; cancelled, they are dropped and no picture has changed.
  if (CommandHost.EditPictures(changes)) call.Doc().Do.FormatShapes(changes);
}

// The answer that all selected pictures give.
TCheckState Ask(const TCommandCall& call, const std::function<bool(const TShape&)>& question) {
  if (!call.Target) return csOff;
  const TList<TShape*> shapes = GetSelectedPictures(call.Doc());
  const auto yes = std::count_if(shapes.begin(), shapes.end(), [&](const TShape* shape) { return question(*shape); });
  // Zero is asked first, or an empty selection would count as on, 0 being equal to 0. Of three
  // pictures, three make it on, one or two mixed.
  return yes == 0 ? csOff : yes == shapes.Count() ? csOn : csMixed;
}

// --- How text runs round them

struct TWrap {
  int Id;
  TWrapKind Kind;
  // Tells apart the two commands that share wkNone; for the other kinds HasWrap ignores it.
  bool Behind = false;
};
constexpr TWrap Wraps[] = {
    {cmWrapInline, wkInline}, {cmWrapSquare, wkSquare}, {cmWrapTopBottom, wkTopBottom}, {cmWrapBehind, wkNone, true},
    {cmWrapInFront, wkNone},  {cmWrapTight, wkTight},   {cmWrapThrough, wkThrough},
};
const TWrap& WrapOf(int id) {
  // The number must be in Wraps, as the result isn't checked. It is, because AddPictureCommands
  // takes the numbers from this same table.
  return *std::find_if(std::begin(Wraps), std::end(Wraps), [&](const TWrap& wrap) { return wrap.Id == id; });
}

bool HasWrapPoints(const TShape& shape) { return shape.Props.WrapKind == wkTight || shape.Props.WrapKind == wkThrough; }

void ShowWrapPoints(TDoc& doc, TShape& shape) {
  // Lets SetWrap call this after a change to any kind of wrap.
  if (!HasWrapPoints(shape)) return;
  SelectShapes(doc, {&shape});
  doc.WrapEditingShape = &shape;
  doc.Repaint();
}

void SetWrap(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TWrap& wrap = WrapOf(call.Id);
  const TList<TShape*> shapes = GetSelectedPictures(doc);
  Change(doc, [&](TShape& shape, TShapeProps& props) { SetWrapKind(shape, props, wrap.Kind, wrap.Behind); });
  // The list was taken before the change, so it still means the same picture if that has just
  // ceased to be inline. With several pictures no points are shown.
  if (shapes.Count() == 1 && GeneralOptions.FlagsDOff & goShowWrapPoints) ShowWrapPoints(doc, *shapes[0]);
}

TDisabledReason NeedsOnePicture(const TCommandCall& call) {
  const TDisabledReason reason = NeedsPictures(call);
  // Leaves exactly one picture, which EditWrapPoints takes without a check.
  return reason == Enabled && GetSelectedPictures(call.Doc()).Count() > 1 ? "la sélection comprend plusieurs images"
                                                                          : reason;
}

void EditWrapPoints(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TShape& picture = *GetSelectedPictures(doc)[0];
  // A second call for the same picture ends the editing.
  if (doc.WrapEditingShape == &picture) {
    doc.WrapEditingShape = nullptr;
    return doc.Repaint();
  }
  // Any other wrap is first made tight; otherwise ShowWrapPoints would return at once.
  if (!HasWrapPoints(picture))
    Change(doc, [](TShape& shape, TShapeProps& props) { SetWrapKind(shape, props, wkTight); });
  ShowWrapPoints(doc, picture);
}

TDisabledReason NeedsWrapPolygon(const TCommandCall& call) {
  return NeedsSome(
      call, [](TShape* shape) { return shape->Props.HasWrapPolygon(); }, drNoWrapPoints);
}

void ResetWrapPoints(const TCommandCall& call) {
  // Goes to all selected pictures, though the test asks for only one with points; an empty polygon
  // just stays empty.
  Change(call.Doc(), [](TShape&, TShapeProps& props) { props.WrapPolygon.clear(); });
}

TCheckState HasWrap(const TCommandCall& call) {
  const TWrap& wrap = WrapOf(call.Id);
  return Ask(call, [&](const TShape& shape) {
    const bool behind = shape.Props.GetProp(spBehindDocument) > 0;
    // Behind or in front matters only without a wrap. A square picture whose spBehindDocument is
    // set still counts as square.
    return shape.Props.WrapKind == wrap.Kind && (wrap.Kind != wkNone || behind == wrap.Behind);
  });
}

// --- Where they stand: three columns of three places, by the margins

void SetPlace(const TCommandCall& call) {
  // The places are numbered down the columns, from 0. Place 5 gives 5 / 3 + 1 = 2 across and 5 % 3
  // + 1 = 3 down: the second column, the third place.
  const int place = call.Id - cmFirstPicturePlace;
  Change(call.Doc(), [&](TShape& shape, TShapeProps& props) {
    // Tight and through wraps are kept; every other kind, inline included, becomes square.
    if (!HasWrapPoints(shape)) SetWrapKind(shape, props, wkSquare);
    props.SetProp(spPosH, place / 3 + 1);
    props.SetProp(spPosV, place % 3 + 1);
    // Both origins are set as well, or the place would be reckoned from whatever the picture stood
    // by before.
    props.SetProp(spPosRelH, 0);
    props.SetProp(spPosRelV, 0);
  });
}

TCheckState HasPlace(const TCommandCall& call) {
  const int place = call.Id - cmFirstPicturePlace;
  return Ask(call, [&](const TShape& shape) {
    const TShapeProps& props = shape.Props;
    // Asks for just what SetPlace leaves behind, so the two must be changed together. Position
    // values alone don't count if the picture is inline or has no wrap.
    const bool wraps = props.WrapKind == wkSquare || HasWrapPoints(shape);
    return wraps && props.GetProp(spPosH) == place / 3 + 1 && props.GetProp(spPosV) == place % 3 + 1 &&
           props.GetProp(spPosRelH) == 0 && props.GetProp(spPosRelV) == 0;
  });
}

// --- Whether they move with their text

constexpr int32_t ByMargins = 0, ByParagraph = 2, ByLine = 3;  // values of spPosRelV

bool FollowsText(const TShape& shape) {
  const int32_t origin = shape.Props.GetProp(spPosRelV);
  // Any other origin counts as fixed on the page.
  return origin == ByParagraph || origin == ByLine;
}

void SetFollowing(const TCommandCall& call) {
  const bool follows = call.Id == cmMoveWithText;
  Change(call.Doc(), [&](TShape& shape, TShapeProps& props) {
    // Only pictures that differ are touched: one placed by its line already follows the text and
    // isn't moved over to the paragraph. Inline ones may be among them, since NeedsFloating asks
    // for one floating picture only.
    if (!shape.IsInline() && FollowsText(shape) != follows)
      SetPlacedBy(shape, props, spPosRelV, follows ? ByParagraph : ByMargins);
  });
}

TCheckState HasFollowing(const TCommandCall& call) {
  return Ask(call, [&](const TShape& shape) {
    // Inline pictures say no to both commands, so one beside a floating picture makes the mark
    // mixed.
    return !shape.IsInline() && FollowsText(shape) == (call.Id == cmMoveWithText);
  });
}

// --- The rest

void Restack(const TCommandCall& call) {
  // The distance from the first command is taken as the TRestack value, so the command numbers
  // must keep the order of that enumeration.
  call.Doc().Do.RestackShapes(GetSelectedPictures(call.Doc()), TRestack(call.Id - cmFirstRestack));
}

// The pictures alone; what was selected stays so.
void Copy(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Both halves of the selection are saved before SetSelectedShapes overwrites them. That function
  // is used rather than SelectShapes, which would move the caret and scroll.
  const TCompoundFragment selection = doc.Selection;
  const TList<TShape*> floating = doc.SelectedShapes;
  SetSelectedShapes(doc, GetSelectedPictures(doc));
  ExecuteCommand(cmCopy);
  doc.Selection = selection;
  doc.SelectedShapes = floating;
  // The restored floating pictures need the flag as well when the change is announced.
  const TFlagScope keep(doc, {sfKeepShapeSelection});
  doc.SelectionChanged();
}

TDisabledReason NeedsColors(const TCommandCall& call) {
  // The numbers stand for powers of two: the first command gives 2, the second 4, the fourth 16. A
  // picture with just that many colours has nothing to lose and doesn't count.
  const int limit = 2 << (call.Id - cmFirstColorCount);
  return NeedsSome(
      call, [&](TShape* shape) { return shape->Graphic->GetColourCount() > limit; }, drFewColors);
}

void ReduceColors(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The number of the last operation shows whether anything was done: if it is the same
  // afterwards, the message says so.
  const int32_t before = doc.GetLastOperationId();
  doc.CompressPictures(call.Id - cmFirstColorCount);
  doc.Repaint();
  if (doc.GetLastOperationId() == before)
    Host().ShowMessageBox("Avec moins de couleurs, le fichier ne serait pas plus petit : rien n'a été changé.",
                          bkInformation, bbOk);
}

}  // namespace

TList<TShape*> GetSelectedPictures(TDoc& doc) { return CollectSelected(doc, okPictures); }
TList<TShape*> GetSelectedRules(TDoc& doc) { return CollectSelected(doc, okRules); }

TDisabledReason NeedsPictures(const TCommandCall& call) {
  return !call.Target ? drNoDocument : GetSelectedPictures(call.Doc()).IsEmpty() ? drNoPicture : Enabled;
}

void SelectShapes(TDoc& doc, const TList<TShape*>& shapes) {
  // Nothing to select leaves the present selection alone.
  if (shapes.IsEmpty()) return;
  SetSelectedShapes(doc, shapes);
  const TFlagScope keep(doc, {sfKeepShapeSelection});
  const TPar* anchor = shapes[0]->AnchorPar;
  if (doc.HasSelection()) {
    // Inline pictures form a selection, and the caret moves only if it is outside; both ends count
    // as inside.
    if (!doc.Selection.ContainsPosClosed(doc.Caret)) doc.GoToSelectionStart();
  } else if (anchor && anchor->GetIndex() != doc.Caret.Par) {
    // With floating pictures alone the caret goes to the anchor of the first, unless it is in that
    // paragraph already. This mustn't scroll, since the view is settled below.
    const TFlagScope still(doc, {sfNoCaretScroll});
    doc.SetCaretAt(anchor->GetIndex(), shapes[0]->AnchorChar);
  }
  if (doc.IsSelectionOffScreen()) doc.ScrollSelectionIntoView();
  doc.Repaint();
}

void DeleteShapes(TDoc& doc, const TList<TShape*>& shapes) {
  // Must come first: SelectShapes returns early for an empty list, and the deletion would then
  // fall on whatever is selected.
  if (shapes.IsEmpty()) return;
  SelectShapes(doc, shapes);
  // The selection holds the inline pictures only, so dfShapes is passed for the floating ones.
  doc.Do.DeleteText(doc.Selection, dfShapes);
  PlayEventSound(esDeleted);
}

void AddPictureCommands() {
  std::vector<int> wraps;
  // The numbers come from Wraps, so a new row there is registered without a change here.
  for (const TWrap& wrap : Wraps) wraps.push_back(wrap.Id);
  const TCommand commands[] = {
      {{cmPictureFormat}, With<&TCommandHost::EditPictures, NeedsPictures>, Format},
      {{cmPictureLayout, cmReduceColors},
       With<&TCommandHost::DropDown, NeedsPictures>,
       [](const TCommandCall& call) { CommandHost.DropDown(call.Id); }},
      {{cmSelectPicture},
       NeedsPictures,
       [](const TCommandCall& call) { SelectShapes(call.Doc(), GetSelectedPictures(call.Doc())); }},
      {{cmCopyPicture}, NeedsPictures, Copy},
      {{cmDeletePicture},
       NeedsPictures,
       [](const TCommandCall& call) { DeleteShapes(call.Doc(), GetSelectedPictures(call.Doc())); }},
      {Numbers(cmFirstColorCount, cmLastColorCount), NeedsColors, ReduceColors},
      {wraps, NeedsPictures, SetWrap, HasWrap},
      {{cmEditWrapPoints},
       NeedsOnePicture,
       EditWrapPoints,
       [](const TCommandCall& call) { return call.Target && call.Doc().WrapEditingShape ? csOn : csOff; }},
      {{cmResetWrapPoints}, NeedsWrapPolygon, ResetWrapPoints},
      {Numbers(cmFirstRestack, int{cmFirstRestack} + rsToBack), NeedsFloating, Restack},
      {{cmMoveWithText, cmFixedOnPage}, NeedsFloating, SetFollowing, HasFollowing},
      {Numbers(cmFirstPicturePlace, cmLastPicturePlace), NeedsPictures, SetPlace, HasPlace},
  };
  AddCommands(commands);
}
