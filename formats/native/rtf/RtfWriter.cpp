// What stands in front of the text: fonts, colours, styles, lists, what the document says about itself.
#include "formats/native/rtf/RtfWriter.h"

#include <algorithm>

#include "document/layout/FormerRules.h"
#include "document/model/StyledTexts.h"
#include "formats/files/CopiedBookmarks.h"
#include "formats/files/CopiedLists.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/OrdinaryStyles.h"
#include "formats/paste/RoomForText.h"
#include "formats/paste/StylesThatMeet.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Progress.h"
#include "foundation/managers/CharStyles.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/CollapsedHeadings.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/text/Encoding.h"
#include "platform/Keys.h"
#include "platform/Nls.h"

namespace {

// In hundredths of a percent, as RTF counts shading: the colour of the pattern covers the whole
// ground.
constexpr int SolidPattern = 10000;

// LibreOffice leaves out a shade of text that its style has too, and shows neither. So styles have the right one as a
// solid pattern, which LibreOffice doesn't know, on this one, which nobody can tell from it. Unset: there is no shade.
TDocColor LikeShade(TDocColor shade) { return shade == Unset || shade == AutoColor ? Unset : shade ^ 0x010000; }

}  // namespace

// What paragraph formats are compared with, so that only differences are written. The loop puts
// zero everywhere, so the few defaults that are something else have to come after it. A line
// spacing of 240 with the multiple set is single spacing.
TParFormat RtfDefaultParFormat() {
  TParFormat format;
  for (int prop = 0; prop < ParPropCount; prop++) format.Set(TParProp(prop), 0);
  format.Set(ppLineSpacing, 240);
  format.Set(ppLineSpacingMultiple, 1);
  format.Set(ppOutlineLevel, BodyText);
  format.Set(ppShading, AutoColor);
  return format;
}

TRtfWriter::TRtfWriter(TDocFiles& doc, const TDocSavingOptions& options)
    : doc_(doc), options_(options), ranges_(options.Range.value_or(doc.GetMainTextRange())) {
  const TStateFlags& flags = doc.StateFlags;
  const bool wanted = LoadSaveOptions.Flags & lfCompactRTF && LoadSaveOptions.Flags & lfBinaryPictures;
  // Recovery copies and clip notes have binary pictures whatever the options say and wherever they
  // go. Other documents need both options, and a file as the target.
  binary_ = flags[sfWritingRecoveryCopy] || flags[sfSavingClipNotes] || (wanted && !options.ToMemory);
  const bool compact = LoadSaveOptions.Flags & lfCompactRTF || options.Format == dfCOD || flags[sfWritingRecoveryCopy];
  // Unlike binary pictures, this is off for everything that is written to memory, a recovery copy
  // included.
  out_.RawText = compact && !options.ToMemory;
}

std::string TRtfWriter::Write() {
  out_.Raw("{\\rtf1\\ansi\\uc0");
  if (Has(soSelectedShapes)) {
    WriteSelectedShapes();
  } else {
    // Numbers of lists and ranges of sections are brought up to date before anything is gathered
    // or written.
    if (doc_.StateFlags[sfListsStale]) doc_.RenumberLists();
    doc_.UpdateSectionRanges();
    // This call does more than estimate the size: it also gives fonts, colours and lists their
    // numbers. It has to come before WriteHeader, since the tables there are made from what it
    // finds.
    out_.Bytes.reserve(GatherUsed());
    WriteHeader();
    if (!Has(soNoDocInfo)) {
      WriteInfo();
      WriteSettings();
    }
    WriteBody();
  }
  out_.Close();
  return std::move(out_.Bytes);
}

// --- What the text uses

void TRtfWriter::GatherContent(const TPar& par, TUsedFont& usual) {
  // Each paragraph starts in the usual font, and a font tag changes the font for the letters after
  // it. So letters are put down to the font they are really shown in.
  TUsedFont* font = &usual;
  for (const TContentItem& item : par.Content) {
    const auto value = static_cast<int32_t>(item.Value);
    if (item.IsText()) UseLetters(*font, item.Text);
    if (item.IsTag(cpFont)) font = &UseFont(value);
    // Called for its side effect: a colour that is new gets its number here, and the result isn't
    // needed.
    if (item.IsTag(cpColor) || item.IsTag(cpUnderlineColor) || item.IsTag(cpHighlight)) ColorIndex(value);
  }
}

// First and last ones. A part of the text is written together with its notes, and with headers and footers.
std::vector<std::pair<int, int>> TRtfWriter::GetWrittenPars() {
  const auto [start, end] = ranges_.GetBounds();
  const int textEnd = doc_.GetStoryEnd(stMainText), docEnd = doc_.Pars.Count() - 1;
  // When the range covers the whole main text, one pair takes in everything, notes, headers and
  // footers included.
  if (start.Par == 0 && end.Par >= textEnd) return {{0, docEnd}};
  const int last = std::min(end.Par, docEnd);
  // An end within a table moves to the end of its row, so that what the rest of the row uses is
  // gathered too.
  std::vector<std::pair<int, int>> pars{{start.Par, doc_.IsInTable(last) ? doc_.GetRowRange(last).End.Par : last}};
  // A range that begins behind the main text gets no notes, headers or footers added.
  if (start.Par > textEnd) return pars;
  for (const TField* reference : doc_.CollectFields(TFragment{start, end}, fkNoteRef)) {
    if (!reference->Related) continue;
    const TFragment note = NoteBodyRange(doc_, *reference->Related);
    pars.emplace_back(note.Start.Par, note.End.Par);
  }
  pars.emplace_back(doc_.GetStoryStart(stHeadersFooters), docEnd);
  return pars;
}

// Goes through all that will be written, in styles, paragraphs, lists and table rows, and
// registers the fonts and colours there. RTF has its tables in front of the text, so their numbers
// must be known before the first word of it. The result is a guess at the length of the output in
// bytes.
size_t TRtfWriter::GatherUsed() {
  const auto useFormat = [&](const TCharFormat& format) {
    UseFont(format[cpFont]);
    for (const TCharProp prop : {cpColor, cpUnderlineColor, cpHighlight}) ColorIndex(format[prop]);
  };
  const auto useList = [&](const TAutoList* list) {
    // The size is taken before the list goes in, so the first list gets 0 + 1 = 1, and 0 stays
    // free for "no list". A list met again is already in the map and ends here.
    if (!list || !lists_.emplace(list, static_cast<int>(lists_.size()) + 1).second) return;
    for (const TListLevel& level : list->Levels) useFormat(level.CharFormat);
  };
  const auto usePar = [&](const TParFormat& format) {
    ColorIndex(format[ppShading]);
    if (format[ppBorders] > 0) {
      for (const TBorder& border : GetBorderSet(format[ppBorders]).Borders) ColorIndex(border.Color);
    }
  };
  useFormat(DefaultCharFormat());
  // All styles count, used or not, because the stylesheet has all of them.
  for (int i = 0; i < doc_.Styles.Count(); i++) {
    useFormat(doc_.Styles[i]->CharFormat);
    // WriteStyles writes this twin of the shade as well, and by then the colour table is already
    // out.
    ColorIndex(LikeShade(doc_.Styles[i]->CharFormat[cpHighlight]));
    usePar(doc_.Styles[i]->ParFormat);
  }
  useFormat(doc_.FootnoteRefFormat);
  useFormat(doc_.EndnoteRefFormat);
  // This reference is held while UseFont adds more fonts, so adding one must not move those that
  // are there.
  TUsedFont& usual = UseFont(DefaultCharFormat()[cpFont]);
  constexpr size_t ForCell = 160;
  const std::vector<std::pair<int, int>> written = GetWrittenPars();
  // Starts at 16 KB. A paragraph of 800 units in a table adds 800 * 9 / 8 + 160 = 1060. A wrong
  // guess only costs memory or another allocation.
  size_t size = 1 << 14;
  std::vector<const TTableRow*> rows;
  for (const auto& [first, last] : written) {
    for (int i = first; i <= last; i++) {
      const TPar& par = *doc_.Pars[i];
      if (!options_.ToMemory) ReportProgress(0);
      usePar(par.Format);
      GatherContent(par, usual);
      if (par.NumberPar) GatherContent(*par.NumberPar, usual);
      size += par.Content.Units().size() * 9 / 8 + (doc_.IsInTable(i) ? ForCell : 0);
      // A row is noted just at its end, so its borders and shades are looked through once and not
      // for every paragraph in it.
      if (const TTableRow* row = doc_.IsRowEnd(i) ? doc_.GetTableRow(i) : nullptr) rows.push_back(row);
    }
  }
  for (const auto& [first, last] : written) {
    for (const TAutoList* list : UsedLists(doc_, first, last)) useList(list);
  }
  for (const TTableRow* row : rows) {
    ColorIndex(row->TableShading);
    ColorIndex(row->TablePatternColor);
    for (const TBorder& border : row->TableBorders) ColorIndex(border.Color);
    for (const TTableCell& cell : row->Cells) {
      for (const TBorder& border : cell.Borders) ColorIndex(border.Color);
      ColorIndex(cell.Shading);
      ColorIndex(cell.PatternColor);
    }
  }
  return size;
}

// Number 0 is the automatic colour, also for Unset, so callers needn't check for either. colors_
// must already have an entry at 0, or the first real colour would get that number. A colour first
// asked for after WriteHeader has written the table gets a number that the table lacks.
int TRtfWriter::ColorIndex(TDocColor color) {
  if (color == AutoColor || color == Unset) return 0;
  const auto [place, added] = colorIndex_.emplace(color, static_cast<int>(colors_.size()));
  if (added) colors_.push_back(color);
  return place->second;
}

// --- Tables

void TRtfWriter::WriteHeader() {
  // Both steps come first: \deff needs the resolved font of style 0 and the number which that font
  // has in the font table.
  ResolveStyles();
  NumberFonts();
  if (!styles_.empty()) out_.Word(rw_deff, UseFont(styles_[0].first[cpFont]).Number);
  out_.Word(rw_deflang, DefaultCharFormat()[cpLanguage]);
  if (doc_.DefaultLanguage != 0) out_.Word(rw_deflangcoding, doc_.DefaultLanguage);
  WriteFontTable();
  out_.Group(rw_colortbl);
  // The empty entry 0, which is the automatic colour. That is why the loop starts at 1.
  out_.Raw(";");
  for (size_t i = 1; i < colors_.size(); i++) {
    // Red is in the lowest byte: 0x336699 is written as red 153, green 102 and blue 51.
    out_.Word(rw_red, colors_[i] & 0xFF);
    out_.Word(rw_green, colors_[i] >> 8 & 0xFF);
    out_.Word(rw_blue, colors_[i] >> 16 & 0xFF);
    out_.Raw(";");
  }
  out_.Close();
  WriteStyles();
  if (!lists_.empty()) WriteLists();
}

// What the style says itself, whatever it inherits: also that it has no tab stops, borders or shading.
void TRtfWriter::WriteOwnSettings(const TStyle& style) {
  out_.Destination(rw_stloverrides);
  WriteCharProps(style.CharFormat);
  // WriteParFormat writes only what differs from its reference. So a pair of formats is made that
  // differ exactly in what the style sets: what it leaves Unset keeps the same default in both and
  // is passed over.
  TParFormat own = RtfDefaultParFormat(), none = own;
  for (int prop = 0; prop < ParPropCount; prop++) {
    const int32_t value = style.ParFormat[TParProp(prop)];
    if (prop == ppStyle || value == Unset) continue;
    if (prop == ppList && value == 0) continue;  // nobody inherits one
    own.Set(TParProp(prop), value);
    // A value of 5 is compared with 0, and a value of 0 with -1, so either is written.
    none.Set(TParProp(prop), value == 0 ? -1 : 0);  // so that it differs
  }
  WriteParFormat(own, none, true);
  // WriteParFormat can't say these three: it goes through tab stops and visible borders, of which
  // there are none, and passes over automatic shading.
  if (style.ParFormat[ppTabs] == 0) out_.Word(rw_tx, 0);
  if (style.ParFormat[ppBorders] == 0) WriteBorder(rw_brdrt, TBorder(), false);
  if (style.ParFormat[ppShading] == AutoColor) out_.Word(rw_cbpat, 0);
  out_.Raw("} ");
}

// Adds one entry for each style in the order of the document, so a style's number is also its
// place in styles_. To be called once, since it appends.
void TRtfWriter::ResolveStyles() {
  for (int i = 0; i < doc_.Styles.Count(); i++) {
    auto& [charFormat, parFormat] = styles_.emplace_back();
    doc_.Styles[i]->ResolveFormat(&charFormat, &parFormat, TStyle::KeepLanguage);
  }
}

// A program that pastes keeps its own built-in styles, and drops from the text what ours say too. So for it they say
// nothing, and the text arrives as it looks.
bool TRtfWriter::SaysFormat(const TStyle& style) const {
  return style.Id == siUser || !options_.ToMemory || !doc_.StateFlags[sfWritingSelection];
}

// Whether a style has again what Normal says, though its base doesn't: LibreOffice would give it that of its base.
bool TRtfWriter::IsReturnedTo(TCharProp prop) const {
  const auto has = [&](int style) { return styles_[static_cast<size_t>(style)].first[prop] == styles_[0].first[prop]; };
  for (int i = 0; i < doc_.Styles.Count(); i++) {
    // Base 0 is Normal itself and a negative one is none, so neither counts. With size 24 in
    // Normal, 28 in a style based on it and 24 again in a style based on that one, the answer for
    // the size is yes.
    if (const int base = doc_.Styles[i]->BasedOn; base > 0 && has(i) && !has(base)) return true;
  }
  return false;
}

void TRtfWriter::WriteStyles() {
  out_.Group(rw_stylesheet);
  const int count = doc_.Styles.Count();
  // The font, size, colour and language that Normal really writes. The loop fills it at style 0,
  // and the character styles below need it.
  TCharFormat ofText;
  for (const int32_t style : GetWrittenCharStyles(doc_)) {
    // The three numbers after the paragraph styles are kept for the default font and the two note
    // references. With 20 styles these begin at 23. They are given out before the loop, because a
    // paragraph style names its character half in \slink.
    const int number = count + 3 + static_cast<int>(charStyles_.size());
    charStyles_[style] = {number, doc_.Styles.FindStyle(GetCharStyleName(style))};
  }
  for (int i = 0; i < count; i++) {
    const TStyle& style = *doc_.Styles[i];
    out_.Open();
    // Style 0 goes without its number, which RTF takes to be 0 then.
    if (i > 0) out_.Word(rw_s, i);
    if (style.HotKey != 0) {
      out_.Destination(rw_keycode);
      if (style.HotKey & KeyShift) out_.Word(rw_shift);
      if (style.HotKey & KeyCtrl) out_.Word(rw_ctrl);
      if (style.HotKey & KeyAlt) out_.Word(rw_alt);
      // The second byte is the key. 0x7101 is Shift with 0x71, which is F2 and is written as 0x71
      // - 0x70 + 1 = 2. Keys other than F1 to F24 are written as a character.
      const auto key = static_cast<int>(style.HotKey >> 8 & 0xFF);
      if (key >= VK_F1 && key <= VK_F24)
        out_.Word(rw_fn, key - VK_F1 + 1);
      else
        out_.Char(static_cast<char16_t>(key));
      out_.Close();
    }
    if (style.BasedOn >= 0) out_.Word(rw_sbasedon, style.BasedOn);
    if (style.NextStyle >= 0) out_.Word(rw_snext, style.NextStyle);
    const auto half = std::ranges::find(charStyles_, i, [](const auto& each) { return each.second.ParStyle; });
    if (half != charStyles_.end()) out_.Word(rw_slink, half->second.Number);
    // Copies, as they are changed below, while styles_ must keep the full formats for the styles
    // that are based on this one.
    auto [charFormat, parFormat] = styles_[static_cast<size_t>(i)];
    const int32_t font = charFormat[cpFont], size = charFormat[cpSize], language = DefaultCharFormat()[cpLanguage];
    TCharFormat plainChars = DefaultCharFormat();
    // What a reader is taken to assume unless told otherwise. An Unset here equals no value a
    // style can set, so the property is then written even where it has its default.
    TParFormat plainPar = RtfDefaultParFormat();
    Doubt(plainChars, style.BasedOn);
    Doubt(plainPar, style.BasedOn);
    // Body text is the default and would be left out, and then a reader could give the style the
    // level of its base.
    if (style.BasedOn >= 0 && styles_[static_cast<size_t>(style.BasedOn)].second[ppOutlineLevel] != BodyText)
      plainPar.Set(ppOutlineLevel, Unset);  // the title of a table of contents may look like a heading
    if (parFormat[ppList] != 0) DoubtIndents(plainPar);
    // For these other programs have spaces of their own. In styles whose base has some LibreOffice would then miss
    // none.
    if (style.Id != siUser && style.Id != siNormal) {
      for (const TParProp space : {ppSpaceBefore, ppSpaceAfter}) plainPar.Set(space, Unset);
    }
    UnsetEqualCharProps(charFormat, plainChars);
    // Other programs have other defaults.
    const bool isNormal = i == 0 && style.Id == siNormal;
    // Font and size are put back from the values saved above, since they may have just been
    // cleared as equal to the defaults. Normal alone leaves them out, and only where another style
    // returns to them; its size must also be the default one.
    charFormat[cpFont] = isNormal && IsReturnedTo(cpFont) ? Unset : font;
    charFormat[cpSize] = isNormal && size == DefaultCharFormat()[cpSize] && IsReturnedTo(cpSize) ? Unset : size;
    if (style.BasedOn < 0 && charFormat[cpLanguage] == Unset && language > 0) charFormat[cpLanguage] = language;
    // The style's own number is already written in front, so it isn't wanted again among the
    // paragraph settings.
    parFormat.Set(ppStyle, 0);
    if (SaysFormat(style)) {
      const TDocColor shade = charFormat[cpHighlight];
      // Taken out so that WriteCharProps doesn't write it as a highlight. It follows below as a
      // pattern.
      if (LikeShade(shade) != Unset) charFormat[cpHighlight] = Unset;
      WriteCharProps(charFormat);
      for (const TCharProp prop : {cpFont, cpSize, cpColor, cpLanguage}) {
        if (isNormal) ofText[prop] = charFormat[prop];
      }
      // Yellow, 0x00FFFF, becomes a full pattern in that colour on a ground of 0x01FFFF, which has
      // 1 instead of 0 for blue.
      if (LikeShade(shade) != Unset) {
        out_.Word(rw_chshdng, SolidPattern);
        out_.Word(rw_chcfpat, ColorIndex(shade));
        out_.Word(rw_chcbpat, ColorIndex(LikeShade(shade)));
      }
      WriteParFormat(parFormat, plainPar, true);
    }
    // Also for a style that has just said nothing about its format: here its settings are still
    // found.
    WriteOwnSettings(style);
    std::u16string name = style.StoredName;
    if (style.IsLowerCaseBuiltin()) {
      for (char16_t& c : name) {
        if (c >= u'A' && c <= u'Z') c += 32;
      }
    }
    out_.Text(name);
    out_.Raw(";}");
  }
  const auto charStyle = [&](int number, int basedOn, const TCharFormat& format, std::u16string_view name,
                             int parStyle = -1) {
    // The star lets a reader skip the group if it knows no character styles, and \additive puts
    // the style on top of what the paragraph has.
    out_.Raw("{\\*");
    out_.Word(rw_cs, number);
    out_.Raw("\\additive");
    if (basedOn >= 0) out_.Word(rw_sbasedon, basedOn);
    if (parStyle >= 0) out_.Word(rw_slink, parStyle);
    // What Normal says and they don't, LibreOffice gives them by its own defaults.
    TCharFormat said = format;
    // An empty format stays empty. Filled up, the default paragraph font and the character halves
    // would force the font and size of Normal on text of any style.
    if (!format.IsClear()) FillUnsetCharProps(said, ofText);
    WriteCharProps(said);
    // If something was filled in, the settings that are really the style's own follow separately,
    // so that the two can be told apart.
    if (said != format) {
      out_.Destination(rw_stloverrides);
      WriteCharProps(format);
      out_.Raw("}");
    }
    out_.Raw(" ");
    out_.Text(name);
    // The character half has the same name as its paragraph style, and the ending keeps them apart
    // in the stylesheet.
    out_.Raw(parStyle >= 0 ? " Car;}" : ";}");
  };
  if (!Has(soNoDocInfo)) {
    charStyle(count, -1, {}, u"Default Paragraph Font");
    charStyle(count + 1, count, doc_.FootnoteRefFormat, NoteReferenceStyleName(doc_, false));
    charStyle(count + 2, count, doc_.EndnoteRefFormat, NoteReferenceStyleName(doc_, true));
    for (const auto& [name, style] : charStyles_)
      charStyle(style.Number, count, {}, GetCharStyleName(name), style.ParStyle);
  }
  out_.Close();
}

void TRtfWriter::WriteListLevel(const TListLevel& level, int picture) {
  out_.Group(rw_listlevel);
  out_.Word(rw_levelstartat, level.Start);
  out_.Word(rw_levelnfc, level.NumberStyle);
  // The number counts the picture bullets of all lists, in the order in which WriteLists writes
  // the pictures.
  if (level.PictureBullet) out_.Word(rw_levelpicture, picture);
  out_.Word(rw_leveljc, level.Alignment);
  out_.Group(rw_leveltext);
  // The text begins with its length in one byte. Characters below 32 are places for the numbers of
  // levels, and go out as hex. The number of the first level with a full stop is the length 2,
  // then 0, then the stop.
  out_.Hex(static_cast<uint8_t>(std::min<size_t>(255, level.NumberText.size())));
  for (const char16_t c : level.NumberText) {
    if (c < 32)
      out_.Hex(static_cast<uint8_t>(c));
    else
      out_.Char(c);
  }
  out_.Raw(";}");
  out_.Group(rw_levelnumbers);
  // Where in the text those places are, so that a reader can tell them from ordinary characters.
  for (const char place : LevelNumbersFromText(level.NumberText)) out_.Hex(static_cast<uint8_t>(place));
  out_.Raw(";}");
  out_.Word(rw_levelfollow, level.Follow);
  if (level.NoRestart) out_.Word(rw_levelnorestart, 1);
  if (level.RestartAfter > 0) {
    out_.Raw("{\\*");  // other programs may skip it
    out_.Word(rw_levelrestartafter, level.RestartAfter);
    out_.Close();
  }
  if (level.Legal) out_.Word(rw_levellegal, 1);
  WriteCharProps(level.CharFormat);
  TParFormat format = level.ParFormat;
  // List, level and style are set back to the defaults, so that WriteParFormat writes no \ls,
  // \ilvl or \s: a level is part of a list and doesn't refer to one.
  FillUnsetParProps(format, RtfDefaultParFormat());
  format.Set(ppList, 0);
  format.Set(ppListLevel, 0);
  format.Set(ppStyle, 0);
  WriteParFormat(format, RtfDefaultParFormat());
  out_.Close();
}

void TRtfWriter::WriteLists() {
  constexpr int FirstId = 65535;
  // Turns the map round: list number 1 comes to place 0, and so on. The \ls numbers at the end of
  // this method are then those that WriteParFormat takes from lists_.
  std::vector<const TAutoList*> lists(lists_.size());
  for (const auto& [list, number] : lists_) lists[static_cast<size_t>(number) - 1] = list;
  // A copy says which lists of the document they are, so that they can go on there.
  const auto idOf = [&](size_t i) {
    const bool copy = options_.Range && options_.Flags & soCopy;
    // Outside a copy the ids just count up from 65535 + 0 + 1 = 65536.
    return copy ? static_cast<int>(lists[i]->Handle()) : FirstId + static_cast<int>(i) + 1;
  };
  std::set<const TAutoList*> runOn;
  if (doc_.StateFlags[sfWritingSelection] && options_.Range) runOn = FindListsThatRunOn(doc_, *options_.Range);
  out_.Destination(rw_listtable);
  std::vector<TShape*> pictures;
  for (const TAutoList* list : lists) {
    for (const TListLevel& level : list->Levels) {
      if (level.PictureBullet) pictures.push_back(level.PictureBullet.get());
      if (list->SingleLevel) break;
    }
  }
  if (!pictures.empty()) {
    out_.Destination(rw_listpicture);
    for (TShape* picture : pictures) {
      out_.Destination(rw_shppict);
      WritePicture(*picture);
      out_.Close();
    }
    out_.Close();
  }
  // Counts along with the pictures gathered above. Both loops must go through lists and levels in
  // the same order and stop after the first level of a simple list, or bullets would get each
  // other's pictures.
  int picture = 0;
  for (size_t i = 0; i < lists.size(); i++) {
    out_.Group(rw_list);
    if (lists[i]->SingleLevel) out_.Word(rw_listsimple);
    for (const TListLevel& level : lists[i]->Levels) {
      WriteListLevel(level, picture);
      if (level.PictureBullet) picture++;
      if (lists[i]->SingleLevel) break;
    }
    out_.Word(rw_listid, idOf(i));
    if (runOn.contains(lists[i])) out_.Word(rw_copiedlist);
    out_.Close();
  }
  out_.Close();
  // Paragraphs refer to a list by its number in this table and not by its id. So each list has one
  // entry here, which changes nothing in it.
  out_.Destination(rw_listoverridetable);
  for (size_t i = 0; i < lists.size(); i++) {
    out_.Group(rw_listoverride);
    out_.Word(rw_listid, idOf(i));
    out_.Word(rw_listoverridecount, 0);
    out_.Word(rw_ls, static_cast<int>(i) + 1);
    out_.Close();
  }
  out_.Close();
}

// --- The document about itself

void TRtfWriter::WriteDate(TRtfWord word, TDateTime date) {
  // A date that isn't set is left out altogether.
  if (date <= 0) return;
  const SYSTEMTIME parts = DateTimeToSystemTime(date);
  out_.Group(word);
  out_.Word(rw_yr, parts.wYear);
  out_.Word(rw_mo, parts.wMonth);
  out_.Word(rw_dy, parts.wDay);
  out_.Word(rw_hr, parts.wHour);
  out_.Word(rw_min, parts.wMinute);
  out_.Word(rw_sec, parts.wSecond);
  out_.Close();
}

// Twice where it needs Unicode: first for programs that know none.
void TRtfWriter::WriteInfoText(TRtfWord word, std::u16string_view text) {
  if (std::ranges::all_of(text, [](char16_t c) { return c < 128; })) return out_.Info(word, text);
  out_.Group(rw_upr);
  out_.Group(word);
  for (const char c : WideToCodePage(text, 1252)) {
    // A char can be signed: é is 0xE9 in this code page, which would be -23 and pass for a plain
    // letter.
    const auto byte = static_cast<uint8_t>(c);
    if (byte < 128)
      out_.Char(byte);
    else
      out_.HighByte(byte);
  }
  out_.Close();
  out_.Destination(rw_ud);
  out_.Info(word, text);
  out_.Raw("}}");
}

void TRtfWriter::WriteInfo() {
  const TDocProps& props = doc_.Props;
  const TAutoDocProps& own = props.Auto;
  out_.Info(rw_generator, Utf8ToWide(GetProgramAndVersion()) + u";", true);
  out_.Group(rw_info);
  if (doc_.StateFlags[sfWritingRecoveryCopy]) {
    out_.Info(rw_autosavedorigname, doc_.FileName, true);
    out_.Info(rw_autosavedorigfmt, Utf8ToWide(DocFormats[doc_.Format].ShortName), true);
    out_.Info(rw_autosavedoriginal, doc_.HoldsLostContent(doc_.FileName) ? doc_.FileName : doc_.FormerOriginal, true);
    const TFileInfo& file = doc_.FileStamp;
    // Size and time as two numbers with a space between them, written only when the stamp is of a
    // file that exists.
    const std::string stamp = std::to_string(file.Size) + " " + std::to_string(file.Modified);
    if (file.Exists) out_.Info(rw_autosavedorigstamp, Utf8ToWide(stamp), true);
  }
  WriteInfoText(rw_operator, own.LastAuthor.empty() ? props.Author : own.LastAuthor);
  WriteDate(rw_creatim, own.Created);
  if (own.LastSaved != own.Created) WriteDate(rw_revtim, own.LastSaved);
  WriteDate(rw_printim, own.LastPrinted);
  WriteInfoText(rw_title, props.Title);
  WriteInfoText(rw_subject, props.Subject);
  WriteInfoText(rw_author, props.Author);
  out_.Info(rw_manager, props.Manager, true);
  out_.Info(rw_company, props.Company, true);
  out_.Info(rw_category, props.Category, true);
  WriteInfoText(rw_keywords, props.Keywords);
  WriteInfoText(rw_doccomm, props.Comments);
  const auto count = [&](TRtfWord word, int32_t number) {
    // Nothing counted means nothing written, not a zero.
    if (number <= 0) return;
    out_.Open();
    out_.Word(word, number);
    out_.Close();
  };
  count(rw_nofcharsws, own.CharsWithSpaces);
  count(rw_nofchars, own.Chars);
  count(rw_nofwords, own.Words);
  count(rw_nofpages, own.Pages);
  const TStateFlags& flags = doc_.StateFlags;
  if (!flags[sfWritingSelection]) count(rw_version, own.Revision);
  if (flags[sfWritingRecoveryCopy]) {
    if (flags[sfClipNotesDoc]) out_.Word(rw_clippybank);
    if (flags[sfUntitled]) out_.Word(rw_autosaveduntitled);
    out_.Word(rw_autosavedcodec, doc_.TextCodec);
    out_.Word(rw_autosavedlinebreaks, doc_.LineBreaks);
    out_.Word(rw_autosavedview, doc_.GetOwnViewMode());
  }
  if (KeepsCaret(doc_, options_)) {
    const TDocPos caret = doc_.GetCaretInText();
    // Zeros are left out, so a caret without these words is at the very start.
    if (caret.Par > 0) out_.Word(rw_dskparnr, caret.Par);
    if (caret.Offset > 0) out_.Word(rw_dskcharnr, caret.Offset);
  }
  if (KeepsWritingTarget(doc_, options_)) {
    out_.Word(rw_wrttargtype, doc_.WritingTarget.Kind);
    out_.Word(rw_wrttarg, doc_.WritingTarget.Value);
    out_.Word(rw_wrttargrelto, doc_.WritingTarget.Relation);
  }
  if (flags[sfWritingSelection]) out_.Word(rw_tblseltype, doc_.TableSelection);
  if (flags[sfWritingSelection] && options_.Range) {
    // The ground, the width and the columns are taken from where the first part of the selection
    // begins.
    const int par = (*options_.Range)[0].Start.Par;
    out_.Word(rw_copiedground, GetGround(doc_, par));
    out_.Word(rw_copiedwidth, doc_.GetSection(par)->GetColumnExtent(0).Width);
    if (doc_.IsInTable(par)) DescribeColumns((*options_.Range)[0]);
    if (IsPlainText(doc_.Format) && !HoldsMoreThanText(doc_)) out_.Word(rw_copiedtext);
    if (HasLettersByHand(doc_, *options_.Range)) out_.Word(rw_copiedordinary);
    if (!HasBodyText(doc_) && !flags[sfOffscreen]) out_.Word(rw_copiednormal);
    const TDocPos& end = options_.Range->Last().End;
    // Only for a range that stops short of the end of a paragraph in a list. If no letter like its
    // number is found, nothing is written.
    if (TPar& last = *doc_.Pars[end.Par]; last.GetList() && end.Offset < last.Length()) {
      if (const auto letter = FindLetterLikeNumber(last, end.Offset)) out_.Word(rw_copiednumber, *letter);
    }
    if (!flags[sfClipNotesDoc]) {  // which hold texts of many documents
      for (const int32_t number : DescribeBookmarks(doc_, *options_.Range)) out_.Word(rw_copiedbookmark, number);
    }
  }
  out_.Close();
}

void TRtfWriter::WriteSettings() {
  const TZoomMode mode = doc_.GetOwnZoomMode();
  // Most settings here are written only where they differ from the usual ones, such as a zoom of
  // 100 or tab stops every 720 twips, which is half an inch.
  if (doc_.GetOwnZoom() != 100) out_.Word(rw_viewscale, doc_.GetOwnZoom());
  if (mode != zmPercent) out_.Word(rw_viewzk, mode == zmPageWidth ? 2 : mode == zmTextWidth ? 3 : 1);
  if (doc_.DefaultTabInterval != 720) out_.Word(rw_deftab, doc_.DefaultTabInterval);
  if (!doc_.StateFlags[sfSpacesAddUp]) {
    out_.Word(rw_htmautsp);
  } else if (options_.ToMemory) {  // not into files: other programs look for the word alone
    out_.Word(rw_htmautsp, 0);
  }
  if (doc_.StateFlags[sfFormerRules]) out_.Word(rw_formerrules);
  out_.Word(rw_useltbaln);
  out_.Word(rw_alntblind);
  const THyphenation& hyphenation = doc_.Hyphenation;
  if (hyphenation.Automatic) out_.Word(rw_hyphauto, 1);
  if (!hyphenation.Capitals) out_.Word(rw_hyphcaps, 0);
  if (hyphenation.Zone != 360) out_.Word(rw_hyphhotz, hyphenation.Zone);
  if (hyphenation.ConsecutiveLimit != 0) out_.Word(rw_hyphconsec, hyphenation.ConsecutiveLimit);
  for (const auto& [name, value] : GetShownVariables(doc_)) {
    // A group for each variable, with two groups inside: first the name, then the value.
    out_.Destination(rw_docvar);
    for (const std::u16string& part : {name, value}) {
      out_.Open();
      out_.Text(part);
      out_.Close();
    }
    out_.Close();
  }
  WriteNoteOptions(*doc_.GetSection(0), true);
}

// --- Formats

void TRtfWriter::WriteCharProp(TCharProp prop, int32_t value) {
  // Found by the distance from cpBold, so these four properties must follow one another in this
  // order.
  static constexpr TRtfWord flags[] = {rw_b, rw_i, rw_strike, rw_striked};
  switch (prop) {
    case cpFont:
      WriteFont(value, now_.Slot);
      break;
    case cpSize:
      // Both sides count in half points: 24 is a size of 12 points.
      out_.Word(rw_fs, value);
      break;
    case cpBold:
    case cpItalic:
    case cpStrikeout:
    case cpDoubleStrikeout:
      out_.Flag(flags[prop - cpBold], value != 0);
      break;
    case cpUnderline:
      out_.Word(value == 0 ? rw_ulnone : RtfWordFor(RtfUnderlines, value, rw_ul));
      break;
    case cpUnderlineColor:
      out_.Word(rw_ulc, ColorIndex(value));
      break;
    case cpSmallCaps:
      out_.Flag(rw_scaps, value != 0);
      break;
    case cpAllCaps:
      out_.Flag(rw_caps, value != 0);
      break;
    case cpShadow:
      out_.Flag(rw_shad, value != 0);
      break;
    case cpOutline:
      out_.Flag(rw_outl, value != 0);
      break;
    case cpEmboss:
      out_.Flag(rw_embo, value != 0);
      break;
    case cpEngrave:
      out_.Flag(rw_impr, value != 0);
      break;
    case cpColor:
      out_.Word(rw_cf, ColorIndex(value));
      break;
    case cpHighlight:
      // The solid pattern of a style would otherwise go on covering the ground that is set below.
      out_.Word(rw_chshdng, 0);
      out_.Word(rw_chcfpat, 0);
      // The later word holds. Other programs know a highlight only in a few colours, and shade in all.
      out_.Word(IsStandardHighlight(value) ? rw_chcbpat : rw_highlight, 0);
      out_.Word(IsStandardHighlight(value) ? rw_highlight : rw_chcbpat, ColorIndex(value));
      break;
    case cpVertPos:
      out_.Word(value == vpSuperscript ? rw_super : value == vpSubscript ? rw_sub : rw_nosupersub);
      break;
    case cpScale:
      out_.Word(rw_charscalex, value);
      break;
    case cpSpacing:
      // From twips to quarters of a point: 30 gives 30 * 4 / 20 = 6. The division drops a
      // remainder, so 33 gives 6 too, and the exact word comes after it.
      out_.Word(rw_expnd, value * 4 / 20);
      out_.Word(rw_expndtw, value);
      break;
    case cpOffset:
      // RTF has a word for each direction and counts in half points: -3 is written as \dn6. The
      // wider type keeps the doubling from overflowing.
      if (value < 0)
        out_.Word(rw_dn, -2 * int64_t{value});
      else
        out_.Word(rw_up, 2 * int64_t{value});
      break;
    case cpKerning:
      out_.Word(rw_kerning, value);
      break;
    case cpLanguage:
      out_.Word(rw_lang, value);
      break;
    default:
      break;
  }
}

void TRtfWriter::WriteCharProps(const TCharFormat& format) {
  for (int prop = 0; prop < CharPropCount; prop++) {
    // Unset is passed over, but a zero is written, since it may have to switch off what a style
    // has on.
    if (format[TCharProp(prop)] != Unset) WriteCharProp(TCharProp(prop), format[TCharProp(prop)]);
  }
}

void TRtfWriter::WriteBorder(TRtfWord side, const TBorder& border, bool withSpace) {
  // LibreOffice shows no border at all where it doesn't know the kind.
  constexpr int32_t unknown[] = {
      bsThick, bsTriple,     bsThinThickSmall + 2, bsThinThickSmall + 5, bsThinThickSmall + 8,
      bsWave,  bsDoubleWave, bsDashDotStroked};
  // The side comes first, as the words after it describe the border that was named last.
  out_.Word(side);
  // A plain line in front: a program that doesn't know the real kind keeps this one, and others
  // take the later word.
  if (std::ranges::find(unknown, border.Style) != std::end(unknown)) out_.Word(rw_brdrs);
  out_.Word(border.Style == bsNone ? rw_brdrnone : RtfWordFor(RtfBorderStyles, border.Style, rw_brdrs));
  if (border.Style == bsNone) return;
  out_.Word(rw_brdrw, border.Width);
  if (border.Color != AutoColor) out_.Word(rw_brdrcf, ColorIndex(border.Color));
  if (withSpace) out_.Word(rw_brsp, border.Space);
}

bool TRtfWriter::HasImpliedOutline(const TParFormat& format) const {
  const int index = format[ppStyle];
  if (index < 0 || index >= doc_.Styles.Count()) return false;
  const TStyle& style = *doc_.Styles[index];
  // The third heading style implies level 2, since levels count from 0.
  return style.IsHeading() && style.Id - siHeading1 == format[ppOutlineLevel];
}

// Writes what is set in the format and differs from the reference. Whatever the reader will assume
// at this point has to be in the reference, or a difference gets lost. An Unset in the reference
// makes sure that a value is written.
void TRtfWriter::WriteParFormat(const TParFormat& format, const TParFormat& reference, bool inStyle) {
  const auto differs = [&](TParProp prop) { return format[prop] != Unset && format[prop] != reference[prop]; };
  const auto number = [&](TParProp prop, TRtfWord word) {
    if (differs(prop)) out_.Word(word, format[prop]);
  };
  const auto flag = [&](TParProp prop, TRtfWord on, TRtfWord off) {
    if (differs(prop)) out_.Word(format[prop] ? on : off);
  };
  const auto space = [&](TParProp prop, TRtfWord word, TRtfWord automatic) {
    if (!differs(prop)) return;
    const bool isAuto = format[prop] == AutoSpace;
    // The 280 twips, 14 points, are for programs that don't know automatic space. If the reference
    // is automatic and the format isn't, the second word is needed with 0 to switch that off.
    out_.Word(word, isAuto ? 280 : format[prop]);
    if (isAuto || reference[prop] == AutoSpace) out_.Word(automatic, isAuto);
  };
  number(ppFirstIndent, rw_fi);
  number(ppLeftIndent, rw_li);
  // The two go together, as the multiple says how the number before it is meant, so a change in
  // one writes both.
  if (differs(ppLineSpacing) || differs(ppLineSpacingMultiple)) {
    out_.Word(rw_sl, format[ppLineSpacing]);
    out_.Word(rw_slmult, format[ppLineSpacingMultiple]);
  }
  number(ppRightIndent, rw_ri);
  if (differs(ppAlignment)) {
    static constexpr TRtfWord words[] = {rw_ql, rw_qc, rw_qr, rw_qj};
    // Held within the table: a value above 3 comes out as justified.
    out_.Word(words[std::clamp(format[ppAlignment], 0, 3)]);
  }
  flag(ppKeepWithNext, rw_keepn, rw_keepnoff);
  flag(ppKeepTogether, rw_keep, rw_keepoff);
  flag(ppPageBreakBefore, rw_pagebb, rw_pagebboff);
  if (differs(ppWidowControl)) out_.Word(format[ppWidowControl] ? rw_widctlpar : rw_nowidctlpar);
  // The word says the opposite of the property: it is on where hyphenation isn't forbidden.
  if (differs(ppNoHyphenation)) out_.Flag(rw_hyphpar, format[ppNoHyphenation] == 0);
  space(ppSpaceBefore, rw_sb, rw_sbauto);
  space(ppSpaceAfter, rw_sa, rw_saauto);
  if (differs(ppContextualSpacing)) out_.Flag(rw_contextualspace, format[ppContextualSpacing] != 0);
  if (differs(ppSuppressLineNumbers)) out_.Flag(rw_noline, format[ppSuppressLineNumbers] != 0);
  number(ppStyle, rw_s);
  // In the text a heading style already brings its level. In a style the level is written whenever
  // it differs.
  if (differs(ppOutlineLevel) && (inStyle || !HasImpliedOutline(format))) {
    out_.Word(rw_outlinelevel, format[ppOutlineLevel]);
  }
  if (differs(ppTabs) && TabManager) {
    for (const TTabStop& stop : TabManager->GetTable(format[ppTabs])) {
      // A bar has a word of its own with its position, and neither alignment nor leader.
      if (stop.Kind == tkBar) {
        out_.Word(rw_tb, stop.Position);
        continue;
      }
      if (stop.Kind == tkList) out_.Word(rw_jclisttab);
      if (stop.Kind == tkCenter) out_.Word(rw_tqc);
      if (stop.Kind == tkRight) out_.Word(rw_tqr);
      if (stop.Kind == tkDecimal) out_.Word(rw_tqdec);
      if (stop.Leader == 1) out_.Word(rw_tldot);
      if (stop.Leader == 2) out_.Word(rw_tlhyph);
      if (stop.Leader == 3) out_.Word(rw_tlul);
      if (stop.Leader == 4) out_.Word(rw_tlth);
      if (stop.Leader == 5) out_.Word(rw_tlmdot);
      // Last, because the alignment and the leader before it hold for the next position. A left
      // tab has no word for its alignment.
      out_.Word(rw_tx, stop.Position);
    }
  }
  if (differs(ppList)) {
    const auto list =
        lists_.find(format[ppList] > 0 ? TAutoList::FromHandle(static_cast<uint32_t>(format[ppList])) : nullptr);
    // A list that wasn't gathered has no number and gets no word. For 0 the search is for a null
    // pointer, which useList never enters, so the line below writes the end of a list.
    if (list != lists_.end()) out_.Word(rw_ls, list->second);
    if (format[ppList] == 0) out_.Word(rw_ls, 0);
  }
  // A change of list writes the level as well, even if it equals that of the reference.
  if (differs(ppListLevel) || (differs(ppList) && format[ppList] != 0)) out_.Word(rw_ilvl, format[ppListLevel]);
  if (differs(ppInTable) && format[ppInTable] == 1 && withRows_) out_.Word(rw_intbl);
  if (differs(ppCollapsed) && format[ppCollapsed] > 0 && FilesKeepCollapsedHeadings()) out_.Word(rw_collapsedh);
  if (differs(ppBorders) && format[ppBorders] >= 0) {
    const TBorderSet& set = GetBorderSet(format[ppBorders]);
    static constexpr std::pair<TRtfWord, TBorderSide> sides[] = {{rw_brdrt, sideTop},
                                                                 {rw_brdrl, sideLeft},
                                                                 {rw_brdrb, sideBottom},
                                                                 {rw_brdrr, sideRight},
                                                                 {rw_brdrbtw, sideBetween}};
    for (const auto& [word, side] : sides) {
      if (set[side].IsVisible()) WriteBorder(word, set[side], true);
    }
  }
  if (differs(ppShading) && format[ppShading] != AutoColor) out_.Word(rw_cbpat, ColorIndex(format[ppShading]));
}
