/*
 * Carries the format of a paragraph, with its place in a list and its outline level, from the
 * caret to the selected paragraphs by way of the shared ParFormatClipboard. Copying stores the
 * format first and then the place, which has three forms: none when the list is undetermined, one
 * without a list for ordinary text, and one with a private copy of the list's levels. Pasting puts
 * paragraphs into a list first, going on with an existing one where that fits, and formats them
 * afterwards. The look of the numbers is pasted by a separate call, which relies on the same
 * stored place and does nothing without a list.
 */
#include "commands/formatting/CopiedParFormat.h"

#include <algorithm>

#include "document/model/ParKinds.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/Lists.h"
#include "editing/formatting/NearLists.h"
#include "editing/formatting/TypedMarks.h"
#include "formats/Document.h"
#include "foundation/managers/ParFormatClipboard.h"

namespace {

std::optional<TParFormatClipboard::TListPlace> CopyListPlace(const TDoc& doc) {
  const TParFormat format = doc.GetCaretParFormat();
  // An Unset handle leaves no place at all, whereas a handle without a list gives an empty place.
  // The paste functions treat both alike and touch no lists.
  if (format[ppList] == Unset) return std::nullopt;
  const TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]));
  if (!list) return TParFormatClipboard::TListPlace{};
  const auto copy = std::make_shared<TAutoList>();
  // The clipboard shares ownership of its own copy of the levels, so it can still paste when the
  // original list has changed or gone. The handle stored below is used to find the original again.
  copy->AssignLevels(*list);
  TPar& par = *doc.Pars[GetFirstSelectedPar(doc)];
  // A negative level is raised to 0 so that it can serve as an index into the levels. The format
  // at the end of the paragraph is kept too, because PasteNumberFont later gives it to other
  // numbers.
  return TParFormatClipboard::TListPlace{copy, std::max(0, format[ppListLevel]), list->Handle(),
                                         par.GetPlainFormat(par.Length())};
}

// The list itself, if the text has it.
TAutoList* FindCopiedList(const TDoc& doc, const TParFormatClipboard::TListPlace& place) {
  TAutoList* list = FindList(doc, place.Handle);
  const TFragment story = doc.GetStoryRange(doc.GetStory(doc.Caret.Par));
  // A list that is known but has no paragraph in the caret's story counts as absent, so callers
  // fall back on the copied levels.
  return list && !doc.CollectListParagraphs(*list, story.Start.Par, story.End.Par).empty() ? list : nullptr;
}

// Items go on with the list that was copied, and text with one that it touches. So do clauses, and numbers with words
// such as "Décision n° 2", through the document; simple steps begin anew.
TAutoList* FindListToGoOn(TDoc& doc, const TParFormatClipboard::TListPlace& place) {
  // The order of the tests decides: the copied list itself, then a list that the items touch, then
  // an equal one further up. Null tells PasteListPlace to apply the copied levels as a new list.
  const std::vector<int> items = GetItemsToBe(doc);
  TAutoList* own = FindCopiedList(doc, place);
  const auto isItem = [&](int par) { return doc.Pars[par]->GetList() != nullptr; };
  const auto isOwn = [&](int par) { return doc.Pars[par]->GetList() == own; };
  const bool touchesOwn = !items.empty() && std::ranges::any_of(FindTouchedItems(doc, items), isOwn);
  // With no items to be, all_of is true, so the copied list is chosen whenever it is found. A
  // mixture of items and plain text needs to touch that list to join it.
  if (own && (touchesOwn || std::ranges::all_of(items, isItem))) return own;
  const TAutoList& copied = *place.List;
  TAutoList* touched = items.empty() ? nullptr : FindTouchedList(doc, copied, items, CountsOthers(doc, items.front()));
  if (touched) return touched;
  if (copied.SingleLevel && !HasWords(copied.Level(0))) return nullptr;
  const int first = doc.GetStoryStart(doc.GetStory(doc.Caret.Par));
  // Searches backwards from the paragraph before the selection to the start of the story, so the
  // nearest equal list wins. With the selection at 5 and the story starting at 3, it looks at 4
  // and 3.
  for (int par = GetFirstSelectedPar(doc); par-- > first;) {
    TAutoList* list = doc.Pars[par]->GetList();
    if (list && list->Equals(copied)) return list;
  }
  return nullptr;
}

void PasteListPlace(TDoc& doc, const TParFormatClipboard::TListPlace& place) {
  // Joining the list, setting levels and tidying typed numbers run as one action.
  doc.Do.Run(daApplyAutoList, [&] {
    if (TAutoList* list = FindListToGoOn(doc, place))
      doc.Do.ApplyOwnList(*list);
    else
      doc.Do.ApplyAutoList(*place.List);
    for (const TFragment& range : NewSelectionFragment(doc)) {
      for (int par = range.Start.Par; par <= range.End.Par; par++) {
        // The level is set once the paragraphs have their list. Those whose style shows numbers
        // are passed over here, as PasteListOverStyles deals with them.
        if (doc.Pars[par]->GetList() && !StyleShowsNumbers(*doc.Pars[par]))
          doc.FormatParagraphs(doc.GetParRange(par), {{ppListLevel, place.Level}});
      }
    }
    DeleteRepeatedNumbers(doc, NewSelectionFragment(doc));
  });
}

// Items that a style numbers leave its list only for one that was copied. Headings keep their numbers.
void PasteListOverStyles(TDoc& doc, const TParFormatClipboard::TListPlace& place) {
  const TAutoList* list = FindCopiedList(doc, place);
  std::vector<int> items;
  for (const TFragment& range : NewSelectionFragment(doc)) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const TPar& item = *doc.Pars[par];
      // An item already in the copied list at the right level is left out, so pasting twice
      // doesn't move it again.
      const bool isThere = list && item.GetList() == list && item.Format[ppListLevel] == place.Level;
      if (StyleShowsNumbers(item) && !IsHeading(item) && !isThere) items.push_back(par);
    }
  }
  // Leaves before Run, so no action is begun when nothing has to move.
  if (items.empty()) return;
  doc.Do.Run(daApplyAutoList, [&] {
    // The document has no such list, so one is made from the copied levels and shared by all the
    // items gathered above.
    if (!list) {
      TAutoList* copy = doc.NewAutoList();
      copy->AssignLevels(*place.List);
      list = copy;
    }
    // The indents are agreed once, before the first item is moved, so that all the items get the
    // same ones.
    const TLevelIndents indents = AgreedIndents(doc, *list, doc.GetStoryRange(doc.GetStory(doc.Caret.Par)));
    for (const int par : items) PutIntoList(doc, par, *list, place.Level, indents);
  });
}

// Then its numbers stay as they count now. Where the copied list isn't, one that looks the same will do.
bool HavePlace(const TDoc& doc, const TParFormatClipboard::TListPlace& place) {
  // If the copied list is found, an item must belong to that very list; otherwise the same number
  // style and text at this level suffice. An item at another level fails either way. With no items
  // the result is true, and PasteListPlace is skipped.
  const TAutoList* copied = FindCopiedList(doc, place);
  const TListLevel& look = place.List->Level(place.Level);
  return std::ranges::all_of(GetItemsToBe(doc), [&](int par) {
    const TAutoList* list = doc.Pars[par]->GetList();
    if (!list || doc.Pars[par]->Format[ppListLevel] != place.Level) return false;
    const TListLevel& own = list->Level(place.Level);
    return copied ? list == copied : own.NumberStyle == look.NumberStyle && own.NumberText == look.NumberText;
  });
}

}  // namespace

void CopyParagraphFormat(const TDoc& doc) {
  const TParFormat format = doc.GetCaretParFormat();
  ParFormatClipboard.Copy(format, {});
  ParFormatClipboard.Place = CopyListPlace(doc);
  // Body text is not recorded as a heading level, so HeadingLevel stays as Copy left it.
  if (format[ppOutlineLevel] != BodyText) ParFormatClipboard.HeadingLevel = format[ppOutlineLevel];
}

void PasteParagraphFormat(TDoc& doc) {
  const auto& place = ParFormatClipboard.Place;
  // The list actions run inside this one, so lists and format belong to a single outer action.
  doc.Do.Run(daFormatParagraphs, [&] {
    // The list comes first: the indents of items are for items only.
    if (place && place->List) {
      if (!HavePlace(doc, *place)) PasteListPlace(doc, *place);
      PasteListOverStyles(doc, *place);
    }
    // Read after the lists have changed, because joining a list can alter the paragraphs. The
    // request is then compared with what they have now, and equal properties are dropped.
    const TParFormat now = doc.GetCommonParFormat(GetTextToFormat(doc));
    TParFormat request = ParFormatClipboard.FormatFor(now);
    request.Set(ppOutlineLevel, ParFormatClipboard.HeadingLevel);
    UnsetEqualParProps(request, now);
    doc.Do.FormatParagraphs(request);
  });
}

void PasteNumberFont(TDoc& doc) {
  const auto& place = ParFormatClipboard.Place;
  if (!place || !place->List) return;
  TCompoundFragment marks;
  for (const int par : GetItemsToBe(doc)) {
    const int32_t end = doc.GetParLength(par);
    // The look of a number comes from the last character of its paragraph, so only that character
    // is gathered: a length of 12 gives the range 11 to 12. Selected paragraphs without a list add
    // nothing.
    if (doc.Pars[par]->GetList()) marks.Gather({{par, end - 1}, {par, end}});
  }
  if (marks.Count() == 0) return;
  TCharFormat request = place->Mark;
  UnsetEqualCharProps(request, doc.GetCommonCharFormat(marks));
  // The language of the marks stays as it is, whatever the copied mark had.
  request[cpLanguage] = Unset;
  doc.Do.FormatFont(marks, request);
}
