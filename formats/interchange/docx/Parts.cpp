/*
 * Tells whether bytes are a word-processing package, and finds the parts of one that is being
 * read. A part is read at the first request for its name and kept, with its relationships already
 * resolved. Look-ups by type and by kind end in ByName, so they share that store, and a part that
 * is missing comes back with the null node instead of an error.
 */
#include "formats/interchange/docx/Parts.h"

#include "formats/interchange/docx/Docx.h"
#include "formats/interchange/docx/Vocabulary.h"
#include "foundation/text/Encoding.h"

namespace docx {

namespace {

constexpr const char16_t *ContentTypes = u"[Content_Types].xml", *UsualMainPart = u"word/document.xml";

// A file may call them as it likes.
constexpr TXMLPrefix Prefixes[] = {
    {u"http://schemas.openxmlformats.org/wordprocessingml/2006/main", "w"},
    {u"http://schemas.openxmlformats.org/officeDocument/2006/relationships", "r"},
    {u"http://schemas.openxmlformats.org/markup-compatibility/2006", "mc"},
    {u"http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing", "wp"},
    {u"http://schemas.openxmlformats.org/drawingml/2006/main", "a"},
    {u"http://schemas.openxmlformats.org/drawingml/2006/picture", "pic"},
    {u"http://schemas.openxmlformats.org/officeDocument/2006/math", "m"},
    {u"http://schemas.openxmlformats.org/package/2006/metadata/core-properties", "cp"},
    {u"http://schemas.openxmlformats.org/package/2006/content-types", ""},
    {u"http://schemas.openxmlformats.org/package/2006/relationships", ""},
    {u"http://schemas.openxmlformats.org/officeDocument/2006/extended-properties", ""},
    {u"urn:schemas-microsoft-com:vml", "v"},
    {u"urn:schemas-microsoft-com:office:office", "o"},
};

}  // namespace

// The main types are searched for as plain text in the list, without parsing it. An undamaged
// package that names none still passes if it has both the list and the usual main part.
bool Recognises(std::string_view bytes) {
  const TUnpackedZip zip(bytes);
  const std::string types = office::ReadSmallEntry(zip, ContentTypes);
  for (const auto& [ending, type] : MainPartTypes) {
    if (types.find(type) != std::string::npos) return true;
  }
  if (!zip.IsDamaged()) return zip.Contains(ContentTypes) && zip.Contains(UsualMainPart);
  // The content types may have gone with the end of the file.
  return std::ranges::any_of(zip.Names(), [](const std::u16string& name) { return name.starts_with(u"word/"); });
}

const TRelationship& TPart::Related(std::u16string_view id) const {
  static const TRelationship none;
  const auto found = Relationships.find(id);
  return found != Relationships.end() ? found->second : none;
}

// Takes the first main type whose part can be read, or else the usual path. main_ may point into
// parts_, because a std::map leaves its nodes in place as it grows.
TParts::TParts(TLoadContext& context) : TPackage(context), types_(ReadXML(ContentTypes, {.Prefixes = Prefixes})) {
  for (const auto& [ending, type] : MainPartTypes) {
    main_ = &ByType(type);
    if (main_->Root != XMLNullNode) return;
  }
  main_ = &ByName(UsualMainPart);
}

const TPart& TParts::ByName(const std::u16string& name, bool trimText) {
  // A part is read once, so trimText counts only at the first request for a name. One that can't
  // be read stays in the map too, with the null root.
  const auto [place, fresh] = parts_.try_emplace(name);
  TPart& part = place->second;
  if (!fresh) return part;
  part.Root = ReadXML(name, {.TrimText = trimText, .Prefixes = Prefixes});
  if (part.Root == XMLNullNode) return part;
  // Without a slash rfind gives npos, and npos + 1 is 0, so the folder is empty. For
  // "word/document.xml" the split is 5, and the relationships come from
  // "word/_rels/document.xml.rels".
  const size_t split = name.rfind(u'/') + 1;
  const std::u16string folder = name.substr(0, split);
  for (const TXML* entry : *ReadXML(folder + u"_rels/" + name.substr(split) + u".rels", {.Prefixes = Prefixes})) {
    const std::u16string_view target = entry->Attr("Target");
    // A hyperlink counts as external even without a TargetMode, so its address isn't resolved as a
    // path in the package.
    const bool external = entry->Attr("TargetMode") == u"External" || entry->Attr("Type").ends_with(u"/hyperlink");
    part.Relationships[entry->Attr("Id")] = {
        external ? office::TargetOfLink(target) : office::ResolvePath(folder, target), external};
  }
  return part;
}

const TPart& TParts::ByType(std::string_view contentType, bool trimText) {
  // The glossary of building blocks is a document of its own, with parts of the same types.
  const std::u16string type = Utf8ToWide(contentType);
  for (const TXML* entry : *types_) {
    if (entry->Name != "Override" || entry->Attr("ContentType") != type) continue;
    const std::u16string name = office::ResolvePath({}, entry->Attr("PartName"));
    if (name.find(u"glossary/") == std::u16string::npos) return ByName(name, trimText);
  }
  return ByName({});
}

const TPart& TParts::ByKind(std::string_view kind) {
  const TPart& part = ByType(OoxmlContentType(kind));
  // Helps where the content types don't list the part: "styles" is then sought as
  // "word/styles.xml".
  return part.Root != XMLNullNode ? part : ByName(u"word/" + Utf8ToWide(kind) + u".xml");
}

}  // namespace docx
