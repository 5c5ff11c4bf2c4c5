// The tree of boxes: who owns whom, and the questions that are answered by walking it.
#include "document/layout/Box.h"

#include "document/layout/DocLayout.h"

// Takes document and page from the parent but doesn't join its children; that is left to
// InsertChild. The serial noted in bornAt_ lets RestoreCheckpoint tell boxes made since a
// checkpoint from older ones.
TBox::TBox(TBox* parent, TBoxKind kind)
    : Doc(parent ? parent->Doc : nullptr), Parent(parent), Page(parent ? parent->Page : nullptr), Kind(kind) {
  if (Page) bornAt_ = Page->lastSerial_;
}

TBox::~TBox() {
  ReleaseLines();
  DeleteChildren();
  // For a page this runs after the members of TPage, Shapes among them, have been destroyed, so it
  // must return before the loop.
  if (!Page || Page == this) return;
  for (TShape* shape : Page->Shapes) {
    if (shape->RelativeBox == this) shape->RelativeBox = nullptr;
  }
  Doc->BoxGone(this);
}

void TBox::ReleaseLines() {
  // The lines live on without a box; the links are cut so that none points to a box that is gone.
  for (TLine* line : Lines) line->Box = nullptr;
  Lines.Clear();
}

TPage::TPage(TDocLayout* doc) : TBox(nullptr, bkPage) {
  Doc = doc;
  Page = this;
}

TPage::~TPage() {
  // Children go here and not in the base destructor, because their own destructors still read the
  // Shapes of this page.
  DeleteChildren();
  for (TShape* shape : Shapes) {
    // A shape may have been placed on another page since; that link is left alone.
    if (shape->PlacedPage == this) shape->PlacedPage = nullptr;
  }
}

TTableBox::~TTableBox() {
  // Both neighbours forget this part, but they are not linked to each other.
  if (PreviousPart) PreviousPart->NextPart = nullptr;
  if (NextPart) NextPart->PreviousPart = nullptr;
}

TBox* TBox::InsertChild(int index, std::unique_ptr<TBox> child) {
  Touch();
  // childrenHeight_ is the running sum of the direct children's heights. The height is read before
  // the move, which leaves the pointer empty.
  childrenHeight_ += child->Height();
  Insert(index, std::move(child));
  return (*this)[index];
}

// Removes from the end, so no remaining child has to be shifted. The children before index from
// stay.
void TBox::DeleteChildren(int from) {
  constexpr int Ahead = 3, CacheLine = 64;
  while (Count() > from) {
    if (Count() > Ahead) {  // of the thousands in a long table, each would have to be waited for
      // With ten children, the box at index 9 is deleted while the one at index 6 is fetched. A
      // prefetch can't fault, so it does no harm that the size of a cell box is used for boxes of
      // other kinds.
      const auto* next = reinterpret_cast<const std::byte*>((*this)[Count() - 1 - Ahead]);
      for (size_t at = 0; at < sizeof(TCellBox); at += CacheLine) __builtin_prefetch(next + at);
    }
    childrenHeight_ -= Last()->Height();
    Delete(Count() - 1);
  }
}

void TBox::SetBounds(const RECT& bounds) {
  Touch();
  if (Parent) {
    Parent->Touch();
    // Has to come before the new bounds are stored, since Height() must still give the old height:
    // from 100 to 130 adds 30. The box is taken to be in its parent already; a new one gets its
    // Bounds directly, as in GetStoryBox, because InsertChild counts its height.
    Parent->childrenHeight_ += bounds.bottom - bounds.top - Height();
  }
  Bounds = bounds;
}

// Moves this box alone, not the bounds of its children. The height stays the same, so the parent's
// sum needs no change.
void TBox::MoveBy(int32_t x, int32_t y) {
  if (x == 0 && y == 0) return;
  Touch();
  Bounds = {Bounds.left + x, Bounds.top + y, Bounds.right + x, Bounds.bottom + y};
}

void TBox::PlaceLine(TLine* line) {
  line->Detach();
  Touch();
  line->Box = this;
  // Taken before the line is added, so it equals the line's place in Lines.
  line->BoxIndex = Lines.Count();
  Lines.Add(line);
}

// --- Outwards

TBox* TBox::GetPageContainer() {
  TBox* box = this;
  while (box && !box->Has(bfPageContainer)) box = box->Parent;
  return box;
}

TBox* TBox::GetTextContainer() {
  if (TBox* column = GetPageContainer()) return column;
  // Without a page container, the nearest box will do that is a story box but neither table nor
  // cell; the comparison with the whole mask asks for all three at once.
  TBox* box = this;
  while (box && (box->Flags & (bfStoryBox | bfTable | bfCell)) != bfStoryBox) box = box->Parent;
  return box;
}

TCellBox* TBox::GetCellBox() {
  TBox* box = this;
  while (box && !box->Has(bfCell)) box = box->Parent;
  // The cast relies on bfCell being set on cell boxes alone. Null stays null.
  return static_cast<TCellBox*>(box);
}

TTableBox* TBox::GetTableBox() {
  TBox* box = this;
  while (box && !box->Has(bfTable)) box = box->Parent;
  return static_cast<TTableBox*>(box);
}

// A box is not its own descendant, as the walk starts at the parent; FirstLineOfPar therefore
// tests for the box itself as well.
bool TBox::IsDescendantOf(const TBox* ancestor) const {
  const TBox* box = Parent;
  while (box && box != ancestor) box = box->Parent;
  return box != nullptr;
}

bool TBox::InCellFirstPart() const {
  const TBox* box = Parent;
  while (box && !box->Has(bfCellFirstPart)) box = box->Parent;
  return box != nullptr;
}

bool TBox::IsAtPageTop() {
  if (!HasNoLines()) return false;
  const TBox* column = GetPageContainer();
  if (!column) return true;
  // A section area that comes before the column's own on the page means that something stands
  // above it.
  for (const TBox* child : *Page) {
    if (child == column->Parent) break;
    if (child->Has(bfSectionArea)) return false;
  }
  for (const TBox* box = this; box != column; box = box->Parent) {
    // On the way up to the column, each box has to be the first child of its parent. Cells stand
    // side by side, so for them it is enough that no sibling has a higher top; a cell in the third
    // column can pass.
    if (!box->Has(bfCell)) {
      if ((*box->Parent)[0] != box) return false;
      continue;
    }
    for (const TBox* sibling : *box->Parent) {
      if (sibling->Bounds.top < box->Bounds.top) return false;
    }
  }
  return true;
}

// Finds the column's box for a story, the last one if there are several, or appends a new one as
// wide as the column. The box must lie within a page container.
TBox* TBox::GetStoryBox(uint8_t story) {
  TBox* column = GetPageContainer();
  for (int i = column->Count() - 1; i >= 0; i--) {
    if ((*column)[i]->Story == story) return (*column)[i];
  }
  auto box = std::make_unique<TBox>(column);
  box->Flags = bfStoryBox;
  box->Story = story;
  box->Bounds.right = column->Width();
  box->Margins.left = column->Margins.left;
  box->Margins.right = column->Margins.right;
  return column->AddChild(std::move(box));
}

// --- Inwards. A box that holds lines is a leaf for all questions but its drop caps' own.

namespace {

bool Skips(const TBox* box, TStorySet stories) {
  // An empty set means all stories. A box without a story of its own isn't skipped, since boxes of
  // a wanted story may lie inside it.
  return stories != 0 && box->Story != NoStory && !(stories & StorySet(box->Story));
}

}  // namespace

bool TBox::HasNoLines() const {
  return Lines.IsEmpty() && std::all_of(begin(), end(), [](const TBox* child) { return child->HasNoLines(); });
}

TLine* TBox::FirstLine(TStorySet stories) const {
  if (Skips(this, stories)) return nullptr;
  if (!Lines.IsEmpty()) return Lines[0];
  for (const TBox* child : *this) {
    if (TLine* line = child->FirstLine(stories)) return line;
  }
  return nullptr;
}

TLine* TBox::LastLine(TStorySet stories) const {
  if (Skips(this, stories)) return nullptr;
  if (!Lines.IsEmpty()) return Lines.Last();
  for (int i = Count() - 1; i >= 0; i--) {
    if (TLine* line = (*this)[i]->LastLine(stories)) return line;
  }
  return nullptr;
}

void TBox::CollectLines(TStorySet stories, TList<TLine*>& lines) const {
  if (Skips(this, stories)) return;
  for (TLine* line : Lines) lines.Add(line);
  if (!Lines.IsEmpty()) return;
  for (const TBox* child : *this) child->CollectLines(stories, lines);
}

int TBox::CountLines(TStorySet stories) const {
  if (Skips(this, stories)) return 0;
  int count = Lines.Count();
  for (const TBox* child : *this) count += child->CountLines(stories);
  return count;
}

int TBox::GetLineOrdinal(const TLine* line) const {
  TList<TLine*> lines;
  // Headers and footers are counted apart from all other stories, so the third line of the text
  // has ordinal 2 however many lines the header has. The line must have a box.
  const TStorySet headers = StorySet(stHeadersFooters);
  CollectLines(line->Box->Story == stHeadersFooters ? headers : ~headers, lines);
  return lines.IndexOf(const_cast<TLine*>(line));
}

int TBox::FirstLineOfPar(int par) const {
  for (const TLine* line : Doc->Pars[par]->Lines) {
    if (line->Box && (line->Box == this || line->Box->IsDescendantOf(this))) return line->Index;
  }
  // No line of the paragraph lies in this box; INT_MAX comes after any real index.
  return INT_MAX;
}

bool TBox::LinesInParRange(TStorySet stories, const TFragment& range) const {
  const TLine *first = FirstLine(stories), *last = LastLine(stories);
  // Only the two ends are tested, which relies on the lines between them following the order of
  // the paragraphs. A box without lines fits any range.
  return !first || (first->Par->GetIndex() >= range.Start.Par && last->Par->GetIndex() <= range.End.Par);
}

TSection* TBox::GetFirstLineSection() const {
  const TLine* line = FirstLine(StorySet(stMainText) | StorySet(stFootnotes) | StorySet(stEndnotes));
  return line ? Doc->GetSection(line->Par->GetIndex()) : nullptr;
}

// --- Attempts

void TPage::Journal(TBox& box) {
  // Has to run before the box changes, as it stores the present values. For the lines their number
  // is enough, because an attempt adds them at the end. The earlier savedAt_ is kept as well, so
  // that undoing restores it.
  journal_.push_back({&box, box.Flags, box.Bounds, box.Margins, box.MaxHeight, box.UsedHeight, box.childrenHeight_,
                      box.savedAt_, box.Lines.Count()});
  box.savedAt_ = newestSerial_;
}

// Shared by all pages: the first checkpoint of a page borrows these vectors and dropping its last
// one returns them, so their memory is used again.
std::vector<TPage::TSavedBox> TPage::spareJournal_;
std::vector<TPage::TCheckpoint> TPage::spareCheckpoints_;

int TPage::SaveCheckpoint() {
  if (checkpoints_.empty()) {
    journal_.swap(spareJournal_);
    checkpoints_.swap(spareCheckpoints_);
  }
  const auto copy = [](const std::unique_ptr<TCompoundFragment>& notes) {
    return notes ? std::make_unique<TCompoundFragment>(*notes) : nullptr;
  };
  // The length of the journal marks where the changes after this checkpoint begin. The notes are
  // copied in depth, since the page's own may change during the attempt.
  checkpoints_.push_back(
      {++lastSerial_, journal_.size(), NextFootnote, NextEndnote, copy(Footnotes), copy(Endnotes), Shapes});
  return newestSerial_ = lastSerial_;
}

// Goes back to the named checkpoint and drops the later ones. It stays in force itself and can be
// restored again, which is why the notes are copied and not moved out. The serial must belong to
// an open checkpoint.
void TPage::RestoreCheckpoint(int serial, bool keepShapes) {
  while (checkpoints_.back().Serial != serial) checkpoints_.pop_back();
  newestSerial_ = serial;
  const TCheckpoint& checkpoint = checkpoints_.back();
  NextFootnote = checkpoint.NextFootnote;
  NextEndnote = checkpoint.NextEndnote;
  Footnotes = checkpoint.Footnotes ? std::make_unique<TCompoundFragment>(*checkpoint.Footnotes) : nullptr;
  Endnotes = checkpoint.Endnotes ? std::make_unique<TCompoundFragment>(*checkpoint.Endnotes) : nullptr;
  if (!keepShapes) Shapes = checkpoint.Shapes;

  std::vector<TBox*> kept;
  // Runs from the newest entry to the oldest, so a box saved more than once ends with its earliest
  // state. With a mark of 2 and five entries, it undoes 4, 3 and 2.
  for (size_t i = journal_.size(); i-- > checkpoint.JournalLength;) {
    const TSavedBox& saved = journal_[i];
    TBox* box = saved.Box;
    while (box->Lines.Count() > saved.LineCount) {
      box->Lines.Last()->Box = nullptr;
      box->Lines.DeleteLast();
    }
    box->Flags = saved.Flags;
    box->Bounds = saved.Bounds;
    box->Margins = saved.Margins;
    box->MaxHeight = saved.MaxHeight;
    box->UsedHeight = saved.UsedHeight;
    box->childrenHeight_ = saved.ChildrenHeight;
    box->savedAt_ = saved.SavedAt;
    if (box->bornAt_ < serial) kept.push_back(box);
  }
  // New boxes are deleted only now, because the journal entries just read may point to them. Those
  // inside other new boxes go with their parents, so looking through the older boxes is enough.
  // The sums of heights have already been restored.
  for (TBox* box : kept) {
    for (int i = box->Count() - 1; i >= 0; i--) {
      if ((*box)[i]->bornAt_ >= serial) box->Delete(i);
    }
  }
  journal_.resize(checkpoint.JournalLength);
}

// Accepts what was done since the checkpoint. The journal has to stay while an older checkpoint is
// open, as that one may still be restored.
void TPage::DropCheckpoint(int serial) {
  std::erase_if(checkpoints_, [&](const TCheckpoint& checkpoint) { return checkpoint.Serial == serial; });
  newestSerial_ = checkpoints_.empty() ? 0 : checkpoints_.back().Serial;
  if (newestSerial_ > 0) return;
  // Clearing keeps the capacity, which then passes to the spare vector.
  journal_.clear();
  spareJournal_ = std::exchange(journal_, {});
  spareCheckpoints_ = std::exchange(checkpoints_, {});
}

void TPage::CountNotesAnew(const TSection& section) {
  if (section.FootnoteOptions.Restart == nrEachSection) NextFootnote = section.FootnoteOptions.StartAt;
  if (section.EndnoteOptions.Restart == nrEachSection) NextEndnote = section.EndnoteOptions.StartAt;
}

// --- Headers and footers

int32_t TPage::GetHeaderHeight() const {
  const int32_t top = Section->PageSetup.Top;
  // A header taller than the top margin pushes the text down: with a margin of 1000 and a header
  // ending at 1400, the result is 1400.
  return HeaderBox ? std::max(top, int32_t{HeaderBox->Bounds.bottom}) : top;
}

int32_t TPage::GetFooterHeight() const {
  const int32_t bottom = Section->PageSetup.Bottom;
  // Measured upwards from the page's lower edge: a footer starting at 14500 on a page ending at
  // 16000 takes 1500, unless the margin is larger.
  return FooterBox ? std::max(bottom, int32_t{Bounds.bottom - FooterBox->Bounds.top}) : bottom;
}
