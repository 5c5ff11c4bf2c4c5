// Notes, headers and footers, and text boxes: text that stands beside the text it is written in.
#include "formats/builder/LoadBuilder.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "foundation/text/Text.h"

namespace {

// Only BeginTextBox() asks for this: with seven stories around it a box is still begun, with eight
// it is refused.
constexpr size_t DeepestStory = 8;

// Fields are looked for apart, as a paragraph can hold one and still be no longer than its end
// mark.
bool IsEmpty(const TPar& par) {
  return par.Length() <= 1 &&
         std::none_of(par.Content.begin(), par.Content.end(), [](const auto& item) { return item.IsField(); });
}

void AppendPars(TParList& to, TParList&& pars) { to.InsertList(to.Count(), std::move(pars)); }

}  // namespace

void TLoadBuilder::BeginStory(TStoryKind kind) {
  // InSubStory() and InHeader() are asked while story_ is still the outer one, so a text box in a
  // note or header inherits both answers.
  TStoryState story{.Kind = kind,
                    .InSubStory = InSubStory() || kind != skTextBox,
                    .InHeader = InHeader() || kind == skHeaderFooter,
                    .FlatTables = kind == skTextBox,
                    .FirstMark = openMarks_.size(),
                    .FirstField = fields_.size(),
                    .Pars = std::make_unique<TParList>()};
  // The outer story, its filler and its unfinished row wait here together, so that a table around
  // a text box or note goes on where it stopped.
  outer_.push_back({std::exchange(story_, std::move(story)), Filler, std::exchange(Row, {})});
  // The filler points to a list on the heap. That list stays where it is when a deeper story moves
  // story_ into outer_, so the filler kept there is still good when EndStory() brings it back.
  Filler = TParFiller(doc_, *story_.Pars);
  Filler.Format = outer_.back().Filler.Format;
}

// Whatever is still open is closed while story_ and Filler belong to the ending story; only then
// does the outer story come back and receive the paragraphs. In the main text there is nothing to
// return to, and nothing happens.
void TLoadBuilder::EndStory(const TParFormat& format) {
  if (InMainText()) return;
  EndNoteMark();
  CloseMarks();
  AbandonRow();
  TParList& pars = *story_.Pars;
  // An empty line at the end comes from programs that end each paragraph, and then the story.
  if (Filler.IsOpen() && Filler.Par().Content.IsEmpty() && pars.Count() > 1) Filler.Drop();
  // A story has at least one paragraph, and its last one is closed and outside of a table. So
  // Last() below finds a paragraph for the end of the field.
  if (Filler.IsOpen() || pars.Count() == 0 || pars.Last()->Format[ppInTable] == 1) {
    TParFormat last = format;
    last.Set(ppInTable, 0);
    EndPar(last);
  }
  if (story_.Field) pars.Last()->Content.AddTag(tkFieldEnd, story_.Field->Handle());

  // From here on "ended" owns the list that pars refers to. PlaceTextBox() needs the outer story_
  // and Filler, and so can only be called after they are restored.
  const TStoryState ended = std::exchange(story_, std::move(outer_.back().State));
  Filler = outer_.back().Filler;
  Row = std::move(outer_.back().Row);
  outer_.pop_back();
  if (ended.Kind == skTextBox) return PlaceTextBox(std::move(pars), ended);
  const TStory story = ended.Kind == skHeaderFooter ? stHeadersFooters
                       : ended.Field->Endnote       ? stEndnotes
                                                    : stFootnotes;
  AppendPars(context_.Stories[story], std::move(pars));
}

// --- Text boxes

static void PutCaptionBelowPicture(TPar& par, int32_t boxWidth) {
  // Looks for a shape that takes up at least nine tenths of the box and has text right behind it.
  // In a box of 5000 a shape of 4500 gets a line break behind it, one of 4499 does not. A control
  // character behind the shape, such as the end of the paragraph, needs no break.
  int32_t offset = 0;
  for (const TContentItem& item : par.Content) {
    offset += item.Length();
    if (!item.IsTag(tkShape) || offset >= par.Length() || par.GetChar(offset) < u' ') continue;
    if (TShape::FromHandle(item.Value)->GetSize().cx < boxWidth * 9 / 10) continue;
    // This changes the content that the loop runs over, so the search ends here, with the first
    // such shape.
    par.Content.InsertTag(item.EndUnit(), tkChar, scLineBreak);
    return par.ContentChanged();
  }
}

bool TLoadBuilder::BeginTextBox(bool inTable, int32_t width) {
  Lose();
  // After false no story was begun, and EndStory() must not be called for this box: it would end
  // the story around it.
  if (outer_.size() >= DeepestStory) return false;
  BeginStory(skTextBox);
  story_.InCell = inTable;
  story_.BoxWidth = width;
  return true;
}

void TLoadBuilder::PlaceTextBox(TParList&& pars, const TStoryState& box) {
  if (pars.Count() == 1 && IsEmpty(*pars[0])) return;  // only drawn
  for (int i = 0; i < pars.Count(); i++) {
    // In a cell the paragraphs of the box have to be marked too, or they would break up the table.
    // A story with flat tables has no cells to keep together.
    if (box.InCell && !story_.FlatTables) pars[i]->Format.Set(ppInTable, 1);
    if (box.BoxWidth > 0) PutCaptionBelowPicture(*pars[i], box.BoxWidth);
  }
  TParList& story = Filler.Story();
  // The box goes in front of the paragraph that is still open: with five paragraphs, the last of
  // them open, it is inserted at 4.
  const int place = story.Count() - Filler.IsOpen();
  TPar* first = place == 0 && story.Count() > 0 ? story[0] : nullptr;
  // Counted before the list is moved away.
  story_.BoxPars += pars.Count();
  story.InsertList(place, std::move(pars));
  // A header or note still begins with its first paragraph.
  if (first && story_.Field && !first->Content.IsEmpty() && first->Content.ItemAt(0).IsTag(tkFieldBegin)) {
    // The begin of the field moves to the first paragraph of the box, so that the field encloses
    // the inserted text as well.
    first->Content.Delete(0, TContent::TagUnits);
    story[0]->Content.InsertTag(0, tkFieldBegin, story_.Field->Handle());
  }
}

// --- Headers and footers

bool TLoadBuilder::BeginHeaderFooter(THeaderSlot slot) {
  TField*& area = Section().HeaderFooters[slot];
  // Asked before the slot is touched, so that a refused header leaves the earlier one in place.
  if (!IsInFlow(false)) return false;
  // The later of two headers for the same slot wins; the earlier one leaves nothing behind in the
  // shared story.
  if (area) DropHeaderFooter(*area);
  BeginStory(skHeaderFooter);
  // The field is set after BeginStory(), which replaces story_ as a whole.
  area = story_.Field = doc_.NewField(fkHeaderFooter);
  Filler.Begin(*area);
  return true;
}

// Deletes the paragraphs from the one with the begin of the field to the one with its end. The
// text holds shapes, rows and fields by handle only, so each is released here before its paragraph
// goes.
void TLoadBuilder::DropHeaderFooter(const TField& area) {
  TParList& pars = context_.Stories[stHeadersFooters];
  // Copied because area itself is released in the loop, at its own end mark.
  const uint32_t handle = area.Handle();
  const auto holds = [&](int par, int tag) {
    return std::any_of(pars[par]->Content.begin(), pars[par]->Content.end(),
                       [&](const TContentItem& item) { return item.IsTag(tag) && item.Value == handle; });
  };
  int par = 0;
  while (par < pars.Count() && !holds(par, tkFieldBegin)) par++;
  // Each deletion brings the next paragraph to the same index, so par stays as it is.
  for (bool ended = false; !ended && par < pars.Count(); pars.Delete(par)) {
    ended = holds(par, tkFieldEnd);
    if (pars[par]->Length() > 1) Lose();
    for (const TContentItem& item : pars[par]->Content) {
      if (item.IsTag(tkShape)) doc_.Shapes.Release(TShape::FromHandle(item.Value));
      if (item.IsTag(tkRowEnd)) doc_.TableRows.Release(TTableRow::FromHandle(item.Value));
      // Begin and end carry the same handle; releasing at the end alone releases a field once.
      if (!item.IsTag(tkFieldEnd)) continue;
      TField* field = TField::FromHandle(item.Value);
      // groups_ and FieldsToDelete hold plain pointers, so their entries go before the objects do.
      if (field->Shape) Lose(), groups_.erase(field->Shape), doc_.Shapes.Release(field->Shape);
      std::erase(context_.FieldsToDelete, field);
      doc_.FieldObjects.Release(field);
    }
  }
}

// --- Notes

bool TLoadBuilder::AllowsNote() const { return !InSubStory() && !doc_.StateFlags[sfPasteIntoSubStory]; }

// The mark is written first, to see whether anything comes of it. If the paragraph has not grown,
// the note is numbered automatically and gets the sign for that.
bool TLoadBuilder::BeginNote(bool endnote, std::u16string_view mark) {
  if (!AllowsNote()) return false;
  const int32_t start = Filler.Par().Content.UnitCount(), length = Filler.Par().Length();
  Filler.Text(mark);
  const bool automatic = Filler.Par().Length() == length;
  if (automatic) Filler.Special(scNoteMark);
  BeginNoteAt(start, automatic);
  // These belong to the story of the note, which exists only after BeginNoteAt().
  story_.Field->Endnote = endnote;
  if (!automatic) story_.OwnMark = mark;
  return true;
}

// The reference mark already stands in the paragraph, from unit to its end, and is enclosed in a
// field afterwards. That field must be ended before BeginStory() exchanges the filler, or its end
// would land in the note.
TField& TLoadBuilder::BeginNoteAt(int32_t unit, bool automatic) {
  TField* reference = doc_.NewField(fkNoteRef);
  if (automatic) reference->Flags = ffAutoNumber;
  Filler.Par().Content.InsertTag(unit, tkFieldBegin, reference->Handle());
  Filler.End(*reference);
  BeginStory(skNote);
  story_.Field = doc_.NewField(fkNote);
  story_.Field->Relate(reference);
  Filler.Begin(*story_.Field);
  return *reference;
}

bool IsNoteReferenceStyle(std::u16string_view name, bool endnotes) {
  const std::u16string lower = LowerCaseW(name);
  return lower == (endnotes ? u"endnote reference" : u"footnote reference") ||
         lower == (endnotes ? u"endnote anchor" : u"footnote anchor");
}

void TLoadBuilder::AddNoteMark() {
  // Mark stays set after the mark has ended, so a note gets no second one; MarkOpen only tells
  // whether an end is still due.
  if (!InNote() || story_.Mark) return;
  BeginNoteMark();
  if (story_.OwnMark.empty())
    Filler.Special(scNoteMark);
  else
    Filler.Text(story_.OwnMark);
  EndNoteMark();
}

void TLoadBuilder::BeginNoteMark() {
  if (!InNote() || story_.Mark) return;
  story_.Mark = doc_.NewField(fkNoteMark);
  Filler.Begin(*story_.Mark);
  story_.MarkOpen = true;
}

void TLoadBuilder::EndNoteMark() {
  // The exchange lets EndStory() call this for a mark that was already ended, or never begun.
  if (std::exchange(story_.MarkOpen, false)) Filler.End(*story_.Mark);
}
