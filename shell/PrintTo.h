// Prints documents without a window: "veltrano -pt letter.rtf PRINTER". A printer whose name ends in ".pdf" is a file.
#pragma once

#include <string>
#include <vector>

inline constexpr char PrintToUsage[] = "veltrano -pt FICHIER IMPRIMANTE (ou un fichier .pdf)";

// The exit status: 0 when all of it was printed.
int PrintTo(const std::vector<std::u16string>& files, const std::u16string& printer);
