// Text changes its case. Call it inside an action: doc.Do.Run(daChangeCase, [&] { ChangeCase(doc, ranges, lcUpper); });
#pragma once

#include <cstdint>
#include <functional>
#include <string>

class TCompoundFragment;
class TDocEditing;

enum TLetterCase : int { lcUpper = 1, lcLower, lcInverted, lcSentences, lcWords };
void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase);

// The same for any change that keeps the length. It is given the whole text of the paragraph, and what to change in it.
using TLetterChange = std::function<void(int par, std::u16string& text, int32_t from, int32_t to)>;
void ChangeLetters(TDocEditing& doc, const TCompoundFragment& ranges, const TLetterChange& change);
