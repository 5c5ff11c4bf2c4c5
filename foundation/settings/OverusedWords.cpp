/*
 * Keeps the word lists by which repetitions are judged: the program's come from resources, the
 * user's from a compressed block in the settings. Load takes that block as it stands, and the
 * first GetLangData unpacks it through ParseStored. Save writes back either the untouched block or
 * a new one, made from the languages that differ from their defaults. In TWordGroups the lines and
 * the index are separate, so BuildIndex has to follow a change of Lines before GroupOf is asked.
 */
#include "foundation/settings/OverusedWords.h"

#include <algorithm>

#include "foundation/containers/Memory.h"
#include "foundation/containers/Strings.h"
#include "foundation/settings/Settings.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

TOverusedWordsOptions OverusedWords;

namespace {

constexpr int English = 9;
constexpr const char* EnglishPairs = "a,a\r\na,an\r\nan,an\r\nas,as\r\nof,of\r\nthe,the\r\nto,to";

// An empty text gives no parts, and a separator at the very end adds none: "a,b," gives "a" and
// "b", while "a,,b" keeps an empty part in the middle.
std::vector<std::u16string> SplitAt(std::u16string_view text, std::u16string_view separator) {
  std::vector<std::u16string> parts;
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    parts.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + separator.size(), text.size()));
  }
  return parts;
}

std::u16string JoinLines(const std::vector<std::u16string>& lines) {
  std::u16string text;
  for (const std::u16string& line : lines) text += (&line == &lines[0] ? u"" : u"\r\n") + line;
  return text;
}

std::vector<std::u16string> SortedLines(std::u16string_view text) {
  std::vector<std::u16string> lines = SplitAt(text, u"\r\n");
  std::sort(lines.begin(), lines.end());
  return lines;
}

std::vector<std::u16string> DefaultPairs(int lang) {
  return lang == English ? SortedLines(Utf8ToWide(EnglishPairs)) : std::vector<std::u16string>();
}

// The user's lists of a language, in the order in which they are stored.
std::array<std::u16string, 4> CustomTexts(const TOverusedWords_LangData& data) {
  return {data.CustomForms.GetText(), data.CustomHomophones.GetText(), JoinLines(data.AllowedPairs),
          JoinLines(data.IgnoredWords)};
}

}  // namespace

void TWordGroups::SetText(std::u16string_view text) { Lines = SplitAt(text, u"\r\n"); }

std::u16string TWordGroups::GetText() const { return JoinLines(Lines); }

// The index is in lower case, while Lines keep their spelling. With merging, "go,went" and
// "went,gone" become the one line "go,went,went,gone"; a line joins that of its first word already
// known. Without merging, a word belongs to the first line that has it.
void TWordGroups::BuildIndex(bool mergeLines) {
  index_.clear();
  for (size_t i = 0; i < Lines.size(); ++i) {
    const std::vector<std::u16string> words = SplitAt(LowerCaseW(Lines[i]), u",");
    size_t line = i;
    for (const std::u16string& word : words)
      if (const auto known = index_.find(word); mergeLines && line == i && known != index_.end())
        line = static_cast<size_t>(known->second);
    if (line != i) {
      Lines[line] += u"," + Lines[i];
      // The lines after this one are not indexed yet, so erasing it shifts no number that the
      // index holds. i steps back because the next line has moved into this place.
      Lines.erase(Lines.begin() + static_cast<std::ptrdiff_t>(i--));
    }
    for (const std::u16string& word : words) index_.try_emplace(word, static_cast<int>(line));
  }
}

std::vector<std::u16string> TWordGroups::GroupOf(std::u16string_view word) const {
  const auto place = index_.find(LowerCaseW(word));
  return place == index_.end() ? std::vector<std::u16string>()
                               : SplitAt(Lines[static_cast<size_t>(place->second)], u",");
}

TOverusedWords_LangData::TOverusedWords_LangData(int lang) : Lang(lang), AllowedPairs(DefaultPairs(lang)) {
  InflectedForms.SetText(Utf8ToWide(FindResource("txt", "inflectedforms_" + std::to_string(lang))));
  InflectedForms.BuildIndex(false);
  Homophones.SetText(Utf8ToWide(FindResource("txt", "homophones_" + std::to_string(lang))));
  Homophones.BuildIndex(false);
}

// The pairs are compared in order, which works because both lists are sorted. A user who removes
// all the English pairs has an empty list that differs from the default, so that is stored too.
bool TOverusedWords_LangData::IsCustomized() const {
  return !CustomForms.Lines.empty() || !CustomHomophones.Lines.empty() || !IgnoredWords.empty() ||
         AllowedPairs != DefaultPairs(Lang);
}

TOverusedWords_LangData& TOverusedWordsOptions::GetLangData(int lang) {
  ParseStored();
  // Only the primary language counts: 0x409 and 0x809 both give 9. The returned reference stays
  // good while other languages are added, but Load clears the map and ends it.
  std::unique_ptr<TOverusedWords_LangData>& data = languages_[lang & 0x3FF];
  if (!data) data = std::make_unique<TOverusedWords_LangData>(lang & 0x3FF);
  return *data;
}

void TOverusedWordsOptions::Load(TSettingsStorage& storage) {
  storage.OpenSection("OverusedWords");
  Flags = static_cast<uint8_t>(storage.ReadIntRange("Flags", 0, 0, 255));
  MinDistance = storage.ReadIntRange("MinDistance", 1, 15, 500);
  SentSize = storage.ReadIntRange("SentSize", 2, 25, 500);
  // In the old layout ReadBinary takes this name for a section that holds the value in pieces.
  stored_ = storage.ReadBinary(storage.HasOldLayout() ? "OverusedWords\\LangCustomData" : "CustomData");
  languages_.clear();
}

// The block holds, for each language, its number and four texts, each with its length. What follows damage is left out.
void TOverusedWordsOptions::ParseStored() {
  if (stored_.empty()) return;
  // Emptied before the loop, because GetLangData calls this method again: with stored_ still full,
  // the two would call each other without end.
  const std::string packed = std::exchange(stored_, {});
  try {
    const std::string bytes = DecompressBuf(packed);
    for (TByteReader reader(bytes); !reader.AtEnd();) {
      const auto lang = static_cast<int>(reader.Read<uint32_t>() & 0x3FF);
      std::array<std::u16string, 4> texts;
      for (std::u16string& text : texts) text = Utf8ToWide(reader.ReadBytes(reader.Read<uint32_t>()));
      // Asked for after all four texts are read, so a language that breaks off in the middle
      // changes nothing.
      TOverusedWords_LangData& data = GetLangData(lang);
      data.CustomForms.SetText(texts[0]);
      data.CustomForms.BuildIndex(true);
      data.CustomHomophones.SetText(texts[1]);
      data.CustomHomophones.BuildIndex(false);
      data.AllowedPairs = SortedLines(texts[2]);
      data.IgnoredWords = SortedLines(texts[3]);
    }
  } catch (const std::exception&) {
  }
}

void TOverusedWordsOptions::Save(TSettingsStorage& file) {
  file.OpenSection("OverusedWords");
  file.WriteInt("Flags", Flags);
  // 15 and 25 must stay equal to the defaults in Load, or a value left out here would come back as
  // another.
  if (MinDistance != 15) file.WriteInt("MinDistance", MinDistance);
  if (SentSize != 25) file.WriteInt("SentSize", SentSize);
  // No language has been asked for since Load, so the block goes back as it was read.
  if (!stored_.empty()) return file.WriteBinary("CustomData", stored_);
  TMemory block;
  for (const auto& [lang, data] : languages_) {
    if (!data->IsCustomized()) continue;
    block.AppendDWord(static_cast<uint32_t>(lang));
    for (const std::u16string& text : CustomTexts(*data)) {
      const std::string bytes = WideToUtf8(text);
      // The length counts UTF-8 bytes, not characters: "é" is stored with 2.
      block.AppendDWord(static_cast<uint32_t>(bytes.size()));
      block.AppendString(bytes);
    }
  }
  if (block.Length() > 0) file.WriteBinary("CustomData", CompressToMemoryStream(block.Data(), block.Length())->Bytes());
}
