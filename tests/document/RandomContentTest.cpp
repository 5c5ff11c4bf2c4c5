// Random paragraphs, always the same ones: whatever tags they hold, putting them in order changes nothing that shows.
#include <gtest/gtest.h>

#include <random>

#include "tests/helpers/DocBuilder.h"

namespace {

struct TRandomText {
  TRandomText(TDocModel& doc, unsigned seed) : Doc(doc), random_(seed) {
    TDocBuilder b(doc);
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
            std::swap(open[static_cast<size_t>(Pick(static_cast<int>(open.size())))], open.back());
            b.End(open.back());
            open.pop_back();
            break;
          default:
            b.Tag(Pick(3) ? cpBold : cpItalic, static_cast<uint32_t>(Pick(2)));
        }
      }
    }
  }
  int Pick(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
  TDocModel& Doc;

 private:
  std::mt19937 random_;
};

// Every position with its format.
std::string Appearance(const TPar& par) {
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
      const TContent once = par.Content;
      par.ContentChanged();
      par.Normalize();
      ASSERT_EQ(par.Content, once) << seed << "\n" << DumpPar(par);
    }
  }
}

TEST(RandomContent, FieldsInARangeAreAllFound) {
  for (unsigned seed = 0; seed < 500; seed++) {
    TDocModel doc;
    TRandomText text(doc, seed);
    doc.UpdateFieldIndex();
    for (int i = 0; i < 20; i++) {
      TDocPos a{text.Pick(doc.Pars.Count()), text.Pick(20)}, b{text.Pick(doc.Pars.Count()), text.Pick(20)};
      if (b < a) std::swap(a, b);
      TList<TField*> expected;
      for (TField* field : doc.Fields) {
        if (field->Start <= b && field->End >= a) expected.Add(field);
      }
      ASSERT_EQ(doc.CollectFieldsInRange({a, b}), expected) << seed;
    }
  }
}
