/*
 * Keeps lists of paths, latest first, and stores each as numbered values in the section that the
 * caller names. AddToTop moves a path to the front and then trims, so the oldest, at the end, fall
 * out first. Locked stops adding and trimming, but not Rename.
 */
#include "foundation/settings/RecentFiles.h"

#include "foundation/files/Environment.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/Settings.h"
#include "platform/Files.h"

TFileList DocPathsList(TFileList::Folders), PicPathsList(TFileList::Folders);
TFileList RecentDocsList(TFileList::Files), InsertDocsList(TFileList::Files), InsertPicsList(TFileList::Files);

void TFileList::Load(std::string_view section, TSettingsStorage& storage) {
  Clear();
  storage.OpenSection(section);
  if (storage.HasOldLayout()) {
    // The old layout names the values by letters: a count of 3 reads "A", "B" and "C".
    const int count = storage.ReadIntRange("Count", 0, 0, 30);
    for (int i = 0; i < count; ++i)
      if (const std::u16string path = storage.ReadPath(std::string(1, static_cast<char>('A' + i))); !path.empty())
        AddW(path);
  } else {
    for (int i = 1; storage.Has(std::to_string(i)); ++i) {
      if (const std::u16string path = storage.ReadPath(std::to_string(i)); !path.empty()) AddW(path);
    }
  }
  Locked = Kind == Folders && storage.ReadBool("Locked", false);
}

void TFileList::Save(std::string_view section, TSettingsStorage& file) const {
  file.OpenSection(section);
  file.ShareList("", 1);
  int number = 0;
  // Only written paths are numbered: when the second of three is empty, the third becomes "2".
  // Load stops at the first missing number, so a gap would cut the list short.
  for (int i = 0; i < Count(); ++i)
    if (!(*this)[i].empty()) file.WritePath(std::to_string(++number), (*this)[i]);
  if (Locked) file.WriteBool("Locked", true);
}

void TFileList::Rename(std::u16string_view path, std::u16string_view newPath) {
  // When the new path is listed already, the old entry goes, so that the path doesn't stand there
  // twice.
  if (IndexOfW(newPath) >= 0)
    RemoveW(path);
  else if (const int index = IndexOfW(path); index >= 0)
    PutW(index, newPath);
}

void TFileList::AddToTop(std::u16string_view path) {
  if (Locked) return;
  const std::u16string added(path);  // it may lie in this very list
  RemoveW(added);
  InsertW(0, added);
  Trim();
}

bool TFileList::Trim(int max) {
  if (Locked) return false;
  // Missing entries go before the count is checked, so they don't push out ones that exist.
  bool changed = (GeneralOptions.FlagsDOff & goDropMissingFiles) && DropMissing();
  if (max < 0) max = GeneralOptions.Histories;
  if (Count() > max) {
    SetCount(max);
    changed = true;
  }
  return changed;
}

bool TFileList::DropMissing() {
  const int before = Count();
  // Backwards, because Delete shifts the entries behind i.
  for (int i = before - 1; i >= 0; --i) {
    const std::u16string& path = (*this)[i];
    const TFileInfo info = GetFileInfo(path);
    if (info.Exists && info.Folder == (Kind == Folders)) continue;
    if (Kind == Folders && IsOnRemovableDrive(path)) continue;
    Delete(i);
  }
  return Count() != before;
}

bool TrimRecentLists() {
  for (TFileList* list : {&DocPathsList, &PicPathsList, &InsertDocsList, &InsertPicsList}) list->Trim();
  return RecentDocsList.Trim();
}
