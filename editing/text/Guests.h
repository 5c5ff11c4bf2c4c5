// Text that has come among sections, and became one that looks like them. Its own pages are still those of its home:
// when it goes on, it is text again. The history knows of it.
#pragma once

class TDocEditing;
class TSection;
struct TParBlock;

void BecomeGuest(TDocEditing& doc, const TSection& section, const TSection& home);
// The section whose pages its text has: itself, unless it is a guest. One that somebody has given pages of its own
// since is none any more.
const TSection& GetHome(TDocEditing& doc, const TSection& section);

// These paragraphs are about to go on: where they fill the section of a guest, they join the one beside it, if that
// looks like them. Else they go on with the pages that they show.
void LeaveAsText(TDocEditing& doc, const TParBlock& pars);
