// A zip archive of XML parts and pictures, as DOCX and ODT files are, while it is read. All stays in memory. A part
// that is damaged gives what can be read of it, and the file counts as incomplete.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "formats/LoadContext.h"
#include "foundation/streams/XML.h"
#include "foundation/streams/Zip.h"

namespace office {

class TPackage {
 public:
  explicit TPackage(TLoadContext& context);

  std::string ReadBytes(const std::u16string& name);  // of a part; empty when there is none
  // The root of a part, good as long as the package; XMLNullNode when there is none.
  const TXML* ReadXML(const std::u16string& name, const TXMLReading& reading);
  // Null when it is missing or no picture that we can read; then something is lost.
  std::unique_ptr<TShape> ReadPicture(const std::u16string& name);

  // A few bytes of an archive can stand for any amount of memory. Whoever makes something of them tells how much that
  // takes, about; beyond all reason this raises an Exception.
  void Spend(size_t bytes);
  [[noreturn]] void Refuse(std::string_view reason) const;  // completes "Le fichier ... "

  void ShowProgress(int done, int count);

 private:
  void ShowPosition() const;

  TLoadContext& context_;
  TUnpackedZip zip_;
  std::map<std::u16string, TXMLTree> trees_;
  std::map<std::u16string, std::unique_ptr<TShape>> pictures_;  // null for one that can't be read
  size_t spent_ = 0;
  int64_t position_ = 0;  // of the file's bytes, as the progress display has it
  int steps_ = 0;
};

// The entry that a target names, seen from a folder of the package ("word/"). It never leads out of it.
std::u16string ResolvePath(std::u16string_view folder, std::u16string_view target);
std::u16string Unescaped(std::u16string_view target);  // "a%20b" gives "a b"
std::u16string TargetOfLink(
    std::u16string_view href);  // an address as it is, or the name of a file beside the document

// The bytes of a small entry, for recognising a file; what can be read of them.
std::string ReadSmallEntry(const TUnpackedZip& zip, std::u16string_view name);

// "-1.5cm" is a number and a unit. None when the text doesn't begin with a number.
struct TMeasure {
  double Number;
  std::u16string_view Unit;
};
std::optional<TMeasure> ParseMeasure(std::u16string_view text);
double TwipsPerUnit(std::u16string_view unit);  // 0 for what is no unit of length
int32_t Rounded(double number);                 // to the nearest; far within what 32 bits hold

constexpr TDocColor ColorFromRgb(int32_t rgb) { return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF); }

}  // namespace office
