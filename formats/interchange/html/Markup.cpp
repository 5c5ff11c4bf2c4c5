/*
 * Turns document text, font names, link targets and raw bytes into UTF-8 pieces for HTML text,
 * attributes and CSS, and reads percent escapes back. Text runs through one escaper with a switch
 * for attributes. A link target is first judged by its scheme, then its host is converted, stray
 * percent signs are repaired and the rest is encoded byte by byte. The functions share no state.
 * An address that doesn't qualify comes back empty, so a caller can try one kind after another.
 */
#include "formats/interchange/html/Markup.h"

#include <algorithm>
#include <charconv>

#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/HostNames.h"

namespace html {
namespace {

// Compared with what SchemeOf answers, so entries must be in lower case. With a scheme that isn't
// here, such as "javascript", WebAddress answers an empty string.
constexpr std::string_view HarmlessSchemes[] = {"http", "https", "ftp", "ftps", "sftp",   "mailto", "news",
                                                "tel",  "sms",   "geo", "doi",  "magnet", "urn",    "whatsapp"};

bool IsLetterOrDigit(char c) { return ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || (c >= '0' && c <= '9'); }
std::string HexOf(char c) { return UpperCaseAsciiA(BytesToHex({&c, 1})); }

// Leaves out what XML can't hold.
std::string Escape(std::u16string_view text, bool attribute) {
  std::string escaped;
  for (size_t i = 0; i < text.size(); i++) {
    char32_t code = text[i];
    const char16_t next = i + 1 < text.size() ? text[i + 1] : u'\0';
    if ((code & 0xFC00) == 0xD800 && (next & 0xFC00) == 0xDC00) {
      // U+1F600 comes as D83D DE00: 0x3D << 10 | 0x200 is 0xF600, and 0x10000 more makes 0x1F600.
      code = 0x10000 + ((code & 0x3FF) << 10 | (text[++i] & 0x3FF));
    } else if ((code & 0xF800) == 0xD800 || code >= 0xFFFE) {
      continue;
    }
    if (code == '&' || code == '<' || code == '>' || (code == '"' && attribute)) {
      escaped += code == '&' ? "&amp;" : code == '<' ? "&lt;" : code == '>' ? "&gt;" : "&quot;";
    } else {
      // Browsers join blanks, so in a run of them all but the last become no-break spaces; a line
      // can still break at the last. Control characters, such as a tab, become a blank.
      AppendUtf8(escaped, code == ' ' && next == u' ' && !attribute ? U'\u00A0' : std::max(code, U' '));
    }
  }
  return escaped;
}

// Works on bytes: "é" becomes "%C3%A9".
std::string PercentEncoded(std::string_view text, std::string_view kept) {
  std::string encoded;
  for (const char c : text) {
    if (IsLetterOrDigit(c) || kept.find(c) != kept.npos)
      encoded += c;
    else
      encoded += "%" + HexOf(c);
  }
  return encoded;
}

// The host's own name, between "//" and the port or the path. Empty when there is none.
std::string_view HostOf(std::string_view address) {
  const size_t slash = address.find_first_of("/?#");
  // The first of these signs must begin the "//"; one further on, in a path or a query, introduces
  // no host.
  if (slash == address.npos || address.compare(slash, 2, "//") != 0) return {};
  address.remove_prefix(slash + 2);
  address = address.substr(0, address.find_first_of("/?#"));
  // Without an "@", rfind gives npos, and npos + 1 is 0: nothing is cut off.
  address.remove_prefix(address.rfind('@') + 1);
  return address.substr(0, address.find(':'));
}

// Its escapes stay as they are. In a host they mean nothing: its letters have an alphabet of their own.
std::string EncodedAddress(std::string address) {
  const std::string_view host = HostOf(address);
  // The host is a view into the address. Its offset is taken before the replacement, after which
  // the view must not be used.
  if (const std::string ascii = AsciiHostName(host); !ascii.empty())
    address.replace(static_cast<size_t>(host.data() - address.data()), host.size(), ascii);
  for (size_t at = 0; (at = address.find('%', at)) != address.npos; at++) {
    // A "%" without a hexadecimal byte behind it stands for itself: "50% off" becomes "50%25 off".
    if (HexToBytes(address.substr(at + 1, 2)).size() != 1) address.insert(at + 1, "25");
  }
  // "%" is among the kept signs, or the escapes would be encoded a second time.
  return ReplaceTextA(PercentEncoded(address, "/-._~%:?#@!$&()*+,;="), "&", "&amp;");
}

// The scheme in lower case. The letter of a drive is none, nor a host in front of its port.
std::string SchemeOf(std::u16string_view target) {
  const size_t colon = target.find_first_of(u":/\\.@");
  // In "c:\a" the colon is at 1, too early for a scheme; in "a.b:80" the dot is found first.
  if (colon == target.npos || colon < 2 || target[colon] != u':') return {};
  return LowerCaseAsciiA(WideToUtf8(target.substr(0, colon)));
}

}  // namespace

std::string HtmlEscapeText(std::u16string_view text) { return Escape(text, false); }
std::string EscapeAttribute(std::u16string_view text) { return Escape(text, true); }

std::string CssFontName(std::u16string_view name, char quote) {
  std::string escaped;
  bool plain = true;
  for (const char c : WideToUtf8(name)) {
    const bool harmless = IsLetterOrDigit(c) || c == ' ' || c == '-' || c & 0x80;
    // Blanks, hyphens and digits all sort up to '9', so a name with one of them gets quotes.
    plain &= harmless && c > '9';
    if (harmless)
      escaped += c;
    else
      escaped += "\\" + HexOf(c) + " ";
  }
  return plain && !escaped.empty() ? escaped : quote + escaped + quote;
}

std::string CssFontFamily(const TCharFormat& format, char quote) {
  constexpr const char* Kinds[] = {"", ",serif", ",sans-serif", ",monospace", ",cursive", ",fantasy"};
  constexpr int32_t AnyHeight = 100;
  const TRegFont& font = *FontManager->FontOf(format);
  // The upper four bits are the font's family: 0x22 gives 2, sans-serif. A symbol font gets no
  // kind, as letters of another font would show other signs.
  const auto kind = static_cast<size_t>(FontManager->SelectFont(format, AnyHeight).Metrics.tmPitchAndFamily >> 4);
  return CssFontName(font.Name, quote) + Kinds[font.Symbol || kind >= std::size(Kinds) ? 0 : kind];
}

std::string PercentDecoded(std::string_view text) {
  std::string decoded;
  for (size_t at; (at = text.find('%')) != text.npos;) {
    const std::string byte = HexToBytes(text.substr(at + 1, 2));
    // A broken escape keeps its "%", and reading goes on right behind it: "%41%zz" becomes "A%zz".
    decoded.append(text.substr(0, at)).append(byte.size() == 1 ? byte : "%");
    text.remove_prefix(at + (byte.size() == 1 ? 3 : 1));
  }
  return decoded.append(text);
}

std::string DataAddress(std::string_view bytes, std::string_view type) {
  constexpr char Digits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string address = "data:" + std::string(type) + ";base64,";
  address.reserve(address.size() + bytes.size() / 3 * 4 + 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const auto byte = [&](size_t at) { return at < bytes.size() ? static_cast<uint8_t>(bytes[at]) : 0u; };
    const uint32_t group = byte(i) << 16 | byte(i + 1) << 8 | byte(i + 2);
    for (size_t digit = 0; digit < 4; digit++) {
      // A single byte 'A' fills two digits, and the other two places are padded: "QQ==".
      address += i + digit > bytes.size() ? '=' : Digits[group >> (18 - 6 * digit) & 63];
    }
  }
  return address;
}

std::string HtmlUrlPath(std::u16string_view path) {
  // Unlike in EncodedAddress, "%", "#" and "?" are encoded, being plain characters of a file's
  // name: "a#b" becomes "a%23b".
  return PercentEncoded(ReplaceCharA(WideToUtf8(path), '\\', '/'), "/-._~");
}

std::string ForeignFragment(std::u16string_view anchor) {
  return anchor.empty() ? "" : "#" + EncodedAddress(WideToUtf8(anchor));
}

bool IsFileTarget(std::u16string_view target) {
  const std::string scheme = SchemeOf(target);
  return scheme == "file" || (scheme.empty() && !LooksLikeWebAddress(target));
}

std::string WebAddress(std::u16string_view target) {
  const std::string scheme = SchemeOf(target);
  std::string address = WideToUtf8(target);
  if (IsFileTarget(target)) return {};
  if (!scheme.empty() && std::ranges::count(HarmlessSchemes, scheme) == 0) return {};
  // Without a slash, find gives npos, so an "@" anywhere makes it a mail address; behind a slash
  // it is part of a path.
  if (scheme.empty()) address.insert(0, address.find('@') < address.find('/') ? "mailto:" : "http://");
  return EncodedAddress(std::move(address));
}

std::string SiteAddress(std::u16string_view target) {
  const bool stated = target.starts_with(u'/') || target.starts_with(u'?');
  // Without a "?" the search for "=" starts at npos and finds nothing.
  const bool query = IsFileTarget(target) && target.find(u'=', target.find(u'?')) != target.npos;
  return SchemeOf(target).empty() && (stated || query) ? EncodedAddress(WideToUtf8(target)) : std::string();
}

void AddCssDecl(std::string& css, std::string_view name, std::string_view value) {
  css.append(css.empty() ? "" : ";").append(name).append(":").append(value);
}

const char* DecorationName(bool underlined, bool struck) {
  return underlined ? (struck ? "underline line-through" : "underline") : struck ? "line-through" : "none";
}

std::string DecimalNumber(double value, int decimals) {
  char digits[64];
  std::string text(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, decimals).ptr);
  // Needs at least one decimal, or the zeros of 100 would go too. With two, 12.50 becomes "12.5",
  // 3.00 becomes "3", and -0.001 ends as "-0", which the last line turns into "0".
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text == "-0" ? "0" : text;
}

}  // namespace html
