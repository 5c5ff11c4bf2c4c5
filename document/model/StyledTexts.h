// Words with a character style, which fields show by its name ("STYLEREF Vedette" in a header). Documents have no such
// styles, but their text keeps the names (foundation/managers/CharStyles.h).
#pragma once

#include <cstdint>
#include <set>

#include "document/model/Positions.h"
#include "foundation/containers/List.h"

class TDocModel;
class TField;
class TPar;

TList<TFragment> FindWordsWithCharStyle(TPar& par, int32_t style);  // each passage of a paragraph
bool HasCharStyle(TDocModel& doc, int32_t style);                   // some text

// Those of the text that files get back: the user's, and others that fields show.
std::set<int32_t> GetWrittenCharStyles(TDocModel& doc);
bool NamesLostStyle(TDocModel& doc, const TField& field);  // other programs would show an error in place of its result
