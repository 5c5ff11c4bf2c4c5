/*
 * Keeps a tree of the clip library's folders and files in memory, searches it by prefix and
 * inserts clips into documents. GetRoot rescans when the tree is missing, reported as changed or
 * belongs to another path; Rescan then compares the new tree with the old one and replaces only
 * what differs. Folder paths end in a slash, and the searches by path rely on this.
 */
#include "commands/clipboard/ClipLibrary.h"

#include <deque>
#include <set>

#include "formats/Document.h"
#include "formats/paste/Copy.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

namespace {

bool ComesBefore(const std::u16string& a, const std::u16string& b) {
  const int order = CompareTextW(a, b);
  // Names that differ but count as equal for CompareTextW still get a fixed order, so a new scan
  // of the same files yields the same list.
  return order ? order < 0 : a < b;
}

// Files are in the order of the names that are shown, which lack the extensions.
bool FileComesBefore(const TClipFile& a, const TClipFile& b) {
  const std::u16string first = GetClipName(a.Name), second = GetClipName(b.Name);
  // A picture and a text named Logo are both shown as Logo, so the full names with their
  // extensions decide.
  return first == second ? ComesBefore(a.Name, b.Name) : ComesBefore(first, second);
}

// Links to folders are followed last, and only where they lead to something new: not into the tree, nor round it.
class TScan {
 public:
  std::unique_ptr<TClipLibFolder> Run(const std::u16string& path) {
    // Marks each folder on the way down as seen: for /a/b/ these are /, /a/ and /a/b/. A link that
    // leads back up to one of them is then refused.
    for (size_t end = path.find(u'/'); end != path.npos; end = path.find(u'/', end + 1)) IsNew(path.substr(0, end + 1));
    auto root = std::make_unique<TClipLibFolder>(TClipLibFolder{ExtractFileName(RemoveTrailingSlash(path)), path});
    Read(*root);
    // AddFolder can append more links while it runs. The front entry is removed only afterwards,
    // because its name is passed by reference, and a deque keeps references valid when it grows at
    // the end.
    for (; !links_.empty(); links_.pop_front()) AddFolder(*links_.front().first, links_.front().second);
    return root;
  }

 private:
  // Records the folder as well as testing it, so a second call for the same one returns false.
  // Device and node identify it whatever path leads there.
  bool IsNew(const std::u16string& folder) {
    const TFileInfo info = GetFileInfo(folder);
    return seen_.emplace(info.Device, info.Node).second;
  }

  void AddFolder(TClipLibFolder& parent, const std::u16string& name) {
    auto folder = std::make_unique<TClipLibFolder>(TClipLibFolder{name, parent.Path + name + u'/', &parent});
    if (!IsNew(folder->Path)) return;
    Read(*folder);
    // Inserted in sorted position, since links arrive after their siblings. The folders live on
    // the heap, so pointers to them survive when the vector moves its elements.
    const auto place = std::ranges::upper_bound(parent.Folders, name, ComesBefore, &TClipLibFolder::Name);
    parent.Folders.insert(place, std::move(folder));
  }

  void Read(TClipLibFolder& folder) {
    for (const TFolderEntry& entry : ListFolder(folder.Path)) {
      const TFileInfo info = GetFileInfo(folder.Path + entry.Name);
      // Names with a leading dot are passed over, among them the unfinished folder of
      // GetTableClipsFolder, and so are links that lead nowhere.
      if (entry.Name.starts_with(u'.') || !info.Exists) continue;
      if (!info.Folder) {
        folder.Files.push_back({entry.Name, info.Modified, info.Size});
      } else if (entry.Link) {
        links_.emplace_back(&folder, entry.Name);
      } else {
        AddFolder(folder, entry.Name);
      }
    }
    std::ranges::sort(folder.Files, FileComesBefore);
  }

  std::set<std::pair<uint64_t, uint64_t>> seen_;
  std::deque<std::pair<TClipLibFolder*, std::u16string>> links_;
};

bool HasSameFolders(const TClipLibFolder& a, const TClipLibFolder& b) {
  return a.Path == b.Path &&
         std::ranges::equal(a.Folders, b.Folders, [](auto& x, auto& y) { return HasSameFolders(*x, *y); });
}

// True when they were others.
bool TakeFiles(TClipLibFolder& folder, TClipLibFolder& scanned) {
  // Compared before the move, which gives up the scanned list. Both trees must have passed
  // HasSameFolders, because subfolders are paired by index.
  bool changed = folder.Files != scanned.Files;
  folder.Files = std::move(scanned.Files);
  // With |= the call is made even if a change was already found, so no subfolder keeps its old
  // files.
  for (size_t i = 0; i < folder.Folders.size(); i++) changed |= TakeFiles(*folder.Folders[i], *scanned.Folders[i]);
  return changed;
}

void Collect(const TClipLibFolder& folder, std::u16string_view prefix, TClipSearch search,
             std::vector<std::u16string>& paths) {
  // An empty prefix fits each name; a name shorter than the prefix is compared whole and does not
  // fit.
  const auto begins = [&](std::u16string_view name) { return !CompareTextW(name.substr(0, prefix.size()), prefix); };
  if (search == csClipFolders) {
    // The root has no parent and is not offered as a result.
    if (folder.Parent && begins(folder.Name)) paths.push_back(folder.Path);
  } else {
    for (const TClipFile& file : folder.Files) {
      if (begins(GetClipName(file.Name))) paths.push_back(folder.Path + file.Name);
    }
  }
  if (search == csClipsOfShownFolder) return;
  for (const auto& inner : folder.Folders) Collect(*inner, prefix, search, paths);
}

}  // namespace

TClipLibrary& ClipLibrary() {
  static TClipLibrary library;
  return library;
}

TClipLibrary::TChange TClipLibrary::Rescan() {
  // Cleared before the scan, so a change reported while it runs leads to another scan.
  ClipLibraryChanged = false;
  CreateDirectoryW(ClipLibraryFolder().append(ImagesFolder));
  GetTableClipsFolder();
  std::unique_ptr<TClipLibFolder> scanned = TScan().Run(ClipLibraryFolder());
  const TChange change = !root_ || !HasSameFolders(*root_, *scanned) ? FoldersChanged
                         : TakeFiles(*root_, *scanned)               ? FilesChanged
                                                                     : Unchanged;
  // If only files changed, the old tree stays and has taken over the new lists, so pointers to its
  // folders remain valid. Other folders mean a new tree, and earlier pointers must not be used any
  // more.
  if (change == FoldersChanged) root_ = std::move(scanned);
  Version += change != Unchanged;
  return change;
}

TClipLibFolder& TClipLibrary::GetRoot() {
  if (ClipLibraryChanged || !root_ || root_->Path != ClipLibraryFolder()) Rescan();
  return *root_;
}

TClipLibFolder* FindClipFolder(TClipLibFolder& within, std::u16string_view path) {
  if (within.Path == path) return &within;
  for (const auto& inner : within.Folders) {
    // The closing slash keeps a/b/ from matching a/bc/, so at most one subfolder fits and its
    // answer is final.
    if (path.starts_with(inner->Path)) return FindClipFolder(*inner, path);
  }
  return nullptr;
}

bool IsInClipFolder(std::u16string_view path, std::u16string_view topFolder) {
  const std::u16string root = ClipLibraryFolder();
  // The top folder's name ends at the first slash after the root; a file directly in the root has
  // none and belongs to no top folder.
  const size_t end = path.find(u'/', root.size());
  return path.starts_with(root) && end != path.npos &&
         !CompareTextW(path.substr(root.size(), end - root.size()), topFolder);
}

std::u16string GetClipName(std::u16string_view path) { return ChangeFileExt(ExtractFileName(path), u""); }

// From then on the folder is the user's: it appears whole, or, on a full disk, another time.
std::u16string GetTableClipsFolder() {
  const std::u16string folder = ClipLibraryFolder().append(TablesFolder) + u'/';
  const std::u16string unfinished = ClipLibraryFolder().append(u".").append(TablesFolder) + u'/';
  // The path is returned even if the folder could not be made, so callers cannot take its
  // existence for granted.
  if (FolderExists(folder) || HasCmdSwitch(swDontSaveSettings) || !CreateDirectoryW(unfinished)) return folder;
  try {
    for (const std::string_view resource : ListResources("tables")) {
      std::u16string name = Utf8ToWide(resource);
      name[0] = UpCaseCharW(name[0]);
      SaveFileBytes(unfinished + name + u".rtf", FindResource("tables", resource));
    }
    RenameFile(RemoveTrailingSlash(unfinished), RemoveTrailingSlash(folder));
  } catch (const EAbort&) {
    // A failed attempt is removed as a whole, and as the final folder is still missing, the next
    // call tries again.
    DeleteFolderTree(unfinished);
  }
  return folder;
}

std::vector<std::u16string> CollectClips(std::u16string_view prefix, TClipSearch search) {
  TClipLibFolder* folder = &ClipLibrary().GetRoot();
  if (search == csClipsOfShownFolder) {
    const std::u16string& shown = ClipLibrary().ShownFolder;
    // As long as no folder is shown, that of the most recent clip is searched; if it is not in the
    // tree, the result is empty.
    folder = FindClipFolder(*folder, shown.empty() ? ExtractFilePath(ClipLibraryOptions.RecentClip) : shown);
  }
  std::vector<std::u16string> paths;
  if (folder) Collect(*folder, prefix, search, paths);
  return paths;
}

bool PlaceInsert(TDoc& doc, const std::u16string& path, bool keepFormat) {
  if (GetFileInfo(path).Size <= 0) return false;  // a pipe would never end
  if (IsPictureFile(path)) return Paste(doc, {.Source = TPasteData::Picture, .Data = LoadFileBytes(path)});
  // The wish to keep the format comes before the rule for the symbols folder, where only the font
  // is kept.
  const TPreparedItem kind = keepFormat ? piKeepFormat : IsInClipFolder(path, SymbolsFolder) ? piKeepFont : piBlend;
  return Paste(doc, {.Source = TPasteData::File, .Text = path, .Prepared = kind});
}
