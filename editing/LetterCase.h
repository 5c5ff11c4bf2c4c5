// Text changes its case. Call it inside an action: doc.Do.Run(daChangeCase, [&] { ChangeCase(doc, ranges, lcUpper); });
#pragma once

class TCompoundFragment;
class TDocEditing;

enum TLetterCase : int { lcUpper = 1, lcLower, lcInverted, lcSentences, lcWords };
void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase);
