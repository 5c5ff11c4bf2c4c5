// The strip of the main window that holds the toolbars: one after the other, at the top or at a side, with two arrows
// when they don't all fit. The main window says which context bars are wanted and where the band lies; all else follows
// from the view options and the current toolbar layout.
#pragma once

#include <array>

#include "commands/Commands.h"
#include "ui/framework/core/CustomControl.h"

class TCommandBar;
class TCommandBarButton;

class TCommandBarBand : public TCustomControl {
  PUBLISHED(TCommandBarBand)

 public:
  explicit TCommandBarBand(TWinControl* form);  // lies at its top until it is told otherwise
  ~TCommandBarBand() override;

  // --- With each refresh of the interface
  // Shows the main bars of the toolbar mode and those of contextBars (a bit for each toolbar, from 10 to 29, and that
  // of the documents), but for the ones that the user has hidden. After a change of the mode, the side or the scale,
  // and after ApplyToolbarLayout, the bars are built anew.
  void UpdateBars(uint32_t contextBars);
  int GetThickness() const;     // the height that it needs at the top, the width at a side
  int GetMinSideWidth() const;  // in which every item of its bars has room
  void UpdateAllBarStates();
  RECT GetDocumentsRect() const;  // the room that is kept for the document bar; empty while it is out of sight
  uint32_t GetVisibleMask() const { return visibleMask_; }

  // Opens the list or menu that belongs to a command, as if the user had clicked there. False when no bar has it.
  bool OpenBarItem(int command);
  // The button or box of a command, also in an overflow or scrolled away; null when no bar has it.
  TControl* FindItem(int command);
  bool IsBandIdle() const;  // no menu, list or overflow is open, and nobody types in a box: it may be hidden
  void CloseAllOverflows();

  void SetBounds(int left, int top, int width, int height) override;

 protected:
  void Paint() override;
  TPopupMenu* GetPopupMenu() override;
  void Dispatch(TWndMessage& message) override;

 private:
  TCommandBar& GetBar(int index);
  void Layout(const TCommandBar* keepInView = nullptr);
  size_t FindFirstShown(int room, const TCommandBar* keepInView) const;
  void Scroll(int bars);
  bool IsMenuActive() const;
  TCommandBar* FindBar(int command) const;

  std::array<TCommandBar*, CategoryCount> bars_{};  // made when they first show
  std::vector<TCommandBar*> wanted_;                // those of the mask, in order
  std::array<TCommandBarButton*, 2> scrollButtons_{};
  uint32_t visibleMask_ = 0;
  int firstShown_ = 0;                            // a toolbar
  std::array<int, 4> builtFor_{};                 // mode, side, pixels per inch, customising
  int builtRevision_ = 0;                         // of the layout
  std::function<void(MSG&, bool&)> outerFilter_;  // of the application's messages, before this one
};
