/*
 * Checks the value list, the index-based sort, the byte buffer, the character set and the string
 * list by building small values and comparing whole results. Lines turns a string list into one
 * text with slashes, so that a single comparison covers order and content. The tests share no
 * containers, so they can run in any order.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "foundation/containers/CharSet.h"
#include "foundation/containers/List.h"
#include "foundation/containers/Memory.h"
#include "foundation/containers/Strings.h"
#include "foundation/streams/Streams.h"

namespace {

// The slash goes between strings, so an empty list and a list of one empty string both give "".
// Where that matters, the count has to be checked as well.
std::string Lines(const TStrings& strings) {
  std::string text;
  for (int i = 0; i < strings.GetCount(); ++i) text += (i ? "/" : "") + strings.Get(i);
  return text;
}

TEST(List, FindsTheLastAddedFirst) {
  TList<int> list{5, 7, 5, 9};
  EXPECT_EQ(2, list.IndexOf(5));
  // Remove takes out the value that IndexOf finds, the 5 at index 2, and leaves the one at index
  // 0.
  list.Remove(5);
  EXPECT_EQ((TList<int>{5, 7, 9}), list);
  EXPECT_EQ(-1, list.IndexOf(4));
  // The list is its own source here, so its old content must survive the opening of the gap: 5,
  // then 5 7 9, then 7 9.
  list.InsertList(1, list);
  EXPECT_EQ((TList<int>{5, 5, 7, 9, 7, 9}), list);
}

// Two arrays sorted together, with many equal keys.
TEST(List, IndexQuickSortKeepsPairsTogether) {
  std::mt19937 random(1);
  // A count of 0 makes the range 0 to -1, which must pass as empty. With 5000 entries and 50
  // possible keys, long runs of equal keys are certain.
  for (const int count : {0, 1, 2, 3, 100, 5000}) {
    std::vector<int> keys(static_cast<size_t>(count)), values(keys.size());
    // Each value is the negative of its key, so a pair that was torn apart shows up afterwards.
    for (size_t i = 0; i < keys.size(); ++i) values[i] = -(keys[i] = static_cast<int>(random() % 50));
    // The sort sees indexes alone and leaves comparing and swapping to the caller. The keys lie
    // between 0 and 49, so their difference cannot overflow.
    IndexQuickSort(
        0, count - 1, [&](int i, int j) { return keys[static_cast<size_t>(i)] - keys[static_cast<size_t>(j)]; },
        [&](int i, int j) {
          std::swap(keys[static_cast<size_t>(i)], keys[static_cast<size_t>(j)]);
          std::swap(values[static_cast<size_t>(i)], values[static_cast<size_t>(j)]);
        });
    EXPECT_TRUE(std::is_sorted(keys.begin(), keys.end()));
    for (size_t i = 0; i < keys.size(); ++i) ASSERT_EQ(keys[i], -values[i]);
  }
}

TEST(Memory, HoldsValuesLittleEndianAtAnyPosition) {
  TMemory memory;
  memory.AppendByte(1);
  memory.AppendWord(0x1234);
  memory.AppendDWord(0x89ABCDEF);
  EXPECT_EQ(std::string("\x01\x34\x12\xEF\xCD\xAB\x89"), memory.AsString());
  // One byte and one word come first, so this value starts at 3, which is not a multiple of four.
  EXPECT_EQ(0x89ABCDEF, memory.Read<uint32_t>(3));
  // The source points into the buffer that grows, so the bytes must not be lost if it moves. The
  // buffer then starts 34 12 01 34 12, and deleting one byte at 2 removes the 01.
  memory.InsertBytes(memory.Data() + 1, 0, 2);  // out of itself
  memory.DeleteBytes(2, 1);
  EXPECT_EQ(std::string("\x34\x12\x34\x12\xEF\xCD\xAB\x89"), memory.AsString());
}

TEST(CharSet, HoldsWhatWasAdded) {
  TCharSetW set(u"aez\xFFFF");
  for (const char16_t code : std::u16string_view(u"aez\xFFFF")) EXPECT_TRUE(set.Contains(code));
  // These are close neighbours of members: b follows a, and FFFE comes just before FFFF, the
  // highest code a set can hold.
  for (const char16_t code : std::u16string_view(u"b\xFFFE@")) EXPECT_FALSE(set.Contains(code));
}

TEST(Strings, TextIsCutAtEveryKindOfLineBreak) {
  const struct {
    const char *Text, *Lines;
    int Count;
  } cases[] = {
      {"a\r\nb\n\rc\r\rd", "a/b/c//d", 5}, {"a\r\n", "a", 1}, {"", "", 0}, {"\n", "", 1}, {"a\n\nb", "a//b", 3}};
  // CR LF and LF CR each count as one break, CR CR as two. A break at the very end starts no
  // further line, so "\n" is one empty line.
  for (const auto& [text, lines, count] : cases) {
    const TStringList list{std::string_view(text)};
    EXPECT_EQ(lines, Lines(list)) << text;
    EXPECT_EQ(count, list.Count()) << text;
  }
  EXPECT_EQ("a\r\nb", TStringList("a\nb\n").GetText());
}

TEST(Strings, SearchIgnoresCaseUnlessToldOtherwise) {
  TStringList list("maison\nÉTÉ\nété");
  EXPECT_EQ(1, list.IndexOf("été"));
  EXPECT_EQ(0, list.IndexOfPrefixW(u"Mai"));
  EXPECT_EQ(-1, list.IndexOfPrefixW(u"maisonnette"));
  list.CaseSensitive = true;
  EXPECT_EQ(2, list.IndexOf("été"));
}

TEST(Strings, SortedListStaysInOrderWithItsObjects) {
  TStringList list("élan\nzèbre\nabeille");
  // The objects are 1 for élan, 2 for zèbre and 3 for abeille, so they tell later which string
  // they travelled with.
  for (int i = 0; i < 3; ++i) list.PutObject(i, i + 1);
  list.SetSorted(true);
  EXPECT_EQ("abeille/élan/zèbre", Lines(list));
  EXPECT_EQ(1, list.AddObject("Élan", 9)) << "before equal strings";
  EXPECT_EQ(1, list.IndexOf("ÉLAN"));
  EXPECT_EQ(1, list.GetObject(2));
  EXPECT_EQ(3, list.IndexOfObject(2));
}

TEST(Strings, MoveTakesTheObjectAlong) {
  TStringList list("a\nb\nc\nd");
  list.PutObject(0, 7);
  // The target is counted before the string is taken out: a goes in front of d, which leaves it at
  // index 2.
  list.Move(0, 3);
  EXPECT_EQ("b/c/a/d", Lines(list));
  EXPECT_EQ(7, list.GetObject(2));
}

TEST(Strings, FrontCodingIsExpanded) {
  // A leading control character says how many letters to take from the same column of the line
  // above: its code less 13. So \x13 takes 6, "maison", and \x10 takes 3, "nom".
  TStringList words("maison\tnom\n\x13s\t\x10s\nsouris");
  words.ExpandFrontCoding();
  EXPECT_EQ("maison\tnom/maisons\tnoms/souris", Lines(words));
  // The literals are split because d and e are hexadecimal digits and would otherwise become part
  // of the escape.
  TStringList lists(
      "abc,\x0F"
      "d\n\x0F"
      "e,,x");
  lists.ExpandFrontCodingInCommaLists();
  EXPECT_EQ("abc,abd/abe,,x", Lines(lists));
}

TEST(Strings, FilesAreReadInTheirEncodingAndWrittenAsUtf8) {
  TStringList list;
  list.LoadFromBytes("\xEF\xBB\xBF\xC3\xA9");
  EXPECT_EQ("é", list.Get(0));
  list.LoadFromBytes("caf\xC3\xA9");
  EXPECT_EQ("café", list.Get(0)) << "UTF-8 without a mark";
  list.Locale = 1049;
  // These bytes are not valid UTF-8, so the list falls back on its locale.
  list.LoadFromBytes("\xCF\xF0\xE8\xE2\xE5\xF2");
  EXPECT_EQ("Привет", list.Get(0)) << "code page of the list's language";

  TMemoryStream stream;
  list.SaveToStream(stream);
  // The mark is written because the text goes beyond ASCII; the plain text below gets none.
  EXPECT_EQ("\xEF\xBB\xBFПривет", stream.Bytes());
  TMemoryStream ascii;
  TStringList("a\nb").SaveToStream(ascii);
  EXPECT_EQ("a\r\nb", ascii.Bytes());
}

TEST(Strings, DuplicateFileNamesAreFound) {
  const TStringList paths("/a/lettre.rtf\n/a/note.rtf\n/b/Lettre.rtf\n/b/autre.rtf");
  // Folders and case are ignored, and the positions of both namesakes are returned.
  EXPECT_EQ((TList<int>{0, 2}), paths.FindDuplicateFileNames());
}

}  // namespace
