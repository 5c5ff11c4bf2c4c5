// What was copied may be gathered from several places of a text, as chapters that were chosen together.
#pragma once

#include <cstdint>

// On the first paragraph of each piece but the first, where they were read. It joins the flags of TParFlag.
enum TPieceFlag : uint32_t { pfBeginsPiece = 0x200000 };
