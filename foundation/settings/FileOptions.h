// How files are opened and saved, and where the user's own ones lie. See Options.h.
#pragma once

#include <array>
#include <cstdint>
#include <string>

enum TLoadSaveFlag : uint32_t {  // LoadSave.Flags
  lfCompactRTF = 0x1,
  lfSuggestFileName = 0x2,
  lfAskProperties = 0x4,
  lfKeepCaret = 0x8,
  lfBackups = 0x10,
  lfBackupFolders = 0x20,  // one for each document
  lfReopenDocs = 0x40,
  lfOpenLinkedDocs = 0x100,  // in the program itself
  lfDownloadPictures = 0x200,
  lfRemoveOldBackups = 0x4000,
  lfConfirmTextImport = 0x1000000,  // also where the encoding is certain
  lfBinaryPictures = 0x2000000,     // in compact RTF
  lfEbookMargins = 0x4000000,
  lfEbookContinuousNotes = 0x8000000,
  lfEbookNoteBraces = 0x10000000,
};
constexpr TLoadSaveFlag lfUnassigned{0x1880};  // set in everybody's settings: a new option takes other bits

struct TLoadSaveOptions {
  uint32_t Flags = lfCompactRTF | lfSuggestFileName | lfBackups | lfBackupFolders | lfDownloadPictures |
                   lfRemoveOldBackups | lfUnassigned;
  int32_t Backup_MaxFiles = 5;
  int32_t Backup_MinDiff = 2;            // index of the interval
  int32_t Backup_AutoRemoveAfter = 120;  // days
  int32_t AutoSave = 3;                  // minutes, 0 never
  uint8_t ReuseEncPass = 0;
  uint8_t EbookMargUnit = 2;
  std::array<std::string, 4> EbookMarg{"0.5", "0.5", "0.5", "0.5"};  // left, right, top, bottom
  uint8_t EbookFntSave = 1;
  std::u16string EbookFntEmbedEx;
  std::string kindlegen_cmdline = "\"%1\"";  // words for the converter, which starts without a shell
  std::u16string Ebook_LastSavedDoc;
  std::string BatConv_DestFmt;
  int32_t TxtEncoding = -1;  // -1 asks
  uint8_t TxtLineEnd = 0;
};

// The documents that were open at the end of the last run, kept by the list of documents.
struct TReloadOptions {
  std::u16string DocsToReload;  // stored paths separated by ";"
  std::u16string ReloadDoc_ToActivate;
  std::string DocWndPlacement;
};

extern TLoadSaveOptions& LoadSaveOptions;
extern TReloadOptions ReloadOptions;

// Folders, with a "/" at the end. The last three always lie in the user's folder.
extern std::u16string BackupFolder;  // "Sauvegardes" in the user's folder unless chosen otherwise
std::u16string FavoritesFolder();
std::u16string AddressBookFolder();
std::u16string ClipLibraryFolder();
