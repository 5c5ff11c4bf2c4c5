// What the windows show: the zoom, the kind of view, marks, rulers and bars, two panes, the full screen, the spot, and
// the colours of the interface.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/StateFlags.h"
#include "document/view/ReadingPlace.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/System.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"

namespace {

// --- Zoom. The parameter of the zoom box: percent, or a kind of zoom in the upper half.

void SetZoom(TDoc& doc, TZoomMode mode, int percent) {
  // GetFitZoom takes no parameter, so the mode has to be in the document before it is called. For
  // any mode but zmPercent the percentage is ignored, and callers pass 0.
  doc.ZoomMode = mode;
  doc.SetZoom(mode == zmPercent ? percent : doc.GetFitZoom());
  if (doc.Window) doc.Window->UpdateSize();
}

void RunZoomBox(const TCommandCall& call) {
  // 0x20064 gives mode 2 and 100 percent. The mode is clamped, so that a stray number can't become
  // a value outside the enumeration; the percentage is passed on as it is.
  SetZoom(call.Doc(), static_cast<TZoomMode>(std::clamp(call.Param.Value >> 16, 0, int{zmTwoPages})),
          call.Param.Value & 0xFFFF);
}

void AskZoom(const TCommandCall& call) {
  int mode = call.Doc().ZoomMode, percent = call.Doc().Zoom;
  // The dialog changes the two local values, and they reach the document only when it is accepted.
  if (CommandHost.AskZoom(call.Doc(), mode, percent)) SetZoom(call.Doc(), static_cast<TZoomMode>(mode), percent);
}

void OpenZoomList(const TCommandCall&) {
  // When the zoom box can't be opened, the dialog takes its place.
  if (!CommandHost.DropDown(cmSetZoom)) ExecuteCommand(cmZoomOptions);
}

TZoomMode PresetOf(int id) {
  if (id == cmZoomActualSize) return zmPercent;
  static_assert(cmZoomTextWidth - cmZoomPageWidth == zmTextWidth - zmPageWidth);  // and so on, to two pages
  // The ids from page width to two pages must run in the order of the modes: cmZoomPageWidth + 1
  // gives zmPageWidth + 1. The actual size stands outside that row and is handled first.
  return static_cast<TZoomMode>(id - cmZoomPageWidth + zmPageWidth);
}

TDisabledReason NeedsPages(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().IsDraft() ? drNotPageLayout : Enabled;
}

TDisabledReason CanFitText(const TCommandCall& call) {
  // Refuses only the draft without layout, whereas NeedsPages goes by IsDraft.
  return !call.Target ? drNoDocument : call.Doc().ViewMode == vmDraftNoLayout ? drDraftNoLayout : Enabled;
}

TCheckState HasPreset(const TCommandCall& call) {
  if (!call.Target) return csOff;
  const TDoc& doc = call.Doc();
  const TZoomMode preset = PresetOf(call.Id);
  // The actual size is marked only for a zoom set as a percentage: at 120 percent it is off, and
  // so it is when fitting the page happens to give 100.
  return doc.ZoomMode == preset && (preset != zmPercent || doc.Zoom == 100) ? csOn : csOff;
}

void StepZoom(const TCommandCall& call) {
  constexpr int step = 10;
  const bool in = call.Id == cmZoomIn;
  // A document window does its own zooming, here without a point to hold on to. Elsewhere the
  // percentage moves by the step, from 100 to 110 or 90, which also ends a zoom that fits the
  // page.
  if (auto* form = dynamic_cast<TDocForm*>(call.Doc().Window)) return form->ZoomAtPoint(nullptr, in, step);
  SetZoom(call.Doc(), zmPercent, call.Doc().Zoom + (in ? step : -step));
}

// --- Kinds of view

TDisabledReason NotInPreview(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().PrintPreview ? drPrintPreview : Enabled;
}

TDisabledReason NeedsPagesNotInPreview(const TCommandCall& call) {
  // The preview is named first as the reason, even when the view has no pages either.
  const TDisabledReason reason = NotInPreview(call);
  return reason == Enabled ? NeedsPages(call) : reason;
}

TViewMode ViewModeOf(int id) {
  return id == cmDraftView ? vmDraftPartial : id == cmPageView ? vmPageLayout : vmDraftNoLayout;
}

void SetViewMode(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Choosing the current view again must not end the editing of a header or lay the text out anew.
  if (doc.ViewMode == ViewModeOf(call.Id)) return;
  if (doc.EditedField) doc.ToggleHeaderFooterEditing();  // drafts show no headers
  // Taken after header editing has ended, so that it is a place in the main text, and before the
  // view changes.
  TReadingPlace place(doc);
  {
    // The inner block ends these flags before Repaint, so that painting is no longer locked when
    // it is asked for.
    const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfPaintLocked});
    doc.SetViewMode(ViewModeOf(call.Id));
    place.Restore();
  }
  doc.Repaint();
}

// --- Options that all documents share

TViewFlag FlagOf(int id) {
  // Any id not named here falls through to the gridlines, so a new option needs a line of its own.
  // The flag for white space says the opposite of its command: it hides.
  return id == cmFormattingMarks ? voFormattingMarks
         : id == cmMarginLimits  ? voMarginLimits
         : id == cmWhiteSpace    ? voHideWhiteSpace
                                 : voGridlines;
}

void ForEachDocument(const TCommandCall& call, const std::function<void(TDoc&)>& work) {
  // A host that lists no documents leaves only the target to work on, if there is one.
  if (!CommandHost.Documents) {
    if (call.Target) work(call.Doc());
    return;
  }
  for (TDoc* doc : CommandHost.Documents()) {
    work(*doc);
    // Set after the work for each listed document, because a change of shared options reaches its
    // other pane too.
    doc->StateFlags.set(sfInactivePaneStale);
  }
}

void ToggleOption(const TCommandCall& call) {
  ViewOptions.Flags ^= FlagOf(call.Id);
  ForEachDocument(call, [](TDoc& doc) { doc.Repaint(); });
}

// Pages without white space have no headers, so they are made anew.
void ToggleWhiteSpace(const TCommandCall& call) {
  ViewOptions.Flags ^= voHideWhiteSpace;
  ForEachDocument(call, [](TDoc& doc) {
    // The place is taken while the old pages still exist and restored once they are freed. Header
    // editing has to end in between, since the header being edited may go with its page.
    TReadingPlace place(doc);
    if (doc.EditedField) doc.ToggleHeaderFooterEditing();
    doc.FreePages();
    place.Restore();
    doc.Repaint();
  });
}

TCheckState HasOption(const TCommandCall& call) {
  const bool on = ViewOptions.Flags & FlagOf(call.Id);
  // The comparison turns the answer round for white space alone: with voHideWhiteSpace set, true
  // != true gives csOff; with it clear, false != true gives csOn.
  return on != (call.Id == cmWhiteSpace) ? csOn : csOff;
}

// --- Bars of the window

constexpr uint8_t BarOf(int id) { return id == cmHorizontalScrollBar ? vcHorizontalBar : vcVerticalBar; }

// The preview before printing has bars of its own.
TViewControls& ControlsOf(const TCommandCall& call) {
  // Without a document the normal set answers, so the check marks of rulers and scroll bars can be
  // asked for at any time.
  return call.Target && call.Doc().PrintPreview ? PreviewControls : NormalControls;
}

template <TFullScreenElement Element, TDisabledReason (*Test)(const TCommandCall&)>
TDisabledReason UnlessFullScreen(const TCommandCall& call) {
  // The full screen comes first as the reason; Test is asked only while the element isn't hidden
  // by it. As a template parameter, Test makes each pairing a plain function that fits into the
  // command table.
  return HiddenByFullScreen(Element) ? drFullScreen : Test(call);
}

TDisabledReason CanScrollSideways(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (call.Doc().ViewMode == vmDraftNoLayout) return drDraftNoLayout;
  const auto* form = dynamic_cast<TDocForm*>(call.Doc().Window);
  // A window of another kind gets the same answer as a text that fits.
  return form && form->IsTextWiderThanView() ? Enabled : "le document tient dans la largeur de sa fenêtre";
}

void RelayoutAll(const TCommandCall& call) {
  ForEachDocument(call, [](TDoc& doc) {
    // Windows of other kinds, and documents without one, are passed over: the cast gives null for
    // both.
    if (auto* form = dynamic_cast<TDocForm*>(doc.Window)) form->Relayout();
  });
}

void ToggleScrollBar(const TCommandCall& call) {
  // The bars are shared by all documents, so all windows are laid out again and not only the
  // target's.
  ControlsOf(call).ScrollBars ^= BarOf(call.Id);
  RelayoutAll(call);
}

// Returns a reference, so that ToggleRuler can flip the very value that HasRuler reads.
bool& RulerOf(const TCommandCall& call) {
  return call.Id == cmRuler ? ControlsOf(call).HorizontalRuler : ControlsOf(call).VerticalRuler;
}

void ToggleRuler(const TCommandCall& call) {
  RulerOf(call) = !RulerOf(call);
  RelayoutAll(call);
}

TCheckState HasRuler(const TCommandCall& call) { return RulerOf(call) ? csOn : csOff; }

TDisabledReason CanShowVerticalRuler(const TCommandCall& call) {
  // Asked before NeedsPages, so that a draft without layout is given as the reason in its own
  // words.
  const TDisabledReason reason = CanFitText(call);
  return reason == Enabled ? NeedsPages(call) : reason;
}

TCheckState HasScrollBar(const TCommandCall& call) {
  return ControlsOf(call).ScrollBars & BarOf(call.Id) ? csOn : csOff;
}

void ToggleStatusBar(const TCommandCall& call) {
  // Always the normal set, even during a preview, unlike the rulers and scroll bars.
  NormalControls.StatusBar = !NormalControls.StatusBar;
  CommandHost.RelayoutWindows();
}

void ToggleWideStatusBar(const TCommandCall&) {
  ViewOptions.Flags ^= voWideStatusBar;
  CommandHost.RelayoutWindows();
}

// --- Two panes

TSplitView& SplitOf(const TCommandCall& call) { return static_cast<TDocForm*>(call.Doc().Window)->Split; }

TDisabledReason NeedsWindow(const TCommandCall& call) {
  // SplitOf casts without testing, so every command that uses it has to be guarded by this test or
  // by NeedsSplit.
  return call.Target && dynamic_cast<TDocForm*>(call.Doc().Window) ? Enabled : drNoDocument;
}

TDisabledReason NeedsSplit(const TCommandCall& call) {
  // NeedsWindow has to be asked first, because SplitOf relies on a document with a window of the
  // right kind.
  return NeedsWindow(call) != Enabled ? drNoDocument
         : SplitOf(call).IsOn()       ? Enabled
                                      : "le fractionnement est désactivé";
}

void ToggleSplit(const TCommandCall& call) {
  // This command toggles, and as the preview is on, it closes it; the split then works on the
  // ordinary view.
  if (call.Doc().PrintPreview) ExecuteCommand(cmPrintPreview);
  SplitOf(call).Toggle();
}

void TurnSplit(const TCommandCall& call) {
  const bool beside = call.Id == cmSplitVertically;
  SplitOf(call).SetSideBySide(beside);
  // The direction is kept in the options as well as in this window's split.
  ViewOptions.Flags = beside ? ViewOptions.Flags | voSplitVertically : ViewOptions.Flags & ~voSplitVertically;
}

TCheckState IsSplitSo(const TCommandCall& call) {
  if (NeedsSplit(call) != Enabled) return csOff;
  // cmSplit is marked whenever there are two panes. Of the two directions just one is: panes side
  // by side mark cmSplitVertically, others cmSplitHorizontally.
  return call.Id == cmSplit || SplitOf(call).IsSideBySide() == (call.Id == cmSplitVertically) ? csOn : csOff;
}

TViewFlag SplitFlagOf(int id) { return id == cmDimInactivePane ? voDimInactivePane : voLinksInOtherPane; }

void ToggleSplitOption(const TCommandCall& call) {
  ViewOptions.Flags ^= SplitFlagOf(call.Id);
  RelayoutAll(call);
}

// --- The toolbars: whether they show, at which side, in which style. Each choice is a row of commands.

TDisabledReason ShowsToolbars(const TCommandCall&) {
  return ViewOptions.ToolbarsShown ? Enabled : "les barres d'outils sont masquées";
}

TDisabledReason CanMoveToolbars(const TCommandCall& call) {
  // Hidden toolbars are left to ShowsToolbars, so that their being hidden is the reason given, and
  // not their style.
  return ViewOptions.ToolbarsShown && ViewOptions.ClassicToolbars
             ? "les barres d'outils de style classique restent en haut de la fenêtre"
             : ShowsToolbars(call);
}

void ChooseForToolbars(const TCommandCall& call) {
  // The rows are tested from the highest ids down, so the ids must rise from mode to side to
  // style. The distance from the start of its row is the value stored: cmFirstToolbarSide + 1 sets
  // side 1.
  if (call.Id >= cmPartitionedToolbars) {
    ViewOptions.ClassicToolbars = call.Id == cmClassicToolbars;
  } else if (call.Id >= cmFirstToolbarSide) {
    ViewOptions.ToolbarsSide = static_cast<uint8_t>(call.Id - cmFirstToolbarSide);
  } else {
    ViewOptions.ToolbarsShown = static_cast<uint8_t>(call.Id - cmFirstToolbarMode);
  }
  CommandHost.RelayoutWindows();
}

TCheckState IsChosenForToolbars(const TCommandCall& call) {
  // One test serves all three rows, since an id can match only within its own. ClassicToolbars
  // adds 0 or 1, so cmClassicToolbars has to follow directly on cmPartitionedToolbars.
  const bool chosen = call.Id == cmFirstToolbarMode + ViewOptions.ToolbarsShown ||
                      call.Id == cmFirstToolbarSide + ViewOptions.ToolbarSide() ||
                      call.Id == cmPartitionedToolbars + ViewOptions.ClassicToolbars;
  return chosen ? csOn : csOff;
}

template <TDisabledReason (*Test)(const TCommandCall&)>
constexpr auto ForToolbars = With<&TCommandHost::RelayoutWindows, UnlessFullScreen<feToolbars, Test>>;

// --- Full screen

void ToggleFullScreen(const TCommandCall& call) {
  CommandHost.SetFullScreen(!FullScreenMode);
  PlayEventSound(esFullScreen);
}

// --- Light on the text around the caret, the rest in the dark

TDisabledReason IsSpotOn(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().SpotMode ? Enabled : "le spot est éteint";
}

// A centred spot has room above the first page and below the last.
void ChangeSpot(TDoc& doc, bool on) {
  // The place is taken before the pages move and restored after. SpotMode has to change before
  // ArrangePages, which gives the pages their room by it.
  TReadingPlace place(doc);
  doc.SpotMode = on;
  doc.ArrangePages();
  place.Restore();
  doc.InvalidateSpot();
  doc.Repaint();
  if (doc.Window) doc.Window->RecreateCaret();
}

bool EditSpotOptions(const TCommandCall& call) {
  // Cleared before the dialog opens, so that ToggleSpot brings it up by itself only once, even if
  // the user gives it up.
  ViewOptions.Spotlight &= ~soNeverAsked;
  if (!CommandHost.EditSpotOptions(ViewOptions.Spotlight, ViewOptions.SpotlightH)) return false;
  ForEachDocument(call, [](TDoc& doc) {
    // Documents whose spot is on already go through the change again, to be arranged by the new
    // options; the others are left alone.
    if (doc.SpotMode) ChangeSpot(doc, true);
  });
  return true;
}

void ToggleSpot(const TCommandCall& call) {
  // Without a dialog in the host there is nothing to ask, and the spot is switched at once.
  const bool first = ViewOptions.Spotlight & soNeverAsked && CommandHost.EditSpotOptions;
  // Giving up that first dialog leaves the spot as it was.
  if (!first || EditSpotOptions(call)) ChangeSpot(call.Doc(), !call.Doc().SpotMode);
}

// --- Colours of the interface: as the desktop has them, light, dark, the user's own

void SetColors(const TCommandCall& call) {
  TColorModes& modes = ColorModes();
  modes.FollowSystem = call.Id == cmAutomaticColors;
  // DesktopIsDark counts as 0 or 1, the same numbers that cmLightColors and the id after it give,
  // so light has to be the first mode and dark the second.
  SelectColorMode(modes.FollowSystem ? DesktopIsDark() : call.Id - cmLightColors);
  // Reads modes.Current, and so has to follow SelectColorMode.
  SetInterfaceColor(modes.Modes[modes.Current].InterfaceColor);
  ForEachDocument(call, [](TDoc& doc) { doc.Repaint(); });
}

TCheckState HasColors(const TCommandCall& call) {
  const TColorModes& modes = ColorModes();
  // While the desktop is followed only the automatic entry is marked, although Current then names
  // the light or the dark mode.
  const int current = modes.FollowSystem ? cmAutomaticColors : cmLightColors + modes.Current;
  return call.Id == current ? csOn : csOff;
}

}  // namespace

void AddViewCommands() {
  using Host = TCommandHost;
  // Some commands share a handler that toggles and differ only in their test: cmRemoveSplit and
  // cmSpotOff are enabled only while there is something to switch off, so for them toggling always
  // means off.
  static const TCommand commands[] = {
      {{cmSetZoom}, NeedsDocument, RunZoomBox},
      {{cmZoomPageWidth, cmZoomWholePages, cmZoomTwoPages},
       NeedsPages,
       [](const TCommandCall& call) { SetZoom(call.Doc(), PresetOf(call.Id), 0); },
       HasPreset},
      {{cmZoomTextWidth}, CanFitText, [](const TCommandCall& call) { SetZoom(call.Doc(), zmTextWidth, 0); }, HasPreset},
      {{cmZoomActualSize},
       NeedsDocument,
       [](const TCommandCall& call) { SetZoom(call.Doc(), zmPercent, 100); },
       HasPreset},
      {{cmZoomOut, cmZoomIn}, NeedsDocument, StepZoom},
      {{cmOpenZoomList}, With<&Host::DropDown>, OpenZoomList},
      {{cmZoomOptions}, With<&Host::AskZoom>, AskZoom},
      {{cmDraftView, cmPageView, cmPlainDraftView},
       NotInPreview,
       SetViewMode,
       [](const TCommandCall& call) {
         // Without a target none of the views is marked; the test has to come before Doc().
         return call.Target && call.Doc().ViewMode == ViewModeOf(call.Id) ? csOn : csOff;
       }},
      {{cmFormattingMarks, cmGridlines}, NotInPreview, ToggleOption, HasOption},
      {{cmMarginLimits}, NeedsPagesNotInPreview, ToggleOption, HasOption},
      {{cmWhiteSpace}, NeedsPagesNotInPreview, ToggleWhiteSpace, HasOption},
      {{cmHorizontalScrollBar}, UnlessFullScreen<feScrollBars, CanScrollSideways>, ToggleScrollBar, HasScrollBar},
      {{cmVerticalScrollBar}, UnlessFullScreen<feScrollBars, NeedsDocument>, ToggleScrollBar, HasScrollBar},
      {{cmRuler}, UnlessFullScreen<feRulers, CanFitText>, ToggleRuler, HasRuler},
      {{cmVerticalRuler}, UnlessFullScreen<feRulers, CanShowVerticalRuler>, ToggleRuler, HasRuler},
      {{cmSplit}, NeedsWindow, ToggleSplit, IsSplitSo},
      {{cmRemoveSplit}, NeedsSplit, ToggleSplit},
      {{cmSwapPanes}, NeedsSplit, [](const TCommandCall& call) { SplitOf(call).SwapPanes(); }},
      {{cmSwitchPane}, NeedsSplit, [](const TCommandCall& call) { SplitOf(call).SwitchPane(false); }},
      {{cmSplitOptions},
       With<&Host::DropDown, NeedsSplit>,
       [](const TCommandCall& call) { CommandHost.DropDown(call.Id); }},
      {{cmSplitHorizontally, cmSplitVertically}, NeedsSplit, TurnSplit, IsSplitSo},
      {{cmDimInactivePane, cmLinksInOtherPane},
       NeedsSplit,
       ToggleSplitOption,
       [](const TCommandCall& call) { return ViewOptions.Flags & SplitFlagOf(call.Id) ? csOn : csOff; }},
      {{cmStatusBar},
       With<&Host::RelayoutWindows, UnlessFullScreen<feStatusBar, Always>>,
       ToggleStatusBar,
       [](const TCommandCall&) { return NormalControls.StatusBar ? csOn : csOff; }},
      {{cmWideStatusBar},
       With<&Host::RelayoutWindows>,
       ToggleWideStatusBar,
       [](const TCommandCall&) { return ViewOptions.Flags & voWideStatusBar ? csOn : csOff; }},
      {{cmHideToolbars, cmShowToolbars, cmAutoHideToolbars},
       ForToolbars<Always>,
       ChooseForToolbars,
       IsChosenForToolbars},
      {{cmToolbarsTop, cmToolbarsLeft, cmToolbarsRight},
       ForToolbars<CanMoveToolbars>,
       ChooseForToolbars,
       IsChosenForToolbars},
      {{cmPartitionedToolbars, cmClassicToolbars}, ForToolbars<ShowsToolbars>, ChooseForToolbars, IsChosenForToolbars},
      {{cmSpot},
       NotInPreview,
       ToggleSpot,
       [](const TCommandCall& call) { return call.Target && call.Doc().SpotMode ? csOn : csOff; }},
      {{cmSpotOptions}, With<&Host::EditSpotOptions, Always>, [](const TCommandCall& call) { EditSpotOptions(call); }},
      {{cmSpotOff}, IsSpotOn, ToggleSpot},
      {Numbers(cmAutomaticColors, cmCustomColors), Always, SetColors, HasColors},
      {{cmFullScreen},
       With<&Host::SetFullScreen, Always>,
       ToggleFullScreen,
       [](const TCommandCall&) { return FullScreenMode ? csOn : csOff; }},
  };
  AddCommands(commands);
}
