// Files, their names and their sizes.
#include "foundation/files/Files.h"

#include <algorithm>
#include <cstdio>

#include "foundation/settings/GeneralOptions.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/Nls.h"
#include "platform/System.h"

// A missing file and a folder give -1, which keeps them apart from an empty file with 0.
int64_t GetFileSizeByName(std::u16string_view path) {
  const TFileInfo info = GetFileInfo(path);
  return info.Exists && !info.Folder ? info.Size : -1;
}

bool FilesEqual(std::u16string_view a, std::u16string_view b) {
  const int64_t size = GetFileSizeByName(a);
  // Contents are loaded only when the sizes agree. Two missing files are not equal; two empty ones
  // are.
  return size >= 0 && size == GetFileSizeByName(b) && LoadFileBytes(a) == LoadFileBytes(b);
}

std::u16string FormatSizeText(int64_t bytes) {
  constexpr int64_t kilo = 1024, mega = 1024 * 1024;
  // Half a unit is added first, so the division rounds to the nearest whole number; for a unit of
  // 1 it adds nothing.
  const auto rounded = [&](int64_t unit) { return Utf8ToWide(FormatGroupedNumber((bytes + unit / 2) / unit)); };
  if (bytes < 65535) return rounded(1) + u" octets";
  // Only whole megabytes are shown as such here: 2097152 gives 2 Mo, one byte more gives 2048 Ko.
  if (bytes % mega == 0 && bytes < 16777215) return rounded(mega) + u" Mo";
  if (bytes < 16777215) return rounded(kilo) + u" Ko";
  // Counted in hundredths, so that rounding carries into the whole number. 20000000 bytes give
  // 1907, shown as 19 and 07; "%02d" keeps that zero.
  const int64_t hundredths = (bytes * 100 + mega / 2) / mega;
  char decimals[4];
  std::snprintf(decimals, sizeof decimals, "%02d", static_cast<int>(hundredths % 100));
  return Utf8ToWide(FormatGroupedNumber(hundredths / 100)) + DecimalSeparator + Utf8ToWide(decimals) + u" Mo";
}

std::u16string FormatFileSize(std::u16string_view path) {
  // A missing file counts as 0 bytes instead of showing -1.
  return FormatSizeText(std::max<int64_t>(GetFileSizeByName(path), 0));
}

static TDateTime ToDateTime(const TFileInfo& info, int64_t time) {
  // For a missing file the current time stands in, so callers cannot tell from the result that it
  // is missing.
  return info.Exists ? SystemTimeToDateTime(LocalTimeFromNanoseconds(time)) : Now();
}

TDateTime GetFileModifiedTime(std::u16string_view path) {
  const TFileInfo info = GetFileInfo(path);
  return ToDateTime(info, info.Modified);
}

TDateTime GetFileCreatedTime(std::u16string_view path) {
  const TFileInfo info = GetFileInfo(path);
  return ToDateTime(info, info.Created);
}

void SaveStringToFile(std::u16string_view path, std::string_view bytes) { SaveFileBytes(path, bytes); }

// A name must also be good on drives that other systems read.
std::u16string StripInvalidFileNameChars(std::u16string_view text) {
  std::u16string name(text);
  // Removed, not replaced: "a/b:c?.vad" becomes "abc.vad". The "/" goes too, so pass a name and
  // not a path; the result can be empty.
  std::erase_if(name, [](char16_t c) {
    return c < 0x20 || std::u16string_view(u"\"*/:<>?\\|").find(c) != std::u16string_view::npos;
  });
  return name;
}

std::string EscapeCaption(std::string_view text) {
  // A menu takes a caption of "-" alone for a separator line; the space prevents that.
  if (text == "-") return "- ";
  std::string caption;
  // A single "&" would mark an access key: "R&D" becomes "R&&D".
  for (const char c : text) caption.append(c == '&' ? 2 : 1, c);
  return caption;
}

// --- Paths

static size_t NameStart(std::u16string_view path) { return path.rfind(u'/') + 1; }

// Without a "/" rfind gives npos, and adding 1 wraps round to 0: the whole text is then the name
// and the folder is empty.
std::u16string ExtractFileName(std::u16string_view path) { return std::u16string(path.substr(NameStart(path))); }
std::u16string ExtractFilePath(std::u16string_view path) { return std::u16string(path.substr(0, NameStart(path))); }

std::u16string ExtractFileExt(std::u16string_view path) {
  const std::u16string_view name = path.substr(NameStart(path));
  const size_t dot = name.rfind(u'.');
  if (dot == name.npos) return {};
  const std::u16string_view ending = name.substr(dot);
  // "Rapport 1.2" has no extension, nor has "Notes v. finale": digits alone or a space after the
  // last dot belong to the name.
  const bool isNumber = ending.size() > 1 && ending.find_first_not_of(u"0123456789", 1) == ending.npos;
  return isNumber || ending.find(u' ') != ending.npos ? std::u16string() : std::u16string(ending);
}

std::u16string ChangeFileExt(std::u16string_view path, std::u16string_view extension) {
  // The new extension brings its own dot. "Rapport 1.2" with ".vad" becomes "Rapport 1.2.vad", as
  // ".2" is no extension.
  return std::u16string(path.substr(0, path.size() - ExtractFileExt(path).size())) + std::u16string(extension);
}

void AddTrailingSlash(std::u16string& path) {
  // An empty path stays empty; a "/" would turn it into the root.
  if (!path.empty() && path.back() != '/') path += '/';
}

std::u16string RemoveTrailingSlash(std::u16string_view path) {
  // The root "/" keeps its only character.
  if (path.size() > 1 && path.back() == '/') path.remove_suffix(1);
  return std::u16string(path);
}

std::u16string NormalizeShellPath(std::u16string_view path) { return FullPath(path); }

std::u16string ShortenPath(std::u16string_view path, const std::function<int(std::u16string_view)>& measure, int width,
                           bool fullPath) {
  // A path that ends with "/" is shown whole, as its file name would be empty.
  const bool whole = fullPath || (GeneralOptions.Flags & gfFullFileNames) != 0 || path.ends_with(u'/');
  std::u16string text = whole ? std::u16string(path) : ExtractFileName(path);
  if (measure(text) <= width) return text;

  // The folders between the first "/" and the name go one by one, the outermost first.
  const size_t start = text.starts_with(u'/') ? 1 : 0;
  const std::u16string root = text.substr(0, start);
  size_t rest = start;
  // "/home/docs/a.vad" becomes "/…/docs/a.vad", then "/…/a.vad". A "/" at the very end does not
  // count, so a folder keeps its own name.
  for (size_t slash; (slash = text.find(u'/', rest)) < text.size() - 1;) {
    rest = slash + 1;
    std::u16string shorter = root + u"…/" + text.substr(rest);
    if (measure(shorter) <= width) return shorter;
  }
  // Then the middle of the name.
  const std::u16string head = rest > start ? root + u"…/" : root;
  std::u16string name = text.substr(rest), shown = name;
  // name loses characters while shown carries the "…": "abcdefghijkl" becomes "abcdef…hijkl". It
  // stops at 10 characters, so the result can still be wider than width.
  while (name.size() > 10 && measure(head + shown) > width) {
    size_t middle = name.size() / 2;
    if ((name[middle] & 0xFC00) == 0xDC00) --middle;  // both halves of a pair or none
    name.erase(middle, (name[middle] & 0xFC00) == 0xD800 ? 2 : 1);
    shown = name.substr(0, middle) + u"…" + name.substr(middle);
  }
  return head + shown;
}

bool IsPictureFile(std::u16string_view fileName) {
  constexpr std::u16string_view extensions[] = {u".bmp", u".emf",  u".wmf",  u".jpg", u".jpeg", u".gif", u".png",
                                                u".svg", u".webp", u".avif", u".tif", u".tiff", u".ico"};
  // Judged by the ending alone, in any case; the file is not opened and need not exist.
  return std::ranges::count(extensions, LowerCaseW(ExtractFileExt(fileName))) > 0;
}
