// New text: typed, inserted as a block, or in the place of other text.
#include <algorithm>
#include <map>

#include "document/model/FieldTypes.h"
#include "document/model/Placeholders.h"
#include "document/model/SymbolText.h"
#include "document/view/CaretFormat.h"
#include "document/view/FoldedSelection.h"
#include "document/view/SelectionQueries.h"
#include "document/view/SymbolsInText.h"
#include "editing/DocEditing.h"
#include "editing/fields/CorrectedResults.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/fields/LinkTexts.h"
#include "editing/fields/Prompts.h"
#include "editing/fields/TypingInFields.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/Lists.h"
#include "editing/formatting/StyleLook.h"
#include "editing/generated/Index.h"
#include "editing/pages/Notes.h"
#include "editing/places/CollapsedText.h"
#include "editing/tables/GoingRows.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/Deletion.h"
#include "editing/text/FontChoice.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/JoinedText.h"
#include "editing/text/MultipleTyping.h"
#include "editing/text/NumberLook.h"
#include "editing/text/PartedPars.h"
#include "editing/text/PictureRoom.h"
#include "editing/text/RaisedText.h"
#include "editing/text/Seams.h"
#include "editing/text/SpaceAtGap.h"
#include "editing/text/TypedHighlight.h"
#include "editing/text/WholeParagraphs.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Accents.h"

void TDocEditing::InsertText(std::u16string_view text, const TDocPos& pos, TInsertFlags flags) {
  InsertText(text, pos, GetFormatThere(*this, pos), flags);
}

void TDocEditing::InsertText(std::u16string_view text, const TDocPos& pos, const TCharFormat& wanted,
                             TInsertFlags flags) {
  const bool inTable = pos.Par < Pars.Count() && IsInTable(pos.Par);
  TCharFormat format = wanted;
  const bool onLetter = !text.empty() && IsAccent(text[0]) && pos.Offset > 0;
  TFontChoice fonts(*this, format[cpFont], onLetter ? GetCharFormatAt(pos)[cpFont] : format[cpFont]);
  TTextBlock block;
  block.Tail.AddWholeFormat(format);

  for (size_t at = 0; at < text.size(); at++) {
    const std::u16string_view rest = text.substr(at);
    const char16_t c = fonts.PlainCode(rest[0]);
    if (c == u'\r' || c == u'\n') {
      if (rest.size() > 1 && rest[1] == (c == u'\r' ? u'\n' : u'\r')) at++;
      block.EndPar();
      block.Tail.AddFirstFormat(format);
    } else if (int code = c == rest[0] || c < 32 ? CharToSpecialCode(c) : 0; code || c < 32) {
      if (inTable && (code == scPageBreak || code == scColumnBreak)) code = scLineBreak;
      if (code) block.Tail.AddTag(tkChar, static_cast<uint32_t>(code));
    } else {
      const bool pair = (c & 0xFC00) == 0xD800 && rest.size() > 1 && (rest[1] & 0xFC00) == 0xDC00;
      const int32_t font = fonts.Choose(pair ? 0x10000u + ((c & 0x3FFu) << 10) + (rest[1] & 0x3FFu) : rest[0]);
      if (font != format[cpFont]) block.Tail.AddTag(cpFont, static_cast<uint32_t>(format[cpFont] = font));
      const char16_t shown = fonts.PlainCode(rest[0]);
      block.Tail.AddText(pair ? rest.substr(0, 2) : std::u16string_view(&shown, 1));
      at += pair;
    }
  }
  if (block.IsEmpty()) {
    GetPostActions().Caret = Caret;
    return;
  }
  const int first = pos.Par;
  InsertBlock(std::move(block), pos, flags);
  if (text.find(u'\f') != text.npos) {
    const TCaretScope kept(*this);
    for (int par = first, last = Caret.Par; par < last; par++) {
      if (GetParLength(par) == 2 && Pars[par]->GetChar(0) == scPageBreak) FormatBreakAlone(*this, par);
    }
  }
  if (format[cpFont] != wanted[cpFont]) ChooseNextFormat(*this, wanted);  // only that character needed another font
}

namespace {

// What has no text of its own belongs to the text in front of it at the end of a paragraph. So does an index entry
// behind its words, where other programs put it.
void KeepEmptyFields(TDocEditing& doc, const TDocPos& pos, TContent& staying, TContent& yielding) {
  const bool atEnd = pos.Offset == doc.GetParLength(pos.Par) - 1;
  std::map<uint32_t, int> marks;
  for (const TContentItem& item : yielding) marks[item.Value]++;
  const auto stays = [&](uint32_t handle) {
    const TField* field = marks[handle] == 2 ? TField::FromHandle(handle) : nullptr;
    return field && (atEnd || (field->IsField(ftXE) && FindIndexedWords(doc, field->Code, pos).End == pos));
  };
  const TContent all = std::exchange(yielding, {});
  for (const TContentItem& item : all) (stays(item.Value) ? staying : yielding).AddTag(item.Kind, item.Value);
}

TCharFormat FormatBehind(const TContent& content, TCharFormat format) {
  for (const TContentItem& item : content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
  }
  return format;
}

bool HoldsBreak(const TContent& content) {
  return std::any_of(content.begin(), content.end(), [](const TContentItem& item) {
    const char16_t code = item.IsText() || item.Length() == 0 ? 0 : item.PlainText();
    return code == scLineBreak || code == scColumnBreak || code == scPageBreak;
  });
}

// The text alone, when the tags in front of it lead from one format to the one that is wanted.
TContent WithoutFormat(const TContent& text, TCharFormat format, const TCharFormat& wanted) {
  int32_t unit = 0;
  for (const TContentItem& item : text) {
    if (!item.IsProp()) break;
    format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    unit = item.EndUnit();
  }
  return format == wanted ? text.Copy(unit, text.UnitCount() - unit) : text;
}

// Behind the last paragraph only whole ones fit.
void AppendPars(TDocEditing& doc, TTextBlock&& block) {
  TParList pars;
  TParFormat format = doc.Pars.Last()->Format;
  for (TTextBlock::TBlockPar& part : block.Pars) {
    TPar* par = pars.Add(std::make_unique<TPar>(doc));
    par->Content = std::move(part.Content);
    format = par->Format = part.Format.value_or(format);
  }
  doc.ReplacePars(doc.Pars.Count(), 0, std::move(pars));
}

// The paragraph at the place is parted: its head goes on with the first one of the block, and the rest stands below.
void PartPar(TDocEditing& doc, TTextBlock&& block, const TDocPos& pos, TContent head, TContent rest) {
  const TPar& par = *doc.Pars[pos.Par];
  TParList pars;
  TParFormat format = par.Format;
  for (TTextBlock::TBlockPar& part : block.Pars) {
    TPar* added = pars.Add(std::make_unique<TPar>(doc));
    if (pars.Count() == 1) {
      head.Add(part.Content);
      added->Content = std::move(head);
    } else {
      added->Content = std::move(part.Content);
    }
    format = added->Format = part.Format.value_or(format);
    if (!part.Format) added->Format.Set(ppCollapsed, 0);
  }
  HideAsBefore(pars);
  if (pos.Offset > 0 && !pars[0]->Has(pfFold)) SetFold(*pars[0], GetFold(par));
  TPar* last = pars.Add(std::make_unique<TPar>(doc));
  last->Content = std::move(rest);
  last->Format = par.Format;
  // What stands under a heading goes on under its text.
  const bool behind = pos.Offset == par.Length() - 1;
  if (behind) last->Format.Set(ppCollapsed, 0);
  const bool isNew = behind && pos.Offset > 0;
  if (!isNew) SetFold(*last, GetFold(par));
  (isNew ? pars[0] : last)->Flags |= par.Flags & pfFolded;
  last->Flags |= par.Flags & pfEndsForOthers;
  if (pos.Offset == 0) last->Flags |= par.Flags & pfCameWithOthers;
  doc.ReplacePars(pos.Par, 1, std::move(pars));
}

bool BringsNoPars(const TTextBlock& block) {
  return std::ranges::none_of(block.Pars, [](const TTextBlock::TBlockPar& part) { return part.Format.has_value(); });
}

// The block's first part joins what stands before the place, its tail what stands behind it. Answers where it ends.
TDocPos InsertAtMarks(TDocEditing& doc, TTextBlock&& block, const TDocPos& pos, TInsertFlags flags) {
  const int lastPar = pos.Par + static_cast<int>(block.Pars.size());
  if (pos.Par >= doc.Pars.Count()) {
    AppendPars(doc, std::move(block));
    return {lastPar, 0};
  }
  TPar& par = *doc.Pars[pos.Par];
  par.Normalize();
  const int32_t from = pos.Offset == 0 ? 0 : par.CharEndUnit(pos.Offset - 1);
  int32_t to = from;
  while (to < par.Content.UnitCount() && par.Content.ItemAt(to).IsField()) to += TContent::TagUnits;
  const TContent marks = par.Content.Copy(from, to - from);
  const bool breaks = !block.Pars.empty(), parts = breaks || HoldsBreak(block.Tail);
  auto [staying, yielding] = flags & (ifInFields | ifReplaces) ? std::pair(marks, TContent())
                                                               : doc.PartMarks(marks, parts || flags & ifBetweenWords);
  // Who begins a new line at a picture that stands alone writes below it. Whole paragraphs come in front of that.
  const bool isBelow = pos.Offset > 0 || (par.Length() == 1 && BringsNoPars(block));
  if ((parts || flags & ifBetweenWords) && isBelow) KeepEmptyFields(doc, pos, staying, yielding);
  const int32_t tailLength = block.Tail.Length();
  const TCharFormat before = par.GetPlainFormat(pos.Offset);
  const TCharFormat running = pos.Offset == 0 ? DefaultCharFormat() : before;
  if (!breaks && marks.IsEmpty()) {
    const TContent text = WithoutFormat(block.Tail, running, before);
    if (text.IsText(0, text.UnitCount())) {  // it goes in as it is, however much stands round it
      TContent content;
      content.Reserve(par.Content.UnitCount() + text.UnitCount());
      content = par.Content;
      content.Insert(pos.Offset == 0 ? par.CharToUnit(0) : from, text);
      doc.SetParContent(pos.Par, std::move(content));
      return {pos.Par, pos.Offset + tailLength};
    }
  }
  TContent head, newPar;
  head.Reserve(breaks ? from : par.Content.UnitCount() + block.Tail.UnitCount());
  head.Add(par.Content, 0, from);
  head.Add(staying);
  TContent& tail = breaks ? newPar : head;
  tail.Add(block.Tail);
  tail.Add(yielding);
  tail.AddFormat(running, FormatBehind(block.Tail, breaks ? DefaultCharFormat() : running));
  tail.Add(par.Content, to, par.Content.UnitCount() - to);

  if (!breaks) {
    doc.SetParContent(pos.Par, std::move(head));
    return {pos.Par, pos.Offset + tailLength};
  }
  PartPar(doc, std::move(block), pos, std::move(head), std::move(newPar));
  return {lastPar, tailLength};
}

// Figures at the end of an entry, which correct the number of its page.
bool IsPageNumber(const TTextBlock& block, const TPar& entry, int32_t offset) {
  const char16_t before = offset > 0 ? entry.GetChar(offset - 1) : u'.';
  if (!block.Pars.empty() || !(IsDigit(before) || BlankOrTabChars.Contains(before))) return false;
  for (const TContentItem& item : block.Tail) {
    if (!item.IsProp() && !(item.IsText() && std::ranges::all_of(item.Text, IsDigit))) return false;
  }
  return true;
}

// What is written at the end of a table of contents or an index stands behind it: its next update would throw the text
// away. So a field that ends behind the paragraph's mark now ends in front of it.
void EndGeneratedText(TDocEditing& doc, const TDocPos& pos) {
  TPar& par = *doc.Pars[pos.Par];
  par.Normalize();
  if (!par.Has(pfFields) || pos.Offset != par.Length() - 1) return;
  const int32_t end = par.CharEndUnit(pos.Offset);
  const TContent marks = par.Content.Copy(end, par.Content.UnitCount() - end);
  const auto leaves = [&](const TContentItem& item) {
    const TField* field = item.Kind == tkFieldEnd ? TField::FromHandle(item.Value) : nullptr;
    return field && (field->IsField(ftToc) || field->IsField(ftIndex)) && doc.GetFieldRange(*field).Start < pos;
  };
  if (std::none_of(marks.begin(), marks.end(), leaves)) return;
  const TDocPos last = pos.Offset > 0 ? pos : doc.GetParEndPos(pos.Par - 1);
  std::vector<std::pair<TContentItem, TDocPos>> places;
  for (const TContentItem& item : marks) {
    if (!item.IsField()) continue;
    const bool beginsHere = doc.GetFieldRange(*TField::FromHandle(item.Value)).Start >= TDocPos{pos.Par, 0};
    places.emplace_back(item, beginsHere ? pos : last);
  }
  doc.SetParContent(pos.Par, par.Content.Copy(0, end));
  for (const auto& [item, place] : places)
    doc.InsertMark(*TField::FromHandle(item.Value), item.Kind == tkFieldEnd, place, TDocEditing::LastMark);
}

// The new text reaches from there to the caret, and the marks round it are in place.
void FinishInsertion(TDocEditing& doc, TDocPos start, TInsertFlags flags) {
  TDocPos end = doc.Caret;
  if (!(flags & ifReplaces)) RemoveInvalidDropCaps(doc, start.Par, end.Par);
  if (flags & ifAdjustSpaces && end.Par < doc.Pars.Count()) {
    const bool inAddress = GoesOnWithAddress(doc, {start, end});
    const auto adjust = [&](const TDocPos& pos, TInsertFlag hadSpace, TInsertFlag touches) {
      const bool behindPars = pos == end && pos.Offset == 0 && start < end;  // what begins there is a line of its own
      if (flags & touches || behindPars) return TDocEditing::TSpacesAdjusted();
      const bool joined = inAddress || IsJoined(doc, pos, flags);
      return joined && !(flags & hadSpace) ? TDocEditing::TSpacesAdjusted() : doc.AdjustSpacesAtSeam(pos);
    };
    const TDocEditing::TSpacesAdjusted atEnd = adjust(end, ifSpaceBehind, ifTouchesBehind);
    end.Offset -= atEnd.RemovedBefore;
    if (start < end) {
      const TDocEditing::TSpacesAdjusted atStart = adjust(start, ifSpaceBefore, ifTouchesBefore);
      if (end.Par == start.Par) end.Offset += atStart.Inserted - atStart.RemovedBefore - atStart.RemovedAfter;
      start.Offset += atStart.Inserted - atStart.RemovedBefore;
      end = std::max(start, end);
    }
    start = std::min(start, end);
    doc.Caret = {end.Par, end.Offset + atEnd.Inserted};
  }
  doc.GetPostActions().Selection = flags & ifSelect ? TCompoundFragment({start, end}) : TCompoundFragment();
  doc.GetPostActions().Caret = doc.Caret;
}

// Only the first of two paragraphs goes on beginning the page, unless their style begins one each time. So does a
// heading before which another is written.
void BeginPageOnce(TDocEditing& doc, int first, int par, bool isPushed = false) {
  TParFormat format = doc.Pars[par]->Format, styled;
  if (format[ppPageBreakBefore] != 1 || doc.Pars[first]->Format[ppPageBreakBefore] != 1) return;
  if (isPushed && format[ppOutlineLevel] < BodyText && doc.GetParLength(par) > 1) return;
  if (const TStyle* style = doc.Pars[par]->GetStyle()) style->ResolveFormat(nullptr, &styled);
  if (styled[ppPageBreakBefore] == 1) return;
  format.Set(ppPageBreakBefore, 0);
  doc.SetParFormat(par, format);
}

}  // namespace

void TDocEditing::InsertBlock(TTextBlock block, const TDocPos& place, TInsertFlags flags) {
  // Nothing stands beside the mark that ends a row.
  TDocPos pos = place.Par < Pars.Count() && IsRowEnd(place.Par) ? TDocPos{place.Par + 1, 0} : place;
  if (pos.Par < Pars.Count()) pos.Offset = std::min(pos.Offset, std::max(0, GetParLength(pos.Par) - 1));
  const TSavedDropCap dropCap = pos.Par < Pars.Count() ? KeepDropCapBehind(*this, pos, block) : TSavedDropCap();
  if (pos.Par < Pars.Count() && !(flags & ifReplaces) && !IsPageNumber(block, *Pars[pos.Par], pos.Offset))
    EndGeneratedText(*this, pos);
  const bool breaks = !block.Pars.empty();
  const bool goesOn = BringsNoPars(block);
  const bool pushes = block.Pars.size() == 1 || pos.Offset == 0;
  const TLinksShowingAddress links(*this, {pos, pos}, !breaks && !(flags & ifReplaces));
  const TCorrectedResults results(*this, {pos, pos}, !(flags & (ifReplaces | ifCorrects)), bool(flags & ifMatch));
  const bool breakAlone = pos.Par < Pars.Count() && IsBreakAlone(*Pars[pos.Par]);
  const TDocPos end = InsertAtMarks(*this, std::move(block), pos, flags);
  const int last = std::min(end.Par, Pars.Count() - 1);
  for (int par = pos.Par; (breaks || breakAlone) && par <= last; par++) SetLevelBesideBreak(*this, par);
  for (int par = last; goesOn && par > pos.Par; par--) BeginPageOnce(*this, pos.Par, par, pushes && par == end.Par);
  int first = pos.Par;  // of the empty lines that are made in front of a heading one by one
  const bool isInFront = goesOn && breaks && GetParLength(pos.Par) == 1 && GetParLength(last) > 1;
  while (isInFront && first > 0 && GetParLength(first - 1) == 1) first--;
  if (first < pos.Par) BeginPageOnce(*this, first, pos.Par);
  Caret = end;
  BeginWithDropCap(*this, last, dropCap);
  FinishInsertion(*this, pos, flags);
  links.FollowText();
  results.Keep();
}

SIZE TDocEditing::GetCaretTextAreaSize() { return GetPictureRoom(*this, GetFirstSelectedPar(*this)); }

void TDocEditing::SkipRowEndAtCaret() {
  if (!IsRowEnd(Caret.Par) || Caret.Par + 1 >= Pars.Count()) return;
  const bool chosen = HasNextFormat(*this);
  const TCharFormat format = GetCaretCharFormat();
  Caret = {GetVMergeOriginPar(Caret.Par + 1), 0};
  if (chosen) ChooseNextFormat(*this, format);
}

namespace {

// Rows stay where something is written over them, and the first cell takes it. A row of one cell is a frame round a
// text: who selects it all means the text.
void GoIntoFirstCell(TDocEditing& doc) {
  const TFragment range = doc.Selection[0];
  const int first = range.Start.Par, last = range.End.Offset == 0 ? range.End.Par - 1 : range.End.Par;
  if (!HoldsCellsAlone(doc, range) || range.Start != doc.GetRowRange(first).Start || !doc.IsRowEnd(last)) return;
  const bool alone = doc.GetCellRange(first).End.Par + 1 == last;
  const TFragment cell = doc.GetCellRange(doc.GetVMergeOriginPar(first));
  doc.Caret = {cell.End.Par, cell.End.Offset - 1};
  doc.Selection = alone ? TCompoundFragment(cell) : TCompoundFragment();
}

}  // namespace

void TDocEditing::PrepareSelectionForTyping() {
  const auto collapse = [&](const TDocPos& pos) {
    Caret = {pos.Par, std::min(pos.Offset, GetParLength(pos.Par) - 1)};  // nothing is typed behind a mark
    Selection.Reset();
  };
  if (Selection.Count() > 1) LeaveWhatTakesNoText(*this);
  if (!HasSelection()) return;
  ExtendOverFollowingCollapsed(Selection);
  while (Selection.Count() > 1 && GoesOnBehindHeading(*this, Selection[Selection.Count() - 2], Selection.Last())) {
    const TFragment rest = Selection.Last();
    Selection.Delete(Selection.Count() - 1);
    DeleteText(rest);
  }
  if (!HasSelection()) return;
  if (Selection.Count() > 1 || RangeHasNoteEndMark(*this, Selection[0])) return collapse(Selection[0].End);
  GoIntoFirstCell(*this);
  if (!HasSelection()) return;
  TFragment& range = Selection[0];
  range = LeaveNoteMark(*this, range);
  if (!CrossesTableRows(*this, range)) return;
  if (range != GetCellRange(range.Start.Par) || IsRowEnd(range.Start.Par)) return collapse(range.End);
  // One whole cell: its text is typed over, its mark stays.
  range.End.Offset--;
  if (IsFragmentEmpty(range)) collapse(range.Start);
}

namespace {

// The blanks that keep an answer's place, where the caret is among them.
TFragment FindBlankAnswer(TDocEditing& doc) {
  constexpr char16_t blank = u'\u2002';
  const TDocPos& caret = doc.Caret;
  TPar& par = *doc.Pars[caret.Par];
  if (par.GetChar(caret.Offset) != blank && (caret.Offset == 0 || par.GetChar(caret.Offset - 1) != blank)) return {};
  for (const TField* field : doc.CollectFieldsInRange({caret, caret})) {
    const TFragment range = doc.GetFieldRange(*field);
    if (!IsAnswer(*field) || range.Start.Par != range.End.Par) continue;
    int32_t offset = range.Start.Offset;
    while (offset < range.End.Offset && par.GetChar(offset) == blank) offset++;
    if (offset == range.End.Offset) return range;
  }
  return {};
}

}  // namespace

namespace {

// The rows of a table that are selected together with the text in front of it go, and that text remains selected.
void DeleteLastRows(TDocEditing& doc) {
  const auto [start, end] = doc.Selection[0];
  const int last = end.Offset == 0 && end.Par > start.Par ? end.Par - 1 : end.Par;
  if (!doc.IsRowEnd(last) || (doc.IsInTable(start.Par) && start != doc.GetRowRange(start.Par).Start)) return;
  const TDocPos table = doc.GetTableRange(last).Start;
  if (table <= start) return;
  doc.DeleteText({table, end});
  doc.Selection = TCompoundFragment({start, doc.GetParEndPos(table.Par - 1)});
}

// As the Tab key selects it: all but the cell's mark, also where that stands alone in the last line.
bool IsWholeCellText(TDocEditing& doc, const TFragment& range) {
  if (!doc.IsInTable(range.Start.Par)) return false;
  const auto [start, end] = doc.GetCellRange(range.Start.Par);
  const TDocPos mark{end.Par, end.Offset - 1};
  return range.Start == start && start < mark &&
         (range.End == mark || (mark.Offset == 0 && range.End == doc.GetParEndPos(mark.Par - 1)));
}

}  // namespace

bool DeselectLastMark(TDocEditing& doc) {
  if (IsAllShownSelected(doc)) doc.ExtendOverFollowingCollapsed(doc.Selection);
  const int ranges = doc.Selection.Count();
  if (GetSelectionAcrossHeadings(doc, 0).End != doc.Selection.Last().End || IsWholeCellText(doc, doc.Selection[0]))
    return false;
  if (ranges == 1) DeleteLastRows(doc);
  const TDocPos& first = doc.Selection[0].Start;  // of its text: a break may stand in front
  if (first.Offset > 0 && !doc.Pars[first.Par]->OnlyBreaksBefore(first.Offset)) return false;
  const TDocPos start = doc.Selection.Last().Start;
  TDocPos& end = doc.Selection.Last().End;
  const int last = end.Offset == 0 && end.Par > start.Par ? end.Par - 1 : end.Par;
  const TDocPos mark{last, doc.GetParLength(last) - 1};
  const bool endsSection = doc.Pars[last]->EndsWithMark(scSectionBreak) && start < mark;  // alone, it is what goes
  if (end <= mark || (!doc.Pars[last]->EndsWithMark(scParEnd) && !endsSection)) return false;
  end = mark;
  if (start != mark) return true;
  if (ranges > 1) {
    doc.Selection.Delete(ranges - 1);
  } else {
    doc.Selection.Reset();
    doc.Caret = mark;
  }
  return true;
}

namespace {

bool FollowsTextInPar(const TDocModel& doc, const TFragment& range) {
  const int par = range.Start.Par;
  return range.Start.Offset > 0 && range.End.Par == par && range.End.Offset < doc.GetParLength(par);
}

// Other programs give items a style with indents. The text behind the list has none of what that says.
void DropItemStyle(TDocEditing& doc, const TCompoundFragment& pars) {
  const TParFormat& now = doc.Pars[pars[0].Start.Par]->Format;
  const TStyle* items = doc.Pars[pars[0].Start.Par]->GetStyle();
  const int normal = doc.Styles.IndexOfId(siNormal);
  if (!items || items->StoredName != u"List Paragraph" || normal < 0) return;
  TParFormat before = DefaultParFormat(), request = DefaultParFormat();
  items->ResolveFormat(nullptr, &before);
  doc.Styles[normal]->ResolveFormat(nullptr, &request);
  for (int prop = 0; prop < ParPropCount; prop++) {
    if (now[TParProp(prop)] != before[TParProp(prop)]) request.Set(TParProp(prop), Unset);  // it was given by hand
  }
  request.Set(ppStyle, normal);
  doc.FormatParagraphs(pars, request);
}

// The new paragraph takes the style that follows its own; after an empty list item there is no list any more.
void FollowParagraph(TDocEditing& doc) {
  const TDocPos caret = doc.Caret;
  const TStyle* style = doc.Pars[caret.Par]->GetStyle();
  TakeNextStyle(doc, caret.Par);
  // Behind a line that is a heading by hand stands its text.
  const TStyle* next = doc.Pars[caret.Par]->GetStyle();
  const int32_t level = next ? GetOutlineLevel(*next) : BodyText;
  if (doc.Pars[caret.Par]->Format[ppOutlineLevel] != level)
    doc.FormatParagraphs(doc.GetParRange(caret.Par), {{ppOutlineLevel, level}});
  if (doc.GetParLength(caret.Par - 1) == 1 && doc.Pars[caret.Par - 1]->GetList()) {
    const TCompoundFragment both(TFragment{{caret.Par - 1, 0}, doc.GetParEndPos(caret.Par)});
    const int normal = doc.Styles.IndexOfId(siNormal);
    const bool ofStyle = style && style->HasList() && doc.Pars[caret.Par]->GetStyle() == style;
    if (ofStyle && normal >= 0 && !doc.Styles[normal]->HasList()) {
      doc.ApplyStyle(both, normal);
    } else {
      RemoveListFormat(doc, both);
      DropItemStyle(doc, both);
    }
  }
  doc.Caret = doc.GetPostActions().Caret = caret;
  doc.Selection.Reset();
  doc.GetPostActions().Selection.Reset();
}

}  // namespace

namespace {

// Where the caret is, something may be that makes way for text.
void GoToPlaceOfText(TDocEditing& doc, std::u16string_view text) {
  constexpr std::u16string_view endings = u",;.:!?)]»";  // go on with the line before
  if (!text.empty() && text[0] > u' ' && !BlankChars.Contains(text[0]) && endings.find(text[0]) == endings.npos)
    BringLastParBack(doc);
  if (text != u"\r") BringItemBack(doc);
  doc.SkipRowEndAtCaret();
  if (const TDocPos behind = SkipHiddenText(doc, doc.Caret); text.starts_with(u'\r') && behind != doc.Caret) {
    doc.Caret = behind;
    TCharFormat format = doc.GetCaretCharFormat();  // as that text, not like the heading
    format[cpVertPos] = vpBaseline;                 // but an exponent ends with its word
    SetCaretCharFormat(doc, format);
  }
}

// A section break alone stands at the end of the line before: the new paragraph needs a mark of its own to be seen.
void PartFromBreakAlone(TDocEditing& doc, const TCharFormat& typed, TInsertFlags flags) {
  const bool isAlone = doc.GetParLength(doc.Caret.Par) == 1 && doc.Pars[doc.Caret.Par]->EndsWithMark(scSectionBreak);
  if (!isAlone || doc.IsDraft() || doc.GetParLength(doc.Caret.Par - 1) == 1) return;
  const TDocPos place = doc.Caret;
  doc.InsertText(u"\r", place, typed, flags);
  FormatBreakAlone(doc, place.Par + 1);  // the new paragraph may leave its list
  doc.Caret = doc.GetPostActions().Caret = place;
}

// The new paragraph has no text yet that could show how the user was writing.
void BeginPar(TDocEditing& doc, std::u16string_view text, TInsertFlags flags, const TCharFormat& typed) {
  const bool inNextColumn = text == u"\r\x0F";
  if (!text.ends_with(u'\r') && !inNextColumn) return;
  const bool atEnd = doc.Caret.Offset == doc.GetParLength(doc.Caret.Par) - 1;
  const bool follows = text.size() == 1 && atEnd;
  if (follows) PartFromBreakAlone(doc, typed, flags);
  // Who comes back to it later goes on in the same way. The mark of an item is the look of its number.
  if (follows && doc.GetParLength(doc.Caret.Par) == 1 && !doc.Pars[doc.Caret.Par]->GetList())
    doc.FormatParText(doc.Caret.Par, 0, 1, typed);
  ChooseNextFormat(doc, typed);
  if (follows || (atEnd && (inNextColumn || text == u"\r\f\r"))) FollowParagraph(doc);  // also on the next page
}

}  // namespace

void TDocEditing::TypeText(std::u16string_view text, TInsertFlags flags) {
  if (!text.ends_with(u'\r') && !text.ends_with(u'\n')) DeselectLastMark(*this);
  PrepareSelectionForTyping();
  if (text != u"\r") SelectPrompt(*this);
  if (text == u"\r" && HasSelection() && FollowsTextInPar(*this, Selection[0])) {
    const TFragment range = Selection[0];
    Selection.Reset();
    DeleteText(range);  // the paragraph ends here as it does without a selection
  }
  if (HasSelection()) {
    ReplaceText(Selection[0], text, flags);
    return RememberHighlight(*this);
  }
  GoToPlaceOfText(*this, text);
  if (const TFragment blanks = FindBlankAnswer(*this); !IsFragmentEmpty(blanks))
    return ReplaceText(blanks, text, flags | ifCorrects);
  TypeAtCaret(text, flags);
}

void TDocEditing::TypeAtCaret(std::u16string_view text, TInsertFlags flags) {
  const bool chosen = HasNextFormat(*this);
  TCharFormat typed = GetTypedFormat(*this);
  if (!chosen && GetParLength(Caret.Par) > 1)
    LeaveSymbols(typed, *Pars[Caret.Par], std::max(0, Caret.Offset - 1), false);
  if (!chosen && TypingTool.Kind == ttNone) TakeLookOfSpaceBefore(*this, typed);
  LeaveRaisedWord(*this, text, typed);
  const bool highlights = text != u"\r" && GoOnWithHighlight(*this, typed);
  TCharFormat format = typed;
  if (text.find_first_of(u"\r\f") != text.npos) MoveMarksWithPushedText(*this);
  const bool pair = text.size() == 2 && (text[0] & 0xFC00) == 0xD800;
  const bool isSign = pair || (text.size() == 1 && (text[0] == u'\t' || text[0] >= 32));
  const bool overtypes =
      isSign && flags & ifOvertype && Window && Window->IsOvertyping() && Caret.Offset < GetParLength(Caret.Par) - 1;
  const TFieldsToTypeIn fields(*this, text, overtypes);
  if (fields.LetterOfLink && !chosen) {
    const TCharFormat look = Pars[Caret.Par]->GetPlainFormat(*fields.LetterOfLink);
    for (const TCharProp prop : {cpUnderline, cpColor}) format[prop] = look[prop];
  }
  const TLinksShowingAddress links(*this, {Caret, Caret}, fields.Any());
  TSpaceAtGap gap(*this, text);
  TNumberLook number(*this);
  const bool parts = text == u"\r" && Caret.Offset < GetParLength(Caret.Par) - 1;
  const std::optional<TWholeLook> parted = parts ? FindParBehindMark(*this) : std::nullopt;
  const TDocPos from = Caret;
  InsertText(text, Caret, format, flags | (fields.Beginning ? ifInFields : ifNone));
  if (parted) parted->GiveTo(*this, Caret.Par);
  if (fields.TakeIn({from, Caret}) && IsRecording()) openSteps_.back()->Flags |= ofInField;
  gap.TextIsTyped(format);
  number.TextIsTyped(text);
  links.FollowText();
  if (highlights) RememberHighlight(*this);

  if (overtypes) {
    const int32_t length = (Pars[Caret.Par]->GetChar(Caret.Offset) & 0xFC00) == 0xD800 ? 2 : 1;
    DeleteText(MakeParFragment(Caret.Par, Caret.Offset, Caret.Offset + length),
               flags & ifAdjustSpaces ? dfAdjustSpaces : dfNone);
  }
  const bool ownFont = IsSymbolFormat(typed) || (!text.empty() && IsRareSign(text.back()));
  if (chosen && (ownFont || typed[cpVertPos] != vpBaseline))
    ChooseNextFormat(*this, typed);  // for as long as the user types on
  BeginPar(*this, text, flags, typed);
}

static bool HoldsLink(const TContent& content) {
  return std::any_of(content.begin(), content.end(), [](const TContentItem& item) {
    const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    return field && field->IsField(ftHyperlink);
  });
}

void TDocEditing::InsertBlockAtCaret(TTextBlock block, TInsertFlags flags) {
  PrepareSelectionForTyping();
  if (HasSelection()) return ReplaceWithBlock(Selection[0], block, flags);
  BringItemBack(*this);
  SkipRowEndAtCaret();
  if (!block.Pars.empty()) {
    const std::optional<TWholeLook> following = FindLookOfJoinedPar(*this);
    InsertBlock(std::move(block), Caret, flags);
    if (following) following->GiveTo(*this, Caret.Par);
    return;
  }
  // What was cut from the end of a link or bookmark comes back into it, like words that are typed there.
  TFieldsToTypeIn fields(*this, u"", false);
  if (HoldsLink(block.Tail) && fields.LetterOfLink) {
    std::erase_if(fields.Ending, [](const TField* field) { return field->IsField(ftHyperlink); });
    fields.Beginning = false;
  }
  const TDocPos from = Caret;
  InsertBlock(std::move(block), Caret, flags | (fields.Beginning ? ifInFields : ifNone));
  if (fields.TakeIn({from, Caret}) && IsRecording()) openSteps_.back()->Flags |= ofInField;
}

namespace {

// The new text looks like the beginning of the old one; where that is but a mark, like what stands in front of it.
// Links that go with the old text leave theirs behind.
TCharFormat FindLookOfNewText(TDocEditing& doc, const TFragment& range, TInsertFlags flags) {
  const bool fromMark = range.Start.Offset > 0 && range.Start.Offset == doc.GetParLength(range.Start.Par) - 1;
  const TDocPos look{range.Start.Par, range.Start.Offset + !fromMark};
  TCharFormat format = doc.Pars[look.Par]->GetPlainFormat(look.Offset);
  for (TField* link : doc.CollectFields(range, fkField, ftHyperlink)) {
    if (flags & (ifCorrects | ifMatch) || !doc.FieldObjects.Contains(link) || doc.GetFieldRange(*link) != range)
      continue;
    RemoveHyperlink(doc, *link);
    format = doc.Pars[look.Par]->GetPlainFormat(look.Offset);
  }
  // A word is not raised because it takes the place of a fraction.
  if (doc.GetCommonCharFormat(range)[cpVertPos] == Unset) format[cpVertPos] = vpBaseline;
  if (const TField* field = doc.FindFieldAt(range.Start); field && field->IsNotePart()) format[cpVertPos] = 0;
  if (TypingTool.Kind != ttNone) format = GetFormatThere(doc, range.Start);
  doc.AdaptTypedLanguage(format);
  LeavePlaceholder(format, *doc.Pars[look.Par]);
  const bool alone = range == MakeCharFragment(range.Start.Par, range.Start.Offset);
  LeaveSymbols(format, *doc.Pars[look.Par], range.Start.Offset, alone);
  return format;
}

// The text is deleted and something inserted in its place; marks that outlive the deletion are put back round it.
void ReplaceRange(TDocEditing& doc, TFragment range, TInsertFlags flags,
                  const std::function<void(const TDocPos&, const TCharFormat&, TInsertFlags)>& insert) {
  // A paragraph that takes the place of several, with nothing else in it, looks like the first one, as its text does.
  std::optional<TParLook> first;
  if (range.Start.Offset == 0 && range.Start.Par < range.End.Par && !(flags & ifMatch))
    first.emplace(doc, range.Start.Par);
  range.End = std::min(range.End, doc.GetParEndPos(doc.GetAreaEnd(range.Start.Par)));
  if (const TFragment rows = CutOffRows(doc, range); !IsFragmentEmpty(rows)) doc.DeleteText(rows, dfNone);
  const TDocPos start = range.Start;
  if (!FitRangeToDelete(doc, range, dfNone)) {
    const bool atCaret = start == doc.Caret && !doc.HasSelection();
    const TCharFormat format = atCaret ? GetTypedFormat(doc) : GetFormatThere(doc, start);
    doc.Caret = start;
    return insert(start, format, flags);
  }
  LeaveMergedCells(doc, range);
  const bool endsAboveRows = EndsAboveRows(doc, range);
  const bool cutsTableBelow = endsAboveRows && doc.GetTable(range.End.Par).First < range.End.Par;
  // The new text needs a paragraph to stand in: that of the next table is none.
  if (endsAboveRows) InsertEmptyPar(doc, range.End.Par, doc.GetStory(range.End.Par));

  const TSavedDropCap dropCap = SaveDropCapForEdit(doc, range.Start);

  const TCharFormat format = FindLookOfNewText(doc, range, flags);
  const TLinksShowingAddress links(doc, range);
  const TCorrectedResults results(doc, range, !(flags & ifCorrects), bool(flags & ifMatch));
  const bool tables = !doc.InSameCell(range.Start.Par, range.End.Par) && doc.IsInTable(range.Start.Par);
  const TDeleteFlags how =
      dfReplaces | (flags & (ifCorrects | ifMatch) ? dfCorrects : dfNone) | (flags & ifMatch ? dfMatch : dfNone);
  doc.DetachMarksBeforeDelete(range, how);
  flags |= FindSpacesAtEnds(doc, range) | FindTouchedEnds(doc, range);
  range.Start.Par += RemoveRange(doc, range, dfReplaces);
  insert(range.Start, format, ifReplaces);
  const bool isAlone = doc.Caret.Par == range.Start.Par && doc.Caret.Offset == doc.GetParLength(doc.Caret.Par) - 1;
  if (first && isAlone && range.Start < doc.Caret) first->GiveTo(doc, range.Start.Par);
  doc.ReattachMarks(range.Start, doc.Caret, how);
  if (cutsTableBelow) doc.NormalizeTable(doc.Caret.Par + 1);
  if (tables) {  // where whole rows went, it is what is left above the text
    const int par = doc.IsInTable(range.Start.Par) ? range.Start.Par : range.Start.Par - 1, count = doc.Pars.Count();
    doc.NormalizeTable(par);
    if (par < range.Start.Par) range.Start.Par += doc.Pars.Count() - count;
  }
  RestoreDropCapAfterEdit(doc, dropCap);
  FinishInsertion(doc, range.Start, flags);
  for (int par = range.Start.Par; par <= std::min(doc.Caret.Par, doc.Pars.Count() - 1); par++)
    SetLevelBesideBreak(doc, par);
  links.FollowText();
  results.Keep();
  doc.DeleteOrphanedNotes();
}

// The paragraph whose rest will follow what takes the place of the range.
int FindFollowingPar(TDocEditing& doc, TFragment range) {
  range = WithoutSectionEnd(doc, range, TRangeUse::Deleted);
  const int last = range.End.Par;
  const bool passesMark = range.End >= doc.GetParEndPos(last) && last < doc.GetAreaEnd(last);
  return last + (passesMark && doc.IsInTable(last) == doc.IsInTable(last + 1));
}

// Words in the place of the end of a paragraph join the rest of another to it.
void JoinFollowingPar(TDocEditing& doc, const TFragment& range, int last) {
  const TPar& first = *doc.Pars[range.Start.Par];
  const bool joins = !doc.IsInTable(last) || doc.InSameCell(range.Start.Par, last);
  const bool hasTextBefore = !first.OnlyBreaksBefore(range.Start.Offset);
  if (range.Start.Par != last && !LooksAsBehind(mkText, hasTextBefore, KindOf(*doc.Pars[last])) && joins)
    LetTextFollow(doc, last, first.Format[ppStyle]);
}

}  // namespace

void TDocEditing::ReplaceText(TFragment range, std::u16string_view text, TInsertFlags flags) {
  std::vector<TParLook> looks;
  const int last = FindFollowingPar(*this, range);
  if (range.Start.Par != last && text.find(u'\r') != text.npos) {
    for (int par = range.Start.Par; par <= last; par++) looks.emplace_back(*this, par);
  }
  if (looks.empty()) JoinFollowingPar(*this, range, last);
  // Behind the last mark of both stands a paragraph that stays, and keeps its look.
  const bool ends = (last > range.End.Par || range.End.Offset == 0) && (text.ends_with(u'\r') || text.ends_with(u'\n'));
  ReplaceRange(*this, range, flags, [&](const TDocPos& pos, const TCharFormat& format, TInsertFlags how) {
    InsertText(text, pos, format, how);
    if (looks.empty()) return;
    const int lines = Caret.Par - pos.Par + !ends, old = static_cast<int>(looks.size()) - ends;
    for (int par = pos.Par; par <= Caret.Par; par++) {
      if (par < Caret.Par && IsPageBreak(*Pars[par])) continue;
      const TParLook& look = looks[static_cast<size_t>(FindReplacedLine(par - pos.Par, lines, old))];
      // The text of the first one already looks like its old beginning.
      const int32_t end = par == Caret.Par ? Caret.Offset : GetParLength(par) - 1;
      if (flags & ifMatch && par > pos.Par && end > 0) FormatParText(par, 0, end, look.Mark);
      look.GiveTo(*this, par);
    }
  });
}

void TDocEditing::ReplaceWithBlock(TFragment range, const TTextBlock& block, TInsertFlags flags) {
  // Whole paragraphs that come in the place of others bring their own pictures.
  const bool whole = range.Start.Offset == 0 && range.End >= GetParEndPos(range.Start.Par);
  if (whole && !block.Pars.empty()) DeletePicturesBeside(*this, {range.Start, GetParEndPos(range.Start.Par)});
  const int last = FindFollowingPar(*this, range);
  std::optional<TParLook> look;  // of what follows the paragraphs that come
  if (range.Start.Par != last && !block.Pars.empty()) look.emplace(*this, last);
  if (block.Pars.empty()) JoinFollowingPar(*this, range, last);
  ReplaceRange(*this, range, flags, [&](const TDocPos& pos, const TCharFormat&, TInsertFlags how) {
    InsertBlock(block, pos, how);
    if (look) look->GiveTo(*this, Caret.Par);
  });
}
