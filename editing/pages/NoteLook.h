// How the texts of notes begin: with a raised number or not, and behind it a blank or a tab, or "." and one of these.
#pragma once

#include <string>

#include "document/model/Positions.h"
#include "foundation/managers/Formats.h"

class TDocEditing;
class TPar;

// As the style of notes says, or as the notes around do where these have another look, as those of files from other
// programs.
struct TNoteLook {
  TParFormat Par;
  TCharFormat Mark, Text;
  std::u16string Separator = u" ";
  bool operator==(const TNoteLook&) const = default;
};

// What stands between a number and its text; nothing where they aren't parted.
std::u16string GetNoteSeparator(const TPar& par, const TFragment& number);

// For a note that comes in front of the paragraph. The first one of its kind begins as those of the other kind, where
// these have a tab and the indents for it.
TNoteLook FindNoteLook(TDocEditing& doc, int place, bool endnote);

void BeginAs(TDocEditing& doc, const TFragment& number, const TNoteLook& look);

// Notes that come in from another document begin as those of this one. Where it has none, they keep their tab, unless
// its style has taken the indents for it.
void FollowNotes(TDocEditing& doc, TDocEditing& content);
