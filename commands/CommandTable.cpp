/*
 * Keeps the table that leads from command numbers to what tests, checks and runs them, and carries
 * commands out. It is filled at the first lookup, and more can be added later. ExecuteCommand and
 * ExecuteParamCommand go through Run, which picks the target document, asks IsEnabled and runs the
 * command so that a stop takes it back. IsCommandEnabled asks the same tests without running
 * anything, and the last reason stays in a shared variable for GetDisabledReasonText. The target
 * is that of the innermost TCommandTarget, or else the active document.
 */
#include "commands/CommandTable.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "commands/CommandTables.h"
#include "document/view/SelectionQueries.h"
#include "document/view/UserPlace.h"
#include "editing/EditingTime.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/Host.h"

TCommandHost CommandHost;
bool CustomizingToolbars = false;

namespace {

// The commands that edit, insert and move through the text.
constexpr int FirstEdit = cmInsertParagraph, LastEdit = cmFormattingMarks - 1;
// The commands that format paragraphs and characters.
constexpr int FirstFormat = cmParagraph, LastFormat = cmPictureFormat - 1;
// What the format painter can carry; ascending.
// clang-format off
constexpr int PainterCommands[] = {
    cmFormatPainter, cmHighlighter, cmFontColorTool, cmParagraph, cmAlignLeft, cmAlignCenter, cmAlignRight, cmJustify,
    cmSingleSpacing, cmOneAndHalfSpacing, cmDoubleSpacing, cmKeepWithNext, cmKeepLines, cmPageBreakBefore,
    cmWidowControl, cmContextualSpacing, cmBorders, cmFontDialog, cmBold, cmItalic, cmUnderlineColor, cmUnderline,
    cmUnderlineWords, cmUnderlineDouble, cmUnderlineDotted, cmUnderlineDash, cmUnderlineDotDash, cmUnderlineWave,
    cmUnderlineLongDash, cmUnderlineDoubleWave, cmUnderlineHeavyWave, cmStrikeout, cmDoubleStrikeout, cmSuperscript,
    cmSubscript, cmSmallCaps, cmAllCaps, cmShadow, cmFontColor, cmSetStyle, cmSetFont, cmSetSize, cmSetUnderline,
    cmSetUnderlineColor};
// clang-format on
static_assert(std::ranges::is_sorted(PainterCommands));

std::unordered_map<int, TCommand> table;
TDisabledReason lastReason = Enabled;
std::string lastDetail;
int questionDepth = 0;

TDoc* target = nullptr;  // of the innermost TCommandTarget

void LoadTable() {
  static bool loaded = false;
  // The flag is set before the filling starts, because AddCommands calls LoadTable itself; a set
  // added through it would otherwise start the filling again, without end.
  if (std::exchange(loaded, true)) return;
  AddFileCommands();
  AddWindowCommands();
  AddTypingCommands();
  AddSelectionCommands();
  AddLikenessCommands();
  AddProtectionCommands();
  AddOutlineCommands();
  AddClipboardCommands();
  AddFontCommands();
  AddParagraphCommands();
  AddListCommands();
  AddParagraphOrderCommands();
  AddInsertCommands();
  AddDateAndFieldCommands();
  AddNavigationCommands();
  AddNoteCommands();
  AddFieldCommands();
  AddCalculatorCommands();
  AddHeaderCommands();
  AddSectionCommands();
  AddDropCapCommands();
  AddLinkCommands();
  AddPictureCommands();
  AddRuleCommands();
  AddTableCommands();
  AddTemplateCommands();
  AddViewCommands();
  AddToolCommands();
}

// The pointer leads into the table and survives later additions, since an unordered_map does not
// move its elements.
const TCommand* Find(int id) {
  LoadTable();
  const auto command = table.find(id);
  return command == table.end() ? nullptr : &command->second;
}

TDisabledReason Test(const TCommandCall& call) {
  if (call.Id >= cmBarSeparator && call.Id <= cmLastBarItem)
    return call.Id <= cmBarLineBreak ? drNotAvailable : Enabled;
  const TCommand* command = Find(call.Id);
  return command ? command->Test(call) : drNotAvailable;
}

// A test may ask about other commands; the reason that callers read is that of the question they asked themselves.
bool IsEnabled(const TCommandCall& call) {
  if (CustomizingToolbars) {
    lastReason = "les barres d'outils sont en cours de personnalisation";
    return call.Id >= cmFirstCustomizing && call.Id <= cmLastCustomizing;
  }
  // When the test of one command asks IsCommandEnabled about another, that question runs at depth
  // 2 and leaves lastReason alone; the outer one writes it at depth 1. TLeave lowers the depth
  // even when a test throws.
  questionDepth++;
  struct TLeave {
    ~TLeave() { questionDepth--; }
  } leave;
  const TDisabledReason reason = Test(call);
  if (questionDepth == 1) lastReason = reason;
  return reason == Enabled;
}

bool EndsTypingAtSeveralPlaces(int id) {
  constexpr int others[] = {cmUndo, cmRedo, cmUndoAll, cmRedoAll, cmDelete, cmDeleteBackward};
  // The commands listed above leave the several places active, even within the range.
  return id >= FirstEdit && id <= LastEdit && !std::ranges::count(others, id);
}

int32_t LastStepId(const TDoc& doc) {
  // 0 means no step. RunStoppable compares ids with >, so it relies on later steps having larger
  // ones.
  return doc.CanUndo() ? doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Id : 0;
}

// Escape stops it (Progress.h). Its actions take themselves back; of several, those that were complete are undone.
void RunStoppable(const TCommand& command, const TCommandCall& call) {
  const int32_t before = call.Target ? LastStepId(*call.Target) : 0;
  std::optional<TUserPlace> place;
  if (call.Target) place.emplace(*call.Target);
  try {
    const TProgressScope progress(call.Target ? call.Target->Pars.Count() : 0,
                                  Utf8ToWide(GetCommandHint(call.Id, hfMayBeEmpty)) + u" ...");
    command.Run(call);
  } catch (const EStopped&) {
    if (!call.Target || call.Target != GetCommandTargetDoc()) throw;  // it is closed
    if (LastStepId(*call.Target) > before) {
      while (LastStepId(*call.Target) > before) call.Target->Undo();
      // With step 7 last before the run and 8 and 9 completed in it, both are undone; without this
      // call the user could redo them. If the run completed nothing, this is not reached.
      call.Target->ClearRedo();
    }
    place->GoBack(*call.Target);
    // Thrown on, so the rest of Run is skipped as well, with its focus change and UserActive.
    throw;
  }
}

// Where a user is who types. Not all that is inserted moves the caret: tables and bookmarks don't.
auto GetTypingPlace(const TDoc& doc) {
  // The tuple holds copies, so Run can compare the state before the command with the one after.
  // The counts reveal insertions that leave the caret alone.
  return std::tuple(doc.Caret, doc.Selection, doc.EditedField, doc.Pars.Count(), doc.FieldObjects.Count(), doc.ViewMode,
                    doc.PrintPreview);
}

// Searches go on from their field, and the lists of the control board to their next entry.
bool LeavesKeyboard(int id) {
  const bool search = id >= cmFind && id < cmSavePictures && id != cmReplaceAll;
  const bool board = id >= cmFirstBoardPane && id <= cmCollapseAllGroups;
  return search || board || id == cmDeleteBookmark || id == cmDeleteIndexEntry;
}

// From a list or a field beside the text; a dialog that stays open keeps it.
void GiveKeyboardTo(const TDoc& doc) {
  auto* form = dynamic_cast<TDocForm*>(doc.Window);
  // IsChild asks whether the focus is inside the document's own top-level window; a separate
  // dialog has another root and so fails the test.
  if (form && !form->HasFocus() && IsChild(GetAncestor(form->GetHandle(), GA_ROOT), GetFocus()))
    ::SetFocus(form->GetHandle());
}

bool Run(TCommandCall call) {
  DocFormHost().HideTypingPopups();
  DocFormHost().ShowStatusText({});
  call.Target = GetCommandTargetDoc();
  // Before the test and the snapshot of the place, so that both see the document without a
  // preview.
  if (call.Target) call.Target->CancelPreview();
  const bool enabled = IsEnabled(call);
  // A bar item can be enabled without being in the table; then nothing runs, yet Run still answers
  // true.
  if (const TCommand* command = enabled ? Find(call.Id) : nullptr) {
    if (call.Target) TickEditingTime(*call.Target);
    if (call.Target && EndsTypingAtSeveralPlaces(call.Id)) call.Target->DeactivateOvertypeMulSelection();
    const auto before = call.Target ? std::optional(GetTypingPlace(*call.Target)) : std::nullopt;
    RunStoppable(*command, call);
    // The command may have closed or switched the document, so the pointer is compared with the
    // current target before it is used again.
    const bool stays = before && call.Target == GetCommandTargetDoc() && !LeavesKeyboard(call.Id);
    if (stays && *before != GetTypingPlace(*call.Target)) GiveKeyboardTo(*call.Target);
    Host().RequestUIUpdate();
  }
  DocFormHost().UserActive();
  return enabled;
}

}  // namespace

void AddCommands(std::span<const TCommand> commands) {
  // The built-in commands come first, so that an entry added from outside replaces the one with
  // the same number instead of being replaced by it.
  LoadTable();
  for (const TCommand& command : commands) {
    for (const int id : command.Ids) table.insert_or_assign(id, command);
  }
}

std::vector<int> ListCommands() {
  LoadTable();
  std::vector<int> ids;
  for (const auto& [id, command] : table) ids.push_back(id);
  std::sort(ids.begin(), ids.end());
  return ids;
}

// Last is included if the steps meet it: 10, 20, 5 gives 10, 15, 20. The step must be positive, or
// the loop would not end as meant; first above last gives an empty list.
std::vector<int> Numbers(int first, int last, int step) {
  std::vector<int> ids;
  for (int id = first; id <= last; id += step) ids.push_back(id);
  return ids;
}

// Numbers from cmFirstWithParam on are refused here, as they go with a parameter. True means that
// the command was enabled, not that it changed anything.
bool ExecuteCommand(int id) { return id < cmFirstWithParam && Run({.Id = id}); }
bool ExecuteParamCommand(int id, const TVarCommand_Param& param) { return Run({.Id = id, .Param = param}); }

bool IsCommandEnabled(int id) { return IsEnabled({.Id = id, .Target = GetCommandTargetDoc()}); }

TDisabledReason WithDetail(TDisabledReason reason, std::string detail) {
  lastDetail = std::move(detail);
  return reason;
}

// A number in it is the deepest level of headings that the map shows.
std::string GetDisabledReasonText() {
  std::string text(lastReason);
  if (const size_t number = text.find("%d"); number != text.npos)
    text.replace(number, 2, std::to_string(ViewOptions.DocMapLvls + 1));
  // The detail is put in last, so a "%d" within it stays as it is.
  if (const size_t at = text.find("%s"); at != std::string::npos) text.replace(at, 2, lastDetail);
  return text;
}

TCheckState GetCheckState(int id) {
  const TCommand* command = Find(id);
  if (!command || !command->Check) return csOff;
  TDoc* doc = GetCommandTargetDoc();
  const bool ofText = id >= FirstFormat && id <= LastFormat && !ServesFormatPainter(id);
  if (ofText && doc && !doc->SelectedShapes.IsEmpty()) return csMixed;  // objects have no font, no paragraph
  return command->Check({.Id = id, .Target = doc});
}

bool ServesFormatPainter(int id) {
  return GetMouseTool() == mtFormatPainter && std::ranges::binary_search(PainterCommands, id);
}

// --- The target

TDoc* GetCommandTargetDoc() {
  if (target) return target;
  return CommandHost.ActiveDocument ? CommandHost.ActiveDocument() : nullptr;
}

// Scopes may be nested: each keeps the target it replaced and puts it back at its end. A null
// document does not mean no target; it lets the active one through.
TCommandTarget::TCommandTarget(TDoc* doc) : outer_(std::exchange(target, doc)) {}
TCommandTarget::~TCommandTarget() { target = outer_; }

void PlayEventSound(int event) { InterfaceHost().PlayEventSound(event); }

// --- Tests

TDisabledReason Always(const TCommandCall& call) { return Enabled; }

TDisabledReason NeedsDocument(const TCommandCall& call) { return call.Target ? Enabled : drNoDocument; }

TDisabledReason NeedsText(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  return call.Doc().SelectedShapes.IsEmpty() ? Enabled : drObjects;
}

TDisabledReason CanFormatText(const TCommandCall& call) {
  // NeedsText goes first: it rules out a null target, and call.Doc() is used only after that.
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  return IsAtRowEndOnly(call.Doc()) ? drOnlyRowEnds : Enabled;
}

TDisabledReason NeedsTable(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  return IsSelectionInOneTable(call.Doc()) ? Enabled : drNoTable;
}

TDisabledReason HasCopyableSelection(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  TDoc& doc = call.Doc();
  if (!doc.HasSelection()) return doc.SelectedShapes.IsEmpty() ? drNoSelection : Enabled;
  return IsRowEndOnlySelection(doc) ? drOnlyRowEnds : Enabled;
}

// The order decides which reason the user reads: in a header it is that one, even if objects are
// selected as well.
TDisabledReason CanInsertBreak(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (call.Doc().EditedField) return drEditingHeader;
  if (SelectionInNotes(call.Doc())) return drInNotes;
  return NeedsText(call);
}
