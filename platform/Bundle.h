// What a copy of the program must carry to run on a machine that has only the C and C++ libraries and a screen.
// It lies beside the program: the libraries in "lib", and in there the folders "plugins" and "fonts".
#pragma once

#include <string>
#include <string_view>
#include <vector>

inline constexpr std::u16string_view BundleFolder = u"lib", BundleSettings = u"qt.conf";
inline constexpr std::string_view BundleSettingsText = "[Paths]\nPlugins=lib/plugins\n";

struct TBundleFile {
  std::u16string Source;  // on this machine
  std::u16string Name;    // from the program's folder on
};
std::vector<TBundleFile> ListBundleFiles();
// The notices of the packages that the files come from, and of those that are built into the program.
std::string CollectLicences(const std::vector<TBundleFile>& files);

void UseBundledFonts(std::u16string_view programFolder);  // before any font is asked for

std::string WithoutSymbols(std::string program);  // the bytes of a program, less what only a debugger reads
