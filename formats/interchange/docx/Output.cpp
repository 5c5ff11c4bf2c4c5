/*
 * Builds a package in memory: an XML tree for each part, the list of content types, the
 * relationships that tie the parts together, and the bytes of pictures. The constructor makes the
 * main part first, because Main() is the front of parts_ and later parts are related from it.
 * Callers fill the trees they get back, and Pack then writes it all into one zip. NewPart enters a
 * content type along with each part, and Relate gives one id to each target within a part, so
 * equal links and pictures share it.
 */
#include "formats/interchange/docx/Output.h"

#include "document/model/Pictures.h"
#include "formats/interchange/docx/Vocabulary.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Metafile.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

// A value that begins with "/" stands below the root of the schemas.
constexpr std::pair<std::string_view, std::string_view> Namespaces[] = {
    {"mc", "/markup-compatibility/2006"},
    {"o", "urn:schemas-microsoft-com:office:office"},
    {"r", "/officeDocument/2006/relationships"},
    {"m", "/officeDocument/2006/math"},
    {"v", "urn:schemas-microsoft-com:vml"},
    {"wp14", "http://schemas.microsoft.com/office/word/2010/wordprocessingDrawing"},
    {"wp", "/drawingml/2006/wordprocessingDrawing"},
    {"w10", "urn:schemas-microsoft-com:office:word"},
    {"w", "/wordprocessingml/2006/main"},
    {"wne", "http://schemas.microsoft.com/office/word/2006/wordml"},
    {"w15", "http://schemas.microsoft.com/office/word/2012/wordml"},
    {"ve", "/markup-compatibility/2006"},
    {"sl", "/schemaLibrary/2006/main"},
    {"cp", "/package/2006/metadata/core-properties"},
    {"dc", "http://purl.org/dc/elements/1.1/"},
    {"dcterms", "http://purl.org/dc/terms/"},
    {"dcmitype", "http://purl.org/dc/dcmitype/"},
    {"xsi", "http://www.w3.org/2001/XMLSchema-instance"},
    {"vt", "/officeDocument/2006/docPropsVTypes"},
};

// A prefix must have its row in Namespaces, as the row found is used without a look at the end of
// the table.
void Declare(TXML* root, std::initializer_list<std::string_view> prefixes) {
  for (const std::string_view prefix : prefixes) {
    const auto known = std::ranges::find_if(Namespaces, [&](const auto& row) { return row.first == prefix; });
    root->AddSchemaAttr("xmlns:" + std::string(prefix), known->second);
  }
}

// Any kind but these three, such as "header", gets the long list. That one also names w15 as
// ignorable, which lets a program that doesn't know the namespace pass over its elements.
void DeclareFor(TXML* root, std::string_view kind) {
  if (kind == "styles") return Declare(root, {"r", "w"});
  if (kind == "settings") return Declare(root, {"o", "r", "m", "v", "w10", "w", "sl"});
  if (kind == "numbering") return Declare(root, {"ve", "o", "r", "m", "v", "wp", "w10", "w", "wne"});
  Declare(root, {"mc", "o", "r", "m", "v", "wp14", "wp", "w10", "w", "wne", "w15"});
  root->AddAttr("mc:Ignorable", "w15");
  root->PreserveSpace = true;
}

TXMLTree NewRelationships() {
  TXMLTree tree("Relationships");
  tree->AddSchemaAttr("xmlns", "/package/2006/relationships");
  return tree;
}

TXML* AddRelationship(TXMLTree& tree, std::string_view id, std::string_view type, std::string_view target) {
  TXML* entry = tree->AddChild("Relationship");
  entry->AddAttr("Id", id);
  entry->AddAttr("Type", type);
  entry->AddAttr("Target", target);
  return entry;
}

std::string_view MainPartType(std::u16string_view fileName) {
  const std::u16string ending = LowerCaseW(ExtractFileExt(fileName));
  const auto known = std::ranges::find(MainPartTypes, ending, [](const auto& row) { return row.first; });
  return (known != std::end(MainPartTypes) ? known : MainPartTypes)->second;
}

std::string PathOf(const TOutputPart& part) {
  return part.Name.find('/') == std::string::npos ? "word/" + part.Name : part.Name;
}

}  // namespace

TXML* AddVal(TXML* parent, std::string_view name, std::u16string_view value) {
  TXML* node = parent->AddChild(name);
  node->AddAttrW("w:val", value);
  return node;
}

TXML* AddVal(TXML* parent, std::string_view name, int64_t value) {
  return AddVal(parent, name, Utf8ToWide(std::to_string(value)));
}

// The bare element means on. Off has to be written out as 0, since leaving the element away would
// let a style's value show through.
void AddFlag(TXML* parent, std::string_view name, bool on) {
  if (on)
    parent->AddChild(name);
  else
    AddVal(parent, name, 0);
}

void AddOwnItem(TXML* parent, std::string_view name, std::string_view value) {
  TXML* item = parent->AddChild(name);
  item->IsComment = true;
  item->SetText(Utf8ToWide(value));
}

TOutput::TOutput(std::u16string_view fileName) : types_("Types"), relationships_(NewRelationships()) {
  types_->AddSchemaAttr("xmlns", "/package/2006/content-types");
  AddDefaultType("rels", "application/vnd.openxmlformats-package.relationships+xml");
  AddDefaultType("xml", "application/xml");
  DeclareFor(NewPart("document.xml", MainPartType(fileName), "w:document").Tree.Root(), "document");
  // The package's own relationships have fixed ids, rId1 here and rId2 to rId4 for the properties,
  // so each method that adds properties is for one call per package.
  AddRelationship(relationships_, "rId1", OoxmlRelNamespace("/officeDocument"), PathOf(Main()));
}

void TOutput::AddDefaultType(std::string_view extension, std::string_view contentType) {
  if (types_->FindChildWithAttr("Default", "Extension", Utf8ToWide(extension)) != XMLNullNode) return;
  TXML* entry = types_->AddChild("Default");
  entry->AddAttr("Extension", extension);
  entry->AddAttr("ContentType", contentType);
}

TOutputPart& TOutput::NewPart(std::string name, std::string_view contentType, std::string_view root) {
  // A deque doesn't move its elements when it grows at the end, so references handed out earlier
  // stay good while more parts are added.
  parts_.push_back({std::move(name), TXMLTree(root), NewRelationships(), {}});
  TXML* entry = types_->AddChild("Override");
  entry->AddAttr("PartName", "/" + PathOf(parts_.back()));
  entry->AddAttr("ContentType", contentType);
  return parts_.back();
}

std::string TOutput::Relate(TOutputPart& from, std::string_view type, const std::string& target, bool external) {
  // A new target gets an empty string here, which marks it as still without an id. The type isn't
  // part of the key: the same target asked for with another type gets the first id.
  std::string& id = from.Ids[target];
  if (id.empty()) {
    id = "rId" + std::to_string(relationshipCount_++);
    TXML* entry = AddRelationship(from.Relationships, id, OoxmlRelNamespace("/" + std::string(type)), target);
    // Without this the address would be looked for as a part of the package.
    if (external) entry->AddAttr("TargetMode", "External");
  }
  return id;
}

std::string TOutput::AddLink(TOutputPart& from, const std::string& address) {
  return Relate(from, "hyperlink", address, true);
}

TOutputPart& TOutput::AddPart(std::string_view kind, std::string_view root, std::string_view name) {
  TOutputPart& part = NewPart(std::string(name.empty() ? kind : name) + ".xml", OoxmlContentType(kind), root);
  DeclareFor(part.Tree.Root(), kind);
  // The target is relative to the folder of the main part: "styles.xml", not "word/styles.xml". A
  // kind that occurs more than once needs a different name each time, or two parts would share a
  // path.
  Relate(Main(), kind, part.Name);
  return part;
}

TXML* TOutput::AddCoreProperties() {
  const TOutputPart& part = NewPart("docProps/core.xml", CorePropertiesType, "cp:coreProperties");
  // These properties belong to the package and not to the main part, so the link stands in
  // relationships_ and its target is counted from the root.
  AddRelationship(relationships_, "rId2", OoxmlSchemaUrl("/package/2006/relationships/metadata/core-properties"),
                  part.Name);
  Declare(part.Tree.Root(), {"cp", "dc", "dcterms", "dcmitype", "xsi"});
  return part.Tree.Root();
}

TXML* TOutput::AddExtendedProperties() {
  const TOutputPart& part = NewPart("docProps/app.xml", ExtendedPropertiesType, "Properties");
  AddRelationship(relationships_, "rId3", OoxmlRelNamespace("/extended-properties"), part.Name);
  part.Tree->AddSchemaAttr("xmlns", "/officeDocument/2006/extended-properties");
  Declare(part.Tree.Root(), {"vt"});
  return part.Tree.Root();
}

TXML* TOutput::AddCustomProperties() {
  const TOutputPart& part = NewPart("docProps/custom.xml", CustomPropertiesType, "Properties");
  AddRelationship(relationships_, "rId4", OoxmlRelNamespace("/custom-properties"), part.Name);
  part.Tree->AddSchemaAttr("xmlns", "/officeDocument/2006/custom-properties");
  Declare(part.Tree.Root(), {"vt"});
  return part.Tree.Root();
}

std::string TOutput::AddPicture(TOutputPart& from, TShape& shape) {
  TDocGraphic& graphic = *shape.Graphic;
  std::string bytes = graphic.ReadData();
  if (graphic.Kind != pkMetafile && KindOfPicture(bytes) == pkNone && graphic.Load()) {
    bytes = ToPng(*graphic.GetBitmap());  // a file called it what it isn't
  }
  if (PicturesMemoryExceeded()) graphic.Unload();
  std::string kind = KindOfPicture(bytes) == pkJpeg ? "jpeg" : "png";
  // Leaves before a content type, a media entry or a relationship is made, so a picture without
  // bytes leaves no trace in the package.
  if (bytes.empty()) return {};
  if (graphic.Kind == pkMetafile) {
    kind = graphic.IsWindowsMetafile ? "wmf" : "emf";
    // A bare Windows metafile doesn't say how large it is; the header put before it carries the
    // natural size.
    if (graphic.IsWindowsMetafile)
      bytes = WithPlaceableHeader(bytes, shape.Props.NaturalWidth, shape.Props.NaturalHeight);
  }
  auto known = mediaNames_.find(bytes);
  if (known == mediaNames_.end()) {
    AddDefaultType(kind, (kind.ends_with("mf") ? "image/x-" : "image/") + kind);
    const std::string name = "media/image" + std::to_string(media_.size() + 1) + "." + kind;
    media_.emplace_back(name, std::move(bytes));
    // The key is a view of the bytes in media_, so it must be taken from there after the move and
    // not from the local string. As media_ is a deque, the bytes stay where the key points.
    known = mediaNames_.emplace(media_.back().second, name).first;
  }
  return Relate(from, "image", known->second);
}

std::string TOutput::Pack() {
  TMemoryStream memory;
  TZipFile zip;
  zip.Open(memory);
  const auto add = [&](const std::string& name, const TXMLTree& tree) {
    zip.AddBytes(tree.ToText(XMLProlog), Utf8ToWide(name));
  };
  add("[Content_Types].xml", types_);
  add("_rels/.rels", relationships_);
  for (const TOutputPart& part : parts_) {
    // Ids is filled by Relate, so a part that refers to nothing gets no relationship file.
    if (!part.Ids.empty()) add("word/_rels/" + part.Name + ".rels", part.Relationships);
    add(PathOf(part), part.Tree);
  }
  // Set after the XML has gone in: PNG and JPEG are compressed already and would hardly shrink.
  zip.Stored = true;
  for (const auto& [name, bytes] : media_) zip.AddBytes(bytes, Utf8ToWide("word/" + name));
  if (!zip.Finish()) throw Exception("Le document est trop grand pour être enregistré dans ce format.");
  return std::string(memory.Bytes());
}

}  // namespace docx
