// The left button: a click places the caret, with Shift, Ctrl and Alt it selects in other ways, and a second or third
// click takes words and paragraphs. What follows while the button is held is in Selecting.cpp.
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "document/view/WordSteps.h"
#include "editing/fields/LinkHistory.h"
#include "editing/places/RecentPlaces.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/sounds/SoundEvents.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/rulers/Ruler.h"
#include "ui/framework/Host.h"

using namespace std::string_view_literals;

namespace {

constexpr int SpotDelay = 500;  // milliseconds from a click until the spot is centred

POINT MouseOnScreen() {
  POINT mouse;
  GetCursorPos(&mouse);
  return mouse;
}

// Both points are screen coordinates, so scrolling the document between two clicks doesn't count
// as movement. Reaching the system's drag distance on one axis is enough.
bool IsFarFrom(POINT start) {
  const POINT mouse = MouseOnScreen();
  return std::abs(mouse.x - start.x) >= GetSystemMetrics(SM_CXDRAG) ||
         std::abs(mouse.y - start.y) >= GetSystemMetrics(SM_CYDRAG);
}

// "12,8" is one value, and so are 3.141, 12'345.50 and 12 345,50.
TFragment WithDecimals(TDocView& doc, TFragment word) {
  const std::u16string text = doc.Pars[word.Start.Par]->GetText();
  const auto isDigit = [&](int32_t at) {
    return text[static_cast<size_t>(at)] >= u'0' && text[static_cast<size_t>(at)] <= u'9';
  };
  // Both names are references into word, so moving them changes the fragment that is returned.
  int32_t &from = word.Start.Offset, &to = word.End.Offset;
  while (IsWithinNumber(text, from - 1)) {
    // The step of two passes the separator and lands on the digit before it, and the loop takes
    // the rest of that group. In "12,8" with "8" clicked, from goes 3, 1, 0.
    for (from -= 2; from > 0 && isDigit(from - 1);) from--;
  }
  while (IsWithinNumber(text, to)) {
    // Here the step passes the separator and the digit behind it. At the end of the text isDigit
    // reads the string's closing null character, which is no digit, so the loop stops there.
    for (to += 2; isDigit(to);) to++;
  }
  return word;
}

// "don't" and "aujourd'hui" are one word; "l'eau" and "qu'il" are two.
TFragment WithApostrophe(TDocView& doc, TFragment word) {
  constexpr std::u16string_view today = u"aujourd'hui";
  // A lower-case copy with straight apostrophes is searched, but the offsets found in it are used
  // for the paragraph itself. Any further change to the copy has to keep each character at its
  // place.
  std::u16string text = LowerCaseW(doc.Pars[word.Start.Par]->GetText());
  std::ranges::replace(text, u'’', u'\'');
  int32_t &from = word.Start.Offset, &to = word.End.Offset;
  if (from == to) return word;
  if (IsElisionLang(doc.GetLanguageAt(word.Start.Par, to))) {
    // The search runs backwards from the start of the word. With "hui" clicked (8 to 11) it finds
    // 0, and as 11 is not beyond 0 + 11 the whole is taken. An occurrence that ends before the
    // word ends is turned down by the next line.
    const size_t at = text.rfind(today, static_cast<size_t>(from));
    if (at == text.npos || static_cast<size_t>(to) > at + today.size()) return word;
    from = static_cast<int32_t>(at);
    to = from + static_cast<int32_t>(today.size());
    return word;
  }
  const auto isLetter = [&](int32_t at) { return at >= 0 && IsCharAlphaW(text[static_cast<size_t>(at)]); };
  // An apostrophe joins only with a letter on both sides, so a closing quotation mark stays
  // outside. The left side is tested first, which keeps the text from being read at -1 when the
  // word starts the paragraph.
  const auto joins = [&](int32_t at) {
    return isLetter(at - 1) && text[static_cast<size_t>(at)] == u'\'' && isLetter(at + 1);
  };
  while (joins(from - 1)) {
    for (from--; isLetter(from - 1);) from--;
  }
  while (joins(to)) {
    // With "don" of "don't" clicked, to is 3: the apostrophe there joins, to moves to 4 and then
    // over the "t" to 5.
    for (to++; isLetter(to);) to++;
  }
  return word;
}

// "Tarte⁷": the figures of allergens and notes stay when another word is typed; a click on them takes them alone.
TFragment WithoutRaisedFigures(TDocView& doc, TFragment word, const TDocPos& clicked) {
  constexpr int32_t shortestWord = 3;  // "cm²" is one
  TPar& par = *doc.Pars[word.Start.Par];
  // The format of a character is asked for at the position behind it, hence the + 1. The format
  // tool in LeftDown does the same.
  const auto isRaised = [&](int32_t at) { return par.GetPlainFormat(at + 1)[cpVertPos] == vpSuperscript; };
  int32_t end = word.Start.Offset;
  while (end < word.End.Offset && IsCharAlphaW(par.GetChar(end)) && !isRaised(end)) end++;
  // The plain letters at the start of the word must be followed directly by a raised character
  // that is no letter. A raised letter, or a plain figure, leaves the word whole.
  const bool figures = end < word.End.Offset && isRaised(end) && !IsCharAlphaW(par.GetChar(end));
  // In "Tarte⁷" end is 5: a click before 5 moves the end of the word there and gives "Tarte", a
  // click from 5 on moves the start there and gives the figure. "cm²" has end 2, below 3, and
  // stays whole.
  if (figures && end - word.Start.Offset >= shortestWord) (clicked.Offset < end ? word.End : word.Start).Offset = end;
  return word;
}

// A sign with those like it beside it.
TFragment GetRunOfSign(TDoc& doc, const TDocPos& pos) {
  TPar& par = *doc.Pars[pos.Par];
  const char16_t sign = par.GetChar(pos.Offset);
  // Both loops need a sign above the space character, so a space, tab or paragraph mark is
  // returned alone. For "____" clicked at offset 2 the run grows from 2..3 to 0..4.
  int32_t from = pos.Offset, to = from + 1;
  while (sign > u' ' && from > 0 && par.GetChar(from - 1) == sign) from--;
  while (sign > u' ' && par.GetChar(to) == sign) to++;
  return MakeParFragment(pos.Par, from, to);
}

}  // namespace

// What every press of a button begins with. False: the document is not to be touched.
bool TDocForm::BeginPress() {
  // LeftDown, LeftDoubleClick, RightDown and MiddleDown all start here and stop on false, so what
  // has to end before any click, such as popups, a preview or a search position, is ended in this
  // one place.
  if (!IsReady() || DocFormHost().IsBlocked()) return false;
  DocFormHost().HideTypingPopups();
  DocFormHost().UserActive();
  Doc.DeactivateOvertypeMulSelection();
  Doc.CancelPreview();
  CountCtrlTap(false);
  Doc.ResetFindStart();
  keys_.AltClicked = IsKeyDown(VK_MENU);
  SendCancelMode(this);
  if (!HasFocus()) {
    // Taking the focus must not scroll to the old caret, or the point that was clicked would lie
    // over other text by the time it is hit-tested.
    const TFlagScope still(Doc, {sfNoCaretScroll});
    SetFocus();
  }
  Doc.StateFlags.reset(sfRevealCaretAtIdle);
  // The cancel message and the change of focus run other handlers before they return, so readiness
  // is asked for a second time.
  return IsReady();
}

// The tools that don't select are dealt with first, then shapes and table borders, then the strips
// of a table, then text. The fields reset here carry the state of one press to the moves and the
// release that follow it.
void TDocForm::LeftDown(const TWndMessage& message) {
  if (!BeginPress()) return;
  const POINT point = message.Point();
  // LeftDoubleClick leaves its time and place behind; a press soon enough and near enough to them
  // is the third click. Zero stands for no double click.
  const bool triple = doubleClickTime_ && !IsFarFrom(doubleClickPoint_) &&
                      GetTickCountPositive() - doubleClickTime_ <= static_cast<int64_t>(GetDoubleClickTime());
  // Cleared once it is used, so a fourth press counts as a single click again, and so does the
  // repeated call at the end of this method.
  doubleClickTime_ = 0;
  pressPoint_ = MouseOnScreen();
  dragPoint_ = point;
  leftPressPoint_ = clearsOnRelease_ = false;
  lastWordTarget_ = {-1, 0};
  // This stands for no link pressed; ClickInText puts the real point here, and LeftUp compares it
  // with the point of release.
  fieldClick_ = {-1, -1};
  const TFlagScope noRoom(Doc, {sfNoBarRoom});

  switch (GetMouseTool()) {
    case mtHand:
      return StartHand(point);
    case mtMagnifier:
      return ZoomAtPoint(&point, true, IsKeyDown(VK_CONTROL) ? 10 : IsKeyDown(VK_SHIFT) ? 100 : 25);
    case mtFormatPick:
      if (const THitInfo hit = HitTest(point.x, point.y); hit.HasPos) {
        DocFormHost().PickFormat(Doc.GetCharFormatAt({hit.CharPos.Par, hit.CharPos.Offset + 1}));
      }
      return;
    default:
      break;
  }
  const THitInfo hit = HitTest(point.x, point.y);
  // The order matters: a shape lies over the text and the table, so table borders are tried only
  // where no shape was hit. Either call returns true when it has used up the press.
  if (ClickOnShape(hit, message.WParam & (MK_SHIFT | MK_CONTROL)) || (!hit.Shape && ClickOnTable(hit))) return;
  // With Shift or Alt the strips are passed over, so that the press can reach ClickInText and
  // extend the selection or start a column block.
  if (!hit.Shape && hit.InTableZone() && !(message.WParam & MK_SHIFT) && !IsKeyDown(VK_MENU)) {
    ClickInTableZone(hit, triple, message.WParam & MK_CONTROL);
    CaretKeys.ForgetColumn();
  } else if (hit.HasPos) {
    if (!IsPaintingTool(GetMouseTool())) InterfaceHost().PlayEventSound(esClick);
    ClickInText(hit, point, triple);
    CaretKeys.ForgetColumn();
  } else if (EnterClickedHeader(hit)) {
    // The press is repeated because the hit was found before the other header could be edited. It
    // can't go on for ever: once that header is the edited one, EnterClickedHeader returns false
    // for it.
    LeftDown(message);
  }
}

// While one is edited: the other one of the page, or that of another page. The text does not move under the mouse.
bool TDocForm::EnterClickedHeader(const THitInfo& hit) {
  if (!Doc.EditedField || !hit.HeaderFooter) return false;
  if (hit.HeaderFooter == Doc.EditedField && hit.Page == Doc.EditedPage) return false;
  const POINT origin{Doc.ScrollX, Doc.ScrollY};
  Doc.EnterHeaderFooterEditing(hit.HeaderFooter, hit.Page);
  Doc.ScrollTo(origin.x, origin.y);
  // True only if the editing really moved there, since both callers repeat their press on true.
  return Doc.EditedField == hit.HeaderFooter && Doc.EditedPage == hit.Page;
}

// The cases run from the most special to the plain click, and the first that fits ends the method.
// Ctrl and Shift together match neither of the branches for one key and are treated much like a
// plain click; so is Alt while a header or footer is edited.
void TDocForm::ClickInText(const THitInfo& hit, POINT point, bool triple) {
  const bool ctrl = IsKeyDown(VK_CONTROL), shift = IsKeyDown(VK_SHIFT), alt = IsKeyDown(VK_MENU);
  if (alt && !ctrl && !shift && !Doc.EditedField) {
    MoveCaretTo(hit.Pos);
    Doc.Anchor = hit.Pos;
    blockAnchorX_ = hit.LineX;
    return StartWork(mwColumnBlock);
  }
  if (ctrl && !shift && CtrlClick(hit, triple)) return;
  if (shift && !ctrl) {
    // A selection can't span two stories, so Shift and a click in another one do nothing.
    if (Doc.GetStory(hit.Pos.Par) != Doc.GetStory(Doc.Caret.Par)) return;
    // The caret becomes the fixed end only if nothing is selected; otherwise the anchor of the
    // present selection stays and its other end moves.
    if (!Doc.HasSelection()) Doc.Anchor = Doc.Caret;
    const bool rows = hit.InRowZone && Doc.IsInTable(Doc.Anchor.Par) &&
                      Doc.GetTableRange(Doc.Anchor.Par) == Doc.GetTableRange(hit.Pos.Par);
    // Whole rows are taken only if anchor and click lie in the same table. A click on a list
    // number counts as one in the text although it lies in the selection bar.
    unit_ = rows ? suRow : hit.InSelectionBar && !hit.OnListNumber ? suLine : suCharacter;
    anchorCellPar_ = Doc.Anchor.Par;
    clickPos_ = hit.Pos;
    if (unit_ == suCharacter)
      ExtendSelectionTo(hit.Pos);
    else
      DragSelection(hit);
    return StartWork(mwSelecting);
  }
  if (hit.InSelectionBar && !hit.Shape) return ClickInSelectionBar(hit, triple);
  // Only noted here; LeftUp follows the link if the button is released at the very same point.
  // With a selection present a click is meant for the selection.
  if (!Doc.HasSelection() && hit.HasLink()) fieldClick_ = point;
  if (hit.OnSelection) return ClickOnSelection(hit, triple, ctrl);
  if (triple) return SelectAndDrag(GetClickedPar(hit.Pos.Par), suParagraph, false);
  if (hit.Object) return SelectObject(hit);
  MoveCaretTo(hit.Pos);
  blockAnchorX_ = hit.LineX;
  StartSelecting(suCharacter, Doc.Caret);
}

// With Ctrl further ranges are selected; without a selection, a sentence. False: it is a click like any other.
bool TDocForm::CtrlClick(const THitInfo& hit, bool triple) {
  // These go back to ClickInText: links are followed on release, and Ctrl on a list number is
  // handled in ClickInSelectionBar.
  if (hit.OnListNumber || hit.HasLink()) return false;
  if (hit.OnSelection) {
    // A single Ctrl click on the selection may be the start of a copy by dragging, or take a range
    // away. ClickOnSelection prepares for both and the release decides.
    if (!triple) return false;
    SelectAndDrag(GetClickedPar(hit.Pos.Par), suParagraph, true);
    return true;
  }
  const TFlagScope keep(Doc, {sfKeepShapeSelection});
  // Selected shapes count as a selection too, so text can be added to them; the flag above keeps
  // them selected meanwhile.
  const bool adds = Doc.HasSelection() || !Doc.SelectedShapes.IsEmpty();
  if (hit.InSelectionBar) {
    if (adds) {
      SelectAndDrag(GetLineRange(hit.Pos), suLine, true);
    } else {
      Doc.SelectStory();
    }
  } else if (adds) {
    // The present ranges are remembered before the caret moves, and MoveCaretTo is told not to
    // clear them. The new range then starts beside the old ones.
    Doc.RememberSelection();
    if (hit.Object) {
      Doc.Select(MakeCharFragment(hit.CharPos.Par, hit.CharPos.Offset), slAdd);
    } else {
      MoveCaretTo(hit.Pos, false);
      StartSelecting(suCharacter, Doc.Caret);
    }
  } else if (hit.OnUrl) {
    MoveCaretTo(hit.Pos);
    InterfaceHost().PlayEventSound(esLink);
    OpenHyperlink(AddHttpIfMissing(Doc.GetSpanText(hit.Url)));
  } else {
    SelectAndDrag(GetSentenceAt(Doc, hit.Pos), suSentence, false);
  }
  return true;
}

// The selection may be dragged away; a mere click clears it, or leaves of it the picture that was clicked.
void TDocForm::ClickOnSelection(const THitInfo& hit, bool triple, bool ctrl) {
  if (triple) return SelectAndDrag(GetClickedPar(hit.Pos.Par), suParagraph, false);
  if (hit.ObjectHandle) return ResizeShapes(*hit.Object, hit.ObjectHandle, hit);
  // With dragging switched off and a single range, the press acts as if nothing were selected.
  // Several ranges still go on below, so that Ctrl can take one of them out on release.
  if (!(EditOptions.Flags & eoDragDrop) && Doc.Selection.Count() == 1) {
    if (hit.Shape) return SelectShape(hit.Shape);
    if (hit.Object) return SelectObject(hit);
    MoveCaretTo(hit.Pos);
    return StartSelecting(suCharacter, Doc.Caret);
  }
  // Without Ctrl the release puts the caret at clickPos_. With Ctrl the selection stays for
  // CtrlClickReleased to work on.
  clearsOnRelease_ = !ctrl;
  clickPos_ = hit.Pos;
  StartWork(mwTextDrag);
}

void TDocForm::ClickInSelectionBar(const THitInfo& hit, bool triple) {
  if (hit.OnCollapseButton) {
    Doc.ToggleCollapse(hit.Pos.Par);
    Doc.Repaint();
  } else if (hit.OnListNumber && GetMouseTool() == mtNone) {
    // Ctrl adds or removes numbers only while list numbers are what is selected. The second
    // argument below is the count of clicks; LeftDoubleClick passes 2.
    const bool toggles = IsKeyDown(VK_CONTROL) && Doc.StateFlags[sfListNumberSelection] && !triple;
    SelectListNumbers(hit.Pos, triple ? 3 : 1, toggles);
    // Dragged off the number, the mouse selects text.
    if (!triple && !IsKeyDown(VK_CONTROL)) StartSelecting(suCharacter, hit.Pos);
  } else if (triple) {
    Doc.SelectStory();
    Doc.GoToSelectionStart();
  } else {
    SelectAndDrag(GetLineRange(hit.Pos), suLine, false);
  }
}

void TDocForm::SelectObject(const THitInfo& hit) {
  // The scroll to the caret is held back, so that the rectangle of the picture alone decides how
  // far the view moves.
  const TFlagScope still(Doc, {sfNoCaretScroll});
  Doc.Select(MakeCharFragment(hit.CharPos.Par, hit.CharPos.Offset));
  Doc.GoToSelectionStart();
  const POINT origin = Doc.GetScrollPosForRect(hit.ObjectRect, spMinimal);
  Doc.ScrollTo(origin.x, origin.y);
}

// Strips along the edges of a table select cells, columns and rows; with Ctrl they are added, or taken away again.
void TDocForm::ClickInTableZone(const THitInfo& hit, bool triple, bool adds) {
  if (!hit.Cell || hit.Cell->HasNoLines()) return;
  const int par = hit.Cell->FirstLine()->Par->GetIndex();
  anchorCellPar_ = par;
  // A third click on the row or column strips takes the whole story. In the cell strip, or with
  // Ctrl, it takes the table instead.
  if (triple && !hit.InCellZone && !adds) {
    Doc.SelectStory();
    return Doc.GoToSelectionStart();
  }
  const TFragment range = triple          ? Doc.GetTableRange(par)
                          : hit.InRowZone ? Doc.GetRowRange(par)
                                          : Doc.GetCellRange(par);
  const TCompoundFragment part = hit.InColumnZone ? GetColumnCells(par, par) : TCompoundFragment(range);
  const auto isSelected = [&](const TFragment& piece) { return Doc.Selection.IndexOfContaining(piece) >= 0; };
  // A part counts as selected only if each of its pieces is; a column with one cell still missing
  // is completed, not removed.
  if (adds && Doc.HasSelection() && std::all_of(part.begin(), part.end(), isSelected)) return RemoveFromSelection(part);
  if (hit.InColumnZone) {
    // With Ctrl the earlier selection is kept aside before the columns are selected. Without Ctrl
    // an empty one is stored, so nothing is left over from an earlier drag.
    keptColumns_ = adds ? Doc.Selection : TCompoundFragment();
    MoveCaretTo({par, 0}, false);
    SelectColumns(par, par);
    return StartSelecting(suColumn, part[0].Start);
  }
  const TFlagScope rows(Doc, {sfWholeRowSelection});
  SelectAndDrag(range, hit.InRowZone || triple ? suRow : suCell, adds);
}

// ---- The second click

void TDocForm::LeftDoubleClick(const TWndMessage& message) {
  if (!BeginPress()) return;
  const POINT point = message.Point();
  if (GetMouseTool() == mtHand || GetMouseTool() == mtFormatPick) return;
  // The magnifier treats the second click as another single one, so quick clicks zoom step by
  // step.
  if (GetMouseTool() == mtMagnifier) return LeftDown(message);
  const THitInfo hit = HitTest(point.x, point.y);
  if (!IsPaintingTool(GetMouseTool())) InterfaceHost().PlayEventSound(esDoubleClick);
  const bool adds = IsKeyDown(VK_CONTROL);
  // Recorded before the branches, as many of them return early or run a command, and the next
  // LeftDown needs place and time to know a third click.
  pressPoint_ = doubleClickPoint_ = MouseOnScreen();
  doubleClickTime_ = GetTickCountPositive();
  leftPressPoint_ = clearsOnRelease_ = false;
  lastWordTarget_ = {-1, 0};
  CaretKeys.ForgetColumn();

  if (hit.ShapeHandle || hit.OnAnchorMark || (hit.Shape && !hit.OnSelection)) {
    DocFormHost().RunCommand(cmPictureFormat);
  } else if (hit.Marker.Kind != TTableInsertMarker::None) {
    InsertAtMarker(hit);
  } else if (hit.CellBorder) {
    return;
  } else if (!Doc.EditedField && hit.InMargin) {
    const RECT page = Doc.Pages[static_cast<size_t>(std::max(0, hit.Page))]->PixelRect;
    // Only where the page has no header or footer under the mouse does its half decide. Adding the
    // scroll position turns the mouse into document pixels: on a page from 1000 to 2000 a click
    // below 1500 means the footer.
    const bool atFoot = !hit.HeaderFooter && point.y + Doc.ScrollY > (page.top + page.bottom) / 2;
    Doc.ToggleHeaderFooterEditing(hit.HeaderFooter, hit.Page);
    if (atFoot && Doc.EditedField)  // there was none yet
      Doc.EnterHeaderFooterEditing(Doc.Pages[static_cast<size_t>(Doc.EditedPage)]->FooterField, Doc.EditedPage);
    if (const THitInfo text = HitTest(point.x, point.y); text.HasPos) MoveCaretTo(text.Pos);
  } else if (Doc.EditedField && hit.Page >= 0 && !hit.InMargin) {
    // Hit-tested before the editing of the header ends, and limited to the main text and the
    // notes, to learn where the caret should go. The scroll position is saved next for the same
    // reason.
    const THitInfo text =
        HitTest(point.x, point.y, StorySet(stMainText) | StorySet(stFootnotes) | StorySet(stEndnotes));
    const POINT origin{Doc.ScrollX, Doc.ScrollY};
    Doc.ToggleHeaderFooterEditing();
    if (text.HasPos) {
      Doc.ScrollTo(origin.x, origin.y);  // it has gone to where the caret was before
      Doc.SetCaretAt(text.Pos.Par, text.Pos.Offset, text.Pos.Line);
    }
  } else if (hit.InTableZone() && hit.Cell && !hit.Cell->HasNoLines()) {
    const int par = hit.Cell->FirstLine()->Par->GetIndex();
    anchorCellPar_ = par;
    const TFlagScope rows(Doc, {sfWholeRowSelection});
    SelectAndDrag(hit.InCellZone ? Doc.GetRowRange(par) : Doc.GetTableRange(par), suRow, adds);
  } else if (!hit.HasPos) {
    if (!hit.Box && !Doc.IsDraft()) DocFormHost().RunCommand(hit.InPageGap ? cmWhiteSpace : cmPageSetup);
  } else if (hit.InSelectionBar) {
    if (hit.OnCollapseButton) {
      ClickInSelectionBar(hit, false);
    } else if (hit.OnListNumber && GetMouseTool() == mtNone) {
      SelectListNumbers(hit.Pos, 2);
    } else {
      SelectAndDrag(GetClickedPar(hit.Pos.Par), suParagraph, adds);
    }
  } else if (hit.Object) {
    SelectObject(hit);
    DocFormHost().RunCommand(hit.Object->IsHorizontalRule() ? cmRuleFormat : cmPictureFormat);
  } else if (!adds && (hit.NoteRef || hit.NoteMark)) {
    GoToNote(hit.NoteRef ? *hit.NoteRef : *hit.NoteMark);
  } else if (!adds && hit.Field && hit.Field->IsField(ftSymbol)) {
    const TSymbolField symbol = ParseSymbolField(hit.Field->Code);
    LastChoices.InsSymbol_Font = symbol.Font;  // the dialog opens on it
    LastChoices.InsSymbol_Char = symbol.Code;
    Doc.Select(Doc.GetFieldRange(*hit.Field));
    DocFormHost().RunCommand(cmInsertSymbol);
  } else {
    // The word; or else the mark of punctuation left of the point, with all of its kind beside it: "____".
    const TFragment word = WithApostrophe(Doc, WithDecimals(Doc, MakeFragmentFromSpan(GetWordAt(Doc, hit.Pos))));
    wordAnchor_ = WithoutRaisedFigures(Doc, word, hit.CharPos);
    const TDocPos before = hit.PrevCharPos;
    // The length includes the paragraph mark, so length - 1 is the offset of the mark itself. It
    // must not be taken for a sign of punctuation.
    const bool behindText = before.Offset == Doc.GetParLength(before.Par) - 1;
    if (before.Offset >= 0 && !behindText && !PosInFragment(before, wordAnchor_)) {
      wordAnchor_ = GetRunOfSign(Doc, before);
    }
    // Keeps the paragraph mark out of the word: with a length of 4 the end is at most 3. In an
    // empty paragraph this leaves an empty fragment, which the next lines turn into a bare caret.
    wordAnchor_.End.Offset = std::min(wordAnchor_.End.Offset, std::max(0, Doc.GetParLength(hit.Pos.Par) - 1));
    if (IsFragmentEmpty(wordAnchor_)) {
      if (adds) Doc.RememberSelection();
      MoveCaretTo(hit.Pos, !adds);
      return StartSelecting(suWord, Doc.Caret);
    }
    SelectAndDrag(wordAnchor_, suWord, adds);
  }
}

// ---- The release

// Ctrl and a click take a cell, or one of several ranges, out of the selection.
void TDocForm::CtrlClickReleased(const THitInfo& hit) {
  if (!hit.OnSelection) return;
  const TDocPos at = hit.CharPos;
  // A selected cell is tried first, since it can be taken out even if it is all that is selected.
  // Otherwise a range goes only if another one remains.
  if (Doc.IsInTable(at.Par) && Doc.Selection.IndexOfContaining(Doc.GetCellRange(at.Par)) >= 0) {
    return RemoveFromSelection(TCompoundFragment(Doc.GetCellRange(at.Par)));
  }
  const int index = Doc.Selection.IndexOfContaining(MakeCharFragment(at.Par, at.Offset));
  if (index >= 0 && Doc.Selection.Count() > 1) RemoveFromSelection(TCompoundFragment(Doc.Selection[index]));
}

void TDocForm::LeftUp(const TWndMessage& message) {
  if (!IsReady()) return;
  const POINT point = message.Point();
  // Copied now because CancelMouse below ends the work, while the rest of the method still depends
  // on what it was.
  const TMouseWork work = work_;
  const bool links = fieldClick_ == point && (!(EditOptions.Flags & eoCtrlClickLinks) || IsKeyDown(VK_CONTROL));
  if (work == mwDropOver) return;
  if (work == mwRulerDrag) return draggedRuler_->Drop();
  // A text drag counts as a drop only once the mouse has left the point of the press; otherwise it
  // was a mere click and goes on below.
  if (work == mwTextDrag && leftPressPoint_) return DropText(dropPos_, IsKeyDown(VK_CONTROL));
  if (work == mwShapeMove || work == mwShapeResize || work == mwWrapPoint) return DropShapes();
  if (work == mwTableDrag) return DropTable();
  if (work == mwAnchorMove) return DropAnchor();
  // The flag is reset on this path even if the mouse has moved and nothing is to be cleared, so it
  // can't act on a later release.
  const bool clears = std::exchange(clearsOnRelease_, false) && !leftPressPoint_;
  const bool selected = (work == mwSelecting && !Doc.StateFlags[sfListNumberSelection]) || work == mwColumnBlock;
  CancelMouse();
  if (clears) {
    const THitInfo hit = HitTest(point.x, point.y);
    if (hit.Shape)
      SelectShape(hit.Shape);
    else if (hit.Object)
      SelectObject(hit);
    else
      MoveCaretTo(clickPos_);
  }
  if (work == mwTextDrag && !clears) CtrlClickReleased(HitTest(point.x, point.y));
  if (Doc.IsSpotMode() && work != mwNone) {
    Doc.Repaint();
    Doc.StateFlags.set(sfSpotScrollPending, Doc.CentresSpot());
    spotWaits_ = true;
    AddTimer(tmSpot, SpotDelay);
  }
  if (links) {
    const THitInfo hit = HitTest(point.x, point.y);
    const TField* link = !hit.HasLink() ? nullptr : hit.LinkField ? hit.LinkField : hit.Field;
    if (link && link->IsField(ftHyperlink) && !ParseHyperlinkField(link->Code).Target.empty()) {
      InterfaceHost().PlayEventSound(esLink);
    }
    // A link that was followed ends the release here, as the caret may be somewhere else by now.
    if (link && Doc.Links.Follow(*link)) return;
  }
  // Only a press that selected text or a column block goes on to the anchor, the recent places and
  // the painting tools.
  if (!selected) return;

  Doc.UpdateAnchor();
  RecordEditPlace(Doc, Doc.Caret);
  Doc.StartOccurrenceCount();
  if (Doc.HasSelection()) {
    switch (GetMouseTool()) {
      case mtFormatPainter:
        DocFormHost().RunCommand(cmApplyPainter);
        break;
      case mtHighlighter:
      case mtFontColor: {
        // The scope surrounds the command so that its undo step gets the name of the tool. Unlike
        // the painter, these two tools clear the selection afterwards.
        const TUndoNameScope name(Doc, GetMouseTool() == mtHighlighter ? ukHighlight : ukFontColor);
        DocFormHost().RunCommand(GetMouseTool() == mtHighlighter ? cmHighlight : cmFontColor);
        Doc.ClearSelection();
        break;
      }
      default:
        break;
    }
  }
  Host().RequestUIUpdate();
}
