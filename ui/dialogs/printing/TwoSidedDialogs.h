// Printing on both sides: the wizard that learns how a printer handles its paper, and the prompts of a job by hand.
#pragma once

#include "document/printing/DuplexInfo.h"

bool EditTwoSideOptions(TPrinterDuplexInfo& info, std::u16string_view printer);  // unchanged when cancelled
bool AskTwoSidePass(std::u16string_view printer, int sheets, bool secondPass, const TPrinterDuplexInfo& info);
