// Coming to the front because the user opened a file elsewhere. Desktops allow that only to whom they have given a word
// for it: the file manager passes it on to the program that it starts.
#pragma once

#include <string>

class QWindow;

std::string GetActivationWord();            // that this process was started with
void NoteActivationWord(std::string word);  // for the next window that is to be in front
void BringToFront(QWindow& window);
