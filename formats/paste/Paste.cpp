// Choosing the way, and the ways of what is neither text nor a table.
#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/FoldedSelection.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/Refusals.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/fields/TypingInFields.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/JoinedText.h"
#include "editing/text/LeftLine.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/MultipleTyping.h"
#include "editing/text/PartedPars.h"
#include "editing/text/SpaceAtGap.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Copy.h"
#include "formats/paste/PasteCells.h"
#include "formats/paste/PasteLines.h"
#include "formats/paste/PastePlace.h"
#include "formats/paste/Paster.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/EditOptions.h"
#include "platform/Nls.h"

// Only the main text has notes: one that was cut, or comes with a file, would be lost elsewhere.
static bool HoldsNote(const TPasteData& data) {
  // Text from elsewhere than a file counts only if it was cut, since a copied note still exists
  // where it was. The data is searched for the RTF group that begins a note.
  if (data.Source != TPasteData::File) return data.IsCut && data.Data.find("{\\footnote") != data.Data.npos;
  TDoc file;
  // The file is loaded into a document nobody sees, just to count its notes. If it can't be
  // loaded, it holds none.
  file.StateFlags.set(sfOffscreen).set(sfQuietLoad);
  TDocOpeningOptions options{.FileName = data.Text};
  options.Flags = ofForPaste | ofReadOnly;
  return file.Load(options) && file.StoryCounts[stFootnotes] + file.StoryCounts[stEndnotes] > 0;
}

bool Paste(TDocFiles& doc, TPasteData data) { return PasteInto(doc, std::move(data)) != ptNothing; }

// Refuses what can't go to the place, reads the content, and runs the paster. A refusal answers
// ptAll, as the user has had his message: ptNothing would tell the caller that there was nothing
// to paste.
TPasted PasteInto(TDocFiles& doc, TPasteData data) {
  doc.CancelPreview();
  if (!data.AtCaret && SelectionHasNoteEndMark(doc)) {
    Host().ShowMessageBox(NoteEndSelected, bkInformation, bbOk);
    return ptAll;
  }
  // Asked before ReadContent, which takes the data over.
  if (const TStory story = doc.GetStory(GetFirstSelectedPar(doc)); story != stMainText && HoldsNote(data)) {
    Host().ShowMessageBox(story == stHeadersFooters ? NotInHeaders : NotInNotes, bkInformation, bbOk);
    return ptAll;
  }
  std::optional<TPastedContent> content = ReadContent(doc, std::move(data));
  if (!content) return ptNothing;
  TPaster paster(doc, *content);
  // While replacing, the paster runs directly; otherwise all its steps, and the lines that a cut
  // left behind, belong to one action.
  if (doc.StateFlags[sfPasteInReplace])
    paster.Run();
  else
    doc.Do.Run(daPaste, [&] {
      DeleteLeftLines(doc, content->Data.CutBy);
      paster.Run();
    });
  // PasteShapes sets this to keep its shapes selected while the action ends. It mustn't outlast
  // the paste.
  doc.StateFlags.reset(sfKeepShapeSelection);
  return paster.LostHeaders() ? ptWithoutHeaders : ptAll;
}

// --- Choosing the way

void TPaster::Run() {
  const TProgressWatch unseen;  // what comes along is in the document before its text is
  // Drops the selection, so that the content is added at the caret and replaces nothing.
  if (content_.Data.AtCaret) PlaceCaret(doc_, doc_.Caret);
  takesLine_ = content_.ComesAboveRows(doc_);
  if (takesLine_) BringParAboveRowsBack(doc_);
  if (!doc_.StateFlags[sfPasteInReplace]) {
    ChooseWay();
  } else if (content_.HoldsShapes()) {
    if (doc_.HasSelection()) doc_.DeleteText(doc_.Selection[0]);
    PasteShapes();
  } else {
    PasteAtCaret(content_.Data, ifMatch);
  }
  // Does nothing unless PasteShapes has filled floating_.
  StepAside();
}

namespace {

bool HoldsCellText(TDocFiles& doc, const TFragment& range) {
  const TFragment cell = doc.GetCellRange(range.Start.Par);
  // The selection may stop one character short of the cell's end: if that is at offset 4, 0 to 3
  // is still the whole text.
  return range.Start == cell.Start && range.End >= TDocPos{cell.End.Par, cell.End.Offset - 1};
}

bool IsOneCell(const TPastedContent& content) {
  if (!content.Values.empty()) return content.Values.size() == 1 && content.Values[0].size() == 1;
  TDoc* text = content.Text.Doc.get();
  // Behind the paragraphs of the only cell comes just the one that ends the row: if the cell ends
  // in paragraph 2, the table's last is 3.
  return text && text->IsInTable(0) && text->GetTable(0).Last == text->GetCellRange(0).End.Par + 1;
}

// A single cell that was copied is words to those that it replaces.
void TakeTextOfCell(TDocFiles& doc, TPastedContent& content) {
  // If the selection holds the whole text of its cell, the content stays a cell.
  if (content.Text.Doc && IsOneCell(content) && !HoldsCellText(doc, doc.Selection[0]))
    content.TakeWords(doc, content.Text.Doc->GetCellRange(0).End.Par);
}

// Paragraphs, but not entries of a table, nor what corrects one.
bool IsTextOfItsOwn(const TDocFiles& doc, const TPastedContent& content) {
  // Decides whether the content has to leave a table of contents or an index. A single formatted
  // line does only if it comes with its paragraph mark and replaces nothing; plain text only if it
  // has several lines.
  if (content.Origin == poFile || content.Origin == poLines) return true;
  if (!content.Text.Doc) return content.Data.Source == TPasteData::PlainText && !content.IsOneLine();
  const TStyle* style = content.Text.Doc->Pars[0]->GetStyle();
  if (content.HoldsShapes() || (style && style->Id >= siIndex1 && style->Id <= siToc9)) return false;
  return !content.IsOneLine() || (!doc.HasSelection() && content.Describe(*content.Text.Doc).HasMark);
}

// The next update of a table of contents, or an index, would take away what came into it.
void LeaveGeneratedText(TDocFiles& doc) {
  const TDocPos start = doc.GetSelStartPos();
  for (const TFieldType type : {ftToc, ftIndex}) {
    const TField* table = doc.FindFieldOfType(start, type);
    // At the very start of the field, the place is still in front of the table.
    if (!table || start <= doc.GetFieldRange(*table).Start) continue;
    const auto [begin, end] = doc.GetFieldRange(*table);
    // The table may begin with the break in front of its columns, which nobody sees.
    if (!doc.HasSelection() && start == TDocPos{begin.Par + 1, 0} && IsSectionBreakAlone(*doc.Pars[begin.Par]))
      return PlaceCaret(doc, begin);
    // The start of the first paragraph behind the field: an end at offset 3 of paragraph 7 gives
    // paragraph 8, an end at offset 0 gives 7 itself.
    TDocPos below{end.Par + (end.Offset > 0), 0};
    if (doc.HasSelection()) {  // the lines behind the table stay apart from it
      const TFragment selected = doc.Selection[0];
      // What is selected behind the table goes first, while below still points to the right
      // paragraph. Then the part inside is deleted, at most up to the mark of the paragraph above
      // below.
      if (below < selected.End) doc.DeleteText({below, selected.End});
      const TDocPos last = std::min(selected.End, {below.Par - 1, doc.GetParLength(below.Par - 1) - 1});
      const int before = doc.GetStoryEnd(stMainText);
      doc.DeleteText({start, last});
      // Paragraphs that went from the table move the place up: if the text ended at 20 and now
      // ends at 17, 8 becomes 5.
      below.Par -= before - doc.GetStoryEnd(stMainText);
    }
    // Nothing follows the table, so the caret goes to the end of the last paragraph there is.
    if (below.Par > doc.GetStoryEnd(stMainText)) below = {below.Par - 1, doc.GetParLength(below.Par - 1) - 1};
    return PlaceCaret(doc, below);
  }
}

}  // namespace

// The order matters: links and shapes have ways of their own wherever they go, tables are tried
// before several ranges, and what nobody has claimed goes the ordinary way.
void TPaster::ChooseWay() {
  if (content_.Data.Source == TPasteData::Link) return PasteLink();
  if (doc_.HasSingleSelection() && content_.IsOneLine()) LeaveFoldedText(doc_, doc_.Selection);
  const bool inTable = IsSelectionInOneTable(doc_);
  if (!inTable && doc_.Selection.Count() <= 1 && IsTextOfItsOwn(doc_, content_)) LeaveGeneratedText(doc_);
  if (content_.HoldsShapes()) return PasteShapes();
  if (content_.Data.ColumnBlock && !doc_.EditedField) return PasteColumnBlock();
  // False means that nothing was pasted and the content goes on as text, perhaps reduced to the
  // words of its cell.
  if (inTable && PasteInTable()) return;
  if (doc_.Selection.Count() > 1) {
    // Several ranges may leave just one place, or none, where text can go. Then the selection is
    // reduced to what takes text, and the ordinary way follows.
    if (CollectTypingPlaces(doc_).size() > 1) return PasteIntoRanges();
    LeaveWhatTakesNoText(doc_);
  }
  PasteHere();
}

// Answers whether the content was pasted by cells. If not, the caller goes on with the ordinary
// way.
bool TPaster::PasteInTable() {
  if (doc_.HasSelection()) {
    const TFragment& range = doc_.Selection[0];
    const bool inCell = doc_.HasSingleSelection() && doc_.InSameCell(range.Start.Par, range.End.Par);
    // Has to come before the next question, as content that became words is no longer to be
    // handled as a table.
    if (inCell) TakeTextOfCell(doc_, content_);
    // Words that replace a part of a cell are ordinary text. A block of cells, or a whole table
    // that comes, is dealt with cell by cell.
    if (inCell && !IsCellBlockSelection(doc_, doc_.Selection) && !content_.IsWholeTable()) return false;
    PasteOverCells(doc_, content_, *this);
  } else if (!content_.Values.empty() && content_.IsOrdinary()) {
    PasteAtCell(doc_, content_, *this, pmPaste);
  } else if (content_.Text.Doc && content_.Data.Mode != pmCurrentFormat) {
    PasteAtCell(doc_, content_, *this, content_.Data.Mode);
  } else {
    return false;
  }
  return true;
}

// --- The ordinary way

void TPaster::PasteHere(std::optional<TRepeatedText>* repeated) {
  if (content_.Text.Doc) return PasteText(repeated);
  // Plain text is fitted to the lines of the place first, so the flags are chosen for what will
  // really be inserted.
  if (content_.Data.Source == TPasteData::PlainText) FitLines(doc_, content_);
  PasteAtCaret(content_.Data, FlagsAtOnePlace());
}

namespace {

// Whoever pastes there completes the word.
bool IsInsideWord(const TDocModel& doc, const TDocPos& pos) {
  // A place may lie behind the last paragraph.
  if (pos.Par >= doc.Pars.Count()) return false;
  const TPar& par = *doc.Pars[pos.Par];
  return pos.Offset > 0 && pos.Offset < par.Length() && IsCharAlphaW(par.GetChar(pos.Offset - 1)) &&
         IsCharAlphaW(par.GetChar(pos.Offset));
}

}  // namespace

// What is dropped, or doubled, is selected afterwards. It goes between words, but a single letter into one: "É".
TInsertFlags TPaster::FlagsAtOnePlace() const {
  const TFragment place = doc_.HasSelection() ? doc_.Selection[0] : TFragment{doc_.Caret, doc_.Caret};
  const TDoc* formatted = content_.Text.Doc.get();
  std::u16string text = content_.Data.Text;
  // Several formatted lines count as no text here, so they are never taken for a single letter.
  if (formatted) text = content_.IsOneLine() ? formatted->Pars[0]->GetText() : u"";
  // "É" with its paragraph mark has two characters; without it, it is recognised as a letter.
  if (text.size() == 2 && text[1] < u' ') text.pop_back();  // the paragraph's mark
  // "N" is a value. With its format, a letter is a word, as "à", or a sign; but not in a cell.
  const bool letter =
      text.size() == 1 && IsCharAlphaW(text[0]) && (formatted ? doc_.IsInTable(place.Start.Par) : text[0] > u'z');
  // Spaces are adjusted only if the option is on, both ends are outside of words, and the content
  // is whole words. Plain "É" lies above "z" and is a letter, so it gets none; plain "N" does.
  const bool spaces = content_.IsOrdinary() && EditOptions.Flags & eoSmartSpacing && !content_.Data.PartialWords &&
                      !letter && !IsInsideWord(doc_, place.Start) && !IsInsideWord(doc_, place.End) &&
                      content_.Data.Source != TPasteData::Picture;
  // A part of "02 99 12 34 56" that is cut and put back stands apart again.
  const bool numbersApart = content_.Data.Select || (!doc_.HasSelection() && IsWordGone(doc_));
  // With a selection, the ends that a cut left touching aren't looked for, since the place is
  // given by what is replaced.
  return (spaces ? ifAdjustSpaces : ifNone) | (content_.Data.Select ? ifSelect : ifNone) |
         (numbersApart ? ifNumbersApart : ifNone) | (doc_.HasSelection() ? ifNone : FindTouchedEndsOfCut(doc_));
}

void TPaster::PasteLink() {
  ClearPlace(doc_);
  // Read when the place is empty: the link will reach from here to the caret.
  const TDocPos start = doc_.GetSelStartPos();
  const bool several = doc_.Selection.Count() > 1;
  InsertHyperlink(doc_, BuildHyperlinkField({.Target = content_.Data.Text}), content_.Data.Text);
  // With several selected ranges, one range from start to caret wouldn't describe what was pasted,
  // so nothing is selected.
  if (content_.Data.Select && !several) doc_.GetPostActions().Selection = TFragment{start, doc_.Caret};
}

// Shapes that were copied without text are anchored at the caret.
void TPaster::PasteShapes() {
  PlaceCaret(doc_, doc_.GetSelStartPos());
  ClearPlace(doc_);
  const TDocPos pos = doc_.Caret;
  // The adoption brings the shapes into the document and names those that float; StepAside needs
  // them again later.
  floating_ = TAdoption(doc_, *content_.Text.Doc, GetFirstSelectedPar(doc_)).FloatingShapes;
  for (TShape* shape : floating_)
    doc_.InsertFieldMarks(*shape->AnchorField, {pos, pos}, TDocFiles::FirstMark, TDocFiles::FirstMark);
  // The caret goes back in front of the marks that were just inserted for the anchors.
  PlaceCaret(doc_, pos);
  doc_.SelectedShapes.Clear();
  for (TShape* shape : floating_) doc_.SelectedShapes.Add(shape);
  doc_.StateFlags.set(sfKeepShapeSelection);
}

// The shapes that were pasted hide none of those that were there.
void TPaster::StepAside() {
  constexpr int32_t Near = 36, Step = 180;
  // Without a window, the shapes stay where they were put.
  if (floating_.empty() || !doc_.HasWindow()) return;
  // Laying out the page and moving shapes can change the caret, the selection and what is asked
  // for after the action, so these are kept and set again at the end.
  const TPostActions asked = doc_.GetPostActions();
  const TDocPos caret = doc_.Caret;
  const TList<TShape*> selected = doc_.SelectedShapes;
  if (doc_.StateFlags[sfListsStale]) doc_.RenumberLists();
  doc_.StateFlags.reset(sfFloatingShapesCached);
  // Just the first page that waits for it is laid out: the shapes' places are compared below, and
  // these come from the layout.
  if (asked.FirstPage != TPostActions::None) doc_.Paginate(asked.FirstPage, asked.FirstPage);

  std::vector<TShapePlace> moves;
  for (TShape* shape : floating_) {
    // Left alone are shapes that are gone again, that have no line in the layout yet, or that are
    // anchored in a table.
    if (!doc_.Shapes.Contains(shape) || !shape->GetAnchorLine() || doc_.IsInTable(shape->AnchorPar->GetIndex()))
      continue;
    RECT rect = shape->Rect;
    // Only a floating shape on the same page counts, with its corner less than 36 away both ways.
    // Those that came together don't count, so they keep their arrangement.
    const auto hides = [&](const TShape* other) {
      return !other->IsInline() && other->PlacedPage == shape->PlacedPage &&
             std::abs(other->Rect.left - rect.left) < Near && std::abs(other->Rect.top - rect.top) < Near &&
             std::ranges::find(floating_, other) == floating_.end();
    };
    for (int i = 0; i < doc_.Shapes.Count(); i++) {
      if (!hides(doc_.Shapes[i])) continue;
      OffsetRect(&rect, Step, Step);
      // Begins again with the first shape, as the new place may hide one that was passed already.
      // With others at 1000 and 1180 both ways, a shape at 1000 ends at 1360.
      i = -1;
    }
    // Moves are collected first, so that every shape is judged by the places from before any of
    // them moved.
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

// Several cells that come to one bring rows or columns along: once, however many cells of a row or table are selected.
static void LeaveCellsServedTogether(TDocFiles& doc, const TPastedContent& content, std::vector<TFragment>& places) {
  // A single cell can go into each of the selected ones.
  if (IsOneCell(content)) return;
  const auto isCell = [&](const TFragment& place) {
    return doc.IsInTable(place.Start.Par) && HoldsCellText(doc, place);
  };
  const auto isServed = [&](const TFragment& before, const TFragment& place) {
    if (!isCell(before) || !isCell(place)) return false;
    const int first = before.Start.Par, next = place.Start.Par;
    // Columns go in once for a whole table, rows once for each row that has selected cells.
    return content.Data.Cells == ccColumns ? doc.GetTableRange(first) == doc.GetTableRange(next)
                                           : doc.GetRowRange(first) == doc.GetRowRange(next);
  };
  // Each place is compared with the last one that was kept: of three selected cells in a row, only
  // the first remains.
  places.erase(std::ranges::unique(places, isServed).begin(), places.end());
}

// Pastes the same content into every selected range that takes text. The ranges are first freed of
// folded text and split at cells, and then served one by one through EditPlaces.
void TPaster::PasteIntoRanges() {
  TCompoundFragment ranges = doc_.Selection;
  LeaveFoldedText(doc_, ranges);
  doc_.ExtendOverFollowingCollapsed(ranges);
  doc_.SplitAtCells(ranges);
  std::vector<TFragment> places;
  for (const TFragment& range : ranges) {
    if (TakesText(doc_, range.Start.Par)) places.push_back(range);
  }
  const bool areCells = places.size() > 1 && content_.IsWholeTable();
  if (areCells) LeaveCellsServedTogether(doc_, content_, places);
  const bool isFormatted = content_.Text.Doc != nullptr, areWords = content_.HoldsWords();
  // Copies for the later places, taken before the first paste changes the content.
  const TPasteData data = content_.Data;
  const TValues values = content_.Values;
  std::optional<TRepeatedText> repeated;
  const auto paste = [&](size_t index, const TFragment& place) {
    // From the second place on, the paster knows that it isn't the first.
    hasOthers_ = index > 0;
    Choose(doc_, place);
    if (!areWords) {  // it is used up, or was fitted to the last place
      content_.Data = data;
      content_.Values = values;
      if (isFormatted) content_.ReadAgain(doc_);
    }
    // Asked for each place, as some of the ranges may lie outside of tables. There a whole table
    // goes the ordinary way.
    if (areCells && IsSelectionInOneTable(doc_) && PasteInTable()) return;
    // Words aren't read again; what the first place prepares in repeated serves the others.
    PasteHere(areWords ? &repeated : nullptr);
  };
  EditPlaces(doc_, ukPaste, places, paste, nullptr, plLast);
}

// Pastes below the caret, line after line; where the text or the cell ends too early, paragraphs are added.
void TPaster::PasteColumnBlock() {
  const std::vector<TPasteData> pieces = content_.Paragraphs();
  PlaceCaret(doc_, doc_.GetSelStartPos());
  ClearPlace(doc_);
  TDocPos pos = doc_.Caret;
  // Fills in the line of the position, which the next step needs.
  doc_.LocatePos(pos);
  const TLine& first = *doc_.Pars[pos.Par]->Lines[pos.Line];
  // The column is kept in pixels, not characters, so that the pieces stand below each other
  // whatever the letters' widths are.
  const int32_t x = first.GetPixelX(pos.Offset - first.FirstChar);
  const bool inCell = doc_.IsInTable(pos.Par);
  const int last = (inCell ? doc_.GetCellRange(pos.Par) : GetCaretStoryRange(doc_)).End.Par;

  std::vector<TDocPos> places;
  for (int par = pos.Par; par <= last && places.size() < pieces.size(); par++) {
    // The ends of rows and hidden paragraphs get no piece.
    if (doc_.IsRowEnd(par) || doc_.IsParHidden(par)) continue;
    // Lays the paragraph out to its end, so that all its lines can be counted.
    doc_.LocateParEnd(par);
    const auto& lines = doc_.Pars[par]->Lines;
    // One piece for each line, not for each paragraph. In the first paragraph, the lines above the
    // caret are passed over.
    for (int i = par == pos.Par ? pos.Line : 0; i < lines.Count() && places.size() < pieces.size(); i++) {
      places.push_back({par, lines[i]->FirstChar + lines[i]->CharIndexAtX(x)});
    }
  }
  // Never negative, as the loops stop when each piece has a place. With 5 pieces and 3 places, two
  // marks are inserted at the end of the last paragraph, and the new ones, last + 1 and last + 2,
  // take the rest.
  if (const size_t missing = pieces.size() - places.size(); missing > 0) {
    const TDocPos end{last, doc_.GetParLength(last) - 1};
    doc_.InsertText(std::u16string(missing, u'\r'), end);
    for (int par = last + 1; places.size() < pieces.size(); par++) places.push_back({par, 0});
  }
  // From the last to the first, so that what is inserted doesn't shift the places that are still
  // to come.
  for (size_t i = pieces.size(); i-- > 0;) {
    PlaceCaret(doc_, places[i]);
    PasteAtCaret(pieces[i]);
  }
}
