// Counts where else the selected text stands, a little at a time (TDocView::StartOccurrenceCount).
#pragma once

class TDocView;

// Looks through a few more pages. False when nothing is left to do.
bool CountOccurrences(TDocView& doc);
