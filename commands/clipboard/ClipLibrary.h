// The clip library: a tree of folders whose files ("inserts") the user puts into documents. This is its image in
// memory, read again when it may have changed. The control board shows it; typing completes the names of its files.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/files/ClipFolder.h"

class TDoc;

// Folders at the top of the library whose clips are shown in a way of their own.
inline constexpr std::u16string_view ImagesFolder = u"Images", SymbolsFolder = u"Symboles", TablesFolder = u"Tableaux";

struct TClipFile {
  std::u16string Name;
  int64_t Modified = 0, Size = 0;
  bool operator==(const TClipFile&) const = default;
};

struct TClipLibFolder {
  std::u16string Name, Path;  // the path ends with "/"
  TClipLibFolder* Parent = nullptr;
  std::vector<std::unique_ptr<TClipLibFolder>> Folders;  // sorted, like the files
  std::vector<TClipFile> Files;
};

class TClipLibrary {
 public:
  enum TChange { Unchanged, FilesChanged, FoldersChanged };
  TChange Rescan();  // the folders in memory stay the same objects unless FoldersChanged

  TClipLibFolder& GetRoot();   // scans first when ClipLibraryChanged is set
  int Version = 0;             // grows with every change that a scan finds
  std::u16string ShownFolder;  // by the control board; empty while it shows none

 private:
  std::unique_ptr<TClipLibFolder> root_;
};
TClipLibrary& ClipLibrary();

TClipLibFolder* FindClipFolder(TClipLibFolder& within, std::u16string_view path);
bool IsInClipFolder(std::u16string_view path, std::u16string_view topFolder);
std::u16string GetClipName(std::u16string_view path);  // as it is shown: without folder and extension
std::u16string GetTableClipsFolder();                  // gets the program's own tables when it is first needed

// The paths of those whose names begin with the prefix, in any case.
enum TClipSearch { csClipFolders, csAllClips, csClipsOfShownFolder };
std::vector<std::u16string> CollectClips(std::u16string_view prefix, TClipSearch search);

// Inserts a clip at the caret, as one action. It blends in with the text round it, unless it is to keep its format.
// False when it can't be read.
bool PlaceInsert(TDoc& doc, const std::u16string& path, bool keepFormat = false);
