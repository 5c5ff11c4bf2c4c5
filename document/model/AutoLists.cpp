/*
 * Copies, completes and compares the levels of list definitions, describes their number texts, and
 * reads a typed number as a choice of list styles. Comparing and the bullet test go by
 * CountedLevels, so whatever levels 1 to 8 of a single-level list hold has no effect there. Plain
 * copies share their picture bullets; AssignWithPictures replaces the shared ones by copies. In
 * number texts the units 0 to 8 are codes of levels, not characters, and both CompleteLevels and
 * ParseTypedListNumber write them.
 */
#include "document/model/AutoLists.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/Pictures.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"

void TAutoList::AssignLevels(const TAutoList& other) {
  SingleLevel = other.SingleLevel;
  Levels = other.Levels;
}

void TAutoList::AssignWithPictures(const TAutoList& other, TDocModel& doc) {
  AssignLevels(other);
  // AssignLevels has just shared the pictures of the other list, so each is replaced by its copy.
  // Levels that do not count go on sharing theirs.
  for (int i = 0; i < CountedLevels(); i++) {
    auto& picture = Levels[static_cast<size_t>(i)].PictureBullet;
    if (picture) picture = CopyShape(*picture, doc);
  }
}

void TAutoList::CompleteLevels(int described) {
  if (described == 1) SingleLevel = true;
  if (described == 0 || SingleLevel) return;
  // Each level starts as a copy of the one before, which may itself have been made here, so
  // indents add up: 720 is followed by 1440 and 2160.
  for (int i = described; i < LevelCount; i++) {
    TListLevel& level = Levels[static_cast<size_t>(i)] = Levels[static_cast<size_t>(i) - 1];
    level.ParFormat.Set(ppLeftIndent, std::max(0, level.ParFormat[ppLeftIndent]) + 720);
    const auto own = static_cast<char16_t>(i), above = static_cast<char16_t>(i - 1);
    // With described at 2 and a text of 0, a point and 1, level 2 finds two codes and replaces 1
    // by 1, a point and 2, which shows all three numbers. A text with one code, such as 0 and a
    // bracket, only has it exchanged for its own.
    const bool showsOthers = std::ranges::count_if(level.NumberText, [](char16_t c) { return c < LevelCount; }) > 1;
    const size_t place = level.NumberText.find(above);
    if (place != std::u16string::npos)
      level.NumberText.replace(place, 1, showsOthers ? std::u16string{above, u'.', own} : std::u16string{own});
  }
}

bool TAutoList::Equals(const TAutoList& other, TCompare compare) const {
  if (SingleLevel != other.SingleLevel) return false;
  for (int i = 0; i < CountedLevels(); i++) {
    const TListLevel& a = Levels[static_cast<size_t>(i)];
    const TListLevel& b = other.Levels[static_cast<size_t>(i)];
    if (a.NumberStyle != b.NumberStyle) return false;
    if (compare == SameStart && a.Start != b.Start) return false;
    if (a.CharFormat != b.CharFormat || a.ParFormat != b.ParFormat || a.Alignment != b.Alignment ||
        a.Follow != b.Follow || a.NoRestart != b.NoRestart || a.RestartAfter != b.RestartAfter || a.Legal != b.Legal ||
        a.NumberText != b.NumberText) {
      return false;
    }
    // The same picture object needs no look at its data; otherwise two pictures are equal when
    // their graphics hold the same data, so copies made by AssignWithPictures can still match.
    if (a.PictureBullet == b.PictureBullet) continue;
    if (!a.PictureBullet || !b.PictureBullet) return false;
    if (!a.PictureBullet->Graphic->SameData(*b.PictureBullet->Graphic)) return false;
  }
  return true;
}

const TListLevel& TAutoList::Level(int level) const {
  return Levels[SingleLevel ? 0 : static_cast<size_t>(std::clamp(level, 0, LevelCount - 1))];
}

TListKind TAutoList::GetListKind() const {
  if (!SingleLevel) return lkMultilevel;
  return IsBulletLevel(0) ? lkBullets : lkNumbers;
}

bool TAutoList::IsAllBullets() const {
  return std::all_of(Levels.begin(), Levels.begin() + CountedLevels(),
                     [](const TListLevel& level) { return IsBulletStyle(level.NumberStyle); });
}

std::string LevelNumbersFromText(std::u16string_view numberText) {
  std::string places;
  for (char16_t level = 0; level < TAutoList::LevelCount; level++) {
    // The places come in the order of the levels, not of the text, and only the first place of a
    // level counts. For 0, a point, 1 and a bracket the result is the bytes 1 and 3.
    const size_t place = numberText.find(level);
    if (place != numberText.npos) places += static_cast<char>(place + 1);
  }
  return places;
}

TTypedListNumber ParseTypedListNumber(std::u16string_view text) {
  TTypedListNumber result;
  if (text.size() < 2 || (text.back() != u')' && text.back() != u'.')) return result;
  const bool open = text[0] == u'(';
  // An opening bracket needs a closing one, so "(1." is refused, while "1)" may do without the
  // opening one.
  if (open && text.back() != u')') return result;
  // The opening bracket counts as 1 in the arithmetic: "(iv)" has four units, and two from place 1
  // on are the number. "()" leaves nothing.
  const std::u16string_view number = text.substr(open, text.size() - 1 - open);
  if (number.empty()) return result;

  const auto propose = [&](int32_t style, int32_t start) { result.Proposals.push_back({style, start}); };
  const bool digits = std::all_of(number.begin(), number.end(), [](char16_t c) { return c >= u'0' && c <= u'9'; });
  if (digits) {
    // Nine digits at most, so the number fits in 32 bits.
    if (number.size() > 9) return result;
    const int start = StrToIntDefW(number, 0);
    // "05" can only be a number with a leading zero, "5" only a plain one; "12" may be either, and
    // the plain style is proposed first.
    const bool padded = number.size() == 2 && number[0] == u'0';
    if (!padded) propose(nsArabic, start);
    if (padded || number.size() > 1) propose(nsLeadingZero, start);
  } else {
    const std::string letters = WideToUtf8(number);
    const std::string upper = UpperCaseAsciiA(letters);
    const bool lower = letters == LowerCaseAsciiA(letters);
    // Roman comes before letters: "i)" proposes roman 1, then letter 9. Mixed case counts as
    // upper.
    if (const int start = RomanToInt(upper, 0); start > 0) propose(lower ? nsLowerRoman : nsUpperRoman, start);
    const bool repeated = std::all_of(letters.begin(), letters.end(), [&](char c) { return c == letters[0]; });
    // Behind Z the letters are doubled, so "cc" is 3 + 26 = 29; different letters are no such
    // number.
    if (repeated && upper[0] >= 'A' && upper[0] <= 'Z') {
      propose(lower ? nsLowerLetters : nsUpperLetters,
              upper[0] - 'A' + 1 + 26 * (static_cast<int>(letters.size()) - 1));
    }
  }
  if (result.Proposals.empty()) return result;
  // The zero unit is the code of the first level. It is added as a character, since a string
  // literal would end at it.
  result.NumberText = std::u16string(text.substr(0, open)) + u'\0' + text.back();
  return result;
}
