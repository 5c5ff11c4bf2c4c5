// What is saved when the program dies by an error of its own.
#pragma once

// From now on every changed document then has a recovery copy.
void KeepDocumentsOfCrashes();
