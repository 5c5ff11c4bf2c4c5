/*
 * Keeps address books as plain text, with blank lines between the addresses, and turns CSV data
 * into addresses for them. Loading decodes the bytes, splits them into trimmed lines and gathers
 * neighbouring lines into one address; saving joins them in the same form. CSV takes another path:
 * ParseCsv makes records of fields, and FillAddressPattern puts the fields of one record into a
 * pattern by column name. A blank line ends an address, so text must go through CleanAddress
 * before it is stored as one.
 */
#include "formats/addresses/AddressBooks.h"

#include <algorithm>
#include <map>
#include <optional>

#include "formats/native/text/CodePageGuess.h"
#include "formats/native/text/TextWriter.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace {

constexpr std::u16string_view Extension = u".txt";

// A byte order mark decides. Without one, the bytes count as UTF-8 only if they survive the way
// there and back unchanged; otherwise the code page is guessed.
std::u16string Decode(std::string_view bytes) {
  for (const TTextCodec codec : {tcUtf8WithBom, tcUtf16, tcUtf16BigEndian}) {
    if (bytes.starts_with(ByteOrderMark(codec))) return DecodeText(bytes.substr(ByteOrderMark(codec).size()), codec);
  }
  std::u16string text = Utf8ToWide(bytes);
  return WideToUtf8(text) == bytes ? text : DecodeText(bytes, GuessCodePage(bytes));
}

// Counts in the first line that isn't empty, outside of quotes: Name;"City, Country";Zip has two
// semicolons and no comma that counts. On a tie the earlier one in the list wins, so a single
// column gives a comma.
char16_t FindSeparator(std::u16string_view text) {
  std::map<char16_t, int> counts;
  bool quoted = false;
  for (const char16_t c : text.substr(std::min(text.find_first_not_of(u"\r\n"), text.size()))) {
    quoted ^= c == u'"';
    if (!quoted && (c == u'\r' || c == u'\n')) break;
    counts[c] += !quoted;
  }
  return std::max({u',', u';', u'\t'}, [&](char16_t a, char16_t b) { return counts[a] < counts[b]; });
}

// Files for spreadsheets may begin with a line that says it: "sep=;".
std::optional<char16_t> TakeNamedSeparator(std::u16string& text) {
  constexpr std::u16string_view start = u"sep=";
  const size_t end = std::min(text.find_first_of(u"\r\n"), text.size());
  if (end != start.size() + 1 || LowerCaseW(text.substr(0, start.size())) != start) return std::nullopt;
  const char16_t separator = text[start.size()];
  // The line break stays and becomes an empty record, which ParseCsv drops.
  text.erase(0, end);
  return separator;
}

}  // namespace

std::vector<std::u16string> ListAddressBooks() {
  std::vector<std::u16string> files;
  for (const TFolderEntry& entry : ListFolder(AddressBookFolder())) {
    if (!entry.Folder && entry.Name.ends_with(Extension)) files.push_back(AddressBookFolder() + entry.Name);
  }
  std::ranges::sort(
      files, [](const auto& a, const auto& b) { return CompareTextW(AddressBookName(a), AddressBookName(b)) < 0; });
  return files;
}

std::u16string AddressBookFile(std::u16string_view name) { return AddressBookFolder().append(name).append(Extension); }

std::u16string AddressBookName(std::u16string_view file) { return ChangeFileExt(ExtractFileName(file), u""); }

std::vector<std::u16string> SplitLines(std::u16string_view text) {
  std::vector<std::u16string> lines;
  // A "\r\n" is one break, so "a\r\n\r\nb" gives "a", "" and "b". A break at the very end adds no
  // empty line.
  for (size_t start = 0, end; start < text.size(); start = end + 1 + (text.substr(end, 2) == u"\r\n")) {
    end = std::min(text.find_first_of(u"\r\n", start), text.size());
    TrimSpacesW(lines.emplace_back(text.substr(start, end - start)));
  }
  return lines;
}

// Drops empty lines, also those inside, as LoadAddressBook would split the address there.
std::u16string CleanAddress(std::u16string_view text) {
  std::u16string address;
  for (const std::u16string& line : SplitLines(text))
    address += (address.empty() || line.empty() ? u"" : u"\r\n") + line;
  return address;
}

std::u16string JoinAddresses(const TAddresses& addresses) {
  std::u16string text;
  for (const std::u16string& address : addresses) text += (text.empty() ? u"" : u"\r\n") + address + u"\r\n";
  return text;
}

TAddresses LoadAddressBook(std::u16string_view file) {
  TAddresses addresses;
  bool goesOn = false;
  for (const std::u16string& line : SplitLines(Decode(LoadFileBytes(file)))) {
    if (!line.empty()) {
      if (goesOn)
        addresses.back() += u"\r\n" + line;
      else
        addresses.push_back(line);
    }
    // Several blank lines in a row part addresses like a single one. This is true only after a
    // line was stored, so back() above has an element.
    goesOn = !line.empty();
  }
  return addresses;
}

void SaveAddressBook(std::u16string_view file, const TAddresses& addresses) {
  CreateDirectoryW(ExtractFilePath(file));
  // With the mark, Decode needs no guess when the file is loaded again.
  SaveFileBytes(file, AddUtf8Bom(WideToUtf8(JoinAddresses(addresses))));
}

// --- CSV

std::vector<TCsvRecord> ParseCsv(std::string_view bytes) {
  std::u16string text = Decode(bytes);
  const std::optional<char16_t> named = TakeNamedSeparator(text);
  const char16_t separator = named ? *named : FindSeparator(text);
  // There is one record with one field from the start, so that back().back() exists for the first
  // character.
  std::vector<TCsvRecord> records(1, TCsvRecord(1));
  bool quoted = false;
  for (size_t i = 0; i < text.size(); i++) {
    const char16_t c = text[i];
    std::u16string& field = records.back().back();
    // At the last character, text[i + 1] is the terminating null of the string, so this needs no
    // check of the length.
    if (quoted && c == u'"' && text[i + 1] == u'"') {
      // A doubled quote inside quotes stands for one: "a ""b""" gives a "b".
      field += text[i++];
    } else if (c == u'"' && (quoted || field.find_first_not_of(u' ') == field.npos)) {
      // A quote opens only where the field has nothing but blanks so far; in 5" pipe it is an
      // ordinary character. Separators and line breaks between quotes belong to the field.
      quoted = !quoted;
    } else if (!quoted && c == separator) {
      records.back().emplace_back();
    } else if (!quoted && (c == u'\r' || c == u'\n')) {
      records.emplace_back(1);
    } else {
      field += c;
    }
  }
  for (TCsvRecord& record : records) std::ranges::for_each(record, TrimSpacesW);
  // Also removes the empty record between "\r" and "\n", and lines of mere separators.
  std::erase_if(records, [](const TCsvRecord& record) { return std::ranges::all_of(record, &std::u16string::empty); });
  return records;
}

// With an empty Middle, "<First> <Middle> <Last>" gives "Ann Lee" with one blank. A name that
// isn't among the columns stays as it is written, and of equal names the first counts. Lines left
// empty go in CleanAddress.
std::u16string FillAddressPattern(std::u16string_view pattern, const TCsvRecord& names, const TCsvRecord& record) {
  std::u16string text;
  for (size_t i = 0; i < pattern.size(); i++) {
    const auto standsHere = [&](const std::u16string& name) {
      return pattern.substr(i).starts_with(u"<" + name + u">");
    };
    const auto name = pattern[i] == u'<' ? std::ranges::find_if(names, standsHere) : names.end();
    if (name == names.end()) {
      if (pattern[i] != u' ' || !text.ends_with(u' ')) text += pattern[i];  // one blank round an empty field
      continue;
    }
    // A record may be shorter than the names; a missing field counts as empty.
    if (const auto column = static_cast<size_t>(name - names.begin()); column < record.size()) text += record[column];
    // Together with the i++ of the loop this skips the name and both brackets: 5 characters for
    // "<Zip>". The inserted text isn't searched for names.
    i += name->size() + 1;
  }
  return CleanAddress(text);
}
