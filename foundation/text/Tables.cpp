// Small tables: characters and numbers that commands and dialogs offer.
#include "foundation/text/Tables.h"

const std::u16string_view SpecialInsertChars =
    u"\x0D\x0B\x0C\x09©®™\u00A0\u2011\u00AD…—–'‘’“”«»„“\x0F§¶\u2003\u2002\u2005";

namespace {

constexpr int FontSizeTable[] = {16, 18, 20, 22, 24, 28, 32, 36, 40, 44, 48, 52, 56, 72, 96, 144};
constexpr int ZoomStepTable[] = {500, 250, 200, 150, 100, 75, 50, 25, 10};

}  // namespace

const std::span<const int> DefaultFontSizes = FontSizeTable;
const std::span<const int> ZoomSteps = ZoomStepTable;
