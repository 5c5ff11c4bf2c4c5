#include "editing/text/ManyEdits.h"

#include <algorithm>
#include <bit>
#include <new>
#include <optional>
#include <utility>

#include "editing/DocEditing.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Progress.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"
#include "platform/System.h"

namespace {

constexpr int32_t PieceLength = 1000;

// Where a paragraph can be cut, near the place or before it: an edit must not find half of a field.
std::optional<TDocPos> FindCut(TDocEditing& doc, TDocPos pos, int32_t earliest) {
  while (pos.Offset >= earliest) {
    if (!doc.Pars[pos.Par]->Has(pfFields)) return pos;
    const TList<TField*> fields = doc.CollectFieldsInRange({pos, pos});
    const auto parted = std::ranges::find_if(fields, [&](const TField* field) {
      return field->Start.Par == field->End.Par && field->Start < pos && pos <= field->End;
    });
    if (parted == fields.end()) return pos;
    pos = (*parted)->Start;
  }
  return {};
}

// The same inside of a word, as near to the middle as can be.
std::optional<TDocPos> FindCutInWord(TDocEditing& doc, int par, int32_t first, int32_t last) {
  const auto isLetter = [&](int32_t offset) { return IsCharAlphaNumericW(doc.Pars[par]->GetChar(offset)); };
  const int32_t middle = (first + last) / 2;
  for (int32_t step = 0; middle + step <= last; step++) {
    for (const int32_t offset : {middle - step, middle + step}) {
      if (offset < first || !isLetter(offset - 1) || !isLetter(offset)) continue;
      if (const std::optional<TDocPos> cut = FindCut(doc, {par, offset}, offset)) return cut;
    }
  }
  return {};
}

// Where text that is, or may come to be, in one paragraph is cut: between two places that are far enough from each
// other. Where none are for long, edits that see only the next letters may find a part of a word.
std::vector<TDocPos> FindCuts(TDocEditing& doc, const std::vector<TFragment>& places, TEditSight sight) {
  std::vector<TDocPos> cuts;
  int32_t length = 0;
  for (size_t i = 0; i + 1 < places.size() && places[i + 1].Start.Par <= doc.GetStoryEnd(stMainText); i++) {
    const TDocPos next = places[i + 1].Start;
    TDocPos from = places[i].End;
    if (from.Offset >= doc.GetParLength(from.Par)) from = {from.Par + 1, 0};
    if (from.Par != next.Par) {
      length = 0;
      continue;
    }
    const int32_t gap = next.Offset - from.Offset;
    length += gap;
    if (length < PieceLength) continue;
    std::optional<TDocPos> cut;
    if (gap >= 2 * esSentence) {
      TDocPos middle{next.Par, from.Offset + gap / 2};
      // Not the second half of a character.
      if ((doc.Pars[middle.Par]->GetChar(middle.Offset) & 0xFC00) == 0xDC00) middle.Offset--;
      cut = FindCut(doc, middle, from.Offset + esSentence - 1);
    } else if (length >= 2 * PieceLength && gap >= 2 * sight) {
      cut = FindCutInWord(doc, next.Par, from.Offset + sight, next.Offset - sight);
    }
    if (!cut) continue;
    cuts.push_back(*cut);
    length = next.Offset - cut->Offset;
  }
  return cuts;
}

// Where text stands once the paragraphs are cut. What is right at a cut belongs to the piece before it.
TDocPos FindInPieces(const std::vector<TDocPos>& cuts, TDocPos pos) {
  const auto next = std::ranges::lower_bound(cuts, pos);
  if (next != cuts.begin() && (next - 1)->Par == pos.Par) pos.Offset -= (next - 1)->Offset;
  return {pos.Par + static_cast<int>(next - cuts.begin()), pos.Offset};
}

TPar* AddPiece(TDocEditing& doc, TParList& pieces, const TPar& model) {
  TPar* piece = pieces.Add(std::make_unique<TPar>(doc));
  piece->Format = model.Format;
  piece->Flags |= model.Flags & (pfFolded | pfMapSelected);
  return piece;
}

// The pieces look like their paragraph, and so do their marks. A field that begins where it is cut goes whole to the
// second one.
TParList Cut(TDocEditing& doc, TPar& par, const std::vector<int32_t>& offsets) {
  const TCharFormat markFormat = par.GetPlainFormat(par.Length());
  TCharFormat format = DefaultCharFormat();
  TParList pieces;
  TPar* piece = AddPiece(doc, pieces, par);
  int32_t offset = 0;
  auto cut = offsets.begin();
  for (const TContentItem& item : par.Content) {
    std::u16string_view rest = item.Text;
    const auto isHere = [&](int32_t place) {
      return place < offset + item.Length() || (place == offset && item.IsTag(tkFieldBegin));
    };
    for (; cut != offsets.end() && isHere(*cut); ++cut) {
      const size_t before = static_cast<size_t>(*cut - offset) - (item.Text.size() - rest.size());
      piece->Content.AddText(rest.substr(0, before));
      piece->Content.AddFormat(markFormat, format);
      piece->Content.AddTag(tkChar, scParEnd);
      piece = AddPiece(doc, pieces, par);
      piece->Content.AddFirstFormat(format);
      rest.remove_prefix(before);
    }
    if (item.IsText())
      piece->Content.AddText(rest);
    else
      piece->Content.AddTag(item.Kind, item.Value);
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    offset += item.Length();
  }
  return pieces;
}

void CutAll(TDocEditing& doc, const std::vector<TDocPos>& cuts) {
  for (auto end = cuts.end(); end != cuts.begin();) {
    const int par = (end - 1)->Par;
    std::vector<int32_t> offsets;
    for (; end != cuts.begin() && (end - 1)->Par == par; --end) offsets.insert(offsets.begin(), (end - 1)->Offset);
    doc.ReplacePars(par, 1, Cut(doc, *doc.Pars[par], offsets));
  }
}

// One piece decides how the paragraph looks, and the last one how it ends.
TParList Join(TDocEditing& doc, int first, int last, TPieceLook look) {
  TParList pars;
  TPar& model = *doc.Pars[look == plFirst ? first : last];
  TPar* joined = AddPiece(doc, pars, model);
  joined->Format.Set(ppInTable, doc.Pars[last]->Format[ppInTable]);
  const TCharFormat modelMark = model.GetPlainFormat(model.Length());
  TCharFormat before = DefaultCharFormat();
  for (int i = first; i <= last; i++) {
    TPar& piece = *doc.Pars[i];
    const TCharFormat markFormat = piece.GetPlainFormat(piece.Length());
    const int32_t mark = piece.CharToUnit(piece.Length() - 1);
    joined->Content.AddFormat(DefaultCharFormat(), before);
    joined->Content.Add(piece.Content, 0, mark);
    if (i == last && joined->GetList()) joined->Content.AddFormat(modelMark, markFormat);  // as its number looks
    const int32_t behind = i == last ? mark : mark + TContent::TagUnits;
    joined->Content.Add(piece.Content, behind, piece.Content.UnitCount() - behind);
    before = markFormat;
  }
  return pars;
}

// continued: the pieces that belong to the paragraph before, in order.
void JoinAll(TDocEditing& doc, const std::vector<int>& continued, TPieceLook look) {
  for (auto end = continued.end(); end != continued.begin();) {
    const int last = *--end;
    int first = last - 1;
    for (; end != continued.begin() && *(end - 1) == first; --end) first--;
    doc.ReplacePars(first, last - first + 1, Join(doc, first, last, look));
  }
}

// Where text of the pieces will stand once they are joined.
void MoveToJoined(const TDocEditing& doc, const std::vector<int>& continued, std::vector<TFragment>& places) {
  std::vector<int32_t> begins;  // of these pieces, in their paragraph
  for (size_t i = 0; i < continued.size(); i++) {
    const int before = continued[i] - 1;
    const bool continuesToo = i > 0 && continued[i - 1] == before;
    begins.push_back((continuesToo ? begins.back() : 0) + doc.GetParLength(before) - 1);
  }
  for (TFragment& place : places) {
    for (TDocPos* pos : {&place.Start, &place.End}) {
      const auto next = std::ranges::upper_bound(continued, pos->Par) - continued.begin();
      if (next > 0 && continued[static_cast<size_t>(next - 1)] == pos->Par)
        pos->Offset += begins[static_cast<size_t>(next - 1)];
      pos->Par -= static_cast<int>(next);
    }
  }
}

// What paragraphs take together with their lines, in bytes.
int64_t MemoryOf(const TDocEditing& doc, int first, int last) {
  constexpr int64_t CharCost = 6, ParCost = 400;
  int64_t bytes = 0;
  for (int par = first; par <= std::min(last, doc.Pars.Count() - 1); par++) {
    bytes += ParCost + CharCost * doc.GetParLength(par);
  }
  return bytes;
}

}  // namespace

void EditPlaces(TDocEditing& doc, TUndoKind kind, const std::vector<TFragment>& places,
                const std::function<void(size_t index, TFragment& place)>& edit, std::vector<TFragment>* results,
                TPieceLook look, TEditSight sight) {
  const TProgressScope progress(std::ssize(places),
                                u"Veuillez patienter pendant " + Utf8ToWide(UndoName(kind)) + u" ...");
  const int textEnd = doc.GetStoryEnd(stMainText);
  const std::vector<TDocPos> cuts = FindCuts(doc, places, sight);
  CutAll(doc, cuts);

  // An edit moves what stands behind it, in the text or in the notes. Whatever has been passed is therefore counted
  // from the end: pieces from that of the text, and positions from that of their paragraph, too.
  const auto lastPar = [&](size_t place) {
    return places[place].Start.Par <= textEnd ? doc.GetStoryEnd(stMainText) : doc.Pars.Count() - 1;
  };
  std::vector<int> continued;  // the pieces behind the cuts, the last first
  if (results) results->resize(places.size());
  int64_t grown = 0;
  for (size_t i = places.size(); i-- > 0;) {
    for (size_t cut = cuts.size() - continued.size(); cut > 0 && cuts[cut - 1] >= places[i].Start; cut--)
      continued.push_back(doc.GetStoryEnd(stMainText) - (cuts[cut - 1].Par + static_cast<int>(cut)));
    ReportProgress(std::ssize(places) - static_cast<int64_t>(i));
    const TProgressWatch unseen;  // the edit says how far it has come with its own paragraphs
    TFragment place{FindInPieces(cuts, places[i].Start), FindInPieces(cuts, places[i].End)};
    const int first = place.Start.Par, last = place.End.Par, pars = doc.Pars.Count();
    grown -= MemoryOf(doc, first, last);
    edit(i, place);
    grown += MemoryOf(doc, first, last + doc.Pars.Count() - pars);
    // Were the memory to run out, the system would end the program, and the user's work would be lost.
    const size_t done = places.size() - i;
    if (std::has_single_bit(done) &&
        std::cmp_greater(grown / static_cast<int64_t>(done) * static_cast<int64_t>(i), GetAvailableMemory()))
      throw std::bad_alloc();
    if (!results) continue;
    for (TDocPos* pos : {&place.Start, &place.End})
      *pos = {lastPar(i) - pos->Par, doc.GetParLength(pos->Par) - pos->Offset};
    (*results)[i] = place;
  }

  // Now that nothing moves any more, all is counted from the beginning again.
  std::ranges::reverse(continued);
  for (int& piece : continued) piece = doc.GetStoryEnd(stMainText) - piece;
  if (results) {
    for (size_t i = 0; i < places.size(); i++) {
      for (TDocPos* pos : {&(*results)[i].Start, &(*results)[i].End}) {
        pos->Par = lastPar(i) - pos->Par;
        pos->Offset = doc.GetParLength(pos->Par) - pos->Offset;
      }
    }
    MoveToJoined(doc, continued, *results);
  }
  JoinAll(doc, continued, look);
}

void MarkPlaces(TDocEditing& doc, TUndoKind kind, const std::vector<TFragment>& places,
                const std::vector<TField*>& fields) {
  const TDocPos caret = doc.Caret;
  const TCompoundFragment selection = std::exchange(doc.Selection, {});
  EditPlaces(doc, kind, places,
             [&](size_t index, const TFragment& place) { doc.InsertFieldMarks(*fields[index], place); });
  doc.Caret = caret;
  doc.Selection = selection;
}
