// Selected text is carried to another place with the mouse; with Ctrl a copy of it.
#include "foundation/settings/Options.h"
#include "foundation/text/ShellTexts.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"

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

  Doc.CopySelectionTo(target, moves);
  if (Doc.HasSelection()) Doc.Anchor = Doc.Selection[0].Start;
}
