#include "foundation/core/Errors.h"
#include "foundation/settings/Files.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/Resources.h"
#include "platform/System.h"
#include "shell/installation/InstallLog.h"
#include "shell/installation/Installation.h"

namespace {

constexpr struct {
  std::u16string_view Extension;
  std::string_view Type;
} MimeTypes[] = {
    {u".vdpr", "application/x-veltrano-project"},
    {u".cod", "application/x-veltrano-encrypted"},
    {u".doc", "application/msword"},
    {u".docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
    {u".dot", "application/msword-template"},
    {u".odt", "application/vnd.oasis.opendocument.text"},
    {u".rtf", "application/rtf"},
    {u".txt", "text/plain"},
    {u".wri", "application/x-mswrite"},
};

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
  for (const auto& known : MimeTypes) types.append(known.Type) += ';';
  const std::string command = MakeCommand(program);
  return "[Desktop Entry]\nType=Application\nName=Veltrano\nGenericName=Traitement de texte\n"
         "Comment=Traitement de texte compact, rapide, puissant, et par dessus tout pratique\n"
         "Icon=veltrano\nCategories=Office;WordProcessor;\nStartupWMClass=veltrano\nActions=Uninstall;\n"
         "Exec=" +
         command + " %F\nMimeType=" + types +
         "\n\n"
         "[Desktop Action Uninstall]\nName=Désinstaller Veltrano\nExec=" +
         command + " -ui\n";
}

}  // namespace

std::string_view GetMimeType(std::u16string_view fileName) {
  for (const auto& known : MimeTypes) {
    if (known.Extension == LowerCaseW(ExtractFileExt(fileName))) return known.Type;
  }
  return "application/octet-stream";
}

void RefreshDesktopDatabases() {
  const std::u16string data = GetUserFolder(TUserFolder::Data);
  RunProgram({u"update-mime-database", data + u"/mime"});
  RunProgram({u"update-desktop-database", u"-q", data + u"/applications"});
}

std::u16string RegisterFileAssociations(std::u16string_view program, TInstallLog& log) {
  const auto write = [&](std::u16string_view name, std::string_view bytes) {
    const std::u16string path = GetUserFolder(TUserFolder::Data).append(name);
    CreateDirectoryW(ExtractFilePath(path));  // they are the desktop's folders, and stay
    try {
      SaveFileBytes(path, bytes);
      log.AddFile(path);
    } catch (const EAbort&) {  // the program runs without it
    }
    return path;
  };
  write(u"/icons/hicolor/scalable/apps/veltrano.svg", FindResource("icon", "Veltrano"));
  write(u"/mime/packages/veltrano.xml", FindResource("desktop", "MimeTypes"));
  const std::u16string entry = write(u"/applications/veltrano.desktop", MakeDesktopEntry(program));
  RefreshDesktopDatabases();
  return entry;
}
