/*
 * Brings the user's folders and the desktop up to date after an installation, and takes an
 * installation away again. At the start two stamps are compared, the installation's and the one
 * this user has seen. If the first is newer, listed files are copied, then the hidden folder, and
 * a thread registers the program with the desktop; FinishPostUpdateStep has to wait for it before
 * the program ends. Removal goes by the lists in the install log.
 */
#include "shell/installation/Installation.h"

#include <sstream>
#include <thread>

#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/installation/InstallLog.h"

namespace {

constexpr std::u16string_view StampName = u"install_stamp";

std::jthread registration;  // with the desktop, whose tools take seconds

// Too few bytes give 0. So a user without a stamp has seen nothing yet, and a program without one
// is never newer than what was seen.
TDateTime TimeFromBytes(std::string_view bytes) {
  TDateTime time = 0;
  if (bytes.size() >= sizeof time) std::memcpy(&time, bytes.data(), sizeof time);
  return time;
}

TDateTime ReadStamp(std::u16string folder) { return TimeFromBytes(LoadFileBytes(folder.append(StampName))); }

// Two digits make one byte, in the order in which the bytes lie in memory: "3F" is 3 * 16 + 15 =
// 63. A single digit left at the end is ignored.
TDateTime TimeFromDigits(std::string_view digits) {
  std::string bytes;
  for (size_t i = 0; i + 1 < digits.size(); i += 2) {
    bytes += static_cast<char>(HexDigitValue(digits[i]) * 16 + HexDigitValue(digits[i + 1]));
  }
  return TimeFromBytes(bytes);
}

// Versions before 4.3.8 had other templates for tables of contents: the user's old ones can be had back.
bool IsOldContentsTemplate(std::u16string_view path) {
  constexpr size_t nameLength = 24;
  // The version is written as 4 03 08 000.
  return GetOptionsHolder().GetStorage().LastRunVersion() < 40308000 && path.size() >= nameLength &&
         LowerCaseW(path.substr(path.size() - nameLength)).starts_with(u"table des");
}

// A line of the log is a file of the public folder, with " !" behind it when the user's own is to stay.
void CopyPublicFile(std::string line) {
  const bool keepsOwn = line.size() > 2 && line.ends_with('!');
  // Takes off the blank together with the "!".
  if (keepsOwn) line.resize(line.size() - 2);
  const std::u16string folder = ProgramFolder + u"Public/";
  std::u16string source = PathFromNative(line);
  // A name that isn't found as it stands is tried again as text in code page 1252.
  if (!GetFileInfo(source).Exists) source = CodePageToWide(line, 1252);
  // Only paths below the public folder count, as the rest of the path is appended to the user's
  // folder. The added "/" lets the search find a ".." at the very end too.
  if (!source.starts_with(folder) || (source + u'/').find(u"/../") != source.npos) return;
  if (GetFileInfo(source).Link || !GetFileInfo(source).Exists) return;
  const std::u16string target = GetAppFolder(UserFolder) + source.substr(folder.size());
  CreateDirectoryW(ExtractFilePath(target));
  // The old template is moved away first, so the copying below finds no target, even for a line
  // that would keep the user's own.
  if (IsOldContentsTemplate(target) && GetFileInfo(target).Exists) DeleteToRecycleBin(target);
  CopyFileW(source, target, keepsOwn);
}

// The log is made of batches; each begins with "*" and its time in sixteen hexadecimal digits.
void CopyUpdatedFiles(TDateTime since) {
  std::istringstream log(LoadFileBytes(ProgramFolder + u"Update.log"));
  // Lines before the first batch mark are passed over.
  bool newer = false;
  for (std::string line; std::getline(log, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (line.starts_with('*') && line.size() == 17) {
      // A batch with exactly the time of the seen stamp was copied with it and is left out.
      newer = TimeFromDigits(line.substr(1)) > since;
    } else if (newer) {
      CopyPublicFile(line);
    }
  }
}

}  // namespace

void PostUpdateStep() {
  const std::u16string hidden = ProgramFolder + u"Hidden/";
  const TDateTime installed = ReadStamp(hidden), seen = ReadStamp(GetAppFolder(AppDataFolder));
  if (!(installed > seen)) return;
  // Has to come before the hidden folder is copied: that brings the new stamp, after which the
  // next start would see nothing to do. If the program breaks off in between, the step is
  // repeated.
  CopyUpdatedFiles(seen);
  CopyFolderTree(hidden, GetAppFolder(AppDataFolder), true, false);  // with the stamp
  GetTempFolder();                                                   // from here on it is only read
  registration = std::jthread([] {
    TInstallLog log(ProgramFolder);
    RegisterFileAssociations(ProgramPath, log);
    log.Save();
  });
}

void FinishPostUpdateStep() {
  // Without an update no thread was started, and there is nothing to wait for.
  if (registration.joinable()) registration.join();
}

void UninstallProgram() {
  // The program that asks counts as one itself.
  if (Host().CountRunningInstances() > 1) {
    Host().ShowMessageBox(
        "Il y a des exemplaires de Veltrano actuellement ouverts sur votre ordinateur.\rVeuillez les fermer s'il vous "
        "plaît.",
        bkInformation, bbOk);
    return;
  }
  const char* question = "Êtes-vous sûr(e) de vouloir retirer Veltrano de votre ordinateur ?";
  if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return;
  // Read into memory here, so the file can be deleted along with the others below.
  const TInstallLog log(ProgramFolder);
  if (!GetFileInfo(log.Path).Exists) {
    Host().ShowMessageBox("Impossible d'ouvrir le fichier d'installation (\"" + WideToUtf8(log.Path) +
                              "\").\rImpossible de procéder à la désinstallation.",
                          bkError, bbOk);
    return;
  }
  for (const std::u16string& file : log.Files) DeleteFileW(file);  // a program may be deleted while it runs
  DeleteFileW(log.Path);
  // Backwards, so that inner folders go before those around them. A folder that still holds
  // something can't be removed this way and stays.
  std::for_each(log.Folders.rbegin(), log.Folders.rend(), RemoveDirectoryW);
  // Without it a later installation counts as new for this user, whatever its time.
  DeleteFileW(GetAppFolder(AppDataFolder).append(StampName));
  DeleteAttachments(0);
  if (FolderExists(GetUserFolder(TUserFolder::Data) + u"/mime/packages")) RefreshDesktopDatabases();
  Host().ShowMessageBox(
      "La désinstallation est terminée.\r\rVos modèles, vos carnets d'adresses et vos copies de sauvegarde restent "
      "dans ce dossier :\r\r" +
          WideToUtf8(GetAppFolder(UserFolder)),
      bkInformation, bbOk);
}
