// What was copied, read for the place to which it comes. Reading changes nothing there. The ways of text (Paster.h) and
// those of cells (PasteCells.h) take it from here.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "editing/text/ParagraphMoves.h"
#include "editing/text/Seams.h"
#include "formats/Document.h"
#include "formats/PasteData.h"
#include "formats/paste/RoomForText.h"

using TValues = std::vector<std::vector<std::u16string>>;  // by row and cell

// Places of one kind take the same text.
struct TPlaceKind {
  TStory Story;
  bool InNote, InCell;
  bool operator==(const TPlaceKind&) const = default;
};

enum TPastedOrigin : uint8_t {
  poHere,       // copied in this program
  poElsewhere,  // in another one
  poLines,      // of plain text: a file, or whole lines from where no text has a format
  poFile,       // a whole one, with formats
};

struct TPastedText {
  std::unique_ptr<TDoc> Doc;  // null when it can't be read
  TTableRooms Rooms;          // where its tables stood
  bool HasAsked = false;      // a question
};

struct TPastedContent {
  TPasteData Data;                  // from which its pieces, and for another kind of place all of it, can be read again
  TPastedText Text;                 // none of plain text and pictures
  std::unique_ptr<TShape> Picture;  // of which each place gets a copy
  TValues Values;                   // of a spreadsheet, when it gives them as plain text
  TPastedOrigin Origin = poHere;
  bool BeginsLine = false;          // the mark before it said so, and was left
  std::optional<TDocColor> Ground;  // under the words where they were copied, if anybody knows
  std::optional<TPlaceKind> Place;  // for which the text was read
  struct TFilling {
    bool TakesFonts = false;  // the text of each cell has the font of that which it replaces
    TCharFormat Common;       // to all of the text
  };
  std::optional<TFilling> Filling;  // cells of other programs: those here keep their look

  bool IsOrdinary() const { return Data.Mode == pmPaste || Data.Mode == pmCurrentFormat; }
  bool IsForeign() const { return Origin != poHere; }
  bool IsOneLine() const;
  bool HoldsWords() const;  // formatted ones, less than a paragraph
  bool HoldsShapes() const { return Text.Doc && Text.Doc->HoldsShapeSelection; }  // without text
  bool IsWholeTable() const;
  bool IsFor(TDocFiles& doc) const;  // the place where the caret is now
  TPlaceKind GetPlaceKind(TDocFiles& doc) const;
  bool ComesAboveRows(const TDocFiles& doc) const;  // in the place of paragraphs that went, not into the cell
  TComingText Describe(const TDoc& text) const;     // all, or a piece
  TComingText DescribeLines() const;                // of plain text
  std::optional<TDocColor> FindGround(const TPasteData& piece) const;

  // Wherever it goes to several places, it is cut into pieces.
  TPasteData Piece(const TFragment& range) const;
  std::vector<TPasteData> Paragraphs(size_t most = SIZE_MAX) const;  // without their marks; the last holds what is left
  std::vector<TParBlock> PlacesOfParagraphs(size_t most = SIZE_MAX) const;  // of formatted text, the same
  TPastedText Read(TDocFiles& doc, const TPasteData& piece, bool tables = false, bool asks = true) const;

  void ReadAgain(TDocFiles& doc);  // for the next place: the text is used up, or was fitted to another one

  // Less of it is wanted. The mark behind words that were not copied themselves says only that the rest begins a line.
  void LeaveMarkOfOtherWords(bool isAtBeginning);  // of a line, at the place
  void TakeWords(TDocFiles& doc, int last);        // all up to the mark of a paragraph
  void TakeValuesOfCells();
  void TakeValues(TValues values);
};

// For the place of the caret, or of the selection. None when it is of no use.
std::optional<TPastedContent> ReadContent(TDocFiles& doc, TPasteData data);

bool NamesNoObjects(const TContent& content);  // but text and its formats
