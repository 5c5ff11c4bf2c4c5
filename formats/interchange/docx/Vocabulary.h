// The words of the format with our codes for them. Of several words for one code the first is written; the first row is
// also what a code without a word is written as.
//
// What the format has no place for travels in comments, "<!-- vlt:name=value -->", which the XML tree makes elements
// of.
#pragma once

#include "document/model/FieldCodes.h"
#include "document/model/Placeholders.h"
#include "formats/DocFiles.h"
#include "formats/interchange/office/Keywords.h"
#include "foundation/managers/Tabs.h"
#include "platform/Gdi.h"

namespace docx {

using office::CodeOf;
using office::IsOneOf;
using office::NameOf;
using office::TKeyword;

// --- Characters

// How much of the ground these patterns cover, in hundredths of a percent.
inline constexpr TKeyword ShadingLines[] = {{u"solid", 10000},         {u"horzStripe", 5000},
                                            {u"vertStripe", 5000},     {u"reverseDiagStripe", 5000},
                                            {u"diagStripe", 5000},     {u"horzCross", 7500},
                                            {u"diagCross", 7500},      {u"thinHorzStripe", 2500},
                                            {u"thinVertStripe", 2500}, {u"thinReverseDiagStripe", 2500},
                                            {u"thinDiagStripe", 2500}, {u"thinHorzCross", 4000},
                                            {u"thinDiagCross", 4000}};

// The order is that in which they are written, as with the flags of paragraphs.
inline constexpr std::pair<std::string_view, TCharProp> CharFlags[] = {
    {"w:b", cpBold},           {"w:i", cpItalic},
    {"w:caps", cpAllCaps},     {"w:smallCaps", cpSmallCaps},
    {"w:strike", cpStrikeout}, {"w:dstrike", cpDoubleStrikeout},
    {"w:outline", cpOutline},  {"w:shadow", cpShadow},
    {"w:emboss", cpEmboss},    {"w:imprint", cpEngrave}};

// A code that has no row here comes out as "single", not as "none", because the first row serves
// for those. So text with an underline of an unlisted kind keeps a line when it is written.
inline constexpr TKeyword Underlines[] = {{u"single", ulSingle},
                                          {u"none", ulNone},
                                          {u"words", ulWords},
                                          {u"double", ulDouble},
                                          {u"dotted", ulDotted},
                                          {u"thick", ulThick},
                                          {u"dash", ulDash},
                                          {u"dotDash", ulDotDash},
                                          {u"dotDotDash", ulDotDotDash},
                                          {u"wave", ulWave},
                                          {u"dottedHeavy", ulDottedHeavy},
                                          {u"dashedHeavy", ulDashHeavy},
                                          {u"dashDotHeavy", ulDotDashHeavy},
                                          {u"dashDotDotHeavy", ulDotDotDashHeavy},
                                          {u"wavyHeavy", ulWaveHeavy},
                                          {u"dashLong", ulLongDash},
                                          {u"wavyDouble", ulDoubleWave},
                                          {u"dashLongHeavy", ulLongDashHeavy}};

// The colours have blue in the high byte and red in the low one, as the window system keeps them:
// "red" is 0x0000FF and "blue" 0xFF0000. The format knows no other highlights than these sixteen
// and "none", so a colour between them would be written as "none".
inline constexpr TKeyword Highlights[] = {
    {u"none", AutoColor},       {u"black", 0x000000},    {u"blue", 0xFF0000},       {u"cyan", 0xFFFF00},
    {u"darkBlue", 0x800000},    {u"darkCyan", 0x808000}, {u"darkGray", 0x808080},   {u"darkGreen", 0x008000},
    {u"darkMagenta", 0x800080}, {u"darkRed", 0x000080},  {u"darkYellow", 0x008080}, {u"green", 0x00FF00},
    {u"lightGray", 0xC0C0C0},   {u"magenta", 0xFF00FF},  {u"red", 0x0000FF},        {u"white", 0xFFFFFF},
    {u"yellow", 0x00FFFF}};

// With "baseline" in the first row, a code that isn't listed is written as ordinary text instead
// of being raised or lowered.
inline constexpr TKeyword VerticalPositions[] = {
    {u"baseline", vpBaseline}, {u"superscript", vpSuperscript}, {u"subscript", vpSubscript}};

// The numbers are those of the window system.
inline constexpr TKeyword FontFamilies[] = {
    {u"auto", 0}, {u"roman", FF_ROMAN}, {u"swiss", FF_SWISS}, {u"modern", FF_MODERN}};
// The pitch takes the low bits of the window system's byte and the family the high ones. A code
// from this table and one from FontFamilies can therefore be joined without disturbing each other.
inline constexpr TKeyword FontPitches[] = {{u"default", 0}, {u"fixed", FIXED_PITCH}, {u"variable", VARIABLE_PITCH}};

// The page lies in the private use area of Unicode. A character of a symbol font is its byte plus
// this offset, so the bullet 0xB7 stands in a file as U+F0B7.
constexpr char16_t SymbolPage = 0xF000;  // where files have the bullets of symbol fonts

// --- Paragraphs

inline constexpr std::pair<std::string_view, TParProp> ParFlags[] = {{"w:keepNext", ppKeepWithNext},
                                                                     {"w:keepLines", ppKeepTogether},
                                                                     {"w:pageBreakBefore", ppPageBreakBefore},
                                                                     {"w:widowControl", ppWidowControl},
                                                                     {"w:suppressLineNumbers", ppSuppressLineNumbers},
                                                                     {"w:suppressAutoHyphens", ppNoHyphenation},
                                                                     {"w:contextualSpacing", ppContextualSpacing}};

// Rows and the numbers of lists have these too, but know only the first three.
inline constexpr TKeyword Alignments[] = {{u"left", paLeft},          {u"center", paCenter},
                                          {u"right", paRight},        {u"both", paJustify},
                                          {u"start", paLeft},         {u"end", paRight},
                                          {u"distribute", paJustify}, {u"thaiDistribute", paJustify},
                                          {u"lowKashida", paJustify}, {u"mediumKashida", paJustify},
                                          {u"highKashida", paJustify}};

// It has the type of a real kind so that it can stand in the same tables as the stops themselves
// until inheritance is settled. Its number must stay different from those of the five real kinds
// in TabKinds, or a real stop would be taken for a removal.
constexpr auto tkClear = TTabKind(5);  // while reading: takes away the stop that would be inherited at its place
// "start" and "end" are read as left and right whatever the direction of the paragraph, and are
// written back as "left" and "right", whose rows come first.
inline constexpr TKeyword TabKinds[] = {{u"left", tkLeft},       {u"center", tkCenter}, {u"right", tkRight},
                                        {u"decimal", tkDecimal}, {u"bar", tkBar},       {u"clear", tkClear},
                                        {u"start", tkLeft},      {u"end", tkRight}};
// Zero stands for no leader and has the first row, so an unlisted code gives a stop without dots
// or lines rather than a wrong leader.
inline constexpr TKeyword TabLeaders[] = {{u"none", 0},       {u"dot", 1},   {u"hyphen", 2},
                                          {u"underscore", 3}, {u"heavy", 4}, {u"middleDot", 5}};

// "drop" sinks the letter into the lines of its paragraph, "margin" puts it beside them. Zero is
// an ordinary paragraph, and an unlisted code is written as one.
inline constexpr TKeyword DropCapKinds[] = {{u"none", 0}, {u"drop", 1}, {u"margin", 2}};

// There is no row for "left", so reading that word gives the caller's fallback. When writing,
// paLeft must be dealt with before the table is asked, since a code without a row comes out as the
// first word, "center". "outside" is read as right and so is written as "right" afterwards.
inline constexpr TKeyword FrameSides[] = {{u"center", paCenter}, {u"right", paRight}, {u"outside", paRight}};

// Both "nil" and "none" mean no line, and "nil" is the one written. The numbers 11 to 19 run in
// threes, thin-thick, thick-thin and thin-thick-thin, for the small, the medium and the large gap:
// 14 is thin-thick with a medium gap. ReadBorder passes the present style as fallback, so a word
// that isn't listed, such as one for an ornamental border, leaves the style as it was.
inline constexpr TKeyword BorderStyles[] = {{u"nil", bsNone},
                                            {u"none", bsNone},
                                            {u"single", bsSingle},
                                            {u"thick", bsThick},
                                            {u"double", bsDouble},
                                            {u"dotted", bsDotted},
                                            {u"dashed", bsDashed},
                                            {u"dotDash", bsDotDash},
                                            {u"dotDotDash", bsDotDotDash},
                                            {u"triple", bsTriple},
                                            {u"thinThickSmallGap", 11},
                                            {u"thickThinSmallGap", 12},
                                            {u"thinThickThinSmallGap", 13},
                                            {u"thinThickMediumGap", 14},
                                            {u"thickThinMediumGap", 15},
                                            {u"thinThickThinMediumGap", 16},
                                            {u"thinThickLargeGap", 17},
                                            {u"thickThinLargeGap", 18},
                                            {u"thinThickThinLargeGap", 19},
                                            {u"wave", bsWave},
                                            {u"doubleWave", bsDoubleWave},
                                            {u"dashSmallGap", bsDashSmallGap},
                                            {u"dashDotStroked", bsDashDotStroked},
                                            {u"threeDEmboss", bsEmboss},
                                            {u"threeDEngrave", bsEngrave},
                                            {u"outset", bsOutset},
                                            {u"inset", bsInset}};

// The sides of borders and margins, in the order in which they are written.
struct TSide {
  // OtherName is a second word that files may use for the same side, and is empty where there is
  // just one; FindSide looks for both. Index is the side's place in the model's arrays, which need
  // not be its place in the table below.
  std::string_view Name, OtherName;
  size_t Index;
};
// The schema wants the elements in this sequence, so changing it to suit the model would give
// files that a strict reader refuses. Code that goes through the table has to use Index, not the
// position of the row, to reach the model.
inline constexpr TSide Sides[] = {{"w:top", {}, sideTop},
                                  {"w:left", "w:start", sideLeft},
                                  {"w:bottom", {}, sideBottom},
                                  {"w:right", "w:end", sideRight}};
// They share one array with the outer sides, whose indexes must therefore stay below 4.
constexpr size_t BetweenRows = 4, BetweenColumns = 5;  // in TRowFormat::TableBorders

// The format also has "both" for text that is spread over the height of a cell. It has no row, so
// reading it gives whatever fallback the caller passes.
inline constexpr TKeyword CellAlignments[] = {{u"top", 0}, {u"center", 1}, {u"bottom", 2}};

// --- Lists, notes, sections

inline constexpr TKeyword NumberStyles[] = {{u"decimal", nsArabic},
                                            {u"upperRoman", nsUpperRoman},
                                            {u"lowerRoman", nsLowerRoman},
                                            {u"upperLetter", nsUpperLetters},
                                            {u"lowerLetter", nsLowerLetters},
                                            {u"ordinal", nsOrdinal},
                                            {u"cardinalText", nsCardinalText},
                                            {u"ordinalText", nsOrdinalText},
                                            {u"decimalZero", nsLeadingZero},
                                            {u"bullet", nsBullet},
                                            {u"none", nsNone}};
// This is what separates a number from the text of its paragraph. The tab comes first, and it is
// also what the format assumes when a level doesn't name a follower.
inline constexpr TKeyword NumberFollowers[] = {
    {u"tab", followTab}, {u"space", followBlank}, {u"nothing", followNothing}};

// Notes have fewer styles than lists, so a code from NumberStyles can't simply be written with
// this table: nsOrdinal would turn into "decimal". "chicago" is the series of signs that begins
// with an asterisk and a dagger.
inline constexpr TKeyword NoteNumberStyles[] = {{u"decimal", nsArabic},           {u"upperRoman", nsUpperRoman},
                                                {u"lowerRoman", nsLowerRoman},    {u"upperLetter", nsUpperLetters},
                                                {u"lowerLetter", nsLowerLetters}, {u"chicago", nsSymbols}};
// The first row is also the format's own default: without a word about restarting, notes are
// counted through the whole document.
inline constexpr TKeyword NoteRestarts[] = {
    {u"continuous", nrContinuous}, {u"eachSect", nrEachSection}, {u"eachPage", nrEachPage}};
// One table serves both kinds of notes. WriteNoteOptions treats the first two places as those of
// footnotes and the last two as those of endnotes, and leaves out a place that belongs to the
// other kind. A new row has to be added to its test as well.
inline constexpr TKeyword NotePositions[] = {{u"pageBottom", npPageBottom},
                                             {u"beneathText", npBeneathText},
                                             {u"sectEnd", npSectionEnd},
                                             {u"docEnd", npDocumentEnd}};

// The footnotes, then the endnotes.
struct TNoteKind {
  // Part has no prefix because it names the part of the package; the writer puts "w:" before it to
  // get the root element. Reference stands in the running text, whereas Mark stands inside the
  // note and repeats its number there. Options is the element with the numbering and position of
  // the notes.
  std::string_view Part, Note, Reference, Mark, Options;
  std::u16string_view StyleName;
  TCharFormat TDocModel::*Format;
  uint8_t SeparatorBit;
};
// The writer takes a bool for the index, false for footnotes and true for endnotes, so the order
// of the two rows must not change. The style names are the built-in ones of the format, which
// readers recognise, and aren't to be translated.
inline constexpr TNoteKind NoteKinds[] = {
    {"footnotes", "w:footnote", "w:footnoteReference", "w:footnoteRef", "w:footnotePr", u"footnote reference",
     &TDocModel::FootnoteRefFormat, FootnoteSeparator},
    {"endnotes", "w:endnote", "w:endnoteReference", "w:endnoteRef", "w:endnotePr", u"endnote reference",
     &TDocModel::EndnoteRefFormat, EndnoteSeparator}};

// The format has many more ways to number pages, such as words or ordinals. Those have no row, so
// they give the caller's fallback when read and can't come back when written.
inline constexpr TKeyword PageNumberFormats[] = {{u"decimal", pnArabic},
                                                 {u"lowerLetter", pnLowerLetters},
                                                 {u"upperLetter", pnUpperLetters},
                                                 {u"lowerRoman", pnLowerRoman},
                                                 {u"upperRoman", pnUpperRoman}};
// "nextPage" is what a section does when its type isn't given, which is why the writer leaves the
// element out for sbNextPage. "nextColumn", which the format has too, isn't listed and gives the
// fallback.
inline constexpr TKeyword SectionStarts[] = {
    {u"nextPage", sbNextPage}, {u"continuous", sbContinuous}, {u"evenPage", sbEvenPage}, {u"oddPage", sbOddPage}};
// Counting anew on each page is the default of the format, and WritePage doesn't write the
// attribute for it.
inline constexpr TKeyword LineNumberRestarts[] = {
    {u"newPage", lnEachPage}, {u"newSection", lnEachSection}, {u"continuous", lnContinuous}};
// The words are the same as in FooterSlots but the codes differ, so the caller has to know which
// of the two it deals with before it looks up a word. Readers show the "even" and "first" ones
// just where w:evenAndOddHeaders and w:titlePg are set.
inline constexpr TKeyword HeaderSlots[] = {{u"default", hsHeader}, {u"even", hsEvenHeader}, {u"first", hsFirstHeader}};
// NameOf would turn the code of a header into "default" here, as a code without a row;
// WriteHeadersAndFooters therefore asks IsFooterSlot first.
inline constexpr TKeyword FooterSlots[] = {{u"default", hsFooter}, {u"even", hsEvenFooter}, {u"first", hsFirstFooter}};

// --- The document

inline constexpr TKeyword ZoomModes[] = {{u"none", zmPercent},
                                         {u"bestFit", zmPageWidth},
                                         {u"textFit", zmTextWidth},
                                         {u"fullPage", zmWholePage},
                                         {u"fullPage", zmTwoPages}};

// Names with a prefix stand in the core properties, the others in the extended ones.
inline constexpr std::pair<std::string_view, std::u16string TDocProps::*> TextProperties[] = {
    {"dc:creator", &TDocProps::Author},    {"dc:title", &TDocProps::Title},
    {"dc:subject", &TDocProps::Subject},   {"cp:category", &TDocProps::Category},
    {"cp:keywords", &TDocProps::Keywords}, {"dc:description", &TDocProps::Comments},
    {"Manager", &TDocProps::Manager},      {"Company", &TDocProps::Company}};
// The rule about prefixes holds here as well: revision and version go to the core properties, the
// counts to the extended ones. The writer takes zero for unknown and leaves such an item out.
inline constexpr std::pair<std::string_view, int32_t TAutoDocProps::*> NumberProperties[] = {
    {"cp:revision", &TAutoDocProps::Revision}, {"cp:version", &TAutoDocProps::Version},
    {"Characters", &TAutoDocProps::Chars},     {"CharactersWithSpaces", &TAutoDocProps::CharsWithSpaces},
    {"Words", &TAutoDocProps::Words},          {"Pages", &TAutoDocProps::Pages}};
// The two names with "dcterms:" need an xsi:type beside their text, which the writer adds by
// looking at the prefix. "cp:lastPrinted" goes without one.
inline constexpr std::pair<std::string_view, TDateTime TAutoDocProps::*> DateProperties[] = {
    {"dcterms:created", &TAutoDocProps::Created},
    {"dcterms:modified", &TAutoDocProps::LastSaved},
    {"cp:lastPrinted", &TAutoDocProps::LastPrinted}};
// Own items that the writer puts among the extended properties. It writes the three together or
// not at all, even those that are zero, as they describe one target.
inline constexpr std::pair<std::string_view, int32_t TWritingTarget::*> WritingTargetItems[] = {
    {"vlt:wrtTargType", &TWritingTarget::Kind},
    {"vlt:wrtTarg", &TWritingTarget::Value},
    {"vlt:wrtTargRelTo", &TWritingTarget::Relation}};

// The type of the main part, by the ending of the file's name; the first is also that of any other name.
inline constexpr std::pair<std::u16string_view, std::string_view> MainPartTypes[] = {
    {u".docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"},
    {u".dotx", "application/vnd.openxmlformats-officedocument.wordprocessingml.template.main+xml"},
    {u".docm", "application/vnd.ms-word.document.macroEnabled.main+xml"},
    {u".dotm", "application/vnd.ms-word.template.macroEnabledTemplate.main+xml"}};

// The code of ISO 639 for content that isn't in any language.
inline constexpr std::string_view NoLanguage = "zxx";

// The types by which a package declares its parts with properties. Readers compare them as whole
// strings, so they have to stay letter for letter as they are.
inline constexpr std::string_view CorePropertiesType = "application/vnd.openxmlformats-package.core-properties+xml";
inline constexpr std::string_view ExtendedPropertiesType =
    "application/vnd.openxmlformats-officedocument.extended-properties+xml";
inline constexpr std::string_view CustomPropertiesType =
    "application/vnd.openxmlformats-officedocument.custom-properties+xml";

// --- Drawings

inline constexpr std::pair<std::string_view, TWrapKind> WrapKinds[] = {{"wp:wrapThrough", wkThrough},
                                                                       {"wp:wrapTight", wkTight},
                                                                       {"wp:wrapNone", wkNone},
                                                                       {"wp:wrapSquare", wkSquare},
                                                                       {"wp:wrapTopAndBottom", wkTopBottom}};
// These say on which sides of a drawing the text may run. "largest" leaves the choice to the
// layout, which takes the side with more room.
inline constexpr TKeyword WrapSides[] = {
    {u"bothSides", wsBoth}, {u"left", wsLeft}, {u"right", wsRight}, {u"largest", wsLarger}};
// The names have no prefix because they are attributes of wp:anchor and wp:inline. The format
// counts these distances in EMUs, 914400 to an inch and so 635 to a twip.
inline constexpr std::pair<std::string_view, TShapeProp> WrapDistances[] = {
    {"distL", spWrapDistLeft}, {"distT", spWrapDistTop}, {"distR", spWrapDistRight}, {"distB", spWrapDistBottom}};
// Own items: of a picture that was shrunk into its column, so that it can grow again.
inline constexpr std::pair<std::string_view, TShapeProp> FullSize[] = {{"vlt:fullWidth", spFullWidth},
                                                                       {"vlt:fullHeight", spFullHeight},
                                                                       {"vlt:fullScaleX", spFullScaleX},
                                                                       {"vlt:fullScaleY", spFullScaleY}};

// The codes begin at 1. Zero has no row and would be written as "left", so a drawing that is
// placed by a distance rather than by a word must be told apart before this table is asked.
inline constexpr TKeyword HorizontalPlaces[] = {
    {u"left", 1}, {u"center", 2}, {u"right", 3}, {u"inside", 4}, {u"outside", 5}};
// The origin is what a place or a distance is measured from. The numbers mean something else than
// in VerticalOrigins: 2 is the column here and the paragraph there, so a code must be read with
// the table of its own direction.
inline constexpr TKeyword HorizontalOrigins[] = {{u"margin", 0},       {u"page", 1},         {u"column", 2},
                                                 {u"character", 3},    {u"leftMargin", 4},   {u"rightMargin", 5},
                                                 {u"insideMargin", 6}, {u"outsideMargin", 7}};
// The numbers run parallel to those of HorizontalPlaces: 1 is the near edge, left or top, and 3
// the far one, right or bottom.
inline constexpr TKeyword VerticalPlaces[] = {
    {u"top", 1}, {u"center", 2}, {u"bottom", 3}, {u"inside", 4}, {u"outside", 5}};
// As with the horizontal origins, 0 and 1 are the margin and the page. From 2 on the codes belong
// to this direction alone: 4 is the top margin, where the other table has the left one.
inline constexpr TKeyword VerticalOrigins[] = {{u"margin", 0},       {u"page", 1},         {u"paragraph", 2},
                                               {u"line", 3},         {u"topMargin", 4},    {u"bottomMargin", 5},
                                               {u"insideMargin", 6}, {u"outsideMargin", 7}};
// Gathers what differs between the two directions, so that the same code can handle both when it
// is given Horizontal or Vertical.
struct TAxis {
  std::string_view Name;
  // The properties of the shape that hold the two codes; Places and Origins below are the words
  // for them, in the same order.
  TShapeProp Place, Origin;
  office::TKeywords Places, Origins;
};
// In a file the element carries the origin as its attribute relativeFrom and the place as a child,
// either a word or a distance.
inline constexpr TAxis Horizontal = {"wp:positionH", spPosH, spPosRelH, HorizontalPlaces, HorizontalOrigins};
// Must pair the vertical properties with the vertical tables; since codes of both directions are
// small numbers, a mix-up would give a wrong place and no error.
inline constexpr TAxis Vertical = {"wp:positionV", spPosV, spPosRelV, VerticalPlaces, VerticalOrigins};

}  // namespace docx
