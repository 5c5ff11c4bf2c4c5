/*
 * Stores the formats of paragraphs and the beginnings of sections that a deletion is about to
 * swallow, and applies them when a later edit needs them again. What remembers has to run before
 * the deletion, while the paragraph can still be read. Remember and Recall go by type, so each
 * situation has a record type of its own, even where that adds no field.
 */
#include "editing/text/PartedPars.h"

#include <algorithm>

#include "document/model/ParKinds.h"
#include "document/view/CaretFormat.h"
#include "editing/text/BreakFormat.h"
#include "editing/undo/Memory.h"

TParLook::TParLook(TDocEditing& doc, int par)
    : Par(doc.Pars[par]->Format), Mark(doc.Pars[par]->GetPlainFormat(doc.GetParLength(par))) {}

void TParLook::GiveTo(TDocEditing& doc, int par) const {
  TParFormat format = Par;
  // Whether a paragraph is in a table depends on where it stands now, so this property stays the
  // target's.
  format.Set(ppInTable, doc.Pars[par]->Format[ppInTable]);
  doc.SetParFormat(par, format);
  const int32_t mark = doc.GetParLength(par) - 1;
  doc.FormatParText(par, mark, mark + 1, Mark);
}

// Runs are kept by their distance from the paragraph's end, since the text before them may be
// another one later. With length 10, from 4 and a change of format at 6, Text holds the distances
// 6 and 4. Neighbours of equal format share one entry.
TWholeLook::TWholeLook(TDocEditing& doc, int par, int32_t from) : TParLook(doc, par) {
  doc.Pars[par]->Normalize();
  const int32_t length = doc.GetParLength(par);
  TCharFormat format = DefaultCharFormat();
  int32_t offset = 0;
  for (const TContentItem& item : doc.Pars[par]->Content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    if (item.Length() > 0 && offset + item.Length() > from && (Text.empty() || !(Text.back().second == format)))
      Text.emplace_back(length - std::max(offset, from), format);
    offset += item.Length();
  }
}

void TWholeLook::GiveTo(TDocEditing& doc, int par) const {
  const int32_t length = doc.GetParLength(par);
  for (size_t i = 0; i < Text.size(); i++) {
    // If the paragraph is only 3 long by now, distances 6 and 4 both begin before it: the first
    // run comes out empty and is skipped, the second covers 0 to 3.
    const int32_t from = std::max(0, length - Text[i].first);
    const int32_t to = i + 1 < Text.size() ? length - Text[i + 1].first : length;
    if (from < to) doc.FormatParText(par, from, to, Text[i].second);
  }
  // Comes last, because the final run reaches over the mark, whose own format has to win.
  TParLook::GiveTo(doc, par);
}

void RememberLook(TDocEditing& doc, const TDocPos& pos) {
  if (pos.Offset < doc.GetParLength(pos.Par) - 1) Remember(doc, TWholeLook(doc, pos.Par, pos.Offset));
}

namespace {

struct TLastParLook : TParLook {
  TLastParLook(TDocEditing& doc, int par) : TParLook(doc, par), Kind(KindOf(*doc.Pars[par])) {}

  TParKind Kind;
};

}  // namespace

void RememberLastPars(TDocEditing& doc, int first) { Remember(doc, TLastParLook(doc, first)); }

void BringLastParBack(TDocEditing& doc) {
  const int last = doc.GetStoryEnd(stMainText);
  if (doc.Caret != TDocPos{last, doc.GetParLength(last) - 1} || doc.Caret.Offset == 0) return;
  const std::optional<TLastParLook> look = Recall<TLastParLook>(doc);
  if (!look) return;
  std::optional<TCharFormat> chosen;  // since the paragraphs went
  // Only what differs from the text at the old caret counts as chosen. It must be read before the
  // new paragraph is there and the caret moves.
  if (HasNextFormat(doc)) UnsetEqualCharProps(chosen.emplace(GetFormatForText(doc)), doc.GetCharFormatAt(doc.Caret));
  const bool isText = look->Kind != mkHeading && look->Kind != mkItem;
  const bool goesOn = look->Kind == KindOf(*doc.Pars[last]);
  InsertEmptyPar(doc, last + 1);
  // A remembered heading behind plain text fails both tests; the new paragraph then keeps what
  // InsertEmptyPar gave it.
  if (isText || goesOn) look->GiveTo(doc, last + 1);
  doc.Caret = {last + 1, 0};
  if (!chosen) return;
  TCharFormat format = doc.GetCaretCharFormat();
  OverrideCharProps(format, *chosen);
  ChooseNextFormat(doc, format);
}

namespace {

struct TLookAboveRows : TParLook {
  TLookAboveRows(TDocEditing& doc, int par) : TParLook(doc, par), CaretMoves(doc.CaretMoves) {}

  int CaretMoves;
};

}  // namespace

void RememberParsAboveRows(TDocEditing& doc, int first) { Remember(doc, TLookAboveRows(doc, first)); }

bool IsLeftAboveRows(const TDocEditing& doc) {
  const std::optional<TLookAboveRows> look = Recall<TLookAboveRows>(doc);
  return look && look->CaretMoves == doc.CaretMoves && !doc.HasSelection();
}

void BringParAboveRowsBack(TDocEditing& doc) {
  // Needs IsLeftAboveRows to have said yes: what Recall gives is used without a test.
  const TLookAboveRows look = *Recall<TLookAboveRows>(doc);
  const TDocPos place = doc.Caret;
  doc.InsertText(u"\r", place);  // which begins a note or header, if the cell did
  TParFormat format = look.Par;
  // Has to leave the table before GiveTo, which keeps ppInTable as it finds it.
  format.Set(ppInTable, 0);
  doc.SetParFormat(place.Par, format);
  look.GiveTo(doc, place.Par);
  doc.Caret = place;
}

std::optional<TWholeLook> FindLookOfJoinedPar(const TDocEditing& doc) { return Recall<TWholeLook>(doc); }

namespace {

struct TItemLook : TParLook {
  using TParLook::TParLook;
};

struct TLookBehindMark : TWholeLook {
  using TWholeLook::TWholeLook;
};

}  // namespace

void DropEmptiedItem(TDocEditing& doc, int par) {
  if (doc.GetParLength(par) > 1 || !doc.Pars[par]->GetSectionBreak() || !doc.Pars[par]->GetList()) return;
  // Must precede FormatBreakAlone, which changes the look that is to come back.
  Remember(doc, TItemLook(doc, par));
  FormatBreakAlone(doc, par);
}

void BringItemBack(TDocEditing& doc) {
  if (!IsSectionBreakAlone(*doc.Pars[doc.Caret.Par])) return;  // of several places it is another one
  if (const std::optional<TItemLook> look = Recall<TItemLook>(doc)) look->GiveTo(doc, doc.Caret.Par);
}

void RememberParBehindMark(TDocEditing& doc, int par) { Remember(doc, TLookBehindMark(doc, par)); }

std::optional<TWholeLook> FindParBehindMark(const TDocEditing& doc) { return Recall<TLookBehindMark>(doc); }

void TSectionBeginning::GiveTo(TDocEditing& doc, TSection& section) const {
  // Starts from the section's present settings, so that only the two remembered values change.
  TSectionSettings settings = section;
  settings.PageSetup.TitlePage = TitlePage;
  settings.PageNumberStart = PageNumberStart;
  doc.SetSectionSettings(section, settings);
}

void RememberBeginning(TDocEditing& doc, const TSection& section) { Remember(doc, TSectionBeginning(section)); }

std::optional<TSectionBeginning> FindBeginningOfJoinedSection(const TDocEditing& doc) {
  return Recall<TSectionBeginning>(doc);
}
