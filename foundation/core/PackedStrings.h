// Texts by number. A table is a resource of type "strings": lines "number<TAB>text" in any order. "\r" in a text breaks
// a line; lines that begin with "#" are comments. The program ships none: its texts stand in foundation/text/Texts.h
// and the headers beside it, the hints of commands in resources/commands.
#pragma once

#include <string_view>

class TStrings;

// Empty when the table has no such number.
std::string_view LookupPackedString(std::string_view table, int number);
// All texts in the order of their numbers, which become the objects.
void FillFromPackedTable(std::string_view table, TStrings& strings);
