// Texts between UTF-16 (documents, file names), UTF-8 (everything in 8 bits) and code pages (old files), and the
// numbers and tags that name languages.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/Types.h"

// Half a surrogate pair that stands alone, and old text that has the halves as two sequences of three bytes, are kept.
// Each stray byte is left out.
std::string WideToUtf8(std::u16string_view text);
std::u16string Utf8ToWide(std::string_view text);
inline std::string Quoted(std::u16string_view name) { return "\"" + WideToUtf8(name) + "\""; }  // for messages
void AppendUtf8(std::string& text, char32_t code);
void AppendUtf16(std::u16string& text, char32_t code);

std::u16string CodePageToWide(std::string_view text, unsigned codePage);
std::string WideToCodePage(std::u16string_view text, unsigned codePage);
std::string WideToAnsi(std::u16string_view text);  // the user's code page

bool HasHighBytes(std::string_view text);                       // a byte from 0x80 on
std::string AddUtf8Bom(std::string_view text);                  // with EF BB BF in front when it has high bytes
std::u16string StripAccelerators(std::u16string_view caption);  // "&Fichier" gives "Fichier", "A && B" gives "A & B"
std::string MacRomanToAnsi(std::string_view text);              // Macintosh Roman to code page 1252

// The user's language, known before anything starts.
extern LCID UserLocale;
extern unsigned UserAnsiCodePage;
extern int UserCharset;

// The language by which texts are compared and change case (Text.h). Changed only for the length of an operation.
extern LCID SortLocale;
void PushSortLocale(LCID locale);
void PopSortLocale();
class TSortLocaleScope {
 public:
  explicit TSortLocaleScope(LCID locale) { PushSortLocale(locale); }
  ~TSortLocaleScope() { PopSortLocale(); }
  TSortLocaleScope(const TSortLocaleScope&) = delete;
};

unsigned LocaleAnsiCodePage(LCID locale);       // 1252 when unknown
int LocaleCharset(LCID locale, bool fallback);  // fallback: the user's character set in place of the Western one
unsigned CharsetCodePage(int charset);          // the user's code page when unknown
LCID LangTagToLcid(std::string_view tag);       // "fr-FR", or a number in digits; 0 when unknown
std::string LcidToLangTag(LCID locale);         // the number in digits when there is no tag

// Which code page can hold a character: class n stands for 1249 + n, 1 (Central European) to 8 (Baltic); 0 for none.
int CharScriptClass(char32_t code);
