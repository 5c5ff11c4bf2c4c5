// Text, pictures, paragraphs and sections.
#include "formats/builder/LoadBuilder.h"

#include <algorithm>

#include "document/model/ShapeSize.h"
#include "document/model/StateFlags.h"
#include "formats/builder/DrawingGroups.h"
#include "formats/builder/Formula.h"

// A side that isn't stated follows from the natural proportions: 300 by 200 shown with width 600
// and height 0 gets MulDiv(200, 600, 300) = 400. Without a natural size the missing side is passed
// on as it came. The stated side is limited before it is multiplied, and both sides once more at
// the end.
void SetStatedSize(TShape& shape, int32_t width, int32_t height) {
  constexpr int32_t largest = 1 << 20;
  TShapeProps& props = shape.Props;
  if (width <= 0 && height <= 0) return;
  if (props.NaturalWidth > 0 && props.NaturalHeight > 0) {
    if (width <= 0) width = MulDiv(props.NaturalWidth, std::min(height, largest), props.NaturalHeight);
    if (height <= 0) height = MulDiv(props.NaturalHeight, std::min(width, largest), props.NaturalWidth);
  }
  SetShownSize(props, std::min(width, largest), std::min(height, largest));
}

TLoadBuilder::TLoadBuilder(TLoadContext& context)
    : Filler(context.Doc, context.Stories[stMainText]), context_(context), doc_(context.Doc) {
  story_.FlatTables = doc_.StateFlags[sfFlattenTables];
}

// Stories beside the text end first, so that the row, marks and letters handled next are those of
// the main text. Groups wait until here because they are aligned by the page setup of their
// section, which a reader may still change after the shape was added.
void TLoadBuilder::Finish() {
  while (!InMainText()) EndStory();
  AbandonRow();
  CloseMarks();
  JoinLetters();
  for (const auto& [shape, group] : groups_) {
    const TPageSetup& page = group.Section->PageSetup;
    AlignWithGroup(shape->Props, group.Place, page, GetColumnExtent(group.Section->Format, page, 0).Width);
  }
  // Nothing stands in front of the first section that could say how it begins.
  if (startsEven_ && doc_.Sections[0]->PageNumberStart < 0) doc_.Sections[0]->PageNumberStart = 2;
}

// --- Text

void TLoadBuilder::Text(std::u16string_view text) {
  // The limit is tested before the text is added, so one text may still pass it; what follows is
  // dropped.
  constexpr size_t longestInstruction = 1 << 20;
  if (!InInstruction()) return Filler.Text(text);
  if (fields_.back().Instruction.size() < longestInstruction) fields_.back().Instruction += text;
}

// The position is put back after each piece, so a piece on the baseline takes that of the text
// around the formula, and the raised one doesn't carry over to what is added next.
void TLoadBuilder::Formula(const TFormula& formula) {
  const int32_t position = Filler.Format[cpVertPos];
  for (const TFormula::TPiece& piece : formula.Pieces()) {
    if (piece.Position != vpBaseline) Filler.Format[cpVertPos] = piece.Position;
    Text(piece.Text);
    Filler.Format[cpVertPos] = position;
  }
}

// Deletes an optional hyphen that ends the open paragraph if a page break, or nothing but breaks,
// stands in front of it. A hyphen alone in its paragraph stays.
void TLoadBuilder::DropHyphenBehindBreak() {
  if (!Filler.IsOpen()) return;
  TPar& par = Filler.Par();
  const int32_t length = par.Length();
  if (length < 2 || par.GetLastChar() != scOptionalHyphen) return;
  if (par.GetChar(length - 2) != scPageBreak && !par.OnlyBreaksBefore(length - 1)) return;
  // Tags without length may stand behind the hyphen and are passed over. The paragraph has at
  // least two characters here, so the walk finds one.
  TContentItem item = par.Content.ItemBefore(par.Content.UnitCount());
  while (item.Length() == 0) item = par.Content.ItemBefore(item.Unit);
  par.Content.Delete(item.Unit, TContent::TagUnits);
}

// An instruction is plain text: three codes have a counterpart there, and the others vanish.
void TLoadBuilder::Special(TSpecialChar code) {
  if (code == scPageBreak) DropHyphenBehindBreak();
  if (!InInstruction()) return Filler.Special(code);
  if (code == scTab) Text(u"\t");
  if (code == scNoBreakSpace) Text(u"\u00A0");
  if (code == scNoBreakHyphen) Text(u"-");
}

void TLoadBuilder::Break(TSpecialChar code, bool inTable) { Special(IsInFlow(inTable) ? code : scLineBreak); }

// A floating shape hangs on an empty field, begun and ended at the same place. The group remembers
// its section by pointer, which stays valid as doc_.Sections grows, since that holds its sections
// by unique_ptr.
void TLoadBuilder::AddShape(std::unique_ptr<TShape> shape, const RECT& group) {
  if ((InSubStory() && !InHeader()) || doc_.StateFlags[sfPasteIntoNote]) shape->Props.WrapKind = wkInline;
  if (shape->IsInline()) return Filler.Tag(tkShape, doc_.Shapes.Add(std::move(shape))->Handle());
  if (InHeader()) shape->PlacedStory = stHeadersFooters;
  TField* anchor = doc_.NewField(fkShapeAnchor);
  anchor->Shape = doc_.Shapes.Add(std::move(shape));
  anchor->Shape->AnchorField = anchor;
  if (!IsRectEmpty(&group)) groups_[anchor->Shape] = {group, &Section()};
  Filler.Begin(*anchor);
  Filler.End(*anchor);
}

// --- Paragraphs and sections

void TLoadBuilder::LeaveFrame(TParFormat& format, int32_t side, int32_t width) {
  if (width != 0) Lose(lkDrawings);
  if (width == 0 && format[ppAlignment] == paLeft) format.Set(ppAlignment, side);
}

void TLoadBuilder::EndPar(const TParFormat& format) {
  Filler.Special(scParEnd);
  ClosePar(format);
}

void TLoadBuilder::ClosePar(const TParFormat& format) {
  const bool inTable = format[ppInTable] == 1 && !story_.FlatTables;
  TPar& par = Filler.Par();
  // This needs the paragraph while it is still open, and Filler.Format for letters with nothing
  // behind them.
  JoinLetters();
  Filler.Close(format);
  par.Format.Set(ppInTable, inTable);
  if (const int style = par.Format[ppStyle]; InSubStory() && style >= 0 && style < doc_.Styles.Count()) {
    // There it is said for others (GetParFormatForOthers).
    TParFormat own;
    doc_.Styles[style]->ResolveFormat(nullptr, &own);
    par.Format.Set(ppSuppressLineNumbers, own[ppSuppressLineNumbers]);
  }
  // The exchange uses the flag up, so only the paragraph behind the drop cap begins the page.
  if (std::exchange(story_.BeginsPage, false)) par.Format.Set(ppPageBreakBefore, 1);
  if (const int boxPars = std::exchange(story_.BoxPars, 0); boxPars > 0 && par.Format[ppPageBreakBefore] == 1) {
    // The boxes stand on the page of the paragraph in which they are anchored.
    const TParList& story = Filler.Story();
    par.Format.Set(ppPageBreakBefore, 0);
    // The closed paragraph is the last of the story, with those of the boxes just in front of it:
    // of 10 paragraphs and 3 from boxes, index 10 - 1 - 3 = 6 is the first of the boxes.
    story[std::max(0, story.Count() - 1 - boxPars)]->Format.Set(ppPageBreakBefore, 1);
  }
  if (inTable) context_.HasTables = true;
}

// Goes back from the end over tags without length to the mark itself. The new one takes the same
// unit, so tags behind the mark stay behind it.
void TLoadBuilder::SetMark(TPar& par, int kind, uint32_t value) {
  for (int32_t unit = par.Content.UnitCount(); unit > 0;) {
    const TContentItem item = par.Content.ItemBefore(unit);
    unit = item.Unit;
    if (item.Length() == 0) continue;
    par.Content.Delete(unit, TContent::TagUnits);
    par.Content.InsertTag(unit, kind, value);
    return;
  }
}

// After true the paragraph stays open and its text follows. Because the frame's own paragraph
// disappears, its page break is kept in BeginsPage until ClosePar. Where drop caps can't stand,
// LetterCount tells JoinLetters how many characters to adapt.
bool TLoadBuilder::EndDropCap(TDropCap cap, const TParFormat& format) {
  if ((cap.Position != 1 && cap.Position != 2) || Filler.IsEmpty()) return false;
  story_.BeginsPage = format[ppPageBreakBefore] == 1;
  if (!IsInFlow(format[ppInTable] == 1)) {
    Lose();
    story_.LetterCount = Filler.Par().Length();
    return true;
  }
  if (format[ppLineSpacing] < 0 && format[ppLineSpacingMultiple] == 0) cap.VerticalOffset = format[ppLineSpacing];
  TField* field = doc_.NewField(fkDropCap);
  field->DropCap = cap;
  Filler.Par().Content.InsertTag(0, tkFieldBegin, field->Handle());
  Filler.End(*field);
  return true;
}

// They take the whole look of the text behind them, as those of a drop cap that is removed do.
void TLoadBuilder::JoinLetters() {
  // Setting the count to 0 makes a second call for the same paragraph do nothing.
  const int32_t count = std::exchange(story_.LetterCount, 0);
  if (count == 0) return;
  TPar& par = Filler.Par();
  const TCharFormat letters = par.GetPlainFormat(0);
  const TCharFormat text = par.Length() > count ? par.GetPlainFormat(count + 1) : Filler.Format;
  const int32_t first = par.CharToUnit(0);
  // Changes of format among the letters go, from back to front so that the units still to be
  // visited don't shift. One change in front of them then leads to the look of the text.
  for (int32_t unit = par.CharToUnit(count); unit > first;) {
    const TContentItem item = par.Content.ItemBefore(unit);
    unit = item.Unit;
    if (item.IsProp()) par.Content.Delete(unit, TContent::TagUnits);
  }
  TContent look;
  look.AddFormat(text, letters);
  par.Content.Insert(first, look);
  par.ContentChanged();
}

bool TLoadBuilder::IsInFlow(bool inTable) const {
  return !inTable && InMainText() && !doc_.StateFlags[sfPasteIntoSubStory] && !doc_.StateFlags[sfPasteIntoTable];
}

// How a section starts is said by the break in front of it.
void TLoadBuilder::SetSectionStart(int32_t kind) {
  if (doc_.Sections.size() > 1) {
    // The last section is the one being read, so the break in front of it belongs to the last but
    // one.
    doc_.Sections[doc_.Sections.size() - 2]->Format.BreakKind = kind;
  } else {
    // The first section has no such break. Only an even start is remembered, and Finish makes it
    // page number 2 if no number was stated.
    startsEven_ = kind == sbEvenPage;
  }
}

// A format that claims to be in a table prevents the section only if the open row has ended a
// cell; otherwise the claim is dropped. The break names the section that ends, so it is written
// before BeginSection, and it is itself the mark, hence ClosePar and not EndPar.
bool TLoadBuilder::EndSection(const TParFormat& format, bool showsNumber) {
  if (!IsInFlow(story_.CellsEnded > 0 && format[ppInTable] == 1)) {
    EndPar(format);
    return false;
  }
  AbandonRow();
  EndTableBefore();
  TParFormat outside = format;
  outside.Set(ppInTable, 0);
  if (Filler.IsEmpty() && !showsNumber) outside.Set(ppList, 0);
  Filler.Tag(tkSectionBreak, Section().Handle());
  ClosePar(outside);
  BeginSection();
  return true;
}

bool TLoadBuilder::EndSectionBefore() {
  // An open paragraph is the last of the story but has not ended: with 5 paragraphs, one of them
  // open, index 3 is meant.
  const int last = Filler.Story().Count() - 1 - Filler.IsOpen();
  if (last < 0) return false;
  TPar& par = *Filler.Story()[last];
  if (!IsInFlow(par.Format[ppInTable] == 1) || !par.EndsWithMark(scParEnd)) return false;
  SetMark(par, tkSectionBreak, Section().Handle());
  BeginSection();
  return true;
}

// The settings are copied from the section that is still the last, so this must come before the
// new one is added.
void TLoadBuilder::BeginSection() {
  auto next = std::make_unique<TSection>(doc_);
  next->AssignFormat(Section());
  doc_.HoldsLastSection = false;
  doc_.Sections.push_back(std::move(next));
}
