// The one pass that brings the bars of the main window in line with the active document, and puts them in their places.
#include "commands/clipboard/ClipboardManager.h"
#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/ToolbarSettings.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/DragDrop.h"
#include "platform/SelectedText.h"
#include "shell/docbar/DocBar.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/statusbar/StatusBar.h"
#include "shell/window/MainForm.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/board/ControlBoard.h"
#include "ui/dialogs/finding/GoToForm.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/docwindow/SideBySide.h"
#include "ui/framework/App.h"

namespace {

enum TToolbarsMode { tmHidden, tmShown, tmAutoHide };  // ViewOptions.ToolbarsShown
constexpr TAlign Sides[] = {alTop, alLeft, alRight};   // by ViewOptions.ToolbarSide

uint32_t GetContextBars(TDoc& doc) {
  const TFieldContext fields = doc.GetSelectionContext();  // a copy: the commands' tests may ask again
  const bool footnotes = !fields.Footnotes.IsEmpty(), endnotes = !fields.Endnotes.IsEmpty();
  const TPar& par = *doc.Pars[GetFirstSelectedPar(doc)];
  const TAutoList* list = par.GetList();
  const bool bullets = list && list->IsBulletLevel(par.Format[ppListLevel]);
  const std::pair<TToolbar, bool> bars[] = {
      {tbLinkHistory, IsCommandEnabled(cmLinkBack) || IsCommandEnabled(cmLinkForward)},
      {tbHyperlink, !fields.Hyperlinks.IsEmpty()},
      {tbContents, !fields.Tocs.IsEmpty()},
      {tbIndex, !fields.Indexes.IsEmpty()},
      {tbHeaders, doc.EditedField != nullptr},
      {tbBullets, bullets},
      {tbNumbering, list && !bullets},
      {tbSideBySide, IsSideBySide()},
      {tbTable, IsSelectionInOneTable(doc)},
      {tbPicture, CollectSelectedObjects(doc, nullptr, nullptr, okPictures) > 0},
      {tbRule, CollectSelectedObjects(doc, nullptr, nullptr, okRules) > 0},
      {tbFootnote, footnotes && !endnotes},
      {tbEndnote, endnotes && !footnotes},
      {tbBothNotes, footnotes && endnotes},
      {tbSectionBreak, IsCommandEnabled(cmSectionBreakKind)},
      {tbSpot, doc.IsSpotMode()},
      {tbSplit, doc.Window && doc.Window->IsSplit()},
      {tbDropCap, !fields.DropCaps.IsEmpty()},
      {tbPreview, doc.PrintPreview},
  };
  uint32_t mask = 0;
  for (const auto& [bar, shown] : bars) mask |= uint32_t{shown} << bar;
  return mask;
}

// Each time that it is another one.
void OfferSelectionToOthers(const TDoc* doc) {
  static const TDoc* offeredDoc = nullptr;
  static TCompoundFragment offered;
  if (!doc || !doc->HasSelection() || (doc == offeredDoc && doc->Selection == offered)) return;
  offeredDoc = doc;
  offered = doc->Selection;
  OfferSelectedText([] {
    TDoc* active = ActiveDocument();
    const std::unique_ptr<DataObject> data = active && active->HasSelection() ? OfferSelection(*active) : nullptr;
    return data ? data->GetData(CF_UNICODETEXT) : std::string();
  });
}

}  // namespace

void TMainForm::UpdateUI() {
  TDoc* doc = ActiveDocument();
  if (updating_ || App->Terminated || handlingError_) return;
  if (doc && (doc->StateFlags[sfInEditAction] || doc->StateFlags[sfPrinting])) return;
  const TValueScope updating(updating_, true);
  const TCommandTarget target(doc);
  updateRequested_ = false;
  ApplyDocViewControls(doc);
  DragAcceptFiles(GetHandle(), EditOptions.Flags & eoDragDrop);
  GetClipboardManager().TrimHistory();
  OfferSelectionToOthers(doc);
  try {
    UpdateCommandBars(doc);
    StatusBar->SetVisible(NormalControls.StatusBar && !HiddenByFullScreen(feStatusBar));
    // Placed last, it leaves the corner to toolbars at a side.
    const bool belowWideBar =
        TDocBar::IsWanted() && ViewOptions.DocBarPlace == dpBottom && ViewOptions.Flags & voWideDocBar;
    if (bool(StatusBar->StateFlags & stAlignLast) == (ViewOptions.Flags & voWideStatusBar || belowWideBar)) {
      StatusBar->StateFlags ^= stAlignLast;
      Realign();
    }
    DocBar->Refresh();
    StatusBar->UpdatePanels();
    if (TGoToForm* goTo = TGoToForm::Find()) goTo->Refresh();
    UpdateControlBoards(*this, doc);
  } catch (const std::exception&) {  // a message would come again with every key
  }
}

void TMainForm::UpdateCommandBars(TDoc* doc) {
  if ((ViewOptions.ToolbarsShown == tmHidden && !CustomizingToolbars) || (ToolbarsAutoHide() && ShouldHideToolbars())) {
    CommandBars->CloseAllOverflows();
    return CommandBars->Hide();
  }
  ShowCommandBars(doc);
}

void TMainForm::ShowCommandBars(TDoc* doc) {
  const bool documents = CustomizingToolbars ? ViewOptions.DocBarShown && ViewOptions.DocBarPlace == dpToolbars
                                             : TDocBar::IsAmongToolbars();
  CommandBars->UpdateBars((doc ? GetContextBars(*doc) : 0) | uint32_t{!GetProjectFile().empty()} << tbProject |
                          uint32_t{documents} << tbDocuments);
  CommandBars->UpdateAllBarStates();
  PlaceCommandBars();
  CommandBars->SetVisible(true);
}

// Toolbars that hide by themselves come for it, and stay while the list or menu is open.
bool TMainForm::OpenBarItem(int command) {
  if (ViewOptions.ToolbarsShown == tmHidden) return false;
  ShowCommandBars(ActiveDocument());
  const bool opened = CommandBars->OpenBarItem(command);
  RequestUpdate();
  return opened;
}

// Toolbars that hide by themselves lie over the documents, so that the text does not move when they come.
void TMainForm::PlaceCommandBars() {
  const TAlign side = Sides[ViewOptions.ToolbarSide()];
  const int thickness = CommandBars->GetThickness();
  const bool floats = ToolbarsAutoHide();
  const bool placed = CommandBars->GetAlign() == side &&
                      thickness == (side == alTop ? CommandBars->GetHeight() : CommandBars->GetWidth());
  if (placed && !floats) return;
  RECT place = GetClientRect();
  if (side == alTop) place.bottom = thickness;
  if (side == alLeft) place.right = thickness;
  if (side == alRight) place.left = place.right - thickness;
  DisableAlign();
  CommandBars->SetAlign(floats ? alNone : side);
  CommandBars->SetBoundsRect(place);
  EnableAlign();
  if (floats) CommandBars->BringToFront();
}

bool TMainForm::ToolbarsAutoHide() const {
  if (CustomizingToolbars) return false;
  return ViewOptions.ToolbarsShown == tmAutoHide ||
         (ViewOptions.ToolbarsShown == tmShown && HiddenByFullScreen(feToolbars));
}

// They show while the mouse is where they would be, or on the menu bar above.
bool TMainForm::ShouldHideToolbars() {
  if (CommandBars->GetVisible() && !CommandBars->IsBandIdle()) return false;
  const TDoc* doc = ActiveDocument();
  if (IsStarting() || !App->Active || !IsWindowEnabled(GetHandle()) || (doc && doc->IsUserDragging())) return true;
  RECT zone;
  GetWindowRect(GetHandle(), &zone);
  const TAlign side = Sides[ViewOptions.ToolbarSide()];
  const int thickness = CommandBars->GetThickness();
  if (side == alTop) zone.bottom = GetClientOrigin().y + thickness;
  if (side == alLeft) zone.right = zone.left + thickness;
  if (side == alRight) zone.left = zone.right - thickness;
  POINT mouse;
  return !GetCursorPos(&mouse) || !PtInRect(&zone, mouse);
}
