// What the site says of its versions, in "update_veltrano_fr.txt". Beside it lies its signature, with ".sig" added.
//
//   [General]    Update_Count, Update_URL (the installer's path on the site), Update_SHA256 (of the installer),
//                Details_URL, LatestDetails_URL
//   [Update_1]…  oldest first: Version, Release_Date (20261231), Details ("||" ends a line)
#pragma once

#include <string>
#include <string_view>

struct TUpdate {
  std::u16string Version;         // the latest; empty when this program is not older
  std::u16string Changes;         // of every newer version, the newest first
  std::u16string DetailsAddress;  // a web page, or empty
  std::u16string InstallerPath;
  std::string InstallerHash;
};

TUpdate ReadUpdateDescription(std::string_view text);
