// numbering.xml and styles.xml.
#include "formats/interchange/docx/Sheets.h"

#include "formats/interchange/docx/Drawings.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

// ReadStyles leaves out paragraph styles past the first of these limits. The second ends the walk
// along w:basedOn in ReadCharStyle, so a style that leads back to itself stops after 64 steps.
constexpr size_t MaxParStyles = 4096, DeepestBase = 64;

// "%1.%2." names the numbers of levels, none deeper than its own.
std::u16string ReadNumberText(std::u16string_view text, int level) {
  // Level numbers are kept as the characters 0, 1 and so on. At level 1, "%1.%2." becomes 0, a
  // dot, 1, a dot, and "%3" is held down to 1. A percent sign without a digit from 1 to 9 behind
  // it stays as text.
  std::u16string result;
  for (size_t i = 0; i < text.size() && result.size() < 255; i++) {
    if (text[i] == u'%' && i + 1 < text.size() && text[i + 1] >= u'1' && text[i + 1] <= u'9') {
      result += static_cast<char16_t>(std::min(level, text[++i] - u'1'));
    } else {
      result += text[i];
    }
  }
  return result;
}

// The clamp makes the result fit as an index into Levels whatever number the file gives; -1 ends
// up as 0.
size_t LevelIndex(const TXML* node) {
  return static_cast<size_t>(std::clamp(Number(node, "w:ilvl", 0), 0, TAutoList::LevelCount - 1));
}

// Called with handles and levels that may not be set: a handle of 0 or less means no list and
// changes nothing, and a negative level counts as 0.
void MergeLevel(TParFormat& format, int32_t handle, int32_t level) {
  if (handle <= 0) return;
  MergeParFormat(format, TAutoList::FromHandle(static_cast<uint32_t>(handle))->Level(std::max(0, level)).ParFormat);
}

bool HasIndent(const TParFormat& format) { return format[ppLeftIndent] != Unset || format[ppFirstIndent] != Unset; }

}  // namespace

// The order matters. ReadNumbering looks up linked list styles through styles_, so that is filled
// first, and InheritParStyle, under ReadStyles, needs the levelsOfStyles_ that ReadNumbering
// fills. If two styles share an id, the later one is kept.
TSheets::TSheets(TLoadContext& context, TParts& parts) : context_(context), doc_(context.Doc), parts_(parts) {
  ReadTheme();
  ReadFontTable();
  for (const TXML* node : *parts_.ByKind("styles").Root) {
    if (node->Name == "w:style" && node->HasAttr("w:styleId")) styles_[node->Attr("w:styleId")] = node;
  }
  ReadNumbering();
  ReadStyles();
}

void TSheets::ReadTheme() {
  const TXML* theme = parts_.ByType("application/vnd.openxmlformats-officedocument.theme+xml").Root;
  const TXML* fonts = theme->FindChild("a:themeElements")->FindChild("a:fontScheme");
  minorFont_ = fonts->FindChild("a:minorFont")->FindChild("a:latin")->Attr("typeface");
  majorFont_ = fonts->FindChild("a:majorFont")->FindChild("a:latin")->Attr("typeface");
}

// --- Lists

void TSheets::ReadLevel(TAutoList& list, const TXML* node, const TPart& part) {
  // Serves both definitions and the overrides of an instance. Apart from Start, a property the
  // node doesn't name keeps what the level had, so an override can be laid over levels already
  // assigned.
  const size_t index = LevelIndex(node);
  TListLevel& level = list.Levels[index];
  level.Start = 0;  // unless the file says otherwise
  for (const TXML* prop : *node) {
    const std::string_view name = prop->Name;
    if (name == "w:start") {
      level.Start = std::max(0, NumberVal(prop, 0));
    } else if (name == "w:numFmt") {
      level.NumberStyle = CodeOf(NumberStyles, Val(prop), level.NumberStyle);
    } else if (name == "w:lvlText") {
      level.NumberText = ReadNumberText(Val(prop), static_cast<int>(index));
    } else if (name == "w:lvlJc") {
      // The remainder keeps the value below paJustify; paJustify itself becomes 0.
      level.Alignment = static_cast<uint8_t>(CodeOf(Alignments, Val(prop), paLeft) % paJustify);
    } else if (name == "w:suff") {
      level.Follow = TListFollow(CodeOf(NumberFollowers, Val(prop), followTab));
    } else if (name == "w:lvlRestart") {
      // At index 3, a value of 1 sets NoRestart with RestartAfter 1, 0 sets NoRestart with 0, and
      // 3 or more leaves the usual rule. A missing value counts as LevelCount and so means the
      // usual rule too.
      const int after = std::max(0, NumberVal(prop, TAutoList::LevelCount)), above = static_cast<int>(index);
      level.NoRestart = after == 0 || after < above;  // else it names the level above, which is the rule anyway
      level.RestartAfter = static_cast<uint8_t>(level.NoRestart ? after : 0);
    } else if (name == "w:isLgl") {
      level.Legal = IsOn(prop);
    } else if (name == "w:lvlPicBulletId") {
      // ReadNumbering has gathered the bullets in its first pass, before it reads levels. An id
      // that isn't among them leaves the level without a change.
      const auto bullet = pictureBullets_.find(NumberVal(prop, 0));
      if (bullet != pictureBullets_.end()) level.PictureBullet = ReadPictureBullet(parts_, part, bullet->second);
    } else if (name == "w:pPr") {
      ReadParProps(level.ParFormat, prop);
      // MergeLevel hands this format on to paragraphs, which must not get a style or another list
      // from it.
      for (const TParProp other : {ppStyle, ppList, ppListLevel}) level.ParFormat.Set(other, Unset);
    } else if (name == "w:rPr") {
      ReadRunProps(level.CharFormat, prop);
    }
  }
  // Done after the loop, since w:rPr may follow w:lvlText and the font is known only then. In a
  // symbol font SymbolPage + 0x41 becomes 0x41; text in other fonts, or with no font set, stays as
  // read.
  if (level.CharFormat[cpFont] == Unset || !FontManager->FontOf(level.CharFormat)->Symbol) return;
  for (char16_t& c : level.NumberText) {
    if (c >= SymbolPage + u' ' && c <= SymbolPage + 0xFF) c -= SymbolPage;
  }
}

// What an instance of a list changes of its levels.
TListInstance TSheets::ReadListChanges(TAutoList& list, const TXML* instance, const TPart& part) {
  // Works on a list that already has the levels of its definition. Redefined marks levels with a
  // w:lvl of their own, BeginsAnew those with a new start; one override can set both.
  TListInstance changes;
  for (const TXML* change : *instance) {
    if (change->Name != "w:lvlOverride") continue;
    if (const TXML* level = change->FindChild("w:lvl"); Exists(level)) {
      ReadLevel(list, level, part);
      changes.Redefined.set(LevelIndex(level));
    }
    // Has to follow ReadLevel, which sets Start itself: with w:start 1 in the w:lvl and an
    // override of 5 for the same level, 5 must remain.
    const TXML* start = change->FindChild("w:startOverride");
    if (!Exists(start)) continue;
    list.Levels[LevelIndex(change)].Start = std::max(0, NumberVal(start, 0));
    changes.BeginsAnew.set(LevelIndex(change));
  }
  return changes;
}

// Goes over the part three times, so that the order of its elements matters little: first picture
// bullets and which definition an instance names, then the definitions, whose levels need the
// bullets, and last the instances, which need both.
void TSheets::ReadNumbering() {
  const TPart& part = parts_.ByKind("numbering");
  struct TDefinition {
    TAutoList Levels;
    const TXML* Node = XMLNullNode;
    std::u16string_view Style;       // which names an instance of the list that is meant
    TAutoList* Unchanged = nullptr;  // the document's list for all instances that change nothing
  };
  std::unordered_map<int32_t, TDefinition> definitions;
  std::unordered_map<int32_t, int32_t> named;  // definitions by their instances
  for (const TXML* node : *part.Root) {
    const auto number = [&](std::string_view attr) { return Number(node, attr, 0); };
    if (node->Name == "w:numPicBullet") pictureBullets_[number("w:numPicBulletId")] = node;
    if (node->Name == "w:num") named[number("w:numId")] = NumberVal(node->FindChild("w:abstractNumId"), Unset);
  }
  for (const TXML* node : *part.Root) {
    if (node->Name != "w:abstractNum") continue;
    parts_.Spend(sizeof(TAutoList));
    TDefinition& definition = definitions[Number(node, "w:abstractNumId", 0)];
    definition.Levels.SingleLevel = Val(node->FindChild("w:multiLevelType")) == u"singleLevel";
    definition.Node = node;
    definition.Style = Val(node->FindChild("w:numStyleLink"));
    // One more than the deepest level described: with levels 0 and 2 in the file it is 3, though
    // level 1 is missing.
    int described = 0;
    for (const TXML* level : *node) {
      if (level->Name != "w:lvl") continue;
      ReadLevel(definition.Levels, level, part);
      described = std::max(described, static_cast<int>(LevelIndex(level)) + 1);
    }
    definition.Levels.CompleteLevels(described);
  }
  for (const TXML* node : *part.Root) {
    if (node->Name != "w:num") continue;
    TAutoList*& list = lists_[Number(node, "w:numId", 0)];
    // The line above has already made an entry for this instance, null at first, hence the test of
    // whole->second. An instance that names itself, or one that comes later, goes on to get a list
    // of its own.
    const auto whole = lists_.find(node->FindChild("vlt:partOf")->GetTextInt(0));
    if (whole != lists_.end() && whole->second) {
      list = whole->second;
      continue;
    }
    auto definition = definitions.find(named[Number(node, "w:numId", 0)]);
    // A definition can stand for a list style instead: the style names an instance, and that
    // instance the definition to use. The link is followed once; if it leads to no instance, the
    // first definition stays.
    if (definition != definitions.end() && !definition->second.Style.empty()) {
      const TXML* props = FindStyle(definition->second.Style, u"numbering")->FindChild("w:pPr");
      const auto linked = named.find(NumberVal(props->FindChild("w:numPr")->FindChild("w:numId"), Unset));
      if (linked != named.end()) definition = definitions.find(linked->second);
    }
    const bool known = definition != definitions.end(), changed = Exists(node->FindChild("w:lvlOverride"));
    // The assignment is meant. Instances 1 and 2 of one definition, both without overrides, share
    // a list, while an instance 3 with an override gets its own. For the first of them Unchanged
    // is still null and a list is made below.
    if (known && !changed && (list = definition->second.Unchanged)) continue;
    parts_.Spend(sizeof(TAutoList));
    // Made even if the definition is unknown, so that the instance's id still leads to a list.
    list = doc_.NewAutoList();
    if (!known) continue;
    if (!changed) definition->second.Unchanged = list;
    list->AssignLevels(definition->second.Levels);
    for (const TXML* level : *definition->second.Node) {
      const std::u16string_view style = Val(level->FindChild("w:pStyle"));
      // Keyed by list as well as style, because several lists can come from one definition.
      // InheritParStyle looks here for the level of a style.
      if (!style.empty()) levelsOfStyles_[{static_cast<int32_t>(list->Handle()), style}] = int32_t(LevelIndex(level));
    }
    TListInstance& instance = context_.ListInstances[static_cast<int32_t>(list->Handle())];
    instance = ReadListChanges(*list, node, part);
    instance.Definition = definition->first;
    // Overrides that merely repeat the definition, starts aside, don't count as redefined.
    // BeginsAnew stays, as it is about the starts.
    if (list->Equals(definition->second.Levels, TAutoList::AnyStart)) instance.Redefined.reset();
  }
  context_.ListsRead = context_.ParsNameTheirLists = true;
}

// --- Styles

const TXML* TSheets::FindStyle(std::u16string_view id, std::u16string_view type) const {
  // Gives XMLNullNode and not nullptr for an unknown id or another type, so callers go on to
  // FindChild without a check.
  const auto style = styles_.find(id);
  return style != styles_.end() && style->second->Attr("w:type") == type ? style->second : XMLNullNode;
}

const TXML* TSheets::FindTableStyle(std::u16string_view id) const { return FindStyle(id, u"table"); }

// Unlike FindStyle this returns nullptr if there is no such style, and callers must test for it.
const TCharStyle* TSheets::FindCharStyle(std::u16string_view id) const {
  const auto style = id.empty() ? charStyles_.end() : charStyles_.find(id);
  return style != charStyles_.end() ? &style->second : nullptr;
}

void TSheets::ReadStyles() {
  const TXML* root = parts_.ByKind("styles").Root;
  const TXML* defaults = root->FindChild("w:docDefaults");
  // Set before reading, so that w:docDefaults can replace it; the same goes for ppWidowControl
  // below. Both defaults must be complete before ReadParStyles, as KeepParStyle works them into
  // the styles.
  DefaultChar[cpSize] = 20;
  ReadRunProps(DefaultChar, defaults->FindChild("w:rPrDefault")->FindChild("w:rPr"));
  DefaultPar.Set(ppWidowControl, 1);
  ReadParProps(DefaultPar, defaults->FindChild("w:pPrDefault")->FindChild("w:pPr"));
  doc_.DefaultLanguage = defaults->FindChild("vlt:defLang")->GetTextInt(0);

  std::vector<const TXML*> parStyles;
  for (const TXML* node : *root) {
    if (node->Name != "w:style") continue;
    const std::u16string_view type = node->Attr("w:type");
    if (type == u"table" && IsTrue(node->Attr("w:default"))) DefaultTableStyle = node;
    // A style without a type counts as a paragraph style.
    if ((type.empty() || type == u"paragraph") && parStyles.size() < MaxParStyles) parStyles.push_back(node);
  }
  ReadParStyles(parStyles);
  for (const TXML* node : *root) {
    if (node->Name == "w:style" && node->Attr("w:type") == u"character") ReadCharStyle(node);
  }
}

void TSheets::ReadCharStyle(const TXML* node) {
  TCharStyle style;
  size_t depth = 0;
  // Goes from the style to its bases and fills just what is still unset, so the nearest style
  // wins: with size 24 here and size 20 and a font in the base, the result has 24 and the base's
  // font.
  for (const TXML* from = node; Exists(from) && depth++ < DeepestBase;
       from = FindStyle(Val(from->FindChild("w:basedOn")), u"character")) {
    TCharFormat own;
    ReadRunProps(own, from->FindChild("w:rPr"));
    FillUnsetCharProps(style.Char, own);
    style.Hidden |= IsOn(from->FindChild("w:rPr")->FindChild("w:vanish"));
    style.Boxed |= DrawsLine(from->FindChild("w:rPr")->FindChild("w:bdr"));
  }
  const TXML* paragraphs = FindStyle(Val(node->FindChild("w:link")), u"paragraph");  // of whose style it is a half
  const std::u16string_view ownName = Val(node->FindChild("w:name"));
  const std::u16string name = LowerCaseW(ownName);
  style.IsHyperlink = name == u"hyperlink";
  style.IsUsers = IsTrue(node->Attr("w:customStyle")) && node->FindChild("w:rPr")->HasChildren() &&
                  !Exists(node->FindChild("w:link"));  // else it is half of a paragraph's style
  // The document's format for such notes is a copy taken before the style's number is set below,
  // and the language is unset in that copy alone; style.Char keeps its own.
  for (const TNoteKind& kind : NoteKinds) {
    if (name != kind.StyleName) continue;
    style.IsNoteReference = true;
    (doc_.*kind.Format = style.Char)[cpLanguage] = Unset;
  }
  // A linked character style is numbered under the name of its paragraph style, so both halves go
  // by one name.
  style.Char[cpCharStyle] = GetCharStyleNumber(Exists(paragraphs) ? Val(paragraphs->FindChild("w:name")) : ownName);
  charStyles_[node->Attr("w:styleId")] = style;
}

void TSheets::ReadParStyles(const std::vector<const TXML*>& nodes) {
  TStyleList& styles = doc_.Styles;
  styles.Clear();
  defaultStyle_ = -1;
  for (const TXML* node : nodes) {
    // The index is the same in nodes, doc_.Styles and parStyles_, and the loops below rely on
    // that.
    const int index = styles.Count();
    TStyle& style = *styles.NewStyle();
    const std::u16string_view id = node->Attr("w:styleId"), name = Val(node->FindChild("w:name"));
    if (!id.empty()) parStyleIndexes_[id] = index;
    if (IsTrue(node->Attr("w:default"))) defaultStyle_ = index;
    context_.NameStyle(style, (name.empty() ? id : name).substr(0, 255));
    style.HotKey = static_cast<uint32_t>(node->FindChild("vlt:hotKey")->GetTextInt(0));
    style.ParFormat = {};
    ReadParProps(style.ParFormat, node->FindChild("w:pPr"));
    ReadRunProps(style.CharFormat, node->FindChild("w:rPr"));
    const TXML* chars = node->FindChild("w:rPr");
    parStyles_.push_back(
        {.Id = id, .Hidden = IsOn(chars->FindChild("w:vanish")), .Boxed = DrawsLine(chars->FindChild("w:bdr"))});
  }
  // A second pass, since a style may name one that comes later. Without a known name there is no
  // base, and the next style is the style itself.
  for (int i = 0; i < styles.Count(); i++) {
    const auto named = [&](std::string_view element, int fallback) {
      const auto style = parStyleIndexes_.find(Val(nodes[static_cast<size_t>(i)]->FindChild(element)));
      return style != parStyleIndexes_.end() ? style->second : fallback;
    };
    styles[i]->BasedOn = named("w:basedOn", -1);
    styles[i]->NextStyle = named("w:next", i);
  }
  context_.IdentifyOpenDocumentStyles(true);
  StyleManager->IdentifyBuiltinStyles(styles);
  // Must run before Normal is added below, for which nodes has no entry.
  for (int i = 0; i < styles.Count(); i++) {
    context_.AddStyleAliases(Val(nodes[static_cast<size_t>(i)]->FindChild("w:aliases")), styles[i]->StoredName);
  }
  if (styles.IndexOfId(siNormal) < 0) {
    TStyle& normal = *styles.NewStyle();
    normal.Id = siNormal;
    normal.StoredName = u"Normal";
    // Keeps parStyles_ as long as the list of styles.
    parStyles_.emplace_back();
  }
  if (defaultStyle_ < 0) defaultStyle_ = styles.IndexOfId(siNormal);
  styles.Normalize();
  styles.CutCircles();
  // Inheritance is finished for the whole list before KeepParStyle starts, because that rewrites
  // the ParFormat from which InheritParStyle reads.
  std::vector<bool> done(parStyles_.size());
  for (int i = 0; i < styles.Count(); i++) InheritParStyle(i, done);
  for (int i = 0; i < styles.Count(); i++) KeepParStyle(i);
}

// The base is worked out first, by recursion, wherever it stands in the list; done keeps a style
// from being worked out twice.
void TSheets::InheritParStyle(int index, std::vector<bool>& done) {
  if (done[static_cast<size_t>(index)]) return;
  done[static_cast<size_t>(index)] = true;
  const TStyle& style = *doc_.Styles[index];
  TInherited& all = parStyles_[static_cast<size_t>(index)];
  all.Char = style.CharFormat;
  all.Par = style.ParFormat;
  all.ListIndents = style.HasList();
  if (style.BasedOn >= 0) {
    InheritParStyle(style.BasedOn, done);
    const TInherited& base = ParStyle(style.BasedOn);
    FillUnsetCharProps(all.Char, base.Char);
    MergeParFormat(all.Par, base.Par);
    all.ListIndents |= base.ListIndents;
    all.Hidden |= base.Hidden;
    all.Boxed |= base.Boxed;
  }
  // ListIndents tells CompleteParFormat that the list's indents go before the style's. A style
  // that sets its own indents takes that back, even if the list comes from its base.
  if (HasIndent(style.ParFormat)) all.ListIndents = false;
  // A level that names the style is its own, whatever the style says.
  const auto level = levelsOfStyles_.find({all.Par[ppList], all.Id});
  if (level != levelsOfStyles_.end()) all.Par.Set(ppListLevel, level->second);
}

// Our styles inherit otherwise: there are no defaults of the document, lists and outline levels are not handed down,
// tab stops don't add up, and the two left indents go together.
void TSheets::KeepParStyle(int index) {
  TStyle& style = *doc_.Styles[index];
  const auto whole = [&](int each) {
    TParFormat format = ParStyle(each).Par;
    MergeParFormat(format, DefaultPar);
    DropClearTabs(format);
    return format;
  };
  const TParFormat all = whole(index);
  TParFormat& own = style.ParFormat;
  // With no base to inherit from, the style takes in the document's defaults, then drops what
  // equals our own.
  if (style.BasedOn < 0) {
    FillUnsetCharProps(style.CharFormat, DefaultChar);
    UnsetEqualCharProps(style.CharFormat, DefaultCharFormat());
    own = all;
    UnsetEqualParProps(own, DefaultParFormat());
  } else {
    // The style gets the full set of stops, or none if its base comes to the same set.
    if (own[ppTabs] != Unset) own.Set(ppTabs, all[ppTabs] != whole(style.BasedOn)[ppTabs] ? all[ppTabs] : Unset);
    // If the base has left 720 and first line -360 and the style sets just left 1440, both 1440
    // and -360 are written. With an inherited first indent of 0, the left one can stand alone.
    if (own[ppFirstIndent] != Unset || (own[ppLeftIndent] != Unset && all[ppFirstIndent] != 0)) {
      for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) own.Set(indent, all[indent]);
    }
  }
  // Stated for styles without a base too, after equal properties were dropped above.
  own.Set(ppList, all[ppList]);
  own.Set(ppListLevel, all[ppListLevel]);
  own.Set(ppOutlineLevel, all[ppOutlineLevel] == BodyText ? own[ppOutlineLevel] : all[ppOutlineLevel]);
}

// What is merged earlier wins: the paragraph's own properties, the style, the list level, the
// table, then the document's defaults. The level moves ahead of the style if the paragraph names
// the list itself or the style has ListIndents. With left 720 in the style and 360 in the level, a
// paragraph with its own list gets 360.
TParFormat TSheets::CompleteParFormat(TParFormat format, const TParFormat& table) const {
  if (format[ppStyle] == Unset) format.Set(ppStyle, defaultStyle_);
  const TInherited& style = ParStyle(format[ppStyle]);
  // Noted before the loop below fills in the style's list, after which the two cases can't be told
  // apart.
  const bool ownList = format[ppList] != Unset;
  for (const TParProp prop : {ppList, ppListLevel}) {
    if (format[prop] == Unset) format.Set(prop, style.Par[prop]);
  }
  if (ownList || style.ListIndents) MergeLevel(format, format[ppList], format[ppListLevel]);
  MergeParFormat(format, style.Par);
  MergeLevel(format, format[ppList], format[ppListLevel]);
  MergeParFormat(format, table);
  MergeParFormat(format, DefaultPar);
  DropClearTabs(format);
  // A list of 0 is no list, so a level taken from the style must not linger.
  if (format[ppList] == 0) format.Set(ppListLevel, 0);
  return format;
}

}  // namespace docx
