// The list of completions under the caret. It never has the focus: the document's window hands it its keys.
#pragma once

class TDoc;
struct TCompletions;

void ShowWordCompletion(TDoc& doc, TCompletions offer);  // without candidates it goes
void HideWordCompletion();
bool IsWordCompletionShown();
bool HandleCompletionKey(int key);  // false: the key is not for it
