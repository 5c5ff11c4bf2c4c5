/*
 * Adjusts one menu entry to the present state: its caption, check mark, visibility and bold type.
 * ApplyMenuRules runs through the table in Rules() and applies each rule that names the entry's
 * id, in the order of the table. The rules read the document's selection, the clipboard and the
 * options, and write their results into the TMenuEntry. Several of them start from Enabled and
 * Checked, so the caller has to set these first. Without a document, the helpers fall back on
 * empty contexts and counts of zero.
 */
#include "commands/menus/MenuRules.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/inserting/PictureCommands.h"
#include "commands/tables/TableCommands.h"
#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/WindowCommandIds.h"
#include "ui/docwindow/SideBySide.h"

namespace {

using Entry = TMenuEntry;

// Lets the rules count notes, links or fields without asking for a document first: with none open,
// they get an empty context. It is static so that the returned reference stays valid.
const TFieldContext& ContextOf(const Entry& entry) {
  static const TFieldContext none;
  return entry.Doc ? entry.Doc->GetSelectionContext() : none;
}

std::string InBrackets(int count) { return " (" + std::to_string(count) + ")"; }

// "&Image", "&Images (3)"
void NameByCount(Entry& entry, const char* one, const char* several, int count) {
  // Zero gives the singular just as one does, without a number; 3 gives "&Images (3)".
  entry.Caption = count > 1 ? several + InBrackets(count) : one;
}

// --- Editing

// "&Annuler la mise en forme de la police"
void NameUndo(Entry& entry) {
  const bool redo = entry.Id == cmRedo;
  entry.Caption = UndoRedoCaptions[redo];
  // The name is escaped because an & in it would otherwise be taken for the mark of a key. With
  // nothing to undo, the bare caption stays.
  if (const std::string name = GetUndoName(entry.Doc, redo); !name.empty()) entry.Caption += " " + EscapeCaption(name);
}

// What a plain "Coller" does now: in a table, that depends on the cells that were copied.
TPasteMode ChoosePasteCommand(const Entry& entry) {
  // Beyond this line entry.Doc is used without a null check, which counts on pmCells being
  // disabled while no document is open.
  if (!IsCommandEnabled(pmCells)) return pmPaste;
  const TCopiedCells cells = GetClipboardManager().GetCopiedCells();
  const int par = entry.Doc->Caret.Par;
  // True when the cell ends right after the first character of the caret's paragraph, so there is
  // no text there, and the caret isn't at the end of a row.
  const bool isEmpty = entry.Doc->GetCellRange(par).End == TDocPos{par, 1} && !entry.Doc->IsRowEnd(par);
  if (cells != ccSomeCells && isEmpty) return pmPaste;  // if there's room for all
  // Copied columns become new columns if that command is enabled, otherwise they fall through to
  // pmCells.
  if (cells == ccColumns && IsCommandEnabled(pmNewColumns)) return pmNewColumns;
  const bool rows = cells == ccRows || cells == ccTable;
  // Two copied rows, with the caret in a cell that has text, pass the tests above and give
  // pmNewRows. At the end of a row the same clipboard gives pmCells.
  return rows && !entry.Doc->IsRowEnd(entry.Doc->Caret.Par) ? pmNewRows : pmCells;
}

// The bold entry is chosen by the same ChoosePasteCommand, so this caption and the entry in bold
// name the same way of pasting.
void NamePaste(Entry& entry) {
  const TPasteMode command = ChoosePasteCommand(entry);
  entry.Caption = command == pmNewRows       ? "Coller comme nouvelles lignes"
                  : command == pmNewColumns  ? "Coller comme nouvelles colonnes"
                  : command == pmCells       ? "Coller les cellules"
                  : entry.Place == mpMenuBar ? "C&oller"  // another entry has the L there
                                             : "Co&ller";
}

// --- Paragraphs

bool HasUsualSpace(const Entry& entry, TParProp prop) {
  constexpr int usual = 240;  // what the commands add
  // The space has to be exactly 240: 120 or 300 count as not having it. Without a document the
  // answer is false, which selects the first caption of each pair.
  return entry.Doc && entry.Doc->GetCaretParFormat()[prop] == usual;
}

// Where only one side has the space, neither caption would be true.
void NameBothSpaces(Entry& entry) {
  // Both sides at 240 give caption 1 and neither gives caption 0. With 120 before and 240 after,
  // the two answers differ and the entry hides.
  const bool before = HasUsualSpace(entry, ppSpaceBefore);
  entry.Visible = before == HasUsualSpace(entry, ppSpaceAfter);
  entry.Caption = SpaceBothCaptions[before];
}

// The captions are a template argument because TRule::Apply is a plain function pointer and can't
// carry data. Each table of captions thus gets a function of its own that fits the rule.
template <auto& Captions>
void NameList(Entry& entry) {
  // The first selected paragraph decides for the whole selection. The list is null without a
  // document, or when that paragraph has no list.
  const TAutoList* list = entry.Doc ? entry.Doc->Pars[GetFirstSelectedPar(*entry.Doc)]->GetList() : nullptr;
  // Caption 1 goes with no list and with a list of a single level, caption 0 with a list of
  // several levels.
  entry.Caption = Captions[!list || list->SingleLevel];
}

// --- Notes, fields, objects

template <auto& Captions>
void NameByFootnotes(Entry& entry) {
  // None or one gives the first caption, two or more the second.
  entry.Caption = Captions[ContextOf(entry).Footnotes.Count() > 1];
}

template <auto& Captions>
void NameByEndnotes(Entry& entry) {
  entry.Caption = Captions[ContextOf(entry).Endnotes.Count() > 1];
}

template <auto& Captions>
void NameOtherEnd(Entry& entry) {
  // The test is whether the caret stands in a note, whatever its kind, so the entries for
  // footnotes and for endnotes switch their captions together.
  entry.Caption = Captions[entry.Doc && entry.Doc->IsNotePar(entry.Doc->Caret.Par)];
}

void NameAllNotes(Entry& entry) {
  const TFieldContext& context = ContextOf(entry);
  // Unlike NameByCount, this shows the numbers even when they are 0 or 1, as in "&Notes de bas de
  // page (2) et de fin (0)".
  entry.Caption = "&Notes de bas de page" + InBrackets(context.Footnotes.Count()) + " et de fin" +
                  InBrackets(context.Endnotes.Count());
}

// "&Champ (PAGEREF "annexe")", "&Champs (PAGE) (2)"
void NameFields(Entry& entry) {
  const TList<TField*>& fields = ContextOf(entry).Requested;
  entry.Caption = "&Champ";
  // This return also guards entry.Doc below: without a document the context is empty, so whoever
  // gets past here has one.
  if (fields.IsEmpty()) return;
  const TField& field = *fields[0];
  std::string name = field.GetTypeName();
  // The target is added for a single field alone, since several fields may each point somewhere
  // else.
  if (fields.Count() == 1 && (field.Type == ftStyleRef || field.Type == ftPageRef || field.Type == ftNoteRef)) {
    const std::u16string target = field.Type == ftStyleRef ? ParseStyleRefField(entry.Doc->Styles, field.Code).StyleName
                                                           : ParseBookmarkRefField(field.Code).Bookmark;
    name += " \"" + WideToUtf8(target) + "\"";
  }
  // Escaped after the target was added, so that an & in a bookmark's name shows as such, while the
  // one in "&Champ" still marks the key.
  name = " (" + EscapeCaption(name) + ")";
  // For several fields the type is that of the first, even if the others differ. Two PAGE fields
  // give "&Champ" + "s" + " (PAGE)" + " (2)".
  entry.Caption += fields.Count() == 1 ? name : "s" + name + InBrackets(fields.Count());
}

void ShowForComputedFields(Entry& entry) {
  const TList<TField*>& fields = ContextOf(entry).Requested;
  // The first field speaks for the rest: the entry hides if that one can't be updated, or if there
  // is none.
  entry.Visible = !fields.IsEmpty() && CanUpdateField(*fields[0]);
}

int CountPictures(const Entry& entry) { return entry.Doc ? GetSelectedPictures(*entry.Doc).Count() : 0; }
int CountRules(const Entry& entry) { return entry.Doc ? GetSelectedRules(*entry.Doc).Count() : 0; }

// --- Windows

void NameSideBySide(Entry& entry) {
  entry.Caption = IsSideBySide() ? "Fermer le côte &à côte" : "Côte &à côte avec ...";
  // The other document can be named just when exactly two are open. Otherwise the caption keeps
  // its "avec ...".
  if (IsSideBySide() || !entry.Doc || !CommandHost.Documents || CommandHost.Documents().Count() != 2) return;
  const TList<TDoc*>& docs = CommandHost.Documents();
  // The comparison serves as the index: if the first document is the entry's own it is 1,
  // otherwise 0, so the result is the other one of the two.
  const TDoc& other = *docs[docs[0] == entry.Doc];
  entry.Caption = "Côte &à côte avec \"" + EscapeCaption(WideToUtf8(ExtractFileName(other.FileName))) + "\"";
}

// --- The rules. An entry may have several; they apply in this order.

void NameSelectedDocuments(TMenuEntry& entry) {
  // A host that doesn't offer the selection counts as zero, and the entry then hides as it does
  // for a single document.
  const int count = CommandHost.SelectedDocuments ? CommandHost.SelectedDocuments().Count() : 0;
  entry.Caption = "Doc&uments sélectionnés (" + std::to_string(count) + ")";
  entry.Visible = count > 1;
}

// Apply takes lambdas as well, as long as they capture nothing.
struct TRule {
  std::vector<int> Ids;
  void (*Apply)(Entry& entry);
};

// Built at the first call and then kept, so the table doesn't depend on captions in other files
// being initialised before it.
const std::vector<TRule>& Rules() {
  // The order matters where an id stands in several rules. cmClipNotes takes its caption from
  // Checked before a later rule clears that. cmPruneRecentPictures first gets its visibility from
  // the length of the list, and the rule on goDropMissingFiles can then only take it away; ahead
  // of the other, its answer would be overwritten.
  static const std::vector<TRule> rules = {
      // Captions
      {{cmInstallTo}, [](Entry& e) { e.Caption.append(PortableCaptions[PortableMode]).append("...").insert(3, "&"); }},
      {{pmPaste}, NamePaste},
      {{cmUndo, cmRedo}, NameUndo},
      {{cmConvertToFootnotes}, NameByEndnotes<ConvertToFootnotes>},
      {{cmConvertToEndnotes}, NameByFootnotes<ConvertToEndnotes>},
      {{cmDeleteFootnotes}, NameByFootnotes<DeleteFootnotes>},
      {{cmDeleteEndnotes}, NameByEndnotes<DeleteEndnotes>},
      {{cmFootnoteOrReference}, NameOtherEnd<GoToFootnoteCaptions>},
      {{cmEndnoteOrReference}, NameOtherEnd<GoToEndnoteCaptions>},
      {{cmSelectFootnoteRefs}, NameByFootnotes<SelectFootnoteRefs>},
      {{cmSelectEndnoteRefs}, NameByEndnotes<SelectEndnoteRefs>},
      {{cmSelectFootnotes}, NameByFootnotes<SelectFootnotes>},
      {{cmSelectEndnotes}, NameByEndnotes<SelectEndnotes>},
      {{cmClipNotes}, [](Entry& e) { e.Caption = ShowHideCaptions[e.Checked]; }},
      {{cmSpaceBefore}, [](Entry& e) { e.Caption = SpaceBeforeCaptions[HasUsualSpace(e, ppSpaceBefore)]; }},
      {{cmSpaceAfter}, [](Entry& e) { e.Caption = SpaceAfterCaptions[HasUsualSpace(e, ppSpaceAfter)]; }},
      {{cmSpaceAround}, NameBothSpaces},
      {{cmDeleteCells},
       [](Entry& e) { e.Caption = DeleteCellsCaptions[e.Doc ? GetTableSelectionKind(*e.Doc) : dcShiftUp]; }},
      {{cmSideBySide}, NameSideBySide},
      {{cmPicturesMenu}, [](Entry& e) { NameByCount(e, "&Image", "&Images", CountPictures(e)); }},
      {{cmRulesMenu}, [](Entry& e) { e.Caption = CountRules(e) > 1 ? "L&ignes horizontales" : "L&igne horizontale"; }},
      {{cmDropCapsMenu}, [](Entry& e) { NameByCount(e, "Lettrine", "Lettrines", ContextOf(e).DropCaps.Count()); }},
      {{cmBulletsMenu}, NameList<BulletListCaptions>},
      {{cmNumbersMenu}, NameList<NumberListCaptions>},
      {{cmFieldsMenu}, NameFields},
      {{cmLinksMenu}, [](Entry& e) { NameByCount(e, "H&yperlien", "H&yperliens", ContextOf(e).Hyperlinks.Count()); }},
      {{cmFootnotesMenu},
       [](Entry& e) {
         NameByCount(e, "&Note de bas de page", "&Notes de bas de page", ContextOf(e).Footnotes.Count());
       }},
      {{cmEndnotesMenu},
       [](Entry& e) { NameByCount(e, "&Note de fin", "&Notes de fin", ContextOf(e).Endnotes.Count()); }},
      {{cmNotesMenu}, NameAllNotes},
      {{cmHeadingsMenu}, [](Entry& e) { NameByCount(e, "Titre", "Titres", ContextOf(e).Headings.Count()); }},

      // No check mark where the caption tells the state; the menu of a bar says "Masquer"
      {{cmClipNotes, cmSideBySide}, [](Entry& e) { e.Checked = false; }},
      {{cmRuler, cmVerticalRuler, cmHorizontalScrollBar, cmVerticalScrollBar, cmDocBar, cmStatusBar},
       [](Entry& e) { e.Checked = e.Checked && e.Place == mpMenuBar; }},

      // What would only be in the way
      {{pmNewRows, pmNewColumns, pmCells, pmCellContent, cmPreviousBookmark, cmNextBookmark, cmResetWrapPoints},
       [](Entry& e) { e.Visible = e.Enabled; }},
      {Numbers(cmFirstColorCount, cmLastColorCount), [](Entry& e) { e.Visible = e.Enabled; }},
      {{cmVerticalDocButtons, cmCenterDocButtons, cmWideDocBar}, [](Entry& e) { e.Visible = e.Enabled; }},
      {{cmCustomizeToolbarsOfDocBar, cmDocBarToolbarsLine},
       [](Entry& e) { e.Visible = e.Place == mpMenuBar || ViewOptions.DocBarPlace == 0; }},
      {{cmSelectedDocumentsMenu}, NameSelectedDocuments},
      {{cmClearSearches}, [](Entry& e) { e.Visible = e.Enabled; }},
      {{cmSynonyms, cmSynonymsLine}, [](Entry& e) { e.Visible = IsCommandEnabled(cmSynonyms); }},
      {{cmUpdateField, cmEditField}, ShowForComputedFields},
      {{cmSavedSearchesLine}, [](Entry& e) { e.Visible = !LastChoices.SavedSearches.empty(); }},
      {{cmBatchesLine}, [](Entry& e) { e.Visible = !FindReplaceOptions.Batches.empty(); }},
      {{cmReduceColorsMenu}, [](Entry& e) { e.Visible = IsCommandEnabled(cmFirstColorCount); }},
      {{cmSectionBreakMenu, cmSectionBreakLine}, [](Entry& e) { e.Visible = IsCommandEnabled(cmFirstBreakKind); }},
      {{cmClearLanguages, cmClearLanguagesLine}, [](Entry& e) { e.Visible = !GetLangManager().History.empty(); }},
      {{cmPruneRecentPictures, cmClearRecentPictures, cmRecentPicturesLine, cmClearPicturesLine},
       [](Entry& e) { e.Visible = InsertPicsList.Count() > 0; }},
      {{cmPruneRecentDocs, cmPruneRecentInserts, cmPruneRecentPictures, cmPruneRecentFolders},
       [](Entry& e) { e.Visible = e.Visible && !(GeneralOptions.FlagsDOff & goDropMissingFiles); }},

      // In bold
      {Numbers(cmNewRtf, cmLastNewFormat),
       [](Entry& e) {
         // The sum below needs the commands in the same order as the formats. These checks stop
         // the build if one of the three distances no longer fits.
         static_assert(cmNewDocx - cmNewRtf == dfDOCX && cmNewEncrypted - cmNewRtf == dfCOD);
         static_assert(cmNewText - cmNewRtf == dfTXT);
         // If the default format is dfTXT, the sum gives cmNewText and that entry is bold. In the
         // menu bar none is.
         e.Default = e.Place != mpMenuBar && e.Id == cmNewRtf + int{GlobalOptions.DefDocTemplates.DefDocFmt};
       }},
      {{pmNewRows, pmNewColumns, pmCells}, [](Entry& e) { e.Default = e.Id == ChoosePasteCommand(e); }},
      {{cmPlaceClip, cmHighlightOccurrences}, [](Entry& e) { e.Default = true; }},
      {{cmPictureFormat}, [](Entry& e) { e.Default = e.Enabled && e.Place == mpContext; }},
  };
  return rules;
}

}  // namespace

// An entry that no rule names comes back unchanged, and its empty caption then means that it keeps
// the menu's. An entry named by several rules goes through each of them, so a later rule sees what
// an earlier one wrote.
void ApplyMenuRules(TMenuEntry& entry) {
  for (const TRule& rule : Rules()) {
    if (std::ranges::count(rule.Ids, entry.Id)) rule.Apply(entry);
  }
}
