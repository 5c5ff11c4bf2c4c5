#include "platform/Bundle.h"

#include <dlfcn.h>
#include <fontconfig/fontconfig.h>
#include <link.h>

#include <QLibraryInfo>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "platform/Files.h"

namespace {

namespace fs = std::filesystem;

constexpr std::string_view HostLibraries[] = {"ld-linux", "libc.",      "libm.",     "libdl.",    "libpthread.",
                                              "librt.",   "libresolv.", "libgcc_s.", "libstdc++."};
constexpr const char* Plugins[] = {"platforms/libqxcb.so",
                                   "platforms/libqoffscreen.so",
                                   "platforms/libqwayland-generic.so",
                                   "wayland-shell-integration/libxdg-shell.so",
                                   "wayland-decoration-client/libbradient.so",
                                   "platforminputcontexts/libcomposeplatforminputcontextplugin.so",
                                   "platforminputcontexts/libibusplatforminputcontextplugin.so",
                                   "imageformats/libqjpeg.so",  // photos in PDF files
                                   "imageformats/libqwebp.so",
                                   "imageformats/libqtiff.so",
                                   "imageformats/libqsvg.so",
                                   "imageformats/libqico.so"};
constexpr const char* FontFamilies[] = {"Liberation Sans", "Liberation Serif", "Liberation Mono", "Carlito", "Caladea"};
constexpr const char* BuiltIn[] = {"breeze-icon-theme", "libdeflate-dev", "libsodium-dev", "libhyphen-dev",
                                   "libmythes-dev"};

using TFiles = std::map<std::string, std::string>;  // sources by their names in the folder of the libraries

// The loader knows best where each library is: they are asked of it, and are mostly loaded anyway.
void AddNeeded(const char* path, TFiles& files) {
  void* handle = dlopen(path, RTLD_LAZY);
  link_map* module = nullptr;
  if (!handle || dlinfo(handle, RTLD_DI_LINKMAP, &module) != 0) return;
  if (path && *path != '/') files[path] = module->l_name;
  const char* names = nullptr;
  for (const ElfW(Dyn)* entry = module->l_ld; entry->d_tag != DT_NULL; entry++) {
    if (entry->d_tag == DT_STRTAB) names = reinterpret_cast<const char*>(entry->d_un.d_ptr);
  }
  for (const ElfW(Dyn)* entry = module->l_ld; entry->d_tag != DT_NULL; entry++) {
    if (entry->d_tag != DT_NEEDED) continue;
    const std::string name = names + entry->d_un.d_val;
    const bool hosts = std::ranges::any_of(HostLibraries, [&](auto start) { return name.starts_with(start); });
    if (!hosts && !files.contains(name)) AddNeeded(name.c_str(), files);
  }
}

void AddFonts(const char* family, TFiles& files) {
  FcPattern* pattern = FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family, nullptr);
  FcObjectSet* wanted = FcObjectSetBuild(FC_FILE, nullptr);
  FcFontSet* fonts = FcFontList(nullptr, pattern, wanted);
  for (int i = 0; fonts && i < fonts->nfont; i++) {
    FcChar8* file;
    if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &file) != FcResultMatch) continue;
    const fs::path path = reinterpret_cast<const char*>(file);
    files["fonts/" + path.filename().native()] = path;
  }
  if (fonts) FcFontSetDestroy(fonts);
  FcObjectSetDestroy(wanted);
  FcPatternDestroy(pattern);
}

std::string ReadText(const fs::path& path) { return (std::ostringstream() << std::ifstream(path).rdbuf()).str(); }

std::set<std::string> FindPackages(const std::vector<TBundleFile>& files) {
  std::set<std::string> names, packages(std::begin(BuiltIn), std::end(BuiltIn));
  std::error_code error;
  for (const TBundleFile& file : files) names.insert(fs::canonical(NativePath(file.Source), error).filename());
  for (const fs::directory_entry& entry : fs::directory_iterator("/var/lib/dpkg/info", error)) {
    const std::string package = entry.path().stem();
    if (entry.path().extension() != ".list") continue;
    std::ifstream list(entry.path());
    for (std::string line; std::getline(list, line);) {
      if (names.contains(line.substr(line.rfind('/') + 1))) packages.insert(package.substr(0, package.find(':')));
    }
  }
  return packages;
}

}  // namespace

std::vector<TBundleFile> ListBundleFiles() {
  TFiles files;
  AddNeeded(nullptr, files);
  AddNeeded("libcups.so.2", files);  // printing loads it
  for (const std::string plugin : Plugins) {
    const std::string path = QLibraryInfo::path(QLibraryInfo::PluginsPath).toStdString() + "/" + plugin;
    if (!GetFileInfo(PathFromNative(path)).Exists) continue;
    files["plugins/" + plugin] = path;
    AddNeeded(path.c_str(), files);
  }
  for (const char* family : FontFamilies) AddFonts(family, files);
  std::vector<TBundleFile> list;
  for (const auto& [name, source] : files) {
    list.push_back({PathFromNative(source), std::u16string(BundleFolder) + u"/" + PathFromNative(name)});
  }
  return list;
}

std::string CollectLicences(const std::vector<TBundleFile>& files) {
  std::map<std::string, std::string> packagesByNotice;  // the parts of one library have the same
  for (const std::string& package : FindPackages(files)) {
    packagesByNotice[ReadText("/usr/share/doc/" + package + "/copyright")] += " " + package;
  }
  std::string text;
  for (const auto& [notice, packages] : packagesByNotice) text += "\n\n========" + packages + "\n\n" + notice;
  std::string common;
  std::error_code error;
  for (const fs::directory_entry& entry : fs::directory_iterator("/usr/share/common-licenses", error)) {
    if (!entry.is_symlink() && text.find(entry.path().native()) != text.npos) {
      common += "\n\n======== " + entry.path().native() + "\n\n" + ReadText(entry.path());
    }
  }
  return text + common;
}

// One by one: a folder would leave its cache on the machine.
void UseBundledFonts(std::u16string_view programFolder) {
  // What is found out about the machine's own fonts is kept beside the program, not in the user's folder.
  const char* const name = "XDG_CACHE_HOME";
  const std::optional<std::string> before = getenv(name) ? std::optional(getenv(name)) : std::nullopt;
  setenv(name, NativePath(std::u16string(programFolder).append(BundleFolder) + u"/cache").c_str(), true);
  FcInit();
  if (before)
    setenv(name, before->c_str(), true);
  else
    unsetenv(name);
  const std::u16string folder = std::u16string(programFolder).append(BundleFolder) + u"/fonts/";
  for (const TFolderEntry& entry : ListFolder(folder)) {
    FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(NativePath(folder + entry.Name).c_str()));
  }
}

std::string WithoutSymbols(std::string program) {
  ElfW(Ehdr) header;
  if (program.size() < sizeof header || !program.starts_with(ELFMAG)) return program;
  std::memcpy(&header, program.data(), sizeof header);
  size_t end = header.e_phoff + header.e_phnum * sizeof(ElfW(Phdr));
  if (end > program.size()) return program;
  for (size_t i = 0; i < header.e_phnum; i++) {
    ElfW(Phdr) segment;
    std::memcpy(&segment, &program[header.e_phoff + i * sizeof segment], sizeof segment);
    end = std::max<size_t>(end, segment.p_offset + segment.p_filesz);
  }
  header.e_shoff = header.e_shnum = header.e_shstrndx = 0;
  std::memcpy(program.data(), &header, sizeof header);
  program.resize(std::min(end, program.size()));
  return program;
}
