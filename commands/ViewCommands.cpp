// What the windows of documents show, and how large.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "foundation/settings/ColorModes.h"
#include "platform/System.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"

namespace {

// --- Zoom. The parameter of the zoom box: percent, or a kind of zoom in the upper half.

constexpr int ZoomBox = 206100, FirstPreset = 6170;

// The mode is set before GetFitZoom is called, which gets no argument and has to take it from the
// document. The percentage counts only with zmPercent, so callers pass 0 for the other modes.
void SetZoom(TDoc& doc, TZoomMode mode, int percent) {
  doc.ZoomMode = mode;
  doc.SetZoom(mode == zmPercent ? percent : doc.GetFitZoom());
  if (doc.Window) doc.Window->UpdateSize();
}

// The upper 16 bits are the mode, the lower 16 the percentage: 150 gives mode 0 and 150 percent,
// 0x20000 gives mode 2 and an unused 0. The clamp keeps a stray upper half within the known modes.
void RunZoomBox(const TCommandCall& call) {
  SetZoom(call.Doc(), static_cast<TZoomMode>(std::clamp(call.Param.Value >> 16, 0, int{zmTwoPages})),
          call.Param.Value & 0xFFFF);
}

// Page width, text width, whole pages, two pages, 100 %.
TZoomMode PresetOf(int id) { return static_cast<TZoomMode>((id - FirstPreset + 1) % 5); }

// The target is tested first in these checks, because call.Doc() needs one.
TDisabledReason NeedsPages(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().IsDraft() ? drNotPageLayout : Enabled;
}

// Less strict than NeedsPages: of the draft views, only the one without layout is refused.
TDisabledReason CanFitText(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().ViewMode == vmDraftNoLayout ? drDraftNoLayout : Enabled;
}

// Numbers 6170 to 6173 map to modes 1 to 4, and 6174 wraps round to (4 + 1) % 5 = 0. That last one
// also needs a zoom of exactly 100, since other percentages share its mode.
TCheckState HasPreset(const TCommandCall& call) {
  if (!call.Target) return csOff;
  const TDoc& doc = call.Doc();
  const TZoomMode preset = PresetOf(call.Id);
  return doc.ZoomMode == preset && (preset != zmPercent || doc.Zoom == 100) ? csOn : csOff;
}

void StepZoom(const TCommandCall& call) {
  constexpr int step = 10;
  const bool in = call.Id == 6196;
  // A document form does its own zooming, here without a point to zoom at; for other windows the
  // zoom moves by 10, say from 100 to 110 or 90.
  if (auto* form = dynamic_cast<TDocForm*>(call.Doc().Window)) return form->ZoomAtPoint(nullptr, in, step);
  SetZoom(call.Doc(), zmPercent, call.Doc().Zoom + (in ? step : -step));
}

// --- Kinds of view

TDisabledReason NotInPreview(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().PrintPreview ? drPrintPreview : Enabled;
}

// In print preview that reason is given, even if the view would be refused for lack of pages as
// well.
TDisabledReason NeedsPagesNotInPreview(const TCommandCall& call) {
  const TDisabledReason reason = NotInPreview(call);
  return reason == Enabled ? NeedsPages(call) : reason;
}

TViewMode ViewModeOf(int id) { return id == 8100 ? vmDraftPartial : id == 8101 ? vmPageLayout : vmDraftNoLayout; }

// --- Options that all documents share

// What changes with an option.
enum TEffect { efPaint, efArrangePages, efWindows };

// Ties a command number to its bit in ViewOptions.Flags and to the work that a change of this bit
// causes.
struct TOption {
  int Id;
  uint32_t Flag;  // TViewFlag
  TEffect Effect;
};
constexpr TOption Options[] = {
    {6000, voFormattingMarks, efPaint},
    {6020, voMarginLimits, efPaint},
    {8110, voHideWhiteSpace, efArrangePages},
    {16100, voGridlines, efPaint},
};
// The result of the search is used without a test, so each number registered with ToggleOption or
// HasOption must have a row in Options.
const TOption& OptionOf(int id) {
  return *std::find_if(std::begin(Options), std::end(Options), [&](const TOption& option) { return option.Id == id; });
}

// Without a list of documents from the host, only the target is served, and without a target
// nothing happens.
void ForEachDocument(const TCommandCall& call, const std::function<void(TDoc&)>& work) {
  if (!CommandHost.Documents) return call.Target ? work(call.Doc()) : void();
  for (TDoc* doc : CommandHost.Documents()) work(*doc);
}

void ToggleOption(const TCommandCall& call) {
  const TOption& option = OptionOf(call.Id);
  // The flags are shared by all documents, so the bit is flipped once, outside the loop; inside,
  // it would flip back with each second document.
  ViewOptions.Flags ^= option.Flag;
  ForEachDocument(call, [&](TDoc& doc) {
    if (option.Effect == efArrangePages) {
      // Pages are arranged first, because scrolling to the caret and its pixel position depend on
      // the new layout.
      doc.ArrangePages();
      doc.ScrollCaretIntoView();
      doc.UpdateCaretPixelPos();
    }
    doc.Repaint();
  });
}

TCheckState HasOption(const TCommandCall& call) {
  const bool on = ViewOptions.Flags & OptionOf(call.Id).Flag;
  // Number 8110 is shown the other way round: its flag hides the white space, and the command is
  // checked while the flag is clear.
  return on != (call.Id == 8110) ? csOn : csOff;
}

// --- Bars of the window

constexpr uint8_t BarOf(int id) { return id == 6080 ? 1 : 2; }

void ToggleScrollBar(const TCommandCall& call) {
  // Each bar has its own bit, so flipping one leaves the other: from 3, command 6080 gives 2 and
  // command 6081 gives 1.
  NormalControls.ScrollBars ^= BarOf(call.Id);
  ForEachDocument(call, [](TDoc& doc) {
    if (auto* form = dynamic_cast<TDocForm*>(doc.Window)) form->Relayout();
  });
}

TCheckState HasScrollBar(const TCommandCall& call) { return NormalControls.ScrollBars & BarOf(call.Id) ? csOn : csOff; }

void ToggleStatusBar(const TCommandCall& call) {
  NormalControls.StatusBar = !NormalControls.StatusBar;
  CommandHost.RelayoutWindows();
}

void ToggleFullScreen(const TCommandCall& call) {
  CommandHost.SetFullScreen(!CommandHost.IsFullScreen());
  PlayEventSound(esFullScreen);
}

// --- Light on the text around the caret, the rest in the dark

TDisabledReason IsSpotOn(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().SpotMode ? Enabled : drSpotOff;
}

// Serves two commands: 8120 switches both ways, while 8122 is enabled by IsSpotOn and so can only
// switch off. The mode is changed before the pages are arranged and the caret is brought to the
// middle, so both steps work with the new state.
void ToggleSpot(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  doc.SpotMode = !doc.SpotMode;
  doc.InvalidateSpot();
  doc.ArrangePages();
  doc.UpdateCaretPixelPos();
  doc.ScrollCaretIntoView(spMiddle);
  doc.Repaint();
}

// --- Colours of the interface: as the desktop has them, light, dark, the user's own

constexpr int AutomaticColors = 8139;

void SetColors(const TCommandCall& call) {
  TColorModes& modes = ColorModes();
  modes.FollowSystem = call.Id == AutomaticColors;
  // Numbers after AutomaticColors count the modes from 0: 8140 is mode 0, 8141 mode 1, 8142 mode
  // 2. When following the desktop, the answer of DesktopIsDark serves as the index, 0 for light
  // and 1 for dark.
  SelectColorMode(modes.FollowSystem ? DesktopIsDark() : call.Id - AutomaticColors - 1);
  // Current is read only after SelectColorMode has run, so the interface colour is that of the
  // mode just chosen.
  SetInterfaceColor(modes.Modes[modes.Current].InterfaceColor);
  ForEachDocument(call, [](TDoc& doc) { doc.Repaint(); });
}

TCheckState HasColors(const TCommandCall& call) {
  const TColorModes& modes = ColorModes();
  // While the desktop is followed only the automatic entry is checked, not the mode that happens
  // to be in use.
  const int current = modes.FollowSystem ? AutomaticColors : AutomaticColors + 1 + modes.Current;
  return call.Id == current ? csOn : csOff;
}

}  // namespace

void AddViewCommands() {
  using Host = TCommandHost;
  // The functions for check marks test the target or the host's functions themselves where they
  // need them, and do not rely on the check for availability.
  static const TCommand commands[] = {
      {{ZoomBox}, NeedsDocument, RunZoomBox},
      {{6170, 6172, 6173},
       NeedsPages,
       [](const TCommandCall& call) { SetZoom(call.Doc(), PresetOf(call.Id), 0); },
       HasPreset},
      {{6171}, CanFitText, [](const TCommandCall& call) { SetZoom(call.Doc(), zmTextWidth, 0); }, HasPreset},
      {{6174}, NeedsDocument, [](const TCommandCall& call) { SetZoom(call.Doc(), zmPercent, 100); }, HasPreset},
      {{6195, 6196}, NeedsDocument, StepZoom},
      {{6160}, With<&Host::DropDown>, [](const TCommandCall&) { CommandHost.DropDown(ZoomBox); }},
      {{8100, 8101, 8102},
       NotInPreview,
       [](const TCommandCall& call) { call.Doc().SetViewMode(ViewModeOf(call.Id)); },
       [](const TCommandCall& call) {
         return call.Target && call.Doc().ViewMode == ViewModeOf(call.Id) ? csOn : csOff;
       }},
      {{6000, 16100}, NotInPreview, ToggleOption, HasOption},
      {{6020, 8110}, NeedsPagesNotInPreview, ToggleOption, HasOption},
      {{6080, 6081}, NeedsDocument, ToggleScrollBar, HasScrollBar},
      {{6140},
       With<&Host::RelayoutWindows, Always>,
       ToggleStatusBar,
       [](const TCommandCall&) { return NormalControls.StatusBar ? csOn : csOff; }},
      {{8120},
       NotInPreview,
       ToggleSpot,
       [](const TCommandCall& call) { return call.Target && call.Doc().SpotMode ? csOn : csOff; }},
      {{8122}, IsSpotOn, ToggleSpot},
      {Numbers(AutomaticColors, AutomaticColors + 3), Always, SetColors, HasColors},
      {{7000},
       With<&Host::SetFullScreen, With<&Host::IsFullScreen, Always>>,
       ToggleFullScreen,
       [](const TCommandCall&) { return CommandHost.IsFullScreen && CommandHost.IsFullScreen() ? csOn : csOff; }},
  };
  AddCommands(commands);
}
