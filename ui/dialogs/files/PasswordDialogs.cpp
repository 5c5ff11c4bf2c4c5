// The passwords of encrypted documents: typed once to open one, twice to save one.
#include "formats/DocFiles.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Holds what both password forms share: the file's name, the first field and the check that it
// isn't empty. It arranges nothing itself; each derived form places these controls among its own.
class TPasswordForm : public TStdDlgForm {
 public:
  explicit TPasswordForm(std::u16string_view fileName) : Name(new TLabel(this)) {
    HelpContext = htEncryption;
    SetCaption("Mot de passe");
    // An ampersand in a file name would otherwise be taken as the mark of an access key.
    Name->SetCaption(EscapeCaption(WideToUtf8(ExtractFileName(fileName))));
  }
  std::string GetPassword() const { return WideToUtf8(Password->GetTextW()); }

  bool ValidateFields() override {
    if (Password->GetTextW().empty()) return Refuse("Tapez un mot de passe.");
    return TStdDlgForm::ValidateFields();
  }

 protected:
  TEdit* AddField() {
    auto* field = new TEdit(this);
    field->SetPasswordChar(u'\u2022');
    field->SetWidth(ScaleDialogUnit(260));
    return field;
  }
  // Answers false, so that a check can warn, put the user back in the first field and fail in one
  // expression.
  bool Refuse(std::string_view why) {
    ShowWarning(why);
    Password->SetFocus();
    return false;
  }

  TLabel* const Name;
  TEdit* const Password = AddField();
};

class TOpeningPasswordForm : public TPasswordForm {
 public:
  explicit TOpeningPasswordForm(std::u16string_view fileName) : TPasswordForm(fileName) {
    ForAll->SetCaption("Essayer d'ouvrir &tous les documents\rcryptés avec ce mot de passe.");
    // Starts with the answer given last time, which AskOpeningPassword stores.
    ForAll->SetChecked(LoadSaveOptions.ReuseEncPass != 0);
    Arrange(InColumn({Name, Label("&Mot de passe du document :"), Password, ForAll}));
    SetActiveControl(Password);
  }
  TCheckBox* const ForAll = new TCheckBox(this);
};

class TSavingPasswordForm : public TPasswordForm {
 public:
  explicit TSavingPasswordForm(std::u16string_view fileName) : TPasswordForm(fileName) {
    auto* warning = new TNonDlgLabel(this);
    warning->SetAutoSize(false);
    warning->SetCaption("Sans ce mot de passe, personne ne pourra plus ouvrir le document. Ne l'oubliez pas.");
    warning->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(34));
    Arrange(InColumn({Name, Label("&Mot de passe :"), Password, Label("&Confirmation :"), again_, warning}));
    SetActiveControl(Password);
  }
  bool ValidateFields() override {
    if (!TPasswordForm::ValidateFields()) return false;
    // Reached only with a password typed, so two empty fields don't pass as equal. After a
    // mismatch the focus goes to the first field, not to the confirmation.
    return again_->GetTextW() == Password->GetTextW() || Refuse("Les deux mots de passe sont différents.");
  }

 private:
  TEdit* const again_ = AddField();
};

}  // namespace

// After a cancel, the password and the stored choices are left as they were.
bool AskOpeningPassword(std::u16string_view fileName, std::string& password) {
  TOpeningPasswordForm form(fileName);
  if (form.ShowModal() != mrOk) return false;
  password = form.GetPassword();
  const bool forAll = form.ForAll->GetChecked();
  LoadSaveOptions.ReuseEncPass = forAll;
  // Kept in encrypted form for the documents opened next. With the box unchecked, a password
  // remembered earlier is dropped.
  KnownPasswords.ForAll = forAll ? EncryptString(password) : std::string();
  return true;
}

// Unlike the question on opening, this one remembers nothing; the password goes only to the
// caller.
bool AskSavingPassword(std::u16string_view fileName, std::string& password) {
  TSavingPasswordForm form(fileName);
  if (form.ShowModal() != mrOk) return false;
  password = form.GetPassword();
  return true;
}

// Asks only when the source is in the encrypted format; other documents pass at once. Any answer
// but yes counts as a refusal, and the caller must then not write the file.
bool MayStoreInClear(const TDocFiles& source, std::u16string_view fileName) {
  if (source.Format != dfCOD) return true;
  const std::string question = "Le fichier " + Quoted(ExtractFileName(fileName)) +
                               " contiendra des données en clair provenant d'un document crypté. Voulez-vous laisser "
                               "ces données à la disposition de tous ceux qui ont accès à ce fichier ?";
  return Host().ShowMessageBox(question, bkWarning, bbYes | bbNo) == mrYes;
}
