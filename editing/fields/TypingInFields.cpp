/*
 * Keeps typed, pasted or parted text inside the links, bookmarks and answers that it belongs to. A
 * step that deletes leaves a TTypedOver in the undo history; TFieldsToTypeIn reads this before the
 * next text goes in, and its TakeIn sets the marks round that text afterwards. The classes for
 * replaced selections and joined paragraphs work in the same two halves: the constructor notes
 * field pointers while the old text still stands, and TakeIn sees which are still in the document
 * and marks the new range. MoveMarksWithPushedText does its work at once, before a paragraph is
 * parted.
 */
#include "editing/fields/TypingInFields.h"

#include <algorithm>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "editing/fields/CorrectedResults.h"
#include "editing/text/CaretScope.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Tables.h"

namespace {

bool TakesTypedText(const TField& field) {
  return field.IsField(ftHyperlink) || field.Kind == fkBookmark || IsAnswer(field) || field.Flags & ffLocked;
}

int64_t CountBlanks(TDocEditing& doc, const TField& field) {
  return std::ranges::count_if(doc.GetText(doc.GetFieldRange(field), stPlain),
                               [](char16_t c) { return BlankChars.Contains(c); });
}

// At the end of a paragraph the sentence goes on behind a link. Results are lost when they are computed anew, here or
// in another program: they take no more than the word that is corrected, or as many as the text that they repeat has.
bool SpaceLeadsOut(TDocEditing& doc, const TField& field, bool endsPar) {
  if (field.IsField(ftHyperlink)) return endsPar;
  if (CanUpdateField(field)) return true;
  // With "Big red house" in the bookmark and "Big red" in the result, one blank stands against
  // two, so the next space still belongs to the result. Once both have two, it leads out. A field
  // that nobody computes keeps its spaces.
  const TField* repeated =
      field.IsField(ftRef) ? doc.FindBookmark(ParseBookmarkRefField(field.Code).Bookmark) : nullptr;
  return IsComputedElsewhere(doc, field) && (!repeated || CountBlanks(doc, field) >= CountBlanks(doc, *repeated));
}

// Steps that write or correct a line, and make no bookmarks.
constexpr TUndoKind Writing[] = {ukTyping, ukInsertCharacter, ukPaste, ukDelete, ukAutocorrect, ukFontFormat};

// Whether all text from there to the caret was written just now, in front of what began at that place.
bool WasWrittenInFront(const TDocEditing& doc, const TDocPos& start) {
  // Goes back through the history and takes off what each step added in front of the tracked
  // place. When "New" is typed at offset 0, the caret is at 3, and the step from 0 to 3 brings the
  // offset back to 0: all of it is new. If the history ends before the start is reached, older
  // text stands between.
  int32_t offset = doc.Caret.Offset;  // of what stands behind the caret, before each step
  for (int i = doc.UndoIndex; i >= 0 && offset > start.Offset; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    const bool writes = std::ranges::find(Writing, step.Kind) != std::end(Writing);
    const TFragment before = step.SelectionBefore.IsCaretOnly() ? TFragment{step.CaretBefore, step.CaretBefore}
                                                                : step.SelectionBefore.GetBounds();
    const TDocPos& after = step.CaretAfter;
    const bool here = before.Start.Par == start.Par && before.End.Par == start.Par && after.Par == start.Par;
    // A step of another kind, in another paragraph or reaching in front of the start proves
    // nothing about this text, so the answer is no.
    if (!writes || !here || std::min(before.Start, after) < start) return false;
    if (after.Offset <= offset) offset -= after.Offset - before.End.Offset;
  }
  return offset <= start.Offset;
}

}  // namespace

bool IsAnswer(const TField& field) { return field.Kind == fkField && field.GetTypeName() == "FORMTEXT"; }

TFieldsToTypeIn::TFieldsToTypeIn(TDocEditing& doc, std::u16string_view text, bool overtypes) : Doc(doc) {
  const auto begin = [&](const TField& field) {
    Beginning = true;
    if (field.IsField(ftHyperlink)) LetterOfLink = doc.Caret.Offset + 1;
  };
  if (overtypes) {
    if (!doc.Pars[doc.Caret.Par]->Has(pfFields)) return;
    // The character that goes is the first one in such a field, so the new one has to stand behind
    // the field's mark too.
    for (const TField* field : doc.CollectFieldsInRange({doc.Caret, doc.Caret})) {
      if (field->Kind == fkField && field->Start == doc.Caret && field->Start < field->End) begin(*field);
    }
    return;
  }
  const auto stepAt = [&](int index) { return doc.UndoSteps[static_cast<size_t>(index)].get(); };
  // Corrections may follow the step that holds the record, so they are passed over. The caret is
  // compared with the newest step all the same: if it was moved since, the text has nothing to do
  // with what was deleted.
  int last = doc.UndoIndex;
  while (last >= 0 && stepAt(last)->Kind == ukAutocorrect) last--;
  if (last < 0 || text.find(u'\r') != text.npos || stepAt(doc.UndoIndex)->CaretAfter != doc.Caret) return;
  const bool space = text == u" ", ends = stepAt(last)->Flags & ofInField;
  bool begins = false;
  for (const auto& part : stepAt(last)->Steps) {
    const auto* typedOver = dynamic_cast<const TTypedOver*>(part.get());
    if (!typedOver) continue;
    // This space only puts back the one that was deleted behind the field, so it stays outside.
    if (space && typedOver->TookSpace) return;
    TookSpace = typedOver->TookSpace;
    begins = typedOver->Begins;
    // A blank or a control character doesn't bring back fields that were emptied; only text that
    // begins with something visible does.
    if (!text.empty() && text[0] > u' ') Erased = typedOver->Erased;
  }
  std::erase_if(Erased, [&](TField* field) { return doc.FieldObjects.Contains(field); });  // what was pasted took it
  if (!begins && !ends) return;
  const bool endsPar = doc.Caret.Offset == doc.GetParLength(doc.Caret.Par) - 1;
  for (TField* field : doc.CollectFieldsInRange({doc.Caret, doc.Caret})) {
    if (!TakesTypedText(*field) || field->Start == field->End) continue;
    if (begins && field->Start == doc.Caret) begin(*field);
    if (!ends || field->End != doc.Caret || (space && SpaceLeadsOut(doc, *field, endsPar))) continue;
    Ending.push_back(field);
    if (field->IsField(ftHyperlink)) LetterOfLink = doc.Caret.Offset;
  }
}

bool TFieldsToTypeIn::TakeIn(const TFragment& text) const {
  for (TField* field : Erased) {
    Doc.InsertFieldMarks(*field, text, TDocEditing::LastMark, TDocEditing::FirstMark);
    if (field->Kind == fkField) KeepResult(Doc, *field);
  }
  // From the innermost outwards, each is taken out and set again up to the end of the text. A link
  // from 4 to 8 with "s" typed at 8 then reaches from 4 to 9. The start is read first, while the
  // field is still in the document.
  for (auto field = Ending.rbegin(); field != Ending.rend(); ++field) {
    const TDocPos start = Doc.GetFieldRange(**field).Start;
    Doc.DeleteField(**field);
    Doc.InsertFieldMarks(**field, {start, text.End});
  }
  if (Erased.empty() && Ending.empty()) return false;
  // The record is handed on to the step that types: after "link " was deleted and "x" typed, the
  // next space must still find that it leads out.
  if (TookSpace) {
    auto typedOver = std::make_unique<TTypedOver>(Doc);
    typedOver->TookSpace = true;
    Doc.Commit(std::move(typedOver));
  }
  return true;
}

// The texts of several list items; none if there is anything else.
static std::vector<std::u16string> GetSteps(const TDocEditing& doc, int first, int last) {
  std::vector<std::u16string> steps;
  for (int par = first; par <= last; par++) {
    if (!doc.Pars[par]->GetList()) return {};
    steps.push_back(doc.Pars[par]->GetText());
  }
  return steps;
}

TReplacedBookmarks::TReplacedBookmarks(TDocEditing& doc) : doc_(doc) {
  if (!doc.HasSingleSelection()) return;
  TFragment range = doc.Selection[0];
  // A selection that ends at the very beginning of a paragraph takes nothing of it, so the range
  // is drawn back to the paragraph before.
  if (range.End.Offset == 0 && range.Start < range.End) range.End = doc.GetParEndPos(range.End.Par - 1);
  range.End.Offset = std::min(range.End.Offset, doc.GetParLength(range.End.Par) - 1);
  for (TField* field : doc.CollectFieldsInRange(range)) {
    const TFragment own = doc.GetFieldRange(*field);
    if (field->Kind == fkBookmark && own.Start <= range.Start && own.End >= range.End && own.Start < own.End)
      bookmarks_.push_back({field, own.Start == range.Start});
  }
  // Only whole items can be matched one by one: the selection has to begin with a paragraph and go
  // over several.
  if (range.Start.Offset > 0 || range.Start.Par == range.End.Par) return;
  steps_ = GetSteps(doc, range.Start.Par, range.End.Par);
  for (TField* field : steps_.empty() ? TList<TField*>() : doc.CollectFields(range, fkBookmark)) {
    const TFragment own = doc.GetFieldRange(*field);
    if (own.Start < own.End && own == MakeParFragment(own.Start.Par, 0, doc.GetParLength(own.Start.Par) - 1))
      ofSteps_.emplace_back(field, static_cast<size_t>(own.Start.Par - range.Start.Par));
  }
}

void TReplacedBookmarks::TakeInSteps(const TFragment& text) const {
  const std::vector<std::u16string> now = GetSteps(doc_, text.Start.Par, text.End.Par - (text.End.Offset == 0));
  if (now.size() != steps_.size()) return;
  for (const auto& [field, step] : ofSteps_) {
    if (doc_.FieldObjects.Contains(field) || doc_.FindBookmark(field->Code)) continue;
    // A bookmark goes to the item with its old text, wherever this is now; else to the one in the
    // same position, unless that was another old step. From A, B, C to A, X, C the bookmark of B
    // goes to X. From A, B, C to B, X, C that of B moves to the first item, and that of A isn't
    // set again.
    const auto same = std::ranges::find(now, steps_[step]);
    if (same == now.end() && std::ranges::find(steps_, now[step]) != steps_.end()) continue;
    const int par = text.Start.Par + static_cast<int>(same == now.end() ? step : same - now.begin());
    const TCaretScope stays(doc_);
    doc_.InsertFieldMarks(*field, MakeParFragment(par, 0, doc_.GetParLength(par) - 1));
  }
}

void TReplacedBookmarks::TakeIn(const TFragment& text) const {
  if (!ofSteps_.empty()) TakeInSteps(text);
  for (const auto& [field, begins] : bookmarks_) {
    const bool isThere = doc_.FieldObjects.Contains(field);
    if (!isThere && doc_.FindBookmark(field->Code)) continue;  // it came with the text
    const TFragment now = isThere ? doc_.GetFieldRange(*field) : text;
    const bool endsPar = text.End.Offset == 0 && text.Start < text.End;
    const TDocPos end = endsPar ? doc_.GetParEndPos(text.End.Par - 1) : text.End;
    // A bookmark that began before the selection keeps its start, and one that reached further
    // keeps its end. One that went with the old text gets just the range of the new.
    const TFragment wanted{begins ? text.Start : now.Start, std::max(now.End, end)};
    if (isThere && now == wanted) continue;
    const TCaretScope stays(doc_);
    if (isThere) doc_.DeleteField(*field);
    doc_.InsertFieldMarks(*field, wanted);
  }
}

void MoveMarksWithPushedText(TDocEditing& doc) {
  const TDocPos caret = doc.Caret;
  doc.Pars[caret.Par]->Normalize();
  if (!doc.Pars[caret.Par]->Has(pfFields)) return;
  for (TField* field : doc.CollectFieldsInRange({{caret.Par, 0}, caret})) {
    const TFragment range = doc.GetFieldRange(*field);
    const bool follows = field->Kind == fkBookmark || field->IsField(ftXE);
    const bool reaches = caret < range.End || IsFragmentEmpty(range);
    // Left alone are marks that end in front of the caret, unless they are empty as an index entry
    // may be, and those that begin in another paragraph.
    if (!follows || !reaches || range.Start.Par != caret.Par || range.Start >= caret) continue;
    const bool goesAlong = WasWrittenInFront(doc, range.Start);
    // The target of a reference, which nobody sees, is a paragraph: that stays the first of the two.
    const bool isTarget = field->Kind == fkBookmark && field->Code.starts_with(u'_') && range.End.Par == caret.Par;
    if (!goesAlong && !isTarget) continue;
    // With "New" typed in front of "Old", a bookmark from 0 to 6 is set from 3 to 6 and goes
    // along. When "Old text" is parted at 3 with nothing new in front, a target from 0 to 8
    // shrinks to 0 to 3.
    doc.DeleteField(*field);
    doc.InsertFieldMarks(*field,
                         goesAlong ? TFragment{caret, std::max(caret, range.End)} : TFragment{range.Start, caret});
  }
}

TTargetsOfPar::TTargetsOfPar(TDocEditing& doc, int par) : doc_(doc), par_(par) {
  doc.Pars[par]->Normalize();
  if (!doc.Pars[par]->Has(pfFields)) return;
  const TFragment text = MakeParFragment(par, 0, doc.GetParLength(par) - 1);
  for (TField* field : doc.CollectFieldsInRange(text)) {
    // Only a target that holds exactly this paragraph may grow with it later; one that holds a
    // part of it keeps its range.
    if (field->Kind == fkBookmark && field->Code.starts_with(u'_') && doc.GetFieldRange(*field) == text)
      targets_.push_back(field);
  }
}

void TTargetsOfPar::TakeIn() const {
  // The paragraph is measured anew under the same index, so it must still have that index after
  // the join.
  const TFragment text = MakeParFragment(par_, 0, doc_.GetParLength(par_) - 1);
  for (TField* target : targets_) {
    if (!doc_.FieldObjects.Contains(target) || doc_.GetFieldRange(*target) == text) continue;
    const TCaretScope stays(doc_);
    doc_.DeleteField(*target);
    doc_.InsertFieldMarks(*target, text);
  }
}
