// Writes a document, or a part of it, as RTF. Reading it again gives the same document.
#pragma once

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "formats/Writing.h"
#include "formats/native/rtf/RtfOutput.h"

struct TRegFont;

std::string WriteRtf(TDocFiles& doc, const TDocSavingOptions& options);
std::string WriteEncryptedRtf(TDocFiles& doc, const TDocSavingOptions& options);

class TRtfWriter {
 public:
  TRtfWriter(TDocFiles& doc, const TDocSavingOptions& options);
  std::string Write();  // once

 private:
  // --- What stands in front of the text (RtfWriter.cpp)
  size_t GatherUsed();  // answers about how many bytes the text will take, so that they needn't move while they grow
  std::vector<std::pair<int, int>> GetWrittenPars();
  void WriteHeader();
  void ResolveStyles();
  bool IsReturnedTo(TCharProp prop) const;
  bool SaysFormat(const TStyle& style) const;
  void WriteStyles();
  void WriteOwnSettings(const TStyle& style);
  void WriteLists();
  void WriteListLevel(const TListLevel& level, int picture);
  void WriteInfo();
  void WriteInfoText(TRtfWord word, std::u16string_view text);
  void WriteDate(TRtfWord word, TDateTime date);
  void WriteSettings();
  int ColorIndex(TDocColor color);

  // --- Fonts, and letters in their character sets (RtfWriterFonts.cpp)
  struct TUsedFont {
    const TRegFont* Face;
    unsigned Slots = 0;  // a bit for each character set that its text needs; each has an entry in the font table
    int Number = 0;      // of the first of these
  };
  TUsedFont& UseFont(int32_t handle);
  void GatherContent(const TPar& par, TUsedFont& usual);  // the font with which paragraphs begin
  static void UseLetters(TUsedFont& font, std::u16string_view text);
  void NumberFonts();
  void WriteFontTable();
  void WriteFont(int32_t handle, int slot);
  void WriteLetters(std::u16string_view text);
  void WriteText(std::u16string_view text);  // with its symbols
  void WriteSymbol(char16_t letter, const std::u16string& font);

  // --- Formats (RtfWriter.cpp)
  void WriteCharProp(TCharProp prop, int32_t value);
  void WriteCharProps(const TCharFormat& format);  // those that are set
  void WriteParFormat(const TParFormat& format, const TParFormat& reference, bool inStyle = false);
  bool HasImpliedOutline(const TParFormat& format) const;  // that of its heading style, which nobody writes
  void WriteBorder(TRtfWord side, const TBorder& border, bool withSpace);

  // --- The text (RtfWriterBody.cpp)
  void WriteBody();
  bool IsApart(const TFragment& range) const;
  void WriteRange(const TFragment& range);
  void WriteParagraph(int par, int32_t from, int32_t to);
  void WriteApart(int par);  // a whole paragraph, in a group of its own
  static TParFormat DropCapFormat(const TPar& par, const TDropCap& cap);
  void WriteFrame(const TDropCap& cap);
  void WriteShapesBeforeFrame(std::vector<TFormatRun>& runs);
  bool BeginsPageForOthers(int par) const;
  void WriteBeforeBreak(char16_t code, bool begins);  // the paragraph behind a table
  void WriteListLabel(const TPar& par);
  void WriteSpecial(const TContentItem& item, int par);
  int FindNextPar(int par) const;
  TBreakKind FindPieceBeginning(int par) const;
  void EndPar(int par);
  void WriteFieldBegin(const TField& field, const TCharFormat& first, int par);
  void WriteFieldEnd(const TField& field, int par);
  const TFragment* FindCut(const TField& field) const;
  bool IsPartOfResult(const TField& field) const;
  void WriteCode(std::u16string_view code);
  void CloseField();
  void CloseFields(const TField* last);  // those that began later end too; null for all that are open
  void WriteNote(const TField& reference);
  void WriteParReset();
  void WriteCharReset();
  // Other programs go on with what a style says, unless the text says otherwise: makes that unknown.
  void Doubt(TCharFormat& known, int style) const;
  void Doubt(TParFormat& known, int style) const;
  static void DoubtIndents(TParFormat& known);     // those of a list
  void TakeCharFormat(const TCharFormat& format);  // what differs is written
  void TakeParFormat(TParFormat format, const TDropCap* frame = nullptr);

  // --- Tables (RtfWriterTables.cpp)
  bool KeepsRows(const TFragment& range);
  void DescribeColumns(const TFragment& range);  // from which cells are copied
  void WriteRowDefinition(int par, const TFragment& range);
  void DefineRow(const TRowFormat& row, const std::vector<int>& cells);
  void CloseCutRow(const TFragment& range);

  // --- Sections (RtfWriterSections.cpp)
  void WriteSectionSettings(const TSection& section, bool first);  // without its headers
  void WriteSectionFormat(const TSection& section, bool first);
  void WriteBreakKind(TBreakKind kind);
  void WritePageBreak(int par);
  bool HidesPageBreak(const TSection& ended, int par) const;
  void WriteHeadersAndFooters(const TSection& section, bool first);
  void WriteNoteOptions(const TSection& section, bool ofDocument);
  void WriteNoteSeparators();
  bool EndsInRange(const TSection& section) const;
  bool HoldsAllText() const;
  bool IsWhole(const TSection& section) const;
  bool BringsPages(const TSection& section) const;
  bool FollowsItsText(const TSection& section) const;
  int32_t DescribeCopied(const TSection& section) const;  // a TCopiedSection
  bool SaysCopied() const { return options_.ToMemory && options_.Range && doc_.Sections.size() > 1; }
  void WriteSectionEnd(int next, TBreakKind kind);

  // --- Pictures and shapes (RtfWriterShapes.cpp)
  void WritePicture(TShape& shape);
  void WriteShape(TShape& shape);
  void WriteChosenShapes(int par);
  void WriteShapesOfRest(const TPar& par, const std::vector<TFormatRun>& written);
  void WriteSelectedShapes();

  bool Has(TSaveFlag flag) const { return bool{options_.Flags & flag}; }

  TDocFiles& doc_;
  const TDocSavingOptions& options_;
  const TCompoundFragment ranges_;
  bool binary_;  // pictures as bytes, not as digits
  TRtfOutput out_;
  std::deque<TUsedFont> fonts_;
  std::unordered_map<int32_t, TUsedFont*> fontsByHandle_;
  std::vector<TDocColor> colors_{AutoColor};
  std::map<int32_t, int> colorIndex_;
  std::map<const TAutoList*, int> lists_;                   // numbers from 1
  std::vector<std::pair<TCharFormat, TParFormat>> styles_;  // what they amount to
  TPageSetup documentSetup_;                                // what a section has unless it says otherwise

  // What the reader has at this place; the end of a group gives back what was at its beginning.
  struct TState {
    TCharFormat Char;
    int Slot = 0;  // the character set of the font's entry
    TParFormat Par;
    const TDropCap* Frame = nullptr;  // round the letter that begins the paragraph
  } now_;
  struct TOpenField {
    const TField* Field;
    TState Outside;
    int BrokenAt = -1;  // the paragraph of the last section break inside
  };
  std::vector<TOpenField> openFields_;
  std::vector<const TField*> openMarks_;  // bookmarks and note references
  std::optional<TFormatRun> indexBegin_;  // see PutIndexBetweenBreaks
  const TField* symbol_ = nullptr;        // its code says what its text is
  TList<TShape*> chosenShapes_;           // selected beside the text that is copied, and not written yet
  int unmarkedPar_ = -1;                  // the paragraph whose mark is left out
  TCharFormat unmarkedFormat_;            // of that mark
  TBreakKind sectionBegin_ = sbNextPage;  // as it was written
  int behindTable_ = -2;                  // the paragraph that follows the last row
  bool withRows_ = true;                  // else the cells of the range are written as paragraphs
  struct TCharStyle {
    int Number;    // in the file
    int ParStyle;  // of whose paragraph style it is the other half, or -1
  };
  std::map<int32_t, TCharStyle> charStyles_;  // by cpCharStyle
  TFittedRows fittedRows_{doc_};
  struct TRowDefinition {
    TRowFormat Row;
    std::vector<int> Cells;
    std::string Words;
  } definition_;  // the last one: most rows of a table repeat it
};

// The formats that "\pard" stands for.
TParFormat RtfDefaultParFormat();
