// The system's fixed vocabularies: character classes, field keywords, date formats, names of built-in styles and of
// shape properties. Nothing here changes after the start, except what counts as a word.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/containers/CharSet.h"

// --- Character classes ---

extern const TCharSetW BlankChars;  // blanks of every width, and the line break of document text (11)
extern const TCharSetW BlankOrTabChars;
extern const TCharSetW NoBreakBlankChars;  // a line does not break at them
extern const TCharSetW QuoteChars;
extern const TCharSetW DashChars;           // a line may break after them; with the codes of page break and soft hyphen
extern const TCharSetW WordSeparatorChars;  // punctuation that ends a word
extern const TCharSetW CodeOrBlankChars;    // before the beginning of a sentence
extern const TCharSetW InternalCodeChars;   // objects in document text
extern const TCharSetW BadNameChars;        // refused in names
extern const TCharSetW AddressChars;        // of web and e-mail addresses
extern const TCharSetW AddressTrailChars;   // punctuation that does not belong to the address before it
extern const TCharSetW SentencePunctChars;  // around words, for the spell checker

// Ends a word: punctuation, blanks, and whatever is neither letter nor digit.
bool IsWordSeparator(char16_t code);
bool IsPunctSeparator(char16_t code);  // a separator, but no blank
void SetWordSeparator(char16_t code, bool separator);
// Whether "l'eau" is two words (the general options say it).
void SetApostrophesSeparate(bool separate);
// While one of these lives, only what cannot stand in a file name separates words.
class TPathWords {
 public:
  TPathWords();
  ~TPathWords();
  TPathWords(const TPathWords&) = delete;
};

bool IsCJKChar(char32_t code);
// The internal code of a typed control character (tab, line break, no-break hyphen...); 0 for any other.
int CharToSpecialCode(char16_t code);
// The character that shows a blank or code of document text when formatting marks are on; 0 when it has none.
char16_t FormattingMark(char16_t code);
// The order is that of the commands that insert them.
extern const std::u16string_view SpecialInsertChars;

// --- Fields ---

int FieldNumber(std::string_view keyword);  // ASCII case ignored; -1 when unknown
std::string_view FieldKeyword(int number);  // "PAGE"; "?" for an unused number
// The English format word for a French, German or Spanish one ("FUSIONFORMAT" gives "MERGEFORMAT"); empty when unknown.
std::string_view EnglishFormatWord(std::u16string_view word);

// --- Dates and times ---

int LangKind(int lang);  // 2 French, 1 US English, 0 any other

// Pictures of dates, then of times. The first two are the system's short and long date, for the user's own language
// only.
struct TDateFormats {
  std::span<const char16_t* const> Formats;
  int DateCount;  // where the times begin; also the default time
};
const TDateFormats& DateFormats(int langKind);

// --- Built-in styles ---

constexpr int BuiltinStyleCount = 92;
extern const char* const BuiltinStyleNamesEn[BuiltinStyleCount];  // stored in documents
extern const char* const BuiltinStyleNamesFr[BuiltinStyleCount];  // shown to the user
// The id of a name, case ignored; -1 when it is none.
int BuiltinStyleByEnglishName(std::u16string_view name);
int BuiltinStyleByFrenchName(std::u16string_view name);

// --- Shapes ---

int ShapePropId(std::string_view name);  // ASCII case ignored; -1 when unknown
std::string_view ShapePropName(int id);  // empty when unknown
int32_t ShapePropDefault(int id);        // INT32_MIN for none

// --- Numbers offered in lists ---

extern const std::span<const int> DefaultFontSizes;  // half-points
extern const std::span<const int> ZoomSteps;         // percent, descending
