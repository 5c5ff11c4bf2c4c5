// Packs files into one assembler source, which the build turns into an object of the program.
//   PackResources OUTPUT FOLDER THEME ICONS [TYPE FILE]...
// Every file FOLDER/TYPE/.../NAME.EXTENSION becomes the resource NAME of TYPE. README files are left out, and so are
// Commands.txt, which is packed as the tables made of it, and files right in FOLDER.
// ICONS is a table: each of its lines "NAME ICON [+BADGE]" takes a picture from FOLDER/icons, or else from the icon
// theme in the folder THEME, as drawn for 16 and for 22 pixels (types icons16 and icons22), and a small sign for its
// corner from FOLDER/badges (type iconbadges). Files that the build has made are named one by one, each after its type.
// Layout, read by platform/system/Resources.cpp: the number of resources, for each by order of its key (four 32-bit
// numbers) where its key and its bytes begin and how long they are, the keys ("type/name" in lower case), the bytes.
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <sstream>
#include <string>

namespace fs = std::filesystem;

static std::string Lower(std::string text) {
  for (char& c : text) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 0x20) : c;
  return text;
}

static std::map<std::string, std::string> resources;
static bool failed = false;

static void Report(const fs::path& file, const std::string& text) {
  std::cerr << file.native() << ": error: " << text << "\n";
  failed = true;
}

static void Add(const std::string& type, const std::string& name, const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  if (!resources.emplace(Lower(type + "/" + name), std::string{std::istreambuf_iterator<char>(file), {}}).second) {
    Report(path, "there is another resource " + type + "/" + name);
  }
}

static void AddIcons(const fs::path& table, const fs::path& folder, const fs::path& theme) {
  std::ifstream file(table);
  for (std::string line, name, icon; std::getline(file, line);) {
    std::istringstream words(line);
    if (!(words >> name >> icon)) continue;
    if (std::string badge; words >> badge) {
      const fs::path path = folder / "badges" / (badge.substr(1) + ".svg");
      if (fs::exists(path))
        Add("iconbadges", name, path);
      else
        Report(table, "there is no badge " + badge);
    }
    if (const fs::path own = folder / "icons" / (icon + ".svg"); fs::exists(own)) {
      Add("icons22", name, own);
      continue;
    }
    const fs::path small = theme / "actions/16" / (icon + ".svg"), large = theme / "actions/22" / (icon + ".svg");
    if (!fs::exists(large)) {
      Report(table, "the theme has no icon " + icon);
      continue;
    }
    Add("icons22", name, large);
    if (fs::exists(small)) Add("icons16", name, small);
  }
}

int main(int count, char** words) {
  if (count < 5) return 2;
  const fs::path folder = words[2];
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    const fs::path inside = entry.path().lexically_relative(folder);
    if (!entry.is_regular_file() || !inside.has_parent_path() || inside.stem() == "README" ||
        inside.stem() == "Commands")
      continue;
    Add(*inside.begin(), inside.stem(), entry.path());
  }
  AddIcons(words[4], folder, words[3]);
  for (int i = 5; i + 1 < count; i += 2) Add(words[i], fs::path(words[i + 1]).stem(), words[i + 1]);

  std::string keys, bytes, index;
  const auto number = [&](size_t value) {
    for (int shift = 0; shift < 32; shift += 8) index += static_cast<char>(value >> shift & 0xFF);
  };
  size_t keysLength = 0;
  for (const auto& [key, content] : resources) keysLength += key.size();
  const size_t keysStart = 4 + 16 * resources.size(), bytesStart = (keysStart + keysLength + 15) / 16 * 16;
  number(resources.size());
  std::map<std::string_view, size_t> places;  // equal files (one icon for several commands) are packed once
  for (const auto& [key, content] : resources) {
    const auto [place, added] = places.emplace(content, bytesStart + bytes.size());
    number(keysStart + keys.size());
    number(key.size());
    number(place->second);
    number(content.size());
    keys += key;
    if (added) bytes += content;
    if (added) bytes.resize((bytes.size() + 16) / 16 * 16);  // aligned, and always with a zero behind
  }
  keys.resize(bytesStart - keysStart);

  const std::string data = std::string(words[1]) + ".data";
  std::ofstream(data, std::ios::binary) << index << keys << bytes;
  std::ofstream source(words[1]);
  source << ".section .rodata\n.balign 16\n.globl ProgramResources\n.hidden ProgramResources\nProgramResources:\n"
         << ".incbin \"" << data << "\"\n.section .note.GNU-stack,\"\",@progbits\n";
  return source.good() && !failed ? 0 : 1;
}
