/*
 * Builds the default character and paragraph records and merges records property by property. The
 * public merges share one walk, Combine, which hands both values of a property to a small rule and
 * stores what it returns. Unset takes part as an ordinary number, so the rules need no separate
 * flags. The character defaults are one shared record that the setters for fonts and language
 * change in place; copies taken earlier keep the old values.
 */
#include "foundation/managers/Formats.h"

namespace {

TCharFormat& CharDefaults() {
  static TCharFormat format = [] {
    TCharFormat f;
    for (int prop = 0; prop < CharPropCount; prop++) f[TCharProp(prop)] = 0;
    f[cpSize] = 24;
    f[cpUnderlineColor] = f[cpColor] = f[cpHighlight] = AutoColor;
    f[cpCharStyle] = -1;
    f[cpScale] = 100;
    return f;
  }();
  return format;
}

// Stays 0, which is no face, until SetDefaultFonts is called.
uint32_t labelFont;

TParFormat MakeParDefaults(int32_t inTable) {
  TParFormat f;
  // Every property gets a value here, so a record filled from these defaults has none left unset.
  for (int prop = 0; prop < ParPropCount; prop++) f.Set(TParProp(prop), 0);
  f.Set(ppLineSpacing, 240);
  f.Set(ppLineSpacingMultiple, 1);
  f.Set(ppOutlineLevel, BodyText);
  f.Set(ppShading, AutoColor);
  f.Set(ppInTable, inTable);
  return f;
}

void Put(TCharFormat& format, TCharProp prop, int32_t value) { format[prop] = value; }
void Put(TParFormat& format, TParProp prop, int32_t value) { format.Set(prop, value); }

// Visits the properties of two records; choose(mine, theirs) gives the value to keep.
template <class Prop, class Format, class Choice>
void Combine(Format& dest, const Format& other, int from, int count, Choice choose) {
  // A start above 0 skips leading properties that the caller has settled itself, as
  // UnsetEqualParProps does.
  for (int i = from; i < count; i++) Put(dest, Prop(i), choose(dest[Prop(i)], other[Prop(i)]));
}

int32_t Fill(int32_t mine, int32_t theirs) { return mine == Unset ? theirs : mine; }
int32_t Override(int32_t mine, int32_t theirs) { return theirs == Unset ? mine : theirs; }
// Unset is final here: sizes 24, 28 and 24 folded in one after another give Unset at the second
// and keep it at the third.
int32_t KeepEqual(int32_t mine, int32_t theirs) { return mine == theirs ? mine : Unset; }
int32_t KeepDiffering(int32_t mine, int32_t theirs) { return mine == theirs ? Unset : mine; }

}  // namespace

const TCharFormat& DefaultCharFormat() { return CharDefaults(); }

const TParFormat& DefaultParFormat() {
  static const TParFormat format = MakeParDefaults(0);
  return format;
}

const TParFormat& CellParFormat() {
  static const TParFormat format = MakeParDefaults(1);
  return format;
}

TCharFormat LabelCharFormat(bool bold) {
  TCharFormat f = DefaultCharFormat();
  f[cpFont] = static_cast<int32_t>(labelFont);
  f[cpBold] = bold;
  return f;
}

void SetDefaultFonts(uint32_t textFace, uint32_t labelFace) {
  CharDefaults()[cpFont] = static_cast<int32_t>(textFace);
  labelFont = labelFace;
}

void SetDefaultLanguage(int32_t language) { CharDefaults()[cpLanguage] = language; }

TCharFormat StyleBaseCharFormat() {
  TCharFormat f = DefaultCharFormat();
  // Any font or size that a style sets differs from Unset, so it survives the comparison with this
  // base even when it equals the default.
  f[cpFont] = f[cpSize] = Unset;
  f[cpLanguage] = 0;
  return f;
}

void FillUnsetCharProps(TCharFormat& dest, const TCharFormat& source) {
  Combine<TCharProp>(dest, source, 0, CharPropCount, Fill);
}
void OverrideCharProps(TCharFormat& dest, const TCharFormat& source) {
  Combine<TCharProp>(dest, source, 0, CharPropCount, Override);
}
void UnsetDifferingCharProps(TCharFormat& dest, const TCharFormat& other) {
  Combine<TCharProp>(dest, other, 0, CharPropCount, KeepEqual);
}
void UnsetEqualCharProps(TCharFormat& dest, const TCharFormat& base) {
  Combine<TCharProp>(dest, base, 0, CharPropCount, KeepDiffering);
}

void FillUnsetParProps(TParFormat& dest, const TParFormat& source) {
  Combine<TParProp>(dest, source, 0, ParPropCount, Fill);
}
void OverrideParProps(TParFormat& dest, const TParFormat& source) {
  Combine<TParProp>(dest, source, 0, ParPropCount, Override);
}
void UnsetDifferingParProps(TParFormat& dest, const TParFormat& other) {
  Combine<TParProp>(dest, other, 0, ParPropCount, KeepEqual);
}

void UnsetEqualParProps(TParFormat& dest, const TParFormat& base) {
  const auto same = [&](TParProp prop) { return dest[prop] == base[prop]; };
  const auto unset = [&](TParProp prop) { dest.Set(prop, Unset); };
  // The indents go or stay as a pair: -240 and 480 against a base of -240 and 240 both stay set,
  // though the first-line indent is equal. Only a first-line indent of 0 on both sides is dropped
  // alone.
  if (same(ppFirstIndent) && same(ppLeftIndent)) {
    unset(ppFirstIndent);
    unset(ppLeftIndent);
  } else if (dest[ppFirstIndent] == 0 && base[ppFirstIndent] == 0) {
    unset(ppFirstIndent);
  }
  // The number means nothing without its mode: 240 is one line as a multiple, but 240 twips
  // otherwise.
  if (same(ppLineSpacing) && same(ppLineSpacingMultiple)) {
    unset(ppLineSpacing);
    unset(ppLineSpacingMultiple);
  }
  // The four properties before ppRightIndent were settled in pairs above and must not be judged
  // singly, so this relies on the order of TParProp.
  Combine<TParProp>(dest, base, ppRightIndent, ParPropCount, KeepDiffering);
}
