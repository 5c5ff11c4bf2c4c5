// Writes a whole document as a package. Children stand in the order of the schema, and paragraphs and runs say only
// what differs from their style.
#pragma once

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

#include "formats/Writing.h"
#include "formats/interchange/docx/Output.h"
#include "formats/interchange/docx/Vocabulary.h"

struct TRegFont;

namespace docx {

class TWriter {
 public:
  TWriter(TDocFiles& doc, const TDocSavingOptions& options);
  std::string Write();  // once

 private:
  // --- The document about itself, and its sections (Writer.cpp)
  void WriteSettings();
  void WriteCoreProperties();
  void WriteExtendedProperties();
  void WriteCustomProperties();
  void WriteSection(TXML* parent, const TSection& section);
  void WriteHeadersAndFooters(TXML* props, const TSection& section);
  TOutputPart& NotesPart(bool endnotes);

  // --- Styles and lists (WriterSheets.cpp)
  struct TStyleInfo {
    std::u16string Id;
    TCharFormat Char;  // all that a reader will take it for
    TParFormat Par;
  };
  void PrepareStyles();
  void WriteStyles();
  void WriteStyle(TXML* root, int index);
  void WriteFontTable();
  void WriteNumbering();
  void WriteLevel(TXML* parent, const TAutoList& list, int index, int picture, int number);
  int NumberOfList(int32_t handle, int level) const;  // 0 for none

  // --- Properties (WriterProperties.cpp). Those that are set are written; without any, not even their element.
  struct TParProps {
    TParFormat Format;
    TParFormat Inherited;
    const TDropCap* DropCap = nullptr;
  };
  TXML* WriteParProps(TXML* parent, const TParProps& props, bool evenEmpty = false);
  TParProps OwnParProps(const TParFormat& format) const;  // of a paragraph

  // --- The text (WriterBody.cpp)
  struct TStoryState {
    TOutputPart* Part;
    int LastPar;
    std::vector<const TField*> OpenFields, LateEnds;  // those behind a paragraph's mark end in the next one
    std::optional<TFormatRun> IndexBegin;             // see PutIndexBetweenBreaks
    const TNoteKind* ReferenceStyle = nullptr;        // of the runs being written
    const TField* Symbol = nullptr;                   // which stands for the text inside
    TXML *Par = nullptr, *Run = nullptr;
    TCharFormat Base, Format;  // of the paragraph's style, and of the run
    std::u16string Text;       // of the run, not yet written
  };
  void WriteStory(TOutputPart& part, TXML* parent, int first, int last);
  void WriteFieldStory(TOutputPart& part, TXML* parent, const TField& field);
  void WriteParagraph(TXML* parent, int index, bool beginsPage = false);
  void BeginParagraph(TXML* parent, const TParProps& props, const TFormatRun* mark);
  TXML* Run(const TCharFormat& format);  // the open one, if it has that format
  void WriteText();
  TXML* AddSymbol(const TRegFont& font, int code);  // to the open run
  void EndRun();
  void WriteSpecial(const TFormatRun& run, int par);
  void WriteFieldBegin(const TField& field, const TCharFormat& first, int par);
  void WriteFieldCode(const TField& field);
  void WriteFieldEnd(const TField& field, TXML* parent);
  TXML* WriteFieldChar(std::string_view type, TCharFormat format);
  void WriteSymbol(const TField& field, const TCharFormat& format);
  void WriteNote(const TField& reference, const TCharFormat& format);

  // --- Tables (WriterTables.cpp) and shapes (WriterShapes.cpp)
  int WriteTable(TXML* parent, int first);  // the answer is its last paragraph
  void WriteShape(TXML* run, TShape& shape);
  void WritePictureBullet(TOutputPart& part, TXML* parent, TShape& shape);

  TDocFiles& doc_;
  const TDocSavingOptions& options_;
  TOutput out_;
  TCharFormat defaultChar_;
  std::vector<TStyleInfo> styles_;
  std::vector<const TAutoList*> lists_;
  std::unordered_map<int32_t, int> listNumbers_;  // by handle; from 1
  struct TLevelsApart {
    const TAutoList* List;
    int First;
  };
  std::vector<TLevelsApart> apart_;  // their numbers follow those of the lists
  bool formerRules_;                 // those of word processors before 2013
  struct TNotes {
    bool Used = false;
    std::u16string StyleId, NumberStyleId;
    TOutputPart* Part = nullptr;
    int NextId = 2;  // 0 and 1 are the separators
  };
  std::array<TNotes, 2> notes_;  // by NoteKinds
  struct TCharStyleInfo {
    std::u16string Id;
    int ParStyle;  // of whose paragraph style it is the other half, or -1
  };
  std::map<int32_t, TCharStyleInfo> charStyles_;  // by cpCharStyle
  TStoryState* story_ = nullptr;
  int headerCount_ = 0, footerCount_ = 0, drawingCount_ = 0;
};

void WriteRunProps(TXML* parent, const TCharFormat& format, std::u16string_view style = {});
// From which level on a list is written as one of its own, since LibreOffice begins every level anew below outer items,
// also those that count on for ever; 0 where none needs that.
int FindLevelsApart(const TDocModel& doc, const TAutoList& list);
void WriteBorder(TXML* parent, std::string_view name, const TBorder& border, bool withSpace = false);
void WriteShading(TXML* parent, TDocColor color);
std::string ColorText(TDocColor color);

}  // namespace docx
