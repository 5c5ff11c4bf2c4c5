/*
 * Goes to a page, section, bookmark or line, given outright or as a count from the caret. The OK
 * button and both step buttons end in Go, which lets GoTo move and word the answer, then has
 * StepAside uncover the place and shows the answer as the remark. A change of kind has to pass
 * through SelectKind, which renews the prompt and empties the target. Refresh keeps the bookmark
 * names current and hides the dialog when no document can be worked on.
 */
#include "ui/dialogs/finding/GoToForm.h"
#include "editing/fields/Bookmarks.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/navigation/Browsing.h"
#include "editing/fields/BookmarkNames.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ValueCommandIds.h"
#include "ui/dialogs/finding/StepAside.h"

namespace {

// In the order of TGoToKind, whose values index this table and the list box filled from it. Unit
// is empty for bookmarks because GoTo answers for them before it needs one.
constexpr struct {
  const char *Name, *Prompt, *Unit;
} Kinds[] = {{"Page", "&Numéro de page :", "page"},
             {"Section", "&Numéro de section :", "section"},
             {"Signet", "&Nom du signet :", ""},
             {"Ligne", "&Numéro de ligne :", "ligne"}};

constexpr const char* Advice = "Un nombre précédé de + ou de - se compte à partir de l'emplacement actuel.";

std::string GoToBookmark(TDoc& doc, const std::u16string& name) {
  // These two are steps; "+3" is looked up as a bookmark's name.
  if (name != u"+1" && name != u"-1") {
    return GoToBookmark(doc, name, true) ? "" : "Le signet \"" + WideToUtf8(name) + "\" est introuvable.";
  }
  GoToNextBookmark(doc, name == u"+1");
  return doc.Bookmarks.IsEmpty() ? "Il n'y a aucun signet dans ce document." : "";
}

}  // namespace

// The section prompt, the longest of the four, is in place while Arrange runs; the closing
// SelectKind puts the page prompt there.
TGoToForm::TGoToForm()
    : TFloatingNonModalForm("Atteindre"), prompt_(Label(Kinds[gkSection].Prompt)), remark_(new TNonDlgLabel(this)) {
  HelpContext = htGoTo;
  DlgButtons->Buttons |= 1 << dbOk;
  DlgButtons->OkCaption = "&Atteindre";
  for (const auto& kind : Kinds) kinds_->Items.Add(kind.Name);
  kinds_->SetSize(ScaleDialogUnit(110), ScaleDialogUnit(110));
  kinds_->OnClick = [this](TComponent*) { SelectKind(GetKind()); };
  target_->SetWidth(ScaleDialogUnit(260));
  remark_->SetAutoSize(false);
  remark_->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(38));
  const auto stepper = [&](std::string_view caption, const char16_t* step) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    button->SetSize(ScaleDialogUnit(126), DlgButtons->ButtonHeight);
    button->OnClick = [this, step](TComponent*) { Go(step); };
    return button;
  };
  Arrange(InRow(
      {InColumn({Label("&Objet :"), kinds_}),
       InColumn({prompt_, target_, remark_, InRow({stepper("&Précédent", u"-1"), stepper("&Suivant", u"+1")})})}));
  SelectKind(gkPage);
}

void TGoToForm::Open() {
  TDoc& doc = *GetCommandTargetDoc();
  doc.LeaveHeaderFooter();
  SelectKind(GetKind() == gkPage && doc.IsDraft() ? gkLine : GetKind());
  ShowPlaced(*target_);
  // If the dialog was hidden, the Refresh inside SelectKind returned at once, so the names are
  // fetched again now that it shows.
  Refresh();
}

void TGoToForm::SelectKind(TGoToKind kind) {
  kinds_->SetItemIndex(kind);
  prompt_->SetCaption(Kinds[kind].Prompt);
  remark_->Font.SetColor(Look().GrayText);
  remark_->SetCaption(kind == gkBookmark ? "" : Advice);
  target_->SetTextW(u"");
  Refresh();
}

void TGoToForm::Refresh() {
  if (!GetVisible()) return;
  TDoc* doc = GetCommandTargetDoc();
  if (!doc || doc->EditedField) return Hide();
  const std::vector<std::u16string> names = GetKind() == gkBookmark ? GetBookmarkNames(*doc) : decltype(names_)();
  // names_ takes the new list and the old one is compared: without a change the drop-down is left
  // alone. Otherwise the typed text is put back after the refill.
  if (std::exchange(names_, names) == names) return;
  const std::u16string typed = target_->GetTextW();
  target_->Items.Clear();
  for (const std::u16string& name : names) target_->Items.AddW(name);
  target_->SetTextW(typed);
}

std::string TGoToForm::GoTo(TDoc& doc, std::u16string target) {
  const TGoToKind kind = GetKind();
  TrimSpacesW(target);
  if (target.empty()) target = u"+1";
  doc.CancelPreview();
  if (kind == gkBookmark) return GoToBookmark(doc, target);
  if (kind == gkPage && doc.IsDraft()) return "Ce mode d'affichage n'a pas de pages.";

  const int sign = target[0] == u'+' ? 1 : target[0] == u'-' ? -1 : 0;
  const std::u16string digits = target.substr(sign != 0);
  if (digits.empty() || digits.find_first_not_of(u"0123456789") != digits.npos)
    return "Le nombre spécifié n'est pas valide.";
  constexpr int beyondAll = 99'999'999;
  // Nine digits fit in an int, and the cap keeps the sum below from overflowing: 999999999 becomes
  // 99999999.
  int wanted = std::min(StrToIntDefW(digits.substr(0, 9), 0), beyondAll);
  doc.LocatePos(doc.Caret);
  const int here = kind == gkPage ? doc.Caret.Page : kind == gkSection ? GetCaretSection(doc) : GetCaretLine(doc);
  // Positions count from 0, typed numbers from 1: "12" gives 11, "+3" on the fifth page gives 4 +
  // 3 = 7, the eighth page, and "0" gives -1, before the start.
  wanted = sign ? here + sign * wanted : wanted - 1;
  const int reached = kind == gkPage      ? GoToPage(doc, wanted)
                      : kind == gkSection ? GoToSection(doc, wanted)
                                          : GoToLine(doc, wanted);
  if (reached == wanted) return "";
  if (wanted < 0) return std::string("Le document commence à la ") + Kinds[kind].Unit + " 1.";
  return std::string("Le document s'arrête à la ") + Kinds[kind].Unit + " " + std::to_string(reached + 1) + ".";
}

void TGoToForm::Go(std::u16string target) {
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return;
  const std::string remark = GoTo(*doc, std::move(target));
  // This follows GoTo because the caret's new place is the one to uncover.
  if (GetVisible()) StepAside(*this, *doc);
  remark_->Font.SetColor(Look().Text);
  remark_->SetCaption(remark);
  target_->SelectAll();
  Host().RequestUIUpdate();
}

void TGoToForm::DlgButtonClick(TComponent* sender, int button) {
  if (button == dbOk)
    Go(target_->GetTextW());
  else
    TFloatingNonModalForm::DlgButtonClick(sender, button);
}

void AddGoToCommands() {
  static const TCommand commands[] = {
      {{cmGoTo}, NeedsText, [](const TCommandCall&) { TGoToForm::Get().Open(); }},
      {{cmGoToKind},
       NeedsText,
       [](const TCommandCall& call) {
         // The parameter is clamped, so 9 becomes 3, gkLine. The kind is set before Open, which
         // turns pages into lines in a draft view.
         TGoToForm::Get().SelectKind(TGoToKind(std::clamp<int>(call.Param.Value, gkPage, gkLine)));
         TGoToForm::Get().Open();
       }},
  };
  AddCommands(commands);
}
