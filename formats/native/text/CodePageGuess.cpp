#include "formats/native/text/CodePageGuess.h"

#include <algorithm>
#include <map>

#include "formats/native/text/TextWriter.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

constexpr TTextCodec tcWindows1251 = TTextCodec(5);

// The letters of a language beyond those of English, the frequent ones first.
struct TLanguage {
  LANGID Id;
  TTextCodec Codec;  // that of Windows stands for those of other systems too
  std::u16string_view Letters;
};
constexpr TLanguage Languages[] = {{0x0C, tcWindows1252, u"éèàêçùôîûâëïœ"},        // French
                                   {0x07, tcWindows1252, u"üäößé"},                // German
                                   {0x0A, tcWindows1252, u"óáíéñúüçàèï"},          // Spanish, Catalan
                                   {0x10, tcWindows1252, u"àèùòìéó"},              // Italian
                                   {0x16, tcWindows1252, u"ãçáéíóâêõàúô"},         // Portuguese
                                   {0x06, tcWindows1252, u"åøæéäö"},               // Danish, Norwegian
                                   {0x1D, tcWindows1252, u"äåöé"},                 // Swedish, Finnish
                                   {0x13, tcWindows1252, u"ëéïèöüó"},              // Dutch
                                   {0x15, tcWindows1250, u"ąęłóśżćńź"},            // Polish
                                   {0x05, tcWindows1250, u"íáěéřýšžčůúťďňľĺôäŕ"},  // Czech, Slovak
                                   {0x0E, tcWindows1250, u"áéőöüóíúű"},            // Hungarian
                                   {0x18, tcWindows1250, u"ăîâşţșț"},              // Romanian
                                   {0x1A, tcWindows1250, u"čšžćđ"},                // Croatian, Slovene
                                   {0x1F, TTextCodec(8), u"ıüşöğçİâîû"},           // Turkish
                                   {0x27, tcWindows1257, u"ėšžųįūčęą"},            // Lithuanian
                                   {0x26, tcWindows1257, u"āēīšūžņļķģč"},          // Latvian
                                   {0x25, tcWindows1257, u"õäöüšž"},               // Estonian
                                   {0x19, tcWindows1251, u"оеаинтсрвлкмдпуяыьгзбчйхжшюцщэфъёіїє"},
                                   {0x08, TTextCodec(7), u"αοιετσνηυρπκμλςωάίέήγόδχύθφώβξζψϊϋ"},
                                   {0x0D, TTextCodec(9), u"יוהלאמרבתשנחדכעםפקןצטגזסךץף"},
                                   {0x01, TTextCodec(10), u"اليمونرتبةعدسفهكقأحجشطصخضذئزثءغىظآؤإ"}};

// What one character says for a code page that makes it of its byte.
constexpr int Frequent = 1000, Plausible = 500, Misplaced = -1000, Unknown = -200;

bool IsSign(char16_t c) { return std::u16string_view(u"ªºµ").find(c) != std::u16string_view::npos; }
bool IsLetter(char16_t c) { return IsCharAlphaW(c) && !IsSign(c); }
bool IsLine(char16_t c) { return c >= 0x2500 && c < 0x25A0; }
bool IsRow(char16_t c) { return c == u'─' || c == u'═'; }
bool IsLatin(char16_t c) { return c < 0x370; }

// What speaks against a letter between two others; `Misplaced` when that is decisive.
int Doubt(char16_t before, char16_t c, char16_t after) {
  const bool follows = IsLetter(before), precedes = IsLetter(after);
  if (follows && IsUpperCaseCharW(c) && (IsLowerCaseCharW(before) || IsLowerCaseCharW(after))) return Misplaced;
  if (precedes && IsLowerCaseCharW(c) && IsUpperCaseCharW(after)) return Misplaced;
  if (c == u'Œ' && after == u'l') return Misplaced;  // the "Î" of "Île", in a text of DOS
  if (!IsLatin(c)) return (follows && before < 0x80) || (precedes && after < 0x80) ? Misplaced : 0;
  const bool another = (follows && before >= 0x80) || (precedes && after >= 0x80);
  return (another ? -Plausible : 0) - (c == u'à' && precedes ? Plausible : 0);
}

int WorthOfSign(char16_t before, char16_t c, char16_t after) {
  constexpr std::u16string_view dashes = u"–—•", usual = u"\u00A0«»°“”§µ±½¼£€";
  const bool follows = IsLetter(before), precedes = IsLetter(after);
  if (IsLine(c)) {
    if (follows || precedes) return Misplaced;
    // Alone among words, "║" parts columns and "─" is a dash; a corner is a letter of another code page.
    if (!IsLine(before) && !IsLine(after)) return IsRow(c) || c == u'│' || c == u'║' ? Plausible : 0;
    return IsRow(before) || IsRow(c) || IsRow(after) ? Frequent : 0;
  }
  if (c < 0xA0) return Misplaced;  // a control character
  if (follows && precedes) return c == u'’' ? Plausible : c == u'·' || c == u'\u00AD' ? 0 : Misplaced;
  if (precedes && (c == u'€' || c == u'·' || c == u'†')) return Misplaced;
  if (c == u'«' && IsDigit(before)) return Misplaced;
  if (c == u'°' && (before == u'n' || before == u'N' || IsDigit(before))) return 2 * Frequent;
  if (c == u'…') return follows ? Frequent : 0;
  if (c == u'²' || c == u'³') return before == u'm' ? 2 * Frequent : follows || IsDigit(before) ? Plausible : 0;
  if (c == u'±' && (after == u' ' || IsDigit(after))) return Frequent;
  if (dashes.find(c) != dashes.npos) return follows ? 0 : Plausible;
  return usual.find(c) != usual.npos ? Plausible : 0;
}

// A French word ends with "à" only as "là" and its like do. The byte of DOS is "…" in Windows: "Salut…" was no
// "Salutà".
bool EndsLikeLa(std::u16string_view text) {
  constexpr std::u16string_view words[] = {u"là", u"voilà", u"déjà", u"delà", u"holà", u"deçà", u"çà"};
  const size_t start = std::find_if_not(text.rbegin(), text.rend(), IsLetter).base() - text.begin();
  return std::ranges::count(words, LowerCaseW(text.substr(start))) > 0;
}

// How much a text looks like one in a code page.
class TReading {
 public:
  TReading(std::string_view bytes, TTextCodec codec) {
    const std::u16string text = DecodeText(bytes, codec);
    int bullets = 0;
    for (size_t i = 0; i < text.size(); i++) {
      const char16_t c = text[i];
      if (static_cast<uint8_t>(bytes[i]) < 0x80) continue;
      const char16_t before = i > 0 ? text[i - 1] : u' ', after = i + 1 < text.size() ? text[i + 1] : u' ';
      bullets += c == u'·' && (i == 0 || before == u'\n' || before == u'\r');
      if (!IsLetter(c)) {
        worth_ += WorthOfSign(before, c, after);
        continue;
      }
      const int doubt = Doubt(before, c, after);
      worth_ += doubt;
      const bool isOrdinal = c == u'è' && IsDigit(before);  // "1ère"
      if (doubt == Misplaced || (!isOrdinal && (IsDigit(before) || IsDigit(after)))) continue;
      const bool isWord = std::u16string_view(u"àÀéèóÔ").find(c) != std::u16string_view::npos;
      if (isWord || IsLetter(before) || IsLetter(after))
        letters_[c]++;
      else
        worth_ -= Plausible;
      if (!doubtful_ && c == u'à' && IsLetter(before))
        doubtful_ = !EndsLikeLa(std::u16string_view(text).substr(0, i + 1));
    }
    if (bullets > 1) worth_ += bullets * 2 * Frequent;  // a single one may be the "À" of DOS
  }

  // Much is written in two languages, as dictionaries are. Where the user's most frequent letter stands together with
  // others of his language, as "é" with "è" and "ê", it is one of them. A short text with letters of his alone is his.
  int64_t WorthIn(const TLanguage& language) const {
    constexpr int64_t onlyOwnLetters = 1100;
    int64_t worth = worth_, first = 0, others = 0;
    bool foreign = letters_.empty() || doubtful_;
    for (const auto& [letter, count] : letters_) {
      const size_t rank = language.Letters.find(LowerCaseW({&letter, 1}));
      const bool known = rank != std::u16string_view::npos;
      if (known) (rank == 0 ? first : others) += count;
      foreign |= !known;
      worth += count * (known ? Frequent - static_cast<int>(rank * 450 / language.Letters.size()) : Unknown);
    }
    if (language.Id != PRIMARYLANGID(UserLocale)) return worth;
    return worth + 2 * Frequent * std::min(first, others) + (foreign ? 0 : onlyOwnLetters);
  }

 private:
  int64_t worth_ = 0;
  bool doubtful_ = false;                // an "à" may be no letter
  std::map<char16_t, int64_t> letters_;  // where nothing speaks against them
};

// The old Macintosh ended lines with a return alone, and nobody else did.
bool HasLineEndsOf(TTextCodec codec, std::string_view bytes) {
  const bool feeds = bytes.find('\n') != bytes.npos;
  return (feeds || bytes.find('\r') != bytes.npos) && feeds == (codec != tcMacRoman);
}

TTextCodec CodecOfWindows(TTextCodec codec) {
  return codec < UsualCodecCount ? codec : codec < tcDos866 ? tcWindows1252 : tcWindows1251;
}

TTextCodec SystemCodec() {
  return UserAnsiCodePage >= 1250 && UserAnsiCodePage <= 1257 ? TTextCodec(UserAnsiCodePage - 1246) : tcWindows1252;
}

// DOS was far more frequent than the old Macintosh. For Cyrillic texts of others than Windows several words have to
// speak.
int64_t WorthOfSystem(TTextCodec codec) {
  if (codec == SystemCodec()) return 750;
  return codec == tcDos850 || codec == tcDos437 ? 100 : codec >= tcDos866 ? -3000 : 0;
}

}  // namespace

bool HasParagraphSignsOfDos(std::string_view bytes) { return bytes.find_first_of("\x14\x15") != bytes.npos; }

// A few bytes can be read in several ways: "ç" is a Latvian "ē", and "²" a Ukrainian "І". Then the user's system and
// language decide.
TTextCodec GuessCodePage(std::string_view bytes) {
  constexpr int64_t ownLanguage = 100, ownLineEnds = 1500, ownSigns = 1000, onlySigns = 1100;
  const bool hasSigns = HasParagraphSignsOfDos(bytes);
  TTextCodec found = SystemCodec();
  int64_t best = INT64_MIN;
  for (int32_t codec = tcWindows1250; codec < TextCodecCount; codec++) {
    const TReading reading(bytes, TTextCodec(codec));
    const int64_t ends = HasLineEndsOf(TTextCodec(codec), bytes) ? ownLineEnds : 0;
    const int64_t signs = !hasSigns ? 0 : codec == tcDos437 ? onlySigns : codec == tcDos850 ? ownSigns : 0;
    for (const TLanguage& language : Languages) {
      if (language.Codec != CodecOfWindows(TTextCodec(codec))) continue;
      const int64_t worth = reading.WorthIn(language) + ends + signs + WorthOfSystem(TTextCodec(codec)) +
                            (language.Id == PRIMARYLANGID(UserLocale) ? ownLanguage : 0);
      if (worth > best) best = worth, found = TTextCodec(codec);
    }
  }
  return found;
}
