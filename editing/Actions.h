// What a user can do to a document: every command, key and dialog changes it through one of these calls, on doc.Do.
// Each is one step of the undo history, followed by one refresh of layout, caret and screen. An action that changes
// nothing leaves no step. Where a call has more to do than its method, Actions.cpp says so beside it.
#pragma once

#include <functional>
#include <string_view>

#include "document/model/Positions.h"
#include "editing/TextBlock.h"

class TCompoundFragment;
class TDocEditing;

enum TDocAction : uint8_t {
  daPageSetup,
  daFormatParagraphs,
  daFormatFont,
  daStepCharProperty,
  daFormatPainter,
  daShrinkOnePage,
  daFormatTabs,
  daResetToStyle,
  daStepParProperty,
  daApplyStyle,
  daModifyStyles,
  daUpdateStyles,
  daInsertBlock,
  daTypeText,
  daPaste,
  daPasteClipBank,
  daDeleteText,
  daReplaceText,
  daCopyFragmentsTo,
  daJoinParagraphs,
  daSplitParagraphs,
  daSortParagraphs,
  daMoveParagraphs,
  daChangeCase,
  daSetDefaultLanguage,
  daAutoCorrectTyped,
  daApplyAutoCorrectRule,
  daFormatSections,
  daInsertBookmark,
  daDeleteMark,
  daInsertIndexEntry,
  daMarkIndexEntries,
  daEditField,
  daRemoveHyperlink,
  daRemoveHyperlinks,
  daInsertHyperlink,
  daRefreshHyperlinkTexts,
  daInsertToc,
  daDeleteToc,
  daInsertFieldObject,
  daInsertField,
  daUpdateFields,
  daDeleteFields,
  daSetSectionBreak,
  daLinkToPrevious,
  daJoinSections,
  daInsertCharacter,
  daPageNumbers,
  daEnvelope,
  daHyphenation,
  daChangeFieldProps,
  daApplyAutoList,
  daRemoveListFormat,
  daRemoveAutoList,
  daSplitAutoList,
  daListNumbersToText,
  daCompressPictures,
  daFormatListLevel,
  daFormatAutoList,
  daInsertNote,
  daConvertNotes,
  daInsertTable,
  daAppendRow,
  daFormatRows,
  daMergeCells,
  daSplitCells,
  daSplitTable,
  daDeleteCells,
  daEqualizeRows,
  daEqualizeColumns,
  daInsertAtTableMarker,
  daInsertRowsAbove,
  daInsertRowsBelow,
  daInsertColumnsLeft,
  daInsertColumnsRight,
  daInsertCells,
  daAlignJoinedTable,
  daTableToText,
  daTextToTable,
  daSetDocProps,
  daInsertIndex,
  daProtectSelection,
  daNoteSeparator,
  daOvertypeMulSelection,
  daSetFastNavPlace,
  daFormatShape,
  daDropCaps,
  DocActionCount
};

class TDocActions {
 public:
  explicit TDocActions(TDocEditing& doc) : doc_(doc) {}

  // Runs any work as one action. kind: another name for the undo history than the action's own.
  void Run(TDocAction action, const std::function<void()>& work, int kind = -1);
  // The same as a continuation of the action before: both are undone together, under one name.
  void RunChained(int kind, const std::function<void()>& action);

  // --- Text. Flags: TInsertFlag, TDeleteFlag.
  void TypeText(std::u16string_view text, int flags = 0);
  void InsertBlock(const TTextBlock& block, int flags = 0);
  void DeleteText(const TFragment& range, int flags = 0);
  void DeleteText(const TCompoundFragment& fragments, int flags = 0);
  void ReplaceText(const TFragment& range, std::u16string_view text, int flags = 0);

 private:
  TDocEditing& doc_;
};
