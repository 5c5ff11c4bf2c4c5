// Classes of characters, and what ends a word.
#include <array>

#include "foundation/text/Tables.h"
#include "platform/Nls.h"

namespace {

// Both ends belong to the range, as in {u'0', u'9'} for the ten digits.
struct TRange {
  char16_t First, Last;
};

// The view over a literal stops at its first NUL, so code 0 can't come in through codes. Sets that
// need it take it from a range, as {0, 0x1F} does.
TCharSetW MakeSet(std::u16string_view codes, std::initializer_list<TRange> ranges = {}, bool withBlanks = false) {
  TCharSetW set(codes);
  for (const TRange& range : ranges) set.AddRange(range.First, range.Last);
  if (withBlanks) {
    // A \x escape swallows all the hex digits that follow it, so a letter from A to F or a digit
    // must not stand right behind one here.
    set.Add(u"\x0B\x20\u00A0\u1680\u202F\u205F\u3000\uFEFF");
    set.AddRange(0x2000, 0x200B);
  }
  return set;
}

constexpr char16_t BadNameCodes[] = u"\"*/:<>?[\\]{|}";
// The codes barred from names, plus blanks. Full stop and hyphen are absent, so "a/rapport-2.doc"
// has two words, "a" and "rapport-2.doc".
const TCharSetW PathWordSeparators = MakeSet(BadNameCodes, {{0, 0x1F}}, true);
// A count and not a flag, so that nested TPathWords objects end the mode with the last one.
int PathWordsDepth = 0;

// NotYetKnown has to stay 0, since the zero-filled cache relies on it.
enum : uint8_t { NotYetKnown, InWord, Separator };

// One entry a code unit; filled from the character classes of the machine as codes are met.
std::array<uint8_t, 0x10000>& WordCharCache() {
  // Filled at the first call, which must come after WordSeparatorChars has been built.
  static std::array<uint8_t, 0x10000> cache = [] {
    std::array<uint8_t, 0x10000> start{};
    // The counter is wider than char16_t, which would wrap at 0xFFFF and never end the loop.
    for (uint32_t code = 0; code < start.size(); ++code)
      if (WordSeparatorChars.Contains(static_cast<char16_t>(code))) start[code] = Separator;
    start[0x0F] = InWord;
    for (const char16_t code : std::u16string_view(u"²³¹º¼½¾")) start[code] = Separator;
    for (const char16_t code : std::u16string_view(u"'`‘’")) start[code] = InWord;
    return start;
  }();
  return cache;
}

}  // namespace

const TCharSetW BlankChars = MakeSet({}, {}, true);
const TCharSetW BlankOrTabChars = MakeSet(u"\t", {}, true);
const TCharSetW NoBreakBlankChars = MakeSet(u"\x0B\u00A0\u202F\uFEFF");
const TCharSetW QuoteChars = MakeSet(u"\"'`«»‘’“”„");
const TCharSetW DashChars = MakeSet(u"\x0C\x0F-‐‑–—―");
const TCharSetW WordSeparatorChars =
    MakeSet(u"\x0C\x10!\"#$%()*+,-./:;<=>?@[\\]^_{|}~¡£©«®°»¿‑–—“”„…€™", {{0x02, 0x0A}}, true);
const TCharSetW CodeOrBlankChars = MakeSet({}, {{0x02, 0x09}}, true);
const TCharSetW InternalCodeChars = MakeSet({}, {{0x02, 0x08}});
const TCharSetW BadNameChars = MakeSet(BadNameCodes, {{0, 0x1F}});
const TCharSetW AddressChars = MakeSet(u"!\"#$%&'()*+,-./:;<=>?@\\_~", {{u'0', u'9'}, {u'A', u'Z'}, {u'a', u'z'}});
const TCharSetW AddressTrailChars = MakeSet(u"!\"%&()+,-.:;<>?@");
const TCharSetW SentencePunctChars = MakeSet(u"!\"'(),.:;?`«»‘’“”„");

bool IsWordSeparator(char16_t code) {
  // Path mode goes round the cache, so SetWordSeparator has no effect while it lasts.
  if (PathWordsDepth > 0) return PathWordSeparators.Contains(code);
  uint8_t& state = WordCharCache()[code];
  if (state == NotYetKnown) state = IsCharAlphaNumericW(code) ? InWord : Separator;
  return state == Separator;
}

// A tab is not in BlankChars, so it counts as punctuation when it separates words.
bool IsPunctSeparator(char16_t code) { return IsWordSeparator(code) && !BlankChars.Contains(code); }

// The choice lasts: IsWordSeparator asks the system only about entries that are still NotYetKnown.
void SetWordSeparator(char16_t code, bool separator) { WordCharCache()[code] = separator ? Separator : InWord; }

void SetApostrophesSeparate(bool separate) {
  for (const char16_t code : std::u16string_view(u"'`‘’")) SetWordSeparator(code, separate);
}

TPathWords::TPathWords() { ++PathWordsDepth; }
TPathWords::~TPathWords() { --PathWordsDepth; }

bool IsCJKChar(char32_t code) {
  // Only the basic plane is covered; ideographs from 0x20000 on give false.
  return (code >= 0x2E80 && code <= 0x2FDF) || (code >= 0x2FF0 && code <= 0x9FFF) ||
         (code >= 0xF900 && code <= 0xFAFF) || (code >= 0xFE30 && code <= 0xFE4F);
}

int CharToSpecialCode(char16_t code) {
  switch (code) {
    case 0x09:
      return 9;  // tab
    case 0x0B:
      return 7;  // line break
    case 0x0C:
      return 8;  // page break
    case 0x0F:
      return 6;
    case 0x10:
    case u'‑':
      return 12;  // no-break hyphen
    case 0x1F:
    case 0xAD:
      return 15;  // optional hyphen
    case 0xA0:
      return 11;  // no-break space
    default:
      return 0;
  }
}

char16_t FormattingMark(char16_t code) {
  switch (code) {
    case 0x02:
      return u'¶';
    case 0x04:
    case 0x05:
      return u'¤';
    case 0x0B:
    case 0xA0:
      return u'°';
    case 0x0C:
    case 0x0F:
      return u'-';
    case u' ':
      return u'·';
    default:
      return 0;
  }
}
