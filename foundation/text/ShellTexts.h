// French texts of the main window, its status bar, and the pages of the control board that describe a document.
// In the descriptions, the characters 1, 2 and 3 enclose a link (1, 2, its number, 3, its text, 1), 12 begins and ends
// bold, and 15 marks a line in grey.
#pragma once

// --- Status bar

// One for each panel: bit n of ViewOptions.SBarPanels3 shows panel n.
inline constexpr const char* StatusPanelNames[] = {
    "Position du curseur (page et section)",
    "Position du curseur (ligne et colonne)",
    "Modifié",
    "Mode Insertion/Refrappe",
    "Icônes d'état",
    "Code de langue au point d'insertion",
    "État de la vérification orthographique",
    "Caractères sans espaces",
    "Caractères avec espaces",
    "Mots",
    "Taille du fichier",
    "Durée d'écriture",
    "Vitesse d'écriture",
    "Objectif d'écriture",
    "Brouillon avec mise en page partielle",
    "Brouillon sans mise en page",
    "Mise en page complète",
    "Réglette de zoom",
    "Zoom",
    "Mode de couleur",
};
// Inserting is 0 and overtyping is 1, in the order in which the name of panel 3 in
// StatusPanelNames puts them.
inline constexpr const char* TypingModes[] = {"Insertion", "Refrappe"};
// The texts carry no key but their position: 0 for an available backup copy, 1 for a document
// restored from one, 2 for an encrypted COD document. Inserting a text before another one
// renumbers those after it.
inline constexpr const char* StateIcons[] = {
    "Copie de secours disponible",
    "Document restauré (copie de secours)",
    "Document COD crypté",
};

// What is counted: the document, the selected documents, the selection.
inline constexpr const char* CharCountHints[] = {
    "Nombre de caractères dans le document (sans les espaces)",
    "Nombre de caractères dans les documents sélectionnés (sans les espaces)",
    "Nombre de caractères dans la sélection (sans les espaces)",
};
// The subjects stand in the order of CharCountHints, so one index serves both arrays. Only the
// words in brackets differ, with spaces instead of without.
inline constexpr const char* CharSpaceCountHints[] = {
    "Nombre de caractères dans le document (avec les espaces)",
    "Nombre de caractères dans les documents sélectionnés (avec les espaces)",
    "Nombre de caractères dans la sélection (avec les espaces)",
};
// Again the document, the selected documents and the selection, so that index 1 means the same as
// in the two character counts.
inline constexpr const char* WordCountHints[] = {
    "Nombre de mots dans le document",
    "Nombre de mots dans les documents sélectionnés",
    "Nombre de mots dans la sélection",
};
// Just two texts, for one file and for several, because a selection of text has no file size.
// Index 2, valid in the hints for characters and words, would read past the end here.
inline constexpr const char* FileSizeHints[] = {
    "Taille du fichier",
    "Taille combinée des fichiers sélectionnés",
};
// One for each TSpellingState.
inline constexpr const char* SpellingStates[] = {
    "La vérification automatique de l'orthographe est désactivée",
    "La vérification automatique de l'orthographe est impossible : aucun dictionnaire n'est installé pour cette langue",
    "Vérification de l'orthographe en cours",
    "Vérification terminée : aucune erreur",
    "Vérification terminée : le document contient des erreurs",
    "Vérification terminée : une partie du texte est dans une langue dont aucun dictionnaire n'est installé",
};

// --- Document windows

inline constexpr const char* DragHints[] = {
    "Déplacez votre sélection vers sa destination. Maintenez la touche Ctrl enfoncée si vous ne voulez que l'y copier.",
    "Copie de la sélection... Amenez le pointeur jusqu'à sa cible.",
    "Choisissez le point d'insertion de la copie...",
};
// While white space is shown, and while it is hidden.
inline constexpr const char* PageGapHints[] = {
    "Un double-clic masque les blancs",
    "Un double-clic affiche les blancs",
};
// What the dialogs that open and save offer.
inline constexpr const char* FileDialogOptions[] = {
    "Ouvrir en\rlecture seule",
    "Déplacer\rle fichier",
};
// The scope widens with the index: 0 is the current document, 1 the selected documents, 2 all of
// them.
inline constexpr const char* SearchScopes[] = {
    "Chercher dans document courant",
    "Chercher dans documents sélectionnés",
    "Chercher dans tous les documents",
};
// A single text and not an array, so it is used without an index.
inline constexpr const char* ObjectChooserTitle = "Type d'objet";
// The %d takes the number of fragments as an int; index 0 is for selected ones and 1 for protected
// ones. With 3, the first reads "Fragments sélectionnés (3) :".
inline constexpr const char* FragmentLabels[] = {
    "Fragments sélectionnés (%d) :",
    "Fragments protégés (%d) :",
};

// --- Installing to a removable drive, and from there to a computer

inline constexpr const char* PortableIntroductions[] = {
    "Installé sur un lecteur amovible (clé USB, disque dur externe, etc.), le traitement de texte Veltrano devient "
    "nomade et voyage avec vous.\r\r\rCette copie nomade de Veltrano peut alors être exécutée sur n'importe quel "
    "ordinateur, directement depuis le lecteur amovible. Aucune installation n'est nécessaire. Tout ce que vous avez à "
    "faire est de brancher le lecteur amovible sur le PC hôte, puis de lancer Veltrano depuis le lecteur amovible "
    "lui-même : Veltrano utilisera automatiquement les paramètres de configuration stockés sur le lecteur amovible. Si "
    "vous modifiez ces paramètres de configuration, ils seront automatiquement sauvegardés sur le lecteur amovible. En "
    "conséquence, vous ne laisserez aucune trace du passage de Veltrano sur le PC hôte.\r\r\rCliquez sur \"Suite\" "
    "pour continuer.",
    "Cette procédure installera une copie non nomade du traitement de texte Veltrano sur l'actuel ordinateur "
    "hôte.\r\rCliquez sur \"Suite\" pour continuer.",
};
// Index 0 asks for a removable drive and 1 for a fixed disk. PortableIntroductions and
// PortableNotes use the same order, so one index for the direction of the copy must go to all
// three, or the user reads about the wrong target.
inline constexpr const char* PortableDestinations[] = {
    "Veuillez choisir le lecteur amovible et le dossier où vous voulez installer Veltrano :",
    "Veuillez choisir le lecteur de disque fixe et le dossier où vous voulez installer Veltrano :",
};
// Adjacent literals are joined into one text, and only the comma after the fourth piece separates
// the two notes. Without it the array would hold a single long note and index 1 would be out of
// range. Both notes end with the warning that Veltrano files already at the destination get
// replaced, which is to be kept when the wording changes.
inline constexpr const char* PortableNotes[] = {
    "Tous les fichiers et les paramètres de configuration de votre version standard de Veltrano seront automatiquement "
    "copiés sur ce lecteur amovible. En fait, un clone nomade de votre exemplaire standard de Veltrano sera créé sur "
    "le lecteur amovible.\r\rNotez que tous les fichiers de Veltrano qui se trouveraient déjà sur le lecteur amovible "
    "seront alors remplacés par les fichiers correspondants de votre exemplaire standard de Veltrano.",
    "Tous les fichiers et les paramètres de configuration de votre version nomade de Veltrano seront automatiquement "
    "copiés sur ce lecteur fixe. En fait, un clone non nomade de votre exemplaire nomade de Veltrano sera créé sur "
    "votre PC.\r\rNotez que tous les fichiers de Veltrano qui se trouveraient déjà sur votre PC seront alors remplacés "
    "par les fichiers correspondants de votre exemplaire nomade de Veltrano.",
};

// --- Description of a section

inline constexpr const char* SectionGroups[] = {
    "Sauts de section",
    "Mise en page",
    "Colonnes",
    "Numérotation des pages",
    "Numérotation des lignes",
    "En-têtes/Pieds de page",
    "Notes de bas de page/de fin",
};
// In lower case, so that they can stand inside a sentence. The order is continuous, next page,
// even page, odd page: even comes before odd, as it does in the header and footer texts below.
inline constexpr const char* SectionBreakWords[] = {
    "saut de section continu",
    "saut de section page suivante",
    "saut de section page paire",
    "saut de section page impaire",
};
// Portrait is 0 and landscape is 1.
inline constexpr const char* OrientationWords[] = {
    "orientation portrait",
    "orientation paysage",
};
// Here 0 restarts on each page, 1 in each section, and 2 never restarts. NoteNumberRestarts runs
// the other way round, so an index for line numbers must not be used for notes.
inline constexpr const char* LineNumberRestarts[] = {
    "page par page",
    "section par section",
    "continue",
};
// Here 0 goes on from the previous section, 1 restarts in each section and 2 on each page. That is
// the reverse of LineNumberRestarts: index 0 means no restart for notes, but a restart on every
// page for lines.
inline constexpr const char* NoteNumberRestarts[] = {
    "numéroter à la suite de la section précédente",
    "recommencer la numérotation à chaque nouvelle section",
    "recommencer la numérotation à chaque nouvelle page",
};
// Index 0 puts the notes right beneath the text, 1 at the bottom of the page.
inline constexpr const char* FootnotePlaces[] = {
    "sous le texte",
    "en bas de page",
};
// Index 0 is the end of the section, 1 the end of the document. The words have no article or
// preposition, unlike those of HeaderFooterWords.
inline constexpr const char* EndnotePlaces[] = {
    "fin de section",
    "fin de document",
};
// Header is 0 and footer is 1. The article belongs to the text because it differs between the two:
// "l'en-tête", but "le pied de page". The index is not a THeaderSlot, in which 1 is the header of
// odd pages.
inline constexpr const char* HeaderFooterWords[] = {
    "l'en-tête",
    "le pied de page",
};

// One for each THeaderSlot.
inline constexpr const char* HeaderFooterEmpty[] = {
    "En-tête de page paire vide. %s ou %s",    "En-tête de page impaire vide. %s ou %s",
    "Pied de page paire vide. %s ou %s",       "Pied de page impaire vide. %s ou %s",
    "En-tête de première page vide. %s ou %s", "Pied de première page vide. %s ou %s",
};
// Same six slots as in HeaderFooterEmpty, but with one %s where the texts for empty and for
// present ones have two. The number of arguments therefore depends on the array chosen, not on the
// slot.
inline constexpr const char* HeaderFooterNone[] = {
    "Sans en-tête de page paire spécifique. %s",    "Sans en-tête de page impaire spécifique. %s",
    "Sans pied de page paire spécifique. %s",       "Sans pied de page impaire spécifique. %s",
    "Sans en-tête de première page spécifique. %s", "Sans pied de première page spécifique. %s",
};
// The slots run across the lines, three to a line: even header, odd header, even footer, then odd
// footer, first-page header, first-page footer. Slots 4 and 5 break the pattern of the first four,
// where headers fill 0 and 1 and footers 2 and 3.
inline constexpr const char* HeaderFooterPresent[] = {
    "En-tête de page paire. %s ou %s", "En-tête de page impaire. %s ou %s",  "Pied de page paire. %s ou %s",
    "Pied de page impaire. %s ou %s",  "En-tête de première page. %s ou %s", "Pied de première page. %s ou %s",
};
// Each takes four arguments in this order: the section's number twice as int, then two texts. The
// first text follows "de la", so it must be a feminine noun without article; the second stands as
// a sentence whose full stop the pattern adds. With 3, 3 and "section 2", slot 0 says that section
// 3 has no even header of its own and that its even pages use "l'en-tête de page paire de la
// section 2".
inline constexpr const char* HeaderFooterInherited[] = {
    "Aucun en-tête de page paire spécifique n'est associé à la section %d. Les pages paires de la section %d utilisent "
    "actuellement l'en-tête de page paire de la %s. %s.",
    "Aucun en-tête de page impaire spécifique n'est associé à la section %d. Les pages impaires de la section %d "
    "utilisent actuellement l'en-tête de page impaire de la %s. %s.",
    "Aucun pied de page paire spécifique n'est associé à la section %d. Les pages paires de la section %d utilisent "
    "actuellement le pied de page paire de la %s. %s.",
    "Aucun pied de page impaire spécifique n'est associé à la section %d. Les pages impaires de la section %d "
    "utilisent actuellement le pied de page impaire de la %s. %s.",
    "Aucun en-tête de première page spécifique n'est associé à la section %d. La première page de la section %d "
    "utilise actuellement l'en-tête de première page de la %s. %s.",
    "Aucun pied de première page spécifique n'est associé à la section %d. La première page de la section %d utilise "
    "actuellement le pied de première page de la %s. %s.",
};
// One %d, the number of the section that gets the new header or footer, and no full stop at the
// end. Slot 3 with section 2 gives "Créer un pied de page impaire spécifique de la section 2".
inline constexpr const char* HeaderFooterCreate[] = {
    "Créer un en-tête de page paire spécifique de la section %d",
    "Créer un en-tête de page impaire spécifique de la section %d",
    "Créer un pied de page paire spécifique de la section %d",
    "Créer un pied de page impaire spécifique de la section %d",
    "Créer un en-tête de première page spécifique de la section %d",
    "Créer un pied de première page spécifique de la section %d",
};

// --- Description of a document's formatting

inline constexpr const char* FormattingGroups[] = {
    "Format de police",  "Format de paragraphe",  "Styles", "Langues", "Objets et caractères spéciaux", "Champs",
    "Styles inutilisés", "Hyperliens sans cible",
};
// Singular at 0 and plural at 1, so a count has to be turned into one of these two indexes first;
// the count itself is no index.
inline constexpr const char* FragmentWords[] = {"fragment", "fragments"};

// What is described: the document, the header or the footer in which the caret is, the selection, or the place of the
// caret.
inline constexpr const char* CommonFormats[] = {
    "\rMise en forme du document :\x01\x02%d\x03%s\x01%s.",
    "\rMise en forme de l'en-tête actif :\x01\x02%d\x03%s\x01%s.",
    "\rMise en forme du pied de page actif :\x01\x02%d\x03%s\x01%s.",
    "\rMise en forme de la sélection :\x01\x02%d\x03%s\x01%s.",
    "\rMise en forme au point d'insertion :\x01\x02%d\x03%s\x01%s.",
};
// The five subjects keep the order of CommonFormats: document, header, footer, selection, caret.
// These texts have no placeholders. They end with the code 15 but don't begin with it or with a
// line break, unlike those of NoObjects.
inline constexpr const char* FontMatchesStyles[] = {
    "Le format de police du document correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de police de l'en-tête actif correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de police du pied de page actif correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de police de la sélection correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de police au point d'insertion correspond totalement à la mise en forme prévue par les styles.\x0F",
};
// The counterpart for paragraphs, with the same subjects in the same order, so the index that
// picks a text in FontMatchesStyles picks the matching one here. A subject added to one of these
// arrays has to be added to all of them at the same position.
inline constexpr const char* ParagraphMatchesStyles[] = {
    "Le format de paragraphe du document correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de paragraphe de l'en-tête actif correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de paragraphe du pied de page actif correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de paragraphe de la sélection correspond totalement à la mise en forme prévue par les styles.\x0F",
    "Le format de paragraphe au point d'insertion correspond totalement à la mise en forme prévue par les styles.\x0F",
};
// Two arguments: the link's number as int, then the text to show, here the language. With 5 and
// "Français" the text ends in the codes 1 and 2, "5", the code 3, "Français", the code 1 and a
// full stop. The full stop stays outside the link. CommonFormats has the same link but takes a
// third argument after it.
inline constexpr const char* OneLanguage[] = {
    "\rLe texte du document est associé à la langue \x01\x02%d\x03%s\x01.",
    "\rLe texte de l'en-tête actif est associé à la langue \x01\x02%d\x03%s\x01.",
    "\rLe texte du pied de page actif est associé à la langue \x01\x02%d\x03%s\x01.",
    "\rLe texte de la sélection est associé à la langue \x01\x02%d\x03%s\x01.",
    "\rLe texte au point d'insertion est associé à la langue \x01\x02%d\x03%s\x01.",
};
// The code 15 stands at both ends, with the line break inside the pair. A \x escape takes in all
// the hex digits that follow it, so a text that begins with a digit or a letter from a to f can't
// come straight after \x0F; here \r or the end of the literal stops the escape.
inline constexpr const char* NoObjects[] = {
    "\x0F\rLe texte du document ne comprend ni objet ni caractère spécial.\x0F",
    "\x0F\rLe texte de l'en-tête actif ne comprend ni objet ni caractère spécial.\x0F",
    "\x0F\rLe texte du pied de page actif ne comprend ni objet ni caractère spécial.\x0F",
    "\x0F\rLe texte de la sélection ne comprend ni objet ni caractère spécial.\x0F",
    "\x0F\rLe texte au point d'insertion ne comprend ni objet ni caractère spécial.\x0F",
};
// Plural and lower case throughout, from section breaks at 0 to drop caps at 20. The position is
// the only tie between a kind and its name. SpecialInsertChars has another order and also holds
// signs such as © that have no name here, so its indexes don't fit this array.
inline constexpr const char* ObjectKinds[] = {
    "sauts de section",
    "sauts de colonne",
    "sauts de page",
    "sauts de ligne",
    "caractères de tabulation",
    "espaces insécables",
    "traits d'union insécables",
    "tirets cadratin",
    "tirets demi-cadratin",
    "espaces cadratin",
    "espaces 1/2 cadratin",
    "espaces 1/4 cadratin",
    "traits d'union conditionnels",
    "images alignées sur le texte",
    "images flottantes",
    "lignes horizontales",
    "tableaux",
    "appels de notes de bas de page",
    "appels de notes de fin",
    "hyperliens",
    "lettrines",
};
// The caret is 0 and the selection is 1. The preposition is part of each text, since the two need
// different ones: "au" and "de la".
inline constexpr const char* InspectorSubjects[] = {"au point d'insertion", "de la sélection courante"};
// The whole document comes last here, at 2, after the header at 0 and the footer at 1. In
// CommonFormats the document is 0 and the other two follow, so an index has to be converted
// between them.
inline constexpr const char* InspectorWholes[] = {"de l'en-tête actif", "du pied de page actif", "de tout le document"};
