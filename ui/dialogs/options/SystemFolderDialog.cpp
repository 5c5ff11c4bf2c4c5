/*
 * Shows a modal form asking whether the files of the present folder are ignored, copied or moved,
 * and whether files of the same name may be overwritten. The caller's two values fill the form and
 * are written back after OK alone, so giving up leaves them untouched.
 */
#include "ui/dialogs/options/SystemFolderDialog.h"

#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"

namespace {

class TChangeSysFolderFrm : public TQuestionForm {
 public:
  TChangeSysFolderFrm(std::string_view caption, TFolderChange mode, bool overwrite) : TQuestionForm(caption) {
    HelpContext = htUserFolder;
    Overwrite->SetChecked(overwrite);
    Arrange(InColumn({AddText("Vous changez l'emplacement de l'un des dossiers système de Veltrano.\r\rLes fichiers se "
                              "trouvant dans l'actuel dossier peuvent être soit ignorés, soit copiés, soit déplacés "
                              "dans le nouveau dossier. Veuillez préciser ce que doit faire Veltrano :",
                              400),
                      modes_[fcIgnore], modes_[fcCopy], modes_[fcMove], Overwrite}));
    modes_[mode]->SetChecked(true);
    // With fcIgnore nothing is transferred, so the overwrite box is disabled, though its tick
    // stays readable. The direct call below sets this state before the first click.
    const auto update = [this](TComponent*) { Overwrite->SetEnabled(GetMode() != fcIgnore); };
    for (TRadioButton* choice : modes_) choice->OnClick = update;
    update(this);
  }

  TFolderChange GetMode() const {
    return modes_[fcMove]->GetChecked() ? fcMove : modes_[fcCopy]->GetChecked() ? fcCopy : fcIgnore;
  }
  TCheckBox* const Overwrite = AddCheck("Écra&ser les fichiers de même nom si nécessaire");

 private:
  // The constructor indexes this array with a TFolderChange, so the order of the buttons must
  // follow the values of that enumeration.
  TRadioButton* const modes_[3] = {AddChoice("&Ignorer les fichiers de l'actuel dossier"),
                                   AddChoice("&Copier les fichiers dans le nouveau dossier"),
                                   AddChoice("&Déplacer les fichiers dans le nouveau dossier")};
};

}  // namespace

bool AskSystemFolderChange(TFolderChange& mode, bool& overwrite, std::string_view caption) {
  TChangeSysFolderFrm form(caption, mode, overwrite);
  if (form.ShowModal() != mrOk) return false;
  mode = form.GetMode();
  overwrite = form.Overwrite->GetChecked();
  return true;
}
