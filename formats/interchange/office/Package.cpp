/*
 * Gives the parts of a zip archive as bytes, XML trees or shapes, and keeps account of the memory
 * they cost. ReadXML and ReadPicture both fetch through ReadBytes, and all three book their needs
 * with Spend, which ends the load with an Exception once the sum is too high. Trees and pictures
 * are kept by name, so that a part is parsed or decoded once. Damage doesn't stop the load; it
 * sets CutShort or LostContent in the context. The free functions turn targets and lengths, as a
 * file writes them, into entry names and numbers.
 */
#include "formats/interchange/office/Package.h"

#include <algorithm>
#include <cmath>

#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "formats/interchange/html/Markup.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Progress.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"

namespace office {

namespace {

constexpr size_t MemoryLimit = size_t{768} << 20;
constexpr int64_t LargestSmallEntry = 1 << 22, LargestPreviewed = 1 << 25;

// XML may also be written in UTF-16.
std::string InUtf8(std::string bytes) {
  // The flag serves as an offset too: after FF FE, the bytes 41 00 are read as 00 << 8 | 41, an
  // "A". Text without a byte order mark is taken as it is.
  const bool little = bytes.starts_with("\xFF\xFE");
  if (!little && !bytes.starts_with("\xFE\xFF")) return bytes;
  std::u16string text;
  for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
    text +=
        static_cast<char16_t>(static_cast<uint8_t>(bytes[i + little]) << 8 | static_cast<uint8_t>(bytes[i + !little]));
  }
  return WideToUtf8(text);
}

// The same words again and again, as nobody writes them: text with hardly any elements, from next to nothing. Tables of
// empty rows shrink as much, but hold elements.
bool IsEndless(std::string_view text, size_t packed) {
  // With 64 MiB of text, the whole file must be smaller than 223,696 bytes and the text hold fewer
  // than 67,108 "<".
  constexpr size_t large = 1 << 25, usualRatio = 300, usualRun = 1000;
  return text.size() > large && text.size() / usualRatio > packed &&
         static_cast<size_t>(std::ranges::count(text, '<')) < text.size() / usualRun;
}

}  // namespace

TPackage::TPackage(TLoadContext& context) : context_(context), zip_(context.Bytes) {
  if (zip_.IsDamaged()) context.CutShort = true;
}

void TPackage::Refuse(std::string_view reason) const {
  throw Exception("Le fichier " + Quoted(context_.Options.FileName) + " " + std::string(reason));
}

void TPackage::Spend(size_t bytes) {
  constexpr int step = 4096;
  if (++steps_ % step == 0) ShowPosition();  // also within one paragraph: only there the user can give up
  // Nothing is ever given back, so this is the sum over the whole load. A file of 10 MiB may spend
  // 768 + 2 * 10 = 788 MiB.
  spent_ += bytes;
  // Pictures hardly shrink in an archive, and take no memory while they aren't drawn.
  if (spent_ > MemoryLimit + 2 * context_.Bytes.size()) Refuse("ne peut pas être ouvert : il demande trop de mémoire.");
}

std::string TPackage::ReadBytes(const std::u16string& name) {
  std::string bytes;
  if (!zip_.Contains(name)) return bytes;
  // Booked before the entry is unpacked, so that an excessive one is refused before it fills
  // memory.
  Spend(static_cast<size_t>(zip_.SizeOf(name)));
  if (!zip_.Read(name, bytes)) context_.CutShort = true;
  return bytes;
}

const TXML* TPackage::ReadXML(const std::u16string& name, const TXMLReading& reading) {
  // Entries of a map don't move, so the roots handed out stay good while other parts are added. A
  // later call gets the same tree, whatever its reading says.
  const auto [place, fresh] = trees_.try_emplace(name);
  TXMLTree& tree = place->second;
  if (fresh && zip_.Contains(name)) {
    // For a preview, nobody waits.
    if (context_.Doc.StateFlags[sfStrictFormat] && zip_.SizeOf(name) > LargestPreviewed) Refuse("est trop long.");
    // Its text will be held several times: as it comes, as a paragraph, and in lines.
    Spend(4 * static_cast<size_t>(zip_.SizeOf(name)));
    // ReadBytes books the size once more: 10 MiB of XML cost 5 * 10 = 50 MiB before the tree is
    // counted.
    std::string text = InUtf8(ReadBytes(name));
    if (IsEndless(text, context_.Bytes.size())) Refuse("ne peut pas être ouvert : son texte est démesuré.");
    Spend(EstimateXMLTreeSize(text));
    ShowPosition();
    tree = ParseXML(std::move(text), reading);
    ShowPosition();
    if (tree.IsCutShort() || tree.Root() == XMLNullNode) context_.CutShort = true;
  }
  return tree.Root();
}

std::unique_ptr<TShape> TPackage::ReadPicture(const std::u16string& name) {
  const auto [place, fresh] = pictures_.try_emplace(name);
  if (fresh) {
    auto shape = std::make_unique<TShape>(context_.Doc);
    if (SetPicture(*shape, ReadBytes(name), psAsStored)) place->second = std::move(shape);
  } else if (place->second) {
    // Every copy is charged, though nothing is unpacked again; else one picture repeated many
    // times would count once.
    Spend(static_cast<size_t>(zip_.SizeOf(name)));
  }
  if (place->second) return CopyShape(*place->second, context_.Doc);
  context_.Doc.LostContent = true;
  return nullptr;
}

void TPackage::ShowProgress(int done, int count) {
  constexpr int step = 256;
  if (done % step != 0) return;
  // 512 of 2048 steps in a file of 1,000,000 bytes show as 250,000. The count must not be 0.
  position_ = std::ssize(context_.Bytes) * done / count;
  ShowPosition();
}

void TPackage::ShowPosition() const {
  if (!context_.Options.FromMemory) ReportProgress(position_);
}

std::u16string Unescaped(std::u16string_view target) { return Utf8ToWide(html::PercentDecoded(WideToUtf8(target))); }

std::u16string TargetOfLink(std::u16string_view href) {
  return href.find_first_of(u":?") == href.npos ? Unescaped(href) : std::u16string(href);
}

std::u16string ResolvePath(std::u16string_view folder, std::u16string_view target) {
  std::u16string rest(target), path;
  std::ranges::replace(rest, u'\\', u'/');
  if (!rest.starts_with(u'/')) rest.insert(0, folder);
  for (size_t from = 0; from < rest.size();) {
    const size_t to = std::min(rest.find(u'/', from), rest.size());
    const std::u16string_view step = std::u16string_view(rest).substr(from, to - from);
    if (step == u"..") {
      // A path that isn't empty begins with a slash, so rfind finds one. "word/" and
      // "../media/a.png" give "media/a.png"; a ".." at the top has no effect.
      path.resize(path.empty() ? 0 : path.rfind(u'/'));
    } else if (!step.empty() && step != u".") {
      path.append(u"/").append(step);
    }
    from = to + 1;
  }
  return path.empty() ? path : path.substr(1);
}

std::string ReadSmallEntry(const TUnpackedZip& zip, std::u16string_view name) {
  std::string bytes;
  if (zip.SizeOf(name) <= LargestSmallEntry) zip.Read(name, bytes);
  return bytes;
}

std::optional<TMeasure> ParseMeasure(std::u16string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
  const bool negative = text.starts_with(u'-');
  size_t at = negative || text.starts_with(u'+');
  double number = 0, divisor = 1;
  bool point = false, digits = false;
  for (; at < text.size(); at++) {
    if (text[at] == u'.' && !point) {
      point = true;
    } else if (text[at] < u'0' || text[at] > u'9') {
      break;
    } else if (number < 1e15 && divisor < 1e15) {
      digits = true;
      number = number * 10 + (text[at] - u'0');
      if (point) divisor *= 10;
    }
  }
  if (!digits) return std::nullopt;
  // "-1.5cm" comes here as 15 and 10, which gives -1.5 and "cm". The unit is a view into the
  // caller's text.
  return TMeasure{(negative ? -number : number) / divisor, text.substr(at, text.find(u' ', at) - at)};
}

double TwipsPerUnit(std::u16string_view unit) {
  constexpr std::pair<std::u16string_view, double> units[] = {
      {u"pt", 20}, {u"in", 1440}, {u"cm", 1440 / 2.54}, {u"mm", 144 / 2.54}, {u"pc", 240}, {u"pi", 240}, {u"px", 15}};
  for (const auto& [name, twips] : units) {
    if (name == unit) return twips;
  }
  return 0;
}

// Without the clamp, a huge number wouldn't fit the cast.
int32_t Rounded(double number) { return static_cast<int32_t>(std::lround(std::clamp(number, -1e9, 1e9))); }

}  // namespace office
