// What a book says of itself, and how that is remembered from one export to the next.
#include <algorithm>
#include <cstring>

#include "formats/DocFiles.h"
#include "formats/interchange/epub/Ebook.h"
#include "foundation/files/Files.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"
#include "foundation/text/Text.h"

namespace {

using TOptions = TSaveDocAsEbook_Options;

// An entry is a row of records: a key, a count of bytes, and a text in UTF-16.
constexpr std::pair<std::string_view, std::u16string TOptions::*> Keys[] = {
    {"TTL", &TOptions::Title},       {"AUT", &TOptions::Author},    {"SUB", &TOptions::Subject},
    {"DSC", &TOptions::Description}, {"PBL", &TOptions::Publisher}, {"IDN", &TOptions::Identifier},
    {"CVR", &TOptions::Coverage},    {"RHT", &TOptions::Rights},    {"PRC", &TOptions::Price},
    {"DAT", &TOptions::Date}};
// The head of a record takes 7 bytes; the title "Go" makes a record of 11, with a count of 4.
constexpr size_t KeySize = 3, HeadSize = KeySize + sizeof(uint32_t);

// Puts what was said into the options. False for a document that has not been exported yet.
bool Recall(const std::u16string& key, TOptions& options) {
  // Members without a record keep the value they came with, so the caller's proposals show
  // through.
  const auto entry = EbookMetaList.find(key);
  if (entry == EbookMetaList.end()) return false;
  for (std::string_view rest = entry->second; rest.size() >= HeadSize;) {
    uint32_t size;
    std::memcpy(&size, rest.data() + KeySize, sizeof size);
    // At the end of the entry substr gives only what is left, and the step to the next record uses
    // that real size, so a count that is too large can't lead past the end.
    const std::string_view bytes = rest.substr(HeadSize, size);
    for (const auto& [name, member] : Keys) {
      if (!rest.starts_with(name)) continue;
      (options.*member).resize(bytes.size() / 2);
      std::memcpy((options.*member).data(), bytes.data(), bytes.size() / 2 * 2);
    }
    rest.remove_prefix(HeadSize + bytes.size());
  }
  return true;
}

TOptions DescribeByProperties(const TDocProps& props, std::u16string_view bookFile) {
  TOptions options{.Title = props.Title,
                   .Author = props.Author.empty() ? GeneralOptions.UsrName : props.Author,
                   .Subject = props.Subject,
                   .Description = props.Comments};
  // Trimming comes before the test of the title, so that a title of spaces also gives way to the
  // name of the book's file.
  for (const auto& [name, member] : Keys) TrimSpacesW(options.*member);
  if (options.Title.empty()) options.Title = ChangeFileExt(ExtractFileName(bookFile), u"");
  return options;
}

}  // namespace

TOptions ProposeEbookOptions(TDocFiles& doc, const std::u16string& key, std::u16string_view bookFile) {
  TOptions options = DescribeByProperties(doc.Props, bookFile);
  // For a document exported before, the remembered values lie over those of the properties. For a
  // new one, only publisher and rights are taken over from the document exported last, and the
  // date is today's.
  if (Recall(key, options)) return options;
  TOptions other;
  Recall(LoadSaveOptions.Ebook_LastSavedDoc, other);
  options.Publisher = other.Publisher;
  options.Rights = other.Rights;
  options.Date = Utf8ToWide(DateTimeToIsoText(Now()).substr(0, 10));
  return options;
}

void RememberEbookOptions(TDocFiles& doc, const std::u16string& key, std::u16string_view bookFile,
                          const TOptions& options) {
  const TOptions usual = DescribeByProperties(doc.Props, bookFile);
  // The entry exists even if nothing is added to it, and that alone marks the document as
  // exported.
  std::string& entry = EbookMetaList[key] = {};
  for (const auto& [name, member] : Keys) {
    // Only what differs from the properties is kept, so a later change of the properties still
    // shows in the next proposal. A field that the user emptied differs too: it is kept with a
    // count of 0 and stays empty.
    if (options.*member == usual.*member) continue;
    const auto size = static_cast<uint32_t>(2 * (options.*member).size());
    entry.append(name).append(reinterpret_cast<const char*>(&size), sizeof size);
    entry.append(reinterpret_cast<const char*>((options.*member).data()), size);
  }
  LoadSaveOptions.Ebook_LastSavedDoc = key;
}

bool IsEbookDate(std::u16string_view text) {
  std::u16string date(text);
  while (date.size() < 10) date += u"-01";
  // The test for digits comes first, as a number with a sign could pass as in range. The missing
  // parts were filled in before: "2005" grew to "2005-01-01", while "2005-5" grows to 12
  // characters and fails by its length.
  const auto within = [&](size_t from, size_t count, int most) {
    const std::u16string digits = date.substr(from, count);
    return digits.find_first_not_of(u"0123456789") == digits.npos && StrToIntDefW(digits, 0) >= 1 &&
           StrToIntDefW(digits, 0) <= most;
  };
  return date.size() == 10 && date[4] == u'-' && date[7] == u'-' && within(0, 4, 9999) && within(5, 2, 12) &&
         within(8, 2, 31);
}

std::u16string AuthorFileAs(std::u16string_view author) {
  // Each author is turned round separately, and an empty part brings no separator with it.
  if (const size_t end = author.find(u';'); end != author.npos) {
    const std::u16string first = AuthorFileAs(author.substr(0, end)), others = AuthorFileAs(author.substr(end + 1));
    return first + (first.empty() || others.empty() ? u"" : u"; ") + others;
  }
  std::vector<std::u16string> words;
  for (size_t from = 0; (from = author.find_first_not_of(u" ,", from)) != author.npos; from += words.back().size()) {
    words.emplace_back(author.substr(from, author.find_first_of(u" ,", from) - from));
  }
  if (words.size() < 2) return words.empty() ? u"" : words[0];
  const auto isOneOf = [](const std::u16string& word, std::initializer_list<std::u16string_view> list) {
    return std::ranges::count(list, UpperCaseW(word)) > 0;
  };
  const auto isSuffix = [&](const std::u16string& word) { return isOneOf(word, {u"JR", u"JR.", u"II", u"III"}); };
  const bool firm = std::ranges::count(words, u"&") > 0;
  // A comma between the first and the last word means that the surname stands in front already.
  // One behind the last word doesn't count.
  const bool parted = author.find(u',', author.find(words[0])) < author.rfind(words.back());
  if (firm || (parted && !isSuffix(words.back()))) {  // in order already
    std::u16string filed(author);
    TrimSpacesW(filed);
    return filed;
  }
  // In "Jean de La Fontaine" the last two words become one, so the result is "La Fontaine, Jean
  // de".
  if (words.size() > 2 && isOneOf(words.end()[-2], {u"LA", u"LE"})) {
    words.end()[-2] += u" " + words.back();
    words.pop_back();
  }
  // There are at least two words here, so the step back over a suffix stays inside: "Martin Luther
  // King, Jr." becomes "King, Martin Luther Jr.".
  const auto surname = words.end() - (isSuffix(words.back()) ? 2 : 1);
  std::u16string filed = *surname + u",";
  words.erase(surname);
  for (const std::u16string& word : words) filed += u" " + word;
  return filed;
}
