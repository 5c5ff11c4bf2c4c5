// The tables that formats refer to: fonts, lists and styles.
#include <algorithm>

#include "document/model/StyledTexts.h"
#include "formats/Writing.h"
#include "formats/interchange/doc/FormatWriter.h"
#include "formats/interchange/doc/Structures.h"
#include "foundation/managers/CharStyles.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

namespace worddoc {
namespace {

// Numbers the fonts, lists and styles that sprms refer to, and writes their tables. The
// constructor gives numbers to the lists before it makes the styles, whose sprms already use them,
// and the style sheet is complete when it ends. Fonts are added whenever a sprm needs a new one,
// also while WriteLists runs, so WriteFontTable has to be called after everything that makes
// sprms. Sprms hold places in these tables, so no order may change once a number is given out.
constexpr size_t FirstListId = 0x10000;

size_t LevelCount(const TAutoList& list) { return list.SingleLevel ? 1 : list.Levels.size(); }

// A paragraph style has two lists of sprms, a character style one.
std::string StyleRecord(int32_t sti, std::u16string_view name, size_t base, size_t next,
                        std::initializer_list<std::string_view> lists) {
  // Set in the number of a built-in style, but not in that of a user's.
  constexpr int builtIn = 0x4000;
  name = name.substr(0, 253);
  TByteWriter record;
  // The low four bits of the next two words hold the kind and the number of lists, the rest the
  // base and the next style. Two lists give kind 1, a paragraph style; one list gives kind 2, a
  // character style.
  record.Word(sti == UserStyle ? sti : sti | builtIn)
      .Word((3 - lists.size()) | base << 4)
      .Word(lists.size() | next << 4);
  record.Long(0).Word(name.size()).Utf16(name).Word(0);
  // The length leaves out the byte that Align may add.
  for (const std::string_view list : lists) record.Word(list.size()).Add(list).Align(2);
  // The size is known only now; it goes into the first half of the four zero bytes kept for it
  // above.
  record.SetWord(6, record.Size());
  return record.Data;
}

}  // namespace

TFormatWriter::TFormatWriter(TDocFiles& doc)
    : doc_(doc), sheet_(doc.Styles.Count() > 0 ? doc.Styles : StyleManager->DefaultSheet), lists_(UsedLists(doc)) {
  // These two come first, before any sprm asks for a font, so they stand at the head of the table.
  for (const TRegFont* face : {FontManager->TextFont, FontManager->SymbolFont})
    UseFont(static_cast<int32_t>(face->Handle()));
  // Lists beyond this get no number, and PutList then treats their paragraphs as unlisted.
  if (lists_.size() > INT16_MAX) lists_.resize(INT16_MAX);
  for (const TAutoList* list : lists_) {
    // The number is the place in lists_ plus 1, as 0 means no list; both list tables keep that
    // order.
    listNumbers_.emplace(list->Handle(), listNumbers_.size() + 1);
    for (size_t i = 0; i < LevelCount(*list); i++) {
      TShape* bullet = list->Levels[i].PictureBullet.get();
      // Each bullet is kept once, even if several levels share it. Its place here is the index
      // that WriteLevel writes and the order in which WriteOwnBookmarks puts the pictures.
      if (bullet && std::ranges::count(pictureBullets_, bullet) == 0) pictureBullets_.push_back(bullet);
    }
  }
  MakeStyleSheet();
}

// --- Fonts

size_t TFormatWriter::UseFont(int32_t face) {
  // The handle is first replaced by that of the font actually found, so handles that lead to the
  // same font share one number.
  face = static_cast<int32_t>(FontManager->FontOf({{cpFont, face}})->Handle());
  const auto [place, added] = fontNumbers_.emplace(face, fonts_.size());
  if (added) fonts_.push_back(face);
  return place->second;
}

std::string TFormatWriter::WriteFontTable() const {
  constexpr size_t longestName = 106;  // the size of an entry is a byte
  TByteWriter table;
  table.Word(fonts_.size()).Word(0);
  for (const int32_t handle : fonts_) {
    const TRegFont& face = *FontManager->FontOf({{cpFont, handle}});
    const std::u16string name = face.Name.substr(0, longestName);
    // The size doesn't count its own byte: 39 bytes before the name and 2 for the zero behind it
    // make 41. With the longest name it is 2 * 106 + 41 = 253, which still fits.
    table.Byte(2 * name.size() + 41)
        .Byte(face.Available ? 0 : face.PitchFamily)  // others may miss it too
        .Zeros(2)
        .Byte(face.Symbol ? SymbolCharset : face.Charset)
        .Zeros(35)
        .Utf16(name)
        .Word(0);
  }
  return table.Data;
}

// --- Lists

void TFormatWriter::WriteLevel(TByteWriter& table, const TListLevel& level) {
  const TSprmWriter pars = LevelSprms(level.ParFormat);
  TSprmWriter chars;
  PutCharProps(chars, level.CharFormat);
  if (level.PictureBullet) {
    // The constructor has gathered the bullets of all these levels, so the search finds it.
    chars.Put(sprmCPbiIBullet, std::ranges::find(pictureBullets_, level.PictureBullet.get()) - pictureBullets_.begin());
    chars.Put(sprmCPbiGrf, 1);
  }
  // The text is cut first, so that the places found below lie within what is written.
  std::u16string text = level.NumberText.substr(0, UINT8_MAX);
  if (IsBulletStyle(level.NumberStyle) && level.CharFormat[cpFont] != Unset &&
      FontManager->FontOf(level.CharFormat)->Symbol) {
    // Programs expect characters of a symbol font on a page of their own; those outside this range
    // stay as they are.
    for (char16_t& c : text) c = c >= u' ' && c <= 0xFF ? c | SymbolPage : c;
  }
  std::string places = LevelNumbersFromText(text);
  // Compared as signed chars, places from 128 on would come before the small ones. Zeros then fill
  // the list up: places 3 and 1 become 1, 3, 0 and so on.
  std::ranges::sort(places, {}, [](char place) { return static_cast<uint8_t>(place); });
  places.resize(TAutoList::LevelCount);
  table.Long(level.Start).Byte(level.NumberStyle).Byte(level.Alignment | level.Legal << 2 | level.NoRestart << 3);
  // The sizes name the characters first, but the sprms of the paragraph come first in the data.
  table.Add(places).Byte(level.Follow).Zeros(8).Byte(chars.Size()).Byte(pars.Size()).Byte(level.RestartAfter).Zeros(1);
  table.Add(pars.Data).Add(chars.Data).Word(text.size()).Utf16(text);
}

std::string TFormatWriter::WriteLists() {
  TByteWriter table;
  table.Word(lists_.size());
  for (size_t i = 0; i < lists_.size(); i++) {
    table.Long(FirstListId + i).Long(0);
    for (int level = 0; level < TAutoList::LevelCount; level++) table.Word(NoStyle);
    // A reader takes from this flag how many levels to expect. They follow behind the heads of all
    // lists, without any mark between lists, so LevelCount has to agree with it.
    table.Word(lists_[i]->SingleLevel);
  }
  for (const TAutoList* list : lists_) {
    for (size_t i = 0; i < LevelCount(*list); i++) WriteLevel(table, list->Levels[i]);
  }
  return table.Data;
}

std::string TFormatWriter::WriteListOverrides() const {
  TByteWriter table;
  table.Long(lists_.size());
  // An override changes nothing: it only ties the number used in paragraphs to the id of the list,
  // counted up as in WriteLists.
  for (size_t i = 0; i < lists_.size(); i++) table.Long(FirstListId + i).Zeros(12);
  return table.Add(std::string(4 * lists_.size(), '\xFF')).Data;
}

// --- Styles

const TFormatWriter::TWrittenStyle& TFormatWriter::StyleAt(int index) const {
  // A negative index, one past the end, or a style that found no room in the sheet all lead to the
  // first style.
  return styles_[index >= 0 && index < std::ssize(styles_) && styles_[static_cast<size_t>(index)].Number < UserStyle
                     ? static_cast<size_t>(index)
                     : 0];
}

// Makes a style after its base. It says all that it sets itself, and all else in which a reader would get it wrong.
void TFormatWriter::MakeStyle(int index) {
  const TStyle& style = *sheet_[index];
  TWrittenStyle& written = styles_[static_cast<size_t>(index)];
  // A filled record marks a style as done, as it may have been made earlier as the base of
  // another.
  if (!written.Record.empty()) return;
  const TWrittenStyle* base = style.BasedOn >= 0 ? &styles_[static_cast<size_t>(style.BasedOn)] : nullptr;
  if (base && base->Number >= UserStyle) base = nullptr;
  // The base has to be finished first, since its resolved formats are compared with below.
  if (base) MakeStyle(style.BasedOn);

  TParFormat par;
  style.ResolveFormat(&written.Chars, &par, TStyle::KeepLanguage);
  TCharFormat chars = written.Chars;
  UnsetEqualCharProps(chars, base ? base->Chars : StyleBaseCharFormat());
  // Brings back what the style sets itself, even where it equals the base.
  FillUnsetCharProps(chars, style.CharFormat);
  if (!base) chars[cpLanguage] = written.Chars[cpLanguage];
  TSprmWriter charSprms, parSprms;
  PutCharProps(charSprms, chars);

  TParFormat inherited = DefaultParFormat(), own;
  // A style without a base starts from this in a reader, so one that has it off must say so.
  inherited.Set(ppWidowControl, 1);
  // Two states are kept apart: written.Par is what a reader of the file arrives at, inherited what
  // the base gives in the document.
  written.Par = base ? base->Par : inherited;
  if (base) sheet_[style.BasedOn]->ResolveFormat(nullptr, &inherited);
  for (int i = 0; i < ParPropCount; i++) {
    const auto prop = TParProp(i);
    // PutList deals with these two, since a list also changes other properties.
    const bool ofList = prop == ppList || prop == ppListLevel;
    if (!ofList && (style.ParFormat[prop] != Unset || par[prop] != inherited[prop])) own.Set(prop, par[prop]);
  }
  // Both share one sprm, so if one of them is written, the other has to be known too.
  if (own[ppLineSpacing] != Unset || own[ppLineSpacingMultiple] != Unset) {
    for (const TParProp prop : {ppLineSpacing, ppLineSpacingMultiple}) own.Set(prop, par[prop]);
  }
  parSprms.Word(written.Number);
  PutList(parSprms, par, written.Par);
  // The tabs are changes to those that written.Par has now, so its own properties are added to it
  // only afterwards.
  PutParProps(parSprms, own, written.Par[ppTabs]);
  OverrideParProps(written.Par, own);

  // The numbers of these built-in styles belong to the character styles that MakeStyleSheet adds.
  // A paragraph style with such an id is written as a user's.
  const bool isCharStyle =
      style.Id == siFootnoteReference || style.Id == siEndnoteReference || style.Id == siDefaultFont;
  written.Record = StyleRecord(
      isCharStyle ? UserStyle : StiOfStyleId(style.Id), style.StoredName, base ? base->Number : NoStyle,
      style.NextStyle < 0 ? written.Number : StyleAt(style.NextStyle).Number, {parSprms.Data, charSprms.Data});
}

void TFormatWriter::MakeStyleSheet() {
  std::vector<std::string> records(FirstFreeStyle);
  for (int i = 0; i < sheet_.Count(); i++) {
    const int32_t id = sheet_[i]->Id;
    // Only the first style with such an id gets the fixed number; the others take free ones behind
    // the reserved places.
    const bool fixed = id >= siNormal && id <= siHeading9 && sheet_.IndexOfId(id) == i;
    styles_.push_back({fixed ? static_cast<size_t>(id) : records.size()});
    // When the numbers run out, no place is added, and all further styles get UserStyle as their
    // number, which marks them as not written. All numbers are given before any style is made,
    // since a base or next style may come later in the sheet.
    if (!fixed && records.size() < UserStyle) records.emplace_back();
  }
  for (int i = 0; i < sheet_.Count(); i++) {
    const TWrittenStyle& style = styles_[static_cast<size_t>(i)];
    if (style.Number >= UserStyle) continue;  // its paragraphs get the first style, and look as they did
    MakeStyle(i);
    records[style.Number] = style.Record;
  }
  const auto addCharStyle = [&](size_t number, int32_t id, size_t base, const TCharFormat& format,
                                std::u16string_view name) {
    TSprmWriter sprms;
    PutCharProps(sprms, format);
    records[number] = StyleRecord(id, name, base, number, {sprms.Data});
  };
  addCharStyle(DefaultFontStyle, siDefaultFont, NoStyle, {}, Utf8ToWide(BuiltinStyleNamesEn[siDefaultFont]));
  const std::u16string_view footnotes = NoteReferenceStyleName(doc_, false),
                            endnotes = NoteReferenceStyleName(doc_, true);
  // LibreOffice gives the numbers in the notes the look of the first style that it takes for theirs.
  if (footnotes.ends_with(u"Anchor"))
    addCharStyle(FootnoteNumberStyle, UserStyle, DefaultFontStyle, {}, u"Footnote Characters");
  if (endnotes.ends_with(u"Anchor"))
    addCharStyle(EndnoteNumberStyle, UserStyle, DefaultFontStyle, {}, u"Endnote Characters");
  addCharStyle(FootnoteReferenceStyle, siFootnoteReference, DefaultFontStyle, doc_.FootnoteRefFormat, footnotes);
  addCharStyle(EndnoteReferenceStyle, siEndnoteReference, DefaultFontStyle, doc_.EndnoteRefFormat, endnotes);

  for (const int32_t style : GetWrittenCharStyles(doc_)) {
    // Styles left over here get no entry in charStyles_, so CharSprms doesn't name them.
    if (records.size() >= UserStyle) break;
    charStyles_[style] = records.size();
    records.emplace_back();
    const std::u16string& name = GetCharStyleName(style);
    const bool taken = sheet_.FindStyle(name) >= 0;  // by a paragraph style, whose other half it is
    addCharStyle(records.size() - 1, UserStyle, DefaultFontStyle, {}, taken ? name + u" Car" : name);
  }

  TByteWriter sheet;
  // The first word is the size of the rest of this head, 20 bytes. The 10 is the length of the
  // fixed part of a record, before its name.
  sheet.Word(20).Word(records.size()).Word(10).Word(1).Word(105).Word(FirstFreeStyle).Word(3).Zeros(8);
  // A reserved number that nobody uses has an empty record, written as a length of 0, so that
  // those behind it keep their numbers.
  for (const std::string& record : records) sheet.Word(record.size()).Add(record);
  styleSheet_ = std::move(sheet.Data);
}

}  // namespace worddoc
