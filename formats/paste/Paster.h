// One paste, inside of an action. It looks at the content and at the selection, and chooses its way (Paste.cpp):
// that of text is in PasteText.cpp, those into tables in PasteCells.cpp. Wherever content goes to several places, it is
// cut into pieces, each a TPasteData of its own, and the places are served from the last to the first, so that those
// before stay where they are.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "editing/tables/TableDraft.h"
#include "editing/text/Seams.h"
#include "formats/Document.h"
#include "formats/PasteData.h"
#include "formats/paste/FilePages.h"
#include "formats/paste/RoomForText.h"

bool NamesNoObjects(const TContent& content);  // but text and its formats

// What became of it.
enum TPasted : uint8_t {
  ptNothing,  // it can't be read
  ptAll,
  ptWithoutHeaders,  // of a file: see TPagesAround
};
// As Paste (Copy.h). moved: the text was cut from this document, and stands nowhere in it.
TPasted PasteInto(TDocFiles& doc, TPasteData data, bool moved = false);

class TPaster {
 public:
  TPaster(TDocFiles& doc, TPasteData data, bool moved = false) : doc_(doc), data_(std::move(data)), moved_(moved) {}
  // Reads the content for the place of the caret and changes nothing; false when it is of no use. Called again, it
  // reads only for a place of another kind.
  bool Prepare();
  void Run();
  bool LostHeaders() const { return around_.LosesHeaders; }

 private:
  // --- The content
  struct TPlaceKind {
    TStory Story;
    bool InNote, InCell;
    bool operator==(const TPlaceKind&) const = default;
  };
  int GetPlace() const;  // the paragraph
  TPlaceKind GetPlaceKind() const;
  std::unique_ptr<TDoc> Load(const TPasteData& data, bool tables, bool asks = true);  // null when it fails
  std::optional<TDocColor> FindGround(const TPasteData& data) const;
  bool IsWholeTable() const;
  bool IsOrdinary() const { return data_.Mode == pmPaste || data_.Mode == pmCurrentFormat; }
  void FindValues();
  void TakeFile();
  void TakeCurrentFormat();
  void TakeTextAlone();
  void TakePlainText();
  void TakeValuesOfCells();
  void TakeValues(std::vector<std::vector<std::u16string>> values);
  bool TakeValuesOfLines(size_t selected);
  TPasteData Piece(const TFragment& range);
  std::vector<TPasteData> Paragraphs(size_t most = SIZE_MAX);  // without their marks; the last holds what is left

  bool IsTextOfItsOwn() const;
  void LeaveGeneratedText();
  void ChooseWay();
  void StepAside();

  // --- The ordinary way: at the caret, or in the place of the selection
  int FindPlace();
  TInsertFlags FlagsAtOnePlace() const;
  void TakeTextOfCell();
  void TakeWords(int last);
  void PlaceCaretForPars();
  void PlaceCaret(const TDocPos& pos);
  void Choose(const TFragment& range);
  void FitLines();
  void BeginTextAboveHeading(bool isOneLine);
  void PasteLines(const TPasteData& data, TInsertFlags flags);

  // --- Text with its formats
  struct TSeat {  // how it comes to stand there
    bool AsItWas = false, IsWords = false;
    TJoinedEnds Joined{};
    bool TakesMark = false;  // the last paragraph ends with the one that is there
  };
  void PasteText();
  void LeaveMarkOfOtherWords();
  void FitPages();
  TComingText Describe(const TDoc& content) const;
  TPlaceForText DescribePlace() const;
  TSeat TakeSeat(const TComingText& text);
  void BeginLine();
  // Answers the format of the last paragraph, when the content has one. wholePars: see TAdoption.
  std::optional<TParFormat> PasteAtCaret(const TPasteData& data, TInsertFlags flags = {},
                                         std::unique_ptr<TDoc> content = {}, bool wholePars = false);
  std::optional<TParFormat> PasteContent(const TPasteData& data, TInsertFlags flags, TDoc& content, bool wholePars);
  void InsertBlock(TTextBlock block, TInsertFlags flags, std::optional<TDocColor> ground, bool keepsColors = false);
  struct TLookOfPlace {
    TParFormat Par;
    TCharFormat Chars;
  };
  TLookOfPlace GetLookForPrepared(bool hasPars) const;
  void PastePicture(TInsertFlags flags);
  void PasteLink();
  void PasteShapes();
  void FormatLastPar(const TParFormat& format, const TCharFormat& ownMark);
  void BlendIn(const TFragment& range, const TParFormat& parFormat, const TCharFormat& charFormat);

  // --- Several places
  void PasteIntoRanges();
  struct TRepeated {  // content that names no objects is read once for all places alike
    TTextBlock Block;
    TPlaceKind Place;
  };
  std::optional<TRepeated> repeated_;
  bool repeats_ = false;
  void PasteColumnBlock();

  // --- Tables
  struct TCellText {
    TPasteData Data;
    std::optional<TTextBlock> Block;  // when nothing but text was copied: no cell needs to be read for itself
    TParFormat Format;                // of its last paragraph
    TDocColor Ground = AutoColor;     // under the block
    bool IsThere = false;             // and stays as it is
    bool AreWords = false;            // which look like the text there
  };
  struct TCopiedRow {
    TRowFormat Format;
    std::vector<TCellText> Cells;
    std::vector<std::u16string> Texts;  // the same as plain text
    int Across = -1;                    // the cell that went on beyond the copied columns
  };
  std::vector<TCopiedRow> CopiedRows();
  std::vector<TCopiedRow> RowsOfValues();
  static void FindCellsAcross(std::vector<TCopiedRow>& rows);
  static void AddEmptyRows(std::vector<TCopiedRow>& copied, const TTable& table, int32_t edge);
  int InsertCopied(TTableDraft::TRow& row, int32_t edge, TCopiedRow& copied);
  size_t CountCopiedCells();
  struct TGrid {
    int Rows, Columns;  // of the widest row
  };
  TGrid CopiedGrid();
  using TTexts = std::vector<std::vector<std::u16string>>;  // by row and cell
  TTexts CopiedTexts();
  std::vector<bool> FindBlankRows();
  bool IsLaidOverSelection();
  bool FitsAroundTitles();
  std::optional<int> FindRowInTheWay(int par, const TGrid& copied);
  bool HasCellsForLine(int count);
  bool FillsEmptyCells();
  void AddRowsAbove(int table, int row, int count, int like);
  bool IsBoxFor(const TGrid& copied);
  std::vector<int> MakeTabsOfRows();
  void PasteAsLines();
  void AddRowsToFill(int inTheWay);
  void MatchColumns();
  void FitRows(TDoc& content, int par);
  void JoinTableAbove(TDoc& content, int par);
  void PasteAtCell(TPasteMode mode);
  void ClearCellsBeyond(int table, const TGrid& copied);
  void PasteOverCells();
  void PasteBeyondCells(bool fromOne);
  void PasteRows(size_t replaced = 0);  // how many rows below will go
  bool HasText(const TTableDraft::TRow& row, int cell, const std::u16string& text);
  int LayOverRow(TTableDraft::TRow& row, const std::vector<int32_t>& columns, const std::vector<int32_t>& from,
                 TCopiedRow& copied);
  void PasteCells();
  void PasteNewColumns();
  void FillCellsWithCells();
  void FillCellsWithParagraphs();
  std::vector<TTable::TCell> GetSelectedCells();
  template <class TLine>
  std::vector<TTable::TCell> GetCellsFor(std::vector<TLine>& lines, const std::vector<bool>& blank);
  void AppendRows(int table, size_t count);
  void KeepLookOfValue(const TDocPos& start, const TCharFormat& replaced);
  void FillCell(int par, const TCellText& content, bool withParFormat, bool alignsNumbers = false);
  void FillRows(int table, size_t first, const std::vector<int>& indexes, const std::vector<TCopiedRow>& copied);

  TDocFiles& doc_;
  TPasteData data_;
  const bool moved_;
  std::unique_ptr<TDoc> content_;                    // null for plain text and pictures
  std::unique_ptr<TShape> picture_;                  // of which each place gets a copy
  std::vector<std::vector<std::u16string>> values_;  // of a spreadsheet, when it gives them as plain text
  bool fillsIn_ = false;                             // cells of other programs: those here keep their look
  bool takesFonts_ = false;                          // and their text the font of each
  TCharFormat common_;                               // to all of their text
  bool isFile_ = false;                              // a whole one, with formats
  bool isWholeText_ = false;                         // of a file, with or without them
  TTableRooms tableRooms_;                           // of the content read last
  TPagesAround around_;
  bool foreign_ = false;             // a file, or copied in another program
  bool beginsLine_ = false;          // the mark before it said so
  bool comesBack_ = false;           // what was there
  bool replaces_ = false;            // what was selected
  bool standsBelow_ = false;         // the paragraph at whose end the caret was
  std::optional<TDocColor> ground_;  // under the words where they were copied, if anybody knows
  std::optional<TPlaceKind> readFor_;
  bool asked_ = false;             // reading the content took a question
  std::vector<TShape*> floating_;  // that were pasted
};
