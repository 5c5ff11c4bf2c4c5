// What a copy says of its lists beside their items.
#pragma once

#include <cstdint>
#include <optional>
#include <set>

class TAutoList;
class TCompoundFragment;
class TDocModel;
class TPar;

// Those that run on behind a heading or other text, from items that stay to copied ones or the other way round.
std::set<const TAutoList*> FindListsThatRunOn(const TDocModel& doc, const TCompoundFragment& copied);

// The number of an item looks like its mark, which stays behind when text alone is copied. The last letter in front of
// a place that looks like that, too, counted back from there; none if all look otherwise.
std::optional<int32_t> FindLetterLikeNumber(TPar& item, int32_t end);
