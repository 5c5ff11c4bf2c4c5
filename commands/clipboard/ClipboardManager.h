// The one gate between documents and the desktop's clipboard: what a copy offers there, what a paste takes from there,
// and the history of what it held before.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "formats/PasteData.h"
#include "platform/Clipboard.h"

class TDoc;

// The order is that of the names (PasteFormats).
enum TClipFormat : int { clText, clRtf, clHtml, clMetafile, clBitmap, clFiles };

// --- A drag carries the same formats
bool HasFormat(DataObject& source, UINT format);
std::vector<TClipFormat> ListClipFormats(DataObject& source);                      // the best first
std::optional<TPasteData> ReadClipFormat(DataObject& source, TClipFormat format);  // not for files
std::unique_ptr<DataObject> OfferSelection(TDoc& doc);

struct TClipHistoryItem {
  std::u16string Caption;
  TPasteData Content;
};

class TClipboardManager {
 public:
  // --- What it holds. Asked at each refresh of the toolbars, and so only looked up when it has changed.
  const std::vector<TClipFormat>& GetFormats();  // those that can be pasted, the best first
  bool HasPastableContent() { return !GetFormats().empty(); }
  TCopiedCells GetCopiedCells();
  bool IsOwner() const;  // what it holds was copied in this program

  std::optional<TPasteData> Read(TClipFormat format);  // not for files
  std::optional<TPasteData> ReadBest();
  std::vector<std::u16string> ReadFiles();

  // Raises an exception unless the clipboard has taken all of it. plainText: for programs that take nothing but text,
  // when that is not the text of the selection.
  void Copy(TDoc& doc, std::u16string_view plainText = {});
  void SetUnicodeText(const TDoc& source, std::u16string_view text);
  void SetPartialWords(std::u16string_view text);  // pasting it adds no spaces

  // --- What it held. Kept in memory only: it may be anything that was copied in any program.
  bool CheckChanged();  // true when the content is another one than at the last call
  const TPasteData& GetLastSeen() const { return lastSeen_; }
  bool HoldsSecret() const { return fromEncrypted_ && IsOwner(); }  // text of an encrypted document
  void AddToHistory();                                              // what was seen last
  std::deque<TClipHistoryItem> History;                             // the newest first
  void TrimHistory();                                               // to the length that the options say
  void PasteHistoryItem(size_t index);

  bool Collecting = false;  // the clip notes take whatever is copied, in any program

  // Asked at the end of the program; false when the user wants to go on.
  bool QueryClose();

 private:
  void LookUp();
  uint32_t lookedUp_ = 0;  // the clipboard's sequence number then
  std::vector<TClipFormat> formats_;
  TCopiedCells cells_ = ccNone;
  bool fromEncrypted_ = false;
  TPasteData lastSeen_;
  int unnamedItems_ = 0;
};

TClipboardManager& GetClipboardManager();

// Pastes what the clipboard held once: with a File as its source, the content of all files that it names.
bool PasteSeen(TDoc& doc, const TPasteData& content);
