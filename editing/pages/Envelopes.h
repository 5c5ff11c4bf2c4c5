// An envelope is a section of its own at the end of a document: a small page without margins or headers, on which two
// styles mark the addresses. Its size and their places are those of EnvelopeOptions.
#pragma once

#include <optional>
#include <string>

class TDocEditing;
class TDocModel;
class TStyleList;

struct TEnvelope {
  std::u16string Address, ReturnAddress;  // lines; the second one may be empty
};

// One step to undo. The look of the addresses comes from the sheet. With keepSingleSection an empty document becomes
// the envelope itself.
void MakeEnvelope(TDocEditing& doc, const TEnvelope& envelope, const TStyleList& sheet, bool keepSingleSection);

// What the section of that paragraph holds; nothing when it is no envelope.
std::optional<TEnvelope> ReadEnvelope(TDocModel& doc, int par);
