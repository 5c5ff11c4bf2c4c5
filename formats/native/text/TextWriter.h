// Writes a document, or a part of it, as plain text; and tells beforehand what that would lose.
#pragma once

#include <string>
#include <vector>

#include "formats/DocFiles.h"

std::string WriteText(TDocFiles& doc, const TDocSavingOptions& options);

// The characters that WriteText encodes, each line ended by "\n".
std::u16string GatherText(TDocFiles& doc, const TDocSavingOptions& options);
// The same for each range, or each row of cells; labels: with the numbers and bullets of lists.
std::vector<std::u16string> GatherTexts(TDocFiles& doc, const TCompoundFragment& ranges, bool labels);

std::string EncodeText(std::u16string_view text, TTextCodec codec);  // without a mark at the start
std::u16string DecodeText(std::string_view bytes, TTextCodec codec);
std::string_view ByteOrderMark(TTextCodec codec);
std::u16string FindMissingChars(std::u16string_view text, TTextCodec codec);  // each once

// --- What a format without formatting loses of a range (none: of the whole document)

bool WouldLoseFormatting(TDocFiles& doc, const std::optional<TCompoundFragment>& range);

struct TLostObjects {
  bool Pictures = false, Notes = false, Tables = false, Fields = false, Headers = false;
  bool Any() const { return Pictures || Notes || Tables || Fields || Headers; }
  std::vector<std::string> Names() const;  // for the user: "les notes"
};
TLostObjects FindLostObjects(TDocFiles& doc, const std::optional<TCompoundFragment>& range);
bool HoldsMoreThanText(TDocFiles& doc);  // formats or objects, anywhere
