// Pictures: how text runs round them, where they stand on the page, and in which order they cover each other.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"

namespace {

// Run by number through ExecuteCommand. The first is this file's own Select.
constexpr int SelectPictures = 15045, CopyCommand = 3340;

TList<TShape*> Selected(TDoc& doc) {
  TList<TShape*> shapes;
  doc.CollectSelectedObjects(&shapes, nullptr, 1);
  return shapes;
}

TDisabledReason NeedsPictures(const TCommandCall& call) {
  return !call.Target ? drNoDocument : Selected(call.Doc()).IsEmpty() ? drNoPicture : Enabled;
}

TDisabledReason NeedsFloating(const TCommandCall& call) {
  const TDisabledReason reason = NeedsPictures(call);
  if (reason != Enabled) return reason;
  const TList<TShape*> shapes = Selected(call.Doc());
  // One picture that isn't inline is enough.
  return std::any_of(shapes.begin(), shapes.end(), [](const TShape* shape) { return !shape->IsInline(); })
             ? Enabled
             : drInlinePicture;
}

// Gives the selected pictures new properties, in one step.
void Change(TDoc& doc, const std::function<void(const TShape&, TShapeProps&)>& change) {
  // The function changes a copy of the properties, while the shape it is shown keeps the old ones.
  // FormatShapes then gets all the changes together.
  std::vector<TShapeChange> changes;
  for (TShape* shape : Selected(doc)) {
    changes.push_back({shape, shape->Props});
    change(*shape, changes.back().Props);
  }
  doc.Do.FormatShapes(changes);
}

// The answer that all selected pictures give.
TCheckState Ask(const TCommandCall& call, const std::function<bool(const TShape&)>& question) {
  if (!call.Target) return csOff;
  const TList<TShape*> shapes = Selected(call.Doc());
  const auto yes = std::count_if(shapes.begin(), shapes.end(), [&](const TShape* shape) { return question(*shape); });
  // Without pictures the count is 0, so the answer is csOff.
  return yes == 0 ? csOff : yes == shapes.Count() ? csOn : csMixed;
}

// --- How text runs round them

struct TWrap {
  int Id;
  TWrapKind Kind;
  // Counts only for wkNone, where it tells 15084, behind the text, from 15085.
  bool Behind = false;
};
constexpr TWrap Wraps[] = {
    {15081, wkInline}, {15082, wkSquare}, {15083, wkTopBottom}, {15084, wkNone, true},
    {15085, wkNone},   {15086, wkTight},  {15087, wkThrough},
};
const TWrap& WrapOf(int id) {
  // The result is used without a test for the end, so the id must be in Wraps. AddPictureCommands
  // sees to that by taking the numbers from the same table.
  return *std::find_if(std::begin(Wraps), std::end(Wraps), [&](const TWrap& wrap) { return wrap.Id == id; });
}

void SetWrap(const TCommandCall& call) {
  const TWrap& wrap = WrapOf(call.Id);
  Change(call.Doc(), [&](const TShape&, TShapeProps& props) {
    props.WrapKind = wrap.Kind;
    // Written with every wrap, so a picture that leaves 15084 for another kind doesn't keep its
    // flag.
    props.SetProp(spBehindDocument, wrap.Behind ? 1 : Unset);
  });
}

TCheckState HasWrap(const TCommandCall& call) {
  const TWrap& wrap = WrapOf(call.Id);
  return Ask(call, [&](const TShape& shape) {
    const bool behind = shape.Props.GetProp(spBehindDocument) > 0;
    // The flag is compared for wkNone alone; for other kinds it would not change which button is
    // on.
    return shape.Props.WrapKind == wrap.Kind && (wrap.Kind != wkNone || behind == wrap.Behind);
  });
}

// --- Where they stand: three columns of three places, by the margins

constexpr int FirstPlace = 15097;

void SetPlace(const TCommandCall& call) {
  // The numbers run down one column and then the next. 15102 is place 5: 5 / 3 + 1 = 2 across and
  // 5 % 3 + 1 = 3 down, the middle column at the bottom.
  const int place = call.Id - FirstPlace;
  Change(call.Doc(), [&](const TShape&, TShapeProps& props) {
    props.SetProp(spPosH, place / 3 + 1);
    props.SetProp(spPosV, place % 3 + 1);
    props.SetProp(spPosRelH, 0);
    props.SetProp(spPosRelV, 0);
    // Tight and through wraps already let a picture stand freely and are kept. Anything else,
    // inline too, becomes square, and the flag for behind the text goes with it.
    if (props.WrapKind != wkTight && props.WrapKind != wkThrough) {
      props.WrapKind = wkSquare;
      props.RemoveProp(spBehindDocument);
    }
  });
}

TCheckState HasPlace(const TCommandCall& call) {
  const int place = call.Id - FirstPlace;
  return Ask(call, [&](const TShape& shape) {
    const TShapeProps& props = shape.Props;
    // Compares the same four properties that SetPlace writes. An inline picture has no place,
    // whatever its properties still say.
    return !shape.IsInline() && props.GetProp(spPosH) == place / 3 + 1 && props.GetProp(spPosV) == place % 3 + 1 &&
           props.GetProp(spPosRelH) == 0 && props.GetProp(spPosRelV) == 0;
  });
}

// --- Which covers which

void Restack(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  std::vector<int32_t> others;
  const TList<TShape*> selected = Selected(doc);
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape* shape = doc.Shapes[i];
    // Only floating pictures outside the selection are measured against; the selected ones don't
    // count for each other.
    if (!shape->Deleted && !shape->IsInline() && !selected.Contains(shape)) others.push_back(shape->Props.ZOrder);
  }
  // The two searches below, and front() and back(), need rising order.
  std::sort(others.begin(), others.end());
  Change(doc, [&](const TShape&, TShapeProps& props) {
    if (others.empty()) return;
    // With others at 3, 7 and 9 and a picture at 5, 15090 gives 8, 15091 gives 2, 15092 gives 10
    // and 15093 gives 2. A neighbour with an equal order counts as above in the first search and
    // as below in the second, so either command parts the two.
    const auto above = std::lower_bound(others.begin(), others.end(), props.ZOrder);
    const auto below = std::upper_bound(others.begin(), others.end(), props.ZOrder);
    switch (call.Id) {
      case 15090:  // over the next one
        if (above != others.end()) props.ZOrder = *above + 1;
        break;
      case 15091:
        if (below != others.begin()) props.ZOrder = *(below - 1) - 1;
        break;
      case 15092:
        // A picture that is already on top keeps its order, and the next case does the same at the
        // bottom.
        props.ZOrder = std::max(props.ZOrder, others.back() + 1);
        break;
      case 15093:
        props.ZOrder = std::min(props.ZOrder, others.front() - 1);
        break;
    }
  });
}

// --- Selecting, copying, deleting

void Select(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TCompoundFragment texts;
  TList<TShape*> floating;
  // The pictures are gathered before the selection is cleared, since they are found through it.
  // Inline ones become ranges of one character each, floating ones go into a list of their own.
  for (TShape* shape : Selected(doc)) {
    if (!shape->IsInline()) {
      floating.Add(shape);
    } else if (shape->AnchorPar) {
      texts.Gather(MakeCharFragment(shape->AnchorPar->GetIndex(), shape->AnchorChar));
    }
  }
  texts.Normalize();
  doc.ClearSelection();
  doc.Selection = texts;
  doc.SelectionChanged();
  // Floating pictures aren't part of the text ranges and are set after them.
  doc.SelectedShapes = floating;
  doc.Repaint();
}

void Delete(const TCommandCall& call) {
  // Narrows the selection to its pictures first, so that text selected between them isn't deleted
  // along with them.
  ExecuteCommand(SelectPictures);
  call.Doc().Do.DeleteText(call.Doc().Selection, dfShapes);
  PlayEventSound(esDeleted);
}

// 2, 4, 8 ... colours
void ReduceColors(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The numbers 15050 to 15057 arrive here as 0 to 7.
  doc.CompressPictures(call.Id - 15050);
  doc.Repaint();
}

}  // namespace

void AddPictureCommands() {
  // Taken from Wraps, so a new wrap needs only a line there to get its command and its check mark.
  std::vector<int> wraps;
  for (const TWrap& wrap : Wraps) wraps.push_back(wrap.Id);
  // The nine places follow from FirstPlace, three for each column. Restack alone asks for a
  // floating picture; SetWrap and SetPlace also take inline ones and can make them float.
  const TCommand commands[] = {
      {{SelectPictures}, NeedsPictures, Select},
      {{15046},
       NeedsPictures,
       [](const TCommandCall&) {
         ExecuteCommand(SelectPictures);
         ExecuteCommand(CopyCommand);
       }},
      {{15047}, NeedsPictures, Delete},
      {Numbers(15050, 15057), NeedsPictures, ReduceColors},
      {wraps, NeedsPictures, SetWrap, HasWrap},
      {{15090, 15091, 15092, 15093}, NeedsFloating, Restack},
      {Numbers(FirstPlace, FirstPlace + 8), NeedsPictures, SetPlace, HasPlace},
  };
  AddCommands(commands);
}
