// The page "Mise en forme": what its links do, and the comparison of two fragments. RevealText.h writes what it says.
#include "commands/CommandTable.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/places/FollowedSelection.h"
#include "foundation/core/Host.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/ShellTexts.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/board/BoardText.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/PageControls.h"
#include "ui/board/pages/RevealText.h"
#include "ui/dialogs/formatting/StyleDialogs.h"

namespace {

// The ranges come by value, so normalizing them leaves the caller's target as it was.
void Select(TDoc& doc, TCompoundFragment ranges) {
  doc.NormalizeSelection(ranges);
  doc.SelectRanges(ranges);
}

// Needs at least one shape, since the first is read unchecked. WriteShapes keeps to this: it
// writes no link when there are no shapes. A first shape without an anchor paragraph leaves the
// caret where it is.
void SelectShapes(TDoc& doc, const std::vector<TShape*>& shapes) {
  const TShape& first = *shapes[0];
  if (first.AnchorPar) doc.SetCaretAt(first.AnchorPar->GetIndex(), first.AnchorChar, INT32_MAX, cfClearSelection);
  doc.SelectedShapes.Clear();
  for (TShape* shape : shapes) doc.SelectedShapes.Add(shape);
  doc.Repaint();
}

// The properties that the target names become again what its style says.
void RemoveDirectFormat(TDoc& doc, const TRevealTarget& target) {
  TCharFormat font;
  TParFormat paragraph;
  // Both formats are filled from the style, then the loops blank what the target doesn't set. For
  // a target that holds only bold, font keeps just the style's value for bold and paragraph ends
  // up clear. The target needs a valid style index.
  doc.Styles[target.Style]->ResolveFormat(&font, &paragraph, TStyle::ListIndents);
  for (int i = 0; i < CharPropCount; i++) {
    if (target.CharFormat[TCharProp(i)] == Unset) font[TCharProp(i)] = Unset;
  }
  for (int i = 0; i < ParPropCount; i++) {
    if (target.ParFormat[TParProp(i)] == Unset) paragraph.Set(TParProp(i), Unset);
  }
  // A target that gets here was collected from either characters or paragraphs, not both, so one
  // call is enough and a clear font means that it was the paragraphs.
  if (font.IsClear())
    doc.Do.FormatParagraphs(target.Ranges, paragraph);
  else
    doc.Do.FormatFont(target.Ranges, font);
}

// Lays the properties that the target sets over the style's own. The edits are made in
// change.Styles, and Changed has to name the style before the change is handed over.
void PutIntoStyle(TDoc& doc, const TRevealTarget& target) {
  TStyleChange change(doc.Styles);
  OverrideCharProps(change.Styles[target.Style]->CharFormat, target.CharFormat);
  OverrideParProps(change.Styles[target.Style]->ParFormat, target.ParFormat);
  change.Changed(target.Style);
  doc.Do.ModifyStyles(std::move(change));
}

void DeleteUnusedStyles(TDoc& doc) {
  std::vector<int> unused = CollectUnusedStyles(doc);
  // Style 0 is kept even when no paragraph uses it, just as WriteStyles gives it no delete icon.
  std::erase(unused, 0);
  // Going from the highest index down keeps the indices still to come valid: with 3 and 7,
  // deleting 3 first would move 7 to 6.
  std::ranges::sort(unused, std::greater());
  TStyleChange change(doc.Styles);
  for (const int style : unused) change.Styles.DeleteStyle(style);
  doc.Do.ModifyStyles(std::move(change));
}

// The target has the format of one fragment and the ranges of the other, as WriteOwn made it. The
// style goes first, so that the differing properties are laid over it and not under it. Run makes
// the three steps one action.
void ApplyDifferences(TDoc& doc, const TRevealTarget& target) {
  doc.Do.Run(daFormatPainter, [&] {
    if (target.Style >= 0) doc.ApplyStyle(target.Ranges, target.Style);
    if (!target.ParFormat.IsClear()) doc.FormatParagraphs(target.Ranges, target.ParFormat);
    if (!target.CharFormat.IsClear()) doc.FormatFont(target.Ranges, target.CharFormat);
  });
}

// The command whose dialog a link opens, with its ranges selected; 0 for none.
int GetDialogOf(int link) {
  switch (link) {
    // The Subject links have no target of their own, so their dialog gets the ranges of the whole
    // subject; the others bring those of their target.
    case rlSubjectFont:
    case rlFont:
    case rlFontOfStyle:
    case rlFontOfOne:
      return cmFontDialog;
    case rlSubjectParagraph:
    case rlParagraph:
    case rlParagraphOfStyle:
    case rlParagraphOfOne:
      return cmParagraph;
    case rlSubjectLanguage:
    case rlLanguage:
    case rlLanguageOfOne:
      return cmLanguage;
    case rlChooseStyle:
    case rlChooseStyleOfOne:
      return cmStylesDialog;
    default:
      return 0;
  }
}

// Tells whether a link's index is a place in targets_. A new link that is written without a target
// must be listed here, or else Follow and the preview would look one up with a meaningless index.
bool HasTarget(int link) {
  constexpr int without[] = {rlDirectOnly,      rlDeleteUnusedStyles, rlSubjectFont, rlSubjectParagraph,
                             rlSubjectLanguage, rlCompareOk,          rlCompareClose};
  return link >= RevealGroupCount && !std::ranges::count(without, link);
}

// Shows either the groups of the subject's formatting or, while a comparison is on, the
// comparison. Step writes the text together with the targets of its links, and a click comes back
// to Follow with a link and an index into those targets. Open lists and the comparison are
// remembered for each document.
class TRevealPage : public TBoardPage {
 public:
  explicit TRevealPage(TComponent* owner) : TBoardPage(owner) {
    text_->OnFollow = [this](TDoc& doc, int link, int target) { Follow(doc, link, target); };
    text_->OnPreview = [this](TDoc& doc, int link, int index) {
      const TRevealTarget* target = HasTarget(link) ? &targets_[static_cast<size_t>(index)] : nullptr;
      if (target && !target->Ranges.IsCaretOnly()) doc.StartPreview(target->Ranges, target->WithMarks);
    };
  }

  // What is typed doesn't wait for the description.
  void Refresh(TDoc& doc) override {
    const TRevealSubject whole = GetWholeSubject(doc);
    // The conditions serve as indices: a selection picks entry 1 of the subjects, and a header, a
    // footer or the document picks entry 0, 1 or 2 of the wholes.
    ShowChoices(*subjects_,
                {InspectorSubjects[doc.HasSelection()], InspectorWholes[whole == rsDocument ? 2 : whole == rsFooter]},
                (GeneralOptions.Flags & gfRevealWholeDocument) != 0);
    // The exchange stores the new serial and compares the former one, so a document that has just
    // come to the page is described at once, and one already shown in later steps.
    const bool other = std::exchange(serial_, doc.Serial) != doc.Serial;
    if (other)
      Step(doc);
    else
      RequestSteps();
  }

  bool Step(TDoc& doc) override {
    if (doc.IsPreviewShown()) return false;
    const TComparison& comparison = ComparisonOf(doc);
    // The choice of subject means nothing to a comparison, so it is hidden meanwhile. The layout
    // is redone only when that changes.
    if (subjects_->GetVisible() != (comparison.State == TComparison::None)) {
      subjects_->SetVisible(!subjects_->GetVisible());
      LayoutControls(GetWidth(), GetHeight());
    }
    TRevealText written = comparison.State == TComparison::None
                              ? BuildRevealGroups(doc, analysis_, memories_[doc].OpenLists)
                              : BuildComparison(doc, comparison);
    // Targets and text are replaced together, because the links in the text hold places in this
    // very list.
    targets_ = std::move(written.Targets);
    text_->ShowText(doc, written.Text);
    return false;
  }

  // Makes the next Refresh take its document for a new one and describe it without waiting.
  void Leave() override { serial_ = 0; }

  void LayoutControls(int, int) override {
    TPageLayout page(*this);
    if (subjects_->GetVisible()) page.AddField(subjects_);
    page.Add(text_, page.GetRoom());
  }

  // The selected ranges are the next fragments. Without any, the user is asked for them.
  void Compare(TDoc& doc, bool anew) {
    // The command calls this with anew set, the OK link without. The OK link must have checked
    // that there is a selection, as Selection[0] is read here.
    TComparison& comparison = ComparisonOf(doc);
    auto& places = memories_[doc].Places;
    const int count = doc.HasSelection() ? doc.Selection.Count() : 0;
    const bool waits = comparison.State == TComparison::WantsFirst || comparison.State == TComparison::WantsSecond;
    if (!anew && comparison.State == TComparison::WantsSecond) {
      comparison = {TComparison::Shown, {comparison.Fragments[0], doc.Selection[0]}};
      // The place of the second fragment goes behind that of the first, since ComparisonOf refills
      // the fragments in this order.
      places.push_back(std::make_unique<TFollowedSelection>(doc));
    } else if (count == 0 || (anew && (count > 2 || waits))) {
      // The command also starts over when more than two ranges are selected or when a fragment was
      // already being waited for.
      comparison = {TComparison::WantsFirst};
      places.clear();
    } else if (count == 2) {
      comparison = {TComparison::Shown, {doc.Selection[0], doc.Selection[1]}};
      places.clear();
      places.push_back(std::make_unique<TFollowedSelection>(doc));
    } else {
      comparison = {TComparison::WantsSecond, {doc.Selection[0]}};
      places.clear();
      // The selection has to be recorded before the caret is set, which clears it. Without a
      // selection the OK button stays grey until the user makes the next one.
      places.push_back(std::make_unique<TFollowedSelection>(doc));
      doc.SetCaretAt(comparison.Fragments[0].Start.Par, comparison.Fragments[0].Start.Offset, INT32_MAX,
                     cfClearSelection);
    }
  }

 private:
  struct TMemory {
    // Keys of the targets whose lists are open. Keys outlast a rewrite of the text, while places
    // in targets_ change.
    std::set<std::string> OpenLists;
    TComparison Comparison;
    std::vector<std::unique_ptr<TFollowedSelection>> Places;  // of its fragments, which stay with their text
    int32_t EditCount = 0;                                    // for which they were last looked up
  };

  TComparison& ComparisonOf(TDoc& doc) {
    TMemory& memory = memories_[doc];
    TComparison& comparison = memory.Comparison;
    // The fragments are looked up again only after an edit.
    if (std::exchange(memory.EditCount, doc.EditCount) == doc.EditCount) return comparison;
    std::vector<TFragment> now;
    for (const auto& place : memory.Places) {
      for (const TFragment& range : place->GetRanges()) {
        if (!IsFragmentEmpty(range)) now.push_back(range);
      }
    }
    const size_t wanted = comparison.State == TComparison::Shown         ? 2
                          : comparison.State == TComparison::WantsSecond ? 1
                                                                         : 0;
    // A fragment whose text is gone no longer counts, so the comparison ends: a shown one wants 2,
    // and finding 1 resets it.
    if (now.size() < wanted) return comparison = {};
    std::copy_n(now.begin(), wanted, comparison.Fragments.begin());
    return comparison;
  }

  void Follow(TDoc& doc, int link, int index) {
    // A copy, which stays valid if the action makes Step replace targets_.
    const TRevealTarget target =
        HasTarget(link) ? targets_[static_cast<size_t>(index)] : TRevealTarget{GetSubjectRanges(doc)};
    if (const int command = GetDialogOf(link)) {
      // At a mere caret the selection is left alone, so that the dialog acts on the caret and not
      // on the characters beside it that GetSubjectRanges returns. A comparison has its own
      // fragments, which are selected in any case.
      if (GetRevealSubject(doc) != rsCaret || !subjects_->GetVisible()) Select(doc, target.Ranges);
      ExecuteCommand(command);
      return;
    }
    switch (link) {
      case rlDirectOnly:
        GeneralOptions.Flags ^= gfRevealDirectOnly;
        return;
      case rlCaretStyle:
      case rlUnusedStyle:
      case rlStyleOfFont:
      case rlStyleOfParagraph:
        return ExecuteStyleDialog(doc, target.Style);
      case rlDeleteStyle:
        return AskAndDeleteStyle(doc, target.Style);
      case rlDeleteUnusedStyles:
        return DeleteUnusedStyles(doc);
      case rlShapes:
      case rlShape:
        return SelectShapes(doc, target.Shapes);
      case rlRemoveFont:
      case rlRemoveParagraph:
      case rlRemoveFontOfOne:
      case rlRemoveParagraphOfOne:
        if (GetRevealSubject(doc) == rsCaret) return RemoveDirectFormatAtCaret(doc, target);
        return RemoveDirectFormat(doc, target);
      case rlFontIntoStyle:
      case rlParagraphIntoStyle:
        return PutIntoStyle(doc, target);
      case rlExpand:
        memories_[doc].OpenLists.insert(target.Key);
        return;
      case rlCollapse:
        memories_[doc].OpenLists.erase(target.Key);
        return;
      case rlCompareOk:
        if (doc.HasSelection()) Compare(doc, false);
        return;
      case rlCompareClose:
        ComparisonOf(doc) = {};
        return memories_[doc].Places.clear();
      case rlCompareApply:
        return ApplyDifferences(doc, target);
      default:
        // The remaining links, such as the numbers of fragments and the kinds of objects, just
        // select their ranges.
        Select(doc, target.Ranges);
    }
  }

  // The word at the caret loses its format, or else what is typed next, as with any command there.
  static void RemoveDirectFormatAtCaret(TDoc& doc, TRevealTarget target) {
    // Replaces the ranges around the caret, which were good for describing but would format its
    // neighbours.
    target.Ranges = TFragment{doc.Caret, doc.Caret};
    RemoveDirectFormat(doc, target);
  }

  TComboBox* const subjects_ = AddChoice(*this, [](int index) {
    GeneralOptions.Flags =
        (GeneralOptions.Flags & ~uint32_t{gfRevealWholeDocument}) | (index ? uint32_t{gfRevealWholeDocument} : 0);
  });
  TBoardText* const text_ = new TBoardText(this, LastChoices.CBCats[1], RevealGroupCount);
  TRevealedFormatting analysis_;
  std::vector<TRevealTarget> targets_;
  int32_t serial_ = 0;
  TPerDocument<TMemory> memories_;
};

void CompareFormats(const TCommandCall& call) {
  // The pane is shown first because the page is then asked for as the shown one; if there is none,
  // nothing is compared.
  ShowPaneOnItsBoard(pnReveal);
  if (auto* page = ShownPage<TRevealPage>(pnReveal)) page->Compare(call.Doc(), true);
}

}  // namespace

void InstallRevealPage() {
  RegisterPage(pnReveal, NewPage<TRevealPage>,
               {cmSelectSameFont, cmSelectSameParagraphs, cmSelectSameFormats, cmCompareFormats});
  static const TCommand commands[] = {{{cmCompareFormats}, NeedsDocument, CompareFormats}};
  AddCommands(commands);
}
