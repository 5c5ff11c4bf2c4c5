// Forms that must be answered before anything else goes on, and how forms close.
#include "ui/framework/App.h"
#include "ui/framework/core/ControlDrag.h"
#include "ui/framework/forms/Forms.h"

namespace {

// Everything that a modal run changes around the form, and undoes at its end, however it ends.
class TModalScope {
 public:
  // The active window, the focus count and the owner are noted before anything here changes them,
  // because the destructor puts these values back.
  explicit TModalScope(TForm* form)
      : form_(form), formWatch_(form), activated_(App->ActivatedForm), activatedWatch_(App->ActivatedForm) {
    activeWindow_ = GetActiveWindow();
    focusCount_ = App->FocusChangeCount;
    // It stays in front of the window that it is opened from.
    const HWND window = form->GetHandle();
    owner_ = GetWindowLongPtr(window, GWLP_HWNDPARENT);
    if (activeWindow_ != window && GetWindowLongPtr(activeWindow_, GWL_STYLE) & WS_CAPTION && !form->GetParent())
      SetWindowLongPtr(window, GWLP_HWNDPARENT, reinterpret_cast<intptr_t>(activeWindow_));
    App->ActivatedForm = form;
    disabled_ = DisableThreadWindows(form->ExistingHandle());
  }
  ~TModalScope() {
    // Must be read before Hide, which can make another window active.
    const bool stillInFront = !formWatch_.Gone() && GetActiveWindow() == form_->ExistingHandle();
    if (!formWatch_.Gone()) form_->Hide();
    // Hiding may run events that free the form, so the watch is asked again.
    if (!formWatch_.Gone()) SetWindowLongPtr(form_->ExistingHandle(), GWLP_HWNDPARENT, owner_);
    EnableThreadWindows(disabled_);
    App->ActivatedForm = activatedWatch_.Gone() ? nullptr : activated_;
    // Unless the user went somewhere else meanwhile.
    if ((stillInFront || formWatch_.Gone()) && IsWindow(activeWindow_)) SetActiveWindow(activeWindow_);
    App->FocusChangeCount = focusCount_;
  }
  TModalScope(const TModalScope&) = delete;

 private:
  TForm* form_;
  TControlWatch formWatch_;
  TForm* activated_;
  TControlWatch activatedWatch_;
  HWND activeWindow_;
  intptr_t owner_;
  unsigned focusCount_;
  std::vector<HWND> disabled_;
};

}  // namespace

// Runs its own message loop until ModalResult is set and ModalCloseCheck lets it stand. If the
// form is freed meanwhile, the answer is mrCancel. The inner block ends before the return, so by
// then the form is hidden and the other windows are enabled.
TModalResult TForm::ShowModal() {
  AbortDrag();
  // A window that holds the mouse would go on receiving its messages although it is about to be
  // disabled.
  if (const HWND capture = GetCapture()) {
    SendMessage(capture, WM_CANCELMODE, 0, 0);
    ReleaseCapture();
  }
  modal_ = centre_ = true;
  ModalResult = mrNone;
  TControlWatch watch(this);
  TModalResult result = mrCancel;
  {
    TModalScope scope(this);
    Show();
    if (!watch.Gone()) Perform(CM_ACTIVATE);
    while (!watch.Gone() && !ModalResult) {
      App->HandleMessage();
      if (watch.Gone()) break;
      if (App->Terminated) {
        ModalResult = mrCancel;
      } else if (ModalResult) {
        ModalCloseCheck();
      }
    }
    if (!watch.Gone()) {
      // Copied before CM_DEACTIVATE, whose handlers may free the form.
      result = ModalResult;
      Perform(CM_DEACTIVATE);
    }
  }
  if (!watch.Gone()) modal_ = false;
  return result;
}

// A refusal, caNone or an exception sets ModalResult back to mrNone, and the loop in ShowModal
// goes on. Release only posts a message, so ShowModal can still read the result after caFree.
void TForm::ModalCloseCheck() {
  try {
    TCloseAction action = caNone;
    if (CloseQuery()) {
      action = caHide;
      Fire(OnClose, this, action);
    }
    if (action == caNone) ModalResult = mrNone;
    if (action == caFree) Release();
  } catch (...) {
    ModalResult = mrNone;
    App->HandleException(this);
  }
}

void TForm::Close() {
  if (closing_) return;
  TControlWatch watch(this);
  struct TClosing {
    TClosing(TForm* form, bool& flag, TControlWatch& watch) : Flag(flag), Watch(watch) { flag = true; }
    // Clears the flag on every way out of Close, except when the form is gone and the flag with
    // it.
    ~TClosing() {
      if (!Watch.Gone()) Flag = false;
    }
    bool& Flag;
    TControlWatch& Watch;
  } closing(this, closing_, watch);

  if (!CloseQuery() || watch.Gone()) return;
  if (modal_) {
    // This ends the wait in ShowModal, where ModalCloseCheck asks CloseQuery again and fires
    // OnClose.
    ModalResult = mrCancel;
    return;
  }
  // By default a document with a minimize box is minimized and one without stays open; OnClose may
  // choose otherwise.
  TCloseAction action = formStyle_ != fsMDIChild ? caHide : borderIcons_ & biMinimize ? caMinimize : caNone;
  Fire(OnClose, this, action);
  if (watch.Gone() || action == caNone) return;
  // For the main form, every action but caNone ends the program.
  if (App->MainForm == this) {
    App->QuitPosted = true;
    PostQuitMessage(0);
  } else if (action == caHide) {
    Hide();
  } else if (action == caMinimize) {
    SetWindowState(wsMinimized);
  } else {
    Release();
  }
}

bool TForm::CloseQuery() {
  if (formStyle_ == fsMDIForm) {
    const TList<TForm*> forms = App->Forms;  // the answers may bring documents to the front
    for (TForm* form : forms) {
      // An earlier answer may have freed a form of the copied list, so it is looked up before it
      // is touched.
      if (App->Forms.Contains(form) && form->formStyle_ == fsMDIChild && !form->CloseQuery()) return false;
    }
  }
  bool canClose = true;
  Fire(OnCloseQuery, this, canClose);
  return canClose;
}

void TForm::Release() { PostMessage(GetHandle(), CM_RELEASE, 0, 0); }
