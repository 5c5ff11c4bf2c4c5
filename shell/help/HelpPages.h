// The pages of the help, as resources/help/README.md describes them, and those that are made from the tables of
// commands.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct THelpPage {
  std::string Name, Title;
  int Parent = -1;          // the chapter, by its index
  std::vector<int> Topics;  // that lead here
  int Category = -1;        // of commands: the page describes them
};

const std::vector<THelpPage>& GetHelpPages();  // in the order of the contents, which are the first
int FindHelpPage(int topic);                   // -1 for a topic that doesn't exist
int FindHelpPage(std::string_view name);

// The text is in the markup of THyperBox; a link's number is the index of a page, -1 for a dead one. Empty when the
// page is missing.
std::string GetHelpText(int page);
