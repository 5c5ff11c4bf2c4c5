// The dialogs of the proofing tools, each with the commands that open it.
#pragma once

#include <cstdint>
#include <string>

#include "platform/Types.h"
#include "ui/HelpTopics.h"

class TDoc;
class TForm;
class TComboBox;
class TItemControl;

void InstallProofing();  // all of the commands; and the models of typed lists, tables and rules

// Opens a user dictionary of the language with a word in its field. Where there is none, it offers to make one.
void EditUserDictionary(int32_t language, size_t index = 0, std::u16string_view word = {});

// For lists that TLangManager has filled: a language that has a dictionary shows it, and a line ends the recent ones.
void DrawLanguageItem(TItemControl& list, int index, const RECT& rect);
void FillLanguageBox(TComboBox& box, int32_t chosen);  // with such items

// --- Among themselves

void AddSpellingCommands();
void AddSpellingMenuCommands();
void AddAutocorrectCommands();
void AddCompletionCommands();
void AddHyphenationCommands();
void AddSynonymCommands();
void AddLayoutCommands();

void CheckSpellingOf(TDoc& doc, const struct TDocSpan& word);  // and then of the rest, if the user wants
void RunAutoCorrect(TDoc& doc);
void ExecuteAutocorrectOptionsDialog(int32_t language, std::u16string_view word);
void AddToUserDictionary(int32_t language, size_t index, std::u16string_view word);
void TellMissingChecker(int32_t language);
void RepaintAllDocuments();
// Before it is first shown the form goes to the middle of the screen; and then, if need be, out of the selection's way.
void KeepClearOfSelection(TForm& form, TDoc& doc);
