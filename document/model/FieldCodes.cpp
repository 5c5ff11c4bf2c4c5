/*
 * Takes field codes apart into option structs, puts such structs back into codes, and makes the
 * texts that results need: numbers, letter case, the order of index entries. Nearly all parsers
 * walk a TArguments, which has SplitFieldCode cut the whole code first and then gives one argument
 * at a time. A parser that meets a switch with a value takes the value at once, so that its loop
 * doesn't come upon it as an argument of its own. ParseSymbolField alone scans the raw text. The
 * builders escape through QuotedArg what SplitFieldCode unescapes, so a change to one side needs
 * the same on the other.
 */
#include "document/model/FieldCodes.h"

#include <algorithm>

#include "document/model/AutoLists.h"
#include "document/model/DatePictures.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/System.h"
#include "foundation/managers/CharStyles.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Styles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// Curly quotes count like straight ones, and any of the three closes what another has opened.
bool IsQuote(char16_t c) { return c == u'"' || c == 0x201C || c == 0x201D; }

std::u16string Trimmed(std::u16string text) {
  TrimSpacesW(text);
  return text;
}

std::u16string QuotedArg(std::u16string_view text) { return u"\"" + EscapeFieldArg(text) + u"\""; }
std::u16string Digits(int number) { return Utf8ToWide(std::to_string(number)); }

// The arguments of a code one after the other. A switch is a backslash and a letter, sometimes with a digit.
class TArguments {
 public:
  explicit TArguments(std::u16string_view code) : arguments_(SplitFieldCode(code)) {}

  bool Next() {
    if (place_ == arguments_.size()) return false;
    current_ = arguments_[place_++];
    return true;
  }
  // The reference is to the current argument, which the next call of Next, Value or OptionalValue
  // overwrites.
  const std::u16string& Text() const { return current_; }
  bool IsSwitch() const { return current_.size() == 2 && current_[0] == u'\\'; }
  char16_t Switch() const { return IsSwitch() ? current_[1] : u'\0'; }
  // 5 for "\r5" when asked for r, else -1.
  int SwitchDigit(char16_t letter) const {
    const bool match = current_.size() == 3 && current_[0] == u'\\' && current_[1] == letter;
    return match && current_[2] >= u'0' && current_[2] <= u'9' ? current_[2] - u'0' : -1;
  }
  // Takes whatever comes next, even when it looks like a switch. At the end of the code it gives
  // an empty string.
  std::u16string Value() { return Next() ? current_ : std::u16string(); }
  std::u16string OptionalValue() {  // empty when another switch follows
    return place_ < arguments_.size() && !arguments_[place_].starts_with(u'\\') ? Value() : std::u16string();
  }

 private:
  std::vector<std::u16string> arguments_;
  size_t place_ = 0;
  std::u16string current_;
};

// The words behind switches "\*": formats of numbers (TPageNumberFormat), then cases (TFieldCase).
constexpr std::u16string_view FormatWords[] = {u"Arabic",     u"alphabetic", u"ALPHABETIC", u"roman",    u"ROMAN",
                                               u"ArabicDash", u"Upper",      u"Lower",      u"FirstCap", u"Caps"};
constexpr int InDashes = pnUpperRoman + 1;  // "- 1 -"; only fields of other programs have it
// InDashes is 5, FirstCase 6 and LastCase 6 + 4 - 1 = 9, the place of "Caps". Places are turned
// into values of the two enums by arithmetic, so the words have to keep the order of both.
constexpr int FirstCase = InDashes + 1, LastCase = FirstCase + fcCaps - fcUpper;

// The word's place in FormatWords, -1 for another word. Case only counts where it is that of the result.
int ReadFormatWord(TArguments& args) {
  // The word may be an argument of its own, "\* roman", or stick to the switch, "\*roman". In the
  // first case args moves on to it. Callers make sure that the argument begins with "\*", so there
  // are two characters to cut off.
  const std::u16string word = args.IsSwitch() ? args.Value() : args.Text().substr(2);
  for (int i = 0; i < std::ssize(FormatWords); i++) {
    const bool anyCase = i < pnLowerLetters || i > pnUpperRoman;
    if (anyCase ? CompareTextW(word, FormatWords[i]) == 0 : word == FormatWords[i]) return i;
  }
  return -1;
}

// "2-4", or a single level.
TLevelRange ReadLevels(std::u16string_view text) {
  // The text must not be empty. Only its first and last characters count: "2-4" gives 2 to 4, "3"
  // gives 3 to 3, and "4-2" gives 4 to 4, as the last level is never below the first.
  const int first = std::clamp(text.front() - u'0', 1, 9);
  return {first, std::clamp(text.back() - u'0', first, 9)};
}

// The first one within a part of FormatWords; -1 for none.
int FindFormatWord(std::u16string_view code, int first, int last) {
  for (TArguments args(code); args.Next();) {
    // Words outside the part asked for are passed over, since number formats and cases share one
    // switch: in "PAGE \* Upper \* roman" a search for number formats goes on to "roman".
    const int word = args.Text().starts_with(u"\\*") ? ReadFormatWord(args) : -1;
    if (word >= first && word <= last) return word;
  }
  return -1;
}

}  // namespace

// One pass over the code, gathering an argument until a blank, a carriage return or a quote ends
// it. Inside quotes blanks belong to the argument. A quote that is never closed reaches to the end
// of the code.
std::vector<std::u16string> SplitFieldCode(std::u16string_view code) {
  std::vector<std::u16string> arguments;
  std::u16string argument;
  bool inQuotes = false, quoted = false;
  const auto finish = [&] {
    // Empty quotes still make an argument, so a switch with the value "" doesn't take the next
    // argument instead. Several blanks in a row make none.
    if (quoted || !argument.empty()) arguments.push_back(std::move(argument));
    argument.clear();
    inQuotes = quoted = false;
  };
  for (size_t i = 0; i < code.size(); i++) {
    const char16_t c = code[i];
    // A backslash is dropped only before a quote or another backslash. Before anything else it
    // stays, which keeps switches whole and lets the marked colon "\:" of index entries through.
    if (c == u'\\' && i + 1 < code.size() && (code[i + 1] == u'\\' || IsQuote(code[i + 1]))) {
      argument += code[++i];
    } else if (IsQuote(c)) {
      if (inQuotes) {
        finish();
      } else {
        // Ends what stands right before the quote, so that \l"loyer" gives the two arguments \l
        // and loyer.
        finish();
        inQuotes = quoted = true;
      }
    } else if (!inQuotes && (c == u' ' || c == u'\r')) {
      finish();
    } else {
      argument += c;
    }
  }
  finish();
  // The first one is the keyword.
  if (!arguments.empty()) arguments.erase(arguments.begin());
  return arguments;
}

std::u16string EscapeFieldArg(std::u16string_view text) {
  std::u16string escaped;
  for (char16_t c : text) {
    if (c == u'"' || c == u'\\') escaped += u'\\';
    escaped += c;
  }
  return escaped;
}

std::u16string QuoteIfNeeded(std::u16string_view text) {
  return text.find_first_of(u" \"\\") == text.npos ? std::u16string(text) : QuotedArg(text);
}

// Only a backslash with exactly this letter counts, in the same case; "\r5" is no match for r.
bool HasFieldSwitch(std::u16string_view code, char16_t letter) {
  for (TArguments args(code); args.Next();) {
    if (args.Switch() == letter) return true;
  }
  return false;
}

THyperlink ParseHyperlinkField(std::u16string_view code) {
  THyperlink link;
  for (TArguments args(code); args.Next();) {
    if (args.Switch() == u'l') {
      link.Anchor = args.Value();
    } else if (args.Switch() == u'o') {
      link.Tooltip = args.Value();
    } else if (args.Switch() == u't') {
      // The value of this switch is dropped. Left in place, it would become the target when the
      // switch comes first.
      args.Next();
    } else if (!args.IsSwitch() && link.Target.empty()) {
      link.Target = args.Text();
    }
  }
  // LibreOffice writes a bookmark behind the name of its document: "Bail.rtf#loyer".
  const std::u16string document = link.Target.substr(0, link.Target.find(u'#'));
  // "Bail.rtf#loyer" gives the document "Bail.rtf" and the anchor "loyer"; "#loyer" gives an empty
  // target and the same anchor. Without a "#" the document equals the target and nothing is split.
  // Other targets keep their "#", and an anchor from \l is never replaced.
  if (link.Anchor.empty() && link.Target != document && (document.empty() || IsDocumentExtension(document))) {
    link.Anchor = link.Target.substr(document.size() + 1);
    link.Target = document;
  }
  return link;
}

std::u16string BuildHyperlinkField(const THyperlink& link) {
  std::u16string target = link.Target;
  // A search that finds nothing gives npos, the greatest value, so a missing slash or colon
  // doesn't stand in the way and a missing "@" is never less. In "mailto:x@y" the colon comes
  // first, so the prefix isn't added twice.
  const bool mail = target.find(u'@') < std::min(target.find(u'/'), target.find(u':'));  // else a file or an address
  if (mail) target = u"mailto:" + target;
  if (LowerCaseW(target).starts_with(u"www.")) target = u"http://" + target;  // else other programs look for a file
  std::u16string code = u"HYPERLINK ";
  if (link.Anchor.empty()) {
    code += QuotedArg(target);
  } else {
    if (!target.empty()) code += QuotedArg(target) + u" ";
    code += u"\\l " + QuotedArg(link.Anchor);
  }
  if (!link.Tooltip.empty()) code += u" \\o " + QuotedArg(link.Tooltip);
  return code;
}

TTOC_Options ParseTocField(std::u16string_view code) {
  TTOC_Options options{.UseOutlineLevels = false};
  std::u16string headings;  // as Styles has them
  TLevelRange range{1, 9};
  for (TArguments args(code); args.Next();) {
    if (const int leader = args.SwitchDigit(u'r'); leader >= 0) {
      options.RightAligned = true;
      // The digit is one more than the leader: "\r3" gives 2, and BuildTocField writes 2 as "\r3"
      // again. "\r0" gives 0.
      options.Leader = std::clamp(leader - 1, 0, 3);
    }
    switch (args.Switch()) {
      case u'c':
        options.Captions = args.Value();
        break;
      case u't':
        options.Styles = args.Value();
        std::ranges::replace(options.Styles, u';', u',');  // French programs write lists so
        break;
      // Without a value all nine levels are meant. "2-3" sets Levels to 3 and headings to "Heading
      // 2,2,Heading 3,3". Whether these names are needed is only known after the loop, when \t has
      // been seen too.
      case u'o': {
        const std::u16string levels = args.OptionalValue();
        if (!levels.empty()) range = ReadLevels(levels);
        options.Levels = range.Last;
        for (int level = range.First; level <= range.Last; level++) {
          headings += (headings.empty() ? u"Heading " : u",Heading ") + Digits(level) + u"," + Digits(level);
        }
        break;
      }
      case u'u':
        options.UseOutlineLevels = true;
        break;
      // Alone it takes the page numbers from all entries; with levels, as in \n "2-3", only from
      // those.
      case u'n': {
        const std::u16string levels = args.OptionalValue();
        options.PageNumbers = !levels.empty();
        if (!levels.empty()) options.WithoutPages = ReadLevels(levels);
        break;
      }
      case u'b':
        options.Bookmark = args.Value();
        break;
      case u'e':
        options.HasTitle = true;
        options.Title = args.Value();
        break;
      case u'p':
        args.Next();
        break;
    }
  }
  // Levels holds just the last level and means all from 1 on. A range that begins later must
  // therefore be spelled out as styles, and so must any range that stands beside \t, because
  // BuildTocField writes no \o once Styles is set.
  if (options.Styles.empty() && range.First > 1)
    options.Styles = headings;
  else if (!options.Styles.empty() && !headings.empty())
    options.Styles += u"," + headings;
  return options;
}

std::u16string BuildTocField(const TTOC_Options& options) {
  std::u16string code = u"TOC \\h ";
  // Only one source is written: captions go before styles, and styles before levels.
  if (!options.Captions.empty()) {
    code += u"\\c " + QuotedArg(options.Captions);
  } else if (options.Styles.empty()) {
    code += u"\\o \"1-" + Digits(options.Levels) + u"\"";
    if (options.UseOutlineLevels) code += u" \\u";
  } else {
    code += u"\\t " + QuotedArg(options.Styles);
  }
  // Both forms of \n exclude each other: this one needs page numbers, the bare one below stands
  // for none. Only switches are written behind the bare one, so ParseTocField doesn't take a value
  // for it.
  if (const TLevelRange& without = options.WithoutPages; options.PageNumbers && without.Last > 0)
    code += u" \\n " + Digits(without.First) + u"-" + Digits(without.Last);
  if (!options.PageNumbers) {
    code += u" \\n";
  } else if (options.RightAligned) {
    code += u" \\r" + Digits(options.Leader + 1);
  } else {
    code += u" \\p \" \"";
  }
  if (!options.Bookmark.empty()) code += u" \\b " + QuotedArg(options.Bookmark);
  if (options.HasTitle && !options.Title.empty()) code += u" \\e " + QuotedArg(options.Title);
  return code;
}

// Some programs write a colon and a blank behind an entry that has nothing under it.
static std::u16string WithoutEmptyLevels(std::u16string text) {
  // Goes on because several levels may be empty: "Bail: :" becomes "Bail:" and then "Bail". A
  // colon marked with a backslash is part of the text and ends the loop.
  while (text.ends_with(u':') && !text.ends_with(u"\\:")) {
    text.pop_back();
    TrimSpacesW(text);
  }
  return text;
}

TXEOptions ParseXEField(std::u16string_view code) {
  TXEOptions options;
  for (TArguments args(code); args.Next();) {
    switch (args.Switch()) {
      // Switch gives 0 for whatever isn't a plain switch. When there are several such arguments,
      // the last one is kept.
      case 0:
        options.Text = WithoutEmptyLevels(Trimmed(args.Text()));
        break;
      case u'b':
        options.Bold = true;
        break;
      case u'i':
        options.Italic = true;
        break;
      case u'f':
        options.Type = args.Value();
        break;
      case u'r':
        options.PageRangeBookmark = Trimmed(args.Value());
        break;
      case u't':
        options.CrossReference = args.Value();
        break;
      case u'y':
        // Skipped, else this value would replace the entry's text.
        args.Next();
        break;
    }
  }
  return options;
}

size_t FindLevelEnd(std::u16string_view text) {
  // In "a\:b:c" the colon at 2 has a backslash before it, so the search goes on from 3 and gives
  // 4.
  size_t colon = text.find(u':');
  while (colon != text.npos && colon > 0 && text[colon - 1] == u'\\') colon = text.find(u':', colon + 1);
  return std::min(colon, text.size());
}

std::u16string WithPlainColons(std::u16string_view text) { return ReplaceTextW(text, u"\\:", u":"); }
// Meant for plain text, and once only: a colon that is already marked would get a second
// backslash.
std::u16string WithMarkedColons(std::u16string_view text) { return ReplaceTextW(text, u":", u"\\:"); }

std::u16string BuildXEField(const TXEOptions& options) {
  // QuotedArg doubles each backslash, also the one that marks a colon, so "a\:b" becomes "a\\:b".
  // The replacement restores the single one, which SplitFieldCode leaves alone.
  std::u16string code = u"XE " + ReplaceTextW(QuotedArg(options.Text), u"\\\\:", u"\\:");
  if (!options.Type.empty()) code += u" \\f " + QuotedArg(options.Type);
  if (!options.PageRangeBookmark.empty()) code += u" \\r " + QuotedArg(options.PageRangeBookmark);
  if (!options.CrossReference.empty()) code += u" \\t " + QuotedArg(options.CrossReference);
  if (options.Bold) code += u" \\b";
  if (options.Italic) code += u" \\i";
  return code;
}

// Compares level by level, so that a colon is never weighed against a letter of a longer name.
// "Bail" and "Bail:loyer" are equal in their first level; then a is empty and b isn't, which gives
// -1.
int CompareIndexEntries(std::u16string_view a, std::u16string_view b, uint32_t locale) {
  while (!a.empty() && !b.empty()) {
    const size_t levelA = FindLevelEnd(a), levelB = FindLevelEnd(b);
    const int order = CompareStringW(locale, SORT_STRINGSORT, a.substr(0, levelA), b.substr(0, levelB)) - CSTR_EQUAL;
    if (order != 0) return order;
    // Takes the level off with its colon. The last level has none behind it, hence the limit.
    a.remove_prefix(std::min(levelA + 1, a.size()));
    b.remove_prefix(std::min(levelB + 1, b.size()));
  }
  return a.empty() ? -!b.empty() : 1;
}

TIndexOptions ParseIndexField(std::u16string_view code) {
  TIndexOptions options;
  for (TArguments args(code); args.Next();) {
    if (const int digit = args.SwitchDigit(u'y'); digit >= 0) options.Leader = std::clamp(digit - 1, 0, 3);
    switch (args.Switch()) {
      case u'b':
        options.Bookmark = args.Value();
        break;
      case u'c':
        options.Columns = std::clamp(StrToIntDefW(args.Value(), 0), 0, 4);
        break;
      case u'e': {
        const std::u16string separator = args.Value();
        // Only a tab, or an empty value, is kept as a choice; other separators are read and
        // dropped.
        if (separator.empty() || separator == u"\t") options.TabSeparator = true;
        break;
      }
      case u'f':
        options.Type = args.Value();
        break;
      case u'h':
        options.Headings = true;
        args.Next();
        break;
      case u'r':
        options.RunIn = true;
        break;
      case u'z':
        options.Language = StrToIntDefW(args.Value(), 0);
        break;
    }
  }
  // No language, 0 or something that isn't a number all end here, with the language of the default
  // format.
  if (options.Language == 0) options.Language = DefaultCharFormat()[cpLanguage];
  return options;
}

std::u16string BuildIndexField(const TIndexOptions& options) {
  std::u16string code = u"INDEX";
  if (options.Headings) code += u" \\h \"A\"";
  if (options.RunIn) code += u" \\r";
  if (options.TabSeparator) code += u" \\e \"\t\" \\y" + Digits(options.Leader + 1);
  if (options.Columns > 0) code += u" \\c " + QuotedArg(Digits(options.Columns));
  if (options.Language != 0) code += u" \\z " + QuotedArg(Digits(options.Language));
  if (!options.Type.empty()) code += u" \\f " + QuotedArg(options.Type);
  if (!options.Bookmark.empty()) code += u" \\b " + QuotedArg(options.Bookmark);
  return code;
}

TSymbolField ParseSymbolField(std::u16string_view code) {
  TSymbolField symbol;
  // Starts at the first character behind the keyword and its blanks. When there is none, Code
  // keeps its question mark.
  if (size_t at = code.find_first_not_of(u' ', std::min(code.find(u' '), code.size())); at != code.npos) {
    const bool hexadecimal = code.substr(at).starts_with(u"0x") || code.substr(at).starts_with(u"0X");
    const int base = hexadecimal ? 16 : 10;
    symbol.Code = 0;
    // The limit is tested before each digit, so Code is at most 0xFFFF when it is multiplied and
    // can't overflow, however many digits follow.
    for (at += hexadecimal ? 2 : 0; at < code.size() && symbol.Code < 0x10000; at++) {
      // The cast to char would cut off the upper byte: U+0131 would become 0x31, the digit 1.
      const int digit = code[at] < 128 ? HexDigitValue(static_cast<char>(code[at])) : -1;
      if (digit < 0 || digit >= base) break;
      symbol.Code = symbol.Code * base + digit;
    }
  }
  if (size_t start = code.find(u"\\f "); start != code.npos) {
    start += 3;
    while (start < code.size() && (code[start] == u' ' || IsQuote(code[start]))) start++;
    // Up to the closing quote, or the next switch.
    const auto isEnd = [](char16_t c) { return IsQuote(c) || c == u'\\'; };
    const auto end = std::find_if(code.begin() + static_cast<ptrdiff_t>(start), code.end(), isEnd);
    symbol.Font = Trimmed(std::u16string(code.begin() + static_cast<ptrdiff_t>(start), end));
  }
  // Symbol fonts may have their characters at 0xF000 and up. 0xF0B7 becomes 0xB7, or 183, but only
  // when the font is registered as such a font; else the code stays as written.
  if (symbol.Code > 0xEFFF && FontManager) {
    const TRegFont* font = FontManager->FindRegFont(symbol.Font);
    if (font && font->Symbol) symbol.Code -= 0xF000;
  }
  return symbol;
}

std::u16string BuildSymbolField(int charCode, std::u16string_view font) {
  // The font is written without escapes because ParseSymbolField undoes none: it ends the name at
  // the first quote or backslash.
  std::u16string code = u"SYMBOL " + Digits(charCode) + u" \\f \"" + std::u16string(font) + u"\"";
  if (charCode >= 128) code += u" \\u";
  return code;
}

TStyleRefField ParseStyleRefField(const TStyleList& styles, std::u16string_view code) {
  TStyleRefField reference;
  for (TArguments args(code); args.Next();) {
    const std::u16string& text = args.Text();
    if (args.Switch() == u'l') {
      reference.FromBottom = true;
    } else if (args.Switch() == u'n' || args.Switch() == u'r' || args.Switch() == u's') {
      reference.InsertNumber = true;
    } else if (args.Switch() == u'*') {
      // Passes over the format word, which could otherwise be taken for the style's name.
      args.Next();
    } else if (!text.starts_with(u'\\') && reference.StyleName.empty()) {
      reference.StyleName = text.substr(0, text.find(u','));
    }
  }
  const std::u16string& name = reference.StyleName;
  const bool level = name.size() == 1 && name[0] >= u'1' && name[0] <= u'9';  // of the headings
  // A single digit from 1 to 9 means a heading: "2" looks for siHeading1 + 1. Any other name goes
  // through FindStyle.
  reference.StyleIndex = level ? styles.IndexOfId(siHeading1 + name[0] - u'1') : styles.FindStyle(name);
  const TStyle* style = reference.StyleIndex >= 0 ? styles[reference.StyleIndex] : nullptr;
  // Has to come before StyleName is set below: name refers to that same string and would change
  // with it.
  reference.CharStyle = GetCharStyleNumber(style ? style->StoredName : name);
  if (style) reference.StyleName = style->DisplayName;
  return reference;
}

TBookmarkRefField ParseBookmarkRefField(std::u16string_view code) {
  TBookmarkRefField reference;
  for (TArguments args(code); args.Next();) {
    switch (args.Switch()) {
      case u'h':
        reference.Hyperlink = true;
        break;
      case u'p':
        reference.RelativePosition = true;
        break;
      case u'f':
        reference.NoteMarkFormat = true;
        break;
      case u'*':
        args.Next();
        break;
      default:
        // The first plain argument is the bookmark. Unknown switches get here as well and are kept
        // out by their backslash.
        if (!args.Text().starts_with(u'\\') && reference.Bookmark.empty()) reference.Bookmark = args.Text();
    }
  }
  return reference;
}

int GetFieldNumberFormat(std::u16string_view code, int defaultFormat) {
  // The result may be InDashes, which TPageNumberFormat doesn't have; NumberToText knows it.
  const int format = FindFormatWord(code, pnArabic, InDashes);
  return format < 0 ? defaultFormat : format;
}

TFieldCase GetFieldCase(std::u16string_view code) {
  const int word = FindFormatWord(code, FirstCase, LastCase);
  // "FirstCap" is at 8, and 8 - 6 + 1 gives 3, which is fcFirstCap.
  return word < 0 ? fcNone : TFieldCase(word - FirstCase + fcUpper);
}

std::u16string GetFieldDatePicture(std::u16string_view code) {
  std::u16string picture;
  for (TArguments args(code); args.Next();) {
    // The last picture counts, unlike the words behind "\*", where the first does.
    if (args.Switch() == u'@') picture = args.Value();
  }
  return picture;
}

std::u16string NumberToText(int number, int format) {
  // Comes before the test for numbers below 1, so 0 gets its dashes too.
  if (format == InDashes) return u"- " + Digits(number) + u" -";
  if (number < 1) return Digits(number);  // has neither letters nor Roman digits
  switch (format) {
    case pnLowerLetters:
      return Utf8ToWide(LowerCaseAsciiA(NumberToLetters(number)));
    case pnUpperLetters:
      return Utf8ToWide(NumberToLetters(number));
    case pnLowerRoman:
      return Utf8ToWide(LowerCaseAsciiA(IntToRoman(number)));
    case pnUpperRoman:
      return Utf8ToWide(IntToRoman(number));
    default:
      return Digits(number);
  }
}

std::u16string NumberToTextByStyle(int number, int style) {
  switch (style) {
    case nsArabic:
      return NumberToText(number, pnArabic);
    case nsUpperRoman:
      return NumberToText(number, pnUpperRoman);
    case nsLowerRoman:
      return NumberToText(number, pnLowerRoman);
    case nsUpperLetters:
      return NumberToText(number, pnUpperLetters);
    case nsLowerLetters:
      return NumberToText(number, pnLowerLetters);
  }
  static constexpr char16_t symbols[] = u"*\u2020\u2021\u00A7";
  if (number < 1 || number > 400) return Digits(number);  // nobody counts a hundred daggers
  // The four symbols take turns and grow by one each round: 1 gives one asterisk, 4 one section
  // sign, 5 gives (5 + 3) / 4 = 2 asterisks, and 400 a hundred section signs.
  return std::u16string(static_cast<size_t>(number + 3) / 4, symbols[(number - 1) % 4]);
}

std::u16string ApplyFieldCase(std::u16string_view text, TFieldCase fieldCase) {
  if (fieldCase == fcNone) return std::u16string(text);
  if (fieldCase == fcUpper) return UpperCaseW(text);
  // Every case from here on starts in lower case, so capitals inside words are lost: "BAIL
  // Commercial" becomes "Bail commercial" with fcFirstCap.
  std::u16string result = LowerCaseW(text);
  if (fieldCase == fcFirstCap && !result.empty()) result[0] = UpCaseCharW(result[0]);
  if (fieldCase == fcCaps) {
    for (size_t i = result.size(); i-- > 0;) {
      // A word begins behind anything that is neither letter nor digit: "l'eau 2b" becomes "L'Eau
      // 2b".
      if (i == 0 || !IsCharAlphaNumericW(result[i - 1])) result[i] = UpCaseCharW(result[i]);
    }
  }
  return result;
}

std::u16string DateSwitch(std::u16string_view format) { return u"\\@ " + QuotedArg(MakeDatePicture(format)); }

std::u16string CaseSwitch(TFieldCase fieldCase) {
  // Indexed by the enum, so the order must be that of TFieldCase. The words are those of
  // FormatWords, by which GetFieldCase reads them back.
  static constexpr const char16_t* switches[] = {u"", u"\\* Upper", u"\\* Lower", u"\\* FirstCap", u"\\* Caps"};
  return switches[fieldCase];
}
