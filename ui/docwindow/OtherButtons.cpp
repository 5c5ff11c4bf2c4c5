// The right button opens the menu for what it clicks on, the middle one scrolls; the hand moves the document, the
// magnifier its zoom. And where notes lead.
#include "document/view/SelectionQueries.h"
#include "foundation/core/Host.h"
#include "foundation/settings/CollapsedHeadings.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/sounds/SoundEvents.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/Host.h"

namespace {

constexpr int MinZoom = 10, MaxZoom = 500;

// The tool in use is one for the whole program; controls points to the settings of the normal view
// or of print preview, where the choice is stored.
TMouseTool tool = mtNone;
TViewControls* controls = &NormalControls;  // where it is remembered

// At a section break the menu of the text has the entries that are wanted.
bool OffersSpelling(const TDoc& doc) {
  // Both flags must be set: checking while typing without the underlines offers no spelling menu.
  constexpr uint16_t Marked = scCheckWhileTyping | scUnderlineErrors;
  const bool atEnd = !doc.HasSelection() && doc.Caret.Offset == doc.GetParLength(doc.Caret.Par) - 1;
  return (GeneralOptions.SCFlags & Marked) == Marked && !doc.PrintPreview &&
         !(atEnd && DocFormHost().IsCommandEnabled(cmFirstBreakKind));
}

std::vector<std::string_view> BelowSpelling(const TDoc& doc, std::vector<std::string_view> menus) {
  // The spelling menu gets a shorter list: text format and table are left out, and the clipboard
  // too when there is nothing to cut or copy.
  std::erase_if(menus, [&](std::string_view menu) {
    return menu == "TXTFMT" || menu == "TABLE" || (menu == "CLIPBRD" && !doc.HasSelection());
  });
  return menus;
}

}  // namespace

TMouseTool GetMouseTool() { return tool; }

void SetMouseTool(TMouseTool newTool) {
  tool = controls->MouseMode = newTool;
  // TypingTool follows the mouse tool, so that the two can't disagree. Change the tool through
  // this function and not by setting the variable.
  TypingTool.Kind = newTool == mtFormatPainter ? ttFormatPainter
                    : newTool == mtHighlighter ? ttHighlighter
                    : newTool == mtFontColor   ? ttFontColor
                                               : ttNone;
}

bool IsPaintingTool(TMouseTool tool) { return tool == mtFormatPainter || tool == mtHighlighter || tool == mtFontColor; }

void ApplyDocViewControls(const TDoc* doc) {
  // The target is switched before the tool is set. The other way round, SetMouseTool would store
  // the new tool in the view that is being left.
  controls = doc && doc->PrintPreview ? &PreviewControls : &NormalControls;
  if (tool != controls->MouseMode) SetMouseTool(controls->MouseMode);
}

// ---- The menu for what is clicked on

void TDocForm::RightDown(const TWndMessage& message) {
  if (!BeginPress()) return;
  const POINT point = message.Point();
  CancelMouse();
  if (tool == mtMagnifier)
    return ZoomAtPoint(&point, false, IsKeyDown(VK_CONTROL) ? 10 : IsKeyDown(VK_SHIFT) ? 100 : 25);
  if (tool == mtHand && Doc.PrintPreview) return StartHand(point);
  if (tool == mtHand || tool == mtFormatPick) {
    // The hand and the format tool are put away by a right click. If the command couldn't run the
    // tool is reset directly; if one is active even so, no menu opens.
    if (!DocFormHost().RunCommand(cmNoTool)) SetMouseTool(mtNone);
    if (tool != mtNone) return;
  }
  const THitInfo hit = HitTest(point.x, point.y);
  if (!hit.HasPos || IsParDimmed(Doc, hit.Pos.Par)) {
    // Dimmed text may be a header that can be edited: it is entered and the click repeated. For
    // the header already being edited the call returns false, which ends the repetition.
    if (EnterClickedHeader(hit)) RightDown(message);
    return;
  }
  OpenContextMenu(hit, ClientToScreen(point), nullptr);
}

// Selects what the menu will be about, unless it is selected already.
void TDocForm::OpenContextMenu(const THitInfo& hit, POINT screen, const RECT* avoid) {
  const bool onObject = hit.Object || hit.Shape;
  const bool isRule = hit.Object && hit.Object->IsHorizontalRule();
  if (hit.Shape && !hit.OnSelection) {
    // A shape that is already among the selected ones leaves the others selected, so the menu
    // applies to all of them.
    if (!Doc.SelectedShapes.Contains(hit.Shape)) SelectShape(hit.Shape);
  } else if (!hit.OnSelection) {
    if (hit.Object) {
      SelectObject(hit);
    } else {
      MoveCaretTo(hit.Field || hit.LinkField ? hit.CharPos : hit.Pos);  // into the field, not behind it
    }
  } else if (Doc.Selection.Count() > 1 && !onObject) {
    Doc.SetCaretAt(hit.Pos.Par, hit.Pos.Offset);  // it tells commands which of the ranges is meant
  }

  std::vector<std::string_view> menus{"CLIPBRD"};
  menus.push_back(isRule ? "HR" : onObject ? "PIC" : "TXTFMT");
  // The mouse can click on a picture that stands beside the text; the keyboard reaches it with the text round it.
  const bool byKey = avoid;
  // Only the keyboard passes a rectangle to avoid, and that is how the two callers are told apart.
  if (byKey && !onObject && CollectSelectedObjects(Doc, nullptr, nullptr, okPictures) > 0) menus.push_back("PIC");
  // On a field the context is asked for that type as well, which fills Requested and so brings the
  // "FIELD" menu.
  const TFieldContext& context = Doc.GetSelectionContext(hit.Field ? int{hit.Field->Type} : TDoc::Any);
  const bool footnotes = !context.Footnotes.IsEmpty(), endnotes = !context.Endnotes.IsEmpty();
  const TPar& first = *Doc.Pars[GetFirstSelectedPar(Doc)];
  const TAutoList* list = first.GetList();
  const bool bullets = list && list->IsBulletLevel(first.Format[ppListLevel]);
  const bool linkedPicture = std::ranges::any_of(
      Doc.SelectedShapes, [](const TShape* shape) { return shape->AnchorField && !shape->AnchorField->Code.empty(); });
  // The order of this table is the order in which the menus are added. The conditions for the
  // notes exclude each other, so one note menu at most appears.
  const std::pair<bool, std::string_view> choices[] = {
      {!context.Requested.IsEmpty() && hit.Field, "FIELD"},
      {!context.Hyperlinks.IsEmpty() || linkedPicture, "HLINK"},
      {!context.Tocs.IsEmpty(), "TOC"},
      {footnotes && !endnotes, "FOOTNOTE"},
      {endnotes && !footnotes, "ENDNOTE"},
      {footnotes && endnotes, "FOOTENDNOTE"},
      {bullets, "BLIST"},
      {list && !bullets, "NLIST"},
      {Doc.HasSelection() ? IsSelectionInOneTable(Doc) : Doc.IsInTable(Doc.Caret.Par), "TABLE"},
      {!context.Indexes.IsEmpty(), "INDEX"},
      {!context.Headings.IsEmpty() && !CollapsingIsOff(), "HEADING"},
      {!context.DropCaps.IsEmpty(), "DROPCAP"},
  };
  for (const auto& [applies, menu] : choices) {
    if (applies) menus.push_back(menu);
  }
  UpdateCaretVisibility();
  // The spelling menu is tried first and takes the place of the normal one if it is shown.
  if (!onObject && OffersSpelling(Doc) && DocFormHost().ShowSpellingMenu(*this, BelowSpelling(Doc, menus))) return;
  DocFormHost().ShowContextMenu(*this, menus, screen, avoid);
}

// The menu key, and Shift+F10: for what stands at the caret.
void TDocForm::OpenContextMenuAtCaret() {
  // A caret outside the selection would open the menu for the wrong text, so it moves to the last
  // character of the last range: one that ends at 8 gives 7.
  if (Doc.HasSelection() && Doc.Selection.IndexOfContaining({Doc.Caret, Doc.Caret}) < 0) {
    const TDocPos end = Doc.Selection.Last().End;
    Doc.SetCaretAt(end.Par, std::max(0, end.Offset - 1));
  }
  if (Doc.SelectedShapes.IsEmpty()) Doc.ScrollCaretIntoView();
  THitInfo hit = HitTestCaret();
  if (!Doc.HasSelection()) {  // the caret stays, whatever stands behind it
    hit.Object = nullptr;
    if (!Doc.SelectedShapes.IsEmpty()) hit.Shape = Doc.SelectedShapes[0];
  } else {
    // More than a lone object in the selection is treated as text; the pictures in it are then
    // found by OpenContextMenu.
    hit.Object = IsSingleObjectSelected(Doc) ? Doc.GetShapeAt(Doc.Selection[0].Start) : nullptr;
  }
  const POINT corner = ClientToScreen(DocToViewPixels({Doc.CaretX, Doc.CaretY}));
  // The rectangle spans the view at the height of the caret, so the menu can stay clear of the
  // line it is about and open below it.
  const RECT line{ClientToScreen({0, 0}).x, corner.y, ClientToScreen({ViewRect.right, 0}).x,
                  corner.y + Doc.CaretSize.cy};
  OpenContextMenu(hit, {corner.x, line.bottom}, &line);
}

// The caret waits in the paragraph to which the shape belongs.
void TDocForm::SelectShape(TShape* shape) {
  Doc.ClearSelection();
  // The caret moves only if it stands in another paragraph. With no shape given, the method merely
  // clears the selection.
  if (shape && shape->AnchorPar && shape->AnchorPar->GetIndex() != Doc.Caret.Par) {
    MoveCaretTo({shape->AnchorPar->GetIndex(), shape->AnchorChar});
  }
  Doc.SelectedShapes.Clear();
  if (shape) Doc.SelectedShapes.Add(shape);
  Doc.DropWrapEditingShape();
  UpdateCaretVisibility();
  Host().RequestUIUpdate();
  Doc.Repaint();
}

// ---- The middle button, and the hand

void TDocForm::MiddleDown(const TWndMessage& message) {
  if (!BeginPress()) return;
  CancelMouse();
  scrollStart_ = dragPoint_ = message.Point();
  // The middle button has no distance to overcome first: the work counts as dragged from the
  // start.
  leftPressPoint_ = true;
  StartWork(mwWheelScroll);
  StartAutoScroll();
  ShowPointer({});
  Doc.Repaint();
}

void TDocForm::StartHand(POINT point) {
  dragPoint_ = point;
  // Stores the document point under the mouse, not the mouse itself as MiddleDown does. Scrolled
  // to 500 and pressed at 200 gives 700; with the mouse at 150 HandScrollTo then scrolls to 550,
  // and the same point stays under the hand.
  scrollStart_ = {Doc.ScrollX + point.x, Doc.ScrollY + point.y};
  leftPressPoint_ = true;
  StartWork(mwHand);
  ShowPointer({});
  InterfaceHost().PlayEventSound(esHandCapture);
}

void TDocForm::HandScrollTo(POINT point) {
  Doc.ScrollTo(scrollStart_.x - point.x, scrollStart_.y - point.y);
  DocFormHost().UserActive();
}

void TDocForm::ZoomAtPoint(const POINT* point, bool zoomIn, int percent) {
  if (!IsReady()) return;
  const POINT middle{(ViewRect.right - ViewRect.left) / 2, (ViewRect.bottom - ViewRect.top) / 2};
  // The point to hold still is counted from the corner of the view; without a mouse point it is
  // the middle.
  const POINT kept = point ? POINT{point->x - ViewRect.left, point->y - ViewRect.top} : middle;
  // At 60 a step of 100 down gives 10, not -40. At a limit nothing changes, and the next line
  // leaves before the sound and the update.
  const int zoom = std::clamp(Doc.Zoom + (zoomIn ? percent : -percent), MinZoom, MaxZoom);
  if (zoom == Doc.Zoom) return;
  Doc.ZoomMode = zmPercent;
  Doc.ApplyZoom(zoom, &kept);
  Host().RequestUIUpdate();
  InterfaceHost().PlayEventSound(zoomIn ? esZoomIn : esZoomOut);
}

// ---- Notes

// Goes from a reference to its note, and from the note back.
void TDocForm::GoToNote(const TField& mark) {
  TField* target = mark.Related;
  // The mark inside a note has to be traced to the note round it, whose Related is the reference
  // in the text. From a reference, Related leads to the note at once.
  if (mark.Kind == fkNoteMark) {
    const TField* note = Doc.FindMarkOfKind(Doc.GetFieldRange(mark).Start, fkNote);
    target = note ? note->Related : nullptr;
  }
  if (!target) return;
  SyncSplitPane();
  TDocPos start = Doc.GetFieldRange(*target).Start;
  if (const TField* number = Doc.FindMarkOfKind(start, fkNoteMark)) {
    start = Doc.GetFieldRange(*number).End;
    // The comparison adds 1 if a space follows the number, so the caret lands at the first
    // character of the note's text.
    start.Offset += Doc.Pars[start.Par]->GetChar(start.Offset) == u' ';
  }
  Doc.SetCaretAt(start.Par, start.Offset, INT32_MAX, cfClearSelection);
  Doc.ScrollCaretIntoView(spMiddle);
}
