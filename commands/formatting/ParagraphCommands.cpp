// Formats of paragraphs, and styles. While the format painter is in hand, some of these commands change what it carries
// instead of the text.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/formatting/CopiedParFormat.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/formatting/StyleLook.h"
#include "foundation/core/Host.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

constexpr int32_t UsualSpace = 240, UsualIndent = 720, IndentStep = 360;

bool IsPainting() { return GetMouseTool() == mtFormatPainter; }
TParFormat CurrentFormat(const TDoc& doc) {
  if (!IsPainting()) return doc.GetCaretParFormat();
  return ParFormatClipboard.Valid ? ParFormatClipboard.Format : TParFormat();
}

// Apply replaces the painter's whole paragraph format by the request, so a request for the painter
// starts from what it carries. One for the text names just the properties to change.
TParFormat NewRequest(const TDoc& doc) { return IsPainting() ? CurrentFormat(doc) : TParFormat(); }

void Apply(TDoc& doc, TParFormat request) {
  if (IsPainting()) return ParFormatClipboard.Copy(request, {});
  // Values that the whole text has in common already are taken out, which leaves those that change
  // something.
  UnsetEqualParProps(request, doc.GetCommonParFormat(GetTextToFormat(doc)));
  doc.Do.FormatParagraphs(request);
}

// The painter drops what it carries already.
void Choose(TDoc& doc, std::initializer_list<std::pair<TParProp, int32_t>> values) {
  TParFormat request = NewRequest(doc);
  // The first pair decides for the rest: a painter that carries a line spacing of 360 and gets
  // one-and-a-half again loses both the spacing and its multiple. For the text the request is
  // still empty here, so the values are set.
  const bool drop = request[values.begin()->first] == values.begin()->second;
  for (const auto& [prop, value] : values) request.Set(prop, drop ? Unset : value);
  Apply(doc, request);
}

TDisabledReason WithoutPainter(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  return reason == Enabled && IsPainting() ? drFormatPainter : reason;
}

TCheckState Compare(const TCommandCall& call, TParProp prop, int32_t on) {
  if (!call.Target) return csOff;
  const int32_t now = CurrentFormat(call.Doc())[prop];
  return now == Unset ? csMixed : now == on ? csOn : csOff;
}

// --- Alignment, line spacing

void Align(const TCommandCall& call) {
  // The alignment commands must follow one another in the order of the ppAlignment values and of
  // the sounds. The check mark in the table of commands subtracts in the same way.
  const int alignment = call.Id - cmAlignLeft;
  PlayEventSound(esAlignment + alignment);
  Choose(call.Doc(), {{ppAlignment, alignment}});
}

int32_t SpacingOf(int id) { return id == cmSingleSpacing ? 240 : id == cmOneAndHalfSpacing ? 360 : 480; }

void SpaceLines(const TCommandCall& call) {
  Choose(call.Doc(), {{ppLineSpacing, SpacingOf(call.Id)}, {ppLineSpacingMultiple, 1}});
}

TCheckState HasLineSpacing(const TCommandCall& call) {
  // A spacing of 240 means single just when ppLineSpacingMultiple is 1. With 0 the command shows
  // as off, and with mixed values as mixed, whatever the spacing is.
  const TCheckState multiple = Compare(call, ppLineSpacingMultiple, 1);
  return multiple == csOn ? Compare(call, ppLineSpacing, SpacingOf(call.Id)) : multiple;
}

// --- Indents and space around

struct TStep {
  int Id, Delta;
  TParStep What;
};
// The steps of space have no distance of their own: Delta is 0 and What gives the direction.
// AddParagraphCommands takes the ids from here, so a new row needs no other entry there.
constexpr TStep Steps[] = {
    {cmIndent, IndentStep, psIndent},          {cmUnindent, -IndentStep, psIndent},
    {cmHangMore, IndentStep, psHangingIndent}, {cmHangLess, -IndentStep, psHangingIndent},
    {cmLessSpaceBefore, 0, psLessBefore},      {cmMoreSpaceBefore, 0, psMoreBefore},
    {cmLessSpaceAfter, 0, psLessAfter},        {cmMoreSpaceAfter, 0, psMoreAfter},
};

void Step(const TCommandCall& call) {
  for (const TStep& step : Steps) {
    // This goes straight to the document and past Apply, so these commands must stay disabled
    // while the painter is in hand.
    if (step.Id == call.Id) call.Doc().Do.StepParProperty(step.Delta, step.What);
  }
}

void ToggleFirstIndent(const TCommandCall& call) {
  // A hanging indent counts as none: -360 becomes 720, just as 0 does, while a positive indent of
  // whatever size becomes 0.
  Apply(call.Doc(), {{ppFirstIndent, CurrentFormat(call.Doc())[ppFirstIndent] < 1 ? UsualIndent : 0}});
}

void ToggleSpace(const TCommandCall& call) {
  const TParFormat now = CurrentFormat(call.Doc());
  const bool before = call.Id != cmSpaceAfter, after = call.Id != cmSpaceBefore;
  // Space is taken away only if every side that is asked for has exactly 240. With 240 before and
  // 0 after, cmSpaceAround first gives both 240, and the next call gives both 0.
  const bool there = (!before || now[ppSpaceBefore] == UsualSpace) && (!after || now[ppSpaceAfter] == UsualSpace);
  TParFormat request;
  if (before) request.Set(ppSpaceBefore, there ? 0 : UsualSpace);
  if (after) request.Set(ppSpaceAfter, there ? 0 : UsualSpace);
  Apply(call.Doc(), request);
}

// --- What keeps lines and paragraphs together

constexpr TParProp Flags[] = {ppKeepWithNext, ppKeepTogether, ppPageBreakBefore, ppWidowControl, ppContextualSpacing};

void ToggleFlag(const TCommandCall& call) {
  const TParProp prop = Flags[call.Id - cmFirstParagraphFlag];
  const int32_t now = CurrentFormat(call.Doc())[prop];
  TParFormat request = NewRequest(call.Doc());
  // In the painter a carried 1 becomes 0, and a carried 0 is dropped, so that it no longer says
  // anything about this flag. In the text, 1 and 0 take turns.
  request.Set(prop, IsPainting() && now == 0 ? Unset : now <= 0);
  Apply(call.Doc(), request);
}

TCheckState HasFlag(const TCommandCall& call) { return Compare(call, Flags[call.Id - cmFirstParagraphFlag], 1); }

// --- Dialogs and copies

template <auto Dialog>
void Edit(const TCommandCall& call) {
  TParFormat format = CurrentFormat(call.Doc());
  if (!(CommandHost.*Dialog)(call.Doc(), format)) return;
  // What the dialog left as it was is taken out, so just the user's changes reach the paragraphs.
  // The painter needs the whole format, because Apply replaces what it carries.
  if (!IsPainting()) UnsetEqualParProps(format, call.Doc().GetCaretParFormat());
  Apply(call.Doc(), format);
}

void EditTabs(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  int32_t interval = doc.DefaultTabInterval;
  int table = doc.GetCaretParFormat()[ppTabs];
  const int32_t stop = call.Id == cmTabsAtStop ? call.Param.Value : Unset;
  // The interval is the document's and the table the paragraphs'. The dialog gets local copies, so
  // cancelling it changes neither.
  if (CommandHost.EditTabs(doc, interval, table, stop)) doc.Do.FormatTabs(interval, table);
}

TDisabledReason CanPaste(const TCommandCall& call) {
  const TDisabledReason reason = WithoutPainter(call);
  return reason == Enabled && !ParFormatClipboard.Valid ? "aucune mise en forme de paragraphe n'a été copiée" : reason;
}

// --- Styles

TDisabledReason HasOneStyle(const TCommandCall& call) {
  const TDisabledReason reason = WithoutPainter(call);
  return reason == Enabled && call.Doc().GetCaretParFormat()[ppStyle] == Unset
             ? "la sélection contient des paragraphes associés à des styles différents"
             : reason;
}

// Directly, not through a style that has it.
bool IsListUsedOutsideSelection(TDoc& doc, int32_t list) {
  const TCompoundFragment selection = NewSelectionFragment(doc);
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const TStyle* style = doc.Pars[par]->GetStyle();
    if (doc.Pars[par]->Format[ppList] != list || (style && style->ParFormat[ppList] == list)) continue;
    // Both ends belong to a range: one from paragraph 2 to 4 holds 2, 3 and 4, even where just a
    // part of them is selected.
    const auto holds = [&](const TFragment& range) { return range.Start.Par <= par && par <= range.End.Par; };
    if (std::none_of(selection.begin(), selection.end(), holds)) return true;
  }
  return false;
}

// A new one, which looks like the selection. It takes no list away from other paragraphs.
void AddStyle(TDoc& doc, std::u16string_view name, bool apply) {
  TStyleChange change(doc.Styles);
  TStyle& style = *change.Styles.NewStyle();
  const int index = change.Styles.Count() - 1;
  style.StoredName = style.DisplayName = name;
  style.BasedOn = std::max(-1, doc.GetCaretParFormat()[ppStyle]);
  SetStyleLook(change.Styles, index, doc);
  const int next = style.BasedOn >= 0 ? doc.Styles[style.BasedOn]->NextStyle : -1;
  // A base style that is followed by itself would lead away from the new one, which then follows
  // itself instead: base 3 with next 3 gives the style at index 12 a next of 12, but base 3 with
  // next 0 gives 0.
  style.NextStyle = next >= 0 && next != style.BasedOn ? next : index;
  // This needs the look that SetStyleLook has set. If paragraphs elsewhere have the list directly,
  // the style gets a copy of its levels under a new handle, and theirs stays apart from the style.
  if (style.HasList() && IsListUsedOutsideSelection(doc, style.ParFormat[ppList])) {
    TAutoList* copy = doc.NewAutoList();
    copy->AssignLevels(*TAutoList::FromHandle(static_cast<uint32_t>(style.ParFormat[ppList])));
    style.ParFormat.Set(ppList, static_cast<int32_t>(copy->Handle()));
  }
  change.Changed(index);
  if (apply) change.ApplyStyle = index;
  doc.Do.ModifyStyles(std::move(change));
}

bool AskToAddStyle(const std::u16string& name) {
  return ::Host().ShowMessageBox(
             "Le style \"" + WideToUtf8(name) +
                 "\" ne se trouve pas dans la liste des styles du document. Voulez-vous l'y ajouter en utilisant les "
                 "caractéristiques de mise en forme du texte sélectionné ?",
             bkConfirmation, bbYes | bbNo) == mrYes;
}

void SetStyle(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  std::u16string name = call.Param.Text;
  const int known = doc.Styles.IndexOfDisplayName(name);
  if (name.empty()) {
    // An empty name is normal while the selection has several styles, so the message comes just
    // when there is a single one.
    if (!IsPainting() && doc.GetCaretParFormat()[ppStyle] != Unset)
      ::Host().ShowMessageBox("Cette valeur ne peut pas être vide", bkInformation, bbOk);
  } else if (const int index = known >= 0 ? known : doc.Styles.FindStyle(name); index >= 0) {
    name = doc.Styles[index]->DisplayName;
    if (!IsPainting()) doc.Do.ApplyStyle(index);
  } else {
    if (!AskToAddStyle(name)) return;
    AddStyle(doc, name, !IsPainting());
  }
  // From here on the painter is in hand: its character and paragraph formats are emptied and it
  // gets the style's name alone, so an empty name clears it. Answering No above leaves it as it
  // was.
  if (!IsPainting()) return;
  TypingTool.Format = {};
  ParFormatClipboard.Copy({}, name);
}

void SetOutlineLevel(const TCommandCall& call) {
  call.Doc().Do.SetOutlineLevel(std::clamp(call.Param.Value, 0, BodyText));
}

}  // namespace

void AddParagraphCommands() {
  using Host = TCommandHost;
  std::vector<int> steps;
  for (const TStep& step : Steps) steps.push_back(step.Id);
  // Rows under WithoutPainter act on the document directly or build their request from nothing,
  // which would wipe what the painter carries. An action that changes formats may take
  // CanFormatText just when it handles the painter, as Choose, ToggleFlag, Edit and SetStyle do.
  const TCommand commands[] = {
      {{cmParagraph}, With<&Host::EditParFormat, CanFormatText>, Edit<&Host::EditParFormat>},
      {{cmCopyParagraphFormat}, WithoutPainter, [](const TCommandCall& call) { CopyParagraphFormat(call.Doc()); }},
      {{cmPasteParagraphFormat}, CanPaste, [](const TCommandCall& call) { PasteParagraphFormat(call.Doc()); }},
      {{cmOpenStyleList},
       With<&Host::DropDown, CanFormatText>,
       [](const TCommandCall&) { CommandHost.DropDown(cmSetStyle); }},
      {{cmAlignLeft, cmAlignCenter, cmAlignRight, cmJustify},
       CanFormatText,
       Align,
       [](const TCommandCall& call) { return Compare(call, ppAlignment, call.Id - cmAlignLeft); }},
      {steps, WithoutPainter, Step},
      {{cmFirstLineIndent}, WithoutPainter, ToggleFirstIndent},
      {{cmSingleSpacing, cmOneAndHalfSpacing, cmDoubleSpacing}, CanFormatText, SpaceLines, HasLineSpacing},
      {{cmSpacingMenu},
       With<&Host::DropDown, WithoutPainter>,
       [](const TCommandCall&) { CommandHost.DropDown(cmSpacingMenu); }},
      {{cmSpaceBefore, cmSpaceAfter, cmSpaceAround}, WithoutPainter, ToggleSpace},
      {{cmResetParagraph}, WithoutPainter, [](const TCommandCall& call) { call.Doc().Do.ResetToStyle(false); }},
      {Numbers(cmKeepWithNext, cmContextualSpacing), CanFormatText, ToggleFlag, HasFlag},
      {{cmTabs, cmTabsAtStop}, With<&Host::EditTabs, WithoutPainter>, EditTabs},
      {{cmBorders}, With<&Host::EditBorders, CanFormatText>, Edit<&Host::EditBorders>},
      {{cmStylesDialog},
       With<&Host::EditStyles, WithoutPainter>,
       [](const TCommandCall& call) { CommandHost.EditStyles(call.Doc()); }},
      {{cmUpdateStyle}, HasOneStyle, [](const TCommandCall& call) { call.Doc().Do.UpdateStyle(); }},
      {{cmSetStyle}, CanFormatText, SetStyle},
      {{cmSetOutlineLevel}, WithoutPainter, SetOutlineLevel},
  };
  AddCommands(commands);
}
