// What documents say of the program that wrote them. The version itself is CurrentVersion in Settings.h.
#pragma once

#include <string>

std::string GetVersionText();        // "4.3.9.4"
std::string GetProgramAndVersion();  // "Veltrano Word Processor 4.3.9.4"
