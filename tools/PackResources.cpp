// Packs files into one assembler source, which the build turns into an object of the program.
//   PackResources OUTPUT FOLDER...
// Every file FOLDER/TYPE/.../NAME.EXTENSION becomes the resource NAME of TYPE. Files right in FOLDER and README files
// are left out. A later folder may not repeat a name of an earlier one.
// Layout, read by platform/system/Resources.cpp: the number of resources, for each by order of its key (four 32-bit
// numbers) where its key and its bytes begin and how long they are, the keys ("type/name" in lower case), the bytes.
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <string>

namespace fs = std::filesystem;

static std::string Lower(std::string text) {
  for (char& c : text) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 0x20) : c;
  return text;
}

int main(int count, char** words) {
  std::map<std::string, std::string> resources;
  for (int i = 2; i < count; ++i) {
    for (const auto& entry : fs::recursive_directory_iterator(words[i])) {
      const fs::path inside = entry.path().lexically_relative(words[i]);
      if (!entry.is_regular_file() || !inside.has_parent_path() || inside.stem() == "README") continue;
      const std::string key = Lower(*inside.begin()) + "/" + Lower(inside.stem());
      std::ifstream file(entry.path(), std::ios::binary);
      if (!resources.emplace(key, std::string{std::istreambuf_iterator<char>(file), {}}).second) {
        std::cerr << entry.path().native() << ": error: there is another resource " << key << "\n";
        return 1;
      }
    }
  }
  std::string keys, bytes, index;
  const auto number = [&](size_t value) {
    for (int shift = 0; shift < 32; shift += 8) index += static_cast<char>(value >> shift & 0xFF);
  };
  size_t keysLength = 0;
  for (const auto& [key, content] : resources) keysLength += key.size();
  const size_t keysStart = 4 + 16 * resources.size(), bytesStart = (keysStart + keysLength + 15) / 16 * 16;
  number(resources.size());
  for (const auto& [key, content] : resources) {
    number(keysStart + keys.size());
    number(key.size());
    number(bytesStart + bytes.size());
    number(content.size());
    keys += key;
    bytes += content;
    bytes.resize((bytes.size() + 16) / 16 * 16);  // aligned, and always with a zero behind
  }
  keys.resize(bytesStart - keysStart);

  const std::string data = std::string(words[1]) + ".data";
  std::ofstream(data, std::ios::binary) << index << keys << bytes;
  std::ofstream source(words[1]);
  source << ".section .rodata\n.balign 16\n.globl ProgramResources\n.hidden ProgramResources\nProgramResources:\n"
         << ".incbin \"" << data << "\"\n.section .note.GNU-stack,\"\",@progbits\n";
  return source.good() ? 0 : 1;
}
