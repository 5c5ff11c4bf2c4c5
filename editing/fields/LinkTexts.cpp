/*
 * Keeps the address of a hyperlink in step with the text that shows it. TLinksShowingAddress is
 * made before an edit and notes the links whose text matches their address, with the start that
 * the text leaves out. After the edit, FollowText reads the text again and writes the address into
 * the field code, or has SpreadLink lift the link and lay it over the address found there. Made
 * after the edit, it would find no match any more.
 */
#include "editing/fields/LinkTexts.h"
#include "editing/fields/Hyperlinks.h"

#include <optional>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Words.h"
#include "editing/DocEditing.h"
#include "editing/text/CaretScope.h"
#include "foundation/files/Files.h"

namespace {

// What the address has in front of the text; nothing where the text shows something else.
std::optional<std::u16string_view> FindHiddenStart(std::u16string_view text, const THyperlink& link) {
  std::u16string address = link.Anchor.empty() ? link.Target : link.Target + u'#' + link.Anchor;
  if (address.ends_with(u'/') && !text.ends_with(u'/')) address.pop_back();  // other programs write one
  for (const std::u16string_view start : {u"", u"http://", u"https://", u"mailto:"}) {
    if (address.size() == start.size() + text.size() && address.starts_with(start) && address.ends_with(text))
      return start;
  }
  return {};
}

std::optional<std::u16string_view> FindHiddenStart(TDocEditing& doc, const TField& field) {
  const TFragment shown{field.Start, field.End};
  if (!field.IsField(ftHyperlink) || shown.Start.Par != shown.End.Par || IsFragmentEmpty(shown)) return {};
  return FindHiddenStart(doc.GetText(shown), ParseHyperlinkField(field.Code));
}

void LeadWhereTextSays(TDocEditing& doc, TField& field, std::u16string_view start) {
  const std::u16string text = doc.GetText(doc.GetFieldRange(field), stPlain);
  THyperlink link = ParseHyperlinkField(field.Code);
  const bool noAddress = !start.empty() && text.find(u' ') != text.npos;
  // A space in a text that hid its start means it is no address now, and the code stays. It also
  // stays while text and address still match.
  if (text.empty() || noAddress || FindHiddenStart(text, link)) return;
  const bool mail = text.find(u'@') != text.npos;
  // An "@" that was typed or deleted turns a web address into one for mail, or back.
  if (!start.empty() && LooksLikeWebAddress(text) && mail != (start == u"mailto:"))
    start = mail ? u"mailto:" : u"http://";
  if (AddHttpIfMissing(text) == text) start = {};  // it says itself how it begins
  const size_t hash = text.find(u'#');
  // The text is cut at its first "#": "a.htm#x" gives the target "a.htm", behind its start, and
  // the anchor "x".
  link.Target = std::u16string(start) + text.substr(0, hash);
  link.Anchor = hash == text.npos ? u"" : text.substr(hash + 1);
  doc.EditField(field, BuildHyperlinkField(link));
}

void SpreadLink(TDocEditing& doc, TField& link, const TFragment& address, std::u16string_view start) {
  const TCaretScope kept(doc);
  const TDocPos first = doc.GetFieldRange(link).Start;
  // Read before RemoveHyperlink, which gives the text the underline and colour of its
  // surroundings; put back at the end over the whole address.
  const TCharFormat look = doc.Pars[first.Par]->GetPlainFormat(first.Offset + 1);
  RemoveHyperlink(doc, link);
  // The same field object is laid in again, so pointers to it still hold.
  doc.InsertFieldMarks(link, address, doc.LastMark, doc.LastMark);
  LeadWhereTextSays(doc, link, start);
  doc.FormatFont(address, {{cpUnderline, look[cpUnderline]}, {cpColor, look[cpColor]}});
}

}  // namespace

TLinksShowingAddress::TLinksShowingAddress(TDocEditing& doc, const TFragment& range, bool wanted)
    : doc_(doc), inserts_(wanted && IsFragmentEmpty(range)) {
  if (!wanted || range.Start.Par >= doc.Pars.Count()) return;
  for (TField* field : doc.CollectFieldsInRange(range)) {
    if (const auto start = FindHiddenStart(doc, *field)) links_.push_back({field, *start});
  }
}

void TLinksShowingAddress::FollowText() const {
  for (const auto& [field, start] : links_) {
    if (!doc_.FieldObjects.Contains(field)) continue;
    const TFragment shown = doc_.GetFieldRange(*field), address = MakeFragmentFromSpan(GetUrlAt(doc_, shown.Start));
    // A space now stands between the address and the end of the link, so the link shrinks to the
    // address.
    const bool parted = !IsFragmentEmpty(address) && address.End < shown.End &&
                        doc_.GetText({address.End, shown.End}, stPlain).find(u' ') != std::u16string::npos;
    if (parted)
      SpreadLink(doc_, *field, address, start);
    else
      LeadWhereTextSays(doc_, *field, start);
  }
  if (!inserts_ || !doc_.Pars[doc_.Caret.Par]->Has(pfFields)) return;
  const TFragment address = MakeFragmentFromSpan(GetUrlAt(doc_, doc_.Caret));
  if (TField* link = FindLinkToPart(doc_, address)) SpreadLink(doc_, *link, address);
}

TField* FindLinkToPart(TDocEditing& doc, const TFragment& address) {
  if (IsFragmentEmpty(address)) return nullptr;
  TField* found = nullptr;
  for (TField* field : doc.CollectFieldsInRange(address)) {
    const TFragment shown{field->Start, field->End};
    const bool part = address.Start <= shown.Start && shown.End <= address.End && shown != address;
    const bool around = shown.Start <= address.Start && address.End <= shown.End;
    // A second link in the address ends in null too: once one is found, the next falls to the
    // other branch. Fields that aren't links may lie wholly inside or around.
    if (!found && part && FindHiddenStart(doc, *field))
      found = field;
    else if (shown.Start < address.End && address.Start < shown.End &&
             (field->IsField(ftHyperlink) || (field->Kind == fkField && !part && !around)))
      return nullptr;  // it has a text of its own, or the link would lie across its end
  }
  return found;
}

void SpreadLink(TDocEditing& doc, TField& link, const TFragment& address) {
  SpreadLink(doc, link, address, FindHiddenStart(doc, link).value_or(u"http://"));
}
