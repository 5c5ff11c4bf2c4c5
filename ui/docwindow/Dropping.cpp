// What is dragged in from another window or program: text, pictures, links, files, clips.
#include "foundation/settings/EditOptions.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/text/ShellTexts.h"
#include "platform/DragDrop.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/OutgoingDrag.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"

// Takes part in a drag over one document window. DragEnter settles what kind of data it is,
// DragOver lets the form's own mouse handling follow the pointer as mwDropOver, and Drop inserts
// at the dropPos_ which that work has found. Text from this same document isn't inserted here: the
// place is only noted in OutgoingDrag.
class TDocForm::TDropping : public DropTarget {
 public:
  explicit TDropping(TDocForm& form) : form_(form), doc_(form.Doc) {}

  void DragEnter(DataObject& data, DWORD keys, POINT point, DWORD& effect) override {
    const bool welcome = EditOptions.Flags & eoDragDrop && form_.IsReady() && !DocFormHost().IsBlocked() &&
                         effect & (DROPEFFECT_COPY | DROPEFFECT_MOVE);
    kind_ = welcome ? DocFormHost().InspectDrop(data) : dkNothing;
    if (kind_ != dkNothing) {
      const TMuteScope mute;
      if (!form_.IsActive()) form_.ComeToFront();
      doc_.CancelPreview();
    }
    // effect still holds what the source allows; DragOver replaces it with the choice.
    DragOver(keys, point, effect);
  }

  void DragOver(DWORD keys, POINT screen, DWORD& effect) override {
    effect = ChooseEffect(keys, effect);
    if (effect == DROPEFFECT_NONE) return;
    const POINT point = form_.ScreenToClient(screen);
    // The drag can go on in the other pane of a split window, but text of this document stays in
    // its pane while a field is edited.
    if (form_.Split.IsInInactivePane(point) && !(IsOwnText() && doc_.EditedField)) {
      form_.CancelMouse();
      form_.Split.SwitchPane(IsOwnText());
    }
    // Begun at the first move only; later ones find the work running and just pass the mouse on.
    if (form_.work_ != mwDropOver) {
      form_.CancelMouse();
      form_.leftPressPoint_ = true;
      form_.StartWork(mwDropOver);
    }
    form_.Perform(WM_MOUSEMOVE, keys, PointToLParam(point));
    if (kind_ == dkContent || kind_ == dkClip) {
      DocFormHost().ShowStatusText(DragHints[kind_ == dkClip ? 2 : effect == DROPEFFECT_COPY ? 1 : 0]);
    }
  }

  void DragLeave() override {
    if (form_.work_ == mwDropOver) form_.CancelMouse();
  }

  void Drop(DataObject& data, DWORD keys, POINT point, DWORD& effect) override {
    DragOver(keys, point, effect);
    // Copied before DragLeave cancels the mouse work that the place belongs to.
    const std::optional<TDocPos> place = form_.dropPos_;
    DragLeave();
    if (effect == DROPEFFECT_NONE || !place || !Insert(data, *place, effect == DROPEFFECT_MOVE, keys & MK_CONTROL)) {
      effect = DROPEFFECT_NONE;
    }
  }

 private:
  bool IsOwnText() const { return OutgoingDrag && OutgoingDrag->Source.GetDoc() == &doc_; }

  DWORD ChooseEffect(DWORD keys, DWORD allowed) const {
    if (kind_ == dkNothing || !form_.IsReady()) return DROPEFFECT_NONE;
    // Ctrl alone copies; with Shift held as well the comparison fails, and content is moved if the
    // source allows it. What is not content is copied in any case.
    const bool copies = (keys & (MK_CONTROL | MK_SHIFT)) == MK_CONTROL && allowed & DROPEFFECT_COPY;
    return kind_ == dkContent && allowed & DROPEFFECT_MOVE && !copies ? DROPEFFECT_MOVE : DROPEFFECT_COPY;
  }

  // False when nothing has come into the document.
  bool Insert(DataObject& data, const TDocPos& place, bool moves, bool asLinks) {
    TOutgoingDrag* const own = OutgoingDrag && OutgoingDrag->Source.GetDoc() ? OutgoingDrag : nullptr;
    if (IsOwnText()) {
      own->BackHome = place;
      own->Copies = !moves;
      return false;
    }
    // The text comes from another document of this program. The reason for a refusal is left in
    // the drag for the source, and this document stays as it is.
    if (own) own->Refusal = GetDropRefusal(*own->Source.GetDoc(), own->Source.GetRanges(), doc_, place.Par, moves);
    if (own && !own->Refusal.empty()) return false;

    form_.MoveCaretTo(place);
    // The insertion can run a good deal of other code, and an error is reported in between.
    // Whether the form still exists must therefore be asked before doc_ is touched again.
    const TControlWatch watch(&form_);
    const int32_t before = doc_.GetLastOperationId();
    try {
      const TMuteScope mute;
      DocFormHost().InsertDropped(doc_, data, asLinks);
    } catch (...) {  // the source waits for its answer
      App->HandleException(&form_);
    }
    // An unchanged operation number means that nothing was inserted, so Drop reports no effect to
    // the source.
    if (watch.Gone() || doc_.GetLastOperationId() == before) return false;
    if (own) own->Target.emplace(doc_);
    if (own) own->TargetStep = doc_.GetLastOperationId();
    InterfaceHost().PlayEventSound(esDropped);
    SetForegroundWindow(GetAncestor(form_.GetHandle(), GA_ROOT));
    form_.SetFocus();
    return true;
  }

  TDocForm& form_;
  TDoc& doc_;
  TDropKind kind_ = dkNothing;
};

void TDocForm::AcceptDrops() {
  // The target is made once and kept; a later call registers the same one for the handle the
  // window has then.
  if (!dropTarget_) dropTarget_ = std::make_unique<TDropping>(*this);
  RegisterDragDrop(ExistingHandle(), dropTarget_.get());
}
