// The dialogs of the main window itself: which document, which panels of the status bar, how much is to be written.
#pragma once

class TDoc;

void InstallWindowDialogs();  // for the commands that show them
void EditWritingTarget(TDoc& doc);
