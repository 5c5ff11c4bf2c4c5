// Horizontal rules: inserting, changing, selecting and deleting them.
#include "commands/inserting/RuleCommands.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/inserting/PictureCommands.h"
#include "document/view/SelectedSections.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ShapeFormats.h"
#include "editing/text/BreakFormat.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"

namespace {

// Takes the widest text area among the sections that the selection touches, and 0 if there are
// none. Insert and Format hand it to the dialog.
int32_t GetWidestText(TDoc& doc) {
  int32_t widest = 0;
  for (const TSection* section : GetFragmentSections(doc, NewSelectionFragment(doc))) {
    widest = std::max(widest, doc.GetPageSetupSection(*section)->PageSetup.TextWidth());
  }
  return widest;
}

// The rule gets a paragraph of its own, which is no heading beside one.
void Insert(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  auto rule = std::make_unique<TShape>(doc);
  rule->Props = GetDefaultRuleProps();
  const bool asks = !(GeneralOptions.Flags & gfRulesWithoutDialog);
  // Cancelling leaves here before anything has touched the document. The rule still belongs to the
  // local pointer and goes with it.
  if (asks && !CommandHost.EditHorizRule(rule->Props, GetWidestText(doc))) return;
  rule->MakeFillPicture();
  TTextBlock block;
  const TCharFormat format = doc.GetCharFormatAt(doc.GetSelStartPos());  // what is typed next goes on in it
  block.Tail.AddWholeFormat(format);
  // A caret at offset 3 of a paragraph of length 10 gets a break before the rule and one behind
  // it. At offset 0 the first is left out, at offset 9 the second. With a selection neither is
  // added.
  if (!doc.HasSelection() && doc.Caret.Offset > 0) {
    block.EndPar();
    block.Tail.AddWholeFormat(format);
  }
  // The document takes over the shape here, before the action runs; the text refers to it by its
  // handle only.
  block.Tail.AddTag(tkShape, doc.Shapes.Add(std::move(rule))->Handle());
  if (!doc.HasSelection() && doc.Caret.Offset < doc.GetParLength(doc.Caret.Par) - 1) block.EndPar();
  const TUndoNameScope name(doc, ukHorizRule);
  doc.Do.Run(daInsertBlock, [&] {
    doc.Do.InsertBlock(block);
    // Without a break the rule shares the paragraph that was there, whose style stays.
    if (block.Pars.empty()) return;
    const TDocPos caret = doc.Caret;
    // A caret at offset 0 stands behind the closing break, so the rule is in the paragraph before.
    // Otherwise the rule ends the caret's own paragraph.
    TakeNextStyle(doc, caret.Offset == 0 ? caret.Par - 1 : caret.Par);
    doc.Caret = doc.GetPostActions().Caret = caret;
  });
}

// The dialog starts from the first selected rule, and its result goes to all of them whole,
// replacing whatever set the others apart. Cancelling, or leaving the first one's properties as
// they were, makes no undo step.
void Format(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TList<TShape*> rules = GetSelectedRules(doc);
  if (rules.IsEmpty()) return;
  TShapeProps props = rules[0]->Props;
  if (!CommandHost.EditHorizRule(props, GetWidestText(doc)) || props == rules[0]->Props) return;
  InitHorizRuleProps(props);
  std::vector<TShapeChange> changes;
  for (TShape* rule : rules) changes.push_back({rule, props});
  const TUndoNameScope name(doc, ukHorizRule);
  doc.Do.FormatShapes(changes);
}

void Select(const TCommandCall& call) { SelectShapes(call.Doc(), GetSelectedRules(call.Doc())); }
void Delete(const TCommandCall& call) { DeleteShapes(call.Doc(), GetSelectedRules(call.Doc())); }

}  // namespace

// The settings hold them as a file would.
TShapeProps GetDefaultRuleProps() {
  // The stored properties are wrapped in a minimal RTF picture and read by a scratch document, so
  // they go through the same reader as a file. When that gives no shape, plain properties are the
  // start, and both ways end in InitHorizRuleProps.
  TDoc source;
  const std::string text = LastChoices.HRProps + "{\\sp{\\sn fHorizRule}{\\sv 1}}";
  const bool read = source.LoadBytes("{\\rtf1\\ansi {\\pict{\\*\\picprop" + text + "}}}") && source.Shapes.Count() > 0;
  TShapeProps props = read ? source.Shapes[0]->Props : TShapeProps();
  InitHorizRuleProps(props);
  return props;
}

// Select and Delete ask only for a document: with no rule selected they pass on an empty list,
// which does nothing.
void AddRuleCommands() {
  static const TCommand commands[] = {
      {{cmInsertRule}, With<&TCommandHost::EditHorizRule, NeedsText>, Insert},
      {{cmRuleFormat}, With<&TCommandHost::EditHorizRule>, Format},
      {{cmSelectRule}, NeedsDocument, Select},
      {{cmDeleteRule}, NeedsDocument, Delete},
  };
  AddCommands(commands);
}
