// How paragraph formats change.
#include <vector>

#include "editing/DocEditing.h"
#include "editing/ParFormatStep.h"

// Values that are already in place are dropped, so IsEmpty tells whether there is anything to do.
// Add a property at most once per paragraph: Undo runs through the entries in the same order both
// ways.
void TFormatParsOperation::Add(int par, TParProp prop, int32_t value) {
  if (Doc.Pars[par]->Format[prop] != value) changes_.push_back({par, prop, value});
}

// Swaps each stored value with the current one, so the next call reverses this one. Entries of one
// paragraph that follow each other share a single relayout.
void TFormatParsOperation::Undo() {
  for (size_t i = 0; i < changes_.size();) {
    const int index = changes_[i].Par;
    TPar& par = *Doc.Pars[index];
    // Read before the changes: moved indents shift a frame only if there was one.
    const bool borders = par.Format[ppBorders] != 0;
    bool framed = false;
    for (; i < changes_.size() && changes_[i].Par == index; i++) {
      TChange& change = changes_[i];
      const int32_t old = par.Format[change.Prop];
      par.Format.Set(change.Prop, change.Value);
      change.Value = old;
      switch (change.Prop) {
        case ppFirstIndent:
        case ppLeftIndent:
        case ppRightIndent:
          framed |= borders;
          [[fallthrough]];
        case ppTabs:
        case ppList:
        case ppListLevel:
          Doc.StateFlags.set(sfListsStale);
          break;
        case ppBorders:
          framed = true;
          break;
        case ppStyle:
        case ppOutlineLevel:
        case ppCollapsed:
          Doc.StateFlags.set(sfCollapsedRangesStale);
          break;
        case ppInTable:
          Doc.StateFlags.set(sfFieldIndexStale);
          break;
        default:
          break;
      }
    }
    // Frames join paragraphs with equal borders: both neighbours may look different now.
    if (framed) {
      for (const int neighbour : {index - 1, index + 1}) {
        if (neighbour < 0 || neighbour >= Doc.Pars.Count()) continue;
        Doc.InvalidateFromPar(neighbour);
        Doc.Pars[neighbour]->Relayout(false);
      }
    }
    Doc.InvalidateFromPar(index);
    par.Relayout(false);
  }
  Doc.StateFlags.set(sfDocMapStale);
  Doc.ClearTableCaches();
}

void TDocEditing::SetParFormat(int par, const TParFormat& format) {
  auto step = std::make_unique<TFormatParsOperation>(*this);
  // The format is taken as a whole: properties left unset in it are compared and written too.
  for (int prop = 0; prop < ParPropCount; prop++) step->Add(par, TParProp(prop), format[TParProp(prop)]);
  if (!step->IsEmpty()) Commit(std::move(step));
}
