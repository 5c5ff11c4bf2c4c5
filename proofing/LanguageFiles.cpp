/*
 * Turns a language into the path of its dictionary, by listing two folders and reading the
 * languages from the file names. KindOf says how the names of a kind are built, FilesOf lists the
 * matching files once and keeps them in foundFiles, and FindLanguageFile ranks that list for the
 * language asked for. The list of languages and the message about a missing file go through the
 * same search, so they agree with it. A file that is added later stays unseen until
 * ForgetLanguageFiles empties the cache. The word lists at the end don't use the cache.
 */
#include "proofing/LanguageFiles.h"

#include <algorithm>
#include <array>
#include <optional>

#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Formats.h"
#include "foundation/managers/Languages.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/Nls.h"

namespace {

// The files of a kind are named Prefix + language + Suffix.
struct TKind {
  // Ends with a slash, since FilesOf appends the file name directly.
  const char16_t* Folder;
  std::string_view Prefix, Suffix;
  const char *Package, *Missing;
  std::vector<std::string_view> PackagesWithCountry;  // the first of a language stands for its other countries
};

const TKind& KindOf(TLanguageData kind) {
  static const TKind spelling{
      u"hunspell/",
      "",
      ".dic",
      "hunspell-",
      "Aucun vérificateur orthographique",
      {"en-us", "en-gb", "en-au", "en-ca", "en-za", "de-de", "de-at", "de-ch", "pt-pt", "pt-br"}};
  static const TKind hyphenation{u"hyphen/",
                                 "hyph_",
                                 ".dic",
                                 "hyphen-",
                                 "Aucun dictionnaire de coupe de mots",
                                 {"en-us", "en-gb", "pt-pt", "pt-br"}};
  static const TKind synonyms{
      u"mythes/", "th_", "_v2.dat", "mythes-", "Aucun dictionnaire de synonymes", {"en-us", "en-au", "pt-pt", "pt-br"}};
  return kind == ldSpelling ? spelling : kind == ldHyphenation ? hyphenation : synonyms;
}

struct TLanguageFile {
  std::string Tag;  // "fr-fr", "fr"
  std::u16string Path;
};

// In lower case like the tags FilesOf stores, so that both can be compared with ==.
std::string TagOf(int32_t language) { return LowerCaseAsciiA(LcidToLangTag(static_cast<LCID>(language))); }
std::string WithoutCountry(std::string_view tag) { return std::string(tag.substr(0, tag.find('-'))); }

// References into a list outlive the adding of another kind, as map nodes don't move, but not
// ForgetLanguageFiles.
std::map<TLanguageData, std::vector<TLanguageFile>> foundFiles;

// The user's come first.
const std::vector<TLanguageFile>& FilesOf(TLanguageData data) {
  // The entry is made before the folders are read, so a kind without files is remembered as empty
  // and not looked for again.
  const auto [entry, isNew] = foundFiles.try_emplace(data);
  if (!isNew) return entry->second;
  const TKind& kind = KindOf(data);
  for (const std::u16string& folder : {GetAppFolder(SpellingFolder), LanguageFilesFolder + kind.Folder}) {
    for (const TFolderEntry& file : ListFolder(folder)) {
      const std::string name = WideToUtf8(file.Name);
      const size_t affixes = kind.Prefix.size() + kind.Suffix.size();
      // The length test refuses a name such as "hyph_.dic", which would leave an empty tag.
      if (!name.starts_with(kind.Prefix) || !name.ends_with(kind.Suffix) || name.size() <= affixes) continue;
      const std::string tag = ReplaceCharA(name.substr(kind.Prefix.size(), name.size() - affixes), '_', '-');
      // In the user's folder the kinds lie together, and spelling has no prefix: "hyph_fr.dic"
      // would pass as the tag "hyph-fr". Its first part has four letters, so it is left out here.
      if (WithoutCountry(tag).size() <= 3) entry->second.push_back({LowerCaseAsciiA(tag), folder + file.Name});
    }
  }
  return entry->second;
}

// Sublanguage 1 is the default one: 0x0C0C (fr-CA) becomes 0x040C (fr-FR).
int32_t MainVariant(int32_t language) {
  return static_cast<int32_t>(MAKELANGID(PRIMARYLANGID(static_cast<LCID>(language)), 1));
}

// "colour" and "color": neither country's dictionary can stand for the other's.
bool SpellsOtherwise(std::string_view language, std::string_view other) {
  // A tag without a country says nothing of its spelling, so it may stand for either side.
  if (language.find('-') == language.npos || other.find('-') == other.npos) return false;
  return std::ranges::any_of(std::array{"en-us", "pt-br"},
                             [&](std::string_view alone) { return (language == alone) != (other == alone); });
}

}  // namespace

std::u16string FindLanguageFile(TLanguageData kind, int32_t language) {
  if (language == NoProofing || language <= 0) return {};
  const std::string own = TagOf(language), plain = WithoutCountry(own), main = TagOf(MainVariant(language));
  const auto rank = [&](const TLanguageFile& file) {
    // The spelling test comes first because the main variant would win otherwise. For "en-au", a
    // file "en-us" gets 4 and "en-gb" gets 3, so the British one is taken; for hyphenation "en-us"
    // gets 2 and wins.
    return kind == ldSpelling && SpellsOtherwise(own, file.Tag) ? 4
           : file.Tag == own                                    ? 0
           : file.Tag == plain                                  ? 1
           : file.Tag == main                                   ? 2
           : WithoutCountry(file.Tag) == plain                  ? 3
                                                                : 4;
  };
  const auto& files = FilesOf(kind);
  // Among equal ranks min_element takes the first, so the order of FilesOf lets the user's file
  // win.
  const auto best = std::ranges::min_element(files, {}, rank);
  return best != files.end() && rank(*best) < 4 ? best->Path : std::u16string();
}

std::vector<int32_t> ListFileLanguages(TLanguageData kind) {
  std::vector<int32_t> named;
  for (const TLanguageFile& file : FilesOf(kind)) {
    const auto language = static_cast<int32_t>(LangTagToLcid(file.Tag));
    if (language > 0) named.push_back(language);
  }
  // The country is in the higher bits: 0x040C sorts before 0x080C. The first language to reach a
  // file is the one listed for it, so this order decides which name a shared file gets.
  std::ranges::sort(named);  // the main countries first
  named.insert(named.begin(), static_cast<int32_t>(UserLocale));
  std::vector<int32_t> languages;
  std::vector<TFileInfo> seen;  // most names are links to one file
  for (const int32_t language : named) {
    const TFileInfo file = GetFileInfo(FindLanguageFile(kind, language));
    // This also drops a language named twice, such as the user's own, since it leads to the same
    // file again.
    if (!file.Exists || std::ranges::any_of(seen, [&](const TFileInfo& other) { return other.SameAs(file); })) continue;
    seen.push_back(file);
    languages.push_back(language);
  }
  return languages;
}

void ForgetLanguageFiles() { foundFiles.clear(); }

std::string DescribeMissingFile(TLanguageData data, int32_t language) {
  const TKind& kind = KindOf(data);
  const std::string name = "la langue \"" + GetLanguageName(language) + "\"";
  // If the search finds a file, the caller's trouble must lie in its contents, so this is meant to
  // be asked after loading has failed.
  if (const std::u16string path = FindLanguageFile(data, language); !path.empty()) {
    return "Le fichier \"" + WideToUtf8(path) + "\" est endommagé : il ne peut pas servir pour " + name + ".";
  }
  const std::string text = std::string(kind.Missing) + " n'est installé pour " + name + ".";
  if (language == NoProofing) return text;
  const std::string own = TagOf(language), plain = WithoutCountry(own);
  const auto& special = kind.PackagesWithCountry;
  auto package = std::ranges::find(special, own);
  // For "en-nz" nothing matches exactly, so the first English entry gives "hunspell-en-us". French
  // isn't in the table and gives "hunspell-fr".
  if (package == special.end()) package = std::ranges::find(special, plain, WithoutCountry);
  return text + "\r\rInstallez le paquet Debian \"" + kind.Package +
         (package == special.end() ? plain : std::string(*package)) +
         "\", s'il existe, ou placez les fichiers de cette langue dans le dossier \"" +
         WideToUtf8(GetAppFolder(SpellingFolder)) + "\", puis relancez Veltrano.";
}

// --- The user's lists

std::u16string GetWordListSuffix(int32_t language) {
  // Countries of one language share a list: fr-FR and fr-CA both give " (fr)".
  return u" (" + Utf8ToWide(WithoutCountry(TagOf(MainVariant(language)))) + u")";
}

std::vector<std::u16string> ListEntries(std::u16string_view text) {
  std::vector<std::u16string> lines;
  while (!text.empty()) {
    // "\r\n" ends a line twice; the empty piece between is dropped, as is the one before a byte
    // order mark at the start.
    const size_t end = std::min(text.find_first_of(u"\r\n\uFEFF"), text.size());
    if (end > 0) lines.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

std::vector<std::u16string> LoadWordList(std::u16string_view path) {
  // A list that was never saved is an empty one, not an error.
  return GetFileInfo(path).Exists ? ListEntries(Utf8ToWide(LoadFileBytes(path))) : std::vector<std::u16string>();
}

bool SaveWordList(std::u16string_view path, const std::vector<std::u16string>& lines) {
  std::string text;
  for (const std::u16string& line : lines) text += WideToUtf8(line) + "\n";
  try {
    SaveFileBytes(path, text);
    return true;
  } catch (const std::exception&) {
    Host().ShowMessageBox("Impossible de créer le fichier \"" + WideToUtf8(path) + "\".", bkError, bbOk);
    return false;
  }
}
