/*
 * Texts go into the cells of a table, either as pasted data of their own or as paragraphs of the
 * copied document. FillCells deals the fills out in rounds, so that paragraphs with objects are
 * used once for each reading of the copy. In a round, TCellFiller strips the copy down to the
 * wanted paragraphs, adopts them as one text, parts that again by cell and writes the cells from
 * the last to the first. Only then does the adoption learn which paragraphs each text became.
 */
#include "formats/paste/CellTexts.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "document/model/ParKinds.h"
#include "document/view/SelectionQueries.h"
#include "editing/formatting/ListItems.h"
#include "editing/text/Deletion.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Companions.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/PastePlace.h"
#include "formats/paste/Paster.h"
#include "foundation/managers/Fonts.h"

namespace {

// The text without its last mark, since the cell has one already. What the lost mark knew, the
// formats of paragraph and letters, is kept beside it.
struct TAdoptedText {
  TTextBlock Block;
  TParFormat Format;  // of its last paragraph
  TCharFormat Mark;
};
using TAdoptedTexts = std::map<TParBlock, TAdoptedText>;  // by their place in the copy

bool HoldsObjects(const TDocModel& doc, const TParBlock& pars) {
  for (int par = pars.First; par <= pars.Last; par++) {
    if (!NamesNoObjects(doc.Pars[par]->Content)) return true;
  }
  return false;
}

// Only the texts that are wanted stay in the copy, and no field that reaches from one to another.
void LeaveOthers(TDoc& copy, const TAdoptedTexts& texts) {
  const auto textOf = [&](int par) {
    // Finds the last block that begins at or before the paragraph. With blocks 2 to 4 and 7 to 7,
    // paragraph 3 belongs to the first, while 5 belongs to none, as that one ends at 4.
    const auto next = texts.upper_bound({par, INT_MAX});
    return next == texts.begin() || std::prev(next)->first.Last < par ? nullptr : &std::prev(next)->second;
  };
  copy.UpdateFieldIndex();
  for (TField* field : copy.CollectFields(copy.GetMainTextRange())) {
    const TFragment range = copy.GetFieldRange(*field);
    // A field with both ends outside the texts passes here, and goes with its paragraphs below if
    // it doesn't enclose one that stays.
    if (textOf(range.Start.Par) != textOf(range.End.Par)) copy.DeleteField(*field);
  }
  // Taken from the end, so that the numbers in front still hold. Of ten paragraphs with texts at 2
  // to 4 and 7, first 8 and 9 go, then 5 and 6, then 0 and 1.
  int behind = copy.GetStoryEnd(stMainText) + 1;
  for (const auto& [pars, text] : texts | std::views::reverse) {
    copy.TakePars(pars.Last + 1, behind - pars.Last - 1);
    behind = pars.First;
  }
  copy.TakePars(0, behind);
}

// The end of a field may stand behind it.
void TakeMark(TContent& content) {
  const char16_t last = content.LastChar();
  if (last != scParEnd && last != scCellEnd && last != scSectionBreak) return;
  TContentItem mark = content.ItemBefore(content.UnitCount());
  while (mark.Length() == 0) mark = content.ItemBefore(mark.Unit);
  content.Delete(mark.Unit, TContent::TagUnits);
}

void Part(TAdoption& adoption, TAdoptedTexts& texts) {
  TTextBlock& all = adoption.Block;
  // The tail counts as a paragraph, too. The copy now holds just the wanted paragraphs in order,
  // so the lengths of the blocks are enough to part it; their old numbers no longer fit.
  if (all.Tail.Length() > 0) all.Pars.push_back({std::move(all.Tail), adoption.TailFormat});
  auto par = all.Pars.begin();
  for (auto& [pars, text] : texts) {
    const auto last = par + (pars.Last - pars.First);
    TContent start;
    start.AddWholeFormat(DefaultCharFormat());
    start.Add(par->Content);
    par->Content = std::move(start);
    // A text of paragraphs 2 to 4 gets two whole ones and the content of the third as its tail.
    text.Block.Pars.assign(std::move_iterator(par), std::move_iterator(last));
    text.Block.Tail = std::move(last->Content);
    TakeMark(text.Block.Tail);
    text.Format = *last->Format;
    par = last + 1;
  }
}

// Where no value that comes in is bold, italic or coloured, each stays so as the one was that it replaces.
void KeepLookOfValue(TDocFiles& doc, const TDocPos& start, const TCharFormat& replaced,
                     const TPastedContent::TFilling& filling) {
  constexpr TDocColor Black = 0;
  const TFragment value{start, doc.Caret};
  // Nothing came in, so there is nothing to format.
  if (!(value.Start < value.End)) return;
  TCharFormat request;
  for (const TCharProp prop : {cpBold, cpItalic}) {
    // Both have to be uniform: bold throughout before, and bold nowhere in what comes. A mixture
    // on either side changes nothing.
    if (replaced[prop] == 1 && filling.Common[prop] == 0) request[prop] = 1;
  }
  if (filling.Common[cpColor] == AutoColor || filling.Common[cpColor] == Black) request[cpColor] = replaced[cpColor];
  // A symbol font isn't handed on, as it would turn letters into signs.
  if (filling.TakesFonts && replaced[cpFont] != Unset && !FontManager->FontOf(replaced)->Symbol) {
    for (const TCharProp prop : {cpFont, cpSize}) request[prop] = replaced[prop];
  }
  if (!request.IsClear()) doc.FormatFont(value, request);
}

class TCellFiller {
 public:
  TCellFiller(TDocFiles& doc, TPastedContent& content, TPaster& paster)
      : doc_(doc), content_(content), paster_(paster) {}
  void Fill(int table, const std::vector<TFill>& fills, TAdoptedTexts texts);

 private:
  void FillCell(int par, const TFill& fill, const TAdoptedText* text);

  TDocFiles& doc_;
  TPastedContent& content_;
  TPaster& paster_;
};

void TCellFiller::FillCell(int par, const TFill& fill, const TAdoptedText* adopted) {
  const TFragment text = GetCellText(doc_, par);
  // Copied before the deletion, which may take paragraphs and their formats with it. The same goes
  // for the look below.
  TParFormat kept = doc_.Pars[text.Start.Par]->Format;
  const TCharFormat look =
      IsFragmentEmpty(text) ? doc_.GetCharFormatAt(text.Start) : doc_.GetCommonCharFormat(TCompoundFragment(text));
  if (content_.Values.empty()) DeletePicturesBeside(doc_, text);
  if (!IsFragmentEmpty(text)) doc_.DeleteText(text);
  PlaceCaret(doc_, text.Start);
  std::optional<TParFormat> format;
  if (adopted) {
    format = adopted->Format;
    TTextBlock block = adopted->Block;
    if (!fill.WithParFormat) KeepReadable(block, fill.Text->Ground, doc_, text.Start.Par);
    // Marks without text make no length, but would be lost if the block were skipped as empty.
    const bool holdsMarks = !block.Tail.FieldTags().empty();  // an index entry, say
    if (!block.IsEmpty() || holdsMarks) doc_.InsertBlockAtCaret(std::move(block));
  } else {
    format = paster_.PasteAtCaret(fill.Text->Data).LastPar;
  }
  if (content_.Filling) KeepLookOfValue(doc_, text.Start, look, *content_.Filling);
  // Only a left alignment gives way to that of numbers; a centred cell stays centred.
  if (fill.AlignsNumbers && format && kept[ppAlignment] == paLeft && (*format)[ppAlignment] == paRight)
    kept.Set(ppAlignment, paRight);
  // The cell's format is for all paragraphs that fill it, but not for items; nor do several become such by it.
  const int first = text.Start.Par, last = doc_.GetCellRange(first).End.Par;
  const bool isCounted = last > first && kept[ppList] > 0;
  const bool endsWithItem = !fill.Text->AreWords && format && (*format)[ppList] > 0;
  // The last paragraph carries the mark of the cell. Where nothing that came in tells a format,
  // the old one stays.
  doc_.SetParFormat(last, fill.WithParFormat || isCounted || endsWithItem ? format.value_or(kept) : kept);
  for (int each = first; each < last && !fill.WithParFormat && !isCounted; each++) {
    if (!doc_.Pars[each]->GetList()) doc_.SetParFormat(each, kept);
  }
  if (!adopted || !fill.WithParFormat) return;
  // The mark of the text was taken off before, so its letter format is put on the mark of the
  // cell.
  const int32_t mark = doc_.GetParLength(last) - 1;
  doc_.FormatParText(last, mark, mark + 1, adopted->Mark);
  FitIndents(doc_, first, last, kept);
}

// From the last to the first, so that those before stay where they are.
void TCellFiller::Fill(int table, const std::vector<TFill>& fills, TAdoptedTexts texts) {
  // A copy from before the first change; the numbers in it hold for each cell until its turn
  // comes.
  const std::vector<TTable::TCell> cells = doc_.GetTable(table).Cells;
  std::optional<TCompanions> companions;
  std::optional<TAdoption> adoption;
  if (!texts.empty()) {
    TDoc& copy = *content_.Text.Doc;
    if (!doc_.HasSelection()) PlaceCaret(doc_, {cells[fills[0].Cell].First, 0});
    companions.emplace(doc_, copy, false);
    // Read before LeaveOthers, which takes paragraphs out and makes these numbers wrong.
    for (auto& [pars, text] : texts) text.Mark = copy.Pars[pars.Last]->GetPlainFormat(copy.GetParLength(pars.Last));
    LeaveOthers(copy, texts);
    adoption.emplace(doc_, copy, table, content_.Data.IsMoved ? loMoved : loCopied);
    Part(*adoption, texts);
  }
  std::vector<TAdoption::TFilledCell> filled;
  for (const TFill& fill : fills) {
    // The place in the list has to be noted now, as filling the cell overwrites it.
    const TPar& first = *doc_.Pars[cells[fill.Cell].First];
    const bool replacesItem = fill.Text->Replaces && KindOf(first) == mkItem;
    if (fill.Text->From)
      filled.push_back({{}, replacesItem ? TPlaceInList{first.GetList(), LevelOf(first)} : TPlaceInList()});
  }
  for (const TFill& fill : fills | std::views::reverse)
    FillCell(cells[fill.Cell].First, fill, fill.Text->From ? &texts.at(*fill.Text->From) : nullptr);
  if (!adoption) return;
  // The list has one entry for each fill from the copy, in the same order, so its iterator moves
  // on only with these. The table is read again because the texts have moved its paragraphs.
  for (auto cell = filled.begin(); const TFill& fill : fills) {
    const TTable::TCell& now = doc_.GetTable(table).Cells[fill.Cell];
    if (fill.Text->From) (cell++)->Pars = {now.First, now.Last};
  }
  adoption->FinishCells(filled);
  companions->Settle(doc_.Caret);
}

}  // namespace

// What holds objects, such as a link, can come but once. Another cell gets it from the next copy.
void FillCells(TDocFiles& doc, TPastedContent& content, TPaster& paster, int table, std::vector<TFill> fills) {
  while (!fills.empty()) {
    std::vector<TFill> now, later;
    TAdoptedTexts texts;
    for (const TFill& fill : fills) {
      const std::optional<TParBlock>& from = fill.Text->From;
      // The first fill in the list always gets its text, so each round leaves fewer and the loop
      // ends. A paragraph with a link that three cells want takes three rounds; plain text goes
      // into all three in one.
      const bool isFirst = !from || texts.try_emplace(*from).second;
      (isFirst || !HoldsObjects(*content.Text.Doc, *from) ? now : later).push_back(fill);
    }
    TCellFiller(doc, content, paster).Fill(table, now, std::move(texts));
    fills = std::move(later);
    // The round has stripped the copy, so the next one needs a fresh reading.
    if (!fills.empty()) content.ReadAgain(doc);
  }
}

TFragment GetCellText(TDocFiles& doc, int par) {
  const TFragment cell = doc.GetCellRange(par);
  return {cell.Start, {cell.End.Par, doc.GetParLength(cell.End.Par) - 1}};
}
