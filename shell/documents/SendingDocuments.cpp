// Documents that leave the program together: in a zip archive, or attached to an e-mail.
#include <thread>

#include "document/model/StateFlags.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"
#include "platform/System.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

void TellNotCreated(std::u16string_view path) {
  Host().ShowMessageBox("Impossible de créer le fichier \"" + WideToUtf8(path) + "\".", bkError, bbOk);
}

// A file for each document: its own where that is up to date, else a copy that lasts as long as this object.
class TDocumentFiles {
 public:
  ~TDocumentFiles() {
    for (const std::u16string& copy : copies_) DeleteFileW(copy);
  }
  bool Collect(const TList<TDoc*>& docs) {
    return std::all_of(docs.begin(), docs.end(), [this](TDoc* doc) { return Add(*doc); });
  }
  std::vector<TAttachment> Files;

 private:
  bool Add(TDoc& doc) {
    std::u16string name = ExtractFileName(doc.FileName);
    if (!doc.NeedsSave() && !doc.StateFlags[sfOpenedAsCopy] && GetFileInfo(doc.FileName).SameAs(doc.FileStamp)) {
      Files.push_back({doc.FileName, name});
      return true;
    }
    const bool writable = DocFormats[doc.Format].CanBeDefault;
    if (!writable) name = ChangeDocumentEnding(name, u".rtf");
    try {
      copies_.push_back(MakeTempFileName(".tmp"));
      doc.SaveCopy(copies_.back(), writable ? doc.Format : dfRTF);
    } catch (const std::exception& error) {
      if (const std::string text = ErrorText(error); !text.empty()) Host().ShowMessageBox(text, bkError, bbOk);
      return false;
    }
    Files.push_back({copies_.back(), name});
    return true;
  }
  std::vector<std::u16string> copies_;
};

// "Lettre (1).rtf" where "Lettre.rtf" exists.
std::u16string FindFreeName(const std::u16string& path) {
  std::u16string free = path;
  for (int number = 1; GetFileInfo(free).Exists; number++) {
    free = ChangeFileExt(path, u"") + Utf8ToWide(" (" + std::to_string(number) + ")") + ExtractFileExt(path);
  }
  return free;
}

}  // namespace

bool TDocDispatcher::ZipDocuments(const TList<TDoc*>& docs, std::u16string_view zipPath) {
  TDocumentFiles files;
  if (!files.Collect(docs)) return false;
  TZipFile zip;
  zip.ShowProgress = true;
  const auto add = [&](const TAttachment& file) { return zip.AddFile(file.File, file.Name); };
  if (zip.Open(zipPath) && std::all_of(files.Files.begin(), files.Files.end(), add) && zip.Finish()) return true;
  TellNotCreated(zipPath);
  return false;
}

void TDocDispatcher::SendDocuments(const TList<TDoc*>& docs) {
  if (TDocumentFiles files; files.Collect(docs)) SendFilesByMail(files.Files);
}

// The mail program reads the copies when it likes, often only when the e-mail is sent: they stay for some days.
static std::u16string AttachmentsFolder() { return GetAppFolder(AppDataFolder) + u"Courrier/"; }

void DeleteAttachments(int daysKept) {
  constexpr int64_t nanosecondsPerDay = 86'400'000'000'000;
  const int64_t oldest = NanosecondsFromLocalTime(GetLocalTime()) - daysKept * nanosecondsPerDay;
  for (const TFolderEntry& entry : ListFolder(AttachmentsFolder())) {
    const std::u16string folder = AttachmentsFolder() + entry.Name;
    if (entry.Folder && GetFileInfo(folder).Modified < oldest) DeleteFolderTree(folder);
  }
}

void SendFilesByMail(const std::vector<TAttachment>& attachments) {
  CreateDirectoryW(AttachmentsFolder());
  std::u16string folder = CreatePrivateFolder(AttachmentsFolder(), u"");
  if (folder.empty()) return TellNotCreated(AttachmentsFolder());
  AddTrailingSlash(folder);
  std::vector<std::u16string> command{u"xdg-email", u"--utf8"};
  for (const TAttachment& attachment : attachments) {
    // Mail programs get the list with commas between the names and quotes around it.
    std::u16string name = ExtractFileName(attachment.Name);
    std::replace_if(
        name.begin(), name.end(), [](char16_t c) { return c == u',' || c == u'\''; }, u'_');
    const std::u16string copy = FindFreeName(folder + name);
    if (!CopyFileW(attachment.File, copy, true)) return TellNotCreated(copy);
    command.insert(command.end(), {u"--attach", copy});
  }
  // The desktop's helper may return only when the e-mail has been written.
  RunOrTell(std::move(command), "Impossible de lancer votre gestionnaire de courrier électronique.");
}

void RunOrTell(std::vector<std::u16string> command, std::string failure) {
  std::thread([command = std::move(command), failure = std::move(failure)] {
    if (RunProgram(command) == 0) return;
    CallMainThread([failure] {
      if (HasMainForm()) MainForm().TellLater({failure});
    });
  }).detach();
}
