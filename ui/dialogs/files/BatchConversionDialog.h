// The dialog that converts many documents at once.
#pragma once

void AddBatchConversionCommand();
