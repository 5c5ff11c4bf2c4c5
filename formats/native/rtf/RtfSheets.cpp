// The tables in front of the text: fonts, colours, styles, list definitions; and dates.
#include <algorithm>

#include "document/model/Placeholders.h"
#include "formats/native/rtf/RtfReader.h"
#include "foundation/managers/FontScripts.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Gdi.h"
#include "platform/Keys.h"
#include "platform/Nls.h"

namespace {

// A style that names no base keeps this number. EndStyles turns it into -1 without looking it up,
// so it can't point at a style by accident.
constexpr int NoBase = 222;
// A hot key has its virtual key in bits 8 to 15.

void TrimName(std::u16string& name) {
  // A closing semicolon goes too, so "Arial;" becomes "Arial"; in front only blanks and control
  // characters are removed.
  const auto trailing = [](char16_t c) { return c <= 32 || c == u';'; };
  while (!name.empty() && trailing(name.back())) name.pop_back();
  while (!name.empty() && name.front() <= 32) name.erase(0, 1);
  if (name.size() > 255) name.resize(255);
}

// A level of which nothing is set: what an override changes, and what old numbering says.
TListLevel UnsetLevel() {
  TListLevel level;
  // Unset and 255 mean "not said", since 0 is a valid start and a valid alignment. EndListOverride
  // tests for these marks before it copies a value, and EndOldNumbering replaces them by defaults.
  level.Start = level.NumberStyle = Unset;
  level.Alignment = 255;
  return level;
}

}  // namespace

// --- Fonts and colours

void TRtfReader::EndFont() {
  // The text is taken out of the frame, so that the next entry of the same table begins with an
  // empty name.
  std::u16string name = std::exchange(Top().Text, {});
  TrimName(name);
  if (!name.empty()) {
    constexpr int firstOfMacintosh = 77, lastOfMacintosh = 89;  // a matter of the text alone
    const bool ofMacintosh = font_.Charset >= firstOfMacintosh && font_.Charset <= lastOfMacintosh;
    // Only the lookup sees this value: a charset that was not said (-1) or one of the Macintosh
    // counts as 0 there, while font_ keeps what the file said.
    const int32_t charset = ofMacintosh ? 0 : std::max(0, font_.Charset);
    const TRegFont* face = FontManager->GetRegFont(name, charset, font_.PitchFamily);
    font_.Face = face->Handle();
    // Old files name no charset: the font does, and for the scripts of Windows its name.
    if (face->Symbol) font_.Charset = SYMBOL_CHARSET;
    // The name is asked only where the file's own page is one of Windows, 1250 to 1258, and its
    // answer counts only if \cpg gave no valid page.
    const TFontScript* script = ansiPage_ >= 1250 && ansiPage_ <= 1258 ? FindFontScript(name) : nullptr;
    if (font_.CodePage == 0 && script) font_.CodePage = script->CodePage;
    fonts_[fontNumber_] = font_;
    // The first font that is not a symbol font, whatever its number; later ones don't replace it.
    if (firstFont_ < 0 && !face->Symbol) firstFont_ = fontNumber_;
  }
  // Cleared even where the entry had no name and was not kept, or its charset and family would
  // pass to the next font.
  font_ = {};
}

// Colours are named by their place in the table, so an entry without components must be added as
// well: it stays AutoColor and keeps the places behind it right. Past 65536 entries the rest is
// dropped, which moves none of the earlier ones.
void TRtfReader::EndColor() {
  if (colors_.size() < 65536) colors_.push_back(color_);
  color_ = AutoColor;
}

// --- Dates

void TRtfReader::EndDate(TRtfWord word) {
  TAutoDocProps& props = doc_.Props.Auto;
  TDateTime& date = word == rw_creatim ? props.Created : word == rw_revtim ? props.LastSaved : props.LastPrinted;
  date = SystemTimeToDateTime(date_);
  // A date before day 1 counts as no date and is stored as 0.
  if (!(date >= 1)) date = 0;  // many were never printed
}

// --- The words of these tables. True when the word was one of the table that is being read.

bool TRtfReader::SheetWord(TRtfWord word) {
  // The first component turns the automatic colour into black, so components that are left out
  // count as 0. Red has the lowest byte: \red255 alone gives 0x0000FF, and \green128 after it
  // 0x0080FF.
  const auto component = [&](int shift) {
    if (color_ == AutoColor) color_ = 0;
    color_ = (color_ & ~(0xFF << shift)) | Number(0, 255) << shift;
  };
  // The innermost frame decides whose word it is. The tables of fonts and colours, dates and key
  // codes claim whatever word comes, so that nothing in them changes the formats in force; an
  // index or contents entry claims only its own words and leaves the rest to others.
  switch (Top().Word) {
    case rw_fonttbl:
      if (word == rw_f) fontNumber_ = number_;
      if (word == rw_fcharset) font_.Charset = number_;
      // A page that the system doesn't know is passed over, which leaves 0, and EndFont may still
      // find one by the font's name.
      if (word == rw_cpg && number_ > 0 && IsValidCodePage(static_cast<unsigned>(number_)))
        font_.CodePage = static_cast<unsigned>(number_);
      if (word == rw_froman) font_.PitchFamily |= FF_ROMAN;
      if (word == rw_fswiss) font_.PitchFamily |= FF_SWISS;
      if (word == rw_fmodern) font_.PitchFamily |= FF_MODERN;
      // The pitch has the lowest bits and the family those from bit 4, so both fit in one number:
      // \froman\fprq2 gives 0x10 | 2 = 0x12.
      if (word == rw_fprq) font_.PitchFamily |= Number(0, 2);
      // A font's name may hold Unicode characters, which go the way of other text into the frame.
      if (word == rw_u) return TextWord(word);
      return true;
    case rw_colortbl:
      if (word == rw_red) component(0);
      if (word == rw_green) component(8);
      if (word == rw_blue) component(16);
      return true;
    case rw_creatim:
    case rw_revtim:
    case rw_printim: {
      const auto part = static_cast<WORD>(Number(0, 9999));
      if (word == rw_yr) date_.wYear = part;
      if (word == rw_mo) date_.wMonth = part;
      if (word == rw_dy) date_.wDay = part;
      if (word == rw_hr) date_.wHour = part;
      if (word == rw_min) date_.wMinute = part;
      if (word == rw_sec) date_.wSecond = part;
      return true;
    }
    case rw_xe:
      if (word == rw_bxe) indexBold_ = true;
      if (word == rw_ixe) indexItalic_ = true;
      // What was gathered so far is the text of the entry. The frame is left empty, so that what
      // follows \yxe is gathered apart from it.
      if (word == rw_yxe) {
        indexText_ = std::exchange(Top().Text, {});
        indexOther_ = true;
      }
      return word == rw_bxe || word == rw_ixe || word == rw_yxe;
    case rw_tc:
      // The switches are put together as a field would have them: \tcf67 adds " \f C", as 67 is
      // the code of C, and \tcl2 adds " \l 2".
      if (word == rw_tcf) contentsSwitches_ += std::u16string(u" \\f ") + static_cast<char16_t>(Number('A', 'z'));
      if (word == rw_tcl) contentsSwitches_ += u" \\l " + Utf8ToWide(std::to_string(Number(1, 9)));
      return word == rw_tcf || word == rw_tcl;
    case rw_s:
    case rw_stloverrides:
      return StyleWord(word);
    case rw_keycode:
      if (word == rw_shift) style_.Key |= KeyShift;
      if (word == rw_alt) style_.Key |= KeyAlt;
      if (word == rw_ctrl) style_.Key |= KeyCtrl;
      // \fn1 gives 1 - 1 + VK_F1 = 0x70, which becomes 0x7000 in bits 8 to 15.
      if (word == rw_fn) style_.Key |= static_cast<uint32_t>(Number(1, 24) - 1 + VK_F1) << 8;
      return true;
    default:
      return ListWord(word);
  }
}

// --- Styles. An entry sets the formats in force like text does; at its end they are the style's.

void TRtfReader::BeginStyle() {
  // The frame is rw_s for character styles too, and its gathered text is the name. Touch must come
  // before the formats are reset: it remembers those in force, which the closing brace brings
  // back.
  Push(rw_s, tmGather, false);
  Touch();
  style_ = {};
  state_.Char = DefaultCharFormat();
  state_.Par = DefaultParFormat();
  state_.Par.Set(ppWidowControl, Unset);  // that of its base, unless it says otherwise
  SetFont(defaultFont_);
  // What the style looks like before its own words, with the default font already set. EndStyle
  // compares with it to see whether a character style changes anything, so it must be taken before
  // the properties below are unset.
  style_.Plain = state_.Char;
  if (fromLibreOffice_) {
    // Left Unset, to tell a property that the style leaves out from one that it sets to the
    // default. EndStyles fills in what comes from the base.
    for (const TCharProp prop : UnsaidChar) state_.Char[prop] = Unset;
    for (const TParProp prop : UnsaidPar) state_.Par.Set(prop, Unset);
  }
  state_.ParShading = state_.CharShading = {};
  state_.CharStyle = -1;
}

// Collects in style_ what is no formatting. False leaves the word to be read as formatting.
bool TRtfReader::StyleWord(TRtfWord word) {
  switch (word) {
    case rw_s:
      style_.Number = number_;
      return true;
    case rw_cs:
      style_.CharNumber = number_;
      return true;
    case rw_slink:
      style_.Link = number_;
      return true;
    case rw_ds:
      style_.Dropped = true;
      return true;
    case rw_sbasedon:
      style_.BasedOn = number_;
      return true;
    case rw_snext:
      style_.Next = number_;
      return true;
    case rw_lang:
      // Noted because the language of the normal style may become the document's, but not claimed:
      // it is a formatting word as well.
      style_.Language = Language(number_);
      return false;
    case rw_ls:  // lists are read later
      style_.List = number_;
      return true;
    default:
      return false;
  }
}

// Makes a style of the formats in force, so it has to run before the closing brace restores the
// older ones. A character style goes into the context's list and leaves early; a paragraph style
// goes into the document's sheet, still with the file's numbers for its base and the next style,
// which EndStyles resolves.
void TRtfReader::EndStyle(std::u16string name) {
  if (const size_t end = name.find(u';'); end != std::u16string::npos) name.resize(end);
  TrimName(name);
  // Behind the name others may follow, as in "heading 1,h1". With a blank, or in our own files, the comma is the
  // name's.
  const size_t comma = std::min(name.find(u','), name.size());
  const bool parts = comma > 0 && comma + 1 < name.size() && name[comma + 1] != u' ' && !style_.OwnSettings;
  // "heading 1,h1" is split at 9 into the name "heading 1" and the alias "h1". A comma before a
  // blank splits only if the part in front is a built-in name. Without a comma the first part is
  // the whole name, and std::min keeps substr within the string, so the aliases are empty.
  if (const std::u16string first = name.substr(0, comma); parts || BuiltinStyleByEnglishName(first) >= 0) {
    context_.AddStyleAliases(name.substr(std::min(comma + 1, name.size())), first);
    name = first;
  }
  // Tab stops and borders are held back while words are read; they must be in state_.Par before it
  // is copied.
  SettleParFormat();
  TStyleList& styles = doc_.Styles;
  auto style = std::make_unique<TStyle>(styles);
  style->StoredName = style->DisplayName = name;
  // With a \stloverrides group the style takes only what it says itself, which EndSheetGroup has
  // put aside; otherwise the full formats, inherited parts included.
  style->CharFormat = style_.OwnSettings ? ownChar_ : state_.Char;
  style->ParFormat = style_.OwnSettings ? ownPar_ : state_.Par;
  style->ParFormat.Set(ppOutlineLevel, state_.Par[ppOutlineLevel]);  // said even where it is inherited
  style->FileNumber = style_.Number;
  style->FileNumber2 = style_.Next;
  style->BasedOn = style_.BasedOn;  // numbers, until all are read
  style->HotKey = style_.Key;
  if (style_.CharNumber >= 0) {
    // What is still unset becomes the default, or it would look like a difference from Plain
    // below.
    FillUnsetCharProps(style->CharFormat, DefaultCharFormat());
    charStyles_[style_.CharNumber] = style.get();
    style->FileNumber2 = style_.Link;
    if (style_.Link < 0 && style->CharFormat != style_.Plain && !IsUsualCharStyle(name))
      usersCharStyles_.insert(style_.CharNumber);
    TCharFormat& said = style->CharFormat;
    // The document's default font is not something the style said. It is exchanged for the
    // program's default, so that ReferenceFormat drops it as equal; this has to wait until the
    // comparison with Plain is done.
    if (said[cpFont] == style_.Plain[cpFont]) said[cpFont] = DefaultCharFormat()[cpFont];
    if (IsNoteReferenceStyle(name, false)) doc_.FootnoteRefFormat = ReferenceFormat(style->CharFormat);
    if (IsNoteReferenceStyle(name, true)) doc_.EndnoteRefFormat = ReferenceFormat(style->CharFormat);
    context_.CharStyles.push_back(std::move(style));
    return;
  }
  if (styles.Count() == 0) {  // the first style is always the normal one
    styles.AddStyle(std::make_unique<TStyle>(styles, *StyleManager->DefaultSheet[0]));
  }
  const bool normal = SameTextAscii(WideToUtf8(name), "Normal");
  // A number is required of all but the normal style, which may go without and then counts as 0.
  if (style_.Dropped || name.empty() || (style_.Number < 0 && !normal)) return;
  int index = 0;
  if (normal) {
    if (style_.Language && !saidDefaultLanguage_) defaultLanguage_ = *style_.Language;  // some say it only here
    TStyle& first = *styles[0];
    first.CharFormat = style->CharFormat;
    first.ParFormat = style->ParFormat;
    // The root of the sheet has no base, whatever the file says.
    first.BasedOn = NoBase;
    first.FileNumber = std::max(0, style_.Number);
    first.FileNumber2 = style_.Next;
    first.HotKey = style_.Key;
  } else {
    // Index and name are settled before the move, which leaves style null; Count() is the place
    // the new style will get.
    index = styles.Count();
    context_.NameStyle(*style, name);
    styles.AddStyle(std::move(style));
  }
  // By index, because the lists are not read yet; ResolveStyleLists puts them in.
  if (style_.List >= 0) styleLists_[index] = style_.List;
}

// Only what a character style changes counts.
TCharFormat TRtfReader::ReferenceFormat(TCharFormat format) {
  // The parameter is a copy, so the style itself keeps its values. The language is dropped even
  // where it differs: it belongs to the text, not to the look of a reference.
  UnsetEqualCharProps(format, DefaultCharFormat());
  format[cpLanguage] = Unset;
  return format;
}

// Runs when all styles are there, since a base or a next style may stand further down than the
// style that names it.
void TRtfReader::EndStyles() {
  TStyleList& styles = doc_.Styles;
  // Of several styles with one number the first keeps it. The normal style has index 0, so it wins
  // its number against later ones.
  for (int i = 0; i < styles.Count(); i++) styles_.try_emplace(styles[i]->FileNumber, i);
  const auto indexOf = [&](int number, int fallback) {
    const auto style = styles_.find(number);
    return style == styles_.end() ? fallback : style->second;
  };
  for (int i = 0; i < styles.Count(); i++) {
    TStyle& style = *styles[i];
    // An unknown base means none. Without \snext a style is followed by itself, and an unknown
    // next style becomes the normal one, index 0.
    style.BasedOn = style.BasedOn == NoBase ? -1 : indexOf(style.BasedOn, -1);
    style.NextStyle = style.FileNumber2 < 0 ? i : indexOf(style.FileNumber2, 0);
    style.ParFormat.Set(ppStyle, i);
  }
  styles.Normalize();
  // Circles can be found only now that the bases are indices, and they have to be gone before
  // formats are resolved through the bases below.
  styles.CutCircles();
  for (int i = 0; i < styles.Count() && fromLibreOffice_; i++) {
    TCharFormat chars;
    TParFormat pars;
    styles[i]->ResolveFormat(&chars, &pars);
    for (const TCharProp prop : UnsaidChar) styles[i]->CharFormat[prop] = chars[prop];
    for (const TParProp prop : UnsaidPar) styles[i]->ParFormat.Set(prop, pars[prop]);
  }
}

// --- Lists. The table holds definitions; the overrides make of them the lists that paragraphs name.

void TRtfReader::BeginLevelFormats() {
  // A level starts with empty formats rather than the defaults, so that it holds just what its own
  // words say. Tab stops and borders still waiting from outside are forgotten, or SettleParFormat
  // would put them into the level.
  Touch();
  state_.Char = {};
  state_.Par = {};
  tabsPending_ = bordersPending_ = false;
}

// False means that no frame was pushed, because the group is none of these or stands where it has
// no meaning: a level without a list, an override within another, \pn within \pn or in deleted
// text.
bool TRtfReader::BeginSheetGroup(TRtfWord word) {
  switch (word) {
    case rw_list:
      listDefinitions_.push_back(std::make_unique<TAutoList>());
      level_ = 0;
      break;
    case rw_listoverride:
      if (override_) return false;
      override_ = std::make_unique<TOverride>();
      override_->Levels.fill(UnsetLevel());
      level_ = 0;
      break;
    case rw_listlevel:
      if (!override_ && listDefinitions_.empty()) return false;
      break;
    case rw_lfolevel:
      if (!override_) return false;
      break;
    case rw_stloverrides:
      if (!IsIn(rw_s)) return false;
      break;
    case rw_pn:
      if (state_.Deleted || IsIn(rw_pn)) return false;
      oldLevel_ = std::make_unique<TListLevel>(UnsetLevel());
      oldLevelIndex_ = -1;
      oldBefore_ = oldAfter_ = {};
      break;
    default:
      return false;
  }
  Push(word, tmIgnore, false);
  // \list and \listoverride only hold levels and have no formats of their own; the other groups
  // start with clean ones.
  if (word != rw_list && word != rw_listoverride) BeginLevelFormats();
  return true;
}

constexpr int32_t RunsOn = -1;  // of lists, in the place of the number with which a copy begins

bool TRtfReader::ListWord(TRtfWord word) {
  if (IsIn(rw_pn)) return OldNumberingWord(word);
  // While an override is open, no definition is touched: words for a whole list find null here,
  // and those for a level go to the override's levels.
  TAutoList* list = override_ || listDefinitions_.empty() ? nullptr : listDefinitions_.back().get();
  // Levels beyond the last one are written over the last, so the index stays within the array.
  const size_t index = static_cast<size_t>(std::min(level_, TAutoList::LevelCount - 1));
  TListLevel* level = override_ ? &override_->Levels[index] : list ? &list->Levels[index] : nullptr;
  // The definitions stay after their table has ended, so a level alone is not enough: outside the
  // tables its words must not change it.
  if (!level || !(IsIn(rw_listtable) || IsIn(rw_listoverride))) return false;
  switch (word) {
    case rw_listid:
      (override_ ? override_->ListId : list->Id) = number_;
      break;
    case rw_copiedlist:
      if (list) list->FileNumber = RunsOn;
      break;
    case rw_listsimple:
      if (list) list->SingleLevel = Flag();
      break;
    case rw_listhybrid:
      if (list) list->SingleLevel = false;
      break;
    case rw_ls:
      if (override_) override_->Number = std::max(0, number_);  // the first list of old OpenOffice files is 0
      break;
    case rw_listoverridestartat:
      if (override_) override_->StartAt = true;
      break;
    case rw_levelstartat:
      level->Start = Number(0, INT32_MAX);
      break;
    case rw_levelnfc:
      level->NumberStyle = Number(0, 255);
      break;
    case rw_leveljc:
      level->Alignment = static_cast<uint8_t>(Number(0, 2));
      break;
    case rw_levelfollow:
      level->Follow = TListFollow(Number(0, 2));
      break;
    case rw_levelnorestart:
      level->NoRestart = Flag();
      break;
    case rw_levelrestartafter:
      level->RestartAfter = static_cast<uint8_t>(Number(0, TAutoList::LevelCount));
      break;
    case rw_levellegal:
      level->Legal = Flag();
      break;
    case rw_levelpicture:
      // A picture that has been read is shared at once; otherwise its index is kept. A negative
      // number counts as 0.
      if (static_cast<size_t>(std::max(0, number_)) < listPictures_.size()) {
        level->PictureBullet = listPictures_[static_cast<size_t>(std::max(0, number_))];
      } else {
        level->PictureIndex = Number(0, 65535);
        level->PictureFlags = 1;  // looked up when the text is there
      }
      break;
    default:
      return false;
  }
  return true;
}

void TRtfReader::EndSheetGroup(TFrame& frame) {
  switch (frame.Word) {
    case rw_keycode:
      TrimSpacesW(frame.Text);
      // A letter key, of which only the first character counts: "n" becomes N, 0x4E, and so 0x4E00
      // beside the bits for shift, alt and control.
      if (!frame.Text.empty() && frame.Text[0] < 256) style_.Key |= uint32_t{UpCaseCharW(frame.Text[0])} << 8;
      break;
    case rw_stloverrides:
      // BeginLevelFormats emptied the formats at the start of this group, so they now hold the
      // style's own settings. They are copied here because the closing brace puts the inherited
      // ones back.
      SettleParFormat();
      style_.OwnSettings = context_.StylesHoldOwnSettings = context_.ParsNameTheirLists = true;
      ownChar_ = state_.Char;
      ownPar_ = state_.Par;
      break;
    case rw_leveltext: {
      // Its length stands in front, a semicolon behind.
      std::u16string& text = frame.Text;
      // The units 2, 0, ".", ";" become 0, ".": the number of level 0 and a dot. Each step tests
      // for an empty text anew, as the first may remove all there was.
      if (!text.empty() && text.back() == u';') text.pop_back();
      if (!text.empty()) text.erase(0, 1);
      if (text.size() > 255) text.resize(255);
      const size_t level = static_cast<size_t>(std::min(level_, TAutoList::LevelCount - 1));
      if (override_) {
        override_->Levels[level].NumberText = text;
        // Tells a text that was set to nothing from one that was not said.
        override_->Levels[level].IsSet = true;
      } else if (!listDefinitions_.empty()) {
        listDefinitions_.back()->Levels[level].NumberText = text;
      }
      break;
    }
    case rw_listlevel:
      EndListLevel();
      // In an override the \lfolevel around the level counts. Counting here as well would leave
      // out every second level.
      if (!override_) level_++;
      break;
    case rw_lfolevel:
      level_++;
      break;
    case rw_list:
      listDefinitions_.back()->CompleteLevels(level_);
      break;
    case rw_listoverride:
      EndListOverride();
      break;
    case rw_pn:
      // Kept because the closing brace restores the state, and EndOldNumbering runs only after
      // that.
      oldFormat_ = state_.Char;
      break;
    case rw_pntext:
      oldNumber_ = std::move(frame.Text);
      break;
    case rw_pntxtb:
      oldBefore_ = std::move(frame.Text);
      break;
    case rw_pntxta:
      oldAfter_ = std::move(frame.Text);
      break;
    default:
      break;
  }
}

void TRtfReader::EndListLevel() {
  SettleParFormat();
  if (!override_ && listDefinitions_.empty()) return;
  const size_t index = static_cast<size_t>(std::min(level_, TAutoList::LevelCount - 1));
  TListLevel& level = override_ ? override_->Levels[index] : listDefinitions_.back()->Levels[index];
  // LibreOffice names no font that its file has for the bullets of other programs' lists.
  const char16_t sign = level.NumberText.size() == 1 ? level.NumberText[0] : u'\0';
  // A single sign from a symbol font, with no known font named, gets the font that has it. This
  // must precede the copy into CharFormat below.
  if (LetterOfSymbolFont(sign) != sign && !state_.NamesFont) {
    const bool isCommon = sign == 0xF0B7 || sign == 0xF02D;  // a dot or a dash
    const std::u16string font = isCommon ? u"Symbol" : sign == 0xF095 ? u"StarBats" : u"Wingdings";
    state_.Char[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(font)->Handle());
    state_.SymbolFont = true;
  }
  level.CharFormat = state_.Char;
  level.ParFormat = state_.Par;
  // SymbolFont may still be that of the text around, as BeginLevelFormats doesn't reset it; so the
  // level must also have a font of its own.
  if (state_.SymbolFont && state_.Char[cpFont] != Unset) {
    // The text stands in front of its font. A symbol's letter is only a number, and no letter of a code page.
    constexpr uint8_t firstHigh = 0xA1;
    // 0xF0B7 becomes 0xB7. Another character becomes its byte in the file's page if that is 0xA1
    // or higher: on page 1251 U+0410 becomes 0xC0. Lower units, among them the places of level
    // numbers, stay as they are.
    for (char16_t& c : level.NumberText) {
      const std::string byte = c < firstHigh ? "" : WideCharToMultiByte(ansiPage_, {&c, 1});
      if (c > 0xF000 && c < 0xF100)
        c -= 0xF000;
      else if (byte.size() == 1 && static_cast<uint8_t>(byte[0]) >= firstHigh)
        c = static_cast<uint8_t>(byte[0]);
    }
  }
}

void TRtfReader::EndListOverride() {
  // Moved out first, so that override_ is null on every way out and later words find the
  // definitions again.
  const std::unique_ptr<TOverride> changes = std::move(override_);
  context_.ListsRead = true;
  // Searched from the end: of definitions with the same id the last one counts.
  const auto definition = std::find_if(listDefinitions_.rbegin(), listDefinitions_.rend(),
                                       [&](const auto& list) { return list->Id == changes->ListId; });
  if (definition == listDefinitions_.rend()) return;
  // Without a new start the override is one more name for a list already made from this
  // definition, so that both count on together. Lists whose FileNumber is not 0 are not shared in
  // this way.
  if (!changes->StartAt) {
    for (const auto& list : doc_.AutoLists) {
      if (list->Id != changes->ListId || list->FileNumber != 0) continue;
      list->Aliases.push_back(changes->Number);
      listsByNumber_[changes->Number] = list.get();
      return;
    }
  }
  TAutoList* list = doc_.NewAutoList();
  list->AssignLevels(**definition);
  list->Id = changes->ListId;
  // It is not what other overrides mean.
  list->FileNumber = changes->StartAt ? 1 : (*definition)->FileNumber;
  list->Aliases.push_back(changes->Number);
  listsByNumber_[changes->Number] = list;
  // A list with a single level takes changes for the first only.
  for (size_t i = 0; i < (list->SingleLevel ? 1 : changes->Levels.size()); i++) {
    TListLevel& level = list->Levels[i];
    const TListLevel& change = changes->Levels[i];
    if (change.Start != Unset) level.Start = change.Start;
    // Without a number style the other fields hold just their initial values, which must not
    // replace those of the definition. So an override that says only \levelstartat5 changes Start
    // to 5 and nothing else.
    if (change.NumberStyle != Unset) {  // a whole level
      level.NumberStyle = change.NumberStyle;
      level.Follow = change.Follow;
      level.NoRestart = change.NoRestart;
      level.RestartAfter = change.RestartAfter;
      level.Legal = change.Legal;
    }
    if (change.Alignment != 255) level.Alignment = change.Alignment;
    if (change.IsSet) level.NumberText = change.NumberText;
    if (change.PictureBullet) level.PictureBullet = change.PictureBullet;
    OverrideCharProps(level.CharFormat, change.CharFormat);
    OverrideParProps(level.ParFormat, change.ParFormat);
  }
}

// Needs both the styles' indices and the finished overrides. A style whose list number is unknown
// keeps its format as it is.
void TRtfReader::ResolveStyleLists() {
  for (const auto& [index, number] : styleLists_) {
    const auto list = listsByNumber_.find(number);
    if (list != listsByNumber_.end()) {
      doc_.Styles[index]->ParFormat.Set(ppList, static_cast<int32_t>(list->second->Handle()));
    }
  }
}

// --- Numbering as old programs wrote it, with each paragraph

bool TRtfReader::OldNumberingWord(TRtfWord word) {
  static constexpr TRtfValue styles[] = {
      {rw_pndec, nsArabic},         {rw_pnucrm, nsUpperRoman},    {rw_pnlcrm, nsLowerRoman},
      {rw_pnucltr, nsUpperLetters}, {rw_pnlcltr, nsLowerLetters}, {rw_pnord, nsOrdinal},
      {rw_pncard, nsCardinalText},  {rw_pnordt, nsOrdinalText},
  };
  // Not null here: BeginSheetGroup makes it before it pushes the \pn frame, and ListWord comes
  // here only inside that frame.
  TListLevel& level = *oldLevel_;
  for (const TRtfValue& style : styles) {
    if (style.Word != word) continue;
    level.NumberStyle = style.Value;
    return true;
  }
  switch (word) {
    case rw_pnf:
      SetFont(number_);
      break;
    case rw_pnlvl:
      // \pnlvl1 to \pnlvl9 become 0 to 8; -1 remains the sign that there is no outline.
      oldLevelIndex_ = Number(1, 9) - 1;
      break;
    case rw_pnlvlblt:
      oldLevelIndex_ = -1;
      level.NumberStyle = nsBullet;
      break;
    case rw_pnprev:
      level.ShowsLevelAbove = Flag();
      break;
    case rw_pnstart:
      level.Start = Number(0, 32767);
      break;
    default:
      return false;
  }
  return true;
}

// The number in a text such as "II.a)"; null where it isn't of the level's kind.
static std::optional<int32_t> FindNumber(std::u16string_view text, const TListLevel& level, std::u16string_view after) {
  // With ")" behind the number, "II.a)" is cut to "II.a". If that text is not found, rfind gives
  // npos and the whole is kept.
  text = text.substr(0, text.rfind(after));
  const bool digits = level.NumberStyle == nsArabic || level.NumberStyle == nsLeadingZero;
  const auto belongs = [&](char16_t c) {
    return digits ? c >= u'0' && c <= u'9' : (c | 0x20) >= u'a' && (c | 0x20) <= u'z';
  };
  while (!text.empty() && !belongs(text.back())) text.remove_suffix(1);
  // The length of the run at the end: 1 for "II.a", as the dot stops it. The parser then gets
  // "a.".
  const auto length = std::find_if_not(text.rbegin(), text.rend(), belongs) - text.rbegin();
  const TTypedListNumber number =
      ParseTypedListNumber(std::u16string(text.substr(text.size() - static_cast<size_t>(length))) + u'.');
  // A text can be read in several ways, as "i." is the Roman 1 or the ninth letter; the level's
  // style chooses.
  const auto found = std::ranges::find(number.Proposals, level.NumberStyle, &TTypedListNumber::TProposal::Style);
  return found != number.Proposals.end() ? std::optional(found->Start) : std::nullopt;
}

// Of a group, without its control words and codes.
static std::u16string LettersOf(std::string_view group) {
  std::u16string letters;
  for (size_t at = 0; at < group.size(); at++) {
    const char next = at + 1 < group.size() ? group[at + 1] : '}';
    if (group[at] != '\\') {
      letters += static_cast<uint8_t>(group[at]);
    } else if ((next | 0x20) < 'a' || (next | 0x20) > 'z') {
      // Leaves the index on the last character of the code, as the loop adds one: \'b7 is skipped
      // as a whole, \~ as two characters.
      at += next == '\'' ? 3 : 1;
    } else {
      const size_t end = std::min(group.size(), group.find_first_of("\\{} \r\n", at + 1));
      // A blank that ends a control word belongs to it and is skipped; any other character there
      // is read next.
      at = end < group.size() && group[end] == ' ' ? end : end - 1;
    }
  }
  return letters;
}

// A copy may begin in the middle of a list: the number of its first item tells. Where it takes the beginning, but not
// all, our own copies say that the list runs on.
void TRtfReader::TakeLabel(const TParFormat& item) {
  // Taken away at once, so that a label serves one paragraph only.
  const std::string_view label = std::exchange(label_, {});
  if (label.empty() || item[ppList] <= 0) return;
  TAutoList& list = *TAutoList::FromHandle(static_cast<uint32_t>(item[ppList]));
  // Entered before the label is read, so only the first item is asked, even if no number can be
  // found in it.
  if (!labelled_.insert(&list).second) return;
  const TListLevel& level = list.Level(item[ppListLevel]);
  // Units below LevelCount stand for level numbers. The text behind the last of them is what
  // FindNumber cuts off: ")" for 0, ".", 1, ")".
  size_t after = level.NumberText.size();
  while (after > 0 && level.NumberText[after - 1] >= TAutoList::LevelCount) after--;
  const int number =
      FindNumber(LettersOf(label), level, std::u16string_view(level.NumberText).substr(after)).value_or(0);
  // A label "4." makes the list begin at 4. With 1, or with no number found, a list marked RunsOn
  // keeps its mark.
  if (number > 1 || list.FileNumber != RunsOn) list.FileNumber = number;
}

// Runs after the group, so that the paragraph takes the list.
void TRtfReader::EndOldNumbering() {
  // Moving it out makes a second call do nothing until the next \pn group.
  const std::unique_ptr<TListLevel> level = std::move(oldLevel_);
  if (!level || (oldBefore_.empty() && oldAfter_.empty() && level->NumberStyle != nsBullet)) return;
  if (level->NumberStyle == Unset) level->NumberStyle = nsArabic;
  if (level->Start == Unset) level->Start = 1;
  if (level->Alignment == 255) level->Alignment = 0;
  // The indents are those of the paragraph, which are in force again after the group; inside it
  // the formats had been emptied.
  level->ParFormat.Set(ppLeftIndent, state_.Par[ppLeftIndent]);
  level->ParFormat.Set(ppFirstIndent, state_.Par[ppFirstIndent]);
  level->CharFormat = oldFormat_;
  level->TextBefore = WideToUtf8(oldBefore_);
  level->TextAfter = WideToUtf8(oldAfter_);
  level->NumberText = oldBefore_ + oldAfter_;
  level->IsSet = true;
  TAutoList* list = doc_.NewAutoList();
  list->SingleLevel = list->OldNumbering = true;
  const int index = std::max(0, oldLevelIndex_);
  list->Levels[static_cast<size_t>(index)] = *level;
  // The number that the paragraph shows is noted for the list, with whether it is part of an
  // outline; where none is found, nothing is noted.
  if (const auto number = FindNumber(oldNumber_, *level, oldAfter_)) {
    context_.ShownNumbers[static_cast<int32_t>(list->Handle())] = {*number, oldLevelIndex_ >= 0};
  }
  SetPar(ppList, static_cast<int32_t>(list->Handle()));
  SetPar(ppListLevel, index);
}
