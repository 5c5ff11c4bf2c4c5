// Copying, cutting and pasting. The clipboard takes the selection as RTF, with all its formats, and as plain text.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/TableCommands.h"
#include "commands/TypingCommands.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "foundation/text/Encoding.h"
#include "platform/Clipboard.h"
#include "ui/docwindow/MouseTools.h"

namespace {

constexpr int PasteFormatsKind = 14;  // its name in the history
constexpr int CopyFont = 12020, PasteFont = 12040, CopyParagraph = 9020, PasteParagraph = 9040;

// Windows gives the same number for a name as long as the session lasts, so one registration is
// enough, and other programs that use the name meet on the same format.
UINT RtfFormat() {
  static const UINT format = RegisterClipboardFormatW(u"Rich Text Format");
  return format;
}
UINT PngFormat() {
  static const UINT format = RegisterClipboardFormatW(u"PNG");
  return format;
}

// Holds the clipboard open for the length of a block and closes it on every way out, exceptions
// included. If opening fails, the constructor throws and the destructor doesn't run, so a
// clipboard that another program holds is not closed from here.
class TClipboardScope {
 public:
  TClipboardScope() {
    if (!OpenClipboard(nullptr)) throw Exception("Le Presse-papiers est utilisé par un autre programme.");
  }
  ~TClipboardScope() { CloseClipboard(); }
  TClipboardScope(const TClipboardScope&) = delete;
  TClipboardScope& operator=(const TClipboardScope&) = delete;
};

// Cells of a row are separated by tabs, as spreadsheets want them.
std::u16string GetSelectedText(TDoc& doc) {
  // Only in a block of cells do line ends become tabs; other selections with several ranges keep
  // theirs.
  const bool cells = doc.IsCellBlockSelection(doc.Selection);
  std::u16string text;
  for (int i = 0; i < doc.Selection.Count(); i++) {
    const TFragment& range = doc.Selection[i];
    text += doc.GetRangeText(range);
    const bool sameRow = cells && i + 1 < doc.Selection.Count() &&
                         doc.GetRowRange(range.Start.Par) == doc.GetRowRange(doc.Selection[i + 1].Start.Par);
    // The last cell of a row keeps its line end. Two cells "a" and "b" of one row, each read with
    // its line end, become "a", a tab, "b" and one line end.
    if (sameRow && text.ends_with(u"\r\n")) text.replace(text.size() - 2, 2, u"\t");
  }
  return text;
}

// False, after telling the user, when the clipboard has not taken all of it.
bool CopySelection(TDoc& doc) {
  // Both forms are made before the clipboard is opened, so other programs are locked out only
  // while the data is handed over. A clipboard that can't be opened throws, and ends in the same
  // message as one that refuses the data.
  try {
    const std::string rtf = doc.WriteSelection();
    const std::u16string text = doc.HasSelection() ? GetSelectedText(doc) : u"";
    const TClipboardScope clipboard;
    if (EmptyClipboard() && SetClipboardData(RtfFormat(), rtf) &&
        (text.empty() ||
         SetClipboardData(CF_UNICODETEXT, {reinterpret_cast<const char*>(text.data()), 2 * text.size()})))
      return true;
  } catch (const Exception&) {
  }
  Host().ShowMessageBox(
      "Erreur lors de la copie dans le Presse-papiers. La cause peut en être une insuffisance de "
      "ressources système.",
      1, 4);
  return false;
}

void Copy(const TCommandCall& call) {
  if (CopySelection(call.Doc())) PlayEventSound(esCopied);
}

void Cut(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Nothing is deleted unless the copy has succeeded; otherwise the content would be lost.
  if (!CopySelection(doc)) return;
  if (doc.HasSelection() && GetTableSelectionKind(doc) != dcShiftUp) {
    ExecuteCommand(16150);
  } else {
    DeleteSelection(doc, true);
  }
  PlayEventSound(esCut);
}

// --- Pasting

// Asked at each refresh of the toolbars, and other programs may be slow to answer.
bool HasPastableContent() {
  static DWORD known = 0;
  static bool pastable = false;
  const DWORD now = GetClipboardSequenceNumber();
  // The sequence number grows when the content changes, so the formats are asked about again only
  // then. Windows returns 0 when the process has no access to the clipboard, and with 0 the
  // question is asked each time.
  if (now != known || known == 0) {
    known = now;
    pastable = IsClipboardFormatAvailable(CF_UNICODETEXT) || IsClipboardFormatAvailable(RtfFormat()) ||
               IsClipboardFormatAvailable(PngFormat());
  }
  return pastable;
}

TDisabledReason CanPaste(const TCommandCall& call) {
  // The target comes first because the next check already needs its document.
  if (!call.Target) return drNoDocument;
  if (call.Doc().IsRowEndOnlySelection()) return drOnlyRowEnds;
  return HasPastableContent() ? Enabled : drNothingToPaste;
}

// The bytes are UTF-16 and may go on behind the terminating null, so the text is cut at the first
// one; without a null all of it stays. An odd last byte is dropped: 7 bytes give 3 characters.
void PasteText(TDoc& doc, const std::string& bytes) {
  std::u16string text(bytes.size() / 2, u'\0');
  memcpy(text.data(), bytes.data(), 2 * text.size());
  text = text.substr(0, text.find(u'\0'));
  doc.Do.Run(daPaste, [&] { doc.TypeText(text); });
}

// Wraps the picture in a small RTF document, so that it goes through the same paste as formatted
// text. Each byte becomes two hexadecimal digits: 137 gives 8 and 9, written "89".
std::string PictureAsRtf(std::string_view png) {
  static constexpr char digits[] = "0123456789abcdef";
  std::string rtf = "{\\rtf1{\\pict\\pngblip ";
  rtf.reserve(rtf.size() + 2 * png.size() + 2);
  for (const char c : png) {
    // A plain char can be negative, and shifting it would then index in front of the digits.
    const auto byte = static_cast<uint8_t>(c);
    rtf += digits[byte >> 4];
    rtf += digits[byte & 15];
  }
  return rtf + "}}";
}

// Looks for the richest form that the command allows: RTF for 3360 alone, then plain text, then a
// picture. Each later form is fetched only when the earlier ones are empty. If nothing can be
// inserted, it returns without the sound.
void Paste(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  std::string rtf, text, picture;
  {
    // The block ends before the document is changed, so the clipboard isn't held during a paste
    // that may take long.
    const TClipboardScope clipboard;
    if (call.Id == 3360) rtf = GetClipboardData(RtfFormat());  // else in the format of the text around
    if (rtf.empty()) text = GetClipboardData(CF_UNICODETEXT);
    if (rtf.empty() && text.empty()) picture = GetClipboardData(PngFormat());
  }
  if (rtf.empty() && !picture.empty()) rtf = PictureAsRtf(picture);
  if (rtf.empty() || !doc.Paste(rtf)) {
    if (text.empty()) return;
    PasteText(doc, text);
  }
  PlayEventSound(esPasted);
}

// --- The selection once more, behind itself

TDisabledReason CanDuplicate(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  if (!call.Doc().HasSelection()) return drNoSelection;
  return call.Doc().SelectionHasNoteEndMark() ? drNoteEnd : Enabled;
}

// Goes through RTF held in memory and leaves the clipboard as the user filled it.
void Duplicate(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const std::string rtf = doc.WriteSelection();
  // Copied first, because the call below clears the selection from which it is read.
  const TDocPos end = doc.Selection.Last().End;
  doc.SetCaretAt(end.Par, end.Offset, INT32_MAX, cfClearSelection);
  doc.Paste(rtf);
}

// --- Formats of font and paragraph together

TDisabledReason CanCopyFormats(const TCommandCall& call) {
  return GetMouseTool() == mtFormatPainter ? drFormatPainter : CanFormatText(call);
}

TDisabledReason CanPasteFormats(const TCommandCall& call) {
  // Paragraph and font formats are kept in two places, and one of them is enough for the command.
  // Only when both are empty is there nothing to paste.
  if (!ParFormatClipboard.Valid && TypingTool.Format.IsClear()) return call.Target ? drNoFormatCopied : drNoDocument;
  return CanCopyFormats(call);
}

// Two commands run, but the history should show one entry. The override gives their operations the
// same kind, and the font step is chained to the paragraph step where there is one.
void PasteFormats(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const int32_t before = doc.GetLastOperationId();
  doc.UndoKindOverride = PasteFormatsKind;
  ExecuteCommand(PasteParagraph);
  // An unchanged id means that the paragraph step recorded nothing. Chaining would then tie the
  // font step to some earlier, unrelated operation.
  if (doc.GetLastOperationId() != before && IsCommandEnabled(PasteFont)) {
    doc.Do.RunChained(PasteFormatsKind, [] { ExecuteCommand(PasteFont); });
  } else {
    ExecuteCommand(PasteFont);
  }
  // The override must be taken back, or later operations on this document would carry the wrong
  // name.
  doc.UndoKindOverride = -1;
}

}  // namespace

void AddClipboardCommands() {
  // Each entry has its command numbers, the check that enables it and the action. 3360 and 3380
  // share one entry, and Paste tells them apart by the number in the call.
  static const TCommand commands[] = {
      {{3340}, HasCopyableSelection, Copy},
      {{3420}, HasCopyableSelection, Cut},
      {{3360, 3380}, CanPaste, Paste},
      {{3500}, CanDuplicate, Duplicate},
      {{3510},
       CanCopyFormats,
       [](const TCommandCall&) {
         ExecuteCommand(CopyParagraph);
         ExecuteCommand(CopyFont);
       }},
      {{3511}, CanPasteFormats, PasteFormats},
  };
  AddCommands(commands);
}
