// The pointer and the hints tell what a click would do, before it is made.
#include "document/model/FieldCodes.h"
#include "document/model/Words.h"
#include "document/view/SelectionQueries.h"
#include "foundation/settings/CollapsedHeadings.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/App.h"

namespace {

// One pointer for each tool that changes the text it passes over: the plain one, the painter's, the highlighter's and
// that of the font colour.
struct TToolPointers {
  TCursor Plain, Painter, Highlighter, FontColor;
  // Asks for the tool at each call, so the constant tables below need no change when another tool
  // is chosen.
  TCursor Get() const {
    switch (GetMouseTool()) {
      case mtFormatPainter:
        return Painter;
      case mtHighlighter:
        return Highlighter;
      case mtFontColor:
        return FontColor;
      default:
        return Plain;
    }
  }
};
constexpr TToolPointers TextPointers{crIBeam, crFBrNormCar, crHltNormCar, crFntClrNormCar};
constexpr TToolPointers ItalicPointers{crItCar, crFBrItCar, crHltItCar, crFntClrItCar};
constexpr TToolPointers ArrowPointers{crArrow, crFBrNormArr, crHltNormArr, crFntClrNormArr};
constexpr TToolPointers LinePointers{crSelLine, crFBrSelLine, crHltSelLine, crFntClrSelLine};
constexpr TToolPointers CellPointers{crSelectTableCell, crFBrSelCell, crHltSelCell, crFntClrSelCell};
constexpr TToolPointers ColumnPointers{crSelectTableCol, crFBrSelCol, crHltSelCol, crFntClrSelCol};

// Indexed by the number of a handle; 0 means none and gives the arrow. Handles whose numbers add
// up to 9 lie opposite and share a pointer, as 1 and 8 do.
constexpr TCursor HandlePointers[] = {crArrow,  crSizeNWSE, crSizeNS, crSizeNESW, crSizeWE,
                                      crSizeWE, crSizeNESW, crSizeNS, crSizeNWSE};

}  // namespace

// What is being dragged decides first, then the tool, then what lies under the mouse. The tests
// should keep the order in which the clicks are handled, or the pointer would promise something
// else than the click does.
int TDocForm::ChoosePointer(const THitInfo& hit) const {
  switch (work_) {
    case mwHand:
      return crFist;
    case mwWheelScroll: {
      const auto side = [](int32_t from, int32_t at) {
        // Gives 0 before the start, 1 within reach of it and 2 beyond it.
        return at < from - WheelScrollReach ? 0 : at > from + WheelScrollReach ? 2 : 1;
      };
      const bool wide = Doc.ViewWidth > ViewRect.right - ViewRect.left;
      // The nine pointers follow each other as three rows of three. Straight below the start is 3
      // * 2 + 1 = 7. A document that fits the width keeps the middle column, as it can't scroll
      // sideways.
      return crWhlScl00 + 3 * side(scrollStart_.y, dragPoint_.y) + (wide ? side(scrollStart_.x, dragPoint_.x) : 1);
    }
    case mwTextDrag:
      return !leftPressPoint_ ? crArrow : IsKeyDown(VK_CONTROL) ? crDupText : crDragText;
    case mwColumnBlock:
      return ArrowPointers.Get();
    case mwWrapPoint:
      return crMoveWrapPoint;
    case mwShapeMove:
      return crMovePic;
    case mwAnchorMove:
      return crMoveAnchor;
    case mwShapeResize:
    case mwTableDrag:
    case mwRulerDrag:
    case mwDropOver:
      return GetCursor();
    case mwSelecting:
      // Selecting by lines, rows, cells, columns or paragraphs keeps the pointer it began with;
      // the other units go on to the text pointers.
      if (unit_ != suCharacter && unit_ != suWord && unit_ != suSentence) return GetCursor();
      break;
    case mwNone:
      break;
  }
  const TMouseTool tool = GetMouseTool();
  if (tool == mtHand) return crHand;
  if (tool == mtMagnifier) return crMagnGlass;
  if (work_ == mwNone) {
    if (hit.WrapVertex >= 0) {
      // A polygon needs three points, so from a triangle none can be removed and Ctrl shows the
      // pointer for moving.
      const bool spare = Doc.WrapEditingShape->Props.WrapPolygon.size() != 3;
      return IsKeyDown(VK_CONTROL) && spare ? crDelWrapPoint : crMoveWrapPoint;
    }
    if (hit.WrapSegment >= 0) return crAddWrapPoint;
    if (hit.OnAnchorMark) return crSelectPic;
    if (hit.ShapeHandle) return HandlePointers[hit.ShapeHandle];
    if (hit.Shape) return hit.OnSelection ? crArrow : crSelectPic;
    if (hit.OnTableMoveHandle) return crMoveTable;
    if (hit.OnTableSizeHandle) return crSizeNWSE;
    if (hit.Marker.Kind != TTableInsertMarker::None) return crArrow;
    if (hit.CellBorder) return hit.CellBorder == THitInfo::BottomBorder ? crHSplit : crVSplit;
    if (hit.InColumnZone) return ColumnPointers.Get();
    if (hit.InCellZone) return CellPointers.Get();
    if (hit.InRowZone) return LinePointers.Get();
  }
  if (!hit.HasPos || IsParDimmed(Doc, hit.Pos.Par)) {
    // While text is being selected the pointer doesn't flicker to an arrow when the mouse leaves
    // the text.
    if (work_ != mwNone) return GetCursor();
    if (Doc.EditedField && hit.HeaderFooter) return Doc.IsSpotMode() ? crSpotlightCaret : crIBeam;
    if (hit.InPageGap) return ViewOptions.Flags & voHideWhiteSpace ? crShowWhiteSpace : crHideWhiteSpace;
    return crArrow;
  }
  if (work_ == mwNone) {
    const bool ctrl = IsKeyDown(VK_CONTROL);
    if (hit.InSelectionBar) {
      if (tool == mtFormatPick) return crFmtPick;
      if (tool == mtNone && hit.OnListNumber) return crSelBul;
      return hit.OnCollapseButton ? crArrow : LinePointers.Get();
    }
    // With the option set, Ctrl must be down; without it, Ctrl must be up, as the two sides have
    // to be equal.
    const bool follows = ctrl == ((EditOptions.Flags & eoCtrlClickLinks) != 0);
    if (hit.HasLink() && follows && !Doc.HasSelection()) return crLink;
    if (hit.NoteRef || hit.NoteMark) return crFootnote;
    // Comes before the test for an object, so a selected picture shows its handles' pointers, and
    // selected text the arrow of index 0.
    if (hit.OnSelection) return tool == mtFormatPick ? crFmtPick : HandlePointers[hit.ObjectHandle];
    if (hit.Object) return crSelectPic;
    // An address that is plain text, not a field, opens only with Ctrl, whatever the option says;
    // CtrlClick does the same.
    if (hit.OnUrl && ctrl && !Doc.HasSelection()) return crLink;
    if (tool == mtFormatPick) return crFmtPick;
    if (hit.OutsideSpot && tool == mtNone) return crSpotlightCaret;
  }
  const bool italic = GeneralOptions.FlagsDOn & goItalicCursors && Doc.GetCharFormatAt(hit.Pos)[cpItalic] == 1;
  return italic ? ItalicPointers.Get() : TextPointers.Get();
}

void TDocForm::ShowPointer(const THitInfo& hit) {
  const HWND capture = GetCapture();
  // While another window has captured the mouse, the pointer is that window's affair.
  if (capture && capture != ExistingHandle()) return;
  const int pointer = ChoosePointer(hit);
  if (pointer != GetCursor()) SetControlCursor(*this, pointer);
}

void TDocForm::RefreshPointer() {
  if (work_ == mwTextDrag && dragAnnounced_) DocFormHost().ShowStatusText(DragHints[IsKeyDown(VK_CONTROL) ? 1 : 0]);
  const POINT mouse = GetMousePosInControl(*this);
  if (!PtInRect(&ViewRect, mouse)) return;
  const THitInfo hit = HitTest(mouse.x, mouse.y);
  // Handles and buttons stay as they are during a drag; only the pointer follows.
  if (work_ == mwNone) UpdateHover(hit);
  ShowPointer(hit);
}

// The document shows handles on the table, and a button beside the heading, that the mouse is over.
void TDocForm::UpdateHover(const THitInfo& hit) {
  const TTableInsertMarker& marker = Doc.TableInsertMarker;
  const bool sameMarker = marker.Kind == hit.Marker.Kind && marker.Rect == hit.Marker.Rect;
  if (Doc.CurrentTableBox == hit.Table && sameMarker && Doc.HotHeading == hit.HoverPar) return;
  // If only the heading has changed and collapsing is off, there is no button to draw. The new
  // state is stored all the same, but no repaint is asked for.
  const bool shows = Doc.CurrentTableBox != hit.Table || !sameMarker || !CollapsingIsOff();
  Doc.TableInsertMarker = hit.Marker;
  Doc.CurrentTableBox = hit.Table;
  Doc.HotHeading = hit.HoverPar;
  if (shows) Doc.ScheduleRepaint(0);
}

// ---- Hints

namespace {

constexpr size_t LongestLinkHint = 128, LongestNoteHint = 1024;
constexpr int MostNotePars = 16;

std::u16string GetBookmarkHint(TDoc& doc, const std::u16string& name) {
  const TField* bookmark = doc.FindBookmark(name);
  // A name without a bookmark is still shown, so the hint tells where the link was meant to go.
  if (!bookmark) return u"#" + name;
  const TDocPos start = doc.GetFieldRange(*bookmark).Start;
  // The rest of a short paragraph, else of the sentence.
  TDocPos end{start.Par, std::max(start.Offset, doc.GetParLength(start.Par) - 1)};
  // If more than 128 characters remain in the paragraph, the hint ends with the sentence; a
  // sentence longer than that is cut below.
  if (static_cast<size_t>(end.Offset - start.Offset) > LongestLinkHint) end = GetSentenceAt(doc, start).End;
  std::u16string text = doc.GetText(TFragment{start, end}, stPlain);
  // The number of a list item isn't part of the paragraph's text, so it is put in front, but only
  // if the bookmark starts the paragraph.
  if (start.Offset == 0 && doc.Pars[start.Par]->GetList())
    text = doc.Pars[start.Par]->GetListNumberText() + u" " + text;
  TrimSpacesW(text);
  // The minimum keeps resize from lengthening a short text with null characters.
  text.resize(std::min(text.size(), LongestLinkHint));
  return text.empty() ? u"#" + name : text;
}

std::u16string GetLinkHint(TDoc& doc, const THitInfo& hit) {
  if (!hit.LinkField) return GetBookmarkHint(doc, ParseBookmarkRefField(hit.Field->Code).Bookmark);
  const THyperlink link = ParseHyperlinkField(hit.LinkField->Code);
  // Without a target the link stays within the document. Its own hint then has precedence, and the
  // bookmark's text is the substitute.
  if (link.Target.empty()) return link.Tooltip.empty() ? GetBookmarkHint(doc, link.Anchor) : link.Tooltip;
  // Whatever it says of itself, the user sees where it leads.
  const std::u16string place = link.Anchor.empty() ? link.Target : link.Target + u"#" + link.Anchor;
  return link.Tooltip.empty() || link.Tooltip == place ? place : link.Tooltip + u"\n" + place;
}

std::u16string GetNoteHint(TDoc& doc, const TField& reference) {
  if (!reference.Related) return {};
  const TFragment note = doc.GetFieldRange(*reference.Related);
  std::u16string text;
  for (int par = note.Start.Par; par <= std::min(note.End.Par, note.Start.Par + MostNotePars); par++) {
    // The line break is added only behind text, so empty paragraphs at the start of a note leave
    // no blank lines.
    if (!text.empty()) text += u'\n';
    std::u16string line = doc.GetText(doc.GetParRange(par), stPlain);
    TrimSpacesW(line);
    text += line;
  }
  if (text.size() > LongestNoteHint) text = text.substr(0, LongestNoteHint) + u"...";
  return text;
}

}  // namespace

void TDocForm::ShowHint(THintInfo& info, LRESULT& refused) {
  // Refused until a text is found, so each early return below shows no hint. None appears during a
  // drag or while a tool is active.
  refused = 1;
  if (!IsReady() || DocFormHost().IsBlocked() || work_ != mwNone || GetMouseTool() != mtNone) return;
  const THitInfo hit = HitTest(info.MouseAt.x, info.MouseAt.y);
  std::u16string text;
  if (hit.InPageGap) {
    text = Utf8ToWide(PageGapHints[ViewOptions.Flags & voHideWhiteSpace ? 1 : 0]);
  } else if (hit.HasPos && !IsParDimmed(Doc, hit.Pos.Par)) {
    if (hit.NoteRef) {
      text = GetNoteHint(Doc, *hit.NoteRef);
      // The address of the field tells two notes apart even if their texts are the same.
      info.Identity = reinterpret_cast<intptr_t>(hit.NoteRef);
    } else if (hit.HasLink() && !Doc.HasSelection()) {
      // A cross-reference to a note shows the note itself, without the line about Ctrl that links
      // get.
      TField* note = hit.LinkField ? nullptr : hit.Field->GetReferencedNote(Doc);
      text = note ? GetNoteHint(Doc, *note) : GetLinkHint(Doc, hit);
      if (!note && !text.empty() && EditOptions.Flags & eoCtrlClickLinks)
        text += u"\n\nCtrl+Clic pour suivre cet hyperlien";
      info.Identity = reinterpret_cast<intptr_t>(hit.LinkField ? hit.LinkField : hit.Field);
    }
  }
  info.HintText = WideToUtf8(text);
  // Becomes 1 for an empty text and 0 otherwise, so a link or note with nothing to say shows no
  // empty box.
  refused = text.empty();
  info.AskAgainAfter = refused ? 0 : hit.InPageGap ? 200 : 50;  // it goes as soon as the mouse leaves what it is about
}
