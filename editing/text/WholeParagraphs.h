#pragma once

class TDocEditing;

// To be called before other words take the place of what is selected. Who types over whole paragraphs gives them other
// words: what follows them stays apart, and what is folded below a heading stays with it. True if the last mark was
// selected, and no longer is.
bool DeselectLastMark(TDocEditing& doc);
