// Why a command can't be used at the moment: the sentence that follows "car". A test answers with its own, in place;
// here are those that several share.
#pragma once

#include <string_view>

using TDisabledReason = std::string_view;  // of a text that lasts

// The answer of a test that finds nothing in the way, as NeedsSaving gives for a changed document.
// It is an empty view, equal to any other empty text, so a reason must have words or it could not
// be told from this one.
constexpr TDisabledReason Enabled;

// GetCommandExtHint puts each reason between "car " and a full stop, so these texts begin in lower
// case and end without punctuation. They are literals, which last as long as the program; a view
// of a temporary string would dangle once the test returned. None has a "%s", so none needs
// WithDetail.
constexpr TDisabledReason drNoDocument = "il n'y a pas de document actif";
// For a document that is open but has no changes. NeedsSaving looks for a missing document first
// and then answers drNoDocument instead.
constexpr TDisabledReason drNotModified = "le document actif n'a pas besoin d'être enregistré";
constexpr TDisabledReason drNotPageLayout =
    "le mode d'affichage actuel n'est pas le mode avec \"mise en page complète\"";
constexpr TDisabledReason drNothingToUndo = "il n'y a aucune action à annuler";
constexpr TDisabledReason drNothingToRedo = "il n'y a aucune action à rétablir";
constexpr TDisabledReason drNoSelection = "il n'y a aucune sélection dans le document actif";
// Adjacent literals are joined with nothing between them, so the blank before a line break in such
// a text belongs to the sentence and must stay.
constexpr TDisabledReason drOnlyRowEnds =
    "la portion de document sélectionnée dans le document actif ne comprend que des caractères de type \"fin de "
    "ligne\"";
constexpr TDisabledReason drMultiSelection = "le document actif contient une sélection multiple";
constexpr TDisabledReason drTables = "la sélection contient des tableaux";
constexpr TDisabledReason drNoteEnd =
    "la sélection contient la dernière marque de fin de paragraphe d'une note de bas de page et/ou de fin";
constexpr TDisabledReason drClipNotes = "le document actif est le pique-notes";
constexpr TDisabledReason drNoClipNotes = "le pique-notes est vide ou n'a pas été chargé";
constexpr TDisabledReason drFormatPainter = "le mode Pinceau à formats est actif";
constexpr TDisabledReason drEditingHeader = "un en-tête ou un pied de page est en cours d'édition";
constexpr TDisabledReason drPrintPreview = "le mode Aperçu avant impression est actif";
constexpr TDisabledReason drFullScreen = "cet élément de fenêtre n'est pas disponible sous le mode Plein écran";
constexpr TDisabledReason drDraftNoLayout = "le mode d'affichage \"Brouillon sans mise en page\" est actif";
constexpr TDisabledReason drOneDocument = "il faut qu'il y ait au moins deux documents ouverts";
constexpr TDisabledReason drSeveralNotes = "la sélection comprend plusieurs notes";
constexpr TDisabledReason drNoEarlierList = "il n'y a pas ci-dessus de liste numérotée que l'on puisse continuer";
constexpr TDisabledReason drCannotMerge = "il n'est pas possible de fusionner les cellules sélectionnées";
constexpr TDisabledReason drRowsApart = "la sélection comprend des lignes non contiguës";
constexpr TDisabledReason drNoColumnBlock = "les colonnes de tableau sélectionnées ne peuvent pas être égalisées";
// The sentence joins two conditions with "et": cells merged vertically, and rows with unequal
// numbers of cells. It is true only of a table that has both.
constexpr TDisabledReason drOtherCellCounts =
    "ce tableau contient des cellules fusionnées verticalement, et des lignes qui n'ont pas le même nombre de cellules";
constexpr TDisabledReason drNoHeading1 = "ce document ne contient aucun paragraphe associé au style \"Titre 1\"";
constexpr TDisabledReason drNoBookmark = "il n'y a aucun signet dans ce document";
constexpr TDisabledReason drNoInsertChosen = "aucun insert n'est sélectionné sur le pupitre de commande ci-dessus";
constexpr TDisabledReason drNoMisspelledWord = "aucun mot mal orthographié n'est présent dans la sélection";
// Footnotes, endnotes and notes of either kind have a reason each, so that the sentence names just
// what the command was looking for.
constexpr TDisabledReason drNoFootnote = "aucune note de bas de page n'est sélectionnée";
constexpr TDisabledReason drNoEndnote = "aucune note de fin n'est sélectionnée";
constexpr TDisabledReason drNoNote = "aucune note n'est sélectionnée";
constexpr TDisabledReason drNoTable = "aucun tableau n'est sélectionné";
constexpr TDisabledReason drNoPicture = "aucune image n'est sélectionnée";
constexpr TDisabledReason drInlinePicture = "les images sélectionnées s'affichent alignées sur le texte";
constexpr TDisabledReason drFewColors = "les images sélectionnées contiennent trop peu de couleurs différentes";
constexpr TDisabledReason drNoSectionBreak = "aucun saut de section n'est sélectionné";
constexpr TDisabledReason drNoList = "aucune liste automatique n'est sélectionnée";
constexpr TDisabledReason drNoHeader = "aucun en-tête ou pied de page n'est sélectionné";
// The rows must start at the first one and have no gap: rows 1 to 3 can be repeated, but rows 2 to
// 3 can't, nor rows 1 and 3 without row 2.
constexpr TDisabledReason drNotFirstRows =
    "on ne peut répéter comme ligne(s) d'en-tête d'un tableau que sa première ligne ou une séquence continue de "
    "plusieurs de ses premières lignes";
constexpr TDisabledReason drTocOfCaptions = "cette table ne reprend pas les titres du document";
constexpr TDisabledReason drNothingProtected = "aucun fragment n'est protégé";
constexpr TDisabledReason drNoBookmarkChosen = "aucun signet n'est sélectionné dans le pupitre de commande ci-dessus";
constexpr TDisabledReason drCollapsedText = "la sélection contient des titres associés à du texte masqué";
constexpr TDisabledReason drObjects = "ça ne peut pas s'appliquer aux objets sélectionnés";
constexpr TDisabledReason drNoWrapPoints = "l'image sélectionnée n'a pas de point d'habillage";
// With gives this when the function it asks for is null in CommandHost. It looks at that before it
// calls the inner test, so with no function and no document the user reads this reason and not
// drNoDocument.
constexpr TDisabledReason drNotAvailable = "cette fonction n'est pas disponible";
constexpr TDisabledReason drInNotes = "le curseur ou la sélection se trouve dans une note";
// For a panel that is hidden. The reasons that speak of a choice on the panel "ci-dessus" suppose
// that the user can see it.
constexpr TDisabledReason drNoBoard = "le pupitre de commande est masqué";
constexpr TDisabledReason drNoIndexEntryChosen =
    "aucune marque d'index n'est sélectionnée sur le pupitre de commande ci-dessus";
