// The commands: all that a menu, a toolbar, a key or a dialog can make the program do, each named by a number. This is
// what menus and toolbars need of them. What a command does stands in a table: see CommandTable.h.
//
// Commands act on the active document, or on another one for the length of a TCommandTarget.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Types.h"

class TCanvas;
class TDoc;

// What a command can't know by its number: the font of a list, a size, a colour, the zoom that was typed. Only the
// commands from cmFirstWithParam on take one.
struct TVarCommand_Param {
  std::u16string Text;
  int32_t Value = 0;
};

// Nothing happens, and the answer is false, when the command is disabled.
bool ExecuteCommand(int id);
bool ExecuteParamCommand(int id, const TVarCommand_Param& param);

bool IsCommandEnabled(int id);
// Why the command asked for last is disabled; completes a sentence after "car".
std::string GetDisabledReasonText();

enum TCheckState : uint8_t { csOff, csOn, csMixed };
TCheckState GetCheckState(int id);
// The format painter is in hand, and the command shows and changes what that carries instead of the text.
bool ServesFormatPainter(int id);

// --- Its name and what it explains (resources/commands/Commands.txt)
enum THintFlag : uint8_t {
  hfHotKey = 1,      // "Gras (Ctrl+G)"
  hfMayBeEmpty = 2,  // instead of "Commande inconnue"
  hfCategory = 4,
};
std::string GetCommandHint(int id, int flags = 0);
// With markup (^b, ^p ...): name and key, what it is for, and what it would do now or why it can't.
std::string GetCommandExtHint(int id);
std::string GetCommandPurpose(int id);  // only what it is for
int GetCommandHelpTopic(int id);        // 0 for none
std::string GetHotKeyText(int id);      // "Ctrl+G", or nothing

// --- Its picture, as large as the square. False when it has none.
bool HasCommandImage(int id);
bool DrawCommandImage(TCanvas& canvas, const RECT& box, int id, bool enabled);

// --- The categories, which are also the toolbars
constexpr int CategoryCount = 32;
const std::vector<int>& GetCategoryCommands(int category);

// --- The document that commands act on
TDoc* GetCommandTargetDoc();  // null when there is none
class TCommandTarget {
 public:
  explicit TCommandTarget(TDoc* doc);  // null: the active one again
  ~TCommandTarget();
  TCommandTarget(const TCommandTarget&) = delete;
  TCommandTarget& operator=(const TCommandTarget&) = delete;

 private:
  TDoc* outer_;
};

// While the toolbars are being customized nothing can be executed, and a click on a button selects its toolbar.
extern bool CustomizingToolbars;
