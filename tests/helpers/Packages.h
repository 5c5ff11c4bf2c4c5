// Small DOCX and ODT files, made of the few parts that a test looks at.
#pragma once

#include <map>
#include <string>

#include "foundation/streams/XML.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"

using TEntries = std::map<std::string, std::string>;

// Entries are written in the order of the map, by name, not in the order in which a test lists
// them.
inline std::string Zipped(const TEntries& entries) {
  TMemoryStream memory;
  TZipFile zip;
  zip.Open(memory);
  for (const auto& [name, bytes] : entries) zip.AddBytes(bytes, Utf8ToWide(name));
  // A ZIP file ends with its directory, so the bytes are complete only after this.
  zip.Finish();
  return std::string(memory.Bytes());
}

// The counterpart of Zipped, for looking into what the program has written. Names are turned back
// into UTF-8 to serve as keys.
inline TEntries Unzipped(std::string_view bytes) {
  const TUnpackedZip zip(bytes);
  TEntries entries;
  for (const std::u16string& name : zip.Names()) zip.Read(name, entries[WideToUtf8(name)]);
  return entries;
}

// A word/document.xml among the others takes precedence over body, which is then ignored; the
// content types are replaced in any case.
inline std::string MakeDocx(const std::string& body, TEntries others = {}) {
  others["[Content_Types].xml"] = "<Types><Override PartName='/word/document.xml' ContentType='" +
                                  OoxmlContentType("document.main") + "'/></Types>";
  others.try_emplace("word/document.xml", "<w:document><w:body>" + body + "</w:body></w:document>");
  return Zipped(others);
}

// styles: what stands in the root of styles.xml.
inline std::string MakeOdt(const std::string& text, const std::string& automatic = {}, const std::string& styles = {},
                           TEntries others = {}) {
  // The type and the styles overwrite entries of the same name, while a content.xml that is passed
  // in stays and makes text and automatic unused.
  others["mimetype"] = "application/vnd.oasis.opendocument.text";
  others.try_emplace("content.xml", "<office:document-content><office:automatic-styles>" + automatic +
                                        "</office:automatic-styles><office:body><office:text>" + text +
                                        "</office:text></office:body></office:document-content>");
  others["styles.xml"] = "<office:document-styles>" + styles + "</office:document-styles>";
  return Zipped(others);
}
