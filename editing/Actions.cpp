#include "editing/Actions.h"

#include "editing/DocEditing.h"
#include "foundation/core/Host.h"

namespace {

struct TActionInfo {
  uint8_t Kind;            // the name of its step: UndoNames
  bool InsertsText;        // text comes, goes or is taken apart: the place counts as one where the user worked
  bool KeepsView = false;  // the window does not follow the caret
};

// By TDocAction.
constexpr TActionInfo Infos[DocActionCount] = {
    {1, false, true}, {5, false},  {9, false},  {9, false},  {10, false},       {4, false, true}, {6, false},
    {9, false},       {5, false},  {7, false},  {8, false},  {27, false, true}, {15, true},       {15, true},
    {13, true},       {13, true},  {20, true},  {15, true},  {13, true},        {24, true},       {25, true},
    {26, false},      {58, false}, {28, false}, {39, false}, {40, false},       {40, false},      {41, false},
    {42, false},      {42, false}, {63, false}, {63, false}, {0, false},        {43, false},      {44, false},
    {43, false},      {43, false}, {45, true},  {47, false}, {46, true},        {46, true},       {48, false},
    {47, false},      {49, false}, {51, false}, {41, false}, {16, true},        {52, false},      {53, true},
    {56, false},      {48, false}, {57, false}, {57, false}, {57, false},       {57, false},      {57, false},
    {35, false},      {57, false}, {57, false}, {59, true},  {59, false},       {61, true},       {61, false},
    {61, false},      {61, true},  {61, true},  {61, true},  {61, true},        {61, false},      {61, false},
    {61, true},       {61, true},  {61, true},  {61, true},  {61, true},        {61, true},       {40, false},
    {61, true},       {61, true},  {62, false}, {63, false}, {64, false},       {41, false},      {0, false},
    {0, false},       {35, false}, {67, false},
};

}  // namespace

void TDocActions::Run(TDocAction action, const std::function<void()>& work, int kind) {
  const TActionInfo& info = Infos[action];
  TStateFlags& flags = doc_.StateFlags;
  TOperation* const outer = doc_.IsRecording() ? doc_.openSteps_.back() : nullptr;
  const size_t deletions = doc_.pendingMarks_.size();
  // The document stays marked as unsafe only when a failed action can't be taken back either.
  doc_.BeginUnsafeChange();
  std::unique_ptr<TOperation> step = doc_.BeginOperation(kind >= 0 ? kind : info.Kind);
  if (!flags[sfKeepParagraphSelection]) flags.reset(sfParagraphSelection);
  if (info.InsertsText) doc_.ForgetEditPlaces(doc_.Caret);
  const auto keepCaret = [&] {
    doc_.PostActions.Caret = doc_.Caret;
    doc_.PostActions.Selection = doc_.Selection;
  };
  keepCaret();
  try {
    const TFlagScope running(doc_, {sfInEditAction, sfPaintLocked}, {sfInsertingText});
    flags.set(sfInsertingText, info.InsertsText);
    work();
    if (!outer) {
      doc_.DeleteOrphanedNotes();
      if (doc_.noteOrderStale_) doc_.SortNoteStories();
    }
  } catch (...) {
    doc_.TakeBack(*step, deletions);
    flags.reset(sfActionChanged);
    doc_.EndUnsafeChange();
    throw;
  }
  doc_.EndOperation();

  const bool changed = !step->Steps.empty();
  if (changed || doc_.PostActions.FirstPage != TPostActions::None) {
    const bool still = info.KeepsView || flags[sfNoCaretScroll];
    const TFlagScope view(doc_, {}, {sfNoCaretScroll});
    flags.set(sfNoCaretScroll, still);
    doc_.AfterEdit();
    if (outer) {
      std::move(step->Steps.begin(), step->Steps.end(), std::back_inserter(outer->Steps));
      keepCaret();
    } else if (changed) {
      if (doc_.UndoKindOverride >= 0) step->Kind = static_cast<uint8_t>(std::exchange(doc_.UndoKindOverride, -1));
      if (info.InsertsText) step->Flags |= ofEditPlace;
      doc_.CommitOperation(std::move(step));
    }
  }
  flags.set(sfActionChanged, changed);
  if (info.InsertsText) doc_.RecordEditPlace(doc_.Caret);
  doc_.EndUnsafeChange();

  if (outer || !doc_.Window) return;
  if (flags[sfRulersStale]) doc_.Window->UpdateRulers();
  if (flags[sfCaretLostInAction]) doc_.Window->RecreateCaret();  // a message took it away
  flags.reset(sfRulersStale).reset(sfCaretLostInAction);
}

void TDocActions::RunChained(int kind, const std::function<void()>& action) {
  const int32_t before = doc_.CanUndo() ? doc_.UndoSteps[static_cast<size_t>(doc_.UndoIndex)]->Id : 0;
  action();
  for (int i = doc_.UndoIndex; i >= 0 && doc_.UndoSteps[static_cast<size_t>(i)]->Id > before; i--) {
    TOperation& step = *doc_.UndoSteps[static_cast<size_t>(i)];
    step.Flags |= ofChained;
    if (kind >= 0) step.Kind = static_cast<uint8_t>(kind);
  }
  doc_.StateFlags.set(sfActionChanged);
}

void TDocActions::TypeText(std::u16string_view text, int flags) {
  Run(daTypeText, [&] { doc_.TypeText(text, flags); });
}

void TDocActions::InsertBlock(const TTextBlock& block, int flags) {
  Run(daInsertBlock, [&] {
    doc_.UpdateInsertFormat(doc_.Caret);
    doc_.InsertBlockAtCaret(block, flags);
  });
}

void TDocActions::DeleteText(const TFragment& range, int flags) { DeleteText(TCompoundFragment(range), flags); }

// Where two tables become one, the lower one takes the columns of the upper one: a correction, undone by itself.
void TDocActions::DeleteText(const TCompoundFragment& fragments, int flags) {
  constexpr uint16_t AlignsJoinedTables = 0x800;
  const bool inText = !doc_.IsInTable(fragments[0].Start.Par);
  Run(daDeleteText, [&] {
    const bool all = doc_.StateFlags[sfShapesGoWithText] || fragments == TCompoundFragment(doc_.GetCaretStoryRange());
    const TFlagScope how(doc_, {sfClearCellsOnDelete}, {sfShapesGoWithText});
    doc_.StateFlags.set(sfShapesGoWithText, all);
    doc_.DeleteText(fragments, flags);
  });
  const int par = doc_.Caret.Par;
  const bool joined = inText && doc_.StateFlags[sfActionChanged] && par > 0 && doc_.IsInTable(par) &&
                      doc_.IsRowEnd(par - 1) && fragments.Count() == 1;
  if (!joined || !(AutocorrectOptions.Flags & AlignsJoinedTables)) return;
  AlignJoinedTable(par);
  doc_.StateFlags.set(sfActionChanged);
}

void TDocActions::ReplaceText(const TFragment& range, std::u16string_view text, int flags) {
  Run(daReplaceText, [&] { doc_.ReplaceText(range, text, flags); });
}

// --- Formats

TCompoundFragment TDocActions::Target() const {
  return doc_.HasSelection() ? doc_.Selection : TCompoundFragment(TFragment{doc_.Caret, doc_.Caret});
}

void TDocActions::FormatFont(const TCharFormat& request) { FormatFont(Target(), request); }

void TDocActions::FormatFont(const TCompoundFragment& ranges, const TCharFormat& request) {
  Run(daFormatFont, [&] { doc_.FormatFont(ranges, request); });
  if (doc_.StateFlags[sfCaretFormatStale]) CaretFormatChanged();
}

void TDocActions::StepCharProperty(int delta, TCharProp prop) {
  Run(daStepCharProperty, [&] { doc_.StepCharProperty(Target(), delta, prop); });
  if (doc_.StateFlags[sfCaretFormatStale]) CaretFormatChanged();
}

// Nothing in the text changed, but the caret and the toolbars show what will be typed.
void TDocActions::CaretFormatChanged() {
  if (doc_.Window) doc_.Window->RecreateCaret();
  Host().RequestUIUpdate();
}

void TDocActions::ShrinkOnePage() {
  bool done = true;
  Run(daShrinkOnePage, [&] { done = doc_.ShrinkOnePage(); });
  if (!done) Host().ShowMessageBox("Impossible de réduire le nombre de pages.", 2, 4);
}

void TDocActions::FormatParagraphs(const TParFormat& request) { FormatParagraphs(Target(), request); }

void TDocActions::FormatParagraphs(const TCompoundFragment& ranges, const TParFormat& request) {
  Run(daFormatParagraphs, [&] { doc_.FormatParagraphs(ranges, request); });
}

void TDocActions::StepParProperty(int delta, TParStep what) {
  Run(daStepParProperty, [&] { doc_.StepParProperty(Target(), delta, what); });
}

void TDocActions::ResetToStyle(bool characters) {
  const auto work = [&] { doc_.ResetToStyleFormat(Target(), characters); };
  characters ? Run(daResetToStyle, work) : Run(daResetToStyle, work, 5);
}

void TDocActions::PageSetup(const TPageSetup& request, const TList<TSection*>& sections) {
  Run(daPageSetup, [&] { doc_.SetPageParams(request, sections); });
}

void TDocActions::FormatTabs(int32_t interval, int tabTable) {
  Run(daFormatTabs, [&] { doc_.FormatTabs(Target(), interval, tabTable); });
}

void TDocActions::InsertNote(bool endnote) {
  Run(daInsertNote, [&] { doc_.InsertNote(endnote); });
}

void TDocActions::JoinParagraphs() {
  const TFragment range = doc_.NewSelectionFragment().GetBounds();
  Run(daJoinParagraphs, [&] { doc_.JoinParagraphs(range.Start.Par, range.End.Par); });
}

void TDocActions::SplitParagraphs() {
  const TFragment range = doc_.NewSelectionFragment().GetBounds();
  Run(daSplitParagraphs, [&] { doc_.SplitParagraphs(range.Start.Par, range.End.Par); });
}

void TDocActions::MoveParagraphs(bool up) {
  Run(daMoveParagraphs, [&] { doc_.MoveParagraphs(up); });
}

void TDocActions::InsertBookmark(std::u16string_view name) {
  Run(daInsertBookmark, [&] { doc_.InsertBookmark(name); });
}

void TDocActions::DeleteField(TField& field) {
  Run(daDeleteFields, [&] { doc_.DeleteField(field); });
}

void TDocActions::InsertHyperlink(std::u16string_view code, std::u16string_view text) {
  Run(daInsertHyperlink, [&] { doc_.InsertHyperlink(code, text); });
}

void TDocActions::RemoveHyperlink() {
  if (TField* link = doc_.FindFieldAtCaret(ftHyperlink)) Run(daRemoveHyperlink, [&] { doc_.RemoveHyperlink(*link); });
}

// --- Lists

void TDocActions::ApplyAutoList(const TAutoList& definition) {
  Run(daApplyAutoList, [&] {
    TAutoList* list = doc_.FindNeighbourList(definition, doc_.NewSelectionFragment());
    if (!list) {
      list = doc_.NewAutoList();
      list->AssignWithPictures(definition, doc_);
    }
    doc_.ApplyAutoList(*list);
  });
}

void TDocActions::RemoveListFormat() {
  Run(daRemoveListFormat, [&] { doc_.RemoveListFormat(doc_.NewSelectionFragment()); });
}

void TDocActions::StepListLevel(int delta) {
  Run(
      daStepParProperty, [&] { doc_.StepListLevel(doc_.NewSelectionFragment(), delta); }, 57);
}

void TDocActions::FormatAutoList(TAutoList& list, const TAutoList& definition) {
  Run(daFormatAutoList, [&] { doc_.FormatAutoList(list, definition); });
}

void TDocActions::SplitAutoList(const TAutoList& list) {
  Run(daSplitAutoList, [&] { doc_.SplitAutoList(list); });
}

void TDocActions::RemoveAutoList(const TAutoList& list) {
  Run(daRemoveAutoList, [&] { doc_.RemoveAutoList(list); });
}

void TDocActions::ListNumbersToText(const TAutoList& list) {
  Run(daListNumbersToText, [&] { doc_.ConvertListNumbersToText(list); });
}

// --- Styles

void TDocActions::ApplyStyle(int index) {
  Run(daApplyStyle, [&] { doc_.ApplyStyle(Target(), index); });
}

void TDocActions::ModifyStyles(TStyleChange change) {
  Run(daModifyStyles, [&] { doc_.ModifyStyles(std::move(change)); });
}

void TDocActions::UpdateStyle(int index) {
  Run(daUpdateStyles, [&] { doc_.UpdateStyleFromCaret(index); });
}
