// The proofing tools live as long as the program's settings. Starting them reads no dictionary.
#pragma once

void StartProofing();  // after the settings were loaded
void StopProofing();   // after the documents were closed: it writes the words that were typed into them
