// The model of a document: its text and everything that the text refers to, and the questions that can be answered from
// them alone. It knows neither lines nor pages; the layout, the view and the editing are further layers on top of it
// (TDocLayout, TDocView, TDocEditing, TDocFiles, TDoc).
//
// All paragraphs stand in one list, story after story. Paragraphs are named by their index in it.
#pragma once

#include <array>
#include <bitset>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "document/model/AutoLists.h"
#include "document/model/DocProps.h"
#include "document/model/Fields.h"
#include "document/model/Fragments.h"
#include "document/model/Par.h"
#include "document/model/Positions.h"
#include "document/model/Sections.h"
#include "document/model/Shapes.h"
#include "document/model/Tables.h"
#include "foundation/containers/Interned.h"
#include "foundation/core/Flags.h"
#include "foundation/managers/Styles.h"

enum TStory : uint8_t { stMainText, stFootnotes, stEndnotes, stHeadersFooters, StoryCount };
constexpr uint8_t FootnoteSeparator = 1, EndnoteSeparator = 2, BothSeparators = 3;

enum TViewMode : uint8_t {
  vmPageLayout,     // pages as they will be printed
  vmDraftPartial,   // one endless page as wide as the section's text
  vmDraftNoLayout,  // one endless page as wide as the window
};

// What to make of the special characters in a text that leaves the document.
enum TSpanTextFlag : int {
  stPlain = 0x01,         // all of them as blanks
  stCodes = 0x02,         // "^p", "^t": as the find dialog writes them
  stNoBreakSpace = 0x04,  // as U+00A0 instead of a blank
  stHyphens = 0x08,       // no-break and optional ones as U+2011 and U+00AD
  stNames = 0x10,         // "<tabulation>"
  stOptionalBlank = 0x20,
  stSymbolStars = 0x40,  // text in a symbol font as "*"
};
using TSpanTextFlags = TFlags<TSpanTextFlag>;
constexpr TSpanTextFlags operator|(TSpanTextFlag a, TSpanTextFlag b) { return TSpanTextFlags(a) | b; }

// The values of these stand in headers of their own, to be included where one is used.
enum TDocFormat : uint8_t;     // DocFormats.h
enum TDocStateFlag : uint8_t;  // StateFlags.h
enum TFieldType : uint8_t;     // FieldTypes.h

using TStateFlags = std::bitset<128>;
using TFieldTypes = std::bitset<96>;
TFieldTypes FieldTypes(std::initializer_list<TFieldType> types);

class TDocModel {
 public:
  TDocModel();
  virtual ~TDocModel();
  TDocModel(const TDocModel&) = delete;
  TDocModel& operator=(const TDocModel&) = delete;

  // --- The text (Stories.cpp)
  TParList Pars;
  std::array<int32_t, StoryCount> StoryCounts = {1, 0, 0, 0};

  int GetParLength(int par) const { return Pars[par]->Length(); }
  TStory GetStory(int par) const;  // beyond the text: headers and footers
  bool IsNotePar(int par) const;
  int GetStoryStart(TStory story) const;
  int GetStoryEnd(TStory story) const;  // the last paragraph; start - 1 for an empty story
  int GetPar(const TStoryPar& par) const;
  // Changes to the list that keep the counts, and mark as stale what depends on them.
  void InsertPars(int index, TStory story, TParList&& pars);
  TPar* InsertPar(int index, TStory story);  // an empty one
  TParList TakePars(int index, int count);
  void StructureChanged();  // paragraphs came, went or changed places

  // --- What the text refers to
  TObjects<TField> FieldObjects;
  TObjects<TShape> Shapes;
  TObjects<TTableRow> TableRows;
  std::vector<std::unique_ptr<TSection>> Sections;  // in document order once UpdateSectionRanges ran; at least one
  std::vector<std::unique_ptr<TAutoList>> AutoLists;
  TStyleList Styles;
  TInterned<TCharFormat> InternedFormats;  // lines name the format at their start by index
  TField* NewField(TFieldKind kind, uint8_t type = 0, std::u16string_view code = {});
  TAutoList* NewAutoList();

  // --- Properties
  TDocFormat Format{};      // dfRTF
  std::u16string FileName;  // empty while it has none
  TDocProps Props;
  int32_t Serial;  // of this run, from 1
  bool Modified = false;
  int32_t FieldWords = 0, FieldChars = 0;  // what such fields in headers and footers show
  int32_t DefaultTabInterval = 720;
  int32_t DefaultLanguage = 0;  // of all that is typed; 0 for none
  THyphenation Hyphenation;
  uint8_t NoteSeparators = BothSeparators;  // the notes that have a line above them
  TViewMode ViewMode = vmPageLayout;
  bool IsDraft() const { return ViewMode != vmPageLayout; }
  TCharFormat FootnoteRefFormat{{cpVertPos, vpSuperscript}};
  TCharFormat EndnoteRefFormat{{cpVertPos, vpSuperscript}};
  void SetModified(bool modified);
  bool NeedsSave() const;
  bool IsTemplate() const;
  void InitNewDocument();                  // makes an empty document of a fresh one
  std::u16string MakeDefaultName() const;  // "Doc01.rtf", one that no open document has
  // From the first sentence: a title, or else a file name beside the fallback, which is used when there is no text.
  std::u16string MakeTitleFromText(std::u16string_view fallback, bool asTitle);

  // --- State
  TStateFlags StateFlags;
  int32_t TextChanges = 0;  // elementary ones, also of formats: what was looked up before them may be stale
  // Brackets a change during which an exception leaves the document inconsistent. No scope guard: the handler of the
  // error still finds the document marked, tells the user, and closes it.
  void BeginUnsafeChange();
  void EndUnsafeChange();
  static TDocModel* UnsafeDoc;  // the one being changed; null when there is none
  TPostActions PostActions;

  // --- Sections (Sections.cpp)
  void UpdateSectionRanges();
  TSection* GetSection(int par);
  TSection* GetPageSetupSection(int par);  // whose page setup governs the paragraph's section
  TSection* GetPageSetupSection(const TSection& section);

  // --- Ranges (Ranges.cpp)
  TFragment GetParRange(int par) const { return MakeParFragment(par, 0, GetParLength(par)); }
  TDocPos GetParEndPos(int par) const { return {par, GetParLength(par)}; }
  void SetPosAtParEnd(TDocPos& pos, int par) const;       // negative: the paragraph before the position's
  void SetPosBeforeParMark(TDocPos& pos, int par) const;  // the same, in front of the mark
  TFragment GetStoryRange(TStory story) const;
  TFragment GetMainTextRange() const { return GetStoryRange(stMainText); }
  TFragment GetDocumentRange() const;

  // --- Formats (FormatsAt.cpp)
  TCharFormat GetCharFormatAt(const TDocPos& pos) { return GetCharFormatAtOffset(pos.Par, pos.Offset); }
  TCharFormat GetCharFormatAtOffset(int par, int32_t offset);  // what text typed there would take
  int32_t GetLanguageAt(int par, int32_t offset) { return GetCharFormatAtOffset(par, offset)[cpLanguage]; }
  TParFormat GetCommonParFormat(const TCompoundFragment& fragments) const;
  TCharFormat GetCommonCharFormat(const TCompoundFragment& fragments);

  // --- Text (TextAccess.cpp). Its words, sentences and addresses: Words.h
  std::u16string GetSpanText(const TDocSpan& span, TSpanTextFlags flags = {});
  std::u16string GetText(const TFragment& fragment, TSpanTextFlags flags = {});  // within its first paragraph
  std::u16string GetRangeText(const TFragment& fragment, TSpanTextFlags flags = {});
  std::string GetSpanAnsiText(const TDocSpan& span);
  std::u16string GetParTextWithLabel(int par);  // for outlines
  TDocSpan FragmentToSpan(const TFragment& fragment) const;
  TShape* GetShapeAt(const TDocPos& pos) const;  // in the text; null for a character

  // --- Fields (FieldIndex.cpp). The lists are valid after UpdateFieldIndex. The questions don't need it, and between
  // the steps of a command they cost less.
  TList<TField*> Fields;     // in the order in which they begin
  TList<TField*> Bookmarks;  // without the hidden ones
  TList<TField*> ProtectedMarks;
  TCompoundFragment ProtectedRanges;  // sorted and merged; a lone caret when nothing is protected
  void UpdateFieldIndex();
  // Marks positions in some paragraphs as changed; use it where field tags neither came nor went. Otherwise set
  // sfFieldIndexStale.
  void FieldsMoved(int firstPar, int lastPar);
  // Before field tags come or go in a paragraph. Often the same ones are back by the time that somebody asks.
  void FieldTagsWillChange(int par);
  // Round an exchange of whole paragraphs within a story. When the first call says no, the index is made anew later,
  // and the second one is left out.
  bool FieldsWillShift(TStory story, int first, int count);
  void FieldsShifted(TStory story, int first, int oldCount, int newCount);
  TStoryPar CountFromSeam(int par) const;  // how the index keeps a paragraph: see MoveSeam
  TFragment GetFieldRange(const TField& field);
  TField* FindBookmark(std::u16string_view name);               // case is ignored
  TList<TField*> CollectFieldsInRange(const TFragment& range);  // also those that only touch it
  static constexpr int Any = -1;
  TField* FindFieldAt(const TDocPos& pos, int kind = Any, int type = Any, const TFieldTypes& excluded = {});
  TField* FindFieldOfType(const TDocPos& pos, int type) { return FindFieldAt(pos, fkField, type); }
  TField* FindMarkOfKind(const TDocPos& pos, int kind) { return FindFieldAt(pos, kind); }
  TList<TField*> CollectFields(const TCompoundFragment& fragments, int kind = Any, int type = Any);
  const TList<TField*>& GetIndexEntries();  // the XE fields
  bool HeaderFooterHasFieldTypes(const TFieldTypes& types);

  // --- Tables (TableMap.cpp). Outside tables a paragraph counts as a cell of its own.
  void ClearTableCaches() { tables_.clear(); }
  const TTable& GetTable(int par);        // good until the caches are cleared; empty outside tables
  void FitTable(int par, int32_t width);  // FitTableRowsToWidth, after which other cells may stand above each other
  TFragment GetCellRange(int par);
  TFragment GetRowRange(int par);
  TFragment GetTableRange(int par);
  TTableRow* GetTableRow(int par);  // null when the row has no end
  TList<TTableRow*> GetTableRows(int par);
  int GetCellIndex(int par);  // the number of cells for a row's end
  bool IsInTable(int par) const { return Pars[par]->Format[ppInTable] == 1; }
  bool IsRowEnd(int par) const;
  bool GetCellExtent(int par, int32_t& left, int32_t& right);  // false for a row's end
  TFragment GetCellRangeByIndex(int rowStart, int cell);
  bool InSameCell(int par1, int par2);
  TTableTemplate GetTableTemplate();  // of the first table
  TList<int32_t> GetColumnEdges(const TList<TTableRow*>& rows, bool merge) const;
  bool IsVMergeContinuation(int par);
  int GetVMergeOriginPar(int par);
  TList<int32_t> GetVMergeContinuationCells(int par);  // their indexes, a row each
  // The paragraphs around one that share its borders, or its shading, and are drawn in one frame.
  void GetBorderGroupRange(int par, int& first, int& last) { GetParGroupRange(par, ppBorders, first, last); }
  void GetShadingGroupRange(int par, int& first, int& last) { GetParGroupRange(par, ppShading, first, last); }
  void GetParGroupRange(int par, TParProp prop, int& first, int& last);
  bool IsGroupedWithNext(int par, TParProp prop);

  // --- Collapsed headings (Outline.cpp)
  bool CanCollapseHeading(int par);
  const std::vector<std::pair<int, int>>& GetCollapsedRanges();  // first and last hidden paragraph
  // Paragraphs came in the place of others, or they have other levels. Only what is near them is looked at again.
  void LevelsChanged(int first, int oldCount, int newCount);
  bool FindCollapsedRange(int par, int& first, int& last);
  bool IsHiddenNotePar(int par);
  bool IsParHidden(int par);         // also by a merged cell
  int GetVisibleParBefore(int par);  // what stands for it on the screen
  TDocPos ClampToVisible(const TDocPos& pos);
  void ToggleCollapse(int par);                              // without a step to undo
  bool ExpandCollapsed(const TCompoundFragment& fragments);  // true when some heading was

  // --- List numbers (ListNumbering.cpp)
  void RenumberLists();
  std::u16string ListNumberText(const TPar& par, int number, int32_t style);
  // With example numbers, for previews.
  std::u16string BuildLevelNumberText(const TAutoList& list, int level);

  // --- What the model asks of the layers above
  virtual void InvalidateFromPar(int par) {}    // pages must be laid out again from there on
  virtual void ParChanged(TPar& par);           // its lines are no longer good
  virtual void NumberParChanged(TPar& par) {}   // its number reads otherwise: wrap and place it
  virtual TSection* GetHeaderSection(int par);  // that of the page on which a header is edited, or the last one
  virtual void AdaptTypedLanguage(TCharFormat& format) {}  // to the keyboard's layout
  virtual bool HasWindow() const { return false; }
  virtual void OutlineChanged(int caretPar) { ViewChanged(); }  // by a heading; -1: the caret stays
  virtual void ViewChanged() {}                                 // the window should be painted

 private:
  static int unsafeDepth_;
  void ReadChangedFields();
  void IndexFields(int firstPar, int lastPar, bool rebuild);
  void MoveSeam(TStory story, int par);
  std::array<int32_t, StoryCount> seams_ = {};  // counted from the start of each story
  bool placesShown_ = true, protectedRangesKnown_ = true;
  int fieldsFrom_ = 0, fieldsTo_ = -1;                           // paragraphs where fields only moved
  std::map<int, TFieldTags> indexedTags_;                        // of paragraphs whose tags may have changed since
  std::unordered_map<std::u16string, TField*> bookmarksByName_;  // in lower case; empty until somebody asks
  TList<TField*> indexEntries_;
  const TTable::TCell* FindCell(int par);  // null outside tables
  std::map<int, TTable> tables_;           // by first paragraph
  void StructureChanged(int first, int oldCount, int newCount);
  std::vector<std::pair<int, int>> collapsedRanges_;
  int levelsFrom_ = INT_MAX, levelsTo_ = -1;  // paragraphs whose levels have changed since these were found
};

// What can't stand in a file name, and control characters, become blanks. A title may hold anything that is visible.
std::u16string CleanTitleText(std::u16string text, bool asTitle);

// Before the first document is made.
void StartDocument();
