// Formats of characters. While the format painter is in hand, most of these commands change what it carries instead of
// the text.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Languages.h"
#include "foundation/text/Encoding.h"
#include "ui/docwindow/MouseTools.h"

namespace {

bool IsPainting() { return GetMouseTool() == mtFormatPainter; }
const TCharFormat& CurrentFormat(const TDoc& doc) { return IsPainting() ? TypingTool.Format : doc.CaretCharFormat; }
TCharFormat NewRequest() { return IsPainting() ? TypingTool.Format : TCharFormat(); }

void Apply(TDoc& doc, TCharFormat request) {
  if (IsPainting()) {
    TypingTool.Format = request;
    return;
  }
  UnsetEqualCharProps(request, doc.CaretCharFormat);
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
  int Id;
  TCharProp Prop;
  int32_t On = 1;
  std::vector<TCharProp> Excludes = {};  // go when this one comes
  int Sound = 0;
};
const TAttribute Attributes[] = {
    {12120, cpBold, 1, {}, esBold},
    {12140, cpItalic, 1, {}, esItalic},
    {12160, cpUnderline, ulSingle, {}, esUnderline},
    {12161, cpUnderline, ulWords, {}, esUnderline},
    {12162, cpUnderline, ulDouble, {}, esUnderline},
    {12163, cpUnderline, ulDotted, {}, esUnderline},
    {12164, cpUnderline, ulDash, {}, esUnderline},
    {12165, cpUnderline, ulDotDash, {}, esUnderline},
    {12166, cpUnderline, ulWave, {}, esUnderline},
    {12167, cpUnderline, ulLongDash, {}, esUnderline},
    {12168, cpUnderline, ulDoubleWave, {}, esUnderline},
    {12169, cpUnderline, ulWaveHeavy, {}, esUnderline},
    {12170, cpStrikeout, 1, {cpDoubleStrikeout}},
    {12171, cpDoubleStrikeout, 1, {cpStrikeout}},
    {12180, cpVertPos, vpSuperscript},
    {12200, cpVertPos, vpSubscript},
    {12210, cpSmallCaps, 1, {cpAllCaps}},
    {12215, cpAllCaps, 1, {cpSmallCaps}},
    {12285, cpShadow, 1, {cpEmboss, cpEngrave}},
};
const TAttribute& AttributeOf(int id) {
  return *std::find_if(std::begin(Attributes), std::end(Attributes), [&](const TAttribute& a) { return a.Id == id; });
}

// Mixed text gets the attribute. The painter can also carry "without", or say nothing about it.
void Toggle(const TCommandCall& call) {
  const TAttribute& attribute = AttributeOf(call.Id);
  const int32_t now = CurrentFormat(call.Doc())[attribute.Prop];
  TCharFormat request = NewRequest();
  request[attribute.Prop] = IsPainting() && now == 0 ? Unset : now == attribute.On ? 0 : attribute.On;
  if (request[attribute.Prop] == attribute.On) {
    for (const TCharProp excluded : attribute.Excludes) request[excluded] = 0;
  }
  if (attribute.Sound) PlayEventSound(attribute.Sound);
  Apply(call.Doc(), request);
}

TCheckState IsOn(const TCommandCall& call) {
  if (!call.Target) return csOff;
  const TAttribute& attribute = AttributeOf(call.Id);
  const int32_t now = CurrentFormat(call.Doc())[attribute.Prop];
  return now == Unset ? csMixed : now == attribute.On ? csOn : csOff;
}

// --- Steps

TDisabledReason CanStep(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  return reason == Enabled && IsPainting() ? drFormatPainter : reason;
}

struct TStep {
  int Id, Delta;
  TCharProp Prop;
};
constexpr TStep Steps[] = {
    {12220, -2, cpSize},
    {12240, 2, cpSize},
    {12260, StepToSmallerSize, cpSize},
    {12280, StepToLargerSize, cpSize},
    {12340, -2, cpSpacing},
    {12360, 2, cpSpacing},
    {12380, 1, cpOffset},
    {12400, -1, cpOffset},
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
  return doc.IsLayoutComplete() && doc.PageCount() <= 1 ? drOnePage : Enabled;
}

void Shrink(const TCommandCall& call) {
  call.Doc().LeaveHeaderFooter();
  call.Doc().Do.ShrinkOnePage();
}

// --- Dialogs, copies, colours

void EditFormat(const TCommandCall& call) {
  TCharFormat format = CurrentFormat(call.Doc());
  format[cpLanguage] = Unset;
  if (CommandHost.EditCharFormat(call.Doc(), format)) Apply(call.Doc(), format);
}

void EditLanguage(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  int32_t language = doc.CaretCharFormat[cpLanguage];
  if (!CommandHost.AskLanguage(language)) return;
  const TUndoNameScope name(doc, ukLanguage);
  doc.Do.FormatFont({{cpLanguage, language}});
}

TDisabledReason CanPasteFormat(const TCommandCall& call) {
  const TDisabledReason reason = CanStep(call);
  return reason == Enabled && TypingTool.Format.IsClear() ? drNoFontCopied : reason;
}

// The colour in use; once more on the same selection takes it away.
void ApplyColor(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TCharProp prop = call.Id == 12500 ? cpHighlight : cpColor;
  const TDocColor color = call.Id == 12500 ? GeneralOptions.HiliteCol : GeneralOptions.FontCol;
  const bool again = doc.HasSelection() && CurrentFormat(doc)[prop] == color;
  const TCharFormat request{{prop, again ? AutoColor : color}};
  if (prop == cpColor && IsPainting()) return Apply(doc, prop, request[prop]);
  doc.Do.FormatFont(request);
  if (prop == cpHighlight) doc.ClearSelection();  // which would hide it
}

// --- Fonts and sizes that were typed or chosen in a list

void SetFont(const TCommandCall& call) {
  if (IsPainting() && call.Param.Text.empty()) return Apply(call.Doc(), cpFont, Unset);
  int32_t font = CurrentFormat(call.Doc())[cpFont];
  if (FontManager->ValidateFont(font, call.Param.Text)) Apply(call.Doc(), cpFont, font);
}

void SetValue(const TCommandCall& call) {
  constexpr std::pair<int, TCharProp> props[] = {
      {212200, cpSize}, {212300, cpColor}, {212400, cpUnderline}, {212500, cpUnderlineColor}};
  for (const auto& [id, prop] : props) {
    if (id == call.Id) Apply(call.Doc(), prop, call.Param.Value);
  }
}

}  // namespace

void AddFontCommands() {
  using Host = TCommandHost;
  std::vector<int> attributes, steps;
  for (const TAttribute& attribute : Attributes) attributes.push_back(attribute.Id);
  for (const TStep& step : Steps) steps.push_back(step.Id);
  const TCommand commands[] = {
      {attributes, CanFormatText, Toggle, IsOn},
      {steps, CanStep, Step},
      {{12000}, With<&Host::EditCharFormat, CanFormatText>, EditFormat},
      {{12020}, CanStep, [](const TCommandCall& call) { TypingTool.Format = call.Doc().CaretCharFormat; }},
      {{12040}, CanPasteFormat, [](const TCommandCall& call) { Apply(call.Doc(), TypingTool.Format); }},
      {{12060}, With<&Host::DropDown, CanFormatText>, [](const TCommandCall&) { CommandHost.DropDown(212100); }},
      {{12080}, With<&Host::DropDown, CanFormatText>, [](const TCommandCall&) { CommandHost.DropDown(212200); }},
      {{12150}, With<&Host::DropDown, CanFormatText>, [](const TCommandCall& call) { CommandHost.DropDown(call.Id); }},
      {{12300},
       With<&Host::AskFontScale, CanStep>,
       [](const TCommandCall& call) {
         int percent = GeneralOptions.FntScale;
         if (!CommandHost.AskFontScale(percent)) return;
         GeneralOptions.FntScale = percent;
         call.Doc().Do.StepCharProperty(StepToLargerSize + percent, cpSize);
       }},
      {{12310}, CanShrink, Shrink},
      {{12320}, CanStep, [](const TCommandCall& call) { call.Doc().Do.ResetToStyle(true); }},
      {{12440}, With<&Host::AskLanguage, CanFormatText>, EditLanguage},
      {{12600}, Always, [](const TCommandCall&) { GetLangManager().History.clear(); }},
      {{12500, 12520}, CanFormatText, ApplyColor},
      {{212100}, CanFormatText, SetFont},
      {{212200, 212300, 212400, 212500}, CanFormatText, SetValue},
  };
  AddCommands(commands);
}
