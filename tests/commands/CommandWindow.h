// A document window with commands, keys and menus at work; the main window and the dialogs are stood in for.
#pragma once

#include "commands/CommandHost.h"
#include "commands/CommandTable.h"
#include "commands/InterfaceHosts.h"
#include "commands/keys/HotKeys.h"
#include "commands/menus/CommandMenus.h"
#include "commands/tables/TableQuestions.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/tables/TableProps.h"
#include "foundation/core/StartStop.h"
#include "foundation/files/Files.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/Clipboard.h"
#include "tests/docwindow/Window.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/Fixtures.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/menus/MenuResources.h"

// SetUp connects the commands to Doc but leaves the other functions of CommandHost empty, and
// commands that need one of them are disabled. A test fills in single functions itself or calls
// AnswerDialogs for the whole set. The document becomes active only when there is a Form.
class CommandTest : public DocFormTest {
 protected:
  void SetUp() override {
    // Static, because TearDown takes back only the second: the interface host stays registered
    // between tests and must outlive each of them.
    static TCommandInterfaceHost interfaceHost;
    static TCommandDocFormHost docFormHost;
    SetInterfaceHost(&interfaceHost);
    SetDocFormHost(&docFormHost);
    // CommandHost is global; a test begins without the functions of an earlier one.
    CommandHost = {};
    // Form is looked at with each call, so the same function serves before and after the window is
    // opened.
    CommandHost.ActiveDocument = [this] { return Form ? &Doc : nullptr; };
    Docs.Add(&Doc);
    // The return type is needed: without it the lambda would return a copy of the list instead of
    // Docs itself.
    CommandHost.Documents = [this]() -> const TList<TDoc*>& { return Docs; };
    SetMouseTool(mtNone);
  }
  void TearDown() override {
    // The functions hold a pointer to this test and must not outlive it.
    CommandHost = {};
    SetDocFormHost(nullptr);
  }

  // Dialogs that somebody answers, and a main window that notes what it is asked for.
  void AnswerDialogs() {
    // Snapshot includes Asked, so a command that does no more than call on the main window still
    // counts as having done something.
    const auto note = [this](const char* what) { Asked += std::string(what) + " "; };
    // The comma notes the request first and then returns nullptr: no document comes of it.
    CommandHost.NewDocument = [=](int, std::u16string_view) { return note("new"), nullptr; };
    CommandHost.OpenFile = [=](std::u16string_view) { return note("open"), true; };
    CommandHost.Save = [=](TDoc&, TSaveKind kind) { return note("save"), true; };
    CommandHost.MayClose = [=](const std::vector<TDoc*>&) { return true; };
    // Doc belongs to the test, so a command that closes it is only noted and the document stays
    // usable.
    CommandHost.Close = [=](TDoc&) { note("close"); };
    CommandHost.Activate = [=](TDoc&) { note("activate"); };
    CommandHost.Quit = [=] { note("quit"); };
    CommandHost.RelayoutWindows = [=] { note("relayout"); };
    CommandHost.SetFullScreen = [=](bool) { note("full screen"); };
    // Here and in the functions below the comma stores the answer in the caller's variable and
    // then returns true, as a dialog does that was confirmed.
    CommandHost.AskZoom = [](TDoc&, int&, int& percent) { return percent = 120, true; };
    CommandHost.EditSpotOptions = [=](uint16_t&, int32_t&) { return note("spot"), true; };
    CommandHost.DropDown = [=](int) { return note("drop down"), true; };
    const std::u16string letter = Utf8ToWide(testing::TempDir() + "letter.rtf");
    SaveStringToFile(letter, "{\\rtf1 Bonjour}");
    // The name is captured by value, since the functions are called long after this method has
    // returned. Questions for a document get the letter, the others a picture.
    CommandHost.AskFiles = [letter](TFileQuestion question) {
      const std::u16string picture = Fixture("pictures/bmp24.bmp");
      return std::vector<std::u16string>{question == fqInsertFile || question == fqTemplate ? letter : picture};
    };
    // Takes the last of the formats on offer; the list must not be empty.
    CommandHost.AskPasteFormat = [](const std::vector<TClipFormat>& offered, TClipFormat& format) {
      return format = offered.back(), true;
    };
    CommandHost.AskDateTime = [](int32_t&) { return true; };
    CommandHost.AskField = [](TDoc&, int& type, std::u16string&) { return type = ftFileName, true; };
    CommandHost.Print = [=](TDoc&) { note("print"); };
    CommandHost.EditCharFormat = [](TDoc&, TCharFormat& format) {
      return format[cpBold] = 1, format[cpSize] = 40, true;
    };
    CommandHost.EditParFormat = [](TDoc&, TParFormat& format) { return format.Set(ppSpaceAfter, 99), true; };
    CommandHost.EditBorders = [](TDoc&, TParFormat& format) { return format.Set(ppRightIndent, 99), true; };
    CommandHost.EditPageSetup = [](TDoc&, TPageSetup& setup, TApplyScope&) { return setup.Left = 2000, true; };
    // Counts up from the present value, so that each answer is a change.
    CommandHost.EditPageNumbering = [](TPageNumbering& numbering) { return numbering.Start++, true; };
    CommandHost.AskPageNumberPlace = [](TPageNumberPlace&) { return true; };
    CommandHost.EditDropCap = [](TDropCapRequest& request, std::u16string_view) { return request.Lines = 2, true; };
    // Emptying the pointer deletes the list that was handed over: the answer is that there shall
    // be none.
    CommandHost.EditList = [](TDoc&, std::string_view, std::unique_ptr<TAutoList>& list, int&, bool*) {
      return list = nullptr, true;
    };
    CommandHost.ChooseBulletSymbol = [](TListLevel& level) { return level.NumberText = u"+", true; };
    CommandHost.AskBookmarkName = [](TDoc&, std::u16string&) { return true; };
    // The text is replaced only when the caller offers one. The anchor is the name of the bookmark
    // that the document in AllCommandsTest.cpp contains.
    CommandHost.EditHyperlink = [](TDoc&, std::string_view, THyperlink& link, std::optional<std::u16string>& text) {
      if (text) text = u"lien";
      return link.Anchor = u"ici", true;
    };
    CommandHost.EditStyles = [=](TDoc&) { note("styles"); };
    CommandHost.EditTabs = [](TDoc&, int32_t& interval, int&, int32_t) { return interval = 500, true; };
    CommandHost.AskNewTable = [](TNewTable& table) {
      return table.Rows = 2, table.Columns = 3, table.Separator = u' ', true;
    };
    CommandHost.AskTableToText = [](char16_t& separator) { return separator = u'\t', true; };
    CommandHost.AskSplitCells = [](int& columns, int&, int) { return columns = 2, true; };
    CommandHost.AskInsertCells = [](bool&) { return true; };
    CommandHost.EditTableProps = [](TTableProps& props, bool) { return props.Alignment = 1, true; };
    // Changes the first picture only, and needs at least one.
    CommandHost.EditPictures = [](std::vector<TShapeChange>& pictures) { return pictures[0].Props.ScaleX = 50, true; };
    CommandHost.EditHorizRule = [](TShapeProps& props, int32_t) { return props.SetProp(spRuleHeight, 90), true; };
    CommandHost.AskApplyTemplate = [letter](std::u16string& file, bool&, bool&) { return file = letter, true; };
    CommandHost.AskDeleteCells = [](bool&) { return true; };
    CommandHost.AskFontScale = [](int& percent) { return percent = 150, true; };
    // 0x409 is the Windows number for English (United States).
    CommandHost.AskLanguage = [](int32_t& language) { return language = 0x409, true; };
  }

  // All that a command could have changed, as text.
  std::string Snapshot() {
    // Snapshots are only compared with each other, so their form is free. State that a new command
    // changes must appear in here, or AllCommandsTest.cpp reports the command as idle.
    std::string text = TDescriber(Doc).Describe() + Asked;
    // The comma keeps neighbours apart: 1 and 23 would otherwise read like 12 and 3.
    const auto add = [&](int64_t value) { text += std::to_string(value) + ","; };
    for (const TFragment& range : Doc.Selection) {
      for (const TDocPos& pos : {range.Start, range.End}) add(pos.Par), add(pos.Offset);
    }
    // The braces reject values that might not fit, which is why the hashes are cast explicitly.
    // The sequence number of the clipboard grows when its contents change, so copying shows up
    // although the document stays the same.
    for (const int64_t value : {int64_t{Doc.Caret.Par},
                                int64_t{Doc.Caret.Offset},
                                int64_t{Doc.Zoom},
                                int64_t{Doc.ZoomMode},
                                int64_t{Doc.ViewMode},
                                int64_t{Doc.PrintPreview},
                                int64_t{Doc.SpotMode},
                                int64_t{Doc.HidesBodyText},
                                int64_t{ColorModes().Current},
                                int64_t{ColorModes().FollowSystem},
                                int64_t{Doc.UndoIndex},
                                int64_t{Doc.ScrollY},
                                int64_t{Doc.SelectedShapes.Count()},
                                int64_t{Doc.WrapEditingShape != nullptr},
                                int64_t{ViewOptions.Flags},
                                int64_t{NormalControls.ScrollBars},
                                int64_t{NormalControls.VerticalRuler},
                                int64_t{TDocForm::Overtyping},
                                int64_t{GetMouseTool()},
                                int64_t{GetClipboardSequenceNumber()},
                                static_cast<int64_t>(ParFormatClipboard.Format.Hash()),
                                static_cast<int64_t>(TypingTool.Format.Hash()),
                                static_cast<int64_t>(Doc.GetCaretCharFormat().Hash()),
                                int64_t{RecentDocsList.Count() + InsertDocsList.Count()},
                                int64_t{InsertPicsList.Count() + DocPathsList.Count()},
                                int64_t{LastChoices.NavObjType},
                                int64_t{Form->GetWindowState()}}) {
      add(value);
    }
    return text;
  }

  // Pointers only, nothing is owned; the same document may be in it several times, to stand for
  // several windows.
  TList<TDoc*> Docs;
  // One word for each request, in their order; it grows until the test ends.
  std::string Asked;
};

// One of several windows that a test opens after each other: nothing is left of what was done in the one before.
class TFreshWindow : public CommandTest {
 public:
  // Does what the test framework does for a fixture, so that a test can create the window as a
  // local object. SetUp fills the global CommandHost, so there can be only one such window at a
  // time.
  TFreshWindow() {
    SetUp();
    AnswerDialogs();
    InitSettings();  // where the history of languages comes from
    // Windows empties the clipboard only while it is open, and other programs can use it again
    // only once it is closed.
    OpenClipboard(nullptr);
    EmptyClipboard();
    CloseClipboard();
    // These two are global and would carry formats over from the window before.
    ParFormatClipboard = {};
    TypingTool = {};
  }
  // Runs while Docs and Asked still exist, to which the functions in CommandHost refer.
  ~TFreshWindow() override { TearDown(); }

 private:
  // The framework declares it as pure virtual; without a body no object of this class could be
  // created.
  void TestBody() override {}
};
