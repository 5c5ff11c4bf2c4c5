// What every reader builds its document with: paragraphs, sections, rows, fields, bookmarks, notes, headers. A reader
// says what it meets, in the order of the text; the builder sees to it that the result is a sound document, whatever
// the file left open, and that what is pasted brings nothing that its place can't hold.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/LoadContext.h"

// Borders that are not given are the row's, and a row then has none (see files/AfterLoad.h).
TTableCell CellWithoutBorders();
TRowFormat RowWithoutBorders();

// Shows a picture at the size that a file states (twips; 0 for a side that it doesn't state, which then keeps the
// picture's proportions).
void SetStatedSize(TShape& shape, int32_t width, int32_t height);

// Of what stands for a linked picture that nobody has given a size, both ways.
constexpr int32_t UsualBlankSize = 1440;

// What a field that is a button shows behind its keyword and its target; null for any other code.
std::optional<std::u16string> ButtonText(std::u16string_view code);

// The name of the document's variable that a field shows; its MarkText is what the variable holds. Empty for others.
std::u16string ShownVariable(const TField& field);

// Whether references to footnotes, or to endnotes, have the character style of this name (see NoteReferenceStyleName).
bool IsNoteReferenceStyle(std::u16string_view name, bool endnotes);

class TFormula;

class TLoadBuilder {
 public:
  explicit TLoadBuilder(TLoadContext& context);
  // At the end of the file: ends all that is still open, but for a last paragraph without a mark.
  void Finish();
  void Lose(TLostKind kind = lkOther) { context_.Lose(kind); }  // something of the file is left out

  // --- Text (LoadBuilder.cpp; linked pictures, which are fields: BuilderFields.cpp)
  TParFiller Filler;  // of the story being read; Filler.Format is that of all that is added next, marks included
  void Text(std::u16string_view text);  // inside an instruction it is part of that
  void Formula(const TFormula& formula);
  void Special(TSpecialChar code);              // for the breaks of pages and columns see Break
  void Break(TSpecialChar code, bool inTable);  // a line break where pages and columns can't end
  void DropHyphenBehindBreak();                 // what PartBreakFromField and PartPageBreaks wrote
  // In the text or floating, as its WrapKind says; in notes never floating. One that was grouped says where its group
  // stands, from the same corner.
  void AddShape(std::unique_ptr<TShape> shape, const RECT& group = {});
  void AddBlankPicture(SIZE size);  // in the place of one that is linked by the field round it
  void AddLinkedPicture(std::u16string_view place, int32_t width = 0,
                        int32_t height = 0);  // fetched if the user agrees

  // --- Paragraphs and sections. Formats are complete; their ppInTable says whether the paragraph is in a cell.
  void EndPar(const TParFormat& format);    // with its mark
  void ClosePar(const TParFormat& format);  // whose mark was written, or which has none
  // In the place of EndPar, for a frame of letters that begin the next paragraph. They join its text where there are no
  // drop caps. False when the frame is none, or empty.
  bool EndDropCap(TDropCap cap, const TParFormat& format);
  bool IsInFlow(bool inTable) const;  // pages, columns and sections can end here
  TSection& Section() const { return *doc_.Sections.back(); }
  bool DashesPages = false;            // the section being read shows its page numbers as "- 1 -"
  void SetSectionStart(int32_t kind);  // TBreakKind: how the section being read begins
  // Ends the paragraph with a section break; the next section begins with the same settings, and without headers.
  // Where no section can end, only the paragraph does, and the answer is false. A break alone is an item of its list
  // only where the file shows a number in front of it.
  bool EndSection(const TParFormat& format, bool showsNumber = false);
  bool EndSectionBefore();  // the same afterwards, with the paragraph that was ended last

  // --- Tables (BuilderTables.cpp). There are none within cells: a reader ends the inner cells with EndPar.
  struct TRow {
    TRowFormat Format;         // what it says when the row ends counts; cells that it lacks are added
    std::vector<bool> Joined;  // for each cell: it belongs to the one to its left, and vanishes if it is empty
  } Row;                       // each story has its own
  bool HasFlatTables() const { return story_.FlatTables; }  // cells become paragraphs here, and rows nothing
  int CellsEnded() const { return story_.CellsEnded; }
  bool HasParsBehindCells() const;
  void EndCell(const TParFormat& format);  // in the place of EndPar, for the last paragraph of a cell
  // The same afterwards: the paragraph just ended was the last one of its cell. An empty cell gets a paragraph.
  void CloseCell();
  void EndRow(
      const TParFormat& format = CellParFormat());  // what stands behind the last cell, in that format, joins it
  void AbandonRow();                                // a row without an end gets one behind its last cell

  // --- Fields and bookmarks (BuilderFields.cpp). A field of unknown kind leaves its result as text.
  void BeginField(std::u16string_view code);  // its result follows
  void EndField();                            // one without a result gets what it needs to be seen
  void AddField(std::u16string_view code, std::u16string_view result);
  // For files in which the code stands in the text: BeginInstruction, Text, perhaps EndInstruction and the result,
  // EndField. A field within an instruction becomes part of that, without its result (see InnerFields.h), unless it is
  // what a button shows.
  void BeginInstruction();
  void EndInstruction();
  bool InInstruction() const { return HasOpenField() && (fields_.back().InInstruction || fields_.back().Depth > 0); }
  bool InInnerField() const { return HasOpenField() && fields_.back().Depth > 0; }
  void LockField();                                                                      // the innermost
  void KeepOnlyResult() { fields_.back().Plain = true; }                                 // of the innermost field
  TField* OpenField() const { return HasOpenField() ? fields_.back().Field : nullptr; }  // the innermost
  bool HasOpenField() const { return fields_.size() > story_.FirstField; }
  bool InField(int type) const;
  void BeginBookmark(const std::u16string& name);  // the first of a name counts; headers have none
  void EndBookmark(const std::u16string& name);

  // Frames of text are not kept: their paragraphs join the others. What stood in one that was as wide as its text, as a
  // page number does, stays at the frame's side of the column (a TParAlignment); others lose their place.
  void LeaveFrame(TParFormat& format, int32_t side, int32_t width);

  // --- Stories beside the text (BuilderStories.cpp). After a Begin that answers true, all goes there until EndStory.
  bool InMainText() const { return outer_.empty(); }
  bool InNote() const { return story_.Kind == skNote; }
  bool InSubStory() const { return story_.InSubStory; }  // a note, header or footer, or a text box in one
  bool InHeader() const { return story_.InHeader; }
  bool BeginHeaderFooter(THeaderSlot slot);  // of the section being read, in the place of one that it has
  bool AllowsNote() const;
  // Adds the reference, an automatic number unless a mark is given, and begins the note.
  bool BeginNote(bool endnote, std::u16string_view mark = {});
  TField& BeginNoteAt(int32_t unit, bool automatic);  // what the paragraph holds from there on is the reference
  void SetEndnote() { story_.Field->Endnote = true; }
  // The number at the start of a note: as its reference reads, or what is added between the other two. Once a note.
  void AddNoteMark();
  void BeginNoteMark();
  void EndNoteMark();
  // The box is lost; its paragraphs come to stand in front of the one in which it is anchored. A caption still stands
  // below the picture that filled the width of the box.
  bool BeginTextBox(bool inTable, int32_t width = 0);
  void EndStory(const TParFormat& format = DefaultParFormat());  // that of a last paragraph that was not ended

 private:
  enum TStoryKind : uint8_t { skMainText, skNote, skHeaderFooter, skTextBox };
  struct TStoryState {
    TStoryKind Kind = skMainText;
    bool InSubStory = false, InHeader = false, FlatTables = false;
    bool InCell = false;                   // of a text box
    int32_t BoxWidth = 0;                  // 0: not known
    bool BeginsPage = false;               // a drop cap in front of the open paragraph
    int32_t LetterCount = 0;               // of the open paragraph: those that were a drop cap, and are text here
    int BoxPars = 0;                       // paragraphs of text boxes in front of it
    size_t FirstMark = 0, FirstField = 0;  // in openMarks_ and fields_: those before began outside
    int CellsEnded = 0, LastCellPar = -1;  // of the open row
    std::unique_ptr<TParList> Pars;        // null for the main text
    TField* Field = nullptr;               // round its text
    TField* Mark = nullptr;                // a note's own number
    bool MarkOpen = false;
    std::u16string OwnMark;  // what a note's reference shows in the place of a number
  };
  struct TOuterStory {
    TStoryState State;
    TParFiller Filler;
    TRow Row;
  };
  struct TGroup {  // of drawings
    RECT Place;
    const TSection* Section;
  };
  struct TOpenField {
    TField* Field = nullptr;
    const TPar* Par = nullptr;  // where it began
    int ParCount = 0;
    int32_t Length = 0;
    bool Plain = false;  // only what it shows counts
    bool Locked = false;
    bool InInstruction = false;
    int Depth = 0;  // within the instructions of others
    std::u16string Instruction;
  };

  void JoinLetters();
  static void SetMark(TPar& par, int kind, uint32_t value = 0);  // in the place of the one it ends with
  void BeginSection();
  void BeginStory(TStoryKind kind);
  void DropHeaderFooter(const TField& area);
  void PlaceTextBox(TParList&& pars, const TStoryState& box);
  void WriteRow(int index);  // puts the row's end at a place in the story
  void AlignGroupsInRow(const TTableRow& row, int index);
  void SetCode(std::u16string code);
  void FillEmptyField(TField& field);
  void EndTableBefore();  // behind the last mark, when it ended in front of that
  void WriteEnd(const TField& field);
  void CloseMarks();  // those of the story that have no end

  TLoadContext& context_;
  TDocFiles& doc_;
  TStoryState story_;
  bool startsEven_ = false;  // the text, on a page with an even number
  std::vector<TOuterStory> outer_;
  std::vector<TOpenField> fields_;
  std::unordered_map<TShape*, TGroup> groups_;             // by what stands in them
  std::vector<TField*> openMarks_;                         // fields and bookmarks without an end yet
  std::unordered_map<std::u16string, TField*> bookmarks_;  // by their names in lower case
};
