// What opening a document asks of the user (TFileQuestions), asked in the program's dialogs.
#pragma once

struct TFileQuestions;

TFileQuestions& ShellFileQuestions();
