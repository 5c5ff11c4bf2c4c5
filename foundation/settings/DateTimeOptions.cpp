/*
 * Keeps the date and time formats for each language, with the user's own versions and defaults,
 * and loads and saves them. The table for a language's kind has the dates first and the times from
 * DateCount on; Overrides runs parallel to it, and an empty text there means the usual format.
 * Languages without changes aren't saved, as GetLangInfo makes them anew when asked.
 */
#include "foundation/settings/DateTimeOptions.h"

#include <algorithm>
#include <set>

#include "foundation/containers/Strings.h"
#include "foundation/core/System.h"
#include "foundation/settings/SettingsTable.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "platform/Nls.h"

using namespace std::string_view_literals;

TDateTimeFormatInfo DateTimeFormats;

namespace {

// The first two formats are the user's own short and long date; other languages begin with the third.
int FirstFormat(int32_t lang) { return static_cast<LCID>(lang) == UserLocale ? 0 : 2; }

// The end is excluded: with a range from 2 to 10, both 1 and 10 give the fallback.
int Within(int index, int begin, int end, int otherwise) { return index >= begin && index < end ? index : otherwise; }

// Day, month and year as the language writes them: "29. Dezember 2026", "29 de diciembre de 2026".
std::u16string PictureOfDay(int32_t lang) {
  std::u16string picture = GetLocaleInfoW(static_cast<LCID>(lang), LOCALE_SLONGDATE);
  constexpr std::u16string_view weekday = u"dddd";
  const size_t at = picture.find(weekday);
  // A weekday in front goes with all that follows up to the first d, M or y outside quotes. From
  // "dddd 'den' d. MMMM yyyy" remains "d. MMMM yyyy"; without the check for quotes the d of "den"
  // would end the search.
  if (at == 0) {
    size_t next = weekday.size();
    for (bool quoted = false; next < picture.size() && (quoted || u"dMy"sv.find(picture[next]) == u""sv.npos); next++)
      quoted ^= picture[next] == u'\'';
    picture.erase(0, next);
  } else if (at != picture.npos && at + weekday.size() == picture.size()) {
    // A weekday at the end goes with the spaces and commas before it: "yyyy. MMMM d., dddd"
    // becomes "yyyy. MMMM d.". One in the middle stays.
    picture.erase(picture.find_last_not_of(u" ,", at - 1) + 1);
  }
  return picture;
}

}  // namespace

TLangDateTimeFormatInfo::TLangDateTimeFormatInfo(int32_t lang, std::vector<std::u16string> overrides, int dateFmt,
                                                 int timeFmt, int lastFormat)
    : Lang(lang), Overrides(std::move(overrides)) {
  const TDateFormats& formats = DateFormats(LangKind(lang));
  const auto total = static_cast<int>(formats.Formats.size());
  const int first = FirstFormat(lang);
  // Makes the list as long as the table, because GetFormat indexes it unchecked; short lists from
  // the settings are filled up with empty texts.
  Overrides.resize(formats.Formats.size());
  DefDateFmt = Within(dateFmt, first, formats.DateCount, first);
  DefTimeFmt = Within(timeFmt, formats.DateCount, total, formats.DateCount);
  // Falls back on DefDateFmt, which therefore has to be settled before.
  LastFormat = Within(lastFormat, first, total, DefDateFmt);
}

std::u16string TLangDateTimeFormatInfo::GetFormat(int index) const {
  const std::u16string& own = Overrides[static_cast<size_t>(index)];
  if (!own.empty()) return own;
  std::u16string format = DateFormats(LangKind(Lang)).Formats[static_cast<size_t>(index)];
  constexpr std::u16string_view day = u"dd MMMM yyyy";
  const size_t at = LangKind(Lang) == 0 ? format.find(day) : format.npos;
  // Puts the language's own order of day, month and year in place of the general one. If the
  // system gives no picture, the table's format stays.
  if (const std::u16string usual = at != format.npos ? PictureOfDay(Lang) : u""; !usual.empty())
    format.replace(at, day.size(), usual);
  return format;
}

std::vector<TLangDateTimeFormatInfo::TFormat> TLangDateTimeFormatInfo::GetFormatList(TWhich which,
                                                                                     bool dropDuplicates) const {
  const TDateFormats& formats = DateFormats(LangKind(Lang));
  const TDateTime now = Now();
  std::set<std::u16string> seen;
  std::vector<TFormat> list;
  for (int i = FirstFormat(Lang); i < static_cast<int>(formats.Formats.size()); ++i) {
    if (!(which & (i < formats.DateCount ? Dates : Times))) continue;
    std::u16string format = GetFormat(i);
    // Duplicates are judged by the text they give at this moment: "d/M" and "dd/MM" look alike on
    // 12 November but not on 1 March. The first one stays, and each entry keeps its index in the
    // table, which can differ from its place in the list.
    if (dropDuplicates && !seen.insert(FormatDateTimeW(format, static_cast<LCID>(Lang), now)).second) continue;
    list.push_back({std::move(format), i});
  }
  return list;
}

bool TLangDateTimeFormatInfo::IsCustomized() const {
  // Compares with a fresh entry for the same language. LastFormat is left out, and Save doesn't
  // write it either.
  const TLangDateTimeFormatInfo usual(Lang);
  return Overrides != usual.Overrides || DefDateFmt != usual.DefDateFmt || DefTimeFmt != usual.DefTimeFmt;
}

TLangDateTimeFormatInfo& TDateTimeFormatInfo::GetLangInfo(int32_t lang) {
  for (TLangDateTimeFormatInfo& info : Languages)
    if (info.Lang == lang) return info;
  return Languages.emplace_back(lang);
}

void TDateTimeFormatInfo::Load(TSettingsStorage& storage) {
  storage.OpenSection("DateTime");
  // The low byte of the flags is CaseMode, from 0 to 4, the next one AutoUpdate: 0x103 is case
  // mode 3 with updating on. The limit of 1000 bounds the loop if the stored count is absurd.
  const int flags = storage.ReadInt("Flags"), count = std::min(storage.ReadInt("Count"), 1000);
  CaseMode = (flags & 0xFF) <= 4 ? static_cast<uint8_t>(flags) : 0;
  AutoUpdate = (flags >> 8 & 0xFF) == 1;
  Languages.clear();
  for (int i = 0; i < count; ++i) {
    storage.OpenSection("DateTime\\" + std::to_string(i));
    const TStringList lines(storage.ReadText("Overrides"));
    std::vector<std::u16string> overrides;
    for (int line = 0; line < lines.Count(); ++line) overrides.push_back(lines[line]);
    // A missing default reads as -1, which is outside every range, so the constructor puts in the
    // language's first date or time format.
    Languages.emplace_back(storage.ReadInt("Lang"), std::move(overrides), storage.ReadInt("DefDateFmt", -1),
                           storage.ReadInt("DefTimeFmt", -1));
  }
}

void TDateTimeFormatInfo::Save(TSettingsStorage& file) const {
  file.OpenSection("DateTime");
  if (const int flags = CaseMode | AutoUpdate << 8) file.WriteInt("Flags", flags);
  const auto customized =
      std::count_if(Languages.begin(), Languages.end(), [](auto& info) { return info.IsCustomized(); });
  if (customized) file.WriteInt("Count", customized);
  int number = 0;
  for (const TLangDateTimeFormatInfo& info : Languages) {
    if (!info.IsCustomized()) continue;
    // The number counts written languages alone, so the sections run without gaps from 0 to Count
    // - 1, as Load expects them.
    file.OpenSection("DateTime\\" + std::to_string(number++));
    file.KeepTogether();
    file.WriteInt("Lang", info.Lang);
    file.WriteInt("DefDateFmt", info.DefDateFmt);
    file.WriteInt("DefTimeFmt", info.DefTimeFmt);
    std::u16string text;
    for (const std::u16string& own : info.Overrides) text += own + u"\r\n";
    // Empty lines between formats must stay, since a line's place is its index. With own formats
    // at 0 and 2 of five, three lines are written, the second one empty; the constructor adds the
    // last two again.
    text.resize(text.find_last_not_of(u"\r\n") + 1);
    if (!text.empty()) file.WriteText("Overrides", text);
  }
}
