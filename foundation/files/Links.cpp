// Addresses, shortcuts, and what happens when a link is clicked.
#include <algorithm>

#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/Nls.h"
#include "platform/System.h"

namespace {

// In lower case and without ":", as SchemeOf compares them.
constexpr std::u16string_view KnownSchemes[] = {u"ftp", u"http", u"https", u"mailto", u"file"};
constexpr std::u16string_view KnownTopLevelDomains[] = {u"au",  u"com", u"de",  u"edu", u"fr", u"gov",
                                                        u"net", u"nz",  u"org", u"tv",  u"uk"};
// What the desktop only shows or plays.
constexpr std::u16string_view HarmlessExtensions[] = {u".htm", u".html", u".wav", u".midi", u".wmv",
                                                      u".avi", u".mp3",  u".mpg", u".mpeg", u".pdf"};
// Encrypted documents and projects, which no other program opens.
constexpr std::u16string_view OwnExtensions[] = {DocFormats[dfCOD].Extension(), u".vdpr"};

// The locale is fixed, so that schemes and extensions compare alike whatever language the user has
// set.
std::u16string Lower(std::u16string_view text) { return LCMapStringW(0x0409, LCMAP_LOWERCASE, text); }

bool Contains(const auto& list, std::u16string_view text) {
  return std::find(std::begin(list), std::end(list), text) != std::end(list);
}

// ASCII only: setting bit 0x20 turns "A" to "Z" into small letters. Accented letters are none
// here, which is why FileToUrl escapes them.
bool IsLetter(char16_t c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }

// The known scheme that text begins with, without its ":"; empty when there is none.
std::u16string_view SchemeOf(std::u16string_view text) {
  const std::u16string scheme = Lower(text.substr(0, std::min(text.find(u':'), text.size())));
  // Without a ":" the whole text was taken, so equal sizes mean that there is no scheme.
  if (scheme.size() == text.size()) return {};
  const auto known = std::find(std::begin(KnownSchemes), std::end(KnownSchemes), scheme);
  // The result points into the table and not into text, so it stays valid when the caller changes
  // its string, as ParseUrl does.
  return known != std::end(KnownSchemes) ? *known : std::u16string_view();
}

// Whatever scheme it is. A single letter is a drive.
bool HasScheme(std::u16string_view text) {
  const auto isPart = [](char16_t c) { return IsLetter(c) || IsDigit(c) || c == '+' || c == '-' || c == '.'; };
  const auto end = std::ranges::find_if_not(text, isPart);
  // "tel:12" has a scheme, "c:/a" has none. The length is tested first, so text[0] is not read
  // from an empty text.
  return end - text.begin() > 1 && IsLetter(text[0]) && end != text.end() && *end == ':';
}

// A dot counts when a digit or two letters follow it: "a.fr" and "1.2" do, "M. Dupont" and "a.b"
// do not.
bool HasDotLetters(std::u16string_view text) {
  for (size_t i = text.find(u'.'); i != std::u16string_view::npos && i + 1 < text.size(); i = text.find(u'.', i + 1)) {
    if (IsDigit(text[i + 1]) || (i + 2 < text.size() && IsLetter(text[i + 1]) && IsLetter(text[i + 2]))) return true;
  }
  return false;
}

bool HasKnownTopLevelDomain(std::u16string_view text) {
  // Without a dot, rfind gives npos, and adding 1 makes it 0: the whole text is looked up.
  return Contains(KnownTopLevelDomains, Lower(text.substr(text.rfind(u'.') + 1)));
}

std::u16string Trimmed(std::u16string_view text) {
  std::u16string result(text);
  TrimSpacesW(result);
  return result;
}

// Cuts text at the first mark and returns what followed it.
std::u16string CutAfter(std::u16string& text, char16_t mark) {
  const size_t place = text.find(mark);
  if (place == std::u16string::npos) return {};
  std::u16string rest = text.substr(place + 1);
  text.resize(place);
  return rest;
}

// "a/./b/../c" gives "a/c"; what would climb out of the top is dropped.
std::u16string WithoutDots(std::u16string_view path) {
  std::vector<std::u16string_view> parts;
  bool folder = false;
  // The loop also runs at start == size, so that a last "/" gives an empty last part and is kept
  // when the parts are joined.
  for (size_t start = 0; start <= path.size();) {
    const size_t end = std::min(path.find(u'/', start), path.size());
    const std::u16string_view part = path.substr(start, end - start);
    folder = part == u"." || part == u"..";
    if (part == u".." && !parts.empty()) parts.pop_back();
    if (!folder) parts.push_back(part);
    start = end + 1;
  }
  std::u16string result;
  for (size_t i = 0; i < parts.size(); ++i) result.append(i > 0 ? u"/" : u"").append(parts[i]);
  // A path that ends in "." or ".." names a folder: "a/b/.." gives "a/", not "a".
  if (folder && !parts.empty()) result += '/';
  return result;
}

}  // namespace

// --- Addresses

std::string FileToUrl(std::u16string_view path) {
  std::string url = "file://";
  // Goes byte by byte through the native path, so that one accented letter gives several escapes.
  // The path is absolute, and its first "/" closes the empty host.
  for (const char c : NativePath(FullPath(path))) {
    const bool plain = IsLetter(static_cast<uint8_t>(c)) || IsDigit(static_cast<uint8_t>(c)) ||
                       std::string_view("/-._~").find(c) != std::string_view::npos;
    constexpr char digits[] = "0123456789ABCDEF";
    if (plain) {
      url += c;
    } else {
      // The cast keeps the index within 0 to 15 where char is signed and the byte is above 127.
      url += {'%', digits[static_cast<uint8_t>(c) >> 4], digits[c & 15]};
    }
  }
  return url;
}

std::u16string UrlToFile(std::u16string_view address) {
  if (SchemeOf(address) != u"file") return {};
  // Backslashes are turned before the escapes are decoded, so "%5C" still gives a backslash within
  // a name.
  std::string url = WideToUtf8(ReplaceCharW(address.substr(5), u'\\', u'/'));  // as Windows writes it
  if (url.starts_with("//")) {
    const size_t path = url.find('/', 2);
    const std::string_view host = std::string_view(url).substr(2, path - 2);
    // Only an empty host or "localhost" is this machine. An address that ends with its host names
    // no file either.
    if (path == std::string::npos || !(host.empty() || SameTextAscii(host, "localhost"))) return {};
    url.erase(0, path);
  }
  std::string path;
  for (size_t i = 0; i < url.size(); ++i) {
    // A "%" without two hex digits after it stays as it is, so "100%.rtf" keeps its name.
    const int high = url[i] == '%' && i + 2 < url.size() ? HexDigitValue(url[i + 1]) : -1;
    const int low = high >= 0 ? HexDigitValue(url[i + 2]) : -1;
    path += low >= 0 ? static_cast<char>(high << 4 | low) : url[i];
    if (low >= 0) i += 2;
  }
  // "%00" would end the name early for system calls that read up to a zero, so such an address
  // names no file.
  return path.find('\0') == std::string::npos ? PathFromNative(path) : std::u16string();
}

TURLComponents ParseUrl(std::u16string_view address) {
  TURLComponents url;
  std::u16string text = Trimmed(address);
  if (SchemeOf(text) != u"file") text = ReplaceTextW(text, u"///", u"//");  // there it means an empty host
  if (text.starts_with(u"//")) text.insert(0, u"http:");
  if (const std::u16string_view scheme = SchemeOf(text); !scheme.empty()) {
    url.Scheme = scheme;
    text.erase(0, scheme.size() + 1);
    url.FileScheme = scheme == u"file";
    if (url.FileScheme) text = ReplaceCharW(text, '\\', '/');
  } else if (text.size() > 1 && text[1] == ':') {
    // A drive letter takes the place of the scheme, so ResolveUrl does not take "c:/a.rtf" for a
    // relative address.
    url.Scheme = text.substr(0, 1);
    text.erase(0, 2);
  }
  // The order matters, as each piece may hold the marks of those cut later: "p;x?q=1#a?b" gives
  // the fragment "a?b", the query "q=1", the params "x" and leaves "p".
  url.Fragment = CutAfter(text, '#');
  url.Query = CutAfter(text, '?');
  url.Params = CutAfter(text, ';');
  if (const size_t slashes = text.find(u"//"); slashes != std::u16string::npos) {
    const size_t end = std::min(text.find(u'/', slashes + 2), text.size());
    // The host runs to the next "/", which stays with the path: "//h/a/b" gives "h" and "/a/b".
    url.Host = text.substr(slashes + 2, end - slashes - 2);
    text.erase(slashes, end - slashes);
  }
  url.AbsolutePath = text.starts_with(u'/');
  // Path is kept without its first "/". AbsolutePath remembers it, and whoever joins the pieces
  // must put it back.
  url.Path = text.substr(url.AbsolutePath ? 1 : 0);
  return url;
}

std::u16string ResolveUrl(std::u16string_view base, std::u16string_view relative, TURLComponents* components) {
  const std::u16string baseText = Trimmed(base);
  std::u16string relativeText = Trimmed(relative);
  // Another host, by the scheme of the page.
  if (relativeText.starts_with(u"//") && !baseText.empty()) relativeText.insert(0, ParseUrl(base).Scheme + u":");
  TURLComponents url = ParseUrl(relativeText);
  std::u16string text = relativeText;
  if (relativeText.empty()) {
    url = ParseUrl(base);
    text = baseText;
  } else if (!baseText.empty() && url.Scheme.empty() && !HasScheme(relativeText)) {
    // Only here are pieces borrowed from base. A text with a scheme of its own, even an unknown
    // one such as "tel:", or with a drive letter, comes back merely trimmed.
    const TURLComponents from = ParseUrl(base);
    url.Scheme = from.Scheme;
    url.FileScheme = from.FileScheme;
    if (url.Host.empty()) {
      url.Host = from.Host;
      if (url.Path.empty() && !url.AbsolutePath) {
        url.Path = from.Path;
        if (url.Params.empty()) {
          url.Params = from.Params;
          if (url.Query.empty()) url.Query = from.Query;
        }
      } else if (!url.AbsolutePath) {
        // The last name of the base path gives way: "a/b.htm" with "../c.htm" makes "a/../c.htm",
        // then "c.htm".
        url.Path = WithoutDots(from.Path.substr(0, from.Path.rfind(u'/') + 1) + url.Path);
      }
      // Only now, since the tests above need to know whether the relative text itself began with
      // "/".
      url.AbsolutePath = url.AbsolutePath || from.AbsolutePath;
    }
    text = url.Scheme.empty() ? u"" : url.Scheme + u":";
    if (!url.Host.empty() || url.FileScheme) text += u"//" + url.Host;
    // After a host the path needs its "/", even where neither address had one.
    if (!url.Path.empty() || url.AbsolutePath) text += (url.AbsolutePath || !url.Host.empty() ? u"/" : u"") + url.Path;
    if (!url.Params.empty()) text += u";" + url.Params;
    if (!url.Query.empty()) text += u"?" + url.Query;
    if (!url.Fragment.empty()) text += u"#" + url.Fragment;
  }
  if (components != nullptr) *components = url;
  return text;
}

bool HasKnownScheme(std::u16string_view text) { return !SchemeOf(text).empty() || Lower(text.substr(0, 3)) == u"www"; }

bool LooksLikeWebAddress(std::u16string_view text) {
  if (text.starts_with(u'/') || !HasDotLetters(text)) return false;
  // Where neither mark occurs both searches give npos, and the text is no mail address.
  const bool mail = text.find(u'@') < text.find(u'/');  // else a file of that name in a folder
  return HasKnownScheme(text) || mail || HasKnownTopLevelDomain(text);
}

std::u16string AddHttpIfMissing(std::u16string_view text) {
  return (SchemeOf(text).empty() ? u"http://" : u"") + std::u16string(text);
}

// --- Shortcuts

namespace {

// The value of a key in the first group of a desktop file.
std::string ReadDesktopValue(std::string_view text, std::string_view key) {
  // The first line with the key right before its "=" wins, so "Name[fr]=" is not taken for "Name".
  // A "\r" at the end of the line is dropped.
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find('\n', start), text.size());
    std::string_view line = text.substr(start, end - start);
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.starts_with(key) && line.substr(key.size()).starts_with('=')) {
      std::string value;
      for (size_t i = key.size() + 1; i < line.size(); ++i) {
        // A backslash at the very end of a line has nothing to escape and is kept.
        const bool escaped = line[i] == '\\' && i + 1 < line.size();
        const char c = escaped ? line[++i] : line[i];
        value += !escaped ? c : c == 's' ? ' ' : c == 'n' ? '\n' : c == 't' ? '\t' : c == 'r' ? '\r' : c;
      }
      return value;
    }
    start = end + 1;
  }
  return {};
}

// Undone by ReadDesktopValue. A line break left as it is would end the value, and the rest could
// pass for another key.
std::string EscapeDesktopValue(std::string_view value) {
  std::string text;
  for (const char c : value) {
    if (c == '\\')
      text += "\\\\";
    else if (c == '\n')
      text += "\\n";
    else if (c == '\r')
      text += "\\r";
    else
      text += c;
  }
  return text;
}

}  // namespace

bool IsShortcutFile(std::u16string_view path) { return Lower(ExtractFileExt(path)) == ShortcutExtension; }

std::u16string ResolveShortcut(std::u16string_view path) {
  const std::string text = LoadFileBytes(path);
  const std::string stored = ReadDesktopValue(text, "X-Veltrano-Path");
  // The stored path goes before the URL, because CreateShortcut encodes it so that it can be
  // decoded on another machine.
  if (!stored.empty()) return DecodeStoredPath(Utf8ToWide(stored));
  const std::u16string file = UrlToFile(Utf8ToWide(ReadDesktopValue(text, "URL")));
  // A web address gives no file, so such a shortcut resolves to itself, as does anything not of
  // type Link.
  return ReadDesktopValue(text, "Type") == "Link" && !file.empty() ? file : std::u16string(path);
}

void CreateShortcut(std::u16string_view linkFile, std::u16string_view target, std::u16string_view description) {
  // The target is written twice: as a URL for the desktop, and as a stored path that
  // ResolveShortcut prefers. The URL needs no escaping, as FileToUrl lets neither backslashes nor
  // line breaks through.
  std::string text = "[Desktop Entry]\nType=Link\nName=" +
                     EscapeDesktopValue(WideToUtf8(ChangeFileExt(ExtractFileName(linkFile), u""))) +
                     "\nURL=" + FileToUrl(target) +
                     "\nX-Veltrano-Path=" + EscapeDesktopValue(WideToUtf8(EncodeStoredPath(FullPath(target)))) + "\n";
  if (!description.empty()) text += "Comment=" + EscapeDesktopValue(WideToUtf8(description)) + "\n";
  SaveFileBytes(linkFile, text);
}

std::u16string ReadUrlShortcut(std::string_view text) { return Utf8ToWide(ReadDesktopValue(text, "URL")); }

// --- Links of documents

namespace {

void ReportFailure(std::string_view before, std::u16string_view target, std::string_view after) {
  Host().ShowMessageBox(std::string(before) + WideToUtf8(target) + std::string(after), bkError, bbOk);
}

void OpenFileLink(const std::u16string& path) {
  if (Host().ActivateDocument(path)) return;
  const std::u16string extension = Lower(ExtractFileExt(path));
  const bool picture = IsPictureFile(path), document = IsDocumentExtension(path);
  const bool harmless = picture || Contains(HarmlessExtensions, extension);
  // Pictures and documents open here only with the user's option. Those of OwnExtensions do so
  // without it.
  const bool wanted = (LoadSaveOptions.Flags & lfOpenLinkedDocs) != 0 && (picture || document);
  if (wanted || Contains(OwnExtensions, extension)) {
    Host().OpenDocument(path);
    return;
  }
  const std::string question = "Ouverture de " + WideToUtf8(path) +
                               "\r\rCertains fichiers peuvent contenir des virus ou bien provoquer des dégâts \rsur "
                               "votre PC. Assurez-vous que ce "
                               "fichier provient d'une source fiable.\r\rVoulez-vous toujours ouvrir ce fichier ?";
  // The question comes only for files not known as harmless. Documents are not among those, so one
  // that is left to the desktop is asked about too. Any answer but Yes stops here.
  if (!harmless && Host().ShowOptionalMessageBox(omOpenLinkedFile, question, bkConfirmation, bbYes | bbNo) != mrYes)
    return;
  // An unknown scheme names no file, and the desktop might start any program for it.
  const bool file = !HasScheme(path) || !SchemeOf(path).empty() || GetFileInfo(path).Exists;
  if (file && ShellOpen(path)) return;
  if (document && GetFileInfo(path).Exists) {  // the desktop has no program for it
    Host().OpenDocument(path);
  } else {
    ReportFailure("Impossible d'ouvrir \"", path,
                  "\".\rIl est possible que cet hyperlien soit associé à un fichier qui n'est plus présent sur votre "
                  "système.");
  }
}

}  // namespace

// No document has the user's files sent along.
static std::u16string WithoutAttachments(const std::u16string& address) {
  // "mailto:moi?attach=x&subject=y" becomes "mailto:moi?subject=y". Without a "?" the loop does
  // not run and the address comes back whole.
  const size_t query = std::min(address.find(u'?'), address.size());
  std::u16string result = address.substr(0, query);
  for (size_t start = query + 1; start < address.size();) {
    const size_t end = std::min(address.find(u'&', start), address.size());
    const std::u16string part = address.substr(start, end - start), name = Lower(part.substr(0, part.find(u'=')));
    const bool attaches = name.starts_with(u"attach") || name.find(u'%') != name.npos;  // or hides what it does
    // The first part that is kept gets the "?", seen from result not having grown yet, and the
    // later ones get "&".
    if (!attaches) result += (result.size() == query ? u"?" : u"&") + part;
    start = end + 1;
  }
  return result;
}

void OpenHyperlink(std::u16string_view link) {
  const std::u16string target = Trimmed(link);
  if (target.empty()) return;
  const bool isFile = SchemeOf(target) == u"file";
  if (isFile || !LooksLikeWebAddress(target)) {
    // A file address of another machine gives an empty path. The address itself is then passed on,
    // so that the user sees it in the question or the error.
    const std::u16string path = isFile ? UrlToFile(target) : target;
    return OpenFileLink(path.empty() ? target : path);
  }
  if (SchemeOf(target) == u"mailto" ||
      (target.find(u'@') != std::u16string::npos && target.find(u"//") == std::u16string::npos)) {
    const std::u16string address = SchemeOf(target) == u"mailto" ? target : u"mailto:" + target;
    if (!ShellOpen(WithoutAttachments(address)))
      ReportFailure("Impossible de lancer votre gestionnaire de courrier électronique.", u"", "");
    return;
  }
  const std::u16string address = AddHttpIfMissing(target);
  if (ShellOpen(address)) return;
  // Copied before the message, which tells the user that the address is in the clipboard.
  Host().CopyText(address);
  ReportFailure(
      "Impossible de lancer votre navigateur Internet.\rVous devez le lancer vous-même manuellement et vous rendre à "
      "l'adresse voulue :\r\r",
      address, "\r\rVeltrano a placé cette adresse URL dans votre Presse-papiers.");
}
