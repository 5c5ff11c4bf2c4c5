// What the dialog of horizontal rules shares with their commands.
#pragma once

#include "document/model/Shapes.h"

TShapeProps GetDefaultRuleProps();  // as the user wants new ones
