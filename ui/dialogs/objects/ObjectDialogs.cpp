/*
 * Hands the dialogs for tables, pictures, horizontal rules and templates to the command host as
 * hooks, and holds the form that asks for a template. The form starts with the caller's values,
 * and ValidateFields keeps it open until the file named exists. AskApplyTemplate writes the
 * answers back after OK alone, so Cancel leaves the caller's values as they were. The hooks are
 * set when InstallObjectDialogs runs.
 */
#include "ui/dialogs/objects/ObjectDialogs.h"

#include "commands/CommandHost.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "platform/Files.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

class TApplyTemplateForm : public TQuestionForm {
 public:
  TApplyTemplateForm(std::u16string_view fileName, bool styles, bool pageSetup) : TQuestionForm("Appliquer un modèle") {
    HelpContext = htTemplates;
    File->SetWidth(ScaleDialogUnit(320));
    File->SetTextW(fileName);
    Styles = AddCheck("Les &styles, qui remplacent ceux du même nom", styles);
    PageSetup = AddCheck("La mise en &page : papier, orientation et marges", pageSetup);
    TButton* browse = AddButton("P&arcourir...", [this] { Browse(); });
    Arrange(InColumn(
        {InRow({Label("&Modèle :"), File, browse}), InGroup("Reprendre du modèle", InColumn({Styles, PageSetup}))}));
  }

  bool ValidateFields() override {
    if (GetFileInfo(File->GetTextW()).Exists) return true;
    File->SetFocus();
    ShowWarning("Choisissez le fichier du modèle à appliquer.");
    return false;
  }

  TEdit* const File = new TEdit(this);
  TCheckBox *Styles, *PageSetup;

 private:
  void Browse() {
    // The hook may be unset; the button then does nothing.
    if (!CommandHost.AskFiles) return;
    // Each file answered replaces the one before, so the last stands, and an empty answer leaves
    // the field alone.
    for (const std::u16string& file : CommandHost.AskFiles(fqTemplate)) File->SetTextW(file);
  }
};

}  // namespace

bool AskApplyTemplate(std::u16string& fileName, bool& styles, bool& pageSetup) {
  TApplyTemplateForm form(fileName, styles, pageSetup);
  if (form.ShowModal() != mrOk) return false;
  fileName = form.File->GetTextW();
  styles = form.Styles->GetChecked();
  pageSetup = form.PageSetup->GetChecked();
  return true;
}

void InstallObjectDialogs() {
  CommandHost.AskNewTable = AskNewTable;
  CommandHost.AskTableToText = AskTableToText;
  CommandHost.AskSplitCells = AskSplitCells;
  CommandHost.AskInsertCells = AskInsertCells;
  CommandHost.AskDeleteCells = AskDeleteCells;
  CommandHost.EditTableProps = EditTableProps;
  CommandHost.EditPictures = ExecutePictureFormatDialog;
  CommandHost.EditHorizRule = ExecuteHorizRuleDialog;
  CommandHost.AskApplyTemplate = AskApplyTemplate;
}
