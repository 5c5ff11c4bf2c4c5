/*
 * Handles the section breaks at the end of pasted content and around the place where it goes.
 * EndWithBreak gives content a final break, and FindEndThatStays finds a section whose end the
 * selection leaves out. BringsSectionEndBack decides whether the content restores a section end
 * that was cut or is selected; TakeSectionEndBack relies on that answer, since it needs at least
 * two sections in the content. It then deletes the selection and sorts out which headers the
 * following section still needs as its own.
 */
#include "formats/paste/SectionEnds.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/PartedPars.h"
#include "editing/undo/Memory.h"
#include "editing/undo/UndoKinds.h"

void EndWithBreak(TDoc& content, TBreakKind kind) {
  const int end = content.GetStoryEnd(stMainText);
  // The break goes in front of a paragraph mark, so the last paragraph must have one and can't be
  // the end of a table row.
  if (content.IsRowEnd(end)) {
    InsertEmptyPar(content, end + 1);
  } else if (!content.Pars[end]->EndsWithMark(scParEnd)) {
    content.Pars[end]->Content.AddTag(tkChar, scParEnd);
    content.Pars[end]->ContentChanged();
  }
  const int last = content.GetStoryEnd(stMainText);
  content.InsertSectionBreak(kind, {last, content.GetParLength(last) - 1});
  std::vector<TField*> ending;  // behind the mark that goes
  for (const auto& [tag, handle] : content.Pars[last + 1]->Content.FieldTags()) {
    TField* field = TField::FromHandle(handle);
    // Fields that begin in the text before the break would lose their end when the rest is
    // emptied, so their end marks are put back at the end of that text.
    if (tag == tkFieldEnd && content.GetFieldRange(*field).Start.Par <= last) ending.push_back(field);
  }
  content.SetParContent(last + 1, {});
  for (TField* field : ending) content.InsertMark(*field, true, content.GetParEndPos(last), TDoc::LastMark);
}

bool HasEmptyEnd(const TDoc& content) { return content.GetParLength(content.GetStoryEnd(stMainText)) == 0; }
bool EndsWithBreak(const TDoc& content) {
  // An empty last paragraph is stepped over: true counts as 1. If it is the only one, last is -1.
  const int last = content.GetStoryEnd(stMainText) - HasEmptyEnd(content);
  return last >= 0 && content.Pars[last]->GetSectionBreak();
}

void DeleteSelection(TDocFiles& doc) {
  if (!doc.HasSelection()) return;
  doc.ReplaceText(doc.Selection[0], u"");
  doc.Selection.Reset();
}

const TSection* FindEndThatStays(TDocFiles& doc) {
  if (!doc.HasSingleSelection()) return nullptr;
  const int last = doc.GetStoryEnd(stMainText);
  const TFragment range = WithEndOfWholeSection(doc, doc.Selection[0]);
  // Held in front of the last mark of the text, so that a selection up to the very end can still
  // match the last section below.
  const TDocPos end =
      std::min(WithoutSectionEnd(doc, range, TRangeUse::Deleted).End, TDocPos{last, doc.GetParLength(last) - 1});
  const int32_t mark = doc.GetParLength(end.Par) - 1;
  // The break may stand in a paragraph of its own behind the selected text; then it is the section
  // of that one.
  if (end.Offset >= mark && end.Par < last && IsSectionBreakAlone(*doc.Pars[end.Par + 1]))
    return doc.GetSection(end.Par + 1);
  return end == TDocPos{doc.GetSection(end.Par)->LastPar, mark} ? doc.GetSection(end.Par) : nullptr;
}

bool BringsSectionEndBack(TDocFiles& doc, TDoc& content) {
  const TDocPos place = doc.GetSelStartPos();
  if (content.Sections.size() == 1 || doc.GetStory(place.Par) != stMainText || IsSelectionInOneTable(doc)) return false;
  if (doc.StateFlags[sfClipNotesDoc]) return false;  // whose own pages are nobody's
  const size_t letters = HashLetters(content, content.GetMainTextRange());
  if (!doc.HasSelection()) {
    const auto gone = Recall<TTextAcrossSections>(doc);
    // The same letters aren't enough: the current undo step must be a deletion, too.
    return gone && gone->Letters == letters && doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Kind == ukDelete;
  }
  if (!doc.HasSingleSelection() || HashLetters(doc, WithEndOfWholeSection(doc, doc.Selection[0])) != letters)
    return false;
  if (EndsWithBreak(content) && FindEndThatStays(doc)) return false;
  const TSection &section = *doc.GetSection(place.Par), &first = *content.Sections.front();
  // The selection must reach the end of the section it begins in, there must be a break, and the
  // settings must equal those of the first section that comes.
  return doc.Selection[0].End >= doc.GetParEndPos(section.LastPar) && doc.Pars[section.LastPar]->GetSectionBreak() &&
         static_cast<const TSectionSettings&>(first) == section;
}

// Headers that sections of the content had from earlier ones of the text are those again.
static void ForgetInheritedHeaders(TDocFiles& doc, TDoc& content, const TSection& place) {
  content.UpdateSectionRanges();
  for (const auto& section : content.Sections) {
    for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
      const TField* before = section->GetInheritedHeader(slot);
      // If no earlier section of the content has a header for this slot, the one that the place
      // inherits in the document counts.
      const THeaderLook inherited =
          before ? GetHeaderLook(content, before) : GetHeaderLook(doc, place.GetInheritedHeader(slot));
      TField*& own = section->HeaderFooters[slot];
      if (GetHeaderLook(content, own) == inherited) own = nullptr;
    }
  }
}

TPagesAround TakeSectionEndBack(TDocFiles& doc, TDoc& content) {
  const int place = doc.GetSelStartPos().Par;
  std::optional<TSectionBeginning> beginning = FindBeginningOfJoinedSection(doc);
  if (doc.HasSelection()) {
    const TDocPos& end = doc.Selection[0].End;
    // The section behind the selection, read before the deletion joins it with the one in front.
    // An end at {7, 12} leads to paragraph 8, and so does {8, 0}.
    beginning.emplace(*doc.GetSection(std::min(end.Par + (end.Offset > 0), doc.GetStoryEnd(stMainText))));
  }
  DeleteSelection(doc);
  TPagesAround around{.Headers = GetShownHeaders(doc)};
  // Headers of theirs had gone to the next section, which had none.
  const auto before = GetShownHeaders(content)[content.Sections.end()[-2].get()];
  TSection& next = *doc.GetSection(place);
  ForgetInheritedHeaders(doc, content, next);
  const auto isLast = [](const TTextAcrossSections&) { return true; };
  if (const auto* gone = FindMemory<TTextAcrossSections>(doc, isLast); gone && gone->TurnsBehind) {
    around.EndsAsContent = true;
    content.Sections.back()->Format.BreakKind = next.Format.BreakKind;
    return around;
  }
  if (beginning) beginning->GiveTo(doc, next);
  const auto own = next.HeaderFooters;
  auto kept = own;
  for (size_t slot = 0; slot < own.size(); slot++) {
    // A header that looks like the one shown in front of it can be inherited again, so next gives
    // up its own.
    if (!own[slot] || !before[slot] || GetHeaderLook(doc, own[slot]) != GetHeaderLook(content, before[slot])) continue;
    // The noted headers mustn't keep one that is deleted below.
    std::erase_if(around.Headers, [&](const auto& section) { return section.second[slot] == own[slot]; });
    kept[slot] = nullptr;
  }
  // The section lets go of the headers before they are deleted; own is a copy, so it still knows
  // them.
  doc.SetSectHeaders(next, kept);
  for (size_t slot = 0; slot < own.size(); slot++) {
    if (own[slot] != kept[slot]) doc.DeleteHeaderFooter(*own[slot]);
  }
  return around;
}
