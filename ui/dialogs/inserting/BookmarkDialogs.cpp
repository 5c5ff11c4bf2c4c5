/*
 * Asks for bookmark names, lets the user choose an existing bookmark, and shows a popup for
 * jumping to one. Both ways of asking for a name run through AskName, whose prompt accepts only
 * what ValidateBookmarkName allows. For a name already taken, the old bookmark is previewed and
 * the user asked; a yes only accepts the name, and removing the old bookmark is left to the
 * caller. The chooser is modal and answers a name, while the popup stays open on its own, acts on
 * the document active at that moment, and releases itself.
 */
#include "ui/dialogs/inserting/BookmarkDialogs.h"
#include "editing/fields/Bookmarks.h"

#include "commands/CommandHost.h"
#include "editing/fields/BookmarkNames.h"
#include "formats/Document.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/ListBox.h"
#include "ui/framework/dialogs/StringPrompt.h"
#include "ui/framework/forms/PopupForms.h"

namespace {

constexpr const char* EmptyName = "Cette valeur ne peut pas être vide";

// The answer is false in all cases, so that a check can show its message and fail in one return.
bool Refuse(const std::string& fault) {
  Host().ShowMessageBox(fault, bkInformation, bbOk);
  return false;
}

bool ValidateBookmarkName(TDoc& doc, std::u16string name, const TField* renamed) {
  if (name.empty()) return Refuse(EmptyName);
  if (IsReservedBookmarkName(name)) {
    return Refuse(Quoted(ReservedBookmarkName) + " est un nom de signet réservé. Veuillez choisir un autre nom.");
  }
  // A name that would need changing is refused, not corrected silently.
  if (SanitizeBookmarkName(name)) {
    return Refuse(
        "Le nom d'un signet ne peut pas commencer par un chiffre, et il ne peut contenir que des lettres, des "
        "chiffres, "
        "et des tirets de soulignement.");
  }
  const TField* other = doc.FindBookmark(name);
  // A bookmark being renamed may keep its own name.
  if (!other || other == renamed) return true;
  // The old bookmark is marked and previewed before the question appears, so that the user sees
  // what would be lost.
  doc.LastBookmark = other->Code;  // the control board marks it
  Host().RequestUIUpdate();
  doc.StartPreview(doc.GetFieldRange(*other), true);
  doc.PreviewStep();
  const std::string question = "Le signet " + Quoted(name) +
                               " existe déjà.\rVoulez-vous supprimer au préalable le signet existant " + Quoted(name) +
                               " ?";
  const TModalResult answer = Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo);
  // The preview ends whatever the answer was.
  doc.CancelPreview();
  return answer == mrYes;
}

// A null renamed means a new bookmark; it decides the title and whether a taken name can be the
// bookmark's own.
bool AskName(TDoc& doc, std::u16string& name, const TField* renamed) {
  return PromptForString(
      name, {.Title = renamed ? "Renommer le signet" : "Nouveau signet",
             .Label = "&Nom du signet :",
             .MaxLength = MaxBookmarkNameLength,
             .Validate = [&](const std::u16string& typed) { return ValidateBookmarkName(doc, typed, renamed); },
             .HelpContext = htBookmarks});
}

class TBookmarkForm : public TQuestionForm {
 public:
  TBookmarkForm(TDoc& doc, std::u16string_view name) : TQuestionForm("Signets"), doc_(doc) {
    HelpContext = htBookmarks;
    Name->SetMaxLength(MaxBookmarkNameLength);
    Name->SetTextW(name);
    Name->OnChange = [this](TComponent*) { ScrollToTyped(); };
    // The arrow keys move through the list while the focus stays in the name field. Setting the
    // key to 0 keeps the field from acting on it too.
    Name->OnKeyDown = [this](TControl*, WORD& key, TShiftState) {
      if (key != VK_UP && key != VK_DOWN) return;
      // At the last of 5 rows, Down gives 5 and is held at 4. The inner max keeps the upper limit
      // from falling below 0 when the list is empty.
      list_->SetItemIndex(std::clamp(list_->GetItemIndex() + (std::exchange(key, 0) == VK_UP ? -1 : 1), 0,
                                     std::max(0, list_->Items.Count() - 1)));
      TakeChosen();
    };
    list_->SetSize(ScaleDialogUnit(290), ScaleDialogUnit(180));
    list_->OnClick = [this](TComponent*) { TakeChosen(); };
    list_->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbOk]->Click(); };
    const bool sorted = GeneralOptions.Flags & gfSortBookmarks;
    TRadioButton *byName = AddChoice("N&om", sorted), *byPlace = AddChoice("&Position", !sorted);
    Arrange(InColumn({Label("&Nom du signet :"), Name, list_, InRow({Label("Trier par :"), byName, byPlace})}));
    // Both buttons share this handler, and the sender tells the order. The chosen bookmark is
    // found again by name, since its row may change.
    byName->OnClick = byPlace->OnClick = [this, byName](TComponent* sender) {
      GeneralOptions.Flags =
          (GeneralOptions.Flags & ~uint32_t{gfSortBookmarks}) | (sender == byName ? uint32_t{gfSortBookmarks} : 0);
      Fill(list_->GetSelectedTextW());
    };
    Fill(name);
    // A given name stays in the field even if the list doesn't have it; without one, the first row
    // is taken.
    if (name.empty()) TakeChosen();
    SetActiveControl(Name);
  }

  // ShowBookmarkChooser relies on this: after OK the name in the field belongs to an existing
  // bookmark.
  bool ValidateFields() override {
    const std::u16string name = Name->GetTextW();
    Name->SetFocus();
    return name.empty() ? Refuse(EmptyName)
                        : doc_.FindBookmark(name) || Refuse("Le signet " + Quoted(name) + " n'existe pas.");
  }

  TEdit* const Name = new TEdit(this);

 private:
  void Fill(std::u16string_view chosen) {
    list_->Items.Clear();
    for (const std::u16string& name : GetBookmarkNames(doc_)) list_->Items.AddW(name);
    // With no bookmarks there is nothing to confirm. A chosen name that isn't found selects the
    // first row.
    DlgButtons->Row[dbOk]->SetEnabled(list_->Items.Count() > 0);
    if (list_->Items.Count() > 0) list_->SetItemIndex(std::max(0, list_->Items.IndexOfW(chosen)));
  }
  void TakeChosen() {
    // Setting the text runs the field's OnChange; the flag keeps ScrollToTyped from moving the
    // list under the user's click.
    const TValueScope taking(taking_, true);
    Name->SetTextW(list_->GetSelectedTextW());
  }
  // Scrolls to the first name that begins with the typed text, without selecting it. Names shorter
  // than that are compared whole.
  void ScrollToTyped() {
    const std::u16string typed = Name->GetTextW();
    for (int i = 0; i < list_->Items.Count() && !taking_; i++) {
      if (!CompareTextW(list_->Items.GetW(i).substr(0, typed.size()), typed)) return list_->SetTopIndex(i);
    }
  }

  TDoc& doc_;
  TListBox* const list_ = new TListBox(this);
  bool taking_ = false;
};

// A click or Enter chooses; anything else closes it.
class TBookmarkBrowser : public TPopupStayOnTopForm {
 public:
  explicit TBookmarkBrowser(TDoc& doc) : TPopupStayOnTopForm(App->MainForm) {
    constexpr int mostRows = 15;
    auto* list = CreateControl<TListBox>(this);
    for (const std::u16string& name : GetBookmarkNames(doc)) list->Items.AddW(name);
    list->SetItemIndex(0);
    list->SetAlign(alClient);
    // Enter is turned into a double click, and so is a click below, so one handler serves all
    // three.
    list->ShowClippedHints = list->EnterIsDblClick = true;
    list->OnDblClick = [this, list](TComponent*) {
      // The popup stays open while documents change, so the active one is asked for now; the names
      // are still those of the document it was opened for.
      if (TDoc* active = CommandHost.ActiveDocument()) GoToBookmark(*active, list->GetSelectedTextW(), true);
      Leave();
    };
    list->OnMouseUp = [list](TControl*, TMouseButton, TShiftState, int x, int y) {
      // A click below the last row hits no item and does nothing.
      if (list->ItemAtPos({x, y}) >= 0) list->DblClick();
    };
    SetActiveControl(list);
    POINT mouse;
    GetCursorPos(&mouse);
    // High enough for the rows there are, up to 15: with 40 bookmarks the list scrolls.
    RECT bounds{0, 0, ScaleDialogUnit(260),
                std::min(mostRows, list->Items.Count()) * list->GetItemHeight() + ScaleDialogUnit(8)};
    OffsetRect(&bounds, mouse.x, mouse.y + ScaleDialogUnit(12));
    // Near the edge of the screen the window is moved back into the work area.
    MoveInto(bounds, GetWorkArea());
    SetBoundsRect(bounds);
  }

 protected:
  void Dispatch(TWndMessage& message) override {
    if (message.Msg == CM_DIALOG_KEY && message.Key() == VK_ESCAPE) return Leave();
    TPopupStayOnTopForm::Dispatch(message);
  }

 private:
  // Release comes last, as nothing may use the form after it.
  void Leave() {
    Hide();
    if (App->MainForm) App->MainForm->SetFocus();
    Release();
  }
};

}  // namespace

bool AskBookmarkName(TDoc& doc, std::u16string& name) { return AskName(doc, name, nullptr); }
// Passing the bookmark lets its present name be confirmed without the question about a taken name.
bool AskNewBookmarkName(TDoc& doc, const TField& bookmark, std::u16string& name) {
  return AskName(doc, name, &bookmark);
}

bool ShowBookmarkChooser(TDoc& doc, std::u16string& name) {
  TBookmarkForm form(doc, name);
  if (form.ShowModal() != mrOk) return false;
  // Answers the name as the document has it, not as it was typed.
  name = doc.FindBookmark(form.Name->GetTextW())->Code;
  return true;
}

// The form isn't kept or deleted here: Leave releases it.
void ShowBookmarks(TDoc& doc) { (new TBookmarkBrowser(doc))->Show(); }
