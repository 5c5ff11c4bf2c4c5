/*
 * Moves every option record between memory and the settings storage. One description of each
 * record serves both directions: a table is made for reading or for writing, and the same calls
 * name the values and their limits. ExchangeOptions walks through the sections in order, and
 * values go to whichever section was opened last, so moving a call can move a value to another
 * section. Reading ends with Complete, which mends combinations that single limits can't express.
 * Many records are globals, so only part of what is exchanged comes from the options passed in.
 */
#include "foundation/settings/OptionsFile.h"

#include <algorithm>
#include <cstring>

#include "foundation/core/DocFormats.h"
#include "foundation/core/System.h"
#include "foundation/core/UnnamedBits.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/BoardPanes.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/SettingsTable.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "platform/System.h"

// An option with such a bit would be on for everybody.
static_assert(HoldsNoNamedBit<gfUnassigned>() && HoldsNoNamedBit<scUnassigned>() && HoldsNoNamedBit<lfUnassigned>());

namespace {

// Finds what a pointer to a member can't: an element of an array, a field of a field.
#define INNER(Record, path) \
  [](Record & record) -> auto& { return record.path; }

// --- Texts of several lines in one value

std::string Join(const std::vector<std::u16string>& lines) {
  std::string text;
  // The first line is told by its address, not its text, so a later line with equal text still
  // gets its separator.
  for (const std::u16string& line : lines) text += (&line == &lines[0] ? "" : "||") + WideToUtf8(line);
  return text;
}

// The reverse of Join. "a||b" gives two lines and "||b" an empty one and "b", but an empty text
// gives none, and an empty line at the very end is lost. A line can't contain "||" itself, as it
// would come back as two.
std::vector<std::u16string> Split(std::string_view text) {
  std::vector<std::u16string> lines;
  while (!text.empty()) {
    const size_t end = std::min(text.find("||"), text.size());
    lines.push_back(Utf8ToWide(text.substr(0, end)));
    text.remove_prefix(std::min(end + 2, text.size()));
  }
  return lines;
}

// --- Values with a form of their own

template <typename Record, typename Field>
void Format(TSettingsTable<Record>& t, std::string_view name, Field field) {
  // std::invoke takes a pointer to a member as well as an INNER lambda, and both yield a reference
  // to the field itself.
  auto& format = std::invoke(field, t.Value);
  if (t.Writing) {
    if (t.ShouldWrite(format == dfRTF)) t.Storage.WriteString(name, DocFormats[format].ShortName);
    return;
  }
  // RTF stays when the stored name is unknown, or belongs to a format that can't be a default.
  format = dfRTF;
  const std::string stored = t.Storage.ReadString(name);
  for (int i = 0; i < DocFormatCount; ++i)
    if (stored == DocFormats[i].ShortName && DocFormats[i].CanBeDefault) format = static_cast<TDocFormat>(i);
}

void FontSizes(TSettingsTable<TGeneralOptions>& t) {
  std::vector<int32_t>& sizes = t.Value.FontSizes;
  if (t.Writing) {
    // The sizes are stored as raw four-byte integers, one after another, and only when the list
    // differs from the default.
    if (sizes != t.Default.FontSizes)
      t.Storage.WriteBinary("FontSizes", {reinterpret_cast<const char*>(sizes.data()), sizes.size() * 4});
    return;
  }
  const std::string bytes = t.Storage.ReadBinary("FontSizes");
  // An incomplete number at the end is dropped: 10 bytes give 2 sizes, and 8 bytes are copied.
  sizes.resize(bytes.size() / 4);
  std::memcpy(sizes.data(), bytes.data(), sizes.size() * 4);
  // In half-points, so 1 to 1000 points remain.
  std::erase_if(sizes, [](int32_t size) { return size < 2 || size > 2000; });
  std::sort(sizes.begin(), sizes.end());
  // std::unique removes only equal neighbours, so the list must be sorted by now.
  sizes.erase(std::unique(sizes.begin(), sizes.end()), sizes.end());
  // A missing value and one with no usable size both end here, so the list isn't left empty by bad
  // data.
  if (sizes.empty()) sizes = t.Default.FontSizes;
}

// Pairs of a message's number and its answer.
void MessageAnswers(TSettingsTable<TLastChoices>& t) {
  auto& answers = t.Value.OptMsgAnswers;
  std::string pairs;
  if (t.Writing) {
    // Answers of 0 are left out. Answer 1 to message 3 becomes the two bytes 3 and 1.
    for (size_t i = 0; i < answers.size(); ++i)
      if (answers[i]) pairs += {static_cast<char>(i), static_cast<char>(answers[i])};
    if (!pairs.empty()) t.Storage.WriteBinary("OptMsg", pairs);
    return;
  }
  // Messages that the stored pairs don't mention must end up with 0, whatever the record held
  // before.
  answers.fill(0);
  pairs = t.Storage.ReadBinary("OptMsg");
  // An odd length means that the pairs can't be relied on, so none is taken.
  if (pairs.size() % 2) return;
  // The cast to uint8_t comes before the comparison because char may be signed: number 200 would
  // otherwise turn negative. Numbers beyond the array are passed over.
  for (size_t i = 0; i < pairs.size(); i += 2)
    if (const auto message = static_cast<uint8_t>(pairs[i]); message < answers.size())
      answers[message] = static_cast<uint8_t>(pairs[i + 1]);
}

void DropCaps(TSettingsTable<TLastChoices>& t) {
  auto& props = t.Value.DropCapProps;
  if (t.Writing) {
    if (props != t.Default.DropCapProps)
      t.Storage.WriteBinary("DropCapProps", {reinterpret_cast<const char*>(props.data()), props.size()});
    return;
  }
  const std::string bytes = t.Storage.ReadBinary("DropCapProps");
  props = t.Default.DropCapProps;
  // The bytes are taken whole or not at all. A value of another length leaves the defaults set
  // just above.
  if (bytes.size() == props.size()) std::copy(bytes.begin(), bytes.end(), props.begin());
}

// --- Section "General"

// Old versions kept what comes first here in the section "Internal".
void GeneralFirst(TSettingsTable<TGeneralOptions>& t) {
  using R = TGeneralOptions;
  // The default of this value is the current day, worked out anew at each run. Left out of the
  // file, it would seem to move on with the calendar.
  t.Always().Int("LastChkForUpd", &R::LastChkForUpd);
  t.Always().Bits("Flags", &R::Flags);
  t.Bits("FlagsDOn", &R::FlagsDOn);
  t.Bits("FlagsDOff", &R::FlagsDOff);
}

void Describe(TSettingsTable<TLastChoices>& t) {
  using R = TLastChoices;
  t.Packed("ODlgData", TPackedByte{&R::FileDlgPreview, 0, 3}, TPackedByte{&R::FileDlgPreviewAlt, 0, 3},
           TPackedByte{&R::FileDlgWidth, 0, 95}, TPackedByte{&R::FileDlgHeight, 0, 95});
  t.Text("FavSubfolder", &R::FavSubfolder);
  Format(t.Always(), "SaveSelAsFmt", &R::SaveSelAsFmt);
  t.Packed("OSDlgData", TPackedByte{&R::OpenDocFilter, 1, 9}, TPackedByte{&R::OpenPicFilter, 1, 8},
           TPackedByte{&R::SavePicFilter, 1, 6}, TPackedByte{&R::PicNumberDigits, 1, 10});
  t.Text("SavePicTmplt", &R::SavePicTmplt);
  t.Text("DocTemplate", &R::DocTemplate);
  t.Path("ImportStylesFile", &R::ImportStylesFile);
  t.Packed("CBCats", TPackedByte{INNER(R, CBCats[0]), 0, 255}, TPackedByte{INNER(R, CBCats[1]), 0, 255});
  t.Text("InsSymbol_Font", &R::InsSymbol_Font);
  t.Int("InsSymbol_Char", &R::InsSymbol_Char, 32, 0xFFFF);
  t.Int("FntScale", &R::FntScale, 1, 1000);
  t.Int("HiliteCol", &R::HiliteCol);
  t.Int("FontCol", &R::FontCol);
  t.Text("INDEX_Instr", &R::INDEX_Instr);
  t.Int("hlpwnd_x1", INNER(R, HelpWindow.left));
  t.Int("hlpwnd_y1", INNER(R, HelpWindow.top));
  t.Int("hlpwnd_x2", INNER(R, HelpWindow.right));
  t.Int("hlpwnd_y2", INNER(R, HelpWindow.bottom));
  t.Bool("hlpwnd_max", &R::HelpWindowMaximized);
  t.Int("DefBulList_Fr", &R::DefBulList, 0);
  t.Int("DefNumList_Fr", &R::DefNumList, 0);
  t.Int("DefOutlList_Fr", &R::DefOutlList, 0);
  t.Path("LastBulPic", &R::LastBulPic);
  // Stored as a yes or no, though the field holds 1 or 2. Only 2 is written, as true; without a
  // stored value the field becomes 1.
  if (t.Writing) {
    if (t.Value.NoteKind == 2) t.Storage.WriteBool("NoteKind", true);
  } else {
    t.Value.NoteKind = t.Storage.ReadBool("NoteKind", false) ? 2 : 1;
  }
  t.Text("Ftn_CustomMarkFont", &R::Ftn_CustomMarkFont);
  t.Int("Ftn_CustMarkSymb", &R::Ftn_CustMarkSymb, 32, 0xFFFF);
  t.Int("SideBySide_Zoom", &R::SideBySide_Zoom, 10, 500);
  t.Int("SideBySide_ZoomKind", &R::SideBySide_ZoomKind, 0, 4);
  t.Int("NavObjType", &R::NavObjType, 0, 10);
  t.Packed("TblData", TPackedByte{&R::InsTableCols, 1, 63}, TPackedByte{&R::SplitCellCols, 1, 63},
           TPackedByte{&R::SplitCellRows, 1, 63});
  t.Int("InsTableRows", &R::InsTableRows, 1, 16384);
  t.Int("TableToText_CellSep", &R::TableToText_CellSep, 0, 255);
  t.Packed("InsPgNum", TPackedByte{INNER(R, InsPgNum[0]), 0, 1}, TPackedByte{INNER(R, InsPgNum[1]), 0, 4},
           TPackedByte{INNER(R, InsPgNum[2]), 0, 1});
  t.Int("WritingTarget", &R::WritingTarget, 10, 1000000);
  t.Int("WritingTargetType", &R::WritingTargetType, 0, 2);
  t.Text("TOC", &R::TocField);
  t.Text("TocTempl", &R::TocTempl);
  t.Text("HRProps", &R::HRProps);
  DropCaps(t);
  t.Text("DropCapFont", &R::DropCapFont);
  t.LongText("SavedSearches", &R::SavedSearches);
}

void GeneralRest(TSettingsTable<TGeneralOptions>& t) {
  using R = TGeneralOptions;
  // -1 is let through for "not chosen yet"; Complete replaces it with what the system's locale
  // says.
  t.Always().Int("Measurements", &R::Measurements, -1, 4);
  t.Int("Histories", &R::Histories, 0, 30);
  FontSizes(t);
  t.Always().Text("UsrName", &R::UsrName);
  t.Bits("SCFlags", &R::SCFlags, 0, 0xFFFF);
  t.Int("TxtRender", &R::TxtRender, 0, 4);
  t.Int("KAccels", &R::KAccels, 0, 2);
}

// --- The other records

void Describe(TSettingsTable<TDefDocTemplates>& t) {
  using R = TDefDocTemplates;
  // The template names below go by position in the array, so their order must match that of the
  // Templates field.
  Format(t, "DefDocFmt", &R::DefDocFmt);
  t.Text("Template_RTF", INNER(R, Templates[0]));
  t.Text("Template_DOC", INNER(R, Templates[1]));
  t.Text("Template_DOCX", INNER(R, Templates[2]));
  t.Text("Template_COD", INNER(R, Templates[3]));
  t.Text("Template_TXT", INNER(R, Templates[4]));
}

void Describe(TSettingsTable<TEnvelopeOptions>& t) {
  using R = TEnvelopeOptions;
  t.Path("LastAddrBook", &R::LastAddrBook);
  t.Text("LastAddr", &R::LastAddr);
  t.Text("CSVNames", &R::CSVNames);
  t.Text("CSVTemplate", &R::CSVTemplate);
  t.Text("RetAddr", &R::RetAddr);
  t.Int("Width", &R::Width, 1440, 31680);
  t.Int("Height", &R::Height, 1440, 31680);
  t.Int("DA_Left", &R::DA_Left, 0, 8000);
  t.Int("DA_Top", &R::DA_Top, 4000, 8000);
  t.Int("RA_Left", &R::RA_Left, 0, 8000);
  t.Int("RA_Top", &R::RA_Top, 0, 2000);
  t.Packed("Flags", TPackedByte{INNER(R, Unassigned[0]), 0, 1}, TPackedByte{INNER(R, Unassigned[1]), 0, 5},
           TPackedByte{&R::ShowReturnAddress, 0, 1});
  t.Text("AddrFont", &R::AddrFont);
}

void Describe(TSettingsTable<TPreviewOptions>& t) {
  t.Int("Zoom", &TPreviewOptions::Zoom, 10, 500);
  t.Int("ZoomKind", &TPreviewOptions::ZoomKind, 0, 4);
}

void Describe(TSettingsTable<TViewControls>& t) {
  using R = TViewControls;
  t.Packed("Ctrls", TPackedByte{&R::HorizontalRuler, 0, 1}, TPackedByte{&R::VerticalRuler, 0, 1},
           TPackedByte{&R::ScrollBars, 0, 3}, TPackedByte{&R::StatusBar, 0, 1});
}

// Turns a pane's code in the file into the pane's number in the program. An unknown code gives
// pane 0, so the result can be used as an index into Panes.
int PaneFromStoredCode(int code) {
  const auto* const pane = std::ranges::find(Panes, code, &TPaneFacts::StoredCode);
  return pane == std::end(Panes) ? 0 : pane->Id;
}
template <typename Field>
void PaneSet(TSettingsTable<TViewOptions>& t, std::string_view name, Field field) {
  // Translates a set of panes bit by bit, as the bits in the file go by stored code and those in
  // memory by pane number. If pane 2 had code 5, its bit 4 in memory would be 32 in the file, and
  // reading would turn it back. The loop looks at PaneCount bits both ways, so a stored code has
  // to be below PaneCount to be found again.
  uint16_t& panes = t.Value.*field;
  const auto stored = static_cast<uint32_t>(t.Writing ? panes : t.Storage.ReadInt(name));
  uint32_t result = 0;
  for (int i = 0; i < PaneCount; ++i)
    if (stored >> i & 1) result |= 1u << (t.Writing ? Panes[i].StoredCode : PaneFromStoredCode(i));
  if (t.Writing)
    t.Storage.WriteInt(name, result);
  else
    panes = static_cast<uint16_t>(result);
}

void Describe(TSettingsTable<TFindReplaceOptions>& t) {
  t.Int("Size", &TFindReplaceOptions::Size, 0, 1);
  t.Bits("FindTextFlags", &TFindReplaceOptions::FindTextFlags, 0, 255);
}

// Takes the screen as well, since two of the limits depend on it. For that reason ExchangeOptions
// calls it directly and not through its section helper.
void Describe(TSettingsTable<TViewOptions>& t, SIZE screen) {
  using R = TViewOptions;
  t.Always().Bits("Flags", &R::Flags);
  t.Int("FldShading", &R::FldShading, 0, 2);
  t.Packed("Toolbars", TPackedByte{&R::ToolbarsShown, 0, 2}, TPackedByte{&R::ClassicToolbars, 0, 1},
           TPackedByte{&R::ToolbarsSide, 0, 2});
  t.Packed("DocBar", TPackedByte{&R::DocBarShown, 0, 1}, TPackedByte{&R::DocBarPlace, 0, 4},
           TPackedByte{&R::DocBarRows, 1, 5});
  // A third of the screen at most, so 640 on one 1920 wide. The inner maximum keeps the upper
  // limit from falling below the lower one on a tiny or unknown screen.
  t.Int("DocBarWidth", &R::DocBarWidth, 60, std::max<int>(screen.cx / 3, 60));
  t.Always().Bits("SBarPanels3", &R::SBarPanels3);
  t.Packed("ControlBoard", TPackedByte{&R::ControlBoardShown, 0, 1}, TPackedByte{&R::BoardMode, 0, 2});
  if (t.Writing) {
    // Two 16-bit widths share one number, the first in the low half: 10 and 20 make 10 + 20 *
    // 65536 = 1310730. Two zeros are not written.
    if (const int widths = t.Value.BoardExtraWidths[0] | t.Value.BoardExtraWidths[1] << 16)
      t.Storage.WriteInt("CB_cx", widths);
    // Packed like the widths, but written even when both panes are 0, since it holds stored codes
    // and not pane numbers.
    t.Storage.WriteInt("CBTab",
                       Panes[t.Value.CurrentPanes[0]].StoredCode | Panes[t.Value.CurrentPanes[1]].StoredCode << 16);
  } else {
    const int widths = t.Storage.ReadInt("CB_cx"), panes = t.Storage.ReadInt("CBTab");
    // Takes the low half first, then the high one; the multiplication binds tighter than the
    // shift. The mask also removes the sign bits that a shift of a negative number brings in.
    for (int i = 0; i < 2; ++i) {
      t.Value.BoardExtraWidths[i] = static_cast<uint16_t>(widths >> 16 * i);
      t.Value.CurrentPanes[i] = static_cast<uint8_t>(PaneFromStoredCode(panes >> 16 * i & 0xFFFF));
    }
  }
  PaneSet(t, "DisCBTabs", &R::DisabledPanes);
  PaneSet(t, "CBTabs2", &R::SecondBoardPanes);
  t.Int("DocMapLvls", &R::DocMapLvls, 0, 8);
  t.Int("LstManType", &R::LstManType, 0, 3);
  t.Bits("FS_GUI", &R::FS_GUI, 0, 255);
  t.Int("DefZoom", &R::DefZoom, -4, 500);
  t.Bits("Spotlight", &R::Spotlight, 0, 0xFFFF);
  t.Int("SpotlightH", &R::SpotlightH, 0, screen.cy);
}

// Wide screens show more from the start.
TViewOptions ViewDefaults(SIZE screen, bool firstRun) {
  TViewOptions view;
  // Panels are added to the record's own defaults, not put in their place, and a screen 1400 wide
  // gets both groups.
  if (screen.cx >= 1200) view.SBarPanels3 |= PanelBits(pnLine, pnTyping, pnWords);
  if (screen.cx >= 1400) view.SBarPanels3 |= PanelBits(pnWritingTime, pnWritingSpeed);
  // The proportion is counted in whole tenths, so the split starts at 1.5: 1920 by 1080 gives 17
  // and splits, 1280 by 1024 gives 12 and doesn't. The test for a height above 0 comes first to
  // avoid a division by zero.
  if (firstRun && screen.cy > 0 && screen.cx * 10 / screen.cy > 14) view.Flags |= voSplitVertically;
  return view;
}

void Describe(TSettingsTable<TEditOptions>& t) {
  using R = TEditOptions;
  t.Always().Bits("Flags", &R::Flags);
  t.Int("HLinkULine", INNER(R, HLinkFormat[cpUnderline]));
  t.Int("HLinkColor", INNER(R, HLinkFormat[cpColor]));
  t.Int("WordCompletion_SuggAddedLength", &R::WordCompletion_SuggAddedLength, 1, 20);
  t.Packed("CaretFlags", TPackedByte{INNER(R, Caret.Flags), 0, 255}, TPackedByte{INNER(R, Caret.InsertWidth), 0, 20},
           TPackedByte{INNER(R, Caret.OverwriteWidth), 0, 20}, TPackedByte{INNER(R, Caret.IndicatorSize), 0, 9});
  t.Int("CaretCol", INNER(R, Caret.InsertColor));
  t.Int("CaretOvrCol", INNER(R, Caret.OverwriteColor));
  t.Int("CaretIndCol", INNER(R, Caret.IndicatorColor));
  t.Int("ColH", &R::ColH, 0, 2);
  t.Int("MargBellArea", &R::MargBellArea, 0, 15840);
}

void Describe(TSettingsTable<TLoadSaveOptions>& t) {
  using R = TLoadSaveOptions;
  t.Always().Bits("Flags", &R::Flags);
  t.Int("Backup_MaxFiles", &R::Backup_MaxFiles, 0, 9);
  t.Int("Backup_MinDiff", &R::Backup_MinDiff, 0, 16);
  t.Int("Backup_AutoRemoveAfter", &R::Backup_AutoRemoveAfter, 1, 3650);
  t.Int("AutoSave", &R::AutoSave, 0, 120);
  t.Int("ReuseEncPass", &R::ReuseEncPass, 0, 3);
  t.Int("EbookMargUnit", &R::EbookMargUnit, 0, 5);
  t.Text("EbookMargL", INNER(R, EbookMarg[0]));
  t.Text("EbookMargR", INNER(R, EbookMarg[1]));
  t.Text("EbookMargT", INNER(R, EbookMarg[2]));
  t.Text("EbookMargB", INNER(R, EbookMarg[3]));
  t.Int("EbookFntSave", &R::EbookFntSave, 0, 2);
  t.Text("EbookFntEmbedEx", &R::EbookFntEmbedEx);
  t.Always().Text("kindlegen_cmdline", &R::kindlegen_cmdline);
  t.Path("Ebook_LastSavedDoc", &R::Ebook_LastSavedDoc);
  t.Text("BatConv_DestFmt", &R::BatConv_DestFmt);
  t.Int("TxtEncoding", &R::TxtEncoding, -1, 11);
  t.Int("TxtLineEnd", &R::TxtLineEnd, 0, 3);
}

void Describe(TSettingsTable<TReloadOptions>& t) {
  t.Text("DocsToReload", &TReloadOptions::DocsToReload);
  t.Text("ReloadDoc_ToActivate", &TReloadOptions::ReloadDoc_ToActivate);
  t.Text("DocWndPlacement", &TReloadOptions::DocWndPlacement);
}

void Describe(TSettingsTable<TPrintOptions>& t) {
  t.Always().Bits("Flags", &TPrintOptions::Flags, 0, 255);
  t.Text("PrnDuplexInfoEx", &TPrintOptions::DuplexInfo);
  // Only the lower limit is kept here. Complete sees to the multiple of 4 and the upper limit.
  t.Int("BookletSize", &TPrintOptions::BookletSize, 4);
}

void Describe(TSettingsTable<TSaveAsWebOptions>& t) {
  t.Bool("SepFldr", &TSaveAsWebOptions::SepFldr);
  t.Int("BkClr", &TSaveAsWebOptions::BkClr);
  t.Path("BkImg", &TSaveAsWebOptions::BkImg);
}

void Describe(TSettingsTable<TClipLibraryOptions>& t) {
  using R = TClipLibraryOptions;
  t.Always().Bits("Flags", &R::Flags, 0, 255);
  t.Path("RecentClip", &R::RecentClip);
  t.Text("AddTextClip_RecentFolder", &R::AddTextClip_RecentFolder);
  t.Text("AddGraphicClip_RecentFolder", &R::AddGraphicClip_RecentFolder);
}

// --- The whole file

constexpr const char* DefaultFonts = "Arial||Calibri||Times New Roman||Verdana";
// Written just as Join would write it, because List compares the joined items with this text to
// see whether anything was changed.
constexpr const char* DefaultFileExts =
    "avi||bmp||cod||css||dat||dll||doc||docx||emf||exe||gif||htm||html||ini||jpeg||jpg||js||lnk||log||mp3||mpeg||mpg||"
    "pdf||php||png||rtf||tmp||txt||wav||wmf||wmv||wri||xls||xml||zip";

// A list of texts in one value.
void List(TSettingsStorage& file, bool writing, std::string_view name, std::vector<std::u16string>& items,
          std::string_view defaultValue = {}) {
  // Reads the items, or takes the default list when there is no stored value.
  if (!writing) {
    items = Split(file.ReadString(name, defaultValue));
    return;
  }
  // A list that the user has emptied differs from a default that isn't empty, so it is written as
  // an empty text and doesn't bring the default back.
  if (const std::string text = Join(items); text != defaultValue) file.WriteString(name, text);
  file.Share(name, shLines, defaultValue);
}

// Stores a list as a count and numbered entries: two searches give FindCount = 2 with the texts in
// F0 and F1.
void History(TSettingsStorage& file, bool writing, const std::string& name, char letter,
             std::vector<std::u16string>& items) {
  if (writing) {
    file.ShareList({&letter, 1}, 0, name);
    if (!items.empty()) file.WriteInt(name, static_cast<int>(items.size()));
    for (size_t i = 0; i < items.size(); ++i) file.WriteText(letter + std::to_string(i), items[i]);
    return;
  }
  items.clear();
  // The limit keeps a damaged count from causing a long run of lookups. Empty or missing entries
  // are skipped, so fewer items than the count may result.
  const int count = file.ReadIntRange(name, 0, 0, 30);
  for (int i = 0; i < count; ++i)
    if (std::u16string item = file.ReadText(letter + std::to_string(i)); !item.empty())
      items.push_back(std::move(item));
}

// The last folders of the file dialogs. What is the usual place, or on a drive that may be gone, is not kept.
void Folders(TSettingsStorage& file, bool writing) {
  std::vector<std::u16string> folders;
  if (!writing) {
    List(file, false, "Paths", folders);
    for (std::u16string& folder : folders) folder = DecodeStoredPath(folder);
    LastFolders = std::move(folders);
    return;
  }
  // The position in the list is the folder's slot, and that has to survive the storing.
  for (size_t slot = 0; slot < LastFolders.size(); ++slot) {
    const std::u16string& folder = LastFolders[slot];
    const bool keep =
        folder != GetDefaultDocFolder(static_cast<TFolderSlot>(slot)) && (PortableMode || !IsOnRemovableDrive(folder));
    // A folder that isn't kept leaves an empty place, so that those after it keep their slots.
    // Only empty places at the end are cut: an empty one, then D:, then an empty one are stored as
    // "||D:".
    folders.push_back(keep ? EncodeStoredPath(folder) : std::u16string());
  }
  while (!folders.empty() && folders.back().empty()) folders.pop_back();
  if (!folders.empty()) file.WriteString("Paths", Join(folders));
}

void RecentLists(TSettingsStorage& file, bool writing, bool old, uint32_t flags) {
  struct {
    // References, so that Load and Save work on the program's own lists and not on copies.
    TFileList& List;
    const char *Section, *OldSection;
  } const lists[] = {{DocPathsList, "DocPaths", "OpenDoc_Files"},
                     {PicPathsList, "PicPaths", "InsertPicture_Folders"},
                     {RecentDocsList, "RecentDocs", "RecentDocs"},
                     {InsertDocsList, "InsertDocs", "InsertDoc_Files"},
                     {InsertPicsList, "InsertPics", "InsertPicture_Files"}};
  // The flags for forgetting matter only in writing: a list to be forgotten is simply not saved.
  // Reading takes in whatever is there.
  for (const auto& [list, section, oldSection] : lists) {
    if (!writing)
      list.Load(old ? oldSection : section, file);
    else if (!(flags & (list.Kind == TFileList::Files ? goForgetRecentDocs : goForgetRecentFolders)))
      list.Save(section, file);
  }
}

// Reads or writes every record, section by section.
void ExchangeOptions(TSettingsStorage& file, TGlobalDynamicOptions& options, SIZE screen, bool writing) {
  // Only reading has to know the old layout; writing uses the present one.
  const bool old = !writing && file.HasOldLayout();
  // Opens the section before anything is described, and lets the record's type choose the
  // Describe. The defaults are those of a fresh record unless the caller gives others.
  const auto section = [&]<typename Record>(std::string_view name, Record& record, const Record& defaults = {}) {
    file.OpenSection(name);
    TSettingsTable<Record> table(file, record, writing, defaults);
    Describe(table);
  };

  TGeneralOptions& general = options.General;
  TSettingsTable<TGeneralOptions> table(file, general, writing);
  // These two defaults can't stand in the record because they depend on the day and the user. They
  // have to be set before GeneralFirst uses the table.
  table.Default.LastChkForUpd = DateToDayNumber(GetLocalTime());
  table.Default.UsrName = GetLoginName();
  file.OpenSection(old ? "Internal" : "General");
  GeneralFirst(table);
  // This table is used again for MessageAnswers below, after the change of section. In an old file
  // its values are thus spread over "Internal" and "General"; in a new one they are all in
  // "General".
  TSettingsTable<TLastChoices> choices(file, options.Last, writing);
  Describe(choices);
  List(file, writing, "BFR", FindReplaceOptions.Batches);
  file.OpenSection("General");
  GeneralRest(table);
  MessageAnswers(choices);
  // Written only if there is a font manager. Reading is left to ReadFavoriteFonts.
  if (writing && FontManager) List(file, true, "FavFonts", FontManager->Favorites, DefaultFonts);

  section("DefDocTemplates", options.DefDocTemplates);
  section(old ? "Internal\\Envelopes" : "Envelopes", EnvelopeOptions);
  // These values are fields of the whole set of options, not of a record of their own, so they are
  // described here.
  file.OpenSection("NewDocParams");
  TSettingsTable<TGlobalDynamicOptions> newDocs(file, options, writing);
  newDocs.Bool("Maximize", &TGlobalDynamicOptions::NewDocMaximized);
  newDocs.Bool("AtStart", &TGlobalDynamicOptions::NewDocAtStart);
  newDocs.Bool("ClipNotesShown", &TGlobalDynamicOptions::ClipNotesShown);
  newDocs.Always().Int("NewDoc_Index", &TGlobalDynamicOptions::NewDocIndex, 1, 99);
  newDocs.Int("ViewMode", &TGlobalDynamicOptions::ViewMode, 0, 2);
  newDocs.Int("ViewModeTXT", &TGlobalDynamicOptions::ViewModeTXT, 0, 2);
  section("Preview", PreviewOptions);
  section("Preview", PreviewControls, DefaultPreviewControls);
  // Stored for the preview alone. The Describe for view controls leaves it out because that also
  // serves the normal window.
  TSettingsTable<TViewControls>(file, PreviewControls, writing, DefaultPreviewControls)
      .Int("MouseMode", &TViewControls::MouseMode, mtNone, mtFormatPick);

  section(old ? "Internal\\FindReplace" : "FindReplace", FindReplaceOptions);
  // With the flag set, searches are no longer written, but those still in a file are read.
  if (!writing || !(general.FlagsDOff & goForgetSearches)) {
    History(file, writing, "FindCount", 'F', FindReplaceOptions.Find);
    History(file, writing, "ReplaceCount", 'R', FindReplaceOptions.Replace);
  }

  file.OpenSection("View");
  // The first-run defaults need RunCount, which ReadOptions has read beforehand. They count only
  // in reading; the view flags are written each time, so the choice made at the first run lasts.
  TSettingsTable<TViewOptions> view(file, options.View, writing,
                                    ViewDefaults(screen, !writing && general.RunCount == 0));
  Describe(view, screen);
  // Old files keep the board's mode under a name of its own. This comes after Describe, which
  // would otherwise overwrite it, and while "View" is still open.
  if (old) options.View.BoardMode = static_cast<uint8_t>(file.ReadIntRange("CBAlign", 0, 0, 2));
  section("View", NormalControls);
  section("Edit", options.Edit);
  section("LoadSave", options.LoadSave);
  // Depends on the flags exchanged in the line above, so the two can't change places.
  if (options.LoadSave.Flags & lfReopenDocs) section("LoadSave", ReloadOptions);
  // "LoadSave" is still the open section, for the folders as well as for the backup folder below.
  Folders(file, writing);
  const std::u16string usualBackups = GetAppFolder(UserFolder) + u"Sauvegardes/";
  if (writing) {
    // The usual folder is left out, so it is worked out afresh wherever the file is read.
    if (BackupFolder != usualBackups) file.WritePath("BackupFolder", BackupFolder);
  } else {
    BackupFolder = file.ReadPath("BackupFolder");
    // A stick carries its backups with it, and leaves none on other people's machines.
    if (BackupFolder.empty() || (PortableMode && !IsOnRemovableDrive(BackupFolder))) BackupFolder = usualBackups;
  }
  RecentLists(file, writing, old, general.FlagsDOff);
  section("Print", PrintOptions);
  file.OpenSection("Autocorrect");
  TSettingsTable<TAutocorrectGeneralOptions> autocorrect(file, AutocorrectOptions, writing);
  autocorrect.Always().Bits("Flags", &TAutocorrectGeneralOptions::Flags, 0, 0xFFFF);
  List(file, writing, "FileExts", AutocorrectOptions.FileExts, DefaultFileExts);
  section("SaveAsWeb", SaveAsWebOptions);
  section("ClipLib", ClipLibraryOptions);
}

// What is stored but makes no sense, or must be worked out on this machine.
void Complete(TGlobalDynamicOptions& options, const TSettingsStorage& storage) {
  TGeneralOptions& general = options.General;
  // Runs after all sections are read, since some of these values depend on several fields.
  general.Flags |= gfWasLoaded;
  general.SCFlags |= scUnassigned;
  // The locale answers "0" for the metric system.
  if (general.Measurements < 0) general.Measurements = GetLocaleInfoW(UserLocale, LOCALE_IMEASURE) == u"0" ? 0 : 1;
  // Untitled documents are numbered from 1 again in each run unless the user wants the count to go
  // on.
  if (!(general.Flags & gfKeepNewDocIndex)) options.NewDocIndex = 1;
  std::sort(FindReplaceOptions.Batches.begin(), FindReplaceOptions.Batches.end());

  TViewOptions& view = options.View;
  if (storage.Version() < 40307000) view.SBarPanels3 |= PanelBits(pnColorMode);  // which was new then
  // Within the stored limits, but too small to be of use. 0 takes their place, while the negative
  // values stay.
  if (view.DefZoom >= 1 && view.DefZoom <= 9) view.DefZoom = 0;
  if (view.SpotlightH >= 1 && view.SpotlightH <= 15) view.SpotlightH = 0;
  // Has to follow the reading of the board's mode, including the one from an old file, since the
  // mode decides whether the second board's panes are kept.
  view.NormalizePanes();

  if (options.LoadSave.kindlegen_cmdline.empty())
    options.LoadSave.kindlegen_cmdline = TLoadSaveOptions().kindlegen_cmdline;
  // Rounded down to a multiple of 4 and held to 64: 30 becomes 28, and 100 becomes 64. The default
  // is left as it is.
  if (int32_t& pages = PrintOptions.BookletSize; pages != TPrintOptions().BookletSize)
    pages = std::min(pages / 4 * 4, 64);
}

}  // namespace

// Gives the record its extensions from the start, also when no settings are read.
TAutocorrectGeneralOptions::TAutocorrectGeneralOptions() : FileExts(Split(DefaultFileExts)) {}

void ReadOptions(TSettingsStorage& storage, TGlobalDynamicOptions& options, SIZE screen) {
  // RunCount is in none of the descriptions. It is read first because the view's defaults depend
  // on it, and in the section where the file's layout keeps it.
  storage.OpenSection(storage.HasOldLayout() ? "Internal" : "General");
  options.General.RunCount = storage.ReadInt("RunCount");
  ExchangeOptions(storage, options, screen, false);
  Complete(options, storage);
}

// Reads the session whether or not the option to reopen documents is on, and leaves the global
// ReloadOptions alone.
TReloadOptions ReadSession(TSettingsStorage& storage) {
  TReloadOptions session;
  TSettingsTable<TReloadOptions> table(storage, session, false);
  storage.OpenSection("LoadSave");
  Describe(table);
  return session;
}

void WriteSession(TSettingsStorage& file, TReloadOptions session) {
  file.OpenSection("LoadSave");
  // The table leaves out values equal to their defaults. Without the removal, an old value would
  // stay in the file when the new one is empty.
  for (const char* name : {"DocsToReload", "ReloadDoc_ToActivate", "DocWndPlacement"}) file.Remove(name);
  TSettingsTable<TReloadOptions> table(file, session, true);
  Describe(table);
}

// The font manager must exist by now. Old files keep the list under another name and as a long
// string.
void ReadFavoriteFonts(TSettingsStorage& storage) {
  storage.OpenSection("General");
  FontManager->Favorites = Split(storage.HasOldLayout() ? storage.ReadLongString("FontHistory", DefaultFonts)
                                                        : storage.ReadString("FavFonts", DefaultFonts));
}

void WriteOptions(TSettingsStorage& file, const TGlobalDynamicOptions& options, SIZE screen) {
  // The exchange takes a record it could also read into, so a constant one has to be copied. The
  // records outside this set are written from the globals, whichever options are passed.
  TGlobalDynamicOptions copy = options;
  ExchangeOptions(file, copy, screen, true);
}
