// The clip notes ("pique-notes"): one document that collects what is copied into it, and lasts from run to run. It is
// loaded when it is first needed and stays so, with its history, whether a window shows it or not.
#pragma once

#include <memory>
#include <vector>

#include "formats/Document.h"

class TClippyBank {
 public:
  TClippyBank();
  const std::shared_ptr<TDoc> Doc;

  bool IsEmpty() const;
  void CopyFragment(TDoc& source);  // adds its selection at the end, in a paragraph of its own
  void Collect();                   // adds what the clipboard holds
  void PasteInto(TDoc& target);
  bool CanClear() const;  // there is text, or an empty paragraph that differs from the template's
  void Clear();
  void Save();                 // when it was modified, with what another run of the program has collected meanwhile
  bool HoldsOnlyCopy = false;  // of text that was cut: to be saved soon, and before any document
  std::vector<int32_t> CutBy;  // the steps by which text came here from its documents
  bool TakesSecrets = false;   // the user was asked, and lets text of encrypted documents into their file

 private:
  void TakeFromOthers();
  void Append(const TDocPos& place, const std::function<void()>& paste);
  void BeginWithoutLook();
  TParFormat cleared_;  // of the first paragraph, as clearing left it
  std::string stored_;  // the notes' file as it was when this run read or wrote it
};

TClippyBank& GetClipNotesBank();
TClippyBank* FindClipNotesBank();  // null while nobody has needed it
void SaveCutText();                // raises no exception: it is tried again later
void FreeClipNotesBank();
bool AreClipNotesOpen();     // among the documents, though others may hide them
bool SaveClipNotesAtExit();  // false when that failed, and the user would rather stay
std::u16string GetClipNotesFilePath();

// After each change of the clipboard: its history and the clip notes take the content, where the user wants that.
void CaptureClipboard();

void AddClipNotesCommands();
