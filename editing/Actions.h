// What a user can do to a document: every command, key and dialog changes it through one of these calls, on doc.Do.
// Each is one step of the undo history, followed by one refresh of layout, caret and screen. An action that changes
// nothing leaves no step. Where a call has more to do than its method, Actions.cpp says so beside it.
#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "editing/DocEditing.h"

enum TDocAction : uint8_t;  // ActionKinds.h
struct TNoteFormats;
struct TPageNumbering;
struct TPageNumberPlace;

struct TShapeChange {
  TShape* Shape;
  TShapeProps Props;
};
enum TRestack : int { rsForward, rsBackward, rsToFront, rsToBack };
struct TShapePlace {
  TShape* Shape;
  RECT Rect;  // on its page, twips
};

// Steps of the font size that lead to the next one of the list; others count half-points.
constexpr int StepToSmallerSize = -2000, StepToLargerSize = 2000;

enum TParStep : int { psIndent, psHangingIndent, psLessBefore, psMoreBefore, psLessAfter, psMoreAfter };

class TDocActions {
 public:
  explicit TDocActions(TDocEditing& doc) : doc_(doc) {}

  // Runs any work as one action. kind: another name for the undo history than the action's own. Inside of another
  // action it becomes a part of that one. When the work fails, what it did is taken back before the error goes on.
  void Run(TDocAction action, const std::function<void()>& work, std::optional<TUndoKind> kind = {});
  // Runs actions as a continuation of the one before: all are undone together, under its name or another.
  void RunChained(std::optional<TUndoKind> kind, const std::function<void()>& action);
  // The same if anything was done since the operation `before` (GetLastOperationId), else as a step of their own.
  void RunOrChain(int32_t before, std::optional<TUndoKind> kind, const std::function<void()>& action);
  // What the last steps did is taken back by a step of its own, as a paste: the text comes back to where it was cut.
  void TakeStepsBack(int count);

  // --- Text
  void TypeText(std::u16string_view text, TInsertFlags flags = {});
  void InsertBlock(const TTextBlock& block, TInsertFlags flags = {});
  void DeleteText(const TFragment& range, TDeleteFlags flags = {});
  void DeleteText(const TCompoundFragment& fragments, TDeleteFlags flags = {});
  void ReplaceText(const TFragment& range, std::u16string_view text, TInsertFlags flags = {});

  // --- Formats. Without ranges: of the selection, or at the caret.
  void FormatFont(const TCharFormat& request);
  void FormatFont(const TCompoundFragment& ranges, const TCharFormat& request);
  void StepCharProperty(int delta, TCharProp prop);
  void ShrinkOnePage();  // says so when it can't
  void FormatParagraphs(const TParFormat& request);
  void FormatParagraphs(const TCompoundFragment& ranges, const TParFormat& request);
  void StepParProperty(int delta, TParStep what);
  void ResetToStyle(bool characters);
  void PageSetup(const TPageSetup& request, const TList<TSection*>& sections);
  void FormatTabs(int32_t interval, int tabTable);

  // In the place of the selection. Without a mark of its own it is numbered; the font is that of a symbol.
  void InsertNote(bool endnote, std::u16string_view mark = {}, std::u16string_view font = {});
  void ConvertNotes(const TList<TField*>& notes);  // footnotes become endnotes, and the other way round
  void JoinParagraphs();
  void SplitParagraphs();
  void SortParagraphs(bool descending);
  void MoveParagraphs(bool up);
  void InsertBookmark(std::u16string_view name);
  void InsertHyperlink(std::u16string_view code, std::u16string_view text);
  void RemoveHyperlink();  // the one at the caret
  void RemoveHyperlinks();
  void RefreshHyperlinkTexts();
  void FormatDropCaps(const TList<TField*>& dropCaps, const TDropCapRequest& request);
  void RemoveDropCaps();

  // --- Sections (SectionEditing.cpp, SectionHeaders.cpp)
  void InsertSectionBreak(TBreakKind kind);
  void SetSectionBreak(int par, TBreakKind kind);
  void JoinSections(TSection& section, TSection& model);
  // A scope that is not made of whole sections gets breaks at its ends.
  void ApplySectionFormat(TApplyScope scope, const TPageSetup& request);
  void ApplySectionFormat(TApplyScope scope, const TSectionFormat& request);
  void ApplySectionFormat(TApplyScope scope, const TNoteFormats& formats);
  void SetPageNumbering(const TPageNumbering& numbering);
  void SetNoteSeparator(uint8_t separators);
  void LinkToPrevious();
  void InsertPageNumbers(const TPageNumberPlace& place);  // says so when the headers or footers hold something else
  void SetDocProps(const TDocProps& props);

  // --- Lists
  void ApplyAutoList(const TAutoList& definition);  // continues an equal list near by, or begins one
  void ApplyOwnList(TAutoList& list);               // one of the document's
  void FormatListLevel(bool larger);
  void RemoveListFormat();
  void StepListLevel(int delta);
  void FormatAutoList(TAutoList& list, const TAutoList& definition);
  void SplitAutoList(const TAutoList& list);
  void RemoveAutoList(const TAutoList& list);
  void ListNumbersToText(const TAutoList& list);

  // --- Tables (TableActions.cpp)
  void InsertTable(int rows, int columns, const TTableTemplate* pattern = nullptr);
  void NextCell();  // Tab: behind the last cell a row is added
  void InsertRows(bool above);
  void InsertColumns(bool left);
  void InsertCells(bool shiftDown);
  void InsertAtTableMarker(int par, const TTableInsertMarker& marker);
  void AlignJoinedTable(int par);
  void DeleteCells(TDeleteCells mode);
  void FormatRows(int par, std::vector<std::pair<TTableRow*, TRowFormat>> rows);
  // For the mouse, which went between two points of the surface: undoing and redoing scroll to them.
  void FormatRows(int par, std::vector<std::pair<TTableRow*, TRowFormat>> rows, POINT from, POINT to);
  void EqualizeRows();
  void EqualizeColumns();
  void MergeCells();
  void SplitCells(int columns, int rows);
  void SplitTable();
  void TableToText(char16_t separator);
  void TextToTable(int columns, char16_t separator, const TTableTemplate* pattern = nullptr);

  // --- Pictures and other shapes (ShapeFormats.cpp)
  void FormatShapes(const std::vector<TShapeChange>& changes);
  // Floating ones after a drag. With an anchor they belong to the paragraph there from now on.
  void PlaceShapes(std::vector<TShapePlace> places, const TDocPos* anchor = nullptr);
  void MoveShapeAnchors(const TList<TShape*>& shapes, const TDocPos& anchor);  // they keep their places
  void RestackShapes(const TList<TShape*>& shapes, TRestack how);

  // --- Styles
  void ApplyStyle(int index);
  void ModifyStyles(TStyleChange change);
  void UpdateStyle(int index = -1);
  void SetOutlineLevel(int level);  // of the selected paragraphs

  // --- Fields and protected ranges (FieldActions.cpp, FieldUpdate.cpp)
  TField* InsertField(int type, std::u16string_view arguments = {});  // with its result; the caret goes behind it
  void InsertFieldObject(TField& field);
  void EditField(TField& field, std::u16string_view code);  // a bookmark that has this name already goes
  void ChangeFieldProps(const TList<TField*>& fields, int type, const std::vector<std::u16string>& switches);
  void DeleteFields(const TList<TField*>& fields);  // their text stays
  void DeleteMark(std::u16string_view bookmark);
  void UpdateFields(const TCompoundFragment& ranges, int type = -1);  // of one type, or all that can be computed
  void ProtectSelection();
  void Unprotect(const TList<TField*>& marks);

  void SetDefaultLanguage(int32_t language);

 private:
  void CaretFormatChanged();
  void RunOnShapes(const std::function<void()>& work);
  TCompoundFragment Target() const;  // the selection, or the caret's place
  TDocEditing& doc_;
};
