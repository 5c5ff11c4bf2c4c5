/*
 * Turns a list of files into one format, one after the other, and keeps the outcomes in lists. Run
 * first registers all sources, then picks a free target name for each, asks about files that would
 * be replaced, and hands source and target to Convert. That loads the source, writes the target,
 * and gathers remarks on what was lost or guessed. While Convert works, TUnattended takes the
 * place of the host and of the file questions, so that messages become reasons of failures. An
 * exception ends only the source at hand, but EStopped ends the run.
 */
#include "formats/BatchConversion.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/Exports.h"
#include "formats/FileFormats.h"
#include "formats/files/Detection.h"
#include "formats/native/text/TextWriter.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"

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
    // Only the first line counts. "Le disque est plein. Continuer ?" becomes "Le disque est
    // plein."; a question with nothing before it leaves the message empty, and Convert then falls
    // back on its usual reason.
    Message = text.substr(0, text.find('\r'));
    // Of a question, what stands before it is the reason.
    if (Message.ends_with(" ?")) Message.resize(Message.rfind(". ") + 1);
    return mrCancel;
  }
  bool AskPassword(std::u16string_view fileName, std::string& password) override {
    // Set before asking, so that it is there when the user gives up. Convert clears it before it
    // writes.
    Message = "Le mot de passe n'a pas été donné.";
    return questions_.AskPassword(fileName, password);
  }
  bool LoadDefaultTemplate(TDocFiles& into, int format) override {
    return questions_.LoadDefaultTemplate(into, format);
  }

  // These initialisers run before the body of the constructor, and so still get the host and the
  // questions that the destructor puts back.
  THost& host_ = Host();
  TFileQuestions& questions_ = FileQuestions();
};

std::pair<uint64_t, uint64_t> IdOf(const TFileInfo& file) { return {file.Device, file.Node}; }

// Groups sources under the same text, in the order in which the texts first came up.
void AddRemark(std::vector<TBatchConversion::TRemark>& remarks, const std::string& text, const std::u16string& source) {
  auto remark = std::ranges::find(remarks, text, &TBatchConversion::TRemark::Text);
  if (remark == remarks.end()) remark = remarks.insert(remark, {text, {}});
  remark->Sources.push_back(source);
}

// Why a file named as a document is none, though it could be shown as text.
std::string DescribeGarbled(TDoc& doc, const std::u16string& file) {
  const std::u16string start = LowerCaseW(doc.Pars[0]->GetText());
  const bool isPage = start.starts_with(u"<html") || start.starts_with(u"<!doctype html");
  if (GetFileInfo(file).Size == 0) return "Le fichier " + Quoted(file) + " est vide.";
  return "Le fichier " + Quoted(file) +
         (isPage ? " est une page Web" : " est endommagé, ou vient d'un autre programme") +
         " : Veltrano ne sait pas l'ouvrir.";
}

bool IsDocument(const std::u16string& file) {
  if (IsDocumentExtension(file)) return true;
  const std::u16string ending = ExtractFileExt(file);
  const bool isName = ending.size() > 2 && IsUpperCaseCharW(ending[1]) && IsLowerCaseCharW(ending[2]);  // "M.Dupont"
  // An unknown ending settles the matter without reading the file. ".Dupont" counts as part of a
  // name, and so as no ending; ".TXT" doesn't, for its second letter is a capital.
  if ((!ending.empty() && !isName) || GetFileInfo(file).Size >= INT32_MAX) return false;
  const std::string bytes = LoadFileBytes(file);
  if (!IsPlainText(DetectFormat(bytes))) return true;
  TDoc text;
  // Plain text is the weakest evidence, so it must not be empty, nor known as a foreign kind, and
  // must load without loss.
  return !bytes.empty() && DescribeForeignFile(bytes).empty() && text.LoadBytes(bytes, dfTXT) && !text.LostContent;
}

}  // namespace

std::vector<std::u16string> FindDocuments(std::u16string_view folder, std::vector<std::u16string>& others) {
  std::vector<std::u16string> documents;
  for (std::u16string& file : ListFiles(folder)) (IsDocument(file) ? documents : others).push_back(std::move(file));
  return documents;
}

std::vector<TBatchFormat> GetBatchFormats() {
  std::vector<TBatchFormat> formats;
  for (const TDocFormat format : SavableFormats()) {
    const auto write = [format](TDoc& doc, const std::u16string& file) {
      // Texts all alike, whatever the encodings and line ends of their sources.
      SaveFileBytes(file, doc.WriteDocument({.Format = format, .ToMemory = false, .Flags = soCopy}));
    };
    const TDocFormatFacts& facts = DocFormats[format];
    formats.push_back({facts.ShortName, facts.Name, std::u16string(facts.Extension()), write, facts.PlainText});
  }
  for (const TExport& each : Exports) {
    // PlainText stays false, so Convert adds no remarks about lost objects or formatting for
    // exports.
    formats.push_back({each.ShortName, each.Name, std::u16string(each.Extension), each.Write});
  }
  return formats;
}

std::u16string TBatchConversion::NameOf(const std::u16string& source) const {
  // Without a matching folder only the file name remains. With "C:\a" in the list, "C:\a\b\c.txt"
  // gives "b\c.txt". Where listed folders lie in one another, the outermost wins, which keeps the
  // most subfolders.
  size_t start = ExtractFilePath(source).size();
  for (std::u16string folder : SourceFolders) {
    AddTrailingSlash(folder);
    if (source.starts_with(folder)) start = std::min(start, folder.size());
  }
  return source.substr(start);
}

// "a.txt", or "a (2).txt" where that is a source, or the target of another one.
std::u16string TBatchConversion::NameTarget(const std::u16string& source) const {
  std::u16string folder = Folder;
  AddTrailingSlash(folder);
  const std::u16string stem =
      NormalizeShellPath(WithoutDocumentEnding(Folder.empty() ? source : folder + NameOf(source)));
  // Sources are also compared by device and node, which finds one that is reached by another path.
  // Other existing files count as free here, since Run asks about them.
  const auto isFree = [&](const std::u16string& name) {
    const TFileInfo file = GetFileInfo(name);
    return !taken_.contains(LowerCaseW(name)) && !(file.Exists && sourceFiles_.contains(IdOf(file)));
  };
  std::u16string target = stem + Format.Extension;
  for (int number = 2; !isFree(target); number++) {
    target = stem + u" (" + Utf8ToWide(std::to_string(number)) + u")" + Format.Extension;
  }
  return target;
}

// Texts become all alike, and so are written anew.
bool TBatchConversion::HasTargetFormat(const std::u16string& source) const {
  const TDocFormat format = FormatByName(source);
  // The ending alone is no proof, so the content is checked too, last because that reads the whole
  // file. Files in dfCOD are always written anew, as they get the Password of this conversion.
  return format != DocFormatCount && Format.Id == DocFormats[format].ShortName && !Format.PlainText &&
         format != dfCOD && HasFormat(LoadFileBytes(source), format);
}

void TBatchConversion::Convert(const std::u16string& source, const std::u16string& target) {
  // Asked before TUnattended is installed, so that the real host answers.
  if (Host().IsDocumentOpen(target)) throw Exception("Le fichier " + Quoted(ExtractFileName(target)) + " est ouvert.");
  TUnattended unattended;
  const auto reason = [&](const std::string& usual) { return unattended.Message.empty() ? usual : unattended.Message; };
  TDoc loaded, *const changed = FindChanged ? FindChanged(source) : nullptr, &doc = changed ? *changed : loaded;
  loaded.StateFlags.set(sfOffscreen).set(sfQuietLoad).set(sfEndWithParMark);
  TDocOpeningOptions options{.FileName = source, .Flags = ofReadOnly};
  if (!changed && !loaded.Load(options)) {
    throw Exception(options.Refusal.empty() ? reason("Ce fichier est illisible.") : options.Refusal);
  }
  // A file without a single byte that opened as anything but plain text is refused; an empty plain
  // text passes this test.
  const bool isLost = !changed && !IsPlainText(doc.Format) && GetFileInfo(source).Size == 0;
  if (isLost || !IsReadable(doc, source)) throw Exception(DescribeGarbled(doc, source));
  // The four codecs below tcWindows1250 are Unicode and need no remark. An open document with
  // changes isn't loaded here, so nothing was guessed.
  const bool guessed = !changed && doc.Format == dfTXT && doc.TextCodec >= tcWindows1250;
  std::vector<std::string>& losses = options.Losses;
  if (doc.LostContent && losses.empty()) {
    losses.push_back(doc.Format == dfTXT ? "caractères qui ne sont pas du texte absents"
                                         : "dessins, objets ou autres éléments absents ou devenus du texte");
  }
  const TValueScope password(doc.Password, Password);
  unattended.Message.clear();
  CreateDirectoryW(ExtractFilePath(target));
  try {
    Format.Write(doc, target);
  } catch (const EStopped&) {
    // Goes on to Run, which ends the whole batch. It stands before EAbort because the first
    // handler that fits is taken.
    throw;
  } catch (const EAbort&) {
    throw Exception(reason("Impossible d'écrire le fichier " + Quoted(ExtractFileName(target)) + "."));
  }
  if (Format.PlainText) {
    for (std::string& object : FindLostObjects(doc, {}).Names()) losses.push_back(std::move(object));
    if (WouldLoseFormatting(doc, {})) losses.push_back("la mise en forme");
  }
  if (doc.Format == dfCOD && FormatByName(target) != dfCOD) losses.push_back("cryptage absent");
  // Reached only after the target was written, so a source that failed leaves no remarks.
  for (const std::string& loss : losses) AddRemark(Losses, loss, source);
  if (guessed) AddRemark(Guesses, EncodingNames[doc.TextCodec], source);
}

void TBatchConversion::Run() {
  sourceFiles_.clear();
  taken_.clear();
  // All sources must be known before the first target is named, or a later source could be
  // overwritten. With "a.txt" and "a.rtf" in one folder and RTF as the format, the text goes to "a
  // (2).rtf".
  for (const std::u16string& source : Sources) {
    sourceFiles_.insert(IdOf(GetFileInfo(source)));
    taken_.insert(LowerCaseW(NormalizeShellPath(source)));  // some disks know no capitals
  }
  TModalResult answer = mrNone;
  for (size_t i = 0; i < Sources.size() && (!GoesOn || GoesOn(i)); i++) {
    try {
      if (Folder.empty() && HasTargetFormat(Sources[i])) {
        Unchanged.push_back(Sources[i]);
        continue;
      }
      const std::u16string target = NameTarget(Sources[i]);
      if (GetFileInfo(target).Exists) {
        // An answer for all holds for the rest of the run; after a plain mrYes or mrNo the next
        // existing target is asked about again.
        if (answer != mrYesToAll && answer != mrNoToAll) answer = AskReplace(target);
        if (answer == mrCancel) return;
        if (answer != mrYes && answer != mrYesToAll) {
          // A refused name counts as taken, so a later source that would get it is numbered
          // instead of asking again.
          taken_.insert(LowerCaseW(target));
          continue;
        }
      }
      Convert(Sources[i], target);
      Converted.push_back(Sources[i]);
      taken_.insert(LowerCaseW(target));
    } catch (const EStopped&) {
      return;
    } catch (const std::exception& error) {
      Failures.push_back({Sources[i], error.what()});
    }
  }
}
