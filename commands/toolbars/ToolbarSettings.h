// A toolbar layout: all that the user can change about the toolbars of one mode, and how the settings file keeps it.
// Toolbars are named by their index, which is also that of their category of commands.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/Commands.h"

class TSettingsStorage;

enum TToolbar : int {
  tbBoard = -1,   // no toolbar: a bar of the control board
  tbClassic = 7,  // the first of the user's own; in the classic mode the only main bar
  // Toolbars that come and go with what is selected.
  tbFirstContext = 10,
  tbLinkHistory = tbFirstContext,
  tbHyperlink,
  tbContents,
  tbIndex,
  tbProject,
  tbHeaders,
  tbBullets,
  tbNumbering,
  tbSideBySide,
  tbTable,
  tbPicture,
  tbRule,
  tbFootnote,
  tbEndnote,
  tbBothNotes,
  tbSectionBreak,
  tbSpot,
  tbSplit,
  tbDropCap,
  tbPreview,
  tbLastContext = tbPreview,
  tbHelp = 30,
  tbDocuments = 31,
};

constexpr int BarNewRow = -2;  // an entry of a bar's list, like cmBarSeparator and cmBarLineBreak

bool IsBoxCommand(int command);
bool HasDropDownArrow(int command);  // behind its button
bool IsMenuButton(int command);      // the button itself opens a menu

// All measures are pixels of the screen.
struct TBarMetrics {
  int Image, Button;  // both are squares
  int Gap;            // between buttons and between rows
  int Arrow;          // width of drop-down arrows and separators
  int Line;
  int HeightOfRows(int rows) const { return Gap + rows * (Button + Gap); }
};

enum THintStyle : uint8_t { hsConcise, hsDetailed, hsConciseThenDetailed };

class TToolbarSettings {
 public:
  enum TKind : uint8_t { Banded, Classic };
  explicit TToolbarSettings(TKind kind);
  void Reset() { *this = TToolbarSettings(Kind); }

  // --- The stored value. It is laid over what is there; records that make no sense are skipped.
  void LoadFrom(TSettingsStorage& storage, std::string_view key);
  void SaveTo(TSettingsStorage& file, std::string_view key) const;  // only a customised layout
  void Parse(std::string_view bytes);
  std::string GetBytes() const;

  // --- What holds, whether the user has set it or not
  TBarMetrics GetMetrics() const;
  const std::vector<int>& GetCommandList(int bar) const;
  int GetItemWidth(int bar, int entry) const;
  int DefaultBarWidth(int bar) const;
  int GetBarWidth(int bar) const;
  int GetMinBarWidth(int bar) const;
  int GetSideWidth() const;
  int GetSideRowCount(int bar) const;
  int GetComboWidth(int bar, int command) const;        // 0 for a command that is no box
  void SetComboWidth(int bar, int command, int width);  // 0: the default again

  TKind Kind;
  bool Customised = false;
  bool ShowContextBars = false;  // all of them, while the toolbars are being customised
  uint8_t Brightness;            // 0 (pale) to MaxBrightness
  uint8_t Rows;                  // of bars at the top
  bool CompactSpacing = true;
  uint8_t ButtonSize;  // 0 small, 1 normal, 2 large
  bool ShowBarNames = true;
  uint32_t HiddenBars;  // a bit for each
  THintStyle HintStyle = hsDetailed;
  bool Previews = true;                                    // beside the open list of a box
  std::array<int, CategoryCount> BarWidths{}, SideRows{};  // 0: the default
  std::array<std::optional<std::vector<int>>, CategoryCount> CommandLists;
  COLORREF LegacyColour = 0xFFFFFF;  // of the bars, in old settings; never written
  int SideWidth = 0;
  struct TComboWidth {
    int Bar, Command, Width;
  };
  std::vector<TComboWidth> ComboWidths;

  static constexpr int MaxBrightness = 4, MaxRows = 5, MaxButtonSize = 2;

 private:
  void ApplyRecord(int tag, const std::vector<int32_t>& values);
  const std::vector<int>& GetDefaultList(int bar) const;
};
