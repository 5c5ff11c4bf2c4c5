// Behind highlighted text one goes on writing without. But what is typed over it is highlighted, too, to its last
// letter, as long as the caret stays behind it.
#pragma once

class TDocEditing;
class TCharFormat;

// To be called when text has been typed over a selection, or went on with its highlight.
void RememberHighlight(TDocEditing& doc);
// Gives it to the format of the text that comes to the caret now; false where nothing was typed over.
bool GoOnWithHighlight(TDocEditing& doc, TCharFormat& format);
