/*
 * Holds the settings as sections of named strings and converts between these and the text of the
 * file. Reading and writing work on the section opened last, whose full name, prefix included, is
 * in current_. The maps find sections and values, while order_ and Names keep the order for
 * GetText, so each pair has to change together. Open a section before writing: one that is missing
 * from order_ would not reach the file.
 */
#include "foundation/settings/Settings.h"

#include <algorithm>

#include "foundation/files/Environment.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"

namespace {

// The sections of the oldest layout stood below this path.
constexpr std::string_view OldPrefix = "\\Software\\Veltrano Word Processor\\";

// "||" stands for a line break. Where the text itself has two bars, a unit separator keeps them apart (when asked for).
std::string JoinLines(std::string_view text, bool separateBars) {
  // With separateBars, "a||b" is stored as "a|", 0x1F, "|b", so that ReadText does not take the
  // bars for a line break. A bar right after a line break is kept apart in the same way.
  std::string line;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\r' || text[i] == '\n') {
      if (text.substr(i, 2) == "\r\n") ++i;
      line += "||";
    } else {
      if (separateBars && text[i] == '|' && line.ends_with('|')) line += '\x1F';
      line += text[i];
    }
  }
  return line;
}

}  // namespace

TSettingsStorage::TSettingsStorage(std::u16string_view fileName) { Parse(LoadFileBytes(fileName)); }

void TSettingsStorage::Parse(std::string_view text) {
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  TSection* section = nullptr;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
    // Only one character of the line end goes, so CR LF leaves an empty line behind, which the
    // length check skips. That check also passes over "A=", which has two characters.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.size() <= 2) continue;
    if (line[0] == '[') {
      OpenSection(line.substr(1, line.size() - 2));
      // The pointer stays valid while other sections are added, as std::map does not move its
      // elements. It is null until the first section line, and values before that are ignored.
      section = &sections_[current_];
    } else if (const size_t equals = line.find('='); section && equals != line.npos) {
      // The first '=' divides, so "Key=a=b" gives the value "a=b".
      section->Set(line.substr(0, equals), line.substr(equals + 1));
    }
  }
  // Set only after the loop, which has stored the sections under their full names. From here on
  // callers use the same short names for both layouts.
  if (SectionExists(std::string(OldPrefix).append("Internal"))) prefix_ = OldPrefix;
  for (const char* name : {"Internal", "General"}) {
    OpenSection(name);
    // What "Internal" says is the default for "General", so a number in "General" wins. "General"
    // is still open afterwards.
    lastRunVersion_ = ReadInt("LastRunVer", lastRunVersion_);
  }
}

std::string TSettingsStorage::GetText() const {
  std::string text;
  for (const std::string& name : order_) {
    const TSection& section = sections_.find(name)->second;
    if (section.Names.empty()) continue;
    if (!text.empty()) text += "\r\n\r\n";
    text.append("[").append(name).append("]");
    for (const std::string& key : section.Names)
      text.append("\r\n").append(key).append("=").append(section.Values.find(key)->second);
  }
  return text;
}

void TSettingsStorage::SaveToFile(std::u16string_view fileName) const {
  SaveFileBytes(fileName, AddUtf8Bom(GetText()));
}

// --- Sections

void TSettingsStorage::OpenSection(std::string_view name) {
  // The prefix is taken in here, so PushPath and PopPath don't move the open section; they count
  // from the next OpenSection on.
  current_ = prefix_ + std::string(name);
  if (sections_.try_emplace(current_).second) order_.push_back(current_);
}

bool TSettingsStorage::SectionExists(std::string_view name) const {
  const auto section = sections_.find(prefix_ + std::string(name));
  return section != sections_.end() && !section->second.Names.empty();
}

void TSettingsStorage::PushPath(std::string_view subPath) {
  prefixLengths_.push_back(prefix_.size());
  prefix_ += subPath;
}

void TSettingsStorage::PopPath() {
  // Needs a matching PushPath: back() of an empty vector is undefined.
  prefix_.resize(prefixLengths_.back());
  prefixLengths_.pop_back();
}

// --- Reading

const std::string* TSettingsStorage::Find(std::string_view name) const {
  const auto section = sections_.find(current_);
  return section == sections_.end() ? nullptr : section->second.Find(name);
}

const std::string* TSettingsStorage::TSection::Find(std::string_view name) const {
  const auto value = Values.find(name);
  return value == Values.end() ? nullptr : &value->second;
}

bool TSettingsStorage::Has(std::string_view name) const { return Find(name) != nullptr; }

bool TSettingsStorage::ReadBool(std::string_view name, bool defaultValue) const {
  const std::string* const value = Find(name);
  // A stored "0", "true" or empty value is false; the default is for a missing name.
  return value ? value->starts_with('1') : defaultValue;
}

int TSettingsStorage::ReadInt(std::string_view name, int defaultValue) const {
  const std::string* const value = Find(name);
  return value ? StrToIntDef(*value, defaultValue) : defaultValue;
}

int TSettingsStorage::ReadIntRange(std::string_view name, int min, int defaultValue, int max) const {
  const int value = ReadInt(name, defaultValue);
  // With the limits 1 and 500 and the default 15, a stored 0 becomes 1 and 900 becomes 500.
  return value == defaultValue ? value : std::clamp(value, min, max);
}

std::string TSettingsStorage::ReadString(std::string_view name, std::string_view defaultValue) const {
  const std::string* const value = Find(name);
  return value ? *value : std::string(defaultValue);
}

std::u16string TSettingsStorage::ReadText(std::string_view name, std::u16string_view defaultValue) const {
  const std::string* const value = Find(name);
  if (!value) return std::u16string(defaultValue);
  const std::u16string text = Version() > 40199999 ? Utf8ToWide(*value) : CodePageToWide(*value, UserAnsiCodePage);
  // Line breaks come first: with 0x1F removed earlier, two bars of the text itself would meet and
  // turn into a break.
  return RemoveCharW(PipesToLineBreaksW(text), u'\x1F');
}

std::u16string TSettingsStorage::ReadPath(std::string_view name) const { return DecodeStoredPath(ReadText(name)); }

std::string TSettingsStorage::ReadBinary(std::string_view name) { return HexToBytes(ReadLongString(name)); }

std::string TSettingsStorage::ReadLongString(std::string_view name, std::string_view defaultValue) {
  if (lastRunVersion_ >= 40200004) return ReadString(name, defaultValue);
  // Old versions cut long values into the values "0", "1"... of a section of their own.
  const std::string opened = current_;
  OpenSection(name);
  const int count = ReadInt("Count", -1);
  // A missing "Count" gives the default, but a stored 0 gives an empty text.
  std::string text(count < 0 ? defaultValue : std::string_view());
  for (int i = 0; i < count; ++i) text += ReadString(std::to_string(i));
  // Put back directly, because the name already contains the prefix and OpenSection would add it
  // again.
  current_ = opened;
  return text;
}

// --- Writing

void TSettingsStorage::TSection::Set(std::string_view name, std::string_view value) {
  // Only a new name goes into Names, so a value written twice keeps its first place and appears
  // once in the file.
  if (Values.insert_or_assign(std::string(name), std::string(value)).second) Names.emplace_back(name);
}

void TSettingsStorage::TSection::Remove(std::string_view name) {
  // Both must go: GetText looks up each of Names in Values without checking that it is there.
  std::erase(Names, name);
  Values.erase(std::string(name));
}

void TSettingsStorage::WriteInt(std::string_view name, int64_t value) { WriteString(name, std::to_string(value)); }

void TSettingsStorage::WriteString(std::string_view name, std::string_view value) {
  sections_[current_].Set(name, JoinLines(value, false));
}

void TSettingsStorage::WriteText(std::string_view name, std::u16string_view value) {
  // Working on bytes is enough, since in UTF-8 a bar, CR or LF is never part of another character.
  sections_[current_].Set(name, JoinLines(WideToUtf8(value), true));
}

void TSettingsStorage::WritePath(std::string_view name, std::u16string_view path) {
  if (!path.empty()) WriteText(name, EncodeStoredPath(path));
}

void TSettingsStorage::WriteBinary(std::string_view name, std::string_view bytes) {
  // Hex digits contain neither bars nor line breaks, so JoinLines is not needed.
  sections_[current_].Set(name, BytesToHex(bytes));
}

void TSettingsStorage::Remove(std::string_view name) { sections_[current_].Remove(name); }
