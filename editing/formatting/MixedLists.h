// Texts with numbers of their own have become one, and their paragraphs were sorted.
#pragma once

class TDocEditing;

// Lists whose items stand among each other there, and look alike, count as one from now on.
void JoinMixedLists(TDocEditing& doc, int first, int last);
