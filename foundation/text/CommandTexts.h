// French texts of menus, toolbars and the status of commands.
#pragma once

// --- Why a command is disabled; follows "car". By reason.

inline constexpr const char* DisabledReasons[] = {
    "il n'y a pas de document actif",
    "le document actif n'a pas besoin d'être enregistré",
    "aucun des documents ouverts n'a besoin d'être enregistré",
    "le mode d'affichage actuel n'est pas le mode avec \"mise en page complète\"",
    "le document actif n'a qu'une seule page",
    "il n'y a aucune action à annuler",
    "il n'y a aucune action à rétablir",
    "il n'y a aucune sélection dans le document actif",
    "la portion de document sélectionnée dans le document actif ne comprend que des caractères de type \"fin de "
    "ligne\"",
    "le Presse-papiers ne contient aucun format de données utilisable",
    "tous les éléments de la sélection actuelle sont visibles dans la fenêtre de document",
    "le document actif contient une sélection multiple",
    "un seul paragraphe est sélectionné",
    "la sélection contient des tableaux",
    "la sélection contient la dernière marque de fin de paragraphe d'une note de bas de page et/ou de fin",
    "la sélection contient des champs et des signets complexes",
    "la sélection contient des sauts de colonne, de page, ou de section",
    "le document actif est le pique-notes",
    "le pique-notes est vide ou n'a pas été chargé",
    "aucune mise en forme de police de caractères n'a été copiée",
    "aucune mise en forme de paragraphe n'a été copiée",
    "le mode Pinceau à formats est actif",
    "un en-tête ou un pied de page est en cours d'édition",
    "des en-têtes ou des pieds de page sont sélectionnés",
    "le mode Aperçu avant impression est actif",
    "cet élément de fenêtre n'est pas disponible sous le mode Plein écran",
    "le mode d'affichage \"Brouillon sans mise en page\" est actif",
    "il faut qu'il y ait au moins deux documents ouverts",
    "l'historique de navigation des hyperliens ne comprend plus aucune cible où vous ne vous soyez déjà rendu(e)",
    "l'en-tête ou pied de page actif est le premier en-tête ou pied de page de ce document",
    "la sélection comprend plusieurs hyperliens",
    "les hyperliens sélectionnés affichent déjà tous l'URL qui leur est associée",
    "la sélection comprend plusieurs notes",
    "la sélection comprend des éléments de liste appartenant à différents niveaux",
    "la taille de puce actuelle est trop petite",
    "la taille de numéro actuelle est trop petite",
    "la taille de puce actuelle est trop grande",
    "la taille de numéro actuelle est trop grande",
    "la sélection ne comprend aucun élément de liste de niveau 2 ou supérieur",
    "la sélection ne comprend aucun élément de liste de niveau 8 ou inférieur",
    "la liste actuelle est sous le contrôle des styles et le niveau de liste visé n'est associé à aucun style",
    "les éléments de liste sélectionnés n'utilisent pas d'images comme puces",
    "la liste actuelle est contrôlée par les styles",
    "les éléments de liste sélectionnés sont les premiers éléments de cette liste",
    "il n'y a pas ci-dessus de liste numérotée que l'on puisse continuer",
    "la présente sélection ne comprend pas de cellules multiples",
    "il n'est pas possible de fusionner les cellules sélectionnées",
    "la sélection comprend des lignes non contiguës",
    "il n'y a qu'une seule ligne de sélectionnée",
    "le tableau ne contient qu'une seule ligne",
    "les colonnes de tableau sélectionnées ne peuvent pas être égalisées",
    "ce tableau contient des cellules fusionnées verticalement, et des lignes qui n'ont pas le même nombre de cellules",
    "ce tableau contient des cellules fusionnées verticalement, et les bordures des cellules ne sont pas identiques "
    "sur toutes les lignes",
    "il n'y a qu'une seule cellule par ligne dans ce tableau",
    "cette table des matières ne contient aucun renvoi de page automatique",
    "ce document ne contient aucun paragraphe associé au style \"Titre 1\"",
    "ce document ne contient aucun paragraphe associé au style \"Titre 1\" ou \"Titre 2\"",
    "ce document ne contient aucun paragraphe associé aux styles \"Titre 1\" à \"Titre %d\"",
    "certains des titres sélectionnés sont de niveau 1 et ne peuvent pas être promus à un niveau plus élevé",
    "certains des titres sélectionnés sont de niveau %d et ne peuvent pas être rétrogradés à un niveau inférieur",
    "il n'y a aucun signet dans ce document",
    "il n'y a qu'une section dans ce document",
    "aucune section n'est sélectionnée sur le pupitre de commande ci-dessus",
    "la première section du document est sélectionnée sur le pupitre de commande ci-dessus",
    "la première section du document est sélectionnée sur le pupitre de commande ci-dessus",
    "il n'y a pas de paragraphe associé avec le style \"%s\", ou alors de tels paragraphes ne se trouvent que dans des "
    "portions de document actuellement hors-limites",
    "le style \"%s\" est le style par défaut, et en tant que tel ne peut pas être supprimé",
    "aucune section n'est sélectionnée sur le pupitre de commande ci-dessus",
    "tous les éléments de liste sélectionnés sur le pupitre de commande ci-dessus le sont aussi dans la fenêtre de "
    "document",
    "la sélection faite dans le document fait déjà partie de la liste sélectionnée sur le pupitre de commande "
    "ci-dessus",
    "la palette de formats est vide",
    "la palette de formats par défaut est déjà chargée",
    "aucun insert n'est sélectionné sur le pupitre de commande ci-dessus",
    "le document actif vient d'être créé et il n'existe pas encore de fichier correspondant sur un support permanent",
    "aucun format de police ou de paragraphe n'a encore été copié",
    "aucun mot mal orthographié n'est présent dans la sélection",
    "la sélection contient des fragments associés à des langues différentes",
    "aucune note de bas de page n'est sélectionnée",
    "aucune note de fin n'est sélectionnée",
    "aucune note n'est sélectionnée",
    "il n'y a pas de fenêtre de document susceptible d'être minimisée",
    "il n'y a pas de fenêtre de document qui aurait été auparavant minimisée avec la commande \"Tout réduire\"",
    "aucun tableau n'est sélectionné",
    "aucune image n'est sélectionnée",
    "les images sélectionnées s'affichent alignées sur le texte",
    "les images sélectionnées contiennent trop peu de couleurs différentes",
    "aucun saut de section n'est sélectionné",
    "aucune liste à puces n'est sélectionnée",
    "aucune liste automatique n'est sélectionnée",
    "aucun en-tête ou pied de page n'est sélectionné",
    "on ne peut répéter comme ligne(s) d'en-tête d'un tableau que sa première ligne ou une séquence continue de "
    "plusieurs de ses premières lignes",
    "plusieurs signets sont sélectionnés sur le volet \"Signets\" du pupitre de commande",
    "il n'y a pas de marque d'index dans le document",
    "plusieurs marques d'index sont sélectionnées sur le volet \"Index\"",
    "aucun sommaire n'est sélectionné",
    "aucun index n'est sélectionné",
    "aucun fragment n'est protégé",
    "aucun fragment n'est sélectionné dans le pupitre de commande ci-dessus",
    "ce fragment est déjà protégé dans le document actif",
    "aucun signet n'est sélectionné dans le pupitre de commande ci-dessus",
    "le spot est éteint",
    "ce nombre n'est associé à aucun des documents ouverts",
    "le fractionnement est désactivé",
    "la sélection contient des titres associés à du texte masqué",
    "ça ne peut pas s'appliquer aux objets sélectionnés",
    "la sélection comprend plusieurs images",
    "l'image sélectionnée n'a pas de point d'habillage",
    "le premier paragraphe sélectionné est vide ou commence par un blanc ou un caractère spécial",
    "la sélection contient des paragraphes associés à des styles différents",
    "aucun des documents sélectionnés ne peut être supprimé",
    "cette fonction n'est pas encore disponible",
    "le curseur ou la sélection se trouve dans une note",
    "aucun projet de documents n'est ouvert",
    "le document tient dans la largeur de sa fenêtre",
    "les barres d'outils sont masquées",
    "les barres d'outils de style classique restent en haut de la fenêtre",
    "aucune durée d'écriture n'a été mesurée",
    "le Presse-papiers ne contient pas de cellules de tableau",
    "le Presse-papiers ne contient pas de colonnes entières",
    "le curseur d'insertion n'est pas dans une cellule de tableau, ou du texte est sélectionné",
    "le curseur d'insertion n'est pas dans la première ligne du tableau",
    "la recherche utilise des caractères génériques",
    "l'historique des recherches est vide",
    "aucun hyperlien n'est sélectionné",
};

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
// Lists whose entries can have hot keys of their own.
inline constexpr const char* ParameterLists[] = {"Polices", "Tailles de police", "Couleurs de police",
                                                 "Couleurs de surlignage"};

// --- Menu captions that change with the state: the first form, then the other

inline constexpr const char* UndoRedoCaptions[] = {"&Annuler", "&Rétablir"};
inline constexpr const char* ShowHideCaptions[] = {"&Afficher", "&Masquer"};
inline constexpr const char* SpaceBeforeCaptions[] = {"Augmenter l'espacement &avant", "Supprimer l'espacement &avant"};
inline constexpr const char* SpaceAfterCaptions[] = {"Augmenter l'espacement &après", "Supprimer l'espacement &après"};
inline constexpr const char* SpaceBothCaptions[] = {"Ajouter espacement avant && après",
                                                    "Supprimer espacement avant && après"};
inline constexpr const char* GoToFootnoteCaptions[] = {"&Atteindre la note de bas de page",
                                                       "&Atteindre l'appel de note"};
inline constexpr const char* GoToEndnoteCaptions[] = {"&Atteindre la note de fin", "&Atteindre l'appel de note"};
inline constexpr const char* BulletListCaptions[] = {"&Liste hiérarchisée à puces", "&Liste à puces"};
inline constexpr const char* NumberListCaptions[] = {"&Liste hiérarchisée numérotée", "&Liste numérotée"};
inline constexpr const char* PortableCaptions[] = {"Installer sur lecteur amovible", "Installer sur PC"};

// One note, and several.
inline constexpr const char* SelectFootnoteRefs[] = {"&Sélectionner l'appel de note de bas de page",
                                                     "&Sélectionner les appels de note de bas de page"};
inline constexpr const char* SelectEndnoteRefs[] = {"&Sélectionner l'appel de note de fin",
                                                    "&Sélectionner les appels de note de fin"};
inline constexpr const char* SelectFootnotes[] = {"Sé&lectionner la note de bas de page",
                                                  "Sé&lectionner les notes de bas de page"};
inline constexpr const char* SelectEndnotes[] = {"Sélec&tionner la note de fin", "Sélec&tionner les notes de fin"};
inline constexpr const char* ConvertToFootnotes[] = {"&Convertir en note de bas de page",
                                                     "&Convertir en notes de bas de page"};
inline constexpr const char* ConvertToEndnotes[] = {"&Convertir en note de fin", "&Convertir en notes de fin"};
inline constexpr const char* DeleteFootnotes[] = {"Su&pprimer la note de bas de page",
                                                  "Su&pprimer les notes de bas de page"};
inline constexpr const char* DeleteEndnotes[] = {"Su&pprimer la note de fin", "Su&pprimer les notes de fin"};

// By kind of table selection: cells, columns, rows, the table.
inline constexpr const char* DeleteCellsCaptions[] = {"Supprimer les cellules...", "Supprimer les colonnes",
                                                      "Supprimer les lignes", "Supprimer le tableau"};
// Also the titles of the dialog.
inline constexpr const char* InsertTableCaptions[] = {"Insérer un tableau", "Convertir le texte en tableau"};

// --- Lists offered by toolbars

// After the percentages of the zoom.
inline constexpr const char* ZoomNames[] = {"Largeur de page", "Largeur du texte", "Pages entières", "Deux pages"};

inline constexpr const char* ColumnPresets[] = {"1 colonne",  "3 colonnes", "5 colonnes", "Gauche",
                                                "2 colonnes", "4 colonnes", "6 colonnes", "Droite"};

// What the browse buttons look for (GeneralOptions.NavObjType).
inline constexpr const char* BrowsePrevious[] = {
    "Recherche précédente", "Image précédente", "Titre précédent",  "Section précédente",
    "Page précédente",      "Champ précédent",  "Lien précédent",   "Signet précédent",
    "Note précédente",      "Note précédente",  "Table précédente",
};
inline constexpr const char* BrowseNext[] = {
    "Recherche suivante", "Image suivante", "Titre suivant", "Section suivante", "Page suivante",  "Champ suivant",
    "Lien suivant",       "Signet suivant", "Note suivante", "Note suivante",    "Table suivante",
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
