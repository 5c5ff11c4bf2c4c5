// Bullets and numbers that were typed in front of text.
#pragma once

#include <cstdint>
#include <vector>

class TDocEditing;

// Of each item how many letters the list puts its own mark in the place of; 0 for those without one.
std::vector<int32_t> GetTypedMarks(const TDocEditing& doc, const std::vector<int>& items);
