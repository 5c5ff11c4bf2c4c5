// Toolbar layouts as the settings keep them.
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/settings/Settings.h"
#include "platform/Resources.h"
#include "tests/commands/CommandWindow.h"
#include "ui/BarCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ValueCommandIds.h"

namespace {

using ToolbarSettingsTest = CommandTest;

// A record is a tag and the length of its contents in bytes, 16 bits each, then values of 32 bits.
// Record(20, {7}) has 8 bytes and the length 4. With extraBytes the length still matches the
// contents, but they are no longer whole values.
std::string Record(uint16_t tag, const std::vector<int32_t>& values, int extraBytes = 0) {
  const uint16_t header[] = {tag, static_cast<uint16_t>(values.size() * 4 + extraBytes)};
  std::string bytes(reinterpret_cast<const char*>(header), sizeof header);
  for (const int32_t& value : values) bytes.append(reinterpret_cast<const char*>(&value), 4);
  return bytes + std::string(extraBytes, '\1');
}

// Parsing starts from the usual layout of the kind, so whatever the bytes do not change keeps its
// usual value.
TToolbarSettings Parsed(const std::string& bytes, TToolbarSettings::TKind kind = TToolbarSettings::Banded) {
  TToolbarSettings layout(kind);
  layout.Parse(bytes);
  return layout;
}

}  // namespace

TEST_F(ToolbarSettingsTest, OnlyACustomisedLayoutIsKeptAndItComesBackWhole) {
  TToolbarManager manager;
  TToolbarSettings& layout = manager.BandedLayout;
  layout.Customised = true;
  layout.Rows = 5;
  layout.HintStyle = hsConciseThenDetailed;
  layout.BarWidths[13] = 300;
  layout.SideRows[21] = 4;
  layout.SideWidth = 222;
  layout.CommandLists[8] = {cmBold, cmBarSeparator, cmSetFont};
  // A list that is there but empty, unlike no list at all: the bar must come back without buttons,
  // not with its usual ones.
  layout.CommandLists[0].emplace();
  layout.SetComboWidth(8, cmSetFont, 99);
  EXPECT_NE(layout.GetBytes().find(Record(40, {8, 9, 10})), std::string::npos);
  // The bytes call bar 13 number 28, so the index of a bar must not be taken for its stored
  // number.
  EXPECT_NE(layout.GetBytes().find(Record(70, {28, 300})), std::string::npos);

  TSettingsStorage written, read;
  written.OpenSection("General");
  written.WriteInt("LastRunVer", CurrentVersion);
  manager.Save(written);
  EXPECT_FALSE(written.Has("ToolbarsClassic"));
  // Through the text, so that the written form of the settings is tested along with the layout.
  read.Parse(written.GetText());
  TToolbarManager next;
  next.Load(read);
  EXPECT_EQ(next.BandedLayout.GetBytes(), layout.GetBytes());
  EXPECT_TRUE(next.BandedLayout.GetCommandList(0).empty());
  EXPECT_EQ(next.BandedLayout.GetComboWidth(8, cmSetFont), 99);
  EXPECT_NE(next.BandedLayout.GetComboWidth(2, cmSetFont), 99);
  EXPECT_FALSE(next.ClassicLayout.Customised);
}

TEST_F(ToolbarSettingsTest, RecordsThatMakeNoSenseChangeNothing) {
  const std::string usual = Parsed("").GetBytes();
  // Each case must leave the usual bytes as they were. The one cut off promises 8 bytes of
  // contents but has 5 after its header, and even its first value, which is complete, must not
  // count.
  const std::pair<const char*, std::string> cases[] = {
      {"too many rows", Record(20, {7})},
      {"no rows", Record(20, {0})},
      {"no value", Record(30, {})},
      {"half a value", Record(30, {}, 2)},
      {"unknown style of hints", Record(60, {3})},
      {"too narrow, the help bar, no bar", Record(70, {1, 20, 26, 100, 99, 100, -1, 100})},
      {"absurd sizes", Record(70, {1, INT32_MAX}) + Record(75, {1, INT32_MAX, 2, 0})},
      {"commands of no bar", Record(80, {255, 100})},
      {"half a width of a box", Record(110, {3, cmSetFont, 80, 3}, 2) + Record(110, {3, cmSetFont, 80, 3})},
      {"hidden: the document bar and no bar", Record(40, {8, 9, 10, 27, 77})},
      {"unknown record", Record(999, {1, 2})},
      {"cut off", Record(20, {1, 1}).substr(0, 9)},
  };
  for (const auto& [name, bytes] : cases) EXPECT_EQ(Parsed(bytes).GetBytes(), usual) << name;

  EXPECT_EQ(Parsed(Record(20, {7}), TToolbarSettings::Classic).Rows, 2);
  // Records in a row: an unknown one is passed over and those behind it still count. For bar 0
  // only 180 is left; neither the 100 behind the zero nor the 280 of the second list gets in. The
  // last byte is too short for a header.
  const TToolbarSettings layout = Parsed(Record(999, {1}) + Record(35, {5}) + Record(10, {0}) + Record(40, {}) +
                                         Record(80, {1, 180, 0, 100}) + Record(80, {1, 280}) + "\x14");
  EXPECT_EQ(layout.ButtonSize, 2);
  EXPECT_EQ(layout.Brightness, 0);
  // An empty record hides no bar, whereas without the record some are hidden by default.
  EXPECT_EQ(layout.HiddenBars, 0u);
  EXPECT_EQ(layout.GetCommandList(0), std::vector{180});
}

TEST_F(ToolbarSettingsTest, EveryCommandThatABarMayHoldHasAPicture) {
  for (int bar = 0; bar < CategoryCount; bar++) {
    for (const int command : GetCategoryCommands(bar)) {
      const std::vector<uint32_t>& pixels = LoadIconPicture(std::to_string(command), 24).Pixels;
      // The top byte of a pixel is its opacity. More than 8 of the 576 pixels must show something,
      // so an empty picture fails.
      EXPECT_GT(std::ranges::count_if(pixels, [](uint32_t pixel) { return pixel >> 24; }), 8) << command;
    }
  }
}
