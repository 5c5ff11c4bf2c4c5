/*
 * Input counts as taken while a TInputTaken lives or a window of this thread holds the mouse.
 */
#include "ui/framework/core/OpenPopups.h"

#include "platform/User.h"

namespace {
int takers = 0;
}

bool IsInputTaken() { return takers > 0 || GetCapture(); }

TInputTaken::TInputTaken() { takers++; }
TInputTaken::~TInputTaken() { takers--; }
