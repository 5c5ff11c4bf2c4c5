// French texts of menus, toolbars and the status of commands.
#pragma once

// --- Categories of commands

inline constexpr const char* CommandCategories[] = {
    "Fichier",
    "Édition",
    "Police",
    "Paragraphe",
    "Insertion",
    "Affichage",
    "Outils",
    "Perso 1",
    "Perso 2",
    "Perso 3",
    "Historique\rdes hyperliens",
    "Hyperlien",
    "Table\rdes matières",
    "Index",
    "Projet\rde documents",
    "En-tête &\rpied de page",
    "Liste à puces",
    "Liste numérotée",
    "Côte à côte",
    "Tableau",
    "Image",
    "Ligne\rhorizontale",
    "Note de\rbas de page",
    "Note de fin",
    "Note de bas de page\r& Note de fin",
    "Saut de section",
    "Spot",
    "Fractionner",
    "Lettrine",
    "Aperçu avant\rimpression",
    "Aide",
    "Barre des documents",
    "Toutes les commandes",
};

// --- Menu captions that change with the state: the first form, then the other

inline constexpr const char* UndoRedoCaptions[] = {"&Annuler", "&Rétablir"};
// The "&" marks the access key, here A or M according to the form shown.
inline constexpr const char* ShowHideCaptions[] = {"&Afficher", "&Masquer"};
// Index 0 adds the space and index 1 takes it away. Both forms keep the access key on the last
// word, so the key does not change with the state.
inline constexpr const char* SpaceBeforeCaptions[] = {"Augmenter l'espacement &avant", "Supprimer l'espacement &avant"};
inline constexpr const char* SpaceAfterCaptions[] = {"Augmenter l'espacement &après", "Supprimer l'espacement &après"};
// "&&" shows one "&" and sets no access key: the first form reads "Ajouter espacement avant &
// après".
inline constexpr const char* SpaceBothCaptions[] = {"Ajouter espacement avant && après",
                                                    "Supprimer espacement avant && après"};
// From the text to the note, then from the note back to its reference in the text.
inline constexpr const char* GoToFootnoteCaptions[] = {"&Atteindre la note de bas de page",
                                                       "&Atteindre l'appel de note"};
// The second form is word for word that of GoToFootnoteCaptions, so the caption alone doesn't tell
// which kind of note is meant.
inline constexpr const char* GoToEndnoteCaptions[] = {"&Atteindre la note de fin", "&Atteindre l'appel de note"};
// The list with levels comes first, the simple one second; NumberListCaptions keeps the same
// order, so one index suits both.
inline constexpr const char* BulletListCaptions[] = {"&Liste hiérarchisée à puces", "&Liste à puces"};
inline constexpr const char* NumberListCaptions[] = {"&Liste hiérarchisée numérotée", "&Liste numérotée"};
// Neither form has an access key.
inline constexpr const char* PortableCaptions[] = {"Installer sur lecteur amovible", "Installer sur PC"};

// One note, and several.
inline constexpr const char* SelectFootnoteRefs[] = {"&Sélectionner l'appel de note de bas de page",
                                                     "&Sélectionner les appels de note de bas de page"};
// Index 0 is the singular and index 1 the plural, as in the other arrays of this group.
inline constexpr const char* SelectEndnoteRefs[] = {"&Sélectionner l'appel de note de fin",
                                                    "&Sélectionner les appels de note de fin"};
// The access keys tell the selecting commands apart: S for a reference, L here for footnotes, T in
// SelectEndnotes. Moving an "&" can make two of them share a key.
inline constexpr const char* SelectFootnotes[] = {"Sé&lectionner la note de bas de page",
                                                  "Sé&lectionner les notes de bas de page"};
inline constexpr const char* SelectEndnotes[] = {"Sélec&tionner la note de fin", "Sélec&tionner les notes de fin"};
// Both forms use C, as ConvertToEndnotes does.
inline constexpr const char* ConvertToFootnotes[] = {"&Convertir en note de bas de page",
                                                     "&Convertir en notes de bas de page"};
inline constexpr const char* ConvertToEndnotes[] = {"&Convertir en note de fin", "&Convertir en notes de fin"};
// P is the key for deleting footnotes and endnotes alike, in singular and plural.
inline constexpr const char* DeleteFootnotes[] = {"Su&pprimer la note de bas de page",
                                                  "Su&pprimer les notes de bas de page"};
inline constexpr const char* DeleteEndnotes[] = {"Su&pprimer la note de fin", "Su&pprimer les notes de fin"};

// One for each kind of table selection: cells, columns, rows, the table.
inline constexpr const char* DeleteCellsCaptions[] = {"S&upprimer les cellules...", "S&upprimer les colonnes",
                                                      "S&upprimer les lignes", "S&upprimer le tableau"};

// --- Lists offered by toolbars

inline constexpr const char* ColumnPresets[] = {"1 colonne",  "3 colonnes", "5 colonnes", "Gauche",
                                                "2 colonnes", "4 colonnes", "6 colonnes", "Droite"};

// What the browse buttons look for (LastChoices.NavObjType).
inline constexpr const char* BrowsePrevious[] = {
    "Recherche précédente", "Image précédente", "Titre précédent",   "Section précédente",
    "Page précédente",      "Champ précédent",  "Lien précédent",    "Signet précédent",
    "Note précédente",      "Note précédente",  "Tableau précédent",
};
// Runs in step with BrowsePrevious, so one index gives both directions: 2 is "Titre précédent"
// there and "Titre suivant" here. The note text stands twice, at 8 and 9, and both places are
// needed to keep tables at 10. A new entry belongs at the same place in both arrays.
inline constexpr const char* BrowseNext[] = {
    "Recherche suivante", "Image suivante", "Titre suivant", "Section suivante", "Page suivante",   "Champ suivant",
    "Lien suivant",       "Signet suivant", "Note suivante", "Note suivante",    "Tableau suivant",
};

// Pages of the wizard that sets up the interface.
inline constexpr const char* WizardPages[] = {
    "Style des barres d'outils",
    "Boutons de barres d'outils",
    "Barre des documents",
    "Barres d'outils masquées automatiquement",
    "Le pupitre de commande",
    "Couleurs",
    "Règles",
    "Texte du document",
    "Sauvegardes",
};
