// What stands on the pages of the options dialog.
#include <charconv>
#include <cmath>
#include <set>
#include <sstream>

#include "commands/Commands.h"
#include "formats/DocFiles.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/spelling/SpellOptions.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/options/OptionsEditorForm.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/WordListEditor.h"
#include "ui/framework/dialogs/FileDialogs.h"

namespace {

// FilesPage cuts this ending off before it shows a template and puts it back when it stores one,
// so the user types only the start of the names.
constexpr std::string_view PicturePlaces = "%s%s";  // of number and extension, behind the start of the names

// Short names for parts of EditedOptions. They are references, so what the pages write through
// them lands in EditedOptions itself, and being at namespace scope they can be used in the store
// functions below without a capture.
TGeneralOptions& General = EditedOptions.General;
TViewOptions& View = EditedOptions.View;
TEditOptions& Edit = EditedOptions.Edit;
TLoadSaveOptions& Files = EditedOptions.LoadSave;

// Writes whole points, with ".5" behind odd numbers: 24 and 21 become "12; 10.5". The only points
// in the text are decimal ones, so the separator can be exchanged in the finished text at once.
std::string FontSizesToText(const std::vector<int32_t>& halfPoints) {
  std::string text;
  for (const int32_t size : halfPoints)
    text += (text.empty() ? "" : "; ") + std::to_string(size / 2) + (size % 2 ? ".5" : "");
  return UseLocaleDecimalSeparator(text);
}

// Ascending, in half-points; empty when the text holds anything else than sizes.
std::vector<int32_t> ParseFontSizes(std::u16string_view text) {
  // The set sorts the sizes and drops repeated ones: "12; 10; 12" ends as 20 and 24.
  std::set<int32_t> sizes;
  // Semicolons become blanks, so that the stream splits there, and commas become the points that
  // from_chars expects. A comma therefore belongs to a number and does not separate sizes: "10,5;
  // 12" gives 10.5 and 12, but "10,12" is the single size 10.12.
  std::istringstream words(ReplaceCharA(ReplaceCharA(WideToUtf8(text), ';', ' '), ',', '.'));
  for (std::string word; words >> word;) {
    // Starting from 0 matters: from_chars leaves the value alone when a number is too large for a
    // double, and 0 then fails the range test.
    double points = 0;
    const char* const end = word.data() + word.size();
    // The number must take up the whole word, so "12pt" is refused, and one bad word empties the
    // whole result instead of being passed over. The range is written as a negated condition so
    // that "nan", which from_chars accepts, fails it too.
    if (std::from_chars(word.data(), end, points).ptr != end || !(points >= 1 && points <= 1000)) return {};
    // Rounds to the nearest half point: 10.3 doubled is 20.6, which is stored as 21 and will be
    // shown as 10.5.
    sizes.insert(static_cast<int32_t>(std::lround(2 * points)));
  }
  return {sizes.begin(), sizes.end()};
}

// Keeps a control usable only while the box is ticked. It changes nothing but the enabled state,
// so a dependent box keeps its own tick while it is greyed.
void EnableWith(TCheckBox* box, TControl* dependent) {
  dependent->SetEnabled(box->GetChecked());
  // The handler that was there before is copied into the new one and called after it, so several
  // controls can hang on one box by calling this repeatedly, as SpellingPage may do. Assigning
  // OnClick directly afterwards would cut off the whole chain.
  box->OnClick = [box, dependent, others = box->OnClick](TComponent* sender) {
    dependent->SetEnabled(box->GetChecked());
    if (others) others(sender);
  };
}

}  // namespace

// --- Général

TEdit* TOptionsEditorForm::FontSizesField() {
  // The field is remembered in fontSizes_ because ValidateFields has to read it again. Storing
  // goes through ParseFontSizes, which turns unreadable text into an empty list; ValidateFields
  // refuses exactly such text.
  return fontSizes_ = Text(Utf8ToWide(FontSizesToText(General.FontSizes)),
                           [](const std::u16string& text) { General.FontSizes = ParseFontSizes(text); });
}

// Needs the field made by FontSizesField, as fontSizes_ is used without a test for null.
bool TOptionsEditorForm::ValidateFields() {
  // An empty field is refused as well, since it also yields no sizes. The checks of TQuestionForm
  // come only after the sizes have passed.
  if (!ParseFontSizes(fontSizes_->GetTextW()).empty()) return TQuestionForm::ValidateFields();
  Host().ShowMessageBox("Indiquez des tailles de police de 1 à 1000 points, séparées par des points-virgules.",
                        bkWarning, bbOk);
  // Comes after the message box has closed, so that the user is back in the field that has to be
  // corrected.
  fontSizes_->SetFocus();
  return false;
}

// The field shows the resulting path and is read-only; the member UserFolder holds the choice
// behind it. The two differ, so both are changed only together, through the function choose.
TLayout TOptionsEditorForm::UserFolderRow() {
  auto* const field = new TEdit(this);
  field->SetReadOnly(true);
  field->ShowClippedHint = true;
  // Takes its argument by value because it moves it into UserFolder at the end. The path for the
  // field has to be worked out before that, while the string still has its contents.
  const auto choose = [this, field](std::u16string folder) {
    // The member hides the global name, hence the "::" in front of the one given to GetAppFolder.
    // In portable mode the field shows that folder whatever has been chosen.
    field->SetTextW(PortableMode ? GetAppFolder(::UserFolder) : DefaultUserDataFolder(folder));
    UserFolder = std::move(folder);
  };
  // Fills the field for the first time. The member is passed as a copy and gets its own value
  // back.
  choose(UserFolder);
  // Browsing starts from the path on display. If the user cancels or CheckLocationAllowed says no,
  // the function returns before choose, and both field and member stay as they are.
  TButton* const browse = AddButton("Pa&rcourir...", [field, choose] {
    std::u16string folder = field->GetTextW();
    if (!BrowseForFolder("Dossier utilisateur", folder) || !CheckLocationAllowed(folder)) return;
    // Has to come before the comparison below, which is one of plain text: with a slash left at
    // its end, the standard folder would not be recognized.
    folder = RemoveTrailingSlash(folder);
    // Picking the standard folder by hand is not kept as a path of its own.
    choose(folder == DefaultUserDataFolder({}) ? u"" : folder);
  });
  TButton* const standard = AddButton("Par dé&faut", [choose] { choose({}); });
  // In portable mode the folder is fixed, so neither button can be used.
  for (TButton* button : {browse, standard}) button->SetEnabled(!PortableMode);
  return InRow({TLayout(field).Widening(), browse, standard});
}

TLayout TOptionsEditorForm::GeneralPage() {
  // Made ahead of the layout, unlike the export button, because it must be at hand to be disabled:
  // with the switch swDontSaveSettings there is no importing.
  TButton* const import = AddButton("&Importer...", [this] { Import(); });
  import->SetEnabled(!HasCmdSwitch(swDontSaveSettings));
  // Runs from 100 to 150 %; with the increment of 5 set below, ten steps lead from one end to the
  // other.
  TUpDownEdit* const scale = Number(InterfaceScale, 100, 150, " %");
  scale->Increment = 5;
  // Most boxes are tied to one bit, given as a flags word and a mask. Smoothing is not a bit:
  // every value except trNotSmoothed shows as ticked, and a tick is written as trClearTypeSharp.
  // The button for optional messages hands over messagesReset_, which that dialog changes only
  // when it is closed with OK.
  return InColumn({
      InGroup("Utilisateur",
              InGrid(2, {Label("&Votre nom :"),
                         TLayout(Text(General.UsrName, [](std::u16string name) { General.UsrName = name; })).Widening(),
                         Label("Dossier utilisateur :"), UserFolderRow()})),
      InRow({
          InGroup(
              "Interface",
              InColumn({
                  InGrid(2, {Label("&Unité de mesure :"),
                             Choice(General.Measurements, {"Centimètres", "Pouces", "Points", "Picas", "Millimètres"}),
                             Label("É&chelle de l'interface :"), InRow({scale, Label("")}), Label("&Lettres d'accès :"),
                             Choice(General.KAccels, {"Selon le bureau", "Toujours soulignées", "Jamais soulignées"})}),
                  Check("Li&sser le texte des documents", General.TxtRender != trNotSmoothed,
                        [](bool on) { General.TxtRender = on ? trClearTypeSharp : trNotSmoothed; }),
                  Bit("Afficher les &noms des fichiers avec leurs chemins", General.Flags, gfFullFileNames),
                  Bit("Créer un nouveau document au &démarrage", EditedOptions.NewDocAtStart, 1),
                  Bit("Continuer la numérotation des nouveaux documents d'une session à l'autre", General.Flags,
                      gfKeepNewDocIndex),
              })),
          InGroup("Historiques",
                  InColumn({
                      InRow({Label("Longueur des &historiques :"), Number(General.Histories, 0, 30)}),
                      Bit("En retirer les fichiers qui n'existent plus", General.FlagsDOff, goDropMissingFiles),
                      Bit("Oublier les documents récents en quittant", General.FlagsDOff, goForgetRecentDocs),
                      Bit("Oublier les dossiers récents en quittant", General.FlagsDOff, goForgetRecentFolders),
                      Bit("Oublier les recherches en quittant", General.FlagsDOff, goForgetSearches),
                  })),
      }),
      InGroup("Listes de polices",
              InColumn({InRow({Label("&Tailles proposées :"), TLayout(FontSizesField()).Widening()}),
                        InRow({Bit("Ne proposer que les &polices favorites", General.FlagsDOff, goFavoriteFontsOnly),
                               AddButton("Fav&orites...",
                                         [] {
                                           // The editor is given the list of the FontManager,
                                           // whereas the sizes in the row above go to General.
                                           ExecuteStringListEditor("Polices favorites",
                                                                   "&Police à proposer en premier :", htOptions,
                                                                   FontManager->Favorites);
                                         })})})),
      InGroup("Réglages",
              InColumn({InRow({AddButton("&Messages facultatifs...",
                                         [this] { ExecuteOptionalMessagesDialog(messagesReset_); }),
                               AddButton("&Exporter...", [this] { Export(); }), import}),
                        AddText("Les dictionnaires, les modèles et les inserts ne sont pas exportés : ils restent dans "
                                "le dossier utilisateur.",
                                420)})),
  });
}

// --- Affichage

TComboBox* TOptionsEditorForm::ViewModeChoice(uint8_t& mode, uint32_t lastModeBit) {
  // Index of the fourth entry, which is not a view mode but a bit in General.FlagsDOn. The entries
  // before it stand in the order of the mode numbers 0 to 2, so the index can be stored as the
  // mode.
  constexpr int last = 3;
  // The bit takes precedence over the mode when the entry to show is picked: with the bit set,
  // entry 3 is selected even if mode is 1.
  return Choice({"Mise en page complète", "Brouillon avec mise en page partielle", "Brouillon sans mise en page",
                 "Le mode utilisé pour le dernier document actif"},
                General.FlagsDOn & lastModeBit ? last : mode, [&mode, lastModeBit](int index) {
                  // Every choice settles the bit, setting it for the last entry and clearing it
                  // for the others. Each caller passes its own bit, so documents and plain texts
                  // do not disturb one another.
                  General.FlagsDOn = index == last ? General.FlagsDOn | lastModeBit : General.FlagsDOn & ~lastModeBit;
                  // The last entry leaves the mode untouched, since 3 must not get into it: a mode
                  // of 1 is still 1 behind the bit.
                  if (index != last) mode = static_cast<uint8_t>(index);
                });
}

// Names and zooms run in parallel: the entry at an index shows the zoom at the same index, so both
// lists have to grow together and in the same order.
TComboBox* TOptionsEditorForm::ZoomChoice() {
  std::vector<std::string> names{"Celui du document", "Largeur de page", "Largeur du texte", "Page entière",
                                 "Deux pages"};
  // Zooms up to 0 stand for the named entries, in the order of the names above; positive ones are
  // percentages.
  std::vector<int> zooms{0, -1, -2, -3, -4};
  // A sorted set, so that an unusual zoom falls into its place and a usual one is not listed
  // twice: 130 goes between 125 and 150, while 100 adds nothing.
  std::set<int> percents{50, 75, 90, 100, 110, 125, 150, 175, 200, 300};
  if (View.DefZoom > 0) percents.insert(View.DefZoom);
  for (const int percent : percents) {
    zooms.push_back(percent);
    names.push_back(std::to_string(percent) + " %");
  }
  // The position found is the entry to select. For 100 it is 8, behind the five named entries and
  // 50, 75 and 90. The store function keeps its own copy of zooms, as the local vector is gone
  // when this method returns.
  return Choice(names, static_cast<int>(std::ranges::find(zooms, View.DefZoom) - zooms.begin()),
                [zooms](int index) { View.DefZoom = zooms[static_cast<size_t>(index)]; });
}

TLayout TOptionsEditorForm::ViewPage() {
  // Refers into EditedOptions, so the store functions for colour and underline may hold on to it
  // after the page has been built. Any underline above 0 shows as ticked; the box writes 1 or 0.
  TCharFormat& links = Edit.HLinkFormat;
  // Boxes in the same group may write to different words: General.FlagsDOn, General.FlagsDOff or
  // View.Flags. When a box is moved or copied, its word and its mask have to go together. The
  // group for "Masquer tout" at the end uses View.FS_GUI alone, one bit for each part that stays
  // visible.
  return InColumn({
      InRow({
          InColumn({
              InGroup(
                  "Documents",
                  InColumn({
                      InGrid(2, {Label("N&ouveaux documents :"), ViewModeChoice(EditedOptions.ViewMode, goLastViewMode),
                                 Label("Textes &purs :"), ViewModeChoice(EditedOptions.ViewModeTXT, goLastViewModeTXT),
                                 Label("&Zoom à l'ouverture :"), ZoomChoice(), Label("T&rame des champs :"),
                                 Choice(View.FldShading, {"Jamais", "Lors de la sélection", "Toujours"}),
                                 Label("Titr&es réduits :"),
                                 Choice(Edit.ColH, {"Le restent dans le fichier", "Sont développés à l'ouverture",
                                                    "Ne jamais réduire les titres"})}),
                      MaximizedCheck(),
                  })),
              InGroup("Pages",
                      InColumn({
                          Bit("Pages sur une colonne avec le mode Mise en page complè&te", General.FlagsDOff,
                              goOnePageColumn),
                          Bit("Centrer le mode Mise en page comp&lète", General.FlagsDOn, goCenterPages),
                          Bit("Afficher la page de titre séparément avec le zoom \"Deu&x pages\"", General.FlagsDOn,
                              goTitlePageAlone),
                          Bit("Masquer les blancs e&ntre les pages avec le mode Mise en page complète", View.Flags,
                              voHideWhiteSpace),
                          Bit("Centrer le mode &Brouillon avec mise en page partielle", View.Flags, voCenterDraft),
                      })),
          }),
          InColumn({
              InGroup(
                  "Texte",
                  InColumn({
                      Bit("&Marquer les espaces par des points", General.FlagsDOn, goMarkBlanks),
                      Bit("Marquer les paragraphes &solidaires", General.FlagsDOn, goMarkPageRules),
                      Bit("Limites de marge en pointillé a&ccentué", General.FlagsDOff, goWideMarginDots),
                      Bit("Des cadres à la place des &images", General.FlagsDOff, goPictureFrames),
                      Bit("Estomper les en-têtes et pieds de page inacti&fs", General.FlagsDOn, goDimInactiveHeaders),
                      Bit("Étirer les espaces inséc&ables en justifiant", General.FlagsDOn, goStretchNoBreakSpaces),
                      Bit("&Justifier devant un saut de ligne", General.FlagsDOn, goJustifyBrokenLines),
                      InRow({Label("&Hyperliens :"),
                             Color(links[cpColor], [&links](TDocColor color) { links[cpColor] = color; }),
                             Check("So&ulignés", links[cpUnderline] > 0,
                                   [&links](bool on) { links[cpUnderline] = on; })}),
                  })),
              InGroup("Fenêtre", InColumn({
                                     Bit("Tableau de na&vigation au bas de\rla barre de défilement verticale",
                                         General.FlagsDOn, goBrowseButtons),
                                     Bit("Pas de barre des &documents pour un seul", View.Flags, voHideDocBarForOne),
                                     Bit("Un double-clic sur cette barre enre&gistre", View.Flags, voDoubleClickSaves),
                                 })),
          }),
      }),
      InGroup(
          "Garder en mode \"Masquer tout\"",
          InGrid(4, {Bit("Barre des menus", View.FS_GUI, feMenuBar), Bit("Barres d'outils", View.FS_GUI, feToolbars),
                     Bit("Règles", View.FS_GUI, feRulers), Bit("Barres de défilement", View.FS_GUI, feScrollBars),
                     Bit("Pupitre de commande", View.FS_GUI, feControlBoard),
                     Bit("Barre des documents", View.FS_GUI, feDocBar), Bit("Barre d'état", View.FS_GUI, feStatusBar),
                     Bit("Panneaux du bureau", View.FS_GUI, feDesktopPanels)})),
  });
}

// --- Édition

TLayout TOptionsEditorForm::EditPage() {
  // For bits that say no where the caption says yes, such as eoNoOccurrences: the box is ticked
  // while the bit is clear. The name only makes the argument readable.
  constexpr bool inverted = true;
  // Works in twips, 1440 to the inch, so the limit of 15840 is 11 inches.
  auto* const bell = new TLengthEdit(this, Edit.MargBellArea, 0, 15840);
  // This field is created directly and has no store function of its own, so one is added by hand.
  // Without it the length entered would not get into Edit.
  stores_.push_back([bell] { Edit.MargBellArea = bell->GetTwips(); });
  TCaretOptions& caret = Edit.Caret;
  // Turns the choice AutoColor into the usual colour of that part of the caret before storing it,
  // so the caret options receive a definite colour from here. The reference points into Edit.Caret
  // and stays valid after the page is built.
  const auto caretColor = [this](TDocColor& value, TDocColor automatic) {
    return Color(value, [&value, automatic](TDocColor color) { value = color == AutoColor ? automatic : color; });
  };
  // An untouched set of options, which supplies the usual colours for the three fields.
  constexpr TCaretOptions usual;
  // The box for creating tables while typing belongs to AutocorrectFlags, not to Edit or General
  // like its neighbours. The two caret widths may be 0, which leaves the width to the desktop, as
  // the label beside them says.
  return InColumn({
      InRow({
          InGroup("Sélection et déplacement",
                  InColumn({
                      Bit("Gli&sser-déplacer", Edit.Flags, eoDragDrop),
                      Bit("Sé&lectionner par mots entiers", Edit.Flags, eoWholeWords),
                      Bit("Traiter comme un to&ut les adresses Internet", Edit.Flags, eoWholeAddresses),
                      Bit("Les a&postrophes séparent les mots", General.FlagsDOff, goApostrophesSeparate),
                      Bit("Mettre en sur&brillance le texte identique à la sélection", Edit.Flags, eoNoOccurrences,
                          inverted),
                      Bit("Sélectionner les numéros de liste d'un clic", General.FlagsDOn, goClickableListNumbers),
                      Bit("Afficher les points d'&habillage des images", General.FlagsDOff, goShowWrapPoints),
                      Bit("Ctrl+clic pour sui&vre un hyperlien", Edit.Flags, eoCtrlClickLinks),
                      Bit("An&ticiper le défilement vertical", Edit.Flags, eoScrollAhead),
                      Bit("Navi&gation éclair", Edit.Flags, eoNoFastNavigation, inverted),
                      Bit("Ctrl+Début/Ctrl+Fin : seulement dans la partie du document active", General.FlagsDOn,
                          goHomeEndInActivePart),
                  })),
          InGroup("Modification",
                  InColumn({
                      Bit("Annulation par &mots entiers", Edit.Flags, eoUndoWords),
                      Bit("Annulation après e&nregistrement", Edit.Flags, eoUndoAfterSaving),
                      Bit("C&ouper-coller avec gestion des espaces", Edit.Flags, eoSmartSpacing),
                      Bit("Histori&que du Presse-papiers", Edit.Flags, eoClipboardHistory),
                      Bit("Mettre en &forme en l'absence de sélection", Edit.Flags, eoFormatWithoutSelection),
                      Bit("Tab. et Ret. arrière changent les niveau&x de liste", Edit.Flags, eoTabChangesListLevel),
                      Bit("La \"Calculatrice\" &remplace la sélection active par le résultat", General.FlagsDOff,
                          goCalculatorReplaces),
                      Bit("Créer un tableau en tapant \"+ Tab +\", aligner ceux qui se re&joignent", AutocorrectFlags,
                          acTables),
                      Bit("Réduire les images trop grandes à la place disponible", Edit.Flags, eoShrinkPictures),
                      Bit("Actualiser les &champs à l'impression", General.Flags, gfUpdateFieldsAtPrinting),
                      InRow({Label("&Zone sonore de \"fin de ligne\" :"), bell}),
                  })),
      }),
      InGroup("Curseur",
              InRow({InGrid(4, {Label("&Insertion :"), caretColor(caret.InsertColor, usual.InsertColor),
                                Label("Largeur :"), Number(caret.InsertWidth, 0, 20), Label("R&efrappe :"),
                                caretColor(caret.OverwriteColor, usual.OverwriteColor), Label("Largeur :"),
                                Number(caret.OverwriteWidth, 0, 20), Bit("In&dicateur :", caret.Flags, coIndicator),
                                caretColor(caret.IndicatorColor, usual.IndicatorColor), Label("Taille :"),
                                Number(caret.IndicatorSize, 0, 9)}),
                     AddText("", 16),
                     InColumn({Bit("Incliner le curseur et le pointeur dans le texte en it&alique", General.FlagsDOn,
                                   goItalicCursors),
                               Label("La largeur 0 est celle que donne le bureau.")})})),
  });
}

// --- Chargement/Enregistrement

TLayout TOptionsEditorForm::FilesPage() {
  // The entry for asking stands in front of the encodings and shifts them by one. The -1 passed to
  // Choice makes up for it: entry 1 belongs to number 0 in EncodingNames.
  std::vector<std::string> encodings{"Demander à chaque fois"};
  // Only the first UsualCodecCount names are offered, so the usual encodings have to lead that
  // table.
  encodings.insert(encodings.end(), std::begin(EncodingNames), std::begin(EncodingNames) + UsualCodecCount);
  TComboBox* const encoding = Choice(Files.TxtEncoding, encodings, -1);
  TComboBox* const lineEnds = Choice(Files.TxtLineEnd, {"CR + LF", "CR", "LF", "LF + CR"});
  // Line ends can be chosen only for a definite encoding. Index 0, asking each time, disables
  // them, and so does -1, no selection.
  encoding->OnChange = [=](TComponent*) { lineEnds->SetEnabled(encoding->GetItemIndex() > 0); };
  // Called once by hand, because setting the handler does not run it and the page must open in the
  // right state.
  encoding->OnChange(encoding);

  // Both boxes are made before the layout, so that they can be linked here and placed later.
  TCheckBox* const compact = Bit("Enregistrer au format RTF &supercompact", Files.Flags, lfCompactRTF);
  TCheckBox* const binary =
      Bit("Enregistrer les données graphiques &binaires\rdans les documents RTF", Files.Flags, lfBinaryPictures);
  // Binary pictures can be switched only while the compact format is ticked.
  EnableWith(compact, binary);

  // Only a template that ends in the two places can be split: "Photo%s%s" shows as "Photo". For
  // any other, the field starts with "Image".
  const std::string& pattern = EditedOptions.Last.SavePicTmplt;
  TEdit* const pictureNames = Text(
      Utf8ToWide(pattern.ends_with(PicturePlaces) ? pattern.substr(0, pattern.size() - PicturePlaces.size()) : "Image"),
      [](const std::u16string& start) {
        // The characters are stripped first because the text becomes the beginning of file names.
        // The places are turned into a string since a string and a string_view cannot simply be
        // added. An empty field leaves the two places alone.
        EditedOptions.Last.SavePicTmplt = WideToUtf8(StripInvalidFileNameChars(start)) + std::string(PicturePlaces);
      });

  // ReuseEncPass is a number, not a bit: anything but 0 shows as ticked, and 1 or 0 is written.
  // The two buttons at the bottom run commands of the program instead of storing something from
  // this page.
  return InColumn({
      InGrid(
          2,
          {
              InGroup("Chargement", InColumn({
                                        Bit("&Rouvrir les documents de la dernière session", Files.Flags, lfReopenDocs),
                                        Bit("Mé&moriser la position du curseur", Files.Flags, lfKeepCaret),
                                        Bit("Ouvrir dans &Veltrano les documents liés", Files.Flags, lfOpenLinkedDocs),
                                        Bit("Récupérer les ima&ges sur l'Internet", Files.Flags, lfDownloadPictures),
                                        Check("Essayer le même mot &de passe sur tous les documents cryptés",
                                              Files.ReuseEncPass != 0, [](bool on) { Files.ReuseEncPass = on; }),
                                    })),
              InGroup("Enregistrement",
                      InColumn({
                          compact,
                          binary,
                          Bit("À l'enregistrement de nouveaux documents,\rs&uggérer un nom à partir du document",
                              Files.Flags, lfSuggestFileName),
                          Bit("&Propriétés du document à l'enregistrement", Files.Flags, lfAskProperties),
                          Bit("\"Enregistrer sous\" propose d'enregistrer dans &le même dossier", General.Flags,
                              gfSaveAsSameFolder),
                      })),
              InGroup("Texte pur", InColumn({InGrid(2, {Label("&Encodage à l'enregistrement :"), encoding,
                                                        Label("Fins de l&igne :"), lineEnds}),
                                             Bit("Tou&jours confirmer l'encodage à l'ouverture", Files.Flags,
                                                 lfConfirmTextImport)})),
              InGroup("Images enregistrées",
                      InGrid(2, {Label("Début des &noms :"), pictureNames, Label("C&hiffres du numéro :"),
                                 InRow({Number(EditedOptions.Last.PicNumberDigits, 1, 10)})})),
          }),
      InGroup("Sauvegardes et modèles",
              InColumn({InRow({Label("&Copies de secours toutes les"), Number(Files.AutoSave, 0, 120),
                               Label("minutes (0 : jamais)")}),
                        InRow({AddButton("&Options de sauvegarde...", [] { ExecuteCommand(cmBackupOptions); }),
                               AddButton("&Formats et modèles...", [] { ExecuteCommand(cmDocFormats); })})})),
  });
}

// --- Orthographe

TLayout TOptionsEditorForm::SpellingPage() {
  // The boxes are kept twice: as layouts in the order of display, and with their flags so that
  // later options can find the one they need.
  std::vector<TLayout> checks;
  std::vector<std::pair<uint16_t, TCheckBox*>> boxes;
  // An option can only be linked to a box that already exists, so SpellOptions must list the
  // needed option before those that depend on it. One whose need is not found among the earlier
  // flags stays independent.
  for (const TSpellOption& option : SpellOptions) {
    TCheckBox* const box = Bit(option.Caption, General.SCFlags, option.Flag);
    for (const auto& [flag, needed] : boxes)
      if (flag == option.Needs) EnableWith(needed, box);
    // Added after the search, so an option is never linked to itself.
    boxes.emplace_back(option.Flag, box);
    checks.push_back(box);
  }
  auto* const languages = new TComboBox(this);
  languages->SetWidth(ScaleDialogUnit(260));
  FillLanguageBox(*languages, DefaultCharFormat()[cpLanguage]);
  // The number of the language travels as the object of the selected entry. When that is 0, no
  // dictionary is opened.
  TButton* const edit = AddButton("M&odifier...", [languages] {
    if (const intptr_t language = languages->GetSelectedObject()) EditUserDictionary(static_cast<int32_t>(language));
  });
  return InColumn({InGroup("Vérification", InColumn(std::move(checks))),
                   InGroup("Dictionnaires personnels", InRow({Label("&Langue :"), languages, edit}))});
}
