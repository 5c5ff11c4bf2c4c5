#include "formats/BatchConversion.h"

#include <algorithm>
#include <set>

#include "formats/Document.h"
#include "formats/Exports.h"
#include "formats/FileFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace {

// Meanwhile there is no progress bar and no message: the last one is kept, as the reason of a failure. Only passwords
// are asked for.
class TUnattended : THost, TFileQuestions {
 public:
  TUnattended() {
    SetHost(this);
    SetFileQuestions(this);
  }
  ~TUnattended() override {
    SetHost(&host_);
    SetFileQuestions(&questions_);
  }
  std::string Message;

 private:
  int ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override {
    Message = text.substr(0, text.find('\r'));
    return mrCancel;
  }
  bool AskPassword(std::u16string_view fileName, std::string& password) override {
    Message = "Le mot de passe n'a pas été donné.";
    return questions_.AskPassword(fileName, password);
  }
  bool LoadDefaultTemplate(TDocFiles& into, int format) override {
    return questions_.LoadDefaultTemplate(into, format);
  }

  THost& host_ = Host();
  TFileQuestions& questions_ = FileQuestions();
};

using TFileId = std::pair<uint64_t, uint64_t>;
TFileId IdOf(const TFileInfo& file) { return {file.Device, file.Node}; }

}  // namespace

std::vector<TBatchFormat> GetBatchFormats() {
  std::vector<TBatchFormat> formats;
  for (const TDocFormat format : SavableFormats()) {
    const auto write = [format](TDoc& doc, const std::u16string& file) {
      TDocSavingOptions options = doc.FileOptions(format);
      options.Flags |= soCopy;
      SaveFileBytes(file, doc.WriteDocument(options));
    };
    const TDocFormatFacts& facts = DocFormats[format];
    formats.push_back({facts.ShortName, facts.Name, std::u16string(facts.Extension()), write});
  }
  for (const TExport& each : Exports) {
    formats.push_back({each.ShortName, each.Name, std::u16string(each.Extension), each.Write});
  }
  return formats;
}

// "a.txt", or "a (2).txt" where that is a source, or the target of another one.
std::vector<std::u16string> TBatchConversion::NameTargets() const {
  std::set<TFileId> sources;
  for (const std::u16string& source : Sources) sources.insert(IdOf(GetFileInfo(source)));
  std::set<std::u16string> taken;
  std::vector<std::u16string> targets;
  for (const std::u16string& source : Sources) {
    std::u16string stem = NormalizeShellPath(Folder.empty() ? ExtractFilePath(source) : Folder);
    AddTrailingSlash(stem);
    stem += ChangeFileExt(ExtractFileName(source), u"");
    const auto isFree = [&](const std::u16string& name) {
      const TFileInfo file = GetFileInfo(name);
      return !(file.Exists && sources.contains(IdOf(file))) && taken.insert(LowerCaseW(name)).second;
    };
    std::u16string target = stem + Format.Extension;
    for (int number = 2; !isFree(target); number++) {
      target = stem + u" (" + Utf8ToWide(std::to_string(number)) + u")" + Format.Extension;
    }
    targets.push_back(std::move(target));
  }
  return targets;
}

void TBatchConversion::Convert(const std::u16string& source, const std::u16string& target) const {
  if (Host().IsDocumentOpen(target)) throw Exception("Le fichier " + Quoted(ExtractFileName(target)) + " est ouvert.");
  TUnattended unattended;
  const auto reason = [&](const std::string& usual) { return unattended.Message.empty() ? usual : unattended.Message; };
  TDoc doc;
  doc.StateFlags.set(sfOffscreen).set(sfQuietLoad).set(sfEndWithParMark);
  TDocOpeningOptions options{.FileName = source, .Flags = ofReadOnly};
  if (!doc.Load(options) || IsGarbled(doc.Format, source)) {
    throw Exception(options.Refusal.empty() ? reason("Ce fichier est illisible.") : options.Refusal);
  }
  doc.Password = Password;
  unattended.Message.clear();
  try {
    Format.Write(doc, target);
  } catch (const EStopped&) {
    throw;
  } catch (const EAbort&) {
    throw Exception(reason("Impossible d'écrire le fichier " + Quoted(ExtractFileName(target)) + "."));
  }
}

void TBatchConversion::Run() {
  const std::vector<std::u16string> targets = NameTargets();
  TModalResult answer = mrNone;
  for (size_t i = 0; i < Sources.size() && (!GoesOn || GoesOn(i)); i++) {
    if (GetFileInfo(targets[i]).Exists) {
      if (answer != mrYesToAll && answer != mrNoToAll) answer = AskReplace(targets[i]);
      if (answer == mrCancel) return;
      if (answer != mrYes && answer != mrYesToAll) continue;
    }
    try {
      Convert(Sources[i], targets[i]);
      Converted.push_back(Sources[i]);
    } catch (const EStopped&) {
      return;
    } catch (const std::exception& error) {
      Failures.push_back({Sources[i], error.what()});
    }
  }
}
