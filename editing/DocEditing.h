// A document that can be changed. What users do goes through Do (Actions.h), which opens a step of the undo history and
// refreshes the view afterwards; the operations below do the work inside of it. They change the document only by
// committing elementary steps (Undo.h), never directly.
#pragma once

#include <memory>
#include <set>
#include <string_view>
#include <vector>

#include "document/view/DocView.h"
#include "editing/tables/TableEditing.h"
#include "editing/text/TextBlock.h"
#include "editing/undo/StyleChange.h"
#include "editing/undo/Undo.h"
#include "foundation/core/Flags.h"
#include "foundation/core/ValueScope.h"

struct TDropCapRequest;

// How text is inserted. JoinedText.h has more, for the spaces.
enum TInsertFlag : int {
  ifNone = 0,
  ifSelect = 2,           // what was inserted
  ifOvertype = 4,         // what is typed takes the place of the next character, if the window says so
  ifAdjustSpaces = 0x40,  // at both seams
  // What takes the place of other text is the same in better words, or the new result of a field: fields that held the
  // old text hold this one, and go on being updated.
  ifCorrects = 0x2000,
  ifMatch = 0x4000,  // the old text was found, as others may be: references and the index lead to the new one
  // Of the edits among themselves:
  ifInFields = 0x8000,       // those that begin at the place take the text in
  ifBetweenWords = 0x10000,  // a space, which belongs to no field beside it
  ifReplaces = 0x20000,      // the marks round the old text are out, and come back later
};
using TInsertFlags = TFlags<TInsertFlag>;
constexpr TInsertFlags operator|(TInsertFlag a, TInsertFlag b) { return TInsertFlags(a) | b; }

// And how it is deleted.
enum TDeleteFlag : int {
  dfNone = 0,
  dfAdjustSpaces = 0x40,
  dfSpacesByWord = 0x80,    // dfAdjustSpaces for each range that is made of whole words
  dfTrailingPars = 0x100,   // at the end of the text whole paragraphs go, with their marks
  dfClearCells = 0x200,     // whole cells of a table are emptied
  dfWholeStory = 0x400,     // nothing hidden stays, and no shapes; who deletes all text begins anew
  dfListFormat = 0x800,     // an empty item at the start makes an item of the text that follows
  dfFirstOfEmpty = 0x1000,  // of two empty paragraphs that become one, the first stays
  dfCorrects = 0x2000,      // as for what is inserted
  dfMatch = 0x4000,
  dfShapes = 0x8000,     // the selected shapes first
  dfReplaces = 0x20000,  // other text comes in its place
  dfMoved = 0x40000,     // a copy of it goes elsewhere, with the pictures that stand beside it
};
using TDeleteFlags = TFlags<TDeleteFlag>;
constexpr TDeleteFlags operator|(TDeleteFlag a, TDeleteFlag b) { return TDeleteFlags(a) | b; }

// The lists of a text that came to a place. Each names the one that its items left by its Id, a handle.
struct TPastedLists {
  std::vector<TAutoList*> Lists;
  int First = 0, Count = 0;           // paragraphs of that text
  std::set<const TAutoList*> Kept{};  // lists that count for themselves
  bool ReplacedAll = false;           // nothing else stands in the document
};

class TDocEditing : public TDocView {
  const std::unique_ptr<class TDocActions> actions_;
  const std::unique_ptr<class TLinkHistory> links_;

 public:
  TDocEditing();
  ~TDocEditing() override;

  TDocActions& Do;  // what users do to it: Actions.h

  // --- History (History.cpp)
  std::vector<std::unique_ptr<TOperation>> UndoSteps;  // oldest first
  int UndoIndex = -1;                                  // the step that Undo takes next
  static constexpr int NoStep = INT32_MIN;
  int SavedStep = -1, RecoveryStep = NoStep, BackupStep = NoStep;  // UndoIndex when the document was last written
  bool CanUndo() const { return UndoIndex >= 0; }
  bool CanRedo() const { return UndoIndex + 1 < static_cast<int>(UndoSteps.size()); }
  void Undo(bool refresh = true);
  void Redo();
  void UndoAll();
  void RedoAll();
  void ClearUndo();
  void ClearRedo();
  int32_t GetLastOperationId() const { return UndoSteps.empty() ? 0 : UndoSteps.back()->Id; }
  int CountOperationsAfter(int32_t id) const;
  std::optional<TUndoKind> UndoKindOverride;  // set by TUndoNameScope

  // --- Recording
  std::unique_ptr<TOperation> BeginOperation(TUndoKind kind);  // elementary steps gather in it until EndOperation
  void EndOperation() { openSteps_.pop_back(); }
  void CommitOperation(std::unique_ptr<TOperation> step);
  // Applies an elementary step and adds it to the open operation. With none, only a document in a window can undo it.
  void Commit(std::unique_ptr<TSubOperation> step);
  bool IsRecording() const { return !openSteps_.empty() && openSteps_.back(); }
  const std::vector<TOperation*>& GetOpenSteps() const { return openSteps_; }  // the innermost last
  // For generated and trial changes.
  class TRecordingPause {
   public:
    explicit TRecordingPause(TDocEditing& doc) : doc_(doc) { doc.openSteps_.push_back(nullptr); }
    ~TRecordingPause() { doc_.openSteps_.pop_back(); }
    TRecordingPause(const TRecordingPause&) = delete;
    TRecordingPause& operator=(const TRecordingPause&) = delete;

   private:
    TDocEditing& doc_;
  };
  // Where an edit says what the refresh has to do; while recording is paused, a record that nobody reads.
  TPostActions& GetPostActions() { return openSteps_.empty() || openSteps_.back() ? PostActions : scratchActions_; }
  void OutlineChanged(int caretPar) override;
  // What takes longest of it, and can still be stopped: false when there was nothing to lay out.
  bool LayOutEdit();
  void AfterEdit(bool laidOut = false);  // does it, or the rest (Refresh.cpp)
  int32_t EditCount = 0;  // how often: whoever keeps something about the text sees by it when that is stale

  // --- The ways in which text changes (TextSteps.cpp): everything else is built from these two
  void SetParContent(int par, TContent content);
  // story: needed where paragraphs are added between two stories, or to an empty one.
  void ReplacePars(int first, int count, TParList&& pars, int story = -1);
  // Fields, shapes, rows and sections whose tags went out of the text, or came back into it.
  void ObjectsExchanged(const std::vector<const TContent*>& out, const std::vector<const TContent*>& in);

  // --- Inserting (Insertion.cpp)
  // Without a format it looks as text does there.
  void InsertText(std::u16string_view text, const TDocPos& pos, TInsertFlags flags = {});
  void InsertText(std::u16string_view text, const TDocPos& pos, const TCharFormat& format, TInsertFlags flags = {});
  void InsertBlock(TTextBlock block, const TDocPos& pos, TInsertFlags flags = {});
  void TypeText(std::u16string_view text, TInsertFlags flags = {});
  void InsertBlockAtCaret(TTextBlock block, TInsertFlags flags = {});
  void ReplaceText(TFragment range, std::u16string_view text, TInsertFlags flags = {});
  void ReplaceWithBlock(TFragment range, const TTextBlock& block, TInsertFlags flags = {});
  void PrepareSelectionForTyping();
  void SkipRowEndAtCaret();
  SIZE GetCaretTextAreaSize();  // the room for a picture, twips

  // --- What the functions beside this class remember of the document
  int32_t StoredLanguage = 0;  // of inserted text while sfUseStoredLanguage is set (text/Languages.h)
  void AdaptTypedLanguage(TCharFormat& format) override;
  double EditingTime = 0;  // milliseconds (EditingTime.h)
  int32_t TypedChars = 0;
  int64_t LastEditTick = 0;
  std::u16string LastBookmark;  // the name of the one last gone to (fields/Bookmarks.h)
  TLinkHistory& Links;          // fields/LinkHistory.h

  // --- Deleting (Deletion.cpp)
  void DeleteText(TFragment range, TDeleteFlags flags = {});
  void DeleteText(TCompoundFragment fragments, TDeleteFlags flags = {});
  int GetAreaEnd(int par);  // the last paragraph of its note, header or footer, or of the text: edits stay within it
  // The notes whose references lie in a range that goes. They are deleted at the end of the edit.
  void NoteOrphans(const TFragment& range);
  void DeleteOrphanedNotes();
  // For paragraphs that were made of these ones, and hold their marks. A field that lost only one of them gets it back.
  void ReplaceWithCopies(int first, int last, TParList&& pars);

  // --- Spaces where an edit brings two pieces of text together (SmartSpacing.cpp)
  struct TSpacesAdjusted {
    int RemovedBefore = 0, RemovedAfter = 0, Inserted = 0;
  };
  TSpacesAdjusted AdjustSpacesAtSeam(const TDocPos& pos, bool linesMet = false);  // a line ended there

  // --- Formats (CharFormats.cpp, ParFormats.cpp, PageFormats.cpp). A request changes what is set in it. An empty range
  // stands for the caret: its word, or what is typed next.
  void FormatFont(TCompoundFragment ranges, TCharFormat request, bool clearSelection = false);
  void FormatParText(int par, int32_t from, int32_t to, const TCharFormat& request);
  bool ShrinkOnePage();
  void SetParFormat(int par, const TParFormat& format);  // whole; only what differs is recorded
  void FormatParagraphs(TCompoundFragment ranges, const TParFormat& request);
  void ResetToStyleFormat(const TCompoundFragment& ranges, bool characters);
  void SetPageParams(const TPageSetup& request, const TList<TSection*>& sections);
  void FormatTabs(const TCompoundFragment& ranges, int32_t interval, int tabTable);  // Unset: unchanged

  // --- Sections (SectionEditing.cpp)
  using THeaderFooters = std::array<TField*, HeaderSlotCount>;
  void InsertSectionBreak(TBreakKind kind, const TDocPos& pos);  // a table is split there
  void SetSectionBreakType(int par, TBreakKind kind);
  void JoinSections(TSection& section, TSection& model);  // neighbours; what remains looks like the model
  void SetSectionSettings(TSection& section, const TSectionSettings& settings);
  void SetSectHeaders(TSection& section, const THeaderFooters& headers);
  // What is Unset in the request stays; without a ColumnCount, all about the columns but EqualWidth and SeparatorLine.
  void FormatSections(const TList<TSection*>& sections, const TSectionFormat& request);
  void SetDocProps(TDocProps props);  // but for the automatic ones

  // --- Drop caps (DropCaps.cpp)
  // When no drop caps are given, the start of each selected range gets one, or that of the caret's paragraph.
  void FormatDropCaps(const TList<TField*>& dropCaps, const TDropCapRequest& request);

  // --- Notes (Notes.cpp)
  int FindNotePlace(const TDocPos& reference, bool endnote);
  void SortNoteStories();  // into the order of their references; every action ends with it where it is needed

  // --- Lists (Lists.cpp)
  void ApplyAutoList(TAutoList& list);    // to the selected paragraphs; typed bullets and numbers go
  std::vector<TPastedLists> PastedLists;  // in this action
  // The size of the bullets or numbers that the selection shows. False when they can't change any further.
  bool FormatListLevel(bool larger, bool apply);
  bool ListCoveredBySelection(const TAutoList& list, int32_t level);  // Unset: at all levels
  bool IsStyleList(const TAutoList& list) const;                      // its format is the business of a style
  std::vector<int> CollectListParagraphs(const TAutoList& list, int firstPar, int lastPar) const;

  // --- From cell to cell. What is selected in a table: tables/TableSelection.h
  bool NextCell(int par) { return SelectNeighbourCell(par, 1); }  // selects its text; false behind the last cell
  void SelectPreviousCell(int par) { SelectNeighbourCell(par, -1); }

  // --- Changing tables (TableText.cpp, TableGrid.cpp, TableMerge.cpp, TableRows.cpp); more in tables/TableChanges.h
  // edges: of the columns, from the left one on; such a table joins one that stands right above.
  void InsertTable(int rows, int columns, const TTableTemplate& pattern = {}, const std::vector<int32_t>& edges = {});
  void TextToTable(int columns, char16_t separator, const TTableTemplate& pattern = {});
  void DeleteCells(TDeleteCells mode);
  int GetMostSplitColumns();                        // into which the selected cells can be split
  bool FormatTableRows(int par, TRowFormats rows);  // false when nothing changes
  bool NormalizeTable(int par);                     // mends merges and header rows; true when rows had to go
  std::vector<TRowHeights> MeasureRowHeights(int par);

  // --- Styles (StyleActions.cpp, BuiltinStyles.cpp)
  void ApplyStyle(TCompoundFragment ranges, int index, bool withFormats = true);
  void ModifyStyles(TStyleChange change);
  virtual TStyleList LoadTemplateStyles() { return {}; }  // of the template that new documents are made from
  void EnsureBuiltinStyle(int id);
  void EnsureHeaderFooterStyles();
  void SetOutlineLevel(int first, int last, int level);  // through a style where one fits; the first paragraph decides

  // --- Fields and protected ranges (FieldActions.cpp, FieldUpdate.cpp)
  void EditField(TField& field, std::u16string_view code);  // or a bookmark's name
  void UpdateFieldResults(const TCompoundFragment& ranges, const TFieldTypes& types);

  // --- Marks of fields, bookmarks, notes ... (FieldMarks.cpp)
  // Order: how many of the marks that stand at the place come before this one.
  static constexpr int FirstMark = 0, LastMark = INT32_MAX;
  void InsertMark(TField& field, bool end, const TDocPos& pos, int order);
  void InsertFieldMarks(TField& field, const TFragment& range, int beginOrder = FirstMark, int endOrder = LastMark);
  void MoveFieldMarks(const std::vector<TField*>& fields, const TDocPos& pos);  // they come last there, in this order
  void DeleteField(TField& field);
  // In pairs round every change of text: the marks in the range that outlive it are taken out, and put back after it.
  void DetachMarksBeforeDelete(const TFragment& range, TDeleteFlags flags = {});
  void ReattachMarks(const TDocPos& before, const TDocPos& after, TDeleteFlags flags = {});
  // The marks at a place where text is inserted: those that stay in front of it, and those that go behind it. apart: it
  // holds breaks, or belongs to none of them.
  std::pair<TContent, TContent> PartMarks(const TContent& marks, bool apart) const;

  // --- Pictures and other shapes (ShapeFormats.cpp)
  void FormatShape(TShape& shape, const TShapeProps& props);                // also from the text to the page and back
  void PlaceShape(TShape& shape, const RECT& rect, const TDocPos* anchor);  // its anchor is there, or will be
  int32_t GetNextZOrder(TStory story);  // above all that float there; headers count apart from the other stories

  // --- Headers and footers are edited on a page, in place (HeaderEditing.cpp)
  TDocPos GetCaretInText() const { return EditedField ? caretInText_ : Caret; }
  // Goes into the one given, or that of the caret's page; or back to the text.
  void ToggleHeaderFooterEditing(TField* field = nullptr, int page = -1);
  void EnterHeaderFooterEditing(TField* field, int page);
  void SyncEditedHeaderFooter();      // after pages were made anew
  void LeaveHeaderFooter() override;  // if one is being edited

  // --- Which headers and footers the sections have (SectionHeaders.cpp)
  bool IsHeaderInherited();  // the one being edited belongs to an earlier section
  bool CanLinkHeader();      // there is an earlier section to take it from
  // An action: the section gets a copy of the one that it shows, and the page setup with which that can be seen.
  void GiveSectionHeader(TSection& section, THeaderSlot slot);
  void DeleteHeaderFooter(TField& field);  // its text, once no section has it

 private:
  friend class TDocActions;
  friend class TOperation;
  void TypeAtCaret(std::u16string_view text, TInsertFlags flags);
  bool SelectNeighbourCell(int par, int step);
  void DropRedo();
  void FreeDetached(bool undone);
  void Replay(bool undo, bool all, bool refresh);
  void TakeBack(TOperation& step, size_t marks);

  void AddMissingHeaders();
  TDocPos caretInText_;  // while a header is edited

  std::vector<TOperation*> openSteps_;  // null: recording is paused
  TPostActions scratchActions_;

  struct TPendingMark {
    TField* Field;
    bool End;
    TDocPos From;
    std::u16string Words = {};  // of an index entry, when they go with the text
  };
  std::vector<std::vector<TPendingMark>> pendingMarks_;  // one list for each deletion that is under way

  std::vector<TField*> orphanedNotes_;  // whose references an edit is deleting

  bool noteOrderStale_ = false;  // references came into the text

  // What steps of the history may still bring back: an undo, and a redo.
  struct TDetached;
  std::unique_ptr<TDetached> deleted_, undone_;
};

// The next step that is committed in this scope has another name than its action's own.
struct TUndoNameScope : TValueScope<std::optional<TUndoKind>> {
  TUndoNameScope(TDocEditing& doc, TUndoKind kind) : TValueScope(doc.UndoKindOverride, kind) {}
};
