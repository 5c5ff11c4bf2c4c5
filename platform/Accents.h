#pragma once

// One character for a letter and the accent behind it; 0 where there is none.
char16_t JoinAccent(char16_t letter, char16_t accent);
