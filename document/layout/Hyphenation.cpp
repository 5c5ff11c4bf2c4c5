// The word at the end of a line: whether a part of it can stay there, behind which a hyphen is shown.
#include "document/layout/LineFormatter.h"
#include "document/model/Words.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

THyphenator* Hyphenator = nullptr;

namespace {

constexpr size_t MaxWordLength = 48;
constexpr int32_t English = 9, French = 12, Italian = 16;

bool IsApostrophe(char16_t code) { return code == u'\'' || code == 0x2019; }

// The ending of a genitive or of a dropped letter is no part of an English word: "father's", "runnin'".
void TrimEnglishEnding(std::u16string& word) {
  if (word.size() > 2 && IsApostrophe(word[word.size() - 2]) && (word.back() == u's' || word.back() == u'S')) {
    word.resize(word.size() - 2);
  } else if (word.size() > 1 && IsApostrophe(word.back())) {
    word.pop_back();
    if (word.back() == u'n' || word.back() == u'N') word += u'g';
  }
}

// Whether the text round a word could be an address or a path. To ask the document costs the length of the paragraph.
bool MayBeAddress(std::u16string_view text, size_t from, size_t to) {
  const auto blank = [&](size_t at) { return text[at] <= u' ' || BlankChars.Contains(text[at]); };
  while (from > 0 && !blank(from - 1)) from--;
  while (to < text.size() && !blank(to)) to++;
  return text.substr(from, to - from - 1).find_first_of(u"./\\:@") != text.npos;
}

}  // namespace

// The language of the character before an offset in this line.
int32_t TLineFormatter::LanguageBefore(int32_t offset) const {
  int32_t language = doc_.GetLineFormat(line_->StartFormat)[cpLanguage];
  int32_t at = line_->FirstChar;
  for (int32_t unit = line_->FirstUnit; unit < EndUnit;) {
    const bool text = units_[static_cast<size_t>(unit)] != 0;
    const TContentItem tag = text ? TContentItem() : par_.Content.ItemAt(unit);
    if (text || tag.Length() == 1) {
      if (++at >= offset) break;
    } else if (tag.Kind == cpLanguage) {
      language = static_cast<int32_t>(tag.Value);
    }
    unit += text ? 1 : TContent::TagUnits;
  }
  return language;
}

bool TLineFormatter::HasHyphenationPoint() const {
  int32_t before = NextChar() + 1 - word_.Pos.Offset;  // characters of the word, with this one
  for (const int32_t optional : optionalHyphens_) before -= optional < NextChar() ? 1 : 0;
  return std::find(breaks_.begin(), breaks_.end(), before) != breaks_.end() && LeavesZone();
}

// Nothing is hyphenated when the line is full enough without.
bool TLineFormatter::LeavesZone() const {
  const int32_t zone = doc_.Hyphenation.Zone;
  return zone <= 0 || zone < line_->Width - ToTwips(break_.X);
}

bool TLineFormatter::TooManyHyphenatedLines() const {
  const int32_t limit = doc_.Hyphenation.ConsecutiveLimit;
  int32_t hyphenated = 0;
  while (hyphenated < line_->Index && par_.Lines[line_->Index - 1 - hyphenated]->Has(lfHyphenEnd)) hyphenated++;
  return limit > 0 && hyphenated >= limit;
}

// Begins the last word again, with its hyphenation points. False when the line has to end as it is.
bool TLineFormatter::AutoHyphenate() {
  const bool tried = std::exchange(hyphenating_, false);
  const bool automatic = doc_.Hyphenation.Automatic && Hyphenator;
  if (tried || (!automatic && !queried_) || par_.Format[ppNoHyphenation] == 1 || TooManyHyphenatedLines()) return false;
  const int32_t lastBreak = line_->FirstChar + break_.Count;
  for (int32_t offset = NextChar();;) {
    hyphenating_ = StartWord(offset, lastBreak);
    noKerning_ = hyphenating_;
    if (hyphenating_ || queried_) return hyphenating_;
    // "(word)-" and the like: the word may stand in front of a separator.
    if (word_.Pos.Offset <= lastBreak || !IsWordSeparator(text_[static_cast<size_t>(word_.Pos.Offset) - 1]))
      return false;
    offset = word_.Pos.Offset;
    while (offset > lastBreak && IsWordSeparator(text_[static_cast<size_t>(offset) - 1])) offset--;
  }
}

bool TLineFormatter::StartWord(int32_t offset, int32_t lastBreak) {
  breaks_.clear();
  optionalHyphens_.clear();
  THyphenationQuery& query = doc_.HyphenationQuery;
  if (queried_) query.Found = false;

  const int32_t language = LanguageBefore(offset);
  const int32_t primary = language & 0x3FF;
  const auto ends = [&](char16_t code) {
    return code < 32 ? code != scOptionalHyphen
                     : IsWordSeparator(code) || (IsApostrophe(code) && (primary == French || primary == Italian));
  };
  int32_t from = offset, to = offset;
  constexpr int32_t longest = 2 * MaxWordLength;  // with its optional hyphens; each line of endless words asks again
  while (from > std::max(0, offset - longest) && !ends(text_[static_cast<size_t>(from) - 1])) from--;
  const int32_t reach = offset - from < longest ? std::min(par_.Length(), offset + longest) : offset;
  while (to < reach && !ends(text_[static_cast<size_t>(to)])) to++;
  word_ = {{par_.GetIndex(), from}, to - from};
  if (to - from < 2 || to - from >= longest || from >= offset || to <= lastBreak || language == NoProofing)
    return false;

  std::u16string word;
  for (int32_t i = from; i < to; i++) {
    if (text_[static_cast<size_t>(i)] == scOptionalHyphen) {
      if (i < offset && !queried_) return false;  // where to break it was said by hand
      optionalHyphens_.push_back(i);
    } else {
      word += text_[static_cast<size_t>(i)];
    }
  }
  if (MayBeAddress(text_, static_cast<size_t>(from), static_cast<size_t>(to)) &&
      GetUrlOrPathAt(doc_, word_.Pos).Length > 0) {
    return false;
  }
  if (queried_) {
    query.Word = word_;
    query.Found = to - from > 3 && offset - from >= 2 && LeavesZone();
  }
  if (primary == English) TrimEnglishEnding(word);
  if (Hyphenator && word.size() <= MaxWordLength && (doc_.Hyphenation.Capitals || !IsAllUpperW(word))) {
    breaks_ = Hyphenator->GetBreakPositions(language, word);
  }
  return !breaks_.empty() || (queried_ && query.Found);
}
