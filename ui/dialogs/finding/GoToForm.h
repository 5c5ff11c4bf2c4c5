// The dialog that goes to a page, a section, a bookmark or a line. It stays open beside the text.
#pragma once

#include "ui/dialogs/OnlyForm.h"
#include "ui/framework/forms/PopupForms.h"

class TDoc;

enum TGoToKind : int { gkPage, gkSection, gkBookmark, gkLine };

class TGoToForm : public TFloatingNonModalForm, public TOnlyForm<TGoToForm> {
 public:
  TGoToForm();
  void Open();
  void SelectKind(TGoToKind kind);
  TGoToKind GetKind() const { return TGoToKind(kinds_->GetItemIndex()); }
  void Refresh();  // with the interface
  // A number, "+3" or "-3", or a bookmark's name; nothing for the next one. Answers what the user is told about it.
  std::string GoTo(TDoc& doc, std::u16string target);

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;

 private:
  void Go(std::u16string target);

  TListBox* const kinds_ = new TListBox(this);
  TComboBox* const target_ = new TComboBox(this);
  TLabel *prompt_, *remark_;
  std::vector<std::u16string> names_;  // in the list of target_
};

void AddGoToCommands();
