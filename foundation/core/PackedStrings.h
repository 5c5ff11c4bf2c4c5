// Texts by number, for the many that are looked up one at a time: hints of commands, help topics, names of events.
// Each table is a resource of type "tables": lines "number<TAB>text" in any order. "\r" in a text breaks a line; lines
// that begin with "#" are comments.
#pragma once

#include <string_view>

class TStrings;

// Empty when the table has no such number.
std::string_view LookupPackedString(std::string_view table, int number);
// All texts in the order of their numbers, which become the objects.
void FillFromPackedTable(std::string_view table, TStrings& strings);
