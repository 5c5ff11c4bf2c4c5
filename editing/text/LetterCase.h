// Text changes its case. Call it inside an action: doc.Do.Run(daChangeCase, [&] { ChangeCase(doc, ranges, lcUpper); });
#pragma once

#include <cstdint>
#include <functional>
#include <string>

class TCompoundFragment;
class TDocEditing;

enum TLetterCase : int { lcUpper = 1, lcLower, lcInverted, lcSentences, lcWords };
void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase);

// The same for any change that keeps the length. It answers the whole text of the paragraph.
using TLetterChange = std::function<std::u16string(int par, int32_t from, int32_t to)>;
void ChangeLetters(TDocEditing& doc, const TCompoundFragment& ranges, const TLetterChange& change);
