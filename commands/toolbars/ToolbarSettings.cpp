// The defaults of a layout, and the sizes that follow from it. The stored value is in ToolbarRecords.cpp.
#include "commands/toolbars/ToolbarSettings.h"

#include <algorithm>
#include <sstream>

#include "commands/CommandTables.h"
#include "platform/Look.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/HelpCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/framework/Screen.h"

namespace {

// HasDropDownArrow uses a binary search, so the entries must stand in ascending order of their
// command numbers. A new one has to be placed by its number, not by its name.
constexpr int ArrowCommands[] = {
    cmNew,           cmOpen,          cmSaveAs,      cmEmail,     cmOptions,          cmFormatPainter, cmHighlighter,
    cmFontColorTool, cmAutocorrect,   cmAddFavorite, cmPaste,     cmClipNotesCollect, cmInsertDate,    cmInsertTime,
    cmInsertSymbol,  cmInsertPicture, cmInsertFile,  cmSelectAll, cmConvertLayout,    cmBullets,       cmNumbers,
    cmOutlineList,   cmUnderline,     cmLanguage,    cmColumns,   cmInsertTable,      cmHelpContents,  cmWebSite};
// Sorted by command number too, for the binary search in IsMenuButton.
constexpr int MenuCommands[] = {cmChangeCase,         cmSplitOptions,  cmSpacingMenu,      cmUnderlineColor,
                                cmPictureLayout,      cmReduceColors,  cmSectionBreakKind, cmInsertSectionBreak,
                                cmEditFormatTemplate, cmInsertInTable, cmSelectInTable,    cmCellAlignment,
                                cmCellColor};

// Widths at 96 pixels per inch, for small, normal and large buttons; each with normal, then compact spacing.
using TWidths = std::array<int, 6>;

// Toolbars with the same widths share a row. Every toolbar index has to occur in one, because
// DefaultBarWidth uses the row it finds without a test.
const struct {
  std::vector<int> Bars;
  TWidths Widths;
} BarWidthTable[] = {
    {{0, 3}, {138, 118, 153, 134, 171, 151}},
    {{1}, {114, 98, 127, 111, 141, 125}},
    {{2, 4}, {146, 126, 163, 143, 181, 161}},
    {{5, 11, 12, 13, 18, 20, 22, 23, 24}, {70, 60, 78, 68, 86, 76}},
    {{6}, {82, 70, 91, 79, 101, 89}},
    {{7, 8, 9}, {125, 125, 150, 150, 180, 180}},
    {{10, 14, 21, 25, 26, 27, 28, 29}, {38, 32, 42, 36, 46, 40}},
    {{15, 16, 17, 19}, {102, 88, 114, 100, 126, 112}},
    {{30}, {50, 42, 55, 47, 61, 53}},
    {{31}, {270, 270, 270, 270, 270, 270}},
};
constexpr TWidths SideWidths = {146, 126, 163, 143, 181, 161};
constexpr int DefaultSideRows[CategoryCount] = {3, 3, 3, 3, 3, 2, 2, 1, 1, 1, 1, 2, 1, 1, 1, 2,
                                                2, 2, 1, 2, 1, 1, 2, 2, 2, 1, 1, 1, 1, 1, 1, 2};

// Room: what a box needs on top with this desktop's wide letters and arrows. Its bar grows by as much.
constexpr struct TBoxWidths {
  int Command;
  TWidths Widths;
  int Room;
} BoxWidthTable[] = {
    {cmSetZoom, {60, 54, 68, 62, 76, 70}, 18},         {cmSetStyle, {128, 112, 143, 128, 161, 145}, 0},
    {cmSetOutlineLevel, {95, 95, 95, 95, 95, 95}, 32}, {cmSetFont, {88, 75, 103, 93, 116, 108}, 47},
    {cmSetSize, {44, 42, 46, 42, 51, 45}, 17},
};

// Null for a command that is no box. IsBoxCommand rests on this, so a row in the table is all that
// makes a command a box.
const TBoxWidths* FindBox(int command) {
  const auto* box = std::ranges::find(BoxWidthTable, command, &TBoxWidths::Command);
  return box == std::end(BoxWidthTable) ? nullptr : box;
}

// Multiplies before it divides and drops the fraction: 138 at 120 pixels per inch gives 172.
int Scaled(int pixels) { return pixels * Look().PixelsPerInch / 96; }
int Choose(const TWidths& widths, const TToolbarSettings& layout) {
  // Normal buttons with compact spacing give 2 * 1 + 1 = 3, the fourth width. The index stays
  // within the six as long as ButtonSize is at most MaxButtonSize.
  return widths[2u * layout.ButtonSize + layout.CompactSpacing];
}
// The sum is for 96 pixels per inch; callers scale it. The boxes for font and size together need
// 47 + 17 = 64.
int GetRoomForBoxes(const std::vector<int>& commands) {
  int room = 0;
  for (const int command : commands) room += IsBoxCommand(command) ? FindBox(command)->Room : 0;
  return room;
}
int GetScreenWidth() { return GetScreenRect().right - GetScreenRect().left; }

}  // namespace

bool IsBoxCommand(int command) { return FindBox(command); }
bool HasDropDownArrow(int command) { return std::ranges::binary_search(ArrowCommands, command); }
bool IsMenuButton(int command) { return std::ranges::binary_search(MenuCommands, command); }

TToolbarSettings::TToolbarSettings(TKind kind) : Kind(kind) {
  constexpr uint32_t usersBars = 0b111 << tbClassic;
  const bool banded = kind == Banded;
  Brightness = banded ? 1 : MaxBrightness;
  Rows = banded ? 3 : 2;
  constexpr int narrowScreen = 1300;
  // The comparison itself is the size, 1 or 0, so normal buttons need a banded layout and a wide
  // screen. A screen of 1920 pixels at 144 per inch counts as 1280 and gets small ones.
  ButtonSize = banded && GetScreenWidth() * 96 / Look().PixelsPerInch > narrowScreen;
  HiddenBars = banded ? usersBars : 0;
}

TBarMetrics TToolbarSettings::GetMetrics() const {
  // Gives 20, 24 or 28 before scaling. With normal buttons and compact spacing at 96 pixels per
  // inch, the image is 24, the button 30, the gap 2 and the arrow 11. The arrow follows from the
  // scaled image and must not be scaled again.
  const int image = Scaled(20 + 4 * ButtonSize);
  return {.Image = image,
          .Button = image + Scaled(CompactSpacing ? 6 : 8),
          .Gap = Scaled(CompactSpacing ? 2 : 4),
          .Arrow = (CompactSpacing ? 11 : 13) * image / 24,
          .Line = Look().Line};
}

const std::vector<int>& TToolbarSettings::GetDefaultList(int bar) const {
  // The text is read once, at the first call, and both layouts share the result. That also lets
  // the function hand out references that stay valid.
  static const auto lists = [] {
    std::map<std::string, std::vector<int>> result;
    std::string name;
    ForEachLine("Toolbars", [&](const std::string& line) {
      std::istringstream words(line);
      // A line that starts with a space continues the list named before it, so the name has to
      // outlive the single line. "3: 101 102" followed by " 103" gives toolbar 3 three commands.
      if (line[0] != ' ') std::getline(words, name, ':');
      for (int command; words >> command;) result[name].push_back(command);
    });
    return result;
  }();
  static const std::vector<int> none;
  const auto list = lists.find(Kind == Classic && bar == tbClassic ? "classic" : std::to_string(bar));
  return list == lists.end() ? none : list->second;
}

const std::vector<int>& TToolbarSettings::GetCommandList(int bar) const {
  // An empty list of the user's own counts as set, so a toolbar can be emptied without its default
  // commands coming back.
  return CommandLists[bar] ? *CommandLists[bar] : GetDefaultList(bar);
}

int TToolbarSettings::GetItemWidth(int bar, int entry) const {
  if (IsBoxCommand(entry)) return GetComboWidth(bar, entry);
  const TBarMetrics metrics = GetMetrics();
  return entry == cmBarSeparator ? metrics.Arrow : metrics.Button + (HasDropDownArrow(entry) ? metrics.Arrow : 0);
}

int TToolbarSettings::DefaultBarWidth(int bar) const {
  // Reckoned from the default commands, not the user's own, so that changing a toolbar's commands
  // leaves its default width alone.
  const int room = GetRoomForBoxes(GetDefaultList(bar));
  if (Kind == Classic && bar == tbClassic) {
    const TBarMetrics metrics = GetMetrics();
    // The metrics are screen pixels already; only the room for the boxes still has to be scaled.
    return 20 * metrics.Button + 15 * metrics.Arrow + 26 * metrics.Gap + 2 + Scaled(room);
  }
  const auto* row = std::ranges::find_if(BarWidthTable, [&](auto& each) { return std::ranges::count(each.Bars, bar); });
  return Scaled(Choose(row->Widths, *this) + room);
}

int TToolbarSettings::GetBarWidth(int bar) const {
  // A width set by the user is raised until the widest entry fits, which may become necessary when
  // commands or button sizes change. The stored number stays as it is.
  return BarWidths[bar] ? std::max(BarWidths[bar], GetMinBarWidth(bar)) : DefaultBarWidth(bar);
}

int TToolbarSettings::GetMinBarWidth(int bar) const {
  const TBarMetrics metrics = GetMetrics();
  // Starting from one button gives an empty toolbar a width as well. With plain buttons of 30 and
  // gaps of 2, the result is 30 + 4 + 2 = 36.
  int widest = metrics.Button;
  for (const int entry : GetCommandList(bar)) widest = std::max(widest, GetItemWidth(bar, entry));
  return widest + 2 * metrics.Gap + 2;
}

int TToolbarSettings::GetSideWidth() const {
  // The limit of half the screen is applied at each call and isn't stored, so the chosen width
  // returns on a wider screen.
  if (SideWidth) return std::min(SideWidth, GetScreenWidth() / 2);
  return Scaled(Choose(SideWidths, *this) + GetRoomForBoxes({cmSetFont, cmSetSize}));
}

int TToolbarSettings::GetSideRowCount(int bar) const { return SideRows[bar] ? SideRows[bar] : DefaultSideRows[bar]; }

int TToolbarSettings::GetComboWidth(int bar, int command) const {
  const TBoxWidths* box = FindBox(command);
  if (!box) return 0;
  // Searched from the end, so that the last of several stored widths for the same box holds.
  for (auto own = ComboWidths.rbegin(); own != ComboWidths.rend(); ++own) {
    if (own->Bar == bar && own->Command == command)
      return std::min(std::max(own->Width, 2 * GetSystemMetrics(SM_CXVSCROLL)), GetScreenWidth() / 4);
  }
  return Scaled(Choose(box->Widths, *this) + box->Room);
}

void TToolbarSettings::SetComboWidth(int bar, int command, int width) {
  // Old widths go first, all of them, so that setting 0 really leads back to the default and no
  // duplicate remains.
  std::erase_if(ComboWidths, [&](const TComboWidth& own) { return own.Bar == bar && own.Command == command; });
  if (width > 0) ComboWidths.push_back({bar, command, width});
}
