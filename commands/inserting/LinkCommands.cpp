// Bookmarks and hyperlinks.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/inserting/FieldCommands.h"
#include "commands/navigation/NavigationCommands.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/fields/LinkHistory.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/settings/GeneralOptions.h"
#include "ui/EditCommandIds.h"

namespace {

// Gathers the commands on bookmarks and hyperlinks in one table, where a test answers whether a
// command is available and a function carries it out. Links are found in two places: as fields in
// the selected text and as the anchor fields of selected floating pictures. Editing, opening and
// removing look at the pictures first, while copying, selecting and deleting take the links in the
// text alone. Functions that use the first link of a list don't check that there is one; they
// count on the test having passed. Dialogs are reached through CommandHost, and changes to the
// text go through doc.Do.
TList<TField*> SelectedLinks(TDoc& doc) { return doc.GetSelectionContext().Hyperlinks; }

// Those of the selected floating pictures, which have the codes of their links.
TList<TField*> SelectedAnchors(TDoc& doc, bool linked) {
  // With linked, pictures whose anchor field has an empty code are left out. Commands that need an
  // existing link ask so; those that may give a picture its first link pass false.
  TList<TField*> anchors;
  for (const TShape* shape : doc.SelectedShapes) {
    if (shape->AnchorField && !(linked && shape->AnchorField->Code.empty())) anchors.Add(shape->AnchorField);
  }
  return anchors;
}

void LinkPictures(TDoc& doc, const std::u16string& code) {
  const TFlagScope selected(doc, {sfKeepShapeSelection});
  const auto work = [&] {
    // Takes pictures without a link too, so all selected ones end up with the same code. An empty
    // code takes the link away, for SelectedAnchors then no longer counts the picture as linked.
    for (TField* anchor : SelectedAnchors(doc, false)) doc.EditField(*anchor, code);
  };
  doc.Do.Run(daEditField, work, ukHyperlink);
}

void EditLinkOfPictures(TDoc& doc) {
  // The first picture fills the dialog, and the answer goes to all of them. The reference is into
  // the field itself, so it outlives the temporary list.
  const std::u16string& code = SelectedAnchors(doc, false)[0]->Code;
  THyperlink link = ParseHyperlinkField(code);
  // No value, as opposed to an empty text: a picture has no text that the dialog could change.
  std::optional<std::u16string> noText;
  if (CommandHost.EditHyperlink(doc, code.empty() ? "Insérer un hyperlien" : "Modifier l'hyperlien", link, noText))
    LinkPictures(doc, BuildHyperlinkField(link));
}

// --- Bookmarks

TDisabledReason CanMark(const TCommandCall& call) {
  // The document is asked only after CanFormatText has agreed.
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  return call.Doc().EditedField ? drEditingHeader : SelectionSpansTwoNotes(call.Doc()) ? drSeveralNotes : Enabled;
}

TDisabledReason HasBookmarks(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  // The index is brought up to date first, since Bookmarks is read right after it.
  call.Doc().UpdateFieldIndex();
  return call.Doc().Bookmarks.IsEmpty() ? drNoBookmark : Enabled;
}

void NewBookmark(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The proposal is made from the first selected range, or from an empty one at the caret. The
  // dialog changes the name in place, and nothing is inserted when it is cancelled.
  std::u16string name = MakeBookmarkName(doc, doc.HasSelection() ? doc.Selection[0] : TFragment{doc.Caret, doc.Caret});
  if (CommandHost.AskBookmarkName(doc, name)) doc.Do.InsertBookmark(name);
}

bool SortsByName(const TCommandCall& call) { return call.Id == cmSortBookmarksByName; }

void SortBookmarks(const TCommandCall& call) {
  // Clears the one bit and sets it again only for sorting by name; the other options keep their
  // values.
  GeneralOptions.Flags =
      (GeneralOptions.Flags & ~uint32_t{gfSortBookmarks}) | (SortsByName(call) ? uint32_t{gfSortBookmarks} : 0);
}

TCheckState IsSorted(const TCommandCall& call) {
  // Compares two truths, so just one of the two commands is on: by name when the bit is set, by
  // place when it is clear.
  return SortsByName(call) == ((GeneralOptions.Flags & gfSortBookmarks) != 0) ? csOn : csOff;
}

// --- Making and changing hyperlinks

TDisabledReason CanLink(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  // Unlike CanMark this doesn't ask for EditedField, so an open header is no obstacle here.
  return IsAtRowEndOnly(call.Doc()) ? drOnlyRowEnds : SelectionSpansTwoNotes(call.Doc()) ? drSeveralNotes : Enabled;
}

TDisabledReason HasLinks(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  return SelectedLinks(call.Doc()).IsEmpty() ? "aucun hyperlien n'est sélectionné" : Enabled;
}

TDisabledReason HasLinksOrPictures(const TCommandCall& call) {
  // HasLinks also answers for a missing document, so the target needs no test of its own on that
  // way.
  return call.Target && !SelectedAnchors(call.Doc(), true).IsEmpty() ? Enabled : HasLinks(call);
}

TDisabledReason HasOneLink(const TCommandCall& call) {
  const TDisabledReason reason = HasLinksOrPictures(call);
  // Only links in the text are counted. Two linked pictures pass, since EditLink gives them one
  // common link; two links in the text don't.
  return reason == Enabled && SelectedLinks(call.Doc()).Count() > 1 ? "la sélection comprend plusieurs hyperliens"
                                                                    : reason;
}

// Nothing for what a line of the dialog can't hold: pictures, breaks, several paragraphs.
std::optional<std::u16string> PlainTextOf(TDoc& doc, const TCompoundFragment& ranges) {
  // The caller passes at least one range, as ranges[0] is read without a check.
  if (ranges.Count() > 1 || ranges[0].Start.Par != ranges[0].End.Par) return {};
  const TFragment& range = ranges[0];
  const std::u16string text = doc.Pars[range.Start.Par]->GetText();
  // Anything below the space rules the text out, except the two no-break characters, which are
  // admitted by name. An empty range passes, since there is nothing in it to fail.
  const auto isPlain = [](char16_t c) { return c >= u' ' || c == scNoBreakSpace || c == scNoBreakHyphen; };
  if (!std::all_of(text.begin() + range.Start.Offset, text.begin() + range.End.Offset, isPlain)) return {};
  return doc.GetText(range, stNoBreakSpace | stHyphens);
}

void EditLink(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!SelectedAnchors(doc, true).IsEmpty()) return EditLinkOfPictures(doc);
  TField& field = *SelectedLinks(doc)[0];
  THyperlink link = ParseHyperlinkField(field.Code);
  // Serves as the measure below instead of field.Code: both sides are then built the same way, and
  // a code with extra parts isn't rewritten merely because the dialog was confirmed.
  const std::u16string before = BuildHyperlinkField(link);  // without what only other programs know
  const std::optional<std::u16string> shown = PlainTextOf(doc, doc.GetFieldRange(field));
  std::optional<std::u16string> text = shown;
  if (!CommandHost.EditHyperlink(doc, "Modifier l'hyperlien", link, text)) return;
  const auto work = [&] {
    // Text and code are each written only if the dialog changed them, both within one Run. When
    // there was no plain text to show, text has no value and must stay so, as it is read here once
    // it differs.
    if (text != shown) doc.ReplaceText(doc.GetFieldRange(field), *text, ifCorrects);
    if (BuildHyperlinkField(link) != before) doc.EditField(field, BuildHyperlinkField(link));
  };
  doc.Do.Run(daEditField, work, ukHyperlink);
}

void InsertLink(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!SelectedAnchors(doc, false).IsEmpty()) return EditLinkOfPictures(doc);
  // Links count as old only with a selection; a caret inside a link is dealt with two lines below.
  const TList<TField*> old = doc.HasSelection() ? SelectedLinks(doc) : TList<TField*>();
  // The selection must cover the one link exactly. If it reaches further, a new link is made over
  // the whole of it.
  const bool isLink = old.Count() == 1 && doc.Selection == TCompoundFragment(doc.GetFieldRange(*old[0]));
  if (isLink || (!doc.HasSelection() && doc.FindFieldAtCaret(ftHyperlink))) return EditLink(call);
  // When the selection holds links already, the dialog starts with the first one's target instead
  // of blank.
  THyperlink link = old.IsEmpty() ? THyperlink() : ParseHyperlinkField(old[0]->Code);
  // Three cases: the selected plain text, no value if the selection holds more than that, and an
  // empty text without a selection, so that one can be typed.
  const std::optional<std::u16string> shown = doc.HasSelection() ? PlainTextOf(doc, doc.Selection) : std::u16string();
  std::optional<std::u16string> text = shown;
  if (!CommandHost.EditHyperlink(doc, "Insérer un hyperlien", link, text)) return;
  // An unchanged text is passed as empty. With "Paris" selected, confirming "Paris" passes
  // nothing, while "Lyon" is passed as the new text.
  doc.Do.InsertHyperlink(BuildHyperlinkField(link), text == shown ? u"" : *text);
}

std::u16string AddressOf(const TField& field) {
  const THyperlink link = ParseHyperlinkField(field.Code);
  // Target "page" and anchor "top" give "page#top"; an anchor without a target gives "#top".
  return link.Anchor.empty() ? link.Target : link.Target + u"#" + link.Anchor;
}

TDisabledReason HidesAddresses(const TCommandCall& call) {
  const TDisabledReason reason = HasLinks(call);
  if (reason != Enabled) return reason;
  for (const TField* field : SelectedLinks(call.Doc())) {
    // One link that shows something else is enough; the command is refused only when each shows
    // its address.
    if (call.Doc().GetRangeText(call.Doc().GetFieldRange(*field)) != AddressOf(*field)) return Enabled;
  }
  return "les hyperliens sélectionnés affichent déjà tous l'URL qui leur est associée";
}

// --- The selected ones

void Open(const TCommandCall& call) {
  const TList<TField*> pictures = SelectedAnchors(call.Doc(), true);
  const TList<TField*> links = pictures.IsEmpty() ? SelectedLinks(call.Doc()) : pictures;
  const char* const warning =
      "Ouvrir plusieurs hyperliens d'un seul coup pourrait prendre du temps et ralentir votre ordinateur.\r\r"
      "Voulez-vous continuer ?";
  // Asked once, before the first is opened; any answer but yes opens none.
  if (links.Count() > 1 &&
      Host().ShowOptionalMessageBox(omOpenSeveralLinks, warning, bkConfirmation, bbYes | bbNo) != mrYes)
    return;
  for (const TField* link : links) {
    // A link that has only an anchor is followed without the sound.
    if (!ParseHyperlinkField(link->Code).Target.empty()) PlayEventSound(esLink);
    call.Doc().Links.Follow(*link);
  }
}

// Where only text can be pasted, as in a browser's address bar, their addresses come.
void Copy(const TCommandCall& call) {
  const TList<TField*> links = SelectedLinks(call.Doc());
  std::u16string addresses;
  // The break goes between addresses and not behind the last: two links give "A\r\nB".
  for (const TField* link : links) addresses += (addresses.empty() ? u"" : u"\r\n") + AddressOf(*link);
  CopyFieldList(call.Doc(), links, addresses);
}

TDisabledReason HasHistory(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  // Both directions share this test, and the command's number chooses which end of the history is
  // asked.
  return (call.Id == cmLinkBack ? call.Doc().Links.CanGoBack() : call.Doc().Links.CanGoForward())
             ? Enabled
             : "l'historique de navigation des hyperliens ne comprend plus aucune cible où vous ne vous soyez déjà "
               "rendu(e)";
}

}  // namespace

void AddLinkCommands() {
  using Host = TCommandHost;
  static const TCommand commands[] = {
      {{cmNewBookmark, cmNewBookmarkOnBoard}, With<&Host::AskBookmarkName, CanMark>, NewBookmark},
      {{cmSortBookmarksByName, cmSortBookmarksByPlace}, HasBookmarks, SortBookmarks, IsSorted},
      {{cmShowBookmarks},
       With<&Host::ShowBookmarks, HasBookmarks>,
       [](const TCommandCall& call) { CommandHost.ShowBookmarks(call.Doc()); }},
      {{cmInsertLink}, With<&Host::EditHyperlink, CanLink>, InsertLink},
      {{cmEditLink}, With<&Host::EditHyperlink, HasOneLink>, EditLink},
      {{cmOpenLink}, HasLinksOrPictures, Open},
      {{cmLinkBack}, HasHistory, [](const TCommandCall& call) { call.Doc().Links.GoBack(); }},
      {{cmLinkForward}, HasHistory, [](const TCommandCall& call) { call.Doc().Links.GoForward(); }},
      {{cmCloseLinkHistory}, NeedsDocument, [](const TCommandCall& call) { call.Doc().Links.Clear(); }},
      {{cmSelectLink},
       HasLinks,
       [](const TCommandCall& call) { SelectFieldList(call.Doc(), SelectedLinks(call.Doc())); }},
      {{cmCopyLink}, HasLinks, Copy},
      {{cmLinkToText},
       HasLinksOrPictures,
       [](const TCommandCall& call) {
         // Linked pictures take precedence; links in the text are removed only if no such picture
         // is selected.
         const bool ofPictures = !SelectedAnchors(call.Doc(), true).IsEmpty();
         ofPictures ? LinkPictures(call.Doc(), u"") : call.Doc().Do.RemoveHyperlinks();
       }},
      {{cmLinkToAddress}, HidesAddresses, [](const TCommandCall& call) { call.Doc().Do.RefreshHyperlinkTexts(); }},
      {{cmDeleteLink},
       HasLinks,
       [](const TCommandCall& call) { DeleteFieldList(call.Doc(), SelectedLinks(call.Doc())); }},
  };
  AddCommands(commands);
}
