// What a document window asks of the rooms above it: commands and their menus, the list of open documents, the status
// bar, the proofing tools. The main window installs its own; until then nothing answers, and the window edits by
// itself. Keys that are no business of the window go to TInterfaceHost::HandleHotKey (ui/framework/Host.h).
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/managers/Formats.h"
#include "platform/Clipboard.h"

class TDoc;
class TDocForm;
struct TDocPos;

// What is dragged over a document. Only content is ever moved.
enum TDropKind : uint8_t { dkNothing, dkContent, dkLink, dkFiles, dkClip };

struct TDocFormHost {
  virtual ~TDocFormHost() = default;

  // --- Commands
  virtual bool RunCommand(int command) { return false; }  // false: it can't be run now
  virtual bool RunParamCommand(int command, int value) { return false; }
  virtual void PickFormat(const TCharFormat& format) {}  // the tool that picks formats was used
  virtual bool IsCommandEnabled(int command) { return false; }
  virtual std::string GetCommandHint(int command) { return {}; }
  // Whether the selection's list isn't that of a style; if it is, the user is asked to change it there.
  virtual bool CheckOwnList(TDoc& doc) { return true; }
  // The menus named, one below the other. avoid: what the menu leaves free, when the keyboard asked for it.
  virtual void ShowContextMenu(TDocForm& form, const std::vector<std::string_view>& menus, POINT screen,
                               const RECT* avoid) {}

  // --- The program around it
  virtual void DocActivated(TDoc* doc) {}                // the window in front shows this document; null for none
  virtual bool SaveDoc(TDoc& doc) { return false; }      // false also when the user gave up
  virtual void CloseDoc(TDoc& doc) {}                    // takes it off the list and frees it, with its window
  virtual bool IsCustomizing() { return false; }         // the toolbars
  virtual bool IsBlocked() { return IsCustomizing(); }   // or a long operation runs
  virtual void ShowStatusText(std::string_view text) {}  // instead of the status bar's panels; empty brings them back
  virtual void UserActive() {}
  virtual std::optional<int> GetOverlayBottom() { return {}; }  // of toolbars that come out at the top; on the screen
  virtual void CloseSearchWindows() {}

  // --- Drag and drop, in the formats of the clipboard
  virtual std::unique_ptr<DataObject> OfferSelection(TDoc& doc) { return nullptr; }
  virtual TDropKind InspectDrop(DataObject& data) { return dkNothing; }
  virtual void InsertDropped(TDoc& doc, DataObject& data, bool asLinks) {}  // at the caret; files may become links

  // --- Proofing
  virtual bool HandlePopupKey(TDocForm& form, int key) { return false; }  // a list of completions is open and uses it
  virtual void HideTypingPopups() {}
  // A character went into the text at the caret: autocorrection, spelling, completions.
  virtual void CharacterTyped(TDocForm& form, char16_t character) {}
  // The same by a command. pos: behind the character; in front of a break.
  virtual void CharacterInserted(TDoc& doc, char16_t character, const TDocPos& pos) {}
  // The menu of suggestions, with these menus below it, when the word at the caret is misspelled.
  virtual bool ShowSpellingMenu(TDocForm& form, const std::vector<std::string_view>& menus) { return false; }
};

TDocFormHost& DocFormHost();
void SetDocFormHost(TDocFormHost* host);  // null for the silent one
