// The dialogs of things to insert. Each answers true when the user said OK.
#pragma once

#include <string>
#include <vector>

class TDoc;
enum TClipFormat : int;

// The chosen format is the language's LastFormat in DateTimeFormats, which also takes the options.
bool ExecuteDateTimeDialog(int32_t& language);
// A type other than 0 is shown with its arguments. A note that is chosen gets a bookmark, as an action.
bool ExecuteFieldDialog(TDoc& doc, int& type, std::u16string& arguments);
bool ExecutePasteSpecialDialog(const std::vector<TClipFormat>& offered, TClipFormat& format);

void AddSymbolCommands();   // their dialog stays open (SymbolForm.cpp)
void RefreshSymbolFonts();  // the installed fonts have changed
