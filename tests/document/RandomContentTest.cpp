// Random paragraphs, always the same ones: whatever tags they hold, putting them in order changes nothing that shows.
#include <gtest/gtest.h>

#include <random>

#include "document/model/FieldTypes.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// Fills a document from a seed with text, tabs, formats and fields. Pieces follow each other
// without regard to sense, so there are formats without effect and fields without an end.
struct TRandomText {
  TRandomText(TDocModel& doc, unsigned seed) : Doc(doc), random_(seed) {
    TDocBuilder b(doc);
    // Outlives the paragraphs, so a field may begin in one and end in another.
    std::vector<TField*> open;
    for (int pars = 1 + Pick(4); pars-- > 0; b.Par()) {
      for (int i = Pick(25); i-- > 0;) {
        switch (Pick(6)) {
          case 0:
            b.Text(u"ab");
            break;
          case 1:
            b.Special(scTab);
            break;
          case 2:
            open.push_back(b.Begin(Pick(2) ? fkBookmark : fkField, Pick(3) ? ftPage : ftHyperlink));
            break;
          case 3:
            if (open.empty()) break;
            // Any of the open fields may be the next to end, not just the last begun, so they
            // overlap as well as nest.
            std::swap(open[static_cast<size_t>(Pick(static_cast<int>(open.size())))], open.back());
            b.End(open.back());
            open.pop_back();
            break;
          // Both 4 and 5 lead here, so formats are twice as frequent as any other piece.
          default:
            b.Tag(Pick(3) ? cpBold : cpItalic, static_cast<uint32_t>(Pick(2)));
        }
      }
    }
  }
  // From 0 to count - 1, so `count` must not be 0. The remainder is taken unsigned and cannot be
  // negative.
  int Pick(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
  TDocModel& Doc;

 private:
  std::mt19937 random_;
};

// Every position with its format.
std::string Appearance(const TPar& par) {
  // Tags for formats and fields have no length and add nothing themselves, so contents whose tags
  // stand differently give the same string if every character looks the same. A bold "a" is
  // written as "97b".
  std::string text;
  TCharFormat format = DefaultCharFormat();
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    for (int i = 0; i < item.Length(); i++) {
      text += std::to_string(item.IsText() ? item.Text[static_cast<size_t>(i)] : item.PlainText()) +
              (format[cpBold] ? "b" : "") + (format[cpItalic] ? "i" : "") + " ";
    }
  }
  return text;
}

}  // namespace

TEST(RandomContent, NormalizeChangesNothingThatShows) {
  for (unsigned seed = 0; seed < 2000; seed++) {
    TDocModel doc;
    const TRandomText text(doc, seed);
    for (int i = 0; i < doc.Pars.Count(); i++) {
      TPar& par = *doc.Pars[i];
      const std::string before = Appearance(par);
      par.Normalize();
      ASSERT_EQ(Appearance(par), before) << seed;
      // A second Normalize must find nothing more to do. ContentChanged comes before it although
      // nothing has changed, so that it cannot rely on the work of the first.
      const TContent once = par.Content;
      par.ContentChanged();
      par.Normalize();
      ASSERT_EQ(par.Content, once) << seed << "\n" << DumpPar(par);
    }
  }
}

// Compares the search by index with a plain walk through all fields, including their order.
TEST(RandomContent, FieldsInARangeAreAllFound) {
  for (unsigned seed = 0; seed < 500; seed++) {
    TDocModel doc;
    TRandomText text(doc, seed);
    doc.UpdateFieldIndex();
    for (int i = 0; i < 20; i++) {
      // The positions may lie behind the end of a paragraph; they are merely compared here.
      TDocPos a{text.Pick(doc.Pars.Count()), text.Pick(20)}, b{text.Pick(doc.Pars.Count()), text.Pick(20)};
      if (b < a) std::swap(a, b);
      TList<TField*> expected;
      for (TField* field : doc.Fields) {
        // Both ends count: a field that just touches the range belongs to it.
        if (field->Start <= b && field->End >= a) expected.Add(field);
      }
      ASSERT_EQ(doc.CollectFieldsInRange({a, b}), expected) << seed;
    }
  }
}

// Reads a long paragraph unit by unit into tables and asks for random places in it, which must
// give the same answers. Changes between the rounds show whether anything remembered about places
// is brought up to date.
TEST(RandomContent, ALongOneIsReadFromAnyPlaceAsFromItsBeginning) {
  for (unsigned seed = 0; seed < 10; seed++) {
    std::mt19937 random(seed);
    const auto pick = [&](int count) { return static_cast<int32_t>(random() % static_cast<unsigned>(count)); };
    const auto piece = [&] {
      TContent content;
      switch (pick(5)) {
        case 0:
          content.AddTag(tkChar, scTab);
          break;
        case 1:
          // An end without a beginning: a tag that takes units but has no position.
          content.AddTag(tkFieldEnd);
          break;
        case 2:
          // May be up to 8999 letters, or none at all.
          content.AddText(std::u16string(static_cast<size_t>(pick(9000)), u'a'));
          break;
        default:
          content.AddTag(pick(2) ? cpBold : cpSize, static_cast<uint32_t>(1 + pick(9)));
          content.AddText(std::u16string(static_cast<size_t>(1 + pick(30)), u'b'));
      }
      return content;
    };
    TDocModel doc;
    TPar& par = *doc.Pars[0];
    for (int i = 0; i < 100; i++) par.Content.Insert(0, piece());
    for (int change = 0; change < 9; change++) {
      par.ContentChanged();
      par.Normalize();
      // What its units say, one after the other.
      const std::u16string& units = par.Content.Units();
      std::vector<int32_t> starts, items;  // of each position, and of each tag and text
      std::vector<TCharFormat> formats{DefaultCharFormat()};
      std::vector<size_t> formatOf;  // of each position
      for (size_t unit = 0; unit < units.size(); unit += units[unit] == 0 ? TContent::TagUnits : 1) {
        const auto here = static_cast<int32_t>(unit);
        // An item begins at a tag, at the very beginning, or behind the closing 1 of a tag; other
        // letters continue a run of text.
        if (units[unit] == 0 || unit == 0 || units[unit - 1] == 1) items.push_back(here);
        const bool tag = units[unit] == 0;
        if (tag && units[unit + 1] < CharPropCount) {
          // Each format tag adds a complete format, the previous one with one value changed, so a
          // position needs no more than an index. The values here are at most 10 and fit in the
          // first unit behind the kind.
          formats.push_back(formats.back());
          formats.back()[TCharProp(units[unit + 1])] = units[unit + 2];
        }
        // Of the tags, those for special characters are the only ones with a position.
        if (tag && units[unit + 1] != tkChar) continue;
        starts.push_back(here);
        formatOf.push_back(formats.size() - 1);
      }
      std::vector<int32_t> read;
      for (const TContentItem& item : par.Content) read.push_back(item.Unit);
      ASSERT_EQ(read, items) << seed;
      ASSERT_EQ(par.Length(), std::ssize(starts));
      for (int i = 0; i < 100; i++) {
        const int32_t at = pick(par.Length());
        const TCharFormat& format = formats[formatOf[static_cast<size_t>(at)]];
        ASSERT_EQ(par.CharToUnit(at), starts[static_cast<size_t>(at)]) << seed;
        // Again the place behind a character, hence at + 1 for the format of the one at `at`.
        ASSERT_EQ(par.GetPlainFormat(at + 1), format) << seed;
        ASSERT_EQ(doc.GetCommonCharFormat(MakeCharFragment(0, at)), format) << seed;
      }
      // The beginning of an item, so an insertion cannot fall into the middle of a tag.
      const int32_t unit = items[static_cast<size_t>(pick(static_cast<int>(items.size())))];
      const TContentItem item = par.Content.ItemAt(unit);
      if (change % 3 == 0) {
        par.Content.Insert(unit, piece());
      } else if (item.IsProp()) {
        // The pieces have values from 1 to 9, so 10 differs from what they brought.
        par.Content.SetValue(unit, 10);
      } else {
        par.Content.Delete(unit, item.EndUnit() - unit);
      }
    }
  }
}
