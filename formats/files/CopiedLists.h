// What a copy says of its lists beside their items.
#pragma once

#include <set>

class TAutoList;
class TCompoundFragment;
class TDocModel;

// Those that run on behind a heading or other text, from items that stay to copied ones or the other way round.
std::set<const TAutoList*> FindListsThatRunOn(const TDocModel& doc, const TCompoundFragment& copied);
