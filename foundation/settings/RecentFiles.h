// The documents, pictures and folders used last, the latest first.
#pragma once

#include <string_view>

#include "foundation/containers/Strings.h"

class TSettingsStorage;

class TFileList : public TStringList {
 public:
  enum TKind { Files, Folders };
  explicit TFileList(TKind kind) : Kind(kind) { CaseSensitive = true; }

  const TKind Kind;
  bool Locked = false;  // a list of folders that the user has fixed

  void Load(std::string_view section, TSettingsStorage& storage);
  void Save(std::string_view section, TSettingsStorage& file) const;
  void AddToTop(std::u16string_view path);
  void Rename(std::u16string_view path, std::u16string_view newPath);
  // Shortens the list to the length of histories that the options say, or to max. True when something went.
  bool Trim(int max = -1);
  // Folders on a drive that is not there now stay.
  bool DropMissing();
};

extern TFileList DocPathsList, PicPathsList;                      // folders
extern TFileList RecentDocsList, InsertDocsList, InsertPicsList;  // files
bool TrimRecentLists();  // true when the recent documents changed: the menus show them
