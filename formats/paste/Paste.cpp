// Pasting: choosing the way, and the ways of what is neither formatted text nor a table.
#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/FoldedSelection.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/Refusals.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/fields/Prompts.h"
#include "editing/fields/TypingInFields.h"
#include "editing/formatting/DropCaps.h"
#include "editing/places/CollapsedText.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/JoinedText.h"
#include "editing/text/Languages.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/MultipleTyping.h"
#include "editing/text/PartedPars.h"
#include "editing/text/PictureRoom.h"
#include "editing/text/RaisedText.h"
#include "editing/text/SpaceAtGap.h"
#include "editing/text/WholeParagraphs.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Copy.h"
#include "formats/paste/Paster.h"
#include "formats/paste/StylesThatMeet.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/EditOptions.h"
#include "platform/Nls.h"

namespace {

// That of the place, if the text may be in it; 0 leaves it to the keyboard.
int32_t GetLanguageForText(TDocEditing& doc, std::u16string_view text) {
  const auto letter = std::ranges::find_if(text, IsCharAlphaW);
  const int32_t language = GetCaretLanguage(doc);
  const bool fits = letter == text.end() || IsWrittenWith(*letter, language);
  return fits && !doc.StateFlags[sfFreshDocument] ? language : 0;
}

}  // namespace

bool NamesNoObjects(const TContent& content) {
  return std::all_of(content.begin(), content.end(), [](const TContentItem& item) {
    return item.IsText() || item.IsProp() || item.IsTag(tkChar) || item.IsTag(tkCellEnd);
  });
}

// Only the main text has notes: one that was cut would be lost elsewhere.
static bool HoldsNote(const TPasteData& data) { return data.Data.find("{\\footnote") != data.Data.npos; }

bool Paste(TDocFiles& doc, TPasteData data) { return PasteInto(doc, std::move(data)) != ptNothing; }

TPasted PasteInto(TDocFiles& doc, TPasteData data, bool moved) {
  doc.CancelPreview();
  if (!data.AtCaret && SelectionHasNoteEndMark(doc)) {
    Host().ShowMessageBox(NoteEndSelected, bkInformation, bbOk);
    return ptAll;
  }
  if (const TStory story = doc.GetStory(GetFirstSelectedPar(doc)); moved && story != stMainText && HoldsNote(data)) {
    Host().ShowMessageBox(story == stHeadersFooters ? NotInHeaders : NotInNotes, bkInformation, bbOk);
    return ptAll;
  }
  TPaster paster(doc, std::move(data), moved);
  if (!paster.Prepare()) return ptNothing;
  if (doc.StateFlags[sfPasteInReplace])
    paster.Run();
  else
    doc.Do.Run(daPaste, [&] { paster.Run(); });
  doc.StateFlags.reset(sfKeepShapeSelection);
  return paster.LostHeaders() ? ptWithoutHeaders : ptAll;
}

// --- Choosing the way

void TPaster::Run() {
  const TProgressWatch unseen;  // what comes along is in the document before its text is
  if (data_.AtCaret) PlaceCaret(doc_.Caret);
  if (!doc_.StateFlags[sfPasteInReplace]) {
    ChooseWay();
  } else if (content_ && content_->HoldsShapeSelection) {
    if (doc_.HasSelection()) doc_.DeleteText(doc_.Selection[0]);
    PasteShapes();
  } else {
    PasteAtCaret(data_, ifMatch);
  }
  StepAside();
}

// Lines of text beside a heading have the style that would follow it.
static void TakeStyleOfText(TDocFiles& doc, const TStyle* heading, int first, int last) {
  if (!heading || !heading->IsHeading() || last < first) return;
  const bool follows = heading->NextStyle >= 0 && !doc.Styles[heading->NextStyle]->IsHeading();
  const TCaretScope stays(doc);
  doc.ApplyStyle(TFragment{{first, 0}, doc.GetParRange(last).End},
                 follows ? heading->NextStyle : std::max(0, doc.Styles.IndexOfId(siNormal)));
}

// A single cell that was copied is words to those that it replaces.
void TPaster::TakeTextOfCell() {
  if (!content_ || !content_->IsInTable(0)) return;
  const int last = content_->GetCellRange(0).End.Par;
  if (content_->GetTable(0).Last != last + 1) return;
  const TFragment &range = doc_.Selection[0], cell = doc_.GetCellRange(range.Start.Par);
  if (range.Start == cell.Start && range.End >= TDocPos{cell.End.Par, cell.End.Offset - 1}) return;
  TakeWords(last);
}

static bool IsOneLine(const TPasteData& data, const TDoc* content) {
  if (data.Source == TPasteData::PlainText)
    return data.Text.find_last_not_of(u"\r\n") < data.Text.find_first_of(u"\r\n");
  return content && content->GetStoryEnd(stMainText) == 0 && !content->HoldsShapeSelection;
}

// Paragraphs, but not entries of a table, nor what corrects one.
bool TPaster::IsTextOfItsOwn() const {
  if (isWholeText_) return true;
  if (!content_) return data_.Source == TPasteData::PlainText && !IsOneLine(data_, nullptr);
  const TStyle* style = content_->Pars[0]->GetStyle();
  if (content_->HoldsShapeSelection || (style && style->Id >= siIndex1 && style->Id <= siToc9)) return false;
  return IsOneLine(data_, content_.get()) ? !doc_.HasSelection() && Describe(*content_).HasMark : true;
}

// The next update of a table of contents, or an index, would take away what came into it.
void TPaster::LeaveGeneratedText() {
  if (doc_.Selection.Count() > 1 || !IsTextOfItsOwn()) return;
  const TDocPos start = doc_.GetSelStartPos();
  for (const TFieldType type : {ftToc, ftIndex}) {
    const TField* table = doc_.FindFieldOfType(start, type);
    if (!table || start <= doc_.GetFieldRange(*table).Start) continue;
    const TDocPos end = doc_.GetFieldRange(*table).End;
    TDocPos below{end.Par + (end.Offset > 0), 0};
    if (doc_.HasSelection()) {  // the lines behind the table stay apart from it
      const TFragment selected = doc_.Selection[0];
      if (below < selected.End) doc_.DeleteText({below, selected.End});
      const TDocPos last = std::min(selected.End, {below.Par - 1, doc_.GetParLength(below.Par - 1) - 1});
      doc_.DeleteText({start, last});
      below.Par -= last.Par - start.Par;
    }
    if (below.Par > doc_.GetStoryEnd(stMainText)) below = {below.Par - 1, doc_.GetParLength(below.Par - 1) - 1};
    return PlaceCaret(below);
  }
}

// Those that are selected with text are no places.
static void LeaveRowEnds(TDocFiles& doc) {
  for (int i = doc.Selection.Count() - 1; i >= 0; i--) {
    if (doc.IsRowEnd(doc.Selection[i].Start.Par)) doc.Selection.Delete(i);
  }
  if (doc.Selection.Count() == 0) doc.Selection.Reset();
}

void TPaster::ChooseWay() {
  if (data_.Source == TPasteData::Link) return PasteLink();
  if (doc_.HasSingleSelection() && IsOneLine(data_, content_.get())) LeaveFoldedText(doc_, doc_.Selection);
  const bool inTable = IsSelectionInOneTable(doc_);
  if (!inTable) LeaveGeneratedText();
  if (content_ && content_->HoldsShapeSelection) return PasteShapes();
  if (data_.ColumnBlock && !doc_.EditedField) return PasteColumnBlock();
  if (inTable && doc_.HasSelection()) {
    const TFragment& range = doc_.Selection[0];
    const bool inCell = doc_.HasSingleSelection() && doc_.InSameCell(range.Start.Par, range.End.Par);
    if (inCell) TakeTextOfCell();
    if (!inCell || IsCellBlockSelection(doc_, doc_.Selection) || IsWholeTable()) return PasteOverCells();
  } else if (inTable && !values_.empty() && IsOrdinary()) {
    return PasteAtCell(pmPaste);
  } else if (inTable && content_ && data_.Mode != pmCurrentFormat) {
    return PasteAtCell(data_.Mode);
  }
  if (doc_.Selection.Count() > 1) {
    if (CollectTypingPlaces(doc_).size() > 1) return PasteIntoRanges();
    LeaveRowEnds(doc_);
  }
  if (content_) return PasteText();
  if (data_.Source == TPasteData::PlainText) FitLines();
  PasteAtCaret(data_, FlagsAtOnePlace());
}

// --- The ordinary way

namespace {

// Whoever pastes there completes the word.
bool IsInsideWord(const TDocModel& doc, const TDocPos& pos) {
  if (pos.Par >= doc.Pars.Count()) return false;
  const TPar& par = *doc.Pars[pos.Par];
  return pos.Offset > 0 && pos.Offset < par.Length() && IsCharAlphaW(par.GetChar(pos.Offset - 1)) &&
         IsCharAlphaW(par.GetChar(pos.Offset));
}

}  // namespace

// What is dropped, or doubled, is selected afterwards. It goes between words, but a single letter into one: "É".
TInsertFlags TPaster::FlagsAtOnePlace() const {
  const TFragment place = doc_.HasSelection() ? doc_.Selection[0] : TFragment{doc_.Caret, doc_.Caret};
  std::u16string text = data_.Text;
  if (content_) text = content_->GetStoryEnd(stMainText) == 0 ? content_->Pars[0]->GetText() : u"";
  if (text.size() == 2 && text[1] < u' ') text.pop_back();  // the paragraph's mark
  const bool letter = text.size() == 1 && IsCharAlphaW(text[0]) && (content_ || text[0] > u'z');  // "N" is a value
  const bool spaces = IsOrdinary() && EditOptions.Flags & eoSmartSpacing && !data_.PartialWords && !letter &&
                      !IsInsideWord(doc_, place.Start) && !IsInsideWord(doc_, place.End) &&
                      data_.Source != TPasteData::Picture;
  // A part of "02 99 12 34 56" that is cut and put back stands apart again.
  const bool numbersApart = data_.Select || (!doc_.HasSelection() && IsWordGone(doc_));
  return (spaces ? ifAdjustSpaces : ifNone) | (data_.Select ? ifSelect : ifNone) |
         (numbersApart ? ifNumbersApart : ifNone) | (doc_.HasSelection() ? ifNone : FindTouchedEndsOfCut(doc_));
}

// What comes in whole paragraphs comes in front of the drop cap before the caret, and behind the text that is hidden
// under the heading there. A picture stands in the heading itself.
void TPaster::PlaceCaretForPars() {
  if (const TDocPos start = BeforeDropCap(doc_, doc_.Caret); start != doc_.Caret) return PlaceCaret(start);
  if (data_.Source == TPasteData::Picture) return;
  const TDocPos behind = SkipHiddenText(doc_, doc_.Caret);
  if (behind == doc_.Caret) return;
  if (behind.Par == doc_.GetStoryEnd(stMainText)) {
    doc_.UpdateInsertFormat(behind);
    doc_.InsertText(u"\r", behind);
  }
  PlaceCaret({behind.Par + 1, 0});
}

void TPaster::PlaceCaret(const TDocPos& pos) {
  doc_.Selection.Reset();
  doc_.Caret = pos;
  UpdateCaretCharFormat(doc_);
  doc_.GetPostActions().Caret = pos;
  doc_.GetPostActions().Selection.Reset();
}

void TPaster::Choose(const TFragment& range) {
  PlaceCaret(range.Start);
  if (!IsFragmentEmpty(range)) doc_.Selection = TCompoundFragment(range);
}

// Rows and sections that are pasted over go first: only then is it known what kind of place remains. Behind the end of
// a row is no cell any more.
int TPaster::FindPlace() {
  doc_.PrepareSelectionForTyping();
  SelectPrompt(doc_);
  if (doc_.HasSelection()) {
    const TFragment range = doc_.Selection[0];
    const int first = range.Start.Par, last = std::min(range.End.Par, doc_.GetAreaEnd(first));
    const bool rows = (doc_.IsInTable(first) || doc_.IsInTable(last)) && !doc_.InSameCell(first, last);
    const bool sections = doc_.GetStory(first) == stMainText && doc_.Sections.size() > 1 && !doc_.IsInTable(first) &&
                          (first < last || range.End.Offset == doc_.GetParLength(last));
    if (rows || sections) {
      doc_.ReplaceText(range, u"");
      PlaceCaret(doc_.Caret);
    }
  }
  if (!doc_.HasSelection()) doc_.SkipRowEndAtCaret();
  return GetFirstSelectedPar(doc_);
}

void TPaster::PastePicture(TInsertFlags flags) {
  std::unique_ptr<TShape> shape = CopyShape(*picture_, doc_);
  FitNewPicture(*shape, doc_.GetCaretTextAreaSize());
  TTextBlock block;
  block.Tail.AddWholeFormat(doc_.InsertFormat);
  block.Tail.AddTag(tkShape, doc_.Shapes.Add(std::move(shape))->Handle());
  doc_.InsertBlockAtCaret(block, flags);
}

void TPaster::PasteLink() {
  FindPlace();
  const TDocPos start = doc_.GetSelStartPos();
  const bool several = doc_.Selection.Count() > 1;
  InsertHyperlink(doc_, BuildHyperlinkField({.Target = data_.Text}), data_.Text);
  if (data_.Select && !several) doc_.GetPostActions().Selection = TFragment{start, doc_.Caret};
}

// The lines of plain text become some of the place. Those of a file stand below the words behind which they come, and
// none becomes a part of the heading in front of which it comes. An empty heading takes one line, but no more.
void TPaster::FitLines() {
  const bool isOneLine = IsOneLine(data_, nullptr), selected = doc_.HasSelection();
  const bool hasMarks = data_.Text.find_first_of(u"\r\n") != data_.Text.npos;
  if (selected) {
    DeselectLastMark(doc_);
  } else {
    if (hasMarks && !doc_.IsInTable(doc_.Caret.Par)) PlaceCaretForPars();
    BringLastParBack(doc_);
    if (hasMarks) BeginTextAboveHeading(isOneLine);
  }
  const TDocPos end = doc_.HasSelection() ? doc_.Selection[0].End : doc_.Caret;
  const bool beginsLine = isWholeText_ && !selected && !isOneLine && !doc_.Pars[end.Par]->OnlyBreaksBefore(end.Offset);
  const size_t length = data_.Text.find_last_not_of(u"\r\n") + 1;
  const bool endsPar = end.Offset == doc_.GetParLength(end.Par) - 1;  // whose mark ends the last line
  if (endsPar && (selected || length > 0)) data_.Text.resize(length);
  if (beginsLine) data_.Text.insert(0, 1, u'\r');
}

void TPaster::BeginTextAboveHeading(bool isOneLine) {
  const TDocPos place = doc_.Caret;
  const TPar& heading = *doc_.Pars[place.Par];
  const bool isEmpty = place.Offset == heading.Length() - 1;
  if (!IsHeading(heading) || !heading.OnlyBreaksBefore(place.Offset) || (isEmpty && isOneLine)) return;
  const TStyle* style = heading.GetStyle();
  doc_.UpdateInsertFormat(place);
  if (!isEmpty) doc_.InsertText(u"\r", place);
  TakeStyleOfText(doc_, style, place.Par, place.Par);
  FormatBreakAlone(doc_, place.Par);
  PlaceCaret(place);
}

void TPaster::PasteLines(const TPasteData& data, TInsertFlags flags) {
  const TFlagScope language(doc_, {sfUseStoredLanguage});
  doc_.StoredLanguage = data.Language != 0 ? data.Language : GetLanguageForText(doc_, data.Text);
  doc_.AdaptTypedLanguage(doc_.InsertFormat);
  LeaveRaisedWord(doc_, data.Text);
  if (doc_.HasSelection()) return doc_.ReplaceText(doc_.Selection[0], data.Text, flags);
  const TDocPos place = doc_.Caret;
  const TPar& par = *doc_.Pars[place.Par];
  const bool isBehind = !par.OnlyBreaksBefore(place.Offset) && place.Offset == par.Length() - 1;
  const TStyle* style = par.GetStyle();
  doc_.InsertText(data.Text, place, flags);
  if (isBehind) TakeStyleOfText(doc_, style, place.Par + 1, doc_.Caret.Par);
}

// Shapes that were copied without text are anchored at the caret.
void TPaster::PasteShapes() {
  PlaceCaret(doc_.GetSelStartPos());
  const int place = FindPlace();
  const TDocPos pos = doc_.Caret;
  floating_ = TAdoption(doc_, *content_, place).FloatingShapes;
  for (TShape* shape : floating_)
    doc_.InsertFieldMarks(*shape->AnchorField, {pos, pos}, TDocFiles::FirstMark, TDocFiles::FirstMark);
  PlaceCaret(pos);
  doc_.SelectedShapes.Clear();
  for (TShape* shape : floating_) doc_.SelectedShapes.Add(shape);
  doc_.StateFlags.set(sfKeepShapeSelection);
}

// The shapes that were pasted hide none of those that were there.
void TPaster::StepAside() {
  constexpr int32_t Near = 36, Step = 180;
  if (floating_.empty() || !doc_.HasWindow()) return;
  const TPostActions asked = doc_.GetPostActions();
  const TDocPos caret = doc_.Caret;
  const TList<TShape*> selected = doc_.SelectedShapes;
  if (doc_.StateFlags[sfListsStale]) doc_.RenumberLists();
  doc_.StateFlags.reset(sfFloatingShapesCached);
  if (asked.FirstPage != TPostActions::None) doc_.Paginate(asked.FirstPage, asked.FirstPage);

  std::vector<TShapePlace> moves;
  for (TShape* shape : floating_) {
    if (!doc_.Shapes.Contains(shape) || !shape->GetAnchorLine() || doc_.IsInTable(shape->AnchorPar->GetIndex()))
      continue;
    RECT rect = shape->Rect;
    const auto hides = [&](const TShape* other) {
      return !other->IsInline() && other->PlacedPage == shape->PlacedPage &&
             std::abs(other->Rect.left - rect.left) < Near && std::abs(other->Rect.top - rect.top) < Near &&
             std::ranges::find(floating_, other) == floating_.end();
    };
    for (int i = 0; i < doc_.Shapes.Count(); i++) {
      if (!hides(doc_.Shapes[i])) continue;
      OffsetRect(&rect, Step, Step);
      i = -1;
    }
    if (rect.left != shape->Rect.left) moves.push_back({shape, rect});
  }
  for (const auto& [shape, rect] : moves) {
    const TDocPos anchor{shape->AnchorPar->GetIndex(), shape->AnchorChar};
    doc_.PlaceShape(*shape, rect, &anchor);
  }
  doc_.Caret = caret;
  doc_.GetPostActions().Caret = asked.Caret;
  doc_.GetPostActions().Selection = asked.Selection;
  doc_.SelectedShapes = selected;
}

// --- Several places

void TPaster::PasteIntoRanges() {
  TCompoundFragment ranges = doc_.Selection;
  LeaveFoldedText(doc_, ranges);
  doc_.ExtendOverFollowingCollapsed(ranges);
  doc_.SplitAtCells(ranges);
  std::vector<TFragment> places;
  for (const TFragment& range : ranges) {
    if (!doc_.IsRowEnd(range.Start.Par) && !doc_.IsVMergeContinuation(range.Start.Par)) places.push_back(range);
  }
  repeats_ = true;
  const auto paste = [&](size_t, const TFragment& place) {
    Choose(place);
    replaces_ = doc_.HasSelection();
    PasteAtCaret(data_, ranges.Count() == 1 ? FlagsAtOnePlace() : ifNone);
  };
  EditPlaces(doc_, ukPaste, places, paste, nullptr, plLast);
}

// Pastes below the caret, line after line; where the text or the cell ends too early, paragraphs are added.
void TPaster::PasteColumnBlock() {
  const std::vector<TPasteData> pieces = Paragraphs();
  PlaceCaret(doc_.GetSelStartPos());
  FindPlace();
  TDocPos pos = doc_.Caret;
  doc_.LocatePos(pos);
  const TLine& first = *doc_.Pars[pos.Par]->Lines[pos.Line];
  const int32_t x = first.GetPixelX(pos.Offset - first.FirstChar);
  const bool inCell = doc_.IsInTable(pos.Par);
  const int last = (inCell ? doc_.GetCellRange(pos.Par) : GetCaretStoryRange(doc_)).End.Par;

  std::vector<TDocPos> places;
  for (int par = pos.Par; par <= last && places.size() < pieces.size(); par++) {
    if (doc_.IsRowEnd(par) || doc_.IsParHidden(par)) continue;
    doc_.LocateParEnd(par);
    const auto& lines = doc_.Pars[par]->Lines;
    for (int i = par == pos.Par ? pos.Line : 0; i < lines.Count() && places.size() < pieces.size(); i++) {
      places.push_back({par, lines[i]->FirstChar + lines[i]->CharIndexAtX(x)});
    }
  }
  if (const size_t missing = pieces.size() - places.size(); missing > 0) {
    const TDocPos end{last, doc_.GetParLength(last) - 1};
    doc_.UpdateInsertFormat(end);
    doc_.InsertText(std::u16string(missing, u'\r'), end);
    for (int par = last + 1; places.size() < pieces.size(); par++) places.push_back({par, 0});
  }
  for (size_t i = pieces.size(); i-- > 0;) {
    PlaceCaret(places[i]);
    PasteAtCaret(pieces[i]);
  }
}
