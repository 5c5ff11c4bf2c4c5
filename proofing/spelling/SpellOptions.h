// The options of the spell checker, for the page "Orthographe" of the options: bits of GeneralOptions.SCFlags.
#pragma once

#include <cstdint>

#include "foundation/settings/GeneralOptions.h"

// A check box each, in this order.
inline constexpr struct TSpellOption {
  uint16_t Flag;
  const char* Caption;
  uint16_t Needs = 0;  // it is grey without that one
} SpellOptions[] = {
    {scCheckWhileTyping, "Vérifier l'orthographe &pendant la frappe"},
    {scUnderlineErrors, "&Souligner les erreurs", scCheckWhileTyping},
    {scSkipCapitals, "Ignorer les mots en &MAJUSCULES"},
    {scSkipWordsWithDigits, "Ignorer les mots qui contiennent des &chiffres"},
    {scFindDoubledWords, "Signaler les mots &répétés"},
};
