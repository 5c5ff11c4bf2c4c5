/*
 * Plans a copy of the program with the user's files and settings, and then carries it out. The
 * plan is a list of sources and targets; contents that have to be generated are written to
 * temporary files beforehand, so that they are copied like the rest. A target that ends in "/"
 * stands for a folder. TCopying::Run takes the list in order and asks after each failure. Just the
 * entries marked as the program's get into the install log, and so fall to a later removal.
 */
#include "shell/installation/PortableCopy.h"

#include <set>

#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/SystemData.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Text.h"
#include "platform/Bundle.h"
#include "platform/Drives.h"
#include "platform/Files.h"
#include "shell/installation/InstallLog.h"
#include "shell/installation/Installation.h"

namespace {

const std::u16string LicenceName = u"Licence.txt", SystemDataName = u"vlt.dat", SettingsName = u"Veltrano.ini";

// Copies keep their permissions, and the user of another machine must be able to read these.
std::u16string NameTempFile() { return CreateTempFolder() + u"copy"; }

// A plan holds several of these files at once under the same name, so each needs a temporary
// folder of its own. They must last until the plan has been run.
std::u16string InTempFile(std::string_view bytes) {
  const std::u16string path = NameTempFile();
  SaveFileBytes(path, bytes);
  return path;
}

std::u16string CurrentSettings() {
  const std::u16string path = NameTempFile();
  // Must be in force before WriteTo, which writes the settings for another place.
  const TValueScope exporting(ExportingSettings, true);
  GetOptionsHolder().WriteTo(GlobalOptions, path);
  return path;
}

// Both folders end in "/". With from "/a/" and to "/x/", the file "/a/b/c.txt" goes to
// "/x/b/c.txt". Folders get entries as well, so that empty ones are made too.
void AddTree(TCopyPlan& plan, const std::u16string& from, const std::u16string& to, bool ofProgram) {
  for (const std::u16string& path : ListFiles(from, u"*.*", true)) {
    plan.push_back({path, to + path.substr(from.size()) + (FolderExists(path) ? u"/" : u""), ofProgram});
  }
}

// A copy that carries its libraries hands them on; any other program gathers them from the machine.
void AddProgram(TCopyPlan& plan, const std::u16string& folder) {
  const std::u16string libraries = std::u16string(BundleFolder) + u'/', settings(BundleSettings);
  // The bundle's settings beside the program show that it is such a copy.
  if (GetFileInfo(ProgramFolder + settings).Exists) {
    AddTree(plan, ProgramFolder + libraries, folder + libraries, true);
    plan.push_back({ProgramFolder + LicenceName, folder + LicenceName, true});
  } else {
    const std::vector<TBundleFile> files = ListBundleFiles();
    for (const TBundleFile& file : files) plan.push_back({file.Source, folder + file.Name, true});
    const std::string preface =
        "Cette copie de Veltrano emporte des bibliothèques, des polices et des icônes qui ont leurs propres auteurs.\n"
        "Voici leurs licences, par paquet Debian ; leurs sources sont celles de ces paquets.";
    plan.push_back({InTempFile(preface + CollectLicences(files)), folder + LicenceName, true});
  }
  // Also marks the new copy as one that carries its libraries, so that it takes the first branch
  // above when it is copied in turn.
  plan.push_back({InTempFile(BundleSettingsText), folder + settings, true});
  const std::u16string program = InTempFile(WithoutSymbols(LoadFileBytes(ProgramPath)));
  // The temporary file is written as plain data; it gets the permission here, and the copy then
  // keeps it.
  MakeExecutable(program);
  plan.push_back({program, folder + std::u16string(PortableProgramName), true});
}

// On a stick the user's files lie among the program's.
bool IsUsersOwn(const std::u16string& name) {
  // These names belong to the program or get entries of their own in the plan. Without the list, a
  // settings file lying here could be planned twice for one target. Upper and lower case make no
  // difference.
  const std::u16string others[] = {std::u16string(BundleFolder),
                                   std::u16string(BundleSettings),
                                   std::u16string(PortableProgramName),
                                   ExtractFileName(ProgramPath),
                                   std::u16string(UpdateFolderName),
                                   LicenceName,
                                   SystemDataName,
                                   SettingsName,
                                   u"Temp",
                                   u"Récupération"};
  return !MatchesMask(name, u"*.tmp") &&
         std::ranges::none_of(others, [&](const auto& other) { return LowerCaseW(other) == LowerCaseW(name); });
}

void AddUserFiles(TCopyPlan& plan, const std::u16string& to) {
  const std::u16string from = GetAppFolder(UserFolder);
  for (const TFolderEntry& entry : ListFolder(from)) {
    const TFileInfo info = GetFileInfo(from + entry.Name);
    if (!IsUsersOwn(entry.Name) || !info.Exists) continue;
    // The folder itself comes first, since AddTree lists just what is in it.
    plan.push_back({from + entry.Name, to + entry.Name + (info.Folder ? u"/" : u"")});
    if (info.Folder) AddTree(plan, from + entry.Name + u'/', to + entry.Name + u'/', false);
  }
}

// Where its user's folder is, the PC knows better than the stick.
void AddDataForPc(TCopyPlan& plan) {
  const std::u16string data = GetUserFolder(TUserFolder::Data) + u"/veltrano/";
  TSysData ofPc, merged;
  ofPc.LoadFromFile(data + SystemDataName);
  // The stick's data form the base, and the PC's records are written over them afterwards; the
  // other order would bring the stick's folder back.
  merged.AppendString(SysData.AsString());
  const std::string chosen = ofPc.ReadRecord(sdUserFolder);
  for (const TSysDataTag tag : {sdUserFolder, sdRequestedUserFolder}) merged.WriteRecord(tag, chosen);
  // A folder that was recorded but is gone gives way to "Utilisateur" in the PC's data folder.
  std::u16string userFolder = FolderExists(PathFromNative(chosen)) ? PathFromNative(chosen) : data + u"Utilisateur";
  AddTrailingSlash(userFolder);
  AddUserFiles(plan, userFolder);
  plan.push_back({InTempFile(merged.AsString()), data + SystemDataName});
  plan.push_back({CurrentSettings(), GetUserFolder(TUserFolder::Config) + u"/veltrano/" + SettingsName});
}

bool CopyInstallFile(const TPlannedCopy& copy, TInstallLog* log) {
  const std::u16string folder = ExtractFilePath(copy.Target);
  if (!(log ? log->MakeFolder(folder) : CreateDirectoryW(folder))) return false;
  // For a folder entry the work is done by now. A source that doesn't exist counts as copied, so a
  // file that was never written, or has vanished since the planning, raises no question.
  if (copy.Target.ends_with(u'/') || !GetFileInfo(copy.Source).Exists) return true;
  if (!CopyFileW(copy.Source, copy.Target, false)) return false;
  // Noted before the flush, so that a file whose flush fails is still on record.
  if (log) log->AddFile(copy.Target);
  // A failed flush counts as a failed copy, and the user is asked.
  return FlushPath(copy.Target);
}

}  // namespace

TCopyPlan PlanCopy(const std::u16string& folder) {
  TCopyPlan plan;
  AddProgram(plan, folder);
  if (PortableMode) {
    AddDataForPc(plan);
  } else {
    AddUserFiles(plan, folder);
    plan.push_back({SysData.Path, folder + SystemDataName});
    plan.push_back({CurrentSettings(), folder + SettingsName});
  }
  return plan;
}

// The plan draws on both of these folders, so a target in either would be copied into itself.
bool LiesInCopiedFolder(std::u16string_view folder) {
  return LiesInFolder(folder, GetAppFolder(UserFolder)) || LiesInFolder(folder, ProgramFolder);
}

bool TCopying::Run(const TCopyPlan& plan, TInstallLog* log) {
  std::set<std::u16string> folders;
  for (int done = 0; const TPlannedCopy& copy : plan) {
    // GoOn gets the number of files already dealt with: 0 before the first, 2 before the third.
    // False ends the run as a cancellation.
    if (!GoOn(done++)) return false;
    while (!CopyInstallFile(copy, copy.OfProgram ? log : nullptr)) {
      const int answer = AskAfterFailure(copy.Target);
      // Goes back to the loop's condition, which tries the same file again.
      if (answer == mrRetry) continue;
      if (answer != mrIgnore) return false;
      Skipped.push_back(copy.Target);
      break;
    }
    // A set, so that a folder with many files is flushed once at the end.
    folders.insert(ExtractFilePath(copy.Target));
  }
  std::ranges::for_each(folders, FlushPath);  // the new names
  return true;
}

void AddShortcuts(const std::u16string& folder, TInstallLog& log) {
  const std::u16string entry = RegisterFileAssociations(folder + std::u16string(PortableProgramName), log);
  const std::u16string shortcut = GetUserFolder(TUserFolder::Desktop) + u'/' + ExtractFileName(entry);
  // If the entry couldn't be written and none is there, the copying fails and there is no
  // shortcut.
  if (!CopyFileW(entry, shortcut, false)) return;
  MakeExecutable(shortcut);  // else the desktop doesn't trust it
  // Noted so that removing the program takes the shortcut away too. The caller must save the log
  // afterwards.
  log.AddFile(shortcut);
}
