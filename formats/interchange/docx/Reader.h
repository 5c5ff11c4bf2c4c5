// Reads the text of a package: walks the elements of the main part, and those of notes, headers and footers where the
// text names them. An element that is not known is walked into, so that the text inside it is kept.
#pragma once

#include <array>
#include <deque>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

#include "formats/builder/Formula.h"
#include "formats/builder/LoadBuilder.h"
#include "formats/interchange/docx/Sheets.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/managers/Tabs.h"

namespace docx {

class TReader {
 public:
  explicit TReader(TLoadContext& context);
  void Read();

 private:
  // --- Paragraphs, runs, fields, notes (Reader.cpp)
  void Element(const TXML* node);
  void Children(const TXML* node);
  void Paragraph(const TXML* node);
  void ReadParagraph(const TXML* node);
  void LeaveNumber();
  void EndParagraph(const TXML* props, TParFormat format);
  void PlaceTabs(TParFormat& format);  // ReaderTabs.cpp
  TTabStop FindPlaceOfTab(const TXML& tab, const TParFormat& format) const;
  void EndLooseText();
  void Run(const TXML* node);
  bool RunItem(const TXML* node);
  void TakeRunFormat(const TXML* props, bool ofMark = false);
  void NoteControl(const TXML* props);
  void NoteWhatIsLost(const TXML* props);
  void Text(std::u16string_view text);
  void Symbol(const TXML* node);
  void Field(const TXML* node, std::u16string_view code);
  void FindDeletedBookmarks(const TXML* par);
  void Bookmark(const TXML* node);
  void IndexNotes();
  void NoteReference(const TXML* node);
  void Note(const TXML* reference, std::u16string_view mark);
  void NoteStory(const TXML* reference);
  void Story(const TPart& part, const TXML* node);  // which the builder has begun

  // --- What doesn't stand on the line, written in it (ReaderEquations.cpp)
  void Ruby(const TXML* node);
  void Equation(const TXML* node);
  int32_t EquationAlignment(const TXML* par);

  // --- Pictures and text boxes (ReaderShapes.cpp)
  void Drawing(const TXML* node);
  void FindCaption(const TXML* par);
  struct TGroup {           // of drawings
    RECT Units{}, Place{};  // the whole of it: in its own units, and in twips in the outermost one
    const TXML* Placement = nullptr;
  };
  static TGroup GroupOf(const TXML* node, const TGroup& outer);
  void ShapeContents(const TXML* node, const TGroup& outer);
  void GroupedPicture(const TXML* picture, const TGroup& group);
  void Place(TShape& shape, const TXML* placement, const RECT& place);
  std::unique_ptr<TShape> Picture(std::u16string_view id, SIZE size, const TCrop& crop, int orientation);
  std::unique_ptr<TShape> DrawingPicture(const TXML* picture, SIZE size, bool floats);
  void VmlShape(const TXML* node, const TGroup& group);
  void TextBox(const TXML* content, const TGroup& group);

  // --- Tables (ReaderTables.cpp)
  using TConditions = uint16_t;  // a bit for each kind of place for which a table's style may have formats
  struct TTableState {
    std::vector<int32_t> Grid;        // widths
    std::vector<const TXML*> Styles;  // the bases first
    TRowFormat Template;
    TConditions Conditions = 0;
    const TXML* Look = nullptr;  // which places have formats of their own; else rows and cells say where they are
    const TXML* LastRow = nullptr;
    size_t RowCount = 0;  // that have begun
    size_t TopRows = 0;   // that look like the first one
    size_t Column = 0;    // of the grid
    bool InRow = false, InLastRow = false, InCell = false;
  };
  void Table(const TXML* node);
  void Row(const TXML* node);
  void Cell(const TXML* node);
  void ReadTableStyle(TRowFormat& row, const TXML* style, int depth);
  void AddConditions(const TXML* props);
  void AddRowConditions(bool header);
  void AddCellConditions(size_t span);
  struct TTableFormat {
    const TXML* Props;
    int Place;  // the part of the table that they are for
  };
  std::vector<TTableFormat> TableFormats(std::string_view kind) const;  // the later hold over the earlier
  bool InCell() const { return at_.Table && at_.Table->InCell; }

  // --- Settings, properties, sections (ReaderSections.cpp)
  void ReadSettings();
  void ReadProperties(const TXML* root);
  void Section(const TXML* props);
  void HeadersFooters(const TXML* section);
  void HeaderFooter(const TXML* reference, office::TKeywords slots);
  int32_t GetTextWidth() const;
  bool InFlow() const { return builder_.IsInFlow(InCell()); }

  TLoadContext& context_;
  TDocFiles& doc_;
  TParts parts_;
  TSheets sheets_;
  TLoadBuilder builder_;

  std::deque<const TXML*> sections_;  // that are still to come: they stand behind their text

  // Where the walk is. Each note, header and footer has its own.
  struct TPlace {
    const TPart* Part;
    TTableState* Table = nullptr;
    bool InParagraph = false;
    TCharFormat Base;           // of the paragraph
    int32_t AsianFont = Unset;  // of the run
    bool HiddenStyle = false;
    int32_t PageBreakBefore = Unset;  // of a paragraph that the next one goes on with
    int32_t LeftIndent = 0;           // of the paragraph
    std::vector<const TXML*> Tabs;    // of the paragraph; some lead to the middle or an end of the line
    const TXML* Number = nullptr;     // the paragraph of a page number that stands beside the next one
    const TXML *Figure = nullptr, *Caption = nullptr;  // a picture of the paragraph and the box below it
  } at_;

  struct TNotes {
    const TPart* Part;
    std::unordered_map<int32_t, const TXML*> ById;
  };
  std::array<TNotes, 2> notes_;       // by NoteKinds
  const TXML* markedNote_ = nullptr;  // a reference that waits for its own mark, the next text
  const TXML* figure_ = nullptr;      // a picture that waits for its caption
  std::u16string controlText_;        // of the field whose instruction is being read
  std::unordered_map<std::u16string_view, std::u16string_view> bookmarks_;  // names by id
  std::set<std::u16string_view> deletedBookmarks_;                          // ids
  struct TMarkedText {
    const TXML *First, *Last;  // its runs
    std::u16string Bookmark;
  };
  std::vector<TMarkedText> markedTexts_;  // which have no bookmark of their own in the file
  TSectionSettings defaultSection_;
  bool gutterAtTop_ = false;
};

}  // namespace docx
