// What is looked for in a text, compiled from what the user typed. "^" and a letter stand for special characters
// (SearchCodes). With wildcards, also:
//
//   ?  any character      [a-z]  one of these     x@      x once or more     <  >   start and end of a word
//   *  any characters     [!a]   none of these    x{2,5}  so many times      (...)  \1 to \9 in the replacement
//
// It matches the plain text of paragraphs (TSpecialChar), one behind the other, and knows nothing else of a document.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "foundation/core/Errors.h"

enum TFindFlag : uint8_t {  // FindReplace.FindTextFlags
  ffWholeWord = 1,
  ffExactMatch = 2,  // else case doesn't count; the shape of apostrophes, blanks and hyphens does only without words
  ffWildcards = 4,
};

// Tells the user what is wrong with what was typed.
struct TPatternError : Exception {
  using Exception::Exception;
};

struct TMatch {
  size_t From = 0, To = 0;
  std::array<std::pair<size_t, size_t>, 9> Groups{};
};

// The text, and what can't be read from it.
struct TSearchedText {
  std::u16string Text;
  std::map<size_t, char32_t> Signs;  // what letters of symbol fonts show; 0 for what is no character
  size_t End = SIZE_MAX;             // no match goes beyond it
  std::vector<bool> Allowed;         // which characters have the format that is looked for; empty: all
  // Where the footnote reference ('f'), endnote reference ('e') or field ('d') that begins there ends; 0 for none.
  std::function<size_t(char code, size_t at)> ObjectEnd = [](char, size_t) { return size_t{0}; };
};

class TPattern {
 public:
  // May raise a TPatternError. An empty one matches a run of allowed characters.
  TPattern(std::u16string_view text, int flags);

  // The first that begins between these places.
  std::optional<TMatch> Find(const TSearchedText& text, size_t from, size_t to = SIZE_MAX) const;

 private:
  struct TAtom {
    enum TKind : uint8_t { Char, Set, Class, WordStart, WordEnd, GroupStart, GroupEnd } Kind;
    char16_t Code = 0;      // the character, the letter of the class, or the number of the group
    std::u16string Ranges;  // of a set: first and last of each
    bool Negated = false;
    size_t Min = 1, Max = 1;
    bool Lazy = false;
  };
  using TFailures = std::unordered_set<uint64_t>;  // atoms and places that were tried

  void AddCode(char16_t letter);
  void AddWildcard(std::u16string_view text, size_t& at, std::vector<char16_t>& openGroups);
  TAtom ParseSet(std::u16string_view text, size_t& at) const;
  void ParseCount(std::u16string_view text, size_t& at);
  char16_t Fold(char16_t c) const;
  size_t Step(const TAtom& atom, const TSearchedText& text, size_t at) const;  // behind one more; 0 when there is none
  bool MatchFrom(size_t atom, const TSearchedText& text, size_t at, TMatch& match, TFailures& failures) const;

  std::vector<TAtom> atoms_;
  int flags_;
  bool holdsWord_ = false;
  int groups_ = 0;
};

// In a text to type: here the clipboard is pasted ("^c").
constexpr char16_t ClipboardPlace = 1;

// What comes in the place of a match: text to type, and then a part of what was found, from "^&" or a group. The last
// one has only text. A code that can't stand there raises a TPatternError.
struct TReplacementPart {
  std::u16string Typed;
  size_t From = 0, To = 0;
};
std::vector<TReplacementPart> ReadReplacement(std::u16string_view replacement, int flags, const TMatch& match);
// The whole of it. sources: for each character the one of the text, npos where it was typed.
std::u16string ExpandReplacement(const std::vector<TReplacementPart>& parts, std::u16string_view text,
                                 std::vector<size_t>& sources);
bool PastesClipboard(std::u16string_view replacement, int flags);
bool IsReplacementCode(char16_t letter);
