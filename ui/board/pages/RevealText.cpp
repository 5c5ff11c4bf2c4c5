/*
 * Turns the formatting of a part of the document, or the comparison of two fragments, into
 * marked-up text and a list of targets for its links. BuildRevealGroups lets TInspector analyse
 * the ranges once, in its constructor, and then write the groups that are open; BuildComparison
 * lets TComparer ask for fragments or write their differences. Both writers add a target first and
 * then write the link with its index, so text and targets belong together and are returned as one.
 * Which part is described follows from the settings, the selection and the field being edited.
 */
#include "ui/board/pages/RevealText.h"

#include "commands/DisabledReasons.h"
#include "document/model/FieldTypes.h"
#include "document/view/SelectionQueries.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "ui/board/BoardText.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/viewers/Markup.h"

namespace {

// The order counts: a group's value is its bit among the open groups and its place in
// FormattingGroups, and those from gFields on are headings inside another group.
enum TGroup { gFont, gParagraph, gStyles, gLanguages, gObjects, gFields, gUnusedStyles, gBrokenLinks };

// Places in ObjectKinds. The first ones are special characters.
constexpr int SpecialCodes[] = {scSectionBreak, scColumnBreak,   scPageBreak,      scLineBreak, scTab,
                                scNoBreakSpace, scNoBreakHyphen, 0x2014,           0x2013,      0x2003,
                                0x2002,         0x2005,          scOptionalHyphen, scShape};
// Numbers go on after the 14 special characters, so okFloating is 14 and okRules 15. A kind below
// okFloating is thus also a place in SpecialCodes. A code added there moves the later kinds, and
// ObjectKinds has to follow.
enum TObjectKind {
  okFloating = std::size(SpecialCodes),
  okRules,
  okTables,
  okFootnotes,
  okEndnotes,
  okHyperlinks,
  okDropCaps
};

// What tells the groups of characters and of paragraphs apart.
struct TFormatKind {
  // Starts the keys of the lists, so that a font value and a paragraph value can't share one in
  // openLists.
  const char* Key;
  // Indexed by the subject.
  const char* const* MatchesStyles;
  // The constants below fill these by position, and as they share one type, a changed order would
  // compile and mix up the links.
  TRevealLink Subject, Edit, EditOne, EditOfStyle, Style, Remove, RemoveOne, IntoStyle;
};
constexpr TFormatKind FontKind{"font/",           FontMatchesStyles, rlSubjectFont, rlFont,
                               rlFontOfOne,       rlFontOfStyle,     rlStyleOfFont, rlRemoveFont,
                               rlRemoveFontOfOne, rlFontIntoStyle};
constexpr TFormatKind ParagraphKind{"par/",
                                    ParagraphMatchesStyles,
                                    rlSubjectParagraph,
                                    rlParagraph,
                                    rlParagraphOfOne,
                                    rlParagraphOfStyle,
                                    rlStyleOfParagraph,
                                    rlRemoveParagraph,
                                    rlRemoveParagraphOfOne,
                                    rlParagraphIntoStyle};

// A link that is drawn as a glyph with a hint. Icon looks it up by Link.
struct TIcon {
  TRevealLink Link;
  TGlyph Glyph;
  const char* Hint;
};
constexpr TIcon Icons[] = {
    {rlExpand, glListFragments, "Afficher la liste des fragments"},
    {rlCollapse, glHideFragments, "Masquer la liste des fragments"},
    {rlDeleteStyle, glDelete, "Supprimer ce style"},
    {rlChooseStyleOfOne, glEdit, "Changer le style de ce fragment"},
    {rlFontOfOne, glEdit, "Modifier le format de police de ce fragment"},
    {rlParagraphOfOne, glEdit, "Modifier le format de paragraphe de ce fragment"},
    {rlLanguageOfOne, glEdit, "Changer la langue de ce fragment"},
    {rlRemoveFont, glRemoveFormat, "Ôter cette mise en forme directe"},
    {rlRemoveParagraph, glRemoveFormat, "Ôter cette mise en forme directe"},
    {rlRemoveFontOfOne, glRemoveFormat, "Ôter cette mise en forme directe de ce fragment"},
    {rlRemoveParagraphOfOne, glRemoveFormat, "Ôter cette mise en forme directe de ce fragment"},
    {rlFontIntoStyle, glIntoStyle, "Intégrer cette mise en forme au style"},
    {rlParagraphIntoStyle, glIntoStyle, "Intégrer cette mise en forme au style"},
};

// The number mark starts the colour and the doubled mark after the text ends it. The red is
// adapted to the background of the field so that it stays readable.
std::string Warning(const std::string& text) {
  return MakeNumberMark(hmColor, ReadableOn(Look().Field, RGB(200, 50, 40))) + text + char{hmColor} + char{hmColor};
}

std::string Indented(const std::string& lines) { return char{hmIndent1} + lines + char{hmIndent1}; }

// The result is empty when neither format has anything to say. Callers test for that, and
// WriteValue also makes the list's key from it.
std::string Describe(const TRevealTarget& target) {
  return WithoutMarkup(DescribeFormat(&target.CharFormat, &target.ParFormat, ", ", DescribeAbsences));
}

// Null when the format sets no font.
const TRegFont* FaceOf(const TCharFormat& format) {
  return format[cpFont] == Unset ? nullptr : TRegFont::FromHandle(static_cast<uint32_t>(format[cpFont]));
}

// The format is a copy, from which the font is taken to see whether anything else was described.
// If the font stood alone, its name has just been read and the note is short; with a size beside
// it, for instance, the note repeats the name.
std::string FontAvailabilityNote(TCharFormat format) {
  const TRegFont* face = FaceOf(format);
  if (!face || face->Available) return {};
  format[cpFont] = Unset;
  return ' ' + Warning(format.IsClear() ? "(indisponible sur ce système)"
                                        : "(la police \"" + Plain(face->Name) + "\" est indisponible sur ce système)");
}

std::string LanguageName(int32_t language) {
  // GetCheckedLanguages may be unset, and then no language gets the spelling mark.
  const std::vector<int32_t> checked = GetCheckedLanguages ? GetCheckedLanguages() : std::vector<int32_t>();
  const std::string mark = std::ranges::count(checked, language) ? MakeNumberMark(hmGlyph, glSpelling) + "\u00A0" : "";
  // No-break spaces keep a name of several words, and the mark before it, on one line.
  return mark + ReplaceTextA(GetLanguageName(language), " ", "\u00A0");
}

std::string StyleName(const TDoc& doc, int style) {
  // An index outside the styles, such as the -1 of values that belong to no style, gives a
  // question mark.
  return style >= 0 && style < doc.Styles.Count() ? Plain(doc.Styles[style]->DisplayName) : "?";
}

// Holds the result that both writers build up.
class TLinkWriter {
 public:
  TRevealText Result;

 protected:
  // Returns the place of the new target, which stays right because targets are only appended.
  int Add(TRevealTarget target) {
    Result.Targets.push_back(std::move(target));
    return static_cast<int>(Result.Targets.size()) - 1;
  }
  // The reference holds only until the next Add, which may move the vector's elements.
  const TRevealTarget& At(int target) const { return Result.Targets[static_cast<size_t>(target)]; }
  void Write(const std::string& text) { Result.Text += text; }
};

// --- The groups. Each writes whole lines.

class TInspector : public TLinkWriter {
 public:
  // The subject and its ranges are set before the body runs, because the analysis needs them. The
  // inspector keeps pointers into the analysis, which therefore must not be updated again while it
  // is in use.
  TInspector(TDoc& doc, TRevealedFormatting& analysis, const std::set<std::string>& openLists)
      : doc_(doc),
        found_(analysis),
        openLists_(openLists),
        subject_(GetRevealSubject(doc)),
        ranges_(GetSubjectRanges(doc)) {
    // At a caret the format for typing is asked for too.
    analysis.Update(doc, ranges_, (direct_ ? roDirectOnly : 0) | (subject_ == rsCaret ? roTypingFormat : 0));
    for (const TRevealedEntry& entry : analysis.Pars) {
      if (entry.Id == ppStyle) styles_.push_back(&entry);
    }
    std::ranges::sort(styles_, [&](auto* a, auto* b) {
      return CompareStrLocaleNoCase(StyleName(doc, a->Value), StyleName(doc, b->Value)) < 0;
    });
  }

  void WriteAll() {
    Write(CheckBoxLink(rlDirectOnly, direct_,
                       "N'afficher que la mise en forme directe (celle qui ne correspond pas aux propriétés des styles "
                       "sous-jacents).\r"));
    if (Heading(gFont)) WriteFormats(FontKind);
    if (Heading(gParagraph)) WriteFormats(ParagraphKind);
    if (Heading(gStyles)) WriteStyles();
    if (Heading(gLanguages)) WriteLanguages();
    if (Heading(gObjects)) WriteObjects();
  }

 private:
  using TValues = std::vector<TRevealTarget>;

  bool Heading(TGroup group) {  // true when it is open
    // One bit for each group: a value of 5 opens groups 0 and 2, the fonts and the styles.
    const bool open = LastChoices.CBCats[1] >> group & 1;
    const std::string heading = GroupHeading(group, FormattingGroups[group], open);
    // Main groups begin with a rule, the nested ones from gFields on with an empty line.
    Write((group < gFields ? char{hmRule} : '\r') + (group == gBrokenLinks ? Warning(heading) : heading));
    return open;
  }
  // A sentence about the subject, whose pattern has the link's id and text.
  void WriteSentence(const char* const patterns[], std::initializer_list<std::string> texts) {
    // Returns inside the filled pattern are removed so that the sentence stays one line, and a
    // colon before a mark gets a no-break space in front of it, as French wants.
    Write(ReplaceTextA(RemoveCharA(Fill(patterns[subject_], texts), '\r'), " :\x01", "\u00A0: \x01") + '\r');
  }
  static std::string Icon(TRevealLink link, int target) {
    // The result of the search is used unchecked, so a link passed here must have its row in
    // Icons.
    const TIcon& icon = *std::ranges::find(Icons, link, &TIcon::Link);
    return "\u00A0" +
           MakeLinkText2(link, target,
                         char{hmHint} + std::string(icon.Hint) + char{hmHint} + MakeNumberMark(hmGlyph, icon.Glyph));
  }
  std::string Fragments(int target) const {
    const int count = At(target).Ranges.Count();
    // The comparison picks the singular at 0 and the plural at 1 from FragmentWords.
    return MakeLinkText2(rlSelect, target, Bold(std::to_string(count)) + ' ' + FragmentWords[count > 1]);
  }

  bool WriteToggle(int target, int count);
  void WriteFragmentList(int target, std::initializer_list<TRevealLink> icons = {}, int least = 2);
  TValues CollectValues(const TFormatKind& kind, int style) const;
  TRevealTarget TakeCovering(TValues& values, const TCompoundFragment& ranges);
  void WriteFormats(const TFormatKind& kind);
  void WriteValue(const TFormatKind& kind, TRevealTarget value);
  bool WriteDirectFormats(const TFormatKind& kind, const TRevealedEntry& style);
  void WriteStyles();
  void WriteLanguages();
  void WriteObjects();
  void WriteKind(int link, std::string_view name, TRevealTarget target, int leastForList = 2);
  void WriteShapes();
  void WriteFields();
  TCompoundFragment RangesOf(const std::function<bool(const TField&)>& wanted) const;

  TDoc& doc_;
  const TRevealedFormatting& found_;
  const std::set<std::string>& openLists_;
  const TRevealSubject subject_;
  const TCompoundFragment ranges_;
  // Read once for the whole text, so that the groups agree with the analysis.
  const bool direct_ = GeneralOptions.Flags & gfRevealDirectOnly;
  std::vector<const TRevealedEntry*> styles_;  // that the subject uses, by name
  int lines_ = 0;                              // of values so far: every other one has a stripe
};

// Ends the line. True when the list is open.
bool TInspector::WriteToggle(int target, int count) {
  // A list of one is never open, even if its key was remembered from when it had more.
  const bool open = count > 1 && openLists_.contains(At(target).Key);
  Write((count > 1 ? Icon(open ? rlCollapse : rlExpand, target) : "") + '\r');
  return open;
}

void TInspector::WriteFragmentList(int target, std::initializer_list<TRevealLink> icons, int least) {
  // Below the least number the count is passed as 1, which ends the line without an icon: with a
  // least of 3, two fragments get no list.
  if (!WriteToggle(target, At(target).Ranges.Count() < least ? 1 : At(target).Ranges.Count())) return;
  TRevealTarget one = At(target);
  int number = 0;
  // The exchange moves the ranges out, so that the target can be given one range at a time while
  // the loop still goes over all of them. Each line's target keeps the format and the style, which
  // its icons need to act on that fragment alone.
  for (const TFragment& range : std::exchange(one.Ranges, {})) {
    one.Ranges = range;
    const int own = Add(one);
    std::string line = MakeLinkText2(rlSelectOne, own, "#" + Bold(std::to_string(++number)));
    for (const TRevealLink icon : icons) line += Icon(icon, own);
    Write(Indented(line + '\r'));
  }
}

// Values are in the order of the properties, then of the values; fonts in that of their names.
TInspector::TValues TInspector::CollectValues(const TFormatKind& kind, int style) const {
  // The kind is told by its address, so it has to be one of the two constants and not a copy.
  const bool fonts = &kind == &FontKind;
  std::vector<const TRevealedEntry*> entries;
  for (const TRevealedEntry& entry : fonts ? found_.Chars : found_.Pars) {
    // Language and style have groups of their own and are left out here. The style given matters
    // only in direct mode, where values are listed style by style.
    if (entry.Id != (fonts ? int{cpLanguage} : int{ppStyle}) && (!direct_ || entry.Style == style))
      entries.push_back(&entry);
  }
  std::ranges::stable_sort(entries, [&](const TRevealedEntry* a, const TRevealedEntry* b) {
    if (a->Id != b->Id) return a->Id < b->Id;
    const TRegFont *first = fonts ? FaceOf(a->AsCharFormat()) : nullptr,
                   *second = fonts ? FaceOf(b->AsCharFormat()) : nullptr;
    // Names decide only when both entries set a font; otherwise the plain values do.
    return first && second ? CompareTextW(first->Name, second->Name) < 0 : a->Value < b->Value;
  });
  TValues values;
  for (const TRevealedEntry* entry : entries) {
    values.push_back({entry->Ranges, fonts ? entry->AsCharFormat() : TCharFormat(),
                      fonts ? TParFormat() : entry->AsParFormat(), style});
  }
  return values;
}

// Takes the values that hold for exactly these ranges, and makes them one.
TRevealTarget TInspector::TakeCovering(TValues& values, const TCompoundFragment& ranges) {
  // When bold and a size hold for the same two fragments, both leave the list and come back as one
  // target that has both properties. If nothing matches, the result has the ranges but no format,
  // and its description is empty.
  TRevealTarget all{ranges};
  std::erase_if(values, [&](const TRevealTarget& value) {
    // Ranges that are written differently may still select the same text, which SameSelection
    // finds out when the plain comparison fails.
    if (value.Ranges != ranges && !doc_.SameSelection(value.Ranges, ranges)) return false;
    OverrideCharProps(all.CharFormat, value.CharFormat);
    OverrideParProps(all.ParFormat, value.ParFormat);
    all.Style = value.Style;
    return true;
  });
  return all;
}

// What is as usual goes without saying, except for font and size.
void DropDefaults(TRevealTarget& target) {
  TCharFormat usual = DefaultCharFormat();
  // Unset here, font and size can't equal what the target sets and so stay in it.
  usual[cpFont] = usual[cpSize] = Unset;
  UnsetEqualCharProps(target.CharFormat, usual);
  UnsetEqualParProps(target.ParFormat, DefaultParFormat());
}

void TInspector::WriteFormats(const TFormatKind& kind) {
  if (direct_) {
    bool some = false;
    // Uses |= and not ||, which would stop writing after the first style that has something.
    for (const TRevealedEntry* style : styles_) some |= WriteDirectFormats(kind, *style);
    if (!some)
      Write(char{hmGray} + std::string("Pas de mise en forme directe. ") + kind.MatchesStyles[subject_] + '\r');
    return;
  }
  TValues values = CollectValues(kind, -1);
  // What holds for the whole subject leaves the values and goes into the opening sentence; the
  // lines after it tell only what differs from fragment to fragment.
  TRevealTarget common = TakeCovering(values, ranges_);
  // Only the common format loses its defaults. A default that holds for some fragments only is a
  // difference worth a line.
  DropDefaults(common);
  std::string description = Describe(common);
  // Said only if nothing at all would be written. With values to follow, the sentence is left out
  // instead.
  if (description.empty() && values.empty()) description = "format par défaut";
  if (!description.empty())
    WriteSentence(CommonFormats, {std::to_string(kind.Subject), description, FontAvailabilityNote(common.CharFormat)});
  for (TRevealTarget& value : values) WriteValue(kind, std::move(value));
}

void TInspector::WriteValue(const TFormatKind& kind, TRevealTarget value) {
  const std::string description = Describe(value), note = FontAvailabilityNote(value.CharFormat);
  if (description.empty()) return;
  // Made of what the value says and not of its place, so that an open list stays open when the
  // text is written anew. It must be set before the target is moved away.
  value.Key = kind.Key + description + '/' + StyleName(doc_, value.Style);
  const int target = Add(std::move(value));
  // The first line gets a stripe, the second none, and so on. The count goes on across groups, and
  // values without a description have returned before it.
  const bool striped = ++lines_ % 2;
  if (striped) Write(MakeNumberMark(hmBackground, BoardStripeColor()));
  Write(Fragments(target) + " mis en forme avec " + MakeLinkText2(kind.Edit, target, description) + note);
  if (direct_) {
    Write(Icon(kind.Remove, target) + Icon(kind.IntoStyle, target));
    WriteFragmentList(target, {kind.EditOne, kind.RemoveOne});
  } else {
    WriteFragmentList(target, {kind.EditOne});
  }
  // Ends the stripe after the fragment list, which thus lies on it too.
  if (striped) Write({hmBackground, hmBackground});
}

// False when the style's paragraphs have none.
bool TInspector::WriteDirectFormats(const TFormatKind& kind, const TRevealedEntry& style) {
  // Splits the style's values into those that cover all its paragraphs and the rest. The loop at
  // the end merges the rest by equal ranges, and each round takes at least the first value, so it
  // comes to an end.
  TValues values = CollectValues(kind, style.Value);
  if (values.empty()) return false;
  const std::string name = StyleName(doc_, style.Value);
  // At a caret nothing is said of whole paragraphs, so no value is taken out and all are listed
  // below.
  TRevealTarget whole = subject_ == rsCaret ? TRevealTarget{style.Ranges} : TakeCovering(values, style.Ranges);
  // Needed for removing the format or moving it into the style, and not set by TakeCovering if no
  // value matched.
  whole.Style = style.Value;
  const std::string description = Describe(whole), note = FontAvailabilityNote(whole.CharFormat);
  const int target = Add(std::move(whole));
  const std::string paragraphs = MakeLinkText2(rlSelectStyle, target, "Les paragraphes") + " de style " +
                                 Bold(MakeLinkText2(kind.Style, target, name));
  if (subject_ == rsCaret) {
    Write("Mise en forme directe au point d'insertion\u00A0:\r");
  } else if (description.empty()) {
    Write(paragraphs + " incluent des fragments avec mise en forme directe\u00A0:\r");
  } else {
    Write(paragraphs + " sont " + Warning("entièrement et directement mis en forme") + " avec\u00A0:\r");
    Write(Indented(MakeLinkText2(kind.EditOfStyle, target, description) + note + Icon(kind.Remove, target) +
                   Icon(kind.IntoStyle, target) + '\r'));
    if (!values.empty())
      Write("Les paragraphes de style " + Bold(name) + " incluent aussi une mise en forme directe partielle\u00A0:\r");
  }
  while (!values.empty()) WriteValue(kind, TakeCovering(values, TCompoundFragment(values[0].Ranges)));
  return true;
}

void TInspector::WriteStyles() {
  if (subject_ == rsCaret) {
    // Taken from the caret's paragraph and not from the analysis, as there is just one style to
    // name.
    const int style = doc_.Pars[doc_.Caret.Par]->Format[ppStyle];
    Write("Le texte au point d'insertion est mis en forme avec le style " +
          Bold(MakeLinkText2(rlCaretStyle, Add({.Style = style}), StyleName(doc_, style))) + ".\r");
  } else {
    for (const TRevealedEntry* style : styles_) {
      const int target = Add({.Ranges = style->Ranges, .Key = "style/" + std::to_string(style->Value)});
      Write(Fragments(target) + " mis en forme avec le style " +
            MakeLinkText2(rlChooseStyle, target, Bold(StyleName(doc_, style->Value))));
      WriteFragmentList(target, {rlChooseStyleOfOne});
    }
  }
  const std::vector<int> unused = CollectUnusedStyles(doc_);
  // The order of the tests matters, since Heading writes: without unused styles there is no
  // heading either.
  if (unused.empty() || !Heading(gUnusedStyles)) return;
  for (const int style : unused) {
    const int target = Add({.Style = style});
    // Style 0 can be opened but not deleted.
    Write(Indented(MakeLinkText2(rlUnusedStyle, target, StyleName(doc_, style)) +
                   (style ? Icon(rlDeleteStyle, target) : "") + '\r'));
  }
  // If style 0 is the only unused one, DeleteUnusedStyles would have nothing to delete, so the
  // link is left out.
  if (unused != std::vector{0}) Write(MakeLinkText(rlDeleteUnusedStyles, "Ôter tous les styles inutilisés") + '\r');
}

void TInspector::WriteLanguages() {
  // Entries whose languages have the same name are gathered into one line.
  std::map<std::string, TRevealTarget> languages;  // by name
  for (const TRevealedEntry& entry : found_.Chars) {
    if (entry.Id != cpLanguage) continue;
    TRevealTarget& target = languages[GetLanguageName(entry.Value)];
    target.CharFormat = entry.AsCharFormat();
    for (const TFragment& range : entry.Ranges) target.Ranges.Gather(range);
  }
  for (auto& [name, language] : languages) {
    const std::string shown = LanguageName(language.CharFormat[cpLanguage]);
    // A single language is told in a sentence about the whole subject, with a link that needs no
    // target. This ends the method in the first round.
    if (languages.size() == 1) return WriteSentence(OneLanguage, {std::to_string(rlSubjectLanguage), shown});
    // The ranges were gathered entry by entry and have to be put in order before they are counted.
    language.Ranges.Normalize();
    language.Key = "lang/" + name;
    const int target = Add(std::move(language));
    Write(Fragments(target) + " associé(s) à la langue " + MakeLinkText2(rlLanguage, target, shown));
    WriteFragmentList(target, {rlLanguageOfOne});
  }
}

// --- Objects

TCompoundFragment TInspector::RangesOf(const std::function<bool(const TField&)>& wanted) const {
  // Keeps the order in which the analysis found the fields.
  TCompoundFragment ranges;
  for (const TField* field : found_.Fields) {
    if (wanted(*field)) ranges.Gather(doc_.GetFieldRange(*field));
  }
  return ranges;
}

void TInspector::WriteKind(int link, std::string_view name, TRevealTarget target, int leastForList) {
  // A kind that doesn't occur gets no line, which lets WriteObjects pass on whatever it finds.
  if (target.Ranges.IsCaretOnly()) return;
  // The count is taken first because the next declarator moves the target away.
  const int count = target.Ranges.Count(), index = Add(std::move(target));
  Write(MakeLinkText2(link, index, std::string(name) + "\u00A0: " + Bold(std::to_string(count))));
  WriteFragmentList(index, {}, leastForList);
}

void TInspector::WriteShapes() {
  const int count = found_.Shapes.Count();
  if (!count) return;
  const int target = Add({.Key = "shapes", .Shapes = {found_.Shapes.begin(), found_.Shapes.end()}});
  Write(
      MakeLinkText2(rlShapes, target, std::string(ObjectKinds[okFloating]) + "\u00A0: " + Bold(std::to_string(count))));
  // The count is passed along, as a target of shapes has no ranges that could be counted.
  if (!WriteToggle(target, count)) return;
  for (int i = 0; i < count; i++) {
    Write(Indented(MakeLinkText2(rlShape, Add({.Shapes = {found_.Shapes[i]}}), "#" + Bold(std::to_string(i + 1))) +
                   '\r'));
  }
}

void TInspector::WriteFields() {
  std::map<std::string, int> types;  // by name
  for (const TField* field : found_.Fields) {
    // Hyperlinks are left to WriteObjects, which gives them a line among the objects; index
    // entries get none.
    if (field->Kind == fkField && field->Type != ftXE && field->Type != ftHyperlink)
      types[field->GetTypeName()] = field->Type;
  }
  if (types.empty() || !Heading(gFields)) return;
  for (const auto& type : types) {
    const auto wanted = [&](const TField& field) {
      // Both type and name are compared, since fields of one type may have different names and
      // then stand on separate lines.
      return field.IsField(type.second) && field.GetTypeName() == type.first;
    };
    // Here a list is offered from three fragments on.
    WriteKind(rlFirstFieldType + type.second, WithoutMarkup(type.first),
              {.Ranges = RangesOf(wanted), .Key = "fld/" + type.first}, 3);
  }
}

void TInspector::WriteObjects() {
  // Remembered to find out at the end whether any kind was written.
  const size_t length = Result.Text.size();
  const auto write = [&](int kind, TCompoundFragment ranges) {
    // Special characters are previewed with their marks; kinds from okFloating on are not.
    WriteKind(rlFirstObjectKind + kind, ObjectKinds[kind],
              {.Ranges = std::move(ranges), .Key = "obj/" + std::to_string(kind), .WithMarks = kind < okFloating});
  };
  const auto writeSpecial = [&](int kind, int code) {
    TCompoundFragment ranges;
    for (const TRevealedEntry& entry : found_.Specials) {
      if (entry.Id != code) continue;
      for (const TFragment& range : entry.Ranges) {  // those that follow each other count one by one
        // Three tabs in a row, found as one range from 4 to 7, become fragments at 4, 5 and 6. A
        // range that reaches into another paragraph skips this loop and is gathered whole.
        for (int32_t at = range.Start.Offset; range.Start.Par == range.End.Par && at < range.End.Offset; at++) {
          ranges.Gather(MakeCharFragment(range.Start.Par, at));
        }
        if (range.Start.Par != range.End.Par) ranges.Gather(range);
      }
    }
    // One code may have several entries, whose ranges have to be merged into document order for
    // the numbered list.
    std::sort(ranges.begin(), ranges.end(), [](const TFragment& a, const TFragment& b) { return a.Start < b.Start; });
    write(kind, std::move(ranges));
  };
  for (int kind = 0; kind < okFloating; kind++) writeSpecial(kind, SpecialCodes[kind]);
  WriteShapes();
  writeSpecial(okRules, HorizontalRuleCode);
  TCompoundFragment tables;
  for (const TFragment& table : found_.Tables) tables.Gather(table);
  write(okTables, tables);
  for (const bool endnotes : {false, true}) {
    // Adding the bool to okFootnotes works because okEndnotes comes right after it. References
    // without a related note are counted in neither.
    write(okFootnotes + endnotes, RangesOf([&](const TField& field) {
            return field.Kind == fkNoteRef && field.Related && field.Related->Endnote == endnotes;
          }));
  }
  write(okDropCaps, RangesOf([](const TField& field) { return field.Kind == fkDropCap; }));
  // The link's id is made from the field type, as for the other fields, though the line takes its
  // name from ObjectKinds.
  WriteKind(rlFirstFieldType + int{ftHyperlink}, ObjectKinds[okHyperlinks],
            {.Ranges = RangesOf([](const TField& field) { return field.IsField(ftHyperlink); }), .Key = "hlinks"});
  WriteFields();
  // Text is only ever appended, so an unchanged length means that no kind occurred.
  if (Result.Text.size() == length) return WriteSentence(NoObjects, {});
  if (found_.BrokenReferences.IsEmpty() || !Heading(gBrokenLinks)) return;
  int number = 0;
  for (const TField* link : found_.BrokenReferences) {
    Write(Indented(MakeLinkText2(rlSelectOne, Add({doc_.GetFieldRange(*link)}), "#" + Bold(std::to_string(++number))) +
                   '\r'));
  }
}

// --- Two fragments

class TComparer : public TLinkWriter {
 public:
  explicit TComparer(TDoc& doc) : doc_(doc) {}

  // Asks for the first fragment or, in any other state, for the second, and then takes
  // Fragments[0] as chosen.
  void WriteRequest(const TComparison& comparison) {
    if (comparison.State == TComparison::WantsFirst) {
      Write("Veuillez sélectionner le " + Bold("premier fragment") +
            " de document dont vous voulez comparer la mise en forme, puis cliquez sur le bouton " + Bold("OK") +
            " ci-dessous.");
    } else {
      Write("Le " + MakeLinkText2(rlSelect, Add({comparison.Fragments[0]}), "premier fragment") +
            " est enregistré.\r\rVeuillez sélectionner le " + Bold("second fragment") +
            " de document dont vous voulez comparer la mise en forme avec le fragment précédemment sélectionné, puis "
            "cliquez sur le bouton " +
            Bold("OK") + " ci-dessous.");
    }
    Write("\r\rOu bien cliquez sur le bouton " + Bold("Annuler") + " pour annuler la comparaison des mises en forme.");
    constexpr std::string_view ok = "[\u00A0\u00A0\u00A0OK\u00A0\u00A0\u00A0]";
    // Without a usable selection OK is written as grey text and not as a link. A selection of row
    // ends alone doesn't count.
    const bool ready = doc_.HasSelection() && !IsRowEndOnlySelection(doc_);
    WriteButtons((ready ? MakeLinkText(rlCompareOk, ok) : Gray(ok)) + "    " +
                 MakeLinkText(rlCompareClose, "[\u00A0Annuler\u00A0]"));
  }

  void WriteDifferences(const std::array<TFragment, 2>& fragments) {
    const TRevealTarget both[] = {Read(fragments[0]), Read(fragments[1])};
    // Each call adds a target, so a name that is written twice has two targets with the same
    // ranges.
    const auto name = [&](int i, const std::string& words) {
      return MakeLinkText2(rlSelect, Add({both[i].Ranges}), words + "\u00A0" + Bold("#" + std::to_string(i + 1)));
    };
    // Read has blanked the ignored properties in both, so they can't make the fragments differ.
    if (both[0].CharFormat == both[1].CharFormat && both[0].ParFormat == both[1].ParFormat) {
      const std::string first = name(0, "fragment");
      Write("Le " + first + " et le " + name(1, "fragment") + " ont une mise en forme identique.");
    } else {
      Write(Bold("Différences de mise en forme\u00A0:"));
      // For i = 0 the other fragment is number 2, for i = 1 it is number 1, hence 2 - i.
      for (const int i : {0, 1}) WriteOwn(both[i], both[1 - i], name(i, "fragment"), 2 - i);
      const bool mixed[] = {HasMixed(both[0]), HasMixed(both[1])};
      if (mixed[0] && mixed[1]) {
        Write(
            "\r\rNotez que les deux fragments sélectionnés comportent des portions dont la mise en forme est "
            "différente.");
      } else if (mixed[0] || mixed[1]) {
        // Exactly one is mixed here, so mixed[1] is also its index: 1 if it is the second, else 0.
        Write("\r\rNotez que " + name(mixed[1], "le fragment sélectionné") +
              " comporte des portions dont la mise en forme est différente.");
      }
    }
    WriteButtons(MakeLinkText(rlCompareClose, "[\u00A0Fermer\u00A0]"));
  }

 private:
  static constexpr TCharProp IgnoredCharProps[] = {cpCharStyle, cpLanguage};
  static constexpr TParProp IgnoredParProps[] = {ppList, ppListLevel, ppInTable, ppCollapsed};

  TRevealTarget Read(const TFragment& fragment) {
    // A property that varies within the fragment has no common value and stays unset.
    TRevealTarget target{fragment, doc_.GetCommonCharFormat(fragment), doc_.GetCommonParFormat(fragment)};
    for (const TCharProp prop : IgnoredCharProps) target.CharFormat[prop] = Unset;
    for (const TParProp prop : IgnoredParProps) target.ParFormat.Set(prop, Unset);
    return target;
  }

  static bool HasMixed(TRevealTarget target) {
    // Read has unset the ignored properties, which would look like mixed ones. Any set value will
    // do to keep them out of the test.
    for (const TCharProp prop : IgnoredCharProps) target.CharFormat[prop] = 0;
    for (const TParProp prop : IgnoredParProps) target.ParFormat.Set(prop, 0);
    return target.CharFormat.HasUnset() || target.ParFormat.HasUnset();
  }

  // What one has and the other hasn't.
  void WriteOwn(TRevealTarget own, const TRevealTarget& other, const std::string& name, int otherNumber) {
    UnsetEqualCharProps(own.CharFormat, other.CharFormat);
    UnsetEqualParProps(own.ParFormat, other.ParFormat);
    // The style is taken out of the paragraph format so that it has its own link and is applied as
    // a style before the other differences.
    if (own.ParFormat[ppStyle] != Unset) own.Style = own.ParFormat[ppStyle];
    own.ParFormat.Set(ppStyle, Unset);
    // The dialogs opened from the parts act on the fragment itself.
    const int target = Add({own.Ranges});
    std::string parts;
    const auto add = [&](TRevealLink link, const std::string& text) {
      if (!text.empty()) parts += (parts.empty() ? "" : ", ") + MakeLinkText2(link, target, text);
    };
    add(rlFont, Describe({.CharFormat = own.CharFormat}));
    add(rlParagraph, Describe({.ParFormat = own.ParFormat}));
    add(rlChooseStyle, own.Style < 0 ? "" : "le style \"" + StyleName(doc_, own.Style) + '"');
    if (parts.empty()) return;
    // From here on the target has this fragment's format and the other's ranges, which is what
    // ApplyDifferences expects.
    own.Ranges = other.Ranges;
    Write("\r\rLe " + name + " est mis en forme avec " + parts + ".\r" +
          Indented(MakeLinkText2(
              rlCompareApply, Add(own),
              Bold("Appliquer la mise en forme ci-dessus au fragment\u00A0#" + std::to_string(otherNumber) + "."))));
  }

  void WriteButtons(const std::string& buttons) {
    Write("\r\r" + (char{hmCenter} + Bold(buttons)) + '\r' + char{hmCenter});
  }

  TDoc& doc_;
};

}  // namespace

TRevealSubject GetRevealSubject(TDoc& doc) {
  if (!(GeneralOptions.Flags & gfRevealWholeDocument)) return doc.HasSelection() ? rsSelection : rsCaret;
  return GetWholeSubject(doc);
}

TRevealSubject GetWholeSubject(TDoc& doc) {
  // Outside a header or footer no field is being edited.
  if (!doc.EditedField) return rsDocument;
  // The page number is checked before the page is read; a page that no longer exists makes the
  // field count as a header.
  const bool footer = doc.EditedPage < doc.PageCount() &&
                      doc.Pages[static_cast<size_t>(doc.EditedPage)]->FooterField == doc.EditedField;
  return footer ? rsFooter : rsHeader;
}

TCompoundFragment GetSubjectRanges(TDoc& doc) {
  const TRevealSubject subject = GetRevealSubject(doc);
  // Relies on the order of the enumeration, in which the document, header and footer come before
  // rsSelection.
  if (subject < rsSelection) return doc.EditedField ? doc.GetEditedFieldRange() : doc.GetMainTextRange();
  if (subject == rsSelection) return doc.Selection;
  const TDocPos& caret = doc.Caret;
  // Takes the character on each side of the caret, within the paragraph: in one of length 5,
  // offset 3 gives 2 to 4, offset 0 gives 0 to 1 and offset 5 gives 4 to 5.
  return MakeParFragment(caret.Par, std::max(0, caret.Offset - 1),
                         std::min(caret.Offset + 1, doc.GetParLength(caret.Par)));
}

std::vector<int> CollectUnusedStyles(TDoc& doc) {
  std::vector<bool> used(static_cast<size_t>(doc.Styles.Count()));
  for (int par = 0; par < doc.Pars.Count(); par++) {
    // As an unsigned number a negative style is larger than any index, so one comparison rules it
    // out.
    auto style = static_cast<size_t>(doc.Pars[par]->Format[ppStyle]);
    if (style >= used.size() || used[style] || doc.IsRowEnd(par) || doc.IsVMergeContinuation(par)) continue;
    // Marks the style and those it is based on, since deleting a base would affect it. If 5 is
    // based on 2 and 2 on 0, one paragraph in 5 marks all three. The walk stops at a style already
    // marked, whose bases are marked too, or when there is no further base.
    for (; style < used.size() && !used[style];
         style = static_cast<size_t>(doc.Styles[static_cast<int>(style)]->BasedOn))
      used[style] = true;
  }
  std::vector<int> unused;
  for (int style = 0; style < doc.Styles.Count(); style++) {
    if (!used[static_cast<size_t>(style)]) unused.push_back(style);
  }
  // By name for display; DeleteUnusedStyles sorts again by index.
  std::ranges::sort(
      unused, [&](int a, int b) { return CompareTextW(doc.Styles[a]->DisplayName, doc.Styles[b]->DisplayName) < 0; });
  return unused;
}

TRevealText BuildRevealGroups(TDoc& doc, TRevealedFormatting& analysis, const std::set<std::string>& openLists) {
  // Row ends alone have no format to describe, so only a grey sentence is returned, without
  // targets. A whole document, header or footer isn't held back by this.
  if (GetRevealSubject(doc) >= rsSelection && IsAtRowEndOnly(doc)) {
    return {Gray("L'information sur la mise en forme est indisponible\u00A0: " + std::string(drOnlyRowEnds) + ".")};
  }
  TInspector inspector(doc, analysis, openLists);
  inspector.WriteAll();
  return std::move(inspector.Result);
}

TRevealText BuildComparison(TDoc& doc, const TComparison& comparison) {
  TComparer comparer(doc);
  // A comparison in state None must not get here, as it would be answered with a request; Step
  // sees to that.
  if (comparison.State == TComparison::Shown)
    comparer.WriteDifferences(comparison.Fragments);
  else
    comparer.WriteRequest(comparison);
  return std::move(comparer.Result);
}
