// The fonts that are installed, enumerating them, and finding one for a description or a character.
#include <fontconfig/fontconfig.h>

#include <QString>
#include <map>
#include <unordered_map>

#include "platform/InstalledFonts.h"
#include "platform/gdi/Fonts.h"

#include "platform/Accents.h"
#include "platform/FontFiles.h"

namespace {

// Families that documents name and that are often missing: those with the same widths first, then near relatives.
struct Relative {
  // Written in lower case, because Named compares it by plain equality with a name that has
  // already gone through Lower.
  const char* family;
  // In order of preference: Named takes the first one that is installed and can be opened. Rows
  // with fewer than four leave null pointers at the end, which Named skips.
  const char* others[4];
};
constexpr Relative relatives[] = {
    {"arial", {"Liberation Sans", "Arimo", "Nimbus Sans", "Helvetica"}},
    {"helvetica", {"Liberation Sans", "Arimo", "Nimbus Sans", "Arial"}},
    {"arial narrow", {"Liberation Sans Narrow", "Nimbus Sans Narrow"}},
    {"arial unicode ms", {"Noto Sans", "DejaVu Sans", "Liberation Sans"}},
    {"times new roman", {"Liberation Serif", "Tinos", "Nimbus Roman", "Times"}},
    {"times", {"Liberation Serif", "Tinos", "Nimbus Roman", "Times New Roman"}},
    {"courier new", {"Liberation Mono", "Cousine", "Nimbus Mono PS", "Courier"}},
    {"courier", {"Liberation Mono", "Cousine", "Nimbus Mono PS", "Courier New"}},
    {"calibri", {"Carlito", "Lato", "Liberation Sans"}},
    {"cambria", {"Caladea", "Liberation Serif"}},
    {"georgia", {"Gelasio", "DejaVu Serif", "Liberation Serif"}},
    {"garamond", {"EB Garamond", "Cormorant Garamond", "Liberation Serif"}},
    {"book antiqua", {"TeX Gyre Pagella", "P052", "Liberation Serif"}},
    {"palatino linotype", {"TeX Gyre Pagella", "P052", "Liberation Serif"}},
    {"century schoolbook", {"TeX Gyre Schola", "C059", "Liberation Serif"}},
    {"bookman old style", {"TeX Gyre Bonum", "URW Bookman", "Liberation Serif"}},
    {"century gothic", {"TeX Gyre Adventor", "URW Gothic", "Liberation Sans"}},
    {"verdana", {"DejaVu Sans", "Liberation Sans"}},
    {"tahoma", {"DejaVu Sans Condensed", "Liberation Sans"}},
    {"segoe ui", {"Open Sans", "Noto Sans", "Liberation Sans"}},
    {"candara", {"Carlito", "Liberation Sans"}},
    {"corbel", {"Carlito", "Liberation Sans"}},
    {"trebuchet ms", {"Fira Sans", "Liberation Sans"}},
    {"consolas", {"Inconsolata", "DejaVu Sans Mono", "Liberation Mono"}},
    {"lucida console", {"DejaVu Sans Mono", "Liberation Mono"}},
    {"comic sans ms", {"Comic Neue", "Comic Relief"}},
    {"symbol", {"Standard Symbols PS", "OpenSymbol", "DejaVu Sans"}},
    {"wingdings", {"OpenSymbol", "DejaVu Sans"}},
};

// Words at the end of a name that say how the face is cut, not what it looks like: "Calibri Light". Where such a face
// is missing, its plainer sisters stand in.
struct Cut {
  // In lower case, and compared with the whole last word: "semilight" isn't taken for "light".
  const char* word;
  int weight;  // 0: says nothing of it
};
constexpr Cut cuts[] = {
    {"thin", 100},      {"extralight", 200}, {"ultralight", 200}, {"light", 300},    {"semilight", 350}, {"regular", 0},
    {"book", 0},        {"medium", 500},     {"semibold", 600},   {"demibold", 600}, {"demi", 600},      {"bold", 700},
    {"extrabold", 800}, {"black", 900},      {"heavy", 900},      {"italic", 0},     {"oblique", 0},     {"display", 0},
    {"text", 0},        {"headline", 0},     {"math", 0},         {"narrow", 0},     {"condensed", 0},   {"cond", 0},
    {"mt", 0},          {"std", 0},          {"pro", 0},          {"lt", 0},         {"bt", 0},
};

// The name without the last such word; empty when there is none.
std::string WithoutCut(const std::string& name, int& weight) {
  const size_t blank = name.rfind(' ');
  // A blank at the very front would leave an empty name, so it counts as no blank.
  if (blank == std::string::npos || blank == 0) return {};
  for (const Cut& cut : cuts) {
    if (name.compare(blank + 1, std::string::npos, cut.word) != 0) continue;
    // Words that say nothing of the weight leave the caller's value alone. "arial bold italic"
    // loses "italic" first without a change, and "bold" in the next call then sets 700.
    if (cut.weight) weight = cut.weight;
    return name.substr(0, blank);
  }
  return {};
}

// What a name says about the kind of its letters.
BYTE KindIn(std::string_view name) {
  // Looks for the parts anywhere in the name and compares case, so callers pass the name through
  // Lower first.
  auto has = [&](std::initializer_list<const char*> parts) {
    return std::ranges::any_of(parts, [&](const char* part) { return name.find(part) != std::string::npos; });
  };
  // The order of the three tests decides for names that fit several. "dejavu sans mono" has "
  // mono" and "sans" and must come out as FF_MODERN; the blank in " mono" keeps "monotype corsiva"
  // out.
  if (has({" mono", "courier", "console", "lineprinter"})) return FF_MODERN;
  // Tested before the serif words, so that "ms sans serif" and "century gothic" become FF_SWISS
  // although "serif" and "century" stand in the next list.
  if (has({"sans", "gothic", "arial", "helvetica", "grotesk", "grotesque"})) return FF_SWISS;
  if (has({"serif",    "roman",   "times",    "garamond", "georgia",  "baskerville", "rockwell",     "bodoni",
           "caslon",   "didot",   "goudy",    "minion",   "palatino", "perpetua",    "sabon",        "plantin",
           "sitka",    "antiqua", "century",  "bookman",  "bembo",    "clarendon",   "merriweather", "mincho",
           "playfair", "slab",    "spectral", "trajan",   "tms rmn",  "new york"}))
    return FF_ROMAN;
  return FF_DONTCARE;
}

// A character that only fonts for this character set have.
struct Sample {
  BYTE charset;
  char32_t code;
  const char16_t* script;
};
constexpr Sample samples[] = {
    {ANSI_CHARSET, 0xE9, u"Western"},
    {EASTEUROPE_CHARSET, 0x151, u"Central European"},
    {RUSSIAN_CHARSET, 0x416, u"Cyrillic"},
    {GREEK_CHARSET, 0x3A9, u"Greek"},
    {TURKISH_CHARSET, 0x11F, u"Turkish"},
    {BALTIC_CHARSET, 0x123, u"Baltic"},
    {HEBREW_CHARSET, 0x5D0, u"Hebrew"},
    {ARABIC_CHARSET, 0x628, u"Arabic"},
    {VIETNAMESE_CHARSET, 0x1B0, u"Vietnamese"},
    {THAI_CHARSET, 0xE01, u"Thai"},
    {SHIFTJIS_CHARSET, 0x3042, u"Japanese"},
    {GB2312_CHARSET, 0x4F60, u"CHINESE_GB2312"},
    {CHINESEBIG5_CHARSET, 0x5011, u"CHINESE_BIG5"},
    {HANGUL_CHARSET, 0xAC00, u"Hangul"},
};

// One face of one font file, with what fontconfig tells of it. The file itself is read at the
// first Open, so listing hundreds of fonts stays cheap. Objects live on the heap behind
// unique_ptr, which keeps the plain pointers in FontList's tables valid while the vector of owners
// grows.
struct Installed {
  // Load takes a reference to it, so that it outlives the font set it came from.
  FcPattern* pattern = nullptr;
  std::vector<std::string> names;  // of the family; the last is the one that holds regular, bold and italic only
  std::string style, path;
  int index = 0, weight = FW_NORMAL, width = 100;
  bool italic = false, fixed = false, symbol = false, color = false;
  bool oldFormat = false;  // Type 1: a PDF file can't hold it as text
  // Borrowed from the pattern; it isn't destroyed separately.
  FcCharSet* characters = nullptr;
  unsigned characterCount = 0;
  std::unique_ptr<Face> face;
  // Tells a file that hasn't been tried from one that failed: opened without a face means
  // unreadable, and Nearest passes over such a font.
  bool opened = false;

  const Face* Open() {
    if (!opened) {
      // Set before the attempt, so that a broken file is tried once and Open's loop in FontList
      // comes to an end.
      opened = true;
      face = Face::Open(path, index);
      // Weight and slope from fontconfig replace what the face holds, so that matching and drawing
      // judge by the same values. For symbol it is enough that either source says so.
      if (face) face->weight = weight, face->italic = italic, face->symbol |= symbol;
    }
    return face.get();
  }
};

// Goes through QString so that letters beyond ASCII are lowered too. The keys of families_ are
// made with it, and a lookup must use the same function to find them.
std::string Lower(std::string_view name) {
  return QString::fromUtf8(name.data(), static_cast<qsizetype>(name.size())).toLower().toStdString();
}

// Gives an empty string when the property is missing or "which" lies past its last value; loops
// over family names use that as their end. The result is a copy, as the text itself belongs to the
// pattern.
std::string TextOf(FcPattern* pattern, const char* property, int which = 0) {
  FcChar8* text = nullptr;
  return FcPatternGetString(pattern, property, which, &text) == FcResultMatch ? reinterpret_cast<char*>(text) : "";
}

// Asked for as a double because fontconfig converts integers to it, so both ways of storing a
// number work. A fraction is cut off.
int NumberOf(FcPattern* pattern, const char* property, int otherwise) {
  double number = 0;
  return FcPatternGetDouble(pattern, property, 0, &number) == FcResultMatch ? static_cast<int>(number) : otherwise;
}

// A property that is missing counts as false.
bool Holds(FcPattern* pattern, const char* property) {
  FcBool value = FcFalse;
  return FcPatternGetBool(pattern, property, 0, &value) == FcResultMatch && value;
}

// The one list of fonts, loaded at first use. Match turns a font description into a face and
// MatchCharacter finds a face for a character that another lacks. Both open files on demand and
// remember answers in tables that hold plain pointers into fonts, so Reload has to empty all of
// those tables together.
class FontList {
 public:
  static FontList& Current() {
    static FontList list;
    return list;
  }

  // Grows with each Reload. LookOf compares it with the number kept in a font's look, and so
  // renews looks made from an older list when they are next asked for.
  int generation = 1;
  std::vector<std::unique_ptr<Installed>> fonts;
  std::vector<std::string> added;  // files of this program

  // Reads the list again. Faces that are in use stay open.
  void Reload() {
    ++generation;
    // Moved aside instead of destroyed: a FontLook holds a plain pointer to its face and may still
    // be in use until its font is looked up again.
    for (auto& font : fonts) retired_.push_back(std::move(font));
    fonts.clear();
    // These tables point at the old fonts or depend on what was installed. If they were kept,
    // lookups would go on finding retired faces, and Add would append the new ones behind them.
    families_.clear();
    order_.clear();
    bestFor_.clear();
    ofGenerics_.clear();
    substitutes_.clear();
    Load();
  }

  // After the font library has forgotten the program's own files.
  void RestoreAdded() {
    for (const std::string& path : added)
      FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str()));
    // Has to come after the files are registered, since Load sees what fontconfig knows at that
    // moment.
    Reload();
  }

  // Finds a family by any of its names in any language, whatever the case. Null means not
  // installed; the pointer holds until the next Reload.
  const std::vector<Installed*>* Family(std::string_view name) const {
    auto found = families_.find(Lower(name));
    return found == families_.end() ? nullptr : &found->second;
  }

  // The member of a family that comes nearest to a weight and slope, and has the character when one is given.
  static Installed* Nearest(const std::vector<Installed*>& family, int weight, bool italic, char32_t code = 0) {
    Installed* best = nullptr;
    int distance = INT32_MAX;
    for (Installed* font : family) {
      // A face that hasn't been opened yet stays a candidate, since nothing is known against it.
      if ((font->opened && !font->face) || (code && !FcCharSetHasChar(font->characters, code))) continue;
      // With bold upright wanted, a regular upright face is 300 away, a bold italic one 400, and a
      // bold one of width 75 is 25 * 20 = 500 away. So the regular face wins, to be emboldened
      // later, before slope or width goes wrong.
      int far = std::abs(font->weight - weight) + std::abs(font->width - 100) * 20 + (font->italic != italic ? 400 : 0);
      // When a font is installed twice, the file with more characters counts, or else the newer format.
      const auto rank = [](const Installed& one) { return std::pair(one.characterCount, !one.oldFormat); };
      // best is read only when the distances are equal, which can't happen before a first face has
      // been taken, as real distances stay far below INT32_MAX. On a full tie the earlier face
      // stays.
      if (far < distance || (far == distance && rank(*font) > rank(*best))) distance = far, best = font;
    }
    return best;
  }
  // The same, with its file open: one that can't be read is passed over.
  static Installed* Open(const std::vector<Installed*>& family, int weight, bool italic, char32_t code = 0) {
    // Each failed Open marks its font, so the next call of Nearest leaves it out and the loop ends
    // with a readable face or null.
    Installed* font = Nearest(family, weight, italic, code);
    while (font && !font->Open()) font = Nearest(family, weight, italic, code);
    return font;
  }

  // Tries in turn the name and its plainer forms with their relatives, the desktop's substitute, a
  // usual family of the right kind, and at last anything readable. Whatever it returns has been
  // opened, so its face isn't null; LookOf relies on that.
  Installed* Match(const LOGFONTW& font) {
    // Zero, which means "don't care" in a LOGFONT, and negative weights count as normal.
    const int weight = font.lfWeight > 0 ? std::min<int>(font.lfWeight, 1000) : FW_NORMAL;
    const bool italic = font.lfItalic != 0;
    std::string name = Lower(NameOf(font.lfFaceName));
    // Windows marks the variant of a font for vertical writing with a leading "@"; the family is
    // listed without it.
    if (name.starts_with('@')) name.erase(0, 1);
    int own = FW_NORMAL;  // the weight that the name says
    // "Calibri Light" is first looked for as it stands. Then WithoutCut makes it "calibri" and
    // sets own to 300, so that the lightest suitable Calibri or Carlito is sought. An empty name
    // skips the loop.
    for (std::string plainer = name; !plainer.empty(); plainer = WithoutCut(plainer, own)) {
      // Bold asked of a "light" name gives 700, and of a "black" name 900. A request of FW_NORMAL
      // or less leaves the weight to the name, so "semibold" with 400 gives 600.
      const int wanted = weight > FW_NORMAL ? std::max(weight, own) : own;
      if (Installed* found = Named(plainer, wanted, italic)) return found;
      // After the loop, name is the plainest form reached, and the desktop's rules are asked about
      // that one.
      name = plainer;
    }
    const int wanted = weight > FW_NORMAL ? std::max(weight, own) : own;

    // What the desktop's own rules say of this name, as long as it isn't a typewriter face where none was asked for.
    BYTE kind = font.lfPitchAndFamily & 0xF0;
    // The pitch in the lowest two bits overrules the family in the high ones: a fixed pitch asks
    // for a typewriter face whatever else is said.
    if ((font.lfPitchAndFamily & 3) == FIXED_PITCH) kind = FF_MODERN;
    // Script, decorative and unknown kinds are of no use for choosing below, so the name decides
    // instead.
    if (kind != FF_MODERN && kind != FF_ROMAN && kind != FF_SWISS) kind = KindIn(name);
    const auto [family, generic] = Substitute(name);
    if (kind == FF_DONTCARE) kind = generic;
    // An empty substitute isn't a key of families_, so Family gives null and the search goes on.
    // The pitch check works both ways: a proportional face is refused too where a typewriter face
    // was wanted.
    if (auto* own = Family(family))
      if (Installed* found = Open(*own, wanted, italic); found && found->fixed == (kind == FF_MODERN)) return found;
    // It knows nothing: then the faces that most documents are as wide as.
    for (const char* usual : {kind == FF_MODERN  ? "Liberation Mono"
                              : kind == FF_ROMAN ? "Liberation Serif"
                                                 : "Liberation Sans",
                              "DejaVu Sans"})
      if (auto* family = Family(usual))
        if (Installed* found = Open(*family, wanted, italic)) return found;
    // Last resort, without regard to weight or slope.
    for (auto& any : fonts)
      if (any->Open()) return any.get();
    return nullptr;
  }

  // The kind of letters of a font that goes by that name: FF_MODERN, FF_ROMAN, or FF_SWISS, as which all others count.
  static BYTE LettersOf(Installed& font, std::string_view name) {
    // Judged from the cheapest source to the dearest: the listed pitch, then the name, and the
    // file's own classification only when the name says nothing.
    if (font.fixed) return FF_MODERN;
    BYTE kind = KindIn(Lower(name));
    if (kind == FF_DONTCARE && font.Open()) kind = FamilyOf(*font.face);
    // A name such as "courier" on a face that isn't fixed gives FF_MODERN from KindIn, and ends up
    // as FF_SWISS here.
    return kind == FF_ROMAN ? FF_ROMAN : FF_SWISS;
  }

  // The best face that has a character, with letters of that kind if there is one, near to another face's weight and
  // slope.
  Installed* MatchCharacter(char32_t code, BYTE family, int weight, bool italic) {
    // Characters need 21 bits, so the kind fits above them: "a" with FF_SWISS (0x20) has the key
    // 0x20000061. A null result is stored as well, so a character that no font has is searched for
    // once per list.
    auto [found, isNew] = bestFor_.try_emplace(code | char32_t{family} << 24, nullptr);
    if (isNew) {
      // Sorting all fonts is put off until a character is first missing; Reload empties the order
      // again.
      if (order_.empty()) Sort();
      // Smileys and their kind are wanted in colour.
      bool inColor = code >= 0x1F000 && code < 0x1FB00;
      for (Installed* font : order_) {
        // The listed character set is asked first, because it needs no file. GlyphOf then confirms
        // that the opened face really maps the character.
        if (!FcCharSetHasChar(font->characters, code) || !font->Open() || !font->face->GlyphOf(code)) continue;
        // The first face that has the character is kept while the search goes on for one of the
        // wanted kind. If none comes, this one remains the answer.
        if (!found->second) found->second = font;
        if (inColor ? font->color : LettersOf(*font, font->names.back()) == family) {
          found->second = font;
          break;
        }
      }
    }
    if (!found->second) return nullptr;
    // bestFor_ knows nothing of weight and slope, so these are settled at each call among the
    // members of the found family that have the character.
    Installed* styled = Open(families_[Lower(found->second->names.back())], weight, italic, code);
    return styled ? styled : found->second;
  }

  // A name may fill all LF_FACESIZE places without a closing zero, so the length is bounded here.
  // The result is UTF-8, as in fontconfig.
  static std::string NameOf(const WCHAR* name) {
    int length = 0;
    while (length < LF_FACESIZE && name[length]) ++length;
    return QString(reinterpret_cast<const QChar*>(name), length).toStdString();
  }

 private:
  FontList() { Load(); }

  void Load() {
    FcPattern* all = FcPatternCreate();
    // The patterns that come back hold just these properties. One that Add reads must be named
    // here, or it will look missing and get its default.
    FcObjectSet* wanted =
        FcObjectSetBuild(FC_FAMILY, FC_FAMILYLANG, FC_STYLE, FC_FILE, FC_INDEX, FC_WEIGHT, FC_WIDTH, FC_SLANT,
                         FC_SPACING, FC_CHARSET, FC_OUTLINE, FC_COLOR, FC_SYMBOL, FC_VARIABLE, FC_FONTFORMAT, nullptr);
    // An empty pattern fits all fonts, and a null configuration means the current one.
    FcFontSet* set = FcFontList(nullptr, all, wanted);
    for (int i = 0; set && i < set->nfont; ++i) Add(set->fonts[i]);
    if (set) {
      // The patterns stay: the character sets are theirs.
      for (int i = 0; i < set->nfont; ++i) FcPatternReference(set->fonts[i]);
      // Gives back one reference for each pattern, so the references taken just before are what
      // keeps them alive.
      FcFontSetDestroy(set);
    }
    FcObjectSetDestroy(wanted);
    FcPatternDestroy(all);
  }

  void Add(FcPattern* pattern) {
    // Passes over variable fonts, and those with neither outlines nor colour, such as plain bitmap
    // fonts. Colour fonts may hold pictures in place of outlines and are let in.
    if (Holds(pattern, FC_VARIABLE) || !(Holds(pattern, FC_OUTLINE) || Holds(pattern, FC_COLOR))) return;
    auto font = std::make_unique<Installed>();
    // Nearest and MatchCharacter ask the character set without a check for null, so a font without
    // one is dropped before any table knows of it.
    if (FcPatternGetCharSet(pattern, FC_CHARSET, 0, &font->characters) != FcResultMatch) return;
    font->pattern = pattern;
    font->characterCount = FcCharSetCount(font->characters);
    font->oldFormat = TextOf(pattern, FC_FONTFORMAT) == "Type 1";
    font->path = TextOf(pattern, FC_FILE);
    font->style = TextOf(pattern, FC_STYLE);
    FcPatternGetInteger(pattern, FC_INDEX, 0, &font->index);
    // Fontconfig has its own scale, where regular is 80 and bold 200; this makes them 400 and 700,
    // comparable with lfWeight.
    font->weight = FcWeightToOpenType(NumberOf(pattern, FC_WEIGHT, FC_WEIGHT_REGULAR));
    font->width = NumberOf(pattern, FC_WIDTH, FC_WIDTH_NORMAL);
    // Oblique counts as italic too.
    font->italic = NumberOf(pattern, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
    // Takes in FC_CHARCELL, which is above FC_MONO, but not FC_DUAL, which is below it.
    font->fixed = NumberOf(pattern, FC_SPACING, FC_PROPORTIONAL) >= FC_MONO;
    font->symbol = Holds(pattern, FC_SYMBOL);
    font->color = Holds(pattern, FC_COLOR);
    // The font can be looked up under all its family names, but names keeps the English and
    // unlabelled ones, and the first in any case. So names is empty only for a font without a
    // family name, and names.back() can be used for all listed fonts.
    for (int i = 0; !TextOf(pattern, FC_FAMILY, i).empty(); ++i) {
      std::string language = TextOf(pattern, FC_FAMILYLANG, i), name = TextOf(pattern, FC_FAMILY, i);
      // The plain pointer stays right when ownership moves into fonts below, since the object
      // itself doesn't move.
      families_[Lower(name)].push_back(font.get());
      if (language.empty() || language.starts_with("en") || font->names.empty()) font->names.push_back(name);
    }
    if (!font->names.empty()) fonts.push_back(std::move(font));
  }

  // The family itself, or a relative that is installed.
  Installed* Named(const std::string& name, int weight, bool italic) {
    if (auto* family = Family(name))
      if (Installed* found = Open(*family, weight, italic)) return found;
    // Relatives are looked up with Family and not with Named, so "arial" and "helvetica", which
    // name each other, can't send the search in circles.
    for (const Relative& relative : relatives) {
      if (name != relative.family) continue;
      for (const char* other : relative.others)
        if (auto* family = other ? Family(other) : nullptr)
          if (Installed* found = Open(*family, weight, italic)) return found;
    }
    return nullptr;
  }

  // The family that the desktop's rules name in the place of another, empty when they know only its kind; and that.
  std::pair<std::string, BYTE> Substitute(const std::string& name) {
    constexpr size_t mostAsked = 500;  // each takes a millisecond; a file that names more fonts is no document
    if (const auto known = substitutes_.find(name); known != substitutes_.end()) return known->second;
    // Names already asked keep their answers. New ones get none, and Match goes on with the usual
    // families.
    if (substitutes_.size() == mostAsked) return {"", FF_DONTCARE};
    return substitutes_[name] = FindSubstitute(name);
  }
  // A desktop without a rule for a name still answers with its default font. To tell the two
  // apart, the answer is compared with what the bare generic names give.
  std::pair<std::string, BYTE> FindSubstitute(const std::string& name) {
    static constexpr std::pair<std::string_view, BYTE> generics[] = {
        {"serif", FF_ROMAN}, {"sans-serif", FF_SWISS}, {"monospace", FF_MODERN}};
    // Returns the family fontconfig would pick. If kind is given, it also takes the first generic
    // name among the families that the rules have added to the pattern.
    const auto match = [](const char* family, BYTE* kind) {
      FcPattern* pattern = FcPatternCreate();
      FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
      // Fontconfig expects both substitutions, in this order, before a match.
      FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
      FcDefaultSubstitute(pattern);
      std::string each;
      for (int i = 0; kind && *kind == FF_DONTCARE && !(each = TextOf(pattern, FC_FAMILY, i)).empty(); ++i)
        for (const auto& [generic, meant] : generics)
          if (each == generic) *kind = meant;
      FcResult result = FcResultNoMatch;
      FcPattern* match = FcFontMatch(nullptr, pattern, &result);
      std::string found = match ? TextOf(match, FC_FAMILY) : "";
      if (match) FcPatternDestroy(match);
      FcPatternDestroy(pattern);
      return found;
    };
    BYTE kind = FF_DONTCARE;
    std::string family = match(name.c_str(), &kind);
    // Unless that is all that was asked for, as by the desktop for its own texts.
    if (name.empty() || name.starts_with("sans") || name.starts_with("serif") || name.starts_with("mono"))
      return {family, kind};
    // Worked out once for each list, as each takes a full match. The generic names come from
    // literals, so data() ends in a zero.
    if (ofGenerics_.empty())
      for (const auto& [generic, meant] : generics) ofGenerics_.push_back(match(generic.data(), nullptr));
    // If "sans-serif" alone gives DejaVu Sans, then DejaVu Sans for an unknown name says nothing
    // about that name. The family is returned empty, and the kind still helps Match to choose.
    return {std::count(ofGenerics_.begin(), ofGenerics_.end(), family) ? "" : family, kind};
  }

  // Fonts in the order in which the desktop would look for a missing character.
  void Sort() {
    FcPattern* pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>("sans-serif"));
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    FcResult result = FcResultNoMatch;
    // FcFalse keeps fonts that add no characters to those before them. MatchCharacter needs them,
    // as one may have the right kind of letters where an earlier one doesn't.
    FcFontSet* sorted = FcFontSort(nullptr, pattern, FcFalse, nullptr, &result);
    // The sorted patterns aren't the ones Add has seen, so the fonts are recognized by file and
    // index. The index matters for collections, which hold several faces in one file.
    std::map<std::pair<std::string, int>, Installed*> byFile;
    for (auto& font : fonts) byFile[{font->path, font->index}] = font.get();
    for (int i = 0; sorted && i < sorted->nfont; ++i) {
      int index = 0;
      FcPatternGetInteger(sorted->fonts[i], FC_INDEX, 0, &index);
      // Fonts that Add turned away are missing from byFile and drop out of the order here.
      if (auto found = byFile.find({TextOf(sorted->fonts[i], FC_FILE), index}); found != byFile.end())
        order_.push_back(found->second);
    }
    if (sorted) FcFontSetDestroy(sorted);
    FcPatternDestroy(pattern);
  }

  // By name in lower case. The pointers don't own; fonts does.
  std::unordered_map<std::string, std::vector<Installed*>> families_;
  // Empty until MatchCharacter first needs it.
  std::vector<Installed*> order_;
  std::unordered_map<char32_t, Installed*> bestFor_;  // by character, with the kind of letters in the highest byte
  // Fonts of earlier lists, kept for the looks that still point to their faces.
  std::vector<std::unique_ptr<Installed>> retired_;
  std::vector<std::string> ofGenerics_;                                        // what the desktop takes for them
  std::unordered_map<std::string, std::pair<std::string, BYTE>> substitutes_;  // of names that aren't installed
};

// How the desktop wants its text to look.
FontLook::Smoothing DesktopSmoothing() {
  // Asked once and kept for the whole run; Reload doesn't renew it.
  static const FontLook::Smoothing smoothing = [] {
    FcPattern* pattern = FcPatternCreate();
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    FcResult result = FcResultNoMatch;
    FcPattern* match = FcFontMatch(nullptr, pattern, &result);
    // These hold when there is no match or the match doesn't say: smoothed, with an unknown order
    // of subpixels, which gives Grey.
    FcBool smooth = FcTrue;
    int order = FC_RGBA_UNKNOWN;
    if (match) {
      FcPatternGetBool(match, FC_ANTIALIAS, 0, &smooth);
      FcPatternGetInteger(match, FC_RGBA, 0, &order);
      FcPatternDestroy(match);
    }
    FcPatternDestroy(pattern);
    // Vertical subpixel orders have no look of their own here and give Grey too.
    return !smooth                ? FontLook::Sharp
           : order == FC_RGBA_RGB ? FontLook::SubpixelRgb
           : order == FC_RGBA_BGR ? FontLook::SubpixelBgr
                                  : FontLook::Grey;
  }();
  return smoothing;
}

// The font's file isn't opened for this.
BYTE KindOf(const Installed& font) {
  return font.fixed ? FF_MODERN | FIXED_PITCH : KindIn(Lower(font.names.back())) | VARIABLE_PITCH;
}

// Cuts names that are too long and ends them with a zero in either case. The size comes from the
// array's type, so a pointer can't be passed by mistake.
template <size_t size>
void CopyName(WCHAR (&to)[size], const QString& from) {
  size_t length = std::min<size_t>(static_cast<size_t>(from.size()), size - 1);
  std::copy_n(reinterpret_cast<const WCHAR*>(from.utf16()), length, to);
  to[length] = 0;
}

}  // namespace

const FontLook& LookOf(const Font& font) {
  FontList& list = FontList::Current();
  // A look stays with its font until the list changes. Callers may hold the reference as long as
  // that, but not across a renewal.
  if (font.look && font.look->generation == list.generation) return *font.look;
  const LOGFONTW& wanted = font.description;
  auto look = std::make_shared<FontLook>();
  look->generation = list.generation;
  Installed* match = list.Match(wanted);
  // A shared empty face stands in when no font can be read, so that look->face isn't null and
  // readers needn't check.
  static const Face nothing;
  const Face* face = look->face = match ? match->face.get() : &nothing;
  // Height zero asks for a default, here an em of 16.
  double height = wanted.lfHeight ? wanted.lfHeight : -16;
  // A negative height is the em itself; a positive one is the whole cell from ascent to descent.
  // For height 20, 2048 units per em and a cell of 2288 units, 20 * 2048 / 2288 = 17.9 gives an em
  // of 18.
  look->em = height < 0
                 ? -height
                 : std::max(1.0, std::floor(height * face->unitsPerEm / (face->winAscent + face->winDescent) + 0.5));
  // The wanted average width over the natural one. At an em of 20, an average of 1024 in 2048
  // units is 10 wide, so lfWidth 5 gives a stretch of 0.5. The sign of lfWidth doesn't count.
  if (wanted.lfWidth && face->averageWidth)
    look->stretch = std::fabs(wanted.lfWidth) * face->unitsPerEm / (face->averageWidth * look->em);
  const std::string name = FontList::NameOf(wanted.lfFaceName);
  look->meanings = SymbolsOf(Lower(name));
  // An installed font draws its own signs for these codes. If another stands in for it, its
  // letters have to be turned into real characters before a glyph is sought; meanings is kept in
  // both cases.
  if (!list.Family(name)) look->symbols = look->meanings;
  // Bold is imitated only where the face found isn't at least semibold, and the slant likewise
  // only where it isn't italic.
  look->embolden = wanted.lfWeight >= FW_SEMIBOLD && face->weight < FW_SEMIBOLD;
  look->slant = wanted.lfItalic && !face->italic;
  look->smoothing = wanted.lfQuality == NONANTIALIASED_QUALITY ? FontLook::Sharp : DesktopSmoothing();
  if (wanted.lfQuality == ANTIALIASED_QUALITY) look->smoothing = FontLook::Grey;
  // Judged by the name asked for, not the one found, so that characters from other fonts suit the
  // intended letters.
  if (match) look->family = FontList::LettersOf(*match, name);
  font.look = look;
  return *font.look;
}

namespace {

// A letter of a symbol font as the symbol. It may also stand in the private area, where symbol fonts have them.
char32_t SymbolFor(std::u32string_view symbols, char32_t code) {
  const char32_t letter = code >= 0xF000 && code < 0xF100 ? code - 0xF000 : code;
  // The table starts at 0x20: 0xF0B7 becomes 0xB7 and reads entry 0x97. A table that isn't empty
  // must therefore reach 0xFF, which makes 224 entries. Other codes come back unchanged, private
  // ones included.
  return !symbols.empty() && letter >= 0x20 && letter < 0x100 ? symbols[letter - 0x20] : code;
}

// Tries the font's own glyph, then blank and invisible characters, then a near twin in the same
// font, and other fonts last, as that search may open many files.
CharacterLook FindGlyph(const FontLook& look, char32_t code) {
  if (unsigned glyph = look.face->GlyphOf(code)) return {&look, glyph, look.Advance(glyph), true};

  // Characters that only take room, in parts of the em; and those that take none.
  struct Room {
    char32_t code;
    double ems;
  };
  static constexpr Room rooms[] = {{0x2000, 1 / 2.},  {0x2001, 1},      {0x2002, 1 / 2.},  {0x2003, 1},
                                   {0x2004, 1 / 3.},  {0x2005, 1 / 4.}, {0x2006, 1 / 6.},  {0x2007, 1 / 2.},
                                   {0x2008, 1 / 4.},  {0x2009, 1 / 5.}, {0x200A, 1 / 10.}, {0x202F, 1 / 5.},
                                   {0x205F, 4 / 18.}, {0x3000, 1}};
  // Reached only when the face has no glyph for the code. An em space at em 20 and stretch 0.5
  // advances by 10.
  for (const Room& room : rooms)
    if (code == room.code)
      return {&look, 0, static_cast<int>(std::floor(room.ems * look.em * look.stretch + 0.5)), false};
  // Controls, joiners, direction marks, variation selectors and the byte order mark. Without this,
  // they would be sought in other fonts or show up as a missing glyph.
  bool invisible = code < 0x20 || (code >= 0x7F && code < 0xA0) || (code >= 0x200B && code <= 0x200F) ||
                   (code >= 0x2028 && code <= 0x202E) || (code >= 0x2060 && code <= 0x206F) ||
                   (code >= 0xFE00 && code <= 0xFE0F) || code == 0xFEFF;
  if (invisible) return {&look, 0, 0, false};
  // A no-break space can be drawn as a space, and soft or special hyphens as "-", which keeps them
  // in the font of their neighbours.
  char32_t twin = code == 0xA0 ? ' ' : code == 0xAD || code == 0x2010 || code == 0x2011 ? '-' : 0;
  if (twin)
    if (unsigned glyph = look.face->GlyphOf(twin)) return {&look, glyph, look.Advance(glyph), true};

  // What the text looks like, imitation included, so that a bold or slanted neighbour is sought
  // even when the main face is neither.
  int weight = look.embolden ? FW_BOLD : look.face->weight;
  bool italic = look.slant || look.face->italic;
  Installed* other = FontList::Current().MatchCharacter(code, look.family, weight, italic);
  // No font has it: glyph 0, the mark for missing glyphs, in the font's own face.
  if (!other) return {&look, 0, look.Advance(0), true};
  const Face* face = other->face.get();
  FontLook* substitute = nullptr;
  // One look for each substitute face is kept with the main look. Results point to it, and as each
  // is held by unique_ptr, it stays in place when the vector grows.
  for (auto& known : look.substitutes)
    if (known->face == face) substitute = known.get();
  if (!substitute) {
    substitute = look.substitutes.emplace_back(std::make_unique<FontLook>()).get();
    substitute->face = face;
    substitute->em = look.em;
    substitute->stretch = look.stretch;
    // Judged anew for this face: if the main font is emboldened but this one is really bold, it
    // isn't thickened a second time.
    substitute->embolden = weight >= FW_SEMIBOLD && face->weight < FW_SEMIBOLD;
    substitute->slant = italic && !face->italic;
    substitute->smoothing = look.smoothing;
    substitute->generation = look.generation;
  }
  unsigned glyph = face->GlyphOf(code);
  return {substitute, glyph, substitute->Advance(glyph), true};
}

}  // namespace

CharacterLook FindCharacter(const FontLook& look, char32_t code) {
  // Two translations of the same code: symbols chooses what is drawn, and meanings below what the
  // character is reported as. They differ when the symbol font itself is installed.
  CharacterLook found = FindGlyph(look, SymbolFor(look.symbols, code));
  found.code = SymbolFor(look.meanings, code);
  if (IsAccent(code)) found.advance = 0;  // whatever the font says
  return found;
}

// Without a name, each family is reported by one face; with a name, all faces of that family are.
// Each face is reported once for each character set it covers, in the order of samples.
int EnumFontFamiliesExW(HDC, const LOGFONTW* font, FONTENUMPROCW callback, LPARAM param, DWORD) {
  FontList& list = FontList::Current();
  std::string wanted = font ? FontList::NameOf(font->lfFaceName) : "";
  std::map<std::string, std::vector<Installed*>> families;
  for (auto& installed : list.fonts)
    if (wanted.empty() || Lower(wanted) == Lower(installed->names.back()))
      families[installed->names.back()].push_back(installed.get());

  for (auto& [name, members] : families) {
    std::vector<Installed*> faces = members;
    // Null when all members have turned out unreadable, hence the check in the loop.
    if (wanted.empty()) faces = {FontList::Nearest(members, FW_NORMAL, false)};
    for (Installed* face : faces) {
      if (!face) continue;
      ENUMLOGFONTEXW entry;
      TEXTMETRICW metrics;
      QString family = QString::fromStdString(name), style = QString::fromStdString(face->style);
      CopyName(entry.elfLogFont.lfFaceName, family);
      CopyName(entry.elfFullName, style.isEmpty() || style == "Regular" ? family : family + ' ' + style);
      CopyName(entry.elfStyle, style);
      entry.elfLogFont.lfWeight = metrics.tmWeight = face->weight;
      entry.elfLogFont.lfItalic = metrics.tmItalic = face->italic ? 255 : 0;
      entry.elfLogFont.lfPitchAndFamily = KindOf(*face);
      // TMPF_FIXED_PITCH means the opposite of its name: Windows sets it for fonts of variable
      // pitch.
      metrics.tmPitchAndFamily = static_cast<BYTE>((entry.elfLogFont.lfPitchAndFamily & 0xF0) |
                                                   (face->fixed ? 0 : TMPF_FIXED_PITCH) | TMPF_VECTOR | TMPF_TRUETYPE);
      for (const Sample& sample : samples) {
        BYTE charset = face->symbol ? SYMBOL_CHARSET : sample.charset;
        // A symbol font needn't have the sample character; it passes with the first sample and
        // leaves the loop after one report.
        if (!face->symbol && !FcCharSetHasChar(face->characters, sample.code)) continue;
        if (font && font->lfCharSet != DEFAULT_CHARSET && font->lfCharSet != charset) continue;
        entry.elfLogFont.lfCharSet = metrics.tmCharSet = charset;
        CopyName(entry.elfScript, face->symbol ? QString("Symbol") : QString::fromUtf16(sample.script));
        int more = callback(&entry.elfLogFont, &metrics, TRUETYPE_FONTTYPE, param);
        // A zero from the callback ends the whole enumeration, not just this family.
        if (!more) return 0;
        if (face->symbol) break;
      }
    }
  }
  return 1;
}

std::vector<FontFamilyFiles> ListFontFiles() {
  FontList& list = FontList::Current();
  std::map<std::string, FontFamilyFiles> families;
  for (const auto& font : list.fonts) {
    // Names that differ in case share one entry, which shows the spelling met first.
    for (const std::string& name : font->names) families.try_emplace(Lower(name), FontFamilyFiles{name});
  }
  std::vector<FontFamilyFiles> result;
  for (auto& [name, files] : families) {
    // Bit 0 of the index means bold and bit 1 italic, so 3 is bold italic.
    for (size_t style = 0; style < files.Paths.size(); ++style) {
      // Nearest gives the closest member, so a family without a bold face has its regular file
      // under bold as well. Family can't be null here, because Add registered all these names.
      if (const Installed* font = FontList::Nearest(*list.Family(name), style & 1 ? FW_BOLD : FW_NORMAL, style & 2))
        files.Paths[style] = font->path;
    }
    if (!files.Paths[0].empty()) result.push_back(std::move(files));
  }
  return result;
}

// Returns the number of faces listed from the file: several for a collection, and 0 if fontconfig
// refuses it or Add passes over its fonts.
int AddFontResourceW(const WCHAR* file) {
  std::string path = QString::fromUtf16(file).toStdString();
  FontList& list = FontList::Current();
  if (!FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str()))) return 0;
  // Remembered because fontconfig forgets such files when it is cleared or started anew, and
  // RestoreAdded has to name them again.
  list.added.push_back(path);
  list.Reload();
  return static_cast<int>(
      std::count_if(list.fonts.begin(), list.fonts.end(), [&](auto& f) { return f->path == path; }));
}

BOOL RemoveFontResourceW(const WCHAR* file) {
  std::string path = QString::fromUtf16(file).toStdString();
  FontList& list = FontList::Current();
  // The path must be spelled as it was when added. A file added twice loses one entry and stays
  // available through the other.
  auto found = std::find(list.added.begin(), list.added.end(), path);
  if (found == list.added.end()) return 0;
  list.added.erase(found);
  // Fontconfig can't drop a single file, so all are cleared and the remaining ones registered
  // again. The entry has to be erased before that, or it would come back.
  FcConfigAppFontClear(nullptr);
  list.RestoreAdded();
  return 1;
}

bool RescanFonts() {
  // Starting anew is costly and loses the program's own files, so it is done only when the
  // configuration or font folders have changed. False means that the list is as it was.
  if (FcConfigUptoDate(nullptr) || !FcInitReinitialize()) return false;
  FontList::Current().RestoreAdded();
  return true;
}

bool IsCharacterInstalled(char32_t code) {
  // The kind of letters affects which face is preferred, not whether one is found. The answer is
  // remembered for later drawing.
  return FontList::Current().MatchCharacter(code, FF_SWISS, FW_NORMAL, false);
}

bool IsFaceInstalled(std::u16string_view name) {
  // Tells whether the family is listed under that very name; relatives and substitutes don't
  // count.
  return FontList::Current().Family(QString::fromUtf16(name.data(), std::ssize(name)).toStdString());
}
