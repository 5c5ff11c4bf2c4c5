// The page of the styles, each written as it looks: by name, or below the style that it is based on.
#include <numeric>
#include <set>

#include "commands/CommandTable.h"
#include "document/view/FoundRanges.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/board/BoardTree.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/PageControls.h"
#include "ui/dialogs/formatting/StyleDialogs.h"
#include "ui/framework/viewers/Markup.h"

namespace {

constexpr int RowHeight = 30, SmallestPoints = 9, LargestPoints = 15, DotSize = 6;

// Changes the shared options and asks for an update; Refresh then finds that the flags differ from
// shown_ and rebuilds the tree.
void SetFlag(TGeneralFlag flag, bool on) {
  GeneralOptions.Flags = on ? GeneralOptions.Flags | flag : GeneralOptions.Flags & ~uint32_t{flag};
  Host().RequestUIUpdate();
}

class TStylesPage : public TBoardPage {
 public:
  explicit TStylesPage(TComponent* owner) : TBoardPage(owner) {
    tree_->RowHeight = LookPixels(RowHeight);
    // A node's key is the index of its style, both in styles_ and in doc.Styles.
    tree_->OnDrawNode = [this](const TTreeNodeEx& node, const RECT& rect) {
      DrawStyle(styles_[static_cast<size_t>(node.Key)], rect);
    };
    tree_->OnChange = [this](TDoc& doc) { Choose(doc, tree_->GetSelectedKey()); };
    tree_->OnActivate = [](TDoc&) { ExecuteCommand(cmApplyChosenStyle); };
    tree_->OnDelete = [](TDoc&) { ExecuteCommand(cmDeleteStyle); };
    tree_->OnExpand = [this](TDoc& doc) { RememberBranches(tree_->Root, memories_[doc].Closed); };
  }

  // The one chosen here holds until the caret moves; then it is that of the caret. -1 for none.
  int GetChosen(TDoc& doc) {
    TMemory& memory = memories_[doc];
    // A preview may move the selection for a while, so the comparison waits until it is over;
    // otherwise hovering would lose the choice.
    if (!doc.IsPreviewShown() && (memory.Caret != doc.Caret || memory.Selection != doc.Selection))
      memory.Chosen.clear();
    // Looked up by name, since indexes shift when styles are added or deleted. A name that is gone
    // gives -1, and the style at the caret takes over.
    if (const int index = memory.Chosen.empty() ? -1 : doc.Styles.IndexOfName(memory.Chosen); index >= 0) return index;
    const int index = doc.GetCaretParFormat()[ppStyle];
    return index < 0 || index >= doc.Styles.Count() || IsAtRowEndOnly(doc) ? -1 : index;
  }

  // Stores the caret and the selection along with the name, because GetChosen drops the name as
  // soon as either differs. An index out of range, such as -1, clears the choice.
  void Choose(TDoc& doc, int index) {
    TMemory& memory = memories_[doc];
    memory.Chosen = index >= 0 && index < doc.Styles.Count() ? doc.Styles[index]->StoredName : u"";
    memory.Caret = doc.Caret;
    memory.Selection = doc.Selection;
    Host().RequestUIUpdate();
  }

  // Reads the styles anew at each call but rebuilds the tree only if an entry, the document, one
  // of the two view options or the chosen style has changed.
  void Refresh(TDoc& doc) override {
    std::vector<TEntry> styles = ReadStyles(doc);
    const std::pair shown(doc.Serial, GeneralOptions.Flags & (gfStyleTree | gfUsedStylesOnly));
    const int chosen = GetChosen(doc);
    if (styles == styles_ && shown == shown_ && chosen == chosen_) return;
    // The scroll position belongs to the document shown until now, so it is saved before the tree
    // is rebuilt. Searching the open documents by serial number passes over one that has been
    // closed since.
    for (TDoc* open : CommandHost.Documents()) {
      if (open->Serial == shown_.first) memories_[*open].TopRow = tree_->GetTopRow();
    }
    styles_ = std::move(styles);
    shown_ = shown;
    // Has to be set before BuildStyleTree, which keeps the chosen style in the tree even when
    // unused ones are hidden.
    chosen_ = chosen;
    asList_->SetChecked(!(GeneralOptions.Flags & gfStyleTree));
    asTree_->SetChecked(GeneralOptions.Flags & gfStyleTree);
    BuildStyleTree(memories_[doc].Closed);
    tree_->Rebuild(chosen);
    tree_->SetTopRow(memories_[doc].TopRow);
    // Comes after the remembered scroll position, so that the chosen row is in view even if that
    // position would leave it out.
    tree_->ScrollIntoView(tree_->GetItemIndex());
  }

  void LayoutControls(int, int) override {
    TPageLayout page(*this);
    page.Add(tree_, page.GetRoom() - page.RuleHeight() - 2 * page.LineHeight());
    page.AddRule();
    page.AddLine({asList_}, {asTree_});
    page.AddLine({usedOnly_});
  }

 private:
  // Compared field by field in Refresh: a new name, base or format, or the first or last use of a
  // style, is enough to rebuild the tree.
  struct TEntry {
    std::u16string Name;
    int BasedOn;
    TCharFormat Format;
    bool Used = false;
    bool operator==(const TEntry&) const = default;
  };
  // What the page keeps for each document while others are shown. Closed holds the names of
  // collapsed branches in UTF-8, as the nodes have them.
  struct TMemory {
    std::u16string Chosen;
    TDocPos Caret;  // then
    TCompoundFragment Selection;
    int TopRow = 0;
    std::set<std::string> Closed;
  };

  // Both buttons write the same flag, one with false and one with true; Refresh sets their checks
  // from it.
  TRadioButton* AddView(std::string_view caption, bool tree) {
    auto* button = CreateControl<TRadioButton>(this);
    button->SetCaption(caption);
    button->OnClick = [tree](TComponent*) { SetFlag(gfStyleTree, tree); };
    return button;
  }

  // Returns one entry for each style in the order of doc.Styles, so that an index means the same
  // in both.
  static std::vector<TEntry> ReadStyles(TDoc& doc) {
    std::vector<TEntry> styles;
    for (int i = 0; i < doc.Styles.Count(); i++) {
      // emplace_back returns the entry just added, and its format is filled in place before the
      // next one can move the vector's contents.
      doc.Styles[i]->ResolveFormat(
          &styles.emplace_back(TEntry{doc.Styles[i]->DisplayName, doc.Styles[i]->BasedOn}).Format, nullptr);
    }
    for (int par = 0; par < doc.Pars.Count(); par++) {
      // A negative style number becomes a huge unsigned one and fails the size check, like one
      // beyond the end.
      const auto style = static_cast<size_t>(doc.Pars[par]->Format[ppStyle]);
      if (style < styles.size()) styles[style].Used = true;
    }
    return styles;
  }

  // Sorts the styles by name, files each under its nearest visible base, and then adds nodes from
  // the root down.
  void BuildStyleTree(const std::set<std::string>& closed) {
    const auto at = [&](int index) -> const TEntry& { return styles_[static_cast<size_t>(index)]; };
    // The chosen style shows even if it is unused; otherwise Rebuild would have no node to select.
    const auto shows = [&](int index) {
      return at(index).Used || index == chosen_ || !(GeneralOptions.Flags & gfUsedStylesOnly);
    };
    std::vector<int> order(styles_.size());
    std::iota(order.begin(), order.end(), 0);
    // One sort serves all the branches, as a multimap keeps entries with equal keys in the order
    // they were inserted.
    std::ranges::sort(order, [&](int a, int b) { return CompareTextW(at(a).Name, at(b).Name) < 0; });
    std::multimap<int, int> branches;  // by the nearest base that shows
    for (const int index : order) {
      // Climbs past hidden bases. If C is based on B and B on A, and B is hidden, base goes from B
      // to A and C appears below A. As a list, each style starts at -1 and so stands at the top
      // level.
      int base = GeneralOptions.Flags & gfStyleTree ? at(index).BasedOn : -1;
      while (base >= 0 && !shows(base)) base = at(base).BasedOn;
      if (shows(index)) branches.emplace(base, index);
    }
    // Top-level styles are filed under -1, so the root's key must be -1 for them to be found.
    const std::function<void(TTreeNodeEx&)> addStyleNodes = [&](TTreeNodeEx& parent) {
      for (auto [branch, end] = branches.equal_range(parent.Key); branch != end; ++branch) {
        TTreeNodeEx& node = parent.Add(WideToUtf8(at(branch->second).Name), branch->second);
        node.Collapsed = closed.contains(node.Text);
        addStyleNodes(node);
      }
    };
    tree_->Root.Children.clear();
    addStyleNodes(tree_->Root);
  }

  // Goes into collapsed branches too. Names without a node at the moment, such as those of hidden
  // styles, are left alone, so their branches are still closed when they return.
  static void RememberBranches(const TTreeNodeEx& parent, std::set<std::string>& closed) {
    for (const auto& node : parent.Children) {
      if (node->Collapsed)
        closed.insert(node->Text);
      else
        closed.erase(node->Text);
      RememberBranches(*node, closed);
    }
  }

  // A dot stands behind those that the text uses.
  void DrawStyle(const TEntry& style, RECT rect) {
    TCanvas& canvas = tree_->Canvas;
    const TCharFormat& format = style.Format;
    const int dot = LookPixels(DotSize), top = (rect.top + rect.bottom - dot) / 2;
    if (style.Used)
      FillCircle(canvas.GetHandle(), {rect.right - dot, top, rect.right, top + dot}, Look().Accent, Look().Accent);
    canvas.Font = Font;
    const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(format[cpFont]));
    // In a symbol font the name would be unreadable, so it is written in the page's own font.
    if (face && !face->Symbol) canvas.Font.SetNameW(face->Name);
    // cpSize is in half points: 24 gives 12 points, 72 gives 36 and is held to 15, and 14 gives 7
    // and is raised to 9.
    canvas.Font.SetSize(std::clamp(format[cpSize] / 2, SmallestPoints, LargestPoints));
    canvas.Font.SetStyle((format[cpBold] > 0 ? fsBold : 0) | (format[cpItalic] > 0 ? fsItalic : 0) |
                         (format[cpUnderline] > 0 ? fsUnderline : 0));
    // The document's colour is adjusted to the background of the list, where it might otherwise be
    // hard to see.
    canvas.Font.SetColor(
        format[cpColor] == AutoColor
            ? Look().Text
            : ReadableOn(Look().Field, ColorManager->AdaptColor(static_cast<COLORREF>(format[cpColor]))));
    canvas.Brush.SetStyle(bsClear);
    // Two dot widths are kept free on the right, one for the dot and one as a gap.
    canvas.TextOutW(rect.left, canvas.TextTopInRect(rect),
                    canvas.EllipsizeTextW(style.Name, rect.right - rect.left - 2 * dot));
  }

  TBoardTree* const tree_ = CreateControl<TBoardTree>(this);
  TRadioButton *const asList_ = AddView("Liste", false), *const asTree_ = AddView("Arborescence", true);
  TCheckBox* const usedOnly_ = AddCheckBox(*this, "Styles utilisés seulement", GeneralOptions.Flags& gfUsedStylesOnly,
                                           [](bool on) { SetFlag(gfUsedStylesOnly, on); });
  std::vector<TEntry> styles_;
  std::pair<int32_t, uint32_t> shown_;  // the document, and the options
  // What the tree was last built with; GetChosen gives the current answer.
  int chosen_ = -1;
  TPerDocument<TMemory> memories_;
};

// --- Commands

int Chosen(const TCommandCall& call) {
  // -1 also stands for a page that isn't shown, so the commands that need a chosen style are
  // disabled then.
  auto* page = ShownPage<TStylesPage>(pnStyles);
  return page ? page->GetChosen(call.Doc()) : -1;
}

void Choose(TDoc& doc, int index) {
  if (auto* page = ShownPage<TStylesPage>(pnStyles)) page->Choose(doc, index);
}

// The target is tested first because Chosen needs the document.
TDisabledReason NeedsChosen(const TCommandCall& call) {
  return !call.Target       ? drNoDocument
         : Chosen(call) < 0 ? "aucun style n'est sélectionné sur le pupitre de commande ci-dessus"
                            : Enabled;
}

TDisabledReason CanFormatWithChosen(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  return reason == Enabled ? NeedsChosen(call) : reason;
}

TDisabledReason CanDelete(const TCommandCall& call) {
  // Once this has passed, Chosen is a valid index into the styles.
  if (const TDisabledReason reason = NeedsChosen(call); reason != Enabled) return reason;
  const TStyle& style = *call.Doc().Styles[Chosen(call)];
  return Chosen(call) == 0 || style.Id == siNormal
             ? WithDetail("le style \"%s\" est le style par défaut, et en tant que tel ne peut pas être supprimé",
                          WideToUtf8(style.DisplayName))
             : Enabled;
}

// The paragraphs of a style, at most so many.
TCompoundFragment FindParagraphs(TDoc& doc, int style, int most) {
  TCompoundFragment ranges;
  const TFragment reach = GetTextAndNotesRange(doc);
  // Stops as soon as enough are found: with most at 1 this merely tells whether there is one, with
  // INT_MAX it gathers them all. Skipped paragraphs don't count.
  for (int par = reach.Start.Par; par <= reach.End.Par && most > 0; par++) {
    if (doc.Pars[par]->Format[ppStyle] != style || doc.IsRowEnd(par) || doc.IsVMergeContinuation(par)) continue;
    ranges.Gather(doc.GetParRange(par));
    most--;
  }
  return ranges;
}

TDisabledReason CanSelectParagraphs(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsChosen(call); reason != Enabled) return reason;
  if (!FindParagraphs(call.Doc(), Chosen(call), 1).IsCaretOnly()) return Enabled;
  return WithDetail(
      "il n'y a pas de paragraphe associé au style \"%s\", ou alors de tels paragraphes ne se trouvent que dans des "
      "portions de document actuellement hors limites",
      WideToUtf8(call.Doc().Styles[Chosen(call)]->DisplayName));
}

void SelectStyleParagraphs(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  doc.SelectRanges(AsSelection(doc, FindParagraphs(doc, Chosen(call), INT_MAX)));
  FocusDocument();
}

void NewStyle(const TCommandCall& call) {
  // The new style is taken to be the last in the list, and becomes the chosen one.
  if (ExecuteNewStyleDialog(call.Doc(), Chosen(call))) Choose(call.Doc(), call.Doc().Styles.Count() - 1);
}

// Runs a change on the chosen style and chooses it again. The index is read beforehand and its
// name stored afterwards, so the choice survives a new name given in the dialog.
template <void (*Change)(TDoc&, int)>
void ChangeChosen(const TCommandCall& call) {
  const int index = Chosen(call);
  Change(call.Doc(), index);
  Choose(call.Doc(), index);
}

void UpdateStyle(TDoc& doc, int index) { doc.Do.UpdateStyle(index); }

void ApplyChosen(const TCommandCall& call) {
  ExecuteParamCommand(cmSetStyle, {.Text = call.Doc().Styles[Chosen(call)]->DisplayName});
  // Gives up the explicit choice, so that the page follows the caret again.
  Choose(call.Doc(), -1);
  FocusDocument();
}

}  // namespace

void InstallStylesPage() {
  RegisterPage(pnStyles, NewPage<TStylesPage>,
               {cmNewStyle, cmEditStyle, cmDeleteStyle, cmUpdateChosenStyle, cmImportStyles, cmApplyChosenStyle,
                cmSelectStyleParagraphs});
  // Creating and importing don't require a chosen style, so NewStyle may hand -1 to its dialog.
  static const TCommand commands[] = {
      {{cmNewStyle}, NeedsText, NewStyle},
      {{cmEditStyle}, NeedsChosen, ChangeChosen<ExecuteStyleDialog>},
      {{cmUpdateChosenStyle}, CanFormatWithChosen, ChangeChosen<UpdateStyle>},
      {{cmDeleteStyle}, CanDelete, [](const TCommandCall& call) { AskAndDeleteStyle(call.Doc(), Chosen(call)); }},
      {{cmApplyChosenStyle}, CanFormatWithChosen, ApplyChosen},
      {{cmSelectStyleParagraphs}, CanSelectParagraphs, SelectStyleParagraphs},
      {{cmImportStyles}, NeedsDocument, [](const TCommandCall& call) { ExecuteImportStylesDialog(call.Doc()); }},
  };
  AddCommands(commands);
}
