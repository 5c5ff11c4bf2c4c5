/*
 * Owns the settings file for the length of a run: finds and parses it once, fills the options from
 * it, and composes a complete new file at each save. Load comes first, then Begin, which keeps
 * what this run would have written at its start. Save compares the file on disk with the text last
 * known; if another instance has changed it, the differences are merged against that starting
 * point. The rest serves the folders of the dialogs and the main window's place, which is stored
 * separately for each screen size.
 */
#include "foundation/settings/OptionsHolder.h"

#include <algorithm>

#include "foundation/core/Host.h"
#include "foundation/core/StartStop.h"
#include "foundation/core/System.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/files/WritingTurn.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/OptionsFile.h"
#include "foundation/settings/OverusedWords.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "platform/Files.h"
#include "platform/SafeFiles.h"
#include "platform/System.h"

namespace {

std::unique_ptr<TOptionsHolder> Holder;

// The order in which sections stand in the file.
constexpr const char* Sections[] = {
    "General",     "DefDocTemplates", "Envelopes",   "MainWnd",   "NewDocParams", "Preview",    "FindReplace", "View",
    "Edit",        "LoadSave",        "DocPaths",    "PicPaths",  "RecentDocs",   "InsertDocs", "InsertPics",  "Print",
    "LangHistory", "ColorScheme",     "Autocorrect", "SaveAsWeb", "ClipLib",      "DateTime"};

// Written at the start and at the end, so that a file that was cut off can be told from one of an old version.
constexpr const char *HasEnd = "HasEnd", *EndSection = "End";

std::string ReadSettingsFile() {
  const std::u16string path = GetSettingsFilePath();
  // A missing file counts as an empty one, so the comparisons in Save and Write need no case for
  // it.
  return GetFileInfo(path).Exists ? LoadFileBytes(path) : "";
}

}  // namespace

std::vector<std::u16string> LastFolders;

void InitSettings() { Holder = std::make_unique<TOptionsHolder>(); }
void DoneSettings() { Holder.reset(); }
TOptionsHolder& GetOptionsHolder() { return *Holder; }

std::u16string GetSettingsFilePath() {
  const std::u16string name = GetCmdSwitchValue(swSettingsFileName, u"Veltrano.ini");
  // A name with a slash is taken as a path of its own; a bare name goes into the program's
  // settings folder.
  if (name.find(u'/') != name.npos) return name;
  return (PortableMode ? GetAppFolder(UserFolder) : GetUserFolder(TUserFolder::Config) + u"/veltrano/") + name;
}

TSettingsStorage& TOptionsHolder::GetStorage() {
  // The file is parsed at the first call only. Later calls get the same storage, even when it
  // stayed empty because loading is switched off or there is no file.
  if (storage_) return *storage_;
  storage_ = std::make_unique<TSettingsStorage>();
  if (HasCmdSwitch(swDontLoadSettings)) return *storage_;
  const std::u16string path = GetSettingsFilePath();
  // The exact text is kept too; Save uses it to see whether somebody else has written since.
  if (GetFileInfo(path).Exists)
    storage_->Parse(known_ = ReadSettingsFile());
  else if (HasCmdSwitch(swSettingsFileName))
    Host().ShowMessageBox("Impossible d'ouvrir le fichier \"" + WideToUtf8(path) + "\".", bkError, bbOk);
  return *storage_;
}

void TOptionsHolder::Load(SIZE screen) {
  screen_ = screen;
  TSettingsStorage& storage = GetStorage();
  ReadOptions(storage, GlobalOptions, screen_);
  LoadDocInfo(storage);
  LoadColorOptions(storage);
  DateTimeFormats.Load(storage);
  OverusedWords.Load(storage);
  // Comes last because it uses the colour modes and the options read above.
  ApplyOptions();
}

void TOptionsHolder::Begin() {
  if (HasCmdSwitch(swDontLoadSettings)) return;  // what it writes takes the place of all that was there
  // Parsed from composed text, not from the file, so that later differences come from changes and
  // not from another way of writing the same values.
  begun_.emplace().Parse(Compose(GlobalOptions).GetText());
}

void TOptionsHolder::Save() {
  if (HasCmdSwitch(swDontSaveSettings)) return;
  CreateFolderPath(ExtractFilePath(GetSettingsFilePath()));
  // Held until the method returns, so that the reading, merging and writing below make up one
  // turn.
  const TWritingTurn turn;
  const std::string stored = ReadSettingsFile();
  // Nobody else has written, or there is no starting point to compare with: this run's settings
  // can replace the file as they are.
  if (!begun_ || stored == known_) {
    Write(Compose(GlobalOptions));
    // What was just written becomes the new starting point for the next save.
    if (begun_) begun_.emplace().Parse(known_);
    return;
  }
  TSettingsStorage now;
  now.Parse(stored);
  // Must come before Compose, which puts the document information into the new file.
  TakeDocInfoFromOthers(*begun_, now);
  TSettingsStorage file = Compose(GlobalOptions);
  file.TakeFromOthers(*begun_, now);
  if (LoadSaveOptions.Flags & lfReopenDocs) WriteSession(file, ReloadOptions);  // the others' documents are in it
  const std::string known = known_;
  Write(file);
  known_ = known;  // next time, too, there is something of others in the file
}

// It tells what the user has searched, and where he lives. The new file gets the permissions of the old one.
void TOptionsHolder::Write(const TSettingsStorage& file) {
  // The mark at the start is added because the comparison is with the file's raw bytes.
  known_ = AddUtf8Bom(file.GetText());
  if (known_ == ReadSettingsFile()) return;
  const std::u16string path = GetSettingsFilePath();
  // A new file is created empty first, so that it is already private when the contents arrive.
  if (!GetFileInfo(path).Exists) SaveFileBytes(path, "");
  MakePrivate(path);
  file.SaveToFile(path);
}

// Leaves known_ and begun_ alone, so a copy written elsewhere has no effect on the next Save.
void TOptionsHolder::WriteTo(const TGlobalDynamicOptions& options, std::u16string_view fileName) {
  Compose(options).SaveToFile(fileName);
}

TSettingsStorage TOptionsHolder::Compose(const TGlobalDynamicOptions& options) {
  TSettingsStorage file;
  // Opening each section once in advance fixes their order, whatever order the writers below use.
  for (const char* section : Sections) file.OpenSection(section);
  file.OpenSection("General");
  file.WriteInt("LastRunVer", CurrentVersion);
  // One more than was read, while the options keep their number. Several saves in one run
  // therefore count as one run.
  file.WriteInt("RunCount", options.General.RunCount + 1);
  file.WriteBool(HasEnd, true);
  for (const TWriter& writer : writers_) {
    // Opened again for each writer, as the one before may have gone to another section.
    file.OpenSection("General");
    writer(file);
  }
  WriteOptions(file, options, screen_);
  SaveDocInfo(file);
  GetLangManager().SaveHistory(file);
  SaveColorOptions(file);
  DateTimeFormats.Save(file);
  OverusedWords.Save(file);
  // Opened after all others, so that this mark is the first thing missing if the end is cut off.
  file.OpenSection(EndSection);
  file.WriteBool(HasEnd, true);
  return file;
}

// Only a file with the first mark and without the last is incomplete; one with neither is of an
// old version and passes. The storage is taken by value because opening a section changes it.
bool IsWhole(TSettingsStorage settings) {
  settings.OpenSection("General");
  const bool hadEnd = settings.ReadBool(HasEnd, false);
  settings.OpenSection(EndSection);
  return !hadEnd || settings.ReadBool(HasEnd, false);
}

void ApplyOptions() {
  SetApostrophesSeparate((GeneralOptions.FlagsDOff & goApostrophesSeparate) != 0);
  // Options can be applied before there is a font manager.
  if (FontManager) FontManager->SetTextRendering(static_cast<TTextRendering>(GeneralOptions.TxtRender));
  SelectColorMode(ColorModes().Current);
}

void RememberFolder(TFolderSlot slot, std::u16string_view folder) {
  if (slot == NoFolderSlot) return;
  // Slots in between become empty texts, which GetLastFolder returns as "nothing remembered": slot
  // 3 in an empty list makes four entries.
  if (slot >= std::ssize(LastFolders)) LastFolders.resize(slot + 1);
  LastFolders[slot] = folder;
}

std::u16string GetLastFolder(TFolderSlot slot) {
  return slot != NoFolderSlot && slot < std::ssize(LastFolders) ? LastFolders[slot] : std::u16string();
}

std::u16string GetDefaultDocFolder(TFolderSlot slot) {
  if (slot == GeneralFolderSlot) return GetAppFolder(UserFolder);
  if (slot == PictureFolderSlot) return GetUserFolder(TUserFolder::Pictures) + u"/";
  return PortableMode ? GetAppFolder(UserFolder) + u"Documents/" : GetUserFolder(TUserFolder::Documents) + u"/";
}

std::u16string GetDefaultTableTemplatePath() { return GetAppFolder(UserFolder) + u"Tableau par défaut.rtf"; }

bool CheckLocationAllowed(std::u16string_view folder) {
  const std::u16string path = RemoveTrailingSlash(folder);
  if (path != u"/" && path != GetDriveInfo(folder).Root) return true;
  Host().ShowMessageBox("Cet emplacement n'est pas autorisé.", bkInformation, bbOk);
  return false;
}

// --- The main window's place

namespace {

// Makes names such as "x_1920x1080", so each screen size has its own place for the window.
std::string ScreenSuffix(SIZE screen) { return "_" + std::to_string(screen.cx) + "x" + std::to_string(screen.cy); }

// Rectangles that only touch at an edge don't meet.
bool Meets(const RECT& a, const RECT& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

}  // namespace

TMainWindowPlacement ReadMainWindowPlacement(SIZE screen, const std::vector<RECT>& monitors) {
  TSettingsStorage& storage = GetOptionsHolder().GetStorage();
  storage.OpenSection("MainWnd");
  int state = storage.ReadIntRange("State", 0, 2, 2);
  if (HasCmdSwitch(swMaximized)) state = 2;
  // A stored 1 is opened as 0, and the switch for a restored window wins over the one for a
  // maximized window.
  if (state == 1 || HasCmdSwitch(swRestored)) state = 0;

  const std::string suffix = ScreenSuffix(screen);
  // The usual place leaves a sixth free on each side: on 1920 by 1080 it runs from 320, 180 to
  // 1600, 900.
  const int x = screen.cx / 6, y = screen.cy / 6;
  const RECT usual{x, y, 5 * x, 5 * y};
  RECT bounds{storage.ReadInt("x" + suffix, x), storage.ReadInt("y" + suffix, y), 0, 0};
  // The upper limit is raised to 370 on smaller screens so that it isn't below the lower one.
  bounds.right = bounds.left + storage.ReadIntRange("cx" + suffix, 370, 4 * x, std::max<int>(screen.cx, 370));
  bounds.bottom = bounds.top + storage.ReadIntRange("cy" + suffix, 370, 4 * y, std::max<int>(screen.cy, 370));
  // A window counts as visible only if its part more than 100 pixels from the edges meets a
  // monitor; a mere strip would be hard to take hold of. As the size is at least 370, this inner
  // part can't vanish.
  const RECT inner{bounds.left + 100, bounds.top + 100, bounds.right - 100, bounds.bottom - 100};
  const bool visible = std::any_of(monitors.begin(), monitors.end(), [&](const RECT& m) { return Meets(m, inner); });
  return {visible ? bounds : usual, state};
}

void WriteMainWindowPlacement(TSettingsStorage& file, SIZE screen, const TMainWindowPlacement& placement) {
  file.OpenSection("MainWnd");
  // 2 is what reading assumes without a value, so it needn't be written.
  if (placement.State != 2) file.WriteInt("State", placement.State);
  const std::string suffix = ScreenSuffix(screen);
  const RECT& bounds = placement.Bounds;
  file.WriteInt("x" + suffix, bounds.left);
  file.WriteInt("y" + suffix, bounds.top);
  // Size and not corner, because reading limits the size separately from the position.
  file.WriteInt("cx" + suffix, bounds.right - bounds.left);
  file.WriteInt("cy" + suffix, bounds.bottom - bounds.top);
}
