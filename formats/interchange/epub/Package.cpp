// A book is put together in memory: the chapters, until their sizes are right, then what describes them.
#include <algorithm>
#include <set>

#include "formats/Writing.h"
#include "formats/interchange/epub/ChapterWriter.h"
#include "formats/interchange/epub/Ebook.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/streams/XML.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"

namespace epub {
namespace {

constexpr std::string_view Prolog = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n";
constexpr std::string_view NcxType =
    "<!DOCTYPE ncx PUBLIC \"-//NISO//DTD ncx 2005-1//EN\" \"http://www.daisy.org/z3986/2005/ncx-2005-1.dtd\">\r\n";
constexpr std::string_view OpfNamespace = "http://www.idpf.org/2007/opf";
// Readers find the book through this path, which must match the name that Write gives to the
// description.
constexpr std::string_view Container =
    "<?xml version=\"1.0\"?><container version=\"1.0\" xmlns=\"urn:oasis:names:tc:opendocument:xmlns:container\">"
    "<rootfiles><rootfile full-path=\"Ops/content.opf\" media-type=\"application/oebps-package+xml\"/></rootfiles>"
    "</container>";

using TAttributes = std::initializer_list<std::pair<std::string_view, std::string_view>>;

// Answers the new element, so that calls can be nested. An empty text is not set at all.
TXML* Add(TXML* parent, std::string_view name, TAttributes attributes = {}, std::u16string_view text = {}) {
  TXML* child = parent->AddChild(name);
  for (const auto& [key, value] : attributes) child->AddAttr(key, value);
  if (!text.empty()) child->SetText(text);
  return child;
}

std::string Stem(const std::string& name) { return name.substr(0, name.rfind('.')); }

// Builds one book from start to end. Write makes the chapters, then the style sheet, and only then
// the description and the navigation, which read what the earlier steps left in the members.
// MissingFonts is of use only after Write.
class TPackage {
 public:
  TPackage(TDocFiles& doc, const TSaveDocAsEbook_Options& options) : book_(doc), options_(options) {
    // Settled once, as both the description and the navigation state the identifier and must
    // agree. The options are a copy; the caller's stay as they are.
    if (options_.Identifier.empty()) options_.Identifier = Utf8ToWide("VLT-" + MakeUniqueId());
    if (options_.Author.empty()) options_.Author = u"Anonymous";
  }

  std::string Write() {
    if (GeneralOptions.FlagsDOff & goEbookSizeLimit)
      BuildWithinLimit();
    else
      BuildEpub(INT32_MAX);
    // Also fills the list of fonts, so it must run before Description, which names them in the
    // manifest.
    const std::string styles = written_.Styles.Text(fonts_, MissingFonts);
    TMemoryStream archive;
    TZipFile zip;
    zip.Open(archive);
    const auto add = [&](const std::string& name, std::string_view bytes, bool stored = false) {
      zip.Stored = stored;
      zip.AddBytes(bytes, Utf8ToWide(name));
    };
    // The format requires this entry to be the first and uncompressed, so that the type can be
    // read at a fixed place in the file.
    add("mimetype", "application/epub+zip", true);
    add("META-INF/container.xml", Container);
    add("Ops/content.opf", Description());
    add("Ops/toc.ncx", Navigation());
    add("Ops/style.css", styles);
    if (!written_.CoverPage.empty())
      add("Ops/cover.css", "body{margin:0}\r\n.p0{text-indent:0;margin:0;text-align:center}");
    for (const TFile& page : written_.Pages) add("Ops/" + page.Name, page.Bytes);
    // PNG and JPEG are compressed already, so packing them again would gain next to nothing.
    for (const TFile& picture : written_.Pictures) add("Ops/images/" + picture.Name, picture.Bytes, true);
    for (const auto& font : fonts_) add("Ops/fonts/" + font.Name, LoadFileBytes(PathFromNative(font.Path)));
    if (!zip.Finish()) throw Exception("L'eBook ne peut pas être créé.");
    return std::string(archive.Bytes());
  }

  std::set<std::u16string> MissingFonts;  // that couldn't be embedded

 private:
  // Answers the size of the largest file.
  int64_t BuildEpub(int64_t limit) {
    chapters_ = DivideIntoChapters(book_, limit, options_.Title);
    written_ = WriteEbookChapters(book_, chapters_);
    size_t largest = 0;
    for (const TFile& page : written_.Pages) largest = std::max(largest, page.Bytes.size());
    return static_cast<int64_t>(largest);
  }

  // Older readers can't open a larger file. How many positions make how many bytes is found out by trying.
  void BuildWithinLimit() {
    constexpr int64_t MostBytes = 250000, Aim = 249000;
    int64_t limit = 245000, largest = BuildEpub(limit), total = 0;
    for (const TFile& page : written_.Pages) total += static_cast<int64_t>(page.Bytes.size());
    if (total <= MostBytes && written_.Pages.size() > 1) largest = BuildEpub(INT32_MAX);  // nothing had to be cut
    for (int64_t before = 0; largest > MostBytes && (largest != before || limit > Aim / 10);) {
      // The limit shrinks in proportion to the excess: if 245000 positions gave a file of 500000
      // bytes, the next try is 122010. The product needs 64 bits.
      limit = limit * Aim / largest;
      before = std::exchange(largest, BuildEpub(limit));
      // The same size again means that the cut fell in the same places, so the limit drops by
      // another tenth. Once it is down to 24900 and the size still doesn't move, the loop gives
      // up: a long paragraph or table can't be divided.
      if (largest == before) limit -= limit / 10;
    }
  }

  void AddMetadata(TXML* package) const {
    TXML* data =
        Add(package, "metadata", {{"xmlns:dc", "http://purl.org/dc/elements/1.1/"}, {"xmlns:opf", OpfNamespace}});
    const auto addGiven = [&](std::string_view name, const std::u16string& text) {
      if (!text.empty()) Add(data, name, {}, text);
    };
    Add(data, "dc:title", {}, options_.Title);
    Add(data, "dc:creator", {{"opf:file-as", WideToUtf8(AuthorFileAs(options_.Author))}, {"opf:role", "aut"}},
        options_.Author);
    addGiven("dc:subject", options_.Subject);
    addGiven("dc:description", options_.Description);
    addGiven("dc:publisher", options_.Publisher);
    addGiven("dc:date", options_.Date);
    // The id is the one that the package names as its unique-identifier.
    Add(data, "dc:identifier", {{"id", "BookId"}}, options_.Identifier);
    addGiven("dc:language", Utf8ToWide(book_.LanguageCode()));
    addGiven("dc:coverage", options_.Coverage);
    addGiven("dc:rights", options_.Rights);
    if (!options_.Price.empty()) Add(data, "meta", {{"name", "price"}, {"content", WideToUtf8(options_.Price)}});
    // The content is an id of the manifest, where cover.jpg is entered under its stem, "cover".
    if (std::ranges::count(written_.Pictures, "cover.jpg", &TFile::Name))
      Add(data, "meta", {{"name", "cover"}, {"content", "cover"}});
  }

  // Names the files that Write puts beside the description; a file added there needs an entry
  // here, under the same condition.
  void AddManifest(TXML* package) const {
    TXML* manifest = Add(package, "manifest");
    const auto add = [&](const std::string& id, const std::string& file, std::string_view type) {
      Add(manifest, "item", {{"id", id}, {"href", file}, {"media-type", type}});
    };
    add("ncx", "toc.ncx", "application/x-dtbncx+xml");
    add("style", "style.css", "text/css");
    if (!written_.CoverPage.empty()) add("coverstyle", "cover.css", "text/css");
    // An id in XML can't begin with a digit, hence the prefix: 003.html becomes id003. The spine
    // forms its references in the same way.
    for (const TFile& page : written_.Pages) add("id" + Stem(page.Name), page.Name, "application/xhtml+xml");
    for (size_t i = 0; i < fonts_.size(); i++) {
      add("idfont" + std::to_string(i + 1), "fonts/" + fonts_[i].Name, "application/vnd.ms-opentype");
    }
    for (const TFile& picture : written_.Pictures) {
      add(Stem(picture.Name), "images/" + picture.Name, picture.Name.ends_with(".png") ? "image/png" : "image/jpeg");
    }
  }

  std::string Description() const {
    TXMLTree package("package");
    for (const auto& [name, value] :
         TAttributes{{"xmlns", OpfNamespace}, {"version", "2.0"}, {"unique-identifier", "BookId"}}) {
      package->AddAttr(name, value);
    }
    AddMetadata(package.Root());
    AddManifest(package.Root());
    TXML* spine = Add(package.Root(), "spine", {{"toc", "ncx"}});
    for (const TFile& page : written_.Pages) {
      TXML* item = Add(spine, "itemref", {{"idref", "id" + Stem(page.Name)}});
      // Takes the cover out of the normal reading order, unless it is the only page, as the spine
      // needs at least one that is in it.
      if (page.Name == written_.CoverPage && written_.Pages.size() > 1) item->AddAttr("linear", "no");
    }
    TXML* guide = nullptr;
    const auto refer = [&](std::string_view type, std::string_view title, const std::string& address) {
      if (address.empty()) return;
      // Made at the first address, since a guide without references isn't valid.
      if (!guide) guide = Add(package.Root(), "guide");
      Add(guide, "reference", {{"type", type}, {"title", title}, {"href", address}});
    };
    refer("cover", "Cover", written_.CoverPage);
    if (book_.Contents) refer("toc", "Table of Contents", AddressInBook(book_, chapters_, *book_.Contents));
    if (book_.Start) refer("text", "Beginning", AddressInBook(book_, chapters_, *book_.Start));
    return package.ToText(Prolog, true);
  }

  std::string Navigation() const {
    TXMLTree ncx("ncx");
    ncx->AddAttr("xmlns", "http://www.daisy.org/z3986/2005/ncx/");
    ncx->AddAttr("xml:lang", book_.LanguageCode());
    ncx->AddAttr("version", "2005-1");
    // The head must stand first in the file, but is filled last, when the depth is known.
    TXML* head = Add(ncx.Root(), "head");
    Add(Add(ncx.Root(), "docTitle"), "text", {}, options_.Title);
    // The path from the root to the latest point. Level -1 keeps the map itself at the bottom. For
    // levels 1, 2, 2, 1 the second and third points go under the first, the fourth pops both
    // levels and goes under the map, and the depth is 2.
    std::vector<std::pair<int, TXML*>> open = {{-1, Add(ncx.Root(), "navMap")}};  // with the levels of their headings
    size_t depth = 1, count = 0;
    for (const TChapter& chapter : chapters_) {
      if (chapter.Title.empty()) continue;
      const int level = book_.HeadingLevel(chapter.First);
      while (open.back().first >= level) open.pop_back();
      const std::string number = std::to_string(++count);
      TXML* point = Add(open.back().second, "navPoint", {{"id", "navpoint-" + number}, {"playOrder", number}});
      Add(Add(point, "navLabel"), "text", {}, chapter.Title);
      // A merged chapter begins inside a file that it shares, so its address needs the anchor as
      // well.
      Add(point, "content", {{"src", chapter.Merged ? chapter.File + "#" + chapter.Anchor() : chapter.File}});
      depth = std::max(depth, open.size());
      open.emplace_back(level, point);
    }
    // Must equal the identifier in the description, by which readers match the two files.
    Add(head, "meta", {{"name", "dtb:uid"}, {"content", WideToUtf8(options_.Identifier)}});
    Add(head, "meta", {{"name", "dtb:depth"}, {"content", std::to_string(depth)}});
    for (const char* name : {"dtb:totalPageCount", "dtb:maxPageNumber"})
      Add(head, "meta", {{"name", name}, {"content", "0"}});
    return ncx.ToText(std::string(Prolog).append(NcxType), true);
  }

  const TBook book_;
  TSaveDocAsEbook_Options options_;
  std::vector<TChapter> chapters_;
  TWrittenChapters written_;
  std::vector<TStyleSheet::TFontFile> fonts_;
};

}  // namespace
}  // namespace epub

void ExportEbook(TDocFiles& doc, const std::u16string& fileName, const TSaveDocAsEbook_Options& options) {
  epub::TPackage package(doc, options);
  // The whole book is in memory before saving begins, so an exception from Write comes before the
  // file is touched. Missing fonts don't stop the export; they are reported once the book is
  // saved.
  SaveExportedFile(fileName, package.Write());
  if (package.MissingFonts.empty()) return;
  std::string message = "Ces polices n'ont pas pu être intégrées à l'eBook, faute de leurs fichiers :\r";
  for (const std::u16string& name : package.MissingFonts) message += "\r" + WideToUtf8(name);
  Host().ShowMessageBox(message, bkInformation, bbOk);
}
