// Loads the user's options from the settings file into their records (Options.h) and writes them back. Made by
// InitSettings (StartStop.h) before anything asks for settings.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/settings/Settings.h"
#include "platform/Nls.h"
#include "platform/Types.h"

struct TGlobalDynamicOptions;

class TOptionsHolder {
 public:
  // The settings as they were at the start, for whoever keeps values of their own. Only read it: writing is done below.
  TSettingsStorage& GetStorage();

  // Everything, once, at the start. The screen's size, in pixels at 96 to the inch, decides some defaults.
  void Load(SIZE screen);
  // Call it when everybody has loaded what he keeps, and the user has changed nothing yet: another run may write the
  // file before this one does, and then each has changed only what differs from now.
  void Begin();
  // At the end and in long pauses, unless the command line forbids it. EAbort when the file cannot be written; the old
  // one is whole then.
  void Save();
  void WriteTo(const TGlobalDynamicOptions& options, std::u16string_view fileName);

  // Higher rooms keep their own values in the same file. Each adds a writer, which first brings the option records up
  // to date with what it shows, then opens its sections and writes; "General" is open when it is called.
  using TWriter = std::function<void(TSettingsStorage& file)>;
  void AddWriter(TWriter writer) { writers_.push_back(std::move(writer)); }

 private:
  TSettingsStorage Compose(const TGlobalDynamicOptions& options);
  void Write(const TSettingsStorage& file);

  std::unique_ptr<TSettingsStorage> storage_;
  std::string known_;                      // the file as this run has read or written it
  std::optional<TSettingsStorage> begun_;  // what it would have written then
  std::vector<TWriter> writers_;
  SIZE screen_{1024, 768};
};

TOptionsHolder& GetOptionsHolder();

// Hands the options in force to what works by them in the foundation: the separators of words, the rendering of texts,
// the colours. Load does it; call it after the user has changed options.
void ApplyOptions();

bool IsWhole(TSettingsStorage settings);  // false for a file that was cut off

// "Veltrano.ini" among the user's settings, or what the command line names.
std::u16string GetSettingsFilePath();

// Each kind of file dialog begins where it was last. The numbers are places in the settings file's list.
enum TFolderSlot : int8_t {
  NoFolderSlot = -1,  // not remembered
  GeneralFolderSlot = 0,
  DocumentFolderSlot = 2,
  WebPageFolderSlot,
  EbookFolderSlot,
  PictureFolderSlot,
};
extern std::vector<std::u16string> LastFolders;
void RememberFolder(TFolderSlot slot, std::u16string_view folder);
std::u16string GetLastFolder(TFolderSlot slot);  // empty when there is none
std::u16string GetDefaultDocFolder(TFolderSlot slot);

std::u16string GetDefaultTableTemplatePath();  // the document that new tables are copied from
// False, after telling the user, for the top of a drive: the program's data need a folder of their own.
bool CheckLocationAllowed(std::u16string_view folder);

// The main window's place, kept for each size of the screen. What would lie outside every monitor is put back in the
// middle of the screen.
struct TMainWindowPlacement {
  RECT Bounds;
  int State;  // 0 normal, 2 maximized
};
TMainWindowPlacement ReadMainWindowPlacement(SIZE screen, const std::vector<RECT>& monitors);
void WriteMainWindowPlacement(TSettingsStorage& file, SIZE screen, const TMainWindowPlacement& placement);
