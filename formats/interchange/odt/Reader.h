// Reads the text of a package by walking its elements. One that is not known is walked into, so that its text is kept:
// tables, indexes and shapes give their paragraphs.
#pragma once

#include <array>
#include <map>
#include <unordered_map>
#include <vector>

#include "formats/builder/LoadBuilder.h"
#include "formats/interchange/html/Tree.h"
#include "formats/interchange/odt/Sheets.h"

namespace odt {

class TReader {
 public:
  explicit TReader(TLoadContext& context);
  void Read();

 private:
  // --- Paragraphs, lists, notes, pictures (Reader.cpp)
  void Element(const TXML* node);
  void Children(const TXML* node);
  bool TextElement(const TXML* node);
  void Paragraph(const TXML* node);
  void TakeListFormat(TParFormat& format, const TParStyle& style);
  void TakeOutlineFormat(TParFormat& format, const TParStyle& style, const TXML* node);
  TAutoList* BeginAnew(TAutoList& list, int level, int32_t start);
  void Formatted(const TXML* node, TCharFormat format);
  void List(const TXML* node);
  void ListItem(const TXML* node);
  void Note(const TXML* node);
  void NoteMark();
  void Story(const TXML* node);  // which the builder has begun
  void Crop(TShape& shape, std::u16string_view clip);
  void Turn(TShape& shape, std::u16string_view transform, std::u16string_view mirror);
  void Frame(const TXML* node);

  // --- Equations (ReaderEquations.cpp)
  bool Equation(const TXML* object);

  // --- Fields and links (ReaderFields.cpp)
  bool Field(const TXML* node);  // false when it is none
  void FindReferredNotes(const TXML* node);
  void Reference(const TXML* node);
  void IndexMark(const TXML* node);
  void Hyperlink(const TXML* node);
  void LinkOutlineEntries();
  void RetargetChapters();

  // --- Pages and sections; what the document says about itself (ReaderPages.cpp)
  bool ReadSettings();  // whether tab stops count from the indent
  void ReadNoteOptions();
  void ReadProperties();
  void Table(const TXML* node);
  void Cell(const TXML* node);
  void Section(const TXML* node);
  int32_t StartOf(std::u16string_view masterPage) const;  // TBreakKind
  static bool HoldsPageEnd(const TXML* node);             // as the pages were when the file was saved
  void StartSectionIfDue(const TParStyle& style, bool beginsPage);
  // A cover names the page that follows it, whose looks all others have; a left page and a right one name each other.
  struct TMasterPages {
    const TXML *Cover, *Right, *Left;  // Cover: or null
  };
  TMasterPages MasterPages(std::u16string_view name) const;
  bool LeftPagesDiffer() const;
  int32_t TextHeight(const TXML* area, bool withPictures = false);
  struct TPageKind {  // pages of a section that have the same header and footer
    const TXML *Header, *Footer;
    TSectionSettings Settings;  // if all pages were like these
  };
  TPageKind PageKind(const TXML* masterPage, const std::string& own);
  void ApplyMasterPage(std::u16string_view name);
  void HeaderFooter(const TXML* node, THeaderSlot slot, const TPageSetup& page);

  TLoadContext& context_;
  TDocFiles& doc_;
  office::TPackage package_;
  const TXML* content_;
  TSheets sheets_;
  TLoadBuilder builder_;

  struct TList {
    TAutoList* List = nullptr;
    const TListStyle* Style = nullptr;
  };
  // Where the walk is. Each note, header and footer has its own.
  struct TPlace {
    const TParFormat* Par = nullptr;    // of the paragraph being read
    std::vector<const TXML*> Deferred;  // paragraphs and lists within it, which come behind it
    TDocColor Ground = AutoColor;       // of the cell whose paragraphs are read
    bool KeepsPage = false;             // a cell or a frame, in which none ends
    bool InShape = false;               // within it: blanks between elements are no text there
    TList List;
    int ListDepth = -1;
    bool ItemBegins = false;        // the next paragraph has the number
    std::u16string_view ItemStart;  // which that is, when the list begins anew there
    bool HasTab = false;
    bool UnderPicture = false;  // what text of the paragraph is still to come stands below it
    bool NeedsNoteMark = false;
    bool InStyleRef = false;
  } at_;
  std::unordered_map<std::u16string_view, TList> listsById_, listsByStyle_;  // the last of each
  TList lastList_;

  int outlineLimit_ = BodyText;  // of the last table of contents
  std::vector<std::pair<uint32_t, int>>
      outlineLinks_;  // handles of links that name a heading by its text, with that limit

  std::map<std::u16string_view, std::u16string> referredNotes_;  // by id: their bookmarks

  struct TOpenEntry {
    const TXML* Mark;
    uint32_t Field;
    size_t From;  // in markedText_
  };
  std::map<std::u16string_view, TOpenEntry> openEntries_;  // of the index: their words are being read
  std::u16string markedText_;

  std::u16string_view dueMasterPage_;
  int32_t duePageNumber_ = Unset;
  bool pageEnded_ = false;               // in front of the next paragraph, when the file was saved
  std::u16string_view pageBehindCover_;  // that of the next page, where the section can't go on there
  bool hasMasterPage_ = false;
  TBreak breakDue_ = brNone;                        // before the next paragraph
  std::array<bool, HeaderSlotCount> hasArea_ = {};  // the last master page has that header or footer
  TSectionSettings page_;                           // as the master page has it
  const TXML* section_ = nullptr;                   // the properties of the text:section being read
  bool sectionDue_ = false;                         // one has begun or ended
  bool fillsEvenly_ = false;                        // the last one, its columns
};

}  // namespace odt
