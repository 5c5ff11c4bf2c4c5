// The page of the sections: their list, the description of the chosen one, what its links do, and the commands for it.
#include "commands/CommandTable.h"
#include "commands/navigation/NavigationCommands.h"
#include "document/view/SelectedSections.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/pages/HeaderPages.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/board/BoardList.h"
#include "ui/board/BoardText.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/PageControls.h"
#include "ui/board/pages/SectionDescription.h"
#include "ui/framework/menus/Menus.h"

namespace {

constexpr int MostRows = 5;

// Refreshes the sections first, so FirstPar, LastPar and Index of the result can be relied on. The
// index is not checked; callers must rule out -1 and anything past the end.
TSection& SectionAt(TDoc& doc, int index) {
  doc.UpdateSectionRanges();
  return *doc.Sections[static_cast<size_t>(index)];
}

TFragment RangeOf(TDoc& doc, const TSection& section) {
  return {{section.FirstPar, 0}, doc.GetParEndPos(section.LastPar)};
}

// -1 when the selection touches several.
int GetSectionInUse(TDoc& doc) {
  // An open header comes first: its section is that of the page being edited, not the one the
  // caret's paragraph would give.
  if (doc.EditedField) return doc.GetSectionOfHeaders(doc.EditedPage)->Index;
  if (!doc.HasSelection()) return doc.GetSection(doc.Caret.Par)->Index;
  const TList<TSection*> sections = GetFragmentSections(doc, doc.Selection);
  return sections.Count() == 1 ? sections[0]->Index : -1;
}

// The dialogs work on the section that the caret is in.
void EnterSection(TDoc& doc, const TSection& section) {
  // The header is left first, or GetSectionInUse would answer for the edited page. The caret stays
  // where it is if it is already in the section's text; from a note, or with a selection over
  // several sections, it goes to the start.
  doc.LeaveHeaderFooter();
  if (GetSectionInUse(doc) != section.Index || doc.IsNotePar(doc.Caret.Par)) GoTo(doc, {section.FirstPar, 0});
}

// --- Headers and footers

void ShowHeader(TDoc& doc, TSection& section, int slot) {
  // Looks only at the section's own slot, not at an inherited header. The message appears when the
  // slot is empty as well as when the header could not be opened.
  doc.LeaveHeaderFooter();
  TField* header = section.HeaderFooters[static_cast<size_t>(slot)];
  if (header && OpenHeaderFooter(doc, *header)) return;
  Host().ShowMessageBox(Fill("Actuellement, aucune des pages du document n'utilise %s en question.",
                             {HeaderFooterWords[IsFooterSlot(slot)]}),
                        bkInformation, bbOk);
}

// The slot must hold a header, as it is dereferenced unchecked; the delete link is written only
// for such slots.
void DeleteHeader(TDoc& doc, TSection& section, int slot) {
  const auto work = [&] {
    TDoc::THeaderFooters headers = section.HeaderFooters;
    // Takes the pointer out of the copied array and leaves null there. The section receives the
    // changed array before the field is deleted, so it does not keep a pointer to a deleted field.
    TField& header = *std::exchange(headers[static_cast<size_t>(slot)], nullptr);
    doc.SetSectHeaders(section, headers);
    doc.DeleteHeaderFooter(header);
  };
  doc.Do.Run(daLinkToPrevious, work, ukDelete);
}

// hlCreate and hlCreateOwn do the same: they give the section a header of its own and then open
// it. They differ only in the sentence that offers them.
void FollowHeaderLink(TDoc& doc, TSection& section, int slot, THeaderLink link) {
  doc.LeaveHeaderFooter();
  if (link == hlDelete) return DeleteHeader(doc, section, slot);
  if (link != hlShow) doc.GiveSectionHeader(section, THeaderSlot(slot));
  ShowHeader(doc, section, slot);
}

// --- The other links

void TogglePageSetting(TDoc& doc, TSection& section, int32_t TPageSetup::*setting) {
  // The request is cleared and then given a single field, so that it asks for this one change and
  // not for the section's whole page setup.
  TPageSetup request;
  ClearPageSetup(request);
  request.*setting = !(section.PageSetup.*setting);
  doc.LeaveHeaderFooter();
  TList<TSection*> sections;
  sections.Add(&section);
  doc.Do.PageSetup(request, sections);
}

// Serves paper, margins and line numbers alike. ApplySectionFormat is not told which section is
// meant, hence the move into it first. The dialog works on copies, so cancelling changes nothing.
void EditPageSetup(TDoc& doc, TSection& section) {
  EnterSection(doc, section);
  TPageSetup setup = section.PageSetup;
  TApplyScope scope = doc.Sections.size() > 1 ? apThisSection : apWholeDocument;
  if (CommandHost.EditPageSetup(doc, setup, scope)) doc.Do.ApplySectionFormat(scope, setup);
}

// A list of sections above the description of the chosen one. The choice is kept for each document
// and is the shared state: the list and the links set it through Choose, Refresh displays it, and
// the commands below read it through GetChosen.
class TSectionsPage : public TBoardPage {
 public:
  explicit TSectionsPage(TComponent* owner) : TBoardPage(owner) {
    list_->ItemText = [](int index) { return Utf8ToWide("Section " + std::to_string(index + 1)); };
    // The preview has to end first, because Choose reads the section in use from the document's
    // selection.
    list_->OnChange = [this](TDoc& doc) {
      doc.CancelPreview();
      Choose(doc, list_->GetItemIndex());
    };
    list_->OnActivate = [](TDoc&) { ExecuteCommand(cmGoToSectionStart); };
    list_->OnDelete = [](TDoc&) { ExecuteCommand(cmDeleteSection); };
    list_->OnHover = [](TDoc& doc, int index) { PreviewSection(doc, WantsHoverPreviews() ? index : -1); };
    text_->OnFollow = [this](TDoc& doc, int id, int) { Follow(doc, id); };
    // Ids below slFirstSection give a negative index, which ends the preview: with slFirstSection
    // at 46, id 48 previews index 2, while slPaper gives 10 - 46 = -36.
    text_->OnPreview = [this](TDoc& doc, int id, int) { PreviewSection(doc, id - slFirstSection); };
  }

  // The one chosen here holds until the caret goes to another.
  int GetChosen(TDoc& doc) {
    doc.UpdateSectionRanges();
    TChoice& choice = choices_[doc];
    // The choice is replaced only when the section in use changes. With the caret in section 0 and
    // 3 chosen, {3, 0} holds through each refresh; once the caret enters section 1 it becomes {1,
    // 1}. During a preview the stored value is compared with itself, so hovering changes nothing.
    if (const int inUse = doc.IsPreviewShown() ? choice.InUse : GetSectionInUse(doc); inUse != choice.InUse)
      choice = {inUse, inUse};
    // Sections may have gone since the choice was made: index 3 with two sections left becomes 1.
    // The result is -1 when none is chosen.
    return choice.Index = std::min(choice.Index, static_cast<int>(doc.Sections.size()) - 1);
  }

  void Choose(TDoc& doc, int index) {
    // Storing the section now in use along with the choice is what keeps the next GetChosen from
    // overriding it.
    choices_[doc] = {index, GetSectionInUse(doc)};
    Host().RequestUIUpdate();
  }

  void Refresh(TDoc& doc) override {
    const int index = GetChosen(doc), count = static_cast<int>(doc.Sections.size());
    // The height of the list depends on its count, so the controls are laid out again when that
    // changes.
    if (count != list_->GetCount()) {
      list_->SetCount(count);
      LayoutControls(GetWidth(), GetHeight());
    }
    // Scrolls only when the choice has moved; otherwise each refresh would undo the user's own
    // scrolling.
    if (index != list_->GetItemIndex()) list_->ScrollIntoView(index);
    list_->SetItemIndex(index);
    text_->ShowText(doc, index < 0 ? Gray("<Aucune section n'est sélectionnée>")
                                   : BuildSectionDescription(doc, index, LastChoices.CBCats[0]));
  }

  void LayoutControls(int, int) override {
    TPageLayout page(*this);
    // No section still takes one row, 3 take three, 8 take five and the rest is reached by
    // scrolling. The text comes last because it gets the remaining room.
    page.Add(list_, std::clamp(list_->GetCount(), 1, MostRows) * list_->RowHeight);
    page.AddRule();
    page.Add(text_, page.GetRoom());
  }

 private:
  struct TChoice {
    // GetSectionInUse returns -1 or more, so -2 matches no answer and the first call outside a
    // preview takes over the section in use.
    int Index = -1, InUse = -2;
  };

  static void PreviewSection(TDoc& doc, int index) {
    // The bounds are checked here because SectionAt does not do it. A lone section is not
    // previewed: it is the whole document.
    if (index < 0 || index >= std::ssize(doc.Sections) || doc.Sections.size() < 2) return doc.CancelPreview();
    doc.StartPreview(RangeOf(doc, SectionAt(doc, index)), true);
  }

  // ended is the section that the break closes, so the break before a section is changed through
  // the one in front of it.
  void ChooseBreakKind(TDoc& doc, const TSection& ended) {
    menu_ = std::make_unique<TPopupMenu>();  // its entry is run after it has closed
    for (const TBreakKind kind : {sbContinuous, sbNextPage, sbEvenPage, sbOddPage}) {
      auto* item = new TMenuItem(menu_.get());
      std::string caption = SectionBreakWords[kind];
      caption[0] = UpCaseAsciiChar(caption[0]);
      item->SetCaption(caption);
      item->SetChecked(kind == ended.Format.BreakKind);
      // Runs later, so it copies the number of the section's last paragraph instead of keeping a
      // reference to the section.
      item->OnClick = [&doc, par = ended.LastPar, kind](TComponent*) { doc.Do.SetSectionBreak(par, kind); };
      menu_->GetItems()->Add(item);
    }
    POINT mouse;
    GetCursorPos(&mouse);
    menu_->Popup(mouse.x, mouse.y);
  }

  void Follow(TDoc& doc, int id) {
    // Tested first, as these ids have no upper end, and a section can be chosen this way even when
    // none is at present.
    if (id >= slFirstSection) return Choose(doc, id - slFirstSection);
    const int index = GetChosen(doc);
    if (index < 0) return;
    TSection& section = SectionAt(doc, index);
    // For commands that act where the caret is.
    const auto runThere = [&](int command) {
      EnterSection(doc, section);
      ExecuteCommand(command);
    };
    switch (id) {
      case slBreakBefore:
        // index is at least 1 here, since the link is written only for a section that has another
        // in front of it.
        return ChooseBreakKind(doc, SectionAt(doc, index - 1));
      case slBreakAfter:
        return ChooseBreakKind(doc, section);
      case slColumns:
        return runThere(cmColumns);
      case slPaper:
      case slMargins:
      case slLineNumbers:
        return EditPageSetup(doc, section);
      case slMirrorMargins:
        return TogglePageSetting(doc, section, &TPageSetup::MirrorMargins);
      case slHideEndnotes:
        return TogglePageSetting(doc, section, &TPageSetup::NoEndnotes);
      case slTitlePage:
        return TogglePageSetting(doc, section, &TPageSetup::TitlePage);
      case slEvenOddHeaders:
        return TogglePageSetting(doc, section, &TPageSetup::EvenOddHeaders);
      case slFootnoteSeparator:
      case slEndnoteSeparator:
        // Flips one bit: slFootnoteSeparator gives 1 << 0 and slEndnoteSeparator 1 << 1, so 3
        // becomes 1 when the endnote one is clicked. The two ids must stay neighbours, in the
        // order of the bits.
        return doc.Do.SetNoteSeparator(static_cast<uint8_t>(doc.NoteSeparators ^ 1 << (id - slFootnoteSeparator)));
      case slPageNumbers:
        return runThere(cmPageNumberFormat);
      case slFootnoteOptions:
      case slEndnoteOptions:
        return runThere(cmNoteOptions);
      default:
        // Undoes HeaderLink: 29 - 18 = 11, then 11 / 4 = slot 2 and 11 % 4 = 3, hlDelete. Any id
        // without a case ends up here, so a new link needs its own case above.
        id -= slFirstHeaderLink;
        FollowHeaderLink(doc, section, id / HeaderLinkCount, THeaderLink(id % HeaderLinkCount));
    }
  }

  TBoardList* const list_ = CreateControl<TBoardList>(this);
  TBoardText* const text_ = new TBoardText(this, LastChoices.CBCats[0], SectionGroupCount);
  TPerDocument<TChoice> choices_;
  std::unique_ptr<TPopupMenu> menu_;
};

// --- Commands

int ChosenIndex(const TCommandCall& call) {
  // Without the page on show there is no choice, and -1 makes NeedsChosen refuse the command.
  auto* page = ShownPage<TSectionsPage>(pnSections);
  return page ? page->GetChosen(call.Doc()) : -1;
}

// Valid only after NeedsChosen or NeedsOthers has passed, as -1 would go straight into SectionAt.
TSection& Chosen(const TCommandCall& call) { return SectionAt(call.Doc(), ChosenIndex(call)); }

TDisabledReason NeedsChosen(const TCommandCall& call) {
  return !call.Target            ? drNoDocument
         : ChosenIndex(call) < 0 ? "aucune section n'est sélectionnée sur le pupitre de commande ci-dessus"
                                 : Enabled;
}

TDisabledReason NeedsOthers(const TCommandCall& call) {
  // Comes before the check of the choice, so a document with one section gets this reason even
  // when none is chosen. Without a document, NeedsChosen gives the reason.
  if (call.Target && call.Doc().Sections.size() < 2) return "il n'y a qu'une section dans ce document";
  if (const TDisabledReason reason = NeedsChosen(call); reason != Enabled) return reason;
  if (call.Id == cmJoinWithPreviousSection && ChosenIndex(call) == 0)
    return "la première section du document est sélectionnée sur le pupitre de commande ci-dessus";
  const bool last = ChosenIndex(call) + 1 == std::ssize(call.Doc().Sections);
  return call.Id == cmJoinWithNextSection && last
             ? "la dernière section du document est sélectionnée sur le pupitre de commande ci-dessus"
             : Enabled;
}

void ShowSectionProperties(const TCommandCall& call) {
  // The pane must be on show before ShownPage can return its page.
  ShowPaneOnItsBoard(pnSections);
  if (auto* page = ShownPage<TSectionsPage>(pnSections))
    page->Choose(call.Doc(), call.Doc().GetSection(call.Doc().Caret.Par)->Index);
}

void GoToSection(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TSection& section = Chosen(call);
  doc.LeaveHeaderFooter();
  // Only cmGoToSection keeps a caret that is already inside; the other two go to the start, and
  // cmSelectChosenSection then selects the whole range.
  const bool stays = call.Id == cmGoToSection && PosInFragment(doc.Caret, RangeOf(doc, section));
  GoTo(doc, stays ? doc.Caret : TDocPos{section.FirstPar, 0});
  if (call.Id == cmSelectChosenSection) doc.Select(RangeOf(doc, section));
  FocusDocument();
}

void JoinSections(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TSection& section = Chosen(call);
  doc.LeaveHeaderFooter();
  // NeedsOthers has refused the first section for the previous and the last for the next, so the
  // neighbour exists.
  doc.Do.JoinSections(section, SectionAt(doc, section.Index + (call.Id == cmJoinWithNextSection ? 1 : -1)));
}

// The last one has no break of its own: its text goes, then the break in front of it.
void DeleteSection(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TSection& section = Chosen(call);
  doc.LeaveHeaderFooter();
  // Index and range are taken before the work begins, because joining changes the sections they
  // come from.
  const int index = section.Index;
  TFragment range = RangeOf(doc, section);
  const auto work = [&] {
    // For a last section of paragraphs 10 to 12, the start moves from {10, 0} to just before the
    // mark of paragraph 9, and the end steps back by one. The mark of 9 goes with the text and the
    // final one stays. Any other section is deleted with its last paragraph, which carries its
    // break.
    if (index + 1 == std::ssize(doc.Sections)) {
      doc.JoinSections(section, SectionAt(doc, index - 1));
      doc.SetPosBeforeParMark(range.Start, range.Start.Par - 1);
      range.End.Offset--;
    }
    // The selection may cover text that is about to go.
    doc.Selection.Reset();
    doc.Do.DeleteText(range);
  };
  doc.Do.Run(daDeleteText, work, ukDelete);
  PlayEventSound(esDeleted);
  FocusDocument();
}

// NeedsText goes first, as the second test reads the caret's paragraph.
TDisabledReason NeedsBreak(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsText(call); reason != Enabled) return reason;
  return call.Doc().Pars[call.Doc().Caret.Par]->GetSectionBreak() ? Enabled : drNoSectionBreak;
}

}  // namespace

void InstallSectionsPage() {
  RegisterPage(
      pnSections, NewPage<TSectionsPage>,
      {cmInsertSectionBreak, cmDeleteSection, cmJoinWithPreviousSection, cmJoinWithNextSection, cmSelectChosenSection});
  // GoToSection, JoinSections and DeleteSection call Chosen without a check of their own, so the
  // condition beside them must include NeedsChosen, as NeedsOthers does.
  static const TCommand commands[] = {
      {{cmSectionProperties}, NeedsBreak, ShowSectionProperties},
      {{cmGoToSection, cmSelectChosenSection, cmGoToSectionStart}, NeedsChosen, GoToSection},
      {{cmJoinWithPreviousSection, cmJoinWithNextSection}, NeedsOthers, JoinSections},
      {{cmDeleteSection}, NeedsOthers, DeleteSection},
  };
  AddCommands(commands);
}
