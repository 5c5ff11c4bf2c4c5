// Notes, headers and footers, and text boxes: text that stands beside the text it is written in.
#include <algorithm>

#include "formats/native/RtfReader.h"
#include "foundation/text/Text.h"

namespace {

void AppendPars(TParList& to, TParList&& pars) { to.InsertList(to.Count(), std::move(pars)); }

}  // namespace

bool TRtfReader::InSubStory() const {
  return std::any_of(stories_.begin(), stories_.end(), [](const auto& story) { return story->Word != rw_shptxt; });
}

TRtfReader::TStoryFrame& TRtfReader::BeginStory(TRtfWord word) {
  auto story = std::unique_ptr<TStoryFrame>(new TStoryFrame{word, filler_, flatTables_, openMarks_.size()});
  std::swap(story->OuterRow, row_);
  std::swap(story->OuterShape, shape_);
  filler_ = TParFiller(doc_, story->Pars);
  charStale_ = true;
  flatTables_ = word == rw_shptxt;
  stories_.push_back(std::move(story));
  Push(word, tmBody, true);
  Touch();
  state_.Par.Set(ppInTable, 0);
  state_.DropCap = {};
  return *stories_.back();
}

void TRtfReader::EndStory() {
  TStoryFrame& story = *stories_.back();
  if (InNote()) MarkNote(false);
  if (story.MarkOpen) filler_.End(*story.Mark);
  CloseMarks(story.FirstMark);
  AbandonRow();
  TParList& pars = story.Pars;
  // An empty line at the end comes from programs that end each paragraph, and then the group.
  if (filler_.IsOpen() && filler_.Par().Content.IsEmpty() && pars.Count() > 1) filler_.Drop();
  const bool endsInTable = pars.Count() > 0 && !filler_.IsOpen() && pars.Last()->Format[ppInTable] == 1;
  if (filler_.IsOpen() || pars.Count() == 0 || endsInTable) {
    Fill().Special(scParEnd);
    ClosePar();
  }
  if (story.Field) pars.Last()->Content.AddTag(tkFieldEnd, story.Field->Handle());

  const std::unique_ptr<TStoryFrame> ended = std::move(stories_.back());
  stories_.pop_back();
  filler_ = ended->Outer;
  charStale_ = true;
  row_ = std::move(ended->OuterRow);
  flatTables_ = ended->OuterFlat;
  shape_ = std::move(ended->OuterShape);
  if (ended->Word == rw_footnote) {
    ended->Field->Endnote = ended->Endnote;
    if (!(ended->Field->Related->Flags & ffAutoNumber)) openReference_ = ended->Field->Related;
    AppendPars(context_.Stories[ended->Endnote ? stEndnotes : stFootnotes], std::move(pars));
  } else if (ended->Word == rw_header) {
    AppendPars(context_.Stories[stHeadersFooters], std::move(pars));
  } else {
    // The paragraphs of a text box stand in front of the one in which it was anchored.
    if (InTable() && !flatTables_) {
      for (int i = 0; i < pars.Count(); i++) pars[i]->Format.Set(ppInTable, 1);
    }
    TParList& outer = filler_.Story();
    const int place = outer.Count() - filler_.IsOpen();
    TPar* first = place == 0 && outer.Count() > 0 ? outer[0] : nullptr;
    outer.InsertList(place, std::move(pars));
    // A header or note still begins with its first paragraph.
    const TField* around = stories_.empty() ? nullptr : stories_.back()->Field;
    if (first && around && !first->Content.IsEmpty() && first->Content.ItemAt(0).IsTag(tkFieldBegin)) {
      first->Content.Delete(0, TContent::TagUnits);
      outer[0]->Content.InsertTag(0, tkFieldBegin, around->Handle());
    }
  }
}

// --- Headers and footers

bool TRtfReader::BeginHeaderFooter(TRtfWord word) {
  if (!stories_.empty() || state_.Deleted || !Top().InBody || doc_.StateFlags[sfPasteIntoSubStory] ||
      doc_.StateFlags[sfPasteIntoTable]) {
    return false;
  }
  const int slot = word == rw_headerl                        ? hsEvenHeader
                   : word == rw_header || word == rw_headerr ? hsHeader
                   : word == rw_footerl                      ? hsEvenFooter
                   : word == rw_footer || word == rw_footerr ? hsFooter
                   : word == rw_headerf                      ? hsFirstHeader
                                                             : hsFirstFooter;
  if (section_->HeaderFooters[static_cast<size_t>(slot)]) return false;
  TStoryFrame& story = BeginStory(rw_header);
  state_.Par = DefaultParFormat();
  state_.Par.Set(ppWidowControl, widowControl_);
  story.Field = doc_.NewField(fkHeaderFooter);
  section_->HeaderFooters[static_cast<size_t>(slot)] = story.Field;
  filler_.Begin(*story.Field);
  return true;
}

// --- Notes

bool TRtfReader::IsReferenceStyle(int style) const {
  const auto found = charStyles_.find(style);
  if (found == charStyles_.end()) return false;
  const std::u16string name = LowerCaseW(found->second->StoredName);
  return name == u"footnote reference" || name == u"endnote reference";
}

bool TRtfReader::BeginNote() {
  if (Top().Mode != tmBody || InSubStory() || state_.Deleted || doc_.StateFlags[sfPasteIntoSubStory]) return false;
  // What stands in front of the note is its reference: the automatic mark, or text in the style of references, or else
  // one character.
  TField* reference = doc_.NewField(fkNoteRef);
  if (filler_.IsEmpty()) AddSpecial(scNoteMark);
  TContent& content = filler_.Par().Content;
  int32_t start = content.UnitCount();
  while (start > 0) {
    const TContentItem item = content.ItemBefore(start);
    start = item.Unit;
    if (item.Length() == 0) continue;
    if (item.IsTag(tkChar) && item.Value == scNoteMark) reference->Flags = ffAutoNumber;
    if (!item.IsText() || !IsReferenceStyle(state_.CharStyle)) break;
    while (start > 0 && content.ItemBefore(start).IsText() && start > referenceFrom_) start--;
    break;
  }
  content.InsertTag(start, tkFieldBegin, reference->Handle());
  filler_.End(*reference);

  TStoryFrame& story = BeginStory(rw_footnote);
  story.Field = doc_.NewField(fkNote);
  story.Field->Relate(reference);
  filler_.Begin(*story.Field);
  return true;
}

// A note may stand behind the first letter of its reference, and the others follow in the same style.
void TRtfReader::ExtendReference(std::u16string_view text) {
  const TField& reference = *std::exchange(openReference_, nullptr);
  TContent& content = filler_.Par().Content;
  const TContentItem last = content.IsEmpty() ? TContentItem() : content.ItemBefore(content.UnitCount());
  const bool goesOn = IsReferenceStyle(state_.CharStyle) && last.IsTag(tkFieldEnd) && last.Value == reference.Handle();
  if (goesOn) content.Delete(last.Unit, TContent::TagUnits);
  Fill().Text(text);
  if (!goesOn) return;
  filler_.End(reference);
  openReference_ = &reference;
}

// The number at the start of a note stands in a field of its own: the automatic one, or text in the style of
// references.
void TRtfReader::MarkNote(bool isMark) {
  TStoryFrame& note = *stories_.back();
  const bool styled = IsReferenceStyle(state_.CharStyle);
  if (note.MarkOpen && !styled && !isMark) {
    filler_.End(*note.Mark);
    note.MarkOpen = false;
  }
  const bool atStart = note.Pars.Count() <= 1 && filler_.IsEmpty();
  if (note.Mark || !(isMark || (styled && atStart))) return;
  note.Mark = doc_.NewField(fkNoteMark);
  filler_.Begin(*note.Mark);
  note.MarkOpen = true;
}
