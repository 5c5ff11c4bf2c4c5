#include "foundation/core/Host.h"

static THost silentHost;
static THost* currentHost = &silentHost;

THost& Host() { return *currentHost; }
void SetHost(THost* host) { currentHost = host != nullptr ? host : &silentHost; }
