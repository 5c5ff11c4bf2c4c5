// The whole document: what the windows, commands and dialogs work with.
#pragma once

#include "formats/DocFiles.h"

class TDoc final : public TDocFiles {};
