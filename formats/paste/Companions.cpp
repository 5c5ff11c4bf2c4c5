#include "formats/paste/Companions.h"

#include <algorithm>

#include "document/model/FieldTypes.h"
#include "document/view/SelectionQueries.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/fields/TypingInFields.h"
#include "editing/text/CaretScope.h"

namespace {

// Words of a link that come into it again are a part of it, and no link of their own. One that shows its address leads
// elsewhere as long as a piece of that is missing.
void JoinLinkAround(TDocFiles& doc, const TFragment& place, TDoc& content) {
  const std::optional<int32_t> letter =  // of a link that has just lost its first or last words
      IsFragmentEmpty(place) && content.Pars.Count() == 1 ? TFieldsToTypeIn(doc, u"", false).LetterOfLink
                                                          : std::nullopt;
  const TField* around = doc.FindFieldOfType(letter ? TDocPos{place.Start.Par, *letter - 1} : place.Start, ftHyperlink);
  if (!around) return;
  const TFragment range = doc.GetFieldRange(*around);
  const bool rests = letter || range.Start < place.Start || (!IsFragmentEmpty(place) && place.End < range.End);
  if (!rests) return;
  const bool showsAddress = around->Code.find(doc.GetText(range)) != std::u16string::npos;
  for (TField* link : content.CollectFields(content.GetDocumentRange(), fkField, ftHyperlink)) {
    if (showsAddress || link->Code == around->Code) content.DeleteField(*link);
  }
}

}  // namespace

TCompanions::TCompanions(TDocFiles& doc, TDoc& content, bool isPicture) : doc_(doc) {
  const TDocPos start = doc.GetSelStartPos();
  JoinLinkAround(doc, doc.HasSelection() ? doc.Selection[0] : TFragment{start, start}, content);
  hasLinks_ = content.CollectFields(content.GetDocumentRange(), fkField, ftHyperlink).Count() > 0;
  content.UpdateFieldIndex();
  for (TField* pasted : content.Bookmarks) {
    if (TField* own = doc.FindBookmark(pasted->Code))
      namesakes_.push_back({own, pasted, !IsFragmentEmpty(doc.GetFieldRange(*own))});
  }
  CollectPictures(content, isPicture);
  // Arrows on screenshots, as they lie there on pages like those where they come to.
  if (!content.HoldsLastSection && content.Sections.size() == 1)
    content.Sections[0]->PageSetup = doc.GetPageSetupSection(start.Par)->PageSetup;
  onOthers_.emplace(content);
}

// A piece of text doesn't say on which pages it stood. Of its pictures, those had room there that would be cut here.
void TCompanions::CollectPictures(TDoc& content, bool isPicture) {
  const int place = GetFirstSelectedPar(doc_);
  const bool knowsPages = content.HoldsLastSection || content.Sections.size() > 1, intoCell = doc_.IsInTable(place);
  const TPageSetup& paper = doc_.GetPageSetupSection(place)->PageSetup;
  const int32_t widest = doc_.GetSection(place)->Format.ColumnCount > 1 ? 0 : paper.Width - paper.Left;
  for (const auto& [picture, columns] : GetPictureColumns(content, 0, content.Pars.Count() - 1)) {
    const int par = picture->AnchorPar->GetIndex();
    const bool inCell = content.IsInTable(par);
    const SIZE size = picture->GetSize(), room = GetPictureRoom(content, par);
    const bool hadRoom = (size.cx <= room.cx && size.cy <= room.cy) || (!knowsPages && size.cx > widest);
    if (isPicture || intoCell || inCell || hadRoom) fitting_.push_back(picture);
    if (!isPicture && !intoCell && (!inCell || knowsPages)) fromColumns_.emplace_back(picture, columns);
  }
}

void TCompanions::Settle(const TDocPos& start) {
  const TCaretScope stays(doc_);
  const TDocPos end = doc_.Caret;
  PartNamesakes();
  if (hasLinks_) JoinLinks({start, end});
  // Those of headers may have stayed behind.
  std::erase_if(fromColumns_, [&](const auto& picture) { return picture.first->Doc != &doc_; });
  std::erase_if(fitting_, [&](const TShape* picture) { return picture->Doc != &doc_; });
  FitPictures(doc_, fromColumns_);
  ShrinkPictures(doc_, fitting_);
  onOthers_->GoAlongIn(doc_);
}

// Bookmarks that have outlived their text hold what came in its place.
void TCompanions::PartNamesakes() {
  for (const auto& [own, pasted, heldText] : namesakes_) {
    if (!doc_.FieldObjects.Contains(own)) continue;
    doc_.DeleteField(heldText && IsFragmentEmpty(doc_.GetFieldRange(*own)) ? *own : *pasted);
  }
}

// What came from a link and stands beside the rest of it again belongs to it.
void TCompanions::JoinLinks(const TFragment& range) {
  const auto& [start, end] = range;
  const TFragment touched{{start.Par, std::max(0, start.Offset - 1)}, {end.Par, end.Offset + 1}};
  TField* last = nullptr;
  for (TField* link : doc_.CollectFields(touched, fkField, ftHyperlink)) {
    if (last && last->Code == link->Code) {
      const TFragment before = doc_.GetFieldRange(*last), next = doc_.GetFieldRange(*link);
      if (before.End.Par == next.Start.Par && before.End <= next.Start &&
          PartAtFields(doc_, {before.Start, next.End}).size() == 1 &&
          doc_.GetText({before.End, next.Start}).find_first_not_of(u' ') == std::u16string::npos) {
        doc_.DeleteField(*link);
        doc_.DeleteField(*last);
        doc_.InsertFieldMarks(*last, {before.Start, next.End});
        continue;
      }
    }
    last = link;
  }
}
