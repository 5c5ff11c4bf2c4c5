// Formats in French words, for styles, hints and the panel that reveals the formatting.
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"

namespace {

// Two bytes in UTF-8, hence a string and not a char; WithUnit and Text put it where a line must
// not break.
constexpr const char* NoBreakSpace = "\u00A0";
constexpr TDocColor AnyHighlight = static_cast<TDocColor>(0xFE000000);  // when searching for highlighted text

// Properties that are on or off.
struct TSwitch {
  // A plain int, so that one struct and one search serve both the character and the paragraph
  // properties.
  int Prop;
  const char *On, *Off;
};
// CharProp looks here before its switch statement, so a property listed here needs no case there,
// and a case for it would not be reached.
constexpr TSwitch CharSwitches[] = {
    {cpBold, "gras", "non gras"},
    {cpItalic, "italique", "non italique"},
    {cpSmallCaps, "petites capitales", "pas de petites capitales"},
    {cpAllCaps, "grandes capitales", "pas de grandes capitales"},
    {cpShadow, "ombré", "pas d'ombre"},
    {cpOutline, "contour", "pas de contour"},
    {cpEmboss, "relief", "pas de relief"},
    {cpEngrave, "empreinte", "pas d'empreinte"},
};
// Some of these properties are negative in themselves: a nonzero ppNoHyphenation or
// ppSuppressLineNumbers turns something off, so their "pas de" text stands in the On column.
constexpr TSwitch ParSwitches[] = {
    {ppKeepWithNext, "paragraphes solidaires", "paragraphes non solidaires"},
    {ppKeepTogether, "lignes solidaires", "lignes non solidaires"},
    {ppPageBreakBefore, "saut de page avant", "sans saut de page avant"},
    {ppWidowControl, "éviter veuves et orphelines", "ignorer veuves et orphelines"},
    {ppNoHyphenation, "pas de coupe de mots", "\"pas de coupe de mots\" désactivé"},
    {ppContextualSpacing, "ne pas ajouter d'espace entre paragraphes de même style",
     "\"ne pas ajouter d'espace entre paragraphes du même style\" désactivé"},
    {ppSuppressLineNumbers, "pas de numéros de lignes", "ne pas supprimer les numéros de lignes"},
};

// Takes the array by reference so that its length comes along as N. The property arrives as a bare
// number that doesn't say whether it belongs to characters or paragraphs, so the caller must pass
// the table of the right kind.
template <size_t N>
const TSwitch* FindSwitch(const TSwitch (&switches)[N], int prop) {
  for (const TSwitch& entry : switches) {
    if (entry.Prop == prop) return &entry;
  }
  // Null tells the caller that the property is no switch and needs a case of its own.
  return nullptr;
}

// Gathers the description part by part in text_, in the order in which the Describe methods come
// upon the properties. The separator is held as a view, so its characters must outlive the object;
// DescribeFormat keeps both within one call.
class TDescription {
 public:
  TDescription(std::string_view separator, int flags) : separator_(separator), flags_(flags) {}

  void DescribeChar(const TCharFormat& format);
  void DescribePar(const TParFormat& format);
  // The parts are written with a plain space before the colon, and French typography wants one
  // that doesn't break. Exchanging them here, once and over the whole text, spares each part from
  // caring about it. text_ itself stays as it is.
  std::string Text() const {
    return Has(DescribeFrench) ? ReplaceTextA(text_, " :", std::string(NoBreakSpace) + ":") : text_;
  }

 private:
  bool Has(int flag) const { return (flags_ & flag) != 0; }
  // The separator goes in front of each part but the first, so the text neither starts nor ends
  // with one. An empty part would still bring its separator along, so callers leave out what they
  // have nothing to say about.
  void Add(const std::string& part) {
    if (!text_.empty()) text_ += separator_;
    text_ += part;
  }
  void AddIf(bool condition, const char* part) {
    if (condition) Add(part);
  }
  // Exchanges every space in the text, not just the one before the unit, so a number and its unit
  // stay on one line. Pass only a measurement, not a whole sentence.
  std::string WithUnit(std::string text) const {
    return Has(DescribeFrench) ? ReplaceTextA(text, " ", NoBreakSpace) : text;
  }
  std::string Length(int32_t twips) const { return WithUnit(FormatMeasurement(twips)); }
  std::string Points(double value) const { return WithUnit(DecimalText(value) + " pt"); }
  // With DescribeColorMarks the color number is put before its name between two \x13 characters,
  // so that whoever shows the text can find the color itself. The automatic color gets its name
  // alone.
  std::string Color(TDocColor color) const {
    const std::string name = LowerCaseA(GetColorName(color));
    return Has(DescribeColorMarks) && color != AutoColor ? "\x13" + std::to_string(color) + "\x13 " + name : name;
  }
  void CharProp(TCharProp prop, int32_t value, const TCharFormat& format);
  void ParProp(TParProp prop, int32_t value, const TParFormat& format);
  void Tabs(const TTabTable& table);
  void Borders(int32_t index);

  std::string text_;
  std::string_view separator_;
  int flags_;
};

// Unset properties are passed over, so a format that sets little gives a short text. The order of
// the parts is that of the TCharProp numbers.
void TDescription::DescribeChar(const TCharFormat& format) {
  for (int i = 0; i < CharPropCount; i++) {
    const auto prop = static_cast<TCharProp>(i);
    int32_t value = format[prop];
    // Only the font and the size fall back to the default format, and only when asked for;
    // anything else that is unset stays unmentioned.
    if (value == Unset && Has(DescribeDefaults) && (prop == cpFont || prop == cpSize))
      value = DefaultCharFormat()[prop];
    if (value != Unset) CharProp(prop, value, format);
  }
}

// The value must not be Unset, which DescribeChar sees to. The whole format comes along because
// the text for one property can depend on another, as with the two kinds of strikeout.
void TDescription::CharProp(TCharProp prop, int32_t value, const TCharFormat& format) {
  if (const TSwitch* entry = FindSwitch(CharSwitches, prop)) {
    Add(value ? entry->On : entry->Off);
    return;
  }
  switch (prop) {
    case cpFont:
      // A handle for which no font is found adds nothing, not a label without a name.
      if (TRegFont* font = TRegFont::FromHandle(static_cast<uint32_t>(value)))
        Add("police : " + WideToUtf8(font->Name));
      break;
    case cpSize:
      // The size is held in half points: 21 is shown as 10.5 points. Dividing by 2.0 keeps the
      // half.
      Add("taille de police : " + Points(value / 2.0));
      break;
    case cpStrikeout:
      if (value == 1) {
        Add("barré");
      } else {
        // When double strikeout is on or unset, "non barré" is left out unless absences are
        // wanted, as it would read oddly next to "barré double". When both are set to 0, this one
        // part speaks for the two.
        AddIf(format[cpDoubleStrikeout] == 0 || Has(DescribeAbsences), "non barré");
      }
      break;
    case cpDoubleStrikeout:
      if (value == 1) {
        Add("barré double");
      } else {
        AddIf(Has(DescribeAbsences), "pas de barré double");
      }
      break;
    case cpUnderline:
      Add(std::string(UnderlineName(value)));
      break;
    case cpUnderlineColor:
      Add("couleur du soulignage : " + Color(value));
      break;
    case cpColor:
      Add("couleur du texte : " + Color(value));
      break;
    case cpHighlight:
      // Both special values must be tested before Color is called, since here they mean "any" and
      // "none" and not a color to be named.
      Add("couleur du surlignage : " + (value == AnyHighlight ? "Tout(e)"
                                        : value == AutoColor  ? "Aucun(e)"
                                                              : Color(value)));
      break;
    case cpVertPos:
      Add(value == vpSuperscript ? "exposant" : value == vpSubscript ? "indice" : "ni indice, ni exposant");
      break;
    case cpScale:
      Add(value == 100 ? "pas d'étirement des caractères"
                       : "étirement des caractères : " + std::to_string(value) + "%");
      break;
    case cpSpacing:
      // Held in twentieths of a point: 30 is 1.5 points.
      Add(value == 0 ? "pas d'espacement des caractères" : "espacement des caractères : " + Points(value / 20.0));
      break;
    case cpOffset:
      // The sign goes into the words "bas" or "haut", so only the absolute value is printed.
      Add(value == 0 ? "aucun décalage vertical"
                     : (value < 0 ? "décalage vers le bas : " : "décalage vers le haut : ") + Points(std::abs(value)));
      break;
    case cpKerning:
      Add(value == 0 ? "pas de crénage" : "crénage : " + Points(value / 2) + " et plus");
      break;
    default:  // character styles and languages are not described
      break;
  }
}

// Indents and line spacing come first because each of their texts needs two properties at once;
// the loop at the end passes the others one by one to ParProp.
void TDescription::DescribePar(const TParFormat& format) {
  const int32_t first = format[ppFirstIndent], left = format[ppLeftIndent];
  if (first != Unset) {
    // The length is printed without its sign, which is put into words instead; an indent of 0 gets
    // neither word.
    const char* sign = first < 0 ? " négatif" : first > 0 ? " positif" : "";
    Add(std::string("retrait de 1ère ligne") + sign + " : " + Length(std::abs(first)));
  }
  // With a hanging first line, the left indent is given as the place where that first line starts:
  // left 720 and first -360 give the length of 360 twips. A positive first indent doesn't change
  // it.
  if (left != Unset) Add("retrait gauche : " + Length(first != Unset && first < 0 ? left + first : left));

  const int32_t spacing = format[ppLineSpacing], multiple = format[ppLineSpacingMultiple];
  // Neither value can be read alone: the second decides whether the first is a height or a number
  // of lines.
  if (spacing != Unset && multiple != Unset) {
    if (multiple == 0) {
      // Here spacing is a height in twentieths of a point, and its sign tells the kind: -240 is
      // exactly 12 points, 240 is at least 12 points. The amount is therefore printed as an
      // absolute value.
      Add((spacing < 1 ? "interligne défini : " : "interligne d'au moins : ") + Points(std::abs(spacing) / 20.0));
    } else if (spacing == 240) {
      Add("interligne simple");
    } else if (spacing == 360) {
      Add("interligne 1,5 ligne");
    } else if (spacing == 480) {
      Add("interligne double");
    } else {
      // A single line counts 240, so dividing by 2.4 gives hundredths of a line, which are rounded
      // before the last division: 276 gives 115 and then 1.15.
      Add("interligne multiple : " + DecimalText(std::round(spacing / 2.4) / 100));
    }
  }
  // Properties that ParProp has no text for end in its default case and add nothing.
  for (int i = ppRightIndent; i < ParPropCount; i++) {
    const auto prop = static_cast<TParProp>(i);
    if (format[prop] != Unset) ParProp(prop, format[prop], format);
  }
}

void TDescription::ParProp(TParProp prop, int32_t value, const TParFormat& format) {
  if (const TSwitch* entry = FindSwitch(ParSwitches, prop)) {
    Add(value ? entry->On : entry->Off);
    return;
  }
  switch (prop) {
    case ppRightIndent:
      Add("retrait droit : " + Length(value));
      break;
    case ppAlignment:
      // Any value other than the first three reads as justified.
      Add(value == paLeft     ? "alignement à gauche"
          : value == paCenter ? "alignement centré"
          : value == paRight  ? "alignement à droite"
                              : "alignement justifié");
      break;
    case ppSpaceBefore:
    case ppSpaceAfter:
      Add((prop == ppSpaceBefore ? "espacement avant paragraphe : " : "espacement après paragraphe : ") +
          (value == AutoSpace ? "Auto" : Points(value / 20.0)));
      break;
    case ppOutlineLevel:
      // Levels count from 0 inside and from 1 in the text: 0 is shown as 1.
      Add("niveau hiérarchique : " + (value == BodyText ? "corps de texte" : std::to_string(value + 1)));
      break;
    case ppTabs:
      // 0 means that there is no table of tab stops, so TabManager is asked only for other
      // numbers.
      if (value != 0) {
        Tabs(TabManager->GetTable(value));
      } else {
        AddIf(Has(DescribeAbsences), "pas de taquets de tabulation");
      }
      break;
    case ppList:
      // A paragraph without a list is passed over in silence, even when absences are wanted; so is
      // one with a list while FormatTables is null.
      if (value != 0 && FormatTables) {
        const TListKind kind = FormatTables->GetListKind(value);
        // The level counts from 0 as well; unset is taken as the first level. It is shown only for
        // lists that are neither plain bullets nor plain numbers.
        const int level = format[ppListLevel] == Unset ? 1 : format[ppListLevel] + 1;
        Add(kind == lkBullets   ? "liste simple à puces"
            : kind == lkNumbers ? "liste simple numérotée"
                                : "liste hiérarchisée (niveau " + std::to_string(level) + ")");
      }
      break;
    case ppBorders:
      Borders(value);
      break;
    case ppShading:
      Add(value < 0 ? "pas d'arrière-plan" : "arrière-plan de paragraphe : " + Color(value));
      break;
    default:
      break;
  }
}

void TDescription::Tabs(const TTabTable& table) {
  static constexpr const char* kinds[] = {"", " centré", " aligné à droite", " alignement décimal",
                                          " barre d'alignement"};
  std::string stops;
  for (const TTabStop& stop : table) {
    if (!stops.empty()) stops += ", ";
    // The kind is the index into kinds, whose order must follow the enumeration up to tkBar. A
    // higher value gets the position alone and doesn't read past the array.
    stops += Length(stop.Position) + (stop.Kind <= tkBar ? kinds[stop.Kind] : "");
  }
  Add("taquets de tabulation : " + stops);
}

void TDescription::Borders(int32_t index) {
  // Index 0 is a statement of its own, "no borders", and is written whatever the flags say.
  // Another index can't be looked up without FormatTables and then adds nothing.
  if (index == 0 || !FormatTables) {
    AddIf(index == 0, "aucune bordure de paragraphe");
    return;
  }
  // These labels bring their own commas, so all sides form one part and the separator of the
  // description doesn't come between them. The order must match that of the looks from
  // GetBorderLooks.
  static constexpr const char* sides[] = {"gauche - ", ", haute - ", ", droite - ", ", basse - ", ", intérieure - "};
  const auto looks = FormatTables->GetBorderLooks(index);
  std::string text = "bordures de paragraphe : ";
  for (size_t i = 0; i < looks.size(); i++) text += sides[i] + DescribeBorder(looks[i]);
  Add(text);
}

// Points with their quarters: "1", "1/2", "2 1/4".
std::string BorderWidthText(int32_t twips) {
  // Twenty twips make a point and five a quarter: 45 gives 2 whole and 1 quarter, so "2 1/4"; 10
  // gives "1/2" without a leading zero.
  const int whole = twips / 20, quarters = twips % 20 / 5;
  // Widths that are no whole number of quarters, and negative ones, are written as decimals: 7
  // twips are 0.35 points.
  if (twips % 5 != 0 || twips < 0) return DecimalText(twips / 20.0);
  if (quarters == 0) return std::to_string(whole);
  const std::string part = quarters == 2 ? "1/2" : std::to_string(quarters) + "/4";
  return whole == 0 ? part : std::to_string(whole) + " " + part;
}

}  // namespace

std::string DescribeBorder(const TBorderLook& border) {
  // Style 255 stands for no border, so width and color are not looked at.
  if (border.Style == 255) return "pas de bordure";
  return BorderWidthText(border.Width) + " pt " + GetColorName(border.Color);
}

// Either pointer may be null and is then left out; with both null the text is empty. Characters
// come before paragraphs.
std::string DescribeFormat(const TCharFormat* charFormat, const TParFormat* parFormat, std::string_view separator,
                           int flags) {
  TDescription description(separator, flags);
  if (charFormat) description.DescribeChar(*charFormat);
  if (parFormat) description.DescribePar(*parFormat);
  return description.Text();
}
