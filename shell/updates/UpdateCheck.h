// Asks the site for a newer version, shows what is new, and fetches the installer, which starts when the program has
// ended. Nothing is shown or run that the site's key hasn't signed.
#pragma once

bool IsUpdateCheckDue();   // once a month, when the user wants to be reminded
bool RunUpdateCheck();     // true when the program is to end now, for the installer
void AddUpdateCommands();  // with those that open the site

void DeleteDownloadedInstaller();  // at a later start
