#include "commands/formatting/CopiedParFormat.h"

#include <algorithm>

#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/Lists.h"
#include "formats/Document.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "platform/Nls.h"

namespace {

std::optional<TParFormatClipboard::TListPlace> CopyListPlace(const TDoc& doc) {
  const TParFormat& format = doc.CaretParFormat;
  if (format[ppList] == Unset) return std::nullopt;
  const TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]));
  if (!list) return TParFormatClipboard::TListPlace{};
  const auto copy = std::make_shared<TAutoList>();
  copy->AssignLevels(*list);
  return TParFormatClipboard::TListPlace{copy, std::max(0, format[ppListLevel])};
}

// Clauses, and numbers with words such as "Décision n° 2", count on through the document; simple steps begin anew.
TAutoList* FindListToGoOn(const TDoc& doc, const TAutoList& copied) {
  const std::u16string& text = copied.Level(0).NumberText;
  if (copied.SingleLevel && std::ranges::none_of(text, IsCharAlphaW)) return nullptr;
  const int first = doc.GetStoryStart(doc.GetStory(doc.Caret.Par));
  for (int par = GetFirstSelectedPar(doc); par-- > first;) {
    TAutoList* list = doc.Pars[par]->GetList();
    if (list && list->Equals(copied)) return list;
  }
  return nullptr;
}

void PasteListPlace(TDoc& doc, const TParFormatClipboard::TListPlace& place) {
  doc.Do.Run(daApplyAutoList, [&] {
    if (TAutoList* list = FindListToGoOn(doc, *place.List))
      doc.Do.ApplyOwnList(*list);
    else
      doc.Do.ApplyAutoList(*place.List);
    for (const TFragment& range : NewSelectionFragment(doc)) {
      for (int par = range.Start.Par; par <= range.End.Par; par++) {
        const TStyle* style = doc.Pars[par]->GetStyle();
        if (doc.Pars[par]->GetList() && !(style && style->HasList()))
          doc.FormatParagraphs(doc.GetParRange(par), {{ppListLevel, place.Level}});
      }
    }
  });
}

// Then its numbers stay as they count now.
bool HavePlace(const TDoc& doc, const TParFormatClipboard::TListPlace& place) {
  const TListLevel& copied = place.List->Level(place.Level);
  return std::ranges::all_of(GetItemsToBe(doc), [&](int par) {
    const TAutoList* list = doc.Pars[par]->GetList();
    if (!list || doc.Pars[par]->Format[ppListLevel] != place.Level) return false;
    const TListLevel& own = list->Level(place.Level);
    return own.NumberStyle == copied.NumberStyle && own.NumberText == copied.NumberText;
  });
}

}  // namespace

void CopyParagraphFormat(const TDoc& doc) {
  const TParFormat& format = doc.CaretParFormat;
  ParFormatClipboard.Copy(format, {});
  ParFormatClipboard.Place = CopyListPlace(doc);
  if (format[ppOutlineLevel] != BodyText) ParFormatClipboard.HeadingLevel = format[ppOutlineLevel];
}

void PasteParagraphFormat(TDoc& doc) {
  const auto& place = ParFormatClipboard.Place;
  doc.Do.Run(daFormatParagraphs, [&] {
    // The list comes first: the indents of items are for items only.
    if (place && place->List && !HavePlace(doc, *place)) PasteListPlace(doc, *place);
    const TParFormat now = doc.GetCommonParFormat(GetTextToFormat(doc));
    TParFormat request = ParFormatClipboard.FormatFor(now);
    request.Set(ppOutlineLevel, ParFormatClipboard.HeadingLevel);
    UnsetEqualParProps(request, now);
    doc.Do.FormatParagraphs(request);
  });
}
