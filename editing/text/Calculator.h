// Arithmetic as people write it in a text: "3,5 + 1.5", "2(3+4)", "12 x 4,20 €", "200 + 10%".
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "document/model/Fragments.h"

class TDocModel;
class TDocView;

struct TCalculation {
  std::u16string Result;  // with the user's decimal sign, and the currency and the marks of thousands that were met
  std::string Error;      // instead; completes "Erreur lors du calcul : "
  TFragment ErrorRange;
};

// The sum of what each paragraph has in these ranges.
TCalculation Calculate(TDocModel& doc, const TCompoundFragment& ranges);

// The longest one round the caret that can be calculated.
std::optional<TFragment> FindExpressionAtCaret(TDocView& doc);
