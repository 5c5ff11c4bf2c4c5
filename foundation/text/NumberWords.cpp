// Numbers in words and as ordinals, in German, English, Spanish and French.
#include <array>
#include <string>

#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"

namespace {

// The numbers of primary languages in Windows language identifiers, where they fill the low ten
// bits. The functions below mask with 0x3FF to drop the country: 1031 gives 7, German.
enum TPrimaryLanguage { Catalan = 3, Czech = 5, Danish = 6, German = 7, English = 9, Spanish = 10, Finnish = 11 };
enum { Italian = 16, Dutch = 19, Norwegian = 20, Portuguese = 22, Swedish = 29 };

constexpr const char* GermanUnits[] = {
    "null", "eins", "zwei",  "drei",     "vier",     "fünf",     "sechs",    "sieben",   "acht",     "neun",
    "zehn", "elf",  "zwölf", "dreizehn", "vierzehn", "fünfzehn", "sechzehn", "siebzehn", "achtzehn", "neunzehn"};
constexpr const char* GermanTens[] = {"",        "",        "zwanzig", "dreißig", "vierzig",
                                      "fünfzig", "sechzig", "siebzig", "achtzig", "neunzig"};
constexpr const char* EnglishUnits[] = {
    "zero", "one",    "two",    "three",    "four",     "five",    "six",     "seven",     "eight",    "nine",
    "ten",  "eleven", "twelve", "thirteen", "fourteen", "fifteen", "sixteen", "seventeen", "eighteen", "nineteen"};
constexpr const char* EnglishTens[] = {"",      "",      "twenty",  "thirty", "forty",
                                       "fifty", "sixty", "seventy", "eighty", "ninety"};
// Goes up to 29, further than the other tables, since Spanish writes these numbers as one word;
// from 30 on they are put together with "y".
constexpr const char* SpanishUnits[] = {
    "cero",         "uno",         "dos",        "tres",        "cuatro",     "cinco",      "seis",      "siete",
    "ocho",         "nueve",       "diez",       "once",        "doce",       "trece",      "catorce",   "quince",
    "dieciséis",    "diecisiete",  "dieciocho",  "diecinueve",  "veinte",     "veintiuno",  "veintidós", "veintitrés",
    "veinticuatro", "veinticinco", "veintiséis", "veintisiete", "veintiocho", "veintinueve"};
constexpr const char* SpanishTens[] = {"",          "",        "",        "treinta", "cuarenta",
                                       "cincuenta", "sesenta", "setenta", "ochenta", "noventa"};
// "ciento" is for 101 to 199; SpanishBelow1000 answers 100 itself before it looks here.
constexpr const char* SpanishHundreds[] = {"",           "ciento",      "doscientos",  "trescientos", "cuatrocientos",
                                           "quinientos", "seiscientos", "setecientos", "ochocientos", "novecientos"};
constexpr const char* FrenchUnits[] = {"zéro",     "un",     "deux",  "trois",    "quatre",   "cinq",    "six",
                                       "sept",     "huit",   "neuf",  "dix",      "onze",     "douze",   "treize",
                                       "quatorze", "quinze", "seize", "dix-sept", "dix-huit", "dix-neuf"};
// Ends at sixty: FrenchBelow100 builds 70 to 79 on "soixante" and treats 80 and above apart.
constexpr const char* FrenchTens[] = {"", "", "vingt", "trente", "quarante", "cinquante", "soixante"};

// Puts a blank only between two texts that aren't empty, so callers may add the words of a
// remainder of 0 without leaving a blank at the end.
void AddWord(std::string& text, std::string_view word) {
  if (!text.empty() && !word.empty()) text += ' ';
  text += word;
}

// The last word drops its end where a noun follows: "einundzwanzig Tausend", "veintiún mil".
void ReplaceEnd(std::string& text, std::string_view end, std::string_view replacement) {
  // Does nothing when the text ends otherwise, so callers needn't test first.
  if (text.ends_with(end)) text.replace(text.size() - end.size(), end.size(), replacement);
}

// --- Each language: the words of 1 to 999, then those of any number from 1 on.

std::string GermanBelow1000(int n, bool sayOne) {
  // Builds a single word, as German does below a million. sayOne decides whether 100 to 199 start
  // with "ein": 101 alone is "hunderteins", but after thousands it is "einhunderteins". n must be
  // 1 to 999.
  std::string text;
  if (n >= 100) text = (n >= 200 ? GermanUnits[n / 100] : sayOne ? "ein" : "") + std::string("hundert");
  n %= 100;
  if (n == 0) return text;
  if (n < 20) return text + GermanUnits[n];
  // The unit comes before the ten and loses its s: 21 is "ein" + "und" + "zwanzig". A round ten
  // has neither unit nor "und".
  if (n % 10) text += (n % 10 == 1 ? "ein" : GermanUnits[n % 10]) + std::string("und");
  return text + GermanTens[n / 10];
}

std::string GermanWords(int n) {
  std::string text;
  // From the greatest value down, as each step leaves its remainder for the next. One of them has
  // its own wording with "eine"; more take the plural: 2000000 is "zwei Millionen".
  for (const auto& [value, one, many] :
       {std::tuple{1000000000, "eine Milliarde", " Milliarden"}, std::tuple{1000000, "eine Million", " Millionen"}}) {
    if (n < value) continue;
    AddWord(text, n / value == 1 ? one : GermanBelow1000(n / value, true) + many);
    n %= value;
  }
  std::string rest;
  if (n >= 1000) {
    rest = GermanBelow1000(n / 1000, true);
    // "eins" can't stand before "tausend": 1000 would else become "einstausend".
    ReplaceEnd(rest, "eins", "ein");
    rest += "tausend";
  }
  // Once thousands have been written, rest isn't empty and the hundred must say its one: 1100 is
  // "eintausendeinhundert", while 100 is "hundert".
  if (n % 1000) rest += GermanBelow1000(n % 1000, !rest.empty());
  // Thousands and the rest were joined without a blank; only the millions before them are separate
  // words.
  AddWord(text, rest);
  return text;
}

// Writes no "and" after the hundreds: 342 is "three hundred forty-two". For 0 the text is empty,
// which lets EnglishWords call it with any remainder.
std::string EnglishBelow1000(int n) {
  std::string text;
  if (n >= 100) text = EnglishUnits[n / 100] + std::string(" hundred");
  n %= 100;
  if (n >= 20) {
    AddWord(text, EnglishTens[n / 10]);
    if (n % 10) text += std::string("-") + EnglishUnits[n % 10];
  } else if (n > 0) {
    AddWord(text, EnglishUnits[n]);
  }
  return text;
}

std::string EnglishWords(int n) {
  std::string text;
  // The names carry their leading blank, as they are added straight to the number. The order must
  // stay from great to small; where the value is greater than n, the remainder leaves n unchanged.
  for (const auto& [value, name] :
       {std::pair{1000000000, " billion"}, std::pair{1000000, " million"}, std::pair{1000, " thousand"}}) {
    if (n >= value) AddWord(text, EnglishBelow1000(n / value) + name);
    n %= value;
  }
  AddWord(text, EnglishBelow1000(n));
  return text;
}

std::string SpanishBelow1000(int n) {
  // Exactly 100 has a short form, also before a noun: 100000 is "cien mil", but 101 is "ciento
  // uno".
  if (n == 100) return "cien";
  std::string text = SpanishHundreds[n / 100];
  n %= 100;
  if (n >= 30) {
    AddWord(text, SpanishTens[n / 10]);
    if (n % 10) text += std::string(" y ") + SpanishUnits[n % 10];
  } else if (n > 0) {
    AddWord(text, SpanishUnits[n]);
  }
  return text;
}

// Spanish has no word for a thousand millions here: the millions are written by calling this
// function again, up to 2147 of them. That inner number is below a million, so the call goes no
// deeper.
std::string SpanishWords(int n) {
  const auto beforeNoun = [](std::string text) {
    // The longer ending must go first. "veintiuno" also ends in "uno", so the other order would
    // give "veintiun" without its accent.
    ReplaceEnd(text, "veintiuno", "veintiún");
    ReplaceEnd(text, "uno", "un");
    return text;
  };
  std::string text;
  if (n >= 1000000) {
    AddWord(text, n < 2000000 ? "un millón" : beforeNoun(SpanishWords(n / 1000000)) + " millones");
    n %= 1000000;
  }
  if (n >= 1000) {
    // One thousand is just "mil", without a word for one; from 2000 on the number precedes it:
    // 21000 is "veintiún mil".
    if (n >= 2000) AddWord(text, beforeNoun(SpanishBelow1000(n / 1000)));
    AddWord(text, "mil");
    n %= 1000;
  }
  AddWord(text, SpanishBelow1000(n));
  return text;
}

// Takes 0 to 99, though FrenchBelow1000 doesn't call it for 0.
std::string FrenchBelow100(int n) {
  if (n < 20) return FrenchUnits[n];
  // Only the round 80 has the plural s; 81 to 99 drop it, take no "et", and count on from 0 to 19:
  // 99 is "quatre-vingt-" and "dix-neuf".
  if (n == 80) return "quatre-vingts";
  if (n > 80) return std::string("quatre-vingt-") + FrenchUnits[n - 80];
  // The seventies count on from sixty, so units runs up to 19: 71 is 6 tens and 11, "soixante et
  // onze", and 75 is "soixante-quinze".
  const int tens = n >= 70 ? 6 : n / 10, units = n - tens * 10;
  if (units == 0) return FrenchTens[tens];
  return FrenchTens[tens] + std::string(units == 1 || units == 11 ? " et " : "-") + FrenchUnits[units];
}

std::string FrenchBelow1000(int n) {
  std::string text;
  if (n >= 200) AddWord(text, FrenchUnits[n / 100]);
  // "cent" takes its s only when multiplied and with nothing after it: 200 is "deux cents", 201
  // "deux cent un", 100 "cent".
  if (n >= 100) AddWord(text, n >= 200 && n % 100 == 0 ? "cents" : "cent");
  if (n % 100) AddWord(text, FrenchBelow100(n % 100));
  return text;
}

std::string FrenchWords(int n) {
  std::string text;
  // These two are nouns: they take an s from two on, and the number before them keeps its own, as
  // in "deux cents millions".
  for (const auto& [value, name] : {std::pair{1000000000, " milliard"}, std::pair{1000000, " million"}}) {
    if (n < value) continue;
    AddWord(text, FrenchBelow1000(n / value) + name + (n / value > 1 ? "s" : ""));
    n %= value;
  }
  if (n >= 1000) {
    // 1000 is "mille" alone, without "un".
    if (n >= 2000) {
      std::string thousands = FrenchBelow1000(n / 1000);
      // "mille" is no noun, so a plural s before it goes away: 200000 is "deux cent mille" and
      // 80000 "quatre-vingt mille".
      ReplaceEnd(thousands, "cents", "cent");
      ReplaceEnd(thousands, "vingts", "vingt");
      AddWord(text, thousands);
    }
    AddWord(text, "mille");
    n %= 1000;
  }
  AddWord(text, FrenchBelow1000(n));
  return text;
}

std::string Words(int n, int lang) {
  // Negative numbers stay in digits, so the functions for each language see only numbers from 1
  // on.
  if (n < 0) return std::to_string(n);
  switch (lang & 0x3FF) {
    case German:
      // GermanWords and its counterparts give an empty text for 0, so zero is taken straight from
      // the table.
      return n ? GermanWords(n) : GermanUnits[0];
    case English:
      return n ? EnglishWords(n) : EnglishUnits[0];
    case Spanish:
      return n ? SpanishWords(n) : SpanishUnits[0];
    default:
      return n ? FrenchWords(n) : FrenchUnits[0];
  }
}

// --- Ordinals

using TEndings = std::initializer_list<std::pair<std::string_view, std::string_view>>;

// Replaces the first ending that fits, or adds the common one.
std::string WithEnding(std::string text, const TEndings& endings, std::string_view common) {
  // The first ending that fits decides, and the rest are not tried. An ending that is part of a
  // longer one in the same list must therefore come after it.
  for (const auto& [ending, replacement] : endings) {
    if (!text.ends_with(ending)) continue;
    ReplaceEnd(text, ending, replacement);
    return text;
  }
  return text + std::string(common);
}

std::string CapitalizeFirst(std::string text) {
  // One byte is enough, as the words from Words begin with an ASCII letter, a minus sign or a
  // digit. The text must not be empty; Words sees to that with its own answer for 0.
  text[0] = UpCaseAsciiChar(text[0]);
  return text;
}

}  // namespace

std::string NumberToWords(int number, int lang) { return CapitalizeFirst(Words(number, lang)); }

// Takes the cardinal from Words and changes its end, since only the last word becomes an ordinal:
// "twenty-one" turns into "twenty-first".
std::string NumberToOrdinalWords(int number, int lang) {
  std::string text = Words(number, lang);
  // Digits have no ending to exchange, so a negative number goes back as it is.
  if (number < 0) return text;
  switch (lang & 0x3FF) {
    case German:
      text = WithEnding(text,
                        {{"null", "nullste"},
                         {"eins", "erste"},
                         {"drei", "dritte"},
                         {"acht", "achte"},
                         {"ig", "igste"},
                         {"hundert", "hundertste"},
                         {"tausend", "tausendste"},
                         {"Million", "millionste"},
                         {"Millionen", "millionste"},
                         {"Milliarde", "milliardste"},
                         {"Milliarden", "milliardste"}},
                        "te");
      break;
    case English:
      text = WithEnding(text,
                        {{"one", "first"},
                         {"two", "second"},
                         {"three", "third"},
                         {"five", "fifth"},
                         {"eight", "eighth"},
                         {"nine", "ninth"},
                         {"twelve", "twelfth"},
                         {"y", "ieth"}},
                        "th");
      break;
    case Spanish:
      break;
    default:
      // "zéro" is left as a cardinal. "premier" is for 1 alone; a compound takes the common
      // ending, so 21 is "vingt et unième". The plural endings are listed to drop their s: 80
      // gives "quatre-vingtième".
      if (number == 0) break;
      if (number == 1)
        text = "premier";
      else
        text = WithEnding(text,
                          {{"e", "ième"},
                           {"f", "vième"},
                           {"q", "quième"},
                           {"vingts", "vingtième"},
                           {"cents", "centième"},
                           {"millions", "millionième"},
                           {"milliards", "milliardième"}},
                          "ième");
  }
  return CapitalizeFirst(text);
}

std::string NumberToOrdinal(int number, int lang) {
  // The last two digits and the last one: many endings follow the sound of the last spoken word,
  // not the whole number.
  const int tens = number % 100, units = number % 10;
  const char* suffix;
  switch (lang & 0x3FF) {
    case Catalan:
      suffix = number == 1    ? "."
               : number == 2  ? "n"
               : number == 3  ? "r"
               : number == 4  ? "t"
               : number == 14 ? "èh"
                              : "è";
      break;
    case Czech:
    case German:
    case Finnish:
    case Norwegian:
      suffix = ".";
      break;
    case Danish:
      suffix = tens == 0                                                          ? "ende"
               : tens == 1                                                        ? "ste"
               : tens == 2                                                        ? "nden"
               : tens == 3                                                        ? "dje"
               : tens == 4                                                        ? "rde"
               : tens == 5 || tens == 6 || tens == 11 || tens == 12 || tens == 30 ? "te"
                                                                                  : "nde";
      break;
    case English:
      // The teens are tested before the units, since 11, 12 and 13 take "th" in each hundred: 111
      // is "111th", 122 is "122nd".
      suffix = tens >= 11 && tens <= 13 ? "th" : units == 1 ? "st" : units == 2 ? "nd" : units == 3 ? "rd" : "th";
      break;
    case Spanish:
    case Italian:
    case Portuguese:
      suffix = "º";
      break;
    case Dutch:
      suffix = "e";
      break;
    case Swedish:
      // As in English, 11 and 12 are exceptions to their last digit: "21:a" but "11:e".
      suffix = (units == 1 || units == 2) && tens != 11 && tens != 12 ? ":a" : ":e";
      break;
    default:
      // Compares the whole number, not its last digit: "1er", but "21e". Languages without a case
      // above end here too.
      suffix = number == 1 ? "er" : "e";
  }
  return std::to_string(number) + suffix;
}
