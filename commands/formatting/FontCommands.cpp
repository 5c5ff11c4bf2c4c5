// Formats of characters. While the format painter is in hand, most of these commands change what it carries instead of
// the text.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/view/CaretFormat.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "ui/FontCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

bool IsPainting() { return GetMouseTool() == mtFormatPainter; }
// Both the marks on the commands and the toggles read through this, so they follow the painter
// while it is in hand and the text otherwise.
TCharFormat CurrentFormat(TDoc& doc) { return IsPainting() ? TypingTool.Format : doc.GetCaretCharFormat(); }
// A change to the painter starts from what it already carries, or its other properties would be
// lost. A change to the text starts empty, so that just the properties set afterwards are
// requested.
TCharFormat NewRequest() { return IsPainting() ? TypingTool.Format : TCharFormat(); }

void Apply(TDoc& doc, TCharFormat request) {
  // The painter takes the request whole, and the text is left alone.
  if (IsPainting()) {
    TypingTool.Format = request;
    return;
  }
  // Drops what the text already has, comparing with the whole selection if there is one and with
  // the caret's format if not.
  UnsetEqualCharProps(request,
                      doc.HasSelection() ? doc.GetCommonCharFormat(GetTextToFormat(doc)) : doc.GetCaretCharFormat());
  // Language is kept out of font changes to the text; EditLanguage therefore calls FormatFont
  // itself.
  request[cpLanguage] = Unset;
  doc.Do.FormatFont(request);
}

void Apply(TDoc& doc, TCharProp prop, int32_t value) {
  TCharFormat request = NewRequest();
  request[prop] = value;
  Apply(doc, request);
}

// --- Attributes that are switched on and off

struct TAttribute {
  // One command that gives Prop the value On. Several commands may share a property with different
  // values, as the underlines do, and a Sound of 0 means silence.
  int Id;
  TCharProp Prop;
  int32_t On = 1;
  std::vector<TCharProp> Excludes = {};  // go when this one comes
  int Sound = 0;
};
const TAttribute Attributes[] = {
    {cmBold, cpBold, 1, {}, esBold},
    {cmItalic, cpItalic, 1, {}, esItalic},
    {cmUnderline, cpUnderline, ulSingle, {}, esUnderline},
    {cmUnderlineWords, cpUnderline, ulWords, {}, esUnderline},
    {cmUnderlineDouble, cpUnderline, ulDouble, {}, esUnderline},
    {cmUnderlineDotted, cpUnderline, ulDotted, {}, esUnderline},
    {cmUnderlineDash, cpUnderline, ulDash, {}, esUnderline},
    {cmUnderlineDotDash, cpUnderline, ulDotDash, {}, esUnderline},
    {cmUnderlineWave, cpUnderline, ulWave, {}, esUnderline},
    {cmUnderlineLongDash, cpUnderline, ulLongDash, {}, esUnderline},
    {cmUnderlineDoubleWave, cpUnderline, ulDoubleWave, {}, esUnderline},
    {cmUnderlineHeavyWave, cpUnderline, ulWaveHeavy, {}, esUnderline},
    {cmStrikeout, cpStrikeout, 1, {cpDoubleStrikeout}},
    {cmDoubleStrikeout, cpDoubleStrikeout, 1, {cpStrikeout}},
    {cmSuperscript, cpVertPos, vpSuperscript},
    {cmSubscript, cpVertPos, vpSubscript},
    {cmSmallCaps, cpSmallCaps, 1, {cpAllCaps}},
    {cmAllCaps, cpAllCaps, 1, {cpSmallCaps}},
    {cmShadow, cpShadow, 1, {cpEmboss, cpEngrave}},
};
// The id must be in the table, as the result is used without a test. AddFontCommands ensures this
// by registering Toggle and IsOn for just the ids found there.
const TAttribute& AttributeOf(int id) {
  return *std::find_if(std::begin(Attributes), std::end(Attributes), [&](const TAttribute& a) { return a.Id == id; });
}

// Mixed text gets the attribute. The painter can also carry "without", or say nothing about it.
void Toggle(const TCommandCall& call) {
  const TAttribute& attribute = AttributeOf(call.Id);
  const int32_t now = CurrentFormat(call.Doc())[attribute.Prop];
  TCharFormat request = NewRequest();
  // In text, 1 becomes 0, while 0 and Unset become 1. The painter goes round three states: 1, then
  // 0, then Unset, then 1 again. A different value of the same property is replaced: double
  // underline on singly underlined text gives ulDouble, not 0.
  request[attribute.Prop] = IsPainting() && now == 0 ? Unset : now == attribute.On ? 0 : attribute.On;
  // Rivals are switched off when the attribute comes, not when it goes: adding strikeout sets
  // double strikeout to 0, but removing it leaves double strikeout out of the request.
  if (request[attribute.Prop] == attribute.On) {
    for (const TCharProp excluded : attribute.Excludes) request[excluded] = 0;
  }
  if (attribute.Sound) PlayEventSound(attribute.Sound);
  Apply(call.Doc(), request);
}

TCheckState IsOn(const TCommandCall& call) {
  // Marks can be asked for without a document, and the format can't be read then.
  if (!call.Target) return csOff;
  const TAttribute& attribute = AttributeOf(call.Id);
  const int32_t now = CurrentFormat(call.Doc())[attribute.Prop];
  // For the painter, the mixed mark means that it says nothing about this property.
  return now == Unset ? csMixed : now == attribute.On ? csOn : csOff;
}

// --- Steps

TDisabledReason CanStep(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  // A step depends on the value the text already has, which the painter can't know, so these
  // commands are refused while it is in hand.
  return reason == Enabled && IsPainting() ? drFormatPainter : reason;
}

struct TStep {
  int Id, Delta;
  TCharProp Prop;
};
// Delta is either a signed amount or one of the named steps for sizes, which StepCharProperty
// tells apart by value.
constexpr TStep Steps[] = {
    {cmPointSmaller, -2, cpSize},
    {cmPointLarger, 2, cpSize},
    {cmSmallerSize, StepToSmallerSize, cpSize},
    {cmLargerSize, StepToLargerSize, cpSize},
    {cmCondense, -2, cpSpacing},
    {cmSpaceOut, 2, cpSpacing},
    {cmRaiseText, 1, cpOffset},
    {cmLowerText, -1, cpOffset},
};

void Step(const TCommandCall& call) {
  for (const TStep& step : Steps) {
    if (step.Id == call.Id) call.Doc().Do.StepCharProperty(step.Delta, step.Prop);
  }
}

TDisabledReason CanShrink(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  if (doc.IsDraft()) return drNotPageLayout;
  // The count of pages is trusted only once the layout is complete. Until then the command stays
  // enabled, even if a single page has been laid out so far.
  return doc.IsLayoutComplete() && doc.PageCount() <= 1 ? "le document actif n'a qu'une seule page" : Enabled;
}

void Shrink(const TCommandCall& call) {
  call.Doc().LeaveHeaderFooter();
  call.Doc().Do.ShrinkOnePage();
}

// --- Dialogs, copies, colours

void EditFormat(const TCommandCall& call) {
  TCharFormat format = CurrentFormat(call.Doc());
  format[cpLanguage] = Unset;
  if (!CommandHost.EditCharFormat(call.Doc(), format)) return;
  // Drops what the user left as the dialog first showed it, so that unchanged values aren't forced
  // on a mixed selection. The painter keeps the full format, because Apply replaces everything it
  // carries.
  if (!IsPainting()) UnsetEqualCharProps(format, call.Doc().GetCaretCharFormat());
  Apply(call.Doc(), format);
}

void EditLanguage(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Read from the text even while the painter is in hand, since the result goes to the text as
  // well.
  int32_t language = doc.GetCaretCharFormat()[cpLanguage];
  if (!CommandHost.AskLanguage(language)) return;
  const TUndoNameScope name(doc, ukLanguage);
  doc.Do.FormatFont({{cpLanguage, language}});
}

TDisabledReason CanPasteFormat(const TCommandCall& call) {
  const TDisabledReason reason = CanStep(call);
  return reason == Enabled && TypingTool.Format.IsClear()
             ? "aucune mise en forme de police de caractères n'a été copiée"
             : reason;
}

// The colour in use; once more on the same selection takes it away.
void ApplyColor(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TCharProp prop = call.Id == cmHighlight ? cpHighlight : cpColor;
  const TDocColor color = call.Id == cmHighlight ? LastChoices.HiliteCol : LastChoices.FontCol;
  // Taking the colour away needs a selection. If the selected text already has the colour in use,
  // the request holds AutoColor instead; with a bare caret the colour is set again.
  const bool again = doc.HasSelection() && CurrentFormat(doc)[prop] == color;
  const TCharFormat request{{prop, again ? AutoColor : color}};
  // Only the font colour can go to the painter. Highlighting goes to the text even while the
  // painter is in hand.
  if (prop == cpColor && IsPainting()) return Apply(doc, prop, request[prop]);
  doc.Do.FormatFont(request);
  if (prop == cpHighlight) doc.ClearSelection();  // which would hide it
}

// --- Fonts and sizes that were typed or chosen in a list

void SetFont(const TCommandCall& call) {
  // An empty name makes the painter say nothing about the font. For text, the name goes on to
  // ValidateFont.
  if (IsPainting() && call.Param.Text.empty()) return Apply(call.Doc(), cpFont, Unset);
  int32_t font = CurrentFormat(call.Doc())[cpFont];
  // A name that is not accepted changes nothing.
  if (FontManager->ValidateFont(font, call.Param.Text)) Apply(call.Doc(), cpFont, font);
}

void SetValue(const TCommandCall& call) {
  constexpr std::pair<int, TCharProp> props[] = {{cmSetSize, cpSize},
                                                 {cmSetFontColor, cpColor},
                                                 {cmSetUnderline, cpUnderline},
                                                 {cmSetUnderlineColor, cpUnderlineColor}};
  for (const auto& [id, prop] : props) {
    if (id == call.Id) Apply(call.Doc(), prop, call.Param.Value);
  }
}

}  // namespace

void AddFontCommands() {
  using Host = TCommandHost;
  // The ids come from the tables above, so a new row in Attributes or Steps is registered without
  // a change here.
  std::vector<int> attributes, steps;
  for (const TAttribute& attribute : Attributes) attributes.push_back(attribute.Id);
  for (const TStep& step : Steps) steps.push_back(step.Id);
  const TCommand commands[] = {
      {attributes, CanFormatText, Toggle, IsOn},
      {steps, CanStep, Step},
      {{cmFontDialog}, With<&Host::EditCharFormat, CanFormatText>, EditFormat},
      {{cmCopyFont}, CanStep, [](const TCommandCall& call) { TypingTool.Format = GetFormatToCopy(call.Doc()); }},
      {{cmPasteFont}, CanPasteFormat, [](const TCommandCall& call) { Apply(call.Doc(), TypingTool.Format); }},
      {{cmOpenFontList},
       With<&Host::DropDown, CanFormatText>,
       [](const TCommandCall&) { CommandHost.DropDown(cmSetFont); }},
      {{cmOpenSizeList},
       With<&Host::DropDown, CanFormatText>,
       [](const TCommandCall&) { CommandHost.DropDown(cmSetSize); }},
      {{cmUnderlineColor},
       With<&Host::DropDown, CanFormatText>,
       [](const TCommandCall& call) { CommandHost.DropDown(call.Id); }},
      {{cmScaleFont},
       With<&Host::AskFontScale, CanStep>,
       [](const TCommandCall& call) {
         // The dialog starts with the last percentage, which is replaced only if the user accepts.
         int percent = LastChoices.FntScale;
         if (!CommandHost.AskFontScale(percent)) return;
         LastChoices.FntScale = percent;
         // The percentage travels inside the delta: 120 percent is passed as StepToLargerSize +
         // 120, so the bare constant keeps its own meaning as a plain step.
         call.Doc().Do.StepCharProperty(StepToLargerSize + percent, cpSize);
       }},
      {{cmShrinkByPage}, CanShrink, Shrink},
      {{cmResetFont}, CanStep, [](const TCommandCall& call) { call.Doc().Do.ResetToStyle(true); }},
      {{cmLanguage}, With<&Host::AskLanguage, CanFormatText>, EditLanguage},
      {{cmClearLanguages}, Always, [](const TCommandCall&) { GetLangManager().History.clear(); }},
      {{cmHighlight, cmFontColor}, CanFormatText, ApplyColor},
      {{cmSetFont}, CanFormatText, SetFont},
      {{cmSetSize, cmSetFontColor, cmSetUnderline, cmSetUnderlineColor}, CanFormatText, SetValue},
  };
  AddCommands(commands);
}
