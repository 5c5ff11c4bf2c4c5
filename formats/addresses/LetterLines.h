// Tells the lines that stand round the addresses at the head of a letter, in French, German and English.
#pragma once

#include <string_view>

// A date, subject, reference or way of sending, or a telephone: no part of an address, which ends there.
bool IsNoteOfLetter(std::u16string_view line);
bool IsContact(std::u16string_view line);    // by telephone or over the net
bool NamesPerson(std::u16string_view line);  // in a firm: "À l'attention de Mme Petit"
bool IsGreeting(std::u16string_view line);   // one that needs no comma: "Dear Ms Lee:"
