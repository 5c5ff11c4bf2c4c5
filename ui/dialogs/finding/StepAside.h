#pragma once

class TDocEditing;
class TForm;

// A dialog that stays open doesn't hide the place to which it has led: the text scrolls out from under it, or else the
// dialog goes to an edge of the screen.
void StepAside(TForm& dialog, TDocEditing& doc);

int GetHeightBelowText(const TDocEditing& doc);  // of the bars there, in pixels
