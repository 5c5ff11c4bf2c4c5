// Opens documents: gets the bytes, finds out what they are, hands them to the reader of the format, and makes of what
// it has read a document that can be shown and edited.
#include <algorithm>
#include <charconv>
#include <new>
#include <ranges>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "formats/FileFormats.h"
#include "formats/LoadContext.h"
#include "formats/files/AfterLoad.h"
#include "formats/files/Detection.h"
#include "formats/files/RecoveryCopies.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"

TKnownPasswords KnownPasswords;

namespace {

TFileQuestions silent;
// Never null: SetFileQuestions puts the silent one back when it is given null, so FileQuestions
// can return a reference.
TFileQuestions* fileQuestions = &silent;

// --- The file

bool AskCopy(TDocFiles& doc, const TDocOpeningOptions& options) {
  // Quiet loading and pasting take the copy without a question.
  if (doc.StateFlags[sfQuietLoad] || options.Flags & ofForPaste) return true;
  const std::string question = "Le fichier " + Quoted(options.FileName) +
                               " est en cours d'utilisation par une autre application. Faire une copie ?";
  return Host().ShowOptionalMessageBox(omFileInUse, question, bkConfirmation, bbYes | bbNo) == mrYes;
}

// Holds the file for us alone to write; else reads it as it is, and the document can't be saved under its name.
std::unique_ptr<TFileStream> OpenFile(TDocFiles& doc, const TDocOpeningOptions& options) {
  const std::u16string& name = options.FileName;
  for (;;) {
    // With ofReadOnly the first attempt is skipped, and this value leads straight to the reading
    // one.
    DWORD error = ERROR_ACCESS_DENIED;
    if (!(options.Flags & ofReadOnly)) {
      auto file = std::make_unique<TFileStream>(name, OpenForReadWrite | ShareDenyWrite);
      if (file->IsOpen()) return file;
      // Fetched before AskCopy or another opening can change it.
      error = GetLastError();
    }
    const bool inUse = error == ERROR_SHARING_VIOLATION;
    if (inUse && !AskCopy(doc, options)) return nullptr;
    if (inUse || error == ERROR_ACCESS_DENIED) {
      // Sharing everything is what allows opening a file that another application is writing.
      auto file = std::make_unique<TFileStream>(name, OpenForRead | ShareDenyNone);
      // A folder isn't taken for a file, even where opening it succeeds.
      if (file->IsOpen() && !GetFileInfo(name).Folder) {
        doc.StateFlags.set(inUse ? sfOpenedAsCopy : sfReadOnly);
        return file;
      }
    }
    const std::string message = "Impossible d'ouvrir le fichier " + Quoted(name) + ".";
    if (doc.StateFlags[sfQuietLoad] || Host().ShowMessageBox(message, bkError, bbRetry | bbCancel) != mrRetry) {
      return nullptr;
    }
  }
}

// Returns the whole file or throws; a short read counts as a failure. Sizes from INT32_MAX on are
// refused before memory is asked for.
std::string ReadAll(TFileStream& file, std::u16string_view name) {
  const int64_t size = file.GetSize();
  std::string bytes;
  if (size >= 0 && size < INT32_MAX) {
    bytes.resize(static_cast<size_t>(size));
    file.SetPosition(0);
    if (file.Read(bytes.data(), size) == size) return bytes;
  }
  throw Exception("Erreur lors de la lecture du fichier " + Quoted(name) + ".");
}

// --- Encrypted documents

constexpr size_t HeaderSize = std::tuple_size_v<TEncryptionHeader>, CheckSize = std::tuple_size_v<TCipherKey>;

// From a damaged byte on all that is deciphered is noise. The text itself holds no control characters; its pictures may
// be written as plain bytes, which tell nothing.
void CutNoise(std::string& rtf) {
  constexpr size_t margin = 8;  // some noise looks like text
  constexpr std::string_view picture = "\\bin";
  size_t behindPicture = 0, depth = 0;
  for (size_t i = 0; i < rtf.size(); i++) {
    const char c = rtf[i];
    if (rtf.compare(i, picture.size(), picture) == 0) {
      uint32_t size = 0;
      const char* number = rtf.data() + i + picture.size();
      const char* end = std::from_chars(number, rtf.data() + rtf.size(), size).ptr;
      // One more than the digits, for the space behind them, then the bytes of the picture. For
      // "\bin3 abc" at 0 the digits end at 5, and 5 + 1 + 3 = 9 is the first position behind it.
      // The minimum keeps a size from a damaged number within the text.
      behindPicture = std::min(static_cast<size_t>(end - rtf.data()) + 1 + size, rtf.size());
      // The loop adds the one that is missing here.
      i = behindPicture - 1;
    } else if (c == '\\') {
      i++;  // what follows may be a brace
    } else if (c == '{') {
      depth++;
    } else if (c == '}' && --depth == 0) {
      return;  // behind the text stands the check value
    } else if (c >= 0 && c < ' ' && c != '\r' && c != '\n' && c != '\t') {
      // Noise at 100 cuts the text to 92, but a picture that ended at 96 is kept whole, so 96 it
      // is. The inner minimum keeps the subtraction from going below zero near the start. Bytes
      // from 128 up are negative where char is signed, and pass as text.
      return rtf.resize(std::max(behindPicture, i - std::min(i, margin)));
    }
  }
}

// The text under a password; empty when it is the wrong one. Of a damaged file, what stands before the damage.
std::string Decipher(std::string_view bytes, std::string_view password, bool& damaged) {
  TEncryptionHeader header;
  std::copy_n(reinterpret_cast<const uint8_t*>(bytes.data()), HeaderSize, header.begin());
  TCipher cipher = TCipher::ReadHeader(header, password);
  std::string body(bytes.substr(HeaderSize, bytes.size() - HeaderSize - CheckSize));
  std::string check(bytes.substr(bytes.size() - CheckSize));
  cipher.DecryptBuffer(body.data(), body.size());
  // Taken between the two decryptions: the body has passed through the cipher by now, the stored
  // check value hasn't.
  const TCipherKey expected = cipher.CheckValue();
  cipher.DecryptBuffer(check.data(), check.size());
  damaged = !std::equal(expected.begin(), expected.end(), reinterpret_cast<const uint8_t*>(check.data()));
  if (!damaged) return body;
  // A mismatch alone can mean a wrong password or a damaged file. Only a readable beginning tells
  // that the password was right.
  if (!body.starts_with("{\\rtf")) return "";
  body += check;  // of a file that was cut short, more text
  CutNoise(body);
  return body;
}

// Tries the passwords already known, then asks until one fits or the user gives up, which throws
// EAbort. The one that fits stays in doc.Password in its encrypted form, so a known one is stored
// as it is and a typed one is encrypted first.
std::string AskAndDecipher(TDocFiles& doc, std::string_view bytes, const std::u16string& name, bool& damaged) {
  std::vector<std::string> known;
  if (!doc.Password.empty()) known.push_back(doc.Password);
  if (KnownPasswords.PreviewedFile == name) {
    // Copied before it is cleared on the next line, so this load can still try it.
    known.push_back(KnownPasswords.Previewed);
    if (!doc.StateFlags[sfStrictFormat]) KnownPasswords.Previewed.clear();  // beyond previews it serves once
  }
  if (LoadSaveOptions.ReuseEncPass) known.push_back(KnownPasswords.ForAll);
  for (const std::string& password : known) {
    if (password.empty()) continue;
    std::string body = Decipher(bytes, DecryptString(password), damaged);
    if (body.empty()) continue;
    doc.Password = password;
    return body;
  }
  for (;;) {
    std::string password;
    if (!FileQuestions().AskPassword(name, password)) throw EAbort();
    std::string body = Decipher(bytes, password, damaged);
    if (!body.empty()) {
      doc.Password = EncryptString(password);
      return body;
    }
    constexpr const char* question =
        "Mot de passe incorrect. Voulez-vous essayer d'ouvrir ce document crypté avec un autre mot de passe ?";
    if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) throw EAbort();
  }
}

// --- The format

int FindFormat(TDocFiles& doc, std::string_view bytes, const TDocOpeningOptions& options) {
  // Without bytes there is nothing to detect. Load sets the format from the file name afterwards.
  if (bytes.empty()) return dfTXT;
  if (options.Format < 0 || options.Format >= DocFormatCount) return DetectFormat(bytes);
  if (HasFormat(bytes, options.Format)) return options.Format;
  // Strict loading refuses here rather than ask.
  if (doc.StateFlags[sfStrictFormat]) return -1;
  const std::string question = "Le fichier " + Quoted(options.FileName) + " n'est pas un fichier valide de format \"" +
                               DocFormats[options.Format].Name +
                               "\". Voulez-vous que Veltrano essaie de détecter le format réel de ce fichier ?";
  return Host().ShowMessageBox(question, bkWarning, bbYes | bbNo) == mrYes ? DetectFormat(bytes) : -1;
}

// Anything could be shown as text, but much of it would be page after page of rubbish.
void RefuseForeignFile(std::string_view bytes, std::u16string_view name) {
  const std::string_view description = DescribeForeignFile(bytes);
  if (description.empty()) return;
  throw Exception("Le fichier " + Quoted(name) + " est " + std::string(description) +
                  " : Veltrano ne sait pas l'ouvrir.");
}

// What a file without formats of its own looks like: as the user's template for them.
std::unique_ptr<TDocFiles> LoadTemplate(TDocFiles& doc, const TDocOpeningOptions& options) {
  const bool hasStyles = options.Format < DocFormatCount && DocFormats[options.Format].HasStyles;
  if (hasStyles || Host().IsInTemplatesFolder(options.FileName)) return nullptr;
  auto source = std::make_unique<TDocFiles>();
  if (!FileQuestions().LoadDefaultTemplate(*source, doc.Format)) return nullptr;
  // Its lists end with it.
  for (int i = 0; i < source->Styles.Count(); i++) source->Styles[i]->ParFormat.Set(ppList, 0);
  doc.Styles = source->Styles;
  doc.Sections[0]->AssignFormat(*source->Sections[0]);
  doc.ZoomMode = source->ZoomMode;
  doc.Zoom = source->Zoom;
  return source;
}

// --- The document

// The last paragraph of the text: an empty one behind another is none, and in a window the last one has a mark.
int FinishMainText(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  TParList& pars = context.Stories[stMainText];
  const int count = pars.Count();
  if (count > 1 && pars.Last()->Length() == 0 && !pars[count - 2]->EndsWithMark(scSectionBreak)) {
    for (const TContentItem& item : pars.Last()->Content) {
      // Fields in the paragraph about to go are moved to the one before, or they would be lost
      // with it.
      if (item.IsField()) pars[count - 2]->Content.AddTag(item.Kind, item.Value);
    }
    pars.Delete(count - 1);
  }
  if (pars.Count() == 0 || pars.Last()->EndsWithMark(scSectionBreak)) {
    // Behind a section break the text may end without another paragraph, unless it must end with a
    // mark. An empty text gets one in either case, so that Last below exists.
    const bool afterSection = pars.Count() > 0 && !doc.StateFlags[sfEndWithParMark];
    if (!afterSection) pars.Add(std::make_unique<TPar>(doc));
  }
  TPar& last = *pars.Last();
  const bool prepared = context.Options.Flags & ofPreparedItem && !(context.Options.Flags & ofTemplate);
  const char16_t mark = last.GetLastChar();
  if (mark == scParEnd && prepared && !IsPlainText(doc.Format)) {
    // A prepared item loses its last mark, so that it can end within a paragraph. The search goes
    // backwards because other tags may stand behind the mark.
    for (int32_t unit = last.Content.UnitCount(); unit > 0;) {
      const TContentItem item = last.Content.ItemBefore(unit);
      unit = item.Unit;
      if (!item.IsTag(tkChar)) continue;
      last.Content.Delete(unit, TContent::TagUnits);
      break;
    }
    return pars.Count() - 1;
  }
  if (mark == scParEnd || mark == scRowEnd || mark == scSectionBreak) return pars.Count();
  if (!doc.StateFlags[sfEndWithParMark]) return pars.Count() - 1;
  last.Content.AddTag(tkChar, scParEnd);
  return pars.Count();
}

// Puts the paragraphs of the stories one behind the other, in the order of their numbers, in place
// of what the document had.
void TakeStories(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  doc.Pars.Delete(0, doc.Pars.Count());
  for (size_t story = 0; story < StoryCount; story++) {
    // Counted before the next line moves the paragraphs away.
    doc.StoryCounts[story] = context.Stories[story].Count();
    doc.Pars.InsertList(doc.Pars.Count(), std::move(context.Stories[story]));
  }
  doc.StructureChanged();
}

// Some settings hold for the whole document, so those of the first section go to the others.
void FinishSections(TDocFiles& doc) {
  const TSection& first = *doc.Sections[0];
  for (const auto& section : doc.Sections) {
    TPageSetup& setup = section->PageSetup;
    setup.MirrorMargins = first.PageSetup.MirrorMargins;
    setup.EvenOddHeaders = first.PageSetup.EvenOddHeaders;
    section->EndnoteOptions.Position = first.EndnoteOptions.Position;
    const TPageSetup usual;
    // One that leaves nothing of the page is damaged.
    const auto check = [](int32_t& margin, int32_t size, int32_t otherwise) {
      // On a page 11906 wide, a left margin of 12000 becomes the usual one and one of -300 becomes
      // 0. Each margin is tested alone against the page; ClampPageSetup then gets the whole.
      margin = margin >= size ? otherwise : std::max(0, margin);
    };
    check(setup.Left, setup.Width, usual.Left);
    check(setup.Right, setup.Width, usual.Right);
    check(setup.Top, setup.Height, usual.Top);
    check(setup.Bottom, setup.Height, usual.Bottom);
    ClampPageSetup(setup);
  }
  doc.StateFlags.set(sfSectionRangesStale);
  doc.StateFlags.set(sfSectionGeometryStale);
}

// What the document knows of its file from now on.
void BindFile(TLoadContext& context, std::unique_ptr<TFileStream> file, const TFileInfo& asRead) {
  TDocFiles& doc = context.Doc;
  const std::u16string& name = context.Options.FileName;
  TAutoDocProps& props = doc.Props.Auto;
  // The date of the file is no better than the one that the text shows.
  const bool saysDate = std::ranges::any_of(std::views::iota(0, doc.FieldObjects.Count()),
                                            [&](int i) { return doc.FieldObjects[i]->IsField(ftCreateDate); });
  if (props.Created == 0 && !saysDate) props.Created = GetFileCreatedTime(name);
  // Asked while file is still ours; further down it may have been moved into the document.
  props.FileSize = file->GetSize();
  if (doc.StateFlags[sfRecovered]) {  // the copy stays until the document has been saved
    props.FileSize = 0;
    if (doc.FileName.empty()) doc.FileName = doc.MakeDefaultName();
    doc.RecoveryFileName = name;
    doc.RecoveryFile = std::move(file);
    doc.StateFlags.set(sfRecoveryFileOpen);
    doc.Modified = true;
    doc.SavedStep = TDocFiles::NoStep;
    doc.RecoveryStep = -1;
    if (context.OriginalFormat >= 0) doc.Format = TDocFormat(context.OriginalFormat);
    return;
  }
  doc.FileName = name;
  // The state before reading, not the present one, so it describes the bytes that the document was
  // made from.
  doc.FileStamp = asRead;
  if (doc.StateFlags[sfOpenedAsCopy]) props.FileSize = 0;
  // Returning here closes the file: a copy, a read-only file or one on a removable drive isn't
  // held while the document is open.
  if (doc.StateFlags[sfOpenedAsCopy] || doc.StateFlags[sfReadOnly] || IsOnRemovableDrive(name)) return;
  doc.File = std::move(file);
}

// Sets zoom, caret and list numbers once the paragraphs and sections are in place. A document
// without a window stays detached; one with a window gets flags for what is to be done at idle
// time.
void ShowDocument(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  TDocPos caret;
  if (LoadSaveOptions.Flags & lfKeepCaret || doc.StateFlags[sfClipNotesDoc]) {
    const int last = doc.GetStoryEnd(stEndnotes);
    caret.Par = std::clamp(context.CaretPar, 0, last);
    // The stored place may not fit this text: in a paragraph of length 5, offset 9 becomes 4, and
    // in an empty one the outer maximum gives 0.
    caret.Offset = std::clamp(context.CaretOffset, 0, std::max(0, doc.GetParLength(caret.Par) - 1));
  }
  doc.ResetLayout();
  doc.StateFlags.set(sfDetached);
  if (doc.HasWindow() && ViewOptions.DefZoom != 0) {
    // The sign tells the kind: 120 is 120 percent, -2 is the zoom mode with number 2, and modes
    // beyond zmTwoPages are cut to it. Zero keeps the zoom that the document has.
    doc.ZoomMode = ViewOptions.DefZoom > 0 ? zmPercent : TZoomMode(std::min(-ViewOptions.DefZoom, int{zmTwoPages}));
    if (ViewOptions.DefZoom > 0) doc.Zoom = ViewOptions.DefZoom;
  }
  doc.SetZoom(doc.Zoom);
  doc.Caret = caret;
  {
    // Renumbering changes many paragraphs, and none of them needs to be redrawn on its own.
    const TFlagScope quiet(doc, {sfNoInvalidate});
    doc.RenumberLists();
  }
  if (!doc.HasWindow()) return;
  doc.StateFlags.reset(sfDetached);
  doc.StateFlags.reset(sfPaginated);
  for (const TDocStateFlag flag : {sfRevealCaretAtIdle, sfCaretActive, sfResetScrollBarsAtIdle})
    doc.StateFlags.set(flag);
}

struct TLossText {
  TLostKind Kind;
  const char *Sentence, *Short;  // the first one completes "Le fichier ... contient "; null: only saving tells
};
// Messages list the losses in the order of these rows. A kind without a row would be lost without
// a word, since both DescribeLost and Load go by this table.
constexpr TLossText LossTexts[] = {
    {lkReview,
     "des commentaires ou des modifications suivies, que Veltrano ne montre pas : les modifications sont considérées "
     "comme acceptées, et les commentaires seront absents du document enregistré.",
     "commentaires ou modifications suivies absents"},
    {lkHiddenText, "du texte masqué : il est devenu visible, et sera imprimé.", "texte masqué devenu visible"},
    {lkForeignText, "du texte importé d'un autre fichier (une page Web, par exemple), que Veltrano ne montre pas.",
     "texte importé d'un autre fichier absent"},
    {lkTables, "des tableaux : leurs cellules sont devenues des paragraphes.", "tableaux devenus des paragraphes"},
    {lkInnerTables, "des tableaux dans des cellules d'autres tableaux : leurs cellules sont devenues des paragraphes.",
     "tableaux dans des tableaux devenus des paragraphes"},
    {lkReferences, "des renvois ou des index que Veltrano ne sait pas mettre à jour : il n'en reste que le texte.",
     "renvois ou index devenus du texte"},
    {lkCitations,
     "des citations ou une bibliographie tenues à jour par un autre logiciel : il n'en reste que le texte.",
     "citations ou bibliographie devenues du texte"},
    {lkMergeData,
     "le lien d'un publipostage avec ses données : il sera absent du document enregistré, et à établir de nouveau dans "
     "l'autre logiciel.",
     "lien d'un publipostage avec ses données absent"},
    {lkMacros, "des macros, qui seront absentes du document enregistré.", "macros absentes"},
    {lkForms,
     "des champs de formulaire (cases à cocher, listes, réponses à saisir) ou leur protection : il n'en reste que le "
     "texte.",
     "champs de formulaire devenus du texte"},
    {lkProtection,
     "une protection, ou la consigne d'enregistrer les modifications : Veltrano n'en tient pas compte, et elles seront "
     "absentes du document enregistré.",
     "protection ou enregistrement des modifications absents"},
    {lkTurnedText, "du texte tourné dans des tableaux : il est devenu horizontal.", "texte tourné devenu horizontal"},
    {lkPictureLook,
     "des effets sur des images (cadres, ombres, contours arrondis, inclinaisons, réglages des couleurs) ou des liens "
     "sur des images flottantes, que Veltrano ne montre pas : ils seront absents du document enregistré.",
     "effets ou liens d'images absents"},
    {lkDrawings,
     "des zones de texte, des traits ou d'autres dessins, que Veltrano ne montre pas : il n'en reste que le texte, "
     "parmi les paragraphes ordinaires.",
     "zones de texte, traits ou dessins absents, sauf leur texte"},
    {lkEquations, "des équations : il n'en reste que le texte, écrit sur une ligne.", "équations devenues du texte"},
    {lkObjects,
     "des équations, des graphiques ou d'autres objets, que Veltrano ne montre pas : ils seront absents du document "
     "enregistré.",
     "équations, graphiques ou autres objets absents"},
    {lkPictures, "des images dans un format que Veltrano ne lit pas : elles seront absentes du document enregistré.",
     "images dans un format inconnu absentes"},
    {lkFonts, "des polices incorporées, qui seront absentes du document enregistré.", "polices incorporées absentes"},
    {lkPageBorders, "des bordures de page, que Veltrano ne montre pas : elles seront absentes du document enregistré.",
     "bordures de page absentes"},
    {lkPageAlign,
     "des pages dont le texte est centré ou réparti en hauteur : il y commence en haut, ici comme dans le "
     "document enregistré.",
     "alignement vertical des pages absent"},
    {lkChapterPages,
     "des numéros de page précédés de celui du chapitre (\"3-12\") : il n'en reste que celui de la page, ici comme "
     "dans le document enregistré.",
     "numéros de chapitre absents des numéros de page"},
    {lkTablesBesideText,
     "des tableaux placés à côté du texte ou à un endroit fixe de la page : ils se trouvent maintenant entre les "
     "paragraphes, ici comme dans le document enregistré.",
     "tableaux à côté du texte devenus ordinaires"},
    {lkPicturePlaces,
     "des images placées à côté du texte ou devant lui : elles se trouvent maintenant dans la ligne, ici comme dans le "
     "document enregistré.",
     "images à côté du texte ou devant lui placées dans la ligne"},
    {lkDiagonals,
     "des cellules barrées d'une diagonale, que Veltrano ne montre pas : elle sera absente du document enregistré.",
     "diagonales de cellules absentes"},
    {lkBoxedText, "des cadres autour de mots, que Veltrano ne montre pas : ils seront absents du document enregistré.",
     "cadres autour de mots absents"},
    {lkRunInHeads,
     "des titres suivis de texte sur la même ligne : ce texte forme maintenant un paragraphe à part, ici comme dans le "
     "document enregistré.",
     "titres séparés du texte qui suivait sur leur ligne"},
    {lkCharStyles, nullptr, "styles de caractères devenus de la mise en forme directe"}};

// Gives the end of a sentence that the caller begins. One loss follows directly, several become a
// list, and kinds that have no sentence yield nothing, even when they are the only ones.
std::string DescribeLost(TLostKinds lost) {
  std::vector<std::string> found;
  for (const TLossText& text : LossTexts) {
    if (lost & text.Kind && text.Sentence) found.push_back(text.Sentence);
  }
  if (found.empty()) return {};
  if (found.size() == 1) return found[0];
  std::string list = "des éléments que Veltrano ne peut pas conserver :";
  for (const std::string& sentence : found) list += "\r\r- " + sentence;
  return list;
}

}  // namespace

TFileQuestions& FileQuestions() { return *fileQuestions; }
void SetFileQuestions(TFileQuestions* questions) { fileQuestions = questions ? questions : &silent; }

// One past the last format, which FindFormat takes as a request to detect.
const int AnyFormat = DocFormatCount;

// Gets the bytes, finds the format, deciphers if needed, runs the reader and finishes what it has
// put into the context. False means that no document was opened; options.Refusal then holds the
// message, if there is one. True may still come with losses, which are gathered in options.Losses.
// With bytes from memory the format is taken as given and no message is shown here.
bool TDocFiles::Load(TDocOpeningOptions& options) {
  // Set back on each way out, exceptions included.
  const TFlagScope loading(*this, {sfLoading});
  TLoadContext context(*this, options);
  std::unique_ptr<TFileStream> file;
  TFileInfo asRead;  // others may write it while a question waits for its answer
  std::unique_ptr<TDocFiles> source;
  std::optional<TProgressScope> progress;
  std::string bytes, message;
  try {
    if (options.FromMemory) {
      context.Bytes = options.Memory;
      MemorySize = std::ssize(options.Memory);
    } else {
      file = OpenFile(*this, options);
      if (!file) return false;
      progress.emplace(file->GetSize(), u"Chargement du document \"" + ExtractFileName(options.FileName) + u"\" ...");
      // Taken before reading, so that a change made meanwhile shows as a difference later.
      asRead = GetFileInfo(options.FileName);
      bytes = ReadAll(*file, options.FileName);
      options.Format = FindFormat(*this, bytes, options);
      if (options.Format < 0) return false;
      if (IsPlainText(options.Format)) RefuseForeignFile(bytes, options.FileName);
      if (options.Format == dfCOD) {
        const bool recovered = StateFlags[sfRecovered];
        // The password question and the password of a preview go by the name of the document, not
        // by that of its recovery copy.
        const std::u16string name = recovered ? DocumentOfRecoveryCopy(options.FileName) : options.FileName;
        bytes = AskAndDecipher(*this, bytes, name, context.Damaged);
      }
      // After deciphering, as the context gets what is in bytes now. From here until the reader is
      // done, bytes must stay as it is.
      context.Bytes = bytes;
    }
    const TReader reader = ReaderOf(options.Format);
    if (!reader) throw Exception("Veltrano ne sait pas ouvrir les documents de ce format.");
    // Formats beyond the numbered ones can be read, but the document itself then counts as RTF.
    Format = options.Format < DocFormatCount ? TDocFormat(options.Format) : dfRTF;
    if (!options.FromMemory) {
      // An empty file, as file managers make them, is a new document of the format that its name says.
      if (const TDocFormat named = FormatByName(options.FileName); context.Bytes.empty() && named != DocFormatCount)
        Format = named;
      source = LoadTemplate(*this, options);
      context.Template = source.get();
    }
    if (!reader(context)) throw EAbort();
    // Assigning an empty string could keep the buffer, and a large file would stay in memory
    // beside its document.
    std::string().swap(bytes);  // the memory too
    const bool copied = options.FromMemory && Format == dfRTF;
    // These steps build on each other: paragraphs are parted and the main text finished while the
    // stories are still apart, then they are joined, and sections, order and display need the
    // joined document.
    if (!copied) PartEndlessPars(context);
    options.ParCount = FinishMainText(context);
    TakeStories(context);
    if (file) BindFile(context, std::move(file), asRead);
    FinishSections(*this);
    BringInOrder(context);
    ShowDocument(context);
  } catch (const EStopped&) {
    // Rethrown so that the surrounding work stops as well. Otherwise a stopped load is no error,
    // and ends without a message.
    if (options.FromMemory || StateFlags[sfQuietLoad]) throw;  // a part of other work
    return false;
  } catch (const EAbort&) {
    // The user has already seen this error. The flag is taken back so that it doesn't silence the
    // next one.
    if (StateFlags[sfLoadErrorShown]) {
      StateFlags.reset(sfLoadErrorShown);
      return false;
    }
    if (options.Format == dfCOD) return false;  // the user gave up
    message = "Une erreur s'est produite lors de l'ouverture du document " + Quoted(options.FileName) + ".";
  } catch (const std::exception& error) {
    message = ErrorText(error);
  }
  // Ends the progress display before a message box can appear.
  progress.reset();
  if (!message.empty()) {
    // Kept for quiet callers too, who see no message box.
    options.Refusal = message;
    if (!options.FromMemory && !StateFlags[sfQuietLoad]) Host().ShowMessageBox(message, bkError, bbOk);
    return false;
  }
  if (context.CutShort) options.Losses.push_back("fin du fichier manquante");
  // A file that is cut short usually fails its check as well, so only the more exact of the two is
  // reported.
  if (context.Damaged && !context.CutShort) options.Losses.push_back("fichier endommagé");
  for (const TLossText& text : LossTexts) {
    // Here the kinds without a sentence are told too.
    if (context.Lost & text.Kind) options.Losses.push_back(text.Short);
  }
  if ((context.CutShort || context.Damaged) && !options.FromMemory) {
    LostContent = true;
    if (!StateFlags[sfQuietLoad]) {
      const char* what = context.CutShort ? " est incomplet : sa fin manque." : " est endommagé.";
      Host().ShowMessageBox(
          "Le fichier " + Quoted(options.FileName) + what + " Vérifiez le texte avant d'enregistrer le document.",
          bkWarning, bbOk);
    }
  }
  if (const std::string lost = DescribeLost(context.Lost);
      !lost.empty() && !options.FromMemory && !StateFlags[sfQuietLoad]) {
    Host().ShowMessageBox("Le fichier " + Quoted(options.FileName) + " contient " + lost, bkInformation, bbOk);
  }
  return true;
}

// The options end with the call, so the caller learns of refusals and losses only through the
// messages shown on the way.
bool TDocFiles::LoadFile(std::u16string_view fileName, int format) {
  TDocOpeningOptions options;
  options.FileName = fileName;
  options.Format = format;
  return Load(options);
}

// Shows no messages of its own, and the caller gets only the answer. A stopped load leaves as an
// exception, since bytes from memory count as part of other work.
bool TDocFiles::LoadBytes(std::string_view bytes, int format) {
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(bytes, format);
  return Load(options);
}
