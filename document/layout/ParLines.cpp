// The lines of a paragraph: wrapping it, beside floating shapes too, and finding a character's line.
#include "document/layout/DocLayout.h"
#include "document/layout/LineFormatter.h"
#include "document/model/BorderThickness.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Measures.h"

TPar::TPar(TDocModel& doc) : Doc(&doc), Format(DefaultParFormat()) {}
TPar::~TPar() = default;

void TPar::DropLines(int from) { Lines.Truncate(from); }

// With build false it only forgets: the lines go and both flags are cleared, which is how
// UpdateNoteMarks treats the paragraphs of a renumbered note.
void TPar::Relayout(bool build, int32_t width) {
  DropLines();
  Flags &= ~uint32_t{pfLaidOut};
  if (!build) {
    Flags &= ~uint32_t{pfNormalized};
    return;
  }
  const int32_t right = Format[ppRightIndent];
  // A negative right indent lets lines run past the given width, but not in a draft. With width
  // 9000 and an indent of -300, lines get 9300, in a draft 9000.
  BuildLines(0, width - (Doc->IsDraft() ? std::max(0, right) : right));
  Flags |= pfLaidOut;
}

TLine* TPar::AddLine(int32_t width, int32_t row) {
  TLine* line = Lines.Add(std::make_unique<TLine>(this));
  line->Index = Lines.Count() - 1;
  line->Row = row;
  line->Width = width;
  return line;
}

// Counts the characters up to the last one above a space, so trailing tabs and other control
// characters are cut as well: "1." and a tab give 2. A blank number gives 0.
int32_t EndOfNumber(const TLine& number) {
  const std::u16string text = number.Par->GetText();
  int32_t end = number.CharCount;
  while (end > 0 && text[static_cast<size_t>(end) - 1] <= u' ') end--;
  return end;
}

// Wherever a line is aligned to, its number stands right before its text.
static void PutNumberBefore(const TLine& line) {
  const TPar& par = *line.Par;
  TLine& number = *par.NumberPar->Lines[0];
  // The position behind the number's last character lands on the line's first position, so the
  // line must be aligned before.
  number.Positions.Move(line.Positions[0] - number.Positions[number.CharCount]);
  if (par.Format[ppInTable] != 1) return;
  // A column may be too narrow for the indent of its numbers: they stay out of the next one, and of the one before.
  const int32_t start = number.Positions[0];
  // With a single character in the paragraph, a number whose visible end passes the line's width
  // moves left, but not beyond 0. Start 30, visible end 110 and width 100 move it by 10.
  if (par.Length() == 1) {
    const int32_t beyond = number.Positions[EndOfNumber(number)] - ToMeasure(line.Width);
    if (beyond > 0 && start > 0) number.Positions.Move(-std::min(beyond, start));
  } else {
    // The number may start left of 0 only as far as its own indent puts it there. Indent 10 and
    // NumberShift 25 give -15, so a start of -20 moves right by 5.
    const int32_t least = std::min(0, par.GetIndentPixels(line.FirstChar) - par.NumberPar->NumberShift);
    if (start < least) number.Positions.Move(least - start);
  }
}

// Rebuilds the lines from fromLine on and keeps those before it. A fromLine beyond the last line
// continues behind that one.
void TPar::BuildLines(int fromLine, int32_t width, TWrapState* wrap, int32_t endLineAt) {
  Normalize();
  if (fromLine == 0) Flags &= ~uint32_t{pfWrapsShapes};
  fromLine = std::min(fromLine, Lines.Count());
  TLineFormatter formatter(*this);
  formatter.EndLineAt = endLineAt;
  // The start is read from lines that exist now, so this has to come before DropLines.
  if (fromLine < Lines.Count()) {
    formatter.StartAt(*Lines[fromLine]);
  } else if (fromLine > 0) {
    formatter.StartBehind(*Lines.Last());
  }
  DropLines(fromLine);

  if (fromLine == 0 && Has(pfDropCap)) {
    // The drop cap alone: the caller puts it in its place, and has the rest wrapped round it.
    const uint32_t handle = GetDropCap()->Handle();
    for (const TContentItem& item : Content) {
      if (item.IsTag(tkFieldEnd) && item.Value == handle) formatter.EndUnit = item.EndUnit();
    }
    formatter.NeverBreak = true;
    TLine* line = AddLine(width, 0);
    line->Flags |= lfDropCapLine;
    formatter.Format(*line);
  } else {
    if (wrap) BuildFlowingLines(formatter, width, *wrap);
    const int firstPlain = Lines.Count();
    // Even a paragraph without text gets one line, and the code below relies on Lines[0].
    while (!formatter.AtEnd() || Lines.IsEmpty()) {
      TLine* line = AddLine(width, Lines.IsEmpty() ? 0 : Lines.Last()->Row + 1);
      if (wrap && wrap->Top != Unset && Lines.Count() == firstPlain + 1) {  // behind a row that was moved down
        line->Top = wrap->Top;
        line->Flags |= lfFlowPlaced;
      }
      formatter.Format(*line);
    }
  }

  if (wrap) {
    // A drop cap line with text after it does not count as the first row; the row of the line
    // behind it does.
    const int32_t firstRow = Lines[Lines[0]->Has(lfDropCapLine) && Lines.Count() > 1 ? 1 : 0]->Row;
    for (int i = fromLine; i < Lines.Count(); i++) {
      TLine* line = Lines[i];
      if (!line->Has(lfBesideShape)) continue;
      if (line->Row == firstRow) line->Flags |= lfFirstRow;
      if (line->Row == Lines.Last()->Row) line->Flags |= lfLastRow;
    }
  }
  // A second pass, because the last row is known only now. In it the order matters: the number
  // follows the aligned text, and the test against the shapes needs the height that SetHeight
  // gives.
  for (int i = fromLine; i < Lines.Count(); i++) {
    TLine* line = Lines[i];
    if (endLineAt > 0 && line->EndChar() == endLineAt) line->Flags |= lfCutShort;
    if (line->Has(lfBesideShape)) formatter.AlignPiece(*line);
    if (line->ShowsListNumber()) PutNumberBefore(*line);
    line->SetHeight();
    if (wrap && line->Has(lfFlowPlaced) && wrap->Hit({0, line->Top, width, line->Top + line->Height})) {
      Flags |= pfWrapsShapes;
    }
  }
}

// Rows beside the shapes, as long as one reaches below the text. Leaves in wrap.Top where the next line must stand, or
// Unset when it simply follows.
void TPar::BuildFlowingLines(TLineFormatter& formatter, int32_t width, TWrapState& wrap) {
  int32_t y = wrap.Top;
  bool moved = false;
  wrap.RightLimit = width;
  while (!formatter.AtEnd()) {
    const int32_t nextBottom = wrap.NextBottom(y);
    if (nextBottom == INT_MAX) break;
    // A failed row leaves no lines, so the next try starts at the nearest bottom edge below y.
    // When no shape reaches below that, the loop ends and the plain lines begin there.
    moved = !BuildRow(formatter, width, wrap, y);
    y = moved ? nextBottom : wrap.Pieces[0].top + wrap.RowHeight;
    if (moved) Flags |= pfWrapsShapes;
  }
  wrap.Top = moved ? y : Unset;
}

// One row, a piece between two shapes after the other. False when nothing fits at this height.
bool TPar::BuildRow(TLineFormatter& formatter, int32_t width, TWrapState& wrap, int32_t y) {
  const int first = Lines.Count(), row = first == 0 ? 0 : Lines.Last()->Row + 1;
  wrap.Pieces.clear();
  wrap.RowHeight = 0;
  // The first line stands before or behind the others beside a shape, too.
  const int32_t shift = Has(pfDropCap) ? 0 : Format[ppFirstIndent];
  // Measured from the leftmost line start, so never negative. A first indent of 300 gives 300 for
  // the first line and 0 for the others; one of -300 gives 0 and 300.
  const int32_t indent = (OnlyBreaksBefore(formatter.Offset()) ? shift : 0) - std::min(0, shift);
  int32_t x = ToTwips(GetIndentPixels(formatter.Offset()));
  while (const RECT* area = wrap.Hit({x, y, x + 1, y + 1})) x = area->right + indent;
  std::vector<int32_t> lefts;  // of its lines
  while (!formatter.AtEnd() && x < width) {
    TLine* line = AddLine(width, row);
    line->Top = y;
    line->Flags |= lfBesideShape | lfFlowPlaced;
    if (lefts.empty()) line->Flags |= lfRowStart;
    const size_t before = wrap.Pieces.size();
    wrap.Pieces.push_back({x, y, x + 1, y + 1});
    formatter.Format(*line, &wrap);
    if (line->UnitCount > 0) {
      lefts.push_back(x);
    } else {
      // A piece that took no text leaves neither line nor rectangle, which keeps lefts in step
      // with the lines from first on.
      DropLines(Lines.Count() - 1);
      wrap.Pieces.resize(before);
    }
    x = wrap.NextX + (lefts.empty() ? indent : 0);  // of a shape that begins a little lower than the line
  }
  if (wrap.Pieces.empty()) return false;

  // Pieces of a row share one baseline: the first line collects the largest values, then all lines
  // take them over.
  TLine* highest = Lines[first];
  for (int i = first; i < Lines.Count(); i++) {
    highest->Ascent = std::max(highest->Ascent, Lines[i]->Ascent);
    highest->TextAscent = std::max(highest->TextAscent, Lines[i]->TextAscent);
    highest->Descent = std::max(highest->Descent, Lines[i]->Descent);
  }
  for (int i = first; i < Lines.Count(); i++) {
    TLine* line = Lines[i];
    line->Ascent = highest->Ascent;
    line->TextAscent = highest->TextAscent;
    line->Descent = highest->Descent;
    const int32_t left = lefts[static_cast<size_t>(i - first)];
    // Only now is the full row height known, so a shape that begins below the top of the row may
    // still cut a line short. Width counts from the left edge of the text area, not from the
    // line's start.
    for (const RECT& area : wrap.Exclusions) {
      if (area.left > left && area.top < y + wrap.RowHeight && area.bottom > y)
        line->Width = std::min(line->Width, area.left);
    }
  }
  return true;
}

// Needs lines sorted by FirstChar. An offset where two lines meet belongs to the earlier one,
// unless that ends with a break and afterBreak is false. With lines starting at 0, 10 and 20,
// offset 15 gives 1, offset 10 gives 0, or 1 after such a break. Lines up to minLine are not
// stepped back from, and without lines the result is 0.
int TPar::LineAtOffset(int32_t offset, int minLine, bool afterBreak) const {
  const auto next = std::upper_bound(Lines.begin(), Lines.end(), offset,
                                     [](int32_t at, const TLine* line) { return at < line->FirstChar; });
  const int index = std::max(0, static_cast<int>(next - Lines.begin()) - 1);
  if (index > std::max(0, minLine) && Lines[index]->FirstChar == offset) {
    if (afterBreak || !Lines[index - 1]->EndsWithBreak()) return index - 1;
  }
  return index;
}

bool TPar::IsFirstLinePlaced() const { return !Lines.IsEmpty() && Lines[0]->Box; }

int32_t TPar::GetIndentPixels(int32_t offset) const {
  const int32_t left = Format[ppLeftIndent], first = Format[ppFirstIndent];
  const bool besideDropCap = Has(pfDropCap) && !Lines.IsEmpty() && Lines[0]->EndChar() == offset;
  // Text right behind the drop cap takes over only a negative first indent.
  const int32_t indent = OnlyBreaksBefore(offset) ? first : besideDropCap ? std::min(0, first) : 0;
  int32_t x = ToMeasure(left + indent);
  // Shifts all lines alike, so a hanging indent survives. Left 200 and first -500 would start at
  // -300 and 200; both move by 300, to 0 and 500.
  if (Doc->IsDraft() && !Has(pfGenerated))
    x -= ToMeasure(std::min({0, left, left + first}));  // no line starts left of 0
  return x;
}

int32_t TPar::GetBorderBelow() const {
  if (Has(pfGenerated) || Format[ppBorders] <= 0) return 0;
  // Inside a group of bordered paragraphs the side between them counts, and the bottom side only
  // for the last one.
  const int index = GetIndex();
  int first, last;
  Doc->GetBorderGroupRange(index, first, last);
  const TBorder& border = GetBorderSet(Format[ppBorders])[index == last ? sideBottom : sideBetween];
  return border.IsVisible() ? BorderThickness(border) + border.Space : 0;
}

std::unique_ptr<TPar::TSavedLayout> TPar::DetachLayout() {
  auto saved = std::make_unique<TSavedLayout>();
  saved->Lines = std::move(Lines);
  // Content is copied, not moved, as the paragraph goes on using it while its lines are away.
  // Flags are saved before pfLaidOut is cleared, so RestoreLayout brings that back too.
  saved->Content = Content;
  saved->Flags = Flags;
  Flags &= ~uint32_t{pfLaidOut};
  return saved;
}

// Lines built since DetachLayout are replaced, and the saved state is used up.
void TPar::RestoreLayout(std::unique_ptr<TSavedLayout> saved) {
  Lines = std::move(saved->Lines);
  Content = std::move(saved->Content);
  Flags = saved->Flags;
}

// --- Notes

bool TPar::UpdateNoteMarks(int fromLine, int& footCounter, int& endCounter) {
  if (!Has(pfFields)) return false;
  // Items of no length right before the line's first unit are taken in, so that a reference
  // beginning there is not missed.
  int32_t unit = fromLine < Lines.Count() ? Lines[fromLine]->FirstUnit : 0;
  while (unit > 0 && Content.ItemBefore(unit).Length() == 0) unit = Content.ItemBefore(unit).Unit;
  constexpr int MostLines = 1000;  // no page holds more: of an endless paragraph, the later pages number the rest
  const int32_t end =
      fromLine + MostLines < Lines.Count() ? Lines[fromLine + MostLines]->FirstUnit : Content.UnitCount();
  const TSection* section = nullptr;
  bool changed = false;
  for (; unit < end; unit = Content.ItemAt(unit).EndUnit()) {
    const TContentItem item = Content.ItemAt(unit);
    TField* ref = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    if (!ref || ref->Kind != fkNoteRef || !ref->Related) continue;
    int& counter = ref->Related->Endnote ? endCounter : footCounter;
    if (!(ref->Flags & ffAutoNumber)) {
      // A reference with a mark of its own uses up no number: with the counter at 3 it notes 2,
      // and the next automatic one still gets 3.
      ref->Counter = counter - 1;
      continue;
    }
    if (!section) section = Doc->GetSection(GetIndex());
    // The counter advances whether or not the number changed. When it did, the note's own
    // paragraphs lose their lines, since their marks may have a new width.
    if (ref->SetNoteNumber(*section, counter++)) {
      const TFragment note = Doc->GetFieldRange(*ref->Related);
      for (int par = note.Start.Par; par <= note.End.Par; par++) Doc->Pars[par]->Relayout(false);
      changed = true;
    }
  }
  return changed;
}

// Copies the text of each automatic reference to the mark inside its note. Lines are not dropped
// here; the result tells the caller that some text changed.
bool TPar::SyncNoteMarks() {
  if (!Has(pfFields)) return false;
  const TField* ref = nullptr;
  bool changed = false;
  for (const TContentItem& item : Content) {
    TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    if (!field) continue;
    if (field->Kind == fkNote) ref = field->Related;
    if (field->Kind == fkNoteMark && !ref) {  // the note has begun in an earlier paragraph
      const TField* note = Doc->FindMarkOfKind({GetIndex(), 0}, fkNote);
      ref = note ? note->Related : nullptr;
    }
    if (field->Kind != fkNoteMark || !ref || !(ref->Flags & ffAutoNumber) || field->MarkText == ref->MarkText) continue;
    field->MarkText = ref->MarkText;
    changed = true;
  }
  return changed;
}
