/*
 * Lists the optional messages and lets the user bring back those that have been switched off. A
 * message counts as off while its byte in LastChoices.OptMsgAnswers has the bit SwitchedOff and
 * the message is not in the set Reset. The form only reads LastChoices and adds to its own copy of
 * the set; list, buttons and drawing all ask IsOff, so Refresh is enough to show a change. The
 * caller's set is replaced only on OK, and clearing the stored answers is left to whoever receives
 * it.
 */
#include "ui/dialogs/options/OptionalMessagesDialog.h"

#include <map>

#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/framework/controls/ListBox.h"

namespace {

// The numbers that are missing belong to no message of this version.
const std::map<int, const char*> MessageTexts = {
    {omFileInUse, "Le fichier est en cours d'utilisation par une autre application. Faire une copie ?"},
    {omRevertToSaved, "Le document est déjà ouvert. Revenir à sa version enregistrée ?"},
    {omFormattingLost, "Des attributs de mise en forme seront perdus dans ce format. Enregistrer ?"},
    {omChangedByOther, "Le document a été modifié par une autre application. L'enregistrer malgré tout ?"},
    {omTwoSidedPaper, "Le format de page pourrait poser problème à l'impression recto verso."},
    {omMissingFont, "La police est indisponible sur ce système. L'utiliser quand même ?"},
    {omSecretOnClipboard, "Le Presse-papiers contient du texte d'un document crypté."},
    {omOpenLinkedFile, "Certains fichiers peuvent contenir des virus. Ouvrir ce fichier ?"},
    {omTocBookmarks, "Supprimer les signets en même temps que la table des matières ?"},
    {omPrintEnvelopes, "Imprimer les enveloppes associées au document ?"},
    {omLinkToPrevious, "Remplacer l'en-tête ou le pied de page par celui de la section précédente ?"},
    {omDeleteInsert, "Voulez-vous vraiment supprimer l'insert ?"},
    {omPageMargins, "Les marges d'une section sont en dehors de la zone imprimable."},
    {omSheetMargins, "Des marges sont trop petites pour vos options actuelles d'impression."},
    {omWhereInClipNotes, "Placer les éléments à la suite du contenu actuel du pique-notes ?"},
    {omFindExpression, "Aucune expression calculable n'est sélectionnée. En chercher une ?"},
    {omBrokenHyperlinks, "Des hyperliens font référence à des signets qui n'existent plus. Les sélectionner ?"},
    {omCompletionNeedsSpelling, "L'assistance dactylographique nécessite la vérification pendant la frappe."},
    {omCompletionGoesOff, "Désactiver l'assistance dactylographique avec la vérification pendant la frappe ?"},
    {omCompletionComesBack, "Activer également l'assistance dactylographique ?"},
    {omDuplicateParagraphs, "Après un tri, sélectionner les paragraphes en double ?"},
    {omUpdateLinks, "Mettre à jour les hyperliens d'un signet renommé ?"},
    {omWrongLanguage, "Le texte a pu être associé à une langue ou à un dialecte inapproprié."},
    {omOpenSeveralLinks, "Ouvrir plusieurs hyperliens d'un seul coup pourrait prendre du temps. Continuer ?"},
    {omCommandDisabled, "La commande est actuellement indisponible."},
    {omMobiConverter, "Le convertisseur de livres numériques est introuvable."},
    {omAccessBlocked, "Veltrano s'est vu refuser l'accès complet à des fichiers."},
};

// A byte of 0x81 therefore means switched off and answered by button 1, and 0x80 the same with
// button 0.
constexpr uint8_t SwitchedOff = 0x80;  // beside the number of the button that answers

// A switched-off message is listed even if its number has no text here, so this has to find words
// for any number.
std::string GetMessageText(int message) {
  const auto found = MessageTexts.find(message);
  return found != MessageTexts.end() ? found->second : "Message n° " + std::to_string(message) + " d'une autre version";
}

// The controls are created by the initializers at the end of the class, which run before the body
// of the constructor; that is why it can use them at once.
class TOptionalMessagesForm : public TQuestionForm {
 public:
  explicit TOptionalMessagesForm(const TMessageSet& reset) : TQuestionForm("Messages facultatifs"), Reset(reset) {
    HelpContext = htOptions;
    list_->SetStyle(lbOwnerDrawFixed);
    list_->SetItemHeight(ScaleDialogUnit(20));
    list_->SetSize(ScaleDialogUnit(620), ScaleDialogUnit(284));
    list_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawMessage(index, rect); };
    list_->OnClick = [this](TComponent*) { Refresh(); };
    // May also hit a message that is already shown; ShowAgain then adds nothing.
    list_->OnDblClick = [this](TComponent*) { one_->Click(); };
    Arrange(InColumn({Label("&Messages que vous pouvez demander de ne plus voir :"), TLayout(list_).Growing(),
                      InRow({one_, all_})}));
    // Numbers without a text are left out unless they are switched off, for otherwise nobody could
    // bring them back.
    for (int message = 0; message < OptionalMessageCount; message++)
      if (IsOff(message) || MessageTexts.contains(message)) messages_.push_back(message);
    // Puts the switched-off messages first and keeps the order of numbers within both parts: 2, 5
    // and 9 with 9 off become 9, 2, 5. This happens only once, so rows stay in place when a
    // message is brought back.
    std::ranges::stable_partition(messages_, [this](int message) { return IsOff(message); });
    // Row and index in messages_ have to agree, as Chosen and DrawMessage go from one to the
    // other.
    for (const int message : messages_) list_->Items.Add(GetMessageText(message));
    list_->SetItemIndex(0);
    Refresh();
  }

  // Starts with what the caller has already collected, so messages brought back earlier appear as
  // shown.
  TMessageSet Reset;

 private:
  static uint8_t AnswerOf(int message) { return LastChoices.OptMsgAnswers[static_cast<size_t>(message)]; }
  bool IsOff(int message) const { return AnswerOf(message) & SwitchedOff && !Reset[static_cast<size_t>(message)]; }
  // Without a selection the index is -1, and the first row is taken instead.
  int Chosen() const { return messages_[static_cast<size_t>(std::max(0, list_->GetItemIndex()))]; }

  void ShowAgain(const std::vector<int>& messages) {
    // The button for all passes the whole list, so those already shown are filtered out here.
    for (const int message : messages)
      if (IsOff(message)) Reset.set(static_cast<size_t>(message));
    // Moves the focus before Refresh may disable the button that was just pressed.
    SetActiveControl(list_);
    Refresh();
  }

  void Refresh() {
    one_->SetEnabled(IsOff(Chosen()));
    all_->SetEnabled(std::ranges::any_of(messages_, [this](int message) { return IsOff(message); }));
    // The state is not part of the items but worked out while drawing, so the rows must be painted
    // anew.
    list_->Invalidate();
  }

  std::u16string DescribeState(int message) const {
    if (!IsOff(message)) return u"Affiché";
    // Removes the bit and leaves the button: 0x81 becomes 1, "Non". Buttons above 1 are not named.
    const int button = AnswerOf(message) & ~SwitchedOff;
    return button == 0 ? u"Masqué : Oui" : button == 1 ? u"Masqué : Non" : u"Masqué";
  }

  void DrawMessage(int index, const RECT& rect) {
    TCanvas& canvas = list_->Canvas;
    canvas.FillRect(rect);
    // A negative index means there is no row to draw; the background has been filled by then.
    if (index < 0) return;
    const int message = messages_[static_cast<size_t>(index)], top = canvas.TextTopInRect(rect);
    canvas.Brush.SetStyle(bsClear);
    canvas.Font.SetStyle(IsOff(message) ? fsBold : 0);
    canvas.TextOutW(rect.left + LookPixels(6), top, DescribeState(message));
    // Only the state is bold; the text of the message goes back to the normal style.
    canvas.Font.SetStyle(0);
    canvas.TextOutW(rect.left + ScaleDialogUnit(104), top, list_->Items.GetW(index));
  }

  std::vector<int> messages_;  // as they are listed
  TListBox* const list_ = new TListBox(this);
  // The braces make a list holding one message number, which is looked up at the click.
  TButton* const one_ = AddButton("&Réafficher", [this] { ShowAgain({Chosen()}); });
  TButton* const all_ = AddButton("&Tout réafficher", [this] { ShowAgain(messages_); });
};

}  // namespace

// Returns false and leaves the set untouched unless the form is closed with OK.
bool ExecuteOptionalMessagesDialog(TMessageSet& reset) {
  TOptionalMessagesForm form(reset);
  if (form.ShowModal() != mrOk) return false;
  reset = form.Reset;
  return true;
}
