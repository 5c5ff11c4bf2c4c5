/*
 * Turns the site's text about its versions into a TUpdate. The sections are read from the oldest
 * on and skipped up to the first that is newer than this program; from there each goes in front of
 * the text gathered so far, so that Changes reads newest first and Version ends as the last one
 * read.
 */
#include "shell/updates/UpdateDescription.h"

#include <chrono>

#include "foundation/core/System.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/settings/Settings.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

namespace {

// 20261231 gives the year 2026, the month 202612 % 100 = 12 and the day 31. A number that is no
// real date, such as 20260230, gives 0.
TDateTime DateFromNumber(int number) {
  const int year = number / 10000, month = number / 100 % 100, day = number % 100;
  if (year < 1900 || year > 9999 || !(std::chrono::year(year) / month / day).ok()) return 0;
  return SystemTimeToDateTime({static_cast<WORD>(year), static_cast<WORD>(month), 0, static_cast<WORD>(day)});
}

}  // namespace

TUpdate ReadUpdateDescription(std::string_view text) {
  constexpr int mostVersions = 10000;
  TSettingsStorage file;
  file.Parse(text);
  file.OpenSection("General");
  const int count = file.ReadIntRange("Update_Count", 0, 0, mostVersions);
  TUpdate update{.DetailsAddress = Utf8ToWide(file.ReadString("LatestDetails_URL")),
                 .InstallerPath = Utf8ToWide(file.ReadString("Update_URL")),
                 .InstallerHash = file.ReadString("Update_SHA256")};
  const std::u16string allDetails = Utf8ToWide(file.ReadString("Details_URL"));
  for (int i = 1; i <= count; i++) {
    file.OpenSection("Update_" + std::to_string(i));
    const std::string version = file.ReadString("Version", GetVersionText());
    // After the first newer version nothing is compared any more: the order of the sections
    // counts.
    if (update.Version.empty() && VersionToNumber(version) <= CurrentVersion) continue;
    // The page of the latest version is kept only when it is the single newer one.
    if (!update.Version.empty()) update.DetailsAddress = allDetails;
    update.Version = Utf8ToWide(version);
    update.Changes.insert(0, u"Version " + update.Version + u" (sortie le " +
                                 ShortDateText(DateFromNumber(file.ReadInt("Release_Date"))) + u")\r\n-------\r\n" +
                                 file.ReadText("Details") + u"\r\n\r\n");
  }
  const std::u16string& details = update.DetailsAddress;
  if (!details.starts_with(u"https://") && !details.starts_with(u"http://")) update.DetailsAddress.clear();
  return update;
}
