// Whether some bytes are a document of a kind. formats/FileFormats.cpp says in which order they are asked.
#pragma once

#include <string_view>

bool IsRtf(std::string_view bytes);
bool IsEncrypted(std::string_view bytes);
bool IsWri(std::string_view bytes);

// What a file is that holds no text which we could show: "une image". Empty when it may be one.
std::string_view DescribeForeignFile(std::string_view bytes);
