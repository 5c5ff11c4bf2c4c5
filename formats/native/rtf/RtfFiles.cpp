// RTF as the bytes of a file: as it is, or enciphered under the document's password.
#include "formats/native/rtf/RtfWriter.h"
#include "foundation/files/Encryption.h"

std::string WriteRtf(TDocFiles& doc, const TDocSavingOptions& options) { return TRtfWriter(doc, options).Write(); }

std::string WriteEncryptedRtf(TDocFiles& doc, const TDocSavingOptions& options) {
  std::string body = WriteRtf(doc, options);
  TCipher cipher;
  const TEncryptionHeader header = TCipher::MakeHeader(DecryptString(doc.Password), false, cipher);
  cipher.EncryptBuffer(body.data(), body.size());
  TCipherKey check = cipher.CheckValue();
  cipher.EncryptBuffer(check.data(), check.size());
  body.insert(body.begin(), header.begin(), header.end());
  body.append(check.begin(), check.end());
  return body;
}
