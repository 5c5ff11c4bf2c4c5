// styles.xml and numbering.xml.
#include <set>
#include <unordered_set>

#include "document/model/Placeholders.h"
#include "document/model/StyledTexts.h"
#include "formats/interchange/docx/Writer.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

// Writes the style sheet, the font table and the numbering. PrepareStyles must run first: it gives
// out the ids and works out the full formats in styles_, notes_ and charStyles_, which WriteStyles
// and WriteNumbering use to refer from one entry to another. The lists come from lists_,
// listNumbers_ and apart_, which must be filled by then and stay unchanged, since list numbers
// follow from positions in them. NumberOfList and WriteNumbering have to agree on this count.
constexpr int32_t DefaultSize = 20;

// Hands out style ids that differ even when case is ignored. The order of calls matters: whoever
// asks first gets the plain id, and later ones with the same letters get a counted one.
class TStyleIds {
 public:
  // The letters and digits of the name, where these are still free.
  std::u16string Make(std::u16string_view name) {
    // "Heading 1" becomes Heading1. If that is taken already, or a name has no Latin letter or
    // digit, the id is Style0, then Style1 and so on; the loop also skips a counted id that some
    // style's name has claimed.
    std::u16string id;
    for (const char16_t c : name) {
      if ((c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z')) id += c;
    }
    while (id.empty() || !taken_.insert(LowerCaseW(id)).second) id = Utf8ToWide("Style" + std::to_string(counter_++));
    return id;
  }

 private:
  std::unordered_set<std::u16string> taken_;
  int counter_ = 0;
};

// The name has to be the first child, so callers add the base, links and properties after this.
TXML* AddStyle(TXML* root, std::string_view type, bool isDefault, std::u16string_view id, std::u16string_view name) {
  TXML* style = root->AddChild("w:style");
  style->AddAttr("w:type", type);
  if (isDefault) style->AddAttrInt("w:default", 1);
  style->AddAttrW("w:styleId", id);
  AddVal(style, "w:name", name);
  return style;
}

// Of the built-in styles, Word's gallery offers those that are chosen by hand.
bool IsInGallery(const TStyle& style) {
  constexpr int32_t caption = 34, title = 62, subtitle = 74;
  return style.Id <= siHeading9 || style.Id == caption || style.Id == title || style.Id == subtitle;
}

std::u16string NumberTextOf(const TListLevel& level) {
  // Symbol letters are shifted only if the level names a font itself and that font is a symbol
  // font.
  const bool symbols = level.CharFormat[cpFont] != Unset && FontManager->FontOf(level.CharFormat)->Symbol;
  std::u16string text;
  for (const char16_t c : level.NumberText) {
    // Characters below LevelCount aren't text but stand for the number of a level, counted from 0,
    // whereas the format counts from 1: the characters 0, point, 1 become "%1.%2".
    if (c < TAutoList::LevelCount) {
      text.append({u'%', static_cast<char16_t>(u'1' + c)});
    } else {
      // Codes from the space up to 0xFF move to the symbol page, so 0xB7 becomes SymbolPage +
      // 0xB7. Others pass unchanged, among them those that lie on that page already.
      text += symbols && c >= u' ' && c <= 0xFF ? static_cast<char16_t>(c + SymbolPage) : c;
    }
  }
  return text;
}

int LevelCountOf(const TAutoList& list) { return list.SingleLevel ? 1 : TAutoList::LevelCount; }

}  // namespace

// --- Styles

void TWriter::PrepareStyles() {
  defaultChar_ = DefaultCharFormat();
  // The language of the first paragraph becomes the default, unless it is NoProofing or below. The
  // document must have at least one paragraph.
  const int32_t language = doc_.Pars[0]->GetPlainFormat(0)[cpLanguage];
  if (language > NoProofing) defaultChar_[cpLanguage] = language;
  TStyleIds ids;
  // The ids are made for all styles before any is written, because a style may name a later one as
  // its base or successor. styles_ keeps the order of the document, so an index into one fits the
  // other.
  for (int i = 0; i < doc_.Styles.Count(); i++) {
    const TStyle& style = *doc_.Styles[i];
    TStyleInfo& info = styles_.emplace_back();
    info.Id = ids.Make(style.StoredName);
    // Unlike the style's own format, info holds what is in force after inheritance and defaults.
    // WriteStyle compares the two to find what must be spelled out.
    style.ResolveFormat(&info.Char, nullptr, TStyle::FromUnset | TStyle::KeepLanguage);
    FillUnsetCharProps(info.Char, defaultChar_);
    style.ResolveFormat(nullptr, &info.Par);
    FillUnsetParProps(info.Par, DefaultParFormat());
  }
  notes_[0].StyleId = ids.Make(u"FootnoteReference");
  notes_[1].StyleId = ids.Make(u"EndnoteReference");
  notes_[0].NumberStyleId = ids.Make(u"FootnoteCharacters");
  notes_[1].NumberStyleId = ids.Make(u"EndnoteCharacters");
  for (const int32_t style : GetWrittenCharStyles(doc_)) {
    const std::u16string& name = GetCharStyleName(style);
    // A character style may share its name with a paragraph style, whose index is kept for the
    // link. As that one asked first, a paragraph style "Quote" has the id Quote, and the character
    // style gets a counted one.
    charStyles_[style] = {ids.Make(name), doc_.Styles.FindStyle(name)};
  }
}

void TWriter::WriteStyles() {
  TXML* root = out_.AddPart("styles", "w:styles").Tree.Root();
  TXML* defaults = root->AddChild("w:docDefaults");
  // These defaults must match what WriteStyle assumes: a style without a base states its size only
  // where it differs from DefaultSize.
  WriteRunProps(defaults->AddChild("w:rPrDefault"),
                {{cpFont, defaultChar_[cpFont]}, {cpSize, DefaultSize}, {cpLanguage, defaultChar_[cpLanguage]}});
  WriteParProps(defaults->AddChild("w:pPrDefault"),
                {{{ppLineSpacing, 240}, {ppLineSpacingMultiple, 1}, {ppWidowControl, 0}}});
  if (doc_.DefaultLanguage != 0) AddOwnItem(defaults, "vlt:defLang", std::to_string(doc_.DefaultLanguage));
  for (int i = 0; i < doc_.Styles.Count(); i++) WriteStyle(root, i);
  for (size_t i = 0; i < notes_.size(); i++) {
    const TCharFormat& format = doc_.*NoteKinds[i].Format;
    // An unused reference style is skipped only while it is plain superscript; a changed look is
    // kept even without notes.
    if (!notes_[i].Used && format == TCharFormat{{cpVertPos, vpSuperscript}}) continue;
    WriteRunProps(AddStyle(root, "character", false, notes_[i].StyleId, NoteKinds[i].StyleName), format);
  }
  // LibreOffice gives the numbers in the notes the look of the last style that it takes for theirs.
  for (const bool endnotes : {false, true}) {
    // Has to come after the reference styles above, as the last one decides. The flag doubles as
    // the index: false is footnotes, true is endnotes.
    if (NoteReferenceStyleName(doc_, endnotes).ends_with(u"Anchor"))
      AddStyle(root, "character", false, notes_[endnotes].NumberStyleId,
               endnotes ? u"Endnote Characters" : u"Footnote Characters");
  }
  for (const auto& [number, style] : charStyles_) {
    const bool linked = style.ParStyle >= 0;
    // The paragraph style already bears the plain name, so a linked character style gets a suffix
    // to keep the two apart. WriteStyle writes the link in the other direction.
    TXML* node = AddStyle(root, "character", false, style.Id, GetCharStyleName(number) + (linked ? u" Car" : u""));
    if (linked) AddVal(node, "w:link", styles_[static_cast<size_t>(style.ParStyle)].Id);
    if (number != PlaceholderStyle) node->AddAttrInt("w:customStyle", 1);
  }
}

void TWriter::WriteStyle(TXML* root, int index) {
  const TStyle& style = *doc_.Styles[index];
  const TStyleInfo& info = styles_[static_cast<size_t>(index)];
  const TStyleInfo* base = style.BasedOn >= 0 ? &styles_[static_cast<size_t>(style.BasedOn)] : nullptr;
  TXML* node = AddStyle(root, "paragraph", index == 0, info.Id,
                        style.IsLowerCaseBuiltin() ? LowerCaseW(style.StoredName) : style.StoredName);
  if (base) AddVal(node, "w:basedOn", base->Id);
  // A style that is followed by itself needs no entry, since that is what a missing one means.
  if (style.NextStyle >= 0 && style.NextStyle != index)
    AddVal(node, "w:next", styles_[static_cast<size_t>(style.NextStyle)].Id);
  const auto linked = std::ranges::find(charStyles_, index, [](const auto& each) { return each.second.ParStyle; });
  if (linked != charStyles_.end()) AddVal(node, "w:link", linked->second.Id);
  if (IsInGallery(style)) node->AddChild("w:qFormat");

  // A reader hands down what our styles don't, and takes each of two properties that go together by itself.
  TParFormat par = style.ParFormat;
  // What a reader would assume if the style said nothing: the full format of the base, or the
  // defaults without one.
  const TParFormat& inherited = base ? base->Par : DefaultParFormat();
  const auto writeBoth = [&](TParProp one, TParProp other) {
    par.Set(one, info.Par[one]);
    par.Set(other, info.Par[other]);
  };
  // If the base has a first indent of -360 and the style sets just a left indent of 720, both are
  // written, the first indent as resolved in info.
  if (par[ppFirstIndent] != Unset || (par[ppLeftIndent] != Unset && inherited[ppFirstIndent] != 0))
    writeBoth(ppFirstIndent, ppLeftIndent);
  if (par[ppLineSpacing] != Unset || par[ppLineSpacingMultiple] != Unset)
    writeBoth(ppLineSpacing, ppLineSpacingMultiple);
  // Body text has to be stated as well when the base has an outline level, or the style would
  // inherit that level.
  const bool outlined = info.Par[ppOutlineLevel] != BodyText || inherited[ppOutlineLevel] != BodyText;
  par.Set(ppOutlineLevel, outlined ? info.Par[ppOutlineLevel] : Unset);
  // A style without a list below a base with one writes its resolved value too, so that it doesn't
  // silently take over the list. The level is written only together with a list of the style's
  // own.
  par.Set(ppList, style.HasList() || inherited[ppList] != 0 ? info.Par[ppList] : Unset);
  par.Set(ppListLevel, style.HasList() ? info.Par[ppListLevel] : Unset);
  for (const TParProp prop : {ppStyle, ppCollapsed}) par.Set(prop, Unset);
  WriteParProps(node, {par, inherited});

  // Some readers take a flag that a style repeats for its opposite.
  TCharFormat chars = style.CharFormat;
  // Without a base the size would fall back to the document default, so a resolved 24 is written
  // even if the style itself leaves it unset.
  if (!base && info.Char[cpSize] != DefaultSize) chars[cpSize] = info.Char[cpSize];
  for (const auto& [name, flag] : CharFlags) {
    // Drops a flag only if it is on in both; one that turns off what the base turns on is still
    // written.
    if (base && chars[flag] == 1 && base->Char[flag] == 1) chars[flag] = Unset;
  }
  WriteRunProps(node, chars);
  if (style.HotKey != 0) AddOwnItem(node, "vlt:hotKey", std::to_string(style.HotKey));
}

// What other machines may lack as this one does, and how to read letters of symbol fonts.
void TWriter::WriteFontTable() {
  // Collects fonts from styles, list levels and the font tags in the text. The set names each font
  // once and in a fixed order. Unset is dropped before the lookup, as it is no font.
  std::set<int32_t> used;
  for (int i = 0; i < doc_.Styles.Count(); i++) used.insert(doc_.Styles[i]->CharFormat[cpFont]);
  for (const TAutoList* list : lists_) {
    for (const TListLevel& level : list->Levels) used.insert(level.CharFormat[cpFont]);
  }
  for (int i = 0; i < doc_.Pars.Count(); i++) {
    for (const TContentItem& item : doc_.Pars[i]->Content) {
      if (item.IsTag(cpFont)) used.insert(static_cast<int32_t>(item.Value));
    }
  }
  used.erase(Unset);
  // The part is made with the first font that needs an entry, so a document with none gets no font
  // table.
  TXML* table = nullptr;
  for (const int32_t font : used) {
    const TRegFont& face = *FontManager->FontOf({{cpFont, font}});
    if (face.Available && !face.Symbol) continue;
    if (!table) table = out_.AddPart("fontTable", "w:fonts").Tree.Root();
    TXML* node = table->AddChild("w:font");
    node->AddAttrW("w:name", face.Name);
    if (face.Symbol) AddVal(node, "w:charset", u"02");
    if (face.Available) continue;
    // Family and pitch share one byte as in Windows: 0x22 splits into the family 0x20 and the
    // pitch 2. An available symbol font doesn't get here; its character set is enough.
    AddVal(node, "w:family", NameOf(FontFamilies, face.PitchFamily & 0xF0));
    AddVal(node, "w:pitch", NameOf(FontPitches, face.PitchFamily & 3));
  }
}

// --- Lists

namespace {

// Other programs also count in the ways from 10 on, of which this one knows only 22 and 23.
constexpr std::u16string_view OtherNumberStyles[] = {u"ideographDigital",
                                                     u"japaneseCounting",
                                                     u"aiueo",
                                                     u"iroha",
                                                     u"decimalFullWidth",
                                                     u"decimalHalfWidth",
                                                     u"japaneseLegal",
                                                     u"japaneseDigitalTenThousand",
                                                     u"decimalEnclosedCircle",
                                                     u"decimalFullWidth2",
                                                     u"aiueoFullWidth",
                                                     u"irohaFullWidth",
                                                     u"decimalZero",
                                                     u"bullet",
                                                     u"ganada",
                                                     u"chosung",
                                                     u"decimalEnclosedFullstop",
                                                     u"decimalEnclosedParen",
                                                     u"decimalEnclosedCircleChinese",
                                                     u"ideographEnclosedCircle",
                                                     u"ideographTraditional",
                                                     u"ideographZodiac",
                                                     u"ideographZodiacTraditional",
                                                     u"taiwaneseCounting",
                                                     u"ideographLegalTraditional",
                                                     u"taiwaneseCountingThousand",
                                                     u"taiwaneseDigital",
                                                     u"chineseCounting",
                                                     u"chineseLegalSimplified",
                                                     u"chineseCountingThousand"};

// The table is indexed by style minus 10, so its order is binding: 22 gives entry 12, decimalZero.
// A style below 10 wraps to a huge unsigned value, so the one comparison rejects both ends. The
// rest go through NumberStyles, with the bullet styles taken as one.
std::u16string_view NumberStyleName(int32_t style) {
  constexpr int32_t first = 10;
  const auto other = static_cast<size_t>(style - first);
  if (other < std::size(OtherNumberStyles)) return OtherNumberStyles[other];
  return NameOf(NumberStyles, IsBulletStyle(style) ? nsBullet : style);
}

}  // namespace

// Finds the first level that counts on across outer items and whose levels, from there down, can
// live in a list of their own. Returns 0 if there is none or if parting them would change the
// numbers. Level 0 is never searched, so 0 can't be mistaken for a find.
int FindLevelsApart(const TDocModel& doc, const TAutoList& list) {
  const auto countsOn = [](const TListLevel& level) { return level.NoRestart && level.RestartAfter == 0; };
  const auto found = std::find_if(list.Levels.begin() + 1, list.Levels.end(), countsOn);
  if (list.SingleLevel || found == list.Levels.end()) return 0;
  const auto first = static_cast<int>(found - list.Levels.begin());
  int last = first;
  bool hasOuter = false;
  std::array<bool, TAutoList::LevelCount> used{};
  for (int par = 0; par < doc.Pars.Count(); par++) {
    if (doc.Pars[par]->GetList() != &list) continue;
    const int level = std::clamp(doc.Pars[par]->Format[ppListLevel], 0, TAutoList::LevelCount - 1);
    // With first at 1, items on levels 0, 1, 2 pass, but 0 followed directly by 2 fails. last
    // starts at first, so a list that opens on a deeper level passes.
    if (level > first && last < first) return 0;  // it begins anew below an outer item
    last = level;
    hasOuter |= level < first;
    used[static_cast<size_t>(level)] = true;
  }
  for (int level = first; level < TAutoList::LevelCount; level++) {
    // A level counts if a paragraph uses it or a style is tied to it; what an idle level contains
    // is no obstacle.
    const bool matters = used[static_cast<size_t>(level)] ||
                         doc.Styles.IndexOfListLevel(static_cast<int32_t>(list.Handle()), level) >= 0;
    // A text that shows an outer number, such as "1.2" on level 1, can't be parted, because the
    // separate list wouldn't know the count of level 0.
    const auto isOuter = [&](char16_t c) { return c < first; };
    if (matters && (list.Level(level).PictureBullet || std::ranges::any_of(list.Level(level).NumberText, isOuter)))
      return 0;
  }
  // Parting is pointless unless the list has both outer items and items on the level itself.
  return hasOuter && used[static_cast<size_t>(first)] ? first : 0;
}

// Numbers start at 1, so 0 means no list. Parted levels are numbered behind all lists: with three
// lists, the first entry of apart_ gets 3 + 0 + 1 = 4 from its first level on, while the levels
// above keep the list's own number.
int TWriter::NumberOfList(int32_t handle, int level) const {
  const auto number = listNumbers_.find(handle);
  if (number == listNumbers_.end()) return 0;
  const auto apart = std::ranges::find(apart_, lists_[static_cast<size_t>(number->second) - 1], &TLevelsApart::List);
  if (apart == apart_.end() || level < apart->First) return number->second;
  return static_cast<int>(lists_.size() + static_cast<size_t>(apart - apart_.begin())) + 1;
}

// The children follow the schema's order. picture is the id for this level's bullet, if it has
// one, and number is the definition being written, which matters for lists that are written twice.
void TWriter::WriteLevel(TXML* parent, const TAutoList& list, int index, int picture, int number) {
  const TListLevel& level = list.Level(index);
  TXML* node = parent->AddChild("w:lvl");
  node->AddAttrInt("w:ilvl", index);
  AddVal(node, "w:start", level.Start);
  AddVal(node, "w:numFmt", NumberStyleName(level.NumberStyle));
  // Without this entry a level restarts after any higher one; a value of 0 means that it never
  // does.
  if (level.NoRestart) AddVal(node, "w:lvlRestart", level.RestartAfter);
  const auto handle = static_cast<int32_t>(list.Handle());
  int style = doc_.Styles.IndexOfListLevel(handle, index);
  // Styles that are based on the one with the number only inherit it.
  for (int base = style; base >= 0; base = doc_.Styles[base]->BasedOn) {
    const TParFormat& par = doc_.Styles[base]->ParFormat;
    if (par[ppList] == handle && par[ppListLevel] == index) style = base;
  }
  // A parted list has two definitions, but a style may be tied to one only: the one that
  // NumberOfList names for this level.
  if (style >= 0 && NumberOfList(handle, index) == number)
    AddVal(node, "w:pStyle", styles_[static_cast<size_t>(style)].Id);
  if (level.Legal) AddFlag(node, "w:isLgl");
  AddVal(node, "w:suff", NameOf(NumberFollowers, level.Follow));
  AddVal(node, "w:lvlText", NumberTextOf(level));
  if (level.PictureBullet) AddVal(node, "w:lvlPicBulletId", picture);
  AddVal(node, "w:lvlJc", NameOf(Alignments, level.Alignment));
  TParFormat format = level.ParFormat;
  // Cleared in a copy, as a level can't point to a style or a list through its own paragraph
  // properties.
  for (const TParProp prop : {ppStyle, ppList, ppListLevel, ppCollapsed}) format.Set(prop, Unset);
  WriteParProps(node, {format});
  WriteRunProps(node, level.CharFormat);
}

void TWriter::WriteNumbering() {
  // Without lists no part is made. Otherwise the order is set by the schema: picture bullets, then
  // definitions, then the instances that refer to them.
  if (lists_.empty()) return;
  TOutputPart& part = out_.AddPart("numbering", "w:numbering");
  int picture = 0;
  for (const TAutoList* list : lists_) {
    for (int i = 0; i < LevelCountOf(*list); i++) {
      if (!list->Level(i).PictureBullet) continue;
      TXML* bullet = part.Tree->AddChild("w:numPicBullet");
      bullet->AddAttrInt("w:numPicBulletId", picture++);
      WritePictureBullet(part, bullet, *list->Level(i).PictureBullet);
    }
  }
  // Counting starts over, because the definitions of lists_ meet the bullets in the same order as
  // the loop above. If the first list has bullets on levels 0 and 2, these are 0 and 1, and the
  // next list goes on with 2.
  picture = 0;
  int number = 0;
  const auto writeDefinition = [&](const TAutoList& list) {
    TXML* abstract = part.Tree->AddChild("w:abstractNum");
    abstract->AddAttrInt("w:abstractNumId", ++number);
    AddVal(abstract, "w:multiLevelType", list.SingleLevel ? u"singleLevel" : u"multilevel");
    for (int i = 0; i < LevelCountOf(list); i++) {
      WriteLevel(abstract, list, i, picture, number);
      if (list.Level(i).PictureBullet) picture++;
    }
  };
  // The lists come first and the parted ones after them, which is the numbering that NumberOfList
  // computes.
  for (const TAutoList* list : lists_) writeDefinition(*list);
  for (const TLevelsApart& levels : apart_) writeDefinition(*levels.List);
  // Each definition has one instance with the same number, so paragraphs can use the result of
  // NumberOfList directly.
  for (int i = 1; i <= number; i++) {
    TXML* instance = part.Tree->AddChild("w:num");
    instance->AddAttrInt("w:numId", i);
    AddVal(instance, "w:abstractNumId", i);
    // Numbers beyond the lists belong to parted levels, and note the number of the list they came
    // from: with three lists, 4 gives position 3 and thus the first entry of apart_.
    if (const auto apart = static_cast<size_t>(i) - 1; apart >= lists_.size())
      AddOwnItem(instance, "vlt:partOf",
                 std::to_string(listNumbers_.at(static_cast<int32_t>(apart_[apart - lists_.size()].List->Handle()))));
  }
}

}  // namespace docx
