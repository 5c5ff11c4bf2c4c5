// "Installer sur lecteur amovible", and from there "Installer sur PC".
#pragma once

#include <functional>
#include <string>
#include <vector>

// The drives to choose from, by their roots: those that can be taken away, or the others.
extern std::function<std::vector<std::u16string>(bool removable)> ListInstallDrives;

void AddInstallCommands();
