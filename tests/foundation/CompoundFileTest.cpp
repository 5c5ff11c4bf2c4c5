/*
 * Writes compound files and property sets, reads them back and compares the contents. The input
 * comes from the writer itself, from a file laid out by hand, or from written bytes whose fields
 * are then overwritten in place. Noise supplies the stream contents and EntryAt finds the
 * directory entry to overwrite.
 */
#include "foundation/streams/CompoundFile.h"

#include <gtest/gtest.h>

#include <random>

#include "foundation/streams/ByteWriter.h"
#include "foundation/streams/Bytes.h"
#include "foundation/streams/PropertySet.h"

namespace {

// Seeded with the size, so equal sizes give equal bytes and a test can call it again for the
// expected value.
std::string Noise(size_t size) {
  std::minstd_rand random(static_cast<unsigned>(size));
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = static_cast<char>(random() >> 8);
  return bytes;
}

// Sector n starts at (n + 1) * 512, as the header takes the first 512 bytes. Valid for index 0 to
// 3, the entries in the first directory sector.
size_t EntryAt(const TByteWriter& file, size_t index) { return (TBytes{file.Data}.Long(0x30) + 1) * 512 + index * 128; }

TEST(CompoundFile, StreamsOfEverySizeComeBack) {
  // The largest one needs more sectors of the allocation table than the header can name.
  const std::string small = Noise(4095), limit = Noise(4096), large = Noise(8 << 20);
  const std::string bytes = WriteCompoundFile({{u"Large", large}, {u"Empty", ""}, {u"Small", small}, {u"L", limit}});
  const TCompoundFile file(bytes);
  EXPECT_TRUE(file.Contains(u"EMPTY"));
  EXPECT_FALSE(file.Contains(u"Other"));
  EXPECT_EQ(file.Read(u"Empty"), "");
  EXPECT_TRUE(file.Read(u"small") == small);
  EXPECT_TRUE(file.Read(u"L") == limit);
  EXPECT_TRUE(file.Read(u"Large") == large);
  EXPECT_EQ(file.Read(u"Large", 700), large.substr(0, 700));
}

TEST(CompoundFile, SectorsOf4096Bytes) {
  const std::string stream = Noise(5000);
  TByteWriter file(4096);
  file.Data.replace(0, 8, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
  file.SetWord(0x1E, 12);
  file.SetLong(0x30, 1);
  // Entry 3 points to 2 and entry 2 ends the chain, so sector 3 holds the first 4096 bytes and
  // sector 2 the other 904.
  file.Long(-3).Long(-2).Long(-2).Long(2).Align(4096);  // the stream begins in its last sector
  file.Zeros(76).Long(1).Align(128);
  file.Utf16(u"S").Align(64).Word(4).Word(2).Long(-1).Long(-1).Long(-1).Zeros(36).Long(3).Long(5000).Align(4096);
  file.Add(stream.substr(4096)).Align(4096).Add(stream.substr(0, 4096));
  EXPECT_TRUE(TCompoundFile(file.Data).Read(u"S") == stream);
}

TEST(CompoundFile, LoopsEndAndSizesAreNotBelieved) {
  TByteWriter file;
  // 5120 bytes fill exactly ten sectors, so reading must stop when the chain returns to the first,
  // whatever size is stated.
  file.Add(WriteCompoundFile({{u"A", Noise(5120)}}));
  file.SetLong(EntryAt(file, 1) + 68, 1);                             // its own left neighbour
  file.SetLong(EntryAt(file, 1) + 120, 0xFFFFFFF0);                   // its size
  file.SetLong((TBytes{file.Data}.Long(0x4C) + 1) * 512 + 9 * 4, 0);  // behind its last sector the first one
  EXPECT_TRUE(TCompoundFile(file.Data).Read(u"A") == Noise(5120));
  EXPECT_FALSE(TCompoundFile(file.Data.substr(0, 600)).Contains(u"A"));
}

TEST(CompoundFile, PropertySetsComeBackInCodePagesThatWeKnow) {
  const TPropertySet properties = {{2, u"Été à Пермь"}, {4, u""}, {14, 12}};
  TByteWriter stream;
  stream.Add(WritePropertySet(SummaryInformation, properties));
  EXPECT_EQ(ReadPropertySet(SummaryInformation, stream.Data), properties);
  EXPECT_TRUE(ReadPropertySet(DocumentSummaryInformation, stream.Data).empty());
  // E9 FD is 65001, the code page number of UTF-8, in little-endian order. With 437 in its place
  // the whole set is dropped, numbers included.
  stream.SetWord(stream.Data.find("\xE9\xFD"), 437);
  EXPECT_TRUE(ReadPropertySet(SummaryInformation, stream.Data).empty());
}

}  // namespace
