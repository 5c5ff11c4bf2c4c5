#include "editing/fields/LinkTexts.h"

#include "document/model/FieldCodes.h"
#include "editing/DocEditing.h"

namespace {

bool ShowsAddress(std::u16string_view text, const THyperlink& link) {
  return text == (link.Anchor.empty() ? link.Target : link.Target + u'#' + link.Anchor);
}

}  // namespace

TLinksShowingAddress::TLinksShowingAddress(TDocEditing& doc, const TFragment& range, bool wanted) : doc_(doc) {
  // Half of a field may be lifted during a replacement, which looks after its links itself.
  if (!wanted || doc.StateFlags[sfReplacing] || range.Start.Par >= doc.Pars.Count()) return;
  for (TField* field : doc.CollectFieldsInRange(range)) {
    const TFragment shown{field->Start, field->End};
    if (!field->IsField(ftHyperlink) || shown.Start.Par != shown.End.Par || IsFragmentEmpty(shown)) continue;
    if (ShowsAddress(doc.GetText(shown), ParseHyperlinkField(field->Code))) links_.push_back(field);
  }
}

void TLinksShowingAddress::FollowText() const {
  for (TField* field : links_) {
    if (!doc_.FieldObjects.Contains(field)) continue;
    const std::u16string text = doc_.GetText(doc_.GetFieldRange(*field), stPlain);
    THyperlink link = ParseHyperlinkField(field->Code);
    if (text.empty() || ShowsAddress(text, link)) continue;
    const size_t hash = text.find(u'#');
    link.Target = text.substr(0, hash);
    link.Anchor = hash == text.npos ? u"" : text.substr(hash + 1);
    doc_.EditField(*field, BuildHyperlinkField(link));
  }
}
