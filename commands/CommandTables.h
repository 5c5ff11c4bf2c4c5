// The tables of this room, one topic a file; the first question about a command adds them.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class TDoc;

void AddFileCommands();
void AddWindowCommands();
void AddTypingCommands();
void AddSelectionCommands();
void AddLikenessCommands();
void AddProtectionCommands();
void AddOutlineCommands();
void AddClipboardCommands();
void AddFontCommands();
void AddParagraphCommands();
void AddListCommands();
void AddParagraphOrderCommands();
void AddInsertCommands();
void AddDateAndFieldCommands();
void AddNavigationCommands();
void AddNoteCommands();
void AddFieldCommands();
void AddCalculatorCommands();
void AddHeaderCommands();
void AddSectionCommands();
void AddDropCapCommands();
void AddLinkCommands();
void AddPictureCommands();
void AddRuleCommands();
void AddTableCommands();
void AddTemplateCommands();
void AddViewCommands();
void AddToolCommands();

void CloseDocuments(const std::vector<TDoc*>& docs);  // all or none, after the questions about their changes

// Reads resources/commands/RESOURCE.txt: calls work with each line that is neither empty nor a comment.
void ForEachLine(std::string_view resource, const std::function<void(const std::string&)>& work);
int GetNamedCommand(int id);  // the one whose hints it has: itself, unless it only stands for another picture of one
