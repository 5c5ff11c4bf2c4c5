// What commands ask of the rooms above them. Every room fills in its functions when it starts:
//
//   CommandHost.EditCharFormat = [](TCharFormat& format) { return ...; };
//
// Commands that need a function which nobody has given are disabled. Commands that are wholly the business of a
// higher room need nothing here: the room adds them to the table (AddCommands in CommandTable.h).
//
// Questions answer false when the user gave up.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "document/model/Sections.h"
#include "foundation/containers/List.h"
#include "foundation/managers/Formats.h"

class TAutoList;
class TDoc;
class TDocForm;
enum TClipFormat : int;
struct TDropCapRequest;
struct THyperlink;
struct TListLevel;
struct TPageNumbering;
struct TPageNumberPlace;

enum TFileQuestion : int {
  fqTemplate,  // to make a new document of
  fqInsertPictures,
  fqBulletPicture,
  fqInsertFile,
};

enum TSaveKind : int {
  skSave,  // under its name; asks for one when it has none
  skSaveAs,
  skSaveCopy,  // the document keeps its name
  skTemplate,
  skInsert,
};

struct TCommandHost {
  // --- The open documents (shell)
  std::function<TDoc*()> ActiveDocument;
  std::function<const TList<TDoc*>&()> Documents;          // in the order of their numbers in menus
  std::function<const TList<TDoc*>&()> SelectedDocuments;  // on the document bar: none, or several
  std::function<TDoc*()> ClipNotes;  // null until they are loaded; among the documents only while they show
  std::function<TDoc*(int format, std::u16string_view templateName)> NewDocument;  // format -1: the usual one
  std::function<bool(std::u16string_view fileName)> OpenFile;                      // of any kind
  std::function<bool(TDoc& doc, TSaveKind kind)> Save;
  std::function<bool(const std::vector<TDoc*>& docs)> MayClose;  // asks about what isn't saved; closes nothing
  std::function<void(TDoc& doc)> Close;                          // without a question
  std::function<void()> AfterClose;                              // when the user has closed some
  std::function<bool()> SaveProject;                             // the open one, if any
  std::function<void(TDoc& doc)> Activate;
  std::function<void()> Quit;  // asks about what isn't saved

  // --- The main window (shell)
  std::function<void()> UpdateUINow;      // menus, bars and titles; Host().RequestUIUpdate lets them wait
  std::function<void()> RelayoutWindows;  // after a change of what stands round the documents
  std::function<void(bool on)> SetFullScreen;
  std::function<bool(int command)> DropDown;  // opens the list or menu of a toolbar's button; false: none shows

  // --- Dialogs. They change what they are given, and answer true when the user said OK.
  std::function<std::vector<std::u16string>(TFileQuestion question)> AskFiles;
  std::function<bool(const std::vector<TClipFormat>& offered, TClipFormat& format)> AskPasteFormat;
  std::function<bool(int32_t& language)> AskDateTime;  // the answer is in DateTimeFormats
  std::function<bool(TDoc& doc, int& type, std::u16string& arguments)> AskField;
  std::function<void(TDoc& doc)> Print;
  std::function<bool(TDoc& doc, int& zoomMode, int& percent)> AskZoom;    // TZoomMode
  std::function<bool(uint16_t& flags, int32_t& height)> EditSpotOptions;  // TSpotFlag; pixels at 96 to the inch
  std::function<bool(TDoc& doc, TCharFormat& format)> EditCharFormat;     // what is unset is mixed
  std::function<bool(TDoc& doc, TParFormat& format)> EditParFormat;
  std::function<bool(TDoc& doc, TParFormat& format)> EditBorders;  // and shading
  std::function<bool(TDoc& doc, TPageSetup& setup, TApplyScope& scope)> EditPageSetup;
  std::function<bool(TPageNumbering& numbering)> EditPageNumbering;
  std::function<bool(TPageNumberPlace& place)> AskPageNumberPlace;
  std::function<bool(TDropCapRequest& request, std::u16string_view letters)> EditDropCap;
  // Null for no list; an Unset level: the lists differ, and still do. wholeList asks if the whole list is to change.
  std::function<bool(TDoc& doc, std::string_view title, std::unique_ptr<TAutoList>& list, int& level, bool* wholeList)>
      EditList;
  std::function<bool(TListLevel& level)> ChooseBulletSymbol;
  std::function<bool(TDoc& doc, std::u16string& name)> AskBookmarkName;
  std::function<void(TDoc& doc)> ShowBookmarks;  // to go to one, rename or delete it
  // Without a text the link shows what is selected. A text that is given does not come back empty.
  std::function<bool(TDoc& doc, std::string_view title, THyperlink& link, std::optional<std::u16string>& text)>
      EditHyperlink;
  std::function<void(TDoc& doc)> EditStyles;  // changes the document itself
  std::function<bool(TDoc& doc, int32_t& interval, int& tabTable, int32_t shownStop)> EditTabs;
  std::function<bool(struct TNewTable& table)> AskNewTable;
  std::function<bool(char16_t& separator)> AskTableToText;
  std::function<bool(int& columns, int& rows, int mostColumns)> AskSplitCells;
  std::function<bool(bool& shiftDown)> AskInsertCells;
  std::function<bool(bool& shiftLeft)> AskDeleteCells;
  std::function<bool(struct TTableProps& props, bool cellsSelected)> EditTableProps;
  std::function<bool(std::vector<struct TShapeChange>& pictures)> EditPictures;
  std::function<bool(class TShapeProps& props, int32_t textWidth)> EditHorizRule;
  std::function<bool(std::u16string& fileName, bool& styles, bool& pageSetup)> AskApplyTemplate;
  std::function<bool(int& percent)> AskFontScale;
  std::function<bool(int32_t& language)> AskLanguage;
};

extern TCommandHost CommandHost;
