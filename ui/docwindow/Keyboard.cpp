// The way of a key: open lists of completions, what keys mean in tables and lists, the program's hot keys, and last the
// caret.
#include <algorithm>

#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/EditingTime.h"
#include "editing/places/RecentPlaces.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/KeyPresses.h"
#include "ui/FileCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/FastNavPad.h"
#include "ui/docwindow/TypingSounds.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"

namespace {

constexpr LPARAM KeyWasDown = 1 << 30;

// The last key that was pressed in a document, by its number.
struct {
  const TDocForm* Form;
  unsigned Number;
} lastPress;

TShiftState Modifiers(LPARAM keyData) {
  return static_cast<TShiftState>(ShiftStateFromKeyData(keyData) & (ssShift | ssCtrl | ssAlt));
}

// As the points of a list are selected when all of them are meant: whole, or from one to another.
bool SelectsItems(TDocView& doc) {
  return doc.HasSelection() && std::ranges::all_of(doc.Selection, [&](const TFragment& range) {
           const TDocPos& end = range.End;
           const bool whole =
               range.Start.Offset == 0 && (end.Offset == 0 || end.Offset >= doc.GetParLength(end.Par) - 1);
           return whole ||
                  (range.Start.Par < end.Par && doc.Pars[range.Start.Par]->GetList() && doc.Pars[end.Par]->GetList());
         });
}

bool HasNumberOfStyle(const TPar& par) {
  const TStyle* style = par.GetStyle();
  return par.GetList() && style && style->ParFormat[ppList] == par.Format[ppList] &&
         style->ParFormat[ppListLevel] == par.Format[ppListLevel];
}

// Headings of other programs may be in a list that shows nothing in front of them.
bool IsInSilentList(TPar& par) { return par.HasVisibleListNumber() && par.GetListNumberText().empty(); }

// Enter has just led the caret here, or nothing is written yet; the text before it belongs to the same section.
bool IsJustBegun(const TDoc& doc) {
  const int par = doc.Caret.Par;
  if (par == 0 || doc.Pars[par - 1]->GetSectionBreak()) return false;
  const TOperation* last = doc.CanUndo() ? doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)].get() : nullptr;
  return doc.GetParLength(par) == 1 || (last && last->Kind == ukTyping && last->CaretAfter == doc.Caret);
}

bool SelectsSeveralPars(const TDocView& doc) {
  const auto& [start, end] = doc.Selection.GetBounds();
  return doc.HasSelection() && start.Par < end.Par - (end.Offset == 0);
}

// Behind a row, or with whole rows selected, Enter means another one. A single cell is a frame round its text.
bool MeansNewRow(TDoc& doc) {
  if (!doc.HasSelection()) return doc.IsRowEnd(doc.Caret.Par);
  const auto& [start, end] = doc.Selection.GetBounds();
  const int last = end.Offset == 0 ? end.Par - 1 : end.Par;
  return doc.HasSingleSelection() && IsSelectionInOneTable(doc) && doc.IsRowEnd(last) &&
         start == doc.GetRowRange(start.Par).Start && doc.GetCellRange(start.Par).End.Par + 1 < last;
}

// These do so with Shift and Ctrl, too.
bool WritesOrErases(int key, TShiftState shift) {
  constexpr int keys[] = {VK_RETURN, VK_BACK, VK_DELETE, VK_SPACE, VK_TAB};
  return !(shift & ssAlt) && std::ranges::count(keys, key);
}

}  // namespace

void TDocForm::KeyArrived(TWndMessage& message) {
  if (!IsReady() || DocFormHost().IsBlocked()) {
    message.Result = InterfaceHost().HandleHotKey(*this, message);  // help on what is being customized
    return;
  }
  int key = message.Key();
  TShiftState shift = Modifiers(message.LParam);
  const bool modifier = key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU;
  DocFormHost().UserActive();
  if (!modifier) {
    const unsigned press = CountKeyPresses();
    if (!(message.LParam & KeyWasDown)) lastPress = {this, press};
    if (lastPress.Form != this || lastPress.Number != press) {
      message.Result = 1;  // it is still held, and has closed a dialog, a list or another document
      return;
    }
    Doc.CancelPreview();
    DocFormHost().ShowStatusText({});
  }
  NoteKeyForSounds(key, message.LParam & KeyWasDown);
  if (key != VK_CONTROL) CountCtrlTap(false);
  if (Doc.PrintPreview && WritesOrErases(key, shift)) {  // it only shows the pages, and Space leafs through them
    message.Result = 1;
    if (key != VK_SPACE || shift & ssCtrl) return;
    key = shift ? VK_PRIOR : VK_NEXT;
    shift = {};
  }
  if (key == VK_CONTROL && !(message.LParam & KeyWasDown)) keys_.CtrlAlone = true;
  if (keys_.DeadKey && (key == VK_RETURN || key == VK_BACK || key == VK_TAB)) {
    // These end the accent. It goes into the text first, so Enter waits until its key is released.
    keys_.EnterWaits = key == VK_RETURN;
    return;
  }
  TControlWatch watch(this);
  const auto used = [&] {
    if (!shift && DocFormHost().HandlePopupKey(*this, key)) return true;
    if (HandleKey(key, shift)) return true;
    if (InterfaceHost().HandleHotKey(*this, message)) return true;
    if (watch.Gone()) return false;
    const TDocPos left = Doc.Caret;
    if (!CaretKeys.Handle(key, shift)) return false;
    TickEditingTime(Doc);
    Doc.ResetFindStart();
    if (key != VK_HOME && key != VK_END) ForgetEditPlaces(Doc, left);  // the place moves along, and leaves no trail
    RecordEditPlace(Doc, Doc.Caret);
    return true;
  };
  const bool result = used();
  message.Result = result;
  if (result && !watch.Gone() && !modifier && (key < VK_PRIOR || key > VK_DOWN)) CaretKeys.ForgetColumn();
}

// With Alt, the digits of the numeric pad spell a character's code, and X exchanges code and character.
void TDocForm::SystemKeyArrived(TWndMessage& message) {
  if (!IsReady() || DocFormHost().IsBlocked()) return TForm::Dispatch(message);
  const int key = message.Key();
  const TShiftState shift = Modifiers(message.LParam);
  CountCtrlTap(false);
  message.Result = 1;
  if (key == VK_F10 && shift == ssShift) return OpenContextMenuAtCaret();
  if (shift == ssAlt && key >= VK_NUMPAD0 && key <= VK_NUMPAD0 + 9) {
    keys_.AltDigits += static_cast<char>('0' + key - VK_NUMPAD0);
    return;
  }
  if (key != VK_MENU) keys_.AltDigits.clear();
  message.Result = 0;
  TControlWatch watch(this);
  TForm::Dispatch(message);
  if (watch.Gone() || message.Result || shift != ssAlt || key != 'X') return;
  message.Result = 1;
  ConvertCharCode("X");
}

// Keys with a meaning of their own where the caret stands.
bool TDocForm::HandleKey(int key, TShiftState shift) {
  if (key == VK_APPS && !shift) {
    OpenContextMenuAtCaret();
    return true;
  }
  if (HandleShapeKey(key, shift)) return true;
  if (key == VK_RETURN && !shift && EditOptions.Flags & eoEnterSelectsOccurrences && Doc.HasOccurrences()) {
    Doc.SelectOccurrences();
    return true;
  }
  if (key == VK_RETURN && !shift && MeansNewRow(Doc)) {
    Doc.Do.InsertRows(false);
    return true;
  }
  if (key == VK_TAB && !(shift & ~ssShift) && Doc.IsInTable(Doc.Caret.Par)) {
    DocFormHost().CharacterInserted(Doc, scCellEnd, Doc.Caret);  // the word before it is complete
    if (shift)
      Doc.SelectPreviousCell(Doc.Caret.Par);
    else
      Doc.Do.NextCell();
    return true;
  }

  const bool atStart = !Doc.HasSelection() && Doc.SelectedShapes.IsEmpty() && Doc.Caret.Offset == 0;
  const bool plainTab = key == VK_TAB && !(shift & ~ssShift);
  // A tab that took the place of several paragraphs would only delete them.
  const auto indentPars = [&] {
    return plainTab && SelectsSeveralPars(Doc) && DocFormHost().RunCommand(shift ? cmUnindent : cmIndent);
  };
  if (!atStart && !(key == VK_TAB && SelectsItems(Doc))) return indentPars();
  const bool changesLevel = EditOptions.Flags & eoTabChangesListLevel;
  if (key == VK_BACK && !shift) {
    TPar& item = *Doc.Pars[Doc.Caret.Par];
    if (IsInSilentList(item)) return false;
    // The key means the number, which is the style's. Only an item that was just begun is taken back.
    if (HasNumberOfStyle(item) && !IsJustBegun(Doc)) return !DocFormHost().CheckOwnList(Doc);
    // Another level would have another style, say that of a heading: the paragraph is joined to the one before it.
    const int above =
        item.GetList() ? Doc.Styles.IndexOfListLevel(item.Format[ppList], item.Format[ppListLevel] - 1) : -1;
    if (above >= 0 || (item.GetStyle() && item.GetStyle()->HasList())) return false;
    if (changesLevel && DocFormHost().IsCommandEnabled(cmListLevelUp)) return DocFormHost().RunCommand(cmListLevelUp);
    if (!item.GetList()) return false;
    // The number goes before the text does.
    if (!DocFormHost().RunCommand(cmRemoveNumbers)) Doc.Do.RemoveListFormat();
    return true;
  }
  if (!changesLevel) return indentPars();
  if (plainTab) {
    const int command = shift & ssShift ? cmListLevelUp : cmListLevelDown;
    if (!DocFormHost().IsCommandEnabled(cmListLevelUp) && !DocFormHost().IsCommandEnabled(cmListLevelDown))
      return indentPars();
    DocFormHost().RunCommand(command);  // at the last level the key does nothing
    return true;
  }
  return false;
}

void TDocForm::KeyPressed(TWndMessage& message) {
  TControlWatch watch(this);
  TForm::Dispatch(message);
  if (watch.Gone() || message.Result || !IsReady() || DocFormHost().IsBlocked()) return;
  if (message.Key() == VK_ESCAPE) return Escape();
  if (message.Key() == VK_CONTROL) RefreshPointer();
}

// Ends one thing at a time.
void TDocForm::Escape() {
  if (work_ != mwNone) {
    CancelMouse();
  } else if (!Doc.OvertypePlaces.empty()) {
    Doc.DeactivateOvertypeMulSelection();
  } else if (Doc.WrapEditingShape) {
    Doc.WrapEditingShape = nullptr;
    Doc.Repaint();
  } else if (GetMouseTool() != mtNone) {
    if (!DocFormHost().RunCommand(cmNoTool)) SetMouseTool(mtNone);
    RefreshPointer();
  } else if (FullScreenMode) {
    DocFormHost().RunCommand(cmFullScreen);
  } else if (Doc.PrintPreview) {
    DocFormHost().RunCommand(cmPrintPreview);
  } else if (!Doc.SelectedShapes.IsEmpty()) {
    SelectShape(nullptr);
  } else {
    LeaveSideText();
  }
  UpdateCaretVisibility();
}

// Goes from a header back to where the caret was, from a note to behind its reference.
void TDocForm::LeaveSideText() {
  if (Doc.EditedField) return Doc.ToggleHeaderFooterEditing();
  const TField* note = Doc.IsNotePar(Doc.Caret.Par) ? Doc.FindMarkOfKind(Doc.Caret, fkNote) : nullptr;
  if (!note || !note->Related) return;
  const TDocPos behind = Doc.GetFieldRange(*note->Related).End;
  Doc.SetCaretAt(behind.Par, behind.Offset, 0, cfClearSelection);
}

void TDocForm::KeyReleased(TWndMessage& message) {
  TControlWatch watch(this);
  keys_.NudgeStart = 0;
  NoteKeyReleaseForSounds();
  if (message.Key() == VK_MENU && std::exchange(keys_.AltClicked, false)) return;
  if (message.Key() == VK_MENU && !keys_.AltDigits.empty()) return ConvertCharCode(std::exchange(keys_.AltDigits, {}));
  TForm::Dispatch(message);
  if (watch.Gone() || !IsReady()) return;
  if (std::exchange(keys_.EnterWaits, false)) {
    TWndMessage enter{CN_KEYDOWN, VK_RETURN, 1, 0};
    InterfaceHost().HandleHotKey(*this, enter);
  } else if (message.Key() == VK_CONTROL) {
    RefreshPointer();
    CountCtrlTap(keys_.CtrlAlone && !Modifiers(message.LParam) && !GetCapture());
  }
}

// Three quick ones open the pad of the fast navigation.
void TDocForm::CountCtrlTap(bool tapped) {
  const bool counts = tapped && !Doc.EditedField && !(EditOptions.Flags & eoNoFastNavigation);
  if (keys_.CountCtrlTap(counts)) OpenFastNavPad(Doc);
}
