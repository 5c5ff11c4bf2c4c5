// The answers that the shell gives to the rooms below it: the foundation, the framework, the document windows and the
// readers of files each ask through an interface of their own.
#pragma once

void InstallShellHosts();
void RemoveShellHosts();
