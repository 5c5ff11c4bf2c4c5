// Styles are renamed, changed, imported, deleted and redefined in any order: each character and paragraph follows its
// style where it looked like it, and otherwise stays as it is.
#include <gtest/gtest.h>

#include <random>

#include "tests/editing/TestDoc.h"

namespace {

// Values are stored and compared by position in these arrays, so ReadLooks and LookOf must both
// walk them in this order.
constexpr TCharProp CharProps[] = {cpSize, cpBold, cpItalic, cpColor};
// ChangeAtRandom draws from the first three entries only; the last two are read and compared but
// never set by it.
constexpr TParProp ParProps[] = {ppAlignment, ppSpaceBefore, ppKeepWithNext, ppOutlineLevel, ppWidowControl};
constexpr const char16_t* Names[] = {u"Légende", u"Titre 4",  u"Sous-titre", u"Corps de texte",
                                     u"Annexe",  u"Citation", u"heading 2",  u"Titre"};

// Style is an index into doc.Styles, and for a character it is the style of its paragraph. Values
// follows CharProps or ParProps, depending on which half of the list the entry is in.
struct TPlace {
  int Style;
  std::vector<int32_t> Values;
  bool operator==(const TPlace&) const = default;
};

// The looks of all characters, and behind them those of all paragraphs.
std::vector<TPlace> ReadLooks(TDocEditing& doc) {
  std::vector<TPlace> places, pars;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const TParFormat& format = doc.Pars[par]->Format;
    pars.push_back({format[ppStyle], {}});
    for (const TParProp prop : ParProps) pars.back().Values.push_back(format[prop]);
    // An empty paragraph adds no character entry here but still has its paragraph entry, so the
    // last Pars.Count() entries are always the paragraphs.
    for (int32_t offset = 1; offset <= doc.GetParLength(par); offset++) {
      const TCharFormat chars = doc.Pars[par]->GetPlainFormat(offset);
      places.push_back({format[ppStyle], {}});
      for (const TCharProp prop : CharProps) places.back().Values.push_back(chars[prop]);
    }
  }
  places.insert(places.end(), pars.begin(), pars.end());
  return places;
}

// Gives what the style alone yields after resolving, in the order ReadLooks uses, so the two can
// be compared index by index.
std::vector<int32_t> LookOf(const TStyle& style, bool ofPar) {
  TCharFormat chars;
  TParFormat pars;
  style.ResolveFormat(&chars, &pars, TStyle::ListIndents);
  std::vector<int32_t> values;
  for (const TCharProp prop : CharProps) {
    if (!ofPar) values.push_back(chars[prop]);
  }
  for (const TParProp prop : ParProps) {
    if (ofPar) values.push_back(pars[prop]);
  }
  return values;
}

struct TRandomStyles {
  explicit TRandomStyles(unsigned seed) : random(seed) {
    doc.EnsureBuiltinStyle(siNormal);
    doc.EnsureBuiltinStyle(siHeading1);
    TDocBuilder text(doc);
    for (int par = 0; par < 12; par++) {
      // ChangeAtRandom gives styles size 20, 24 or 28, so a run of 20 may match its style while 48
      // differs from any size set there.
      text.Format({{cpSize, Below(2) ? 20 : 48}, {cpBold, Below(2)}}).Text(u"un ");
      text.Format({{cpItalic, Below(2)}}).Par(u"deux", {{ppAlignment, Below(3)}, {ppSpaceBefore, 60 * Below(2)}});
    }
  }
  // Yields 0 to count - 1; count must be above zero, as it is the divisor. The same seed repeats
  // the same draws, which makes a failing story reproducible.
  int Below(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

  void ChangeAtRandom(TStyle& style) {
    if (Below(2)) {
      // One draw in three clears the property. If cpSize is picked, the next line overwrites it.
      style.CharFormat[CharProps[Below(std::size(CharProps))]] = Below(3) ? Below(2) : Unset;
      style.CharFormat[cpSize] = 20 + 4 * Below(3);
    } else {
      style.ParFormat.Set(ParProps[Below(3)], Below(2));
    }
  }

  // Answers where each old style is now.
  std::vector<int> Act(std::string& story) {
    std::vector<int> places;
    // Starts as the identity; only deletion renumbers existing styles.
    for (int i = 0; i < doc.Styles.Count(); i++) places.push_back(i);
    TStyleChange change(doc.Styles);
    const int index = Below(change.Styles.Count());
    const std::u16string name = Names[Below(std::size(Names))];
    const int action = Below(6);
    story += "; " + std::to_string(action) + " on " + std::to_string(index);
    if (action == 0 && change.Styles[index]->Id == siUser && change.Styles.FindStyle(name) < 0) {
      change.Rename(index, name);
    } else if (action == 1) {
      ChangeAtRandom(*change.Styles[index]);
    } else if (action == 2 && index > 0) {
      // The base is read while the style still exists. With seven styles, deleting 3 based on 5
      // first maps 3 to 5, then lowers all above 3: old 3 and 5 end at 4, old 4 at 3, old 6 at 5.
      // A style without a base falls back to style 0, which is itself never deleted.
      const int base = std::max(0, change.Styles[index]->BasedOn);
      for (int& place : places) place = place == index ? base : place;
      for (int& place : places) place -= place > index;
      // Marked before deletion, while index still means this style.
      change.Changed(index);
      change.Styles.DeleteStyle(index);
      doc.Do.ModifyStyles(std::move(change));
      return places;
    } else if (action == 3) {
      TStyleList source(StyleManager->DefaultSheet);
      TImportStylesInfo info(source);
      info.ReplaceExisting = Below(2);
      info.Requested = {Below(source.Count())};
      ChangeAtRandom(*source[info.Requested[0]]);
      // A refused import leaves before ModifyStyles, so the old numbering is returned.
      if (!change.Styles.ImportStyles(info)) return places;
      for (const int imported : info.Imported) change.Changed(imported);
      doc.Do.ModifyStyles(std::move(change));
      return places;
    } else if (action == 4) {
      TStyle& style = *change.Styles.NewStyle();
      style.StoredName = style.DisplayName = change.Styles.MakeUniqueName();
      style.BasedOn = index;
      change.Changed(change.Styles.Count() - 1);
      doc.Do.ModifyStyles(std::move(change));
      return places;
    } else if (action == 5) {
      doc.EnsureBuiltinStyle(siIndex1 + index);  // as a note or an index does
      return places;
    }
    // Also reached when a rename or deletion was not allowed, which submits a change with nothing
    // altered.
    change.Changed(index);
    doc.Do.ModifyStyles(std::move(change));
    return places;
  }

  TTestDoc doc;
  std::mt19937 random;
};

TEST(Styles, ChangeOnlyWhatFollowedThem) {
  for (unsigned seed = 0; seed < 150; seed++) {
    TRandomStyles test(seed);
    TTestDoc& doc = test.doc;
    std::string story = "seed " + std::to_string(seed);
    for (int turn = 0; turn < 12; turn++) {
      const int par = test.Below(doc.Pars.Count());
      doc.SetCaretAt(par, 0);
      doc.Do.ApplyStyle(test.Below(doc.Styles.Count()));
      const std::string state = DumpState(doc);
      // Kept from before Act, because the old look is resolved with old indexes.
      const TStyleList old = doc.Styles;
      std::vector<TPlace> expected = ReadLooks(doc);
      const int32_t before = doc.GetLastOperationId();
      const std::vector<int> places = test.Act(story);
      const size_t chars = expected.size() - static_cast<size_t>(doc.Pars.Count());
      for (size_t i = 0; i < expected.size(); i++) {
        TPlace& place = expected[i];
        // Must come before place.Style is renumbered on the next statement.
        const std::vector<int32_t> was = LookOf(*old[place.Style], i >= chars);
        place.Style = places[static_cast<size_t>(place.Style)];
        const std::vector<int32_t> now = LookOf(*doc.Styles[place.Style], i >= chars);
        for (size_t prop = 0; prop < was.size(); prop++) {
          // Decided per property by value: if a style goes from 20 to 24, a character at 20 is
          // expected at 24 and one at 48 stays.
          if (place.Values[prop] == was[prop]) place.Values[prop] = now[prop];
        }
      }
      ASSERT_TRUE(ReadLooks(doc) == expected) << story;
      // Without a new operation, Undo would take back the ApplyStyle above instead, and the state
      // check would fail.
      if (doc.GetLastOperationId() == before) continue;
      const std::string after = DumpState(doc);
      doc.Undo();
      ASSERT_EQ(DumpState(doc), state) << story;
      doc.Redo();
      ASSERT_EQ(DumpState(doc), after) << story;
    }
  }
}

}  // namespace
