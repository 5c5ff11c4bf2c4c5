// RTF as the bytes of a file: as it is, or enciphered under the document's password.
#include <algorithm>

#include "formats/native/rtf/RtfWriter.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Encryption.h"

static constexpr size_t BlockSize = 1 << 14;

std::string WriteRtf(TDocFiles& doc, const TDocSavingOptions& options) { return TRtfWriter(doc, options).Write(); }

std::string WriteEncryptedRtf(TDocFiles& doc, const TDocSavingOptions& options) {
  std::string body = WriteRtf(doc, options);
  TCipher cipher;
  const TEncryptionHeader header = TCipher::MakeHeader(DecryptString(doc.Password), false, cipher);
  for (size_t done = 0; done < body.size(); done += BlockSize) {
    cipher.EncryptBuffer(&body[done], std::min(BlockSize, body.size() - done));
    if (!options.ToMemory) ReportProgress(doc.Pars.Count());  // all are written
  }
  TCipherKey check = cipher.CheckValue();
  cipher.EncryptBuffer(check.data(), check.size());
  body.insert(body.begin(), header.begin(), header.end());
  body.append(check.begin(), check.end());
  return body;
}
