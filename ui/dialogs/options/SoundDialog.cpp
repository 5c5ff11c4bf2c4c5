/*
 * Lets the user choose a sound scheme, give single events a sound of their own and switch events
 * on or off. The form works directly on SoundManager().Settings, so a choice can be heard while
 * the dialog is open. EditSounds therefore keeps a copy beforehand and puts it back after Cancel.
 * In the form, a change to the scheme goes through RefreshScheme, and one to an event's own sound
 * through RefreshEvent, which brings the buttons, the path and the list into line.
 */
#include "ui/dialogs/options/SoundDialog.h"

#include "commands/CommandTable.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/sounds/SoundManager.h"
#include "platform/Audio.h"
#include "platform/Look.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// The rows are the lines of the list, in this order, and a line's index is also its index here.
// Settings are kept by Event and not by row, so rows can be moved without touching what users have
// stored. The four alignments are numbered from esAlignment on by their paragraph value.
constexpr struct {
  int Event;
  const char* Name;
} EventNames[] = {
    {esStart, "Lancement de Veltrano"},
    {esExit, "Fermeture de Veltrano"},
    {esBarMenu, "Ouverture d'un menu de barre d'outils"},
    {esBarList, "Ouverture d'une liste de barre d'outils"},
    {esWarning, "Message d'alerte"},
    {esError, "Message d'erreur"},
    {esInformation, "Message d'information"},
    {esConfirmation, "Message de confirmation"},
    {esNew, "Création d'un nouveau document"},
    {esOpened, "Ouverture d'un document"},
    {esClosed, "Fermeture d'un document"},
    {esSaved, "Enregistrement d'un document"},
    {esRecoveryCopy, "Copie de secours"},
    {esRecoveryCopiesFound, "Veltrano a trouvé des copies de secours"},
    {esRecovered, "Veltrano a restauré les copies de secours"},
    {esPrint, "Impression d'un document"},
    {esPreview, "Passage au mode aperçu avant impression"},
    {esEmail, "Envoi d'un document par email"},
    {esStatistics, "Affichage des statistiques"},
    {esMisspelled, "Possible faute d'orthographe"},
    {esWordCompletion, "Assistance dactylographique"},
    {esAutocorrect, "Correction automatique"},
    {esDeleted, "Suppression d'un élément"},
    {esCopied, "Copie d'un élément"},
    {esPasted, "Collage d'un élément"},
    {esCut, "Coupe d'un élément"},
    {esClipNoteAdded, "Copie d'un élément dans le pique-notes"},
    {esClipNoteCut, "Déplacement d'un élément dans le pique-notes"},
    {esClipNotesCleared, "Effacement des entrées du pique-notes"},
    {esClipNotesPasted, "Collage d'un insert placé dans le pique-notes"},
    {esDate, "Insertion de la date ou de l'heure"},
    {esTextFound, "Recherche de texte aboutie"},
    {esOvertype, "Bascule entre mode insertion et refrappe"},
    {esUndone, "Annulation d'une action"},
    {esRedone, "Rétablissement d'une action"},
    {esCalculated, "Calcul d'une expression"},
    {esFullScreen, "Passage au mode \"Masquer tout\""},
    {int{esAlignment} + paLeft, "Alignement à gauche"},
    {int{esAlignment} + paCenter, "Alignement centré"},
    {int{esAlignment} + paRight, "Alignement à droite"},
    {int{esAlignment} + paJustify, "Alignement justifié"},
    {esBullets, "Insertion de puces"},
    {esBold, "Attribut gras"},
    {esItalic, "Attribut italique"},
    {esUnderline, "Attribut souligné"},
    {esDocActivated, "Passage d'une fenêtre au premier plan"},
    {esHelp, "Affichage de l'aide"},
    {esAbout, "À propos de Veltrano"},
    {esDragStarted, "Début d'un \"glisser-déplacer-déposer\""},
    {esDropped, "Fin d'un \"glisser-déplacer-déposer\""},
    {esHandCapture, "Saisie du document \"à la main\""},
    {esHandRelease, "Lâcher du document \"à la main\""},
    {esPainted, "Passage au mode \"pinceau à formats\""},
    {esZoomOut, "Réduction en mode loupe"},
    {esZoomIn, "Agrandissement en mode loupe"},
    {esLink, "Clic sur une adresse Internet"},
    {esTabKind, "Règle - Clic sur le bouton des taquets"},
    {esRulerMargin, "Règle - Modification des marges"},
    {esRulerIndent, "Règle - Déplacement de la réglette"},
    {esTabPlaced, "Règle - Pose d'un taquet de tabulation"},
    {esTabDragged, "Règle - Déplacement d'un taquet de tabulation"},
    {esKey, "Pression sur une touche du clavier"},
    {esOvertypingKey, "Frappe en mode Refrappe"},
    {esLockWarning, "Appui sur touche Verr.maj. ou Verr.num."},
    {esMarginBell, "La frappe atteint la \"fin de ligne\""},
    {esClick, "Clic de souris"},
    {esTargetReached, "Objectif d'écriture atteint"},
};

class TSoundSettingsForm : public TQuestionForm {
 public:
  TSoundSettingsForm() : TQuestionForm("Effets sonores") {
    HelpContext = htSounds;
    events_->SetStyle(lbOwnerDrawFixed);
    events_->SetItemHeight(ScaleDialogUnit(20));
    events_->SetSize(ScaleDialogUnit(330), ScaleDialogUnit(244));
    events_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawEvent(index, rect); };
    events_->OnClick = [this](TComponent*) { RefreshEvent(); };
    events_->OnDblClick = [this](TComponent*) { Listen(); };
    enabled_->OnClick = [this](TComponent*) { SwitchEvent(); };
    TButton* const browse = AddButton("Re&chercher...", [this] { ChooseScheme(); });
    TButton* const choose = AddButton("Pa&rcourir...", [this] { ChooseOwnSound(); });
    TButton* const allOn = AddButton("Tout &activer", [this] { SwitchAll(true); });
    TButton* const allOff = AddButton("Tout dé&sactiver", [this] { SwitchAll(false); });
    // The column takes the widest of three measures: with 110 units at 110 pixels, allOff at 125
    // and choose at 96, all three buttons become 125 wide. The captions of play_ and allOn are not
    // measured, so a longer one there must be added.
    const int width = std::max({ScaleDialogUnit(110), allOff->GetWidth(), choose->GetWidth()});
    for (TButton* button : {play_, allOn, allOff}) button->SetWidth(width);
    Arrange(InColumn(
        {InRow({Label("M&odule sonore :"), TLayout(scheme_).Widening(), browse, remove_}),
         InGroup("Évènements de Veltrano",
                 InColumn({InRow({TLayout(events_).Growing(), InColumn({play_, enabled_, allOn, allOff})}),
                           InRow({Label("Son personnalisé :"), TLayout(own_).Widening(), choose, clear_})}))}));
    for (const auto& entry : EventNames) events_->Items.Add(entry.Name);
    // A line must be selected before RefreshScheme, which goes on to show the state of the
    // selected event.
    events_->SetItemIndex(0);
    SetActiveControl(events_);
    RefreshScheme();
  }

 private:
  // With no line selected the index is -1; the maximum turns it into 0, so the first event is
  // answered and the table is never read before its start.
  int SelectedEvent() const { return EventNames[std::max(events_->GetItemIndex(), 0)].Event; }

  TEdit* NewPathField() {
    auto* field = new TEdit(this);
    field->SetReadOnly(true);
    field->ShowClippedHint = true;
    return field;
  }

  void RefreshScheme() {
    // Loaded before anything is shown, because RefreshEvent asks the manager whether the scheme
    // has a sound for the event.
    SoundManager().LoadScheme();
    scheme_->SetTextW(settings_.SchemePath.empty() ? u"Aucun(e)" : ExtractFileName(settings_.SchemePath));
    remove_->SetEnabled(!settings_.SchemePath.empty());
    RefreshEvent();
  }

  void RefreshEvent() {
    // An empty path means that the event has no sound of its own. It can still be played if the
    // scheme has one, so play_ looks at both while clear_ looks only at the own sound.
    const std::u16string own = settings_.GetOverride(SelectedEvent());
    own_->SetTextW(own);
    own_->SetEnabled(!own.empty());
    clear_->SetEnabled(!own.empty());
    play_->SetEnabled(!own.empty() || SoundManager().HasSchemeSound(SelectedEvent()));
    enabled_->SetChecked(!settings_.IsDisabled(SelectedEvent()));
    // The list draws its signs from the settings, so they must be painted again after a change.
    events_->Invalidate();
  }

  void DrawEvent(int index, const RECT& rect) {
    TCanvas& canvas = events_->Canvas;
    canvas.FillRect(rect);
    // A negative index means that there is no line to draw; the background is already filled by
    // then.
    if (index < 0) return;
    const int event = EventNames[index].Event;
    const bool off = settings_.IsDisabled(event);
    const RECT box{rect.left, rect.top, rect.left + LookPixels(26), rect.bottom};
    canvas.TextOutW(box.right, canvas.TextTopInRect(rect), events_->Items.GetW(index));
    canvas.FillRectWithColor(Look().Field, box);  // the sign would not be seen on a selected line
    // The event's own sound goes before the scheme's. An event without either gets a sign only
    // when it is switched off, so an empty box means: on, but silent.
    if (!settings_.GetOverride(event).empty()) {
      DrawGlyph(canvas, box, off ? glOwnSoundOff : glOwnSound);
    } else if (SoundManager().HasSchemeSound(event)) {
      DrawGlyph(canvas, box, off ? glSoundOff : glSound);
    } else if (off) {
      DrawGlyph(canvas, box, glSoundNone);
    }
  }

  void ChooseScheme() {
    TOpenDialog dialog;
    dialog.Title = "Choisir un module sonore de Veltrano";
    dialog.Filter = "Modules sonores (*.asn)|*.asn|Tous fichiers (*.*)|*.*";
    dialog.FileName = ExtractFileName(settings_.SchemePath);
    dialog.InitialDir = GetAppFolder(UserFolder);
    dialog.FolderSlot = NoFolderSlot;
    // Cancel leaves the scheme as it is. The remove_ button uses SetScheme as well, with an empty
    // path for no scheme.
    if (dialog.Execute()) SetScheme(dialog.FileName);
  }

  void SetScheme(std::u16string_view path) {
    settings_.SchemePath = path;
    RefreshScheme();
  }

  void ChooseOwnSound() {
    TOpenDialog dialog;
    dialog.Title = "Choisir un fichier son";
    dialog.Filter = "Fichiers son (*.wav)|*.wav|Tous fichiers (*.*)|*.*";
    // Adds an own sound or replaces the one before. After Cancel the refresh merely shows the same
    // state again.
    if (dialog.Execute()) settings_.Overrides[SelectedEvent()] = dialog.FileName;
    RefreshEvent();
  }

  void Listen() {
    // A double click on the list comes here too, and a disabled button doesn't hold that back.
    if (!play_->GetEnabled()) return;
    // Asked first, so that a missing device isn't reported as an unreadable sound.
    if (!HasAudioDevice())
      return ShowWarning("Impossible d'écouter ce son : aucun périphérique audio n'est disponible.");
    if (!SoundManager().Listen(SelectedEvent())) ShowWarning("Impossible de lire ce son.");
  }

  void SwitchEvent() {
    // The box and the settings already agree when these two differ: ticked and not disabled, or
    // unticked and disabled. That is so when RefreshEvent sets the box, and nothing must be
    // switched then. After a user's click on an active event both are false, and the code goes on.
    if (enabled_->GetChecked() != settings_.IsDisabled(SelectedEvent())) return;
    // Erase answers how many entries it removed. One means that the event was off and is now on;
    // none means that it was on, so it is added to the disabled ones.
    if (!std::erase(settings_.Disabled, SelectedEvent())) settings_.Disabled.push_back(SelectedEvent());
    events_->Invalidate();
  }

  void SwitchAll(bool on) {
    // Cleared in both cases, so that switching all off doesn't add an event a second time. For
    // `on` the empty list is already the result.
    settings_.Disabled.clear();
    for (const auto& entry : EventNames) {
      if (!on) settings_.Disabled.push_back(entry.Event);
    }
    RefreshEvent();
  }

  // A reference and not a copy: each change takes effect in the manager at once.
  TSoundSettings& settings_ = SoundManager().Settings;
  TEdit* const scheme_ = NewPathField();
  TEdit* const own_ = NewPathField();
  TListBox* const events_ = new TListBox(this);
  TCheckBox* const enabled_ = AddCheck("Acti&vé");
  TButton* const remove_ = AddButton("S&upprimer", [this] { SetScheme(u""); });
  TButton* const play_ = AddButton("Écou&ter", [this] { Listen(); });
  TButton* const clear_ = AddButton("A&nnuler", [this] {
    settings_.Overrides.erase(SelectedEvent());
    RefreshEvent();
  });
};

void EditSounds(const TCommandCall&) {
  // A full copy, taken before the form can change anything.
  const TSoundSettings before = SoundManager().Settings;
  // OK keeps the changes. After Cancel with equal settings there is nothing to put back, which
  // spares loading the scheme.
  if (RunModalForm<TSoundSettingsForm>() || SoundManager().Settings == before) return;
  SoundManager().Settings = before;
  // The manager may still hold the scheme that was tried in the dialog; putting the path back
  // doesn't load the old one.
  SoundManager().LoadScheme();
}

}  // namespace

void AddSoundCommands() {
  static const TCommand commands[] = {{{cmSounds}, Always, EditSounds}};
  AddCommands(commands);
}
