/*
 * Puts links into a text as hyperlink fields, parts or removes them, and opens or jumps to what
 * they lead to. InsertHyperlink clears the old links of the selection, cuts each range where other
 * fields cross its ends and lays a field of its own around each part. The functions that change
 * text count on a running action; the two TDocActions members at the end start one. TLinkHistory
 * keeps the handles of followed fields in followed_, and index_ is the entry from which GoBack
 * searches backwards and GoForward, one further, onwards.
 */
#include "editing/fields/Hyperlinks.h"

#include <algorithm>
#include <set>
#include <vector>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/Refusals.h"
#include "editing/fields/Bookmarks.h"
#include "editing/fields/LinkHistory.h"
#include "editing/text/CaretScope.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/files/LinkedFile.h"
#include "foundation/settings/EditOptions.h"
#include "platform/Files.h"

namespace {

std::u16string AddressOf(const THyperlink& link) {
  return link.Anchor.empty() ? link.Target : link.Target + u"#" + link.Anchor;
}

// A file is named from the folder of the document.
void OpenTarget(const THyperlink& link, const std::u16string& document) {
  const bool fileAddress = link.Target.starts_with(u"file:");
  const std::u16string beside = FindLinkedFile(link.Target, document);
  // The file is looked for before the target is judged as a web address, so a name that could be
  // either opens the file if it exists.
  if (!fileAddress && !HasKnownScheme(link.Target) && GetFileInfo(beside).Exists) {
    OpenHyperlink(beside);
    if (!link.Anchor.empty()) Host().GoToBookmark(beside, link.Anchor);
    return;
  }
  if (!fileAddress && LooksLikeWebAddress(link.Target)) return OpenHyperlink(AddressOf(link));
  // A file address is converted, a target with another known scheme stays as it is, and the rest
  // becomes the path found beside the document.
  std::u16string file = fileAddress ? UrlToFile(link.Target) : HasKnownScheme(link.Target) ? link.Target : beside;
  if (file.empty()) return OpenHyperlink(link.Target);
  // The first character can be read because an empty name has returned above. A moved file is
  // looked for only when the path is absolute and the document has a folder to start from.
  if (file[0] == u'/' && document.find(u'/') != document.npos)
    file = FindMovedFile(file, ExtractFilePath(document), GetDriveInfo(document).Root);
  OpenHyperlink(file);
  // The anchor goes to the host by itself, since only the file was opened; a web address carries
  // it behind its "#".
  if (!link.Anchor.empty()) Host().GoToBookmark(file, link.Anchor);
}

}  // namespace

// Each field that crosses just one end of the range gives an edge. With a range from 5 to 20 and a
// field from 10 to 25 in one paragraph, the edge is 10 and the parts are 5 to 10 and 10 to 20.
// Fields wholly inside or around the range cut nothing.
std::vector<TFragment> PartAtFields(TDocEditing& doc, const TFragment& range) {
  std::set<TDocPos> edges;
  for (const TField* field : doc.CollectFieldsInRange(range)) {
    const auto [start, end] = doc.GetFieldRange(*field);
    if (field->Kind != fkField || start == end) continue;
    if (start < range.Start && range.Start < end && end < range.End) edges.insert(end);
    if (range.Start < start && start < range.End && range.End < end) edges.insert(start);
  }
  // The end of the range closes the last part, so there is an edge even when no field crosses.
  edges.insert(range.End);
  std::vector<TFragment> parts;
  TDocPos from = range.Start;
  for (const TDocPos& edge : edges) {
    // In a paragraph of length 8 with its mark, an edge at 8 ends the part at 7, and the next one
    // begins in the next paragraph.
    const bool endsLine = edge < range.End && edge == doc.GetParEndPos(edge.Par);  // whose mark is no part of a link
    const TDocPos end{edge.Par, edge.Offset - endsLine};
    // Empty parts are dropped, but not the first: an empty range gives one empty part, and so
    // InsertHyperlink can put a link at a caret.
    if (from < end || parts.empty()) parts.push_back({from, end});
    from = endsLine ? TDocPos{edge.Par + 1, 0} : edge;
  }
  return parts;
}

namespace {

// The link ends behind them, and in front of those that begin there. No mark stands between a note and its reference.
int CountEndingFields(const TDocEditing& doc, const TDocPos& pos) {
  // The count says how many end marks at this position the new end mark has to stand behind, so
  // that the link encloses the fields that end there. The walk begins right behind the character
  // in front and stops at the first unit that is no end mark.
  TPar& par = *doc.Pars[pos.Par];
  par.Normalize();
  int count = 0;
  for (int32_t unit = pos.Offset == 0 ? 0 : par.CharEndUnit(pos.Offset - 1);
       unit < par.Content.UnitCount() && par.Content.ItemAt(unit).Kind == tkFieldEnd; unit += TContent::TagUnits)
    count += TField::FromHandle(par.Content.ItemAt(unit).Value)->Kind != fkNoteRef;
  return count;
}

// The mark of the last paragraph is no part of a link: a section or a table of contents may end with it, and the link
// would be cut there in files. An index in columns begins with a break: a link does so behind it.
TFragment WithoutBreaksAtEnds(const TDocEditing& doc, TFragment range) {
  // Paragraphs are passed one by one while the range begins at the mark of a section break, but
  // never beyond the paragraph in which the range ends.
  while (TDocPos{range.Start.Par + 1, 0} < range.End && doc.Pars[range.Start.Par]->GetSectionBreak() &&
         range.Start.Offset >= doc.GetParLength(range.Start.Par) - 1)
    range.Start = {range.Start.Par + 1, 0};
  // An end at offset 0 takes in the mark of the paragraph before: {4, 0} makes paragraph 3 the
  // last one.
  const int last = range.End.Offset == 0 ? range.End.Par - 1 : range.End.Par;
  if (last < range.Start.Par || range.End < doc.GetParEndPos(last)) return range;
  const TDocPos mark{last, doc.GetParLength(last) - 1};
  // A range that holds nothing but the mark stays as it is; IsMarkAlone finds it afterwards.
  return {range.Start, range.Start < mark ? std::min(range.End, mark) : range.End};
}

// An empty range doesn't count, or a link at the caret would be skipped. The end may be written
// behind the mark or as the start of the next paragraph.
bool IsMarkAlone(const TDocEditing& doc, const TFragment& range) {
  const int par = range.Start.Par;
  return range.Start < range.End && range.End <= TDocPos{par + 1, 0} && range.Start.Offset == doc.GetParLength(par) - 1;
}

}  // namespace

void InsertHyperlink(TDocEditing& doc, std::u16string_view code, std::u16string_view text) {
  const TList<TField*> old = doc.GetSelectionContext().Hyperlinks;
  // The old links go first, so that the new ones don't come to lie within them.
  for (TField* link : old) doc.DeleteField(*link);
  TCompoundFragment ranges = doc.HasSelection() ? doc.Selection : TCompoundFragment(TFragment{doc.Caret, doc.Caret});
  doc.ExtendOverFollowingCollapsed(ranges);
  doc.Selection.Reset();
  // From the last range to the first: an edit moves what stands behind it, and the ranges still to
  // come lie before it.
  for (int i = ranges.Count() - 1; i >= 0; i--) {
    TFragment range = ranges[i];
    if (doc.IsRowEnd(range.Start.Par)) continue;
    // Where the range crosses table rows or holds the end mark of a note, its text stays and just
    // the link is laid around it.
    if (!text.empty() && !CrossesTableRows(doc, range) && !RangeHasNoteEndMark(doc, range)) {
      if (IsFragmentEmpty(range))
        doc.InsertText(text, range.Start, ifCorrects);
      else
        doc.ReplaceText(range, text, ifCorrects);
      // The caret tells where the new text ends; the maximum keeps the range from turning round.
      range.End = std::max(range.Start, doc.Caret);
    }
    range = WithoutBreaksAtEnds(doc, range);
    // The parts run forwards and the range is used again below, which counts on field marks taking
    // no offset of their own.
    for (const TFragment& each : PartAtFields(doc, range)) {
      const TFragment part = WithoutBreaksAtEnds(doc, each);
      if (IsMarkAlone(doc, part)) continue;  // nobody could follow that link
      const int end = IsFragmentEmpty(part) ? doc.LastMark : CountEndingFields(doc, part.End);
      doc.InsertFieldMarks(*doc.NewField(fkField, ftHyperlink, code), part, doc.LastMark, end);
    }
    if (!IsFragmentEmpty(range)) doc.FormatFont(TCompoundFragment(range), EditOptions.HLinkFormat);
  }
  LeaveCaretAt(doc, doc.Caret);
}

// The heads come in ascending order, so just the last part is ever cut. A link from {2, 4} to {6,
// 3} with heads 2, 4 and 6 gives parts that begin at {2, 4}, {4, 0} and {6, 0}; head 2 cuts
// nothing, as the link begins there.
void PartLink(TDocEditing& doc, TField& link, const std::set<int>& heads) {
  const TFragment range = doc.GetFieldRange(link);
  std::vector<TFragment> parts{range};
  for (const int head : heads) {
    if (head <= parts.back().Start.Par || TDocPos{head, 0} >= range.End) continue;
    // The part ends in front of the mark of the paragraph before the head.
    parts.back().End = {head - 1, doc.GetParLength(head - 1) - 1};
    parts.push_back({{head, 0}, range.End});
  }
  if (parts.size() == 1) return;
  const std::u16string code = link.Code;
  doc.DeleteField(link);
  for (size_t i = parts.size(); i-- > 0;) {
    // A part is empty when the link began right at a paragraph mark; it gets no field.
    if (parts[i].Start < parts[i].End) doc.InsertFieldMarks(*doc.NewField(fkField, ftHyperlink, code), parts[i]);
  }
}

// The text stays, and looks like what stands beside it; another link doesn't count.
void RemoveHyperlink(TDocEditing& doc, TField& link) {
  const TFragment range = doc.GetFieldRange(link);
  doc.DeleteField(link);
  // The field is deleted by now, so what this finds belongs to other links.
  const auto isLink = [&](int par, int32_t offset) {
    return doc.FindFieldOfType({par, offset}, ftHyperlink) != nullptr;
  };
  // If the link stood at 10 to 15 and another at 6 to 10, this goes back to 6, and the character
  // in front of 6 gives the look.
  int32_t before = range.Start.Offset, behind = range.End.Offset;
  while (before > 0 && isLink(range.Start.Par, before - 1)) before--;
  const int32_t mark = doc.GetParLength(range.End.Par) - 1;
  while (behind < mark && isLink(range.End.Par, behind)) behind++;
  TCharFormat around = DefaultCharFormat();
  // First choice is the plain text before, then that behind, then the paragraph style, and last
  // the default format. GetPlainFormat takes the offset behind a character, hence the `+ 1` for
  // the one at `behind`.
  if (before > 0) {
    around = doc.Pars[range.Start.Par]->GetPlainFormat(before);
  } else if (behind < mark) {
    around = doc.Pars[range.End.Par]->GetPlainFormat(behind + 1);
  } else if (const TStyle* style = doc.Pars[range.Start.Par]->GetStyle()) {
    style->ResolveFormat(&around, nullptr);
  }
  if (!IsFragmentEmpty(range)) {
    // Bold, size and whatever else the text had stay; the look of a link is taken to be underline
    // and colour alone.
    doc.FormatFont(TCompoundFragment(range), {{cpUnderline, around[cpUnderline]}, {cpColor, around[cpColor]}});
  }
  LeaveCaretAt(doc, doc.Caret);
}

namespace {

void RemoveHyperlinks(TDocEditing& doc) {
  const TList<TField*> links = doc.GetSelectionContext().Hyperlinks;
  for (TField* link : links) RemoveHyperlink(doc, *link);
  doc.GetPostActions().Selection = doc.Selection;
}

void RefreshHyperlinkTexts(TDocEditing& doc) {
  const TList<TField*> links = doc.GetSelectionContext().Hyperlinks;
  doc.Selection.Reset();
  for (int i = links.Count() - 1; i >= 0; i--) {
    // Replacing the text of one link can remove another that lay within it, so each is looked up
    // again before use.
    if (!doc.FieldObjects.Contains(links[i])) continue;
    const TFragment range = doc.GetFieldRange(*links[i]);
    const std::u16string address = AddressOf(ParseHyperlinkField(links[i]->Code));
    if (RangeHasNoteEndMark(doc, range)) {
      Host().ShowMessageBox(NoteEndSelected, bkInformation, bbOk);
    } else if (!address.empty() && !CrossesTableRows(doc, range) && doc.GetRangeText(range) != address) {
      const TFlagScope keep(doc, {sfKeepLanguage});
      doc.ReplaceText(range, address, ifCorrects);
    }
  }
}

}  // namespace

void CheckBrokenHyperlinks(TDocEditing& doc) {
  const auto collect = [&] {
    doc.UpdateFieldIndex();
    std::vector<TFragment> ranges;
    for (const TField* field : doc.Fields) {
      // Links in headers and footers are left out, since the selection made below is one of the
      // body.
      if (!field->IsField(ftHyperlink) || doc.GetStory(field->Start.Par) == stHeadersFooters) continue;
      const THyperlink link = ParseHyperlinkField(field->Code);
      // A link with a target leads out of this document, so its anchor can't be checked here.
      if (link.Target.empty() && !link.Anchor.empty() && !doc.FindBookmark(link.Anchor)) {
        ranges.push_back({field->Start, field->End});
      }
    }
    return ranges;
  };
  const std::vector<TFragment> broken = collect();
  if (broken.empty()) return;
  const int answer = Host().ShowOptionalMessageBox(
      omBrokenHyperlinks,
      "Un ou plusieurs hyperliens de ce document font référence à des signets qui n'existent plus. Voulez-vous que "
      "Veltrano sélectionne ces hyperliens ?\r\rUne fois sélectionnés, vous pouvez les désactiver ou les supprimer "
      "tous "
      "d'un coup.\r\rSi vous décidez de traiter ces hyperliens un par un, n'oubliez pas dans un premier temps de "
      "mettre "
      "en forme la présente sélection multiple de façon à garder trace de ces hyperliens.",
      bkConfirmation, bbYes | bbNo);
  if (answer != mrYes) return;
  doc.LeaveHeaderFooter();
  // This has to come before the gathering: it clears the selection.
  doc.SetCaretAt(broken[0].Start.Par, broken[0].Start.Offset, INT32_MAX, cfClearSelection);
  for (const TFragment& range : broken) doc.Selection.Gather(range);
  doc.Selection.Normalize();
  doc.SelectionChanged();
  doc.ScrollCaretIntoView(spMiddle);
  doc.Repaint();
  Host().RequestUIUpdate();
}

// --- Following

bool TLinkHistory::Follow(const TField& link) {
  // Opening an outside target adds nothing to the history here. A bookmark jump is handed the link
  // itself, and the jump to a note adds it below.
  if (link.IsField(ftHyperlink) || link.Kind == fkShapeAnchor) {
    const THyperlink parts = ParseHyperlinkField(link.Code);
    if (parts.Target.empty()) return GoToBookmark(doc_, parts.Anchor, false, &link);
    OpenTarget(parts, doc_.FileName);
    return true;
  }
  if (!link.HasHyperlinkSwitch()) return false;
  const TField* reference = link.IsField(ftNoteRef) ? link.GetReferencedNote(doc_) : nullptr;
  // A note reference whose note isn't found is followed like any other reference, by its bookmark.
  if (!reference || !reference->Related)
    return GoToBookmark(doc_, ParseBookmarkRefField(link.Code).Bookmark, false, &link);
  doc_.LeaveHeaderFooter();
  if (doc_.Window) doc_.Window->SyncSplitPane();
  const TDocPos start = doc_.GetFieldRange(*reference->Related).Start;
  doc_.SetCaretAt(start.Par, start.Offset, INT32_MAX, cfClearSelection);
  doc_.ScrollCaretIntoView(spMiddle);
  Add(link);
  return true;
}

void TLinkHistory::Add(const TField& link) {
  // GoForward sets the flag while it follows a link again; an entry added then would cut off those
  // still ahead.
  if (doc_.StateFlags[sfFollowingLink]) return;
  if (index_ >= 0 && followed_[static_cast<size_t>(index_)] == link.Handle()) return;
  // What lay ahead is dropped. With four entries and index_ at 1, index_ becomes 2, entries 0 and
  // 1 stay, and the new one is the third and last.
  followed_.resize(static_cast<size_t>(++index_));
  followed_.push_back(link.Handle());
  Host().RequestUIUpdate();
}

// The step is 1 or -1, and a start outside the list gives -1. Entries whose field is gone are
// passed over but stay in the list.
int TLinkHistory::Find(int from, int step) const {
  for (int i = from; i >= 0 && i < static_cast<int>(followed_.size()); i += step) {
    const TField* link = TField::FromHandle(followed_[static_cast<size_t>(i)]);
    if (link && doc_.FieldObjects.Contains(link)) return i;
  }
  return -1;
}

void TLinkHistory::GoBack() {
  const int index = Find(index_, -1);
  if (index < 0) return;
  doc_.LeaveHeaderFooter();
  const TDocPos start = doc_.GetFieldRange(*TField::FromHandle(followed_[static_cast<size_t>(index)])).Start;
  // For a link in a header or footer the caret stays where it is, yet the history still steps
  // back.
  if (doc_.GetStory(start.Par) != stHeadersFooters)
    doc_.SetCaretAt(start.Par, start.Offset, INT32_MAX, cfClearSelection);
  // One before the link just shown, so that GoForward starts with that very link. After A and B,
  // GoBack shows B and sets index_ to 0; GoForward then follows B and sets it to 1.
  index_ = index - 1;
  Host().RequestUIUpdate();
}

void TLinkHistory::GoForward() {
  const int index = Find(index_ + 1, 1);
  if (index < 0) return;
  const TFlagScope replaying(doc_, {sfFollowingLink});
  Follow(*TField::FromHandle(followed_[static_cast<size_t>(index)]));
  index_ = index;
  Host().RequestUIUpdate();
}

void TLinkHistory::Clear() {
  followed_.clear();
  // Add reads followed_ at index_ when that isn't negative, so both have to be reset together.
  index_ = -1;
}

// --- The actions

void TDocActions::RemoveHyperlinks() {
  // The `::` picks the function above; without it the name would mean this member.
  Run(daRemoveHyperlinks, [&] { ::RemoveHyperlinks(doc_); });
}

void TDocActions::RefreshHyperlinkTexts() {
  Run(daRefreshHyperlinkTexts, [&] { ::RefreshHyperlinkTexts(doc_); });
}
