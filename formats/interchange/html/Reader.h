// Turns the tree of a copied page into paragraphs (Reader.cpp), tables (ReaderTables.cpp) and pictures
// (ReaderPictures.cpp).
#pragma once

#include <map>
#include <set>

#include "document/model/FieldCodes.h"
#include "formats/builder/LoadBuilder.h"
#include "formats/interchange/html/ColumnWidths.h"
#include "formats/interchange/html/Look.h"
#include "formats/paste/StylesThatMeet.h"

namespace html {

class TReader {
 public:
  explicit TReader(TLoadContext& context);
  void Read(TTree tree);

 private:
  struct TNumbering {
    TAutoList* List = nullptr;  // of the items that follow
    int Next = 1, Counted = 1;  // the number of the next one: on the page, and as the list counts
    int Step = 1;
  };
  // What an element hands down to those within it.
  struct TScope {
    TElementLook Look;
    TCharFormat Block;  // of the nearest block
    TAutoList* List = nullptr;
    TNumbering* Numbering = nullptr;  // of the innermost list
    int ListLevel = 0, Heading = 0, Tables = 0;
    int ItemPar = -1;  // the paragraph that has the bullet or the number of the item
    size_t Quotes = 0;
    bool InLink = false;
    TDocColor CellShading = AutoColor;
  };
  enum TRole { Inline, PlainBlock, List, Item, Table, Row, Cell };

  TRole RoleOf(const TNode& node, const TScope& scope) const;
  void ConvertHtmlElement(const TNode& node, const TScope& outer);
  bool BreakBefore(const TNode& node, const TScope& scope, TRole role);
  void CollectBookmarks(const TNode& node);
  THyperlink LinkOf(const TNode& node) const;
  bool LeavesPictures() const;  // which the page only names
  bool IsDispensable();         // the picture that would come next
  void ConvertContent(const TNode& node, const TDeclarations& declarations, TScope& scope);
  void AppendHtmlText(std::u16string_view text, const TScope& scope);
  void BreakLine();
  void AddOpenBreak();  // something follows on the new line
  void BeginParagraph(const TScope& scope);
  const TStyle* HeadingOfTarget(int level) const;  // null for text, and where the page says how it looks
  void TakeStyleOfTarget(const TScope& scope);
  void ShapeNewStyle(const TScope& scope);
  void NewHtmlParagraph();
  void TakeMarkFormat();            // a bullet looks like its item, not like the last word
  std::pair<int, int32_t> Place();  // changes with all that is added
  TPar* ParAbove();                 // null at the start
  bool IsInItemPar(const TScope& scope) { return scope.ItemPar == Place().first; }
  int BeginList(const TNode& node, const TDeclarations& declarations, TScope& scope);  // returns its first number
  int32_t NumbersWidth(const TNode& list, const TListLevel& level, const TScope& scope);
  void BeginItem(const TNode& node, const TDeclarations& declarations, TScope& scope);

  // --- Tables
  struct TCellSpan {
    int32_t Width = Unset;  // twips, or a negative percentage
    int Columns = 1, Rows = 1;
    TTextWidth Content = {};
  };
  struct TReadRow {
    TTableRow* Row = nullptr;  // once it has ended
    std::vector<TCellSpan> Spans;
    std::vector<std::pair<size_t, TShape*>> Pictures;  // with their cells
  };
  void BeginTable(const TNode& node, const TElementLook& look);
  void ReadColumns(const TNode& node, const TElementLook& look, int32_t usual);
  void BeginRow(bool isHeader);
  void BeginCell(const TNode& node, const TDeclarations& declarations, TScope& scope);
  void EndCell();
  bool AddRowSpanContinuation(size_t room);
  void FinishHtmlRow();
  void EndTable(int32_t stated, int32_t alignment);
  std::vector<TCellWidth> CellWidths(int32_t width);
  static int32_t PaddingBeside(const TReadRow& row, size_t cell);
  static int32_t StatedWidth(const TDeclarations& declarations, const TElementLook& look);
  static int32_t StatedAlignment(const TDeclarations& declarations, const TElementLook& around);

  // --- Pictures
  void FetchPictures(const TNode& root);
  struct TPictureSource {
    std::string_view Address;
    double Density = 1;  // pixels of it to a pixel of the page
  };
  TPictureSource SourceOf(const TNode& image) const;
  void CollectPlaces(const TNode& node, std::vector<std::u16string>& places) const;
  std::u16string PlaceOf(std::string_view address) const;
  void NameUnreadablePictures() const;
  static void ShrinkInto(TShape& picture, SIZE room);
  bool AddPicture(const TNode& node, const TDeclarations& declarations, const TElementLook& look);  // if it is there
  void AddRule(const TNode& node, const TDeclarations& declarations, const TElementLook& look);

  TLoadContext& context_;
  TLoadBuilder builder_;
  TCssRules rules_;
  std::set<std::string, std::less<>> bookmarks_;  // the names of the places that links can lead to
  SIZE room_ = {11905, 16838};                    // where the text will go, twips
  const TDocModel* target_ = nullptr;             // the document that it will go into
  TChosenStyles isOpen_;                          // its styles that say nothing of it
  std::set<int> shaped_;                          // the levels whose headings have said how their style looks
  TParFormat par_ = DefaultParFormat();
  TCharFormat mark_;
  int32_t space_ = 0;  // that lists and tables want between the text above and what follows
  TNumbering ended_;   // of the last list that stood in none
  int heading_ = 0;    // the level of the open paragraph; 0 for text
  bool blockEnded_ = false;
  bool isNextLine_ = false;     // the paragraph is a line of preformatted text, below another
  bool breakOpen_ = false;      // the line has ended; the next one has no height unless something follows in its block
  std::vector<TReadRow> rows_;  // of the open table
  std::vector<int32_t> columns_;  // what it says of their widths, as TCellSpan does
  int firstCellPar_ = 0;          // of the open cell
  bool inRow_ = false;
  std::map<std::u16string, std::string> pictures_;  // the bytes of those that the user let us fetch, by address
  std::vector<std::string> unreadable_;
};

}  // namespace html
