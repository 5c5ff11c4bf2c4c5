// Saving. A document is written whole into memory, then beside its file, and takes the file's place in one stroke: what
// was there before is never damaged. Only then does the document count as saved.
#include <algorithm>

#include "formats/native/RtfWriter.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/System.h"
#include "foundation/settings/Encryption.h"
#include "foundation/settings/Environment.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"

namespace {

// Lays the bytes out as the header, then the body, then a check value. Body and check value go
// through the same cipher one after the other, so the order of the calls is part of the format.
std::string Encipher(std::string body, const std::string& password) {
  TCipher cipher;
  const TEncryptionHeader header = TCipher::MakeHeader(password, false, cipher);
  cipher.EncryptBuffer(body.data(), body.size());
  // Asked for once the whole body has gone through the cipher, and before the check value itself
  // does.
  TCipherKey check = cipher.CheckValue();
  cipher.EncryptBuffer(check.data(), check.size());
  std::string bytes(header.begin(), header.end());
  bytes += body;
  bytes.append(check.begin(), check.end());
  return bytes;
}

std::string EncodeText(std::u16string_view text, TTextCodec codec) {
  switch (codec) {
    case tcUtf8:
      return WideToUtf8(text);
    case tcUtf8WithBom:
      return "\xEF\xBB\xBF" + WideToUtf8(text);
    case tcUtf16:
    case tcUtf16BigEndian: {
      std::string bytes;
      const auto add = [&](char16_t c) {
        const char low = static_cast<char>(c), high = static_cast<char>(c >> 8);
        codec == tcUtf16 ? bytes.append({low, high}) : bytes.append({high, low});
      };
      // The byte order mark goes through the same function as the text: FF FE for tcUtf16, FE FF
      // for the other order.
      add(0xFEFF);
      for (const char16_t c : text) add(c);
      return bytes;
    }
    default:
      // The remaining codecs are numbered like the code pages: a value of 4 gives 1250, 5 gives
      // 1251. WritePlainText counts in the same way.
      return WideToCodePage(text, 1246 + static_cast<unsigned>(codec));
  }
}

}  // namespace

// Walks the paragraphs of the main text only, and turns their special characters into plain ones.
// It can change TextCodec as it goes, which then also holds for later savings.
std::string TDocFiles::WritePlainText() {
  static constexpr std::u16string_view lineEnds[] = {u"\r\n", u"\r", u"\n", u"\n\r"};
  // LineBreaks is the index, so these strings must stay in the order of its values.
  const std::u16string_view lineEnd = lineEnds[LineBreaks];
  std::u16string text;
  const int last = GetStoryEnd(stMainText);
  for (int par = 0; par <= last; par++) {
    // The end of a row has no text of its own: the last cell before it has already written the
    // line end.
    if (IsRowEnd(par)) continue;
    text += Pars[par]->GetListNumberText();
    for (const char16_t c : Pars[par]->GetText()) {
      switch (c) {
        case scTab:
          text += u'\t';
          break;
        case scCellEnd:
          // A row with the cells a and b becomes "a", a tab, "b" and a line end.
          text += IsRowEnd(par + 1) ? lineEnd : std::u16string_view(u"\t");
          break;
        case scParEnd:
        case scSectionBreak:
          // The mark of the last paragraph writes nothing: whether the text ends with a line end
          // is decided below.
          if (par < last) text += lineEnd;
          break;
        case scLineBreak:
          text += lineEnd;
          break;
        case scPageBreak:
          text += u'\f';
          break;
        case scNoBreakSpace:
          text += u'\u00A0';
          break;
        case scNoBreakHyphen:
          text += u'\u2011';
          break;
        default:
          if (c >= 32) text += c;
      }
    }
  }
  // During SaveFile, Format is still that of the document before this saving.
  if (FinalLineBreak && Format == dfTXT) text += lineEnd;
  // A text that took up characters which its old encoding hasn't becomes UTF-8: else they would be lost.
  if (TextCodec >= tcWindows1250) {
    const unsigned codePage = 1246 + static_cast<unsigned>(TextCodec);
    // What the code page lacks comes back as something else, so the way there and back shows the
    // loss.
    if (CodePageToWide(WideToCodePage(text, codePage), codePage) != text) TextCodec = tcUtf8;
  }
  return EncodeText(text, TextCodec);
}

std::string TDocFiles::WriteBytes(TDocFormat format) {
  if (format == dfTXT) return WritePlainText();
  if (format != dfRTF && format != dfCOD) throw Exception("Ce format ne peut pas encore être enregistré.");
  std::string rtf = TRtfWriter(*this).WriteDocument();
  return format == dfCOD ? Encipher(std::move(rtf), DecryptString(Password)) : rtf;
}

std::string TDocFiles::WriteSelection() {
  const TFlagScope writing(*this, {sfWritingSelection});
  return TRtfWriter(*this).WriteFragments(Selection);
}

// Properties are raised before the bytes are written, because they go into the file. Name, format
// and flags change only after the writing has succeeded.
void TDocFiles::SaveFile(std::u16string_view fileName, TDocFormat format) {
  const std::u16string target(fileName);
  if (LostContent && target == FileName && GetFileInfo(target).Exists) {
    MakeBackup(target);  // something in it was not understood, and would be gone
  }
  TAutoDocProps& props = Props.Auto;
  const TAutoDocProps before = props;
  props.LastSaved = Now();
  props.LastAuthor = GeneralOptions.UsrName;
  props.Revision++;
  std::unique_ptr<TFileStream> held =
      std::move(File);  // lets go of the old file, so that the new one can take its place
  held.reset();
  try {
    SaveFileBytes(target, WriteBytes(format));
  } catch (...) {
    // FileName and Format are still the old ones here, so HoldFile takes hold of the old file
    // again.
    props = before;
    HoldFile();
    throw;
  }
  FileName = target;
  Format = format;
  LostContent = false;
  // Must come before HoldFile, which does nothing for an untitled or read-only document.
  for (const TDocStateFlag flag : {sfUntitled, sfReadOnly, sfOpenedAsCopy, sfRecovered}) StateFlags.reset(flag);
  if (!(EditOptions.Flags & eoUndoAfterSaving)) ClearUndo();
  // Read after ClearUndo, so that it fits the undo list as it now is.
  SavedStep = UndoIndex;
  FileStamp = GetFileInfo(target);
  HoldFile();
  SetModified(false);
  DeleteRecoveryCopy();
  Host().RequestUIUpdate();
}

// The document keeps its name, format, undo steps and modified state.
void TDocFiles::SaveCopy(std::u16string_view fileName, TDocFormat format) {
  const TFlagScope copy(*this, {sfWritingCopy});
  SaveFileBytes(fileName, WriteBytes(format));
}

// While a document is open nobody else changes its file.
void TDocFiles::HoldFile() {
  if (FileName.empty() || StateFlags[sfUntitled] || StateFlags[sfReadOnly] || IsOnRemovableDrive(FileName)) return;
  try {
    File = std::make_unique<TFileStream>(FileName, OpenForRead | ShareDenyWrite);
  } catch (const EAbort&) {
    File = nullptr;
  }
}

// --- Copies against accidents

void TDocFiles::MakeBackup(const std::u16string& fileName) {
  // Hyphens divide the time, since Windows allows no colon in a file name. The copy lands beside
  // the original, as in "2001-02-03 14-05-06 Letter.rtf".
  const std::u16string stamp = FormatDateTimeW(u"yyyy-MM-dd HH-mm-ss", 0x40C, Now());
  const std::u16string folder = ExtractFilePath(fileName), name = ExtractFileName(fileName);
  SaveFileBytes(folder + stamp + u" " + name, LoadFileBytes(fileName));
}

void TDocFiles::WriteRecoveryCopy() {
  if (!StateFlags[sfChangedSinceRecovery] || !Modified) return;
  if (RecoveryFileName.empty()) RecoveryFileName = MakeTempFileNameOfKind(1);
  const TFlagScope writing(*this, {sfWritingRecoveryCopy});
  // Our own stream denies writing, so it must go before the same file is written again.
  RecoveryFile.reset();
  // What is secret stays so.
  SaveFileBytes(RecoveryFileName, WriteBytes(Format == dfCOD && !Password.empty() ? dfCOD : dfRTF));
  // Held open, so that another run sees that it is in use.
  RecoveryFile = std::make_unique<TFileStream>(RecoveryFileName, OpenForRead | ShareDenyWrite);
  RecoveryStep = UndoIndex;
  // Comes last: if the writing throws, the flag stays and the next call tries again.
  StateFlags.reset(sfChangedSinceRecovery);
}

void TDocFiles::DeleteRecoveryCopy() {
  // Windows doesn't delete a file while this stream holds it, so the stream is closed first.
  RecoveryFile.reset();
  if (!RecoveryFileName.empty()) DeleteFileW(RecoveryFileName);
  RecoveryFileName.clear();
  RecoveryStep = NoStep;
}
