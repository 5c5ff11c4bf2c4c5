/*
 * Runs edits of a document as actions that can be undone, stopped and nested. The editing methods
 * pass their work as a lambda to Run, which opens an operation, calls the work, and commits the
 * recorded steps or takes them back when it throws. An action started inside another one gives its
 * steps to the outer one, so that a single undo covers both. Afterwards sfActionChanged tells the
 * caller whether anything was recorded. RunChained works on the finished undo list instead and
 * ties later operations to earlier ones.
 */
#include "editing/Actions.h"
#include "editing/ActionKinds.h"

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/formatting/PastedLists.h"
#include "editing/formatting/TypedMarks.h"
#include "editing/places/CollapsedText.h"
#include "editing/places/FastPlaces.h"
#include "editing/places/RecentPlaces.h"
#include "editing/tables/TableChanges.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/Languages.h"
#include "editing/text/WholeParagraphs.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/EnumTable.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/text/Encoding.h"

namespace {

// Every action can be stopped wherever it says which paragraph it changes. Some begin with the last one.
class TActionProgress : public TProgressScope {
 public:
  TActionProgress(const TDocEditing& doc, TUndoKind kind)
      : TProgressScope(CountPars(doc), u"Veuillez patienter pendant " + Utf8ToWide(UndoName(kind)) + u" ...") {}
  // Progress is the distance from the paragraph reported first, so it grows in both directions:
  // starting at 9, paragraph 7 counts as 2.
  void Reached(int64_t par) override {
    if (first_ < 0) first_ = par;
    TProgressScope::Reached(std::abs(par - first_));
  }

 private:
  static int64_t CountPars(const TDocEditing& doc) {
    const TFragment range = doc.Selection.GetBounds();
    return doc.HasSelection() ? range.End.Par - range.Start.Par + 1 : doc.Pars.Count();
  }
  int64_t first_ = -1;
};

enum TActionTrait : uint8_t {
  Plain,
  InsertsText,  // text comes, goes or is taken apart: the place counts as one where the user worked
  KeepsView,    // the window does not follow the caret, unless it showed it
};

struct TActionInfo {
  TDocAction Id;
  TUndoKind Kind;
  TActionTrait Trait = Plain;
};

// Run uses the action's value as the index, so the rows must stand in the order of TDocAction.
// Several actions share one undo kind; a row without a trait is Plain.
constexpr TActionInfo Infos[] = {
    {daPageSetup, ukPageSetup, KeepsView},
    {daFormatParagraphs, ukParagraphFormat},
    {daFormatFont, ukFontFormat},
    {daStepCharProperty, ukFontFormat},
    {daFormatPainter, ukFormatPainter},
    {daShrinkOnePage, ukShrinkOnePage, KeepsView},
    {daFormatTabs, ukTabs},
    {daResetToStyle, ukFontFormat},
    {daStepParProperty, ukParagraphFormat},
    {daApplyStyle, ukApplyStyle},
    {daModifyStyles, ukModifyStyles},
    {daUpdateStyles, ukUpdateStyles, KeepsView},
    {daInsertBlock, ukTyping, InsertsText},
    {daTypeText, ukTyping, InsertsText},
    {daPaste, ukPaste, InsertsText},
    {daDeleteText, ukDelete, InsertsText},
    {daReplaceText, ukTyping, InsertsText},
    {daCopyFragmentsTo, ukPaste, InsertsText},
    {daJoinParagraphs, ukJoinParagraphs, InsertsText},
    {daSplitParagraphs, ukSplitParagraphs, InsertsText},
    {daSortParagraphs, ukSort},
    {daMoveParagraphs, ukMoveParagraphs},
    {daChangeCase, ukConvertLayout},
    {daSetDefaultLanguage, ukDefaultLanguage},
    {daAutoCorrectTyped, ukAutocorrect},
    {daApplyAutoCorrectRule, ukAutocorrect},
    {daFormatSections, ukSectionFormat},
    {daInsertBookmark, ukBookmark},
    {daDeleteMark, ukBookmark},
    {daInsertIndexEntry, ukIndex},
    {daMarkIndexEntries, ukIndex},
    {daEditField, ukCommand},
    {daRemoveHyperlink, ukHyperlink},
    {daRemoveHyperlinks, ukRemoveHyperlinks},
    {daInsertHyperlink, ukHyperlink},
    {daRefreshHyperlinkTexts, ukHyperlink},
    {daInsertToc, ukToc, InsertsText},
    {daDeleteToc, ukDeleteFields},
    {daInsertFieldObject, ukInsertField, InsertsText},
    {daInsertField, ukInsertField, InsertsText},
    {daUpdateFields, ukUpdateFields},
    {daDeleteFields, ukDeleteFields},
    {daSetSectionBreak, ukSectionBreak},
    {daLinkToPrevious, ukLinkToPrevious},
    {daJoinSections, ukSectionFormat},
    {daInsertCharacter, ukInsertCharacter, InsertsText},
    {daPageNumbers, ukPageNumbers},
    {daEnvelope, ukEnvelopes, InsertsText},
    {daHyphenation, ukHyphenation},
    {daChangeFieldProps, ukUpdateFields},
    {daApplyAutoList, ukList},
    {daRemoveListFormat, ukRemoveList},
    {daRemoveAutoList, ukRemoveList},
    {daSplitAutoList, ukFormatList},
    {daListNumbersToText, ukFormatList},
    {daCompressPictures, ukPictureFormat},
    {daFormatListLevel, ukFormatList},
    {daFormatAutoList, ukFormatList},
    {daInsertNote, ukNotes, InsertsText},
    {daConvertNotes, ukNotes},
    {daInsertTable, ukTableFormat, InsertsText},
    {daAppendRow, ukTableFormat},
    {daFormatRows, ukTableFormat},
    {daMergeCells, ukTableFormat, InsertsText},
    {daSplitCells, ukTableFormat, InsertsText},
    {daSplitTable, ukTableFormat, InsertsText},
    {daDeleteCells, ukTableFormat, InsertsText},
    {daEqualizeRows, ukTableFormat},
    {daEqualizeColumns, ukTableFormat},
    {daInsertAtTableMarker, ukTableFormat, InsertsText},
    {daInsertRowsAbove, ukTableFormat, InsertsText},
    {daInsertRowsBelow, ukTableFormat, InsertsText},
    {daInsertColumnsLeft, ukTableFormat, InsertsText},
    {daInsertColumnsRight, ukTableFormat, InsertsText},
    {daInsertCells, ukTableFormat, InsertsText},
    {daAlignJoinedTable, ukAutocorrect},
    {daTableToText, ukTableFormat, InsertsText},
    {daTextToTable, ukTableFormat, InsertsText},
    {daSetDocProps, ukDocProps},
    {daInsertIndex, ukIndex},
    {daProtectSelection, ukProtect},
    {daNoteSeparator, ukSectionFormat},
    {daSetFastNavPlace, ukCommand},
    {daFormatShape, ukPictureFormat},
    {daDropCaps, ukDropCaps},
};
static_assert(HasRowForEach(Infos, DocActionCount));

// The level of a heading is that of its style, also in files: it gets another one together with that.
void RestyleHeadings(TDocEditing& doc, const TCompoundFragment& ranges, const TParFormat& request) {
  const int32_t level = request[ppOutlineLevel];
  // A requested style brings its own level, so only a level asked for by itself is handled here.
  if (level == Unset || request[ppStyle] != Unset) return;
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const TStyle* style = doc.Pars[par]->GetStyle();
      if (style && style->IsHeading() && doc.Pars[par]->Format[ppOutlineLevel] != level)
        doc.SetOutlineLevel(par, par, level);
    }
  }
}

}  // namespace

// With no operation open this is the outermost action: it shows progress, tidies up, lays out and
// commits a new undo step. Called from the work of another action, it leaves all that to the outer
// one. A kind given by the caller replaces the one in the table.
void TDocActions::Run(TDocAction action, const std::function<void()>& work, std::optional<TUndoKind> kind) {
  const TActionInfo& info = Infos[action];
  const bool insertsText = info.Trait == InsertsText;
  // Asked now, since the work may move the caret out of sight or into it.
  const bool keepsView = info.Trait == KeepsView && !(doc_.Window && doc_.IsCaretVisible());
  TStateFlags& flags = doc_.StateFlags;
  // Must be read before BeginOperation, which opens a step of this action's own.
  TOperation* const outer = doc_.IsRecording() ? doc_.openSteps_.back() : nullptr;
  doc_.CancelPreview();
  if (doc_.HasWindow()) ForgetReturnPoint();
  const size_t deletions = doc_.pendingMarks_.size();
  // The document stays marked as unsafe only when a failed action can't be taken back either.
  doc_.BeginUnsafeChange();
  // Made before the work and asked after it for the headings that were opened; a nested action
  // leaves this to the outer one.
  std::optional<TCollapsedText> collapsed;
  if (!outer) collapsed.emplace(doc_);
  if (insertsText && flags[sfListNumberSelection]) doc_.ClearSelection();
  std::unique_ptr<TOperation> step = doc_.BeginOperation(kind.value_or(info.Kind));
  if (insertsText) ForgetEditPlaces(doc_, doc_.Caret);
  const auto keepCaret = [&] {
    doc_.PostActions.Caret = doc_.Caret;
    doc_.PostActions.Selection = doc_.Selection;
  };
  keepCaret();
  const TCompoundFragment shown = doc_.Selection;
  bool laidOut = false;
  try {
    // The scope ends with the try block, thus before AfterEdit and, after a failure, before
    // TakeBack. In a nested action the outer scope still holds the flags.
    const TFlagScope running(doc_, {sfInEditAction, sfPaintLocked});
    std::optional<TActionProgress> progress;
    if (!outer) progress.emplace(doc_, kind.value_or(info.Kind));
    work();
    // Done once, when the work of all nested actions is complete, and inside the try, so that a
    // failure here is taken back as well. Layout comes after the steps that may still change the
    // text.
    if (!outer) {
      doc_.DeleteOrphanedNotes();
      if (doc_.noteOrderStale_) doc_.SortNoteStories();
      MergePastedLists(doc_);
      ShowWhatCame(doc_);
      step->OpenedHeadings = collapsed->FindOpened();
      laidOut = doc_.LayOutEdit();
    }
  } catch (...) {
    // Only this action's own step is taken back; the exception then reaches the outer action,
    // whose handler does the same for its part.
    doc_.TakeBack(*step, deletions);
    if (!outer) doc_.PastedLists.clear();
    flags.reset(sfActionChanged);
    doc_.EndUnsafeChange();
    throw;
  }
  doc_.EndOperation();

  // Recorded steps decide, not what was asked for: work that found nothing to do leaves the list
  // empty and adds no entry to the undo list.
  const bool changed = !step->Steps.empty(), selects = doc_.Selection != shown;
  if (selects) doc_.PostActions.RepaintRange = {};  // also what didn't change shows whether it is selected
  if (changed || selects || doc_.PostActions.FirstPage != TPostActions::None) {
    const bool still = keepsView || flags[sfNoCaretScroll];
    const TFlagScope view(doc_, {}, {sfNoCaretScroll});
    flags.set(sfNoCaretScroll, still);
    doc_.AfterEdit(laidOut);
    if (outer) {
      // One undo takes back the outer action with all that ran inside it; the steps keep their
      // order.
      std::move(step->Steps.begin(), step->Steps.end(), std::back_inserter(outer->Steps));
      keepCaret();
    } else if (changed) {
      // The override holds for one commit: exchange empties it as it is read.
      if (doc_.UndoKindOverride) step->Kind = *std::exchange(doc_.UndoKindOverride, std::nullopt);
      if (insertsText) step->Flags |= ofEditPlace;
      doc_.CommitOperation(std::move(step));
    }
  }
  flags.set(sfActionChanged, changed);
  if (insertsText) RecordEditPlace(doc_, doc_.Caret);
  doc_.EndUnsafeChange();

  if (outer || !doc_.Window || !flags[sfCaretLostInAction]) return;
  flags.reset(sfCaretLostInAction);
  doc_.Window->RecreateCaret();  // a message took it away
}

// Marks as chained each operation that the action adds to the undo list, and gives it the wanted
// kind, or else that of the operation before. If the last Id was 7 and 8 and 9 are new, the loop
// marks 9 and 8 and stops at 7.
void TDocActions::RunChained(std::optional<TUndoKind> kind, const std::function<void()>& action) {
  const TOperation* last = doc_.CanUndo() ? doc_.UndoSteps[static_cast<size_t>(doc_.UndoIndex)].get() : nullptr;
  const int32_t before = last ? last->Id : 0;
  if (last && !kind) kind = last->Kind;
  action();
  for (int i = doc_.UndoIndex; i >= 0 && doc_.UndoSteps[static_cast<size_t>(i)]->Id > before; i--) {
    TOperation& step = *doc_.UndoSteps[static_cast<size_t>(i)];
    step.Flags |= ofChained;
    if (kind) step.Kind = *kind;
  }
  // Set even if the action recorded nothing, so the whole chain counts as a change.
  doc_.StateFlags.set(sfActionChanged);
}

// The caller passes the id of the last operation as it was earlier. If that is still the last one,
// the action stands alone; otherwise it is chained to what came in between.
void TDocActions::RunOrChain(int32_t before, std::optional<TUndoKind> kind, const std::function<void()>& action) {
  if (doc_.GetLastOperationId() == before)
    action();
  else
    RunChained(kind, action);
}

void TDocActions::TypeText(std::u16string_view text, TInsertFlags flags) {
  Run(daTypeText, [&] { doc_.TypeText(text, flags); });
}

void TDocActions::InsertBlock(const TTextBlock& block, TInsertFlags flags) {
  Run(daInsertBlock, [&] {
    if (block.Pars.empty()) DeselectLastMark(doc_);
    doc_.InsertBlockAtCaret(block, flags);
  });
}

void TDocActions::DeleteText(const TFragment& range, TDeleteFlags flags) {
  DeleteText(TCompoundFragment(range), flags);
}

// Where two tables become one, the lower one takes the columns of the upper one: a correction, undone by itself.
void TDocActions::DeleteText(const TCompoundFragment& fragments, TDeleteFlags flags) {
  // Looked up before the deletion, while the range still fits the text. At least one fragment is
  // needed.
  const bool inText = !doc_.IsInTable(fragments[0].Start.Par);
  Run(daDeleteText, [&] {
    const bool all = fragments == TCompoundFragment(GetCaretStoryRange(doc_));
    doc_.DeleteText(fragments, flags | dfClearCells | (all ? dfWholeStory : dfNone));
  });
  // Two tables can meet here only when the text between them goes: one fragment that begins
  // outside a table, and something really deleted.
  const bool changes = inText && doc_.StateFlags[sfActionChanged] && fragments.Count() == 1;
  if (!changes || !AlignsJoinedTables(doc_)) return;
  AlignJoinedTable(doc_.Caret.Par);
  // AlignJoinedTable may have ended with nothing to change; the deletion before it still counts.
  doc_.StateFlags.set(sfActionChanged);
}

void TDocActions::ReplaceText(const TFragment& range, std::u16string_view text, TInsertFlags flags) {
  Run(daReplaceText, [&] { doc_.ReplaceText(range, text, flags); });
}

// --- Formats

TCompoundFragment TDocActions::Target() const { return GetTextToFormat(doc_); }

void TDocActions::FormatFont(const TCharFormat& request) { FormatFont(Target(), request); }

void TDocActions::FormatFont(const TCompoundFragment& ranges, const TCharFormat& request) {
  Run(daFormatFont, [&] { doc_.FormatFont(ranges, request); });
  if (request[cpLanguage] != Unset) NoteChosenLanguage(doc_, request[cpLanguage]);
  if (HasNextFormat(doc_)) CaretFormatChanged();
}

// Nothing in the text changed, but the caret and the toolbars show what will be typed.
void TDocActions::CaretFormatChanged() {
  if (doc_.Window) doc_.Window->RecreateCaret();
  Host().RequestUIUpdate();
}

void TDocActions::ShrinkOnePage() {
  bool done = true;
  Run(daShrinkOnePage, [&] { done = doc_.ShrinkOnePage(); });
  // Shown after Run, when its step is closed and its paint lock released.
  if (!done) Host().ShowMessageBox("Impossible de réduire le nombre de pages.", bkInformation, bbOk);
}

namespace {

// Says whether a request touches alignment, indents or spacing; then FormatParagraphs works
// through CarryPictures. A property counts as soon as it isn't Unset, even if it equals what the
// paragraphs have.
bool MovesText(const TParFormat& request) {
  const auto says = [&](TParProp prop) { return request[prop] != Unset; };
  return says(ppAlignment) || says(ppLeftIndent) || says(ppFirstIndent) || says(ppRightIndent) || says(ppSpaceBefore) ||
         says(ppLineSpacing);
}

}  // namespace

// What makes a paragraph a heading, or an item, is not for the text that is hidden under it. Nor is a style.
void TDocActions::FormatParagraphs(const TParFormat& request) {
  // Splits the request in two, with no property set in both: a request for a style and an
  // alignment leaves the alignment in common and moves the style to own.
  TParFormat own, common = request;
  for (const TParProp prop : {ppStyle, ppOutlineLevel, ppList, ppListLevel, ppPageBreakBefore, ppKeepWithNext}) {
    own.Set(prop, request[prop]);
    common.Set(prop, Unset);
  }
  const TCompoundFragment shown = NewSelectionFragment(doc_), all = Target();
  const auto format = [&] {
    // Has to come first: it skips paragraphs that already have the new level, and own would give
    // it to them.
    RestyleHeadings(doc_, shown, request);
    doc_.FormatParagraphs(all, common);
    doc_.FormatParagraphs(shown, own);
  };
  Run(daFormatParagraphs, [&] { MovesText(request) ? CarryPictures(doc_, all, format) : format(); });
}

void TDocActions::FormatParagraphs(const TCompoundFragment& ranges, const TParFormat& request) {
  Run(daFormatParagraphs, [&] {
    RestyleHeadings(doc_, ranges, request);
    doc_.FormatParagraphs(ranges, request);
  });
}

void TDocActions::ResetToStyle(bool characters) {
  const auto work = [&] { CarryPictures(doc_, Target(), [&] { doc_.ResetToStyleFormat(Target(), characters); }); };
  // The ukFontFormat of the table fits only characters; a paragraph reset goes into the undo list
  // as ukParagraphFormat.
  if (characters)
    Run(daResetToStyle, work);
  else
    Run(daResetToStyle, work, ukParagraphFormat);
}

void TDocActions::PageSetup(const TPageSetup& request, const TList<TSection*>& sections) {
  Run(daPageSetup, [&] { doc_.SetPageParams(request, sections); });
}

void TDocActions::FormatTabs(int32_t interval, int tabTable) {
  Run(daFormatTabs, [&] { doc_.FormatTabs(Target(), interval, tabTable); });
}

void TDocActions::InsertHyperlink(std::u16string_view code, std::u16string_view text) {
  // The leading :: picks the free function; without it the method of the same name would be found.
  Run(daInsertHyperlink, [&] { ::InsertHyperlink(doc_, code, text); });
}

void TDocActions::RemoveHyperlink() {
  // With no link at the caret there is no Run, and so no undo step.
  if (TField* link = doc_.FindFieldAtCaret(ftHyperlink))
    Run(daRemoveHyperlink, [&] { ::RemoveHyperlink(doc_, *link); });
}

// --- Styles

void TDocActions::ApplyStyle(int index) {
  Run(daApplyStyle, [&] {
    // Kept for the whole work, so that repeated numbers are deleted from the same paragraphs that
    // got the style, and after it.
    const TCompoundFragment pars = NewSelectionFragment(doc_);
    CarryPictures(doc_, pars, [&] { doc_.ApplyStyle(pars, index); });
    DeleteRepeatedNumbers(doc_, pars);
  });
}

void TDocActions::ModifyStyles(TStyleChange change) {
  // The change is moved away, which works only because Run calls the work once.
  Run(daModifyStyles, [&] { doc_.ModifyStyles(std::move(change)); });
}
