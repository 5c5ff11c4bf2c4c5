// The look of the two addresses of an envelope. The settings keep it as a small document with their styles.
#pragma once

#include "foundation/managers/Styles.h"

class TDoc;
struct TEnvelope;

// It holds both styles: the program's own when the settings have none that can be read.
TStyleList LoadEnvelopeStyles();
void StoreEnvelopeStyles(const TStyleList& sheet);

// The document is one just made, to be shown or printed.
void MakeLoneEnvelope(TDoc& doc, const TEnvelope& envelope, const TStyleList& sheet);
