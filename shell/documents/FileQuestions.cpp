/*
 * Answers what comes up while a document is being opened: through dialogs, by loading the default
 * template, or by fetching a linked picture. One object without data of its own, made on first
 * use, serves all callers through the TFileQuestions interface. The boolean results tell the
 * caller whether to go on, so what a suppressed question returns matters as much as what the user
 * answers.
 */
#include "shell/documents/FileQuestions.h"

#include "formats/DocFiles.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/net/Download.h"
#include "foundation/text/Encoding.h"
#include "shell/documents/Templates.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

struct TShellFileQuestions : TFileQuestions {
  bool AskPassword(std::u16string_view fileName, std::string& password) override {
    // With messages suppressed this counts as a refusal, and the password stays as it came in.
    return !MessagesSuppressed && AskOpeningPassword(fileName, password);
  }
  bool LoadDefaultTemplate(TDocFiles& into, int format) override {
    const std::u16string name = GetDefaultTemplateName(format);
    return TemplateExists(name) && LoadTemplate(into, name);
  }
  bool AskTextCodec(std::u16string_view fileName, std::string_view bytes, TTextCodec& codec) override {
    // Unlike the password, a suppressed question counts as agreement here: the codec passed in is
    // used unchanged.
    return MessagesSuppressed || ExecuteTextImportDialog(fileName, bytes, codec);
  }

  bool AskLoadLinkedPictures(const std::vector<std::u16string>& places, bool ofCopiedPage) override {
    constexpr size_t mostShown = 8, longest = 120;
    std::string question = ofCopiedPage ? "La page copiée montre des images qui se trouvent ailleurs :\r"
                                        : "Ce document désigne des images qu'il ne contient pas :\r";
    // With 11 places, eight lines are shown, followed by "... et 3 de plus"; this keeps the box to
    // a bounded height.
    for (size_t i = 0; i < std::min(places.size(), mostShown); i++)
      question += "\r" + WideToUtf8(places[i].substr(0, longest));
    if (places.size() > mostShown) question += "\r... et " + std::to_string(places.size() - mostShown) + " de plus";
    question += "\r\rVoulez-vous les charger ? Elles feront alors partie du document.";
    constexpr int buttonYes = 0, buttonNo = 1;
    NextBox.DefaultButton = ofCopiedPage ? buttonYes : buttonNo;  // who has copied a page has seen them
    return Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) == mrYes;
  }

  bool Download(std::u16string_view address, std::u16string_view fileName) override {
    constexpr int steps = 100, longest = 20;  // seconds
    const std::u16string url(address);
    const TProgressScope progress(steps, u"Récupération de \"" + url + u"\" ...");
    return HttpDownloadFile({.Address = url,
                             .FileName = std::u16string(fileName),
                             .Silent = true,
                             .MaxSeconds = longest,
                             .Progress = [](int64_t received, int64_t length) {
                               // Stopping arrives as an exception, but the download expects a yes
                               // or no, so it is turned into false here. An unknown length reports
                               // 0; 300 of 1200 bytes reports 25 of the 100 steps.
                               try {
                                 ReportProgress(length > 0 ? received * steps / length : 0);
                               } catch (const EStopped&) {
                                 return false;  // the document opens without this picture
                               }
                               return true;
                             }});
  }
};

}  // namespace

TFileQuestions& ShellFileQuestions() {
  static TShellFileQuestions questions;
  return questions;
}
