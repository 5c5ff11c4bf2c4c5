// Keywords of fields by type number, and the format words that fields take, in the languages in which files have them.
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

// A type of our own takes the place of a "?", but not of the first two: these say that a field has no type.
constexpr const char* Keywords[96] = {"?",
                                      "?",
                                      "BOOKMARK",
                                      "REF",
                                      "XE",
                                      "FTNREF",
                                      "SET",
                                      "IF",
                                      "INDEX",
                                      "TC",
                                      "STYLEREF",
                                      "RD",
                                      "SEQ",
                                      "TOC",
                                      "INFO",
                                      "TITLE",
                                      "SUBJECT",
                                      "AUTHOR",
                                      "KEYWORDS",
                                      "COMMENTS",
                                      "LASTSAVEDBY",
                                      "CREATEDATE",
                                      "SAVEDATE",
                                      "PRINTDATE",
                                      "REVNUM",
                                      "EDITTIME",
                                      "NUMPAGES",
                                      "NUMWORDS",
                                      "NUMCHARS",
                                      "FILENAME",
                                      "TEMPLATE",
                                      "DATE",
                                      "TIME",
                                      "PAGE",
                                      "=",
                                      "QUOTE",
                                      "?",
                                      "PAGEREF",
                                      "ASK",
                                      "FILLIN",
                                      "?",
                                      "NEXT",
                                      "NEXTIF",
                                      "SKIPIF",
                                      "MERGEREC",
                                      "DDE",
                                      "DDEAUTO",
                                      "?",
                                      "PRINT",
                                      "EQ",
                                      "GOTOBUTTON",
                                      "MACROBUTTON",
                                      "AUTONUMOUT",
                                      "AUTONUMLGL",
                                      "AUTONUM",
                                      "?",
                                      "LINK",
                                      "SYMBOL",
                                      "EMBED",
                                      "MERGEFIELD",
                                      "USERNAME",
                                      "USERINITIALS",
                                      "USERADDRESS",
                                      "BARCODE",
                                      "DOCVARIABLE",
                                      "SECTION",
                                      "SECTIONPAGES",
                                      "INCLUDEPICTURE",
                                      "INCLUDETEXT",
                                      "FILESIZE",
                                      "FORMTEXT",
                                      "FORMCHECKBOX",
                                      "NOTEREF",
                                      "TOA",
                                      "TA",
                                      "MERGESEQ",
                                      "?",
                                      "PRIVATE",
                                      "DATABASE",
                                      "AUTOTEXT",
                                      "COMPARE",
                                      "ADDIN",
                                      "?",
                                      "FORMDROPDOWN",
                                      "ADVANCE",
                                      "DOCPROPERTY",
                                      "?",
                                      "?",
                                      "HYPERLINK",
                                      "AUTOTEXTLIST",
                                      "LISTNUM",
                                      "?",
                                      "?",
                                      "ADDRESSBLOCK",
                                      "GREETINGLINE",
                                      "SHAPE"};

// English, French, German, Spanish.
constexpr std::u16string_view FormatWords[][4] = {{u"alphabetic", u"alphabetique", u"alphabetisch", u"alfabético"},
                                                  {u"ALPHABETIC", u"ALPHABETIQUE", u"ALPHABETISCH", u"ALFABÉTICO"},
                                                  {u"Arabic", u"Arabe", u"Arabisch", u"Arábigo"},
                                                  {u"Caps", u"Initialesmaj", u"Initial", u"Mayúsculas"},
                                                  {u"FirstCap", u"PremiereMaj", u"SatzanfangGross", u"PrimeraMayús"},
                                                  {u"MERGEFORMAT", u"FUSIONFORMAT", u"FORMATVERBINDEN", u"COMFORMATO"}};
// Runs parallel to FormatWords: entry i here is the English form of row i there, so the two must
// keep the same length and order. A row added or moved in one of them alone would make
// EnglishFormatWord answer with the word of another format or read past the end of this array.
constexpr const char* EnglishFormatWords[] = {"alphabetic", "ALPHABETIC", "Arabic", "Caps", "FirstCap", "MERGEFORMAT"};

}  // namespace

// Gives the index of the first entry of Keywords that SameTextAscii accepts, so the number is
// nothing but a position in that table: "REF" gives 3 and "PAGE" gives 33. FieldKeyword is the way
// back. Because numbers are positions, entries may be replaced in place, but inserting or removing
// one would shift the number of each entry after it.
int FieldNumber(std::string_view keyword) {
  // Neither spelling stands in the table, so both are answered before the search. The way back is
  // not the same: FieldKeyword(4) gives "XE", whichever of the two was read.
  if (SameTextAscii(keyword, "EX") || SameTextAscii(keyword, "E")) return 4;  // old names of XE
  // The table uses "?" for its gaps and for its first two entries. Without this test the search
  // would stop at index 0 and report a type for a text that names none. It also means that the "?"
  // which FieldKeyword gives for an unknown number comes back as -1.
  if (keyword == "?") return -1;
  // 96 is the length of Keywords and is written out again in FieldKeyword; a longer table needs
  // all three places changed together.
  for (int number = 0; number < 96; ++number)
    if (SameTextAscii(Keywords[number], keyword)) return number;
  // No entry fits, which callers must tell from 0, a valid index.
  return -1;
}

// Any number may be passed: those outside 0 to 95 give "?", the same text as a gap within the
// table, so a caller can't tell the two cases apart. The view points to a string literal and stays
// valid for as long as the program runs.
std::string_view FieldKeyword(int number) { return number >= 0 && number < 96 ? Keywords[number] : "?"; }

// Finds the row that holds the word and answers with the English word of that row: "Arabe" and
// "Arabisch" are both in row 2 and give "Arabic". The comparison is exact because case carries
// meaning here: "alphabetique" leads to "alphabetic", but "ALPHABETIQUE" to "ALPHABETIC". The
// language in which the word was found is not reported.
std::string_view EnglishFormatWord(std::u16string_view word) {
  // The columns start at 1, which leaves out English in column 0. A word that is English already
  // is therefore not found and gives the empty view, just like an unknown one.
  for (size_t i = 0; i < std::size(FormatWords); ++i)
    for (int language = 1; language < 4; ++language)
      if (FormatWords[i][language] == word) return EnglishFormatWords[i];
  // An empty view means that there is nothing to translate; a caller that wants to keep the word
  // as it was has to do so itself.
  return {};
}
