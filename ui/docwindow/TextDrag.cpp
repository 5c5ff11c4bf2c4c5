// Selected text is carried to another place with the mouse; with Ctrl a copy of it.
#include "foundation/settings/Options.h"
#include "foundation/text/ShellTexts.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

constexpr int MoveStep = 21;  // its name in the history

}  // namespace

void TDocForm::DragText(const THitInfo& hit) {
  if (!(EditOptions.Flags & eoDragDrop) || Doc.IsRowEndOnlySelection()) return;
  DocFormHost().ShowStatusText(DragHints[IsKeyDown(VK_CONTROL) ? 1 : 0]);
  if (!hit.HasPos || Doc.IsParDimmed(hit.Pos.Par)) return;
  TDocPos place = hit.Pos;
  // Words go between words.
  if (EditOptions.Flags & eoWholeWords && Doc.AreWholeWords(Doc.Selection) && !Doc.IsSingleObjectSelected()) {
    const TFragment word = MakeFragmentFromSpan(Doc.GetWordAt(place));
    if (PosInFragmentClosed(place, word)) {
      const bool toStart = place.Offset - word.Start.Offset < word.End.Offset - place.Offset;
      place = toStart ? word.Start : word.End;
      place.Line = hit.Pos.Line;
      Doc.LocatePos(place);
    }
  }
  if (place != Doc.Caret || place.Line != Doc.Caret.Line) MoveCaretTo(place, false);
  UpdateCaretVisibility();
}

void TDocForm::DropText() {
  const TDocPos target = Doc.Caret;
  const bool copies = IsKeyDown(VK_CONTROL), moves = !copies;
  clearsOnRelease_ = false;
  CancelMouse();
  if (!Doc.HasSelection() || !(EditOptions.Flags & eoDragDrop)) return;
  const TCompoundFragment source = Doc.Selection;
  const auto holdsTarget = [&](const TFragment& range) {
    return copies ? range.Start < target && target < range.End : PosInFragmentClosed(target, range);
  };
  if (std::any_of(source.begin(), source.end(), holdsTarget)) return MoveCaretTo(target);

  const std::string text = Doc.WriteSelection();
  const bool words = Doc.AreWholeWords(source) && EditOptions.Flags & eoSmartSpacing;
  TDocPos place = target;
  if (moves) {
    const int pars = Doc.Pars.Count(), length = Doc.GetParLength(target.Par);
    Doc.Do.DeleteText(source, words ? dfSpacesByWord : 0);
    // What lay behind the text has come nearer.
    if (source[0].Start < target) {
      place.Par = std::clamp(target.Par - (pars - Doc.Pars.Count()), 0, Doc.Pars.Count() - 1);
      if (target.Par == source.Last().End.Par) place.Offset = target.Offset + Doc.GetParLength(place.Par) - length;
    }
  }
  Doc.SetCaretAt(place.Par, place.Offset, INT32_MAX, cfClearSelection);
  const TDocPos start = Doc.Caret;
  const auto paste = [&] { Doc.Paste(text); };
  moves ? Doc.Do.RunChained(MoveStep, paste) : paste();
  TFragment dropped{start, Doc.Caret};
  if (words) {
    Doc.Do.RunChained(MoveStep, [&] {
      Doc.Do.Run(daPaste, [&] {
        Doc.AdjustSpacesAtSeam(dropped.End);
        const auto spaces = Doc.AdjustSpacesAtSeam(dropped.Start);
        const int shift = spaces.Inserted - spaces.RemovedBefore;
        dropped.Start.Offset += shift;
        if (dropped.End.Par == dropped.Start.Par) dropped.End.Offset += shift;
      });
    });
  }
  if (IsFragmentEmpty(dropped)) return;
  Doc.Select(dropped);
  Doc.Anchor = dropped.Start;
}
