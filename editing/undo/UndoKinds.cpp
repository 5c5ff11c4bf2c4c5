/*
 * Gives the French phrase that names a kind of undoable step, such as "la saisie de texte" for
 * ukTyping. The phrases stand in one constant table, and the lookup takes the kind itself as the
 * index, without a search. So the rows must follow the values of TUndoKind exactly: a new kind
 * needs its row at the same place here as in the enumeration. A check of the table against
 * UndoKindCount runs while compiling.
 */
#include "editing/undo/UndoKinds.h"

#include "editing/undo/Undo.h"
#include "foundation/core/EnumTable.h"

namespace {

// The Id ties a phrase to its kind for whoever reads or edits the table. UndoName doesn't look at
// it: a row in the wrong place would give the wrong phrase, whatever its Id says.
struct {
  TUndoKind Id;
  // Each phrase starts with its article in lower case, so that it can stand inside a sentence; new
  // ones should keep to this. They are string literals, so the pointers stay valid as long as the
  // program runs.
  const char* Text;
} constexpr UndoNames[] = {
    {ukCommand, "la commande"},
    {ukPageSetup, "la mise en page"},
    {ukSaveSelection, "l'enregistrement de la sélection"},
    {ukSavePicture, "l'enregistrement de l'image"},
    {ukShrinkOnePage, "la réduction du nombre de pages"},
    {ukParagraphFormat, "la mise en forme du paragraphe"},
    {ukTabs, "la mise en forme des tabulations"},
    {ukApplyStyle, "l'application du style au document"},
    {ukModifyStyles, "la modification des styles"},
    {ukFontFormat, "la mise en forme de la police"},
    {ukFormatPainter, "l'application du pinceau à formats"},
    {ukHighlight, "le surlignage"},
    {ukFontColor, "la modification de la couleur de police"},
    {ukPaste, "l'opération de collage"},
    {ukPasteFormats, "la commande Coller tout le format"},
    {ukTyping, "la saisie de texte"},
    {ukInsertCharacter, "l'insertion d'un caractère"},
    {ukInsertPicture, "l'insertion d'une image"},
    {ukInsertFile, "l'insertion d'un fichier"},
    {ukInsertFunction, "l'insertion d'une fonction"},
    {ukDelete, "l'effacement de texte"},
    {ukMove, "le déplacement de texte"},
    {ukReplace, "le remplacement de texte"},
    {ukReplaceAll, "la commande Rechercher/Remplacer"},
    {ukJoinParagraphs, "la réunion des paragraphes"},
    {ukSplitParagraphs, "la séparation des paragraphes"},
    {ukSort, "le tri des paragraphes"},
    {ukUpdateStyles, "la mise à jour des styles"},
    {ukConvertLayout, "la conversion entre configurations clavier"},
    {ukUpperCase, "la mise en majuscules"},
    {ukLowerCase, "la mise en minuscules"},
    {ukInvertCase, "l'inversion de la casse"},
    {ukSentenceCase, "la commande Majuscule en début de phrase"},
    {ukCapitalizeWords, "la commande 1ère lettre des mots en majuscule"},
    {ukCalculate, "le calcul du résultat"},
    {ukPictureFormat, "la mise en forme de l'image"},
    {ukApplyTemplate, "l'application du modèle"},
    {ukSpelling, "la correction de l'orthographe"},
    {ukLanguage, "le changement de langue"},
    {ukDefaultLanguage, "le changement de langue par défaut"},
    {ukAutocorrect, "la correction automatique"},
    {ukSectionFormat, "la mise en forme des sections"},
    {ukBookmark, "la mise en forme du signet"},
    {ukHyperlink, "la mise en forme de l'hyperlien"},
    {ukRemoveHyperlinks, "la désactivation des hyperliens"},
    {ukToc, "la création de la table des matières"},
    {ukInsertField, "l'insertion d'un champ"},
    {ukDeleteFields, "la suppression des champs"},
    {ukUpdateFields, "la mise à jour des champs"},
    {ukSectionBreak, "la modification du saut de section"},
    {ukHeaderFooter, "la commande en-tête et pied de page"},
    {ukLinkToPrevious, "la commande identique au précédent"},
    {ukPageNumbers, "l'insertion des numéros de page"},
    {ukEnvelopes, "la commande enveloppes"},
    {ukSaveInsert, "la commande enregistrer comme insert"},
    {ukInsert, "l'insertion"},
    {ukHyphenation, "la coupe de mots"},
    {ukList, "la création d'une liste"},
    {ukMoveParagraphs, "le déplacement des paragraphes"},
    {ukNotes, "les notes de bas de page/de fin"},
    {ukSynonyms, "le remplacement par un synonyme"},
    {ukTableFormat, "la mise en forme du tableau"},
    {ukDocProps, "la modification des propriétés du document"},
    {ukIndex, "la modification de l'index"},
    {ukProtect, "la protection de la sélection"},
    {ukHorizRule, "la mise en forme de la ligne horizontale"},
    {ukFastNavigation, "le repère de navigation éclair"},
    {ukDropCaps, "la mise en forme de la lettrine"},
    {ukDuplicate, "la duplication de la sélection"},
    {ukFormatList, "la mise en forme de la liste"},
    {ukRemoveList, "la suppression des puces ou des numéros"},
};
// Fails the build, not the running program, when table and enumeration don't fit together.
static_assert(HasRowForEach(UndoNames, UndoKindCount));

}  // namespace

// The kind must be a real one, below UndoKindCount, as the index isn't tested. The first row
// answers for the value 0, the second for 1, and so on. The caller gets a pointer into the table
// and must not free it.
const char* UndoName(TUndoKind kind) { return UndoNames[kind].Text; }
