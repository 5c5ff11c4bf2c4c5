// Footnotes and endnotes: a reference in the text, and a text of its own in the story of the notes, where the notes
// stand in the order of their references.
#include <algorithm>
#include <map>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/StyleLook.h"
#include "editing/pages/NoteLook.h"
#include "editing/pages/Notes.h"
#include "editing/text/CaretScope.h"
#include "editing/text/NewParagraphs.h"
#include "editing/undo/ValueStep.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Tables.h"

namespace {

// The references stay as they are, but all may get other numbers.
class TRenumberNotesOperation : public TSubOperation {
 public:
  using TSubOperation::TSubOperation;
  // A number can change wherever a reference stands, so the layout is renewed from the first
  // paragraph on.
  void Undo() override {
    Doc.InvalidateFromPar(0);
    Doc.RewrapAll();
  }
};

// What a reference shows, and the note once more at its start.
void AddMark(TDocModel& doc, TContent& content, std::u16string text, std::u16string_view font) {
  // The automatic number is this one character in the text; FindNumbers knows such notes by it.
  if (text.empty()) return content.AddTag(tkChar, scNoteMark);
  if (font.empty()) return content.AddText(text);
  const TRegFont& face = *FontManager->GetRegFont(font);
  // Symbol fonts can also be addressed in the private range: 0xF0B7 becomes 0xB7, in the field's
  // code as well as in the text.
  if (face.Symbol && text[0] > 0xF000 && text[0] < 0xF100) text[0] -= 0xF000;
  const TField& symbol = *doc.NewField(fkField, ftSymbol, BuildSymbolField(text[0], face.Name));
  content.AddTag(tkFieldBegin, symbol.Handle());
  content.AddTag(cpFont, face.Handle());
  content.AddText(text);
  content.AddTag(tkFieldEnd, symbol.Handle());
}

// A note takes another style, and both its marks what the look of its new kind has for them. A symbol keeps its font.
void Restyle(TDocEditing& doc, const TField& note, bool endnote) {
  const TFragment body = doc.GetFieldRange(note);
  const TField* mark = doc.FindMarkOfKind(body.Start, fkNoteMark);
  TCharFormat wanted = endnote ? doc.EndnoteRefFormat : doc.FootnoteRefFormat;
  // What both kinds have in common is dropped, so formatting that the change of kind doesn't
  // concern stays on the marks.
  UnsetEqualCharProps(wanted, endnote ? doc.FootnoteRefFormat : doc.EndnoteRefFormat);
  // Read before the style is exchanged, since a symbol shown in another font would be another
  // sign.
  const int32_t font = doc.Pars[body.Start.Par]->GetPlainFormat(1)[cpFont];
  ExchangeStyle(doc, body, doc.Styles.IndexOfId(endnote ? siEndnoteText : siFootnoteText));
  if (doc.FindFieldOfType(body.Start, ftSymbol)) doc.FormatParText(body.Start.Par, 0, 1, {{cpFont, font}});
  // One mark stands in the note and the other in the main text; either may be lacking.
  for (const TField* field : {mark, static_cast<const TField*>(note.Related)}) {
    const TFragment range = field ? doc.GetFieldRange(*field) : TFragment();
    if (!IsFragmentEmpty(range) && !wanted.IsClear()) doc.FormatFont(range, wanted);
  }
}

}  // namespace

TFragment LeaveNoteMark(TDocView& doc, const TFragment& range) {
  const int par = range.Start.Par;
  const TField* mark = doc.IsNotePar(par) ? doc.FindMarkOfKind({par, 0}, fkNoteMark) : nullptr;
  if (!mark) return range;
  const TFragment number = doc.GetFieldRange(*mark);
  TDocPos text = number.End;
  text.Offset += static_cast<int32_t>(GetNoteSeparator(*doc.Pars[text.Par], number).size());
  // With a number that ends at 1 and a separator of two characters, the text begins at 3: a range
  // from 0 to 8 becomes 3 to 8, while 0 to 2 and 4 to 8 stay as they are.
  return range.Start < text && text < range.End ? TFragment{text, range.End} : range;
}

// In front of which paragraph the text of a note goes whose reference stands there: that of the next reference.
int TDocEditing::FindNotePlace(const TDocPos& reference, bool endnote) {
  const TDocPos textEnd = GetParEndPos(GetStoryEnd(stMainText));
  // A reference right at the position counts as before it, so a reference just inserted doesn't
  // find itself. The search needs the fields in the order of their starts.
  const auto isBefore = [&](const TField* field) { return GetFieldRange(*field).Start <= reference; };
  for (auto next = std::ranges::partition_point(Fields, isBefore); next != Fields.end(); ++next) {
    const TField& field = **next;
    if (GetFieldRange(field).Start > textEnd) break;
    // A reference without a note, or one of the other kind, says nothing about the place.
    if (field.Kind != fkNoteRef || !field.Related || field.Related->Endnote != endnote) continue;
    return GetFieldRange(*field.Related).Start.Par;
  }
  // No later reference of this kind, so the note goes behind the last one of its story.
  return GetStoryEnd(endnote ? stEndnotes : stFootnotes) + 1;
}

namespace {

// A quoted word doesn't decide in which language its note is written, but the text around it does.
int32_t GetMainLanguage(const TPar& par, int32_t ofEmpty) {
  // Counts characters by language: 40 in French and 6 in English give French. Text that isn't to
  // be proofed doesn't count, and if nothing is left, the caller's language is taken.
  std::map<int32_t, size_t> lengths;
  int32_t language = DefaultCharFormat()[cpLanguage];
  for (const TContentItem& item : par.Content) {
    if (item.IsTag(cpLanguage)) language = static_cast<int32_t>(item.Value);
    if (item.IsText() && language != NoProofing) lengths[language] += item.Text.size();
  }
  const auto longest = std::ranges::max_element(lengths, {}, [](const auto& entry) { return entry.second; });
  return longest == lengths.end() ? ofEmpty : longest->first;
}

void InsertNote(TDocEditing& doc, bool endnote, std::u16string_view ownMark, std::u16string_view font) {
  if (doc.GetStory(doc.GetSelStartPos().Par) != stMainText) return;  // notes have no notes
  doc.PrepareSelectionForTyping();
  if (doc.HasSelection()) doc.ReplaceText(doc.Selection[0], {});
  doc.Selection.Reset();
  doc.SkipRowEndAtCaret();
  // The steps above may have moved the caret, so its story is looked at once more before anything
  // is created.
  if (doc.GetStory(doc.Caret.Par) != stMainText) return;
  const TDocPos pos = doc.Caret;
  doc.EnsureBuiltinStyle(endnote ? siEndnoteText : siFootnoteText);
  // Taken before the reference goes in, as the caret's surroundings change with it.
  const TCharFormat typed = GetTypedFormat(doc);

  TField* reference = doc.NewField(fkNoteRef);
  TField* note = doc.NewField(fkNote);
  if (ownMark.empty()) reference->Flags = ffAutoNumber;
  note->Endnote = endnote;
  // The link is followed both ways: FindNotePlace goes from the reference to the note,
  // ConvertNotes from the note to the reference.
  note->Relate(reference);
  TTextBlock block;
  TCharFormat raised = typed;
  OverrideCharProps(raised, endnote ? doc.EndnoteRefFormat : doc.FootnoteRefFormat);
  block.Tail.AddTag(tkFieldBegin, reference->Handle());
  block.Tail.AddWholeFormat(raised);
  AddMark(doc, block.Tail, std::u16string(ownMark), font);
  block.Tail.AddTag(tkFieldEnd, reference->Handle());
  // The reference has to be in the text first, because the place of the note is found from its
  // position.
  doc.InsertBlock(std::move(block), pos);

  TField* mark = doc.NewField(fkNoteMark);
  TParList pars;
  TPar* par = pars.Add(std::make_unique<TPar>(doc));
  const int place = doc.FindNotePlace(doc.GetFieldRange(*reference).Start, endnote);
  TNoteLook look = FindNoteLook(doc, place, endnote);
  // The look has its language from the style, so the number and the text both get that of the
  // paragraph with the reference.
  look.Text[cpLanguage] = GetMainLanguage(*doc.Pars[pos.Par], typed[cpLanguage]);
  look.Mark[cpLanguage] = look.Text[cpLanguage];
  par->Format = look.Par;
  TContent& text = par->Content;
  text.AddTag(tkFieldBegin, note->Handle());
  text.AddTag(tkFieldBegin, mark->Handle());
  text.AddFirstFormat(look.Mark);
  AddMark(doc, text, std::u16string(ownMark), font);
  text.AddTag(tkFieldEnd, mark->Handle());
  text.AddWholeFormat(look.Text);
  // A tab goes in as a special character and not as text, so a separator of a dot and a tab is
  // split into these two parts.
  const bool hasTab = look.Separator.ends_with(scTab);
  text.AddText(look.Separator.substr(0, look.Separator.size() - hasTab));
  if (hasTab) text.AddTag(tkChar, scTab);
  text.AddTag(tkChar, scParEnd);
  // The field closes behind the paragraph's end, so a note covers whole paragraphs, and these can
  // be moved as such.
  text.AddTag(tkFieldEnd, note->Handle());
  doc.ReplacePars(place, 0, std::move(pars), endnote ? stEndnotes : stFootnotes);
  // In front of the paragraph's end, behind the separator, where the text of the note is to be
  // typed.
  doc.Caret = {place, doc.GetParLength(place) - 1};
  LeaveCaretAt(doc, doc.Caret);
}

// The notes go to the end of the other story, and from there to their places.
void ConvertNotes(TDocEditing& doc, const TList<TField*>& listed) {
  std::vector<TField*> notes(listed.begin(), listed.end());
  if (notes.empty()) return;
  doc.Selection.Reset();  // each step would copy it
  // Bound to the field and not to its place in the vector, so the sorting below doesn't change
  // where the caret goes in the end.
  const TField& shown = *notes[0];
  for (const TField* note : notes) doc.EnsureBuiltinStyle(note->Endnote ? siFootnoteText : siEndnoteText);
  const auto lookOf = [&](bool endnote) {
    return FindNoteLook(doc, doc.GetStoryEnd(endnote ? stEndnotes : stFootnotes) + 1, endnote);
  };
  // Both looks are found before any note is changed, so that converted notes can't become models.
  // The index is 0 for footnotes and 1 for endnotes.
  const std::array looks = {lookOf(false), lookOf(true)};
  for (const TField* note : notes) {
    Restyle(doc, *note, !note->Endnote);
    const TField* mark = doc.FindMarkOfKind(doc.GetFieldRange(*note).Start, fkNoteMark);
    // A note with a sign of its own keeps its beginning.
    if (mark && note->Related->Flags & ffAutoNumber) BeginAs(doc, doc.GetFieldRange(*mark), looks[!note->Endnote]);
    const TFragment body = doc.GetFieldRange(*note);
    for (TField* field : doc.CollectFields(body)) {  // nothing can reach from one story into another
      if (field->Start < body.Start || field->End > body.End) doc.DeleteField(*field);
    }
  }

  doc.UpdateFieldIndex();
  // From the last note to the first: taking out the paragraphs of one leaves the places noted for
  // those still to come valid. If notes stand at 30 and 34, 34 goes first and 30 is still right.
  std::ranges::sort(notes, std::greater(), &TField::Start);
  std::vector<TFragment> bodies;
  for (const TField* note : notes) bodies.push_back({note->Start, note->End});
  std::array<TParList, 2> moved;  // the new footnotes, and endnotes
  for (size_t i = 0; i < notes.size(); i++) {
    const int first = bodies[i].Start.Par, last = bodies[i].End.Par;
    // Put in front, since the notes come in reverse; the list ends up in the old order. A footnote
    // goes to index 1, an endnote to 0.
    moved[!notes[i]->Endnote].InsertList(0, CopyPars(doc, first, last));
    doc.ReplacePars(first, last - first + 1, {});
    CommitValue(doc, notes[i]->Endnote, !notes[i]->Endnote, [] {});
  }
  for (const TStory story : {stFootnotes, stEndnotes}) {
    TParList& pars = moved[story == stEndnotes];
    // Appended behind the notes already there; SortNoteStories brings them among these by their
    // references.
    if (pars.Count() > 0) doc.ReplacePars(doc.GetStoryEnd(story) + 1, 0, std::move(pars), story);
  }
  doc.Commit(std::make_unique<TRenumberNotesOperation>(doc));
  doc.SortNoteStories();
  LeaveCaretAt(doc, doc.GetFieldRange(shown).Start);
}

}  // namespace

void TDocEditing::SortNoteStories() {
  // Returns with the order still marked as stale, so the sorting isn't taken as done.
  if (!pendingMarks_.empty()) return;
  struct TBody {
    TDocPos Reference;
    int First, Last;
  };
  for (const TStory story : {stFootnotes, stEndnotes}) {
    if (StoryCounts[story] < 2) continue;
    std::vector<TBody> bodies;
    for (const TField* note : CollectFields(GetStoryRange(story), fkNote)) {
      // A note without a reference takes the position of the one before it, and the stable sort
      // then keeps it behind that one.
      const TDocPos before = bodies.empty() ? TDocPos() : bodies.back().Reference;
      // A body reaches to the next note. Notes that start at 20, 22 and 23 in a story ending at 25
      // cover 20 to 21, 22, and 23 to 25.
      if (!bodies.empty()) bodies.back().Last = note->Start.Par - 1;
      bodies.push_back({note->Related ? note->Related->Start : before, note->Start.Par, GetStoryEnd(story)});
    }
    std::vector<TBody> sorted = bodies;
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const TBody& a, const TBody& b) { return a.Reference < b.Reference; });
    // Only those between the first and the last one that are out of place.
    const auto same = [](const TBody& a, const TBody& b) { return a.First == b.First; };
    const auto [from, sortedFrom] = std::mismatch(bodies.begin(), bodies.end(), sorted.begin(), same);
    if (from == bodies.end()) continue;
    // Searched from the back for the last one out of place. If A C B D should be A B C D, only C
    // and B are replaced, and A and D keep their paragraphs.
    const auto [to, sortedTo] = std::mismatch(bodies.rbegin(), bodies.rend(), sorted.rbegin(), same);
    TParList pars;
    // The base of a reverse iterator lies one behind its element, so the last one out of place is
    // copied too.
    for (auto body = sortedFrom; body != sortedTo.base(); ++body) {
      pars.InsertList(pars.Count(), CopyPars(*this, body->First, body->Last));
    }
    ReplaceWithCopies(from->First, to->Last, std::move(pars));
  }
  noteOrderStale_ = false;
}

void TDocActions::InsertNote(bool endnote, std::u16string_view mark, std::u16string_view font) {
  // The leading colons reach the free function above; without them the name would mean this
  // method.
  Run(daInsertNote, [&] { ::InsertNote(doc_, endnote, mark, font); });
}

void TDocActions::ConvertNotes(const TList<TField*>& notes) {
  Run(daConvertNotes, [&] { ::ConvertNotes(doc_, notes); });
}
