/*
 * Answers questions about the content of one paragraph and keeps the paragraphs of a document in
 * order. Content is stored in units, one for a character of text and TagUnits for a tag, whose
 * first unit is zero; callers count characters, and CharToUnit leads from one to the other. Flags
 * and plain formats rest on normalized content, list numbers and spelling are brought up to date
 * when asked for, and TParList parts its paragraphs at the last place of change, so that changes
 * near each other move few.
 */
#include "document/model/Par.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

// Raising it makes the spelling state of all paragraphs outdated at once; each is emptied when
// CurrentSpelling next meets it.
int32_t SpellGeneration = 0;

// A number paragraph is not in the document's list, so it answers with the index of the paragraph
// it numbers.
int TPar::GetIndex() const { return NumberedPar ? NumberedPar->GetIndex() : Doc->Pars.IndexOf(this); }

// --- Content

int32_t TPar::CharToUnit(int32_t offset) const {
  // An offset outside the paragraph means its first or last character. The unit found is that of
  // the character itself, behind any tags of no length in front of it; an empty content gives its
  // unit count.
  offset = std::clamp(offset, 0, std::max(0, Length() - 1));
  const TContentPlace place = Content.PlaceBefore(offset);
  offset -= place.Offset;
  for (const TContentItem& item : Content.From(place)) {
    if (offset < item.Length()) return item.Unit + offset;
    offset -= item.Length();
  }
  return Content.UnitCount();
}

// Here the unit right behind the character, before any tags that follow it. A character may itself
// be a tag, which takes TagUnits.
int32_t TPar::CharEndUnit(int32_t offset) const {
  const int32_t unit = CharToUnit(offset);
  if (unit == Content.UnitCount()) return unit;
  return Content.Units()[static_cast<size_t>(unit)] != 0 ? unit + 1 : unit + TContent::TagUnits;
}

TContent TPar::GetPiece(int32_t from, int32_t to) {
  TContent piece;
  // Comes before the units are worked out, because GetPlainFormat normalizes, which may move tags.
  // It takes the offset behind a character, so from + 1 asks for the format of the first one in
  // the piece.
  piece.AddFirstFormat(GetPlainFormat(from + 1));
  // Starts behind the character before, so that tags in front of the first character, such as the
  // beginning of a field, come along.
  const int32_t unit = from == 0 ? 0 : CharEndUnit(from - 1);
  const int32_t end = to >= Length() ? Content.UnitCount() : CharToUnit(to);
  piece.Add(Content, unit, end - unit);
  return piece;
}

std::u16string TPar::GetText() const {
  std::u16string text(static_cast<size_t>(Length()), 0);
  auto place = text.begin();
  for (const TContentItem& item : Content) {
    if (item.IsText()) {
      place = std::ranges::copy(item.Text, place).out;
    } else if (item.Length() == 1) {
      *place++ = item.PlainText();
    }
  }
  return text;
}

char16_t TPar::GetChar(int32_t offset) const {
  if (offset < 0 || offset >= Length()) return 0;
  const int32_t unit = CharToUnit(offset);
  const char16_t first = Content.Units()[static_cast<size_t>(unit)];
  return first != 0 ? first : Content.ItemAt(unit).PlainText();
}

std::string TPar::GetAnsiText() const {
  std::string text;
  // Language tags only tell of changes, so the text begins in the code page of the default
  // language and switches at each tag.
  unsigned codePage = LocaleAnsiCodePage(static_cast<LCID>(DefaultCharFormat()[cpLanguage]));
  for (const TContentItem& item : Content) {
    if (item.IsText()) {
      std::string bytes = WideToCodePage(item.Text, codePage);
      if (bytes.size() !=
          item.Text.size()) {  // one byte for each position, whatever the code page makes of a character
        bytes.clear();
        // Of a character with several bytes only the first is kept, and one with none becomes a
        // question mark, so offsets in the result match those in the paragraph.
        for (char16_t c : item.Text) bytes += WideToCodePage({&c, 1}, codePage).append(1, '?')[0];
      }
      text += bytes;
    } else if (item.IsTag(cpLanguage)) {
      codePage = LocaleAnsiCodePage(item.Value);
    } else if (item.Length() == 1) {
      text += static_cast<char>(item.PlainText());
    }
  }
  return text;
}

bool TPar::OnlyBreaksBefore(int32_t offset) const {
  if (Has(pfNormalized)) return offset <= leadingBreaks_;
  // Works on content that is not normalized without changing it. Stepping by whole tags is sound
  // because the loop leaves at the first unit of text.
  for (int32_t unit = 0; offset > 0 && unit < Content.UnitCount(); unit += TContent::TagUnits) {
    if (Content.Units()[static_cast<size_t>(unit)] != 0) return false;  // text
    const TContentItem tag = Content.ItemAt(unit);
    if (tag.Length() == 0) continue;
    if (tag.PlainText() != scColumnBreak && tag.PlainText() != scPageBreak) return false;
    offset--;
  }
  return true;
}

bool TPar::HoldsBreak(bool sections) const {
  if (sections && EndsWithMark(scSectionBreak)) return true;
  return std::any_of(Content.begin(), Content.end(), [](const TContentItem& item) {
    return item.IsTag(tkChar) && (item.Value == scColumnBreak || item.Value == scPageBreak);
  });
}

bool TPar::HasNoteMark() const {
  return std::any_of(Content.begin(), Content.end(),
                     [](const TContentItem& item) { return item.IsTag(tkChar) && item.Value == scNoteMark; });
}

// Gives the offsets of text in a symbol font or within a symbol field. Normalize sets pfSymbolText
// when it meets either, which spares other paragraphs the walk. Fields are counted, not flagged,
// so that the end of an inner one does not end the outer.
TList<int32_t> TPar::GetSymbolCharIndexes() {
  Normalize();
  TList<int32_t> indexes;
  if (!Has(pfSymbolText)) return indexes;
  bool symbolFont = false;
  int symbolFields = 0;
  int32_t offset = 0;
  for (const TContentItem& item : Content) {
    if (item.IsTag(cpFont)) {
      const TRegFont* font = TRegFont::FromHandle(item.Value);
      symbolFont = font && IsSymbolFont(*font);
    } else if (item.IsField()) {
      const TField* field = TField::FromHandle(item.Value);
      if (field && field->IsField(ftSymbol)) symbolFields += item.Kind == tkFieldBegin ? 1 : -1;
    } else if (item.IsText() && (symbolFont || symbolFields > 0)) {
      for (int32_t i = 0; i < item.Length(); i++) indexes.Add(offset + i);
    }
    offset += item.Length();
  }
  return indexes;
}

// An apostrophe parts words only in some languages: French l'homme is two words, while English
// don't stays one.
bool TPar::IsWordBreak(char16_t code, int32_t offset) {
  if (IsWordSeparator(code)) return true;
  if (code != 39 && code != 96 && code != 145 && code != 146 && code != 180 && code != u'’') return false;
  const int32_t language = Doc->GetLanguageAt(GetIndex(), offset) & 0x3FF;
  return language == 12 || language == 16;  // French and Italian elide
}

// The format of the character before the offset, so Length() asks for that of the last one, the
// paragraph mark. Offset 0 is clamped and gives the format of the first character.
TCharFormat TPar::GetPlainFormat(int32_t offset) {
  Normalize();
  const int32_t unit = CharToUnit(offset - 1);
  const TContentPlace place = Content.PlaceAtUnit(unit);
  TCharFormat format = *place.Format;
  for (const TContentItem& item : Content.From(place)) {
    if (item.Unit >= unit) break;
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
  }
  return format;
}

TStyle* TPar::GetStyle() const {
  const TStyleList& styles = Doc->Styles;
  const int32_t index = Format[ppStyle];
  if (styles.Count() == 0) return nullptr;
  // A style index that is not in the list falls back to the first style; null comes only from an
  // empty list.
  return styles[index >= 0 && index < styles.Count() ? index : 0];
}

TSection* TPar::GetSectionBreak() const {
  // Looks from the end backwards and passes over field tags only, as these may stand behind the
  // break.
  for (int32_t unit = Content.UnitCount(); unit > 0;) {
    const TContentItem item = Content.ItemBefore(unit);
    if (item.IsTag(tkSectionBreak)) return TSection::FromHandle(item.Value);
    if (!item.IsField()) break;
    unit = item.Unit;
  }
  return nullptr;
}

TField* TPar::GetDropCap() {
  Normalize();
  if (!Has(pfDropCap)) return nullptr;
  for (const TContentItem& item : Content) {
    // A drop cap begins before the first character, so the search may stop there.
    if (item.Length() > 0) break;
    TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    if (field && field->Kind == fkDropCap) return field;
  }
  return nullptr;
}

// --- List number

TAutoList* TPar::GetList() const {
  const int32_t list = Format[ppList];
  return list == 0 || list == Unset ? nullptr : TAutoList::FromHandle(static_cast<uint32_t>(list));
}

bool TPar::HasVisibleListNumber() const {
  const TAutoList* list = GetList();
  return list && list->IsNumberedLevel(Format[ppListLevel]);
}

// The number paragraph's text ends with the tab or blank that follows the number. It is replaced
// by a single blank, so a number 1. with a tab comes back as 1. with a blank, and a lone tab as
// nothing.
std::u16string TPar::GetListNumberText() {
  if (!HasVisibleListNumber()) return {};
  if (Doc->StateFlags[sfListsStale]) Doc->RenumberLists();
  if (!NumberPar) return {};
  std::u16string text = NumberPar->GetText();
  if (GetList()->Level(Format[ppListLevel]).Follow != followNothing && !text.empty()) {
    text.pop_back();
    if (!text.empty() && text.back() != u' ') text += u' ';
  }
  return text;
}

// --- Spell checking

TSpellState& TPar::CurrentSpelling() {
  if (!Spelling) Spelling = std::make_unique<TSpellState>();
  if (Spelling->Generation != SpellGeneration) {
    *Spelling = {};
    Spelling->Generation = SpellGeneration;
  }
  return *Spelling;
}

// Only one range is remembered. With 0 to 5 checked, 5 to 9 touches it and makes 0 to 9, while 12
// to 15 is dropped and counts as unchecked.
void TPar::AddCheckedRange(int32_t from, int32_t to) {
  if (from == to) return;
  TSpellState& state = CurrentSpelling();
  if (from <= state.CheckedTo && state.CheckedFrom <= to) {
    state.CheckedFrom = std::min(state.CheckedFrom, from);
    state.CheckedTo = std::max(state.CheckedTo, to);
  } else if (state.CheckedTo == 0) {
    state.CheckedFrom = from;
    state.CheckedTo = to;
  }
}

void TPar::AddSpellMark(int32_t from, int32_t to, TDocColor color) {
  std::vector<TSpellMark>& marks = CurrentSpelling().Marks;  // in their order: there may be many
  const auto key = [](const TSpellMark& mark) { return std::pair(mark.From, mark.To); };
  // Marks are sorted by beginning, then by end. A mark for the same range is not added twice, and
  // the first one keeps its color.
  const auto place = std::ranges::lower_bound(marks, std::pair(from, to), {}, key);
  if (place == marks.end() || key(*place) != std::pair(from, to)) marks.insert(place, {from, to, color});
}

bool TPar::IsSpellChecked(int32_t from, int32_t to) const {
  // Compares the generation itself, since a const method cannot renew the state through
  // CurrentSpelling.
  return Spelling && Spelling->Generation == SpellGeneration && Spelling->CheckedFrom <= from &&
         to <= Spelling->CheckedTo;
}

// --- The list

TParList::~TParList() = default;

// Paragraphs of the head know their place from the beginning, and those of the tail from the end: -1 is the last one.
void TParList::PartAt(int index) {
  // Moves paragraphs one by one until the head holds exactly index of them. The tail is stored
  // backwards, so its back is the paragraph right behind the head. Of five paragraphs parted at 3,
  // the head has places 0, 1 and 2, and the tail -2 for the fourth and -1 for the last.
  for (; std::ssize(head_) < index; tail_.pop_back()) {
    tail_.back()->place_ = static_cast<int32_t>(head_.size());
    head_.push_back(std::move(tail_.back()));
  }
  for (; std::ssize(head_) > index; head_.pop_back()) {
    tail_.push_back(std::move(head_.back()));
    tail_.back()->place_ = -static_cast<int32_t>(tail_.size());
  }
}

// Takes the same time for lists of any length, as the place is kept in the paragraph. The
// comparison at the end gives -1 for a paragraph whose place belongs to another list.
int TParList::IndexOf(const TPar* par) const {
  const int index = par->place_ < 0 ? Count() + par->place_ : par->place_;
  return index >= 0 && index < Count() && (*this)[index] == par ? index : -1;
}

TPar* TParList::Insert(int index, std::unique_ptr<TPar> par) {
  // With the gap here the new paragraph goes to the end of the head, and no other place changes:
  // those behind count from the end.
  PartAt(index);
  par->place_ = index;
  return head_.emplace_back(std::move(par)).get();
}

void TParList::InsertList(int index, TParList&& pars) {
  PartAt(index);
  // Brings all of them into the head, where places count from the beginning and need only index
  // added. The other list is left empty.
  pars.PartAt(pars.Count());
  for (const auto& par : pars.head_) par->place_ += index;
  std::ranges::move(pars.head_, std::back_inserter(head_));
  pars.head_.clear();
}

TParList TParList::Take(int index, int count) {
  // Parting behind the last one taken makes them the end of the head, so cutting them off changes
  // no place of those that stay. Those taken count from 0 again: with index 4, place 6 becomes 2.
  PartAt(index + count);
  const auto first = head_.begin() + index;
  TParList taken;
  taken.head_.assign(std::make_move_iterator(first), std::make_move_iterator(head_.end()));
  for (size_t i = 0; index > 0 && i < taken.head_.size(); i++) taken.head_[i]->place_ -= index;
  head_.erase(first, head_.end());
  return taken;
}
