/*
 * Lays out one line at a time from a paragraph's content. StartAt or StartBehind sets the place,
 * and Format then feeds text units to AddText and tags to AddTag; what takes room there mostly
 * goes through AddChar, which accepts it or ends the line. The boundaries gather in xs_, while
 * break_ remembers the state at the last place where the line could end, so that EndAtLastBreak
 * can return to it through GoBack. Finish writes the results into the line and leaves unit_, char_
 * and format_ at the start of the next one, so Format can be called again.
 */
#include "document/layout/LineFormatter.h"

#include "document/layout/FormerRules.h"
#include "document/layout/LineItems.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/SymbolText.h"
#include "foundation/core/System.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Measures.h"
#include "foundation/text/Tables.h"
#include "platform/Accents.h"
#include "platform/Nls.h"

namespace {

constexpr int32_t LineBreakWidth = 11;  // pixels, of its mark
constexpr int32_t MinBreakWidth = 150;  // of the mark of a page, column or section break
constexpr char16_t ParMark = 0xB6, CellMark = 0xA4;

enum TCharClass : uint8_t {
  ccBlank = 1,       // may hang behind the right edge, and never makes a line taller
  ccBreakAfter = 2,  // a line may end behind it
};

constexpr uint8_t FarCharClass(char16_t code) {
  if (code == 0x1680 || (code >= 0x2000 && code <= 0x200B) || code == 0x205F || code == 0x3000) {
    return ccBlank | ccBreakAfter;
  }
  // Blank without ccBreakAfter keeps words together; AddChar lets just blanks with both bits hang
  // over the edge.
  if (code == 0x202F || code == 0xFEFF) return ccBlank;
  if (code == 0x2010 || (code >= 0x2013 && code <= 0x2015)) return ccBreakAfter;
  return 0;
}

constexpr auto NearCharClasses = [] {
  std::array<uint8_t, 256> classes{};
  classes[u' '] = classes[scTab] = ccBlank | ccBreakAfter;
  classes[scNoBreakSpace] = classes[0xA0] = ccBlank;
  classes[u'-'] = classes[scOptionalHyphen] = ccBreakAfter;
  return classes;
}();

uint8_t CharClass(char16_t code) {
  if (code < 256) return NearCharClasses[code];
  if (code < 0x1680) return 0;
  if (code >= 0x2E80 && code != 0x3000 && code != 0xFEFF) return IsCJKChar(code) ? ccBreakAfter : 0;
  return FarCharClass(code);
}

constexpr bool IsHighSurrogate(char16_t code) { return (code & 0xFC00) == 0xD800; }
constexpr bool IsLowSurrogate(char16_t code) { return (code & 0xFC00) == 0xDC00; }

// Where the part begins that stands behind a decimal stop: the decimals, or the "€" of "12 €".
size_t FindUnits(std::u16string_view text) {
  constexpr char16_t GroupMarks[] = {u' ', scNoBreakSpace, 0x202F, u'.', u'\'', 0x2019, 0};  // "1 250 €"
  if (const size_t sign = text.find(DecimalSeparator); sign != text.npos) return sign;
  const auto endOfDigits = [&](size_t at) {
    while (at < text.size() && text[at] >= u'0' && text[at] <= u'9') at++;
    return at;
  };
  size_t end = endOfDigits(std::min(text.find_first_of(u"0123456789"), text.size()));
  // A group mark counts when exactly three digits follow. In "1 250 €" the first digits end at 1,
  // the space and 250 lead to 5, and the next space has no digits behind it, so 5 is returned and
  // the stop stands behind the 0.
  while (end < text.size() && std::u16string_view(GroupMarks).find(text[end]) != text.npos &&
         endOfDigits(end + 1) == end + 4) {
    end += 4;
  }
  return end;
}

RECT Band(int32_t left, int32_t top, int32_t right, int32_t height) { return {left, top, right, top + height}; }

}  // namespace

// The comparisons are strict, so a rectangle that merely touches an exclusion doesn't hit it, and
// text may stand flush against a shape.
const RECT* TPar::TWrapState::Hit(const RECT& rect) const {
  for (const RECT& area : Exclusions) {
    if (rect.left < area.right && area.left < rect.right && rect.top < area.bottom && area.top < rect.bottom) {
      return &area;
    }
  }
  return nullptr;
}

int32_t TPar::TWrapState::NextBottom(int32_t y) const {
  int32_t next = INT_MAX;
  for (const RECT& area : Exclusions) {
    if (area.bottom > y) next = std::min(next, area.bottom);
  }
  return next;
}

TLineFormatter::TLineFormatter(TPar& par)
    : EndUnit(par.Content.UnitCount()),
      doc_(*static_cast<TDocLayout*>(par.Doc)),
      par_(par),
      units_(par.Content.Units()),
      text_(par.GetText()),
      format_(DefaultCharFormat()) {}

void TLineFormatter::StartAt(const TLine& line) {
  unit_ = line.FirstUnit;
  char_ = line.FirstChar;
  format_ = doc_.GetLineFormat(line.StartFormat);
  fontStale_ = true;
}

// A line stores just the format at its start, so the property tags in it are replayed to get the
// one at its end.
void TLineFormatter::StartBehind(const TLine& line) {
  StartAt(line);
  for (; unit_ < line.EndUnit(); unit_ = LineItemAt(line, unit_).EndUnit()) {
    const TContentItem item = LineItemAt(line, unit_);
    if (item.IsProp()) format_[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
  }
  unit_ = line.EndUnit();
  char_ = line.EndChar();
}

int32_t ToMeasure(int32_t twips) { return TwipsToPixels(DocToMeasure(twips), MeasuringDpi); }
int32_t ToTwips(int32_t measure) { return MeasureToDoc(PixelsToTwips(measure, MeasuringDpi)); }

// --- One line

void TLineFormatter::Format(TLine& line, TPar::TWrapState* wrap) {
  line_ = &line;
  wrap_ = wrap;
  Begin();
  while (unit_ < EndUnit) {
    // A unit of 0 opens a tag, another value is text. Next and Again both go on reading, as unit_
    // already stands where to continue; End means that Finish has run.
    if ((units_[static_cast<size_t>(unit_)] != 0 ? AddText() : AddTag()) == TStep::End) return;
  }
  Finish();
}

void TLineFormatter::Begin() {
  line_->FirstUnit = unit_;
  line_->FirstChar = char_;
  line_->FirstCode = static_cast<size_t>(char_) < text_.size() ? text_[static_cast<size_t>(char_)] : u'\0';
  line_->StartFormat = doc_.InternLineFormat(format_);
  if (format_[cpHighlight] != AutoColor) line_->Flags |= lfHighlight;
  if (!NeverBreak && line_->Width != limitWidth_) {
    limitWidth_ = line_->Width;
    // The conversion rounds, so the loops below settle on the largest measure whose twips don't
    // exceed the width; fit tests in measures and in twips then agree. The result is kept for
    // following lines of equal width.
    limit_ = limitWidth_ >= NoWidthLimit ? INT_MAX : ToMeasure(limitWidth_);
    while (limit_ < INT_MAX && ToTwips(limit_) > limitWidth_) limit_--;
    while (limit_ < INT_MAX && ToTwips(limit_ + 1) <= limitWidth_) limit_++;
  }
  // The font has to be known here, as StartX may measure the next word with it.
  UseFont();
  metrics_ = {};
  endMetrics_ = {font_.Ascent, font_.Ascent, font_.Descent};
  xs_.assign(1, StartX());
  break_ = {};
  // A break with Count 0 means that the line has no place to end yet; returning to it empties the
  // line.
  break_.Unit = unit_;
  break_.X = xs_[0];
  tab_ = {};
  symbolFont_ = nullptr;
  formatSaved_ = hanging_ = overflowing_ = standsAlone_ = noKerning_ = stoppedByShape_ = hyphenating_ = false;
  queried_ = doc_.StateFlags[sfHyphenationQuery] && doc_.HyphenationQuery.Par == &par_ &&
             doc_.HyphenationQuery.Line == line_->Index;
  if (wrap_) wrap_->NextX = wrap_->RightLimit;
  BeginAtCellStop();
}

int32_t TLineFormatter::StartX() {
  if (line_->Has(lfDropCapLine)) return 0;
  const int32_t left = wrap_ ? ToMeasure(wrap_->Pieces.back().left) : 0;
  if (wrap_ && !line_->Has(lfRowStart)) return left;
  int32_t x = par_.GetIndentPixels(char_) - (par_.Has(pfGenerated) ? par_.NumberShift : 0);
  if (wrap_) x = std::max(x, left);
  int32_t least = 0;
  if (line_->ShowsListNumber()) {
    const TLine& number = *par_.NumberPar->Lines[0];
    x += number.Positions[number.CharCount] - number.Positions[0] - par_.NumberPar->NumberShift;
    least = number.Positions[EndOfNumber(number)] - number.Positions[0];
  }
  // A cell may be too narrow for the indent of its number: the next word stands as far left as it has to.
  if (!par_.NumberPar || par_.Format[ppInTable] != 1 || par_.Length() == 1 || wrap_ || NeverBreak) return x;
  // With a limit of 500, a next word 300 wide and an indent at 350, the line starts at 200; if
  // least is 220, it starts there.
  return std::min(x, std::max(limit_ - NextWordWidth(), least));
}

int32_t TLineFormatter::NextWordWidth() const {
  int32_t width = 0;
  for (auto at = static_cast<size_t>(char_); at < text_.size(); at++) {
    const char16_t code = text_[at];
    if (code < u' ' || CharClass(code) != 0) break;
    width += font_.Font->GetCharWidth(code);
  }
  return width;
}

TLineFormatter::TStep TLineFormatter::Finish() {
  AlignPendingTab();
  // Blanks and marks add no height to metrics_, so a line of nothing else takes the height kept in
  // endMetrics_.
  if (metrics_.Ascent == 0 && metrics_.Descent == 0) metrics_ = endMetrics_;
  // Marks are added without a test, and the height may have come from endMetrics_ just now. If it
  // hits a shape, the line gives everything back and comes out with no characters, while NextX
  // tells where there may be room.
  if (wrap_ && Count() > 0 && !FitsBesideShapes(xs_[0], metrics_)) {  // it could only stand further on
    unit_ = line_->FirstUnit;
    format_ = doc_.GetLineFormat(line_->StartFormat);
    fontStale_ = true;
    xs_.resize(1);
  }
  line_->UnitCount = unit_ - line_->FirstUnit;
  line_->CharCount = Count();
  line_->LastCode = Count() > 0 ? text_[static_cast<size_t>(NextChar()) - 1] : u'\0';
  if (!wrap_) Align(*line_);
  line_->Positions.Assign(xs_);
  line_->Ascent = metrics_.Ascent;
  line_->TextAscent = metrics_.TextAscent;
  line_->Descent = metrics_.Descent;
  char_ += Count();
  return TStep::End;
}

// --- Characters

// A letter is as wide as the character that it makes with the accents behind it, and those take no room.
int32_t TLineFormatter::LetterWidth(TSharedFont& font, char16_t code) const {
  if (IsAccent(code)) return 0;
  // An e with an acute accent behind it is measured as é. The accent's own turn then yields 0.
  for (auto next = static_cast<size_t>(unit_) + 1; IsAccent(units_[next]); next++) {
    const char16_t joined = JoinAccent(code, units_[next]);
    if (!joined) break;
    code = joined;
  }
  return font.GetCharWidth(code) + spacing_;
}

TLineFormatter::TStep TLineFormatter::AddText() {
  if (fontStale_) UseFont();
  if (AddPlainLetters()) return TStep::Next;
  char16_t code = units_[static_cast<size_t>(unit_)];
  const char16_t next = unit_ + 1 < EndUnit ? units_[static_cast<size_t>(unit_) + 1] : u'\0';
  if (IsHighSurrogate(code) && IsLowSurrogate(next)) {
    // D83D DE00 gives 0x3D << 10 | 0x200 = 0xF600, and with 0x10000 the character 0x1F600.
    const char32_t point = 0x10000 + ((char32_t{code} & 0x3FF) << 10 | (char32_t{next} & 0x3FF));
    return AddChar(code, Width(point) + spacing_, {font_.Ascent, font_.Ascent, font_.Descent}, 2);
  }
  const TFormatFont* font = &font_;
  if (capitals_) {
    const char16_t upper = LCMapCharW(static_cast<LCID>(format_[cpLanguage]), LCMAP_UPPERCASE, code);
    // What has no capital form, such as a digit, and what is a capital already keep the full size
    // in small capitals; an accent stays in the font of its letter.
    if (upper == code && !IsAccent(code)) font = &fullFont_;
    code = upper;
  }
  const int32_t width = LetterWidth(*font->Font, code);
  const TMetrics metrics{font->Ascent, font->Ascent, font->Descent};
  if (symbolFont_) {  // serves one character
    symbolFont_ = nullptr;
    fontStale_ = true;
  }
  return AddChar(code, width, metrics, 1);
}

// Nearly all letters only stand behind the one before. Those that do, up to the end of the word or line, are added in
// one go; false when the next one isn't among them.
bool TLineFormatter::AddPlainLetters() {
  // Whatever needs a decision for single characters is left to AddChar: shapes, kerning, raised
  // text, hyphenation points, a forced end.
  if (wrap_ || NeverBreak || EndLineAt > 0 || queried_ || hyphenating_ || standsAlone_) return false;
  if (capitals_ || kerned_ || raise_ != 0 || symbolFont_) return false;
  const int32_t first = unit_;
  for (int32_t x = xs_.back(); unit_ < EndUnit; unit_++) {
    const char16_t code = units_[static_cast<size_t>(unit_)];
    if (code == 0 || CharClass(code) != 0 || IsHighSurrogate(code)) break;
    const int32_t width = LetterWidth(*font_.Font, code);
    if (width < 0 || x + width > limit_) break;
    xs_.push_back(x += width);
  }
  if (unit_ == first) return false;
  metrics_.Ascent = std::max(metrics_.Ascent, font_.Ascent);
  metrics_.TextAscent = std::max(metrics_.TextAscent, font_.Ascent);
  metrics_.Descent = std::max(metrics_.Descent, font_.Descent);
  noKerning_ = false;
  return true;
}

// A unit of the content is a text unit; a surrogate pair has two and counts two positions, a tag has more and counts
// one.
TLineFormatter::TStep TLineFormatter::AddChar(char16_t code, int32_t width, TMetrics metrics, int32_t units) {
  const uint8_t charClass = CharClass(code);
  const bool blank = (charClass & ccBlank) != 0;
  const bool hyphenAfter = hyphenating_ && code != scOptionalHyphen && HasHyphenationPoint();
  const int32_t kern = kerned_ && !noKerning_ ? Kerning(code) : 0;
  int32_t needed = kern + width;
  const bool mayBreak = queried_ && doc_.HyphenationQuery.Found && NextChar() + 1 < word_.Pos.Offset + word_.Length;
  // A part of the word can stay here if its hyphen fits too. The room is asked for but not added
  // to the position; AddEndHyphen does that when the line does end there.
  if (hyphenAfter || mayBreak) needed += Width(u'-');

  if (Count() > 0 && ((standsAlone_ && !blank) || (EndLineAt > 0 && NextChar() == EndLineAt))) return EndBefore();
  if (blank) {
    endMetrics_ = metrics;
    metrics = {};
  } else if (raise_ != 0 && !line_->Has(lfDropCapLine)) {
    // Ascent 100 and descent 30 become 120 and 10 when raised by 20; the clamps matter when text
    // is moved farther than its own ascent or descent.
    metrics.Ascent = std::max(0, metrics.Ascent + raise_);
    metrics.Descent = std::max(0, metrics.Descent - raise_);
  }

  const int32_t x = xs_.back() + needed;
  // A tab may lead past a shape.
  const bool hits = wrap_ && !NeverBreak && !FitsBesideShapes(code == scTab ? xs_.back() : x, metrics);
  // What stands in front of a stop beyond the right indent may reach to it.
  const bool beforeStop = tab_.Kind != tkLeft && tab_.Count >= 0 && x <= tab_.X + tab_.Distance;
  if (NeverBreak || (!hits && (x <= limit_ || beforeStop))) {
    // it fits
  } else if (charClass == (ccBlank | ccBreakAfter)) {
    if (code == scTab && (hanging_ || LeadsOnNextLine())) return EndBefore();
    hanging_ = true;
    if (code == scTab) width = std::min(width, std::max(0, limit_ - xs_.back()));  // it may be underlined
  } else {
    // With letters 10 wide and a limit of 65, "one three" notes a break behind the space at 40;
    // the r would reach 70, and so the line ends behind the space with 4 characters. After a
    // hanging blank, or when no break was noted, the line ends right in front of this character
    // instead.
    const bool wholeRow = !wrap_ || !stoppedByShape_;
    if (wholeRow && (hanging_ || overflowing_ || (Count() > 0 && break_.Count == 0))) return EndBefore();
    if (!wholeRow || Count() > 0) return EndAtLastBreak();
    // A lone character wider than the line is taken all the same, since a line without characters
    // would not get the paragraph forward.
    overflowing_ = true;
  }
  if (kern != 0) xs_.back() += kern;
  Accept(code, width, metrics, units, hyphenAfter);
  return TStep::Next;
}

void TLineFormatter::Accept(char16_t code, int32_t width, const TMetrics& metrics, int32_t units, bool hyphenAfter) {
  // An optional hyphen has no width within the line; AddEndHyphen widens it at the end.
  const int32_t x = xs_.back() + (width < 0 || code == scOptionalHyphen ? 0 : width);
  xs_.push_back(x);
  if (units == 2) xs_.push_back(x);
  metrics_.Ascent = std::max(metrics_.Ascent, metrics.Ascent);
  metrics_.TextAscent = std::max(metrics_.TextAscent, metrics.TextAscent);
  metrics_.Descent = std::max(metrics_.Descent, metrics.Descent);
  unit_ += units;
  noKerning_ = false;
  if (!hyphenAfter && !(CharClass(code) & ccBreakAfter)) return;
  if (code == scOptionalHyphen && queried_ && Count() != break_.Count + 1) return;
  NoteBreak(hyphenAfter);
}

void TLineFormatter::NoteBreak(bool hyphen) {
  // Ascent and descent are kept too: a tall word that moves to the next line must not leave its
  // height here. With formatSaved_ off, SetProp saves the format at the first change behind this
  // break.
  break_ = {Count(), unit_, xs_.back(), metrics_.Ascent, metrics_.TextAscent, metrics_.Descent, hyphen};
  formatSaved_ = false;
}

int32_t TLineFormatter::Kerning(char16_t code) const {
  if (Count() == 0) return 0;
  char16_t previous = text_[static_cast<size_t>(NextChar()) - 1];
  // AddText has made code a capital already, so the previous character has to be one too for the
  // pair to be found.
  if (capitals_) previous = LCMapCharW(static_cast<LCID>(format_[cpLanguage]), LCMAP_UPPERCASE, previous);
  return font_.Font->GetKerning(previous, code);
}

// --- Where the line ends

// The next character begins another line, unless a part of the word before it can be brought here by a hyphen.
TLineFormatter::TStep TLineFormatter::EndBefore() {
  // A hyphen is tried just where the line has no other break. GoBack then returns to the line's
  // start, and the same text is read again, now with the word's hyphenation points.
  if (break_.Count == 0 && !standsAlone_ && AutoHyphenate()) {
    GoBack();
    return TStep::Again;
  }
  if (queried_) doc_.HyphenationQuery.SuggestedBreak = NextChar() - word_.Pos.Offset;
  return Finish();
}

TLineFormatter::TStep TLineFormatter::EndAtLastBreak() {
  // Both this and AutoHyphenate need the place where the text stopped fitting, so they come before
  // GoBack.
  const int32_t end = NextChar();
  const bool again = AutoHyphenate();
  GoBack();
  if (again) return TStep::Again;
  if (break_.Hyphen) line_->Flags |= lfHyphenEnd;
  AddEndHyphen();
  if (queried_) {
    THyphenationQuery& query = doc_.HyphenationQuery;
    query.SuggestedBreak = end - word_.Pos.Offset;
    if (query.SuggestedBreak < 2) query.Found = false;
  }
  return Finish();
}

void TLineFormatter::GoBack() {
  xs_.resize(static_cast<size_t>(break_.Count) + 1);
  // The kern of the character behind the break may have moved this boundary; the saved X undoes
  // that.
  xs_.back() = break_.X;
  unit_ = break_.Unit;
  metrics_ = {break_.Ascent, break_.TextAscent, break_.Descent};
  if (formatSaved_) {
    // A format change behind the break belongs to the next line, which will read its tag again.
    format_ = breakFormat_;
    fontStale_ = true;
    formatSaved_ = false;
  }
  symbolFont_ = nullptr;
  overflowing_ = false;
}

void TLineFormatter::AddEndHyphen() {
  if (Count() == 0) return;
  const bool optional = text_[static_cast<size_t>(NextChar()) - 1] == scOptionalHyphen && !queried_;
  if (!line_->Has(lfHyphenEnd) && !optional) return;
  if (fontStale_) UseFont();
  // The last character gets wider and no position is added, as the hyphen isn't in the text.
  xs_.back() += Width(u'-');
}

// --- Tags

TLineFormatter::TStep TLineFormatter::AddTag() {
  const TContentItem item = par_.Content.ItemAt(unit_);
  switch (item.Kind) {
    case tkChar:
    case tkSectionBreak:
    case tkCellEnd:
    case tkRowEnd:
      return AddCode(item.PlainText());
    case tkShape:
      return AddShape(item.Value);
    case tkFieldBegin:
      if (const TField* field = TField::FromHandle(item.Value); field && field->IsField(ftSymbol)) {
        const TSymbolField symbol = ParseSymbolField(field->Code);
        if (!symbol.Font.empty()) {
          symbolFont_ = FontManager->GetRegFont(symbol.Font);
          fontStale_ = true;
        }
      }
      break;
    case tkFieldEnd:
      if (const TField* field = TField::FromHandle(item.Value); field && field->Kind == fkNoteRef) {
        line_->Flags |= lfNoteRefs;
      }
      break;
    default:
      if (item.IsProp()) SetProp(item.Kind, static_cast<int32_t>(item.Value));
  }
  unit_ += TContent::TagUnits;
  return TStep::Next;
}

void TLineFormatter::SetProp(int prop, int32_t value) {
  // Just the first change since the last break saves the format; a second one would overwrite what
  // GoBack needs.
  if (!formatSaved_) breakFormat_ = format_;
  formatSaved_ = true;
  format_[TCharProp(prop)] = value;
  if (prop == cpHighlight && value != AutoColor) line_->Flags |= lfHighlight;
  if (prop != cpColor && prop != cpCharStyle && prop != cpLanguage && prop != cpHighlight) fontStale_ = true;
}

void TLineFormatter::UseFont() {
  TCharFormat format = format_;
  if (symbolFont_) format[cpFont] = static_cast<int32_t>(symbolFont_->Handle());
  const bool smallCaps = format[cpSmallCaps] == 1 && !IsSymbolFormat(format);
  capitals_ = smallCaps || (format[cpAllCaps] == 1 && !IsSymbolFormat(format));
  fullFont_ = GetFormatFont(format, false);
  font_ = smallCaps ? GetFormatFont(format, true) : fullFont_;
  // The property is a least size: a value of 28 kerns text of size 28 and above, and 0 turns
  // kerning off.
  kerned_ = format[cpKerning] > 0 && format[cpSize] >= format[cpKerning];
  spacing_ = format[cpSpacing] == Unset || format[cpSpacing] == 0 ? 0 : ToMeasure(format[cpSpacing]);
  const bool exact = par_.Format[ppLineSpacingMultiple] == 0 && par_.Format[ppLineSpacing] < 0;
  // An offset of 6 becomes 120 twips. AddChar uses raise_ to move ascent and descent, which exact
  // spacing has no need of.
  raise_ = format[cpOffset] == Unset || format[cpOffset] == 0 || exact ? 0 : ToMeasure(20 * format[cpOffset]);
  fontStale_ = false;
}

TLineFormatter::TStep TLineFormatter::AddCode(char16_t code) {
  if (fontStale_) UseFont();
  switch (code) {
    case scParEnd:
    case scCellEnd:
    case scRowEnd:
      return AddMark(code);
    case scSectionBreak:
    case scColumnBreak:
    case scLineBreak:
    case scPageBreak:
      return AddBreak(code);
    case scTab:
      return AddTab();
    default:
      break;
  }
  // A note mark is as wide as the text it shows, "12" as two digits; the other codes that get here
  // show as a space or a hyphen.
  const std::u16string shown = code == scNoteMark ? GetNoteMarkText(par_, unit_) : code == scNoBreakSpace ? u" " : u"-";
  int32_t width = spacing_;
  for (const char16_t c : shown) width += fullFont_.Font->GetCharWidth(c);  // small capitals are for letters
  return AddChar(code, width, {fullFont_.Ascent, fullFont_.Ascent, fullFont_.Descent}, TContent::TagUnits);
}

// A mark never begins a line of its own.
TLineFormatter::TStep TLineFormatter::AddMark(char16_t code) {
  // The text behind a tab is aligned before the mark joins it, or the mark's width would count as
  // part of the text.
  AlignPendingTab();
  xs_.push_back(xs_.back() + Width(code == scParEnd ? ParMark : CellMark));
  endMetrics_ = {font_.Ascent, font_.Ascent, font_.Descent};
  unit_ += TContent::TagUnits;
  return TStep::Next;
}

TLineFormatter::TStep TLineFormatter::AddBreak(char16_t code) {
  const bool draft = doc_.IsDraft();
  // In a draft the break stays unread, so that the next call of Format starts with it.
  if (draft && code != scLineBreak && Count() > 0) return Finish();  // it begins the next line
  const bool beforeMark = IsBreakBeforeMark(par_, NextChar());
  AlignPendingTab();
  AddEndHyphen();
  int32_t width = DocToMeasure(LineBreakWidth);
  if (code != scLineBreak) {  // its mark reaches to the end of the line
    const int32_t alignment = par_.Format[ppAlignment];
    // With other alignments a mark that fills the line would leave no room to align in, and
    // without a limit there is no end to reach.
    const bool fills = !beforeMark && (alignment == paLeft || alignment == paJustify) && limit_ < INT_MAX;
    width = std::max(fills ? limit_ - xs_.back() : 0, DocToMeasure(MinBreakWidth));
  }
  xs_.push_back(xs_.back() + width);
  endMetrics_ = {font_.Ascent, font_.Ascent, font_.Descent};
  if (code == scSectionBreak) line_->Flags |= lfSectionBreak;
  unit_ += TContent::TagUnits;
  if (beforeMark) {
    // The line stays open, so that the paragraph mark joins it instead of starting the next page.
    line_->Flags |= lfBreakBeforeMark;
    return TStep::Next;
  }
  while (unit_ < EndUnit && par_.Content.ItemAt(unit_).IsTag(tkFieldEnd)) AddTag();
  return Finish();
}

// The text comes from the first note field that closes behind the mark; without one a question
// mark is shown.
std::u16string GetNoteMarkText(const TPar& par, int32_t unit) {
  while (unit < par.Content.UnitCount()) {
    const TContentItem item = par.Content.ItemAt(unit);
    const TField* field = item.IsTag(tkFieldEnd) ? TField::FromHandle(item.Value) : nullptr;
    if (field && (field->Kind == fkNoteRef || field->Kind == fkNoteMark)) return field->MarkText;
    unit = item.EndUnit();
  }
  return u"?";
}

bool IsBreakBeforeMark(const TPar& par, int32_t offset) {
  // Length counts the paragraph mark: for "ab", a break and the mark it is 4, and the break at 2
  // qualifies.
  if (par.Doc->IsDraft() || par.Has(pfGenerated) || offset + 2 != par.Length()) return false;
  if (par.GetChar(offset) != scPageBreak) return false;
  const int index = par.GetIndex();
  return index != par.Doc->GetStoryEnd(par.Doc->GetStory(index));
}

// --- Tabs

TTabStop FindTabStop(const TPar& par, int lineIndex, int32_t position) {
  const TParFormat& format = par.Format;
  TTabStop stop = TabManager->BuildEffectiveStops(format[ppTabs], format[ppRightIndent], par.Doc->DefaultTabInterval)
                      .NextStop(position);
  const int32_t left = format[ppLeftIndent];
  const int firstLine = par.Has(pfDropCap) ? 1 : 0;
  if (format[ppFirstIndent] < 0 && lineIndex == firstLine && position < left) {  // a hanging indent is a stop
    // With a left indent of 720 and a tab at 400, a default stop at 500 gives way to 720, while
    // the paragraph's own stop at 500 is kept.
    const bool own = stop.Position <= left && TabManager->GetTable(format[ppTabs]).HasStopAt(stop.Position);
    if (!own) stop = {left, tkLeft, 0};
  }
  if (par.Has(pfGenerated) && stop.Kind != tkLeft) {  // behind a wide number: the stop is for the end of the line
    const int32_t interval = std::max(1, par.Doc->DefaultTabInterval);
    // Position 800 with an interval of 720 gives 1440, unless the stop comes earlier. The least
    // interval of 1 keeps the division from failing.
    stop = {std::min(stop.Position, (position / interval + 1) * interval), tkLeft, 0};
  }
  return stop;
}

// Amounts in a table stand at their comma without a tab in each cell: a decimal stop does it, if it is the paragraph's
// only one.
void TLineFormatter::BeginAtCellStop() {
  const int32_t alignment = par_.Format[ppAlignment];
  if (par_.Format[ppInTable] != 1 || (alignment != paLeft && alignment != paJustify) || wrap_ || NeverBreak) return;
  if (TabManager->GetTable(par_.Format[ppTabs]).Count() != 1 || line_->FirstCode == scRowEnd) return;
  const TTabStop stop = FindTabStop(par_, line_->Index, ToTwips(xs_[0] + 1));
  if (stop.Kind != tkDecimal || stop.Position >= line_->Width || line_->ShowsListNumber()) return;
  // Count -1 stands for a tab in front of the first character: the text to align then begins at
  // index 0, and AddTab can tell this stop from a real tab.
  tab_ = {tkDecimal, -1, xs_[0], ToMeasure(stop.Position) - xs_[0]};
}

TLineFormatter::TStep TLineFormatter::AddTab() {
  if (tab_.Count < 0) tab_ = {};  // the line has tabs of its own
  AlignPendingTab();
  const int32_t x = xs_.back(), count = Count();
  // At a stop right behind its number, the text would touch that.
  const int32_t nearest = par_.Has(pfGenerated) ? std::max(1, Width(u' ') / 4) : 1;
  TTabStop stop = FindTabStop(par_, line_->Index, ToTwips(x + nearest));
  if (const int32_t first = par_.Format[ppFirstIndent]; wrap_ && first < 0 && line_->Index == 0 && !par_.NumberPar) {
    // With the line pushed to 2000 and a first indent of -360, the stop moves to 2360, which keeps
    // the hang as wide as it was.
    const int32_t start = ToTwips(xs_[0]), hanging = start - first;  // a shape may have moved both
    const bool own = TabManager->GetTable(par_.Format[ppTabs]).HasStopAt(stop.Position);
    if (start > par_.Format[ppLeftIndent] && ToTwips(x + 1) < hanging && !own) stop = {hanging, tkLeft, 0};
  }
  if (wrap_ && (stop.Kind == tkRight || stop.Kind == tkDecimal)) {  // what would end in a shape ends in front of it
    // The band is the one twip in front of the stop; if a shape covers it, the text ends at the
    // shape's left edge.
    const RECT* hit = wrap_->Hit(Band(stop.Position - 1, wrap_->Pieces.back().top, stop.Position, 1));
    if (hit && hit->left > ToTwips(x)) stop.Position = hit->left;
  }
  // Made for a wider page: nobody reads beside the paper.
  if ((stop.Kind == tkRight || stop.Kind == tkDecimal) && stop.Position > line_->Width) {
    const TPageSetup& setup = doc_.GetPageSetupSection(par_.GetIndex())->PageSetup;
    const int32_t edge = line_->Width + std::max(0, par_.Format[ppRightIndent]);
    // A stop beyond the paper's edge goes to the end of the line. One that still lies on the paper
    // may pass the right indent, but not reach into a neighbouring cell or column.
    if (stop.Position > setup.Width - setup.Left) stop = {line_->Width, tkRight, stop.Leader};
    if (stop.Position > edge && HasTextBeside()) stop = {edge, tkRight, stop.Leader};
  }
  if (stop.Kind == tkLeft && stop.Position > line_->Width && doc_.StateFlags[sfFormerRules]) PassIndent(stop);
  const int32_t distance = ToMeasure(stop.Position) - x;
  const TMetrics metrics{font_.Ascent, font_.Ascent, font_.Descent};
  // What doesn't fit behind the tab takes it along to the next line, and its leader with it.
  const bool goesAlong = stop.Kind != tkLeft && !wrap_;
  // The break is put in front of the tab, and the one that Accept notes behind it is undone below,
  // so that tab and text stay together.
  if (goesAlong && count > 0) NoteBreak(false);
  const std::pair lastBreak(break_, formatSaved_);
  // A stop that aligns its text starts with no width; AlignPendingTab adds that once the text is
  // known.
  const TStep step = AddChar(scTab, stop.Kind == tkLeft ? distance : 0, metrics, TContent::TagUnits);
  if (step != TStep::Next) return step;
  if (goesAlong) std::tie(break_, formatSaved_) = lastBreak;
  if (stop.Kind != tkLeft) tab_ = {stop.Kind, count, x, distance};
  if (wrap_) {
    const int32_t left = ToTwips(xs_.back()), top = wrap_->Pieces.back().top;
    // From here on the text is tested as a piece of its own, so the gap that the tab crosses may
    // hold a shape.
    wrap_->Pieces.push_back({left, top, left + 1, top + 1});
  }
  return step;
}

// In the next cell or column.
bool TLineFormatter::HasTextBeside() const {
  if (par_.Format[ppInTable] == 1) return true;
  const int index = par_.GetIndex();
  return !doc_.IsDraft() && doc_.GetStory(index) != stHeadersFooters && doc_.GetSection(index)->Format.ColumnCount > 1;
}

// From a stop of the paragraph's own the line goes on up to the edge of the paper.
void TLineFormatter::PassIndent(const TTabStop& stop) {
  if (wrap_ || par_.Format[ppInTable] == 1) return;
  if (!TabManager->GetTable(par_.Format[ppTabs]).HasStopAt(stop.Position)) return;
  const TSection& section = *doc_.GetSection(par_.GetIndex());
  const TPageSetup& setup = doc_.GetPageSetupSection(section)->PageSetup;
  const int32_t edge = setup.Width - setup.Left;
  if (section.Format.ColumnCount > 1 || stop.Position >= edge) return;
  limit_ = ToMeasure(edge);
  limitWidth_ = INT_MIN;  // the next line is as wide as ever
}

// Whether a tab that has no room here finds a stop of the paragraph there, for the text behind it.
bool TLineFormatter::LeadsOnNextLine() const {
  // The 2 are the tab and the paragraph mark: with no text behind it, the tab may as well hang
  // here.
  if (wrap_ || Count() == 0 || NextChar() + 2 >= par_.Length()) return false;
  return TabManager->GetTable(par_.Format[ppTabs]).Count() > 0;
}

// The text behind a centred, right or decimal tab moves right, as far as there is room before the stop: so far, when it
// reaches to end.
int32_t TLineFormatter::GetTabShift(int32_t end) const {
  const int32_t length = end - tab_.X;
  // With 300 to the stop and a text of 100, a right tab shifts by 200 and a centred one by 250. A
  // decimal tab with 60 in front of the separator shifts by 240, and like a right tab if the text
  // has no such place.
  int32_t shift = tab_.Distance - length;
  if (tab_.Kind == tkCenter) shift = (2 * tab_.Distance - length) / 2;
  if (tab_.Kind == tkDecimal) {
    const auto first = static_cast<size_t>(tab_.Count + 1), count = static_cast<size_t>(Count()) - first;
    const auto start = static_cast<size_t>(line_->FirstChar) + first;
    const size_t units = FindUnits(std::u16string_view(text_).substr(start, count));
    if (units < count) shift = tab_.Distance - (xs_[first + units] - tab_.X);
  }
  if (tab_.Count < 0) shift = std::min(shift, limit_ - end);  // never into the next cell
  return std::max(0, shift);
}

void TLineFormatter::AlignPendingTab() {
  // After GoBack the tab may no longer be in the line; there is then nothing to move.
  if (tab_.Kind != tkLeft && tab_.Count < Count()) {
    const int32_t shift = GetTabShift(xs_.back());
    // The first boundary moved is the tab's right edge, so the tab itself takes up the shift.
    for (size_t i = static_cast<size_t>(tab_.Count) + 1; i < xs_.size(); i++) xs_[i] += shift;
  }
  tab_ = {};
}

// --- Objects

TLineFormatter::TStep TLineFormatter::AddShape(uint32_t handle) {
  if (fontStale_) UseFont();
  TShape* shape = TShape::FromHandle(handle);
  if (!shape) {
    return AddChar(scShape, 0, {font_.Ascent, font_.Ascent, font_.Descent}, TContent::TagUnits);
  }
  const bool rule = shape->IsHorizontalRule() && !par_.Has(pfGenerated);
  const bool relative = shape->Props.UniformScale && !rule && !par_.Has(pfGenerated);
  if (!NeverBreak) {
    if (rule) SizeRule(*shape);
    if (relative) FitToText(*shape);
  }
  SIZE size = shape->GetSize();
  if (par_.Has(pfGenerated)) {
    size = {MulDiv(shape->Props.NaturalWidth, par_.PictureScale, 100),
            MulDiv(shape->Props.NaturalHeight, par_.PictureScale, 100)};
  }
  const int32_t height = ToMeasure(size.cy);
  if (rule || relative) {
    if (Count() > 0 && !NeverBreak) return Finish();
    standsAlone_ = true;
  }
  // A picture takes no word along to the next line, but for what holds it: a bracket, a no-break space.
  constexpr std::u16string_view holding = u"([{«“‘\"\u00A0\u202F";
  // At the start of a line the place counts as held, as a break there would leave an empty line.
  const char16_t before = Count() > 0 ? text_[static_cast<size_t>(NextChar()) - 1] : char16_t{scNoBreakSpace};
  if (before != scNoBreakSpace && holding.find(before) == holding.npos) NoteBreak(false);
  const TStep step = AddChar(scShape, ToMeasure(size.cx), {height, font_.Ascent, 0}, TContent::TagUnits);
  if (step != TStep::Next) return step;
  const auto behind = static_cast<size_t>(NextChar());
  if (behind < text_.size() && IsCharAlphaNumericW(text_[behind])) NoteBreak(false);  // a word, not a full stop
  if (relative) line_->Flags |= lfRelativePicture;
  if (rule) {
    line_->Flags |= lfHorizontalRule;
    // This replaces what the line has gathered, so the rule alone sets the height.
    metrics_ = {height, height, 0};
  }
  return step;
}

void TLineFormatter::SizeRule(TShape& shape) const {
  const int32_t room = std::max(0, line_->Width - ToTwips(xs_[0]));
  const int32_t percent = shape.Props.GetProp(spRulePercent), height = shape.Props.GetProp(spRuleHeight);
  int32_t width = std::min(shape.Props.GetProp(spRuleWidth), room);
  // A width below a hundredth of the room means the full room. A percentage in tenths overrides
  // both: 500 is half the room.
  if (width < room / 100) width = room;
  if (percent >= 10 && percent <= 1000) width = MulDiv(room, percent, 1000);
  shape.Props.NaturalWidth = width;
  shape.Props.NaturalHeight = (height >= 2 && height <= 31680 ? height : 30) + 100;
  shape.Props.ScaleX = shape.Props.ScaleY = 100;
}

// A picture sized relative to the text fills the line, unless it would be higher than the page, cell or header allows.
void TLineFormatter::FitToText(TShape& shape) const {
  const int par = par_.GetIndex();
  const TPageSetup& setup = doc_.GetPageSetupSection(par)->PageSetup;
  int32_t height = setup.TextHeight();
  if (const TTableRow* row = doc_.IsInTable(par) ? doc_.GetTableRow(par) : nullptr; row && row->Height < 0) {
    const int cell = std::min(doc_.GetCellIndex(par), row->CellCount() - 1);
    height = -row->Height;
    if (cell >= 0) height -= row->CellPaddingAt(cell, sideTop) + row->CellPaddingAt(cell, sideBottom);
  } else if (doc_.GetStory(par) == stHeadersFooters) {
    height = (setup.Height - setup.HeaderDistance - setup.FooterDistance) / 3;
  }
  // One that fills the room is let alone: each fitting may cost it a little of its proportions.
  const SIZE room{line_->Width, height}, size = shape.GetSize();
  if ((size.cx == room.cx && size.cy <= room.cy) || (size.cy == room.cy && size.cx <= room.cx)) return;
  TShapeProps& props = shape.Props;
  if (const int32_t scale = shape.GetScaleToFit(room); scale >= 100)
    props.UniformScaleValue = props.ScaleX = props.ScaleY = scale;
  else
    shape.FitScale(room, true);
}

// --- Beside floating shapes

// Whether the text may reach to x with a character of this height. A higher character makes the whole row higher, and
// so may push earlier pieces into a shape too.
bool TLineFormatter::FitsBesideShapes(int32_t x, const TMetrics& metrics) {
  stoppedByShape_ = false;
  TPar::TWrapState& wrap = *wrap_;
  RECT& piece = wrap.Pieces.back();
  const int32_t ascent = std::max(metrics.Ascent, metrics_.Ascent);
  const int32_t textAscent = std::max(metrics.TextAscent, metrics_.TextAscent);
  const int32_t descent = std::max(metrics.Descent, metrics_.Descent);
  const int32_t border = NextChar() + 2 >= par_.Length() ? par_.GetBorderBelow() : 0;  // under the last row
  const int32_t height = std::max(wrap.RowHeight, GetRowHeight(*line_, ascent, textAscent, descent) + border);

  if (ToTwips(x) > wrap.RightLimit) {  // nor does it fit further on
    // Without a shape in the row this is a plain full line, and AddChar may then split a word;
    // with one, the piece ends at its last break, even if that leaves it empty.
    stoppedByShape_ = wrap.Hit(Band(0, piece.top, wrap.RightLimit, height)) != nullptr;
    wrap.NextX = wrap.RightLimit;
    return false;
  }
  for (size_t i = 0; i + 1 < wrap.Pieces.size(); i++) {
    if (!wrap.Hit(Band(wrap.Pieces[i].left, piece.top, wrap.Pieces[i].right, height))) continue;
    stoppedByShape_ = true;
    // With the right limit as NextX there is no room further along this row.
    wrap.NextX = wrap.RightLimit;
    return false;
  }
  const bool aligned = tab_.Kind != tkLeft;
  // Aligned text is tested where its shift would put it, and not where it stands now.
  const int32_t shift = aligned ? GetTabShift(x) : 0, left = aligned ? ToTwips(tab_.X + shift) : piece.left;
  const int32_t right = std::max(left + 1, ToTwips(x + shift));
  if (const RECT* hit = wrap.Hit(Band(left, piece.top, right, height))) {
    // NextX goes behind the shape, and on past others that cover that place, so a new piece starts
    // in free room.
    stoppedByShape_ = true;
    // What stays behind the tab reaches to its stop.
    wrap.NextX = aligned && break_.Count > tab_.Count + 1 ? std::max(hit->right, piece.right) : hit->right;
    while ((hit = wrap.Hit(Band(wrap.NextX, piece.top, wrap.NextX + 1, height)))) wrap.NextX = hit->right;
    return false;
  }
  // Reached just when the text fits: a refused character leaves row and piece as they were.
  wrap.RowHeight = height;
  piece.left = left;
  piece.right = std::max(piece.right, right);
  return true;
}
