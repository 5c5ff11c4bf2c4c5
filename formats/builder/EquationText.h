#pragma once

#include "formats/builder/Formula.h"

// What the code of an EQ field draws: "1/2", "√x", a word with its sounds as "東 (tō)"; of all else the arguments, one
// behind the other.
TFormula EquationOf(std::u16string_view code);
