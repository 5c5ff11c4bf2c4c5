// Fonts, styles, tab stops, colours and measures.
#include <gtest/gtest.h>

#include "foundation/core/Host.h"
#include "foundation/core/System.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Measures.h"
#include "foundation/managers/Styles.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Units.h"

namespace {

TCharFormat FontFormat(std::u16string_view name) {
  TCharFormat format = DefaultCharFormat();
  // The format stores the face as a handle in a signed number; the rest comes from the default, so
  // no property is unset.
  format[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(name)->Handle());
  return format;
}

int TextWidth(TSharedFont& font, std::u16string_view text) {
  int width = 0;
  // Adds the advances of single 16-bit units and leaves out kerning, so it suits plain letters and
  // no surrogate pairs.
  for (const char16_t c : text) width += font.GetCharWidth(c);
  return width;
}

TEST(Fonts, FacesAreFoundByTheirNames) {
  TRegFont* arial = FontManager->GetRegFont(u"Arial");
  // Case and the script suffix are dropped to reach the same face.
  EXPECT_EQ(FontManager->GetRegFont(u"ARIAL ce"), arial);
  EXPECT_EQ(TRegFont::FromHandle(arial->Handle()), arial);
  // With no such face to lead to, the name is kept whole, suffix included, and marked as not
  // available.
  TRegFont* unknown = FontManager->GetRegFont(u"Inconnue Greek");
  EXPECT_EQ(unknown->Name, u"Inconnue Greek");
  EXPECT_FALSE(unknown->Available);
  EXPECT_TRUE(arial->HasCodePoint(U'é'));
  EXPECT_FALSE(arial->HasCodePoint(U'😀'));
}

TEST(Fonts, WhatADocumentSaysOfAMissingFaceChangesNoOther) {
  const auto width = [](std::u16string_view name) {
    return FontManager->SelectFont(FontFormat(name), 1000).GetCharWidth(u'a');
  };
  // The declared family is a hint about a face that is missing. It must not make this name measure
  // differently from one that came without a hint.
  FontManager->GetRegFont(u"Disparue", 0, FF_ROMAN);
  EXPECT_EQ(width(u"Disparue"), width(u"Perdue"));
}

TEST(Fonts, OneFontServesAllFormatsThatMeasureAlike) {
  TCharFormat format = FontFormat(u"Arial");
  // The negative height asks for an em of 256, as the em space below confirms; letters scale from
  // it, so a is 1139 * 256 / 2048, about 142.
  TSharedFont& font = FontManager->SelectFont(format, -16 * 16);
  format[cpColor] = 0xFF;
  format[cpUnderline] = ulSingle;
  // Colour and underline do not alter widths, so the very same object comes back; the addresses
  // are compared, not the contents. Bold does alter them and gets another font.
  EXPECT_EQ(&FontManager->SelectFont(format, -16 * 16), &font);
  format[cpBold] = 1;
  TSharedFont& bold = FontManager->SelectFont(format, -16 * 16);
  EXPECT_GT(TextWidth(bold, u"largeur"), TextWidth(font, u"largeur"));
  // Advances of Arial in 2048ths of the em: a 1139, W 1933, i 455.
  EXPECT_EQ(font.GetCharWidth(u'a'), MulDiv(1139, 256, 2048));
  EXPECT_EQ(font.GetCharWidth(u'W'), MulDiv(1933, 256, 2048));
  EXPECT_EQ(font.GetCharWidth(u'i'), MulDiv(455, 256, 2048));
  EXPECT_EQ(font.GetCharWidth(0x2003), 256);
  EXPECT_EQ(font.GetCharWidth(0x2002), 128);
  // Arial lacks this character, yet it must take up room or the text after it would cover it.
  EXPECT_GT(font.GetCharWidth(U'😀'), 0);
  EXPECT_EQ(font.Height, font.Ascent + font.Descent);
}

TEST(Fonts, ScaleStretchesWidthsOnly) {
  TCharFormat format = FontFormat(u"Arial");
  TSharedFont& full = FontManager->SelectFont(format, 1000);
  format[cpScale] = 50;
  TSharedFont& half = FontManager->SelectFont(format, 1000);
  // Each of the seven advances is rounded by itself, so the sum may stray a few units from half of
  // the full width.
  EXPECT_NEAR(TextWidth(half, u"largeur"), TextWidth(full, u"largeur") / 2, 5);
  EXPECT_EQ(half.Height, full.Height);
}

TEST(Fonts, PairsAreKerned) {
  TSharedFont& font = FontManager->SelectFont(FontFormat(u"Times New Roman"), 2048);
  // A negative value pulls the pair together; n and n have no such entry and give 0.
  EXPECT_LT(font.GetKerning(u'A', u'V'), -100);
  EXPECT_EQ(font.GetKerning(u'n', u'n'), 0);
}

TEST(Fonts, TypedNamesAreChecked) {
  struct : THost {
    int ShowOptionalMessageBox(TOptionalMessage, std::string_view, TMessageKind, TMessageButtons) override {
      return Answer;
    }
    // The comma sets Told first and then returns mrOk.
    int ShowMessageBox(std::string_view, TMessageKind, TMessageButtons) override { return Told = true, mrOk; }
    int Answer = mrNo;
    bool Told = false;
  } user;
  SetHost(&user);
  int32_t font = Unset;
  // An empty name is accepted while no font is set and refused below, once one is, with a message
  // to the user.
  EXPECT_TRUE(FontManager->ValidateFont(font, u""));
  EXPECT_FALSE(FontManager->ValidateFont(font, u"Police rare"));
  user.Answer = mrYes;
  // The answer yes lets an unknown name through and puts its handle into font.
  EXPECT_TRUE(FontManager->ValidateFont(font, u"Police rare"));
  EXPECT_EQ(TRegFont::FromHandle(static_cast<uint32_t>(font))->Name, u"Police rare");
  EXPECT_FALSE(FontManager->ValidateFont(font, u""));
  EXPECT_TRUE(user.Told);
  // The host lives on the stack, so it must be unregistered before the test ends.
  SetHost(nullptr);
}

// --- Styles

TStyle* Add(TStyleList& list, std::u16string_view name, int basedOn, const TParFormat& format = {}) {
  // The list gives out the style and keeps it. Its index is the order of adding, which is what the
  // numbers passed as basedOn refer to; -1 means no base.
  TStyle* style = list.NewStyle();
  style->StoredName = style->DisplayName = name;
  style->BasedOn = basedOn;
  OverrideParProps(style->ParFormat, format);
  return style;
}

TEST(Styles, IndentsKeepTheirPlaceWhenOneIsInherited) {
  // What is inherited is the leftmost edge, the left indent plus a negative first indent. In the
  // first case the edge is 720, so a first indent of -360 needs a left one of 1080. In the third
  // the edge is 1080 - 360 = 720, and a positive first indent leaves it there. When a style sets
  // both, they are taken as they are.
  const struct {
    TParFormat Base, Own;
    int First, Left;
  } cases[] = {
      {{{ppFirstIndent, 0}, {ppLeftIndent, 720}}, {{ppFirstIndent, -360}}, -360, 1080},
      {{{ppFirstIndent, -360}}, {{ppLeftIndent, 720}}, -360, 1080},
      {{{ppFirstIndent, -360}, {ppLeftIndent, 1080}}, {{ppFirstIndent, 100}}, 100, 720},
      {{{ppFirstIndent, -360}, {ppLeftIndent, 1080}}, {{ppFirstIndent, -200}, {ppLeftIndent, 500}}, -200, 500},
  };
  for (const auto& item : cases) {
    TStyleList list;
    Add(list, u"Base", -1, item.Base);
    TParFormat format;
    Add(list, u"Style", 0, item.Own)->ResolveFormat(nullptr, &format);
    EXPECT_EQ(format[ppFirstIndent], item.First);
    EXPECT_EQ(format[ppLeftIndent], item.Left);
  }
}

TEST(Styles, ResolvedFormatsAreWhole) {
  TStyleList list;
  Add(list, u"Base", -1, {{ppOutlineLevel, 3}, {ppAlignment, paCenter}});
  TStyle* style = Add(list, u"Style", 0);
  TCharFormat character;
  TParFormat paragraph;
  style->ResolveFormat(&character, &paragraph);
  // Neither style sets a size, so it comes from the default format, in half points. The language
  // stays unset even there.
  EXPECT_EQ(character[cpSize], 24);
  EXPECT_EQ(character[cpLanguage], Unset);
  EXPECT_EQ(paragraph[ppAlignment], paCenter);
  EXPECT_EQ(paragraph[ppOutlineLevel], 3);
  EXPECT_EQ(paragraph[ppWidowControl], 0);
  // Started from unset, the result holds what the chain of styles says and no defaults: no
  // character property, but the outline level of the base.
  style->ResolveFormat(&character, &paragraph, TStyle::FromUnset);
  EXPECT_TRUE(character.IsClear());
  EXPECT_EQ(paragraph[ppOutlineLevel], 3);
  EXPECT_EQ(paragraph[ppListLevel], Unset);
}

TEST(Styles, BuiltinOnesAreKnownByEitherName) {
  TStyleList list;
  Add(list, u"Titre 2", -1);
  Add(list, u"À moi", 0);
  StyleManager->IdentifyBuiltinStyles(list);
  EXPECT_EQ(list[0]->Id, 2);
  // The French name is recognised and kept for display, while the stored name becomes the English
  // one. The outline level counts from 0, so Heading 2 gets 1.
  EXPECT_EQ(list[0]->StoredName, u"Heading 2");
  EXPECT_EQ(list[0]->DisplayName, u"Titre 2");
  EXPECT_EQ(list[0]->ParFormat[ppOutlineLevel], 1);
  EXPECT_EQ(list[1]->Id, siUser);
  const TStyleList& sheet = StyleManager->DefaultSheet;
  EXPECT_EQ(sheet.Count(), 34);
  for (int i = 0; i < sheet.Count(); i++) EXPECT_GE(sheet[i]->Id, 0) << i;
  EXPECT_EQ(sheet[22]->ParFormat[ppLeftIndent], 480);
  // The text lists names and levels in turn, and the result is indexed by style. TM 1 alone yields
  // nothing, and a name without a number gets level 1.
  EXPECT_EQ(sheet.ParseLevelStyles(u"Titre 1, 1, Heading 2, 2, TM 1, 1")[2], 2);
  EXPECT_TRUE(sheet.ParseLevelStyles(u"TM 1, 1").empty());
  EXPECT_EQ(sheet.ParseLevelStyles(u"Heading 2")[2], 1);
}

TEST(Styles, ThoseOfWordFilesAreShownInFrenchUnlessTheUserHasOneOfThatName) {
  TStyleList list;
  // Citation is the French name of Quote. As the user already has a style called so, Quote keeps
  // its English name and the two stay distinct.
  for (const char16_t* name : {u"List Paragraph", u"Quote", u"Citation"}) Add(list, name, -1);
  StyleManager->IdentifyBuiltinStyles(list);
  EXPECT_EQ(list[0]->DisplayName, u"Paragraphe de liste");
  EXPECT_EQ(list[0]->StoredName, u"List Paragraph");
  EXPECT_EQ(list[1]->DisplayName, u"Quote");
}

TEST(Styles, DeletingClosesTheGap) {
  TStyleList list;
  Add(list, u"A", -1);
  Add(list, u"B", 0);
  Add(list, u"C", 1)->NextStyle = 1;
  Add(list, u"D", 2)->NextStyle = 2;
  // C was based on B and now takes B's base, 0. Its next style was B as well and becomes C itself,
  // at index 1. References to later styles drop by one, so D is based on 1.
  list.DeleteStyle(1);
  EXPECT_EQ(list[1]->BasedOn, 0);
  EXPECT_EQ(list[1]->NextStyle, 1);
  EXPECT_EQ(list[2]->BasedOn, 1);
  EXPECT_EQ(list[2]->NextStyle, 1);
  EXPECT_EQ(list[2]->ParFormat[ppStyle], 2);
}

TEST(Styles, ImportBringsWhatAStyleNeeds) {
  TStyleList source, target;
  Add(source, u"Base", -1, {{ppAlignment, paRight}});
  Add(source, u"Suite", -1);
  Add(source, u"Voulu", 0, {{ppAlignment, paCenter}})->NextStyle = 1;
  Add(target, u"Autre", -1);
  Add(target, u"Base", -1, {{ppAlignment, paLeft}});
  TImportStylesInfo info(source);
  // Voulu alone is asked for. Its base is found in the target by name, at 1, and its next style,
  // Suite, is missing there and comes along as 3.
  info.Requested = {2};
  info.ReplaceExisting = true;
  EXPECT_TRUE(target.ImportStyles(info));
  ASSERT_EQ(target.Count(), 4);
  EXPECT_EQ(target[2]->StoredName, u"Voulu");
  EXPECT_EQ(target[2]->BasedOn, 1);
  EXPECT_EQ(target[2]->NextStyle, 3);
  EXPECT_EQ(target[1]->ParFormat[ppAlignment], paLeft);  // only what was asked for is replaced

  TImportStylesInfo asking(source);
  asking.Requested = {2, 0};
  asking.ReplaceExisting = true;
  int questions = 0;
  // The first question is answered with yes and the second cancels. The style already agreed to
  // must keep its justified text, so a cancelled import changes nothing.
  asking.Ask = [&](std::u16string_view) { return ++questions == 2 ? raCancel : raYes; };
  target[2]->ParFormat.Set(ppAlignment, paJustify);
  EXPECT_FALSE(target.ImportStyles(asking));
  EXPECT_EQ(target[2]->ParFormat[ppAlignment], paJustify);
}

TEST(Styles, ListsFromFilesAreMadeSound) {
  TStyleList list;
  // Styles 0, 1 and 2 form a circle, 3 is based on itself, and 99 lies outside the list. All share
  // one name and one hot key, so these have to be made unique too.
  for (const int base : {1, 2, 0, 3, 99, 1}) Add(list, u"Nom", base)->HotKey = 7;
  list.CutCircles();
  list.Normalize();
  for (int i = 0; i < list.Count(); i++) {
    EXPECT_LT(list.GetAncestors(i).size(), 4u);
    // The first style keeps the hot key and the others lose it.
    EXPECT_EQ(list[i]->HotKey, i == 0 ? 7u : 0u);
    EXPECT_EQ(list.IndexOfName(list[i]->StoredName), i);
  }
  EXPECT_EQ(list[5]->BasedOn, 1);  // only the circles are cut
  EXPECT_EQ(list[1]->StoredName, u"Style 1");
  // Style 5 is based on 1 already, so the reverse would close a circle.
  EXPECT_FALSE(list.CanBaseOn(1, 5));
  EXPECT_TRUE(list.CanBaseOn(5, 4));
}

// --- Tab stops

TEST(Tabs, DefaultStopsFollowAParagraphsOwn) {
  TTabTable table;
  table.AddStop(1000);
  table.AddStop(3000, tkBar);
  table.AddStop(5000, tkRight, 1);
  const int index = TabManager->AddTable(table);
  // An equal table is not stored twice, which lets paragraphs be compared by index. The empty
  // table is 0.
  EXPECT_EQ(TabManager->AddTable(table), index);
  EXPECT_EQ(TabManager->AddTable({}), 0);
  const TTabTable& stops = TabManager->BuildEffectiveStops(index, 0, 720);
  // The bar at 3000 is no place to stop and is left out. Default stops begin after the last own
  // one, at the next multiple of 720: 7 * 720 is 5040.
  const int expected[] = {1000, 5000, 5040, 5760};
  for (int i = 0; i < 4; i++) EXPECT_EQ(stops[i].Position, expected[i]);
  EXPECT_EQ(stops.NextStop(1000).Kind, tkRight);
  // The default stops go up to 44 * 720; further out NextStop returns FarTabStop.
  EXPECT_EQ(stops[stops.Count() - 1].Position, 31680);
  EXPECT_EQ(TabManager->BuildEffectiveStops(index, 1000, 720).NextStop(31000).Position, FarTabStop);
  // A default distance of 0 would never get past the start, so 720 is used for it.
  EXPECT_EQ(TabManager->BuildEffectiveStops(0, 0, 0)[0].Position, 720);
  EXPECT_EQ(TabManager->BuildEffectiveStops(0, 40000, 720).Count(), 1);
}

TEST(Tabs, TablesHaveLimits) {
  TTabTable table;
  for (int i = 0; i < 60; i++) table.AddStop(i * 100);
  EXPECT_EQ(table.Count(), TTabTable::MaxStops);
  // The first stop was added at 0 and is moved to 15.
  EXPECT_EQ(table[0].Position, 15);
  // The second stop tests the packing at the far end of the range.
  for (const TTabStop& stop : {TTabStop{1440, tkDecimal, 6}, TTabStop{FarTabStop, tkBar, 0}}) {
    EXPECT_EQ(UnpackTabStop(PackTabStop(stop)), stop);
  }
}

// --- Colours

TEST(Colors, StayLegibleOnAnyPaper) {
  // White paper is the reference: colours meant for it pass unchanged, even white, which cannot be
  // seen there.
  for (const COLORREF color : {0x000000u, 0x123456u, 0xFF8000u, 0xFFFFFFu})
    EXPECT_EQ(AdaptColorToBackground(color, 0xFFFFFF), color);
  EXPECT_EQ(AdaptColorToBackground(0, 0), 0xFFFFFFu);
  for (const COLORREF paper : {0x000000u, 0x202020u, 0xFFCDA0u}) {
    // 4.5 is the usual minimum contrast for body text; black has to be lightened on the two dark
    // papers and may stay on the light one.
    EXPECT_GT(ContrastRatio(AdaptColorToBackground(0, paper), paper), 4.5) << paper;
  }
  const COLORREF red = AdaptColorToBackground(RGB(255, 0, 0), 0x202020);
  // The colour is made readable without losing its hue: red must not fade to pink or grey.
  EXPECT_TRUE(GetRValue(red) > 240 && GetGValue(red) < 60 && GetBValue(red) < 60);
  const COLORREF navy = AdaptColorToBackground(RGB(0, 0, 128), 0x202020);
  // Blue is raised to its limit first; after that red and green rise by equal amounts, which
  // brightens the colour and keeps it blue.
  EXPECT_TRUE(GetBValue(navy) == 255 && GetRValue(navy) == GetGValue(navy));
  EXPECT_EQ(PickReadableTextColor(0, 0), 0xFFFFFFu);
  EXPECT_EQ(PickReadableTextColor(0x800000, 0xFFFFFF), 0x800000u);
  EXPECT_NEAR(ContrastRatio(0, 0xFFFFFF), 21, 0.001);
}

TEST(Colors, ShadedFieldsCanBeReadInEveryScheme) {
  constexpr COLORREF Shading = 0xC0C0C0;
  for (const auto& [name, scheme] : GetBuiltinColorSchemes()) {
    // The shading is fitted to the paper first, and the text is then measured against that result,
    // as the two appear on the screen.
    const COLORREF ground = AdaptColorToBackground(Shading, scheme.GetColor(crPaper));
    EXPECT_GT(ContrastRatio(scheme.GetColor(crText), ground), 4.5) << name;
  }
}

TEST(Colors, SchemesAreTexts) {
  TColorScheme scheme, other;
  EXPECT_EQ(scheme.ToText(), "");
  scheme.Colors[crText] = 0x0000FF;
  scheme.Colors[crPaper] = 0x102030;
  // Each colour takes eight digits and an unset one is FFFFFFFF, so the text colour comes first
  // and the paper fourth. A scheme with nothing set gives an empty text.
  EXPECT_EQ(scheme.ToText(), "000000FFFFFFFFFFFFFFFFFF00102030");
  other.FromText(scheme.ToText());
  EXPECT_EQ(other, scheme);
  // The page margin is unset and takes the colour of the paper.
  EXPECT_EQ(scheme.GetColor(crPageMargin), 0x102030u);
  EXPECT_EQ(GetColorName(0xFF), "Rouge");
  // Red is the lowest byte, so the digits read backwards: 03 is blue.
  EXPECT_EQ(GetColorName(0x030201), "RGB(1,2,3)");
  EXPECT_EQ(GetColorName(AutoColor), "Automatique");
}

// --- Measures

TEST(Measures, ConvertThereAndBack) {
  EXPECT_EQ(DocToMeasure(10), 160);
  // Negative numbers do not mirror positive ones: -1 gives -31, not -16. What counts is that the
  // way back gives -1 again, which the loop checks around zero.
  EXPECT_EQ(DocToMeasure(-1), -31);
  EXPECT_EQ(MeasureToDoc(167), 10);
  // 168 / 16 is 10.5, the first value that rounds up to 11.
  EXPECT_EQ(MeasureToDoc(168), 11);
  EXPECT_EQ(DocToMeasure(10, 150), 15);
  // The product before dividing by 100 is 15 000 000 000, too much for 32 bits.
  EXPECT_EQ(DocToMeasure(30'000'000, 500), 150'000'000);
  for (const int zoom : {0, 100, 150, 175, 500}) {
    for (int value = -40; value <= 40; value++) EXPECT_EQ(MeasureToDoc(DocToMeasure(value, zoom), zoom), value) << zoom;
  }
  EXPECT_EQ(RoundSixteenths(24), 2);
  // Halves are rounded away from zero on both sides: 24 / 16 is 1.5 and gives 2, and -1.5 gives
  // -2.
  EXPECT_EQ(RoundSixteenths(-24), -2);
  EXPECT_EQ(RoundSixteenths(23), 1);
}

TEST(Measures, AreShownInTheUsersUnit) {
  const auto old = GeneralOptions.Measurements;
  const char* texts[] = {"2,54 cm", "1\"", "72 pt", "6 pi", "25 mm"};
  // The separator is global, so the old one is kept here and put back after the loop.
  const char16_t separator = std::exchange(DecimalSeparator, u',');
  for (int8_t unit = 0; unit < 5; unit++) {
    GeneralOptions.Measurements = unit;
    EXPECT_EQ(FormatMeasurement(1440), texts[unit]);
    // The way back goes through the unit's number and not its text: 25 mm is shown rounded, yet
    // 1440 returns exactly.
    EXPECT_EQ(MeasureUnitsToTwips(TwipsToMeasureUnits(1440)), 1440);
  }
  GeneralOptions.Measurements = old;
  DecimalSeparator = separator;
  // The number is in hundredths of the unit: 1.00 cm is 1440 / 2.54 twips, rounded to 567.
  EXPECT_EQ(UnitToTwips(100, muCentimetres), 567);
  // The wider side comes first here, so a sheet is found when turned as well. A width 24 twips off
  // is too far and counts as a size of its own.
  EXPECT_EQ(FindPaperSize(16838, 11906), 1);
  EXPECT_EQ(FindPaperSize(11930, 16838), CustomPaper);
  EXPECT_EQ(NearestBasicColor(0xF0), 6);
  EXPECT_EQ(NearestBasicColor(0xF0, 0xFF), 13);
  EXPECT_FALSE(IsNotBasicColor(AutoColor));
}

TEST(Descriptions, AreFrenchWords) {
  const char16_t separator = std::exchange(DecimalSeparator, u',');
  const auto unit = std::exchange(GeneralOptions.Measurements, int8_t{muCentimetres});
  // Sizes are in half points: 21 is described as 10,5 pt.
  TCharFormat character{
      {cpFont, static_cast<int32_t>(FontManager->LabelFont->Handle())}, {cpSize, 21}, {cpBold, 1}, {cpColor, 0xFF}};
  // The left indent is told from the leftmost edge: 720 - 360 is 360 twips, or 0,64 cm. A line
  // spacing of 360 as a multiple counts in 240ths, hence 1,5. Table 0 holds no stops, which is
  // mentioned because absences are asked for.
  const TParFormat paragraph{{ppFirstIndent, -360},      {ppLeftIndent, 720}, {ppLineSpacing, 360},
                             {ppLineSpacingMultiple, 1}, {ppTabs, 0},         {ppShading, AutoColor}};
  EXPECT_EQ(DescribeFormat(&character, nullptr, ", "),
            "police : Arial, taille de police : 10,5 pt, gras, couleur du texte : rouge");
  EXPECT_EQ(DescribeFormat(nullptr, &paragraph, "; ", DescribeAbsences),
            "retrait de 1ère ligne négatif : 0,64 cm; retrait gauche : 0,64 cm; interligne 1,5 ligne; "
            "pas de taquets de tabulation; pas d'arrière-plan");
  character = {{cpSize, 24}};
  // French typography wants a no-break space before the colon and the unit, so that neither slips
  // to the next line.
  EXPECT_EQ(DescribeFormat(&character, nullptr, "", DescribeFrench), "taille de police\u00A0: 12\u00A0pt");
  // The width is in twentieths of a point: 45 / 20 is 2 1/4.
  EXPECT_EQ(DescribeBorder({45, 1, 0}), "2 1/4 pt Noir");
  DecimalSeparator = separator;
  GeneralOptions.Measurements = unit;
}

}  // namespace
