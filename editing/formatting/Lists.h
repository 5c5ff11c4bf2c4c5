// Paragraphs leave their lists, and lists change.
#pragma once

#include <string_view>
#include <vector>

class TAutoList;
class TCompoundFragment;
class TDocEditing;

// The selected paragraphs that become items when a list is applied: empty ones only when all are.
std::vector<int> GetItemsToBe(const TDocEditing& doc);

// "* * *" between two scenes: a whole paragraph of signs that would each be a bullet.
bool IsOrnament(std::u16string_view text);

void RemoveListFormat(TDocEditing& doc, const TCompoundFragment& ranges);
void FormatAutoList(TDocEditing& doc, TAutoList& list, const TAutoList& definition);
