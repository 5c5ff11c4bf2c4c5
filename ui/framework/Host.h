// What the framework asks of the program that stands on it. The rooms above derive from TInterfaceHost and install
// theirs; until then these answers hold.
#pragma once

#include "foundation/graphics/Canvas.h"
#include "ui/framework/core/Messages.h"

class TControl;
class TPopupMenu;
class TWinControl;

struct TInterfaceHost {
  virtual ~TInterfaceHost() = default;

  // A key (CN_KEYDOWN, CN_SYSKEYDOWN, CN_SYSCHAR) that a control with HotKeysEnabled has no use for; true = a command
  // ran.
  virtual bool HandleHotKey(TWinControl& control, TWndMessage& message) { return false; }
  virtual bool IsChordPrefix(uint32_t keyWord) { return false; }  // a second key must follow it

  // The image of a command, as large as the square; false when it has none.
  virtual bool DrawCommandImage(TCanvas& canvas, const RECT& box, int imageIndex, bool enabled) { return false; }

  // A menu that joins copies of others is about to show: captions, ticks and what can be done now.
  virtual void PrepareCommandMenu(TPopupMenu& menu) {}

  virtual void PlayEventSound(int event) {}
  virtual void ShowHelpTopic(int topic) {}
};

TInterfaceHost& InterfaceHost();
void SetInterfaceHost(TInterfaceHost* host);  // null for the silent one
