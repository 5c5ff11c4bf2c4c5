/*
 * Asks for the key of a single thing, such as a style, and hands it to the caller without
 * assigning it. Pressing a key, picking a free one or clearing the field all lead to the field's
 * OnChange, which shows the first obstacle found and disables OK while there is one. A key that is
 * in use is thus refused here, not taken from its owner.
 */
#include "ui/dialogs/keys/OwnKeyDialog.h"

#include "commands/CommandTable.h"
#include "commands/formatting/FormatPalette.h"
#include "commands/keys/KeyOwners.h"
#include "foundation/text/Encoding.h"
#include "platform/Keys.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/keys/HotKeyDialogs.h"
#include "ui/framework/controls/HotKeyField.h"

namespace {

// Why it can't be given; empty when it can.
std::string FindObstacle(TKeyWord key, const TStyleList* styles) {
  const THotKeyManager& keys = GetHotKeyManager();
  const auto taken = [](const char* by, const std::string& name) {
    return "Déjà pris par " + (by + (" \"" + name)) + "\".";
  };
  // Bits 8 to 15 hold the virtual key code.
  const unsigned code = key >> 8 & 0xFF;
  if (!IsUsableHotKey(key) || keys.IsChordPrefix(key)) return "Ce raccourci est réservé.";
  // Shift doesn't count as a modifier here: Shift+A is refused as typing, while Shift+F5 passes as
  // a function key.
  if (!(key & (ssCtrl | ssAlt)) && (code < VK_F1 || code > VK_F24))
    return "Cette touche sert à la frappe : ajoutez Ctrl ou Alt.";
  if (const int id = keys.FindCommand(key); id >= 0) return taken("la commande", GetCommandHint(id));
  // There may be no styles to look through, when none were passed and there is no document.
  if (const int style = styles ? styles->IndexOfHotKey(key) : -1; style >= 0) {
    return taken("le style", WideToUtf8((*styles)[style]->DisplayName));
  }
  if (const TFormatTemplate* owner = GetFormatPalette().FindKey(key))
    return taken("le modèle", WideToUtf8(owner->Name));
  if (const std::string menu = GetMenuOpenedBy(key); !menu.empty()) return taken("le menu", menu);
  return keys.HasValueKey(key) ? "Déjà pris par un symbole, une police, une taille ou une couleur." : "";
}

}  // namespace

bool ExecuteOwnKeyDialog(std::u16string_view forWhat, TKeyWord& key, const TStyleList* styles) {
  // This must be noted before the next line, which may fill in styles for a caller that passed
  // none.
  const bool forStyle = styles != nullptr;
  if (const TDoc* doc = GetCommandTargetDoc(); doc && !styles) styles = &doc->Styles;
  TQuestionForm form("Raccourci clavier - " + WideToUtf8(forWhat));
  form.HelpContext = htHotKeys;
  auto* field = new THotKey(&form);
  field->SetWidth(ScaleDialogUnit(300));
  field->SetHotKey(key);
  auto* remark = new TNonDlgLabel(&form);
  remark->SetAutoSize(false);
  remark->SetSize(ScaleDialogUnit(300), 2 * field->GetHeight());
  field->OnChange = [&](TComponent*) {
    const TKeyWord pressed = field->GetHotKey();
    const bool lost = forStyle && pressed >> 16;  // documents keep one key of a style
    // The key it has already is not checked, or it would be reported as taken by its own owner. An
    // empty field passes too and means no key.
    const std::string obstacle = lost                        ? "Le raccourci d'un style se fait en une seule fois."
                                 : pressed && pressed != key ? FindObstacle(pressed, styles)
                                                             : "";
    remark->SetCaption(obstacle);
    form.DlgButtons->Row[dbOk]->SetEnabled(obstacle.empty());
  };
  TButton* none = form.AddButton("Auc&un", [&] {
    field->SetHotKey(0);
    // Called by hand so that the remark and the OK button follow a key set from code.
    field->OnChange(field);
  });
  TButton* choose = form.AddButton("&Choisir...", [&] {
    if (TKeyWord chosen; ExecuteChooseHotKeyDialog(chosen, true)) field->SetHotKey(chosen);
    field->OnChange(field);
  });
  form.Arrange(InColumn({form.Label("&Appuyez sur les touches du raccourci :"), InRow({field, choose, none}), remark}));
  // On cancel the caller's key stays as it was; otherwise it may become 0.
  if (form.ShowModal() != mrOk) return false;
  key = field->GetHotKey();
  return true;
}
