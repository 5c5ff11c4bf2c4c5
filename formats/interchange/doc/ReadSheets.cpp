// The tables that formats refer to: fonts, lists and styles.
#include <algorithm>

#include "document/model/Placeholders.h"
#include "formats/files/AfterLoad.h"
#include "formats/interchange/doc/FormatReader.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace worddoc {

TFormatReader::TFormatReader(TLoadContext& context, const TWordFile& file)
    : context_(context), doc_(context.Doc), file_(file) {
  // The order counts: lists and styles refer to fonts by number, plain_ is the base of a style
  // that has none, and the numbering of a style is looked up in lists_.
  ReadFonts();
  plain_.Format = DefaultParFormat();
  plain_.Format.Set(ppWidowControl, 1);
  plain_.Chars.Format = DefaultCharFormat();
  plain_.Chars.Format[cpSize] = 20;
  plain_.Chars.Format[cpLanguage] = ReadLanguage(file.Main.Word(fibLanguage));
  context.ParsNameTheirLists = true;
  ReadLists();
  ReadStyles();
}

void TFormatReader::ReadFonts() {
  constexpr int32_t macintosh = 77, pitchAndFamily = 0x73;
  const TBytes table = file_.Block(FontTable);
  const size_t count = file_.Old ? INT16_MAX : table.Word(0);
  // Sprms name a font by its place, so each entry adds one to fonts_, even when it has no name.
  // For an old table no count is read, and it goes on to its end. An entry is one byte longer than
  // its first byte says, so the loop always moves on.
  for (size_t at = file_.Old ? 2 : 4; at < table.Data.size() && fonts_.size() < count; at += table.Byte(at) + 1u) {
    const TBytes entry{table.Part(at, table.Byte(at) + 1u)};
    const std::u16string names =
        file_.Old ? CodePageToWide(entry.Part(6, 256), file_.CodePage) : ReadUtf16(entry.Part(40, 256));
    const int32_t charset = entry.Byte(4) == macintosh ? 0 : entry.Byte(4);
    std::u16string name = UpToNul(names);
    // Byte 5 is where a second name starts in names, or 0. It is used only when the first font
    // isn't available here.
    if (const size_t other = entry.Byte(5); other != 0 && other < names.size() && names[other] != 0) {
      const TRegFont* face = FontManager->FindRegFont(name);
      if (!face || !face->Available) name = UpToNul(names.substr(other));
    }
    const TRegFont* face =
        name.empty() ? FontManager->TextFont : FontManager->GetRegFont(name, charset, entry.Byte(1) & pitchAndFamily);
    fonts_.push_back({static_cast<int32_t>(face->Handle()), charset});
  }
}

// --- Lists. The first table holds definitions; the second makes of them the lists that paragraphs name.

// The answer is its size.
size_t TFormatReader::ReadLevel(TBytes bytes, TListLevel& level) const {
  // Behind 28 fixed bytes come the sprms for the paragraph, those for the characters, and the text
  // after its length. With 12 and 8 bytes of sprms and two letters, the length is at 48 and the
  // answer is 48 + 2 + 4 = 54. It counts the length as written, even when the text is cut at
  // longestText, because the next level is found by it.
  constexpr size_t parsAt = 28, longestText = 255;
  const size_t charsAt = parsAt + bytes.Byte(25), textAt = charsAt + bytes.Byte(24);
  const unsigned flags = bytes.Byte(5);
  level.Start = static_cast<int32_t>(bytes.Long(0) & INT32_MAX);
  level.NumberStyle = bytes.Byte(4);
  level.Alignment = static_cast<uint8_t>(std::min(flags & 3, 2u));
  level.Legal = flags & 4;
  level.NoRestart = flags & 8;
  if (level.NoRestart) level.RestartAfter = static_cast<uint8_t>(std::min<int>(bytes.Byte(26), TAutoList::LevelCount));
  level.Follow = TListFollow(std::min<int>(bytes.Byte(15), followNothing));
  level.NumberText = ReadUtf16(bytes.Part(textAt + 2, 2 * std::min<size_t>(bytes.Word(textAt), longestText)));
  for (char16_t& c : level.NumberText) c = (c & 0xFF00) == SymbolPage ? c & 0xFF : c;

  if (charsAt > parsAt) {
    TParProps props;
    for (const TSprm& sprm : ParseSprms(bytes.Part(parsAt, charsAt - parsAt), false)) ApplyPar(props, {}, sprm);
    level.ParFormat = props.Format;
    level.ParFormat.Set(ppInTable, Unset);
    if (level.ParFormat[ppTabs] == 0) level.ParFormat.Set(ppTabs, Unset);  // it changes none
    // There is nothing here that an inversion could turn over, so it counts as on.
    for (const auto& [prop, code] : ParFlags) {
      if (level.ParFormat[prop] == InvertedPar) level.ParFormat.Set(prop, 1);
    }
  }
  if (textAt > charsAt) {
    const TSprms sprms = ParseSprms(bytes.Part(charsAt, textAt - charsAt), false);
    level.CharFormat = OwnCharProps(sprms).Format;
    level.CharFormat[cpLanguage] = Unset;
    for (const auto& [prop, code] : CharToggles) {
      if (level.CharFormat[prop] == InvertedChar) level.CharFormat[prop] = 1;
    }
    for (const TSprm& sprm : sprms) {
      if (sprm.Code == sprmCPbiIBullet) level.PictureIndex = sprm.Int();
      if (sprm.Code == sprmCPbiGrf) level.PictureFlags = sprm.Value() & 1;
    }
  }
  return textAt + 2 + 2 * size_t{bytes.Word(textAt)};
}

void TFormatReader::ReadLists() {
  constexpr size_t definitionSize = 28, overrideSize = 16, changeSize = 8;
  constexpr unsigned changesStart = 0x10, changesAll = 0x20;
  const TBytes table = file_.TableFrom(ListTable), overrides = file_.TableFrom(ListOverrides);
  if (table.Data.empty() || overrides.Data.empty()) return;
  const auto from = [](TBytes bytes, size_t at) { return TBytes{bytes.Part(at, bytes.Data.size())}; };

  struct TDefinition {
    TAutoList Levels;
    TAutoList* Unchanged = nullptr;  // the document's list for all overrides that change nothing
  };
  std::map<uint32_t, TDefinition> definitions;
  // The levels of all definitions follow in one run behind the last definition, so with three they
  // start at 2 + 3 * 28 = 86. Each is found from the size of the one before.
  size_t at = 2 + table.Word(0) * definitionSize;
  for (size_t i = 0; i < table.Word(0) && at < table.Data.size(); i++) {
    const TBytes header = from(table, 2 + i * definitionSize);
    TAutoList& list = definitions[header.Long(0)].Levels;
    list.SingleLevel = header.Byte(26) & 1;
    for (size_t level = 0; level < (list.SingleLevel ? 1 : list.Levels.size()); level++) {
      at += ReadLevel(from(table, at), list.Levels[level] = {});
    }
  }

  // The stated count can't go beyond what the table has room for.
  const size_t count = std::min<size_t>({overrides.Long(0), overrides.Data.size() / overrideSize, INT16_MAX});
  at = 4 + count * overrideSize;
  for (size_t i = 0; i < count; i++) {
    const TBytes header = from(overrides, 4 + i * overrideSize);
    const auto definition = definitions.find(header.Long(0));
    TAutoList changed;
    if (definition != definitions.end()) changed.AssignLevels(definition->second.Levels);
    bool differs = false;
    // Behind the headers each override has four bytes and then its changes. They must be read past
    // even if the definition isn't found, or the next override would start at the wrong place.
    // Four bytes of all ones before a change are skipped.
    at += 4;
    for (int change = 0; change < std::min<int>(header.Byte(12), TAutoList::LevelCount); change++) {
      while (overrides.Long(at) == UINT32_MAX) at += 4;
      const unsigned flags = overrides.Byte(at + 4);
      TListLevel& level = changed.Levels[std::min(flags & 15, 8u)];
      if (flags & changesStart) level.Start = static_cast<int32_t>(overrides.Long(at) & INT32_MAX);
      at += changeSize;
      if (flags & changesAll) at += ReadLevel(from(overrides, at), level);
      differs |= (flags & (changesStart | changesAll)) != 0;
    }
    // Each override takes an entry, a null one if its definition is missing, since ApplyList
    // counts them from 1.
    TAutoList*& list = lists_.emplace_back();
    if (definition == definitions.end()) continue;
    // Overrides of one definition that change nothing share one list, so their paragraphs belong
    // together. The assignment is meant: null says that the list hasn't been made yet.
    if (!differs && (list = definition->second.Unchanged)) continue;
    list = doc_.NewAutoList();
    list->AssignLevels(changed);
    if (!differs) definition->second.Unchanged = list;
  }
  context_.ListsRead = true;
}

// --- Styles

struct TFormatReader::TStyleRecord {
  enum { Empty, OfPars, OfChars };
  int Kind = Empty;
  int32_t Id = siUser;
  std::u16string Name, Aliases;
  // Places among the records, as the file numbers its styles. Index counts in the document's list
  // instead and stays -1 for all but paragraph styles.
  size_t Base = NoStyle, Next = NoStyle;
  TSprms ParSprms, CharSprms;
  size_t Link = 0;  // the style of the other kind to which it belongs
  int Index = -1;   // in the document
  bool Visited = false;

  TStyleRecord() = default;
  // Word 2 packs two values: 0x0011 is kind 1, for paragraphs, based on style 1. The link is read
  // only if the fixed part, which is nameAt bytes long, has at least 18.
  TStyleRecord(TBytes bytes, size_t nameAt, const TWordFile& file)
      : Kind(bytes.Word(2) & 15),
        Id(StyleIdOfSti(bytes.Word(0) & 0xFFF)),
        Base(bytes.Word(2) >> 4),
        Next(bytes.Word(4) >> 4),
        Link(nameAt >= 18 ? bytes.Word(10) & 0xFFF : 0) {
    const bool old = file.Old;
    const size_t unit = old ? 1 : 2, size = unit * (old ? bytes.Byte(nameAt) : bytes.Word(nameAt));
    const std::string_view written = bytes.Part(nameAt + unit, size);
    const std::u16string names = UpToNul(old ? CodePageToWide(written, file.CodePage) : ReadUtf16(written));
    // The search starts at 1, so a name that begins with a comma isn't empty. What is behind the
    // comma found are aliases.
    const size_t comma = std::min(names.find(u',', 1), names.size());
    Name = Id != siUser ? Utf8ToWide(BuiltinStyleNamesEn[Id]) : names.substr(0, comma);
    Aliases = names.substr(std::min(comma + 1, names.size()));
    // Past the length, the name and one more unit behind it: 18 + 8 + 4 = 30 for a name of four
    // letters at 18 in a file that isn't old.
    size_t at = nameAt + size + 2 * unit;
    const auto nextList = [&] {
      at += at % 2;
      const TBytes list{bytes.Part(at + 2, bytes.Word(at))};
      at += 2 + list.Data.size();
      return list;
    };
    // The paragraph's list comes first and must be read off before that of the characters. Its
    // first two bytes are skipped, as the sprms start behind them.
    if (Kind == OfPars) ParSprms = ParseSprms(nextList().Part(2, bytes.Data.size()), old);
    CharSprms = ParseSprms(nextList().Data, old);
  }
};

void TFormatReader::ReadStyles() {
  const TBytes sheet = file_.Block(StyleSheet);
  const TBytes header{sheet.Part(2, sheet.Word(0))};
  SetFont(plain_.Chars, header.Word(12));
  std::vector<TStyleRecord> records;
  // An empty record is kept too, because bases, links and sprms name a style by its place.
  for (size_t at = 2 + header.Data.size();
       at < sheet.Data.size() && records.size() < std::min<size_t>(header.Word(0), NoStyle);
       at += 2 + size_t{sheet.Word(at)}) {
    records.emplace_back(TBytes{sheet.Part(at + 2, sheet.Word(at))}, header.Word(2), file_);
  }

  TStyleList& styles = doc_.Styles;
  styles.Clear();
  // All paragraph styles are made before one is read, so that a style can name a later one as its
  // next.
  for (TStyleRecord& record : records) {
    if (record.Kind != TStyleRecord::OfPars) continue;
    record.Index = styles.Count();
    TStyle& style = *styles.NewStyle();
    style.Id = record.Id;
    context_.NameStyle(style, record.Name);
    context_.AddStyleAliases(record.Aliases, record.Name);
  }
  context_.IdentifyOpenDocumentStyles(true);
  for (size_t number = 0; number < records.size(); number++) {
    ReadParStyle(records, number);
    ReadCharStyle(records, number);
  }
  ResolveStyleToggles(styles);

  // LibreOffice hyphenates some of its styles without a word about the document.
  const int normal = styles.IndexOfId(siNormal);
  for (int i = 0; normal >= 0 && i < styles.Count(); i++) {
    if (styles[normal]->ParFormat[ppNoHyphenation] == 1 && styles[i]->ParFormat[ppNoHyphenation] == 0)
      doc_.Hyphenation.Automatic = true;
  }
}

// Reads a style after its base. One that would be its own ancestor has none.
void TFormatReader::ReadParStyle(std::vector<TStyleRecord>& records, size_t number) {
  if (number >= records.size() || records[number].Kind != TStyleRecord::OfPars) return;
  TStyleRecord& record = records[number];
  // Marked before its base is read, so a circle ends. If 3 is based on 5 and 5 on 3, reading 3
  // reads 5 first, which finds no base in parStyles_ and starts from plain_.
  if (std::exchange(record.Visited, true)) return;
  ReadParStyle(records, record.Base);
  const auto found = parStyles_.find(static_cast<uint32_t>(record.Base));
  const TParProps& base = found != parStyles_.end() ? found->second : plain_;

  // The first is what holds for a paragraph of this style and goes to parStyles_; the second is
  // only what the record says and, if there is a base, becomes the document's style.
  TParProps all = base, own;
  all.Format.Set(ppStyle, record.Index);
  ApplyList(all.Format, record.ParSprms);
  for (const TSprm& sprm : record.ParSprms) {
    ApplyPar(all, all.Format, sprm);
    ApplyPar(own, base.Format, sprm);
  }
  all.Format.Set(ppInTable, 0);
  for (const TSprm& sprm : record.CharSprms) ApplyChar(all.Chars, sprm);

  TStyle& style = *doc_.Styles[record.Index];
  if (record.Next < records.size() && records[record.Next].Index >= 0) style.NextStyle = records[record.Next].Index;
  if (found != parStyles_.end()) {
    style.BasedOn = records[record.Base].Index;
    style.CharFormat = OwnCharProps(record.CharSprms).Format;
    style.ParFormat = own.Format;
    // Here an indent that comes alone leaves the other as it is, which one of ours doesn't.
    const bool alone = (own.Format[ppFirstIndent] == Unset) != (own.Format[ppLeftIndent] == Unset);
    // With a hanging indent both are written: over a base of 720 and -360, a left indent of 1440
    // alone is stored with the -360 beside it.
    if (alone && std::min(base.Format[ppFirstIndent], all.Format[ppFirstIndent]) < 0) {
      for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) style.ParFormat.Set(indent, all.Format[indent]);
    }
  } else {
    style.CharFormat = all.Chars.Format;
    style.ParFormat = all.Format;
    // Without a base the style says all that differs from our defaults, including what plain_
    // brings along.
    UnsetEqualCharProps(style.CharFormat, DefaultCharFormat());
    UnsetEqualParProps(style.ParFormat, DefaultParFormat());
  }
  // Our styles inherit none of these.
  for (const TParProp prop : {ppStyle, ppList, ppListLevel}) style.ParFormat.Set(prop, all.Format[prop]);
  if (all.Format[ppOutlineLevel] != BodyText) style.ParFormat.Set(ppOutlineLevel, all.Format[ppOutlineLevel]);
  parStyles_.emplace(number, all);
}

// It holds all that it inherits too.
void TFormatReader::ReadCharStyle(std::vector<TStyleRecord>& records, size_t number) {
  if (number >= records.size() || records[number].Kind != TStyleRecord::OfChars) return;
  TStyleRecord& record = records[number];
  if (std::exchange(record.Visited, true)) return;
  ReadCharStyle(records, record.Base);
  // The context owns the style; charStyles_ only points to it.
  TStyle& style = *context_.CharStyles.emplace_back(std::make_unique<TStyle>(doc_.Styles));
  style.Id = record.Id;
  style.StoredName = record.Name;
  const TCharProps own = OwnCharProps(record.CharSprms);
  const auto base = charStyles_.find(static_cast<uint32_t>(record.Base));
  if (base != charStyles_.end()) style.CharFormat = base->second.Style->CharFormat;
  // The base is merged already, so an inversion is settled here if it can be: bold in the base and
  // inverted here gives 0. Over an unset one it waits for the paragraph.
  MergeCharFormat(style.CharFormat, own.Format);
  const int32_t name =
      GetCharStyleNumber(record.Link > 0 && record.Link < records.size() ? records[record.Link].Name : record.Name);
  style.CharFormat[cpCharStyle] = name;
  const bool isUsers = record.Id == siUser && record.Link == 0 && !record.CharSprms.empty() && name != PlaceholderStyle;
  // Boxed is kept beside CharFormat and not in it, so it has to be passed on from the base
  // separately.
  const bool boxed = own.Boxed || (base != charStyles_.end() && base->second.Boxed);
  charStyles_.emplace(number, TCharStyle{&style, own.Hidden, boxed, isUsers});
}

}  // namespace worddoc
