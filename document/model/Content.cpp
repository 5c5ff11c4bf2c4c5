/*
 * Edits and searches text in which formats, fields, shapes and breaks stand as tags of five units
 * among the characters. Units count the storage, while length_ and offsets count positions in the
 * document, and each edit keeps both in step. In long texts, searches start from a table of places
 * at regular distances, each with its offset and the format in force. FindPlaces builds it when
 * first asked, and edits that could make it wrong empty it through Changed.
 */
#include "document/model/Content.h"

#include <algorithm>
#include <utility>

#include "document/model/TextRuns.h"

namespace {

std::u16string MakeTag(int kind, uint32_t value) {
  // The value is split into its low and high half: 0x12345 becomes 0x2345 and 1. The 0 in front
  // and the 1 behind let a tag be recognised from either side.
  return {0, static_cast<char16_t>(kind), static_cast<char16_t>(value), static_cast<char16_t>(value >> 16), 1};
}

}  // namespace

char16_t TContentItem::PlainText() const {
  switch (Kind) {
    case tkChar:
      return static_cast<char16_t>(Value);
    case tkSectionBreak:
      return scSectionBreak;
    case tkCellEnd:
      return scCellEnd;
    case tkRowEnd:
      return scRowEnd;
    default:
      return scShape;
  }
}

// The places are found again in the same room: a long text that is written in has little else of that size.
void TContent::Changed() {
  last_ = {};
  if (!places_) return;
  places_->Places.clear();
  places_->Formats.clear();
}

char16_t TContent::FindLastChar() const {
  // Goes back item by item and passes over those without length; 0 means that no character was
  // found.
  for (int32_t unit = UnitCount(); unit > 0;) {
    const TContentItem item = ItemBefore(unit);
    if (item.IsText()) return item.Text[0];
    if (item.Length() == 1) return item.PlainText();
    unit = item.Unit;
  }
  return 0;
}

// Without the room the next tag would copy it all.
void TContent::Reserve(int32_t units) {
  constexpr int32_t longText = 1 << 16;
  const auto needed = static_cast<size_t>(units + TagUnits);
  // A text of 100000 units gets room for 165541: itself, one tag and 65536 more, so that many
  // later edits need no new memory.
  if (units_.capacity() < needed) units_.reserve(units > longText ? needed + longText : needed);
}

void TContent::AddText(std::u16string_view text) {
  Reserve(UnitCount() + static_cast<int32_t>(text.size()));
  while (!text.empty()) {
    // Units below 32 must not get into the text, where 0 and 1 mark the ends of tags. A tab
    // becomes a tag, line feed to carriage return a blank each, so a pair of both gives two; the
    // others are dropped.
    const auto control = std::find_if(text.begin(), text.end(), [](char16_t c) { return c < 32; });
    const auto run = text.substr(0, static_cast<size_t>(control - text.begin()));
    Changed();
    units_ += run;
    length_ += static_cast<int32_t>(run.size());
    text.remove_prefix(run.size());
    if (text.empty()) break;
    if (text[0] == u'\t') AddTag(tkChar, scTab);
    if (text[0] >= u'\n' && text[0] <= u'\r') AddText(u" ");
    text.remove_prefix(1);
  }
}

void TContent::AddTag(int kind, uint32_t value) { InsertTag(UnitCount(), kind, value); }

void TContent::Add(const TContent& other) { Insert(UnitCount(), other); }

void TContent::Add(const TContent& other, int32_t unit, int32_t count) {
  const int32_t before = UnitCount();
  Changed();
  units_.append(other.units_, static_cast<size_t>(unit), static_cast<size_t>(count));
  // Only the new units are walked to count their length. The range must begin and end between
  // items, or half a tag would be read as something else.
  for (TIterator item(*this, before); item != end(); ++item) length_ += item->Length();
}

void TContent::AddFormat(const TCharFormat& format, const TCharFormat& current) {
  for (int prop = 0; prop < CharPropCount; prop++) {
    const int32_t value = format[TCharProp(prop)];
    // Writes only what differs from the current format. An Unset value gets no tag, so it cannot
    // take back one that is set.
    if (value != current[TCharProp(prop)] && value != Unset) AddTag(prop, static_cast<uint32_t>(value));
  }
}

void TContent::AddFirstFormat(const TCharFormat& format) { AddFormat(format, DefaultCharFormat()); }
void TContent::AddWholeFormat(const TCharFormat& format) { AddFormat(format, TCharFormat()); }

void TContent::Insert(int32_t unit, const TContent& other) {
  // A text put into itself is copied first, so that the source stays whole while units and length
  // change.
  if (&other == this) return Insert(unit, TContent(other));
  Changed();
  units_.insert(static_cast<size_t>(unit), other.units_);
  length_ += other.length_;
}

void TContent::InsertTag(int32_t unit, int kind, uint32_t value) {
  Changed();
  units_.insert(static_cast<size_t>(unit), MakeTag(kind, value));
  // The length of an item follows from its kind alone, so the value is not needed here.
  length_ += TContentItem{.Kind = static_cast<uint8_t>(kind)}.Length();
}

void TContent::Delete(int32_t unit, int32_t count) {
  // The length that goes is counted on a copy, which must be made while the units are still there.
  length_ -= Copy(unit, count).length_;
  Changed();
  units_.erase(static_cast<size_t>(unit), static_cast<size_t>(count));
}

TContent TContent::Copy(int32_t unit, int32_t count) const {
  TContent copy;
  copy.Add(*this, unit, count);
  return copy;
}

void TContent::SetValue(int32_t unit, uint32_t value) {
  const int kind = ItemAt(unit).Kind;
  // The new tag is as long as the old and of the same kind, so units and offsets stay. Only a
  // property changes the formats kept in the places. The unit must be the start of a tag.
  if (kind < CharPropCount) Changed();
  last_ = {};
  units_.replace(static_cast<size_t>(unit), TagUnits, MakeTag(kind, value));
}

std::u16string_view TContent::TextAt(int32_t unit) const {
  const std::u16string_view rest(units_.data() + unit, units_.size() - static_cast<size_t>(unit));
  if (!places_ || places_->Places.empty()) return rest.substr(0, TextRunLength(rest));
  const auto textTo = [&](int32_t end) { return rest.substr(0, static_cast<size_t>(end - unit)); };
  // Place number n stands at n times the distance, or just behind a tag that covers this point. It
  // may therefore lie behind the unit asked for, or in an earlier item, which the next line
  // checks.
  const TContentPlace* place = &places_->Places[static_cast<size_t>(unit / PlaceDistance)];
  if (place->Unit <= unit && unit < place->TextEnd) return textTo(place->TextEnd);
  // The text begins behind the place, so it is searched for one distance at most. If it fills
  // that, it reaches the next place, whose TextEnd is known; a long text is never scanned to its
  // end here.
  const size_t length = TextRunLength(rest.substr(0, PlaceDistance));
  if (length < PlaceDistance || length == rest.size()) return rest.substr(0, length);
  return textTo(place[1].TextEnd);  // which stands in the same text, or at its end
}

TContentItem TContent::ItemBefore(int32_t unit) const {
  // Text has no unit 1, so a 1 in front of this point can only close a tag, which began TagUnits
  // earlier.
  if (units_[static_cast<size_t>(unit) - 1] == 1) return ItemAt(unit - TagUnits);
  return {unit - 1, std::u16string_view(units_).substr(static_cast<size_t>(unit) - 1, 1)};
}

const std::vector<TContentPlace>& TContent::FindPlaces() const {
  if (!places_) places_.reset(new TPlaces);
  if (!places_->Places.empty()) return places_->Places;
  // Until the table is complete the member stays empty, as TextAt would otherwise look up places
  // that are not there yet.
  std::vector<TContentPlace> places = std::move(places_->Places);  // and back when all are found
  places.reserve(units_.size() / PlaceDistance + 1);
  TContentPlace at;
  TCharFormat format = *at.Format;
  bool formatIsNew = false;
  while (at.Unit < UnitCount()) {
    const TContentItem item = ItemAt(at.Unit);
    at.TextEnd = item.Unit + static_cast<int32_t>(item.Text.size());
    // A tag claims only its first unit. A place due further inside it waits for the next item,
    // where nothing is skipped and the place stands at that item's start.
    const int32_t end = std::max(at.TextEnd, at.Unit + 1);
    for (auto due = static_cast<int32_t>(places.size()) * PlaceDistance; due < end; due += PlaceDistance) {
      // A format is stored only when a place needs it and a property has changed since the last
      // one stored; the places between share it by pointer.
      if (std::exchange(formatIsNew, false)) at.Format = &places_->Formats.emplace_front(format);
      const int32_t skipped = std::max(0, due - at.Unit);
      places.push_back({at.Unit + skipped, at.Offset + skipped, at.TextEnd, at.Format});
    }
    if (item.IsProp()) {
      // Taken over after the places of this item, so a place at the tag itself still has the
      // format before it.
      format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      formatIsNew = true;
    }
    at.Offset += item.Length();
    at.Unit = item.EndUnit();
  }
  return places_->Places = std::move(places);
}

TContentPlace TContent::PlaceBefore(int32_t offset) const {
  if (offset < PlaceDistance || UnitCount() <= PlaceDistance) return {};
  const auto& places = FindPlaces();
  // Strictly before the offset, so that tags without length at the offset itself still lie ahead
  // of the caller. The first place has offset 0, so there is one before any offset that gets here.
  return *std::prev(std::ranges::lower_bound(places, offset, {}, &TContentPlace::Offset));
}

TContentPlace TContent::PlaceAtUnit(int32_t unit) const {
  if (unit < PlaceDistance) return {};
  const auto& places = FindPlaces();
  // Here a place at the unit itself will do: upper_bound finds the first one behind it, and the
  // one before that is at or before the unit.
  return *std::prev(std::ranges::upper_bound(places, unit, {}, &TContentPlace::Unit));
}

TFieldTags TContent::FieldTags() const {
  TFieldTags tags;
  for (const TContentItem& item : *this) {
    if (item.IsField()) tags.emplace_back(item.Kind, item.Value);
  }
  return tags;
}
