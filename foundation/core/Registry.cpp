#include "foundation/core/Registry.h"

#include <map>

#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Text.h"

namespace {

// One line a value: the key's path, the name and the value, separated by tabs. The whole is read and written at once:
// it holds a few dozen lines, and another instance may have changed it.
using TValues = std::map<std::pair<std::string, std::string>, std::string>;

std::u16string GetPath() { return GetAppFolder(AppDataFolder) + u"registry"; }

std::string Escape(std::string_view text) {
  std::string result;
  for (const char c : text) {
    switch (c) {
      case '\t':
        result += "%09";
        break;
      case '\n':
        result += "%0A";
        break;
      case '%':
        result += "%25";
        break;
      default:
        result += c;
    }
  }
  return result;
}

std::string Unescape(std::string_view text) {
  return ReplaceTextA(ReplaceTextA(ReplaceTextA(text, "%09", "\t"), "%0A", "\n"), "%25", "%");
}

TValues Load() {
  TValues values;
  const std::string text = LoadFileBytes(GetPath());
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find('\n', start), text.size());
    const std::string_view line = std::string_view(text).substr(start, end - start);
    const size_t first = line.find('\t'), second = line.find('\t', first + 1);
    if (first != line.npos && second != line.npos) {
      values[{Unescape(line.substr(0, first)), Unescape(line.substr(first + 1, second - first - 1))}] =
          Unescape(line.substr(second + 1));
    }
    start = end + 1;
  }
  return values;
}

bool Save(const TValues& values) {
  std::string text;
  for (const auto& [place, value] : values) {
    text.append(Escape(place.first)).append("\t").append(Escape(place.second)).append("\t").append(Escape(value)) +=
        '\n';
  }
  try {
    SaveFileBytes(GetPath(), text);
    return true;
  } catch (const EAbort&) {
    return false;
  }
}

bool LiesIn(std::string_view key, std::string_view parent) {
  return key.starts_with(parent) && (key.size() == parent.size() || key[parent.size()] == '\\');
}

}  // namespace

std::string TRegistry::Resolve(std::string_view path) const {
  if (path.starts_with('\\')) return std::string(path.substr(1));
  return path_.empty() ? std::string(path) : path_ + "\\" + std::string(path);
}

void TRegistry::OpenKey(std::string_view path) { path_ = Resolve(path); }

bool TRegistry::KeyExists(std::string_view path) const {
  const std::string key = Resolve(path);
  for (const auto& [place, value] : Load()) {
    if (LiesIn(place.first, key)) return true;
  }
  return false;
}

void TRegistry::DeleteKey(std::string_view path) {
  if (path.empty() || path == "\\") return;
  const std::string key = Resolve(path);
  TValues values = Load();
  std::erase_if(values, [&](const auto& entry) { return LiesIn(entry.first.first, key); });
  Save(values);
}

bool TRegistry::ValueExists(std::string_view name) const { return Load().contains({path_, std::string(name)}); }

int32_t TRegistry::ReadInteger(std::string_view name) const { return StrToIntDef(ReadString(name), 0); }

std::string TRegistry::ReadString(std::string_view name) const {
  const TValues values = Load();
  const auto value = values.find({path_, std::string(name)});
  return value != values.end() ? value->second : std::string();
}

bool TRegistry::WriteInteger(std::string_view name, int32_t value) { return WriteString(name, std::to_string(value)); }

bool TRegistry::WriteString(std::string_view name, std::string_view text) {
  TValues values = Load();
  values[{path_, std::string(name)}] = text;
  return Save(values);
}
