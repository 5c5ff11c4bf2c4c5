/*
 * Builds three modal dialogs: a choice among the open documents, the checkboxes for the status bar
 * panels, and the writing target. Each form fills its controls from the current state in its
 * constructor and stores nothing itself; the code that shows it reads the controls after mrOk, so
 * cancelling changes nothing. InstallWindowDialogs connects the first two to the rest of the
 * program, through the ChooseOpenDocument hook and the command table, while EditWritingTarget is
 * called directly with a document.
 */
#include "ui/dialogs/windows/WindowDialogs.h"

#include "commands/CommandTable.h"
#include "commands/documents/WindowCommands.h"
#include "document/layout/Statistics.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/ShellTexts.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/framework/controls/ListBox.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// --- One of the open documents

class TChooseDocumentForm : public TStdDlgForm {
 public:
  TChooseDocumentForm(std::string_view title, const TDoc* leftOut) {
    HelpContext = htWindows;
    SetCaption(title);
    list_->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(200));
    list_->ShowClippedHints = true;
    list_->OnDblClick = [this](TComponent*) { ModalResult = mrOk; };
    Arrange(InColumn({Label("&Documents ouverts :"), TLayout(list_).Growing()}));
    for (TDoc* doc : CommandHost.Documents()) {
      if (doc == leftOut) continue;
      // Rows and docs_ grow in step, and the left-out document enters neither, so a row's index is
      // also the index in docs_.
      docs_.Add(doc);
      const std::u16string folder = doc->StateFlags[sfUntitled] ? u"" : u"   (" + ExtractFilePath(doc->FileName) + u")";
      list_->Items.AddW(ExtractFileName(doc->FileName) + folder);
    }
    // IndexOf gives -1 when the target document is the one left out; the first row is then
    // selected.
    list_->SetItemIndex(std::max(0, docs_.IndexOf(GetCommandTargetDoc())));
    SetActiveControl(list_);
  }
  TDoc* GetChosen() const { return list_->GetItemIndex() < 0 ? nullptr : docs_[list_->GetItemIndex()]; }

 private:
  TListBox* const list_ = new TListBox(this);
  TList<TDoc*> docs_;
};

// --- The panels of the status bar

class TCustomizeStatusBar : public TStdDlgForm {
 public:
  TCustomizeStatusBar() {
    HelpContext = htStatusBar;
    constexpr int firstOfView = 14, firstCount = 7;
    SetCaption("Barre d'état");
    std::vector<TLayout> groups[3];
    for (int panel = 0; panel < std::ssize(StatusPanelNames); panel++) {
      auto* box = new TCheckBox(this);
      box->SetCaption(StatusPanelNames[panel]);
      box->SetChecked(ViewOptions.SBarPanels3 & 1u << panel);
      boxes_.push_back(box);
      // The two comparisons add up to the group's index: panel 6 gives 0, panel 7 gives 1, panel
      // 14 gives 2.
      groups[(panel >= firstCount) + (panel >= firstOfView)].push_back(box);
    }
    Arrange(InRow({InGroup("État", InColumn(groups[0])), InGroup("Statistiques", InColumn(groups[1])),
                   InGroup("Affichage", InColumn(groups[2]))}));
  }
  // Bit i stands for box i, in the order of StatusPanelNames; with only boxes 0 and 3 checked the
  // result is 9. Bits beyond the last name come back as zero.
  uint32_t GetPanels() const {
    uint32_t panels = 0;
    for (size_t i = 0; i < boxes_.size(); i++) panels |= uint32_t{boxes_[i]->GetChecked()} << i;
    return panels;
  }

 private:
  std::vector<TCheckBox*> boxes_;
};

void CustomizeStatusBar(const TCommandCall&) {
  TCustomizeStatusBar form;
  if (form.ShowModal() == mrOk) ViewOptions.SBarPanels3 = form.GetPanels();
}

// --- The writing target

class TTargetForm : public TStdDlgForm {
 public:
  explicit TTargetForm(const TWritingTarget& target) {
    HelpContext = htWritingTarget;
    // A value of zero means that the document has no target; the fields then offer the last
    // choices instead.
    const bool set = target.Value > 0;
    SetCaption("Objectif d'écriture");
    Wanted->SetCaption("&Nombre de mots ou de caractères que vous voulez\rajouter à ce document :");
    Wanted->SetChecked(set);
    Wanted->OnClick = [this](TComponent*) { EnableFields(); };
    Number->SetSepDigits(0);
    Number->Min = 10;
    Number->Max = 1'000'000;
    Number->SetValue(set ? target.Value : LastChoices.WritingTarget);
    Unit->SetStyle(csDropDownList);
    Unit->SetWidth(ScaleDialogUnit(200));
    for (const char* unit : {"caractères (sans les espaces)", "caractères (avec les espaces)", "mots"}) {
      Unit->Items.Add(unit);
    }
    Unit->SetItemIndex(std::clamp<int>(set ? target.Kind : LastChoices.WritingTargetType, 0, 2));
    Arrange(
        InColumn({Wanted, InRow({Number, Unit}),
                  Label("La zone dédiée de la barre d'état montrera la progression\rvers l'objectif d'écriture.")}));
    // The box got its state before OnClick was assigned, so the fields are matched to it here.
    EnableFields();
  }
  // Without a target the number doesn't matter, so its check can't keep the dialog open.
  bool ValidateFields() override { return !Wanted->GetChecked() || TStdDlgForm::ValidateFields(); }

  TCheckBox* const Wanted = new TCheckBox(this);
  TUpDownEdit* const Number = new TUpDownEdit(this);
  TComboBox* const Unit = new TComboBox(this);

 private:
  void EnableFields() {
    Number->SetEnabled(Wanted->GetChecked());
    Unit->SetEnabled(Wanted->GetChecked());
  }
};

}  // namespace

void EditWritingTarget(TDoc& doc) {
  TWritingTarget& target = doc.WritingTarget;
  TTargetForm form(target);
  if (form.ShowModal() != mrOk) return;
  Host().RequestUIUpdate();
  if (!form.Wanted->GetChecked()) {
    target = {};
    return;
  }
  const int unit = form.Unit->GetItemIndex();
  // The count from which progress starts is taken only for a new target or another unit. Raising
  // 500 words to 800 keeps the old Relation. This must come before the assignments below, which
  // overwrite the old Value and Kind that it compares.
  if (target.Value <= 0 || target.Kind != unit) {
    target.Relation = CountInUnit(CountRange(doc, GetTextAndNotesRange(doc)), unit);
  }
  target.Value = LastChoices.WritingTarget = form.Number->GetValue();
  target.Kind = LastChoices.WritingTargetType = static_cast<uint8_t>(unit);
}

void InstallWindowDialogs() {
  // Null means either that the dialog was cancelled or that no row was selected.
  ChooseOpenDocument = [](std::string_view title, const TDoc* leftOut) {
    TChooseDocumentForm form(title, leftOut);
    return form.ShowModal() == mrOk ? form.GetChosen() : nullptr;
  };
  static const TCommand commands[] = {{{cmCustomizeStatusBar}, Always, CustomizeStatusBar}};
  AddCommands(commands);
}
