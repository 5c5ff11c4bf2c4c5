// What the user wants to see: in documents, round them, and in print preview. See Options.h.
#pragma once

#include <concepts>
#include <cstdint>

enum TViewFlag : uint32_t {  // View.Flags
  voCenterDraft = 0x2,
  voGridlines = 0x4,       // of tables
  voHideWhiteSpace = 0x8,  // between pages
  voMarginLimits = 0x20,
  voFormattingMarks = 0x40,
  voFileExtensions = 0x80,  // on the document bar
  voHideDocBarForOne = 0x100,
  voHoverPreviews = 0x200,  // on the control board
  voSortDocBar = 0x400,
  voLevelDocButtons = 0x800,  // at the left or right they are not turned
  voSplitVertically = 0x1000,
  voDimInactivePane = 0x2000,
  voLinksInOtherPane = 0x4000,
  voCenterDocButtons = 0x8000,
  voWideDocBar = 0x10000,
  voWideStatusBar = 0x20000,
  voDoubleClickSaves = 0x40000,  // on a button of the document bar
};

// The order is that of StatusPanelNames; bit n of View.SBarPanels3 shows panel n.
enum TStatusPanel : int {
  pnPage,
  pnLine,
  pnModified,
  pnTyping,
  pnIcons,
  pnLanguage,
  pnSpelling,
  pnChars,
  pnCharsWithSpaces,
  pnWords,
  pnFileSize,
  pnWritingTime,
  pnWritingSpeed,
  pnWritingTarget,
  pnDraftPartial,
  pnDraft,
  pnPages,
  pnZoomSlider,
  pnZoom,
  pnColorMode,
  StatusPanelCount,
  pnNone = 255
};
constexpr uint32_t PanelBits(std::same_as<TStatusPanel> auto... panels) { return (... | (1u << panels)); }

enum TFullScreenElement : uint8_t {  // View.FS_GUI: those that stay
  feMenuBar = 0x1,
  feToolbars = 0x2,
  feRulers = 0x4,
  feScrollBars = 0x8,
  feControlBoard = 0x10,
  feDocBar = 0x20,
  feStatusBar = 0x40,
  feDesktopPanels = 0x80,
};

enum TSpotFlag : uint16_t {  // View.Spotlight
  soBlur = 0x1,              // what lies outside
  soDim1 = 0x2,              // the same, darker from step to step
  soDim2 = 0x4,
  soDim3 = 0x8,
  soDim4 = 0x10,
  soParagraph = 0x20,  // is lit, instead of the line
  soCentre = 0x40,     // it stays in the middle of the window
  soNeverAsked = 0x80,
  soHideCaret = 0x100,
};

struct TViewOptions {
  uint32_t Flags = voCenterDraft | voGridlines | voMarginLimits | voHideDocBarForOne | voHoverPreviews |
                   voDimInactivePane | voCenterDocButtons;
  uint8_t FldShading = 2;     // fields: 0 never, 1 when selected, 2 always
  uint8_t ToolbarsShown = 1;  // 0 hidden, 1 shown, 2 hidden by itself
  bool ClassicToolbars = false;
  uint8_t ToolbarsSide = 0;  // 0 top, 1 left, 2 right; classic ones are always on top
  bool DocBarShown = true;
  uint8_t DocBarPlace = 2;  // 0 inside the toolbars, 1 top, 2 bottom, 3 left, 4 right
  uint8_t DocBarRows = 1;
  int32_t DocBarWidth = 120;  // pixels at 96 to the inch
  uint32_t SBarPanels3 = PanelBits(pnPage, pnModified, pnIcons, pnLanguage, pnSpelling, pnDraftPartial, pnDraft,
                                   pnPages, pnZoomSlider, pnZoom, pnColorMode);
  bool ControlBoardShown = true;
  uint8_t BoardMode = 0;  // 0 one board on the left, 1 one on the right, 2 two
  uint16_t BoardExtraWidths[2] = {0, 0};
  uint8_t CurrentPanes[2] = {0, 0};  // of the boards, 0 to 10
  uint16_t DisabledPanes = 0;
  uint16_t SecondBoardPanes = 0;
  int32_t DocMapLvls = 8;
  uint8_t LstManType = 3;            // kind of lists shown; 3 all
  uint8_t FS_GUI = feDesktopPanels;  // what stays in full-screen mode
  int32_t DefZoom = 0;               // percent, negative for a kind of zoom, 0 keeps the document's
  uint16_t Spotlight = soBlur | soDim3 | soCentre | soNeverAsked;
  int32_t SpotlightH = 72;  // pixels at 96 to the inch

  uint8_t ToolbarSide() const { return ClassicToolbars ? 0 : ToolbarsSide; }
  bool IsPaneShown(int pane) const { return CurrentPanes[0] == pane || (BoardMode == 2 && CurrentPanes[1] == pane); }
  void NormalizePanes();  // makes the panes of the control boards consistent
};

enum TScrollBarFlag : uint8_t { vcHorizontalBar = 1, vcVerticalBar = 2 };
// What the left button does in a document.
enum TMouseTool : uint8_t { mtNone, mtHand, mtFormatPainter, mtMagnifier, mtHighlighter, mtFontColor, mtFormatPick };

// What a document window shows around the text, and the tool in hand. Print preview has a set of its own.
struct TViewControls {
  bool HorizontalRuler = false, VerticalRuler = false;
  uint8_t ScrollBars = vcHorizontalBar | vcVerticalBar;
  bool StatusBar = true;
  TMouseTool MouseMode = mtNone;
  bool operator==(const TViewControls&) const = default;
};
inline constexpr TViewControls DefaultPreviewControls{.ScrollBars = vcVerticalBar, .MouseMode = mtMagnifier};
struct TPreviewOptions {  // documents in print preview
  int32_t Zoom = 100;
  uint8_t ZoomKind = 4;
};

extern TViewOptions& ViewOptions;
extern TPreviewOptions PreviewOptions;
extern TViewControls NormalControls, PreviewControls;
