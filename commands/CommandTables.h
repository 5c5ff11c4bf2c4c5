// The tables of this room, one topic a file; the first question about a command adds them.
#pragma once

void AddFileCommands();
void AddWindowCommands();
void AddTypingCommands();
void AddSelectionCommands();
void AddClipboardCommands();
void AddFontCommands();
void AddParagraphCommands();
void AddListCommands();
void AddParagraphOrderCommands();
void AddInsertCommands();
void AddNavigationCommands();
void AddNoteCommands();
void AddHeaderCommands();
void AddPictureCommands();
void AddTableCommands();
void AddViewCommands();
void AddToolCommands();
