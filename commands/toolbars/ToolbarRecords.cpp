// A toolbar layout as the settings keep it: records of a 16-bit tag, a 16-bit length in bytes and 32-bit numbers, all
// with the lowest byte first. Toolbars have numbers of their own there, which stay the same when new ones come.
#include <algorithm>
#include <cstring>

#include "commands/toolbars/ToolbarSettings.h"
#include "foundation/settings/Settings.h"
#include "platform/Look.h"

namespace {

// These numbers stand in saved settings. Changing one would make existing records unreadable or
// give them another meaning; a tag that ApplyRecord doesn't know is passed over.
enum TRecordTag : int {
  rtShowContextBars = 5,
  rtBrightness = 10,
  rtRows = 20,
  rtCompactSpacing = 30,
  rtButtonSize = 35,
  rtHiddenBars = 40,  // toolbars
  rtShowBarNames = 50,
  rtHintStyle = 60,
  rtPreviews = 62,
  rtBarWidths = 70,    // toolbar, width; ...
  rtSideRows = 75,     // toolbar, rows; ...
  rtCommandList = 80,  // toolbar, commands
  rtLegacyColour = 90,
  rtSideWidth = 100,
  rtComboWidths = 110,  // toolbar, command, width; ...
};

// Indexed by toolbar, giving its number in the settings: tbIndex, 13, is stored as 28, and
// tbProject, 14, as 14. The numbers must be unique, since GetToolbarCategory searches them for the
// way back.
constexpr int ToolbarStoredId[CategoryCount] = {1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 28, 14, 15,
                                                16, 17, 18, 19, 20, 29, 21, 22, 23, 24, 30, 31, 32, 25, 26, 27};
constexpr int NoToolbar = -1;
// The reverse of ToolbarStoredId. An unknown number gives NoToolbar, which callers must test for
// before they use the result as an index or a shift.
int GetToolbarCategory(int storedId) {
  const int* id = std::ranges::find(ToolbarStoredId, storedId);
  return id == std::end(ToolbarStoredId) ? NoToolbar : static_cast<int>(id - ToolbarStoredId);
}

constexpr int MinBarWidth = 36;                       // at 96 pixels per inch
constexpr int MaxBarWidth = 32000, MaxSideRows = 99;  // more than any screen has

// Copied to and from the bytes as it lies in memory, so its size and field order are part of the
// format. Length leaves out the header's own four bytes.
struct THeader {
  uint16_t Tag, Length;
};

// One number makes a record of 8 bytes, 4 of them the header. Length has 16 bits, so a record has
// room for at most 16383 numbers. An empty list gives a bare header.
void AddRecord(std::string& bytes, TRecordTag tag, const std::vector<int32_t>& values) {
  const THeader header{static_cast<uint16_t>(tag), static_cast<uint16_t>(values.size() * sizeof(int32_t))};
  bytes.append(reinterpret_cast<const char*>(&header), sizeof header);
  if (header.Length) bytes.append(reinterpret_cast<const char*>(values.data()), header.Length);
}

void AddPairs(std::string& bytes, TRecordTag tag, const std::array<int, CategoryCount>& byBar) {
  std::vector<int32_t> values;
  for (int bar = 0; bar < CategoryCount; bar++) {
    // Zero stands for the default and is left out. A width of 200 for toolbar 1 becomes the pair
    // 2, 200; if no toolbar has a value, there is no record at all.
    if (byBar[bar]) values.insert(values.end(), {ToolbarStoredId[bar], byBar[bar]});
  }
  if (!values.empty()) AddRecord(bytes, tag, values);
}

void ReadPairs(const std::vector<int32_t>& values, int min, int max, std::array<int, CategoryCount>& byBar) {
  // An odd number left at the end has no partner and is dropped. A pair out of range leaves the
  // toolbar's present value alone.
  for (size_t i = 0; i + 1 < values.size(); i += 2) {
    const int bar = GetToolbarCategory(values[i]), value = values[i + 1];
    if (bar != NoToolbar && bar != tbHelp && value >= min && value <= max) byBar[bar] = value;
  }
}

}  // namespace

void TToolbarSettings::LoadFrom(TSettingsStorage& storage, std::string_view key) { Parse(storage.ReadBinary(key)); }

void TToolbarSettings::SaveTo(TSettingsStorage& file, std::string_view key) const {
  if (Customised) file.WriteBinary(key, GetBytes());
}

void TToolbarSettings::Parse(std::string_view bytes) {
  // Any bytes at all make the layout a customised one, even if none of the records can be used.
  Customised = !bytes.empty();
  // The step of the loop skips the numbers of the record, so a continue in the body still arrives
  // at the next header.
  for (THeader header; bytes.size() >= sizeof header; bytes.remove_prefix(header.Length)) {
    std::memcpy(&header, bytes.data(), sizeof header);
    bytes.remove_prefix(sizeof header);
    // A record that claims more than is left means the end is cut off. Reading stops, and what was
    // applied before stays.
    if (header.Length > bytes.size()) return;
    if (header.Length % sizeof(int32_t)) continue;
    std::vector<int32_t> values(header.Length / sizeof(int32_t));
    if (header.Length) std::memcpy(values.data(), bytes.data(), header.Length);
    // An empty record says something for the hidden toolbars alone: none is hidden. ApplyRecord
    // may therefore rely on one number or more for the other tags.
    if (header.Length || header.Tag == rtHiddenBars) ApplyRecord(header.Tag, values);
  }
}

void TToolbarSettings::ApplyRecord(int tag, const std::vector<int32_t>& values) {
  const int32_t first = values.empty() ? 0 : values[0];
  // Small settings are judged by their lowest 8 bits: 258 counts as 2.
  const auto byte = static_cast<uint8_t>(first);
  switch (tag) {
    case rtShowContextBars:
      ShowContextBars = first;
      break;
    case rtBrightness:
      // A value out of range gives way to the default of this kind of layout, taken from a fresh
      // object. The button size below is cut down to its maximum instead.
      Brightness = byte <= MaxBrightness ? byte : TToolbarSettings(Kind).Brightness;
      break;
    case rtRows:
      Rows = byte >= 1 && byte <= MaxRows ? byte : TToolbarSettings(Kind).Rows;
      break;
    case rtCompactSpacing:
      CompactSpacing = first;
      break;
    case rtButtonSize:
      ButtonSize = std::min<uint8_t>(byte, MaxButtonSize);
      break;
    case rtHiddenBars:
      // The record replaces the set, including the toolbars that are hidden by default.
      HiddenBars = 0;
      for (const int32_t id : values) {
        if (const int bar = GetToolbarCategory(id); bar != NoToolbar && bar != tbDocuments) HiddenBars |= 1u << bar;
      }
      break;
    case rtShowBarNames:
      ShowBarNames = first;
      break;
    case rtHintStyle:
      if (byte <= hsConciseThenDetailed) HintStyle = static_cast<THintStyle>(byte);
      break;
    case rtPreviews:
      Previews = first;
      break;
    case rtBarWidths:
      return ReadPairs(values, LookPixels(MinBarWidth), MaxBarWidth, BarWidths);
    case rtSideRows:
      return ReadPairs(values, 1, MaxSideRows, SideRows);
    case rtCommandList:
      // The first list for a toolbar wins, and a zero ends it: 2, 57, 58, 0, 9 gives toolbar 1 the
      // commands 57 and 58. A list that is empty after the toolbar's number still counts as the
      // user's own.
      if (const int bar = GetToolbarCategory(first); bar != NoToolbar && !CommandLists[bar])
        CommandLists[bar].emplace(values.begin() + 1, std::find(values.begin() + 1, values.end(), 0));
      break;
    case rtLegacyColour:
      LegacyColour = first & 0xFFFFFF;
      break;
    case rtSideWidth:
      SideWidth = std::max(first, LookPixels(MinBarWidth));
      break;
    case rtComboWidths:
      // The record is used only if it consists of whole triples; with 7 numbers, all of it is
      // ignored.
      for (size_t i = 0; values.size() % 3 == 0 && i < values.size(); i += 3) {
        if (const int bar = GetToolbarCategory(values[i]); bar != NoToolbar)
          ComboWidths.push_back({bar, values[i + 1], values[i + 2]});
      }
      break;
  }
}

std::string TToolbarSettings::GetBytes() const {
  std::string bytes;
  AddRecord(bytes, rtShowContextBars, {ShowContextBars});
  AddRecord(bytes, rtBrightness, {Brightness});
  AddRecord(bytes, rtRows, {Rows});
  AddRecord(bytes, rtCompactSpacing, {CompactSpacing});
  AddRecord(bytes, rtButtonSize, {ButtonSize});
  std::vector<int32_t> values;
  for (int bar = 0; bar < CategoryCount; bar++) {
    if (HiddenBars >> bar & 1) values.push_back(ToolbarStoredId[bar]);
  }
  // Written even when empty, since a missing record would bring back the default, which hides some
  // toolbars in the banded layout.
  AddRecord(bytes, rtHiddenBars, values);
  AddRecord(bytes, rtShowBarNames, {ShowBarNames});
  AddRecord(bytes, rtHintStyle, {HintStyle});
  AddRecord(bytes, rtPreviews, {Previews});
  AddPairs(bytes, rtBarWidths, BarWidths);
  AddPairs(bytes, rtSideRows, SideRows);
  for (int bar = 0; bar < CategoryCount; bar++) {
    if (!CommandLists[bar]) continue;
    values = *CommandLists[bar];
    values.insert(values.begin(), ToolbarStoredId[bar]);
    AddRecord(bytes, rtCommandList, values);
  }
  if (SideWidth > 0) AddRecord(bytes, rtSideWidth, {SideWidth});
  // The vector still holds the last command list, which would otherwise run into the widths.
  values.clear();
  for (const TComboWidth& own : ComboWidths)
    values.insert(values.end(), {ToolbarStoredId[own.Bar], own.Command, own.Width});
  if (!values.empty()) AddRecord(bytes, rtComboWidths, values);
  return bytes;
}
