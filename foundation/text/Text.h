// The vocabulary of string operations. Names ending in A take 8-bit text (UTF-8), those ending in W UTF-16.
// Positions count from 1, and 0 means absent. Comparisons come in three kinds: ordinal, with only a-z folded, and by
// the rules of a language (SortLocale, see Encoding.h); all answer negative, 0 or positive.
#pragma once

#include <string>
#include <string_view>

int CharPosA(std::string_view text, char c);
int CharPosW(std::u16string_view text, char16_t c);
int PosA(std::string_view part, std::string_view text);  // 0 for an empty part
int PosW(std::u16string_view part, std::u16string_view text);

std::string RemoveCharA(std::string_view text, char c);
std::u16string RemoveCharW(std::u16string_view text, char16_t c);
std::string ReplaceCharA(std::string_view text, char from, char to);
std::u16string ReplaceCharW(std::u16string_view text, char16_t from, char16_t to);
// From the end to the start; what was put in is not searched again.
std::string ReplaceTextA(std::string_view text, std::string_view from, std::string_view to);
std::u16string ReplaceTextW(std::u16string_view text, std::u16string_view from, std::u16string_view to);
std::string LeftStrA(std::string_view text, int count);
std::u16string LeftStrW(std::u16string_view text, int count);
std::string CopyFromA(std::string_view text, int position);
std::u16string CopyFromW(std::u16string_view text, int position);
char LastCharA(std::string_view text);  // 0 for an empty text
char16_t LastCharW(std::u16string_view text);
void TrimSpacesA(std::string& text);  // blanks only, at both ends
void TrimSpacesW(std::u16string& text);
void TrimAtNulA(std::string& text);
void TrimAtNulW(std::u16string& text);

// Numbers in decimal digits with an optional sign, blanks in front allowed; fallback when the text is anything else.
int StrToIntDef(std::string_view text, int fallback);
int StrToIntDefW(std::u16string_view text, int fallback);

constexpr bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }  // no other script's figures

// --- Upper and lower case

char UpCaseAsciiChar(char c);
char LowCaseAsciiChar(char c);
std::string LowerCaseAsciiA(std::string_view text);
std::string UpperCaseAsciiA(std::string_view text);

char16_t UpCaseCharW(char16_t c);
char16_t LowerCaseCharW(char16_t c);
bool IsLowerCaseCharW(char16_t c);  // it has an upper-case form
bool IsUpperCaseCharW(char16_t c);
char16_t StripDiacriticW(char16_t c);  // é gives e

std::string LowerCaseA(std::string_view text);
std::u16string LowerCaseW(std::u16string_view text);  // the length stays
std::string UpperCaseA(std::string_view text);
std::u16string UpperCaseW(std::u16string_view text);
bool IsAllLowerW(std::u16string_view text);  // also without any letter
bool IsAllUpperW(std::u16string_view text);

// "Paris" and "1er" are capitalised, "PARIS" is not; "eXemple" and "ExEmple" mix cases, "Exemple" and "EXEMPLE" do not.
bool IsCapitalizedWordW(std::u16string_view word);
bool IsMixedCaseWordW(std::u16string_view word);
// The same for any word of a text; words end at blanks, apostrophes and hyphens.
bool HasCapitalizedWordW(std::u16string_view text);
bool HasMixedCaseWordW(std::u16string_view text);

// --- Comparisons (ordinal ones without folding are those of the standard library)

int CompareStrAsciiNoCase(std::string_view a, std::string_view b);
bool SameTextAscii(std::string_view a, std::string_view b);
int CompareOrdinalW(std::u16string_view a, std::u16string_view b, bool ignoreCase);
int CompareStrLocale(std::string_view a, std::string_view b);
int CompareStrLocaleNoCase(std::string_view a, std::string_view b);
int CompareStrLocaleW(std::u16string_view a, std::u16string_view b);
int CompareTextW(std::u16string_view a, std::u16string_view b);  // by the language, ignoring case
