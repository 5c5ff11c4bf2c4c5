// Pasting text with its formats: where it comes in, as words or as paragraphs, and what that leaves of its look.
#include <algorithm>
#include <cstdlib>

#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/fields/TypingInFields.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/Deletion.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/PartedPars.h"
#include "editing/text/WholeParagraphs.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Companions.h"
#include "formats/paste/CopiedSections.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/Paster.h"
#include "formats/paste/StylesThatMeet.h"
#include "foundation/core/Errors.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"

namespace {

bool NamesNoObjects(const TTextBlock& block) {
  return NamesNoObjects(block.Tail) && std::ranges::all_of(block.Pars, [](const TTextBlock::TBlockPar& par) {
           return (!par.Format || (*par.Format)[ppList] <= 0) && NamesNoObjects(par.Content);
         });
}

bool EndsWithRow(TDocModel& doc, const TFragment& range) {
  return doc.IsRowEnd(range.End.Offset == 0 && range.End.Par > range.Start.Par ? range.End.Par - 1 : range.End.Par);
}

// But for the mark, and the breaks before it.
bool HasTextBehind(const TPar& par, int32_t offset) {
  int32_t end = par.Length() - 1;
  while (end > offset && (par.GetChar(end - 1) == scPageBreak || par.GetChar(end - 1) == scColumnBreak)) end--;
  return offset < end;
}

// Nobody sees the blank at the end of a sentence that was parted from the next one.
bool IsWritingOn(const TDocFiles& doc) {
  return !doc.CanUndo() || doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Kind == ukTyping;
}

void TakeMark(TDoc& content) {
  TPar& par = *content.Pars[0];
  par.Content.Delete(par.CharToUnit(par.Length() - 1), TContent::TagUnits);
  par.ContentChanged();
}

// In the same story, and in the same cell.
bool HasLineBelow(TDocEditing& doc, int par) {
  return doc.Pars[par]->EndsWithMark(scParEnd) && par < doc.GetAreaEnd(par) &&
         doc.IsInTable(par) == doc.IsInTable(par + 1);
}

bool StandsBelowTable(const TDocModel& doc, const TDocPos& pos) {
  return pos.Offset == 0 && pos.Par > 0 && doc.IsRowEnd(pos.Par - 1) && !doc.IsInTable(pos.Par);
}

// An empty line that stays behind is neither a heading nor an item.
void LeavePlainLine(TDocEditing& doc) {
  const TCaretScope stays(doc);
  if (doc.Caret.Offset == 0 && doc.GetParLength(doc.Caret.Par) == 1) FormatBreakAlone(doc, doc.Caret.Par);
}

// What stood there comes back: it is selected, or was cut a moment ago.
bool ComesBack(const TDocFiles& doc, const TDoc& content, bool hasMark) {
  const bool selected = doc.HasSelection();
  if (!selected && !doc.CanUndo()) return false;
  const TCompoundFragment& was =
      selected ? doc.Selection : doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->SelectionBefore;
  if (was.Count() != 1 || was.IsCaretOnly()) return false;
  const auto& [start, end] = was[0];
  const std::u16string first = content.Pars[0]->GetText();
  if (selected && doc.Pars[start.Par]->GetText().compare(static_cast<size_t>(start.Offset), first.size(), first) != 0)
    return false;
  if (!selected && (start.Par != doc.Caret.Par || std::abs(start.Offset - doc.Caret.Offset) > 1))
    return false;  // a space may have come or gone there
  const int last = content.GetStoryEnd(stMainText);
  const TDocPos sameEnd{start.Par + last, content.GetParLength(last) + (last == 0 ? start.Offset : 0)};
  return end == sameEnd || (hasMark && end == TDocPos{sameEnd.Par + 1, 0});
}

}  // namespace

void TPaster::PasteText() {
  const bool inTable = doc_.IsInTable(GetFirstSelectedPar(doc_));
  comesBack_ = ComesBack(doc_, *content_, Describe(*content_).HasMark);
  replaces_ = doc_.HasSelection();
  if (!comesBack_) {
    LeaveMarkOfOtherWords();
    if (replaces_ && !ReplacesAll(doc_)) DeselectLastMark(doc_);
    if (!replaces_ && !inTable && !AreWords(Describe(*content_), DescribePlace())) PlaceCaretForPars();
  }
  if (!inTable) FitPages();
  const TFragment place = doc_.HasSelection() ? doc_.Selection[0] : TFragment{doc_.Caret, doc_.Caret};
  // Rows at the end of what is pasted join those that follow the selected ones.
  const bool rowsForRows =
      replaces_ && content_->IsRowEnd(content_->GetStoryEnd(stMainText)) && EndsWithRow(doc_, place);
  const bool readAgain = inTable || readFor_ != GetPlaceKind();
  PasteAtCaret(data_, FlagsAtOnePlace(), readAgain ? nullptr : std::move(content_));
  if (const int par = doc_.Caret.Par; rowsForRows && doc_.GetParLength(par) == 1 && !doc_.IsInTable(par))
    doc_.DeleteText({{par, 0}, {par + 1, 0}});
  // Who writes on does so behind what he has pasted, not in the next paragraph.
  if (const TDocPos& caret = doc_.Caret; standsBelow_ && !data_.Select && caret.Offset == 0 && caret.Par > 0 &&
                                         doc_.Pars[caret.Par - 1]->EndsWithMark(scParEnd))
    PlaceCaret({caret.Par - 1, doc_.GetParLength(caret.Par - 1) - 1});
}

void TPaster::FitPages() {
  if (data_.OwnPages) return FaceAlike(doc_, *content_);
  around_ = !foreign_ && BringsSectionEndBack(doc_, *content_)
                ? TakeSectionEndBack(doc_, *content_)
                : KeepPagesApart(doc_, *content_,
                                 {.IsFile = isFile_,
                                  .IsForeign = foreign_ || data_.Prepared != piNone,
                                  .BehindOther = data_.BehindOther,
                                  .Whole = FindWholeSections(*content_, data_.Data)});
  if (around_.EndsAsContent) content_->HoldsLastSection = true;
}

TPlaceForText TPaster::DescribePlace() const {
  const TFragment place = doc_.HasSelection() ? doc_.Selection[0] : TFragment{doc_.Caret, doc_.Caret};
  const bool hasTextBefore = !doc_.Pars[place.Start.Par]->OnlyBreaksBefore(place.Start.Offset);
  const char16_t before = doc_.Pars[place.Start.Par]->GetChar(place.Start.Offset - 1);
  return {.HasTextBefore = hasTextBefore,
          .HasTextBehind = HasTextBehind(*doc_.Pars[place.End.Par], place.End.Offset) &&
                           (place.End.Offset > 0 || place.End.Par == place.Start.Par),
          .IsBehindBlank = hasTextBefore && BlankChars.Contains(before) && IsWritingOn(doc_),
          .WasText = replaces_,
          .WasInSeveral = place.Start.Par < place.End.Par && place.End.Offset > 0};
}

// Words take the place of what is selected. Before paragraphs come, that goes, up to its last mark.
TPaster::TSeat TPaster::TakeSeat(const TComingText& text) {
  standsBelow_ = false;  // as at the place before
  if (comesBack_) return {.AsItWas = true};
  const TPlaceForText place = DescribePlace();
  const bool isWords = AreWords(text, place);
  if (doc_.HasSelection() && (text.HasMark || !isWords)) {  // the one that is there ends them
    TFragment range = doc_.Selection[0];
    if (range.End.Offset == 0 && range.End.Par > range.Start.Par) range.End = doc_.GetParEndPos(range.End.Par - 1);
    range.End.Offset = std::min(range.End.Offset, doc_.GetParLength(range.End.Par) - 1);
    Choose(range);
  }
  if (isWords) return {.IsWords = true};
  std::optional<TWholeLook> lookBehind;  // of the rest of the last paragraph
  if (doc_.HasSelection()) {
    const TFragment range = doc_.Selection[0];
    if (place.WasInSeveral && place.HasTextBehind) lookBehind.emplace(doc_, range.End.Par, range.End.Offset);
    if (!place.HasTextBefore && !place.HasTextBehind) DeletePicturesBeside(doc_, range);
    doc_.DeleteText(range, EditOptions.Flags & eoSmartSpacing ? dfSpacesByWord : dfNone);
    PlaceCaret(doc_.Caret);
  }
  if (text.BeginsWithTable && StandsBelowTable(doc_, doc_.Caret)) {
    BeginLine();
    FormatBreakAlone(doc_, doc_.Caret.Par - 1);
  }
  const TJoinedEnds joined = FindJoinedEnds(text, place);
  const bool endsPar = doc_.Caret.Offset == doc_.GetParLength(doc_.Caret.Par) - 1;
  if (place.HasTextBefore && !joined.Before) {
    if (endsPar && HasLineBelow(doc_, doc_.Caret.Par)) {
      PlaceCaret({doc_.Caret.Par + 1, 0});
      standsBelow_ = true;
      return {};
    }
    BeginLine();
    if (lookBehind) lookBehind->GiveTo(doc_, doc_.Caret.Par);
  }
  // A break behind them stays in a paragraph of its own.
  const bool atEnd = doc_.Caret.Offset == doc_.GetParLength(doc_.Caret.Par) - 1;
  return {.Joined = joined, .TakesMark = joined.Behind || atEnd};
}

// What stands before the caret looks as before.
void TPaster::BeginLine() {
  const int par = doc_.Caret.Par;
  const TParLook look(doc_, par);
  doc_.UpdateInsertFormat(doc_.Caret);
  doc_.InsertText(u"\r", doc_.Caret);
  PlaceCaret(doc_.Caret);
  look.GiveTo(doc_, par);
}

std::optional<TParFormat> TPaster::PasteAtCaret(const TPasteData& data, TInsertFlags flags,
                                                std::unique_ptr<TDoc> content, bool wholePars) {
  replaces_ |= doc_.HasSelection();
  FindPlace();
  doc_.UpdateInsertFormat(doc_.GetSelStartPos());
  if (data.Source == TPasteData::Picture) return PastePicture(flags), std::nullopt;
  if (data.Source == TPasteData::PlainText) return PasteLines(data, flags), std::nullopt;
  if (data.Data.empty()) return std::nullopt;
  const TPlaceKind kind = GetPlaceKind();
  if (repeated_ && repeated_->Place == kind) {
    InsertBlock(repeated_->Block, flags, ground_);
    return std::nullopt;
  }
  if (!content) {
    content = Load(data, false);
    if (content && beginsLine_) content->DeleteText({{0, 0}, {1, 0}});
  }
  if (!content) return std::nullopt;
  return PasteContent(data, flags, *content, wholePars);
}

std::optional<TParFormat> TPaster::PasteContent(const TPasteData& data, TInsertFlags flags, TDoc& content,
                                                bool wholePars) {
  const TComingText text = Describe(content);
  const TReplacedBookmarks bookmarks(doc_);
  TSeat seat = TakeSeat(text);
  if (seat.IsWords && text.HasMark) TakeMark(content);
  const bool isPicture = content.GetParLength(0) == 1 && content.GetShapeAt({0, 0});
  if (isPicture) {
    TCharFormat format = doc_.InsertFormat;
    format[cpCharStyle] = Unset;  // an index in another sheet of styles
    format[cpOffset] = Unset;     // somebody has put it at the height of its words
    content.FormatFont(content.GetParRange(0), format);
  }
  if (isPicture || !(seat.IsWords || seat.AsItWas || seat.Joined.Before || seat.Joined.Behind))
    flags = flags.Without(ifAdjustSpaces);
  const TDocPos start = doc_.GetSelStartPos();
  const int place = start.Par;
  if (!seat.AsItWas && content.IsInTable(0) && StandsBelowTable(doc_, start)) JoinTableAbove(content, place);
  const TParLook there(doc_, place);
  const bool hasRows = content.TableRows.Count() > 0, inTable = doc_.IsInTable(place);
  const TLookOfPlace look = GetLookForPrepared(hasRows || content.Pars.Count() > 1);
  TCompanions companions(doc_, content, isPicture);
  if (data.Prepared == piNone) TakeLooks(doc_, content, isFile_ || doc_.StateFlags[sfClipNotesDoc], data.OneOfSeveral);
  const bool joinsNote = GetPlaceKind().InNote && !seat.AsItWas;
  if (data.Prepared == piBlend || joinsNote) TakeLettersOfPlace(content, look.Chars);
  const TAdoptedPages pages = data.OwnPages ? apAll : around_.EndsAsContent ? apSetup : apNone;
  const TListOrigin origin = seat.AsItWas ? loBack : moved_ ? loMoved : loCopied;
  TAdoption adoption(doc_, content, place, origin, pages, wholePars || !seat.IsWords);
  const bool leavesLine = seat.TakesMark;  // when it can't take it
  if (!seat.IsWords && !seat.AsItWas) seat.TakesMark = FitBlock(adoption.Block, adoption.TailFormat, seat.TakesMark);
  if (repeats_ && text.IsSingle && !text.HasMark && NamesNoObjects(adoption.Block))
    repeated_ = {adoption.Block, GetPlaceKind()};
  InsertBlock(std::move(adoption.Block), flags, FindGround(data), wholePars);
  if (seat.Joined.Before) there.GiveTo(doc_, place);
  if (seat.TakesMark || (seat.AsItWas && start.Par < doc_.Caret.Par))
    FormatLastPar(adoption.TailFormat, adoption.TailMark);
  if ((leavesLine && !seat.TakesMark) || (start.Par < doc_.Caret.Par && IsBreakAlone(*doc_.Pars[doc_.Caret.Par])))
    LeavePlainLine(doc_);
  adoption.Finish(around_.Headers);
  companions.Settle(start);
  if (!seat.IsWords && !seat.AsItWas) bookmarks.TakeIn({start, doc_.Caret});
  for (const int par : {start.Par, doc_.Caret.Par}) {
    if (hasRows && doc_.IsInTable(par)) doc_.FormatTableRows(par, {});  // they may have joined others of another width
  }
  if (hasRows && !inTable) FitTables(doc_, start.Par, doc_.Caret.Par, tableRooms_);
  FitIndents(doc_, start.Par, doc_.Caret.Par, there.Par);
  floating_.insert(floating_.end(), adoption.FloatingShapes.begin(), adoption.FloatingShapes.end());
  if (data.Prepared != piNone) {
    doc_.Selection = doc_.GetPostActions().Selection;  // what follows would bring back the one that was replaced
    const TDocPos& caret = doc_.Caret;
    const TFragment all{start, caret.Offset == 0 && start < caret ? doc_.GetParEndPos(caret.Par - 1) : caret};
    if (data.Prepared != piKeepFormat) BlendIn(all, look.Par, look.Chars);
    doc_.UpdateFieldResults(all, FieldTypes({}).set());
  }
  return adoption.TailFormat;
}

// What prepared text is to look like. Above a heading it isn't one.
TPaster::TLookOfPlace TPaster::GetLookForPrepared(bool hasPars) const {
  const TDocPos place = doc_.GetSelStartPos();
  TLookOfPlace look{doc_.Pars[place.Par]->Format, doc_.InsertFormat};
  const int normal = doc_.Styles.IndexOfId(siNormal);
  if (!hasPars || normal < 0 || !IsHeading(*doc_.Pars[place.Par]) ||
      !doc_.Pars[place.Par]->OnlyBreaksBefore(place.Offset))
    return look;
  doc_.Styles[normal]->ResolveFormat(&look.Chars, &look.Par);
  look.Chars[cpLanguage] = doc_.InsertFormat[cpLanguage];
  look.Par.Set(ppInTable, doc_.IsInTable(place.Par));
  return look;
}

void TPaster::InsertBlock(TTextBlock block, TInsertFlags flags, std::optional<TDocColor> ground, bool keepsColors) {
  if (!keepsColors) KeepReadable(block, ground, doc_, doc_.GetSelStartPos().Par);
  if (doc_.HasSelection())
    doc_.ReplaceWithBlock(doc_.Selection[0], block, flags);
  else
    doc_.InsertBlockAtCaret(std::move(block), flags);
}

// The last paragraph took the mark that was there, and looks like itself all the same.
void TPaster::FormatLastPar(const TParFormat& format, const TCharFormat& ownMark) {
  const int last = doc_.Caret.Par;
  if (HasTextBehind(*doc_.Pars[last], doc_.Caret.Offset)) return;
  const int32_t mark = doc_.GetParLength(last) - 1;
  doc_.SetParFormat(last, format);
  // Its mark looks like its text, if it has any. That of an item, from which the number has its look, is like the one
  // before.
  TPar &par = *doc_.Pars[last], &before = *doc_.Pars[std::max(0, last - 1)];
  const bool goesOn = par.GetList() && before.GetList() == par.GetList();
  const TCharFormat letters = mark > 0 ? par.GetPlainFormat(mark) : ownMark;
  doc_.FormatParText(last, mark, mark + 1, goesOn ? before.GetPlainFormat(before.Length()) : letters);
}

// What the item doesn't say otherwise than the default, it takes from the text round it, and with it any indents. Those
// of lists make room for their numbers. Paragraphs with a style of their own look as that says.
void TPaster::BlendIn(const TFragment& range, const TParFormat& parFormat, const TCharFormat& charFormat) {
  if (!(range.Start < range.End)) return;
  const TCaretScope stays(doc_);
  const auto isStyled = [&](int par) {
    const TStyle* style = doc_.Pars[par]->GetStyle();
    return range.End.Par > range.Start.Par && style && style->Id != siNormal &&
           doc_.Pars[par]->Format[ppStyle] != parFormat[ppStyle];
  };
  if (range.End.Par > range.Start.Par) {
    TParFormat request = doc_.GetCommonParFormat(range);
    for (int i = 0; i < ParPropCount; i++) {
      const auto prop = TParProp(i);
      request.Set(prop, request[prop] == DefaultParFormat()[prop] ? parFormat[prop] : Unset);
    }
    for (const TParProp prop : {ppLineSpacing, ppLineSpacingMultiple}) request.Set(prop, parFormat[prop]);
    for (const TParProp prop : {ppStyle, ppTabs, ppInTable}) request.Set(prop, Unset);
    TParFormat inList = request;
    const bool indented = parFormat[ppFirstIndent] != 0 || parFormat[ppLeftIndent] != 0;
    for (const TParProp prop : {ppFirstIndent, ppLeftIndent}) {
      request.Set(prop, indented ? parFormat[prop] : Unset);
      inList.Set(prop, Unset);
    }
    TParFormat inCell = inList;  // which has its own place
    inCell.Set(ppRightIndent, Unset);
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (isStyled(par)) continue;
      const TStyle* style = doc_.Pars[par]->GetStyle();
      const bool ownIndents = doc_.Pars[par]->GetList() || (style && style->Id != siNormal);
      const bool inNewCell = doc_.IsInTable(par) && !parFormat[ppInTable];
      doc_.FormatParagraphs(doc_.GetParRange(par), inNewCell ? inCell : ownIndents ? inList : request);
    }
  }
  TFragment words = range;  // without the spaces that now part them from others
  const auto isSpace = [&](int par, int32_t offset) { return doc_.Pars[par]->GetChar(offset) == u' '; };
  while (words.Start < words.End && isSpace(words.Start.Par, words.Start.Offset)) words.Start.Offset++;
  while (words.Start < words.End && words.End.Offset > 0 && isSpace(words.End.Par, words.End.Offset - 1))
    words.End.Offset--;
  TCharFormat request = doc_.GetCommonCharFormat(words);
  const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(charFormat[cpFont]));
  const bool takesFont = data_.Prepared != piKeepFont && face && !face->Symbol;
  for (int i = 0; i < CharPropCount; i++) {
    const auto prop = TCharProp(i);
    const bool takes =
        prop == cpFont ? takesFont : prop == cpSize || prop == cpLanguage || request[prop] == DefaultCharFormat()[prop];
    request[prop] = takes && request[prop] != Unset ? charFormat[prop] : Unset;
  }
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
    const int32_t length = doc_.GetParLength(par), end = par == range.End.Par ? range.End.Offset : length;
    const int32_t to = par > range.Start.Par && end > 0 && end == length - 1 ? length : end;  // with a mark of its own
    if (from < to && !isStyled(par)) doc_.FormatFont(MakeParFragment(par, from, to), request);
  }
}
