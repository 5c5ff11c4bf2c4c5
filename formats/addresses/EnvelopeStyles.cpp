/*
 * Turns the look of envelope addresses into RTF text for a setting and back. Loading reads the
 * text into an unseen document and takes its styles; storing makes a document with one envelope
 * and writes that. When either style is missing, the built-in resource replaces the setting
 * itself, not just the answer.
 */
#include "formats/addresses/EnvelopeStyles.h"

#include "document/model/StateFlags.h"
#include "editing/pages/Envelopes.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "foundation/settings/ToolOptions.h"
#include "platform/Resources.h"

namespace {

TStyleList ReadStyles(std::string_view rtf) {
  TDoc doc;
  doc.StateFlags.set(sfOffscreen).set(sfQuietLoad);
  // Empty or unreadable text gives an empty list, in which neither style is found.
  return !rtf.empty() && doc.LoadBytes(rtf) ? doc.Styles : TStyleList();
}

}  // namespace

TStyleList LoadEnvelopeStyles() {
  const TStyleList own = ReadStyles(EnvelopeOptions.AddrFont);
  if (own.IndexOfId(siEnvelopeAddress) >= 0 && own.IndexOfId(siEnvelopeReturn) >= 0) return own;
  EnvelopeOptions.AddrFont = FindResource("DOCTEMPLATE", "ENVADDRFNT");
  return ReadStyles(EnvelopeOptions.AddrFont);
}

void MakeLoneEnvelope(TDoc& doc, const TEnvelope& envelope, const TStyleList& sheet) {
  doc.StateFlags.set(sfOffscreen).set(sfEndWithParMark);
  doc.LoadBytes("{\\rtf1 }");
  MakeEnvelope(doc, envelope, sheet, true);
}

// A fragment is written with the styles that it uses, so it is an envelope. A setting has one line.
void StoreEnvelopeStyles(const TStyleList& sheet) {
  TDoc doc;
  MakeLoneEnvelope(doc, {u"A", u"B"}, sheet);
  EnvelopeOptions.AddrFont = doc.WriteBytes(dfRTF);
  std::erase_if(EnvelopeOptions.AddrFont, [](char c) { return c == '\r' || c == '\n'; });
}
