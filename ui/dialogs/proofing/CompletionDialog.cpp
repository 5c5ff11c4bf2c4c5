// The typing assistance: its options, and the words that it offers.
#include "commands/CommandTable.h"
#include "editing/text/Languages.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "proofing/Completion.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/WordListEditor.h"

namespace {

void Tell(const std::string& text) { Host().ShowMessageBox(text, bkInformation, bbOk); }

bool CheckAvailable(int32_t language) {
  if (GetSpellcheckManager().HasChecker(language)) return true;
  const std::string name = "\"" + GetLanguageName(language) + "\"";
  Tell("L'assistance dactylographique n'est pas disponible pour " +
       (language == NoProofing
            ? "les fragments de texte marqués du code de langue " + name + "."
            : "la langue " + name +
                  " parce qu'aucun vérificateur orthographique n'est installé pour cette langue. Veuillez, s'il vous "
                  "plaît, installer en premier un vérificateur orthographique pour la langue " +
                  name + "."));
  return false;
}

bool SwitchCheckingOn() {
  if (GeneralOptions.SCFlags & scCheckWhileTyping) return true;
  const char* question =
      "La fonction d'assistance dactylographique nécessite que l'option \"Vérifier l'orthographe pendant la frappe\" "
      "(Outils | Options > Orthographe) soit active.\r\rVoulez-vous activer l'option \"Vérifier l'orthographe pendant "
      "la "
      "frappe\" ?";
  if (Host().ShowOptionalMessageBox(omCompletionNeedsSpelling, question, bkConfirmation, bbYes | bbNo) != mrYes)
    return false;
  GeneralOptions.SCFlags |= scCheckWhileTyping;
  GetSpellcheckManager().InvalidateResults();
  return true;
}

void EditCompletionList(const TCommandCall& call) {
  const int32_t language = GetCaretLanguage(call.Doc());
  if (!CheckAvailable(language)) return;
  TTypedWords& words = GetCompletionManager().GetWords(language);
  TQuestionForm form("Assistance dactylographique - " + GetLanguageName(language));
  form.HelpContext = htWordCompletion;
  TWordListEditor editor(form, words.List());
  editor.Field->SetMaxLength(LongestCompletion);
  TCheckBox* enable = form.AddCheck("&Activer l'assistance dactylographique", EditOptions.Flags & eoWordCompletion);
  TCheckBox* collect = form.AddCheck("&Recueillir les mots dactylographiés", words.Collects);
  TCheckBox* exclude = form.AddCheck("Exclure les documents &cryptés", EditOptions.Flags & eoSkipEncryptedDocs);
  TUpDownEdit* longer = form.AddNumber(EditOptions.WordCompletion_SuggAddedLength, 1, 20);
  longer->SetWidth(ScaleDialogUnit(44));
  for (TCheckBox* box : {enable, collect}) {
    box->Font.SetStyle(fsBold);
    box->AdjustSize();
  }
  const auto update = [&](TComponent* sender) {
    if (sender == enable && enable->GetChecked() && !SwitchCheckingOn()) enable->SetChecked(false);
    collect->SetEnabled(enable->GetChecked());
    longer->SetEnabled(enable->GetChecked());
    exclude->SetEnabled(enable->GetChecked() && collect->GetChecked());
  };
  enable->OnClick = collect->OnClick = update;
  update(nullptr);
  form.Arrange(InColumn({enable, editor.Layout("&Mots et expressions dactylographiés :"), collect,
                         InRow({form.Label("    "), exclude}),
                         InRow({form.Label("Les suggestions doivent être plus &longues que le mot tapé d'au moins"),
                                longer, form.Label("caractère(s)")})}));
  form.SetActiveControl(editor.Field);
  if (form.ShowModal() != mrOk) return;

  EditOptions.Flags &= ~uint32_t{eoWordCompletion} & ~uint32_t{eoSkipEncryptedDocs | eoCompletionSuspended};
  if (enable->GetChecked()) EditOptions.Flags |= eoWordCompletion;
  if (exclude->GetChecked()) EditOptions.Flags |= eoSkipEncryptedDocs;
  EditOptions.WordCompletion_SuggAddedLength = longer->GetValue();
  words.Collects = collect->GetChecked();
  words.Assign(editor.Words());
  words.Save();
}

TDisabledReason CanAddSelection(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsText(call); reason != Enabled) return reason;
  if (!call.Doc().HasSelection()) return drNoSelection;
  return call.Doc().GetCommonCharFormat(call.Doc().Selection)[cpLanguage] == Unset
             ? "la sélection contient des fragments associés à des langues différentes"
             : Enabled;
}

void AddSelection(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const int32_t language = GetCaretLanguage(doc);
  if (!CheckAvailable(language)) return;
  for (int i = doc.Selection.Count(); i-- > 0;) {
    if (AddToWordCompletion(language, doc.GetRangeText(doc.Selection[i], stPlain))) continue;
    Tell(
        "La chaîne de caractères que vous voulez ajouter à l'assistance dactylographique est trop longue. Le maximum "
        "autorisé est de " +
        std::to_string(LongestCompletion) + " caractères.");
    break;
  }
  GetCompletionManager().GetWords(language).Save();
}

}  // namespace

void AddCompletionCommands() {
  static const TCommand commands[] = {
      {{cmWordCompletion}, NeedsText, EditCompletionList},
      {{cmAddToWordCompletion}, CanAddSelection, AddSelection},
  };
  AddCommands(commands);
}
