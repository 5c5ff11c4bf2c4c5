// Makes from resources/commands/Commands.txt, which says how it is written, what the code and the program read:
//   MakeCommands COMMANDS FOLDER
// gives the headers FOLDER/ui/…CommandIds.h, one for each range of numbers, the tables Hints, ExtHints, HelpTopics and
// Categories in FOLDER/commands, and icons.txt. A file that stays the same is left alone, so that a new hint compiles
// nothing.
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

namespace fs = std::filesystem;

// A header of its own for each range, so that a new command compiles only what deals with its kind.
struct Range {
  // The range goes up to the First of the next entry, and that of the last entry is open.
  int First;
  const char *Header, *What;
};
// Must stay in ascending order, because main ends each range where the next begins: 2999 still
// goes to File, 3000 to Edit.
constexpr Range ranges[] = {{0, "File", "files and tools"},
                            {3000, "Edit", "editing, inserting and moving"},
                            {6000, "View", "the view"},
                            {9000, "Paragraph", "paragraphs, lists and styles"},
                            {12000, "Font", "fonts"},
                            {15000, "Object", "pictures, sections and tables"},
                            {90000, "Window", "windows"},
                            {100000, "Help", "the help"},
                            {150100, "Bar", "the parts of toolbars and the control board"},
                            {200000, "Value", "what is done with a parameter"}};

static std::string source;
static int lineNumber = 0;
static bool failed = false;

// Does not stop the run, so several mistakes are told at once. It only sets failed, which main
// looks at before it writes anything.
static void Report(const std::string& text) {
  std::cerr << source << ":" << lineNumber << ": error: " << text << "\n";
  failed = true;
}

static void Write(const fs::path& path, const std::string& text) {
  std::ifstream old(path, std::ios::binary);
  // Returning here keeps the time stamp of the old file, by which a build decides what to compile
  // again.
  if (old && std::string{std::istreambuf_iterator<char>(old), {}} == text) return;
  fs::create_directories(path.parent_path());
  if (!(std::ofstream(path, std::ios::binary) << text)) Report("can't write " + path.string());
}

// The text behind a word that a line must begin with; nothing for "-".
static std::string Take(const std::string& line, const std::string& word) {
  // A line that has nothing behind the word is an error too, so an empty line is refused even
  // where the word is empty. After the report a text is still returned, and reading goes on.
  if (line.compare(0, word.size(), word) != 0 || line.size() == word.size()) {
    Report("expected \"" + word + "…\"; \"-\" stands for what is meant to be missing");
  }
  const std::string text = line.size() > word.size() ? line.substr(word.size()) : "";
  return text == "-" ? "" : text;
}

// Reads the whole list into maps and strings first, checks it, and only then writes. It returns 2
// for a wrong call and 1 for mistakes in the list or a file that can't be written.
int main(int count, char** words) {
  if (count != 3) return 2;
  source = words[1];
  const fs::path folder = words[2];
  // Sorted by number, which the search for the bounds of each range relies on.
  std::map<int, std::string> ids;  // names in the code
  std::set<int> described;
  std::set<int> referred;
  std::string hints, extHints, topics, categories, icons;
  bool withHints = true;

  std::ifstream file(source);
  // Skips comment lines but hands over empty ones, because these end the description of a command.
  // All lines are counted, so that the reports name the right one.
  const auto nextLine = [&](std::string& line) {
    while (std::getline(file, line)) {
      lineNumber++;
      if (line.empty() || line[0] != '#') return true;
    }
    return false;
  };
  for (std::string line; nextLine(line);) {
    if (line.empty()) continue;
    std::istringstream first(line);
    if (line.compare(0, 3, "== ") == 0) {
      int category = 0, stored = 0;
      // A heading with two numbers opens a category. Any other is kept as a bare "#" and decides
      // whether the commands below it have hints; a numbered heading leaves that as it was.
      if (first.ignore(3) >> category >> stored) {
        categories += "\n" + std::to_string(category) + " " + std::to_string(stored) + ":";
      } else {
        categories += "\n#";
        withHints = line.find("Without a hint") == std::string::npos;
      }
      continue;
    }
    int id = 0;
    if (!(first >> id)) Report("a command begins with its number");
    const std::string number = std::to_string(id);
    categories += " " + number;
    std::string name;
    // A number alone offers a command that is described elsewhere, perhaps further down, so it can
    // be checked only after the last line.
    if (!(first >> name)) {
      referred.insert(id);
      continue;
    }
    if (!described.insert(id).second) Report("there is another command " + number);
    if (name != "-") ids[id] = "constexpr int " + name + " = " + number + ";\n";
    // Further names are set equal to the first: "7 cmA cmB" gives cmA = 7 and cmB = cmA.
    for (std::string other; first >> other;) ids[id] += "constexpr int " + other + " = " + name + ";\n";
    if (!withHints) continue;

    std::string text;
    // Each call uses up one line, so the order of the calls below is the order in the file: hint,
    // icon, help, purpose. At the end of the file Take gets an empty line and reports what it
    // expected.
    const auto take = [&](const char* word) { return nextLine(text) ? Take(text, word) : Take("", word); };
    if (const std::string hint = take(""); !hint.empty()) hints += number + " " + hint + "\n";
    if (const std::string icon = take("icon "); !icon.empty()) icons += number + " " + icon + "\n";
    if (const std::string topic = take("help "); !topic.empty()) topics += topic + " " + number + "\n";
    // The purpose may run over several lines, joined by spaces, until an empty line or the end of
    // the file.
    std::string purpose = take("");
    while (nextLine(text) && !text.empty()) purpose += " " + text;
    if (!purpose.empty()) extHints += number + " " + purpose + "\n";
  }
  for (const int id : referred) {
    if (!described.count(id)) Report("command " + std::to_string(id) + " is offered, but described nowhere");
  }
  // Mistakes leave the earlier output untouched. A list that can't be opened yields no names and
  // ends here as well.
  if (failed || ids.empty()) return 1;

  for (const Range& range : ranges) {
    const bool last = &range == std::end(ranges) - 1;
    // The end is the first number that belongs to the next range. View, for example, takes 6000 to
    // 8999.
    const auto end = last ? ids.end() : ids.lower_bound((&range + 1)->First);
    std::string header = "// The numbers of the commands for " + std::string(range.What) +
                         ", made from resources/commands/Commands.txt.\n#pragma once\n\n";
    for (auto id = ids.lower_bound(range.First); id != end; ++id) header += id->second;
    Write(folder / "ui" / (range.Header + std::string("CommandIds.h")), header);
  }
  Write(folder / "commands/Hints.txt", hints);
  Write(folder / "commands/ExtHints.txt", extHints);
  Write(folder / "commands/HelpTopics.txt", topics);
  // Each heading brings its own line break in front, so only the last line needs one behind it.
  Write(folder / "commands/Categories.txt", categories + "\n");
  Write(folder / "icons.txt", icons);
  // Failed may have been set since the check above, by a file that could not be written.
  return failed;
}
