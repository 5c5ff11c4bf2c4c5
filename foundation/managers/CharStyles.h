// Text keeps the name of its character style, by which fields find it, and has its look as formats of its own.
// cpCharStyle holds a number that stands for the name, in every document.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

int32_t GetCharStyleNumber(std::u16string_view name);  // case is ignored; -1 for none
const std::u16string& GetCharStyleName(int32_t number);
bool IsUsualCharStyle(std::u16string_view name);  // one that programs make by themselves
