/*
 * Recognises files by their bytes alone. Three checks answer for one kind each, while
 * DescribeForeignFile names what can't be shown as text. It opens zip archives and compound files
 * first, because their start doesn't tell what they hold, and looks inside for known names. The
 * rest is compared with picture headers and then with a table of starts; an empty answer means
 * that nothing matched.
 */
#include "formats/files/Detection.h"

#include <algorithm>

#include "foundation/files/Encryption.h"
#include "foundation/streams/Bytes.h"
#include "foundation/streams/CompoundFile.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"

using namespace std::literals;

namespace {

// OldWord is more than a text to show: DescribeForeignFile compares with it to choose which
// containers to check for damage.
constexpr std::string_view Pdf = "un document PDF", Picture = "une image", Archive = "une archive compressée",
                           Sheets = "une feuille de calcul", Slides = "une présentation", Book = "un livre numérique",
                           Drawing = "un dessin", OldWord = "un document d'une ancienne version de MS Word",
                           Locked = "protégé par un mot de passe";

struct TSignature {
  std::string_view Start, Description;
};
// The sv keeps zero bytes within a start, where a plain literal would end at the first one. Two
// starts are written in two pieces because the 7 and the E behind them would otherwise be read as
// further hex digits.
constexpr TSignature Signatures[] = {{"%PDF-"sv, Pdf},
                                     {"\x89PNG\r\n"sv, Picture},
                                     {"\xFF\xD8\xFF"sv, Picture},
                                     {"GIF87a"sv, Picture},
                                     {"GIF89a"sv, Picture},
                                     {"II*\0"sv, Picture},
                                     {"MM\0*"sv, Picture},
                                     {"\xD7\xCD\xC6\x9A"sv, Picture},
                                     {"\x1F\x8B\x08"sv, Archive},
                                     {"7z\xBC\xAF\x27\x1C"sv, Archive},
                                     {"Rar!\x1A\x07"sv, Archive},
                                     {"BZh9"sv, Archive},
                                     {"\xFD"
                                      "7zXZ\0"sv,
                                      Archive},
                                     {"\x7F"
                                      "ELF"sv,
                                      "un programme"},
                                     {"\xDB\xA5"sv, OldWord},
                                     {"\x9B\xA5"sv, OldWord},
                                     {"\xFE\x37\0"sv, OldWord}};

struct TPart {
  std::u16string_view Name;
  std::string_view Description;
};
// The order counts: a container that has several of these streams is described by the first one in
// this table.
constexpr TPart Streams[] = {{u"EncryptedPackage", Locked},
                             {u"WordDocument", OldWord},
                             {u"Workbook", Sheets},
                             {u"Book", Sheets},
                             {u"PowerPoint Document", Slides}};
// Only the beginning has to fit, so a type with "-template" behind it gets the same description.
constexpr TSignature MimeTypes[] = {{"application/epub+zip", Book},
                                    {"application/vnd.oasis.opendocument.spreadsheet", Sheets},
                                    {"application/vnd.oasis.opendocument.presentation", Slides},
                                    {"application/vnd.oasis.opendocument.graphics", Drawing}};
constexpr TPart Entries[] = {{u"xl/workbook.xml", Sheets}, {u"ppt/presentation.xml", Slides}};

}  // namespace

// Editors of plain text and mail programs leave a mark of the encoding, blanks or empty lines in front.
bool IsRtf(std::string_view bytes) {
  constexpr std::string_view mark = "\xEF\xBB\xBF", start = "{\\rtf";
  if (bytes.starts_with(mark)) bytes.remove_prefix(mark.size());
  // If there are only blanks, the search gives npos, and the minimum turns that into the whole
  // length: nothing is left and the answer is false.
  bytes.remove_prefix(std::min(bytes.find_first_not_of(" \t\r\n"), bytes.size()));
  return bytes.size() > start.size() && bytes.starts_with(start);
}

// The length is asked first, so the signature is only looked for in at least 59 bytes.
bool IsEncrypted(std::string_view bytes) { return bytes.size() >= 59 && HasEncryptionSignature(bytes); }

bool IsWri(std::string_view bytes) {
  const TBytes file{bytes};
  // Only whole blocks of 128 bytes pass: 256 do, 300 don't. Asking this first also keeps the words
  // read after it, up to place 96, within the file.
  return bytes.size() >= 128 && bytes.size() % 128 == 0 && (file.Word(0) == 0xBE31 || file.Word(0) == 0xBE32) &&
         file.Word(4) == 0xAB00 && file.Word(96) != 0;
}

std::string_view DescribeForeignFile(std::string_view bytes) {
  const TBytes file{bytes};
  if (bytes.starts_with("PK\3\4") || bytes.starts_with("PK\5\6")) {
    const TUnpackedZip zip(bytes);
    std::string type;
    // A longer entry is no plain type and isn't unpacked; the type then stays empty and fits none
    // of the list.
    if (zip.SizeOf(u"mimetype") < 100) zip.Read(u"mimetype", type);
    for (const auto& [start, description] : MimeTypes) {
      if (type.starts_with(start)) return description;
    }
    const auto entry = std::ranges::find_if(Entries, [&](const TPart& part) { return zip.Contains(part.Name); });
    return entry != std::end(Entries) ? entry->Description : Archive;
  }
  if (bytes.starts_with("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1")) {
    const TCompoundFile container(bytes);
    const auto stream = std::ranges::find_if(Streams, [&](const TPart& part) { return container.Contains(part.Name); });
    // Damage is only looked for where no stream is known or the document is an old Word one.
    // Workbooks, slides and locked packages are named without that check.
    if (stream == std::end(Streams) || stream->Description == OldWord) {
      const bool isDead = container.Read(u"WordDocument", 2) == "\0\0"sv;
      if (isDead || container.IsCutShort() || container.IsDamaged()) return "endommagé";
    }
    return stream != std::end(Streams) ? stream->Description : "un document d'un autre programme";
  }
  // A bitmap and a metafile say too little at the start.
  if (bytes.starts_with("BM") && file.Long(6) == 0 && file.Long(14) >= 12 && file.Long(14) <= 124) return Picture;
  // The minimum keeps substr from throwing when the file is shorter than 40 bytes; the rest is
  // then empty and doesn't match.
  if (file.Long(0) == 1 && bytes.substr(std::min<size_t>(40, bytes.size())).starts_with(" EMF")) return Picture;
  // Sound and video files begin with RIFF too, so the name at place 8 has to decide.
  if (bytes.starts_with("RIFF") && bytes.substr(std::min<size_t>(8, bytes.size())).starts_with("WEBP")) return Picture;
  const auto known =
      std::ranges::find_if(Signatures, [&](const TSignature& each) { return bytes.starts_with(each.Start); });
  return known != std::end(Signatures) ? known->Description : std::string_view();
}
