// Fields that ask for an answer: "[Cliquez et tapez le nom]".
#pragma once

class TDocEditing;

// An answer takes the place of the whole prompt, wherever in it the caret or the selection stands: other programs show
// the text that stands in the field's code. Call it before something is written there.
void SelectPrompt(TDocEditing& doc);
