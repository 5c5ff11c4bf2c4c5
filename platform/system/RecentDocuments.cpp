// The list is "recently-used.xbel". It belongs to all programs: only the one entry is touched, and a file that isn't
// understood is left alone.
#include "platform/RecentDocuments.h"

#include <QDateTime>
#include <QUrl>
#include <fstream>
#include <sstream>

#include "platform/system/Internal.h"

namespace {

constexpr std::string_view EmptyList =
    "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<xbel version=\"1.0\"\n"
    "      xmlns:bookmark=\"http://www.freedesktop.org/standards/desktop-bookmarks\"\n"
    "      xmlns:mime=\"http://www.freedesktop.org/standards/shared-mime-info\"\n>\n</xbel>\n";
constexpr std::string_view OwnApplication = "<bookmark:application name=\"Veltrano\"";
constexpr size_t None = std::string::npos;

// Programs escape the same address differently, so entries are compared unescaped: "a&amp;b%20c"
// becomes "a&b c". The ampersand comes last, or "&amp;apos;" would turn into an apostrophe.
QByteArray Decoded(std::string_view address) {
  QByteArray text(address.data(), std::ssize(address));
  return QByteArray::fromPercentEncoding(text.replace("&apos;", "'").replace("&amp;", "&"));
}

// Cuts the entry of an address out of the list; empty when there is none.
std::string TakeEntry(std::string& list, std::string_view address) {
  constexpr std::string_view opening = "<bookmark href=\"", closing = "</bookmark>";
  const QByteArray wanted = Decoded(address);
  for (size_t start = 0; (start = list.find(opening, start)) != None; start++) {
    const size_t from = start + opening.size();
    if (Decoded(std::string_view(list).substr(from, list.find('"', from) - from)) != wanted) continue;
    const size_t end = list.find(closing, from);
    // An entry that isn't closed before the next one opens ends the search, so that no cut takes
    // in a neighbour.
    if (end == None || end > list.find(opening, from)) break;
    const std::string entry = list.substr(start, end + closing.size() - start);
    // The blanks up to the next tag go too, or they would pile up with repeated updates.
    list.erase(start, list.find('<', end + 1) - start);
    return entry;
  }
  return {};
}

void SetAttribute(std::string& entry, size_t element, const std::string& name, const std::string& value) {
  // The 3 covers the space, the equals sign and the quote.
  const size_t place = entry.find(" " + name + "=\"", element), start = place + name.size() + 3;
  // Only an attribute within this one tag is changed; one that isn't there is not added. An
  // element of None finds nothing, and the comparison then fails.
  if (place < entry.find('>', element)) entry.replace(start, entry.find('"', start) - start, value);
}

}  // namespace

void AddToDesktopRecents(std::u16string_view path, std::string_view mimeType) {
  const std::u16string folder = GetUserFolder(TUserFolder::Data) + u"/", file = folder + u"recently-used.xbel";
  std::string list = (std::ostringstream() << std::ifstream(NativePath(file)).rdbuf()).str();
  // The size decides, not the text: a file with content that couldn't be read gives an empty list
  // too, and has to end at the next check instead of being replaced.
  if (GetFileInfo(file).Size == 0) list = EmptyList;
  if (list.find("xmlns:bookmark") == None || list.find("xmlns:mime") == None) return;

  const QByteArray name = QByteArray::fromStdString(NativePath(path));
  // The ampersand is escaped before the apostrophe, whose escape holds one itself.
  const std::string address =
      "file://" + name.toPercentEncoding("/!$&'()*+,:=@").replace("&", "&amp;").replace("'", "&apos;").toStdString();
  const std::string now = QDateTime::currentDateTimeUtc().toString(Qt::ISODate).toStdString();
  std::string entry = TakeEntry(list, address);
  if (entry.empty()) {
    // The empty attributes have to be there for SetAttribute to fill below.
    entry = "<bookmark href=\"" + address + "\" added=\"" + now + "\" modified=\"\" visited=\"\">\n" +
            "    <info>\n      <metadata owner=\"http://freedesktop.org\">\n" + "        <mime:mime-type type=\"" +
            std::string(mimeType) + "\"/>\n" + "        <bookmark:applications>\n        </bookmark:applications>\n" +
            "      </metadata>\n    </info>\n  </bookmark>";
  }
  // An entry made by another program keeps its applications, and this one is added behind them.
  if (const size_t end = entry.find("</bookmark:applications>"); end != None && entry.find(OwnApplication) == None) {
    entry.insert(end, "  " + std::string(OwnApplication) +
                          " exec=\"&apos;veltrano %f&apos;\" modified=\"\" count=\"1\"/>\n        ");
  }
  SetAttribute(entry, 0, "modified", now);
  SetAttribute(entry, 0, "visited", now);
  SetAttribute(entry, entry.find(OwnApplication), "modified", now);
  // New or old, the entry goes to the end of the list.
  const size_t end = list.rfind("</xbel>");
  if (end == None) return;
  list.insert(end, "  " + entry + "\n");

  std::u16string temporary;
  // The new list is written beside the old one and put in its place only when whole, so a full
  // disk leaves the old one as it was.
  const HFILE written = CreateUniqueFile(folder, u".recently-used.", u"", temporary, 0600);
  if (written == InvalidFile) return;
  const bool whole = WriteFile(written, list.data(), std::ssize(list)) == std::ssize(list);
  CloseFile(written);
  if (!whole || !MoveFileExW(temporary, file)) DeleteFileW(temporary);
}
