// French texts of the interface that several rooms share, in tables indexed by a number of the code. What only one
// dialog or one function shows stands there; the texts of commands, documents' descriptions and dialogs have headers of
// their own beside this one. Markup: "^b" and "^d" begin and end bold, "\r" breaks a line, "&" marks the accelerator
// letter, "%s" and "%d" are replaced, "|" separates the description and the mask of a file filter. All is UTF-8.
#pragma once

inline constexpr const char* ProgramTitle = "Traitement de texte Veltrano";

// --- Message boxes

// By kind: warning, error, information, confirmation.
inline constexpr const char* MessageCaptions[] = {"Avertissement", "Erreur", "Information", "Confirmation"};

inline constexpr const char* ButtonCaptions[] = {"&Oui",        "&Non",        "OK",       "Annuler",
                                                 "A&bandonner", "&Réessayer",  "I&gnorer", "To&ut",
                                                 "Non à &tous", "Ou&i à tous", "&Aide"};

// The check boxes that switch off a question and a message.
inline constexpr const char* DontAskAgain = "Ne &plus poser la question";
inline constexpr const char* DontShowAgain = "Ne plus &afficher ce message à l'avenir";

// The names of 2 to 6 buttons in a sentence.
inline constexpr const char* ButtonLists[] = {
    "^b%s^d ou ^b%s^d",
    "^b%s^d, ^b%s^d, ou ^b%s^d",
    "^b%s^d, ^b%s^d, ^b%s^d, ou ^b%s^d",
    "^b%s^d, ^b%s^d, ^b%s^d, ^b%s^d, ou ^b%s^d",
    "^b%s^d, ^b%s^d, ^b%s^d, ^b%s^d, ^b%s^d, ou ^b%s^d",
};

// --- Documents and their formats

// By document format (TDocFormat).
inline constexpr const char* FormatNames[] = {
    "Document RTF",     "Document MS Word DOC", "Document MS Word DOCX",
    "OpenDocument ODF", "Document COD crypté",  "Document MS Write",
    "Texte pur",
};
inline constexpr const char* FormatFilters[] = {
    "Document RTF (*.rtf)|*.rtf",     "Document MS Word DOC (*.doc)|*.doc", "Document MS Word DOCX (*.docx)|*.docx",
    "OpenDocument ODF (*.odt)|*.odt", "Document COD crypté (*.cod)|*.cod",  "Document MS Write (*.wri)|*.wri",
    "Texte pur (*.txt)|*.txt",
};

// By text encoding.
inline constexpr const char* EncodingNames[] = {
    "UTF-8 (sans BOM)",
    "UTF-8 (avec BOM)",
    "Unicode",
    "Unicode (Big-Endian)",
    "Windows-1250 (Europe centrale)",
    "Windows-1251 (Cyrillique)",
    "Windows-1252 (Europe de l'Ouest)",
    "Windows-1253 (Grec)",
    "Windows-1254 (Turc)",
    "Windows-1255 (Hébreu)",
    "Windows-1256 (Arabe)",
    "Windows-1257 (Baltique)",
};
// The prompts of the choice, for reading and for writing.
inline constexpr const char* EncodingPrompts[] = {
    "Sélectionnez l'&encodage du texte :",
    "Sélectionnez l'&encodage du fichier à enregistrer :",
};

// As the desktop knows them: plain, encrypted, and projects.
inline constexpr const char* FileTypeNames[] = {"Document Veltrano", "Document Veltrano crypté",
                                                "Projet de documents Veltrano"};

inline constexpr const char* BuiltinTemplates[] = {"Normal.rtf", "Brouillon.rtf"};

// --- Parts of a document

inline constexpr const char* BreakNames[] = {
    "Saut de page",
    "Saut de colonne",
    "Saut de section (Continu)",
    "Saut de section (Page suivante)",
    "Saut de section (Page paire)",
    "Saut de section (Page impaire)",
};

// Even, odd and first pages.
inline constexpr const char* HeaderFooterNames[] = {
    "En-tête de page paire", "En-tête de page impaire",  "Pied de page paire",
    "Pied de page impaire",  "En-tête de première page", "Pied de première page",
};

// What a page setup or section format applies to.
inline constexpr const char* ApplyScopes[] = {"à tout le document", "à partir de ce point", "à la sélection",
                                              "à cette section", "aux sections sélectionnées"};

// --- Units and quotation marks

// By TMeasureUnit.
inline constexpr const char* UnitNames[] = {"Centimètres", "Pouces", "Points", "Picas", "Millimètres"};

inline constexpr const char* QuoteStyles[] = {
    "“curvilignes”", "«français»",  "„allemands 1“", "»allemands 2«", "„polonais”",
    "”suédois 1”",   "»suédois 2»", "‘anglais’",     "‹suisses›",     "「japonais」",
};

// --- Undo

// By kind of operation; they follow "Annuler" and "Rétablir".
inline constexpr const char* UndoNames[] = {
    "la commande",
    "la mise en page",
    "l'enregistrement de la sélection",
    "l'enregistrement de l'image",
    "la réduction du nombre de pages",
    "la mise en forme du paragraphe",
    "la mise en forme des tabulations",
    "l'application du style au document",
    "la modification des styles",
    "la mise en forme de la police",
    "l'application du pinceau à format",
    "le surlignage",
    "la modification de la couleur de police",
    "l'opération de collage",
    "la commande Coller tout le format",
    "la saisie de texte",
    "l'insertion de caractère",
    "l'insertion d'image",
    "l'insertion de fichier",
    "l'insertion de fonction",
    "l'effacement de texte",
    "le déplacement de texte",
    "le remplacement de texte",
    "la commande Rechercher/Remplacer",
    "la réunion des paragraphes",
    "la séparation des paragraphes",
    "le tri des paragraphes",
    "la mise à jour des styles",
    "la conversion entre configurations clavier",
    "la mise en majuscules",
    "la mise en minuscules",
    "l'inversion de la casse",
    "la commande Majuscule en début de phrase",
    "la commande 1ère lettre des mots en majuscule",
    "le calcul du résultat",
    "la mise en forme de l'image",
    "l'application de modèle",
    "la correction de l'orthographe",
    "le changement de langue",
    "le changement de langue par défaut",
    "la correction automatique",
    "la mise en forme des sections",
    "la mise en forme du signet",
    "la mise en forme de l'hyperlien",
    "la désactivation des hyperliens",
    "la création de table des matières",
    "l'insertion de champ",
    "la suppression des champs",
    "la mise à jour des champs",
    "la modification du saut de section",
    "la commande en-tête et pied de page",
    "la commande identique au précédent",
    "l'insertion de numéro de page",
    "la commande enveloppes",
    "la commande enregistrer comme insert",
    "l'insertion",
    "la coupe de mots",
    "la création de liste",
    "le déplacement des paragraphes",
    "les notes de bas de page/de fin",
    "synonymes",
    "la mise en forme du tableau",
    "modifier les propriétés du document",
    "index",
    "protéger la sélection",
    "ligne horizontale",
    "navigation éclair",
    "lettrines",
};
