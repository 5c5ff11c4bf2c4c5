// The marks that bracket fields, bookmarks, notes and the like, and what becomes of them when the text round them goes
// or comes. The rules below decide which of them outlive an edit.
#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/fields/TypingInFields.h"
#include "editing/generated/Index.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

int MarkKind(bool end) { return end ? tkFieldEnd : tkFieldBegin; }

// Among the marks at a position, which begin behind the character before it, the place of one with this order. The
// reference of a note holds its number, and takes in nothing that is inserted behind it, nor whole fields before it.
int32_t MarkUnit(const TPar& par, int32_t offset, int order, bool whole) {
  int32_t unit = offset == 0 ? 0 : par.CharEndUnit(offset - 1);
  const auto isOfReference = [&](TTagKind kind) {
    const TContentItem next = unit < par.Content.UnitCount() ? par.Content.ItemAt(unit) : TContentItem();
    return next.IsTag(kind) && TField::FromHandle(next.Value)->Kind == fkNoteRef;
  };
  if (isOfReference(tkFieldEnd)) unit += TContent::TagUnits;
  for (; order > 0 && unit < par.Content.UnitCount() && par.Content.ItemAt(unit).IsField(); order--) {
    if (whole && isOfReference(tkFieldBegin)) break;
    unit += TContent::TagUnits;
  }
  return unit;
}

void TakeMarksOut(TDocEditing& doc, int par, const std::function<bool(const TField*, bool end)>& chosen) {
  const TContent& old = doc.Pars[par]->Content;
  TContent content;
  int32_t done = 0;
  for (const TContentItem& item : old) {
    if (!item.IsField() || !chosen(TField::FromHandle(item.Value), item.Kind == tkFieldEnd)) continue;
    content.Add(old.Copy(done, item.Unit - done));
    done = item.EndUnit();
  }
  if (done == 0) return;
  content.Add(old.Copy(done, old.UnitCount() - done));
  doc.SetParContent(par, std::move(content));
}

// The marks of one field that were met in a range.
struct TMarksMet {
  std::optional<TDocPos> Begin, End;
  bool IsWhole() const { return Begin && End; }
  bool IsEmpty() const { return IsWhole() && *Begin == *End; }
};

// Text that is inserted where a field begins stands in front of it; a bookmark, a note or a header takes it in.
bool YieldsToInsertion(const TField& field, bool apart) {
  const bool takesIn =
      field.Kind == fkBookmark || field.IsField(ftXE) || field.Kind == fkShapeAnchor || field.Kind == fkDropCap;
  return takesIn ? apart : field.Kind == fkField || field.Kind == fkNoteRef || field.Kind == fkNoteMark;
}

// Who selects a word by the keyboard has the space behind it, too.
TDocPos WithoutSpacesAtEnd(const TDocModel& doc, const TFragment& range) {
  TDocPos end = range.End;
  while (range.Start < end && end.Offset > 0 && BlankChars.Contains(doc.Pars[end.Par]->GetChar(end.Offset - 1)))
    end.Offset--;
  return end;
}

// Whether nothing of a table of contents or an index is left behind a position but the mark of its last paragraph: who
// deletes up to there means all of it.
bool IsTableUpToItsMark(TDocModel& doc, const TField& field, const TDocPos& pos) {
  if (!field.IsField(ftToc) && !field.IsField(ftIndex)) return false;
  const TDocPos mark{pos.Par, doc.GetParLength(pos.Par) - 1};
  return pos >= mark && doc.GetFieldRange(field).End <= TDocPos{pos.Par + 1, 0};
}

// The index whose first entry stands there, behind the break in front of its columns; null for none.
TField* FindIndexInColumns(TDocModel& doc, const TDocPos& pos) {
  if (pos.Offset > 0 || pos.Par == 0 || !doc.Pars[pos.Par - 1]->EndsWithMark(scSectionBreak)) return nullptr;
  const TDocPos before{pos.Par - 1, doc.GetParLength(pos.Par - 1) - 1};
  for (const auto& [kind, handle] : doc.Pars[before.Par]->Content.FieldTags()) {
    TField* field = TField::FromHandle(handle);
    if (kind == tkFieldBegin && field->IsField(ftIndex) && doc.GetFieldRange(*field).Start == before) return field;
  }
  return nullptr;
}

enum TMarkFate { mfGoesWithText, mfLifted, mfDeleted };

bool AreBlankLines(const TDocModel& doc, const TFragment& range) {
  const int end = range.End.Par + (range.End.Offset > 0);
  for (int par = range.Start.Par; par < end; par++) {
    if (par >= doc.Pars.Count() || doc.GetParLength(par) > 1) return false;
  }
  return true;
}

// Who changes the words of a paragraph, or deletes blank lines, doesn't mean the picture that stands beside them or
// elsewhere on the page.
bool StaysWithItsPar(const TDocModel& doc, const TMarksMet& marks, const TFragment& range, const TDocPos& last,
                     TDeleteFlags flags) {
  if (!marks.IsWhole() || flags & dfWholeStory) return false;
  const int par = marks.Begin->Par;
  const bool whole = HoldsWholePar(doc, {range.Start, last}, par);
  const bool typedOver = flags & dfReplaces && range.Start.Par == par && last <= TDocPos{par + 1, 0};
  return !whole || typedOver || (!(flags & dfMoved) && AreBlankLines(doc, range));
}

// But a formula doesn't: who types another sum wants that one, and other programs would compute the old one anew.
bool OutlivesItsText(TDocLayout& doc, const TField& field) {
  const bool isFormula = field.Kind == fkField && field.GetTypeName().starts_with('=');
  return field.Kind == fkBookmark || (IsComputedElsewhere(doc, field) && !isFormula);
}

// What becomes of the marks of a field when a range is deleted. last: its end, with the marks behind a paragraph's
// mark. covered: all that the field holds goes.
TMarkFate JudgeMarks(TDocLayout& doc, const TField& field, const TMarksMet& marks, const TFragment& range,
                     const TDocPos& last, bool covered, TDeleteFlags flags) {
  const bool atStart = marks.Begin == range.Start, atEnd = marks.End == last || marks.End == range.End;
  if (flags & dfMatch && (field.Kind == fkBookmark || field.IsField(ftXE))) return mfLifted;
  if (field.Kind == fkShapeAnchor && StaysWithItsPar(doc, marks, range, last, flags)) return mfLifted;
  if (marks.IsWhole() && !atStart && !atEnd) return mfGoesWithText;
  if (IsFragmentEmpty(range)) return mfLifted;
  if (field.Kind == fkShapeAnchor && flags & dfWholeStory && atStart) return mfGoesWithText;
  if (!marks.IsWhole()) return mfLifted;
  if (marks.IsEmpty()) {  // it outlives its neighbours, but not its paragraph
    const bool headOfPars = atStart && range.Start.Offset == 0 && last >= doc.GetParEndPos(range.Start.Par);
    const bool goes = headOfPars || field.Kind == fkShapeAnchor || *marks.End == doc.GetParEndPos(marks.End->Par);
    return goes ? mfDeleted : mfLifted;
  }
  // References lead to a bookmark, whatever it says, and other programs count by numbers that are corrected here.
  // Another text is no symbol any more.
  const bool keeps = (covered && flags & dfReplaces && OutlivesItsText(doc, field)) ||
                     (atStart && atEnd && flags & dfCorrects && !field.IsField(ftSymbol));
  const bool kept = keeps && !field.IsNotePart() && field.Kind != fkHeaderFooter;
  return kept ? mfLifted : mfDeleted;
}

// Marks behind a paragraph's mark stand at its end: they belong to the range too. Those of the next story don't.
TDocPos EndWithMarks(TDocEditing& doc, const TFragment& range) {
  TDocPos last = range.End;
  const int storyEnd = doc.GetStoryEnd(doc.GetStory(range.Start.Par));
  if (last.Par > storyEnd) last = doc.GetParEndPos(storyEnd);
  if (last.Par < storyEnd && last.Offset >= doc.GetParLength(last.Par)) last = {last.Par + 1, 0};
  return last;
}

// Those that an index entry names, if they lie in the range. Who types another word names the same thing.
std::u16string FindWordsThatGo(TDocEditing& doc, const TField& entry, const TDocPos& pos, const TFragment& range,
                               TDeleteFlags flags) {
  const TFragment words = FindIndexedWords(doc, entry.Code, pos);
  const bool stay = words.Start < range.Start || words.End > range.End || (flags & dfReplaces && words == range);
  return stay ? u"" : LowerCaseW(doc.GetText(words, stPlain));
}

}  // namespace

static void InsertMarks(TDocEditing& doc, const TContent& marks, const TDocPos& pos, int order) {
  TPar& par = *doc.Pars[std::min(pos.Par, doc.Pars.Count() - 1)];
  par.Normalize();
  const int32_t offset = pos.Par < doc.Pars.Count() ? std::min(pos.Offset, par.Length()) : par.Length();
  TContent content = par.Content;
  content.Insert(MarkUnit(par, offset, order, marks.UnitCount() > TContent::TagUnits), marks);
  doc.SetParContent(par.GetIndex(), std::move(content));
}

void TDocEditing::InsertMark(TField& field, bool end, const TDocPos& pos, int order) {
  TContent mark;
  mark.AddTag(MarkKind(end), field.Handle());
  InsertMarks(*this, mark, pos, order);
}

void TDocEditing::MoveFieldMarks(const std::vector<TField*>& fields, const TDocPos& pos) {
  const std::set<const TField*> moved(fields.begin(), fields.end());
  std::set<int> pars;
  for (const TField* field : fields) {
    const TFragment range = GetFieldRange(*field);
    pars.insert({range.Start.Par, range.End.Par});
  }
  TContent marks;
  const auto take = [&](const TField* field, bool end) {
    if (!moved.contains(field)) return false;
    marks.AddTag(MarkKind(end), field->Handle());
    return true;
  };
  for (const int par : pars) TakeMarksOut(*this, par, take);
  InsertMarks(*this, marks, pos, LastMark);
}

void TDocEditing::InsertFieldMarks(TField& field, const TFragment& range, int beginOrder, int endOrder) {
  if (!IsFragmentEmpty(range)) {
    InsertMark(field, true, range.End, endOrder);
    InsertMark(field, false, range.Start, beginOrder);
    return;
  }
  if (endOrder > beginOrder) {
    InsertMark(field, false, range.Start, beginOrder);
    return InsertMark(field, true, range.End, endOrder);
  }
  TContent marks;  // its end can't stand in front of its begin
  marks.AddTag(tkFieldBegin, field.Handle());
  marks.AddTag(tkFieldEnd, field.Handle());
  InsertMarks(*this, marks, range.Start, beginOrder);
}

void TDocEditing::DeleteField(TField& field) {
  if (!FieldObjects.Contains(&field)) return;
  const TFragment range = GetFieldRange(field);
  TakeMarksOut(*this, range.End.Par, [&](const TField* met, bool end) { return met == &field; });
  TakeMarksOut(*this, range.Start.Par, [&](const TField* met, bool end) { return met == &field; });
}

std::pair<TContent, TContent> TDocEditing::PartMarks(const TContent& marks, bool apart) const {
  TContent staying, yielding;
  std::set<uint32_t> begun;
  for (const TContentItem& item : marks) {
    const TField* field = TField::FromHandle(item.Value);
    const bool begins = item.Kind == tkFieldBegin && field;
    if (begins && YieldsToInsertion(*field, apart)) begun.insert(item.Value);
    (begun.contains(item.Value) ? yielding : staying).AddTag(item.Kind, item.Value);
  }
  return {staying, yielding};
}

void TDocEditing::DetachMarksBeforeDelete(const TFragment& range, TDeleteFlags flags) {
  pendingMarks_.emplace_back();
  if (FieldObjects.Count() == 0 || range.Start.Par >= Pars.Count()) return;

  const TDocPos last = EndWithMarks(*this, range);
  std::vector<TPendingMark> marks;
  std::map<const TField*, TMarksMet> met;
  for (int par = range.Start.Par; par <= last.Par; par++) {
    Pars[par]->Normalize();
    if (!Pars[par]->Has(pfFields)) continue;
    const TContentPlace place = Pars[par]->Content.PlaceBefore(par == range.Start.Par ? range.Start.Offset : 0);
    TDocPos pos{par, place.Offset};
    for (const TContentItem& item : Pars[par]->Content.From(place)) {
      pos.Offset += item.Length();
      if (pos > last) break;
      TField* field = item.IsField() && pos >= range.Start ? TField::FromHandle(item.Value) : nullptr;
      if (!field) continue;
      const bool end = item.Kind == tkFieldEnd;
      (end ? met[field].End : met[field].Begin) = pos;
      marks.push_back({field, end, pos});
    }
  }

  if (TField* index = IsFragmentEmpty(range) || flags & dfCorrects ? nullptr : FindIndexInColumns(*this, range.Start)) {
    const TFragment whole = GetFieldRange(*index);
    if (range.Start < whole.End && (whole.End <= last || IsTableUpToItsMark(*this, *index, range.End))) {
      met[index].Begin = range.Start;
      marks.push_back({index, false, whole.Start});
    }
  }
  for (auto& [field, own] : met) {
    if (!own.Begin || own.End || !IsTableUpToItsMark(*this, *field, range.End)) continue;
    own.End = last;
    marks.push_back({const_cast<TField*>(field), true, GetFieldRange(*field).End});
  }

  const TDocPos lastWord = WithoutSpacesAtEnd(*this, range);
  auto typedOver = std::make_unique<TTypedOver>(*this);
  std::map<int, std::set<std::pair<const TField*, bool>>> leaving;  // by paragraph
  for (TPendingMark& mark : marks) {
    const TField& field = *mark.Field;
    const TMarksMet& own = met[&field];
    const bool covered = own.IsWhole() && own.Begin == range.Start && *own.End >= lastWord;
    const TMarkFate fate = JudgeMarks(*this, field, own, range, last, covered, flags);
    if (fate == mfGoesWithText) continue;
    if (fate == mfLifted && field.IsField(ftXE) && own.IsEmpty() && !(flags & dfMatch))
      mark.Words = FindWordsThatGo(*this, field, mark.From, range, flags);
    leaving[mark.From.Par].emplace(&field, mark.End);
    if (fate == mfLifted) pendingMarks_.back().push_back(mark);
    if (fate == mfLifted && mark.End && range.Start < mark.From && lastWord <= mark.From && IsRecording()) {
      openSteps_.back()->Flags |= ofInField;
      typedOver->TookSpace |= mark.From < range.End;
    }
    typedOver->Begins |= fate == mfLifted && !mark.End && mark.From == range.Start && !own.End;
    if (fate == mfDeleted && !mark.End && covered && range.Start.Par == range.End.Par && OutlivesItsText(*this, field))
      typedOver->Erased.push_back(mark.Field);
    if (fate == mfDeleted && field.Kind == fkNoteRef && field.Related) orphanedNotes_.push_back(field.Related);
  }
  for (const auto& [par, tags] : leaving) {
    TakeMarksOut(*this, par, [&](const TField* field, bool end) { return tags.contains({field, end}); });
  }
  if (typedOver->Begins || typedOver->TookSpace || !typedOver->Erased.empty()) Commit(std::move(typedOver));
}

void TDocEditing::ReattachMarks(const TDocPos& before, const TDocPos& after, TDeleteFlags flags) {
  const std::vector<TPendingMark> pending = std::move(pendingMarks_.back());
  pendingMarks_.pop_back();
  // An index entry comes back only with its words, unless these were corrected or replaced.
  auto isGone = [&, text = std::optional<std::u16string>()](const std::u16string& words) mutable {
    if (words.empty() || flags & dfCorrects) return false;
    if (!text) text = before < after ? LowerCaseW(GetText({before, after}, stPlain)) : u"";
    return text->find(words) == text->npos;
  };
  std::map<const TField*, TDocPos> begins;
  for (const TPendingMark& mark : pending) {
    if (isGone(mark.Words)) continue;
    // A picture beside the text stays in its paragraph: at the head of the next one, behind what came in.
    const bool standsBeside = mark.Field->Kind == fkShapeAnchor && (mark.From.Offset > 0 || before.Par == after.Par);
    TDocPos target = mark.From == before || standsBeside ? before : after;
    if (!mark.End) {
      begins[mark.Field] = target;
    } else if (target.Offset == 0 && target.Par > 0) {  // nothing but an empty field ends at the head of a paragraph
      const auto begin = begins.find(mark.Field);
      const bool stays = (begin != begins.end() && begin->second == target) || mark.Field->IsField(ftXE);
      if (!stays || target.Par >= Pars.Count()) target = GetParEndPos(target.Par - 1);
    }
    InsertMark(*mark.Field, mark.End, target, LastMark);
  }
  GetPostActions().Caret = Caret;
}
