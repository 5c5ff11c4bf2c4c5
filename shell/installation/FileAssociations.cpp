#include <sstream>

#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/Resources.h"
#include "platform/System.h"
#include "shell/installation/InstallLog.h"
#include "shell/installation/Installation.h"

namespace {

constexpr TFileEnding Project{u".vdpr", "application/x-veltrano-project"};

// What the program opens.
std::vector<TFileEnding> KnownEndings() {
  std::vector<TFileEnding> endings{Project};
  for (const TDocFormatFacts& format : DocFormats) {
    endings.insert(endings.end(), format.Endings.begin(), format.Endings.end());
  }
  return endings;
}

// Quoted as a word of a command, and then escaped as a value of the file.
std::string MakeCommand(std::u16string_view program) {
  // Some desktops look for the program before they take the doubling of "%" back, and then hide the entry.
  std::string command = program.find(u'%') == program.npos ? "\"" : "env \"";
  for (const char c : NativePath(program)) {
    if (c == '"' || c == '`' || c == '$' || c == '\\') command += "\\\\";
    if (c == '%' || c == '\\') command += c;
    command += c == '\n' ? std::string("\\n") : std::string(1, c);
  }
  return command + '"';
}

std::string MakeDesktopEntry(std::u16string_view program) {
  std::string types;
  for (const TFileEnding& known : KnownEndings()) types.append(known.MimeType) += ';';
  const std::string command = MakeCommand(program);
  return "[Desktop Entry]\nType=Application\nName=Veltrano\nGenericName=Traitement de texte\n"
         "Comment=Traitement de texte compact, rapide, puissant, et par-dessus tout pratique\n"
         "Icon=veltrano\nCategories=Office;WordProcessor;\nStartupWMClass=veltrano\nStartupNotify=true\n"
         "Actions=Uninstall;\nExec=" +
         command + " %F\nMimeType=" + types +
         "\n\n"
         "[Desktop Action Uninstall]\nName=Désinstaller Veltrano\nExec=" +
         command + " -ui\n";
}

// The programs that open the types now, by their entries. Each question takes the desktop half a second.
std::vector<std::string> AskDefaultPrograms() {
  const std::u16string answer = MakeTempFileName(".tmp");
  std::vector<std::u16string> command{
      u"sh", u"-c",
      u"for type; do { program=$(xdg-mime query default $type 2>&-); echo $type $program >>\"$0\"; } & done; wait",
      answer};
  const std::vector<TFileEnding> endings = KnownEndings();
  for (const TFileEnding& known : endings) command.push_back(Utf8ToWide(known.MimeType));
  RunProgram(command);
  std::istringstream lines(LoadFileBytes(answer));
  std::vector<std::string> programs(endings.size());
  for (std::string line; std::getline(lines, line);) {
    for (size_t i = 0; i < programs.size(); i++) {
      const std::string type = std::string(endings[i].MimeType) + " ";
      if (line.starts_with(type)) programs[i] = line.substr(type.size());
    }
  }
  return programs;
}

// Where nobody has chosen a program for a type, desktops prefer the user's own entries. Those that lost their place to
// ours get it back through a list that counts less than any choice that the user will make.
void KeepDefaultPrograms(const std::vector<std::string>& before, TInstallLog& log) {
  const std::vector<std::string> now = AskDefaultPrograms();
  const std::vector<TFileEnding> endings = KnownEndings();
  std::string lines;
  for (size_t i = 0; i < now.size(); i++) {
    if (!before[i].empty() && now[i] != before[i]) lines.append(endings[i].MimeType) += "=" + before[i] + "\n";
  }
  if (lines.empty()) return;
  const std::u16string path = GetUserFolder(TUserFolder::Data) + u"/applications/defaults.list";
  const std::string old = LoadFileBytes(path);
  SaveFileBytes(path, (old.empty() ? "[Default Applications]" : old) + "\n" + lines);
  if (old.empty()) log.AddFile(path);
}

}  // namespace

std::string_view GetMimeType(std::u16string_view fileName) {
  for (const TFileEnding& known : KnownEndings()) {
    if (known.Extension == LowerCaseW(ExtractFileExt(fileName))) return known.MimeType;
  }
  return "application/octet-stream";
}

void RefreshDesktopDatabases() {
  const std::u16string data = GetUserFolder(TUserFolder::Data);
  RunProgram({u"update-mime-database", data + u"/mime"});
  RunProgram({u"update-desktop-database", u"-q", data + u"/applications"});
}

std::u16string RegisterFileAssociations(std::u16string_view program, TInstallLog& log) {
  const std::u16string data = GetUserFolder(TUserFolder::Data), entry = data + u"/applications/veltrano.desktop";
  const auto write = [&](const std::u16string& path, std::string_view bytes) {
    CreateDirectoryW(ExtractFilePath(path));  // they are the desktop's folders, and stay
    SaveFileBytes(path, bytes);
    log.AddFile(path);
  };
  try {
    const std::vector<std::string> defaults = AskDefaultPrograms();
    write(data + u"/icons/hicolor/scalable/apps/veltrano.svg", FindResource("icon", "Veltrano"));
    write(data + u"/mime/packages/veltrano.xml", FindResource("desktop", "MimeTypes"));
    write(entry, MakeDesktopEntry(program));
    RefreshDesktopDatabases();
    KeepDefaultPrograms(defaults, log);
  } catch (const EAbort&) {  // the program runs without
  }
  return entry;
}
