// Horizontal rules.
#pragma once

#include "document/model/Shapes.h"

TShapeProps GetDefaultRuleProps();  // as the user wants new ones
