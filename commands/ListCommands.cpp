// Bulleted, numbered and outline lists.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "ui/docwindow/MouseTools.h"

namespace {

// The values are the command numbers themselves, so call.Id can be compared with them directly.
enum TListCommand : int { Bullets = 9320, Numbered = 9321, Outline = 9322 };

// The list and level of the selected paragraphs: null and Unset where they differ.
struct TSelectedList {
  TAutoList* List = nullptr;
  int32_t Level = Unset;
  bool Mixed = false;
  explicit TSelectedList(const TDoc& doc) {
    // Three cases: Unset when the paragraphs differ, 0 when none has a list, otherwise the handle
    // of their common list. List is null in the first two, and Mixed tells them apart.
    const int32_t handle = doc.CaretParFormat[ppList];
    Mixed = handle == Unset;
    if (!Mixed && handle) List = TAutoList::FromHandle(static_cast<uint32_t>(handle));
    Level = doc.CaretParFormat[ppListLevel];
  }
};

// What the toolbar's buttons begin. Further levels of the first two come with the first paragraph that needs them.
TAutoList MakeDefinition(int command) {
  static constexpr char16_t bullet = u'\u2022';
  TAutoList list;
  list.SingleLevel = command != Outline;
  std::u16string numbers;
  for (int i = 0; i < TAutoList::LevelCount; i++) {
    TListLevel& level = list.Levels[static_cast<size_t>(i)];
    // The text grows by two characters a level: at i = 2 it holds the codes 0, 1 and 2, each with
    // a full stop behind it. The first character has code 0, so the string must be handled by its
    // length and not as zero-terminated.
    numbers += static_cast<char16_t>(i);
    numbers += u'.';
    level.NumberStyle = command == Bullets ? nsBullet : nsArabic;
    level.NumberText = command == Bullets ? std::u16string(1, bullet) : numbers;
    // The number begins at 360 * (i + 1) in every kind of list, and only the room for it differs.
    // At i = 2 an outline has hanging 720, left indent 1080 + 720 = 1800 and first line -720, so
    // it begins at 1080; the others have 1440 and -360, again 1080.
    const int32_t hanging = command == Outline ? 360 + 180 * i : 360;
    level.ParFormat = {{ppLeftIndent, 360 * (i + 1) + hanging}, {ppFirstIndent, -hanging}};
  }
  return list;
}

TDisabledReason CanFormatList(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  // List buttons are off while the format painter is the mouse tool.
  if (GetMouseTool() == mtFormatPainter) return drFormatPainter;
  const TSelectedList selected(call.Doc());
  // A list that belongs to a style isn't changed from here.
  return selected.List && call.Doc().IsStyleList(*selected.List) ? drStyleList : Enabled;
}

TCheckState HasList(const TCommandCall& call) {
  if (!call.Target) return csOff;
  const TSelectedList selected(call.Doc());
  if (selected.Mixed) return csMixed;
  if (!selected.List) return csOff;
  // Outline looks at the list as a whole, so differing levels don't matter to it. The other two
  // look at the level and need a common one.
  if (call.Id == Outline) return selected.List->SingleLevel ? csOff : csOn;
  if (selected.Level == Unset) return csMixed;
  // On a level with bullets Bullets is on and Numbered off; on any other level it is the reverse.
  return selected.List->IsBulletLevel(selected.Level) == (call.Id == Bullets) ? csOn : csOff;
}

void ToggleList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Mixed counts as on: if only some of the selected paragraphs have a list, the first click
  // removes it. Clicking Numbered on a bulleted list finds csOff and puts the new list in its
  // place.
  if (HasList(call) != csOff) return doc.Do.RemoveListFormat();
  if (call.Id == Bullets) PlayEventSound(esBullets);
  doc.Do.ApplyAutoList(MakeDefinition(call.Id));
}

// --- Levels

TDisabledReason CanStepLevel(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  // Even numbers go up, towards level 0, and odd ones down. The action in the table uses the same
  // rule.
  const bool up = call.Id % 2 == 0;
  const TDoc& doc = call.Doc();
  for (const TFragment& range : doc.NewSelectionFragment()) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const int32_t level = doc.Pars[par]->Format[ppListLevel];
      // One paragraph that can still move is enough to enable the command.
      if (doc.Pars[par]->GetList() && (up ? level > 0 : level < TAutoList::LevelCount - 1)) return Enabled;
    }
  }
  return up ? drTopListLevel : drBottomListLevel;
}

// --- One list

TDisabledReason NeedsList(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  // Paragraphs of different lists leave List null, so they count as having no list.
  return TSelectedList(call.Doc()).List ? Enabled : drNoList;
}

TDisabledReason NeedsOwnList(const TCommandCall& call) {
  const TDisabledReason reason = NeedsList(call);
  // NeedsList comes first, so a missing list is reported before a painter or a style list.
  return reason == Enabled ? CanFormatList(call) : reason;
}

std::vector<int> ParagraphsOf(TDoc& doc, const TAutoList& list) {
  // The search stays in the story with the caret.
  const TFragment story = doc.GetCaretStoryRange();
  return doc.CollectListParagraphs(list, story.Start.Par, story.End.Par);
}

// The nearest list before the selection that looks the same.
TAutoList* FindEarlierList(TDoc& doc, const TAutoList& list) {
  const int first = doc.GetCaretStoryRange().Start.Par;
  // Goes backwards, so the nearest match wins. The list itself is skipped, because its own earlier
  // paragraphs would otherwise always fit.
  for (int par = doc.GetFirstSelectedPar() - 1; par >= first; par--) {
    TAutoList* other = doc.Pars[par]->GetList();
    if (other && other != &list && other->Equals(list)) return other;
  }
  return nullptr;
}

TDisabledReason CanBeginList(const TCommandCall& call) {
  const TDisabledReason reason = NeedsOwnList(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  // The list must have a paragraph before the selection; otherwise there is nothing to part from.
  return ParagraphsOf(doc, *TSelectedList(doc).List).front() < doc.GetFirstSelectedPar() ? Enabled : drFirstOfList;
}

TDisabledReason CanContinueList(const TCommandCall& call) {
  const TDisabledReason reason = NeedsOwnList(call);
  if (reason != Enabled) return reason;
  return FindEarlierList(call.Doc(), *TSelectedList(call.Doc()).List) ? Enabled : drNoEarlierList;
}

// From the selected paragraph on, the list counts anew, or goes on with an earlier one.
void RejoinList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Not null here, since the tests paired with this action demand a list.
  TAutoList& list = *TSelectedList(doc).List;
  const bool begins = call.Id == 9350;
  TAutoList* other = begins ? nullptr : FindEarlierList(doc, list);
  // Collected before the change, because each paragraph that gets the new handle leaves the old
  // list.
  std::vector<int> pars = ParagraphsOf(doc, list);
  // With list paragraphs 3, 5, 8 and 9 and a selection from 8, beginning anew moves 8 and 9 and
  // leaves 3 and 5. Going on with an earlier list moves all four.
  if (begins) std::erase_if(pars, [&](int par) { return par < doc.GetFirstSelectedPar(); });
  // The new list and the formatting of all paragraphs run within one action.
  doc.Do.Run(daSplitAutoList, [&] {
    if (!other) {
      other = doc.NewAutoList();
      other->AssignWithPictures(list, doc);
    }
    for (const int par : pars)
      doc.FormatParagraphs(doc.GetParRange(par), {{ppList, static_cast<int32_t>(other->Handle())}});
  });
}

void SelectList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TSelectedList selected(doc);
  TCompoundFragment fragments;
  for (const int par : ParagraphsOf(doc, *selected.List)) {
    // 9562 and 9563 take the whole list, 9564 and 9565 only the paragraphs on the level of the
    // selection.
    const bool anyLevel = call.Id <= 9563;
    if (anyLevel || doc.Pars[par]->Format[ppListLevel] == selected.Level) fragments.Gather(doc.GetParRange(par));
  }
  doc.NormalizeSelection(fragments);
  doc.Selection = fragments;
  doc.SelectionChanged();
  doc.Repaint();
}

}  // namespace

void AddListCommands() {
  // Several actions use the selected list without a test of their own. They lean on the condition
  // beside them, so an entry must not get a weaker one.
  static const TCommand commands[] = {
      {{Bullets, Numbered, Outline}, CanFormatList, ToggleList, HasList},
      {{9340, 9341, 9342, 9343},
       CanStepLevel,
       [](const TCommandCall& call) { call.Doc().Do.StepListLevel(call.Id % 2 == 0 ? -1 : 1); }},
      {{9350}, CanBeginList, RejoinList},
      {{9351}, CanContinueList, RejoinList},
      {{9380, 9381},
       NeedsList,
       [](const TCommandCall& call) { call.Doc().Do.ListNumbersToText(*TSelectedList(call.Doc()).List); }},
      {{9535, 9536}, NeedsOwnList, [](const TCommandCall& call) { call.Doc().Do.RemoveListFormat(); }},
      {{9562, 9563, 9564, 9565}, NeedsList, SelectList},
  };
  AddCommands(commands);
}
