/*
 * Checks the cipher, the password header, the hash and the string encryption against fixed results
 * and against each other. A writer makes a header from a password and encrypts; a reader built
 * from that header and a password decrypts, and both then compare check values.
 */
#include "foundation/files/Encryption.h"

#include <gtest/gtest.h>

#include <cstring>

#include "foundation/text/NumberText.h"

namespace {

// Copies as many bytes as the key holds without looking at the length of the text, which must
// therefore be long enough.
TCipherKey Key(std::string_view text) {
  TCipherKey key;
  std::memcpy(key.data(), text.data(), key.size());
  return key;
}

TEST(Encryption, KnownTextHoweverItIsSplit) {
  const TCipherKey key = Key("0123456789abcdef");
  // The cipher carries its state from call to call. Splits 0 and 8 also pass an empty buffer,
  // which must not disturb it.
  for (size_t split = 0; split <= 8; ++split) {
    TCipher cipher(key, key);
    std::string text = "ABCDEFGH";
    cipher.EncryptBuffer(text.data(), split);
    cipher.EncryptBuffer(text.data() + split, text.size() - split);
    EXPECT_EQ(BytesToHex(text), "41fad6eae4bc498c");
  }
}

TEST(Encryption, ADocumentOpensWithItsPasswordOnly) {
  const std::string plain = "Chère Zoé, ceci est un secret.";
  TCipher writer, other;
  const TEncryptionHeader header = TCipher::MakeHeader("été", false, writer);
  EXPECT_TRUE(HasEncryptionSignature({reinterpret_cast<const char*>(header.data()), header.size()}));
  // The same password gives another header each time, so a header cannot be compared to test a
  // password.
  EXPECT_NE(header, TCipher::MakeHeader("été", false, other));
  std::string text = plain;
  writer.EncryptBuffer(text.data(), text.size());
  for (const std::string_view password : {"été", "ete"}) {
    std::string read = text;
    TCipher reader = TCipher::ReadHeader(header, password);
    reader.DecryptBuffer(read.data(), read.size());
    EXPECT_EQ(read == plain, password == "été");
    // The writer has encrypted and the reader decrypted the same text by now; the check values
    // agree only for the right password.
    EXPECT_EQ(reader.CheckValue() == writer.CheckValue(), password == "été");
  }
}

// Files that people have depend on these for good.
TEST(Encryption, HashesNeverChange) {
  const auto hash = [](std::string_view text) {
    const TCipherKey value = HashBuffer(text.data(), text.size());
    return BytesToHex({reinterpret_cast<const char*>(value.data()), value.size()});
  };
  EXPECT_EQ(hash(""), "7b334b4226ed24f11ca320ec75edd8e7");
  EXPECT_EQ(hash("Veltrano"), "462b5cf3aaafffc01648bba8a44f2264");
}

TEST(Encryption, StringsInMemory) {
  const std::string hidden = EncryptString("mot de passe");
  EXPECT_NE(hidden, "mot de passe");
  EXPECT_EQ(hidden, EncryptString("mot de passe"));
  EXPECT_EQ(DecryptString(hidden), "mot de passe");
}

}  // namespace
