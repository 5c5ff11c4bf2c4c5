/*
 * Fills a box with the paragraphs and tables of a range and moves the range's start on behind what
 * has been placed. Run decides what comes next and turns the flags of the steps into its result.
 * Before something that keeps with the next is placed, a page checkpoint is saved together with
 * the position and the flags. If what follows it then finds no room, those three are set back and
 * the content goes elsewhere; if it finds room, the checkpoint is dropped.
 */
#include "document/layout/FormatFonts.h"
#include "document/layout/LineFormatter.h"
#include "document/layout/TableLayout.h"
#include "document/model/StateFlags.h"

uint32_t TBox::LayoutRange(TFragment& range) { return TRangeLayout(*this, range).Run(); }

uint32_t TRangeLayout::Run() {
  bool more = true;
  while (more && !IsFragmentEmpty(range_)) {
    const int par = range_.Start.Par;
    // A paragraph of length 0 is stepped over without a line. If it is the last one, the start
    // becomes the end itself and not a place behind it.
    if (doc_.GetParLength(par) == 0) {
      range_.Start = {par + 1, 0};
      if (par >= range_.End.Par) range_.Start = range_.End;
    } else {
      // Inside a cell the paragraphs are in a table, too, but have to be placed as text: otherwise
      // the cell would begin its own table again. A table that isn't sound also becomes plain
      // paragraphs.
      more = doc_.IsInTable(par) && box_.Kind != bkCell && TTableLayout::IsSound(doc_.GetTable(par)) ? PlaceTable()
                                                                                                     : PlacePar();
    }
  }
  DropChain();
  if (shapePlaced_) return lrUnchanged | lrShapePlaced;
  // An earlier paragraph may have set lrMore, which must not be reported once nothing is left. If
  // there is neither lrMore nor an end, nothing has been placed here.
  if (IsFragmentEmpty(range_)) return (flags_ & ~lrMore) | lrDone;
  return flags_ & lrMore ? flags_ : flags_ | lrUnchanged;
}

bool TRangeLayout::PlacePar() {
  const int par = range_.Start.Par;
  if (!doc_.IsInTable(par)) {
    StartTitles(par);
    StartChain(par);
  }
  // Paragraphs that follow each other share a line box, so one is made only when the last child is
  // none. A value of 0 means that there was no need for one, and no checkpoint to give back.
  int fresh = 0;
  if (box_.IsEmpty() || !box_.Last()->Has(bfLineBox)) {
    fresh = page_.SaveCheckpoint();
    auto lines = std::make_unique<TBox>(&box_);
    lines->Flags = bfLineBox;
    lines->Story = box_.Story;
    lines->Bounds = {0, box_.NextTop(), box_.Width(), box_.NextTop()};
    lines->Margins.left = box_.Margins.left;
    lines->Margins.right = box_.Margins.right;
    box_.AddChild(std::move(lines));
  }
  // Cut to this paragraph, so that the line box doesn't run on into the next one, which may be a
  // table or begin a chain.
  TFragment own = range_;
  if (range_.End.Par > par) own.End = doc_.GetParEndPos(par);
  const uint32_t result = box_.Last()->LayoutLines(own);
  if (result & lrShapePlaced) {  // all will be laid out again
    shapePlaced_ = true;
    return false;
  }
  if (fresh) {
    // Nothing stands in the new line box: going back removes it.
    if (result & lrUnchanged) page_.RestoreCheckpoint(fresh);
    page_.DropCheckpoint(fresh);
  }
  flags_ |= result & lrBreaks;
  if (result & lrUnchanged) {
    // A page break is no lack of room. Without its chain, TakeBackChain has nothing to move, and
    // what keeps with the next stays here.
    if (result & lrPageBreak) DropChain();
    TakeBackChain();
    return false;
  }

  range_.Start = own.Start;
  // With a length of 12, a start of {5, 12} becomes {6, 0}, so that the next round begins with the
  // next paragraph.
  if (!IsFragmentEmpty(range_) && range_.Start.Offset >= doc_.GetParLength(par)) range_.Start = {par + 1, 0};
  if (IsFragmentEmpty(range_) || (result & lrBreaks)) DropChain();
  while (chain_ && range_.Start > TDocPos{chain_->Next, 0}) ContinueChain();
  if (!IsFragmentEmpty(range_)) flags_ |= lrMore;
  if (result & lrMore) {  // the box is full, or a break ended it
    TakeBackChain();
    return false;
  }
  SkipCollapsed();
  return !(flags_ & lrBreaks);
}

// What a collapsed heading hides takes no room.
void TRangeLayout::SkipCollapsed() {
  int first, last;
  if (IsFragmentEmpty(range_) || box_.Story != stMainText || !doc_.FindCollapsedRange(range_.Start.Par, first, last))
    return;
  // None of the hidden paragraphs will be laid out, so a section break among them has to be found
  // here and passed on in the flags.
  const bool sectionEnds =
      doc_.GetSection(first) != doc_.GetSection(last) || doc_.Pars[last]->EndsWithMark(scSectionBreak);
  CountHiddenNotes(first, last);
  range_.Start = {last + 1, 0};
  if (last >= range_.End.Par) range_.Start = range_.End;
  if (sectionEnds) flags_ |= lrSectionBreak;
  DropChain();
}

// So that those behind keep their numbers. A page that counts its own footnotes has none of these.
void TRangeLayout::CountHiddenNotes(int first, int last) {
  for (int par = first; par <= last; par++) {
    TPar& hidden = *doc_.Pars[par];
    if (doc_.Pars[par - 1]->GetSectionBreak() && !doc_.IsDraft()) page_.CountNotesAnew(*doc_.GetSection(par));
    hidden.Normalize();
    // Counted in a copy, which is taken over only where footnotes don't begin anew on each page.
    // Endnotes count on directly.
    int footnote = page_.NextFootnote;
    if (hidden.UpdateNoteMarks(0, footnote, page_.NextEndnote)) hidden.Relayout(false);
    if (doc_.GetSection(par)->FootnoteOptions.Restart != nrEachPage) page_.NextFootnote = footnote;
  }
}

// --- Keep with next

bool MustStay(TBox& box) { return !box.Doc->StateFlags[sfBalancingColumns] && box.IsAtPageTop(); }

bool EndsColumns(const TPar& par) {
  const int index = par.GetIndex(), end = par.Doc->GetStoryEnd(stMainText);
  const bool endsPage = index == end || (index < end && par.Doc->Pars[index + 1]->Format[ppPageBreakBefore] == 1);
  // The first paragraph has none above it to ask. A number or an anchored shape would show even
  // without text. Whether there is text is left to the caller.
  if (index == 0 || !endsPage || par.NumberPar || par.Has(pfAnchoredShapes)) return false;
  const TSection* above = par.Doc->Pars[index - 1]->GetSectionBreak();
  return above && above->Format.BreakKind == sbContinuous && above->Format.ColumnCount > 1;
}

int KeepsWith(TDocLayout& doc, int par, bool keepTable) {
  if (!doc.IsInTable(par)) {
    const TPar& text = *doc.Pars[par];
    return text.Format[ppKeepWithNext] == 1 && !text.HoldsBreak(true) ? par + 1 : par;
  }
  // A row counts as a whole: one paragraph in it that keeps with the next is enough. If the row
  // has paragraphs 4 to 7, the result is 8.
  const TFragment range = doc.GetRowRange(par);
  const TTableRow* row = doc.GetTableRow(par);
  bool keeps = keepTable || (row && row->HeaderRow);
  for (int i = range.Start.Par; i <= range.End.Par && !keeps; i++) keeps = doc.Pars[i]->Format[ppKeepWithNext] == 1;
  return keeps ? range.End.Par + 1 : par;
}

void TRangeLayout::StartChain(int par, bool keepTable) {
  // There is one chain at a time. The rest of a paragraph that began further up can't start one,
  // since going back would not bring its beginning along.
  if (chain_ || (par == range_.Start.Par && range_.Start.Offset > 0) || box_.Story == stHeadersFooters) return;
  const int next = KeepsWith(doc_, par, keepTable);
  if (next == par) return;
  // What the paragraph before keeps with it, too, but began further up: the chain has broken already.
  const bool goesOn =
      par > doc_.GetStoryStart(doc_.GetStory(par)) && doc_.Pars[par - 1]->IsPlaced() && KeepsWith(doc_, par - 1) == par;
  chain_ = {page_.SaveCheckpoint(), goesOn || MustStay(box_), par, next, keepTable, range_.Start, flags_};
}

// The height that a table row has on this page, or at least will have: the same whether it was laid out before or not.
static int32_t LeastRowHeight(TDocLayout& doc, const TPage& page, int par, bool whole) {
  const TFragment range = doc.GetRowRange(par);
  const TTableRow* row = doc.GetTableRow(par);
  const TFormatFont font = GetFormatFont(doc.GetLineFormat(doc.Pars[par]->Lines[0]->StartFormat), false);
  int32_t height = ToTwips(font.Ascent + font.Descent);
  // What follows a chain needs room only for its first line.
  if (!whole) return height;
  if (row) height = std::max(height, std::abs(row->Height));
  for (int i = range.Start.Par; i < range.End.Par; i++) {
    const auto& lines = doc.Pars[i]->Lines;
    TCellBox* cell = lines.IsEmpty() || !lines[0]->Box ? nullptr : lines[0]->Box->GetCellBox();
    // Only cells drawn on this page have a height to go by. One that is merged downwards may owe
    // its height to other rows.
    if (!cell || cell->Page != &page || !cell->IsDrawn()) continue;
    if (const TTableCell* own = cell->Cell(); own && !own->VMerged) height = std::max(height, cell->Height());
  }
  return height;
}

// Whether no page could hold it.
bool TRangeLayout::IsChainTooLong() {
  // Takes the heights off the room between header and footer until it is negative or the chain
  // ends. With room for 12000, paragraphs of 7000 and 4500 leave 500; if the first line behind
  // them is 600 high, the chain is too long.
  int32_t room = page_.Height() - page_.GetHeaderHeight() - page_.GetFooterHeight();
  for (int index = chain_->First; index <= range_.End.Par && room >= 0;) {
    const int next = KeepsWith(doc_, index, chain_->WholeTable);
    const bool inTable = doc_.IsInTable(index);
    TPar& par = *doc_.Pars[index];
    // Paragraphs further down may have no lines yet, and both ways of measuring below read them.
    if (!par.Has(pfLaidOut) || par.Lines.IsEmpty()) {
      par.SpaceBefore = par.SpaceAfter = 0;  // those of a former layout
      par.BuildLines(0, inTable ? NoWidthLimit : box_.GetTextWidth(index) - par.Format[ppRightIndent]);
    }
    if (inTable) {
      room -= LeastRowHeight(doc_, page_, index, next != index);
    } else {
      for (const TLine* line : par.Lines) {
        room -= line->Height;
        if (next == index) break;
      }
    }
    if (next == index) break;  // of what follows the chain, the beginning stands with it
    index = next;
  }
  return room < 0;
}

// What stands behind it has begun, and may keep with the next one, too.
void TRangeLayout::ContinueChain() {
  const int last = chain_->Next;
  if (last <= range_.End.Par && (chain_->WholeTable || last - chain_->First < LongestChain))
    chain_->Next = KeepsWith(doc_, last, chain_->WholeTable);
  // What stands there doesn't keep with anything further, or the chain has reached its limit: it
  // has found its room and needn't be undone any more.
  if (chain_->Next == last) DropChain();
}

// A heading behind a table, which may keep with it to the page's top.
void TRangeLayout::StartTitles(int par) {
  if (!chain_ || range_.Start.Offset > 0 || par <= chain_->First || !doc_.IsInTable(par - 1)) return;
  // Only the last heading behind a table counts; an earlier one gives its checkpoint back.
  if (titles_) page_.DropCheckpoint(titles_->Checkpoint);
  titles_ = {page_.SaveCheckpoint(), false, par, par, false, range_.Start, flags_};
}

void TRangeLayout::DropChain() {
  if (titles_) page_.DropCheckpoint(titles_->Checkpoint);
  if (chain_) page_.DropCheckpoint(chain_->Checkpoint);
  titles_.reset();
  chain_.reset();
}

bool TRangeLayout::TakeBackChain() {
  constexpr int MostTitles = 3;  // with a caption; they don't stand alone above the longest table
  // Both chains are measured to chain_->Next, as titles_ doesn't move its own along. That is
  // possible because titles_ exists only while chain_ does: StartTitles asks for it, and DropChain
  // resets both.
  const auto holdsTitles = [&](const TChain& chain) {
    return !doc_.IsInTable(chain.First) && chain_->Next - chain.First <= MostTitles;
  };
  // From paragraph 10 to 13 it is 3, so a chain of text leaves without being measured. From 10 to
  // 14 it leaves only if a page could hold it. If the whole chain can't leave, the headings behind
  // the table may still do so.
  const bool all = chain_ && !chain_->Stays && (holdsTitles(*chain_) || !IsChainTooLong());
  const bool leaves = all || (titles_ && holdsTitles(*titles_));
  if (leaves) TakeBack(all ? *chain_ : *titles_);
  // Only now, since TakeBack works on a reference into chain_ or titles_ and needs its checkpoint.
  DropChain();
  return leaves;
}

void TRangeLayout::TakeBack(const TChain& chain) {
  page_.RestoreCheckpoint(chain.Checkpoint);
  range_.Start = chain.Start;
  flags_ = chain.Flags;
  if (!chain.Table) return;
  // The rows above the chain stay in the box. The table is closed again behind them, and lrMore
  // tells that something has been placed.
  chain.Table->Rows.resize(chain.Rows);
  TTableLayout::Finish(*chain.Table);
  flags_ |= lrMore;
}
