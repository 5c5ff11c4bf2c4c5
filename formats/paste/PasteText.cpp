// Pasting text with its formats: where it comes in, as words or as paragraphs, and what that leaves of its look.
#include <algorithm>
#include <cstdlib>

#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/fields/TypingInFields.h"
#include "editing/fields/WaitingReferences.h"
#include "editing/formatting/ListItems.h"
#include "editing/places/ChapterPages.h"
#include "editing/places/MovedChapters.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/Deletion.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/LeftLine.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/NumberLook.h"
#include "editing/text/PartedPars.h"
#include "editing/text/PictureRoom.h"
#include "editing/text/WholeParagraphs.h"
#include "editing/undo/ParMarks.h"
#include "editing/undo/UndoKinds.h"
#include "formats/files/CopiedLists.h"
#include "formats/native/rtf/CopyLabel.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/CellEdges.h"
#include "formats/paste/ComingNotes.h"
#include "formats/paste/Companions.h"
#include "formats/paste/CopiedSections.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/LinesAroundPlace.h"
#include "formats/paste/PasteLines.h"
#include "formats/paste/PastePlace.h"
#include "formats/paste/PastedRows.h"
#include "formats/paste/Paster.h"
#include "formats/paste/SectionEnds.h"
#include "formats/paste/StylesThatMeet.h"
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

// A mark stays above rows and at the end of the text when a range goes.
bool LeavesLastMark(TDocFiles& doc, const TFragment& range) {
  const int last = range.End.Par - (range.End.Offset == 0);
  return last >= range.Start.Par && range.End >= doc.GetParEndPos(last) &&
         (last == doc.GetAreaEnd(last) || doc.IsInTable(last + 1));
}

// Files may end without one.
void TakeMark(TDoc& content) {
  TPar& par = *content.Pars[0];
  if (!par.EndsWithMark(scParEnd)) return;
  par.Content.Delete(par.CharToUnit(par.Length() - 1), TContent::TagUnits);
  par.ContentChanged();
}

// In the same story, and in the same cell.
bool HasLineBelow(TDocEditing& doc, int par) {
  return doc.Pars[par]->EndsWithMark(scParEnd) && par < doc.GetAreaEnd(par) &&
         doc.IsInTable(par) == doc.IsInTable(par + 1);
}

bool IsEmptyLine(const TDocModel& doc, int par) {
  return doc.GetParLength(par) == 1 && doc.Pars[par]->EndsWithMark(scParEnd) && !doc.IsInTable(par);
}

bool StandsBelowTable(const TDocModel& doc, const TDocPos& pos) {
  return pos.Offset == 0 && pos.Par > 0 && doc.IsRowEnd(pos.Par - 1) && !doc.IsInTable(pos.Par);
}

// An empty line that stays behind, or one with a break, is neither a heading nor an item.
void LeavePlainLine(TDocEditing& doc) {
  const TCaretScope stays(doc);
  const int par = doc.Caret.Par;
  if (doc.Caret.Offset == 0 && (doc.GetParLength(par) == 1 || IsBreakAlone(*doc.Pars[par]))) FormatBreakAlone(doc, par);
}

// Whether the text up to there ends with a section's break. Behind that may be an empty paragraph without a mark.
bool EndsSection(const TDocModel& doc, const TDocPos& end) {
  const int last = end.Par - (end.Offset == 0 && end.Par > 0);
  return end >= doc.GetParEndPos(last) && doc.Pars[last]->GetSectionBreak();
}

// Steps of two lists may say the same.
bool IsOfSameList(const TDocFiles& doc, const TPar& par, const TPar& copied) {
  return par.GetList() == (copied.GetList() ? FindList(doc, static_cast<uint32_t>(copied.GetList()->Id)) : nullptr);
}

// What stood there comes back: it is selected, or was cut a moment ago. It brings its own last mark.
bool ComesBack(const TDocFiles& doc, const TDoc& content, bool hasMark, bool isDropped) {
  const bool selected = doc.HasSelection();
  const auto wasCut = [&] {
    return !isDropped && doc.CanUndo() && doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Kind == ukDelete;
  };
  if (!selected && !wasCut()) return false;
  const TCompoundFragment& was =
      selected ? doc.Selection : doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->SelectionBefore;
  if (was.Count() != 1 || was.IsCaretOnly()) return false;
  const auto& [start, end] = was[0];
  const std::u16string first = content.Pars[0]->GetText();
  if (selected && doc.Pars[start.Par]->GetText().compare(static_cast<size_t>(start.Offset), first.size(), first) != 0)
    return false;
  if (!selected && (start.Par != doc.Caret.Par || std::abs(start.Offset - doc.Caret.Offset) > 1))
    return false;  // a space may have come or gone there
  const bool wasLeft = !selected && HasLeftLine(*doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]);
  if (wasLeft && GetTextEnd(*doc.Pars[start.Par]) > 0) return false;  // the line that was left has gone
  const int last = content.GetStoryEnd(stMainText);
  if (selected && EndsSection(doc, end) != EndsSection(content, {last, content.GetParLength(last)})) return false;
  for (int par = 0; selected && par <= last && start.Par + par < doc.Pars.Count(); par++) {
    if (!IsOfSameList(doc, *doc.Pars[start.Par + par], *content.Pars[par])) return false;
  }
  const TDocPos sameEnd{start.Par + last, content.GetParLength(last) + (last == 0 ? start.Offset : 0)};
  return end == sameEnd || (hasMark && end == TDocPos{sameEnd.Par + 1, 0});
}

struct TItemLevels {
  int First = 0, Outermost = 0, Innermost = 0;
};

// Of an item and those behind it that are of its list.
TItemLevels LevelsOf(const TDocModel& doc, int first, const TDocPos& end) {
  const int level = LevelOf(*doc.Pars[first]);
  TItemLevels levels{level, level, level};
  for (int par = first; par <= end.Par && end >= TDocPos{par, doc.GetParLength(par) - 1}; par++) {
    const TPar& other = *doc.Pars[par];
    if (KindOf(other) != mkItem || other.GetList() != doc.Pars[first]->GetList()) continue;
    levels.Outermost = std::min(levels.Outermost, LevelOf(other));
    levels.Innermost = std::max(levels.Innermost, LevelOf(other));
  }
  return levels;
}

int SkipText(const TDocModel& doc, int par, int last) {
  while (par < last && KindOf(*doc.Pars[par]) == mkText) par++;
  return par;
}

bool IsOfOneKind(const TPar& place, const TPar& item) {
  if (!item.GetList()) return false;
  const TListLevel &there = place.GetList()->Level(LevelOf(place)), &own = item.GetList()->Level(LevelOf(item));
  return there.NumberStyle == own.NumberStyle &&
         (!HasWords(there) || !HasWords(own) ||
          LookAlike(*place.GetList(), LevelOf(place), *item.GetList(), LevelOf(item)));
}

// Where the first item that comes takes the place of the first selected one, in front of any heading, if all of its
// text is selected, or of an empty one that somebody has begun for it; letters are no such numbers, nor is an exercise
// a figure. Unless both stand on the same level, the outermost items take the place of the outermost ones; but a step
// with parts is no part of another.
TPlaceInList FindSelectedItem(const TDocFiles& doc, const TDoc& content) {
  if (!doc.HasSelection() && doc.GetParLength(doc.Caret.Par) > 1) return {};
  const auto& [start, end] = doc.HasSelection() ? doc.Selection[0] : TFragment{doc.Caret, doc.Caret};
  const int index = SkipText(doc, start.Par, end.Par);
  const TPar& par = *doc.Pars[index];
  const bool isWhole =
      (index > start.Par || par.OnlyBreaksBefore(start.Offset)) && end >= TDocPos{index, par.Length() - 1};
  if (!isWhole || KindOf(par) != mkItem) return {};
  const int last = content.GetStoryEnd(stMainText), first = SkipText(content, 0, last);
  if (!doc.HasSelection() && (first > 0 || !IsOfOneKind(par, *content.Pars[first]))) return {};
  const TItemLevels old = LevelsOf(doc, index, end), now = LevelsOf(content, first, {last, content.GetParLength(last)});
  if (now.First == old.First) return {par.GetList(), old.First};
  if (now.Outermost < std::min(old.Outermost, now.Innermost)) return {};
  return {par.GetList(), old.Outermost + now.First - now.Outermost};
}

struct TSeat {  // how text comes to stand at its place
  bool AsItWas = false, IsWords = false;
  TJoinedEnds Joined{};
  bool TakesMark = false;    // the last paragraph ends with the one that is there
  bool StandsBelow = false;  // the paragraph at whose end the caret was
};

// What stands before the caret looks as before.
void BeginLine(TDocFiles& doc) {
  const int par = doc.Caret.Par;
  const TParLook look(doc, par);
  doc.InsertText(u"\r", doc.Caret);
  PlaceCaret(doc, doc.Caret);
  look.GiveTo(doc, par);
}

// A line that holds but a picture beside it is none that others may take.
bool HoldsPicture(const TPar& line) { return line.Length() == 1 && line.Has(pfAnchoredShapes); }

// Paragraphs come in front of such a line, which may have a caption below it. But who goes on behind a letterhead, or
// at the end of the text, writes below.
bool IsBelowPicture(TDocEditing& doc, int par) {
  const bool isFirst = par == 0 || doc.GetAreaEnd(par - 1) < par;
  return HoldsPicture(*doc.Pars[par]) && (isFirst || !HasLineBelow(doc, par));
}

// Words take the place of what is selected. Before paragraphs come, that goes, up to its last mark.
TSeat TakeSeat(TDocFiles& doc, const TComingText& text, bool beginsWithRow, const TDelivery& delivery) {
  TPlaceForText place = DescribePlace(doc, delivery.Replaces);
  const bool isWords = AreWords(text, place);
  TFragment chosen = doc.Selection[0];
  if (delivery.TakesMark) chosen.End = doc.GetParEndPos(chosen.End.Par);
  bool replacesMark = delivery.TakesMark;
  if (doc.HasSelection() && !delivery.TakesMark && (text.HasMark || !isWords)) {  // the one that is there ends them
    TFragment range = doc.Selection[0];
    if (range.End.Offset == 0 && range.End.Par > range.Start.Par) range.End = doc.GetParEndPos(range.End.Par - 1);
    range.End.Offset = std::min(range.End.Offset, doc.GetParLength(range.End.Par) - 1);
    replacesMark = range.End < doc.Selection[0].End;
    Choose(doc, range);
  }
  if (isWords) return {.IsWords = true};
  std::optional<TWholeLook> lookBehind;  // of the rest of the last paragraph
  if (doc.HasSelection()) {
    const TFragment range = doc.Selection[0];
    if (place.WasInSeveral && place.HasTextBehind) lookBehind.emplace(doc, range.End.Par, range.End.Offset);
    if (HoldsWholePar(doc, chosen, range.End.Par)) DeletePicturesBeside(doc, doc.GetParRange(range.End.Par));
    doc.DeleteText(range, EditOptions.Flags & eoSmartSpacing ? dfSpacesByWord : dfNone);
    PlaceCaret(doc, doc.Caret);
  }
  if (text.IsMark && replacesMark) return {.IsWords = true};  // one for another: the one that is there stays
  const bool isBehindBreak = !place.HasTextBefore && doc.Caret.Offset > 0 && !doc.IsInTable(doc.Caret.Par);
  if ((beginsWithRow && isBehindBreak) || (text.BeginsWithTable && StandsBelowTable(doc, doc.Caret))) {
    BeginLine(doc);
    FormatBreakAlone(doc, doc.Caret.Par - 1);
  }
  place.HasTextBefore |= !delivery.IsMoved && IsBelowPicture(doc, doc.Caret.Par);
  const TJoinedEnds joined = FindJoinedEnds(text, place);
  const bool endsPar = doc.Caret.Offset == doc.GetParLength(doc.Caret.Par) - 1;
  if (place.HasTextBefore && !joined.Before) {
    if (endsPar && HasLineBelow(doc, doc.Caret.Par)) {
      PlaceCaret(doc, {doc.Caret.Par + 1, 0});
      return {.StandsBelow = true};
    }
    BeginLine(doc);
    if (lookBehind) lookBehind->GiveTo(doc, doc.Caret.Par);
  }
  // A break behind them stays in a paragraph of its own. An empty line has its mark, and gets one more.
  // So has the last line of a text when what comes ends with an empty one.
  const bool hasMark = text.IsMark || (text.EndsWithEmptyLine && !HasLineBelow(doc, doc.Caret.Par)) ||
                       HoldsPicture(*doc.Pars[doc.Caret.Par]);
  const bool atEnd = doc.Caret.Offset == doc.GetParLength(doc.Caret.Par) - 1 && (!hasMark || place.HasTextBefore);
  return {.Joined = joined, .TakesMark = joined.Behind || atEnd};
}

struct TLookOfPlace {
  TParFormat Par;
  TCharFormat Chars;
};

// What prepared text is to look like. Above a heading it isn't one.
TLookOfPlace GetLookForPrepared(TDocFiles& doc, const TCharFormat& typed, bool hasPars) {
  const TDocPos place = doc.GetSelStartPos();
  TLookOfPlace look{doc.Pars[place.Par]->Format, typed};
  const int normal = doc.Styles.IndexOfId(siNormal);
  if (!hasPars || normal < 0 || !IsHeading(*doc.Pars[place.Par]) ||
      !doc.Pars[place.Par]->OnlyBreaksBefore(place.Offset))
    return look;
  doc.Styles[normal]->ResolveFormat(&look.Chars, &look.Par);
  look.Chars[cpLanguage] = typed[cpLanguage];
  look.Par.Set(ppInTable, doc.IsInTable(place.Par));
  return look;
}

void PastePicture(TDocFiles& doc, TShape& picture, TInsertFlags flags) {
  std::unique_ptr<TShape> shape = CopyShape(picture, doc);
  FitNewPicture(*shape, doc.GetCaretTextAreaSize());
  TTextBlock block;
  block.Tail.AddWholeFormat(GetTypedFormat(doc));
  block.Tail.AddTag(tkShape, doc.Shapes.Add(std::move(shape))->Handle());
  doc.InsertBlockAtCaret(block, flags);
}

void InsertBlock(TDocFiles& doc, TTextBlock block, TInsertFlags flags) {
  if (doc.HasSelection())
    doc.ReplaceWithBlock(doc.Selection[0], block, flags);
  else
    doc.InsertBlockAtCaret(std::move(block), flags);
}

// How the mark of the last paragraph looked that comes in. It may have stayed behind, or give way to the one that is
// there.
struct TLastMark {
  std::optional<int32_t> Letter;    // that looked like it, counted back from the end of the text
  std::optional<TCharFormat> Look;  // where none did
};

TLastMark DescribeLastMark(TDoc& content, const std::string& rtf) {
  TPar& last = *content.Pars[content.GetStoryEnd(stMainText)];
  const bool hasMark = last.EndsWithMark(scParEnd);
  if (!hasMark && last.GetList()) return {ReadCopyLabel(rtf).NumberLetter, {}};
  const TCharFormat look = last.GetPlainFormat(last.Length());
  if (last.GetList()) return {FindLetterLikeNumber(last, last.Length() - 1), look};
  return {last.Length() > hasMark ? std::optional(0) : std::nullopt, look};
}

void FormatMark(TDocFiles& doc, int par, const TLastMark& was) {
  const int32_t mark = doc.GetParLength(par) - 1;
  const TCharFormat look = was.Letter ? doc.Pars[par]->GetPlainFormat(mark - *was.Letter)
                           : was.Look ? *was.Look
                                      : UsualLook(doc, par);
  doc.FormatParText(par, mark, mark + 1, look);
}

// The last paragraph took the mark that was there, and looks like itself all the same.
void FormatLastPar(TDocFiles& doc, const TParFormat& format, const TLastMark& mark) {
  const int last = doc.Caret.Par;
  if (HasTextBehind(*doc.Pars[last], doc.Caret.Offset)) return;
  doc.SetParFormat(last, format);
  FormatMark(doc, last, mark);
}

// What the item doesn't say otherwise than the default, it takes from the text round it, and with it any indents. Those
// of lists make room for their numbers. Paragraphs with a style of their own look as that says.
void BlendIn(TDocFiles& doc, const TFragment& range, const TLookOfPlace& look, bool keepsFont) {
  const auto& [parFormat, charFormat] = look;
  if (!(range.Start < range.End)) return;
  const TCaretScope stays(doc);
  const auto isStyled = [&](int par) {
    const TStyle* style = doc.Pars[par]->GetStyle();
    return range.End.Par > range.Start.Par && style && style->Id != siNormal &&
           doc.Pars[par]->Format[ppStyle] != parFormat[ppStyle];
  };
  if (range.End.Par > range.Start.Par) {
    TParFormat request = doc.GetCommonParFormat(range);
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
      const TStyle* style = doc.Pars[par]->GetStyle();
      const bool ownIndents = doc.Pars[par]->GetList() || (style && style->Id != siNormal);
      const bool inNewCell = doc.IsInTable(par) && !parFormat[ppInTable];
      doc.FormatParagraphs(doc.GetParRange(par), inNewCell ? inCell : ownIndents ? inList : request);
    }
  }
  TFragment words = range;  // without the spaces that now part them from others
  const auto isSpace = [&](int par, int32_t offset) { return doc.Pars[par]->GetChar(offset) == u' '; };
  while (words.Start < words.End && isSpace(words.Start.Par, words.Start.Offset)) words.Start.Offset++;
  while (words.Start < words.End && words.End.Offset > 0 && isSpace(words.End.Par, words.End.Offset - 1))
    words.End.Offset--;
  TCharFormat request = doc.GetCommonCharFormat(words);
  const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(charFormat[cpFont]));
  const bool takesFont = !keepsFont && face && !face->Symbol;
  for (int i = 0; i < CharPropCount; i++) {
    const auto prop = TCharProp(i);
    const bool takes =
        prop == cpFont ? takesFont : prop == cpSize || prop == cpLanguage || request[prop] == DefaultCharFormat()[prop];
    request[prop] = takes && request[prop] != Unset ? charFormat[prop] : Unset;
  }
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
    const int32_t length = doc.GetParLength(par), end = par == range.End.Par ? range.End.Offset : length;
    const int32_t to = par > range.Start.Par && end > 0 && end == length - 1 ? length : end;  // with a mark of its own
    if (from < to && !isStyled(par)) doc.FormatFont(MakeParFragment(par, from, to), request);
  }
}

// Behind the last chapter of the text a page break would leave an empty page.
void LeaveBreakAtEnd(TDoc& content) {
  const int last = content.GetStoryEnd(stMainText) - HasEmptyEnd(content);
  if (last <= 0 || !content.Pars[last]->EndsWithMark(scParEnd)) return;
  const TDocPos mark{last, content.GetParLength(last) - 1}, text{last, GetTextEnd(*content.Pars[last])};
  if (text < mark)
    content.DeleteText({text.Offset > 0 ? text : TDocPos{last - 1, content.GetParLength(last - 1) - 1}, mark});
}

}  // namespace

void TPaster::PasteText(std::optional<TRepeatedText>* repeated) {
  TDoc& text = *content_.Text.Doc;
  const bool inTable = IsSelectionInOneTable(doc_);
  const bool replaces = doc_.HasSelection(), hasMark = content_.Describe(text).HasMark;
  const bool comesBack = ComesBack(doc_, text, hasMark, content_.Data.Select);
  TDelivery delivery{.ComesBack = comesBack,
                     .IsMoved = content_.Data.IsMoved,
                     .Replaces = replaces,
                     .Item = FindSelectedItem(doc_, text),
                     .Repeated = repeated};
  if (!comesBack) {
    const TDocPos start = doc_.GetSelStartPos();
    content_.LeaveMarkOfOtherWords(doc_.Pars[start.Par]->OnlyBreaksBefore(start.Offset));
    if (replaces && !ReplacesAll(doc_)) delivery.TakesMark = DeselectLastMark(doc_);
    if (!replaces && !inTable && !AreWords(content_.Describe(text), DescribePlace(doc_))) PlaceCaretForPars(doc_);
  }
  std::optional<TLinesAroundPlace> lines;
  if (!comesBack && !repeated && !hasOthers_ && BringsChapters(doc_, content_)) lines.emplace(doc_, text);
  const TFragment place = doc_.HasSelection() ? doc_.Selection[0] : TFragment{doc_.Caret, doc_.Caret};
  // What comes back has its own last mark, and so has a table. Its rows join those that follow the selected ones.
  const bool endsWithRow = text.IsRowEnd(text.GetStoryEnd(stMainText));
  const bool staysLine = comesBack ? takesLine_ || (replaces && LeavesLastMark(doc_, place)) : replaces;
  const bool leavesLine = staysLine && (endsWithRow || (comesBack && hasMark));
  const bool joinsRows = comesBack || EndsWithRow(doc_, place);
  std::optional<TChaptersAround> chapters;
  std::optional<TReturningChapters> returning;
  if (const int level = text.Pars[0]->Format[ppOutlineLevel];
      level < BodyText && !text.IsInTable(0) && doc_.GetStory(place.Start.Par) == stMainText) {
    chapters.emplace(doc_, place, level);
    if (content_.Data.IsMoved) returning.emplace(doc_, place);
    const int end = doc_.GetStoryEnd(stMainText);
    const bool staysLast = !comesBack && content_.Origin != poFile && !doc_.StateFlags[sfClipNotesDoc];
    if (staysLast && place.End >= TDocPos{end, doc_.GetParLength(end) - 1}) LeaveBreakAtEnd(text);
  }
  around_ = {};
  if (!inTable) FitPages();
  const TInsertFlags flags = FlagsAtOnePlace();
  if (!inTable && !repeated && content_.IsFor(doc_)) delivery.Text = std::move(content_.Text);
  const TArrived arrived = PasteAtCaret(content_.Data, flags, std::move(delivery));
  if (const int par = doc_.Caret.Par;
      leavesLine && !arrived.StandsBelow && IsEmptyLine(doc_, par) && (joinsRows || HasLineBelow(doc_, par)))
    doc_.DeleteText({{par, 0}, {par + 1, 0}}, dfTrailingPars);
  if (const int par = doc_.Caret.Par;
      around_.EndsForPlace && doc_.GetParLength(par) == 1 && par < doc_.GetStoryEnd(stMainText))
    doc_.DeleteText(doc_.GetParRange(par));
  if (doc_.Caret.Offset == 0) JoinPagesInFront(doc_, doc_.Caret.Par);
  if (const int par = doc_.Caret.Par; endsWithRow && IsSectionBreakAlone(*doc_.Pars[par]))
    MarkPar(doc_, par, pfAddedForOthers);  // until text comes behind the table
  // Who writes on does so behind what he has pasted, not in the next paragraph.
  if (const TDocPos& caret = doc_.Caret; arrived.StandsBelow && !content_.Data.Select && caret.Offset == 0 &&
                                         caret.Par > 0 && doc_.Pars[caret.Par - 1]->EndsWithMark(scParEnd))
    PlaceCaret(doc_, {caret.Par - 1, doc_.GetParLength(caret.Par - 1) - 1});
  const bool areBack = returning && returning->BeginPages();
  if (chapters && !areBack) chapters->BeginPages(comesBack || content_.Data.IsMoved || content_.Data.IsCollected);
  if (lines) lines->PutBack();
}

void TPaster::FitPages() {
  TDoc& text = *content_.Text.Doc;
  if (content_.Data.OwnPages) {
    if (!ReplacesAll(doc_)) NumberNotesAlike(doc_, text);
    return FaceAlike(doc_, text);
  }
  around_ = !content_.IsForeign() && BringsSectionEndBack(doc_, text)
                ? TakeSectionEndBack(doc_, text)
                : KeepPagesApart(doc_, text,
                                 {.IsFile = content_.Origin == poFile,
                                  .IsForeign = content_.IsForeign() || content_.Data.Prepared != piNone,
                                  .BehindOther = content_.Data.BehindOther,
                                  .Whole = FindWholeSections(text, content_.Data.Data),
                                  .IsCollected = content_.Data.IsCollected,
                                  .Section = content_.Data.Section});
  if (around_.EndsAsContent) text.HoldsLastSection = true;
  lostHeaders_ |= around_.LosesHeaders;
}

TArrived TPaster::PasteAtCaret(const TPasteData& data, TInsertFlags flags, TDelivery delivery) {
  delivery.Replaces |= doc_.HasSelection();
  ClearPlace(doc_);
  if (data.Source == TPasteData::Picture) return PastePicture(doc_, *content_.Picture, flags), TArrived();
  if (data.Source == TPasteData::PlainText) return PasteLines(doc_, data, flags), TArrived();
  if (data.Data.empty()) return {};
  if (delivery.Repeated && *delivery.Repeated && (*delivery.Repeated)->Place == content_.GetPlaceKind(doc_)) {
    TTextBlock block = (*delivery.Repeated)->Block;
    KeepReadable(block, content_.Ground, doc_, doc_.GetSelStartPos().Par);
    InsertBlock(doc_, std::move(block), flags);
    return {};
  }
  if (!delivery.Text.Doc) {
    delivery.Text = content_.Read(doc_, data, false);
    if (delivery.Text.Doc && content_.BeginsLine) delivery.Text.Doc->DeleteText({{0, 0}, {1, 0}});
  }
  if (!delivery.Text.Doc) return {};
  return PasteTextAtCaret(data, flags, std::move(delivery));
}

TArrived TPaster::PasteTextAtCaret(const TPasteData& data, TInsertFlags flags, TDelivery delivery) {
  TDoc& content = *delivery.Text.Doc;
  const TComingText text = content_.Describe(content);
  const TCharFormat typed = GetTypedFormat(doc_);
  const TReplacedBookmarks bookmarks(doc_);
  content.UpdateFieldIndex();
  const bool bringsBookmarks = !content.Bookmarks.IsEmpty();
  TSeat seat = delivery.ComesBack ? TSeat{.AsItWas = true} : TakeSeat(doc_, text, content.IsInTable(0), delivery);
  if (seat.IsWords && text.HasMark) TakeMark(content);
  if (data.LeavesLine && text.HasMark) seat.TakesMark = false;
  const bool isPicture = content.GetParLength(0) == 1 && content.GetShapeAt({0, 0});
  if (isPicture) {
    TCharFormat format = typed;
    format[cpOffset] = Unset;  // somebody has put it at the height of its words
    content.FormatFont(content.GetParRange(0), format);
  }
  if (isPicture || !(seat.IsWords || seat.AsItWas || seat.Joined.Before || seat.Joined.Behind))
    flags = flags.Without(ifAdjustSpaces);
  std::optional<TJoiningRows> rows;  // of the table above
  if (const TDocPos below = doc_.GetSelStartPos(); !seat.AsItWas && content.IsInTable(0)) {
    if (!StandsBelowTable(doc_, below)) {
      if (data.Cells < ccTable) StandAlone(content.GetTableRows(0), data.Cells);
    } else if (!hasOthers_) {
      rows = FitToTable(doc_, below.Par - 1, content, data);
    } else {
      FitRowsBelow(doc_, below.Par - 1, content);
    }
  }
  const TDocPos start = doc_.GetSelStartPos();
  const int place = start.Par;
  const TParLook there(doc_, place);
  const bool hasRows = content.TableRows.Count() > 0, inTable = doc_.IsInTable(place);
  const TLookOfPlace look = GetLookForPrepared(doc_, typed, hasRows || content.Pars.Count() > 1);
  TCompanions companions(doc_, content, isPicture);
  if (data.Prepared == piNone) TakeLooks(doc_, content, data.OneOfSeveral);
  const bool joinsNote = content_.GetPlaceKind(doc_).InNote && !seat.AsItWas;
  if (data.Prepared == piBlend || joinsNote) TakeLettersOfPlace(content, look.Chars);
  const TAdoptedPages pages = data.OwnPages ? apAll : around_.EndsAsContent ? apSetup : apNone;
  const bool isBack = seat.AsItWas && (delivery.Replaces || content_.Data.IsMoved);  // a copy may only say the same
  const TListOrigin origin = isBack ? loBack : content_.Data.IsMoved ? loMoved : loCopied;
  const TLastMark lastMark = DescribeLastMark(content, data.Data);
  TAdoption adoption(doc_, content, place, origin, pages, !seat.IsWords);
  const bool leavesLine = seat.TakesMark;  // when it can't take it
  const bool getsMark = !seat.IsWords && !seat.AsItWas && adoption.Block.Tail.Length() > 0;
  if (!seat.IsWords && !seat.AsItWas) seat.TakesMark = FitBlock(adoption.Block, adoption.TailFormat, seat.TakesMark);
  if (delivery.Repeated && text.IsSingle && !text.HasMark && NamesNoObjects(adoption.Block))
    *delivery.Repeated = {adoption.Block, content_.GetPlaceKind(doc_)};
  KeepReadable(adoption.Block, content_.FindGround(data), doc_, place);
  InsertBlock(doc_, std::move(adoption.Block), flags);
  if (flags & ifSelect && seat.TakesMark && text.HasMark)  // so it is still a paragraph to who takes it on
    doc_.GetPostActions().Selection.Last().End = doc_.GetParEndPos(doc_.Caret.Par);
  if (seat.Joined.Before) there.GiveTo(doc_, place);
  if (seat.TakesMark || (seat.AsItWas && !text.HasMark && start.Par < doc_.Caret.Par))
    FormatLastPar(doc_, adoption.TailFormat, lastMark);
  else if (getsMark)
    FormatMark(doc_, doc_.Caret.Par - 1, lastMark);
  if ((leavesLine && !seat.TakesMark) || (start.Par < doc_.Caret.Par && IsBreakAlone(*doc_.Pars[doc_.Caret.Par])))
    LeavePlainLine(doc_);
  for (int par = start.Par; par <= std::min(doc_.Caret.Par, doc_.Pars.Count() - 1); par++)
    SetLevelBesideBreak(doc_, par);
  adoption.Finish(around_.Headers, around_.Newcomers, delivery.Item);
  if (!around_.Parts.empty()) doc_.UpdateSectionRanges();
  for (const auto& section : doc_.Sections) {
    if (around_.Parts.contains(section.get())) MarkPar(doc_, section->LastPar, pfEndsForOthers);
  }
  if (around_.GoesOn && start.Offset == 0) MarkPar(doc_, start.Par, pfCameWithOthers);
  companions.Settle(start);
  if (!seat.IsWords && !seat.AsItWas) bookmarks.TakeIn({start, doc_.Caret});
  if (bringsBookmarks) LeadWaitingReferences(doc_);
  if (rows) {
    const TCompoundFragment selected = doc_.GetPostActions().Selection;
    SettleInTable(doc_, *rows, start.Par);
    if (!doc_.NormalizeTable(rows->Table)) doc_.GetPostActions().Selection = selected;
  }
  for (const int par : {start.Par, doc_.Caret.Par}) {
    if (hasRows && doc_.IsInTable(par)) doc_.FormatTableRows(par, {});  // they may have joined others of another width
  }
  if (hasRows && !inTable) FitTables(doc_, start.Par, doc_.Caret.Par, delivery.Text.Rooms);
  FitIndents(doc_, start.Par, doc_.Caret.Par, there.Par);
  floating_.insert(floating_.end(), adoption.FloatingShapes.begin(), adoption.FloatingShapes.end());
  if (data.Prepared != piNone) {
    doc_.Selection = doc_.GetPostActions().Selection;  // what follows would bring back the one that was replaced
    const TDocPos& caret = doc_.Caret;
    const TFragment all{start, caret.Offset == 0 && start < caret ? doc_.GetParEndPos(caret.Par - 1) : caret};
    if (data.Prepared != piKeepFormat) BlendIn(doc_, all, look, data.Prepared == piKeepFont);
    doc_.UpdateFieldResults(all, FieldTypes({}).set());
  }
  return {adoption.TailFormat, seat.StandsBelow};
}
