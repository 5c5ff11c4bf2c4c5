#pragma once

#include <string>
#include <string_view>

// What the code of an EQ field draws, in a line of text: "1/2", "√(x)", a word with its sounds as "東 (tō)"; of all
// else the arguments, one behind the other.
std::u16string EquationText(std::u16string_view code);
