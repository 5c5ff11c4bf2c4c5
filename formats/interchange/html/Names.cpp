/*
 * Looks up the names that HTML has for characters and CSS for colours, and writes a document's
 * colours back as names or codes. Both directions rest on two constant tables, searched by halves,
 * so their order is what keeps the lookups right. The tables hold colours as 0xRRGGBB while a
 * document has red in the lowest byte; the bytes are swapped on the way out of the table and again
 * on the way into a code. A name that isn't found gives an empty optional, not a number that could
 * be taken for a colour or a character.
 */
#include "formats/interchange/html/Names.h"

#include <algorithm>
#include <cstdio>
#include <span>

namespace html {
namespace {

// One entry of either table. The value is a Unicode code point for a character and 0xRRGGBB for a
// colour; both fit in an int32_t, so one search serves both tables.
struct TName {
  // The key of the search, compared byte by byte. Capitals therefore come before small letters:
  // "Zeta" stands in front of "aacute", and "Dagger" and "dagger" are two entries with values of
  // their own.
  std::string_view Name;
  // Zero is a real value here, that of "black", so it can't serve as a sign for a missing name.
  int32_t Value;
};

// Both are sorted.
constexpr TName Characters[] = {
    {"AElig", 198},   {"Aacute", 193},  {"Acirc", 194},    {"Agrave", 192},  {"Alpha", 913},    {"Aring", 197},
    {"Atilde", 195},  {"Auml", 196},    {"Beta", 914},     {"Ccedil", 199},  {"Chi", 935},      {"Dagger", 8225},
    {"Delta", 916},   {"ETH", 208},     {"Eacute", 201},   {"Ecirc", 202},   {"Egrave", 200},   {"Epsilon", 917},
    {"Eta", 919},     {"Euml", 203},    {"Gamma", 915},    {"Iacute", 205},  {"Icirc", 206},    {"Igrave", 204},
    {"Iota", 921},    {"Iuml", 207},    {"Kappa", 922},    {"Lambda", 923},  {"Mu", 924},       {"Ntilde", 209},
    {"Nu", 925},      {"OElig", 338},   {"Oacute", 211},   {"Ocirc", 212},   {"Ograve", 210},   {"Omega", 937},
    {"Omicron", 927}, {"Oslash", 216},  {"Otilde", 213},   {"Ouml", 214},    {"Phi", 934},      {"Pi", 928},
    {"Prime", 8243},  {"Psi", 936},     {"Rho", 929},      {"Scaron", 352},  {"Sigma", 931},    {"THORN", 222},
    {"Tau", 932},     {"Theta", 920},   {"Uacute", 218},   {"Ucirc", 219},   {"Ugrave", 217},   {"Upsilon", 933},
    {"Uuml", 220},    {"Xi", 926},      {"Yacute", 221},   {"Yuml", 376},    {"Zeta", 918},     {"aacute", 225},
    {"acirc", 226},   {"acute", 180},   {"aelig", 230},    {"agrave", 224},  {"alefsym", 8501}, {"alpha", 945},
    {"amp", 38},      {"and", 8743},    {"ang", 8736},     {"apos", 39},     {"aring", 229},    {"asymp", 8776},
    {"atilde", 227},  {"auml", 228},    {"bdquo", 8222},   {"beta", 946},    {"brvbar", 166},   {"bull", 8226},
    {"cap", 8745},    {"ccedil", 231},  {"cedil", 184},    {"cent", 162},    {"chi", 967},      {"circ", 710},
    {"clubs", 9827},  {"cong", 8773},   {"copy", 169},     {"crarr", 8629},  {"cup", 8746},     {"curren", 164},
    {"dArr", 8659},   {"dagger", 8224}, {"darr", 8595},    {"deg", 176},     {"delta", 948},    {"diams", 9830},
    {"divide", 247},  {"eacute", 233},  {"ecirc", 234},    {"egrave", 232},  {"empty", 8709},   {"emsp", 8195},
    {"ensp", 8194},   {"epsilon", 949}, {"equiv", 8801},   {"eta", 951},     {"eth", 240},      {"euml", 235},
    {"euro", 8364},   {"exist", 8707},  {"fnof", 402},     {"forall", 8704}, {"frac12", 189},   {"frac14", 188},
    {"frac34", 190},  {"frasl", 8260},  {"gamma", 947},    {"ge", 8805},     {"gt", 62},        {"hArr", 8660},
    {"harr", 8596},   {"hearts", 9829}, {"hellip", 8230},  {"iacute", 237},  {"icirc", 238},    {"iexcl", 161},
    {"igrave", 236},  {"image", 8465},  {"infin", 8734},   {"int", 8747},    {"iota", 953},     {"iquest", 191},
    {"isin", 8712},   {"iuml", 239},    {"kappa", 954},    {"lArr", 8656},   {"lambda", 955},   {"lang", 9001},
    {"laquo", 171},   {"larr", 8592},   {"lceil", 8968},   {"ldquo", 8220},  {"le", 8804},      {"lfloor", 8970},
    {"lowast", 8727}, {"loz", 9674},    {"lrm", 8206},     {"lsaquo", 8249}, {"lsquo", 8216},   {"lt", 60},
    {"macr", 175},    {"mdash", 8212},  {"micro", 181},    {"middot", 183},  {"minus", 8722},   {"mu", 956},
    {"nabla", 8711},  {"nbsp", 160},    {"ndash", 8211},   {"ne", 8800},     {"ni", 8715},      {"not", 172},
    {"notin", 8713},  {"nsub", 8836},   {"ntilde", 241},   {"nu", 957},      {"oacute", 243},   {"ocirc", 244},
    {"oelig", 339},   {"ograve", 242},  {"oline", 8254},   {"omega", 969},   {"omicron", 959},  {"oplus", 8853},
    {"or", 8744},     {"ordf", 170},    {"ordm", 186},     {"oslash", 248},  {"otilde", 245},   {"otimes", 8855},
    {"ouml", 246},    {"para", 182},    {"part", 8706},    {"permil", 8240}, {"perp", 8869},    {"phi", 966},
    {"pi", 960},      {"piv", 982},     {"plusmn", 177},   {"pound", 163},   {"prime", 8242},   {"prod", 8719},
    {"prop", 8733},   {"psi", 968},     {"quot", 34},      {"rArr", 8658},   {"radic", 8730},   {"rang", 9002},
    {"raquo", 187},   {"rarr", 8594},   {"rceil", 8969},   {"rdquo", 8221},  {"real", 8476},    {"reg", 174},
    {"rfloor", 8971}, {"rho", 961},     {"rlm", 8207},     {"rsaquo", 8250}, {"rsquo", 8217},   {"sbquo", 8218},
    {"scaron", 353},  {"sdot", 8901},   {"sect", 167},     {"shy", 173},     {"sigma", 963},    {"sigmaf", 962},
    {"sim", 8764},    {"spades", 9824}, {"sub", 8834},     {"sube", 8838},   {"sum", 8721},     {"sup", 8835},
    {"sup1", 185},    {"sup2", 178},    {"sup3", 179},     {"supe", 8839},   {"szlig", 223},    {"tau", 964},
    {"there4", 8756}, {"theta", 952},   {"thetasym", 977}, {"thinsp", 8201}, {"thorn", 254},    {"tilde", 732},
    {"times", 215},   {"trade", 8482},  {"uArr", 8657},    {"uacute", 250},  {"uarr", 8593},    {"ucirc", 251},
    {"ugrave", 249},  {"uml", 168},     {"upsih", 978},    {"upsilon", 965}, {"uuml", 252},     {"weierp", 8472},
    {"xi", 958},      {"yacute", 253},  {"yen", 165},      {"yuml", 255},    {"zeta", 950},     {"zwj", 8205},
    {"zwnj", 8204}};

// A new name must go to its place in the order, or the search by halves may miss it and its
// neighbours. Two names may share a value, as "aqua" and "cyan" do. Shades of grey are spelt with
// "gray" alone, because ColorNamed changes the other spelling before it searches; an entry with
// "grey" in it would not be found. Red is the highest byte here, as in a code: "orange" is
// 0xFFA500.
constexpr TName Colors[] = {{"aliceblue", 0xF0F8FF},
                            {"antiquewhite", 0xFAEBD7},
                            {"aqua", 0x00FFFF},
                            {"aquamarine", 0x7FFFD4},
                            {"azure", 0xF0FFFF},
                            {"beige", 0xF5F5DC},
                            {"bisque", 0xFFE4C4},
                            {"black", 0x000000},
                            {"blanchedalmond", 0xFFEBCD},
                            {"blue", 0x0000FF},
                            {"blueviolet", 0x8A2BE2},
                            {"brown", 0xA52A2A},
                            {"burlywood", 0xDEB887},
                            {"cadetblue", 0x5F9EA0},
                            {"chartreuse", 0x7FFF00},
                            {"chocolate", 0xD2691E},
                            {"coral", 0xFF7F50},
                            {"cornflowerblue", 0x6495ED},
                            {"cornsilk", 0xFFF8DC},
                            {"crimson", 0xDC143C},
                            {"cyan", 0x00FFFF},
                            {"darkblue", 0x00008B},
                            {"darkcyan", 0x008B8B},
                            {"darkgray", 0xA9A9A9},
                            {"darkgreen", 0x006400},
                            {"darkkhaki", 0xBDB76B},
                            {"darkmagenta", 0x8B008B},
                            {"darkolivegreen", 0x556B2F},
                            {"darkorange", 0xFF8C00},
                            {"darkorchid", 0x9932CC},
                            {"darkred", 0x8B0000},
                            {"darksalmon", 0xE9967A},
                            {"darkseagreen", 0x8FBC8F},
                            {"darkslateblue", 0x483D8B},
                            {"darkslategray", 0x2F4F4F},
                            {"darkturquoise", 0x00CED1},
                            {"darkviolet", 0x9400D3},
                            {"deeppink", 0xFF1493},
                            {"deepskyblue", 0x00BFFF},
                            {"dimgray", 0x696969},
                            {"dodgerblue", 0x1E90FF},
                            {"firebrick", 0xB22222},
                            {"floralwhite", 0xFFFAF0},
                            {"forestgreen", 0x228B22},
                            {"fuchsia", 0xFF00FF},
                            {"gainsboro", 0xDCDCDC},
                            {"ghostwhite", 0xF8F8FF},
                            {"gold", 0xFFD700},
                            {"goldenrod", 0xDAA520},
                            {"gray", 0x808080},
                            {"green", 0x008000},
                            {"greenyellow", 0xADFF2F},
                            {"honeydew", 0xF0FFF0},
                            {"hotpink", 0xFF69B4},
                            {"indianred", 0xCD5C5C},
                            {"indigo", 0x4B0082},
                            {"ivory", 0xFFFFF0},
                            {"khaki", 0xF0E68C},
                            {"lavender", 0xE6E6FA},
                            {"lavenderblush", 0xFFF0F5},
                            {"lawngreen", 0x7CFC00},
                            {"lemonchiffon", 0xFFFACD},
                            {"lightblue", 0xADD8E6},
                            {"lightcoral", 0xF08080},
                            {"lightcyan", 0xE0FFFF},
                            {"lightgoldenrodyellow", 0xFAFAD2},
                            {"lightgray", 0xD3D3D3},
                            {"lightgreen", 0x90EE90},
                            {"lightpink", 0xFFB6C1},
                            {"lightsalmon", 0xFFA07A},
                            {"lightseagreen", 0x20B2AA},
                            {"lightskyblue", 0x87CEFA},
                            {"lightslategray", 0x778899},
                            {"lightsteelblue", 0xB0C4DE},
                            {"lightyellow", 0xFFFFE0},
                            {"lime", 0x00FF00},
                            {"limegreen", 0x32CD32},
                            {"linen", 0xFAF0E6},
                            {"magenta", 0xFF00FF},
                            {"maroon", 0x800000},
                            {"mediumaquamarine", 0x66CDAA},
                            {"mediumblue", 0x0000CD},
                            {"mediumorchid", 0xBA55D3},
                            {"mediumpurple", 0x9370DB},
                            {"mediumseagreen", 0x3CB371},
                            {"mediumslateblue", 0x7B68EE},
                            {"mediumspringgreen", 0x00FA9A},
                            {"mediumturquoise", 0x48D1CC},
                            {"mediumvioletred", 0xC71585},
                            {"midnightblue", 0x191970},
                            {"mintcream", 0xF5FFFA},
                            {"mistyrose", 0xFFE4E1},
                            {"moccasin", 0xFFE4B5},
                            {"navajowhite", 0xFFDEAD},
                            {"navy", 0x000080},
                            {"oldlace", 0xFDF5E6},
                            {"olive", 0x808000},
                            {"olivedrab", 0x6B8E23},
                            {"orange", 0xFFA500},
                            {"orangered", 0xFF4500},
                            {"orchid", 0xDA70D6},
                            {"palegoldenrod", 0xEEE8AA},
                            {"palegreen", 0x98FB98},
                            {"paleturquoise", 0xAFEEEE},
                            {"palevioletred", 0xDB7093},
                            {"papayawhip", 0xFFEFD5},
                            {"peachpuff", 0xFFDAB9},
                            {"peru", 0xCD853F},
                            {"pink", 0xFFC0CB},
                            {"plum", 0xDDA0DD},
                            {"powderblue", 0xB0E0E6},
                            {"purple", 0x800080},
                            {"rebeccapurple", 0x663399},
                            {"red", 0xFF0000},
                            {"rosybrown", 0xBC8F8F},
                            {"royalblue", 0x4169E1},
                            {"saddlebrown", 0x8B4513},
                            {"salmon", 0xFA8072},
                            {"sandybrown", 0xF4A460},
                            {"seagreen", 0x2E8B57},
                            {"seashell", 0xFFF5EE},
                            {"sienna", 0xA0522D},
                            {"silver", 0xC0C0C0},
                            {"skyblue", 0x87CEEB},
                            {"slateblue", 0x6A5ACD},
                            {"slategray", 0x708090},
                            {"snow", 0xFFFAFA},
                            {"springgreen", 0x00FF7F},
                            {"steelblue", 0x4682B4},
                            {"tan", 0xD2B48C},
                            {"teal", 0x008080},
                            {"thistle", 0xD8BFD8},
                            {"tomato", 0xFF6347},
                            {"turquoise", 0x40E0D0},
                            {"violet", 0xEE82EE},
                            {"wheat", 0xF5DEB3},
                            {"white", 0xFFFFFF},
                            {"whitesmoke", 0xF5F5F5},
                            {"yellow", 0xFFFF00},
                            {"yellowgreen", 0x9ACD32}};

// The names that HtmlColorName may write. Each has to be in the table above too, as its value
// comes from there; one that is missing there would match no colour. No two of them have the same
// value, so their order doesn't change the answer. For 0x00FFFF the answer is "aqua", since "cyan"
// isn't listed here.
constexpr std::string_view OldestColors[] = {"black",  "green",  "silver", "lime", "gray", "olive",  "white", "fuchsia",
                                             "yellow", "maroon", "navy",   "red",  "blue", "purple", "teal",  "aqua"};

// Finds a name by halving the table, which must be sorted by Name in the order of string_view's
// comparison. The answer is a copy of the number, so it doesn't depend on the view that was passed
// in.
std::optional<int32_t> ValueOf(std::span<const TName> names, std::string_view name) {
  // Finds the first entry that isn't less than the name, which need not be the name itself:
  // "grape" is not in the table of colours and leads to "gray".
  const auto found = std::ranges::lower_bound(names, name, {}, &TName::Name);
  // The end must be tested first, as there is no entry to read there: a name behind the last one,
  // such as "zzz", leads to it. The comparison then rejects a mere neighbour, like "gray" for
  // "grape".
  if (found == names.end() || found->Name != name) return std::nullopt;
  return found->Value;
}

}  // namespace

// Expects the bare name, without the ampersand and the semicolon, and tells capitals from small
// letters: "Eacute" is 201, "eacute" 233. The values in the table are below 0x10000, so each
// character fits in one UTF-16 unit. An empty answer stays empty through the change of type.
std::optional<char32_t> CharacterNamed(std::string_view name) { return ValueOf(Characters, name); }

// Capitals are not folded here, so "Red" finds nothing; the caller has to bring the name into
// lower case first. The answer has the byte order of a document's colour, not that of the table.
std::optional<TDocColor> ColorNamed(std::string_view name) {
  // A copy, because a letter may have to be changed and the view can't be written to.
  std::string american(name);
  // The British spelling differs in one letter, the third of "grey". In "lightslategrey" the word
  // begins at 10, so the letter at 12 becomes 'a', and the table has "lightslategray". Names
  // without the word pass unchanged.
  if (const size_t grey = american.find("grey"); grey != american.npos) american[grey + 2] = 'a';
  const std::optional<int32_t> color = ValueOf(Colors, american);
  // "orange" is 0xFFA500 in the table and leaves as 0x00A5FF. An unknown name must stay an empty
  // optional; swapping a substitute such as 0 would turn it into black.
  return color ? std::optional(SwapRedAndBlue(*color)) : std::nullopt;
}

// Moves the lowest byte to the top and the third byte to the bottom, and keeps the middle one:
// 0x123456 becomes 0x563412. Done twice, it gives the first number back, so the same function
// serves both directions. The bits above the lowest 24 are dropped, so the result lies between 0
// and 0xFFFFFF.
TDocColor SwapRedAndBlue(int32_t color) { return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF); }

std::string HtmlColorCode(TDocColor color) {
  char code[16];
  // The precision of 6 fills up with zeros, without which blue would end as "#ff". A document's
  // blue, 0xFF0000, is swapped to 0x0000FF and gives "#0000ff". The swap leaves at most six
  // digits, so the code with its "#" and the closing zero takes eight of the sixteen bytes. The
  // cast is there because "%x" reads an unsigned int.
  std::snprintf(code, sizeof code, "#%.6x", static_cast<unsigned>(SwapRedAndBlue(color)));
  return code;
}

// Compares by value, so a colour that came from a page as "magenta" goes out as "fuchsia".
std::string HtmlColorName(TDocColor color) {
  for (const std::string_view name : OldestColors) {
    // Both sides are in the document's byte order, as ColorNamed has swapped its answer: 0x0000FF
    // equals the value of "red". An empty optional equals no colour.
    if (ColorNamed(name) == color) return std::string(name);
  }
  // For colours without an old name. "orange" is in the large table, but goes out as "#ffa500".
  return HtmlColorCode(color);
}

}  // namespace html
