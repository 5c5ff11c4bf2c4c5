// The page of the bookmarks, and the commands for those that are chosen on it.
#include "commands/CommandTable.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/fields/Bookmarks.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/pages/MarksPage.h"
#include "ui/dialogs/inserting/BookmarkDialogs.h"

namespace {

// A list of bookmarks that can be chosen by typing the start of a name. The letters gather in
// typed_, which FindTyped searches with and DrawItem highlights; MarksChanged drops them when the
// list loses the focus or its choice changes.
class TBookmarksPage : public TMarksPage {
 public:
  explicit TBookmarksPage(TComponent* owner) : TMarksPage(owner, gfSortBookmarks, cmGoToBookmark, cmDeleteBookmark) {
    List->EmptyText = "<Aucun signet dans ce document>";
    List->OnDrawItem = [this](int index, const RECT& rect) { DrawItem(index, rect); };
    List->OnKeyPress = [this](TControl*, char16_t& key) { TypeAhead(key); };
    List->OnExit = [this](TComponent*) { MarksChanged(); };
    // The handler already in place is captured before it is replaced, and runs first; without it,
    // what the base class does on a change would be lost.
    List->OnChange = [this, chosen = List->OnChange](TDoc& doc) {
      chosen(doc);
      MarksChanged();
    };
  }

  void Refresh(TDoc& doc) override {
    TMarksPage::Refresh(doc);
    // LastBookmark is taken and emptied, so it is chosen by one refresh only and later ones leave
    // the user's choice alone.
    const std::u16string visited = std::exchange(doc.LastBookmark, {});
    for (int i = 0; i < List->GetCount() && !visited.empty(); i++) {
      if (NameOf(i) == visited) Choose(doc, i);
    }
  }

 private:
  const TList<TField*>& CollectMarks(TDoc& doc) override {
    // The index has to be brought up to date first, as the list returned is the document's own and
    // not a copy.
    doc.UpdateFieldIndex();
    return doc.Bookmarks;
  }
  std::u16string GetName(const TField& mark) override { return mark.Code; }
  bool ComesBefore(const std::u16string& a, const std::u16string& b) override { return CompareTextW(a, b) < 0; }
  void MarksChanged() override {
    // Repaints only if letters were pending, because only then is there a highlight to remove.
    if (!std::exchange(typed_, {}).empty()) List->Invalidate();
  }

  bool BeginsAsTyped(int index) const {
    // A name shorter than what was typed is compared whole and so doesn't match. An empty typed_
    // matches each valid row, which callers must allow for; an index of -1 matches nothing.
    return index >= 0 && !CompareTextW(std::u16string_view(NameOf(index)).substr(0, typed_.size()), typed_);
  }
  int FindTyped() const {
    // The current row has precedence, so the choice stays put while further letters still fit it.
    // Otherwise the first match from the top is taken.
    if (BeginsAsTyped(List->GetItemIndex())) return List->GetItemIndex();
    for (int i = 0; i < List->GetCount(); i++) {
      if (BeginsAsTyped(i)) return i;
    }
    return -1;
  }

  void TypeAhead(char16_t key) {
    const TDoc* doc = CommandHost.ActiveDocument();
    // Spaces and control characters, such as Backspace and Enter, are never added to typed_.
    if (key <= u' ' || !doc) return;
    typed_ += key;
    // When the longer text fits no name, the last key starts a new one. With "alpha" and "beta",
    // typing a chooses "alpha"; b then makes "ab", which fits neither, so "b" alone chooses
    // "beta". If that fails too, the choice stays as it was.
    if (FindTyped() < 0) typed_ = key;
    List->Invalidate();
    const int index = FindTyped();
    if (index < 0) return;
    Choose(*doc, index);
    Host().RequestUIUpdate();
  }

  void DrawItem(int index, const RECT& rect) {
    TCanvas& canvas = List->Canvas;
    // The test for empty is needed because BeginsAsTyped accepts each row when nothing is typed.
    // The highlight is painted before the label so that the letters stand on top of it.
    if (!typed_.empty() && BeginsAsTyped(index)) {
      const int width = canvas.TextWidthW(std::u16string_view(NameOf(index)).substr(0, typed_.size()));
      const COLORREF mark = MixColors(Look().Field, Look().Accent, 120);
      const RECT letters{rect.left - Look().Line, rect.top + LookPixels(3), rect.left + width,
                         rect.bottom - LookPixels(3)};
      FillRoundRect(canvas.GetHandle(), letters, LookPixels(2), mark, mark);
    }
    List->DrawLabel(rect, NameOf(index));
  }

  std::u16string typed_;  // since the last other way of choosing
};

// Dereferences without a test, so the page must be shown. The commands below rely on NeedsChosen
// having checked that.
TBookmarksPage& Page() { return *ShownPage<TBookmarksPage>(pnBookmarks); }

TDisabledReason NeedsChosen(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  call.Doc().UpdateFieldIndex();
  if (call.Doc().Bookmarks.IsEmpty()) return drNoBookmark;
  if (!ShownPage(pnBookmarks)) return drNoBookmarkChosen;
  // The page is refreshed before its selection is counted, so that the count belongs to the
  // document as it is now.
  Page().Refresh(call.Doc());
  const size_t count = Page().List->GetSelection().size();
  // Deleting accepts several bookmarks; the other commands work on one and are refused with a
  // reason when more are chosen.
  return count == 0 ? drNoBookmarkChosen
         : count > 1 && call.Id != cmDeleteBookmark
             ? "plusieurs signets sont sélectionnés sur le volet \"Signets\" du pupitre de commande"
             : Enabled;
}

TDisabledReason CanLink(const TCommandCall& call) {
  // The reasons are tried in order: first the bookmark, then the text, and last the selection that
  // is to become the link.
  TDisabledReason reason = NeedsChosen(call);
  if (reason == Enabled) reason = NeedsText(call);
  return reason == Enabled && !call.Doc().HasSelection() ? drNoSelection : reason;
}

void GoToBookmark(const TCommandCall& call) {
  GoToBookmark(call.Doc(), std::u16string(Page().GetCurrent().Code), false);
  FocusDocument();
}

void RedirectHyperlinks(TDoc& doc, const std::u16string& from, const std::u16string& to) {
  doc.UpdateFieldIndex();
  std::vector<std::pair<TField*, THyperlink>> links;
  for (TField* field : doc.Fields) {
    if (!field->IsField(ftHyperlink)) continue;
    const THyperlink link = ParseHyperlinkField(field->Code);
    // Only links without a target, which lead to a place in this document, can refer to the
    // bookmark. The tooltip is carried over and the anchor alone changes.
    if (link.Target.empty() && !CompareTextW(link.Anchor, from))
      links.emplace_back(field, THyperlink{{}, to, link.Tooltip});
  }
  constexpr const char* question =
      "Le signet que vous venez de renommer était la cible d'un ou de plusieurs hyperliens présents dans ce document. "
      "Par conséquent, ces hyperliens sont désormais inopérants.\r\rVoulez-vous que Veltrano mette à jour ces "
      "hyperliens de façon à ce qu'ils restent associés au signet que vous venez de renommer ?";
  // The question is put only if at least one link is affected; any answer but yes leaves the links
  // as they are.
  if (links.empty() || Host().ShowOptionalMessageBox(omUpdateLinks, question, bkConfirmation, bbYes | bbNo) != mrYes)
    return;
  const auto work = [&] {
    // The links were gathered beforehand, so doc.Fields isn't being walked while its fields are
    // edited.
    for (const auto& [field, link] : links) doc.EditField(*field, BuildHyperlinkField(link));
  };
  doc.Do.Run(daEditField, work, ukHyperlink);
}

void RenameBookmark(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TField& bookmark = Page().GetCurrent();
  // A copy, because the edit below changes the bookmark's code and the old name is still needed to
  // find its links.
  const std::u16string old = bookmark.Code;
  std::u16string name = old;
  if (!AskNewBookmarkName(doc, bookmark, name) || name == old) return;
  doc.Do.EditField(bookmark, name);
  // The next Refresh of the page picks this name up and chooses it.
  doc.LastBookmark = name;  // it stays chosen, wherever it stands now
  // Names that differ only in a way CompareTextW disregards still match in RedirectHyperlinks, so
  // their links need no update.
  if (CompareTextW(name, old)) RedirectHyperlinks(doc, old, name);
}

void DeleteBookmarks(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The chosen fields are put in a list of their own before anything is deleted, so changes to the
  // page's selection can't disturb the loop.
  const TList<TField*> bookmarks = Page().GetSelected();
  Page().RememberNeighbour(doc);
  const auto work = [&] {
    // The name is passed as a copy, so that it doesn't depend on the field that is being deleted.
    for (TField* bookmark : bookmarks) doc.Do.DeleteMark(std::u16string(bookmark->Code));
  };
  doc.Do.Run(daDeleteMark, work, ukBookmark);
  CheckBrokenHyperlinks(doc);
}

void LinkToBookmark(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const std::u16string code = BuildHyperlinkField({.Anchor = Page().GetCurrent().Code});
  doc.Do.Run(daInsertHyperlink, [&] {
    // Existing links are removed before the new one is inserted; the other way round, the new one
    // would be removed as well.
    doc.Do.RemoveHyperlinks();
    doc.Do.InsertHyperlink(code, {});
  });
  FocusDocument();
}

}  // namespace

void InstallBookmarksPage() {
  RegisterPage(pnBookmarks, NewPage<TBookmarksPage>,
               {cmNewBookmarkOnBoard, cmRenameBookmark, cmDeleteBookmark, cmLinkToBookmark, cmSortBookmarksByName,
                cmSortBookmarksByPlace, cmGoToBookmark});
  // Static, so the table outlives this call.
  static const TCommand commands[] = {
      {{cmGoToBookmark}, NeedsChosen, GoToBookmark},
      {{cmRenameBookmark}, NeedsChosen, RenameBookmark},
      {{cmDeleteBookmark}, NeedsChosen, DeleteBookmarks},
      {{cmLinkToBookmark}, CanLink, LinkToBookmark},
  };
  AddCommands(commands);
}
